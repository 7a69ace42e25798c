/// <summary>The match server's clock, in seconds since 1970. It runs on by itself, and every answer of the server sets it.</summary>
public sealed class MultiplayerTime
{
    public static MultiplayerTime instance => MultiplayerClient.instance.time;

    public double time { get; private set; } = (Services.Current.Clock.UtcNow - DateTime.UnixEpoch).TotalSeconds;

    public void OnUpdate() => time += GameTimer.deltaTime;
    public void UpdateNetworkTime(double inMilliseconds) => time = inMilliseconds / 1000;
}
