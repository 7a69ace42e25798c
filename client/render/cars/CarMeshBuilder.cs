using System.Globalization;
using System.Numerics;
using SkiaSharp;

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

/// <summary>
/// Builds the mesh of a car, whose nose points to -z. Parts that
/// the livery paints get positions in the livery's texture.
/// </summary>
internal sealed class CarMeshBuilder(int level)
{
    public readonly MeshBuilder Builder = new();
    public readonly int LevelOfDetail = level;
    private bool _isCurrentPartLiveryPainted = true;
    private int _liveryColourIndex = -1;

    private static readonly SKColor CarbonColour = new(24, 25, 30, 0);

    public CarMeshBuilder UseLiveryPaint(float gloss = 0.86f)
    {
        _isCurrentPartLiveryPainted = true;
        _liveryColourIndex = -1;
        Builder.Color = SKColors.White;
        Builder.Surface = SurfaceKind.Plain;
        Builder.Gloss = gloss;
        return this;
    }

    /// <summary>Paints the parts that are added next in one of the livery's plain colours.</summary>
    public CarMeshBuilder Colour(int liveryColourIndex, float gloss = 0.8f)
    {
        UseLiveryPaint(gloss);
        _liveryColourIndex = liveryColourIndex;
        return this;
    }

    public CarMeshBuilder UseFixedColour(SKColor colour, SurfaceKind kind = SurfaceKind.Plain, float gloss = 0.5f)
    {
        _isCurrentPartLiveryPainted = false;
        _liveryColourIndex = -1;
        Builder.Color = colour.WithAlpha(0);
        Builder.Surface = kind;
        Builder.Gloss = gloss;
        return this;
    }

    public CarMeshBuilder UseCarbon() => UseFixedColour(CarbonColour, gloss: 0.34f);
    public CarMeshBuilder UseGlass() => UseFixedColour(new(16, 19, 26), SurfaceKind.Glass, 0.97f);
    public CarMeshBuilder UseMetal() => UseFixedColour(new(176, 180, 188), SurfaceKind.Metal, 0.8f);
    public CarMeshBuilder UseLampLight(SKColor colour) => UseFixedColour(colour, SurfaceKind.Lamp);

    private int Point(Vector3 position, float side = 0)
    {
        var uv = !_isCurrentPartLiveryPainted ? default
            : _liveryColourIndex >= 0 ? LiveryTexturePainter.GetSolidColourPosition(_liveryColourIndex)
            : LiveryTexturePainter.GetTextureCoordinates(position, side);
        return Builder.Point(position, uv);
    }

    /// <summary>Adds both halves of a surface, with wheel arches cut into its lower edge.</summary>
    /// <param name="setMaterialAt">
    /// Called before each cell of the mesh is added, with the cell's position
    /// along the car and its column, to choose the material of the cell.
    /// </param>
    /// <param name="isBackOpen">Whether the back stays open, to be closed by <see cref="AddTail"/>.</param>
    public void AddBodySurface(BodySurface surface, (float Z, float Radius)[] wheelArches,
        Action<float, float>? setMaterialAt = null, bool isBackOpen = false)
    {
        var subdivisionsPerSegment = LevelOfDetail switch { 0 => 3, 1 => 2, _ => 1 };
        var ringPositions =
            surface.GetCrossSectionPositions(LevelOfDetail switch { 0 => 0.17f, 1 => 0.42f, _ => 0.9f });
        foreach (var (z, radius) in wheelArches)
        {
            ringPositions.RemoveAll(ringPosition =>
                MathF.Abs(ringPosition - z) < radius + 0.02f && ringPosition != surface.Front
                && ringPosition != surface.Back);
            var steps = LevelOfDetail switch { 0 => 12, 1 => 8, _ => 4 };
            for (var i = 0; i <= steps; i++) ringPositions.Add(z - radius * MathF.Cos(MathF.PI * i / steps));
            // Add another ring of points right before and right behind the wheel arch. Otherwise
            // the ends of the arch would be slanted instead of vertical.
            ringPositions.Add(z - radius - 0.004f);
            ringPositions.Add(z + radius + 0.004f);
        }
        ringPositions.Sort();

        var columnCount = surface.SegmentCount * subdivisionsPerSegment + 1;
        var grid = ringPositions.ConvertAll(z =>
        {
            var section = surface.GetCrossSection(z, subdivisionsPerSegment);
            var lowestY = -1f;
            foreach (var (axleZ, radius) in wheelArches)
                if (MathF.Abs(z - axleZ) <= radius + 1e-4f)
                    lowestY = radius - 0.04f + MathF.Sqrt(Math.Max(0, radius * radius - (z - axleZ) * (z - axleZ)));
            return lowestY > section[0].Y ? RaiseSill(section, lowestY) : section;
        });
        foreach (var side in new[] { -1f, 1 })
            for (var row = 0; row + 1 < ringPositions.Count; row++)
            for (var column = 0; column + 1 < columnCount; column++)
            {
                setMaterialAt?.Invoke((ringPositions[row] + ringPositions[row + 1]) / 2,
                    (column + 0.5f) / subdivisionsPerSegment);
                var (a, b) = (At(row, column), At(row + 1, column));
                var (c, d) = (At(row + 1, column + 1), At(row, column + 1));
                if (side > 0)
                    Builder.AddQuad(Point(a, side), Point(d, side), Point(c, side), Point(b, side));
                else
                    Builder.AddQuad(Point(a, side), Point(b, side), Point(c, side), Point(d, side));

                Vector3 At(int r, int k) => new(grid[r][k].X * side, grid[r][k].Y, ringPositions[r]);
            }

        // Close the front and the back of the body.
        foreach (var (row, isRearEnd) in isBackOpen
            ? [(0, false)]
            : new[] { (0, false), (ringPositions.Count - 1, true) })
            for (var column = 0; column + 1 < columnCount; column++)
            {
                if (row == 0)
                    setMaterialAt?.Invoke(ringPositions[0], 0.5f);
                else
                    UseCarbon();
                var (p, q) = (grid[row][column], grid[row][column + 1]);
                var innerX = surface.Closed ? 0 : grid[row][^1].X;
                foreach (var side in new[] { -1f, 1 })
                {
                    var a = new Vector3(p.X * side, p.Y, ringPositions[row]);
                    var b = new Vector3(q.X * side, q.Y, ringPositions[row]);
                    var c = new Vector3(innerX * side, q.Y, ringPositions[row]);
                    var d = new Vector3(innerX * side, p.Y, ringPositions[row]);
                    if (side > 0 != isRearEnd)
                        Builder.AddQuad(Point(a, side), Point(d, side), Point(c, side), Point(b, side));
                    else
                        Builder.AddQuad(Point(a, side), Point(b, side), Point(c, side), Point(d, side));
                }
            }
        foreach (var (z, radius) in wheelArches) AddArchLiner(surface, z, radius);
        UseLiveryPaint();
    }

    /// <summary>
    /// Raises the lower edge of a cross-section to this height, to make room for a wheel. The width stays the same.
    /// </summary>
    private static Vector2[] RaiseSill(Vector2[] section, float height)
    {
        var raisedSection = (Vector2[])section.Clone();
        for (var i = 0; i < raisedSection.Length; i++)
            raisedSection[i].Y = Math.Max(raisedSection[i].Y, height + 0.006f * i);
        return raisedSection;
    }

    /// <summary>Adds the dark inside of a wheel arch.</summary>
    private void AddArchLiner(BodySurface surface, float z, float radius)
    {
        UseFixedColour(new(14, 14, 17), gloss: 0.1f);
        var steps = LevelOfDetail == 0 ? 12 : 6;
        var outerX = surface.GetCrossSection(z, 1).Max(point => point.X) - 0.015f;
        foreach (var side in new[] { -1f, 1 })
            for (var i = 0; i < steps; i++)
            {
                var (a, b) = (At(i, outerX), At(i + 1, outerX));
                var c = At(i + 1, outerX - 0.42f);
                var d = At(i, outerX - 0.42f);
                var middle = new Vector3((outerX - 0.42f) * side, radius - 0.04f, z);
                if (side > 0)
                {
                    Builder.AddQuad(Point(a), Point(b), Point(c), Point(d));
                    Builder.AddTriangle(Point(d), Point(c), Point(middle));
                }
                else
                {
                    Builder.AddQuad(Point(a), Point(d), Point(c), Point(b));
                    Builder.AddTriangle(Point(d), Point(middle), Point(c));
                }

                Vector3 At(int k, float x)
                {
                    var (sin, cos) = MathF.SinCos(MathF.PI * k / steps);
                    return new(x * side, radius - 0.04f + radius * sin, z - radius * cos);
                }
            }
    }

    /// <summary>
    /// Closes the back of a car body with a grid of cells. At the sides, the grid bends forward round the corners.
    /// </summary>
    /// <param name="rows">
    /// The rows of the grid, from bottom to top. <c>Share</c> is the height of a row: 0 is the
    /// bottom of the body, and 1 its top. A negative <c>Share</c> is in metres: -0.1 is 10 cm
    /// below the body. <c>Out</c> is how many metres the row lies behind the end of the body.
    /// </param>
    /// <param name="gridColumnXPositions">
    /// The positions of the columns, from 0 in the middle of the
    /// car to 1 at its side. The other side gets the same columns.
    /// </param>
    /// <param name="setCellMaterial">
    /// Called with the numbers of a row and a column before that cell is added, to choose its material.
    /// </param>
    public void AddTail(BodySurface surface, (float Share, float Out)[] rows, float[] gridColumnXPositions,
        Action<int, int> setCellMaterial)
    {
        var outline = surface.GetCrossSection(surface.Back, 4);
        const int flankTopPointIndex = 8;

        // In models for cars far away, use only every second row of the grid.
        var step = LevelOfDetail > 1 ? 2 : 1;
        foreach (var side in new[] { -1f, 1 })
            for (var row = 0; row + 1 < rows.Length; row += step)
            for (var column = 0; column + 1 < gridColumnXPositions.Length; column++)
            {
                setCellMaterial(row, column);
                var next = Math.Min(row + step, rows.Length - 1);
                var a = At(row, column);
                var b = At(row, column + 1);
                var c = At(next, column + 1);
                var d = At(next, column);
                if (side > 0)
                    Builder.AddQuad(Point(a, side), Point(b, side), Point(c, side), Point(d, side));
                else
                    Builder.AddQuad(Point(a, side), Point(d, side), Point(c, side), Point(b, side));

                Vector3 At(int r, int k)
                {
                    var (share, depth) = rows[r];
                    var bottomHeight = outline[0].Y;
                    var flankX = GetFlankX(bottomHeight
                        + Math.Clamp(share, 0, 1) * (outline[flankTopPointIndex].Y - bottomHeight));
                    var x = gridColumnXPositions[k] * flankX;
                    var y = bottomHeight + (share < 0 ? share : share * (GetTopHeight(x) - bottomHeight));
                    var normalizedCornerPosition = Math.Max(0, (gridColumnXPositions[k] - 0.6f) / 0.4f);
                    return new(x * side, y,
                        surface.Back + depth * (1 - normalizedCornerPosition * normalizedCornerPosition));
                }
            }
        UseLiveryPaint();

        float GetFlankX(float y)
        {
            for (var i = 0; i < flankTopPointIndex; i++)
                if (y <= outline[i + 1].Y)
                    return float.Lerp(outline[i].X, outline[i + 1].X,
                        Math.Clamp((y - outline[i].Y) / (outline[i + 1].Y - outline[i].Y), 0, 1));
            return outline[flankTopPointIndex].X;
        }

        float GetTopHeight(float x)
        {
            for (var i = flankTopPointIndex; i + 1 < outline.Length; i++)
                if (x >= outline[i + 1].X)
                    return float.Lerp(outline[i].Y, outline[i + 1].Y,
                        Math.Clamp((outline[i].X - x) / (outline[i].X - outline[i + 1].X), 0, 1));
            return outline[^1].Y;
        }
    }

    // ---- Parts ----

    /// <summary>Adds a flat panel that faces backward.</summary>
    public CarMeshBuilder AddRearFacingPanel(float x, float y, float z, float width, float height,
        bool isOnBothCarSides = false)
    {
        if (isOnBothCarSides) AddRearFacingPanel(-x, y, z, width, height);
        var (w, h) = (width / 2, height / 2);
        Builder.AddQuad(Point(new(x - w, y - h, z)), Point(new(x + w, y - h, z)), Point(new(x + w, y + h, z)),
            Point(new(x - w, y + h, z)));
        return this;
    }

    /// <summary>
    /// Shows a part of the livery's texture on the back of the car, for example the one with the car's number.
    /// </summary>
    /// <param name="width">Negative to face forward, on the nose.</param>
    /// <param name="slope">How many metres the upper edge lies behind the lower one.</param>
    public void AddLettering(SKRect textureArea, float y, float z, float width, float height, float slope = 0)
    {
        UseLiveryPaint(0.5f);
        var (w, h) = (width / 2, height / 2);
        Builder.AddQuad(At(-w, -h, textureArea.Left, textureArea.Bottom),
            At(w, -h, textureArea.Right, textureArea.Bottom), At(w, h, textureArea.Right, textureArea.Top),
            At(-w, h, textureArea.Left, textureArea.Top));

        int At(float x, float up, float u, float v) =>
            Builder.Point(new(x, y + up, z + up / height * slope), new(u, v));
    }

    /// <summary>Adds an exhaust pipe that opens towards the back and is dark inside.</summary>
    public void AddExhaust(float x, float y, float z, float radius, bool isOnBothCarSides = false)
    {
        if (LevelOfDetail > 1) return;
        UseMetal().AddBar(new(x, y, z - 0.16f), new(x, y, z), radius, isOnBothCarSides);
        var sideCount = LevelOfDetail == 0 ? 8 : 4;
        UseFixedColour(new(8, 8, 10), gloss: 0.1f);
        foreach (var side in isOnBothCarSides ? new[] { -1f, 1 } : [1])
        {
            var middle = Point(new(x * side, y, z - 0.02f));
            for (var i = 0; i < sideCount; i++) Builder.AddTriangle(middle, AddRimPoint(i), AddRimPoint(i + 1));

            int AddRimPoint(int i)
            {
                var (sin, cos) = MathF.SinCos(MathF.Tau * i / sideCount);
                return Point(new(x * side + cos * radius, y + sin * radius, z - 0.004f));
            }
        }
    }

    public CarMeshBuilder AddBox(float x, float y, float z, float width, float height, float length,
        bool isOnBothCarSides = false)
    {
        if (isOnBothCarSides) AddBox(-x, y, z, width, height, length);
        var halfSize = new Vector3(width, height, length) / 2;
        AddRotatedBox(new Vector3(x, y, z), halfSize with { Y = 0, Z = 0 }, halfSize with { X = 0, Z = 0 },
            halfSize with { X = 0, Y = 0 });
        return this;
    }

    /// <summary>Adds a box. The three vectors lead from its centre to the middles of three of its sides.</summary>
    public void AddRotatedBox(Vector3 centre, Vector3 x, Vector3 y, Vector3 z)
    {
        if (Vector3.Dot(Vector3.Cross(x, y), z) < 0) x = -x;
        AddSide(x, y, z);
        AddSide(-x, z, y);
        AddSide(y, z, x);
        AddSide(-y, x, z);
        AddSide(z, x, y);
        AddSide(-z, y, x);

        void AddSide(Vector3 outward, Vector3 u, Vector3 v)
        {
            var faceCentre = centre + outward;
            var side = faceCentre.X < -0.001f ? -1f : 1;
            Builder.AddQuad(Point(faceCentre - u - v, side), Point(faceCentre + u - v, side),
                Point(faceCentre + u + v, side), Point(faceCentre - u + v, side));
        }
    }

    /// <summary>Adds a flat, upright panel to each side of the car. Its outline is a list of points (z, y).</summary>
    public CarMeshBuilder Panel(float x, float thickness, params (float Z, float Y)[] outline)
    {
        // The points of the outline may be in either order. Reverse them
        // if necessary, because the panel would otherwise be inside out.
        var area = 0f;
        for (var i = 0; i < outline.Length; i++)
        {
            var from = outline[i];
            var to = outline[(i + 1) % outline.Length];
            area += from.Z * to.Y - to.Z * from.Y;
        }
        if (area < 0) Array.Reverse(outline);
        foreach (var side in new[] { -1f, 1 })
        foreach (var innerOrOuterFace in new[] { -1f, 1 })
        {
            var faceX = (x + innerOrOuterFace * thickness / 2) * side;
            var faceNormalX = innerOrOuterFace * side;
            for (var i = 1; i + 1 < outline.Length; i++)
            {
                var a = Corner(outline[0]);
                var b = Corner(outline[i]);
                var c = Corner(outline[i + 1]);
                if (faceNormalX < 0)
                    Builder.AddTriangle(a, b, c);
                else
                    Builder.AddTriangle(a, c, b);
            }
            if (innerOrOuterFace < 0) continue;
            for (var i = 0; i < outline.Length; i++)
            {
                var from = outline[i];
                var to = outline[(i + 1) % outline.Length];
                var innerX = (x - thickness / 2) * side;
                var a = Point(new(faceX, from.Y, from.Z), side);
                var b = Point(new(faceX, to.Y, to.Z), side);
                var c = Point(new(innerX, to.Y, to.Z), side);
                var d = Point(new(innerX, from.Y, from.Z), side);
                if (side > 0)
                    Builder.AddQuad(a, b, c, d);
                else
                    Builder.AddQuad(a, d, c, b);
            }

            // An inner face shows the paint of the car's other side, because letters would be mirrored otherwise.
            int Corner((float Z, float Y) point) => Point(new(faceX, point.Y, point.Z), faceNormalX);
        }
        return this;
    }

    /// <summary>
    /// Adds a wing across the car. Its front edge is at this position, and its back edge is raised by the angle.
    /// </summary>
    public CarMeshBuilder AddWing(float halfWidth, float y, float z, float chord, float pitchDegrees,
        float thickness = 0.02f, float sweepBackPerMetre = 0, float innerX = 0)
    {
        var (sin, cos) = MathF.SinCos(pitchDegrees * MathF.PI / 180);
        var halfChord = new Vector3(0, sin, cos) * (chord / 2);
        var up = new Vector3(0, cos, -sin) * (thickness / 2);
        foreach (var side in new[] { -1f, 1 })
        {
            var halfSpan = new Vector3((halfWidth - innerX) / 2, 0, sweepBackPerMetre * (halfWidth - innerX) / 2);
            var centre = new Vector3((halfWidth + innerX) / 2, y, z + sweepBackPerMetre * (halfWidth + innerX) / 2)
                + halfChord;
            AddRotatedBox(centre * new Vector3(side, 1, 1), halfSpan * new Vector3(side, 1, 1), up, halfChord);
        }
        return this;
    }

    /// <summary>Adds a round bar between two points.</summary>
    public CarMeshBuilder AddBar(Vector3 from, Vector3 to, float radius, bool isOnBothCarSides = false)
    {
        if (isOnBothCarSides) AddBar(from * new Vector3(-1, 1, 1), to * new Vector3(-1, 1, 1), radius);
        var sideCount = LevelOfDetail == 0 ? 8 : 3;
        var direction = Vector3.Normalize(to - from);
        var u = Vector3.Normalize(Vector3.Cross(direction,
            MathF.Abs(direction.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX)) * radius;
        var v = Vector3.Cross(direction, u);
        for (var i = 0; i < sideCount; i++)
        {
            var (sin, cos) = MathF.SinCos(MathF.Tau * i / sideCount);
            var (nextSin, nextCos) = MathF.SinCos(MathF.Tau * (i + 1) / sideCount);
            var (a, b) = (u * cos + v * sin, u * nextCos + v * nextSin);
            Builder.AddQuad(Point(from + a), Point(from + b), Point(to + b), Point(to + a));
        }
        return this;
    }

    /// <summary>Adds a ball or an ellipsoid, for helmets and mirrors.</summary>
    public CarMeshBuilder AddBall(Vector3 centre, Vector3 radius, bool isOnBothCarSides = false)
    {
        if (isOnBothCarSides) AddBall(centre * new Vector3(-1, 1, 1), radius);
        var (sideCount, ringCount) = LevelOfDetail switch { 0 => (16, 10), 1 => (8, 5), _ => (5, 3) };
        for (var i = 0; i < sideCount; i++)
        for (var k = 0; k < ringCount; k++)
            Builder.AddQuad(At(i, k), At(i + 1, k), At(i + 1, k + 1), At(i, k + 1));
        return this;

        int At(int i, int k)
        {
            var (s, c) = MathF.SinCos(MathF.Tau * i / sideCount);
            var (ringRadius, height) = MathF.SinCos(MathF.PI * k / ringCount);
            return Point(centre + new Vector3(c * ringRadius, height, s * ringRadius) * radius);
        }
    }

    /// <summary>
    /// Finishes the mesh. Mirrors the car, so that its nose points to +z instead
    /// of -z, and darkens corners, because little light reaches them.
    /// </summary>
    public Mesh Build(string name)
    {
        var mirroredCarBuilder = new MeshBuilder();
        mirroredCarBuilder.Add(Builder, Matrix4x4.CreateScale(1, 1, -1));
        mirroredCarBuilder.SmoothShading(42);
        mirroredCarBuilder.BakeAmbientOcclusion(rayCount: LevelOfDetail == 0 ? 40 : 24);
        return mirroredCarBuilder.Build(name);
    }
}
