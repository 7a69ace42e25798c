namespace Career;

/// <summary>
/// The nine computer teams of a championship. Their strength depends on the championship and their
/// character on <see cref="Rivals"/>. In addition, their values change a little at random every week.
/// </summary>
public sealed class ComputerTeams(CareerContent content)
{
    public const int Count = 9;

    /// <summary>The card IDs of the two drivers with whom every career begins.</summary>
    public static readonly string[] FirstDrivers = ["DC18", "DC40"];

    public static string Id(int championship, int rival) => $"rival-{championship}-{rival}";

    public static bool TryParse(string id, out int championship, out int rival)
    {
        championship = rival = 0;
        if (!id.StartsWith("rival-", StringComparison.Ordinal)) return false;
        if (id.IndexOf(BoardMark) is > 0 and var mark) id = id[..mark];
        var cut = id.LastIndexOf('-');
        return cut > 6 && int.TryParse(id.AsSpan(6, cut - 6), out championship) && int.TryParse(id.AsSpan(cut + 1), out rival)
            && rival is >= 1 and <= Count;
    }

    // ---- Tournament teams, which replace the nine computer teams ----

    public const string TournamentGroup = "masters";
    private const char BoardMark = '@';

    public static string TournamentId(int championship, int rival, int team) => $"{Id(championship, rival)}{BoardMark}{team}";

    /// <returns>The team's number on the tournament's leaderboard; -1 if the ID isn't that of a tournament team.</returns>
    public static int TournamentTeamOf(string id) => TryParse(id, out _, out _) && id.IndexOf(BoardMark) is > 0 and var mark
        && int.TryParse(id.AsSpan(mark + 1), out var team) && team >= 0 ? team : -1;

    /// <returns>The team's name; null if the ID isn't that of a computer team.</returns>
    public static string? NameOf(string id) => !TryParse(id, out _, out var rival) ? null
        : TournamentTeamOf(id) is >= 0 and var team ? BoardTeams.Name(TournamentGroup, team) : Rivals.All[rival].Name;

    public static IEnumerable<string> Ids(int championship) =>
        Enumerable.Range(1, Count).Select(rival => Id(championship, rival));

    /// <summary>A team's rank by strength in a championship, from 0 for the weakest. Every championship has another order.</summary>
    public static int StrengthRank(int championship, int rival)
    {
        var order = Enumerable.Range(1, Count).ToArray();
        new Dice("strength", championship).Shuffle(order);
        return Array.IndexOf(order, rival);
    }

    public static int SkillLevel(int championship, int rival) => 10 * Step(championship) + StrengthRank(championship, rival);
    public static int MinimumSkill(int championship) => 10 * Step(championship);

    private static int Step(int championship) => Math.Clamp(championship, 0, 21);

    /// <param name="milder">How much weaker the teams are for a player who is stuck, in units of half the field's spread.</param>
    /// <param name="hired">The IDs of the drivers in players' cars, who can't drive for a computer team as well.</param>
    public RaceTeam Build(ChampionshipData championship, int series, int rival, int week, double milder = 0, params string[] hired)
    {
        var random = new Dice("rival", championship.ID, rival, week);
        var strength = -1 + 2.0 * StrengthRank(championship.ID, rival) / (Count - 1);
        var character = Rivals.All[rival].Character;
        var half = (championship.PerformanceMax - championship.PerformanceMin) / 4.0;
        var middle = (championship.PerformanceMax + championship.PerformanceMin) / 2.0 - milder * half;
        var rating = (championship.DriverOVRMin + championship.DriverOVRMax) / 2.0;
        var step = Step(championship.ID);
        var endGame = content.Series(series)?.EndGame == true;

        var drivers = Seats(championship, series, StrengthRank(championship.ID, rival), hired);
        var strategies = Open(content.Cards.Strategies, series, championship);
        var engines = content.Cards.Engines.Where(e => e is { Removed: false, IsCustom: false } && e.UnlockSeries <= series).ToList();
        engines = [.. engines.Where(e => e.UnlockSeries == engines.Max(best => best.UnlockSeries))];

        return new(content, Car(0), Car(1));

        RaceCar Car(int seat)
        {
            var wanted = rating + 4 * strength + random.Around(2);
            var driver = drivers[seat];
            var shift = (int)Math.Round(wanted) - driver.GetOverallStat();
            int[] leaning = [0, 0, character.Smoothness, character.Race, character.Qualifying, character.Starts];
            var deltas = new int[6];
            for (var stat = 0; stat < 6; stat++)
                deltas[stat] = Math.Clamp(driver.Stats[stat] + shift + leaning[stat], 1, 100) - driver.Stats[stat];

            var strategy = random.Pick(strategies);
            var engine = random.Pick(engines);
            // The better a team, the more of its engine it has unlocked.
            int[] engineTraits = [.. engine.Traits
                .Where(trait => content.RaceTraits.ContainsKey(trait) && random.Chance(30 + 25 * strength))];
            var performance = middle + half * (strength + random.Around(0.25)) + character.Performance;
            var reliability = 72 + step / 2 + 3 * strength + character.Reliability;
            var efficiency = 50 + step;
            return new()
            {
                Driver = driver, StatDeltas = deltas, DriverTraits = [driver.TraitIds[0]], StrategyTrait = strategy.TraitID,
                StrategyCard = strategy.ID,
                Engine = engine, EngineTraits = engineTraits, EngineModes = [.. engine.EngineModes.Select(slot => slot.Ids[0])],
                // The parts make up the difference between the engine's values and the team's.
                PartsPerformance = (int)Math.Round(performance) - engine.TopSpeedBase,
                PartsReliability = (int)Math.Round(4 * reliability) - engine.ReliabilityBase,
                FuelEfficiencyLevel = Math.Clamp((efficiency - engine.FuelEfficiencyBase) / Math.Max(1,
                    engine.FuelEfficiencyPerLevel), 0, engine.MaxFuelEfficiencyLevel),
                PitTime = (float)((endGame ? 2.8 : 6.3 - 0.16 * step) + random.Around(0.3) + character.PitStop),
            };
        }
    }

    /// <summary>
    /// The ID of a team's livery, which also decides its car. The allowed cars are distributed
    /// among the teams, and each team keeps its own car and livery from race to race.
    /// </summary>
    /// <param name="eventData">The event in which the team races; null outside events.</param>
    public int Livery(SeriesData series, ChampionshipData championship, int rival, EventChampionshipData? eventData = null)
    {
        var all = content.Vehicles.liveryData;
        var field = all.FindAll(livery => series.Liveries.Contains(livery.ID) && IsLet(championship.CarType, livery) && (eventData != null || !SeriesData.IsElectric(livery.VehicleID)));
        // If no livery of the series fits the event's cars, any livery that does is used.
        if (eventData != null && !field.Exists(livery => IsLet(eventData.carType, livery))) field = all.FindAll(livery => IsLet(eventData.carType, livery));
        if (field.Count == 0) return LiveryPropertiesEntry.DefaultLivery;
        var kinds = field.ToLookup(livery => livery.VehicleID).ToArray();
        LiveryPropertiesEntry[] ofKind = [.. kinds[rival % kinds.Length]];
        return ofKind[rival % ofKind.Length].ID;

        bool IsLet(string type, LiveryPropertiesEntry livery) => content.Vehicles.championshipFilters.Find(filter => filter.name == type)?.HasVehicleID(livery.VehicleID) != false;
    }

    /// <summary>Replaces a team's drivers. The new ones get the skills of the old ones.</summary>
    public static void Seat(RaceTeam team, params ReadOnlySpan<DriverBalanceData> drivers)
    {
        for (var i = 0; i < drivers.Length; i++)
        {
            var (car, driver) = (team.Cars[i], drivers[i]);
            for (var stat = 0; stat < car.StatDeltas.Length; stat++) car.StatDeltas[stat] += car.Driver.Stats[stat] - driver.Stats[stat];
            (car.Driver, car.DriverTraits) = (driver, [driver.TraitIds[0]]);
        }
    }

    /// <summary>Serialises a team, so that another player's game shows the same values.</summary>
    public TeamSerialized Deck(RaceTeam team) => new()
    {
        Drivers = [.. team.Cars.Select(car => new DriverSerialized { ItemId = car.Driver.ID, Upgrades = [.. car.StatDeltas] })],
        Strategies = [.. team.Cars.Select(car => new ItemSerialized { ItemId = car.StrategyCard })],
        Engines = [.. team.Cars.Select(car => new EngineSerialized
        {
            ItemId = car.Engine.ID, Upgrades = [car.TopSpeedLevel, car.ReliabilityLevel, car.FuelEfficiencyLevel],
            // Computer teams have all bad traits of their engines repaired.
            EngineTraitSlots = [.. car.Engine.Traits.Index().Where(trait => car.EngineTraits.Contains(trait.Item) != content.IsBadTrait(trait.Item)).Select(trait => trait.Index)],
            EngineModeChoices = [.. car.EngineModes.Select(_ => 0)],
        })],
    };

    private static List<T> Open<T>(List<T> cards, int series, ChampionshipData championship) where T : BalanceData =>
        [.. cards.Where(card => Unlocks.IsUnlocked(card, series, (int)championship.Class))];

    /// <summary>
    /// Picks a team's two drivers, so that no driver belongs to two teams. If the player has unlocked too few drivers,
    /// those of other series fill the seats. The two drivers with whom every career begins are never picked.
    /// </summary>
    private DriverBalanceData[] Seats(ChampionshipData championship, int series, int strengthRank, string[] hired)
    {
        DriverBalanceData[] drivers = [.. content.Cards.Drivers.Where(card => !card.Removed && !FirstDrivers.Contains(card.ID))];
        new Dice("seats", championship.ID).Shuffle(drivers);
        drivers = [.. drivers.OrderBy(card => Unlocks.IsUnlocked(card, series, (int)championship.Class) ? 0 : 1 + Math.Abs(card.Series - series))];
        // Drivers who are in a player's car are replaced. All others stay in their teams.
        var others = new Queue<DriverBalanceData>(drivers.Skip(2 * Count).Where(card => !hired.Contains(card.ID)));
        return [.. drivers.Take(2 * Count).Select(card => hired.Contains(card.ID) ? others.Dequeue() : card).OrderBy(card => card.GetOverallStat()).Skip(2 * strengthRank).Take(2)];
    }
}
