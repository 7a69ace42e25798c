/*
 * Describes rewards on offer, rewards granted, and the answers to claims of free, advert, login
 * and season pass rewards. An offer is a GlobalPlayerReward, grouped into tables by the entry
 * classes; a claim answers with GlobalPlayerResult objects instead, so what was promised and what
 * was added stay apart. End-of-season, event and tournament rewards take another form: they list
 * cosmetics by kind and currencies as PlayerRewardResult.
 */
namespace Career;

/// <summary>A reward on offer.</summary>
public class GlobalPlayerReward
{
    public enum RewardType
    {
        /// <summary>
        /// Numbers run on from the last explicit one: Money is 0 and InstantResearchTokens 4,
        /// Material_Common2 is 101 and Material_Legendary3 108, Banner is 201 and LogoBackground
        /// 204. A value inserted inside a group shifts the ones after it and so changes the meaning
        /// of numbers already stored or sent; append at the end of a group instead.
        /// </summary>
        Money, PaddockTokens, EventCurrency, TournamentTokens, InstantResearchTokens, Material_Common1 = 100,
        Material_Common2, Material_Common3, Material_Rare1, Material_Rare2, Material_Rare3, Material_Legendary1,
        Material_Legendary2, Material_Legendary3, Livery = 200, Banner, Motto, Logo, LogoBackground
    }

    public RewardType rewardType;
    public int rewardValue;
    public string rewardItemID = "";
}

/// <summary>A reward granted. The value is what was added; the client adds it too.</summary>
public class GlobalPlayerResult
{
    public GlobalPlayerReward.RewardType rewardType;
    public int rewardValue;
    public string rewardItemID = "";
    public int rewardTotalValue;
    /// <summary>
    /// Starts as true, so code that reports a reward the player did not get has to clear it.
    /// </summary>
    public bool rewardAcquired = true;
}

public class RetentionRewardData
{
    public Dictionary<string, RetentionRewardDataEntry> freeRewards = [];
    /// <summary>
    /// A key leads to a list here, while the free rewards and both cooldowns have one entry per
    /// key.
    /// </summary>
    public Dictionary<string, List<RetentionRewardDataEntry>> advertRewards = [];
    public Dictionary<string, RetentionRewardCooldownEntry> freeCooldowns = [], advertCooldowns = [];
    public List<RetentionRewardDataEntry> facebookRewards = [];
}

public enum RetentionRewardType { Free, FreeCooldown, Advert, AdvertCooldown, FacebookAccountLink, FacebookFriendReferral }

public class RetentionRewardDataEntry
{
    public RetentionRewardType type;
    public int series, index;
    public List<GlobalPlayerReward> rewards = [];
}

public class RetentionRewardCooldownEntry { public RetentionRewardType type; public int series; public long durationMS; }

public class RetentionFreeClaimResponse
{
    public bool claimed;
    /// <summary>
    /// Stays -1 until a time is set, because 0 could be read as a real moment.
    /// </summary>
    public long nextCollectTimeUTCMS = -1;
    public List<GlobalPlayerResult> rewards = [];
}

/// <summary>A sponsor's card to look at; none when there is none.</summary>
public class AdvertCard { public int sponsor = -1, seconds; }

public class RetentionAdvertWatchResponse
{
    public bool claimed;
    public int adIndex;
    public long nextResetTimeUTCMS = -1;
    public List<GlobalPlayerResult> rewards = [];
}

public class FacebookLinkClaimResult
{
    public bool claimed;
    public List<GlobalPlayerResult> rewards = [];
}

public enum DailyLoginPathType { Free, Ad }

public class DailyLoginRewardsData
{
    public Dictionary<string, List<RewardEntry>> data = [];

    public class RewardEntry { public int dayIndex; public DailyLoginPathType path; public GlobalPlayerReward reward = new(); }
}

public class DailyLoginCheckStatusResult
{
    public bool readyToClaim, claimedDay;
    public int currentDailyIndex, currentAdsDailyIndex;
    public long lastCollectedTimeUTCMS = -1;
}

public class DailyLoginDataClaimResult
{
    public bool claimed;
    public int claimDayIndex, currentDailyIndex, currentDailyAdsIndex;
    public DailyLoginPathType claimPath;
    /// <summary>
    /// Null until a reward is filled in; a login claim brings one at most, where the free and
    /// advert claims have lists.
    /// </summary>
    public GlobalPlayerResult? reward;
    public long lastCollectedTimeUTCMS = -1;
}

/// <summary>A present to everybody who played before a certain version.</summary>
public static class DeveloperGift { public const string Current = "1.05"; }

public enum EndSeasonRewardsStatus { NotAvailable, Calculating, Available }
public enum LeaderboardTier { None, Bronze, Silver, Gold, Platinum }

public class EndSeasonResults
{
    public EndSeasonRewardsStatus RewardsToCollect;
    /// <summary>
    /// Text, not the LeaderboardTier enum, so a comparison depends on the exact spelling.
    /// </summary>
    public string PlayerLeagueTier = "";
    public int PlayerLeaguePosition, PlayerGlobalPosition, PlayerFriendsPosition, LeaguePlayerCount, GlobalPlayerCount;
}

public class EndSeasonCosmeticRewards
{
    public string PlayerLeagueTier = "";
    public string[] Mottos = [], Logos = [], LogoBackgrounds = [], Banners = [];
    public int[] Liveries = [];
    public PlayerRewardResult? Currencies, CurrenciesDelta;
}

/// <summary>What the end of an event brought, all for one share of its board.</summary>
public class EventCosmeticRewards : EndSeasonCosmeticRewards { public EventBracketPercentage Bracket; }

/// <summary>Currencies are the new balances, materials the new record.</summary>
public class TournamentReward : EndSeasonCosmeticRewards { public DevelopmentCurency? DevelopmentCurrency; }

public class EndTournamentResults
{
    public EndSeasonRewardsStatus RewardsToCollect;
    public int PlayerTournamentPosition, TournamentPlayerCount;
}

public class SeasonPassClaimResult
{
    public enum ClaimResponse
    {
        Success, Failed_NoSeasonPassData, Failed_SeasonPassInvalid, Failed_SeasonPassDisabled,
        Failed_SeasonPassInvalidState, Failed_SeasonPassFinished, Failed_VIPSubscriptionRequired, Failed_NotUnlocked,
        Failed_RewardAlreadyClaimed, Failed_InternalError
    }

    /// <summary>
    /// Success is the enum's zero value, so a new result already reads as a success; a path that
    /// refuses the claim has to set its reason.
    /// </summary>
    public ClaimResponse response;
    public int seasonPassID, level, path;
    public List<GlobalPlayerResult> rewardsClaimed = [];
}
