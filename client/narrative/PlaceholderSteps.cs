/*
 * Builds the lookup tables for placeholders once, in the static constructor, and afterwards only
 * their delegates run. A root step ignores the incoming object and starts from the values of the
 * text or from the current game values; a step from StepTables casts the object that the previous
 * step has reached. Object steps return what they find, and text steps write to the builder and
 * return null. A text step therefore needs a builder and throws without one. The delegates look up
 * their values at each call, so the tables stay valid when the game changes.
 */
using System.Text;
using Career;
using static CriteriaEnum;

/// <summary>
/// Defines the steps of which placeholders such as PlayerTeam_Status1Driver_LastName consist. Each
/// step leads from one object to another (from the team to its driver), or writes a text (his last name).
/// </summary>
public static class PlaceholderSteps
{
    /// <param name="ResultType">The type of the step's result. Only known for steps with which a placeholder can begin.</param>
    public sealed record Step(Type? ResultType, Func<object?, StringBuilder?, StringVariableParser, object?> Resolve);

    /// <summary>
    /// Has to stay a property: the services are asked again at each use, whereas the tables that
    /// use it are built only once.
    /// </summary>
    private static TextValues CurrentTextValues => Services.Current.TextValues;

    /// <summary>
    /// The steps with which a placeholder can begin, such as PlayerTeam in PlayerTeam_Status1Driver_LastName.
    /// The steps after it depend on the type of the object that has been reached, and are in
    /// <see cref="StepTables"/>. If that has no table for the type, the steps of this list are used again.
    /// </summary>
    public static readonly Dictionary<Criteria, Step> RootSteps = [];

    /// <summary>
    /// The steps that can follow an object in a placeholder. There is one table for each type of object, such as a person.
    /// If a text uses a step that isn't in the table, the error message begins with <c>Fault</c>.
    /// </summary>
    public static readonly List<(Type Of, string Fault, Dictionary<Criteria, Step> Steps)> StepTables = [];

    /// <summary>
    /// Runs after the field initializers, so both collections exist already. An exception in here,
    /// such as for a step that is added twice, makes the whole class unusable.
    /// </summary>
    static PlaceholderSteps()
    {
        AddObjectSteps();
        AddTextSteps();

        // Any person has names, but the race steps go through Racing and throw for someone who
        // isn't an ISessionDriver. Team gives null for such a person instead. The steps for the
        // date of birth need an IHasBirthYear, and the short one keeps the last two digits: 1987
        // becomes 87.
        AddStepTable<IPerson>("Person Criteria type")
            .Text(Criteria.Name, person => person.name)
            .Text(Criteria.FirstName, person => person.firstName)
            .Text(Criteria.LastName, person => person.lastName)
            .AddObjectStep(Criteria.Team, person => person is ISessionDriver ? person.GetTeam() : null)
            .AddTextStep(Criteria.FastestLapTime, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .AddTextStep(Criteria.FastestLap, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .AddTextStep(Criteria.Position, (person, text) => GameUtility.OrdinalString(Racing(person).standingsPosition, text))
            .AddTextStep(Criteria.CurrentCompound, (person, text) => Localisation.Localise(text, Racing(person).tyreCompoundTextKey))
            .AddTextStep(Criteria.DOBLong, (person, text) => text.Append(((IHasBirthYear)person).GetDateOfBirthYear()))
            .AddTextStep(Criteria.DOBShort, (person, text) => GameUtility.Append(text, ((IHasBirthYear)person).GetDateOfBirthYear() % 100, 2));

        AddStepTable<ITeamTextValues>("Team Criteria type")
            .Text(Criteria.Name, team => team.teamName)
            .AddObjectStep(Criteria.Status1Driver, team => team.driver1);

        // The object here is an enum value and not an interface, so it is unboxed and must not be
        // null.
        AddStepTable<PartType>("Car Part Criteria type")
            .AddTextStep(Criteria.Name, (part, text) => WritePartName(text, part));

        AddStepTable<IPlayerTextValues>("Car Part Criteria type")
            .Text(Criteria.Name, player => player.name)
            .Text(Criteria.TeamName, player => player.team?.teamName)
            .AddObjectStep(Criteria.Team, player => player.team);

        // The four steps write the same name, because the championship offers no separate acronym
        // or article here. The name is written as it is, unlike that of a circuit below, which is
        // localised first.
        AddStepTable<IChampionshipTextValues>("Car Part Criteria type")
            .Text(Criteria.Name, championship => championship.Name)
            .Text(Criteria.Acronym, championship => championship.Name)
            .Text(Criteria.TheName, championship => championship.Name)
            .Text(Criteria.TheAcronym, championship => championship.Name);

        // Enum returns the value itself, so conditions can compare it. Name only writes a text,
        // and so can't be compared.
        AddStepTable<ICircuitTextValues>("Car Part Criteria type")
            .AddObjectStep(Criteria.Enum, circuit => circuit.CircuitEnum)
            .AddTextStep(Criteria.Name, (circuit, text) => Localisation.Localise(text, circuit.Name));
    }

    /// <summary>
    /// The type argument becomes the ResultType of the step, and the delegate may still return
    /// null, for example if the text has no subject.
    /// </summary>
    private static void AddObjectSteps()
    {
        AddRootObjectSteps<ICircuitTextValues>(_ => CurrentTextValues.Circuit, Criteria.CurrentCircuit);
        // All these steps lead to the same person, the subject of the text. A text that needs two
        // different people has to take the other one from the steps for subject2.
        AddRootObjectSteps<IPerson>(values => values.subject,
            Criteria.MediaPerson, Criteria.MersualtRep, Criteria.KitanoRep, Criteria.TectraRep, Criteria.HammerRep,
            Criteria.PlayerDriver, Criteria.Driver1, Criteria.Subject, Criteria.Driver, Criteria.Teammate, Criteria.Teammte);
        AddRootObjectSteps<IPerson>(values => values.subject2,
            Criteria.Driver2, Criteria.Subject2, Criteria.OvertakeVictim, Criteria.TeamOrderVictim);
        AddRootObjectSteps<Enum>(_ => CurrentTextValues.AverageWeather.rain, Criteria.AverageRainType);
        AddRootObjectSteps<Enum>(_ => CurrentTextValues.AverageWeather.cloud, Criteria.AverageCloudType);
        // Calls CreateFan each time the step is resolved, so the fan isn't remembered between
        // placeholders.
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.CreateFan(), Criteria.Fan);
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.Engineer, Criteria.Engineer);
        AddRootObjectSteps<bool>(_ => false, Criteria.SenderGivenBetterPart);
        AddRootObjectSteps<IPlayerTextValues>(_ => CurrentTextValues.Player, Criteria.Player);
        // Null if the subject is missing or is no person.
        AddRootObjectSteps<ITeamTextValues>(values => (values.subject as IPerson)?.GetTeam(), Criteria.SubjectTeam);
        AddRootObjectSteps<ITeamTextValues>(_ => CurrentTextValues.Team, Criteria.Team, Criteria.PlayerTeam);
        // The names count the drivers from 1, the index counts from 0.
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.PlayerDriver(0), Criteria.PlayerDriver1);
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.PlayerDriver(1), Criteria.PlayerDriver2);
        // Draws a driver each time the step is resolved, so two placeholders in one text can lead
        // to different drivers.
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.PlayerDriver(RandomUtility.GetRandomInc(0, 1)), Criteria.RandomPlayerDriver);
        AddRootObjectSteps<PartType>(values => (PartType)values.partType, Criteria.CarPart, Criteria.PartType);
        // Always leads to this part, whatever part the values contain.
        AddRootObjectSteps<PartType>(_ => PartType.Brakes, Criteria.Brakes);
        AddRootObjectSteps<PartType>(_ => PartType.Gearbox, Criteria.Gearbox);
        AddRootObjectSteps<IChampionshipTextValues>(_ => CurrentTextValues.Championship, Criteria.Championship, Criteria.RandomChampionship, Criteria.TheChampionship);
        AddRootObjectSteps<int>(_ => CurrentTextValues.SeriesID, Criteria.Tier);
        // The place in the name is one higher than the index in the standings, so Number1Place
        // reads index 0. An entry must exist there, or the access throws.
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.Standings[0], Criteria.Number1SessionPlacePlayerDriver, Criteria.Number1Place, Criteria.Number1DC);
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.Standings[1], Criteria.Number2SessionPlacePlayerDriver, Criteria.Number2Place, Criteria.Number2DC);
        // Needs standings with at least nine entries.
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.Standings[8], Criteria.Number9Place);
        AddRootObjectSteps<ITeamTextValues>(_ => CurrentTextValues.Standings[0].GetTeam(), Criteria.Number1TC);
        AddRootObjectSteps<IPerson>(_ => CurrentTextValues.RandomDriver(), Criteria.RandomDriver, Criteria.RandomSessionDriver);
        AddRootObjectSteps<ITeamTextValues>(_ => CurrentTextValues.RandomDriver().GetTeam(), Criteria.RandomTeam);
    }

    /// <summary>
    /// The type argument only describes the kind of content. These steps write it to the builder
    /// and return null, even where the type is int.
    /// </summary>
    private static void AddTextSteps()
    {
        // These steps share intValue1, so a text can't show two different numbers with them,
        // except that an ordinal number goes first.
        AddRootTextSteps<int>(WriteNumber, Criteria.Number, Criteria.Days, Criteria.Minutes, Criteria.Feet, Criteria.Age,
            Criteria.OrdinalNumber, Criteria.Number1, Criteria.AmountOfPitstops);
        AddRootTextSteps<int>((text, values) => { GameUtility.Append(text, values.intValue1); text.Append('%'); }, Criteria.Percentage);
        // Uses another value than Feet and Number1, so that a text can contain both feet and
        // inches, or two numbers.
        AddRootTextSteps<int>((text, values) => GameUtility.Append(text, values.intValue2), Criteria.Number2, Criteria.Inches);
        AddRootTextSteps<int>((text, values) => GameUtility.Append(text, values.intValue3), Criteria.Number3);
        // The amount comes from intValue2, which leaves intValue1 free for a number in the same
        // text. Number2 and Inches would show the same value as the amount.
        AddRootTextSteps<int>((text, values) => GameUtility.GetCurrencyString(text, values.intValue2), Criteria.Money);
        AddRootTextSteps<int>((text, values) => GameUtility.GetCurrencyStringWithSign(text, values.intValue2), Criteria.MoneyWithSign);

        // All of these write floatValue1 and differ only in the format: 2.456 becomes 2.5 with
        // "0.0", 2.46 with "0.00" and 2.456 with "N3". The decimal sign comes from the formatter
        // of Localisation.
        WriteFloat("", Criteria.FloatNumber);
        WriteFloat("0.0", Criteria.PitStopTime);
        WriteFloat("0.00", Criteria.Number2Decimals);
        WriteFloat("N3", Criteria.PurpleSectorTime, Criteria.GreenSectorTime, Criteria.FastestPitstopTime);

        AddRootTextSteps<string>((text, values) => text.Append(Localisation.GetTextOrKey(values.stringValue1)),
            Criteria.String, Criteria.EngineBoughtID, Criteria.MediaOutlet, Criteria.RandomMediaOutlet);
        AddRootTextSteps<string>((text, values) => text.Append(Localisation.GetTextOrKey(values.stringValue2)), Criteria.String2);
        // The steps write the same text; the different capitals in their names have no effect on
        // it.
        AddRootTextSteps<string>((text, values) => WritePartName(text, (PartType)values.partType), Criteria.Part, Criteria.PartCamelCase, Criteria.CarPartName, Criteria.PART);
        // If the subject is no person, null is appended, which writes nothing.
        AddRootTextSteps<string>((text, values) => text.Append((values.subject as IPerson)?.name), Criteria.DriverName);
        AddRootTextSteps<string>((text, values) => text.Append((values.subject as IPerson)?.firstName), Criteria.DriverFirstName);
        AddRootTextSteps<string>((text, values) => text.Append((values.subject as IPerson)?.lastName),
            Criteria.DriverNameShort, Criteria.PersonNameShort, Criteria.TeammateLastName);
        // A missing engineer or team leaves the place in the text empty instead of causing an
        // error.
        AddRootTextSteps<string>((text, _) => text.Append(CurrentTextValues.Engineer?.firstName), Criteria.EngineerFirstName);
        AddRootTextSteps<string>((text, _) => text.Append(CurrentTextValues.Team?.teamName), Criteria.TeamName);
        AddRootTextSteps<string>((text, _) => Localisation.Localise(text, CurrentTextValues.Circuit?.Name), Criteria.CircuitName, Criteria.Location);

        AddRootTextSteps<int>((text, _) => WriteYear(text, 0), Criteria.ThisYear, Criteria.Year);
        AddRootTextSteps<int>((text, _) => WriteYear(text, 1), Criteria.NextYear);
        AddRootTextSteps<int>((text, _) => WriteYear(text, 2), Criteria.TwoYearsAhead);
        AddRootTextSteps<int>((text, _) => text.Append(CurrentTextValues.TargetPlace), Criteria.PlayerTargetPosition, Criteria.SponsorTargetPosition);
        AddRootTextSteps<int>((text, _) => GameUtility.Append(text, CurrentTextValues.LapsRemaining), Criteria.LapsRemaining);
        AddRootTextSteps<int>((text, _) => GameUtility.Append(text, CurrentTextValues.CurrentLap), Criteria.LapCount, Criteria.SimulationLaps);
        // The cast cuts off the fraction, so only full minutes count: 150 seconds are written as
        // 2.
        AddRootTextSteps<int>((text, _) => text.Append((int)(CurrentTextValues.ElapsedRaceSeconds / 60)), Criteria.SimulationMins);
        AddRootTextSteps<string>((text, _) => text.Append(CurrentTextValues.Championship?.Name), Criteria.ChampionshipAcronym);
        AddRootTextSteps<string>((text, _) => text.Append(CurrentTextValues.GuestTeamPrincipalName), Criteria.FETeamPrincipalName);
        AddRootTextSteps<string>((text, _) => text.Append(CurrentTextValues.GuestTeamName), Criteria.FETeamPrincipalTeam);
    }

    /// <summary>
    /// Writes the ordinal number from <paramref name="values"/>, such as 3rd, and removes it there,
    /// so that it is written only once. If there is no ordinal number, writes the first whole number.
    /// </summary>
    private static void WriteNumber(StringBuilder text, StringVariableParser values)
    {
        if (string.IsNullOrEmpty(values.ordinalNumberString)) GameUtility.Append(text, values.intValue1);
        else text.Append(values.ordinalNumberString);
        // Changes the values of the caller, so the order of the placeholders matters: with "3rd"
        // and an intValue1 of 5, the first one writes 3rd and the next one 5.
        values.ordinalNumberString = null;
    }

    /// <summary>
    /// Takes the year from the clock of the services and not from the system directly, so it
    /// follows whatever clock is set there.
    /// </summary>
    private static void WriteYear(StringBuilder text, int ahead) => text.Append(Services.Current.Clock.GetLocalNow().Year + ahead);

    /// <summary>
    /// A part that isn't listed passes null as the key, so a new member of PartType needs its own
    /// line here.
    /// </summary>
    private static void WritePartName(StringBuilder text, PartType part) => Localisation.Localise(text, part switch
    {
        PartType.Brakes => Texts.Brakes,
        PartType.Gearbox => Texts.Gearbox,
        PartType.Suspension => Texts.Suspension,
        _ => null,
    });

    /// <summary>
    /// Throws instead of returning null, so that the message names the person who isn't racing.
    /// </summary>
    private static ISessionDriver Racing(IPerson person) =>
        person as ISessionDriver ?? throw new InvalidCastException($"{person.name} drives in no race.");

    // ---- Adding steps to the tables ----

    private static void AddRootObjectSteps<TKind>(Func<StringVariableParser, object?> findObject, params Criteria[] steps)
    {
        // Add throws if a step is there already, so each step may occur only once in
        // AddObjectSteps and AddTextSteps together. The object and the builder are ignored,
        // because a root step depends on nothing before it.
        foreach (var step in steps) RootSteps.Add(step, new(typeof(TKind), (_, _, values) => findObject(values)));
    }

    private static void AddRootTextSteps<TKind>(Action<StringBuilder, StringVariableParser> writeText, params Criteria[] steps)
    {
        // Wraps the action in AppendText, so that the check for a missing builder applies to each
        // root text step.
        foreach (var step in steps) RootSteps.Add(step, new(typeof(TKind), (_, text, values) => AppendText(step, text, builder => writeText(builder, values))));
    }

    private static void WriteFloat(string format, params Criteria[] steps) => AddRootTextSteps<float>(
        (text, values) => text.Append(values.floatValue1.ToString(format, Localisation.numberFormatter)), steps);

    /// <summary>
    /// The builder is null when a value is wanted and not a text, as in a comparison. Returning
    /// null shows that no object was reached from which another step could go on.
    /// </summary>
    private static object? AppendText(Criteria step, StringBuilder? text, Action<StringBuilder> appendText)
    {
        appendText(text ?? throw new InvalidOperationException($"{step} is a text and cannot be compared."));
        return null;
    }

    /// <summary>
    /// The table is already in the list while it is still empty. The returned builder fills the
    /// same dictionary, so nothing has to be added at the end of the chain.
    /// </summary>
    private static StepTableBuilder<T> AddStepTable<T>(string errorSubject)
    {
        var steps = new Dictionary<Criteria, Step>();
        StepTables.Add((typeof(T), errorSubject, steps));
        return new(steps);
    }

    /// <summary>
    /// Casts each object to T without a check, so the caller has to choose the table that fits the
    /// object. Each method returns the builder itself, which allows the calls to be chained.
    /// </summary>
    private sealed class StepTableBuilder<T>(Dictionary<Criteria, Step> steps)
    {
        public StepTableBuilder<T> AddObjectStep(Criteria step, Func<T, object?> findObject)
        {
            // The ResultType stays null, because it is only given for steps with which a
            // placeholder can begin.
            steps.Add(step, new(null, (from, _, _) => findObject((T)from!)));
            return this;
        }

        public StepTableBuilder<T> AddTextStep(Criteria step, Action<T, StringBuilder> writeText)
        {
            steps.Add(step, new(null, (from, text, _) => AppendText(step, text, builder => writeText((T)from!, builder))));
            return this;
        }

        /// <summary>
        /// A null text writes nothing, as for the team name of a player without a team.
        /// </summary>
        public StepTableBuilder<T> Text(Criteria step, Func<T, string?> getText) => AddTextStep(step, (from, text) => text.Append(getText(from)));
    }
}
