/// <summary>Presses controls at random, and prefers those that it has pressed least.</summary>
public sealed class Walker(Random dice)
{
    private readonly Dictionary<string, int> _pressed = [];

    /// <summary>The page to which pressing each kind of control has led.</summary>
    private readonly Dictionary<string, string> _doors = [];
    private (string Pressed, string Page) _last = ("", "");

    public Random Dice => dice;
    public int Presses { get; private set; }

    /// <param name="byKeys">Whether to only move the focus to the control, and leave the pointer where it is.</param>
    /// <param name="way">If there are any, only controls with these texts are pressed.</param>
    /// <returns>The next press, as a step of a <see cref="Film"/>; null if no control can be pressed.</returns>
    public string? Press(World world, bool byKeys = false, params string[] way)
    {
        var (open, page) = (ScreenInspector.Controls(world), UIManager.instance.currentScreenName);
        if (_last.Page != page) _doors[_last.Pressed] = page;
        if (way.Length > 0) open.RemoveAll(control => !way.Contains(ScreenInspector.TextOf(control.Node)));
        if (open.MinBy(control => TimesPressed(Kind(control)) * 4 + dice.Next(8)) is not { } control) return null;
        _last = (Kind(control), page);
        _pressed[_last.Pressed] = _pressed.GetValueOrDefault(_last.Pressed) + 1;
        Presses++;
        return $"{(byKeys ? "focus" : "click")} {NameFor(control, world)}";

        // Controls are of the same kind if only a number tells them apart, as in the rows of a list. Another icon or another page makes another kind.
        static string Kind(Control control) => $"{UIManager.instance.currentScreenName} {WithoutNumbers(ScreenInspector.PathOf(control.Node))} {control.Node.FirstBelow<Icon>()?.Name}";
    }

    /// <summary>
    /// How often this kind of control was pressed. One that leads to
    /// another page counts less, as long as little has been pressed there.
    /// </summary>
    private double TimesPressed(string kind)
    {
        var times = _pressed.GetValueOrDefault(kind);
        if (!_doors.TryGetValue(kind, out var page)) return times;
        var there = $"{page} ";
        return times / 4d + _pressed.Where(other => other.Key.StartsWith(there, StringComparison.Ordinal)).Select(other => other.Value).DefaultIfEmpty().Average();
    }

    public static string WithoutNumbers(string text) => string.Concat(text.Where(letter => !char.IsDigit(letter)));

    /// <summary>How a film refers to a control: by its text if that means no other one, otherwise by its path.</summary>
    private static string NameFor(Control control, World world)
    {
        var text = $"\"{ScreenInspector.TextOf(control.Node)}\"";
        return text.Length > 2 && !text.Contains('\n') && Film.Find(text) == control.Node && world.CanClick(control.Node) ? text : ScreenInspector.PathOf(control.Node);
    }
}
