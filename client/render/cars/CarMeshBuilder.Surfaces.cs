using System.Numerics;

/// <summary>The curved surfaces of a body, its wheel arches and its tail.</summary>
internal sealed partial class CarMeshBuilder
{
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
            return lowestY > section[0].Y ? RaiseSill(section, lowestY, surface.Closed) : section;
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
    /// <param name="isHalfOfBody">
    /// Whether the cross-section ends in the middle of the car. If not, it is that of a
    /// fender, which has a lower edge on both sides of the wheel.
    /// </param>
    private static Vector2[] RaiseSill(Vector2[] section, float height, bool isHalfOfBody)
    {
        var raisedSection = (Vector2[])section.Clone();
        for (var i = 0; i < raisedSection.Length; i++)
        {
            var pointsFromEdge = isHalfOfBody ? i : Math.Min(i, raisedSection.Length - 1 - i);
            raisedSection[i].Y = Math.Max(raisedSection[i].Y, height + 0.006f * pointsFromEdge);
        }
        return raisedSection;
    }

    /// <summary>Adds the dark inside of a wheel arch.</summary>
    private void AddArchLiner(BodySurface surface, float z, float radius)
    {
        UseFixedColour(new(14, 14, 17), gloss: 0.1f);
        var steps = LevelOfDetail == 0 ? 12 : 6;
        var section = surface.GetCrossSection(z, 1);
        var outerX = section.Max(point => point.X) - 0.015f;
        var innerX = Math.Max(outerX - 0.42f, section[^1].X + 0.015f);
        foreach (var side in new[] { -1f, 1 })
            for (var i = 0; i < steps; i++)
            {
                var (a, b) = (At(i, outerX), At(i + 1, outerX));
                var c = At(i + 1, innerX);
                var d = At(i, innerX);
                var middle = new Vector3(innerX * side, radius - 0.04f, z);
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
}
