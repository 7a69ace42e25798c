/// <summary>Chooses controls to press at random, and prefers those that were pressed least.</summary>
public sealed class RandomPresser(Random random)
{
    private readonly Dictionary<string, int> _pressCounts = [];

    /// <summary>For each kind of control, the page that opened when it was pressed.</summary>
    private readonly Dictionary<string, string> _pageOpenedByControlKind = [];
    private (string Pressed, string Page) _lastPress = ("", "");

    public Random RandomNumbers => random;
    public int PressCount { get; private set; }

    /// <param name="shouldUseKeyboard">Whether to give the control the keyboard focus instead of clicking it.</param>
    /// <param name="textsOfAllowedControls">If there are any, only controls with these texts are pressed.</param>
    /// <returns>
    /// The next press, as a step of a <see cref="ClickScriptRunner"/>; null if no control can be pressed.
    /// </returns>
    public string? ChooseNextPress(World world, bool shouldUseKeyboard = false, params string[] textsOfAllowedControls)
    {
        var clickableControls = ScreenContentReader.GetClickableControls(world);
        var screenName = UIManager.instance.currentScreenName;
        if (_lastPress.Page != screenName) _pageOpenedByControlKind[_lastPress.Pressed] = screenName;
        if (textsOfAllowedControls.Length > 0)
            clickableControls.RemoveAll(control =>
                !textsOfAllowedControls.Contains(ScreenContentReader.GetText(control.Node)));
        if (clickableControls.MinBy(control => GetPressWeight(GetControlKind(control)) * 4 + random.Next(8)) is not
            { } control)
            return null;
        _lastPress = (GetControlKind(control), screenName);
        _pressCounts[_lastPress.Pressed] = _pressCounts.GetValueOrDefault(_lastPress.Pressed) + 1;
        PressCount++;
        return $"{(shouldUseKeyboard ? "focus" : "click")} {DescribeControl(control, world)}";

        // Controls are of the same kind if they are on the same page, have the same icon, and
        // their paths differ only in numbers, as in the rows of a list.
        static string GetControlKind(Control control) =>
            $"{UIManager.instance.currentScreenName} {RemoveDigits(ScreenContentReader.GetPath(control.Node))} {control.Node.GetFirstBelow<Icon>()?.Name}";
    }

    /// <summary>
    /// Returns a number for a kind of control; controls with low numbers are preferred. Usually, this is
    /// how often the control was pressed. For a control that opens another page, it mainly depends on how
    /// often the controls on that page were pressed, so that pages with untested controls are opened again.
    /// </summary>
    private double GetPressWeight(string kind)
    {
        var pressCount = _pressCounts.GetValueOrDefault(kind);
        if (!_pageOpenedByControlKind.TryGetValue(kind, out var page)) return pressCount;
        var pagePrefix = $"{page} ";
        return pressCount / 4d + _pressCounts.Where(other => other.Key.StartsWith(pagePrefix, StringComparison.Ordinal))
            .Select(other => other.Value).DefaultIfEmpty().Average();
    }

    public static string RemoveDigits(string text) => string.Concat(text.Where(letter => !char.IsDigit(letter)));

    /// <summary>
    /// How a <see cref="ClickScriptRunner"/> step names a control: by its text if no other
    /// control has the same text, otherwise by its path.
    /// </summary>
    private static string DescribeControl(Control control, World world)
    {
        var text = $"\"{ScreenContentReader.GetText(control.Node)}\"";
        return text.Length > 2 && !text.Contains('\n') && ClickScriptRunner.FindControl(text) == control.Node
            && world.CanClick(control.Node)
                ? text
                : ScreenContentReader.GetPath(control.Node);
    }
}
