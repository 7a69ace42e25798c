namespace VLTShared;

/// <summary>
/// How much time the driver loses because he isn't perfect. He is faster
/// while overtaking, and slower while he lets his team-mate pass.
/// </summary>
public class DriverPerformance : PerformanceImpact
{
    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);

        var data = mCarPerformance.driverPerformance;
        var stats = mVehicle.driver.stats;
        mTimeCost = (1 - stats.overall) * data.maxOverallStatTimeCost + (1 - stats.race) * data.maxRaceStatTimeCost;

        // A driver only loses time while he lets his team-mate pass.
        // The order to do so can be active for the whole race.
        switch (mVehicle.behaviourManager.currentBehaviourType)
        {
            case AIBehaviourStateManager.Behaviour.Overtaking:
                mTimeCost -= data.overtakePerformanceTimeCost;
                break;
            case AIBehaviourStateManager.Behaviour.TeamOrder:
                mTimeCost += data.overtakePerformanceTimeCost;
                break;
        }
    }
}

/// <summary>
/// The driver's form: random good and bad laps. It changes about
/// once a lap, within the driver's range for this session.
/// </summary>
public class DriverSessionForm : PerformanceImpact
{
    private float mFormPerformance, mFocusInfluence, mDistance, mNextUpdateDistance, mSegmentDistance;
    private int mSessionForm;

    public override void RefreshDriverStatsContribution()
    {
        mFocusInfluence = SimRandomUtility.GetRandom(0f, 0.2f);
        var lap = GameUtility.MilesToMeters(mSession.eventDetails.circuit.trackLengthMiles);
        mSegmentDistance = SimRandomUtility.GetRandom(lap, 1.5f * lap);
        UpdateDriverForm();
    }

    public override void PrepareForSession()
    {
        RefreshDriverStatsContribution();
        mSessionForm = SimRandomUtility.GetRandomInc(1, 3);
    }

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);

        mDistance += mVehicle.pathController.distanceSinceLastGate;
        if (mNextUpdateDistance > mDistance) return;
        mNextUpdateDistance += mSegmentDistance;
        UpdateDriverForm();
    }

    private void UpdateDriverForm()
    {
        ClearTimeCost();
        ChooseRandomDriverForm();
        IncreaseTimeCost((1 - mFormPerformance) * mCarPerformance.driverForm.maxRaceDriverFormTimeCost);
    }

    private void ChooseRandomDriverForm()
    {
        var randomNumber = SimMathf.Clamp01(SimRandomUtility.GetRandom01() + mFocusInfluence);
        var third = randomNumber <= 0.25f ? 0 : randomNumber <= 0.75f ? 1 : 2;
        var (low, high) = (mSessionForm, third) switch
        {
            (1, 0) => (0f, 0.1f),
            (1, 1) => (0.1f, 0.25f),
            (1, _) => (0.25f, 0.5f),
            (2, 0) => (0.1f, 0.25f),
            (2, 1) => (0.25f, 0.5f),
            (2, _) => (0.5f, 0.75f),
            (3, 0) => (0.2f, 0.5f),
            (3, 1) => (0.5f, 0.8f),
            (3, _) => (0.8f, 1f),
            _ => (-1f, -1f), // not chosen yet
        };
        if (low >= 0) mFormPerformance = SimRandomUtility.GetRandom(low, high);
    }
}

/// <summary>The lap time that the car gains or loses directly from its race traits.</summary>
public class RaceTraitPerformance : PerformanceImpact
{
    public override void PrepareForSession() => UpdateLapTimeCost();

    public override void SimulationUpdate(float inDeltaTime)
    {
        base.SimulationUpdate(inDeltaTime);
        UpdateLapTimeCost();
    }

    private void UpdateLapTimeCost() =>
        mTimeCost = -mVehicle.raceTraits.GetBonusModifier(RaceTraitShared.TraitBonus.LAP_TIME);
}

/// <summary>
/// The time that a car loses because of its team. It is always 0. The class only
/// exists because each value of <see cref="SessionPerformance.Impacts"/> needs one.
/// </summary>
public class TeamPerformance : PerformanceImpact;
