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
    private static PlayerChampionship CareerProgress => Game.instance.player.playerChampionshipData;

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
    public void A_player_gets_through(string film)
    {
        var folder = Directory.CreateTempSubdirectory("film");
        Assert.Empty(new Film(Run, folder.FullName).Play(Path.Combine(ContentFolder.Root, "..", "tests", "films", $"{film}.film")));
        folder.Delete(recursive: true);
    }

    [Fact]
    public void The_calendar_goes_once_round_from_the_next_race_on()
    {
        OpenScreen(UIScreenType.CalendarScreen);
        var (screen, races) = ((CalendarScreen)Manager.currentScreen!, CareerProgress.currentChampionship!.Races);
        var shown = screen.races.Where(race => race.Node.ActiveSelf).Select(race => race.trackName.Text).ToList();
        var next = Game.instance.raceQueueManager.nextRaceIndex;
        Assert.Equal(Enumerable.Range(next, races.Count + 1).Select(race => NameOf(races[race % races.Count])), shown);

        static string NameOf(ChampionshipData.CircuitAndLayout race) =>
            Localisation.Localise(Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout)!.Name);
    }

    /// <summary>
    /// Nobody can enter a race in the last seconds before its start. Until the race has started, all buttons for
    /// entering it say so.
    /// </summary>
    [Theory]
    [InlineData(GameModes.Championship, UIScreenType.CalendarScreen, "Enter Race")]
    [InlineData(GameModes.Exhibition, UIScreenType.ExhibitionRaceScreen, "Enter Race")]
    public void Entries_are_closed_for_the_last_seconds_before_a_start(GameModes mode, UIScreenType page, string open)
    {
        var queue = Game.instance.raceQueueManager;
        OpenScreen(page);
        foreach (var (left, says) in new[] { (4, open), (1.8, "Entries open in 2 s"), (.8, "Entries open in 1 s"), (-.2, open) })
        {
            Services.Current.Clock.Move(left < 0 ? TimeSpan.FromSeconds(1) : queue.GetTimeTo(mode) - TimeSpan.FromSeconds(left));
            RunSeconds(.1f);
            var way = Manager.currentScreen is CalendarScreen calendar ? calendar.races[0].enterRaceButton!.button : ((ExhibitionRaceScreen)Manager.currentScreen!).raceButton.button;
            Assert.Contains(way.Node.Below<Label>(alsoInactive: false), label => label.VisibleText == says);
            Assert.Equal(says == open, way.Interactable);
        }
    }

    [Fact]
    public void Races_start_on_time_though_the_clock_is_set_back()
    {
        var queue = Game.instance.raceQueueManager;
        Open<HomeScreen>();
        MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
        queue.AddToQueue();
        Services.Current.Clock.Move(TimeSpan.FromDays(-2));
        RunSeconds(.1f);
        Assert.InRange(queue.GetTimeToRace().TotalMinutes, 0, 5);
        Services.Current.Clock.Move(queue.GetTimeToRace() - TimeSpan.FromSeconds(4));
        Assert.True(RunUntil(() => Dialogs.TryGetCachedDialog<RaceStartDialogBox>()?.IsActive() == true));
    }

    [Fact]
    public void The_race_behind_the_last_one_stays_the_next_whatever_the_clock_says()
    {
        var (queue, races) = (Game.instance.raceQueueManager, CareerProgress.currentChampionship!.Races.Count);
        CareerProgress.data!.Results[CareerProgress.currentChampionship.IDString] = [.. new int[races]];
        CareerProgress.raceIndex = races - 1;
        CareerProgress.StoreRaceResult(3, 3);
        RunSeconds(.2f);
        for (var start = 0; start < races; start++)
        {
            Assert.Equal(0, queue.nextRaceIndex);
            Services.Current.Clock.Move(queue.GetCalendarCountdownSeconds() + TimeSpan.FromSeconds(1));
            RunSeconds(.2f);
        }
    }

    [Fact]
    public void A_race_beyond_the_next_new_one_is_locked()
    {
        CareerProgress.data!.Results[CareerProgress.currentChampionship!.IDString] = [12];
        OpenScreen(UIScreenType.CalendarScreen);
        var screen = (CalendarScreen)Manager.currentScreen!;
        var next = Game.instance.raceQueueManager.nextRaceIndex;
        for (var row = 1; row < 5; row++) Assert.Equal((next + row) % 4 > 1, screen.races[row].lockedTrackImage.Node.ActiveSelf);
    }

    [Fact]
    public void Home_offers_the_next_race_that_is_open()
    {
        CareerProgress.data!.Results.Remove(CareerProgress.currentChampionship!.IDString);
        var (home, first) = (Open<HomeScreen>(), CareerProgress.currentChampionship.Races[0]);
        Assert.Equal(Localisation.Localise(Game.instance.circuitManager.GetCircuitByLocationNameLayout(first.circuit, first.layout)!.Name), home.RaceTrackText.Text);
    }

    [Theory]
    [InlineData(GameModes.Exhibition, true)]
    [InlineData(GameModes.Tournament, false)]
    public void A_page_leaves_no_queue_but_its_own(GameModes entered, bool isItsOwn)
    {
        var queue = Game.instance.raceQueueManager;
        Open<HomeScreen>();
        MultiplayerClient.instance.data.SetGameMode(entered);
        queue.AddToQueue();
        var page = Open<ExhibitionRaceScreen>();
        Assert.Equal(isItsOwn, page.enteredRace.Node.ActiveSelf);
        Assert.False(page.raceButton.button.Node.Active && page.raceButton.button.Interactable);
        page.OnCancelRaceButton();
        Assert.Equal(!isItsOwn, queue.isInQueue);
    }

    [Fact]
    public void The_clock_of_an_automatic_entry_goes_with_it()
    {
        Open<DriverScreen>();
        var (queue, clock) = (Game.instance.raceQueueManager, Manager.navigationBars.frontendTopBar.raceCountdownObject);
        queue.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddMinutes(1));
        Assert.True(clock.ActiveSelf);
        queue.SetTournamentNotifyTime(DateTime.MinValue);
        Assert.False(clock.ActiveSelf);
    }

    [Fact]
    public void An_offer_of_more_than_the_wallet_holds_is_not_sent()
    {
        var driver = Free();
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        Game.instance.financeManager.SetMoney(1, false);
        ((ContractNegotiationScreen)Manager.currentScreen!).OnContinueButton();
        RunSeconds(1);
        Assert.Empty(driver.dealOffer.Where((value, i) => i == 0 && value > 0));
    }

    [Fact]
    public void Whoever_signs_sits_in_the_car_for_game_and_backend_alike()
    {
        var driver = Free();
        DriverContracts.SetContractOptions(1, 4, 0, 0);
        var signed = false;
        DriverContracts.ResetDriverContract(driver, () => DriverContracts.OfferDriverContract(driver, 1, 4, 1, 0, () => DriverContracts.HireDriver(driver, 1, () => signed = true), () => { }));
        Assert.True(RunUntil(() => signed));
        Assert.Same(driver, Team.driver2);
        RunSeconds(1);

        var stored = "";
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest(["Team"]), reply => stored = Json.Read<TeamSerialized>(reply.Data["Team"]).Drivers[1].ItemId);
        Assert.True(RunUntil(() => stored.Length > 0));
        Assert.Equal(driver.itemId, stored);
    }

    [Fact]
    public void A_trained_driver_costs_what_the_talks_say()
    {
        var driver = Free();
        driver.state.Stats = [9, 9, 9, 9, 9, 9];
        Run.Account.Arrange(call => (call.Driver(driver.itemId).State.Stats, call.Player[CurrencyType.Money]) = ([9, 9, 9, 9, 9, 9], 5000));
        Game.instance.financeManager.SetMoney(5000, false);
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        var cost = ((ContractNegotiationScreen)Manager.currentScreen!).costSelection;
        cost.SetToIndex(4);
        var (price, signed) = (cost.currentValue, false);
        DriverContracts.OfferDriverContract(driver, 1, 4, 1, 0, () => DriverContracts.HireDriver(driver, 1, () => signed = true), () => { });
        Assert.True(RunUntil(() => signed));
        Assert.Equal(5000 - price, Game.instance.financeManager.money);
    }

    [Fact]
    public void A_refusal_costs_patience_shows_how_near_the_offer_came_and_asks_for_another_one()
    {
        var driver = Free();
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen && driver.dealPoint > 0));
        var (page, answer, patience) = ((ContractNegotiationScreen)Manager.currentScreen!, Dialogs.GetDialog<ContractNegotiationDialogBox>()!, driver.patience);
        Assert.Equal((0, 0), (page.costSelection.index, page.staffSelection.index));

        page.OnContinueButton();
        Assert.True(RunUntil(() => answer.continueButton!.Interactable));
        answer.OnContinueButton();
        Assert.Equal(patience - 1, driver.patience);
        Assert.InRange(driver.dealOfferValue, 1, driver.dealPoint - 1);
        Assert.False(page.offerButton.Interactable);
        RunSeconds(3);
        Assert.Equal(driver.dealOfferValue, page.offer.Offer);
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
    public void A_team_without_people_to_spare_can_win_every_driver()
    {
        var content = Game.instance.titleDataManager.career;
        Assert.All(content.Cards.Drivers, driver => Assert.True(DriverRules.RateOffer(driver.ID, 1, 4, 0, 0) >= DriverRules.GetContractTerms(content, driver.ID, new()).DealPoint));
    }

    [Theory]
    [InlineData(2, (int)Place.C, 2, (int)Place.B)]
    [InlineData(2, (int)Place.A, 3, (int)Place.D)]
    [InlineData(1, (int)Place.Count, 1, (int)Place.Count)]
    public void A_card_opens_at_the_place_after_the_last_one_where_it_is_shut(int series, int place, int opensIn, int opensAt) =>
        Assert.Equal((opensIn, opensAt), UIDriver.FirstPlaceOpen(series, place));

    [Fact]
    public void A_tier_of_the_ladder_promises_the_cards_that_open_in_it() => Assert.All(Game.instance.seriesManager.series, tier =>
        Assert.All(tier.GetAllDriversUnlocked().Concat<BalanceData>(tier.GetAllStrategiesUnlocked()), card =>
            Assert.Equal(tier.ID, UIDriver.FirstPlaceOpen(card.UnlockSeries, card.UnlockClass).Series)));

    [Fact]
    public void Training_starts_from_what_a_driver_has_learnt()
    {
        var driver = Team.driver1!;
        var dialog = Dialogs.GetDialog<DriverLevelUpDialogBox>()!;
        dialog.Show(driver, null, DriverLevelUpDialogBox.Mode.Upgrade);
        int[] learnt = [.. Skills.Select(driver.GetUnmodifiedStat)];
        Assert.Contains(Skills, skill => driver.GetStat(skill) != driver.GetUnmodifiedStat(skill));
        Assert.Equal(learnt, dialog.driverStats.Select(row => int.Parse(row.stat.Text)));
    }

    private static readonly DriverBalanceData.DriverStats[] Skills = [.. Enum.GetValues<DriverBalanceData.DriverStats>()[..^1]];

    [Fact]
    public void Every_driver_has_room_for_the_points_of_each_of_his_levels()
    {
        var (content, points) = (Game.instance.titleDataManager.career, Game.instance.titleDataManager.balanceDataTable.upgradePointsPerLevel);
        Assert.All(content.Cards.Drivers, data =>
        {
            var card = new DriverInventoryItem(data.ID);
            while (!card.isAtMaxLevel) card.level++;
            Assert.InRange(card.level * points, points, data.Stats.Sum(skill => 100 - skill));
            Assert.Equal(card.level, DriverRules.GetLevelsInReach(content, data.ID, new() { XP = 1_000_000 }));
            Assert.False(DriverRules.CanLearnMore(content, data.ID, new() { Level = card.level }));
        });
    }

    [Fact]
    public void Drivers_are_compared_by_what_they_bring_themselves()
    {
        string[] before = Gains(), team = [.. Skills.Select(skill => $"{Team.driver1!.GetStat(skill)} {Team.driver2!.GetStat(skill)}")];
        foreach (var car in new[] { 0, 1 }) Team.GetCar(car).SetStrategy(Game.instance.inventoryManager.GetStrategyCard("MR6"));
        Assert.NotEqual(team, Skills.Select(skill => $"{Team.driver1!.GetStat(skill)} {Team.driver2!.GetStat(skill)}"));
        Assert.Equal(before, Gains());

        string[] Gains()
        {
            OpenScreen(UIScreenType.HomeScreen);
            DriverDetailsScreen.OpenWithDriver(Free());
            Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen));
            var page = (DriverDetailsScreen)Manager.currentScreen!;
            return [page.gain.Text, .. page.driver.driverStats.Select(row => row.changeLabel.Text)];
        }
    }

    [Fact]
    public void What_stands_in_the_way_of_a_race_is_settled_one_after_the_other()
    {
        Open<RaceEventsScreen>();
        var (game, home) = (Game.instance, Open<HomeScreen>());
        var (driver, strategy) = (Team.driver1!, Team.GetCar(0).strategy);
        var (races, skill) = (driver.contractRaceCount, driver.state.Stats[0]);
        driver.SetContractRaceCount(0);
        driver.state.Stats[0] = 200;
        Team.GetCar(0).SetStrategy(game.inventoryManager.GetStrategyCard(game.gmaManager.PublicBannedStrat));

        Assert.Contains(Localisation.Localise(Texts.YourDrivers), Stopped());
        driver.SetContractRaceCount(races);
        Assert.Contains(Localisation.Localise(Texts.BannedStrategyTitle), Stopped());
        Team.GetCar(0).SetStrategy(strategy);
        Assert.Contains(Localisation.Localise(Texts.RetrainNeeded), Stopped());
        driver.state.Stats[0] = skill;
        home.careerRace.OnRaceButton();
        Assert.True(RunUntil(() => Manager.currentScreen is CalendarScreen));

        string[] Stopped()
        {
            home.careerRace.OnRaceButton();
            RunSeconds(.5f);
            string[] said = [.. Dialogs.openDialogs.Last().Node.Below<Label>(alsoInactive: false).Select(label => label.Text)];
            Dialogs.HideAll(false);
            Assert.Same(home, Manager.currentScreen);
            return said;
        }
    }

    [Fact]
    public void A_banned_strategy_can_be_put_on_a_car_but_not_while_a_race_waits_that_forbids_it()
    {
        // Sets a series in which all strategies that can be banned are available.
        var series = CareerProgress.data!.Series;
        CareerProgress.data.Series = 5;
        Game.instance.raceQueueManager.RemoveFromQueue(true);
        Open<RaceEventsScreen>();
        var (game, page) = (Game.instance, Open<DriverStrategyOptionsScreen>());
        var free = game.gmaManager.GetAvailableUnbannedStrats().First(card => !Enumerable.Range(0, 2).Any(car => Team.GetCar(car).strategy?.itemId == card.ID));
        page.osaList.SetItems(game.balanceDataManager.GetAllValidStrategyCards().Where(card => card.ID == game.gmaManager.PublicBannedStrat).Append(free));
        Assert.True(RunUntil(() => page.osaList.Rows.Count == 2));
        Assert.Equal([true, true], Selectable());
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        game.raceQueueManager.AddToQueue();
        page.SetDirtyFlag();
        Assert.Equal([false, true], Selectable());
        game.raceQueueManager.RemoveFromQueue(true);

        IEnumerable<bool> Selectable() => page.osaList.Rows.OrderBy(row => row.Key).Select(row => row.Value.selectButton.Node.Active);

        // In the next week, another strategy is banned. The page shows this even if it has stayed open.
        Services.Current.Clock.Move(TimeSpan.FromDays(7));
        Assert.True(RunUntil(() =>
        {
            game.gmaManager.Update();
            return !page.osaList.Rows[0].bannedObjects[0].Active;
        }));
        CareerProgress.data.Series = series;
    }

    [Fact]
    public void Who_cannot_pay_the_fee_is_told_and_not_queued()
    {
        var calendar = Open<CalendarScreen>();
        Game.instance.financeManager.SetMoney(1, false);
        calendar.races[0].enterRaceButton!.OnButton();
        RunSeconds(1);
        Assert.IsType<MoneyDialogBox>(Dialogs.openDialogs.Single());
        Assert.False(Game.instance.raceQueueManager.isInQueue);
    }

    [Fact]
    public void Leaving_the_queue_gives_the_fee_back_once()
    {
        var (queue, calendar) = (Game.instance.raceQueueManager, Open<CalendarScreen>());
        var money = Game.instance.financeManager.money;
        calendar.races[0].OnEnterRace();
        Assert.True(RunUntil(() => queue.isInQueue));
        Assert.True(Game.instance.financeManager.money < money);
        calendar.OnCancelRaceButton();
        RunSeconds(.5f);
        ((GenericConfirmationDialogBox)Dialogs.openDialogs.Last()).OnContinueButton();
        Assert.True(RunUntil(() => Game.instance.financeManager.money == money));
        queue.GetRaceRefund();
        RunSeconds(1);
        Assert.Equal(money, Game.instance.financeManager.money);
    }

    private T Open<T>() where T : UIScreen
    {
        OpenScreen(Enum.Parse<UIScreenType>(typeof(T).Name));
        return (T)Manager.currentScreen!;
    }

    private static DriverInventoryItem Free()
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        return drivers.MinBy(driver => driver.GetOverallStat())!;
    }
}
