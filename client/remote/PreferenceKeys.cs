/// <summary>
/// The keys of the values that are stored on this machine, except for those
/// of settings that are declared as a <see cref="Preference{T}" />.
/// </summary>
public static class PreferenceKeys
{
    public const string ShowLoginButtons = "SHOW_LOGIN_BUTTONS",
        DeviceID = "DeviceID",
        Language = "Language",
        HasSelectedLanguage = "SelectedLanguage";

    /// <summary>The address of the server on which the player has played last.</summary>
    public const string LastServer = "LastServer";

    public const string GraphicsQuality = "GraphicsQualitySetting",
        CarsAsIconsOrModels = "ShowCarVisualMode",
        PlayerLivery = "PlayerLiveryCachePref";

    /// <summary>The window's last position and size.</summary>
    public const string WindowPlacement = "Window";

    public const string LastSeenLiveryStoreDay = "LastLiveryStoreIndex",
        LastSeenDealsDay = "DEALS_DAY",
        LastSeenTournamentLiveryId = "LastLiveryId",
        LastReadNewsID = "ReadNewsID",
        LastReviewRequestGameVersion = "RateUs_Version",
        LastShownShopOffer = "lastUpsellData",
        LastAppFreezeTimestamp = "LastANRTimeStamp",
        TargetedAdsNoticeVersion = "TARGETED_ADS_NOTICE_VERSION";

    /// <summary>
    /// The time at which a new part was finished, stored once the player has been notified about it, so that
    /// he isn't notified again. Each type of part has a key of its own, which ends with the type's number.
    /// </summary>
    public const string FinishedPartNoticeKeyPrefix = "ToldOfPart";

    /// <summary>The notifications about a new series that the player hasn't seen yet.</summary>
    public const string UnseenSeriesNews = "UntoldSeriesNews";

    /// <summary>
    /// <c>UsageEventsConsent</c>: whether the player allows the game to send usage events (1 yes,
    /// 0 no). <c>UsageEventsInstallationId</c>: the ID under which they are sent.
    /// <c>UsageDataDeletionRequests</c>: earlier IDs whose events the server still has to delete.
    /// </summary>
    public const string UsageEventsConsent = "UsageEvents",
        UsageEventsInstallationId = "UsageSource",
        UsageDataDeletionRequests = "UsageForget";

    public const string NotificationsEnabled = "NotificationsEnabled",
        LastTimeAskedToAllowNotifications = "Notifications_TimeAtLastAsk",
        StoredNotification = "StoredNotification";

    // ---- Keys of the career that is open; each career on this machine has its own ----

    public static string FactoryProjectRunningKey => ToCareerSpecificKey("HasProj");
    public static string WelcomeToEndgameDueKey => ToCareerSpecificKey("ShowEndGame");
    public static string WelcomeToEndgameShownKey => ToCareerSpecificKey("HasShownEndGame");
    public static string StoredRaceNotificationTime => ToCareerSpecificKey("StoredRaceNotificationTime");

    /// <summary>The result of a race that ended while the backend couldn't be reached.</summary>
    public static string UnsentRaceResult => ToCareerSpecificKey("UnsentRaceResult");

    private static string ToCareerSpecificKey(string key)
    {
        var player = MultiplayerClient.instance.data.mPlayfabPlayerID;
        var own = $"{key}:{player}";
        // Earlier versions stored one value for the whole machine. Move it to the career that is opened first.
        if (player is { Length: > 0 } && Preferences.Has(key))
        {
            if (!Preferences.Has(own)) Preferences.SetText(own, Preferences.GetText(key));
            Preferences.Delete(key);
        }
        return own;
    }
}
