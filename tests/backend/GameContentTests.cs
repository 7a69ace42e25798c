/*
 * Checks the game's content for faults that would otherwise show up only during play. Most tests
 * gather messages from lazy queries or iterators and hand them to AssertNoFaults, which reports
 * them together; the tests of balance compute races, points or performance from the same rules
 * that the game uses. The parsed content is shared by all tests through one static field, while
 * some tests read further files from the content folder themselves. Only the test of the remote
 * configuration starts a backend, because it looks at what a login delivers.
 */
using System.Text.Json.Nodes;
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// Checks the content files of the career. If a test fails, it lists
/// all faults that it has found, not only the first one.
/// </summary>
public class GameContentTests
{
    /// <summary>
    /// Shared by all tests of this class, so a test must not change the objects that it gets from
    /// here.
    /// </summary>
    private static readonly GameContent Content = new();

    /// <summary>
    /// These names are translated by GetVersionedKey before the lookup, so a fault names the
    /// translated key and not the one listed here.
    /// </summary>
    private static readonly string[] RequiredRemoteConfigKeys =
    [
        "BalanceData", "LeaderboardRewards", "StatsTraits", "RetentionRewards", "TutorialData", "BalanceDataArray",
        "HeadquartersBalanceData", "BalanceDataFloatArray", "VIP", "PerformanceBalanceData", "LiveryStore",
        "DailyRewardIndex", "LiveryStoreSettings", "FeatureToggle", "DevelopmentItemsStore", "FormulaETutorial",
        "FormulaETutorialIndex", "RemovedDrivers", "UpsalePriority", "RealWorldTraits", "TutorialSimTeams",
        "ChampionshipsT7Races", "CustomEngineBonuses", "CustomEngineTechTree", "TournamentRoster", "TournamentData",
        "TournamentShortStore", "TournamentLongStore", "CosmeticCosts", "TournamentStoreData", "GMAVotesList",
        "GMAData", "GMABalanceData", "BotPlayFabIds", "DailyLoginRewards", "SeasonPassData", "EventData",
        "GroupsServerData", "ServerMaintenanceData", "OnlinePlayerCount", "VersionData",
    ];

    /// <summary>
    /// Only the presence of these names in BalanceData is checked, not their values.
    /// </summary>
    private static readonly string[] RequiredNumericSettings =
    [
        "EngineModeUpgradeTimeRaces", "FreeRewardCD", "AdRewardCD", "NameChangeCost", "LoadProfilesFromResources",
        "EngineDevUnlockRank", "InvitationalUnlockRank", "WeeklyRaces", "PartBuildRushCost", "UpgradePointsPerLevel",
        "DriverXPPurchaseAmount", "DriverXPPurchaseTokensCost", "DefaultDriverContractLengthIndex",
        "EnterRaceButtonDisableSeconds", "PartsVersion", "SponsorsUnlockTier", "ExhibitionUnlockTier", "MaxRankPoints",
        "HighWearPercentage", "MidWearPercentage", "MaterialPercentageDiscount", "GlobalRefund",
        "DailyDealWaitTimeInHours", "UpsellOnGameBoot", "UpsellOperationMode", "UpsellRacesInterval",
        "UpsellTimeIntervalSec", "CashToTokens", "PWFPointsDistribution", "TutorialD1TyresWarningPercentage",
        "TutorialD2TyresDilemmaPercentage", "TutorialTyresDilemmaPercentage", "StaffUnlockTier",
        "StrategiesUnlockTier", "TimeTutorialStepClickAnywhere", "TutorialSimQualifyingTimeArdennes",
        "TutorialSimQualifyingTimeTondela", "TutorialSimPlayerPerformance", "ShortStoreIndex", "LongStoreIndex",
        "TournamentUnlockTier", "TournamentWaitTime", "TournamentNotificationTimeOffset",
        "TournamentCrossoverBeforeTime", "TournamentCrossoverAfterTime", "MaxInstantResearchTokens",
    ];

    private static readonly string[] RequiredConfigListNames =
    [
        "DriverContractRaces", "EngineFuelEfficiencyUpgradeTimeRaces", "EngineTopSpeedUpgradeTimeRaces",
        "EngineReliabilityUpgradeTimeRaces", "PartDevUnlock", "RosterTimes", "StoreSegmentOrder",
        "TraitLevel1UpgadeChance", "TraitLevel2UpgadeChance",
    ];

    private static void AssertNoFaults(IEnumerable<string> faults)
    {
        // Joining runs the lazy queries to their end, which is why one failure lists every fault,
        // each on its own line.
        var faultList = string.Join('\n', faults);
        if (faultList != "") Assert.Fail(faultList);
    }

    [Fact]
    public void Remote_configuration_has_every_key_and_name_that_the_game_reads()
    {
        using var career = new TestCareer();
        var title = career.Login.Payload.TitleData;
        // The title data comes from the login's payload, so a key that exists on the server but
        // isn't delivered counts as missing.
        AssertNoFaults(RequiredRemoteConfigKeys.Select(career.Server.TitleData.GetVersionedKey)
            .Where(key => !title.ContainsKey(key))
            .Select(key => $"title data lacks {key}")
            .Concat(RequiredNumericSettings.Except(Content.RemoteConfigInts.Keys)
                .Select(name => $"BalanceData lacks {name}"))
            .Concat(RequiredConfigListNames.Except(Content.RemoteConfigIntLists.Keys)
                .Select(name => $"BalanceDataArray lacks {name}")));
        // The game's own version must be listed, otherwise the game would ask its player to update.
        Assert.Contains("2024.1.0", Json.Read<Dictionary<string, VersionData>>(title["VersionData"]).Keys);
    }

    /// <summary>
    /// Compares the whole text, so even a changed space or line ending counts as a difference. A
    /// missing file is reported too, and File.Exists comes first so that it isn't read.
    /// </summary>
    [Fact]
    public void Generated_content_files_match_their_formulas() => AssertNoFaults(CareerTool.ContentFileGenerator
        .CreateFiles(CareerTool.ContentFileGenerator.AuthoredFolder)
        .Where(file => ContentFolder.Path(file.Key) is var path
            && (!File.Exists(path) || File.ReadAllText(path) != file.Value))
        .Select(file => $"content/{file.Key} was changed by hand, or its formula was: see tools/career"));

    [Fact]
    public void Everything_that_the_content_refers_to_exists() =>
        AssertNoFaults(new ContentReferenceChecker(ContentFolder.Root).FindAllDanglingReferences());

    [Fact]
    public void Every_text_is_used() =>
        AssertNoFaults(new ContentReferenceChecker(ContentFolder.Root).FindUnusedTexts());

    [Fact]
    public void Cards_and_championships_and_shop_offers_are_valid() => AssertNoFaults(FindCardFaults()
        .Concat(FindFaultsInChampionshipsRewardsAndParts()).Concat(FindShopFaults()));

    /// <summary>
    /// In each series, performance above a limit doesn't make a car any faster. If a car
    /// could exceed this limit, players would pay for upgrades without an effect.
    /// </summary>
    [Fact]
    public void The_best_car_that_can_be_built_in_a_series_is_within_its_performance_range() => Assert.All(
        Content.Ladder.Series, series =>
        {
            // Places the player in the championship with the lowest Class of the series. Which
            // parts and engines are open to him is judged from this position.
            var progress = new PlayerChampionshipData
            {
                Series = series.ID, HasJoinedSeries = true,
                Championship = series.Championships.MinBy(id => Content.Championship(id)!.Class)
            };
            // Turns the index of the last level that is open in this series into a level number.
            // If the levels open at tiers 0, 0, 1 and 2, series 1 finds index 2 and gets size 3;
            // if none is open, -1 becomes 0.
            var size = Array.FindLastIndex(Content.Headquarters.levelData, level => level.UnlocksAtTier <= series.ID)
                + 1;
            // Bonuses without a project stay null. A later project replaces the value of an
            // earlier one with the same bonus instead of adding to it, so the order of the
            // projects in the content matters.
            var projects = new HeadquartersData { FrontendBonuses = [.. new int?[FrontendBonuses.BonusTypeCount]] };
            foreach (var project in Content.Projects.Projects.Where(project => project.hqLvl <= size))
                projects.FrontendBonuses[project.bonus] = project.bonusVal;
            var parts = new[] { PartType.Brakes, PartType.Gearbox, PartType.Suspension }.Sum(type =>
            {
                var last = 0;
                // Climbs one level at a time and stops at the first that is missing or locked:
                // with levels 1 to 4 open and 5 locked, last ends at 4. A part type that isn't
                // open in this series stays at level 0 and still adds that level's performance.
                while (PartsRules.IsOpen(Content, type, series.ID)
                    && Content.Parts.GetPartBalanceData(type, last + 1) is { } next
                    && progress.IsItemUnlocked(Content, next.UnlockSeries, (int)next.UnlockClass))
                    last++;
                return PartsRules.CreatePart(Content, type, last, new(projects)).performance;
            });

            var engines = Content.Cards.Engines
                .Where(engine => !engine.IsCustom && progress.IsItemUnlocked(Content, engine)).ToList();
            // Custom engines are left out of the query above and join only in a series marked as
            // EndGame, already with all their upgrades.
            if (series.EndGame) engines.AddRange(GetFullyUpgradedCustomEngines());
            Assert.All(engines, engine =>
            {
                var car = new RaceCar
                {
                    Driver = Content.Cards.Drivers[0], Engine = engine, TopSpeedLevel = engine.MaxTSLevel,
                    EngineTraitIds = [.. engine.Traits], PartsPerformance = parts
                };
                // The same car fills both places of the team, and the performance of the first is
                // compared with the upper end of the series' range. Assert.All goes on after a
                // failure, so all engines that exceed the limit are reported.
                Assert.InRange(new RaceTeam(Content, car, car).GetPerformance(0), 0,
                    Content.Performance[series.ID].PerformanceRange[1]);
            });
        });

    /// <summary>The engines that players build themselves, with all upgrades.</summary>
    private static IEnumerable<EngineBalanceData> GetFullyUpgradedCustomEngines()
    {
        // ToDictionary throws if two steps share an ID, and the lookup below throws if a tree
        // names an unknown step, so such faults end the test with an exception.
        var steps = Json.ReadFile<CustomEngineBonus[]>(ContentFolder.Path("titledata", "CustomEngineBonuses.json"))
            .ToDictionary(step => step.ID);
        foreach (var tree in Json.ReadFile<CustomEngineTechTree[]>(ContentFolder.Path("titledata",
            "CustomEngineTechTree.json")))
        {
            // Takes every slot of every column, as if the player had bought the whole tree. With a
            // Perf of 50 and steps of 3, null and 2, the engine gets 55: a step without Perf adds
            // nothing, and one without a trait is skipped.
            CustomEngineBonus[] upgrades = [.. tree.Cols.SelectMany(column => column).Select(slot => steps[slot.ID])];
            yield return new()
            {
                ID = $"own {tree.ID}", TopSpeedBase = tree.Perf + upgrades.Sum(step => step.Perf ?? 0),
                Traits = [.. upgrades.Select(step => step.Trait).OfType<int>()]
            };
        }
    }

    /// <summary>Nobody has explained rain tyres to the player before that race.</summary>
    [Fact]
    public void A_new_teams_first_race_is_on_the_circuit_of_its_championship_where_it_rains_least()
    {
        var circuits =
            Json.ReadFile<CircuitDataAsset>(ContentFolder.Path("bundles", "circuitdata", "CircuitData.json"));
        var rainChances = Content.Championship(Content.Series(0)!.Championships[0])!.Races
            .Select(race => circuits.Find(race.circuit, race.layout)!.RainChance).ToArray();
        // Another circuit may be equally dry; the first race only has to share the lowest chance.
        Assert.Equal(rainChances.Min(), rainChances[0]);
    }

    /// <summary>
    /// The player should know how to sign a driver by then, and not be busy with all that is new in the second tier.
    /// </summary>
    [Fact]
    public void A_new_teams_first_contract_runs_out_after_the_lesson_on_signing_and_before_the_second_tier()
    {
        // These races are subtracted from the contract's length below, so changing this number
        // moves the expected end of the contract.
        const int guidedRaceCount = 2;
        var firstChampionships = Content.Series(0)!.Championships.ConvertAll(id => Content.Championship(id)!);
        // An average player's cars finish sixth and tenth.
        var points = Content.Points(firstChampionships[0].PointsDist)!;
        var pointsPerRace = points.GetPoints(6) + points.GetPoints(10);
        // Rounds up, because a started race has to be finished: 25 points at 9 per race need (25 +
        // 9 - 1) / 9 = 3 races. Each championship is rounded on its own, so points left over from
        // one don't count for the next.
        var racesInFirstTier = firstChampionships.Sum(championship =>
            (championship.PointsForPromotion + pointsPerRace - 1) / pointsPerRace);
        // Single throws if no step or more than one waits for "Signed", so a second lesson of this
        // kind would need a new rule here.
        var lessonOnSigning = JsonNode.Parse(File.ReadAllText(ContentFolder.Path("tutorial", "Steps.json")))!["Data"]!
            .AsArray().Single(step => (string?)step!["Until"] == "Signed")!;
        // The shorter of the first two drivers' contracts decides, since it is the first that the
        // player must replace.
        var racesUntilContractEnds = NewAccount.Drivers.Take(2)
            .Min(driver => DriverCardState.Read(NewAccount.CreateDriverCardData(Content, driver, contract: true))
                .ContractRaceCount)! - guidedRaceCount;
        // With a lesson after 5 races and 12 races in the first tier, the contract must end after
        // 6 to 10 races. Both ends are allowed.
        Assert.InRange(racesUntilContractEnds!.Value, (int)lessonOnSigning["AfterRaces"]! + 1, racesInFirstTier - 2);
    }

    /// <summary>
    /// If this test fails after a lap time or a race length was changed, the
    /// reason is probably the number of laps: it decides which tyres are best.
    /// </summary>
    [Fact]
    public void In_the_first_two_series_the_best_tyres_differ_by_circuit_and_are_only_slightly_better_than_others()
    {
        // The context has to stay open for the whole test, because the ranking below loads and
        // reads DesignData.instance.
        using var _ = new SimContext(1).Enter();
        var races = Content.Ladder.Series.Take(2).SelectMany(series => series.Championships)
            .Select(id => Content.Championship(id)!)
            .SelectMany(championship => championship.Races.Select(race =>
                RankTyresForOneStopRace(race, (RaceSessionLength)championship.RaceLength))).ToArray();
        // No pair of tyres may be the best in more than 40 percent of the races: of 20 races, at
        // most 8.
        Assert.InRange(races.CountBy(race => race[0].Tyres).Max(tyresAndCount => tyresAndCount.Value), 1,
            0.4 * races.Length);
        // The second best pair may lose at most 1 more than the best. Each race needs at least two
        // possible pairs, otherwise the index 1 throws.
        Assert.All(races, race => Assert.InRange(race[1].Cost - race[0].Cost, 0, 1));

        // All pairs of dry tyres, with the time that each loses in a race with one pit stop, best pair first.
        static (string Tyres, float Cost)[] RankTyresForOneStopRace(ChampionshipData.CircuitAndLayout race,
            RaceSessionLength length)
        {
            // Replaces the balance data in the shared DesignData.instance, so it must come before
            // the tyres and laps are read. The ranking is built as an array before the method
            // returns, and so can't pick up the data of the next race.
            DesignData.instance.LoadBalanceData(
                RaceBalancingValues.CreateSimulationConfig(new((Circuit.ECircuit)race.circuit, race.layout, length)));
            var tyres = DesignData.instance.trackLayoutTyresDesignData.trackTyreData;
            var laps = DesignData.instance.GetLapCount();
            (char Name, TyrePerformanceDesignData Tyre)[] dryTyres =
                [('S', tyres.softTyres), ('M', tyres.mediumTyres), ('H', tyres.hardTyres)];
            // Tries each order of two tyres with each lap for the stop, so both stints last at
            // least one lap: 10 laps allow stops after laps 1 to 9. A stint longer than its tyre's
            // lapCount is dropped. Sorting the letters puts soft-medium and medium-soft into one
            // group "MS", which keeps only its fastest variant.
            return
            [
                .. from first in dryTyres
                from second in dryTyres
                from pitStopLap in Enumerable.Range(1, laps - 1)
                where pitStopLap <= first.Tyre.lapCount && laps - pitStopLap <= second.Tyre.lapCount
                let cost = Cost(first.Tyre, pitStopLap) + Cost(second.Tyre, laps - pitStopLap)
                group cost by string.Concat(new[] { first.Name, second.Name }.Order())
                into timeLossesOfTyrePair
                orderby timeLossesOfTyrePair.Min()
                select (timeLossesOfTyrePair.Key, timeLossesOfTyrePair.Min())
            ];
        }

        // Adds up a stint lap by lap, from a fresh tyre. With 3 laps of high and 4 of medium
        // performance, a stint of 8 laps costs 3 times the high, 4 times the medium and once the
        // low time cost.
        static float Cost(TyrePerformanceDesignData tyre, int laps) => Enumerable.Range(0, laps).Sum(lap =>
            lap < tyre.highPerformanceLapCount ? tyre.highPerformanceTimeCost
            : lap < tyre.highPerformanceLapCount + tyre.mediumPerformanceLapCount ? tyre.mediumPerformanceTimeCost
            : tyre.lowPerformanceTimeCost);
    }

    private static IEnumerable<string> FindCardFaults()
    {
        foreach (var card in Content.Cards.Drivers.Cast<BalanceData>().Concat(Content.Cards.Strategies)
            .Concat(Content.Cards.Engines))
            if (Content.Series(card.UnlockSeries) == null)
                yield return $"{card.ID} unlocks in series {card.UnlockSeries}, which doesn't exist";
        foreach (var driver in Content.Cards.Drivers)
        {
            // The second character of a driver's ID has to agree with his quality, so changing the
            // quality means renaming the card and all references to it.
            if (driver.ID[1] != ItemTypeAndRarityCodes.GetRarityLetter(driver.GetQuality()))
                yield return
                    $"{driver.ID} should have the letter {ItemTypeAndRarityCodes.GetRarityLetter(driver.GetQuality())}";
            if (driver.FirstName == "" || driver.LastName == "" || driver.Nationality <= 0
                || driver.Portrait.Length != 9)
                yield return $"{driver.ID} lacks a name, a country or a face";
        }
        // A trait may wait for an engine mode, and would never take effect in an engine without
        // it. Traits that RaceTraitsById doesn't know are skipped here, as are conditions for
        // which GetEngineMode returns null.
        foreach (var engine in Content.Cards.Engines)
        foreach (var condition in engine.Traits.Where(Content.RaceTraitsById.ContainsKey)
            .SelectMany(trait => Content.RaceTraitsById[trait].ConditionsBools ?? []).Select(pair => pair.Key))
            if (RaceTrait.GetEngineMode(Enum.Parse<RaceTraitShared.TraitCondition>(condition)) is { } mode
                && !engine.EngineModes.Any(slot => slot.Ids.Contains((int)mode)))
                yield return $"{engine.ID} has a trait that waits for {mode}, and no such mode";
        // NewAccount supplies the drivers and strategies, but the engine is named here, so a
        // different first engine has to be entered here too.
        string[] starterCards = [.. NewAccount.Drivers, .. NewAccount.Strategies, "EC0"];
        foreach (var id in starterCards.Where(id => Content.Card(id) == null))
            yield return $"{id} is missing, and every team begins with it";
        if (Content.Cards.Drivers.All(driver => driver.Series != (int)Career.GameEnums.Series.FE))
            yield return "no driver belongs to series 1, which the first races ask for";
    }

    private static IEnumerable<string> FindFaultsInChampionshipsRewardsAndParts()
    {
        foreach (var championship in Content.Ladder.Championships.Where(championship => championship.Races.Count == 0))
            yield return $"{championship.IDString} has no races";
        // The limits themselves are allowed: a pitlaneSpeed of 14 or 16 passes, and only values
        // beyond them are faults.
        foreach (var rules in Content.BalancingValues.Rulesets)
            if (rules.pitlaneSpeed is < 14 or > 16 || rules.fuelTankSize is < 3 or > 5
                || rules.qualifying is < 10 or > 12
                || rules.compoundSet is not (0 or 1))
                yield return $"rules {rules.id} would never let a race end";

        foreach (var reward in Content.Achievements.StatAchievementsRewards.SelectMany(achievement =>
            achievement.levelRewards))
            if (StarterCosmetics.All[(CosmeticType)reward.rewardType].Contains($"{reward.cosmeticID}"))
                yield return
                    $"a career earns {(CosmeticType)reward.rewardType} {reward.cosmeticID}, which every team has from the start";

        // Pairs each level with the next. Both the sum of Perf and Rel and the total of
        // DevItemCost must grow strictly: going from 10 + 5 to 11 + 4 is a fault, since the sum
        // stays 15.
        foreach (var partDataByLevel in new[] { Content.Parts.Brakes, Content.Parts.Gearbox, Content.Parts.Suspension })
        foreach (var (previousLevel, next) in partDataByLevel.Zip(partDataByLevel.Skip(1)))
            if (next.Perf + next.Rel <= previousLevel.Perf + previousLevel.Rel
                || next.DevItemCost.Sum() <= previousLevel.DevItemCost.Sum())
                yield return
                    $"level {partDataByLevel.IndexOf(next)} of {next.Icon} brings nothing, or costs no more than the one before";

        // The championships' rules must equal the rule sets with which "./sim season" measures races.
        foreach (var (id, ruleSetName) in new[]
            { (1, "TwoCompounds"), (8, "Early"), (3, RaceBalancingValues.StandardRuleSetName) })
            if (!Content.Ruleset(id)!.ParseRuleFlags().ToHashSet().SetEquals(RaceBalancingValues.GetRules(ruleSetName)))
                yield return $"rules {id} differ from {ruleSetName}, with which races are balanced";
    }

    private static IEnumerable<string> FindShopFaults()
    {
        // A livery that doesn't exist yields null here, which differs from the car's ID and is
        // reported as well.
        foreach (var car in Content.Vehicles.vehicleData)
            if (Content.Livery(car.defaultLiveryID)?.VehicleID != car.id)
                yield return $"car {car.id} wears livery {car.defaultLiveryID}, which isn't its own";
        foreach (var id in new[] { 14, 17, 23, 39, 41, 42, 49, 53, 86, 89, 126, 149, 150, 154, 159, 167 }
            .Where(id => Content.Livery(id) == null))
            yield return $"livery {id} is missing, and the first races name it";
        foreach (var store in new[] { "Default", "DailyDeals" })
        foreach (var item in Store(store))
            if (item.Prices.Count != 1)
                yield return $"{item.ItemId} has {item.Prices.Count} prices instead of one";

        // Compares a deal with the money packs whose range from L to LM includes the deal's L.
        var regularOffers = Store("Default");
        var dailyDeals = Store("DailyDeals");
        foreach (var dailyDeal in dailyDeals.Where(dailyDeal =>
            dailyDeal.Details.B is { MN: > 0 } && dailyDeal.Prices.ContainsKey("PT")))
        foreach (var moneyPack in regularOffers.Where(moneyPack => moneyPack.ItemId.StartsWith("money_")
            && moneyPack.Details.L <= dailyDeal.Details.L && moneyPack.Details.LM >= dailyDeal.Details.L))
            if (dailyDeal.Details.B!.MN * moneyPack.Prices["PT"] <= moneyPack.Details.B!.MN * dailyDeal.Prices["PT"])
                yield return $"{dailyDeal.ItemId} is no deal: {moneyPack.ItemId} is cheaper on every day";

        static List<ShopItem> Store(string name) =>
            Json.ReadFile<List<ShopItem>>(ContentFolder.Path("store", $"{name}.json"));
    }
}
