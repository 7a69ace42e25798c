using System.Diagnostics;

/// <summary>
/// Measures how long frames take. The output also has, after the word "alone", an estimate
/// for a machine that does nothing else. On a busy machine, rely on that estimate.
/// </summary>
public sealed class FrameTimes
{
    private const double TargetFrameMilliseconds = 1000 / 30.0, MaxFrameMilliseconds = 100;

    private readonly List<double> _frameTimes = [], _cpuTimesPerFrame = [];
    private string _slowestFrameDetails = "";

    /// <summary>Whether 95 % of the frames took less than 1/30 of a second, and none took more than 1/10.</summary>
    public bool AreFramesFast =>
        At(_frameTimes, .95) < TargetFrameMilliseconds && At(_frameTimes, 1) < MaxFrameMilliseconds;

    /// <param name="playerAction">
    /// An action of the player, such as opening a page, that is
    /// measured together with this frame; null if there is none.
    /// </param>
    public void Step(GameWindow window, Action? playerAction = null)
    {
        var start = Stopwatch.GetTimestamp();
        var threadCpuMilliseconds = GetThreadCpuMilliseconds();
        var processCpuMilliseconds = Environment.CpuUsage.TotalTime.TotalMilliseconds;
        playerAction?.Invoke();
        window.Step(1 / 30f);
        var time = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        threadCpuMilliseconds = GetThreadCpuMilliseconds() - threadCpuMilliseconds;
        if (time > _frameTimes.DefaultIfEmpty().Max())
            _slowestFrameDetails =
                $"logic {window.LastLogicFrameMilliseconds:0}, scene {window.LastSceneDrawMilliseconds:0}, interface {window.LastInterfaceDrawMilliseconds:0}";
        _frameTimes.Add(time);
        _cpuTimesPerFrame.Add(threadCpuMilliseconds
            + Math.Max(0,
                Environment.CpuUsage.TotalTime.TotalMilliseconds - processCpuMilliseconds - threadCpuMilliseconds)
            / Environment.ProcessorCount);
    }

    public void Add(FrameTimes otherTimes)
    {
        _frameTimes.AddRange(otherTimes._frameTimes);
        _cpuTimesPerFrame.AddRange(otherTimes._cpuTimesPerFrame);
    }

    /// <summary>The processor time of this thread in milliseconds; 0 if the system doesn't report it.</summary>
    private static double GetThreadCpuMilliseconds()
    {
        const string file = "/proc/thread-self/schedstat";
        return File.Exists(file) ? long.Parse(File.ReadAllText(file).Split(' ')[0]) / 1e6 : 0;
    }

    private static double At(List<double> times, double share) =>
        times.Order().ElementAtOrDefault(Math.Min(times.Count - 1, (int)(times.Count * share)));

    private static string FormatTimes(List<double> times) =>
        $"{At(times, .5),5:0.0}, 95 of 100 below {At(times, .95),5:0.0}, slowest {At(times, 1),5:0.0}";

    public override string ToString() =>
        $"{FormatTimes(_frameTimes)}{(_slowestFrameDetails.Length > 0 ? $" ({_slowestFrameDetails})" : "")}; alone {FormatTimes(_cpuTimesPerFrame)}";
}
