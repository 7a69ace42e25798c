/// <summary>Makes the race ready for a circuit and starts its loading. Races on this machine come through here as well.</summary>
public sealed class MultiplayerGame
{
    public static MultiplayerGame instance => MultiplayerClient.instance.game;
    public static MultiplayerGame sInstance => instance;

    public RSPMatchDetails? circuitDetails { get; private set; }

    public readonly PictureCut cut = new();
    public readonly TrackPace pace = new();

    /// <summary>When the last news of flag and lap were sent, in seconds.</summary>
    private double mNewest;

    public void SetCircuitDetails(RSPMatchDetails inDetails)
    {
        circuitDetails = inDetails;
        var game = Game.instance;
        var circuit = game.circuitManager.GetCircuitByLocationNameLayout(inDetails.name, inDetails.layout);

        // The weather first: what the tyres are worth in qualifying hangs on it.
        var weather = game.championship.GetCurrentEventDetails().weather;
        weather.ResetWeather();
        weather.SelectWeatherCurve(inDetails.weatherCurve);
        // Whoever races in one match sees one sky.
        if (inDetails.matchID != 0) weather.GenerateCloudsForDrySession(new((int)inDetails.matchID));
        LoadDataForCircuit(circuit, inDetails.raceLength, inDetails.rulesetID);
        if (App.IsActive()) App.instance.stateManager.GetState<LoadingAssetsState>()?.SetWaitForCircuitDetailsFromServer(false);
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

    /// <summary>Everybody stands on the grid, as the match has told it.</summary>
    public static void PrepareSession() => PrepareSession(() =>
    {
        var client = MultiplayerClient.instance;
        // On the grid they are true until the start.
        var time = client.time.sync.raceStart;
        // Whoever joins a running race has newer ones at once, and its cars drive on from here. Or the line was lost after them, and the cars have left since.
        if (client.time.time >= time) time = Math.Min(Game.instance.vehicleManager.vehicles[0].frequentStateController.GetCurrentClientTimeStamp(), client.data.mFrequentUpdateTime);
        ProcessNetworkStates(client.data.mFrequentUpdateData, NetworkStateType.FrequentData, time);
        ProcessNetworkStates(client.data.mRegularUpdateData, NetworkStateType.RegularData, client.time.time);
    });

    /// <param name="readFirstNews">Places the cars.</param>
    public static void PrepareSession(Action readFirstNews)
    {
        var (session, vehicles) = (Game.instance.sessionManager, Game.instance.vehicleManager);
        session.PrepareForSession();
        session.PrepareTrackPaths();
        vehicles.CreateVehiclesForSession(session.championship);
        session.SetStandings();
        session.SetEndCondition(SessionManager.EndCondition.LapCount);
        if (App.IsActive()) App.instance.sessionCameraManager?.SetDefaultTarget();
        session.StartSession();
        vehicles.OnSessionStart();
        instance.pace.Forget();
        instance.cut.Begin();
        readFirstNews();
        instance.mNewest = 0;
        session.SimulationUpdate();
        vehicles.SimulationUpdate();
    }

    // ---- What the match server tells of the race ----

    /// <param name="inServerTime">In seconds.</param>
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
            // Packets overtake each other: what comes late brings back no flag and no lap.
            if (inServerTime >= instance.mNewest)
            {
                MultiplayerTime.instance.OnNews(MultiplayerTime.instance.time - instance.mNewest);
                var session = Game.instance.sessionManager;
                session.UpdateSessionFlag((SessionManager.Flag)message.sessionFlag, message.sessionFlagDuration01);
                session.UpdateSessionTime(message.lap, message.lapCount, message.normalizedSessionTime);
                instance.mNewest = inServerTime;
            }
            UpdateVehicleNetworkStates(message.carStates, inServerTime);
            Game.instance.vehicleManager.safetyVehicle?.AddNetworkState(new(inServerTime, CopyOf(message.safetyCarState)));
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
            if (state?.IsValid() == true && HasPathOf(state)) Game.instance.vehicleManager.GetVehicle(state.GetCarID())?.AddNetworkState(new(inServerTime, CopyOf(state)));
    }

    /// <summary>Cars keep their news for a while; the message is read into again at once.</summary>
    private static T CopyOf<T>(T inState) where T : NetworkState, new()
    {
        var copy = NetworkStatePool<T>.Get();
        copy.Clone(inState);
        return copy;
    }

    /// <summary>Not every circuit has run-off lanes.</summary>
    private static bool HasPathOf(NetworkState inState) =>
        inState is not FrequentNetworkState { currentPathType: (int)SimPathController.PathType.CrashLane } || Game.instance.sessionManager.circuit?.HasCrashLanes() == true;

    // ---- Loading ----

    public static void LoadMultiplayerRace() => LoadRace(EGameState.MultiplayerResources);
    public static void LoadLocalSimRace() => LoadRace(EGameState.LocalSimResourcesState);
    public static void LoadTutorialLocalSimRace() => LoadRace(EGameState.TutorialLocalSimResourcesState);

    private static void LoadRace(EGameState next)
    {
        Game.instance.sessionManager.SetChampionship(Game.instance.championship);
        App.instance.stateManager.GetState<LoadingAssetsState>()?.SetPostLoadingStates(AppState.StateType.Playing, next);
        App.instance.stateManager.ChangeState(AppState.StateType.LoadingAssets);
    }
}
