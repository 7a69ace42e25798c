using System.Numerics;

/// <summary>Lets rows slide to their new positions when another row appears or disappears.</summary>
public sealed class SlidingRows : Component
{
    private const float SlideSpeed = 7, MinDistance = .5f;

    private readonly Dictionary<Node, Vector2> _positions = [];

    /// <summary>Runs after all components that write into the rows, because a new text can make a row longer.</summary>
    public override int FrameOrder => 10;

    protected override void OnActivate() => _positions.Clear();

    protected override void OnLateFrame()
    {
        foreach (var row in Node.Children) Move(row);
    }

    private void Move(Node row)
    {
        var rect = row.Rect;
        if (!row.IsSwitchedOn)
        {
            _positions.Remove(row);
            rect.Shift = default;
            return;
        }
        // All positions are those of the row's upper left corner, because the size of the row may change. Here, y points down.
        var left = new Vector2(rect.Shift.X, -rect.Shift.Y);
        var position = Node.Rect.ToLocal(rect.ScreenPosition) - left - new Vector2(rect.Pivot.X, 1 - rect.Pivot.Y) * rect.Size;
        left += _positions.GetValueOrDefault(row, position) - position;
        _positions[row] = position;
        left *= 1 - Math.Min(1, SlideSpeed * Clock.SmoothDelta);
        rect.Shift = left.Length() < MinDistance ? default : new(left.X, -left.Y);
    }
}
