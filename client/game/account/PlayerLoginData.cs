using Career;

/// <summary>
/// Tells the backend that the player has logged in, and stores its reply:
/// what has happened since his last visit, and what he can collect.
/// </summary>
public sealed class PlayerLoginData
{
    public LoginResponse? data { get; private set; }
    public bool isReady => data != null;

    public void OnLogin()
    {
        data = null;
        BackendClient.Send(
            server => server.Player_LoggedIn(new() { language = Localisation.currentLanguage.ToString() }),
            result => data = result);
    }
}
