/*
 * Computes the career's balance tables from formulas over a level, rating, tier or step, so most
 * tuning means changing a formula and not single rows. Each public method builds and returns a new
 * object, and none needs another to have run first. Those that take a TranslationSheetBuilder also
 * add their texts to it and keep what it returns in the rows. Some tables depend on each other's
 * order: CreatePartLevels uses positions in the list of Materials as material numbers. Projects
 * joins the bonuses of each headquarters level with their texts, shown values and posts.
 */
using Career;
using static CareerTool.PriceAndPrizeFormulas;
using Source = Career.SourceEnum.Source;
using Type = Career.FrontendBonuses.Type;

namespace CareerTool;

/// <summary>
/// Generates the tables for parts, materials, ratings, headquarters, engineers, projects and sponsors.
/// </summary>
public static class Development
{
    /// <summary>
    /// The first number is both the PartType of the icon and the column of the part's materials:
    /// brakes use materials 0, 3 and 6, gearboxes 1, 4 and 7, suspensions 2, 5 and 8. The second is
    /// the earliest career step that unlocks any level from 2 on.
    /// </summary>
    public static PartsBalanceData Parts() => new()
    {
        Brakes = CreatePartLevels(0, 0), Gearbox = CreatePartLevels(1, 4), Suspension = CreatePartLevels(2, 8),
    };

    /// <summary>
    /// With these values, the top tier starts above level 24 and the raised cost above level 34.
    /// Level 24 is also where 70 + whole reaches the limit of 94 in CreatePartLevels, so moving the
    /// top tier means checking that limit too.
    /// </summary>
    private const int MaxPartLevelBeforeTopTier = 24, MaxPartLevelAtUsualCost = MaxPartLevelBeforeTopTier + 10;

    /// <summary>
    /// The highest level of parts. Nobody reaches it, because that would take a hundred thousand races:
    /// above <see cref="MaxPartLevelAtUsualCost"/>, each level costs a fifth more materials than the one before.
    /// </summary>
    private const int MaxPartLevel = MaxPartLevelAtUsualCost + 30;

    /// <summary>
    /// Makes one row for each step from 0 to 64. A row isn't given its own level, so only its
    /// position tells it, and the order must stay. firstUnlockCareerStep must not be above
    /// ChampionshipsBeforeEndGame - 1, because Math.Clamp throws if its minimum exceeds its
    /// maximum.
    /// </summary>
    private static List<PartBalanceData> CreatePartLevels(int material, int firstUnlockCareerStep) =>
    [
        .. Enumerable.Range(0, 1 + MaxPartLevel).Select(step =>
        {
            // Whatever depends on level alone stops growing at 34. Step 40, for example, has level
            // 34 and 6 levels at raised cost, so it has the same staff, build time and place of
            // unlocking as step 34.
            var level = Math.Min(step, MaxPartLevelAtUsualCost);
            var levelsAtRaisedCost = Math.Max(0, step - MaxPartLevelAtUsualCost);
            // Levels 0 and 1 belong to the starter items. After that, each level unlocks one
            // championship later, but not before the part's first one: for gearboxes, which start
            // at 4, levels 2 to 6 all unlock at championship 4 and level 7 at championship 5. The
            // last championship before the end game unlocks all remaining levels.
            var place = level < 2
                ? StarterItemUnlockRequirement
                : GetSeriesAndClassOfChampionship(Math.Clamp(level - 2, firstUnlockCareerStep,
                    ChampionshipsBeforeEndGame - 1));
            // In the top tier, each level improves a part by only a third of the usual amount. Players
            // can still buy these levels, because otherwise they would have no use for their materials.
            var effectiveLevel = SlowDownGrowthAbove(level, MaxPartLevelBeforeTopTier, 3);
            // Rounded down for the values that must be whole numbers. At level 34, effectiveLevel
            // is 24 + 10 / 3, about 27.3, so whole is 27 and the part needs 3 + 27 / 2 = 16 staff.
            var whole = (int)effectiveLevel;
            // Above MaxPartLevelAtUsualCost, each level adds one point, alternately to reliability and to
            // performance. Once the reliability is at its maximum, all points go to performance.
            var extraReliability = Math.Min((levelsAtRaisedCost + 1) / 2, Part.MAX_RELIABILITY - 94);
            // Step 34 has performance 84 and reliability 94. While Part.MAX_RELIABILITY allows it,
            // step 35 has 84 and 95, and step 36 has 85 and 95. The limit of 94 in Rel is the same
            // number as in extraReliability: if only one of them changes, the reliability no
            // longer ends exactly at its maximum.
            var row = new PartBalanceData
            {
                Perf = (int)Math.Round(3 * effectiveLevel + 2) + levelsAtRaisedCost - extraReliability,
                Rel = Math.Min(70 + whole, 94) + extraReliability,
                BuildCost = RoundToTwoSignificantDigits(80 * Math.Pow(1.182, effectiveLevel)
                    * Math.Pow(1.15, levelsAtRaisedCost)),
                Staff = 3 + whole / 2,
                BuildTime = 3 + whole / 2,
                RushCost = 2 + whole / 4,
                Icon = $"Parts-{(PartType)material}",
                UnlockSeries = place.Series,
                UnlockClass = (ChampionshipData.ChampionshipClass)place.Class,
            };
            // Level 0 gets no material costs. The entries are set by index, so PartBalanceData
            // must bring arrays with room for all nine materials. At level 12, a part costs 8 + 36
            // + 6 = 50 of its first material, 14 of its second and none of its third.
            if (level > 0)
            {
                // From level 11 on, the cost rises faster, because teams then have more
                // materials: recycled parts and dilemmas bring them more than races do.
                row.DevItemCost[material] = RaiseCost(8 + 3 * level + 3 * Math.Max(0, level - 10));
                // The second material is needed from level 6 on. Its amount grows by 2 per level
                // up to level 24, where it is 38, and by 5 per level after that, so level 25 needs
                // 43.
                row.DevItemCost[material + 3] =
                    RaiseCost(2 * Math.Max(0, level - 5) + 3 * Math.Max(0, level - MaxPartLevelBeforeTopTier));
                // The third material is needed from level 13 on, one more per level, up to 22 at
                // level 34.
                row.DevItemCost[material + 6] = RaiseCost(Math.Max(0, level - 12));
            }
            // What recycling returns depends on level and not on step, so it stops growing at
            // level 34, with 2 to 21 of the first material, while the costs go on rising.
            row.RecycledMin[material] = 2;
            row.RecycledMax[material] = 4 + level / 2;
            // The second material comes back only from level 7 on. There the range is exactly 1,
            // because 7 / 8 is 0 in whole numbers; level 8 gives 1 to 2, and level 34 gives 1 to
            // 5.
            if (level >= 7)
            {
                row.RecycledMin[material + 3] = 1;
                row.RecycledMax[material + 3] = 1 + level / 8;
            }
            return row;

            // Leaves the amount as it is up to step 34, where the power is 1.2 to the 0, or 1. At
            // step 36, the 182 of the first material become 182 * 1.44, cut down to 262.
            int RaiseCost(int amount) => (int)(amount * Math.Pow(1.2, levelsAtRaisedCost));
        })
    ];

    /// <summary>
    /// The rows of drivers cover the ratings 40 to 115, and those of contracts 40 to 100. Rows
    /// aren't given their rating, so their position must tell it: row 0 is rating 40. The second
    /// argument of Range is a count and not the last rating.
    /// </summary>
    public static TitleBalanceDataAsset BuildGeneralCareerBalancing(TranslationSheetBuilder texts) => new()
    {
        // Includes rows above the highest rating, because a driver's unused level-ups
        // are added to his rating when his row is looked up.
        DriverLevelCostAndXP = [.. Enumerable.Range(40, 76).Select(CreateDriverLevelCosts)],
        ContractBalanceData = [.. Enumerable.Range(40, 61).Select(CreateContractCosts)],
        DevelopmentItemBalance = Materials(texts),
        ValidationDefaultCards = new()
            { Car1_Engine = "EC0", Car1_Strategy = "MC4", Car2_Engine = "EC0", Car2_Strategy = "MC20" },
        Rulesets = Ladder.Rulesets(), RankData = Ladder.CreateRanks(texts),
    };

    /// <summary>
    /// XP and Price have ten entries, one for each driver level from 0. For rating 60, the XP at
    /// level 3 is 200 + 240 + 80 = 520, and the price at level 9 is 1.9 times the one at level 0,
    /// before rounding. The divisions by 4 and 6 are of whole numbers, so Respec and SkipWontSign
    /// rise in steps.
    /// </summary>
    private static DriverLevelCostAndXP CreateDriverLevelCosts(int rating) => new()
    {
        XP = [.. Enumerable.Range(0, 10).Select(level => 200 + 80 * level + 4 * (rating - 40))],
        Price =
        [
            .. Enumerable.Range(0, 10).Select(level =>
                RoundToTwoSignificantDigits(0.35 * GetWinPrizeAtDriverRating(rating) * (1 + level / 10.0)))
        ],
        XPBoost = 400 + 4 * (rating - 40),
        Respec = 5 + (rating - 40) / 4,
        SkipWontSign = 4 + (rating - 40) / 6,
    };

    /// <summary>
    /// Costs has five offers around the base signing cost, and Staff has four options, the first of
    /// which is free. At rating 64, each staff option adds 1 + 24 / 12 = 3, which gives 0, 3, 6 and
    /// 9. BasePatience falls from 5 to 4 at rating 65 and to 3 at rating 90.
    /// </summary>
    private static ContractBalanceData CreateContractCosts(int rating) => new()
    {
        Costs =
        [
            .. new[] { 0.6, 0.8, 1, 1.25, 1.6 }.Select(share =>
                RoundToTwoSignificantDigits(GetBaseSigningCost(rating) * share))
        ],
        Staff = [.. Enumerable.Range(0, 4).Select(option => option * (1 + (rating - 40) / 12))],
        DealPoint = 40 + (rating - 40) / 4,
        BasePatience = 5 - (rating - 40) / 25,
    };

    private static DevelopmentItem[] Materials(TranslationSheetBuilder texts)
    {
        // The position of a name becomes its DevelopmentItem.Type and is the material number in
        // the costs of parts, so the order must match both. Each group of three shares a token
        // cost, a weight and a series: CarbonFibre is number 5, 5 / 3 is 1, and so it has 1.5
        // tokens, weight 14 and series 2.
        string[] materialNames =
        [
            "Titanium", "SheetMetal", "Cogs", "Aluminium", "CircuitBoards", "CarbonFibre", "Silicon", "Microchips",
            "GoldFoil",
        ];
        return
        [
            .. materialNames.Select((name, i) => new DevelopmentItem
            {
                type = (DevelopmentItem.Type)i, name = texts.Add(name), tokenCost = new[] { 0.5f, 1.5f, 4 }[i / 3],
                forcedWeight = new[] { 20, 14, 8 }[i / 3],
                // The game shows this series beside the material, as the one in which it is found.
                unlocksAtSeries = i / 3 * 2,
            })
        ];
    }

    public static HeadquartersBalanceData Headquarters()
    {
        // Position 0 is for level 1. The upgrade cost therefore reads position level, the tier of
        // the next level, while UnlocksAtTier reads level - 1. For level 10 there is no next
        // level, and the test for it must come before the lookup, which would be outside the
        // array.
        int[] unlockTierOfEachLevel = [0, 1, 1, 2, 2, 3, 3, 4, 5, 5];
        // MaxStaffLevel is 2 * level, so level 10 allows staff level 20, the number of rows in
        // staffData. If one of the two tables gets longer, the other must follow. The last row of
        // each has cost 0, because nothing comes after it.
        return new()
        {
            // Each level's row has the cost of the upgrade to the next level.
            levelData =
            [
                .. Enumerable.Range(1, 10).Select(level => new HQLevelsData
                {
                    UpgradeCost = level == 10
                        ? 0
                        : RoundToTwoSignificantDigits(500 * Math.Pow(PrizeGrowthPerChampionship, 2.2 * level + 1)
                            * GetLateCareerCostFactor(GetFirstChampionshipOfSeries(unlockTierOfEachLevel[level]), 0.1)),
                    UpgradeTime = 10 * level,
                    MaxStaffLevel = 2 * level, UnlocksAtTier = unlockTierOfEachLevel[level - 1],
                })
            ],
            staffData =
            [
                .. Enumerable.Range(1, 20).Select(step => new HQStaffCostsData
                {
                    StaffAmount = 10 * step,
                    UpgradeCost = step == 20
                        ? 0
                        : RoundToTwoSignificantDigits(80 * Math.Pow(PrizeGrowthPerChampionship, 1.3 * step)),
                })
            ],
            costToRushHQPerHourLeft = 12, minCostToRushHQ = 3, costToRushProjectPerHourLeft = 10,
            minCostToRushProject = 2,
        };
    }

    /// <summary>
    /// Each inner list is one headquarters level, starting at 1. The position in it sets the
    /// project's id and its parent, so moving an entry changes both. A list can have at most ten
    /// entries, because ids are 10 * level + column. A bonus needs texts under its first version,
    /// and each repetition needs a post in TweetsForLaterProjectsWithBonus.
    /// </summary>
    private static readonly (Type Bonus, int Value)[][] ProjectsByHeadquartersLevel =
    [
        [
            (Type.Faster_Pitstop, 2), (Type.Driver_XP_Per_Race, 10), (Type.Staff_Cost_Pct, 10),
            (Type.Brakes_Cost_Pct, 10)
        ],
        [
            (Type.Engineer_Slot, 1), (Type.Driver_Upgrade_Cost, 10), (Type.Extra_Patience, 1),
            (Type.Brakes_Durability, 1), (Type.Motivated_Trait, 25)
        ],
        [(Type.Sponsor_Income, 60), (Type.Engineer_Length, 2), (Type.Part_Staff_Cost, 1), (Type.Fuel_Efficiency, 3)],
        [
            (Type.Sponsor_Slot_5, 1), (Type.Gearbox_Cost_Pct, 10), (Type.Driver_Trait_Chance, 5),
            (Type.Negotiate_Car_Quality, 1), (Type.Marketing_Tour, 23)
        ],
        [
            (Type.Engine_Modes, 1), (Type.Driver_XP_Per_Race_2, 15), (Type.Gearbox_Durability, 1),
            (Type.Sponsor_Income_Paddock, 1)
        ],
        [
            (Type.Engine_Traits, 1), (Type.Suspension_Cost_Pct, 10), (Type.Worn_Damage, 1),
            (Type.Sponsor_Income_2, 200), (Type.Intense_Training, 22)
        ],
        [
            (Type.Engineer_Slot_2, 1), (Type.Projects_Staff_Pct, 3), (Type.Driver_Upgrade_Cost_2, 10),
            (Type.Engineer_Hire_Level, 3)
        ],
        [
            (Type.Sponsor_Slot_6, 1), (Type.Suspension_Durability, 1), (Type.Brakes_Performance, 2),
            (Type.Driver_XP_Part_Built, 40), (Type.Engineer_Feedback, 24)
        ],
        [
            (Type.Gearbox_Performance, 2), (Type.Engineer_Length_2, 3), (Type.Sponsor_Income_3, 600),
            (Type.Driver_XP_Per_Race_3, 25)
        ],
        [
            (Type.Custom_Engine_Staff, 5), (Type.Suspension_Performance, 2), (Type.All_Parts_Durability, 1),
            (Type.Fuel_Efficiency_2, 4)
        ],
    ];

    /// <summary>
    /// For each bonus: the names of two texts, the project's name and its effect, and
    /// the social media post that appears when the first project with this bonus is started.
    /// </summary>
    private static readonly Dictionary<Type, (string Name, string Effect, Source Tweet)> ProjectTextsByBonus = new()
    {
        [Type.Faster_Pitstop] = ("PitStopDrill", "PitStopSeconds", Source.ProjectStartedPitCrew),
        [Type.Driver_XP_Per_Race] = ("DriverSchool", "DriversGainExperience", Source.ProjectStartedPersonalTrainers),
        [Type.Staff_Cost_Pct] = ("StaffCanteen", "CheaperStaff", Source.ProjectStartedStaffCatering),
        [Type.Brakes_Cost_Pct] = ("BrakeFoundry", "CheaperBrakes", Source.ProjectStartedBrakesSpecialist),
        [Type.Engineer_Slot] = ("TalentScouts", "MoreApplicants", Source.ProjectStartedTechnicalTalentScout),
        [Type.Driver_Upgrade_Cost] = ("Simulator", "CheaperDriverLevels", Source.ProjectStartedFitnessCentre),
        [Type.Extra_Patience] = ("MeetingLounge", "MoreContractOffers", Source.ProjectStartedWelcomeBriefings),
        [Type.Brakes_Durability] = ("BrakeTestBench", "BrakeWear", Source.ProjectStartedMechanicalSpecialist),
        [Type.Motivated_Trait] = ("TeamWeekend", "DriversAreMotivated", Source.ProjectStartedSportsPsychologist),
        [Type.Sponsor_Income] = ("PressOffice", "SponsorsPayMoreMoney", Source.ProjectStartedMarketingDepartment),
        [Type.Engineer_Length] = ("EngineersHouse", "LongerEngineerContracts", Source.ProjectStartedStaffHousing),
        [Type.Part_Staff_Cost] = ("ToolStore", "PartsNeedFewerPeople", Source.ProjectStartedHRDepartment),
        [Type.Fuel_Efficiency] = ("WindTunnel", "FuelEfficiency", Source.ProjectStartedAerodynamicist),
        [Type.Sponsor_Slot_5] = ("SponsorsTerrace", "MoreSponsorTiers", Source.ProjectStartedSponsorLiaison),
        [Type.Gearbox_Cost_Pct] = ("GearMill", "CheaperGearboxes", Source.ProjectStartedGearboxSpecialists),
        [Type.Driver_Trait_Chance] = ("MindCoach", "TraitsGrowMoreOften", Source.ProjectStartedPostRaceEntertainment),
        [Type.Negotiate_Car_Quality] = ("SecondChassis", "PromiseBetterCar", Source.ProjectStartedCustomisableChassis),
        [Type.Marketing_Tour] = ("MarketingTour", "DriversEarnMore", Source.ProjectStartedMarketingTour),
        [Type.Engine_Modes] = ("EngineMapping", "OpensEngineModes", Source.ProjectStartedEngineModes),
        [Type.Gearbox_Durability] = ("GearboxBench", "GearboxWear", Source.ProjectStartedMechanicalTeams),
        [Type.Sponsor_Income_Paddock] = ("PaddockClub", "SponsorsPayMoreTokens", Source.ProjectStartedHospitalityTeam),
        [Type.Engine_Traits] = ("EngineLaboratory", "OpensEngineTraits", Source.ProjectStartedEngineTraits),
        [Type.Suspension_Cost_Pct] = ("SpringWorks", "CheaperSuspension", Source.ProjectStartedSuspensionSpecialists),
        [Type.Worn_Damage] = ("PartsMaintenance", "PartWear", Source.ProjectStartedRepairingBays),
        [Type.Intense_Training] = ("TrainingCamp", "DriversLearnFaster", Source.ProjectStartedIntenseTraining),
        [Type.Projects_Staff_Pct] =
            ("PlanningOffice", "ProjectsNeedFewerPeople", Source.ProjectStartedTechicalRecruiters),
        [Type.Engineer_Hire_Level] =
            ("GoodReputation", "BetterApplicants", Source.ProjectStartedUniversityTalentScouts),
        [Type.Suspension_Durability] = ("SuspensionRig", "SuspensionWear", Source.ProjectStartedTechnicalRecruiters),
        [Type.Brakes_Performance] = ("CarbonDiscs", "BrakePerformance", Source.ProjectStartedGreatEngineers),
        [Type.Driver_XP_Part_Built] = ("TestDays", "ExperienceForFittingParts", Source.ProjectStartedPostRaceDebriefs),
        [Type.Engineer_Feedback] = ("DebriefRoom", "MoreMaterials", Source.ProjectStartedEngineerFeedback),
        [Type.Gearbox_Performance] = ("SeamlessShift", "GearboxPerformance", Source.ProjectStartedExcellentEngineers),
        [Type.Custom_Engine_Staff] = ("EngineHall", "CustomEngineNeedsFewerPeople", Source.ProjectStartedLabRecruiters),
        [Type.Suspension_Performance] = ("ActiveDampers", "SuspensionPerformance", Source.ProjectStartedEpicEngineers),
        [Type.All_Parts_Durability] = ("CleanRoom", "PartWear", Source.ProjectStartedLegendaryEngineers),
    };

    /// <summary>The share of its performance or reliability that a part keeps each time it wears.</summary>
    public const float WornPartMultiplier = 0.935f;

    /// <summary>
    /// The number that the text of a project shows. Bonuses against wear are percentage points of a part's value,
    /// but the text says how much less the part wears: if it loses 5.5% instead of 6.5%, that is 15% less.
    /// </summary>
    private static int GetShownBonus(Type bonus, int value) => bonus is Type.Brakes_Durability
        or Type.Gearbox_Durability or Type.Suspension_Durability or Type.All_Parts_Durability or Type.Worn_Damage
        ? (int)Math.Round(value / (1 - WornPartMultiplier))
        : value;

    /// <summary>The first version of a bonus, whose texts the later versions share.</summary>
    private static Type GetFirstLevelOfBonus(Type bonus) => bonus switch
    {
        Type.Driver_XP_Per_Race_2 or Type.Driver_XP_Per_Race_3 => Type.Driver_XP_Per_Race,
        Type.Sponsor_Income_2 or Type.Sponsor_Income_3 => Type.Sponsor_Income,
        Type.Engineer_Slot_2 => Type.Engineer_Slot,
        Type.Driver_Upgrade_Cost_2 => Type.Driver_Upgrade_Cost,
        Type.Sponsor_Slot_6 => Type.Sponsor_Slot_5,
        Type.Engineer_Length_2 => Type.Engineer_Length,
        Type.Fuel_Efficiency_2 => Type.Fuel_Efficiency,
        _ => bonus,
    };

    /// <summary>
    /// The social media posts that appear when a second or third project with the same bonus is started.
    /// </summary>
    private static readonly Dictionary<Type, Source[]> TweetsForLaterProjectsWithBonus = new()
    {
        [Type.Driver_XP_Per_Race] = [Source.ProjectStartedDriverBonusScheme, Source.ProjectStartedRegulatedDiets],
        [Type.Engineer_Slot] = [Source.ProjectStartedAdvancedJobListings],
        [Type.Driver_Upgrade_Cost] = [Source.ProjectStartedPreliminaryNegotiations],
        [Type.Sponsor_Income] = [Source.ProjectStartedHQTours, Source.ProjectStartedLegalTeam],
        [Type.Engineer_Length] = [Source.ProjectStartedNegotiationTraining],
        [Type.Fuel_Efficiency] = [Source.ProjectStartedCorporateAttorneys],
        [Type.Sponsor_Slot_5] = [Source.ProjectStartedSponsorReps],
    };

    public static ProjectDataAsset Projects(TranslationSheetBuilder texts)
    {
        var asset = new ProjectDataAsset();
        // Counts the projects made so far for each first version of a bonus, across all levels.
        // The levels must be built in rising order, because this count chooses the post.
        var projectCounts = new Dictionary<Type, int>();
        Project[] previousProjects = [];
        for (var level = 1; level <= ProjectsByHeadquartersLevel.Length; level++)
        {
            // ToArray runs this function exactly once for each entry. Without it, reading the row
            // again would raise projectCounts again and create other projects with the wrong
            // posts.
            var row = ProjectsByHeadquartersLevel[level - 1].Select((entry, column) =>
            {
                var family = GetFirstLevelOfBonus(entry.Bonus);
                var (name, effect, firstTweet) = ProjectTextsByBonus[family];
                // Driver_XP_Per_Race finds 0 at level 1 and gets its first post. Its second
                // version at level 5 finds 1 and takes entry 0 of the later posts, and the third
                // at level 9 finds 2 and takes entry 1.
                var earlierProjectCount = projectCounts.GetValueOrDefault(family);
                projectCounts[family] = earlierProjectCount + 1;
                // The second value in a text is for pit stops, whose bonus is in tenths of a second.
                return new Project
                {
                    id = 10 * level + column, name = texts.Add(name),
                    desc = texts.Add(effect, GetShownBonus(entry.Bonus, entry.Value), entry.Value / 10.0),
                    icon = HeadquartersBonusIcons.Name($"{family}"), hqLvl = level, buildTimeMins = 5 + 5 * level,
                    staff = 5 + 3 * level,
                    cost = RoundToTwoSignificantDigits(200 * Math.Pow(PrizeGrowthPerChampionship, 2 * level)
                        * GetLateCareerCostFactor(Math.Min(3 * level + 1, ChampionshipsBeforeEndGame), 0.5)),
                    bonus = (int)entry.Bonus, bonusVal = entry.Value,
                    tweet = (int)(earlierProjectCount == 0
                        ? firstTweet
                        : TweetsForLaterProjectsWithBonus[family][earlierProjectCount - 1]),
                    parent = previousProjects.Length == 0
                        ? -1
                        : previousProjects[Math.Min(column, previousProjects.Length - 1)].id,
                };
            }).ToArray();
            asset.Projects.AddRange(row);
            // The next level takes its parents from this row, so it may change only after the row
            // is complete. A column beyond the end of the shorter row above uses its last project:
            // 24, the fifth of level 2, has parent 13. Level 1 finds an empty row and gets -1.
            previousProjects = row;
        }
        return asset;
    }

    /// <summary>
    /// The sign of extraCost decides what counts as a weakness: a negative one sets isNegTrait and
    /// halves the weight from 8 to 4. A new weakness must therefore have a negative extraCost, or
    /// it is marked as a strength.
    /// </summary>
    public static EngineerBalanceData BuildEngineers(TranslationSheetBuilder texts)
    {
        return new()
        {
            bonuses =
            [
                CreateBonus(0, Type.Engineer_No_Bonus, 0, "NoSpeciality"),
                CreateBonus(1, Type.Driver_Qualifying_Positive, 2, "Qualifying"),
                CreateBonus(2, Type.Driver_Smoothness_Positive, 2, "Smoothness"),
                CreateBonus(3, Type.Driver_Overtaking_Positive, 2, "Overtaking"),
                CreateBonus(4, Type.Driver_Race_Positive, 2, "RacePace"),
                CreateBonus(5, Type.Driver_RaceStarts_Positive, 3, "Starts"),
                CreateBonus(6, Type.Parts_Cost_Increase, 10, "CostlierParts", -30),
                CreateBonus(7, Type.Parts_Extra_Staff, 1, "PartsNeedMorePeople", -30),
                CreateBonus(8, Type.Driver_Overtaking_Negative, 2, "WorseOvertaking", -30),
            ],
        };

        // An engineer with a weakness is cheaper. His extraCost is negative: −10 means that he costs 10% less.
        EngineerBonus CreateBonus(int id, Type bonus, int value, string text, int extraCost = 0)
        {
            // The same text serves as name and description, with the bonus value filled in.
            var key = texts.Add(text, value);
            return new()
            {
                id = id, nameID = key, description = key, icon = HeadquartersBonusIcons.Name($"{bonus}"),
                bonus = (int)bonus, value = value, extraCost = extraCost, isNegTrait = extraCost < 0,
                weight = id != 0 && extraCost < 0 ? 4 : 8,
            };
        }
    }

    public static SponsorsDataAsset BuildSponsors()
    {
        var asset = new SponsorsDataAsset();
        // The length of this list sets the number of tiers, and with it the number of offers: 6
        // tiers, 3 logos and 2 kinds make 36. The times are stored multiplied by 60, the same for
        // all seven series.
        int[] minutes = [10, 15, 20, 30, 40, 60];
        for (var tier = 0; tier < minutes.Length; tier++)
        {
            // The logo numbers alternate by tier: even tiers use 0 to 5 and odd ones 6 to 11,
            // because each tier has six offers and the remainder is taken by 12. For money offers,
            // the factor on the typical win prize rises from 0.9 to 2.9 over the tiers, with 1
            // token. Token offers stay at 0.3 but rise from 2 to 7 tokens.
            asset.Timings.Add(new() { tier = tier, seriesTimes = [.. Enumerable.Repeat(60 * minutes[tier], 7)] });
            // Creates each offer for three sponsors, so that a tier's offers don't always come from the same ones.
            for (var logo = 0; logo < 3; logo++)
                foreach (var tokens in new[] { false, true })
                    asset.Objectives.Add(new()
                    {
                        ID = 100 * tier + 10 * logo + (tokens ? 1 : 0),
                        logoID = (tier * 6 + logo * 2 + (tokens ? 1 : 0)) % 12, tier = tier,
                        seriesData =
                        [
                            .. Enumerable.Range(0, 7).Select(series => new SponsorSeriesData
                            {
                                money = RoundToTwoSignificantDigits((tokens ? 0.3 : 0.9 + 0.4 * tier)
                                    * GetTypicalWinPrize(series)),
                                tokens = tokens ? 2 + tier : 1,
                            })
                        ],
                    });
        }
        return asset;
    }
}
