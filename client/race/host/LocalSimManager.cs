/// <summary>
/// Runs the races of series that are not raced online: sets them up on this machine, from the circuit to the grid, and
/// shows them like any other race.
/// </summary>
public sealed partial class LocalSimManager
{
    private TutorialSimulation mLocalSimulation = new();
    private readonly LocalRaceRunner mRaceRunner;

    public LocalSimManager() => mRaceRunner = new(() => mLocalSimulation);

    /// <summary>The current race; kept after its end until the next one is set up.</summary>
    public TutorialSimulation localSimulation => mLocalSimulation;

    public int circuit { get; private set; }
    public int layout { get; private set; }
    public int raceLength { get; private set; }
    public int rulesetID { get; private set; }

    /// <summary>The number of the race's weather curve; -1 for a dry race.</summary>
    public short weatherCurve { get; private set; } = -1;

    /// <summary>The current race if it is a quick race; null in a career.</summary>
    public QuickRace? quickRace { get; private set; }

    /// <summary>Whether the current race is one of the tutorial races for new players, which are always dry.</summary>
    public bool isTutorialRace { get; private set; }

    /// <summary>The quick race to run next; null for a race of the career.</summary>
    public QuickRace? nextQuickRace { get; set; }

    public void Start() => Boot();

    /// <summary>
    /// Clears what is known about the race that the player has left, so that none of it affects the next one.
    /// </summary>
    public void OnPlayerLeftRace()
    {
        quickRace = null;
        isTutorialRace = false;
        Reset();
    }

    private void Boot()
    {
        mLocalSimulation = new();
        mLocalSimulation.Create(MultiplayerManager.OnSimulationLogMessage);
        SimDebug.minimumLevel = DebugLogLevel.Warning;
    }

    // ---- Circuit, weather and balancing values ----

    public void CreateLocalSim()
    {
        Services.Current.Simulation = new SimContext(Services.Current.RaceRandom.Next(), Services.Current.Clock);
        quickRace = nextQuickRace;
        nextQuickRace = null;
        isTutorialRace = Game.instance.stateManager.IsInTutorialState();
        GetCircuit(out var inCircuit, out var inLayout, out var length, out var ruleset);
        circuit = inCircuit;
        layout = inLayout;
        raceLength = length;
        rulesetID = ruleset;
        var config = GetSimulationSetupConfig();
        MultiplayerGame.LoadDataForCircuit(Game.instance.circuitManager.GetCircuitByLocationNameLayout(circuit, layout),
            raceLength, rulesetID);
        RaceManager.DESIGN_DEBUG = false;
        Boot();
        mLocalSimulation.SetupDesignData(config);
    }

    public void GetCircuit(out int outCircuitID, out int outLayoutIndex, out int outRaceLengthType,
        out int outRulesetID)
    {
        if (quickRace is { } currentQuickRace)
        {
            outCircuitID = currentQuickRace.Circuit;
            outLayoutIndex = currentQuickRace.Layout;
            outRaceLengthType = (int)QuickRace.Length;
            outRulesetID = QuickRace.Ruleset;
            return;
        }
        var progress = Game.instance.player.playerChampionshipData;
        var championship = progress.currentChampionship!;
        var race = championship.Races[Math.Clamp(progress.raceIndex, 0, championship.Races.Count - 1)];
        outCircuitID = race.circuit;
        outLayoutIndex = race.layout;
        outRaceLengthType = championship.RaceLength;
        outRulesetID = championship.Ruleset;
    }

    private MSG_Wrapper_SetupDesignDataConfig GetSimulationSetupConfig()
    {
        var venue = Game.instance.circuitManager.GetCircuitByLocationNameLayout(circuit, layout)
            ?? throw new InvalidOperationException($"There is no circuit {circuit} with layout {layout}.");
        var weather = ChooseWeather(venue);
        var session = quickRace?.GetBalanceData();
        return new()
        {
            circuit = (short)circuit, layout = (short)layout, weatherCurve = weatherCurve,
            raceLengthType = (short)raceLength,
            rulesetJSON = Json.Write(Game.instance.titleDataManager.GetRules(rulesetID)!.ParseRuleFlags()),
            simulationDesignData = new()
            {
                weatherData = weather,
                trackData = GetTrackBytes(circuit),
                genericDesignData = DesignDataManager.GetGenericDesignDataBytes(),
                sessionLengthDesignData =
                    session?.Session ?? DesignDataManager.GetSessionLengthDesignDataBytes(raceLength),
                trackDesignData = DesignDataManager.GetTrackDesignData(circuit, layout),
                trackTyresDesignData = session?.Tyres ?? DesignDataManager.GetTrackTyresDesignData(circuit, layout),
                raceTraitsDesignData = DesignDataManager.GetRaceTraitsDesignDataBytes(),
                eventDesignData = DesignDataManager.GetRulesetDesignData(rulesetID),
            },
        };
    }

    private byte[]? ChooseWeather(Circuit venue)
    {
        if (isTutorialRace) return SelectWeatherCurve(-1);
        if (quickRace is { Weather: not QuickRaceWeather.Any } currentQuickRace)
            return SelectWeatherCurve(currentQuickRace.Weather == QuickRaceWeather.Dry
                ? -1
                : currentQuickRace.WettestWeatherCurveIndex);
        var climate = DesignDataManager.instance.climateData.ClimateData[venue.Climate];
        return GetWeatherCurve(climate, venue.RainChance / 100f,
            Game.instance.player.playerChampionshipData.currentChampionshipID, venue);
    }

    /// <summary>
    /// Decides at random whether it rains, and picks a weather curve;
    /// null for a dry race. For some races the curves are fixed.
    /// </summary>
    private byte[]? GetWeatherCurve(ClimateEntry climate, float chanceOfRain01, int championshipID, Circuit venue)
    {
        if (!climate.canRain || RandomUtility.GetRandom01(Services.Current.RaceRandom) > chanceOfRain01)
            return SelectWeatherCurve(-1);
        var forced = DesignDataManager.instance.forcedWeatherData.data.FindLast(entry =>
            entry.championshipID == championshipID && entry.circuitID == venue.ID && entry.layoutID == venue.Layout);
        List<int> possibleCurves = [.. forced?.weatherCurves ?? climate.allowableCurves];
        if (possibleCurves.Count > 0)
        {
            RandomUtility.Shuffle(possibleCurves, Services.Current.RaceRandom);
            return SelectWeatherCurve(possibleCurves[0]);
        }
        Debug.LogWarning(
            $"Failed to get rainy weather curve for climate. Total climates listed in XML. {possibleCurves.Count}");
        return SelectWeatherCurve(-1);
    }

    private byte[]? SelectWeatherCurve(int curve)
    {
        weatherCurve = (short)curve;
        return curve != -1 && TryGetWeatherCurve(curve, out var bytes) ? bytes : null;
    }

    public static byte[] GetTrackBytes(int inCircuit) => LocalRedisCache.GetCircuit(inCircuit);

    /// <summary>
    /// Gets a weather curve by its number. Always succeeds: an unknown number gives the nearest curve.
    /// </summary>
    public static bool TryGetWeatherCurve(int inCurve, out byte[] outBytes)
    {
        outBytes = LocalRedisCache.GetWeatherCurve(inCurve);
        return true;
    }

    // ---- Finishing a race without the player ----

    /// <summary>
    /// The most seconds that a race may take per lap. No lap is nearly
    /// as slow, so a race that takes longer is stuck and is given up.
    /// </summary>
    private const float MaxLapSeconds = 600;
    private const float FrameSeconds = SimGameTimer.baseSimulationDeltaTime;

    /// <summary>
    /// Finishes a race that the player has left: the computer takes over
    /// his cars. This takes only a moment, because nothing is drawn.
    /// </summary>
    /// <returns>
    /// Whether the race has reached its end. False for quick races and tutorial races, which are simply dropped.
    /// </returns>
    public bool TrySimulateRestOfRace()
    {
        // Drop quick races and tutorial races. Quick races count for nothing,
        // and the player drives a tutorial race again from the beginning.
        if (quickRace != null || isTutorialRace || !dataReadyForSim
            || Game.instance.stateManager.mCurrentState is not (LocalSimPostQualifyingState or LocalSimPreRaceState
                or LocalSimRaceState))
            return false;
        mLocalSimulation.StartRace();
        LetComputerDrive();
        var secondsLeft = MaxLapSeconds * (mLocalSimulation.raceManager.sessionManager.lapCount + 1);
        for (; mLocalSimulation.state != SimulationState.EndRace && secondsLeft > 0; secondsLeft -= FrameSeconds)
            mLocalSimulation.UpdateSimulation(FrameSeconds);
        return mLocalSimulation.state == SimulationState.EndRace;
    }

    internal void LetComputerDrive()
    {
        foreach (var team in mLocalSimulation.raceManager.gameData.teams)
            if (!team.isBot)
                team.player.state = SimPlayer.State.Disconnected;
    }

    // ---- The race ----

    /// <summary>Starts the race as the start lights go out.</summary>
    public void StartRaceTutorialSim() => mRaceRunner.StartRace();

    /// <summary>
    /// Simulates one frame of a race on this machine. Despite its
    /// name, this method isn't only used for the tutorial's race.
    /// </summary>
    public void UpdateTutorialSim(bool forceRegularUpdate) => mRaceRunner.Update(forceRegularUpdate);

    public void FrequentUpdate() => mRaceRunner.FrequentUpdate();
    public void RegularUpdate() => mRaceRunner.RegularUpdate();
}
