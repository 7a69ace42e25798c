/// <summary>The state of the game outside races: the home screen and all pages that can be opened from it.</summary>
public sealed class FrontendState() : GameState(EGameState.Frontend, EGameStateGroup.Frontend, isBackKeyEnabled: true)
{
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        if (App.IsActive())
        {
            App.instance.MarkBootingUp(false);
            App.instance.MarkRestarting(false);
            App.instance.facebookHelper.ClearCachedImages();
            // Unload the screens for the start and the login, which aren't needed any more.
            foreach (var set in new[] { UIScreenSet.Type.Boot, UIScreenSet.Type.Login }) UI?.UnloadScreenSet(set);
        }
        var game = Game.instance;
        if (game.tutorialManager.tutorialFirstCoreLoop) return;
        game.dailyLoginManager.TryCheckStatus();
        game.seasonRewardsManager.CheckForSeasonResults();
        game.tournamentRewardsManager.CheckForTournamentResults();
    }

    public override ScreenChange GetFirstScreenForState()
    {
        var queue = Game.instance.popupNotificationQueue;
        if (Game.instance.player.playerChampionshipData.shouldShowSeriesSelect
            && !queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.ChampionshipPromotion)
            && !queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.SeriesPromotion))
            queue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.ChampionshipPromotion);

        return new(PlayWithFriends.IsPlayerInLobby() ? UIScreenType.LobbyScreen : UIScreenType.HomeScreen, 0,
            UIManager.ScreenTransition.Wipe);
    }
}

/// <summary>Takes a player who has lost the connection to his friends' lobby back into it.</summary>
public sealed class MultiplayerJoinLobbyState() : GameState(EGameState.MultiplayerJoinLobbyState,
    EGameStateGroup.Frontend, new(UIScreenType.RaceWithFriendsLoadingScreen, 0.5f));
