using Career;
using Tests.Interface;
using Notification = PopupNotificationQueue.NotificationType;

namespace Tests.CareerPages;

/// <summary>The rewards and messages that players get when they come back to the game.</summary>
public class ReturningPlayerTests : InterfaceTest
{
    [Fact]
    public void Todays_present_is_paid_once_and_the_row_goes_on()
    {
        var (game, presents) = (Game.instance, Game.instance.dailyLoginManager);
        OpenScreen(UIScreenType.HomeScreen);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            call => call.Player.Get<Backend.RewardFunctions.DailyLogin>("$dailyLogin").LastDay--);
        presents.TryCheckStatus(true);
        Assert.True(RunUntil(() => presents.isReadyToClaim && Dialogs.GetDialog<DailyLoginDialogBox>()!.IsActive()));
        var (dialog, today) = (Dialogs.GetDialog<DailyLoginDialogBox>()!, presents.GetDailyLoginCheckStatusResult()!.currentDailyIndex);
        var promised = DailyLoginManager.GetReward(today)!;
        var before = game.financeManager.Get((CurrencyType)promised.rewardType);

        dialog.days[today].button.Click();
        dialog.days[today].button.Click();
        Assert.True(RunUntil(() => presents.GetFreeRewardState(today) == DailyLoginFreeRewardState.Complete));
        RunSeconds(4);
        Assert.Equal(before + promised.rewardValue, game.financeManager.Get((CurrencyType)promised.rewardType));
        Assert.Equal((false, DailyLoginFreeRewardState.Locked), (dialog.days[today].today.ActiveSelf, presents.GetFreeRewardState(today + 1)));
        Assert.False(game.popupNotificationQueue.IsNotificationInQueue(Notification.DailyLogin));
    }

    [Fact]
    public void A_present_to_those_who_were_here_before_it_is_paid_once()
    {
        var game = Game.instance;
        OpenScreen(UIScreenType.HomeScreen);
        Run.Account.Arrange(call => call.Player.Get<List<string>>(UserDataManager.DEVELOPER_GIFTS).Clear());
        game.userDataManager.SetDevGifts([]);
        game.OnBootFinish();
        var present = Dialogs.GetDialog<GlobalRefundDialogBox>()!;
        Assert.True(RunUntil(present.IsActive));
        var before = game.financeManager.money;

        present.OnContinueButton();
        Assert.True(RunUntil(() => !present.IsActive()));
        Assert.Equal(before + game.titleDataManager.balanceDataTable.refundAmount, game.financeManager.money);
        game.OnBootFinish();
        Assert.False(game.popupNotificationQueue.IsNotificationInQueue(Notification.DeveloperGift) || RunUntil(present.IsActive));
    }

    [Fact]
    public void What_weighs_more_is_told_first_whichever_answer_comes_first()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var queue = Game.instance.popupNotificationQueue;
        RunSeconds(1);
        var (quick, slow) = (queue.Expect(), queue.Expect());
        queue.AddNotificationToQueue(Notification.PartsMigrated);
        quick();
        RunSeconds(1);
        Assert.False(Dialogs.IsDialogOpen());

        queue.AddNotificationToQueue(Notification.UpdateStrategyReset);
        slow();
        foreach (var title in new[] { "KRD_Frontend_10008962", "KRD_Frontend_10009380" })
        {
            Assert.True(RunUntil(() => Dialogs.GetDialog<GenericConfirmationDialogBox>() is { } notice && notice.IsActive() && notice.title.Text == Localisation.Localise(title)));
            Dialogs.OnContinueButton();
        }
        Assert.False(Dialogs.IsDialogOpen());
    }

    /// <summary>
    /// Messages that arrive while the game waits for the backend are shown right after the reply.
    /// This happens when the player joins a championship, because press questions follow from it.
    /// </summary>
    [Fact]
    public void What_comes_while_the_backend_is_asked_is_told_right_after()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var isAsking = true;
        TalkingToPlayfabDialogBox.ShowWhile(() => isAsking);
        RunSeconds(1);
        Game.instance.popupNotificationQueue.AddNotificationToQueue(Notification.PartsMigrated);
        isAsking = false;
        Assert.True(RunUntil(Dialogs.GetDialog<GenericConfirmationDialogBox>()!.IsActive));
        Dialogs.OnContinueButton();
    }

    [Fact]
    public void Nothing_is_told_to_who_waits_for_a_race()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var (game, notice) = (Game.instance, Dialogs.GetDialog<GenericConfirmationDialogBox>()!);
        game.raceQueueManager.AddToQueue();
        game.popupNotificationQueue.AddNotificationToQueue(Notification.PartsMigrated);
        RunSeconds(1);
        Assert.False(notice.IsActive());
        game.raceQueueManager.RemoveFromQueue(isQuitting: true);
        Assert.True(RunUntil(notice.IsActive));
        Dialogs.OnContinueButton();
    }

    [Fact]
    public void What_a_race_closes_unread_is_told_after_it_and_only_at_home()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var (queue, notice) = (Game.instance.popupNotificationQueue, Dialogs.GetDialog<GenericConfirmationDialogBox>()!);
        queue.AddNotificationToQueue(Notification.PartsMigrated);
        Assert.True(RunUntil(notice.IsActive));
        queue.TakeBack();
        Dialogs.HideAll(true);

        OpenScreen(UIScreenType.LeaderboardScreen);
        RunSeconds(1);
        Assert.False(notice.IsActive());
        OpenScreen(UIScreenType.HomeScreen);
        Assert.True(RunUntil(notice.IsActive));
        Dialogs.OnContinueButton();
        RunSeconds(1);
        Assert.False(Dialogs.IsDialogOpen());
    }

    [Fact]
    public void Everything_that_waits_is_told_one_after_the_other()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var isAsking = true;
        TalkingToPlayfabDialogBox.ShowWhile(() => isAsking);
        foreach (var type in new[] { Notification.RWFAvailable, Notification.UpdateEngineReset, Notification.UpdateEngineReset, Notification.DeveloperGift }) Game.instance.popupNotificationQueue.AddNotificationToQueue(type);
        isAsking = false;
        Run.World.Frame();
        foreach (var type in new[] { typeof(GlobalRefundDialogBox), typeof(GenericConfirmationDialogBox), typeof(GenericConfirmationDialogBox), typeof(FriendsUnlockedDialogBox) })
        {
            Assert.True(RunUntil(() => Dialogs.IsDialogOpen()));
            Assert.Equal(type, Assert.Single(Dialogs.openDialogs).GetType());
            Dialogs.openDialogs[0].Hide();
        }
        RunSeconds(1);
        Assert.False(Dialogs.IsDialogOpen());
    }

    /// <summary>
    /// No message opens while the player presses the mouse button. Otherwise the
    /// second click of a double-click would close a message that he hasn't seen.
    /// </summary>
    [Fact]
    public void Nothing_comes_up_under_a_press()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var (queue, notice) = (Game.instance.popupNotificationQueue, Dialogs.GetDialog<GenericConfirmationDialogBox>()!);
        queue.AddNotificationToQueue(Notification.PartsMigrated);
        queue.AddNotificationToQueue(Notification.UpdateEngineReset);
        Assert.True(RunUntil(notice.IsActive));
        RunSeconds(1);
        Assert.True(Run.World.Click(notice.continueButton!.Node));
        RunSeconds(.2f);
        Assert.False(notice.IsActive());
        Assert.True(RunUntil(notice.IsActive));
        Dialogs.OnContinueButton();
    }

    [Fact]
    public void At_most_three_computer_teams_show_a_picture_and_each_its_own()
    {
        var (profiles, random) = (PlayerProfileManager.Load(), new Random(1));
        for (var race = 0; race < 2; race++)
        {
            var known = profiles.AssignProfileImage("Avatar_4");
            var pictures = Enumerable.Range(0, 60).Select(_ => profiles.AssignProfileImage(random)).OfType<Engine.Sprite>().Append(known).ToArray();
            Assert.Equal(3, pictures.Distinct().Count());
            Assert.Equal(3, pictures.Length);
            Assert.NotNull(known);
            profiles.ReturnAllProfileImages();
        }
        Assert.Null(profiles.AssignProfileImage("Nobody"));
    }

    /// <summary>The player is in series 2, and has read all news that is more than a minute old.</summary>
    [Theory]
    [InlineData(-30, "{}", true, true)]
    [InlineData(-90, "{}", false, true)]
    [InlineData(60, "{}", false, false)]
    [InlineData(-30, """{"Tier":3}""", false, false)]
    [InlineData(-30, """{"Tier":2,"HomeScreen":true}""", true, true)]
    [InlineData(-30, """{"Version":"1999.1.0"}""", false, false)]
    [InlineData(-30, """{"ExpiryTime":"2001-01-01T00:00:00Z"}""", false, false)]
    [InlineData(-30, """{"ExpiryTime":"some day"}""", true, true)]
    [InlineData(-30, "no body at all", false, false)]
    public void News_reaches_whom_it_is_meant_for_once(int seconds, string body, bool atStart, bool whenAsked)
    {
        var (news, now) = (new NewsManager(), ServerTime.GetCurrentServerTime());
        news.SetRead(now.AddSeconds(-60));
        var item = new TitleNewsItem { Timestamp = now.AddSeconds(seconds), Body = body };
        Assert.Equal((atStart, whenAsked), (news.IsNewItemValid(item, out _, false), news.IsNewItemValid(item, out _, true)));
    }

    /// <summary>
    /// If the machine sleeps while the game asks for the time, its clock must still be right afterwards.
    /// Otherwise every timer would be wrong until the next start, by as long as the machine slept.
    /// </summary>
    [Fact]
    public void A_machine_that_sleeps_while_the_game_asks_for_the_time_doesnt_set_the_clocks_apart()
    {
        ServerTime.GetServerTime();
        Services.Current.Clock.Move(TimeSpan.FromMinutes(17));
        Assert.True(RunUntil(() => ServerTime.isReady));
        Assert.InRange(ServerTime.GetServerTimeOffset().Duration().TotalSeconds, 0, 1);
    }
}
