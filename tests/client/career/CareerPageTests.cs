/*
 * Drives the career screens and managers with a sample account and compares what the pages show
 * with the state of the game. A typical test opens a screen, changes the queue, clock, money or a
 * driver, lets the game run and then checks the widgets. Backend requests are answered through
 * callbacks while the game runs, so tests wait with RunUntil or RunSeconds before they look at a
 * result. Game, clock and dialogs are reached through shared instances, so the order of changes
 * within a test matters. Open and Free supply the typed screen and an unhired driver.
 */
using Career;
using Engine;
using Tests.Interface;
using VLTShared;
using Place = Career.ChampionshipData.ChampionshipClass;

namespace Tests.CareerPages;

/// <summary>The pages between home and the start of a race, with a real account.</summary>
public class CareerPageTests : InterfaceTest
{
    private static PlayerTeam Team => Game.instance.player.team;
    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;

    [Theory]
    [InlineData("contract")]
    [InlineData("levelup")]
    [InlineData("workshop")]
    [InlineData("myteam")]
    [InlineData("factory")]
    [InlineData("project")]
    [InlineData("rush")]
    [InlineData("ladder")]
    [InlineData("calendar")]
    [InlineData("exhibition")]
    [InlineData("sponsors")]
    [InlineData("assistant")]
    [InlineData("boards")]
    [InlineData("store")]
    [InlineData("membership")]
    [InlineData("tokens")]
    [InlineData("newcar")]
    [InlineData("pass")]
    [InlineData("team")]
    [InlineData("ways")]
    [InlineData("panels")]
    public void Every_step_of_a_scripted_career_succeeds(string scriptName)
    {
        // The runner gets this folder for its output. A failed assertion throws before the
        // deletion, so the folder of a failed script remains for inspection.
        var folder = Directory.CreateTempSubdirectory("film");
        // Play returns a collection that is empty on success, and a failed assertion prints its
        // entries.
        Assert.Empty(new ClickScriptRunner(Run, folder.FullName).Play(Path.Combine(ContentFolder.Root, "..", "tests",
            "films", $"{scriptName}.film")));
        folder.Delete(recursive: true);
    }

    [Fact]
    public void The_calendar_lists_each_race_starting_with_the_next_one()
    {
        OpenScreen(UIScreenType.CalendarScreen);
        var screen = (CalendarScreen)Manager.currentScreen!;
        var races = ChampionshipProgress.currentChampionship!.Races;
        // Inactive rows are skipped, because the screen can hold more rows than it shows.
        var shownCircuits = screen.races.Where(race => race.Node.IsSelfActive).Select(race => race.trackName.Text)
            .ToList();
        var next = Game.instance.raceQueueManager.nextRaceIndex;
        // The list has one row more than the championship has races, so it ends with the race it
        // began with. With 4 races and next = 2, the expected order is 2, 3, 0, 1, 2.
        Assert.Equal(Enumerable.Range(next, races.Count + 1).Select(race => GetCircuitName(races[race % races.Count])),
            shownCircuits);

        static string GetCircuitName(ChampionshipData.CircuitAndLayout race) =>
            Localisation.Localise(
                Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout)!.Name);
    }

    /// <summary>
    /// Nobody can enter a race in the last seconds before its start. Until the race has started, all buttons for
    /// entering it say so.
    /// </summary>
    [Theory]
    [InlineData(GameModes.Championship, UIScreenType.CalendarScreen, "Enter Race")]
    [InlineData(GameModes.Exhibition, UIScreenType.ExhibitionRaceScreen, "Enter Race")]
    public void Races_cannot_be_entered_in_the_last_seconds_before_their_start(GameModes mode, UIScreenType screenType,
        string open)
    {
        var queue = Game.instance.raceQueueManager;
        OpenScreen(screenType);
        // The seconds left are rounded up in the text: 1.8 gives "2 s" and 0.8 gives "1 s". The
        // cases must stay in this order, because each one continues from the clock of the one
        // before.
        foreach (var (left, expectedText) in new[]
            { (4, open), (1.8, "Entries open in 2 s"), (.8, "Entries open in 1 s"), (-.2, open) })
        {
            // A positive value moves the clock to that many seconds before the next start. The
            // last case instead goes one second on from 0.8 s before the start, which ends about
            // 0.2 s after it.
            Services.Current.Clock.ShiftTime(left < 0
                ? TimeSpan.FromSeconds(1)
                : queue.GetTimeToNextStart(mode) - TimeSpan.FromSeconds(left));
            RunSeconds(.1f);
            var enterButton = Manager.currentScreen is CalendarScreen calendar
                ? calendar.races[0].enterRaceButton!.button
                : ((ExhibitionRaceScreen)Manager.currentScreen!).raceButton.button;
            Assert.Contains(enterButton.Node.GetAllBelow<Label>(shouldIncludeInactive: false),
                label => label.VisibleText == expectedText);
            // The button may be pressed exactly when it shows the text for entering, so text and
            // state can't contradict each other.
            Assert.Equal(expectedText == open, enterButton.Interactable);
        }
    }

    [Fact]
    public void Races_start_on_time_even_if_the_clock_is_set_back()
    {
        var queue = Game.instance.raceQueueManager;
        Open<HomeScreen>();
        MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
        queue.AddToQueue();
        // The clock goes back after the player has joined the queue. If the wait were simply
        // measured against the changed clock, it would grow by two days and miss the range below.
        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(-2));
        RunSeconds(.1f);
        Assert.InRange(queue.GetTimeToRace().TotalMinutes, 0, 5);
        // Leaves 4 seconds until the race, which is when the start dialog has to be open or about
        // to open.
        Services.Current.Clock.ShiftTime(queue.GetTimeToRace() - TimeSpan.FromSeconds(4));
        Assert.True(RunUntil(() => Dialogs.TryGetCachedDialog<RaceStartDialogBox>()?.IsActive() == true));
    }

    [Fact]
    public void After_the_last_race_of_a_championship_its_first_race_always_comes_next()
    {
        var queue = Game.instance.raceQueueManager;
        var races = ChampionshipProgress.currentChampionship!.Races.Count;
        // Gives each race a result of 0, so the championship has an entry for all its races before
        // the last one is driven.
        ChampionshipProgress.data!.Results[ChampionshipProgress.currentChampionship.IDString] = [.. new int[races]];
        // The index must be set before the result is stored, so that the result counts for the
        // last race.
        ChampionshipProgress.raceIndex = races - 1;
        ChampionshipProgress.StoreRaceResult(3, 3);
        RunSeconds(.2f);
        // Each pass moves the clock one second beyond the next start. The first race must stay
        // next, because time alone doesn't advance the player's calendar.
        for (var start = 0; start < races; start++)
        {
            Assert.Equal(0, queue.nextRaceIndex);
            Services.Current.Clock.ShiftTime(queue.GetCalendarCountdownSeconds() + TimeSpan.FromSeconds(1));
            RunSeconds(.2f);
        }
    }

    [Fact]
    public void Races_after_the_next_undriven_one_are_locked()
    {
        // A single result means that only race 0 has been driven, which makes race 1 the next one.
        ChampionshipProgress.data!.Results[ChampionshipProgress.currentChampionship!.IDString] = [12];
        OpenScreen(UIScreenType.CalendarScreen);
        var screen = (CalendarScreen)Manager.currentScreen!;
        var next = Game.instance.raceQueueManager.nextRaceIndex;
        // Races 0 and 1 are open, 2 and 3 are locked. With next = 1, rows 1 to 4 show races 2, 3,
        // 0 and 1, so the first two of these rows are locked and the other two are open.
        for (var row = 1; row < 5; row++)
            Assert.Equal((next + row) % 4 > 1, screen.races[row].lockedTrackImage.Node.IsSelfActive);
    }

    [Fact]
    public void The_home_screen_offers_the_next_unlocked_race()
    {
        // Without any stored results, the championship has to begin at its first race.
        ChampionshipProgress.data!.Results.Remove(ChampionshipProgress.currentChampionship!.IDString);
        var homeScreen = Open<HomeScreen>();
        var first = ChampionshipProgress.currentChampionship.Races[0];
        Assert.Equal(
            Localisation.Localise(
                Game.instance.circuitManager.GetCircuitByLocationNameLayout(first.circuit, first.layout)!.Name),
            homeScreen.RaceTrackText.Text);
    }

    [Theory]
    [InlineData(GameModes.Exhibition, true)]
    [InlineData(GameModes.Tournament, false)]
    public void A_page_only_cancels_entries_for_its_own_kind_of_race(GameModes entered, bool isRaceOfThisPage)
    {
        var queue = Game.instance.raceQueueManager;
        Open<HomeScreen>();
        MultiplayerClient.instance.data.SetGameMode(entered);
        queue.AddToQueue();
        var page = Open<ExhibitionRaceScreen>();
        Assert.Equal(isRaceOfThisPage, page.enteredRace.Node.IsSelfActive);
        // Whatever race was entered, a second entry must be impossible, either because the button
        // is hidden or because it is disabled.
        Assert.False(page.raceButton.button.Node.Active && page.raceButton.button.Interactable);
        // Calls the handler directly, even where the page shows no entry to cancel. An exhibition
        // entry must then be gone, while a tournament entry must survive.
        page.OnCancelRaceButton();
        Assert.Equal(!isRaceOfThisPage, queue.isInQueue);
    }

    [Fact]
    public void The_countdown_disappears_when_an_automatic_race_entry_is_cancelled()
    {
        Open<DriverScreen>();
        var queue = Game.instance.raceQueueManager;
        var countdown = Manager.navigationBars.frontendTopBar.raceCountdownObject;
        // No frame runs before the checks, so setting the time has to switch the countdown at
        // once. DateTime.MinValue stands for no pending entry.
        queue.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddMinutes(1));
        Assert.True(countdown.IsSelfActive);
        queue.SetTournamentNotifyTime(DateTime.MinValue);
        Assert.False(countdown.IsSelfActive);
    }

    [Fact]
    public void An_offer_that_the_player_cannot_afford_is_not_sent()
    {
        var driver = Free();
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        // With a balance of 1, the offer made by the next call is too expensive.
        Game.instance.financeManager.SetMoney(1, false);
        ((ContractNegotiationScreen)Manager.currentScreen!).OnContinueButton();
        // Gives a wrongly sent offer time to arrive, since an immediate check would pass too
        // early.
        RunSeconds(1);
        // Only the first value of the encoded offer is examined. The check also passes if the
        // driver holds no values at all.
        Assert.Empty(driver.encodedContractOffer.Where((value, i) => i == 0 && value > 0));
    }

    [Fact]
    public void A_signed_driver_drives_the_car_in_the_game_and_in_the_backend()
    {
        var driver = Free();
        DriverContracts.SetContractOptions(1, 4, 0, 0);
        var signed = false;
        // Each step starts in the callback of the previous one: reset, offer, hire. If a step
        // fails, signed stays false and the wait below reports it.
        DriverContracts.ResetDriverContract(driver, () =>
            DriverContracts.OfferDriverContract(driver, 1, 4, 1, 0,
                () => DriverContracts.HireDriver(driver, 1, () => signed = true), () => { }));
        Assert.True(RunUntil(() => signed));
        Assert.Same(driver, Team.driver2);
        RunSeconds(1);

        // Reads the team back from the backend, because the check above only proves the state of
        // the running game. The second stored driver corresponds to driver2.
        var storedDriverId = "";
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest(["Team"]),
            reply => storedDriverId = Json.Read<TeamSerialized>(reply.Data["Team"]).Drivers[1].ItemId);
        Assert.True(RunUntil(() => storedDriverId.Length > 0));
        Assert.Equal(driver.itemId, storedDriverId);
    }

    [Fact]
    public void A_trained_driver_costs_the_price_shown_in_the_negotiation()
    {
        var driver = Free();
        driver.state.Stats = [9, 9, 9, 9, 9, 9];
        // Skills and money are changed in the backend as well as in the game. If the two sides
        // disagreed, the price shown and the price charged would rest on different drivers or
        // balances.
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.Driver(driver.itemId).State.Stats = [9, 9, 9, 9, 9, 9];
            account.Player[CurrencyType.Money] = 5000;
        });
        Game.instance.financeManager.SetMoney(5000, false);
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        var cost = ((ContractNegotiationScreen)Manager.currentScreen!).costSelection;
        // Index 4 matches the 4 passed in the offer below, so the price is read from the option
        // that is actually offered.
        cost.SetToIndex(4);
        // The price is copied before signing, so later changes to the page can't affect the
        // comparison.
        var (price, signed) = (cost.currentValue, false);
        DriverContracts.OfferDriverContract(driver, 1, 4, 1, 0,
            () => DriverContracts.HireDriver(driver, 1, () => signed = true), () => { });
        Assert.True(RunUntil(() => signed));
        Assert.Equal(5000 - price, Game.instance.financeManager.money);
    }

    [Fact]
    public void A_refused_offer_costs_patience_and_must_be_changed_before_the_next_try()
    {
        var driver = Free();
        ContractNegotiationScreen.OpenWithDriver(driver);
        // The page can open before the driver's deal point is known. The range check further down
        // needs a positive deal point.
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen && driver.dealPoint > 0));
        var page = (ContractNegotiationScreen)Manager.currentScreen!;
        var negotiationDialog = Dialogs.GetDialog<ContractNegotiationDialogBox>()!;
        var patience = driver.patience;
        // Both selections start at their first option. The test relies on this offer being too low
        // to be accepted.
        Assert.Equal((0, 0), (page.costSelection.index, page.staffSelection.index));

        page.OnContinueButton();
        Assert.True(RunUntil(() => negotiationDialog.continueButton!.Interactable));
        negotiationDialog.OnContinueButton();
        Assert.Equal(patience - 1, driver.patience);
        // The driver has rated the offer, but below his deal point. With a deal point of 50, the
        // value may be 1 to 49.
        Assert.InRange(driver.dealOfferValue, 1, driver.dealPoint - 1);
        Assert.False(page.offerButton.Interactable);
        // The page gets three seconds to bring the displayed attractiveness to the value of the
        // refused offer.
        RunSeconds(3);
        Assert.Equal(driver.dealOfferValue, page.offer.OfferAttractiveness);
        // Changing one option is enough to make the offer a new one, which unlocks the button.
        page.costSelection.selection.IncrementValue();
        Assert.True(page.offerButton.Interactable);

        // The player can't make the same offer again, even after he has left the page and come back.
        Manager.ChangeScreen(UIScreenType.HomeScreen);
        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen));
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        Assert.False(page.offerButton.Interactable);
    }

    [Fact]
    public void Every_driver_accepts_a_generous_offer_that_includes_no_staff()
    {
        // Goes through all drivers in the balancing tables. The rating may equal the deal point,
        // because an offer that just reaches it counts as accepted.
        var balancingTables = Game.instance.titleDataManager.careerBalancingTables;
        Assert.All(balancingTables.Cards.Drivers, driver => Assert.True(
            DriverCareerRules.RateOffer(driver.ID, new(1, 4, 0, 0))
            >= new CareerDriver(balancingTables, driver.ID, new()).ContractTerms.DealPoint));
    }

    /// <summary>
    /// The cases cover a step within a series (C to B), the step from class A to class D of the
    /// next series, and Count, which comes back unchanged.
    /// </summary>
    [Theory]
    [InlineData(2, (int)Place.C, 2, (int)Place.B)]
    [InlineData(2, (int)Place.A, 3, (int)Place.D)]
    [InlineData(1, (int)Place.Count, 1, (int)Place.Count)]
    public void Completing_a_championship_class_unlocks_its_drivers_and_strategies_for_the_next_class(int series,
        int championshipClass, int nextSeries, int nextClass) =>
        Assert.Equal((nextSeries, nextClass), UIDriver.GetNextCareerClass(series, championshipClass));

    /// <summary>
    /// A card names the class whose completion unlocks it, so that class is advanced by one step
    /// before the tier is compared. A card for series 2, class A, therefore belongs to tier 3.
    /// </summary>
    [Fact]
    public void Every_card_that_a_tier_lists_is_unlocked_in_that_tier() => Assert.All(
        Game.instance.seriesManager.series, tier =>
            Assert.All(tier.GetAllDriversUnlocked().Concat<BalanceData>(tier.GetAllStrategiesUnlocked()), card =>
                Assert.Equal(tier.ID, UIDriver.GetNextCareerClass(card.UnlockSeries, card.UnlockClass).Series)));

    [Fact]
    public void Training_starts_from_the_drivers_unmodified_skills()
    {
        var driver = Team.driver1!;
        var dialog = Dialogs.GetDialog<DriverLevelUpDialogBox>()!;
        dialog.Show(driver, null, DriverLevelUpDialogBox.Mode.Upgrade);
        int[] unmodifiedSkills = [.. Skills.Select(driver.GetUnmodifiedStat)];
        // Makes sure that a bonus is active. Without one, modified and unmodified skills would be
        // equal and the next check would prove nothing.
        Assert.Contains(Skills, skill => driver.GetStat(skill) != driver.GetUnmodifiedStat(skill));
        Assert.Equal(unmodifiedSkills, dialog.driverStats.Select(row => int.Parse(row.stat.Text)));
    }

    /// <summary>
    /// Leaves out the highest value of the enum, so the list has one entry for each skill row in
    /// the dialogs.
    /// </summary>
    private static readonly DriverBalanceData.DriverStats[] Skills =
        [.. Enum.GetValues<DriverBalanceData.DriverStats>()[..^1]];

    [Fact]
    public void Every_driver_can_use_the_skill_points_of_all_his_levels()
    {
        var balancingTables = Game.instance.titleDataManager.careerBalancingTables;
        var points = Game.instance.titleDataManager.balanceDataTable.upgradePointsPerLevel;
        Assert.All(balancingTables.Cards.Drivers, data =>
        {
            var card = new DriverInventoryItem(data.ID);
            while (!card.isAtMaxLevel) card.level++;
            // The points of all levels must fit into the room that the skills have below 100. Six
            // skills of 60, for example, leave 6 × 40 = 240 points. The lower bound also requires
            // at least one level.
            Assert.InRange(card.level * points, points, data.Stats.Sum(skill => 100 - skill));
            // The inventory item and the career rules each find the highest level in their own
            // way. A million experience points must lead to the level that the loop above reached.
            Assert.Equal(card.level,
                new CareerDriver(balancingTables, data.ID, new() { XP = 1_000_000 }).GetReachableLevelCount());
            Assert.False(
                new CareerDriver(balancingTables, data.ID, new() { Level = card.level }).IsMoreExperienceUseful);
        });
    }

    [Fact]
    public void Driver_comparisons_ignore_the_skill_bonuses_of_strategy_cards()
    {
        // Both sets of values are taken before the strategy cards change, as the basis for the two
        // comparisons below.
        string[] previousGains = GetShownGains(),
            team = [.. Skills.Select(skill => $"{Team.driver1!.GetStat(skill)} {Team.driver2!.GetStat(skill)}")];
        foreach (var car in new[] { 0, 1 })
            Team.GetCar(car).SetStrategy(Game.instance.inventoryManager.GetStrategyCard("MR6"));
        // Proves that the card really changes the drivers' current skills, so that unchanged gains
        // mean something.
        Assert.NotEqual(team, Skills.Select(skill => $"{Team.driver1!.GetStat(skill)} {Team.driver2!.GetStat(skill)}"));
        Assert.Equal(previousGains, GetShownGains());

        string[] GetShownGains()
        {
            // Goes back to the home screen first. On the second call the details page is still
            // open, and the wait below would otherwise end before the page had been opened again.
            OpenScreen(UIScreenType.HomeScreen);
            DriverDetailsScreen.OpenWithDriver(Free());
            Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen));
            var page = (DriverDetailsScreen)Manager.currentScreen!;
            return [page.ratingDifference.Text, .. page.driver.driverStats.Select(row => row.changeLabel.Text)];
        }
    }

    [Fact]
    public void Reasons_why_the_player_cannot_race_are_shown_one_at_a_time()
    {
        Open<RaceEventsScreen>();
        var (game, homeScreen) = (Game.instance, Open<HomeScreen>());
        var driver = Team.driver1!;
        var strategy = Team.GetCar(0).strategy;
        var races = driver.contractRaceCount;
        var skill = driver.state.Stats[0];
        // Creates three obstacles at once: no races left in the contract, a skill of 200 and a
        // banned strategy. They are removed one by one in the order in which the game reports
        // them.
        driver.SetRemainingContractRaceCount(0);
        driver.state.Stats[0] = 200;
        Team.GetCar(0).SetStrategy(game.inventoryManager.GetStrategyCard(game.gmaManager.PublicBannedStrat));

        Assert.Contains(Localisation.Localise(Texts.YourDrivers), GetObstacleTexts());
        driver.SetRemainingContractRaceCount(races);
        Assert.Contains(Localisation.Localise(Texts.BannedStrategyTitle), GetObstacleTexts());
        Team.GetCar(0).SetStrategy(strategy);
        Assert.Contains(Localisation.Localise(Texts.RetrainNeeded), GetObstacleTexts());
        driver.state.Stats[0] = skill;
        // With the old contract, strategy and skill restored, the same button has to lead to the
        // calendar.
        homeScreen.careerRace.OnRaceButton();
        Assert.True(RunUntil(() => Manager.currentScreen is CalendarScreen));

        string[] GetObstacleTexts()
        {
            // Presses the race button, reads the texts of the topmost dialog and closes all
            // dialogs, so the next call starts clean. The player must still be on the home screen.
            homeScreen.careerRace.OnRaceButton();
            RunSeconds(.5f);
            string[] dialogTexts =
            [
                .. Dialogs.openDialogs.Last().Node.GetAllBelow<Label>(shouldIncludeInactive: false)
                    .Select(label => label.Text)
            ];
            Dialogs.HideAll(false);
            Assert.Same(homeScreen, Manager.currentScreen);
            return dialogTexts;
        }
    }

    [Fact]
    public void A_banned_strategy_can_be_selected_unless_the_player_has_entered_a_race_that_forbids_it()
    {
        // Sets a series in which all strategies that can be banned are available.
        var series = ChampionshipProgress.data!.Series;
        ChampionshipProgress.data.Series = 5;
        Game.instance.raceQueueManager.RemoveFromQueue(true);
        Open<RaceEventsScreen>();
        var game = Game.instance;
        var page = Open<DriverStrategyOptionsScreen>();
        // Takes a permitted strategy that neither car uses, to compare with the banned one.
        var free = game.gmaManager.GetAvailableUnbannedStrats().First(card =>
            !Enumerable.Range(0, 2).Any(car => Team.GetCar(car).strategy?.itemId == card.ID));
        // The banned card comes first, so row 0 is the banned strategy and row 1 the permitted
        // one. The checks below depend on this order.
        page.osaList.SetItems(game.balanceDataManager.GetAllValidStrategyCards()
            .Where(card => card.ID == game.gmaManager.PublicBannedStrat).Append(free));
        Assert.True(RunUntil(() => page.osaList.VisibleRows.Count == 2));
        Assert.Equal([true, true], GetSelectButtonVisibility());
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        game.raceQueueManager.AddToQueue();
        // Joining the queue doesn't go through the page, so it has to be told to refresh its rows.
        page.SetDirtyFlag();
        Assert.Equal([false, true], GetSelectButtonVisibility());
        game.raceQueueManager.RemoveFromQueue(true);

        IEnumerable<bool> GetSelectButtonVisibility() => page.osaList.VisibleRows.OrderBy(row => row.Key)
            .Select(row => row.Value.selectButton.Node.Active);

        // In the next week, another strategy is banned. The page shows this even if it has stayed open.
        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(7));
        // The ban manager is updated on each try, because the new ban may need several updates to
        // arrive. Row 0 loses its mark once its strategy is no longer banned.
        Assert.True(RunUntil(() =>
        {
            game.gmaManager.Update();
            return !page.osaList.VisibleRows[0].bannedObjects[0].Active;
        }));
        ChampionshipProgress.data.Series = series;
    }

    [Fact]
    public void A_player_who_cannot_pay_the_entry_fee_gets_a_message_and_is_not_queued()
    {
        var calendar = Open<CalendarScreen>();
        Game.instance.financeManager.SetMoney(1, false);
        calendar.races[0].enterRaceButton!.OnButton();
        RunSeconds(1);
        // Single also fails if the attempt opens a second dialog beside the message about money.
        Assert.IsType<MoneyDialogBox>(Dialogs.openDialogs.Single());
        Assert.False(Game.instance.raceQueueManager.isInQueue);
    }

    [Fact]
    public void Leaving_the_queue_refunds_the_entry_fee_once()
    {
        var queue = Game.instance.raceQueueManager;
        var calendar = Open<CalendarScreen>();
        // The balance is noted before the fee is paid, so the refund can be checked to the exact
        // amount.
        var money = Game.instance.financeManager.money;
        calendar.races[0].OnEnterRace();
        Assert.True(RunUntil(() => queue.isInQueue));
        Assert.True(Game.instance.financeManager.money < money);
        calendar.OnCancelRaceButton();
        // The entry is only cancelled once the player confirms, and the dialog needs a moment to
        // open.
        RunSeconds(.5f);
        ((GenericConfirmationDialogBox)Dialogs.openDialogs.Last()).OnContinueButton();
        Assert.True(RunUntil(() => Game.instance.financeManager.money == money));
        // Asks for the refund a second time. The wait that follows gives a wrong second payment
        // time to show up in the balance.
        queue.GetRaceRefund();
        RunSeconds(1);
        Assert.Equal(money, Game.instance.financeManager.money);
    }

    /// <summary>
    /// Finds the screen type by the name of the class, so both names must match: HomeScreen opens
    /// UIScreenType.HomeScreen. A class without such a value makes Enum.Parse throw.
    /// </summary>
    private T Open<T>() where T : UIScreen
    {
        OpenScreen(Enum.Parse<UIScreenType>(typeof(T).Name));
        return (T)Manager.currentScreen!;
    }

    /// <summary>
    /// Returns the unhired driver with the lowest overall skill. While nobody is hired and no skill
    /// changes, repeated calls find the same driver, which the comparison of shown gains relies on.
    /// At least one unhired driver must exist.
    /// </summary>
    private static DriverInventoryItem Free()
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        return drivers.MinBy(driver => driver.GetOverallStat())!;
    }
}
