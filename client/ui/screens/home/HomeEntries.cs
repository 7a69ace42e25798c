/// <summary>
/// Which races the player can enter from the home screen. This depends on
/// his tier, on his room with friends, and on the race that he waits for.
/// </summary>
/// <param name="Series">0 is the first tier.</param>
/// <param name="Tournament">Whether a tournament is running that the player's tier can enter.</param>
public readonly record struct HomeEntries(GameModes Mode, int Series, bool Queued, bool Lobby, int TournamentTier, bool Tournament, bool Notified)
{
    public static HomeEntries Now()
    {
        var game = Game.instance;
        var (series, unlock) = (game.player.playerChampionshipData.currentSeriesID, game.titleDataManager.balanceDataTable.tournamentUnlockTier);
        return new(MultiplayerClient.instance.data.mGameMode, series, game.raceQueueManager.isInQueue, PlayWithFriends.IsPlayerInLobby(), unlock,
            series >= unlock && game.tournamentManager.TournamentActive, game.raceQueueManager.isNotifyActive);
    }

    public const int FriendsTier = Career.EventClock.FirstSeries;

    public bool Newcomer => Series < FriendsTier;
    public bool WaitsFor(GameModes mode) => Queued && Mode == mode;

    private bool WaitsForAnEvent => Queued && Mode is (GameModes.Exhibition or GameModes.Event or GameModes.Tournament);

    public bool CareerOpen => !Lobby && !Queued;
    public bool FriendsOpen => !Newcomer && !(WaitsForAnEvent || WaitsFor(GameModes.Championship));
    public bool AllEventsOpen => !Newcomer && !Lobby && !Queued && !Tournament;
    public bool TournamentOpen => !Newcomer && Series >= TournamentTier && !Lobby && (!Queued || Mode == GameModes.Tournament);
    public bool AllEventsShown => !Tournament && !WaitsForAnEvent;
    public bool TournamentShown => Tournament ? !(WaitsFor(GameModes.Exhibition) || WaitsFor(GameModes.Event)) : WaitsFor(GameModes.Tournament);
}
