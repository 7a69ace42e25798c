/// <summary>Takes the player's orders for a race that runs on this machine.</summary>
public interface IRaceOrders
{
    void Take(MultiplayerOrder order);

    /// <summary>Seconds that a stop for this work would take; null if that isn't known.</summary>
    float? ExpectPitTime(int car, bool tyres, bool repair);
}

/// <summary>
/// What the player is about to order for a car. An order shows at once in the car's data; whoever runs the race then
/// confirms or corrects it.
/// </summary>
public sealed class MultiplayerTargetVehicleData
{
    public int engineMode = (int)EngineMode.Medium, drivingStyle = (int)DrivingStyle.Neutral;
    public bool fixCarCondition;

    /// <summary>Fuel to leave the pits with.</summary>
    public float targetFuelLaps;
    public int teamOrders;

    private bool mChangeTyres;
    private TyreSet.Compound mTyreCompound = TyreSet.Compound.Soft;
    private RacingVehicle mVehicle = null!;

    public bool changeTyres => mChangeTyres;
    public TyreSet.Compound tyreCompound => mTyreCompound;

    private MultiplayerVehicleData Data => mVehicle.vehicleData;

    public void Start(RacingVehicle inVehicle) => mVehicle = inVehicle;

    /// <summary>Forgets all plans: the car stays as it is.</summary>
    public void UpdateToCurrentData()
    {
        (engineMode, drivingStyle, teamOrders) = (Data.engineMode, Data.drivingStyle, Data.teamOrders);
        CancelPitTyres();
        fixCarCondition = false;
        targetFuelLaps = Data.fuel.GetFuelLapsRemainingDecimal();
    }

    public void SetPitTyres(TyreSet.Compound inCompound) => (mChangeTyres, mTyreCompound) = (true, inCompound);
    public void CancelPitTyres() => (mChangeTyres, mTyreCompound) = (false, Data.tyreSet.mCompound);
    public bool HasMadePitChanges() => mChangeTyres || fixCarCondition;
    public bool HasMadePitChangesTyres() => mChangeTyres;

    // ---- Orders ----

    public void Order_SetStrategy()
    {
        (Data.engineMode, Data.drivingStyle, Data.teamOrders) = (engineMode, drivingStyle, teamOrders);
        Send(new ORDSetStrategy { engineMode = (short)engineMode, drivingStyle = (short)drivingStyle, teamOrder = (short)teamOrders });
    }

    public void Order_PitVehicle()
    {
        Data.currentStrategyStatus = SessionStrategy.Status.Pitting;
        Send(new ORDPitVehicle
        {
            changeTyre = mChangeTyres, tyreOption = (short)TyreSet.GetTyreOption(mTyreCompound), fixCarCondition = fixCarCondition,
            changeFuel = !MathsUtility.Approximately(Data.fuel.GetFuelLapsRemaining(), targetFuelLaps), targetFuel = targetFuelLaps,
        });
    }

    public void Order_CancelPit()
    {
        Data.currentStrategyStatus = SessionStrategy.Status.NoActionRequired;
        Send(new ORDCancelPit());
    }

    public void Order_ChangeERSMode(ERSController.Mode inMode) => Send(new ORDSetERSMode { ERSMode = (short)(Data.ERSMode = inMode) });
    public void Order_ChangeAttackMode(AttackModeController.Mode inMode) => Send(new ORDSetAttackMode { attackMode = (short)(Data.attackMode = inMode) });
    public void Order_ChangeFanBoostMode(FanBoostController.Mode inMode) => Send(new ORDSetFanBoostMode { fanBoostMode = (short)(Data.fanBoostMode = inMode) });

    /// <summary>To the race on this machine, or else to the match server.</summary>
    private void Send(MultiplayerOrder order)
    {
        order.targetVehicleID = (short)mVehicle.id;
        if (Game.instance.sessionManager.raceOrders is { } race) race.Take(order);
        else MultiplayerClient.instance.network.orders.AddOrder(order);
    }
}
