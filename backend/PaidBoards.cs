namespace Backend;

/// <summary>
/// The weeks or tournaments of a leaderboard whose prizes the player has received. Each one
/// is listed, because a clock that was once ahead may have let him collect later ones first.
/// </summary>
public static class PaidBoards
{
    /// <param name="highest">The latest week or tournament that has paid the player, which is all that older careers store. It may be too high if the clock was ahead.</param>
    public static List<int> Of(ServerCall call, string board, int highest)
    {
        var key = $"$paid{board}";
        if (!call.Player.Has(key)) call.Player.Set(key, call.Player.Statistics.Versions(board).Where(version => version <= highest && version < call.Player.Statistics.VersionOf(board)).ToList());
        return call.Player.Get<List<int>>(key);
    }

    /// <summary>The oldest week or tournament that has ended and not paid the player yet, however long he was away; -1 if there is none.</summary>
    public static int Next(ServerCall call, string board, List<int> paid) =>
        call.Player.Statistics.Versions(board).Where(version => version < call.Player.Statistics.VersionOf(board) && !paid.Contains(version)).DefaultIfEmpty(-1).First();
}
