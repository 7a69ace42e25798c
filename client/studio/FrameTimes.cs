using System.Diagnostics;

/// <summary>
/// Measures how long frames take. On a busy machine, the processor time
/// says more: "alone" is what a frame would take with all cores to itself.
/// </summary>
public sealed class FrameTimes
{
    private const double Limit = 1000 / 30.0, Longest = 100;

    private readonly List<double> _times = [], _alone = [];
    private string _reason = "";

    /// <summary>Whether 95 % of the frames took less than a thirtieth of a second, and none took more than a tenth.</summary>
    public bool AreFast => At(_times, .95) < Limit && At(_times, 1) < Longest;

    /// <param name="press">An action of the player whose time counts as part of this frame; null if he does nothing.</param>
    public void Step(GameWindow window, Action? press = null)
    {
        var (start, own, processor) = (Stopwatch.GetTimestamp(), OwnTime(), Environment.CpuUsage.TotalTime.TotalMilliseconds);
        press?.Invoke();
        window.Step(1 / 30f);
        var time = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        own = OwnTime() - own;
        if (time > _times.DefaultIfEmpty().Max()) _reason = $"logic {window.LogicTime:0}, scene {window.SceneTime:0}, interface {window.InterfaceTime:0}";
        _times.Add(time);
        _alone.Add(own + Math.Max(0, Environment.CpuUsage.TotalTime.TotalMilliseconds - processor - own) / Environment.ProcessorCount);
    }

    public void Add(FrameTimes others)
    {
        _times.AddRange(others._times);
        _alone.AddRange(others._alone);
    }

    /// <summary>The processor time of this thread in milliseconds; 0 if the system doesn't report it.</summary>
    private static double OwnTime()
    {
        const string file = "/proc/thread-self/schedstat";
        return File.Exists(file) ? long.Parse(File.ReadAllText(file).Split(' ')[0]) / 1e6 : 0;
    }

    private static double At(List<double> times, double share) => times.Order().ElementAtOrDefault(Math.Min(times.Count - 1, (int)(times.Count * share)));

    private static string Figures(List<double> times) => $"{At(times, .5),5:0.0}, 95 of 100 below {At(times, .95),5:0.0}, slowest {At(times, 1),5:0.0}";

    public override string ToString() => $"{Figures(_times)}{(_reason.Length > 0 ? $" ({_reason})" : "")}; alone {Figures(_alone)}";
}
