using Backend;
using Career;

/// <summary>
/// Whether the player lets us record how he plays. Without a yes there is no name for him, no file and no request; after a no
/// only the wish to be forgotten stays, until the backend has heard it.
/// </summary>
public static class UsageConsent
{
    /// <summary>A random name of this installation, and none without a yes.</summary>
    public static string? Source => IsGiven && Preferences.GetText(PreferenceKeys.UsageSource) is { Length: > 0 } source ? source : null;

    public static bool IsGiven => Preferences.GetInt(PreferenceKeys.UsageEvents) == 1;

    /// <summary>Once, to somebody who knows by then what he is asked about.</summary>
    public static bool IsDue => Services.Current.HasWindow && !Preferences.Has(PreferenceKeys.UsageEvents) && !Game.instance.tutorialManager.tutorialsActive
        && Game.instance.playerRank.numTotalRaces > 0;

    /// <summary>Who keeps the events.</summary>
    public static string Keeper => Services.Current.Backend is HttpBackend ? Texts.UsageKeptByHost : Texts.UsageKeptHere;

    public static void Answer(bool yes)
    {
        if (yes == IsGiven && Preferences.Has(PreferenceKeys.UsageEvents)) return;
        var before = Source;
        Preferences.SetInt(PreferenceKeys.UsageEvents, yes ? 1 : 0);
        if (yes) Preferences.SetText(PreferenceKeys.UsageSource, $"{Guid.NewGuid()}");
        else Preferences.Delete(PreferenceKeys.UsageSource);
        Preferences.SaveForGood();
        if (yes) TallyhornManager.OnPlayfabStart();
        else
        {
            TallyhornManager.End();
            Tallyhorn.EraseAll(World.Current.Options.DataFolder);
            if (before != null) Forget(before);
        }
    }

    public static void Forget(string source)
    {
        Remember([.. Waiting, source]);
        SendForgetting();
    }

    private static string[] Waiting => Preferences.GetText(PreferenceKeys.UsageForget).Split(' ', StringSplitOptions.RemoveEmptyEntries);

    private static void Remember(string[] sources)
    {
        if (sources.Length == 0) Preferences.Delete(PreferenceKeys.UsageForget);
        else Preferences.SetText(PreferenceKeys.UsageForget, string.Join(' ', sources.Distinct()));
        Preferences.SaveForGood();
    }

    /// <summary>Asks again at every login until it got through.</summary>
    public static void SendForgetting()
    {
        foreach (var source in Waiting)
            Services.Current.Backend?.Send(new ForgetEventsRequest(source), _ => Remember([.. Waiting.Where(other => other != source)]), _ => { });
    }
}
