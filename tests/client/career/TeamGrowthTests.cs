/*
 * Plays through training, upgrades, parts, hiring and contract renewals by pressing the buttons of
 * real screens and dialogs or calling the managers behind them. The backend's account and the
 * client's copy are separate, so a test that arranges money or contracts often changes both to the
 * same values. Answers arrive while the game runs, which is why actions are followed by RunUntil
 * or RunSeconds before the result is checked. RaceDeck reads the outcome as the backend sees it,
 * and Pay confirms a price in the finance dialog.
 */
using Career;
using Engine;
using Tests.Interface;
using VLTShared;
using Notification = PopupNotificationQueue.NotificationType;

namespace Tests.CareerPages;

/// <summary>Training, upgrades, new drivers and contracts, also when something gets in the way.</summary>
public class TeamGrowthTests : InterfaceTest
{
    private static PlayerTeam Team => Game.instance.player.team;

    /// <summary>The team's race statistics, as the backend would send them to a race.</summary>
    private TeamRaceStats RaceDeck()
    {
        TeamRaceStats? deck = null;
        // The answer arrives later through the callback, so deck stays null until RunUntil has let
        // the game run. Each call asks the backend again, and an earlier result remains usable for
        // comparison.
        BackendCalls.Send(server => server.Servers_GetAllMatchPlayersSimStats(new() { players = [new() { id = Team.GetPlayfabID() }] }),
            entries => deck = Json.Read<TeamRaceStats>(entries[0].RaceDeck));
        Assert.True(RunUntil(() => deck != null));
        return deck!;
    }

    [Fact]
    public void A_trained_driver_a_better_engine_and_a_new_part_all_race()
    {
        // The account gets 900 of each development item, so that the upgrades below do not fail
        // for lack of material.
        Run.Account.Arrange(call =>
        {
            call.CareerProgress.Series = 3;
            Array.Fill(call.Materials.DevItems, 900);
        });
        var (driver, engine, parts) = (Team.driver1!, Team.GetCar(0).engine!, Game.instance.partsManager);
        var before = RaceDeck();

        // The array has one place for each stat. Only Overtaking gets points, so OV in the race
        // must rise by exactly these 6.
        var points = new int[6];
        points[(int)DriverBalanceData.DriverStats.Overtaking] = 6;
        UpgradeCard.Upgrade(driver, points);
        Assert.True(RunUntil(UpgradeCard.IsReady));
        var afterTraining = RaceDeck();
        Assert.Equal(before.Driver1Stats!.OV + 6, afterTraining.Driver1Stats!.OV);

        UpgradeEngine.UpgradeTopSpeed(engine);
        UpgradeEngine.UpgradeReliability(engine);
        Assert.True(RunUntil(UpgradeEngine.IsReady));
        var afterEngine = RaceDeck();
        Assert.True(afterEngine.Car1Stats.PERF > before.Car1Stats.PERF && afterEngine.Car1Stats.REL > before.Car1Stats.REL);

        // The order matters: the part is levelled up, then built, and each call gets a second to
        // be answered before the next one relies on it.
        parts.LevelUpPart(PartType.Brakes, 1);
        RunSeconds(1);
        parts.BuildPart(PartType.Brakes);
        RunSeconds(1);
        // Five hours later the part is finished and can be fitted. Nobody has to wait for the
        // building time.
        Services.Current.Clock.Hold(Services.Current.Clock.GetUtcNow().AddHours(5));
        parts.FitNewPart(parts.GetBuildingPart(PartType.Brakes)!.Part, 0, false);
        RunSeconds(1);
        // The comparison is with the deck after the engine upgrade, not with the first one, so the
        // gain can't come from the engine.
        Assert.True(RaceDeck().Car1Stats.PERF > afterEngine.Car1Stats.PERF);
        // The client's own calculation for car 0 must give the same value as the backend's.
        Assert.Equal(RaceDeck().Car1Stats.PERF, Team.GetStat(CarStat.Performance, 0));
    }

    [Fact]
    public void Whoever_buys_missing_money_can_then_pay_what_he_wanted()
    {
        // Earning the difference leaves exactly 5, whatever the account held: with 1000 it would
        // earn -995.
        Run.Account.Arrange(call => call.Player.Earn(CurrencyType.Money, 5 - call.Player.Money));
        Game.instance.financeManager.SetMoney(5, false);
        var wish = 0;
        OpenScreen(UIScreenType.HomeScreen);
        var button = Put<UIPurchaseButton>();
        // The price is 95 and the player has 5, so the first press leads to the shop instead of
        // the payment.
        button.Setup(new Transaction { title = Texts.BuildPart, money = 95 }, () => wish++, false);
        button.OnButton();
        var shop = Dialogs.GetDialog<MoneyDialogBox>()!;
        Assert.True(RunUntil(shop.IsActive));

        shop.offers[0].purchaseButton.button.Clicked.Raise();
        Pay();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is PurchaseCompleteDialogBox));
        Assert.False(shop.IsActive());
        Dialogs.openDialogs[^1].OnContinueButton();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        // Buying money does not carry out the original wish by itself. The player has to press the
        // button again, and only that payment raises wish to 1.
        Assert.Equal(0, wish);

        button.OnButton();
        Pay();
        Assert.True(RunUntil(() => wish == 1));
    }

    /// <summary>Confirms the payment with Enter, once the dialog is open.</summary>
    private void Pay()
    {
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is FinanceDialogBox));
        RunSeconds(.3f);
        Run.World.TapKey(Engine.Key.Enter);
        // This waits only until the finance dialog is no longer the last one open. Other dialogs
        // may remain, as the callers expect.
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is not FinanceDialogBox));
    }

    [Fact]
    public void A_driver_without_a_contract_stops_the_race_until_he_is_renewed()
    {
        var driver = Team.driver2!;
        // The tuple sets the expired contract and a price of 100 together in the backend. The next
        // two lines repeat this for the client's copy of the driver.
        Run.Account.Arrange(call => (call.Driver(driver.itemId).State.ContractRaceCount, call.Driver(driver.itemId).State.Contract!.Cost) = (0, 100));
        driver.SetContractRaceCount(0);
        driver.state.Contract!.Cost = 100;
        OpenScreen(UIScreenType.HomeScreen);
        // Pressing the race button must open the dialog of the drivers instead of starting the
        // race.
        Manager.currentScreen!.Node.FirstBelow<UIHomeScreenRaceButton>()!.OnRaceButton();
        var dialog = Dialogs.GetDialog<MyDriversDialogBox>()!;
        Assert.True(RunUntil(() => dialog.Node.Active));
        Assert.True(dialog.outOfContractText.Node.Active);

        // Index 1 belongs to the second driver, whose contract has run out.
        dialog.drivers[1].renewButton.button.Clicked.Raise();
        Pay();
        Assert.True(RunUntil(() => !driver.contractRunOut));
        Assert.False(UIHomeScreenRaceButton.HasContractRunOut());
        RunSeconds(1);
        Assert.False(dialog.outOfContractText.Node.Active);
    }

    [Fact]
    public void The_dialog_of_contracts_that_are_over_counts_again_once_one_is_renewed()
    {
        var driver = Team.driver2!;
        Run.Account.Arrange(call => call.Driver(driver.itemId).State.ContractRaceCount = 0);
        driver.SetContractRaceCount(0);
        OpenScreen(UIScreenType.MyTeamScreen);
        var (page, renewal) = ((MyTeamScreen)Manager.currentScreen!, Dialogs.GetDialog<RenewContractDialogBox>()!);
        page.renewButton.Clicked.Raise();
        // The first driver still has a contract, so one is ready to race. After the renewal the
        // same text must say 2.
        Assert.Equal(Localisation.Format(Texts.OneDriverReady, 1), renewal.numberOfDriversAvailableToRace.Text);

        renewal.driverEntries[1].renewButton.button.Clicked.Raise();
        Dialogs.GetDialog<ConfirmContractPopup>()!.purchaseButton.button.Clicked.Raise();
        // This is checked before the game runs on, while the answer is still outstanding. Once
        // RunUntil has seen the renewal, the loading sign must be gone.
        Assert.True(renewal.driverEntries[1].loadingContainer.Active);
        Assert.True(RunUntil(() => renewal.driverEntries[1].IsRenewed));
        Assert.False(renewal.driverEntries[1].loadingContainer.Active);
        Assert.Equal(Localisation.Format(Texts.DriversReady, 2), renewal.numberOfDriversAvailableToRace.Text);

        // The team's page is also up to date if the player closes the dialog before it closes by itself.
        renewal.OnBackButton();
        RunSeconds(.1f);
        Assert.False(page.renewButton.Node.Active);
    }

    [Fact]
    public void Once_one_contract_is_renewed_the_other_is_offered_only_if_the_money_suffices()
    {
        // Each renewal costs 60 percent of the money, so either is affordable but not both: of
        // 1000, the first takes 600 and leaves 400. Multiplying before dividing matters, because 6
        // / 10 alone would be 0 in whole numbers.
        var cost = Game.instance.financeManager.money * 6 / 10;
        foreach (var driver in new[] { Team.driver1!, Team.driver2! })
        {
            Run.Account.Arrange(call => Expire(call.Driver(driver.itemId).State));
            Expire(driver.state);
        }
        var renewal = Dialogs.GetDialog<RenewContractDialogBox>()!;
        renewal.Show();
        Assert.All(renewal.driverEntries, entry => Assert.True(entry.renewButton.button.Interactable));
        renewal.driverEntries[0].renewButton.button.Clicked.Raise();
        Dialogs.GetDialog<ConfirmContractPopup>()!.purchaseButton.button.Clicked.Raise();
        Assert.True(RunUntil(() => renewal.driverEntries[0].IsRenewed));
        // The second button stays visible but can't be pressed, so the player still sees that a
        // renewal exists.
        Assert.True(renewal.driverEntries[1].renewButton.Node.Active);
        Assert.False(renewal.driverEntries[1].renewButton.button.Interactable);

        // Used for the backend's state and the client's alike, so that both agree on the expired
        // contract, the wish to renew and the price.
        void Expire(DriverCardState state) => (state.ContractRaceCount, state.Renew, state.Contract!.Cost) = (0, true, cost);
    }

    [Fact]
    public void Whoever_wants_new_terms_is_not_offered_the_old_ones_and_whoever_refuses_says_when_he_will_talk()
    {
        // Both contracts are over and neither driver renews on the old terms, so the dialog must
        // offer no renewal button below.
        foreach (var driver in new[] { Team.driver1!, Team.driver2! }) (driver.state.ContractRaceCount, driver.state.Renew) = (0, false);
        // Only the second driver refuses to talk, for 3 more races. The first can therefore be
        // offered new terms while the second shows the reason.
        Game.instance.userDataManager.UpdateDriverCooldownList([new DriverCooldownData { DriverID = Team.driver2!.itemId, RacesRemaining = 3 }]);
        var (renewal, drivers) = (Dialogs.GetDialog<RenewContractDialogBox>()!, Dialogs.GetDialog<MyDriversDialogBox>()!);
        drivers.ShowDriversOutOfContract();
        var reason = Localisation.Format(Texts.TalksAgainInRaces, 3);
        Assert.Equal(reason, drivers.drivers[1].wontSignDetailsText.Text);
        drivers.Hide();
        OpenScreen(UIScreenType.MyTeamScreen);
        Assert.Equal(Localisation.Localise(Texts.ContractTalks), ((MyTeamScreen)Manager.currentScreen!).renewButton.Label.Text);

        renewal.Show();
        Assert.Equal(reason, renewal.driverEntries[1].driver.wontSignDetailsText.Text);
        Assert.All(renewal.driverEntries, entry => Assert.False(entry.renewButton.Node.Active));
        Assert.False(renewal.driverEntries[1].newTermsButton.Node.Active);
        Assert.Equal(Localisation.Format(Texts.NoDriverReady, 0), renewal.numberOfDriversAvailableToRace.Text);
        renewal.driverEntries[0].swapButton.Clicked.Raise();
        Assert.True(RunUntil(() => Manager.currentScreen is ScoutingScreen && !renewal.Node.Active));
        // Swapping a driver has closed the dialog on the way to scouting, so it has to be opened
        // again for the next button.
        renewal.Show();
        renewal.driverEntries[0].newTermsButton.Clicked.Raise();
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen && !renewal.Node.Active));

        // On this page, the "Your drivers" dialog can open the negotiations with
        // the other driver. The page must then show him, because he gets the offer.
        ContractNegotiationScreen.OpenWithDriver(Team.driver2!);
        Assert.Equal(Team.driver2!.itemId, ((ContractNegotiationScreen)Manager.currentScreen!).driver.driverID);
    }

    [Fact]
    public void Whoever_looks_at_his_own_drivers_during_talks_finds_back_to_the_other_one()
    {
        // A driver without a parent team is one the player could approach, unlike the team's own
        // two.
        var driver = Game.instance.inventoryManager.Drivers.First(card => card.parentTeam == null);
        DriverDetailsScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen && Dialogs.openDialogs.Count == 0));
        ContractNegotiationScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is ContractNegotiationScreen));
        OpenScreen(UIScreenType.DriverScreen);
        DriverDetailsScreen.OpenWithCarIndex(1);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen));
        // The way back leads from the own driver to the list of drivers and then to the page of
        // the other driver, leaving out the negotiations. DriverDetailsScreen was visited twice
        // with different drivers, so the screen type alone is not enough and the driver is
        // compared at the end.
        foreach (var back in new[] { UIScreenType.DriverScreen, UIScreenType.DriverDetailsScreen })
        {
            Manager.OnBackButton();
            Assert.True(RunUntil(() => Manager.currentScreen!.screenType == back));
        }
        Assert.Equal(driver.itemId, ((DriverDetailsScreen)Manager.currentScreen!).driver.driverID);
    }

    [Fact]
    public void Somebody_to_approach_is_still_measured_against_the_team_when_he_was_retrained()
    {
        var driver = Game.instance.inventoryManager.Drivers.First(card => card.parentTeam == null);
        // Level 1 is set in the backend and in the client, so that both start the training from
        // the same level.
        Run.Account.Arrange(call => call.Driver(driver.itemId).State.Level = 1);
        driver.level = 1;
        DriverDetailsScreen.OpenWithDriver(driver);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen && Dialogs.openDialogs.Count == 0));
        var page = (DriverDetailsScreen)Manager.currentScreen!;
        var before = Starts();
        page.respecButton.Clicked.Raise();
        var training = Dialogs.GetDialog<DriverLevelUpDialogBox>()!;
        // The nine points go into stat 0, while Starts reads row 5. That row must look the same
        // before and after the training.
        for (var point = 0; point < 9; point++) training.UpgradeStat(0);
        training.upgradeButton.OnButton();
        ConfirmPrice();
        Assert.True(RunUntil(() => Dialogs.openDialogs.Count == 0));
        Assert.Equal(before, Starts());

        string Starts()
        {
            // Two seconds let the page settle before its texts are read. Inactive labels are left
            // out, so a comparison that disappears would change the result.
            RunSeconds(2);
            return string.Join(' ', page.driver.driverStats[5].Node.Below<Label>(alsoInactive: false).Select(label => label.Text));
        }
    }

    [Fact]
    public void Scouting_shows_one_driver_though_mouse_and_keyboard_point_at_two()
    {
        OpenScreen(UIScreenType.ScoutingScreen);
        RunSeconds(1);
        var page = (ScoutingScreen)Manager.currentScreen!;
        // The mouse points at one row and the keyboard focus is then put on the second visible
        // one, so that two rows claim the detail panel.
        Run.World.MovePointer(300, 420);
        RunSeconds(.2f);
        Input.Focus = page.osaList.Node.Below<UIDriverSearchEntry>(alsoInactive: false)[1].toggle;
        RunSeconds(.2f);
        var shown = new HashSet<string>();
        // A set keeps only different texts. If the panel switched between the two drivers from
        // frame to frame, it would hold more than one.
        for (var frame = 0; frame < 6; frame++)
        {
            Run.World.Frame();
            shown.Add(string.Join(' ', page.detail.head.Node.Below<Label>().Select(label => label.Text)));
        }
        Assert.Single(shown);

        // The keyboard scrolls the list under the mouse pointer.
        for (var row = 0; row < 12; row++)
        {
            Run.World.TapKey(Key.Tab);
            RunSeconds(.1f);
            Assert.Equal(Input.Focus!.Node.GetAbove<UIDriverSearchEntry>()!.lastName.Text, page.detail.head.lastName.Text);
        }
        // This proves that the list has really scrolled, so the loop above did test rows moving
        // under a resting pointer.
        Assert.True(page.osaList.scrollView.Offset.Y > 0);
        // A small movement of the mouse is enough to take the panel back from the keyboard. Single
        // also demands that exactly one row is hovered.
        Run.World.MovePointer(300, 400);
        RunSeconds(.1f);
        Assert.Equal(page.osaList.Rows.Values.Single(row => row.toggle.VisualState.Hovered).lastName.Text, page.detail.head.lastName.Text);
    }

    [Fact]
    public void A_driver_who_is_renewed_on_his_page_has_his_plan_back_there()
    {
        var driver = Team.driver2!;
        Run.Account.Arrange(call => call.Driver(driver.itemId).State.ContractRaceCount = 0);
        driver.SetContractRaceCount(0);
        OpenScreen(UIScreenType.DriverScreen);
        // The same side object is checked before and after the renewal, so its plan must return
        // without the page being opened again.
        var side = ((DriverScreen)Manager.currentScreen!).driver2;
        Assert.False(side.strategyPanel.Active);
        side.driver.renewButton!.button.Clicked.Raise();
        RunSeconds(.5f);
        // Single also checks that no other dialog has opened on top of or beneath the payment.
        Assert.IsType<FinanceDialogBox>(Dialogs.openDialogs.Single()).OnContinueButton();
        Assert.True(RunUntil(() => side.strategyPanel.Active));
    }

    [Fact]
    public void Somebody_who_had_said_yes_still_waits_after_a_restart()
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        var (driver, agreed) = (drivers.MinBy(card => card.GetOverallStat())!, false);
        // The offer is made only in the callback of the reset, so it can't overtake it. The 4
        // passed here is the value that the last assertion expects to find again.
        DriverContracts.ResetDriverContract(driver, () => DriverContracts.OfferDriverContract(driver, 1, 4, 1, 0, () => agreed = true, () => { }));
        Assert.True(RunUntil(() => agreed));

        ReloadCards();
        // After the reload the options are set to 0, so that the 4 at the end can come only from
        // the stored agreement and not from what this session still remembered.
        DriverContracts.SetContractOptions(0, 0, 0, 0);
        Assert.True(Game.instance.popupNotificationQueue.IsNotificationInQueue(Notification.InDriverHireState));

        // The driver who has accepted an offer still waits to sign it after the player has visited the shop.
        foreach (var next in new[] { UIScreenType.StoreScreen, UIScreenType.ReplaceStaffScreen })
        {
            // The home screen is requested, but the player must land on the signing page as long
            // as the driver is waiting. The second round repeats this after the visit to the shop.
            Manager.ChangeScreen(UIScreenType.HomeScreen);
            Assert.True(RunUntil(() => Manager.currentScreen is ReplaceStaffScreen));
            RunSeconds(1);
            OpenScreen(next);
        }
        // The page of a driver who has accepted an offer leads straight to the signing, without new negotiations.
        DriverDetailsScreen.OpenWithDriver(Game.instance.inventoryManager.GetDriverCard(driver.itemId)!);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen));
        ((DriverDetailsScreen)Manager.currentScreen!).hireButton.Clicked.Raise();
        Assert.True(RunUntil(() => Manager.currentScreen is ReplaceStaffScreen && !Manager.isChangingScreen));
        // A player who can no longer afford the driver isn't sent to sign him, but can race first.
        var wallet = Game.instance.financeManager;
        // The array is built before the loop starts, so wallet.money is read before the first
        // round sets it to 0. The second round thus gives the player his old money back.
        foreach (var (money, asked) in new[] { (0, false), (wallet.money, true) })
        {
            wallet.SetMoney(money, false);
            OpenScreen(UIScreenType.StoreScreen);
            Manager.ChangeScreen(UIScreenType.HomeScreen);
            // A fixed time is used instead of RunUntil, because the first round must show that
            // nothing happens.
            RunSeconds(3);
            Assert.Equal(asked, Manager.currentScreen is ReplaceStaffScreen);
        }
        // The driver whom the player has chosen to replace does leave, even if the
        // page is refreshed before the contract is signed, as at the daily reset.
        var page = (ReplaceStaffScreen)Manager.currentScreen!;
        // The selection is moved away from its starting value. A refresh that reset it would then
        // replace the driver of the other car, and the wait below would fail.
        page.selection.IncrementValue();
        var car = page.selection.index;
        Manager.RefreshCurrentPage();
        page.signButton.Clicked.Raise();
        Assert.True(RunUntil(() => Team.GetCar(car).driver!.itemId == driver.itemId));
        Assert.Equal(4, DriverContracts.GetContractOption());
    }
}
