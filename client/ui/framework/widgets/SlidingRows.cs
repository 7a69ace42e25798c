using System.Numerics;

/// <summary>Lets rows slide to their new positions when another row appears or disappears.</summary>
public sealed class SlidingRows : Component
{
    private const float SlideSpeed = 7, MinSlideDistance = .5f;

    private readonly Dictionary<Node, Vector2> _positionsByRow = [];

    /// <summary>Runs after all components that write into the rows, because a new text can make a row longer.</summary>
    public override int FrameCallbackOrder => 10;

    protected override void OnActivate() => _positionsByRow.Clear();

    protected override void OnLateFrame()
    {
        foreach (var row in Node.Children) SlideRow(row);
    }

    private void SlideRow(Node row)
    {
        var rect = row.Rect;
        if (!row.IsSelfActive)
        {
            _positionsByRow.Remove(row);
            rect.Shift = default;
            return;
        }
        // All positions are those of the row's upper left corner,
        // because the size of the row may change. Here, y points down.
        var left = new Vector2(rect.Shift.X, -rect.Shift.Y);
        var position = Node.Rect.ToLocal(rect.ScreenPosition) - left
            - new Vector2(rect.Pivot.X, 1 - rect.Pivot.Y) * rect.Size;
        left += _positionsByRow.GetValueOrDefault(row, position) - position;
        _positionsByRow[row] = position;
        left *= 1 - Math.Min(1, SlideSpeed * Clock.CappedDelta);
        rect.Shift = left.Length() < MinSlideDistance ? default : new(left.X, -left.Y);
    }
}
