/// <summary>The menu of a race: sound, vibration, and leaving the race.</summary>
public class SessionHUDOptionsMenu : UIElement
{
    public Button closeButton, resumeButton, forfeitRaceButton, confirmForfeitButton, cancelForfeitButton;
    public Toggle musicToggle, sfxToggle, vibrationToggle;
    public Node regularOptions, forfeitOptions;
    public Label entryFeeLabel, tokenFeeLabel;
    public Node tokenFeeObject;
    private Label _starFeeLabel = null!, _question = null!;
    private Node _drivesOn = null!, _feeContainer = null!, _moneyFee = null!, _starFee = null!;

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
            menu.Row(buttons =>
            {
                buttons.Danger(out forfeitRaceButton, Texts.Retire).Grow();
                buttons.Main(out resumeButton, Texts.KeepRacing).Tall(48).Grow(1.4f);
            }, 16).Tall(64);
        }, 12).Pad(24).On(Surface.Dialog).Centre(440, 364).As(out regularOptions);
        ui.Column(leave =>
        {
            leave.Title(out _question).Tall(48);
            leave.Body(Texts.CarsDriveToFinish).As(out _drivesOn);
            leave.Column(fees =>
            {
                fees.Body(Texts.FeeIsLost);
                fees.Fact(out entryFeeLabel, Texts.EntryFee, "cash").As(out _moneyFee);
                fees.Fact(out tokenFeeLabel, Texts.EntryFee, "token").As(out tokenFeeObject);
                fees.Fact(out _starFeeLabel, Texts.EntryFee, "star").As(out _starFee);
            }, 8).As(out _feeContainer);
            leave.Space();
            leave.Row(buttons =>
            {
                buttons.Button(out cancelForfeitButton, Texts.KeepRacing).Grow();
                buttons.Danger(out confirmForfeitButton, Texts.Retire).Grow();
            }, 16).Tall(48);
        }, 12).Pad(24).On(Surface.Dialog).Centre(440, 284).As(out forfeitOptions).Hidden();
    }

    private static void Switch(Ui menu, out Toggle toggle, string name, string icon) => menu.Row(row =>
    {
        row.Icon(icon, 22, TextColour.Soft);
        row.Name(name).Grow();
        row.Switch(out _);
    }, 12).Tall(48).Part(out toggle);

    public void OnStart()
    {
        musicToggle.SetQuietly(Preferences.GetInt(PreferencesScreen.musicPreference, 1) == 1);
        sfxToggle.SetQuietly(Preferences.GetInt(PreferencesScreen.sfxPreference, 1) == 1);
        vibrationToggle.SetQuietly(vibrationLevel != 0);
        musicToggle.Changed.Add(OnMusicToggleValueChanged);
        sfxToggle.Changed.Add(OnSFXToggleValueChanged);
        vibrationToggle.Changed.Add(OnVibrationToggleValueChanged);
        closeButton.Clicked.Add(Hide);
        resumeButton.Clicked.Add(Hide);
        forfeitRaceButton.Clicked.Add(OnForfeitRaceButton);
        cancelForfeitButton.Clicked.Add(HideForfeitMenu);
        confirmForfeitButton.Clicked.Add(ConfirmForfeitRaceButton);
    }

    private void OnMusicToggleValueChanged(bool on)
    {
        Save(PreferencesScreen.musicPreference, on ? 1 : 0);
        if (HasSound) AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Music);
    }

    private void OnSFXToggleValueChanged(bool on)
    {
        Save(PreferencesScreen.sfxPreference, on ? 1 : 0);
        if (!HasSound) return;
        AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Sfx);
        if (on) AudioManager.instance.PlayCarsAmbience();
    }

    private static void OnVibrationToggleValueChanged(bool on) =>
        Save(PreferencesScreen.vibrationPreference, on ? (int)PreferencesScreen.VibrationLevel.Medium : 0);

    private void ShowVibration(bool on)
    {
        vibrationToggle.Node.Parent!.SetActive(on);
        new Placed(regularOptions).Centre(440, on ? 364 : 304);
    }

    private static int vibrationLevel => Preferences.GetInt(PreferencesScreen.vibrationPreference, (int)PreferencesScreen.VibrationLevel.Medium);

    private static bool HasSound => RaceDisplay.StandaloneRace == null && App.IsActive();

    private static void Save(string preference, int value)
    {
        Preferences.SetInt(preference, value);
        Preferences.Save();
    }

    private static bool CanForfeit => RaceDisplay.StandaloneRace == null && Game.IsActive()
        && (Game.instance.localSimManager.quickRace != null || Game.instance.sessionManager.CanPlayerForfeitRace());

    public void Show()
    {
        SetActive(true);
        HideForfeitMenu();
        ShowVibration(PreferencesScreen.Backend.HasHaptics);
        forfeitRaceButton.SetActive(CanForfeit);
        SayWhatItMeans();
        ShowFees();
        UIGame.Current.PlaySound("screenTransition");
    }

    /// <summary>
    /// Explains the consequences of leaving. Among other players, the player's cars race
    /// on and count in the results; otherwise they retire, unless they are already out.
    /// </summary>
    private void SayWhatItMeans()
    {
        var areOut = RaceDisplay.Race?.PlayersCars().All(static car => car.IsOut) == true;
        var leaves = areOut || IsAmongOthers;
        _question.SetLocalisedText(leaves ? Texts.QuitRaceTitle : Texts.RetireBothTitle);
        _drivesOn.SetActive(leaves && !areOut);
        foreach (var button in new[] { forfeitRaceButton, confirmForfeitButton }) button.Label.SetLocalisedText(leaves ? Texts.Leave : Texts.Retire);
    }

    private static bool IsAmongOthers => Game.IsActive() && Game.instance.localSimManager.quickRace == null
        && (MultiplayerClient.instance.data.mGameMode == GameModes.PlayWithFriends || Game.instance.teamManager.teams.Any(team => team is OpponentTeam { isBot: false }));

    /// <summary>Shows the entry fee that the player loses by leaving, if he has paid one.</summary>
    private void ShowFees()
    {
        var paid = Game.IsActive() && Game.instance.localSimManager.quickRace == null ? Game.instance.raceQueueManager.paidFee : null;
        var fee = paid?.Mode == MultiplayerClient.instance.data.mGameMode ? paid : new();
        _feeContainer.SetActive(!fee.WasFree());
        forfeitOptions.Rect.Height = !fee.WasFree() ? 284 : IsAmongOthers ? 232 : 180;
        _moneyFee.SetActive(fee.MN > 0);
        tokenFeeObject.SetActive(fee.PT > 0);
        _starFee.SetActive(fee.EC > 0);
        entryFeeLabel.Text = GameUtility.Cash(fee.MN);
        GameUtility.SetOptionalTextIntValue(tokenFeeLabel, fee.PT, UIConstants.TOKEN_ICON);
        GameUtility.SetOptionalTextIntValue(_starFeeLabel, fee.EC, UIConstants.EVENT_CURRENCY_ICON);
    }

    public void Hide() => SetActive(false);

    public void OnForfeitRaceButton() => ShowForfeitMenu();

    public void ShowForfeitMenu()
    {
        regularOptions.SetActive(false);
        forfeitOptions.SetActive(true);
    }

    public void HideForfeitMenu()
    {
        regularOptions.SetActive(true);
        forfeitOptions.SetActive(false);
    }

    public void OnUpdate()
    {
        if (!Node.ActiveSelf) return;
        forfeitRaceButton.SetActive(CanForfeit);
    }

    /// <summary>Goes back from the question about leaving to the menu, or from the menu to the race.</summary>
    public void GoBack()
    {
        if (regularOptions.ActiveSelf) Hide();
        else HideForfeitMenu();
    }

    /// <summary>
    /// Leaves the race. Checks first if the player may still leave, because the last lap may have begun while he was being asked.
    /// </summary>
    private void ConfirmForfeitRaceButton()
    {
        var leaves = CanForfeit;
        HideForfeitMenu();
        Hide();
        if (!leaves) return;
        if (Game.instance.stateManager.currentState is MultiplayerRaceState match)
        {
            match.Leave();
            return;
        }
        if (Game.instance.localSimManager.quickRace == null) ForfeitRace.OnForfeitRace();
        Game.instance.localSimManager.Reset();
        MultiplayerManager.GoToFrontend();
    }
}
