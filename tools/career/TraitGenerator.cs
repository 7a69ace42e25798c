/*
 * Registers each trait twice, as data for the game's calculations and as a text entry to show the
 * player. The constructor runs four methods that declare the traits of drivers, temporary moods,
 * strategies and engines; these pass each one to AddStatsTrait or AddRaceTrait, which fill a pair
 * of public lists in step, with the wording made by CreateText. Traits are declared by short
 * design strings such as DS1, which TraitIds converts to the IDs used in the data, while the texts
 * keep the design string. The static members work out which numbers belong to a driver or strategy
 * without an instance, so they must agree with the numbers declared in the Add methods.
 */
using Career;

namespace CareerTool;

/// <summary>
/// All traits with their effects and texts. The data for cards,
/// remote configuration and simulation is generated from them.
/// </summary>
public sealed class TraitGenerator
{
    /// <summary>
    /// Each list runs parallel to its data list below: the text at an index describes the trait at
    /// the same index in StatsTraits or TraitsWithRaceEffects. An entry added to one without the
    /// other would shift the rest.
    /// </summary>
    public readonly List<TraitText> TextsOfStatsTraits = [], TextsOfRaceTraits = [];
    /// <summary>
    /// Bonuses in whole numbers, for traits of drivers and engines. TitleData sends this very list
    /// as part of the remote configuration.
    /// </summary>
    public readonly List<StatsTraitBalanceData> StatsTraits = [];
    /// <summary>
    /// Effects with fractional strengths, simple switches or conditions, for strategies and
    /// engines.
    /// </summary>
    public readonly List<RaceTraitSharedLocal> TraitsWithRaceEffects = [];

    /// <summary>
    /// The permanent traits that any driver can have. Each exists in three strengths with
    /// successive numbers, which form a family. This is the first number of each family.
    /// </summary>
    private static readonly int[] WeakestVersionOfEachTrait = [1, 4, 7, 10, 13, 16, 37, 49, 43, 52, 40, 55, 46, 58, 61];

    /// <summary>
    /// One family for each range of tiers, with the same wording but larger amounts. They are kept
    /// out of the list above because together they count as a single choice, within which the tier
    /// decides.
    /// </summary>
    private static readonly int[] WeakestVersionOfEachPrizeMoneyTrait = [28, 31, 34];

    /// <summary>
    /// Set once by the constructor and used whenever a name, description or tip is needed, also by
    /// CreateCircuitTypeTexts later on.
    /// </summary>
    private readonly TranslationSheetBuilder _texts;

    /// <summary>
    /// The driver's number picks the family, and the series matters only if that is the one for
    /// prize money. Driver 22 gets family 22 % 16 = 6, which starts at 37, and so DS37 to DS39 in
    /// any series. Driver 15 in series 4 gets DS31 to DS33. The number must not be negative, or the
    /// lookup fails.
    /// </summary>
    public static int[] GetPermanentTraits(int driver, int series)
    {
        // The extra one stands for all prize money families together, which makes 16. Adding a
        // family to the list changes this divisor and so gives many drivers different traits: with
        // 17, driver 16 would move from the first family to the last.
        var familyCount = WeakestVersionOfEachTrait.Length + 1;
        var family = driver % familyCount;
        // Series below 3 use the first range, 3 and 4 the second, and 5 and up the third.
        var prizeMoneyTrait = series < 3 ? 0 : series < 5 ? 1 : 2;
        var first = family < WeakestVersionOfEachTrait.Length
            ? WeakestVersionOfEachTrait[family]
            : WeakestVersionOfEachPrizeMoneyTrait[prizeMoneyTrait];
        // The result runs from the weakest to the strongest version. This relies on AddTraitFamily
        // giving the three levels successive numbers.
        return [.. Enumerable.Range(first, 3).Select(number => TraitIds.GetTraitIDFromDesignString($"DS{number}"))];
    }

    /// <summary>
    /// Everything is registered here, so the lists are complete once an instance exists. The order
    /// of the calls is the order of the entries in the lists.
    /// </summary>
    public TraitGenerator(TranslationSheetBuilder texts)
    {
        // Must come first, because each of the methods below creates texts through this field.
        _texts = texts;
        AddDriverTraits();
        AddTemporaryTraits();
        AddStrategyTraits();
        AddEngineTraits();
    }

    /// <summary>
    /// Each family takes up three numbers from its first one. Numbers 19 to 27 are left out here
    /// because the temporary traits use them. The first numbers must match the two lists of weakest
    /// versions, or GetPermanentTraits returns IDs that have no trait.
    /// </summary>
    private void AddDriverTraits()
    {
        int[] points = [3, 5, 8];
        AddTraitFamily(1, "OV", points, "LateBraker", "Overtaking", "overtake");
        AddTraitFamily(4, "DF", points, "WideShoulders", "Defending", "defend");
        AddTraitFamily(7, "SM", points, "SoftHands", "Smoothness", "smooth");
        AddTraitFamily(10, "SP", points, "Metronome", "RacePace", "speed");
        AddTraitFamily(13, "QLY", points, "OneLapWonder", "Qualifying", "lap");
        AddTraitFamily(16, "RS", points, "QuickOffTheLine", "Starts", "starts");

        // These three rows share name, description and icon, so that the player sees one trait
        // whose amounts grow with the tiers. A driver in series 4 has the second row, with 30, 45
        // or 60.
        AddTraitFamily(28, "PRZMNY", [8, 12, 16], "CrowdPuller", "PrizeMoney", "cash");
        AddTraitFamily(31, "PRZMNY", [30, 45, 60], "CrowdPuller", "PrizeMoney", "cash");
        AddTraitFamily(34, "PRZMNY", [120, 180, 240], "CrowdPuller", "PrizeMoney", "cash");
        AddTraitFamily(37, "XPRATE", [10, 18, 30], "QuickLearner", "ExperienceGain", "upgrade");
        AddTraitFamily(40, "TMXPRATE", [10, 18, 30], "Mentor", "TeamMatesExperience", "upgrade");
        AddTraitFamily(43, "CONTRACTCOST", [10, 20, 30], "Loyal", "CheaperRenewal", "contract");
        AddTraitFamily(46, "CONTRACT_COST_PCT", [8, 15, 25], "Modest", "CheaperSigning", "contract");
        AddTraitFamily(49, "EXTRA_MAT", [1, 2, 3], "BargainHunter", "ExtraMaterials", "pack");
        // Given in tenths, as these bonuses can only be whole numbers. The text can show seconds
        // through its second value: 2 becomes 0.2.
        AddTraitFamily(52, "PIT_TIME_TENTHS", [2, 3, 5], "StopsOnTheMark", "PitStopSeconds", "pit");
        AddTraitFamily(55, "RATING", [2, 3, 4], "Compatriots", "RatingBesideCompatriot",
            "star", data => data.SN = true);
        AddTraitFamily(58, "SP", [4, 7, 10], "NumberOne", "RacePaceInBetterCar", "speed", data => data.BC = true);
        AddTraitFamily(61, "TMRATING", [1, 2, 3], "TeamPlayer", "TeamMatesRating", "star");

        // The optional callback runs once for each of the three levels, on that level's own data,
        // to set a flag that is not part of the bonuses.
        void AddTraitFamily(int first, string bonus, int[] bonusByLevel, string name, string effect, string icon,
            Action<StatsTraitBalanceData>? addDetails = null)
        {
            // For the family that starts at 40, this adds DS40 with 10, DS41 with 18 and DS42 with
            // 30. Each level gets a dictionary of its own.
            for (var level = 0; level < 3; level++)
                AddStatsTrait($"DS{first + level}", new() { [bonus] = bonusByLevel[level] }, name, effect, icon,
                    addDetails);
        }
    }

    /// <summary>
    /// These have one strength each and a duration instead of a family. They fill the numbers
    /// between the permanent families that start at 16 and 28.
    /// </summary>
    private void AddTemporaryTraits()
    {
        AddTemporaryTrait(19, 45, new() { ["RATING"] = 2 }, "Happy", "RatingChange");
        AddTemporaryTrait(20, 60, new() { ["RATING"] = -3 }, "WantsBetterCar", "RatingChange", true);
        AddTemporaryTrait(21, 45, new() { ["SM"] = 3, ["SP"] = 3 }, "Focused", "SmoothnessAndRacePace");
        AddTemporaryTrait(22, 60, new() { ["XPRATE"] = 50 }, "IntensiveTraining", "ExperienceGain");
        AddTemporaryTrait(23, 60, new() { ["PRZMNY"] = 60 }, "MarketingTour", "PrizeMoney");
        AddTemporaryTrait(24, 60, new() { ["EXTRA_MAT"] = 1 }, "EngineersFeedback", "ExtraMaterials");
        AddTemporaryTrait(25, 60, new() { ["OV"] = 2, ["DF"] = 2, ["SM"] = 2, ["SP"] = 2, ["QLY"] = 2, ["RS"] = 2 },
            "Motivated", "AllSkills");
        AddTemporaryTrait(26, 45, new() { ["SP"] = 5, ["QLY"] = 5 }, "InForm", "RacePaceAndQualifying");
        AddTemporaryTrait(27, 60, new() { ["CONTRACTCOST"] = 20 }, "OpenToOffers", "CheaperRenewal");

        // The duration is written by the callback, after the data has been created. A trait that
        // is not negative passes null rather than false, like the traits that never mention it.
        void AddTemporaryTrait(int number, int minutes, Dictionary<string, int> bonuses, string name, string effect,
            bool negative = false) =>
            AddStatsTrait($"DS{number}", bonuses, name, effect, "clock", data => data.DUR = minutes,
                negative ? true : null);
    }

    /// <summary>
    /// The numbers of the strategies. Each exists in three strengths, which form a
    /// family. Every new team has a card from each of the first two families.
    /// </summary>
    public static readonly int[] StrategyNumbersInUnlockOrder = [4, 20, 1, 2, 3, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14];

    /// <summary>
    /// Family 4 has MR4, MR104 and MR204. Family numbers must stay below 100, or two strategies
    /// would get the same ID.
    /// </summary>
    public static string GetStrategyTraitId(int family, int rarityIndex) => $"MR{family + 100 * rarityIndex}";

    /// <summary>
    /// Each strategy should be among the best in some kind of race, and none the best everywhere: <c>./sim skills
    /// --strategies</c> shows how many points each brings. Computer crews hardly ever repair a car or look at the
    /// forecast, so the strategies for repairs help players more than that table says.
    /// </summary>
    private void AddStrategyTraits()
    {
        // Applies from the start to the middle of the race; only family 8 uses it.
        var first = new Dictionary<string, bool> { ["RACE_FIRST_HALF"] = true };
        // From 15% on, tyres last a lap longer in the upper tiers. No other strategy would be worth as much.
        AddStrategyFamily(4, "TYRE_WEAR", [6, 9, 12], "TyreWhisperer", "TyreWear", "TyreWearTip", "tyre");
        AddStrategyFamily(20, "FUEL_BURN_RATE", [5, 8, 11], "LiftAndCoast", "FuelUse", "FuelUseTip", "fuel");
        AddStrategyFamily(1, "PIT_PCT", [8, 12, 16], "DrilledCrew", "PitStopPercent", "PitStopTip", "pit");
        AddStrategyFamily(2, "PIT_REPAIR_PCT", [25, 40, 60], "SpannerReady", "RepairTime", "RepairTimeTip", "spanner");
        AddStrategyFamily(3, "PASSIVE_PIT_REPAIR", [10, 15, 20], "QuickPatch", "RepairAtEachStop",
            "RepairAtEachStopTip", "spanner");
        AddStrategyFamily(5, "RS", [8, 12, 16], "ClutchDrill", "Starts", "StartsTip", "starts");
        AddStrategyFamily(6, "OV", [20, 35, 50], "DiveBomb", "Overtaking", "OvertakingTip", "overtake");
        AddStrategyFamily(7, "LAP_TIME", [0.35f, 0.5f, 0.7f], "ShutTheDoor", "LapTimeInTopThree",
            "LapTimeInTopThreeTip", "defend", new() { ["PODIUM"] = true });
        AddStrategyFamily(8, "LAP_TIME", [0.15f, 0.25f, 0.35f], "EarlyPush", "LapTimeInFirstHalf",
            "LapTimeInFirstHalfTip", "stopwatch", first);
        // A far larger bonus than the other lap time families have, as it counts on a single lap:
        // 1.2 to 2, against 0.15 to 0.35 for the one that covers half the race.
        AddStrategyFamily(9, "LAP_TIME", [1.2f, 1.6f, 2], "LastLapHeroics", "LapTimeOnLastLap", "LapTimeOnLastLapTip",
            "speed", new() { ["LAST_LAP"] = true });
        AddStrategyFamily(10, "LAP_TIME", [0.3f, 0.5f, 0.7f], "RainDancer", "LapTimeOnWetTrack",
            "LapTimeOnWetTrackTip", "rain", new() { ["WET_TRACK"] = true });
        AddStrategyFamily(11, "LAP_TIME", [0.25f, 0.35f, 0.5f], "FollowTheLeader", "LapTimeBehindTeamMate",
            "LapTimeBehindTeamMateTip", "speed", new() { ["BEHIND_TEAMMATE"] = true });
        AddStrategyFamily(12, "TREADED_TYRE_PERF", [6, 9, 12], "GroovesThatGrip", "RainTyrePace", "RainTyrePaceTip",
            "rain");
        AddStrategyFamily(13, "FORECASTING", [1, 2, 3], "WeatherEye", "ForecastLaps", "ForecastLapsTip", "cloud");
        AddStrategyFamily(14, "TMOR", [3, 4, 6], "SharedSetUp", "TeamMatesRating", "TeamMatesRatingTip", "star");

        // Every number in StrategyNumbersInUnlockOrder needs a call of this method, since the IDs
        // are worked out from the number alone. The three rarities receive the same dictionary of
        // conditions, so it must not be changed afterwards.
        void AddStrategyFamily(int number, string bonus, float[] bonusByRarity, string name, string effect, string tip,
            string icon, Dictionary<string, bool>? requiredStateByCondition = null)
        {
            // Family 12 at index 1 becomes MR112 with a strength of 9. Strategies have no cost but
            // always a tip of their own.
            for (var rarityIndex = 0; rarityIndex < 3; rarityIndex++)
                AddRaceTrait(GetStrategyTraitId(number, rarityIndex), bonus, bonusByRarity[rarityIndex], name,
                    effect, icon, requiredStateByCondition, null, tip);
        }
    }

    private void AddEngineTraits()
    {
        // The three groups have the same effects and differ in number and cost. The last group has
        // ES21, ES22 and ER21 to ER24, and the single traits after the loop use numbers that it
        // leaves free.
        for (var family = 0; family < 3; family++)
        {
            // Looked up once and passed to all six traits of the group, which therefore cost the
            // same.
            var cost = Cards.GetEngineUpgradeMaterialAmounts(3, family);
            AddStatsTrait($"ES{10 * family + 1}", new() { ["PERF"] = 3 }, "LightCrankshaft", "TopSpeed",
                "engine", cost: cost);
            AddStatsTrait($"ES{10 * family + 2}", new() { ["REL"] = 5 }, "SealedBearings", "Reliability",
                "cog", cost: cost);
            AddRaceTrait($"ER{10 * family + 1}", "OV", 8, "OvertakeSurge", "OvertakingInOvertakeMode",
                "overtake", new() { ["ENGINEMODE_OVERTAKE"] = true }, cost);
            AddRaceTrait($"ER{10 * family + 2}", "FUEL_BURN_RATE", 4, "LeanMixture", "FuelUse", "fuel", null, cost);
            // A strength of 0 marks an effect that is simply on, here and in the rows for hybrid
            // drive and full recovery.
            AddRaceTrait($"ER{10 * family + 3}", "POWER_MODE", 0, "PowerCell", "PowerCellEffect",
                "battery", null, cost);
            AddRaceTrait($"ER{10 * family + 4}", "HYBRID_MODE", 0, "HybridDrive", "HybridDriveEffect",
                "battery", null, cost);
        }
        AddRaceTrait("ER25", "FULL_ERS", 0, "FullRecovery", "FullRecoveryEffect",
            "battery", null, Cards.GetEngineUpgradeMaterialAmounts(4, 2));
        // The first engine that is built for speed has a weak spot until the player repairs it.
        AddStatsTrait("ES3", new() { ["REL"] = -5 }, "RunsHot", "ReliabilityChange",
            "temperature", negative: true, cost: Cards.GetEngineUpgradeMaterialAmounts(3, 0));
        // This trait only works in the mode "Super overtake", which the strongest engines have.
        AddRaceTrait("ER26", "OV", 8, "OvertakeSurge", "OvertakingInSuperOvertakeMode",
            "overtake", new() { ["ENGINEMODE_SUPEROVERTAKE"] = true }, Cards.GetEngineUpgradeMaterialAmounts(3, 2));
    }

    private void AddStatsTrait(string id, Dictionary<string, int> bonuses, string name,
        string effect, string icon, Action<StatsTraitBalanceData>? addDetails = null, bool? negative = null,
        int[]? cost = null)
    {
        var data = new StatsTraitBalanceData { ID = TraitIds.GetTraitIDFromDesignString(id), B = bonuses };
        addDetails?.Invoke(data);
        StatsTraits.Add(data);
        // The text shows only the first amount. Traits with several bonuses, such as DS25 with six
        // times 2, therefore need the same amount in each, or the description would be wrong for
        // the others.
        TextsOfStatsTraits.Add(CreateText(id, bonuses.Values.First(), name, effect, icon, cost, negative));
    }

    /// <param name="size">The strength of the bonus; 0 if it can only be on or off.</param>
    private void AddRaceTrait(string id, string bonus, float size, string name,
        string effect, string icon, Dictionary<string, bool>? requiredStateByCondition, int[]? cost, string? tip = null)
    {
        // Exactly one of the two bonus dictionaries is filled. MR4 has the value 6 for TYRE_WEAR,
        // while ER3 has no values and the switch POWER_MODE set to true. Without conditions,
        // ConditionsBools stays null.
        TraitsWithRaceEffects.Add(new()
        {
            ID = TraitIds.GetTraitIDFromDesignString(id), BonusesVals = size == 0 ? null : new() { [bonus] = size },
            BonusesBools = size == 0 ? new() { [bonus] = true } : null, ConditionsBools = requiredStateByCondition,
        });
        var text = CreateText(id, size, name, effect, icon, cost, null);
        // CreateText has already put the description here; only strategies replace it with a
        // separate tip.
        if (tip != null) text.T = _texts.Add(tip);
        // Sets which tyres the trait makes faster or longer-lasting. The game
        // shows the trait beside these tyres when the player chooses tyres.
        (text.ATS, text.ATW, text.CMPS) = bonus switch
        {
            "TYRE_WEAR" => (false, true, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]),
            "TREADED_TYRE_PERF" => (true, false, [5, 6, 9]),
            _ => (false, false, (int[]?)null),
        };
        TextsOfRaceTraits.Add(text);
    }

    /// <summary>
    /// Shared by both kinds of traits, which is why the size is a float: whole numbers convert
    /// without loss at these amounts. The same description fills three fields, of which
    /// AddRaceTrait may replace one.
    /// </summary>
    private TraitText CreateText(string id, float size, string name, string effect,
        string icon, int[]? cost, bool? negative)
    {
        // The second value in a text is for pit stops, whose bonus is in tenths of a second.
        var description = _texts.Add(effect, size, size / 10);
        // Only engine traits come with a cost. For drivers and strategies it is null, and then UT
        // stays null too.
        return new()
        {
            ID = id, I = $"Cards-Trait_{icon}", N = _texts.Add(name), D = description, CD = description,
            T = description, C = cost, UT = cost == null ? null : 1, NEG = negative,
        };
    }

    /// <summary>
    /// Not part of the constructor's work: the four texts are added to the sheet when this is
    /// called, and each call builds a new dictionary.
    /// </summary>
    public Dictionary<string, TrackTraitText> CreateCircuitTypeTexts() => new()
    {
        ["TT1"] = new()
        {
            N = _texts.Add("StreetCircuit"),
            D = _texts.Add("StreetCircuitInfo"),
            I = "Cards-Track_building",
        },
        ["TT2"] = new()
        {
            N = _texts.Add("SpeedBowl"),
            D = _texts.Add("SpeedBowlInfo"),
            I = "Cards-Track_speed",
        },
    };
}
