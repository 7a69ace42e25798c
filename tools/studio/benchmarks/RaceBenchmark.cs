using System.Diagnostics;

/// <summary>
/// Measures how long frames take at typical moments of whole races, such as the
/// start and a pit stop. Between these moments, frames are computed but not drawn.
/// </summary>
public sealed class RaceBenchmark
{
    private const int LapCount = 6;

    private static readonly List<string> DefaultCircuits = ["7", "Monaco"];

    private readonly RunningGame _run;
    private readonly GameWindow _window;
    private readonly FrameTimes _raceFrameTimes = new();

    private RaceBenchmark(RunningGame run, GameWindow window) => (_run, _window) = (run, window);

    /// <returns>0 if nearly all frames were fast enough and none took very long; otherwise 1.</returns>
    public static int Run(List<string> circuits)
    {
        var areAllRacesFast = true;
        foreach (var circuit in circuits.Count > 0 ? circuits : DefaultCircuits)
        foreach (var weather in new[] { QuickRaceWeather.Dry, QuickRaceWeather.Rain })
        {
            var profile = Directory.CreateTempSubdirectory("undercut");
            using (var run = new RunningGame(new() { Profile = profile.FullName, RandomSeed = 1 }))
            using (var window = GameWindow.Open(run.World, "Undercut", hidden: true))
            {
                Console.WriteLine($"{circuit}, {weather}: ms a frame");
                // Moves the game's clock by the length of each frame, because
                // frames that aren't drawn pass faster than real time.
                FrameDrivenClock.Start();
                areAllRacesFast &= new RaceBenchmark(run, window).Race(QuickRace.At(circuit, LapCount, weather));
            }
            profile.Delete(recursive: true);
        }
        return areAllRacesFast ? 0 : 1;
    }

    /// <returns>Whether the frames of this race were fast enough.</returns>
    private bool Race(QuickRace race)
    {
        RunWithoutDrawing(() => IsOnScreen(nameof(UIScreenType.HomeScreen)));
        _run.StartRaceAtOnce(race);
        // Also draws the pages before the race, because they prepare what the race has to draw.
        for (var i = 0; i < 9000 && !IsOnScreen(nameof(UIScreenType.SessionHUD)); i++) _window.Step(1 / 30f);
        MeasureFrames("first frames", 10);
        MeasureFrames("start", 240);
        RunWithoutDrawing(60);
        MeasureFrames("turning", 90, Key.Right);
        MeasureFrames("from above", 90, Key.PageDown);
        MeasureFrames("and back", 90, Key.PageUp);
        var car = RaceHudUtility.Race!.GetPlayersCars().First();
        car.FollowWithCamera();
        car.DriverOrderReceiver!.Pit(Compound.Medium, shouldRepair: true, fuelLaps: null);
        RunWithoutDrawing(() => car.IsInPitLane);
        MeasureFrames("pit stop", 240);
        RunWithoutDrawing(() => RaceHudUtility.Race is not { } currentRace || currentRace.LeaderLap >= LapCount);
        MeasureFrames("last lap", 150);
        Console.WriteLine($"  {"whole race",-13} {_raceFrameTimes}");
        return _raceFrameTimes.AreFramesFast;
    }

    private static bool IsOnScreen(string screen) =>
        UIManager.instance is { isChangingScreen: false } ui && ui.currentScreenName == screen;

    private void RunWithoutDrawing(int frameCount)
    {
        for (var i = 0; i < frameCount; i++) _run.World.RunFrame();
    }

    /// <summary>
    /// Runs frames without drawing them until something is true. Gives up only after some minutes
    /// of real time, because frames can pass faster than other threads prepare what the race needs.
    /// </summary>
    private void RunWithoutDrawing(Func<bool> condition)
    {
        const int frameCount = 9000, seconds = 240;
        var start = Stopwatch.GetTimestamp();
        while (!_run.World.RunUntil(condition, frameCount))
            if (Stopwatch.GetElapsedTime(start).TotalSeconds > seconds)
                throw new InvalidDataException("The race didn't get far enough to be measured.");
    }

    private void MeasureFrames(string phaseName, int frameCount, Key? heldKey = null)
    {
        var frameTimes = new FrameTimes();
        var allocatedBytesAtStart = GC.GetAllocatedBytesForCurrentThread();
        var garbageCollectionTimeAtStart = GC.GetTotalPauseDuration();
        if (heldKey is { } down) _run.World.PressKey(down);
        for (var i = 0; i < frameCount; i++) frameTimes.Step(_window);
        if (heldKey is { } up) _run.World.ReleaseKey(up);
        _raceFrameTimes.Add(frameTimes);
        Console.WriteLine(
            $"  {phaseName,-13} {frameTimes}; {(GC.GetAllocatedBytesForCurrentThread() - allocatedBytesAtStart) / 1024.0 / frameCount:0} KB allocated a frame, "
            + $"{(GC.GetTotalPauseDuration() - garbageCollectionTimeAtStart).TotalMilliseconds:0.0} ms of collecting");
    }
}
