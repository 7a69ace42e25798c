using System.Globalization;
using System.Numerics;
using SkiaSharp;

/// <summary>The surface of a car body. A table gives cross-sections of one half of the car; in between they are interpolated.</summary>
internal sealed class Loft
{
    private readonly float[] _z;
    private readonly Vector2[][] _points;

    public Loft(string table)
    {
        var rows = table.Split('\n', StringSplitOptions.RemoveEmptyEntries);
        _z = new float[rows.Length];
        _points = new Vector2[rows.Length][];
        for (var i = 0; i < rows.Length; i++)
        {
            var parts = rows[i].Split(':');
            _z[i] = Number(parts[0]);
            _points[i] = [.. parts[1].Split(',').Select(point =>
            {
                var numbers = point.Trim().Split(' ');
                return numbers.Length == 1 ? new Vector2(0, Number(numbers[0])) : new(Number(numbers[0]), Number(numbers[1]));
            })];
        }

        static float Number(string text) => float.Parse(text, CultureInfo.InvariantCulture);
    }

    public float Front => _z[0];
    public float Back => _z[^1];
    public int Segments => _points[0].Length - 1;

    /// <summary>Whether the cross-sections end in the middle of the car. Those of side pods end where they meet the body.</summary>
    public bool Closed => _points[0][^1].X == 0;

    /// <summary>
    /// The positions along the car at which the mesh gets a ring of points:
    /// at the rows of the table, and in between about every <paramref name="step"/> metres.
    /// </summary>
    public List<float> Rings(float step)
    {
        var rings = new List<float> { _z[0] };
        for (var i = 1; i < _z.Length; i++)
        {
            var gap = _z[i] - rings[^1];
            if (gap < step * 0.5f && i < _z.Length - 1) continue;
            var cuts = Math.Max(1, (int)MathF.Ceiling(gap / step - 0.2f));
            var from = rings[^1];
            for (var k = 1; k <= cuts; k++) rings.Add(from + gap * k / cuts);
        }
        return rings;
    }

    /// <summary>The cross-section at a position along the car, as a line of points from the sill upward.</summary>
    public Vector2[] Section(float z, int cuts)
    {
        var row = 0;
        while (row < _z.Length - 2 && z > _z[row + 1]) row++;
        var t = Math.Clamp((z - _z[row]) / (_z[row + 1] - _z[row]), 0, 1);
        var control = new Vector2[Segments + 1];
        for (var i = 0; i < control.Length; i++)
            control[i] = new(Between(row, t, k => _points[k][i].X), Between(row, t, k => _points[k][i].Y));

        var section = new Vector2[Segments * cuts + 1];
        for (var i = 0; i < section.Length; i++)
        {
            var segment = Math.Min(i / cuts, Segments - 1);
            var u = i / (float)cuts - segment;
            var (p1, p2) = (control[segment], control[segment + 1]);
            var m1 = Limit((p2 - control[Math.Max(segment - 1, 0)]) / 2, p2 - p1);
            var m2 = Limit((segment + 2 < control.Length ? control[segment + 2] : Closed ? new Vector2(-control[segment].X, control[segment].Y) : p2) / 2 - p1 / 2, p2 - p1);
            if (segment == 0) m1 = (p2 - p1) / 2;
            section[i] = Hermite(p1, m1, p2, m2, u);
        }
        return section;

        static Vector2 Limit(Vector2 tangent, Vector2 edge) => tangent.Length() is var length && length > edge.Length() ? tangent * (edge.Length() / length) : tangent;
    }

    /// <summary>Interpolates a value between two rows. The result always lies between the two, so that no bumps appear.</summary>
    private float Between(int row, float t, Func<int, float> value)
    {
        var (a, b) = (value(row), value(row + 1));
        var width = _z[row + 1] - _z[row];
        var (m1, m2) = (Slope(row) * width, Slope(row + 1) * width);
        var (t2, t3) = (t * t, t * t * t);
        return (2 * t3 - 3 * t2 + 1) * a + (t3 - 2 * t2 + t) * m1 + (3 * t2 - 2 * t3) * b + (t3 - t2) * m2;

        float Slope(int k)
        {
            if (k == 0 || k == _z.Length - 1) return k == 0 ? (value(1) - value(0)) / (_z[1] - _z[0]) : (value(k) - value(k - 1)) / (_z[k] - _z[k - 1]);
            var (before, after) = ((value(k) - value(k - 1)) / (_z[k] - _z[k - 1]), (value(k + 1) - value(k)) / (_z[k + 1] - _z[k]));
            return before * after <= 0 ? 0 : 2 * before * after / (before + after);
        }
    }

    private static Vector2 Hermite(Vector2 a, Vector2 m1, Vector2 b, Vector2 m2, float t)
    {
        var (t2, t3) = (t * t, t * t * t);
        return (2 * t3 - 3 * t2 + 1) * a + (t3 - 2 * t2 + t) * m1 + (3 * t2 - 2 * t3) * b + (t3 - t2) * m2;
    }
}

/// <summary>Builds the mesh of a car, whose nose points to -z. Parts that the livery paints get texture coordinates on its sheet.</summary>
internal sealed class CarBody(int level)
{
    public readonly MeshBuilder Mesh = new();
    public readonly int Level = level;
    private bool _painted = true;
    private int _swatch = -1;

    private static readonly SKColor Dark = new(24, 25, 30, 0);

    public CarBody Painted(float gloss = 0.86f)
    {
        (_painted, _swatch, Mesh.Color, Mesh.Kind, Mesh.Gloss) = (true, -1, SKColors.White, SurfaceKind.Plain, gloss);
        return this;
    }

    /// <summary>Paints the parts that are added next in one of the livery's plain colours.</summary>
    public CarBody Colour(int swatch, float gloss = 0.8f)
    {
        Painted(gloss);
        _swatch = swatch;
        return this;
    }

    public CarBody Own(SKColor colour, SurfaceKind kind = SurfaceKind.Plain, float gloss = 0.5f)
    {
        (_painted, _swatch, Mesh.Color, Mesh.Kind, Mesh.Gloss) = (false, -1, colour.WithAlpha(0), kind, gloss);
        return this;
    }

    public CarBody Carbon() => Own(Dark, gloss: 0.34f);
    public CarBody Glass() => Own(new(16, 19, 26), SurfaceKind.Glass, 0.97f);
    public CarBody Metal() => Own(new(176, 180, 188), SurfaceKind.Metal, 0.8f);
    public CarBody Lamp(SKColor colour) => Own(colour, SurfaceKind.Lamp);

    private int Point(Vector3 at, float side = 0)
    {
        var uv = !_painted ? default : _swatch >= 0 ? LiverySheet.Swatch(_swatch) : LiverySheet.Place(at, side);
        return Mesh.Point(at, uv);
    }

    /// <summary>Adds both halves of a surface, with wheel arches cut into its lower edge.</summary>
    /// <param name="look">Chooses the material before each cell is added, by its position along the car and its column.</param>
    /// <param name="openBack">Whether the back stays open, to be closed by <see cref="Tail"/>.</param>
    public void Skin(Loft loft, (float Z, float Radius)[] arches, Action<float, float>? look = null, bool openBack = false)
    {
        var cuts = Level switch { 0 => 3, 1 => 2, _ => 1 };
        var rings = loft.Rings(Level switch { 0 => 0.17f, 1 => 0.42f, _ => 0.9f });
        foreach (var (z, radius) in arches)
        {
            rings.RemoveAll(ring => MathF.Abs(ring - z) < radius + 0.02f && ring != loft.Front && ring != loft.Back);
            var steps = Level switch { 0 => 12, 1 => 8, _ => 4 };
            for (var i = 0; i <= steps; i++) rings.Add(z - radius * MathF.Cos(MathF.PI * i / steps));
            // Another ring right beside each end of the arch lets the flank end upright there.
            rings.Add(z - radius - 0.004f);
            rings.Add(z + radius + 0.004f);
        }
        rings.Sort();

        var columns = loft.Segments * cuts + 1;
        var grid = rings.ConvertAll(z =>
        {
            var section = loft.Section(z, cuts);
            var lowest = -1f;
            foreach (var (axle, radius) in arches)
                if (MathF.Abs(z - axle) <= radius + 1e-4f) lowest = radius - 0.04f + MathF.Sqrt(Math.Max(0, radius * radius - (z - axle) * (z - axle)));
            return lowest > section[0].Y ? Above(section, lowest) : section;
        });
        foreach (var side in new[] { -1f, 1 })
            for (var row = 0; row + 1 < rings.Count; row++)
                for (var column = 0; column + 1 < columns; column++)
                {
                    look?.Invoke((rings[row] + rings[row + 1]) / 2, (column + 0.5f) / cuts);
                    var (a, b) = (At(row, column), At(row + 1, column));
                    var (c, d) = (At(row + 1, column + 1), At(row, column + 1));
                    if (side > 0) Mesh.Quad(Point(a, side), Point(d, side), Point(c, side), Point(b, side));
                    else Mesh.Quad(Point(a, side), Point(b, side), Point(c, side), Point(d, side));

                    Vector3 At(int r, int k) => new(grid[r][k].X * side, grid[r][k].Y, rings[r]);
                }

        // Front and back are closed towards the middle.
        foreach (var (row, turned) in openBack ? [(0, false)] : new[] { (0, false), (rings.Count - 1, true) })
            for (var column = 0; column + 1 < columns; column++)
            {
                if (row == 0) look?.Invoke(rings[0], 0.5f);
                else Carbon();
                var (p, q) = (grid[row][column], grid[row][column + 1]);
                var inner = loft.Closed ? 0 : grid[row][^1].X;
                foreach (var side in new[] { -1f, 1 })
                {
                    var (a, b) = (new Vector3(p.X * side, p.Y, rings[row]), new Vector3(q.X * side, q.Y, rings[row]));
                    var (c, d) = (new Vector3(inner * side, q.Y, rings[row]), new Vector3(inner * side, p.Y, rings[row]));
                    if (side > 0 != turned) Mesh.Quad(Point(a, side), Point(d, side), Point(c, side), Point(b, side));
                    else Mesh.Quad(Point(a, side), Point(b, side), Point(c, side), Point(d, side));
                }
            }
        foreach (var (z, radius) in arches) Liner(loft, z, radius);
        Painted();
    }

    /// <summary>Lifts the sill over the wheel; the flank keeps its width.</summary>
    private static Vector2[] Above(Vector2[] section, float height)
    {
        var above = (Vector2[])section.Clone();
        for (var i = 0; i < above.Length; i++) above[i].Y = Math.Max(above[i].Y, height + 0.006f * i);
        return above;
    }

    /// <summary>Adds the dark inside of a wheel arch.</summary>
    private void Liner(Loft loft, float z, float radius)
    {
        Own(new(14, 14, 17), gloss: 0.1f);
        var steps = Level == 0 ? 12 : 6;
        var outer = loft.Section(z, 1).Max(point => point.X) - 0.015f;
        foreach (var side in new[] { -1f, 1 })
            for (var i = 0; i < steps; i++)
            {
                var (a, b) = (At(i, outer), At(i + 1, outer));
                var (c, d) = (At(i + 1, outer - 0.42f), At(i, outer - 0.42f));
                var middle = new Vector3((outer - 0.42f) * side, radius - 0.04f, z);
                if (side > 0)
                {
                    Mesh.Quad(Point(a), Point(b), Point(c), Point(d));
                    Mesh.Triangle(Point(d), Point(c), Point(middle));
                }
                else
                {
                    Mesh.Quad(Point(a), Point(d), Point(c), Point(b));
                    Mesh.Triangle(Point(d), Point(middle), Point(c));
                }

                Vector3 At(int k, float x)
                {
                    var (sin, cos) = MathF.SinCos(MathF.PI * k / steps);
                    return new(x * side, radius - 0.04f + radius * sin, z - radius * cos);
                }
            }
    }

    /// <summary>
    /// Closes the back of a body with a grid of cells that is bent round the corners.
    /// </summary>
    /// <param name="rows">
    /// From below: the height of each row, as a share of the whole height or, below
    /// the sill, in negative metres; and how far the row stands out, in metres.
    /// </param>
    /// <param name="columns">From the middle outward, as shares of the width.</param>
    /// <param name="look">Chooses the material before the cell in this row and column is added.</param>
    public void Tail(Loft loft, (float Share, float Out)[] rows, float[] columns, Action<int, int> look)
    {
        var outline = loft.Section(loft.Back, 4);
        const int shoulder = 8;

        // Seen from far away, every other row is enough.
        var step = Level > 1 ? 2 : 1;
        foreach (var side in new[] { -1f, 1 })
            for (var row = 0; row + 1 < rows.Length; row += step)
                for (var column = 0; column + 1 < columns.Length; column++)
                {
                    look(row, column);
                    var next = Math.Min(row + step, rows.Length - 1);
                    var (a, b, c, d) = (At(row, column), At(row, column + 1), At(next, column + 1), At(next, column));
                    if (side > 0) Mesh.Quad(Point(a, side), Point(b, side), Point(c, side), Point(d, side));
                    else Mesh.Quad(Point(a, side), Point(d, side), Point(c, side), Point(b, side));

                    Vector3 At(int r, int k)
                    {
                        var (share, stands) = rows[r];
                        var bottom = outline[0].Y;
                        var flank = Flank(bottom + Math.Clamp(share, 0, 1) * (outline[shoulder].Y - bottom));
                        var x = columns[k] * flank;
                        var y = bottom + (share < 0 ? share : share * (Deck(x) - bottom));
                        var bend = Math.Max(0, (columns[k] - 0.6f) / 0.4f);
                        return new(x * side, y, loft.Back + stands * (1 - bend * bend));
                    }
                }
        Painted();

        float Flank(float y)
        {
            for (var i = 0; i < shoulder; i++)
                if (y <= outline[i + 1].Y) return float.Lerp(outline[i].X, outline[i + 1].X, Math.Clamp((y - outline[i].Y) / (outline[i + 1].Y - outline[i].Y), 0, 1));
            return outline[shoulder].X;
        }

        float Deck(float x)
        {
            for (var i = shoulder; i + 1 < outline.Length; i++)
                if (x >= outline[i + 1].X) return float.Lerp(outline[i].Y, outline[i + 1].Y, Math.Clamp((outline[i].X - x) / (outline[i].X - outline[i + 1].X), 0, 1));
            return outline[^1].Y;
        }
    }

    // ---- Parts ----

    /// <summary>Adds a flat panel that faces backward.</summary>
    public CarBody Face(float x, float y, float z, float width, float height, bool both = false)
    {
        if (both) Face(-x, y, z, width, height);
        var (w, h) = (width / 2, height / 2);
        Mesh.Quad(Point(new(x - w, y - h, z)), Point(new(x + w, y - h, z)), Point(new(x + w, y + h, z)), Point(new(x - w, y + h, z)));
        return this;
    }

    /// <summary>Puts a lettered part of the livery's sheet on the back of the car.</summary>
    public void Write(SKRect words, float y, float z, float width, float height)
    {
        Painted(0.5f);
        var (w, h) = (width / 2, height / 2);
        Mesh.Quad(At(-w, -h, words.Left, words.Bottom), At(w, -h, words.Right, words.Bottom), At(w, h, words.Right, words.Top), At(-w, h, words.Left, words.Top));

        int At(float x, float up, float u, float v) => Mesh.Point(new(x, y + up, z), new(u, v));
    }

    /// <summary>Adds an exhaust pipe that opens towards the back and is dark inside.</summary>
    public void Exhaust(float x, float y, float z, float radius, bool both = false)
    {
        if (Level > 1) return;
        Metal().Bar(new(x, y, z - 0.16f), new(x, y, z), radius, both);
        var sides = Level == 0 ? 8 : 4;
        Own(new(8, 8, 10), gloss: 0.1f);
        foreach (var side in both ? new[] { -1f, 1 } : [1])
        {
            var middle = Point(new(x * side, y, z - 0.02f));
            for (var i = 0; i < sides; i++) Mesh.Triangle(middle, Rim(i), Rim(i + 1));

            int Rim(int i)
            {
                var (sin, cos) = MathF.SinCos(MathF.Tau * i / sides);
                return Point(new(x * side + cos * radius, y + sin * radius, z - 0.004f));
            }
        }
    }

    public CarBody Box(float x, float y, float z, float width, float height, float length, bool both = false)
    {
        if (both) Box(-x, y, z, width, height, length);
        var half = new Vector3(width, height, length) / 2;
        Plate(new Vector3(x, y, z), half with { Y = 0, Z = 0 }, half with { X = 0, Z = 0 }, half with { X = 0, Y = 0 });
        return this;
    }

    /// <summary>Adds a box, given by its centre and half of each edge.</summary>
    public void Plate(Vector3 centre, Vector3 x, Vector3 y, Vector3 z)
    {
        if (Vector3.Dot(Vector3.Cross(x, y), z) < 0) x = -x;
        Side(x, y, z);
        Side(-x, z, y);
        Side(y, z, x);
        Side(-y, x, z);
        Side(z, x, y);
        Side(-z, y, x);

        void Side(Vector3 outward, Vector3 u, Vector3 v)
        {
            var middle = centre + outward;
            var side = middle.X < -0.001f ? -1f : 1;
            Mesh.Quad(Point(middle - u - v, side), Point(middle + u - v, side), Point(middle + u + v, side), Point(middle - u + v, side));
        }
    }

    /// <summary>A flat panel along the car on both sides, cut to an outline of (z, y) points that goes round from the front.</summary>
    public CarBody Panel(float x, float thick, params (float Z, float Y)[] outline)
    {
        // The outline may be given in either direction. Turn it if necessary, or the panel would be inside out.
        var area = 0f;
        for (var i = 0; i < outline.Length; i++)
        {
            var (from, to) = (outline[i], outline[(i + 1) % outline.Length]);
            area += from.Z * to.Y - to.Z * from.Y;
        }
        if (area < 0) Array.Reverse(outline);
        foreach (var side in new[] { -1f, 1 })
            foreach (var face in new[] { -1f, 1 })
            {
                var at = (x + face * thick / 2) * side;
                var outward = face * side;
                for (var i = 1; i + 1 < outline.Length; i++)
                {
                    var (a, b, c) = (Corner(outline[0]), Corner(outline[i]), Corner(outline[i + 1]));
                    if (outward < 0) Mesh.Triangle(a, b, c);
                    else Mesh.Triangle(a, c, b);
                }
                if (face < 0) continue;
                for (var i = 0; i < outline.Length; i++)
                {
                    var (from, to) = (outline[i], outline[(i + 1) % outline.Length]);
                    var inner = (x - thick / 2) * side;
                    var (a, b) = (Point(new(at, from.Y, from.Z), side), Point(new(at, to.Y, to.Z), side));
                    var (c, d) = (Point(new(inner, to.Y, to.Z), side), Point(new(inner, from.Y, from.Z), side));
                    if (side > 0) Mesh.Quad(a, b, c, d);
                    else Mesh.Quad(a, d, c, b);
                }

                int Corner((float Z, float Y) point) => Point(new(at, point.Y, point.Z), side);
            }
        return this;
    }

    /// <summary>A wing across the car, tilted by degrees, its leading edge at the front.</summary>
    public CarBody Wing(float half, float y, float z, float chord, float degrees, float thick = 0.02f, float sweep = 0, float inner = 0)
    {
        var (sin, cos) = MathF.SinCos(degrees * MathF.PI / 180);
        var along = new Vector3(0, sin, cos) * (chord / 2);
        var up = new Vector3(0, cos, -sin) * (thick / 2);
        foreach (var side in new[] { -1f, 1 })
        {
            var across = new Vector3((half - inner) / 2, 0, sweep * (half - inner) / 2);
            var centre = new Vector3((half + inner) / 2, y, z + sweep * (half + inner) / 2) + along;
            Plate(centre * new Vector3(side, 1, 1), across * new Vector3(side, 1, 1), up, along);
        }
        return this;
    }

    /// <summary>Adds a round bar between two points.</summary>
    public CarBody Bar(Vector3 from, Vector3 to, float radius, bool both = false)
    {
        if (both) Bar(from * new Vector3(-1, 1, 1), to * new Vector3(-1, 1, 1), radius);
        var sides = Level == 0 ? 8 : 3;
        var direction = Vector3.Normalize(to - from);
        var u = Vector3.Normalize(Vector3.Cross(direction, MathF.Abs(direction.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX)) * radius;
        var v = Vector3.Cross(direction, u);
        for (var i = 0; i < sides; i++)
        {
            var (s0, c0) = MathF.SinCos(MathF.Tau * i / sides);
            var (s1, c1) = MathF.SinCos(MathF.Tau * (i + 1) / sides);
            var (a, b) = (u * c0 + v * s0, u * c1 + v * s1);
            Mesh.Quad(Point(from + a), Point(from + b), Point(to + b), Point(to + a));
        }
        return this;
    }

    /// <summary>Adds a ball or an ellipsoid, for helmets and mirrors.</summary>
    public CarBody Ball(Vector3 at, Vector3 radius, bool both = false)
    {
        if (both) Ball(at * new Vector3(-1, 1, 1), radius);
        var (sides, rings) = Level switch { 0 => (16, 10), 1 => (8, 5), _ => (5, 3) };
        for (var i = 0; i < sides; i++)
            for (var k = 0; k < rings; k++)
                Mesh.Quad(At(i, k), At(i + 1, k), At(i + 1, k + 1), At(i, k + 1));
        return this;

        int At(int i, int k)
        {
            var (s, c) = MathF.SinCos(MathF.Tau * i / sides);
            var (ring, height) = MathF.SinCos(MathF.PI * k / rings);
            return Point(at + new Vector3(c * ring, height, s * ring) * radius);
        }
    }

    /// <summary>The finished mesh, turned round to the world's axes, with light and shade baked in.</summary>
    public Mesh Build(string name)
    {
        var turned = new MeshBuilder();
        turned.Add(Mesh, Matrix4x4.CreateScale(1, 1, -1));
        turned.Smooth(42);
        turned.DarkenCorners(rays: Level == 0 ? 40 : 24);
        return turned.Build(name);
    }
}
