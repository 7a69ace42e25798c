using System.Numerics;

/// <summary>Spins its node round the vertical axis. The velocity is in degrees per second.</summary>
public class AutoRotate : Component
{
    public float velocity;

    protected override void OnFrame() => Node.Transform.LocalRotation *=
        Quaternion.CreateFromAxisAngle(Vector3.UnitY, velocity * Clock.Delta * SimMathf.Deg2Rad);
}
