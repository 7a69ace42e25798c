using System.Xml.Serialization;

namespace VLTShared;

/// <summary>The balancing values of one circuit layout.</summary>
[XmlRoot("DesignData")]
public class TrackLayoutDesignData
{
    [XmlElement("TrackData")] public TrackData TrackData = new();
}

public class TrackData
{
    /// <summary>The ID of the circuit's trait: TT1 for street circuits, TT2 for ovals.</summary>
    [XmlElement("TraitID")] public string? traitID;
    [XmlElement("TrackLength")] public float trackLength;
    /// <summary>The lap time in seconds; 0 or less if unknown.</summary>
    [XmlElement("LapTimeSeconds")] public float lapTimeSeconds = -1;
    [XmlElement("TyreCompounds")] public TrackTyreCompoundOptions trackTyreCompoundOptions = new();
    [XmlElement("RainChance")] public float rainChance;
    [XmlElement("SafetyCarFlagChance")] public float safetyCarFlagChance;
    [XmlElement("VirtualSafetyCarChance")] public float virtualSafetyCarChance;
    /// <summary>How much higher every driver's overtaking skill is on this circuit.</summary>
    [XmlElement("DriverOvertakingStatBonus")]
    public float driverOvertakingStatBonus;
    [XmlElement("DriverDefendingStatBonus")]
    public float driverDefendingStatBonus;
    [XmlElement("DriverRaceStartStatBonus")]
    public float driverRaceStartStatBonus;
    /// <summary>Reduces the difference in top speed between the best and the worst car.</summary>
    [XmlElement("EngineTimeCostBonus")] public float engineTimeCostBonus;
    /// <summary>
    /// How much more condition cars lose on this circuit than usual, as a share: 0.1 means 10 per cent more.
    /// </summary>
    [XmlElement("RealibilityTickRate")] public float realibilityTickRate;
}

/// <summary>The tyre compounds that a circuit offers, each as a <see cref="TyreSet.Compound"/>.</summary>
public class TrackTyreCompoundOptions
{
    [XmlElement("FirstTyreOption")] public int firstTyreOption;
    [XmlElement("SecondTyreOption")] public int secondTyreOption;
    [XmlElement("ThirdTyreOption")] public int thirdTyreOption;
    [XmlElement("FourthTyreOption")] public int fourthTyreOption;
    [XmlElement("FifthTyreOption")] public int fifthTyreOption;
    [XmlElement("SixthTyreOption")] public int sixthTyreOption;
    [XmlElement("SeventhTyreOption")] public int seventhTyreOption;
}
