using Career;

// This file reads balancing values that depend on a driver's
// overall rating, and the tables for the rules of the career.
public sealed partial class TitleDataManager
{
    public const int MIN_BALANCE_LOOKUP_OVR = TitleBalanceDataAsset.MIN_BALANCE_LOOKUP_OVR;

    private TitleBalanceDataAsset? mBalanceData;
    private GameContent? mCareerBalancingTables;

    /// <summary>The balancing tables of this game, for the rules that game and backend share.</summary>
    public GameContent careerBalancingTables => mCareerBalancingTables ??= new(new BalancingTableReader(this));

    public void OnAssetBundlesLoaded()
    {
        mBalanceData =
            BalanceDataManager.LoadBalanceData<TitleBalanceDataAsset>("TitleBalanceData",
                AssetBundleNames.CARD_BALANCE_DATA);
        mCareerBalancingTables = null;
    }

    public ValidationDefaultCards? validationDefaultCards => mBalanceData?.ValidationDefaultCards;
    public List<ChampionshipRulesetData>? rulesets => mBalanceData?.Rulesets;
    public List<RankData>? endGameRankData => mBalanceData?.RankData;

    public int GetMaxLevelForDriver(DriverBalanceData driver) =>
        DriverCareerRules.GetHighestLevel(careerBalancingTables, driver);

    // Looks up the experience for a driver's next level. Like all costs here, it is -1 if the tables have no such row.

    public int GetXPRequiredToLevelUp(int level, int ovr) =>
        At(mBalanceData?.GetLevelCostsForOverallRating(ovr)?.XP, level);

    public int GetLevelUpCost(int level, int ovr)
    {
        var price = At(mBalanceData?.GetLevelCostsForOverallRating(ovr)?.Price, level);
        return price < 0 || Game.instance.headquarters.bonuses is not { } bonuses
            ? price
            : bonuses.ModifyDriverUpgradeCost(price);
    }

    public int GetRespecCost(int ovr) => mBalanceData?.GetLevelCostsForOverallRating(ovr)?.Respec ?? -1;
    public int GetSkipWontSignCost(int ovr) => mBalanceData?.GetLevelCostsForOverallRating(ovr)?.SkipWontSign ?? -1;
    public ContractBalanceData? GetContractBalanceData(int ovr) => mBalanceData?.GetContractTermsForOverallRating(ovr);

    public DevelopmentItem? GetDevelopmentItem(int type) =>
        mBalanceData?.DevelopmentItemBalance.ElementAtOrDefault(type);

    public string GetDevelopmentItemName(int type) => GetDevelopmentItem(type)?.name ?? "";
    public float GetDevelopmentItemTokenCost(int type) => GetDevelopmentItem(type)?.tokenCost ?? 1;
    public ChampionshipRulesetData? GetRules(int inRuleID) => rulesets?.Find(rules => rules.id == inRuleID);

    private static int At(int[]? values, int index) =>
        values != null && (uint)index < (uint)values.Length ? values[index] : -1;

    /// <summary>
    /// Reads balancing tables from the asset bundles if they ship
    /// with the game, and otherwise from the remote configuration.
    /// </summary>
    private sealed class BalancingTableReader(TitleDataManager title) : IBalancingTableReader
    {
        public T Read<T>(string name) where T : class => name.Split('/') switch
        {
            ["bundles", var bundle, var asset] => AssetBundleManager.instance.GetAsset<T>(asset, bundle)
                ?? throw new FileNotFoundException($"The bundle {bundle} has no {asset}."),
            ["titledata", var key] => title.GetData<T>(key),
            // Tables that only the backend needs stay empty.
            _ => Activator.CreateInstance<T>(),
        };
    }
}
