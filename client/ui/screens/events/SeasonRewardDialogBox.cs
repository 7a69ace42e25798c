using Career;

/// <summary>The week is over: the player's place, where it leads, and its prize.</summary>
public class SeasonRewardDialogBox : UIDialogBox
{
    public RewardCell[] rewards;
    public Label leaguePositionLabel, leagueBracketLabel, globalPositionLabel, moveLabel;
    public Icon leagueSign;

    private const int Most = 2;

    private static EndSeasonRewards Season => Game.instance.endSeasonRewards;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar) = (true, false);
        dialog.Panel.Icon(out leagueSign, "trophy", 72).Along(72, 32).Loose();
        dialog.Panel.Text(out leagueBracketLabel, "", Cut.NameL, align: Align.Centre).Along(28, 112, 24, 24).Loose();
        dialog.Panel.Row(row => rewards = row.Many<RewardCell>(Most), 16, Align.Centre).Along(130, 156, 24, 24).Loose();
        dialog.Content.Space(276);
        dialog.Title(out leaguePositionLabel, centred: true);
        dialog.Content.Text(out globalPositionLabel, "", Cut.Text, Ink.Soft, Align.Centre).Tall(24);
        dialog.Content.Text(out moveLabel, "", Cut.NameS, Ink.Good, Align.Centre).Tall(24);
        dialog.Action(out continueButton, Texts.Collect);
    });

    public bool Show()
    {
        var results = Season.results;
        if (results.RewardsToCollect != EndSeasonRewardsStatus.Available || !Enum.TryParse<LeaderboardTier>(results.PlayerLeagueTier, out var league)) return false;
        var prize = Leaderboards.FindLeagueReward(league, Season.playerLeaguePercPosition);
        var famous = Leaderboards.GetRewards("GlobalPos").FirstOrDefault(entry => entry.positionAbs == results.PlayerGlobalPosition - 1);
        var (money, tokens) = (prize?.money ?? 0, (prize?.paddockTokens ?? 0) + (famous?.paddockTokens ?? 0));
        var look = Leaderboards.LookOf(league);
        leagueSign.Color = look.Metal;
        leagueBracketLabel.Say(look.Name);
        rewards[0].SetActive(money > 0);
        rewards[0].Setup(RewardFaces.Currency(CurrencyType.Money, money), RewardLook.Ahead);
        rewards[1].SetActive(tokens > 0);
        rewards[1].Setup(RewardFaces.Currency(CurrencyType.Tokens, tokens), RewardLook.Ahead);
        leaguePositionLabel.Say(Texts.SeasonPlace, results.PlayerLeaguePosition);
        globalPositionLabel.Say(Texts.SeasonPlaceWorld, results.PlayerGlobalPosition);
        moveLabel.Say(prize?.action switch { LeaderboardRewardAction.Promote => Texts.SeasonMovesUp, LeaderboardRewardAction.Demote => Texts.SeasonMovesDown, _ => "" });
        moveLabel.Color = prize?.action == LeaderboardRewardAction.Demote ? Theme.Bad : Theme.Good;
        continueButtonInteractable = true;
        Open();
        return true;
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        Season.CollectSeasonEndAwards((payout, granted) =>
        {
            if (payout == null || granted == null) Close();
            else payout.Fly((rewards[0].Node.ActiveSelf ? rewards[0] : rewards[1]).Node, () => ShowLooks(granted));
        });
    }

    /// <summary>What the season has brought for the profile has a page of its own.</summary>
    private void ShowLooks(EndSeasonCosmeticRewards granted)
    {
        Hide();
        if (UIManager.instance.dialogBoxManager.GetDialog<CosmeticAwardedDialogBox>()?.Show(granted) != true) Game.instance.popupNotificationQueue.ShowNextNotification();
    }

    private void Close()
    {
        Hide();
        Game.instance.popupNotificationQueue.ShowNextNotification();
    }
}
