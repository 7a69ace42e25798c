using System.Diagnostics;

/// <summary>
/// How long frames take in the whole game. What lies between the stretches that are measured is computed, but not drawn.
/// </summary>
public sealed class RaceBenchmark
{
    private const double Limit = 1000 / 30.0;
    private const int Laps = 6;

    private static readonly List<string> Usual = ["7", "Monaco"];

    private readonly GameRun _run;
    private readonly GameWindow _window;
    private readonly List<double> _all = [];

    private RaceBenchmark(GameRun run, GameWindow window) => (_run, _window) = (run, window);

    /// <returns>0 when nearly all frames were fast enough and circuits left nothing behind.</returns>
    public static int Run(List<string> circuits)
    {
        var slowest = 0.0;
        foreach (var circuit in circuits.Count > 0 ? circuits : Usual)
            foreach (var weather in new[] { QuickRaceWeather.Dry, QuickRaceWeather.Rain })
            {
                var profile = Directory.CreateTempSubdirectory("undercut");
                using (var run = new GameRun(new() { Profile = profile.FullName, Seed = 1 }))
                using (var window = GameWindow.Open(run.World, "Undercut", hidden: true))
                {
                    Console.WriteLine($"{circuit}, {weather}: ms a frame");
                    FilmClock.Start();
                    slowest = Math.Max(slowest, new RaceBenchmark(run, window).Race(QuickRace.At(circuit, Laps, weather)));
                }
                profile.Delete(recursive: true);
            }
        return slowest < Limit & RacePictures.WhatCircuitsLeave() < 40 ? 0 : 1;
    }

    /// <returns>What 95 of 100 frames stayed below, in milliseconds.</returns>
    private double Race(QuickRace race)
    {
        Pass(() => Stands(nameof(UIScreenType.HomeScreen)));
        Measure("home appears", 10);
        Measure("home screen", 60);
        _all.Clear();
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
        return Print("whole race", _all, "", 0, 0, 0);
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
        var times = new List<double>();
        var (slowest, reason) = (0.0, "");
        var (memory, pauses, processor) = (GC.GetAllocatedBytesForCurrentThread(), GC.GetTotalPauseDuration(), Environment.CpuUsage.TotalTime);
        if (held is { } down) _run.World.PressKey(down);
        for (var i = 0; i < frames; i++)
        {
            var start = Stopwatch.GetTimestamp();
            _window.Step(1 / 30f);
            times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            if (times[^1] <= slowest) continue;
            (slowest, reason) = (times[^1], $"logic {_window.LogicTime:0}, scene {_window.SceneTime:0}, interface {_window.InterfaceTime:0}");
        }
        if (held is { } up) _run.World.ReleaseKey(up);
        _all.AddRange(times);
        Print(stretch, times, reason, (Environment.CpuUsage.TotalTime - processor).TotalMilliseconds / frames,
            (GC.GetAllocatedBytesForCurrentThread() - memory) / 1024.0 / frames, (GC.GetTotalPauseDuration() - pauses).TotalMilliseconds);
    }

    private static double Print(string stretch, List<double> times, string slowest, double processor, double allocated, double pauses)
    {
        times.Sort();
        var most = times[times.Count * 95 / 100];
        Console.WriteLine($"  {stretch,-13} {times[times.Count / 2],6:0.0}, 95 of 100 below {most,6:0.0}, slowest {times[^1],6:0.0}"
            + (processor > 0 ? $" ({slowest}); {processor,5:0.0} of all cores; {allocated,5:0.0} KB allocated a frame, {pauses:0.0} ms of collecting" : ""));
        return most;
    }
}
