/*
 * Maps the keywords of placeholders and conditions to the code that resolves them. A path begins
 * in RootSteps, and each object it reaches selects the table in StepTables that handles the next
 * keyword: PlayerTeam gives a team, Status1Driver its driver, and LastName appends that person's
 * name. Lookup steps return an object, while text steps append to a StringBuilder and return null.
 * Values come either from the StringVariableParser that the caller filled for this text, or from
 * the game through GameValues. The static constructor registers the steps before the tables are
 * first used, and the registered functions read their values only when a path is resolved.
 */
using System.Text;
using Career;
using static CriteriaEnum;

/// <summary>
/// Defines what each step of a path does: it leads from one object to another, or writes a text.
/// <see cref="Step.ResultType"/> is the type of the result. It is null for steps that only exist for one type of object.
/// </summary>
public static class CriteriaSteps
{
    /// <summary>
    /// Resolve receives the object that the previous step returned, the builder to write to, and
    /// the caller's values. The builder is null when the path is compared instead of written, and
    /// text steps then throw.
    /// </summary>
    public sealed record Step(Type? ResultType, Func<object?, StringBuilder?, StringVariableParser, object?> Resolve);

    /// <summary>
    /// Looked up again on each access, so the registered functions see the services that are
    /// current when a text is resolved, not those present at registration.
    /// </summary>
    private static TextValues GameValues => Services.Current.TextValues;

    /// <summary>The steps with which a path can begin. They can also follow an object that has no steps of its own.</summary>
    public static readonly Dictionary<Criteria, Step> RootSteps = [];

    /// <summary>
    /// One table of steps for each type of object, such as persons or
    /// teams. If several types fit an object, the first table is used.
    /// </summary>
    public static readonly List<(Type Of, string Fault, Dictionary<Criteria, Step> Steps)> StepTables = [];

    /// <summary>
    /// The field initializers run before this body, so both collections exist here. Registering a
    /// keyword twice in the same dictionary throws, and an exception in a static constructor makes
    /// the whole class unusable. The order of the AddTable calls also matters, because an object
    /// that fits several types gets the first table.
    /// </summary>
    static CriteriaSteps()
    {
        // Both methods fill RootSteps, so a keyword may appear in only one of them.
        AddObjectSteps();
        AddTextSteps();

        // Team is null for a person who isn't a session driver, such as an engineer. The lap time,
        // position and compound steps throw for such a person, and the two DOB steps need a person
        // who implements IHasBirthYear. Both DOB steps write only a year: for 2007, DOBShort
        // passes on 2007 % 100 = 7.
        AddTable<IPerson>("Person Criteria type")
            .Text(Criteria.Name, person => person.name)
            .Text(Criteria.FirstName, person => person.firstName)
            .Text(Criteria.LastName, person => person.lastName)
            .AddObject(Criteria.Team, person => person is ISessionDriver ? person.GetTeam() : null)
            .Write(Criteria.FastestLapTime, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .Write(Criteria.FastestLap, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .Write(Criteria.Position, (person, text) => GameUtility.OrdinalString(Racing(person).standingsPosition, text))
            .Write(Criteria.CurrentCompound, (person, text) => Localisation.Localise(text, Racing(person).compoundKey))
            .Write(Criteria.DOBLong, (person, text) => text.Append(((IHasBirthYear)person).GetDateOfBirthYear()))
            .Write(Criteria.DOBShort, (person, text) => GameUtility.Append(text, ((IHasBirthYear)person).GetDateOfBirthYear() % 100, 2));

        AddTable<ITeamSubject>("Team Criteria type")
            .Text(Criteria.Name, team => team.teamName)
            .AddObject(Criteria.Status1Driver, team => team.driver1);

        AddTable<PartType>("Car Part Criteria type")
            .Write(Criteria.Name, (part, text) => WritePartName(text, part));

        AddTable<IPlayerSubject>("Car Part Criteria type")
            .Text(Criteria.Name, player => player.name)
            .Text(Criteria.TeamName, player => player.team?.teamName)
            .AddObject(Criteria.Team, player => player.team);

        // All four keywords write the plain name: no article is added and nothing is abbreviated.
        AddTable<IChampionshipSubject>("Car Part Criteria type")
            .Text(Criteria.Name, championship => championship.Name)
            .Text(Criteria.Acronym, championship => championship.Name)
            .Text(Criteria.TheName, championship => championship.Name)
            .Text(Criteria.TheAcronym, championship => championship.Name);

        // The name of a circuit is a key that has to be localised, whereas names of teams and
        // championships are appended as they are.
        AddTable<ICircuitSubject>("Car Part Criteria type")
            .AddObject(Criteria.Enum, circuit => circuit.CircuitEnum)
            .Write(Criteria.Name, (circuit, text) => Localisation.Localise(text, circuit.Name));
    }

    private static void AddObjectSteps()
    {
        AddLookup<ICircuitSubject>(_ => GameValues.Circuit, Criteria.CurrentCircuit);
        // These keywords are synonyms for the one person in values.subject, so a text can't use
        // two of them to name different people. The second person is in subject2.
        AddLookup<IPerson>(values => values.subject,
            Criteria.MediaPerson, Criteria.MersualtRep, Criteria.KitanoRep, Criteria.TectraRep, Criteria.HammerRep,
            Criteria.PlayerDriver, Criteria.Driver1, Criteria.Subject, Criteria.Driver, Criteria.Teammate, Criteria.Teammte);
        AddLookup<IPerson>(values => values.subject2,
            Criteria.Driver2, Criteria.Subject2, Criteria.OvertakeVictim, Criteria.TeamOrderVictim);
        AddLookup<Enum>(_ => GameValues.AverageWeather.rain, Criteria.AverageRainType);
        AddLookup<Enum>(_ => GameValues.AverageWeather.cloud, Criteria.AverageCloudType);
        AddLookup<IPerson>(_ => GameValues.CreateFan(), Criteria.Fan);
        AddLookup<IPerson>(_ => GameValues.Engineer, Criteria.Engineer);
        AddLookup<bool>(_ => false, Criteria.SenderGivenBetterPart);
        AddLookup<IPlayerSubject>(_ => GameValues.Player, Criteria.Player);
        AddLookup<ITeamSubject>(values => (values.subject as IPerson)?.GetTeam(), Criteria.SubjectTeam);
        AddLookup<ITeamSubject>(_ => GameValues.Team, Criteria.Team, Criteria.PlayerTeam);
        AddLookup<IPerson>(_ => GameValues.PlayerDriver(0), Criteria.PlayerDriver1);
        AddLookup<IPerson>(_ => GameValues.PlayerDriver(1), Criteria.PlayerDriver2);
        // Draws again each time it is resolved, so two placeholders with this keyword in one text
        // can name different drivers.
        AddLookup<IPerson>(_ => GameValues.PlayerDriver(RandomUtility.GetRandomInc(0, 1)), Criteria.RandomPlayerDriver);
        AddLookup<PartType>(values => (PartType)values.partType, Criteria.CarPart, Criteria.PartType);
        AddLookup<PartType>(_ => PartType.Brakes, Criteria.Brakes);
        AddLookup<PartType>(_ => PartType.Gearbox, Criteria.Gearbox);
        AddLookup<IChampionshipSubject>(_ => GameValues.Championship, Criteria.Championship, Criteria.RandomChampionship, Criteria.TheChampionship);
        AddLookup<int>(_ => GameValues.SeriesID, Criteria.Tier);
        // Standings are indexed from 0, so index 0 is first place and index 8, used below, is
        // ninth.
        AddLookup<IPerson>(_ => GameValues.Standings[0], Criteria.Number1SessionPlacePlayerDriver, Criteria.Number1Place, Criteria.Number1DC);
        AddLookup<IPerson>(_ => GameValues.Standings[1], Criteria.Number2SessionPlacePlayerDriver, Criteria.Number2Place, Criteria.Number2DC);
        AddLookup<IPerson>(_ => GameValues.Standings[8], Criteria.Number9Place);
        AddLookup<ITeamSubject>(_ => GameValues.Standings[0].GetTeam(), Criteria.Number1TC);
        AddLookup<IPerson>(_ => GameValues.RandomDriver(), Criteria.RandomDriver, Criteria.RandomSessionDriver);
        AddLookup<ITeamSubject>(_ => GameValues.RandomDriver().GetTeam(), Criteria.RandomTeam);
    }

    private static void AddTextSteps()
    {
        AddText<int>(WriteNumber, Criteria.Number, Criteria.Days, Criteria.Minutes, Criteria.Feet, Criteria.Age,
            Criteria.OrdinalNumber, Criteria.Number1, Criteria.AmountOfPitstops);
        AddText<int>((text, values) => { GameUtility.Append(text, values.intValue1); text.Append('%'); }, Criteria.Percentage);
        AddText<int>((text, values) => GameUtility.Append(text, values.intValue2), Criteria.Number2, Criteria.Inches);
        AddText<int>((text, values) => GameUtility.Append(text, values.intValue3), Criteria.Number3);
        // Reads the second number, which leaves the first free for Number: with intValue1 = 3 and
        // intValue2 = 5000, one text can mention 3 races and a sum of 5000.
        AddText<int>((text, values) => GameUtility.GetCurrencyString(text, values.intValue2), Criteria.Money);
        AddText<int>((text, values) => GameUtility.GetCurrencyStringWithSign(text, values.intValue2), Criteria.MoneyWithSign);

        // An empty format means the general one, so 12.5 stays 12.5. N3 gives three decimals and
        // group separators.
        WriteFloat("", Criteria.FloatNumber);
        WriteFloat("0.0", Criteria.PitStopTime);
        WriteFloat("0.00", Criteria.Number2Decimals);
        WriteFloat("N3", Criteria.PurpleSectorTime, Criteria.GreenSectorTime, Criteria.FastestPitstopTime);

        AddText<string>((text, values) => text.Append(Localisation.TextOf(values.stringValue1)),
            Criteria.String, Criteria.EngineBoughtID, Criteria.MediaOutlet, Criteria.RandomMediaOutlet);
        AddText<string>((text, values) => text.Append(Localisation.TextOf(values.stringValue2)), Criteria.String2);
        AddText<string>((text, values) => WritePartName(text, (PartType)values.partType), Criteria.Part, Criteria.PartCamelCase, Criteria.CarPartName, Criteria.PART);
        // If the subject is missing or isn't a person, the name is null, and appending null adds
        // nothing.
        AddText<string>((text, values) => text.Append((values.subject as IPerson)?.name), Criteria.DriverName);
        AddText<string>((text, values) => text.Append((values.subject as IPerson)?.firstName), Criteria.DriverFirstName);
        AddText<string>((text, values) => text.Append((values.subject as IPerson)?.lastName),
            Criteria.DriverNameShort, Criteria.PersonNameShort, Criteria.TeammateLastName);
        AddText<string>((text, _) => text.Append(GameValues.Engineer?.firstName), Criteria.EngineerFirstName);
        AddText<string>((text, _) => text.Append(GameValues.Team?.teamName), Criteria.TeamName);
        AddText<string>((text, _) => Localisation.Localise(text, GameValues.Circuit?.Name), Criteria.CircuitName, Criteria.Location);

        AddText<int>((text, _) => WriteYear(text, 0), Criteria.ThisYear, Criteria.Year);
        AddText<int>((text, _) => WriteYear(text, 1), Criteria.NextYear);
        AddText<int>((text, _) => WriteYear(text, 2), Criteria.TwoYearsAhead);
        AddText<int>((text, _) => text.Append(GameValues.TargetPosition), Criteria.PlayerTargetPosition, Criteria.SponsorTargetPosition);
        AddText<int>((text, _) => GameUtility.Append(text, GameValues.LapsRemaining), Criteria.LapsRemaining);
        AddText<int>((text, _) => GameUtility.Append(text, GameValues.CurrentLap), Criteria.LapCount, Criteria.SimulationLaps);
        // The cast drops the fraction: 1520 seconds / 60 = 25.33, written as 25.
        AddText<int>((text, _) => text.Append((int)(GameValues.SessionSeconds / 60)), Criteria.SimulationMins);
        AddText<string>((text, _) => text.Append(GameValues.Championship?.Name), Criteria.ChampionshipAcronym);
        AddText<string>((text, _) => text.Append(GameValues.GuestTeamPrincipal), Criteria.FETeamPrincipalName);
        AddText<string>((text, _) => text.Append(GameValues.GuestTeam), Criteria.FETeamPrincipalTeam);
    }

    /// <summary>
    /// Writes the ordinal number (such as 3rd) if there is one, and then removes it. Otherwise writes the first number.
    /// </summary>
    private static void WriteNumber(StringBuilder text, StringVariableParser values)
    {
        // With ordinalNumberString "3rd" and intValue1 3, the first Number in a text writes 3rd
        // and the next one writes 3.
        if (string.IsNullOrEmpty(values.ordinalNumberString)) GameUtility.Append(text, values.intValue1);
        else text.Append(values.ordinalNumberString);
        // This changes the caller's values, so the order in which placeholders are resolved
        // affects the result.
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

    /// <summary>
    /// Throws an error that names the person, instead of letting the step fail on a null reference.
    /// </summary>
    private static ISessionDriver Racing(IPerson person) =>
        person as ISessionDriver ?? throw new InvalidCastException($"{person.name} drives in no race.");

    // ---- Adding steps to the tables ----

    private static void AddLookup<TKind>(Func<StringVariableParser, object?> findObject, params Criteria[] steps)
    {
        // Ignores the preceding object, so a root step gives the same result wherever it stands in
        // a path. TKind is only recorded as ResultType: nothing here checks that findObject
        // returns that type, so the two must be kept in agreement.
        foreach (var step in steps) RootSteps.Add(step, new(typeof(TKind), (_, _, values) => findObject(values)));
    }

    private static void AddText<TKind>(Action<StringBuilder, StringVariableParser> write, params Criteria[] steps)
    {
        // TKind describes the kind of value written, such as int for a number. Resolve still
        // returns null.
        foreach (var step in steps) RootSteps.Add(step, new(typeof(TKind), (_, text, values) => WriteText(step, text, builder => write(builder, values))));
    }

    private static void WriteFloat(string format, params Criteria[] steps) => AddText<float>(
        (text, values) => text.Append(values.floatValue1.ToString(format, Localisation.numberFormatter)), steps);

    private static object? WriteText(Criteria step, StringBuilder? text, Action<StringBuilder> write)
    {
        // The check comes before the call to write, so a failed comparison has no side effects,
        // such as using up the ordinal number.
        write(text ?? throw new InvalidOperationException($"{step} is a text and cannot be compared."));
        return null;
    }

    private static TableBuilder<T> AddTable<T>(string errorSubject)
    {
        var steps = new Dictionary<Criteria, Step>();
        // The table is registered while still empty. The returned builder fills this same
        // dictionary through the chained calls.
        StepTables.Add((typeof(T), errorSubject, steps));
        return new(steps);
    }

    private sealed class TableBuilder<T>(Dictionary<Criteria, Step> steps)
    {
        public TableBuilder<T> AddObject(Criteria step, Func<T, object?> findObject)
        {
            // The object must be a T, which holds if the table was chosen by its type. ResultType
            // is null because the keyword's meaning depends on the table.
            steps.Add(step, new(null, (from, _, _) => findObject((T)from!)));
            return this;
        }

        public TableBuilder<T> Write(Criteria step, Action<T, StringBuilder> write)
        {
            steps.Add(step, new(null, (from, text, _) => WriteText(step, text, builder => write((T)from!, builder))));
            return this;
        }

        /// <summary>
        /// A null string appends nothing, so a player without a team leaves TeamName blank.
        /// </summary>
        public TableBuilder<T> Text(Criteria step, Func<T, string?> readText) => Write(step, (from, text) => text.Append(readText(from)));
    }
}
