using System.Collections.Concurrent;
using System.Reflection;
using System.Xml;
using System.Xml.Linq;
using System.Xml.Serialization;

namespace VLTShared;

public enum RaceSessionLength
{
    Short = 0,
    Medium = 1,
    Long = 2,
    Tutorial = 3,
}

/// <summary>
/// The circuit, the weather and the documents with the balancing values of one race, passed in by its host.
/// </summary>
public class SimulationDesignData
{
    public byte[]? trackData;
    /// <summary>Null in a dry race.</summary>
    public byte[]? weatherData;
    public byte[]? genericDesignData;
    public byte[]? sessionLengthDesignData;
    public byte[]? trackDesignData;
    public byte[]? trackTyresDesignData;
    public byte[]? raceTraitsDesignData;
    /// <summary>
    /// The document with the rule set's own balancing values, which replace the general ones; null if it has none.
    /// </summary>
    public byte[]? eventDesignData;
}

/// <summary>
/// All balancing values of the race. The generic document contains all of them. The documents of the session length
/// and of the rule set replace single values, and each circuit layout adds two documents of its own.
/// </summary>
[XmlRoot("DesignData")]
public class DesignData
{
    [XmlElement("SessionData")] public SessionDesignData sessionData = new();
    [XmlElement("CarStats")] public CarStatsDesignData carStatsData = new();
    [XmlElement("DriverStats")] public DriverStatsDesignData driverStatsData = new();
    [XmlElement("Tyre")] public TyreDesignData tyreData = new();
    [XmlElement("EnergyRecoverySystem")] public ERSDesignData ERSDesignData = new();
    [XmlElement("AttackModeSystem")] public AttackModeDesignData attackModeDesignData = new();
    [XmlElement("FanBoost")] public FanBoostDesignData fanBoostDesignData = new();
    [XmlElement("TeamModeBoost")] public TeamModeBoostDesignData teamModeBoostDesignData = new();
    [XmlElement("CarPerformance")] public CarPerformanceDesignData carPerformance = new();
    [XmlElement("CarChassis")] public CarChassisDesignData carChassis = new();
    [XmlElement("VSC")] public VSCDesignData vscDesignData = new();
    [XmlIgnore] public TrackLayoutDesignData trackLayoutDesignData = new();
    [XmlIgnore] public TrackLayoutTyresDesignData trackLayoutTyresDesignData = new();
    public RaceRules.RuleType[] raceRuleData = [];

    private static readonly ConcurrentDictionary<Type, XmlSerializer> XmlSerializers = [];

    public static DesignData instance => SimContext.Current.DesignData;

    /// <summary>Resets the current race's balancing values to the defaults.</summary>
    public static void Start() => SimContext.Current.DesignData = new DesignData();

    public void LoadBalanceData(MSG_Wrapper_SetupDesignDataConfig inConfig)
    {
        var data = inConfig.simulationDesignData;
        LoadBalanceData(
            (RaceSessionLength)inConfig.raceLengthType, data.genericDesignData, data.sessionLengthDesignData,
            data.eventDesignData, data.trackDesignData, data.trackTyresDesignData);
    }

    public void LoadBalanceData(
        RaceSessionLength inRaceLength, byte[]? inCommonBalancingXml, byte[]? inSessionLengthBalancingXml,
        byte[]? inRuleSetBalancingXml, byte[]? inTrackLayoutBalancingXml, byte[]? inTyreLifeXml)
    {
        if (inSessionLengthBalancingXml != null)
            inCommonBalancingXml = MergeGenericDesignData(inCommonBalancingXml, inSessionLengthBalancingXml);
        if (inRuleSetBalancingXml != null)
            inCommonBalancingXml = MergeGenericDesignData(inCommonBalancingXml, inRuleSetBalancingXml);

        LoadGenericDesignData(inCommonBalancingXml);
        var designData = instance;
        LoadBytes(inTrackLayoutBalancingXml, ref designData.trackLayoutDesignData);
        LoadBytes(inTyreLifeXml, ref designData.trackLayoutTyresDesignData);
        if (HasExtraTyreLengths(inTyreLifeXml))
            designData.trackLayoutTyresDesignData.SwitchRaceLengthData(inRaceLength);
        designData.trackLayoutTyresDesignData.trackTyreData.ThrowIfTyreLastsNoLaps(inRaceLength);
    }

    public void LoadGenericDesignData(byte[]? inCommonBalancingXml)
    {
        var designData = this;
        LoadBytes(inCommonBalancingXml, ref designData);
        SimContext.Current.DesignData = designData;
    }

    /// <summary>
    /// Copies the values of the second document into the first and returns the result. Only elements without
    /// children are copied, each found by its full path. Paths that the first document lacks are ignored.
    /// </summary>
    public static byte[] MergeGenericDesignData(byte[]? inBaseDocument, byte[] inChangesDocument)
    {
        var changedValuesByPath = new Dictionary<string, string>();
        foreach (var leaf in GetLeafElements(ReadDocument(inChangesDocument)))
        {
            var path = GetNodeFullName(leaf);
            changedValuesByPath.Add(path, leaf.Value);
            Debug.Log(path);
        }

        var merged = ReadDocument(inBaseDocument);
        foreach (var leaf in GetLeafElements(merged))
        {
            if (changedValuesByPath.TryGetValue(GetNodeFullName(leaf), out var value)) leaf.Value = value;
        }

        using var output = new MemoryStream();
        merged.Save(output);
        return output.ToArray();
    }

    public static string GetNodeFullName(XElement element) =>
        string.Join('.', element.AncestorsAndSelf().Reverse().Select(part => part.Name.LocalName));

    public static IEnumerable<XElement> GetLeafElements(XDocument document) =>
        document.Descendants().Where(element => !element.HasElements);

    public static bool HasExtraTyreLengths(byte[]? inTyreLifeXml) =>
        ReadDocument(inTyreLifeXml).Descendants().Any(element =>
            element.Name.LocalName is "ShortRaceTyreData" or "MediumRaceTyreData" or "LongRaceTyreData");

    public static void LoadBytes<T>(byte[]? inBytes, ref T outData) where T : class
    {
        using var reader = Open(inBytes);
        outData = (T)GetSerializer(typeof(T)).Deserialize(reader)!;
    }

    /// <summary>
    /// Checks a document that people write by hand. Later, when documents have
    /// been merged, nobody could tell any more in which file a mistake is.
    /// </summary>
    /// <param name="type">The class whose fields the document contains.</param>
    /// <exception cref="InvalidDataException">The document has a mistake. The message says where.</exception>
    public static void CheckFile(string path, byte[] bytes, Type type)
    {
        using var reader = Open(bytes);
        try
        {
            GetSerializer(type).Deserialize(reader, new XmlDeserializationEvents
            {
                OnUnknownElement = (_, unknown) => throw new InvalidDataException(
                    $"There is no value {unknown.Element.Name} here, or it was already given."),
            });
        }
        catch (InvalidOperationException error)
        {
            throw new InvalidDataException(
                $"{path}, line {Math.Max(1, ((IXmlLineInfo)reader).LineNumber)}: {(error.InnerException ?? error).Message}");
        }
    }

    /// <summary>Writes an object as a document that <see cref="LoadBytes"/> can read.</summary>
    public static byte[] ToBytes<T>(T data) where T : class
    {
        using var output = new MemoryStream();
        using (var writer = XmlWriter.Create(output, new XmlWriterSettings { Indent = true }))
        {
            GetSerializer(typeof(T)).Serialize(writer, data, new XmlSerializerNamespaces([XmlQualifiedName.Empty]));
        }
        return output.ToArray();
    }

    /// <summary>Reads a document that is embedded in this library.</summary>
    public static void Load<T>(string inResourceName, ref T outData) where T : class
    {
        using var resource = Assembly.GetExecutingAssembly().GetManifestResourceStream(inResourceName)
            ?? throw new ArgumentException($"No resource {inResourceName} is packaged with the simulation.");
        LoadBytes(Utility.ReadBytes(resource), ref outData);
    }

    /// <summary>How many laps a race on this circuit needs to reach its intended duration.</summary>
    public int GetLapCount()
    {
        var lapTime = trackLayoutDesignData.TrackData.lapTimeSeconds;
        if (lapTime <= 0) lapTime = 90;
        return SimMathf.Min(
            sessionData.lapLimit, SimMathf.CeilToInt(sessionData.durationSeconds * sessionData.timeScale / lapTime));
    }

    private static XmlSerializer GetSerializer(Type type) =>
        XmlSerializers.GetOrAdd(type, _ => new XmlSerializer(type));

    public static XDocument ReadDocument(byte[]? inBytes)
    {
        using var reader = Open(inBytes);
        return XDocument.Load(reader);
    }

    /// <summary>
    /// Opens an XML document. It may come over the network, so it
    /// isn't allowed to define entities or to load other files.
    /// </summary>
    private static XmlReader Open(byte[]? bytes)
    {
        ArgumentNullException.ThrowIfNull(bytes);
        return XmlReader.Create(
            new MemoryStream(bytes),
            new XmlReaderSettings { DtdProcessing = DtdProcessing.Prohibit, XmlResolver = null, CloseInput = true });
    }
}

/// <summary>Looks up the balance values of tyres.</summary>
public class DesignDataManager
{
    public static void Start() => DesignData.Start();

    public static TyrePerformanceDesignData GetTyrePerformanceDesignData(TyreSet.Compound inCompound)
    {
        var tyres = DesignData.instance.trackLayoutTyresDesignData.trackTyreData;
        return inCompound switch
        {
            TyreSet.Compound.Medium => tyres.mediumTyres,
            TyreSet.Compound.Hard => tyres.hardTyres,
            TyreSet.Compound.Intermediate => tyres.intermediatesTyres,
            TyreSet.Compound.Wet => tyres.wetTyres,
            TyreSet.Compound.AllWeather => tyres.allWeatherTyres,
            _ => tyres.softTyres,
        };
    }

    public static TyrePerformanceDesignData GetTyrePerformanceData(SessionStrategy.TyreOption inOption) =>
        GetTyrePerformanceDesignData(
            OfferedTyreCompounds.GetForCurrentCircuit(RaceManager.instance.sessionManager.raceRules
                .tyreCompoundsAvailable)[inOption]);

    public static TyreCompoundDesignData GetCompoundData(TyreSet.Compound inCompound)
    {
        var tyres = DesignData.instance.tyreData;
        switch (inCompound)
        {
            case TyreSet.Compound.HyperSoft:
                return tyres.hyperSofts;
            case TyreSet.Compound.UltraSoft:
                return tyres.ultraSofts;
            case TyreSet.Compound.SuperSoft:
                return tyres.superSofts;
            case TyreSet.Compound.Soft:
                return tyres.softs;
            case TyreSet.Compound.Medium:
                return tyres.mediums;
            case TyreSet.Compound.Hard:
                return tyres.hards;
            case TyreSet.Compound.SuperHard:
                return tyres.superHards;
            case TyreSet.Compound.Intermediate:
                return tyres.inters;
            case TyreSet.Compound.Wet:
                return tyres.wets;
            case TyreSet.Compound.AllWeather:
                return tyres.allWeather;
            default:
                Debug.LogError("No XML data for tyre set!!");
                return tyres.ultraSofts;
        }
    }
}

public sealed partial class SimContext
{
    public DesignData DesignData { get; set; } = new();
}
