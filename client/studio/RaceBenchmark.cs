using System.Diagnostics;

/// <summary>
/// How long frames take in the whole game. What lies between the stretches that are measured is computed, but not drawn.
/// On a machine that does other things too, the processor time says more: "alone" is what a frame would take with all cores
/// to itself.
/// </summary>
public sealed class RaceBenchmark
{
    private const double Limit = 1000 / 30.0, Longest = 100;
    private const int Laps = 6;

    private static readonly List<string> Usual = ["7", "Monaco"];

    private readonly GameRun _run;
    private readonly GameWindow _window;
    private readonly List<double> _all = [], _allAlone = [];

    private RaceBenchmark(GameRun run, GameWindow window) => (_run, _window) = (run, window);

    /// <returns>0 when nearly all frames were fast enough, none took long, and circuits left nothing behind.</returns>
    public static int Run(List<string> circuits)
    {
        var isFast = true;
        foreach (var circuit in circuits.Count > 0 ? circuits : Usual)
            foreach (var weather in new[] { QuickRaceWeather.Dry, QuickRaceWeather.Rain })
            {
                var profile = Directory.CreateTempSubdirectory("undercut");
                using (var run = new GameRun(new() { Profile = profile.FullName, Seed = 1 }))
                using (var window = GameWindow.Open(run.World, "Undercut", hidden: true))
                {
                    Console.WriteLine($"{circuit}, {weather}: ms a frame");
                    FilmClock.Start();
                    isFast &= new RaceBenchmark(run, window).Race(QuickRace.At(circuit, Laps, weather));
                }
                profile.Delete(recursive: true);
            }
        return isFast & RacePictures.WhatCircuitsLeave() < 40 ? 0 : 1;
    }

    /// <returns>Whether frames were fast enough.</returns>
    private bool Race(QuickRace race)
    {
        Pass(() => Stands(nameof(UIScreenType.HomeScreen)));
        Measure("home appears", 10);
        Measure("home screen", 60);
        _all.Clear();
        _allAlone.Clear();
        _run.RaceAtOnce(race);
        // What the pages before the race have drawn is ready in it.
        for (var i = 0; i < 9000 && !Stands(nameof(UIScreenType.SessionHUD)); i++) _window.Step(1 / 30f);
        Measure("first frames", 10);
        Measure("start", 240);
        Pass(60);
        Measure("turning", 90, Key.Right);
        Measure("from above", 90, Key.PageDown);
        Measure("and back", 90, Key.PageUp);
        var car = RaceDisplay.Race!.PlayersCars().First();
        car.Follow();
        car.Orders!.Pit(Compound.Medium, repair: true, fuelLaps: null);
        Pass(() => car.IsInPitLane);
        Measure("pit stop", 240);
        Pass(() => RaceDisplay.Race is not { } shown || shown.Lap >= Laps);
        Measure("last lap", 150);
        Console.WriteLine($"  {"whole race",-13} {Figures(_all)}; alone {Figures(_allAlone)}");
        return _all[_all.Count * 95 / 100] < Limit && _all[^1] < Longest;
    }

    private static bool Stands(string screen) => UIManager.instance is { isChangingScreen: false } ui && ui.currentScreenName == screen;

    private void Pass(int frames)
    {
        for (var i = 0; i < frames; i++) _run.World.Frame();
    }

    /// <summary>Undrawn frames pass faster than other cores work: a busy machine gets time, not only frames.</summary>
    private void Pass(Func<bool> until)
    {
        const int frames = 9000, seconds = 240;
        var start = Stopwatch.GetTimestamp();
        while (!_run.World.Until(until, frames))
            if (Stopwatch.GetElapsedTime(start).TotalSeconds > seconds) throw new InvalidDataException("The race does not get so far that it could be measured.");
    }

    private void Measure(string stretch, int frames, Key? held = null)
    {
        var (times, alone) = (new List<double>(), new List<double>());
        var (slowest, reason) = (0.0, "");
        var (memory, pauses) = (GC.GetAllocatedBytesForCurrentThread(), GC.GetTotalPauseDuration());
        if (held is { } down) _run.World.PressKey(down);
        for (var i = 0; i < frames; i++)
        {
            var (start, own, processor) = (Stopwatch.GetTimestamp(), OwnTime(), Environment.CpuUsage.TotalTime.TotalMilliseconds);
            _window.Step(1 / 30f);
            times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            own = OwnTime() - own;
            alone.Add(own + Math.Max(0, Environment.CpuUsage.TotalTime.TotalMilliseconds - processor - own) / Environment.ProcessorCount);
            if (times[^1] <= slowest) continue;
            (slowest, reason) = (times[^1], $"logic {_window.LogicTime:0}, scene {_window.SceneTime:0}, interface {_window.InterfaceTime:0}");
        }
        if (held is { } up) _run.World.ReleaseKey(up);
        _all.AddRange(times);
        _allAlone.AddRange(alone);
        Console.WriteLine($"  {stretch,-13} {Figures(times)} ({reason}); alone {Figures(alone)}; {(GC.GetAllocatedBytesForCurrentThread() - memory) / 1024.0 / frames:0} KB allocated a frame, "
            + $"{(GC.GetTotalPauseDuration() - pauses).TotalMilliseconds:0.0} ms of collecting");
    }

    /// <summary>Milliseconds that this thread has computed, where the system tells.</summary>
    private static double OwnTime()
    {
        const string file = "/proc/thread-self/schedstat";
        return File.Exists(file) ? long.Parse(File.ReadAllText(file).Split(' ')[0]) / 1e6 : 0;
    }

    private static string Figures(List<double> times)
    {
        times.Sort();
        return $"{times[times.Count / 2],5:0.0}, 95 of 100 below {times[times.Count * 95 / 100],5:0.0}, slowest {times[^1],5:0.0}";
    }
}
