/*
 * Drives races to their end and checks that the result pages, the player's money and the rewards
 * shown after a restart agree with the race. The normal path is StartCareerRace, RunToPodium and
 * then Continue from page to page until the HomeScreen. Other tests replace
 * Services.Current.Backend with one of the two wrappers below, or store a race outcome directly in
 * the account, and then restart the game. Amounts read from labels and the player's money are both
 * in thousands, so they can be added and compared.
 */
using System.Globalization;
using Career;
using Engine;

namespace Tests;

public class AfterRaceTests
{
    [Fact]
    public void The_pages_after_a_race_agree_with_it_and_the_player_gets_the_money_that_they_show()
    {
        using var run = new RaceTestFixture();
        run.StartCareerRace();
        // The money and the contract have to be read before the race ends, because its result
        // changes both.
        var money = Money;
        var contract = RaceTestFixture.Game.player.team.driver1!.contractRaceCount;
        run.RunToPodium();
        // These checks also turn the pages. CheckRewards leaves the podium and
        // CheckLapsAndFastestLap leaves the rewards, so they have to be called in this order.
        CheckPodiumAndPoints();
        var total = CheckRewards();
        CheckLapsAndFastestLap();
        run.Continue<LeaderboardScreen>();
        run.Continue<HomeScreen>();
        // The total that was shown on the rewards page must be exactly what the player has gained.
        Assert.Equal(money + total, Money);
        Assert.Equal(contract - 1, RaceTestFixture.Game.player.team.driver1!.contractRaceCount);

        void CheckPodiumAndPoints()
        {
            var podium = run.CurrentScreen<RacePodiumScreen>();
            // Exactly one of the two parts is visible, never both or neither.
            Assert.NotEqual(podium.podiumArtParent.Active, podium.playerResultParent.Active);
            Assert.Equal(["1st", "2nd", "3rd"], podium.driverCards.Select(card => card.positionText.Text));
            // The better of the player's two places has to appear in some visible label. For
            // places 4 and 11 that is "4th".
            Assert.Contains(podium.Node.GetAllBelow<Label>(shouldIncludeInactive: false),
                label => label.VisibleText.Contains(
                    GameUtility.OrdinalString(RaceTestFixture.View.GetPlayersCars().Min(car => car.Position))));
            var result = RaceTestFixture.Session.eventResultsManager;
            // A team's points must be the sum of the points of its own cars.
            Assert.All(result.teamResults,
                team => Assert.Equal(
                    result.driverResults.Where(car => car.teamFrontend == team.team).Sum(car => car.racePoints),
                    team.points));
            // Twenty different names mean that no driver is missing and none appears twice. An
            // empty place would throw here.
            Assert.Equal(20, result.GetQualifyingResults().Select(place => place!.driver!.name).Distinct().Count());
        }

        int CheckRewards()
        {
            var rewards = run.Continue<PostRaceRewardsScreen>();
            // The label doesn't show the final amount at once, so the test waits until it equals
            // the reward. While the reward has no amount of money, the pattern doesn't match and
            // the waiting goes on.
            run.RunUntil(() =>
                PostRaceRewards.GetPostRaceRewards()!.RewardsDelta.MN is { } wonMoney
                && Amount(rewards.prizeMoneyWidget.totalEarningsLabel) == wonMoney);
            var prizeWidget = rewards.prizeMoneyWidget;
            var total = Amount(prizeWidget.totalEarningsLabel);
            // The three parts on the page have to add up to its total.
            Assert.Equal(total,
                Amount(prizeWidget.racePositionRewardLabel) + Amount(prizeWidget.bonusRewardLabel)
                + Amount(prizeWidget.payDriverLabel));
            return total;
        }

        void CheckLapsAndFastestLap()
        {
            // The first press skips the page's animation, the second one leaves the page.
            var materials = run.Continue<PostRaceMaterialsScreen>();
            UIManager.instance.navigationBars.postRaceTopBar.OnContinueButton();
            run.RunUntil(() => materials.materialsCanvasGroup.Interactable, 100);
            var results = run.Continue<PostRaceSessionScreen>();
            // The stints don't have to be there as soon as the page opens, so the test waits for
            // the first of them before it reads the rows.
            run.RunUntil(() =>
                results.Node.GetAllBelow<UITyreHistoryStrategyEntry>(shouldIncludeInactive: false).Count != 0);
            var rows = results.Node.GetAllBelow<UITyreHistoryEntry>(shouldIncludeInactive: false).ToList();
            // Zip below stops at the end of the shorter list without an error, so the number of
            // rows is checked first.
            Assert.Equal(20, rows.Count);
            // Rows and standings are in the same order and can be paired. The laps of a car's
            // stints must add up to its laps in the simulation: stints of 12 and 18 laps belong to
            // a car with 30.
            foreach (var (row, car) in rows.Zip(RaceTestFixture.Session.standings))
                Assert.Equal(RaceTestFixture.SimulatedRace.vehicleManager.GetVehicle(car.id)!.timer.lap,
                    row.Node.GetAllBelow<UITyreHistoryStrategyEntry>(shouldIncludeInactive: false)
                        .Sum(stint => int.Parse(stint.laps.Text)));

            // Two cars may have driven the same time. The first of them holds the fastest lap.
            float GetFastestLapTime(global::RacingVehicle car) =>
                RaceTestFixture.SimulatedRace.vehicleManager.GetVehicle(car.id)!.timer.GetFastestLapTime();

            // The page shows only a name, so the car is looked up by it. A name that isn't in the
            // standings gives null and fails the next line.
            var namedCar = RaceTestFixture.Session.standings.Find(car => car.driver.name == results.driverName.Text)!;
            // Compares times rather than names, so each of two equally fast cars would be
            // accepted.
            Assert.Equal(RaceTestFixture.Session.standings.Min(GetFastestLapTime), GetFastestLapTime(namedCar), 0.001f);
        }
    }

    [Fact]
    public void A_race_result_that_did_not_reach_the_backend_counts_after_a_restart()
    {
        using var run = new RaceTestFixture();
        run.StartCareerRace();
        // The backend works normally until the leader is in the last lap, so only what is sent
        // from then on gets lost.
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == RaceTestFixture.View.LapCount);
        // The money is read while the race is still running, before any reward can be part of it.
        var (money, backend) = (Money, Services.Current.Backend!);
        Services.Current.Backend = new RequestLosingBackend(backend);
        run.RunToPodium();
        run.RestartGame();

        // The rewards arrive some time after the start, so the test has to let the game run until
        // they are there.
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null);
        var reward = PostRaceRewards.GetPostRaceRewards()!;
        Assert.Equal(1, reward.GM);
        // The race must count as finished. A refund would treat it as one that was never
        // completed.
        Assert.False(
            RaceTestFixture.Game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType
                .RaceRefund));

        // Another message replaces the one about the race, which therefore has to be shown again.
        run.WaitForMessage();
        GenericConfirmationDialogBox.ShowMessage(Texts.NotPossibleNowTitle, Texts.NotPossibleNow, Texts.Ok);
        run.WaitForMessage().OnContinueButton();

        // The game shows the message about the race, then its rewards, and returns to the home screen.
        run.WaitForMessage().OnContinueButton();
        var rewards = run.CurrentScreen<PostRaceRewardsScreen>();
        run.RunUntil(() => Amount(rewards.prizeMoneyWidget.totalEarningsLabel) == reward.RewardsDelta.MN, 600);
        // A lower place is better, so one car at or above the sponsor's target is enough for the
        // bonus. With a target of 8, places 6 and 14 earn it, while 9 and 14 don't.
        Assert.Equal(reward.D1P <= reward.SponsorTarget || reward.D2P <= reward.SponsorTarget,
            Amount(rewards.prizeMoneyWidget.bonusRewardLabel) > 0);
        var materials = run.Continue<PostRaceMaterialsScreen>();
        run.RunUntil(() => materials.materialsCanvasGroup.Interactable, 600);
        run.Continue<HomeScreen>();
        Assert.Equal(money + reward.RewardsDelta.MN, Money);

        run.RestartGame();
        // After another start the stored money has to include the reward exactly once. There must
        // also be no reward left to show.
        run.RunUntil(() => Money == money + reward.RewardsDelta.MN);
        Assert.Null(PostRaceRewards.GetPostRaceRewards());
    }

    [Fact]
    public void A_result_that_could_not_be_saved_is_sent_again_while_the_player_waits()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        run.StartCareerRace();
        // The player hasn't seen the result of an earlier race yet. It must not be taken for the one that he waits for.
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => Backend.RaceOutcomes.Store(account,
                new() { Mode = VLTShared.GameModes.PlayWithFriends }, new() { D1Pos = 3, D2Pos = 12 }));
        // Fetches the stored result of the race with friends before the new race ends, so that an
        // unread reward is already there when the game begins to wait.
        PostRaceRewards.TryAndProcessRaceResults();
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null);
        // The wrapper is put in place only now, so that fetching the earlier result isn't affected
        // by it.
        var backend = new FullDiskBackend(Services.Current.Backend!);
        Services.Current.Backend = backend;
        run.RunToPodium();
        // Makes sure that the refusal has really happened. Otherwise the test could pass without
        // the result being sent a second time.
        run.RunUntil(() => backend.HasRefusedResult);
        run.Continue<PostRaceRewardsScreen>();
        // The mode tells the two results apart. The earlier race was stored as PlayWithFriends, so
        // Championship proves that the awaited one has arrived.
        Assert.Equal((int)VLTShared.GameModes.Championship, PostRaceRewards.GetPostRaceRewards()!.GM);
    }

    [Fact]
    public void An_unread_race_result_is_shown_at_the_next_start_and_counts_only_once()
    {
        using var run = new RaceTestFixture();
        run.StartCareerRace();
        var money = Money;
        run.RunToPodium();
        // The result has to reach the backend before the restart. The game is then restarted
        // without going on from the podium, which leaves the result unread.
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null);
        var reward = PostRaceRewards.GetPostRaceRewards()!;
        // The expected money already includes the reward, and the value stays the same for both
        // checks below.
        money += reward.RewardsDelta.MN!.Value;
        run.RestartGame();

        var messageDialog = run.WaitForMessage();
        // Joins all visible labels into one text, so the check doesn't depend on which label shows
        // which part.
        var shownText = string.Join(' ',
            messageDialog.Node.GetAllBelow<Label>(shouldIncludeInactive: false).Select(label => label.VisibleText));
        foreach (var part in new[]
            {
                GameUtility.OrdinalString(reward.D1P), GameUtility.OrdinalString(reward.D2P), "xp",
                $"+{reward.RewardsDelta.MN}K"
            })
            Assert.Contains(part, shownText);
        // Index pairs each amount with its position, which also selects the icon. Materials of
        // which nothing was won aren't expected in the message.
        Assert.All(reward.DC!.Delta.Index().Where(material => material.Item > 0),
            material => Assert.Contains($"{DevelopmentItem.DevIcon[material.Index]} +", messageDialog.text.Text));
        messageDialog.OnContinueButton();
        run.CurrentScreen<HomeScreen>();
        Assert.Equal(money, Money);
        // A second start is what would reveal a reward that is paid twice.
        run.CloseAndRestartGame();
        Assert.Equal(money, Money);
        Assert.Null(PostRaceRewards.PendingResult);
    }

    [Fact]
    public void
        A_player_who_missed_the_end_of_a_race_with_friends_is_told_his_places_and_the_race_counts_for_his_sponsor()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID, account =>
            {
                (account.Sponsor.state, account.Sponsor.raceComplete) = (SponsorState.InProgress, false);
                // The sponsor's flag was cleared just before, so if it is true later, this race
                // must have set it.
                Backend.RaceOutcomes.Store(account, new() { Mode = VLTShared.GameModes.PlayWithFriends },
                    new() { D1Pos = 3, D2Pos = 12 });
            });
        run.RestartGame();
        var messageDialog = run.WaitForMessage();
        var shownText = string.Join(' ',
            messageDialog.Node.GetAllBelow<Label>(shouldIncludeInactive: false).Select(label => label.VisibleText));
        // The places stored above, 3 and 12, have to appear as ordinals, and 12 takes "th"
        // although it ends in 2.
        Assert.Contains("3rd", shownText);
        Assert.Contains("12th", shownText);
        messageDialog.OnContinueButton();
        run.CurrentScreen<HomeScreen>();
        Assert.Null(PostRaceRewards.GetPostRaceRewards());
        Assert.True(RaceTestFixture.Game.userDataManager.sponsorData.raceComplete);
        // After another start the data is loaded again, so this shows that the sponsor's progress
        // was stored and not just kept in memory.
        run.RestartGame();
        Assert.True(RaceTestFixture.Game.userDataManager.sponsorData is
            { state: SponsorState.InProgress, raceComplete: true });
    }

    /// <summary>
    /// The points before the race decide what its points lead to. Starting from 39 the player wins
    /// 4 tokens, and starting from 89 he gets a cosmetic, which is announced in a dialog of its
    /// own.
    /// </summary>
    [Theory]
    [InlineData(39, "+4")]
    [InlineData(89, null)]
    public void A_player_who_missed_the_end_of_an_event_race_is_told_what_his_points_have_earned(int pointsBefore,
        string? wonTokens)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID, account =>
            {
                account.Player.Statistics.Set(Backend.WeeklyEvents.LeaderboardName, pointsBefore, 1);
                // The outcome has to be stored before SettleLastRace is called, which works on the
                // race stored last.
                Backend.RaceOutcomes.Store(account,
                    new()
                    {
                        Mode = VLTShared.GameModes.Event, Series = account.CareerProgress.Series, Event = 3,
                        EventNumber = 1
                    }, new() { D1Pos = 3, D2Pos = 12 });
                // Settles the race while the player is away, so the game learns of the prize only
                // at its next start.
                Backend.RaceResultProcessor.SettleLastRace(account);
            });
        run.RestartGame();
        var messageDialog = run.WaitForMessage();
        if (wonTokens != null) Assert.Contains($"{UIConstants.TOKEN_ICON} {wonTokens}", messageDialog.text.Text);
        messageDialog.OnContinueButton();
        // The pattern matches only if the cosmetic's dialog is the single open one, so the message
        // about the race must be closed by then.
        if (wonTokens == null)
            run.RunUntil(() => UIManager.instance.dialogBoxManager.openDialogs is [CosmeticAwardedDialogBox]);
    }

    private static int Money => RaceTestFixture.Game.financeManager.Get(CurrencyType.Money);

    /// <summary>Returns the amount of money on a label, in thousands: 1500 for the text "1.5M".</summary>
    internal static int Amount(Label label)
    {
        // Removes signs, spaces and the character U+FFFC, which stands for an embedded object in a
        // text. The sign is lost, so "-250K" gives 250.
        var text = label.VisibleText.Trim(' ', '+', '-', '\uFFFC');
        var number = text.TrimEnd('K', 'M');
        // A label without a readable number counts as 0, so an empty label adds nothing to a sum.
        // The invariant culture makes the point the decimal separator on every computer.
        if (!double.TryParse(number, NumberStyles.Float, CultureInfo.InvariantCulture, out var amount)) return 0;
        // Rounds instead of cutting off, because a product such as 1.005 * 1000 can come out
        // slightly below 1005 and would become 1004.
        return (int)Math.Round(text.EndsWith('M') ? amount * 1000 : amount);
    }

    /// <summary>A backend whose disk is full when the race's result arrives, and has room again after that.</summary>
    private sealed class FullDiskBackend(IGameBackend backend) : IGameBackend
    {
        /// <summary>
        /// Set at the first refusal and never cleared, so exactly one request fails. Tests read it
        /// to learn that this has happened.
        /// </summary>
        public bool HasRefusedResult { get; private set; }

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
            where TReply : class
        {
            // Passes on everything after the refusal, and before it all requests except the
            // player's race result. For a request that isn't a function call the expression is
            // null, which differs from true, so it is passed on too. Only the start of the
            // function's text is compared with the name.
            if (HasRefusedResult || (request as ExecuteFunctionRequest)?.Function
                .StartsWith(nameof(IPostRaceFunctions.PostRace_LocalSimPlayerResult), StringComparison.Ordinal) != true)
                backend.Send(request, onReply, onError);
            else
            {
                HasRefusedResult = true;
                // The error is posted instead of being raised inside Send, so the caller gets it
                // later, as it would get a reply.
                MainThread.Post(() => onError(new() { Code = BackendErrorCode.StorageFull }));
            }
        }

        public void Update() => backend.Update();
        public void EndLoginSession() => backend.EndLoginSession();
        public void Dispose() => backend.Dispose();
    }

    /// <summary>A backend that loses all requests.</summary>
    private sealed class RequestLosingBackend(IGameBackend backend) : IGameBackend
    {
        /// <summary>
        /// Calls neither onReply nor onError, so the sender never learns that its request was lost.
        /// </summary>
        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
            where TReply : class
        {
        }

        public void Update() => backend.Update();
        /// <summary>
        /// The end of the session isn't passed on either, so the real backend doesn't hear of it.
        /// Update and Dispose still reach it, which keeps it running and releases it at the end.
        /// </summary>
        public void EndLoginSession() { }
        public void Dispose() => backend.Dispose();
    }
}
