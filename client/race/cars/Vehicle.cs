using System.Numerics;

/// <summary>
/// A car of the race as the game shows it. It doesn't drive by itself:
/// the simulation or the match server provides its position and state.
/// </summary>
public abstract class Vehicle
{
    public enum PedalState { Braking, Accelerating, Cruising }

    /// <summary>Cars are drawn this many metres above the road, whatever height the race reports.</summary>
    private const float Height = 0.1f;

    /// <summary>Over how many recent positions a car's position is averaged, so that it moves smoothly.</summary>
    private const int PositionSmoothingSampleCount = 10;

    /// <summary>The longest time over which positions are averaged, in seconds.</summary>
    private const float MaxPositionSmoothingSeconds = 0.3f;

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

    /// <summary>
    /// The car's last positions and directions, newest first, each with the length of its frame in seconds.
    /// </summary>
    private readonly (Vector3 Place, Vector3 Ahead, float Seconds)[] mQueuedPositions =
        new (Vector3, Vector3, float)[PositionSmoothingSampleCount];
    private long mFrameOfLastModelMove = -1, mFrameOfLastModelRotation = -1;

    public VisualVehicle? visualVehicle => mVisualVehicle;

    /// <summary>The transform of the car's model. Only call this for cars that were created with a model.</summary>
    public Transform visualTransform => mVisualVehicle!.Node.Transform;

    /// <summary>The car's position as the race reports it, without smoothing.</summary>
    public SimVector3 position { get; private set; }

    /// <summary>The direction in which the car points, as a share of a full clockwise turn, from 0 to 1.</summary>
    public float headingInFullTurns { get; private set; }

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
        mVisualVehicle = null;
        mVisualVehicleManager = null;
    }

    /// <param name="interpolatedPosition">
    /// Where to draw the car: a position interpolated between two simulation steps. The car has
    /// to move evenly, although the simulation takes more steps in some frames than in others.
    /// </param>
    public void SetPosition(SimVector3 inPosition, SimVector3? interpolatedPosition = null)
    {
        position = inPosition;
        // Move the model only once per frame. In a race on a match
        // server, this method may be called several times per frame.
        if (mVisualVehicle == null || mFrameOfLastModelMove == Clock.FrameNumber) return;
        mFrameOfLastModelMove = Clock.FrameNumber;
        var drawnPosition = interpolatedPosition ?? inPosition;
        Queue(new(drawnPosition.x, Height, drawnPosition.z));
        visualTransform.Position = GetSmoothedPosition();
    }

    /// <summary>
    /// Turns the car. Call <see cref="SetPosition"/> first, because the direction is stored with the newest position.
    /// </summary>
    /// <param name="inHeading">The direction as a share of a full clockwise turn, from 0 to 1.</param>
    public void SetRotation(float inHeading)
    {
        headingInFullTurns = inHeading;
        if (mVisualVehicle == null || mFrameOfLastModelRotation == Clock.FrameNumber) return;
        mFrameOfLastModelRotation = Clock.FrameNumber;
        var (sin, cos) = MathF.SinCos(inHeading * MathF.Tau);
        var recentPositions = mQueuedPositions;
        recentPositions[0].Ahead = new(sin, 0, cos);
        // A car that was just placed is treated as if it had always pointed this way.
        // Otherwise it would turn with a jerk, and so would the camera behind it.
        for (var i = 1; i < PositionSmoothingSampleCount; i++)
            if (recentPositions[i].Ahead == default)
                recentPositions[i].Ahead = recentPositions[0].Ahead;
        var ahead = GetSmoothedDirection();
        if (MathsUtility.CanBeSafelyNormalized(ahead)) visualTransform.Rotation = Angles.GetLookRotation(ahead);
    }

    /// <summary>
    /// Clears the stored positions. Call when the car is moved to another position at once instead of driving there.
    /// </summary>
    public void ResetPositionSmoothing()
    {
        Array.Clear(mQueuedPositions);
        mVisualVehicle?.motionSmoother.ForgetRoadDirection();
    }

    private void Queue(Vector3 position)
    {
        const float minJumpDistance = 60;
        var recentPositions = mQueuedPositions;
        if (recentPositions[0].Place == default || Vector3.DistanceSquared(recentPositions[0].Place, position)
            > minJumpDistance * minJumpDistance)
            Array.Fill(recentPositions, (position, default, GameTimer.deltaTime));
        // When a car stops, for example to wait for its pit box, the simulation may set it back a little, to the
        // exact place. Replace the stored positions beyond this place. Otherwise the car would be seen rolling back.
        var ahead = recentPositions[0].Place - recentPositions[^1].Place;
        for (var i = 0;
            i < PositionSmoothingSampleCount - 1 && Vector3.Dot(position - recentPositions[i].Place, ahead) < 0;
            i++)
            recentPositions[i].Place = position;
        Array.Copy(recentPositions, 0, recentPositions, 1, PositionSmoothingSampleCount - 1);
        recentPositions[0] = (position, default, GameTimer.deltaTime);
    }

    /// <summary>
    /// The car's average position over the last moments, measured along the path that it
    /// took. A plain average of the coordinates would cut corners, even through walls.
    /// </summary>
    private Vector3 GetSmoothedPosition()
    {
        var recentPositions = mQueuedPositions;
        // Average the car's position over a fixed time, not over a fixed number of frames. Otherwise the car
        // would move as far in a short frame as in a long one, and would seem to change its speed all the time.
        var length = 0f;
        var sum = 0f;
        var time = 0f;
        for (var i = 1; i < PositionSmoothingSampleCount && time < MaxPositionSmoothingSeconds; i++)
        {
            var share = Math.Min(1, (MaxPositionSmoothingSeconds - time) / recentPositions[i - 1].Seconds);
            var step = Vector3.Distance(recentPositions[i - 1].Place, recentPositions[i].Place) * share;
            var seconds = recentPositions[i - 1].Seconds * share;
            sum += (length + step / 2) * seconds;
            length += step;
            time += seconds;
        }
        var back = time > 0 ? sum / time : 0;
        for (var i = 1; i < PositionSmoothingSampleCount; i++)
        {
            var step = Vector3.Distance(recentPositions[i - 1].Place, recentPositions[i].Place);
            if (back <= step)
                return step < 1e-4f
                    ? recentPositions[i].Place
                    : GetCurvePoint(recentPositions[Math.Max(0, i - 2)].Place, recentPositions[i - 1].Place,
                        recentPositions[i].Place,
                        recentPositions[Math.Min(PositionSmoothingSampleCount - 1, i + 1)].Place, back / step);
            back -= step;
        }
        return recentPositions[^1].Place;
    }

    /// <summary>
    /// A point on a smooth curve from b (t = 0) to c (t = 1). The positions before and after them, a and d,
    /// and the distances between all four shape the curve, so that the car moves without jerks.
    /// </summary>
    private static Vector3 GetCurvePoint(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float t)
    {
        var length = Vector3.Distance(b, c);
        var from = (c - a) * (length / (Vector3.Distance(a, b) + length));
        var to = (d - b) * (length / (length + Vector3.Distance(c, d)));
        return b + (c - b) * (t * t * (3 - 2 * t)) + (from * (1 - t) - to * t) * (t * (1 - t));
    }

    /// <summary>The car's average direction over the last moments. It covers the same time as the
    /// average position, because otherwise the car would turn too early or too late.</summary>
    private Vector3 GetSmoothedDirection()
    {
        var (sum, time) = (Vector3.Zero, 0f);
        for (var i = 1; i < PositionSmoothingSampleCount && time < MaxPositionSmoothingSeconds; i++)
        {
            var seconds = Math.Min(mQueuedPositions[i - 1].Seconds, MaxPositionSmoothingSeconds - time);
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

    public SafetyVehicle(VisualVehicleManager? visualVehicleManager)
    {
        name = "Safety Vehicle";
        enabled = true;
        mVisualVehicleManager = visualVehicleManager;
        mVisualVehicle = visualVehicleManager?.CreateCar(name, this);
        pathController.Start(this);
    }

    public override void AddNetworkState(NetworkStateEntry inState)
    {
        if (inState.networkState is not SafetyCarFrequentNetworkState newState) return;
        safetyCarStateController.ReceiveNetworkState(this, inState.serverTime, newState);
        newState.ReturnToPool();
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
