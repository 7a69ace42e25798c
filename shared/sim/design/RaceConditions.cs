/*
 * Holds the data classes for climates, races with fixed weather and matchmaking waits, each root
 * class with a Read method that parses one document. Climates come from XML and the other two from
 * JSON. Field names double as the names in those documents, so renaming a field breaks reading.
 */
using System.Xml.Serialization;

namespace VLTShared;

/// <summary>Which weather is possible in each climate.</summary>
public class ClimateDesignData
{
    private static readonly XmlSerializer Serializer = new(typeof(ClimateDesignData));

    public List<ClimateEntry> ClimateData = [];

    public static ClimateDesignData Read(byte[] xml)
    {
        using var reader = new MemoryStream(xml);
        return (ClimateDesignData)Serializer.Deserialize(reader)!;
    }
}

public class ClimateEntry
{
    /// <summary>
    /// An entry that leaves this out keeps true, because the deserialiser only overwrites fields
    /// that it finds.
    /// </summary>
    public bool canRain = true;
    [XmlArrayItem("int")] public List<int> allowableCurves = [];
}

/// <summary>The list of races with fixed weather.</summary>
public class ForcedWeatherDesignData
{
    public List<ForcedWeatherEntry> data = [];

    /// <summary>
    /// The JSON root is a bare array, so the list is parsed first and then wrapped.
    /// </summary>
    public static ForcedWeatherDesignData Read(string json) =>
        new() { data = Json.Read<List<ForcedWeatherEntry>>(json) };
}

public class ForcedWeatherEntry
{
    public int championshipID, circuitID, layoutID;
    public List<int> weatherCurves = [];
}

/// <summary>How long a race waits for other players, by game mode.</summary>
public class MatchmakingDesignData
{
    public MatchmakingData DesignData = new();

    public static MatchmakingDesignData Read(string json) => Json.Read<MatchmakingDesignData>(json);
}

public class MatchmakingData
{
    public List<GameModeWaitTime> GameModesWaitTimes = [];
}

public class GameModeWaitTime
{
    public short GameModeID;
    public List<WaitTimeValue> WaitTimes = [];
}

public class WaitTimeValue
{
    /// <summary>
    /// These values hold for whichever of the two the JSON leaves out.
    /// </summary>
    public float MaxWaitIterations = 7, TimeoutWaitIterations = 30;
}
