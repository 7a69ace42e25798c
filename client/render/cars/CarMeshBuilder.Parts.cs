using System.Numerics;
using SkiaSharp;

/// <summary>Simple shapes for all that is fixed to a body, such as wings, bars, mirrors and exhausts.</summary>
internal sealed partial class CarMeshBuilder
{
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
}
