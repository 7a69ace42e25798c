/// <summary>
/// Shows the circuit from the air before a race, and the place that the sponsor wants the team to reach.
/// </summary>
public class CircuitOverviewScreen : UIScreen
{
    private const float DisplaySeconds = 5;

    public Button nextScreenButton;
    public Node bonusObjective;
    public Flag locationFlag;
    public Label eventNameText, bonusObjectiveLabel, circuitLayoutText, tip;
    public CircuitOutlineGraphic outline;
    public UIFrontendCircuitTyreOptions tyres;
    private Node mTournamentBadge = null!;
    private float mScreenTimer;
    /// <summary>
    /// Decided anew in each OnEnter. While it is true, the circuit panel, the button and the top
    /// bar are hidden, and the page doesn't move on by itself.
    /// </summary>
    private bool mTutorialControlled;
    private Node mCircuitPanel = null!;

    protected override void Layout(UIBuilder ui)
    {
        backgroundType = UIBackground.Type.TrackTour;
        ui.LayoutRaceHudPage(page =>
        {
            navBarSettings = PreRace.GetNavigationBarSettings(timer: true, title: false);
            navBarSettings.showRaceInfo = false;
            page.Ui.Box(place =>
            {
                place.Put("Circuit", out outline).AlongLeft(240, 24, 20, 20);
                outline.Next = true;
                place.Column(texts =>
                {
                    texts.Row(head =>
                    {
                        head.Flag(out locationFlag, 36);
                        head.TextLine(out circuitLayoutText).Grow();
                        head.Tag(out _, Texts.Tournament).GetNode(out mTournamentBadge)
                            .With<UIEnableForGameMode>(static modeFilter =>
                            {
                                modeFilter.checkForGameMode = true;
                                modeFilter.gameMode = GameModes.Tournament;
                            });
                    }, 12).Height(28);
                    texts.Title(out eventNameText).ShrinkToFit(24);
                    texts.TextLine(out tip);
                    texts.Space(2);
                    texts.Add(out tyres);
                }, 6).Fill(288, 20, 24, 12);
            }, "Place").BottomLeft(24, 24, 780, 190).On(Surface.Panel).GetNode(out mCircuitPanel);
            page.Ui.Row(row =>
            {
                row.Icon("target", 28);
                row.Column(texts =>
                {
                    texts.Small(Texts.SponsorsTarget);
                    texts.Heading(out bonusObjectiveLabel);
                }, 0).Grow();
            }, 16).Pad(20, 12, 20, 12).BottomRight(24, 100, 320, 76).On(Surface.Panel).GetNode(out bonusObjective);
            page.MainButton(out nextScreenButton, Texts.StartingTyres);
        });
    }

    public override void OnStart()
    {
        base.OnStart();
        nextScreenButton.Clicked.Add(() => OnContinueButton());
    }

    public override void OnEnter()
    {
        var mode = MultiplayerClient.instance.data.mGameMode;
        var tutorial = Game.instance.tutorialManager;
        // The pattern is also false when there is no tutorial manager, so the page then behaves
        // normally.
        mTutorialControlled = tutorial is { tutorialsActive: true, sessionTutorialId: 0 };
        // The top bar's setting and the visibility of the panels are decided before base.OnEnter,
        // so that the base class already finds the values for this visit.
        navBarSettings.showTopBar = !mTutorialControlled;
        mCircuitPanel.SetActive(!mTutorialControlled);
        nextScreenButton.SetActive(!mTutorialControlled);
        // A target position of 0 or less means that there is no target to show. This must be
        // settled before SetupUI, which fills in the label only if the panel is active.
        bonusObjective.SetActive(Game.instance.sessionManager.target.position > 0);
        base.OnEnter();
        mTournamentBadge.SetActive(mode != GameModes.NotSet);
        AudioManager.instance.sessionIntro.Play();
        // Under the tutorial's control, the texts aren't filled in and the countdown isn't
        // started.
        if (mTutorialControlled) return;
        SetupUI();
        dontAddToBackStack = true;
        mScreenTimer = DisplaySeconds;
    }

    public void SetupUI()
    {
        var details = Game.instance.sessionManager.eventDetails;
        var circuit = details.circuit;
        locationFlag.SetNationality(circuit.Country);
        eventNameText.SetLocalisedText(circuit.Name);
        circuitLayoutText.SetLocalisedText(Texts.LapCount, details.lapCount);
        tip.SetLocalisedText(circuit.Tip);
        tyres.Setup();
        outline.Outline = CircuitDetailsLookup.GetOutline(circuit);
        // Asks for the node's own state, which OnEnter has just set from the same target position,
        // so an ordinal is written only for a position above 0.
        if (bonusObjective.IsSelfActive)
            bonusObjectiveLabel.Text = GameUtility.OrdinalString(Game.instance.sessionManager.target.position);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // The timer is tested before it is reduced, so the top bar never receives a negative
        // value. With 0.01 seconds left, that value is still shown; the reduction then takes it
        // below zero, and the next frame continues. From then on, each frame tries again until the
        // screen changes.
        if (!mTutorialControlled)
        {
            if (mScreenTimer >= 0)
                CurrentNavigationBars?.preRaceTopBar.SetTimerValue(mScreenTimer);
            else
                OnContinueButton();
        }
        mScreenTimer -= Clock.Delta;
    }

    /// <summary>
    /// Shared by the button and the expired countdown. While PostRace.CanContinue is false the
    /// screen stays, yet the event is still reported as handled; after the countdown, OnUpdate
    /// repeats the attempt.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (PostRace.CanContinue) UIManager.instance.ChangeScreen(UIScreenType.TyreSelectScreen);
        return NavigationButtonEvent.HandledByScreen;
    }
}
