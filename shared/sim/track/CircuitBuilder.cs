using System.Collections.Concurrent;
using System.Numerics;

namespace VLTShared;

/// <summary>Builds the circuit data for the simulation from a venue's description.</summary>
public static class CircuitBuilder
{
    private static readonly ConcurrentDictionary<Circuit.ECircuit, Lazy<Venue>> Venues = [];
    private static readonly ConcurrentDictionary<Circuit.ECircuit, Lazy<byte[]>> Blobs = [];

    /// <summary>The venue of a circuit, read from content/circuits.</summary>
    public static Venue Venue(Circuit.ECircuit circuit) => Venues.GetOrAdd(
        circuit, _ => new(() => ReadVenue(ContentFolder.Path("circuits", $"{circuit}.json"), circuit))).Value;

    /// <summary>
    /// The serialised circuit data of a venue with all its layouts. Returns the same
    /// array for each race, so that races on the same circuit share their prepared paths.
    /// </summary>
    public static byte[] Blob(Circuit.ECircuit circuit) =>
        Blobs.GetOrAdd(circuit, _ => new(() => Serializer.Serialize(Build(Venue(circuit))))).Value;

    public static Venue ReadVenue(string path, Circuit.ECircuit circuit)
    {
        var venue = Json.ReadFile<Venue>(path);
        venue.Circuit = circuit;
        return venue;
    }

    public static CircuitConverter.CircuitData Build(Venue venue)
    {
        if (venue.Layouts.Length == 0) throw new InvalidDataException($"{venue.Circuit} has no layout.");

        var shapes = Array.ConvertAll(venue.Layouts, layout => new TrackShape(venue, layout));
        var first = shapes[0];
        var racing = first.RacingOffsets();
        var pits = venue.Pits;
        var lane = pits.Sign * PitLane.LaneOffset;
        return new()
        {
            // The scene gives the pole position's side as seen when facing the grid, so left and right are swapped.
            a = venue.PoleSide == Side.Left
                ? CircuitScene.PolePositionLocation.Right
                : CircuitScene.PolePositionLocation.Left,
            b = [.. venue.Layouts.Select((layout, i) => Lap(layout, shapes[i], i == 0 ? racing : shapes[i].RacingOffsets(), pits))],
            c = Line(first, pits.LaneStart, pits.LaneEnd, lane, lane),
            d = Line(first, pits.EntryStart, pits.LaneStart, OffsetAt(pits.EntryStart), lane),
            e = Line(first, pits.LaneEnd, pits.ExitEnd, lane, OffsetAt(pits.ExitEnd)),
            f = [],
            j = [.. Enumerable.Range(0, PitLane.Garages).Select(i => Garage(first, pits, pits.FirstGarage + i * PitLane.GarageSpacing))],
            m = new(Matrix4x4.identity),
        };

        float OffsetAt(float distance)
        {
            var at = (distance / first.Length % 1 + 1) % 1 * racing.Length;
            return float.Lerp(racing[(int)at % racing.Length], racing[((int)at + 1) % racing.Length], at % 1);
        }
    }

    private static CircuitConverter.SimplePathData Lap(
        VenueLayout layout, TrackShape shape, float[] racing, PitLane pits)
    {
        var center = shape.CenterLine();
        var band = new Vector2[center.Length];
        for (var i = 0; i < band.Length; i++) band[i] = shape.At(i * shape.Length / band.Length, racing[i]);

        var lap = Path(PathData.Type.Loop, center, band);
        lap.m = [AttackZone(layout, shape, shape.Length + pits.EntryStart)];
        return lap;
    }

    /// <summary>Creates the attack-mode zone: eight gates on the outside of a slow corner, between start line and pit entry.</summary>
    private static CircuitConverter.SimpleAttackMode AttackZone(VenueLayout layout, TrackShape shape, float pitEntry)
    {
        const float fromStart = 250, spacing = 15;

        var last = pitEntry - 200;
        var apex = fromStart;
        if (layout.AttackCorner > 0)
        {
            var corner = layout.Corners[layout.AttackCorner - 1];
            apex = NearestTo(new(corner[0], corner[1]));
        }
        else
        {
            for (var at = fromStart; at < last; at += 5)
                if (MathF.Abs(shape.Curvature(at)) > MathF.Abs(shape.Curvature(apex))) apex = at;
        }

        var gate = (int)(apex / spacing);
        return new() { s = gate - 4, e = gate + 4, i = shape.Curvature(apex) > 0 ? 1 : -1 };

        // Converts the position of a corner in the venue's drawing, in
        // which the cars start towards +x, to the distance along the lap.
        float NearestTo(Vector2 drawn)
        {
            Vector2 origin = shape.At(0), ahead = shape.Forward(0), left = new(-ahead.Y, ahead.X);
            var position = origin + ahead * drawn.X + left * drawn.Y;
            var best = fromStart;
            for (var at = fromStart; at < last; at += 5)
                if (Vector2.Distance(shape.At(at), position) < Vector2.Distance(shape.At(best), position)) best = at;
            return best;
        }
    }

    private static CircuitConverter.SimpleGarageData Garage(TrackShape shape, PitLane pits, float middle)
    {
        const float boxRamp = 30, garageRamp = 36, beforeDoor = 20, parking = 16, firstPlace = 28.3f, secondPlace = 31.8f;

        float sign = pits.Sign, lane = sign * PitLane.LaneOffset, box = sign * PitLane.BoxOffset;
        float[] places = [sign * firstPlace, sign * secondPlace];
        return new()
        {
            a = TeamPitGarage.Direction.Clockwise,
            b = Line(shape, middle - boxRamp, middle, lane, box),
            c = Line(shape, middle, middle + boxRamp, box, lane),
            d = Array.ConvertAll(places, place => Line(shape, middle - garageRamp, middle, lane, place, beforeDoor)),
            // Cars park at the third gate of this path, so it begins a little behind them.
            e = Array.ConvertAll(places, place => Line(shape, middle - parking, middle + garageRamp, place, lane, parking)),
        };
    }

    /// <summary>Creates an open path beside the track. It keeps its first offset for a while, then changes gently to the second.</summary>
    private static CircuitConverter.SimplePathData Line(
        TrackShape shape, float from, float to, float fromOffset, float toOffset, float straight = 0)
    {
        const float spacing = 14;
        const int fewest = 6;

        var steps = Math.Max((int)((to - from) / spacing), fewest);
        var points = new Vector2[steps + 1];
        for (var i = 0; i <= steps; i++)
        {
            var along = (to - from) * i / steps;
            var share = Math.Clamp((along - straight) / (to - from - straight), 0, 1);
            var blend = (1 - MathF.Cos(share * MathF.PI)) / 2;
            points[i] = shape.At(from + along, float.Lerp(fromOffset, toOffset, blend));
        }
        return Path(PathData.Type.Line, points, points);
    }

    private static CircuitConverter.SimplePathData Path(PathData.Type type, Vector2[] center, Vector2[] racing) => new()
    {
        j = [Spline(center), Spline(racing)],
        k = type,
        z = new(Matrix4x4.identity),
        m = [],
    };

    private static CircuitConverter.SimpleSplineData Spline(Vector2[] points) =>
        new() { p = Array.ConvertAll(points, point => CircuitConverter.TruncateVector3(new(point.X, 0, point.Y))) };
}
