using Career;

/// <summary>
/// Another way to prove who somebody is, beside this machine. A career in the game's own folder needs none: whoever has the
/// folder has the career.
/// </summary>
public class SignInService
{
    public static SignInService Current
    {
        get => Services.Current.SignIn;
        set => Services.Current.SignIn = value;
    }

    public virtual bool IsAvailable => false;

    /// <summary>Whether a first start asks who is there.</summary>
    public virtual bool OffersChoice => IsAvailable;

    /// <summary>Nothing that this machine has opens a career there.</summary>
    public bool IsNewHere { get; set; }

    /// <summary>A token opens the career this once: from then on the machine itself does.</summary>
    public virtual bool OpensOnce => false;
    public virtual string Title => Texts.FriendsAccount;
    public virtual string Name => Texts.WithFriendsAccount;
    public virtual string Failure => Texts.FriendsSignInFailed;
    public virtual bool IsLoggedIn => false;
    public virtual void Update() { }

    /// <summary>Answers with a token, or with none when the player changed his mind; the last action hears of a failure.</summary>
    public virtual void LogIn(Action<string?> onDone, Action<string> onFail) => onFail("not available");
    public virtual void LogOut() { }

    /// <summary>A fresh token of whoever is logged in; none when he has to log in again.</summary>
    public virtual void Refresh(Action<string?> onToken) => onToken(null);

    /// <summary>Gives the player something that opens his career elsewhere.</summary>
    /// <returns>Whether there is such a thing; otherwise the career is tied to the account that is logged in to.</returns>
    public virtual bool Secure(Action onDone) => false;
}

public sealed partial class PlayFabAccountManager
{
    private Action? mOnLinkedFailed, mOnLoginCancelled;

    /// <summary>The player has come to, or gone from, the account that he shares with friends.</summary>
    public Action? onFacebookConnected, onFacebookDisconnected;

    /// <summary>Whether the player has a choice between ways to log in at all.</summary>
    public static bool HasLoginChoice => SignInService.Current.OffersChoice;

    public SecureAccountType GetSecureAccountType() =>
        SignInService.Current.IsLoggedIn || mPlayfabLoginData is { Payload.Profile.Secured: true } ? SecureAccountType.FACEBOOK : SecureAccountType.NONE;
    public bool IsAccountSecured() => GetSecureAccountType() != SecureAccountType.NONE;

    public void LoginOrCreateFacebookAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail, Action? inOnCancel = null) =>
        LogInThrough(inOnSuccessHandler, true, inOnFail, inOnCancel);

    public void RecoverFacebookAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail, Action? inOnCancel = null) =>
        LogInThrough(inOnSuccessHandler, false, inOnFail, inOnCancel);

    public void LoginOrCreateSignInWithAppleAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail, Action? inOnCancel = null) =>
        LogInThrough(inOnSuccessHandler, true, inOnFail, inOnCancel);

    public void RecoverSignInWithAppleAccount(PlayFabLoginHandler inOnSuccessHandler, Action? inOnFail, Action? inOnCancel = null) =>
        LogInThrough(inOnSuccessHandler, false, inOnFail, inOnCancel);

    private void LogInThrough(PlayFabLoginHandler handler, bool create, Action? fail, Action? cancel)
    {
        mOnLinkedFailed = fail;
        mOnLoginCancelled = cancel ?? fail;
        SignInService.Current.LogIn(token =>
        {
            if (string.IsNullOrEmpty(token))
            {
                OnLoginCancelled();
                return;
            }
            PlayFabUtils.FlushQueuedRequests();
            mLoginHandler = SignInService.Current.OpensOnce ? response => Stay(response, handler) : handler;
            LoginWith(token, create, error =>
            {
                Debug.LogWarning($"Sign-in failed: {error.Message}");
                SignInService.Current.LogOut();
                if (error.Code == BackendErrorCode.AccountNotFound)
                {
                    End(ref mOnLinkedFailed);
                    return;
                }
                // There may well be a team behind it.
                OnLoginCancelled();
                GenericConfirmationDialogBox.Tell(Texts.SignInFailedTitle, StorageWords.Of(error.Code) ?? Texts.LoginFailed, Texts.Ok);
            });
            TalkingToPlayfabDialogBox.ShowWhile(() => mLoginHandler != null);
        }, reason =>
        {
            Debug.Log($"Sign-in failed: {reason}");
            End(ref mOnLinkedFailed);
        });
    }

    /// <summary>From now on this machine opens the career there, in place of the one that it had.</summary>
    private static void Stay(PlayerLoginResponse response, PlayFabLoginHandler handler) =>
        PlayFabUtils.Ask(new LinkIdentityRequest(PlayFabUtils.GetUniqueDeviceID(), Moves: true), _ => handler(response), error =>
        {
            // The next start opens what this machine had.
            PlayFabUtils.LogPlayFabError(error);
            App.instance.RestartGame(false, true);
        }, waits: true);

    private void OnLoginCancelled() => End(ref mOnLoginCancelled);

    private void End(ref Action? continuation)
    {
        var next = continuation;
        mLoginHandler = null;
        mOnLinkedFailed = mOnLoginCancelled = null;
        next?.Invoke();
    }

    // ---- Tying the career to another account ----

    public void LinkAccountWithFacebook(Action<bool>? inOnSuccess, Action? inOnFail, Action? inOnCancel = null) =>
        Link(inOnSuccess, inOnFail, inOnCancel, OnLinkRefused);

    public void LinkAccountWithSignInWithApple(Action<bool>? inOnSuccess, Action? inOnFail, Action? inOnCancel = null) =>
        LinkAccountWithFacebook(inOnSuccess, inOnFail, inOnCancel);

    /// <summary>When another career hangs on that account already, this machine goes on with that one.</summary>
    public void LinkOrRecoverAccountWithFacebook(Action<bool>? inOnSuccess, Action? inOnFail, Action? inOnCancel = null) =>
        Link(inOnSuccess, inOnFail, inOnCancel, () => RecoverFacebookAccount(_ => inOnSuccess?.Invoke(true), inOnFail, inOnCancel));

    /// <summary>From then on the account alone opens the career, on any machine.</summary>
    private void Link(Action<bool>? success, Action? fail, Action? cancel, Action onTaken)
    {
        mOnLinkedFailed = fail;
        mOnLoginCancelled = cancel ?? fail;
        if (SignInService.Current.Secure(Linked)) return;
        if (SignInService.Current.IsLoggedIn)
        {
            OnLoginCancelled();
            return;
        }
        SignInService.Current.LogIn(token =>
        {
            if (string.IsNullOrEmpty(token)) OnLoginCancelled();
            else PlayFabUtils.Ask(new LinkIdentityRequest(token),
                // Should this machine still open the career by itself as well, the link holds all the same.
                _ => PlayFabUtils.Ask(new UnlinkIdentityRequest(PlayFabUtils.GetUniqueDeviceID()), _ => Linked(), _ => Linked(), waits: true),
                error =>
                {
                    if (error.Code == BackendErrorCode.LinkedElsewhere) onTaken();
                    else OnLinkRefused();
                }, waits: true);
        }, reason =>
        {
            Debug.Log($"Sign-in failed: {reason}");
            End(ref mOnLinkedFailed);
        });

        void Linked()
        {
            mOnLinkedFailed = mOnLoginCancelled = null;
            success?.Invoke(true);
        }
    }

    private void OnLinkRefused()
    {
        SignInService.Current.LogOut();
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
        if (SignInService.Current.OpensOnce) PlayFabUtils.Ask(new UnlinkIdentityRequest(PlayFabUtils.GetUniqueDeviceID()), _ => Leave(), waits: true);
        else Leave();
    }

    private void Leave()
    {
        SignInService.Current.LogOut();
        TallyhornManager.OnPlayerLogout();
        Reset();
        PlayFabUtils.ForgetSession();
        Preferences.SetInt(PreferenceKeys.ShowLoginButtons, 1);
        Preferences.Save();
        App.instance.RestartGame(false, false);
    }
}

public sealed partial class Services
{
    public SignInService SignIn { get; set; } = new();
}
