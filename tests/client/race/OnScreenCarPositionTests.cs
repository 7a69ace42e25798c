/*
 * Runs one seeded dry race to the podium and keeps three running totals over its frames: cars
 * looked at, overlaps and sideways jumps. The totals are judged only at the end, as shares of the
 * cars looked at, so a rare glitch passes.
 */
using System.Numerics;

namespace Tests;

/// <summary>Checks the cars on screen in every frame of a race.</summary>
public class OnScreenCarPositionTests
{
    [Fact]
    public void Cars_on_screen_neither_overlap_nor_jump_sideways()
    {
        const float length = 5.2f, width = 2;
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 4, QuickRaceWeather.Dry));
        var carCount = 0;
        var overlapCount = 0;
        var jumpCount = 0;
        // Indexed by vehicle id, so ids must stay below 20. Entries start at the origin and aren't
        // updated while a car is off the track path, so a car's first frame on it may count as a
        // jump.
        var previousPositions = new Vector3[20];
        run.RunToPodium(() =>
        {
            var cars = RaceTestFixture.Game.vehicleManager.vehicles.ToArray().Where(car =>
                    car.pathController.currentPathType == PathController.PathType.Track)
                .Select(car => car.visualVehicle!).ToArray();
            carCount += cars.Length;
            foreach (var car in cars)
            {
                // Only the part of the move along the car's right axis counts, so fast forward
                // travel isn't a jump.
                if (MathF.Abs(Vector3.Dot(car.modelPosition - previousPositions[car.vehicle.id],
                    car.Node.Transform.Right)) > .8f)
                    jumpCount++;
                previousPositions[car.vehicle.id] = car.modelPosition;
                // Both cars of a touching pair find each other, so one contact adds two per frame.
                overlapCount += cars.Count(other =>
                    other != car && GetSidewaysAndForwardDistances(car, other) is var gap && gap.X < width
                    && gap.Y < length);
            }
        });
        // Integer division sets the limits: 60,000 sightings allow 60 overlaps and 400 jumps.
        Assert.True(overlapCount <= carCount / 1000 && jumpCount <= carCount / 150,
            $"Of {carCount} cars {overlapCount} touched another and {jumpCount} jumped aside.");

        static Vector2 GetSidewaysAndForwardDistances(VisualVehicle car, VisualVehicle other) => Vector2.Abs(new(
            Vector3.Dot(other.modelPosition - car.modelPosition, car.Node.Transform.Right),
            Vector3.Dot(other.modelPosition - car.modelPosition, car.Node.Transform.Forward)));
    }
}
