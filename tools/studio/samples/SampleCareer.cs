/*
 * Puts an account into a mid-career state, then opens pages and career dialogs on top of it.
 * SetUpCareer writes to the backend's data through a ServerFunctionCall and calls MarkNewsAsRead
 * itself, while Prepare and Show act on the running game through Game.instance and UIManager, and
 * Promote changes both sides. Order matters in SetUpCareer, because its later steps read the
 * series and the cards that earlier ones put in place. Show is also the fallback of
 * SampleDialogs.Show: it returns false for a dialog that it doesn't know, and the caller then
 * opens that dialog itself. What Prepare and Show change in the game stays changed afterwards.
 */
using Backend;
using Career;

/// <summary>
/// Sets the sample player's career to a point at which pages have much
/// to show: the third tier, class C, halfway to the next promotion.
/// </summary>
public static class SampleCareer
{
    /// <summary>
    /// Serves as the current championship, as the number for the interview, and as part of the key
    /// "C6" under which points and results are stored, so all of them move together when it
    /// changes.
    /// </summary>
    private const int Championship = 6;
    /// <summary>
    /// These are the balances to end up with, not the amounts to add.
    /// </summary>
    private const int Money = 12_480, Tokens = 340;

    /// <summary>
    /// Marks today's news as read and today's present as collected,
    /// because their dialogs would otherwise open before every page.
    /// </summary>
    public static void MarkNewsAsRead(ServerFunctionCall call)
    {
        // The round-trip format "O" keeps the full precision of the time and doesn't depend on the
        // culture of the machine.
        Preferences.SetText(NewsManager.READ_NEWS_PREF, $"{call.Now:O}");
        // Stores the end of the ban for the call's own week, so the mark belongs to that week only
        // and has to be set again for a call in a later one.
        call.Player.Get(PlayerDataKeys.GMA_DATA).LastObservedPublicBanEnd =
            WeeklyStrategyBans.GetBanEndTime(call.Week);
        call.Player.Get(PrivateDataKeys.LoginCalendar).LastDay = call.Day;
        call.Player.Get(PrivateDataKeys.LoginCalendar).Index = 1;
    }

    /// <summary>
    /// Sets up the career in the backend's own data, so that a developer can play on from this point.
    /// </summary>
    public static void SetUpCareer(ServerFunctionCall call)
    {
        MarkNewsAsRead(call);
        var (progress, player) = (call.CareerProgress, call.Player);
        player.Rename("Corvane");
        // The series counts from zero, so 2 is the third tier. The keys below start with C for the
        // same tier, and the choice of strategies further down reads this value.
        progress.Series = 2;
        progress.Championship = Championship;
        progress.ChampInterview = Championship;
        progress.HasJoinedSeries = true;
        progress.ChampionshipPoints[$"C{Championship}"] = 212;
        // C6 has two results where C5 has four, which is what makes the season look half done.
        progress.Results[$"C{Championship}"] = [38, 44];
        progress.Results["C5"] = [40, 35, 41, 38];
        // Earn gets only the difference to the target: a player with 5,000 earns 7,480 and ends at
        // 12,480. The difference is negative if he already has more than the target.
        player.Earn(CurrencyType.Money, Money - player.Money);
        player.Earn(CurrencyType.Tokens, Tokens - player.Tokens);
        // The figures fit together: 31 wins are among 88 podiums in 174 races, Points equals
        // HoFPoints, and PrizeMoney equals PrizeMoneyBronze. Keep them consistent when you change
        // one, or the pages will show statistics that contradict each other.
        foreach (var (count, value) in new[]
            {
                ("Wins", 31), ("Podiums", 88), ("Pole Positions", 25), ("Points", 2_140),
                (PlayerStatistics.MoneySpent, 212_000), ("Pitstops", 306), ("PartsBuilt", 64), ("Races", 174),
                ("TotalPlacements", 765), ("WeeklyRaces", 4), ("PrizeMoney", 17_300), ("PrizeMoneyBronze", 17_300),
                ("HoFPoints", 2_140), ("Masters", 320),
            })
            player.Statistics.Set(count, value);
        // Has to run before the drivers and strategies are picked below, because both are chosen
        // from player.Items.
        call.GiveUnlockedCards();

        var seasonPassProgress = SeasonPasses.GetCurrentProgress(call);
        seasonPassProgress.totalValue = 64;
        // Claims the levels 0 to 9 on the free path. The premium claims stay as they are, unlike
        // in SampleCompletedCareer, which fills both.
        seasonPassProgress.freeClaims =
            [.. Enumerable.Range(0, 10).Select(level => new PlayerSeasonPassClaim { level = level })];
        // The same condition guards the pages about parts in Prepare, so these are opened with a
        // part only where the factory was set up too.
        if (SampleHeadquarters.HasWorkingStaff) SampleHeadquarters.SetUpFactory(call);

        // Gives the team good drivers for this series, but not the
        // best one, so that the player can still negotiate with him.
        var best = player.Items.Where(item =>
                ItemTypeAndRarityCodes.GetInventoryItemType(item.ItemClass) == InventoryItemType.Driver)
            .OrderByDescending(item => call.Content.Driver(item.ItemId)!.GetOverallStat()).Select(item => item.ItemId)
            .ToList();
        // The first car gets best[1] and the second best[3], so the list needs at least four
        // drivers, or the index throws. Besides the best driver, best[2] is left out as well.
        for (var car = 0; car < 2; car++)
        {
            var driver = call.Driver(best[1 + car * 2]).State;
            // The second driver is a little behind the first, so that the two cards look
            // different: level 4 with 640 XP and 6 races left, against level 3 with 170 XP and 5
            // races left.
            driver.Level = 4 - car;
            driver.XP = 640 - car * 470;
            driver.ContractRaceCount = 6 - car;
            // Adding the car's index to the enum value gives the first driver Equal and the second
            // the value that follows it. Staff goes the other way, 2 and then 1. The length of 8
            // is more than the races left, so both contracts look partly used.
            driver.Contract = new()
                { CarQuality = GameEnums.CarQuality.Equal + car, Cost = 52, Staff = 2 - car, Length = 8 };
            // Uses the same index into the list as the driver's state above. If the two differed,
            // the seat would go to a driver without this level and contract.
            call.CurrentTeam.Drivers[car].ItemId = best[1 + car * 2];
        }
        // Depends on the series that was set above; read any earlier, it would give the bans for
        // the account's previous series.
        var bannedStrategies = WeeklyStrategyBans.GetBannedStrategies(call, progress.Series);
        var allowedStrategies = player.Items.Where(item =>
            ItemTypeAndRarityCodes.GetInventoryItemType(item.ItemClass) == InventoryItemType.Strategy
            && !bannedStrategies.Contains(item.ItemId)).Take(2).ToList();
        // Each car gets its own entry of the list, in the order of the inventory. With fewer than
        // two allowed strategies, the index throws.
        for (var car = 0; car < 2; car++) call.CurrentTeam.Strategies[car].ItemId = allowedStrategies[car].ItemId;
    }

    /// <summary>
    /// Sets, in both the game and the backend, whether the
    /// player has the points that he needs for his next promotion.
    /// </summary>
    public static void Promote(SampleGame game, bool promoted)
    {
        // The "!" checks nothing at run time: if the championship data isn't loaded yet, this line
        // throws before the backend is changed.
        Game.instance.player.playerChampionshipData.data!.Promoted = promoted;
        game.EditAccountInBackend(account => account.CareerProgress.Promoted = promoted);
    }

    /// <summary>Opens a page, and gives it the sample data that it needs, such as the driver whom it shows.</summary>
    public static void Prepare(UIScreenType type)
    {
        // All the sample state is set up before any page opens, because a page may read it as soon
        // as it is shown.
        if (SampleHeadquarters.HasWorkingStaff) SampleHeadquarters.Prepare(type);
        SampleShopAndCompetitions.SetUpSampleTournament();
        // Reports both introductions as seen while no page is open yet, so that they don't start
        // on top of the page that is about to be shown.
        Game.instance.tutorialManager.OnTooltipSeen(StrategyBanVoteIntroduction.Number);
        Game.instance.tutorialManager.OnTooltipSeen(ProjectsIntroduction.Number);
        // Starts an event that lends teams to the players, whatever day
        // it is, so that both pages for events have something to show.
        Game.instance.eventManager.SetSchedule(new()
        {
            state = EventData.State.Running, daysUntilEnd = 4, raceIndex = 2, data = new() { id = 2, enabled = true }
        });
        // This isn't part of the chain below: after the car is unlocked, CarUnlockedScreen still
        // goes through to the last branch, where ChangeScreen opens it.
        if (type == UIScreenType.CarUnlockedScreen) Game.instance.playerRank.DebugVehicleUnlocked();
        // The pages in this chain need a driver or a part, so they are opened by their own methods
        // instead of ChangeScreen. Without working staff, the three pages about parts drop to the
        // last branch and open without a part.
        if (type == UIScreenType.ContractNegotiationScreen)
            ContractNegotiationScreen.OpenWithDriver(FindBestDriverToHire());
        else if (type == UIScreenType.ReplaceStaffScreen)
        {
            // Comes before the page opens, so that the options are there when it is built for the
            // driver.
            DriverContracts.SetContractOptions(1, 2, 1, 2);
            ReplaceStaffScreen.OpenWithDriver(FindBestDriverToHire());
        }
        else if (SampleHeadquarters.HasWorkingStaff && type == UIScreenType.PartRevealScreen)
            PartRevealScreen.Open(PartType.Gearbox);
        else if (SampleHeadquarters.HasWorkingStaff && type == UIScreenType.PartLevelUpScreen)
            PartLevelUpScreen.Open(PartType.Brakes, 5);
        else if (SampleHeadquarters.HasWorkingStaff && type == UIScreenType.FitPartsScreen)
            FitPartsScreen.OpenWithBuiltPart(PartType.Gearbox);
        else
        {
            // The HUD belongs to a race, so the race has to be running before the change of
            // screen.
            if (type == UIScreenType.SessionHUD) SampleRace.Show();
            UIManager.instance.ChangeScreen(type);
        }
    }

    /// <summary>
    /// Picks the unhired driver with the highest overall stat. There must be at least one, since
    /// MaxBy gives null for an empty list and "!" passes that on to the caller. SetUpCareer keeps
    /// its strongest driver out of both seats, which leaves one to find here.
    /// </summary>
    private static DriverInventoryItem FindBestDriverToHire()
    {
        var drivers = new List<DriverInventoryItem>();
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(drivers);
        return drivers.MaxBy(driver => driver.GetOverallStat())!;
    }

    /// <returns>Whether the dialog was opened. This method only opens dialogs about the career.</returns>
    public static bool Show(UIDialogBox dialog)
    {
        var game = Game.instance;
        var championship = game.player.playerChampionshipData.currentChampionship!;
        // Chooses by the dialog's type. Where a dialog's own Show reports whether it opened, that
        // answer is returned, and a false makes SampleDialogs.Show open the dialog in its plain
        // way.
        switch (dialog)
        {
            case TrackInfoDialogBox track:
                // Takes a circuit that has a trait, so that this part of the dialog isn't empty;
                // First throws if no circuit has one.
                track.Show(game.circuitManager.circuits.First(circuit => circuit.Trait.Length > 0));
                return true;
            case ConfirmChampionshipDialogBox confirmationDialog:
                confirmationDialog.Show(championship, true);
                return true;
            case ChampionshipOverviewDialogBox overviewDialog:
                overviewDialog.Show(GameModes.Championship);
                return true;
            case MastersNotificationDialogBox notification:
                notification.Show(null, () => { });
                return true;
            case MastersPrizesDialogBox prizesDialog:
                prizesDialog.Show();
                return true;
            case EventEndedDialogBox eventEndedDialog:
                // The dialog is told only the game mode, so the result has to be in the rewards
                // manager before it opens: position 8 of 121 players.
                game.tournamentRewardsManager.results.RewardsToCollect = EndSeasonRewardsStatus.Available;
                game.tournamentRewardsManager.results.PlayerTournamentPosition = 8;
                game.tournamentRewardsManager.results.TournamentPlayerCount = 121;
                return eventEndedDialog.Show(GameModes.Tournament);
            case WelcomeToEndgameDialogBox endgameDialog:
                endgameDialog.Show(championship);
                return true;
            case RaceStartDialogBox start:
                // Resets the season to its first race and selects the championship mode
                // beforehand, because Show takes no arguments.
                game.player.playerChampionshipData.raceIndex = 0;
                MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
                start.Show();
                return true;
            case ContractNegotiationDialogBox negotiationDialog:
                var candidate = FindBestDriverToHire();
                candidate.UpdateContractData(new() { Patience = 4, DealPoint = 45, DealOffer = [52, 1, 2, 2, 2] });
                negotiationDialog.Show(candidate,
                    $"{ContractFormatter.FormatMoney(450)}   {ContractFormatter.FormatStaffCount(4)}   {ContractFormatter.FormatRaceCount(14)}");
                // Called once the dialog is open with its offer, so that it ends up showing an
                // accepted offer rather than a pending one.
                negotiationDialog.AcceptedOffer();
                return true;
            case FinanceDialogBox pay:
                pay.Show(new() { title = Texts.BuildPart, money = 95, staff = 3 }, null);
                return true;
            case MoneyDialogBox money:
                money.Show(MoneyDialogBox.Mode.InsufficientFunds, 1_200);
                return true;
            case TokensDialogBox tokens:
                tokens.Show();
                return true;
            case DevItemsShortfallDialogBox materials:
                materials.Show([400, 32, 24, 16, 18, 18, 6, 14, 14], new() { title = Texts.LevelUp }, null);
                return true;
            case PartMaterialsDialogBox store:
                store.Show();
                return true;
            case HQProjectUnlockedDialogBox done:
                // Show isn't told which project was unlocked, so the first one of the balancing
                // table is recorded as the last project beforehand.
                game.headquarters.data!.LastProject =
                    game.titleDataManager.careerBalancingTables.Projects.Projects[0].id;
                done.Show();
                return true;
            case EngineUpgradeDialogBox engineUpgradeDialog:
                engineUpgradeDialog.Show(game.inventoryManager.Engines[0],
                    new() { UpgradeType = (int)UpgradeEngine.UpgradeType.Performance },
                    CarPartInfo.GetOutpacedTeamsText(0, 999));
                return true;
            case EngineInfoDialogBox engineInfo:
                engineInfo.Show(game.inventoryManager.Engines[0]);
                return true;
            case EngineUnlockedDialogBox engines:
                return engines.Show(3);
            case UpgradePartDepartmentDialogBox departmentDialog:
                // Changes the game's own copy only, and the new level stays for whatever is opened
                // next.
                game.partsManager.GetBuilderData(PartType.Brakes)!.Level = 4;
                departmentDialog.Show(PartType.Brakes, _ => { });
                return true;
            case PartDecayDialogBox partDecayDialog:
                partDecayDialog.Show(game.partsManager.carParts.GetPart(0, PartType.Gearbox)!, 0, () => { });
                return true;
            case BuildPartsChoiceDialog choiceDialog:
                choiceDialog.Show(PartType.Gearbox, 6, 95, 3, TimeSpan.FromMinutes(14), 6, () => { }, () => { });
                return true;
            case EditEngineModesDialogBox engineModesDialog:
                engineModesDialog.Show(0);
                return true;
            case BuildPointsPopup points:
                points.Show(BuildPointsPopup.Mode.InsufficientFunds, 12);
                return true;
            case DoubleSponsorDialogBox doubleSponsorPaymentDialog:
                // The 2 is the series that SetUpCareer sets, so the reward fits the sample career;
                // change both together.
                doubleSponsorPaymentDialog.Show(game.titleDataManager.careerBalancingTables.Sponsors.Objectives[0]
                    .GetSeriesReward(2));
                return true;
            case PartUnlockedDialogBox part:
                return part.Show();
            case RecyclePartsDialogBox recycled:
                recycled.Show(new() { DevItem = 1, Amount = 4 }, true);
                return true;
            case CustomEngineColourDialogBox colours:
                // The four dialogs from here on are about a custom engine, so the player is given
                // one before each of them opens.
                SampleHeadquarters.GiveCustomEngine();
                colours.Show();
                return true;
            case CustomEngineNameDialogBox name:
                SampleHeadquarters.GiveCustomEngine();
                name.Show();
                return true;
            case CustomEngineSwapDialogBox swap:
                SampleHeadquarters.GiveCustomEngine();
                swap.Show(1, 0, CustomEngineSwapDialogBox.Mode.Modes);
                return true;
            case CustomEngineUpgradeFinishedDialogBox finished:
                SampleHeadquarters.GiveCustomEngine();
                return finished.Show();
            case InstantResearchDialogBox research:
                research.Show();
                return true;
            case SponsorSelectDialogBox sponsors:
                var sponsorObjectives = game.titleDataManager.careerBalancingTables.Sponsors.Objectives;
                sponsors.Show(new() { A = sponsorObjectives[0], B = sponsorObjectives[1] });
                return true;
            case StaffDialogBox staffDialog:
                staffDialog.Show(StaffDialogBox.State.InsufficientStaff);
                return true;
            case StaffWarningDialogBox staff:
                staff.Show(FindBestDriverToHire(), 6, 1, 2, 5, () => { });
                return true;
            case RenewContractDialogBox renew:
                // Ends the first driver's contract, so that there is one to renew. The driver
                // stays without races afterwards.
                game.player.team.driver1!.SetRemainingContractRaceCount(0);
                renew.Show();
                return true;
            case DriverCompensationDialogBox paid:
                // Makes the player's own first driver the only removed one, because Show takes no
                // arguments and has to find both him and the compensation in the game's state.
                // This replaces the list of removed drivers that the game had loaded.
                game.titleDataManager.removedDrivers =
                    [new() { GroupId = 99, DriverIds = [game.player.team.driver1!.itemId] }];
                RemovedDrivers.CompensationAmount = 120;
                paid.Show();
                return true;
            default:
                return false;
        }
    }
}
