using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Text.Json;
using System.Text.RegularExpressions;

namespace VLTShared;

/// <summary>The set-up of a race: circuit, layout, length, weather, laps and rules.</summary>
public sealed record RaceDefinition(
    Circuit.ECircuit Circuit,
    int Layout = 0,
    RaceSessionLength Length = RaceSessionLength.Medium)
{
    /// <summary>The index in <see cref="RaceBalancingValues.WeatherCurveNames"/>; -1 for a dry race.</summary>
    public int WeatherCurve { get; init; } = -1;

    public string RuleSet { get; init; } = RaceBalancingValues.StandardRuleSetName;

    /// <summary>The number of laps; null to derive it from the race length.</summary>
    public int? Laps { get; init; }
}

/// <summary>
/// The balancing values of races, from <c>content/simulation</c>. They are written by hand, except those of the circuit
/// layouts, which are calculated from one row per layout, the circuit's lap time and a tyre table for all circuits.
/// </summary>
public static partial class RaceBalancingValues
{
    public const string StandardRuleSetName = "Standard";

    private const string RaceTraitsFile = "RaceTraitsRedisData.json";

    /// <summary>
    /// The name of the file with the balancing values of each race length, indexed by <see cref="RaceSessionLength"/>.
    /// </summary>
    public static readonly IReadOnlyList<string> BalancingFilesByRaceLength =
        ["ShortRaceDesignData.xml", "MediumRaceDesignData.xml", "LongRaceDesignData.xml", "TutorialRaceDesignData.xml"];

    // Cached, so that races with the same set-up share these arrays and everything that was prepared from them.
    private static readonly ConcurrentDictionary<string, byte[]> CachedFiles = [];
    private static readonly ConcurrentDictionary<int, byte[]> SerializedWeatherCurvesByIndex = [];
    private static readonly Lazy<WeatherFile[]> Weather = new(() => Read<WeatherFile[]>("WeatherCurves.json"));
    private static readonly Lazy<Dictionary<string, SportingRuleSet>> SportingRuleSetsByName =
        new(() => Read<Dictionary<string, SportingRuleSet>>("RuleSets.json"));

    private static readonly Lazy<ILookup<int, int>> Traits = new(() =>
        JsonSerializer.Deserialize<RaceTraitSharedJSON[]>(GetBalancingFile(RaceTraitsFile), Json.Options)!
            .Select(trait => trait.ID).ToLookup(id => id / 10000));

    public static IReadOnlyList<string> WeatherCurveNames => Array.ConvertAll(Weather.Value, curve => curve.Name);

    /// <summary>The names of all rule sets, each with its description.</summary>
    public static IReadOnlyDictionary<string, string> RuleSetDescriptions =>
        SportingRuleSetsByName.Value.ToDictionary(ruleSet => ruleSet.Key, ruleSet => ruleSet.Value.Text);

    /// <summary>Creates the simulation's configuration for a race, without the teams.</summary>
    /// <exception cref="InvalidDataException">There is no such layout, rule set or weather curve.</exception>
    public static MSG_Wrapper_SetupDesignDataConfig CreateSimulationConfig(RaceDefinition race)
    {
        var layouts = CircuitBuilder.GetVenue(race.Circuit).Layouts.Length;
        if (race.Layout < 0 || race.Layout >= layouts)
        {
            throw new InvalidDataException($"{race.Circuit} has no layout {race.Layout}, only 0 to {layouts - 1}.");
        }

        return new()
        {
            circuit = (short)race.Circuit,
            layout = (short)race.Layout,
            weatherCurve = (short)race.WeatherCurve,
            raceLengthType = (short)race.Length,
            rulesetJSON = Json.Write(GetRules(race.RuleSet)),
            simulationDesignData = new()
            {
                trackData = CircuitBuilder.GetSerializedCircuit(race.Circuit),
                weatherData = race.WeatherCurve < 0 ? null : GetWeatherCurve(race.WeatherCurve),
                genericDesignData = GetBalancingFile("GenericDesignData.xml"),
                sessionLengthDesignData = race.Laps is { } laps
                    ? GetRaceLengthXml(race, laps)
                    : GetBalancingFile(BalancingFilesByRaceLength[(int)race.Length]),
                trackDesignData = GetBalancingFile($"{(int)race.Circuit}_{race.Layout}_DesignData.xml"),
                trackTyresDesignData = race.Laps is { } count
                    ? GetTyreLifeXml(race.Circuit, race.Layout, count)
                    : GetBalancingFile($"{(int)race.Circuit}_{race.Layout}_TyresDesignData.xml"),
                raceTraitsDesignData = GetBalancingFile(RaceTraitsFile),
                eventDesignData = GetRuleSet(race.RuleSet).DesignData is { } name
                    ? GetBalancingFile(name + ".xml")
                    : null,
            },
        };
    }

    /// <summary>
    /// Returns a file of balancing values by its name. The files of the layouts, such as
    /// "4_0_DesignData.xml" and "4_0_TyresDesignData.xml", are generated.
    /// </summary>
    /// <exception cref="FileNotFoundException">There is no such file.</exception>
    /// <exception cref="InvalidDataException">The file has a mistake. The message says where.</exception>
    public static byte[] GetBalancingFile(string name) => CachedFiles.GetOrAdd(name, static name =>
    {
        if (CircuitLayoutFileNamePattern().Match(name) is { Success: true } nameMatch)
        {
            var circuit = (Circuit.ECircuit)int.Parse(nameMatch.Groups[1].Value);
            var layout = int.Parse(nameMatch.Groups[2].Value);
            return nameMatch.Groups[3].Value == ""
                ? WriteLayoutBalancingXml(circuit, layout)
                : WriteTyreLifeXml(circuit, layout, null);
        }
        return name == RaceTraitsFile
            ? CombineWithComputerTeamTraits(
                File.ReadAllBytes(ContentFolder.Path("bundles", "simbalancedata", RaceTraitsFile)))
            : ReadFileWrittenByHand(name);
    });

    /// <summary>
    /// Reads a file as it is, but checks it first, because only here the name of the file is known.
    /// </summary>
    private static byte[] ReadFileWrittenByHand(string name)
    {
        var path = GetPath(name);
        var bytes = File.ReadAllBytes(path);
        switch (name)
        {
            case "ForcedWeatherRaces_DesignData.json":
                Json.ReadFile<List<ForcedWeatherEntry>>(path);
                break;
            case "Matchmaking_DesignData.json":
                Json.ReadFile<MatchmakingDesignData>(path);
                break;
            case "Climates_DesignData.xml":
                DesignData.CheckFile(path, bytes, typeof(ClimateDesignData));
                break;
            default:
                DesignData.CheckFile(path, bytes, typeof(DesignData));
                break;
        }
        return bytes;
    }

    public static RaceRules.RuleType[] GetRules(string ruleSetName) => Array.ConvertAll(
        GetRuleSet(ruleSetName).Rules,
        rule => Enum.TryParse<RaceRules.RuleType>(rule, out var type)
            ? type
            : throw new InvalidDataException(
                $"{GetPath("RuleSets.json")}: {ruleSetName} names an unknown rule '{rule}'."));

    /// <summary>
    /// The ids of all traits of one kind. Kind 11 contains the traits
    /// of drivers, 21 those of engines and 31 those of strategies.
    /// </summary>
    public static IReadOnlyList<int> GetTraitIds(int kind) => [.. Traits.Value[kind]];

    /// <summary>The weather curve with this index, serialised for the simulation.</summary>
    public static byte[] GetWeatherCurve(int index)
    {
        if (index < 0 || index >= Weather.Value.Length)
        {
            throw new InvalidDataException($"There is no weather curve {index}, only 0 to {Weather.Value.Length - 1}.");
        }
        return SerializedWeatherCurvesByIndex.GetOrAdd(index, static index =>
        {
            var file = Weather.Value[index];
            var curve = new WeatherCurve
                { trackWaterCurve = ToCurve(file.Name, file.Water), weatherCurve = ToCurve(file.Name, file.Rain) };
            return Serializer.Serialize(new WeatherConverter.SimpleWeatherCurve(curve));
        });
    }

    /// <summary>Lists every balancing value of a race, with its path and the file that set it.</summary>
    public static List<(string Path, string Value, string File)> ListBalanceValues(RaceDefinition race)
    {
        var merged = new Dictionary<string, (string Value, string File)>();
        var order = new List<string>();
        Apply("GenericDesignData.xml", canAddValues: true);
        Apply(BalancingFilesByRaceLength[(int)race.Length], canAddValues: false);
        if (GetRuleSet(race.RuleSet).DesignData is { } ruleSetFileName)
            Apply(ruleSetFileName + ".xml", canAddValues: false);
        Apply($"{(int)race.Circuit}_{race.Layout}_DesignData.xml", canAddValues: true);
        Apply($"{(int)race.Circuit}_{race.Layout}_TyresDesignData.xml", canAddValues: true);
        // The layout has a tyre table for every race length. Keep only the table for the length of this race.
        var tyres = race.Length == RaceSessionLength.Tutorial
            ? "DesignData.TyreData."
            : $"DesignData.{race.Length}RaceTyreData.";
        order.RemoveAll(path => path.Contains("TyreData.") && !path.StartsWith(tyres));
        return order.ConvertAll(path => (path, merged[path].Value, merged[path].File));

        void Apply(string file, bool canAddValues)
        {
            foreach (var leaf in DesignData.GetLeafElements(DesignData.ReadDocument(GetBalancingFile(file))))
            {
                var path = DesignData.GetNodeFullName(leaf);
                if (!merged.ContainsKey(path))
                {
                    if (!canAddValues) continue;
                    order.Add(path);
                }
                merged[path] = (leaf.Value, file);
            }
        }
    }

    /// <summary>Joins the race traits of cards with those that only computer teams have.</summary>
    public static byte[] AddComputerTeamTraits(byte[] raceTraitsJson) =>
        AllRaceTraitsJsonCache.GetValue(raceTraitsJson, CombineWithComputerTeamTraits);

    private static readonly ConditionalWeakTable<byte[], byte[]> AllRaceTraitsJsonCache = [];

    private static byte[] CombineWithComputerTeamTraits(byte[] raceTraitsJson) =>
        JsonSerializer.SerializeToUtf8Bytes<RaceTraitSharedJSON[]>(
            [
                .. JsonSerializer.Deserialize<RaceTraitSharedJSON[]>(raceTraitsJson, Json.Options)!,
                .. Read<RaceTraitSharedJSON[]>("RaceTraits.json"),
            ],
            Json.Options);

    private static SportingRuleSet GetRuleSet(string name) => SportingRuleSetsByName.Value.GetValueOrDefault(name)
        ?? throw new InvalidDataException(
            $"There is no rule set '{name}', only {string.Join(", ", SportingRuleSetsByName.Value.Keys)}.");

    private static byte[] GetRaceLengthXml(RaceDefinition race, int laps) =>
        CachedFiles.GetOrAdd($"{race.Circuit} {race.Layout} {race.Length} {laps} laps", _ =>
        {
            var sessionLengthDocument =
                DesignData.ReadDocument(GetBalancingFile(BalancingFilesByRaceLength[(int)race.Length]));
            var session = sessionLengthDocument.Root!.Element("SessionData")!;
            var timeScale = GetRaceLengthBalancingValues(race.Length).sessionData.timeScale;
            session.SetElementValue("SessionDurationSeconds",
                (laps - 0.5f) * GetAverageLapTime(race.Circuit, race.Layout) / timeScale);
            session.SetElementValue("LapLimit", laps);
            using var bytes = new MemoryStream();
            sessionLengthDocument.Save(bytes);
            return bytes.ToArray();
        });

    private static SimAnimationCurve ToCurve(string curveName, float[][] points) =>
        new(Array.ConvertAll(points, point => point is [var time, var value]
            ? new SimKeyframe(time, value)
            : throw new InvalidDataException(
                $"{GetPath("WeatherCurves.json")}: a point of \"{curveName}\" isn't a time and a value.")));

    private static T Read<T>(string name) => Json.ReadFile<T>(GetPath(name));

    private static string GetPath(string name) => ContentFolder.Path("simulation", name);

    [GeneratedRegex(@"^(\d+)_(\d+)_(Tyres)?DesignData\.xml$")]
    private static partial Regex CircuitLayoutFileNamePattern();

    private sealed record WeatherFile(string Name, float[][] Rain, float[][] Water);

    private sealed record SportingRuleSet(string Text, string[] Rules, string? DesignData);
}
