/// <summary>Finds the texts that a player sees on screen, and the controls that he can press.</summary>
public static class ScreenInspector
{
    public static IEnumerable<Node> Roots => Scenes.Loaded.SelectMany(scene => scene.Roots).Where(root => root.Active);

    public static IEnumerable<Label> Labels => Roots.SelectMany(root => root.Below<Label>(alsoInactive: false)).Where(label => label.Text.Length > 0 && IsSeen(label.Node));

    /// <summary>A text on screen that is cut off; null if there is none. Names of people and teams don't count.</summary>
    public static string? CutOff => Labels.FirstOrDefault(static label => label is { Plain: false, Truncated: true } && World.Current.IsInSight(label.Node)) is { } text
        ? $"{UIManager.instance.currentScreenName} {PathOf(text.Node)} \"{text.VisibleText}\"" : null;

    /// <param name="left">Whether to include countdowns on pages that aren't open any more.</param>
    public static IEnumerable<UITextCountdown> Countdowns(bool left = false) => Roots.SelectMany(root => root.Below<UITextCountdown>(alsoInactive: left));

    public static bool IsSeen(Node? node)
    {
        for (; node != null; node = node.Parent)
            if (node.Get<Canvas>() is { Enabled: false } || node.Get<CanvasGroup>() is { Alpha: 0 }) return false;
        return true;
    }

    /// <summary>All controls that can be clicked now.</summary>
    public static List<Control> Controls(World world) => [.. Roots.SelectMany(root => root.Below<Control>(alsoInactive: false))
        .Where(control => control is { AcceptsInput: true } and not (Scrollbar or TextInput) && world.CanClick(control.Node))];

    public static string TextOf(Node node) => node.Below<Label>(alsoInactive: false).FirstOrDefault(label => label.VisibleText.Trim().Length > 0)?.VisibleText.Trim() ?? "";

    /// <summary>The path to a node, from its outermost parent: <c>/HomeScreen/Events/Button#2</c> is the third one of that name.</summary>
    public static string PathOf(Node node)
    {
        var alike = Siblings(node).TakeWhile(other => other != node).Count(other => other.Name == node.Name);
        return $"{(node.Parent == null ? "" : PathOf(node.Parent))}/{node.Name}{(alike > 0 ? $"#{alike}" : "")}";

        static IEnumerable<Node> Siblings(Node node) => node.Parent?.Children ?? Roots;
    }

    public static Node? At(string path)
    {
        var (at, among) = ((Node?)null, Roots);
        foreach (var step in path.Split('/').Skip(1))
        {
            var parts = step.Split('#');
            at = among.Where(node => node.Name == parts[0]).ElementAtOrDefault(parts.Length > 1 ? int.Parse(parts[1]) : 0);
            if (at == null) return null;
            among = at.Children;
        }
        return at;
    }
}
