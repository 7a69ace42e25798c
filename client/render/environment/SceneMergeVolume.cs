using System.Numerics;

/// <summary>
/// Collects the meshes of a scene that can be merged into one: all those inside
/// a box. The box is a cube with edges of length 1, transformed by the node.
/// </summary>
public sealed class SceneMergeVolume : Component
{
    public enum MergeType { MergeBoth, MergeGeometry, MergeShadowMesh }

    public enum IntersectionType { RenderBounds, Position }

    public MergeType mergeType;
    public IntersectionType intersectionType;
    public float[] lodPercentages = [.9f, .75f, .5f, .1f];

    public List<MeshRenderer> containedRenderers { get; } = [];

    public bool Contains(MeshRenderer renderer)
    {
        if (!Matrix4x4.Invert(Node.Transform.WorldMatrix, out var worldToBox)) return false;
        if (intersectionType == IntersectionType.Position)
            return OverlapsUnitCube(Vector3.Transform(renderer.Node.Transform.Position, worldToBox), Vector3.Zero);
        if (renderer.Mesh is not { } mesh) return false;
        var low = new Vector3(float.MaxValue);
        var high = new Vector3(float.MinValue);
        for (var corner = 0; corner < 8; corner++)
        {
            var cornerPosition = Vector3.Transform(
                new((corner & 1) == 0 ? mesh.Min.X : mesh.Max.X, (corner & 2) == 0 ? mesh.Min.Y : mesh.Max.Y,
                    (corner & 4) == 0 ? mesh.Min.Z : mesh.Max.Z), renderer.Node.Transform.WorldMatrix);
            low = Vector3.Min(low, cornerPosition);
            high = Vector3.Max(high, cornerPosition);
        }
        return OverlapsUnitCube(Vector3.Transform((low + high) / 2, worldToBox),
            Vector3.Abs(Vector3.TransformNormal(high - low, worldToBox)) / 2);
    }

    private static bool OverlapsUnitCube(Vector3 centre, Vector3 halfSize) =>
        MathF.Abs(centre.X) <= .5f + halfSize.X && MathF.Abs(centre.Y) <= .5f + halfSize.Y
        && MathF.Abs(centre.Z) <= .5f + halfSize.Z;

    /// <summary>
    /// Fills <see cref="containedRenderers"/> with the meshes that are inside this volume now.
    /// Leaves out those whose <see cref="GeometryMergeTag"/> says that they aren't merged.
    /// </summary>
    public void Collect()
    {
        containedRenderers.Clear();
        foreach (var root in Node.Scene!.Roots)
            containedRenderers.AddRange(root.GetAllBelow<MeshRenderer>().Where(renderer =>
                renderer.Node.Get<GeometryMergeTag>() is not { Tag: not GeometryMergeTag.GeometryMergeTypes.Merge }
                && Contains(renderer)));
    }
}

/// <summary>
/// Says whether a <see cref="SceneMergeVolume"/> may merge this mesh with others:
/// only if the tag is <c>Merge</c>. A mesh without this component may be merged, too.
/// </summary>
public sealed class GeometryMergeTag : Component
{
    public enum GeometryMergeTypes { Copy, Ignore, Merge }

    public GeometryMergeTypes Tag = GeometryMergeTypes.Merge;
}
