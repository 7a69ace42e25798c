using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>
/// An order that a player gives: for one of his cars, or to leave the race. It is
/// carried out by the match server, or by the player's own game if the race runs there.
/// Don't change the order of the fields, because it determines the bytes that are sent.
/// </summary>
public abstract class MultiplayerOrder(NetworkPacketMessage.MessageType messageType, MultiplayerOrder.Group group)
{
    /// <summary>
    /// The groups of orders. If a car gets several orders of the same group, only the newest one counts.
    /// </summary>
    public enum Group { Pit, Strategy, ERS, AttackMode, FanBoostMode, QuitGame, Count }

    [JsonIgnore] public NetworkPacketMessage.MessageType messageType { get; } = messageType;
    [JsonIgnore] public Group group { get; } = group;

    /// <summary>
    /// The order's number. The match server sends it back to report that this order has been carried out.
    /// </summary>
    [JsonIgnore] public short ID { get => Number; set => Number = value; }

    /// <summary>The car's number in the race; -1 for an order about no car.</summary>
    [JsonIgnore] public short targetVehicleID { get => Car; set => Car = value; }

    protected abstract ref short Number { get; }
    protected abstract ref short Car { get; }
}

public class MSG_ORDER_PitVehicle()
    : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_PitVehicle, Group.Pit)
{
    public short orderID, vehicleID;
    public bool changeTyre;

    /// <summary>The tyres to fit; a <see cref="SessionStrategy.TyreOption"/>.</summary>
    public short tyreOption;
    public bool fixCarCondition, changeFuel;

    /// <summary>How many laps the car's fuel should last after the pit stop.</summary>
    public float targetFuel;

    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_CancelPit() : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_CancelPit, Group.Pit)
{
    public short orderID, vehicleID;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_SetStrategy()
    : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetStrategy, Group.Strategy)
{
    public short orderID, vehicleID, engineMode, drivingStyle, teamOrder;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_SetERSMode()
    : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetERSMode, Group.ERS)
{
    public short orderID, vehicleID, ERSMode;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_SetAttackMode()
    : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetAttackMode, Group.AttackMode)
{
    public short orderID, vehicleID, attackMode;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_SetFanBoost()
    : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetFanBoost, Group.FanBoostMode)
{
    public short orderID, vehicleID, fanBoostMode;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

/// <summary>The player leaves the race for good.</summary>
public class MSG_ORDER_QuitGame()
    : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_QuitGame, Group.QuitGame)
{
    private short _unusedVehicleID = -1;

    public short orderID;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref _unusedVehicleID;
}

/// <summary>Confirms that the match server has carried out an order.</summary>
public class MSG_ORDER_Acknowledgement
{
    public short orderID = -1;
}

/// <summary>Confirms an order for a pit stop, and tells how long the work on the car will take.</summary>
public class MSG_ORDER_PitData_Acknowledgement : MSG_ORDER_Acknowledgement
{
    /// <summary>The value of <see cref="tyreCompound"/> if the tyres aren't changed.</summary>
    public const short NoTyreChangeCode = 6;

    public short vehicleID = -1;
    public float totalPitTime = -1, tyrePitTime = -1, fuelPitTime = -1, repairTimeImpact = -1;

    /// <summary>
    /// The compound of the new tyres: a <see cref="TyreSet.Compound"/>, or <see cref="NoTyreChangeCode"/>.
    /// </summary>
    public short tyreCompound;

    /// <summary>How full the tank will be after the pit stop, from 0 for empty to 1 for full.</summary>
    public float targetFuelLevel = -1;
}
