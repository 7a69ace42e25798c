/*
 * Copies named numbers and lists from two tables of the remote configuration into typed
 * properties, and answers questions about tiers, contracts, offer times and points from them.
 * LoadTitleData has to run before the rest; until then numbers are 0, switches are off and lists
 * are empty. It notes each missing name and throws only at the end, when the properties have
 * already been overwritten. The points for races with friends are looked up through the series
 * manager on first use and then kept.
 */
using Career;

/// <summary>
/// The balancing values of the remote configuration that have a name. Loading fails if any is
/// missing, because the game would otherwise fail much later, where the reason would be hard to find.
/// </summary>
public sealed class BalanceDataTable(TitleDataManager title)
{
    /// <summary>
    /// Filled on first use from the configured ID. A null result isn't kept, so the lookup is
    /// repeated until the series manager returns a distribution.
    /// </summary>
    private PointsDistribution? mPWFPoints;

    public int engineModeUpgradeTimeRaces { get; private set; }
    public int timedRewardCooldownHours { get; private set; }
    public int adRewardCooldownHours { get; private set; }
    public int nameChangeCost { get; private set; }
    public bool loadProfilesFromResources { get; private set; }
    public int engineDevUnlockRank { get; private set; }
    public int invitationalUnlockRank { get; private set; }
    public int numWeeklyRaces { get; private set; }
    public int partBuildRushCost { get; private set; }
    public int upgradePointsPerLevel { get; private set; }
    public int purchaseXPAmount { get; private set; }
    public int purchaseXPTokensCost { get; private set; }
    /// <summary>
    /// A position in driverContractRaces, not a number of races. GetNumberOfContractRaces falls
    /// back to it for a position past the end: with the lengths 5, 10 and 20 and a default of 1,
    /// position 3 gives 10.
    /// </summary>
    public int defaultDriverContractLengthIndex { get; private set; }
    public int enterRaceButtonDisableSeconds { get; private set; }
    public int partsVersion { get; private set; }
    public int sponsorsUnlockTier { get; private set; }
    public int exhibitionUnlockTier { get; private set; }
    public int maxRankPoints { get; private set; }
    /// <summary>
    /// A fraction, although the name says percentage: a configured 65 is stored as 0.65. The same
    /// holds for the other properties here with Percentage in their names.
    /// </summary>
    public float highWearPercentage { get; private set; }
    public float midWearPercentage { get; private set; }
    public float materialPercentageDiscount { get; private set; }
    public int refundAmount { get; private set; }
    public int dailyDealHours { get; private set; }
    public bool upsellOnGameBoot { get; private set; }
    public int upsellOperationMode { get; private set; }
    public int upsellRacesInterval { get; private set; }
    public int upsellTimeIntervalSec { get; private set; }
    public int cashToTokens { get; private set; }
    /// <summary>
    /// Kept as the plain number from the configuration; it is cast to the enum only when the
    /// distribution is looked up.
    /// </summary>
    private int mPlayWithFriendsPointsDistributionId { get; set; }
    public float TutorialD1TyresWarningPercentage { get; private set; }
    public float TutorialD2TyresDilemmaPercentage { get; private set; }
    public float TutorialTyresDilemmaPercentage { get; private set; }
    public int staffUnlockTier { get; private set; }
    public int strategiesUnlockTier { get; private set; }
    public int tutorialStepTimeClickAnywhere { get; private set; }
    public int tutorialSimQualifyingTimeArdennes { get; private set; }
    public int tutorialSimQualifyingTimeTondela { get; private set; }
    public int tutorialSimPlayerPerformance { get; private set; }
    public int shortStoreIndex { get; private set; }
    public int longStoreIndex { get; private set; }
    public int tournamentUnlockTier { get; private set; }
    public int tournamentWaitTime { get; private set; }
    public int tournamentNotificationTimeOffset { get; private set; }
    public int tournamentCrossoverBeforeTime { get; private set; }
    public int tournamentCrossoverAfterTime { get; private set; }
    public int maxInstantResearchTokens { get; private set; }
    public int[] driverContractRaces { get; private set; } = [];
    public int[] engineFuelEfficiencyUpgradeTimeRaces { get; private set; } = [];
    public int[] enginePerformanceUpgradeTimeRaces { get; private set; } = [];
    public int[] engineRelUpgradeTimeRaces { get; private set; } = [];
    /// <summary>
    /// The position is the number of a part type, as GetTierForPartDev shows.
    /// </summary>
    private int[] mPartUnlockTiers { get; set; } = [];
    /// <summary>
    /// Hours from 0 to 23 in ascending order, since GetNextRosterResetTime takes the first later
    /// one and treats the first entry as tomorrow's earliest.
    /// </summary>
    private int[] mOfferChangeUtcHours { get; set; } = [];
    private int[] mStoreSegmentsInDisplayOrder { get; set; } = [];

    /// <exception cref="InvalidDataException">
    /// The configuration lacks some of the values; the message lists their names.
    /// </exception>
    public void LoadTitleData()
    {
        // With an empty table as the default, an absent table is reported like absent values: each
        // lookup below misses, and the exception lists the names.
        var balancingValuesByName =
            title.GetDataOrDefault<Dictionary<string, int>>(TitleDataManager.BALANCE_DATA_TABLE, []);
        var lists = title.GetDataOrDefault<Dictionary<string, int[]>>(TitleDataManager.BALANCE_DATA_ARRAY_TABLE, []);
        // Shared by Number and List, so a single exception covers both tables.
        var missingNames = new List<string>();

        // Several keys differ from their properties, as with FreeRewardCD for
        // timedRewardCooldownHours, so search for the quoted name when tracing a configured value.
        engineModeUpgradeTimeRaces = Number("EngineModeUpgradeTimeRaces");
        timedRewardCooldownHours = Number("FreeRewardCD");
        adRewardCooldownHours = Number("AdRewardCD");
        nameChangeCost = Number("NameChangeCost");
        // Only exactly 1 turns this on, whereas UpsellOnGameBoot accepts any positive number.
        loadProfilesFromResources = Number("LoadProfilesFromResources") == 1;
        engineDevUnlockRank = Number("EngineDevUnlockRank");
        invitationalUnlockRank = Number("InvitationalUnlockRank");
        numWeeklyRaces = Number("WeeklyRaces");
        partBuildRushCost = Number("PartBuildRushCost");
        upgradePointsPerLevel = Number("UpgradePointsPerLevel");
        purchaseXPAmount = Number("DriverXPPurchaseAmount");
        purchaseXPTokensCost = Number("DriverXPPurchaseTokensCost");
        defaultDriverContractLengthIndex = Number("DefaultDriverContractLengthIndex");
        enterRaceButtonDisableSeconds = Number("EnterRaceButtonDisableSeconds");
        partsVersion = Number("PartsVersion");
        sponsorsUnlockTier = Number("SponsorsUnlockTier");
        exhibitionUnlockTier = Number("ExhibitionUnlockTier");
        maxRankPoints = Number("MaxRankPoints");
        // The configuration holds whole percents. Dividing by the float 100f keeps the fraction;
        // with the integer 100, a value of 65 would become 0.
        highWearPercentage = Number("HighWearPercentage") / 100f;
        midWearPercentage = Number("MidWearPercentage") / 100f;
        materialPercentageDiscount = Number("MaterialPercentageDiscount") / 100f;
        refundAmount = Number("GlobalRefund");
        dailyDealHours = Number("DailyDealWaitTimeInHours");
        upsellOnGameBoot = Number("UpsellOnGameBoot") > 0;
        upsellOperationMode = Number("UpsellOperationMode");
        upsellRacesInterval = Number("UpsellRacesInterval");
        upsellTimeIntervalSec = Number("UpsellTimeIntervalSec");
        cashToTokens = Number("CashToTokens");
        mPlayWithFriendsPointsDistributionId = Number("PWFPointsDistribution");
        TutorialD1TyresWarningPercentage = Number("TutorialD1TyresWarningPercentage") / 100f;
        TutorialD2TyresDilemmaPercentage = Number("TutorialD2TyresDilemmaPercentage") / 100f;
        TutorialTyresDilemmaPercentage = Number("TutorialTyresDilemmaPercentage") / 100f;
        staffUnlockTier = Number("StaffUnlockTier");
        strategiesUnlockTier = Number("StrategiesUnlockTier");
        tutorialStepTimeClickAnywhere = Number("TimeTutorialStepClickAnywhere");
        tutorialSimQualifyingTimeArdennes = Number("TutorialSimQualifyingTimeArdennes");
        tutorialSimQualifyingTimeTondela = Number("TutorialSimQualifyingTimeTondela");
        tutorialSimPlayerPerformance = Number("TutorialSimPlayerPerformance");
        shortStoreIndex = Number("ShortStoreIndex");
        longStoreIndex = Number("LongStoreIndex");
        tournamentUnlockTier = Number("TournamentUnlockTier");
        tournamentWaitTime = Number("TournamentWaitTime");
        tournamentNotificationTimeOffset = Number("TournamentNotificationTimeOffset");
        tournamentCrossoverBeforeTime = Number("TournamentCrossoverBeforeTime");
        tournamentCrossoverAfterTime = Number("TournamentCrossoverAfterTime");
        maxInstantResearchTokens = Number("MaxInstantResearchTokens");
        driverContractRaces = List("DriverContractRaces");
        engineFuelEfficiencyUpgradeTimeRaces = List("EngineFuelEfficiencyUpgradeTimeRaces");
        // The key speaks of top speed, but the value serves as the upgrade time for performance.
        enginePerformanceUpgradeTimeRaces = List("EngineTopSpeedUpgradeTimeRaces");
        engineRelUpgradeTimeRaces = List("EngineReliabilityUpgradeTimeRaces");
        mPartUnlockTiers = List("PartDevUnlock");
        mOfferChangeUtcHours = List("RosterTimes");
        mStoreSegmentsInDisplayOrder = List("StoreSegmentOrder");

        // Checked after all reads, so one failed start names every gap instead of only the first.
        if (missingNames.Count > 0)
            throw new InvalidDataException(
                $"The remote configuration lacks balance values: {string.Join(", ", missingNames)}");

        // A missing name is noted and read as 0, which lets the remaining reads go on. A
        // configured 0 counts as present.
        int Number(string name)
        {
            if (!balancingValuesByName.TryGetValue(name, out var value)) missingNames.Add(name);
            return value;
        }

        // An empty list in the configuration counts as present; only an absent name is reported.
        int[] List(string name)
        {
            if (lists.TryGetValue(name, out var values)) return values;
            missingNames.Add(name);
            return [];
        }
    }

    // ---- Races with friends ----

    private PointsDistribution? PlayWithFriendsPointsDistribution =>
        mPWFPoints ??=
            Game.instance.seriesManager.GetPointsDistribution(
                (GameEnums.PointsDistribution)mPlayWithFriendsPointsDistributionId);

    /// <param name="position">The place in the race, counted from 1.</param>
    public int GetPWFPointsForPosition(int position) => PlayWithFriendsPointsDistribution?.GetPoints(position) ?? 0;

    /// <summary>
    /// The number of places in the distribution, which is also the last place it covers: 10 entries
    /// give 10. Without a distribution it is 20.
    /// </summary>
    public int GetLowestPWFPointsPosition() => PlayWithFriendsPointsDistribution?.Points.Count ?? 20;

    // ---- Lists ----

    /// <summary>
    /// The next hour of the day (UTC) at which the offers change. If they don't
    /// change again today, this is the hour of tomorrow's first change.
    /// </summary>
    public int GetNextRosterResetTime(int current_hour_utc)
    {
        // The comparison is strict, so an hour that has just begun is skipped. With changes at 6,
        // 12 and 18, hour 12 gives 18, and hour 18 finds none and falls through to 6.
        foreach (var hour in mOfferChangeUtcHours)
            if (hour > current_hour_utc)
                return hour;
        // Relies on at least one configured hour.
        return mOfferChangeUtcHours[0];
    }

    public IReadOnlyList<int> StoreSegmentsInDisplayOrder => mStoreSegmentsInDisplayOrder;
    /// <summary>
    /// Gives 0 if the list is empty, which can't be told apart from a configured segment 0.
    /// </summary>
    public int GetFirstStoreSegment() => mStoreSegmentsInDisplayOrder is [var first, ..] ? first : 0;

    /// <summary>
    /// A part number outside the list gives tier 0 instead of an exception.
    /// </summary>
    public int GetTierForPartDev(int part) => mPartUnlockTiers.ElementAtOrDefault(part);
    public int GetTierForPartDev(PartType part) => GetTierForPartDev((int)part);

    // ---- Contracts ----

    public int GetNumberOfContractRaces(int index) =>
        driverContractRaces[index < driverContractRaces.Length ? index : defaultDriverContractLengthIndex];

    /// <summary>
    /// Takes the last entry without comparing, so the configured lengths have to ascend and there
    /// must be at least one: 5, 10 and 20 give 20.
    /// </summary>
    public int GetMaxDriverContractLength() => driverContractRaces[^1];
    /// <summary>
    /// Unlike GetNumberOfContractRaces, this has no fallback, so the configured default has to be a
    /// valid position in the list.
    /// </summary>
    public int GetDefaultDriverContractLength() => driverContractRaces[defaultDriverContractLengthIndex];
}
