/// <summary>Shows an error from which the game can't recover by itself.</summary>
public class PlayfabErrorDialogBox : UIDialogBox
{
    public Label title, continueButtonLabel, playfabErrorText;
    public Node playfabErrorNormalHeader, playfabErrorInternetHeader;
    public Button contactUsButton;

    private Action? OnConfirm;
    private Icon mIcon = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Sign(out mIcon, "warning", TextColour.Bad);
        dialog.Title(out title).GetNode(out playfabErrorNormalHeader);
        dialog.Title(Texts.NoConnectionTitle).GetNode(out playfabErrorInternetHeader);
        dialog.Body(out playfabErrorText);
        playfabErrorText.MaxLines = 8;
        dialog.Buttons(buttons =>
        {
            contactUsButton = buttons.Second(Texts.GetInTouch).GetFirstButton();
            continueButton = buttons.MainButton().GetLabel(out continueButtonLabel).GetFirstButton();
        });
        contactUsButton.Clicked.AddPermanent(PreferencesScreen.OnGetInTouchButton);
    });

    /// <param name="standard">
    /// False if the game has lost its connection, which the title then says; true for all other errors.
    /// </param>
    /// <param name="confirm">What happens when the player confirms; null to restart the game.</param>
    /// <param name="isGameBroken">
    /// Whether the game itself has a fault. Otherwise, the title only says that what the player wanted
    /// didn't work, because he may just be logged out, for example.
    /// </param>
    public void Show(string text, bool standard, Action? confirm, string label, bool isGameBroken = false)
    {
        OnConfirm = confirm;
        mIcon.Name = standard ? "warning" : "radio";
        title.SetLocalisedText(isGameBroken ? Texts.ErrorTitle : Texts.LobbyErrorTitle);
        playfabErrorNormalHeader.SetActive(standard);
        playfabErrorInternetHeader.SetActive(!standard);
        continueButtonLabel.SetLocalisedText(label.Length > 0 ? label : Texts.Restart);
        playfabErrorText.Text = text;
        Open();
    }

    public override void OnBackButton() { }

    public override void OnContinueButton()
    {
        var action = OnConfirm ?? (() => App.instance.RestartGame(false, true));
        OnConfirm = null;
        Hide();
        action();
    }
}
