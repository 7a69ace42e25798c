/// <summary>The scripted first race.</summary>
public sealed class TutorialSessionState() : GameState(EGameState.TutorialSessionState, firstScreen: new(UIScreenType.SessionHUD, 2.5f, UIManager.ScreenTransition.TutorialWipe))
{
    /// <summary>Says on which circuit it runs, before that is loaded.</summary>
    public static void DoPreLoad() { }
}
