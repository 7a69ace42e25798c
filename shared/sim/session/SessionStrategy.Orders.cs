namespace VLTShared;

/// <summary>
/// The reply to a player who has ordered a pit stop: how many seconds its parts
/// are expected to take, and which tyres and how much fuel the car will get.
/// </summary>
public readonly record struct PitOrderReply(
    float TotalSeconds,
    float TyreChangeSeconds,
    float RepairSeconds,
    TyreSet.Compound Compound,
    float TargetFuelFraction)
{
    public float RefuelSeconds => 0; // The crew refuels the car while it does the other work.
}

// Carries out players' orders. The caller has to check whether the player owns the car.
public partial class SessionStrategy
{
    /// <summary>
    /// How many track gates before the pit-lane entry it becomes too late for a player to cancel a pit stop.
    /// </summary>
    private const int MinTrackGatesLeftToCancelPit = 15;

    /// <summary>
    /// For how many seconds of the race a player's pit orders are ignored after he has reconnected, if his
    /// car made a pit stop while he was away. In this time, his game may send the order for that stop again.
    /// </summary>
    private const float SecondsToIgnorePitOrders = 12;

    private (EngineMode Engine, DrivingStyle Style, ERSController.Mode Energy, int Stops)? _playerOrders;
    private float _pitOrdersIgnoredUntilTime;
    private int _stopsWhenPlayerWasLastHeard;

    /// <summary>
    /// How often the crew has finished its work on the car. Unlike <see cref="SessionTimer.stops"/>, this
    /// counts a stop before the car has left the pit lane, and doesn't count drive-through penalties.
    /// </summary>
    private int _finishedServiceCount;

    /// <summary>
    /// Whether to ignore the player's pit orders at the moment. If his car made a pit stop while he was disconnected,
    /// this is true for some seconds after he has returned, because his game may resend the order for that stop.
    /// </summary>
    public bool ShouldIgnorePitOrders => mVehicle.timer.sessionTime < _pitOrdersIgnoredUntilTime;

    /// <summary>
    /// Whether a car can still make a pit stop at the end of this lap. It can't at
    /// the end of its last lap, which comes earlier for a car that has been lapped.
    /// </summary>
    /// <param name="inLap">The lap at whose end the car would stop.</param>
    public static bool HasTimeToPit(int inLap, int inLapCount, int inLapsBehindLeader) =>
        inLap < inLapCount - inLapsBehindLeader;

    /// <summary>
    /// Whether the car can still make a pit stop: it is on its way to
    /// the pits, or will pass the pit entry before its last lap ends.
    /// </summary>
    public bool CanStillMakePitStop => IsGoingToPit() || HasTimeToPit(mVehicle.timer.lap + (HasPassedPitEntry ? 2 : 1),
        mSession.lapCount, mVehicle.GetLapsBehindLeader());

    private bool HasPassedPitEntry => mVehicle.timer.hasCrossedStartLine
        && mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track)
        >= mSession.circuit.maxLapProgressForPitCall;

    public static bool HasTimeToCancelPit(int gate, int entryGate) => gate < entryGate - MinTrackGatesLeftToCancelPit;

    /// <summary>Orders the work for the next stop, and calls the car in unless it is already on its way.</summary>
    /// <param name="targetFuelLaps">
    /// How much fuel to fill up to, in laps. Ignored without <paramref name="shouldRefuel"/>.
    /// </param>
    public PitOrderReply OrderPitStop(
        bool shouldChangeTyres, TyreOption inTyreOption, bool shouldRepair, bool shouldRefuel, float targetFuelLaps)
    {
        var setup = mVehicle.setup;
        if (setup.state != SessionSetup.State.ChangingSetup)
        {
            setup.ResetChanges();
            if (shouldChangeTyres) setup.SetTargetTyres(GetNewTyre(inTyreOption));
            setup.SetTargetCarRepair(shouldRepair);
            if (shouldRefuel) setup.SetTargetFuelLevel(SimMathf.RoundToInt(targetFuelLaps));
            if (IsGoingToPit())
                setup.OnPitWorkChanged();
            else
                Pit();
        }

        return new PitOrderReply(setup.GetCachedTotalTimeImpact(), setup.GetTyreTimeImpact(),
            setup.GetRepairTimeImpact(), setup.targetSetup.tyreSet.GetCompound(), setup.GetNormalisedTargetFuelLevel());
    }

    /// <summary>
    /// Cancels the car's pit stop. Returns false if there is none,
    /// or if the car is already too close to the pit-lane entry.
    /// </summary>
    public bool OrderPitCancellation()
    {
        var previousGateID = mVehicle.pathController.GetPreviousGate()?.id ?? 0;
        // It is too late to cancel the stop once the car has left the track. This is checked by the car's path and
        // not only by its gate, because the gates of the pit lane are numbered from 0 again.
        if (!IsGoingToPit() || !isOnTrackPath) return false;
        if (!mTargetPointBehaviour.isWaitingForNextLap
            && !HasTimeToCancelPit(previousGateID, mSession.circuit.pitlaneEntryTrackPathID))
            return false;

        mVehicle.setup.CancelSetup();
        mVehicle.setup.ResetChanges();
        SetToNoActionRequired();
        return true;
    }

    public void SetDriverOrders(EngineMode inEngineMode, DrivingStyle inDrivingStyle, TeamOrders inTeamOrders)
    {
        mVehicle.performance.fuel.SetEngineMode(inEngineMode, false);
        mVehicle.performance.drivingStyle.SetDrivingStyle(inDrivingStyle);
        SetTeamOrders(inTeamOrders);
    }

    /// <summary>
    /// Stores the player's orders, so that they can be restored
    /// when he returns. Until then, the computer controls his car.
    /// </summary>
    public void OnPlayerDisconnected() =>
        _playerOrders = (mVehicle.performance.fuel.engineMode, mVehicle.performance.drivingStyle.mode,
            mVehicle.ERSController.mode, _finishedServiceCount);

    /// <summary>
    /// Call when the player's game reloads the race. All orders that it
    /// sends afterwards are new, so none of them is ignored as outdated.
    /// </summary>
    public void OnPlayerRejoinsRace()
    {
        if (_playerOrders is { } own) _playerOrders = own with { Stops = int.MaxValue };
        _stopsWhenPlayerWasLastHeard = int.MaxValue;
    }

    /// <summary>
    /// Call for each message of the player. If his car has made a pit stop during a silence, his game may still send
    /// the order for that stop, even if the silence was too short for the computer to take over.
    /// </summary>
    public void OnPlayerHeard(bool isAfterSilence)
    {
        if (isAfterSilence && _finishedServiceCount > _stopsWhenPlayerWasLastHeard)
            _pitOrdersIgnoredUntilTime = mVehicle.timer.sessionTime + SecondsToIgnorePitOrders;
        _stopsWhenPlayerWasLastHeard = _finishedServiceCount;
    }

    /// <summary>Restores the player's own orders when he comes back.</summary>
    public void OnPlayerReconnected()
    {
        if (_playerOrders is not { } own) return;
        _playerOrders = null;
        if (_finishedServiceCount > own.Stops)
            _pitOrdersIgnoredUntilTime = mVehicle.timer.sessionTime + SecondsToIgnorePitOrders;
        SetDriverOrders(own.Engine, own.Style, mTeamOrders);
        if (mVehicle.ERSController.IsModeEnabled(own.Energy)) mVehicle.ERSController.SetERSMode(own.Energy);
    }
}
