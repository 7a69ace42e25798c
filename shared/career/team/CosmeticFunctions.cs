namespace Career;

/// <summary>Server functions for the team's cosmetics.</summary>
public interface ICosmeticItemFunctions
{
    Dictionary<string, List<string>> Cosmetics_SetupDefaultCosmetics();
    void Cosmetics_SelectMultipleCosmetic(RequestSelectMultipleCosmetic request);
    PlayfabPurchaseCosmeticResult Cosmetics_PurchaseCosmetic(RequestPurchaseCosmetic request);
    AcheivementRewardResponse CosmeticRewards_CollectAllAchievements();
}

public class RequestSelectMultipleCosmetic : RequestBase
{
    public int[] cosmeticType = [];
    public string[] cosmeticID = [];
}

public class RequestPurchaseCosmetic : RequestBase
{
    public int cosmeticType;
    public string cosmeticID = "";
    public int cosmeticCost;
}

public class PlayfabPurchaseCosmeticResult
{
    /// <summary>The player's new balance of tournament tokens.</summary>
    public int TT;
    /// <summary>The ID of the cosmetic.</summary>
    public string ID = "";
    /// <summary>The number of the cosmetic's <see cref="CosmeticType"/>.</summary>
    public int CT;
}

/// <summary>
/// The cosmetics that the player gets because his career statistics, such as wins, have reached new
/// levels. It doesn't contain those that he already had, because he gets tokens for them instead.
/// </summary>
public class AcheivementRewardResponse
{
    public PlayerAchievementLevels levels = new();
    public StatReward[] rewards = [];
    /// <summary>The player's new balance of tokens.</summary>
    public int? PT;
}
