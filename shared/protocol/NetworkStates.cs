/*
 * Copies cars from the simulation into bit-packed states and groups these into two update
 * messages, one for values that change quickly and one for slower ones. UpdateState fills a state
 * from a vehicle; for racing cars it sets the ID and then calls the Read method of the concrete
 * class. The attributes give the serializer the index and packed size of the fields, so sender and
 * receiver must agree on them. Reset clones a shared empty instance, and ReturnToPool hands the
 * object to the pool of its type. A new field therefore needs an attribute, a line in Clone and a
 * line where the vehicle is read.
 */
namespace VLTShared;

/// <summary>
/// The state of one car in the updates that players receive. It is packed so small that all cars fit into one packet.
/// </summary>
public abstract class NetworkState
{
    public enum NetworkStateType { FrequentData, RegularData, SafetyCarData, LapState }

    /// <summary>
    /// The safety car's state has no ID field; its GetCarID returns this constant instead, so a
    /// racing car with the same ID couldn't be told apart from it.
    /// </summary>
    public const int SafetyVehicleID = 30;

    public abstract NetworkStateType networkStateType { get; }
    public abstract int GetCarID();

    /// <summary>
    /// Whether all values lie within their possible range. The game ignores received states that don't.
    /// </summary>
    public virtual bool IsValid() => true;

    /// <summary>Copies the state of the car from the simulation.</summary>
    public abstract void UpdateState(Vehicle vehicle);

    /// <summary>Copies all values from another state of the same type.</summary>
    public abstract void Clone(NetworkState other);

    /// <summary>
    /// Sets the values back to their defaults so that the object can be filled again. The ID of a
    /// racing car's state becomes 0 too, and GetCarID returns that until the next update.
    /// </summary>
    public abstract void Reset();

    /// <summary>Call when the state is no longer needed.</summary>
    public abstract void ReturnToPool();
}

public abstract class CarNetworkState : NetworkState
{
    /// <summary>
    /// Index 0 is taken here, so the fields of derived classes count from 1. The safety car's state
    /// doesn't derive from this class and starts at 0 itself.
    /// </summary>
    [SerializerBitSize(0, BPBitCount.BC31)]
    public int ID;

    public override int GetCarID() => ID;

    /// <summary>
    /// Sealed so that the type check and the ID come before Read in derived classes, which then
    /// only copy their own values.
    /// </summary>
    public sealed override void UpdateState(Vehicle vehicle)
    {
        // A null vehicle ends up here as well. The state keeps its earlier values, including the
        // ID, so after this error it may still describe another car.
        if (vehicle is not RacingVehicle car)
        {
            Debug.LogError($"{GetType().Name}::UpdateState - Vehicle is not a Racing Vehicle, cannot update state");
            return;
        }
        ID = car.id;
        Read(car);
    }

    protected abstract void Read(RacingVehicle car);
}

/// <summary>A car's position and everything else that changes quickly.</summary>
public class FrequentNetworkState : CarNetworkState
{
    /// <summary>
    /// Signed, because a car can be on either side of the origin. Only x and z are packed; the
    /// height isn't part of the state.
    /// </summary>
    [SerializerBitSize(1, BPBitCount.BC16383, BPDecimalPlaces.DP3, BPMode.Signed)]
    public float positionX;
    [SerializerBitSize(2, BPBitCount.BC16383, BPDecimalPlaces.DP3, BPMode.Signed)]
    public float positionZ;
    [SerializerBitSize(3, BPBitCount.BC511)]
    public int speed;

    /// <summary>
    /// The car's direction as a share of a full turn clockwise, from 0 to 1; 0 points along the z axis.
    /// </summary>
    [SerializerBitSize(4, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float heading;
    /// <summary>
    /// The number of a PathController.PathType. Renumbering that enum changes what a receiver
    /// reads, so both sides need the same version of it; the same goes for the other enums that are
    /// stored as numbers here.
    /// </summary>
    [SerializerBitSize(5, BPBitCount.BC15)]
    public int currentPathType;
    /// <summary>
    /// 0 also stands for a car that has no previous gate, so it can't be told apart from a gate
    /// with the ID 0.
    /// </summary>
    [SerializerBitSize(6, BPBitCount.BC511)]
    public int previousGateID;
    [SerializerBitSize(7, BPBitCount.BC31)]
    public int currentBehaviour;
    [SerializerBitSize(8, BPBitCount.BC7)] public int currentStrategyState;
    [SerializerBitSize(9, BPBitCount.BC31)]
    public int standingsPosition;
    /// <summary>
    /// A share from 0 to 1 with three decimals, so changes smaller than about 0.001 get lost in
    /// packing.
    /// </summary>
    [SerializerBitSize(10, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float ERSCharge01;
    [SerializerBitSize(11, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float attackModeCharge01;
    [SerializerBitSize(12, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float fanBoostTime01;

    public override NetworkStateType networkStateType => NetworkStateType.FrequentData;

    /// <summary>
    /// Checks upper bounds only, so that the numbers can be cast back to their enums; Count itself
    /// is refused. The packed width of a field doesn't depend on how many values its enum has, so a
    /// received number can be too large.
    /// </summary>
    public override bool IsValid() =>
        currentPathType < (int)PathController.PathType.Count
        && currentBehaviour < (int)AIBehaviourStateManager.Behaviour.Count;

    /// <summary>
    /// The other state must be of this same class, or the cast throws. Reset relies on this method
    /// too: a field left out here would keep its old value in a reused object, and a copied state
    /// would lack it.
    /// </summary>
    public override void Clone(NetworkState other)
    {
        var from = (FrequentNetworkState)other;
        ID = from.ID;
        positionX = from.positionX;
        positionZ = from.positionZ;
        speed = from.speed;
        heading = from.heading;
        currentPathType = from.currentPathType;
        previousGateID = from.previousGateID;
        currentBehaviour = from.currentBehaviour;
        currentStrategyState = from.currentStrategyState;
        standingsPosition = from.standingsPosition;
        ERSCharge01 = from.ERSCharge01;
        attackModeCharge01 = from.attackModeCharge01;
        fanBoostTime01 = from.fanBoostTime01;
    }

    /// <summary>
    /// Shared by all resets and only ever read; changing one of its fields would change what Reset
    /// restores.
    /// </summary>
    private static readonly FrequentNetworkState Empty = new();
    public override void Reset() => Clone(Empty);
    /// <summary>
    /// The pool is chosen by the concrete type, which is why this can't be done once in the base
    /// class. Drop the reference afterwards, since the pool may hand the object out again.
    /// </summary>
    public override void ReturnToPool() => NetworkStatePool<FrequentNetworkState>.Return(this, true);

    protected override void Read(RacingVehicle car)
    {
        var position = car.transformInterpolator.position;
        positionX = position.x;
        positionZ = position.z;
        heading = GetHeading(car);
        // The cast cuts off the fraction: 287.9 becomes 287.
        speed = (int)car.speed;
        currentPathType = (int)car.pathController.currentPathType;
        previousGateID = car.pathController.GetPreviousGate()?.id ?? 0;
        currentBehaviour = (int)car.behaviourManager.currentBehaviourType;
        currentStrategyState = (int)car.strategy.status;
        standingsPosition = car.standingsPosition;
        ERSCharge01 = car.ERSController.GetCharge01();
        attackModeCharge01 = car.attackModeController.GetCharge01();
        fanBoostTime01 = car.fanBoostController.GetRemainingTime01();
    }

    /// <summary>
    /// The direction of the racing line at the car, as a share of a full turn. Cars
    /// are drawn along that line, because their own direction would make them twitch.
    /// </summary>
    internal static float GetHeading(Vehicle vehicle)
    {
        // Atan2 gets x before z, so that 0 lies along the z axis and the angle grows towards
        // positive x. A line along positive x gives 90 degrees and so 0.25; along negative x it is
        // -90 degrees, which normalizing turns into 0.75.
        var ahead = vehicle.pathController.racingLinePosition.forward;
        return SimMathf.NormalizeEulerAngle01(MathF.Atan2(ahead.x, ahead.z) * SimMathf.Rad2Deg);
    }
}

/// <summary>A car's tyres, fuel, modes and laps, which change slowly.</summary>
public class RegularNetworkState : CarNetworkState
{
    [SerializerBitSize(1, BPBitCount.BC15)]
    public int tyreCompound;
    [SerializerBitSize(2, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float tyreCondition;
    [SerializerBitSize(3, BPBitCount.BC63, BPDecimalPlaces.DP3)]
    public float fuelLapCount;
    /// <summary>
    /// Signed, unlike the lap count above, because the difference to the target can be below zero.
    /// It has only two decimals, so its steps are 0.01 of a lap.
    /// </summary>
    [SerializerBitSize(4, BPBitCount.BC7, BPDecimalPlaces.DP2, BPMode.Signed)]
    public float fuelLapDelta;
    [SerializerBitSize(5, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float carConditionNormalized;
    [SerializerBitSize(6, BPBitCount.BC15)]
    public int ERSMode;

    /// <summary>The number of completed laps.</summary>
    [SerializerBitSize(7, BPBitCount.BC63)]
    public int currentLap;
    [SerializerBitSize(8, BPBitCount.BC3)] public int currentSector;

    /// <summary>
    /// The lap of the car's last pit stop; 0 before the first one. A stop counts when the car leaves the pit lane.
    /// </summary>
    [SerializerBitSize(9, BPBitCount.BC63)]
    public int lastPitStopLap;
    [SerializerBitSize(10, BPBitCount.BC511, BPDecimalPlaces.DP3)]
    public float currentLapTime;
    /// <summary>
    /// 0 as long as the car has no previous lap, so a display should treat 0 as "no time yet".
    /// </summary>
    [SerializerBitSize(11, BPBitCount.BC511, BPDecimalPlaces.DP3)]
    public float lastLapTime;
    [SerializerBitSize(12, BPBitCount.BC511, BPDecimalPlaces.DP3)]
    public float gapToLeader;
    [SerializerBitSize(13, BPBitCount.BC15)]
    public int engineMode;
    [SerializerBitSize(14, BPBitCount.BC7)]
    public int drivingStyle;
    [SerializerBitSize(15, BPBitCount.BC3)]
    public int teamOrders;
    [SerializerBitAttribute(16)] public bool hasSeenChequeredFlag;
    [SerializerBitAttribute(17)] public bool hasCrossedStartLine;
    /// <summary>
    /// True only while the setup is being changed, not during the whole drive through the pit lane.
    /// </summary>
    [SerializerBitAttribute(18)] public bool isPitting;
    [SerializerBitAttribute(19)] public bool isFuelLocked;
    [SerializerBitSize(20, BPBitCount.BC7)]
    public int attackMode;
    [SerializerBitSize(21, BPBitCount.BC15)]
    public int attackModeUseCount;
    [SerializerBitSize(22, BPBitCount.BC7)]
    public int fanBoostMode;

    public override NetworkStateType networkStateType => NetworkStateType.RegularData;

    /// <summary>
    /// As with the frequent state, these upper bounds keep received numbers within their enums
    /// before they are cast back.
    /// </summary>
    public override bool IsValid() => tyreCompound < (int)TyreSet.Compound.Count && engineMode < (int)EngineMode.Count
        && drivingStyle < (int)DrivingStyle.Count && ERSMode < (int)ERSController.Mode.Count;

    /// <summary>
    /// Keep this list complete when adding fields, because Reset clears a state through it. A state
    /// of another class makes the cast throw.
    /// </summary>
    public override void Clone(NetworkState other)
    {
        var from = (RegularNetworkState)other;
        ID = from.ID;
        tyreCompound = from.tyreCompound;
        tyreCondition = from.tyreCondition;
        fuelLapCount = from.fuelLapCount;
        fuelLapDelta = from.fuelLapDelta;
        carConditionNormalized = from.carConditionNormalized;
        ERSMode = from.ERSMode;
        currentLap = from.currentLap;
        currentSector = from.currentSector;
        lastPitStopLap = from.lastPitStopLap;
        currentLapTime = from.currentLapTime;
        lastLapTime = from.lastLapTime;
        gapToLeader = from.gapToLeader;
        engineMode = from.engineMode;
        drivingStyle = from.drivingStyle;
        teamOrders = from.teamOrders;
        hasSeenChequeredFlag = from.hasSeenChequeredFlag;
        hasCrossedStartLine = from.hasCrossedStartLine;
        isPitting = from.isPitting;
        isFuelLocked = from.isFuelLocked;
        attackMode = from.attackMode;
        attackModeUseCount = from.attackModeUseCount;
        fanBoostMode = from.fanBoostMode;
    }

    private static readonly RegularNetworkState Empty = new();
    public override void Reset() => Clone(Empty);
    public override void ReturnToPool() => NetworkStatePool<RegularNetworkState>.Return(this, true);

    /// <summary>
    /// Runs after UpdateState has set the ID. Each packed field besides the ID gets a new value
    /// here, so nothing of the car that used this object before remains.
    /// </summary>
    protected override void Read(RacingVehicle car)
    {
        var tyres = car.setup.tyreSet;
        var performance = car.performance;
        var timer = car.timer;
        tyreCompound = (int)tyres.GetCompound();
        tyreCondition = tyres.GetCondition();
        fuelLapCount = performance.fuel.GetFuelLapsRemainingFloat();
        fuelLapDelta = performance.fuel.GetTargetFuelLapDelta(1);
        isFuelLocked = performance.fuel.isEngineModeLocked;
        carConditionNormalized = performance.carCondition.carConditionNormalized;
        currentLap = timer.lap;
        currentSector = timer.currentSector;
        // The check comes first because the index from the end throws on an empty list. With stops
        // on laps 12 and 31, the last entry gives 31.
        lastPitStopLap = timer.stops > 0 ? timer.pitstopData[^1].lapNumber : 0;
        currentLapTime = timer.currentLap.time;
        // There is no previous lap data during a car's first lap, so the time falls back to 0.
        lastLapTime = timer.GetPreviousLapData()?.time ?? 0;
        gapToLeader = timer.gapToLeader;
        hasSeenChequeredFlag = timer.hasSeenChequeredFlag;
        hasCrossedStartLine = timer.hasCrossedStartLine;
        isPitting = car.setup.state == SessionSetup.State.ChangingSetup;
        engineMode = (int)performance.fuel.engineMode;
        drivingStyle = (int)performance.drivingStyleMode;
        teamOrders = (int)car.strategy.teamOrders;
        ERSMode = (int)car.ERSController.mode;
        attackMode = (int)car.attackModeController.mode;
        attackModeUseCount = car.attackModeController.armedCount;
        fanBoostMode = (int)car.fanBoostController.mode;
    }
}

/// <summary>
/// Derives from NetworkState directly, because CarNetworkState accepts only racing cars and would
/// pack an ID. IsValid isn't overridden, so it returns true for whatever position and heading
/// arrive.
/// </summary>
public class SafetyCarFrequentNetworkState : NetworkState
{
    [SerializerBitSize(0, BPBitCount.BC16383, BPDecimalPlaces.DP3, BPMode.Signed)]
    public float positionX;
    [SerializerBitSize(1, BPBitCount.BC16383, BPDecimalPlaces.DP3, BPMode.Signed)]
    public float positionZ;
    [SerializerBitSize(2, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float heading;

    public override NetworkStateType networkStateType => NetworkStateType.SafetyCarData;
    public override int GetCarID() => SafetyVehicleID;

    public override void Clone(NetworkState other)
    {
        var from = (SafetyCarFrequentNetworkState)other;
        positionX = from.positionX;
        positionZ = from.positionZ;
        heading = from.heading;
    }

    private static readonly SafetyCarFrequentNetworkState Empty = new();
    public override void Reset() => Clone(Empty);
    public override void ReturnToPool() => NetworkStatePool<SafetyCarFrequentNetworkState>.Return(this, true);

    /// <summary>
    /// Takes any vehicle without a type check. The heading comes from the same method as for racing
    /// cars, so the safety car is also turned along the racing line.
    /// </summary>
    public override void UpdateState(Vehicle vehicle)
    {
        var position = vehicle.transformInterpolator.position;
        positionX = position.x;
        positionZ = position.z;
        heading = FrequentNetworkState.GetHeading(vehicle);
    }
}

/// <summary>
/// One update with the quickly changing state of all cars, the safety car and the session. The
/// array's length and the size in its attribute use the same constant and must stay equal.
/// </summary>
public class MSG_Update_FrequentState
{
    /// <summary>The states of the cars; null after the last car.</summary>
    [SerializerBitArraySize(0, MSG_Update_RaceHistory.VehicleCount)]
    public FrequentNetworkState?[] carStates = new FrequentNetworkState?[MSG_Update_RaceHistory.VehicleCount];
    /// <summary>
    /// Created with the message and then reset in place. It mustn't be set to null, because Reset
    /// calls it without a check.
    /// </summary>
    [SerializerBitClass(1)] public SafetyCarFrequentNetworkState safetyCarState = new();
    [SerializerBitSize(2, BPBitCount.BC63)]
    public int lap;
    [SerializerBitSize(3, BPBitCount.BC63)]
    public int lapCount;
    [SerializerBitSize(4, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float normalizedSessionTime;
    [SerializerBitSize(5, BPBitCount.BC7)] public int sessionFlag;
    [SerializerBitSize(6, BPBitCount.BC1, BPDecimalPlaces.DP3)]
    public float sessionFlagDuration01;

    public void Reset()
    {
        // Existing states are cleared but stay in the array, so the number of filled places
        // doesn't shrink. If the next update has fewer cars, the places after the last one must be
        // set to null separately.
        foreach (var state in carStates) state?.Reset();
        safetyCarState.Reset();
        lap = 0;
        lapCount = 0;
        normalizedSessionTime = 0;
        sessionFlag = 0;
        sessionFlagDuration01 = 0;
    }
}

/// <summary>
/// The counterpart with the slowly changing values. It holds cars only; the session and the safety
/// car are in the frequent update.
/// </summary>
public class MSG_Update_RegularState
{
    /// <summary>The states of the cars; null after the last car.</summary>
    [SerializerBitArraySize(0, MSG_Update_RaceHistory.VehicleCount)]
    public RegularNetworkState?[] carStates = new RegularNetworkState?[MSG_Update_RaceHistory.VehicleCount];

    public void Reset()
    {
        // Null places are skipped and stay null, while the other states are kept for reuse with
        // their defaults.
        foreach (var state in carStates) state?.Reset();
    }
}
