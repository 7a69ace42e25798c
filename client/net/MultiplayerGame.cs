/// <summary>Which circuit is raced, how long, and by which rules.</summary>
public sealed class RSPMatchDetails
{
    public short name, layout, weatherCurve, raceLength, rulesetID;
    public long matchID;
    public string matchUuid = "";
}

/// <summary>Makes the race ready for a circuit and starts its loading. Races on this machine come through here as well.</summary>
public sealed class MultiplayerGame
{
    public static MultiplayerGame instance => MultiplayerClient.instance.game;
    public static MultiplayerGame sInstance => instance;

    public RSPMatchDetails? circuitDetails { get; private set; }

    public void SetCircuitDetails(RSPMatchDetails inDetails)
    {
        circuitDetails = inDetails;
        var game = Game.instance;
        var circuit = game.circuitManager.GetCircuitByLocationNameLayout(inDetails.name, inDetails.layout);
        LoadDataForCircuit(circuit, inDetails.raceLength, inDetails.rulesetID);
        var weather = game.championship.GetCurrentEventDetails().weather;
        weather.ResetWeather();
        weather.SelectWeatherCurve(inDetails.weatherCurve);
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

    public static void LoadMultiplayerRace() => LoadRace(EGameState.MultiplayerResources);
    public static void LoadLocalSimRace() => LoadRace(EGameState.LocalSimResourcesState);
    public static void LoadTutorialLocalSimRace() => LoadRace(EGameState.TutorialLocalSimResourcesState);

    private static void LoadRace(EGameState next)
    {
        Game.instance.sessionManager.SetChampionship(Game.instance.championship);
        Game.instance.vehicleManager.RemoveVehicles();
        App.instance.stateManager.GetState<LoadingAssetsState>()?.SetPostLoadingStates(AppState.StateType.Playing, next);
        App.instance.stateManager.ChangeState(AppState.StateType.LoadingAssets);
    }
}
