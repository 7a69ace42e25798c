/*
 * Builds a dictionary from configuration names to values, which Build assembles from fixed tables,
 * from calls to Rewards, Development, Ladder and CarAndLiveryGenerator, and from the traits, texts
 * and cards it is given. The private helpers below it make the strategy ballots, the tutorial
 * steps and the tutorial opponents. The two static tables of balancing values also feed
 * GetUnlockedFeatures, so the tiers sent to the game and the feature names listed for a tier come
 * from the same numbers. The trait generator must be constructed before Build runs, because its
 * list is put into the result as it is.
 */
using System.Text.Json;
using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace CareerTool;

/// <summary>
/// Creates the part of the remote configuration that is always the same. The server
/// adds the data that depends on the date when a game requests the configuration.
/// </summary>
public static class TitleData
{
    /// <summary>
    /// The result holds the static balancing dictionaries and the trait list themselves, not
    /// copies. A caller that changed them would also change what GetUnlockedFeatures reads and what
    /// a later call returns. The cards are needed for the ballots and the tutorial teams, the texts
    /// for the season passes.
    /// </summary>
    public static Dictionary<string, object> Build(TraitGenerator traits, TranslationSheetBuilder texts,
        BalanceDataAsset cards)
    {
        // One call makes both halves of the custom engine data, which go out under separate keys:
        // the trees as CustomEngineTechTree, the nodes as CustomEngineBonuses.
        var (engineTechTrees, techTreeNodes) = Rewards.CustomEngine();
        // The three parts of the shop also come from a single call. The offers become
        // CosmeticCosts, the weekly entries TournamentShortStore and the fortnightly ones
        // TournamentLongStore, so the names here and the keys below differ.
        var (offers, weeklyShopEntries, fortnightlyShopEntries) = Rewards.CreateTournamentShop();
        // The keys are plain strings, and the indexer form lets a repeated key silently overwrite
        // the earlier one. In GMABalanceData, the interval 7 * 86400 is 604800, the number of
        // seconds in a week, which agrees with one ballot a week.
        return new()
        {
            ["BalanceData"] = BalancingValuesByName,
            ["BalanceDataArray"] = BalancingValueListsByName,
            ["BalanceDataFloatArray"] = new Dictionary<string, float[]>
                { ["WornPartMultiplier"] = [.. Enumerable.Repeat(Development.WornPartMultiplier, 3)] },
            ["FeatureToggle"] = new Dictionary<string, bool>
            {
                ["AdsSkipInitBoot"] = true, ["AzureAnalytics"] = true, ["ForfeitRace"] = true,
                ["LanguageOptions"] = true, ["SingleCallPostRace"] = true, ["TurnOffCloudScriptQueue"] = true,
                ["WornParts"] = true, ["RateUsAndroid"] = true, ["Exhibition"] = true, ["PlayWithFriends"] = true,
                ["ShowEvent"] = true,
            },
            ["StatsTraits"] = traits.StatsTraits,
            ["LeaderboardRewards"] = Rewards.CreateLeaderboardRewards(),
            ["HeadquartersBalanceData"] = Development.Headquarters(),
            ["PerformanceBalanceData"] = Ladder.CreateCarPerformanceRanges(),
            ["RetentionRewards"] = Rewards.CreateFreeAndReferralRewards(),
            ["DailyLoginRewards"] = Rewards.DailyLogin(),
            ["VIP"] = Rewards.CreateMemberships(),
            ["LiveryStoreSettings"] = new LiveryStoreSettings { showLockedItems = true },
            ["RemovedDrivers"] = Array.Empty<DriverRemovalGroup>(),
            ["RealWorldTraits"] = new Dictionary<string, List<RealWorldTemporaryTrait>>(),
            ["UpsalePriority"] = new Dictionary<string, int[][]>
                { ["Boot"] = [[5, 4], [1, 3], [9, 2, 6], [7, 8]], ["Post Race"] = [[5], [4, 3], [7, 9]] },
            ["LiveryStore"] = CarAndLiveryGenerator.Days(),
            ["CustomEngineTechTree"] = engineTechTrees,
            ["CustomEngineBonuses"] = techTreeNodes,
            ["TournamentRoster"] = Rewards.CreateTournamentRaceCalendars(),
            ["TournamentShortStore"] = weeklyShopEntries,
            ["TournamentLongStore"] = fortnightlyShopEntries,
            ["CosmeticCosts"] = offers,
            ["GMAVotesList"] = CreateStrategyBanBallots(cards),
            ["GMABalanceData"] = new GMABalanceData
            {
                GMAPublicTickInterval = 7 * 86400,
                GMAPublicVoteOpenOffset = 86400,
                GMAPublicVoteCloseOffset = 3600,
                GMAT7VoteCloseOffset = 3600,
            },
            ["SeasonPassData"] = Rewards.CreateSeasonPasses(texts),
            ["EventData"] = new EventData(),
            ["TutorialData"] = Tutorial(),
            ["TutorialSimTeams"] = CreateTutorialTeams(cards),
            ["FormulaETutorial"] = new
            {
                Order = new[] { "0" },
                Data = new Dictionary<string, object>
                    { ["0"] = new { P = "Hugo Marchetti", N = "Vireo Works", I = "Principal_0" } }
            },
            ["FormulaETutorialIndex"] = 0,
            ["GroupsServerData"] = new PWFCodeResolverData(),
            ["ServerMaintenanceData"] = new { maintenance = false },
        };
    }

    /// <summary>
    /// Whole numbers only; lists are in BalancingValueListsByName, and the one fractional value is
    /// set in Build. GetUnlockedFeatures looks up the unlock entries by these exact names, so
    /// renaming one only here makes it throw a KeyNotFoundException. For tier 1 it finds Staff,
    /// Strategies and ExhibitionRace, whose values here are all 1.
    /// </summary>
    private static readonly Dictionary<string, int> BalancingValuesByName = new()
    {
        ["EngineModeUpgradeTimeRaces"] = 1,
        ["FreeRewardCD"] = 1,
        ["AdRewardCD"] = 24,
        ["NameChangeCost"] = 20,
        ["LoadProfilesFromResources"] = 1,
        ["EngineDevUnlockRank"] = 3,
        ["InvitationalUnlockRank"] = 3,
        ["WeeklyRaces"] = 5,
        ["PartBuildRushCost"] = 2,
        ["UpgradePointsPerLevel"] = 6,
        ["DriverXPPurchaseAmount"] = 0,
        ["DriverXPPurchaseTokensCost"] = 12,
        ["DefaultDriverContractLengthIndex"] = 2,
        ["EnterRaceButtonDisableSeconds"] = 2,
        ["PartsVersion"] = 1,
        ["SponsorsUnlockTier"] = 2,
        ["ExhibitionUnlockTier"] = 1,
        ["MaxRankPoints"] = 4500,
        ["HighWearPercentage"] = 80,
        ["MidWearPercentage"] = 92,
        ["MaterialPercentageDiscount"] = 50,
        ["GlobalRefund"] = 20,
        ["DailyDealWaitTimeInHours"] = 24,
        ["UpsellOnGameBoot"] = 1,
        ["UpsellOperationMode"] = 0,
        ["UpsellRacesInterval"] = 12,
        ["UpsellTimeIntervalSec"] = 86400,
        ["CashToTokens"] = 400,
        ["PWFPointsDistribution"] = 7,
        ["TutorialD1TyresWarningPercentage"] = 20,
        // The second car comes in a lap before the first one, so that it doesn't keep the crew busy.
        ["TutorialD2TyresDilemmaPercentage"] = 75,
        ["TutorialTyresDilemmaPercentage"] = 22,
        ["StaffUnlockTier"] = 1,
        ["StrategiesUnlockTier"] = 1,
        ["TimeTutorialStepClickAnywhere"] = 3,
        ["TutorialSimQualifyingTimeArdennes"] = 20,
        ["TutorialSimQualifyingTimeTondela"] = 20,
        ["TutorialSimPlayerPerformance"] = 201,
        ["ShortStoreIndex"] = 0,
        ["LongStoreIndex"] = 0,
        ["TournamentUnlockTier"] = 4,
        ["TournamentWaitTime"] = 120,
        ["TournamentNotificationTimeOffset"] = 30,
        ["TournamentCrossoverBeforeTime"] = 300,
        ["TournamentCrossoverAfterTime"] = 300,
        ["MaxInstantResearchTokens"] = 10,
    };

    /// <summary>
    /// The features that a tier unlocks besides cards. Each is given
    /// by the name of the constant for its text, such as "Staff".
    /// </summary>
    public static IEnumerable<string> GetUnlockedFeatures(int series) =>
        from feature in new[]
        {
            ("Staff", BalancingValuesByName["StaffUnlockTier"]),
            ("Strategies", BalancingValuesByName["StrategiesUnlockTier"]),
            ("ExhibitionRace", BalancingValuesByName["ExhibitionUnlockTier"]),
            ("Sponsors", BalancingValuesByName["SponsorsUnlockTier"]),
            ("Gearbox", BalancingValueListsByName["PartDevUnlock"][1]),
            ("Suspension", BalancingValueListsByName["PartDevUnlock"][2]),
            ("EngineUpgrade", BalancingValuesByName["EngineDevUnlockRank"]),
            ("Tournament", BalancingValuesByName["TournamentUnlockTier"]),
            ("OwnEngine", PriceAndPrizeFormulas.EndGameSeriesId),
        }
        where feature.Item2 == series
        select feature.Item1;

    /// <summary>
    /// Position matters in these lists. GetUnlockedFeatures reads PartDevUnlock[1], which is 2, as
    /// the tier for the gearbox, and PartDevUnlock[2], which is 3, as the one for the suspension.
    /// StoreSegmentOrder has each number from 0 to 16 exactly once, which an edit should preserve.
    /// </summary>
    private static readonly Dictionary<string, int[]> BalancingValueListsByName = new()
    {
        ["DriverContractRaces"] = [8, 11, 14, 17, 20],
        ["EngineFuelEfficiencyUpgradeTimeRaces"] = [1, 1, 1, 1, 1],
        ["EngineTopSpeedUpgradeTimeRaces"] = [1, 1, 1, 1, 1],
        ["EngineReliabilityUpgradeTimeRaces"] = [1, 1, 1, 1, 1],
        ["PartDevUnlock"] = [0, 2, 3],
        ["RosterTimes"] = [2, 10, 18],
        ["StoreSegmentOrder"] = [1, 13, 6, 12, 15, 14, 16, 2, 3, 4, 10, 8, 5, 11, 9, 0, 7],
        ["TraitLevel1UpgadeChance"] = [0, 5, 8, 12, 16, 20, 25, 30, 35, 40, 50],
        ["TraitLevel2UpgadeChance"] = [0, 2, 4, 6, 8, 10, 12, 15, 17, 20, 25],
    };

    /// <summary>The pairs of strategies on which players vote, one pair each week.</summary>
    private static GMAVoteOptionData[] CreateStrategyBanBallots(BalanceDataAsset cards)
    {
        // Keeps the order of the cards, so reordering the strategies in the card data also changes
        // the pairs and their weeks.
        var lowestRarityStrategyIds = cards.Strategies.Where(s => s.ID.StartsWith("MC")).Select(s => s.ID).ToArray();
        // Pairs each strategy with the one four places further on, wrapping round at the end. With
        // 15 cards, week 0 pairs places 0 and 4, and week 11 pairs 11 and 0, so each card is up
        // for a vote twice in a cycle. A count of 1, 2 or 4 would pair a card with itself. Without
        // cards the range is empty, and so is the result.
        return
        [
            .. Enumerable.Range(0, lowestRarityStrategyIds.Length).Select(week => new GMAVoteOptionData
            {
                StratIds =
                [
                    lowestRarityStrategyIds[week], lowestRarityStrategyIds[(week + 4) % lowestRarityStrategyIds.Length]
                ],
            })
        ];
    }

    /// <summary>
    /// The data that the backend needs about the tutorial steps: their order, checkpoints and rewards.
    /// </summary>
    private static VersionedTutorialData Tutorial()
    {
        // Works on a copy of the shared options, so that the enum converter applies to this one
        // read and leaves other uses of Json.Options as they are.
        var jsonOptionsWithEnumNames = new JsonSerializerOptions(Json.Options)
            { Converters = { new JsonStringEnumConverter() } };
        // Reading the steps into their type, rather than passing the text on, makes a missing or
        // malformed file stop Build with an exception. The exclamation mark only quiets the
        // compiler: a file containing just null would still give null.
        return JsonSerializer.Deserialize<VersionedTutorialData>(
            File.ReadAllText(ContentFolder.Path("tutorial", "Steps.json")), jsonOptionsWithEnumNames)!;
    }

    /// <summary>
    /// The nine opponents in the first tutorial race, followed by the same teams with other cars for the
    /// second one. A new player starts in the middle of the grid. If he makes his pit stop when the
    /// game tells him to, he should reach the podium. If he stops late, the two slow teams keep him
    /// from finishing last. <c>./sim tutorial</c> measures how often this works.
    /// </summary>
    private static object[] CreateTutorialTeams(BalanceDataAsset cards)
    {
        // Nine values for the first race, then nine for the second, each half in ascending order.
        // The player's car has 201 (TutorialSimPlayerPerformance): in the first race four teams
        // are below that, one is equal and four are above; in the second, five are below and three
        // above. The two slow teams are the first two of each half.
        int[] carPerformance =
            [184, 186, 197, 199, 201, 203, 205, 206, 208, 186, 188, 195, 197, 199, 201, 203, 204, 205];
        // Takes the 18 available drivers with the lowest overall stat, weakest first. The ordinal
        // comparison of IDs settles ties, so the same cards always give the same line-up. With
        // fewer than 18 drivers left after the filter, the lookups below would run out of range.
        string[] drivers =
        [
            .. cards.Drivers.Where(card => !card.Removed && card.ID is not ("DC18" or "DC40"))
                .OrderBy(card => card.GetOverallStat()).ThenBy(card => card.ID, StringComparer.Ordinal)
                .Take(2 * TutorialRaceSetup.OpponentTeamCount).Select(card => card.ID)
        ];
        // Indices 0 to 8 are the first race and 9 to 17 the second. The races are told apart only
        // by this order.
        return
        [
            .. Enumerable.Range(0, 2 * TutorialRaceSetup.OpponentTeamCount).Select(i =>
            {
                // Index 12 gives team 3 again, with the same name, avatar, skill and drivers 6 and
                // 7 as index 3, but with a car of 197 instead of 199.
                var team = i % TutorialRaceSetup.OpponentTeamCount;
                // Skips the first built-in team, so the list needs at least ten. Skill rises with
                // the team number, as do drivers and cars, and the second car is always one point
                // behind the first.
                return new TutorialSimTeamData
                {
                    teamName = BuiltInTeams.All[1 + team].Name, avatar = $"Avatar_{team}",
                    championshipID = ChampionshipData.TutorialChampionshipID,
                    team = new()
                    {
                        Drivers = [Driver(drivers[2 * team]), Driver(drivers[2 * team + 1])],
                        Strategies = [new() { ItemId = "MC4" }, new() { ItemId = "MC20" }],
                        Engines = [Engine(), Engine()],
                    },
                    car1Perf = carPerformance[i], car2Perf = carPerformance[i] - 1, car1Rel = 72, car2Rel = 72,
                    pitTime = 6.3f, skill = team,
                };
            })
        ];

        // Each call makes a new array of upgrades, so no two drivers share one.
        static DriverSerialized Driver(string id) => new() { ItemId = id, Upgrades = [0, 0, 0, 0, 0, 0] };

        // A basic engine without upgrades or traits, which leaves the differences between teams to
        // the car performance, the drivers and the skill.
        static EngineSerialized Engine() => new()
            { ItemId = "EC0", Upgrades = [0, 0, 0], EngineTraitSlots = [], EngineModeChoices = [0, 0, 0] };
    }
}
