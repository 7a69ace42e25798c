using System.Collections.Concurrent;

namespace Backend;

/// <summary>
/// Counts how many players are ahead of a given one on a leaderboard. On a long leaderboard that takes a while, so
/// counts are cached for some seconds, and the next count starts from the nearest cached one. The result may then be
/// wrong by a few places, but only for players with at least a thousand others ahead of them, where nobody notices.
/// </summary>
public sealed class LeaderboardPlayerCounter
{
    /// <summary>Counts below this number aren't cached, so that the top places are always exact.</summary>
    public const int SmallestCachedCount = 1000;

    private const int MaxCachedBoards = 100;
    private static readonly TimeSpan CacheLifetime = TimeSpan.FromSeconds(10);

    /// <summary>The cached counts of a leaderboard: for a score, the number of players with a higher one.</summary>
    private sealed record CachedCounts(long CreationTicks)
    {
        public readonly SortedList<int, int> Ahead = [];
    }

    private readonly ConcurrentDictionary<(string Board, int Version), CachedCounts> _cachedCountsByBoard = [];

    public int CountAll(IDatabaseSession session, string board, int version) => CountAhead(session, board, version, 0);

    /// <param name="player">If given, players with the same score whose ID comes before his are counted, too.</param>
    /// <param name="shouldIgnoreCache">Whether to ignore cached counts.</param>
    public int CountAhead(IDatabaseSession session, string board, int version, int value, string? player = null,
        bool shouldIgnoreCache = false)
    {
        var tiedPlayersQuery = player == null
            ? null
            : session.QueryDeferred(
                "SELECT count(*) FROM statistics WHERE name = $1 AND version = $2 AND value = $3 AND player < $4",
                row => row.GetInt32(0), board, version, value, player);
        var (cachedScore, ahead) =
            shouldIgnoreCache ? (int.MaxValue, 0) : FindNearestCachedScore(board, version, value);
        if (cachedScore != value)
            ahead += session.Query(
                "SELECT count(*) FROM statistics WHERE name = $1 AND version = $2 AND value > $3 AND value <= $4",
                row => row.GetInt32(0), board, version, value, cachedScore)[0];
        if (ahead >= SmallestCachedCount) AddPlayersAheadToCache(board, version, value, ahead);
        return ahead + (tiedPlayersQuery?.Invoke()[0] ?? 0);
    }

    /// <returns>
    /// The lowest score, from <paramref name="value"/> upwards, for which a count is cached, and
    /// how many players are ahead of that score. <see cref="int.MaxValue"/> and 0 if there is none.
    /// </returns>
    private (int Value, int Ahead) FindNearestCachedScore(string board, int version, int value)
    {
        if (!_cachedCountsByBoard.TryGetValue((board, version), out var playersAheadByScore)
            || Environment.TickCount64 - playersAheadByScore.CreationTicks > CacheLifetime.TotalMilliseconds)
            return (int.MaxValue, 0);
        lock (playersAheadByScore)
        {
            var (low, high) = (0, playersAheadByScore.Ahead.Count);
            while (low < high)
                if ((low + high) / 2 is var middleIndex && playersAheadByScore.Ahead.GetKeyAtIndex(middleIndex) < value)
                    low = middleIndex + 1;
                else
                    high = middleIndex;
            return low == playersAheadByScore.Ahead.Count
                ? (int.MaxValue, 0)
                : (playersAheadByScore.Ahead.GetKeyAtIndex(low), playersAheadByScore.Ahead.GetValueAtIndex(low));
        }
    }

    private void AddPlayersAheadToCache(string board, int version, int value, int ahead)
    {
        var now = Environment.TickCount64;
        if (_cachedCountsByBoard.Count > MaxCachedBoards) _cachedCountsByBoard.Clear();
        var playersAheadByScore = _cachedCountsByBoard.AddOrUpdate((board, version), _ => new(now),
            (_, previousCounts) => now - previousCounts.CreationTicks > CacheLifetime.TotalMilliseconds
                ? new(now)
                : previousCounts);
        lock (playersAheadByScore) playersAheadByScore.Ahead[value] = ahead;
    }
}
