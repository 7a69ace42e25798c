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
            // Much may pass before the answer, when the machine sleeps: what can be explained by waiting is no difference of the clocks.
            var (least, most) = (reply.Time - Now, reply.Time - asked);
            Services.Current.ServerTimeOffset = least > TimeSpan.Zero ? least : most < TimeSpan.Zero ? most : TimeSpan.Zero;
        });
    }
}

public sealed partial class Services
{
    internal bool ServerTimeIsKnown { get; set; }
}
