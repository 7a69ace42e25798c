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

    /// <summary>Changes the stored account, as if the player had got that far, and loads it into the game.</summary>
    private void ChangeAndReload(Action<Backend.ServerCall> change)
    {
        Run.Account.Arrange(change);
        var read = false;
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest(["Parts", "ChampionshipData", "Headquarters", "DevelopmentCurrency", "CustomEngine"]), reply =>
        {
            Game.instance.userDataManager.LoadUserData(reply.Data, 0, true);
            read = true;
        });
        Assert.True(RunUntil(() => read));
        Game.instance.headquarters.OnResourcesLoaded();
    }

    private void Press(Control control)
    {
        switch (control)
        {
            case Button button:
                button.Clicked.Raise();
                ConfirmPrice();
                break;
            case Toggle toggle: toggle.On = !toggle.On; break;
        }
        RunSeconds(.2f);
    }

    [Fact]
    public void A_worn_part_is_put_right_after_the_race_and_the_player_is_back_home()
    {
        ChangeAndReload(call =>
        {
            var worn = call.Parts.CarParts.Car2[0];
            (worn.maxPerformance, worn.performance, worn.performanceDamage, call.Headquarters.Engineer!.performance) = (20, 15, 2, 3);
        });
        OpenScreen(UIScreenType.HomeScreen);
        Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.WornParts);
        Assert.True(RunUntil(() => Manager.currentScreen is PartsDecayScreen));
        RunSeconds(3.5f);
        var page = (PartsDecayScreen)Manager.currentScreen!;
        Assert.False(page.continueButton.Interactable);
        Press(page.drivers[1].parts[0].performance.toggle);
        Assert.Equal(("18", true), (page.drivers[1].parts[0].performance.value.Text, page.continueButton.Interactable));
        Assert.False(page.drivers[1].parts[0].reliability.toggle.Interactable);
        Press(page.resetButton);
        Assert.Equal(("15", false), (page.drivers[1].parts[0].performance.value.Text, page.continueButton.Interactable));
        Press(page.drivers[1].parts[0].performance.toggle);
        Press(page.continueButton);

        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen));
        Assert.Equal(18, Parts.carParts.GetPart(1, PartType.Brakes)!.performance);
        Assert.False(Parts.carParts.HasPartsToImpove());
    }

    [Theory]
    [InlineData(CarStat.Performance)]
    [InlineData(CarStat.Reliability)]
    public void The_engineer_puts_right_what_was_pressed(CarStat stat)
    {
        var (part, question) = (Parts.carParts.GetPart(0, PartType.Gearbox)!, Dialogs.GetDialog<PartDecayDialogBox>()!);
        question.Show(part, 0, static () => { });
        Press((stat == CarStat.Performance ? question.performanceButton : question.reliabilityButton).button);
        Assert.Equal(stat, part.engineerImprovedStat);
    }

    [Fact]
    public void While_nobody_answers_a_repair_can_be_asked_for_again_and_exchanged_parts_go_back()
    {
        ChangeAndReload(call =>
        {
            var worn = call.Parts.CarParts.Car2[0];
            (worn.maxPerformance, worn.performance, worn.performanceDamage, call.Headquarters.Engineer!.performance) = (20, 15, 2, 3);
            worn.isSpecPart = call.Parts.CarParts.Car1[0].isSpecPart = false;
        });
        OpenScreen(UIScreenType.FixPartsScreen);
        var page = (FixPartsScreen)Manager.currentScreen!;
        Press(page.drivers[1].parts[0].performance.toggle);
        FaultyBackend.Break();
        Press(page.continueButton);
        Assert.True(RunUntil(() => page.continueButton.Interactable));
        FaultyBackend.Repair();
        Press(page.continueButton);
        Assert.True(RunUntil(() => Manager.currentScreen is HomeScreen));
        Assert.Equal(18, Parts.carParts.GetPart(1, PartType.Brakes)!.performance);

        FitPartsScreen.OpenToSwap(PartType.Brakes, 0);
        Assert.True(RunUntil(() => Manager.currentScreen is FitPartsScreen && !Manager.isChangingScreen));
        var bench = (FitPartsScreen)Manager.currentScreen!;
        Press(bench.swapPartsButton);
        Assert.Equal(18, Parts.carParts.GetPart(0, PartType.Brakes)!.performance);
        FaultyBackend.Break();
        Press(bench.fitButton);
        Assert.True(RunUntil(() => Parts.carParts.GetPart(1, PartType.Brakes)!.performance == 18));
        FaultyBackend.Repair();
    }

    [Fact]
    public void A_project_that_ended_with_the_game_closed_is_told_at_home()
    {
        OpenScreen(UIScreenType.HomeScreen);
        ChangeAndReload(call => call.Headquarters.ProjectInProgress = new() { ProjectID = call.Content.Projects.Projects[0].id, EndTime = call.NowMs + 600_000 });
        var told = Dialogs.GetDialog<HQProjectUnlockedDialogBox>()!;
        Assert.False(told.IsActive());

        // No frames are run meanwhile, so it is the backend that finishes the work at the next login.
        Services.Current.Clock.Move(TimeSpan.FromMinutes(11));
        ChangeAndReload(call => Backend.CareerUpkeep.FinishWork(call));
        Assert.True(RunUntil(() => told.IsActive()));
        told.OnContinueButton();
        ChangeAndReload(_ => { });
        RunSeconds(2);
        Assert.False(told.IsActive());
    }

    [Fact]
    public void A_mode_that_is_chosen_for_the_second_car_is_the_one_it_races_with()
    {
        ChangeAndReload(call =>
        {
            call.CareerProgress.Series = 3;
            call.Headquarters.FrontendBonuses = [.. new int?[(int)FrontendBonuses.Type.Engine_Modes], 1];
            Array.Fill(call.Materials.DevItems, 900);
        });
        EngineUpgradeScreen.OpenWithEngine(Team.GetCar(1).engine!, true);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen));
        RunSeconds(1);
        var page = (EngineUpgradeScreen)Manager.currentScreen!;
        var second = page.upgradeModesWidget.entries[1];
        Press(second.upgradeButton.button);
        Assert.True(RunUntil(() => Dialogs.GetDialog<EngineUpgradeDialogBox>()!.IsActive() && Manager.currentScreen is EngineSelectionScreen && !Manager.isChangingScreen));
        Dialogs.GetDialog<EngineUpgradeDialogBox>()!.OnContinueButton();
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));

        EngineUpgradeScreen.OpenWithEngine(Team.GetCar(1).engine!, true);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        Press(second.toggleCars[1]);
        OpenScreen(UIScreenType.HomeScreen);
        RunSeconds(1);
        var mode = Team.GetCar(1).engine!.allEngineModes[0].Ids[1];
        Assert.Contains(mode, Team.GetCar(1).ToRaceCar(0).EngineModes);
        Assert.DoesNotContain(mode, Team.GetCar(0).ToRaceCar(0).EngineModes);
    }

    [Fact]
    public void Engines_of_a_tier_that_was_just_reached_come_to_whoever_joins_it()
    {
        ChangeAndReload(call => (call.CareerProgress.Series, call.CareerProgress.HasJoinedSeries) = (3, false));
        OpenScreen(UIScreenType.EngineSelectionScreen);
        var engines = ((EngineSelectionScreen)Manager.currentScreen!).engines;
        var (reached, later) = (engines.Find(card => card.Data!.UnlockSeries == 3)!, engines.Find(card => card.Data!.UnlockSeries == 4)!);
        Assert.Equal((false, true), (reached.lockedObjects.ActiveSelf, later.lockedObjects.ActiveSelf));
        Press(reached.upgradeButton);
        Assert.True(RunUntil(() => Manager.currentScreen is SeriesSelectScreen));
    }

    [Fact]
    public void The_slowest_of_many_engines_is_made_better_and_keeps_its_modes_while_another_is_looked_at()
    {
        ChangeAndReload(call =>
        {
            call.CareerProgress.Series = 6;
            call.Headquarters.FrontendBonuses = [.. new int?[(int)FrontendBonuses.Type.Engine_Modes], 1];
            Array.Fill(call.Materials.DevItems, 900);
            foreach (var engine in call.Content.Cards.Engines.Where(engine => !engine.IsCustom)) call.GiveCard(engine.ID);
        });
        ReloadCards();
        var cards = Game.instance.inventoryManager;

        var slowest = cards.Engines.MinBy(card => card.performance)!;
        EngineUpgradeScreen.OpenWithEngine(slowest);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        var page = (EngineUpgradeScreen)Manager.currentScreen!;
        Press(page.modesTab);
        Press(page.upgradeModesWidget.entries[1].upgradeButton.button);
        Assert.True(RunUntil(() => Dialogs.GetDialog<EngineUpgradeDialogBox>()!.IsActive() && Manager.currentScreen is EngineSelectionScreen && !Manager.isChangingScreen));
        Dialogs.GetDialog<EngineUpgradeDialogBox>()!.OnContinueButton();
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        Assert.True(slowest.IsEngineModeSlotUnlocked(0, 1));

        EngineUpgradeScreen.OpenWithEngine(slowest);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        Press(page.modesTab);
        Press(page.upgradeModesWidget.entries[1].toggleCars[1]);
        Assert.True(RunUntil(() => slowest.GetEngineModeSelectionArray(1)![0] == 1));
        Press(page.allEngines.engineEntries.First(entry => entry.Owned is { } other && other != slowest).toggle);
        Assert.Equal(1, slowest.GetEngineModeSelectionArray(1)![0]);

        // A car's page leads to the modes of the engine that it shows, and from there to the engines for this car.
        CarDetailsScreen.OpenWithCarIndex(1);
        Assert.True(RunUntil(() => Manager.currentScreen is CarDetailsScreen && !Manager.isChangingScreen));
        var setup = ((CarDetailsScreen)Manager.currentScreen!).editCarSetup;
        Press(setup.engineInfoWidget.rightArrow);
        Press(setup.editModesButton);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineUpgradeScreen && !Manager.isChangingScreen));
        Assert.Equal(setup.engineInfoWidget.engineName.Text, page.engineName.Text);
        Press(page.coreTab);
        Press(page.swapButton);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineSwapScreen && !Manager.isChangingScreen));
        Assert.Equal(1, ((EngineSwapScreen)Manager.currentScreen!).GetCarIndex());
    }

    [Fact]
    public void An_engine_a_strategy_and_a_motto_are_kept_though_the_game_is_closed_on_their_page()
    {
        ChangeAndReload(call =>
        {
            call.CareerProgress.Series = 6;
            foreach (var engine in call.Content.Cards.Engines.Where(engine => !engine.IsCustom)) call.GiveCard(engine.ID);
        });
        ReloadCards();
        EngineSwapScreen.OpenWithCarIndex(0);
        Assert.True(RunUntil(() => Manager.currentScreen is EngineSwapScreen && !Manager.isChangingScreen));
        var before = Kept(call => call.Deck.Engines[0].ItemId);
        Press(((EngineSwapScreen)Manager.currentScreen!).engineWidgets.First(widget => widget.Node.Active && widget.upgradeButton.Interactable).upgradeButton);
        Assert.NotEqual(before, Team.GetCar(0).engine!.itemId);
        Assert.True(RunUntil(() => Kept(call => call.Deck.Engines[0].ItemId) == Team.GetCar(0).engine!.itemId));

        DriverStrategyOptionsScreen.OpenWithCarIndex(0);
        Assert.True(RunUntil(() => Manager.currentScreen is DriverStrategyOptionsScreen { osaList.Rows.Count: > 0 } && !Manager.isChangingScreen));
        Press(((DriverStrategyOptionsScreen)Manager.currentScreen!).osaList.Rows.Values.First(row => row.selectButton.Node.Active).selectButton);
        Assert.True(RunUntil(() => Kept(call => call.Deck.Strategies[0].ItemId) == Team.GetCar(0).strategy!.itemId));

        OpenScreen(UIScreenType.EditProfileScreen);
        var other = Kept(call => call.Cosmetics(CosmeticType.motto).First(id => id != call.Player.Looks["motto"]));
        ((EditProfileScreen)Manager.currentScreen!).OnCosmeticSelected(other, CosmeticType.motto);
        Assert.True(RunUntil(() => Kept(call => call.Player.Looks["motto"]) == other));

        string Kept(Func<Backend.ServerCall, string> what)
        {
            var kept = "";
            Run.Account.Arrange(call => kept = what(call));
            return kept;
        }
    }

    [Fact]
    public void A_badge_that_is_worn_has_the_same_colours_in_the_list_as_on_the_card()
    {
        OpenScreen(UIScreenType.EditProfileScreen);
        var page = (EditProfileScreen)Manager.currentScreen!;
        var last = page.lists[0].Node.Below<GenericCosmeticEntry>().Where(entry => entry.Node.ActiveSelf).MaxBy(entry => int.Parse(entry.Id))!;
        Game.instance.userDataManager.SetCosmeticData(CosmeticType.logo, last.Id);
        Manager.RefreshCurrentPage();
        Assert.Equal(page.playerProfile.teamLogo.badge.Look.Primary, last.logo.Look.Primary);
    }

    [Fact]
    public void An_engine_upgrade_whose_page_was_left_is_told_at_home()
    {
        ChangeAndReload(call =>
        {
            call.CareerProgress.Series = 3;
            Array.Fill(call.Materials.DevItems, 900);
        });
        OpenScreen(UIScreenType.HomeScreen);
        UpgradeEngine.UpgradeTopSpeed(Team.GetCar(0).engine!);
        Assert.True(RunUntil(() => Dialogs.GetDialog<EngineUpgradeDialogBox>()!.IsActive()));
    }

    [Theory, InlineData(UIScreenType.EngineUpgradeScreen), InlineData(UIScreenType.PartDesignSelectionScreen)]
    public void Materials_are_taken_as_shown_and_once_and_one_short_is_refused(UIScreenType where)
    {
        ChangeAndReload(call => (call.CareerProgress.Series, call.CareerProgress.Championship) = (3, 12));
        Open(900);
        int[] prices = [.. Upgrade.developmentItems.Where(item => item.Node.ActiveSelf).Select(item => int.Parse(item.VisibleText.Split('/')[^1]))];
        var shown = prices.Max();

        Open(shown - 1);
        Upgrade.OnButton();
        RunSeconds(1);
        Assert.True(Dialogs.GetDialog<DevItemsShortfallDialogBox>()!.IsActive());
        Dialogs.GetDialog<DevItemsShortfallDialogBox>()!.Hide();
        Assert.All(Materials(), amount => Assert.Equal(shown - 1, amount));

        Open(shown);
        var button = Upgrade;
        button.OnButton();
        button.OnButton();
        ConfirmPrice();
        RunSeconds(2);
        Assert.Equal(prices.Distinct().Order(), Materials().Select(left => shown - left).Where(taken => taken != 0).Distinct().Order());

        void Open(int each)
        {
            ChangeAndReload(call => Array.Fill(call.Materials.DevItems, each));
            OpenScreen(UIScreenType.HomeScreen);
            OpenScreen(where);
            RunSeconds(.5f);
        }
    }

    private UIPurchaseButton Upgrade => Manager.currentScreen switch
    {
        EngineUpgradeScreen page => page.performance.upgradeButton,
        PartDesignSelectionScreen { partToBuild: var department } => Choice(department.upgradeButton),
        _ => throw new InvalidOperationException($"{Manager.currentScreenName} upgrades nothing."),
    };

    private UIPurchaseButton Choice(Button opens)
    {
        var dialog = Dialogs.GetDialog<UpgradePartDepartmentDialogBox>()!;
        if (!dialog.IsActive()) Press(opens);
        return dialog.purchaseButton;
    }

    private int[] Materials()
    {
        int[] materials = [];
        Run.Account.Arrange(call => materials = [.. call.Materials.DevItems]);
        return materials;
    }

    [Fact]
    public void A_part_that_is_in_a_hurry_is_paid_and_takes_half_the_time()
    {
        ChangeAndReload(call => (call.Player[CurrencyType.Money], call.Player[CurrencyType.Tokens]) = (90_000, 50));
        Game.instance.financeManager.SetMoney(90_000, false);
        Game.instance.financeManager.SetTokens(50, false);
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        RunSeconds(.5f);
        Press(((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild.choiceButton);
        var choice = Dialogs.GetDialog<BuildPartsChoiceDialog>()!;
        var tokens = int.Parse(string.Concat(choice.buildAndRushPurchaseButton.currency.VisibleText.Where(char.IsDigit)));
        Press(choice.buildAndRushPurchaseButton.button);
        Assert.True(RunUntil(() => Game.instance.financeManager.tokens == 50 - tokens));
        var built = Parts.GetBuildingPart(PartType.Brakes)!;
        var usual = Parts.balanceData!.GetPartBalanceData(PartType.Brakes, built.Level)!.BuildTime;
        Assert.InRange(PartsManager.GetBuildTimeRemaining(built).TotalMinutes, 0, usual * .51);
    }

    /// <summary>Parts can be built even if no car needs them, because the player can recycle them for materials.</summary>
    [Fact]
    public void A_part_that_no_car_needs_can_be_built_by_whoever_has_read_that()
    {
        ChangeAndReload(call =>
        {
            foreach (var part in call.Parts.CarParts.Car1.Concat(call.Parts.CarParts.Car2)) SampleFactory.Fit(call, part, 5);
            call.Player[CurrencyType.Money] = 90_000;
        });
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var department = ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild;
        Assert.True(department.buildHint.Node.Active);
        department.buildButton.showFinanceDialogBox = false;
        Press(department.buildButton.button);
        Assert.True(RunUntil(() => Parts.GetBuildingPart(PartType.Brakes) != null));
    }

    [Fact]
    public void Cars_exchange_a_part_and_whoever_goes_back_has_changed_nothing()
    {
        ChangeAndReload(call => (call.Parts.CarParts.Car1[0].performance, call.Parts.CarParts.Car1[0].maxPerformance, call.Parts.CarParts.Car2[0].performance) = (9, 9, 2));
        foreach (var (settles, on1) in new[] { (false, 9), (true, 2) })
        {
            OpenScreen(UIScreenType.CarScreen);
            FitPartsScreen.OpenToSwap(PartType.Brakes, 0);
            Assert.True(RunUntil(() => Manager.currentScreen is FitPartsScreen && !Manager.isChangingScreen));
            var page = (FitPartsScreen)Manager.currentScreen!;
            Press(page.swapPartsButton);
            if (settles) Press(page.fitButton);
            else Manager.OnBackButton();
            Assert.True(RunUntil(() => Manager.currentScreen is not FitPartsScreen));
            RunSeconds(1);
            Assert.Equal(on1, Parts.carParts.GetPart(0, PartType.Brakes)!.performance);
            Assert.Equal(on1, Stored().CarParts.Car1[0].performance);
        }
    }

    [Fact]
    public void A_car_gets_what_the_bench_promises_from_a_new_part()
    {
        ChangeAndReload(call =>
        {
            call.CareerProgress.Series = 3;
            call.Parts.CarParts.Car1[0].reliability = 41;
            (call.Player[CurrencyType.Money], call.Player[CurrencyType.Tokens]) = (90_000, 50);
        });
        Parts.BuildPart(PartType.Brakes);
        RunSeconds(1);
        Services.Current.Clock.Hold(Services.Current.Clock.GetUtcNow().AddHours(5));
        OpenScreen(UIScreenType.FixPartsScreen);
        Assert.Single(((FixPartsScreen)Manager.currentScreen!).drivers, car => car.parts[0].partName.Text.Contains(Localisation.Localise(Texts.NewPartReady)));
        FitPartsScreen.OpenWithBuiltPart(PartType.Brakes);
        Assert.True(RunUntil(() => Manager.currentScreen is FitPartsScreen && !Manager.isChangingScreen));
        var page = (FitPartsScreen)Manager.currentScreen!;
        var before = Team.GetStat(CarStat.Reliability, 0);
        Press(page.cars[0].toggle);
        RunSeconds(1);
        var (promised, gain) = (page.cars[0].carStats.reliability.statValue.Text, int.Parse(page.cars[0].carStats.reliability.changeLabel.Text));
        Press(page.fitButton);
        Assert.True(RunUntil(() => Dialogs.GetDialog<RecyclePartsDialogBox>()!.IsActive()));
        var after = Team.GetStat(CarStat.Reliability, 0);
        Assert.Equal((after - before, $"{after}%"), (gain, promised));
        Assert.Equal($"+{gain}%", Dialogs.GetDialog<RecyclePartsDialogBox>()!.reliability.Text);
    }

    private PartsData Stored()
    {
        PartsData? parts = null;
        Run.Account.Arrange(call => parts = VLTShared.Json.Read<PartsData>(VLTShared.Json.Write(call.Parts)));
        return parts!;
    }

    [Fact]
    public void A_part_that_only_the_factory_makes_better_is_worth_building()
    {
        ChangeAndReload(call =>
        {
            foreach (var part in call.Parts.CarParts.Car1.Concat(call.Parts.CarParts.Car2)) SampleFactory.Fit(call, part, 0);
            call.Headquarters.CompletedProjects = [.. call.Content.Projects.Projects.Select(project => project.id)];
            Backend.CareerUpkeep.RefreshBonuses(call);
        });
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var department = ((PartDesignSelectionScreen)Manager.currentScreen!).partToBuild;
        Assert.True(PartsRules.Built(Game.instance.titleDataManager.career, PartType.Brakes, 0, Game.instance.headquarters.bonuses).performance > Parts.carParts.GetPart(0, PartType.Brakes)!.performance);
        Assert.True(department.buildButton.Node.Active && !department.buildHint.Node.Active);
    }

    [Fact]
    public void A_team_of_the_top_series_builds_its_engine_through_a_week_and_begins_another_one()
    {
        // The test only updates the pages, so it has to update the engine manager itself.
        static bool Watched(bool done)
        {
            Game.instance.customEngineManager.Update();
            return done;
        }

        // Moves the clock to a Monday, so that the whole week is left.
        var clock = Services.Current.Clock;
        var today = Calendar.DayIndex(clock.UtcNow);
        clock.Hold(Calendar.DayStart(today + TournamentClock.TotalDays - today % TournamentClock.TotalDays).AddHours(3));
        ChangeAndReload(call =>
        {
            (call.CareerProgress.Series, call.CareerProgress.Championship) = (6, 64);
            call.Player[CurrencyType.Money] = 900_000;
            call.Player[CurrencyType.InstantResearchTokens] = 9;
            Array.Fill(call.Materials.DevItems, 9_000);
            (call.Headquarters.HQLevel, call.Headquarters.StaffLevel, call.Headquarters.Engineer!.contractRaces) = (10, 20, 9);
        });
        Game.instance.financeManager.SetMoney(900_000, false);
        Game.instance.financeManager.SetInstantResearchTokens(9);
        var engines = Game.instance.customEngineManager;
        engines.ResetCustomEngine();
        Assert.True(RunUntil(() => engines.customEngine != null));

        OpenScreen(UIScreenType.PowertrainDevelopmentScreen);
        var page = (PowertrainDevelopmentScreen)Manager.currentScreen!;
        Press(page.customEngine.newCycleButton);
        Assert.True(RunUntil(() => engines.customEngine!.Data.Seen));
        var (start, mark) = (engines.customEngine!.Data.Perf, engines.customEngine.Mark);

        // The dialog itself says what is wrong with a name, even if only the backend knows.
        var name = Dialogs.GetDialog<CustomEngineNameDialogBox>()!;
        name.Show();
        name.nameInputField.Text = "Turbo <3";
        name.OnContinueButton();
        Assert.True(RunUntil(() => name.invalidNameReason.Text.Length > 0));
        name.Hide();

        // The first upgrade is finished while the player is on another page, and he is told when he comes back. The second one is rushed.
        for (var column = 0; column < 2; column++)
        {
            page.tree.Select(column * 10);
            Press(page.upgradeDialog.purchaseButton.button);
            Assert.True(RunUntil(() => engines.customEngine.Data.Building != null));
            if (column == 1) Press(page.upgradeDialog.rushButton.button);
            else
            {
                OpenScreen(UIScreenType.CarScreen);
                clock.Move(TimeSpan.FromHours(3));
                engines.Update();
                OpenScreen(UIScreenType.PowertrainDevelopmentScreen);
            }
            Assert.True(RunUntil(() => Watched(Dialogs.GetDialog<CustomEngineUpgradeFinishedDialogBox>()!.IsActive())));
            Dialogs.GetDialog<CustomEngineUpgradeFinishedDialogBox>()!.OnContinueButton();
            Assert.True(RunUntil(() => engines.customEngine.Data.Completed.Count == column + 1));
        }
        Assert.True(engines.customEngine.Data.Perf > start);

        // Research that would take longer than the rest of the week needs an instant research token.
        clock.Move(TournamentClock.Start(CustomEngineManager.Today.ID + 1).AddMinutes(-5) - clock.UtcNow);
        foreach (var (tokens, sold) in new[] { (1, true), (0, false) })
        {
            Game.instance.financeManager.SetInstantResearchTokens(tokens);
            page.upgradeDialog.Show(2, 0);
            Assert.Equal((sold, true, sold), (page.upgradeDialog.purchaseButton.button.Interactable, page.upgradeDialog.lockedReason.Node.Active, engines.CanResearch()));
        }
        clock.Move(TournamentClock.Start(CustomEngineManager.Today.ID).AddHours(6) - clock.UtcNow);

        // Each day unlocks another column of upgrades, even if the page is already open. The next week brings a new engine.
        Assert.Equal(Project.State.Locked, engines.GetUpgradeState(3, 0));
        clock.Move(TimeSpan.FromDays(1));
        RunSeconds(1);
        Assert.NotEqual(Project.State.Locked, engines.GetUpgradeState(3, 0));
        clock.Move(TimeSpan.FromDays(6));
        Assert.True(RunUntil(() => Watched(engines.customEngine.Mark == mark + 1)));
        Assert.Empty(engines.customEngine.Data.Completed);
        Assert.True(page.customEngine.newCycleObject.ActiveSelf);
    }
}
