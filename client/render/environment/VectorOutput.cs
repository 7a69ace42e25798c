using System.Numerics;

/// <summary>
/// Logs the direction in which the node of this component faces, each
/// time the direction changes. This helps developers to set up a scene.
/// </summary>
public sealed class VectorOutput : Component
{
    public Vector4 direction { get; private set; }

    protected override void OnFrame()
    {
        var now = new Vector4(Node.Transform.Forward, 0);
        if (now == direction) return;
        direction = now;
        Debug.Log($"{Node.Name} looks along {now}");
    }
}
