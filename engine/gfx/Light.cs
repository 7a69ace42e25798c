using System.Numerics;

namespace Engine;

public enum LightKind { Directional, Point }

/// <summary>
/// A lamp beside the sun. The first three that reach a camera's layers count. A directional one takes the sun's place.
/// </summary>
public sealed class Light : Component
{
    public LightKind Kind { get; set; } = LightKind.Point;

    /// <summary>Linear.</summary>
    public Vector3 Color { get; set; } = Vector3.One;
    public float Intensity { get; set; } = 1;
    public float Range { get; set; } = 10;
    public uint Mask { get; set; } = uint.MaxValue;

    /// <summary>Shines only on what it is given to, not on all that a camera sees.</summary>
    public bool Local { get; set; }

    protected internal override void OnActivate() => World.Current.Stage.Lights.Add(this);
    protected internal override void OnDeactivate() => World.Current.Stage.Lights.Remove(this);
}
