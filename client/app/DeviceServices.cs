using Career;

// What phones do for a game, and desktops do not yet.

[NotYet("Messages from friends while the game is closed")]
public sealed class AppPushNotifications
{
    public void Initialize() { }
    public void AskForPermission() { }
}

[NotYet("Usage statistics")]
public sealed class AnalyticsManager
{
    public void Initialize() { }
    public void OnExit() { }
}

/// <summary>The window in which a phone's shop asks for a review. Here there is none: every request fails.</summary>
[NotYet("Reviews")]
public sealed class ReviewManager
{
    public Task<string> RequestReviewFlow() => Task.FromException<string>(new NotSupportedException("This machine's shop takes no reviews from inside a game."));
    public void LaunchReviewFlow(string review) { }
}

/// <summary>Whether it is time to ask for a review: once in every version, and only where that is switched on.</summary>
[NotYet("Reviews")]
public static class RateUsDialogBox
{
    public static bool HasAskedForReviewThisVersion() => Preferences.GetText(PreferenceKeys.RateUsVersion, "0.0") == VersionUtility.GetVersion();

    public static bool CanShowRateDialog() => Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.RateUsAndroid)
        && !Game.instance.tutorialManager.tutorialsActive && !HasAskedForReviewThisVersion();

    public static void SaveAskingForReview()
    {
        Preferences.SetText(PreferenceKeys.RateUsVersion, VersionUtility.GetVersion());
        Preferences.Save();
    }
}
