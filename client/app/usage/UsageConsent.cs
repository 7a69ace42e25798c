using Backend;
using Career;

/// <summary>
/// Whether the player lets us record how he plays. Without a yes there is no name for him, no file and no request; after a no
/// only the wish to be forgotten stays, until the backend has heard it.
/// </summary>
public static class UsageConsent
{
    /// <summary>Whoever keeps the events has an answer of his own: what may stay on this computer doesn't go to a friend's service for that.</summary>
    private static string Here(string key) => Services.Current.Backend is HttpBackend { Service: var service } ? $"{key} {service}" : key;

    private static string AnswerKey => Here(PreferenceKeys.UsageEvents);
    private static string SourceKey => Here(PreferenceKeys.UsageSource);
    private static string ForgetKey => Here(PreferenceKeys.UsageForget);

    /// <summary>A random name of this installation, and none without a yes.</summary>
    public static string? Source => IsGiven && Preferences.GetText(SourceKey) is { Length: > 0 } source ? source : null;

    public static bool IsGiven => Preferences.GetInt(AnswerKey) == 1;

    /// <summary>Once, to somebody who knows by then what he is asked about.</summary>
    public static bool IsDue => Services.Current.HasWindow && !Preferences.Has(AnswerKey) && !Game.instance.tutorialManager.tutorialsActive
        && Game.instance.playerRank.numTotalRaces > 0;

    /// <summary>Who keeps the events.</summary>
    public static string Keeper => Services.Current.Backend is HttpBackend ? Texts.UsageKeptByHost : Texts.UsageKeptHere;

    public static void Answer(bool yes)
    {
        if (yes == IsGiven && Preferences.Has(AnswerKey)) return;
        // Earlier versions had one name for all services, and told each of them without asking.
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

    /// <summary>Asks again at every login until it got through.</summary>
    public static void SendForgetting()
    {
        foreach (var source in Waiting)
            Services.Current.Backend?.Send(new ForgetEventsRequest(source), _ => Remember([.. Waiting.Where(other => other != source)]), _ => { });
    }
}
