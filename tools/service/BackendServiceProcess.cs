using System.Diagnostics;
using System.Runtime.InteropServices;
using Backend;
using VLTShared;

namespace ServiceTool;

/// <summary>Runs a service in a separate process, so that a test can kill it, or run several at once.</summary>
public sealed class BackendServiceProcess : IDisposable
{
    /// <summary>The time at which the accelerated clocks of all services start, so that these clocks agree.</summary>
    private static readonly DateTime AcceleratedClockStartTime = new GameClock().UtcNow;

    private readonly string[] _arguments;
    private Process _process;
    private bool _hasEnded;

    public string Address { get; private set; }

    /// <param name="careerFolder">The folder with the career file; empty if careers are kept in a database.</param>
    /// <param name="isClockAccelerated">
    /// Whether the service's clock runs a thousand times as fast, for tests that can't wait for races to end.
    /// </param>
    public BackendServiceProcess(string careerFolder, string? database = null, bool isClockAccelerated = false)
    {
        _arguments =
            ["host", careerFolder, database ?? "", isClockAccelerated ? $"{AcceleratedClockStartTime.Ticks}" : "", "0"];
        (_process, Address) = Start();
    }

    private (Process, string) Start()
    {
        var process =
            Process.Start(
                new ProcessStartInfo("dotnet", [typeof(BackendServiceProcess).Assembly.Location, .. _arguments])
                    { RedirectStandardInput = true, RedirectStandardOutput = true })!;
        var address = process.StandardOutput.ReadLine();
        if (address?.StartsWith("http") != true)
            throw new InvalidOperationException($"The service didn't start: {address}");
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
        if (!_hasEnded) Kill();
        _hasEnded = true;
    }

    /// <summary>
    /// Prints only unexpected errors. When the test has killed the database, errors about it are expected.
    /// </summary>
    private static void Log(string text)
    {
        if (text.Contains("unexpected error")) Console.Error.WriteLine(text);
    }

    /// <summary>
    /// Runs the service until its process is stopped. Called in the process
    /// that <see cref="Start"/> creates, not in the test itself.
    /// </summary>
    public static int Run(string careerFolder, string database, DateTime? clockStartTime, int port)
    {
        using var hasEnded = new ManualResetEventSlim();
        using var terminationSignal = PosixSignalRegistration.Create(PosixSignal.SIGTERM, signal =>
        {
            signal.Cancel = true;
            hasEnded.Set();
        });
        // The input ends with the test, even if the test is killed. Otherwise, the service would then run on for ever.
        _ = Task.Run(() =>
        {
            Console.In.ReadToEnd();
            hasEnded.Set();
        });
        var clock = new GameClock();
        try
        {
            using var server = new GameServer(new(careerFolder)
            {
                Clock = clock, Log = Log, OpenStorage = database == "" ? null : () => new PostgresStorage(database),
            });
            using var service = new BackendService(server, new ServiceOptions
            {
                Port = port, MaxNewAccountsPerMinute = int.MaxValue, MaxNewAccountsPerDay = int.MaxValue,
                MaxCallsPerSecondPerAddress = int.MaxValue, MaxCallsPerSecondPerPlayer = int.MaxValue,
            });
            Console.WriteLine(service.Address);
            var real = new GameClock();
            while (!hasEnded.Wait(TimeSpan.FromMilliseconds(20)))
                if (clockStartTime is { } startTime)
                    clock.ShiftTime(startTime + 1000 * (real.UtcNow - startTime) - clock.UtcNow);
            return 0;
        }
        catch (Exception error) when (error is StorageException or IOException)
        {
            Console.WriteLine(error.Message);
            return 3;
        }
    }
}
