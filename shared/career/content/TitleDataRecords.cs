/*
 * Holds plain records that a JSON serializer fills by name, so renaming a public member changes
 * the data format. Their data is in fields, which System.Text.Json handles only if its options
 * include fields. An initializer gives the value that stays when the data lacks a key. Most of the
 * logic is in two range checks: LeaderboardRewardEntry matches a position to a bracket, and
 * StoreItemDetails matches a series to an item. The store classes also have setters that accept a
 * second name for a value and store it in the main field.
 */
using System.Text.Json.Serialization;

namespace Career;

// The values of remote configuration, under the names that both sides read.

public class DriverRemovalGroup { public int GroupId; public List<string> DriverIds = []; }

public class BotsAtChampionship
{
    /// <summary>
    /// Both stay at -1 if the data lacks them, so a missing value can be told from a real 0.
    /// </summary>
    public int championshipID = -1, minimumSkillforBots = -1;
    public List<string> playfabIds = [];
}

public class DevItemsStore { public int RefreshID; public Dictionary<string, int[]> DevItems = []; }
public class PerformanceBalanceData { public int[] PerformanceRange = []; public int FieldSpreadInSeconds; }

public class HeadquartersBalanceData
{
    public HQLevelsData[] levelData = [];
    public HQStaffCostsData[] staffData = [];
    /// <summary>
    /// The two minimums have defaults of 25 and 10, but the hourly costs are 0 if the data lacks
    /// them.
    /// </summary>
    public int costToRushHQPerHourLeft, minCostToRushHQ = 25, costToRushProjectPerHourLeft, minCostToRushProject = 10;
}
public class HQLevelsData { public int UpgradeCost, UpgradeTime, MaxStaffLevel, UnlocksAtTier; }
public class HQStaffCostsData { public int StaffAmount, UpgradeCost; }

public enum LeaderboardRewardAction { None, Promote, Demote }
public enum LeaderboardLocalisationType { Top, Bottom, Ordinal }

public class LeaderboardRewardEntry
{
    public LeaderboardTier tier;
    public LeaderboardRewardAction action;
    /// <summary>
    /// Also selects the test in CheckPositionInRange: Ordinal compares with positionAbs, while Top
    /// and Bottom both use the percentages. An entry without this value is Top, the enum's 0, and
    /// so uses the percentages.
    /// </summary>
    public LeaderboardLocalisationType localisation;
    /// <summary>
    /// The start is exclusive and the end inclusive, so adjoining brackets don't overlap. With
    /// brackets 0 to 10 and 10 to 25, a position of 10 matches only the first and 11 only the
    /// second. A position of 0 doesn't match a bracket that starts at 0.
    /// </summary>
    public int positionPercStart, positionPercEnd, positionAbs, money, paddockTokens;
    public List<string> mottos = [], logos = [], logoBackgrounds = [], banners = [];
    public List<int> liveries = [];

    /// <summary>An exact place counts from 0; any other bracket is asked with a percentage.</summary>
    public bool CheckPositionInRange(int position) =>
        localisation == LeaderboardLocalisationType.Ordinal ? position == positionAbs : positionPercStart < position && position <= positionPercEnd;
}

public class LiveryStoreEntry { public int ID; public int[] Liveries = []; }
public class LiveryStoreSettings { public bool showLockedItems; }

public enum VIPType { None, Gold, Silver, Gold_Infinite }

public class VIPData
{
    public string ID = "";
    public VIPType Type;
    public string PlayerTag = "";
    public bool HasDailyRewards;
    public int Money, Tokens, TotalMoney, TotalTokens;
    public bool HasXP;
    public float XP;
    public int Days;
}

public class VersionData
{
    public int CloudScriptRevision;
    public bool UseLatestCloudScriptRevision;
    public string AzureVersionPostfix = "";
    public bool IsLive;
    public int MinClientVersion;
    public bool ForceClientVersion;
    /// <summary>Where the player finds the match server, and by which certificate he knows it.</summary>
    public string ServerDns = "", ServerCertificate = "";
    public bool ForceUpdate, SoftUpdate, PlayfabRetries;
    public string FallbackClusterName = "", FallbackClusterIpv4 = "", FallbackClusterIpv6 = "";
}

public class CustomEngineTechTree
{
    public class UpgradeSlot { public int ID, SlotId; }

    public int ID, Perf, Rel, FE, MaxModes;
    public int[] Modes = [];
    /// <summary>
    /// The first index is the column, the second the place in it, both from 0, as in
    /// CustomEngineUpgrade. Columns may differ in length, so check the place against its own
    /// column.
    /// </summary>
    public UpgradeSlot[][] Cols = [];
}

public class CustomEngineBonus
{
    public int ID;
    /// <summary>
    /// Null means that the data gives no value, which differs from an explicit 0.
    /// </summary>
    public int? Trait, Mode, Perf, Rel, FE, MN, PT;
    public int Staff, Time;
    /// <summary>
    /// Nine zeros if the data has no list. A list in the data replaces the whole array and brings
    /// its own length, so nine entries aren't guaranteed after reading.
    /// </summary>
    public int[] DevItems = new int[9];
}

public class TournamentRosterData
{
    public int id;
    public List<ChampionshipData.CircuitAndLayout> races = [];
    public int ruleset, customEngineID, pointsDistribution;
}

public class TournamentData
{
    public int ID;
    public bool Active;
    public int RosterID, TotalDays, TournamentDays, CountdownDays, DayIndex, GlobalIndex;
}

public class TournamentStoreData
{
    public int longStoreID, longStoreDayIndex, longStoreLength, shortStoreID, shortStoreDayIndex, shortStoreLength;
}
public class TournamentStoreEntry { public int storeID; public int[] cosmeticIDs = []; public int liveryID; }
public class TournamentStoreEntryCosts { public string type = ""; public int cosmeticID, cosmeticCost, id; }

/// <summary>
/// Count isn't a reward: as the last member it equals the number of those before it, 13. Add new
/// types directly before it, because an insertion further up shifts the later numbers and changes
/// the meaning of data that stores them.
/// </summary>
public enum TournamentRewardType { Cash, PaddockTokens, TournamentTokens, InstantResearchTokens, C1, C2, C3, R1, R2, R3, L1,
    L2, L3, Count }
/// <summary>
/// Here too Count must stay last; it equals the 11 brackets before it.
/// </summary>
public enum TournamentBracketPercentage { First, Second, Third, Top5, Top10, Top20, Top30, Top40, Top50, Top75, Bottom25, Count }

/// <summary>The asset "TournamentData": what each bracket pays.</summary>
public class TournamentDataAsset { public TournamentLeaderboardRewardData[] LeaderboardRewards = []; }
public class TournamentLeaderboardRewardData
{
    public TournamentBracketPercentage bracket;
    public TournamentLeaderboardRewardEntry rewards = new();
    public int positionPercStart, positionPercEnd, positionAbs;
}
public class TournamentLeaderboardRewardEntry
{
    public TournamentRewardType[] types = [];
    public int[] values = [];
    public string[] mottos = [], logos = [], logoBackgrounds = [], banners = [];
    public int[] liveries = [];
}

/// <summary>The governing body's schedule. Times are server milliseconds.</summary>
public class GMAData { public PublicBanEvent[] PublicBanEvents = []; public T7BanEvent[] T7BanEvents = []; }
/// <summary>
/// GMAData has one array for each concrete kind of event, so the JSON needs no type marker to tell
/// them apart.
/// </summary>
public abstract class BanEvent { public long BanEndTime, BanVoteOpenTime; }
public class PublicBanEvent : BanEvent
{
    public int StatVersion, WeekIndex;
    public string BannedPublicStratId = "";
    public int BannedPublicStratPerc, BannedPublicStratOptionIndex;
}
public class T7BanEvent : BanEvent { public GmaBannedT7Strat[] BannedT7Strats = []; public bool LimitHit; }
public class GmaBannedT7Strat
{
    public string BannedStratId = "", PlayerId = "";

    /// <summary>Who that is; looked up by the game.</summary>
    [System.Text.Json.Serialization.JsonIgnore] public PlayerProfile? PlayerProfile;
}
public class GMAVoteOptionData { public string[] StratIds = []; }
public class GMABalanceData
{
    public long GMAPublicTickInterval, GMAPublicEndOffset, GMAPublicVoteOpenOffset, GMAPublicVoteCloseOffset,
        GMAT7EndOffset, GMAT7VoteCloseOffset;
}

public class SeasonPassData
{
    public enum State { None, Disabled, Announcement, Running, Finished }

    public State state;
    public int daysUntilStart, daysUntilEnd;
    public SeasonPassDataEntry data = new();
}

public class SeasonPassDataEntry
{
    /// <summary>
    /// Stays at -1 until data is read, as in the empty entry that a new SeasonPassData creates.
    /// </summary>
    public int id = -1;
    public string name = "", nameID = "", description = "", descriptionID = "";
    public long announcementDateUTCMS, startDateUTCMS, endDateUTCMS;
    public int levels, levelupType;
    public int[] levelupValues = [], levelupTotalValues = [];
    /// <summary>
    /// Each element is an array, so one step can hold several rewards, or none.
    /// </summary>
    public List<SeasonPassReward[]> freeRewards = [], premiumRewards = [];
}

public class SeasonPassReward
{
    public int id = -1;
    public GlobalPlayerReward reward = new();
    public bool hasRequirements;
    public int minSeries, minClass;
    public string overrideLocID = "";
}

/// <summary>The custom data of a store item.</summary>
public class StoreItemDetails
{
    public char C;
    public StoreBundle? B;
    /// <summary>
    /// Stays at Count if the data has neither SS nor its other name S.
    /// </summary>
    public GameEnums.StoreSections SS = GameEnums.StoreSections.Count;
    public string? P, CP;
    public bool NC, OS;
    public int L, LM, RI, XV, Per;
    /// <summary>
    /// Null if the data gives no end, either here or through SET. A value from SET is in UTC, so
    /// compare it with UTC time.
    /// </summary>
    public DateTime? SaleEndTime;
    public GameEnums.StorePlatform Platform;

    // Short names that a catalogue may use as well.
    public GameEnums.StoreSections S { set => SS = value; }
    /// <summary>
    /// Without a getter the short name is read but never written. If the data has both names, the
    /// later one in the JSON wins.
    /// </summary>
    public GameEnums.StorePlatform SP { set => Platform = value; }

    /// <summary>In milliseconds since 1970.</summary>
    public long SET { set => SaleEndTime = DateTimeOffset.FromUnixTimeMilliseconds(value).UtcDateTime; }

    /// <summary>
    /// Both limits are inclusive, and an LM of 0 means no upper limit. With L = 3 and LM = 5,
    /// series 3, 4 and 5 pass; with L = 3 and LM = 0, series 3 and all above it do.
    /// </summary>
    public bool IsAvailableForRank(int series) => L <= series && (LM == 0 || series <= LM);
}

public class StoreBundle
{
    /// <summary>
    /// An item whose data lacks A gets 1, not 0.
    /// </summary>
    public class StoreBundleItem { public string? I, CP; public char C; public int A = 1, RI; }

    public int? MN, PT, LT, IR;
    public List<StoreBundleItem>? items;

    /// <summary>Another name for them. A list without a getter would never be read.</summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingNull)] public List<StoreBundleItem>? I { get => null; set => items = value; }

    /// <summary>
    /// These lists are null, not empty, if the bundle lacks them, so check before looping.
    /// </summary>
    public List<string>? Ba, Lo, Bg, Mo;
    public List<int>? Li, Ve;
    public int? C1, C2, C3, R1, R2, R3, L1, L2, L3;
}
