namespace Backend;

/// <summary>
/// The weeks or tournaments of a leaderboard whose prizes the player has received. Each one
/// is listed, because a clock that was once ahead may have let him collect later ones first.
/// </summary>
public static class PaidLeaderboardPeriods
{
    /// <param name="latestPaidVersion">The latest week or tournament that has paid the player, which is all that older careers store. It may be too high if the clock was ahead.</param>
    public static List<int> GetPaidVersions(ServerCall call, string board, int latestPaidVersion)
    {
        var key = $"$paid{board}";
        if (!call.Player.Has(key)) call.Player.Set(key, call.Player.Statistics.GetScoredVersions(board).Where(version => version <= latestPaidVersion && version < call.Player.Statistics.GetVersion(board)).ToList());
        return call.Player.Get<List<int>>(key);
    }

    /// <summary>The oldest week or tournament that has ended and not paid the player yet, however long he was away; -1 if there is none.</summary>
    public static int Next(ServerCall call, string board, List<int> paid) =>
        call.Player.Statistics.GetScoredVersions(board).Where(version => version < call.Player.Statistics.GetVersion(board) && !paid.Contains(version)).DefaultIfEmpty(-1).First();
}
