/*
 * Two screens that bridge the time before a race. MatchmakingScreen shows the player's car and a
 * count of teams that it derives from elapsed time alone. SessionLoadingScreen shows the circuit,
 * the player's points towards promotion and a loading bar, and follows the match data and the
 * loading state in OnUpdate. Both reset their state in OnEnter, so a second visit starts afresh,
 * and both remember in _shown what is on screen, so that texts are rewritten only on a change.
 */
using Career;
using GameModes = VLTShared.GameModes;

/// <summary>The player's car, while places on the grid are filled.</summary>
public class MatchmakingScreen : UIScreen
{
    private const int Teams = 10;
    private const float SecondsPerTeam = .55f;

    public Button cancelButton;
    public Segments searchingList;
    public Label found;
    private MatchMakingError mError;
    private float _time;
    /// <summary>
    /// The team count on screen. OnEnter sets it to -1, which no count can equal, so the first
    /// update always writes the text.
    /// </summary>
    private int _shown;

    protected override void Layout(Ui ui)
    {
        backgroundType = UIBackground.Type.Scene;
        ui.Showcase(page =>
        {
            screenName = Texts.FindingField;
            navBarSettings = PreRace.Bars();
            navBarSettings.showRaceInfo = false;
            page.Ui.Row(row =>
            {
                row.Name(out found).Wide(260);
                row.Segments(out searchingList, Teams).Grow();
                row.Button(out cancelButton, Texts.Cancel).Wide(160);
            }, 24).Pad(24, 0, 16, 0).AlongFoot(80, 24, 24, 24).On(Surface.Panel);
            searchingList.Color = Theme.Amber;
        });
    }

    public override void OnStart()
    {
        base.OnStart();
        cancelButton.Clicked.Add(OnCancelQueueButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        (mError, _time, _shown) = (MatchMakingError.None, 0, -1);
        cancelButton.Interactable = true;
        var cars = CarRenderManager.instance;
        cars.Enable();
        cars.carDisplay?.ShowRealtime(FrontendCarDisplay.BackgroundType.Default, true, cars.GetPlayerLiveryWithTextures(), null, false);
        cars.carDisplay?.SetWeather(0);
        cars.carDisplay?.SetBackdrop((int)FrontendCarDisplay.BackdropType.HQ);
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.FindingPlayers);
    }

    public override void OnExit()
    {
        base.OnExit();
        CarRenderManager.instance.Disable();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // For a quick race the clock runs four times as fast, so the count is full after about
        // 1.24 seconds instead of 4.95.
        _time += Clock.Delta * (Game.instance.localSimManager.quickRace == null ? 1 : 4);
        // Starts at 1 and adds a team every .55 seconds: 1.2 seconds give 1 + 2 = 3. The cap
        // matches the number of segments in the list.
        var teams = Math.Min(Teams, 1 + (int)(_time / SecondsPerTeam));
        if (teams == _shown) return;
        searchingList.Filled = _shown = teams;
        // The total goes through the parser's static field, so it is set before Say. The current
        // count is passed directly.
        StringVariableParser.intValue2 = Teams;
        found.Say(Texts.TeamsFound, teams);
    }

    /// <summary>Only the first error counts; the others follow from it.</summary>
    public void OnMatchMakingError(MatchMakingError inError)
    {
        if (mError != MatchMakingError.None || inError == MatchMakingError.None) return;
        mError = inError;
        Debug.LogError($"{inError}");
        UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?.Show(null, null, () => App.instance.RestartGame(false, true), Texts.Restart, Texts.ServerUnavailableInfo, Texts.ServerUnavailableTitle);
    }

    /// <summary>Back home, with the fee.</summary>
    public void OnCancelQueueButton()
    {
        // Blocks a second press, which would reset again and queue another refund notice. OnEnter
        // enables the button again.
        cancelButton.Interactable = false;
        Game.instance.localSimManager.Reset();
        Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund, true);
        MultiplayerManager.GoToFrontend();
    }

    /// <summary>
    /// Swallows the back button, so that it can't leave the page without the reset and the refund
    /// notice of OnCancelQueueButton.
    /// </summary>
    public override NavigationButtonEvent OnBackButton() => NavigationButtonEvent.HandledByScreen;
}

/// <summary>Where the race is and what is at stake, while the circuit is built.</summary>
public class SessionLoadingScreen : UIScreen
{
    public Label title, trackName, laps, championshipName, points, loadingHint;
    public Flag trackFlag;
    public CircuitSign trackImage;
    public Bar progress, pointsBar;
    public Node championshipMode;
    private Career.CircuitEntry? _shown;

    protected override void Layout(Ui ui) => ui.Loading(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Ui.Title(out trackName).At(72, 24, 700, 40);
        page.Ui.Flag(out trackFlag, 36).At(24, 32, 36, 25);
        page.Place(place =>
        {
            place.Words(out laps).At(0, 0, 700, 23);
            place.Put("Circuit", out trackImage).Fill(60, 40, 60, 20);
            trackImage.Next = true;
        });
        page.Ui.Column(side =>
        {
            side.Column(cup =>
            {
                cup.Heading(out championshipName).Shrinks(16);
                cup.Row(row =>
                {
                    row.Bar(out pointsBar).Grow();
                    row.Text(out points, "", Cut.NameS, Ink.Soft);
                }, 12).Tall(24);
            }, 8).Pad(24).Fit().On(Surface.Panel).As(out championshipMode);
            side.Column(tip => tip.Body(out loadingHint), 8).Pad(24).Fit().On(Surface.Panel);
        }, 16).Fit().Right(24, 88, 352, 300);
        page.Progress(out title, out progress);
    });

    public override void PlayScreenTransition() { }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        // Forgets the circuit of the last visit, so that ShowCircuit fills in the texts even if
        // the same one comes again.
        _shown = null;
        progress.Value = 0;
        var mode = MultiplayerClient.instance.data.mGameMode;
        title.Say(mode == GameModes.Championship ? Texts.ToChampionshipRace : Texts.LoadingRace);
        var place = Game.instance.player.playerChampionshipData;
        championshipMode.SetActive(mode == GameModes.Championship && place.currentChampionship != null);
        if (championshipMode.ActiveSelf && place.currentChampionship is { } championship)
        {
            // The target is at least 1, so that the division below can't be by zero. With 30 of 25
            // points, the bar stops at 1 while the text still says 30 / 25.
            var (now, target) = (place.GetTotalChampionshipPoints(championship), Math.Max(1, championship.PointsForPromotion));
            championshipName.Say(championship.Name);
            (pointsBar.Value, points.Text) = (Math.Min(1, now / (float)target), $"{now} / {target}");
        }
        ShowCircuit();
    }

    /// <summary>Which circuit it is comes from the match, perhaps only while it loads.</summary>
    private void ShowCircuit()
    {
        var details = Game.instance.sessionManager.mEventDetails;
        // Runs on every update, so it returns early until the match has a circuit, and again once
        // that circuit is on screen.
        if (details?.circuit is not { } circuit || circuit == _shown) return;
        _shown = circuit;
        trackName.Say(circuit.Name);
        trackFlag.SetNationality(Countries.ByIndex(circuit.Country));
        trackImage.Outline = CircuitLooks.OutlineOf(circuit);
        laps.Say(Texts.LapCount, details.lapCount);
        loadingHint.Say(circuit.Tip);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Game.IsActive()) return;
        ShowCircuit();
        // While assets load, the bar aims at .9 at most: a progress of .5 gives .45. In any other
        // state the target is 1.
        var target = App.IsActive() && App.instance.stateManager.currentState is LoadingAssetsState loading ? loading.GetLoadingProgressNormalised01() * .9f : 1;
        // Moves towards the target by at most one full bar per second and never backwards: at .6
        // with a target of .45, it stays at .6.
        progress.Value = Math.Max(progress.Value, Math.Min(target, progress.Value + Clock.Delta));
    }
}
