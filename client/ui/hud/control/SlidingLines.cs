using System.Numerics;

/// <summary>On a column whose lines come and go: those below slide to their new places, as the names over the cars do.</summary>
public sealed class SlidingLines : Component
{
    private const float Quick = 7, Arrived = .5f;

    private readonly Dictionary<Node, float> _places = [];

    protected override void OnActivate()
    {
        _places.Clear();
        Run(Follow());
    }

    /// <summary>A line's new place is known once the frame has been laid out.</summary>
    private IEnumerator<Wait> Follow()
    {
        while (true)
        {
            yield return Wait.EndOfFrame;
            foreach (var line in Node.Children) Move(line);
        }
    }

    private void Move(Node line)
    {
        if (!line.ActiveSelf)
        {
            _places.Remove(line);
            line.Rect.Shift = default;
            return;
        }
        Span<Vector2> corners = stackalloc Vector2[4];
        line.Rect.GetCorners(corners);
        var place = Node.Rect.ToLocal(corners[1]).Y + line.Rect.Shift.Y;
        var left = line.Rect.Shift.Y + place - _places.GetValueOrDefault(line, place);
        _places[line] = place;
        left = float.Lerp(left, 0, Math.Min(1, Quick * Clock.SmoothDelta));
        line.Rect.Shift = new(0, MathF.Abs(left) < Arrived ? 0 : left);
    }
}
