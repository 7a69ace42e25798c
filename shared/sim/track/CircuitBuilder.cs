/*
 * Turns a venue file into serialised circuit data. GetSerializedCircuit gets the venue from
 * GetVenue, which reads and checks the file, and passes it to Build. Build makes a lap path for
 * each layout, but lays the pit lane, its entry and exit and the garages along the first layout
 * only. The paths consist of points that a TrackShape gives for a distance from the start line and
 * a sideways offset. Venues and serialised data are cached for each circuit, so callers share them
 * and must not change them.
 */
using System.Collections.Concurrent;
using System.Numerics;

namespace VLTShared;

/// <summary>Builds the circuit data for the simulation from a venue's description.</summary>
public static class CircuitBuilder
{
    /// <summary>
    /// GetOrAdd can run its factory more than once when threads collide, but it keeps one Lazy, so
    /// each venue is read once. The Lazy also keeps an exception: after a failed read, later calls
    /// throw it again without reading the file.
    /// </summary>
    private static readonly ConcurrentDictionary<Circuit.ECircuit, Lazy<Venue>> VenueCache = [];
    private static readonly ConcurrentDictionary<Circuit.ECircuit, Lazy<byte[]>> SerializedCircuits = [];

    /// <summary>The venue of a circuit, read from content/circuits.</summary>
    public static Venue GetVenue(Circuit.ECircuit circuit) => VenueCache.GetOrAdd(
        circuit, _ => new(() => ReadVenue(ContentFolder.Path("circuits", $"{circuit}.json"), circuit))).Value;

    /// <summary>
    /// The serialised circuit data of a venue with all its layouts. Returns the same
    /// array for each race, so that races on the same circuit share their prepared paths.
    /// </summary>
    public static byte[] GetSerializedCircuit(Circuit.ECircuit circuit) =>
        SerializedCircuits.GetOrAdd(circuit, _ => new(() => Serializer.Serialize(Build(GetVenue(circuit))))).Value;

    /// <exception cref="InvalidDataException">The file has a mistake. The message says which.</exception>
    public static Venue ReadVenue(string path, Circuit.ECircuit circuit)
    {
        var venue = Json.ReadFile<Venue>(path);
        if (venue.Layouts.Length == 0) throw new InvalidDataException($"{path}: there is no layout.");
        for (var layout = 0; layout < venue.Layouts.Length; layout++)
            if (FindLayoutFault(venue.Layouts[layout]) is { } fault)
                throw new InvalidDataException($"{path}: layout {layout} {fault}");
        venue.Circuit = circuit;
        return venue;
    }

    /// <summary>
    /// Returns the end of an error message, or null if the layout passes the checks. Messages and
    /// AttackCorner count corners from 1; with an AttackCorner of 0, CreateAttackZone chooses the
    /// place itself.
    /// </summary>
    private static string? FindLayoutFault(VenueTrackLayout layout)
    {
        var cornerCount = layout.Corners.Length;
        if (cornerCount < 3) return $"needs at least three corners, not {cornerCount}.";
        if (Array.FindIndex(layout.Corners, corner => corner.Length != 3) is >= 0 and var corner)
            return $"must have x, y and radius in corner {corner + 1}.";
        if (layout.AttackCorner > cornerCount) return $"has no corner {layout.AttackCorner} for the attack-mode zone.";
        return layout.LapTimeSeconds > 0 ? null : "needs a lap time.";
    }

    public static CircuitConverter.CircuitData Build(Venue venue)
    {
        var trackShapes = Array.ConvertAll(venue.Layouts, layout => new TrackShape(venue, layout));
        var first = trackShapes[0];
        var racing = first.CalculateRacingLineOffsets();
        var pitLane = venue.Pits;
        var laneOffset = pitLane.Sign * PitLane.RoadMiddleToLaneMetres;
        return new()
        {
            // The scene gives the pole position's side as seen when facing the grid, so left and right are swapped.
            a = venue.PoleSide == TrackSide.Left
                ? CircuitScene.PolePositionLocation.Right
                : CircuitScene.PolePositionLocation.Left,
            b =
            [
                .. venue.Layouts.Select((layout, i) => BuildLapPath(layout, trackShapes[i],
                    i == 0 ? racing : trackShapes[i].CalculateRacingLineOffsets(), pitLane))
            ],
            c = Line(first, pitLane.LaneStart, pitLane.LaneEnd, laneOffset, laneOffset),
            d = Line(first, pitLane.EntryStart, pitLane.LaneStart, GetRacingLineOffset(pitLane.EntryStart), laneOffset),
            e = Line(first, pitLane.LaneEnd, pitLane.ExitEnd, laneOffset, GetRacingLineOffset(pitLane.ExitEnd)),
            f = [],
            j =
            [
                .. Enumerable.Range(0, PitLane.GarageCount).Select(i =>
                    Garage(first, pitLane, pitLane.FirstGarage + i * PitLane.GarageSpacing))
            ],
            m = new(Matrix4x4.identity),
        };

        // Interpolates the racing line's offset, so that the pit entry and exit meet that line.
        // The distance may be negative: with a lap of 4000 metres and 400 offsets, -300 gives
        // -0.075, which wraps to 0.925 and reads index 370. The remainder on the index catches a
        // product that rounds up to the array's length.
        float GetRacingLineOffset(float distance)
        {
            var fractionalIndex = (distance / first.Length % 1 + 1) % 1 * racing.Length;
            return float.Lerp(racing[(int)fractionalIndex % racing.Length],
                racing[((int)fractionalIndex + 1) % racing.Length], fractionalIndex % 1);
        }
    }

    private static CircuitConverter.SimplePathData BuildLapPath(
        VenueTrackLayout layout, TrackShape shape, float[] racing, PitLane pitLane)
    {
        // racing must have an offset for each of these points, since point i of the racing line
        // takes offset i.
        var centerLine = shape.GetCenterLine();
        var racingLine = new Vector2[centerLine.Length];
        for (var i = 0; i < racingLine.Length; i++)
            racingLine[i] = shape.At(i * shape.Length / racingLine.Length, racing[i]);

        var lap = Path(PathData.Type.Loop, centerLine, racingLine);
        // Adding the lap length turns a pit entry that lies before the start line into a distance
        // along the lap: -300 on a lap of 4000 metres becomes 3700.
        lap.m = [CreateAttackZone(layout, shape, shape.Length + pitLane.EntryStart)];
        return lap;
    }

    /// <summary>
    /// Creates the attack-mode zone: eight gates on the outside of a slow corner, between start line and pit entry.
    /// </summary>
    private static CircuitConverter.SimpleAttackMode CreateAttackZone(VenueTrackLayout layout, TrackShape shape,
        float pitEntryDistance)
    {
        const float minDistanceFromStartLine = 250, gateSpacing = 15;

        // Both searches below go from 250 metres after the start line to 200 metres before the pit
        // entry, in steps of 5 metres. A chosen corner outside that range therefore gives the
        // nearest point within it.
        var last = pitEntryDistance - 200;
        var apexDistanceFromStartLine = minDistanceFromStartLine;
        if (layout.AttackCorner > 0)
        {
            var corner = layout.Corners[layout.AttackCorner - 1];
            apexDistanceFromStartLine = FindDistanceAlongLap(new(corner[0], corner[1]));
        }
        else
        {
            for (var distance = minDistanceFromStartLine; distance < last; distance += 5)
                if (MathF.Abs(shape.GetCurvature(distance)) > MathF.Abs(shape.GetCurvature(apexDistanceFromStartLine)))
                    apexDistanceFromStartLine = distance;
        }

        // An apex at 1000 metres gives gate 66 and a zone from 62 to 70. The apex is at least 250
        // metres along the lap, so s is never below 12.
        var gate = (int)(apexDistanceFromStartLine / gateSpacing);
        return new() { s = gate - 4, e = gate + 4, i = shape.GetCurvature(apexDistanceFromStartLine) > 0 ? 1 : -1 };

        // Finds how far along the lap a corner lies. Takes the corner's position
        // in the venue's drawing, in which the cars start in the +x direction.
        float FindDistanceAlongLap(Vector2 cornerPosition)
        {
            // Places the drawing at the start line: a corner at (100, 20) lies 100 metres ahead
            // and 20 metres to the left.
            Vector2 origin = shape.At(0), ahead = shape.Forward(0), left = new(-ahead.Y, ahead.X);
            var position = origin + ahead * cornerPosition.X + left * cornerPosition.Y;
            var best = minDistanceFromStartLine;
            for (var distance = minDistanceFromStartLine; distance < last; distance += 5)
                if (Vector2.Distance(shape.At(distance), position) < Vector2.Distance(shape.At(best), position))
                    best = distance;
            return best;
        }
    }

    private static CircuitConverter.SimpleGarageData Garage(TrackShape shape, PitLane pitLane,
        float distanceFromStartLine)
    {
        // The way into the garage follows the lane for 20 of its 36 metres and turns in over the
        // last 16. The way out goes straight for 16 metres, so it starts to turn only at the
        // parking place.
        const float pitBoxEntryAndExitLength = 30,
            garageEntryAndExitLength = 36,
            straightBeforeDoor = 20,
            exitPathLengthBehindCar = 16,
            firstCarOffsetFromTrack = 28.3f,
            secondCarOffsetFromTrack = 31.8f;

        float sideSign = pitLane.Sign,
            laneOffset = sideSign * PitLane.RoadMiddleToLaneMetres,
            boxOffset = sideSign * PitLane.RoadMiddleToPitBoxMetres;
        // The paths in d and e both follow this order, so the same index means the same parking
        // place.
        float[] places = [sideSign * firstCarOffsetFromTrack, sideSign * secondCarOffsetFromTrack];
        return new()
        {
            a = TeamPitGarage.Direction.Clockwise,
            b = Line(shape, distanceFromStartLine - pitBoxEntryAndExitLength, distanceFromStartLine, laneOffset,
                boxOffset),
            c = Line(shape, distanceFromStartLine, distanceFromStartLine + pitBoxEntryAndExitLength, boxOffset,
                laneOffset),
            d = Array.ConvertAll(places,
                place => Line(shape, distanceFromStartLine - garageEntryAndExitLength, distanceFromStartLine,
                    laneOffset, place, straightBeforeDoor)),
            // Cars park at the third gate of this path, so it begins a little behind them.
            e = Array.ConvertAll(places, place => Line(shape, distanceFromStartLine - exitPathLengthBehindCar,
                distanceFromStartLine + garageEntryAndExitLength, place, laneOffset, exitPathLengthBehindCar)),
        };
    }

    /// <summary>
    /// Creates an open path beside the track. At first it keeps one
    /// distance from the track, then it changes gradually to another.
    /// </summary>
    private static CircuitConverter.SimplePathData Line(
        TrackShape shape, float from, float to, float offsetFromTrackAtStart, float offsetFromTrackAtEnd,
        float straight = 0)
    {
        const float pointSpacing = 14;
        const int minStepCount = 6;

        // The minimum keeps short paths smooth: 30 metres give 7 points 5 metres apart, while 100
        // metres give 8 points about 14.3 metres apart.
        var steps = Math.Max((int)((to - from) / pointSpacing), minStepCount);
        var points = new Vector2[steps + 1];
        for (var i = 0; i <= steps; i++)
        {
            var distance = (to - from) * i / steps;
            // Stays 0 along the straight part, then grows to 1 at the end. The cosine makes the
            // offset change slowly at first and at last, so the path has no kink there. straight
            // must be shorter than the whole path, or this would divide by zero or less.
            var share = Math.Clamp((distance - straight) / (to - from - straight), 0, 1);
            var blend = (1 - MathF.Cos(share * MathF.PI)) / 2;
            points[i] = shape.At(from + distance, float.Lerp(offsetFromTrackAtStart, offsetFromTrackAtEnd, blend));
        }
        return Path(PathData.Type.Line, points, points);
    }

    /// <summary>
    /// The centre line comes first in j and the racing line second. m is empty here, and
    /// BuildLapPath replaces it for laps.
    /// </summary>
    private static CircuitConverter.SimplePathData Path(PathData.Type type, Vector2[] centerLine, Vector2[] racing) =>
        new()
        {
            j = [CreateSplineData(centerLine), CreateSplineData(racing)],
            k = type,
            z = new(Matrix4x4.identity),
            m = [],
        };

    /// <summary>
    /// The track shape is flat, so its y becomes z and the height is 0.
    /// </summary>
    private static CircuitConverter.SimpleSplineData CreateSplineData(Vector2[] points) =>
        new() { p = Array.ConvertAll(points, point => CircuitConverter.TruncateVector3(new(point.X, 0, point.Y))) };
}
