/*
 * Checks that pages attach the right facts to the right car, driver, part or offer, and that
 * promised amounts equal what the rules then pay. The expected texts are built from the same
 * managers, rules and localised formats that the game uses, and are compared with the labels of
 * the open screen or dialog. Where two things could be swapped unnoticed, a test first makes them
 * differ or asserts that they do. Team and Page give short access to the player's team and the
 * current screen, so a screen must be open before Page is used.
 */
using Backend;
using Career;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>Pages name the right car, driver or part, and promise exactly what the player then gets.</summary>
public class PageInformationAccuracyTests : InterfaceTest
{
    private static PlayerTeam Team => Game.instance.player.team;

    /// <summary>
    /// The cast throws if another screen is open, so a test fails here and not later with
    /// misleading texts.
    /// </summary>
    private static T Page<T>() where T : UIScreen => (T)Manager.currentScreen!;

    /// <summary>
    /// Signs one of the two offers through the interface, then collects the reward in the backend
    /// and compares the payout with the texts read before signing.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void A_sponsor_stays_as_long_and_pays_as_much_as_his_offer_says(int option)
    {
        Run.SampleAccount.EditAccountInBackend(account =>
        {
            account.Sponsor.OpenTier(1);
            // Completes every project whose bonus name starts with "Sponsor_", so that the offer
            // and the payout both have to take these bonuses into account.
            account.Headquarters.CompletedProjects =
            [
                .. account.Content.Projects.Projects
                    .Where(project => $"{(FrontendBonuses.Type)project.bonus}".StartsWith("Sponsor_"))
                    .Select(project => project.id)
            ];
            // Completed projects have no effect until the bonuses are calculated from them, so
            // this comes before the data is handed to the client.
            FactoryRules.RecalculateHeadquartersBonuses(account);
            Game.instance.userDataManager.SetSponsorData(account.Sponsor);
            Game.instance.headquarters.Setup(account.Headquarters);
        });
        OpenScreen(UIScreenType.SponsorsScreen);
        Page<SponsorsScreen>().widgets[1].signBtn.Clicked.Raise();
        Assert.True(RunUntil(() => Dialogs.openDialogs.LastOrDefault() is SponsorSelectDialogBox));
        var offer = Dialogs.GetDialog<SponsorSelectDialogBox>()!.options[option];
        // Read before signing, while the dialog still shows the offer.
        var offeredTerms = (offer.hoursText.Text, offer.cashReward.Text, offer.paddockReward.Text);
        offer.signBtn.Clicked.Raise();
        Assert.True(RunUntil(() => Game.instance.userDataManager.sponsorData.state == SponsorState.InProgress));

        Run.SampleAccount.EditAccountInBackend(account =>
        {
            var sponsor = account.Sponsor;
            var money = account.Player.Money;
            var tokens = account.Player.Tokens;
            // The duration has to be taken before the end time is overwritten below.
            var sponsorDuration = TimeSpan.FromMilliseconds(sponsor.endTime - sponsor.startTime);
            // A finished race and an end time in the past make the contract ready to be collected
            // without waiting.
            sponsor.raceComplete = true;
            sponsor.endTime = 0;
            new SponsorFunctions(account).Sponsor_Collect(new());
            // Money and tokens are the differences between the balances before and after
            // collecting, formatted in the way the offer shows them.
            Assert.Equal(offeredTerms, (GameUtility.FormatTimeSpan(sponsorDuration),
                GameUtility.Cash(account.Player.Money - money, true),
                $"{UIConstants.TOKEN_ICON} +{account.Player.Tokens - tokens}"));
        });
    }

    [Fact]
    public void Every_project_shows_its_own_requirements()
    {
        OpenScreen(UIScreenType.HQProjectsScreen);
        // Selects one project after another on the same page, so details left over from the
        // previous selection would be found.
        foreach (var node in Page<HQProjectsScreen>().tree.nodes)
        {
            node.toggle.On = true;
            Run.World.RunFrames(2);
            Assert.Empty(GameInvariants.FindWrongDriverAndCircuitDetails());
        }
    }

    [Fact]
    public void Each_career_statistic_is_shown_under_its_own_name()
    {
        OpenScreen(UIScreenType.PlayerScreen);
        // This list and the next are matched by index and also give the order of the widgets on
        // the page. A new statistic needs an entry at the same place in both, because Zip stops at
        // the end of the shorter one.
        string[] statistics =
        [
            "Wins", "Podiums", "Pole Positions", "Points", PlayerStatistics.MoneySpent, "Pitstops", "PartsBuilt",
            "Races"
        ];
        string[] textKeys =
        [
            Texts.CareerWins, Texts.CareerPodiums, Texts.CareerPoles, Texts.CareerPoints,
            Texts.CareerMoneySpent, Texts.CareerPitStops, Texts.CareerPartsBuilt, Texts.CareerRaces
        ];
        // Only the money spent has its own format; all the others are formatted like wins. The
        // label may also name a goal, so of a text like "12 / 50" only the part before the slash
        // is compared.
        Run.SampleAccount.EditAccountInBackend(account => Assert.Equal(statistics.Zip(textKeys, (count, name) => (
                Localisation.Localise(name),
                CareerStatistics.Amount(count == PlayerStatistics.MoneySpent ? CareerStat.MoneySpent : CareerStat.Wins,
                    account.Player.Statistics[count]))),
            Page<PlayerScreen>().rewardStatWidgets
                .Select(stat => (stat.titleLabel.Text, stat.progressCountLabel.Text.Split(" / ")[0]))));
    }

    [Fact]
    public void Every_circuit_shows_its_own_tyres_and_chance_of_rain()
    {
        var day = Dialogs.GetDialog<TrackInfoDialogBox>()!;
        foreach (var circuit in Game.instance.circuitManager.circuits)
        {
            day.Show(circuit);
            Assert.Equal($"{circuit.RainChance}%", day.trackInfo.chanceOfRain.Text);
            var tyres = day.trackInfo.tyreIcons.Where(icon => icon.Node.Active).Select(icon => icon.Compound).ToList();
            // Names are compared without spaces and without regard to case, so a label "Super
            // Soft" would match a value called SuperSoft.
            Assert.Equal(tyres.Select(tyre => $"{(TyreSet.Compound)tyre}"),
                day.trackInfo.tyres.Where(name => name.Node.Active).Select(name => name.Text.Replace(" ", "")),
                StringComparer.OrdinalIgnoreCase);
            // The first icon must be the circuit's T1 and the last its T3, which also fixes the
            // order of the icons.
            Assert.Equal((circuit.T1, circuit.T3), (tyres[0], tyres[^1]));
        }
    }

    [Fact]
    public void A_drivers_task_names_him_and_its_button_opens_the_page_of_his_car()
    {
        var cars = new[] { Team.GetCar(0), Team.GetCar(1) };
        // The outer index is the car's index, so each group of tasks belongs to the driver of that
        // car.
        UIAssistant.Item[][] tasksByCar =
        [
            [
                UIAssistant.Item.Driver1_OutOfContract, UIAssistant.Item.Driver1_CanBeUpgraded,
                UIAssistant.Item.Driver1_ContractBreach
            ],
            [
                UIAssistant.Item.Driver2_OutOfContract, UIAssistant.Item.Driver2_CanBeUpgraded,
                UIAssistant.Item.Driver2_ContractBreach
            ],
        ];
        Assert.All(cars,
            car => Assert.All(tasksByCar[car.carIndex],
                toDoItem => Assert.Contains(car.driver!.lastName, UIAssistantItem.GetTaskText(toDoItem))));

        // The button opens the right page, whichever car the player looked at last.
        foreach (var car in cars)
        {
            var toDoItem = Dialogs.GetDialog<AssistantDialogBox>()!.driverItems[0];
            // Uses the last task of the group, the one about a breach of contract.
            toDoItem.Setup(tasksByCar[car.carIndex][^1], false, false);
            toDoItem.OnShowMe();
            // For the second car the same kind of page is already open, so the screen type alone
            // would be fulfilled at once. The car index shows that the page has really changed.
            Assert.True(RunUntil(() =>
                Manager.currentScreen is CarDetailsScreen page && page.GetCarIndex() == car.carIndex));
        }
    }

    [Fact]
    public void A_question_from_the_better_or_the_worse_driver_names_the_right_one()
    {
        var worseDriverCarIndex = Team.driver1!.GetOverallStat(false) < Team.driver2!.GetOverallStat(false) ? 0 : 1;
        // With equal ratings neither driver would be the worse one, and the choice above would
        // mean nothing.
        Assert.NotEqual(Team.driver1.GetOverallStat(false), Team.driver2.GetOverallStat(false));
        var dilemmaDialog = Dialogs.GetDialog<DilemmaDialogBox>()!;
        // With two cars, 1 minus the index of one is the index of the other.
        foreach (var (sender, car) in new[]
            { (Dilemma.Sender.WorstDriver, worseDriverCarIndex), (Dilemma.Sender.BestDriver, 1 - worseDriverCarIndex) })
        {
            dilemmaDialog.Show(new() { Dilemma = new() { sender = sender } }, null, false);
            Assert.Contains(Team.GetCar(car).driver!.lastName, dilemmaDialog.senderName.Text);
        }
    }

    [Fact]
    public void The_home_screen_shows_the_performance_and_the_strategy_of_each_car_and_the_staff()
    {
        var cars = new[] { Team.GetCar(0), Team.GetCar(1) };
        // Makes the two cars differ in performance, so that swapped tiles are noticed.
        Game.instance.partsManager.carParts.GetPart(1, PartType.Brakes)!.performance += 20;
        OpenScreen(UIScreenType.HomeScreen);
        var homeScreen = Page<HomeScreen>();
        Assert.Equal(cars.Select(car => $"{Team.GetStat(CarStat.Performance, car.carIndex)}"),
            new[] { homeScreen.carTileWidget.car1Perf.value.Text, homeScreen.carTileWidget.car2Perf.value.Text });
        // Strategies are recognised by the name of their icon, since the tile shows no text for
        // them.
        Assert.Equal(cars.Select(car => car.strategy!.data!.trait!.iconName),
            new[] { homeScreen.strategies.driver1.Name, homeScreen.strategies.driver2.Name });
        var teamHeadquarters = Game.instance.headquarters;
        Assert.Equal(
            Localisation.Format(Texts.HomeStaff, teamHeadquarters.GetAvalibleStaff(),
                teamHeadquarters.GetAssignedStaff()), homeScreen.staffTile.text.Text);
    }

    [Fact]
    public void The_tier_page_shows_how_many_cards_each_championship_unlocks()
    {
        OpenScreen(UIScreenType.SeriesSelectScreen);
        var tiers = Page<SeriesSelectScreen>().series;
        // Tiers are counted from zero in the list but from one on the page, where the first has
        // the number "01".
        Assert.Equal(tiers.Select((_, i) => (Localisation.Format(Texts.Tier, i + 1), $"{i + 1:00}")),
            tiers.Select(tier => (tier.series.seriesName.Text, tier.series.seriesNumber.Text)));
        var classColumns = tiers.SelectMany(tier => tier.championshipColumns)
            .Where(column => column.unlocksPanel.Active).ToList();
        Assert.NotEmpty(classColumns);
        Assert.All(classColumns, column =>
        {
            // The dialog is filled as soon as the button is clicked, so its cards can be counted
            // without running a frame. It is reused for each column, hence only active cards
            // count.
            column.viewUnlocksButton.Clicked.Raise();
            var cards = Dialogs.GetDialog<UnlocksDialogBox>()!.Node;
            Assert.Equal(ChampionshipTexts.Unlocks(cards.GetAllBelow<DriverCard>(shouldIncludeInactive: false).Count,
                cards.GetAllBelow<StrategyCard>(shouldIncludeInactive: false).Count), column.unlocksString.Text);
        });
        var own = Game.instance.player.playerChampionshipData;
        // The player's championship is the only one marked as in progress, and Single fails if
        // there are more or none.
        var card = tiers.SelectMany(tier => tier.championshipColumns).SelectMany(column => column.seriesItemButtons)
            .Single(button => button.inProgressState.Active).openChampionship;
        // Shows what is still missing: with 60 of 100 points, the card must say 40.
        Assert.Equal(
            Localisation.Format(Texts.PointsToPromotion,
                own.currentChampionship!.PointsForPromotion - own.GetTotalChampionshipPoints(own.currentChampionship)),
            card.requiredPoints.Text);
    }

    [Fact]
    public void Comparisons_of_parts_and_drivers_show_the_real_difference()
    {
        var parts = Game.instance.partsManager;
        var teamHeadquarters = Game.instance.headquarters;
        OpenScreen(UIScreenType.PartDesignSelectionScreen);
        var buildPartWidget = Page<PartDesignSelectionScreen>().partToBuild;
        var championship = Game.instance.player.playerChampionshipData.currentChampionship!;
        foreach (var (type, averageLevel) in new[]
            { (PartType.Brakes, championship.AvgBrakesLevel), (PartType.Gearbox, championship.AvgGearboxLevel) })
        {
            var level = parts.GetBuilderData(type)!.Level;
            // Builds the part at the present level and at the next one by the game's own rules,
            // with the factory's bonuses, and expects the widget to show the difference.
            var (now, next) = (CreatePart(level), CreatePart(level + 1));
            buildPartWidget.Setup(type);
            Assert.Equal(($"+{next.performance - now.performance}", $"+{next.reliability - now.reliability}%"),
                (buildPartWidget.performanceDelta.Text, buildPartWidget.reliabilityDelta.Text));
            // The average level is stored from zero, so 4 must be shown as level 5.
            Assert.Equal(Localisation.Format(Texts.Level, averageLevel + 1),
                buildPartWidget.championshipAverageLevel.Node.GetAllBelow<Engine.Label>()[0].Text);
            for (var car = 0; car < 2; car++)
            {
                // Car 0 gets a part that is 3 points worse than the new one, so building gains
                // "+3". For car 1 the sum is -3 + 5, a part that is 2 points better, so building
                // would lose "-2".
                parts.carParts.GetPart(car, type)!.performance = now.performance - 3 + 5 * car;
                // The widget has to be set up again to take in the changed part.
                buildPartWidget.Setup(type);
                Assert.Equal(car == 0 ? "+3" : "-2",
                    buildPartWidget.carParts[car].change.Node.GetAllBelow<Engine.Label>(shouldIncludeInactive: false)
                        .Single().Text);
            }

            Part CreatePart(int partLevel) => PartsRules.CreatePart(
                Game.instance.titleDataManager.careerBalancingTables, type, partLevel, teamHeadquarters.bonuses);
        }

        var offered = Game.instance.inventoryManager.Drivers.First(driver => Team.GetCar(driver) == null);
        ComparisonScreen.Open(offered.data);
        Assert.True(RunUntil(() => Manager.currentScreen is ComparisonScreen && !Manager.isChangingScreen));
        // One flat list holds the bars of both cars: the first six belong to car 0 and the next
        // six to car 1.
        var skillBars = Manager.currentScreen!.Node.GetAllBelow<UIEditDeckDriverStatBar>(shouldIncludeInactive: false);
        for (var car = 0; car < 2; car++)
            Assert.Equal(Enumerable.Range(0, 6)
                    .Select(skill => (DriverBalanceData.DriverStats)skill)
                    .Select(skill =>
                        Team.GetCar(car).driver!.GetStatWithoutTeamBonuses(skill)
                        - offered.GetStatWithoutTeamBonuses(skill))
                    .Select(gain => gain == 0 ? "" : $"{gain:+0;-0}"),
                skillBars.Skip(6 * car).Take(6).Select(skill => skill.changeLabel.Text));
    }

    [Fact]
    public void A_finished_engine_upgrade_shows_how_much_the_engine_has_improved()
    {
        var engine = Game.instance.inventoryManager.Engines[0];
        var result = Dialogs.GetDialog<EngineUpgradeDialogBox>()!;
        // An upgrade adds the engine's gain per level for the chosen kind. Only performance is
        // shown without a percent sign.
        foreach (var (kind, gain) in new[]
            {
                (UpgradeEngine.UpgradeType.Performance, $"+{engine.data.TopSpeedPerLevel}"),
                (UpgradeEngine.UpgradeType.Reliability, $"+{engine.data.ReliabilityPerLevel}%"),
                (UpgradeEngine.UpgradeType.FuelEfficiency, $"+{engine.data.FuelEfficiencyPerLevel}%"),
            })
        {
            result.Show(engine, new() { UpgradeType = (int)kind }, "");
            Assert.Equal(gain, result.upgradedStat.changeLabel.Text);
        }
    }

    [Fact]
    public void After_a_race_each_driver_is_shown_with_his_own_place()
    {
        Run.Open($"{UIScreenType.PostRaceRewardsScreen}");
        var standings = Manager.currentScreen!.Node.GetAllBelow<UIRaceRewardsStandings>(shouldIncludeInactive: false)
            .Single();
        var race = PostRaceRewards.GetPostRaceRewards()!;
        // With equal places, swapped drivers would go unnoticed.
        Assert.NotEqual(race.D1P, race.D2P);
        // These places already count from one, so they are formatted without adding anything.
        Assert.Equal(
        [
            (Team.driver1!.name, GameUtility.OrdinalString(race.D1P)),
            (Team.driver2!.name, GameUtility.OrdinalString(race.D2P))
        ], standings.driverNameLabel.Zip(standings.driverPositionLabel, (name, place) => (name.Text, place.Text)));
    }

    [Fact]
    public void After_an_events_race_the_player_saves_stars_only_for_a_livery_that_he_does_not_have()
    {
        Run.Open($"{UIScreenType.PostRaceRewardsScreen}{SampleRaceResults.EventPageNameSuffix}");
        var progress = Page<PostRaceRewardsScreen>().eventsWidget;
        var events = Game.instance.eventManager;
        // The kind of reward must be set before the event store is loaded, and the main prize is
        // only known some time after that.
        events.GetEventChampionshipData()!.rewardStructure = EventRewardStructureType.Store;
        Game.instance.storeManager.LoadEventStore();
        Assert.True(RunUntil(() => events.GetMainPrize() != null));
        // Each round checks the prize that is shown and then adds it to the player's liveries, so
        // the next round asks for another. The loop ends when there is no prize left or the one
        // offered is already owned.
        while (events.GetMainPrize() is { } prize && !InventoryManager.IsLiveryOwned(prize.ID))
        {
            progress.Setup(PostRaceRewards.GetPostRaceRewards());
            Assert.EndsWith(Localisation.Localise(prize.NameCVNID), progress.nextPointsAmount.Text);
            Game.instance.userDataManager.vehicleOwnership.liveries.Add(prize.ID);
        }
        // With nothing left to save for, the progress display must disappear.
        progress.Setup(PostRaceRewards.GetPostRaceRewards());
        Assert.False(progress.ladderProgress.IsSelfActive);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void The_option_that_the_player_has_voted_for_is_marked(int option)
    {
        OpenScreen(UIScreenType.GMAOverviewScreen);
        var votes = Page<GMAOverviewScreen>().voteOptions;
        votes[option].voteButton.Clicked.Raise();
        Assert.True(RunUntil(() => votes[option].votedObject.IsSelfActive));
        // There are two options, so 1 minus the chosen one is the other.
        Assert.False(votes[1 - option].votedObject.IsSelfActive);
    }

    [Fact]
    public void The_calendar_shows_which_race_must_be_driven_before_each_later_one()
    {
        OpenScreen(UIScreenType.CalendarScreen);
        var races = Page<CalendarScreen>().races.Where(race => race.Node.IsSelfActive).ToList();
        // Pairs each race with the one after it, so four races give three pairs. The first has no
        // race before it and is not checked for such a text.
        Assert.All(races.Zip(races.Skip(1)),
            pair => Assert.Contains(Localisation.Format(Texts.AfterRace, pair.First.trackName.Text),
                pair.Second.Node.GetAllBelow<Engine.Label>(shouldIncludeInactive: false).Select(label => label.Text)));
    }

    [Fact]
    public void A_membership_offer_shows_how_much_the_member_receives_in_total()
    {
        VIPDialogBox.ShowOffers();
        var membershipDialog = Dialogs.GetDialog<VIPDialogBox>()!;
        foreach (var (column, type) in new[]
            { (membershipDialog.silver, VIPType.Silver), (membershipDialog.gold, VIPType.Gold) })
        {
            // The stored amounts are per day, so the total is the amount times the days: 1,000 a
            // day for 30 days must be shown as 30,000.
            var pay = Game.instance.vipManager.TryGetVipData(type)!;
            Assert.Equal((GameUtility.Cash(pay.Money * pay.Days), $"{UIConstants.TOKEN_ICON} {pay.Tokens * pay.Days}"),
                (column.moneyTotalLabel.Text, column.tokensTotalLabel.Text));
        }
    }

    [Fact]
    public void A_drivers_page_shows_the_level_of_his_trait_and_the_chance_of_an_upgrade()
    {
        var driver = Team.driver1!;
        // Trait levels count from zero and are shown from one. At the highest level there is
        // nothing left to upgrade, so the chance must be hidden.
        for (var trait = 0; trait < DriverBalanceData.TRAIT_LEVELS; trait++)
        {
            driver.state.TraitLevel = trait;
            // Leaves the details page between the rounds, so that it is opened anew with the
            // changed trait.
            OpenScreen(UIScreenType.DriverScreen);
            DriverDetailsScreen.OpenWithDriver(driver);
            Assert.True(RunUntil(() => Manager.currentScreen is DriverDetailsScreen && !Manager.isChangingScreen));
            var shownTrait = Page<DriverDetailsScreen>().driver.permanentTrait;
            Assert.Equal((Localisation.Format(Texts.Level, trait + 1), trait + 1 < DriverBalanceData.TRAIT_LEVELS),
                (shownTrait.levelText.Text, shownTrait.upgradeChanceObject.IsSelfActive));
            if (shownTrait.upgradeChanceObject.IsSelfActive)
                Assert.Equal(
                    $"{DriverCareerRules.GetTraitUpgradeChance(Game.instance.titleDataManager.careerBalancingTables, trait, driver.level + 1, Game.instance.headquarters.bonuses)}%",
                    shownTrait.upgradeChance.Text);
        }
    }

    [Fact]
    public void Applicants_are_compared_with_the_engineer_whom_they_would_replace()
    {
        var engineerManager = Game.instance.headquarters.engineerManager;
        // Requests an applicant for the first slot, so that at least one row is filled. He arrives
        // later, which the next line waits for.
        HeadquartersUpgrade.FillApplicantSlot(0);
        Assert.True(RunUntil(() => engineerManager.GetApplicant(0) != null));
        OpenScreen(UIScreenType.EngineerApplicationsScreen);
        // The rows are numbered before the empty ones are filtered out, so each number still
        // matches the applicant's slot.
        var rows = Page<EngineerApplicationsScreen>().applicants.Index()
            .Where(row => row.Item.filledObject.IsSelfActive).ToList();
        Assert.NotEmpty(rows);
        Assert.All(rows, row =>
        {
            var applicant = engineerManager.GetApplicant(row.Index)!;
            // Applicant minus present engineer, so a better applicant has a plus sign. Equal
            // ratings give an empty text.
            var gain = engineerManager.GetApplicant(row.Index)!.ovr - engineerManager.engineer!.ovr;
            Assert.Equal((applicant.profileData.LastName, $"{applicant.ovr}", gain == 0 ? "" : $"{gain:+0;-0}"),
                (row.Item.engineer.lastName.Text, row.Item.engineer.ovr.Text,
                    row.Item.engineer.differenceToOtherEngineerLabels[0].Text));
        });
    }

    [Theory]
    [InlineData(PartType.Brakes)]
    [InlineData(PartType.Gearbox)]
    [InlineData(PartType.Suspension)]
    public void A_post_about_a_part_mentions_no_other_part(PartType part)
    {
        var post = Dialogs.GetDialog<TweetDialogBox>()!;
        var partNames = new[] { PartType.Brakes, PartType.Gearbox, PartType.Suspension }
            .ToDictionary(type => type, type => Localisation.Localise(CarPartInfo.NameOf(type)));
        var mentionedParts = new HashSet<PartType>();
        // Collects the parts named in twenty posts, because a single post shows only one text.
        for (var i = 0; i < 20; i++)
        {
            TweetsAboutPlayerTeam.ShowPartTweet(SourceEnum.Source.PartBuilding, part);
            mentionedParts.UnionWith(partNames
                .Where(name => post.tweetText.Text.Contains(name.Value, StringComparison.OrdinalIgnoreCase))
                .Select(name => name.Key));
            post.OnBackButton();
        }
        // The set must hold exactly the given part: it has to be named at least once, and the
        // others not at all.
        Assert.Equal([part], mentionedParts);
    }
}
