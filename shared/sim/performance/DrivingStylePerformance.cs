/*
 * Turns the chosen driving style into a time cost and a tyre wear rate. PrepareForSession must run
 * first: it records which styles the race traits allow and loads the figures for the current
 * style. After that, SetDrivingStyle swaps style and figures together, and SimulationUpdate
 * derives the time cost from them in each step. For computer-driven cars, SetRacingAIDrivingStyle
 * picks a style from tyre life and passes it through the same check.
 */
namespace VLTShared;

/// <summary>
/// The effect of the driving style: the harder the driver pushes, the faster the car and the higher its tyre wear.
/// </summary>
public class DrivingStylePerformance : PerformanceImpact
{
    private DrivingStyle mMode = DrivingStyle.Neutral;
    /// <summary>
    /// At 1 the style costs no time, at 0 the full maxDrivingStyleTimeCost. This and mTyreWearRate
    /// belong to mMode, so change all three together.
    /// </summary>
    private float mDriverStylePerformance;
    private float mTyreWearRate = 1;
    /// <summary>
    /// Indexed by the style's numeric value. All false until PrepareForSession, so SetDrivingStyle
    /// has no effect before then.
    /// </summary>
    private readonly bool[] mIsDrivingStyleEnabled = new bool[(int)DrivingStyle.Count];
    private float mTrackLength;

    public DrivingStyle mode => mMode;

    public override void PrepareForSession()
    {
        for (var style = DrivingStyle.Attack; style < DrivingStyle.Count; style++)
            mIsDrivingStyleEnabled[(int)style] = CanSetDrivingStyle(style);
        // Needed even if the style hasn't changed, since the fields' initial values don't come
        // from the design data.
        GetPerformanceForDrivingStyle(mMode, out mDriverStylePerformance, out mTyreWearRate);
        mTrackLength = mSession.circuit.GetTrackPath().data.length;
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        // Assigned, not added, so the cost doesn't build up over steps. With a performance of 0.75
        // and a maximum of 2, it is 0.5.
        mTimeCost = (1 - mDriverStylePerformance) * mCarPerformance.drivingStyle.maxDrivingStyleTimeCost;
    }

    /// <summary>
    /// A super style replaces its ordinary one: with SUPER_ATTACK, SuperAttack is allowed and
    /// Attack isn't.
    /// </summary>
    public bool CanSetDrivingStyle(DrivingStyle inStyle)
    {
        var traits = mVehicle.raceTraits;
        return inStyle switch
        {
            DrivingStyle.Attack => !traits.GetBonusEnabled(RaceTraitShared.TraitBonus.SUPER_ATTACK),
            DrivingStyle.Neutral => true,
            DrivingStyle.Conserve => !traits.GetBonusEnabled(RaceTraitShared.TraitBonus.SUPER_CONSERVE),
            DrivingStyle.SuperAttack => traits.GetBonusEnabled(RaceTraitShared.TraitBonus.SUPER_ATTACK),
            DrivingStyle.SuperConserve => traits.GetBonusEnabled(RaceTraitShared.TraitBonus.SUPER_CONSERVE),
            _ => false,
        };
    }

    public void GetPerformanceForDrivingStyle(DrivingStyle inStyle, out float outPerformance, out float outTyreWearRate)
    {
        var data = mCarPerformance.drivingStyle;
        (outPerformance, outTyreWearRate) = inStyle switch
        {
            DrivingStyle.SuperAttack => (data.superAttackPerformance, data.superAttackTyreWearRate),
            DrivingStyle.Attack => (data.attackPerformance, data.attackTyreWearRate),
            DrivingStyle.Neutral => (data.neutralPerformance, data.neutralTyreWearRate),
            DrivingStyle.Conserve => (data.conservePerformance, data.conserveTyreWearRate),
            DrivingStyle.SuperConserve => (data.superConservePerformance, data.superConserveTyreWearRate),
            _ => (0, 0),
        };
    }

    public float GetTyreWearRate(DrivingStyle inStyle)
    {
        GetPerformanceForDrivingStyle(inStyle, out _, out var tyreWearRate);
        return tyreWearRate;
    }

    public float GetTyreWearRateImpact() => mTyreWearRate;

    public void SetDrivingStyle(DrivingStyle inStyle)
    {
        // Leaving early for an unchanged style also keeps analytics from recording it again.
        if (inStyle == mMode || !IsEnabled(inStyle)) return;
        mMode = inStyle;
        GetPerformanceForDrivingStyle(inStyle, out mDriverStylePerformance, out mTyreWearRate);
        mVehicle.analytics?.OnDrivingStyle(inStyle);
    }

    /// <summary>
    /// The range tests come first so that an invalid value gives false instead of an index error.
    /// </summary>
    private bool IsEnabled(DrivingStyle inStyle) =>
        (int)inStyle >= 0 && inStyle < DrivingStyle.Count && mIsDrivingStyleEnabled[(int)inStyle];

    public DrivingStyle GetHighestDrivingStyle() =>
        IsEnabled(DrivingStyle.SuperAttack) ? DrivingStyle.SuperAttack : DrivingStyle.Attack;

    public DrivingStyle GetLowestDrivingStyle() =>
        IsEnabled(DrivingStyle.SuperConserve) ? DrivingStyle.SuperConserve : DrivingStyle.Conserve;

    public void SetRacingAIDrivingStyle() => SetDrivingStyle(ChooseRacingAIDrivingStyle());

    /// <summary>
    /// Chooses a computer-driven car's driving style, by how long its tyres
    /// last compared with the distance to the next stop or the end of the race.
    /// </summary>
    private DrivingStyle ChooseRacingAIDrivingStyle()
    {
        var tyres = mVehicle.setup.tyreSet;
        var condition = tyres.GetCondition();
        // Worn-out tyres have no life left to save.
        if (condition < 0 || SimMathf.ApproximatelyZero(condition)) return DrivingStyle.Attack;

        // Keeps a 5% margin on the estimate.
        var tyreDistanceLeft = tyres.GetTyreDistanceIncludingEstimatedWearRate() * 0.95f;
        var remainingLapShare = 1 - mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track);
        // A quarter into a 5000 m lap with 3 laps until the stop: 5000 * (0.75 + 3) = 18750 m.
        var distanceToPitStop = mTrackLength * (remainingLapShare + mVehicle.strategy.pitPlan.GetLapsUntilNextStop());
        var distanceToFinish = mTrackLength * (remainingLapShare + 1 + mSession.lapCount - mSession.lap);
        var distanceToPitStopOrFinish = Math.Min(distanceToPitStop, distanceToFinish);

        // The order of these tests matters. With 10000 m to cover, tyres good for under 9000 m
        // mean Conserve, unless their condition is still at least 0.9, and over 15000 m means the
        // highest style.
        if (condition < 0.9f && tyreDistanceLeft < 0.9f * distanceToPitStopOrFinish) return DrivingStyle.Conserve;
        if (tyreDistanceLeft > 1.5f * distanceToPitStopOrFinish) return GetHighestDrivingStyle();
        // Drawn afresh on each call, so repeated calls can switch styles although nothing else has
        // changed.
        if (condition > 0.25f)
            return SimRandomUtility.GetRandom01() < 0.3f ? GetHighestDrivingStyle() : DrivingStyle.Neutral;
        // Reached only at a condition of 0.25 or less, where tyres below 90% of the distance have
        // already led to Conserve. This extends that to 100%.
        return tyreDistanceLeft < distanceToPitStopOrFinish ? DrivingStyle.Conserve : DrivingStyle.Neutral;
    }
}
