public enum ServerLoginErrorStatus
{
    InvalidSessionID, InternalServerError, ServiceUnavailable, InvalidServerVerificationCode, TimedOut, LoginInProgress
}

/// <summary>
/// Logs the player in to the match server, before any other request and whenever the server asks for it.
/// </summary>
public sealed class ServerLoginManager : MatchServerRequester
{
    private const int maxRetriesReconnecting = 2, maxRetriesLogin = 10;

    /// <summary>
    /// After the game has logged in again because the server asked for it, it
    /// ignores further such requests for this many seconds. They may be forged.
    /// </summary>
    private const double MinSecondsBetweenRelogins = 10;

    private readonly MultiplayerMessageLoop mLoginLoop, mLoginQueueLoop;
    private Action<RSPAuthSuccessStatus>? mServerAuthSuccessHandler;
    private Action<ServerLoginErrorStatus>? mServerAuthErrorHandler;
    private Action<bool, int>? mServerQueueHandler;
    private bool mIsPlayerInLoginQueue, mIsLoggingIn;
    private double mLastReloginTime = double.MinValue;

    /// <summary>
    /// The encryption key from before the current login. It is used again if the
    /// login fails, because the server doesn't know the new key in that case.
    /// </summary>
    private byte[] mPreviousEncryptionKey = [];

    public ServerLoginManager(MultiplayerClient client) : base(client)
    {
        mLoginLoop = Loop(new()
        {
            mode = MultiplayerLoopMode.UntilReceived,
            clientMessageType = MessageType.AUTH_request,
            serverMessageTypes =
            [
                MessageType.AUTH_response_Success, MessageType.AUTH_response_Error, MessageType.AUTH_response_LoginQueue
            ],
            sendMessageHandler = OnSendMessageHandler,
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = OnAuthTimeout,
        });
        mLoginQueueLoop = Loop(new()
        {
            clientMessageType = MessageType.PING_LoginQueue,
            serverMessageTypes =
            [
                MessageType.AUTH_response_Success, MessageType.AUTH_response_Error,
                MessageType.AUTH_response_LoginQueue, MessageType.HUB_response_LoginQueue
            ],
            sendMessageHandler = OnSendMessageHandler,
            receivedMessageHandler = OnReceivedMessageHandler,
            timeoutHandler = OnAuthTimeout,
        });
    }

    public bool hasPlayerLoggedToServers { get; private set; }

    /// <summary>
    /// Whether the game should log in again because the server asks for it. After it has
    /// returned true, this returns false for some seconds, because such requests may be forged.
    /// </summary>
    public bool TryBeginRelogin()
    {
        if (mIsLoggingIn || Clock.RealTime - mLastReloginTime < MinSecondsBetweenRelogins) return false;
        mLastReloginTime = Clock.RealTime;
        return true;
    }

    public void Login(Action<RSPAuthSuccessStatus> onSuccess, Action<ServerLoginErrorStatus> onError,
        Action<bool, int> onQueueUpdate, bool isReconnecting)
    {
        if (mIsLoggingIn)
        {
            Debug.LogWarning("ServerLoginManager -> Login is already in progress !");
            onError(ServerLoginErrorStatus.LoginInProgress);
            return;
        }
        mIsLoggingIn = true;
        mServerAuthSuccessHandler = onSuccess;
        mServerAuthErrorHandler = onError;
        mServerQueueHandler = onQueueUpdate;
        mPreviousEncryptionKey = Network.security.GetAuthCode();
        if (isReconnecting) Network.security.RegenerateAuthCredentials();
        mIsPlayerInLoginQueue = hasPlayerLoggedToServers = false;
        mLoginLoop.settings.timeoutMessageMaxCounter = isReconnecting ? maxRetriesReconnecting : maxRetriesLogin;
        mLoginLoop.Start();
    }

    public void Stop()
    {
        StopMessageLoops();
        mIsPlayerInLoginQueue = mIsLoggingIn = false;
        mServerAuthSuccessHandler = null;
        mServerAuthErrorHandler = null;
        mServerQueueHandler = null;
    }

    public void SetPlayerToReauth() => hasPlayerLoggedToServers = false;

    public void OnRestartGame()
    {
        Stop();
        hasPlayerLoggedToServers = false;
    }

    private bool OnSendMessageHandler(MessageType inType)
    {
        if (inType == MessageType.PING_LoginQueue)
            Network.SendMessage(inType, Network.statusManager.GetNewPingMessage());
        else
            Network.SendAuthRequest(new()
            {
                authCode = Network.security.GetAuthCode(),
                playfabSessionID = Client.data.mPlayfabSesionID,
                playfabID = Client.data.mPlayfabPlayerID,
            });
        return true;
    }

    private bool OnReceivedMessageHandler(NetworkPacket inPacket, MessageType inType)
    {
        if (!mIsLoggingIn) return true;
        switch (inType)
        {
            case MessageType.HUB_response_LoginQueue:
                if (mIsPlayerInLoginQueue)
                    mServerQueueHandler?.Invoke(true, inPacket.ReadBody<RSPLoginQueue>().queuePosition);
                break;
            case MessageType.AUTH_response_Success:
                var success = inPacket.ReadBody<RSPAuthRequestSuccess>();
                hasPlayerLoggedToServers = Network.security.VerifyAuthCode(success.verificationCode);
                LeaveQueue();
                if (!hasPlayerLoggedToServers)
                    Fail(ServerLoginErrorStatus.InvalidServerVerificationCode);
                else
                {
                    Client.data.SetSessionID(success.playerSessionID);
                    Debug.Log($"[Auth Request Response] - {success.response}");
                    End(mServerAuthSuccessHandler, success.response);
                }
                break;
            case MessageType.AUTH_response_Error:
                hasPlayerLoggedToServers = false;
                LeaveQueue();
                Fail((ServerLoginErrorStatus)inPacket.ReadBody<RSPAuthRequestError>().response);
                break;
            case MessageType.AUTH_response_LoginQueue:
                EnterQueue(inPacket.ReadBody<RSPAuthRequestQueue>());
                break;
        }
        return true;
    }

    private void EnterQueue(RSPAuthRequestQueue place)
    {
        if (!Network.security.VerifyAuthCode(place.verificationCode))
            Fail(ServerLoginErrorStatus.InvalidServerVerificationCode);
        else if (Client.data.mIsReconnectingToRace)
            Fail(ServerLoginErrorStatus.ServiceUnavailable);
        else
        {
            Client.data.SetLoginQueueSessionTicket(place.sessionTicket);
            mIsPlayerInLoginQueue = true;
            mServerQueueHandler?.Invoke(true, place.queuePosition);
            mLoginLoop.Stop();
            mLoginQueueLoop.Start();
        }
    }

    private void LeaveQueue()
    {
        if (!mIsPlayerInLoginQueue) return;
        mIsPlayerInLoginQueue = false;
        mServerQueueHandler?.Invoke(false, 0);
    }

    private void OnAuthTimeout() => Fail(ServerLoginErrorStatus.TimedOut);

    private void Fail(ServerLoginErrorStatus status)
    {
        Debug.Log($"[Auth Request Response Error] - {status}");
        // The login failed, so use the previous key again. If the server still knows the player by that
        // key, it ignores all messages with the new one, and doesn't even ask him to log in again.
        Network.security.SetEncryptionKey(mPreviousEncryptionKey);
        End(mServerAuthErrorHandler, status);
    }

    /// <summary>
    /// Ends the login before it calls <paramref name="then"/>, because the callback may start the next login.
    /// </summary>
    private void End<T>(Action<T>? then, T status)
    {
        Stop();
        then?.Invoke(status);
    }
}
