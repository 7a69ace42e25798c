using VLTShared;
using RaceFlag = VLTShared.SessionManager.Flag;

/// <summary>
/// What lies over the race: who is where, what the player's cars can do, and what race control and the radio say. It reads
/// the race and gives orders, but owns nothing of it.
/// </summary>
public class SessionHUD : UIScreen, IGridLights
{
    public enum FullScreenAnimationState { RaceStart, LastLap, None }

    public SessionHUDOptionsMenu optionsMenu;
    public SessionHUDStandings driverStandingsWidget;
    public UISessionDriverTargetHUD infoHUD;
    public UISessionGridLights gridLights;
    public UICommentaryFeedWidget commentaryWidget;
    public UISessionDriverWidget[] sessionDriverWidgets = [];
    public UISessionHeaderWidget header;
    public UISessionControlWidget raceControl;
    public CircuitMap map;
    public Node lastLapAnimation;
    public Label fullScreenTitle;
    public UIDriverPanelManager driverPanelManager;
    public Button ToggleDriverButton, CameraOptionsButton, MenuOptionsButton;

    private FullScreenAnimationState mFullScreenAnimationState = FullScreenAnimationState.None;
    private float mAmbienceVolume;
    private int mLap;

    protected override void Layout(Ui ui)
    {
        backgroundType = UIBackground.Type.Race;
        navBarSettings = new() { showTopBar = false, showMenu = false, showBottomBar = false, showBackground = false };
        canEnterPreferencesScreen = false;
        ui.Add(out infoHUD).Fill();
        ui.RaceOverlay(page =>
        {
            page.Board(board => board.Add(out driverStandingsWidget).Fill());
            page.Head(head => head.Add(out header).Size(560, 48));
            page.Buttons(buttons =>
            {
                buttons.IconButton(out ToggleDriverButton, "swap");
                buttons.IconButton(out CameraOptionsButton, "camera");
                buttons.IconButton(out MenuOptionsButton, "menu");
            });
            page.Ui.Add(out map).Right(16, 76, 152, 116);
            page.Control(control => control.Add(out raceControl).Fill());
            page.Ui.Add(out commentaryWidget).At(264, 72, 300, 32);
            page.Consoles(consoles =>
            {
                sessionDriverWidgets = consoles.Many<UISessionDriverWidget>(2);
                foreach (var console in sessionDriverWidgets) new Placed(console.Node).Grow();
            });
        });
        ui.Box(banner => banner.Text(out fullScreenTitle, "", Cut.Banner, align: Align.Centre).Fill()).Middle(900, 120, 116, -90).As(out lastLapAnimation).Hidden();
        fullScreenTitle.CatchesTouches = false;
        ui.Add(out gridLights).Middle(430, 120, 116, -120).Hidden();
        ui.Add(out optionsMenu).Fill().Hidden();
        driverPanelManager = ui.Node.Add<UIDriverPanelManager>();
        driverPanelManager.sessionHUD = this;
    }

    public override void OnStart()
    {
        base.OnStart();
        optionsMenu.OnStart();
        commentaryWidget.OnStart();
        for (var i = 0; i < sessionDriverWidgets.Length; i++) sessionDriverWidgets[i].OnStart(this, i);
        driverPanelManager.OnStart();
        ToggleDriverButton.Clicked.Add(FollowNextCar);
        CameraOptionsButton.Clicked.Add(ChangeView);
        MenuOptionsButton.Clicked.Add(() => optionsMenu.Show());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (RaceDisplay.Shown == null && Game.IsActive())
        {
            Game.instance.sessionManager.SetCircuitActive(true);
            (Game.instance.stateManager.currentState as MultiplayerSessionState)?.UpdateStandings();
            UIGame.Current.StopSound("pitlaneTannoy");
        }
        raceControl.OnEnter();
        commentaryWidget.OnEnter();
        driverStandingsWidget.OnEnter();
        foreach (var console in sessionDriverWidgets) console.OnEnter();
        mLap = RaceDisplay.Race?.Lap ?? 0;
        SetFullScreenAnimationState(FullScreenAnimationState.None);
        SetStandingsAndWeatherVisible(true);
    }

    public override void OnExit()
    {
        base.OnExit();
        UIGame.Current.StopSound("ambienceCars");
        UIGame.Current.StopSound("driveBy");
        raceControl.OnExit();
        commentaryWidget.OnExit();
        foreach (var console in sessionDriverWidgets) console.OnExit();
        driverPanelManager.CloseAll();
        optionsMenu.Hide();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (RaceDisplay.Race is not { } race) return;
        UpdateAmbience();
        optionsMenu.OnUpdate();
        driverStandingsWidget.OnUpdate();
        commentaryWidget.OnUpdate();
        foreach (var console in sessionDriverWidgets) console.OnUpdate();
        raceControl.OnUpdate();
        SetTargetToWinnerVehicle(race);
        if (race.Lap != mLap && race.Flag != RaceFlag.None) OnNewLap(race);
    }

    private void OnNewLap(IRaceView race)
    {
        mLap = race.Lap;
        if (mLap == race.LapCount && !RaceDisplay.IsTutorial) SetFullScreenAnimationState(FullScreenAnimationState.LastLap);
        else if (mLap != 1 || RaceDisplay.IsTutorial) SetFullScreenAnimationState(FullScreenAnimationState.None);
    }

    /// <summary>The words cross the picture once and make room again.</summary>
    public void SetFullScreenAnimationState(FullScreenAnimationState state)
    {
        mFullScreenAnimationState = state;
        lastLapAnimation.SetActive(state != FullScreenAnimationState.None);
        if (state == FullScreenAnimationState.None) return;
        fullScreenTitle.Say(state == FullScreenAnimationState.LastLap ? Texts.LastLap : Texts.RaceStart);
        Run(Cross());
        IEnumerator<Wait> Cross()
        {
            for (float passed = 0; passed < 3; passed += Clock.RealDelta)
            {
                var share = passed / 3;
                lastLapAnimation.Rect.Fade = Math.Clamp(MathF.Min(share * 8, (1 - share) * 5), 0, 1);
                lastLapAnimation.Rect.Shift = new(float.Lerp(60, -60, share), 0);
                yield return Wait.Frame;
            }
            if (mFullScreenAnimationState == state) lastLapAnimation.SetActive(false);
        }
    }

    // ---- Sound and camera ----

    private static SessionCameraController? Camera =>
        RaceDisplay.Shown == null && App.IsActive() && App.instance.sessionCameraManager?.target != null ? App.instance.sessionCameraManager.cameraController : null;

    /// <summary>0 close to the car, 1 far away.</summary>
    public static float GetNormalizedSliderValue() => Camera is { type: SessionCameraController.Behaviour.CarLock } camera
        ? ((CarLockCameraBehaviour)camera.GetBehaviour(SessionCameraController.Behaviour.CarLock)).GetNormalizedZoom() : 1;

    private void UpdateAmbience()
    {
        if (Camera == null) return;
        var zoom = GetNormalizedSliderValue();
        if (MathF.Abs(zoom - mAmbienceVolume) < .01f) return;
        mAmbienceVolume = zoom;
        AudioManager.instance.ambienceCars.ChangeVolume(float.Lerp(1, .2f, zoom));
        AudioManager.instance.driveBy.ChangeVolume(float.Lerp(1, .2f, zoom));
    }

    /// <summary>With both cars home, the winner is what there is to see.</summary>
    private static void SetTargetToWinnerVehicle(IRaceView race)
    {
        if (race.Flag != RaceFlag.Chequered || !race.PlayersCars().All(car => car.HasFinished || car.IsOut)) return;
        if (race.Standings is not [var winner, ..] || winner.IsFollowed || winner.PictureAt == null) return;
        winner.Follow();
        UIGame.Current.PlaySound("cameraTransition");
    }

    private static void FollowNextCar()
    {
        if (RaceDisplay.Race is not { } race) return;
        var own = race.PlayersCars().ToArray();
        if (own.Length == 0) return;
        own[(Array.FindIndex(own, car => car.IsFollowed) + 1) % own.Length].Follow();
        UIGame.Current.PlaySound("cameraTransition");
    }

    /// <summary>Behind the car, from above it, the whole track.</summary>
    private static void ChangeView()
    {
        if (Camera is not { } camera) return;
        var next = camera.type switch
        {
            SessionCameraController.Behaviour.CarLock => SessionCameraController.Behaviour.Helicopter,
            SessionCameraController.Behaviour.Helicopter => SessionCameraController.Behaviour.Static,
            _ => SessionCameraController.Behaviour.CarLock,
        };
        camera.SetBehaviour(next, true, 1.5f);
        UIGame.Current.PlaySound("cameraTransition");
    }

    // ---- What the panels ask ----

    /// <summary>Opens the choice of engine mode for a car.</summary>
    public void OpenEngineModePanelForVehicle(ICarView vehicle)
    {
        foreach (var console in sessionDriverWidgets)
            if (console.vehicle == vehicle) console.engineButton.Click();
    }

    public void SetStandingsAndWeatherVisible(bool visible)
    {
        var alpha = visible ? 1 : .35f;
        if (MathF.Abs(driverStandingsWidget.Node.Rect.Fade - alpha) > .01f) driverStandingsWidget.Node.Rect.Fade = alpha;
    }

    public void PlayGridLights() => gridLights.PlayAnimation();
}

/// <summary>Sound, and the way out of a race.</summary>
public class SessionHUDOptionsMenu : UIElement
{
    public Button closeButton, forfeitRaceButton, confirmForfeitButton, cancelForfeitButton;
    public Toggle musicToggle, sfxToggle, vibrationToggle;
    public Node regularOptions, forfeitOptions;
    public Label entryFeeLabel;

    protected override void Layout(Ui ui)
    {
        ui.Put<Graphic>("Scrim", out var scrim).Fill();
        scrim.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Scrim);
        ui.Column(menu =>
        {
            menu.Row(head =>
            {
                head.Title(Texts.RaceOptions).Grow();
                head.IconButton(out closeButton, "close");
            }).Tall(56);
            Switch(menu, out musicToggle, Texts.Music, "music");
            Switch(menu, out sfxToggle, Texts.Sound, "sound");
            Switch(menu, out vibrationToggle, Texts.Vibration, "vibration");
            menu.Space();
            menu.Danger(out forfeitRaceButton, Texts.Retire);
        }, 12).Pad(24).On(Surface.Dialog).Middle(440, 376).As(out regularOptions);
        ui.Column(leave =>
        {
            leave.Title(Texts.RetireBothTitle).Tall(48);
            leave.Body(Texts.FeeIsLost).Tall(48);
            leave.Fact(out entryFeeLabel, Texts.StopTimeLost, "cash");
            leave.Space();
            leave.Row(buttons =>
            {
                buttons.Button(out cancelForfeitButton, Texts.KeepRacing).Grow();
                buttons.Danger(out confirmForfeitButton, Texts.Retire).Grow();
            }, 16).Tall(48);
        }, 12).Pad(24).On(Surface.Dialog).Middle(440, 288).As(out forfeitOptions).Hidden();
    }

    private static void Switch(Ui menu, out Toggle toggle, string name, string icon)
    {
        Toggle made = null!;
        menu.Row(row =>
        {
            row.Icon(icon, 22, Ink.Soft);
            row.Name(name).Grow();
            row.Switch(out made);
        }, 12).Tall(48);
        toggle = made;
    }

    public void OnStart()
    {
        musicToggle.SetQuietly(Preferences.GetInt(PreferencesScreen.musicPreference, 1) == 1);
        sfxToggle.SetQuietly(Preferences.GetInt(PreferencesScreen.sfxPreference, 1) == 1);
        vibrationToggle.SetQuietly(Preferences.GetInt(PreferencesScreen.vibrationPreference, 2) != 0);
        musicToggle.Changed.Add(on => Keep(PreferencesScreen.musicPreference, on ? 1 : 0));
        sfxToggle.Changed.Add(on => Keep(PreferencesScreen.sfxPreference, on ? 1 : 0));
        vibrationToggle.Changed.Add(on => Keep(PreferencesScreen.vibrationPreference, on ? 2 : 0));
        closeButton.Clicked.Add(Hide);
        forfeitRaceButton.Clicked.Add(() => ShowPage(leaving: true));
        cancelForfeitButton.Clicked.Add(() => ShowPage(leaving: false));
        confirmForfeitButton.Clicked.Add(ConfirmForfeitRaceButton);
    }

    private static void Keep(string preference, int value)
    {
        Preferences.SetInt(preference, value);
        Preferences.Save();
        if (RaceDisplay.Shown != null || !App.IsActive()) return;
        if (preference == PreferencesScreen.musicPreference) AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Music);
        if (preference != PreferencesScreen.sfxPreference) return;
        AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Sfx);
        if (value == 1) AudioManager.instance.PlayCarsAmbience();
    }

    private static bool CanForfeit => RaceDisplay.Shown == null && Game.IsActive()
        && (Game.instance.localSimManager.quickRace != null || Game.instance.sessionManager.CanPlayerForfeitRace());

    public void Show()
    {
        SetActive(true);
        ShowPage(leaving: false);
        forfeitRaceButton.SetActive(CanForfeit);
        var fee = Game.IsActive() && Game.instance.localSimManager.quickRace == null ? Game.instance.player.playerChampionshipData.currentChampionship?.RaceEntryFee ?? 0 : 0;
        GameUtility.SetOptionalTextCurrency(entryFeeLabel, fee);
        UIGame.Current.PlaySound("screenTransition");
    }

    public void Hide() => SetActive(false);

    private void ShowPage(bool leaving)
    {
        regularOptions.SetActive(!leaving);
        forfeitOptions.SetActive(leaving);
    }

    public void OnUpdate()
    {
        if (!Node.ActiveSelf) return;
        forfeitRaceButton.SetActive(CanForfeit);
        if (RaceDisplay.IsTutorial || !Input.UseBack()) return;
        if (regularOptions.ActiveSelf) Hide();
        else ShowPage(leaving: false);
    }

    /// <summary>Asked again: the last lap may have begun meanwhile.</summary>
    private void ConfirmForfeitRaceButton()
    {
        var leaves = CanForfeit;
        ShowPage(leaving: false);
        Hide();
        if (!leaves) return;
        if (Game.instance.localSimManager.quickRace == null) ForfeitRace.OnForfeitRace();
        Game.instance.localSimManager.Reset();
        MultiplayerManager.GoToFrontend();
    }
}
