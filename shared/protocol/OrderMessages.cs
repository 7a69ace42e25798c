using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>
/// An order of a player: for one of his cars, or to leave the race. Fields are sent in
/// the order in which each class declares them. What an order does is up to the race.
/// </summary>
public abstract class MultiplayerOrder(NetworkPacketMessage.MessageType messageType, MultiplayerOrder.Group group)
{
    /// <summary>Of the orders of one group for a car, the newest counts.</summary>
    public enum Group { Pit, Strategy, ERS, AttackMode, FanBoostMode, QuitGame, Count }

    [JsonIgnore] public NetworkPacketMessage.MessageType messageType { get; } = messageType;
    [JsonIgnore] public Group group { get; } = group;

    /// <summary>The number that the player's game gave the order; its confirmation repeats it.</summary>
    [JsonIgnore] public short ID { get => Number; set => Number = value; }

    /// <summary>The car's number in the race; -1 for an order about no car.</summary>
    [JsonIgnore] public short targetVehicleID { get => Car; set => Car = value; }

    protected abstract ref short Number { get; }
    protected abstract ref short Car { get; }
}

public class MSG_ORDER_PitVehicle() : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_PitVehicle, Group.Pit)
{
    public short orderID, vehicleID;
    public bool changeTyre;

    /// <summary>A <see cref="SessionStrategy.TyreOption"/>.</summary>
    public short tyreOption;
    public bool fixCarCondition, changeFuel;

    /// <summary>In laps.</summary>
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

public class MSG_ORDER_SetStrategy() : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetStrategy, Group.Strategy)
{
    public short orderID, vehicleID, engineMode, drivingStyle, teamOrder;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_SetERSMode() : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetERSMode, Group.ERS)
{
    public short orderID, vehicleID, ERSMode;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_SetAttackMode() : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetAttackMode, Group.AttackMode)
{
    public short orderID, vehicleID, attackMode;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

public class MSG_ORDER_SetFanBoost() : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_SetFanBoost, Group.FanBoostMode)
{
    public short orderID, vehicleID, fanBoostMode;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref vehicleID;
}

/// <summary>The player leaves the race for good.</summary>
public class MSG_ORDER_QuitGame() : MultiplayerOrder(NetworkPacketMessage.MessageType.MATCH_order_QuitGame, Group.QuitGame)
{
    private short _noCar = -1;

    public short orderID;
    protected override ref short Number => ref orderID;
    protected override ref short Car => ref _noCar;
}

/// <summary>The match has carried out an order.</summary>
public class MSG_ORDER_Acknowledgement { public short orderID = -1; }

/// <summary>Confirms a pit stop, with the time that its work will take.</summary>
public class MSG_ORDER_PitData_Acknowledgement : MSG_ORDER_Acknowledgement
{
    /// <summary>In place of a compound when the tyres stay on.</summary>
    public const short TyresStay = 6;

    public short vehicleID = -1;
    public float totalPitTime = -1, tyrePitTime = -1, fuelPitTime = -1, repairTimeImpact = -1;

    /// <summary>A <see cref="TyreSet.Compound"/>.</summary>
    public short tyreCompound;

    /// <summary>As a share of the tank.</summary>
    public float targetFuelLevel = -1;
}
