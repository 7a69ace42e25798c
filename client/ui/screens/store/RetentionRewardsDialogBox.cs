/// <summary>The free reward: what it brings, and either its button or the time until the next one.</summary>
public class RetentionRewardsDialogBox : UIDialogBox
{
    public RewardCell[] rewards;
    public Label text;
    public UITextCountdown timer;
    public Node timerObject, adPart;
    public Button adButton, storeButton;
    public Icon adSign;
    public Label adReward;

    private const int Most = 2;

    /// <summary>Room that a sponsor's card takes when there is one.</summary>
    private Node _gap;

    private static AdvertRewardsManager Cards => Game.instance.retentionRewards.adRewards;
    private static FreeRewardsManager Free => Game.instance.retentionRewards.freeRewards;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar) = (true, false);
        dialog.Close(out var close);
        backButtons = [close];
        dialog.Panel.Row(row => rewards = row.Many<RewardCell>(Most), 16, Align.Centre).Along(140, 96, 24, 24).Loose();
        dialog.Content.Space(248);
        dialog.Content.Row(_ => { }).Tall(28).As(out _gap);
        dialog.Title(Texts.FreeRewardTitle, centred: true);
        dialog.Body(out text);
        text.Horizontal = Align.Centre;
        dialog.Content.Row(part =>
        {
            part.Icon(out adSign, "token", 24);
            part.Text(out adReward, "", Cut.NameL);
            part.Button(out adButton, Texts.WatchSponsor).Grow();
        }, 8).Tall(48).As(out adPart);
        dialog.Action(out continueButton, Texts.Collect);
        adButton.Clicked.Wire(OnWatch);
        dialog.Panel.Row(row =>
        {
            row.Icon("clock", 22, Ink.Soft);
            row.Text(out var left, "", Cut.LiveL);
            timer = left.Node.Add<UITextCountdown>();
            timer.text = left;
        }, 10, Align.Centre).AlongFoot(48, 16, 24, 24).Loose().As(out timerObject);
        dialog.Panel.Button(out storeButton, Texts.Store, "store").AlongFoot(48, 72, 24, 24).Loose();
        storeButton.Clicked.Wire(() =>
        {
            Hide();
            UIManager.instance.ChangeScreen(UIScreenType.StoreScreen);
        });
    });

    public void Show()
    {
        Setup();
        Open();
    }

    private void Setup()
    {
        var (state, offered) = (Free.GetFreeRewardState(), FreeRewardsManager.GetRewards());
        Ui.Fill(rewards, offered, (face, reward) => face.Setup(RewardFaces.Of(reward), state == FreeRewardState.Collected ? RewardLook.Claimed : RewardLook.Ahead));
        text.Say(state switch
        {
            FreeRewardState.Ready => Texts.FreeRewardText,
            FreeRewardState.Collected => Texts.FreeRewardLater,
            _ => Texts.FreeRewardInQueue,
        });
        continueButtonActive = continueButtonInteractable = state == FreeRewardState.Ready;
        timerObject.SetActive(state == FreeRewardState.Collected);
        timer.Set(Free.GetCollectTime(), UITextCountdown.TextUpdateRate.Seconds);

        var next = Cards.TryGetNextAdvertRewardDataEntry()?.rewards.FirstOrDefault();
        adPart.SetActive(next != null);

        // Home's door to the shop opened this first.
        storeButton.SetActive(next == null && state == FreeRewardState.Collected && UIManager.instance.currentScreen is HomeScreen);
        _gap.SetActive(next == null);
        if (next != null)
        {
            var face = RewardFaces.Of(next);
            (adSign.Name, adSign.Color, adReward.Text) = (face.Sign, face.Colour, $"+{face.Value}");
        }
        adButton.Interactable = Cards.CanWatchAdvert();
    }

    private void OnWatch()
    {
        adButton.Interactable = false;
        Cards.WatchAndClaim(payout =>
        {
            if (payout == null) Setup();
            else payout.Fly(adReward.Node, Setup);
        });
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (timerObject.ActiveSelf && !Free.IsInCooldown()) Setup();
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        Free.ClaimFreeReward(payout =>
        {
            if (payout == null) Setup();
            else payout.Fly(rewards[0].Node, Setup);
        });
    }

    public override void OnBackButton()
    {
        Hide();
        if (UIManager.instance.currentScreen is StoreScreen shop) shop.Refresh();
    }
}
