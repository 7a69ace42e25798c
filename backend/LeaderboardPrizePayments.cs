namespace Backend;

/// <summary>
/// The weeks or tournaments for which a player has received his leaderboard prize. Storing only the latest
/// isn't enough: if the clock was once ahead, he may have received a later prize before an earlier one.
/// </summary>
public static class LeaderboardPrizePayments
{
    /// <param name="latestPaidPeriod">
    /// The latest week or tournament that has paid the player. Careers from earlier versions store only this number, so the list
    /// is made from it. Weeks and tournaments that haven't ended are left out, in case the clock was ahead when it was stored.
    /// </param>
    public static List<int> GetPaidPeriods(ServerCall call, string board, int latestPaidPeriod)
    {
        var key = $"$paid{board}";
        if (!call.Player.Has(key)) call.Player.Set(key, call.Player.Statistics.GetScoredPeriods(board).Where(version => version <= latestPaidPeriod && version < call.Player.Statistics.GetVersion(board)).ToList());
        return call.Player.Get<List<int>>(key);
    }

    /// <summary>The oldest week or tournament that has ended and not paid the player yet, however long he was away; -1 if there is none.</summary>
    public static int Next(ServerCall call, string board, List<int> paid) =>
        call.Player.Statistics.GetScoredPeriods(board).Where(version => version < call.Player.Statistics.GetVersion(board) && !paid.Contains(version)).DefaultIfEmpty(-1).First();
}
