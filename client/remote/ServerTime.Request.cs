using Career;

public static partial class ServerTime
{
    /// <summary>Whether the backend has told its time since the last question.</summary>
    public static bool isReady => Services.Current.ServerTimeIsKnown;

    /// <summary>Measures once per start by how much the backend's clock is ahead.</summary>
    public static void GetServerTime()
    {
        Services.Current.ServerTimeIsKnown = false;
        var asked = Now;
        PlayFabUtils.Ask(new GetServerTimeRequest(), reply =>
        {
            Services.Current.ServerTimeIsKnown = true;
            Services.Current.ServerTimeOffset = reply.Time - asked;
        });
    }
}

public sealed partial class Services
{
    internal bool ServerTimeIsKnown { get; set; }
}
