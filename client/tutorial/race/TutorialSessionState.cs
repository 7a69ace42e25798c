/// <summary>The scripted first race.</summary>
public sealed class TutorialSessionState() : GameState(EGameState.TutorialSessionState, firstScreen: FirstScreen.None)
{
    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        Game.instance.tutorialManager.PostTutorialRaceChampiosnhipSetup();
        MultiplayerManager.GoToFrontend();
    }

    /// <summary>Says on which circuit it runs, before that is loaded.</summary>
    public static void DoPreLoad()
    {
        var championship = Game.instance.championship;
        championship.GetCurrentEventDetails().SetCircuit(Game.instance.circuitManager.GetCircuitByLocationNameLayout((int)Circuit.ECircuit.CapeTown, 0)!);
        Game.instance.sessionManager.SetChampionship(championship);
    }
}
