using System.Numerics;

namespace VLTShared;

/// <summary>
/// The centre line of a circuit layout. Positions are given by the
/// distance from the start line in metres; negative distances are allowed.
/// </summary>
public sealed class TrackShape
{
    /// <summary>
    /// <c>CenterLineSpacing</c> is the distance in metres between the points of the centre line.
    /// <c>PathPointSpacing</c> is that between the points from which a path is built.
    /// </summary>
    private const float CenterLineSpacing = 2, PathPointSpacing = 14;

    /// <summary>
    /// How strongly the centre line is smoothed: the standard deviation in metres.
    /// A straight changes into a bend over about 2.5 times this length.
    /// </summary>
    private const float SmoothingDeviation = 9;

    /// <summary>The shortest length of a bend in metres. A shorter one would look like a kink in the road.</summary>
    private const float MinBendLength = 45;

    /// <summary>The largest distance between the racing line and the middle of the road, in metres.</summary>
    private const float MaxRacingLineOffset = 4.2f;

    /// <summary>
    /// How strongly the racing line is pulled back to the middle of the road, so that cars have
    /// room on both sides of it. With this value, the line returns to the middle within about 90 m.
    /// </summary>
    private const float RacingLineCenterPull = 0.003f;

    private readonly Vector2[] _centerLinePoints;
    private readonly float _pointSpacing;

    public TrackShape(Venue venue, VenueTrackLayout layout)
    {
        var corners = Array.ConvertAll(layout.Corners, corner => new Vector2(corner[0], corner[1]));
        var radii = Array.ConvertAll(layout.Corners, corner => corner.Length > 2 ? corner[2] : float.MaxValue);
        var centerLine = SpaceEvenly(Round(corners, radii), CenterLineSpacing);
        // Each pass adds half the squared distance between two points to the variance, so this many passes are needed.
        SmoothLine(centerLine,
            (int)(2 * SmoothingDeviation * SmoothingDeviation / (CenterLineSpacing * CenterLineSpacing)));
        centerLine = ReorderToBeginAtOrigin(centerLine);

        // In the venue's file, the start line is at (0, 0) and the main straight runs along +x. Turn
        // the circuit so that this straight has its compass direction, with +x to the east and +y to the north.
        var (sin, cos) = MathF.SinCos(venue.Heading * MathF.PI / 180);
        _centerLinePoints = Array.ConvertAll(SpaceEvenly(centerLine, CenterLineSpacing),
            p => new Vector2(p.X * sin - p.Y * cos, p.X * cos + p.Y * sin));
        _pointSpacing = MeasureLength(_centerLinePoints) / _centerLinePoints.Length;
        Length = _pointSpacing * _centerLinePoints.Length;
    }

    public float Length { get; }

    /// <summary>
    /// The point at a distance from the start line, moved to the right of the centre line; both in metres.
    /// </summary>
    public Vector2 At(float distance, float right = 0)
    {
        var position = Interpolate(distance);
        if (right == 0) return position;
        var forward = Forward(distance);
        return position + new Vector2(forward.Y, -forward.X) * right;
    }

    public Vector2 Forward(float distance) => Vector2.Normalize(Interpolate(distance + 3) - Interpolate(distance - 3));

    /// <summary>The curvature at a distance from the start line, in radians per metre; positive to the right.</summary>
    public float GetCurvature(float distance)
    {
        const float metersBeforeAndAfter = 6;
        Vector2 directionBefore = Forward(distance - metersBeforeAndAfter),
            directionAfter = Forward(distance + metersBeforeAndAfter);
        return MathF.Asin(
                Math.Clamp(directionBefore.Y * directionAfter.X - directionBefore.X * directionAfter.Y, -1, 1))
            / (2 * metersBeforeAndAfter);
    }

    /// <summary>Evenly spaced points through which the centre line is drawn.</summary>
    public Vector2[] GetCenterLine()
    {
        var points = new Vector2[(int)MathF.Round(Length / PathPointSpacing)];
        for (var i = 0; i < points.Length; i++) points[i] = At(i * Length / points.Length);
        return points;
    }

    /// <summary>
    /// Calculates the racing line: the line within the road that bends least, pulled a little to
    /// the middle. Returns its offset to the right for each point of <see cref="GetCenterLine"/>.
    /// </summary>
    public float[] CalculateRacingLineOffsets()
    {
        var centerLine = GetCenterLine();
        var count = centerLine.Length;
        var sideDirections = new Vector2[count];
        for (var i = 0; i < count; i++) sideDirections[i] = At(i * Length / count, 1) - centerLine[i];

        var offsets = new float[count];
        var racingLine = (Vector2[])centerLine.Clone();
        // Move each point to where the line bends least. This is repeated many times,
        // because each point's best position depends on the points beside it.
        for (var iteration = 0; iteration < 400; iteration++)
        {
            for (var i = 0; i < count; i++)
            {
                var sumOfNeighbours = racingLine[(i + 1) % count] + racingLine[(i + count - 1) % count];
                var sumOfSecondNeighbours = racingLine[(i + 2) % count] + racingLine[(i + count - 2) % count];
                // With the two points on either side fixed, the line bends least
                // here: the sum of its squared second differences is smallest.
                var best = Vector2.Dot((4 * sumOfNeighbours - sumOfSecondNeighbours) / 6 - centerLine[i],
                    sideDirections[i]) / (1 + RacingLineCenterPull / 6);
                // Moves the point 1.6 times as far as calculated, because the
                // line then needs fewer iterations to reach its final shape.
                offsets[i] = Math.Clamp(offsets[i] + 1.6f * (best - offsets[i]), -MaxRacingLineOffset,
                    MaxRacingLineOffset);
                racingLine[i] = centerLine[i] + sideDirections[i] * offsets[i];
            }
        }
        return offsets;
    }

    private Vector2 Interpolate(float distance)
    {
        var fractionalIndex = distance / _pointSpacing;
        var floor = MathF.Floor(fractionalIndex);
        var index = ((int)floor % _centerLinePoints.Length + _centerLinePoints.Length) % _centerLinePoints.Length;
        return Vector2.Lerp(_centerLinePoints[index], _centerLinePoints[(index + 1) % _centerLinePoints.Length],
            fractionalIndex - floor);
    }

    /// <summary>Replaces each corner of the outline by an arc.</summary>
    private static List<Vector2> Round(Vector2[] corners, float[] radii)
    {
        var count = corners.Length;
        var edges = new Vector2[count];
        for (var i = 0; i < count; i++) edges[i] = corners[(i + 1) % count] - corners[i];

        // The tangent lengths: how much of both adjoining edges the arc replaces.
        float[] halfAngles = new float[count],
            wantedTangentLengths = new float[count],
            tangentLengths = new float[count];
        for (var i = 0; i < count; i++)
        {
            Vector2 entryDirection = edges[(i + count - 1) % count], exitDirection = edges[i];
            var angle = MathF.Atan2(entryDirection.X * exitDirection.Y - entryDirection.Y * exitDirection.X,
                Vector2.Dot(entryDirection, exitDirection));
            halfAngles[i] = angle / 2;
            var radius = Math.Max(radii[i], MinBendLength / Math.Max(MathF.Abs(angle), 0.01f));
            wantedTangentLengths[i] = tangentLengths[i] = Math.Min(radius * MathF.Tan(MathF.Abs(halfAngles[i])), 1e5f);
        }
        for (var i = 0; i < count; i++)
        {
            var next = (i + 1) % count;
            var tangentScaleToFit = edges[i].Length() / (wantedTangentLengths[i] + wantedTangentLengths[next]);
            if (tangentScaleToFit >= 1) continue;
            tangentLengths[i] = Math.Min(tangentLengths[i], wantedTangentLengths[i] * tangentScaleToFit);
            tangentLengths[next] = Math.Min(tangentLengths[next], wantedTangentLengths[next] * tangentScaleToFit);
        }

        var centerLine = new List<Vector2>();
        for (var i = 0; i < count; i++)
        {
            var entryDirection = Vector2.Normalize(edges[(i + count - 1) % count]);
            var from = corners[i] - entryDirection * tangentLengths[i];
            if (MathF.Abs(halfAngles[i]) < 0.005f)
            {
                centerLine.Add(corners[i]);
                continue;
            }

            var radius = tangentLengths[i] / MathF.Tan(MathF.Abs(halfAngles[i]));
            var towardsArcCenter = new Vector2(-entryDirection.Y, entryDirection.X) * MathF.Sign(halfAngles[i]);
            var arcCenter = from + towardsArcCenter * radius;
            var steps = Math.Max((int)(2 * MathF.Abs(halfAngles[i]) * radius), 2);
            for (var k = 0; k <= steps; k++)
            {
                var (sin, cos) = MathF.SinCos(2 * MathF.Abs(halfAngles[i]) * k / steps);
                centerLine.Add(arcCenter - towardsArcCenter * radius * cos + entryDirection * radius * sin);
            }
        }
        return centerLine;
    }

    /// <summary>Returns evenly spaced points on a closed line.</summary>
    private static Vector2[] SpaceEvenly(IReadOnlyList<Vector2> centerLine, float spacing)
    {
        var length = MeasureLength(centerLine);
        var points = new Vector2[(int)MathF.Round(length / spacing)];
        var step = length / points.Length;
        float behind = 0;
        for (int i = 0, next = 0; i < centerLine.Count && next < points.Length; i++)
        {
            Vector2 from = centerLine[i], to = centerLine[(i + 1) % centerLine.Count];
            var edgeLength = Vector2.Distance(from, to);
            for (; next < points.Length && next * step <= behind + edgeLength; next++)
                points[next] = edgeLength == 0 ? from : Vector2.Lerp(from, to, (next * step - behind) / edgeLength);
            behind += edgeLength;
        }
        // If the last point is missing because of rounding, sets it halfway between its neighbours.
        if (points[^1] == default) points[^1] = Vector2.Lerp(points[^2], centerLine[0], 0.5f);
        return points;
    }

    private static void SmoothLine(Vector2[] centerLine, int iterationCount)
    {
        var previousLine = new Vector2[centerLine.Length];
        for (var iteration = 0; iteration < iterationCount; iteration++)
        {
            centerLine.CopyTo(previousLine, 0);
            for (var i = 0; i < centerLine.Length; i++)
                centerLine[i] = (previousLine[(i + centerLine.Length - 1) % centerLine.Length] + 2 * previousLine[i]
                    + previousLine[(i + 1) % centerLine.Length]) / 4;
        }
    }

    private static Vector2[] ReorderToBeginAtOrigin(Vector2[] centerLine)
    {
        var nearestIndex = 0;
        for (var i = 1; i < centerLine.Length; i++)
            if (centerLine[i].LengthSquared() < centerLine[nearestIndex].LengthSquared())
                nearestIndex = i;
        // The start line becomes the first point and replaces the nearest one, which would be too close to it.
        return [default, .. centerLine[(nearestIndex + 1)..], .. centerLine[..nearestIndex]];
    }

    private static float MeasureLength(IReadOnlyList<Vector2> centerLine)
    {
        var length = 0.0;
        for (var i = 0; i < centerLine.Count; i++)
            length += Vector2.Distance(centerLine[i], centerLine[(i + 1) % centerLine.Count]);
        return (float)length;
    }
}
