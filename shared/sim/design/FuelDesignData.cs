using System.Xml.Serialization;

namespace VLTShared;

public class FuelDesignData : PerformanceDesignData
{
    [XmlElement("MaxEngineModeTimeCost")] public float maxEngineModeTimeCost = 1;
    [XmlElement("OutOfFuelTimeCost")] public float outOfFuelTimeCost = 30;
    /// <summary>How many seconds per lap a car loses through the weight of the fuel for one lap.</summary>
    [XmlElement("TimeCostPerLapOfFuel")] public float timeCostPerLapOfFuel = 0.3f;
    [XmlElement("FuelEfficiencyRangeMin")] public float fuelEfficiencyRangeMin = -0.25f;
    [XmlElement("FuelEfficiencyRangeMax")] public float fuelEfficiencyRangeMax = 0.25f;
    [XmlElement("EngineModeData")] public EngineModeDesignData engineModes = new();

    /// <summary>How much lower a car's burn rate is than that of its engine mode; negative if it is higher.</summary>
    /// <param name="efficiency">The car's fuel efficiency, 0 to 1.</param>
    public float GetFuelSavedPerLap(float efficiency) => SimMathf.Lerp(fuelEfficiencyRangeMin, fuelEfficiencyRangeMax,
        SimMathf.Clamp01(efficiency));
}

/// <summary>The balancing values of all engine modes.</summary>
public class EngineModeDesignData
{
    [XmlElement("SuperOvertake")] public EngineModeData superOvertake = new();
    [XmlElement("Overtake")] public EngineModeData overtake = new();
    [XmlElement("High")] public EngineModeData high = new();
    [XmlElement("Medium")] public EngineModeData medium = new();
    [XmlElement("Low")] public EngineModeData low = new();
    [XmlElement("SuperLow")] public EngineModeData superLow = new();
    [XmlElement("Durable")] public EngineModeData durable = new();
    [XmlElement("SuperDurable")] public EngineModeData superDurable = new();
    [XmlElement("Charge")] public EngineModeData charge = new();
    [XmlElement("OverCharge")] public EngineModeData overCharge = new();
    [XmlElement("SuperCharge")] public EngineModeData superCharge = new();
    [XmlElement("EcoMode")] public EngineModeData ecoMode = new();
    [XmlElement("DurableOvertake")] public EngineModeData durableOvertake = new();
    [XmlElement("ERSDiverter")] public EngineModeData ersDiverter = new();
    [XmlElement("ERSDiverterLow")] public EngineModeData ersDiverterLow = new();

    /// <summary>The balancing values of an engine mode; null for an invalid one.</summary>
    public EngineModeData? GetEngineModeData(EngineMode mode) => mode switch
    {
        EngineMode.SuperOvertake => superOvertake,
        EngineMode.Overtake => overtake,
        EngineMode.Medium => medium,
        EngineMode.Low => low,
        EngineMode.SuperLow => superLow,
        EngineMode.High => high,
        EngineMode.Durable => durable,
        EngineMode.SuperDurable => superDurable,
        EngineMode.Overcharge => overCharge,
        EngineMode.EcoMode => ecoMode,
        EngineMode.Charge => charge,
        EngineMode.SuperCharge => superCharge,
        EngineMode.DurableOvertake => durableOvertake,
        EngineMode.ERSDiverter => ersDiverter,
        EngineMode.ERSDiverterLow => ersDiverterLow,
        _ => null,
    };
}

public class EngineModeData
{
    /// <summary>The power of the engine mode, 0 to 1.</summary>
    [XmlElement("Performance")] public float performance;
    [XmlElement("BurnRate")] public float fuelBurnRate = 0.5f;
    /// <summary>The car condition below which this mode wears the car out faster.</summary>
    [XmlElement("RedZone")] public float redZone = 0.1f;
    /// <summary>
    /// The factor for the battery charge that a car gains at each gate. Gates are points along the track.
    /// </summary>
    [XmlElement("HarvestRate")] public float harvestRate = 1;
    /// <summary>
    /// The mode's fuel use as a word, from 0 for "very low" to 4 for "very
    /// high". Only players in the first series see it, during races.
    /// </summary>
    [XmlElement("RateLevel")] public int rateLevelEnum;
}
