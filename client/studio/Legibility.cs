using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

/// <summary>Finds texts that get lost before what lies behind them, by drawing their places once with them and once without.</summary>
public static class Legibility
{
    /// <summary>Large letters need that much.</summary>
    private const float LeastContrast = 3;

    /// <summary>Closed things may be faint, and so may what comes or goes.</summary>
    public static IEnumerable<string> FindLostTexts(Node root)
    {
        var labels = root.Below<Label>(alsoInactive: false).Where(label => label.Text.Length > 0 && label.Color.Alpha == 255 && IsOpen(label.Node)).ToArray();
        var (places, colours) = (Array.ConvertAll(labels, PlaceOf), Array.ConvertAll(labels, label => label.Color));
        var written = Draw(places);
        foreach (var label in labels) label.Color = label.Color.Alpha(0);
        var bare = Draw(places);
        for (var i = 0; i < labels.Length; i++) labels[i].Color = colours[i];

        var contrasts = new List<float>();
        for (var i = 0; i < labels.Length; i++)
        {
            contrasts.Clear();
            for (var y = places[i].Top; y < places[i].Bottom; y++)
                for (var at = y * World.Current.Width + places[i].Left; at < y * World.Current.Width + places[i].Right; at++)
                    if (written[at] != bare[at]) contrasts.Add(Theme.Contrast(written[at], bare[at]));
            contrasts.Sort();
            // Most pixels of small letters are only half covered. Without any the text is hidden.
            if (contrasts.Count > 0 && contrasts[contrasts.Count * 9 / 10] < LeastContrast) yield return labels[i].VisibleText;
        }
    }

    private static bool IsOpen(Node? node)
    {
        for (; node != null; node = node.Parent)
            if (node.Rect.Fade < 1 || node.Get<CanvasGroup>() is { Alpha: < 1 } || node.Get<Control>() is { Reacts: false }) return false;
        return true;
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

    private static SKColor[] Draw(SKRectI[] places)
    {
        using var bitmap = new SKBitmap(new SKImageInfo(World.Current.Width, World.Current.Height, SKColorType.Bgra8888, SKAlphaType.Opaque));
        using var canvas = new SKCanvas(bitmap);
        using var region = new SKRegion();
        foreach (var place in places) region.Op(place, SKRegionOperation.Union);
        canvas.ClipRegion(region);
        World.Current.Draw(canvas);
        return MemoryMarshal.Cast<byte, SKColor>(bitmap.GetPixelSpan()).ToArray();
    }
}
