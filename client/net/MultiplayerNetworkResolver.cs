using System.Net;
using System.Net.Sockets;
using Backend;
using Career;

/// <summary>
/// Gets the address of the player's match server from the backend, and checks whether the server answers.
/// </summary>
public sealed class MultiplayerNetworkResolver(MultiplayerClient client)
{
    private const int iterationsNumber = 3;
    private const float sendIntervalSec = 2;

    private Action? mSuccessHandler, mTimeoutHandler;
    private MultiplayerMessageLoop? mLoop;
    private IPAddress? mLastIPServerUsed;
    private int mCurrentServerSearchID;
    private bool mHasRequestTimedOut;

    public bool isRunning => mSuccessHandler != null;

    /// <summary>
    /// Whether the game has tried to reach a match server, but none has replied since the game was started.
    /// </summary>
    public bool hasNoServerReplied => mHasRequestTimedOut && mLastIPServerUsed == null;

    public void Run(Action onSuccess, Action onTimeout)
    {
        if (isRunning) return;
        mSuccessHandler = onSuccess;
        mTimeoutHandler = onTimeout;
        var run = ++mCurrentServerSearchID;
        // Use the server that holds the player's room. It is already known from the room's code.
        if (client.data.mGameMode == GameModes.PlayWithFriends && client.playWithFriends.loginManager.TargetServer is
            { } friendsLobbyServer)
        {
            if (client.network.security.SetCertificate(friendsLobbyServer.certificate))
                ResolveAddress(run,
                    new()
                    {
                        ServerDns = Socket.OSSupportsIPv4
                            ? friendsLobbyServer.ipv4Address
                            : friendsLobbyServer.ipv6Address,
                        IsOnBackendMachine = friendsLobbyServer.IsOnBackendMachine
                    });
            else
                FinishSearch(false);
            return;
        }
        PlayFabUtils.SendRequest(new GetTitleDataRequest(["VersionData"]), reply =>
        {
            if (run != mCurrentServerSearchID) return;
            var settingsByGameVersion = reply.Data.TryGetValue("VersionData", out var text)
                ? Json.Read<Dictionary<string, VersionData?>>(text)
                : [];
            if (settingsByGameVersion.GetValueOrDefault(PlayFabUtils.GetClientFullVersion()) is
                    { ServerDns.Length: > 0 } server
                && client.network.security.SetCertificate(server.ServerCertificate))
                ResolveAddress(run, server);
            else
                FinishSearch(false);
        });
    }

    /// <summary>Looks up the server's address on another thread, because that can take seconds.</summary>
    private void ResolveAddress(int run, VersionData server)
    {
        if (IPAddress.TryParse(server.ServerDns, out var address) && IPAddress.IsLoopback(address))
        {
            ProbeServers([address]);
            return;
        }
        // If the match server runs on another machine than the backend, don't try the backend's address: the match
        // server there would answer instead, but it can't read a login that is encrypted for the other one.
        var backendHost = server.IsOnBackendMachine && Services.Current.Backend is RemoteBackend backend
            && backend.Host != server.ServerDns
                ? backend.Host
                : null;
        new Thread(() =>
            {
                // Also try the address of the backend. Many routers don't let
                // players reach a server in their own home by its public name.
                var addresses = LookUpAddresses(server.ServerDns, server)
                    .Concat(
                        backendHost == null ? [] : LookUpAddresses(backendHost, server).Where(IsLocalNetworkAddress))
                    .Distinct().ToArray();
                lock (this) mServerLookupResult = (run, addresses);
            })
            { Name = "NetworkResolver", IsBackground = true }.Start();
    }

    private (int Run, IPAddress[] Addresses)? mServerLookupResult;

    /// <summary>
    /// Finds the server's IPv4 address and its IPv6 address, so that the game can try both. A
    /// server in a home network can often be reached from outside by only one of the two.
    /// </summary>
    private static IPAddress[] LookUpAddresses(string name, VersionData server)
    {
        IPAddress[] resolvedAddresses = [];
        try
        {
            resolvedAddresses = Dns.GetHostAddresses(name);
        }
        catch (Exception error) when (error is SocketException or ArgumentException)
        {
            // The name couldn't be looked up, so try the fallback addresses.
        }
        return
        [
            .. new[]
            {
                Socket.OSSupportsIPv4 ? Best(AddressFamily.InterNetwork, server.FallbackClusterIpv4) : null,
                Socket.OSSupportsIPv6 ? Best(AddressFamily.InterNetworkV6, server.FallbackClusterIpv6) : null,
            }.OfType<IPAddress>()
        ];

        IPAddress? Best(AddressFamily family, string fallbackAddress) => Array.FindLast(resolvedAddresses,
                address => address.AddressFamily == family && !address.IsIPv6LinkLocal)
            ?? (server.FallbackClusterName != "" && IPAddress.TryParse(fallbackAddress, out var other) ? other : null);
    }

    private static bool IsLocalNetworkAddress(IPAddress address) => IPAddress.IsLoopback(address)
        || address.IsIPv6UniqueLocal
        || address.GetAddressBytes() is [10, _, _, _] or [172, >= 16 and < 32, _, _] or [192, 168, _, _];

    /// <summary>Asks the addresses in turn until one answers.</summary>
    private void ProbeServers(IPAddress[] addresses)
    {
        if (addresses.Length == 0)
        {
            FinishSearch(false);
            return;
        }
        var sentCount = 0;
        var max = iterationsNumber * addresses.Length;
        mLoop = new(new()
        {
            mode = MultiplayerLoopMode.UntilReceived, clientMessageType = MessageType.SERVICE_status,
            serverMessageTypes = [MessageType.SERVICE_response_status],
            sendMessageIntervalSeconds = sendIntervalSec, timeoutMessageMaxCounter = 0,
            timeoutMaxTimeSec = max * sendIntervalSec + 1,
            sendMessageHandler = _ =>
            {
                if (sentCount == max) return false;
                client.network.SetTarget(addresses[sentCount++ % addresses.Length], addresses[0]);
                return client.network.SendServiceHealthMessage();
            },
            receivedMessageHandler = (packet, _) =>
            {
                var address = addresses[(sentCount - 1) % addresses.Length];
                // If this isn't the server of the last match, the player
                // has to log in, because this server doesn't know him.
                if (!address.Equals(mLastIPServerUsed)) client.managers.serverLoginManager.SetPlayerToReauth();
                mLastIPServerUsed = address;
                FinishSearch(packet.ReadBody<RSPHealthPacket>().response == 0);
                return true;
            },
            timeoutHandler = () =>
            {
                mHasRequestTimedOut = true;
                FinishSearch(false);
            },
        });
        mLoop.Start();
    }

    private void FinishSearch(bool isServerFound)
    {
        mLoop?.Stop();
        var then = isServerFound ? mSuccessHandler : mTimeoutHandler;
        mLoop = null;
        mSuccessHandler = null;
        mTimeoutHandler = null;
        then?.Invoke();
    }

    public void Stop()
    {
        mCurrentServerSearchID++;
        mLoop = null;
        mSuccessHandler = null;
        mTimeoutHandler = null;
    }

    public void OnUpdate()
    {
        (int Run, IPAddress[] Addresses)? foundAddresses;
        lock (this)
        {
            foundAddresses = mServerLookupResult;
            mServerLookupResult = null;
        }
        if (foundAddresses is { } result && result.Run == mCurrentServerSearchID) ProbeServers(result.Addresses);
        mLoop?.OnUpdate(Clock.RealDelta);
    }

    public void OnMessageReceived(NetworkPacket inPacket) => mLoop?.OnMessageReceived(inPacket);
}
