using Career;

/// <summary>Leads to the free reward or, while there is none, to an advert that pays one.</summary>
public class UIHomeScreenCashButton : ShopDoorSign
{
    private static RetentionRewardsManager Rewards => Game.instance.retentionRewards;

    /// <summary>Whether there is a free reward. The player can collect it after the race if he is waiting for one.</summary>
    public static bool IsFree => !Rewards.freeRewards.IsInCooldown();

    /// <summary>A text on what the free reward contains in the player's tier.</summary>
    public static string Amounts() => string.Join("  ", FreeRewardsManager.GetRewards().Select(Amount));

    public static string Amount(GlobalPlayerReward reward) => reward.rewardType == GlobalPlayerReward.RewardType.Money
        ? GameUtility.Cash(reward.rewardValue, won: true) : $"{UIConstants.TOKEN_ICON} +{reward.rewardValue}";

    public bool UpdateState()
    {
        if (IsFree) Say("cash", Theme.Good, Texts.FreeMoney, OpenRewards);
        else Say("play", Theme.Good, Texts.WatchSponsor, RetentionRewardsDialogBox.Watch);
        return IsFree || Rewards.adRewards.CanWatchAdvert();
    }

    private static void OpenRewards() => UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show();
}
