using System.Xml.Serialization;

namespace VLTShared;

/// <summary>
/// The balancing values of energy recovery. The track is divided by points, which are called gates. A rate is the
/// number of gates that a car passes while its battery is filled or emptied. Time gains are in seconds per lap.
/// </summary>
[XmlRoot("DesignData")]
public class ERSDesignData
{
    [XmlElement("HarvestModeRate")] public float harvestModeRate;
    [XmlElement("PowerModeRate")] public float powerModeRate;
    [XmlElement("PowerModeTimeCostGain")] public float powerModeTimeCostGain;
    [XmlElement("HybridModeFuelSave")] public float hybridModeFuelSave;
    [XmlElement("HybridModeRate")] public float hybridModeRate;
    [XmlElement("ExperimentalHybridReliabilityDecayPerSecond")]
    public float experimentalHybridReliabilityDecayPerSecond;
    [XmlElement("ExperimentalHybridModeRate")]
    public float experimentalHybridModeRate;
    [XmlElement("ExperimentalHybridModeTyreModifier")]
    public float experimentalHybridModeTyreModifier;
    [XmlElement("BootStrapPowerModeRate")] public float bootStrapPowerModeRate;
    [XmlElement("BootStrapPowerModeTimeCostGain")]
    public float bootStrapPowerModeTimeCostGain;
    [XmlElement("BootStrapPowerModeReliabilityHit")]
    public float bootStrapPowerModeReliabilityHit;
    [XmlElement("DefenceModeRate")] public float defenceModeRate;
    [XmlElement("DefenceModeDefendingBonus")]
    public float defenceModeDriverDefendingBonus;
    [XmlElement("PushToPassOvertakingBonus")]
    public float pushToPassOvertakingBonus;
    [XmlElement("PushToPassRate")] public float pushToPassRate;
    [XmlElement("PushToPassModeTimeCostGain")]
    public float pushToPassModeTimeCostGain;
}

/// <summary>
/// The balancing values of attack mode, a boost that cars get for driving through a zone off the racing line.
/// </summary>
[XmlRoot("DesignData")]
public class AttackModeDesignData
{
    /// <summary>
    /// Where a car starts to leave the racing line: how many
    /// gates (points along the track) before the attack-mode zone.
    /// </summary>
    [XmlElement("GateOffset")] public int gateOffset;
    [XmlElement("ArmedDuration")] public int armedDuration;
    [XmlElement("ArmingTimeCost")] public float armingTimeCost;
    /// <summary>
    /// How many seconds per lap a car gains (not loses, despite the name) while its attack mode is on.
    /// </summary>
    [XmlElement("ArmedTimeCost")] public float armedTimeCost;
    /// <summary>How often each car can use attack mode in a race.</summary>
    [XmlElement("ArmCount")] public int armCount;
}

[XmlRoot("DesignData")]
public class FanBoostDesignData
{
    [XmlElement("Duration")] public float duration = 30;
    [XmlElement("TimeCostGain")] public float timeCostGain = 5;
}

[XmlRoot("DesignData")]
public class TeamModeBoostDesignData
{
    [XmlElement("TimeCostGain")] public float timeCostGain = 5;
}
