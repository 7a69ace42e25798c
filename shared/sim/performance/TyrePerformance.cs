/*
 * Wears the fitted tyres by the distance driven, then rebuilds their time cost from four parts:
 * the wear range, fully worn tyres, the wrong tread for the water, and temperature.
 * SessionPerformance updates these impacts and adds their costs to those of the other impacts. The
 * grip curve behind the tread cost is static, so that TreadCosts can compare treads that aren't
 * fitted. WaterOnTrackPerformance adds a separate cost that depends on the water alone.
 */
namespace VLTShared;

/// <summary>
/// Calculates the wear of the car's tyres, and the time lost by wear, wrong tread and track temperature.
/// </summary>
public class TyrePerformance : PerformanceImpact
{
    private SessionWeatherDetails mWeatherDetails = null!;
    private TyreDesignData mTyreDesignData = null!;

    public override void Start(RacingVehicle inVehicle)
    {
        base.Start(inVehicle);
        mTyreDesignData = DesignData.instance.tyreData;
        mWeatherDetails = mSession.currentSessionWeather;
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        // The parts below are added up, so the cost of the previous update has to go first.
        ClearTimeCost();

        var tyres = mVehicle.setup.tyreSet;
        var traits = mVehicle.raceTraits;
        // Wear comes before the costs, so that they already reflect the new condition. In the pit
        // lane area or with NO_TYRE_WEAR only the wear is skipped; the costs still apply.
        if (!mVehicle.pathState.IsInPitlaneArea() && !traits.GetBonusEnabled(RaceTraitShared.TraitBonus.NO_TYRE_WEAR))
            tyres.ApplyTyreWear(CalculateTyreWear(mVehicle.pathController.distanceSinceLastGate, tyres));

        // The bonuses are percentages that add up: 10 for all tyres and 5 for treaded ones leave
        // 85% of the range's cost. Above 100 the factor stays 0, so that worn tyres never become a
        // gain. The other three costs aren't reduced.
        var tyreTimeLossReductionPercent = traits.GetBonusModifier(RaceTraitShared.TraitBonus.TYRE_PERF);
        if (tyres.GetTread() != TyreSet.Tread.Slick)
            tyreTimeLossReductionPercent += traits.GetBonusModifier(RaceTraitShared.TraitBonus.TREADED_TYRE_PERF);
        IncreaseTimeCost(Math.Max(0, 1 - tyreTimeLossReductionPercent / 100) * tyres.GetTimeCost());

        var condition = tyres.GetCondition();
        if (SimMathf.ApproximatelyZero(condition))
        {
            // Comes on top of the cost of the last range, which already applies at this condition.
            IncreaseTimeCost(tyres.GetCliffConditionTimeCost());
            SetIsExperiencingCriticalIssue(true);
        }

        var grip = GetCurrentPerformanceForSurfaceWater();
        // Grip 0.75 and a tread cost of 8 s, for example, add 2 s. Full grip adds nothing.
        IncreaseTimeCost((1 - grip) * tyres.GetWrongTreadForWaterLevelTimeCost());
        IncreaseTimeCost(tyres.GetTemperatureTimeCost());
        mVehicle.analytics?.OnTyreCondition(condition, grip);
    }

    /// <summary>
    /// Converts a driven distance to tyre wear, which is also measured in
    /// metres. With careful driving, the wear is less than the driven distance.
    /// </summary>
    public float CalculateTyreWear(float inDistance, TyreSet inTyreSet)
    {
        // All influences are factors on the distance, so they combine in any order. 1000 m with a
        // style factor of 1, a smoothness factor of 0.9, a safety car and a TYRE_WEAR bonus of 10
        // give 1000 * 0.9 * 0.5 * 0.9 = 405 m of wear.
        var wear = inDistance * mVehicle.performance.drivingStyle.GetTyreWearRateImpact() * SimMathf.Lerp(
            mTyreDesignData.lowRatingDriverSmoothnessTyreWear, mTyreDesignData.highRatingDriverSmoothnessTyreWear,
            mVehicle.driver.stats.smoothness);
        if (mSession.isSafetyCarFlag) wear *= 0.5f;
        if (mVehicle.raceTraits is { } traits)
            wear *= 1 - traits.GetBonusModifier(RaceTraitShared.TraitBonus.TYRE_WEAR) / 100;
        if (mVehicle.ERSController.isInExperimentalHybrid) wear *= mERSDesignData.experimentalHybridModeTyreModifier;
        if (mVehicle.ERSController.isInDefenceMode) wear *= 0.1f;
        return wear;
    }

    public float GetCurrentPerformanceForSurfaceWater() =>
        GetPerformanceForSurfaceWater(
            mVehicle.setup.tyreSet.GetTread(), mWeatherDetails.GetNormalizedTrackWater(), mTyreDesignData);

    /// <summary>
    /// A tread's grip on a wet track, from 0 to 1. Each tread has a range of track water
    /// in which its grip is full. Outside this range, the grip falls gradually to 0.
    /// </summary>
    public static float GetPerformanceForSurfaceWater(TyreSet.Tread inTread, float inSurfaceWater) =>
        GetPerformanceForSurfaceWater(inTread, inSurfaceWater, DesignData.instance.tyreData);

    /// <summary>
    /// The four points must ascend. With 0.1, 0.3, 0.6 and 0.8, water of 0.2 is halfway up the
    /// rising side and gives 0.5, 0.4 gives 1, 0.7 gives 0.5 again, and 0.9 gives 0.
    /// </summary>
    private static float GetPerformanceForSurfaceWater(TyreSet.Tread inTread, float inSurfaceWater, TyreDesignData data)
    {
        var (minWaterForAnyGrip, minWaterForFullGrip, maxWaterForFullGrip, maxWaterForAnyGrip) = inTread switch
        {
            TyreSet.Tread.LightTread => (data.lightTreadSurfaceWaterRangeCurvePoint1,
                data.lightTreadSurfaceWaterRangeCurvePoint2,
                data.lightTreadSurfaceWaterRangeCurvePoint3, data.lightTreadSurfaceWaterRangeCurvePoint4),
            TyreSet.Tread.HeavyTread => (data.heavyTreadSurfaceWaterRangeCurvePoint1,
                data.heavyTreadSurfaceWaterRangeCurvePoint2,
                data.heavyTreadSurfaceWaterRangeCurvePoint3, data.heavyTreadSurfaceWaterRangeCurvePoint4),
            _ => (data.slickTreadSurfaceWaterRangeCurvePoint1, data.slickTreadSurfaceWaterRangeCurvePoint2,
                data.slickTreadSurfaceWaterRangeCurvePoint3, data.slickTreadSurfaceWaterRangeCurvePoint4),
        };
        var water = SimMathf.Clamp01(inSurfaceWater);
        // Tested first, because the sides include their end points too. A tread whose first two
        // points are both 0 therefore has full grip on a dry track instead of reaching the check
        // against division by zero.
        if (water >= minWaterForFullGrip && water <= maxWaterForFullGrip) return 1;
        if (water >= minWaterForAnyGrip && water <= minWaterForFullGrip)
            return SimMathf.ApproximatelyZero(minWaterForFullGrip - minWaterForAnyGrip)
                ? 0
                : SimMathf.Clamp01((water - minWaterForAnyGrip) / (minWaterForFullGrip - minWaterForAnyGrip));
        if (water >= maxWaterForFullGrip && water <= maxWaterForAnyGrip)
            return SimMathf.ApproximatelyZero(maxWaterForAnyGrip - maxWaterForFullGrip)
                ? 0
                : SimMathf.Clamp01(1 - (water - maxWaterForFullGrip) / (maxWaterForAnyGrip - maxWaterForFullGrip));
        return 0;
    }

    /// <summary>The best tread for the next three laps.</summary>
    public TyreSet.Tread GetTreadWithLeastTimeCost() => WrongTreadTimeLosses.GetBestTreadForLaps(
        Math.Min(3, mSession.GetLapsRemaining()), mSession.GetNormalizedSessionTime(), mSession.lapCount,
        mWeatherDetails.GetNormalizedTrackWaterAtNormalizedTime);
}

/// <summary>The time lost on a wet track, whatever the tyres.</summary>
public class WaterOnTrackPerformance : PerformanceImpact
{
    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        // The easing makes a little water cheap and the middle of the scale steep: water of 0.25
        // costs an eighth of the maximum, 0.5 costs half.
        mTimeCost = mCarPerformance.trackWater.maxWetTrackTimeCost *
            SimEasingUtility.InOutQuad(0, 1, mSession.currentSessionWeather.GetNormalizedTrackWater());
    }
}
