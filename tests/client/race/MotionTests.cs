using Engine;

namespace Tests;

/// <summary>Measures the first lap of a race in the same way as <c>./play --bench-motion</c>, which measures whole races.</summary>
public class MotionTests
{
    [Fact]
    public void Cars_and_camera_move_realistically_in_the_first_lap()
    {
        const float picture = 1 / 60f, share = 0.4f;
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        // The window is created after the start of the race, because the game would
        // otherwise build everything visible, which takes longer than the lap.
        using var window = new HeadlessWindow(World.Current);
        var motion = new RaceMotion();
        while (RaceRun.View.LeaderLap < 2)
        {
            window.Step(picture);
            motion.Update(picture);
        }
        Assert.DoesNotContain(motion.Faults, fault => fault.IsOverMultipliedLimit(share));
    }
}
