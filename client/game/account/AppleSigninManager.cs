/// <summary>
/// Signs in with an Apple account. That isn't supported on
/// desktops, so every sign-in ends at once without a credential.
/// </summary>
public sealed class AppleSigninManager
{
    public static bool IsPlatformSupported => false;
    public bool IsReady => false;

    public void OnStart() { }
    public void OnUpdate() { }
    public void Login(Action<AppleSignInResponse> inAction) => inAction(new());
    public void QuickLogin(Action<AppleSignInResponse> inAction) => inAction(new());
}

/// <summary>The result of a sign-in with an Apple account.</summary>
public sealed class AppleSignInResponse
{
    /// <summary>Whether a sign-in was tried at all.</summary>
    public bool executedAuth;
    public byte[]? credential;

    public bool HasLoggedIn() => executedAuth && credential is { Length: > 0 };
    public string? TryGetIdentityToken() => HasLoggedIn() ? System.Text.Encoding.UTF8.GetString(credential!) : null;
}
