using System.Net;
using System.Net.Sockets;
using Career;

/// <summary>Finds the player's match server and sees whether it answers. The backend knows which one it is.</summary>
public sealed class MultiplayerNetworkResolver(MultiplayerClient client)
{
    private const int iterationsNumber = 3;
    private const float sendIntervalSec = 2;

    private Action? mSuccessHandler, mTimeoutHandler;
    private MultiplayerMessageLoop? mLoop;
    private IPAddress? mLastIPServerUsed;
    private int mRun;

    public bool isRunning => mSuccessHandler != null;

    public void Run(Action inSuccess, Action inTimeout)
    {
        if (isRunning) return;
        (mSuccessHandler, mTimeoutHandler) = (inSuccess, inTimeout);
        var run = ++mRun;
        // The room's code has named its server.
        if (client.data.mGameMode == GameModes.PlayWithFriends && client.playWithFriends.loginManager.TargetServer is { } room)
        {
            if (client.network.security.SetCertificate(room.certificate)) Resolve(run, new() { ServerDns = Socket.OSSupportsIPv4 ? room.ipv4Address : room.ipv6Address });
            else Finish(false);
            return;
        }
        PlayFabUtils.Ask(new GetTitleDataRequest(["VersionData"]), reply =>
        {
            if (run != mRun) return;
            var versions = reply.Data.TryGetValue("VersionData", out var text) ? Json.Read<Dictionary<string, VersionData?>>(text) : [];
            if (versions.GetValueOrDefault(PlayFabUtils.GetClientFullVersion()) is { ServerDns.Length: > 0 } server && client.network.security.SetCertificate(server.ServerCertificate))
                Resolve(run, server);
            else Finish(false);
        }, _ =>
        {
            if (run == mRun) Finish(false);
        });
    }

    /// <summary>Looking a name up can take seconds, so nobody waits for it.</summary>
    private void Resolve(int run, VersionData server)
    {
        if (IPAddress.TryParse(server.ServerDns, out var address)) Probe(address);
        else new Thread(() =>
        {
            var found = Look(server);
            lock (this) mFound = (run, found);
        })
        { Name = "NetworkResolver", IsBackground = true }.Start();
    }

    private (int Run, IPAddress? Address)? mFound;

    private static IPAddress? Look(VersionData server)
    {
        // The newer kind of address only where there is no other.
        var family = Socket.OSSupportsIPv4 ? AddressFamily.InterNetwork : AddressFamily.InterNetworkV6;
        try
        {
            return Array.FindLast(Dns.GetHostAddresses(server.ServerDns), address => address.AddressFamily == family && !address.IsIPv6LinkLocal) ?? Fallback();
        }
        catch (Exception error) when (error is SocketException or ArgumentException)
        {
            return Fallback();
        }

        IPAddress? Fallback() => server.FallbackClusterName != ""
            && IPAddress.TryParse(family == AddressFamily.InterNetwork ? server.FallbackClusterIpv4 : server.FallbackClusterIpv6, out var address) ? address : null;
    }

    private void Probe(IPAddress? address)
    {
        if (address == null)
        {
            Finish(false);
            return;
        }
        // Another server knows nothing of the player.
        if (!address.Equals(mLastIPServerUsed)) client.managers.serverLoginManager.SetPlayerToReauth();
        mLastIPServerUsed = address;
        client.network.SetTarget(address);
        var sent = 0;
        mLoop = new(new()
        {
            mode = MultiplayerLoopMode.UntilReceived, clientMessageType = MessageType.SERVICE_status, serverMessageTypes = [MessageType.SERVICE_response_status],
            sendMessageIntervalSeconds = sendIntervalSec, timeoutMessageMaxCounter = 0, timeoutMaxTimeSec = iterationsNumber * sendIntervalSec + 1,
            sendMessageHandler = _ => sent++ < iterationsNumber && client.network.SendServiceHealthMessage(),
            receivedMessageHandler = (packet, _) =>
            {
                Finish(packet.ReadBody<RSPHealthPacket>().response == 0);
                return true;
            },
            timeoutHandler = () => Finish(false),
        });
        mLoop.Start();
    }

    private void Finish(bool isThere)
    {
        mLoop?.Stop();
        var then = isThere ? mSuccessHandler : mTimeoutHandler;
        (mLoop, mSuccessHandler, mTimeoutHandler) = (null, null, null);
        then?.Invoke();
    }

    public void Stop()
    {
        mRun++;
        (mLoop, mSuccessHandler, mTimeoutHandler) = (null, null, null);
    }

    public void OnUpdate()
    {
        (int Run, IPAddress? Address)? found;
        lock (this) (found, mFound) = (mFound, null);
        if (found is { } answer && answer.Run == mRun) Probe(answer.Address);
        mLoop?.OnUpdate(Clock.RealDelta);
    }

    public void OnMessageReceived(NetworkPacket inPacket) => mLoop?.OnMessageReceived(inPacket);
}
