using System.Text.Json.Serialization;

namespace Career;

public enum EventRaceRotationType { Static, Daily }

public enum EventRewardStructureType { Ladder, Leaderboard, Store }

public enum EventBracketPercentage { Bottom25, Top75, Top50, Top25, Top10, Top5, Top1, Count }

public enum EventRewardType { Cash, PaddockTokens, Motto, Banner, Logo, LogoBackground, Livery, Vehicle }

/// <summary>The current event and its state, from the remote configuration ("EventData").</summary>
public class EventData
{
    public enum State { None, Disabled, Announcement, Running, Finished }

    public State state;
    public int daysUntilStart, daysUntilEnd, raceIndex;

    /// <summary>Whether this event was published to replace the scheduled event of the week.</summary>
    public bool isInstead;
    public EventDataEntry data = new();
    public EventChampionshipData? championshipData;
}

/// <summary>An event's schedule.</summary>
public class EventDataEntry
{
    private const long Day = 86_400_000;

    public int id = -1;
    public string name = "";
    public bool enabled, repeatable;
    public int repeatOrder = -1;
    public DayOfWeek repeatDayOfWeek = DayOfWeek.Monday;
    public int durationDays = -1;
    public bool announce;
    public long startDateUTCMS = -1;

    /// <summary>The start date; without a meaning if the event has none.</summary>
    [JsonIgnore]
    public DateTime StartTime
    {
        get => DayAndWeekCalculator.FromMilliseconds(startDateUTCMS);
        set => startDateUTCMS = DayAndWeekCalculator.ToMilliseconds(value);
    }

    /// <returns>When the event ends, in milliseconds since 1970; -1 if it has no start date.</returns>
    public long GetEndDateUTCMS() => startDateUTCMS < 0 ? -1 : startDateUTCMS + durationDays * Day;

    /// <summary>When the event ends; null if it has no start date.</summary>
    [JsonIgnore]
    public DateTime? EndTime => startDateUTCMS < 0 ? null : DayAndWeekCalculator.FromMilliseconds(GetEndDateUTCMS());
}

/// <summary>An event's race settings: rules, fee, circuits, and the teams that players can pick.</summary>
public class EventChampionshipData
{
    public int id;
    public string name = "", carType = "";
    public GameEnums.PointsDistribution pointDist;
    public int feeMoney, feeTokens;

    /// <summary>
    /// The name of the event's prize table; empty if the event pays
    /// the same prizes as exhibition races in the player's series.
    /// </summary>
    public string perRacePayment = "";

    /// <summary>
    /// Whether players pay the entry fee in stars instead of tokens. If so, the first race of each day is free.
    /// </summary>
    public bool isEventCurrencyPayment;

    /// <summary>Whether all of the event's races are wet.</summary>
    public bool isWet;
    public EventRewardStructureType rewardStructure;
    public int rewardID;
    public List<ChampionshipData.CircuitAndLayout> races = [];
    public EventRaceRotationType raceRotation;
    public int ruleset, waitTime;
    public bool hasTeamSelect;
    public int[] teamIds = [];
    public string[] strategyIds = [];

    public int raceCount => races.Count;

    /// <summary>The fee in stars; 0 if it is paid in money and tokens, or if the race is free.</summary>
    public int GetEntryFeeInEventCurrency(bool hasRacedToday) =>
        isEventCurrencyPayment && hasRacedToday ? feeTokens : 0;
}

/// <summary>A team that players may pick in an event.</summary>
public class EventSelectTeamData
{
    public int teamID;
    public string teamName = "", descriptionID = "", carType = "";
    public int liveryID;
    public string[] driversCar1 = [], driversCar2 = [];
    public string strategyCar1 = "", strategyCar2 = "";
}

/// <summary>The texts that players see about an event.</summary>
public class EventLocalDataEntry
{
    public int eventID = -1;
    public string eventName = "", logo = "", description_LocID = "";
    public string[] features_LocID = [];
    public List<int> featureBoxIDs = [];
}

public class EventLocalTeamDataEntry
{
    public int teamID = -1;
    public string teamName = "", logo = "";
}

public class EventRewardItem
{
    public EventRewardType type;
    public string value = "";

    /// <returns>The type of cosmetic that this reward gives; null for other rewards.</returns>
    public static CosmeticType? GetCosmeticType(EventRewardType type) => type switch
    {
        EventRewardType.Motto => CosmeticType.motto,
        EventRewardType.Banner => CosmeticType.banner,
        EventRewardType.Logo => CosmeticType.logo,
        EventRewardType.LogoBackground => CosmeticType.logobackground,
        EventRewardType.Livery => CosmeticType.livery,
        _ => null,
    };
}

public class EventLeaderboardBracket
{
    public EventBracketPercentage bracketType;
    public int money, tokens;
    public List<EventRewardItem> rewards = [];

    public int GetCosmeticRewardsAmount() => rewards.Count;
}

public class EventLeaderboardRewardData
{
    public int id;
    public EventLeaderboardBracket[] brackets = [];
}

public class EventLadderLevel
{
    public int pointsRequired;
    public EventRewardType rewardType;
    public string value = "";
}

public class EventLadderRewardData
{
    public const int MAX_LEVEL = 15;

    public int id;
    public EventLadderLevel[] levels = [];

    /// <returns>
    /// The index of the highest level that these points reach; -1 if none. Levels are sorted by their points.
    /// </returns>
    public int GetCompletedLevelForPoints(int points) =>
        Array.FindLastIndex(levels, level => level.pointsRequired <= points);
}

public class EventStoreReward
{
    public int id;
    public string storeName = "";
}

/// <summary>All past and future events: the asset "EventData".</summary>
public class EventDataAsset
{
    public EventDataEntry[] EventsData = [];
    public EventChampionshipData[] EventsChampionshipData = [];
    public EventSelectTeamData[] EventsTeamsData = [];
    public EventLeaderboardRewardData[] LeaderboardRewards = [];
    public EventLadderRewardData[] LadderRewards = [];
    public EventStoreReward[] StoreRewards = [];
    public EventLocalDataEntry[] EventsLocalData = [];
    public EventLocalTeamDataEntry[] EventsLocalTeamData = [];
}

/// <summary>
/// The last event that the player raced in, and the last one
/// whose prizes he collected. Stored under the key "EventData".
/// </summary>
public class LastPlayedEvent
{
    public int lastPlayedEventID = -1,
        lastPlayedLeaderboardVersion = -1,
        collectedLeaderboardVersion = -1,
        lastPlayedDay = -1;
}
