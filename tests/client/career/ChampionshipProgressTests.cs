/*
 * Plays career scenarios through the complete game, from a prepared account to the pages that
 * follow a race. Each test first creates a RaceTestFixture, since the helpers here read the
 * running game, and then uses it to wait, press buttons, move the clock or restart. Career state
 * exists twice, in the embedded backend and in the running client. Tests therefore typically
 * change the stored account and then either restart the game or make the same change in
 * CareerProgress.data.
 */
using Backend;
using Career;
using GameModes = VLTShared.GameModes;

namespace Tests.CareerPages;

/// <summary>Whole championship races and what follows from them: points, promotions and new ranks.</summary>
public class ChampionshipProgressTests
{
    /// <summary>
    /// Both properties look up the instance at each use, so they stay valid when a test restarts
    /// the game.
    /// </summary>
    private static UIManager UI => UIManager.instance;
    private static PlayerChampionship CareerProgress => Game.instance.player.playerChampionshipData;

    /// <summary>Changes the stored account. The running game only sees the change after a restart.</summary>
    private static void ChangeStoredAccount(Action<ServerFunctionCall> change) =>
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            change);

    [Fact]
    public void After_promotion_the_player_gets_his_medal_joins_the_next_championship_and_returns_home()
    {
        using var run = new RaceTestFixture();
        var championship = CareerProgress.currentChampionship!;
        // One point short of promotion, so the points from a single race are enough. The line
        // after this makes the same change in the running game.
        ChangeStoredAccount(account =>
            account.CareerProgress.ChampionshipPoints[championship.IDString] = championship.PointsForPromotion - 1);
        CareerProgress.data!.ChampionshipPoints[championship.IDString] = championship.PointsForPromotion - 1;
        run.StartCareerRace();
        run.RunToPodium();
        // Continues through the pages after the podium until the promotion is shown. The flag
        // checked next must stay set until the player has joined the new championship.
        run.PressContinueUntil(() => UI.currentScreen is ChampionshipPromotionScreen);
        Assert.True(CareerProgress.wasPromoted);
        Assert.EndsWith($"+{championship.PromotionBonusTokens}",
            ((ChampionshipPromotionScreen)UI.currentScreen!).championship.promotionBonus.Text);

        run.RunUntil(() => ((ChampionshipPromotionScreen)UI.currentScreen!).onButton.Interactable);
        run.Press(((ChampionshipPromotionScreen)UI.currentScreen!).onButton);
        run.RunUntil(() => UI.currentScreen is SeriesSelectScreen && !UI.isChangingScreen);
        Assert.Equal("Tournament", ((SeriesSelectScreen)UI.currentScreen!).series[4].series.otherUnlocksText.Text);
        SeriesItemButton? next = null;
        // The condition also stores the button it finds, so next is set as soon as the wait ends.
        run.RunUntil(() =>
            (next = UI.currentScreen!.Node.GetAllBelow<SeriesItemButton>(shouldIncludeInactive: false)
                .FirstOrDefault(item => item.joinButton.Node.Active)) != null);
        // While the player waits for a race of his old championship, he
        // can't join the new one, because he has already paid for that race.
        var queue = Game.instance.raceQueueManager;
        MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
        queue.AddToQueue();
        // The join button only reflects the queue after a refresh, which is why the page is
        // refreshed after joining and again after leaving.
        UI.RefreshCurrentPage();
        Assert.False(next!.joinButton.Interactable);
        queue.RemoveFromQueue(true);
        UI.RefreshCurrentPage();
        run.Press(next.joinButton);
        run.Press(UI.dialogBoxManager.GetDialog<ConfirmChampionshipDialogBox>()!.continueButton!);
        run.RunUntil(() => UI.currentScreen is GarageScreen && !UI.isChangingScreen);
        // After the player has joined the championship, the garage opens, where he can buy a car.
        var garage = (GarageScreen)UI.currentScreen!;
        // Waits until the garage has selected a car of its own, so that this selection can't
        // replace the one made next.
        run.RunUntil(() => garage.vehicleWidgets.Exists(car => car.toggle.On));
        // Selects a car that is for sale. The buy button must be clickable before the test goes
        // on.
        garage.vehicleWidgets.Find(car => car.State == GarageVehicleWidget.States.Buy)!.toggle.On = true;
        run.RunUntil(() => Engine.World.Current.CanClick(garage.buyButton.Node));
        run.PressContinueUntil(() => UI.currentScreen is LeagueIntroScreen);
        run.RunUntil(() => UI.currentScreen is HomeScreen && !UI.isChangingScreen);
        Assert.False(CareerProgress.wasPromoted);
        // Class numbers fall as the player rises, so the next championship has a number one lower.
        Assert.Equal(championship.Class - 1, CareerProgress.currentChampionship!.Class);
    }

    [Fact]
    public void A_player_who_reaches_the_top_tier_joins_its_first_championship()
    {
        using var run = new RaceTestFixture();
        // The stored account and the running game get the same change, so no restart is needed.
        ChangeStoredAccount(account => SetPromotedToTopTier(account.CareerProgress));
        SetPromotedToTopTier(CareerProgress.data!);
        UI.ChangeScreen(UIScreenType.SeriesSelectScreen);
        SeriesItemButton? joinableSeriesButton = null;
        // SingleOrDefault throws if more than one series can be joined, so the wait also checks
        // that there is just one.
        run.RunUntil(() => (joinableSeriesButton = UI.currentScreen!.Node
            .GetAllBelow<SeriesItemButton>(shouldIncludeInactive: false)
            .SingleOrDefault(item => item.joinButton.Node.Active)) != null);
        // Closes the dialog of the daily reward, which opens at the start.
        UI.dialogBoxManager.HideAll(true);
        run.Press(joinableSeriesButton!.joinButton);
        run.Press(UI.dialogBoxManager.GetDialog<WelcomeToEndgameDialogBox>()!.continueButton!);
        run.RunUntil(() => UI.currentScreen is GarageScreen && !UI.isChangingScreen);
        Assert.True(Game.instance.playerRank.IsInEndGame());
        Assert.Equal(CareerProgress.currentSeries!.PromotionChampionship, CareerProgress.currentChampionshipID);
        // The dialog about the top tier has already been shown, so it doesn't open again on the home screen.
        Assert.False(EndGameDialogBox.ShouldOpenOnHomeScreen);

        // Sets the state after the race that brought the promotion,
        // when the player hasn't joined the new championship yet.
        static void SetPromotedToTopTier(PlayerChampionshipData progress)
        {
            progress.Series = 6;
            progress.HasJoinedSeries = false;
            progress.Promoted = true;
        }
    }

    [Fact]
    public void When_the_day_changes_the_top_tier_offers_the_circuits_of_the_new_day()
    {
        using var run = new RaceTestFixture();
        // Only the stored account changes here, so the game must restart before it knows the new
        // series.
        ChangeStoredAccount(account => NewAccount.StartInSeries(account, 6));
        App.instance.RestartGame(false, true);
        // Waits for the end of the restart. Until then, the game's instances may be missing or
        // still belong to the old career.
        run.RunUntil(() =>
            Game.IsActiveAndComplete() && Game.instance.playerRank.IsInEndGame()
            && UI is { isChangingScreen: false, currentScreen: HomeScreen });
        var titles = Game.instance.titleDataManager;
        var queue = Game.instance.raceQueueManager;
        var clock = Services.Current.Clock;
        // Stops ten seconds before the circuits change, so the calendar is opened while the old
        // day still applies.
        clock.ShiftTime(titles.GetNextTier7RefreshTimeSpan() - TimeSpan.FromSeconds(10));
        UI.ChangeScreen(UIScreenType.CalendarScreen);
        run.RunUntil(() => UI.currentScreen is CalendarScreen && !UI.isChangingScreen);
        run.RunUntil(() => queue.GetTimeToNextStart(GameModes.Championship) > TimeSpan.Zero);
        // So shortly before the change, no race may be open for entry.
        Assert.NotEqual(0, queue.GetSecondsUntilEntryOpens(GameModes.Championship));

        clock.ShiftTime(titles.GetNextTier7RefreshTimeSpan());
        // The time to the next change jumps from almost nothing to many hours when the new day
        // begins. A value above one hour therefore shows that the change has happened.
        run.RunUntil(() => titles.GetNextTier7RefreshTimeSpan() > TimeSpan.FromHours(1));
        // The calendar has stayed open since the day before, so this proves that it updates its
        // first row by itself.
        Assert.Equal(Localisation.Localise(queue.GetCircuitOfNextEnterableRace()!.Name),
            ((CalendarScreen)UI.currentScreen!).races[0].trackName.Text);
    }

    [Fact]
    public void A_race_cannot_be_entered_after_its_start()
    {
        using var run = new RaceTestFixture();
        var queue = Game.instance.raceQueueManager;
        // One second after the start, entry must be closed at once, before any frame has run. The
        // wait below checks that it opens again for a later race without further help.
        Services.Current.Clock.ShiftTime(queue.GetTimeToNextStart(GameModes.Championship) + TimeSpan.FromSeconds(1));
        Assert.NotEqual(0, queue.GetSecondsUntilEntryOpens(GameModes.Championship));
        run.RunUntil(() => queue.GetSecondsUntilEntryOpens(GameModes.Championship) == 0);
    }

    [Fact]
    public void The_race_countdown_stays_open_until_the_matchmaking_page_appears()
    {
        using var run = new RaceTestFixture();
        var queue = Game.instance.raceQueueManager;
        UI.ChangeScreen(UIScreenType.CalendarScreen);
        run.RunUntil(() => UI.currentScreen is CalendarScreen && !UI.isChangingScreen);
        // The queue is entered in the callback of the payment, so the player is queued only after
        // he has paid.
        queue.PayForRace(GameModes.Championship, () => queue.EnterRaceQueue(GameModes.Championship));
        run.RunUntil(() => queue.isInQueue);

        // A player who opens the tournament's shop while he is
        // queued for a race is told once why he can't buy anything.
        UI.ChangeScreen(UIScreenType.MastersStoreScreen);
        var purchasesDisabledDialog = UI.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()!;
        run.RunUntil(purchasesDisabledDialog.IsActive);
        purchasesDisabledDialog.Hide();
        // The dialog has been closed and must not return while the player stays in the shop.
        run.AdvanceClock(TimeSpan.FromSeconds(1));
        Assert.False(purchasesDisabledDialog.IsActive());
        // Stops three seconds before the race, when the countdown has to be visible.
        run.AdvanceClock(queue.GetTimeToRace() - TimeSpan.FromSeconds(3));
        var countdown = UI.dialogBoxManager.GetDialog<RaceStartDialogBox>()!;
        run.RunUntil(countdown.IsActive);
        run.AdvanceClock(queue.GetTimeToRace());
        // Ends as soon as either event happens. If the countdown closes first, the matchmaking
        // page is missing and the next line fails.
        run.RunUntil(() => UI.currentScreen is MatchmakingScreen || !countdown.IsActive());
        Assert.IsType<MatchmakingScreen>(UI.currentScreen);
        run.RunUntil(() => !countdown.IsActive());
    }

    [Fact]
    public void The_rank_is_known_at_the_start_and_the_home_screen_shows_the_points_to_the_next_one()
    {
        using var run = new RaceTestFixture();
        // Both changes must be stored before the restart, because the test checks the rank that
        // the game loads at its start.
        ChangeStoredAccount(account => (account.CareerProgress.Series, account.CareerProgress.Championship) = (6, 65));
        ChangeStoredAccount(account => account.Player.Set(PlayerDataKeys.RANK_POINTS, 1000));
        run.RestartGame();
        Assert.Equal(Career.GameEnums.RankGroup.Bronze, Game.instance.playerRank.GetCurrentEndGameRank()!.Group);
        var rankWidget = UI.GetScreen<HomeScreen>()!.championshipWidget.championshipWidget;
        Assert.StartsWith("1,000 / 1,020", rankWidget.pointsLabel.VisibleText);
        // The slider shows the progress within the rank, not the share of all points. The rank
        // runs from 800 to 1,020 points, so 1,000 points are 200 of 220, or about 0.91.
        Assert.Equal(200 / 220f, rankWidget.pointsSlider.Value, 2);
        Assert.Equal(20, Game.instance.playerRank.PointsToNextRank);

        // The page doesn't promise promotion bonuses that were already paid.
        UI.dialogBoxManager.HideAll(true);
        UI.ChangeScreen(UIScreenType.RankOverviewScreen);
        // The first two ranks are already reached, so their rows show "Yours" instead of a bonus.
        Assert.Equal([true, true, false, false, false, false],
            run.CurrentScreen<RankOverviewScreen>().Node.GetAllBelow<UIRankPrizes>()
                .Select(rankRow => rankRow.promotionBonus.Text == "Yours"));

        // The races of a new rank are unlocked one by one, and the newest one is always selected.
        CareerProgress.SetEndgameChampionship(66);
        // In each pass, the race is open and the one after it is locked. Storing its result
        // unlocks the next: after race 0, race 1 must be selected.
        foreach (var raceIndex in new[] { 0, 1 })
        {
            Assert.Equal(raceIndex, Game.instance.raceQueueManager.nextRaceIndex);
            Assert.False(CareerProgress.IsRaceLockedInCurrentChampionship(raceIndex));
            Assert.True(CareerProgress.IsRaceLockedInCurrentChampionship(raceIndex + 1));
            CareerProgress.raceIndex = raceIndex;
            CareerProgress.StoreRaceResult(3, 3);
        }
    }

    [Fact]
    public void After_a_top_tier_race_the_gained_rank_points_are_shown()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ChangeStoredAccount(account =>
        {
            account.CareerProgress.Series = 6;
            account.CareerProgress.Championship = 65;
            account.CareerProgress.HasJoinedSeries = true;
            account.Player.Set(PlayerDataKeys.RANK_POINTS, 1000);
            // Stores the outcome of a race, with places 1 and 2, directly in the backend. The test
            // needs no actual race, and the restarted game finds the result waiting.
            RaceOutcomes.Store(account,
                new() { Mode = GameModes.Championship, Championship = 65, Series = 6 }, new() { D1Pos = 1, D2Pos = 2 });
        });
        run.RestartGame();
        // The game reports the stored race in a message after the start. Continuing leads to the
        // rewards page.
        run.WaitForMessage().OnContinueButton();
        var rank = run.CurrentScreen<PostRaceRewardsScreen>().championshipWidget;
        // The account began with 1,000 points, so the gain is the new total minus 1,000. A total
        // of 1,035 would be shown as "+35".
        run.RunUntil(() => rank.Node.GetAllBelow<Engine.Label>(shouldIncludeInactive: false)
            .Any(label => label.Text == $"+{PostRaceRewards.GetPostRaceRewards()!.RankPoints - 1000}"));
    }

    /// <summary>
    /// In careers of earlier versions, all races are unlocked from the
    /// start. Each has the result 0 until the player has driven it.
    /// </summary>
    [Theory]
    [InlineData(1, 2)]
    [InlineData(3, 0)]
    public void After_a_restart_a_championship_continues_after_the_last_race_that_was_driven(int lastRaceIndex,
        int expectedRaceIndex)
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ChangeStoredAccount(account =>
        {
            // The stored index decides, not the position of the results. After index 1 comes race
            // 2, and after index 3, the last of four races, the championship begins again at 0.
            // The results are the same in both cases.
            account.CareerProgress.RaceIndex = lastRaceIndex;
            account.CareerProgress.Results[CareerProgress.currentChampionship!.IDString] = [0, 12, 0, 0];
        });
        run.RestartGame();
        Assert.Equal(expectedRaceIndex, Game.instance.raceQueueManager.nextRaceIndex);
    }

    [Fact]
    public void An_exhibition_race_pays_prize_money_but_no_championship_points()
    {
        using var run = new RaceTestFixture(hasExperiencedTeam: true);
        ChangeStoredAccount(account => (account.CareerProgress.Series, account.CareerProgress.HasJoinedSeries) =
            (account.CareerProgress.Series, true));
        // The points are noted before the race, because they must be the same at the end.
        var points = CareerProgress.GetTotalChampionshipPoints(CareerProgress.currentChampionship!);
        run.StartCareerRace(GameModes.Exhibition);
        // The money is read after the race has started, so an entry fee paid earlier can't hide
        // the prize.
        var money = Game.instance.financeManager.money;
        run.RunToPodium();
        run.PressContinueUntil(() => UI.currentScreen is HomeScreen && !UI.isChangingScreen);
        Assert.True(Game.instance.financeManager.money > money);
        Assert.Equal(points, CareerProgress.GetTotalChampionshipPoints(CareerProgress.currentChampionship!));
    }
}
