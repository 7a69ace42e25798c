/// <summary>
/// Retries joining the room under its stored code until a join succeeds or Stop is called.
/// Reconnect makes the first attempt through the login manager, which answers through the
/// OnJoinGroup methods. A failure sets mReconnectFailed, and OnUpdate, which has to be called
/// regularly, then counts down to the next attempt. LobbyErrors turns login and room statuses into
/// the errors handed to the page.
/// </summary>
public interface IPWFReconnectGroupHandler
{
    void OnClientLobbyReconnectSuccess(RSPJoinGroupStatus status);
    void OnClientReconnectAttemptStart();
    void OnClientLobbyReconnectError(PlayWithFriendsError error);
    void OnClientLobbyReconnectCancelled();
}

/// <summary>
/// Takes a player who has lost the connection back into his room. Tries until it succeeds or he cancels.
/// </summary>
public sealed class PlayWithFriends_ReconnectManager(PlayWithFriends_LobbyManager manager) : IPWFJoinGroupHandler
{
    public const float reconnectIntervalSec = 5;

    private IPWFReconnectGroupHandler? mHandler;
    private bool mIsReconnecting, mReconnectFailed;
    private float mReconnectTimer;

    public void Reconnect(IPWFReconnectGroupHandler? handler)
    {
        if (handler == null || mIsReconnecting) return;
        mHandler = handler;
        mIsReconnecting = true;
        TryToReconnect();
    }

    private void TryToReconnect()
    {
        mReconnectTimer = 0;
        mReconnectFailed = false;
        mHandler?.OnClientReconnectAttemptStart();
        // A failure may already have been reported from within JoinGroup, so the flag keeps a
        // false result from reporting a second one.
        if (!manager.manager.loginManager.JoinGroup(this, manager.manager.dataManager.GetUniqueCode(), true)
            && !mReconnectFailed)
            OnError(PlayWithFriendsError.Join_Failed_Client_ResolveTimeout);
    }

    public void OnUpdate()
    {
        // Time counts only after a failure, so a slow attempt isn't interrupted and the 5 seconds
        // start at its error.
        if (mIsReconnecting && mReconnectFailed && (mReconnectTimer += Clock.RealDelta) >= reconnectIntervalSec)
            TryToReconnect();
    }

    /// <param name="cancelled">Whether the player has cancelled, which means that he leaves the room.</param>
    public void Stop(bool cancelled)
    {
        // Kept because the field is cleared before the call, so the handler finds this object idle
        // and may call Reconnect again.
        var handler = mHandler;
        manager.manager.loginManager.Stop();
        mHandler = null;
        mReconnectTimer = 0;
        mIsReconnecting = false;
        mReconnectFailed = false;
        if (cancelled) handler?.OnClientLobbyReconnectCancelled();
    }

    public void OnError(PlayWithFriendsError error)
    {
        mReconnectFailed = true;
        mHandler?.OnClientLobbyReconnectError(error);
    }

    public void OnJoinGroup_Complete(RSPJoinGroup reply)
    {
        // Relies on the order of the enum: statuses up to and including InGroup_InRace mean that
        // the player is in the room.
        if (reply.response > RSPJoinGroupStatus.InGroup_InRace)
            OnError(LobbyErrors.GetLobbyError(reply.response));
        else
        {
            mHandler?.OnClientLobbyReconnectSuccess(reply.response);
            Stop(false);
        }
    }

    public void OnJoinGroup_AuthError(ServerLoginErrorStatus error) => OnError(LobbyErrors.GetLobbyError(error));
    /// <summary>
    /// Not reached from here, because JoinGroup is given true for reconnecting and then joins
    /// whatever the login status.
    /// </summary>
    public void OnJoinGroup_AuthFailed(RSPAuthSuccessStatus status) { }
    public void OnJoinGroup_AuthLoginQueue(bool inQueue, int queuePosition, IPWFLoginManagerActions actions) { }
}

/// <summary>
/// Translates failures into the errors that the pages show. An error has the
/// name of the failure after <c>Login_</c>, <c>Create_</c> or <c>Join_</c>.
/// </summary>
public static class LobbyErrors
{
    public static PlayWithFriendsError GetLobbyError(ServerLoginErrorStatus error) => FindByName($"Login_{error}");
    public static PlayWithFriendsError GetLobbyError(RSPCreateGroupStatus status) => FindByName($"Create_{status}");
    public static PlayWithFriendsError GetLobbyError(RSPJoinGroupStatus status) => FindByName($"Join_{status}");

    /// <summary>
    /// Failed_Client_InvalidCode from a join is looked up as Join_Failed_Client_InvalidCode.
    /// Renaming a member on one side still compiles, but yields the general login error.
    /// </summary>
    private static PlayWithFriendsError FindByName(string name) =>
        Enum.TryParse(name, out PlayWithFriendsError error) ? error : PlayWithFriendsError.Login_InternalServerError;
}
