/*
 * Shows a crew at each pit box that appears when one of the team's cars is in the pit lane, closes
 * in when it stops and steps back when it rolls. Create sets up the boxes and a fixed block of
 * instances per team. Each frame OnFrame first gathers from the cars which boxes expect one and
 * which have one standing, then eases two values per team, visibility and work progress, towards
 * that state. PlaceCrew turns these values into transforms and is called only when they have
 * changed noticeably. Team number, box number and instance block must keep the same order
 * throughout.
 */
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
    /// <summary>
    /// How far from their posts people wait when no car stands there. Those with x = 0 move 1.6
    /// times as far, 2.4 metres.
    /// </summary>
    private const float stepBackDistance = 1.5f;

    // Seconds after a car has stopped at which the old wheels come off and the new ones are on.
    private const double secondsUntilWheelsOff = 0.15, secondsUntilWheelsOn = 0.65;

    /// <summary>
    /// Both run from 0 to 1 per team: 0 is stepped back or hidden, 1 is at the car or fully grown.
    /// </summary>
    private readonly float[] _workProgress = new float[PitLane.GarageCount],
        _visibility = new float[PitLane.GarageCount];
    /// <summary>
    /// Clock time at which the car came to a stand; 0 means that none is standing.
    /// </summary>
    private readonly double[] _pitStopStartTimes = new double[PitLane.GarageCount];
    /// <summary>
    /// Each person has a slot in both the standing and the kneeling renderers, and PlaceCrew fills
    /// one pair and blanks the other.
    /// </summary>
    private InstancedRenderer _standingPeople = null!,
        _standingCrewEquipment = null!,
        _kneelingPeople = null!,
        _kneelingCrewEquipment = null!,
        _wheels = null!;
    private (Vector3 At, Vector3 Ahead)[] _pitBoxes = [];

    public static PitCrews Create(Node parent, CircuitModel circuit, IReadOnlyList<SKColor> teams)
    {
        var crews = new Node("PitCrews", parent).Add<PitCrews>();
        var pits = circuit.Venue.Pits;
        // No more boxes than teams or garages, whichever is fewer. The length of this array bounds
        // the later loops over teams.
        crews._pitBoxes =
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
            [.. crews._pitBoxes.SelectMany((pitBox, i) => CrewPositions.Select(_ => (pitBox.At, teams[i])))];
        (crews._standingPeople, crews._standingCrewEquipment) = CircuitModel.BuildCrew(crews.Node, crewMembers);
        (crews._kneelingPeople, crews._kneelingCrewEquipment) =
            CircuitModel.BuildCrew(crews.Node, crewMembers, areKneeling: true);
        crews._wheels = new Node("Wheels", crews.Node).Add<InstancedRenderer>();
        // One instance per carrier, box by box, which is the order PlaceCrew counts on. The
        // positions are only a start.
        crews._wheels.Instances =
        [
            .. crews._pitBoxes.SelectMany(pitBox =>
                Enumerable.Repeat(new Instance(Matrix4x4.CreateTranslation(pitBox.At)), wheelCarrierCount))
        ];
        crews._wheels.DetailLevels =
        [
            new(CarMeshes.GetWheel("GrandPrix", true, null, 0), CircuitModel.CreatePlainMaterial(5), 36),
            new(CarMeshes.GetWheel("GrandPrix", true, null, 1), CircuitModel.CreatePlainMaterial(5), 4)
        ];
        // Visibility is still 0, so this shrinks everything to nothing. Without it the wheels
        // would lie at full size in the boxes, since OnFrame places a crew only after a change.
        for (var i = 0; i < crews._pitBoxes.Length; i++) crews.PlaceCrew(i);
        return crews;
    }

    protected override void OnFrame()
    {
        if (!Game.IsActive()) return;
        // The first two apply per frame. Visibility goes from 0 to 1 in 12 frames; work progress
        // closes 30 percent of the remaining gap each time: 0.3, 0.51, 0.657.
        const float visibilityChangePerFrame = 0.09f, workProgressSmoothing = 0.3f, maxStandstillCarSpeed = 2;
        Span<bool> isCarExpected = stackalloc bool[PitLane.GarageCount],
            isCarStanding = stackalloc bool[PitLane.GarageCount];
        foreach (var car in Game.instance.sessionManager.standings)
        {
            // Two cars share a box: ids 0 and 1 use box 0, ids 2 and 3 use box 1.
            var team = car.id / 2;
            if (team >= _pitBoxes.Length || car.visualVehicle == null || !car.vehicleData.IsInPitlaneArea()) continue;
            var carPosition = car.visualTransform.Position;
            // A car that has been served or is out of the race no longer needs a crew.
            if (car.vehicleData.isRetired || car.vehicleData.isEliminated
                || Vector3.Dot(carPosition - _pitBoxes[team].At, _pitBoxes[team].Ahead) > 3)
            {
                // Needed before skipping the car, which would otherwise keep the pit work it
                // showed last.
                car.visualVehicle.ShowPitWork(false, false);
                continue;
            }
            isCarExpected[team] = true;
            // The crew steps back as soon as the car starts to roll.
            var isStandingInPitBox = Vector3.DistanceSquared(carPosition, _pitBoxes[team].At) < 2.2f
                && car.visualVehicle.shownSpeed < maxStandstillCarSpeed;
            // The distance above is squared, so a car counts as in its box within about 1.48
            // metres. Only the first standing car of a team starts the clock.
            if (isStandingInPitBox && !isCarStanding[team])
            {
                // Set only while it is 0, so the time stays that of the first standing frame and
                // the wheel change is measured from there.
                if (_pitStopStartTimes[team] == 0) _pitStopStartTimes[team] = Clock.Time;
                isCarStanding[team] = true;
            }
            car.visualVehicle.ShowPitWork(isStandingInPitBox,
                isStandingInPitBox
                && Clock.Time - _pitStopStartTimes[team] is > secondsUntilWheelsOff and < secondsUntilWheelsOn);
        }
        // Must follow the loop over the cars, when it is known which boxes are empty. Clearing the
        // time lets the next stop begin its own count.
        for (var i = 0; i < _pitBoxes.Length; i++)
            if (!isCarStanding[i])
                _pitStopStartTimes[i] = 0;
        for (var i = 0; i < _pitBoxes.Length; i++)
        {
            // The old values are kept to tell whether anything moved. Work progress only creeps up
            // to its goal, so changes of a thousandth or less do not cause a new placement.
            var visibility = _visibility[i];
            var workProgress = _workProgress[i];
            _visibility[i] =
                Math.Clamp(visibility + (isCarExpected[i] ? visibilityChangePerFrame : -visibilityChangePerFrame), 0,
                    1);
            _workProgress[i] += ((isCarStanding[i] ? 1 : 0) - workProgress) * workProgressSmoothing;
            if (visibility != _visibility[i] || MathF.Abs(_workProgress[i] - workProgress) > 1e-3f) PlaceCrew(i);
        }
    }

    /// <summary>
    /// Writes the transforms of one team's crew from its current visibility and work progress. The
    /// instances must already exist, and team must be a valid index into the boxes.
    /// </summary>
    private void PlaceCrew(int team)
    {
        var (boxPosition, ahead) = _pitBoxes[team];
        var right = new Vector3(ahead.Z, 0, -ahead.X);
        for (var i = 0; i < CrewPositions.Length; i++)
        {
            var (x, z, isKneeling) = CrewPositions[i];
            // 1.5 metres at rest and 0 at work. Someone posted at x = -1.6 therefore waits at
            // -3.1, as the sign pushes each side outwards.
            var distanceSteppedBack = (1 - _workProgress[team]) * stepBackDistance;
            // Crew members with jacks step to the side, because they stand in the car's path.
            var post = boxPosition
                + right * (x == 0 ? distanceSteppedBack * 1.6f : x + MathF.Sign(x) * distanceSteppedBack) + ahead * z;
            // People beside the car look straight across at its centre line; those at nose and
            // tail look at its middle.
            var lookDirection = boxPosition + ahead * (x == 0 ? 0 : z) - post;
            // Nobody is drawn at 0; from there people pop up at nearly half size and grow:
            // visibility 0.09 gives 0.454, and 1 gives 1.
            var size = _visibility[team] <= 0 ? 0 : 0.4f + 0.6f * _visibility[team];
            // The order matters: scale and turn happen about the person's own origin before the
            // move to the post. A post without any look direction falls back to facing ahead.
            var place = Matrix4x4.CreateScale(size)
                * Matrix4x4.CreateFromQuaternion(
                    Angles.GetLookRotation(lookDirection == default ? ahead : lookDirection))
                * Matrix4x4.CreateTranslation(post with { Y = 0 });
            // Must match the order in which Create lists the crew: with 14 positions, team 2 and
            // member 3 give 31.
            var index = team * CrewPositions.Length + i;
            // With the smoothing above, they kneel in the second frame after the car stops (0.51)
            // and, from full progress, rise in the third after it leaves (0.343).
            var down = isKneeling && _workProgress[team] > 0.35f;
            // The default matrix is all zeros and collapses the figure to a point, so the unused
            // pose is not seen.
            var (standingTransform, kneelingTransform) = down ? (default, place) : (place, default(Matrix4x4));
            // The tint is read back from the old instance, because replacing it without one would
            // lose the team colour.
            _standingPeople.Instances[index] = new(standingTransform, _standingPeople.Instances[index].Tint);
            _standingCrewEquipment.Instances[index] = new(standingTransform);
            _kneelingPeople.Instances[index] = new(kneelingTransform, _kneelingPeople.Instances[index].Tint);
            _kneelingCrewEquipment.Instances[index] = new(kneelingTransform);
            // Carriers are members 4 to 7, so team 1 and member 6 give wheel 6. The wheel is
            // turned and lifted in the carrier's own space before the carrier's transform applies,
            // so it moves, grows and vanishes with them.
            if (i is >= firstWheelCarrierIndex and < firstWheelCarrierIndex + wheelCarrierCount)
                _wheels.Instances[team * wheelCarrierCount + i - firstWheelCarrierIndex] =
                    new(Matrix4x4.CreateRotationY(MathF.PI / 2) * Matrix4x4.CreateTranslation(0, 0.86f, 0.44f) * place);
        }
    }
}
