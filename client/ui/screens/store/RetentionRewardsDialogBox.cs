/// <summary>
/// The free reward: what it brings, and either the button to collect it or the time
/// until the next one. Below it are the rewards for watching adverts, if there are any.
/// </summary>
public class RetentionRewardsDialogBox : UIDialogBox
{
    public RewardCell[] rewards;
    public Label text;
    public UITextCountdown timer;
    public Node timerObject, adPart, resetContainer;
    public RewardCell[] adEntries;
    public UITextCountdown resetLabel;

    private const int Max = 2, Cards = 4;
    private const float Height = 576, AdsHeight = 116;
    private Node mBox = null!, mContent = null!;

    private static AdvertRewardsManager Adverts => Game.instance.retentionRewards.adRewards;
    private static FreeRewardsManager Free => Game.instance.retentionRewards.freeRewards;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar) = (true, false);
        dialog.Close(out var close);
        backButtons = [close];
        (mBox, mContent) = (dialog.Panel.Node, dialog.Content.Node);
        dialog.Panel.Row(row => rewards = row.Many<RewardCell>(Max), 16, Align.Centre).AlongTop(140, 96, 24, 24).IgnoreLayout();
        dialog.Content.Space(276);
        dialog.Title(Texts.FreeRewardTitle, centred: true);
        dialog.Body(out text);
        dialog.Action(out continueButton, Texts.Collect);
        dialog.Content.Row(row =>
        {
            row.Icon("clock", 22, TextColour.Soft);
            row.Text(out _, "", TextStyles.LiveL).With(out timer);
        }, 10, Align.Centre).AlongBottom(48, 24, 24, 24).IgnoreLayout().As(out timerObject);
        dialog.Panel.Box(ads =>
        {
            ads.TextLine(Texts.SponsorsCards, TextColour.Bone).At(0, 8, 200, 23);
            ads.Row(row =>
            {
                row.Icon("clock", 16, TextColour.Soft);
                row.Text(out _, "", TextStyles.LiveS).With(out resetLabel);
            }, 6, Align.End).Right(0, 8, 140, 23).As(out resetContainer);
            ads.Row(row => adEntries = row.Many<RewardCell>(Cards), 8).Fill(0, 36);
        }).AlongBottom(AdsHeight, 20, 24, 24).IgnoreLayout().As(out adPart);
        foreach (var card in adEntries) card.Node.Rect.Size = new(76, AdsHeight - 36);
    });

    public void Show()
    {
        Setup();
        Open();
    }

    private void Setup()
    {
        var (state, offered) = (Free.GetFreeRewardState(), FreeRewardsManager.GetRewards());
        Ui.Fill(rewards, offered, (face, reward) => face.Setup(RewardFaces.Of(reward), state == FreeRewardState.Collected ? RewardState.Claimed : RewardState.Ahead));
        text.SetLocalisedText(state switch
        {
            FreeRewardState.Ready => Texts.FreeRewardText,
            FreeRewardState.Collected => Texts.FreeRewardLater,
            _ => Texts.FreeRewardInQueue,
        });
        continueButtonActive = continueButtonInteractable = state == FreeRewardState.Ready;
        timerObject.SetActive(state == FreeRewardState.Collected);
        timer.Set(Free.GetCollectTime(), UITextCountdown.TextUpdateRate.Seconds);

        ShowAdverts();
    }

    private void ShowAdverts()
    {
        var any = false;
        for (var i = 0; i < adEntries.Length; i++)
        {
            var (at, reward, state) = (i, AdvertRewardsManager.TryGetAdvertRewardDataEntry(i)?.rewards.FirstOrDefault(), Adverts.GetAdRewardState(i));
            adEntries[i].SetActive(reward != null);
            any |= reward != null;
            if (reward != null) adEntries[i].Setup(RewardFaces.Of(reward), state switch
            {
                AdvertRewardState.Ready => RewardState.Ready,
                AdvertRewardState.Collected => RewardState.Claimed,
                _ => RewardState.Locked,
            }, state == AdvertRewardState.Ready ? () => OnWatch(adEntries[at]) : null);
        }
        adPart.SetActive(any);
        mBox.Rect.Height = Height + (any ? AdsHeight : 0);
        mContent.Rect.Fill(0, 0, 0, any ? AdsHeight : 0);
        resetContainer.SetActive(Adverts.IsResetting());
        resetLabel.Set(Adverts.GetResetTime(), UITextCountdown.TextUpdateRate.Seconds);
    }

    private void OnWatch(RewardCell card)
    {
        card.button.Interactable = false;
        Adverts.WatchAndClaim(payout =>
        {
            if (payout == null) Setup();
            else payout.Fly(card.Node, Setup);
        });
    }

    /// <summary>
    /// For other pages: shows the next advert and, if the player watches it
    /// to the end, opens this dialog with its reward and the advert after it.
    /// </summary>
    public static void Watch()
    {
        if (Adverts.TryGetNextAdvertRewardDataEntry()?.rewards is not [var reward, ..]) return;
        var next = Adverts.GetNextAdIndex();
        Adverts.WatchAndClaim(payout =>
        {
            if (payout == null || UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>() is not { } dialog) return;
            dialog.Show();
            var card = dialog.adEntries[Math.Min(next, Cards - 1)];
            card.Setup(RewardFaces.Of(reward), RewardState.Ready);
            payout.Fly(card.Node, dialog.Setup);
        });
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (timerObject.ActiveSelf && !Free.IsInCooldown() || resetContainer.Active && !Adverts.IsResetting()) Setup();
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        Free.ClaimFreeReward(payout =>
        {
            if (payout == null) Setup();
            else payout.Fly(rewards[0].Node.Parent!, Setup);
        });
    }

    public override void OnBackButton()
    {
        Hide();
        if (UIManager.instance.currentScreen is StoreScreen shop) shop.Refresh();
        else StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip);
    }
}
