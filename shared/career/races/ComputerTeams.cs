namespace Career;

/// <summary>
/// The nine computer teams of a championship. The championship decides how strong
/// they are, and <see cref="BuiltInTeams"/> gives each its own strengths and
/// weaknesses. In addition, their values change a little at random every week.
/// </summary>
/// <param name="bannedStrategies">The IDs of the strategies that no team may use; null if all are allowed.</param>
public sealed class ComputerTeams(GameContent content, HashSet<string>? bannedStrategies = null)
{
    public const int Count = 9;

    /// <summary>The card IDs of the two drivers with whom every career begins.</summary>
    public static readonly string[] InitialDriverIDs = ["DC18", "DC40"];

    public static string Id(int championship, int computerTeamIndex) => $"rival-{championship}-{computerTeamIndex}";

    public static bool TryParseTeamID(string id, out int championship, out int computerTeamIndex)
    {
        championship = computerTeamIndex = 0;
        if (!id.StartsWith("rival-", StringComparison.Ordinal)) return false;
        if (id.IndexOf(TournamentTeamNumberPrefix) is > 0 and var separatorIndex) id = id[..separatorIndex];
        var lastHyphenIndex = id.LastIndexOf('-');
        return lastHyphenIndex > 6 && int.TryParse(id.AsSpan(6, lastHyphenIndex - 6), out championship)
            && int.TryParse(id.AsSpan(lastHyphenIndex + 1), out computerTeamIndex)
            && computerTeamIndex is >= 1 and <= Count;
    }

    // ---- Tournament teams, which replace the nine computer teams ----

    public const string TournamentTeamGroupID = "masters";
    private const char TournamentTeamNumberPrefix = '@';

    public static string CreateTournamentTeamID(int championship, int computerTeamIndex, int tournamentTeamNumber) =>
        $"{Id(championship, computerTeamIndex)}{TournamentTeamNumberPrefix}{tournamentTeamNumber}";

    /// <returns>
    /// The team's number on the tournament's leaderboard; -1 if the ID isn't that of a tournament team.
    /// </returns>
    public static int GetTournamentTeamNumber(string id) => TryParseTeamID(id, out _, out _)
        && id.IndexOf(TournamentTeamNumberPrefix) is > 0 and var separatorIndex
        && int.TryParse(id.AsSpan(separatorIndex + 1), out var team) && team >= 0
            ? team
            : -1;

    /// <returns>The team's name; null if the ID isn't that of a computer team.</returns>
    public static string? GetTeamName(string id)
    {
        if (!TryParseTeamID(id, out _, out var computerTeamIndex)) return null;
        var tournamentTeam = GetTournamentTeamNumber(id);
        return tournamentTeam >= 0
            ? TeamNameGenerator.Name(TournamentTeamGroupID, tournamentTeam)
            : BuiltInTeams.All[computerTeamIndex].Name;
    }

    public static IEnumerable<string> Ids(int championship) =>
        Enumerable.Range(1, Count).Select(computerTeamIndex => Id(championship, computerTeamIndex));

    /// <summary>
    /// A team's rank by strength in a championship, from 0 for
    /// the weakest. The order is different in every championship.
    /// </summary>
    public static int GetWeakerTeamCount(int championship, int computerTeamIndex)
    {
        var order = Enumerable.Range(1, Count).ToArray();
        new Dice("strength", championship).Shuffle(order);
        return Array.IndexOf(order, computerTeamIndex);
    }

    public static int SkillLevel(int championship, int computerTeamIndex) =>
        10 * Step(championship) + GetWeakerTeamCount(championship, computerTeamIndex);

    public static int GetWeakestTeamSkillLevel(int championship) => 10 * Step(championship);

    private static int Step(int championship) => Math.Clamp(championship, 0, 21);

    /// <param name="performanceReductionFactor">How much weaker the team is than usual.
    /// 1 makes an average team as slow as the weakest one normally is.</param>
    /// <param name="unavailableDriverIDs">
    /// The IDs of the drivers in players' cars, who can't drive for a computer team as well.
    /// </param>
    public RaceTeam Build(ChampionshipData championship, int series, int computerTeamIndex, int week,
        double performanceReductionFactor = 0, params string[] unavailableDriverIDs)
    {
        var random = new Dice("rival", championship.ID, computerTeamIndex, week);
        var strength = -1 + 2.0 * GetWeakerTeamCount(championship.ID, computerTeamIndex) / (Count - 1);
        var teamStatModifiers = BuiltInTeams.All[computerTeamIndex].StatModifiers;
        var quarterPerformanceRange = (championship.PerformanceMax - championship.PerformanceMin) / 4.0;
        var averagePerformance = (championship.PerformanceMax + championship.PerformanceMin) / 2.0
            - performanceReductionFactor * quarterPerformanceRange;
        var rating = (championship.DriverOVRMin + championship.DriverOVRMax) / 2.0;
        var step = Step(championship.ID);
        var isTopTier = content.Series(series)?.EndGame == true;

        var drivers = PickDrivers(championship, series, GetWeakerTeamCount(championship.ID, computerTeamIndex),
            unavailableDriverIDs);
        var strategies = Open(content.Cards.Strategies, series, championship)
            .FindAll(card => bannedStrategies?.Contains(card.ID) != true);
        var engines = content.Cards.Engines
            .Where(e => e is { Removed: false, IsCustom: false } && e.UnlockSeries <= series).ToList();
        engines = [.. engines.Where(e => e.UnlockSeries == engines.Max(best => best.UnlockSeries))];

        return new(content, Car(0), Car(1));

        RaceCar Car(int seatIndex)
        {
            var targetRating = rating + 4 * strength + random.NextDeviation(2);
            var driver = drivers[seatIndex];
            var statShift = (int)Math.Round(targetRating) - driver.GetOverallStat();
            int[] modifiersByDriverStat =
            [
                0, 0, teamStatModifiers.Smoothness, teamStatModifiers.Race, teamStatModifiers.Qualifying,
                teamStatModifiers.Starts
            ];
            var deltas = new int[6];
            for (var stat = 0; stat < 6; stat++)
                deltas[stat] = Math.Clamp(driver.Stats[stat] + statShift + modifiersByDriverStat[stat], 1, 100)
                    - driver.Stats[stat];

            var strategy = random.Pick(strategies);
            var engine = random.Pick(engines);
            // The stronger a team, the more of its engine's traits are active.
            int[] engineTraits =
            [
                .. engine.Traits
                    .Where(trait => content.RaceTraitsById.ContainsKey(trait) && random.Chance(30 + 25 * strength))
            ];
            var performance = averagePerformance + quarterPerformanceRange * (strength + random.NextDeviation(0.25))
                + teamStatModifiers.Performance;
            var reliability = 72 + step / 2 + 3 * strength + teamStatModifiers.Reliability;
            var fuelEfficiency = 50 + step;
            return new()
            {
                Driver = driver, DriverStatIncreases = deltas, DriverTraitIds = [driver.TraitIds[0]],
                StrategyCardTraitId = strategy.TraitID,
                StrategyCardID = strategy.ID,
                Engine = engine, EngineTraitIds = engineTraits,
                EngineModes = [.. engine.EngineModes.Select(slot => slot.Ids[0])],
                // Choose the values of the parts so that engine and parts
                // together have the values that the team should have.
                PartsPerformance = (int)Math.Round(performance) - engine.TopSpeedBase,
                PartsReliability = (int)Math.Round(4 * reliability) - engine.ReliabilityBase,
                FuelEfficiencyLevel = Math.Clamp((fuelEfficiency - engine.FuelEfficiencyBase) / Math.Max(1,
                    engine.FuelEfficiencyPerLevel), 0, engine.MaxFuelEfficiencyLevel),
                PitTime = (float)((isTopTier ? 2.8 : 6.3 - 0.16 * step) + random.NextDeviation(0.3)
                    + teamStatModifiers.ExtraPitStopSeconds),
            };
        }
    }

    /// <summary>
    /// The ID of a team's livery, which also decides which type of car the team drives. The allowed types
    /// are distributed among the teams, and each team keeps its type and its livery from race to race.
    /// </summary>
    /// <param name="eventData">The event in which the team races; null outside events.</param>
    public int Livery(SeriesData series, ChampionshipData championship, int computerTeamIndex,
        EventChampionshipData? eventData = null)
    {
        var allLiveries = content.Vehicles.liveryData;
        var availableLiveries = allLiveries.FindAll(livery => series.Liveries.Contains(livery.ID)
            && IsCarAllowed(championship.CarType, livery)
            && (eventData != null || !SeriesData.IsElectric(livery.VehicleID)));
        // If the series has no livery for the cars of the event, use the liveries of all series.
        if (eventData != null && !availableLiveries.Exists(livery => IsCarAllowed(eventData.carType, livery)))
            availableLiveries = allLiveries.FindAll(livery => IsCarAllowed(eventData.carType, livery));
        if (availableLiveries.Count == 0) return LiveryPropertiesEntry.DefaultLiveryID;
        var liveriesByCarModel = availableLiveries.ToLookup(livery => livery.VehicleID).ToArray();
        LiveryPropertiesEntry[] liveriesOfCarModel =
            [.. liveriesByCarModel[computerTeamIndex % liveriesByCarModel.Length]];
        return liveriesOfCarModel[computerTeamIndex % liveriesOfCarModel.Length].ID;

        bool IsCarAllowed(string type, LiveryPropertiesEntry livery) =>
            content.Vehicles.championshipFilters.Find(filter => filter.name == type)?.HasVehicleID(livery.VehicleID)
            != false;
    }

    /// <summary>Replaces a team's drivers. The new ones get the skills of the old ones.</summary>
    public static void ReplaceDrivers(RaceTeam team, params ReadOnlySpan<DriverBalanceData> drivers)
    {
        for (var i = 0; i < drivers.Length; i++)
        {
            var (car, driver) = (team.Cars[i], drivers[i]);
            for (var stat = 0; stat < car.DriverStatIncreases.Length; stat++)
                car.DriverStatIncreases[stat] += car.Driver.Stats[stat] - driver.Stats[stat];
            car.Driver = driver;
            car.DriverTraitIds = [driver.TraitIds[0]];
        }
    }

    /// <summary>Serialises a team, so that another player's game shows the same values.</summary>
    public TeamSerialized SerialiseTeam(RaceTeam team) => new()
    {
        Drivers =
        [
            .. team.Cars.Select(car => new DriverSerialized
                { ItemId = car.Driver.ID, Upgrades = [.. car.DriverStatIncreases] })
        ],
        Strategies = [.. team.Cars.Select(car => new ItemSerialized { ItemId = car.StrategyCardID })],
        Engines =
        [
            .. team.Cars.Select(car => new EngineSerialized
            {
                ItemId = car.Engine.ID, Upgrades = [car.TopSpeedLevel, car.ReliabilityLevel, car.FuelEfficiencyLevel],
                // The upgraded traits are the good ones that are active and the bad ones that aren't,
                // because an upgrade switches a good trait on and a bad trait off.
                EngineTraitSlots =
                [
                    .. car.Engine.Traits.Index()
                        .Where(trait => car.EngineTraitIds.Contains(trait.Item) != content.IsNegativeTrait(trait.Item))
                        .Select(trait => trait.Index)
                ],
                EngineModeChoices = [.. car.EngineModes.Select(_ => 0)],
            })
        ],
    };

    private static List<T> Open<T>(List<T> cards, int series, ChampionshipData championship) where T : BalanceData =>
        [.. cards.Where(card => Unlocks.IsItemUnlocked(card, series, (int)championship.Class))];

    /// <summary>
    /// Picks a team's two drivers, so that no driver belongs to two teams. If the player has unlocked too few drivers,
    /// those of other series fill the seats. The two drivers with whom every career begins are never picked.
    /// </summary>
    private DriverBalanceData[] PickDrivers(ChampionshipData championship, int series, int strengthRank,
        string[] unavailableDriverIDs)
    {
        DriverBalanceData[] drivers =
            [.. content.Cards.Drivers.Where(card => !card.Removed && !InitialDriverIDs.Contains(card.ID))];
        new Dice("seats", championship.ID).Shuffle(drivers);
        drivers =
        [
            .. drivers.OrderBy(card =>
                Unlocks.IsItemUnlocked(card, series, (int)championship.Class) ? 0 : 1 + Math.Abs(card.Series - series))
        ];
        // If a driver races for a player, another one takes his seat. All other drivers stay in their teams.
        var substitutes =
            new Queue<DriverBalanceData>(drivers.Skip(2 * Count)
                .Where(card => !unavailableDriverIDs.Contains(card.ID)));
        return
        [
            .. drivers.Take(2 * Count)
                .Select(card => unavailableDriverIDs.Contains(card.ID) ? substitutes.Dequeue() : card)
                .OrderBy(card => card.GetOverallStat()).Skip(2 * strengthRank).Take(2)
        ];
    }
}
