using SkiaSharp;

/// <summary>
/// Draws coloured triangles, mirrored left to right. Their corners
/// are given as fractions of the rectangle's width and height.
/// </summary>
public class UIMesh : Graphic
{
    public sealed record Mesh(SKPoint[] Vertices, SKColor[] Colours, ushort[] Triangles);

    public Mesh? mesh;

    public void SetMesh(Mesh? to)
    {
        mesh = to;
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (mesh == null) return;
        using var vertices = SKVertices.CreateCopy(SKVertexMode.Triangles,
            [.. mesh.Vertices.Select(v => GetVertexPosition(v, rect))], null, mesh.Colours, mesh.Triangles);
        using var paint = new SKPaint { IsAntialias = true };
        canvas.DrawVertices(vertices, SKBlendMode.Dst, paint);
    }

    /// <summary>
    /// Converts a corner of a triangle to the point where it is drawn. Corners are measured from
    /// the middle of the rectangle, as shares of its size, with x pointing left and y pointing up.
    /// </summary>
    public static SKPoint GetVertexPosition(SKPoint vertex, SKRect rect) =>
        new(rect.MidX - vertex.X * rect.Width, rect.MidY - vertex.Y * rect.Height);
}
