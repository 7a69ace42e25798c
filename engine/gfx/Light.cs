using System.Numerics;

namespace Engine;

public enum LightKind { Directional, Point }

/// <summary>A lamp besides the sun. Only the first three that shine on a camera's layers count. A directional one takes the sun's place.</summary>
public sealed class Light : Component
{
    public LightKind Kind { get; set; } = LightKind.Point;

    /// <summary>Linear.</summary>
    public Vector3 Color { get; set; } = Vector3.One;
    public float Intensity { get; set; } = 1;
    public float Range { get; set; } = 10;
    public uint Mask { get; set; } = uint.MaxValue;

    /// <summary>Whether it lights only the objects that it is assigned to, and not all that a camera sees.</summary>
    public bool Local { get; set; }

    protected internal override void OnActivate() => World.Current.Stage.Lights.Add(this);
    protected internal override void OnDeactivate() => World.Current.Stage.Lights.Remove(this);
}
