using System.Xml.Serialization;

namespace VLTShared;

/// <summary>How long a race lasts, and how fast it is shown.</summary>
public class SessionDesignData
{
    /// <summary>How much faster than real time the race runs.</summary>
    [XmlElement("SessionTimeScale")] public float timeScale = 4;
    /// <summary>The intended duration of a race in seconds, from which the number of laps follows.</summary>
    [XmlElement("SessionDurationSeconds")] public float durationSeconds = 240;
    [XmlElement("LapLimit")] public int lapLimit = 25;
    [XmlElement("SessionStartTimeScale")] public float sessionStartTimeScale = 5;
    [XmlElement("SessionEndTimeScale")] public float sessionEndTimeScale = 7;
    /// <summary>
    /// The share of the first lap after which the race changes from the slower initial speed to its normal speed.
    /// </summary>
    [XmlElement("SlowUntilPercentageOfFirstLap")]
    public float slowUntilPercentageOfFirstLap = 0.3f;
    [XmlElement("SafetyCarSlowTimeScale")] public float safetyCarSlowTimeScale = 3.5f;
    /// <summary>
    /// How long the game speed stays fixed after the safety car has slowed it down, in units of 15 frames.
    /// </summary>
    [XmlElement("SafetyCarSlowDownDuration")]
    public float safetyCarSlowDownDuration = 10;
    [XmlElement("SessionInitialTimeScale")]
    public float sessionInitialTimeScale = 3;
}

/// <summary>How likely virtual safety cars are, and how long they last.</summary>
public class VSCDesignData
{
    [XmlElement("TwoVSCTriggerChance")] public float twoVSCTriggerChance = 0.1f;
    [XmlElement("OneVSCTriggerChance")] public float oneVSCTriggerChance = 0.3f;
    [XmlElement("NoActionRequiredChance")] public float noActionRequiredChance = 0.3f;
    [XmlElement("MinDebrisOnTrackDuration")]
    public float minDebrisOnTrackDuration = 10;
    [XmlElement("MaxDebrisOnTrackDuration")]
    public float maxDebrisOnTrackDuration = 20;
    [XmlElement("NoActionRequiredDuration")]
    public float noActionRequiredDuration = 15;
    [XmlElement("MinVSCActiveDuration")] public float minVSCActiveDuration = 45;
    [XmlElement("MaxVSCActiveDuration")] public float maxVSCActiveDuration = 90;
    [XmlElement("VSCEndingDuration")] public float vscEndingDuration = 15;
    [XmlElement("MaxRaceDistanceTriggerPoint")]
    public float maxRaceDistanceTriggerPoint = 0.65f;
}
