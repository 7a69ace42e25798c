/*
 * Checks which news the game repeats at each start, and what a promotion, an expired mood or a new
 * contract changes at once. A start is imitated: a test builds a new Headquarters, PartsManager or
 * PopupNotificationQueue, or calls Start on a manager, and looks at what is then waiting for the
 * player. Game.instance and its queue outlive these imitated starts, so tests remove a
 * notification before they ask whether it is told anew. Showing a notification, or noting it as
 * told, ends the repetition; removing it from the queue does not.
 */
using Career;
using Tests.Interface;
using Notification = PopupNotificationQueue.NotificationType;

namespace Tests.CareerPages;

/// <summary>Messages at the start about what has happened while the game was closed, and the immediate effects of a promotion.</summary>
public class OfflineProgressTests : InterfaceTest
{
    private static PopupNotificationQueue Queue => Game.instance.popupNotificationQueue;

    [Fact]
    public void A_project_that_ended_while_the_game_was_closed_is_told_by_each_start_until_the_player_has_heard_it()
    {
        var factory = Game.instance.headquarters;
        factory.Setup(new() { ProjectInProgress = new() { ProjectID = 1 } });
        Queue.RemoveNotification(Notification.ProjectFinished);

        // Until the next start, the game still has the factory's state from before the project ended.
        Assert.True(IsTold());
        // The second start must tell it again, because the first one's message was only removed
        // from the queue and never shown.
        Assert.True(IsTold());
        factory.Setup(new() { CompletedProjects = [1] });
        Queue.ShowSpecificNotification(Notification.ProjectFinished);
        Assert.False(IsTold());

        static bool IsTold()
        {
            // Without this, a notification left by the previous call would count as told by the
            // new Headquarters.
            Queue.RemoveNotification(Notification.ProjectFinished);
            new Headquarters().Setup(new() { CompletedProjects = [1] });
            return Queue.IsNotificationInQueue(Notification.ProjectFinished);
        }
    }

    [Fact]
    public void What_one_career_waits_for_is_no_news_of_another_on_the_same_machine()
    {
        var (game, data) = (Game.instance, MultiplayerClient.instance.data);
        // Three things are now awaited by the current player: a project, the announcement at the
        // top of the career, and a race in ten minutes.
        game.headquarters.Setup(new() { ProjectInProgress = new() { ProjectID = 1 } });
        EndGameDialogBox.Announce();
        AppNotifications.StoreTournamentNotificationTime(Services.Current.Clock.UtcNow.AddMinutes(10));

        var own = data.mPlayfabPlayerID;
        data.SetPlayfabPlayerID("another");
        Assert.Equal((false, false, false), Start());
        data.SetPlayfabPlayerID(own);
        // Going back to the first player shows that the other player's start neither used up nor
        // deleted what was stored.
        Assert.Equal((true, true, true), Start());

        (bool ProjectFinished, bool ReachedTheTop, bool EntersRace) Start()
        {
            Queue.RemoveNotification(Notification.ProjectFinished);
            new Headquarters().Setup(new() { CompletedProjects = [1] });
            game.raceQueueManager.Start();
            AppNotifications.RetrieveStoredRaceNotifyTime();
            return (Queue.IsNotificationInQueue(Notification.ProjectFinished), EndGameDialogBox.IsDue, game.raceQueueManager.isNotifySet);
        }
    }

    [Fact]
    public void A_new_part_is_told_by_each_start_until_the_player_has_heard_it()
    {
        // The part was finished a minute ago, so the first Update of each start already finds it
        // complete.
        var building = new BuildingPart { EndTime = Calendar.Milliseconds(Services.Current.Clock.UtcNow.AddMinutes(-1)) };
        Assert.Single(Start().untoldParts);
        var started = Start();
        Assert.Single(started.untoldParts);
        started.NoteTold(0);
        Assert.Empty(Start().untoldParts);

        PartsManager Start()
        {
            var parts = new PartsManager();
            parts.SetPartsData(new() { Building = [building] });
            parts.Update();
            // The second Update must not list the same part again, or Assert.Single would fail.
            parts.Update();
            return parts;
        }
    }

    [Fact]
    public void What_a_new_series_brings_is_told_by_each_start_until_the_player_has_heard_it()
    {
        // Adding the news to the running game's queue is enough for a new queue to recall it,
        // until it has been shown.
        Queue.AddNotificationToQueue(Notification.OnEngineUnlocked);
        Assert.True(IsTold());
        Queue.ShowSpecificNotification(Notification.OnEngineUnlocked);
        Assert.False(IsTold());

        static bool IsTold()
        {
            var started = new PopupNotificationQueue();
            started.RecallSeriesNews();
            return started.IsNotificationInQueue(Notification.OnEngineUnlocked);
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Nothing_is_offered_for_sale_to_whoever_has_news_to_read(bool hasNews)
    {
        // Both types are removed first, so that the outcome depends on hasNews alone.
        foreach (var type in new[] { Notification.News, Notification.OpenAppBundle }) Queue.RemoveNotification(type);
        if (hasNews) Queue.AddNotificationToQueue(Notification.News);
        Game.instance.upsellManager.Start();
        Assert.Equal(!hasNews, Queue.IsNotificationInQueue(Notification.OpenAppBundle));
    }

    [Fact]
    public void A_mood_that_runs_out_takes_the_skills_that_it_gave_with_it()
    {
        var driver = Game.instance.player.team.driver1!;
        // The sum without any temporary trait is the value that must come back at the end.
        driver.UpdateTemporaryTraits([]);
        var (usual, clock) = (Skills(), Services.Current.Clock);
        // The machine's clock was changed before the game asked the service for the time, so the game's time differs from the machine's.
        Game.instance.inventoryManager.Update();
        Services.Current.ServerTimeOffset = TimeSpan.FromHours(-3);
        // The end is five minutes ahead by the game's time and is stored in seconds. A check
        // against the machine's clock would be three hours off, and would end the mood at the
        // wrong moment.
        driver.UpdateTemporaryTraits([new() { ID = TraitManager.GetTraitIDFromDesignString("DS25"), ET = Calendar.Milliseconds(ServerTime.GetCurrentServerTime().AddMinutes(5)) / 1000 }]);
        Assert.NotEqual(usual, Skills());
        // Six minutes pass the five-minute end, and the next Update has to take the trait away.
        clock.Move(TimeSpan.FromMinutes(6));
        Game.instance.inventoryManager.Update();
        Assert.Equal(usual, Skills());

        int Skills() => Enumerable.Range(0, (int)DriverBalanceData.DriverStats.Count).Sum(stat => driver.GetOwnStat((DriverBalanceData.DriverStats)stat));
    }

    [Fact]
    public void A_promotion_into_the_second_series_brings_its_bans()
    {
        var (bans, progress) = (Game.instance.gmaManager, Game.instance.player.playerChampionshipData);
        progress.data!.Series = 0;
        // The bans are worked out for series 0 first, so that the later change can only come from
        // the promotion.
        bans.CalculateCombinedBannedStrats();
        Assert.False(bans.AreStratagiesBanned());
        progress.currentChampionship!.Class = ChampionshipData.ChampionshipClass.A;
        progress.SetPostRacePromotions(true, forcePromotion: true);
        // The bans are not recalculated here by hand: SetPostRacePromotions has to see to it.
        Assert.True(bans.AreStratagiesBanned());
    }

    [Fact]
    public void Whoever_drives_already_signs_for_his_own_car()
    {
        var team = Game.instance.player.team;
        var (first, second) = (team.GetCar(0).driver!, team.GetCar(1).driver!);
        // The offer and the money are put straight into the account, so hiring needs no
        // negotiation and cannot fail for lack of money.
        Run.Account.Arrange(call =>
        {
            var state = call.Driver(second.itemId).State;
            (state.DealOffer, state.DealPoint) = ([99, 1, 0, 0, 0], 1);
            call.Player[CurrencyType.Money] = 1_000_000;
        });
        var signed = false;
        DriverContracts.HireDriver(second, 0, () => signed = true);
        Assert.True(RunUntil(() => signed));
        // Had the contract moved the second driver into the other car, this pair would differ.
        Assert.Equal((first, second), (team.GetCar(0).driver, team.GetCar(1).driver));
    }
}
