/*
 * Holds, for one circuit layout, how many laps each tyre spends in its three phases and what each
 * phase costs in time, in a form that is read from XML. Separate tables cover short, medium and
 * long races, and SwitchRaceLengthData makes one of them the current table, trackTyreData.
 * ThrowIfTyreLastsNoLaps checks a single table, so the race length has to be set before the
 * current one is checked. Values that the XML leaves out keep their defaults: 0 for lap counts and
 * time costs, 1 for the two wear values.
 */
using System.Xml.Serialization;

namespace VLTShared;

/// <summary>How long the tyres last on one circuit layout, for each race length that has a table of its own.</summary>
[XmlRoot("DesignData")]
public class TrackLayoutTyresDesignData
{
    /// <summary>
    /// How long each type of tyre lasts in the current race. The
    /// table for the race's length replaces it, if there is one.
    /// </summary>
    [XmlElement("TyreData")] public TrackTyreData trackTyreData = new();
    /// <summary>
    /// A table that the XML lacks stays a new object with 0 laps for every tyre, not null. Choosing
    /// it doesn't fail here, but ThrowIfTyreLastsNoLaps rejects it.
    /// </summary>
    [XmlElement("ShortRaceTyreData")] public TrackTyreData shortRaceTyreData = new();
    [XmlElement("MediumRaceTyreData")] public TrackTyreData mediumRaceTyreData = new();
    [XmlElement("LongRaceTyreData")] public TrackTyreData longRaceTyreData = new();

    /// <summary>
    /// Makes the table for the given race length the current one and logs it. The table from
    /// TyreData isn't kept anywhere else, so once it has been replaced, a later call can't bring it
    /// back.
    /// </summary>
    public void SwitchRaceLengthData(RaceSessionLength inRaceLength)
    {
        Debug.Log($"Setting Session Length Tyres: {inRaceLength}");
        // Tutorial has no case, so the current table stays as it is: the one from TyreData, or the
        // one that an earlier call has chosen.
        switch (inRaceLength)
        {
            case RaceSessionLength.Long:
                // Both fields then refer to the same object, so a change made through
                // trackTyreData also changes the table for long races.
                trackTyreData = longRaceTyreData;
                break;
            case RaceSessionLength.Medium:
                trackTyreData = mediumRaceTyreData;
                break;
            case RaceSessionLength.Short:
                trackTyreData = shortRaceTyreData;
                break;
        }
        if (inRaceLength != RaceSessionLength.Tutorial) Debug.Log($"Actually set tyre data: {inRaceLength}");

        Debug.Log("--------------- SOFT TYRES -------------------");
        LogTyrePerformanceData(trackTyreData.softTyres);
        Debug.Log("--------------- MEDIUM TYRES -------------------");
        LogTyrePerformanceData(trackTyreData.mediumTyres);
        Debug.Log("--------------- HARD TYRES -------------------");
        LogTyrePerformanceData(trackTyreData.hardTyres);
        Debug.Log("--------------- INTERMEDIATE TYRES -------------------");
        LogTyrePerformanceData(trackTyreData.intermediatesTyres);
        Debug.Log("--------------- WET TYRES -------------------");
        LogTyrePerformanceData(trackTyreData.wetTyres);
    }

    public void LogTyrePerformanceData(TyrePerformanceDesignData inData)
    {
        Debug.Log($"circuitHighTyreWearLapCountDecrease: {inData.circuitHighTyreWearLapCountDecrease}");
        Debug.Log($"circuitLowTyreWearLapCountIncrease: {inData.circuitLowTyreWearLapCountIncrease}");
        Debug.Log($"highPerformanceLapCount: {inData.highPerformanceLapCount}");
        Debug.Log($"highPerformanceTimeCost: {inData.highPerformanceTimeCost}");
        Debug.Log($"mediumPerformanceLapCount: {inData.mediumPerformanceLapCount}");
        Debug.Log($"mediumPerformanceTimeCost: {inData.mediumPerformanceTimeCost}");
        Debug.Log($"lowPerformanceLapCount: {inData.lowPerformanceLapCount}");
        Debug.Log($"lowPerformanceTimeCost: {inData.lowPerformanceTimeCost}");
    }
}

/// <summary>How long each type of tyre lasts.</summary>
public class TrackTyreData
{
    [XmlElement("SoftTyres")] public TyrePerformanceDesignData softTyres = new();
    [XmlElement("MediumTyres")] public TyrePerformanceDesignData mediumTyres = new();
    [XmlElement("HardTyres")] public TyrePerformanceDesignData hardTyres = new();
    [XmlElement("IntermediatesTyres")] public TyrePerformanceDesignData intermediatesTyres = new();
    [XmlElement("WetTyres")] public TyrePerformanceDesignData wetTyres = new();
    [XmlElement("AllWeatherTyres")] public TyrePerformanceDesignData allWeatherTyres = new();

    /// <summary>
    /// Throws if a type of tyre lasts no laps, because pit plans, wear and pace all divide by that number.
    /// </summary>
    internal void ThrowIfTyreLastsNoLaps(RaceSessionLength length)
    {
        // The names are those of the XML elements, so that the message leads to the right entry.
        // All-weather tyres aren't in the list, and 0 laps for them don't throw.
        ReadOnlySpan<(string Name, TyrePerformanceDesignData Tyre)> tyres =
        [
            ("SoftTyres", softTyres), ("MediumTyres", mediumTyres), ("HardTyres", hardTyres),
            ("IntermediatesTyres", intermediatesTyres), ("WetTyres", wetTyres),
        ];
        foreach (var (name, tyre) in tyres)
        {
            // Only the sum of the three phases counts: a tyre with 0, 5 and 3 laps lasts 8 laps
            // and passes.
            if (tyre.lapCount > 0) continue;
            throw new InvalidDataException(
                $"The layout's tyre data gives {name} no laps in a race of length {length}.");
        }
    }
}

/// <summary>How many laps a tyre spends in each of its three phases.</summary>
public class TyrePerformanceDesignData
{
    /// <summary>
    /// The lap counts are whole numbers: text such as 2.5 in the XML can't be read into this field.
    /// </summary>
    [XmlElement("HighPerformanceLapCount")]
    public int highPerformanceLapCount;
    [XmlElement("HighPerformanceTimeCost")]
    public float highPerformanceTimeCost;
    [XmlElement("MediumPerformanceLapCount")]
    public int mediumPerformanceLapCount;
    [XmlElement("MediumPerformanceTimeCost")]
    public float mediumPerformanceTimeCost;
    [XmlElement("LowPerformanceLapCount")] public int lowPerformanceLapCount;
    [XmlElement("LowPerformanceTimeCost")] public float lowPerformanceTimeCost;
    [XmlElement("CircuitHighTyreWearLapCountDecrease")]
    public float circuitHighTyreWearLapCountDecrease = 1;
    [XmlElement("CircuitLowTyreWearLapCountIncrease")]
    public float circuitLowTyreWearLapCountIncrease = 1;

    /// <summary>How many laps a new set lasts.</summary>
    [XmlIgnore] public int lapCount => highPerformanceLapCount + mediumPerformanceLapCount + lowPerformanceLapCount;
}
