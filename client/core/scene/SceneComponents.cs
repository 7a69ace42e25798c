using System.Numerics;
using Engine;
using VLTShared;

/// <summary>A camera that circles a point: a drag turns it, and left alone it turns by itself.</summary>
public class GenericOrbitCamera : Component
{
    public float distance = 1, defaultPitch = 35, defaultYaw, autoOrbitSpeed = 1, speedToEnableAutoOrbit = 0.001f;
    public Vector3 focusPoint;
    public Vector2 orbitSpeedModifier = Vector2.One;

    /// <summary>The lowest and the highest pitch.</summary>
    public Vector2 pitchClamp = Vector2.One;

    private Vector2 mAngle, mOrbitSpeed;

    protected override void OnActivate() => (mAngle, mOrbitSpeed) = (new(defaultYaw, defaultPitch), default);

    protected override void OnFrame()
    {
        if (Input.Drag != default) mOrbitSpeed = Input.Drag * orbitSpeedModifier;
    }

    protected override void OnLateFrame()
    {
        mAngle.X += mOrbitSpeed.X;
        if (Math.Abs(mOrbitSpeed.X) < speedToEnableAutoOrbit) mAngle.X += autoOrbitSpeed * Clock.Delta;
        mAngle.Y = SimMathf.Clamp(mAngle.Y - mOrbitSpeed.Y, pitchClamp.X, pitchClamp.Y);

        var pitched = Vector3.Transform(Vector3.UnitX, Quaternion.CreateFromAxisAngle(Vector3.UnitZ, mAngle.Y * SimMathf.Deg2Rad));
        var offset = Vector3.Transform(pitched, Quaternion.CreateFromAxisAngle(Vector3.UnitY, mAngle.X * SimMathf.Deg2Rad)) * distance;
        Node.Transform.Position = focusPoint + offset;
        Node.Transform.LookAt(focusPoint);
        mOrbitSpeed *= 1 - 3 * Clock.Delta;
    }
}

/// <summary>Keeps the ends of very wide screens free.</summary>
public class iPhoneXSpacerController : Component
{
    private const float WideScreen = 1.9f;

    public List<Node> spacerObjects = [];

    protected override void OnBegin()
    {
        foreach (var spacer in spacerObjects) GameUtility.SetActive(spacer, (float)World.Current.Width / World.Current.Height > WideScreen);
    }

    public void AddSpacers(IReadOnlyCollection<Node?>? spacers)
    {
        if (spacers == null) return;
        if (spacers.Contains(null)) throw new ArgumentException("iPhoneXSpacerController - AddSpacers -> Null Spacer");
        spacerObjects.AddRange(spacers!);
    }

    public void RemoveSpacers(IEnumerable<Node?>? spacers)
    {
        foreach (var spacer in spacers ?? []) if (spacer != null) spacerObjects.Remove(spacer);
    }
}

/// <summary>Hides its node on telephones with a notch, of which a desktop has none.</summary>
public class iPhoneXDisableObject : Component
{
    protected override void OnActivate()
    {
        if (IphoneDetector.IsIphoneX()) Node.SetActive(false);
    }
}

public static class IphoneDetector
{
    public enum iPhoneType { Unknown, iPhoneX, NotiPhoneX }

    public static bool IsIphoneX() => false;
}

/// <summary>Never smaller than its parent, in the directions that are asked for.</summary>
public class CVNLayoutElement : Component
{
    public bool setMinWidthToParentSize, setMinHeightToParentSize;

    protected override void OnFrame()
    {
        if (Node.Parent is not { } parent) return;
        var element = Node.GetOrAdd<LayoutElement>();
        if (setMinWidthToParentSize) element.MinWidth = parent.Rect.Size.X;
        if (setMinHeightToParentSize) element.MinHeight = parent.Rect.Size.Y;
    }
}

/// <summary>Fades a group in whenever it is shown.</summary>
public class FadeIn : Component
{
    public CanvasGroup? canvasGroup;
    public float startAlpha, endAlpha = 1, delay, time = 1;
    public EasingUtility.Easing easing;

    private readonly AnimatedFloat mAlpha = new();

    protected override void OnActivate()
    {
        if (!canvasGroup.IsAlive()) return;
        canvasGroup.Alpha = startAlpha;
        mAlpha.SetValue(startAlpha, endAlpha, AnimatedFloat.Animation.Animate, delay, time, easing);
    }

    protected override void OnFrame()
    {
        if (!canvasGroup.IsAlive() || mAlpha.state != AnimatedFloat.State.Animating) return;
        mAlpha.Update();
        canvasGroup.Alpha = mAlpha.value;
    }
}

/// <summary>Spins its node round the upright, in degrees per second.</summary>
public class AutoRotate : Component
{
    public float velocity;

    protected override void OnFrame() => Node.Transform.LocalRotation *=
        Quaternion.CreateFromAxisAngle(Vector3.UnitY, velocity * Clock.Delta * SimMathf.Deg2Rad);
}

public static class GraphicsUtility
{
    public const int depthBitsNoStencil = 16, depthBitsWithStencil = 24;
    private static readonly int[] textureSizes = [128, 256, 512, 1024, 2048, 4096];

    /// <summary>Rounds both sizes up to a power of two that graphics cards like; up to 128 they stay.</summary>
    public static void CalculateSensibleTextureSize(ref int width, ref int height)
    {
        width = Sensible(width);
        height = Sensible(height);

        static int Sensible(int size) =>
            size <= textureSizes[0] ? size : Array.Find(textureSizes, known => known >= size) is var found and > 0 ? found : textureSizes[^1];
    }
}
