/// <summary>
/// Shows a text that the player should keep: a new recovery key, or the folder where his career is stored.
/// </summary>
public class RecoveryKeyDialogBox : UIDialogBox
{
    public Label title, text, key;
    public Button copyButton;

    private Action? mOnClosed;
    private string mPlayer = "";

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        dialog.Content
            .Box(box => box.Text(out key, "", TextStyles.NameLarge, TextColour.Amber, Align.Centre).Fill(12, 0, 12, 0))
            .Height(64).On(Surface.Row);
        key.IsPlainText = true;
        key.Wrap = true;
        key.MaxLines = 2;
        dialog.Buttons(buttons =>
        {
            copyButton = buttons.Second(Texts.Copy).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Done).GetFirstButton();
        });
        copyButton.Clicked.AddPermanent(OnCopyButton);
    });

    /// <param name="then">Called when the player has confirmed that he has the key.</param>
    public void Show(string newKey, Action then) => Show(Texts.RecoveryKeyTitle, Texts.RecoveryKeyInfo, newKey, then);

    public void ShowFolder(string folder) => Show(Texts.CareerFolderTitle, Texts.CareerFolderInfo, folder, null);

    private void Show(string titleTextKey, string infoTextKey, string textToKeep, Action? then)
    {
        title.SetLocalisedText(titleTextKey);
        text.SetLocalisedText(infoTextKey);
        key.Text = textToKeep;
        SetCopyButtonText(Texts.Copy);
        (mOnClosed, mPlayer) = (then, MultiplayerClient.instance.data.mPlayfabPlayerID);
        Open();
    }

    private void SetCopyButtonText(string buttonText) => copyButton.Label.SetLocalisedText(buttonText);

    private void OnCopyButton()
    {
        Clipboard.Text = key.Text;
        SetCopyButtonText(Texts.Copied);
    }

    public override void OnContinueButton()
    {
        var then = mOnClosed;
        key.Text = "";
        mOnClosed = null;
        Hide();
        then?.Invoke();
    }

    /// <summary>
    /// If the dialog closes before the player has confirmed that he has noted the key, for example because
    /// a race begins, keeps the key in memory and shows it again later. The key isn't stored anywhere else.
    /// </summary>
    protected override void OnDeactivate()
    {
        if (mOnClosed == null || !App.IsActive()) return;
        mOnClosed = null;
        App.instance.Run(ShowNewKeyWhenUIIsIdle(key.Text, mPlayer));
    }

    /// <summary>
    /// Waits until the player is on the home screen or in the preferences, and then shows the key again. Doesn't
    /// show it while the game has loaded another team, because the key would then seem to belong to that team.
    /// </summary>
    private static IEnumerator<Wait> ShowNewKeyWhenUIIsIdle(string newKey, string player)
    {
        yield return Wait.Until(() => MultiplayerClient.instance.data.mPlayfabPlayerID == player
            && Game.IsActiveAndComplete()
            && Game.instance is { raceQueueManager.isInQueue: false, stateManager.isChangingState: false }
            && UIManager.instance is
            {
                isChangingScreen: false, currentScreen: HomeScreen or PreferencesScreen,
                dialogBoxManager: { isReady: true } dialogManager
            }
            && !dialogManager.IsDialogOpen());
        UIManager.instance.dialogBoxManager.GetDialog<RecoveryKeyDialogBox>()?.Show(newKey, static () => { });
    }
}
