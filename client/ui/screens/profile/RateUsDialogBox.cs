using Harbrook.TallyhornEvents;

/// <summary>
/// Asks once in every version whether the player likes the game. Only asks players who
/// have agreed that the game records what they do, because it records the answer as well.
/// </summary>
public class RateUsDialogBox : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.RateTitle);
        dialog.Body(Texts.RateInfo);
        dialog.Close(out var closeButton);
        dialog.Buttons(buttons =>
        {
            backButtons = [closeButton, buttons.Second(Texts.No).GetFirstButton()];
            continueButton = buttons.Second(Texts.Yes).GetFirstButton();
        });
        backButtons[1].Clicked.AddPermanent(OnNoButton);
        backButtons = [closeButton];
    });

    public static bool HasAskedForReviewThisVersion() =>
        Preferences.GetText(PreferenceKeys.LastReviewRequestGameVersion, "0.0") == VersionUtility.GetVersion();

    public static bool CanShowRateDialog() => UsageConsent.IsGiven
        && Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.RateUsAndroid)
        && !Game.instance.tutorialManager.tutorialsActive && !HasAskedForReviewThisVersion();

    public static void SaveAskingForReview()
    {
        Preferences.SetText(PreferenceKeys.LastReviewRequestGameVersion, VersionUtility.GetVersion());
        Preferences.Save();
    }

    /// <returns>Whether the dialog has opened.</returns>
    public bool Show()
    {
        if (!CanShowRateDialog()) return false;
        SaveAskingForReview();
        Open();
        return true;
    }

    public override void OnContinueButton() => SendAnswer(true);

    private void OnNoButton()
    {
        SendAnswer(false);
        UIManager.instance.dialogBoxManager.GetDialog<ExperiencingProblemsDialogBox>()?.Show();
    }

    private void SendAnswer(bool likesGame)
    {
        TallyhornManager.QueueTallyhornEvent(() => new Review { HasLikedGame = likesGame });
        Hide();
    }
}
