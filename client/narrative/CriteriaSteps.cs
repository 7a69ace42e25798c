using System.Text;
using Career;
using static CriteriaEnum;

/// <summary>
/// Defines what each step of a path does: it leads from the current object to another one, or writes a text.
/// <see cref="Step.Kind"/> is the type of the result. It is null for steps that only work on one type of object.
/// </summary>
public static class CriteriaSteps
{
    public sealed record Step(Type? Kind, Func<object?, StringBuilder?, StringVariableParser, object?> Resolve);

    private static NarrativeWorld World => Services.Current.Narrative;

    /// <summary>Steps at the beginning of a path, or after an object that has no steps of its own.</summary>
    public static readonly Dictionary<Criteria, Step> Root = [];

    /// <summary>One table of steps for each type of object, such as persons or teams. The first table whose type fits is used.</summary>
    public static readonly List<(Type Of, string Fault, Dictionary<Criteria, Step> Steps)> Tables = [];

    static CriteriaSteps()
    {
        AddObjects();
        AddTexts();

        Of<IPerson>("Person Criteria type")
            .Text(Criteria.Name, person => person.name)
            .Text(Criteria.FirstName, person => person.firstName)
            .Text(Criteria.LastName, person => person.lastName)
            .To(Criteria.Team, person => person is ISessionDriver ? person.GetTeam() : null)
            .Write(Criteria.FastestLapTime, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .Write(Criteria.FastestLap, (person, text) => GameUtility.GetLapTimeText(text, Racing(person).fastestLapTime))
            .Write(Criteria.Position, (person, text) => GameUtility.OrdinalString(Racing(person).standingsPosition, text))
            .Write(Criteria.CurrentCompound, (person, text) => Localisation.Localise(text, Racing(person).compoundKey))
            .Write(Criteria.DOBLong, (person, text) => text.Append(((IHasBirthYear)person).GetDateOfBirthYear()))
            .Write(Criteria.DOBShort, (person, text) => GameUtility.Append(text, ((IHasBirthYear)person).GetDateOfBirthYear() % 100, 2));

        Of<ITeamSubject>("Team Criteria type")
            .Text(Criteria.Name, team => team.teamName)
            .To(Criteria.Status1Driver, team => team.driver1);

        Of<PartType>("Car Part Criteria type")
            .Write(Criteria.Name, (part, text) => WritePartName(text, part));

        Of<IPlayerSubject>("Car Part Criteria type")
            .Text(Criteria.Name, player => player.name)
            .Text(Criteria.TeamName, player => player.team?.teamName)
            .To(Criteria.Team, player => player.team);

        Of<IChampionshipSubject>("Car Part Criteria type")
            .Text(Criteria.Name, championship => championship.Name)
            .Text(Criteria.Acronym, championship => championship.Name)
            .Text(Criteria.TheName, championship => championship.Name)
            .Text(Criteria.TheAcronym, championship => championship.Name);

        Of<ICircuitSubject>("Car Part Criteria type")
            .To(Criteria.Enum, circuit => circuit.CircuitEnum)
            .Write(Criteria.Name, (circuit, text) => Localisation.Localise(text, circuit.Name));
    }

    private static void AddObjects()
    {
        AddLookup<ICircuitSubject>(_ => World.Circuit, Criteria.CurrentCircuit);
        AddLookup<IPerson>(about => about.subject,
            Criteria.MediaPerson, Criteria.MersualtRep, Criteria.KitanoRep, Criteria.TectraRep, Criteria.HammerRep,
            Criteria.PlayerDriver, Criteria.Driver1, Criteria.Subject, Criteria.Driver, Criteria.Teammate, Criteria.Teammte);
        AddLookup<IPerson>(about => about.subject2,
            Criteria.Driver2, Criteria.Subject2, Criteria.OvertakeVictim, Criteria.TeamOrderVictim);
        AddLookup<Enum>(_ => World.AverageWeather.rain, Criteria.AverageRainType);
        AddLookup<Enum>(_ => World.AverageWeather.cloud, Criteria.AverageCloudType);
        AddLookup<IPerson>(_ => World.NewFan(), Criteria.Fan);
        AddLookup<IPerson>(_ => World.Engineer, Criteria.Engineer);
        AddLookup<bool>(_ => false, Criteria.SenderGivenBetterPart);
        AddLookup<IPlayerSubject>(_ => World.Player, Criteria.Player);
        AddLookup<ITeamSubject>(about => (about.subject as IPerson)?.GetTeam(), Criteria.SubjectTeam);
        AddLookup<ITeamSubject>(_ => World.Team, Criteria.Team, Criteria.PlayerTeam);
        AddLookup<IPerson>(_ => World.PlayerDriver(0), Criteria.PlayerDriver1);
        AddLookup<IPerson>(_ => World.PlayerDriver(1), Criteria.PlayerDriver2);
        AddLookup<IPerson>(_ => World.PlayerDriver(RandomUtility.GetRandomInc(0, 1)), Criteria.RandomPlayerDriver);
        AddLookup<PartType>(about => (PartType)about.partType, Criteria.CarPart, Criteria.PartType);
        AddLookup<PartType>(_ => PartType.Brakes, Criteria.Brakes);
        AddLookup<PartType>(_ => PartType.Gearbox, Criteria.Gearbox);
        AddLookup<IChampionshipSubject>(_ => World.Championship, Criteria.Championship, Criteria.RandomChampionship, Criteria.TheChampionship);
        AddLookup<int>(_ => World.SeriesID, Criteria.Tier);
        AddLookup<IPerson>(_ => World.Standings[0], Criteria.Number1SessionPlacePlayerDriver, Criteria.Number1Place, Criteria.Number1DC);
        AddLookup<IPerson>(_ => World.Standings[1], Criteria.Number2SessionPlacePlayerDriver, Criteria.Number2Place, Criteria.Number2DC);
        AddLookup<IPerson>(_ => World.Standings[8], Criteria.Number9Place);
        AddLookup<ITeamSubject>(_ => World.Standings[0].GetTeam(), Criteria.Number1TC);
        AddLookup<IPerson>(_ => World.RandomDriver(), Criteria.RandomDriver, Criteria.RandomSessionDriver);
        AddLookup<ITeamSubject>(_ => World.RandomDriver().GetTeam(), Criteria.RandomTeam);
    }

    private static void AddTexts()
    {
        AddText<int>(WriteNumber, Criteria.Number, Criteria.Days, Criteria.Minutes, Criteria.Feet, Criteria.Age,
            Criteria.OrdinalNumber, Criteria.Number1, Criteria.AmountOfPitstops);
        AddText<int>((text, about) => { GameUtility.Append(text, about.intValue1); text.Append('%'); }, Criteria.Percentage);
        AddText<int>((text, about) => GameUtility.Append(text, about.intValue2), Criteria.Number2, Criteria.Inches);
        AddText<int>((text, about) => GameUtility.Append(text, about.intValue3), Criteria.Number3);
        AddText<int>((text, about) => GameUtility.GetCurrencyString(text, about.intValue2), Criteria.Money);
        AddText<int>((text, about) => GameUtility.GetCurrencyStringWithSign(text, about.intValue2), Criteria.MoneyWithSign);

        WriteFloat("", Criteria.FloatNumber);
        WriteFloat("0.0", Criteria.PitStopTime);
        WriteFloat("0.00", Criteria.Number2Decimals);
        WriteFloat("N3", Criteria.PurpleSectorTime, Criteria.GreenSectorTime, Criteria.FastestPitstopTime);

        AddText<string>((text, about) => text.Append(Localisation.TextOf(about.stringValue1)),
            Criteria.String, Criteria.EngineBoughtID, Criteria.MediaOutlet, Criteria.RandomMediaOutlet);
        AddText<string>((text, about) => text.Append(Localisation.TextOf(about.stringValue2)), Criteria.String2);
        AddText<string>((text, about) => WritePartName(text, (PartType)about.partType), Criteria.Part, Criteria.PartCamelCase, Criteria.CarPartName, Criteria.PART);
        AddText<string>((text, about) => text.Append((about.subject as IPerson)?.name), Criteria.DriverName);
        AddText<string>((text, about) => text.Append((about.subject as IPerson)?.firstName), Criteria.DriverFirstName);
        AddText<string>((text, about) => text.Append((about.subject as IPerson)?.lastName),
            Criteria.DriverNameShort, Criteria.PersonNameShort, Criteria.TeammateLastName);
        AddText<string>((text, _) => text.Append(World.Engineer?.firstName), Criteria.EngineerFirstName);
        AddText<string>((text, _) => text.Append(World.Team?.teamName), Criteria.TeamName);
        AddText<string>((text, _) => Localisation.Localise(text, World.Circuit?.Name), Criteria.CircuitName, Criteria.Location);

        AddText<int>((text, _) => WriteYear(text, 0), Criteria.ThisYear, Criteria.Year);
        AddText<int>((text, _) => WriteYear(text, 1), Criteria.NextYear);
        AddText<int>((text, _) => WriteYear(text, 2), Criteria.TwoYearsAhead);
        AddText<int>((text, _) => text.Append(World.TargetPosition), Criteria.PlayerTargetPosition, Criteria.SponsorTargetPosition);
        AddText<int>((text, _) => GameUtility.Append(text, World.LapsRemaining), Criteria.LapsRemaining);
        AddText<int>((text, _) => GameUtility.Append(text, World.Lap), Criteria.LapCount, Criteria.SimulationLaps);
        AddText<int>((text, _) => text.Append((int)(World.SessionSeconds / 60)), Criteria.SimulationMins);
        AddText<string>((text, _) => text.Append(World.Championship?.Name), Criteria.ChampionshipAcronym);
        AddText<string>((text, _) => text.Append(World.GuestTeamPrincipal), Criteria.FETeamPrincipalName);
        AddText<string>((text, _) => text.Append(World.GuestTeam), Criteria.FETeamPrincipalTeam);
    }

    /// <summary>Writes the ordinal if there is one, and removes it; otherwise the first number.</summary>
    private static void WriteNumber(StringBuilder text, StringVariableParser about)
    {
        if (string.IsNullOrEmpty(about.ordinalNumberString)) GameUtility.Append(text, about.intValue1);
        else text.Append(about.ordinalNumberString);
        about.ordinalNumberString = null;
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

    private static void AddLookup<TKind>(Func<StringVariableParser, object?> find, params Criteria[] steps)
    {
        foreach (var step in steps) Root.Add(step, new(typeof(TKind), (_, _, about) => find(about)));
    }

    private static void AddText<TKind>(Action<StringBuilder, StringVariableParser> write, params Criteria[] steps)
    {
        foreach (var step in steps) Root.Add(step, new(typeof(TKind), (_, text, about) => Written(step, text, builder => write(builder, about))));
    }

    private static void WriteFloat(string format, params Criteria[] steps) => AddText<float>(
        (text, about) => text.Append(about.floatValue1.ToString(format, Localisation.numberFormatter)), steps);

    private static object? Written(Criteria step, StringBuilder? text, Action<StringBuilder> write)
    {
        write(text ?? throw new InvalidOperationException($"{step} is a text and cannot be compared."));
        return null;
    }

    private static TableBuilder<T> Of<T>(string fault)
    {
        var steps = new Dictionary<Criteria, Step>();
        Tables.Add((typeof(T), fault, steps));
        return new(steps);
    }

    private sealed class TableBuilder<T>(Dictionary<Criteria, Step> steps)
    {
        public TableBuilder<T> To(Criteria step, Func<T, object?> find)
        {
            steps.Add(step, new(null, (from, _, _) => find((T)from!)));
            return this;
        }

        public TableBuilder<T> Write(Criteria step, Action<T, StringBuilder> write)
        {
            steps.Add(step, new(null, (from, text, _) => Written(step, text, builder => write((T)from!, builder))));
            return this;
        }

        public TableBuilder<T> Text(Criteria step, Func<T, string?> read) => Write(step, (from, text) => text.Append(read(from)));
    }
}
