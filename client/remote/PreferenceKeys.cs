/// <summary>Every setting and marker that stays on this machine.</summary>
public static class PreferenceKeys
{
    public const string ShowLoginButtons = "SHOW_LOGIN_BUTTONS", DeviceID = "DeviceID", Language = "Language", SelectedLanguage = "SelectedLanguage";

    public const string Music = "MusicPreference", Sfx = "SfxPreference", AutoManageERS = "AutoManageERSPreference",
        AutoOpenRadioMessages = "AutoOpenRadioMessagesPreference", VibrationLevel = "VibrationLevel", GraphicsQuality = "GraphicsQualitySetting",
        ShowCarVisualMode = "ShowCarVisualMode", PlayerLivery = "PlayerLiveryCachePref";

    /// <summary>Where the window stood last.</summary>
    public const string Window = "Window";

    public const string LastLiveryStoreIndex = "LastLiveryStoreIndex", DealsDay = "DEALS_DAY", LastLiveryId = "LastLiveryId", ReadNewsID = "ReadNewsID",
        RateUsVersion = "RateUs_Version", LastUpsellData = "lastUpsellData",
        LastANRTimeStamp = "LastANRTimeStamp", TargetedAdsNoticeVersion = "TARGETED_ADS_NOTICE_VERSION";

    /// <summary>When the last part was finished that the player has been told of. The type of part is appended to the key.</summary>
    public const string ToldOfPart = "ToldOfPart";

    /// <summary>News about the series that the player hasn't been told yet.</summary>
    public const string UntoldSeriesNews = "UntoldSeriesNews";

    /// <summary>
    /// Whether the player lets us record how he plays (1 yes, 0 no), the ID for
    /// these records, and earlier IDs whose records still have to be deleted.
    /// </summary>
    public const string UsageEvents = "UsageEvents", UsageSource = "UsageSource", UsageForget = "UsageForget";

    public const string NotificationsAccepted = "Notifications_HasAccepted", NotificationsEnabled = "NotificationsEnabled",
        TournamentNotifications = "TournamentNotificationsEnabled", HQNotifications = "HQNotificationsEnabled",
        SponsorNotifications = "SponsorNotificationsEnabled", NotificationsLastAsk = "Notifications_TimeAtLastAsk",
        StoredNotification = "StoredNotification";

    // ---- Keys of the career that is open; each career on this machine has its own ----

    public static string HasProject => CareerKey("HasProj");
    public static string ShowEndGame => CareerKey("ShowEndGame");
    public static string HasShownEndGame => CareerKey("HasShownEndGame");
    public static string StoredRaceNotificationTime => CareerKey("StoredRaceNotificationTime");

    /// <summary>The result of a race that ended while the backend couldn't be reached.</summary>
    public static string UnsentRaceResult => CareerKey("UnsentRaceResult");

    private static string CareerKey(string key)
    {
        var player = MultiplayerClient.instance.data.mPlayfabPlayerID;
        var own = $"{key}:{player}";
        // Earlier versions had one value for the whole machine. The career that is opened first takes it over.
        if (player is { Length: > 0 } && Preferences.Has(key))
        {
            if (!Preferences.Has(own)) Preferences.SetText(own, Preferences.GetText(key));
            Preferences.Delete(key);
        }
        return own;
    }
}
