using System.Numerics;

namespace VLTShared;

/// <summary>
/// The centre line of a circuit layout. Positions are given by the
/// distance from the start line in metres; negative distances are allowed.
/// </summary>
public sealed class TrackShape
{
    /// <summary>
    /// The distance in metres between the points of the centre
    /// line, and between the points from which a path is built.
    /// </summary>
    private const float Fine = 2, Drawn = 14;

    /// <summary>The length over which a bend begins or ends, in metres.</summary>
    private const float Easing = 9;

    /// <summary>The shortest length of a bend in metres. A shorter one would look like a kink in the road.</summary>
    private const float ShortestBend = 45;

    /// <summary>The largest distance between the racing line and the middle of the road, in metres.</summary>
    private const float RacingWidth = 4.2f;

    /// <summary>
    /// How strongly the racing line is pulled back to the middle of the road, so that cars have
    /// room on both sides of it. With this value, the line returns to the middle within about 90 m.
    /// </summary>
    private const float RacingPull = 0.003f;

    private readonly Vector2[] _points;
    private readonly float _spacing;

    public TrackShape(Venue venue, VenueLayout layout)
    {
        var corners = Array.ConvertAll(layout.Corners, corner => new Vector2(corner[0], corner[1]));
        var radii = Array.ConvertAll(layout.Corners, corner => corner.Length > 2 ? corner[2] : float.MaxValue);
        var line = Space(Round(corners, radii), Fine);
        Soften(line, (int)(2 * Easing * Easing / (Fine * Fine)));
        line = StartAtOrigin(line);

        var (sin, cos) = MathF.SinCos(venue.Heading * MathF.PI / 180);
        _points = Array.ConvertAll(Space(line, Fine), p => new Vector2(p.X * sin - p.Y * cos, p.X * cos + p.Y * sin));
        _spacing = Measure(_points) / _points.Length;
        Length = _spacing * _points.Length;
    }

    public float Length { get; }

    /// <summary>The point at a distance from the start line, moved to the right of the centre line; both in metres.</summary>
    public Vector2 At(float distance, float right = 0)
    {
        var position = Interpolate(distance);
        if (right == 0) return position;
        var forward = Forward(distance);
        return position + new Vector2(forward.Y, -forward.X) * right;
    }

    public Vector2 Forward(float distance) => Vector2.Normalize(Interpolate(distance + 3) - Interpolate(distance - 3));

    /// <summary>The curvature at a distance from the start line, in radians per metre; positive to the right.</summary>
    public float Curvature(float distance)
    {
        const float reach = 6;
        Vector2 before = Forward(distance - reach), after = Forward(distance + reach);
        return MathF.Asin(Math.Clamp(before.Y * after.X - before.X * after.Y, -1, 1)) / (2 * reach);
    }

    /// <summary>Evenly spaced points through which the centre line is drawn.</summary>
    public Vector2[] CenterLine()
    {
        var points = new Vector2[(int)MathF.Round(Length / Drawn)];
        for (var i = 0; i < points.Length; i++) points[i] = At(i * Length / points.Length);
        return points;
    }

    /// <summary>
    /// Calculates the racing line: the line within the road that bends least, pulled a little to
    /// the middle. Returns its offset to the right for each point of <see cref="CenterLine"/>.
    /// </summary>
    public float[] RacingOffsets()
    {
        var center = CenterLine();
        var count = center.Length;
        var across = new Vector2[count];
        for (var i = 0; i < count; i++) across[i] = At(i * Length / count, 1) - center[i];

        var offsets = new float[count];
        var band = (Vector2[])center.Clone();
        // Move each point to where the line bends least. Long bends need many rounds.
        for (var round = 0; round < 400; round++)
        {
            for (var i = 0; i < count; i++)
            {
                var near = band[(i + 1) % count] + band[(i + count - 1) % count];
                var far = band[(i + 2) % count] + band[(i + count - 2) % count];
                var best = Vector2.Dot((4 * near - far) / 6 - center[i], across[i]) / (1 + RacingPull / 6);
                // Moving the point further than the best offset makes the line settle sooner.
                offsets[i] = Math.Clamp(offsets[i] + 1.6f * (best - offsets[i]), -RacingWidth, RacingWidth);
                band[i] = center[i] + across[i] * offsets[i];
            }
        }
        return offsets;
    }

    private Vector2 Interpolate(float distance)
    {
        var at = distance / _spacing;
        var floor = MathF.Floor(at);
        var index = ((int)floor % _points.Length + _points.Length) % _points.Length;
        return Vector2.Lerp(_points[index], _points[(index + 1) % _points.Length], at - floor);
    }

    /// <summary>Replaces each corner of the outline by an arc.</summary>
    private static List<Vector2> Round(Vector2[] corners, float[] radii)
    {
        var count = corners.Length;
        var edges = new Vector2[count];
        for (var i = 0; i < count; i++) edges[i] = corners[(i + 1) % count] - corners[i];

        // The tangent lengths: how much of both adjoining edges the arc replaces.
        float[] half = new float[count], wanted = new float[count], taken = new float[count];
        for (var i = 0; i < count; i++)
        {
            Vector2 arriving = edges[(i + count - 1) % count], leaving = edges[i];
            var angle = MathF.Atan2(arriving.X * leaving.Y - arriving.Y * leaving.X, Vector2.Dot(arriving, leaving));
            half[i] = angle / 2;
            var radius = Math.Max(radii[i], ShortestBend / Math.Max(MathF.Abs(angle), 0.01f));
            wanted[i] = taken[i] = Math.Min(radius * MathF.Tan(MathF.Abs(half[i])), 1e5f);
        }
        for (var i = 0; i < count; i++)
        {
            var next = (i + 1) % count;
            var room = edges[i].Length() / (wanted[i] + wanted[next]);
            if (room >= 1) continue;
            taken[i] = Math.Min(taken[i], wanted[i] * room);
            taken[next] = Math.Min(taken[next], wanted[next] * room);
        }

        var line = new List<Vector2>();
        for (var i = 0; i < count; i++)
        {
            var arriving = Vector2.Normalize(edges[(i + count - 1) % count]);
            var from = corners[i] - arriving * taken[i];
            if (MathF.Abs(half[i]) < 0.005f)
            {
                line.Add(corners[i]);
                continue;
            }

            var radius = taken[i] / MathF.Tan(MathF.Abs(half[i]));
            var left = new Vector2(-arriving.Y, arriving.X) * MathF.Sign(half[i]);
            var center = from + left * radius;
            var steps = Math.Max((int)(2 * MathF.Abs(half[i]) * radius), 2);
            for (var k = 0; k <= steps; k++)
            {
                var (sin, cos) = MathF.SinCos(2 * MathF.Abs(half[i]) * k / steps);
                line.Add(center - left * radius * cos + arriving * radius * sin);
            }
        }
        return line;
    }

    /// <summary>Returns evenly spaced points on a closed line.</summary>
    private static Vector2[] Space(IReadOnlyList<Vector2> line, float spacing)
    {
        var length = Measure(line);
        var points = new Vector2[(int)MathF.Round(length / spacing)];
        var step = length / points.Length;
        float behind = 0;
        for (int i = 0, next = 0; i < line.Count && next < points.Length; i++)
        {
            Vector2 from = line[i], to = line[(i + 1) % line.Count];
            var edge = Vector2.Distance(from, to);
            for (; next < points.Length && next * step <= behind + edge; next++)
                points[next] = edge == 0 ? from : Vector2.Lerp(from, to, (next * step - behind) / edge);
            behind += edge;
        }
        // Because of rounding, the last point may not have been set.
        if (points[^1] == default) points[^1] = Vector2.Lerp(points[^2], line[0], 0.5f);
        return points;
    }

    private static void Soften(Vector2[] line, int rounds)
    {
        var before = new Vector2[line.Length];
        for (var round = 0; round < rounds; round++)
        {
            line.CopyTo(before, 0);
            for (var i = 0; i < line.Length; i++)
                line[i] = (before[(i + line.Length - 1) % line.Length] + 2 * before[i] + before[(i + 1) % line.Length]) / 4;
        }
    }

    private static Vector2[] StartAtOrigin(Vector2[] line)
    {
        var nearest = 0;
        for (var i = 1; i < line.Length; i++)
            if (line[i].LengthSquared() < line[nearest].LengthSquared()) nearest = i;
        // The start line becomes the first point and replaces the nearest one, which would be too close to it.
        return [default, .. line[(nearest + 1)..], .. line[..nearest]];
    }

    private static float Measure(IReadOnlyList<Vector2> line)
    {
        var length = 0.0;
        for (var i = 0; i < line.Count; i++) length += Vector2.Distance(line[i], line[(i + 1) % line.Count]);
        return (float)length;
    }
}
