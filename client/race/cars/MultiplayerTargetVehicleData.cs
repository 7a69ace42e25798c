/// <summary>Takes the player's orders for a race that runs on this machine.</summary>
public interface ILocallySimulatedRace
{
    void ReceiveOrder(MultiplayerOrder order);

    /// <summary>Seconds that a pit stop for new tyres or a repair would take; null if unknown.</summary>
    float? EstimatePitTime(int car, bool shouldChangeTyres, bool shouldRepair);
}

/// <summary>
/// The orders that the player is setting for a car. They show at once in the
/// car's data; the simulation or the match server then confirms or corrects them.
/// </summary>
public sealed class MultiplayerTargetVehicleData
{
    public int engineMode = (int)EngineMode.Medium, drivingStyle = (int)DrivingStyle.Neutral;
    public bool fixCarCondition;

    /// <summary>Laps of fuel that the car should have when it leaves the pits.</summary>
    public float targetFuelLaps;
    public int teamOrders;

    private bool mChangeTyres;
    private TyreSet.Compound mTyreCompound = TyreSet.Compound.Soft;
    private RacingVehicle mVehicle = null!;

    public bool changeTyres => mChangeTyres;
    public TyreSet.Compound tyreCompound => mTyreCompound;

    private MultiplayerVehicleData Data => mVehicle.vehicleData;

    public void Start(RacingVehicle inVehicle) => mVehicle = inVehicle;

    /// <summary>Resets the orders to the car's current settings.</summary>
    public void UpdateToCurrentData()
    {
        engineMode = Data.engineMode;
        drivingStyle = Data.drivingStyle;
        teamOrders = Data.teamOrders;
        CancelPitTyres();
        fixCarCondition = false;
        targetFuelLaps = Data.fuel.GetFuelLapsRemainingDecimal();
    }

    public void SetPitTyres(TyreSet.Compound inCompound)
    {
        mChangeTyres = true;
        mTyreCompound = inCompound;
    }

    public void CancelPitTyres()
    {
        mChangeTyres = false;
        mTyreCompound = Data.tyreSet.mCompound;
    }

    public bool HasMadePitChanges() => mChangeTyres || fixCarCondition;
    public bool HasMadePitChangesTyres() => mChangeTyres;

    // ---- Orders ----

    public void Order_SetStrategy()
    {
        Data.engineMode = engineMode;
        Data.drivingStyle = drivingStyle;
        Data.teamOrders = teamOrders;
        Send(new ORDSetStrategy
            { engineMode = (short)engineMode, drivingStyle = (short)drivingStyle, teamOrder = (short)teamOrders });
    }

    public void Order_PitVehicle()
    {
        Data.currentStrategyStatus = SessionStrategy.Status.Pitting;
        Send(new ORDPitVehicle
        {
            changeTyre = mChangeTyres,
            tyreOption = (short)TyreSet.GetTyreOption(mTyreCompound),
            fixCarCondition = fixCarCondition,
            changeFuel = !MathsUtility.Approximately(Data.fuel.GetFuelLapsRemaining(), targetFuelLaps),
            targetFuel = targetFuelLaps,
        });
    }

    public void Order_CancelPit()
    {
        Data.currentStrategyStatus = SessionStrategy.Status.NoActionRequired;
        Send(new ORDCancelPit());
    }

    public void Order_ChangeERSMode(ERSController.Mode inMode) =>
        Send(new ORDSetERSMode { ERSMode = (short)(Data.ERSMode = inMode) });

    public void Order_ChangeAttackMode(AttackModeController.Mode inMode) => Send(new ORDSetAttackMode
        { attackMode = (short)(Data.attackMode = inMode) });

    public void Order_ChangeFanBoostMode(FanBoostController.Mode inMode) => Send(new ORDSetFanBoostMode
        { fanBoostMode = (short)(Data.fanBoostMode = inMode) });

    /// <summary>Sends an order to the simulation on this machine or, in an online race, to the match server.</summary>
    private void Send(MultiplayerOrder order)
    {
        order.targetVehicleID = (short)mVehicle.id;
        if (Game.instance.sessionManager.localRace is { } race)
            race.ReceiveOrder(order);
        else
            MultiplayerClient.instance.network.orders.AddOrder(order);
    }
}
