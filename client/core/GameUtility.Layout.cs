using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using SkiaSharp;

/// <summary>Lists that jump to an entry, rectangles that copy others, and what stands where in the tree of nodes.</summary>
public static partial class GameUtility
{
    /// <summary>Which axes of the content move.</summary>
    public enum AnchorType { X, Y, Both }

    /// <summary>Where the target comes to rest.</summary>
    public enum AnchorLocation { Top, CenterVertical, Bottom, Left, CenterHorizontal, Right }

    /// <summary>The content's position that brings a target to a place in the view. Moves nothing.</summary>
    public static Vector2 GetScrollRectTargetPosition(Node target, ScrollView view, AnchorType axes, AnchorLocation location)
    {
        var (x, y) = (ContentMinusTarget(target, view).X, ContentMinusTarget(target, view).Y);
        var (size, room) = (target.Rect.Size, view.Node.Rect.Size);
        switch (location)
        {
            case AnchorLocation.Top: y -= size.Y / 2; break;
            case AnchorLocation.CenterVertical: y -= room.Y / 2; break;
            case AnchorLocation.Bottom: y -= room.Y - size.Y / 2; break;
            case AnchorLocation.Left: x -= room.X - size.X / 2; break;
            case AnchorLocation.CenterHorizontal: x -= room.X / 2; break;
            case AnchorLocation.Right: x -= size.X / 2; break;
        }
        var now = view.Content.Rect.Position;
        return new(axes == AnchorType.Y ? now.X : x, axes == AnchorType.X ? now.Y : y);
    }

    /// <summary>Moves the content at once, without springing back. The location counts for vertical lists only.</summary>
    public static void SnapScrollRectTo(
        Node target, ScrollView? view, AnchorType axes, AnchorLocation location, Node? viewport = null)
    {
        if (!view.IsAlive()) return;
        view.Run(ResetElasticity(view, 1));
        view.Elasticity = 0;
        view.Content.Rect.Rebuild();

        var position = ContentMinusTarget(target, view);
        var now = view.Content.Rect.Position;
        if (axes == AnchorType.Y)
        {
            var room = (viewport ?? view.Node).Rect.Size.Y;
            var size = target.Rect.Size.Y;
            position.X = now.X;
            position.Y -= location switch
            {
                AnchorLocation.Top => size / 2,
                AnchorLocation.CenterVertical => room / 2,
                AnchorLocation.Bottom => room - size / 2,
                _ => 0,
            };
        }
        else if (axes == AnchorType.X) position.Y = now.Y;
        view.Content.Rect.Position = position;
    }

    /// <summary>Gives a view its spring back after some frames, also when it is switched off before.</summary>
    public static IEnumerator<Wait> ResetElasticity(ScrollView? view, int inFrameWait)
    {
        if (!view.IsAlive()) yield break;
        var elasticity = view.Elasticity;
        try
        {
            while (inFrameWait-- > 0) yield return Wait.Frame;
        }
        finally
        {
            view.Elasticity = elasticity;
        }
    }

    /// <summary>Lays one rectangle over another, 5 units smaller; with equal sizes it only moves there.</summary>
    public static void CopyTransform(Node? source, Node? destination, float widthOffset = 0, float heightOffset = 0)
    {
        if (!source.IsAlive() || !destination.IsAlive()) return;
        var (from, to) = (source.Rect, destination.Rect);
        if (from.Size != to.Size)
        {
            var size = from.Size;
            (to.AnchorMin, to.AnchorMax, to.Pivot) = (from.AnchorMin, from.AnchorMax, from.Pivot);
            (to.Position, to.SizeDelta) = (from.Position, from.SizeDelta);
            to.Width = size.X - 5 + widthOffset;
            to.Height = size.Y - 5 + heightOffset;
        }
        to.ScreenPosition = from.ScreenPosition;
    }

    /// <summary>Lets a camera draw exactly inside a rectangle of the interface.</summary>
    public static void FitCameraViewRectToRefSize(Camera camera, Node reference)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        reference.Rect.GetCorners(corners);
        var screen = new Vector2(World.Current.Width, World.Current.Height);
        var (from, size) = (corners[0] / screen, (corners[2] - corners[0]) / screen);
        camera.Viewport = new(from.X, from.Y, size.X, size.Y);
    }

    private const int TapLayer = 11;

    /// <summary>The nearest thing that can be tapped under a touch, by the box round its mesh.</summary>
    public static bool IsClickOnTapDetectObject(Camera camera, Vector2 touch, [NotNullWhen(true)] out Node? hit)
    {
        var (from, direction) = camera.ScreenRay(touch);
        (hit, var nearest) = (null, float.PositiveInfinity);
        foreach (var root in Scenes.Loaded.SelectMany(scene => scene.Roots))
        {
            foreach (var thing in root.Below<MeshRenderer>(alsoInactive: false))
            {
                if (thing.Node.Layer != TapLayer || thing.Mesh is not { } mesh || !Matrix4x4.Invert(thing.Node.Transform.World, out var toMesh)) continue;
                var distance = DistanceToBox(Vector3.Transform(from, toMesh), Vector3.TransformNormal(direction, toMesh), mesh.Min, mesh.Max);
                if (distance >= nearest) continue;
                (hit, nearest) = (thing.Node, distance);
            }
        }
        return hit != null;
    }

    /// <summary>In lengths of the direction; infinite when the ray misses.</summary>
    private static float DistanceToBox(Vector3 from, Vector3 direction, Vector3 min, Vector3 max)
    {
        var (a, b) = ((min - from) / direction, (max - from) / direction);
        var (first, last) = (Vector3.Min(a, b), Vector3.Max(a, b));
        var enters = Math.Max(Math.Max(first.X, first.Y), Math.Max(first.Z, 0));
        return enters <= Math.Min(last.X, Math.Min(last.Y, last.Z)) ? enters : float.PositiveInfinity;
    }

    /// <summary>Whether a touch lies in a rectangle. The buffers are the caller's, so that a touch makes nothing new.</summary>
    public static bool IsClickOnTapDetectOverlayObject(Vector2 touch, Node node, ref SKRect rectangle, Vector2[] corners)
    {
        node.Rect.GetCorners(corners);
        rectangle = new SKRect(corners[0].X, corners[0].Y, corners[2].X, corners[1].Y);
        return rectangle.Contains(touch.X, touch.Y);
    }

    public static bool IsParentInHierarchy(Node? node, Node parent) => node.IsAlive() && node != parent && node.IsBelow(parent);
    public static bool IsChildInHierarchy(Node node, Node? child) => IsParentInHierarchy(child, node);
    public static string GetPath(Node node) => node.Path;

    /// <summary>From the middle of the target to the pivot of the content, in units of the interface.</summary>
    private static Vector2 ContentMinusTarget(Node target, ScrollView view)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        target.Rect.GetCorners(corners);
        var scale = view.Node.GetAbove<Canvas>()?.Scale ?? 1;
        return (view.Content.Rect.ScreenPosition - (corners[0] + corners[2]) / 2) / scale;
    }
}
