namespace Career;

/// <summary>
/// A reward that the game offers to players: an amount of a
/// currency or a material, or a cosmetic item such as a livery.
/// </summary>
public class GlobalPlayerReward
{
    public enum RewardType
    {
        Money, PaddockTokens, EventCurrency, TournamentTokens, InstantResearchTokens, Material_Common1 = 100,
        Material_Common2, Material_Common3, Material_Rare1, Material_Rare2, Material_Rare3, Material_Legendary1,
        Material_Legendary2, Material_Legendary3, Livery = 200, Banner, Motto, Logo, LogoBackground
    }

    public RewardType rewardType;
    public int rewardValue;
    public string rewardItemID = "";

    public const int TokensInsteadOfCosmetic = 5, TokensInsteadOfLivery = 15;

    /// <summary>The tokens that a player gets in place of a cosmetic item that he already has.</summary>
    public static int GetTokensInsteadOf(CosmeticType type) =>
        type == CosmeticType.livery ? TokensInsteadOfLivery : TokensInsteadOfCosmetic;

    /// <summary>
    /// Whether the player can keep all of this prize. Only instant research tokens have a maximum.
    /// </summary>
    public bool HasRoomFor(int ownedResearchTokens, int maxResearchTokens) =>
        rewardType != RewardType.InstantResearchTokens || ownedResearchTokens + rewardValue <= maxResearchTokens;

    /// <summary>What a player gets in place of this prize if he already has it or has no room for all of it.</summary>
    public GlobalPlayerReward CreateReplacement() => new()
    {
        rewardType = RewardType.PaddockTokens,
        rewardValue = rewardType switch
        {
            RewardType.Livery => TokensInsteadOfLivery,
            RewardType.InstantResearchTokens => rewardValue * TokensInsteadOfCosmetic,
            _ => TokensInsteadOfCosmetic,
        },
    };
}

/// <summary>
/// A reward that a player has got. The value is the amount added, which the client also adds to its own balance.
/// </summary>
public class GlobalPlayerResult
{
    public GlobalPlayerReward.RewardType rewardType;
    public int rewardValue;
    public string rewardItemID = "";
    public int rewardTotalValue;
    public bool rewardAcquired = true;
}

public class RetentionRewardData
{
    public Dictionary<string, RetentionRewardDataEntry> freeRewards = [];
    public Dictionary<string, List<RetentionRewardDataEntry>> advertRewards = [];
    public Dictionary<string, RetentionRewardCooldownEntry> freeCooldowns = [], advertCooldowns = [];
    public List<RetentionRewardDataEntry> facebookRewards = [];
}

public enum RetentionRewardType
{
    Free, FreeCooldown, Advert, AdvertCooldown, FacebookAccountLink, FacebookFriendReferral
}

public class RetentionRewardDataEntry
{
    public RetentionRewardType type;
    public int series, index;
    public List<GlobalPlayerReward> rewards = [];
}

public class RetentionRewardCooldownEntry
{
    public RetentionRewardType type;
    public int series;
    public long durationMS;
}

public enum DailyLoginPathType { Free, Ad }

public class DailyLoginRewardsData
{
    public Dictionary<string, List<RewardEntry>> data = [];

    public class RewardEntry
    {
        public int dayIndex;
        public DailyLoginPathType path;
        public GlobalPlayerReward reward = new();
    }
}

public class PlayerAdvertRewardsData
{
    public int adIndex;
    public long nextResetTimeUTCMS = -1;
}

public class PlayerFreeRewardsData
{
    public int lastCollectSeries = -1;
    public long lastCollectTimeUTCMS = -1, nextCollectTimeUTCMS = -1;
}
