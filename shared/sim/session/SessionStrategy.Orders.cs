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
    private const int MinGatesToCancelPit = 15;

    /// <summary>For how many race seconds after a player's return his game may still repeat orders that hadn't arrived.</summary>
    private const float RepeatedOrdersSeconds = 12;

    private (EngineMode Engine, DrivingStyle Style, ERSController.Mode Energy, int Stops)? mPlayerOrders;
    private float mPitOrdersOutdatedUntil;

    /// <summary>Whether the car has stopped while its player was away, so that a pit order that arrives now was given before that stop.</summary>
    public bool HasStoppedWhilePlayerWasAway => mVehicle.timer.sessionTime < mPitOrdersOutdatedUntil;

    /// <summary>
    /// Whether a car can still stop at the end of this lap. Not at the end of its last lap: it would finish before
    /// the stop, or the pits would be closed because the winner has finished. Lapped cars drive fewer laps.
    /// </summary>
    /// <param name="inLap">The lap at whose end the car would stop.</param>
    public static bool HasTimeToPit(int inLap, int inLapCount, int inLapsBehindLeader) => inLap < inLapCount - inLapsBehindLeader;

    /// <summary>Whether the car can still stop: it is on its way in, or will pass the pit entry in time.</summary>
    public bool CanStillStop => IsGoingToPit() || HasTimeToPit(mVehicle.timer.lap + (HasPassedPitEntry ? 2 : 1), mSession.lapCount, mVehicle.GetLapsBehindLeader());

    private bool HasPassedPitEntry => mVehicle.timer.hasCrossedStartLine && mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track) >= mSession.circuit.lastPitCallLapShare;

    public static bool HasTimeToCancelPit(int gate, int entryGate) => gate < entryGate - MinGatesToCancelPit;

    /// <summary>Orders the work for the next stop, and calls the car in unless it is already on its way.</summary>
    /// <param name="targetFuelLaps">How much fuel to fill up to, in laps. Ignored without <paramref name="shouldRefuel"/>.</param>
    public PitOrderReply OrderPit(
        bool shouldChangeTyres, TyreOption inTyreOption, bool shouldRepair, bool shouldRefuel, float targetFuelLaps)
    {
        var setup = mVehicle.setup;
        if (setup.state != SessionSetup.State.ChangingSetup)
        {
            setup.ResetChanges();
            if (shouldChangeTyres) setup.SetTargetTyres(GetNewTyre(inTyreOption));
            setup.SetTargetCarRepair(shouldRepair);
            if (shouldRefuel) setup.SetTargetFuelLevel(SimMathf.RoundToInt(targetFuelLaps));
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
        if (!IsGoingToPit() || !isOnTrackPath || !HasTimeToCancelPit(previousGate, mSession.circuit.pitlaneEntryTrackPathID)) return false;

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
    public void OnPlayerLeft() => mPlayerOrders = (mVehicle.performance.fuel.engineMode, mVehicle.performance.drivingStyle.mode, mVehicle.ERSController.mode, mVehicle.timer.stops);

    /// <summary>Call when the player's game loads the race anew: the orders that it then sends are new, not repeated ones.</summary>
    public void OnPlayerReloadsRace()
    {
        if (mPlayerOrders is { } own) mPlayerOrders = own with { Stops = int.MaxValue };
    }

    /// <summary>Restores the player's own orders when he comes back.</summary>
    public void OnPlayerReturned()
    {
        if (mPlayerOrders is not { } own) return;
        mPlayerOrders = null;
        if (mVehicle.timer.stops > own.Stops) mPitOrdersOutdatedUntil = mVehicle.timer.sessionTime + RepeatedOrdersSeconds;
        OrderStrategy(own.Engine, own.Style, mTeamOrders);
        if (mVehicle.ERSController.IsModeEnabled(own.Energy)) mVehicle.ERSController.SetERSMode(own.Energy);
    }
}
