using System.Numerics;

/// <summary>Lets rows slide to their new positions when another row appears or disappears.</summary>
public sealed class SlidingLines : Component
{
    private const float Quick = 7, Arrived = .5f;

    private readonly Dictionary<Node, Vector2> _places = [];

    /// <summary>Runs after all components that write into the rows, because a new text can make a row longer.</summary>
    public override int FrameOrder => 10;

    protected override void OnActivate() => _places.Clear();

    protected override void OnLateFrame()
    {
        foreach (var line in Node.Children) Move(line);
    }

    private void Move(Node line)
    {
        var rect = line.Rect;
        if (!line.ActiveSelf)
        {
            _places.Remove(line);
            rect.Shift = default;
            return;
        }
        // All positions are those of the row's upper left corner, because the size of the row may change. Here, y points down.
        var left = new Vector2(rect.Shift.X, -rect.Shift.Y);
        var position = Node.Rect.ToLocal(rect.ScreenPosition) - left - new Vector2(rect.Pivot.X, 1 - rect.Pivot.Y) * rect.Size;
        left += _places.GetValueOrDefault(line, position) - position;
        _places[line] = position;
        left *= 1 - Math.Min(1, Quick * Clock.SmoothDelta);
        rect.Shift = left.Length() < Arrived ? default : new(left.X, -left.Y);
    }
}
