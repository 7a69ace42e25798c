namespace VLTShared;

/// <summary>Which tyres everybody drove in a race.</summary>
public class MSG_Update_RaceHistory
{
    public const int VehicleCount = 20;

    /// <summary>None in the places beyond the last car.</summary>
    public VehicleRaceHistory?[] vehicleRaceHistory = new VehicleRaceHistory?[VehicleCount];
}

public class VehicleRaceHistory
{
    /// <summary>The tyres from the grid and those of the first nine stops.</summary>
    public const int MostEntries = 10;

    public short vehicleID, lapsCompleted;
    public TyreHistoryEntry[] tyreHistory = [];
}

public class TyreHistoryEntry
{
    public short lapNumber = 1;

    /// <summary>A <see cref="TyreSet.Compound"/>.</summary>
    public short newTyreCompound;
}
