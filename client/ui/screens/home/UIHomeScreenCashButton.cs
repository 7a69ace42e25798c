using Career;

/// <summary>Brings the free reward as soon as it can be had, else the next of the sponsors' cards, where there are any.</summary>
public class UIHomeScreenCashButton : ShopDoorSign
{
    private static RetentionRewardsManager Rewards => Game.instance.retentionRewards;

    /// <summary>Also while the player waits for a race. He can fetch it afterwards.</summary>
    public static bool IsFree => !Rewards.freeRewards.IsInCooldown();

    /// <summary>What the free reward brings in this tier.</summary>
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
