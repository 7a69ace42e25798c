namespace Career;

/// <summary>Server functions for the team's cosmetics.</summary>
public interface ICosmeticFunctions
{
    Dictionary<string, List<string>> Cosmetics_SetupDefaultCosmetics();
    void Cosmetics_SelectMultipleCosmetic(RequestSelectMultipleCosmetic request);
    PlayfabPurchaseCosmeticResult Cosmetics_PurchaseCosmetic(RequestPurchaseCosmetic request);
    AcheivementRewardResponse CosmeticRewards_CollectAllAchievements();
}

public class RequestSelectMultipleCosmetic : RequestBase { public int[] cosmeticType = []; public string[] cosmeticID = []; }

public class RequestPurchaseCosmetic : RequestBase { public int cosmeticType; public string cosmeticID = ""; public int cosmeticCost; }

public class PlayfabPurchaseCosmeticResult { public int TT; public string ID = ""; public int CT; }

/// <summary>The rewards for career statistics. Contains only new cosmetics; for those that the player already had, he got tokens.</summary>
public class AcheivementRewardResponse { public PlayerAchievementLevels levels = new(); public StatReward[] rewards = []; public int? PT; }
