/*
 * Lets a player change sound and vibration during a race, or leave it, through two panels of which
 * one shows at a time: the options and the question about leaving. Layout builds both; OnStart
 * then loads the stored preferences and connects the buttons, so it has to run after Layout. Show
 * returns to the options panel and works out the texts and fees of the other one. The leave button
 * swaps the panels, and confirming tests CanForfeit once more before the race is left.
 */
using static HapticManager;

/// <summary>The menu of a race: sound, vibration, and leaving the race.</summary>
public class SessionHUDOptionsMenu : UIElement
{
    public Button closeButton, resumeButton, forfeitRaceButton, confirmForfeitButton, cancelForfeitButton;
    public Toggle musicToggle, sfxToggle, vibrationToggle;
    public Node regularOptions, forfeitOptions;
    public Label entryFeeLabel, tokenFeeLabel;
    public Node tokenFeeObject;
    private Label _entryFeeInStarsLabel = null!, _questionLabel = null!;
    private Node _carsDriveToFinishText = null!,
        _feeContainer = null!,
        _entryFeeInMoneyRow = null!,
        _entryFeeInStarsRow = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<Graphic>("Scrim", out var overlay).Fill();
        overlay.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.DialogBackdropColour);
        ui.Column(menu =>
        {
            menu.Row(head =>
            {
                head.Title(Texts.RaceOptions).Grow();
                head.IconButton(out closeButton, "close");
            }).Height(56);
            Switch(menu, out musicToggle, Texts.Music, "music");
            Switch(menu, out sfxToggle, Texts.Sound, "sound");
            Switch(menu, out vibrationToggle, Texts.Vibration, "vibration");
            menu.Row(buttons =>
            {
                buttons.DangerButton(out forfeitRaceButton, Texts.Retire).Grow();
                buttons.MainButton(out resumeButton, Texts.KeepRacing).Height(48).Grow(1.4f);
            }, 16).Height(64);
        }, 12).Pad(24).On(Surface.Dialog).Centre(440, 364).GetNode(out regularOptions);
        // Starts hidden. The height of 284 has room for the fees; ShowLostEntryFee lowers it when
        // there are none to show.
        ui.Column(leavePanel =>
        {
            leavePanel.Title(out _questionLabel).Height(48);
            leavePanel.Body(Texts.CarsDriveToFinish).GetNode(out _carsDriveToFinishText);
            leavePanel.Column(feesColumn =>
            {
                feesColumn.Body(Texts.FeeIsLost);
                feesColumn.ValueRow(out entryFeeLabel, Texts.EntryFee, "cash").GetNode(out _entryFeeInMoneyRow);
                feesColumn.ValueRow(out tokenFeeLabel, Texts.EntryFee, "token").GetNode(out tokenFeeObject);
                feesColumn.ValueRow(out _entryFeeInStarsLabel, Texts.EntryFee, "star").GetNode(out _entryFeeInStarsRow);
            }, 8).GetNode(out _feeContainer);
            leavePanel.Space();
            leavePanel.Row(buttons =>
            {
                buttons.Button(out cancelForfeitButton, Texts.KeepRacing).Grow();
                buttons.DangerButton(out confirmForfeitButton, Texts.Retire).Grow();
            }, 16).Height(48);
        }, 12).Pad(24).On(Surface.Dialog).Centre(440, 284).GetNode(out forfeitOptions).Hidden();
    }

    private static void Switch(UIBuilder menu, out Toggle toggle, string name, string icon) => menu.Row(row =>
    {
        row.Icon(icon, 22, TextColour.Soft);
        row.Name(name).Grow();
        row.Switch(out _);
    }, 12).Height(48).GetComponent(out toggle);

    /// <summary>
    /// The stored values go in with SetWithoutEvent, before the handlers are added, so that setting
    /// up the menu writes nothing back. This matters for vibration, whose handler would replace a
    /// stored level other than Off with Medium.
    /// </summary>
    public void OnStart()
    {
        musicToggle.SetWithoutEvent(PreferencesScreen.musicPreference.Value);
        sfxToggle.SetWithoutEvent(PreferencesScreen.sfxPreference.Value);
        vibrationToggle.SetWithoutEvent(PreferencesScreen.vibrationPreference.Value != VibrationPreference.Off);
        musicToggle.Changed.Add(OnMusicToggleValueChanged);
        sfxToggle.Changed.Add(OnSFXToggleValueChanged);
        vibrationToggle.Changed.Add(OnVibrationToggleValueChanged);
        closeButton.Clicked.Add(Hide);
        resumeButton.Clicked.Add(Hide);
        forfeitRaceButton.Clicked.Add(OnForfeitRaceButton);
        cancelForfeitButton.Clicked.Add(HideForfeitMenu);
        confirmForfeitButton.Clicked.Add(ConfirmForfeitRaceButton);
    }

    /// <summary>
    /// Stores the choice before the reload, which works from the preferences. The choice is kept
    /// even where the audio manager can't be used.
    /// </summary>
    private void OnMusicToggleValueChanged(bool on)
    {
        PreferencesScreen.musicPreference.Value = on;
        if (CanUseAudioManager) AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Music);
    }

    private void OnSFXToggleValueChanged(bool on)
    {
        PreferencesScreen.sfxPreference.Value = on;
        if (!CanUseAudioManager) return;
        AudioManager.instance.ReloadFromPrefs(AudioBehaviour.AudioType.Sfx);
        // Switching sound on also starts the ambience of the cars; for switching off, the reload
        // is all that happens.
        if (on) AudioManager.instance.PlayCarsAmbience();
    }

    /// <summary>
    /// A switch has two states, so the previous level is not remembered: whatever was stored, off
    /// and on again ends at Medium.
    /// </summary>
    private static void OnVibrationToggleValueChanged(bool on) =>
        PreferencesScreen.vibrationPreference.Value = on ? VibrationPreference.Medium : VibrationPreference.Off;

    private void SetVibrationSwitchVisible(bool on)
    {
        vibrationToggle.Node.Parent!.SetActive(on);
        // Without vibration the panel is 304 high, not 364. The difference of 60 is one switch row
        // of 48 and the gap of 12.
        new PlacedElement(regularOptions).Centre(440, on ? 364 : 304);
    }

    private static bool CanUseAudioManager => RaceHudUtility.DisplayedRaceOverride == null && App.IsActive();

    /// <summary>
    /// The test for a sample race comes first, so that Game.instance is not touched in one. A quick
    /// race may be left at any time; for other races the session manager decides.
    /// </summary>
    private static bool CanForfeit => !RaceHudUtility.IsSampleRace
        && (Game.instance.localSimManager.quickRace != null || Game.instance.sessionManager.CanPlayerForfeitRace());

    /// <summary>
    /// The texts and fees of the leave panel are worked out once per opening. While the menu stays
    /// open, OnUpdate refreshes nothing but the leave button.
    /// </summary>
    public void Show()
    {
        SetActive(true);
        HideForfeitMenu();
        SetVibrationSwitchVisible(PreferencesScreen.Model.IsVibrationAvailable);
        forfeitRaceButton.SetActive(CanForfeit);
        ShowConsequencesOfLeaving();
        ShowLostEntryFee();
        AudioManager.instance.screenTransition.Play();
    }

    /// <summary>
    /// Tells the player what happens if he leaves. In a race against other players, his cars drive on without
    /// him and count in the results. In other races, they retire.
    /// </summary>
    private void ShowConsequencesOfLeaving()
    {
        // Without a race the result is false, because null == true is false. With a race but no
        // cars of the player it is true, because All accepts an empty list.
        var areCarsOutOfRace = RaceHudUtility.Race?.GetPlayersCars().All(static car => car.IsOutOfRace) == true;
        var canLeaveWithoutRetiring = areCarsOutOfRace || HasHumanOpponents;
        _questionLabel.SetLocalisedText(canLeaveWithoutRetiring ? Texts.QuitRaceTitle : Texts.RetireBothTitle);
        // The text about cars driving on needs human opponents and at least one own car that is
        // still in the race.
        _carsDriveToFinishText.SetActive(canLeaveWithoutRetiring && !areCarsOutOfRace);
        foreach (var button in new[] { forfeitRaceButton, confirmForfeitButton })
            button.Label.SetLocalisedText(canLeaveWithoutRetiring ? Texts.Leave : Texts.Retire);
    }

    /// <summary>
    /// A race with friends counts as one against people, whatever the list of teams holds.
    /// Game.IsActive() comes first because the other tests read Game.instance.
    /// </summary>
    private static bool HasHumanOpponents => Game.IsActive() && Game.instance.localSimManager.quickRace == null
        && (MultiplayerClient.instance.data.mGameMode == GameModes.PlayWithFriends
            || Game.instance.teamManager.teams.Any(team => team is OpponentTeam { isBot: false }));

    /// <summary>Shows the entry fee that the player loses by leaving, if he has paid one.</summary>
    private void ShowLostEntryFee()
    {
        var paid = Game.IsActive() && Game.instance.localSimManager.quickRace == null
            ? Game.instance.raceQueueManager.paidFee
            : null;
        // A fee paid for another game mode does not belong to this race and is replaced by an
        // empty one, as is a missing fee.
        var paidEntryFee = paid?.Mode == MultiplayerClient.instance.data.mGameMode ? paid : new();
        _feeContainer.SetActive(!paidEntryFee.IsFree());
        // The fee is tested first: a race with a fee gets 284 whether or not people take part.
        // Without a fee, it is 232 against people, with room for the text about the cars, and 180
        // otherwise.
        forfeitOptions.Rect.Height = !paidEntryFee.IsFree() ? 284 : HasHumanOpponents ? 232 : 180;
        _entryFeeInMoneyRow.SetActive(paidEntryFee.MN > 0);
        tokenFeeObject.SetActive(paidEntryFee.PT > 0);
        _entryFeeInStarsRow.SetActive(paidEntryFee.EC > 0);
        entryFeeLabel.Text = GameUtility.Cash(paidEntryFee.MN);
        GameUtility.SetOptionalTextIntValue(tokenFeeLabel, paidEntryFee.PT, UIConstants.TOKEN_ICON);
        GameUtility.SetOptionalTextIntValue(_entryFeeInStarsLabel, paidEntryFee.EC, UIConstants.EVENT_CURRENCY_ICON);
    }

    public void Hide() => SetActive(false);

    public void OnForfeitRaceButton() => ShowForfeitMenu();

    /// <summary>
    /// Swaps the panels as a pair with HideForfeitMenu. Keep one active and the other inactive,
    /// because GoBack reads the state of the options panel to decide what to close.
    /// </summary>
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

    /// <summary>
    /// Leaving can become impossible while the menu is open, so the button is tested on each
    /// update, but not while the menu is hidden.
    /// </summary>
    public void OnUpdate()
    {
        if (!Node.IsSelfActive) return;
        forfeitRaceButton.SetActive(CanForfeit);
    }

    /// <summary>Goes back from the question about leaving to the menu, or from the menu to the race.</summary>
    public void GoBack()
    {
        if (regularOptions.IsSelfActive)
            Hide();
        else
            HideForfeitMenu();
    }

    /// <summary>
    /// Leaves the race. Checks first if the player may still leave,
    /// because the last lap may have begun while he was being asked.
    /// </summary>
    private void ConfirmForfeitRaceButton()
    {
        // The answer is taken before the menu closes, and the menu closes either way: a player who
        // may no longer leave is simply back in the race.
        var canLeave = CanForfeit;
        HideForfeitMenu();
        Hide();
        if (!canLeave) return;
        // A multiplayer race handles leaving by itself, so the forfeit and the reset below are
        // skipped for it.
        if (Game.instance.stateManager.currentState is MultiplayerRaceState raceState)
        {
            raceState.LeaveRace();
            return;
        }
        // A quick race is dropped without a forfeit. The test has to stay before Reset, which is
        // called on the manager that holds quickRace.
        if (Game.instance.localSimManager.quickRace == null) ForfeitRace.OnForfeitRace();
        Game.instance.localSimManager.Reset();
        MultiplayerManager.GoToFrontend();
    }
}
