using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

/// <summary>Finds texts that get lost before what lies behind them, by drawing their places once with them and once without.</summary>
public sealed class Legibility
{
    /// <summary>Large letters need that much.</summary>
    private const float LeastContrast = 3;

    /// <summary>Behind a race's displays there are clouds and white lines, or the night; behind the team's own pages the evening sun lies on the floor.</summary>
    private static readonly SKColor[] Track = [Theme.Hex("E4E2DC"), Theme.Ink0], Stage = [Theme.Sky[3], Theme.Ink0];

    /// <summary>What could be read once needs no second look, whoever comes there next.</summary>
    [ThreadStatic] private static HashSet<(string Path, SKColor Colour, bool On, DeviceLanguage Language)>? _read;

    private readonly HashSet<(Node, SKColor, bool)> _seen = [];
    private readonly List<Label> _lost = [];

    /// <summary>Looks at what wasn't there before: to draw takes time.</summary>
    /// <returns>A text that nobody can read, or nothing.</returns>
    public string? Look()
    {
        // In a small window letters are so thin that none of their pixels has their colour.
        if (World.Current.Height < 720 || World.Current.IsPictureHeld || UIManager.instance is not { isScreenFadeActive: false, isChangingScreen: false }) return null;
        var read = _read ??= [];
        var front = UIManager.instance.dialogBoxManager?.openDialogs.LastOrDefault()?.Node;
        var labels = Sight.Labels.Where(label => !_seen.Contains(LookOf(label)) && (front == null || label.Node.IsBelow(front)) && IsMeant(label) && IsInSight(label)
            && !(read.Contains(KindOf(label)) && _seen.Add(LookOf(label)))).ToList();
        var contrasts = Measure(labels);
        _lost.Clear();
        for (var i = 0; i < labels.Count; i++)
        {
            if (contrasts[i] < LeastContrast) _lost.Add(labels[i]);
            else _seen.Add(LookOf(labels[i]));
            if (contrasts[i] >= LeastContrast) read.Add(KindOf(labels[i]));
        }
        return _lost is [var lost, ..] ? $"{UIManager.instance.currentScreenName} {Sight.PathOf(lost.Node)} \"{lost.VisibleText}\"" : null;
    }

    /// <summary>Each fault is told once.</summary>
    public void Forget() => _seen.UnionWith(_lost.Select(LookOf));

    /// <summary>What is chosen has another ground.</summary>
    private static (Node Node, SKColor Colour, bool On) LookOf(Label label) => (label.Node, label.Color, label.Node.GetAbove<Control>() is Toggle { On: true });

    /// <summary>In another language a text may reach beyond its ground.</summary>
    private static (string, SKColor, bool, DeviceLanguage) KindOf(Label label) => (Sight.PathOf(label.Node), label.Color, LookOf(label).On, Localisation.currentLanguage);

    public static IEnumerable<string> FindLostTexts(Node root)
    {
        var labels = root.Below<Label>(alsoInactive: false).Where(IsMeant).ToList();
        return Measure(labels).Zip(labels).Where(measured => measured.First < LeastContrast).Select(measured => measured.Second.VisibleText);
    }

    /// <returns>Two texts of which one lies over the other, or nothing. The same words may stand there twice, in two colours.</returns>
    public static string? FindOverlap(Node root)
    {
        // What explains a page lies before it.
        var front = root.Below<FullScreenTooltip>(alsoInactive: false).FirstOrDefault()?.Node ?? root;
        var texts = front.Below<Label>(alsoInactive: false).Where(label => label.VisibleText.Length > 0 && IsMeant(label)).Select(label => (label, Place: LettersOf(label), Layer: label.Node.GetAbove<Canvas>())).Where(text => !text.Place.IsEmpty).ToList();
        for (var i = 0; i < texts.Count; i++)
            for (var j = i + 1; j < texts.Count; j++)
                // What opens before a page has a layer and a ground of its own.
                if (texts[i].Layer == texts[j].Layer && texts[i].label.Text != texts[j].label.Text && SKRectI.Intersect(texts[i].Place, texts[j].Place) is { Width: > 4, Height: > 4 }) return $"\"{texts[i].label.VisibleText}\" and \"{texts[j].label.VisibleText}\" lie over each other at {Sight.PathOf(texts[i].label.Node)} and {Sight.PathOf(texts[j].label.Node)}";
        return null;
    }

    /// <summary>Without the room around them.</summary>
    private static SKRectI LettersOf(Label label)
    {
        var (rect, room) = (label.Node.Rect, PlaceOf(label.Node));
        var scale = room.Width / Math.Max(1, rect.Width);
        var (width, height) = ((int)(scale * Math.Min(rect.Width, label.WidthIn(rect.Width))), (int)(scale * (label.PreferredHeight(rect.Width) - label.Style.LineHeight + label.Style.Size * .6f)));
        var x = label.Horizontal switch { Align.Centre => room.MidX - width / 2, Align.End => room.Right - width, _ => room.Left };
        var y = label.Vertical switch { Align.Centre => room.MidY - height / 2, Align.End => room.Bottom - height, _ => room.Top };
        return SKRectI.Intersect(new(x, y, x + width, y + height), PlaceOf(label));
    }

    /// <summary>Closed things may be faint, and so may what comes or goes, or only keeps words apart.</summary>
    private static bool IsMeant(Label label)
    {
        if (label.Text is "" or "·" || label.Color.Alpha < 255) return false;
        for (var node = label.Node; node != null; node = node.Parent)
            if (node.Rect.Fade < 1 || node.Get<CanvasGroup>() is { Alpha: < 1 } || node.Get<Control>() is { Reacts: false }) return false;
        return true;
    }

    /// <summary>Of one that a list ends in the middle of, only the edges of some letters may be left.</summary>
    private static bool IsInSight(Label label) => PlaceOf(label).Height * 2 > PlaceOf(label.Node).Height;

    /// <returns>How far each stands out from its ground, from 1 to 21; nothing where something lies over it.</returns>
    private static float?[] Measure(List<Label> labels)
    {
        if (labels.Count == 0) return [];
        var (background, page, standIn, places) = (UIManager.instance.background, UIManager.instance.currentScreen, StandIn, labels.ConvertAll(PlaceOf));
        var scenery = standIn == null ? Track : Stage;
        if (standIn != null) background.SetBackground(UIBackground.Type.Scene);
        // To paint pictures takes longest.
        var hidden = Sight.Roots.SelectMany(root => root.Below<StillPicture>(alsoInactive: false)).Select(picture => picture.Node)
            .Where(picture => picture.Children.Count == 0 && PlaceOf(picture) is var at && !places.Exists(place => place.IntersectsWith(at)))
            .Concat(standIn == null ? [] : [standIn]).Distinct().Select(node => (node.Rect, node.Rect.Fade)).ToList();
        foreach (var (rect, _) in hidden) rect.Fade = 0;

        using var written = Draw(places);
        // Controls write in their colours as they are drawn.
        var colours = labels.ConvertAll(label => label.Color);
        using var bare = Draw(places, labels, default);
        float?[] contrasts = [.. places.Select(place => Contrast(written, bare, place, scenery))];
        if (Array.Exists(contrasts, contrast => contrast < LeastContrast))
        {
            using var white = Draw(places, labels, SKColors.White);
            for (var i = 0; i < contrasts.Length; i++)
                if (contrasts[i] < LeastContrast && !IsInFront(white, bare, places[i])) contrasts[i] = null;
        }

        for (var i = 0; i < labels.Count; i++) labels[i].Color = colours[i];
        foreach (var (rect, fade) in hidden) rect.Fade = fade;
        if (standIn != null) background.SetBackground(page!.backgroundType);
        return contrasts;
    }

    /// <summary>Stands where a window shows the team's car or its factory.</summary>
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
            contrasts.Add(without.Alpha == 255 ? Theme.Contrast(with, without) : scenery.Min(ground => Theme.Contrast(Over(ground, with), Over(ground, without))));
        contrasts.Sort();
        // Most pixels of small letters are only half covered.
        return contrasts.Count > 0 ? contrasts[contrasts.Count * 9 / 10] : null;
    }

    /// <summary>Behind a hint or a menu everything is faint, and white letters are far from white.</summary>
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

    private static SKColor Over(SKColor ground, SKColor drawn)
    {
        var through = 255 - drawn.Alpha;
        return new(Add(drawn.Red, ground.Red), Add(drawn.Green, ground.Green), Add(drawn.Blue, ground.Blue));
        byte Add(byte part, byte below) => (byte)Math.Min(255, part + below * through / 255);
    }

    /// <summary>What a list has scrolled out of sight ends where the list does: another text may stand behind that.</summary>
    private static SKRectI PlaceOf(Label label)
    {
        var place = SKRectI.Intersect(PlaceOf(label.Node), new(0, 0, World.Current.Width, World.Current.Height));
        for (var node = label.Node.Parent; node != null; node = node.Parent)
            if (node.Get<Clip>() != null) place = SKRectI.Intersect(place, PlaceOf(node));
        return place;
    }

    private static SKRectI PlaceOf(Node node)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        node.Rect.GetCorners(corners);
        var height = World.Current.Height;
        return new((int)corners[1].X, height - (int)corners[1].Y, (int)corners[3].X, height - (int)corners[3].Y);
    }

    /// <param name="labels">Written in another colour.</param>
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
