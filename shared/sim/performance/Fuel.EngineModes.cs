namespace VLTShared;

public partial class Fuel
{
    public static readonly EngineMode[] startingModePriority =
        [.. EngineModeRules.InStartingOrder.Select(rules => rules.Mode)];

    private EngineMode mEngineMode = EngineMode.Medium;
    private float mEnginePerformance;
    private float mEngineModeFuelBurnRate = 1;
    private bool mIsEngineModeLocked;
    private readonly float mMechanicBonus = 1;
    public readonly bool[] isEngineModeUnlocked = new bool[(int)EngineMode.Count];
    private EngineMode mBestFuelSavingMode = EngineMode.Count;

    public EngineMode engineMode => mEngineMode;
    public bool isEngineModeLocked => mIsEngineModeLocked;

    /// <summary>The balancing values of the current engine mode, such as its burn rate.</summary>
    public EngineModeData engineModeData { get; private set; } = new();

    private void UnlockEngineModes()
    {
        var team = mVehicle.driver.GetTeam();
        foreach (var mode in (mVehicle.carID == 0 ? team.car1Stats : team.car2Stats).EM)
            if ((int)mode is >= 0 and < (int)EngineMode.Count)
                isEngineModeUnlocked[(int)mode] = true;

        // If no engine mode is unlocked, unlocks the medium one, because every car needs at least one.
        if (Array.IndexOf(isEngineModeUnlocked, true) < 0) isEngineModeUnlocked[(int)EngineMode.Medium] = true;

        foreach (var mode in startingModePriority)
        {
            if (!isEngineModeUnlocked[(int)mode]) continue;
            SetEngineMode(mode, true);
            break;
        }
        mBestFuelSavingMode = GetBestEngineModeForFuelRecovery();
    }

    public void SetEngineMode(EngineMode inEngineMode, bool inForceChange)
    {
        if (!inForceChange && (inEngineMode == mEngineMode || !IsUnlocked(inEngineMode))) return;
        if (mFuelDesignData.engineModes.GetEngineModeData(inEngineMode) is not { } data) return;

        mEngineMode = inEngineMode;
        engineModeData = data;
        mEngineModeFuelBurnRate = data.fuelBurnRate;
        mEnginePerformance = data.performance;
        UpdateLapTimeCostOfEngineMode();
        mVehicle.analytics?.OnEngineMode(inEngineMode);
    }

    private bool IsUnlocked(EngineMode inEngineMode) =>
        (int)inEngineMode is >= 0 and < (int)EngineMode.Count && isEngineModeUnlocked[(int)inEngineMode];

    private void UpdateLapTimeCostOfEngineMode()
    {
        ClearTimeCost();
        // A car that is more than three laps short of fuel gets no benefit from stronger engine modes.
        if (GetTargetFuelLapDelta(1) < -3) mEnginePerformance = mFuelDesignData.engineModes.medium.performance;
        IncreaseTimeCost((1 - mEnginePerformance) * mFuelDesignData.maxEngineModeTimeCost);
    }

    /// <summary>
    /// Locks the car in its most economical engine mode while the fuel wouldn't last to the end even in that mode.
    /// </summary>
    private void UpdateEngineModeLock()
    {
        if (mSession.sessionType != SessionDetails.SessionType.Race || mVehicle.timer.lap < 1) return;

        if (IsAtPointOfNoReturn())
        {
            if (mIsEngineModeLocked && mEngineMode == mBestFuelSavingMode) return;
            SetEngineMode(mBestFuelSavingMode, false);
            mIsEngineModeLocked = true;
        }
        else
        {
            mIsEngineModeLocked = false;
        }
    }

    public float GetFuelBurnRate()
    {
        var ersController = mVehicle.ERSController;
        if (ersController.isInExperimentalHybrid) return 0;
        return Math.Max(ApplyFuelSavings((mEngineModeFuelBurnRate - mBurnRateReduction) * mMechanicBonus), 0);
    }

    public float GetFuelBurnRate(EngineMode inEngineMode)
    {
        if (mVehicle.ERSController.isInExperimentalHybrid) return 0;
        var burnRateFactor = mFuelDesignData.engineModes.GetEngineModeData(inEngineMode)?.fuelBurnRate ?? 1;
        return Math.Max(ApplyFuelSavings(burnRateFactor - mBurnRateReduction), 0.01f);
    }

    private float ApplyFuelSavings(float inBurnRate)
    {
        if (mVehicle.ERSController.isInHybridMode &&
            mVehicle.pathController.currentPathType == PathController.PathType.Track)
            inBurnRate = Math.Max(0, inBurnRate - mERSDesignData.hybridModeFuelSave);
        if (mVehicle.raceTraits is { } traits)
            inBurnRate *= 1 - traits.GetBonusModifier(RaceTraitShared.TraitBonus.FUEL_BURN_RATE) / 100;
        return inBurnRate;
    }

    public EngineMode GetBestEngineModeForFuelRecovery() => ChooseEngineMode(burnRateFactor => -burnRateFactor);

    public EngineMode GetHighestEngineMode() => ChooseEngineMode(burnRateFactor => burnRateFactor);

    public EngineMode GetMediumMode() => ChooseEngineMode(burnRateFactor => -Math.Abs(burnRateFactor - 1));

    /// <summary>
    /// The unlocked engine mode whose burn rate has the highest score; the first one if several have it.
    /// </summary>
    private EngineMode ChooseEngineMode(Func<float, float> getBurnRateScore)
    {
        var (best, bestScore) = (EngineMode.Count, 0f);
        for (var mode = EngineMode.SuperOvertake; mode < EngineMode.Count; mode++)
        {
            if (!isEngineModeUnlocked[(int)mode]) continue;
            var score = getBurnRateScore(GetFuelBurnRate(mode));
            if (best == EngineMode.Count || score > bestScore)
            {
                best = mode;
                bestScore = score;
            }
        }
        return best;
    }

    public void SetRacingAIEngineMode()
    {
        if (ChooseRacingAIEngineMode() is { } mode) SetEngineMode(mode, false);
    }

    /// <summary>Chooses the engine mode of a computer-driven car in the race; null to keep the current one.</summary>
    private EngineMode? ChooseRacingAIEngineMode()
    {
        var remainingRaceShare = SimMathf.Clamp01(1 - mVehicle.pathController.GetRaceDistanceTraveled01());
        var level = GetNormalisedFuelLevel();
        // How much fuel will be left at the end of the race, in laps; negative if it won't last. In the last fifth of a
        // race with refuelling, this is a share of the race distance instead, although the limits below are the same.
        var fuelMargin = mIsRefuellingAllowed && remainingRaceShare < 0.2f
            ? level * mSession.raceRules.GetFuelTankSize01() - remainingRaceShare
            : GetTargetFuelLapDelta(1);

        var raceDistance = GameUtility.MilesToMeters(mSession.eventDetails.circuit.trackLengthMiles)
            * mSession.lapCount;
        if ((remainingRaceShare < 0.1f && mFuelLapDistance > remainingRaceShare * raceDistance + 1000) ||
            mVehicle.raceTraits.GetBonusEnabled(RaceTraitShared.TraitBonus.NO_FUEL_USE))
            return GetHighestEngineMode();

        if (level < 0.25f && fuelMargin <= 0) return GetBestEngineModeForFuelRecovery();

        if (level > 0.5f)
        {
            if (fuelMargin > -0.25f && HasRivalNearby()) return GetHighestEngineMode();
            if (fuelMargin < -0.25f) return GetMediumMode();
            var requiredMargin = level > 0.6f ? 0.75f : 1.5f;
            return fuelMargin > requiredMargin ? GetHighestEngineMode() : null;
        }

        if (level < 0.1f) return GetMediumMode();
        if (fuelMargin <= 0) return fuelMargin < -0.5f ? GetBestEngineModeForFuelRecovery() : GetMediumMode();
        return fuelMargin > 0.2f ? GetHighestEngineMode() : null;
    }

    private bool HasRivalNearby() =>
        (mVehicle.standingsPosition != 1 && mVehicle.timer.gapToAhead < 1.25f) || mVehicle.timer.gapToBehind < 0.8f;
}
