/// <summary>
/// The game's settings. Most are kept at once; the language and the picture quality change when the player leaves.
/// </summary>
public class PreferencesScreen : UIScreen
{
    public enum VibrationLevel { Off, Low, Medium, High }
    public enum Quality { Low = 1, Medium, High, VeryHigh }

    public static readonly string musicPreference = "MusicPreference", sfxPreference = "SfxPreference", autoManageERSPreference = "AutoManageERSPreference";
    public static readonly string autoOpenRadioMessagesPreference = "AutoOpenRadioMessagesPreference", vibrationPreference = "VibrationLevel";

    [NotBuilt("Network options are for developers only.")] public Node? debugContainer, chooseDNSContainer;
    [NotBuilt("Network options are for developers only.")] public Dropdown? networkModeDropdown, chooseDNSDropdown;
    [NotBuilt("Network options are for developers only.")] public Label? chooseDNSLabel, dnsInfoLabel;
    public Node languageContainer, hapticOptions, targetedAds, FBProfilePicObject, securedContainer, notSecuredContainer, hideStrategiesObject;
    public Button languageLeftButton, languageRightButton, vibrationButtonLeft, vibrationButtonRight;
    public Node[] languageCounters, vibrationCounters;
    public Label languageLabel, vibrationLevelLabel, notificationButtonText, notificationSubTextOn, notificationSubTextOff, versionLabel, facebookLoginButtonLabel, playFabIDLabel;
    public Toggle musicToggle, sfxToggle, autoManageERSToggle, autoOpenRadioMessagesToggle, tutorialsToggle, targetedAdsToggle, toggleFBProfilePic, hideStrategiesToggle;
    public Toggle devHqNotificationsToggle, sponsorNotificationsToggle, tournamentNotificationsToggle, FriendsOnNotificationsToggle;
    public Node devHqNotificationContainer, sponsorNotificationContainer, tournamentNotificationContainer, friendsOnNotificationContainer;
    public UIArrowSelection qualitySelection;
    public Button notificationsButton, privacyPolicyButton, termsOfServiceButton, dropRatesButton, enginePrivacyPolicy, getInTouchButton, creditsButton, facebookLoginButton;
    public Button requestDataButton, deleteAccountButton, secureAccount, recoverAccount, resetProgressButton;

    private DeviceLanguage mLanguage;
    private VibrationLevel mVibrationLevel = VibrationLevel.Medium;
    private Quality mCurrentQualitySetting;
    private bool mChanged;

    /// <summary>What of this belongs to others: sound channels, graphics, notifications, the account and its server.</summary>
    public static PreferencesBackend Backend { get; set; } = new();

    protected override void Layout(Ui ui) => ui.Form(page =>
    {
        screenName = "Settings";
        navBarSettings = new() { showMoney = false, showTokens = false, showCalendarButton = false, showContinueButton = false };

        page.Section("Sound and picture", "sound", rows =>
        {
            rows.Switch(out musicToggle, "Music");
            rows.Switch(out sfxToggle, "Sound effects");
            rows.Row("Picture quality", row => row.Stepper(out qualitySelection), "Changes when you leave this page");
            rows.Row("Vibration", row => Steps(row, out vibrationButtonLeft, out vibrationLevelLabel, out vibrationButtonRight, 4, out vibrationCounters)).As(out hapticOptions);
            rows.Row("Language", row => Steps(row, out languageLeftButton, out languageLabel, out languageRightButton, 7, out languageCounters), "Changes when you leave this page").As(out languageContainer);
        });
        page.Section("Racing", "wheel", rows =>
        {
            rows.Switch(out autoManageERSToggle, "Manage the battery for me", "Your engineer chooses when to charge and when to spend");
            rows.Switch(out autoOpenRadioMessagesToggle, "Open radio calls by themselves");
            rows.Switch(out tutorialsToggle, "Show all hints again");
            rows.Switch(out hideStrategiesToggle, "Hide my strategies from rivals").As(out hideStrategiesObject);
        });
        page.Section("Notifications", "news", rows =>
        {
            rows.Button(out notificationsButton, "Notifications", "").Part(out notificationButtonText, "Button");
            rows.Column.Small(out notificationSubTextOn, "Turn them on to hear when something is ready.").Tall(28);
            rows.Column.Small(out notificationSubTextOff, "You hear about these:").Tall(28);
            rows.Switch(out devHqNotificationsToggle, "The factory is ready").As(out devHqNotificationContainer);
            rows.Switch(out sponsorNotificationsToggle, "Sponsors pay or leave").As(out sponsorNotificationContainer);
            rows.Switch(out tournamentNotificationsToggle, "A tournament starts").As(out tournamentNotificationContainer);
            rows.Switch(out FriendsOnNotificationsToggle, "Friends are online").As(out friendsOnNotificationContainer);
        });
        page.Section("Account", "person", rows =>
        {
            rows.Button(out secureAccount, "Your progress is tied to this machine", "Secure account").As(out notSecuredContainer);
            rows.Row("Your account is secured", row => row.Icon("check", 22, Ink.Good)).As(out securedContainer);
            rows.Button(out recoverAccount, "Played before somewhere else?", "Recover account");
            rows.Button(out facebookLoginButton, "Friends", "").Part(out facebookLoginButtonLabel, "Button");
            rows.Switch(out toggleFBProfilePic, "Use my profile picture").As(out FBProfilePicObject);
            rows.Switch(out targetedAdsToggle, "Adverts chosen for me").As(out targetedAds);
            rows.Button(out requestDataButton, "What the game knows about you", "Request data");
            rows.Button(out resetProgressButton, "Start again from the first race", "Reset progress", kind: ButtonKind.Danger);
            rows.Button(out deleteAccountButton, "Leave for good", "Delete account", kind: ButtonKind.Danger);
        });
        page.Section("About", "info", rows =>
        {
            rows.Button(out getInTouchButton, "Something is wrong", "Get in touch");
            rows.Button(out creditsButton, "Who made this", "Credits");
            rows.Button(out privacyPolicyButton, "Privacy policy", "Read");
            rows.Button(out termsOfServiceButton, "Terms of service", "Read");
            rows.Button(out dropRatesButton, "Odds of card packs", "Read");
            rows.Button(out enginePrivacyPolicy, "Measurements and privacy", "Read");
            rows.Row("Version", row => row.Words(out versionLabel, "", Ink.Soft));
            rows.Row("Player", row => row.Words(out playFabIDLabel, "", Ink.Soft));
        });
    });

    private static void Steps(Ui row, out Button left, out Label label, out Button right, int count, out Node[] dots)
    {
        row.Stepper(out var selection);
        (left, label, right) = (selection.decrementButton, selection.displayText[0], selection.incrementButton);
        for (var i = 0; i < selection.pipContainers.Length; i++) selection.pipContainers[i].SetActive(i < count);
        dots = selection.pips[..count];
        selection.Enabled = false;
    }

    public override void OnStart()
    {
        base.OnStart();
        targetedAds.SetActive(false);
        getInTouchButton.Clicked.Add(OnGetInTouchButton);
        languageLeftButton.Clicked.Add(OnLanguageLeft);
        languageRightButton.Clicked.Add(OnLanguageRight);
        vibrationButtonLeft.Clicked.Add(OnVibrateLeft);
        vibrationButtonRight.Clicked.Add(OnVibrateRight);
        musicToggle.Changed.Add(OnMusicToggle);
        sfxToggle.Changed.Add(OnSfxToggle);
        autoManageERSToggle.Changed.Add(on => Keep(autoManageERSPreference, on, ApplyAutoManageERS));
        autoOpenRadioMessagesToggle.Changed.Add(on => Keep(autoOpenRadioMessagesPreference, on, ApplyAutoOpenRadioMessages));
        tutorialsToggle.Changed.Add(_ => Backend.ResetSeenTooltips());
        hideStrategiesToggle.Changed.Add(on => Backend.SetHideTeamInfo(on));
        toggleFBProfilePic.Changed.Add(on => Backend.SetDisplayFacebookPicture(on));
        targetedAdsToggle.Changed.Add(OnTargetedAdsValueChange);
        devHqNotificationsToggle.Changed.Add(on => KeepFlag("HQNotificationsEnabled", on));
        sponsorNotificationsToggle.Changed.Add(on => KeepFlag("SponsorNotificationsEnabled", on));
        tournamentNotificationsToggle.Changed.Add(on => KeepFlag("TournamentNotificationsEnabled", on));
        FriendsOnNotificationsToggle.Changed.Add(on => Backend.SetNotifyFriendsOnline(on));
        privacyPolicyButton.Clicked.Add(() => UINavigationPanel.OpenPage("privacy"));
        termsOfServiceButton.Clicked.Add(() => UINavigationPanel.OpenPage("terms"));
        dropRatesButton.Clicked.Add(() => { });
        enginePrivacyPolicy.Clicked.Add(OnEnginePrivacyPolicy);
        creditsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.CreditsScreen));
        facebookLoginButton.Clicked.Add(OnFaceBookLoginButton);
        requestDataButton.Clicked.Add(OnRequestDataButton);
        deleteAccountButton.Clicked.Add(OnDeleteAccountButton);
        resetProgressButton.Clicked.Add(OnResetProgressButton);
        secureAccount.Clicked.Add(() => Backend.ShowAccountManagement());
        recoverAccount.Clicked.Add(() => Backend.ShowRecoverAccount());
        ApplyAutoOpenRadioMessages();
        ApplyAutoManageERS();
        ApplyMusicSettings();
        ApplySfxSettings();
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mChanged = false;
        mLanguage = Localisation.currentLanguage;
        SetLanguage();
        hapticOptions.SetActive(Backend.HasHaptics);
        mVibrationLevel = (VibrationLevel)Preferences.GetInt(vibrationPreference, (int)VibrationLevel.Medium);
        SetVibrationLevel();
        mCurrentQualitySetting = Backend.PictureQuality;
        qualitySelection.Setup(Enum.GetValues<Quality>(), OnPreferenceChanged, ["Low", "Medium", "High", "Very high"], (int)mCurrentQualitySetting - 1);
        versionLabel.Text = Backend.Version;
        playFabIDLabel.Text = UIGame.Current.PlayerId;
        LoadTargetedAdsState();
        LoadNotificationStates();
        RefreshNotificationState();
        UpdateFacebookButtonLabel();
        FBProfilePicObject.SetActive(Backend.IsFacebookLoggedIn);
        toggleFBProfilePic.SetQuietly(Backend.ShowsFacebookPicture);
        hideStrategiesObject.SetActive(UIGame.Current is { IsComplete: true, SeriesId: 6 });
        hideStrategiesToggle.SetQuietly(Backend.HidesTeamInfo);
        ApplyMusicSettings();
        ApplySfxSettings();
        languageContainer.SetActive(Backend.OffersLanguages);
        securedContainer.SetActive(Backend.IsAccountSecured);
        notSecuredContainer.SetActive(!Backend.IsAccountSecured);
        recoverAccount.Interactable = secureAccount.Interactable = !Backend.IsInLobby;
    }

    public override void OnExit()
    {
        if (mLanguage != Localisation.currentLanguage) Localisation.SetCurrentLanguage(mLanguage, true);
        if (qualitySelection.GetValue<Quality>() is var chosen && chosen != mCurrentQualitySetting)
        {
            Backend.PictureQuality = chosen;
            Debug.Log($"Changed quality from {mCurrentQualitySetting} to {chosen}");
        }
        base.OnExit();
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        return NavigationButtonEvent.HandledByScreen;
    }

    private void OnPreferenceChanged()
    {
        if (mChanged) return;
        SetContinueButtonLabelLocalise("KRD_Frontend_10002975");
        mChanged = true;
    }

    // ---- Sound and racing ----

    private void Keep(string preference, bool on, Action apply)
    {
        Preferences.SetInt(preference, on ? 1 : 0);
        OnPreferenceChanged();
        apply();
    }

    private static void KeepFlag(string preference, bool on)
    {
        Preferences.SetInt(preference, on ? 1 : 0);
        Preferences.Save();
    }

    private void OnMusicToggle(bool on) => Keep(musicPreference, on, ApplyMusicSettings);
    private void OnSfxToggle(bool on) => Keep(sfxPreference, on, ApplySfxSettings);
    private void ApplyMusicSettings() => Apply(musicPreference, 1, musicToggle, on => Backend.SetChannel(true, on));
    private void ApplySfxSettings() => Apply(sfxPreference, 1, sfxToggle, on => Backend.SetChannel(false, on));
    private void ApplyAutoManageERS() => Apply(autoManageERSPreference, 0, autoManageERSToggle);
    private void ApplyAutoOpenRadioMessages() => Apply(autoOpenRadioMessagesPreference, 0, autoOpenRadioMessagesToggle);

    private static void Apply(string preference, int otherwise, Toggle toggle, Action<bool>? then = null)
    {
        var on = Preferences.GetInt(preference, otherwise) == 1;
        then?.Invoke(on);
        toggle.SetQuietly(on);
        Preferences.Save();
    }

    private void SetVibrationLevel()
    {
        vibrationLevelLabel.Say(mVibrationLevel.ToString());
        KeepLevel();
        vibrationButtonLeft.Interactable = mVibrationLevel > VibrationLevel.Off;
        vibrationButtonRight.Interactable = mVibrationLevel < VibrationLevel.High;
        GameUtility.SetActive(vibrationCounters, true, (int)mVibrationLevel);
    }

    private void KeepLevel()
    {
        Preferences.SetInt(vibrationPreference, (int)mVibrationLevel);
        Preferences.Save();
    }

    private void OnVibrateLeft() => Vibrate(-1);
    private void OnVibrateRight() => Vibrate(1);

    private void Vibrate(int by)
    {
        mVibrationLevel += by;
        SetVibrationLevel();
        OnPreferenceChanged();
    }

    // ---- Language ----

    private void SetLanguage()
    {
        languageLabel.Text = Localisation.GetLanguageLocalisation(mLanguage);
        var index = LanguageIndex;
        languageLeftButton.Interactable = index > 0;
        languageRightButton.Interactable = index < Localisation.supportedLanguages.Count - 1;
        GameUtility.SetActive(languageCounters, true, index);
    }

    private int LanguageIndex => Localisation.supportedLanguages.ToList().IndexOf(mLanguage);

    private void OnLanguageLeft() => ChangeLanguage(-1);
    private void OnLanguageRight() => ChangeLanguage(1);

    private void ChangeLanguage(int by)
    {
        mLanguage = Localisation.supportedLanguages[LanguageIndex + by];
        OnPreferenceChanged();
        SetLanguage();
    }

    // ---- Notifications ----

    public void RefreshNotificationState() => SetNotificationsState(Backend.NotificationsReady, Backend.NotificationsReady && Accepted);

    private static bool Accepted
    {
        get => Preferences.GetInt("Notifications_HasAccepted", 1) == 1;
        set => KeepFlag("Notifications_HasAccepted", value);
    }

    private void SetNotificationsState(bool accepted, bool enabled)
    {
        GameUtility.SetActive([devHqNotificationContainer, sponsorNotificationContainer, friendsOnNotificationContainer], enabled);
        tournamentNotificationContainer.SetActive(enabled && UIGame.Current.SeriesId >= Backend.TournamentUnlockTier);
        notificationButtonText.Say(enabled ? "KRD_Frontend_10010087" : "KRD_Frontend_10010066");
        notificationSubTextOff.SetActive(enabled);
        notificationSubTextOn.SetActive(!enabled);
        notificationsButton.Clicked.RemoveAll();
        notificationsButton.Clicked.Add(accepted ? OnNotificationToggle : OnEnableNotifications);
    }

    private void OnEnableNotifications()
    {
        Accepted = true;
        Backend.StartNotifications();
        RefreshNotificationState();
    }

    private void OnNotificationToggle()
    {
        var was = Accepted;
        Accepted = !was;
        RefreshNotificationState();
        if (!was) return;
        Backend.SetNotifyFriendsOnline(false);
        FriendsOnNotificationsToggle.SetQuietly(false);
    }

    private void LoadNotificationStates()
    {
        devHqNotificationsToggle.SetQuietly(Preferences.GetInt("HQNotificationsEnabled", 1) == 1);
        sponsorNotificationsToggle.SetQuietly(Preferences.GetInt("SponsorNotificationsEnabled", 1) == 1);
        tournamentNotificationsToggle.SetQuietly(Preferences.GetInt("TournamentNotificationsEnabled", 1) == 1);
        FriendsOnNotificationsToggle.SetQuietly(Backend.NotifiesFriendsOnline);
    }

    private void LoadTargetedAdsState() => targetedAdsToggle.SetQuietly(false);

    private void OnTargetedAdsValueChange(bool on)
    {
        if (on) Ask(null, "", null, "KRD_Frontend_10001211", "KRD_Frontend_10010063", "KRD_Frontend_10010062");
        else LoadTargetedAdsState();
    }

    // ---- Account ----

    private static void Ask(Action? cancel, string cancelKey, Action? confirm, string confirmKey, string text, string title) =>
        UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?.Show(cancel, cancelKey, confirm, confirmKey, text, title);

    private void UpdateFacebookButtonLabel()
    {
        facebookLoginButton.Interactable = UIGame.Current is { IsActive: true, InRaceQueue: false };
        facebookLoginButtonLabel.Say(Backend.IsFacebookLoggedIn ? "KRD_Frontend_10008300" : "KRD_Frontend_10008299");
    }

    private void OnFaceBookLoginButton()
    {
        Backend.ToggleFacebookLogin();
        UpdateFacebookButtonLabel();
    }

    private static RequestDataDialogBox? Mail => UIManager.instance.dialogBoxManager.GetDialog<RequestDataDialogBox>();

    private void OnRequestDataButton() => Mail?.Show(null, "KRD_Frontend_10000735",
        () => Backend.RequestExportData(Mail!.emailAddress, () => Ask(null, "", OnEnginePrivacyPolicy, "KRD_Frontend_10000736", Both("KRD_Frontend_10009613"), "KRD_Frontend_10008582")),
        "KRD_Frontend_10001211", "KRD_Frontend_10009612", "KRD_Frontend_10008582");

    private void OnDeleteAccountButton() =>
        Ask(null, "KRD_Frontend_10000735", OnNextDeleteStep, "KRD_Frontend_10001211", "KRD_Frontend_10009614", "KRD_Frontend_10008600");

    private void OnNextDeleteStep() => Mail?.Show(null, "KRD_Frontend_10000735",
        () => Backend.RequestDeleteAccount(Mail!.emailAddress, () => Ask(null, "", OnEnginePrivacyPolicy, "KRD_Frontend_10000736", Both("KRD_Frontend_10009616"), "KRD_Frontend_10008600")),
        "KRD_Frontend_10008577", "KRD_Frontend_10009615", "KRD_Frontend_10008600");

    private static string Both(string first) => $"{Localisation.Localise(first)}\n\n{Localisation.Localise("KRD_Frontend_10009677")}";

    private void OnEnginePrivacyPolicy() => UINavigationPanel.OpenPage("data privacy");

    private void OnResetProgressButton() =>
        Ask(null, "KRD_Frontend_10000735", () => Backend.ResetProgress(), "KRD_Frontend_10000736", "KRD_Frontend_10009710", "KRD_Frontend_10009709");

    public static void OnGetInTouchButton() => UINavigationPanel.OpenPage($"support/{Localisation.GetLanguageLocale(Localisation.currentLanguage)}");
}

/// <summary>Settings that others keep. What is not connected answers from here.</summary>
public class PreferencesBackend
{
    public virtual bool HasHaptics { get; set; }
    public virtual bool OffersLanguages { get; set; } = true;
    public virtual PreferencesScreen.Quality PictureQuality { get; set; } = PreferencesScreen.Quality.High;
    public virtual string Version { get; set; } = "1.0";
    public virtual bool IsAccountSecured { get; set; }
    public virtual bool IsInLobby { get; set; }
    public virtual bool IsFacebookLoggedIn { get; set; }
    public virtual bool ShowsFacebookPicture { get; set; }
    public virtual bool HidesTeamInfo { get; set; }
    public virtual bool NotificationsReady { get; set; } = true;
    public virtual bool NotifiesFriendsOnline { get; set; }
    public virtual int TournamentUnlockTier { get; set; } = 6;

    public virtual void SetChannel(bool music, bool on) { }
    public virtual void ResetSeenTooltips() { }
    public virtual void SetHideTeamInfo(bool on) => HidesTeamInfo = on;
    public virtual void SetDisplayFacebookPicture(bool on) => ShowsFacebookPicture = on;
    public virtual void SetNotifyFriendsOnline(bool on) => NotifiesFriendsOnline = on;
    public virtual void StartNotifications() => NotificationsReady = true;
    public virtual void ToggleFacebookLogin() { }
    public virtual void RequestExportData(string email, Action done) => done();
    public virtual void RequestDeleteAccount(string email, Action done) => done();
    public virtual void ResetProgress() { }
    public virtual void ShowAccountManagement() { }
    public virtual void ShowRecoverAccount() { }
}
