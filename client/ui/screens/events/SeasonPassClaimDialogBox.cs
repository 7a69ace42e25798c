/*
 * Lets the player collect one reward of the season pass. Show stores which reward it is and opens
 * the dialog, the continue button sends the claim, and OnClaimed receives the answer. On success
 * the payout flies to the wallet and the dialog closes; otherwise it stays open with a message.
 * Show has to come first, because the claim uses the level, path and pass ID that it stores.
 */
using Career;
using ClaimResponse = Career.SeasonPassClaimResult.ClaimResponse;

/// <summary>Shows a large picture of a reward from the season pass, and lets the player collect the reward.</summary>
public class SeasonPassClaimDialogBox : UIDialogBox
{
    public RewardCell reward;
    public Button previewButton;
    public Label title, errorLabel;

    private int mSeasonPassID, mLevel;
    private SeasonPassClaimPath mPath;
    /// <summary>
    /// True from the press of the button until a claim fails. After a success it stays true while
    /// the payout flies, which blocks a second claim, and the next Show resets it.
    /// </summary>
    private bool mIsClaiming;

    private static SeasonPassManager Pass => Game.instance.seasonPassManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(376, 468, dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        closesWithPage = true;
        dialog.Panel.Put<PanelGradientBackground>("Sky", out var sky).AlongTop(280).Node.MoveToBack();
        sky.Kind = PanelGradientKind.Reward;
        sky.Head = true;
        sky.FadeHeight = 140;
        dialog.Panel.Add(out reward).AlongTop(208, 32, 84, 84).IgnoreLayout();
        dialog.Panel.IconButton(out previewButton, "paint", 40, ButtonKind.Borderless).At(88, 36, 40, 40)
            .IgnoreLayout();
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Space(228);
        dialog.Title(out title, isCentred: true);
        dialog.Content.TextLine(out errorLabel, "", TextColour.Bad).Height(44);
        errorLabel.Wrap = true;
        errorLabel.Horizontal = Align.Centre;
        dialog.Action(out continueButton, Texts.Collect);
    });

    public void Show(int level, SeasonPassClaimPath path, SeasonPassReward granted)
    {
        // The data of the pass must be loaded by now. The ID is stored, so that the claim still
        // names this pass if the data is replaced while the dialog is open.
        mSeasonPassID = Pass.mSeasonPassData!.data.id;
        mLevel = level;
        mPath = path;
        mIsClaiming = false;
        // Level 0 needs no progress, so the name of the pass stands in place of a level number.
        title.SetLocalisedText(level == 0 ? Texts.SeasonPassTitle : Texts.Level, level);
        errorLabel.Text = "";
        reward.Setup(RewardLooks.GetLook(granted), RewardState.NotReached);
        SeasonPassScreen.SetupPreviewButton(previewButton, granted);
        continueButtonInteractable = true;
        Open();
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.Purchase_Complete);
    }

    public override void OnContinueButton()
    {
        if (mIsClaiming) return;
        mIsClaiming = true;
        errorLabel.Text = "";
        continueButtonInteractable = false;
        Pass.ClaimRewards(mLevel, mPath, OnClaimed, mSeasonPassID);
    }

    private void OnClaimed(SeasonPassClaimResult result, Payout payout)
    {
        if (result.response == ClaimResponse.Success)
        {
            payout.FlyToWallet(reward.Node, Hide);
            return;
        }
        mIsClaiming = false;
        // Only after an internal error can the player try again. The other failures, such as a
        // reward already claimed, would just be repeated.
        continueButtonInteractable = result.response == ClaimResponse.Failed_InternalError;
        errorLabel.SetLocalisedText(result.response switch
        {
            ClaimResponse.Failed_SeasonPassInvalid or ClaimResponse.Failed_SeasonPassFinished => Texts.PassHasEnded,
            ClaimResponse.Failed_RewardAlreadyClaimed => Texts.PassAlreadyCollected,
            ClaimResponse.Failed_VIPSubscriptionRequired => Texts.PassForMembers,
            _ => Texts.PassNotCollected,
        });
        // If the season pass has ended, the player has received all that he had earned.
        payout.FlyToWallet(reward.Node);
        Pass.TryUpdateSeasonPassData(true);
    }

    /// <summary>The player can't close the dialog while his reward is being collected.</summary>
    public override void OnBackButton()
    {
        if (!mIsClaiming) Hide();
    }
}
