/// <summary>Lets the player show his profile picture to other players, and gives him the reward for it.</summary>
public class FacebookDialogBox : UIDialogBox
{
    /// <summary>
    /// LinkAccount offers the login button. ClaimReward offers the collect button and takes the
    /// back button away. DisplayProgress shows only the waiting row, with the back button disabled.
    /// </summary>
    public enum OpenMode { LinkAccount, ClaimReward, DisplayProgress }

    public Button loginButton, claimButton;
    public Label rewardAmount;
    public Node rewardPanel, pleaseWaitRow;

    /// <summary>
    /// Null when there is nothing to run after closing.
    /// </summary>
    private Action? mCloseAction;

    private static FacebookRewardsManager Rewards => Game.instance.retentionRewards.facebookRewards;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        dialog.Title(Texts.LinkProfileTitle);
        dialog.Body(Texts.LinkProfileInfo);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Column(part => part.Text(out rewardAmount, "", TextStyles.NameLarge, TextColour.Amber))
            .GetNode(out rewardPanel);
        dialog.Content.Row(part => part.TextLine(Texts.OneMoment)).Height(56).GetNode(out pleaseWaitRow);
        dialog.Action(out loginButton, Texts.BeSeen);
        dialog.Action(out claimButton, Texts.Collect);
        loginButton.Clicked.AddPermanent(OnLoginButton);
        claimButton.Clicked.AddPermanent(OnClaimButton);
    });

    /// <param name="closeAction">Called once when the dialog closes.</param>
    public void Show(OpenMode mode, Action? closeAction)
    {
        mCloseAction = closeAction;
        Show(mode);
    }

    /// <summary>
    /// Leaves the close action as it is, so the mode can change while the dialog is open and the
    /// action from the earlier call still runs at the end.
    /// </summary>
    public void Show(OpenMode mode)
    {
        var isWaitingForReply = mode == OpenMode.DisplayProgress;
        var reward = FacebookRewardsManager.GetReward();
        // The amount is hidden during the wait, when there is no reward, and for a player who has
        // linked an account before.
        rewardPanel.SetActive(!isWaitingForReply && reward != null
            && !Game.instance.userDataManager.hasPreviouslyLinkedFacebook);
        pleaseWaitRow.SetActive(isWaitingForReply);
        loginButton.Node.Parent!.SetActive(mode == OpenMode.LinkAccount);
        claimButton.Node.Parent!.SetActive(mode == OpenMode.ClaimReward);
        (backButtonActive, backButtonInteractable) = (mode != OpenMode.ClaimReward, !isWaitingForReply);
        // Without a reward the number is empty, but the panel around this label is hidden then.
        rewardAmount.Text = $"{UIConstants.TOKEN_ICON} +{reward?.rewardValue:N0}";
        // Read only here, so the button doesn't follow the race queue until the next Show.
        loginButton.Interactable = !Game.instance.raceQueueManager.isInQueue;
        claimButton.Interactable = true;
        Open();
    }

    private void OnLoginButton()
    {
        // Stays disabled until the next Show, because a second click would call the toggle again.
        loginButton.Interactable = false;
        Rewards.ToggleFacebookLoginState();
    }

    private void OnClaimButton()
    {
        claimButton.Interactable = false;
        Rewards.ClaimRewardPlayFab(payout =>
        {
            // Without a payout the dialog closes at once. Otherwise closing is left to the
            // callback given to FlyToWallet, because the flight starts from a label in this
            // dialog.
            if (payout == null)
                HideAndRunCloseAction();
            else
                payout.FlyToWallet(rewardAmount.Node, HideAndRunCloseAction, rewardAmount);
        });
    }

    public void HideAndRunCloseAction()
    {
        Hide();
        TriggerCloseAction();
    }

    private void TriggerCloseAction()
    {
        // The field is cleared before the call, so the action runs only once, and it may open this
        // dialog again with a new action that isn't erased afterwards.
        var then = mCloseAction;
        mCloseAction = null;
        then?.Invoke();
    }

    /// <summary>
    /// Going back must run the close action too, or the caller would wait for it in vain.
    /// </summary>
    public override void OnBackButton() => HideAndRunCloseAction();
}
