using Engine;

namespace Tests;

/// <summary>
/// Measures the first lap of a race in the same way as <c>./studio bench-motion</c>, which measures whole races.
/// </summary>
public class CarAndCameraMotionTests
{
    [Fact]
    public void Cars_and_camera_move_realistically_in_the_first_lap()
    {
        const float picture = 1 / 60f, share = 0.4f;
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        // Creates the window only after the start of the race. With a window, the game would also build
        // everything that can be seen, such as 3D models, while it loads. That takes longer than driving the lap.
        using var window = new HeadlessWindow(World.Current);
        var motionChecker = new RaceMotionChecker();
        while (RaceTestFixture.View.LeaderLap < 2)
        {
            window.Step(picture);
            motionChecker.Update(picture);
        }
        Assert.DoesNotContain(motionChecker.Faults, fault => fault.IsOverScaledLimit(share));
    }
}
