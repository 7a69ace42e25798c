/*
 * Holds tuning values for tyres, read from XML: four points of a surface-water curve for each of
 * three treads, factors for temperature and driver smoothness, a block of values per compound, and
 * qualifying power. It is data only and calculates nothing. Where an attribute gives a name, the
 * XML is matched by that name and not by the field's. A value that the XML leaves out keeps its
 * initial value, which is 0 where none is set here.
 */
using System.Xml.Serialization;

namespace VLTShared;

/// <summary>The balancing values of tyre compounds and treads.</summary>
public class TyreDesignData
{
    /// <summary>
    /// This is an XML attribute, while the other values are child elements. It is matched by the
    /// field's own name, so after a rename existing data would no longer reach it and it would stay
    /// true.
    /// </summary>
    [XmlAttribute] public bool isActive = true;
    /// <summary>
    /// The curve points have no default of their own: if a tread's points are missing from the XML,
    /// all four are 0.
    /// </summary>
    [XmlElement("SlickTreadSurfaceWaterRangeCurvePoint1")]
    public float slickTreadSurfaceWaterRangeCurvePoint1;
    [XmlElement("SlickTreadSurfaceWaterRangeCurvePoint2")]
    public float slickTreadSurfaceWaterRangeCurvePoint2;
    [XmlElement("SlickTreadSurfaceWaterRangeCurvePoint3")]
    public float slickTreadSurfaceWaterRangeCurvePoint3;
    [XmlElement("SlickTreadSurfaceWaterRangeCurvePoint4")]
    public float slickTreadSurfaceWaterRangeCurvePoint4;
    [XmlElement("LightTreadSurfaceWaterRangeCurvePoint1")]
    public float lightTreadSurfaceWaterRangeCurvePoint1;
    [XmlElement("LightTreadSurfaceWaterRangeCurvePoint2")]
    public float lightTreadSurfaceWaterRangeCurvePoint2;
    [XmlElement("LightTreadSurfaceWaterRangeCurvePoint3")]
    public float lightTreadSurfaceWaterRangeCurvePoint3;
    [XmlElement("LightTreadSurfaceWaterRangeCurvePoint4")]
    public float lightTreadSurfaceWaterRangeCurvePoint4;
    [XmlElement("HeavyTreadSurfaceWaterRangeCurvePoint1")]
    public float heavyTreadSurfaceWaterRangeCurvePoint1;
    [XmlElement("HeavyTreadSurfaceWaterRangeCurvePoint2")]
    public float heavyTreadSurfaceWaterRangeCurvePoint2;
    [XmlElement("HeavyTreadSurfaceWaterRangeCurvePoint3")]
    public float heavyTreadSurfaceWaterRangeCurvePoint3;
    [XmlElement("HeavyTreadSurfaceWaterRangeCurvePoint4")]
    public float heavyTreadSurfaceWaterRangeCurvePoint4;
    [XmlElement("MinMaxWeatherTemperatureRateChangeClamp")]
    public float minMaxWeatherTemperatureRateChangeClamp = 0.1f;
    [XmlElement("HighRatingDriverSmoothnessTyreWear")]
    public float highRatingDriverSmoothnessTyreWear = 0.95f;
    [XmlElement("LowRatingDriverSmoothnessTyreWear")]
    public float lowRatingDriverSmoothnessTyreWear = 1.05f;
    /// <summary>
    /// Each compound has its own object, so one that is missing from the XML gets the defaults of
    /// TyreCompoundDesignData instead of null.
    /// </summary>
    [XmlElement("HyperSofts")] public TyreCompoundDesignData hyperSofts = new();
    [XmlElement("UltraSofts")] public TyreCompoundDesignData ultraSofts = new();
    [XmlElement("SuperSofts")] public TyreCompoundDesignData superSofts = new();
    [XmlElement("Softs")] public TyreCompoundDesignData softs = new();
    [XmlElement("Mediums")] public TyreCompoundDesignData mediums = new();
    [XmlElement("Hards")] public TyreCompoundDesignData hards = new();
    [XmlElement("SuperHards")] public TyreCompoundDesignData superHards = new();
    [XmlElement("Inters")] public TyreCompoundDesignData inters = new();
    [XmlElement("Wets")] public TyreCompoundDesignData wets = new();
    [XmlElement("AllWeather")] public TyreCompoundDesignData allWeather = new();
    [XmlElement("CompoundOneQualifyingPower")]
    public int compoundOneQualifyingPower;
    [XmlElement("CompoundTwoQualifyingPower")]
    public int compoundTwoQualifyingPower;
    [XmlElement("CompoundThreeQualifyingPower")]
    public int compoundThreeQualifyingPower;
    [XmlElement("CompoundIntermediateQualifyingPower")]
    public int compoundIntermediateQualifyingPower;
    [XmlElement("CompoundWetQualifyingPower")]
    public int compoundWetQualifyingPower;
}

/// <summary>
/// An XML block may set just some of these values. One that gives only OptimalTemperature, for
/// example, still has 30 seconds for both time costs.
/// </summary>
public class TyreCompoundDesignData
{
    [XmlElement("CliffCondition")] public float cliffCondition = 0.1f;
    /// <summary>The additional time cost of worn-out tyres, in seconds a lap.</summary>
    [XmlElement("CliffConditionTimeCost")] public float cliffConditionTimeCost = 30;
    /// <summary>
    /// How many seconds per lap a car loses if its tread is completely wrong for the amount of water on the track.
    /// </summary>
    [XmlElement("WrongTreadForWaterLevelTimeCost")]
    public float wrongTreadForWaterLevelTimeCost = 30;
    [XmlElement("OptimalTemperature")] public float optimalTemperature = 20;
    [XmlElement("MaxTemperatureChange")] public float maxTemperatureChange = 3;
    /// <summary>
    /// The element name differs from the field name, and XML names are case-sensitive: an element
    /// called TimeCostPerDegree wouldn't reach this field, which would stay at 0.1.
    /// </summary>
    [XmlElement("TimecostChangePerDegree")]
    public float timeCostPerDegree = 0.1f;
    /// <summary>How many laps less a tyre lasts per degree of difference from the optimal temperature.</summary>
    [XmlElement("DurabilityChangePerDegree")]
    public float lapsLostPerDegree = 0.5f;
}
