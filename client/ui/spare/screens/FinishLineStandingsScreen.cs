/// <summary>The standings at the finish. The player can continue as soon as the race is over for all players.</summary>
public class FinishLineStandingsScreen : UIScreen
{
    public UIPostEventStandingsList drivers;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.Classification;
        page.Ui.Add(out drivers).Fill(24, 76, 24, 84);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        drivers.Setup();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        continueButtonInteractable = Game.instance.stateManager.IsInState(EGameState.MultiplayerPostRaceState);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        PostRace.ChangeScreen(UIScreenType.RacePodiumScreen);
        return NavigationButtonEvent.HandledByScreen;
    }
}
