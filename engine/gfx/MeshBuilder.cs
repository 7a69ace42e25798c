using System.Numerics;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Builds a mesh from triangles. The front of a triangle a, b, c is where cross(b − a, c − a)
/// points. Colour, surface and occlusion apply to all points that are added after they are set.
/// </summary>
public sealed class MeshBuilder
{
    private readonly List<Vertex> _vertices = [];
    private readonly List<int> _indices = [];

    public SKColor Color { get; set; } = SKColors.White;
    public SurfaceKind Surface { get; set; }
    public float Gloss { get; set; }
    public float AmbientLightFraction { get; set; } = 1;

    public int Count => _vertices.Count;
    public int TriangleCount => _indices.Count / 3;
    public List<Vertex> Vertices => _vertices;

    public int Point(Vector3 position, Vector2 uv = default, Vector3 normal = default)
    {
        _vertices.Add(new Vertex
        {
            Position = position,
            Uv = uv,
            Normal = normal,
            Color = GpuColorConverter.Pack(Color),
            AmbientLightFraction = AmbientLightFraction,
            PackedSurfaceAndGloss = (int)Surface + Math.Clamp(Gloss, 0, 0.99f),
        });
        return _vertices.Count - 1;
    }

    public void AddTriangle(int a, int b, int c)
    {
        _indices.Add(a);
        _indices.Add(b);
        _indices.Add(c);
    }

    /// <summary>Adds a four-sided face from four points, in their order round its edge.</summary>
    public void AddQuad(int a, int b, int c, int d)
    {
        AddTriangle(a, b, c);
        AddTriangle(a, c, d);
    }

    /// <summary>
    /// Adds a flat four-sided face with a texture over all of it:
    /// a is its top left corner, the others follow clockwise.
    /// </summary>
    public void AddFace(Vector3 a, Vector3 b, Vector3 c, Vector3 d) => AddFace(a, b, c, d, default, Vector2.One);

    public void AddFace(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector2 from, Vector2 to)
    {
        var normal = Vector3.Normalize(Vector3.Cross(b - a, c - a));
        AddQuad(Point(a, from, normal), Point(b, new(to.X, from.Y), normal), Point(c, to, normal),
            Point(d, new(from.X, to.Y), normal));
    }

    public void AddBox(Vector3 centre, Vector3 size)
    {
        var x = new Vector3(size.X / 2, 0, 0);
        var y = new Vector3(0, size.Y / 2, 0);
        var z = new Vector3(0, 0, size.Z / 2);
        AddSide(x, y, z);
        AddSide(-x, y, -z);
        AddSide(z, y, -x);
        AddSide(-z, y, x);
        AddSide(y, -z, -x);
        AddSide(-y, z, -x);

        void AddSide(Vector3 outward, Vector3 up, Vector3 right)
        {
            var sideCentre = centre + outward;
            AddFace(sideCentre + up - right, sideCentre + up + right, sideCentre - up + right, sideCentre - up - right);
        }
    }

    /// <summary>
    /// Adds a round shape, like a vase: a profile of (radius, height) points that
    /// is rotated round the vertical axis through <paramref name="origin"/>.
    /// </summary>
    public void AddRoundShape(Vector3 origin, ReadOnlySpan<Vector2> profile, int sideCount)
    {
        var first = Count;
        for (var side = 0; side <= sideCount; side++)
        {
            var angle = MathF.Tau * side / sideCount;
            for (var i = 0; i < profile.Length; i++)
                Point(
                    origin + new Vector3(MathF.Sin(angle) * profile[i].X, profile[i].Y,
                        MathF.Cos(angle) * profile[i].X),
                    new(side / (float)sideCount, i / (float)Math.Max(1, profile.Length - 1)));
        }
        for (var side = 0; side < sideCount; side++)
        for (var i = 0; i + 1 < profile.Length; i++)
        {
            var a = first + side * profile.Length + i;
            var b = a + profile.Length;
            if (profile[i].X > 0) AddTriangle(a, b, a + 1);
            if (profile[i + 1].X > 0) AddTriangle(a + 1, b, b + 1);
        }
    }

    /// <summary>
    /// Adds a flat disc on the ground, such as a studio's floor. Its texture coordinates are in metres from the middle.
    /// </summary>
    public void AddDisc(Vector3 centre, float radius, int sideCount = 48)
    {
        var centreIndex = Point(centre, default, Vector3.UnitY);
        for (var i = 0; i <= sideCount; i++)
        {
            var (x, z) = MathF.SinCos(MathF.Tau * i / sideCount);
            Point(centre + new Vector3(x * radius, 0, z * radius), new(x * radius, z * radius), Vector3.UnitY);
            if (i > 0) AddTriangle(centreIndex, centreIndex + i, centreIndex + i + 1);
        }
    }

    /// <summary>
    /// Adds a rectangle that is painted on the ground, for materials with the shader Mark.
    /// The mesh is a little larger than the paint, to leave room for the soft edge.
    /// </summary>
    /// <param name="right">The vector from the rectangle's centre to the middle of its right edge.</param>
    /// <param name="ahead">The vector from the rectangle's centre to the middle of its front edge.</param>
    public void Mark(Vector3 centre, Vector3 right, Vector3 ahead, float softEdgeWidth = 0.45f)
    {
        var (width, length) = (right.Length(), ahead.Length());
        var (x, z) = (right / width, ahead / length);
        var first = Count;
        foreach (var (a, b) in (ReadOnlySpan<(int, int)>)[(-1, -1), (-1, 1), (1, 1), (1, -1)])
        {
            var uv = new Vector2(a * (width + softEdgeWidth), b * (length + softEdgeWidth));
            var index = Point(centre + x * uv.X + z * uv.Y, uv, Vector3.Normalize(Vector3.Cross(z, x)));
            _vertices[index] = _vertices[index] with { AmbientLightFraction = width, PackedSurfaceAndGloss = length };
        }
        AddQuad(first, first + 1, first + 2, first + 3);
    }

    /// <summary>Adds a copy of another builder's triangles, moved, rotated and scaled by a matrix.</summary>
    public void Add(MeshBuilder other, in Matrix4x4 place)
    {
        var first = Count;
        foreach (var vertex in other._vertices)
            _vertices.Add(vertex with
            {
                Position = Vector3.Transform(vertex.Position, place),
                Normal = vertex.Normal == default
                    ? default
                    : Vector3.Normalize(Vector3.TransformNormal(vertex.Normal, place)),
            });

        // Mirroring reverses the order of the corners, so swap two of them.
        var isMirrored = place.GetDeterminant() < 0;
        for (var i = 0; i < other._indices.Count; i += 3)
            AddTriangle(first + other._indices[i], first + other._indices[i + (isMirrored ? 2 : 1)],
                first + other._indices[i + (isMirrored ? 1 : 2)]);
    }

    /// <summary>Adds a mirror image of all triangles so far, on the other side of x = 0.</summary>
    public void AddMirrorImage()
    {
        var copy = new MeshBuilder();
        copy._vertices.AddRange(_vertices);
        copy._indices.AddRange(_indices);
        Add(copy, Matrix4x4.CreateScale(-1, 1, 1));
    }

    /// <summary>
    /// Smooths the shading, so that round shapes look round and edges stay sharp:
    /// where faces meet at less than <paramref name="maxAngle"/> degrees, their
    /// points get the average normal. Points that already have a normal keep it.
    /// </summary>
    public void SmoothShading(float maxAngle = 40)
    {
        var limit = MathF.Cos(maxAngle * MathF.PI / 180);
        var faceNormals = new Vector3[_indices.Count / 3];
        var weightedNormals = new Vector3[faceNormals.Length];
        for (var i = 0; i < faceNormals.Length; i++)
        {
            var a = _vertices[_indices[i * 3]].Position;
            weightedNormals[i] = Vector3.Cross(_vertices[_indices[i * 3 + 1]].Position - a,
                _vertices[_indices[i * 3 + 2]].Position - a);
            faceNormals[i] = weightedNormals[i].LengthSquared() > 1e-16f
                ? Vector3.Normalize(weightedNormals[i])
                : Vector3.Zero;
        }

        var facesByPosition = new Dictionary<(int, int, int), List<int>>();
        for (var i = 0; i < _indices.Count; i++)
        {
            var key = Key(_vertices[_indices[i]].Position);
            if (!facesByPosition.TryGetValue(key, out var list)) facesByPosition[key] = list = [];
            if (!list.Contains(i / 3)) list.Add(i / 3);
        }

        // Where faces meet at a larger angle, split the point, so that each side has a normal of its own.
        var splitVertices = new Dictionary<(int Vertex, (int, int, int) Normal), int>();
        for (var i = 0; i < _indices.Count; i++)
        {
            var vertex = _vertices[_indices[i]];
            if (vertex.Normal != default) continue;
            var own = faceNormals[i / 3];
            var sum = Vector3.Zero;
            foreach (var face in facesByPosition[Key(vertex.Position)])
                if (Vector3.Dot(faceNormals[face], own) >= limit)
                    sum += weightedNormals[face];
            var normal = own == default ? Vector3.UnitY : own;
            if (sum.LengthSquared() > 1e-20f) normal = Vector3.Normalize(sum);
            var key = (_indices[i], Key(normal));
            if (!splitVertices.TryGetValue(key, out var index))
            {
                index = _vertices.Count;
                _vertices.Add(vertex with { Normal = normal });
                splitVertices[key] = index;
            }
            _indices[i] = index;
        }
        RemoveUnusedVertices();

        static (int, int, int) Key(Vector3 position) =>
            ((int)MathF.Round(position.X * 2000), (int)MathF.Round(position.Y * 2000),
                (int)MathF.Round(position.Z * 2000));
    }

    private void RemoveUnusedVertices()
    {
        var places = new int[_vertices.Count];
        Array.Fill(places, -1);
        var usedVertices = new List<Vertex>();
        for (var i = 0; i < _indices.Count; i++)
        {
            ref var place = ref places[_indices[i]];
            if (place < 0)
            {
                place = usedVertices.Count;
                usedVertices.Add(_vertices[_indices[i]]);
            }
            _indices[i] = place;
        }
        _vertices.Clear();
        _vertices.AddRange(usedVertices);
    }

    /// <summary>
    /// Darkens corners (ambient occlusion): rays from every point test whether other triangles are close. The
    /// ground at height 0 also darkens points, but less than triangles do. Call after <see cref="SmoothShading"/>.
    /// </summary>
    /// <returns>
    /// How much light reaches each point, from 0 to 1. To build the same shape in other
    /// colours, pass these values to <see cref="Darken"/> instead of computing them again.
    /// </returns>
    public float[] BakeAmbientOcclusion(float maxDistance = 1.2f, float lightBlockedByGround = 0.55f, int rayCount = 40)
    {
        var grid = new TriangleLookupGrid(_vertices, _indices, maxDistance);
        var directions = new Vector3[rayCount];
        for (var i = 0; i < rayCount; i++)
        {
            // The rays are spread over a hemisphere, but denser towards its top, because light from there counts more.
            var height = MathF.Sqrt(1 - (i + 0.5f) / rayCount);
            var angle = i * 2.399963f;
            var radius = MathF.Sqrt(1 - height * height);
            directions[i] = new(radius * MathF.Cos(angle), height, radius * MathF.Sin(angle));
        }
        var vertices = _vertices.ToArray();
        var lightLevels = new float[vertices.Length];
        Parallel.For(0, vertices.Length, BackgroundWork.ParallelLoopOptions, i =>
        {
            ref readonly var vertex = ref vertices[i];
            var up = vertex.Normal == default ? Vector3.UnitY : vertex.Normal;
            var side = Vector3.Normalize(Vector3.Cross(MathF.Abs(up.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX, up));
            var front = Vector3.Cross(up, side);
            var from = vertex.Position + up * 0.01f;
            var light = 0f;
            foreach (var direction in directions)
            {
                var ray = side * direction.X + up * direction.Y + front * direction.Z;
                if (grid.HitsTriangle(from, ray, maxDistance)) continue;
                var down = ray.Y < 0 && -from.Y / ray.Y < maxDistance * 2;
                light += down ? 1 - lightBlockedByGround : 1;
            }
            lightLevels[i] = light / directions.Length;
        });
        Darken(lightLevels);
        return lightLevels;
    }

    public void Darken(ReadOnlySpan<float> lightLevels)
    {
        var vertices = System.Runtime.InteropServices.CollectionsMarshal.AsSpan(_vertices);
        for (var i = 0; i < lightLevels.Length; i++) vertices[i].AmbientLightFraction *= lightLevels[i];
    }

    /// <summary>
    /// Splits the mesh into several pieces, so that those outside the camera's view needn't be drawn.
    /// </summary>
    /// <param name="getPieceOfTriangle">
    /// Returns the number of the piece to which a triangle belongs, from the triangle's number.
    /// </param>
    public IEnumerable<MeshBuilder> Split(Func<int, int> getPieceOfTriangle)
    {
        foreach (var trianglesOfPiece in Enumerable.Range(0, TriangleCount).GroupBy(getPieceOfTriangle))
        {
            var piece = new MeshBuilder();
            var newIndices = new Dictionary<int, int>();
            foreach (var corner in trianglesOfPiece.SelectMany(number => _indices.GetRange(number * 3, 3)))
            {
                if (newIndices.TryAdd(corner, piece.Count)) piece._vertices.Add(_vertices[corner]);
                piece._indices.Add(newIndices[corner]);
            }
            yield return piece;
        }
    }

    public Mesh Build(string name)
    {
        if (_vertices.Exists(static vertex => vertex.Normal == default)) SmoothShading();
        return new Mesh(name, [.. _vertices], [.. _indices]);
    }
}

/// <summary>Sorts triangles into the cells of a grid, so that a ray is only tested against those near it.</summary>
internal sealed class TriangleLookupGrid
{
    private readonly Dictionary<(int, int, int), List<int>> _cells = [];
    private readonly Vector3[] _corners;
    private readonly float _cellSize;

    public TriangleLookupGrid(List<Vertex> vertices, List<int> indices, float maxDistance)
    {
        _cellSize = maxDistance / 4;
        _corners = new Vector3[indices.Count];
        for (var i = 0; i < indices.Count; i++) _corners[i] = vertices[indices[i]].Position;
        for (var i = 0; i < _corners.Length; i += 3)
        {
            var from = GetCell(Vector3.Min(Vector3.Min(_corners[i], _corners[i + 1]), _corners[i + 2]));
            var to = GetCell(Vector3.Max(Vector3.Max(_corners[i], _corners[i + 1]), _corners[i + 2]));
            for (var x = from.Item1; x <= to.Item1; x++)
            for (var y = from.Item2; y <= to.Item2; y++)
            for (var z = from.Item3; z <= to.Item3; z++)
            {
                if (!_cells.TryGetValue((x, y, z), out var list)) _cells[(x, y, z)] = list = [];
                list.Add(i);
            }
        }
    }

    private (int, int, int) GetCell(Vector3 position) =>
        ((int)MathF.Floor(position.X / _cellSize), (int)MathF.Floor(position.Y / _cellSize),
            (int)MathF.Floor(position.Z / _cellSize));

    public bool HitsTriangle(Vector3 from, Vector3 direction, float maxDistance)
    {
        // Follow the ray in steps of half a cell. This may miss a cell
        // that the ray only touches, which hardly changes the result.
        var last = (int.MinValue, 0, 0);
        for (var distance = 0f; distance < maxDistance; distance += _cellSize * 0.5f)
        {
            var cell = GetCell(from + direction * distance);
            if (cell == last) continue;
            last = cell;
            if (!_cells.TryGetValue(cell, out var list)) continue;
            foreach (var i in list)
                if (IsTriangleHit(from, direction, _corners[i], _corners[i + 1], _corners[i + 2], maxDistance))
                    return true;
        }
        return false;
    }

    private static bool IsTriangleHit(Vector3 from, Vector3 direction, Vector3 a, Vector3 b, Vector3 c,
        float maxDistance)
    {
        var ab = b - a;
        var ac = c - a;
        var p = Vector3.Cross(direction, ac);
        var determinant = Vector3.Dot(ab, p);
        if (MathF.Abs(determinant) < 1e-9f) return false;
        var inverseDeterminant = 1 / determinant;
        var t = from - a;
        var u = Vector3.Dot(t, p) * inverseDeterminant;
        if (u is < 0 or > 1) return false;
        var q = Vector3.Cross(t, ab);
        var v = Vector3.Dot(direction, q) * inverseDeterminant;
        if (v < 0 || u + v > 1) return false;
        var distance = Vector3.Dot(ac, q) * inverseDeterminant;
        return distance > 0.004f && distance < maxDistance;
    }
}
