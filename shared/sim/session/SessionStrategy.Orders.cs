namespace VLTShared;

/// <summary>The expected times of an ordered pit stop in seconds, and what will be fitted, for the reply to the player.</summary>
public readonly record struct PitOrderReply(
    float TotalTime, float TyreTime, float RepairTime, TyreSet.Compound Compound, float TargetFuel01)
{
    public float FuelTime => 0;     // Refuelling runs beside the other work.
}

// Carries out players' orders. The caller has to check whether the player owns the car.
public partial class SessionStrategy
{
    /// <summary>How many gates before the pit-lane entry a stop can last be cancelled, so that the car can still stay on the track.</summary>
    private const int CancelGates = 15;

    /// <summary>For how many race seconds after a player's return his game may still repeat orders that hadn't arrived.</summary>
    private const float RepeatsOrders = 12;

    private (EngineMode Engine, DrivingStyle Style, ERSController.Mode Energy, int Stops)? mOwnOrders;
    private float mServedUntil;

    /// <summary>Whether the car has stopped while its player was away, so that a pit order that arrives now was given before that stop.</summary>
    public bool IsServedMeanwhile => mVehicle.timer.sessionTime < mServedUntil;

    /// <summary>
    /// Whether a car can still stop at the end of this lap. Not at the end of its last lap: it would finish before
    /// the stop, or the pits would be closed because the winner has finished. Lapped cars drive fewer laps.
    /// </summary>
    /// <param name="inLap">The lap at whose end the car would stop.</param>
    public static bool IsTimeToPit(int inLap, int inLapCount, int inLapsBehindLeader) => inLap < inLapCount - inLapsBehindLeader;

    /// <summary>Whether the car can still stop: it is on its way in, or will pass the pit entry in time.</summary>
    public bool IsStopLeft => IsGoingToPit() || IsTimeToPit(mVehicle.timer.lap + (HasPassedPits ? 2 : 1), mSession.lapCount, mVehicle.GetLapsBehindLeader());

    private bool HasPassedPits => mVehicle.timer.hasCrossedStartLine && mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track) >= mSession.circuit.lastPitCall01;

    public static bool IsTimeToCancelPit(int gate, int entryGate) => gate < entryGate - CancelGates;

    /// <summary>Orders the work for the next stop, and calls the car in unless it is already on its way.</summary>
    /// <param name="inTargetFuel">How much fuel to fill up to, in laps. Ignored without <paramref name="inChangeFuel"/>.</param>
    public PitOrderReply OrderPit(
        bool inChangeTyre, TyreOption inTyreOption, bool inFixCarCondition, bool inChangeFuel, float inTargetFuel)
    {
        var setup = mVehicle.setup;
        if (setup.state != SessionSetup.State.ChangingSetup)
        {
            setup.ResetChanges();
            if (inChangeTyre) setup.SetTargetTyres(GetNewTyre(inTyreOption));
            setup.SetTargetCarRepair(inFixCarCondition);
            if (inChangeFuel) setup.SetTargetFuelLevel(SimMathf.RoundToInt(inTargetFuel));
            if (IsGoingToPit()) setup.OnPitWorkChanged();
            else Pit();
        }

        return new PitOrderReply(setup.GetCachedTotalTimeImpact(), setup.GetTyreTimeImpact(), setup.GetRepairTimeImpact(),
            setup.targetSetup.tyreSet.GetCompound(), setup.GetNormalisedTargetFuelLevel());
    }

    /// <summary>Whether the stop was cancelled. Within the last gates before the pit-lane entry it is too late, and nothing happens.</summary>
    public bool OrderCancelPit()
    {
        var previousGate = mVehicle.pathController.GetPreviousGate()?.id ?? 0;
        // In the pit lane the gates count from 0 again, and it is too late there.
        if (!IsGoingToPit() || !isOnTrackPath || !IsTimeToCancelPit(previousGate, mSession.circuit.pitlaneEntryTrackPathID)) return false;

        mVehicle.setup.CancelSetup();
        mVehicle.setup.ResetChanges();
        SetToNoActionRequired();
        return true;
    }

    public void OrderStrategy(EngineMode inEngineMode, DrivingStyle inDrivingStyle, TeamOrders inTeamOrders)
    {
        mVehicle.performance.fuel.SetEngineMode(inEngineMode, false);
        mVehicle.performance.drivingStyle.SetDrivingStyle(inDrivingStyle);
        SetTeamOrders(inTeamOrders);
    }

    /// <summary>Remembers the player's orders, because from now on the computer gives its own.</summary>
    public void OnPlayerLeft() => mOwnOrders = (mVehicle.performance.fuel.engineMode, mVehicle.performance.drivingStyle.mode, mVehicle.ERSController.mode, mVehicle.timer.stops);

    /// <summary>Call when the player's game loads the race anew: the orders that it then sends are new, not repeated ones.</summary>
    public void OnPlayerLoads()
    {
        if (mOwnOrders is { } own) mOwnOrders = own with { Stops = int.MaxValue };
    }

    /// <summary>Restores the player's own orders when he comes back.</summary>
    public void OnPlayerBack()
    {
        if (mOwnOrders is not { } own) return;
        mOwnOrders = null;
        if (mVehicle.timer.stops > own.Stops) mServedUntil = mVehicle.timer.sessionTime + RepeatsOrders;
        OrderStrategy(own.Engine, own.Style, mTeamOrders);
        if (mVehicle.ERSController.IsModeEnabled(own.Energy)) mVehicle.ERSController.SetERSMode(own.Energy);
    }
}
