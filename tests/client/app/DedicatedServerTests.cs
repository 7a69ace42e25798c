namespace Tests;

public class DedicatedServerTests
{
    [Fact]
    public void A_full_disk_for_the_log_does_not_stop_the_service()
    {
        Assert.SkipUnless(File.Exists("/dev/full"), "Only Linux has a disk that is always full.");
        using var full = new FileStream("/dev/full", FileMode.Open, FileAccess.Write, FileShare.ReadWrite,
            bufferSize: 0);
        Assert.False(DedicatedServerLog.TryWrite(new StreamWriter(full) { AutoFlush = true }, "Nobody reads this."));
    }

    [Fact]
    public void A_clock_difference_is_reported_once_and_again_only_if_it_grows_considerably()
    {
        var healthCheck = new DedicatedServerHealthCheck(Path.GetTempPath(), null, new VLTShared.GameClock());
        var reportedMinutes = new List<int>();
        foreach (var minutes in new[] { 0.9, 2, 3, 5, 0, 2 })
            healthCheck.Check(text =>
            {
                if (text.Contains("clock")) reportedMinutes.Add((int)minutes);
            }, TimeSpan.FromMinutes(minutes));
        Assert.Equal([2, 5, 2], reportedMinutes);
    }
}
