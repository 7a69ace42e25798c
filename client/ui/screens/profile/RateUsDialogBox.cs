/// <summary>Asks once per version whether the player wants to review the game.</summary>
public class RateUsDialogBox : UIDialogBox
{
    public Button noButton, yesButton;
    public Label descriptionText;

    private static string Version => VersionUtility.GetVersion();

    public static bool HasAskedForReviewThisVersion => Preferences.GetText(PreferenceKeys.RateUsVersion, "0.0") == Version;

    public static bool CanShowRateDialog => Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.RateUsAndroid)
        && !Game.instance.tutorialManager.tutorialsActive && !HasAskedForReviewThisVersion;

    public static void SaveAskingForReview()
    {
        Preferences.SetText(PreferenceKeys.RateUsVersion, Version);
        Preferences.Save();
    }

    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        dialog.Sign("star", Ink.Amber);
        dialog.Title(Texts.RateTitle);
        dialog.Body(out descriptionText, Texts.RateInfo);
        dialog.Buttons(buttons =>
        {
            noButton = buttons.Second(Texts.NotNow).Button();
            yesButton = buttons.Main(Texts.Continue).Button();
        });
        backButtons = [noButton];
        yesButton.Clicked.Wire(Hide);
    });

    /// <returns>Whether it was time to ask.</returns>
    public bool Show()
    {
        if (!CanShowRateDialog) return false;
        SaveAskingForReview();
        Open();
        return true;
    }

    public override void OnBackButton() => Hide();
}
