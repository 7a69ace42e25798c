/*
 * Tests repairs, part building, engines, engine modes and other choices between races by operating
 * the real pages. Most tests first edit the stored account through ChangeAccountAndReload, which
 * also refreshes part of the game's own data, then open a page, use Press on its controls and wait
 * with RunUntil for the outcome. They check what the page shows, what the game holds and often
 * what the backend has stored. BuildBrakes and OpenEngineDevelopmentOnMonday prepare the longer
 * scenarios. The clock is moved by hand, so that building times and weeks pass at once.
 */
using Backend;
using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>What a player does to his cars between races, tested with clicks and the real backend.</summary>
public class GarageTests : InterfaceTest
{
    private static PlayerTeam Team => Game.instance.player.team;
    private static PartsManager Parts => Game.instance.partsManager;

    /// <summary>Changes the stored account as the test needs it, and loads the new state into the game.</summary>
    private void ChangeAccountAndReload(Action<Backend.ServerFunctionCall> change)
    {
        // The edit reaches only the backend. The request below then loads just the five listed
        // keys into the game. Money, tokens and owned cards aren't among them, so tests that need
        // those in the game set or reload them separately.
        Run.SampleAccount.EditAccountInBackend(change);
        var isLoaded = false;
        PlayFabUtils.SendRequest(
            new GetReadOnlyDataRequest([
                "Parts", "ChampionshipData", "Headquarters", "DevelopmentCurrency", "CustomEngine"
            ]), reply =>
            {
                Game.instance.userDataManager.LoadUserData(reply.Data, 0, true);
                isLoaded = true;
            });
        // The reply arrives while frames run, so the method can't return before the callback has
        // loaded the data.
        Assert.True(RunUntil(() => isLoaded));
        // Has to follow the reply, because the headquarters work with the data that was just
        // loaded.
        Game.instance.headquarters.OnResourcesLoaded();
    }

    /// <summary>
    /// Raises the button's event directly, without looking at Interactable or at what covers the
    /// button. Tests that care about this assert it themselves. A payment dialog that follows is
    /// confirmed at once, and the short wait lets the page react.
    /// </summary>
    private void Press(Control control)
    {
        switch (control)
        {
            case Button button:
                button.Clicked.Raise();
                ConfirmPayment();
                break;
            case Toggle toggle:
                toggle.On = !toggle.On;
                break;
        }
        RunSeconds(.2f);
    }

    [Fact]
    public void Worn_parts_can_be_repaired_after_a_race_before_the_player_returns_home()
    {
        ChangeAccountAndReload(account =>
        {
            // Index 0 holds the brakes, and Car2 is the car that the game calls 1, as the
            // assertions at the end show.
            var wornPart = account.Parts.CarParts.Car2[0];
            wornPart.maxPerformance = 20;
            wornPart.performance = 15;
            wornPart.performanceDamage = 2;
            // The engineer adds 3 points, so the repair leads from 15 to 18, which stays below the
            // part's maximum of 20.
            account.Headquarters.Engineer!.performance = 3;
        });
        OpenScreen(UIScreenType.HomeScreen);
        // No race is run here, so the notice about worn parts is put into the queue by hand.
        Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.WornParts);
        Assert.True(RunUntil(() => Manager.currentScreen is PartsDecayScreen));
        RunSeconds(3.5f);
        var page = (PartsDecayScreen)Manager.currentScreen!;
        // Nothing is selected yet, so there is nothing to confirm.
        Assert.False(page.continueButton.Interactable);
        // The page shows the result of the repair before it is paid or stored: 15 + 3 = 18.
        Press(page.drivers[1].parts[0].performance.toggle);
        Assert.Equal(("18", true), (page.drivers[1].parts[0].performance.value.Text, page.continueButton.Interactable));
        // Only one of the two stats can be chosen for a part, so choosing performance locks
        // reliability.
        Assert.False(page.drivers[1].parts[0].reliability.toggle.Interactable);
        // The reset takes back the preview and the selection, which disables the continue button
        // again.
        Press(page.resetButton);
        Assert.Equal(("15", false),
            (page.drivers[1].parts[0].performance.value.Text, page.continueButton.Interactable));
        Press(page.drivers[1].parts[0].performance.toggle);
        Press(page.continueButton);

        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen));
        Assert.Equal(18, Parts.carParts.GetPart(1, PartType.Brakes)!.performance);
        // The part is still 2 points below its maximum, but after the engineer's work, it no
        // longer counts as one to improve.
        Assert.False(Parts.carParts.HasPartsToImpove());
    }

    [Theory]
    [InlineData(CarStat.Performance)]
    [InlineData(CarStat.Reliability)]
    public void The_engineer_improves_the_stat_whose_button_was_pressed(CarStat stat)
    {
        // The dialog gets this same object, so the engineer's choice can be read from it
        // afterwards.
        var part = Parts.carParts.GetPart(0, PartType.Gearbox)!;
        var repairDialog = Dialogs.GetDialog<PartDecayDialogBox>()!;
        repairDialog.Show(part, 0, static () => { });
        // Each case presses the button of its own stat. If the two were mixed up, both cases would
        // fail.
        Press((stat == CarStat.Performance ? repairDialog.performanceButton : repairDialog.reliabilityButton).button);
        Assert.Equal(stat, part.engineerImprovedStat);
    }

    [Fact]
    public void During_an_outage_repairs_can_be_requested_again_and_swapped_parts_are_put_back()
    {
        ChangeAccountAndReload(account =>
        {
            // The same worn brakes as in a normal repair, so that a repair made once gives 18. If
            // the failed attempt counted as well, the value would be higher.
            var wornPart = account.Parts.CarParts.Car2[0];
            wornPart.maxPerformance = 20;
            wornPart.performance = 15;
            wornPart.performanceDamage = 2;
            account.Headquarters.Engineer!.performance = 3;
            wornPart.isSpecPart = account.Parts.CarParts.Car1[0].isSpecPart = false;
        });
        OpenScreen(UIScreenType.FixPartsScreen);
        var page = (FixPartsScreen)Manager.currentScreen!;
        Press(page.drivers[1].parts[0].performance.toggle);
        // The outage begins after the selection and before the confirmation, so it is the repair
        // request that fails.
        FaultyBackend.Break();
        Press(page.continueButton);
        // The button becomes usable again once the failure has been handled. That is what allows
        // the second attempt.
        Assert.True(RunUntil(() => page.continueButton.Interactable));
        FaultyBackend.Repair();
        Press(page.continueButton);
        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen));
        Assert.Equal(18, Parts.carParts.GetPart(1, PartType.Brakes)!.performance);

        // From here on, the test is about swapping. It uses the repaired brakes with 18 points as
        // a mark to tell which car has them.
        FitPartsScreen.OpenToSwapParts(PartType.Brakes, 0);
        Assert.True(RunUntil(() => Manager.currentScreen is FitPartsScreen && !Manager.isChangingScreen));
        var fitPartsScreen = (FitPartsScreen)Manager.currentScreen!;
        Press(fitPartsScreen.swapPartsButton);
        // The game swaps its own copy at once, before the player confirms and before the backend
        // is asked.
        Assert.Equal(18, Parts.carParts.GetPart(0, PartType.Brakes)!.performance);
        FaultyBackend.Break();
        Press(fitPartsScreen.fitButton);
        // When the request fails, the repaired brakes must return to the second car, so that the
        // game again agrees with the backend.
        Assert.True(RunUntil(() => Parts.carParts.GetPart(1, PartType.Brakes)!.performance == 18));
        FaultyBackend.Repair();
    }

    [Fact]
    public void A_project_that_finished_while_the_game_was_closed_is_announced_on_the_home_screen()
    {
        OpenScreen(UIScreenType.HomeScreen);
        // The project ends in 600,000 ms, which is 10 minutes. The clock is later moved by 11,
        // just past the end.
        ChangeAccountAndReload(account =>
            account.Headquarters.ProjectInProgress = new()
                { ProjectID = account.Content.Projects.Projects[0].id, EndTime = account.NowMs + 600_000 });
        var projectFinishedDialog = Dialogs.GetDialog<HQProjectUnlockedDialogBox>()!;
        Assert.False(projectFinishedDialog.IsActive());

        // No frames are run meanwhile, so it is the backend that finishes the work at the next login.
        Services.Current.Clock.ShiftTime(TimeSpan.FromMinutes(11));
        ChangeAccountAndReload(account => Backend.FactoryRules.CompleteDueHeadquartersWork(account));
        Assert.True(RunUntil(() => projectFinishedDialog.IsActive()));
        projectFinishedDialog.OnContinueButton();
        // Changes nothing and only loads the data again. The dialog must not return, because the
        // player has already seen the news.
        ChangeAccountAndReload(_ => { });
        RunSeconds(2);
        Assert.False(projectFinishedDialog.IsActive());
    }

    [Fact]
    public void An_engine_mode_selected_for_the_second_car_is_used_by_that_car_in_races()
    {
        ChangeAccountAndReload(account =>
        {
            account.CareerProgress.Series = 3;
            // The list is indexed by bonus type. It gets one null for each type before
            // Engine_Modes, and then a 1 at exactly that index.
            account.Headquarters.FrontendBonuses = [.. new int?[(int)FrontendBonuses.Type.Engine_Modes], 1];
            Array.Fill(account.Materials.DevItems, 900);
        });
        EngineUpgradeScreen.OpenWithEngine(Team.GetCar(1).engine!, true);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen));
        RunSeconds(1);
        var page = (EngineUpgradeScreen)Manager.currentScreen!;
        var second = page.upgradeModesWidget.entries[1];
        Press(second.upgradeButton.button);
        // The finished upgrade brings up the dialog over the engine selection. Both must be there,
        // and the change of screen over, before the dialog can be closed.
        Assert.True(RunUntil(() =>
            Dialogs.GetDialog<EngineUpgradeDialogBox>()!.IsActive() && Manager.currentScreen is EngineSelectionScreen
            && !Manager.isChangingScreen));
        // Closing the dialog leads back to the engine's page, which the next line waits for.
        Dialogs.GetDialog<EngineUpgradeDialogBox>()!.OnContinueButton();
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));

        EngineUpgradeScreen.OpenWithEngine(Team.GetCar(1).engine!, true);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        // The entry found earlier is still valid, because it is the same page that opened again.
        // Its toggle with index 1 belongs to the second car.
        Press(second.toggleCars[1]);
        // Leaving the page comes before the check, so the selection has to outlive the page on
        // which it was made.
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var mode = Team.GetCar(1).engine!.allEngineModes[0].Ids[1];
        // The check uses the data with which a car enters a race, and not the state of the
        // toggles.
        Assert.Contains(mode, Team.GetCar(1).ToRaceCar(0).EngineModes);
        // Without this, a mode that was wrongly given to both cars would go unnoticed.
        Assert.DoesNotContain(mode, Team.GetCar(0).ToRaceCar(0).EngineModes);
    }

    [Fact]
    public void A_player_must_join_a_new_tier_before_he_can_upgrade_its_engines()
    {
        // Tier 3 has been reached but not joined, which is the state between a promotion and the
        // player's decision.
        ChangeAccountAndReload(account =>
            (account.CareerProgress.Series, account.CareerProgress.HasJoinedSeries) = (3, false));
        OpenScreen(UIScreenType.EngineSelectionScreen);
        var engines = ((EngineSelectionScreen)Manager.currentScreen!).engines;
        var engineOfReachedTier = engines.Find(card => card.Data!.UnlockSeries == 3)!;
        var engineOfLaterTier = engines.Find(card => card.Data!.UnlockSeries == 4)!;
        // The engine of tier 3 isn't shown as locked, although it can't be upgraded yet. Only the
        // engine of tier 4 is.
        Assert.Equal((false, true),
            (engineOfReachedTier.lockedObjects.IsSelfActive, engineOfLaterTier.lockedObjects.IsSelfActive));
        // The button leads to the page where the tier is joined, instead of upgrading the engine.
        Press(engineOfReachedTier.upgradeButton);
        Assert.True(RunUntil(() => Manager.currentScreen is SeriesSelectScreen));
    }

    /// <param name="change">What else to change in the player's account; null for nothing.</param>
    private void LoadTopSeriesTeamWithAllEngines(Action<Backend.ServerFunctionCall>? change = null)
    {
        ChangeAccountAndReload(account =>
        {
            account.CareerProgress.Series = 6;
            foreach (var engine in account.Content.Cards.Engines.Where(engine => !engine.IsCustom))
                account.GiveInventoryItem(engine.ID);
            // Runs last, so that a test can override what was set up here.
            change?.Invoke(account);
        });
        // ChangeAccountAndReload doesn't request the inventory, so the game wouldn't know the new
        // engines without this.
        ReloadInventoryFromBackend();
    }

    [Fact]
    public void An_upgraded_engine_keeps_its_modes_while_the_player_looks_at_another_one()
    {
        LoadTopSeriesTeamWithAllEngines(account =>
        {
            account.Headquarters.FrontendBonuses = [.. new int?[(int)FrontendBonuses.Type.Engine_Modes], 1];
            Array.Fill(account.Materials.DevItems, 900);
        });
        var cards = Game.instance.inventoryManager;

        // Choosing by performance names one definite engine, whatever the order of the inventory.
        var slowestEngine = cards.Engines.MinBy(card => card.performance)!;
        EngineUpgradeScreen.OpenWithEngine(slowestEngine);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        var page = (EngineUpgradeScreen)Manager.currentScreen!;
        Press(page.modesTab);
        Press(page.upgradeModesWidget.entries[1].upgradeButton.button);
        Assert.True(RunUntil(() =>
            Dialogs.GetDialog<EngineUpgradeDialogBox>()!.IsActive() && Manager.currentScreen is EngineSelectionScreen
            && !Manager.isChangingScreen));
        Dialogs.GetDialog<EngineUpgradeDialogBox>()!.OnContinueButton();
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        // Slot 0 now has its second mode, which is the one that the button of entry 1 unlocks.
        Assert.True(slowestEngine.IsEngineModeSlotUnlocked(0, 1));

        EngineUpgradeScreen.OpenWithEngine(slowestEngine);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        Press(page.modesTab);
        Press(page.upgradeModesWidget.entries[1].toggleCars[1]);
        // The selection of the second car must point to mode 1 before the test moves on.
        // Otherwise, the last assertion could not tell a lost selection from one that was never
        // made.
        Assert.True(RunUntil(() => slowestEngine.GetEngineModeSelectionArray(1)![0] == 1));
        // Entries without an owned engine are skipped, because the player has to look at a
        // different engine that he really has.
        Press(page.allEngines.engineEntries.First(entry => entry.Owned is { } other && other != slowestEngine).toggle);
        Assert.Equal(1, slowestEngine.GetEngineModeSelectionArray(1)![0]);
    }

    [Fact]
    public void A_cars_page_leads_to_the_modes_of_its_engine_and_from_there_to_other_engines_for_this_car()
    {
        LoadTopSeriesTeamWithAllEngines();
        CarDetailsScreen.OpenWithCarIndex(1);
        Assert.True(RunUntil(() => Manager.currentScreen is CarDetailsScreen && !Manager.isChangingScreen));
        var setup = ((CarDetailsScreen)Manager.currentScreen!).editCarSetup;
        // Moves on from the engine that the page showed first, so the next page must follow the
        // current choice.
        Press(setup.engineInfoWidget.rightArrow);
        Press(setup.editModesButton);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        var page = (EngineUpgradeScreen)Manager.currentScreen!;
        // The modes page has to show the engine chosen with the arrow.
        Assert.Equal(setup.engineInfoWidget.engineName.Text, page.engineName.Text);
        Press(page.coreTab);
        Press(page.swapButton);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineSwapScreen && !Manager.isChangingScreen));
        // The car's index has to survive the way through two more pages. If it were lost on the
        // way, the player would change the engine of the wrong car.
        Assert.Equal(1, ((EngineSwapScreen)Manager.currentScreen!).GetCarIndex());
    }

    [Fact]
    public void An_engine_a_strategy_and_a_motto_are_stored_as_soon_as_they_are_selected()
    {
        LoadTopSeriesTeamWithAllEngines();
        EngineSwapScreen.OpenWithCarIndex(0);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineSwapScreen && !Manager.isChangingScreen));
        // Read from the backend before the change, as the value with which the new engine is
        // compared.
        var previousEngine = GetStoredValue(account => account.CurrentTeam.Engines[0].ItemId);
        // Hidden widgets and disabled buttons are passed over, so the press hits an engine that
        // can be fitted.
        Press(((EngineSwapScreen)Manager.currentScreen!).engineWidgets
            .First(widget => widget.Node.Active && widget.upgradeButton.Interactable).upgradeButton);
        // Proves that the press changed the game. Without it, the wait below would also succeed if
        // nothing had happened, since both sides would still agree on the old engine.
        Assert.NotEqual(previousEngine, Team.GetCar(0).engine!.itemId);
        Assert.True(RunUntil(() =>
            GetStoredValue(account => account.CurrentTeam.Engines[0].ItemId) == Team.GetCar(0).engine!.itemId));

        DriverStrategyOptionsScreen.OpenWithCarIndex(0);
        // The list fills after the page has opened, so the test also waits for its first visible
        // row.
        Assert.True(RunUntil(() =>
            Manager.currentScreen is DriverStrategyOptionsScreen { osaList.VisibleRows.Count: > 0 }
            && !Manager.isChangingScreen));
        Press(((DriverStrategyOptionsScreen)Manager.currentScreen!).osaList.VisibleRows.Values
            .First(row => row.selectButton.Node.Active).selectButton);
        Assert.True(RunUntil(() =>
            GetStoredValue(account => account.CurrentTeam.Strategies[0].ItemId) == Team.GetCar(0).strategy!.itemId));

        OpenScreen(UIScreenType.EditProfileScreen);
        // A motto that the account owns, but doesn't use. With the current one, the wait below
        // would end at once.
        var other = GetStoredValue(account =>
            account.GetCosmetics(CosmeticType.motto).First(id => id != account.Player.Cosmetics["motto"]));
        ((EditProfileScreen)Manager.currentScreen!).OnCosmeticSelected(other, CosmeticType.motto);
        Assert.True(RunUntil(() => GetStoredValue(account => account.Player.Cosmetics["motto"]) == other));

        // Asks the backend and not the game, so a choice that was only shown but not saved fails
        // the test. It relies on the callback having run by the time EditAccountInBackend returns.
        string GetStoredValue(Func<Backend.ServerFunctionCall, string> getValue)
        {
            var storedValue = "";
            Run.SampleAccount.EditAccountInBackend(account => storedValue = getValue(account));
            return storedValue;
        }
    }

    [Fact]
    public void A_selected_badge_has_the_same_colours_in_the_list_as_on_the_profile_card()
    {
        OpenScreen(UIScreenType.EditProfileScreen);
        var page = (EditProfileScreen)Manager.currentScreen!;
        // The IDs are compared as numbers, so 10 comes after 9, which wouldn't be so in the order
        // of texts. Inactive entries are left out.
        var last = page.lists[0].Node.GetAllBelow<GenericCosmeticEntry>().Where(entry => entry.Node.IsSelfActive)
            .MaxBy(entry => int.Parse(entry.Id))!;
        Game.instance.userDataManager.SetCosmeticData(CosmeticType.logo, last.Id);
        // The choice was made in the data and not by a click, so the page has to be redrawn before
        // its colours are compared.
        Manager.RefreshCurrentPage();
        Assert.Equal(page.playerProfile.teamLogo.badge.Look.Primary, last.logo.Look.Primary);
    }

    [Fact]
    public void A_finished_engine_upgrade_is_announced_on_the_home_screen_if_the_player_has_left_the_engine_page()
    {
        ChangeAccountAndReload(account =>
        {
            account.CareerProgress.Series = 3;
            Array.Fill(account.Materials.DevItems, 900);
        });
        OpenScreen(UIScreenType.HomeScreen);
        // The upgrade starts without the engine page ever being open, as if the player had left it
        // before the reply came.
        UpgradeEngine.UpgradeTopSpeed(Team.GetCar(0).engine!);
        Assert.True(RunUntil(() => Dialogs.GetDialog<EngineUpgradeDialogBox>()!.IsActive()));
    }

    [Theory, InlineData(UIScreenType.EngineUpgradeScreen), InlineData(UIScreenType.PartDesignSelectionScreen)]
    public void Upgrades_take_the_shown_materials_once_and_are_refused_if_one_is_missing(UIScreenType screenType)
    {
        // A tier in which both the engine and the part department can be upgraded with materials.
        ChangeAccountAndReload(account =>
            (account.CareerProgress.Series, account.CareerProgress.Championship) = (3, 12));
        // The first visit only serves to read the prices from the page, so the test holds for
        // whatever the balancing tables say.
        Open(900);
        // A label reads like "900/40", with the price after the slash. Hidden items aren't part of
        // this upgrade.
        int[] prices =
        [
            .. Upgrade.developmentItems.Where(item => item.Node.IsSelfActive)
                .Select(item => int.Parse(item.VisibleText.Split('/')[^1]))
        ];
        var maxPrice = prices.Max();

        // One unit too few of the most expensive material is enough for a refusal, even if the
        // cheaper ones could be paid.
        Open(maxPrice - 1);
        Upgrade.OnButton();
        RunSeconds(1);
        Assert.True(Dialogs.GetDialog<DevItemsShortfallDialogBox>()!.IsActive());
        Dialogs.GetDialog<DevItemsShortfallDialogBox>()!.Hide();
        // A refused upgrade must not take the materials that were sufficient either.
        Assert.All(Materials(), amount => Assert.Equal(maxPrice - 1, amount));

        // Exactly enough for one upgrade. With a price of 40 as the highest, all materials start
        // at 40.
        Open(maxPrice);
        // Kept in a variable, because reading Upgrade can itself open a dialog. The two presses
        // must follow each other without a frame in between, like a hasty double click.
        var button = Upgrade;
        button.OnButton();
        button.OnButton();
        ConfirmPayment();
        RunSeconds(2);
        // Compares the sets of amounts taken with the prices shown. With prices of 40 and 25, 0
        // and 15 are left, so 40 and 25 were taken, while untouched materials give 0 and drop out.
        // A second payment would change the amounts.
        Assert.Equal(prices.Distinct().Order(),
            Materials().Select(left => maxPrice - left).Where(takenAmount => takenAmount != 0).Distinct().Order());

        void Open(int amountOfEachMaterial)
        {
            ChangeAccountAndReload(account => Array.Fill(account.Materials.DevItems, amountOfEachMaterial));
            // The detour over the home screen makes the tested page open again with the new
            // amounts.
            OpenScreen(UIScreenType.HomeScreen);
            OpenScreen(screenType);
            RunSeconds(.5f);
        }
    }

    /// <summary>
    /// Gives one test access to both kinds of upgrade. For parts, the button is inside a dialog, so
    /// reading this property may press a button and run frames.
    /// </summary>
    private UIPurchaseButton Upgrade => Manager.currentScreen switch
    {
        EngineUpgradeScreen page => page.performance.upgradeButton,
        PartDesignSelectionScreen { partToBuild: var buildPartWidget } => OpenUpgradeDialog(buildPartWidget
            .upgradeButton),
        _ => throw new InvalidOperationException($"{Manager.currentScreenName} upgrades nothing."),
    };

    private UIPurchaseButton OpenUpgradeDialog(Button openButton)
    {
        var dialog = Dialogs.GetDialog<UpgradePartDepartmentDialogBox>()!;
        // An open dialog is reused, so that reading the property repeatedly doesn't press the
        // page's button again.
        if (!dialog.IsActive()) Press(openButton);
        return dialog.purchaseButton;
    }

    /// <summary>
    /// Returns a copy of the stored amounts, so a later change in the account can't alter what a
    /// test has remembered.
    /// </summary>
    private int[] Materials()
    {
        int[] materials = [];
        Run.SampleAccount.EditAccountInBackend(account => materials = [.. account.Materials.DevItems]);
        return materials;
    }

    [Fact]
    public void Rushing_a_part_costs_tokens_and_halves_its_build_time()
    {
        ChangeAccountAndReload(account =>
            (account.Player[CurrencyType.Money], account.Player[CurrencyType.Tokens]) = (90_000, 50));
        // ChangeAccountAndReload doesn't load the balance, so the game is given the same amounts
        // as the account.
        Game.instance.financeManager.SetMoney(90_000, false);
        Game.instance.financeManager.SetTokens(50, false);
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        RunSeconds(.5f);
        Press(((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild.chooseBuildSpeedButton);
        var buildChoiceDialog = Dialogs.GetDialog<BuildPartsChoiceDialog>()!;
        // The price is taken from the label, from which everything but the digits is dropped.
        var tokens =
            int.Parse(string.Concat(
                buildChoiceDialog.buildAndRushPurchaseButton.currency.VisibleText.Where(char.IsDigit)));
        Press(buildChoiceDialog.buildAndRushPurchaseButton.button);
        // Wins only if the amount deducted is the one that was shown.
        Assert.True(RunUntil(() => Game.instance.financeManager.tokens == 50 - tokens));
        var partBeingBuilt = Parts.GetBuildingPart(PartType.Brakes)!;
        var fullBuildMinutes = Parts.balanceData!.GetPartBalanceData(PartType.Brakes, partBeingBuilt.Level)!.BuildTime;
        // A part that takes 100 minutes may have at most 51 left. The extra hundredth leaves room
        // for rounding.
        Assert.InRange(PartsManager.GetBuildTimeRemaining(partBeingBuilt).TotalMinutes, 0, fullBuildMinutes * .51);
    }

    /// <summary>
    /// Parts can be built even if no car needs them, because the player can recycle them for materials.
    /// </summary>
    [Fact]
    public void The_player_is_told_if_a_new_part_would_improve_no_car_but_can_still_build_it()
    {
        ChangeAccountAndReload(account =>
        {
            // Raises all parts of both cars to level 5, so that new brakes wouldn't improve either
            // car.
            foreach (var part in account.Parts.CarParts.GetAllParts())
                SampleHeadquarters.SetCarPartLevel(account, part, 5);
            account.Player[CurrencyType.Money] = 90_000;
        });
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var buildPartWidget = ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild;
        // The hint informs the player, but the button next to it must still work, which the rest
        // of the test checks.
        Assert.True(buildPartWidget.buildHint.Node.Active);
        // The money was added only to the stored account, so the game still counts its earlier
        // amount. The dialog about missing money is switched off, since it could come up instead
        // of the order.
        buildPartWidget.buildButton.showFinanceDialogBox = false;
        Press(buildPartWidget.buildButton.button);
        Assert.True(RunUntil(() => Parts.GetBuildingPart(PartType.Brakes) != null));
    }

    [Fact]
    public void Parts_are_swapped_between_cars_only_if_the_player_confirms_it()
    {
        ChangeAccountAndReload(account =>
        {
            // The values 9 and 2 mark the brakes, so that one look at the first car tells whether
            // they were swapped.
            account.Parts.CarParts.Car1[0].performance = 9;
            account.Parts.CarParts.Car1[0].maxPerformance = 9;
            account.Parts.CarParts.Car2[0].performance = 2;
        });
        // The cancelled swap has to come first, because the confirmed one changes the state that
        // the other case expects.
        foreach (var (isConfirmed, expectedPerformance) in new[] { (false, 9), (true, 2) })
        {
            OpenScreen(UIScreenType.CarScreen);
            FitPartsScreen.OpenToSwapParts(PartType.Brakes, 0);
            Assert.True(RunUntil(() => Manager.currentScreen is FitPartsScreen && !Manager.isChangingScreen));
            var page = (FitPartsScreen)Manager.currentScreen!;
            Press(page.swapPartsButton);
            if (isConfirmed)
                Press(page.fitButton);
            else
                Manager.OnBackButton();
            Assert.True(RunUntil(() => Manager.currentScreen is not FitPartsScreen));
            RunSeconds(1);
            // Checked in the game and in the backend, because a cancelled swap must be undone on
            // the page and never stored.
            Assert.Equal(expectedPerformance, Parts.carParts.GetPart(0, PartType.Brakes)!.performance);
            Assert.Equal(expectedPerformance, GetPartsFromBackend().CarParts.Car1[0].performance);
        }
    }

    [Fact]
    public void A_new_part_improves_the_car_by_exactly_the_gain_shown_before_fitting()
    {
        var page = BuildBrakes();
        // Taken before a car is selected, since the gain is measured against it.
        var previousReliability = Team.GetStat(CarStat.Reliability, 0);
        Press(page.cars[0].toggle);
        RunSeconds(1);
        var shownReliability = page.cars[0].carStats.reliability.statValue.Text;
        // Parsing accepts a leading plus sign, so a label such as "+7" gives 7.
        var shownGain = int.Parse(page.cars[0].carStats.reliability.changeLabel.Text);
        Press(page.fitButton);
        Assert.True(RunUntil(() => Dialogs.GetDialog<RecyclePartsDialogBox>()!.IsActive()));
        var newReliability = Team.GetStat(CarStat.Reliability, 0);
        // If the car goes from 60 to 67, the page must have shown a gain of 7 and a total of "67%"
        // before fitting. The dialog afterwards must name the same gain.
        Assert.Equal((newReliability - previousReliability, $"{newReliability}%"), (shownGain, shownReliability));
        Assert.Equal($"+{shownGain}%", Dialogs.GetDialog<RecyclePartsDialogBox>()!.reliability.Text);
    }

    /// <summary>A stat that a trait changes is a button of its own, in the middle of the car's card.</summary>
    [Fact]
    public void A_press_on_a_stat_that_explains_itself_also_chooses_the_car_for_the_new_part()
    {
        // A trait that affects a stat turns this stat into a button, which lies over the area that
        // selects the car.
        Team.driver1!.UpdateTemporaryTraits([new() { ID = TraitIds.GetTraitIDFromDesignString("ES3") }]);
        var page = BuildBrakes();
        Assert.False(page.fitButton.Interactable);
        // The click goes to the stat itself and not to the car's toggle, so it has to be passed on
        // to the card behind it.
        Run.World.ClickEvenIfCovered(page.cars[0].carStats.reliability.Node);
        Assert.True(page.fitButton.Interactable);
    }

    /// <summary>If the player first swaps the parts that his cars have, they stay swapped.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void A_new_part_can_be_recycled_for_materials_instead_of_fitted(bool hasSwappedParts)
    {
        var page = BuildBrakes();
        var previousMaterials = Materials();
        // The swap happens on the same page before recycling, and must be kept although the new
        // part is never fitted.
        if (hasSwappedParts) Press(page.swapPartsButton);
        Press(page.recycleButton);
        // Single also makes sure that exactly one confirmation is open.
        Dialogs.openDialogs.OfType<GenericConfirmationDialogBox>().Single().OnContinueButton();
        Assert.True(RunUntil(() => Dialogs.GetDialog<RecyclePartsDialogBox>()!.IsActive()));
        Assert.True(Materials().Sum() > previousMaterials.Sum());
        // The game's amounts must equal those in the backend, and not just have grown.
        Assert.Equal(Materials(), Game.instance.userDataManager.GetDevelopmentItems()!);
        Assert.Null(Parts.GetBuildingPart(PartType.Brakes));
        // The old brakes are recognised by their reliability of 41, which BuildBrakes gave them.
        // After a swap, they are on the second car.
        var carWithOldPart = hasSwappedParts ? 1 : 0;
        Assert.Equal(41, Parts.carParts.GetPart(carWithOldPart, PartType.Brakes)!.reliability);
        var storedParts = GetPartsFromBackend().CarParts;
        Assert.Equal(41, (hasSwappedParts ? storedParts.Car2 : storedParts.Car1)[0].reliability);
    }

    /// <summary>Has new brakes built, and opens the page on which the player fits them.</summary>
    private FitPartsScreen BuildBrakes()
    {
        ChangeAccountAndReload(account =>
        {
            account.CareerProgress.Series = 3;
            // An unusual value that marks the old brakes of the first car.
            account.Parts.CarParts.Car1[0].reliability = 41;
            (account.Player[CurrencyType.Money], account.Player[CurrencyType.Tokens]) = (90_000, 50);
        });
        Parts.BuildPart(PartType.Brakes);
        RunSeconds(1);
        // Moves the clock five hours ahead, past the end of the build. The order was given time to
        // reach the backend before that.
        Services.Current.Clock.Hold(Services.Current.Clock.GetUtcNow().AddHours(5));
        OpenScreen(UIScreenType.FixPartsScreen);
        // The finished part is announced for one car only. A message on both cars would suggest
        // that there are two new parts.
        Assert.Single(((FixPartsScreen)Manager.currentScreen!).drivers,
            car => car.parts[0].partName.Text.Contains(Localisation.Localise(Texts.NewPartReady)));
        FitPartsScreen.OpenWithBuiltPart(PartType.Brakes);
        Assert.True(RunUntil(() => Manager.currentScreen is FitPartsScreen && !Manager.isChangingScreen));
        return (FitPartsScreen)Manager.currentScreen!;
    }

    /// <summary>
    /// Goes through JSON to get a separate copy. Otherwise, the test would hold the live objects of
    /// the account.
    /// </summary>
    private PartsData GetPartsFromBackend()
    {
        PartsData? parts = null;
        Run.SampleAccount.EditAccountInBackend(account =>
            parts = VLTShared.Json.Read<PartsData>(VLTShared.Json.Write(account.Parts)));
        return parts!;
    }

    [Fact]
    public void Factory_bonuses_alone_can_make_a_new_part_worth_building()
    {
        ChangeAccountAndReload(account =>
        {
            foreach (var part in account.Parts.CarParts.GetAllParts())
                SampleHeadquarters.SetCarPartLevel(account, part, 0);
            account.Headquarters.CompletedProjects =
                [.. account.Content.Projects.Projects.Select(project => project.id)];
            // The bonuses are stored apart from the completed projects, so they have to be
            // computed again after the list has changed.
            Backend.FactoryRules.RecalculateHeadquartersBonuses(account);
        });
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var buildPartWidget = ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild;
        // First makes sure of the situation itself: with the bonuses, new brakes of level 0 are
        // better than the fitted brakes of the same level.
        Assert.True(
            PartsRules.CreatePart(Game.instance.titleDataManager.careerBalancingTables, PartType.Brakes, 0,
                Game.instance.headquarters.bonuses).performance
            > Parts.carParts.GetPart(0, PartType.Brakes)!.performance);
        // The page must count the bonuses as well, and so offer the part without the hint that it
        // improves nothing.
        Assert.True(buildPartWidget.buildButton.Node.Active && !buildPartWidget.buildHint.Node.Active);
    }

    [Fact]
    public void An_invalid_engine_name_is_refused_with_the_reason()
    {
        // The dialog is tested with an engine that can be developed, so the account needs the full
        // preparation.
        OpenEngineDevelopmentOnMonday();
        // The dialog itself says why, even if only the backend can check the name.
        var name = Dialogs.GetDialog<CustomEngineNameDialogBox>()!;
        name.Show();
        name.nameInputField.Text = "Turbo <3";
        name.OnContinueButton();
        Assert.True(RunUntil(() => name.invalidNameReason.Text.Length > 0));
    }

    /// <summary>
    /// The first upgrade is finished while the player is on another page, so a dialog announces
    /// it when he comes back. He speeds up the second upgrade with the rush button.
    /// </summary>
    [Fact]
    public void A_finished_engine_upgrade_is_announced_and_improves_the_engine()
    {
        var page = OpenEngineDevelopmentOnMonday();
        var engines = Game.instance.customEngineManager;
        // The starting value for the last assertion, read before any upgrade.
        var startPerformance = engines.customEngine!.Data.Perf;
        for (var column = 0; column < 2; column++)
        {
            // Selects step 0 in the first round and step 10 in the second.
            page.tree.SelectStep(column * 10);
            Press(page.upgradeDialog.purchaseButton.button);
            // Waits until the work has started, because only then is there something to finish or
            // to rush.
            Assert.True(RunUntil(() => engines.customEngine.Data.Building != null));
            if (column == 1)
                Press(page.upgradeDialog.rushButton.button);
            else
            {
                OpenScreen(UIScreenType.CarScreen);
                Services.Current.Clock.ShiftTime(TimeSpan.FromHours(3));
                // The manager notices the finished work while another page is open. The call is
                // made by hand, because these tests don't run it in each frame.
                engines.Update();
                OpenScreen(UIScreenType.PowertrainDevelopmentScreen);
            }
            var announcement = Dialogs.GetDialog<CustomEngineUpgradeFinishedDialogBox>()!;
            Assert.True(RunEngineManagerUntil(announcement.IsActive));
            announcement.OnContinueButton();
            // The list of completed upgrades grows only after the announcement has been closed:
            // one entry after the first round, two after the second.
            Assert.True(RunUntil(() => engines.customEngine.Data.Completed.Count == column + 1));
        }
        Assert.True(engines.customEngine.Data.Perf > startPerformance);
    }

    [Theory]
    [InlineData(1, true)]
    [InlineData(0, false)]
    public void Research_that_would_outlast_the_week_needs_an_instant_research_token(int tokens, bool canResearch)
    {
        var page = OpenEngineDevelopmentOnMonday();
        var clock = Services.Current.Clock;
        // Moves to five minutes before the following tournament starts, so too little time is left
        // in this one for any research. ShiftTime takes a duration, hence the subtraction.
        clock.ShiftTime(TournamentSchedule.Start(CustomEngineManager.CurrentOrNextTournament.ID + 1).AddMinutes(-5)
            - clock.UtcNow);
        // Replaces the tokens that the preparation gave to the game.
        Game.instance.financeManager.SetInstantResearchTokens(tokens);
        page.tree.SelectStep(0);
        // The reason is shown in both cases. Only the token decides whether the research can be
        // bought.
        Assert.Equal((canResearch, true, canResearch),
            (page.upgradeDialog.purchaseButton.button.Interactable, page.upgradeDialog.lockedReason.Node.Active,
                Game.instance.customEngineManager.CanResearch()));
    }

    /// <summary>Both happens even if the page is already open.</summary>
    [Fact]
    public void Each_day_unlocks_more_engine_upgrades_and_each_week_brings_a_new_engine()
    {
        var page = OpenEngineDevelopmentOnMonday();
        var engines = Game.instance.customEngineManager;
        var firstEngineVersion = engines.customEngine!.Mark;
        var clock = Services.Current.Clock;
        // Six hours into the first day of the tournament, when upgrades of later days are still
        // locked.
        clock.ShiftTime(TournamentSchedule.Start(CustomEngineManager.CurrentOrNextTournament.ID).AddHours(6)
            - clock.UtcNow);
        Assert.Equal(Project.State.Locked, engines.GetUpgradeState(3, 0));
        clock.ShiftTime(TimeSpan.FromDays(1));
        // The page stays open while the day changes, so the unlocking can't depend on opening it
        // again.
        RunSeconds(1);
        Assert.NotEqual(Project.State.Locked, engines.GetUpgradeState(3, 0));

        // With the day before, this makes seven days, so the next week has begun and a new engine
        // with the next number is due.
        clock.ShiftTime(TimeSpan.FromDays(6));
        Assert.True(RunEngineManagerUntil(() => engines.customEngine.Mark == firstEngineVersion + 1));
        // The new engine starts without the upgrades of the old one.
        Assert.Empty(engines.customEngine.Data.Completed);
        Assert.True(page.customEngine.newCycleObject.IsSelfActive);
    }

    /// <summary>
    /// Opens the page on which a team in the top series develops its engine. All of the week is left for that.
    /// </summary>
    private PowertrainDevelopmentScreen OpenEngineDevelopmentOnMonday()
    {
        var clock = Services.Current.Clock;
        var today = DayAndWeekCalculator.DayIndex(clock.UtcNow);
        // Goes on to the next day whose index is a multiple of TotalDays. If TotalDays is 7, day
        // 17 leads to 17 + 7 - 3 = 21, and day 21 to 28, so the result lies in the future even if
        // today is such a day. The three hours stay clear of the change of day.
        clock.Hold(DayAndWeekCalculator
            .GetDayStart(today + TournamentSchedule.TotalDays - today % TournamentSchedule.TotalDays).AddHours(3));
        // Generous amounts and a high level of the factory, so that money, materials, staff and
        // the engineer's contract don't stop the research.
        ChangeAccountAndReload(account =>
        {
            (account.CareerProgress.Series, account.CareerProgress.Championship) = (6, 64);
            account.Player[CurrencyType.Money] = 900_000;
            account.Player[CurrencyType.InstantResearchTokens] = 9;
            Array.Fill(account.Materials.DevItems, 9_000);
            account.Headquarters.HQLevel = 10;
            account.Headquarters.StaffLevel = 20;
            account.Headquarters.Engineer!.contractRaces = 9;
        });
        // Money and tokens aren't loaded with the account, so the game gets the same amounts here.
        Game.instance.financeManager.SetMoney(900_000, false);
        Game.instance.financeManager.SetInstantResearchTokens(9);
        var engines = Game.instance.customEngineManager;
        // Drops the engine that the game had loaded before the clock and the account changed. The
        // wait ends when the manager has one again.
        engines.ResetCustomEngine();
        Assert.True(RunUntil(() => engines.customEngine != null));

        OpenScreen(UIScreenType.PowertrainDevelopmentScreen);
        var page = (PowertrainDevelopmentScreen)Manager.currentScreen!;
        // The page first presents the new engine. The backend or game must have noted it as seen
        // before a test goes on to the upgrades.
        Press(page.customEngine.newCycleButton);
        Assert.True(RunUntil(() => engines.customEngine!.Data.Seen));
        return page;
    }

    /// <summary>The whole game updates the engine manager in every frame, but these tests only run the pages.</summary>
    private bool RunEngineManagerUntil(Func<bool> condition) => RunUntil(() =>
    {
        // Updates before it checks, so that the condition sees the state of the current frame.
        Game.instance.customEngineManager.Update();
        return condition();
    });
}
