/// <summary>The game state before a new player's first race, in which he chooses a car.</summary>
public sealed class TutorialStartState() : GameState(EGameState.TutorialStartState)
{
    /// <summary>Loads the first race, and then enters this state.</summary>
    public static void Load()
    {
        TutorialSessionState.DoPreLoad();
        App.instance.stateManager.LoadAssetsAndSetStates(AppState.StateType.Playing, EGameState.TutorialStartState);
    }

    public override ScreenChange GetFirstScreenForState() => Game.instance.tutorialManager.isPassedFirstTutorialStep
        ? new(UIScreenType.CircuitOverviewScreen, .2f, UIManager.ScreenTransition.Wipe)
        : new(UIScreenType.TutorialChooseCarScreen, .2f);

    /// <summary>Ends the game's start-up. Usually the home page does that, but new players begin here.</summary>
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        App.instance.MarkBootingUp(false);
        App.instance.MarkRestarting(false);
    }
}
