using System.Xml.Serialization;

namespace VLTShared;

/// <summary>The balance of energy recovery. Rates are in gates per full charge, gains in seconds per lap.</summary>
[XmlRoot("DesignData")]
public class ERSDesignData
{
    [XmlElement("HarvestModeRate")] public float harvestModeRate;
    [XmlElement("PowerModeRate")] public float powerModeRate;
    [XmlElement("PowerModeTimeCostGain")] public float powerModeTimeCostGain;
    [XmlElement("HybridModeFuelSave")] public float hybridModeFuelSave;
    [XmlElement("HybridModeRate")] public float hybridModeRate;
    [XmlElement("ExperimentalHybridReliabilityDecayPerSecond")] public float experimentalHybridReliabilityDecayPerSecond;
    [XmlElement("ExperimentalHybridModeRate")] public float experimentalHybridModeRate;
    [XmlElement("ExperimentalHybridModeTyreModifier")] public float experimentalHybridModeTyreModifier;
    [XmlElement("BootStrapPowerModeRate")] public float bootStrapPowerModeRate;
    [XmlElement("BootStrapPowerModeTimeCostGain")] public float bootStrapPowerModeTimeCostGain;
    [XmlElement("BootStrapPowerModeReliabilityHit")] public float bootStrapPowerModeReliabilityHit;
    [XmlElement("DefenceModeRate")] public float defenceModeRate;
    [XmlElement("DefenceModeDefendingBonus")] public float defenceModeDriverDefendingBonus;
    [XmlElement("PushToPassOvertakingBonus")] public float pushToPassOvertakingBonus;
    [XmlElement("PushToPassRate")] public float pushToPassRate;
    [XmlElement("PushToPassModeTimeCostGain")] public float pushToPassModeTimeCostGain;
}

/// <summary>The balance of attack mode, a boost that cars get for driving through a zone off the racing line.</summary>
[XmlRoot("DesignData")]
public class AttackModeDesignData
{
    /// <summary>How many gates before the zone the car starts to move over to it.</summary>
    [XmlElement("GateOffset")] public int gateOffset;
    [XmlElement("ArmedDuration")] public int armedDuration;
    [XmlElement("ArmingTimeCost")] public float armingTimeCost;
    /// <summary>Seconds per lap gained while armed.</summary>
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
