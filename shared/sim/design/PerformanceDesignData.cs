/*
 * Defines the balancing values of what makes cars faster or slower in a race, such as driver form,
 * driving style and water on the track. CarPerformanceDesignData gathers the sections, and
 * DesignData holds it as carPerformance. XmlSerializer fills the fields from the generic document,
 * after the values of the session length and then those of the rule set have been merged in, so
 * the rule set wins where both give a value. The merge only replaces elements that the generic
 * document already has; for any other element the initial value here stays in force.
 */
using System.Xml.Serialization;

namespace VLTShared;

/// <summary>
/// The balancing values of one influence on the cars' performance, such as fuel. Each influence can be switched off.
/// </summary>
public class PerformanceDesignData
{
    /// <summary>
    /// The group CarPerformanceDesignData inherits this as well as its sections, so each has a
    /// switch of its own. It is an attribute of the section's tag and true if omitted. Merging
    /// copies only the text of elements, so a section is switched off in the generic document.
    /// </summary>
    [XmlAttribute] public bool isActive = true;
}

/// <summary>
/// Each section starts as an object with its own defaults, so one that is missing from the document
/// is not null but keeps those defaults.
/// </summary>
public class CarPerformanceDesignData : PerformanceDesignData
{
    [XmlElement("Bonuses")] public BonusesDesignData bonuses = new();
    [XmlElement("CarCondition")] public CarConditionDesignData carCondition = new();
    [XmlElement("CriticalCarPart")] public CriticalCarPartDesignData criticalCarPart = new();
    [XmlElement("DriverForm")] public DriverFormDesignData driverForm = new();
    [XmlElement("DriverPerformance")] public DriverPerformanceDesignData driverPerformance = new();
    [XmlElement("DrivingStyle")] public DrivingStyleDesignData drivingStyle = new();
    /// <summary>
    /// Also leads to the balancing values of the engine modes, through its engineModes field.
    /// </summary>
    [XmlElement("Fuel")] public FuelDesignData fuel = new();
    [XmlElement("Setup")] public SetupDesignData setup = new();
    [XmlElement("TrackExpert")] public TrackExpertDesignData trackExpert = new();
    [XmlElement("TrackWater")] public TrackWaterDesignData trackWater = new();
    [XmlElement("DifficultySetting")] public DifficultySettingDesignData difficultySettings = new();
}

public class BonusesDesignData : PerformanceDesignData
{
    [XmlElement("LowFuelBurnRateBonus")] public float lowFuelBurnRateBonus = 0.95f;
    [XmlElement("HighFuelBurnRateBonus")] public float highFuelBurnRateBonus = 1.05f;
    [XmlElement("SessionBonusTotalTimeCost")]
    public float totalTimeCost = 1;
    [XmlElement("SessionBonusTimeCostReduction")]
    public float timeCostBonusReduction = 0.1f;
    [XmlElement("MechanicBonusTyreWearRate")]
    public float mechanicBonusTyreWearRate = 0.9f;
}

public class CarConditionDesignData : PerformanceDesignData
{
    [XmlElement("CarFailureTimeCost")] public float carFailureTimeCost;
    [XmlElement("ConditionTickCount")] public int conditionTickCount = 10;
    /// <summary>
    /// Minimum and maximum form a range for each zone. The default ranges don't overlap: the
    /// smallest loss in the red zone, 0.2, is above the largest in the green zone, 0.15. Where the
    /// red zone begins depends on the engine mode, see EngineModeData.redZone.
    /// </summary>
    [XmlElement("MinGreenZoneConditionLoss")]
    public float minGreenZoneConditionLoss = 0.05f;
    [XmlElement("MaxGreenZoneConditionLoss")]
    public float maxGreenZoneConditionLoss = 0.15f;
    [XmlElement("MinRedZoneConditionLoss")]
    public float minRedZoneConditionLoss = 0.2f;
    [XmlElement("MaxRedZoneConditionLoss")]
    public float maxRedZoneConditionLoss = 0.3f;
}

public class CriticalCarPartDesignData : PerformanceDesignData
{
    /// <summary>
    /// The 20 zeros apply only if the document lacks this list. Otherwise the array is replaced and
    /// is as long as the list in the document, so code that indexes it must not rely on 20 entries.
    /// </summary>
    [XmlArray("CriticalPartTimeCosts"), XmlArrayItem("TimeCostForRank")]
    public float[] timeCostForRank = new float[20];
}

public class DriverFormDesignData : PerformanceDesignData
{
    /// <summary>
    /// Both form values are 0 unless the document gives them.
    /// </summary>
    [XmlElement("MaxQualifyingDriverFormTimeCost")]
    public float maxQualfiyingDriverFormTimeCost;
    [XmlElement("MaxRaceDriverFormTimeCost")]
    public float maxRaceDriverFormTimeCost;
}

public class DriverPerformanceDesignData : PerformanceDesignData
{
    [XmlElement("FirstAndLastLapHeroTimeCost")]
    public float firstAndLastLapHeroTimeCost = 1;
    /// <summary>The time that the worst driver loses to the best, in seconds a lap.</summary>
    [XmlElement("MaxDriverOverallStatTimeCost")]
    public float maxOverallStatTimeCost = 1;
    [XmlElement("MaxDriverRaceStatTimeCost")]
    public float maxRaceStatTimeCost = 1;
    [XmlElement("OvertakePerformanceTimeCost")]
    public float overtakePerformanceTimeCost = 0.25f;
}

/// <summary>
/// Describes five driving styles that trade speed for tyre life. From super attack to super
/// conserve, the default performance falls in steps of 0.25 from 1 to 0, while the tyre wear rate
/// falls in steps of 0.1 from 1.2 to 0.8, with neutral at 0.5 and 1.
/// </summary>
public class DrivingStyleDesignData : PerformanceDesignData
{
    [XmlElement("MaxDrivingStyleTimeCost")]
    public float maxDrivingStyleTimeCost = 1;
    [XmlElement("SuperAttackPerformance")] public float superAttackPerformance = 1;
    [XmlElement("SuperAttackTyreWearRate")]
    public float superAttackTyreWearRate = 1.2f;
    /// <summary>
    /// The rate levels of all five styles are 0 by default, so only the document can make them
    /// differ.
    /// </summary>
    [XmlElement("SuperAttackRateLevel")] public int superAttackRateLevelEnum;
    [XmlElement("AttackPerformance")] public float attackPerformance = 0.75f;
    [XmlElement("AttackTyreWearRate")] public float attackTyreWearRate = 1.1f;
    [XmlElement("AttackRateLevel")] public int attackRateLevelEnum;
    [XmlElement("NeutralPerformance")] public float neutralPerformance = 0.5f;
    [XmlElement("NeutralTyreWearRate")] public float neutralTyreWearRate = 1;
    [XmlElement("NeutralRateLevel")] public int neutralRateLevelEnum;
    [XmlElement("ConservePerformance")] public float conservePerformance = 0.25f;
    [XmlElement("ConserveTyreWearRate")] public float conserveTyreWearRate = 0.9f;
    [XmlElement("ConserveRateLevel")] public int conserveRateLevelEnum;
    /// <summary>
    /// Has no initial value because 0 is the default of the type, and it continues the steps of
    /// 0.25.
    /// </summary>
    [XmlElement("SuperConservePerformance")]
    public float superConservePerformance;
    [XmlElement("SuperConserveTyreWearRate")]
    public float superConserveTyreWearRate = 0.8f;
    [XmlElement("SuperConserveRateLevel")] public int superConserveRateLevelEnum;
}

public class SetupDesignData : PerformanceDesignData
{
    [XmlElement("PitstopRepairCarTimeCost")]
    public float pitstopRepairCarTimeCost = 3;
    /// <summary>
    /// With both limits at 3 the default range has no width; the document has to set them apart to
    /// get any variation.
    /// </summary>
    [XmlElement("PitstopVariationMin")] public float pitstopVariationMin = 3;
    [XmlElement("PitstopVariationMax")] public float pitstopVariationMax = 3;
}

public class TrackExpertDesignData : PerformanceDesignData
{
    [XmlElement("MaxTrackExpertTimeCost")] public float maxTrackExpertTimeCost = 0.4f;
}

public class TrackWaterDesignData : PerformanceDesignData
{
    [XmlElement("MaxWetTrackTimeCost")] public float maxWetTrackTimeCost = 12;
}

public class DifficultySettingDesignData : PerformanceDesignData
{
    [XmlElement("MaxDifficultyTimeCost")] public float maxDifficultyTimeCost;
}
