/*
 * Simulates how a car moves along the track, in fixed steps. SimulationUpdate records the old
 * position and runs the behaviours and the performance model, but doesn't move the car itself;
 * that is the job of Move, which a subclass can call. Move steers first, then turns the desired
 * speed into a new speed, velocity and position, and at last refreshes the path data.
 * PostSimulationUpdate then corrects the height and hands the position to the interpolator, which
 * PostUpdate reads for each frame. Braking, acceleration and top speed limits are shared state
 * that lasts until UpdateSpeed has used it.
 */
namespace VLTShared;

/// <summary>
/// A simulated car. It moves at the speed and in the direction that its speed and steering managers choose.
/// </summary>
public class Vehicle
{
    public enum PedalState { Braking, Accelerating, Cruising }

    /// <summary>
    /// The acceleration ramp in UpdateSpeed reads this, not the animated mThrottle, which has its
    /// own, longer timing.
    /// </summary>
    private const float kSecondsToFullThrottle = 0.75f;
    private const float kMaxStoppedSpeed = 3f;

    /// <summary>Raised when the car passes the start/finish gate.</summary>
    public Action? OnLapEnd;

    public int id;
    public string name = "";
    public float speed;
    public bool enabled;
    public bool movementEnabled = true;
    public float currentAcceleration;
    public float currentBraking;

    /// <summary>The car's race, cached because every step reads it.</summary>
    public readonly RaceManager race;

    internal readonly PathStateManager mPathStateManager;
    internal readonly AIBehaviourStateManager mBehaviourManager;
    internal readonly SpeedManager mSpeedManager;
    internal readonly SteeringManager mSteeringManager;
    internal readonly PathController mPathController;
    internal readonly SessionPerformance mPerformance;
    internal readonly PathTransform mTransform;
    internal readonly CollisionBounds mCollisionBounds;
    internal readonly AnimatedFloat mThrottle;
    internal readonly PathTransformInterpolator mTransformInterpolator;

    internal SimVector3 mVelocity;
    /// <summary>
    /// Starts as Braking to match the closed throttle. SetPedalState ignores an unchanged state, so
    /// the first acceleration counts as a change and starts the throttle animation.
    /// </summary>
    internal PedalState mPedalState = PedalState.Braking;
    internal float mPedalStateTimer;
    internal float mBraking;
    /// <summary>
    /// float.MaxValue means "no limit", because any value passed to SetAcceleration is lower and
    /// wins. If GetAcceleration returns it unchanged, the car reaches its desired speed within one
    /// step.
    /// </summary>
    internal float mAcceleration = float.MaxValue;
    internal float mMaxSpeed = float.MaxValue;
    internal SimVector3 mPreviousPosition;
    internal bool mEligbleForPathSpaceAvoidance = true;
    internal float mThresholdDistanceCollisionCheck = 10f;
    internal float mDistanceCovered;

    /// <summary>
    /// Only creates the components. A subclass that builds on this constructor has to call
    /// InitialiseDrivingSimulation itself, after setting whatever the components read from the car.
    /// RaceManager.instance must already be the car's race, because it is stored here for good.
    /// </summary>
    protected Vehicle()
    {
        race = RaceManager.instance;
        mPathStateManager = new PathStateManager();
        mBehaviourManager = new AIBehaviourStateManager();
        mSpeedManager = new SpeedManager();
        mSteeringManager = new SteeringManager();
        mPathController = new PathController();
        mPerformance = new SessionPerformance();
        mTransform = new PathTransform();
        mCollisionBounds = new CollisionBounds();
        mThrottle = new AnimatedFloat();
        mTransformInterpolator = new PathTransformInterpolator();
    }

    public Vehicle(int id) : this()
    {
        this.id = id;
        name = "Vehicle";
        enabled = true;
        InitialiseDrivingSimulation();
    }

    /// <summary>Initialises the components that race cars and the safety car share.</summary>
    protected void InitialiseDrivingSimulation()
    {
        // All components exist by now, so each can reach the others through the car, but those
        // further down haven't been started yet.
        mPathStateManager.Start(this);
        mPerformance.Start(this);
        mSteeringManager.Start(this);
        mSpeedManager.Start(this);
        mPathController.Start(this);
        mBehaviourManager.Start(this);
        mThrottle.SetValue(0f, AnimatedFloat.Animation.DontAnimate);
        CreateCollisionBounds();
    }

    public SessionPerformance performance => mPerformance;
    public PathStateManager pathState => mPathStateManager;
    public SpeedManager speedManager => mSpeedManager;
    public SteeringManager steeringManager => mSteeringManager;
    public PathController pathController => mPathController;
    public PathTransform transform => mTransform;
    public PathTransformInterpolator transformInterpolator => mTransformInterpolator;
    public SimVector3 velocity { get => mVelocity; set => mVelocity = value; }
    public PedalState pedalState => mPedalState;
    public AnimatedFloat throttle => mThrottle;
    public CollisionBounds collisionBounds => mCollisionBounds;
    public float braking => mBraking;
    public float acceleration => mAcceleration;
    public AIBehaviourStateManager behaviourManager => mBehaviourManager;
    public float distanceCovered => mDistanceCovered;

    public virtual void PrepareForSession() => mPerformance.PrepareForSession();

    public virtual void Destroy()
    {
        OnLapEnd = null;
        mBehaviourManager.Destroy();
        mPathStateManager.Destroy();
    }

    public virtual void Hide() { }

    public virtual void UnHide() { }

    public virtual void Update() { }

    public virtual void SimulationUpdate()
    {
        // Has to come before the car moves, or the start of this step would be lost.
        mPreviousPosition = mTransform.position;
        mBehaviourManager.SimulationUpdate();
        mPerformance.SimulationUpdate();
    }

    /// <summary>Moves the car by one step, unless its movement is disabled.</summary>
    protected void Move()
    {
        if (movementEnabled)
        {
            // Steering goes first, because UpdateSpeed multiplies the new speed by
            // steeringDirection to get the velocity.
            UpdateSteering();
            UpdateSpeed();
            mThrottle.Update();
        }
        else
        {
            speed = 0f;
            mVelocity = default;
        }

        // Runs after the move, so that the path data match the new position. PostSimulationUpdate
        // takes the road height from them.
        mPathController.UpdatePathPositionData();
    }

    public virtual void OnFlagChange(SessionManager.Flag flag, SessionManager.Flag previousFlag) =>
        mBehaviourManager.OnFlagChange(flag);

    public virtual float GetBraking() => mBraking;

    public virtual float GetAcceleration() => mAcceleration;

    public virtual float GetTopSpeed() => 0f;

    public virtual bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) => true;

    // Limits for one step. The strongest braking and the lowest
    // acceleration and speed win. UpdateSpeed applies and resets them.
    public virtual void SetBraking(float value) => mBraking = SimMathf.Max(mBraking, SimMathf.Max(value, 0f));

    /// <summary>
    /// Negative values count as 0, which forbids acceleration. For example, calls with 8, 3 and 5
    /// in one step leave 3.
    /// </summary>
    public virtual void SetAcceleration(float value) =>
        mAcceleration = SimMathf.Min(mAcceleration, SimMathf.Max(value, 0f));

    public virtual void SetMaxSpeed(float value) => mMaxSpeed = SimMathf.Min(mMaxSpeed, SimMathf.Max(value, 0f));

    public virtual void OnEnterPath() => mSpeedManager.OnEnterPath();

    /// <summary>
    /// The sideways position on the path runs past 1 or -1 when the car is wide, so -1.2 is wide,
    /// but exactly 1 isn't.
    /// </summary>
    public virtual bool HasRunWide() => Math.Abs(mPathController.GetCurrentPath().pathSpace) > 1f;

    public virtual bool HasStopped() => speed < kMaxStoppedSpeed;

    public virtual void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        mPathStateManager.OnEnterGate(gateID, gateType);
        mSpeedManager.OnEnterGate(gateID, gateType);
    }

    public virtual void OnEnterStraight(PathData.Straight straight) => mPathStateManager.OnEnterStraight(straight);

    public virtual void OnEnterCorner(PathData.Corner corner) => mPathStateManager.OnEnterCorner(corner);

    public virtual bool CanPassVehicle(Vehicle? vehicle) => true;

    public virtual bool IsLightOn() => false;

    public virtual void SetEligibilityForPathSpaceAvoidance(bool value)
    {
        mEligbleForPathSpaceAvoidance = value;
        mPathController.UpdateIgnoredByOtherCars();
    }

    public bool GetEligableForPathStateAvoidance() => mEligbleForPathSpaceAvoidance;

    public float GetPathSpaceWidth() => mPathController.GetPathSpaceWidth(VehicleConstants.vehicleWidth);

    public void CreateCollisionBounds()
    {
        // With a width of 3, the radius is 6 and the threshold distance below becomes 15,
        // replacing its initial 10.
        const float radius = 2f * VehicleConstants.vehicleWidth;
        mCollisionBounds.SetRadius(radius);
        mTransform.SetCollisionBounds(mCollisionBounds);
        mThresholdDistanceCollisionCheck = 2.5f * radius;
    }

    public void UpdateSteering() => mSteeringManager.SimulationUpdate();

    public void UpdateSpeed()
    {
        const float step = GameTimer.baseSimulationDeltaTime;
        mSpeedManager.Update();
        var desiredSpeed = mSpeedManager.desiredSpeed;
        var newSpeed = speed;
        // Read after the speed manager's update, so limits set during that update still count in
        // this step.
        float acceleration = GetAcceleration(), braking = GetBraking();
        mPedalStateTimer += step;

        if (desiredSpeed > newSpeed)
        {
            // The throttle opens from half to full while the car accelerates. mPedalStateTimer is how long it has been
            // accelerating. But in the first step after braking, the timer still contains the seconds of braking,
            // because it is only reset below. So after long braking, the throttle is fully open for this one step.
            var throttleShare = mPedalStateTimer > kSecondsToFullThrottle
                ? 1f
                : (mPedalStateTimer / kSecondsToFullThrottle + 1f) * 0.5f;
            // The share grows with the timer: after 0.375 seconds it is (0.5 + 1) * 0.5 = 0.75.
            // The minimum stops the car from overshooting its desired speed.
            newSpeed = SimMathf.Min(newSpeed + step * acceleration * throttleShare, desiredSpeed);
            SetPedalState(PedalState.Accelerating);
        }
        else if (desiredSpeed < newSpeed)
        {
            // Without a call to SetBraking the braking is 0, so unless GetBraking is overridden
            // the car keeps its speed here, although its pedal state becomes Braking.
            newSpeed = SimMathf.Max(newSpeed - step * braking, desiredSpeed);
            SetPedalState(PedalState.Braking);
        }

        // The top speed limit is applied last and ignores braking: at speed 60, SetMaxSpeed(40)
        // gives 40 in this very step.
        speed = SimMathf.Min(SimMathf.Max(newSpeed, 0f), mMaxSpeed);
        mVelocity = mSteeringManager.steeringDirection * speed;
        mTransform.SetPosition(mTransform.position + mVelocity * step);
        mDistanceCovered += step * speed;
        // Keeps the values that this step used, because the limits are reset next.
        currentAcceleration = acceleration;
        currentBraking = braking;

        mMaxSpeed = float.MaxValue;
        mBraking = 0f;
        mAcceleration = float.MaxValue;
    }

    public void SetPedalState(PedalState state)
    {
        // UpdateSpeed calls this in each step that changes the speed, so without this check the
        // timer and the throttle animation would restart every time.
        if (state == mPedalState) return;
        mPedalState = state;
        mPedalStateTimer = 0f;

        if (state == PedalState.Accelerating)
        {
            var delay = SimRandomUtility.GetRandom(0.1f, 0.2f);
            var duration = SimRandomUtility.GetRandom(4f, 6f);
            mThrottle.SetValue(1f, AnimatedFloat.Animation.Animate, delay, duration, SimEasingUtility.Easing.OutCubic);
        }
        else if (state == PedalState.Braking)
        {
            var duration = SimRandomUtility.GetRandom(1f, 2f);
            mThrottle.SetValue(0f, AnimatedFloat.Animation.Animate, 0f, duration, SimEasingUtility.Easing.InSin);
        }
    }

    /// <summary>
    /// Call after all cars have moved. Puts the car at the height of
    /// the road, and passes its new position to the interpolation.
    /// </summary>
    public void PostSimulationUpdate()
    {
        var position = mTransform.position;
        position.y = mPathController.GetCurrentPath().racingLinePosition.position.y;
        mTransform.SetPosition(position);
        mTransformInterpolator.UpdateTarget(this);
    }

    public void PostUpdate() => mTransformInterpolator.Interpolate(race.interpolator);

    /// <summary>Moves the car to another position at once: to the grid, a garage or a pit box.</summary>
    public void MovePosition(SimVector3 position)
    {
        mPreviousPosition = position;
        mTransform.SetPosition(position);
        // Selects the same path type again after the move, before the forward direction is read
        // from that path. Speed and distance covered stay as they were.
        mPathController.SetCurrentPath(mPathController.currentPathType);
        mTransform.SetForward(mPathController.GetCurrentPath().racingLinePosition.forward);
        // Sets the interpolator's transform directly instead of giving it a new target, so the
        // jump isn't shown as a drive between the two places.
        mTransformInterpolator.SetTransform(this);
    }
}
