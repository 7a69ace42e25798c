public static partial class ComponentGallery
{
    /// <summary>
    /// Each entry holds a style, a row height and a delegate that writes the text. The text comes
    /// from a delegate rather than a stored string because it has to be made anew for each
    /// language, while that language is current. The heights also set the layout: they add up to
    /// 678, so a column that starts at 12 ends at 690, and a new entry makes every column longer.
    /// </summary>
    private static readonly (TextStyle Cut, float Height, Action<Label> Write)[] TextFormatSamples =
    [
        (TextStyles.NameLarge, 34,
            label => label.Text = Localisation.GetLanguageLocalisation(Localisation.currentLanguage)),
        (TextStyles.NameMedium, 24,
            label => GameUtility.SetOptionalTextIntValue(label, 12_480, UIConstants.CASH_ICON,
                GameUtility.NumberMode.Money)),
        (TextStyles.NameMedium, 24, label => GameUtility.SetOptionalTextIntValue(label, 12_480_000)),
        (TextStyles.NameMedium, 24, label => GameUtility.SetOptionalTextIntValueWithSignPercentage(label, 12)),
        (TextStyles.SlantedNameMedium, 24,
            label => label.Text = $"{GameUtility.GetLapTimeText(83.456f)}  {GameUtility.GetGapTimeText(0.345f)}"),
        (TextStyles.SlantedNameMedium, 24, label => GameUtility.SetSessionTimeText(545, label)),
        (TextStyles.NameMedium, 24, label => GameUtility.SetOptionalTextTimeSpan(label, new TimeSpan(3, 20, 0))),
        (TextStyles.NameMedium, 24, label => label.Text = GameUtility.FormatTimeSpanWeeks(TimeSpan.FromDays(18))),
        (TextStyles.NameMedium, 24, label => GameUtility.FormatForPositionOrAbove(3, label)),
        (TextStyles.NameMedium, 24,
            label => GameUtility.SetOptionalLocalisedDateTimeText(Services.Current.Clock.UtcNow, label)),
        (TextStyles.NameMedium, 34,
            label => GameUtility.SetOptionalLocalisedLongDateText(Services.Current.Clock.UtcNow, label)),
        (TextStyles.NameMedium, 24,
            label => Localisation.Localise(Texts.Eliminated, label, new Person { mGender = Person.Gender.Male })),
        (TextStyles.NameMedium, 34,
            label => Localisation.Localise(Texts.Eliminated, label, new Person { mGender = Person.Gender.Female })),
        (TextStyles.Button, 28, label => label.SetLocalisedText(Texts.PitTyresAndRepair)),
        (TextStyles.Small, 24, label => label.SetLocalisedText(Texts.UnlockedBy)),
        (TextStyles.NameLarge, 84, label => label.SetLocalisedText(Texts.EngineAndStrategyResetTitle)),
        (TextStyles.Text, 200, label => label.SetLocalisedText(Texts.DeleteAccountInfo)),
    ];

    /// <summary>
    /// Shows numbers, times, dates and a long text in every text style
    /// and in all languages side by side, to check whether they fit.
    /// </summary>
    private static void LayoutTextFormatSamples(UIBuilder ui)
    {
        // The columns are 181 apart and a label is 10 narrower, so column 1 starts at 193, its
        // labels are 171 wide, and a gap of 10 stays before column 2.
        const float left = 12, width = 181, top = 12;
        // The loop below changes the language of the whole program, so the one in use is kept here
        // to be put back at the end.
        var currentLanguage = Localisation.currentLanguage;
        foreach (var (column, language) in Localisation.supportedLanguages.Index())
        {
            // Has to come before the delegates run, as they format and translate with whatever
            // language is current at that moment.
            Localisation.SetCurrentLanguage(language, load: true);
            var y = top;
            foreach (var (style, height, setText) in TextFormatSamples)
            {
                var label = new Node("Text", ui.Node).Add<Label>();
                label.Node.Rect.PlaceTopLeft(left + column * width, y, width - 10, height);
                label.Style = style;
                // Rows of up to 40 hold a single line, so a text that is too long for 34 shows as
                // such. Only the rows of 84 and 200 may wrap.
                label.Wrap = height > 40;
                label.Vertical = Align.Start;
                label.Color = style == TextStyles.Text || style == TextStyles.Small ? Theme.SoftTextColour : Theme.Bone;
                setText(label);
                // Keeps the text in this language when the outer loop switches the game to the next language.
                if (label.Get<UILocaliseLabel>() is { } localisedLabel) localisedLabel.Enabled = false;
                y += height;
            }
        }
        // Without this the rest of the program would go on in the last supported language.
        Localisation.SetCurrentLanguage(currentLanguage, load: true);
    }
}
