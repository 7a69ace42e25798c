using System.Numerics;
using SkiaSharp;

/// <summary>The people at each team's pit box. They wait there for a car that comes in, and work on it during its stop.</summary>
public sealed class PitCrews : Component
{
    /// <summary>Where each crew member works, in metres from the middle of the car: x to its right, z towards its nose.</summary>
    private static readonly (float X, float Z, bool Kneels)[] CrewPositions =
    [
        (-1.6f, 1.75f, true), (1.6f, 1.75f, true), (-1.6f, -1.75f, true), (1.6f, -1.75f, true),
        (-2.3f, 2.5f, false), (2.3f, 2.5f, false), (-2.3f, -2.5f, false), (2.3f, -2.5f, false),
        (-2.5f, 1.1f, false), (2.5f, 1.1f, false), (0, 3.7f, true), (0, -3.6f, true), (-1.5f, 0, false), (1.5f, 0, false),
    ];

    /// <summary>The crew members who bring the new wheels, as first index and count.</summary>
    private const int firstCarrier = 4, carriers = 4;
    private const float stepsBack = 1.5f;

    // Seconds after a car has stopped at which the old wheels come off and the new ones are on.
    private const double off = 0.15, on = 0.65;

    private readonly float[] mWork = new float[PitLane.Garages], mShown = new float[PitLane.Garages];
    private readonly double[] mStopped = new double[PitLane.Garages];
    private InstancedRenderer mPeople = null!, mKits = null!, mKneeling = null!, mKneelingKits = null!, mWheels = null!;
    private (Vector3 At, Vector3 Ahead)[] mBoxes = [];

    public static PitCrews Create(Node parent, CircuitModel circuit, IReadOnlyList<SKColor> teams)
    {
        var crews = new Node("PitCrews", parent).Add<PitCrews>();
        var pits = circuit.Venue.Pits;
        crews.mBoxes = [.. Enumerable.Range(0, Math.Min(teams.Count, PitLane.Garages)).Select(i =>
        {
            var along = pits.FirstGarage + i * PitLane.GarageSpacing;
            var ahead = circuit.Track.Shape.Forward(along);
            return (circuit.Track.Along(along, pits.Sign * PitLane.BoxOffset), new Vector3(ahead.X, 0, ahead.Y));
        })];
        (Vector3, SKColor)[] all = [.. crews.mBoxes.SelectMany((box, i) => CrewPositions.Select(_ => (box.At, teams[i])))];
        (crews.mPeople, crews.mKits) = CircuitModel.BuildCrew(crews.Node, all);
        (crews.mKneeling, crews.mKneelingKits) = CircuitModel.BuildCrew(crews.Node, all, kneels: true);
        crews.mWheels = new Node("Wheels", crews.Node).Add<InstancedRenderer>();
        crews.mWheels.Instances = [.. crews.mBoxes.SelectMany(box => Enumerable.Repeat(new Instance(Matrix4x4.CreateTranslation(box.At)), carriers))];
        crews.mWheels.Levels = [new(CarShapes.Wheel("GrandPrix", true, null, 0), CircuitModel.Plain(5), 36), new(CarShapes.Wheel("GrandPrix", true, null, 1), CircuitModel.Plain(5), 4)];
        for (var i = 0; i < crews.mBoxes.Length; i++) crews.PlaceCrew(i);
        return crews;
    }

    protected override void OnFrame()
    {
        if (!Game.IsActive()) return;
        const float comesOut = 0.09f, steps = 0.3f, rolls = 2;
        Span<bool> expected = stackalloc bool[PitLane.Garages], stands = stackalloc bool[PitLane.Garages];
        foreach (var car in Game.instance.sessionManager.standings)
        {
            var team = car.id / 2;
            if (team >= mBoxes.Length || car.visualVehicle == null || !car.vehicleData.IsInPitlaneArea()) continue;
            var at = car.visualTransform.Position;
            // A car that has been served or is out of the race no longer needs a crew.
            if (car.vehicleData.isRetired || car.vehicleData.isEliminated || Vector3.Dot(at - mBoxes[team].At, mBoxes[team].Ahead) > 3)
            {
                car.visualVehicle.Serve(false, false);
                continue;
            }
            expected[team] = true;
            // The crew steps back as soon as the car starts to roll.
            var isServed = Vector3.DistanceSquared(at, mBoxes[team].At) < 2.2f && car.visualVehicle.shownSpeed < rolls;
            if (isServed && !stands[team])
            {
                if (mStopped[team] == 0) mStopped[team] = Clock.Time;
                stands[team] = true;
            }
            car.visualVehicle.Serve(isServed, isServed && Clock.Time - mStopped[team] is > off and < on);
        }
        for (var i = 0; i < mBoxes.Length; i++)
            if (!stands[i]) mStopped[i] = 0;
        for (var i = 0; i < mBoxes.Length; i++)
        {
            var (shown, work) = (mShown[i], mWork[i]);
            mShown[i] = Math.Clamp(shown + (expected[i] ? comesOut : -comesOut), 0, 1);
            mWork[i] += ((stands[i] ? 1 : 0) - work) * steps;
            if (shown != mShown[i] || MathF.Abs(mWork[i] - work) > 1e-3f) PlaceCrew(i);
        }
    }

    private void PlaceCrew(int team)
    {
        var (at, ahead) = mBoxes[team];
        var right = new Vector3(ahead.Z, 0, -ahead.X);
        for (var i = 0; i < CrewPositions.Length; i++)
        {
            var (x, z, kneels) = CrewPositions[i];
            var away = (1 - mWork[team]) * stepsBack;
            // Crew members with jacks step to the side, because they stand in the car's path.
            var post = at + right * (x == 0 ? away * 1.6f : x + MathF.Sign(x) * away) + ahead * z;
            var towards = at + ahead * (x == 0 ? 0 : z) - post;
            var size = mShown[team] <= 0 ? 0 : 0.4f + 0.6f * mShown[team];
            var place = Matrix4x4.CreateScale(size) * Matrix4x4.CreateFromQuaternion(Angles.Look(towards == default ? ahead : towards)) * Matrix4x4.CreateTranslation(post with { Y = 0 });
            var (index, down) = (team * CrewPositions.Length + i, kneels && mWork[team] > 0.35f);
            var (standing, kneeling) = down ? (default, place) : (place, default(Matrix4x4));
            mPeople.Instances[index] = new(standing, mPeople.Instances[index].Tint);
            mKits.Instances[index] = new(standing);
            mKneeling.Instances[index] = new(kneeling, mKneeling.Instances[index].Tint);
            mKneelingKits.Instances[index] = new(kneeling);
            if (i is >= firstCarrier and < firstCarrier + carriers)
                mWheels.Instances[team * carriers + i - firstCarrier] = new(Matrix4x4.CreateRotationY(MathF.PI / 2) * Matrix4x4.CreateTranslation(0, 0.86f, 0.44f) * place);
        }
    }
}
