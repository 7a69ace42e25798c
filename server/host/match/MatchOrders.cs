/*
 * Carries out the orders that players give to their cars during a race. Each order class inherits
 * a message with the requested values and adds ExecuteOrder, which looks up the car through
 * OrderTarget and accepts it only if it belongs to the given player. The values then go to that
 * car's strategy or controller, and the returned acknowledgement repeats the order's ID. Pit
 * orders build a longer reply themselves, while the others share OrderTarget.Execute.
 */
using VLTShared;

namespace SimulationLibrary;

/// <summary>An order as the match carries it out.</summary>
public interface IMatchOrder
{
    /// <returns>None when the order is not for one of the sender's cars. What the rules forbid is confirmed and changes nothing.</returns>
    MSG_ORDER_Acknowledgement? ExecuteOrder(Player inPlayer);
}

internal static class OrderTarget
{
    public static RacingVehicle? Find(short inVehicle, Player inPlayer, string inOrder)
    {
        // The sign is tested first, so a negative ID never reaches GetVehicle. The type pattern
        // also turns a null result into a refusal.
        if (inVehicle < 0 || RaceManager.instance.vehicleManager.GetVehicle(inVehicle) is not RacingVehicle car) return null;
        if (car.player == inPlayer) return car;
        Debug.Log($"{inOrder} - Invalid Target Player - Vehicle Player - {car.player.teamIndex}/{inPlayer.teamIndex}");
        return null;
    }

    /// <summary>
    /// Confirms the order whatever apply does, because apply returns nothing. Only a car that Find
    /// refuses gives null.
    /// </summary>
    public static MSG_ORDER_Acknowledgement? Execute(short vehicle, short order, Player player, string name, Action<RacingVehicle> apply)
    {
        if (Find(vehicle, player, name) is not { } car) return null;
        apply(car);
        return new() { orderID = order };
    }
}

public sealed class MSG_ORDER_PitVehicle_Extended : MSG_ORDER_PitVehicle, IMatchOrder
{
    public MSG_ORDER_Acknowledgement? ExecuteOrder(Player inPlayer)
    {
        if (OrderTarget.Find(vehicleID, inPlayer, "Pit Order") is not { } car) return null;
        // Unlike in the other orders, bad values here give null, so the order isn't confirmed.
        // Both checks apply even if changeTyre and changeFuel are false: an order for repairs
        // alone still needs a defined tyre option other than AutoPick and a finite fuel value.
        if (tyreOption == (int)SessionStrategy.TyreOption.AutoPick || !Enum.IsDefined((SessionStrategy.TyreOption)tyreOption) || !float.IsFinite(targetFuel)) return null;
        var reply = car.strategy.OrderPit(changeTyre, (SessionStrategy.TyreOption)tyreOption, fixCarCondition, changeFuel, targetFuel);
        return new MSG_ORDER_PitData_Acknowledgement
        {
            orderID = orderID, vehicleID = vehicleID, totalPitTime = reply.TotalTime, tyrePitTime = reply.TyreTime, fuelPitTime = reply.FuelTime,
            repairTimeImpact = reply.RepairTime, tyreCompound = changeTyre ? (short)reply.Compound : MSG_ORDER_PitData_Acknowledgement.TyresStay,
            targetFuelLevel = reply.TargetFuel01,
        };
    }
}

public sealed class MSG_ORDER_CancelPit_Extended : MSG_ORDER_CancelPit, IMatchOrder
{
    public MSG_ORDER_Acknowledgement? ExecuteOrder(Player inPlayer) =>
        OrderTarget.Execute(vehicleID, orderID, inPlayer, "Cancel Pit Order", car => car.strategy.OrderCancelPit());
}

public sealed class MSG_ORDER_SetStrategy_Extended : MSG_ORDER_SetStrategy, IMatchOrder
{
    public MSG_ORDER_Acknowledgement? ExecuteOrder(Player inPlayer) => OrderTarget.Execute(vehicleID, orderID, inPlayer, "Set Strategy", car =>
    {
        // The three settings are applied together or not at all. If only teamOrder is undefined,
        // the engine mode and driving style stay unchanged too, yet the order is acknowledged.
        if (Enum.IsDefined((EngineMode)engineMode) && Enum.IsDefined((DrivingStyle)drivingStyle) && Enum.IsDefined((SessionStrategy.TeamOrders)teamOrder))
            car.strategy.OrderStrategy((EngineMode)engineMode, (DrivingStyle)drivingStyle, (SessionStrategy.TeamOrders)teamOrder);
    });
}

public sealed class MSG_ORDER_SetERSMode_Extended : MSG_ORDER_SetERSMode, IMatchOrder
{
    public MSG_ORDER_Acknowledgement? ExecuteOrder(Player inPlayer) => OrderTarget.Execute(vehicleID, orderID, inPlayer, "Set ERS Mode", car =>
    {
        // The cast accepts any number, so IsDefined must keep undefined modes from the controller.
        if (Enum.IsDefined((ERSController.Mode)ERSMode)) car.ERSController.SetERSMode((ERSController.Mode)ERSMode);
    });
}

public sealed class MSG_ORDER_SetAttackMode_Extended : MSG_ORDER_SetAttackMode, IMatchOrder
{
    public MSG_ORDER_Acknowledgement? ExecuteOrder(Player inPlayer) => OrderTarget.Execute(vehicleID, orderID, inPlayer, "Set Attack Mode", car =>
    {
        if (Enum.IsDefined((AttackModeController.Mode)attackMode)) car.attackModeController.SetMode((AttackModeController.Mode)attackMode);
    });
}

public sealed class MSG_ORDER_SetFanBoost_Extended : MSG_ORDER_SetFanBoost, IMatchOrder
{
    public MSG_ORDER_Acknowledgement? ExecuteOrder(Player inPlayer) => OrderTarget.Execute(vehicleID, orderID, inPlayer, "Set Fan Boost", car =>
    {
        // An undefined mode leaves the controller as it was, but the player still gets the
        // acknowledgement.
        if (Enum.IsDefined((FanBoostController.Mode)fanBoostMode)) car.fanBoostController.SetMode((FanBoostController.Mode)fanBoostMode);
    });
}
