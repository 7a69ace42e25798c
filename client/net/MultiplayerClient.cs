using Career;
using VLTShared;

/// <summary>
/// The player's side of races against others. There are no such races yet; who the player is, which kind of race is in
/// hand and the loading of local races live here all the same.
/// </summary>
public sealed class MultiplayerManager : Component
{
    private bool mHasStarted;

    public static MultiplayerManager? instance => Services.Exist ? Services.Current.Multiplayer : null;

    /// <summary>First in the frame: what came over the network is there for everybody else.</summary>
    public override int FrameOrder => -30;
    public MultiplayerClient mClient { get; } = new();
    public bool isLocalSimulation => false;

    protected override void OnCreate() => Services.Current.Multiplayer = this;

    protected override void OnBegin()
    {
        VLTShared.Debug.RegisterDebugLogHandler(OnSimulationLogMessage);
        mHasStarted = true;
    }

    protected override void OnRemove()
    {
        if (Services.Current.Multiplayer == this) Services.Current.Multiplayer = null;
    }

    protected override void OnFrame() => mClient.OnUpdate();

    /// <summary>Whatever a race complains about is no reason to end the game.</summary>
    public static void OnSimulationLogMessage(DebugLogLevel inLevel, string inText) => Debug.Log(inText);

    public void OnRestartGame()
    {
        if (mHasStarted) mClient.OnRestartGame();
    }

    /// <summary>Gives up any match and loads the front end.</summary>
    public static void GoToFrontend()
    {
        MultiplayerClient.instance.ResetData();
        if (App.instance.stateManager.GetState<LoadingAssetsState>() is { } loading)
        {
            loading.SetWaitForMatchMakingState(false);
            loading.SetWaitForCircuitDetailsFromServer(false);
            loading.SetPostLoadingStates(AppState.StateType.Playing, EGameState.Frontend);
        }
        App.instance.stateManager.ChangeState(AppState.StateType.LoadingAssets);
    }
}

public sealed class MultiplayerClient
{
    /// <summary>Also there in runs without the component, such as tests and tools.</summary>
    public static MultiplayerClient instance => Services.Current.Multiplayer?.mClient ?? (Services.Current.LoneMultiplayerClient ??= new());
    public static MultiplayerClient sInstance => instance;

    public readonly MultiplayerTime time = new();
    public readonly NetworkStatusManager networkStatusManager = new();
    public readonly MultiplayerOrdersManager ordersManager = new(SendMessage);
    public readonly MultiplayerData data = new();
    public readonly MultiplayerGame game = new();
    public readonly MultiplayerReconnect reconnect = new();
    public readonly MultiplayerSubmission submission = new();
    public readonly PlayWithFriends playWithFriends = new();
    public readonly MultiplayerChatManager chatManager = new();

    [NotYet("Races against others")]
    public void StartData() { }

    [NotYet("Races against others")]
    public static void SendMessage(NetworkPacketMessage.MessageType inType, byte[] inMessage) { }

    public void OnUpdate()
    {
        ordersManager.OnUpdate();
        time.OnUpdate();
    }

    public void ResetData()
    {
        data.SetIsReconnectingToRace(false);
        networkStatusManager.Stop(true);
        ordersManager.ResetData();
    }

    public void OnRestartGame() { }
}

/// <summary>A team's latest smiley.</summary>
public readonly record struct ChatMessage(short chatEntry, short teamID);

/// <summary>Smileys between the teams of a match.</summary>
public sealed class MultiplayerChatManager
{
    public event Action<IReadOnlyList<ChatMessage>>? OnChatDataUpdated;

    /// <summary>The smiley that the player picked last.</summary>
    public int targetChatEntry { get; private set; }

    [NotYet("Races against others")]
    public void SetChatEntry(int inEntry) => targetChatEntry = inEntry;

    /// <summary>What the match says each team has sent.</summary>
    public void Receive(IReadOnlyList<ChatMessage> messages) => OnChatDataUpdated?.Invoke(messages);
}

/// <summary>Who the player is, and what kind of race he is in.</summary>
public sealed class MultiplayerData
{
    public string mPlayerName { get; private set; } = "";
    public string mPlayfabPlayerID { get; private set; } = "";
    public string mPlayfabSesionID { get; private set; } = "";
    public (string Id, string Type) mPlayerEntityKey { get; private set; } = ("", "");
    public GameModes mGameMode { get; private set; } = GameModes.Championship;
    public bool mIsReconnectingToRace { get; private set; }

    public void SetPlayerName(string? inPlayerName) =>
        mPlayerName = string.IsNullOrEmpty(inPlayerName) ? Localisation.Localise("KRD_Frontend_10008041") : inPlayerName;

    public void SetPlayfabPlayerID(string id) => mPlayfabPlayerID = id;
    public void SetPlayfabSessionID(string ticket) => mPlayfabSesionID = ticket;
    public void SetPlayerEntityKey(string id, string type) => mPlayerEntityKey = (id, type);
    public void SetIsReconnectingToRace(bool value) => mIsReconnectingToRace = value;

    public void SetGameMode(GameModes inGameMode)
    {
        mGameMode = inGameMode;
        Debug.Log($"Set Game Mode to {inGameMode}");
    }
}

/// <summary>Makes sure that the team a player races with is the one the backend knows.</summary>
public sealed class MultiplayerSubmission
{
    public enum State { None, PlayerLiveryQuery, DeckSubmission }

    private bool mIsRunning;

    public bool Run(State inState, Action? inOnSubmissionComplete)
    {
        if (mIsRunning) return false;
        mIsRunning = true;
        var team = Game.instance.player.team;
        team.SubmitTeam();
        App.instance.Run(Steps());
        return true;

        IEnumerator<Wait> Steps()
        {
            while (Game.IsActive() && team.isSubmitting) yield return Wait.Frame;
            mIsRunning = false;
            inOnSubmissionComplete?.Invoke();
        }
    }
}

/// <summary>Rooms in which friends race each other.</summary>
[NotYet("Racing with friends")]
public sealed class PlayWithFriends
{
    public static PlayWithFriends? sInstance => Services.Exist ? MultiplayerClient.instance.playWithFriends : null;
    public static PlayWithFriends? instance => sInstance;

    public bool mIsPlayerInLobby => false;
    public bool usesInvisibleBots => false;
    public static bool IsPlayerInLobby() => false;
    public static bool IsHost => false;
    public static int PlayersInLobby => 0;
    public static void LeaveGroup(Action onComplete) => onComplete();
}

[NotYet("Racing with friends")]
public static class PlayWithFriends_CodeResolver
{
    public static void LoadData() { }
    public static bool IsUniqueCodeValid(string? code) => code is { Length: 8 };
}

public enum MatchMakingError
{
    None, AuthResponse_InvalidSessionID, AuthResponse_InternalServerError, AuthResponse_InvalidServerVerificationCode,
    AuthResponse_ServerMaintenanceMode, QueueResponse_ServerMaintenanceMode, QueueResponse_InternalServerError,
    QueueResponse_InvalidGameMode, QueueResponse_InvalidGameModeSettings, CancelQueue_InQueueError, CancelQueue_InvalidAuthCode,
    QueueReauth_LoginQueueError, Auth_TimeOut, JoinQueue_TimeOut, InQueue_TimeOut, CancelQueue_TimeOut, QueueReauth_TimeOut,
    ServerResolver_Timeout,
}

public enum PlayWithFriendsError
{
    Login_InvalidSessionID, Login_InternalServerError, Login_ServiceUnavailable, Login_InvalidServerVerificationCode, Login_TimedOut,
    Login_LoginInProgress, Create_Failed_ServiceFull, Create_Failed_Playfab, Create_Failed_ServerInternalError,
    Create_Failed_Client_LoginTimeout, Create_Failed_Client_ResolveTimeout, Join_Failed_GroupNotFound, Join_Failed_PlayfabError,
    Join_Failed_GroupFull, Join_Failed_GroupInRace, Join_Failed_Banned, Join_Failed_ServerInternalError, Join_Failed_Client_InvalidCode,
    Join_Failed_Client_JoinTimeout, Join_Failed_Client_ResolveTimeout,
}

public sealed partial class Services
{
    public MultiplayerManager? Multiplayer { get; set; }
    internal MultiplayerClient? LoneMultiplayerClient { get; set; }
}
