using System.Numerics;

/// <summary>
/// Moves a car on screen by its updates, or by a prediction while they are late. After a wrong prediction, the car
/// goes on from where it is on screen, and drives faster or slower than the others until it is in time with them, so
/// that it never jumps. If it is too far off for that, the scene is covered while the car is moved to its right position.
/// </summary>
public class FrequentStateController : NetworkStateController
{
    /// <summary>
    /// <c>PredictionGap</c>: from this many seconds between two updates, the way between them has to be guessed. <c>Interval</c>: the usual
    /// seconds between them on a good connection. <c>StandstillSpeed</c>: below this speed in metres a second, a car counts as standing.
    /// </summary>
    private const double PredictionGap = 0.5, Interval = 0.15, StandstillSpeed = 1;

    /// <summary>The number of sections into which the way between two updates is divided.</summary>
    private const int Steps = 5;

    /// <summary>
    /// <c>MaxSecondsAhead</c>: how many seconds a car may be ahead of the others or behind them. <c>MaxCatchUpRate</c>: the share of
    /// its speed by which it slows down or speeds up at most to be in time again. <c>MaxTimeLossRate</c>: the largest share
    /// with which it may begin, if it is already slower on screen. <c>CatchUpAcceleration</c>: how much the share changes per second.
    /// </summary>
    private const double MaxSecondsAhead = 3, MaxCatchUpRate = 0.25, MaxTimeLossRate = 0.8, CatchUpAcceleration = 0.8;

    /// <summary>
    /// <c>MaxLateralOffset</c>: a car that is more than this many metres beside its way has taken another one.
    /// <c>ReturnSeconds</c>: in about this many seconds, a nearer one comes back. <c>MaxReturnSpeed</c>: how fast
    /// at most, in metres a second, because a car that was guessed past its pit box is seen rolling back.
    /// </summary>
    private const float MaxLateralOffset = 15, ReturnSeconds = 0.5f, MaxReturnSpeed = 15;

    private readonly DeadReckoning mReckoning = new();

    /// <summary>How many seconds the car is shown ahead of the others, and how far beside its way.</summary>
    private double mSecondsAhead;
    private SimVector3 mLateralOffset;

    /// <summary>
    /// How many seconds the car loses to the others in each second. After a wrong
    /// guess, this starts with the value that keeps the car's speed on screen.
    /// </summary>
    private double mTimeLossRate;

    /// <summary>The car's last position on screen, and its speed there in metres a second.</summary>
    private SimVector3 mShownPosition;
    private double mPace;

    /// <summary>The moment of the race that was shown last, and the time of the newest update that the car's way already includes.</summary>
    private double mShownTime, mNewestUpdate;

    /// <summary>
    /// The time from which it is unknown how the car got to its current position; null if
    /// it is known. Until the scene is covered, only updates up to this time are shown.
    /// </summary>
    private double? mLostSince;
    private bool mIsGuessed;

    protected override float networkDelay => 0.4f;
    protected override double ShownTime => GetCurrentClientTimeStamp() + mSecondsAhead;
    protected override double LastShown => mLostSince ?? double.MaxValue;
    protected override double LastKnown => mNewestUpdate;

    private static ResyncFade Fade => MultiplayerGame.instance.resyncFade;
    private static FrequentNetworkState StateOf(NetworkStateEntry entry) => (FrequentNetworkState)entry.networkState;
    private static SimVector3 PositionOf(FrequentNetworkState state) => new(state.positionX, 0, state.positionZ);
    private static (PathController.PathType Path, int Gate) PathOf(FrequentNetworkState state) => ((PathController.PathType)state.currentPathType, state.previousGateID);
    private static SimVector3 Flat(SimVector3 vector) => new(vector.x, 0, vector.z);

    protected override void SetState(Vehicle inVehicle, NetworkStateEntry inEntry)
    {
        // Until the scene is covered, the car stays where it is on screen.
        if (mLostSince == null) PutInPlace(inVehicle);
        SetPosition(inVehicle, PositionOf(StateOf(inEntry)), StateOf(inEntry).heading, PathOf(StateOf(inEntry)));
        // With only the update from the grid, the car stands there on screen, but may have left long ago. Its position is then a guess.
        var silence = ShownTime - inEntry.serverTime;
        mIsGuessed = silence > PredictionGap;
        // A player who joins a running race learns in a moment where the cars are, so the scene stays covered until then.
        if (networkStates.Count == 1 && silence is >= 0 and <= PredictionGap && Fade.Cover > 0) Fade.Ask(mShownTime);
    }

    private void PutInPlace(Vehicle car)
    {
        car.ForgetWay();
        (mSecondsAhead, mTimeLossRate, mLateralOffset, mLostSince) = (0, 0, default, null);
        mReckoning.Forget();
    }

    // ---- Keeping the car in time with the other cars ----

    protected override void Prepare(Vehicle inVehicle)
    {
        var moment = GetCurrentClientTimeStamp();
        var passed = Math.Clamp(moment - mShownTime, 0, 1);
        // Some frames have several steps, and only the first one moves the car.
        if (passed > 0) (mPace, mShownPosition) = (Flat(inVehicle.position - mShownPosition).magnitude / passed, inVehicle.position);
        if (Fade.IsNow) PutInPlace(inVehicle);
        else if (mLostSince == null && networkStates[^1].serverTime > mNewestUpdate) FallIn(inVehicle);

        mShownTime = moment;
        if (mLateralOffset.magnitude is > 0 and var beside) mLateralOffset *= Math.Max(MathF.Exp((float)-passed / ReturnSeconds), 1 - MaxReturnSpeed * (float)passed / beside);
        mTimeLossRate += Math.Clamp(Math.Clamp(mSecondsAhead, -MaxCatchUpRate, MaxCatchUpRate) - mTimeLossRate, -CatchUpAcceleration * passed, CatchUpAcceleration * passed);
        mSecondsAhead -= mTimeLossRate * passed;
    }

    private void FallIn(Vehicle car)
    {
        // After a delay on the connection, several updates come at once.
        var first = networkStates.Count;
        while (first > 0 && networkStates[first - 1].serverTime > mNewestUpdate) first--;
        mNewestUpdate = networkStates[^1].serverTime;
        if (first == 0) return;

        var (last, news, isKnown) = (networkStates[first - 1].serverTime, networkStates[first].serverTime, true);
        for (var i = first; i < networkStates.Count; i++) mReckoning.Learn(car, StateOf(networkStates[i - 1]), StateOf(networkStates[i]), (float)SilenceBefore(i));
        for (var i = networkStates.Count - 1; i >= first; i--) isKnown &= SilenceBefore(i) < PredictionGap || TellWay(car, i);
        if (!mIsGuessed || isKnown && TryContinue(car, networkStates.Count)) return;
        TryContinue(car, first);
        mLostSince = last;
        Fade.Ask(news + GetDelay());
    }

    private double SilenceBefore(int news) => networkStates[news].serverTime - networkStates[news - 1].serverTime;

    /// <summary>
    /// Tries to let the car go on from where it is on screen: finds the time at which it passes
    /// there, by its first <paramref name="count"/> updates and a prediction of the way after them.
    /// </summary>
    /// <returns>False if that time or place is too far off.</returns>
    private bool TryContinue(Vehicle car, int count)
    {
        var shown = mShownTime + mSecondsAhead;
        var last = networkStates[count - 1];
        var duration = 2 * Math.Max(0, shown - last.serverTime) + MaxSecondsAhead;
        List<(double Time, SimVector3 Place)> way = [.. ShownPath(count),
            .. IsStillDriving(StateOf(last), GetPace(count - 1)) ? PredictPath(car, count - 1, duration) : [(last.serverTime + duration, PositionOf(StateOf(last)))]];
        var (time, position) = GetTimeOn(way, Flat(car.position), shown);
        (mSecondsAhead, mLateralOffset) = (time - mShownTime, Flat(car.position) - position);
        var next = way.Find(here => here.Time > time + Interval);
        var pace = (next.Place - position).magnitude / (next.Time - time);
        if (next.Time > 0 && pace > StandstillSpeed) mTimeLossRate = Math.Clamp(1 - mPace / pace, -MaxCatchUpRate, MaxTimeLossRate);
        return mLateralOffset.magnitude < MaxLateralOffset && Math.Abs(mSecondsAhead) < MaxSecondsAhead;
    }

    /// <summary>The way on which the car is shown, through its first <paramref name="count"/> updates.</summary>
    private IEnumerable<(double Time, SimVector3 Place)> ShownPath(int count)
    {
        yield return (networkStates[0].serverTime, PositionOf(StateOf(networkStates[0])));
        for (var i = 1; i < count; i++)
            for (var step = 1; step <= Steps; step++)
            {
                var t = (float)step / Steps;
                yield return (networkStates[i - 1].serverTime + SilenceBefore(i) * t, GetPosition(i, t));
            }
    }

    /// <summary>
    /// The car's position between an update and the one before it. All updates are joined by
    /// a curve, because on straight lines the cars would turn with a jerk at each update.
    /// </summary>
    private SimVector3 GetPosition(int news, float time01)
    {
        var (before, after) = (PositionOf(StateOf(networkStates[news - 1])), PositionOf(StateOf(networkStates[news])));
        var (t, seconds) = (time01, GetInterval(networkStates[news - 1], networkStates[news]));
        if (WasPutInGarage(news)) return t < 1 ? before + GetVelocity(news - 1) * (t * seconds) : after;
        return before + (after - before) * (t * t * (3 - 2 * t)) + (GetVelocity(news - 1) * (1 - t) - GetVelocity(news) * t) * (t * (1 - t) * seconds);
    }

    /// <summary>
    /// Whether the car was eliminated and put into its garage by this update. It is shown
    /// there at once, because on a way between the two positions it would fly across the land.
    /// </summary>
    private bool WasPutInGarage(int news) => news > 0 && StateOf(networkStates[news]).currentPathType == (int)PathController.PathType.GarageExit
        && StateOf(networkStates[news - 1]).currentPathType is not ((int)PathController.PathType.GarageEntry or (int)PathController.PathType.GarageExit);

    /// <summary>The car's velocity at the time of an update, by the updates before and after it.</summary>
    private SimVector3 GetVelocity(int news)
    {
        var (before, after) = (GetVelocityTo(news), GetVelocityTo(news + 1));
        if (before is not { } came || after is not { } goes) return before ?? after ?? default;
        var (last, next) = (GetInterval(networkStates[news - 1], networkStates[news]), GetInterval(networkStates[news], networkStates[news + 1]));
        var velocity = SimVector3.Lerp(came, goes, last / (last + next));
        // A car that comes to a stop must not roll on and back.
        return velocity * Math.Min(1, 3 * Math.Min(came.magnitude, goes.magnitude) / Math.Max((float)StandstillSpeed, velocity.magnitude));
    }

    private SimVector3? GetVelocityTo(int news) => news < 1 || news >= networkStates.Count || WasPutInGarage(news) ? null
        : (PositionOf(StateOf(networkStates[news])) - PositionOf(StateOf(networkStates[news - 1]))) * (1 / GetInterval(networkStates[news - 1], networkStates[news]));

    /// <summary>Predicts the car's way after an update, if it drives on as before.</summary>
    private IEnumerable<(double Time, SimVector3 Place)> PredictPath(Vehicle car, int news, double duration) =>
        mReckoning.Drive(car, StateOf(networkStates[news]), GetPace(news)).TakeWhile(here => here.Time < duration).Select(here => (networkStates[news].serverTime + here.Time, here.Place));

    /// <summary>
    /// Whether the car can be expected to drive on. One that stands does so only at the end of
    /// its pit stop; otherwise it may be waiting behind its team-mate, or be out of the race.
    /// </summary>
    private static bool IsStillDriving(FrequentNetworkState last, float pace) =>
        pace > 0 || last.currentStrategyState == (int)SessionStrategy.Status.WaitingForSetupCompletion;

    /// <summary>The car's speed on its way to this update, in metres a second; 0 if it is unknown.</summary>
    private float GetPace(int news) => GetVelocityTo(news)?.magnitude ?? 0;

    /// <summary>
    /// Seconds between two updates, but at least one step of the simulation: if
    /// they were too close together, the car would seem to be immensely fast.
    /// </summary>
    private static float GetInterval(NetworkStateEntry from, NetworkStateEntry to) => Math.Max((float)(to.serverTime - from.serverTime), (float)GameTimer.baseSimulationDeltaTime);

    /// <summary>Finds the point on a way that is closest to a position and a time, and when the car is there.</summary>
    private static (double Time, SimVector3 Place) GetTimeOn(List<(double Time, SimVector3 Place)> way, SimVector3 position, double moment)
    {
        var (found, nearest, min) = (moment, position, double.MaxValue);
        for (var i = 1; i < way.Count; i++)
        {
            var (start, step, duration) = (way[i - 1].Place, way[i].Place - way[i - 1].Place, way[i].Time - way[i - 1].Time);
            var t = step.magnitude > 0 ? Math.Clamp(SimVector3.Dot(position - start, step) / (step.magnitude * step.magnitude), 0, 1) : duration > 0 ? Math.Clamp((moment - way[i - 1].Time) / duration, 0, 1) : 0;
            var (at, there) = (way[i - 1].Time + duration * t, start + step * (float)t);
            var off = (there - position).magnitude + Math.Abs(at - moment);
            if (off < min) (found, nearest, min) = (at, there, off);
        }
        return (found, nearest);
    }

    /// <summary>
    /// Fills the gap before an update with predicted ones along the road,
    /// because a straight way to the new position would cut the corners.
    /// </summary>
    /// <returns>False if the car can't have come along the road.</returns>
    private bool TellWay(Vehicle car, int place)
    {
        var (last, news, silence) = (networkStates[place - 1], networkStates[place], SilenceBefore(place));
        var (from, to) = (StateOf(last), StateOf(news));
        var (arrival, nearest) = GetTimeOn([(last.serverTime, PositionOf(from)), .. PredictPath(car, place - 1, silence * 2)], PositionOf(to), news.serverTime);
        if ((PositionOf(to) - nearest).magnitude > MaxLateralOffset || Math.Abs(arrival - news.serverTime) > MaxSecondsAhead) return false;
        var (drive, pace) = ((float)(arrival - last.serverTime), GetPace(place - 1));
        var beside = PositionOf(to) - mReckoning.Drive(car, from, pace, drive).Place;
        var count = (int)(silence / Interval);
        for (var i = 1; i < count; i++)
        {
            var t = (float)i / count;
            var here = mReckoning.Drive(car, from, pace, drive * t);
            var state = NetworkStatePool<FrequentNetworkState>.Get();
            state.Clone(from);
            (state.positionX, state.positionZ, state.heading) = (here.Place.x + beside.x * t, here.Place.z + beside.z * t, HeadingOf(here.Forward));
            (state.currentPathType, state.previousGateID) = ((int)here.Path, here.Gate);
            state.speed = (int)SimMathf.Lerp(from.speed, to.speed, t);
            InsertGuess(place + i - 1, last.serverTime + silence * t, state);
        }
        return true;
    }

    // ---- On the road ----

    protected override void Interpolate(Vehicle inVehicle, NetworkStateEntry inMostRecent, NetworkStateEntry inPrevious, float inTime01)
    {
        var (news, from, to) = (IndexOf(inMostRecent), StateOf(inPrevious), StateOf(inMostRecent));
        mIsGuessed = false;
        Show(inVehicle, GetPosition(news, inTime01), Quaternion.Lerp(RotationOf(from.heading), RotationOf(to.heading), WasPutInGarage(news) ? 0 : inTime01), PathOf(WasPutInGarage(news) ? from : to), from, to, inTime01);
    }

    protected override void Extrapolate(Vehicle inVehicle, NetworkStateEntry inMostRecent, NetworkStateEntry inPrevious, double inTimeSinceLastPacket)
    {
        var (before, last) = (StateOf(inPrevious), StateOf(inMostRecent));
        var (interval, pace) = (GetInterval(inPrevious, inMostRecent), GetPace(IndexOf(inMostRecent)));
        var (position, heading, road) = (PositionOf(last), last.heading, PathOf(last));
        if (IsStillDriving(last, pace))
        {
            var predicted = mReckoning.Drive(inVehicle, last, pace, (float)inTimeSinceLastPacket);
            (position, heading, road) = (predicted.Place, HeadingOf(predicted.Forward), (predicted.Path, predicted.Gate));
        }
        mIsGuessed = true;
        Show(inVehicle, position, RotationOf(heading), road, before, last, 1 + (float)inTimeSinceLastPacket / interval);
    }

    private void Show(Vehicle car, SimVector3 position, Quaternion heading, (PathController.PathType Path, int Gate) road, FrequentNetworkState from, FrequentNetworkState to, float t)
    {
        heading = Quaternion.Lerp(RotationOf(car.heading01), heading, 0.75f);
        SetPosition(car, position + mLateralOffset, MathsUtility.NormalizeEulerAngle01(2 * MathF.Atan2(heading.Y, heading.W) * SimMathf.Rad2Deg), road);

        var data = car.vehicleData;
        data.ERSCharge01 = GoOn(from.ERSCharge01, to.ERSCharge01);
        data.attackModeCharge01 = GoOn(from.attackModeCharge01, to.attackModeCharge01);
        data.fanBoostTime01 = GoOn(from.fanBoostTime01, to.fanBoostTime01);

        float GoOn(float before, float last) => Math.Clamp(before + (last - before) * t, 0, 1);
    }

    private static Quaternion RotationOf(float heading01) => Quaternion.CreateFromAxisAngle(Vector3.UnitY, heading01 * MathF.Tau);
    protected static float HeadingOf(SimVector3 forward) => MathsUtility.NormalizeEulerAngle01(MathF.Atan2(forward.x, forward.z) * SimMathf.Rad2Deg);

    private static void SetPosition(Vehicle car, SimVector3 position, float heading01, (PathController.PathType Path, int Gate) road)
    {
        car.SetPosition(position);
        car.SetRotation(heading01);
        car.pathController.UpdateCurrentPath(road.Path, road.Gate);
        car.pathController.SetDistanceOnTrackPath01(position);
    }

    /// <summary>
    /// The car's place and strategy are taken from the moment at which all cars are shown, even if this one is ahead of it or behind.
    /// </summary>
    protected override void SetStateData(Vehicle inVehicle, NetworkStateEntry inMostRecent)
    {
        var (now, news) = (GetMostRecentState(GetCurrentClientTimeStamp()), IndexOf(inMostRecent));
        var (state, shown) = (StateOf(now), StateOf(networkStates[WasPutInGarage(news) && !mIsGuessed ? news - 1 : news]));
        if (inVehicle is RacingVehicle racing) racing.mStandingsPosition = state.standingsPosition;
        inVehicle.vehicleData.UpdateStrategyStatus(now.serverTime, (SessionStrategy.Status)state.currentStrategyState);
        inVehicle.vehicleData.SetCurrentBehaviour((AIBehaviourStateManager.Behaviour)state.currentBehaviour);
        inVehicle.speed = shown.speed;
    }
}
