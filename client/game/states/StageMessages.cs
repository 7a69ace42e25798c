/// <summary>
/// Tells the current game state that a step of an online match has a new status. The generic base
/// stores the value and builds the log text, while its sealed subclasses fix the enum and
/// messageType. States pick a message by its class in ProcessMessage, then act on status.
/// </summary>
public enum GameStateMessageType
{
    None, MatchMaking_OnStatusChange, Groups_OnStatusChange, LoadResources_OnStatusChange, Setup_OnStatusChange,
    RaceEnd_OnStatusChange, Count,
}

/// <summary>A message to the current game state about the progress of an online match.</summary>
public class MultiplayerStageMSG
{
    public virtual GameStateMessageType messageType => GameStateMessageType.None;
    public virtual string LogContent() => "";
}

public class MultiplayerStageStatusMSG<TStatus>(TStatus inStatus) : MultiplayerStageMSG where TStatus : struct, Enum
{
    public readonly TStatus status = inStatus;
    /// <summary>
    /// An enum value prints as its name, so InPostRace gives "New Status - InPostRace".
    /// </summary>
    public override string LogContent() => $"New Status - {status}";
}

/// <summary>
/// Only InPostRace moves MultiplayerRaceEndState on to the post-race phase.
/// </summary>
public enum RaceEndStatus { Idle, WaitingLapData, InPostRace }

public sealed class MultiplayerStageMSG_Queue_OnStatusChange(MPManagerQueueStatus status)
    : MultiplayerStageStatusMSG<MPManagerQueueStatus>(status)
{
    public override GameStateMessageType messageType => GameStateMessageType.MatchMaking_OnStatusChange;
}

public sealed class MultiplayerStageMSG_Resources_OnStatusChange(MPManagerResourcesStatus status)
    : MultiplayerStageStatusMSG<MPManagerResourcesStatus>(status)
{
    public override GameStateMessageType messageType => GameStateMessageType.LoadResources_OnStatusChange;
}

/// <summary>
/// MultiplayerSetupState takes the player out on values above InRace, so the order of the enum
/// matters.
/// </summary>
public sealed class MultiplayerStateMSG_Setup_OnStatusChange(MPManagerSetupStatus status)
    : MultiplayerStageStatusMSG<MPManagerSetupStatus>(status)
{
    public override GameStateMessageType messageType => GameStateMessageType.Setup_OnStatusChange;
}

public sealed class MultiplayerStateMSG_RaceEnd_OnStatusChange(RaceEndStatus status)
    : MultiplayerStageStatusMSG<RaceEndStatus>(status)
{
    public override GameStateMessageType messageType => GameStateMessageType.RaceEnd_OnStatusChange;
}
