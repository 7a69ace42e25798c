using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

/// <summary>Finds texts that hardly stand out from their background, by drawing their area once with them and once without.</summary>
public sealed class LegibilityChecker
{
    /// <summary>The contrast below which a text counts as unreadable.</summary>
    private const float MinContrast = 3;

    /// <summary>
    /// The brightest and the darkest colour that a scene can have behind texts. Behind a race's displays these
    /// are clouds and white lines, or the night; behind the team's own pages, the evening sun on the floor.
    /// </summary>
    private static readonly SKColor[] Track = [Theme.Hex("E4E2DC"), Theme.Dark0], StageColours = [Theme.Sky[3], Theme.Dark0];

    /// <summary>Texts that could be read once, so that no later run has to check them again.</summary>
    [ThreadStatic] private static HashSet<(string Path, SKColor Colour, bool On, DeviceLanguage Language)>? _readableTexts;

    private readonly HashSet<(Node, SKColor, bool)> _checkedTexts = [];
    private readonly List<Label> _unreadableLabels = [];

    /// <summary>Checks the texts on screen that it hasn't checked before, because drawing takes time.</summary>
    /// <returns>A text that nobody can read; null if there is none.</returns>
    public string? FindUnreadableText()
    {
        // In a small window letters are so thin that none of their pixels has their colour.
        if (World.Current.Height < 720 || World.Current.IsFrameHeld || UIManager.instance is not { isScreenFadeActive: false, isChangingScreen: false }) return null;
        var readableTexts = _readableTexts ??= [];
        var front = UIManager.instance.dialogBoxManager?.openDialogs.LastOrDefault()?.Node;
        var labels = ScreenInspector.Labels.Where(label => !_checkedTexts.Contains(GetStyle(label)) && (front == null || label.Node.IsAtOrBelow(front)) && ShouldBeReadable(label) && IsMostlyVisible(label)
            && !(readableTexts.Contains(GetStyleForAllRuns(label)) && _checkedTexts.Add(GetStyle(label)))).ToList();
        var contrasts = MeasureContrasts(labels);
        _unreadableLabels.Clear();
        for (var i = 0; i < labels.Count; i++)
        {
            if (contrasts[i] < MinContrast) _unreadableLabels.Add(labels[i]);
            else _checkedTexts.Add(GetStyle(labels[i]));
            if (contrasts[i] >= MinContrast) readableTexts.Add(GetStyleForAllRuns(labels[i]));
        }
        return _unreadableLabels is [var unreadableLabel, ..] ? $"{UIManager.instance.currentScreenName} {ScreenInspector.GetPath(unreadableLabel.Node)} \"{unreadableLabel.VisibleText}\"" : null;
    }

    /// <summary>Call after a fault was reported, so that the same texts aren't reported again.</summary>
    public void IgnoreReportedTexts() => _checkedTexts.UnionWith(_unreadableLabels.Select(GetStyle));

    /// <summary>Identifies a text, its colour and its background, which is another one on a toggle that is on.</summary>
    private static (Node Node, SKColor Colour, bool On) GetStyle(Label label) => (label.Node, label.Color, label.Node.GetAbove<Control>() is Toggle { On: true });

    /// <summary>Identifies a text and its style for all runs. In another language, the text may be longer than its background.</summary>
    private static (string, SKColor, bool, DeviceLanguage) GetStyleForAllRuns(Label label) => (ScreenInspector.GetPath(label.Node), label.Color, GetStyle(label).On, Localisation.currentLanguage);

    public static IEnumerable<string> FindUnreadableTexts(Node root)
    {
        var labels = root.GetAllBelow<Label>(shouldIncludeInactive: false).Where(ShouldBeReadable).ToList();
        return MeasureContrasts(labels).Zip(labels).Where(measured => measured.First < MinContrast).Select(measured => measured.Second.VisibleText);
    }

    /// <returns>Two texts that overlap; null if there are none. The same text may be there twice, in two colours.</returns>
    public static string? FindOverlap(Node root)
    {
        // A tooltip that explains the page covers it, so only its texts count.
        var front = root.GetAllBelow<FullScreenTooltip>(shouldIncludeInactive: false).FirstOrDefault()?.Node ?? root;
        var texts = front.GetAllBelow<Label>(shouldIncludeInactive: false).Where(label => label.VisibleText.Length > 0 && ShouldBeReadable(label)).Select(label => (label, Place: GetLetterArea(label), Layer: label.Node.GetAbove<Canvas>())).Where(text => !text.Place.IsEmpty).ToList();
        for (var i = 0; i < texts.Count; i++)
            for (var j = i + 1; j < texts.Count; j++)
                // What opens over a page has its own layer and background, so its texts may lie over those of the page.
                if (texts[i].Layer == texts[j].Layer && texts[i].label.Text != texts[j].label.Text && SKRectI.Intersect(texts[i].Place, texts[j].Place) is { Width: > 4, Height: > 4 }) return $"\"{texts[i].label.VisibleText}\" and \"{texts[j].label.VisibleText}\" lie over each other at {ScreenInspector.GetPath(texts[i].label.Node)} and {ScreenInspector.GetPath(texts[j].label.Node)}";
        return null;
    }

    /// <summary>The area of a text's letters, without the free space around them, in pixels.</summary>
    private static SKRectI GetLetterArea(Label label)
    {
        var (rect, bounds) = (label.Node.Rect, GetBounds(label.Node));
        var scale = bounds.Width / Math.Max(1, rect.Width);
        var (width, height) = ((int)(scale * Math.Min(rect.Width, label.GetWidthWithin(rect.Width))), (int)(scale * (label.PreferredHeight(rect.Width) - label.Style.LineHeight + label.Style.Size * .6f)));
        var x = label.Horizontal switch { Align.Centre => bounds.MidX - width / 2, Align.End => bounds.Right - width, _ => bounds.Left };
        var y = label.Vertical switch { Align.Centre => bounds.MidY - height / 2, Align.End => bounds.Bottom - height, _ => bounds.Top };
        return SKRectI.Intersect(new(x, y, x + width, y + height), GetBounds(label));
    }

    /// <summary>
    /// Whether a text has to be readable now. Texts of disabled controls may be faint,
    /// and so may those that are appearing or disappearing, or that only separate words.
    /// </summary>
    private static bool ShouldBeReadable(Label label)
    {
        if (label.Text is "" or "·" || label.Color.Alpha < 255) return false;
        for (var node = label.Node; node != null; node = node.Parent)
            if (node.Rect.Fade < 1 || node.Get<CanvasGroup>() is { Alpha: < 1 } || node.Get<Control>() is { AcceptsInput: false }) return false;
        return true;
    }

    /// <summary>Whether most of a text is visible. Of one that a list cuts off, only the edges of some letters may be left.</summary>
    private static bool IsMostlyVisible(Label label) => GetBounds(label).Height * 2 > GetBounds(label.Node).Height;

    /// <returns>The contrast of each text with its background, from 1 to 21; null if something covers the text.</returns>
    private static float?[] MeasureContrasts(List<Label> labels)
    {
        if (labels.Count == 0) return [];
        var (background, page, scenePicture, places) = (UIManager.instance.background, UIManager.instance.currentScreen, ScenePicture, labels.ConvertAll(GetBounds));
        var sceneColours = scenePicture == null ? Track : StageColours;
        if (scenePicture != null) background.SetBackground(UIBackground.Type.Scene);
        // Painting pictures takes longest, so those that no text overlaps are hidden.
        var hidden = ScreenInspector.Roots.SelectMany(root => root.GetAllBelow<CachedGraphic>(shouldIncludeInactive: false)).Select(graphic => graphic.Node)
            .Where(picture => picture.Children.Count == 0 && GetBounds(picture) is var bounds && !places.Exists(place => place.IntersectsWith(bounds)))
            .Concat(scenePicture == null ? [] : [scenePicture]).Distinct().Select(node => (node.Rect, node.Rect.Fade)).ToList();
        foreach (var (rect, _) in hidden) rect.Fade = 0;

        using var imageWithTexts = Draw(places);
        // Reads the texts' colours only after drawing, because controls set them while they are drawn.
        var colours = labels.ConvertAll(label => label.Color);
        using var imageWithoutTexts = Draw(places, labels, default);
        float?[] contrasts = [.. places.Select(place => Contrast(imageWithTexts, imageWithoutTexts, place, sceneColours))];
        if (Array.Exists(contrasts, contrast => contrast < MinContrast))
        {
            using var imageWithWhiteTexts = Draw(places, labels, SKColors.White);
            for (var i = 0; i < contrasts.Length; i++)
                if (contrasts[i] < MinContrast && !IsInFront(imageWithWhiteTexts, imageWithoutTexts, places[i])) contrasts[i] = null;
        }

        for (var i = 0; i < labels.Count; i++) labels[i].Color = colours[i];
        foreach (var (rect, fade) in hidden) rect.Fade = fade;
        if (scenePicture != null) background.SetBackground(page!.backgroundType);
        return contrasts;
    }

    /// <summary>The picture that stands in for the team's car or factory when there is no window; null on pages without one.</summary>
    private static Node? ScenePicture => UIManager.instance.currentScreen switch
    {
        HomeScreen home => home.carImage.Node,
        HQScreen factory => factory.picture.Node,
        HQProjectsScreen => UIManager.instance.background.frontEnd,
        var page => page?.Node.GetFirstBelow<CarStage>()?.Node,
    };

    private static float? Contrast(SKBitmap imageWithTexts, SKBitmap imageWithoutTexts, SKRectI place, SKColor[] sceneColours)
    {
        var contrasts = new List<float>();
        foreach (var (with, without) in FindLetterPixels(imageWithTexts, imageWithoutTexts, place))
            contrasts.Add(without.Alpha == 255 ? Theme.GetContrast(with, without) : sceneColours.Min(background => Theme.GetContrast(Blend(background, with), Blend(background, without))));
        contrasts.Sort();
        // Takes one of the highest values, because most pixels of small letters are only half covered.
        return contrasts.Count > 0 ? contrasts[contrasts.Count * 9 / 10] : null;
    }

    /// <summary>Whether nothing covers a text that was drawn in white. Under a tooltip or a menu it would be far from white.</summary>
    private static bool IsInFront(SKBitmap imageWithWhiteTexts, SKBitmap imageWithoutTexts, SKRectI place)
    {
        const int minRed = 200;
        return FindLetterPixels(imageWithWhiteTexts, imageWithoutTexts, place).Exists(pixel => pixel.With.Red > minRed);
    }

    private static List<(SKColor With, SKColor Without)> FindLetterPixels(SKBitmap imageWithTexts, SKBitmap imageWithoutTexts, SKRectI place)
    {
        var with = MemoryMarshal.Cast<byte, SKColor>(imageWithTexts.GetPixelSpan());
        var without = MemoryMarshal.Cast<byte, SKColor>(imageWithoutTexts.GetPixelSpan());
        var letters = new List<(SKColor, SKColor)>();
        for (var y = place.Top; y < place.Bottom; y++)
            for (var pixelIndex = y * imageWithTexts.Width + place.Left; pixelIndex < y * imageWithTexts.Width + place.Right; pixelIndex++)
                if (with[pixelIndex] != without[pixelIndex]) letters.Add((with[pixelIndex], without[pixelIndex]));
        return letters;
    }

    private static SKColor Blend(SKColor background, SKColor foreground)
    {
        var transparency = 255 - foreground.Alpha;
        return new(Add(foreground.Red, background.Red), Add(foreground.Green, background.Green), Add(foreground.Blue, background.Blue));
        byte Add(byte part, byte behind) => (byte)Math.Min(255, part + behind * transparency / 255);
    }

    /// <summary>
    /// The visible area of a text, in pixels. It ends at the edge of a list
    /// that contains the text, because another text may be behind that edge.
    /// </summary>
    private static SKRectI GetBounds(Label label)
    {
        var place = SKRectI.Intersect(GetBounds(label.Node), new(0, 0, World.Current.Width, World.Current.Height));
        for (var node = label.Node.Parent; node != null; node = node.Parent)
            if (node.Get<ClippingArea>() != null) place = SKRectI.Intersect(place, GetBounds(node));
        return place;
    }

    private static SKRectI GetBounds(Node node)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        node.Rect.GetCorners(corners);
        var height = World.Current.Height;
        return new((int)corners[1].X, height - (int)corners[1].Y, (int)corners[3].X, height - (int)corners[3].Y);
    }

    /// <param name="labels">Texts that are drawn in <paramref name="colour"/>.</param>
    private static SKBitmap Draw(List<SKRectI> places, List<Label>? labels = null, SKColor colour = default)
    {
        foreach (var label in labels ?? []) label.Color = colour;
        var bitmap = new SKBitmap(new SKImageInfo(World.Current.Width, World.Current.Height, SKColorType.Bgra8888, SKAlphaType.Premul));
        bitmap.Erase(SKColors.Transparent);
        using var canvas = new SKCanvas(bitmap);
        using var region = new SKRegion();
        foreach (var place in places) region.Op(place, SKRegionOperation.Union);
        canvas.ClipRegion(region);
        World.Current.Draw(canvas);
        return bitmap;
    }
}
