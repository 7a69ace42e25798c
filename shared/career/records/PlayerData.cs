/*
 * Describes the records kept for each player, from ladder progress and sponsors to rewards,
 * tournaments and the custom engine, together with some replies that carry them. There is hardly
 * any logic: the classes hold data, and their initial values describe a player who hasn't done
 * anything yet. Many numbers and times start at -1, because 0 could be taken for a real ID, day or
 * index. The member names also serve as JSON names, so renaming one separates it from data already
 * written.
 */
using System.Text.Json.Serialization;

namespace Career;

// What the server keeps for each player under a key of the read-only player data.

/// <summary>The player's place on the ladder ("ChampionshipData").</summary>
public class PlayerChampionshipData
{
    /// <summary>
    /// Lies below every other ID, so in RankRules.Bonus any championship counts as higher than
    /// none. A default of 0 would make championship 0 look as if it had been reached already.
    /// </summary>
    public const int NoChampionship = int.MinValue;

    public int Series, Championship = NoChampionship;
    public bool HasJoinedSeries, Promoted;
    public int RaceIndex, ChampInterview = NoChampionship;
    public Dictionary<string, List<int>> Results = [];
    /// <summary>
    /// By the championship's ID as text. RankRules.Bonus takes an entry, even one with 0 points, as
    /// a sign that the player was there before and pays no bonus, so don't add one before the bonus
    /// is worked out.
    /// </summary>
    public Dictionary<string, int> ChampionshipPoints = [];
}

public class PlayfabPlayerChampionshipResult
{
    public PlayerChampionshipData? Data;
    public List<ItemInstance> Items = [];
    public PartsData? CarParts;
    public int? RankPoints;
    public DilemmaToRun? Interview;
    public CustomEngine? CustomEngine;
    public int? IR;
}

/// <summary>The race last entered ("ChampionshipRaceData").</summary>
public class ChampionshipRaceData { public short Championship, RaceIndex, GameMode; }

public class VehicleOwnership
{
    public List<int> vehicles = [], liveries = [];

    public bool IsVehicleOwned(int id) => vehicles.Contains(id);
    public bool IsLiveryOwned(int id) => liveries.Contains(id);
}

public class LiverySelections { public List<LiverySelectionProperty> selections = []; }
public class LiverySelectionProperty { public int vehicleID, liveryID; }

/// <summary>
/// The order sets the numbers, so a new state belongs at the end; in the middle it would shift
/// those after it.
/// </summary>
public enum SponsorState { None, Choosing, InProgress, Complete, Locked }

public class SponsorPlayerData
{
    public const int SPONSOR_UNASSIGNED = -1;

    /// <summary>
    /// A new record starts with the choice of a sponsor, not with None, which is the enum's zero
    /// value.
    /// </summary>
    public SponsorState state = SponsorState.Choosing;
    public int sponsorID, tier;
    public long startTime, endTime;
    public int optionA = -1, optionB = -1;
    public bool raceComplete;
}

/// <summary>The statistics that earn cosmetics.</summary>
public enum CareerStat { Wins, Podiums, PolePositions, Points, MoneySpent, Pitstops, PartsBuilt, Races, Count }

public class PlayerAchievementLevels
{
    /// <summary>
    /// One entry for each value of CareerStat before Count, eight in all, each at level 0. Count
    /// has to stay last in the enum, or stats behind it would get no entry.
    /// </summary>
    public AchievementLevel[] achievements = [.. Enumerable.Range(0, (int)CareerStat.Count).Select(stat =>
        new AchievementLevel { stat = (CareerStat)stat })];

    /// <summary>
    /// Searches by stat instead of using it as an index, so the order of the array doesn't matter,
    /// and a stat without an entry, for example one added later, has level 0.
    /// </summary>
    public int GetLevelByStat(CareerStat stat) => Array.Find(achievements, a => a.stat == stat)?.level ?? 0;
}

public class AchievementLevel { public CareerStat stat; public int level; }

public class AcheivementRewardResponse
{
    public PlayerAchievementLevels levels = new();
    public StatReward[] rewards = [];
}

/// <summary>Which event was played and collected last ("EventData").</summary>
public class PlayerEventData
{
    public int lastPlayedEventID = -1, lastPlayedLeaderboardVersion = -1, collectedLeaderboardVersion = -1, lastPlayedDay = -1;
}

public class StoreData { public long RankEndTime = -1; public Dictionary<string, DealEndTime> DealEndTimes = []; }
public class DealEndTime { public string StoreID = "", ItemID = ""; public DateTime End; }

public class ExhbitionData { public int Index = -1, Reward; }

/// <summary>A driver who will not talk for a number of races. Older records use the short keys.</summary>
public class DriverCooldownData
{
    public string DriverID = "";
    public int RacesRemaining;

    /// <summary>
    /// Setters for the short keys: {"D":"x","R":3} fills DriverID with x and RacesRemaining with 3.
    /// If a record has both the short and the long key, the one that comes later in the text wins.
    /// The getters return constants, so read the long names.
    /// </summary>
    [JsonInclude] public string D { private get => ""; set => DriverID = value; }
    [JsonInclude] public int R { private get => 0; set => RacesRemaining = value; }
}

public class PlayerSeasonPassData
{
    public int seasonPassID, totalValue;
    public List<PlayerSeasonPassClaim> freeClaims = [], premiumClaims = [];

    /// <summary>
    /// Changes only this object; it stores nothing and claims no level.
    /// </summary>
    public void IncrementLocalValue(int value = 1) => totalValue += value;
}
public class PlayerSeasonPassClaim { public int level; public long timeUTCMS; }

public class PlayerAdvertRewardsData { public int adIndex; public long nextResetTimeUTCMS = -1; }

public class PlayerFreeRewardsData
{
    public int lastCollectSeries = -1;
    public long lastCollectTimeUTCMS = -1, nextCollectTimeUTCMS = -1;
}

public class TournamentPlayerData
{
    public int LastPlayedTournamentID = -1, LastCollectedTournamentID = -1;
    public Dictionary<string, List<TournamentRaceResult>> RacesResults = [];
}
public class TournamentRaceResult
{
    public int? position, points;

    /// <summary>
    /// Both values have to be there: position 4 without points is no result, but position 20 with 0
    /// points is one. It is derived from the two fields and so kept out of the JSON.
    /// </summary>
    [JsonIgnore] public bool HasResults => position != null && points != null;
}

public class GMAPlayerData
{
    public long LastObservedPublicBanEnd, LastObservedT7BanEnd, LastSubmittedT7BanEnd;
    public string LastSubmittedT7Strat = "";
}

/// <summary>The engine that an end-game player builds along a tree.</summary>
public class CustomEngine
{
    public string Name = "";
    public int Mark, Colour1, Colour2;
    public List<int> Colours = [];
    public CustomEngineData Data = new();
}

public class CustomEngineData
{
    public int TournamentID, EngineID;
    public bool Seen;
    public int Perf, Rel, FE, MaxModes;
    public List<int> Modes = [];
    public List<int>? Modes1, Modes2;
    public List<int> Traits = [];
    /// <summary>
    /// Entries can be null, so a place without a value still keeps its index. Check each one before
    /// using it.
    /// </summary>
    public List<int?> TraitsActive = [];
    public CustomEngineUpgradeBuilding? Building;
    public List<CustomEngineUpgrade> Completed = [];
    public CustomEngineUpgrade? LastUpgrade;
}

public class CustomEngineUpgrade { public int Col, Idx; }
/// <summary>
/// Repeats Col and Idx from CustomEngineUpgrade without deriving from it, so a finished upgrade has
/// to be copied into a new object to go into Completed.
/// </summary>
public class CustomEngineUpgradeBuilding { public int Col, Idx, Staff; public long EndTime; }

public class CustomEngineResponse
{
    public CustomEngine? Engine;
    public int? MN, PT, IR;
    public DevelopmentCurency? DC;
}

/// <summary>Where a match runs that the player may come back to.</summary>
public class PlayerInRace { public bool raceFlag; public int gameMode; public string clusterIPAddress = ""; }
public class GroupData { public string groupCode = "", gameVersion = ""; }
