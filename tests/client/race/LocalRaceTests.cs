/*
 * Runs races in the game and compares what is simulated (SimulatedRace) with what the pages show
 * (View) and with what the backend stores and pays. A test creates a fixture, starts a race with
 * Race or StartCareerRace, and moves it on with RunUntil or RunToPodium, whose optional callback
 * looks at the race while it is under way. Tests that depend on tyres or places mostly fix the
 * weather, and some the seed. The last tests interrupt a career race by a restart, and check
 * whether the entry fee, the result and the rewards survive it.
 */
using Engine;
using Compound = VLTShared.TyreSet.Compound;

namespace Tests;

public class LocalRaceTests
{
    [Theory]
    [InlineData(5)]
    [InlineData(27)] // the first lap of this race is its fastest, because a virtual safety car slows the later ones
    public void The_game_shows_the_race_exactly_as_it_is_simulated(int seed)
    {
        using var run = new RaceTestFixture(seed);
        run.Race(new(4, LapCount: 3, Weather: QuickRaceWeather.Dry));
        // Twenty different names mean that no two cars share one. The test of the commentary
        // relies on this too, as it finds cars by their last names.
        Assert.Equal(20, RaceTestFixture.View.Cars.Select(car => car.LastName).Distinct().Count());

        // The comparison runs in the callback, again and again during the race, so a deviation
        // that has vanished by the finish is found as well.
        run.RunToPodium(() =>
        {
            // The two flags have different enum types, so their numbers are compared. Both enums
            // must keep the same order.
            Assert.Equal((int)RaceTestFixture.SimulatedRace.sessionManager.flag, (int)RaceTestFixture.View.Flag);
            foreach (var car in RaceTestFixture.SimulatedRace.vehicleManager.vehicles)
            {
                // The simulated car's id serves as the index, so View.Cars must be ordered by id.
                var shownCar = RaceTestFixture.View.Cars[car.id];
                // Compares without tolerance. A view that smoothed positions or lagged a frame
                // behind would fail here.
                Assert.Equal((car.timer.lap, car.transform.position, car.speed),
                    (shownCar.CompletedLaps, shownCar.WorldPosition, shownCar.Speed));
            }
            // The labels over the cars show the same places as the
            // standings, even in the frame in which a place changes.
            if (UIManager.instance.currentScreen is SessionHUD hud)
                foreach (var name in hud.Node.GetAllBelow<UISessionDriverTargetInfo>())
                    if (name.vehicle is { } labelledCar)
                        Assert.Equal($"{labelledCar.Position}", name.positionLabel.Text);
        });

        foreach (var car in RaceTestFixture.SimulatedRace.vehicleManager.vehicles)
        {
            var finishedCar = RaceTestFixture.View.Cars[car.id];
            Assert.Equal(car.standingsPosition, finishedCar.Position);
            Assert.Equal(car.setup.tyreSet.GetCompound(), finishedCar.Tyres);
            Assert.Equal(car.timer.GetFastestLapTime(), finishedCar.FastestLapTime);
        }
        // The places must be 1 to 20 in this order, so a tie, a gap or an unsorted list fails.
        Assert.Equal(Enumerable.Range(1, 20), RaceTestFixture.View.Standings.Select(car => car.Position));
        Assert.Equal(RaceTestFixture.SimulatedRace.sessionManager.fastestLap!.time,
            RaceTestFixture.View.FastestLapTime);
    }

    [Fact]
    public void The_same_seed_gives_the_same_race_even_if_the_pages_have_used_random_numbers()
    {
        // If the race drew its numbers from the generator that the pages use, the 50 extra draws
        // would shift its sequence and the two texts would differ.
        Assert.Equal(Race(usedRandomNumberCount: 0), Race(usedRandomNumberCount: 50));

        // Joins the seed, the weather curve and the order of the cars into one text, so that a
        // failure shows which part differs. The weather is left open because it must be repeatable
        // too. The race isn't run to the podium, so the order is the one at the moment when Race
        // returns.
        static string Race(int usedRandomNumberCount)
        {
            using var run = new RaceTestFixture();
            for (var i = 0; i < usedRandomNumberCount; i++) RandomUtility.GetRandom01();
            run.Race(new(4, LapCount: 3));
            return
                $"{VLTShared.SimContext.Current.Seed} {RaceTestFixture.Game.localSimManager.weatherCurve} {string.Join(' ', RaceTestFixture.View.Standings.Select(car => car.Number))}";
        }
    }

    [Fact]
    public void A_race_outside_the_career_does_not_promise_money_from_a_sponsor()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 2));
        // Position 0 stands for no target. In a career race the target lies between 1 and 20.
        Assert.Equal(0, RaceTestFixture.Session.target.position);
    }

    [Fact]
    public void Overtakes_in_the_commentary_match_the_race()
    {
        using var run = new RaceTestFixture(seed: 2);
        run.Race(new(10, LapCount: 6, Weather: QuickRaceWeather.Dry));
        var (overtakeCount, starts) = (0, 0);
        RaceTestFixture.Session.commentaryManager.OnNewCommentaryEntry += (text, source) =>
        {
            // Finds the cars that the text names and sorts them by where they are mentioned, so
            // that the overtaking car comes first and the overtaken one second.
            var namedCars = RaceTestFixture.View.Cars.Where(car => text.Contains(car.LastName))
                .OrderBy(car => text.IndexOf(car.LastName, StringComparison.Ordinal)).ToArray();
            if (source == CommentaryManager.Source.SessionStarts) starts++;
            if (source is not (CommentaryManager.Source.Overtakes or CommentaryManager.Source.New1stPlaceDriver))
                return;
            overtakeCount++;
            // The message must fit the standings at the moment it appears: if the first car is now
            // fourth, the second must be fifth.
            Assert.Equal(namedCars[0].Position + 1, namedCars[1].Position);
            // A new leader must really be first. For other overtakes, passing a car that has
            // retired or is in the pit lane doesn't count.
            Assert.True(
                source == CommentaryManager.Source.New1stPlaceDriver
                    ? namedCars[0].Position == 1
                    : namedCars[1] is { IsOutOfRace: false, IsInPitLane: false }, text);
        };
        run.RunToPodium();
        // The lower limit makes sure that the checks in the handler have run at all, since a race
        // without messages would pass them. The upper limit of 60, or ten a lap, catches a flood
        // of messages.
        Assert.InRange(overtakeCount, 5, 60);
        Assert.Equal(1, starts);
    }

    /// <summary>
    /// The game is restarted while a car drives to the pits. The match server doesn't tell the game again which
    /// work was ordered for the pit stop, so the game shows the most usual work: a tyre change.
    /// </summary>
    [Fact]
    public void A_pit_stop_that_was_ordered_before_a_restart_is_shown_as_a_tyre_change()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 5, Weather: QuickRaceWeather.Dry));
        var car = RaceTestFixture.View.Cars.First(car => car.IsPlayerCar);
        run.RunUntil(() => car.CompletedLaps == 1);
        car.DriverOrderReceiver!.Pit(Compound.Hard, false, null);
        // Replaces the ordered work with empty data, which leaves the game as ignorant as after a
        // restart, without the need for one.
        RaceTestFixture.Game.vehicleManager.GetVehicle(car.Number)!.vehicleData.UpdatePitStop(new());

        var panel = run.CurrentScreen<SessionHUD>().sessionDriverWidgets[car.TeamCarIndex].pitProgressPanel;
        // Waits for both conditions, because the step can be judged only while the car is being
        // serviced and the panel is visible.
        run.RunUntil(() => car.IsBeingServiced && panel.Node.IsSelfActive);
        Assert.True(panel.states[(int)UIPitPanelInfoWidget.UIPitStep.Tyres].Node.IsSelfActive);
    }

    [Fact]
    public void A_pit_stop_fits_the_tyres_that_were_ordered()
    {
        using var run = new RaceTestFixture();
        run.Race(new(4, LapCount: 5, Weather: QuickRaceWeather.Dry));
        var car = RaceTestFixture.View.Cars.First(car => car.IsPlayerCar);
        run.RunUntil(() => car.CompletedLaps == 1);

        // A pit stop that is cancelled changes nothing.
        car.DriverOrderReceiver!.Pit(Compound.Medium, false, null);
        // The order shows at once, whereas the cancellation is waited for below.
        Assert.True(car.IsGoingToPit);
        car.DriverOrderReceiver.CancelPit();
        run.RunUntil(() => !car.IsGoingToPit);

        car.DriverOrderReceiver.Pit(Compound.Hard, true, null);
        Assert.InRange(car.DriverOrderReceiver.PitTime, 1, 30);
        run.RunUntil(() => car.PitStopCount == 1);
        Assert.Equal(Compound.Hard, car.Tyres);
        // The new set may already be slightly worn when the stop is counted, so the test allows
        // anything from 0.8 to 1.
        Assert.InRange(car.TyreCondition, 0.8f, 1);

        // A car that stops only for a repair keeps its tyres, so the results must not list a new set.
        var condition = RaceTestFixture.SimulatedRace.vehicleManager.GetVehicle(car.Number)!.performance.carCondition;
        // Damages the car in the simulation, as the view only shows the condition.
        condition.ReduceCarCondition(0.3f);
        var carConditionBeforeRepair = condition.carConditionNormalized;
        // Waits until the view has taken over the damage. Otherwise the forecast read next would
        // be based on the undamaged car.
        run.RunUntil(() => car.CarCondition <= carConditionBeforeRepair);
        var expectedCondition = car.DriverOrderReceiver.ConditionAfterRepair;
        // With null as the compound, the stop is for the repair alone.
        car.DriverOrderReceiver.Pit(null, true, null);
        run.RunUntil(() => car.PitStopCount == 2);
        // The car may lose up to 0.1 between the repair and this check, but it must not be better
        // than the forecast.
        Assert.InRange(car.CarCondition, expectedCondition - .1f, expectedCondition);
        run.RunToPodium();
        var stints = RaceTestFixture.Game.raceDataManager.GetTyreStints(car.Number);
        // Two stops, yet two stints: the starting tyres and the hard ones. Had the repair stop
        // been listed as a new set, there would be three. The stints' laps must add up to the laps
        // driven.
        Assert.Equal((2, Compound.Hard, car.CompletedLaps),
            (stints.Count, stints[^1].tyreCompound, stints.Sum(stint => stint.lapCount)));
    }

    [Fact]
    public void The_laps_and_tyres_announced_for_the_next_race_are_right()
    {
        using var run = new RaceTestFixture();
        // Reads the texts before the race starts, while the home screen is open. ToArray is needed
        // because the query would otherwise run only at the comparison, after the page has been
        // left. Hidden labels are left out, since the player can't see them.
        var homeScreenTexts = run.CurrentScreen<HomeScreen>().Node
            .GetAllBelow<Engine.Label>(shouldIncludeInactive: false).Select(label => label.VisibleText).ToArray();
        run.StartCareerRace(shouldChooseTyres: false);
        Assert.Contains($"Next race, {RaceTestFixture.Session.lapCount} laps", homeScreenTexts);
        var trackDialog = UIManager.instance.dialogBoxManager.GetDialog<TrackInfoDialogBox>()!;
        trackDialog.Show(RaceTestFixture.Session.eventDetails.circuit);
        run.RunFrame();
        // The prefix global:: picks the TyreSet outside any namespace, and not the one in
        // VLTShared to which Compound belongs.
        Assert.Equal(global::TyreSet.DryCompounds,
            trackDialog.trackInfo.tyreIcons.Where(icon => icon.Node.Active).Select(icon => (Compound)icon.Compound));
    }

    [Fact]
    public void A_second_race_starts_without_any_data_of_the_first()
    {
        using var run = new RaceTestFixture();
        var commentary = new List<string>();
        for (var race = 0; race < 2; race++)
        {
            // The first argument is 5 and then 4, so the second race differs from the first.
            run.Race(new(5 - race, LapCount: 2, Weather: QuickRaceWeather.Dry));
            // A value of 0 means that no lap has been timed. In the second pass, a time left over
            // from the first race would show up here.
            Assert.Equal(0, RaceTestFixture.View.FastestLapTime);
            Assert.All(RaceTestFixture.View.Cars, car => Assert.Equal((0, 0), (car.CompletedLaps, car.PitStopCount)));
            commentary.Clear();
            // Subscribes to the current session and unsubscribes after the podium. Without that, a
            // session that lived on would report each line twice, and Assert.Single would fail.
            RaceTestFixture.Session.commentaryManager.OnNewCommentaryEntry += AddCommentary;
            run.RunToPodium();
            RaceTestFixture.Session.commentaryManager.OnNewCommentaryEntry -= AddCommentary;
            Assert.Equal(RaceTestFixture.View.Cars.Min(car => car.FastestLapTime), RaceTestFixture.View.FastestLapTime);
            // AddCommentary puts the source before the text, which is why the line can be found by
            // its beginning. Exactly one closing line may exist, and it must name the winner.
            Assert.Single(commentary,
                line => line.StartsWith("SessionEnds") && line.Contains(RaceTestFixture.View.Standings[0].LastName));
            // A brace would be a placeholder that was never filled in.
            Assert.DoesNotContain(commentary, line => line.Contains('{') || line.Contains("KRD_"));
            run.Home();
        }

        void AddCommentary(string text, CommentaryManager.Source source) => commentary.Add($"{source}: {text}");
    }

    [Fact]
    public void A_rainy_race_has_a_wet_track_and_all_cars_start_on_rain_tyres()
    {
        using var run = new RaceTestFixture();
        run.Race(new(3, LapCount: 3, Weather: QuickRaceWeather.Rain));
        Assert.InRange(RaceTestFixture.View.TrackWater, 0.2f, 1);
        Assert.All(RaceTestFixture.View.Cars,
            car => Assert.True(car.Tyres is Compound.Intermediate or Compound.Wet,
                $"{car.LastName} starts on {car.Tyres}"));
        // The player's cars must start on the very compound that the planner recommends, not just
        // on some rain tyre.
        Assert.All(RaceTestFixture.View.GetPlayersCars(),
            car => Assert.Equal(RaceTyrePlanner.RecommendStartCompound(car.TeamCarIndex), car.Tyres));
        // Takes the larger of the two boosts, so the test doesn't depend on which rain tyre suits
        // the track better. One must reach 12 and neither may exceed it.
        Assert.Equal(12,
            Math.Max(RaceTestFixture.Session.GetTyreQualifyingBoost(Compound.Intermediate),
                RaceTestFixture.Session.GetTyreQualifyingBoost(Compound.Wet)));
    }

    /// <summary>Players start behind slower cars there, where soft tyres wear out without gaining time.</summary>
    [Fact]
    public void Harder_tyres_are_recommended_for_a_reversed_grid()
    {
        using var run = new RaceTestFixture();
        run.Race(new(5, LapCount: 6, Weather: QuickRaceWeather.Dry));
        // Read before the rule is activated, so that both recommendations come from the same race
        // and differ by the rule alone.
        var usualCompound = RaceTyrePlanner.RecommendStartCompound(0);
        RaceTestFixture.Session.raceRules.ActivateRule(VLTShared.RaceRules.RuleType.Qualifying_Reverse);
        // Compares the enum's numbers, so the dry compounds must be declared from soft to hard.
        Assert.True(RaceTyrePlanner.RecommendStartCompound(0) > usualCompound);
    }

    [Fact]
    public void A_career_race_is_scored_and_paid_by_the_backend()
    {
        using var run = new RaceTestFixture();
        run.StartCareerRace();
        // Read after the start, when the entry fee has been paid. The final sum is therefore this
        // amount plus the reward.
        var money = RaceTestFixture.Game.financeManager.Get(Career.CurrencyType.Money);
        var grid = RaceTestFixture.Game.teamManager.GetTeam()!.GetQualifyingData()!;
        // Sorted, the grid positions must be 1 to 20, so no place is given twice or left out.
        Assert.Equal(Enumerable.Range(1, 20),
            RaceTestFixture.SimulatedRace.vehicleManager.vehicles.ToArray().Select(car => car.stats.qualifyingPosition)
                .Order());
        // The grid stored for the team must be the one that the simulation uses, here for the car
        // with id 0.
        Assert.Equal(grid.car1QualifyingPosition,
            RaceTestFixture.SimulatedRace.vehicleManager.GetVehicle(0)!.stats.qualifyingPosition);
        Assert.InRange(RaceTestFixture.Session.target.position, 1, 20);

        run.RunToPodium();
        var own = RaceTestFixture.View.Cars.Where(car => car.IsPlayerCar).Select(car => car.Position).ToArray();
        var isScored = false;
        // Requests the rewards a second time. This must do no harm, although the podium page
        // has already requested them, and may still be waiting for the reply.
        PostRaceRewards.TryAndProcessRaceResults();
        // The reply comes later through one of two callbacks. The second fails the test at once,
        // so it doesn't have to run into the time limit.
        PostRaceRewards.WaitForRaceResults(() => isScored = true, () => Assert.Fail("The race was not judged."));
        run.RunUntil(() => isScored);
        var reward = PostRaceRewards.GetPostRaceRewards()!;
        // The backend must have judged the same places that the view showed at the finish, in the
        // order of the player's two cars.
        Assert.Equal((own[0], own[1]), (reward.D1P, reward.D2P));

        run.Home();
        // Although the rewards were requested twice, the race counts once, and the money below is
        // added once.
        Assert.Equal(1, RaceTestFixture.Game.playerRank.numTotalRaces);
        Assert.Equal(money + reward.RewardsDelta!.MN,
            RaceTestFixture.Game.financeManager.Get(Career.CurrencyType.Money));
        Assert.NotNull(
            RaceTestFixture.Game.player.playerChampionshipData.GetChampionshipResultsList(RaceTestFixture.Game.player
                .playerChampionshipData.currentChampionship!));
    }

    [Fact]
    public void Good_pit_stop_orders_gain_places()
    {
        int[] places = [Race(hasPitOrders: false), Race(hasPitOrders: true)];
        // Lower sums are better. If the cars finish 9th and 12th without orders and 5th and 8th
        // with them, the sums are 21 and 13, and the gain of 8 is enough. A gain of 5 would not
        // be.
        Assert.True(places[1] < places[0] - 5, $"Without orders {places[0]}, with them {places[1]}.");

        static int Race(bool hasPitOrders)
        {
            // Both races use the same seed and weather, so the orders are what makes the
            // difference.
            using var run = new RaceTestFixture(seed: 3);
            run.Race(new(4, LapCount: 5, Weather: QuickRaceWeather.Dry));
            // The pattern in the callback skips cars without a receiver. Without this check,
            // missing receivers would mean that no orders are given, and the cause would stay
            // hidden.
            RaceTestFixture.View.Cars.Where(car => car.IsPlayerCar).ToList()
                .ForEach(car => Assert.NotNull(car.DriverOrderReceiver));
            // With 5 laps, orders are given only while fewer than 4 are completed, since a stop in
            // the last lap can't pay off. A car that is already on its way to the pits or in the
            // pit lane gets no second order.
            run.RunToPodium(() =>
            {
                // Calls the player's cars to the pits when their tyres won't last another lap.
                foreach (var car in RaceTestFixture.View.Cars)
                    if (hasPitOrders
                        && car is { DriverOrderReceiver: { } orders, IsGoingToPit: false, IsInPitLane: false }
                        && car.CompletedLaps < RaceTestFixture.View.LapCount - 1
                        && car.TyreCondition < orders.GetWearPerLap(car.DrivingStyle))
                        orders.Pit(Compound.Medium, false, null);
            });
            return RaceTestFixture.View.Cars.Where(car => car.IsPlayerCar).Sum(car => car.Position);
        }
    }

    [Fact]
    public void A_player_whose_game_crashes_during_a_race_gets_his_entry_fee_back()
    {
        using var run = new RaceTestFixture();
        var money = RaceTestFixture.Game.financeManager.Get(Career.CurrencyType.Money);
        run.StartCareerRace();
        Assert.True(RaceTestFixture.Game.financeManager.Get(Career.CurrencyType.Money) < money);
        // Waits for the leader's last lap, so that the fee must be refunded even when the race was
        // almost over.
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == RaceTestFixture.View.LapCount);
        run.RestartGame();

        // The game tells the player that the race was cut off, and refunds the entry fee.
        var messageDialog = run.WaitForMessage();
        Assert.Contains(messageDialog.Node.GetAllBelow<Label>(shouldIncludeInactive: false),
            label => label.VisibleText == Localisation.Localise(Texts.RaceCutOff));
        messageDialog.continueButton!.Click();
        // The refund arrives after the message has been confirmed. The balance must be exactly
        // that from before the race, so neither too little nor a double refund passes.
        run.RunUntil(() => RaceTestFixture.Game.financeManager.Get(Career.CurrencyType.Money) == money);
    }

    /// <summary>
    /// If a second career is opened on the same machine, the game
    /// must not delete the first career's unsent race result.
    /// </summary>
    [Fact]
    public void An_unsent_race_result_is_kept_while_another_career_is_open_on_the_machine()
    {
        using var run = new RaceTestFixture();
        run.StartCareerRace();
        Assert.True(RaceTestFixture.Game.localSimManager.TrySimulateRestOfRace());
        // The test runs no frames after sending, so the result still counts as unsent when the
        // player changes.
        PostRaceRewards.SendLocalSimRaceResults();
        MultiplayerClient.instance.data.SetPlayfabPlayerID("another");
        PostRaceRewards.OnLogin(new());
        // The other career must not take the stored result for its own.
        Assert.False(PostRaceRewards.WasGameClosedBeforeResult);
        run.RestartGame();
        // After the restart the first career is open again and must still find its result. This
        // shows that the result was passed over for the other player and not deleted.
        Assert.True(PostRaceRewards.WasGameClosedBeforeResult);
    }

    /// <summary>
    /// The game asks for the rewards only after the result has arrived. Otherwise
    /// the request could overtake the result, and wouldn't be repeated.
    /// </summary>
    [Fact]
    public void Race_rewards_are_requested_only_after_the_race_result_has_arrived()
    {
        using var run = new RaceTestFixture();
        run.StartCareerRace();
        Assert.True(RaceTestFixture.Game.localSimManager.TrySimulateRestOfRace());
        // The result is built before the restart, because the simulation that it comes from
        // doesn't survive it.
        var result = PlayFabUtils.ToJSON(RaceTestFixture.Game.localSimManager.localSimulation.BuildRaceResults());
        run.RestartGame();
        // Puts the result where the game looks for an unsent one at login. From here on, the order
        // matters: the fault and the recorder must be in place before OnLogin sends something.
        Engine.Preferences.SetText(PreferenceKeys.UnsentRaceResult, result);
        var requests = new List<string>();
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 1);
        // Notes the function that a request calls, or an empty text for other kinds of request, so
        // that those are counted too.
        FaultyBackend.Current.RequestSent +=
            request => requests.Add((request as Career.ExecuteFunctionRequest)?.Function ?? "");
        PostRaceRewards.OnLogin(new());
        // While the reply is late, the result must be the one request sent. A request for the
        // rewards at this point would make a second entry.
        Assert.StartsWith("PostRace_LocalSimPlayerResult", Assert.Single(requests));
        FaultyBackend.Repair();
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null, 600);
    }

    /// <summary>
    /// The first row closes the game after qualifying, before a lap has been driven, and the second
    /// during the first lap.
    /// </summary>
    [Theory]
    [InlineData(EGameState.LocalSimPostQualifyingState, 0)]
    [InlineData(EGameState.LocalSimRaceState, 1)]
    public void If_the_player_closes_the_game_during_a_race_the_computer_finishes_it(EGameState phase, int lap)
    {
        using var run = new RaceTestFixture();
        var contract = RaceTestFixture.Game.player.team.driver1!.contractRaceCount;
        run.StartCareerRace(targetState: phase);
        run.RunUntil(() => RaceTestFixture.View.LeaderLap >= lap);
        // Unlike the test of a crash, which uses RestartGame, this closes the game in an orderly
        // way. The race is then finished and rewarded, not refunded.
        run.CloseAndRestartGame();

        run.WaitForMessage().OnContinueButton();
        var rewards = run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.NotNull(PostRaceRewards.GetPostRaceRewards());
        var materials = run.Continue<PostRaceMaterialsScreen>();
        // The page accepts input only after a while, so Continue has to wait for it.
        run.RunUntil(() => materials.materialsCanvasGroup.Interactable, 600);
        var homeScreen = run.Continue<HomeScreen>();
        Assert.Equal("1/5",
            homeScreen.Node.GetAllBelow<UIHomeScreenSeasonReward>().Single().racesCompleted.VisibleText);
        // The race counts against the driver's contract exactly once, although the game was
        // started twice.
        Assert.Equal(contract - 1, RaceTestFixture.Game.player.team.driver1!.contractRaceCount);
        Assert.False(
            RaceTestFixture.Game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType
                .RaceRefund));

        // The number of races for the weekly reward starts again at 0 in the next week.
        run.AdvanceClock(TimeSpan.FromDays(7));
        // Leaves the home screen and returns, so that the page is opened anew in the new week. It
        // must be fetched again before its text is read.
        UIManager.instance.ChangeScreen(UIScreenType.LeaderboardScreen);
        run.CurrentScreen<LeaderboardScreen>();
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        homeScreen = run.CurrentScreen<HomeScreen>();
        run.RunUntil(
            () => homeScreen.Node.GetAllBelow<UIHomeScreenSeasonReward>().Single().racesCompleted.VisibleText == "0/5",
            600);
    }
}
