using Harbrook.TallyhornEvents;

/// <summary>
/// Reports certain usage events a second time, each with a token by which the game's
/// operator can count them. The tokens are in <c>resources/Data/Attribution.json</c>.
/// Like all usage events, these are only sent with the player's consent.
/// </summary>
public static class AdjustManager
{
    /// <summary>The token of an event on each platform. Where the token is empty, the event isn't reported.</summary>
    public sealed record EventToken(string Windows = "", string MacOS = "", string Linux = "")
    {
        public string token => OperatingSystem.IsWindows() ? Windows : OperatingSystem.IsMacOS() ? MacOS : Linux;
    }

    public sealed record Settings(string AppToken, Dictionary<string, EventToken> EventTokens);

    public static void Start() => Start(Json.Read<Settings>(Content.LoadResource<string>("Data/Attribution")!));
    public static void Start(Settings settings) => Services.Current.AdjustManagerSettings = settings;

    /// <summary>
    /// Reports an event. Does nothing if the event's name is unknown or has no token on this platform.
    /// </summary>
    public static void LogEvent(string name)
    {
        if (Services.Current.AdjustManagerSettings is not { } settings
            || settings.EventTokens.GetValueOrDefault(name)?.token is not { Length: > 0 } token)
            return;
        TallyhornManager.QueueTallyhornEvent(() => new Attribution
        {
            // Tools and tests run without a window. Their events are marked, so that they don't count as players'.
            AppToken = settings.AppToken, Environment = Services.Current.HasGameWindow ? "production" : "sandbox",
            EventToken = token,
        });
    }
}

public sealed partial class Services
{
    internal AdjustManager.Settings? AdjustManagerSettings { get; set; }
}
