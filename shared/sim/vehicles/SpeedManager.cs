using System.Runtime.CompilerServices;

namespace VLTShared;

/// <summary>
/// Calculates a car's desired speed in each step: its top speed, reduced by the active speed controllers.
/// </summary>
public class SpeedManager
{
    public enum Controller
    {
        TrackLayout, Avoidance, InOutLap, PathType, SafetyCar, TyreLockUp, SpiningOut, BlueFlag, RunWide,
    }

    internal readonly TrackLayoutSpeedController mTrackLayoutController = new();
    internal readonly AvoidanceSpeedController mAvoidanceController = new();
    internal readonly InOutLapSpeedController mInOutLapLapController = new();
    internal readonly PathTypeSpeedController mPathTypeSpeedController = new();
    internal readonly SafetyCarSpeedController mSafetyCarSpeedController = new();
    internal readonly TyreLockUpSpeedController mTyreLockUpSpeedController = new();
    internal readonly SpiningOutSpeedController mSpiningOutSpeedController = new();
    internal readonly BlueFlagSpeedController mBlueFlagSpeedController = new();
    internal readonly RunWideSpeedController mRunWideSpeedCOntroller = new();

    internal Vehicle mVehicle = null!;
    internal SpeedController[] mControllers = [];
    internal float mDesiredSpeed;
    private int mActive;

    public Vehicle vehicle => mVehicle;
    public float desiredSpeed => mDesiredSpeed;

    public void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        mControllers = vehicle is RacingVehicle
            ?
            [
                mTrackLayoutController, mAvoidanceController, mPathTypeSpeedController, mSafetyCarSpeedController,
                mTyreLockUpSpeedController, mSpiningOutSpeedController, mBlueFlagSpeedController,
                mInOutLapLapController, mRunWideSpeedCOntroller,
            ]
            : [mTrackLayoutController, mAvoidanceController, mPathTypeSpeedController, mSafetyCarSpeedController];

        foreach (var controller in mControllers)
        {
            controller.Start(vehicle);
            controller.SetActive(true);
        }
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    public void Update()
    {
        // All controllers run, even if the speed is already low, because they also
        // set this step's braking and speed limits. The first four, which every car
        // on the road has, are called directly so that the compiler can inline them.
        var lowestDesiredSpeed = mVehicle.GetTopSpeed();
        var active = mActive;
        if ((active & 1) != 0)
            lowestDesiredSpeed = SimMathf.Min(lowestDesiredSpeed, mTrackLayoutController.CalculateDesiredSpeed());
        if ((active & 2) != 0)
            lowestDesiredSpeed = SimMathf.Min(lowestDesiredSpeed, mAvoidanceController.CalculateDesiredSpeed());
        if ((active & 4) != 0)
            lowestDesiredSpeed = SimMathf.Min(lowestDesiredSpeed, mPathTypeSpeedController.CalculateDesiredSpeed());
        if ((active & 8) != 0)
            lowestDesiredSpeed = SimMathf.Min(lowestDesiredSpeed, mSafetyCarSpeedController.CalculateDesiredSpeed());
        for (var i = 4; active >> i != 0; i++)
            if ((active >> i & 1) != 0)
                lowestDesiredSpeed = SimMathf.Min(lowestDesiredSpeed, mControllers[i].CalculateDesiredSpeed());
        mDesiredSpeed = lowestDesiredSpeed;
    }

    /// <summary>Updates the bit mask of active controllers, which every step reads.</summary>
    internal void OnControllerActiveChanged(SpeedController controller)
    {
        if (Array.IndexOf(mControllers, controller) is var index and >= 0)
            mActive = controller.mIsActive ? mActive | 1 << index : mActive & ~(1 << index);
    }

    public void OnEnterPath()
    {
        foreach (var controller in mControllers) controller.OnEnterPath();
    }

    /// <summary>
    /// Call when the car passes a gate. Only informs the speed
    /// controller for corners, because the others don't depend on gates.
    /// </summary>
    public void OnEnterGate(int gateID, PathData.GateType gateType) =>
        mTrackLayoutController.OnEnterGate(gateID, gateType);

    public void DeactivateAllControllers()
    {
        foreach (var controller in mControllers) controller.SetActive(false);
    }

    public SpeedController? GetController(Controller controller) => controller switch
    {
        Controller.TrackLayout => mTrackLayoutController,
        Controller.Avoidance => mAvoidanceController,
        Controller.InOutLap => mInOutLapLapController,
        Controller.PathType => mPathTypeSpeedController,
        Controller.SafetyCar => mSafetyCarSpeedController,
        Controller.TyreLockUp => mTyreLockUpSpeedController,
        Controller.SpiningOut => mSpiningOutSpeedController,
        Controller.BlueFlag => mBlueFlagSpeedController,
        Controller.RunWide => mRunWideSpeedCOntroller,
        _ => null,
    };

    /// <summary>
    /// The car's first speed controller of this class; null if there is none, or if the car hasn't started.
    /// </summary>
    public T? GetController<T>() where T : SpeedController
    {
        foreach (var controller in mControllers)
            if (controller is T matchingController)
                return matchingController;
        return null;
    }
}
