/// <summary>Sound, and the way out of a race.</summary>
public class SessionHUDOptionsMenu : UIElement
{
    public Button closeButton, resumeButton, forfeitRaceButton, confirmForfeitButton, cancelForfeitButton;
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
            menu.Row(buttons =>
            {
                buttons.Danger(out forfeitRaceButton, Texts.Retire).Grow();
                buttons.Main(out resumeButton, Texts.KeepRacing).Tall(48).Grow(1.4f);
            }, 16).Tall(64);
        }, 12).Pad(24).On(Surface.Dialog).Middle(440, 364).As(out regularOptions);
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
        resumeButton.Clicked.Add(Hide);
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
