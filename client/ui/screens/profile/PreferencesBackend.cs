/// <summary>
/// What the preferences page needs from other parts of the game. This base
/// class has plain values, so that the page can be shown without a game.
/// </summary>
public class PreferencesBackend
{
    public virtual bool HasHaptics { get; set; }

    /// <summary>Whether this desktop shows notifications.</summary>
    public virtual bool DesktopNotifies { get; set; } = true;
    public virtual bool HasSignIn { get; set; } = true;

    /// <summary>Whether players' actions are measured, so that the page needs a button to explain this.</summary>
    public virtual bool HasMeasurements { get; set; }

    /// <summary>The file to which the player's own data is written when he asks for it.</summary>
    public virtual string ExportFile => "export.json";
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
    public virtual void RequestExportData(string email, Action onDone) => onDone();
    public virtual void RequestDeleteAccount(string email, Action onDone) => onDone();
    public virtual void ResetProgress() { }
    public virtual void ShowAccountManagement() { }
    public virtual void ShowRecoverAccount() { }
}

public sealed partial class Services
{
    public PreferencesBackend Preferences { get; set; } = new();
}
