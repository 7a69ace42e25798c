/*
 * Runs a car's path behaviour as a state machine: one PathState object per StateType is created
 * with the manager, reused for its whole life and given the vehicle in Start, which has to come
 * before the first ChangeState. ChangeState leaves the old state, works out the circuit area,
 * raises the pit lane and garage events, and enters the new state last. Simulation steps and gate,
 * straight and corner events go to the current state and are dropped while there is none.
 */
namespace VLTShared;

/// <summary>
/// Manages a car's path state (grid, track, pit lane, pit box or garage) and the changes between them.
/// </summary>
public class PathStateManager
{
    public enum StateType { Garage, GarageEntry, GarageExit, Grid, Pitbox, PitboxEntry, PitboxExit, Pitlane, Racing }

    public enum PathStateGroup { OnTrack, OnGrid, InGarage, InPitbox, InPitlane }

    public Action? OnPathStateGroupChanged;
    public Action? OnPitlaneEnter;
    public Action? OnPitlaneExit;
    public Action? OnGarageEnter;
    public Action? OnGarageExit;

    public readonly GaragePathState garageState = new();
    public readonly GarageEntryPathState garageEntryState = new();
    public readonly GarageExitPathState garageExitState = new();
    public readonly PitboxPathState pitboxState = new();
    public readonly PitboxEntryPathState pitboxEntryState = new();
    public readonly PitboxExitPathState pitboxExitState = new();
    public readonly GridPathState gridState = new();
    public readonly PitlanePathState pitlaneState = new();
    public readonly TrackPathState trackState = new();

    internal Vehicle mVehicle = null!;
    internal StateType mStateType = StateType.Racing;
    /// <summary>
    /// No state is current at first, so this starting group does not count as being in the pit
    /// area: IsInPitlaneArea returns false until the first ChangeState.
    /// </summary>
    internal PathStateGroup mPathStateGroup = PathStateGroup.InPitbox;
    internal PathStateGroup mPreviousPathStateGroup = PathStateGroup.InPitbox;
    internal PathState? mCurrentState;
    internal PathState? mPreviousState;

    public Vehicle vehicle => mVehicle;
    public StateType stateType => mStateType;
    public PathStateGroup pathStateGroup => mPathStateGroup;
    public PathStateGroup previousPathStateGroup => mPreviousPathStateGroup;
    public PathState? currentState => mCurrentState;
    public PathState? previousState => mPreviousState;

    public void Start(Vehicle vehicle)
    {
        mVehicle = vehicle;
        garageState.Start(vehicle);
        garageEntryState.Start(vehicle);
        garageExitState.Start(vehicle);
        pitboxState.Start(vehicle);
        pitboxEntryState.Start(vehicle);
        pitboxExitState.Start(vehicle);
        gridState.Start(vehicle);
        pitlaneState.Start(vehicle);
        trackState.Start(vehicle);
    }

    public void Destroy()
    {
        OnPathStateGroupChanged = null;
        OnPitlaneEnter = null;
        OnPitlaneExit = null;
        OnGarageEnter = null;
        OnGarageExit = null;
    }

    public void SimulationUpdate() => mCurrentState?.SimulationUpdate();

    public void ChangeState(StateType stateType) => ChangeState(GetState(stateType));

    public void ChangeState(PathState? state)
    {
        // GetState gives null for an unknown type, and ReturnToPreviousState passes null while
        // there is no previous state; both requests end here without effect.
        if (state == null) return;

        // Both answers are taken before the switch, because the events below are raised only when
        // the answer differs afterwards.
        var wasInPitArea = IsInPitlaneArea();
        var wasInGarage = IsInState(garageState);
        mPreviousState = mCurrentState;
        if (state == mCurrentState)
        {
            Debug.LogWarning($"Requested path state {state.stateType} while in {mStateType}: the change is skipped");
            return;
        }

        // OnExit still sees the old state as current. It runs before FindCircuitArea because it
        // may select a path: GridPathState.OnExit switches to the track, so Racing then counts as
        // OnTrack.
        mCurrentState?.OnExit();
        mCurrentState = state;
        mStateType = state.stateType;
        // The area must be found before state.OnEnter, which can select a new path. Going from the
        // pit lane into PitboxEntry, the current path is still Pitlane, so the group stays
        // InPitlane.
        SetPathStateGroup(FindCircuitArea(state));

        var isInPitArea = IsInPitlaneArea();
        if (wasInPitArea && !isInPitArea)
            OnPitlaneExit?.Invoke();
        else if (!wasInPitArea && isInPitArea) OnPitlaneEnter?.Invoke();

        var isInGarage = IsInState(garageState);
        if (wasInGarage && !isInGarage)
            OnGarageExit?.Invoke();
        else if (!wasInGarage && isInGarage) OnGarageEnter?.Invoke();

        // Handlers of the events above run before the new state has set itself up, though
        // currentState and stateType already name it.
        state.OnEnter();
        if (mVehicle is SafetyVehicle safetyVehicle) safetyVehicle.OnPathStateEntry(state);
    }

    /// <summary>
    /// ChangeState stores the state being left as the previous one, so two calls in a row go back
    /// and forth between the same two states.
    /// </summary>
    public void ReturnToPreviousState() => ChangeState(mPreviousState);

    public PathState? GetState(StateType stateType) => stateType switch
    {
        StateType.Garage => garageState,
        StateType.GarageEntry => garageEntryState,
        StateType.GarageExit => garageExitState,
        StateType.Grid => gridState,
        StateType.Pitbox => pitboxState,
        StateType.PitboxEntry => pitboxEntryState,
        StateType.PitboxExit => pitboxExitState,
        StateType.Pitlane => pitlaneState,
        StateType.Racing => trackState,
        _ => null,
    };

    public bool IsInState(PathState state) => mCurrentState != null && mCurrentState.GetType() == state.GetType();

    public bool IsInState(StateType stateType) => mCurrentState != null && mStateType == stateType;

    public bool IsInPitlaneArea() => mCurrentState != null
        && mPathStateGroup is PathStateGroup.InGarage or PathStateGroup.InPitbox or PathStateGroup.InPitlane;

    /// <summary>
    /// The previous group is overwritten on each call, even when the group stays the same, but the
    /// event is raised only for a real change.
    /// </summary>
    public void SetPathStateGroup(PathStateGroup group)
    {
        mPreviousPathStateGroup = mPathStateGroup;
        mPathStateGroup = group;
        if (mPreviousPathStateGroup != group) OnPathStateGroupChanged?.Invoke();
    }

    public void OnEnterGate(int gateID, PathData.GateType gateType) => mCurrentState?.OnEnterGate(gateID, gateType);

    public void OnEnterStraight(PathData.Straight straight) => mCurrentState?.OnEnterStraight(straight);

    public void OnEnterCorner(PathData.Corner corner) => mCurrentState?.OnEnterCorner(corner);

    // Finds the part of the circuit to which a state belongs, such as the track or the pit lane.
    // For some states, this depends on the path that the car is on before it enters the state.
    private PathStateGroup FindCircuitArea(PathState state) => state.stateType switch
    {
        StateType.Grid => PathStateGroup.OnGrid,
        StateType.Garage => PathStateGroup.InGarage,
        StateType.Pitbox => PathStateGroup.InPitbox,
        StateType.Pitlane => PathStateGroup.InPitlane,
        _ => mVehicle.mPathController.currentPathType
            is PathController.PathType.Track or PathController.PathType.PitlaneEntry
            or PathController.PathType.PitlaneExit
            ? PathStateGroup.OnTrack
            : PathStateGroup.InPitlane,
    };
}
