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
    private readonly Vector3[] mQueuedPositions = new Vector3[Samples], mQueuedDirections = new Vector3[Samples];
    private readonly float[] mQueuedSeconds = new float[Samples];
    private int mNextQueuedPositionIndex, mNextQueuedDirectionsIndex;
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
        visualTransform.Position = SmoothAlongTheWay(new Vector3(shown.x, Height, shown.z));
    }

    public void SetRotation(float inHeading)
    {
        heading01 = inHeading;
        if (mVisualVehicle == null || mTurnedIn == Clock.Frame) return;
        mTurnedIn = Clock.Frame;
        var (sin, cos) = MathF.SinCos(inHeading * MathF.Tau);
        var ahead = Smooth(new Vector3(sin, 0, cos));
        if (MathsUtility.CanBeSafelyNormalized(ahead)) visualTransform.Rotation = Angles.Look(ahead);
    }

    /// <summary>It is put somewhere, and has not driven there.</summary>
    public void ForgetWay()
    {
        Array.Clear(mQueuedPositions);
        Array.Clear(mQueuedDirections);
    }

    /// <summary>
    /// The mean of the last samples, measured along the way that the car took: a mean of places would cut corners, at the
    /// pace of a race through walls.
    /// </summary>
    private Vector3 SmoothAlongTheWay(Vector3 sample)
    {
        const float put = 60;
        var last = mQueuedPositions[(mNextQueuedPositionIndex + Samples - 1) % Samples];
        if (last != Vector3.Zero && Vector3.DistanceSquared(last, sample) > put * put) ForgetWay();
        // A car that is stopped at its place may have been beyond it already, and must not roll back.
        var (oldest, ahead) = (mQueuedPositions[mNextQueuedPositionIndex], last - mQueuedPositions[mNextQueuedPositionIndex]);
        for (var i = 1; i < Samples && oldest != Vector3.Zero; i++)
        {
            ref var beyond = ref mQueuedPositions[(mNextQueuedPositionIndex + Samples - i) % Samples];
            if (Vector3.Dot(sample - beyond, ahead) >= 0) break;
            beyond = sample;
        }
        mQueuedPositions[mNextQueuedPositionIndex] = sample;
        mQueuedSeconds[mNextQueuedPositionIndex] = GameTimer.deltaTime;
        mNextQueuedPositionIndex = (mNextQueuedPositionIndex + 1) % Samples;

        // From the newest back to the oldest.
        Span<Vector3> way = stackalloc Vector3[Samples];
        Span<float> took = stackalloc float[Samples];
        var count = 0;
        for (var i = 1; i <= Samples; i++)
        {
            var at = (mNextQueuedPositionIndex + Samples - i) % Samples;
            if (mQueuedPositions[at] != Vector3.Zero) (way[count], took[count++]) = (mQueuedPositions[at], mQueuedSeconds[at]);
        }
        // Over the same time whatever the frames took: else a car would go as far in a short one as in a long one.
        var (length, sum, time) = (0f, 0f, 0f);
        for (var i = 1; i < count && time < Longest; i++)
        {
            var seconds = Math.Min(took[i - 1], Longest - time);
            var step = Vector3.Distance(way[i - 1], way[i]) * seconds / took[i - 1];
            sum += (length + step / 2) * seconds;
            length += step;
            time += seconds;
        }
        var back = time > 0 ? sum / time : 0;
        for (var i = 1; i < count; i++)
        {
            var step = Vector3.Distance(way[i - 1], way[i]);
            if (back > step)
            {
                back -= step;
                continue;
            }
            return step < 1e-4f ? way[i] : Curve(way[Math.Max(0, i - 2)], way[i - 1], way[i], way[Math.Min(count - 1, i + 1)], back / step);
        }
        return way[Math.Max(0, count - 1)];
    }

    /// <summary>From the second of four places to the third. They lie unevenly where frames are uneven or the car brakes, and it goes on evenly all the same.</summary>
    private static Vector3 Curve(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float t)
    {
        var length = Vector3.Distance(b, c);
        var (from, to) = ((c - a) * (length / (Vector3.Distance(a, b) + length)), (d - b) * (length / (length + Vector3.Distance(c, d))));
        return b + (c - b) * (t * t * (3 - 2 * t)) + (from * (1 - t) - to * t) * (t * (1 - t));
    }

    /// <summary>Over the same time as its place: else its nose would come round a corner later than the car.</summary>
    private Vector3 Smooth(Vector3 sample)
    {
        // On the grid it has stood like that for long: else the next few samples would turn it, and the camera behind it, at once.
        if (mQueuedDirections[mNextQueuedDirectionsIndex] == Vector3.Zero) Array.Fill(mQueuedDirections, sample);
        mQueuedDirections[mNextQueuedDirectionsIndex] = sample;
        mNextQueuedDirectionsIndex = (mNextQueuedDirectionsIndex + 1) % Samples;
        var (sum, time) = (Vector3.Zero, 0f);
        for (var i = 1; i < Samples && time < Longest; i++)
        {
            var seconds = Math.Min(mQueuedSeconds[(mNextQueuedPositionIndex + Samples - i) % Samples], Longest - time);
            var newer = mQueuedDirections[(mNextQueuedDirectionsIndex + Samples - i) % Samples];
            var older = mQueuedDirections[(mNextQueuedDirectionsIndex + Samples - i - 1) % Samples];
            sum += (newer + older) * seconds;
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
