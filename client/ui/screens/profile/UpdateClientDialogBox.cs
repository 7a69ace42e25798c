/// <summary>Tells the player that there is a newer version of the game, which he can or must install.</summary>
public class UpdateClientDialogBox : UIDialogBox
{
    public enum Mode { NotRequired, SoftUpdate, SoftUpdateReward, HardUpdate }

    public Label title, text;
    public Button updateNowButton, skipButton;

    private Action? mIgnoreAction;
    private Mode mMode;
    private bool? mIsBackendOutdated;

    private bool HasDownloadPage => mIsBackendOutdated != true && ClientVersionManager.DownloadPageAddress.Length > 0;

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Buttons(buttons =>
        {
            skipButton = buttons.Second(Texts.NotNow).GetFirstButton();
            updateNowButton = buttons.MainButton(Texts.UpdateNow).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Continue).GetFirstButton();
        });
        updateNowButton.Clicked.AddPermanent(OnUpdateNowButton);
        skipButton.Clicked.AddPermanent(OnContinueButton);
    });

    /// <param name="isBackendOutdated">
    /// True if the backend is outdated, false if the game is; null if it could be either.
    /// </param>
    public void Show(Mode inMode, Action? inIgnoreAction, bool? isBackendOutdated = false)
    {
        mMode = inMode;
        mIgnoreAction = inIgnoreAction;
        mIsBackendOutdated = isBackendOutdated;
        var (heading, message) = (inMode, isBackendOutdated) switch
        {
            (Mode.SoftUpdateReward, _) => (Texts.UpdateThanks, Texts.UpdateReward),
            (Mode.HardUpdate, true) => (Texts.ServiceIsOlder, Texts.ServiceNeedsUpdate),
            (Mode.HardUpdate, null) => (Texts.VersionsDiffer, Texts.OneNeedsUpdate),
            (Mode.HardUpdate, _) => (Texts.UpdateReady, Texts.UpdateNeeded),
            _ => (Texts.UpdateReady, HasDownloadPage ? Texts.UpdateOffered : Texts.UpdateWhereYouGotIt),
        };
        title.SetLocalisedText(heading);
        text.SetLocalisedText(message);
        // If the player must update and there is no page with the new version, he can only quit.
        updateNowButton.Node.SetActive(inMode == Mode.HardUpdate || (inMode == Mode.SoftUpdate && HasDownloadPage));
        updateNowButton.Label.SetLocalisedText(HasDownloadPage ? Texts.UpdateNow : Texts.Quit);
        skipButton.Node.SetActive(inMode == Mode.SoftUpdate);
        backButtonActive = inMode != Mode.HardUpdate;
        continueButton!.Node.SetActive(inMode == Mode.SoftUpdateReward);
        Open();
    }

    private void OnUpdateNowButton()
    {
        if (mMode != Mode.SoftUpdate)
            OpenDownloadPage();
        else
            BackendClient.Send(server => server.Version_SetSoftUpdateRewardData(), _ => OpenDownloadPage());
    }

    /// <summary>
    /// Opens the page with the new version, and quits the game. If no
    /// browser opens, the game continues, unless the player must update.
    /// </summary>
    private void OpenDownloadPage()
    {
        if (HasDownloadPage && !App.instance.clientVersionManager.OpenAppStore() && mMode != Mode.HardUpdate)
            OnContinueButton();
        else
            App.QuitGame();
    }

    /// <summary>Continues without the update, unless the player must install it.</summary>
    public override void OnBackButton()
    {
        if (mMode != Mode.HardUpdate) OnContinueButton();
    }

    public override void OnContinueButton()
    {
        var action = mIgnoreAction;
        mIgnoreAction = null;
        Hide();
        action?.Invoke();
    }
}
