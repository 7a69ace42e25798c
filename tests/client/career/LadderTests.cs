/*
 * Plays through careers in a running game that each test starts with a RaceRun and disposes of at
 * its end. The career exists twice: as the record on the embedded backend, which ChangeRecord
 * edits, and as the copy in the game, which CareerProgress reaches. A test that needs both to
 * agree either changes both or changes the record and restarts. After that it presses buttons,
 * moves the clock instead of waiting for real time, and uses RunUntil to let the game reach the
 * expected screen before it asserts anything.
 */
using Backend;
using Career;
using GameModes = VLTShared.GameModes;

namespace Tests.CareerPages;

/// <summary>Whole championship races and what follows from them: points, promotions and new ranks.</summary>
public class LadderTests
{
    private static UIManager UI => UIManager.instance;
    /// <summary>
    /// Looked up anew at each use, so that it follows Game.instance when a restart replaces it.
    /// </summary>
    private static PlayerChampionship CareerProgress => Game.instance.player.playerChampionshipData;

    /// <summary>Changes the stored account. The running game only sees the change after a restart.</summary>
    private static void ChangeRecord(Action<ServerCall> change) =>
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, change);

    [Fact]
    public void Enough_points_lead_through_the_medal_into_the_next_championship_and_home()
    {
        using var run = new RaceRun();
        var championship = CareerProgress.currentChampionship!;
        // One point short of the promotion, so any points from the race are enough. With a limit
        // of 100, both copies start at 99. The record and the game get the same value because this
        // test doesn't restart.
        ChangeRecord(call => call.CareerProgress.ChampionshipPoints[championship.IDString] = championship.PointsForPromotion - 1);
        CareerProgress.data!.ChampionshipPoints[championship.IDString] = championship.PointsForPromotion - 1;
        run.CareerRace();
        run.ToPodium();
        run.ContinueUntil(() => UI.currentScreen is ChampionshipPromotionScreen);
        Assert.True(CareerProgress.wasPromoted);
        Assert.EndsWith($"+{championship.PromotionBonusTokens}", ((ChampionshipPromotionScreen)UI.currentScreen!).championship.promotionBonus.Text);

        // The button can't be used as soon as the screen appears, so the test waits for it before
        // pressing.
        run.RunUntil(() => ((ChampionshipPromotionScreen)UI.currentScreen!).onButton.Interactable);
        run.Press(((ChampionshipPromotionScreen)UI.currentScreen!).onButton);
        run.RunUntil(() => UI.currentScreen is SeriesSelectScreen && !UI.isChangingScreen);
        Assert.Equal("Tournament", ((SeriesSelectScreen)UI.currentScreen!).series[4].series.otherUnlocksText.Text);
        SeriesItemButton? next = null;
        // The items may appear later than the screen, so the search is repeated until it finds one
        // with a visible join button. The assignment inside the condition keeps that item for the
        // steps below.
        run.RunUntil(() => (next = UI.currentScreen!.Node.Below<SeriesItemButton>(alsoInactive: false).FirstOrDefault(item => item.joinButton.Node.Active)) != null);
        // A player who has paid for a race of the old championship has to drive it first.
        var queue = Game.instance.raceQueueManager;
        // AddToQueue takes no mode, so the mode is set first. The page is refreshed after each
        // change of the queue to bring the join button up to date.
        MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
        queue.AddToQueue();
        UI.RefreshCurrentPage();
        Assert.False(next!.joinButton.Interactable);
        queue.RemoveFromQueue(true);
        UI.RefreshCurrentPage();
        run.Press(next.joinButton);
        run.Press(UI.dialogBoxManager.GetDialog<ConfirmChampionshipDialogBox>()!.continueButton!);
        run.RunUntil(() => UI.currentScreen is GarageScreen && !UI.isChangingScreen);
        // The player can buy a car here, too.
        var garage = (GarageScreen)UI.currentScreen!;
        // Waits until the page has a selected car, so that the choice made next replaces an
        // existing selection.
        run.RunUntil(() => garage.vehicleWidgets.Exists(car => car.toggle.On));
        garage.vehicleWidgets.Find(car => car.State == GarageVehicleWidget.States.Buy)!.toggle.On = true;
        run.RunUntil(() => Engine.World.Current.CanClick(garage.buyButton.Node));
        run.ContinueUntil(() => UI.currentScreen is LeagueIntroScreen);
        run.RunUntil(() => UI.currentScreen is HomeScreen && !UI.isChangingScreen);
        Assert.False(CareerProgress.wasPromoted);
        // Classes count downwards: whoever leaves class 3 arrives in class 2. The variable still
        // holds the old championship from the start of the test.
        Assert.Equal(championship.Class - 1, CareerProgress.currentChampionship!.Class);
    }

    [Fact]
    public void Whoever_arrives_at_the_top_joins_its_first_championship()
    {
        using var run = new RaceRun();
        // Both copies get the same state, so no restart is needed.
        ChangeRecord(call => Arrive(call.CareerProgress));
        Arrive(CareerProgress.data!);
        UI.ChangeScreen(UIScreenType.SeriesSelectScreen);
        SeriesItemButton? only = null;
        // SingleOrDefault throws if several join buttons are visible, so this wait also proves
        // that the top tier offers just one championship.
        run.RunUntil(() => (only = UI.currentScreen!.Node.Below<SeriesItemButton>(alsoInactive: false).SingleOrDefault(item => item.joinButton.Node.Active)) != null);
        // The dialog of the daily reward opens at the start.
        UI.dialogBoxManager.HideAll(true);
        run.Press(only!.joinButton);
        run.Press(UI.dialogBoxManager.GetDialog<WelcomeToEndgameDialogBox>()!.continueButton!);
        run.RunUntil(() => UI.currentScreen is GarageScreen && !UI.isChangingScreen);
        Assert.True(Game.instance.playerRank.IsInEndGame());
        Assert.Equal(CareerProgress.currentSeries!.PromotionChampionship, CareerProgress.currentChampionshipID);
        // The dialog about the top tier has been shown, so it doesn't open again at home.
        Assert.False(EndGameDialogBox.IsDue);

        // Sets the state after the race that brought the promotion, when the player hasn't joined the new championship yet.
        static void Arrive(PlayerChampionshipData progress) => (progress.Series, progress.HasJoinedSeries, progress.Promoted) = (6, false, true);
    }

    [Fact]
    public void Around_the_turn_of_the_day_the_top_tier_offers_only_circuits_that_are_raced()
    {
        using var run = new RaceRun();
        ChangeRecord(call => NewAccount.Season(call, 6));
        // The season was only written to the record. The wait below covers the restart itself as
        // well as the way to the home screen.
        App.instance.RestartGame(false, true);
        run.RunUntil(() => Game.IsActiveAndComplete() && Game.instance.playerRank.IsInEndGame() && UI is { isChangingScreen: false, currentScreen: HomeScreen });
        // Fetched only after the restart, since objects taken from the game before it could belong
        // to the old instance.
        var (titles, queue, clock) = (Game.instance.titleDataManager, Game.instance.raceQueueManager, Services.Current.Clock);
        // Move takes a time span, not a date. If the circuits change in five hours, the clock
        // advances by 4:59:50 and stands ten seconds before the change.
        clock.Move(titles.GetNextTier7RefreshTimeSpan() - TimeSpan.FromSeconds(10));
        UI.ChangeScreen(UIScreenType.CalendarScreen);
        run.RunUntil(() => UI.currentScreen is CalendarScreen && !UI.isChangingScreen);
        run.RunUntil(() => queue.GetTimeTo(GameModes.Championship) > TimeSpan.Zero);
        // A value of 0 means that the race can be entered now. In these last seconds that must not
        // be the case.
        Assert.NotEqual(0, queue.GetTimeToEntry(GameModes.Championship));

        // Moves over the rest of the ten seconds. The remaining time then jumps from almost
        // nothing to more than an hour, which shows that the new period has begun.
        clock.Move(titles.GetNextTier7RefreshTimeSpan());
        run.RunUntil(() => titles.GetNextTier7RefreshTimeSpan() > TimeSpan.FromHours(1));
        Assert.Equal(Localisation.Localise(queue.GetNextCircuit()!.Name), ((CalendarScreen)UI.currentScreen!).races[0].trackName.Text);
    }

    [Fact]
    public void Nobody_enters_a_race_whose_start_is_over()
    {
        using var run = new RaceRun();
        var queue = Game.instance.raceQueueManager;
        Services.Current.Clock.Move(queue.GetTimeTo(GameModes.Championship) + TimeSpan.FromSeconds(1));
        // Asserted before the game runs on, so the entry has to be closed by the clock alone. The
        // wait after it shows that entry opens again for a later race.
        Assert.NotEqual(0, queue.GetTimeToEntry(GameModes.Championship));
        run.RunUntil(() => queue.GetTimeToEntry(GameModes.Championship) == 0);
    }

    [Fact]
    public void No_other_race_is_offered_between_the_countdown_and_the_race()
    {
        using var run = new RaceRun();
        var queue = Game.instance.raceQueueManager;
        UI.ChangeScreen(UIScreenType.CalendarScreen);
        run.RunUntil(() => UI.currentScreen is CalendarScreen && !UI.isChangingScreen);
        // The queue is entered in the callback, so only once the payment has gone through.
        queue.PayForRace(GameModes.Championship, () => queue.Enter(GameModes.Championship));
        run.RunUntil(() => queue.isInQueue);

        // A player who opens the tournament's shop while he is queued for a race is told once why he can't buy anything.
        UI.ChangeScreen(UIScreenType.MastersStoreScreen);
        var notice = UI.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()!;
        run.RunUntil(notice.IsActive);
        notice.Hide();
        // Gives the notice a chance to come back, which would show that it is opened more than
        // once.
        run.MoveClock(TimeSpan.FromSeconds(1));
        Assert.False(notice.IsActive());
        // Stops three seconds before the start, when the countdown has to be open. If the race is
        // 60 seconds away, the clock moves by 57.
        run.MoveClock(queue.GetTimeToRace() - TimeSpan.FromSeconds(3));
        var countdown = UI.dialogBoxManager.GetDialog<RaceStartDialogBox>()!;
        run.RunUntil(countdown.IsActive);
        run.MoveClock(queue.GetTimeToRace());
        // Ends at whichever comes first. If the countdown closed before matchmaking appeared, the
        // player would be back on a page with other races, and the type check below would fail.
        run.RunUntil(() => UI.currentScreen is MatchmakingScreen || !countdown.IsActive());
        Assert.IsType<MatchmakingScreen>(UI.currentScreen);
        run.RunUntil(() => !countdown.IsActive());
    }

    [Fact]
    public void The_rank_is_known_from_the_start_and_home_shows_the_way_to_the_next()
    {
        using var run = new RaceRun();
        // Both changes only touch the record, so the restart below is what brings them into the
        // game.
        ChangeRecord(call => (call.CareerProgress.Series, call.CareerProgress.Championship) = (6, 65));
        ChangeRecord(call => call.Player.Set("RankPoints", 1000));
        run.Restart();
        Assert.Equal(Career.GameEnums.RankGroup.Bronze, Game.instance.playerRank.GetCurrentEndGameRank()!.Group);
        var way = UI.GetScreen<HomeScreen>()!.championshipWidget.championshipWidget;
        Assert.StartsWith("1,000 / 1,020", way.pointsLabel.VisibleText);
        // The bar covers only the current rank. The next one begins at 1,020 and the span is 220,
        // so the current one begins at 800. With 1,000 points, 200 of 220 are done, which is about
        // 0.91 when compared to two decimals.
        Assert.Equal(200 / 220f, way.pointsSlider.Value, 2);
        Assert.Equal(20, Game.instance.playerRank.PointsToNextRank);

        // The page doesn't promise promotion bonuses that were already paid.
        UI.dialogBoxManager.HideAll(true);
        UI.ChangeScreen(UIScreenType.RankOverviewScreen);
        Assert.Equal([true, true, false, false, false, false], run.CurrentScreen<RankOverviewScreen>().Node.Below<UIRankPay>().Select(metal => metal.promotionBonus.Text == "Yours"));

        // The races of a new rank are unlocked one by one, and the newest one is always selected.
        CareerProgress.SetEndgameChampionship(66);
        // At first race 0 is next and open while race 1 is locked. Storing its result makes race 1
        // the next one and leaves race 2 locked, which the second pass checks.
        foreach (var driven in new[] { 0, 1 })
        {
            Assert.Equal(driven, Game.instance.raceQueueManager.nextRaceIndex);
            Assert.False(CareerProgress.IsRaceLockedInCurrentChampionship(driven));
            Assert.True(CareerProgress.IsRaceLockedInCurrentChampionship(driven + 1));
            // StoreRaceResult isn't told which race it is for, so the index is set before the
            // call.
            CareerProgress.raceIndex = driven;
            CareerProgress.StoreRaceResult(3, 3);
        }
    }

    [Fact]
    public void A_race_of_the_top_tier_tells_by_how_much_it_has_moved_the_rank()
    {
        using var run = new RaceRun(isSeasoned: true);
        ChangeRecord(call =>
        {
            (call.CareerProgress.Series, call.CareerProgress.Championship, call.CareerProgress.HasJoinedSeries) = (6, 65, true);
            // Set before the result is accepted, so that 1000 is the base from which the change is
            // measured.
            call.Player.Set("RankPoints", 1000);
            // The backend takes the result directly and no race is driven. The game only learns of
            // it through the restart.
            PostRaceFunctions.Accept(call, new() { Mode = GameModes.Championship, Championship = 65, Series = 6 }, new() { D1Pos = 1, D2Pos = 2 });
        });
        run.Restart();
        run.Notice().OnContinueButton();
        var rank = run.CurrentScreen<PostRaceRewardsScreen>().championshipWidget;
        // RankPoints in the rewards is the new total, so the old 1000 is subtracted. A total of
        // 1030 would have to appear as "+30".
        run.RunUntil(() => rank.Node.Below<Engine.Label>(alsoInactive: false).Any(label => label.Text == $"+{PostRaceRewards.GetPostRaceRewards()!.RankPoints - 1000}"));
    }

    /// <summary>
    /// In careers of earlier versions, all races are unlocked from the start. Each has the result 0 until the player has driven it.
    /// </summary>
    [Theory]
    [InlineData(1, 2)]
    [InlineData(3, 0)]
    public void A_championship_goes_on_behind_its_last_race_after_a_start(int driven, int next)
    {
        using var run = new RaceRun(isSeasoned: true);
        // The index names the race driven last, and the next one follows it. After race 1 comes
        // race 2, and after race 3, the last of four, it starts over at 0. The zeros must not
        // decide: choosing the first race with the result 0 would give race 0 in both rows.
        ChangeRecord(call => (call.CareerProgress.RaceIndex, call.CareerProgress.Results[CareerProgress.currentChampionship!.IDString]) = (driven, [0, 12, 0, 0]));
        run.Restart();
        Assert.Equal(next, Game.instance.raceQueueManager.nextRaceIndex);
    }

    [Fact]
    public void An_exhibition_race_pays_its_own_prizes_and_no_points()
    {
        using var run = new RaceRun(isSeasoned: true);
        // Only the record is changed and the game isn't restarted, so this matters to the backend
        // alone.
        ChangeRecord(call => (call.CareerProgress.Series, call.CareerProgress.HasJoinedSeries) = (call.CareerProgress.Series, true));
        var points = CareerProgress.GetTotalChampionshipPoints(CareerProgress.currentChampionship!);
        run.CareerRace(GameModes.Exhibition);
        // Read after CareerRace, so that whatever was paid to enter doesn't hide the prize. Only
        // the money that comes in on the way from the race to the home screen counts.
        var money = Game.instance.financeManager.money;
        run.ToPodium();
        run.ContinueUntil(() => UI.currentScreen is HomeScreen && !UI.isChangingScreen);
        Assert.True(Game.instance.financeManager.money > money);
        // The total was taken before the race, so points from an exhibition would show up as a
        // difference here.
        Assert.Equal(points, CareerProgress.GetTotalChampionshipPoints(CareerProgress.currentChampionship!));
    }
}
