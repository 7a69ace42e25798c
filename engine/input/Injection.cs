using System.Numerics;

namespace Engine;

/// <summary>
/// This part of the world receives input: from the window when the player uses mouse and keyboard, and
/// from tests, which simulate a player. Points are in screen pixels, y down from the upper edge.
/// </summary>
public sealed partial class World
{
    public void MovePointer(float x, float y) => Input.Add(new(InputState.EventKind.Move, new(x, y)));

    public void PressPointer()
    {
        Input.Add(new(InputState.EventKind.Press, Input.Position));
    }

    public void ReleasePointer() => Input.Add(new(InputState.EventKind.Release, Input.Position));

    public void ScrollWheel(float notches) => Input.Add(new(InputState.EventKind.Wheel, Amount: notches));

    public void PressKey(Key key) => Input.Add(new(InputState.EventKind.KeyDown, Key: key));

    public void ReleaseKey(Key key) => Input.Add(new(InputState.EventKind.KeyUp, Key: key));

    public void Type(string text) => Input.Add(new(InputState.EventKind.Type, Text: text));

    /// <summary>Presses and releases a key, and runs a frame after each.</summary>
    public void TapKey(Key key)
    {
        PressKey(key);
        RunFrame();
        ReleaseKey(key);
        RunFrame();
    }

    /// <summary>
    /// Clicks like a player: moves the pointer, presses and releases it, and runs a frame after each.
    /// </summary>
    public void Click(float x, float y)
    {
        MovePointer(x, y);
        RunFrame();
        PressPointer();
        RunFrame();
        ReleasePointer();
        RunFrame();
    }

    /// <summary>
    /// Clicks the middle of a node, if a click there would reach it. Like a player, first takes a moment to notice it.
    /// </summary>
    /// <returns>False if the node is covered or not on screen. Then nothing is clicked.</returns>
    public bool Click(Node node)
    {
        RunUntil(() => !CanClick(node) || !Input.IgnoresClickAt(GetMiddle(node)), maxFrames: 30);
        if (!CanClick(node)) return false;
        var position = GetMiddle(node);
        Click(position.X, position.Y);
        return true;
    }

    public bool Click(Component component) => Click(component.Node);

    /// <summary>Clicks the middle of a node, even if something else covers it.</summary>
    public void ClickEvenIfCovered(Node node)
    {
        Canvases.Layout();
        var position = GetMiddle(node);
        Click(position.X, position.Y);
    }

    /// <summary>Whether a click on the middle of the node would reach it.</summary>
    public bool CanClick(Node node)
    {
        Current = this;
        if (!node.IsAlive() || !node.Active) return false;
        Canvases.Layout();
        return Canvases.FindTouchedNode(GetMiddle(node)) is { } hit && hit.IsAtOrBelow(node);
    }

    /// <summary>
    /// Whether the middle of a node is on screen, and inside the visible part of every scroll view above it.
    /// </summary>
    public bool IsMiddleVisible(Node node)
    {
        var position = GetMiddle(node);
        position.Y = Height - position.Y;
        for (var window = node; window != null; window = window.Parent)
            if ((window.Parent == null || window.Get<ScrollView>() != null) && !window.Rect.Contains(position))
                return false;
        return true;
    }

    private static Vector2 GetMiddle(Node node) => Vector2.Transform(node.Rect.Size / 2, node.Rect.MatrixToScreen);

    /// <summary>Drags the pointer from one point to another over several frames.</summary>
    public void DragPointer(float fromX, float fromY, float toX, float toY, int frameCount = 6)
    {
        MovePointer(fromX, fromY);
        RunFrame();
        PressPointer();
        RunFrame();
        for (var i = 1; i <= frameCount; i++)
        {
            MovePointer(fromX + (toX - fromX) * i / frameCount, fromY + (toY - fromY) * i / frameCount);
            RunFrame();
        }
        ReleasePointer();
        RunFrame();
    }
}
