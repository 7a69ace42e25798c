using System.Numerics;

/// <summary>
/// Passes the position, size and rotation of a box to materials.
/// Objects with these materials are cut off at the sides of the box.
/// </summary>
public sealed class LevelClipGizmo : Component
{
    public Material?[] ClipMaterial = [];

    public float UVRotationAmount { get; private set; }
    public Vector3 UVBoxPosition { get; private set; }
    public Vector3 UVBoxScale { get; private set; }

    protected override void OnFrame()
    {
        var boxTransform = Node.Transform;
        UVBoxPosition = boxTransform.Position;
        UVBoxScale = boxTransform.LocalScale;
        UVRotationAmount = boxTransform.LocalEulerAngles.Y;
        Matrix4x4.Invert(boxTransform.WorldMatrix, out var worldToBox);
        foreach (var material in ClipMaterial)
        {
            if (material == null) continue;
            material.Set("_GizmoRotation", Matrix4x4.CreateRotationZ(UVRotationAmount * MathF.PI / 180));
            material.Set("_GizmoPosition", new Vector4(UVBoxPosition, 0));
            material.Set("_GizmoScale", new Vector4(UVBoxScale, 0));
            material.Set("_localToWorld", worldToBox);
        }
    }
}
