/*
 * Builds the complete setup message for a race from a seed and a few options. Create first makes
 * the stats of each team, with a strength that falls from the first place in TeamNames to the
 * last, and then has Qualify rank all cars. The stats are written as JSON in the form that
 * PlayFabTeamStats.Convert reads. All random choices draw from one generator, so the result
 * depends on the order of the draws as well as on the seed.
 */
namespace VLTShared;

/// <summary>The strength of generated teams, from 0 to 1, and the difference between the best and the worst.</summary>
public sealed record TeamGeneratorOptions(float AverageStrength = 0.6f, float StrengthSpread = 0.18f)
{
    public RaceRules.QualifyingType Qualifying { get; init; } = RaceRules.QualifyingType.Standard;

    /// <summary>
    /// How many teams are controlled by players, starting with the first. The computer controls the others.
    /// </summary>
    public int PlayerCount { get; init; }

    public short GameMode { get; init; } = (short)GameModes.Championship;

    public short Tier { get; init; } = 3;
}

/// <summary>
/// Generates ten teams with cars, drivers and traits, and their qualifying result.
/// The same seed gives the same teams. On average, the first team is the strongest.
/// </summary>
public sealed class TeamGenerator(int seed)
{
    /// <summary>
    /// The place in this list becomes the team ID and sets the expected strength. The names also
    /// serve as player IDs, by which PlayFabTeamStats.Convert matches teams and players, so they
    /// must be unique: two equal names would give four players instead of two.
    /// </summary>
    public static readonly IReadOnlyList<string> TeamNames =
    [
        "Corvane", "Kestrel Nord", "Vesterholm", "Solmare", "Arrowden",
        "Pelagos", "Greywick", "Thistlow", "Tarnhollow", "Ostrand",
    ];

    /// <summary>The engine modes that each type of engine offers. All types offer the medium mode.</summary>
    private static readonly EngineMode[][] Engines =
    [
        [EngineMode.High, EngineMode.Medium, EngineMode.Low],
        [EngineMode.Overtake, EngineMode.Medium, EngineMode.Low],
        [EngineMode.SuperOvertake, EngineMode.Medium, EngineMode.SuperLow],
        [EngineMode.Overtake, EngineMode.Medium, EngineMode.EcoMode],
        [EngineMode.High, EngineMode.Medium, EngineMode.Durable],
        [EngineMode.DurableOvertake, EngineMode.Medium, EngineMode.Low],
        [EngineMode.SuperDurable, EngineMode.Medium, EngineMode.EcoMode],
        [EngineMode.Overcharge, EngineMode.Medium, EngineMode.Charge],
    ];

    /// <summary>
    /// Each of the three lists must hold at least one ID, because PickTraitOrNone always reads an
    /// element.
    /// </summary>
    private readonly IReadOnlyList<int> _driverTraitIds = RaceBalancingValues.GetTraitIds(11);
    private readonly IReadOnlyList<int> _engineTraitIds = RaceBalancingValues.GetTraitIds(21);
    private readonly IReadOnlyList<int> _strategyTraitIds = RaceBalancingValues.GetTraitIds(31);

    /// <summary>
    /// Its state carries over between calls, so a second Create on the same generator gives other
    /// teams than the first. Adding, removing or reordering draws changes the teams that a seed
    /// gives.
    /// </summary>
    private readonly Random _random = new(seed);

    public MSG_Wrapper_SetupTeamsConfig Create(TeamGeneratorOptions options)
    {
        // The array is necessary: a lazy query would create new random teams each time it is read,
        // and the JSON and the qualifying result would then describe different ones.
        var teams = TeamNames.Select((name, place) => CreateTeam(options, place)).ToArray();
        // Both the JSON and the player data mark a team as a bot from the same test: with a
        // PlayerCount of 2, teams 0 and 1 belong to players. The rival index flips the lowest bit,
        // which pairs 0 with 1, 2 with 3 and so on up to 8 with 9. This needs an even number of
        // teams.
        return new()
        {
            playersJsonData = Json.Write(teams.Select((team, i) => new PlayFabTeamStats.JsonEntry
            {
                id = TeamNames[i],
                B = i >= options.PlayerCount,
                RaceDeck = Json.Write(team),
            })),
            playersSkillLevel = new short[teams.Length],
            playerData =
            [
                .. teams.Select((team, i) => new RSPPlayerData
                {
                    playerPlayfabID = TeamNames[i],
                    isBot = i >= options.PlayerCount,
                    playerTeamIndex = (short)i,
                    rivalTeamIndex = (short)(i ^ 1),
                })
            ],
            qualifyingResults = Qualify(teams, options.Qualifying),
            gameModeID = options.GameMode,
            tier = options.Tier,
        };
    }

    private TeamRaceStats CreateTeam(TeamGeneratorOptions options, int place)
    {
        // Spreads the strength evenly around the average. With the default options, the first team
        // gets 0.6 + 0.18 * 0.5 = 0.69 and the last 0.6 - 0.18 * 0.5 = 0.51. The divisor is a
        // float to avoid integer division, and it needs at least two teams.
        var strength = options.AverageStrength + options.StrengthSpread * (0.5f - place / (TeamNames.Count - 1f));
        // Drawn once for the team, so both cars have the same strategy trait or none, while driver
        // and engine traits are drawn for each car.
        var strategy = PickTraitOrNone(_strategyTraitIds);
        return new()
        {
            Car1Stats = CreateCar(strength),
            Car2Stats = CreateCar(strength),
            Car1Traits = [.. PickTraitOrNone(_driverTraitIds), .. PickTraitOrNone(_engineTraitIds), .. strategy],
            Car2Traits = [.. PickTraitOrNone(_driverTraitIds), .. PickTraitOrNone(_engineTraitIds), .. strategy],
            Driver1Stats = CreateDriver(strength),
            Driver2Stats = CreateDriver(strength),
            FieldSpreadInSeconds = 1,
        };
    }

    private TeamRaceStats.CarRaceStats CreateCar(float strength)
    {
        // The small variation lets the two cars of a team differ, and the clamp keeps the 0 to 1
        // range that PERF01 promises even for extreme options.
        var performance = Math.Clamp(strength + NextBetween(-0.02f, 0.02f), 0, 1);
        // The casts cut off the fraction, so a performance of 0.625 gives a PERF of 625.
        // ConvertAll makes a new array for each car, so the shared engine table can't be changed
        // through it.
        return new()
        {
            PERF01 = performance,
            PERF = (int)(performance * 1000),
            REL = (int)NextBetween(62, 98),
            FE = (int)NextBetween(35, 70),
            PIT = MathF.Round(NextBetween(2.2f, 4.2f), 2),
            EM = Array.ConvertAll(Engines[_random.Next(Engines.Length)], mode => (int)mode),
        };
    }

    private TeamRaceStats.DriverRaceStats CreateDriver(float strength)
    {
        // The driver gets a personal average first and each skill then varies around it, so his
        // skills stay close together. A strength of 0.6 gives 84, with an average between 75 and
        // 93 and skills between 68 and 100. The strength is not clamped here, so the limits of 30
        // and 130 catch extreme options.
        var averageSkill = 45 + 65 * strength + NextBetween(-9, 9);
        int CreateSkill() => (int)Math.Clamp(averageSkill + NextBetween(-7, 7), 30, 130);
        var driver = new TeamRaceStats.DriverRaceStats
        {
            OV = CreateSkill(), DF = CreateSkill(), SM = CreateSkill(), SP = CreateSkill(), QL = CreateSkill(),
            RS = CreateSkill(),
        };
        // Integer division rounds down: skills that add up to 500 give a rating of 83.
        driver.OR = (driver.OV + driver.DF + driver.SM + driver.SP + driver.QL + driver.RS) / 6;
        return driver;
    }

    /// <summary>Picks a random trait, or none in one case out of three.</summary>
    private int[] PickTraitOrNone(IReadOnlyList<int> traits)
    {
        // The trait is drawn even if it is then dropped, so each call makes two draws and the
        // outcome doesn't shift the later ones.
        var trait = traits[_random.Next(traits.Count)];
        return _random.Next(3) < 2 ? [trait] : [];
    }

    private RSPPlayerQualifyingData[] Qualify(TeamRaceStats[] teams, RaceRules.QualifyingType type)
    {
        // Turned into an array so that the positions set below end up in the same record objects
        // that are returned.
        var records = teams.Select((team, i) => new RSPPlayerQualifyingData
        {
            playerPlayfabID = TeamNames[i],
            playerTeamIndex = (short)i,
            car1SelectionTyre = (short)SessionStrategy.TyreOption.First,
            car2SelectionTyre = (short)SessionStrategy.TyreOption.First,
            car1QualifyingPower = Power(team.Car1Stats, team.Driver1Stats!),
            car2QualifyingPower = Power(team.Car2Stats, team.Driver2Stats!),
        }).ToArray();

        // Splits each record into one entry per car, both pointing to that record, so that all 20
        // cars are ranked together. The rank is calculated before sorting, which gives each car
        // one fixed random number. In the reverse type the power is negated: 120 ranks ahead of
        // 146, as -120 is the greater number.
        var qualifyingOrder = records.SelectMany(record => new[] { (Record: record, Car: 1), (Record: record, Car: 2) })
            .Select(car => (car.Record, car.Car,
                Power: car.Car == 1 ? car.Record.car1QualifyingPower : car.Record.car2QualifyingPower))
            .Select(car => (car.Record, car.Car, Rank: Rank(car.Power)))
            .OrderByDescending(car => car.Rank)
            .ToList();
        for (var i = 0; i < qualifyingOrder.Count; i++)
        {
            // Positions start at 1 and are written back to the field of the right car.
            if (qualifyingOrder[i].Car == 1)
                qualifyingOrder[i].Record.car1QualifyingPosition = (short)(i + 1);
            else
                qualifyingOrder[i].Record.car2QualifyingPosition = (short)(i + 1);
        }
        // Still in team order; only the position fields tell the qualifying order.
        return records;

        // If two cars have the same qualifying power, the random number decides which of them is ahead.
        float Rank(short qualifyingPower) => type switch
        {
            RaceRules.QualifyingType.Reverse => -qualifyingPower + _random.NextSingle(),
            RaceRules.QualifyingType.Random => _random.NextSingle(),
            _ => qualifyingPower + _random.NextSingle(),
        };
    }

    /// <summary>
    /// Adds the qualifying skill and the performance in whole percent: a skill of 84 and a
    /// performance of 0.625 give 84 + 62 = 146. Since the sum is whole, the random fraction added
    /// in Rank serves to separate equal cars.
    /// </summary>
    private static short Power(TeamRaceStats.CarRaceStats car, TeamRaceStats.DriverRaceStats driver) =>
        (short)(driver.QL + MathF.Floor(car.PERF01 * 100));

    /// <summary>
    /// NextSingle is below 1, so the maximum is an upper limit that is practically never reached. A
    /// cast to int thus gives 62 to 97 for the range from 62 to 98.
    /// </summary>
    private float NextBetween(float min, float max) => min + (max - min) * _random.NextSingle();
}
