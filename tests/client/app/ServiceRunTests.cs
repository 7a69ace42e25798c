/*
 * Checks that trouble around a service is reported and not thrown: a journal that cannot be
 * written, and a clock that differs from the others.
 */
namespace Tests;

public class ServiceRunTests
{
    [Fact]
    public void A_journal_on_a_full_disk_stops_no_service()
    {
        Assert.SkipUnless(File.Exists("/dev/full"), "Only Linux has a disk that is always full.");
        using var full = new FileStream("/dev/full", FileMode.Open, FileAccess.Write, FileShare.ReadWrite, bufferSize: 0);
        Assert.False(ServiceLog.Write(new StreamWriter(full) { AutoFlush = true }, "Nobody reads this."));
    }

    [Fact]
    public void A_clock_that_others_do_not_share_is_told_of_and_again_only_when_it_gets_worse()
    {
        var (check, told) = (new ServiceHealthCheck(Path.GetTempPath(), null, new VLTShared.GameClock()), new List<int>());
        // A difference of 0.9 minutes is not told, 2 is, 3 is too little worse to be told again,
        // and 5 is told. The 0 ends the episode, so the last 2 is told anew.
        foreach (var minutes in new[] { 0.9, 2, 3, 5, 0, 2 }) check.Look(text => { if (text.Contains("clock")) told.Add((int)minutes); }, TimeSpan.FromMinutes(minutes));
        Assert.Equal([2, 5, 2], told);
    }
}
