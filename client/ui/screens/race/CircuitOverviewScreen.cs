/// <summary>Shows the circuit from the air before a race, and the place that the sponsor wants the team to reach.</summary>
public class CircuitOverviewScreen : UIScreen
{
    private const float Stays = 5;

    public Button nextScreenButton;
    public Node bonusObjective;
    public Flag locationFlag;
    public Label eventNameText, bonusObjectiveLabel, layoutText, tip;
    public CircuitSign outline;
    public UIFrontendCircuitTyreOptions tyres;
    private Node mTournament = null!;
    private float mScreenTimer;
    private bool mTutorialControlled;
    private Node mPlace = null!;

    protected override void Layout(Ui ui)
    {
        backgroundType = UIBackground.Type.TrackTour;
        ui.RaceOverlay(page =>
        {
            navBarSettings = PreRace.Bars(timer: true, title: false);
            navBarSettings.showRaceInfo = false;
            page.Ui.Box(place =>
            {
                place.Put("Circuit", out outline).AlongLeft(240, 24, 20, 20);
                outline.Next = true;
                place.Column(words =>
                {
                    words.Row(head =>
                    {
                        head.Flag(out locationFlag, 36);
                        head.TextLine(out layoutText).Grow();
                        head.Plate(out _, Texts.Tournament).As(out mTournament).With<UIEnableForGameMode>(static only => (only.checkForGameMode, only.gameMode) = (true, (int)GameModes.Tournament));
                    }, 12).Tall(28);
                    words.Title(out eventNameText).ShrinkToFit(24);
                    words.TextLine(out tip);
                    words.Space(2);
                    words.Add(out tyres);
                }, 6).Fill(288, 20, 24, 12);
            }, "Place").BottomLeft(24, 24, 780, 190).On(Surface.Panel).As(out mPlace);
            page.Ui.Row(row =>
            {
                row.Icon("target", 28);
                row.Column(words =>
                {
                    words.Small(Texts.SponsorsTarget);
                    words.Heading(out bonusObjectiveLabel);
                }, 0).Grow();
            }, 16).Pad(20, 12, 20, 12).BottomRight(24, 100, 320, 76).On(Surface.Panel).As(out bonusObjective);
            page.Main(out nextScreenButton, Texts.StartingTyres);
        });
    }

    public override void OnStart()
    {
        base.OnStart();
        nextScreenButton.Clicked.Add(() => OnContinueButton());
    }

    public override void OnEnter()
    {
        var (mode, tutorial) = (MultiplayerClient.instance.data.mGameMode, Game.instance.tutorialManager);
        mTutorialControlled = tutorial is { tutorialsActive: true, sessionTutorialId: 0 };
        navBarSettings.showTopBar = !mTutorialControlled;
        mPlace.SetActive(!mTutorialControlled);
        nextScreenButton.SetActive(!mTutorialControlled);
        bonusObjective.SetActive(!tutorial.tutorialFirstCoreLoop && mode is not (GameModes.Event or GameModes.PlayWithFriends) && Game.instance.localSimManager.quickRace == null);
        base.OnEnter();
        mTournament.SetActive(mode != GameModes.NotSet);
        AudioManager.instance.sessionIntro.Play();
        if (mTutorialControlled) return;
        SetupUI();
        dontAddToBackStack = true;
        mScreenTimer = Stays;
    }

    public void SetupUI()
    {
        var details = Game.instance.sessionManager.eventDetails;
        var circuit = details.circuit;
        locationFlag.SetNationality(circuit.Country);
        eventNameText.SetLocalisedText(circuit.Name);
        layoutText.SetLocalisedText(Texts.LapCount, details.lapCount);
        tip.SetLocalisedText(circuit.Tip);
        tyres.Setup();
        outline.Outline = CircuitLooks.OutlineOf(circuit);
        if (bonusObjective.ActiveSelf) bonusObjectiveLabel.Text = GameUtility.OrdinalString(Game.instance.sessionManager.target.position);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!mTutorialControlled)
        {
            if (mScreenTimer >= 0) Bars?.preRaceTopBar.SetTimerValue(mScreenTimer);
            else OnContinueButton();
        }
        mScreenTimer -= Clock.Delta;
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (PostRace.CanGoOn) UIManager.instance.ChangeScreen(UIScreenType.TyreSelectScreen);
        return NavigationButtonEvent.HandledByScreen;
    }
}
