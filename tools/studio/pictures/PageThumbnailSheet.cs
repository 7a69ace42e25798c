/*
 * Walks a running interface through the pages in PageNames, takes a picture of each, looks for
 * faults in its layout and data, and tiles the pictures into one sheet. Open does the first part
 * and returns the pages in that order; Save draws only what it is handed. The fault finders use
 * their name argument just as a prefix for messages: what they inspect is the page open at that
 * moment, found through UIManager.instance. So a page must be opened before they are called, and
 * must stay open until they are done.
 */
using SkiaSharp;

/// <summary>Draws all screens and dialogs side by side into one image, each filled with sample data.</summary>
public static class PageThumbnailSheet
{
    private const int Width = 400, Height = 225, ColumnCount = 5, Gap = 12, CaptionHeight = 26;

    /// <summary>
    /// Each fault already starts with the page's name, so callers can print it unchanged. An empty
    /// list means that no check objected, which also decides the caption's colour in Save.
    /// </summary>
    public sealed record Page(string Name, SKImage Image, IReadOnlyList<string> Faults);

    /// <summary>
    /// The names of everything that is drawn: all screens, all dialogs,
    /// variants of some pages, and pages that can't be reached in the game.
    /// </summary>
    public static IEnumerable<string> PageNames => UIScenes.PageTypes.Select(type => type.ToString())
        .Concat(UIScenes.DialogClassesByName.Keys.Order(StringComparer.Ordinal))
        .Concat(SampleRaceResults.ResultsPageVariantNames)
        .Concat(UIScenes.ScreenNamesWithoutEnumValue);

    public static List<Page> Open(StandaloneUserInterface run)
    {
        var pages = new List<Page>();
        foreach (var name in PageNames)
        {
            run.Open(name);
            // The first two finders add the page's name themselves, the others get it from the
            // last Select. OfType drops the null that stands for no overlapping texts.
            pages.Add(new(name, run.World.CaptureImage(), [
                .. FindCurrentPageFaults(name), .. FindUnreadableTexts(name),
                .. GameInvariants.FindWrongDriverAndCircuitDetails()
                    .Append(LegibilityChecker.FindOverlappingTexts(PageRoot))
                    .OfType<string>()
                    .Concat(LegibilityChecker.FindCoveredTexts(PageRoot).Select(text => $"\"{text}\" is partly hidden"))
                    .Concat(LegibilityChecker.FindTextsBeyondTheirPanel(PageRoot)
                        .Select(text => $"\"{text}\" reaches beyond its panel"))
                    .Select(fault => $"{name}: {fault}")
            ]));
            // PageRoot prefers an open dialog to the screen, so a dialog left open here would be
            // checked in place of the next screen.
            UIManager.instance.dialogBoxManager.HideAll(true);
        }
        return pages;
    }

    public static Node PageRoot => UIManager.instance.dialogBoxManager.openDialogs.LastOrDefault()?.Node
        ?? UIManager.instance.currentScreen!.Node;

    public static IEnumerable<string> FindUnreadableTexts(string name) =>
        LegibilityChecker.FindUnreadableTexts(PageRoot).Distinct()
            .Select(text => $"{name}: \"{text}\" is hard to read on its background");

    /// <summary>
    /// Returns the faults of the open screen or dialog: fields that were never set, and texts that don't fit.
    /// </summary>
    public static List<string> FindCurrentPageFaults(string name)
    {
        var faults = new List<string>();
        var root = PageRoot;
        foreach (var element in root.GetAllBelow<UIElement>())
            faults.AddRange(UIScenes.FindNullWidgetFields(element).Select(field => $"{name}: {field} is empty"));
        // Skips plain texts and labels without any width, so that only visible labels with room of
        // their own count as cut off.
        foreach (var label in root.GetAllBelow<Label>(shouldIncludeInactive: false))
            if (!label.IsPlainText && label.IsTruncated && label.Node.Rect.Width > 0)
                faults.Add($"{name}: \"{label.Text}\" does not fit");
        return [.. faults.Distinct()];
    }

    public static void Save(string file, IReadOnlyList<Page> pages)
    {
        // Rounds up, so that a last row with few pages still gets its space: 11 pages give 15 / 5
        // = 3 rows, 10 pages give 14 / 5 = 2.
        var rows = (pages.Count + ColumnCount - 1) / ColumnCount;
        using var surface = SKSurface.Create(new SKImageInfo(ColumnCount * (Width + Gap) + Gap,
            rows * (Height + CaptionHeight + Gap) + Gap));
        var canvas = surface.Canvas;
        canvas.Clear(Theme.DarkerNavy);
        for (var i = 0; i < pages.Count; i++)
        {
            // Page 7, for example, goes to column 2 of row 1: x = 12 + 2 * 412 = 836 and y = 12 +
            // 1 * 263 = 275.
            var x = Gap + i % ColumnCount * (Width + Gap);
            var y = Gap + i / ColumnCount * (Height + CaptionHeight + Gap);
            canvas.DrawImage(pages[i].Image, SKRect.Create(x, y, Width, Height),
                new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
            Lettering.Left(canvas, pages[i].Name, x, y + Height + CaptionHeight / 2f, 700, 15,
                pages[i].Faults.Count == 0 ? Theme.SoftTextColour : Theme.Bad);
        }
        StandaloneUserInterface.SaveImage(surface.Snapshot(), file);
    }
}
