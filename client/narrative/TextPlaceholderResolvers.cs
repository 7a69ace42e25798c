/*
 * Fills, before first use, one table for the first keywords of placeholders and one per object
 * type for the later ones. An entry is a function that gets the preceding object, the text to
 * write to and the caller's values. Object steps return the next object and ignore the text; text
 * steps append to it and return null, which ends the chain. For PlayerTeam_Status1Driver_LastName,
 * the global table gives the team, the team table its driver, and the person table appends the
 * name. The functions run only when a placeholder is resolved, so they read the game's state at
 * that moment.
 */
using System.Text;
using Career;
using static CriteriaEnum;

/// <summary>
/// Defines the steps of which placeholders such as PlayerTeam_Status1Driver_LastName consist. Each
/// step leads from one object to another (from the team to its driver), or writes a text (his last name).
/// </summary>
public static class TextPlaceholderResolvers
{
    /// <param name="ResultType">
    /// The type of the step's result. Only known for steps with which a placeholder can begin.
    /// </param>
    public sealed record KeywordResolver(
        Type? ResultType,
        Func<object?, StringBuilder?, StringVariableParser, object?> Resolve);

    /// <summary>
    /// Looked up on each use and never stored, because the tables live as long as the program while
    /// the current services can be replaced.
    /// </summary>
    private static GameValuesForTexts CurrentGameValues => Services.Current.GameValuesForTexts;

    /// <summary>
    /// What the first keyword of a placeholder stands for, such as PlayerTeam in PlayerTeam_Status1Driver_LastName.
    /// Later keywords are looked up in <see cref="KeywordResolversByObjectType"/>, by the type of the object before
    /// them. If that has no table for this type, they are looked up here, too.
    /// </summary>
    public static readonly Dictionary<Criteria, KeywordResolver> GlobalKeywordResolvers = [];

    /// <summary>
    /// What the later keywords of a placeholder stand for, such as LastName after a driver.
    /// Each type of object has its own table with the keywords that can follow it. <c>Fault</c>
    /// is the beginning of the error message for a keyword that isn't in the table.
    /// </summary>
    public static readonly List<(Type Of, string Fault, Dictionary<Criteria, KeywordResolver> Steps)>
        KeywordResolversByObjectType = [];

    /// <summary>
    /// The field initialisers have already created both empty collections when this runs. A keyword
    /// that is added twice to the same table throws here, which makes the whole class unusable, so
    /// each may occur only once per table.
    /// </summary>
    static TextPlaceholderResolvers()
    {
        MapKeywordsToAllObjects();
        MapKeywordsToAllTexts();

        // Steps from the race go through Racing and those with the birth year cast to
        // IHasBirthYear, so both throw for a person without these values. Team instead gives null
        // for anyone who isn't a session driver. DOBShort takes the year modulo 100: 1987 gives
        // 87.
        AddKeywordResolversFor<IPerson>("Person Criteria type")
            .Text(Criteria.Name, person => person.name)
            .Text(Criteria.FirstName, person => person.firstName)
            .Text(Criteria.LastName, person => person.lastName)
            .MapKeywordToObject(Criteria.Team, person => person is ISessionDriver ? person.GetTeam() : null)
            .MapKeywordToText(Criteria.FastestLapTime,
                (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .MapKeywordToText(Criteria.FastestLap,
                (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .MapKeywordToText(Criteria.Position,
                (person, text) => GameUtility.OrdinalString(Racing(person).standingsPosition, text))
            .MapKeywordToText(Criteria.CurrentCompound,
                (person, text) => Localisation.Localise(text, Racing(person).tyreCompoundTextKey))
            .MapKeywordToText(Criteria.DOBLong,
                (person, text) => text.Append(((IHasBirthYear)person).GetDateOfBirthYear()))
            .MapKeywordToText(Criteria.DOBShort,
                (person, text) => GameUtility.Append(text, ((IHasBirthYear)person).GetDateOfBirthYear() % 100, 2));

        // The driver can be null, and then there is no object from which a further step such as
        // LastName could read.
        AddKeywordResolversFor<ITeamValuesForTexts>("Team Criteria type")
            .Text(Criteria.Name, team => team.teamName)
            .MapKeywordToObject(Criteria.Status1Driver, team => team.driver1);

        AddKeywordResolversFor<PartType>("Car Part Criteria type")
            .MapKeywordToText(Criteria.Name, (part, text) => WritePartName(text, part));

        // A player without a team is allowed: TeamName then appends nothing, and Team gives null.
        AddKeywordResolversFor<IPlayerValuesForTexts>("Car Part Criteria type")
            .Text(Criteria.Name, player => player.name)
            .Text(Criteria.TeamName, player => player.team?.teamName)
            .MapKeywordToObject(Criteria.Team, player => player.team);

        // All four keywords write the same name; no article is added and nothing is shortened
        // here.
        AddKeywordResolversFor<IChampionshipValuesForTexts>("Car Part Criteria type")
            .Text(Criteria.Name, championship => championship.Name)
            .Text(Criteria.Acronym, championship => championship.Name)
            .Text(Criteria.TheName, championship => championship.Name)
            .Text(Criteria.TheAcronym, championship => championship.Name);

        // The circuit's name is a text key and has to be localised, while the names in the tables
        // for people and teams are appended as they are. Enum gives an object, so that a condition
        // can compare it.
        AddKeywordResolversFor<ICircuitValuesForTexts>("Car Part Criteria type")
            .MapKeywordToObject(Criteria.Enum, circuit => circuit.CircuitEnum)
            .MapKeywordToText(Criteria.Name, (circuit, text) => Localisation.Localise(text, circuit.Name));
    }

    private static void MapKeywordsToAllObjects()
    {
        MapKeywordsToObject<ICircuitValuesForTexts>(_ => CurrentGameValues.Circuit, Criteria.CurrentCircuit);
        // All these keywords mean whoever the caller has set as subject. The role in the keyword
        // isn't checked, so a caller whose text says Teammate must put the teammate there.
        MapKeywordsToObject<IPerson>(values => values.subject, Criteria.MediaPerson, Criteria.MersualtRep,
            Criteria.KitanoRep, Criteria.TectraRep, Criteria.HammerRep, Criteria.PlayerDriver, Criteria.Driver1,
            Criteria.Subject, Criteria.Driver, Criteria.Teammate, Criteria.Teammte);
        MapKeywordsToObject<IPerson>(values => values.subject2,
            Criteria.Driver2, Criteria.Subject2, Criteria.OvertakeVictim, Criteria.TeamOrderVictim);
        MapKeywordsToObject<Enum>(_ => CurrentGameValues.AverageWeather.rain, Criteria.AverageRainType);
        MapKeywordsToObject<Enum>(_ => CurrentGameValues.AverageWeather.cloud, Criteria.AverageCloudType);
        // Calls CreateFan for each placeholder, so nothing here ties two Fan placeholders in one
        // text to the same fan.
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.CreateFan(), Criteria.Fan);
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.Engineer, Criteria.Engineer);
        MapKeywordsToObject<bool>(_ => false, Criteria.SenderGivenBetterPart);
        MapKeywordsToObject<IPlayerValuesForTexts>(_ => CurrentGameValues.Player, Criteria.Player);
        // Asks any person for his team, unlike the Team step after a person, which does so only
        // for session drivers. A subject that is null or no person gives null.
        MapKeywordsToObject<ITeamValuesForTexts>(values => (values.subject as IPerson)?.GetTeam(),
            Criteria.SubjectTeam);
        // This applies to Team as the first keyword. After a person, as in Driver_Team, the person
        // table is used and gives that person's team.
        MapKeywordsToObject<ITeamValuesForTexts>(_ => CurrentGameValues.Team, Criteria.Team, Criteria.PlayerTeam);
        // The keywords count from 1 and the drivers from 0, so PlayerDriver1 is driver 0.
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.PlayerDriver(0), Criteria.PlayerDriver1);
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.PlayerDriver(1), Criteria.PlayerDriver2);
        // Draws anew for each placeholder, so two of them in one text can name different drivers.
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.PlayerDriver(RandomUtility.GetRandomInc(0, 1)),
            Criteria.RandomPlayerDriver);
        // The cast matters: later keywords are looked up by the type of the object, and a plain
        // int wouldn't lead to the PartType table with its Name step.
        MapKeywordsToObject<PartType>(values => (PartType)values.partType, Criteria.CarPart, Criteria.PartType);
        MapKeywordsToObject<PartType>(_ => PartType.Brakes, Criteria.Brakes);
        MapKeywordsToObject<PartType>(_ => PartType.Gearbox, Criteria.Gearbox);
        MapKeywordsToObject<IChampionshipValuesForTexts>(_ => CurrentGameValues.Championship, Criteria.Championship,
            Criteria.RandomChampionship, Criteria.TheChampionship);
        MapKeywordsToObject<int>(_ => CurrentGameValues.SeriesID, Criteria.Tier);
        // The standings count from 0, so the leader is entry 0 and Number9Place below is entry 8,
        // which needs at least nine drivers.
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.Standings[0], Criteria.Number1SessionPlacePlayerDriver,
            Criteria.Number1Place, Criteria.Number1DC);
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.Standings[1], Criteria.Number2SessionPlacePlayerDriver,
            Criteria.Number2Place, Criteria.Number2DC);
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.Standings[8], Criteria.Number9Place);
        MapKeywordsToObject<ITeamValuesForTexts>(_ => CurrentGameValues.Standings[0].GetTeam(), Criteria.Number1TC);
        // RandomDriver and RandomTeam draw separately, so the team in a text needn't be that of
        // the driver in it.
        MapKeywordsToObject<IPerson>(_ => CurrentGameValues.RandomDriver(), Criteria.RandomDriver,
            Criteria.RandomSessionDriver);
        MapKeywordsToObject<ITeamValuesForTexts>(_ => CurrentGameValues.RandomDriver().GetTeam(), Criteria.RandomTeam);
    }

    private static void MapKeywordsToAllTexts()
    {
        // All these read the same intValue1, unless an ordinal number is set. A text can therefore
        // not show two different values with, say, Days and Age.
        MapKeywordsToText<int>(WriteOrdinalOrWholeNumber, Criteria.Number, Criteria.Days, Criteria.Minutes,
            Criteria.Feet, Criteria.Age, Criteria.OrdinalNumber, Criteria.Number1, Criteria.AmountOfPitstops);
        MapKeywordsToText<int>((text, values) =>
        {
            GameUtility.Append(text, values.intValue1);
            text.Append('%');
        }, Criteria.Percentage);
        // Number2, Inches and the two money keywords share intValue2. This leaves intValue1 free
        // for another number in the same text: Feet_Inches style pairs such as 6 and 2 use one
        // field each.
        MapKeywordsToText<int>((text, values) => GameUtility.Append(text, values.intValue2), Criteria.Number2,
            Criteria.Inches);
        MapKeywordsToText<int>((text, values) => GameUtility.Append(text, values.intValue3), Criteria.Number3);
        MapKeywordsToText<int>((text, values) => GameUtility.GetCurrencyString(text, values.intValue2), Criteria.Money);
        MapKeywordsToText<int>((text, values) => GameUtility.GetCurrencyStringWithSign(text, values.intValue2),
            Criteria.MoneyWithSign);

        // An empty format means the general one, so 12.5 stays 12.5. The others fix the decimals:
        // 2.38 becomes 2.4 with 0.0, 2 becomes 2.00 with 0.00, and 23.4567 becomes 23.457 with N3.
        MapKeywordsToFloat("", Criteria.FloatNumber);
        MapKeywordsToFloat("0.0", Criteria.PitStopTime);
        MapKeywordsToFloat("0.00", Criteria.Number2Decimals);
        MapKeywordsToFloat("N3", Criteria.PurpleSectorTime, Criteria.GreenSectorTime, Criteria.FastestPitstopTime);

        MapKeywordsToText<string>((text, values) => text.Append(Localisation.GetTextOrKey(values.stringValue1)),
            Criteria.String, Criteria.EngineBoughtID, Criteria.MediaOutlet, Criteria.RandomMediaOutlet);
        MapKeywordsToText<string>((text, values) => text.Append(Localisation.GetTextOrKey(values.stringValue2)),
            Criteria.String2);
        // These write the name themselves and end the placeholder, whereas CarPart and PartType
        // lead to the part and need Name after them. The spelling of the keyword doesn't change
        // the case of the text.
        MapKeywordsToText<string>((text, values) => WritePartName(text, (PartType)values.partType), Criteria.Part,
            Criteria.PartCamelCase, Criteria.CarPartName, Criteria.PART);
        // Appending null adds nothing, so a missing subject, or one that isn't a person, leaves a
        // gap in the text instead of throwing.
        MapKeywordsToText<string>((text, values) => text.Append((values.subject as IPerson)?.name),
            Criteria.DriverName);
        MapKeywordsToText<string>((text, values) => text.Append((values.subject as IPerson)?.firstName),
            Criteria.DriverFirstName);
        MapKeywordsToText<string>((text, values) => text.Append((values.subject as IPerson)?.lastName),
            Criteria.DriverNameShort, Criteria.PersonNameShort, Criteria.TeammateLastName);
        MapKeywordsToText<string>((text, _) => text.Append(CurrentGameValues.Engineer?.firstName),
            Criteria.EngineerFirstName);
        MapKeywordsToText<string>((text, _) => text.Append(CurrentGameValues.Team?.teamName), Criteria.TeamName);
        MapKeywordsToText<string>((text, _) => Localisation.Localise(text, CurrentGameValues.Circuit?.Name),
            Criteria.CircuitName, Criteria.Location);

        MapKeywordsToText<int>((text, _) => WriteYear(text, 0), Criteria.ThisYear, Criteria.Year);
        MapKeywordsToText<int>((text, _) => WriteYear(text, 1), Criteria.NextYear);
        MapKeywordsToText<int>((text, _) => WriteYear(text, 2), Criteria.TwoYearsAhead);
        MapKeywordsToText<int>((text, _) => text.Append(CurrentGameValues.SponsorTargetPlace),
            Criteria.PlayerTargetPosition, Criteria.SponsorTargetPosition);
        MapKeywordsToText<int>((text, _) => GameUtility.Append(text, CurrentGameValues.LapsRemaining),
            Criteria.LapsRemaining);
        MapKeywordsToText<int>((text, _) => GameUtility.Append(text, CurrentGameValues.CurrentLap), Criteria.LapCount,
            Criteria.SimulationLaps);
        // The cast drops the fraction, so only full minutes count: 150 seconds give 2.
        MapKeywordsToText<int>((text, _) => text.Append((int)(CurrentGameValues.ElapsedRaceSeconds / 60)),
            Criteria.SimulationMins);
        MapKeywordsToText<string>((text, _) => text.Append(CurrentGameValues.Championship?.Name),
            Criteria.ChampionshipAcronym);
        MapKeywordsToText<string>((text, _) => text.Append(CurrentGameValues.TutorialTeamPrincipalName),
            Criteria.FETeamPrincipalName);
        MapKeywordsToText<string>((text, _) => text.Append(CurrentGameValues.TutorialTeamName),
            Criteria.FETeamPrincipalTeam);
    }

    /// <summary>
    /// Writes the ordinal number from <paramref name="values"/>, such as 3rd, and removes it there,
    /// so that it is written only once. If there is no ordinal number, writes the first whole number.
    /// </summary>
    private static void WriteOrdinalOrWholeNumber(StringBuilder text, StringVariableParser values)
    {
        if (string.IsNullOrEmpty(values.ordinalNumberString))
            GameUtility.Append(text, values.intValue1);
        else
            text.Append(values.ordinalNumberString);
        // Changes the object that was passed in. LocaliseTweet hands over a copy made for one
        // text, so its caller's values keep their ordinal number. With 3rd and intValue1 = 5, the
        // first keyword of this group writes 3rd and the next one 5.
        values.ordinalNumberString = null;
    }

    /// <summary>
    /// Uses the year in local time, so the texts change over at the player's own midnight on New
    /// Year's Eve.
    /// </summary>
    private static void WriteYear(StringBuilder text, int ahead) =>
        text.Append(Services.Current.Clock.GetLocalNow().Year + ahead);

    /// <summary>
    /// Any other part passes null as the key. A part that texts should name needs its own case
    /// here.
    /// </summary>
    private static void WritePartName(StringBuilder text, PartType part) => Localisation.Localise(text, part switch
    {
        PartType.Brakes => Texts.Brakes,
        PartType.Gearbox => Texts.Gearbox,
        PartType.Suspension => Texts.Suspension,
        _ => null,
    });

    /// <summary>
    /// Throws with the person's name, so that a text about a race that is given the wrong kind of
    /// person can be traced.
    /// </summary>
    private static ISessionDriver Racing(IPerson person) =>
        person as ISessionDriver ?? throw new InvalidCastException($"{person.name} drives in no race.");

    // ---- Adding steps to the tables ----

    private static void MapKeywordsToObject<TKind>(Func<StringVariableParser, object?> findObject,
        params Criteria[] steps)
    {
        // TKind is only recorded as the result type; the compiler doesn't compare it with what
        // findObject returns, so the two must be kept in line by hand.
        foreach (var step in steps)
            GlobalKeywordResolvers.Add(step, new(typeof(TKind), (_, _, values) => findObject(values)));
    }

    private static void MapKeywordsToText<TKind>(Action<StringBuilder, StringVariableParser> writeText,
        params Criteria[] steps)
    {
        // Each pass has its own step variable, so the function created in it reports the right
        // keyword if it fails. The recorded type describes the written value, although the step
        // itself returns null.
        foreach (var step in steps)
            GlobalKeywordResolvers.Add(step,
                new(typeof(TKind),
                    (_, text, values) => WriteTextAndReturnNull(step, text, builder => writeText(builder, values))));
    }

    /// <summary>
    /// All formats read floatValue1, so a text has room for one such value. The number formatter
    /// decides the separators.
    /// </summary>
    private static void MapKeywordsToFloat(string format, params Criteria[] steps) => MapKeywordsToText<float>(
        (text, values) => text.Append(values.floatValue1.ToString(format, Localisation.numberFormatter)), steps);

    private static object? WriteTextAndReturnNull(Criteria step, StringBuilder? text, Action<StringBuilder> appendText)
    {
        // The text is null when a placeholder is resolved for a comparison. The check comes before
        // appendText is called, so nothing has been written when this throws.
        appendText(text ?? throw new InvalidOperationException($"{step} is a text and cannot be compared."));
        return null;
    }

    private static ResolverTableBuilder<T> AddKeywordResolversFor<T>(string errorMessageStart)
    {
        var steps = new Dictionary<Criteria, KeywordResolver>();
        // The table is still empty when it is added. The returned builder fills the same
        // dictionary, so the chained calls after this one take effect in the list.
        KeywordResolversByObjectType.Add((typeof(T), errorMessageStart, steps));
        return new(steps);
    }

    /// <summary>
    /// Lets the steps of one type be added in a chain, with T giving the functions a typed object.
    /// The same keyword may occur in several tables, such as Name, but only once in each.
    /// </summary>
    private sealed class ResolverTableBuilder<T>(Dictionary<Criteria, KeywordResolver> steps)
    {
        public ResolverTableBuilder<T> MapKeywordToObject(Criteria step, Func<T, object?> findRelatedObject)
        {
            // The result type stays null because this step can't begin a placeholder. The cast
            // requires that the object before it really is a T.
            steps.Add(step, new(null, (from, _, _) => findRelatedObject((T)from!)));
            return this;
        }

        public ResolverTableBuilder<T> MapKeywordToText(Criteria step, Action<T, StringBuilder> writeText)
        {
            steps.Add(step,
                new(null,
                    (from, text, _) => WriteTextAndReturnNull(step, text, builder => writeText((T)from!, builder))));
            return this;
        }

        /// <summary>
        /// For texts that need no localisation. If getText returns null, nothing is appended.
        /// </summary>
        public ResolverTableBuilder<T> Text(Criteria step, Func<T, string?> getText) =>
            MapKeywordToText(step, (from, text) => text.Append(getText(from)));
    }
}
