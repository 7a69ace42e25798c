/// <summary>Introduces the team that the player measures himself with.</summary>
public class RivalScreen : UIScreen
{
    public UIPlayerProfileCard rivalWidget;
    public CarPicture rivalCar;

    private static Team? Rival => Game.instance.teamManager.GetRivalTeam();

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        page.Ui.Add(out rivalWidget).At(24, 88, 584, 208);
        page.Ui.Put("Car", out rivalCar).Fill(240, 300, 24, 60);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        continueButtonActive = false;
        if (Rival is { } rival)
        {
            rivalWidget.Setup(CosmeticLooks.CardOf(rival));
            rivalCar.Livery = TeamSigns.LiveryOf(rival);
        }
        CarRenderManager.instance.Enable();
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.Rival_Reveal);
    }

    public override void OnExit()
    {
        CarRenderManager.instance.Disable();
        base.OnExit();
    }

    public override NavigationButtonEvent OnContinueButton() => NavigationButtonEvent.HandledByScreen;
}
