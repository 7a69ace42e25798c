namespace VLTShared;

// The orders of players for their cars, and how the match confirms them. Fields travel in the order in which they stand
// here; what an order does stands with the match.

public class MSG_ORDER_PitVehicle
{
    public short orderID, vehicleID;
    public bool changeTyre;

    /// <summary>A <see cref="TyreOption"/>.</summary>
    public short tyreOption;
    public bool fixCarCondition, changeFuel;

    /// <summary>In laps.</summary>
    public float targetFuel;
}

public class MSG_ORDER_CancelPit { public short orderID, vehicleID; }

public class MSG_ORDER_SetStrategy { public short orderID, vehicleID, engineMode, drivingStyle, teamOrder; }

public class MSG_ORDER_SetERSMode { public short orderID, vehicleID, ERSMode; }

public class MSG_ORDER_SetAttackMode { public short orderID, vehicleID, attackMode; }

public class MSG_ORDER_SetFanBoost { public short orderID, vehicleID, fanBoostMode; }

/// <summary>The player leaves the race for good.</summary>
public class MSG_ORDER_QuitGame { public short orderID; }

/// <summary>The match has carried out an order.</summary>
public class MSG_ORDER_Acknowledgement { public short orderID = -1; }

/// <summary>The same for a pit stop, with what it will take.</summary>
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
