/// <summary>Connects the settings page with the running game: its sound, graphics, account and backend.</summary>
public sealed class RealPreferencesScreenModel : PreferencesScreenModel
{
    /// <summary>
    /// Null while no game is active. Members that go through it then read as false and ignore
    /// writes, so the settings page can be open without a career behind it.
    /// </summary>
    private static UserDataManager? Player => Game.IsActive() ? Game.instance.userDataManager : null;

    public override bool IsVibrationAvailable => Gamepad.Connected;
    /// <summary>
    /// The check of App.IsActive() has to come first: it short-circuits, so App.instance is not
    /// touched before the app runs, and the answer is false until then.
    /// </summary>
    public override bool CanShowNotifications => App.IsActive() && App.instance.notifications.isSupported;
    public override bool IsNotificationServiceStarted => App.IsActive() && App.instance.notifications.HasInitialized();
    public override bool IsSignInAvailable => SignInMethod.Current.IsAvailable;
    public override void ResetSeenTooltips() => Game.instance.tutorialManager.ResetSeenTooltips();
    /// <summary>
    /// Without an active game there is no title data to ask, so the choice is allowed; after that,
    /// the feature toggle decides.
    /// </summary>
    public override bool CanChooseLanguage =>
        !Game.IsActive() || Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.LanguageOptions);
    /// <summary>
    /// The pattern also covers a null sInstance, which counts as not being in a lobby.
    /// </summary>
    public override bool IsPlayerInLobby => PlayWithFriends.sInstance is { mIsPlayerInLobby: true };
    public override bool IsFacebookLoggedIn => UserDataManager.UsesFacebookPicture();
    public override bool IsFacebookPictureShown => DisplayFacebookProfilePicture.ShowFBProfilePic();
    public override int TournamentUnlockTier => Game.IsActive()
        ? Game.instance.titleDataManager.balanceDataTable.tournamentUnlockTier
        : base.TournamentUnlockTier;
    /// <summary>
    /// Built anew on each read, so the name follows the current player ID. With no data folder,
    /// Path.Combine gets an empty first part and returns the bare file name, which is relative to
    /// the working directory.
    /// </summary>
    public override string PlayerDataExportPath => Path.Combine(World.Current.Options.SaveDataFolder ?? "",
        $"export-{MultiplayerClient.instance.data.mPlayfabPlayerID}.json");
    public override string Version => PlayFabUtils.GetClientFullVersion();
    public override bool IsAccountSecured => App.IsActive() && App.instance.playfabAccountManager.IsAccountSecured();
    public override bool AreStrategiesHiddenFromRivals => Player?.hideTeamInfo == true;
    public override bool IsFriendsOnlineNotificationOn => Player?.notifyFriendsOnline == true;

    public override PreferencesScreen.Quality GraphicsQuality
    {
        // Converts between the two enums by member name, not by number. A level that exists in
        // only one of them makes Enum.Parse throw, so rename or add levels in both.
        get => Enum.Parse<PreferencesScreen.Quality>(GraphicsQualitySettings.GetCurrentSetting().ToString());
        set => GraphicsQualitySettings.SetCurrentSetting(Enum.Parse<QualityLevel>(value.ToString()));
    }

    /// <summary>
    /// The first flag picks the channel and the second its state: (true, false) mutes the music and
    /// leaves the sound effects as they are.
    /// </summary>
    public override void SetMusicOrSfxEnabled(bool music, bool on)
    {
        var channel = music ? AudioBehaviour.AudioType.Music : AudioBehaviour.AudioType.Sfx;
        if (on)
            AudioManager.instance.UnMute(channel);
        else
            AudioManager.instance.Mute(channel);
    }

    public override void StartNotificationService()
    {
        App.instance.notifications.Initialize();
        App.instance.pushNotifications.Initialize();
    }

    /// <summary>
    /// Opens the page for signing in. If the game runs its own backend, there is no sign-in. A dialog then shows
    /// the data folder, which the player can copy to move his career to another machine.
    /// </summary>
    public override void ShowAccountManagement()
    {
        var dialogManager = UIManager.instance.dialogBoxManager;
        if (IsSignInAvailable)
            dialogManager.GetDialog<SecureAccountManagementDialogBox>()?.Show();
        else
            dialogManager.GetDialog<RecoveryKeyDialogBox>()?.ShowFolder(World.Current.Options.SaveDataFolder ?? "");
    }

    public override void OpenAccountRecovery() =>
        UIManager.instance.dialogBoxManager.GetDialog<RecoverAccountDialogBox>()?.Show();

    public override void SetFacebookPictureShown(bool on) =>
        DisplayFacebookProfilePicture.SetDisplayFacebookProfilePicture(on);

    /// <summary>
    /// Makes the player visible or invisible to others. Before he
    /// becomes visible, a dialog tells him what they will see.
    /// </summary>
    public override void ToggleFacebookLogin()
    {
        // While linking is possible, this only opens the dialog and toggles nothing itself. Needs
        // an active game, because Game.instance is used without a check.
        if (Game.instance.retentionRewards.facebookRewards.canLink)
            UIManager.instance.dialogBoxManager.GetDialog<FacebookDialogBox>()
                ?.Show(FacebookDialogBox.OpenMode.LinkAccount);
        else
            Game.instance.retentionRewards.facebookRewards.ToggleFacebookLoginState();
    }

    public override void SetHideTeamInfo(bool on) => Player?.SetHideTeamInfo(on);
    public override void SetNotifyFriendsOnline(bool on) => Player?.SetNotifyFriendsOnline(on);

    /// <summary>
    /// Reads the export path at the moment of the request, so the file goes where
    /// PlayerDataExportPath points for the current player.
    /// </summary>
    public override void RequestExportData(string email, Action onRequestSent) =>
        App.instance.playfabAccountManager.RequestExportData(email, PlayerDataExportPath, onRequestSent);

    public override void RequestDeleteAccount(string email, Action onRequestSent) =>
        App.instance.playfabAccountManager.RequestDeleteAccount(email, onRequestSent);

    /// <summary>
    /// Within this class the plain name means this method, so global:: is needed to reach the type
    /// of the same name.
    /// </summary>
    public override void ResetProgress() => global::ResetProgress.ResetAccountProgrss();
}
