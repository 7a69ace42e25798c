/// <summary>
/// The balancing values of races, for displays and for setting up races on this machine.
/// A published bundle takes precedence over the files that came with the game.
/// </summary>
public sealed class DesignDataManager
{
    public ClimateDesignData climateData { get; private set; } = null!;
    public ForcedWeatherDesignData forcedWeatherData { get; private set; } = null!;
    public MatchmakingDesignData matchmakingData { get; private set; } = null!;

    public static DesignDataManager instance => Game.instance.sessionManager.designDataManager;

    public void Start()
    {
        DesignData.Start();
        LoadClimateData();
        LoadRankData();
        LoadGenericDesignData();
    }

    public void LoadClimateData()
    {
        climateData ??= ClimateDesignData.Read(GetBytes("Climates_DesignData.xml"));
        forcedWeatherData ??= ForcedWeatherDesignData.Read(GetFileText("ForcedWeatherRaces_DesignData.json"));
    }

    public void LoadRankData() =>
        matchmakingData ??= MatchmakingDesignData.Read(GetFileText("Matchmaking_DesignData.json"));

    public static void LoadGenericDesignData() =>
        DesignData.instance.LoadGenericDesignData(GetGenericDesignDataBytes());

    // ---- Files ----

    private static byte[] GetBytes(string name) =>
        AssetBundleManager.instance.GetAsset<byte[]>(name, AssetBundleNames.SIM_BALANCE_DATA)
        ?? RaceBalancingValues.GetBalancingFile(name);

    private static string GetFileText(string name) =>
        System.Text.Encoding.UTF8.GetString(GetBytes(name)).TrimStart('\uFEFF');

    public static byte[] GetGenericDesignDataBytes() => GetBytes("GenericDesignData.xml");

    public static byte[] GetSessionLengthDesignDataBytes(int inLength) =>
        GetBytes(RaceBalancingValues.BalancingFilesByRaceLength[inLength]);

    public static byte[] GetTrackDesignData(int inCircuit, int inLayout) =>
        GetLayoutBytes(inCircuit, inLayout, "DesignData.xml");

    public static byte[] GetTrackTyresDesignData(int inCircuit, int inLayout) =>
        GetLayoutBytes(inCircuit, inLayout, "TyresDesignData.xml");

    public static byte[] GetRaceTraitsDesignDataBytes() =>
        AssetBundleManager.instance.GetAsset<byte[]>(TraitManager.RACE_TRAITS_SIM_DATA_FNAME,
            AssetBundleNames.SIM_BALANCE_DATA) is { } publishedTraits
            ? RaceBalancingValues.AddComputerTeamTraits(publishedTraits)
            : RaceBalancingValues.GetBalancingFile(TraitManager.RACE_TRAITS_SIM_DATA_FNAME);

    /// <summary>
    /// Reads a file with the balancing values of a circuit's layout.
    /// A layout without its own files uses those of the first layout.
    /// </summary>
    private static byte[] GetLayoutBytes(int circuit, int layout, string fileName)
    {
        var layoutCount = CircuitBuilder.GetVenue((ECircuit)circuit).Layouts.Length;
        return GetBytes($"{circuit}_{(layout < layoutCount ? layout : 0)}_{fileName}");
    }

    /// <returns>The balancing values that belong to these special rules; null if the rules have none.</returns>
    /// <exception cref="InvalidOperationException">The remote configuration doesn't contain these rules.</exception>
    public static byte[]? GetRulesetDesignData(int rulesetID)
    {
        if (rulesetID == -1) return null;
        var rules = Game.instance.titleDataManager.GetRules(rulesetID)
            ?? throw new InvalidOperationException("Could not find ruleset in asset bundle");
        return rules.designDataXML is "" or "0" ? null : GetBytes($"{rules.designDataXML}.xml");
    }

    public void LoadDesignDataForCircuit(int inCircuit, int inLayout, int inSessionLength, int inRuleset)
    {
        var length = Game.instance.localSimManager.quickRace?.GetBalanceData();
        DesignData.instance.LoadBalanceData((RaceSessionLength)inSessionLength, GetGenericDesignDataBytes(),
            length?.Session ?? GetSessionLengthDesignDataBytes(inSessionLength), GetRulesetDesignData(inRuleset),
            GetTrackDesignData(inCircuit, inLayout), length?.Tyres ?? GetTrackTyresDesignData(inCircuit, inLayout));
    }

    // ---- The loaded data ----

    public static FuelDesignData GetFuelData() => DesignData.instance.carPerformance.fuel;
    public static TyreDesignData GetTyreData() => DesignData.instance.tyreData;

    public static TyreCompoundDesignData GetCompoundData(Compound inCompound) =>
        SimDesignDataManager.GetCompoundData(inCompound);

    public static TyrePerformanceDesignData GetTyrePerformanceDesignData(Compound inCompound) =>
        SimDesignDataManager.GetTyrePerformanceDesignData(
            inCompound == Compound.AllWeather ? Compound.Soft : inCompound);

    public static TyrePerformanceDesignData GetTyrePerformanceData(TyreOption inOption) =>
        GetTyrePerformanceDesignData(
            OfferedTyreCompounds.GetForCurrentCircuit(Game.instance.sessionManager.raceRules.tyreCompoundsAvailable)
                [inOption]);
}

/// <summary>The data of circuits and weather curves, by number, in the binary form that the simulation reads.</summary>
public static class LocalRedisCache
{
    public static byte[] GetCircuit(int circuit) => CircuitBuilder.GetSerializedCircuit((ECircuit)circuit);

    /// <summary>Gets a weather curve by its number. An unknown number gives the nearest curve.</summary>
    public static byte[] GetWeatherCurve(int curve) =>
        RaceBalancingValues.GetWeatherCurve(Math.Clamp(curve, 0, RaceBalancingValues.WeatherCurveNames.Count - 1));

    public static WeatherCurve ReadWeatherCurve(int curve) =>
        Serializer.Deserialize(new WeatherConverter.SimpleWeatherCurve(), GetWeatherCurve(curve))!.Parse();
}
