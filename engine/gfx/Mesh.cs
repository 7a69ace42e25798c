using System.Numerics;
using System.Runtime.InteropServices;
using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>The material of a surface, which determines how it reflects light.</summary>
public enum SurfaceKind { Plain, Metal, Lamp, Glass, Sign }

[StructLayout(LayoutKind.Sequential)]
public struct Vertex
{
    public Vector3 Position;
    public Vector3 Normal;
    public Vector2 Uv;

    /// <summary>
    /// The colour, with red in the lowest byte. The meaning of alpha depends on the material:
    /// opacity, whether the livery paints this point, or how much rubber lies on the road.
    /// </summary>
    public uint Color;

    /// <summary>How much ambient light reaches this point, from 0 (a dark corner) to 1.</summary>
    public float AmbientLightFraction;

    /// <summary>
    /// Two values in one: the whole part is the <see cref="SurfaceKind"/>,
    /// and the fraction is the gloss, from 0 to 0.99.
    /// </summary>
    public float PackedSurfaceAndGloss;
}

/// <summary>A shape made of triangles, which are copied to the graphics card when it is first drawn.</summary>
public sealed unsafe class Mesh : IDisposable
{
    private readonly Vertex[] _vertices;
    private readonly int[] _indices;
    private uint _vertexArrayId, _vertexBuffer, _indexBuffer;
    private ISceneRenderer? _owner;

    internal Mesh(string name, Vertex[] vertices, int[] indices)
    {
        Name = name;
        _vertices = vertices;
        _indices = indices;
        if (vertices.Length == 0) return;
        Min = new(float.MaxValue);
        Max = new(float.MinValue);
        foreach (ref readonly var vertex in vertices.AsSpan())
        {
            Min = Vector3.Min(Min, vertex.Position);
            Max = Vector3.Max(Max, vertex.Position);
        }
        Centre = (Min + Max) / 2;
        foreach (ref readonly var vertex in vertices.AsSpan())
            Radius = Math.Max(Radius, Vector3.Distance(vertex.Position, Centre));
    }

    public string Name { get; }
    public Vector3 Min { get; }
    public Vector3 Max { get; }
    public Vector3 Centre { get; }
    public float Radius { get; }
    public ReadOnlySpan<Vertex> Vertices => _vertices;
    public ReadOnlySpan<int> Indices => _indices;

    internal uint VertexArrayId
    {
        get
        {
            // Copy the mesh to the graphics card again if that was done
            // for another window, because each window needs its own copy.
            if ((_vertexArrayId == 0 || _owner != World.Current.Renderer) && _vertices.Length > 0) Upload();
            return _vertexArrayId;
        }
    }

    internal bool Uses32BitIndices => _vertices.Length > 65_535;

    private void Upload()
    {
        _owner = World.Current.Renderer;
        _vertexArrayId = Rlgl.LoadVertexArray();
        Rlgl.EnableVertexArray(_vertexArrayId);
        fixed (Vertex* vertices = _vertices)
            _vertexBuffer = Rlgl.LoadVertexBuffer(vertices, _vertices.Length * sizeof(Vertex), false);
        var stride = sizeof(Vertex);
        SetAttribute(0, 3, 0x1406, false, 0);
        SetAttribute(2, 3, 0x1406, false, 12);
        SetAttribute(1, 2, 0x1406, false, 24);
        SetAttribute(3, 4, 0x1401, true, 32);
        SetAttribute(5, 2, 0x1406, false, 36);
        if (Uses32BitIndices)
        {
            fixed (int* indices = _indices)
                _indexBuffer = Rlgl.LoadVertexBufferElement(indices, _indices.Length * 4, false);
        }
        else
        {
            var shortIndices = Array.ConvertAll(_indices, static index => (ushort)index);
            fixed (ushort* indices = shortIndices)
                _indexBuffer = Rlgl.LoadVertexBufferElement(indices, shortIndices.Length * 2, false);
        }
        Rlgl.DisableVertexArray();

        void SetAttribute(uint place, int size, int type, bool normalized, int offset)
        {
            Rlgl.SetVertexAttribute(place, size, type, normalized, stride, offset);
            Rlgl.EnableVertexAttribute(place);
        }

        World.Current.GpuMemory.AddMesh(SizeInBytes);
    }

    private long SizeInBytes => _vertices.Length * (long)sizeof(Vertex) + _indices.Length * (Uses32BitIndices ? 4L : 2);

    /// <summary>
    /// Replaces the vertices, for shapes that change while they are shown. The number of vertices must stay the same.
    /// </summary>
    public void Update(ReadOnlySpan<Vertex> vertices)
    {
        vertices[.._vertices.Length].CopyTo(_vertices);
        if (_vertexArrayId == 0) return;
        fixed (Vertex* data = _vertices)
            Rlgl.UpdateVertexBuffer(_vertexBuffer, data, _vertices.Length * sizeof(Vertex), 0);
    }

    internal void Draw()
    {
        Rlgl.EnableVertexArray(VertexArrayId);
        Gl.DrawElements(_indices.Length, Uses32BitIndices);
    }

    /// <summary>
    /// Draws many copies of the mesh in one call. Shaders read
    /// the data of each copy from the vertex attributes 8 to 11.
    /// </summary>
    internal void DrawInstanced(uint instanceBuffer, int first, int count)
    {
        if (Uses32BitIndices)
        {
            Log.WarningOnce($"{Name} has too many vertices to be drawn in numbers.");
            return;
        }
        Rlgl.EnableVertexArray(VertexArrayId);
        Rlgl.EnableVertexBuffer(instanceBuffer);
        for (var i = 0u; i < 4; i++)
        {
            Rlgl.SetVertexAttribute(8 + i, 4, 0x1406, false, sizeof(Instance), first * sizeof(Instance) + (int)i * 16);
            Rlgl.EnableVertexAttribute(8 + i);
            Rlgl.SetVertexAttributeDivisor(8 + i, 1);
        }
        Rlgl.DrawVertexArrayElementsInstanced(0, _indices.Length, null, count);
    }

    public void Dispose()
    {
        if (_vertexArrayId == 0 || !World.Exists || World.Current.Renderer == null || World.Current.Renderer != _owner)
            return;
        Rlgl.UnloadVertexArray(_vertexArrayId);
        Rlgl.UnloadVertexBuffer(_vertexBuffer);
        Rlgl.UnloadVertexBuffer(_indexBuffer);
        World.Current.GpuMemory.RemoveMesh(SizeInBytes);
        _vertexArrayId = 0;
    }
}

/// <summary>One of many copies of a mesh: its position, rotation and scale, and its tint.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct Instance
{
    internal Vector4 TransformColumnX, TransformColumnY, TransformColumnZ;

    /// <summary>
    /// A colour that is multiplied with the mesh's colour. The meaning of the fourth value depends on the shader.
    /// </summary>
    public Vector4 Tint;

    public Instance(in Matrix4x4 place, Vector4? tint = null)
    {
        TransformColumnX = new(place.M11, place.M21, place.M31, place.M41);
        TransformColumnY = new(place.M12, place.M22, place.M32, place.M42);
        TransformColumnZ = new(place.M13, place.M23, place.M33, place.M43);
        Tint = tint ?? Vector4.One;
    }

    public readonly Vector3 Position => new(TransformColumnX.W, TransformColumnY.W, TransformColumnZ.W);

    public readonly Vector3 Transform(Vector3 point) =>
        new(Vector4.Dot(TransformColumnX, new(point, 1)), Vector4.Dot(TransformColumnY, new(point, 1)),
            Vector4.Dot(TransformColumnZ, new(point, 1)));

    /// <summary>
    /// Whether the line between two points passes through the mesh's
    /// bounding box. The margin makes the box wider, but not higher.
    /// </summary>
    internal readonly bool IntersectsLine(Mesh mesh, Vector3 from, Vector3 to, float margin)
    {
        var (a, b) = (ToLocal(from), ToLocal(to));
        var sideMargin = new Vector3(margin / Scale, 0, margin / Scale);
        var low = mesh.Min - sideMargin;
        var high = mesh.Max + sideMargin;
        var offset = b - a;
        var (entry, exit) = (0f, 1f);
        for (var axis = 0; axis < 3; axis++)
        {
            if (MathF.Abs(offset[axis]) < 1e-6f)
            {
                if (a[axis] < low[axis] || a[axis] > high[axis]) return false;
                continue;
            }
            var first = (low[axis] - a[axis]) / offset[axis];
            var second = (high[axis] - a[axis]) / offset[axis];
            entry = Math.Max(entry, Math.Min(first, second));
            exit = Math.Min(exit, Math.Max(first, second));
        }
        return entry <= exit;
    }

    /// <summary>
    /// Converts a world position into the mesh's own coordinates.
    /// The instance may be rotated, and scaled along its own axes.
    /// </summary>
    private readonly Vector3 ToLocal(Vector3 point)
    {
        var p = point - Position;
        Vector3 x = new(TransformColumnX.X, TransformColumnY.X, TransformColumnZ.X),
            y = new(TransformColumnX.Y, TransformColumnY.Y, TransformColumnZ.Y),
            z = new(TransformColumnX.Z, TransformColumnY.Z, TransformColumnZ.Z);
        return new(Vector3.Dot(p, x) / x.LengthSquared(), Vector3.Dot(p, y) / y.LengthSquared(),
            Vector3.Dot(p, z) / z.LengthSquared());
    }

    internal readonly float Scale => MathF.Sqrt(TransformColumnX.X * TransformColumnX.X
        + TransformColumnY.X * TransformColumnY.X + TransformColumnZ.X * TransformColumnZ.X);
}

internal static class GpuColorConverter
{
    public static uint Pack(SKColor color) =>
        (uint)(color.Red | color.Green << 8 | color.Blue << 16 | color.Alpha << 24);

    /// <summary>
    /// Converts a colour into linear light, with which shaders compute.
    /// Stored colour values are the square roots of the light.
    /// </summary>
    public static Vector4 Linear(SKColor color) => new(
        color.Red / 255f * (color.Red / 255f), color.Green / 255f * (color.Green / 255f),
        color.Blue / 255f * (color.Blue / 255f), color.Alpha / 255f);
}
