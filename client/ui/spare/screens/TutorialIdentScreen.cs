/// <summary>
/// Shows a car and plays music for a few seconds, before a new player chooses his
/// own car. The game never opens this page, so that the player can begin at once.
/// </summary>
public class TutorialIdentScreen : UIScreen
{
    /// <summary>The ID of the car that is shown.</summary>
    private const int Vehicle = 2;

    public CarShowcase stage;
    public float screenTime = 4;
    private float mCounter;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Ui.Add(out stage).Fill();
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mCounter = 0;
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.TutorialIntro_Cinematic);
        if (CarRenderManager.instance.GetVehicle(Vehicle) is { } car)
            stage.Open(CarRenderManager.instance.GetLivery(car.defaultLiveryID));
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if ((mCounter += Clock.Delta) > screenTime && !UIManager.instance.isChangingScreen) Advance();
    }

    public static void Advance() =>
        UIManager.instance.ChangeScreenFull(UIScreenType.TutorialChooseCarScreen, UIManager.ScreenTransition.Wipe, 0);

    public override void OnExit()
    {
        CarRenderManager.instance.Disable();
        base.OnExit();
    }
}
