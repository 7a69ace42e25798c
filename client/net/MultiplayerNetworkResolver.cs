using System.Net;
using System.Net.Sockets;
using Backend;
using Career;

/// <summary>Gets the address of the player's match server from the backend, and checks whether the server answers.</summary>
public sealed class MultiplayerNetworkResolver(MultiplayerClient client)
{
    private const int iterationsNumber = 3;
    private const float sendIntervalSec = 2;

    private Action? mSuccessHandler, mTimeoutHandler;
    private MultiplayerMessageLoop? mLoop;
    private IPAddress? mLastIPServerUsed;
    private int mAttempt;
    private bool mHasAskedInVain;

    public bool isRunning => mSuccessHandler != null;

    /// <summary>Whether a server hasn't answered, and none has answered since the game was started.</summary>
    public bool isPortSilent => mHasAskedInVain && mLastIPServerUsed == null;

    public void Run(Action inSuccess, Action inTimeout)
    {
        if (isRunning) return;
        (mSuccessHandler, mTimeoutHandler) = (inSuccess, inTimeout);
        var run = ++mAttempt;
        // The server is already known from the room's code.
        if (client.data.mGameMode == GameModes.PlayWithFriends && client.playWithFriends.loginManager.TargetServer is { } room)
        {
            if (client.network.security.SetCertificate(room.certificate)) Resolve(run, new() { ServerDns = Socket.OSSupportsIPv4 ? room.ipv4Address : room.ipv6Address });
            else Finish(false);
            return;
        }
        PlayFabUtils.SendRequest(new GetTitleDataRequest(["VersionData"]), reply =>
        {
            if (run != mAttempt) return;
            var versions = reply.Data.TryGetValue("VersionData", out var text) ? Json.Read<Dictionary<string, VersionData?>>(text) : [];
            if (versions.GetValueOrDefault(PlayFabUtils.GetClientFullVersion()) is { ServerDns.Length: > 0 } server && client.network.security.SetCertificate(server.ServerCertificate))
                Resolve(run, server);
            else Finish(false);
        }, _ =>
        {
            if (run == mAttempt) Finish(false);
        });
    }

    /// <summary>Looks up the server's address on another thread, because that can take seconds.</summary>
    private void Resolve(int run, VersionData server)
    {
        if (IPAddress.TryParse(server.ServerDns, out var address) && IPAddress.IsLoopback(address))
        {
            Probe([address]);
            return;
        }
        var house = Services.Current.Backend is HttpBackend backend && backend.Host != server.ServerDns ? backend.Host : null;
        new Thread(() =>
        {
            // Many routers don't let players reach a server in their own home by its public name. They find it at the address of the backend.
            var found = LookUp(server.ServerDns, server).Concat(house == null ? [] : LookUp(house, server).Where(IsAtHome)).Distinct().ToArray();
            lock (this) mFound = (run, found);
        })
        { Name = "NetworkResolver", IsBackground = true }.Start();
    }

    private (int Run, IPAddress[] Addresses)? mFound;

    /// <summary>The server's addresses, IPv4 before IPv6: some home networks accept incoming connections only over one of them.</summary>
    private static IPAddress[] LookUp(string name, VersionData server)
    {
        IPAddress[] known = [];
        try
        {
            known = Dns.GetHostAddresses(name);
        }
        catch (Exception error) when (error is SocketException or ArgumentException)
        {
            // The name couldn't be looked up, so try the fallback addresses.
        }
        return [.. new[]
        {
            Socket.OSSupportsIPv4 ? Best(AddressFamily.InterNetwork, server.FallbackClusterIpv4) : null,
            Socket.OSSupportsIPv6 ? Best(AddressFamily.InterNetworkV6, server.FallbackClusterIpv6) : null,
        }.OfType<IPAddress>()];

        IPAddress? Best(AddressFamily family, string fallback) => Array.FindLast(known, address => address.AddressFamily == family && !address.IsIPv6LinkLocal)
            ?? (server.FallbackClusterName != "" && IPAddress.TryParse(fallback, out var other) ? other : null);
    }

    private static bool IsAtHome(IPAddress address) => IPAddress.IsLoopback(address) || address.IsIPv6UniqueLocal
        || address.GetAddressBytes() is [10, _, _, _] or [172, >= 16 and < 32, _, _] or [192, 168, _, _];

    /// <summary>Asks the addresses in turn until one answers.</summary>
    private void Probe(IPAddress[] addresses)
    {
        if (addresses.Length == 0)
        {
            Finish(false);
            return;
        }
        var (sent, max) = (0, iterationsNumber * addresses.Length);
        mLoop = new(new()
        {
            mode = MultiplayerLoopMode.UntilReceived, clientMessageType = MessageType.SERVICE_status, serverMessageTypes = [MessageType.SERVICE_response_status],
            sendMessageIntervalSeconds = sendIntervalSec, timeoutMessageMaxCounter = 0, timeoutMaxTimeSec = max * sendIntervalSec + 1,
            sendMessageHandler = _ =>
            {
                if (sent == max) return false;
                client.network.SetTarget(addresses[sent++ % addresses.Length], addresses[0]);
                return client.network.SendServiceHealthMessage();
            },
            receivedMessageHandler = (packet, _) =>
            {
                var address = addresses[(sent - 1) % addresses.Length];
                // Another server doesn't know the player, so he has to log in there.
                if (!address.Equals(mLastIPServerUsed)) client.managers.serverLoginManager.SetPlayerToReauth();
                mLastIPServerUsed = address;
                Finish(packet.ReadBody<RSPHealthPacket>().response == 0);
                return true;
            },
            timeoutHandler = () =>
            {
                mHasAskedInVain = true;
                Finish(false);
            },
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
        mAttempt++;
        (mLoop, mSuccessHandler, mTimeoutHandler) = (null, null, null);
    }

    public void OnUpdate()
    {
        (int Run, IPAddress[] Addresses)? found;
        lock (this) (found, mFound) = (mFound, null);
        if (found is { } answer && answer.Run == mAttempt) Probe(answer.Addresses);
        mLoop?.OnUpdate(Clock.RealDelta);
    }

    public void OnMessageReceived(NetworkPacket inPacket) => mLoop?.OnMessageReceived(inPacket);
}
