/// <summary>
/// The free reward: what it brings, and either the button to collect it or the time
/// until the next one. Below it are the rewards for watching adverts, if there are any.
/// </summary>
public class RetentionRewardsDialogBox : UIDialogBox
{
    public RewardCell[] rewards;
    public Label text;
    public UITextCountdown timer;
    public Node timerObject, advertPanel, resetContainer;
    public RewardCell[] adEntries;
    public UITextCountdown resetLabel;

    private const int Max = 2, Cards = 4;
    private const float Height = 576, AdsHeight = 116;
    /// <summary>
    /// Both nodes are kept from the layout because ShowAdvertRewards resizes them whenever the
    /// advert panel appears or disappears.
    /// </summary>
    private Node _panel = null!, _dialogContent = null!;

    private static AdvertRewardsManager AdvertRewards => Game.instance.retentionRewards.adRewards;
    private static FreeRewardsManager Free => Game.instance.retentionRewards.freeRewards;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        _panel = dialog.Panel.Node;
        _dialogContent = dialog.Content.Node;
        dialog.Panel.Row(row => rewards = row.AddMany<RewardCell>(Max), 16, Align.Centre).AlongTop(140, 96, 24, 24)
            .IgnoreLayout();
        dialog.Content.Space(276);
        dialog.Title(Texts.FreeRewardTitle, isCentred: true);
        dialog.Body(out text);
        dialog.Action(out continueButton, Texts.Collect);
        dialog.Content.Row(row =>
        {
            row.Icon("clock", 22, TextColour.Soft);
            row.Text(out _, "", TextStyles.SlantedNameLarge).With(out timer);
        }, 10, Align.Centre).AlongBottom(48, 24, 24, 24).IgnoreLayout().GetNode(out timerObject);
        dialog.Panel.Box(adsPanel =>
        {
            adsPanel.TextLine(Texts.SponsorsCards, TextColour.Bone).At(0, 8, 200, 23);
            adsPanel.Row(row =>
            {
                row.Icon("clock", 16, TextColour.Soft);
                row.Text(out _, "", TextStyles.SlantedNameSmall).With(out resetLabel);
            }, 6, Align.End).Right(0, 8, 140, 23).GetNode(out resetContainer);
            adsPanel.Row(row => adEntries = row.AddMany<RewardCell>(Cards), 8).Fill(0, 36);
        }).AlongBottom(AdsHeight, 20, 24, 24).IgnoreLayout().GetNode(out advertPanel);
        // The cards fill the panel below its 36 high heading, so each is 116 - 36 = 80 high.
        foreach (var card in adEntries) card.Node.Rect.Size = new(76, AdsHeight - 36);
    });

    public void Show()
    {
        Setup();
        Open();
    }

    /// <summary>
    /// Redraws the whole dialog from the managers' current state. It runs on opening, after each
    /// claim or failed claim, and when a countdown ends, so it must be safe to repeat and must set
    /// both the shown and the hidden case of each element.
    /// </summary>
    private void Setup()
    {
        var state = Free.GetFreeRewardState();
        var offered = FreeRewardsManager.GetRewards();
        UIBuilder.Fill(rewards, offered,
            (cell, reward) => cell.Setup(RewardLooks.GetLook(reward),
                state == FreeRewardState.Collected ? RewardState.Claimed : RewardState.NotReached));
        text.SetLocalisedText(state switch
        {
            FreeRewardState.Ready => Texts.FreeRewardText,
            FreeRewardState.Collected => Texts.FreeRewardLater,
            _ => Texts.FreeRewardInQueue,
        });
        // Only the Ready state shows and enables the button. This also undoes the disabling in
        // OnContinueButton when a claim fails and the reward is still ready.
        continueButtonActive = continueButtonInteractable = state == FreeRewardState.Ready;
        timerObject.SetActive(state == FreeRewardState.Collected);
        timer.Set(Free.GetNextCollectTime(), UITextCountdown.TextUpdateRate.Seconds);

        ShowAdvertRewards();
    }

    /// <summary>
    /// Fills the advert cards and makes room for their panel. A card without a reward entry is
    /// hidden, and the panel is shown if at least one card has a reward.
    /// </summary>
    private void ShowAdvertRewards()
    {
        var hasAdverts = false;
        for (var i = 0; i < adEntries.Length; i++)
        {
            // The click handler runs after the loop, when the shared loop variable equals
            // adEntries.Length. The copy keeps each handler on its own card.
            var index = i;
            var reward = AdvertRewardsManager.TryGetAdvertRewardDataEntry(i)?.rewards.FirstOrDefault();
            var state = AdvertRewards.GetAdRewardState(i);
            adEntries[i].SetActive(reward != null);
            hasAdverts |= reward != null;
            if (reward != null)
                adEntries[i].Setup(RewardLooks.GetLook(reward), state switch
                {
                    AdvertRewardState.Ready => RewardState.Ready,
                    AdvertRewardState.Collected => RewardState.Claimed,
                    _ => RewardState.Locked,
                }, state == AdvertRewardState.Ready ? () => OnWatchButton(adEntries[index]) : null);
        }
        advertPanel.SetActive(hasAdverts);
        // With adverts the dialog grows from 576 to 576 + 116 = 692, and the content ends 116
        // above the bottom, so that the advert panel doesn't cover it.
        _panel.Rect.Height = Height + (hasAdverts ? AdsHeight : 0);
        _dialogContent.Rect.Fill(0, 0, 0, hasAdverts ? AdsHeight : 0);
        resetContainer.SetActive(AdvertRewards.IsResetting());
        resetLabel.Set(AdvertRewards.GetNextRewardResetTime(), UITextCountdown.TextUpdateRate.Seconds);
    }

    private void OnWatchButton(RewardCell card)
    {
        // Blocks a second press while the advert runs. The card is set up again by Setup, either
        // at once when there is no payout or after the reward has flown to the balance.
        card.button.Interactable = false;
        AdvertRewards.WatchAdvertAndClaimReward(payout =>
        {
            if (payout == null)
                Setup();
            else
                payout.FlyToWallet(card.Node, Setup);
        });
    }

    /// <summary>
    /// For other pages: shows the next advert and, if the player watches it
    /// to the end, opens this dialog with its reward and the advert after it.
    /// </summary>
    public static void WatchNextAdvert()
    {
        // Stops if there is no next advert or its reward list is empty; otherwise keeps the first
        // reward for the callback.
        if (AdvertRewards.TryGetNextAdvertRewardDataEntry()?.rewards is not [var reward, ..]) return;
        // Read before the advert starts, because the callback runs later, when the next index may
        // already point to the following advert.
        var next = AdvertRewards.GetNextAdIndex();
        AdvertRewards.WatchAdvertAndClaimReward(payout =>
        {
            if (payout == null || UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>() is not
                { } dialog)
                return;
            // Show draws the cards by their present state, so the card just earned has to be set
            // up after it.
            dialog.Show();
            // An index beyond the last card falls back to that card: with four cards, 5 becomes 3.
            var card = dialog.adEntries[Math.Min(next, Cards - 1)];
            // Shows the earned reward as ready while it flies from the card. Setup then runs at
            // the end and draws the card's real state.
            card.Setup(RewardLooks.GetLook(reward), RewardState.Ready);
            payout.FlyToWallet(card.Node, dialog.Setup);
        });
    }

    /// <summary>
    /// Each countdown is checked only while its container is visible. Once a wait is over, Setup
    /// hides that container again, which keeps the refresh from running on each frame.
    /// </summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        if ((timerObject.IsSelfActive && !Free.IsInCooldown())
            || (resetContainer.Active && !AdvertRewards.IsResetting()))
            Setup();
    }

    public override void OnContinueButton()
    {
        // Disabled before the request, so that a second press can't send another claim while the
        // first is pending.
        continueButtonInteractable = false;
        Free.ClaimFreeReward(payout =>
        {
            if (payout == null)
                Setup();
            else
                payout.FlyToWallet(rewards[0].Node.Parent!, Setup);
        });
    }

    /// <summary>
    /// Leaving leads to the shop: an open store page is only refreshed, while from any other page
    /// the store opens at its Vip segment.
    /// </summary>
    public override void OnBackButton()
    {
        Hide();
        if (UIManager.instance.currentScreen is StoreScreen shop)
            shop.Refresh();
        else
            StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip);
    }
}
