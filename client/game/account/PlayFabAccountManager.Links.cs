using Career;

/// <summary>
/// A way to open a career from another machine, for example with a recovery key. This base class offers none.
/// It is used for careers that are stored in the game's own folder: whoever has the folder can open the career.
/// </summary>
public class SignInMethod
{
    public static SignInMethod Current
    {
        get => Services.Current.SignIn;
        set => Services.Current.SignIn = value;
    }

    public virtual bool IsAvailable => false;

    /// <summary>Whether the first start asks the player how he wants to log in.</summary>
    public virtual bool IsOfferedAtFirstStart => IsAvailable;

    /// <summary>Whether the backend has no career for this machine's key.</summary>
    public bool IsDeviceUnknownToBackend { get; set; }

    /// <summary>
    /// Whether a token is needed only for the first login. From then on, the machine's own key opens the career.
    /// </summary>
    public virtual bool IsTokenOnlyForFirstLogin => false;
    public virtual string Title => Texts.FriendsAccount;
    public virtual string Name => Texts.WithFriendsAccount;
    public virtual string FailureText => Texts.FriendsSignInFailed;
    public virtual bool IsLoggedInToExternalAccount => false;
    public virtual void Update() { }

    /// <summary>
    /// Asks the player to log in. The first action gets a token, or null if
    /// the player cancelled; the second one gets the reason for a failure.
    /// </summary>
    public virtual void LogIn(Action<string?> onToken, Action<string> onFail) => onFail("not available");

    public virtual void LogOut() { }

    /// <summary>Gets a new token for the player who is logged in; null if he has to log in again.</summary>
    public virtual void Refresh(Action<string?> onToken) => onToken(null);

    /// <summary>Gives the player a key that opens his career on other machines.</summary>
    /// <returns>
    /// False if this way to sign in has no recovery keys. The career
    /// is then linked to an account, which opens it on other machines.
    /// </returns>
    public virtual bool CreateRecoveryKey(Action onDone) => false;
}

public sealed partial class PlayFabAccountManager
{
    private Action? mOnLinkedFailed, mOnLoginCancelled;

    /// <summary>
    /// Called when the player has logged in to an external account that opens his career, or has logged out of it.
    /// </summary>
    public Action? onFacebookConnected, onFacebookDisconnected;

    /// <summary>Whether the player can choose between several ways to log in.</summary>
    public static bool ShouldAskHowToLogIn => SignInMethod.Current.IsOfferedAtFirstStart;

    public SecureAccountType GetSecureAccountType() =>
        SignInMethod.Current.IsLoggedInToExternalAccount || mPlayfabLoginData is { Payload.Profile.Secured: true }
            ? SecureAccountType.FACEBOOK
            : SecureAccountType.NONE;

    public bool IsAccountSecured() => GetSecureAccountType() != SecureAccountType.NONE;

    public void LoginOrCreateFacebookAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail,
        Action? inOnCancel = null) =>
        LogInWithService(inOnSuccessHandler, true, inOnFail, inOnCancel);

    public void RecoverFacebookAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail,
        Action? inOnCancel = null) =>
        LogInWithService(inOnSuccessHandler, false, inOnFail, inOnCancel);

    public void LoginOrCreateSignInWithAppleAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail,
        Action? inOnCancel = null) =>
        LogInWithService(inOnSuccessHandler, true, inOnFail, inOnCancel);

    public void RecoverSignInWithAppleAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail,
        Action? inOnCancel = null) =>
        LogInWithService(inOnSuccessHandler, false, inOnFail, inOnCancel);

    private void LogInWithService(PlayFabLoginHandler handler, bool canCreateAccount, Action? onFail, Action? onCancel)
    {
        mOnLinkedFailed = onFail;
        mOnLoginCancelled = onCancel ?? onFail;
        SignInMethod.Current.LogIn(token =>
        {
            if (string.IsNullOrEmpty(token))
            {
                OnLoginCancelled();
                return;
            }
            PlayFabUtils.FlushQueuedRequests();
            mLoginHandler = SignInMethod.Current.IsTokenOnlyForFirstLogin
                ? response => LinkMachineToCareer(response, handler)
                : handler;
            SendLogin(token, canCreateAccount, error =>
            {
                Debug.LogWarning($"Sign-in failed: {error.Message}");
                SignInMethod.Current.LogOut();
                if (error.Code == BackendErrorCode.AccountNotFound)
                {
                    End(ref mOnLinkedFailed);
                    return;
                }
                // The login failed, but the account may have a career, so don't report that none was found.
                OnLoginCancelled();
                GenericConfirmationDialogBox.ShowMessage(Texts.SignInFailedTitle,
                    StorageProblemTexts.GetLoginProblemText(error) ?? StorageProblemTexts.GetLoginFailedText(error),
                    Texts.Ok);
            });
            TalkingToPlayfabDialogBox.ShowWhile(() => mLoginHandler != null);
        }, reason =>
        {
            Debug.Log($"Sign-in failed: {reason}");
            End(ref mOnLinkedFailed);
        });
    }

    /// <summary>
    /// Links this machine's key to the career that was just opened.
    /// The key no longer opens the machine's previous career.
    /// </summary>
    private static void LinkMachineToCareer(PlayerLoginResponse response, PlayFabLoginHandler handler) =>
        PlayFabUtils.SendRequest(new LinkIdentityRequest(PlayFabUtils.GetUniqueDeviceID(), Moves: true),
            _ => handler(response), error =>
            {
                // If linking fails, restart the game, which opens the career that this machine had before.
                PlayFabUtils.LogPlayFabError(error);
                App.instance.RestartGame(false, true);
            }, blocksInput: true);

    private void OnLoginCancelled() => End(ref mOnLoginCancelled);

    private void End(ref Action? callback)
    {
        var next = callback;
        mLoginHandler = null;
        mOnLinkedFailed = mOnLoginCancelled = null;
        next?.Invoke();
    }

    // ---- Linking the career to another account ----

    public void LinkAccountWithFacebook(Action<bool>? inOnSuccess, Action? inOnFail, Action? inOnCancel = null) =>
        LinkCareerToSignInMethod(inOnSuccess, inOnFail, inOnCancel, OnLinkRefusedByBackend);

    public void LinkAccountWithSignInWithApple(Action<bool>? inOnSuccess, Action? inOnFail,
        Action? inOnCancel = null) =>
        LinkAccountWithFacebook(inOnSuccess, inOnFail, inOnCancel);

    /// <summary>
    /// Links the career to an account. If the account already has another career, this machine switches to that one.
    /// </summary>
    public void LinkOrRecoverAccountWithFacebook(Action<bool>? inOnSuccess, Action? inOnFail,
        Action? inOnCancel = null) =>
        LinkCareerToSignInMethod(inOnSuccess, inOnFail, inOnCancel,
            () => RecoverFacebookAccount(_ => inOnSuccess?.Invoke(true), inOnFail, inOnCancel));

    /// <summary>
    /// Lets the player open his career on other machines. If the <see cref="SignInMethod"/> has recovery
    /// keys, the player gets one. Otherwise he logs in to an account, which is linked to the career. From
    /// then on, only this account opens the career, and no longer the key that is stored on this machine.
    /// </summary>
    private void LinkCareerToSignInMethod(Action<bool>? onSuccess, Action? onFail, Action? onCancel,
        Action onAccountHasOtherCareer)
    {
        mOnLinkedFailed = onFail;
        mOnLoginCancelled = onCancel ?? onFail;
        if (SignInMethod.Current.CreateRecoveryKey(OnLinked)) return;
        if (SignInMethod.Current.IsLoggedInToExternalAccount)
        {
            OnLoginCancelled();
            return;
        }
        SignInMethod.Current.LogIn(token =>
        {
            if (string.IsNullOrEmpty(token))
                OnLoginCancelled();
            else
                PlayFabUtils.SendRequest(new LinkIdentityRequest(token),
                    // The account now opens the career, so unlink this machine's key. If unlinking fails,
                    // ignore the error: the career can then be opened with the account and with the key.
                    _ => PlayFabUtils.SendRequest(new UnlinkIdentityRequest(PlayFabUtils.GetUniqueDeviceID()),
                        _ => OnLinked(), _ => OnLinked(), blocksInput: true),
                    error =>
                    {
                        if (error.Code == BackendErrorCode.IdentityLinkedElsewhere)
                            onAccountHasOtherCareer();
                        else
                            OnLinkRefusedByBackend();
                    }, blocksInput: true);
        }, reason =>
        {
            Debug.Log($"Sign-in failed: {reason}");
            End(ref mOnLinkedFailed);
        });

        void OnLinked()
        {
            mOnLinkedFailed = mOnLoginCancelled = null;
            onSuccess?.Invoke(true);
        }
    }

    private void OnLinkRefusedByBackend()
    {
        SignInMethod.Current.LogOut();
        End(ref mOnLinkedFailed);
    }

    public void LogOutFacebookAccount()
    {
        onFacebookDisconnected?.Invoke();
        LogOut();
    }

    public void LogOutSignInWithAppleAccount() => LogOut();

    private void LogOut()
    {
        // The request to unlink this machine's key goes out last. Its reply ends
        // the session, and changes that still waited then would be lost.
        PlayFabUtils.FlushQueuedRequests();
        PlayFabUtils.SendRequest(new UnlinkIdentityRequest(PlayFabUtils.GetUniqueDeviceID()), _ => EndSession(),
            blocksInput: true);
    }

    private void EndSession()
    {
        SignInMethod.Current.LogOut();
        TallyhornManager.OnPlayerLogout();
        Reset();
        PlayFabUtils.EndBackendSession();
        Preferences.SetInt(PreferenceKeys.ShowLoginButtons, 1);
        Preferences.Save();
        App.instance.RestartGame(false, false);
    }
}

public sealed partial class Services
{
    public SignInMethod SignIn { get; set; } = new();
}
