using System.Numerics;
using SkiaSharp;
using Matrix4x4 = System.Numerics.Matrix4x4;

/// <summary>The people who wait at a team's box for a car that comes in, and work on it while it stands.</summary>
public sealed class PitCrews : Component
{
    /// <summary>Where each works, with the nose ahead; those at the wheels kneel.</summary>
    private static readonly (float X, float Z, bool Kneels)[] Posts =
    [
        (-1.6f, 1.75f, true), (1.6f, 1.75f, true), (-1.6f, -1.75f, true), (1.6f, -1.75f, true),
        (-2.3f, 2.5f, false), (2.3f, 2.5f, false), (-2.3f, -2.5f, false), (2.3f, -2.5f, false),
        (-2.5f, 1.1f, false), (2.5f, 1.1f, false), (0, 3.7f, true), (0, -3.6f, true), (-1.5f, 0, false), (1.5f, 0, false),
    ];

    private const float stepsBack = 1.5f;

    private readonly float[] mWork = new float[Sim.PitLane.Garages], mShown = new float[Sim.PitLane.Garages];
    private InstancedRenderer mPeople = null!, mKits = null!;
    private (Vector3 At, Vector3 Ahead)[] mBoxes = [];

    public static PitCrews Create(Node parent, CircuitModel circuit, IReadOnlyList<SKColor> teams)
    {
        var crews = new Node("PitCrews", parent).Add<PitCrews>();
        var pits = circuit.Venue.Pits;
        crews.mBoxes = [.. Enumerable.Range(0, Math.Min(teams.Count, Sim.PitLane.Garages)).Select(i =>
        {
            var along = pits.FirstGarage + i * Sim.PitLane.GarageSpacing;
            var ahead = circuit.Track.Shape.Forward(along);
            return (circuit.Track.Along(along, pits.Sign * Sim.PitLane.BoxOffset), new Vector3(ahead.X, 0, ahead.Y));
        })];
        (crews.mPeople, crews.mKits) = CircuitModel.BuildCrew(crews.Node, [.. crews.mBoxes.SelectMany((box, i) => Posts.Select(_ => (box.At, teams[i])))]);
        for (var i = 0; i < crews.mBoxes.Length; i++) crews.Place(i);
        return crews;
    }

    protected override void OnFrame()
    {
        if (!Game.IsActive()) return;
        const float comesOut = 0.09f, steps = 0.3f;
        Span<bool> expected = stackalloc bool[Sim.PitLane.Garages], stands = stackalloc bool[Sim.PitLane.Garages];
        foreach (var car in Game.instance.sessionManager.standings)
        {
            var team = car.id / 2;
            if (team >= mBoxes.Length || car.visualVehicle == null || !car.vehicleData.IsInPitlaneArea()) continue;
            var at = car.visualTransform.Position;
            // Whoever has been served needs nobody any more.
            if (Vector3.Dot(at - mBoxes[team].At, mBoxes[team].Ahead) > 3) continue;
            expected[team] = true;
            stands[team] |= Vector3.DistanceSquared(at, mBoxes[team].At) < 2.2f;
        }
        for (var i = 0; i < mBoxes.Length; i++)
        {
            var (shown, work) = (mShown[i], mWork[i]);
            mShown[i] = Math.Clamp(shown + (expected[i] ? comesOut : -comesOut), 0, 1);
            mWork[i] += ((stands[i] ? 1 : 0) - work) * steps;
            if (shown != mShown[i] || MathF.Abs(mWork[i] - work) > 1e-3f) Place(i);
        }
    }

    private void Place(int team)
    {
        var (at, ahead) = mBoxes[team];
        var right = new Vector3(ahead.Z, 0, -ahead.X);
        for (var i = 0; i < Posts.Length; i++)
        {
            var (x, z, kneels) = Posts[i];
            var away = (1 - mWork[team]) * stepsBack;
            var post = at + right * (x + MathF.Sign(x) * away) + ahead * (z + (x == 0 ? MathF.Sign(z) * away : 0));
            var towards = at + ahead * (x == 0 ? 0 : z) - post;
            var size = mShown[team] <= 0 ? 0 : 0.4f + 0.6f * mShown[team];
            var tall = kneels ? float.Lerp(1, 0.66f, mWork[team]) : 1;
            var place = Matrix4x4.CreateScale(size, size * tall, size) * Matrix4x4.CreateFromQuaternion(Angles.Look(towards == default ? ahead : towards)) * Matrix4x4.CreateTranslation(post with { Y = 0 });
            var index = team * Posts.Length + i;
            mPeople.Instances[index] = new(place, mPeople.Instances[index].Tint);
            mKits.Instances[index] = new(place);
        }
    }
}
