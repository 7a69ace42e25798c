using Engine;
using Compound = VLTShared.TyreSet.Compound;

namespace Tests;

public class LocalRaceTests
{
    [Theory]
    [InlineData(5)]
    [InlineData(27)]    // the first lap of this race is its fastest, because a virtual safety car slows the later ones
    public void The_game_shows_the_race_as_the_simulation_drives_it(int seed)
    {
        using var run = new RaceRun(seed);
        run.Race(new(4, Laps: 3, Weather: QuickRaceWeather.Dry));
        Assert.Equal(20, RaceRun.View.Cars.Select(car => car.LastName).Distinct().Count());

        run.ToPodium(() =>
        {
            Assert.Equal((int)RaceRun.SimulatedRace.sessionManager.flag, (int)RaceRun.View.Flag);
            foreach (var car in RaceRun.SimulatedRace.vehicleManager.vehicles)
            {
                var seen = RaceRun.View.Cars[car.id];
                Assert.Equal((car.timer.lap, car.transform.position, car.speed), (seen.Lap, seen.WorldPosition, seen.Speed));
            }
            // The labels over the cars show a new place at the same moment as everything else.
            if (UIManager.instance.currentScreen is SessionHUD hud)
                foreach (var name in hud.Node.Below<UISessionDriverTargetInfo>())
                    if (name.vehicle is { } named) Assert.Equal($"{named.Position}", name.positionLabel.Text);
        });

        foreach (var car in RaceRun.SimulatedRace.vehicleManager.vehicles)
        {
            var shown = RaceRun.View.Cars[car.id];
            Assert.Equal(car.standingsPosition, shown.Position);
            Assert.Equal(car.setup.tyreSet.GetCompound(), shown.Tyres);
            Assert.Equal(car.timer.GetFastestLapTime(), shown.FastestLapTime);
        }
        Assert.Equal(Enumerable.Range(1, 20), RaceRun.View.Standings.Select(car => car.Position));
        Assert.Equal(RaceRun.SimulatedRace.sessionManager.fastestLap!.time, RaceRun.View.FastestLapTime);
    }

    [Fact]
    public void The_same_seed_gives_the_same_race_however_long_the_pages_took()
    {
        Assert.Equal(Race(pause: 0), Race(pause: 50));

        static string Race(int pause)
        {
            using var run = new RaceRun();
            for (var i = 0; i < pause; i++) RandomUtility.GetRandom01();
            run.Race(new(4, Laps: 3));
            return $"{VLTShared.SimContext.Current.Seed} {RaceRun.Game.localSimManager.weatherCurve} {string.Join(' ', RaceRun.View.Standings.Select(car => car.Number))}";
        }
    }

    [Fact]
    public void The_commentary_says_what_can_be_seen()
    {
        using var run = new RaceRun(seed: 2);
        run.Race(new(10, Laps: 6, Weather: QuickRaceWeather.Dry));
        var (lines, starts) = (0, 0);
        RaceRun.Session.commentaryManager.OnNewCommentaryEntry += (text, source) =>
        {
            var named = RaceRun.View.Cars.Where(car => text.Contains(car.LastName)).OrderBy(car => text.IndexOf(car.LastName, StringComparison.Ordinal)).ToArray();
            if (source == CommentaryManager.Source.SessionStarts) starts++;
            if (source is not (CommentaryManager.Source.Overtakes or CommentaryManager.Source.New1stPlaceDriver)) return;
            lines++;
            Assert.Equal(named[0].Position + 1, named[1].Position);
            Assert.True(source == CommentaryManager.Source.New1stPlaceDriver ? named[0].Position == 1 : named[1] is { IsOut: false, IsInPitLane: false }, text);
        };
        run.ToPodium();
        Assert.InRange(lines, 5, 60);
        Assert.Equal(1, starts);
    }

    [Fact]
    public void A_pit_order_fits_the_tyres_that_were_asked_for()
    {
        using var run = new RaceRun();
        run.Race(new(4, Laps: 5, Weather: QuickRaceWeather.Dry));
        var car = RaceRun.View.Cars.First(car => car.IsPlayers);
        run.RunUntil(() => car.Lap == 1);

        // A pit stop that is cancelled changes nothing.
        car.Orders!.Pit(Compound.Medium, false, null);
        Assert.True(car.IsGoingToPit);
        car.Orders.CancelPit();
        run.RunUntil(() => !car.IsGoingToPit);

        car.Orders.Pit(Compound.Hard, true, null);
        Assert.InRange(car.Orders.PitTime, 1, 30);
        run.RunUntil(() => car.Stops == 1);
        Assert.Equal(Compound.Hard, car.Tyres);
        Assert.InRange(car.TyreCondition, 0.8f, 1);

        // A car that stops only for a repair keeps its tyres, and the results list no other set.
        var condition = RaceRun.SimulatedRace.vehicleManager.GetVehicle(car.Number)!.performance.carCondition;
        condition.ReduceCarCondition(0.3f);
        var worn = condition.carConditionNormalized;
        run.RunUntil(() => car.CarCondition <= worn);
        var promised = car.Orders.RepairedCondition;
        car.Orders.Pit(null, true, null);
        run.RunUntil(() => car.Stops == 2);
        Assert.InRange(car.CarCondition, promised - .1f, promised);
        run.ToPodium();
        var stints = RaceRun.Game.raceDataManager.GetTyreStints(car.Number);
        Assert.Equal((2, Compound.Hard, car.Lap), (stints.Count, stints[^1].tyreCompound, stints.Sum(stint => stint.lapCount)));
    }

    [Fact]
    public void What_is_told_of_the_next_circuit_waits_there()
    {
        using var run = new RaceRun();
        var home = run.CurrentScreen<HomeScreen>().Node.Below<Engine.Label>(alsoInactive: false).Select(label => label.VisibleText).ToArray();
        run.CareerRace(choosesTyres: false);
        Assert.Contains($"Next race, {RaceRun.Session.lapCount} laps", home);
        var told = UIManager.instance.dialogBoxManager.GetDialog<TrackInfoDialogBox>()!;
        told.Show(RaceRun.Session.eventDetails.circuit);
        run.Frame();
        Assert.Equal(global::TyreSet.OfTheDay, told.trackInfo.tyreIcons.Where(sign => sign.Node.Active).Select(sign => (Compound)sign.Compound));
    }

    [Fact]
    public void A_second_race_knows_nothing_of_the_first()
    {
        using var run = new RaceRun();
        var told = new List<string>();
        for (var race = 0; race < 2; race++)
        {
            run.Race(new(5 - race, Laps: 2, Weather: QuickRaceWeather.Dry));
            Assert.Equal(0, RaceRun.View.FastestLapTime);
            Assert.All(RaceRun.View.Cars, car => Assert.Equal((0, 0), (car.Lap, car.Stops)));
            told.Clear();
            RaceRun.Session.commentaryManager.OnNewCommentaryEntry += Tell;
            run.ToPodium();
            RaceRun.Session.commentaryManager.OnNewCommentaryEntry -= Tell;
            Assert.Equal(RaceRun.View.Cars.Min(car => car.FastestLapTime), RaceRun.View.FastestLapTime);
            Assert.Single(told, line => line.StartsWith("SessionEnds") && line.Contains(RaceRun.View.Standings[0].LastName));
            Assert.DoesNotContain(told, line => line.Contains('{') || line.Contains("KRD_"));
            run.Home();
        }

        void Tell(string text, CommentaryManager.Source source) => told.Add($"{source}: {text}");
    }

    [Fact]
    public void Whoever_asks_for_rain_gets_a_wet_track_and_starts_on_the_right_tyres()
    {
        using var run = new RaceRun();
        run.Race(new(3, Laps: 3, Weather: QuickRaceWeather.Rain));
        Assert.InRange(RaceRun.View.TrackWater, 0.2f, 1);
        Assert.All(RaceRun.View.Cars, car => Assert.True(car.Tyres is Compound.Intermediate or Compound.Wet, $"{car.LastName} starts on {car.Tyres}"));
        Assert.All(RaceRun.View.PlayersCars(), car => Assert.Equal(FirstTyres.Recommend(car.TeamCarIndex), car.Tyres));
        Assert.Equal(12, Math.Max(RaceRun.Session.GetTyreQualifyingBoost(Compound.Intermediate), RaceRun.Session.GetTyreQualifyingBoost(Compound.Wet)));
    }

    [Fact]
    public void A_race_of_the_career_is_judged_and_paid_by_the_backend()
    {
        using var run = new RaceRun();
        run.CareerRace();
        var money = RaceRun.Game.financeManager.Get(Career.CurrencyType.Money);
        var grid = RaceRun.Game.teamManager.GetTeam()!.GetQualifyingData()!;
        Assert.Equal(Enumerable.Range(1, 20), RaceRun.SimulatedRace.vehicleManager.vehicles.ToArray().Select(car => car.stats.qualifyingPosition).Order());
        Assert.Equal(grid.car1QualifyingPosition, RaceRun.SimulatedRace.vehicleManager.GetVehicle(0)!.stats.qualifyingPosition);
        Assert.InRange(RaceRun.Session.target.position, 1, 20);

        run.ToPodium();
        var own = RaceRun.View.Cars.Where(car => car.IsPlayers).Select(car => car.Position).ToArray();
        var known = false;
        // The podium page has already asked for the rewards, and may still be waiting for the reply.
        PostRaceRewards.TryAndProcessRaceResults();
        PostRaceRewards.WaitForRaceResults(() => known = true, () => Assert.Fail("The race was not judged."));
        run.RunUntil(() => known);
        var reward = PostRaceRewards.GetPostRaceRewards()!;
        Assert.Equal((own[0], own[1]), (reward.D1P, reward.D2P));

        run.Home();
        Assert.Equal(1, RaceRun.Game.playerRank.numTotalRaces);
        Assert.Equal(money + reward.RewardsDelta!.MN, RaceRun.Game.financeManager.Get(Career.CurrencyType.Money));
        Assert.NotNull(RaceRun.Game.player.playerChampionshipData.GetChampionshipResultsList(RaceRun.Game.player.playerChampionshipData.currentChampionship!));
    }

    [Fact]
    public void Good_orders_win_places()
    {
        int[] places = [Race(leads: false), Race(leads: true)];
        Assert.True(places[1] < places[0] - 5, $"Without orders {places[0]}, with them {places[1]}.");

        static int Race(bool leads)
        {
            using var run = new RaceRun(seed: 3);
            run.Race(new(4, Laps: 5, Weather: QuickRaceWeather.Dry));
            RaceRun.View.Cars.Where(car => car.IsPlayers).ToList().ForEach(car => Assert.NotNull(car.Orders));
            run.ToPodium(() =>
            {
                // Calls cars in when their tyres won't last another lap.
                foreach (var car in RaceRun.View.Cars)
                    if (leads && car is { Orders: { } orders, IsGoingToPit: false, IsInPitLane: false } && car.Lap < RaceRun.View.LapCount - 1
                        && car.TyreCondition < orders.GetWearPerLap(car.DrivingStyle))
                        orders.Pit(Compound.Medium, false, null);
            });
            return RaceRun.View.Cars.Where(car => car.IsPlayers).Sum(car => car.Position);
        }
    }

    [Fact]
    public void A_race_that_a_kill_has_ended_costs_nothing()
    {
        using var run = new RaceRun();
        var money = RaceRun.Game.financeManager.Get(Career.CurrencyType.Money);
        run.CareerRace();
        Assert.True(RaceRun.Game.financeManager.Get(Career.CurrencyType.Money) < money);
        run.RunUntil(() => RaceRun.View.Lap == RaceRun.View.LapCount);
        run.Restart();

        // The game tells the player that the race was cut off, and refunds the entry fee.
        var notice = run.Notice();
        Assert.Contains(notice.Node.Below<Label>(alsoInactive: false), label => label.VisibleText == Localisation.Localise(Texts.RaceCutOff));
        notice.continueButton!.Click();
        run.RunUntil(() => RaceRun.Game.financeManager.Get(Career.CurrencyType.Money) == money);
    }

    /// <summary>A result belongs to the career that sent it. Otherwise the other career would take it for an old result and delete it.</summary>
    [Fact]
    public void A_result_that_has_not_arrived_waits_while_another_career_is_open_on_the_machine()
    {
        using var run = new RaceRun();
        run.CareerRace();
        Assert.True(RaceRun.Game.localSimManager.FinishWithoutPlayer());
        PostRaceRewards.SendLocalSimRaceResults();
        MultiplayerClient.instance.data.SetPlayfabPlayerID("another");
        PostRaceRewards.OnLogin(new());
        Assert.False(PostRaceRewards.WasCutOff);
        run.Restart();
        Assert.True(PostRaceRewards.WasCutOff);
    }

    /// <summary>
    /// The game asks for the rewards only after the result has arrived. Otherwise
    /// the request could overtake the result, and wouldn't be repeated.
    /// </summary>
    [Fact]
    public void What_a_race_has_brought_is_asked_when_its_result_has_arrived()
    {
        using var run = new RaceRun();
        run.CareerRace();
        Assert.True(RaceRun.Game.localSimManager.FinishWithoutPlayer());
        var result = PlayFabUtils.ToJSON(RaceRun.Game.localSimManager.localSimulation.BuildRaceResults());
        run.Restart();
        Engine.Preferences.SetText(PreferenceKeys.UnsentRaceResult, result);
        var asked = new List<string>();
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 1);
        FaultyBackend.Current.Asked += request => asked.Add((request as Career.ExecuteFunctionRequest)?.Function ?? "");
        PostRaceRewards.OnLogin(new());
        Assert.StartsWith("PostRace_LocalSimPlayerResult", Assert.Single(asked));
        FaultyBackend.Repair();
        run.RunUntil(() => PostRaceRewards.GetPostRaceRewards() != null, 600);
    }

    [Theory]
    [InlineData(EGameState.LocalSimPostQualifyingState, 0)]
    [InlineData(EGameState.LocalSimRaceState, 1)]
    public void Whoever_closes_the_game_in_a_race_leaves_it_to_the_computer(EGameState phase, int lap)
    {
        using var run = new RaceRun();
        var contract = RaceRun.Game.player.team.driver1!.contractRaceCount;
        run.CareerRace(until: phase);
        run.RunUntil(() => RaceRun.View.Lap >= lap);
        run.Close();

        run.Notice().OnContinueButton();
        var rewards = run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.NotNull(PostRaceRewards.GetPostRaceRewards());
        var materials = run.Continue<PostRaceMaterialsScreen>();
        run.RunUntil(() => materials.materialsCanvasGroup.Interactable, 600);
        var home = run.Continue<HomeScreen>();
        Assert.Equal("1/5", home.Node.Below<UIHomeScreenSeasonReward>().Single().racesCompleted.VisibleText);
        Assert.Equal(contract - 1, RaceRun.Game.player.team.driver1!.contractRaceCount);
        Assert.False(RaceRun.Game.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.RaceRefund));

        // The number of races for the weekly reward starts again at 0 in the next week.
        run.MoveClock(TimeSpan.FromDays(7));
        UIManager.instance.ChangeScreen(UIScreenType.LeaderboardScreen);
        run.CurrentScreen<LeaderboardScreen>();
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        home = run.CurrentScreen<HomeScreen>();
        run.RunUntil(() => home.Node.Below<UIHomeScreenSeasonReward>().Single().racesCompleted.VisibleText == "0/5", 600);
    }
}
