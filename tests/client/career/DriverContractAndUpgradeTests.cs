/*
 * Plays through the pages and dialogs where a team gets better, and checks both what the player
 * sees and what the backend has stored. Many tests begin by putting the account into a special
 * state, such as an expired contract. The backend and the running game hold separate copies of
 * that state, so tests often change both to the same values. Actions finish over several frames: a
 * test presses a button, then runs the game with RunUntil until the result appears. Pay,
 * RestartWithAcceptedOffer and PressHireOnPageOf hold steps that several tests share.
 */
using Career;
using Engine;
using Tests.Interface;
using VLTShared;
using Notification = PopupNotificationQueue.NotificationType;

namespace Tests.CareerPages;

/// <summary>How the player improves his team: with training, upgrades, new parts, new drivers and contracts.</summary>
public class DriverContractAndUpgradeTests : InterfaceTest
{
    private static PlayerTeam Team => Game.instance.player.team;

    /// <summary>The team's race statistics, as the backend would send them to the server that runs a race.</summary>
    private TeamRaceStats RaceDeck()
    {
        // Filled in by the callback once the backend has answered; RunUntil keeps the game going
        // until then. Just one player is asked for, so his entry is entries[0].
        TeamRaceStats? deck = null;
        BackendClient.Send(
            server => server.Servers_GetAllMatchPlayersSimStats(
                new() { players = [new() { id = Team.GetPlayfabID() }] }),
            entries => deck = Json.Read<TeamRaceStats>(entries[0].RaceDeck));
        Assert.True(RunUntil(() => deck != null));
        return deck!;
    }

    [Fact]
    public void An_engine_upgrade_a_new_part_and_driver_training_all_count_in_the_next_race()
    {
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.CareerProgress.Series = 3;
            Array.Fill(account.Materials.DevItems, 900);
        });
        var driver = Team.driver1!;
        var engine = Team.GetCar(0).engine!;
        var parts = Game.instance.partsManager;
        // RaceDeck reads from the backend, so the comparisons below show that an improvement was
        // stored there and not just displayed.
        var initialStats = RaceDeck();

        // One place for each driver stat. All 6 points go into Overtaking, so OV must rise by
        // exactly 6.
        var points = new int[6];
        points[(int)DriverBalanceData.DriverStats.Overtaking] = 6;
        UpgradeCard.Upgrade(driver, points);
        Assert.True(RunUntil(UpgradeCard.IsReady));
        var statsAfterTraining = RaceDeck();
        Assert.Equal(initialStats.Driver1Stats!.OV + 6, statsAfterTraining.Driver1Stats!.OV);

        UpgradeEngine.UpgradeTopSpeed(engine);
        UpgradeEngine.UpgradeReliability(engine);
        Assert.True(RunUntil(UpgradeEngine.IsReady));
        var statsAfterEngineUpgrade = RaceDeck();
        Assert.True(statsAfterEngineUpgrade.Car1Stats.PERF > initialStats.Car1Stats.PERF
            && statsAfterEngineUpgrade.Car1Stats.REL > initialStats.Car1Stats.REL);

        // The steps depend on one another: the part is levelled up, then built, then fitted to car
        // 0. The pauses give each request time to finish before the next one.
        parts.LevelUpPart(PartType.Brakes, 1);
        RunSeconds(1);
        parts.BuildPart(PartType.Brakes);
        RunSeconds(1);
        // Holds the clock five hours ahead, so that the part's building time is over before it is
        // fitted.
        Services.Current.Clock.Hold(Services.Current.Clock.GetUtcNow().AddHours(5));
        parts.FitNewPart(parts.GetBuildingPart(PartType.Brakes)!.Part, 0, false);
        RunSeconds(1);
        Assert.True(RaceDeck().Car1Stats.PERF > statsAfterEngineUpgrade.Car1Stats.PERF);
        // The figure the game shows for the car must be the same as the one the backend sends to
        // the race.
        Assert.Equal(RaceDeck().Car1Stats.PERF, Team.GetStat(CarStat.Performance, 0));
    }

    [Fact]
    public void A_player_who_buys_missing_money_can_then_make_the_original_purchase()
    {
        // Earns the difference, which is negative for a richer player: with 1,000 it is -995, and
        // 5 are left. The game's own balance is then set to the same 5.
        Run.SampleAccount.EditAccountInBackend(account =>
            account.Player.Earn(CurrencyType.Money, 5 - account.Player.Money));
        Game.instance.financeManager.SetMoney(5, false);
        var purchaseCount = 0;
        OpenScreen(UIScreenType.HomeScreen);
        var button = AddToEmptyPage<UIPurchaseButton>();
        button.Setup(new Transaction { title = Texts.BuildPart, money = 95 }, () => purchaseCount++, false);
        // The price is 95 and the player has 5, so the press opens the dialog that sells money
        // instead of making the purchase.
        button.OnButton();
        var moneyDialog = Dialogs.GetDialog<MoneyDialogBox>()!;
        Assert.True(RunUntil(moneyDialog.IsActive));

        moneyDialog.offers[0].purchaseButton.button.Clicked.Raise();
        Pay();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is PurchaseCompleteDialogBox));
        Assert.False(moneyDialog.IsActive());
        Dialogs.openDialogs[^1].OnContinueButton();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        // Buying money must not set off the first purchase by itself; the player has to press the
        // button again.
        Assert.Equal(0, purchaseCount);

        button.OnButton();
        Pay();
        Assert.True(RunUntil(() => purchaseCount == 1));
    }

    /// <summary>Confirms the payment with Enter, once the dialog is open.</summary>
    private void Pay()
    {
        // The last entry in openDialogs is taken as the one in front. LastOrDefault gives null for
        // an empty list, so the wait at the end also succeeds when no dialog is left.
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is FinanceDialogBox));
        RunSeconds(.5f);
        Run.World.TapKey(Engine.Key.Enter);
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is not FinanceDialogBox));
    }

    [Fact]
    public void A_driver_without_a_contract_prevents_a_race_until_his_contract_is_renewed()
    {
        var driver = Team.driver2!;
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.Driver(driver.itemId).State.ContractRaceCount = 0;
            account.Driver(driver.itemId).State.Contract!.Cost = 100;
        });
        driver.SetRemainingContractRaceCount(0);
        driver.state.Contract!.Cost = 100;
        OpenScreen(UIScreenType.HomeScreen);
        // With an expired contract, this button opens the list of drivers rather than a race.
        Manager.currentScreen!.Node.GetFirstBelow<UIHomeScreenRaceButton>()!.OnRaceButton();
        var dialog = Dialogs.GetDialog<MyDriversDialogBox>()!;
        Assert.True(RunUntil(() => dialog.Node.Active));
        Assert.True(dialog.outOfContractText.Node.Active);

        dialog.drivers[1].renewButton.button.Clicked.Raise();
        Pay();
        Assert.True(RunUntil(() => !driver.contractRunOut));
        Assert.False(UIHomeScreenRaceButton.HasExpiredContract());
        RunSeconds(1);
        Assert.False(dialog.outOfContractText.Node.Active);
    }

    [Fact]
    public void The_contract_dialog_updates_the_number_of_available_drivers_after_a_renewal()
    {
        var driver = Team.driver2!;
        Run.SampleAccount.EditAccountInBackend(account => account.Driver(driver.itemId).State.ContractRaceCount = 0);
        driver.SetRemainingContractRaceCount(0);
        OpenScreen(UIScreenType.MyTeamScreen);
        var page = (MyTeamScreen)Manager.currentScreen!;
        var renewalDialog = Dialogs.GetDialog<RenewContractDialogBox>()!;
        page.renewButton.Clicked.Raise();
        // The second driver has no races left, which leaves 1 driver ready. After the renewal the
        // count must be 2, with the plural text.
        Assert.Equal(Localisation.Format(Texts.OneDriverReady, 1), renewalDialog.numberOfDriversAvailableToRace.Text);

        renewalDialog.driverEntries[1].renewButton.button.Clicked.Raise();
        Dialogs.GetDialog<ConfirmContractPopup>()!.purchaseButton.button.Clicked.Raise();
        // Checked right after the press, before the test runs any more frames: the entry must show
        // at once that a request is under way.
        Assert.True(renewalDialog.driverEntries[1].loadingContainer.Active);
        Assert.True(RunUntil(() => renewalDialog.driverEntries[1].IsShownAsRenewed));
        Assert.False(renewalDialog.driverEntries[1].loadingContainer.Active);
        Assert.Equal(Localisation.Format(Texts.DriversReady, 2), renewalDialog.numberOfDriversAvailableToRace.Text);

        // The player closes the dialog before it closes by itself. The team's page must be up to date all the same.
        renewalDialog.OnBackButton();
        RunSeconds(.1f);
        Assert.False(page.renewButton.Node.Active);
    }

    [Fact]
    public void After_one_contract_is_renewed_the_other_is_offered_only_if_the_player_can_afford_it()
    {
        // Each contract costs 60% of the money, so one is affordable but not both: from 1,000, the
        // first takes 600, and the remaining 400 don't pay for the second.
        var cost = Game.instance.financeManager.money * 6 / 10;
        foreach (var driver in new[] { Team.driver1!, Team.driver2! })
        {
            Run.SampleAccount.EditAccountInBackend(account => ExpireContract(account.Driver(driver.itemId).State));
            ExpireContract(driver.state);
        }
        var renewalDialog = Dialogs.GetDialog<RenewContractDialogBox>()!;
        renewalDialog.Show();
        Assert.All(renewalDialog.driverEntries, entry => Assert.True(entry.renewButton.button.Interactable));
        renewalDialog.driverEntries[0].renewButton.button.Clicked.Raise();
        Dialogs.GetDialog<ConfirmContractPopup>()!.purchaseButton.button.Clicked.Raise();
        Assert.True(RunUntil(() => renewalDialog.driverEntries[0].IsShownAsRenewed));
        Assert.True(renewalDialog.driverEntries[1].renewButton.Node.Active);
        Assert.False(renewalDialog.driverEntries[1].renewButton.button.Interactable);

        // Used on the backend's state and on the game's, so that both have the same price.
        void ExpireContract(DriverCardState state)
        {
            state.ContractRaceCount = 0;
            state.IsWillingToRenewContract = true;
            state.Contract!.Cost = cost;
        }
    }

    [Fact]
    public void The_contract_of_a_driver_who_wants_new_terms_or_refuses_to_talk_cannot_simply_be_renewed()
    {
        // Neither driver is willing to renew. The second also gets a cooldown of 3 races, so he
        // refuses new talks as well, while the first can still be offered new terms. Just the
        // game's copy is changed, as this test opens pages but pays nothing.
        foreach (var driver in new[] { Team.driver1!, Team.driver2! })
        {
            driver.state.ContractRaceCount = 0;
            driver.state.IsWillingToRenewContract = false;
        }
        Game.instance.userDataManager.UpdateDriverCooldownList([
            new DriverCooldownData { DriverID = Team.driver2!.itemId, RacesRemaining = 3 }
        ]);
        var renewalDialog = Dialogs.GetDialog<RenewContractDialogBox>()!;
        var drivers = Dialogs.GetDialog<MyDriversDialogBox>()!;
        drivers.ShowDriversOutOfContract();
        var reason = Localisation.Format(Texts.TalksAgainInRaces, 3);
        Assert.Equal(reason, drivers.drivers[1].wontSignDetailsText.Text);
        drivers.Hide();
        OpenScreen(UIScreenType.MyTeamScreen);
        Assert.Equal(Localisation.Localise(Texts.ContractTalks),
            ((MyTeamScreen)Manager.currentScreen!).renewButton.Label.Text);

        renewalDialog.Show();
        Assert.Equal(reason, renewalDialog.driverEntries[1].driver.wontSignDetailsText.Text);
        Assert.All(renewalDialog.driverEntries, entry => Assert.False(entry.renewButton.Node.Active));
        Assert.False(renewalDialog.driverEntries[1].renegotiateContractButton.Node.Active);
        Assert.Equal(Localisation.Format(Texts.NoDriverReady, 0), renewalDialog.numberOfDriversAvailableToRace.Text);
        // Both buttons must close the dialog and lead to another page, so the dialog is shown
        // again before the second one is pressed.
        renewalDialog.driverEntries[0].swapButton.Clicked.Raise();
        Assert.True(RunUntil(() => Manager.currentScreen is ScoutingScreen && !renewalDialog.Node.Active));
        renewalDialog.Show();
        renewalDialog.driverEntries[0].renegotiateContractButton.Clicked.Raise();
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen && !renewalDialog.Node.Active));
    }

    /// <summary>The page must show the driver who gets the offer.</summary>
    [Fact]
    public void A_player_can_change_to_another_driver_during_negotiations()
    {
        ContractNegotiationScreen.OpenWithDriver(Team.driver1!);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        // The negotiation page is already open for the first driver, so this call must replace the
        // driver on it. The check follows without waiting.
        ContractNegotiationScreen.OpenWithDriver(Team.driver2!);
        Assert.Equal(Team.driver2!.itemId, ((ContractNegotiationScreen)Manager.currentScreen!).driver.driverID);
    }

    [Fact]
    public void During_a_negotiation_the_player_can_look_at_his_own_drivers_and_go_back()
    {
        var driver = Game.instance.inventoryManager.Drivers.First(card => card.team == null);
        DriverDetailsScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() =>
            Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen
            && Dialogs.openDialogs.Count == 0));
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        OpenScreen(UIScreenType.DriverScreen);
        DriverDetailsScreen.OpenWithCarIndex(1);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen));
        // The way back skips the negotiation: from the page of car 1's driver to DriverScreen,
        // then to the details page opened first. That page must show the unsigned driver again,
        // not the driver of car 1.
        foreach (var back in new[] { UIScreenType.DriverScreen, UIScreenType.DriverDetailsScreen })
        {
            Manager.OnBackButton();
            Assert.True(RunUntil(() => Manager.currentScreen!.screenType == back));
        }
        Assert.Equal(driver.itemId, ((DriverDetailsScreen)Manager.currentScreen!).driver.driverID);
    }

    [Fact]
    public void After_an_unsigned_driver_is_retrained_his_page_still_compares_him_with_the_players_drivers()
    {
        var driver = Game.instance.inventoryManager.Drivers.First(card => card.team == null);
        Run.SampleAccount.EditAccountInBackend(account => account.Driver(driver.itemId).State.Level = 1);
        driver.level = 1;
        DriverDetailsScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() =>
            Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen
            && Dialogs.openDialogs.Count == 0));
        var page = (DriverDetailsScreen)Manager.currentScreen!;
        var previousStatText = Starts();
        page.respecButton.Clicked.Raise();
        var trainingDialog = Dialogs.GetDialog<DriverLevelUpDialogBox>()!;
        // The points go to stat 0, while Starts reads driverStats[5]; the text there must be the
        // same before and after.
        for (var point = 0; point < 9; point++) trainingDialog.UpgradeStat(0);
        trainingDialog.upgradeButton.OnButton();
        ConfirmPayment();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        Assert.Equal(previousStatText, Starts());

        // Waits two seconds for the page to settle, then joins the visible labels of one stat into
        // a single string. Hidden labels are left out, so a comparison that disappears changes the
        // result.
        string Starts()
        {
            RunSeconds(2);
            return string.Join(' ',
                page.driver.driverStats[5].Node.GetAllBelow<Label>(shouldIncludeInactive: false)
                    .Select(label => label.Text));
        }
    }

    [Fact]
    public void The_scouting_page_shows_one_driver_even_if_mouse_and_keyboard_select_different_ones()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        RunSeconds(1);
        var page = (ScoutingScreen)Manager.currentScreen!;
        // The pointer rests on the list while the focus goes to the second visible entry, so mouse
        // and keyboard now ask for different drivers.
        Run.World.MovePointer(300, 420);
        RunSeconds(.2f);
        Input.FocusedControl =
            page.osaList.Node.GetAllBelow<UIDriverSearchEntry>(shouldIncludeInactive: false)[1].toggle;
        RunSeconds(.2f);
        // Collects the different texts shown over six frames. A page that switched between two
        // drivers would leave two texts in the set.
        var shownDrivers = new HashSet<string>();
        for (var frame = 0; frame < 6; frame++)
        {
            Run.World.RunFrame();
            shownDrivers.Add(string.Join(' ',
                page.driverDetails.head.Node.GetAllBelow<Label>().Select(label => label.Text)));
        }
        Assert.Single(shownDrivers);

        // The Tab key selects one row after the other, and scrolls the list. The page must show
        // the driver in the selected row, not the one who is now under the mouse pointer.
        for (var row = 0; row < 12; row++)
        {
            Run.World.TapKey(Key.Tab);
            RunSeconds(.1f);
            Assert.Equal(Input.FocusedControl!.Node.FindInSelfOrAncestors<UIDriverSearchEntry>()!.lastName.Text,
                page.driverDetails.head.lastName.Text);
        }
        // Proves that the list has scrolled, so the rows did move under the resting pointer.
        Assert.True(page.osaList.scrollView.Offset.Y > 0);
        // Moving the mouse hands the choice back to it. Single also fails if no row, or more than
        // one, is hovered.
        Run.World.MovePointer(300, 400);
        RunSeconds(.1f);
        Assert.Equal(page.osaList.VisibleRows.Values.Single(row => row.toggle.VisualState.Hovered).lastName.Text,
            page.driverDetails.head.lastName.Text);
    }

    [Fact]
    public void A_drivers_page_shows_his_race_strategy_again_after_his_contract_is_renewed_there()
    {
        var driver = Team.driver2!;
        Run.SampleAccount.EditAccountInBackend(account => account.Driver(driver.itemId).State.ContractRaceCount = 0);
        driver.SetRemainingContractRaceCount(0);
        OpenScreen(UIScreenType.DriverScreen);
        var side = ((DriverScreen)Manager.currentScreen!).driver2;
        Assert.False(side.strategyPanel.Active);
        side.driver.renewButton!.button.Clicked.Raise();
        RunSeconds(.5f);
        Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs.Single()).OnContinueButton();
        Assert.True(RunUntil(() => side.strategyPanel.Active));
    }

    [Fact]
    public void A_driver_who_no_longer_negotiates_can_be_persuaded_with_a_single_payment()
    {
        var driver = Game.instance.inventoryManager.Drivers.First(card =>
            InventoryManager.IsUnlocked(card.data) && card.team == null && card.data.InventoryDriver);
        // The same refusal goes to the backend and the game, with no patience left and 500 tokens
        // in both.
        var refusal = new DriverCooldownData { DriverID = driver.itemId, RacesRemaining = 5 };
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.DriverNegotiationCooldowns.Add(refusal);
            account.Driver(driver.itemId).State.Patience = 0;
            account.Player[CurrencyType.Tokens] = 500;
        });
        driver.state.Patience = 0;
        Game.instance.userDataManager.UpdateDriverCooldownList([refusal]);
        Game.instance.financeManager.SetTokens(500);
        DriverDetailsScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen));
        var page = (DriverDetailsScreen)Manager.currentScreen!;
        Assert.True(page.cooldownObjects.IsSelfActive);

        var price = driver.SkipWontSignCost;
        // Without the dialog, a press pays at once. The second press follows before the test waits
        // for the first payment, and must not be charged: 500 - price must be left, not 500 - 2 *
        // price.
        page.skipButton.showFinanceDialogBox = false;
        page.skipButton.OnButton();
        page.skipButton.OnButton();
        Assert.True(RunUntil(() => !page.cooldownObjects.IsSelfActive));
        RunSeconds(1);
        Run.SampleAccount.EditAccountInBackend(account =>
            Assert.Equal((500 - price, driver.patience),
                (account.Player.Tokens, account.Driver(driver.itemId).State.Patience)));
        // A price of 0 would satisfy the balance check without any payment, so it is ruled out
        // here.
        Assert.True(price > 0 && driver.patience > 0);
    }

    /// <summary>Starts the game again after a driver has accepted an offer, and returns this driver.</summary>
    private DriverInventoryItem RestartWithAcceptedOffer()
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        var driver = drivers.MinBy(card => card.GetOverallStat())!;
        var hasAccepted = false;
        // The offer goes out in the callback of the reset, so the reset comes first. If the driver
        // refuses, the empty last callback leaves hasAccepted false, and the wait below fails.
        DriverContracts.ResetDriverContract(driver,
            () => DriverContracts.OfferDriverContract(driver, 1, 4, 1, 0, () => hasAccepted = true, () => { }));
        Assert.True(RunUntil(() => hasAccepted));

        // Stands for the restart: the inventory is loaded anew and the chosen contract options are
        // set to 0, so the 4 offered above has to be found again. The driver returned is the card
        // from before, so callers identify him by itemId.
        ReloadInventoryFromBackend();
        DriverContracts.SetContractOptions(0, 0, 0, 0);
        return driver;
    }

    /// <summary>
    /// Looks the card up by its ID, because the inventory may have been loaded again since the
    /// driver was chosen.
    /// </summary>
    private void PressHireOnPageOf(DriverInventoryItem driver)
    {
        DriverDetailsScreen.OpenWithDriver(Game.instance.inventoryManager.GetDriverCard(driver.itemId)!);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen));
        ((DriverDetailsScreen)Manager.currentScreen!).hireButton.Clicked.Raise();
    }

    [Fact]
    public void A_driver_who_has_accepted_an_offer_still_waits_to_sign_after_a_restart_and_a_visit_to_the_shop()
    {
        var driver = RestartWithAcceptedOffer();
        Assert.True(Game.instance.popupNotificationQueue.IsNotificationInQueue(Notification.InDriverHireState));
        // In both rounds HomeScreen must lead on to the signing page. The first round then leaves
        // for the shop, which must not end the reminder: the second starts from there and has to
        // be sent on again.
        foreach (var next in new[] { UIScreenType.StoreScreen, UIScreenType.ReplaceStaffScreen })
        {
            Manager.ChangeScreen(UIScreenType.HomeScreen);
            Assert.True(RunUntil(() => Manager.currentScreen is ReplaceStaffScreen));
            RunSeconds(1);
            OpenScreen(next);
        }
        // The page of a driver who has accepted an offer leads straight to the signing, without new negotiations.
        PressHireOnPageOf(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ReplaceStaffScreen && !Manager.isChangingScreen));
    }

    /// <summary>A player who can't afford the driver any more can race first to earn money.</summary>
    [Fact]
    public void The_game_only_asks_a_player_to_sign_a_driver_whom_he_can_afford()
    {
        var driver = RestartWithAcceptedOffer();
        var finances = Game.instance.financeManager;
        // Both pairs are built before the loop starts, so finances.money is still the balance from
        // before it is set to 0. The second round gets that money back.
        foreach (var (money, isAskedToSign) in new[] { (0, false), (finances.money, true) })
        {
            ReloadInventoryFromBackend();
            finances.SetMoney(money, false);
            OpenScreen(UIScreenType.StoreScreen);
            Manager.ChangeScreen(UIScreenType.HomeScreen);
            // A fixed wait, because in the first round the signing page must stay away and there
            // is no event to wait for.
            RunSeconds(3);
            Assert.Equal(isAskedToSign, Manager.currentScreen is ReplaceStaffScreen);
            if (isAskedToSign) continue;
            // On the driver's own page, the player reads how much money he lacks.
            PressHireOnPageOf(driver);
            RunSeconds(1);
            Assert.IsType<MoneyDialogBox>(Assert.Single(Manager.dialogBoxManager.openDialogs));
            Manager.dialogBoxManager.CloseAll();
        }
    }

    /// <summary>The page is refreshed at the daily reset, for example.</summary>
    [Fact]
    public void A_new_driver_gets_the_car_that_was_chosen_for_him_even_if_the_page_is_refreshed_before()
    {
        var driver = RestartWithAcceptedOffer();
        PressHireOnPageOf(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ReplaceStaffScreen && !Manager.isChangingScreen));
        var page = (ReplaceStaffScreen)Manager.currentScreen!;
        // Moves the choice away from its first value, so a refresh that reset it would put the
        // driver into the wrong car.
        page.selection.IncrementValue();
        var car = page.selection.index;
        Manager.RefreshCurrentPage();
        page.signButton.Clicked.Raise();
        Assert.True(RunUntil(() => Team.GetCar(car).driver!.itemId == driver.itemId));
        // Matches the 4 offered in RestartWithAcceptedOffer, although the options were set to 0
        // after it.
        Assert.Equal(4, DriverContracts.GetContractOption());
    }
}
