/// <summary>
/// Which races the player can enter from the home screen. This depends on
/// his tier, on his room with friends, and on the race that he waits for.
/// </summary>
/// <param name="Series">0 is the first tier.</param>
/// <param name="Tournament">Whether a tournament is running that the player's tier can enter.</param>
public readonly record struct RaceAvailability(
    GameModes Mode,
    int Series,
    bool IsQueued,
    bool Lobby,
    int TournamentUnlockTier,
    bool Tournament,
    bool IsAutoEntryOn)
{
    public static RaceAvailability GetCurrent()
    {
        var game = Game.instance;
        var series = game.player.playerChampionshipData.currentSeriesID;
        var unlock = game.titleDataManager.balanceDataTable.tournamentUnlockTier;
        return new(MultiplayerClient.instance.data.mGameMode, series, game.raceQueueManager.isInQueue,
            PlayWithFriends.IsPlayerInLobby(), unlock, series >= unlock && game.tournamentManager.TournamentActive,
            game.raceQueueManager.isNotifyActive);
    }

    public const int RacesWithFriendsUnlockTier = Career.EventSchedule.FirstSeriesWithEvents;

    public bool AreRacesWithFriendsLocked => Series < RacesWithFriendsUnlockTier;
    public bool IsQueuedFor(GameModes mode) => IsQueued && Mode == mode;

    private bool IsQueuedForEvent =>
        IsQueued && Mode is not (GameModes.Championship or GameModes.PlayWithFriends);

    public bool CanRaceInCareer => !Lobby && !IsQueued;
    public bool CanRaceWithFriends =>
        !AreRacesWithFriendsLocked && !(IsQueuedForEvent || IsQueuedFor(GameModes.Championship));
    public bool CanOpenEventsPage => !AreRacesWithFriendsLocked && !Lobby && !IsQueued && !Tournament;
    public bool CanRaceInTournament => !AreRacesWithFriendsLocked && Series >= TournamentUnlockTier && !Lobby
        && (!IsQueued || Mode == GameModes.Tournament);
    public bool ShouldShowEventsPageButton => !Tournament && !IsQueuedForEvent;
    public bool ShouldShowTournament => IsQueuedFor(GameModes.Tournament) || (Tournament && !IsQueuedForEvent);
}
