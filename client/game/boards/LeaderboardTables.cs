using Career;
using Entry = Career.LeaderboardEntry;

/// <summary>The leaderboards of one competition, as last loaded from the backend.</summary>
public sealed class LeaderboardTables
{
    public sealed class Board
    {
        public List<Entry> Rows = [];
        public Entry? PlayerEntry, LastWeeksWinner;
        public int Count;
    }

    private readonly Dictionary<LeaderboardType, Board> _leaderboards = [];

    /// <summary>The leaderboard of a type; empty until it has been loaded.</summary>
    public Board this[LeaderboardType type]
    {
        get => _leaderboards.GetValueOrDefault(type) ?? new();
        set => _leaderboards[type] = value;
    }

    /// <summary>The player's place in per cent of all players, from 1 to 100; 100 if he has none.</summary>
    public int GetCurrentLeaderboardPosition(LeaderboardType type) =>
        this[type] is { PlayerEntry: { } ownEntry } board
            ? LeaderboardPrizeBrackets.Percentage(ownEntry.Position, Math.Max(board.Count, board.Rows.Count))
            : 100;
}

/// <summary>The prizes for places on the weekly leaderboards.</summary>
public static class LeaderboardRewardsTables
{
    public static IReadOnlyList<LeaderboardRewardEntry> GetLeagueRewards(LeaderboardTier tier) => Get($"{tier}");

    public static IReadOnlyList<LeaderboardRewardEntry> GetCurrentLeagueRewards() =>
        GetLeagueRewards(Game.instance.userDataManager.leaderboardLeague);

    public static IReadOnlyList<LeaderboardRewardEntry> GetGlobalRewards() => Get("Global");
    public static IReadOnlyList<LeaderboardRewardEntry> GetFriendsRewards() => Get("Friends");

    /// <summary>The extra prizes for the first places on the global leaderboard.</summary>
    public static IReadOnlyList<LeaderboardRewardEntry> GetGlobalPosRewards() => Get("GlobalPos");

    /// <summary>The prizes that the player has won on last week's leaderboards.</summary>
    public static SeasonPrizes GetLastSeasonPrizes() =>
        SeasonPrizes.FromResults(All, Game.instance.seasonRewardsManager.results);

    private static Dictionary<string, List<LeaderboardRewardEntry>> All =>
        Game.instance.titleDataManager.GetDataOrDefault<Dictionary<string, List<LeaderboardRewardEntry>>>(
            TitleDataManager.LEADERBOARD_REWARDS_TABLE, []);

    private static IReadOnlyList<LeaderboardRewardEntry> Get(string table) => All.GetValueOrDefault(table) ?? [];
}
