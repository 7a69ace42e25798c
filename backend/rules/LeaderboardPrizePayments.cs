namespace Backend;

/// <summary>
/// The weeks or tournaments for which a player has received his leaderboard prize. Storing only the latest
/// isn't enough: if the clock was once ahead, he may have received a later prize before an earlier one.
/// </summary>
public static class LeaderboardPrizePayments
{
    /// <summary>
    /// Returns the numbers of the weeks or tournaments for which
    /// the player has received his prize from this leaderboard.
    /// </summary>
    /// <param name="latestAlreadyPaidPeriod">
    /// The latest of these numbers. Careers from earlier versions contain only this
    /// number. The first call creates the list from it: with all weeks or tournaments
    /// up to this one in which the player has scored, except those that haven't ended.
    /// </param>
    public static List<int> GetAlreadyPaidPeriods(ServerFunctionCall call, string board, int latestAlreadyPaidPeriod)
    {
        var key = PrivateDataKeys.PaidPeriods(board);
        if (!call.Player.Has(key))
            call.Player.Set(key, call.Player.Statistics.GetLeaderboardPeriodsWithScore(board)
                .Where(version =>
                    version <= latestAlreadyPaidPeriod && version < call.Player.Statistics.GetVersion(board)).ToList());
        return call.Player.Get(key);
    }

    /// <summary>
    /// The oldest week or tournament that has ended and not paid the
    /// player yet, however long he was away; -1 if there is none.
    /// </summary>
    public static int FindOldestUnpaidPeriod(ServerFunctionCall call, string board, List<int> paid) =>
        call.Player.Statistics.GetLeaderboardPeriodsWithScore(board)
            .Where(version => version < call.Player.Statistics.GetVersion(board) && !paid.Contains(version))
            .DefaultIfEmpty(-1).First();
}
