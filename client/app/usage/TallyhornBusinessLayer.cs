using System.Diagnostics;

/// <summary>Called when a usage event about the session or a race is due.</summary>
public interface IBusinessLayerDelegate
{
    void ReportInitEvent();
    void ReportClientInitEvent();
    void ReportMatchEvent(Guid match, long seconds);
    void ReportSessionEvent(long seconds);
}

/// <summary>
/// Measures the length of the player's sessions and races. After a short
/// break the session goes on; after a longer one a new session begins.
/// </summary>
public sealed class TallyhornBusinessLayer(Tallyhorn library, IBusinessLayerDelegate reports)
{
    private const int LongestBreak = 120_000;

    private readonly Stopwatch sessionTimer = new(), backgroundTimer = new(), matchTimer = new();
    private Guid? currentMatchId;

    public void Setup()
    {
        library.Start();
        StartNewSession();
    }

    private void StartNewSession()
    {
        library.SessionId = $"{Guid.NewGuid()}";
        reports.ReportInitEvent();
        reports.ReportClientInitEvent();
        StartNewMicroSession();
    }

    private void StartNewMicroSession()
    {
        sessionTimer.Start();
        if (currentMatchId != null) matchTimer.Start();
    }

    private void EndMicroSession()
    {
        var session = Seconds(sessionTimer);
        if (matchTimer.IsRunning) reports.ReportMatchEvent(currentMatchId!.Value, Seconds(matchTimer));
        reports.ReportSessionEvent(session);
    }

    private static long Seconds(Stopwatch timer)
    {
        var seconds = (long)Math.Round(timer.ElapsedMilliseconds / 1000.0);
        timer.Reset();
        return seconds;
    }

    public void OnPause(bool paused)
    {
        if (paused == backgroundTimer.IsRunning) return;
        if (paused)
        {
            backgroundTimer.Start();
            EndMicroSession();
            library.Stop();
            return;
        }
        library.Start();
        var away = backgroundTimer.ElapsedMilliseconds;
        backgroundTimer.Reset();
        if (away > LongestBreak) StartNewSession();
        else StartNewMicroSession();
    }

    public void OnMatchStart()
    {
        if (matchTimer.IsRunning) return;
        matchTimer.Start();
        currentMatchId = Guid.NewGuid();
    }

    public void OnMatchEnd()
    {
        if (!matchTimer.IsRunning) return;
        reports.ReportMatchEvent(currentMatchId!.Value, Seconds(matchTimer));
        currentMatchId = null;
    }
}
