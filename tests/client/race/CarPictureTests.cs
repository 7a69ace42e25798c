/*
 * Drives a seeded race to the podium and compares the drawn positions of the cars that are on the
 * track path. Overlaps and sideways jumps are added up over the whole race and judged only at the
 * end, as shares of the cars seen.
 */
using System.Numerics;

namespace Tests;

/// <summary>Checks the cars on screen in every frame of a race.</summary>
public class CarPictureTests
{
    [Fact]
    public void Between_two_cars_there_is_air()
    {
        const float length = 5.2f, width = 2;
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 4, QuickRaceWeather.Dry));
        var (seen, touching, jumps) = (0, 0, 0);
        var before = new Vector3[20];
        run.ToPodium(() =>
        {
            var cars = RaceRun.Game.vehicleManager.vehicles.ToArray().Where(car => car.pathController.currentPathType == PathController.PathType.Track)
                .Select(car => car.visualVehicle!).ToArray();
            seen += cars.Length;
            foreach (var car in cars)
            {
                // Entries of before start at zero and rest while a car is off the track path, so a
                // first sighting or a return can count as a jump.
                if (MathF.Abs(Vector3.Dot(car.shownAt - before[car.vehicle.id], car.Node.Transform.Right)) > .8f) jumps++;
                before[car.vehicle.id] = car.shownAt;
                touching += cars.Count(other => other != car && Gap(car, other) is var gap && gap.X < width && gap.Y < length);
            }
        });
        // These are integer divisions: with 30,000 cars seen, 30 touches and 200 jumps still pass.
        Assert.True(touching <= seen / 1000 && jumps <= seen / 150, $"Of {seen} cars {touching} touched another and {jumps} jumped aside.");

        static Vector2 Gap(VisualVehicle car, VisualVehicle other) => Vector2.Abs(new(
            Vector3.Dot(other.shownAt - car.shownAt, car.Node.Transform.Right), Vector3.Dot(other.shownAt - car.shownAt, car.Node.Transform.Forward)));
    }
}
