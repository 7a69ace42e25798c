using System.Numerics;
using SkiaSharp;

/// <summary>
/// The people at each team's pit box. They wait there for a car that comes in, and work on it during its stop.
/// </summary>
public sealed class PitCrews : Component
{
    /// <summary>
    /// Where each crew member works, in metres from the middle of the car: x to its right, z towards its nose.
    /// </summary>
    private static readonly (float X, float Z, bool Kneels)[] CrewPositions =
    [
        (-1.6f, 1.75f, true), (1.6f, 1.75f, true), (-1.6f, -1.75f, true), (1.6f, -1.75f, true), (-2.3f, 2.5f, false),
        (2.3f, 2.5f, false), (-2.3f, -2.5f, false), (2.3f, -2.5f, false), (-2.5f, 1.1f, false), (2.5f, 1.1f, false),
        (0, 3.7f, true), (0, -3.6f, true), (-1.5f, 0, false), (1.5f, 0, false),
    ];

    /// <summary>The crew members who bring the new wheels, as first index and count.</summary>
    private const int firstWheelCarrierIndex = 4, wheelCarrierCount = 4;
    private const float stepBackDistance = 1.5f;

    // Seconds after a car has stopped at which the old wheels come off and the new ones are on.
    private const double secondsUntilWheelsOff = 0.15, secondsUntilWheelsOn = 0.65;

    private readonly float[] mWorkProgress = new float[PitLane.GarageCount],
        mVisibility = new float[PitLane.GarageCount];
    private readonly double[] mPitStopStartTimes = new double[PitLane.GarageCount];
    private InstancedRenderer mStandingPeople = null!,
        mStandingCrewEquipment = null!,
        mKneelingPeople = null!,
        mKneelingCrewEquipment = null!,
        mWheels = null!;
    private (Vector3 At, Vector3 Ahead)[] mPitBoxes = [];

    public static PitCrews Create(Node parent, CircuitModel circuit, IReadOnlyList<SKColor> teams)
    {
        var crews = new Node("PitCrews", parent).Add<PitCrews>();
        var pits = circuit.Venue.Pits;
        crews.mPitBoxes =
        [
            .. Enumerable.Range(0, Math.Min(teams.Count, PitLane.GarageCount)).Select(i =>
            {
                var distanceAlongTrack = pits.FirstGarage + i * PitLane.GarageSpacing;
                var ahead = circuit.Track.Shape.Forward(distanceAlongTrack);
                return (
                    circuit.Track.GetPositionAlongLap(distanceAlongTrack, pits.Sign * PitLane.RoadMiddleToPitBoxMetres),
                    new Vector3(ahead.X, 0, ahead.Y));
            })
        ];
        (Vector3, SKColor)[] crewMembers =
            [.. crews.mPitBoxes.SelectMany((pitBox, i) => CrewPositions.Select(_ => (pitBox.At, teams[i])))];
        (crews.mStandingPeople, crews.mStandingCrewEquipment) = CircuitModel.BuildCrew(crews.Node, crewMembers);
        (crews.mKneelingPeople, crews.mKneelingCrewEquipment) =
            CircuitModel.BuildCrew(crews.Node, crewMembers, areKneeling: true);
        crews.mWheels = new Node("Wheels", crews.Node).Add<InstancedRenderer>();
        crews.mWheels.Instances =
        [
            .. crews.mPitBoxes.SelectMany(pitBox =>
                Enumerable.Repeat(new Instance(Matrix4x4.CreateTranslation(pitBox.At)), wheelCarrierCount))
        ];
        crews.mWheels.DetailLevels =
        [
            new(CarMeshes.GetWheel("GrandPrix", true, null, 0), CircuitModel.CreatePlainMaterial(5), 36),
            new(CarMeshes.GetWheel("GrandPrix", true, null, 1), CircuitModel.CreatePlainMaterial(5), 4)
        ];
        for (var i = 0; i < crews.mPitBoxes.Length; i++) crews.PlaceCrew(i);
        return crews;
    }

    protected override void OnFrame()
    {
        if (!Game.IsActive()) return;
        const float visibilityChangePerFrame = 0.09f, workProgressSmoothing = 0.3f, maxStandstillCarSpeed = 2;
        Span<bool> isCarExpected = stackalloc bool[PitLane.GarageCount],
            isCarStanding = stackalloc bool[PitLane.GarageCount];
        foreach (var car in Game.instance.sessionManager.standings)
        {
            var team = car.id / 2;
            if (team >= mPitBoxes.Length || car.visualVehicle == null || !car.vehicleData.IsInPitlaneArea()) continue;
            var carPosition = car.visualTransform.Position;
            // A car that has been served or is out of the race no longer needs a crew.
            if (car.vehicleData.isRetired || car.vehicleData.isEliminated
                || Vector3.Dot(carPosition - mPitBoxes[team].At, mPitBoxes[team].Ahead) > 3)
            {
                car.visualVehicle.ShowPitWork(false, false);
                continue;
            }
            isCarExpected[team] = true;
            // The crew steps back as soon as the car starts to roll.
            var isStandingInPitBox = Vector3.DistanceSquared(carPosition, mPitBoxes[team].At) < 2.2f
                && car.visualVehicle.shownSpeed < maxStandstillCarSpeed;
            if (isStandingInPitBox && !isCarStanding[team])
            {
                if (mPitStopStartTimes[team] == 0) mPitStopStartTimes[team] = Clock.Time;
                isCarStanding[team] = true;
            }
            car.visualVehicle.ShowPitWork(isStandingInPitBox,
                isStandingInPitBox
                && Clock.Time - mPitStopStartTimes[team] is > secondsUntilWheelsOff and < secondsUntilWheelsOn);
        }
        for (var i = 0; i < mPitBoxes.Length; i++)
            if (!isCarStanding[i])
                mPitStopStartTimes[i] = 0;
        for (var i = 0; i < mPitBoxes.Length; i++)
        {
            var visibility = mVisibility[i];
            var workProgress = mWorkProgress[i];
            mVisibility[i] =
                Math.Clamp(visibility + (isCarExpected[i] ? visibilityChangePerFrame : -visibilityChangePerFrame), 0,
                    1);
            mWorkProgress[i] += ((isCarStanding[i] ? 1 : 0) - workProgress) * workProgressSmoothing;
            if (visibility != mVisibility[i] || MathF.Abs(mWorkProgress[i] - workProgress) > 1e-3f) PlaceCrew(i);
        }
    }

    private void PlaceCrew(int team)
    {
        var (boxPosition, ahead) = mPitBoxes[team];
        var right = new Vector3(ahead.Z, 0, -ahead.X);
        for (var i = 0; i < CrewPositions.Length; i++)
        {
            var (x, z, isKneeling) = CrewPositions[i];
            var distanceSteppedBack = (1 - mWorkProgress[team]) * stepBackDistance;
            // Crew members with jacks step to the side, because they stand in the car's path.
            var post = boxPosition
                + right * (x == 0 ? distanceSteppedBack * 1.6f : x + MathF.Sign(x) * distanceSteppedBack) + ahead * z;
            var lookDirection = boxPosition + ahead * (x == 0 ? 0 : z) - post;
            var size = mVisibility[team] <= 0 ? 0 : 0.4f + 0.6f * mVisibility[team];
            var place = Matrix4x4.CreateScale(size)
                * Matrix4x4.CreateFromQuaternion(
                    Angles.GetLookRotation(lookDirection == default ? ahead : lookDirection))
                * Matrix4x4.CreateTranslation(post with { Y = 0 });
            var index = team * CrewPositions.Length + i;
            var down = isKneeling && mWorkProgress[team] > 0.35f;
            var (standingTransform, kneelingTransform) = down ? (default, place) : (place, default(Matrix4x4));
            mStandingPeople.Instances[index] = new(standingTransform, mStandingPeople.Instances[index].Tint);
            mStandingCrewEquipment.Instances[index] = new(standingTransform);
            mKneelingPeople.Instances[index] = new(kneelingTransform, mKneelingPeople.Instances[index].Tint);
            mKneelingCrewEquipment.Instances[index] = new(kneelingTransform);
            if (i is >= firstWheelCarrierIndex and < firstWheelCarrierIndex + wheelCarrierCount)
                mWheels.Instances[team * wheelCarrierCount + i - firstWheelCarrierIndex] =
                    new(Matrix4x4.CreateRotationY(MathF.PI / 2) * Matrix4x4.CreateTranslation(0, 0.86f, 0.44f) * place);
        }
    }
}
