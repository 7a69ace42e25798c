/*
 * Follows a text from its key to the words on a label: the language is chosen from the device or
 * the stored setting, the sheets are parsed, and placeholders are filled from passed values or
 * from the running game. Localisation is used through static members, so a call to
 * SetCurrentLanguage counts for all that the test reads afterwards. A label filled by
 * SetLocalisedText translates itself again after such a call, whereas Localise and Format return a
 * finished string. The last tests cover the conditions that are evaluated with the same game
 * values.
 */
using Career;
using Engine;

namespace Tests;

public class LocalisationTests : GameTestContext
{
    /// <summary>
    /// LC_ALL comes before LC_MESSAGES, and that before LANG. Null and empty settings are passed
    /// over, but "C" and "POSIX" count as English and end the search, even if LANG is French. A
    /// suffix such as ".UTF-8" is ignored, and an unrecognised code gives Unknown instead of
    /// English.
    /// </summary>
    [Theory]
    [InlineData(null, null, "fr_FR.UTF-8", DeviceLanguage.French)]
    [InlineData("de_DE", "it_IT", "fr_FR", DeviceLanguage.German)]
    [InlineData("", "pt_BR.UTF-8", null, DeviceLanguage.Portuguese)]
    [InlineData("C", null, "fr_FR", DeviceLanguage.English)]
    [InlineData("POSIX", null, null, DeviceLanguage.English)]
    [InlineData("xx_YY", null, null, DeviceLanguage.Unknown)]
    public void The_game_uses_the_first_language_setting_of_the_device(string? lcAll, string? messages, string? lang,
        DeviceLanguage expected) =>
        Assert.Equal(expected,
            DeviceLanguages.Read(name => name switch { "LC_ALL" => lcAll, "LC_MESSAGES" => messages, _ => lang }));

    /// <summary>
    /// The chosen language is kept even if the word comes from another one: Polish stays the
    /// current language while the button says the English "Cancel".
    /// </summary>
    [Theory]
    [InlineData("Catalan", DeviceLanguage.Catalan, "Cancelar")]
    [InlineData("Polish", DeviceLanguage.Polish, "Cancel")]
    [InlineData("Russian", DeviceLanguage.Russian, "Отмена")]
    public void The_stored_language_is_used_again_at_the_next_start(string storedLanguage, DeviceLanguage language,
        string cancel)
    {
        // Start reads this setting, so it has to be stored first.
        Preferences.SetText("Language", storedLanguage);
        Localisation.Start();
        Assert.Equal(language, Localisation.currentLanguage);
        Assert.Equal(cancel, Localisation.Localise(Texts.Cancel));
    }

    /// <summary>
    /// The number is the trickier case: Enum.TryParse accepts "77" even if no member has that
    /// value, so successful parsing alone doesn't prove that the language exists.
    /// </summary>
    [Theory]
    [InlineData("Klingon")]
    [InlineData("77")]
    public void An_unknown_stored_language_does_not_prevent_the_start(string storedLanguage)
    {
        Preferences.SetText("Language", storedLanguage);
        Localisation.Start();
        // Texts must be loaded in spite of the bad setting, and a wrong setting isn't worth an
        // error in the log.
        Assert.True(Localisation.HasID(Texts.Cancel));
        Assert.DoesNotContain(LogLines, line => line.Level >= LogLevel.Error);
    }

    [Fact]
    public void Changing_the_language_updates_an_open_screen_once()
    {
        var (label, changeCount) = (CreateLabel(), 0);
        void Refresh() => GameUtility.SetOptionalTextLocalise(label, Texts.Continue);
        Localisation.OnLanguageChange += Refresh;
        // The counter hangs on the same event as Refresh, so it shows how often an open screen
        // would be rebuilt. The direct call of Refresh below isn't counted.
        Localisation.OnLanguageChange += () => changeCount++;
        Refresh();

        Localisation.SetCurrentLanguage(DeviceLanguage.German, load: true);
        // Choosing the current language again must not raise the event, or the count would be 2.
        Localisation.SetCurrentLanguage(DeviceLanguage.German, load: true);

        Assert.Equal("Weiter", label.Text);
        Assert.Equal(1, changeCount);
        // SetCurrentLanguage also stores the name under the key that Start reads at the next
        // launch.
        Assert.Equal("German", Preferences.GetText("Language"));
    }

    [Fact]
    public void A_missing_text_is_shown_as_its_key()
    {
        var label = CreateLabel();
        Localisation.Localise("KRD_Frontend_99999999", label);
        Assert.Equal("KRD_Frontend_99999999", label.Text);
        // An empty key leaves the label alone, so it still shows the key from the call before.
        Localisation.Localise("", label);
        Assert.Equal("KRD_Frontend_99999999", label.Text);
        // Only the label shows a missing key. A caller who wants the string gets an empty one.
        Assert.Equal("", Localisation.Localise("KRD_Frontend_99999999"));

        // If the text isn't about any driver, its placeholder is shown.
        Assert.Equal("<color=#008080ff><b>{DriverNameShort}</b></color> has no contract",
            Localisation.Localise(Texts.TaskNoContract));
        // DayOfWeek is an enum without texts of its own, so the label shows the member's name and
        // a note in small print.
        Localisation.Localise(DayOfWeek.Monday, label);
        Assert.Equal("Monday<size=10> enum not localised </size>", label.Text);
    }

    [Fact]
    public void Each_text_fills_its_placeholders_with_its_own_values()
    {
        Assert.Equal("Your team will race as Corvane from now on.",
            Localisation.Format(Texts.ChangeNameInfo, "Corvane"));
        // Values count for one call only: the name passed to Format above must not turn up in a
        // later text.
        Assert.DoesNotContain("Corvane", Localisation.Localise(Texts.ChangeNameInfo));
        // Several values fill the placeholders in the order in which they are passed.
        Assert.Equal("Lap 18/25", Localisation.Format(Texts.LapOfLaps, 18, 25));

        // The value of the placeholder is itself a translated text, the part's name.
        var part = new StringVariableParser { partType = (int)PartType.Brakes, intValue1 = 5 };
        Assert.Equal("Brakes to level 5", Localisation.Localise(Texts.PartToLevel, part));

        // When the language changes, each label translates its text again.
        // It still shows its own values, not those of another label.
        var (label, place) = (CreateLabel(), CreateLabel());
        label.SetLocalisedText(Texts.PartToLevel, part);
        place.SetLocalisedText(Texts.PositionOrAbove, new StringVariableParser { ordinalNumberString = "3." });
        Localisation.SetCurrentLanguage(DeviceLanguage.German, load: true);
        Assert.Equal("Bremsen: Stufe 5 | 3. oder besser", $"{label.Text} | {place.Text}");
    }

    [Theory]
    [InlineData(Person.Gender.Male, "Éliminé")]
    [InlineData(Person.Gender.Female, "Éliminée")]
    public void A_sentence_agrees_with_the_gender_of_its_driver(Person.Gender gender, string expected)
    {
        Localisation.SetCurrentLanguage(DeviceLanguage.French, load: true);
        var driver = new Person { mGender = gender };
        // The driver can be passed directly or as the subject of a parser, and both ways must lead
        // to the same form.
        Assert.Equal(expected, Localisation.Localise(Texts.Eliminated, driver));
        Assert.Equal(expected, Localisation.Localise(Texts.Eliminated, new StringVariableParser { subject = driver }));

        // When the language changes, the label's text is still about the same driver.
        var label = CreateLabel();
        label.SetLocalisedText(Texts.Eliminated, driver);
        // The detour through English is needed because setting French again would change nothing,
        // and the label wouldn't be translated anew.
        Localisation.SetCurrentLanguage(DeviceLanguage.English, load: true);
        Localisation.SetCurrentLanguage(DeviceLanguage.French, load: true);
        Assert.Equal(expected, label.Text);
    }

    /// <summary>
    /// The texts are English here, where the sentence needs no gender. The warning comes all the
    /// same, so a forgotten driver is noticed without playing in French.
    /// </summary>
    [Fact]
    public void A_sentence_that_needs_a_drivers_gender_but_has_no_driver_logs_a_warning_in_any_language()
    {
        Localisation.Localise(Texts.Eliminated);
        Assert.Contains(SpecialStringsGenderTable.TextAboutNobodyWarning + Texts.Eliminated,
            LogLines.Select(line => line.Text));
    }

    [Fact]
    public void An_adjective_agrees_with_the_gender_of_its_noun()
    {
        var label = CreateLabel();
        // The second key names the noun that the adjective describes. The label has to remember
        // it, because the language only changes afterwards.
        label.SetLocalisedText(Texts.High, Texts.ModePower);
        Localisation.SetCurrentLanguage(DeviceLanguage.French, load: true);
        Assert.Equal("Élevée", label.Text);
        label.SetLocalisedText(Texts.High, Texts.Fuel);
        Assert.Equal("Élevé", label.Text);
        // Without a noun, the masculine form is used.
        Assert.Equal("Élevé", Localisation.Localise(Texts.High));
        Localisation.SetCurrentLanguage(DeviceLanguage.Russian, load: true);
        // The label is still about the fuel, but the gender is looked up in the new language: the
        // noun is masculine in French and neuter in Russian.
        Assert.Equal("Высокое", label.Text);
    }

    /// <summary>
    /// The sheet can't contain the right form, since the name is only known when Format fills it
    /// in: "que" becomes "qu’" before Arrowden and stays whole before Pelagos.
    /// </summary>
    [Theory]
    [InlineData("Arrowden", "Plus rapide qu’Arrowden", "La semaine d’Arrowden")]
    [InlineData("Pelagos", "Plus rapide que Pelagos", "La semaine de Pelagos")]
    public void French_words_are_shortened_before_names_that_begin_with_a_vowel(string name, string comparison,
        string week)
    {
        Localisation.SetCurrentLanguage(DeviceLanguage.French, load: true);
        Assert.Equal(comparison, Localisation.Format(Texts.NowAheadOf, name));
        Assert.Equal(week, Localisation.Format(Texts.NewsWinner, name));
    }

    [Fact]
    public void A_team_without_a_name_gets_a_default_name_in_the_current_language()
    {
        var player = new MultiplayerData();
        player.SetPlayerName("");
        // The name is left empty while the game is still in English. The German result shows that
        // the default isn't fixed at that moment.
        Localisation.SetCurrentLanguage(DeviceLanguage.German, load: true);
        Assert.Equal("Dein Team", player.mPlayerName);
    }

    [Fact]
    public void Text_sheets_can_contain_quotes_line_breaks_and_placeholders()
    {
        // The header and the empty line are skipped. Inside quotes, a doubled quote stands for one
        // quote, and commas and line breaks belong to the field.
        var sheet = new CsvReader("ID,English\n\n\"a\",\"He said \"\"box, box\"\"\nand came in\"\r\nb,x");
        Assert.Equal(["a", "He said \"box, box\"\nand came in"], sheet.ReadRecord()!);
        Assert.Equal(["b", "x"], sheet.ReadRecord()!);
        Assert.Equal(5, sheet.Line);
        Assert.Null(sheet.ReadRecord());

        // Each tag opens a variant of the text for one gender; the name before the equals sign
        // says whose gender decides.
        var entry = TextMarkupParser.Prepare("a",
            "<g^Subject=M>{#1Place:FirstName}, his car</gender><g^Subject=F>Her {string}</gender>");
        Assert.Equal("Subject", entry.genderTarget);
        Assert.Equal(["M", "F"], entry.text.Select(variant => variant.gender));
        // Placeholders are cut out of the text and kept as a position and a name.
        // "#1Place:FirstName" becomes "Number1Place_FirstName" at 0; "{string}" follows the four
        // characters of "Her " and so stands at 4.
        Assert.Equal((", his car", new SpecialStringLocation(0, "Number1Place_FirstName")),
            (entry.text[0].text, entry.text[0].spStrings[0]));
        Assert.Equal(("Her ", new SpecialStringLocation(4, "String")),
            (entry.text[1].text, entry.text[1].spStrings[0]));
        // A tag without a gender is refused when the text is prepared, so it can't reach the
        // screen.
        Assert.Throws<FormatException>(() => TextMarkupParser.Prepare("a", "<g^Subject>x</gender>"));

        // Non-breaking spaces keep a punctuation mark on the same line as its word.
        Assert.Equal("Encore\u00A0? Il dit «\u00A0non\u00A0» à 5\u00A0%",
            TextMarkupParser.Prepare("a", "Encore ? Il dit « non » à 5 %").text[0].text);
    }

    /// <summary>
    /// A path names an owner and its property, and spaces in it don't matter. Names without an
    /// owner take the values passed below: 2500 becomes 2.5M because money is given in thousands,
    /// and 2.35 gets one decimal as a pit stop time but three as a sector time. The clock is held
    /// in 2026, so NextYear is 2027.
    /// </summary>
    [Theory]
    [InlineData("CurrentCircuit_Name", "Porto Vale")]
    [InlineData("Current Circuit_Name", "Porto Vale")]
    [InlineData("PlayerTeam_Name", "Corvane")]
    [InlineData("PlayerTeam_Status1Driver_LastName", "Halloran")]
    [InlineData("Player_Name", "Corvane")]
    [InlineData("Number1Place_FastestLap", "1:23.456")]
    [InlineData("PlayerDriver2_Position", "2nd")]
    [InlineData("PlayerDriver1_CurrentCompound", "Soft")]
    [InlineData("Engineer_FirstName", "Tilda")]
    [InlineData("TheChampionship_Acronym", "Harbour Trophy")]
    [InlineData("Subject_FirstName", "Ada")]
    [InlineData("SubjectTeam_Name", "Corvane")]
    [InlineData("DriverName", "Ada Marsh")]
    [InlineData("Percentage", "40%")]
    [InlineData("Money", "<sprite name=\"CashIcon\"> 2.5M")]
    [InlineData("PitStopTime", "2.4")]
    [InlineData("PurpleSectorTime", "2.350")]
    [InlineData("CarPartName", "Gearbox")]
    [InlineData("Gearbox_Name", "Gearbox")]
    [InlineData("NextYear", "2027")]
    [InlineData("LapsRemaining", "7")]
    public void Placeholders_are_filled_with_values_from_the_running_game(string path, string expected)
    {
        var text = new System.Text.StringBuilder();
        LocalisationUtility.GetData(path, text, new()
        {
            subject = new Driver { mName = "Ada Marsh", mFirstName = "Ada", mLastName = "Marsh" },
            intValue1 = 40, intValue2 = 2500, floatValue1 = 2.35f, partType = (int)PartType.Gearbox,
        });
        Assert.Equal(expected, text.ToString());
    }

    private sealed class Driver : Person
    {
        /// <summary>
        /// Puts the subject into the team of the running game; "SubjectTeam_Name" needs it to find
        /// Corvane.
        /// </summary>
        public override object? GetTeam() => Services.Current.GameValuesForTexts.Team;
    }

    [Fact]
    public void An_ordinal_number_fills_only_the_first_of_two_number_placeholders()
    {
        var text = new System.Text.StringBuilder();
        var values = new StringVariableParser { ordinalNumberString = "3rd", intValue1 = 5 };
        // Equal calls give different results in turn: the first uses up the ordinal "3rd", the
        // second goes on to intValue1.
        LocalisationUtility.GetData("Number", text, values);
        LocalisationUtility.GetData("Number", text, values);
        // A placeholder without a value appends nothing, so the result remains "3rd5".
        LocalisationUtility.GetData("Flag_Name", text, values);
        Assert.Equal("3rd5", text.ToString());
    }

    /// <summary>
    /// Tier is 2 in the test game, so "3&lt;=Tier" is false and "Tier * 2 - 1" gives 3. Texts may
    /// stand in single or double quotes.
    /// </summary>
    [Theory]
    [InlineData("Tier >= 2 && Tier != 5", true)]
    [InlineData("3<=Tier", false)]
    [InlineData("(Tier+1)>2 || Tier < 0.5", true)]
    [InlineData("(Tier>4 || Tier==2) && SenderGivenBetterPart == False", true)]
    [InlineData("Tier * 2 - 1 == 3", true)]
    [InlineData("CurrentCircuit_Enum == \"Sunday\"", true)]
    [InlineData("CurrentCircuit_Enum != 'Monday'", true)]
    [InlineData("Subject == Subject2", false)]
    [InlineData("Subject != \"Anybody\"", true)]
    public void Conditions_are_evaluated_with_values_from_the_running_game(string condition, bool expected)
    {
        // German writes decimals with a comma, but a condition like "Tier < 0.5" must work on such
        // a device too.
        System.Globalization.CultureInfo.CurrentCulture = new("de-DE");
        Assert.Equal(expected, new CriteriaManager().Evaluate(condition));
    }

    [Fact]
    public void A_condition_is_split_into_its_comparisons()
    {
        var statements = new LogicExpressionData("(Tier+Number3)>4 && (3 <= Tier || Tier != 5)").logicStatements;
        // Brackets that group comparisons are dropped, while those of a calculation stay with it.
        Assert.Equal(["(Tier+Number3)>4", "3 <= Tier", "Tier != 5"],
            statements.Select(statement => statement.expression));
        // The number counts the variables on the left side: Tier and Number3 make 2, the plain 3
        // makes 0.
        Assert.Equal(["Greater 2", "SmallerOrEqual 0", "NotEqual 1"],
            statements.Select(statement => $"{statement.logicOperator} {statement.firstParameter.Length}"));
        // The type is found although the left side has no variable.
        Assert.Equal(typeof(int), statements[1].GetDataType());
    }

    /// <summary>
    /// In turn: a chained comparison, a missing right side, a value of the wrong type, a comparison
    /// without any variable and an open bracket.
    /// </summary>
    [Theory]
    [InlineData("1<Tier<3")]
    [InlineData("Tier >=")]
    [InlineData("Flag == 2")]
    [InlineData("1 == 1")]
    [InlineData("(Tier == 1")]
    public void Invalid_conditions_for_showing_dilemmas_and_social_media_posts_are_rejected(string condition)
    {
        Assert.False(CriteriaExpressionDatabase.HasDataForExpression(condition));
        // An invalid condition is reported like an unknown key, so callers can ask
        // HasDataForExpression first.
        Assert.Throws<KeyNotFoundException>(() => new CriteriaManager().Evaluate(condition));
        Assert.DoesNotContain(LogLines, line => line.Level >= LogLevel.Error);
    }

    /// <summary>
    /// The number is turned into an index from zero: 12 becomes 11, and 0 stays at 0 instead of
    /// becoming negative. Without digits, the index is 0 and the "#" remains part of the name.
    /// </summary>
    [Theory]
    [InlineData("#1Place", 0, "Place")]
    [InlineData("#0Place", 0, "Place")]
    [InlineData("#12Place", 11, "Place")]
    [InlineData("#Place", 0, "#Place")]
    public void Numbers_in_placeholders_start_from_one(string target, int index, string expectedName)
    {
        LocalisationUtility.GetHashSplitVariables(target, out var parsedIndex, out var left);
        Assert.Equal((index, expectedName), (parsedIndex, left));
    }
}
