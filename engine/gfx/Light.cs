using System.Numerics;

namespace Engine;

public enum LightKind { Directional, Point }

/// <summary>
/// A light in a scene. A directional light replaces the sun. Of the point lights, each camera uses three at most.
/// </summary>
public sealed class Light : Component
{
    public LightKind Kind { get; set; } = LightKind.Point;

    /// <summary>The linear colour of the light.</summary>
    public Vector3 Color { get; set; } = Vector3.One;
    public float Intensity { get; set; } = 1;
    public float Range { get; set; } = 10;
    public uint Mask { get; set; } = uint.MaxValue;

    /// <summary>
    /// Whether the light reaches only the objects to which it is assigned, instead of everything that a camera sees.
    /// </summary>
    public bool IsOnlyForAssignedObjects { get; set; }

    protected internal override void OnActivate() => World.Current.ActiveSceneComponents.Lights.Add(this);
    protected internal override void OnDeactivate() => World.Current.ActiveSceneComponents.Lights.Remove(this);
}
