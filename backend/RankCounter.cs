using System.Collections.Concurrent;

namespace Backend;

/// <summary>
/// Counts how many players are ahead of a given one on a leaderboard. On a long leaderboard that takes a while, so counts are cached
/// for some seconds, and the next count starts from the nearest one. Nobody notices an error of one place behind a thousand players.
/// </summary>
public sealed class RankCounter
{
    /// <summary>Counts below this number aren't cached, so that the top places are always exact.</summary>
    public const int AlwaysCounted = 1000;

    private const int MaxBoards = 100;
    private static readonly TimeSpan Holds = TimeSpan.FromSeconds(10);

    /// <summary>The cached counts of a leaderboard: for a score, the number of players with a higher one.</summary>
    private sealed record Marks(long Made)
    {
        public readonly SortedList<int, int> Ahead = [];
    }

    private readonly ConcurrentDictionary<(string Board, int Version), Marks> _boards = [];

    public int All(ISession session, string board, int version) => Ahead(session, board, version, 0);

    /// <param name="player">If given, players with the same score whose ID comes before his are ahead, too.</param>
    /// <param name="isExact">Whether to ignore cached counts.</param>
    public int Ahead(ISession session, string board, int version, int value, string? player = null, bool isExact = false)
    {
        var equals = player == null ? null : session.QueryDeferred(
            "SELECT count(*) FROM statistics WHERE name = $1 AND version = $2 AND value = $3 AND player < $4", row => row.GetInt32(0), board, version, value, player);
        var (above, ahead) = isExact ? (int.MaxValue, 0) : Nearest(board, version, value);
        if (above != value)
            ahead += session.Query("SELECT count(*) FROM statistics WHERE name = $1 AND version = $2 AND value > $3 AND value <= $4", row => row.GetInt32(0), board, version, value, above)[0];
        if (ahead >= AlwaysCounted) CacheRank(board, version, value, ahead);
        return ahead + (equals?.Invoke()[0] ?? 0);
    }

    /// <returns>The nearest score at or above this one with a cached count; <see cref="int.MaxValue"/> and 0 if there is none.</returns>
    private (int Value, int Ahead) Nearest(string board, int version, int value)
    {
        if (!_boards.TryGetValue((board, version), out var marks) || Environment.TickCount64 - marks.Made > Holds.TotalMilliseconds) return (int.MaxValue, 0);
        lock (marks)
        {
            var (low, high) = (0, marks.Ahead.Count);
            while (low < high)
                if ((low + high) / 2 is var middle && marks.Ahead.GetKeyAtIndex(middle) < value) low = middle + 1;
                else high = middle;
            return low == marks.Ahead.Count ? (int.MaxValue, 0) : (marks.Ahead.GetKeyAtIndex(low), marks.Ahead.GetValueAtIndex(low));
        }
    }

    private void CacheRank(string board, int version, int value, int ahead)
    {
        var now = Environment.TickCount64;
        if (_boards.Count > MaxBoards) _boards.Clear();
        var marks = _boards.AddOrUpdate((board, version), _ => new(now), (_, old) => now - old.Made > Holds.TotalMilliseconds ? new(now) : old);
        lock (marks) marks.Ahead[value] = ahead;
    }
}
