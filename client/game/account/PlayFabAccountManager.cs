using Career;

/// <summary>The result of a login.</summary>
public sealed class PlayerLoginResponse
{
    public bool authSuccess;
    public LoginReply? result;
    public BackendError? error;
}

public enum SecureAccountType { NONE, FACEBOOK, SIGNINWITHAPPLE }

/// <summary>
/// Logs the player in, and passes the data in the reply to the managers that need it. The key
/// of this machine opens the account; <see cref="SignInMethod"/> adds other ways to sign in.
/// </summary>
public sealed partial class PlayFabAccountManager
{
    public delegate void PlayFabLoginHandler(PlayerLoginResponse inResponse);

    private readonly string mGameRunID = Guid.NewGuid().ToString("N");
    private PlayFabLoginHandler? mLoginHandler;
    private LoginReply? mPlayfabLoginData, mLoginDataOfGame;

    /// <summary>
    /// The version of the shop that an A/B test has assigned to this player; empty for the usual one.
    /// </summary>
    public string mStoreOverride { get; private set; } = "";

    public readonly AppleSigninManager signWithApple = new();

    public void OnStart() => signWithApple.OnStart();

    public void Update()
    {
        SignInMethod.Current.Update();
        signWithApple.OnUpdate();
    }

    public LoginReply? TryGetPlayfabLoginData() => mPlayfabLoginData;

    /// <summary>
    /// Whether the player has signed out, or has opened another career, since
    /// the running game was loaded. The game is then about to restart.
    /// </summary>
    public bool IsGameOfEarlierLogin => Game.IsActive() && mPlayfabLoginData != mLoginDataOfGame;

    // ---- Login ----

    /// <exception cref="ArgumentException">Another login is still under way.</exception>
    public void DoInitialLogin(PlayFabLoginHandler inHandler)
    {
        if (mLoginHandler != null)
            throw new ArgumentException("PlayFab Login is waiting for result from another Login Attempt");
        mPlayfabLoginData = null;
        mLoginHandler = inHandler;
        if (SignInMethod.Current.IsLoggedInToExternalAccount)
        {
            SignInMethod.Current.Refresh(token =>
            {
                if (string.IsNullOrEmpty(token))
                    ShowLoginChoice();
                else
                    SendLogin(token, canCreateAccount: false, OnLoginError);
            });
            return;
        }
        Debug.Log("Logging in with DeviceID");
        var signInMethod = SignInMethod.Current;
        SendLogin(PlayFabUtils.GetUniqueDeviceID(),
            signInMethod.IsDeviceUnknownToBackend || !signInMethod.IsTokenOnlyForFirstLogin, error =>
            {
                signInMethod.IsDeviceUnknownToBackend = error.Code == BackendErrorCode.AccountNotFound;
                if (signInMethod.IsDeviceUnknownToBackend)
                    ShowLoginChoice();
                else
                    OnLoginError(error);
            });
    }

    private void SendLogin(string identity, bool canCreateAccount, Action<BackendError> onError)
    {
        var handler = mLoginHandler;
        PlayFabUtils.SendRequest(
            new LoginRequest(identity, canCreateAccount, Services.Current.ShouldNewTeamStartInSecondTier,
                Services.Current.NewCareersStartWithTutorial, mGameRunID), reply =>
            {
                // Ignore the reply if the game was restarted in the meantime, and has begun another login.
                if (handler != mLoginHandler) return;
                if (SignInMethod.Current.IsLoggedInToExternalAccount) onFacebookConnected?.Invoke();
                CacheLoginResult(reply);
                ReturnToGame(new() { authSuccess = true, result = reply });
            }, error =>
            {
                if (handler == mLoginHandler) onError(error);
            });
    }

    private void CacheLoginResult(LoginReply result)
    {
        SignInMethod.Current.IsDeviceUnknownToBackend = false;
        if (Services.Current.Backend is Backend.RemoteBackend server)
            Preferences.SetText(PreferenceKeys.LastServer, server.Address);
        var data = MultiplayerClient.instance.data;
        data.SetPlayerName(result.Payload.Profile.DisplayName);
        data.SetPlayfabPlayerID(result.PlayerId);
        data.SetPlayfabSessionID(result.SessionTicket);
        data.SetPlayerEntityKey(result.EntityId, result.EntityType);
        mPlayfabLoginData = result;
        if (result.RestoredHours is { } hours)
            UIManager.instance.Run(RunningGame.ShowStorageNotice(() => StorageProblemTexts.GetLostDataText(hours),
                isCareerLost: hours < 0));
        mStoreOverride = result.ExperimentVariables.GetValueOrDefault("StoreOverride", "");
        TallyhornManager.OnPlayfabStart();
        CrashReport.AddNote("PlayFabID", result.PlayerId);
        Debug.Log($"[PlayFabAccountManager] Login - Playfab ID - {result.PlayerId}");
    }

    private void ReturnToGame(PlayerLoginResponse response)
    {
        var handler = mLoginHandler ?? throw new ArgumentException("OnLoginComplete - Handler is Null");
        mLoginHandler = null;
        handler(response);
    }

    private void OnLoginError(BackendError error)
    {
        PlayFabUtils.LogPlayFabError(error);
        Reset();
        PlayFabUtils.EndBackendSession();
        Preferences.SetInt(PreferenceKeys.ShowLoginButtons, 1);
        Preferences.Save();

        // If the backend has refused the login, tell the player why: for example, its disk is full.
        var text = StorageProblemTexts.GetLoginProblemText(error);
        UIManager.instance.TryShowDialogWhenReady(ShowLoginError, null, 60);

        void ShowLoginError()
        {
            // Don't show the error if the game was restarted in the
            // meantime, and another login is running or has succeeded.
            if (mLoginHandler == null && mPlayfabLoginData == null)
                UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()
                    ?.Show(text ?? StorageProblemTexts.GetLoginFailedText(error), standard: text != null, ReturnToLogin,
                        "");
        }
    }

    public void ReturnToLogin()
    {
        // Only one login at a time: another one may still be waiting for its reply.
        if (App.instance.isBootingUp && mLoginHandler == null)
            App.instance.stateManager.GetState<BootAppState>()?.GoToPlayFabLoginState();
    }

    public void ShowLoginChoice()
    {
        Reset();
        Preferences.SetInt(PreferenceKeys.ShowLoginButtons, 1);
        ReturnToLogin();
    }

    /// <summary>Cancels a login in progress, and forgets the data of the last one.</summary>
    public void Reset()
    {
        mLoginHandler = null;
        mPlayfabLoginData = null;
        mOnLinkedFailed = mOnLoginCancelled = null;
    }

    /// <summary>Passes the data from the login on to configuration, player data, statistics and inventory.</summary>
    public void LoadUserData()
    {
        mLoginDataOfGame = mPlayfabLoginData;
        if (mPlayfabLoginData is not { Payload: var payload }) return;
        var game = Game.instance;
        game.titleDataManager.LoadTitleData(payload.TitleData);
        game.userDataManager.LoadUserData(payload.ReadOnlyData, payload.ReadOnlyDataVersion);
        game.userStatisticsManager.LoadUserStatistics(payload.Statistics);
        game.inventoryManager.LoadInventoryData(payload.Inventory, payload.VirtualCurrency);
    }

    // ---- Experiments ----

    public string GetExperimentVariants() => string.Join(" | ", mPlayfabLoginData?.ExperimentVariants ?? []);

    public string GetExperimentVariables() =>
        string.Join(" | ",
            (mPlayfabLoginData?.ExperimentVariables ?? []).Select(variable => $"{variable.Key}:{variable.Value}"));
}
