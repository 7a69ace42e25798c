/*
 * Checks that the dedicated server keeps running and stops properly under conditions that an
 * ordinary run seldom meets. Two tests call the log and the health check directly; the third
 * starts the real program as a child process and sends it a signal.
 */
using System.Diagnostics;

namespace Tests;

public class DedicatedServerTests
{
    [Fact]
    public void A_full_disk_for_the_log_does_not_stop_the_service()
    {
        Assert.SkipUnless(File.Exists("/dev/full"), "Only Linux has a disk that is always full.");
        // Without a buffer here and with AutoFlush below, the write fails inside TryWrite and not
        // later, when the stream is closed.
        using var full = new FileStream("/dev/full", FileMode.Open, FileAccess.Write, FileShare.ReadWrite,
            bufferSize: 0);
        Assert.False(DedicatedServerLog.TryWrite(new StreamWriter(full) { AutoFlush = true }, "Nobody reads this."));
    }

    [Fact]
    public void A_clock_difference_is_reported_once_and_again_only_if_it_grows_considerably()
    {
        var healthCheck = new DedicatedServerHealthCheck(Path.GetTempPath(), null, new VLTShared.GameClock());
        var reportedMinutes = new List<int>();
        // 0.9 is too small to report, 2 is reported, 3 is too little growth, 5 is reported, and 0
        // resets the check, so that 2 is reported again.
        foreach (var minutes in new[] { 0.9, 2, 3, 5, 0, 2 })
            healthCheck.Check(text =>
            {
                if (text.Contains("clock")) reportedMinutes.Add((int)minutes);
            }, TimeSpan.FromMinutes(minutes));
        Assert.Equal([2, 5, 2], reportedMinutes);
    }

    [Fact]
    public void A_service_whose_terminal_is_closed_stops_in_the_same_way_as_with_Ctrl_C()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only Linux has this command \"env\".");
        var profile = Directory.CreateTempSubdirectory("terminal-");
        var program = Path.Combine(AppContext.BaseDirectory, "undercut.dll");
        // The service inherits how the tests react to the signal. If they run under nohup, they ignore it.
        using var service = Process.Start(new ProcessStartInfo("env",
                ["--default-signal=HUP", "dotnet", program, "--serve", "--port", "0", "--profile", profile.FullName])
            { RedirectStandardOutput = true })!;
        while (service.StandardOutput.ReadLine() is { } line && !line.Contains("Stop the server"))
        {
        }
        // Uses the shell's own "kill", because minimal systems have no program of that name.
        Process.Start("sh", ["-c", $"kill -HUP {service.Id}"]).WaitForExit();
        // Reads to the end before waiting, so that the service can't block on a full pipe. "env"
        // has replaced itself with dotnet, so the signal went to the service.
        Assert.Contains("Stopping.", service.StandardOutput.ReadToEnd());
        service.WaitForExit();
        Assert.Equal(0, service.ExitCode);
        profile.Delete(recursive: true);
    }
}
