/*
 * Holds the balancing values for the cars' stats, the range of driver skills and the chassis's
 * effect on tyre wear. The classes only store data: DesignData keeps an instance of the car,
 * driver and chassis classes, and XmlSerializer fills their fields when a document is loaded. The
 * strings in the attributes, not the field names, are what the document must contain. An element
 * that the document lacks leaves its field at the initial value given here.
 */
using System.Xml.Serialization;

namespace VLTShared;

/// <summary>The stats of the best possible car.</summary>
public class CarStatsDesignData
{
    /// <summary>
    /// Written as an attribute of the CarStats tag, and true if omitted. MergeGenericDesignData
    /// copies only the text of elements, so the documents of the session length and the rule set
    /// can't change it.
    /// </summary>
    [XmlAttribute] public bool isActive = true;
    [XmlElement("TopSpeedMph")] public float topSpeedMph = 250;
    [XmlElement("Acceleration")] public float acceleration = 15;
    [XmlElement("Braking")] public float braking = 40;
    [XmlElement("LowSpeedCorners")] public float lowSpeedCorners = 250;
    [XmlElement("MediumSpeedCorners")] public float mediumSpeedCorners = 15;
    [XmlElement("HighSpeedCorners")] public float highSpeedCorners = 40;
    [XmlElement("MinPerformanceTimeCost")] public float minPerformanceTimeCost;
    [XmlElement("TimeCostStatScalar")] public TimeCostStatScaling statScalingForTimeCosts = new();
    [XmlElement("TopSpeedPerformanceScalar")]
    public float topSpeedPerformanceScalar = 1;
    [XmlElement("AccelerationPerformanceScalar")]
    public float accelerationPerformanceScalar = 1;
    [XmlElement("BrakingPerformanceScalar")]
    public float brakingPerformanceScalar = 1;
    [XmlElement("CorneringPerformanceScalar")]
    public float corneringPerformanceScalar = 1;
    /// <summary>
    /// This element name and the next two end in Scaler, unlike those above. LoadBytes skips
    /// unknown names, so another spelling in the document would leave the field at 1.
    /// </summary>
    [XmlElement("LowSpeedCorneringPerformanceScaler")]
    public float lowSpeedCorneringPerformanceScaler = 1;
    [XmlElement("MediumSpeedCorneringPerformanceScaler")]
    public float mediumSpeedCorneringPerformanceScaler = 1;
    [XmlElement("HighSpeedCorneringPerformanceScaler")]
    public float highSpeedCorneringPerformanceScaler = 1;
    [XmlElement("WetWeatherHero")] public float wetWeatherHero;
    [XmlElement("QualiLegend")] public float qualiLegend;
}

/// <summary>How strongly each car stat is reduced to slow a car down by a given time.</summary>
public class TimeCostStatScaling
{
    [XmlElement("TopSpeedTimeCostScalar")] public float topSpeedTimeCostScalar = 1.1f;
    [XmlElement("AccelerationTimeCostScalar")]
    public float accelerationTimeCostScalar = 0.7f;
    [XmlElement("DecelerationTimeCostScalar")]
    public float decelerationTimeCostScalar = 0.5f;
    /// <summary>
    /// The smallest default of the six, an eleventh of the 1.1 for medium-speed and high-speed
    /// corners.
    /// </summary>
    [XmlElement("LowSpeedCorneringTimeCostScalar")]
    public float lowSpeedCorneringTimeCostScalar = 0.1f;
    [XmlElement("MediumSpeedCorneringTimeCostScalar")]
    public float mediumSpeedCorneringTimeCostScalar = 1.1f;
    [XmlElement("HighSpeedCorneringTimeCostScalar")]
    public float highSpeedCorneringTimeCostScalar = 1.1f;
}

/// <summary>The range of driver skills.</summary>
public class DriverStatsDesignData
{
    [XmlElement("MinStat")] public int minStat = 30;
    [XmlElement("MaxStat")] public int maxStat = 130;
}

/// <summary>The effect of the chassis on tyre wear.</summary>
public class CarChassisDesignData
{
    /// <summary>
    /// Without a value in the document this is 0, which is below the neutral rating of 0.2, not
    /// equal to it.
    /// </summary>
    [XmlElement("TyreWearStatNormalized")] public float chassisTyreWearStat;
    [XmlElement("TyreWearLapCountIncrease")]
    public int tyreWearLapCountIncrease = 1;
    [XmlElement("TyreWearLapCountDecrease")]
    public int tyreWearLapCountDecrease = 1;
    /// <summary>The tyre-wear stat at which the chassis neither lengthens nor shortens the tyres' life.</summary>
    [XmlElement("NeutralTyreRatingInChampionship")]
    public float neutralTyreRatingInChampionship = 0.2f;
}
