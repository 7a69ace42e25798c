using Career;
using Board = LeaderboardTables.Board;
using Entry = Career.LeaderboardEntry;

/// <summary>The leaderboards of the current and the previous tournament, as last loaded from the backend.</summary>
public sealed class TournamentLeaderboards
{
    public const int MAX_RESULTS = 50;
    public const string GLOBAL_LEADERBOARD = "Masters";

    private readonly LeaderboardRequests _requests = new();

    public Board NewestLeaderboard { get; private set; } = new();
    public Board PreviousLeaderboard { get; private set; } = new();
    public Board Friends { get; private set; } = new();
    public Board FriendsLeaderboardOfPreviousTournament { get; private set; } = new();

    /// <summary>The ID of the tournament to which <see cref="NewestLeaderboard"/> belongs.</summary>
    private int _tournamentIdOfNewestLeaderboard;

    /// <summary>
    /// Whether pages show <see cref="NewestLeaderboard"/> and not <see cref="PreviousLeaderboard"/>.
    /// During a tournament, they show the newest. Between two tournaments, they show the leaderboard of
    /// the one that has ended. This is the newest until the next tournament's leaderboard has been loaded.
    /// </summary>
    private bool ShouldShowNewestLeaderboard =>
        Game.instance.tournamentManager is { TournamentActive: true }
        || _tournamentIdOfNewestLeaderboard < Game.instance.tournamentManager.TournamentID;
    public Board ShownLeaderboard => ShouldShowNewestLeaderboard ? NewestLeaderboard : PreviousLeaderboard;
    public Board ShownFriendsLeaderboard =>
        ShouldShowNewestLeaderboard ? Friends : FriendsLeaderboardOfPreviousTournament;
    public bool isRunning => _requests.isRunning;

    /// <param name="onSuccessOrFailure">
    /// Called with true when the leaderboards have been loaded, and with false if that fails.
    /// If they are already being loaded, called immediately with false.
    /// </param>
    public void GetLeaderboardsAsync(Action<bool>? onSuccessOrFailure)
    {
        if (isRunning)
        {
            onSuccessOrFailure?.Invoke(false);
            return;
        }
        _requests.StartBatch(onSuccessOrFailure);
        var (current, previous) = (new Board(), new Board());
        _requests.SendWithRetry(new GetLeaderboardRequest(GLOBAL_LEADERBOARD, MaxResultsCount: MAX_RESULTS), reply =>
        {
            current.Rows = Leaderboards.FillLeaderboardTable(reply);
            if (reply.Version == _tournamentIdOfNewestLeaderboard + 1)
            {
                PreviousLeaderboard = NewestLeaderboard;
                FriendsLeaderboardOfPreviousTournament = Friends;
            }
            NewestLeaderboard = current;
            _tournamentIdOfNewestLeaderboard = reply.Version;
            FetchPlayerEntry(current, null);
            FetchFriendsLeaderboard(null, friendsLeaderboard => Friends = friendsLeaderboard);
            if (reply.Version < 1) return;
            _requests.SendWithRetry(
                new GetLeaderboardRequest(GLOBAL_LEADERBOARD, MaxResultsCount: MAX_RESULTS, Version: reply.Version - 1),
                last =>
                {
                    previous.Rows = Leaderboards.FillLeaderboardTable(last);
                    PreviousLeaderboard = previous;
                });
            FetchPlayerEntry(previous, reply.Version - 1);
            FetchFriendsLeaderboard(reply.Version - 1,
                friendsLeaderboard => FriendsLeaderboardOfPreviousTournament = friendsLeaderboard);
        });
    }

    private void FetchFriendsLeaderboard(int? version, Action<Board> then)
    {
        var board = new Board();
        _requests.SendWithRetry(
            new GetLeaderboardRequest(GLOBAL_LEADERBOARD, MaxResultsCount: MAX_RESULTS, Version: version,
                FriendsOnly: true), reply =>
            {
                board.Rows = Leaderboards.FillLeaderboardTable(reply);
                then(board);
            });
        _requests.SendWithRetry(
            new GetLeaderboardAroundPlayerRequest(GLOBAL_LEADERBOARD, Version: version, FriendsOnly: true),
            reply => board.PlayerEntry = reply.Leaderboard.FirstOrDefault());
    }

    /// <summary>Loads the player's own row of a leaderboard, and the number of players on it.</summary>
    private void FetchPlayerEntry(Board board, int? version)
    {
        _requests.SendWithRetry(new GetLeaderboardAroundPlayerRequest(GLOBAL_LEADERBOARD, Version: version),
            reply => board.PlayerEntry = reply.Leaderboard.FirstOrDefault());
        _requests.SendWithRetry(
            new GetLeaderboardAroundPlayerRequest(GLOBAL_LEADERBOARD,
                PlayerId: ReservedLeaderboardEntryIDs.TotalPlayersEntryID, Version: version),
            reply => board.Count = reply.Leaderboard.FirstOrDefault()?.Position ?? 0);
    }

    /// <summary>
    /// Creates a team's row. While a tournament is running, the
    /// row also shows how many races the team has driven today.
    /// </summary>
    private static LeaderboardTableEntry CreateRow(Entry entry)
    {
        var row = Leaderboards.CreateRow(entry);
        var tournament = Game.instance.tournamentManager;
        if (!tournament.TournamentActive) return row;
        var today = $"T_{tournament.TournamentID}_{tournament.DayIndex}_";
        return entry.Tags.Find(tag => tag.StartsWith(today, StringComparison.Ordinal)) is { } races
            && int.TryParse(races.AsSpan(today.Length), out var count)
                ? row with { Races = count }
                : row;
    }

    /// <summary>
    /// The rows of a leaderboard: its top, and the player, who may be far below. Equal scores share a place.
    /// </summary>
    public static IReadOnlyList<LeaderboardTableEntry> GetRows(Board board)
    {
        var rows = board.Rows.ConvertAll(static row => CreateRow(row));
        for (var i = 1; i < rows.Count; i++)
        {
            if (rows[i].Value != rows[i - 1].Value) continue;
            rows[i - 1] = rows[i - 1] with { IsEqual = true };
            rows[i] = rows[i] with { IsEqual = true, Position = rows[i - 1].Position };
        }
        if (board.PlayerEntry is { } ownEntry) Leaderboards.AddPlayer(rows, CreateRow(ownEntry));
        return rows;
    }
}
