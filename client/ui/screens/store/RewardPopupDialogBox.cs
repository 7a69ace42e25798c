/// <summary>Pay that comes again and again, like that of a membership. The free reward comes next.</summary>
public class RewardPopupDialogBox : UIDialogBox
{
    private const int Most = 3;

    public Label title;
    public RewardCell[] rewards;

    /// <summary>
    /// The empty payout stands in until Show sets the real one, so the field is never null.
    /// </summary>
    private Payout mPayout = new();
    private Action? mCloseAction;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar) = (true, false);
        dialog.Panel.Row(row => rewards = row.Many<RewardCell>(Most), 16, Align.Centre).Along(140, 96, 24, 24).Loose();
        dialog.Content.Space(288);
        dialog.Title(out title, centred: true);
        dialog.Action(out continueButton, Texts.Collect);
        backButtons = [];
    });

    /// <param name="from">Who pays: a text key.</param>
    public void Show(Payout payout, string from, Action? closeAction = null)
    {
        (mPayout, mCloseAction) = (payout, closeAction);
        title.Say(from);
        var faces = RewardFaces.Of(payout).ToList();
        Ui.Fill(rewards, faces, (row, reward) => row.Setup(reward.Face, RewardLook.Ahead));
        // The dialog is reused, and the previous collection left the button disabled.
        continueButtonInteractable = true;
        Open();
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        // The payout flies from the row that holds the cells, and Close is passed along to run
        // afterwards.
        mPayout.Fly(rewards[0].Node.Parent!, Close);
    }

    /// <summary>
    /// Going back collects the payout too, so the player can't leave the reward behind by that
    /// route.
    /// </summary>
    public override void OnBackButton() => OnContinueButton();

    /// <summary>Whoever leaves has collected.</summary>
    protected override Button? wayBack => continueButton;

    /// <summary>
    /// Hides this dialog, opens the free reward dialog and only then runs the caller's action.
    /// </summary>
    private void Close()
    {
        // A link may have led away meanwhile.
        if (!IsActive()) return;
        Hide();
        UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show();
        (var close, mCloseAction) = (mCloseAction, null);
        // The field is already cleared here, so an action that shows this dialog again can store a
        // new one without losing it.
        close?.Invoke();
    }
}
