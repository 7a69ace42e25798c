/*
 * Controls cars that are not racing at full pace: those on a lap out of or back to the garage,
 * those with a critical issue, and those out of the race. OnEnter prepares the car,
 * SimulationUpdate requests the next behaviour, and OnExit undoes the preparation. All three kinds
 * of car lose the right to defend their place on entry, and the first two get it back in OnExit.
 * An out-of-race car requests no further behaviour, so its changes are not undone here.
 */
using Behaviour = VLTShared.AIBehaviourStateManager.Behaviour;

namespace VLTShared;

/// <summary>The behaviour on laps out of the garage and back to it, and on the lap after the chequered flag.</summary>
public class AIInOutLapBehaviour : AIBehaviour
{
    private static readonly SpeedManager.Controller[] mSpeedControllers =
    [
        SpeedManager.Controller.TrackLayout, SpeedManager.Controller.Avoidance, SpeedManager.Controller.InOutLap,
        SpeedManager.Controller.PathType, SpeedManager.Controller.SafetyCar,
    ];

    private static readonly SteeringManager.Behaviour[] mAISteeringBehaviours =
    [
        SteeringManager.Behaviour.Avoidance, SteeringManager.Behaviour.RacingLine,
        SteeringManager.Behaviour.SlowSpeed, SteeringManager.Behaviour.TargetPoint,
    ];

    public override Behaviour behaviourType => Behaviour.InOutLap;
    public override SpeedManager.Controller[] speedControllers => mSpeedControllers;
    /// <summary>
    /// A player's car keeps the normal racing steering even on these laps; only other cars get the
    /// slow-speed and target-point steering.
    /// </summary>
    public override SteeringManager.Behaviour[] steeringBehaviours =>
        car.player.isPlayerControlled ? AIDrivingPresets.racingSteeringBehaviours : mAISteeringBehaviours;

    public override void OnEnter()
    {
        base.OnEnter();
        // Outside a race, a car on its in-lap saves fuel and tyres and is sent to the garage. A
        // car already on the pit lane path skips this.
        if (!isRaceSession && !car.mPathController.IsOnPitlanePath() && car.mTimer.currentLap.isInLap)
        {
            car.mPerformance.fuel.SetEngineMode(EngineMode.Low, false);
            car.mPerformance.drivingStyle.SetDrivingStyle(DrivingStyle.Conserve);
            car.mStrategy.ReturnToGarage();
        }
        car.mBehaviourManager.SetCanDefendVehicle(false);
    }

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        var lap = car.mTimer.currentLap;
        // An out-lap counts as finished once the car is past 80% of the track path, for example
        // beyond 4000 m of 5000 m. The pit lane check stops a car that is still in the pits from
        // switching because of its position alongside the track.
        if (lap.isOutLap && !car.mPathStateManager.IsInPitlaneArea()
            && car.mPathController.GetDistanceAlongPath01(PathController.PathType.Track) > 0.8f)
            SwitchToBehaviour(Behaviour.Racing);
        // Catches a car whose lap changed before the check above applied.
        if (!lap.isOutLap && !lap.isInLap && !lap.isFormationLap) SwitchToBehaviour(Behaviour.Racing);
    }

    public override void OnExit()
    {
        car.mBehaviourManager.SetCanDefendVehicle(true);
        // The counterpart of the in-lap settings in OnEnter: a car that ends its out-lap on the
        // track, outside a race, goes to full attack.
        if (!isRaceSession && car.mPathController.currentPathType == PathController.PathType.Track
            && car.mTimer.currentLap.isOutLap)
        {
            car.mPerformance.fuel.SetEngineMode(EngineMode.Overtake, false);
            car.mPerformance.drivingStyle.SetDrivingStyle(DrivingStyle.Attack);
        }
    }

    public override bool IsSlowSpeed() => true;
}

/// <summary>The behaviour of a car with a critical issue: it drives carefully and keeps out of the way.</summary>
public class AICriticalIssueBehaviour : AIRacingBehaviour
{
    public override Behaviour behaviourType => Behaviour.CriticalIssue;
    public override SteeringManager.Behaviour[] steeringBehaviours => AIDrivingPresets.slowCarSteeringBehaviours;

    public override void OnEnter()
    {
        base.OnEnter();
        car.mBehaviourManager.SetCanDefendVehicle(false);
    }

    public override void SimulationUpdate()
    {
        // The racing checks run first, so if the issue has gone, the request for Racing below
        // comes last and wins.
        base.SimulationUpdate();
        if (!car.mPerformance.IsExperiencingCriticalIssue()) SwitchToBehaviour(Behaviour.Racing);
    }

    public override void OnExit() => car.mBehaviourManager.SetCanDefendVehicle(true);

    /// <summary>
    /// Overrides the racing handler, which would make the car start defending.
    /// </summary>
    public override bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) => false;

    public override bool IsSlowSpeed() => true;
}

/// <summary>
/// The behaviour of a car that is out of the race: it leaves the racing line and drives back to the garage.
/// </summary>
public abstract class AIOutOfRaceBehaviour : AIBehaviour
{
    public override SpeedManager.Controller[] speedControllers => AIDrivingPresets.racingSpeedControllers;
    public override SteeringManager.Behaviour[] steeringBehaviours => AIDrivingPresets.slowCarSteeringBehaviours;

    public override void OnEnter()
    {
        base.OnEnter();
        car.SetEligibilityForPathSpaceAvoidance(false);
        car.mStrategy.ReturnToGarage();
        car.mBehaviourManager.SetCanDefendVehicle(false);
        mSpeedManager.mSafetyCarSpeedController.topSpeed = car.GetTopSpeed();
        car.race.sessionManager.CheckIfSessionEnding();
    }

    /// <summary>
    /// A top speed of zero counts as not set; any other value is kept.
    /// </summary>
    public override void OnLoad()
    {
        if (mSpeedManager.mSafetyCarSpeedController.topSpeed == 0f)
            mSpeedManager.mSafetyCarSpeedController.topSpeed = car.GetTopSpeed();
    }

    /// <summary>
    /// Deliberately does nothing, so the car stays in this behaviour until other code changes it.
    /// </summary>
    public override void SimulationUpdate() { }

    public override void OnFlagChange(SessionManager.Flag flag) { }

    public override bool IsSlowSpeed() => true;
}

/// <summary>
/// Differs from AIEliminatedBehaviour only in the type it reports.
/// </summary>
public class AIRetiredBehaviour : AIOutOfRaceBehaviour
{
    public override Behaviour behaviourType => Behaviour.Retired;
}

public class AIEliminatedBehaviour : AIOutOfRaceBehaviour
{
    public override Behaviour behaviourType => Behaviour.Eliminated;
}
