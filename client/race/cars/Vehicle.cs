using System.Numerics;

/// <summary>
/// A car of the race as the game shows it. It doesn't drive by itself:
/// the simulation or the match server provides its position and state.
/// </summary>
public abstract class Vehicle
{
    public enum PedalState { Braking, Accelerating, Cruising }

    /// <summary>Cars stand this far above the road, whatever height the race reports.</summary>
    private const float Height = 0.1f;

    /// <summary>How many samples are averaged to turn the simulation's steps into one smooth motion.</summary>
    private const int Samples = 10;

    /// <summary>The longest time over which positions are averaged, in seconds.</summary>
    private const float LongestAverage = 0.3f;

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

    /// <summary>The car's last positions and directions, newest first, each with the length of its frame in seconds.</summary>
    private readonly (Vector3 Place, Vector3 Ahead, float Seconds)[] mQueuedPositions = new (Vector3, Vector3, float)[Samples];
    private long mPositionFrame = -1, mRotationFrame = -1;

    public VisualVehicle? visualVehicle => mVisualVehicle;

    /// <summary>The transform of the car's model. Only call this for cars that were created with a model.</summary>
    public Transform visualTransform => mVisualVehicle!.Node.Transform;

    /// <summary>The car's position as the race reports it, without smoothing.</summary>
    public SimVector3 position { get; private set; }

    /// <summary>The direction in which the car points, as a share of a full turn to the right.</summary>
    public float heading01 { get; private set; }

    public virtual void OnSessionStart() { }

    /// <summary>Receives an update from a race that runs on a match server.</summary>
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

    /// <param name="between">
    /// Where to draw the car: a position interpolated between two simulation steps. The car has
    /// to move evenly, although the simulation takes more steps in some frames than in others.
    /// </param>
    public void SetPosition(SimVector3 inPosition, SimVector3? between = null)
    {
        position = inPosition;
        // For a race on a match server this is called once per step, so perhaps several times a frame.
        if (mVisualVehicle == null || mPositionFrame == Clock.Frame) return;
        mPositionFrame = Clock.Frame;
        var shown = between ?? inPosition;
        Queue(new(shown.x, Height, shown.z));
        visualTransform.Position = SmoothAlongTheWay();
    }

    /// <summary>Call after <see cref="SetPosition"/>.</summary>
    public void SetRotation(float inHeading)
    {
        heading01 = inHeading;
        if (mVisualVehicle == null || mRotationFrame == Clock.Frame) return;
        mRotationFrame = Clock.Frame;
        var (sin, cos) = MathF.SinCos(inHeading * MathF.Tau);
        var way = mQueuedPositions;
        way[0].Ahead = new(sin, 0, cos);
        // A car that was just placed is treated as if it had always pointed this way.
        // Otherwise it would turn with a jerk, and so would the camera behind it.
        for (var i = 1; i < Samples; i++)
            if (way[i].Ahead == default) way[i].Ahead = way[0].Ahead;
        var ahead = SmoothAhead();
        if (MathsUtility.CanBeSafelyNormalized(ahead)) visualTransform.Rotation = Angles.Look(ahead);
    }

    /// <summary>Clears the stored positions. Call when the car is placed somewhere instead of driving there.</summary>
    public void ForgetWay()
    {
        Array.Clear(mQueuedPositions);
        mVisualVehicle?.steering.Forget();
    }

    private void Queue(Vector3 position)
    {
        const float put = 60;
        var way = mQueuedPositions;
        if (way[0].Place == default || Vector3.DistanceSquared(way[0].Place, position) > put * put) Array.Fill(way, (position, default, GameTimer.deltaTime));
        // A car that is stopped at a given position may have been beyond it already, and must not roll back.
        var ahead = way[0].Place - way[^1].Place;
        for (var i = 0; i < Samples - 1 && Vector3.Dot(position - way[i].Place, ahead) < 0; i++) way[i].Place = position;
        Array.Copy(way, 0, way, 1, Samples - 1);
        way[0] = (position, default, GameTimer.deltaTime);
    }

    /// <summary>
    /// The mean of the last samples, measured along the path that the car
    /// took: a mean of the positions would cut corners, even through walls.
    /// </summary>
    private Vector3 SmoothAlongTheWay()
    {
        var way = mQueuedPositions;
        // Always average over the same time: otherwise a car would move as far in a short frame as in a long one.
        var (length, sum, time) = (0f, 0f, 0f);
        for (var i = 1; i < Samples && time < LongestAverage; i++)
        {
            var share = Math.Min(1, (LongestAverage - time) / way[i - 1].Seconds);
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

    /// <summary>
    /// A point between b and c on a smooth curve. The motion stays even
    /// although uneven frames and braking space the positions unevenly.
    /// </summary>
    private static Vector3 Curve(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float t)
    {
        var length = Vector3.Distance(b, c);
        var (from, to) = ((c - a) * (length / (Vector3.Distance(a, b) + length)), (d - b) * (length / (length + Vector3.Distance(c, d))));
        return b + (c - b) * (t * t * (3 - 2 * t)) + (from * (1 - t) - to * t) * (t * (1 - t));
    }

    /// <summary>The mean direction, over the same time as the position: otherwise the car would turn too early or too late.</summary>
    private Vector3 SmoothAhead()
    {
        var (sum, time) = (Vector3.Zero, 0f);
        for (var i = 1; i < Samples && time < LongestAverage; i++)
        {
            var seconds = Math.Min(mQueuedPositions[i - 1].Seconds, LongestAverage - time);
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
