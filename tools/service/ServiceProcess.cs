using System.Diagnostics;
using System.Runtime.InteropServices;
using Backend;
using VLTShared;

namespace ServiceTool;

/// <summary>Runs a service in a separate process, so that a test can kill it, or run several at once.</summary>
public sealed class ServiceProcess : IDisposable
{
    /// <summary>The time at which the fast clocks start. It is the same for all services, so that their clocks agree.</summary>
    private static readonly DateTime Began = new GameClock().UtcNow;

    private readonly string[] _arguments;
    private Process _process;
    private bool _ended;

    public string Address { get; private set; }

    /// <param name="folder">The folder with the career file; empty if careers are kept in a database.</param>
    /// <param name="hurry">Whether the service's clock runs a thousand times as fast, for tests that can't wait for races to end.</param>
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

    /// <summary>Kills the service process without letting it finish anything.</summary>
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

    /// <summary>Prints only unexpected errors. A killed database that doesn't answer isn't one.</summary>
    private static void Log(string text)
    {
        if (text.Contains("unexpected error")) Console.Error.WriteLine(text);
    }

    /// <summary>Runs in the new process: opens the service, and serves until the process is stopped.</summary>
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
