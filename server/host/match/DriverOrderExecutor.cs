/*
 * Checks an order, applies it to the car it names and returns the reply. ExecuteOrder refuses
 * orders outside a running session, for an unknown car or for another player's car, then picks the
 * action by the order's type. Pit stops go through CallIntoPits, which replies with times and
 * tyres; other orders get a plain confirmation. Null means refusal, whereas an order that fits no
 * case changes nothing and is still confirmed.
 */
using VLTShared;

namespace SimulationLibrary;

/// <summary>
/// Carries out players' orders, in the same way on a match server and in a race that runs in the player's own game.
/// </summary>
public static class DriverOrderExecutor
{
    /// <returns>
    /// The confirmation; null if the sender may not give this order.
    /// An order that merely has no effect at the moment is confirmed.
    /// </returns>
    public static MSG_ORDER_Acknowledgement? ExecuteOrder(this MultiplayerOrder order, Player sender)
    {
        if (!TutorialSimulation.IsSessionRunning
            || RaceManager.instance.vehicleManager.GetVehicle(order.targetVehicleID) is not { } car)
            return null;
        if (car.player != sender)
        {
            Debug.Log(
                $"{GetOrderName(order)} - Invalid Target Player - Vehicle Player - {car.player.teamIndex}/{sender.teamIndex}");
            return null;
        }
        switch (order)
        {
            case MSG_ORDER_PitVehicle pitOrder:
                return CallIntoPits(car, pitOrder);
            case MSG_ORDER_CancelPit:
                car.strategy.OrderPitCancellation();
                break;
            // The values are plain numbers, and a cast to an enum accepts undefined ones too,
            // hence the checks. If one of the three is undefined, none is applied.
            case MSG_ORDER_SetStrategy { engineMode: var engine, drivingStyle: var style, teamOrder: var team }
                when Enum.IsDefined((EngineMode)engine) && Enum.IsDefined((DrivingStyle)style)
                && Enum.IsDefined((SessionStrategy.TeamOrders)team):
                car.strategy.SetDriverOrders((EngineMode)engine, (DrivingStyle)style, (SessionStrategy.TeamOrders)team);
                break;
            case MSG_ORDER_SetERSMode { ERSMode: var mode } when Enum.IsDefined((ERSController.Mode)mode):
                car.ERSController.SetERSMode((ERSController.Mode)mode);
                break;
            // Players can only ask for a boost. The race decides when it starts and ends.
            case MSG_ORDER_SetAttackMode { attackMode: (short)AttackModeController.Mode.ArmOnNextAttackZone }
                when car.attackModeController.mode == AttackModeController.Mode.Disabled:
                car.attackModeController.SetMode(AttackModeController.Mode.ArmOnNextAttackZone);
                break;
            // A request for either mode is applied as Activating, and only while the boost is
            // Available.
            case MSG_ORDER_SetFanBoost
                {
                    fanBoostMode: (short)FanBoostController.Mode.Activating or (short)FanBoostController.Mode.Active
                }
                when car.fanBoostController.mode == FanBoostController.Mode.Available:
                car.fanBoostController.SetMode(FanBoostController.Mode.Activating);
                break;
        }
        return new() { orderID = order.ID };
    }

    /// <summary>
    /// Refuses the order if the rules don't allow pit stops, if the tyre is AutoPick or undefined,
    /// or if the fuel is NaN or infinite. The tyre is checked even if the order doesn't change
    /// tyres.
    /// </summary>
    private static MSG_ORDER_PitData_Acknowledgement? CallIntoPits(RacingVehicle car, MSG_ORDER_PitVehicle order)
    {
        var tyres = (SessionStrategy.TyreOption)order.tyreOption;
        if (!RaceManager.instance.sessionManager.raceRules.IsRuleActive(RaceRules.RuleType.Pitting)
            || tyres == SessionStrategy.TyreOption.AutoPick || !Enum.IsDefined(tyres)
            || !float.IsFinite(order.targetFuel))
            return null;
        // Either condition is enough to skip the stop. The order is still confirmed, but with the
        // IDs alone.
        if (car.strategy is { ShouldIgnorePitOrders: true } or { CanStillMakePitStop: false })
            return new() { orderID = order.orderID, vehicleID = order.vehicleID };
        var reply = car.strategy.OrderPitStop(order.changeTyre, tyres, order.fixCarCondition, order.changeFuel,
            order.targetFuel);
        // Times, compound and fuel level come from the strategy's reply, not from the order.
        return new()
        {
            orderID = order.orderID,
            vehicleID = order.vehicleID,
            totalPitTime = reply.TotalSeconds,
            tyrePitTime = reply.TyreChangeSeconds,
            fuelPitTime = reply.RefuelSeconds,
            repairTimeImpact = reply.RepairSeconds,
            tyreCompound =
                order.changeTyre ? (short)reply.Compound : MSG_ORDER_PitData_Acknowledgement.NoTyreChangeCode,
            targetFuelLevel = reply.TargetFuelFraction,
        };
    }

    /// <summary>
    /// Used only for the log. The last arm catches all types not listed, so a new order type needs
    /// its own arm to be logged under its own name.
    /// </summary>
    private static string GetOrderName(MultiplayerOrder order) => order switch
    {
        MSG_ORDER_PitVehicle => "Pit Order",
        MSG_ORDER_CancelPit => "Cancel Pit Order",
        MSG_ORDER_SetStrategy => "Set Strategy",
        MSG_ORDER_SetERSMode => "Set ERS Mode",
        MSG_ORDER_SetAttackMode => "Set Attack Mode",
        _ => "Set Fan Boost",
    };
}
