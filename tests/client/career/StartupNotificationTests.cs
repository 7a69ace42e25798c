/*
 * Checks which news the game announces when it starts, how long it keeps doing so, and what a
 * promotion, an expired trait or a signed contract changes. Several tests imitate a start by
 * creating a fresh manager or queue, often in a local helper such as IsAnnounced or Start, and
 * then ask what it announces. What the fresh object knows beyond its input must have been kept
 * outside it. The tests work on the shared Game.instance, whose queue outlives such an imitated
 * start, so old entries are removed where they could distort the answer.
 */
using Career;
using Tests.Interface;
using Notification = PopupNotificationQueue.NotificationType;

namespace Tests.CareerPages;

/// <summary>
/// Messages at the start about what has happened while the game was closed, and the immediate effects of a promotion.
/// </summary>
public class StartupNotificationTests : InterfaceTest
{
    private static PopupNotificationQueue Queue => Game.instance.popupNotificationQueue;

    [Fact]
    public void A_project_that_finished_while_the_game_was_closed_is_announced_until_the_player_has_read_it()
    {
        var factory = Game.instance.headquarters;
        // The running project has to be recorded first. The fresh Headquarters in IsAnnounced is
        // told only that project 1 is complete, so it can recognise this as news only from what
        // was remembered here, outside the new object.
        factory.Setup(new() { ProjectInProgress = new() { ProjectID = 1 } });
        Queue.RemoveNotification(Notification.ProjectFinished);

        // Each call of IsAnnounced stands for a start of the game.
        // The announcement is repeated until the player has read it.
        Assert.True(IsAnnounced());
        Assert.True(IsAnnounced());
        // The game's own headquarters get the finished project as well before the notification is
        // shown, so that they agree with the fresh ones that announced it.
        factory.Setup(new() { CompletedProjects = [1] });
        Queue.ShowSpecificNotification(Notification.ProjectFinished);
        Assert.False(IsAnnounced());

        static bool IsAnnounced()
        {
            // The queue is shared between the calls, so without this removal the second call could
            // find the entry of the first.
            Queue.RemoveNotification(Notification.ProjectFinished);
            new Headquarters().Setup(new() { CompletedProjects = [1] });
            return Queue.IsNotificationInQueue(Notification.ProjectFinished);
        }
    }

    [Fact]
    public void A_question_from_the_last_session_is_not_asked_again_if_the_player_has_already_answered_it()
    {
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            // The question is asked in the backend's account before the client logs in, so that
            // the client meets it as one left over from an earlier session.
            account.Dilemmas.Races = 0;
            new Backend.DilemmaFunctions(account).Dilemmas_GetDilemma();
        });
        OpenScreen(UIScreenType.CalendarScreen);
        var login = Game.instance.player.loginData;
        // The account was edited without the client's knowledge, so a new login has to fetch it
        // before the dilemma can be shown.
        login.OnLogin();
        Assert.True(RunUntil(() => login.isReady));
        var dilemmas = Game.instance.userDataManager.dilemmaManager;
        dilemmas.OnTitleDataLoaded();
        dilemmas.ShowDilemma();
        Assert.True(RunUntil(Dialogs.GetDialog<DilemmaDialogBox>()!.IsActive));
        var isAnswered = false;
        // The first answer is chosen, and the test waits for the callback, because the
        // notification below must meet a question that is already answered.
        dilemmas.SelectDilemmaOutcome(0, null, () => isAnswered = true, false);
        Assert.True(RunUntil(() => isAnswered));

        // The backend refuses to ask an answered question, and the player would read that something isn't possible.
        Queue.ShowSpecificNotification(Notification.Dilemma);
        // A refused call would need time to come back and open its dialog. Without this wait the
        // assertion could pass too early.
        RunSeconds(1);
        Assert.False(Dialogs.GetDialog<GenericConfirmationDialogBox>()!.IsActive());
    }

    [Fact]
    public void News_about_one_career_is_not_shown_to_another_on_the_same_machine()
    {
        var game = Game.instance;
        var data = MultiplayerClient.instance.data;
        // Three kinds of news are stored while the player's own ID is set: a running project, the
        // end of the game and a tournament ten minutes ahead.
        game.headquarters.Setup(new() { ProjectInProgress = new() { ProjectID = 1 } });
        EndGameDialogBox.ScheduleIfNotSeen();
        AppNotifications.StoreTournamentNotificationTime(Services.Current.Clock.UtcNow.AddMinutes(10));

        var own = data.mPlayfabPlayerID;
        data.SetPlayfabPlayerID("another");
        // The other career starts first. The second assertion then shows two things: the news did
        // exist, and the start of the other career has not used it up.
        Assert.Equal((false, false, false), Start());
        data.SetPlayfabPlayerID(own);
        Assert.Equal((true, true, true), Start());

        (bool ProjectFinished, bool ReachedTheTop, bool EntersRace) Start()
        {
            Queue.RemoveNotification(Notification.ProjectFinished);
            new Headquarters().Setup(new() { CompletedProjects = [1] });
            game.raceQueueManager.Start();
            AppNotifications.RetrieveStoredRaceNotifyTime();
            return (Queue.IsNotificationInQueue(Notification.ProjectFinished), EndGameDialogBox.ShouldOpenOnHomeScreen,
                game.raceQueueManager.isNotifySet);
        }
    }

    [Fact]
    public void A_new_part_is_announced_at_each_start_until_the_player_has_read_about_it()
    {
        // The building time ended a minute ago, so the part is already finished when a new
        // PartsManager first updates.
        var partBeingBuilt = new BuildingPart
            { EndTime = DayAndWeekCalculator.ToMilliseconds(Services.Current.Clock.UtcNow.AddMinutes(-1)) };
        Assert.Single(Start().unannouncedParts);
        var started = Start();
        Assert.Single(started.unannouncedParts);
        // Index 0 is the only entry of the list, as the assertion above has shown. Merely being
        // announced twice has not marked the part as seen.
        started.MarkFinishedPartAsSeen(0);
        Assert.Empty(Start().unannouncedParts);

        PartsManager Start()
        {
            var parts = new PartsManager();
            parts.SetPartsData(new() { Building = [partBeingBuilt] });
            // Two updates in a row must not announce the same part twice, otherwise Assert.Single
            // would find two entries.
            parts.Update();
            parts.Update();
            return parts;
        }
    }

    [Fact]
    public void New_unlocks_of_a_series_are_announced_at_each_start_until_the_player_has_read_about_them()
    {
        Queue.AddNotificationToQueue(Notification.OnEngineUnlocked);
        Assert.True(IsAnnounced());
        Queue.ShowSpecificNotification(Notification.OnEngineUnlocked);
        Assert.False(IsAnnounced());

        static bool IsAnnounced()
        {
            // A new queue has not received the entry itself. It can contain it only if loading
            // restores what AddNotificationToQueue stored through the game's queue.
            var started = new PopupNotificationQueue();
            started.LoadSeriesUnlockNotifications();
            return started.IsNotificationInQueue(Notification.OnEngineUnlocked);
        }
    }

    /// <summary>A friend's link leads past the page for races with friends, directly into his room.</summary>
    [Theory]
    [InlineData(UIScreenType.HomeScreen, true)]
    [InlineData(UIScreenType.CreateLobbyScreen, false)]
    [InlineData(UIScreenType.LobbyScreen, false)]
    public void Races_with_friends_are_announced_after_the_next_race_unless_the_player_has_found_them(
        UIScreenType visitedScreen, bool areAnnounced)
    {
        var progress = Game.instance.player.playerChampionshipData;
        // The chained assignment makes results the same list as the one in the player's data, so
        // adding to it below counts as a finished race of the current championship.
        var results = progress.data!.Results[progress.currentChampionship!.IDString] = [];
        // The announcement has to be waiting before the screen opens, because the visit is what
        // may make it superfluous.
        Queue.AddNotificationToQueue(Notification.RWFAvailable);
        OpenScreen(visitedScreen);

        // The game is started again before the race.
        var queue = new PopupNotificationQueue();
        queue.LoadSeriesUnlockNotifications();
        // Without a result nothing is announced in any of the three cases. After the result is
        // added, the same queue object must answer differently for HomeScreen, but still stay
        // silent for the two lobby screens.
        Assert.False(queue.HasUnshownNotifications);
        results.Add(25);
        Assert.Equal(areAnnounced, queue.HasUnshownNotifications);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_with_unread_news_gets_no_purchase_offer(bool hasNews)
    {
        // Both types are cleared first, so that the news depends only on hasNews and an offer can
        // come only from the Start call below.
        foreach (var type in new[] { Notification.News, Notification.OpenAppBundle }) Queue.RemoveNotification(type);
        if (hasNews) Queue.AddNotificationToQueue(Notification.News);
        Game.instance.upsellManager.Start();
        Assert.Equal(!hasNews, Queue.IsNotificationInQueue(Notification.OpenAppBundle));
    }

    [Fact]
    public void Skills_from_a_temporary_trait_disappear_when_the_trait_expires()
    {
        var driver = Game.instance.player.team.driver1!;
        // Existing temporary traits are removed before the sum is taken, so that it can serve as
        // the value to return to.
        driver.UpdateTemporaryTraits([]);
        var skillTotalWithoutTrait = GetTotalSkills();
        var clock = Services.Current.Clock;
        // The machine's clock was changed before the game asked the service
        // for the time, so the game's time differs from the machine's.
        Game.instance.inventoryManager.Update();
        // The trait ends five minutes after the game's time, and the clock moves on by six. If
        // expiry were measured by the machine's time, three hours off, the trait would end at once
        // or last for hours, and one of the two assertions after it would fail.
        Services.Current.ServerTimeOffset = TimeSpan.FromHours(-3);
        driver.UpdateTemporaryTraits([
            new()
            {
                ID = TraitManager.GetTraitIDFromDesignString("DS25"),
                ET = DayAndWeekCalculator.ToMilliseconds(ServerTime.GetCurrentServerTime().AddMinutes(5)) / 1000
            }
        ]);
        Assert.NotEqual(skillTotalWithoutTrait, GetTotalSkills());
        clock.ShiftTime(TimeSpan.FromMinutes(6));
        Game.instance.inventoryManager.Update();
        Assert.Equal(skillTotalWithoutTrait, GetTotalSkills());

        // Count is used as the end of the enum, so the range covers the stats with values from 0
        // to Count - 1.
        int GetTotalSkills() => Enumerable.Range(0, (int)DriverBalanceData.DriverStats.Count)
            .Sum(stat => driver.GetStatWithoutTeamBonuses((DriverBalanceData.DriverStats)stat));
    }

    [Fact]
    public void Strategy_cards_can_only_be_banned_from_the_second_series_on()
    {
        var banManager = Game.instance.gmaManager;
        var progress = Game.instance.player.playerChampionshipData;
        // Series are counted from 0, so this is the first one, where no bans apply.
        progress.data!.Series = 0;
        banManager.CalculateCombinedBannedStrats();
        Assert.False(banManager.AreStratagiesBanned());
        // A promotion from class B leads to class A of the same series, and only the next one to another series.
        foreach (var championshipClass in new[]
            { ChampionshipData.ChampionshipClass.B, ChampionshipData.ChampionshipClass.A })
        {
            progress.currentChampionship!.Class = championshipClass;
            // The bans are not recalculated here by hand, so the promotion itself must bring them
            // up to date. From class B the player stays in series 0 and the answer is false, from
            // class A he moves on and it is true.
            progress.SetPostRacePromotions(true, forcePromotion: true);
            Assert.Equal(championshipClass == ChampionshipData.ChampionshipClass.A,
                banManager.AreStratagiesBanned());
        }
    }

    [Fact]
    public void A_driver_of_the_team_who_signs_again_keeps_his_own_car()
    {
        var team = Game.instance.player.team;
        var first = team.GetCar(0).driver!;
        var second = team.GetCar(1).driver!;
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            // The offer and the money are written straight into the backend's account, which
            // spares the test the negotiations.
            var state = account.Driver(second.itemId).State;
            state.DealOffer = [99, 1, 0, 0, 0];
            state.DealPoint = 1;
            account.Player[CurrencyType.Money] = 1_000_000;
        });
        var signed = false;
        DriverContracts.HireDriver(second, 0, () => signed = true);
        Assert.True(RunUntil(() => signed));
        // Both cars are compared, because signing the second driver must neither move him nor push
        // the first one out of car 0.
        Assert.Equal((first, second), (team.GetCar(0).driver, team.GetCar(1).driver));
    }
}
