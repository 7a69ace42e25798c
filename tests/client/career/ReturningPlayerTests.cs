/*
 * Plays a running game through its user interface and checks which rewards are paid, which
 * messages open and when. Most tests open the home screen first, then put notifications into the
 * game's popup queue or call the managers directly. Nothing moves on between the steps of a test
 * until frames are run, so RunSeconds and RunUntil decide when queued work can happen. Checks that
 * something stays closed therefore run for a while before they look. The last tests need no screen
 * and call the profile, news and clock code directly.
 */
using Career;
using Tests.Interface;
using Notification = PopupNotificationQueue.NotificationType;

namespace Tests.CareerPages;

/// <summary>The rewards and messages that players get when they come back to the game.</summary>
public class ReturningPlayerTests : InterfaceTest
{
    [Fact]
    public void The_daily_reward_is_paid_once_and_the_next_one_stays_locked()
    {
        var game = Game.instance;
        var dailyRewardManager = Game.instance.dailyLoginManager;
        // Lowering LastDay in the stored account makes a new daily reward due without moving the
        // clock. The edit has to come before the status check, because the check is what brings
        // the change to the game.
        OpenScreen(UIScreenType.HomeScreen);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => account.Player.Get(Backend.PrivateDataKeys.LoginCalendar).LastDay--);
        dailyRewardManager.TryCheckStatus(true);
        Assert.True(RunUntil(() =>
            dailyRewardManager.isReadyToClaim && Dialogs.GetDialog<DailyLoginDialogBox>()!.IsActive()));
        var dialog = Dialogs.GetDialog<DailyLoginDialogBox>()!;
        // The index and the balance are read before the click, since claiming changes both the
        // state of the day and the money. The balance is that of the reward's own currency, which
        // differs from day to day.
        var today = dailyRewardManager.GetDailyLoginCheckStatusResult()!.currentDailyIndex;
        var expectedReward = DailyLoginManager.GetReward(today)!;
        var previousBalance = game.financeManager.Get((CurrencyType)expectedReward.rewardType);

        // No frame runs between the two clicks, so the second one comes before the first claim can
        // have been completed.
        dialog.days[today].button.Click();
        dialog.days[today].button.Click();
        Assert.True(RunUntil(() => dailyRewardManager.GetFreeRewardState(today) == DailyLoginFreeRewardState.Complete));
        // The state is already Complete here. The extra seconds give a second payment time to
        // arrive, which would make the balance too high in the next check.
        RunSeconds(4);
        Assert.Equal(previousBalance + expectedReward.rewardValue,
            game.financeManager.Get((CurrencyType)expectedReward.rewardType));
        Assert.Equal((false, DailyLoginFreeRewardState.Locked),
            (dialog.days[today].today.IsSelfActive, dailyRewardManager.GetFreeRewardState(today + 1)));
        Assert.False(game.popupNotificationQueue.IsNotificationInQueue(Notification.DailyLogin));
    }

    [Fact]
    public void A_gift_for_existing_players_is_paid_once()
    {
        // The gift is offered again only if neither side remembers it, so the list is emptied in
        // the stored account and then in the game's own copy. OnBootFinish is called by hand to
        // repeat the check without a restart.
        var game = Game.instance;
        OpenScreen(UIScreenType.HomeScreen);
        Run.SampleAccount.EditAccountInBackend(account =>
            account.Player.Get(PlayerDataKeys.DEVELOPER_GIFTS).Clear());
        game.userDataManager.SetDevGifts([]);
        game.OnBootFinish();
        var giftDialog = Dialogs.GetDialog<GlobalRefundDialogBox>()!;
        Assert.True(RunUntil(giftDialog.IsActive));
        // Read while the dialog is open, so the difference measured below is what pressing the
        // button pays.
        var previousMoney = game.financeManager.money;

        giftDialog.OnContinueButton();
        Assert.True(RunUntil(() => !giftDialog.IsActive()));
        Assert.Equal(previousMoney + game.titleDataManager.balanceDataTable.refundAmount, game.financeManager.money);
        game.OnBootFinish();
        // RunUntil gives false if the dialog doesn't open in time, so the second half also waits
        // for a late gift. It is skipped if the notification is already in the queue.
        Assert.False(game.popupNotificationQueue.IsNotificationInQueue(Notification.DeveloperGift)
            || RunUntil(giftDialog.IsActive));
    }

    [Fact]
    public void The_most_important_message_is_shown_first_in_whichever_order_replies_arrive()
    {
        OpenScreen(UIScreenType.HomeScreen);
        var queue = Game.instance.popupNotificationQueue;
        RunSeconds(1);
        // Each call holds the queue separately. After the first release one hold is left, so the
        // message added in between must still not open.
        var releaseFirstHold = queue.PauseAndGetResumeAction();
        var releaseSecondHold = queue.PauseAndGetResumeAction();
        queue.AddNotificationToQueue(Notification.PartsMigrated);
        releaseFirstHold();
        RunSeconds(1);
        Assert.False(Dialogs.IsDialogOpen());

        // The second message joins while the queue is still held, so both are waiting when the
        // last hold ends and the queue has to choose between them.
        queue.AddNotificationToQueue(Notification.UpdateStrategyReset);
        releaseSecondHold();
        // Both messages use the same dialog class, so only the title shows which of them is open.
        foreach (var title in new[] { "KRD_Frontend_10008962", "KRD_Frontend_10009380" })
        {
            Assert.True(RunUntil(() => Dialogs.GetDialog<GenericConfirmationDialogBox>() is { } messageDialog
                && messageDialog.IsActive() && messageDialog.title.Text == Localisation.Localise(title)));
            Dialogs.OnContinueButton();
        }
        Assert.False(Dialogs.IsDialogOpen());
    }

    /// <summary>
    /// For example, when the player joins a championship, the message about a
    /// press interview arrives while the game still waits for the backend.
    /// </summary>
    [Fact]
    public void A_message_that_arrives_during_a_backend_request_is_shown_right_after_it()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        // The waiting dialog is tied to this variable through the lambda. Setting it to false
        // later ends the wait, like a reply from the backend.
        var isWaitingForBackend = true;
        TalkingToPlayfabDialogBox.ShowWhile(() => isWaitingForBackend);
        RunSeconds(1);
        Game.instance.popupNotificationQueue.AddNotificationToQueue(Notification.PartsMigrated);
        isWaitingForBackend = false;
        Assert.True(RunUntil(Dialogs.GetDialog<GenericConfirmationDialogBox>()!.IsActive));
        Dialogs.OnContinueButton();
    }

    [Fact]
    public void No_message_opens_while_the_player_waits_for_a_race()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var game = Game.instance;
        var messageDialog = Dialogs.GetDialog<GenericConfirmationDialogBox>()!;
        // Waiting for a race must hold back the message without losing it: it stays closed for a
        // second, then opens once the player has left the race queue.
        game.raceQueueManager.AddToQueue();
        game.popupNotificationQueue.AddNotificationToQueue(Notification.PartsMigrated);
        RunSeconds(1);
        Assert.False(messageDialog.IsActive());
        game.raceQueueManager.RemoveFromQueue(isQuitting: true);
        Assert.True(RunUntil(messageDialog.IsActive));
        Dialogs.OnContinueButton();
    }

    [Fact]
    public void A_message_that_disappeared_unread_when_a_race_started_reappears_only_on_the_home_screen()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var queue = Game.instance.popupNotificationQueue;
        var messageDialog = Dialogs.GetDialog<GenericConfirmationDialogBox>()!;
        queue.AddNotificationToQueue(Notification.PartsMigrated);
        Assert.True(RunUntil(messageDialog.IsActive));
        // These two calls stand in for the start of a race: the shown message goes back into the
        // queue, then the dialogs close without any button being pressed.
        queue.RequeueShownNotification();
        Dialogs.HideAll(true);

        OpenScreen(UIScreenType.LeaderboardScreen);
        RunSeconds(1);
        Assert.False(messageDialog.IsActive());
        OpenScreen(UIScreenType.HomeScreen);
        Assert.True(RunUntil(messageDialog.IsActive));
        Dialogs.OnContinueButton();
        // Once the player has pressed the button, the message must not return a second time.
        RunSeconds(1);
        Assert.False(Dialogs.IsDialogOpen());
    }

    /// <summary>The question whether the game may record how it is played, for example.</summary>
    [Theory]
    [InlineData(0, false)]
    [InlineData(1, true)]
    public void A_question_that_can_wait_comes_after_the_first_race_in_a_championship(int races, bool isAsked)
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var progress = Game.instance.player.playerChampionshipData;
        // The number of results decides whether the question is asked: 0 races give an empty list
        // and no question, 1 race gives a list with one result and the question.
        progress.data!.Results[progress.currentChampionship!.IDString] = [.. Enumerable.Repeat(25, races)];
        var wasAsked = false;
        Game.instance.popupNotificationQueue.OnHomeScreenOpened(() => wasAsked = true);
        RunSeconds(1);
        Assert.Equal(isAsked, wasAsked);
    }

    [Fact]
    public void Waiting_notifications_open_one_after_the_other()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var isWaitingForBackend = true;
        TalkingToPlayfabDialogBox.ShowWhile(() => isWaitingForBackend);
        // The order of arrival differs from the order expected below: the gift is added last but
        // opens first, and RWFAvailable is added first but opens last. The engine message is added
        // twice and must open twice, so duplicates aren't merged.
        foreach (var type in new[]
            {
                Notification.RWFAvailable, Notification.UpdateEngineReset, Notification.UpdateEngineReset,
                Notification.DeveloperGift
            })
            Game.instance.popupNotificationQueue.AddNotificationToQueue(type);
        isWaitingForBackend = false;
        Run.World.RunFrame();
        foreach (var type in new[]
            {
                typeof(GlobalRefundDialogBox), typeof(GenericConfirmationDialogBox),
                typeof(GenericConfirmationDialogBox), typeof(FriendsUnlockedDialogBox)
            })
        {
            Assert.True(RunUntil(() => Dialogs.IsDialogOpen()));
            // Assert.Single also fails if two dialogs are open at once, so this checks both the
            // type and that the messages don't overlap.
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
    public void No_message_opens_while_the_mouse_button_is_pressed()
    {
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var queue = Game.instance.popupNotificationQueue;
        var messageDialog = Dialogs.GetDialog<GenericConfirmationDialogBox>()!;
        queue.AddNotificationToQueue(Notification.PartsMigrated);
        queue.AddNotificationToQueue(Notification.UpdateEngineReset);
        Assert.True(RunUntil(messageDialog.IsActive));
        RunSeconds(1);
        Assert.True(Run.World.Click(messageDialog.continueButton!.Node));
        // Both messages use the same dialog. Being inactive 0.2 seconds after the click means that
        // the first has closed and the second hasn't opened yet.
        RunSeconds(.2f);
        Assert.False(messageDialog.IsActive());
        Assert.True(RunUntil(messageDialog.IsActive));
        Dialogs.OnContinueButton();
    }

    [Fact]
    public void At_most_three_computer_teams_have_a_profile_picture_and_each_a_different_one()
    {
        var profileManager = PlayerProfileManager.Load();
        // The fixed seed makes each run pick the same pictures.
        var random = new Random(1);
        // The second round can only succeed if ReturnAllProfileImages has made the pictures of the
        // first round available again.
        for (var race = 0; race < 2; race++)
        {
            // The named picture is taken first and counts towards the limit of three. Of the 60
            // random requests only two may then get a picture; the others give null, which OfType
            // drops.
            var requestedPicture = profileManager.AssignProfileImage("Avatar_4");
            var profilePictures = Enumerable.Range(0, 60).Select(_ => profileManager.AssignProfileImage(random))
                .OfType<Engine.Sprite>().Append(requestedPicture).ToArray();
            // Three different pictures in a list of three means that none was given twice.
            Assert.Equal(3, profilePictures.Distinct().Count());
            Assert.Equal(3, profilePictures.Length);
            Assert.NotNull(requestedPicture);
            profileManager.ReturnAllProfileImages();
        }
        // All pictures have just been returned, so null comes from the unknown name and not from
        // the limit.
        Assert.Null(profileManager.AssignProfileImage("Nobody"));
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
    public void News_is_shown_only_to_players_for_whom_it_is_meant(int seconds, string body, bool isShownAtStart,
        bool isShownOnRequest)
    {
        var newsManager = new NewsManager();
        var now = ServerTime.GetCurrentServerTime();
        // Everything up to 60 seconds ago counts as read. An item from 30 seconds ago is new, one
        // from 90 seconds ago appears only on request, and one dated 60 seconds ahead doesn't
        // appear at all.
        newsManager.MarkNewsRead(now.AddSeconds(-60));
        var item = new TitleNewsItem { Timestamp = now.AddSeconds(seconds), Body = body };
        // The last argument is true when the player asks for the news, which lifts only the rule
        // about read items. An expiry time that can't be parsed is ignored, but a body that isn't
        // JSON rules the item out.
        Assert.Equal((isShownAtStart, isShownOnRequest),
            (newsManager.IsNewItemValid(item, out _, false), newsManager.IsNewItemValid(item, out _, true)));
    }

    /// <summary>
    /// If the machine sleeps while the game asks for the time, its clock must still be right afterwards.
    /// Otherwise every timer would be wrong until the next start, by as long as the machine slept.
    /// </summary>
    [Fact]
    public void The_games_clock_stays_right_if_the_machine_sleeps_while_the_time_is_requested()
    {
        // This call starts the request. The clock has to jump before any frame runs, so that the
        // 17 minutes fall between the request and its reply.
        ServerTime.GetServerTime();
        Services.Current.Clock.ShiftTime(TimeSpan.FromMinutes(17));
        Assert.True(RunUntil(() => ServerTime.isReady));
        // Duration drops the sign, so a clock that is ahead fails as well as one that is behind.
        // Counting the sleep as an offset would give about 1020 seconds.
        Assert.InRange(ServerTime.GetServerTimeOffset().Duration().TotalSeconds, 0, 1);
    }
}
