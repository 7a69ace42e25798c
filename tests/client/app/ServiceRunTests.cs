namespace Tests;

public class ServiceRunTests
{
    [Fact]
    public void A_journal_on_a_full_disk_stops_no_service()
    {
        Assert.SkipUnless(File.Exists("/dev/full"), "Only Linux has a disk that is always full.");
        using var full = new FileStream("/dev/full", FileMode.Open, FileAccess.Write, FileShare.ReadWrite, bufferSize: 0);
        Assert.False(ServiceJournal.Write(new StreamWriter(full) { AutoFlush = true }, "Nobody reads this."));
    }
}
