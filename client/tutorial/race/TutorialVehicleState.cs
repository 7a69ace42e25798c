using DataType = TutorialVehicleStateController.TutorialVehicleDataType;

/// <summary>What the display says of a car from a point of its way on.</summary>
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
            if (entry.dataType == type) return entry.value;
        Debug.LogWarning($"Failed to find requested data type {type} in a vehicle state {pathDistance:0} m from the start");
        return 0;
    }

    public void Set(DataType type, float? value)
    {
        if (value is { } number) valuesToSet.Add(new(type, number));
    }
}

/// <summary>The crew gets to work on the car.</summary>
public sealed class TutorialVehiclePitState
{
    public float pitDuration, conditionTime;
    public int compoundIndex;
    public bool isFixingCondition;

    /// <summary>The display shows it like the stop of any other race, by what the car knows of it.</summary>
    public void TriggerPitstop(RacingVehicle inVehicle)
    {
        var repair = isFixingCondition ? conditionTime : 0;
        inVehicle.vehicleData.UpdatePitStop(new() { totalPitTime = pitDuration + repair, tyrePitTime = pitDuration, fuelPitTime = 0, repairTimeImpact = repair, tyreCompound = (short)compoundIndex });
    }
}

/// <summary>How the race stands when a car gets here.</summary>
public sealed class TutorialStandingsState
{
    /// <summary>The place of every car, by its number.</summary>
    public int[] carIDStandingsOrder = [];
    public int lapNumber = 1;
    public float normalizedSessionTime;

    public bool SetsStandings => carIDStandingsOrder.Length > 0;
}

/// <summary>Another kind of road begins, or another lap.</summary>
public sealed class TutorialRoadState
{
    public PathController.PathType? path;

    /// <summary>Laps done.</summary>
    public int? lap;
}
