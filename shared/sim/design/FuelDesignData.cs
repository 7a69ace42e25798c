using System.Xml.Serialization;

namespace VLTShared;

public class FuelDesignData : PerformanceDesignData
{
    [XmlElement("MaxEngineModeTimeCost")] public float maxEngineModeTimeCost = 1;
    [XmlElement("OutOfFuelTimeCost")] public float outOfFuelTimeCost = 30;
    /// <summary>For each lap of fuel still on board.</summary>
    [XmlElement("TimeCostPerLapOfFuel")] public float timeCostPerLapOfFuel = 0.3f;
    [XmlElement("FuelEfficiencyRangeMin")] public float fuelEfficiencyRangeMin = -0.25f;
    [XmlElement("FuelEfficiencyRangeMax")] public float fuelEfficiencyRangeMax = 0.25f;
    [XmlElement("EngineModeData")] public EngineModeDesignData engineModes = new();

    /// <summary>How much less a car burns than its engine mode says.</summary>
    /// <param name="efficiency">From 0 to 1.</param>
    public float GetSaving(float efficiency) => SimMathf.Lerp(fuelEfficiencyRangeMin, fuelEfficiencyRangeMax, SimMathf.Clamp01(efficiency));
}

/// <summary>One record per engine mode.</summary>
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

    /// <summary>Null for a number that is no mode.</summary>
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
    /// <summary>0 to 1.</summary>
    [XmlElement("Performance")] public float performance;
    [XmlElement("BurnRate")] public float fuelBurnRate = 0.5f;
    /// <summary>The car condition below which this mode wears the car out faster.</summary>
    [XmlElement("RedZone")] public float redZone = 0.1f;
    /// <summary>Scales the charge gained at each gate.</summary>
    [XmlElement("HarvestRate")] public float harvestRate = 1;
    /// <summary>How much power that is, from 0, very low, to 4, very high; only shown.</summary>
    [XmlElement("RateLevel")] public int rateLevelEnum;
}
