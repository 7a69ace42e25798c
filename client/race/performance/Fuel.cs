/// <summary>The fuel in a car's tank, as the race reports it.</summary>
public sealed class Fuel
{
    public float fuelLapCount;

    /// <summary>The fuel that will be left at the end of the race, in laps; negative if it won't last.</summary>
    public float fuelLapDelta;

    /// <summary>
    /// Whether the car is locked in its most economical engine mode, because its fuel won't last to the finish.
    /// </summary>
    public bool isFuelLocked;

    private float mFuelTankLapCountCapacity;
    private RacingVehicle? mVehicle;

    public int fuelTankLapCountCapacityInt => (int)mFuelTankLapCountCapacity;

    public void Start(RacingVehicle inVehicle) => mVehicle = inVehicle;

    public void SetFuelTankCapacity() =>
        mFuelTankLapCountCapacity = Game.instance.sessionManager.eventDetails?.lapCount ?? 0;

    public float GetNormalisedFuelLevel()
    {
        if (MathsUtility.ApproximatelyZero(mFuelTankLapCountCapacity))
            mFuelTankLapCountCapacity = Math.Max(Game.instance.sessionManager.lapCount, 1);
        return Math.Clamp(fuelLapCount / mFuelTankLapCountCapacity, 0, 1);
    }

    public float GetFuelLapsRemainingDecimal()
    {
        if (mFuelTankLapCountCapacity > 0) return fuelLapCount;
        Debug.LogError("Cannot Get Laps Remaining Decimal");
        return 0;
    }

    /// <summary>How many laps the fuel lasts, rounded up.</summary>
    public int GetFuelLapsRemaining() => (int)MathF.Ceiling(GetFuelLapsRemainingDecimal());

    public float GetTargetFuelLapDelta() => fuelLapDelta;

    /// <summary>
    /// How many laps' worth of fuel one lap burns in the current engine mode. Only for the player's cars.
    /// </summary>
    public float GetFuelBurnRate() =>
        mVehicle == null ? 0 : GetFuelBurnRate((EngineMode)mVehicle.vehicleData.engineMode);

    public float GetFuelBurnRate(EngineMode inMode)
    {
        if (mVehicle == null) return 0;
        var fuel = DesignData.instance.carPerformance.fuel;
        var burnRate = (fuel.engineModes.GetEngineModeData(inMode)?.fuelBurnRate ?? 1)
            - fuel.GetFuelSavedPerLap(Game.instance.player.team.GetStat(Career.CarStat.FuelEfficiency, mVehicle.carID)
                / 100f);
        return burnRate * (1 - (mVehicle.sessionTraits?.GetBonusModifier(TraitBonus.FUEL_BURN_RATE) ?? 0) / 100);
    }
}
