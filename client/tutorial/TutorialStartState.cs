/// <summary>Before the very first race: the choice of a car, and the way to the track.</summary>
public sealed class TutorialStartState() : GameState(EGameState.TutorialStartState)
{
    public override FirstScreen GetFirstScreenForState() => Game.instance.tutorialManager.isPassedFirstTutorialStep
        ? new(UIScreenType.CircuitOverviewScreen, .2f, UIManager.ScreenTransition.Wipe) : new(UIScreenType.TutorialChooseCarScreen, .2f);

    /// <summary>The start of the game is over here as it is at home.</summary>
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        App.instance.MarkBootingUp(false);
        App.instance.MarkRestarting(false);
    }
}
