using System.Xml.Serialization;

namespace VLTShared;

/// <summary>How long a race lasts, and how fast it is shown.</summary>
public class SessionDesignData
{
    /// <summary>How much faster than real time the race runs.</summary>
    [XmlElement("SessionTimeScale")] public float timeScale = 4;
    /// <summary>How long a race should last; the lap count follows from it.</summary>
    [XmlElement("SessionDurationSeconds")] public float durationSeconds = 240;
    [XmlElement("LapLimit")] public int lapLimit = 25;
    [XmlElement("SessionStartTimeScale")] public float sessionStartTimeScale = 5;
    [XmlElement("SessionEndTimeScale")] public float sessionEndTimeScale = 7;
    /// <summary>The share of the first lap for which the race keeps its slow start.</summary>
    [XmlElement("SlowUntilPercentageOfFirstLap")] public float slowUntilPercentageOfFirstLap = 0.3f;
    [XmlElement("SafetyCarSlowTimeScale")] public float safetyCarSlowTimeScale = 3.5f;
    /// <summary>Counts down by 1/15 per host frame.</summary>
    [XmlElement("SafetyCarSlowDownDuration")] public float safetyCarSlowDownDuration = 10;
    [XmlElement("SessionInitialTimeScale")] public float sessionInitialTimeScale = 3;
}

/// <summary>How often the virtual safety car comes, and for how long.</summary>
public class VSCDesignData
{
    [XmlElement("TwoVSCTriggerChance")] public float twoVSCTriggerChance = 0.1f;
    [XmlElement("OneVSCTriggerChance")] public float oneVSCTriggerChance = 0.3f;
    [XmlElement("NoActionRequiredChance")] public float noActionRequiredChance = 0.3f;
    [XmlElement("MinDebrisOnTrackDuration")] public float minDebrisOnTrackDuration = 10;
    [XmlElement("MaxDebrisOnTrackDuration")] public float maxDebrisOnTrackDuration = 20;
    [XmlElement("NoActionRequiredDuration")] public float noActionRequiredDuration = 15;
    [XmlElement("MinVSCActiveDuration")] public float minVSCActiveDuration = 45;
    [XmlElement("MaxVSCActiveDuration")] public float maxVSCActiveDuration = 90;
    [XmlElement("VSCEndingDuration")] public float vscEndingDuration = 15;
    [XmlElement("MaxRaceDistanceTriggerPoint")] public float maxRaceDistanceTriggerPoint = 0.65f;
}
