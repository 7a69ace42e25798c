using System.Numerics;

/// <summary>A camera that orbits a point. The player can turn it by dragging; otherwise it turns by itself.</summary>
public class GenericOrbitCamera : Component
{
    /// <summary>
    /// <c>distance</c> is measured from <see cref="focusPoint"/>. <c>defaultPitch</c> and <c>defaultYaw</c> are the
    /// angles at which the camera starts, in degrees. The camera turns by itself, at <c>autoOrbitSpeed</c>, whenever
    /// the player turns it more slowly than <c>speedToEnableAutoOrbit</c>. Both speeds are in degrees per second.
    /// </summary>
    public float distance = 1, defaultPitch = 35, defaultYaw, autoOrbitSpeed = 1, speedToEnableAutoOrbit = 0.03f;
    public Vector3 focusPoint;
    public Vector2 orbitSpeedModifier = Vector2.One;

    /// <summary>The lowest and the highest pitch, in degrees.</summary>
    public Vector2 pitchClamp = Vector2.One;

    private Vector2 mAngle, mOrbitSpeed;

    protected override void OnActivate()
    {
        mAngle = new(defaultYaw, defaultPitch);
        mOrbitSpeed = default;
    }

    protected override void OnFrame()
    {
        if (Input.DragDistance != default && !Input.IsPressOnInterface)
            mOrbitSpeed = Input.DragDistance * orbitSpeedModifier / Clock.Delta;
    }

    protected override void OnLateFrame()
    {
        mAngle.X += mOrbitSpeed.X * Clock.Delta;
        if (Math.Abs(mOrbitSpeed.X) < speedToEnableAutoOrbit) mAngle.X += autoOrbitSpeed * Clock.Delta;
        mAngle.Y = SimMathf.Clamp(mAngle.Y - mOrbitSpeed.Y * Clock.Delta, pitchClamp.X, pitchClamp.Y);

        var pitchedDirection = Vector3.Transform(Vector3.UnitX,
            Quaternion.CreateFromAxisAngle(Vector3.UnitZ, mAngle.Y * SimMathf.Deg2Rad));
        var offset = Vector3.Transform(pitchedDirection,
            Quaternion.CreateFromAxisAngle(Vector3.UnitY, mAngle.X * SimMathf.Deg2Rad)) * distance;
        Node.Transform.Position = focusPoint + offset;
        Node.Transform.LookAt(focusPoint);
        mOrbitSpeed *= 1 - 3 * Clock.CappedDelta;
    }
}
