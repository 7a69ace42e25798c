/// <summary>Stands in for a place that the player cannot enter yet, with a way back.</summary>
public sealed class NotOpenYetScreen : UIScreen
{
    protected override void Layout(Ui ui)
    {
        screenName = Words(Node.Name.Replace("Screen", ""));
        navBarSettings = new() { showContinueButton = false };
        ui.Column(column =>
        {
            column.Icon("lock", 44, Ink.Soft);
            column.Text(out _, Texts.NotOpenYetTitle, Cut.Title, align: Align.Centre);
            column.Text(out _, Texts.NotOpenYetInfo, Cut.Text, Ink.Soft, Align.Centre);
        }, 12).Middle(640, 130);
        if (Node.Name != nameof(UIScreenType.HomeScreen)) return;

        // Until home is open, from here one still gets to all that is.
        ui.Grid(ways =>
        {
            foreach (var screen in Enum.GetNames<UIScreenType>().Where(name => UIScenes.HasClass(Enum.Parse<UIScreenType>(name))))
                ways.Button(out _, Words(screen.Replace("Screen", ""))).With<UIOpenScreenButton>(open => open.goToScreen = screen);
        }, 200, 44, 6, 8).AlongFoot(200, 24, 24, 24);
    }

    private static string Words(string name) => string.Concat(name.Select((c, i) =>
        i > 0 && char.IsUpper(c) && !char.IsUpper(name[i - 1]) ? " " + char.ToLowerInvariant(c) : c.ToString()));
}
