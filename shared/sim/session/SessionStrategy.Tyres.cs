/*
 * Holds the tyre compounds offered to the car, builds tyre sets from them and sets how many laps
 * their performance ranges last. Start fills the compound fields and the chassis impact, which
 * GetNewTyre and UpdateTyreLife read later, so sets have to be built after it. For the starting
 * tyres, the pit plan is started, a set is picked and then fitted without a pit stop. The starting
 * fuel is set here too.
 */
namespace VLTShared;

public partial class SessionStrategy
{
    /// <summary>
    /// The defaults of these fields remain where SetOfferedTyreCompounds returns before assigning
    /// them.
    /// </summary>
    private TyreSet.Compound mFirstTyreCompound = TyreSet.Compound.Soft;
    private TyreSet.Compound mSecondTyreCompound = TyreSet.Compound.Medium;
    private TyreSet.Compound mThirdTyreCompound = TyreSet.Compound.Hard;
    private TyreSet.Compound mFourthTyreCompound = TyreSet.Compound.SuperHard;
    private TyreSet.Compound mFifthTyreCompound = TyreSet.Compound.SuperHard;
    private TyreSet.Compound mSixthTyreCompound = TyreSet.Compound.SuperHard;
    private TyreSet.Compound mSeventhTyreCompound = TyreSet.Compound.SuperHard;
    private float mTyreWearLapCountChassisImpact;

    /// <summary>All tyre compounds of the circuit, in the order of its tyre options.</summary>
    public TyreSet.Compound[] tyreCompounds =>
    [
        mFirstTyreCompound, mSecondTyreCompound, mThirdTyreCompound, mFourthTyreCompound, mFifthTyreCompound,
        mSixthTyreCompound, mSeventhTyreCompound,
    ];

    /// <summary>
    /// Without the pitting rule, only the first compound is set, and SetPlayerStartingTyres then
    /// asks for that option whatever the player chose. The casts accept any number, so a compound
    /// that doesn't exist goes unnoticed until GetNewTyre tries to build it.
    /// </summary>
    private void SetOfferedTyreCompounds()
    {
        if (mSession.eventDetails?.circuit == null) return;
        if (!mSession.raceRules.IsRuleActive(RaceRules.RuleType.Pitting))
        {
            mFirstTyreCompound = TyreSet.Compound.AllWeather;
            return;
        }
        var options = DesignData.instance.trackLayoutDesignData.TrackData.trackTyreCompoundOptions;
        mFirstTyreCompound = (TyreSet.Compound)options.firstTyreOption;
        mSecondTyreCompound = (TyreSet.Compound)options.secondTyreOption;
        mThirdTyreCompound = (TyreSet.Compound)options.thirdTyreOption;
        mFourthTyreCompound = (TyreSet.Compound)options.fourthTyreOption;
        mFifthTyreCompound = (TyreSet.Compound)options.fifthTyreOption;
        mSixthTyreCompound = (TyreSet.Compound)options.sixthTyreOption;
        mSeventhTyreCompound = (TyreSet.Compound)options.seventhTyreOption;
    }

    /// <exception cref="InvalidDataException">
    /// The circuit layout offers a tyre compound that does not exist.
    /// </exception>
    public TyreSet GetNewTyre(TyreOption inOption, Driver? inDriver = null)
    {
        var compound = new OfferedTyreCompounds(mFirstTyreCompound, mSecondTyreCompound, mThirdTyreCompound,
            mSession.raceRules.tyreCompoundsAvailable)[inOption];
        var tyres = TyreSet.CreateTyreSet(compound) ??
            throw new InvalidDataException(
                $"The track layout offers tyre compound {(int)compound}, which does not exist.");
        // UpdateTyreLife looks up its design data by this option, so it has to be set before that
        // call.
        tyres.tyreOption = inOption;
        tyres.Start(mVehicle);
        UpdateTyreLife(tyres);
        return tyres;
    }

    /// <summary>
    /// Intermediates and wets are the same at every circuit. An option without its own case, such
    /// as AutoPick, gives SuperSoft.
    /// </summary>
    public TyreSet.Compound GetTyreCompound(TyreOption inOption) => inOption switch
    {
        TyreOption.First => mFirstTyreCompound,
        TyreOption.Second => mSecondTyreCompound,
        TyreOption.Third => mThirdTyreCompound,
        TyreOption.Intermediates => TyreSet.Compound.Intermediate,
        TyreOption.Wets => TyreSet.Compound.Wet,
        _ => TyreSet.Compound.SuperSoft,
    };

    public static TyreSet.Tread GetRecommendedTreadRightNow(RacingVehicle inVehicle) =>
        inVehicle.strategy.pitPlan.GetBestTreadForLaps(inVehicle.strategy.mSession.lap, 3);

    public void SetAITyresToStartOn()
    {
        mPitPlan.Start(mVehicle);
        FitTyresImmediately(mPitPlan.GetStartingStintTyres());
    }

    /// <summary>
    /// Sets the tyres for the start. If the player hasn't chosen any, they are chosen as for computer teams.
    /// </summary>
    public void SetPlayerStartingTyres()
    {
        // The plan is started even if the player has chosen his tyres, because OnExitPitlane
        // advances it for his car too.
        mPitPlan.Start(mVehicle);
        var option = mSession.raceRules.IsRuleActive(RaceRules.RuleType.Pitting)
            ? mVehicle.player.GetTeam().GetStartingOptionForCarId(mVehicle.carID)
            : TyreOption.First;
        FitTyresImmediately(option == TyreOption.AutoPick ? mPitPlan.GetStartingStintTyres() : GetNewTyre(option));
    }

    private void FitTyresImmediately(TyreSet inTyres)
    {
        mVehicle.setup.SetTargetTyres(inTyres);
        mVehicle.setup.InstantlyChangeTyres();
    }

    public void SetStartingFuel()
    {
        var fuel = mVehicle.performance.fuel;
        // The bonus is rounded down to whole laps: with a capacity of 10 and a bonus of 2.7, the
        // level asked for is 12 laps, while the capacity passed with it stays 10.
        var extra = SimMathf.FloorToInt(mVehicle.raceTraits.GetBonusModifier(RaceTraitShared.TraitBonus.STARTING_FUEL));
        fuel.SetFuelLevel(fuel.fuelTankLapCountCapacity + extra, fuel.fuelTankLapCountCapacity);
    }

    /// <summary>
    /// Sets how many laps longer or shorter the tyres last because of the car's chassis: up to one lap.
    /// </summary>
    public void SetChassisTyreImpact()
    {
        var data = DesignData.instance.carChassis;
        var neutralTyreSavingRating = data.neutralTyreRatingInChampionship;
        var tyreSavingRating = mVehicle.car.GetStat(Car.Stat.TyreWearEfficiency);
        // A rating equal to the neutral one takes the second branch. UpdateTyreLife adds the
        // result to the medium range only, so a change here reaches a tyre set when that method
        // next runs for it.
        mTyreWearLapCountChassisImpact = tyreSavingRating > neutralTyreSavingRating
            ? SimMathf.Lerp(0, data.tyreWearLapCountIncrease,
                SimMathf.NormaliseValue(tyreSavingRating, 1, neutralTyreSavingRating))
            : SimMathf.Lerp(-data.tyreWearLapCountDecrease, 0,
                SimMathf.NormaliseValue(tyreSavingRating, neutralTyreSavingRating, 0));
    }

    /// <summary>
    /// Weather that is too hot costs as much as weather that is too cold. With an optimum of 30, a
    /// temperature of 42, a limit of 10 and 0.2 laps per degree, the distance of 12 is cut to 10
    /// and the cost is 2 laps.
    /// </summary>
    public float CalculateLapCostTemperature(TyreSet.Compound inCompound)
    {
        var data = DesignDataManager.GetCompoundData(inCompound);
        var distance = Math.Abs(data.optimalTemperature - mSession.currentSessionWeather.temperature);
        return SimMathf.Clamp(distance, 0, data.maxTemperatureChange) * data.lapsLostPerDegree;
    }

    public void UpdateTyreLife(TyreSet inTyres, Driver? inDriver = null)
    {
        var data = DesignDataManager.GetTyrePerformanceData(inTyres.tyreOption);
        // Temperature shortens only this range. The lower bound of 0 keeps a cost above the lap
        // count from giving a negative length.
        Set(inTyres.highPerformanceRange, data.highPerformanceTimeCost,
            Math.Max(0, data.highPerformanceLapCount - CalculateLapCostTemperature(inTyres.GetCompound())));
        Set(inTyres.mediumPerformanceRange, data.mediumPerformanceTimeCost,
            mTyreWearLapCountChassisImpact + data.mediumPerformanceLapCount);
        Set(inTyres.lowPerformanceRange, data.lowPerformanceTimeCost, data.lowPerformanceLapCount);

        static void Set(TyreSetPerformanceRange performanceRange, float inSecondsLostPerLap, float inLaps)
        {
            performanceRange.SetMaxLaps(inLaps);
            performanceRange.SetTimeCost(inSecondsLostPerLap);
        }
    }
}
