using Harbrook.TallyhornEvents;

/// <summary>
/// Marks the usage events that whoever runs the game wants to tell apart, with a token of his own for each. Which there are
/// stands in <c>resources/Data/Attribution.json</c>. The marks go the way of all usage events, and so only after a yes.
/// </summary>
public static class AdjustManager
{
    /// <summary>The platforms have tokens of their own; where one has none the event isn't marked there.</summary>
    public sealed record EventToken(string Windows = "", string MacOS = "", string Linux = "")
    {
        public string token => OperatingSystem.IsWindows() ? Windows : OperatingSystem.IsMacOS() ? MacOS : Linux;
    }

    public sealed record Settings(string AppToken, Dictionary<string, EventToken> EventTokens);

    public static void Start() => Start(Json.Read<Settings>(Content.Resource<string>("Data/Attribution")!));
    public static void Start(Settings settings) => Services.Current.Attribution = settings;

    /// <summary>An unknown name, or one without a token here, is nothing.</summary>
    public static void LogEvent(string name)
    {
        if (Services.Current.Attribution is not { } settings || settings.EventTokens.GetValueOrDefault(name)?.token is not { Length: > 0 } token) return;
        TallyhornManager.QueueTallyhornEvent(() => new Attribution
        {
            // What tools and tests do is kept apart from what players do.
            AppToken = settings.AppToken, Environment = Services.Current.HasWindow ? "production" : "sandbox", EventToken = token,
        });
    }
}

public sealed partial class Services
{
    internal AdjustManager.Settings? Attribution { get; set; }
}
