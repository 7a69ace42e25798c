using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace SimulationLibrary;

/// <summary>The ids by which messages name a sender or receiver that isn't a team.</summary>
public static class MultiplayerServer
{
    /// <summary>The id by which messages name the host of the match.</summary>
    public const long serverTeamID = 100;
    public const long allPlayersTeamID = 101;
}

/// <summary>
/// A race that is controlled by messages from its host and its players, and answers with messages. It
/// doesn't use the network itself. Each instance runs one race, in the context of the calling thread.
/// </summary>
public sealed partial class Simulation : TutorialSimulation
{
    public readonly SimulationInput input = new();
    public readonly SimulationOutput output = new();
    public readonly PlayerManager players = new();
    public readonly Analytics analytics = new();
    public readonly SessionAnalytics sessionAnalytics = new();
    private readonly MessageProcessor messageProcessor;
    private readonly VehicleDataManager mVehicleDataManager;
    private bool mIsShuttingDown;

    public Simulation()
    {
        messageProcessor = new(this);
        mVehicleDataManager = new(raceManager,
            (type, bytes) => output.SendMessage(MultiplayerServer.allPlayersTeamID,
                type == NetworkState.NetworkStateType.FrequentData
                    ? MessageType.MATCH_update_FrequentUpdate
                    : MessageType.MATCH_update_RegularUpdate, new(bytes)));
    }

    /// <summary>
    /// The <see cref="MSG_Update_RaceHistory"/> of the whole race, serialised; empty until the race has ended.
    /// </summary>
    public byte[] tyreHistory { get; private set; } = [];

    public void Start(Debug.LogMessageHandler logMessageHandler)
    {
        if (state != SimulationState.None) return;
        Create(logMessageHandler);
        players.OnStart();
        raceManager.sessionManager.Start(sessionAnalytics);
    }

    protected override GameDatabase CreateGameDatabase() => new MultiplayerGameDatabase(players);

    /// <summary>Places all cars on the grid.</summary>
    /// <returns>
    /// A message with the state of the race on the grid. A repeated call moves no car, but returns the message again.
    /// </returns>
    public NetworkMessage SetupSimulationConfig(MSG_Wrapper_SetupTeamsConfig config)
    {
        SetupSimulationConfig(config, teams => qualifyingManager.GenerateQualifyingResults(teams.qualifyingResults));
        foreach (var car in raceManager.vehicleManager.vehicles) car.SetAnalytics(new VehicleAnalytics());
        return NetworkMessage.FromBody(new MSG_Wrapper_OnSetupTeams
        {
            frequentUpdateData = GetRaceState(NetworkState.NetworkStateType.FrequentData),
            regularUpdateData = GetRaceState(NetworkState.NetworkStateType.RegularData),
        });
    }

    /// <summary>
    /// Changes a team's first tyres while the cars stand on the grid, for a player who was away when tyres were chosen.
    /// </summary>
    /// <param name="tyres">One for each car.</param>
    public void ChangeStartingTyres(int team, short[] tyres)
    {
        foreach (var car in raceManager.vehicleManager.vehicles)
        {
            if (car.player.teamIndex != team) continue;
            var data = car.player.GetTeam().teamSimData.playerData;
            data.car1TyreOption = tyres[0];
            data.car2TyreOption = tyres[1];
            car.strategy.SetPlayerStartingTyres();
        }
    }

    public void OnPlayerHeard(int team, bool isAfterSilence)
    {
        foreach (var car in raceManager.vehicleManager.vehicles)
            if (car.player.teamIndex == team)
                car.strategy.OnPlayerHeard(isAfterSilence);
    }

    /// <summary>
    /// Call when a team's game loads the race again, because it then numbers its orders from 1 again.
    /// </summary>
    public void ForgetOrders(int team)
    {
        messageProcessor.ForgetOrders(team);
        foreach (var car in raceManager.vehicleManager.vehicles)
            if (car.player.teamIndex == team)
                car.strategy.OnPlayerRejoinsRace();
    }

    /// <summary>The current state of the race, as it is sent to all players.</summary>
    public byte[] GetRaceState(NetworkState.NetworkStateType type) => mVehicleDataManager.GetUpdateMessage(type);

    /// <summary>
    /// Runs one frame: first the orders, then the race, then the updates
    /// for players, so that the positions in them fit their time stamp.
    /// </summary>
    public override void UpdateSimulation(float timeDelta)
    {
        messageProcessor.Update(timeDelta);
        base.UpdateSimulation(timeDelta);
        if (hasSessionStarted && !mIsShuttingDown) mVehicleDataManager.CheckSendNetworkStates();
    }

    public override void OnEndRace()
    {
        if (state >= SimulationState.EndRace) return;
        base.OnEndRace();
        tyreHistory = BitSerializer.Serialize(MSG_Update_RaceHistory.FromRace(raceManager));
        messageProcessor.EndSessionMessageRepeater.Start();
    }

    /// <summary>
    /// Whether a player may leave the race. Not on the last half lap, because he can then wait for the end.
    /// </summary>
    public bool CanPlayerQuitGame()
    {
        if (!IsSessionRunning) return false;
        var session = raceManager.sessionManager;
        return session.GetLapsRemaining() > 1 || session.GetLeader() is not { } leader
            || leader.pathController.GetDistanceAlongPath01(PathController.PathType.Track) <= 0.5f;
    }

    internal void Shutdown()
    {
        mIsShuttingDown = true;
        messageProcessor.ShutdownMessageRepeater.Start();
    }

    internal void SendEndRaceResultsMessage() => output.SendMessage(MultiplayerServer.serverTeamID,
        MessageType.WRAPPER_event_OnSessionEnd,
        NetworkMessage.FromBody(new MSG_Wrapper_OnSessionEnd { raceResultsJson = Json.Write(BuildRaceResults()) }));
}
