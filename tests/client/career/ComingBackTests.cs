/*
 * Makes the daily present due by moving the player's last login day back by one in the backend,
 * then claims it through the dialog and checks the wallet, the claimed day and the next one.
 */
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
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.Change(MultiplayerClient.instance.data.mPlayfabPlayerID,
            call => call.Player.Get<Backend.RetentionFunctions.DailyLogin>("$dailyLogin").LastDay--);
        presents.TryCheckStatus(true);
        Assert.True(Until(() => presents.isReadyToClaim && Dialogs.GetDialog<DailyLoginDialogBox>()!.IsActive()));
        var (dialog, today) = (Dialogs.GetDialog<DailyLoginDialogBox>()!, presents.GetDailyLoginCheckStatusResult()!.currentDailyIndex);
        var promised = DailyLoginManager.GetRewards().ElementAt(today);
        // Read before the click, because the balance must rise by exactly rewardValue.
        var before = game.financeManager.Get((CurrencyType)promised.rewardType);

        // The second click follows before the test waits for the first claim; it must not pay
        // again.
        dialog.days[today].button.Click();
        dialog.days[today].button.Click();
        Assert.True(Until(() => presents.GetFreeRewardState(today) == RewardLook.Claimed));
        // Gives a late second payment time to show up in the balance.
        Seconds(4);
        Assert.Equal(before + promised.rewardValue, game.financeManager.Get((CurrencyType)promised.rewardType));
        Assert.Equal((false, RewardLook.Ahead), (dialog.days[today].today.ActiveSelf, presents.GetFreeRewardState(today + 1)));
        Assert.False(game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.DailyLogin));
    }
}
