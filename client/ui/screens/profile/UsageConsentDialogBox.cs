/// <summary>
/// Asks once whether the game may record how it is played. Both buttons look alike, so that neither answer is favoured.
/// </summary>
public class UsageConsentDialogBox : UIDialogBox
{
    public Label dataStorageLocationLabel;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.UsageQuestion);
        dialog.Body(Texts.UsageInfo);
        dialog.Body(out dataStorageLocationLabel);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.No).GetFirstButton()];
            continueButton = buttons.Second(Texts.Yes).GetFirstButton();
        });
    });

    public void Show()
    {
        dataStorageLocationLabel.SetLocalisedText(UsageConsent.StorageLocationTextKey);
        Open();
    }

    public override void OnContinueButton() => SaveConsent(true);
    public override void OnBackButton() => SaveConsent(false);

    private void SaveConsent(bool hasConsented)
    {
        UsageConsent.SetConsent(hasConsented);
        Hide();
    }
}
