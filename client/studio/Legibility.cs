using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

/// <summary>Finds texts that get lost before what lies behind them, by drawing their places once with them and once without.</summary>
public sealed class Legibility
{
    /// <summary>Large letters need that much.</summary>
    private const float LeastContrast = 3;

    /// <summary>The scene behind an interface shows clouds and white lines, or the night.</summary>
    private static readonly SKColor[] Scenery = [Theme.Hex("E4E2DC"), Theme.Ink0];

    private static readonly SKColor[] Inks = [Theme.Bone, Theme.OnBone];

    private readonly HashSet<(Node, SKColor, string, bool)> _read = [];
    private List<Label> _lost = [];

    /// <summary>Looks at what wasn't there before: to draw takes time.</summary>
    /// <returns>A text that nobody can read, or nothing.</returns>
    public string? Look()
    {
        if (World.Current.IsPictureHeld || UIManager.instance is not { isScreenFadeActive: false, isChangingScreen: false }) return null;
        var fresh = Sight.Labels.Where(label => IsMeant(label) && !_read.Contains(KindOf(label))).ToList();
        _lost = FindLost(fresh);
        _read.UnionWith(fresh.Except(_lost).Select(KindOf));
        return _lost is [var label, ..] ? $"{UIManager.instance.currentScreenName} {Sight.PathOf(label.Node)} \"{label.VisibleText}\"" : null;
    }

    /// <summary>What has been told needs no second look.</summary>
    public void Forget() => _read.UnionWith(_lost.Select(KindOf));

    /// <summary>Another word, and what is chosen, may have another ground. Numbers only count.</summary>
    private static (Node, SKColor, string, bool) KindOf(Label label) =>
        (label.Node, label.Color, Walker.WithoutNumbers(label.Text), label.Node.GetAbove<Control>() is Toggle { On: true });

    public static IEnumerable<string> FindLostTexts(Node root) => FindLost([.. root.Below<Label>(alsoInactive: false).Where(IsMeant)]).Select(label => label.VisibleText);

    /// <summary>Closed things may be faint, and so may what comes or goes.</summary>
    private static bool IsMeant(Label label)
    {
        if (label.Text.Length == 0 || label.Color.Alpha < 255) return false;
        for (var node = label.Node; node != null; node = node.Parent)
            if (node.Rect.Fade < 1 || node.Get<CanvasGroup>() is { Alpha: < 1 } || node.Get<Control>() is { Reacts: false }) return false;
        return true;
    }

    private static List<Label> FindLost(List<Label> labels)
    {
        if (labels.Count == 0) return labels;
        var places = labels.ConvertAll(PlaceOf);
        using var written = Draw(places);
        // Controls write in their colours as they are drawn.
        var colours = labels.ConvertAll(label => label.Color);
        using var bare = Draw(places, labels, default);
        var lost = labels.Where((_, i) => Scenery.Any(ground => IsLost(written, bare, places[i], ground))).ToList();
        if (lost.Count > 0)
        {
            // What lies behind a dialog can't be read in any colour.
            places = lost.ConvertAll(PlaceOf);
            using var light = Draw(places, lost, Inks[0]);
            using var dark = Draw(places, lost, Inks[1]);
            lost = [.. lost.Where((_, i) => Scenery.Any(ground => IsLost(written, bare, places[i], ground)
                && (!IsLost(light, bare, places[i], ground) || !IsLost(dark, bare, places[i], ground))))];
        }
        for (var i = 0; i < labels.Count; i++) labels[i].Color = colours[i];
        return lost;
    }

    private static bool IsLost(SKBitmap written, SKBitmap bare, SKRectI place, SKColor scenery)
    {
        var with = PixelsOf(written);
        var without = PixelsOf(bare);
        var contrasts = new List<float>();
        for (var y = place.Top; y < place.Bottom; y++)
            for (var at = y * written.Width + place.Left; at < y * written.Width + place.Right; at++)
                if (with[at] != without[at]) contrasts.Add(Theme.Contrast(Over(scenery, with[at]), Over(scenery, without[at])));
        contrasts.Sort();
        // Most pixels of small letters are only half covered. Without any the text is hidden.
        return contrasts.Count > 0 && contrasts[contrasts.Count * 9 / 10] < LeastContrast;
    }

    private static ReadOnlySpan<SKColor> PixelsOf(SKBitmap bitmap) => MemoryMarshal.Cast<byte, SKColor>(bitmap.GetPixelSpan());

    private static SKColor Over(SKColor ground, SKColor drawn)
    {
        var through = 255 - drawn.Alpha;
        return through == 0 ? drawn : new(Add(drawn.Red, ground.Red), Add(drawn.Green, ground.Green), Add(drawn.Blue, ground.Blue));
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
