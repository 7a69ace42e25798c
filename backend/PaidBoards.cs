namespace Backend;

/// <summary>Which weeks or tournaments of a board have paid the player. A clock that once ran ahead has brought later ones before their turn.</summary>
public static class PaidBoards
{
    /// <param name="highest">All that older careers know. What still runs, or has yet to come, they were only paid for by such a clock.</param>
    public static List<int> Of(ServerCall call, string board, int highest)
    {
        var key = $"$paid{board}";
        if (!call.Player.Has(key)) call.Player.Set(key, call.Player.Statistics.Versions(board).Where(version => version <= highest && version < call.Player.Statistics.VersionOf(board)).ToList());
        return call.Player.Get<List<int>>(key);
    }

    /// <summary>The oldest that has ended and not been paid: prizes wait for whoever is away. -1 when there is none.</summary>
    public static int Next(ServerCall call, string board, List<int> paid) =>
        call.Player.Statistics.Versions(board).Where(version => version < call.Player.Statistics.VersionOf(board) && !paid.Contains(version)).DefaultIfEmpty(-1).First();
}
