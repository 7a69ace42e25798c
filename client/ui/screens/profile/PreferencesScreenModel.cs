/// <summary>
/// What the preferences page needs from other parts of the game. This base
/// class has plain values, so that the page can be shown without a game.
/// </summary>
public class PreferencesScreenModel
{
    public virtual bool IsVibrationAvailable { get; set; }

    /// <summary>Whether this desktop shows notifications.</summary>
    public virtual bool CanShowNotifications { get; set; } = true;
    public virtual bool IsSignInAvailable { get; set; } = true;

    /// <summary>
    /// Whether the game records what players do. If so, the preferences have a button that explains this.
    /// </summary>
    public virtual bool IsUsageRecorded { get; set; }

    /// <summary>The file to which the player's own data is written when he asks for it.</summary>
    public virtual string PlayerDataExportPath => "export.json";
    public virtual bool CanChooseLanguage { get; set; } = true;
    public virtual PreferencesScreen.Quality GraphicsQuality { get; set; } = PreferencesScreen.Quality.High;
    public virtual string Version { get; set; } = "1.0";
    public virtual bool IsAccountSecured { get; set; }
    public virtual bool IsPlayerInLobby { get; set; }
    public virtual bool IsFacebookLoggedIn { get; set; }
    public virtual bool IsFacebookPictureShown { get; set; }
    public virtual bool AreStrategiesHiddenFromRivals { get; set; }
    public virtual bool IsNotificationServiceStarted { get; set; } = true;
    public virtual bool IsFriendsOnlineNotificationOn { get; set; }
    public virtual int TournamentUnlockTier { get; set; } = 6;

    public virtual void SetMusicOrSfxEnabled(bool music, bool on) { }
    public virtual void ResetSeenTooltips() { }
    public virtual void SetHideTeamInfo(bool on) => AreStrategiesHiddenFromRivals = on;
    public virtual void SetFacebookPictureShown(bool on) => IsFacebookPictureShown = on;
    public virtual void SetNotifyFriendsOnline(bool on) => IsFriendsOnlineNotificationOn = on;
    public virtual void StartNotificationService() => IsNotificationServiceStarted = true;
    public virtual void ToggleFacebookLogin() { }
    public virtual void RequestExportData(string email, Action onRequestSent) => onRequestSent();
    public virtual void RequestDeleteAccount(string email, Action onRequestSent) => onRequestSent();
    public virtual void ResetProgress() { }
    public virtual void ShowAccountManagement() { }
    public virtual void OpenAccountRecovery() { }
}

public sealed partial class Services
{
    public PreferencesScreenModel PreferencesScreenModel { get; set; } = new();
}
