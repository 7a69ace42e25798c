using Career;

/// <summary>Tells the backend that the player is here, and keeps what waits for him.</summary>
public sealed class PlayerLoginData
{
    public const string Player_LoggedIn = "Player_LoggedIn_2024.1.0";

    public LoginResponse? data { get; private set; }
    public bool isReady => data != null;

    public void OnLogin()
    {
        data = null;
        PlayFabUtils.ExecuteCloudScript(Player_LoggedIn, new SetLanguageRequest { language = Localisation.currentLanguage.ToString() },
            reply => data = PlayFabUtils.TryDeserializeCloudScriptResult<LoginResponse>(reply, out var result) ? result : null,
            PlayFabUtils.OnErrorCallback);
    }
}
