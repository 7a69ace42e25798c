using Career;
using ChampionshipClass = Career.ChampionshipData.ChampionshipClass;

/// <summary>The series of the career, their championships, and their prize money.</summary>
public sealed class SeriesManager
{
    private SeriesAndChampionshipDataAsset? mData;
    private int mFinalSeriesId = int.MinValue;

    internal readonly Dictionary<int, Dictionary<ChampionshipClass, List<DriverBalanceData>>>
        DriverUnlocksBySeriesAndClass = [];
    internal readonly Dictionary<int, Dictionary<ChampionshipClass, List<StrategyBalanceData>>>
        StrategyUnlocksBySeriesAndClass = [];

    public IReadOnlyList<SeriesData> series => mData?.Series ?? [];

    public void OnAssetBundlesLoaded()
    {
        mData = BalanceDataManager.LoadBalanceData<SeriesAndChampionshipDataAsset>("SeriesAndChampionshipData",
            AssetBundleNames.CARD_BALANCE_DATA);
        mFinalSeriesId = series.Count == 0 ? int.MinValue : series.Max(entry => entry.ID);
    }

    /// <summary>Called for every car in every frame of a race, so it must not allocate memory.</summary>
    public SeriesData? GetSeriesData(int id)
    {
        if (mData == null) return null;
        foreach (var entry in mData.Series)
            if (entry.ID == id)
                return entry;
        return null;
    }

    public int GetNumberOfSeries() => series.Count;
    public int GetFinalSeriesId() => mFinalSeriesId;
    public ChampionshipData? GetChampionship(int id) => mData?.Championships.Find(entry => entry.ID == id);

    public void GetChampionshipsInSeries(List<ChampionshipData> list, IEnumerable<int> ids)
    {
        foreach (var id in ids)
            if (GetChampionship(id) is { } championship)
                list.Add(championship);
    }

    public PointsDistribution? GetPointsDistribution(GameEnums.PointsDistribution type) =>
        mData?.PointsDistribution.Find(entry => entry.DistributionType == type);

    /// <summary>The most points that a team can score in a race, with its cars in the first two places.</summary>
    public int GetMaxAvailablePointsForChampionship(ChampionshipData? championship) =>
        championship != null && GetPointsDistribution(championship.PointsDist) is { } points
            ? points.GetPoints(1) + points.GetPoints(2)
            : 0;

    private List<int>? GetRacePrizeMoneyByPlace(string id) => mData?.PerRacePayments.Find(entry => entry.Id == id)?.Pay;

    public List<int>? GetPerRacePayments(ChampionshipData championship) =>
        GetRacePrizeMoneyByPlace(championship.PerRacePaymentID);

    public List<int>? GetPerRacePayments(EventChampionshipData eventData, SeriesData series) =>
        eventData.perRacePayment.Length > 0
            ? GetRacePrizeMoneyByPlace(eventData.perRacePayment)
            : GetPerRacePayments(series);

    public List<int>? GetPerRacePayments(SeriesData series) => GetRacePrizeMoneyByPlace(series.ExPerRacePayment);

    /// <param name="position">The place in the race, counted from 1.</param>
    public int GetPerRacePaymentForPosition(SeriesData series, int position) =>
        GetPerRacePayments(series)?.ElementAtOrDefault(position - 1) ?? 0;

    public SeriesAwards? GetSeriesAwards(int id) => mData?.SeriesAwards.Find(entry => entry.Id == id);

    public void AddDriverUnlockedByClass(DriverBalanceData driver) => Add(DriverUnlocksBySeriesAndClass, driver);

    public void AddStrategyUnlockedByClass(StrategyBalanceData strategy) =>
        Add(StrategyUnlocksBySeriesAndClass, strategy);

    private void Add<T>(Dictionary<int, Dictionary<ChampionshipClass, List<T>>> map, T card) where T : BalanceData
    {
        if (GetSeriesData(card.UnlockSeries) == null) return;
        if (!map.TryGetValue(card.UnlockSeries, out var cardsByClass)) map[card.UnlockSeries] = cardsByClass = [];
        var unlockClass = (ChampionshipClass)card.UnlockClass;
        if (!cardsByClass.TryGetValue(unlockClass, out var cards)) cardsByClass[unlockClass] = cards = [];
        cards.Add(card);
    }
}

/// <summary>
/// Adds what only the client knows to series and championships: pictures, and which cards each class unlocks.
/// </summary>
public static class SeriesAndChampionshipExtensions
{
    private static SeriesManager Ladder => Game.instance.seriesManager;
    private static AtlasManager Atlases => App.IsActive() ? App.instance.atlasManager : new AtlasManager();

    extension(SeriesData series)
    {
        public Sprite? GetTrophySprite() => Atlases.GetSprite(AtlasManager.Atlas.Trophies, series.TrophyID);

        public List<DriverBalanceData>? GetDriversUnlockedAtClass(ChampionshipClass championshipClass) =>
            Ladder.DriverUnlocksBySeriesAndClass.GetValueOrDefault(series.ID)?.GetValueOrDefault(championshipClass);

        public List<StrategyBalanceData>? GetStrategiesUnlockedAtClass(ChampionshipClass championshipClass) =>
            Ladder.StrategyUnlocksBySeriesAndClass.GetValueOrDefault(series.ID)?.GetValueOrDefault(championshipClass);

        public int GetNumberOfDriversUnlockedAtClass(ChampionshipClass championshipClass) =>
            series.GetDriversUnlockedAtClass(championshipClass)?.Count ?? 0;

        public int GetNumberOfStrategiesUnlockedAtClass(ChampionshipClass championshipClass) =>
            series.GetStrategiesUnlockedAtClass(championshipClass)?.Count ?? 0;

        public List<DriverBalanceData> GetAllDriversUnlocked() =>
            GetUnlockedDriversOrStrategies(series.ID, Ladder.DriverUnlocksBySeriesAndClass);

        public List<StrategyBalanceData> GetAllStrategiesUnlocked() =>
            GetUnlockedDriversOrStrategies(series.ID, Ladder.StrategyUnlocksBySeriesAndClass);
    }

    extension(ChampionshipData championship)
    {
        public Sprite? GetLogoSprite() => Atlases.GetSprite(AtlasManager.Atlas.Logos, championship.Logo);
        public Sprite? GetClassMedalSprite() => GetMedalSprite(championship.Class);
    }

    /// <summary>
    /// Lists the cards that become available during a series, without those that every player has
    /// from the start. Each class unlocks its cards when it is completed. Completing the top class
    /// also completes the series, so the cards of the top class are listed for the next series.
    /// </summary>
    private static List<T> GetUnlockedDriversOrStrategies<T>(int series,
        Dictionary<int, Dictionary<ChampionshipClass, List<T>>> cards) =>
    [
        .. cards.GetValueOrDefault(series - 1, []).GetValueOrDefault(ChampionshipClass.A, []),
        .. cards.GetValueOrDefault(series, []).Where(cardsOfClass =>
                cardsOfClass.Key is not (ChampionshipClass.A or ChampionshipClass.Count))
            .OrderByDescending(cardsOfClass => cardsOfClass.Key).SelectMany(cardsOfClass => cardsOfClass.Value),
    ];

    public static Sprite? GetMedalSprite(ChampionshipClass championshipClass) => Atlases.GetSprite(
        AtlasManager.Atlas.Frontend2, championshipClass switch
        {
            ChampionshipClass.A => "Medals-Medal_Gold",
            ChampionshipClass.B => "Medals-Medal_Silver",
            ChampionshipClass.C => "Medals-Medal_Bronze",
            _ => "Medals-Medal_Black",
        });

    extension(ChampionshipRulesetData rules)
    {
        public bool UsesQualifyingPower() => rules.qualifying != (int)RuleType.Qualifying_Random;

        /// <summary>
        /// Whether more qualifying power lets a player start further ahead. In a reversed grid, it only puts
        /// computer teams in order, and players always start in the middle.
        /// </summary>
        public bool RewardsQualifyingPower() =>
            rules.UsesQualifyingPower() && rules.qualifying != (int)RuleType.Qualifying_Reverse;
    }
}
