/*
 * Builds the settings page and connects its controls to stored preferences, the notification
 * service, the language and Model. Layout creates the controls and has to run before OnStart,
 * which attaches the handlers to them. OnEnter then copies the current language and picture
 * quality, and Refresh writes current values into the controls without setting off their handlers.
 * Most handlers store a change at once, while a new language or quality waits in the page until
 * OnExit compares it with the value in force and applies it.
 */
using static HapticManager;

/// <summary>
/// The game's settings. Most are saved at once; the language and
/// the picture quality only change when the player leaves the page.
/// </summary>
public class PreferencesScreen : UIScreen
{
    /// <summary>
    /// Starts at 1, while the positions in the stepper start at 0, so OnEnter subtracts 1. The
    /// order must match the list of texts given to Setup there, and a new value needs its own text.
    /// </summary>
    public enum Quality { Low = 1, Medium, High, VeryHigh }

    public static readonly Preference<bool> musicPreference = new("MusicPreference", true),
        sfxPreference = new("SfxPreference", true),
        autoManageERSPreference = new("AutoManageERSPreference", false),
        autoOpenRadioMessagesPreference = new("AutoOpenRadioMessagesPreference", false);
    /// <summary>
    /// Isn't in mSettingSwitches, because a stepper changes it. Refresh reads it into
    /// mVibrationLevel, and SetVibrationLevel writes it back.
    /// </summary>
    public static readonly Preference<VibrationPreference> vibrationPreference =
        new("VibrationLevel", VibrationPreference.Medium);

    public Node languageContainer,
        hapticOptions,
        targetedAds,
        FBProfilePicObject,
        securedContainer,
        notSecuredContainer,
        hideStrategiesObject;
    public Button languageLeftButton, languageRightButton, vibrationButtonLeft, vibrationButtonRight;
    /// <summary>
    /// The dots under the two steppers, in the order of the values, because the index of the
    /// current value says which dots to light.
    /// </summary>
    public Node[] languageCounters, vibrationCounters;
    public Label languageLabel,
        vibrationLevelLabel,
        notificationButtonText,
        notificationSubTextOn,
        notificationSubTextOff,
        versionLabel,
        facebookLoginButtonLabel,
        playFabIDLabel;
    public Toggle musicToggle,
        sfxToggle,
        autoManageERSToggle,
        autoOpenRadioMessagesToggle,
        tutorialsToggle,
        targetedAdsToggle,
        toggleFBProfilePic,
        hideStrategiesToggle,
        usageRecordingToggle;
    public Toggle devHqNotificationsToggle,
        sponsorNotificationsToggle,
        tournamentNotificationsToggle,
        FriendsOnNotificationsToggle;
    public Node devHqNotificationContainer,
        sponsorNotificationContainer,
        tournamentNotificationContainer,
        friendsOnNotificationContainer;
    public UIArrowSelection qualitySelection;
    public Button notificationsButton,
        privacyPolicyButton,
        termsOfServiceButton,
        dropRatesButton,
        enginePrivacyPolicy,
        getInTouchButton,
        creditsButton,
        facebookLoginButton,
        benchmarkButton;
    public Button requestDataButton,
        deleteAccountButton,
        secureAccount,
        manageAccountButton,
        recoverAccount,
        resetProgressButton;

    /// <summary>
    /// Pairs each switch made by the Switch method with its preference, so that Refresh can load
    /// them in one loop. A switch made directly with rows.Switch isn't in this list and needs its
    /// own line in Refresh and its own handler.
    /// </summary>
    private readonly List<(Toggle Toggle, Preference<bool> Preference)> mSettingSwitches = [];
    private Node recoverAccountRow, dropRatesRow, usageRecordingRow, benchmarkRow;
    /// <summary>
    /// The language chosen on the page. It can differ from Localisation.currentLanguage until
    /// OnExit applies it.
    /// </summary>
    private DeviceLanguage mLanguage;
    private VibrationPreference mVibrationLevel = VibrationPreference.Medium;
    /// <summary>
    /// The picture quality when the player came to the page. It stays the same while he steps
    /// through the options, so that OnExit can tell whether his choice differs.
    /// </summary>
    private Quality mCurrentQualitySetting;
    /// <summary>
    /// Whether the continue button already offers to save. It only controls that label: OnExit
    /// doesn't look at it when it decides what to apply.
    /// </summary>
    private bool mChanged;

    /// <summary>
    /// The settings that belong to other parts of the game: sound
    /// channels, graphics, notifications, the account and its backend.
    /// </summary>
    public static PreferencesScreenModel Model
    {
        // Looks the model up at each use and keeps no copy, so a model that is set later is used
        // from the next call on.
        get => Services.Current.PreferencesScreenModel;
        set => Services.Current.PreferencesScreenModel = value;
    }

    /// <summary>
    /// Assigns the control fields that the other methods use. Rows that are shown or hidden later
    /// also hand out their node here, because hiding the control alone would leave the row's text.
    /// </summary>
    protected override void Layout(UIBuilder ui) => ui.LayoutFormPage(page =>
    {
        screenName = Texts.Preferences;
        navBarSettings = new() { showMoney = false, showTokens = false, showCalendarButton = false };

        page.Section(Texts.SoundAndPicture, "sound", rows =>
        {
            Switch(rows, out musicToggle, musicPreference, Texts.Music);
            Switch(rows, out sfxToggle, sfxPreference, Texts.Effects);
            // Has no options yet: OnEnter fills them in and selects the current quality.
            rows.Row(Texts.PictureQuality, row => row.Stepper(out qualitySelection), Texts.ChangesOnLeaving);
            rows.Button(out benchmarkButton, Texts.QualityForMachine, Texts.TryQuality).GetNode(out benchmarkRow);
            // The 4 dots stand for Off, Low, Medium and High.
            rows.Row(Texts.Vibration,
                row => LayoutStepper(row, out vibrationButtonLeft, out vibrationLevelLabel, out vibrationButtonRight, 4,
                    out vibrationCounters)).GetNode(out hapticOptions);
            // The dots are indexed by the position in Localisation.supportedLanguages, so this
            // number has to cover that list: with 7, a language at index 7 would have no dot.
            rows.Row(Texts.Language,
                row => LayoutStepper(row, out languageLeftButton, out languageLabel, out languageRightButton, 7,
                    out languageCounters), Texts.ChangesOnLeaving).GetNode(out languageContainer);
        });
        page.Section(Texts.Racing, "wheel", rows =>
        {
            Switch(rows, out autoManageERSToggle, autoManageERSPreference, Texts.BatteryForMe, Texts.BatteryForMeInfo);
            Switch(rows, out autoOpenRadioMessagesToggle, autoOpenRadioMessagesPreference, Texts.OpenRadioCalls);
            rows.Switch(out tutorialsToggle, Texts.ShowHintsAgain);
            rows.Switch(out hideStrategiesToggle, Texts.HideStrategies).GetNode(out hideStrategiesObject);
        });
        page.Section(Texts.Notifications, "news", rows =>
        {
            // Has no button text here, because SetNotificationsState chooses it from the current
            // state.
            rows.Button(out notificationsButton, Texts.Notifications, "")
                .GetComponent(out notificationButtonText, "Button");
            // Despite its name, this is the line shown while notifications are off, next to the
            // button that turns them on. The next one is shown while they are on.
            rows.Column.Small(out notificationSubTextOn, Texts.NotificationsAreOff).Height(28);
            rows.Column.Small(out notificationSubTextOff, Texts.NotificationsAreOn).Height(28);
            rows.Switch(out devHqNotificationsToggle, Texts.NotifyFactory).GetNode(out devHqNotificationContainer);
            rows.Switch(out sponsorNotificationsToggle, Texts.NotifySponsors).GetNode(out sponsorNotificationContainer);
            rows.Switch(out tournamentNotificationsToggle, Texts.NotifyTournament)
                .GetNode(out tournamentNotificationContainer);
            rows.Switch(out FriendsOnNotificationsToggle, Texts.NotifyFriends)
                .GetNode(out friendsOnNotificationContainer);
        });
        page.Section(Texts.Account, "person", rows =>
        {
            // This row and the next take turns: Refresh shows one or the other, depending on
            // whether the account is secured.
            rows.Button(out secureAccount, Texts.ProgressOnMachine, Texts.SecureAccount)
                .GetNode(out notSecuredContainer);
            rows.Button(out manageAccountButton, Texts.AccountSecured, Texts.Change).GetNode(out securedContainer);
            rows.Button(out recoverAccount, Texts.PlayedBefore, Texts.RecoverAccount).GetNode(out recoverAccountRow);
            rows.Button(out facebookLoginButton, Texts.LinkProfileTitle, "")
                .GetComponent(out facebookLoginButtonLabel, "Button");
            rows.Switch(out toggleFBProfilePic, Texts.UseProfilePicture).GetNode(out FBProfilePicObject);
            rows.Switch(out targetedAdsToggle, Texts.AdsOnTitle).GetNode(out targetedAds);
            rows.Button(out requestDataButton, Texts.WhatGameKnows, Texts.RequestData);
            rows.Button(out resetProgressButton, Texts.StartAgain, Texts.ResetProgress, kind: ButtonKind.Danger);
            rows.Button(out deleteAccountButton, Texts.LeaveForGood, Texts.DeleteAccountTitle, kind: ButtonKind.Danger);
        });
        page.Section(Texts.AboutGame, "info", rows =>
        {
            rows.Button(out getInTouchButton, Texts.SomethingWrong, Texts.GetInTouch);
            rows.Button(out creditsButton, Texts.WhoMadeThis, Texts.Credits);
            rows.Button(out privacyPolicyButton, Texts.Privacy, Texts.Read);
            rows.Button(out termsOfServiceButton, Texts.TermsOfService, Texts.Read);
            rows.Button(out dropRatesButton, Texts.PackOdds, Texts.Read).GetNode(out dropRatesRow);
            rows.Button(out enginePrivacyPolicy, Texts.MeasurementsAndPrivacy, Texts.Read)
                .GetNode(out usageRecordingRow);
            rows.Switch(out usageRecordingToggle, Texts.UsageSwitch);
            rows.Row(Texts.Version, row => row.TextLine(out versionLabel, "", TextColour.Soft));
            rows.Row(Texts.PlayerNumber, row => row.TextLine(out playFabIDLabel, "", TextColour.Soft));
        });
    });

    /// <summary>Adds a switch that shows and changes a setting.</summary>
    private void Switch(FormRows rows, out Toggle toggle, Preference<bool> preference, string text, string? hint = null)
    {
        rows.Switch(out toggle, text, hint);
        mSettingSwitches.Add((toggle, preference));
        // Stores the value from the event. ApplyMusicSettings and ApplySfxSettings read the
        // preference and not the toggle, so the value has to be stored before they run.
        toggle.Changed.AddPermanent(on =>
        {
            preference.Value = on;
            OnPreferenceChanged();
        });
    }

    /// <summary>
    /// Makes a stepper and hands out its parts, so that the page can move through the values
    /// itself. The caller gets the arrows, the label and the first count dots.
    /// </summary>
    private static void LayoutStepper(UIBuilder row, out Button left, out Label label, out Button right, int count,
        out Node[] positionDots)
    {
        row.Stepper(out var selection);
        left = selection.decrementButton;
        label = selection.displayText[0];
        right = selection.incrementButton;
        // Shows as many dot holders as there are values: with a count of 4, holders 0 to 3 are
        // shown and the rest hidden.
        for (var i = 0; i < selection.pipContainers.Length; i++) selection.pipContainers[i].SetActive(i < count);
        // Throws if the stepper has fewer dots than count, so a larger count needs a stepper with
        // more dots.
        positionDots = selection.pips[..count];
        // Turns off the stepper's own component, because the page's handlers set the label, the
        // arrows and the dots instead.
        selection.Enabled = false;
    }

    /// <summary>
    /// Attaches the handlers to controls that Layout has made. It should run once for a page,
    /// because a second run would add the handlers again and one click would then act twice.
    /// </summary>
    public override void OnStart()
    {
        base.OnStart();
        // Hides the row for advertisements. Nothing else in this class shows it again.
        targetedAds.SetActive(false);
        getInTouchButton.Clicked.Add(OnGetInTouchButton);
        languageLeftButton.Clicked.Add(OnLanguageLeft);
        languageRightButton.Clicked.Add(OnLanguageRight);
        vibrationButtonLeft.Clicked.Add(OnVibrateLeft);
        vibrationButtonRight.Clicked.Add(OnVibrateRight);
        musicToggle.Changed.Add(_ => ApplyMusicSettings());
        sfxToggle.Changed.Add(_ => ApplySfxSettings());
        tutorialsToggle.Changed.Add(OnTutorialsToggle);
        hideStrategiesToggle.Changed.Add(OnHideTeamInfoValueChanged);
        toggleFBProfilePic.Changed.Add(OnFBProfilePicValueChanged);
        targetedAdsToggle.Changed.Add(OnTargetedAdsValueChange);
        devHqNotificationsToggle.Changed.Add(OnHqNotificationsValueChanged);
        sponsorNotificationsToggle.Changed.Add(OnSponsorNotificationsValueChanged);
        tournamentNotificationsToggle.Changed.Add(OnTournamentNotificationsValueChanged);
        FriendsOnNotificationsToggle.Changed.Add(OnFriendsNotificationsValueChanged);
        privacyPolicyButton.Clicked.Add(OnPrivacyPolicyButton);
        termsOfServiceButton.Clicked.Add(OnTermsOfServiceButton);
        dropRatesButton.Clicked.Add(OnDropRatesButton);
        enginePrivacyPolicy.Clicked.Add(OnEnginePrivacyPolicy);
        // The consent is kept by UsageConsent and not in a preference here, so Refresh reads it
        // back from there.
        usageRecordingToggle.Changed.Add(UsageConsent.SetConsent);
        creditsButton.Clicked.Add(OnCreditsButton);
        benchmarkButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.BenchmarkScreen));
        facebookLoginButton.Clicked.Add(OnFaceBookLoginButton);
        requestDataButton.Clicked.Add(OnRequestDataButton);
        deleteAccountButton.Clicked.Add(OnDeleteAccountButton);
        resetProgressButton.Clicked.Add(OnResetProgressButton);
        secureAccount.Clicked.Add(OnAccountManagement);
        manageAccountButton.Clicked.Add(OnAccountManagement);
        recoverAccount.Clicked.Add(OnRecoverAccount);
        // Applies the stored sound settings now, because the handlers above only run when the
        // player moves a switch.
        ApplyMusicSettings();
        ApplySfxSettings();
    }

    /// <summary>
    /// Has to run before Refresh, which shows mLanguage.
    /// </summary>
    public override void OnEnter()
    {
        base.OnEnter();
        // Remembers the current language and picture quality, because
        // the player's choice only takes effect when he leaves the page.
        (mChanged, mLanguage, mCurrentQualitySetting) = (false, Localisation.currentLanguage, Model.GraphicsQuality);
        // Turns the quality into a position in the list: High is 3, so position 2 is selected,
        // which is the third text.
        qualitySelection.Setup(Enum.GetValues<Quality>(), OnPreferenceChanged,
            [Texts.Low, Texts.Medium, Texts.High, Texts.VeryHigh], (int)mCurrentQualitySetting - 1);
    }

    /// <summary>
    /// Can run again while the page is open, so it keeps the language that the player has chosen
    /// but not yet applied. It loads the switches with SetWithoutEvent, because their handlers
    /// would otherwise store the values again and mark the page as changed.
    /// </summary>
    public override void Refresh()
    {
        base.Refresh();
        // Hides the test of the picture quality during a race, because
        // the page of this test can only be opened in the menus.
        benchmarkRow.SetActive(Game.IsActive()
            && Game.instance.stateManager.currentState?.group == EGameStateGroup.Frontend);
        // Sets the label again after a change, because OnPreferenceChanged returns early once
        // mChanged is true and wouldn't do so.
        if (mChanged) SetContinueButtonLabelLocalise(Texts.SaveChanges);
        SetLanguage();
        hapticOptions.SetActive(Model.IsVibrationAvailable);
        foreach (var (toggle, preference) in mSettingSwitches) toggle.SetWithoutEvent(preference.Value);
        mVibrationLevel = vibrationPreference.Value;
        SetVibrationLevel();
        versionLabel.Text = Model.Version;
        playFabIDLabel.Text = MultiplayerClient.instance.data.mPlayfabPlayerID;
        usageRecordingToggle.SetWithoutEvent(UsageConsent.IsGiven);
        LoadTargetedAdsState();
        LoadNotificationStates();
        RefreshNotificationState();
        UpdateFacebookButtonLabel();
        SetupFBProfilePicToggle();
        SetupHideTeamInfo();
        // Needed here because the switches were loaded without events, so their handlers didn't
        // apply the sound settings.
        ApplyMusicSettings();
        ApplySfxSettings();
        languageContainer.SetActive(Model.CanChooseLanguage);
        HideUnavailableSettings();
        securedContainer.SetActive(Model.IsAccountSecured);
        notSecuredContainer.SetActive(!Model.IsAccountSecured);
        // Blocks securing, managing and recovering an account while the player is in a lobby.
        recoverAccount.Interactable =
            secureAccount.Interactable = manageAccountButton.Interactable = !Model.IsPlayerInLobby;
    }

    /// <summary>
    /// Applies the choices that were held back. A player who steps to another language and back
    /// again ends with the same value, so the language isn't set anew.
    /// </summary>
    public override void OnExit()
    {
        if (mLanguage != Localisation.currentLanguage) Localisation.SetCurrentLanguage(mLanguage, true);
        CheckApplyQualitySettings();
        base.OnExit();
    }

    /// <summary>
    /// Compares the selection with the quality from OnEnter. If High was in force and Medium is
    /// selected, Model gets Medium; if the player has stepped back to High, nothing is set.
    /// </summary>
    private void CheckApplyQualitySettings()
    {
        var selectedQuality = qualitySelection.GetValue<Quality>();
        if (selectedQuality == mCurrentQualitySetting) return;
        Model.GraphicsQuality = selectedQuality;
        Debug.Log($"Changed quality from {mCurrentQualitySetting} to {selectedQuality}");
    }

    /// <summary>Hides the settings for features that this machine doesn't have.</summary>
    private void HideUnavailableSettings()
    {
        // The row of the drop rates stays hidden, in keeping with OnDropRatesButton. The usage row
        // here is the one with the button that leads to the privacy page.
        recoverAccountRow.SetActive(Model.IsSignInAvailable);
        dropRatesRow.SetActive(false);
        usageRecordingRow.SetActive(Model.IsUsageRecorded);
    }

    /// <summary>
    /// Applies nothing itself, although the button may offer to save: that is the work of OnExit.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        return NavigationButtonEvent.HandledByScreen;
    }

    /// <summary>
    /// Changes the label at the first change and ignores later ones. Stepping back to the old value
    /// doesn't undo it.
    /// </summary>
    private void OnPreferenceChanged()
    {
        if (mChanged) return;
        SetContinueButtonLabelLocalise(Texts.SaveChanges);
        mChanged = true;
    }

    // ---- Sound and racing ----

    private void OnTutorialsToggle(bool on) => Model.ResetSeenTooltips();
    private void OnHideTeamInfoValueChanged(bool on) => Model.SetHideTeamInfo(on);

    private void SetupHideTeamInfo()
    {
        // Checks that the game is loaded before it uses Game.instance, and offers the switch only
        // to players in the end game.
        hideStrategiesObject.SetActive(Game.IsLoaded && Game.instance.playerRank.IsInEndGame());
        hideStrategiesToggle.SetWithoutEvent(Model.AreStrategiesHiddenFromRivals);
    }

    /// <summary>
    /// The first argument picks the channel: true for music, false for effects.
    /// </summary>
    private void ApplyMusicSettings() => Model.SetMusicOrSfxEnabled(true, musicPreference.Value);
    private void ApplySfxSettings() => Model.SetMusicOrSfxEnabled(false, sfxPreference.Value);

    /// <summary>
    /// Shows mVibrationLevel and stores it at once. It also turns off the arrow at either end,
    /// which keeps Vibrate in range, because that method doesn't check.
    /// </summary>
    private void SetVibrationLevel()
    {
        vibrationLevelLabel.SetLocalisedText(mVibrationLevel switch
        {
            VibrationPreference.Off => Texts.Off,
            VibrationPreference.Low => Texts.Low,
            VibrationPreference.High => Texts.High,
            _ => Texts.Medium,
        }, Texts.Vibration);
        vibrationPreference.Value = mVibrationLevel;
        vibrationButtonLeft.Interactable = mVibrationLevel > VibrationPreference.Off;
        vibrationButtonRight.Interactable = mVibrationLevel < VibrationPreference.High;
        GameUtility.SetActive(vibrationCounters, true, (int)mVibrationLevel);
    }

    private void OnVibrateLeft() => Vibrate(-1);
    private void OnVibrateRight() => Vibrate(1);

    /// <summary>
    /// Adds the step to the enum value without a check, and relies on the arrows being off at Off
    /// and High. Unlike the language, the new level is stored right away.
    /// </summary>
    private void Vibrate(int by)
    {
        mVibrationLevel += by;
        SetVibrationLevel();
        OnPreferenceChanged();
    }

    // ---- Language ----

    private void SetLanguage()
    {
        // Shows the chosen language, which may not be the one in force yet.
        languageLabel.Text = Localisation.GetLanguageLocalisation(mLanguage);
        var index = LanguageIndex;
        // With 7 languages, index 0 turns off the left arrow and index 6 the right one, because 6
        // isn't below 7 - 1. This keeps ChangeLanguage inside the list.
        languageLeftButton.Interactable = index > 0;
        languageRightButton.Interactable = index < Localisation.supportedLanguages.Count - 1;
        GameUtility.SetActive(languageCounters, true, index);
    }

    /// <summary>
    /// Gives -1 if the list doesn't contain mLanguage. The left arrow is then off, and the right
    /// one leads to index 0, the first language.
    /// </summary>
    private int LanguageIndex => Localisation.supportedLanguages.ToList().IndexOf(mLanguage);

    private void OnLanguageLeft() => ChangeLanguage(-1);
    private void OnLanguageRight() => ChangeLanguage(1);

    /// <summary>
    /// Changes only the page's own choice. The index isn't checked, so a call from anywhere but the
    /// arrows must make sure that the result is in the list.
    /// </summary>
    private void ChangeLanguage(int by)
    {
        mLanguage = Localisation.supportedLanguages[LanguageIndex + by];
        OnPreferenceChanged();
        SetLanguage();
    }

    // ---- Notifications ----

    public void RefreshNotificationState() =>
        SetNotificationsState(Model.IsNotificationServiceStarted,
            Model.CanShowNotifications && Model.IsNotificationServiceStarted && Accepted);

    /// <summary>
    /// The game's own switch for notifications. It is separate from whether the service has started
    /// and whether the desktop can show them; RefreshNotificationState needs all three to call
    /// notifications enabled.
    /// </summary>
    private static bool Accepted
    {
        get => AppNotifications.IsEnabled();
        set => AppNotifications.SetNotificationsEnabled(value);
    }

    /// <summary>
    /// Here, accepted says whether the service has started, and picks the button's handler; enabled
    /// says whether notifications really appear, and picks the texts and rows. If the service
    /// hasn't started, the button starts it. If it has started but the player has turned
    /// notifications off, the button also offers to turn them on, but only flips Accepted.
    /// </summary>
    private void SetNotificationsState(bool accepted, bool enabled)
    {
        GameUtility.SetActive(
            [devHqNotificationContainer, sponsorNotificationContainer, friendsOnNotificationContainer], enabled);
        // Also needs a running game, which is checked before its player is read. With an unlock
        // tier of 6, a player in series 5 doesn't see this switch, and one in series 6 does.
        tournamentNotificationContainer.SetActive(enabled
            && Game.IsActive()
            && Game.instance.player.playerChampionshipData.currentSeriesID >= Model.TournamentUnlockTier);
        notificationButtonText.SetLocalisedText(enabled ? Texts.NotificationsOff : Texts.NotificationsOn);
        notificationSubTextOff.SetActive(enabled);
        notificationSubTextOn.SetActive(!enabled);
        // Explains an unusable button: if the desktop can't show notifications, the text says so
        // and the button is turned off below.
        notificationSubTextOn.SetLocalisedText(Model.CanShowNotifications
            ? Texts.NotificationsAreOff
            : Texts.DesktopShowsNone);
        notificationsButton.Interactable = Model.CanShowNotifications;
        // Removes the handler from the last refresh first. Otherwise handlers would pile up, and
        // two copies of OnNotificationToggle would flip the setting and flip it back.
        notificationsButton.Clicked.RemoveTemporaryListeners();
        notificationsButton.Clicked.Add(accepted ? OnNotificationToggle : OnEnableNotifications);
    }

    /// <summary>
    /// Refreshes last, because the texts, the rows and the button's next handler depend on both
    /// steps before it.
    /// </summary>
    private void OnEnableNotifications()
    {
        Accepted = true;
        Model.StartNotificationService();
        RefreshNotificationState();
    }

    private void OnNotificationToggle()
    {
        // Keeps the old value, because Accepted already gives the new one after the next line.
        var wereNotificationsAccepted = Accepted;
        Accepted = !wereNotificationsAccepted;
        RefreshNotificationState();
        // Turning notifications on ends here. Turning them off goes on to end the notices about
        // friends as well, while the choices for the factory, sponsors and tournament stay as they
        // are.
        if (!wereNotificationsAccepted) return;
        Model.SetNotifyFriendsOnline(false);
        // Moves the switch without its event, because the model has already been told.
        FriendsOnNotificationsToggle.SetWithoutEvent(false);
    }

    private void LoadNotificationStates()
    {
        devHqNotificationsToggle.SetWithoutEvent(AppNotifications.HQ_NOTIFICATIONS_ENABLED.Value);
        sponsorNotificationsToggle.SetWithoutEvent(AppNotifications.SPONSOR_NOTIFICATIONS_ENABLED.Value);
        tournamentNotificationsToggle.SetWithoutEvent(AppNotifications.TOURNAMENT_NOTIFICATIONS_ENABLED.Value);
        // The choice about friends comes from the model, unlike the three above, which
        // AppNotifications keeps.
        FriendsOnNotificationsToggle.SetWithoutEvent(Model.IsFriendsOnlineNotificationOn);
    }

    /// <summary>
    /// This and the next three handlers pass the choice on at once and don't call
    /// OnPreferenceChanged, so the continue button's label stays as it is.
    /// </summary>
    private void OnHqNotificationsValueChanged(bool on) =>
        AppNotifications.SetNotificationEnabled(AppNotifications.HQ_NOTIFICATIONS_ENABLED, on);

    private void OnSponsorNotificationsValueChanged(bool on) =>
        AppNotifications.SetNotificationEnabled(AppNotifications.SPONSOR_NOTIFICATIONS_ENABLED, on);

    private void OnTournamentNotificationsValueChanged(bool on) =>
        AppNotifications.SetNotificationEnabled(AppNotifications.TOURNAMENT_NOTIFICATIONS_ENABLED, on);

    private void OnFriendsNotificationsValueChanged(bool on) => Model.SetNotifyFriendsOnline(on);

    /// <summary>
    /// Sets the switch to off without its event. It is also handed to the dialog in
    /// OnTargetedAdsValueChange as a callback.
    /// </summary>
    private void LoadTargetedAdsState() => targetedAdsToggle.SetWithoutEvent(false);

    /// <summary>
    /// Stores nothing itself: it opens a message for on, and a dialog for off that can lead to
    /// instructions. If that dialog isn't found, nothing opens.
    /// </summary>
    private void OnTargetedAdsValueChange(bool on)
    {
        if (on)
            GenericConfirmationDialogBox.ShowMessage(Texts.AdsOnTitle, Texts.AdsOnInfo, Texts.Continue);
        else
            UIManager.instance.dialogBoxManager.GetDialog<GDPRDialogBox>()?.Show(GDPRDialogBox.Type.RevokePerm,
                OnShowInstructionsRevokeTagetedAds, LoadTargetedAdsState);
    }

    private static void OnShowInstructionsRevokeTagetedAds() =>
        GenericConfirmationDialogBox.ShowMessage(Texts.AdsOffTitle, Texts.AdsOffInfo, Texts.Continue);

    // ---- Account ----

    private void UpdateFacebookButtonLabel()
    {
        // Checks for a running game first, because the queue is read from Game.instance. The
        // button is off while the player waits in the queue for a race.
        facebookLoginButton.Interactable = Game.IsActive() && !Game.instance.raceQueueManager.isInQueue;
        facebookLoginButtonLabel.SetLocalisedText(Model.IsFacebookLoggedIn ? Texts.HideMe : Texts.BeSeen);
    }

    /// <summary>
    /// The switch for the picture only makes sense with a linked profile, so its row is hidden
    /// without one.
    /// </summary>
    private void SetupFBProfilePicToggle()
    {
        FBProfilePicObject.SetActive(Model.IsFacebookLoggedIn);
        toggleFBProfilePic.SetWithoutEvent(Model.IsFacebookPictureShown);
    }

    private void OnFBProfilePicValueChanged(bool on) => Model.SetFacebookPictureShown(on);
    private void OnAccountManagement() => Model.ShowAccountManagement();
    private void OnRecoverAccount() => Model.OpenAccountRecovery();

    private void OnFaceBookLoginButton()
    {
        Model.ToggleFacebookLogin();
        UpdateFacebookButtonLabel();
    }

    /// <summary>
    /// Null if the manager has no such dialog; the buttons that open it then do nothing. Both the
    /// data request and the account deletion use it, each with its own texts and callback.
    /// </summary>
    private static RequestDataDialogBox? EmailDialog =>
        UIManager.instance.dialogBoxManager.GetDialog<RequestDataDialogBox>();

    /// <summary>
    /// Starts the data request: the dialog asks for an address, OnDataRequestEmail passes it to the
    /// model, and OnRequestDataConfirmed reports the result once the model calls back.
    /// </summary>
    private void OnRequestDataButton() =>
        EmailDialog?.Show(null, Texts.Cancel, OnDataRequestEmail, Texts.Continue, Texts.RequestDataInfo,
            Texts.RequestDataTitle);

    /// <summary>
    /// Runs as a callback of the dialog, so the dialog was found before and is taken as not null.
    /// The address is read now, after the player has had the chance to type it.
    /// </summary>
    private void OnDataRequestEmail() => Model.RequestExportData(EmailDialog!.emailAddress, OnRequestDataConfirmed);

    private void OnRequestDataConfirmed() =>
        GenericConfirmationDialogBox.ShowMessage(Texts.RequestDataTitle,
            AddPrivacyHint(Localisation.Format(Texts.RequestDataSent, Model.PlayerDataExportPath)), Texts.Confirm,
            OnEnginePrivacyPolicy);

    /// <summary>
    /// First of two questions before an account is deleted. Nothing is requested until the player
    /// has also confirmed in the dialog of OnNextDeleteStep.
    /// </summary>
    private void OnDeleteAccountButton() =>
        GenericConfirmationDialogBox.Confirm(Texts.DeleteAccountTitle, Texts.DeleteAccountInfo, Texts.Continue,
            OnNextDeleteStep);

    private void OnNextDeleteStep() =>
        EmailDialog?.Show(null, Texts.Cancel, OnDeleteEmail, Texts.Delete, Texts.DeleteAccountMail,
            Texts.DeleteAccountTitle);

    /// <summary>
    /// The step that really asks for the deletion. What follows only informs the player.
    /// </summary>
    private void OnDeleteEmail() => Model.RequestDeleteAccount(EmailDialog!.emailAddress, OnDeleteConfirmed);

    private void OnDeleteConfirmed() => GenericConfirmationDialogBox.ShowMessage(Texts.DeleteAccountTitle,
        AddPrivacyHint(Texts.DeleteAccountDone), Texts.Confirm, OnFinalDeleteStep);

    /// <summary>
    /// Runs when the player confirms the last message. The deletion has been requested by then, so
    /// this just opens the privacy page.
    /// </summary>
    private void OnFinalDeleteStep() => OnEnginePrivacyPolicy();

    /// <summary>
    /// Puts the hint below the message, after an empty line. The message can be a finished text, as
    /// for the data request with its file path, or one of the Texts, as for the deletion.
    /// </summary>
    private static string AddPrivacyHint(string first) =>
        $"{Localisation.GetTextOrKey(first)}\n\n{Localisation.Localise(Texts.PrivacyPolicyHint)}";

    // ---- Opening other pages ----

    private void OnEnginePrivacyPolicy() => GameWebPages.Open(GameWebPage.Privacy);
    private void OnPrivacyPolicyButton() => GameWebPages.Open(GameWebPage.Privacy);
    private void OnTermsOfServiceButton() => GameWebPages.Open(GameWebPage.Terms);
    private void OnCreditsButton() => UIManager.instance.ChangeScreen(UIScreenType.CreditsScreen);

    /// <summary>
    /// Does nothing, because the game sells no packs with random contents, and so has no drop rates to show.
    /// </summary>
    private void OnDropRatesButton() { }

    /// <summary>
    /// Asks before it resets anything. The lambda looks up Model when the player confirms, and not
    /// when the question opens.
    /// </summary>
    private void OnResetProgressButton() =>
        GenericConfirmationDialogBox.Confirm(Texts.ResetProgressTitle, Texts.ResetProgressInfo, Texts.Confirm,
            () => Model.ResetProgress());

    /// <summary>
    /// Public and static, so that PlayfabErrorDialogBox can use it for its own button without a
    /// settings page.
    /// </summary>
    public static void OnGetInTouchButton() => GameWebPages.Open(GameWebPage.Support);
}
