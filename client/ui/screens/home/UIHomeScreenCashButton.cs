using Career;

/// <summary>
/// The button to the free reward. While there is none, it plays an advert, for which the player also gets a reward.
/// </summary>
public class UIHomeScreenCashButton : HomeScreenShopButton
{
    private static RetentionRewardsManager Rewards => Game.instance.retentionRewards;

    /// <summary>
    /// Whether a free reward is ready. Also true while the player
    /// waits for a race, although he can only collect it afterwards.
    /// </summary>
    public static bool HasFreeReward => !Rewards.freeRewards.IsInCooldown();

    /// <summary>A text on what the free reward contains in the player's tier.</summary>
    public static string GetRewardText() => string.Join("  ", FreeRewardsManager.GetRewards().Select(Amount));

    public static string Amount(GlobalPlayerReward reward) => reward.rewardType == GlobalPlayerReward.RewardType.Money
        ? GameUtility.Cash(reward.rewardValue, isGain: true)
        : $"{UIConstants.TOKEN_ICON} +{reward.rewardValue}";

    public bool UpdateState()
    {
        if (HasFreeReward)
            ShowOffer("cash", Theme.Good, Texts.FreeMoney, OpenRewards);
        else
            ShowOffer("play", Theme.Good, Texts.WatchSponsor, RetentionRewardsDialogBox.WatchNextAdvert);
        return HasFreeReward || Rewards.adRewards.CanWatchAdvert();
    }

    private static void OpenRewards() =>
        UIManager.instance.dialogBoxManager.GetDialog<RetentionRewardsDialogBox>()?.Show();
}
