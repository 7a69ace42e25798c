using System.Numerics;

/// <summary>
/// Moves a car. Whenever news arrives, it glides on from where it is shown, so it doesn't jump; only after a silence it can be
/// so far off that it is put where it belongs.
/// </summary>
public sealed class FrequentStateController : NetworkStateController
{
    public enum Mode { Extrapolate, Interpolate, None = 3 }

    /// <summary>So far ahead a car is guessed when news is late, in seconds; in a silence in short steps, or it would cut the corners.</summary>
    private const double GuessAhead = 0.2, ShortGuess = 0.03;

    /// <summary>So far apart news is on a good line, after a silence whose way can be guessed, and after one that is too long for that; in seconds.</summary>
    private const double Interval = 0.15, ShortSilence = 0.5, LongSilence = 5;

    /// <summary>A car that is further off than so many metres after a silence would fly over the fields.</summary>
    private const float GlidesAtMost = 25;

    /// <summary>So many seconds a car falls in with the others in each that passes, and so many it can be ahead of them or behind.</summary>
    private const double FallsInAt = 0.5, MostAhead = 3;

    private readonly DeadReckoning mReckoning = new();

    private NetworkStateEntry? mSourceState, mDestinationState;
    private Mode mMode = Mode.None;
    private double previousPacketServerTime = double.MinValue;

    /// <summary>For so long the car has been guessed, in seconds.</summary>
    private double mSilence;

    /// <summary>The moment that was shown last; not a number before the first.</summary>
    private double previousTimeStamp = double.NaN;

    /// <summary>It falls in with the others little by little.</summary>
    protected override double Ahead => mAhead;
    private double mAhead;

    /// <summary>That moment, and that of the newest news, as they were a frame ago.</summary>
    private double mMoment, mNewest;

    protected override float networkDelay => 0.4f;
    protected override double LongestGap => LongSilence;

    protected override bool IsShown(NetworkStateEntry inEntry) => ReferenceEquals(inEntry, mSourceState) || ReferenceEquals(inEntry, mDestinationState);

    private static FrequentNetworkState Of(NetworkStateEntry entry) => (FrequentNetworkState)entry.networkState;
    private static SimVector3 PlaceOf(FrequentNetworkState state) => new(state.positionX, 0, state.positionZ);

    protected override void SetState(Vehicle inVehicle, NetworkStateEntry inEntry)
    {
        var state = Of(inEntry);
        Place(inVehicle, PlaceOf(state), state.heading);
    }

    /// <summary>
    /// A car that was guessed wrong goes on from where it is seen, and drives faster or slower than the others until it is in time with them:
    /// else it would shoot ahead or fly back.
    /// </summary>
    protected override double GetShownTime(Vehicle inVehicle)
    {
        var (moment, before) = (GetCurrentClientTimeStamp(), mAhead);
        var most = Math.Max(0, moment - mMoment) * FallsInAt;
        mMoment = moment;
        var newest = networkStates[^1].serverTime;
        if (newest != mNewest) OnNews(inVehicle);
        if (newest != mNewest && mMode == Mode.Extrapolate && mSilence < LongSilence && newest > moment) mAhead = GetTimeAt(inVehicle, moment) - moment;
        else mAhead -= Math.Clamp(mAhead, -most, most);
        mNewest = newest;
        if (Math.Abs(mAhead) > MostAhead) mAhead = 0;
        previousTimeStamp += mAhead - before;
        return moment + mAhead;
    }

    /// <summary>When the car is where it is shown, by what is known and guessed of its way.</summary>
    private double GetTimeAt(Vehicle inVehicle, double inMoment) =>
        GetTimeOn([.. networkStates.Select(entry => (entry.serverTime, PlaceOf(Of(entry)))), .. GuessWay(inVehicle, networkStates.Count - 1, MostAhead)], Flat(inVehicle.position), inMoment);

    /// <summary>Where the car will be in the time after that news, if it drives on as it did.</summary>
    private IEnumerable<(double Time, SimVector3 Place)> GuessWay(Vehicle inVehicle, int inNews, double inDuration)
    {
        const double step = 0.1;
        var (time, state, pace) = (networkStates[inNews].serverTime, Of(networkStates[inNews]), GetPace(inNews));
        for (var ahead = step; ahead < inDuration; ahead += step) yield return (time + ahead, mReckoning.Drive(inVehicle, state, pace, (float)ahead).Position);
    }

    /// <summary>How fast the car came there.</summary>
    private float GetPace(int inNews) => inNews == 0 ? 0
        : (PlaceOf(Of(networkStates[inNews])) - PlaceOf(Of(networkStates[inNews - 1]))).magnitude / (float)(networkStates[inNews].serverTime - networkStates[inNews - 1].serverTime);

    /// <summary>When that way passes that place; the time nearest to the given one, where it stands still.</summary>
    private static double GetTimeOn(List<(double Time, SimVector3 Place)> inWay, SimVector3 inPlace, double inMoment)
    {
        var (found, nearest) = (inMoment, double.MaxValue);
        for (var i = 1; i < inWay.Count; i++)
        {
            var (start, step, duration) = (inWay[i - 1].Place, inWay[i].Place - inWay[i - 1].Place, inWay[i].Time - inWay[i - 1].Time);
            if (duration > LongSilence) continue;
            var t = step.magnitude > 0 ? Math.Clamp(SimVector3.Dot(inPlace - start, step) / (step.magnitude * step.magnitude), 0, 1) : 1;
            var at = inWay[i - 1].Time + duration * t;
            var off = (start + step * t - inPlace).magnitude + Math.Abs(at - inMoment);
            if (off < nearest) (found, nearest) = (at, off);
        }
        return found;
    }

    /// <summary>Tells what was not heard in a silence: the car came along the road to where it is now. The straight way there cuts the corners.</summary>
    private void OnNews(Vehicle inVehicle)
    {
        if (networkStates is not [.., var last, var news]) return;
        var (silence, from, to) = (news.serverTime - last.serverTime, Of(last), Of(news));
        mReckoning.Learn(inVehicle, from, to, (float)silence);
        if (silence is < ShortSilence or > LongSilence) return;

        var (before, pace) = (networkStates.Count - 2, GetPace(networkStates.Count - 2));
        var drive = GetTimeOn([(last.serverTime, PlaceOf(from)), .. GuessWay(inVehicle, before, silence * 2)], PlaceOf(to), news.serverTime) - last.serverTime;
        var beside = PlaceOf(to) - mReckoning.Drive(inVehicle, from, pace, (float)drive).Position;
        var count = (int)(silence / Interval);
        for (var i = 1; i < count; i++)
        {
            var t = (float)i / count;
            var (place, forward) = mReckoning.Drive(inVehicle, from, pace, (float)drive * t);
            var state = NetworkStatePool<FrequentNetworkState>.Get();
            state.Clone(from);
            (state.positionX, state.positionZ, state.heading) = (place.x + beside.x * t, place.z + beside.z * t, HeadingOf(forward));
            state.speed = (int)SimMathf.Lerp(from.speed, to.speed, t);
            InsertBeforeNewest(new(last.serverTime + silence * t, state));
        }
    }

    protected override void Interpolate(Vehicle inVehicle, NetworkStateEntry inMostRecent, NetworkStateEntry inPrevious, float inTime01)
    {
        var time = inPrevious.serverTime + (inMostRecent.serverTime - inPrevious.serverTime) * inTime01;
        if (inMostRecent.serverTime != previousPacketServerTime || mMode != Mode.Interpolate || mSourceState == null || mDestinationState == null)
        {
            var (from, to) = (Of(inPrevious), Of(inMostRecent));
            var place = SimVector3.Lerp(PlaceOf(from), PlaceOf(to), inTime01);
            var isLost = mSilence > ShortSilence && (Flat(inVehicle.position) - place).magnitude > GlidesAtMost;
            (mSourceState, mDestinationState, mSilence) = (isLost ? inPrevious : GetShown(inVehicle, inPrevious), inMostRecent, 0);
        }
        Show(inVehicle, time, inMostRecent, Mode.Interpolate);
    }

    protected override void Extrapolate(Vehicle inVehicle, NetworkStateEntry inMostRecent, NetworkStateEntry inPrevious, double inTimeSinceLastPacket)
    {
        var time = inMostRecent.serverTime + inTimeSinceLastPacket;
        mSilence = inTimeSinceLastPacket;
        if (inMostRecent.serverTime != previousPacketServerTime || mSourceState == null || mDestinationState == null || time > mDestinationState.serverTime)
        {
            mSourceState = GetShown(inVehicle, inMostRecent);
            mDestinationState = CreateExtrapolatedPacket(inVehicle, inPrevious, inMostRecent, mMode == Mode.Interpolate ? 0.15f : 0,
                (float)(inTimeSinceLastPacket + GameTimer.baseSimulationDeltaTime + (inTimeSinceLastPacket > GuessAhead * 2 ? ShortGuess : GuessAhead)));
        }
        Show(inVehicle, time, inMostRecent, Mode.Extrapolate);
    }

    private void Show(Vehicle car, double time, NetworkStateEntry packet, Mode mode)
    {
        UpdateVehicleData(car, (float)MathsUtility.NormaliseValue(time, mDestinationState!.serverTime, mSourceState!.serverTime));
        (previousTimeStamp, previousPacketServerTime, mMode) = (time, packet.serverTime, mode);
    }

    /// <summary>The car as it is shown; the given news before it has been shown at all.</summary>
    private NetworkStateEntry GetShown(Vehicle car, NetworkStateEntry first) => double.IsNaN(previousTimeStamp) ? first : new(previousTimeStamp, new FrequentNetworkState
    {
        positionX = car.position.x, positionZ = car.position.z, heading = car.heading01, speed = (int)car.speed,
        ERSCharge01 = car.vehicleData.ERSCharge01, attackModeCharge01 = car.vehicleData.attackModeCharge01, fanBoostTime01 = car.vehicleData.fanBoostTime01,
    });

    private void UpdateVehicleData(Vehicle car, float t)
    {
        var (from, to) = (Of(mSourceState!), Of(mDestinationState!));
        var way = GetWay(from.speed, to.speed, (float)(mDestinationState!.serverTime - mSourceState!.serverTime), t);
        var heading = Quaternion.Lerp(Turn(car.heading01), Quaternion.Lerp(Turn(from.heading), Turn(to.heading), t), 0.75f);
        Place(car, SimVector3.Lerp(PlaceOf(from), PlaceOf(to), way),
            MathsUtility.NormalizeEulerAngle01(2 * MathF.Atan2(heading.Y, heading.W) * SimMathf.Rad2Deg));

        var data = car.vehicleData;
        data.ERSCharge01 = SimMathf.Lerp(from.ERSCharge01, to.ERSCharge01, t);
        data.attackModeCharge01 = SimMathf.Lerp(from.attackModeCharge01, to.attackModeCharge01, t);
        data.fanBoostTime01 = SimMathf.Lerp(from.fanBoostTime01, to.fanBoostTime01, t);
    }

    private static Quaternion Turn(float heading01) => Quaternion.CreateFromAxisAngle(Vector3.UnitY, heading01 * MathF.Tau);

    /// <summary>How much of the way a car has covered that changes its speed evenly.</summary>
    public static float GetWay(float startSpeed, float endSpeed, float duration, float time01)
    {
        if (duration <= 0 || startSpeed == endSpeed) return time01;
        var acceleration = (endSpeed - startSpeed) / duration;
        return MathsUtility.NormaliseValue(
            PhysicsUtility.GetDistanceWhilstChangingSpeed(startSpeed, startSpeed + acceleration * duration * time01, acceleration),
            PhysicsUtility.GetDistanceWhilstChangingSpeed(startSpeed, endSpeed, acceleration), 0);
    }

    private static void Place(Vehicle car, SimVector3 position, float heading01)
    {
        car.SetPosition(position);
        car.SetRotation(heading01);
        car.pathController.SetDistanceOnTrackPath01(position);
    }

    protected override void SetStateData(Vehicle inVehicle, NetworkStateEntry inMostRecent)
    {
        var state = Of(inMostRecent);
        if (inVehicle is RacingVehicle racing) racing.mStandingsPosition = state.standingsPosition;
        inVehicle.vehicleData.UpdateStrategyStatus(inMostRecent.serverTime, (SessionStrategy.Status)state.currentStrategyState);
        inVehicle.vehicleData.SetCurrentBehaviour((AIBehaviourStateManager.Behaviour)state.currentBehaviour);
        inVehicle.speed = state.speed;
        inVehicle.pathController.UpdateCurrentPath((PathController.PathType)state.currentPathType, state.previousGateID);
    }

    // ---- Guessing ----

    /// <summary>Where the car will be some time after the last news, if it drives on as it did.</summary>
    private NetworkStateEntry CreateExtrapolatedPacket(Vehicle car, NetworkStateEntry inPrevious, NetworkStateEntry inMostRecent, float slowDown, float ahead)
    {
        var (last, before) = (Of(inMostRecent), Of(inPrevious));

        // News that arrives on each other's heels would send the car round the world.
        var interval = Math.Max((float)(inMostRecent.serverTime - inPrevious.serverTime), (float)GameTimer.baseSimulationDeltaTime);
        var position = PlaceOf(last);
        var move = position - PlaceOf(before);
        var heading = last.heading;
        if (move.magnitude > 0 || last.currentStrategyState == (int)SessionStrategy.Status.WaitingForSetupCompletion)
        {
            (position, var forward) = mReckoning.Drive(car, last, move.magnitude / interval, ahead);
            // A car never turns back because of a guess.
            var (sin, cos) = MathF.SinCos(car.heading01 * MathF.Tau);
            var straight = new SimVector3(sin, 0, cos);
            if (SimVector3.Dot(position - Flat(car.position), straight) < 0)
                (position, forward) = (Flat(car.position) + straight * Math.Min(0.1f * ahead * move.magnitude / interval, CreepsAtMost), straight);
            heading = HeadingOf(forward);
        }
        return new(inMostRecent.serverTime + ahead, new FrequentNetworkState
        {
            positionX = position.x, positionZ = position.z, heading = heading, speed = (int)(last.speed * (1 - slowDown)),
            ERSCharge01 = GoOn(before.ERSCharge01, last.ERSCharge01),
            attackModeCharge01 = GoOn(before.attackModeCharge01, last.attackModeCharge01),
            fanBoostTime01 = GoOn(before.fanBoostTime01, last.fanBoostTime01),
        });

        float GoOn(float from, float to) => Math.Clamp(to + (to - from) * ahead / interval, 0, 1);
    }

    private static float HeadingOf(SimVector3 forward) => MathsUtility.NormalizeEulerAngle01(MathF.Atan2(forward.x, forward.z) * SimMathf.Rad2Deg);

    /// <summary>So far a car that is ahead of the guess creeps on, in metres.</summary>
    private const float CreepsAtMost = 2;

    private static SimVector3 Flat(SimVector3 vector) => new(vector.x, 0, vector.z);
}
