using System.Diagnostics;
using System.Runtime.InteropServices;
using Backend;
using VLTShared;

namespace ServiceTool;

/// <summary>A service in a process of its own, so that it can be killed, and joined by others.</summary>
public sealed class ServiceProcess : IDisposable
{
    /// <summary>When the fast clocks began. All services count from here, so that their clocks agree as those of real services do.</summary>
    private static readonly DateTime Began = new GameClock().UtcNow;

    private readonly string[] _arguments;
    private Process _process;
    private bool _ended;

    public string Address { get; private set; }

    /// <param name="folder">Where the careers are kept; empty if they are in a database.</param>
    /// <param name="hurry">Lets the clock run a thousand times as fast, for callers who can't wait for their races.</param>
    public ServiceProcess(string folder, string? database = null, bool hurry = false)
    {
        _arguments = ["host", folder, database ?? "", hurry ? $"{Began.Ticks}" : "", "0"];
        (_process, Address) = Start();
    }

    private (Process, string) Start()
    {
        var process = Process.Start(new ProcessStartInfo("dotnet", [typeof(ServiceProcess).Assembly.Location, .. _arguments]) { RedirectStandardOutput = true })!;
        var address = process.StandardOutput.ReadLine();
        if (address?.StartsWith("http") != true) throw new InvalidOperationException($"The service didn't start: {address}");
        return (process, address);
    }

    /// <summary>Ends it in the middle of whatever it does.</summary>
    public void Kill()
    {
        _process.Kill();
        _process.WaitForExit();
        _process.Dispose();
    }

    public void Restart()
    {
        _arguments[^1] = $"{new Uri(Address).Port}";
        (_process, Address) = Start();
    }

    public void Dispose()
    {
        if (!_ended) Kill();
        _ended = true;
    }

    /// <summary>Prints real faults only: that a killed database doesn't answer is expected.</summary>
    private static void Log(string text)
    {
        if (text.Contains("unexpected error")) Console.Error.WriteLine(text);
    }

    /// <summary>What the new process does: serves until it is stopped.</summary>
    public static int Run(string folder, string database, DateTime? began, int port)
    {
        using var ended = new ManualResetEventSlim();
        using var terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, signal => { signal.Cancel = true; ended.Set(); });
        var clock = new GameClock();
        try
        {
            using var server = new GameServer(new(folder)
            {
                Clock = clock, Log = Log, Storage = database == "" ? null : () => new PostgresStorage(database),
            });
            using var service = new BackendService(server, new ServiceOptions
            {
                Port = port, NewAccountsPerMinute = int.MaxValue, NewAccountsPerDay = int.MaxValue, CallsPerAddress = int.MaxValue, CallsPerPlayer = int.MaxValue,
            });
            Console.WriteLine(service.Address);
            var real = new GameClock();
            while (!ended.Wait(TimeSpan.FromMilliseconds(20)))
                if (began is { } since) clock.Move(since + 1000 * (real.UtcNow - since) - clock.UtcNow);
            return 0;
        }
        catch (Exception problem) when (problem is StorageException or IOException)
        {
            Console.WriteLine(problem.Message);
            return 3;
        }
    }
}
