/// <summary>The way to a review, for pages that a player reaches in a good mood. It leads to a question of our own.</summary>
public sealed class ReviewManager
{
    private const string Question = "question";
    private string? mPlayReviewInfo;

    public Task<string> RequestReviewFlow() => UsageConsent.IsGiven ? Task.FromResult(Question)
        : Task.FromException<string>(new NotSupportedException("Nobody is asked who keeps his answers to himself."));

    public void LaunchReviewFlow(string review) => UIManager.instance.dialogBoxManager.GetDialog<RateUsDialogBox>()?.Show();

    /// <summary>Runs while the page is looked at, so that the way is open when it is left.</summary>
    public IEnumerator<Wait> RequestReview()
    {
        mPlayReviewInfo = null;
        if (!RateUsDialogBox.CanShowRateDialog()) yield break;
        var request = RequestReviewFlow();
        yield return Wait.Until(() => request.IsCompleted);
        if (request.IsCompletedSuccessfully) mPlayReviewInfo = request.GetAwaiter().GetResult();
    }

    /// <returns>Whether this press was for the review; the next one leaves the page.</returns>
    public bool TryToAsk()
    {
        if (!RateUsDialogBox.CanShowRateDialog()) return false;
        if (mPlayReviewInfo != null) LaunchReviewFlow(mPlayReviewInfo);
        RateUsDialogBox.SaveAskingForReview();
        return true;
    }
}
