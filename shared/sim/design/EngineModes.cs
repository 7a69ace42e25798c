using System.Xml.Serialization;

namespace VLTShared;

// Careers, orders and messages contain the numbers of the engine modes, so the numbers must not change.

public enum EngineMode
{
    SuperOvertake = 0,
    Overtake = 1,
    Medium = 2,
    Low = 3,
    SuperLow = 4,
    High = 5,
    Durable = 6,
    SuperDurable = 7,
    Overcharge = 8,
    EcoMode = 9,
    Charge = 10,
    SuperCharge = 11,
    DurableOvertake = 12,
    ERSDiverter = 13,
    ERSDiverterLow = 14,
    Count,
}

/// <summary>What distinguishes an engine mode in a race, apart from its balancing values.</summary>
/// <param name="OvertakePoints">How much the mode helps a car to overtake, and to defend its place.</param>
/// <param name="SavesFuel">Whether the mode fits into the first slot of a team's own engine.</param>
public sealed record EngineModeRules(EngineMode Mode, int OvertakePoints, bool SavesFuel = false)
{
    /// <summary>All engine modes. A car starts in the first of them that its engine has.</summary>
    public static readonly EngineModeRules[] InStartingOrder =
    [
        new(EngineMode.Medium, 100),
        new(EngineMode.Low, 50, SavesFuel: true),
        new(EngineMode.ERSDiverterLow, 50, SavesFuel: true),
        new(EngineMode.High, 250),
        new(EngineMode.Durable, 50),
        new(EngineMode.SuperLow, 0, SavesFuel: true),
        new(EngineMode.SuperDurable, 400),
        new(EngineMode.EcoMode, 0, SavesFuel: true),
        new(EngineMode.Charge, 50),
        new(EngineMode.SuperCharge, 0),
        new(EngineMode.DurableOvertake, 400),
        new(EngineMode.Overtake, 400),
        new(EngineMode.ERSDiverter, 400),
        new(EngineMode.SuperOvertake, 600),
        new(EngineMode.Overcharge, 600),
    ];

    private static readonly Dictionary<EngineMode, EngineModeRules> ByMode =
        InStartingOrder.ToDictionary(rules => rules.Mode);

    /// <summary>The rules of an engine mode; null for an invalid one.</summary>
    public static EngineModeRules? Find(EngineMode mode) => ByMode.GetValueOrDefault(mode);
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
        < 0 or >= EngineMode.Count => null,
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
