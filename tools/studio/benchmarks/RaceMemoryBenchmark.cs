/// <summary>
/// Measures how much memory the game uses over several races, and whether each race frees what it used.
/// </summary>
public static class RaceMemoryBenchmark
{
    /// <summary>
    /// In units of 1,048,576 bytes. Only the readings taken during races are held against it, and
    /// the highest must stay below it.
    /// </summary>
    private const int MaxMemoryMegabytes = 700;

    private static readonly List<string> DefaultCircuitPerRace = ["7", "Monaco", "7", "Monaco"];

    /// <returns>0 if no race used too much memory or left meshes or textures on the graphics card.</returns>
    public static int Run(List<string> circuits)
    {
        var profile = Directory.CreateTempSubdirectory("undercut");
        var max = 0L;
        var first = (GpuMemoryUse.Count?)null;
        var last = default(GpuMemoryUse.Count);
        using (var run = new RunningGame(new()
            { Profile = profile.FullName, RandomSeed = 1, ShouldNewTeamSkipFirstSeries = true }))
        using (var window = GameWindow.Open(run.World, "Undercut", hidden: true))
        {
            FrameDrivenClock.Start();
            run.RunUntil(nameof(UIScreenType.HomeScreen), timeoutSeconds: 3000);
            foreach (var circuit in circuits.Count > 0 ? circuits : DefaultCircuitPerRace)
            {
                run.StartRaceAtOnce(QuickRace.At(circuit, 1, QuickRaceWeather.Dry));
                // Waits until the first car in the list is faster than 30, so that memory is read
                // in a race under way; false after 9000 frames without that.
                if (!run.World.RunUntil(() => RaceHudUtility.Race is { Cars: [{ Speed: > 30 }, ..] }, 9000))
                    throw new InvalidDataException("The race didn't begin.");
                max = Math.Max(max, MeasureMemory($"race at {circuit}"));
                if (!ClickScriptRunner.ContinueToHomeScreen(run.World))
                    throw new InvalidDataException("The race didn't lead back to the home screen.");
                ClickScriptRunner.CloseMessageDialogs(run.World);
                MeasureMemory("home");
                last = run.World.GpuMemory.CurrentUse;
                // Keeps the use after the first race as the baseline, so what the game loads once
                // and retains doesn't count as growth. Growth shows only from the second race on.
                first ??= last;
            }

            long MeasureMemory(string description)
            {
                // Draws one second of game time first, so that the reading covers what drawing
                // this screen needs.
                for (var i = 0; i < 30; i++) window.Step(1 / 30f);
                // Shifting bytes by 20 bits rounds down: 734,003,199 bytes give 699 and pass, one
                // byte more gives 700 and fails.
                var usedMegabytes = Environment.WorkingSet >> 20;
                Console.WriteLine(
                    $"{description,-16} {usedMegabytes,4} MB; on the graphics card {run.World.GpuMemory.CurrentUse}");
                return usedMegabytes;
            }
        }
        profile.Delete(recursive: true);
        // Textures mustn't grow at all, but ten more meshes are accepted: from 200, 210 pass and
        // 211 fail.
        return max < MaxMemoryMegabytes && last.TextureCount <= first!.Value.TextureCount
            && last.MeshCount <= first.Value.MeshCount + 10
                ? 0
                : 1;
    }
}
