using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

/// <summary>Finds texts that hardly stand out from their background, by drawing their area once with them and once without.</summary>
public sealed class Legibility
{
    /// <summary>The contrast below which a text counts as unreadable.</summary>
    private const float MinContrast = 3;

    /// <summary>
    /// The brightest and the darkest colour that a scene can have behind texts. Behind a race's displays these
    /// are clouds and white lines, or the night; behind the team's own pages, the evening sun on the floor.
    /// </summary>
    private static readonly SKColor[] Track = [Theme.Hex("E4E2DC"), Theme.Dark0], Stage = [Theme.Sky[3], Theme.Dark0];

    /// <summary>Texts that could be read once, so that no later run has to check them again.</summary>
    [ThreadStatic] private static HashSet<(string Path, SKColor Colour, bool On, DeviceLanguage Language)>? _read;

    private readonly HashSet<(Node, SKColor, bool)> _seen = [];
    private readonly List<Label> _lost = [];

    /// <summary>Checks the texts on screen that it hasn't checked before, because drawing takes time.</summary>
    /// <returns>A text that nobody can read; null if there is none.</returns>
    public string? Look()
    {
        // In a small window letters are so thin that none of their pixels has their colour.
        if (World.Current.Height < 720 || World.Current.IsPictureHeld || UIManager.instance is not { isScreenFadeActive: false, isChangingScreen: false }) return null;
        var read = _read ??= [];
        var front = UIManager.instance.dialogBoxManager?.openDialogs.LastOrDefault()?.Node;
        var labels = ScreenInspector.Labels.Where(label => !_seen.Contains(StyleOf(label)) && (front == null || label.Node.IsBelow(front)) && IsMeant(label) && IsInSight(label)
            && !(read.Contains(KindOf(label)) && _seen.Add(StyleOf(label)))).ToList();
        var contrasts = Measure(labels);
        _lost.Clear();
        for (var i = 0; i < labels.Count; i++)
        {
            if (contrasts[i] < MinContrast) _lost.Add(labels[i]);
            else _seen.Add(StyleOf(labels[i]));
            if (contrasts[i] >= MinContrast) read.Add(KindOf(labels[i]));
        }
        return _lost is [var lost, ..] ? $"{UIManager.instance.currentScreenName} {ScreenInspector.PathOf(lost.Node)} \"{lost.VisibleText}\"" : null;
    }

    /// <summary>Call after a fault was reported, so that the same texts aren't reported again.</summary>
    public void Forget() => _seen.UnionWith(_lost.Select(StyleOf));

    /// <summary>Identifies a text, its colour and its background, which is another one on a toggle that is on.</summary>
    private static (Node Node, SKColor Colour, bool On) StyleOf(Label label) => (label.Node, label.Color, label.Node.GetAbove<Control>() is Toggle { On: true });

    /// <summary>Identifies a text and its style for all runs. In another language, the text may be longer than its background.</summary>
    private static (string, SKColor, bool, DeviceLanguage) KindOf(Label label) => (ScreenInspector.PathOf(label.Node), label.Color, StyleOf(label).On, Localisation.currentLanguage);

    public static IEnumerable<string> FindLostTexts(Node root)
    {
        var labels = root.Below<Label>(alsoInactive: false).Where(IsMeant).ToList();
        return Measure(labels).Zip(labels).Where(measured => measured.First < MinContrast).Select(measured => measured.Second.VisibleText);
    }

    /// <returns>Two texts that overlap; null if there are none. The same text may be there twice, in two colours.</returns>
    public static string? FindOverlap(Node root)
    {
        // A tooltip that explains the page covers it, so only its texts count.
        var front = root.Below<FullScreenTooltip>(alsoInactive: false).FirstOrDefault()?.Node ?? root;
        var texts = front.Below<Label>(alsoInactive: false).Where(label => label.VisibleText.Length > 0 && IsMeant(label)).Select(label => (label, Place: LettersOf(label), Layer: label.Node.GetAbove<Canvas>())).Where(text => !text.Place.IsEmpty).ToList();
        for (var i = 0; i < texts.Count; i++)
            for (var j = i + 1; j < texts.Count; j++)
                // What opens over a page has its own layer and background, so its texts may lie over those of the page.
                if (texts[i].Layer == texts[j].Layer && texts[i].label.Text != texts[j].label.Text && SKRectI.Intersect(texts[i].Place, texts[j].Place) is { Width: > 4, Height: > 4 }) return $"\"{texts[i].label.VisibleText}\" and \"{texts[j].label.VisibleText}\" lie over each other at {ScreenInspector.PathOf(texts[i].label.Node)} and {ScreenInspector.PathOf(texts[j].label.Node)}";
        return null;
    }

    /// <summary>The area of a text's letters, without the free space around them, in pixels.</summary>
    private static SKRectI LettersOf(Label label)
    {
        var (rect, room) = (label.Node.Rect, BoundsOf(label.Node));
        var scale = room.Width / Math.Max(1, rect.Width);
        var (width, height) = ((int)(scale * Math.Min(rect.Width, label.WidthIn(rect.Width))), (int)(scale * (label.PreferredHeight(rect.Width) - label.Style.LineHeight + label.Style.Size * .6f)));
        var x = label.Horizontal switch { Align.Centre => room.MidX - width / 2, Align.End => room.Right - width, _ => room.Left };
        var y = label.Vertical switch { Align.Centre => room.MidY - height / 2, Align.End => room.Bottom - height, _ => room.Top };
        return SKRectI.Intersect(new(x, y, x + width, y + height), BoundsOf(label));
    }

    /// <summary>
    /// Whether a text has to be readable now. Texts of disabled controls may be faint,
    /// and so may those that are appearing or disappearing, or that only separate words.
    /// </summary>
    private static bool IsMeant(Label label)
    {
        if (label.Text is "" or "·" || label.Color.Alpha < 255) return false;
        for (var node = label.Node; node != null; node = node.Parent)
            if (node.Rect.Fade < 1 || node.Get<CanvasGroup>() is { Alpha: < 1 } || node.Get<Control>() is { AcceptsInput: false }) return false;
        return true;
    }

    /// <summary>Whether most of a text is visible. Of one that a list cuts off, only the edges of some letters may be left.</summary>
    private static bool IsInSight(Label label) => BoundsOf(label).Height * 2 > BoundsOf(label.Node).Height;

    /// <returns>The contrast of each text with its background, from 1 to 21; null if something covers the text.</returns>
    private static float?[] Measure(List<Label> labels)
    {
        if (labels.Count == 0) return [];
        var (background, page, standIn, places) = (UIManager.instance.background, UIManager.instance.currentScreen, StandIn, labels.ConvertAll(BoundsOf));
        var scenery = standIn == null ? Track : Stage;
        if (standIn != null) background.SetBackground(UIBackground.Type.Scene);
        // Painting pictures takes longest, so those that no text overlaps are hidden.
        var hidden = ScreenInspector.Roots.SelectMany(root => root.Below<CachedGraphic>(alsoInactive: false)).Select(graphic => graphic.Node)
            .Where(picture => picture.Children.Count == 0 && BoundsOf(picture) is var at && !places.Exists(place => place.IntersectsWith(at)))
            .Concat(standIn == null ? [] : [standIn]).Distinct().Select(node => (node.Rect, node.Rect.Fade)).ToList();
        foreach (var (rect, _) in hidden) rect.Fade = 0;

        using var written = Draw(places);
        // Reads the texts' colours only after drawing, because controls set them while they are drawn.
        var colours = labels.ConvertAll(label => label.Color);
        using var bare = Draw(places, labels, default);
        float?[] contrasts = [.. places.Select(place => Contrast(written, bare, place, scenery))];
        if (Array.Exists(contrasts, contrast => contrast < MinContrast))
        {
            using var white = Draw(places, labels, SKColors.White);
            for (var i = 0; i < contrasts.Length; i++)
                if (contrasts[i] < MinContrast && !IsInFront(white, bare, places[i])) contrasts[i] = null;
        }

        for (var i = 0; i < labels.Count; i++) labels[i].Color = colours[i];
        foreach (var (rect, fade) in hidden) rect.Fade = fade;
        if (standIn != null) background.SetBackground(page!.backgroundType);
        return contrasts;
    }

    /// <summary>The picture that stands in for the team's car or factory when there is no window; null on pages without one.</summary>
    private static Node? StandIn => UIManager.instance.currentScreen switch
    {
        HomeScreen home => home.carPicture.Node,
        HQScreen factory => factory.picture.Node,
        HQProjectsScreen => UIManager.instance.background.frontEnd,
        var page => page?.Node.FirstBelow<CarStage>()?.Node,
    };

    private static float? Contrast(SKBitmap written, SKBitmap bare, SKRectI place, SKColor[] scenery)
    {
        var contrasts = new List<float>();
        foreach (var (with, without) in Letters(written, bare, place))
            contrasts.Add(without.Alpha == 255 ? Theme.Contrast(with, without) : scenery.Min(ground => Theme.Contrast(Blend(ground, with), Blend(ground, without))));
        contrasts.Sort();
        // Takes one of the highest values, because most pixels of small letters are only half covered.
        return contrasts.Count > 0 ? contrasts[contrasts.Count * 9 / 10] : null;
    }

    /// <summary>Whether nothing covers a text that was drawn in white. Under a tooltip or a menu it would be far from white.</summary>
    private static bool IsInFront(SKBitmap white, SKBitmap bare, SKRectI place)
    {
        const int nearlyWhite = 200;
        return Letters(white, bare, place).Exists(pixel => pixel.With.Red > nearlyWhite);
    }

    private static List<(SKColor With, SKColor Without)> Letters(SKBitmap written, SKBitmap bare, SKRectI place)
    {
        var with = MemoryMarshal.Cast<byte, SKColor>(written.GetPixelSpan());
        var without = MemoryMarshal.Cast<byte, SKColor>(bare.GetPixelSpan());
        var letters = new List<(SKColor, SKColor)>();
        for (var y = place.Top; y < place.Bottom; y++)
            for (var at = y * written.Width + place.Left; at < y * written.Width + place.Right; at++)
                if (with[at] != without[at]) letters.Add((with[at], without[at]));
        return letters;
    }

    private static SKColor Blend(SKColor ground, SKColor drawn)
    {
        var through = 255 - drawn.Alpha;
        return new(Add(drawn.Red, ground.Red), Add(drawn.Green, ground.Green), Add(drawn.Blue, ground.Blue));
        byte Add(byte part, byte below) => (byte)Math.Min(255, part + below * through / 255);
    }

    /// <summary>
    /// The visible area of a text, in pixels. It ends at the edge of a list
    /// that contains the text, because another text may be behind that edge.
    /// </summary>
    private static SKRectI BoundsOf(Label label)
    {
        var place = SKRectI.Intersect(BoundsOf(label.Node), new(0, 0, World.Current.Width, World.Current.Height));
        for (var node = label.Node.Parent; node != null; node = node.Parent)
            if (node.Get<Clip>() != null) place = SKRectI.Intersect(place, BoundsOf(node));
        return place;
    }

    private static SKRectI BoundsOf(Node node)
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
