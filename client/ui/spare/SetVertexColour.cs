/*
 * Writes one packed colour into all vertices of the node's mesh, once, when the component begins.
 */
using System.Numerics;

/// <summary>Paints all corners of a shape in one colour.</summary>
public class SetVertexColour : Component
{
    public Vector4 MeshColour = Vector4.One;

    protected override void OnBegin()
    {
        if (Get<MeshRenderer>()?.Mesh is not { } mesh) return;
        var vertices = mesh.Vertices.ToArray();
        var bytes = Vector4.Clamp(MeshColour, Vector4.Zero, Vector4.One) * 255;
        // Red is the lowest byte and alpha the highest: (1, 0.5, 0, 1) becomes 0xFF007FFF. The
        // clamp above keeps each part within its eight bits.
        var colour = (uint)bytes.X | (uint)bytes.Y << 8 | (uint)bytes.Z << 16 | (uint)bytes.W << 24;
        foreach (ref var vertex in vertices.AsSpan()) vertex.Color = colour;
        mesh.Update(vertices);
    }
}
