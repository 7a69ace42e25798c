using VLTShared;

namespace Career;

/// <summary>
/// Reads the tables with the career's balancing values, such as prices and prizes,
/// from the content folder or from a game's asset bundles and remote configuration.
/// </summary>
public interface IBalancingTableReader
{
    /// <param name="name">The table's path within the content folder, without the file extension.</param>
    T Read<T>(string name) where T : class;
}

/// <summary>
/// All tables with the career's balancing values, such as prices and prizes.
/// Server and game read the same tables, so both calculate the same results.
/// </summary>
public sealed class GameContent
{
    public readonly BalanceDataAsset Cards;
    public readonly SeriesAndChampionshipDataAsset Ladder;
    public readonly TitleBalanceDataAsset BalancingValues;
    public readonly PartsBalanceData Parts;
    public readonly EngineerBalanceData Engineers;
    public readonly ProjectDataAsset Projects;
    public readonly SponsorsDataAsset Sponsors;
    public readonly StatAchievementsRewardsAsset Achievements;
    public readonly TournamentDataAsset Tournament;
    public readonly EventDataAsset WeeklyEvents;
    public readonly VehicleAndLiveryDataAsset Vehicles;
    public readonly List<Dilemma> Dilemmas;
    public readonly Dictionary<int, RaceTraitSharedLocal> RaceTraitsById;
    public readonly Dictionary<int, StatsTraitBalanceData> StatsTraitsById;
    public readonly PerformanceBalanceData[] Performance;
    public readonly HeadquartersBalanceData Headquarters;
    /// <summary>The settings of the remote configuration that are whole numbers, by the setting's name.</summary>
    public readonly Dictionary<string, int> RemoteConfigInts;
    public readonly Dictionary<string, int[]> RemoteConfigIntLists;
    public readonly Dictionary<string, float[]> RemoteConfigFloatLists;

    /// <summary>A version number that changes whenever a card is withdrawn, added or moved to another series.</summary>
    public readonly int CardCatalogueVersion;

    private readonly Dictionary<string, BalanceData> _driverEngineAndStrategyCards = [];
    private readonly Dictionary<int, int[]> _upgradeMaterialAmountsByTrait = [];
    private readonly HashSet<int> _negativeTraitIds = [];

    /// <exception cref="FileNotFoundException">A table is missing; the message names it.</exception>
    /// <exception cref="InvalidDataException">A table can't be read; the message names the file.</exception>
    public GameContent(string? folder = null) : this(new TableFileReader(folder ?? ContentFolder.Root)) { }

    public GameContent(IBalancingTableReader tables)
    {
        Cards = Read<BalanceDataAsset>("bundles/cardbalancedata/BalanceData");
        Ladder = Read<SeriesAndChampionshipDataAsset>("bundles/cardbalancedata/SeriesAndChampionshipData");
        BalancingValues = Read<TitleBalanceDataAsset>("bundles/cardbalancedata/TitleBalanceData");
        Parts = Read<PartsBalanceData>("bundles/cardbalancedata/PartsBalanceData");
        Engineers = Read<EngineerBalanceData>("bundles/cardbalancedata/EngineerBalanceData");
        Projects = Read<ProjectDataAsset>("bundles/cardbalancedata/ProjectData");
        Sponsors = Read<SponsorsDataAsset>("bundles/cardbalancedata/SponsorsData");
        Achievements = Read<StatAchievementsRewardsAsset>("bundles/cardbalancedata/CosmeticRewards");
        Tournament = Read<TournamentDataAsset>("bundles/tournamentdata/TournamentData");
        WeeklyEvents = Read<EventDataAsset>("bundles/eventdata/EventData");
        Vehicles = Read<VehicleAndLiveryDataAsset>("bundles/vehicledata/VehicleAndLiveryData");
        Dilemmas = Read<List<Dilemma>>("dilemmas/Dilemmas");
        RaceTraitsById = Read<List<RaceTraitSharedLocal>>("bundles/simbalancedata/RaceTraitsRedisData")
            .ToDictionary(t => t.ID);
        StatsTraitsById = Read<List<StatsTraitBalanceData>>("titledata/StatsTraits").ToDictionary(t => t.ID);
        Performance = Read<PerformanceBalanceData[]>("titledata/PerformanceBalanceData");
        Headquarters = Read<HeadquartersBalanceData>("titledata/HeadquartersBalanceData");
        RemoteConfigInts = Read<Dictionary<string, int>>("titledata/BalanceData");
        RemoteConfigIntLists = Read<Dictionary<string, int[]>>("titledata/BalanceDataArray");
        RemoteConfigFloatLists = Read<Dictionary<string, float[]>>("titledata/BalanceDataFloatArray");

        foreach (var file in new[] { "statsTraitsData", "raceTraitsData" })
        foreach (var trait in Read<List<TraitText>>($"bundles/cardbalancedata/{file}"))
        {
            var id = TraitIds.GetTraitIDFromDesignString(trait.ID);
            if (trait.C != null) _upgradeMaterialAmountsByTrait[id] = trait.C;
            if (trait.NEG == true) _negativeTraitIds.Add(id);
        }

        foreach (var card in Cards.Drivers.Cast<BalanceData>().Concat(Cards.Strategies).Concat(Cards.Engines))
            _driverEngineAndStrategyCards.Add(card.ID, card);
        CardCatalogueVersion = (int)Dice.Hash(string.Join(' ', _driverEngineAndStrategyCards.Values
            .Select(card => $"{card.ID}:{card.UnlockSeries}:{card.UnlockClass}:{card.Removed}"))) & int.MaxValue;

        T Read<T>(string name) where T : class => tables.Read<T>(name);
    }

    private sealed class TableFileReader(string folder) : IBalancingTableReader
    {
        public T Read<T>(string name) where T : class => Json.ReadFile<T>(Path.Combine(folder, $"{name}.json"));
    }

    public DriverBalanceData? Driver(string id) =>
        _driverEngineAndStrategyCards.GetValueOrDefault(id) as DriverBalanceData;

    public StrategyBalanceData? Strategy(string id) =>
        _driverEngineAndStrategyCards.GetValueOrDefault(id) as StrategyBalanceData;

    public EngineBalanceData? Engine(string id) =>
        _driverEngineAndStrategyCards.GetValueOrDefault(id) as EngineBalanceData;

    public BalanceData? Card(string id) => _driverEngineAndStrategyCards.GetValueOrDefault(id);

    /// <summary>The materials that it costs to upgrade an engine's trait.</summary>
    public int[] GetTraitUpgradeMaterialAmounts(int trait) => _upgradeMaterialAmountsByTrait[trait];

    public bool IsNegativeTrait(int trait) => _negativeTraitIds.Contains(trait);

    public SeriesData? Series(int id) => Ladder.Series.Find(s => s.ID == id);
    public ChampionshipData? Championship(int id) => Ladder.Championships.Find(c => c.ID == id);
    public int FinalSeriesID => Ladder.Series.Max(s => s.ID);

    public PointsDistribution? Points(GameEnums.PointsDistribution type) =>
        Ladder.PointsDistribution.Find(p => p.DistributionType == type);

    public PerRacePayment? FindRacePrizeTable(string id) => Ladder.PerRacePayments.Find(p => p.Id == id);
    public ChampionshipRulesetData? Ruleset(int id) => BalancingValues.Rulesets.Find(r => r.id == id);
    public LiveryPropertiesEntry? Livery(int id) => Vehicles.liveryData.Find(l => l.ID == id);
    public VehicleData? Vehicle(int id) => Vehicles.vehicleData.Find(v => v.id == id);

    /// <summary>
    /// The prize for a win in the player's current championship. Rewards that grow with the career are multiples of it.
    /// </summary>
    public int GetWinPrize(PlayerChampionshipData progress) =>
        (Championship(progress.Championship) ?? Championship(Series(progress.Series)!.Championships[0])) is
        { } championship
            ? FindRacePrizeTable(championship.PerRacePaymentID)!.GetPrizeMoney(1)
            : 100;
}
