using System.Collections.Concurrent;
using Career;

namespace Backend;

/// <summary>Answers games that ask for leaderboards, and keeps what all players see for a while.</summary>
public sealed class ServerLeaderboards(GameServer server)
{
    /// <summary>
    /// <see cref="MaxPlace"/> is the highest place that a request can ask for. <see cref="MaxBoardVersion"/>
    /// is the highest number of a week or tournament; the numbers of events have no limit.
    /// </summary>
    private const int MaxPlace = 100_000_000, MaxBoardVersion = 100_000;

    public LeaderboardPlayerCounter PlayerCounter { get; } = new();
    public LeaderboardComputerTeams ComputerTeams { get; } = new(server);

    /// <summary>The first players of long leaderboards, and when they were read.</summary>
    public ConcurrentDictionary<(string, int), (long Made, List<LeaderboardEntry> Players)> TopEntries { get; } = [];

    /// <summary>
    /// Whether only the player himself can see his value on this leaderboard: his spending,
    /// his vote, and how often his name was reported. The total number of votes is public.
    /// </summary>
    private static bool IsPrivateToPlayer(string board) =>
        IsVote(board) || board is PlayerStatistics.ReportsAboutPlayerName or PlayerStatistics.MoneySpent;

    private static bool IsVote(string board) =>
        board is PlayerStatistics.StrategyBanVotesForOptionA or PlayerStatistics.StrategyBanVotesForOptionB;

    public LeaderboardReply GetTopRows(IDatabaseSession session, GetLeaderboardRequest request, string player)
    {
        var version = GetVersion(request.StatisticName, request.Version);
        if (IsPrivateToPlayer(request.StatisticName)) return CreateReply(request.StatisticName, version, []);
        var board = new Leaderboard(server, session, request.StatisticName, version, player);
        var start = Math.Clamp(request.StartPosition, 0, MaxPlace);
        var count = Math.Clamp(request.MaxResultsCount, 1, 100);
        return CreateReply(request.StatisticName, version,
            request.FriendsOnly ? board.GetFriendRows(start, count) : board.GetRows(start, count));
    }

    public LeaderboardReply GetRowsAroundPlayer(IDatabaseSession session, GetLeaderboardAroundPlayerRequest request,
        string player)
    {
        var (name, id) = (request.StatisticName, request.PlayerId ?? player);
        var version = GetVersion(name, request.Version);
        var board = new Leaderboard(server, session, name, version, player);
        var count = Math.Clamp(request.MaxResultsCount, 1, 100);
        return CreateReply(name, version, id switch
        {
            ReservedLeaderboardEntryIDs.TotalPlayersEntryID => [new() { PlayerId = id, Position = GetTotal() }],
            _ when IsPrivateToPlayer(name) => id == player
                ? [new() { PlayerId = id, StatValue = board.GetValue(id) }]
                : [],
            _ when request.FriendsOnly => board.GetFriendRowsAround(id, count),
            _ => board.GetRowsAround(id, count),
        });

        // For the votes on a strategy, the number of votes; otherwise that of players and computer teams.
        int GetTotal() => IsVote(name)
            ? WeeklyStrategyBans.CountVotes(session, name, version, server.Clock.UtcNow)
            : board.Count;
    }

    private int GetVersion(string board, int? requestedVersion) => board == WeeklyEvents.LeaderboardName
        ? Math.Max(0, requestedVersion ?? WeeklyEvents.GetCurrentEventOccurrence(server).Number)
        : Math.Clamp(requestedVersion ?? PlayerStatistics.GetVersion(board, server.Clock.UtcNow), 0, MaxBoardVersion);

    private static LeaderboardReply CreateReply(string board, int version, List<LeaderboardEntry> rows) =>
        new()
        {
            Leaderboard = rows, Version = version,
            NextReset = board.StartsWith("PrizeMoney")
                ? DayAndWeekCalculator.GetLeaderboardWeekStart(version + 1)
                : null
        };
}
