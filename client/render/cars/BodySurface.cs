using System.Globalization;
using System.Numerics;

/// <summary>
/// The curved surface of a car body. A table holds cross-sections of
/// one half of the car, and the surface between them is interpolated.
/// </summary>
internal sealed class BodySurface
{
    private readonly float[] _crossSectionZPositions;
    private readonly Vector2[][] _crossSectionPoints;

    public BodySurface(string table)
    {
        var rows = table.Split('\n', StringSplitOptions.RemoveEmptyEntries);
        _crossSectionZPositions = new float[rows.Length];
        _crossSectionPoints = new Vector2[rows.Length][];
        for (var i = 0; i < rows.Length; i++)
        {
            var parts = rows[i].Split(':');
            _crossSectionZPositions[i] = Number(parts[0]);
            _crossSectionPoints[i] =
            [
                .. parts[1].Split(',').Select(point =>
                {
                    var coordinateTexts = point.Trim().Split(' ');
                    return coordinateTexts.Length == 1
                        ? new Vector2(0, Number(coordinateTexts[0]))
                        : new(Number(coordinateTexts[0]), Number(coordinateTexts[1]));
                })
            ];
        }

        static float Number(string text) => float.Parse(text, CultureInfo.InvariantCulture);
    }

    public float Front => _crossSectionZPositions[0];
    public float Back => _crossSectionZPositions[^1];
    public int SegmentCount => _crossSectionPoints[0].Length - 1;

    /// <summary>
    /// Whether the left and right halves of the surface meet in the middle of
    /// the car. The halves of side pods don't, because they end at the body.
    /// </summary>
    public bool Closed => _crossSectionPoints[0][^1].X == 0;

    /// <summary>
    /// The positions along the car at which the mesh gets a ring of points: about every <paramref name="step"/>
    /// metres and, where possible, exactly at the cross-sections from which the body was created.
    /// </summary>
    public List<float> GetCrossSectionPositions(float step)
    {
        var ringPositions = new List<float> { _crossSectionZPositions[0] };
        for (var i = 1; i < _crossSectionZPositions.Length; i++)
        {
            var gap = _crossSectionZPositions[i] - ringPositions[^1];
            if (gap < step * 0.5f && i < _crossSectionZPositions.Length - 1) continue;
            var ringCount = Math.Max(1, (int)MathF.Ceiling(gap / step - 0.2f));
            var from = ringPositions[^1];
            for (var k = 1; k <= ringCount; k++) ringPositions.Add(from + gap * k / ringCount);
        }
        return ringPositions;
    }

    /// <summary>The cross-section at a position along the car, as a line of points from the sill upward.</summary>
    public Vector2[] GetCrossSection(float z, int subdivisionsPerSegment)
    {
        var row = 0;
        while (row < _crossSectionZPositions.Length - 2 && z > _crossSectionZPositions[row + 1]) row++;
        var t = Math.Clamp(
            (z - _crossSectionZPositions[row]) / (_crossSectionZPositions[row + 1] - _crossSectionZPositions[row]), 0,
            1);
        var controlPoints = new Vector2[SegmentCount + 1];
        for (var i = 0; i < controlPoints.Length; i++)
            controlPoints[i] = new(InterpolateCrossSections(row, t, k => _crossSectionPoints[k][i].X),
                InterpolateCrossSections(row, t, k => _crossSectionPoints[k][i].Y));

        var section = new Vector2[SegmentCount * subdivisionsPerSegment + 1];
        for (var i = 0; i < section.Length; i++)
        {
            var segment = Math.Min(i / subdivisionsPerSegment, SegmentCount - 1);
            var u = i / (float)subdivisionsPerSegment - segment;
            var p1 = controlPoints[segment];
            var p2 = controlPoints[segment + 1];
            var m1 = LimitLength((p2 - controlPoints[Math.Max(segment - 1, 0)]) / 2, p2 - p1);
            var p3 = segment + 2 < controlPoints.Length ? controlPoints[segment + 2]
                : Closed ? new Vector2(-p1.X, p1.Y)
                : p2;
            var m2 = LimitLength(p3 / 2 - p1 / 2, p2 - p1);
            if (segment == 0) m1 = (p2 - p1) / 2;
            section[i] = Hermite(p1, m1, p2, m2, u);
        }
        return section;

        static Vector2 LimitLength(Vector2 tangent, Vector2 lineToNextPoint)
        {
            var length = tangent.Length();
            var maxLength = lineToNextPoint.Length();
            return length > maxLength ? tangent * (maxLength / length) : tangent;
        }
    }

    /// <summary>
    /// Interpolates a value between two rows. The result always lies between the two, so that no bumps appear.
    /// </summary>
    private float InterpolateCrossSections(int row, float t, Func<int, float> value)
    {
        var (a, b) = (value(row), value(row + 1));
        var width = _crossSectionZPositions[row + 1] - _crossSectionZPositions[row];
        var m1 = GetSlope(row) * width;
        var m2 = GetSlope(row + 1) * width;
        var (t2, t3) = (t * t, t * t * t);
        return (2 * t3 - 3 * t2 + 1) * a + (t3 - 2 * t2 + t) * m1 + (3 * t2 - 2 * t3) * b + (t3 - t2) * m2;

        float GetSlope(int k)
        {
            if (k == 0 || k == _crossSectionZPositions.Length - 1)
                return k == 0
                    ? (value(1) - value(0)) / (_crossSectionZPositions[1] - _crossSectionZPositions[0])
                    : (value(k) - value(k - 1)) / (_crossSectionZPositions[k] - _crossSectionZPositions[k - 1]);
            var slopeBefore = (value(k) - value(k - 1)) / (_crossSectionZPositions[k] - _crossSectionZPositions[k - 1]);
            var slopeAfter = (value(k + 1) - value(k)) / (_crossSectionZPositions[k + 1] - _crossSectionZPositions[k]);
            return slopeBefore * slopeAfter <= 0 ? 0 : 2 * slopeBefore * slopeAfter / (slopeBefore + slopeAfter);
        }
    }

    private static Vector2 Hermite(Vector2 a, Vector2 m1, Vector2 b, Vector2 m2, float t)
    {
        var (t2, t3) = (t * t, t * t * t);
        return (2 * t3 - 3 * t2 + 1) * a + (t3 - 2 * t2 + t) * m1 + (3 * t2 - 2 * t3) * b + (t3 - t2) * m2;
    }
}
