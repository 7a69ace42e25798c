using Career;

/// <summary>
/// Takes the player from the menus into an online match, or back into the one from which he was disconnected.
/// </summary>
public sealed class MultiplayerMatchmakingState()
    : GameState(EGameState.MultiplayerMatchmaking, EGameStateGroup.Frontend)
{
    public enum MatchmakingStatus
    {
        None, ResolveServer, ServerLogin, Finished_Failed_Frontend, Finished_Success_JoinQueue, Finished_CancelQueue
    }

    private const float FailureDisplaySeconds = 3, OpponentDisplaySeconds = 1.5f;

    private MatchmakingStatus mMatchmakingStatus;
    private float mErrorTimer, mOpponentDisplaySecondsLeft;

    private static MultiplayerClient Client => MultiplayerClient.instance;
    private static MultiplayerManagers Managers => Client.managers;
    private static bool IsReconnecting => Client.data.mIsReconnectingToRace;

    public override ScreenChange GetFirstScreenForState() =>
        IsReconnecting || PlayWithFriends.IsPlayerInLobby()
            ? ScreenChange.None
            : new(UIScreenType.MatchmakingScreen, 1);

    public override void OnEnter(bool fromSave)
    {
        base.OnEnter(fromSave);
        mOpponentDisplaySecondsLeft = 0;
        Game.instance.championship.PrepareSimTeams();
        RaceLoader.instance.LoadRace(null);
        Client.StartData();
        // Request the cars' qualifying strength, which is shown when the player chooses tyres. Normally it is requested
        // after he has submitted his team, but after a restart of the game he doesn't submit it again.
        if (Game.instance.player.team is { Q1: 0 } team && (IsReconnecting || PlayWithFriends.IsPlayerInLobby()))
            team.SetRaceStatsPlayFab();
        if (PlayWithFriends.IsPlayerInLobby())
            Managers.queueManager.SetState(MPManagerQueueState.SkipQueue);
        else
        {
            // An earlier submission may still be running, for a lobby that
            // the player couldn't reach. It would make Run do nothing.
            Client.submission.Stop();
            Client.submission.Run(
                IsReconnecting
                    ? MultiplayerSubmission.State.PlayerLiveryQuery
                    : MultiplayerSubmission.State.DeckSubmission, () => EnterStatus(MatchmakingStatus.ResolveServer));
        }
    }

    public override void OnExit(GameState inNextState)
    {
        base.OnExit(inNextState);
        EnterStatus(MatchmakingStatus.None);
        Managers.queueManager.SetState(MPManagerQueueState.Iddle);
        StopConnectionCheck();
    }

    public override void Update()
    {
        base.Update();
        if (mOpponentDisplaySecondsLeft > 0 && (mOpponentDisplaySecondsLeft -= Clock.Delta) <= 0) GoToLoadResources();
        if (mMatchmakingStatus != MatchmakingStatus.Finished_Failed_Frontend
            || (mErrorTimer += Clock.Delta) < FailureDisplaySeconds)
            return;
        MatchPhaseState.ShowHomeScreen();
        EnterStatus(MatchmakingStatus.None);
    }

    /// <summary>
    /// Whether the player has cancelled the search or has left this state.
    /// Replies that arrive after that are ignored.
    /// </summary>
    private bool HasLeftSearch => mMatchmakingStatus == MatchmakingStatus.Finished_CancelQueue
        || Game.instance.stateManager.currentState != this;

    private void EnterStatus(MatchmakingStatus inStatus)
    {
        if (mMatchmakingStatus == inStatus || (HasLeftSearch && inStatus != MatchmakingStatus.None)) return;
        mMatchmakingStatus = inStatus;
        switch (inStatus)
        {
            case MatchmakingStatus.ResolveServer:
                Managers.resolver.Run(OnServerResolveSuccess,
                    () => ShowMatchMakingErrorWidget(MatchMakingError.ServerResolver_Timeout));
                break;
            case MatchmakingStatus.ServerLogin:
                // Stop an earlier login, which may still be running for a lobby that the player couldn't reach.
                Managers.serverLoginManager.Stop();
                Managers.serverLoginManager.Login(OnServerAuthSuccess, OnServerAuthError, OnServerQueueUpdate,
                    IsReconnecting);
                break;
            case MatchmakingStatus.Finished_Failed_Frontend:
                mErrorTimer = 0;
                break;
            case MatchmakingStatus.Finished_Success_JoinQueue:
                Managers.queueManager.SetState(MPManagerQueueState.JoinQueue);
                break;
            case MatchmakingStatus.Finished_CancelQueue:
                Game.instance.raceQueueManager.QueueRefundNotification(Texts.RaceFeeReturned);
                MultiplayerManager.GoToFrontend();
                break;
        }
    }

    /// <summary>Cancels the search for a match, whatever it is waiting for.</summary>
    public void Cancel()
    {
        if (mMatchmakingStatus == MatchmakingStatus.Finished_Success_JoinQueue)
            Managers.queueManager.SetState(MPManagerQueueState.CancelQueue);
        else
            EnterStatus(MatchmakingStatus.Finished_CancelQueue);
    }

    // ---- Logging in to the match server ----

    private void OnServerResolveSuccess() =>
        EnterStatus(Managers.serverLoginManager.hasPlayerLoggedToServers
            ? MatchmakingStatus.Finished_Success_JoinQueue
            : MatchmakingStatus.ServerLogin);

    private void OnServerAuthSuccess(RSPAuthSuccessStatus inStatus)
    {
        if (inStatus != RSPAuthSuccessStatus.Successfull)
            PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([PlayerDataKeys.ChampionshipRaceDataKey.Name]),
                OnChampionshipRaceDataResult);
        // If the player wanted to return to a race, take him to the home screen, because that race is over.
        else
            EnterStatus(IsReconnecting
                ? MatchmakingStatus.Finished_Failed_Frontend
                : MatchmakingStatus.Finished_Success_JoinQueue);
    }

    /// <summary>Reads which race the player is returning to.</summary>
    private void OnChampionshipRaceDataResult(ConfigOrPlayerDataReply reply)
    {
        try
        {
            var race = Json.Read<LastEnteredRace>(reply.Data[PlayerDataKeys.ChampionshipRaceDataKey.Name]);
            if (race.GameMode < 0) throw new KeyNotFoundException("It doesn't say which kind of race it was.");
            var progress = Game.instance.player.playerChampionshipData;
            progress.raceIndex = race.RaceIndex;
            Client.data.SetGameMode((GameModes)race.GameMode);
            EnterStatus(MatchmakingStatus.Finished_Success_JoinQueue);
        }
        catch (Exception error) when (error is KeyNotFoundException or System.Text.Json.JsonException)
        {
            Debug.LogWarning(
                $"[Matchmaking state] {PlayerDataKeys.ChampionshipRaceDataKey.Name} can't be read: {error.Message}");
            EnterStatus(MatchmakingStatus.Finished_Failed_Frontend);
        }
    }

    private static void OnServerQueueUpdate(bool inQueue, int inQueuePosition)
    {
        if (!IsReconnecting) MatchmakingScreen.OnQueueUpdate(inQueue, inQueuePosition);
    }

    private void OnServerAuthError(ServerLoginErrorStatus inStatus)
    {
        Debug.LogWarning($"Auth Request Response - {inStatus}");
        StopConnectionCheck();
        if (IsReconnecting)
            Client.reconnect.ResetNormalReconnectPlayerFlag(() =>
                EnterStatus(MatchmakingStatus.Finished_Failed_Frontend));
        else
            ShowMatchMakingErrorWidget(inStatus switch
            {
                ServerLoginErrorStatus.InvalidSessionID => MatchMakingError.AuthResponse_InvalidSessionID,
                ServerLoginErrorStatus.InternalServerError => MatchMakingError.AuthResponse_InternalServerError,
                ServerLoginErrorStatus.ServiceUnavailable => MatchMakingError.AuthResponse_ServerMaintenanceMode,
                ServerLoginErrorStatus.InvalidServerVerificationCode => MatchMakingError
                    .AuthResponse_InvalidServerVerificationCode,
                ServerLoginErrorStatus.TimedOut => MatchMakingError.Auth_TimeOut,
                _ => MatchMakingError.None,
            });
    }

    private static void ShowMatchMakingErrorWidget(MatchMakingError inError)
    {
        if (inError == MatchMakingError.None) return;
        if (UI?.currentScreen is MatchmakingScreen screen)
            screen.OnMatchMakingError(inError);
        // Notify the player that his race with friends won't begin. In other races, the message about his
        // refund tells him so, but a race with friends costs no fee, and there is nothing to refund.
        else if (inError == MatchMakingError.CancelQueue_InQueueError && PlayWithFriends.IsPlayerInLobby()
            && PlayWithFriends.instance.lobbyManager.dataManager.mState is GroupState.Queue or GroupState.InQueue)
        {
            Game.instance.raceQueueManager.QueueRefundNotification(Texts.RaceBrokenOff);
            MultiplayerManager.GoToFrontend();
        }
        else
            MatchPhaseState.ShowHomeScreen();
    }

    // ---- The queue ----

    public override void ProcessMessage(MultiplayerStageMSG inMessage)
    {
        base.ProcessMessage(inMessage);
        if (inMessage is not MultiplayerStageMSG_Queue_OnStatusChange message) return;
        if (message.status is MPManagerQueueStatus.inQueue or MPManagerQueueStatus.MatchInProgress)
            StartConnectionCheck();
        else
            StopConnectionCheck();
        mOpponentDisplaySecondsLeft = 0;
        switch (message.status)
        {
            case MPManagerQueueStatus.inMatch when UI?.currentScreen is MatchmakingScreen screen:
                // Show the page for a moment before the race is loaded. Matches are often found
                // at once, and the page would disappear before the player could read it.
                mOpponentDisplaySecondsLeft = OpponentDisplaySeconds;
                screen.RevealOpponentsGradually(OpponentDisplaySeconds);
                break;
            case MPManagerQueueStatus.inMatch:
                GoToLoadResources();
                break;
            case MPManagerQueueStatus.CancelQueue:
                EnterStatus(MatchmakingStatus.Finished_CancelQueue);
                break;
            case > MPManagerQueueStatus.CancelQueue:
                ShowMatchMakingErrorWidget(GetError(message.status));
                break;
        }
    }

    private static MatchMakingError GetError(MPManagerQueueStatus status) => status switch
    {
        MPManagerQueueStatus.InternalServer_Error => MatchMakingError.QueueResponse_InternalServerError,
        MPManagerQueueStatus.ServiceUnavailable_Error => MatchMakingError.QueueResponse_ServerMaintenanceMode,
        MPManagerQueueStatus.InvalidGameMode_Error => MatchMakingError.QueueResponse_InvalidGameMode,
        MPManagerQueueStatus.InvalidGameModeSettings_Error => MatchMakingError.QueueResponse_InvalidGameModeSettings,
        _ => Enum.Parse<MatchMakingError>(status.ToString()),
    };

    private static void GoToLoadResources()
    {
        if (App.instance.stateManager.currentState is LoadingAssetsState loadingState)
        {
            loadingState.SetWaitForMatchMakingState(false);
            loadingState.SetWaitForCircuitDetailsFromServer(false);
        }
        else
            MultiplayerGame.LoadMultiplayerRace();
    }
}
