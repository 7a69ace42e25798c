using System.Numerics;

/// <summary>Makes a card sway between two angles. Cards at different positions sway out of step.</summary>
public class CardTilt : Component
{
    public bool runInEditor, offsetTilt;
    public Vector3 start, end;
    public float speed = 1;

    protected override void OnFrame()
    {
        var tiltPhase = offsetTilt ? Node.Rect.ScreenPosition.Length() / 100 : 0;
        var angles = Vector3.Lerp(start, end,
            Math.Clamp((MathF.Sin(tiltPhase + (float)Clock.Time * speed) + 1) * .5f, 0, 1));
        Node.Transform.LocalEulerAngles = angles;

        // The interface is flat, so a card that turns away is drawn narrower.
        Node.Rect.Rotation = angles.Z;
        Node.Rect.Scale = new(MathF.Cos(angles.Y * MathF.PI / 180), MathF.Cos(angles.X * MathF.PI / 180));
    }
}
