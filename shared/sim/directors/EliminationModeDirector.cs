namespace VLTShared;

/// <summary>Eliminates the last cars of the race lap by lap, until a quarter of the field is left.</summary>
public class EliminationModeDirector
{
    private short[]? mEliminationLapThreshold;
    private readonly List<short> mVehiclesEliminated = [];
    private bool mActive;
    private int mRemainingCarCount;
    private SessionManager mSession = null!;
    private EliminationModeRegularData? mEliminatedVehiclesMessage;

    /// <summary>
    /// How many cars are left after each lap; -1 for laps without an elimination. Null in other game modes.
    /// </summary>
    public IReadOnlyList<short>? eliminationLapThreshold => mEliminationLapThreshold;

    public void OnSessionStarting()
    {
        mSession = RaceManager.instance.sessionManager;
        if (!mSession.raceRules.IsRuleActive(RaceRules.RuleType.Elimination)) return;
        if (mSession.endCondition == SessionManager.EndCondition.Time)
        {
            Debug.LogError("[EliminationModeDirector] Can't activate Elimination Mode in Timed Races");
            return;
        }
        mActive = true;
        CalculateEliminationLapsThreshold();
    }

    public void CalculateEliminationLapsThreshold() =>
        mEliminationLapThreshold = GetRemainingCarCountsByLap(mSession.standings.Count, mSession.lapCount);

    /// <summary>
    /// Calculates how many cars are left after each lap; -1 for the first and the last lap, on which no
    /// car is eliminated. Each lap between them eliminates the same small number of cars. The second to
    /// last lap eliminates more if necessary, so that only a quarter of the cars finish the race.
    /// </summary>
    public static short[] GetRemainingCarCountsByLap(int carCount, int inLaps)
    {
        var survivorCount = SimMathf.FloorToInt(0.25f * carCount);
        var totalEliminationCount = carCount - survivorCount;
        var eliminationLapCount = Math.Max(inLaps - 2, 1);

        var group = 1;
        while (DivideRoundingUp(totalEliminationCount, group) > eliminationLapCount)
        {
            group++;
            if (group > eliminationLapCount) break;
        }
        var eliminationsPerLap =
            Math.Max(DivideRoundingUp(DivideRoundingUp(totalEliminationCount, group), eliminationLapCount), 1);

        var remainingCarCounts = new short[inLaps];
        Array.Fill(remainingCarCounts, (short)-1);
        var eliminatedCount = 0;
        for (var lap = 1; lap <= inLaps - 2; lap++)
        {
            eliminatedCount = lap == inLaps - 2
                ? totalEliminationCount
                : Math.Min(eliminatedCount + eliminationsPerLap, totalEliminationCount);
            remainingCarCounts[lap] = (short)(carCount - eliminatedCount);
        }
        return remainingCarCounts;

        static int DivideRoundingUp(int inValue, int inDivisor) => (inValue + inDivisor - 1) / inDivisor;
    }

    /// <summary>
    /// Call when a car has completed a lap. Eliminates the last cars of the race as soon as it
    /// is clear who they are. For example, 18 cars may stay in the race after this lap: when
    /// the 17th car completes it, the next car stays, too, and all cars behind that are out.
    /// </summary>
    public void TryEliminateVehicles(int inStandingsPosition, int inLap)
    {
        if (!mActive || inLap < 0 || inLap >= mEliminationLapThreshold!.Length) return;

        if (mEliminationLapThreshold[inLap] == inStandingsPosition + 1) mRemainingCarCount = inStandingsPosition + 1;
    }

    /// <summary>
    /// Eliminates the cars that are too far back to stay in the race.
    /// Call after all cars have moved, otherwise their order is wrong.
    /// </summary>
    public void SimulationUpdate()
    {
        if (mRemainingCarCount == 0) return;

        // Update the standings first: they can be a second old, and
        // cars can still overtake each other on the finish line.
        StandingsUpdater.UpdateStandings();
        mSession.InformVehiclesOfTheirStandings();
        for (var i = mSession.standings.Count - 1; i >= mRemainingCarCount; i--)
        {
            // Cars that have retired don't count as eliminated.
            if (!mSession.standings[i].behaviourManager.isOutOfRace) EliminateVehicle(mSession.standings[i]);
        }
        mRemainingCarCount = 0;
    }

    public void EliminateVehicle(RacingVehicle inVehicle)
    {
        if (!mActive) return;

        if (!mVehiclesEliminated.Contains((short)inVehicle.id)) mVehiclesEliminated.Add((short)inVehicle.id);
        var lap = inVehicle.timer.lap;
        Debug.LogFormat("Eliminated driver: {0} who is in position {1} and in lap {2} - threshhold - {3}",
            inVehicle.driver.name, inVehicle.standingsPosition, lap,
            lap < mEliminationLapThreshold!.Length ? mEliminationLapThreshold[lap] : -1);

        inVehicle.strategy.RemoveQueuedOrder();
        inVehicle.strategy.SetToNoActionRequired();
        inVehicle.pathState.ChangeState(PathStateManager.StateType.Garage);
        inVehicle.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.Eliminated);
        inVehicle.performance.carCondition.SetIsExperiencingCriticalIssue(true);
    }

    public GameModeSetupData? TryGetSetupData() => mEliminationLapThreshold == null
        ? null
        : new EliminationModeSetupData { eliminationLapThreshold = mEliminationLapThreshold };

    /// <summary>
    /// The mode's data for the players' games. Always the same object, because this is called in every step.
    /// </summary>
    public GameModeRegularData? TryGetRegularData() => mEliminationLapThreshold == null
        ? null
        : mEliminatedVehiclesMessage ??= new EliminationModeRegularData { vehicleIdsEliminated = mVehiclesEliminated };
}
