/*
 * Provides the default reactions of a driving behaviour, which subclasses override, and the
 * controller sets that they can choose from. AIBehaviourStateManager calls Start on each of a
 * car's behaviours before it enters the first one. From then on it forwards steps, gates, flags
 * and messages to the current behaviour only. A behaviour gives up control through
 * SwitchToBehaviour, which makes the manager call its OnExit and then OnEnter of the next one.
 */
using Behaviour = VLTShared.AIBehaviourStateManager.Behaviour;

namespace VLTShared;

/// <summary>
/// One way of driving, such as racing or defending. It selects the car's speed
/// controllers and steering, and changes to another behaviour when necessary.
/// </summary>
public abstract class AIBehaviour
{
    protected RacingVehicle? mRacingVehicle;
    protected SafetyVehicle? mSafetyVehicle;
    protected Vehicle mVehicle = null!;
    protected SpeedManager mSpeedManager = null!;
    protected SteeringManager mSteeringManager = null!;
    protected AIBehaviour? mQueuedBehaviour;
    /// <summary>
    /// The simulated time since OnEnter; it stands still while another behaviour is current.
    /// </summary>
    protected float mStateTimer;

    public abstract Behaviour behaviourType { get; }
    public virtual SpeedManager.Controller[] speedControllers => [];
    public virtual SteeringManager.Behaviour[] steeringBehaviours => [];

    /// <summary>
    /// The race car that has this behaviour. Don't use it in behaviours of the safety car, because it is null there.
    /// </summary>
    protected RacingVehicle car => mRacingVehicle!;

    /// <summary>
    /// Only one of mRacingVehicle and mSafetyVehicle is set, depending on the vehicle's class, so
    /// shared code must check for null.
    /// </summary>
    public virtual void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mRacingVehicle = vehicle as RacingVehicle;
        mSafetyVehicle = vehicle as SafetyVehicle;
        mSpeedManager = vehicle.mSpeedManager;
        mSteeringManager = vehicle.mSteeringManager;
    }

    public virtual void OnEnter()
    {
        // The managers belong to the car and keep what the previous behaviour activated, so
        // everything is switched off before this behaviour's own selection is switched on. An
        // override that skips the base method inherits the old selection and an old timer.
        mSpeedManager.DeactivateAllControllers();
        mSteeringManager.DeactivateAllBehaviours();
        foreach (var controller in speedControllers) mSpeedManager.GetController(controller)!.SetActive(true);
        foreach (var behaviour in steeringBehaviours) mSteeringManager.mBehaviours[(int)behaviour].SetActive(true);
        mQueuedBehaviour = null;
        mStateTimer = 0f;
    }

    /// <summary>Call after the car's state has been restored from saved data.</summary>
    public virtual void OnLoad() { }

    public virtual void OnExit() { }

    public virtual void SimulationUpdate() => mStateTimer += GameTimer.baseSimulationDeltaTime;

    /// <summary>
    /// False means that the message wasn't handled.
    /// </summary>
    public virtual bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) => false;

    public virtual void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        if (mRacingVehicle != null) mRacingVehicle.mPerformance.OnEnterGate();
    }

    public virtual bool UseAggressiveOvertaking() => false;

    public virtual float GetComfortDistanceToCarAhead() => VehicleConstants.vehicleLength;

    /// <summary>
    /// Race cars change to SafetyFlag in all three safety car phases; if they are already in it,
    /// ChangeBehaviour does nothing. The safety car itself ignores flags here.
    /// </summary>
    public virtual void OnFlagChange(SessionManager.Flag flag)
    {
        if (mRacingVehicle != null && flag is SessionManager.Flag.SafetyCar or SessionManager.Flag.VirtualSafetyCar
            or SessionManager.Flag.SafetyCarEnding)
            SwitchToBehaviour(Behaviour.SafetyFlag);
    }

    public virtual void OnEnterStraight(PathData.Straight straight) { }

    public virtual void OnEnterCorner(PathData.Corner corner) { }

    public virtual bool IsSlowSpeed() => false;

    public float GetSteeringReactions() => IsSlowSpeed() ? 2f : 1f;

    protected void SwitchToBehaviour(Behaviour behaviour) => mVehicle.mBehaviourManager.ChangeBehaviour(behaviour);

    protected bool isRaceSession => mVehicle.race.sessionManager.sessionType == SessionDetails.SessionType.Race;
}

/// <summary>The sets of speed controllers and steering behaviours that most behaviours share.</summary>
internal static class AIDrivingPresets
{
    internal static readonly SpeedManager.Controller[] racingSpeedControllers =
    [
        SpeedManager.Controller.TrackLayout, SpeedManager.Controller.Avoidance,
        SpeedManager.Controller.PathType, SpeedManager.Controller.SafetyCar,
    ];

    /// <summary>
    /// Unlike the racing set, this one has no Avoidance controller.
    /// </summary>
    internal static readonly SpeedManager.Controller[] safetyCarSpeedControllers =
        [SpeedManager.Controller.TrackLayout, SpeedManager.Controller.PathType, SpeedManager.Controller.SafetyCar];

    internal static readonly SteeringManager.Behaviour[] racingSteeringBehaviours =
    [
        SteeringManager.Behaviour.Avoidance, SteeringManager.Behaviour.RacingLine, SteeringManager.Behaviour.TargetPoint
    ];

    /// <summary>
    /// Must stay below racingSteeringBehaviours: static fields are initialised from top to bottom,
    /// so further up the spread would read null and throw.
    /// </summary>
    internal static readonly SteeringManager.Behaviour[] slowCarSteeringBehaviours =
        [.. racingSteeringBehaviours, SteeringManager.Behaviour.SlowSpeed];
}
