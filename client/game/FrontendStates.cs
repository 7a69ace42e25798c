/*
 * Defines the home state and the states of races against others for the game's state machine. Most
 * have no body: what they hand to the base constructor, such as type and group, is all that sets
 * them apart. FrontendState clears the boot flags on entry and decides which screen opens, with a
 * promotion notice queued beside it if one is due. MultiplayerMatchmakingState only passes
 * through, checking for a refund and then going home.
 */
using Career;

/// <summary>The home screen and all that is reached from it.</summary>
public sealed class FrontendState() : GameState(EGameState.Frontend, EGameStateGroup.Frontend, goesBack: true)
{
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        if (App.IsActive())
        {
            App.instance.MarkBootingUp(false);
            App.instance.MarkRestarting(false);
        }
        var game = Game.instance;
        // The login check is skipped while the tutorial's first core loop runs; a later entry to
        // this state makes up for it.
        if (!game.tutorialManager.isInFirstCoreLoop) game.dailyLoginManager.CheckStatus();
    }

    public override FirstScreen GetFirstScreenForState()
    {
        var queue = Game.instance.popupNotificationQueue;
        // Asking for the first screen has a side effect here. While the flag stays set, each call
        // would queue another notice, so one that is already waiting, for a championship or a
        // series, blocks it.
        if (Game.instance.player.playerChampionshipData.shouldShowSeriesSelect
            && !queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.ChampionshipPromotion)
            && !queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.SeriesPromotion))
            queue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.ChampionshipPromotion, true);

        return new(PlayWithFriends.IsPlayerInLobby() ? UIScreenType.LobbyScreen : UIScreenType.HomeScreen, 0, UIManager.ScreenTransition.Wipe);
    }
}

[NotYet("Racing with friends")]
public sealed class MultiplayerJoinLobbyState() : GameState(EGameState.MultiplayerJoinLobbyState, EGameStateGroup.Frontend, new(UIScreenType.RaceWithFriendsLoadingScreen, 0.5f));

// Races against others need the match server. Until it stands nobody can get into these states.

[NotYet("Races against others")]
public sealed class MultiplayerMatchmakingState() : GameState(EGameState.MultiplayerMatchmaking, EGameStateGroup.Frontend)
{
    /// <summary>Nobody answers, so the fee goes back and the player stays at home.</summary>
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Game.instance.raceQueueManager.CheckForRaceRefund();
        MultiplayerManager.GoToFrontend();
    }
}

[NotYet("Races against others")] public sealed class MultiplayerResourcesState() : GameState(EGameState.MultiplayerResources, EGameStateGroup.Simulation);
[NotYet("Races against others")] public sealed class MultiplayerSetupState() : GameState(EGameState.MultiplayerSetupState, EGameStateGroup.Simulation);
/// <summary>
/// The group comes from MultiplayerSessionState, which fixes it to Simulation and also answers the
/// back key.
/// </summary>
[NotYet("Races against others")] public sealed class MultiplayerPostQualifyingState() : MultiplayerSessionState(EGameState.MultiplayerPostQualifyingState);
[NotYet("Races against others")] public sealed class MultiplayerPreRaceState() : MultiplayerSessionState(EGameState.MultiplayerPreRaceState);
[NotYet("Races against others")] public sealed class MultiplayerRaceState() : MultiplayerSessionState(EGameState.MultiplayerRaceState);
[NotYet("Races against others")] public sealed class MultiplayerRaceEndState() : MultiplayerSessionState(EGameState.MultiplayerRaceEndState);
[NotYet("Races against others")] public sealed class MultiplayerPostRaceState() : MultiplayerSessionState(EGameState.MultiplayerPostRaceState);
[NotYet("Races against others")] public sealed class MultiplayerQuitGameState() : GameState(EGameState.MultiplayerQuitGameState, goesBack: true);
