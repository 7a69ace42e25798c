using System.Numerics;

/// <summary>An arrow on the road that slides into the place of the next one.</summary>
public sealed class AttackModeChevron : Component
{
    public enum Mode { Normal, FadeIn, FadeOut }

    public MeshRenderer spriteRenderer = null!;
    public int zoneID;

    private Vector3 mPosition, mTargetPosition;
    private Quaternion mRotation, mTargetRotation;
    private float mColor = 1, mTargetColor = 1;
    private Mode mMode;

    public void Setup(AttackModeChevron? inNextChevron, Mode inMode)
    {
        var transform = Node.Transform;
        mMode = inMode;
        mPosition = transform.Position;
        mRotation = transform.Rotation;
        mColor = inMode == Mode.FadeIn ? 0 : 1;
        mTargetColor = inMode == Mode.FadeOut ? 0 : 1;
        (mTargetPosition, mTargetRotation) = inNextChevron != null
            ? (inNextChevron.Node.Transform.Position, inNextChevron.Node.Transform.Rotation)
            : (mPosition + transform.Forward * CircuitScene.distanceBetwenChevrons, mRotation);
    }

    /// <param name="inTime">
    /// How far the arrow has slid towards the next arrow's position,
    /// from 0 to 1. At 1, it jumps back to where it started.
    /// </param>
    public void OnUpdate(float inTime)
    {
        if (inTime >= 1)
        {
            ResetPositions();
            return;
        }
        Node.Transform.Position = Vector3.Lerp(mPosition, mTargetPosition, Math.Clamp(inTime, 0, 1));
        Node.Transform.Rotation = Quaternion.Lerp(mRotation, mTargetRotation, inTime);
        if (mMode != Mode.Normal) Show(float.Lerp(mColor, mTargetColor, inTime));
    }

    public void ResetPositions()
    {
        (Node.Transform.Position, Node.Transform.Rotation) = (mPosition, mRotation);
        if (mMode != Mode.Normal) Show(mColor);
    }

    private void Show(float alpha) =>
        (spriteRenderer.MaterialOverrides ??= new()).Set("_Color", new Vector4(1, 1, 1, alpha));
}
