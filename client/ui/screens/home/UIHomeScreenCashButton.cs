using Career;

/// <summary>The free reward as soon as it can be had, else the next of the sponsors' cards, where there are any.</summary>
public class UIHomeScreenCashButton : ShopDoorSign
{
    public bool UpdateState()
    {
        var rewards = Game.instance.retentionRewards;
        if (rewards.freeRewards.GetFreeRewardState() != FreeRewardState.Ready)
        {
            Say("cash", Theme.Good, Localisation.Localise(Texts.WatchSponsor), OpenRewards);
            return rewards.adRewards.CanWatchAdvert();
        }
        var amounts = FreeRewardsManager.GetRewards().Select(static reward => reward.rewardType == GlobalPlayerReward.RewardType.Money
            ? ChampionshipLooks.Money(reward.rewardValue, won: true) : $"{UIConstants.TOKEN_ICON} +{reward.rewardValue}");
        Say("cash", Theme.Good, string.Join("  ", amounts), OpenRewards);
        return true;
    }

    private static void OpenRewards() => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show();
}
