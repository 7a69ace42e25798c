using DataType = TutorialVehicleStateController.TutorialVehicleDataType;

/// <summary>What changes for a car at a point of its path: its speed, and the values that the display shows.</summary>
public sealed class TutorialVehicleState(float inPathDistance)
{
    public enum SessionEvent { IterateLapCount, MarkFinished, Count }

    public readonly record struct StateDataEntry(DataType dataType, float value);

    public readonly List<StateDataEntry> valuesToSet = [];
    public readonly bool[] mTriggerEvent = new bool[(int)SessionEvent.Count];

    public float pathDistance => inPathDistance;

    public bool Contains(DataType type) => valuesToSet.Exists(entry => entry.dataType == type);
    public bool TriggersEvent(SessionEvent inEvent) => mTriggerEvent.ElementAtOrDefault((int)inEvent);

    public float GetValue(DataType type)
    {
        foreach (var entry in valuesToSet)
            if (entry.dataType == type)
                return entry.value;
        Debug.LogWarning(
            $"Failed to find requested data type {type} in a vehicle state {pathDistance:0} m from the start");
        return 0;
    }

    public void Set(DataType type, float? value)
    {
        if (value is { } number) valuesToSet.Add(new(type, number));
    }
}

/// <summary>A pit stop that begins at a point of the car's path.</summary>
public sealed class TutorialVehiclePitState
{
    public float pitDuration, conditionTime;
    public int compoundIndex;
    public bool isFixingCondition;

    /// <summary>
    /// Copies the duration of this scripted pit stop into the car's
    /// data, so that the display shows it like a normal pit stop.
    /// </summary>
    public void TriggerPitstop(RacingVehicle inVehicle)
    {
        var repairSeconds = isFixingCondition ? conditionTime : 0;
        inVehicle.vehicleData.UpdatePitStop(new()
        {
            totalPitTime = pitDuration + repairSeconds, tyrePitTime = pitDuration,
            fuelPitTime = 0, repairTimeImpact = repairSeconds, tyreCompound = (short)compoundIndex
        });
    }
}

/// <summary>The state of the race when a car reaches a point of its path.</summary>
public sealed class TutorialStandingsState
{
    /// <summary>The place of each car in the race. The index is the car's ID.</summary>
    public int[] carIDStandingsOrder = [];
    public int lapNumber = 1;
    public float normalizedSessionTime;

    public bool SetsStandings => carIDStandingsOrder.Length > 0;
}

/// <summary>
/// What changes for a scripted car at a point of its path: it enters another
/// part of the circuit, such as the pit lane, or begins another lap.
/// </summary>
public sealed class ScriptedCarRouteChange
{
    public PathController.PathType? path;

    /// <summary>The number of completed laps; null if it doesn't change at this point.</summary>
    public int? lap;
}
