using Backend;
using Career;

/// <summary>
/// Whether the player agrees to usage events. Without his consent he gets no ID, and nothing is stored or
/// sent. After a refusal only the request to delete earlier events is kept, until the backend has received it.
/// </summary>
public static class UsageConsent
{
    /// <summary>
    /// Adds the current backend to a preference key. The player is asked for each backend separately whether the
    /// game may record how he uses it, because he may agree on his own computer but not on a friend's service.
    /// </summary>
    private static string GetPreferenceKeyForBackend(string key) =>
        Services.Current.Backend is RemoteBackend { ServiceId: var serviceId } ? $"{key} {serviceId}" : key;

    private static string ConsentKey => GetPreferenceKeyForBackend(PreferenceKeys.UsageEventsConsent);
    private static string InstallationIdKey => GetPreferenceKeyForBackend(PreferenceKeys.UsageEventsInstallationId);
    private static string DeletionRequestsKey => GetPreferenceKeyForBackend(PreferenceKeys.UsageDataDeletionRequests);

    /// <summary>
    /// The random ID under which this installation sends usage events; null without the player's consent.
    /// </summary>
    public static string? Source =>
        IsGiven && Preferences.GetText(InstallationIdKey) is { Length: > 0 } source ? source : null;

    public static bool IsGiven => Preferences.GetInt(ConsentKey) == 1;

    /// <summary>
    /// Whether to ask for consent now: only once, and after the
    /// first race, so that the player knows what he is asked about.
    /// </summary>
    public static bool ShouldAskForConsent => Services.Current.HasGameWindow && !Preferences.Has(ConsentKey)
        && !Game.instance.tutorialManager.tutorialsActive
        && Game.instance.playerRank.numTotalRaces > 0;

    /// <summary>The text that tells the player where usage events are stored.</summary>
    public static string StorageLocationTextKey =>
        Services.Current.Backend is RemoteBackend ? Texts.UsageKeptByHost : Texts.UsageKeptHere;

    public static void SetConsent(bool hasAgreed)
    {
        if (hasAgreed == IsGiven && Preferences.Has(ConsentKey)) return;
        // Also look for the ID under which earlier versions sent
        // events without asking, so that these events are deleted.
        var previousInstallationId = Preferences.GetText(InstallationIdKey,
            Preferences.GetText(PreferenceKeys.UsageEventsInstallationId));
        Preferences.SetInt(ConsentKey, hasAgreed ? 1 : 0);
        if (hasAgreed)
            Preferences.SetText(InstallationIdKey, $"{Guid.NewGuid()}");
        else
            Preferences.Delete(InstallationIdKey);
        Preferences.SaveToFileAndBackup();
        if (hasAgreed)
            TallyhornManager.OnPlayfabStart();
        else
        {
            TallyhornManager.End();
            Tallyhorn.DeleteStoredEvents(World.Current.Options.SaveDataFolder);
        }
        if (previousInstallationId != "") RequestUsageEventDeletion(previousInstallationId);
    }

    public static void RequestUsageEventDeletion(string source)
    {
        SaveDeletionRequests([.. InstallationIdsToForget, source]);
        SendDeletionRequests();
    }

    private static string[] InstallationIdsToForget =>
        Preferences.GetText(DeletionRequestsKey).Split(' ', StringSplitOptions.RemoveEmptyEntries);

    private static void SaveDeletionRequests(string[] installationIds)
    {
        if (installationIds.Length == 0)
            Preferences.Delete(DeletionRequestsKey);
        else
            Preferences.SetText(DeletionRequestsKey, string.Join(' ', installationIds.Distinct()));
        Preferences.SaveToFileAndBackup();
    }

    /// <summary>
    /// Sends the request to delete earlier events. It is repeated at every login until the backend has received it.
    /// </summary>
    public static void SendDeletionRequests()
    {
        foreach (var source in InstallationIdsToForget)
            Services.Current.Backend?.Send(new ForgetEventsRequest(source),
                _ => SaveDeletionRequests([.. InstallationIdsToForget.Where(other => other != source)]), _ => { });
    }
}
