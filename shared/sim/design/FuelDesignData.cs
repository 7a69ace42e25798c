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
