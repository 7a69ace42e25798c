/// <summary>Finds the texts that a player sees on screen, and the controls that he can press.</summary>
public static class ScreenContentReader
{
    public static IEnumerable<Node> RootNodes =>
        SceneLoader.LoadedScenes.SelectMany(scene => scene.Roots).Where(root => root.Active);

    public static IEnumerable<Label> VisibleLabels =>
        RootNodes.SelectMany(root => root.GetAllBelow<Label>(shouldIncludeInactive: false))
            .Where(label => label.Text.Length > 0 && IsVisible(label.Node));

    /// <summary>
    /// A text on screen that is cut off; null if there is none. Names of people and teams don't count.
    /// </summary>
    public static string? CutOffText =>
        VisibleLabels.FirstOrDefault(static label =>
            label is { IsPlainText: false, IsTruncated: true } && World.Current.IsMiddleVisible(label.Node)) is { } text
            ? $"{UIManager.instance.currentScreenName} {GetPath(text.Node)} \"{text.VisibleText}\""
            : null;

    /// <param name="shouldIncludeClosedPages">Whether to include countdowns on pages that aren't open any more.</param>
    public static IEnumerable<UITextCountdown> GetCountdowns(bool shouldIncludeClosedPages = false) =>
        RootNodes.SelectMany(root =>
            root.GetAllBelow<UITextCountdown>(shouldIncludeInactive: shouldIncludeClosedPages));

    public static bool IsVisible(Node? node)
    {
        for (; node != null; node = node.Parent)
            if (node.Get<Canvas>() is { Enabled: false } || node.Get<CanvasGroup>() is { Alpha: 0 })
                return false;
        return true;
    }

    /// <summary>All controls that can be clicked now.</summary>
    public static List<Control> GetClickableControls(World world) =>
    [
        .. RootNodes.SelectMany(root => root.GetAllBelow<Control>(shouldIncludeInactive: false))
            .Where(control => control is { AcceptsInput: true } and not (Scrollbar or TextInput)
                && world.CanClick(control.Node))
    ];

    public static string GetText(Node node) =>
        node.GetAllBelow<Label>(shouldIncludeInactive: false)
            .FirstOrDefault(label => label.VisibleText.Trim().Length > 0)?.VisibleText.Trim() ?? "";

    /// <summary>
    /// The path to a node, from its outermost parent: <c>/HomeScreen/Events/Button#2</c> is the third one of that name.
    /// </summary>
    public static string GetPath(Node node)
    {
        var precedingNamesakeCount =
            GetSiblings(node).TakeWhile(other => other != node).Count(other => other.Name == node.Name);
        return
            $"{(node.Parent == null ? "" : GetPath(node.Parent))}/{node.Name}{(precedingNamesakeCount > 0 ? $"#{precedingNamesakeCount}" : "")}";

        static IEnumerable<Node> GetSiblings(Node node) => node.Parent?.Children ?? RootNodes;
    }

    public static Node? FindNode(string path)
    {
        var (currentNode, candidates) = ((Node?)null, RootNodes);
        foreach (var step in path.Split('/').Skip(1))
        {
            var parts = step.Split('#');
            currentNode = candidates.Where(node => node.Name == parts[0])
                .ElementAtOrDefault(parts.Length > 1 ? int.Parse(parts[1]) : 0);
            if (currentNode == null) return null;
            candidates = currentNode.Children;
        }
        return currentNode;
    }
}
