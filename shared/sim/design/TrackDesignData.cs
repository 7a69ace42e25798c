using System.Xml.Serialization;

namespace VLTShared;

/// <summary>The balance of one circuit layout.</summary>
[XmlRoot("DesignData")]
public class TrackLayoutDesignData
{
    [XmlElement("TrackData")] public TrackData TrackData = new();
}

public class TrackData
{
    /// <summary>TT1 marks street circuits, TT2 ovals.</summary>
    [XmlElement("TraitID")] public string? traitID;
    [XmlElement("TrackLength")] public float trackLength;
    /// <summary>A driven lap; 0 or less when it is not known.</summary>
    [XmlElement("LapTimeSeconds")] public float lapTimeSeconds = -1;
    [XmlElement("TyreCompounds")] public TrackTyreCompoundOptions trackTyreCompoundOptions = new();
    [XmlElement("RainChance")] public float rainChance;
    [XmlElement("SafetyCarFlagChance")] public float safetyCarFlagChance;
    [XmlElement("VirtualSafetyCarChance")] public float virtualSafetyCarChance;
    /// <summary>Added to the skill of every driver, like the next two.</summary>
    [XmlElement("DriverOvertakingStatBonus")] public float driverOvertakingStatBonus;
    [XmlElement("DriverDefendingStatBonus")] public float driverDefendingStatBonus;
    [XmlElement("DriverRaceStartStatBonus")] public float driverRaceStartStatBonus;
    /// <summary>Brings the top speeds of the best and the worst car closer together.</summary>
    [XmlElement("EngineTimeCostBonus")] public float engineTimeCostBonus;
    /// <summary>The extra share of every loss of car condition on this circuit.</summary>
    [XmlElement("RealibilityTickRate")] public float realibilityTickRate;
}

/// <summary>The compounds that a circuit offers; each is a <see cref="TyreSet.Compound"/>.</summary>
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
