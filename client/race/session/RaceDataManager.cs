/*
 * Keeps the latest tyre history message until Reset, and turns a car's entries into stints for
 * display. An entry only tells when tyres were fitted, so the length of a stint comes from the
 * entry after it, or from the laps completed.
 */
using Stint = SessionStints.SessionStintData;

/// <summary>Which tyres each car used, for the screens after the race.</summary>
public sealed class RaceDataManager
{
    private VehicleRaceHistory?[]? mVehicleRaceHistory;

    public void OnTyreHistory(MSG_Update_RaceHistory inHistory) => mVehicleRaceHistory = inHistory.vehicleRaceHistory;
    public void Reset() => mVehicleRaceHistory = null;

    public VehicleRaceHistory? GetVehicleTyreHistory(int inVehicleIndex) =>
        mVehicleRaceHistory == null
            ? null
            : Array.Find(mVehicleRaceHistory, history => history?.vehicleID == inVehicleIndex);

    /// <summary>
    /// Without a history the caller still gets one stint of one lap. Entries at laps 0 and 12 with
    /// 30 laps completed give stints from lap 1 and lap 13, of 12 and 18 laps.
    /// </summary>
    public List<Stint> GetTyreStints(int inVehicleID)
    {
        if (GetVehicleTyreHistory(inVehicleID) is not { } history) return [new() { changedTyres = true, lapCount = 1 }];

        var stints = new List<Stint>();
        TyreHistoryEntry? previous = null;
        foreach (var entry in history.tyreHistory)
        {
            if (previous != null && stints.Count > 0) stints[^1].lapCount = entry.lapNumber - previous.lapNumber;
            // Compound.Count isn't a tyre, so such an entry starts no stint.
            if (entry.newTyreCompound != (int)Compound.Count)
                stints.Add(new()
                {
                    tyreCompound = (Compound)entry.newTyreCompound, changedTyres = previous != null,
                    startingLap = entry.lapNumber + 1
                });
            previous = entry;
        }
        if (previous != null && stints.Count > 0) stints[^1].lapCount = history.lapsCompleted - previous.lapNumber;
        return stints;
    }
}
