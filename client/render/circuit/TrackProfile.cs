using System.Numerics;

/// <summary>
/// The road of a circuit, divided into pieces of about 4 m, with the kerbs, run-off areas and walls beside each
/// piece. Offsets are in metres from the middle of the road, positive to the right. Side 0 is left, side 1 is right.
/// </summary>
public sealed class TrackProfile
{
    public const float Step = 4, HalfRoad = 7.6f;
    private const float Cell = 40;

    public readonly Venue Venue;
    public readonly TrackShape Shape;
    public readonly int Count;
    public readonly float Spacing;
    public readonly Vector2[] Middle, Forward, Right;

    /// <summary>How much the road bends at each piece: radians per metre, positive to the right.</summary>
    public readonly float[] Curve;

    /// <summary>
    /// The general direction of the road, in radians from +z to the right. It is an average
    /// over 100 m on both sides, so it changes before a bend begins and a little after its end.
    /// </summary>
    public readonly float[] Course;

    /// <summary>For each piece, the offset of the racing line, and how much rubber lies on the road, from 0 to 1.</summary>
    public readonly float[] Racing, Heat;
    public readonly float[][] Wall = new float[2][], RunOff = new float[2][];
    public readonly bool[][] Kerb = [[], []];
    public readonly Vector2 Low, High;
    private readonly Dictionary<(int, int), List<int>> _cells = [];

    /// <summary>The offset of the racing line, smoothed where the line touches the edge of the road.</summary>
    private readonly float[] _line;

    public TrackProfile(Venue venue, int layout)
    {
        Venue = venue;
        Shape = new TrackShape(venue, venue.Layouts[Math.Clamp(layout, 0, venue.Layouts.Length - 1)]);
        Count = (int)(Shape.Length / Step);
        Spacing = Shape.Length / Count;
        Middle = new Vector2[Count];
        Forward = new Vector2[Count];
        Right = new Vector2[Count];
        Curve = new float[Count];
        for (var i = 0; i < Count; i++)
        {
            Middle[i] = Shape.At(i * Spacing);
            Forward[i] = Shape.Forward(i * Spacing);
            Right[i] = new(Forward[i].Y, -Forward[i].X);
            Curve[i] = Shape.Curvature(i * Spacing);
            var cell = CellOf(Middle[i]);
            if (!_cells.TryGetValue(cell, out var list)) _cells[cell] = list = [];
            list.Add(i);
        }
        Course = [.. Enumerable.Range(0, Count).Select(CourseAt)];
        Low = Middle.Aggregate(Vector2.Min);
        High = Middle.Aggregate(Vector2.Max);

        var racing = Shape.RacingOffsets();
        Racing = [.. Enumerable.Range(0, Count).Select(i =>
        {
            var at = i / (float)Count * racing.Length;
            return float.Lerp(racing[(int)at % racing.Length], racing[((int)at + 1) % racing.Length], at % 1);
        })];
        _line = Smooth(Racing, 6);
        var corner = Array.ConvertAll(Curve, curve => Math.Clamp(MathF.Abs(curve) / 0.012f, 0, 1));
        // Rubber lies up to 130 m before a bend, because cars brake there.
        Heat = Smooth(Spread(Array.ConvertAll(corner, c => c > 0.25f ? 1f : 0.35f), before: 130, after: 20), 6);
        for (var side = 0; side < 2; side++) PlaceSide(side);
    }

    private float CourseAt(int index)
    {
        const float reach = 100;
        var (pieces, turned) = ((int)(reach / Spacing), 0f);
        for (var side = -1; side <= 1; side += 2)
            for (var (i, turn) = (1, 0f); i <= pieces; i++) turned += turn += side * Curve[Wrap(index + side * i)] * Spacing;
        return MathF.Atan2(Forward[index].X, Forward[index].Y) + turned / (2 * pieces + 1);
    }

    private void PlaceSide(int side)
    {
        var sign = side == 0 ? -1 : 1;
        RunOff[side] = PlaceRunOff(sign);
        Wall[side] = PlaceWall(sign, RunOff[side]);
        Kerb[side] = PlaceKerbs(sign);
    }

    /// <summary>
    /// Computes how much run-off each piece needs, from 0 to 1. Cars
    /// slide to the outside of a bend, and further the sharper it is.
    /// </summary>
    private float[] PlaceRunOff(int sign)
    {
        var outside = new float[Count];
        for (var i = 0; i < Count; i++) outside[i] = Curve[i] * sign < -0.0035f ? Math.Clamp(MathF.Abs(Curve[i]) / 0.013f, 0.25f, 1) : 0;
        return Smooth(Spread(outside, before: 24, after: 56), 6);
    }

    private float[] PlaceWall(int sign, float[] runOff)
    {
        var streets = Venue.Scenery.RunOff == Scenery.RunOffKind.Walls;
        var wall = new float[Count];
        for (var i = 0; i < Count; i++)
        {
            wall[i] = streets ? 9.6f + runOff[i] * 7 : 13 + runOff[i] * 25;
            if (Curve[i] * sign > 0.002f) wall[i] = Math.Min(wall[i], Math.Max(9.4f, 0.55f / MathF.Abs(Curve[i])));
        }
        wall = Smooth(wall, 8);
        for (var i = 0; i < Count; i++) wall[i] = Math.Min(wall[i], Room(i, sign, wall[i]));
        // The wall's distance changes only gradually, because a wall that jumps in and out would look broken.
        for (var round = 0; round < 2; round++)
            for (var k = 0; k < 2 * Count; k++)
            {
                var i = round == 0 ? k % Count : Count - 1 - k % Count;
                var before = round == 0 ? (i + Count - 1) % Count : (i + 1) % Count;
                wall[i] = Math.Min(wall[i], wall[before] + 1.1f);
            }
        if (Venue.Pits.Sign == sign)
            for (var i = 0; i < Count; i++)
                if (PitLaneAt(i) is { } lane) wall[i] = lane > PitLane.LaneOffset - 0.1f ? 27 : Math.Max(wall[i], lane + 5);
        return wall;
    }

    private bool[] PlaceKerbs(int sign)
    {
        var kerb = new bool[Count];
        for (var i = 0; i < Count; i++)
        {
            var ahead = Curve[(i + 2) % Count];
            var exit = Curve[(i + Count - 9) % Count];
            kerb[i] = (ahead * sign > 0.0035f || exit * sign < -0.008f && MathF.Abs(Curve[i]) < 0.008f) && !(Venue.Pits.Sign == sign && PitLaneAt(i) != null);
        }
        const int shortest = 8;
        for (var i = 0; i < Count; i++)
        {
            if (!kerb[i] || kerb[(i + Count - 1) % Count]) continue;
            var length = 1;
            while (length < Count && kerb[(i + length) % Count]) length++;
            if (length < shortest) for (var k = 0; k < length; k++) kerb[(i + k) % Count] = false;
        }
        return kerb;
    }

    /// <summary>How many metres a wall can stand away from this piece before it comes too near to another part of the road.</summary>
    public float Room(int index, int sign, float wanted)
    {
        const float step = 1.5f;
        for (var distance = 9f; distance < wanted + step; distance += step)
            if (Distance(Middle[index] + Right[index] * (sign * distance), out _) < distance - 0.9f) return Math.Max(distance - 2.5f, 8.6f);
        return wanted;
    }

    /// <summary>The distance of a piece from the start line in metres; negative for pieces before the line.</summary>
    public float Along(int index) => index * Spacing is var at && at > Shape.Length / 2 ? at - Shape.Length : at;

    /// <summary>How far from the middle of the track the pit lane runs beside this piece, in metres; null if it doesn't.</summary>
    public float? PitLaneAt(int index)
    {
        var (along, pits) = (Along(index), Venue.Pits);
        if (along < pits.EntryStart || along > pits.ExitEnd) return null;
        var ramp = along < pits.LaneStart ? (along - pits.EntryStart) / PitLane.RampLength
            : along > pits.LaneEnd ? (pits.ExitEnd - along) / PitLane.RampLength : 1;
        return PitLane.LaneOffset * (1 - MathF.Cos(Math.Clamp(ramp, 0, 1) * MathF.PI)) / 2;
    }

    /// <summary>
    /// The first piece with a floodlight mast, and the number of pieces
    /// from one mast to the next. Masts alternate between the two sides.
    /// </summary>
    public const int FirstMast = 10, MastSpacing = 42;

    /// <summary>
    /// How much light reaches a piece of the road, from 0 to 1. At night there
    /// is a pool of light below each mast, by day there is light everywhere.
    /// </summary>
    public float Floodlight(int index)
    {
        const float between = 0.4f;
        if (Venue.Light.Time != VLTShared.Daylight.TimeOfDay.Night) return 1;
        // The piece's distance from the first mast. The gap between the last mast and the first one may differ from all others.
        var (at, last) = (Wrap(index - FirstMast), (Count - 1 - FirstMast) / MastSpacing * MastSpacing);
        var passed = Math.Min(at / MastSpacing * MastSpacing, last);
        var away = Math.Min(at - passed, (passed == last ? Count : passed + MastSpacing) - at);
        var near = Math.Clamp(1 - away * 2f / MastSpacing, 0, 1);
        return between + (1 - between) * near * near * (3 - 2 * near);
    }

    public int Wrap(int index) => (index % Count + Count) % Count;

    public Vector3 At(int index, float right, float height = 0)
    {
        var i = Wrap(index);
        var position = Middle[i] + Right[i] * right;
        return new(position.X, height, position.Y);
    }

    /// <summary>The position at a distance along the lap, and some metres to the right of the middle of the road.</summary>
    public Vector3 Along(float distance, float right, float height = 0)
    {
        var position = Shape.At(distance, right);
        return new(position.X, height, position.Y);
    }

    public Vector3 Ahead(int index)
    {
        var forward = Forward[Wrap(index)];
        return new(forward.X, 0, forward.Y);
    }

    /// <summary>
    /// The distance to the middle of the road in metres: exact up to 40 m, often too large
    /// beyond that. If no piece is near, the distance is 1000, and the nearest piece is -1.
    /// </summary>
    public float Distance(Vector2 position, out int nearest)
    {
        var (x, y) = CellOf(position);
        var best = float.MaxValue;
        nearest = -1;
        for (var dx = -1; dx <= 1; dx++)
            for (var dy = -1; dy <= 1; dy++)
                if (_cells.TryGetValue((x + dx, y + dy), out var list))
                    foreach (var i in list)
                    {
                        var distance = Vector2.DistanceSquared(position, Middle[i]);
                        if (distance < best) (best, nearest) = (distance, i);
                    }
        return nearest < 0 ? 1000 : MathF.Sqrt(best);
    }

    /// <summary>
    /// Finds where a position lies across the road. The result is interpolated
    /// between two pieces, so that it changes smoothly along the road.
    /// </summary>
    /// <param name="nearest">The piece that is nearest to the position.</param>
    /// <returns>
    /// The direction to the right, and three offsets from the middle of the road:
    /// of the position, of the racing line, and of the way through the pits.
    /// </returns>
    public (Vector2 Right, float Off, float Line, float Lane) Locate(Vector2 position, int nearest)
    {
        var ahead = Vector2.Dot(position - Middle[nearest], Forward[nearest]) / Spacing;
        var (next, share) = (Wrap(nearest + MathF.Sign(ahead)), Math.Min(1, MathF.Abs(ahead)));
        var right = Vector2.Normalize(Vector2.Lerp(Right[nearest], Right[next], share));
        var line = float.Lerp(_line[nearest], _line[next], share);
        var lane = float.Lerp(PitLaneAt(nearest) ?? 0, PitLaneAt(next) ?? 0, share) / PitLane.LaneOffset;
        return (right, Vector2.Dot(position - Vector2.Lerp(Middle[nearest], Middle[next], share), right), line, float.Lerp(line, PitLane.LaneOffset * Venue.Pits.Sign, lane));
    }

    /// <summary>
    /// Finds the pieces that can be the nearest ones to points up to half of <paramref name="spread"/> away
    /// from a position; none if the position is further than <paramref name="limit"/> from all pieces.
    /// </summary>
    public int[] Near(Vector2 position, float limit, float spread)
    {
        var min = float.MaxValue;
        for (var i = 0; i < Count; i++) min = Math.Min(min, Vector2.DistanceSquared(position, Middle[i]));
        min = MathF.Sqrt(min);
        if (min > limit) return [];
        var reach = (min + spread) * (min + spread);
        var near = new List<int>();
        for (var i = 0; i < Count; i++)
            if (Vector2.DistanceSquared(position, Middle[i]) <= reach) near.Add(i);
        return [.. near];
    }

    /// <summary>
    /// Finds the nearest of the given pieces, and the distance to it in
    /// metres. Without any pieces, the index is -1 and the distance 1000.
    /// </summary>
    public (float Distance, int Index) Nearest(Vector2 position, int[] among)
    {
        var (best, index) = (float.MaxValue, -1);
        foreach (var i in among)
        {
            var distance = Vector2.DistanceSquared(position, Middle[i]);
            if (distance < best) (best, index) = (distance, i);
        }
        return (index < 0 ? 1000 : MathF.Sqrt(best), index);
    }

    /// <summary>The approximate distance from a position to the middle of the road in metres, however far away it is.</summary>
    public float FarDistance(Vector2 position)
    {
        var best = float.MaxValue;
        for (var i = 0; i < Count; i += 6) best = Math.Min(best, Vector2.DistanceSquared(position, Middle[i]));
        return MathF.Sqrt(best);
    }

    private static (int, int) CellOf(Vector2 position) => ((int)MathF.Floor(position.X / Cell), (int)MathF.Floor(position.Y / Cell));

    /// <summary>
    /// Extends each value some metres back and forward along the
    /// track. Where several values overlap, the largest one counts.
    /// </summary>
    private float[] Spread(float[] values, float before, float after)
    {
        var (back, on) = ((int)(before / Spacing), (int)(after / Spacing));
        var spread = new float[Count];
        for (var i = 0; i < Count; i++)
            for (var k = -on; k <= back; k++) spread[i] = Math.Max(spread[i], values[Wrap(i + k)]);
        return spread;
    }

    private float[] Smooth(float[] values, int reach)
    {
        var smooth = new float[Count];
        for (var i = 0; i < Count; i++)
        {
            for (var k = -reach; k <= reach; k++) smooth[i] += values[Wrap(i + k)];
            smooth[i] /= 2 * reach + 1;
        }
        return smooth;
    }
}
