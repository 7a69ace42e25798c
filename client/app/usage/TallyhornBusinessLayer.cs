/*
 * Times sessions and races with stopwatches, and reports each stretch of play when the game is
 * paused or a race ends. Setup starts the sender and the first session; after that, OnAppPause has
 * to learn of each pause and return. A pause reports and resets the running timers, then stops the
 * sender. A return starts both again, under a new session ID if the break was long.
 */
using System.Diagnostics;

/// <summary>Is called whenever a usage event about the session or a race has to be sent.</summary>
public interface IPlaySessionReporter
{
    void ReportInitEvent();
    void ReportClientInitEvent();
    /// <summary>
    /// A race interrupted by a pause arrives in parts with the same ID: 90 s before the pause and
    /// 60 s after it give two calls.
    /// </summary>
    void ReportMatchEvent(Guid matchId, long seconds);
    void ReportSessionEvent(long seconds);
}

/// <summary>
/// Measures the length of the player's sessions and races. After a short
/// break the session goes on; after a longer one a new session begins.
/// </summary>
public sealed class TallyhornBusinessLayer(Tallyhorn eventSender, IPlaySessionReporter reporter)
{
    private const int MaxBreakWithinSessionMilliseconds = 120_000;

    private readonly Stopwatch sessionTimer = new(), backgroundTimer = new(), matchTimer = new();
    private Guid? currentMatchId;

    public void Setup()
    {
        eventSender.Start();
        StartNewSession();
    }

    private void StartNewSession()
    {
        // Set before the reports, because each event takes the ID at its creation.
        eventSender.SessionId = $"{Guid.NewGuid()}";
        reporter.ReportInitEvent();
        reporter.ReportClientInitEvent();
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
        if (matchTimer.IsRunning) reporter.ReportMatchEvent(currentMatchId!.Value, Seconds(matchTimer));
        reporter.ReportSessionEvent(session);
    }

    private static long Seconds(Stopwatch timer)
    {
        // Halves go to the even number: 2500 ms gives 2, and 3500 ms gives 4.
        var seconds = (long)Math.Round(timer.ElapsedMilliseconds / 1000.0);
        timer.Reset();
        return seconds;
    }

    public void OnAppPause(bool isPaused)
    {
        if (isPaused == backgroundTimer.IsRunning) return;
        if (isPaused)
        {
            backgroundTimer.Start();
            // Has to come before Stop, which writes the queued events to the file.
            EndMicroSession();
            eventSender.Stop();
            return;
        }
        eventSender.Start();
        var awayMilliseconds = backgroundTimer.ElapsedMilliseconds;
        backgroundTimer.Reset();
        if (awayMilliseconds > MaxBreakWithinSessionMilliseconds)
            StartNewSession();
        else
            StartNewMicroSession();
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
        reporter.ReportMatchEvent(currentMatchId!.Value, Seconds(matchTimer));
        currentMatchId = null;
    }
}
