using Career;

/// <summary>
/// The client for online races: the connection to the match server, and the managers for
/// each stage from the queue to the podium. Loading a race on this machine starts here, too.
/// </summary>
public sealed class MultiplayerManager : Component
{
    private bool mHasStarted;

    public static MultiplayerManager? instance => Services.HasCurrent ? Services.Current.Multiplayer : null;

    /// <summary>
    /// Runs early in the frame, so that everything else already finds what has arrived over the network.
    /// </summary>
    public override int FrameCallbackOrder => -30;
    public MultiplayerClient mClient { get; } = new();
    public bool isLocalSimulation => false;

    protected override void OnCreate() => Services.Current.Multiplayer = this;

    protected override void OnBegin()
    {
        mClient.OnStart();
        SimDebug.RegisterDebugLogHandler(OnSimulationLogMessage);
        mHasStarted = true;
    }

    protected override void OnRemove()
    {
        mClient.OnApplicationQuit();
        if (Services.Current.Multiplayer == this) Services.Current.Multiplayer = null;
    }

    protected override void OnFrame()
    {
        Services.Current.EmbeddedMatchServer?.Step(Clock.RealDelta);
        mClient.OnUpdate();
    }

    /// <summary>
    /// Writes a message from the simulation to the log. Errors are written
    /// like ordinary messages, because the game ends when an error is logged.
    /// </summary>
    public static void OnSimulationLogMessage(DebugLogLevel inLevel, string inText) => Debug.Log(inText);

    public void OnRestartGame()
    {
        if (mHasStarted) mClient.OnRestartGame();
    }

    /// <summary>Leaves any current match, and loads the menus.</summary>
    public static void GoToFrontend()
    {
        MultiplayerClient.instance.ResetData();
        var loadingState = App.instance.stateManager.GetState<LoadingAssetsState>()!;
        loadingState.SetWaitForMatchMakingState(false);
        loadingState.SetWaitForCircuitDetailsFromServer(false);
        App.instance.stateManager.LoadAssetsAndSetStates(AppState.StateType.Playing, EGameState.Frontend);
    }
}

public sealed class MultiplayerClient
{
    /// <summary>
    /// The client. It also exists in runs without the MultiplayerManager component, such as tests and tools.
    /// </summary>
    public static MultiplayerClient instance => Services.Current.Multiplayer?.mClient
        ?? (Services.Current.MultiplayerClientForTestsAndTools ??= new());
    public static MultiplayerClient sInstance => instance;

    public readonly MultiplayerNetwork network;
    public readonly MultiplayerData data = new();
    public readonly MultiplayerGame game = new();
    public readonly MultiplayerTime time = new();
    public readonly MultiplayerManagers managers;
    public readonly MultiplayerSubmission submission = new();
    public readonly MultiplayerReconnect reconnect = new();
    public readonly PlayWithFriends playWithFriends;

    public MultiplayerClient()
    {
        network = new(this);
        managers = new(this);
        playWithFriends = new(this);
    }

    public void OnStart()
    {
        network.statusManager.OnClientStatusChange += OnClientStatusChange;
        playWithFriends.OnStart();
    }

    public void OnUpdate()
    {
        network.OnUpdate();
        time.OnUpdate();
        managers.OnUpdate();
        submission.OnUpdate();
        playWithFriends.OnUpdate();
    }

    /// <summary>Starts processing what the match server sends.</summary>
    public void StartData()
    {
        network.mProcessPackets = true;
        network.statusManager.Start();
    }

    public void ResetData()
    {
        submission.Stop();
        managers.ResetData();
        network.mProcessPackets = false;
        network.ResetData();
        if (TrafficLogger.Enabled) Console.WriteLine(network.trafficLogger);
        network.trafficLogger.Reset();
        network.statusManager.Stop(true);
        managers.serverLoginManager.Stop();
        data.SetIsReconnectingToRace(false);
        time.sync.Reset();
        managers.resolver.Stop();
        // Forget the ID of this match. The game ignores a match whose ID
        // it already has, so the player couldn't come back into this one.
        if (Game.IsActive()) Game.instance.sessionManager.SetMatchUniqueID("");
    }

    public void OnApplicationQuit()
    {
        playWithFriends.Destroy();
        network.ForceStopClient(true);
    }

    /// <summary>Call when the game starts over, perhaps with another player.</summary>
    public void OnRestartGame()
    {
        playWithFriends.Reset();
        playWithFriends.loginManager.OnRestartGame();
        ResetData();
        managers.serverLoginManager.OnRestartGame();
    }

    private static void OnClientStatusChange(NetworkClientStatusType inStatus) =>
        Debug.Log($"Client Network Status Changed to - {inStatus}");
}

/// <summary>The managers that lead the player through a match, each through one stage.</summary>
public sealed class MultiplayerManagers(MultiplayerClient client)
{
    public readonly MultiplayerNetworkResolver resolver = new(client);
    public readonly ServerLoginManager serverLoginManager = new(client);
    public readonly MultiplayerQueueManager queueManager = new(client);
    public readonly MultiplayerResourcesManager loadResourcesManager = new(client);
    public readonly MultiplayerSetupManager setupManager = new(client);
    public readonly MultiplayerRaceManager raceManager = new(client);
    public readonly MultiplayerRaceEndManager raceEndManager = new(client);
    public readonly MultiplayerChatManager chatManager = new(client);

    private IEnumerable<MatchServerRequester> MatchServerRequesters =>
    [
        serverLoginManager, queueManager, loadResourcesManager, setupManager, raceManager, raceEndManager, chatManager
    ];

    public void OnUpdate()
    {
        resolver.OnUpdate();
        foreach (var stage in MatchServerRequesters) stage.OnUpdate();
    }

    /// <summary>Passes a message on to all managers. Each takes what is meant for it.</summary>
    public void OnMessageReceived(NetworkPacket inPacket)
    {
        resolver.OnMessageReceived(inPacket);
        foreach (var stage in MatchServerRequesters) stage.OnMessageReceived(inPacket);
        client.playWithFriends.OnMessageReceived(inPacket);
        if (inPacket.GetNetworkMessageType() == NetworkPacketMessage.MessageType.HUB_response_RequestAuth)
            Debug.Log("Server has requested client to reauthenticate");
    }

    public void ResetData()
    {
        queueManager.SetState(MPManagerQueueState.Iddle);
        loadResourcesManager.SetState(MPManagerResourcesState.Iddle);
        setupManager.SetState(MPManagerSetupState.Iddle);
        raceManager.SetState(MultiplayerRaceManager.State.Idle);
        raceEndManager.SetState(MultiplayerRaceEndManager.RaceEndState.Idle);
        chatManager.SetState(MultiplayerChatManager.ChatState.Disabled);
    }
}

/// <summary>
/// Base class for the stages of a match, each of which repeats
/// its requests to the match server until they are answered.
/// </summary>
public abstract class MatchServerRequester(MultiplayerClient client)
{
    private readonly List<MultiplayerMessageLoop> mRepeatedRequests = [];

    protected MultiplayerClient Client => client;
    protected MultiplayerNetwork Network => client.network;
    protected ServerLoginManager ServerLogin => client.managers.serverLoginManager;

    protected MultiplayerMessageLoop Loop(MultiplayerMessageLoopSettings settings)
    {
        var loop = new MultiplayerMessageLoop(settings);
        mRepeatedRequests.Add(loop);
        return loop;
    }

    public virtual void OnUpdate()
    {
        foreach (var loop in mRepeatedRequests) loop.OnUpdate(Clock.RealDelta);
    }

    public virtual void OnMessageReceived(NetworkPacket inPacket)
    {
        foreach (var loop in mRepeatedRequests) loop.OnMessageReceived(inPacket);
    }

    protected void StopMessageLoops() => mRepeatedRequests.ForEach(loop => loop.Stop());

    /// <summary>
    /// Logs the player in to the match server again, for example
    /// because the server was restarted and has forgotten him.
    /// </summary>
    /// <param name="onQueueUpdate">
    /// Called with the player's place in the queue if the server is full. Without it, he doesn't wait for his turn.
    /// </param>
    protected void LogInAgain(Action onDone, Action<ServerLoginErrorStatus>? onFailed = null,
        Action<bool, int>? onQueueUpdate = null)
    {
        onFailed ??= _ => onDone();
        ServerLogin.Login(_ => onDone(), reason =>
        {
            if (reason == ServerLoginErrorStatus.InvalidSessionID) TellPlayerIfLoggedOut();
            onFailed(reason);
        }, onQueueUpdate ?? ((_, _) => onFailed(ServerLoginErrorStatus.ServiceUnavailable)), true);
    }

    /// <summary>
    /// Tells the player if his career was opened on another machine, which now has his
    /// race. Asks the backend, because a message from the match server could be forged.
    /// </summary>
    internal static void TellPlayerIfLoggedOut() =>
        PlayFabUtils.SendRequest(new GetServerTimeRequest(), _ => { }, TellPlayerIfLoggedOut);

    internal static void TellPlayerIfLoggedOut(BackendError error)
    {
        if (error.Code is BackendErrorCode.NotLoggedIn or BackendErrorCode.SessionExpired)
            UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()
                ?.Show(StorageProblemTexts.GetProblemText(error.Code)!, true, null, "");
    }

    protected static void PassToCurrentGameState(MultiplayerStageMSG message)
    {
        if (Game.IsActive()) Game.instance.stateManager.ProcessMessage(message);
    }
}

public enum MatchMakingError
{
    None, AuthResponse_InvalidSessionID, AuthResponse_InternalServerError, AuthResponse_InvalidServerVerificationCode,
    AuthResponse_ServerMaintenanceMode, QueueResponse_ServerMaintenanceMode, QueueResponse_InternalServerError,
    QueueResponse_InvalidGameMode, QueueResponse_InvalidGameModeSettings, CancelQueue_InQueueError,
    CancelQueue_InvalidAuthCode, QueueReauth_LoginQueueError, Auth_TimeOut, JoinQueue_TimeOut, InQueue_TimeOut,
    CancelQueue_TimeOut, QueueReauth_TimeOut, ServerResolver_Timeout,
}

public enum PlayWithFriendsError
{
    Login_InvalidSessionID, Login_InternalServerError, Login_ServiceUnavailable, Login_InvalidServerVerificationCode,
    Login_TimedOut, Login_LoginInProgress, Create_Failed_ServiceFull, Create_Failed_Playfab,
    Create_Failed_ServerInternalError, Create_Failed_Client_LoginTimeout, Create_Failed_Client_ResolveTimeout,
    Join_Failed_GroupNotFound, Join_Failed_PlayfabError, Join_Failed_GroupFull, Join_Failed_GroupInRace,
    Join_Failed_Banned, Join_Failed_ServerInternalError, Join_Failed_Client_InvalidCode, Join_Failed_Client_JoinTimeout,
    Join_Failed_Client_ResolveTimeout,
}

public sealed partial class Services
{
    public MultiplayerManager? Multiplayer { get; set; }
    internal MultiplayerClient? MultiplayerClientForTestsAndTools { get; set; }
}
