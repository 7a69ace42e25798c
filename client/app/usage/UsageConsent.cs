using Backend;
using Career;

/// <summary>
/// Whether the player agrees to usage events. Without his consent he gets no ID, and nothing is stored or
/// sent. After a refusal only the request to delete earlier events is kept, until the backend has received it.
/// </summary>
public static class UsageConsent
{
    /// <summary>
    /// The preference key for the current backend. The player's answer is stored for each one,
    /// because he may allow events to be stored on his own computer but not on a friend's service.
    /// </summary>
    private static string KeyForBackend(string key) => Services.Current.Backend is HttpBackend { Service: var service } ? $"{key} {service}" : key;

    private static string AnswerKey => KeyForBackend(PreferenceKeys.UsageEvents);
    private static string SourceKey => KeyForBackend(PreferenceKeys.UsageSource);
    private static string ForgetKey => KeyForBackend(PreferenceKeys.UsageForget);

    /// <summary>A random name for this installation; null without consent.</summary>
    public static string? Source => IsGiven && Preferences.GetText(SourceKey) is { Length: > 0 } source ? source : null;

    public static bool IsGiven => Preferences.GetInt(AnswerKey) == 1;

    /// <summary>Whether to ask for consent now: only once, and after the first race, so that the player knows what he is asked about.</summary>
    public static bool IsDue => Services.Current.HasWindow && !Preferences.Has(AnswerKey) && !Game.instance.tutorialManager.tutorialsActive
        && Game.instance.playerRank.numTotalRaces > 0;

    /// <summary>The text that tells the player where usage events are stored.</summary>
    public static string Keeper => Services.Current.Backend is HttpBackend ? Texts.UsageKeptByHost : Texts.UsageKeptHere;

    public static void Answer(bool yes)
    {
        if (yes == IsGiven && Preferences.Has(AnswerKey)) return;
        // Earlier versions used the same name for all services, and sent events to each of them without asking.
        var before = Preferences.GetText(SourceKey, Preferences.GetText(PreferenceKeys.UsageSource));
        Preferences.SetInt(AnswerKey, yes ? 1 : 0);
        if (yes) Preferences.SetText(SourceKey, $"{Guid.NewGuid()}");
        else Preferences.Delete(SourceKey);
        Preferences.SaveForGood();
        if (yes) TallyhornManager.OnPlayfabStart();
        else
        {
            TallyhornManager.End();
            Tallyhorn.EraseAll(World.Current.Options.DataFolder);
        }
        if (before != "") Forget(before);
    }

    public static void Forget(string source)
    {
        Remember([.. Waiting, source]);
        SendForgetting();
    }

    private static string[] Waiting => Preferences.GetText(ForgetKey).Split(' ', StringSplitOptions.RemoveEmptyEntries);

    private static void Remember(string[] sources)
    {
        if (sources.Length == 0) Preferences.Delete(ForgetKey);
        else Preferences.SetText(ForgetKey, string.Join(' ', sources.Distinct()));
        Preferences.SaveForGood();
    }

    /// <summary>Sends the request to delete earlier events. It is repeated at every login until the backend has received it.</summary>
    public static void SendForgetting()
    {
        foreach (var source in Waiting)
            Services.Current.Backend?.Send(new ForgetEventsRequest(source), _ => Remember([.. Waiting.Where(other => other != source)]), _ => { });
    }
}
