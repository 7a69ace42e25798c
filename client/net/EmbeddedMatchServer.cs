using System.Net;
using System.Net.Sockets;
using Backend;
using MatchServer;

/// <summary>
/// The match server inside this game, which starts when a race needs it. Other games
/// on this machine can use it, too. If the game has a window, the server runs on
/// threads of its own. Otherwise the game runs a step of the server in each frame.
/// </summary>
public sealed class EmbeddedMatchServer : IDisposable
{
    private const int MaxAddressSearchAttempts = 20;

    private readonly MatchServer.MatchServer _server;
    private readonly SharedBackendHost? _backendHostForLocalProcesses;

    private EmbeddedMatchServer(MatchServer.MatchServer server, GameServer backend)
    {
        _server = server;
        if (World.Current.Options.SaveDataFolder is { } profile) _backendHostForLocalProcesses = new(backend, profile);
        if (!Services.Current.HasGameWindow) _backendHostForLocalProcesses?.WaitUntilOpen();
    }

    public IPAddress Address => _server.Address;
    public MessageRouter MessageRouter => _server.MessageRouter;

    /// <summary>
    /// Creates the server's key on another thread, because that takes some tenths
    /// of a second. Call before the first page that needs the server opens.
    /// </summary>
    public static void PrepareServerKey()
    {
        var run = Services.Current;
        if (!World.Current.HasWindow || run.Backend is not EmbeddedBackend) return;
        var now = run.Clock.GetUtcNow();
        run.MatchServerKeyPair = BackgroundWork.Start(() => new ServerKeyPair(null, now), first: true);
    }

    /// <summary>
    /// Starts the server, but only if the careers are kept in this
    /// game. Other games use the match server of their backend.
    /// </summary>
    public static void Open()
    {
        var run = Services.Current;
        if (run.EmbeddedMatchServer != null || run.Backend is not EmbeddedBackend backend) return;
        var key = run.MatchServerKeyPair?.GetAwaiter().GetResult();
        run.MatchServerKeyPair = null;
        try
        {
            run.EmbeddedMatchServer = new(StartOnThisMachine(address =>
            {
                var options = new MatchServerOptions(address, backend.Server.Matches, run.Clock)
                {
                    HostPlayerId = MultiplayerClient.instance.data.mPlayfabPlayerID,
                    HasManualClock = !run.HasGameWindow,
                    MatchThreadCount = 1,
                    Key = key,
                    Log = text => Debug.LogWarning(text),
                };
                return run.ConfigureMatchServer?.Invoke(options) ?? options;
            }), backend.Server);
        }
        catch (SocketException error)
        {
            Debug.LogWarning($"This game has no match server: {error.Message}");
        }
    }

    /// <summary>Starts a match server that can only be reached from this machine.</summary>
    /// <exception cref="SocketException">There is no free address.</exception>
    public static MatchServer.MatchServer StartOnThisMachine(Func<IPAddress, MatchServerOptions> options)
    {
        for (var attempt = 1;; attempt++)
        {
            try
            {
                return new(options(ChooseAddress(attempt == MaxAddressSearchAttempts)));
            }
            catch (SocketException) when (attempt < MaxAddressSearchAttempts)
            {
                // The address is in use, so try another one.
            }
        }
    }

    /// <summary>
    /// Returns a random loopback address, so that several games on one machine use different
    /// ones. The last try uses 127.0.0.1, because some systems have no other loopback address.
    /// </summary>
    private static IPAddress ChooseAddress(bool isLastTry) => isLastTry
        ? IPAddress.Loopback
        : new([127, (byte)Random.Next(1, 255), (byte)Random.Next(0, 255), (byte)Random.Next(1, 255)]);

#pragma warning disable RS0030 // Not the random numbers of the run: two runs with the same seed would take the same address.
    private static Random Random { get; } = new();
#pragma warning restore RS0030

    public void Step(float seconds)
    {
        if (!Services.Current.HasGameWindow) _server.Step(seconds);
    }

    public void Dispose()
    {
        _backendHostForLocalProcesses?.Dispose();
        _server.Dispose();
    }
}

public sealed partial class Services
{
    public EmbeddedMatchServer? EmbeddedMatchServer { get; set; }

    /// <summary>
    /// The task that creates the match server's key in the background. Null if
    /// it hasn't been started yet, or if the server has already received the key.
    /// </summary>
    public Task<ServerKeyPair>? MatchServerKeyPair { get; set; }

    /// <summary>
    /// Whether the game has a window. Without one, for example in
    /// tests, the game's time only advances when a frame is run.
    /// </summary>
    public bool HasGameWindow { get; init; }

    /// <summary>
    /// Whether frames take as long as they do for a player. Only then does a new page wait for its 3D pictures
    /// before it opens. In tests, frames can be so short that the page would have to wait for very many of them.
    /// </summary>
    public bool IsRunningInRealTime { get => field || HasGameWindow; set; }

    /// <summary>Whether a new team starts in the second series, with the tutorial completed.</summary>
    public bool ShouldNewTeamStartInSecondTier { get; init; }

    /// <summary>Changes the options of the match server before it starts, for example in tests.</summary>
    public Func<MatchServerOptions, MatchServerOptions>? ConfigureMatchServer { get; set; }
}
