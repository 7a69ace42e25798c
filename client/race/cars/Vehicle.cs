using System.Numerics;

/// <summary>
/// A car of the race as the game shows it. It doesn't drive: whoever runs the race writes into it where it is and how it
/// fares.
/// </summary>
public abstract class Vehicle
{
    public enum PedalState { Braking, Accelerating, Cruising }

    /// <summary>Cars stand this far above the road, whatever height the race reports.</summary>
    private const float Height = 0.1f;

    /// <summary>Over so many samples the steps of the simulation become one motion.</summary>
    private const int Samples = 10;

    /// <summary>Seconds over which a car's places are evened out.</summary>
    private const float Longest = 0.3f;

    public int id;
    public string name = "";
    public float speed;
    public bool enabled, movementEnabled = true;
    public float currentAcceleration, currentBraking;
    public readonly PathController pathController = new();
    public readonly SessionTimer timer = new();
    public readonly MultiplayerVehicleData vehicleData = new();
    public readonly MultiplayerTargetVehicleData targetVehicleData = new();

    protected VisualVehicle? mVisualVehicle;
    protected VisualVehicleManager? mVisualVehicleManager;

    /// <summary>Where it was and which way it pointed, from the newest to the oldest, each with the seconds of its frame.</summary>
    private readonly (Vector3 Place, Vector3 Ahead, float Seconds)[] mQueuedPositions = new (Vector3, Vector3, float)[Samples];
    private long mPlacedIn = -1, mTurnedIn = -1;

    public VisualVehicle? visualVehicle => mVisualVehicle;

    /// <summary>Only for cars that were made with a picture.</summary>
    public Transform visualTransform => mVisualVehicle!.Node.Transform;

    /// <summary>Where the race has the car, without any smoothing.</summary>
    public SimVector3 position { get; private set; }

    /// <summary>As a share of a full turn to the right.</summary>
    public float heading01 { get; private set; }

    public virtual void OnSessionStart() { }

    /// <summary>News of a race that runs elsewhere.</summary>
    public virtual void AddNetworkState(NetworkStateEntry inState) { }
    public virtual void SimulationUpdate() => pathController.SimulationUpdate();
    public virtual void Update() { }
    public virtual void Hide() => GameUtility.SetActive(mVisualVehicle?.Node, false);
    public virtual void UnHide() => GameUtility.SetActive(mVisualVehicle?.Node, true);

    public virtual void Destroy()
    {
        if (mVisualVehicle != null) mVisualVehicleManager?.DestroyCar(mVisualVehicle);
        (mVisualVehicle, mVisualVehicleManager) = (null, null);
    }

    /// <param name="between">Between two steps of the race: a frame may take more of them than the next, and the car has to move evenly.</param>
    public void SetPosition(SimVector3 inPosition, SimVector3? between = null)
    {
        position = inPosition;
        // A race of the match server is told once for each of its steps.
        if (mVisualVehicle == null || mPlacedIn == Clock.Frame) return;
        mPlacedIn = Clock.Frame;
        var shown = between ?? inPosition;
        Queue(new(shown.x, Height, shown.z));
        visualTransform.Position = SmoothAlongTheWay();
    }

    /// <summary>After its position.</summary>
    public void SetRotation(float inHeading)
    {
        heading01 = inHeading;
        if (mVisualVehicle == null || mTurnedIn == Clock.Frame) return;
        mTurnedIn = Clock.Frame;
        var (sin, cos) = MathF.SinCos(inHeading * MathF.Tau);
        var way = mQueuedPositions;
        way[0].Ahead = new(sin, 0, cos);
        // Where it is put it has stood like that for long: else the next few samples would turn it, and the camera behind it, at once.
        for (var i = 1; i < Samples; i++)
            if (way[i].Ahead == default) way[i].Ahead = way[0].Ahead;
        var ahead = SmoothAhead();
        if (MathsUtility.CanBeSafelyNormalized(ahead)) visualTransform.Rotation = Angles.Look(ahead);
    }

    /// <summary>It is put somewhere, and has not driven there.</summary>
    public void ForgetWay()
    {
        Array.Clear(mQueuedPositions);
        mVisualVehicle?.steering.Forget();
    }

    private void Queue(Vector3 place)
    {
        const float put = 60;
        var way = mQueuedPositions;
        if (way[0].Place == default || Vector3.DistanceSquared(way[0].Place, place) > put * put) Array.Fill(way, (place, default, GameTimer.deltaTime));
        // A car that is stopped at its place may have been beyond it already, and must not roll back.
        var ahead = way[0].Place - way[^1].Place;
        for (var i = 0; i < Samples - 1 && Vector3.Dot(place - way[i].Place, ahead) < 0; i++) way[i].Place = place;
        Array.Copy(way, 0, way, 1, Samples - 1);
        way[0] = (place, default, GameTimer.deltaTime);
    }

    /// <summary>
    /// The mean of the last samples, measured along the way that the car took: a mean of places would cut corners, at the
    /// pace of a race through walls.
    /// </summary>
    private Vector3 SmoothAlongTheWay()
    {
        var way = mQueuedPositions;
        // Over the same time whatever the frames took: else a car would go as far in a short one as in a long one.
        var (length, sum, time) = (0f, 0f, 0f);
        for (var i = 1; i < Samples && time < Longest; i++)
        {
            var share = Math.Min(1, (Longest - time) / way[i - 1].Seconds);
            var (step, seconds) = (Vector3.Distance(way[i - 1].Place, way[i].Place) * share, way[i - 1].Seconds * share);
            sum += (length + step / 2) * seconds;
            length += step;
            time += seconds;
        }
        var back = time > 0 ? sum / time : 0;
        for (var i = 1; i < Samples; i++)
        {
            var step = Vector3.Distance(way[i - 1].Place, way[i].Place);
            if (back <= step)
                return step < 1e-4f ? way[i].Place : Curve(way[Math.Max(0, i - 2)].Place, way[i - 1].Place, way[i].Place, way[Math.Min(Samples - 1, i + 1)].Place, back / step);
            back -= step;
        }
        return way[^1].Place;
    }

    /// <summary>From the second of four places to the third. They lie unevenly where frames are uneven or the car brakes, and it goes on evenly all the same.</summary>
    private static Vector3 Curve(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float t)
    {
        var length = Vector3.Distance(b, c);
        var (from, to) = ((c - a) * (length / (Vector3.Distance(a, b) + length)), (d - b) * (length / (length + Vector3.Distance(c, d))));
        return b + (c - b) * (t * t * (3 - 2 * t)) + (from * (1 - t) - to * t) * (t * (1 - t));
    }

    /// <summary>Over the same time as its place: else its nose would come round a corner later than the car.</summary>
    private Vector3 SmoothAhead()
    {
        var (sum, time) = (Vector3.Zero, 0f);
        for (var i = 1; i < Samples && time < Longest; i++)
        {
            var seconds = Math.Min(mQueuedPositions[i - 1].Seconds, Longest - time);
            sum += (mQueuedPositions[i - 1].Ahead + mQueuedPositions[i].Ahead) * seconds;
            time += seconds;
        }
        return sum;
    }
}

/// <summary>The car that leads the field while the track is cleared.</summary>
public sealed class SafetyVehicle : Vehicle
{
    public SafetyCarStateController safetyCarStateController { get; } = new();

    public SafetyVehicle(VisualVehicleManager? visuals)
    {
        name = "Safety Vehicle";
        enabled = true;
        mVisualVehicleManager = visuals;
        mVisualVehicle = visuals?.CreateCar(name, this);
        pathController.Start(this);
    }

    public override void AddNetworkState(NetworkStateEntry inState)
    {
        if (inState.networkState is not SafetyCarFrequentNetworkState news) return;
        safetyCarStateController.ReceiveNetworkState(this, inState.serverTime, news);
        news.ReturnToPool();
    }

    public override void OnSessionStart()
    {
        vehicleData.OnSessionStart();
        safetyCarStateController.ClearAccumulatedStates();
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        safetyCarStateController.Update(this);
    }
}
