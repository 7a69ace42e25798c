using System.Text;
using Career;
using static CriteriaEnum;

/// <summary>
/// Defines the steps of which placeholders such as PlayerTeam_Status1Driver_LastName consist. Each
/// step leads from one object to another (from the team to its driver), or writes a text (his last name).
/// </summary>
public static class TextPlaceholderResolvers
{
    /// <param name="ResultType">The type of the step's result. Only known for steps with which a placeholder can begin.</param>
    public sealed record PlaceholderSegment(Type? ResultType, Func<object?, StringBuilder?, StringVariableParser, object?> Resolve);

    private static GameValuesForTexts CurrentGameValues => Services.Current.GameValuesForTexts;

    /// <summary>
    /// The steps with which a placeholder can begin, such as PlayerTeam in PlayerTeam_Status1Driver_LastName.
    /// The steps after it depend on the type of the object that has been reached, and are in
    /// <see cref="PlaceholderSegmentsByObjectType"/>. If that has no table for the type, the steps of this list are used again.
    /// </summary>
    public static readonly Dictionary<Criteria, PlaceholderSegment> FirstPlaceholderSegments = [];

    /// <summary>
    /// The steps that can follow an object in a placeholder. There is one table for each type of object, such as a person.
    /// If a text uses a step that isn't in the table, the error message begins with <c>Fault</c>.
    /// </summary>
    public static readonly List<(Type Of, string Fault, Dictionary<Criteria, PlaceholderSegment> Steps)> PlaceholderSegmentsByObjectType = [];

    static TextPlaceholderResolvers()
    {
        RegisterAllPlaceholderObjects();
        RegisterAllPlaceholderTexts();

        AddSegmentsForType<IPerson>("Person Criteria type")
            .Text(Criteria.Name, person => person.name)
            .Text(Criteria.FirstName, person => person.firstName)
            .Text(Criteria.LastName, person => person.lastName)
            .AddRelatedObjectSegment(Criteria.Team, person => person is ISessionDriver ? person.GetTeam() : null)
            .AddTextSegment(Criteria.FastestLapTime, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .AddTextSegment(Criteria.FastestLap, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .AddTextSegment(Criteria.Position, (person, text) => GameUtility.OrdinalString(Racing(person).standingsPosition, text))
            .AddTextSegment(Criteria.CurrentCompound, (person, text) => Localisation.Localise(text, Racing(person).tyreCompoundTextKey))
            .AddTextSegment(Criteria.DOBLong, (person, text) => text.Append(((IHasBirthYear)person).GetDateOfBirthYear()))
            .AddTextSegment(Criteria.DOBShort, (person, text) => GameUtility.Append(text, ((IHasBirthYear)person).GetDateOfBirthYear() % 100, 2));

        AddSegmentsForType<ITeamValuesForTexts>("Team Criteria type")
            .Text(Criteria.Name, team => team.teamName)
            .AddRelatedObjectSegment(Criteria.Status1Driver, team => team.driver1);

        AddSegmentsForType<PartType>("Car Part Criteria type")
            .AddTextSegment(Criteria.Name, (part, text) => WritePartName(text, part));

        AddSegmentsForType<IPlayerValuesForTexts>("Car Part Criteria type")
            .Text(Criteria.Name, player => player.name)
            .Text(Criteria.TeamName, player => player.team?.teamName)
            .AddRelatedObjectSegment(Criteria.Team, player => player.team);

        AddSegmentsForType<IChampionshipValuesForTexts>("Car Part Criteria type")
            .Text(Criteria.Name, championship => championship.Name)
            .Text(Criteria.Acronym, championship => championship.Name)
            .Text(Criteria.TheName, championship => championship.Name)
            .Text(Criteria.TheAcronym, championship => championship.Name);

        AddSegmentsForType<ICircuitValuesForTexts>("Car Part Criteria type")
            .AddRelatedObjectSegment(Criteria.Enum, circuit => circuit.CircuitEnum)
            .AddTextSegment(Criteria.Name, (circuit, text) => Localisation.Localise(text, circuit.Name));
    }

    private static void RegisterAllPlaceholderObjects()
    {
        RegisterPlaceholderObject<ICircuitValuesForTexts>(_ => CurrentGameValues.Circuit, Criteria.CurrentCircuit);
        RegisterPlaceholderObject<IPerson>(values => values.subject,
            Criteria.MediaPerson, Criteria.MersualtRep, Criteria.KitanoRep, Criteria.TectraRep, Criteria.HammerRep,
            Criteria.PlayerDriver, Criteria.Driver1, Criteria.Subject, Criteria.Driver, Criteria.Teammate, Criteria.Teammte);
        RegisterPlaceholderObject<IPerson>(values => values.subject2,
            Criteria.Driver2, Criteria.Subject2, Criteria.OvertakeVictim, Criteria.TeamOrderVictim);
        RegisterPlaceholderObject<Enum>(_ => CurrentGameValues.AverageWeather.rain, Criteria.AverageRainType);
        RegisterPlaceholderObject<Enum>(_ => CurrentGameValues.AverageWeather.cloud, Criteria.AverageCloudType);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.CreateFan(), Criteria.Fan);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.Engineer, Criteria.Engineer);
        RegisterPlaceholderObject<bool>(_ => false, Criteria.SenderGivenBetterPart);
        RegisterPlaceholderObject<IPlayerValuesForTexts>(_ => CurrentGameValues.Player, Criteria.Player);
        RegisterPlaceholderObject<ITeamValuesForTexts>(values => (values.subject as IPerson)?.GetTeam(), Criteria.SubjectTeam);
        RegisterPlaceholderObject<ITeamValuesForTexts>(_ => CurrentGameValues.Team, Criteria.Team, Criteria.PlayerTeam);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.PlayerDriver(0), Criteria.PlayerDriver1);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.PlayerDriver(1), Criteria.PlayerDriver2);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.PlayerDriver(RandomUtility.GetRandomInc(0, 1)), Criteria.RandomPlayerDriver);
        RegisterPlaceholderObject<PartType>(values => (PartType)values.partType, Criteria.CarPart, Criteria.PartType);
        RegisterPlaceholderObject<PartType>(_ => PartType.Brakes, Criteria.Brakes);
        RegisterPlaceholderObject<PartType>(_ => PartType.Gearbox, Criteria.Gearbox);
        RegisterPlaceholderObject<IChampionshipValuesForTexts>(_ => CurrentGameValues.Championship, Criteria.Championship, Criteria.RandomChampionship, Criteria.TheChampionship);
        RegisterPlaceholderObject<int>(_ => CurrentGameValues.SeriesID, Criteria.Tier);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.Standings[0], Criteria.Number1SessionPlacePlayerDriver, Criteria.Number1Place, Criteria.Number1DC);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.Standings[1], Criteria.Number2SessionPlacePlayerDriver, Criteria.Number2Place, Criteria.Number2DC);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.Standings[8], Criteria.Number9Place);
        RegisterPlaceholderObject<ITeamValuesForTexts>(_ => CurrentGameValues.Standings[0].GetTeam(), Criteria.Number1TC);
        RegisterPlaceholderObject<IPerson>(_ => CurrentGameValues.RandomDriver(), Criteria.RandomDriver, Criteria.RandomSessionDriver);
        RegisterPlaceholderObject<ITeamValuesForTexts>(_ => CurrentGameValues.RandomDriver().GetTeam(), Criteria.RandomTeam);
    }

    private static void RegisterAllPlaceholderTexts()
    {
        RegisterPlaceholderText<int>(WriteNumber, Criteria.Number, Criteria.Days, Criteria.Minutes, Criteria.Feet, Criteria.Age,
            Criteria.OrdinalNumber, Criteria.Number1, Criteria.AmountOfPitstops);
        RegisterPlaceholderText<int>((text, values) => { GameUtility.Append(text, values.intValue1); text.Append('%'); }, Criteria.Percentage);
        RegisterPlaceholderText<int>((text, values) => GameUtility.Append(text, values.intValue2), Criteria.Number2, Criteria.Inches);
        RegisterPlaceholderText<int>((text, values) => GameUtility.Append(text, values.intValue3), Criteria.Number3);
        RegisterPlaceholderText<int>((text, values) => GameUtility.GetCurrencyString(text, values.intValue2), Criteria.Money);
        RegisterPlaceholderText<int>((text, values) => GameUtility.GetCurrencyStringWithSign(text, values.intValue2), Criteria.MoneyWithSign);

        WriteFloat("", Criteria.FloatNumber);
        WriteFloat("0.0", Criteria.PitStopTime);
        WriteFloat("0.00", Criteria.Number2Decimals);
        WriteFloat("N3", Criteria.PurpleSectorTime, Criteria.GreenSectorTime, Criteria.FastestPitstopTime);

        RegisterPlaceholderText<string>((text, values) => text.Append(Localisation.GetTextOrKey(values.stringValue1)),
            Criteria.String, Criteria.EngineBoughtID, Criteria.MediaOutlet, Criteria.RandomMediaOutlet);
        RegisterPlaceholderText<string>((text, values) => text.Append(Localisation.GetTextOrKey(values.stringValue2)), Criteria.String2);
        RegisterPlaceholderText<string>((text, values) => WritePartName(text, (PartType)values.partType), Criteria.Part, Criteria.PartCamelCase, Criteria.CarPartName, Criteria.PART);
        RegisterPlaceholderText<string>((text, values) => text.Append((values.subject as IPerson)?.name), Criteria.DriverName);
        RegisterPlaceholderText<string>((text, values) => text.Append((values.subject as IPerson)?.firstName), Criteria.DriverFirstName);
        RegisterPlaceholderText<string>((text, values) => text.Append((values.subject as IPerson)?.lastName),
            Criteria.DriverNameShort, Criteria.PersonNameShort, Criteria.TeammateLastName);
        RegisterPlaceholderText<string>((text, _) => text.Append(CurrentGameValues.Engineer?.firstName), Criteria.EngineerFirstName);
        RegisterPlaceholderText<string>((text, _) => text.Append(CurrentGameValues.Team?.teamName), Criteria.TeamName);
        RegisterPlaceholderText<string>((text, _) => Localisation.Localise(text, CurrentGameValues.Circuit?.Name), Criteria.CircuitName, Criteria.Location);

        RegisterPlaceholderText<int>((text, _) => WriteYear(text, 0), Criteria.ThisYear, Criteria.Year);
        RegisterPlaceholderText<int>((text, _) => WriteYear(text, 1), Criteria.NextYear);
        RegisterPlaceholderText<int>((text, _) => WriteYear(text, 2), Criteria.TwoYearsAhead);
        RegisterPlaceholderText<int>((text, _) => text.Append(CurrentGameValues.SponsorTargetPlace), Criteria.PlayerTargetPosition, Criteria.SponsorTargetPosition);
        RegisterPlaceholderText<int>((text, _) => GameUtility.Append(text, CurrentGameValues.LapsRemaining), Criteria.LapsRemaining);
        RegisterPlaceholderText<int>((text, _) => GameUtility.Append(text, CurrentGameValues.CurrentLap), Criteria.LapCount, Criteria.SimulationLaps);
        RegisterPlaceholderText<int>((text, _) => text.Append((int)(CurrentGameValues.ElapsedRaceSeconds / 60)), Criteria.SimulationMins);
        RegisterPlaceholderText<string>((text, _) => text.Append(CurrentGameValues.Championship?.Name), Criteria.ChampionshipAcronym);
        RegisterPlaceholderText<string>((text, _) => text.Append(CurrentGameValues.ElectricSeriesTeamPrincipalName), Criteria.FETeamPrincipalName);
        RegisterPlaceholderText<string>((text, _) => text.Append(CurrentGameValues.ElectricSeriesTeamName), Criteria.FETeamPrincipalTeam);
    }

    /// <summary>
    /// Writes the ordinal number from <paramref name="values"/>, such as 3rd, and removes it there,
    /// so that it is written only once. If there is no ordinal number, writes the first whole number.
    /// </summary>
    private static void WriteNumber(StringBuilder text, StringVariableParser values)
    {
        if (string.IsNullOrEmpty(values.ordinalNumberString)) GameUtility.Append(text, values.intValue1);
        else text.Append(values.ordinalNumberString);
        values.ordinalNumberString = null;
    }

    private static void WriteYear(StringBuilder text, int ahead) => text.Append(Services.Current.Clock.GetLocalNow().Year + ahead);

    private static void WritePartName(StringBuilder text, PartType part) => Localisation.Localise(text, part switch
    {
        PartType.Brakes => Texts.Brakes,
        PartType.Gearbox => Texts.Gearbox,
        PartType.Suspension => Texts.Suspension,
        _ => null,
    });

    private static ISessionDriver Racing(IPerson person) =>
        person as ISessionDriver ?? throw new InvalidCastException($"{person.name} drives in no race.");

    // ---- Adding steps to the tables ----

    private static void RegisterPlaceholderObject<TKind>(Func<StringVariableParser, object?> findObject, params Criteria[] steps)
    {
        foreach (var step in steps) FirstPlaceholderSegments.Add(step, new(typeof(TKind), (_, _, values) => findObject(values)));
    }

    private static void RegisterPlaceholderText<TKind>(Action<StringBuilder, StringVariableParser> writeText, params Criteria[] steps)
    {
        foreach (var step in steps) FirstPlaceholderSegments.Add(step, new(typeof(TKind), (_, text, values) => WriteTextAndReturnNull(step, text, builder => writeText(builder, values))));
    }

    private static void WriteFloat(string format, params Criteria[] steps) => RegisterPlaceholderText<float>(
        (text, values) => text.Append(values.floatValue1.ToString(format, Localisation.numberFormatter)), steps);

    private static object? WriteTextAndReturnNull(Criteria step, StringBuilder? text, Action<StringBuilder> appendText)
    {
        appendText(text ?? throw new InvalidOperationException($"{step} is a text and cannot be compared."));
        return null;
    }

    private static PlaceholderSegmentBuilder<T> AddSegmentsForType<T>(string errorMessageStart)
    {
        var steps = new Dictionary<Criteria, PlaceholderSegment>();
        PlaceholderSegmentsByObjectType.Add((typeof(T), errorMessageStart, steps));
        return new(steps);
    }

    private sealed class PlaceholderSegmentBuilder<T>(Dictionary<Criteria, PlaceholderSegment> steps)
    {
        public PlaceholderSegmentBuilder<T> AddRelatedObjectSegment(Criteria step, Func<T, object?> findRelatedObject)
        {
            steps.Add(step, new(null, (from, _, _) => findRelatedObject((T)from!)));
            return this;
        }

        public PlaceholderSegmentBuilder<T> AddTextSegment(Criteria step, Action<T, StringBuilder> writeText)
        {
            steps.Add(step, new(null, (from, text, _) => WriteTextAndReturnNull(step, text, builder => writeText((T)from!, builder))));
            return this;
        }

        public PlaceholderSegmentBuilder<T> Text(Criteria step, Func<T, string?> getText) => AddTextSegment(step, (from, text) => text.Append(getText(from)));
    }
}
