namespace VLTShared;

/// <summary>The tyres that each car used in a race.</summary>
public class MSG_Update_RaceHistory
{
    public const int VehicleCount = 20;

    /// <summary>The tyre histories of the cars; null after the last car.</summary>
    [SerializerBitArraySize(0, VehicleCount)]
    public VehicleRaceHistory?[] vehicleRaceHistory = new VehicleRaceHistory?[VehicleCount];

    /// <summary>Creates the message from the current state of a race.</summary>
    public static MSG_Update_RaceHistory FromRace(RaceManager race)
    {
        var message = new MSG_Update_RaceHistory();
        for (var i = 0; i < Math.Min(race.vehicleManager.vehicleCount, VehicleCount); i++)
        {
            var car = race.vehicleManager.GetVehicle(i)!;
            var start = car.stints.stintsData.FirstOrDefault()?.tyreCompound ?? TyreSet.Compound.Soft;
            message.vehicleRaceHistory[i] = new()
            {
                vehicleID = (short)car.id, lapsCompleted = (short)car.timer.lap,
                tyreHistory =
                [
                    new() { lapNumber = 0, newTyreCompound = (short)start },
                    .. car.timer.pitstopData.Where(pitStop => pitStop.isChangingTyres)
                        .Take(VehicleRaceHistory.MaxTyreSets - 1)
                        .Select(pitStop => new TyreHistoryEntry
                            { lapNumber = (short)pitStop.lapNumber, newTyreCompound = pitStop.newTyreSet }),
                ],
            };
        }
        return message;
    }
}

public class VehicleRaceHistory
{
    /// <summary>
    /// The number of tyre sets that are stored for a car: its first tyres and the first nine changes.
    /// </summary>
    public const int MaxTyreSets = 10;

    [SerializerBitSize(0, BPBitCount.BC31)]
    public short vehicleID;
    [SerializerBitSize(1, BPBitCount.BC63)]
    public short lapsCompleted;
    [SerializerBitArrayNoSize(2)] public TyreHistoryEntry[] tyreHistory = [];
}

public class TyreHistoryEntry
{
    [SerializerBitSize(0, BPBitCount.BC63)]
    public short lapNumber = 1;

    /// <summary>The compound of the new tyres; a <see cref="TyreSet.Compound"/>.</summary>
    [SerializerBitSize(1, BPBitCount.BC15)]
    public short newTyreCompound;
}
