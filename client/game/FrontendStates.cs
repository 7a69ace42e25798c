using Career;

/// <summary>The home screen and all that is reached from it.</summary>
public sealed class FrontendState : GameState
{
    public override EGameState type => EGameState.Frontend;
    public override EGameStateGroup group => EGameStateGroup.Frontend;
    public override bool ProcessBackButtonInput() => true;

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        if (App.IsActive())
        {
            App.instance.MarkBootingUp(false);
            App.instance.MarkRestarting(false);
        }
        var game = Game.instance;
        if (!game.tutorialManager.isInFirstCoreLoop) game.dailyLoginManager.CheckStatus();
    }

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave)
    {
        var queue = Game.instance.popupNotificationQueue;
        if (Game.instance.player.playerChampionshipData.shouldShowSeriesSelect
            && !queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.ChampionshipPromotion)
            && !queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.SeriesPromotion))
            queue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.ChampionshipPromotion, true);

        screenType = PlayWithFriends.IsPlayerInLobby() ? UIScreenType.LobbyScreen : UIScreenType.HomeScreen;
        (screenTransition, transitionDuration) = (UIManager.ScreenTransition.Wipe, 0);
    }
}

[NotYet("Racing with friends")]
public sealed class MultiplayerJoinLobbyState : GameState
{
    public override EGameState type => EGameState.MultiplayerJoinLobbyState;
    public override EGameStateGroup group => EGameStateGroup.Frontend;

    public override void GetFirstScreenForState(out UIScreenType screenType, out UIManager.ScreenTransition screenTransition,
        out float transitionDuration, bool fromSave) =>
        (screenType, screenTransition, transitionDuration) = (UIScreenType.RaceWithFriendsLoadingScreen, UIManager.ScreenTransition.Fade, 0.5f);
}

// Races against others need the match server. Until it stands nobody can get into these states.

[NotYet("Races against others")]
public sealed class MultiplayerMatchmakingState : GameState
{
    public override EGameState type => EGameState.MultiplayerMatchmaking;
    public override EGameStateGroup group => EGameStateGroup.Frontend;

    /// <summary>Nobody answers, so the fee goes back and the player stays at home.</summary>
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Game.instance.raceQueueManager.CheckForRaceRefund();
        MultiplayerManager.GoToFrontend();
    }
}

[NotYet("Races against others")]
public sealed class MultiplayerResourcesState : GameState
{
    public override EGameState type => EGameState.MultiplayerResources;
    public override EGameStateGroup group => EGameStateGroup.Simulation;
}

[NotYet("Races against others")]
public sealed class MultiplayerSetupState : GameState
{
    public override EGameState type => EGameState.MultiplayerSetupState;
    public override EGameStateGroup group => EGameStateGroup.Simulation;
}

[NotYet("Races against others")]
public sealed class MultiplayerPostQualifyingState : MultiplayerSessionState
{
    public override EGameState type => EGameState.MultiplayerPostQualifyingState;
}

[NotYet("Races against others")]
public sealed class MultiplayerPreRaceState : MultiplayerSessionState
{
    public override EGameState type => EGameState.MultiplayerPreRaceState;
}

[NotYet("Races against others")]
public sealed class MultiplayerRaceState : MultiplayerSessionState
{
    public override EGameState type => EGameState.MultiplayerRaceState;
}

[NotYet("Races against others")]
public sealed class MultiplayerRaceEndState : MultiplayerSessionState
{
    public override EGameState type => EGameState.MultiplayerRaceEndState;
}

[NotYet("Races against others")]
public sealed class MultiplayerPostRaceState : MultiplayerSessionState
{
    public override EGameState type => EGameState.MultiplayerPostRaceState;
}

[NotYet("Races against others")]
public sealed class MultiplayerQuitGameState : GameState
{
    public override EGameState type => EGameState.MultiplayerQuitGameState;
    public override bool ProcessBackButtonInput() => true;
}
