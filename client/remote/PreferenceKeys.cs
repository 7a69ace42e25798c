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

    /// <summary>The last finished part of which the player has heard, by the end of its making.</summary>
    public const string ToldOfPart = "ToldOfPart";

    /// <summary>What the series brings and hasn't been told.</summary>
    public const string UntoldSeriesNews = "UntoldSeriesNews";

    /// <summary>Whether the player lets us record how he plays (1 yes, 0 no), as whom, and who is still to be forgotten.</summary>
    public const string UsageEvents = "UsageEvents", UsageSource = "UsageSource", UsageForget = "UsageForget";

    public const string NotificationsAccepted = "Notifications_HasAccepted", NotificationsEnabled = "NotificationsEnabled",
        TournamentNotifications = "TournamentNotificationsEnabled", HQNotifications = "HQNotificationsEnabled",
        SponsorNotifications = "SponsorNotificationsEnabled", NotificationsLastAsk = "Notifications_TimeAtLastAsk",
        StoredNotification = "StoredNotification";

    // ---- Of the career that is open; others on this machine have their own ----

    public static string HasProject => OfCareer("HasProj");
    public static string ShowEndGame => OfCareer("ShowEndGame");
    public static string HasShownEndGame => OfCareer("HasShownEndGame");
    public static string StoredRaceNotificationTime => OfCareer("StoredRaceNotificationTime");

    /// <summary>A race that ended while the backend could not be told.</summary>
    public static string UnsentRaceResult => OfCareer("UnsentRaceResult");

    private static string OfCareer(string key)
    {
        var player = MultiplayerClient.instance.data.mPlayfabPlayerID;
        var own = $"{key}:{player}";
        // Earlier versions kept one for the whole machine: it goes to the career that is opened first.
        if (player is { Length: > 0 } && Preferences.Has(key))
        {
            if (!Preferences.Has(own)) Preferences.SetText(own, Preferences.GetText(key));
            Preferences.Delete(key);
        }
        return own;
    }
}
