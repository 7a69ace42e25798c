using SkiaSharp;

/// <summary>Draws all screens and dialogs side by side into one image, each filled with sample data.</summary>
public static class ContactSheet
{
    private const int Width = 400, Height = 225, Columns = 5, Gap = 12, Caption = 26;

    public sealed record Page(string Name, SKImage Picture, IReadOnlyList<string> Complaints);

    /// <summary>The names of all screens, then of the dialogs, of variants of pages, and of pages that can't be reached in the game.</summary>
    public static IEnumerable<string> Names => UIScenes.Pages.Select(type => type.ToString())
        .Concat(UIScenes.DialogClasses.Keys.Order(StringComparer.Ordinal)).Concat(SampleFinish.Variants)
        .Concat(UIScenes.LoosePages);

    public static List<Page> Open(InterfaceRun run)
    {
        var pages = new List<Page>();
        foreach (var name in Names)
        {
            run.Open(name);
            pages.Add(new(name, run.World.Picture(), [.. Complaints(name), .. LostTexts(name), .. Invariants.Misnamed().Append(Legibility.FindOverlap(Root)).OfType<string>().Select(fault => $"{name}: {fault}")]));
            UIManager.instance.dialogBoxManager.HideAll(true);
        }
        return pages;
    }

    public static Node Root => UIManager.instance.dialogBoxManager.openDialogs.LastOrDefault()?.Node ?? UIManager.instance.currentScreen!.Node;

    public static IEnumerable<string> LostTexts(string name) => Legibility.FindLostTexts(Root).Distinct().Select(text => $"{name}: \"{text}\" is hard to read on its background");

    /// <summary>The faults of the open screen or dialog: fields that were never set, and texts that don't fit.</summary>
    public static List<string> Complaints(string name)
    {
        var complaints = new List<string>();
        var root = Root;
        foreach (var element in root.Below<UIElement>()) complaints.AddRange(UIScenes.EmptyFields(element).Select(field => $"{name}: {field} is empty"));
        foreach (var label in root.Below<Label>(alsoInactive: false))
            if (!label.Plain && label.Truncated && label.Node.Rect.Width > 0) complaints.Add($"{name}: \"{label.Text}\" does not fit");
        return [.. complaints.Distinct()];
    }

    public static void Save(string file, IReadOnlyList<Page> pages)
    {
        var rows = (pages.Count + Columns - 1) / Columns;
        using var surface = SKSurface.Create(new SKImageInfo(Columns * (Width + Gap) + Gap, rows * (Height + Caption + Gap) + Gap));
        var canvas = surface.Canvas;
        canvas.Clear(Theme.Dark1);
        for (var i = 0; i < pages.Count; i++)
        {
            var (x, y) = (Gap + i % Columns * (Width + Gap), Gap + i / Columns * (Height + Caption + Gap));
            canvas.DrawImage(pages[i].Picture, SKRect.Create(x, y, Width, Height), new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
            Lettering.Left(canvas, pages[i].Name, x, y + Height + Caption / 2f, 700, 15, pages[i].Complaints.Count == 0 ? Theme.Bone2 : Theme.Bad);
        }
        InterfaceRun.Save(surface.Snapshot(), file);
    }
}
