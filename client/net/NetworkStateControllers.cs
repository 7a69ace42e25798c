/// <summary>
/// The state of a car, and the time at which the car was in this state, in seconds by the match server's clock.
/// </summary>
/// <param name="isGuess">Whether this state wasn't received, but guessed to fill a gap between two updates.</param>
public sealed record NetworkStateEntry(double serverTime, NetworkState networkState, bool isGuess = false);

/// <summary>
/// Shows a car of a race that runs on a match server. The race is shown a little late, so that there are
/// nearly always updates from before and after the moment shown, and the car moves smoothly between the two.
/// </summary>
public abstract class NetworkStateController
{
    private const int MaxNetworkStates = 10;
    protected const float LerpValue = 0.3f;

    /// <summary>The updates of the car, sorted by time.</summary>
    private readonly List<NetworkStateEntry> mNetworkStates = [];

    /// <summary>
    /// How many seconds the car on screen is behind the match server's clock if the connection is good.
    /// </summary>
    protected virtual float networkDelay => 0.35f;

    public IReadOnlyList<NetworkStateEntry> networkStates => mNetworkStates;

    /// <summary>How many seconds the race on screen is behind the match server's clock.</summary>
    protected double GetDisplayDelay() => networkDelay + MultiplayerTime.instance.extraDisplayDelaySeconds;

    public double GetCurrentClientTimeStamp() => MultiplayerTime.instance.time - GetDisplayDelay();
    public void ClearAccumulatedStates() => mNetworkStates.Clear();

    public void ReceiveNetworkState(NetworkStateEntry inEntry)
    {
        var playbackTime = Math.Min(Math.Min(LatestUsableUpdateTime, LastProcessedUpdateTime),
            Math.Min(DisplayedRaceTime, GetCurrentClientTimeStamp()));
        // Remove old updates, but keep one more than is needed to show the car now. If the car's movement
        // was predicted wrongly, the next step may show the car at a slightly earlier moment of the race.
        while (mNetworkStates.Count >= MaxNetworkStates && mNetworkStates[2].serverTime < playbackTime)
        {
            mNetworkStates[0].networkState.ReturnToPool();
            mNetworkStates.RemoveAt(0);
        }

        // Packets can arrive out of order or twice. Drop an update that
        // is too late to be shown, or that would change a predicted path.
        var place = mNetworkStates.FindIndex(entry => entry.serverTime >= inEntry.serverTime);
        if (place < 0)
            mNetworkStates.Add(inEntry);
        else if (inEntry.serverTime > playbackTime && inEntry.serverTime < mNetworkStates[place].serverTime
            && !mNetworkStates[place].isGuess && (place == 0 || !mNetworkStates[place - 1].isGuess))
            mNetworkStates.Insert(place, inEntry);
    }

    protected int IndexOf(NetworkStateEntry inEntry) => mNetworkStates.IndexOf(inEntry);

    protected void InsertGuessedState(int inIndex, double inTime, NetworkState inState) =>
        mNetworkStates.Insert(inIndex, new(inTime, inState, isGuess: true));

    public void Update(Vehicle inVehicle)
    {
        if (mNetworkStates.Count == 0) return;
        Prepare(inVehicle);
        var playbackTime = DisplayedRaceTime;
        var mostRecentEntry = GetMostRecentState(playbackTime);
        if (GetPreviousMostRecentState(mostRecentEntry) is not { } previous
            || !Game.instance.sessionManager.isSessionActive)
            SetState(inVehicle, mostRecentEntry);
        else if (playbackTime > mostRecentEntry.serverTime)
            Extrapolate(inVehicle, mostRecentEntry, previous, playbackTime - mostRecentEntry.serverTime);
        else
            Interpolate(inVehicle, mostRecentEntry, previous,
                (float)MathsUtility.NormaliseValue(playbackTime, mostRecentEntry.serverTime, previous.serverTime));
        SetStateData(inVehicle, mostRecentEntry);
    }

    /// <summary>Called once in each step, before the car is shown.</summary>
    protected virtual void Prepare(Vehicle inVehicle) { }

    /// <summary>The moment of the race at which the car is shown.</summary>
    protected virtual double DisplayedRaceTime => GetCurrentClientTimeStamp();

    /// <summary>Updates after this time aren't shown yet.</summary>
    protected virtual double LatestUsableUpdateTime => double.MaxValue;

    /// <summary>
    /// The time of the newest update that has been processed. Newer updates are never removed,
    /// because they are still needed to calculate the car's path.
    /// </summary>
    protected virtual double LastProcessedUpdateTime => double.MaxValue;

    /// <summary>The first update that isn't older than the given time, or the last one if there is none.</summary>
    protected NetworkStateEntry GetMostRecentState(double inPlaybackTime)
    {
        var last = mNetworkStates[0];
        foreach (var entry in mNetworkStates)
        {
            if (entry.serverTime > LatestUsableUpdateTime) break;
            last = entry;
            if (entry.serverTime >= inPlaybackTime) break;
        }
        return last;
    }

    private NetworkStateEntry? GetPreviousMostRecentState(NetworkStateEntry inEntry)
    {
        for (var i = mNetworkStates.Count - 1; i >= 0; i--)
            if (mNetworkStates[i].serverTime < inEntry.serverTime)
                return mNetworkStates[i];
        return null;
    }

    /// <summary>
    /// Puts a car where a single update says, because there is no earlier update or the race isn't running.
    /// </summary>
    protected virtual void SetState(Vehicle inVehicle, NetworkStateEntry inEntry) { }

    protected abstract void Interpolate(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry,
        NetworkStateEntry inPreviousEntry, float interpolationFactor);

    /// <summary>Shows a car whose next update is late.</summary>
    protected abstract void Extrapolate(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry,
        NetworkStateEntry inPreviousEntry, double inSecondsSinceLastPacket);

    /// <summary>Sets the values that can't be interpolated, such as modes.</summary>
    protected virtual void SetStateData(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry) { }
}

/// <summary>Keeps a car's tyres, fuel, modes and laps up to date.</summary>
public sealed class RegularStateController : NetworkStateController
{
    protected override float networkDelay => 2;

    /// <summary>The car's lap in its last update. On screen, laps are also counted while no updates come.</summary>
    private int mLapNumberInLastUpdate;

    private static RegularNetworkState GetState(NetworkStateEntry entry) => (RegularNetworkState)entry.networkState;

    protected override void Interpolate(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry,
        NetworkStateEntry inPreviousEntry, float interpolationFactor)
    {
        var data = inVehicle.vehicleData;
        var from = GetState(inPreviousEntry);
        var to = GetState(inMostRecentEntry);
        // Show the newest tyres and condition of the car at once. With the delay of the other
        // values, the player would only see the crew's work after the car has left its pit
        // box. Only while the car is still driving into the box, keep the old tyres on screen.
        if (inVehicle.pathController.currentPathType != PathController.PathType.PitboxEntry
            || inVehicle.pathController.IsAtPitBox())
        {
            var newestState = GetState(networkStates[^1]);
            data.UpdateTyreSet((TyreSet.Compound)newestState.tyreCompound, newestState.tyreCondition);
            data.carConditionNormalized = newestState.carConditionNormalized;
        }
        data.fuel.fuelLapCount = SimMathf.Lerp(data.fuel.fuelLapCount,
            SimMathf.Lerp(from.fuelLapCount, to.fuelLapCount, interpolationFactor), LerpValue);
        data.fuel.fuelLapDelta = SimMathf.Lerp(data.fuel.fuelLapDelta,
            SimMathf.Lerp(from.fuelLapDelta, to.fuelLapDelta, interpolationFactor), LerpValue);
        // While updates were missing, the game may have counted a lap too many, so take the lap from the update. Not
        // in the first quarter of a lap, because there the update may still be from before the car crossed the line.
        if (inVehicle.pathController.GetDistanceAlongTrackPath01() > .25f) data.currentLap = to.currentLap;
    }

    protected override void Extrapolate(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry,
        NetworkStateEntry inPreviousEntry, double inSecondsSinceLastPacket) =>
        inVehicle.vehicleData.UpdateTyresFuelAndCondition(GetState(inMostRecentEntry));

    protected override void SetState(Vehicle inVehicle, NetworkStateEntry inEntry)
    {
        var data = inVehicle.vehicleData;
        var state = GetState(inEntry);
        data.UpdateTyresFuelAndCondition(state);
        data.SetERSModeTutorialSim((ERSController.Mode)state.ERSMode);
        data.SetAttackModeTutorialSim((AttackModeController.Mode)state.attackMode);
    }

    protected override void SetStateData(Vehicle inVehicle, NetworkStateEntry inMostRecentEntry)
    {
        var data = inVehicle.vehicleData;
        var state = GetState(inMostRecentEntry);
        var time = inMostRecentEntry.serverTime;
        if (Game.instance.sessionManager.mLap >= state.currentLap) data.UpdateHasStartedAndFinished(state);
        data.UpdateEngineModeAndDrivingStyle(time, state.engineMode, state.drivingStyle, state.teamOrders);
        data.SetERSMode(time, (ERSController.Mode)state.ERSMode);
        data.SetAttackMode(time, (AttackModeController.Mode)state.attackMode);
        data.SetFanBoostMode(time, (FanBoostController.Mode)state.fanBoostMode);
        if (state.currentLap > mLapNumberInLastUpdate + 1) Game.instance.sessionManager.ClearFastestLap();
        mLapNumberInLastUpdate = state.currentLap;
        data.UpdateLaps(state);
        inVehicle.timer.gapToLeader = state.gapToLeader;
    }
}

/// <summary>
/// Moves the safety car like the other cars. Its updates don't say whether it is on the
/// track or in the pit lane, so the game assumes the path that is nearest to its position.
/// </summary>
public sealed class SafetyCarStateController : FrequentStateController
{
    /// <summary>
    /// The paths that the safety car can be on. The pit entry is left out: it runs so close to
    /// the track that it could be the nearest path even while the safety car is on the track.
    /// </summary>
    private static readonly PathController.PathType[] PossiblePaths =
        [PathController.PathType.Track, PathController.PathType.Pitlane, PathController.PathType.PitlaneExit];

    public void ReceiveNetworkState(Vehicle car, double time, SafetyCarFrequentNetworkState update)
    {
        var position = new SimVector3(update.positionX, 0, update.positionZ);
        var (path, gate) = PossiblePaths.Select(type => (type,
                Gate: SimPathController.FindGatesAround(car.pathController.GetPathData(type), position).Previous))
            .MinBy(candidate =>
                GetDistanceFromSpline(car.pathController.GetPathData(candidate.type).centerLineSpline, position));
        var state = NetworkStatePool<FrequentNetworkState>.Get();
        state.Reset();
        state.positionX = update.positionX;
        state.positionZ = update.positionZ;
        state.heading = update.heading;
        state.currentPathType = (int)path;
        state.previousGateID = gate;
        if (networkStates is [.., { networkState: FrequentNetworkState last } previousEntry]
            && time > previousEntry.serverTime)
        {
            var from = new SimVector3(last.positionX, 0, last.positionZ);
            var seconds = (float)(time - previousEntry.serverTime);
            if (last.currentPathType == (int)PathController.PathType.Pitlane && !IsInGarage(car, from)
                && IsInGarage(car, position))
                position = PredictPositionOnWayToGarage(car, last, seconds, state);
            state.speed = (int)((position - from).magnitude / seconds / DesignData.instance.sessionData.timeScale);
        }
        ReceiveNetworkState(new(time, state));
    }

    /// <summary>
    /// Predicts where the safety car is on its way from the pit lane into its garage. The match
    /// server moves it there in a single step, which would look like a jump on screen.
    /// </summary>
    private static SimVector3 PredictPositionOnWayToGarage(Vehicle car, FrequentNetworkState last, float seconds,
        FrequentNetworkState state)
    {
        var pace = last.speed * DesignData.instance.sessionData.timeScale;
        state.Clone(last);
        state.currentPathType = (int)PathController.PathType.GarageEntry;
        state.previousGateID = 0;
        var predictedPosition = new DeadReckoning().PredictMovement(car, state, pace, seconds);
        state.positionX = predictedPosition.Position.x;
        state.positionZ = predictedPosition.Position.z;
        state.heading = GetHeading(predictedPosition.Forward);
        state.currentPathType = last.currentPathType;
        return predictedPosition.Position;
    }

    private static bool IsInGarage(Vehicle car, SimVector3 position) =>
        GetDistanceFromSpline(car.pathController.GetPathData(PathController.PathType.Pitlane).centerLineSpline,
            position)
        > PitLane.RoadMiddleToGarageDoorMetres - PitLane.RoadMiddleToLaneMetres;

    private static float GetDistanceFromSpline(PathSpline spline, SimVector3 position) =>
        (spline.splinePositions[spline.FindClosestPointIDToPosition(position, -1)].position - position).magnitude;
}
