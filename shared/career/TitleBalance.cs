namespace Career;

/// <summary>
/// The balancing values for driver levels, materials, rule sets and ranks: the asset "TitleBalanceData".
/// </summary>
public class TitleBalanceDataAsset
{
    public const int MIN_BALANCE_LOOKUP_OVR = 40;

    /// <summary>Cost and experience for each driver level, with one row per overall rating from 40.</summary>
    public DriverLevelCostAndXP[] DriverLevelCostAndXP = [];
    public DevelopmentItem[] DevelopmentItemBalance = [];
    public ContractBalanceData[] ContractBalanceData = [];
    public ValidationDefaultCards ValidationDefaultCards = new();
    public List<ChampionshipRulesetData> Rulesets = [];
    public List<RankData> RankData = [];

    public DriverLevelCostAndXP? GetLevelCostsForOverallRating(int overall) =>
        FindRowForOverallRating(DriverLevelCostAndXP, overall);

    public ContractBalanceData? GetContractTermsForOverallRating(int overall) =>
        FindRowForOverallRating(ContractBalanceData, overall);

    private static T? FindRowForOverallRating<T>(T[] rows, int overall) where T : class =>
        overall - MIN_BALANCE_LOOKUP_OVR is var row && row >= 0 && row < rows.Length ? rows[row] : null;
}

public class ValidationDefaultCards
{
    public string Car1_Engine = "", Car1_Strategy = "", Car2_Engine = "", Car2_Strategy = "";
}
