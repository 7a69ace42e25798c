/// <summary>
/// Asks the player for a review, on pages that he reaches after
/// a success. Opens the game's own dialog, not that of a store.
/// </summary>
public sealed class GameReviewPrompt
{
    private const string ReviewPermissionToken = "question";
    private string? mPlayReviewInfo;

    public Task<string> RequestPermissionToAskForReview() => UsageConsent.IsGiven
        ? Task.FromResult(ReviewPermissionToken)
        : Task.FromException<string>(new NotSupportedException("Nobody is asked who keeps his answers to himself."));

    public void ShowReviewDialog(string reviewRequestToken) =>
        UIManager.instance.dialogBoxManager.GetDialog<RateUsDialogBox>()?.Show();

    /// <summary>
    /// Prepares to ask the player for a review of the game. Call when a page opens; he is asked when he leaves it.
    /// </summary>
    public IEnumerator<Wait> RequestReview()
    {
        mPlayReviewInfo = null;
        if (!RateUsDialogBox.CanShowRateDialog()) yield break;
        var request = RequestPermissionToAskForReview();
        yield return Wait.Until(() => request.IsCompleted);
        if (request.IsCompletedSuccessfully) mPlayReviewInfo = request.GetAwaiter().GetResult();
    }

    /// <returns>
    /// Whether the player is asked for a review now. If so, the page stays open until he presses its button again.
    /// </returns>
    public bool TryToAskForReview()
    {
        if (!RateUsDialogBox.CanShowRateDialog()) return false;
        if (mPlayReviewInfo != null) ShowReviewDialog(mPlayReviewInfo);
        RateUsDialogBox.SaveAskingForReview();
        return true;
    }
}
