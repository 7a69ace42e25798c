using Career;

// What phones do for a game, and desktops do not yet.

[NotYet("Messages from friends while the game is closed")]
public sealed class AppPushNotifications
{
    public void Initialize() { }
    public void AskForPermission() { }
}

/// <summary>The way to a review, for pages that a player reaches in a good mood. It leads to a question of our own.</summary>
public sealed class ReviewManager
{
    private const string Question = "question";

    public Task<string> RequestReviewFlow() => UsageConsent.IsGiven ? Task.FromResult(Question)
        : Task.FromException<string>(new NotSupportedException("Nobody is asked who keeps his answers to himself."));

    public void LaunchReviewFlow(string review) => UIManager.instance.dialogBoxManager.GetDialog<RateUsDialogBox>()?.Show();
}
