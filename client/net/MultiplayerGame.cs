/// <summary>
/// Prepares a race on a circuit and starts loading it, whether it runs on a match server or on this machine.
/// </summary>
public sealed class MultiplayerGame
{
    public static MultiplayerGame instance => MultiplayerClient.instance.game;
    public static MultiplayerGame sInstance => instance;

    public RSPMatchDetails? circuitDetails { get; private set; }

    public readonly ResyncSceneFade resyncSceneFade = new();
    public readonly TrackSpeedProfile trackSpeedProfile = new();

    /// <summary>When the newest update of flag and lap was sent, in seconds by the match server's clock.</summary>
    private double _newestUpdateTime;

    public void SetCircuitDetails(RSPMatchDetails inDetails)
    {
        circuitDetails = inDetails;
        var game = Game.instance;
        var circuit = game.circuitManager.GetCircuitByLocationNameLayout(inDetails.name, inDetails.layout);

        // Set the weather before the rest, because the best tyres for qualifying depend on it.
        var weather = game.championship.GetCurrentEventDetails().weather;
        weather.ResetWeather();
        weather.SelectWeatherCurve(inDetails.weatherCurve);
        // Use the match's ID as the seed, so that all its players see the same clouds.
        if (inDetails.matchID != 0) weather.GenerateCloudsForDrySession(new((int)inDetails.matchID));
        LoadDataForCircuit(circuit, inDetails.raceLength, inDetails.rulesetID);
        if (App.IsActive())
            App.instance.stateManager.GetState<LoadingAssetsState>()?.SetWaitForCircuitDetailsFromServer(false);
    }

    public static void LoadDataForCircuit(Circuit? circuit, int raceLength, int rulesetID)
    {
        if (circuit == null) throw new ArgumentNullException(nameof(circuit), "There is no such circuit.");
        var game = Game.instance;
        var details = game.championship.GetCurrentEventDetails();
        details.SetCircuit(circuit);
        DesignDataManager.instance.LoadDesignDataForCircuit(circuit.CircuitEnum, circuit.Layout, raceLength, rulesetID);
        if (game.titleDataManager.GetRules(rulesetID) is { } rules)
        {
            details.specialType = rules.specialType;
            game.sessionManager.raceRules.PrepareForSession([.. rules.ParseRuleFlags()]);
            game.sessionManager.OnRaceRulesLoaded();
        }
        details.SetLapCount();
    }

    /// <summary>Prepares the race and places the cars by the first updates from the match server.</summary>
    public static void PrepareSession() => PrepareSession(() =>
    {
        var client = MultiplayerClient.instance;
        // The first updates show the cars on the starting grid, where they stay until the start.
        var time = client.time.sync.raceStart;
        // If the race has already started, the first updates no longer show the cars
        // on the grid. So use the time at which these updates arrived. This happens if
        // the player joins a running race, or if he lost his connection on the grid.
        if (client.time.time >= time)
            time = Math.Min(
                Game.instance.vehicleManager.vehicles[0].frequentStateController.GetCurrentClientTimeStamp(),
                client.data.mCarPositionsArrivalTime);
        ProcessNetworkStates(client.data.mFrequentUpdateData, NetworkStateType.FrequentData, time);
        ProcessNetworkStates(client.data.mRegularUpdateData, NetworkStateType.RegularData, client.time.time);
    });

    /// <param name="readInitialCarStates">Reads the first updates, which place the cars.</param>
    public static void PrepareSession(Action readInitialCarStates)
    {
        var session = Game.instance.sessionManager;
        var vehicles = Game.instance.vehicleManager;
        session.PrepareForSession();
        session.PrepareTrackPaths();
        vehicles.CreateVehiclesForSession(session.championship);
        session.SetStandings();
        session.SetEndCondition(SessionManager.EndCondition.LapCount);
        if (App.IsActive()) App.instance.sessionCameraManager?.SetDefaultTarget();
        session.StartSession();
        vehicles.OnSessionStart();
        instance.trackSpeedProfile.Reset();
        instance.resyncSceneFade.StartWithCoveredScene();
        readInitialCarStates();
        instance._newestUpdateTime = 0;
        session.SimulationUpdate();
        vehicles.SimulationUpdate();
    }

    // ---- Updates from the match server ----

    /// <param name="inServerTime">The time of the updates, in seconds by the match server's clock.</param>
    public static void ProcessNetworkStates(byte[] inBytes, NetworkStateType inStateType, double inServerTime)
    {
        try
        {
            if (inStateType == NetworkStateType.RegularData)
            {
                var details = BitSerializer.Deserialize(RegularUpdateMessagePool.Get(), inBytes)!;
                UpdateVehicleNetworkStates(details.carStates, inServerTime);
                RegularUpdateMessagePool.Return(details, true);
                return;
            }
            var message = BitSerializer.Deserialize(FrequentUpdateMessagePool.Get(), inBytes)!;
            // Ignore the flag and the lap of an outdated update. Packets can arrive in the wrong order.
            if (inServerTime >= instance._newestUpdateTime)
            {
                MultiplayerTime.instance.OnRaceUpdate(MultiplayerTime.instance.time - instance._newestUpdateTime);
                var session = Game.instance.sessionManager;
                session.UpdateSessionFlag((SessionManager.Flag)message.sessionFlag, message.sessionFlagDuration01);
                session.UpdateSessionTime(message.lap, message.lapCount, message.normalizedSessionTime);
                instance._newestUpdateTime = inServerTime;
            }
            UpdateVehicleNetworkStates(message.carStates, inServerTime);
            Game.instance.vehicleManager.safetyVehicle?.AddNetworkState(new(inServerTime,
                CopyState(message.safetyCarState)));
            FrequentUpdateMessagePool.Return(message, true);
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException)
        {
            Debug.LogWarning($"A race update from the match server can't be read and was ignored: {error.Message}");
        }
    }

    private static void UpdateVehicleNetworkStates<T>(T?[] inStates, double inServerTime) where T : NetworkState, new()
    {
        foreach (var state in inStates)
            if (state?.IsValid() == true && HasValidPathType(state))
                Game.instance.vehicleManager.GetVehicle(state.GetCarID())
                    ?.AddNetworkState(new(inServerTime, CopyState(state)));
    }

    /// <summary>
    /// Copies a received state for a car, which keeps the copy for a
    /// while. The message object itself is reused for the next update.
    /// </summary>
    private static T CopyState<T>(T inState) where T : NetworkState, new()
    {
        var copy = NetworkStatePool<T>.Get();
        copy.Clone(inState);
        return copy;
    }

    /// <summary>
    /// Whether the circuit has the path on which the car is,
    /// according to the update. Not every circuit has run-off lanes.
    /// </summary>
    private static bool HasValidPathType(NetworkState inState) =>
        inState is not FrequentNetworkState { currentPathType: (int)SimPathController.PathType.CrashLane }
        || Game.instance.sessionManager.circuit?.HasCrashLanes() == true;

    // ---- Loading ----

    public static void LoadMultiplayerRace() => LoadRace(EGameState.MultiplayerResources);
    public static void LoadLocalSimRace() => LoadRace(EGameState.LocalSimResourcesState);
    public static void LoadTutorialLocalSimRace() => LoadRace(EGameState.TutorialLocalSimResourcesState);

    private static void LoadRace(EGameState next)
    {
        Game.instance.sessionManager.SetChampionship(Game.instance.championship);
        App.instance.stateManager.LoadAssetsAndSetStates(AppState.StateType.Playing, next);
    }
}
