/*
 * Holds the numbers that balance the simulation and converts ratings into them. GetRatingStat maps
 * a rating from 40 to 99 linearly onto a pair of limits, and each Get method after it picks the
 * pair for one ability. The values stay fixed at run time, except maxPlayerCrashesSeason, which
 * SetPlayerCrashesSeason draws again. Constants are copied into the assemblies that use them at
 * compile time, so these have to be rebuilt after a change.
 */
namespace VLTShared;

/// <summary>
/// General constants, and the ranges of values to which driver and car ratings
/// are converted. In each range, "max" is the value of the best rating.
/// </summary>
public static class GameConstants
{
    public const string supportEmailIOS = "support@undercut.example";
    public const string supportEmailAndroid = "support@undercut.example";

    /// <summary>The share of the prize fund for each finishing place, in per cent.</summary>
    public static readonly IReadOnlyList<float> prizeFundDistribution =
        [11.0f, 10.7f, 10.5f, 10.3f, 10.1f, 9.9f, 9.7f, 9.5f, 9.3f, 9.0f];

    /// <summary>
    /// The six shares add up to 100, like the ten above, so raising one place means lowering others
    /// by the same amount.
    /// </summary>
    public static readonly IReadOnlyList<float> prizeFundDistributionEndurance =
        [17.4f, 17.1f, 16.8f, 16.5f, 16.2f, 16.0f];

    /// <summary>
    /// Neighbouring tiers overlap: ratings from 80 to 85 lie in tiers 1 and 2, those from 60 to 65
    /// in tiers 2 and 3. A rating alone therefore doesn't tell the tier.
    /// </summary>
    public const int maxTier1Rating = 99, minTier1Rating = 80;
    public const int maxTier2Rating = 85, minTier2Rating = 60;
    public const int maxTier3Rating = 65, minTier3Rating = 40;
    /// <summary>
    /// The ends of the whole scale, 99 and 40. GetRatingStat divides by their difference, 59, so
    /// they must differ, and moving either one shifts the conversions below.
    /// </summary>
    public const int maxRating = maxTier1Rating, minRating = minTier3Rating;
    public const int maxTeamRatingDelta = 3, maxPersonRatingDelta = 3;
    public const int cornersHighRating = 14, cornersMedRating = 7;
    public const int throttleHighRating = 75, throttleMedRating = 50;

    public const float maxSoftTyrePerformance = 1.055f, minSoftTyrePerformance = 1.0f;
    public const float maxHardTyrePerformance = 1.025f, minHardTyrePerformance = 0.95f;
    public const float maxHotHardTyrePerformance = 1.04f, minHotHardTyrePerformance = 1.0f;
    public const float maxWetTyrePerformance = 1.0f, minWetTyrePerformance = 0.95f;
    public const float tyreCliffPerformance = 0.8f;
    public const float softTyreDistance = 350, hardTyreDistance = 550, wetTyreDistance = 550;
    public const float badTyrePerformanceForWeather = 0.85f, standardTyrePerformanceForWeather = 1.0f;

    public const float highSpeedCornerTyreWear = 1.2f, mediumSpeedCornerTyreWear = 1.15f, lowSpeedCornerTyreWear = 1.1f;
    public const float acceleratingTyreWear = 1.1f, tyreWearCliffCondition = 0.15f, tyreWearForSpinning = 0.2f;
    public const float drivingStyleConservativeTyreWear = 0.75f, drivingStylePushingTyreWear = 1.5f;

    public const float performanceWithDamage = 0.95f, performanceWithNoFrontWing = 0.6f;
    public const float maxPitstopTimeDelta = 0.5f, maxPitstopDamageTime = 5, maxPitstopDamageTimeDelta = 1.5f;
    public const float maxPitlaneSpeed = 0.185f, maxRetiringSpeed = 0.4f;

    public const float maxPerformanceBoost = 0.0075f, maxDrivingStyleBoost = 0.03f;
    public const float maxGearRatioSetupBoost = 0.025f, maxAerodynamicSetupBoost = 0.025f;
    public const float maxInconsistentPerformance = 0.02f, minInconsistentPerformance = 0.01f;
    public const float lowCarStatsRatingDelta = 0.1f, mediumCarStatsRatingDelta = 0.2f, highCarStatsRatingDelta = 0.4f;

    /// <summary>
    /// The whole scale of ratings moves the top speed by only 0.005, less than one per cent, so
    /// even a small change to a limit alters strongly how much ratings matter.
    /// </summary>
    public const float maxTopSpeed = 0.5975f, minTopSpeed = 0.5925f;
    /// <summary>
    /// The three cornering ranges are equally wide and join: the worst value of one is the best of
    /// the next slower one. One rating therefore gives 0.05 more for each faster type of corner.
    /// </summary>
    public const float maxHighSpeedCornering = 0.4f, minHighSpeedCornering = 0.35f;
    public const float maxMediumSpeedCornering = 0.35f, minMediumSpeedCornering = 0.3f;
    public const float maxLowSpeedCornering = 0.3f, minLowSpeedCornering = 0.25f;
    /// <summary>
    /// From here to the reliability, less is better, so max is the smaller number. GetRatingStat
    /// needs no special case: the difference of the limits is negative, and the result falls as the
    /// rating rises.
    /// </summary>
    public const float maxAccelerationTime = 10, minAccelerationTime = 12.5f;
    public const float maxBrakingDistance = 2.5f, minBrakingDistance = 3;
    public const float maxStandingStartReactionTime = 0.1f, minStandingStartReactionTime = 0.5f;
    public const float maxPitstopTime = 3, minPitstopTime = 8;
    public const float maxReliability = 0.005f, minReliability = 0.1f;
    public const float maxDriverSpeed = 1.01f, minDriverSpeed = 0.99f;
    public const float maxDriverOvertaking = 1, minDriverOvertaking = 0.5f;
    public const float maxDriverConsistency = 0.95f, minDriverConsistency = 0.75f;

    public const float driverReactionDelta = 0.5f, driverReactionGood = 1, driverReactionBad = 2;
    public const float qualifyingMistakeMultiplier = 0.5f;
    public const float chanceOfSpinningDuringMistake = 0.025f, chanceOfRaceEndingCrash = 0.75f, chanceOfRain = 0.5f;
    public const float lowChanceOfSafetyCar = 0.1f, highChanceOfSafetyCar = 0.25f;

    public const int engineerStatBoostAtPeak = 4, tempDriverPerRaceCost = 0, tempEngineerPerRaceCost = 0;
    public static readonly IReadOnlyList<float> engineerWagesWeighting = [0.12f, 0.5f, 1, 1.5f, 2.5f, 3.5f, 5];
    public static readonly IReadOnlyList<int> YDPCosts = [4_000_000, 3_000_000, 2_000_000];
    public const int firstTimeYDPCost = 200_000;
    public const long mostImprovedPrizeMoneyBase = 500_000;

    /// <summary>
    /// Converts a rating to a value between the worst and the best. Ratings below the
    /// minimum count as the minimum; those above the maximum give values beyond the best.
    /// </summary>
    public static float GetRatingStat(int inRating, float inValueAtMinRating, float inValueAtMaxRating) =>
        (inValueAtMaxRating - inValueAtMinRating) * (Math.Max(inRating, minRating) - minRating)
        / (maxRating - minRating) + inValueAtMinRating;

    /// <summary>
    /// GetRatingStat multiplies by the float difference first, so the division by 59 keeps its
    /// fraction. Rating 70 gives 0.005 * 30 / 59 + 0.5925, about 0.595.
    /// </summary>
    public static float GetTopSpeed(int inRating) => GetRatingStat(inRating, minTopSpeed, maxTopSpeed);

    public static float GetHighSpeedCornering(int inRating) =>
        GetRatingStat(inRating, minHighSpeedCornering, maxHighSpeedCornering);

    public static float GetMediumSpeedCornering(int inRating) =>
        GetRatingStat(inRating, minMediumSpeedCornering, maxMediumSpeedCornering);

    public static float GetLowSpeedCornering(int inRating) =>
        GetRatingStat(inRating, minLowSpeedCornering, maxLowSpeedCornering);

    public static float GetAccelerationTime(int inRating) =>
        GetRatingStat(inRating, minAccelerationTime, maxAccelerationTime);

    public static float GetBrakingDistance(int inRating) =>
        GetRatingStat(inRating, minBrakingDistance, maxBrakingDistance);

    public static float GetStandingStartReactionTime(int inRating) =>
        GetRatingStat(inRating, minStandingStartReactionTime, maxStandingStartReactionTime);

    /// <summary>
    /// Ratings under 40 give 8, like 40 itself, and 99 gives 3. Nothing caps higher ratings: 105
    /// gives 8 - 5 * 65 / 59, about 2.49.
    /// </summary>
    public static float GetPitstopTime(int inRating) => GetRatingStat(inRating, minPitstopTime, maxPitstopTime);
    public static float GetReliability(int inRating) => GetRatingStat(inRating, minReliability, maxReliability);
    public static float GetDriverSpeed(int inRating) => GetRatingStat(inRating, minDriverSpeed, maxDriverSpeed);

    public static float GetDriverOvertaking(int inRating) =>
        GetRatingStat(inRating, minDriverOvertaking, maxDriverOvertaking);

    public static float GetDriverConsistency(int inRating) =>
        GetRatingStat(inRating, minDriverConsistency, maxDriverConsistency);
}

/// <summary>Constants for speed limits, the time lost in pit stops, contracts and money.</summary>
public static class GameStatsConstants
{
    public const int daysToKeepData = 90;
    public const float averageCharactersReadPerSecond = 16.6f;

    public const float chassisSupplierStatMax = 5, chassisStatMax = 20, chassisSliderAmmount = 10;
    public static readonly IReadOnlyList<float> chassisBaseStat = [6, 4, 2, 6, 4];
    public const int newSeasonMaxPartCap = 450;
    /// <summary>
    /// The minimum and maximum of a tier share an index, here and in the reliability lists. The
    /// first pair, -50 and 100, is the widest; the ranges narrow to -20 and 50 in the last.
    /// </summary>
    public static readonly IReadOnlyList<int> minPerformanceBonusForTier = [-50, -25, -20];
    public static readonly IReadOnlyList<int> maxPerformanceBonusForTier = [100, 75, 50];
    public static readonly IReadOnlyList<int> minReliabilityBonusForTier = [-15, -10, -5];
    public static readonly IReadOnlyList<int> maxReliabilityBonusForTier = [20, 15, 10];

    public const int baseVirtualSafetyCarDuration = 70;
    /// <summary>The highest speeds under safety flags, in miles per hour.</summary>
    public const float safetyCarSpeedLimit = 175, virtualSafetyCarSpeedLimit = 85, yellowFlagSpeedLimit = 40;

    public const float scrutineeringChance = 15, minConditionTimeToFix = 12, maxConditionTimeToFix = 72;
    public const float maxImprovementPointsPerRace = 1;
    public const int ageAtMinImprovement = 18;
    public const float fractionOfPeakImprovementAtStart = 0.5f, personalityTraitLikelihood = 0.4f;
    public const int maxScoutingPoolSize = 15;

    /// <summary>
    /// These three and contractSigningFeeImpact add up to 1, so a change to one needs an opposite
    /// change to another to keep the sum.
    /// </summary>
    public const float contractWageImpact = 0.4f, contractStatusImpact = 0.1f, contractLengthImpact = 0.1f;
    public const float contractSigningFeeImpact = 0.4f;
    public const int numberOfWageSliderIntervalsInNegotiation = 10;
    /// <summary>
    /// Six cutoffs enclose five equal steps, as many as numberOfUIStars. The five lerping lists
    /// below have one entry for each cutoff, so a cutoff can only be added or removed together with
    /// an entry in each of them.
    /// </summary>
    public static readonly IReadOnlyList<float> starCutoffsNormalised = [0, 0.2f, 0.4f, 0.6f, 0.8f, 1];
    public static readonly IReadOnlyList<float> lerpingBaseWage = [0.3f, 1, 2, 4, 10, 20];
    /// <summary>
    /// At each index, the minimum fee is below its maximum, and a renewal costs no more than a
    /// signing. At index 3, a signing ranges from 2 to 3, a renewal from 0.75 to 1.
    /// </summary>
    public static readonly IReadOnlyList<float> lerpingSigningFeeMin = [0, 0.5f, 1, 2, 3, 4];
    public static readonly IReadOnlyList<float> lerpingRenewalFeeMin = [0, 0.2f, 0.5f, 0.75f, 1, 1.5f];
    public static readonly IReadOnlyList<float> lerpingSigningFeeMax = [0.3f, 1, 2, 3, 4, 5];
    public static readonly IReadOnlyList<float> lerpingRenewalFeeMax = [0.3f, 0.5f, 0.75f, 1, 1.5f, 2];
    public const float numberOfUIStars = 5;
    public const int contractNegotiationCooldownMonths = 3, contractFiredCooldownMonths = 6;
    public const int contractSignedCooldownMonths = 1;

    public static readonly IReadOnlyList<float> costPerRaceDataT1 =
        [2.8f, 2.8f, 2.6f, 2.6f, 2.4f, 2.4f, 2.2f, 2.2f, 2, 2];
    public static readonly IReadOnlyList<float> costPerRaceDataT2 =
        [2, 2, 1.75f, 1.75f, 1.5f, 1.5f, 1.25f, 1.25f, 1, 1];
    public static readonly IReadOnlyList<float> costPerRaceDataT3 =
        [1.8f, 1.8f, 1.7f, 1.7f, 1.6f, 1.6f, 1.5f, 1.5f, 1.4f, 1.4f];
    public static readonly IReadOnlyList<float> costPerRaceDataGT1 =
        [1.4f, 1.4f, 1.2f, 1.2f, 1.2f, 1, 1, 1, 0.75f, 0.75f];
    public static readonly IReadOnlyList<float> costPerRaceDataGT2 =
        [1, 1, 0.75f, 0.75f, 0.75f, 0.5f, 0.5f, 0.5f, 0.4f, 0.4f];

    public const long fundsLowerBound = -5_000_000, liveryEditCost = 500_000, playerVotePrice = 1_000_000;
    /// <summary>
    /// The type long makes a product with an int a 64-bit one: 3,000 times this is 3 billion, more
    /// than the 2,147,483,647 that an int can hold.
    /// </summary>
    public const long millionScalar = 1_000_000;
    public static readonly IReadOnlyList<long> nextYearCarDesignMinExpenses =
        [10_000_000, 7_000_000, 5_000_000, 7_000_000, 5_000_000];
    public const long lastPlaceBonus = 250_000, promotionBonus = 10_000_000, refuellingCost = 20_000;
    public const long largePitCrewCost = 15_000;
    public static readonly IReadOnlyList<long> tyreSupplierCost = [8_500, 10_000];
    public static readonly IReadOnlyList<long> tyreTypeCost = [25_000, 30_000, 20_000, 15_000, 10_000];

    public const int lastChampionshipEventWeek = 48, yearsToKeepStandingsHistory = 10;

    public const float averageMilesPerLap = 2.75f, smallPitCrewTimeModifier = 2, largePitCrewTimeModifier = 1;
    /// <summary>The assumed time loss of a pit stop in seconds, for comparing tyre choices.</summary>
    public const float pitStopAverageTimeLossBase = 25;
    public const float pitStopAverageTimeLossNGP = 15;

    public const int ballastWeightKg = 100;
    public const float rubberRemovalRate = 0.01f;
    public const int aiOrderRefreshGateRate = 50;
    public const float frontWingRate = 0.1f, rearWingRate = 0.1f, engineRate = 0.5f, brakesRate = 0.5f;
    public const float suspensionRate = 0.5f, gearBoxRate = 0.5f;

    public const int weatherForecastBars = 3, weatherForecastBarsUpgraded = 7, replacementPeopleCount = 20;
    public const int minTweetValue = 2, maxTweetValue = 4;

    /// <summary>
    /// No ID is in more than one of these three lists, so a trait belongs to at most one group.
    /// Keep it so when adding IDs.
    /// </summary>
    public static readonly IReadOnlyList<int> ambitiousTraitIDS = [5, 16, 24, 26, 80];
    public static readonly IReadOnlyList<int> slackerTraitIDS = [7, 17, 25, 292];
    public static readonly IReadOnlyList<int> unpredictableTraitIDS = [27, 84, 85, 86, 286];

    public const int minRandomPlayerCrashesSeason = 6, maxRandomPlayerCrashesSeason = 8;

    /// <summary>
    /// Starts at the lower limit of the draw, so that readers get a value from the range even
    /// before SetPlayerCrashesSeason has run.
    /// </summary>
    public static int maxPlayerCrashesSeason { get; private set; } = 6;

    public static void SetPlayerCrashesSeason() =>
        maxPlayerCrashesSeason = SimRandomUtility.GetRandom(minRandomPlayerCrashesSeason, maxRandomPlayerCrashesSeason);

    public static float GetPitStopAverageTimeLoss() => pitStopAverageTimeLossBase;
}

public static class UIConstants
{
    public const string MINUS = "-", PLUS = "+", PERCENT = "%";
}

/// <summary>
/// Json writes enumerations as numbers, so the position of a member is part of the written data.
/// Add members at the end and don't reorder them, or older text is read as a different member.
/// </summary>
public static class GameEnums
{
    public enum Level
    {
        VeryLow, Low, Medium, High, VeryHigh,
    }

    public enum Happiness
    {
        Angry, Unhappy, Content, Happy, Delighted,
    }

    public enum Opinion
    {
        None, VeryPoor, Poor, OK, Good, Great, Perfect,
    }

    public enum Comparison
    {
        /// <summary>
        /// With None at -1, the comparisons count from 0. The default value is therefore LessThan,
        /// and None has to be set explicitly.
        /// </summary>
        None = -1, LessThan, LessThanOrEqual, Equal, GreaterThanOrEqual, GreaterThan, NotEqual,
    }

    public enum DCGap
    {
        Close, Low,
    }

    public enum Prize
    {
        /// <summary>
        /// None has the highest number, 3, and the default is Bronze. Check for None before
        /// comparing prizes by their numbers.
        /// </summary>
        Bronze, Silver, Gold, None,
    }
}
