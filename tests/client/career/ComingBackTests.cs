using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>What is given for coming back.</summary>
public class ComingBackTests : InterfaceTest
{
    [Fact]
    public void Todays_present_is_paid_once_and_the_row_goes_on()
    {
        var (game, presents) = (Game.instance, Game.instance.dailyLoginManager);
        Go(UIScreenType.HomeScreen);
        presents.TryCheckStatus(true);
        Assert.True(Until(() => presents.isReadyToClaim && Dialogs.GetDialog<DailyLoginDialogBox>()!.IsActive()));
        var (dialog, money) = (Dialogs.GetDialog<DailyLoginDialogBox>()!, game.financeManager.money);
        var promised = DailyLoginManager.GetRewards().First();
        Assert.Equal(GlobalPlayerReward.RewardType.Money, promised.rewardType);

        dialog.days[0].button.Click();
        dialog.days[0].button.Click();
        Assert.True(Until(() => presents.GetFreeRewardState(0) == RewardLook.Claimed));
        Seconds(4);
        Assert.Equal(money + promised.rewardValue, game.financeManager.money);
        Assert.Equal((false, RewardLook.Ahead), (dialog.days[0].today.ActiveSelf, presents.GetFreeRewardState(1)));
        Assert.False(game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.DailyLogin));
    }
}
