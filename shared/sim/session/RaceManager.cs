/*
 * Owns the components of one race and drives them through set-up, start and finish. Start
 * registers the race in the current SimContext, which lets other classes reach it through the
 * static instance property. SetupDesignData then loads the circuit, weather, traits and game data,
 * and SetupSimulationConfig builds the championship, grid, vehicles and standings from them.
 * StartRace sets the session running, and the session manager calls OnEndRace once the session has
 * ended.
 */
namespace VLTShared;

/// <summary>
/// The root object of a race. It creates the race's components and initialises them in the right order.
/// </summary>
public class RaceManager
{
    /// <summary>
    /// Whether the data of each lap also includes the car's tyres, fuel and time costs, for balancing races.
    /// </summary>
    public static bool DESIGN_DEBUG;

    public readonly CircuitScene circuitScene = new();
    public readonly DesignDataManager designDataManager = new();
    public readonly GameData gameData = new();
    public readonly SessionManager sessionManager = new();
    public readonly GameTimer time = new();
    public readonly VehicleManager vehicleManager = new();
    public readonly WeatherManager weatherManager = new();
    public readonly RaceTraitManager traitManager = new();
    /// <summary>
    /// Stays null until Start supplies it, and SetStandings reads it during set-up.
    /// </summary>
    public IQualifyingManager qualifyingManager = null!;

    /// <summary>
    /// Looks up the race of the current context on each call, so the result depends on which
    /// SimContext is current.
    /// </summary>
    public static RaceManager instance =>
        SimContext.Current.raceManager ?? throw new InvalidOperationException("No race has been created yet.");

    /// <summary>How much of the time until the next simulation step has passed, 0 to 1.</summary>
    public float interpolator { get; set; }

    public int AICount { get; set; }

    /// <summary>
    /// Must come before the other set-up steps, because code such as
    /// SessionManager.PrepareForSession reaches the race through the static property. That property
    /// returns the race passed as the first argument, while the qualifying manager is stored on the
    /// object the method is called on.
    /// </summary>
    public void Start(RaceManager instance, IQualifyingManager qualifyingManager)
    {
        var context = SimContext.Current;
        context.raceManager = instance;
        // An earlier race may have changed this time, and the same seed must always give the same race.
        context.secondsToNextStandingsUpdate = 1;
        this.qualifyingManager = qualifyingManager;
        DesignDataManager.Start();
    }

    public void SetupDesignData(MSG_Wrapper_SetupDesignDataConfig simulationSetupConfig, GameDatabase gameDatabase)
    {
        Debug.Log(
            $"Loading track {Circuit.DebugConvertCircuitName((Circuit.ECircuit)simulationSetupConfig.circuit)}, layout {Circuit.DebugConvertCircuitLayout((Circuit.TrackLayout)simulationSetupConfig.layout)}, curve index {simulationSetupConfig.weatherCurve}");
        SimulationLoader.LoadCircuit(circuitScene, simulationSetupConfig);
        weatherManager.LoadWeatherCurve(simulationSetupConfig);
        gameData.Start(simulationSetupConfig, gameDatabase);
        time.Start();
        traitManager.Start(simulationSetupConfig.simulationDesignData.raceTraitsDesignData!);
    }

    public void SetupSimulationConfig(MSG_Wrapper_SetupTeamsConfig teamsConfig, RunQualifyingFunc runQualifying)
    {
        // A circuit that failed to load leaves its reason in loadFailure, and this turns it into
        // an exception before anything is built on the circuit.
        ThrowIfCircuitIsMissing();
        gameData.LoadChampionship(teamsConfig, PlayFabTeamStats.Convert(teamsConfig));
        // Needs the loaded teams, because qualifying looks them up in gameData, and must finish
        // before SetStandings reads the grid.
        runQualifying(teamsConfig);

        var championship = gameData.championship;
        sessionManager.SetChampionship(championship, gameData.raceEventDetails, gameData.ruleData);
        sessionManager.SetCircuit(circuitScene);
        sessionManager.PrepareForSession();
        // Sizes the gate timers by the lap count and session type that PrepareForSession has just
        // set.
        sessionManager.PrepareTrackPaths();
        vehicleManager.CreateVehiclesForSession(championship);
        sessionManager.raceDirector.performanceDirector.CalculatePerformanceScalarsPerTimeImpact();
        vehicleManager.PrepareForSession();
        // Needs both the vehicles created above and the qualifying grid, since it matches each car
        // to its grid position.
        sessionManager.SetStandings();
        PlaceCarsOnGrid();
        sessionManager.SessionStarting();
    }

    public void PlaceCarsOnGrid()
    {
        // Gives the cars their positions first, so that standingsPosition is up to date when the
        // Grid state begins.
        sessionManager.InformVehiclesOfTheirStandings();
        foreach (var vehicle in vehicleManager.vehicles) vehicle.pathState.ChangeState(PathStateManager.StateType.Grid);
    }

    public void StartRace()
    {
        // Shows the green flag to the cars before they are told that the lights are out.
        sessionManager.StartSession();
        vehicleManager.OnLightsOut();
    }

    public void OnEndRace()
    {
        Debug.Log("Race Results");
        var standings = sessionManager.standings;
        for (var i = 0; i < standings.Count; i++)
            Debug.Log($"POS - {i + 1} - ID - {standings[i].id} - PLAYFABID - {standings[i].player.playerID}");
    }

    private void ThrowIfCircuitIsMissing()
    {
        if (circuitScene.loadFailure is { } reason) throw new InvalidDataException(reason);
    }
}
