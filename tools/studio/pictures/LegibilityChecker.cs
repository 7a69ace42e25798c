using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

/// <summary>
/// Finds texts that hardly stand out from their background. Draws the area of
/// each text once with the text and once without it, and compares the two.
/// </summary>
public sealed class LegibilityChecker
{
    /// <summary>The contrast below which a text counts as unreadable.</summary>
    private const float MinContrast = 3;

    /// <summary>
    /// The brightest and the darkest colour that a 3D scene can have behind texts. <c>RaceBackgroundColourRange</c>:
    /// in races, white clouds and the night. <c>TeamPageBackgroundColourRange</c>: on pages that show the team's car
    /// or factory, a floor in the evening sun and darkness.
    /// </summary>
    private static readonly SKColor[] RaceBackgroundColourRange = [Theme.FromHex("E4E2DC"), Theme.DarkestNavy],
        TeamPageBackgroundColourRange = [Theme.SkyColours[3], Theme.DarkestNavy];

    /// <summary>
    /// Texts that were readable in an earlier run of the game, so that later runs needn't check them again.
    /// </summary>
    [ThreadStatic]
    private static HashSet<(string Path, SKColor Colour, bool On, DeviceLanguage Language)>? _readableTexts;

    private readonly HashSet<(Node, SKColor, bool)> _checkedTexts = [];
    private readonly List<Label> _unreadableLabels = [];

    /// <summary>
    /// Checks only those texts on screen that weren't checked before, because drawing them again takes time.
    /// </summary>
    /// <returns>An unreadable text with its page and path; null if there is none.</returns>
    public string? FindUnreadableText()
    {
        // Checks nothing in a small window, because letters are so
        // thin there that none of their pixels has their colour.
        if (World.Current.Height < 720 || World.Current.IsDisplayFrozen || UIManager.instance is not
            { isScreenFadeActive: false, isChangingScreen: false })
            return null;
        var readableTexts = _readableTexts ??= [];
        var front = UIManager.instance.dialogBoxManager?.openDialogs.LastOrDefault()?.Node;
        var labels = ScreenContentReader.VisibleLabels.Where(label => !_checkedTexts.Contains(GetStyle(label))
                && (front == null || label.Node.IsAtOrBelow(front))
                && ShouldBeReadable(label)
                && IsMostlyVisible(label)
                && !(readableTexts.Contains(GetStyleWithPathAndLanguage(label)) && _checkedTexts.Add(GetStyle(label))))
            .ToList();
        var contrasts = MeasureContrasts(labels);
        _unreadableLabels.Clear();
        for (var i = 0; i < labels.Count; i++)
        {
            if (contrasts[i] < MinContrast)
                _unreadableLabels.Add(labels[i]);
            else
                _checkedTexts.Add(GetStyle(labels[i]));
            if (contrasts[i] >= MinContrast) readableTexts.Add(GetStyleWithPathAndLanguage(labels[i]));
        }
        return _unreadableLabels is [var unreadableLabel, ..]
            ? $"{UIManager.instance.currentScreenName} {ScreenContentReader.GetPath(unreadableLabel.Node)} \"{unreadableLabel.VisibleText}\""
            : null;
    }

    /// <summary>Call after an unreadable text was reported, so that it isn't reported again.</summary>
    public void IgnoreReportedTexts() => _checkedTexts.UnionWith(_unreadableLabels.Select(GetStyle));

    /// <summary>
    /// Identifies a text by its label, its colour, and whether it is on a
    /// toggle that is on, because such a toggle has another background.
    /// </summary>
    private static (Node Node, SKColor Colour, bool On) GetStyle(Label label) => (label.Node, label.Color,
        label.Node.FindInSelfOrAncestors<Control>() is Toggle { On: true });

    /// <summary>
    /// Identifies a text and its style by values that are the same in every run of the game. The language is one
    /// of them, because a longer translation can reach beyond the text's background, and become unreadable there.
    /// </summary>
    private static (string, SKColor, bool, DeviceLanguage) GetStyleWithPathAndLanguage(Label label) =>
        (ScreenContentReader.GetPath(label.Node), label.Color, GetStyle(label).On, Localisation.currentLanguage);

    public static IEnumerable<string> FindUnreadableTexts(Node root)
    {
        var labels = root.GetAllBelow<Label>(shouldIncludeInactive: false).Where(ShouldBeReadable).ToList();
        return MeasureContrasts(labels).Zip(labels).Where(contrastAndLabel => contrastAndLabel.First < MinContrast)
            .Select(contrastAndLabel => contrastAndLabel.Second.VisibleText);
    }

    /// <returns>
    /// Two texts that overlap; null if there are none. Two equal texts
    /// may overlap, because some are drawn twice in different colours.
    /// </returns>
    public static string? FindOverlappingTexts(Node root)
    {
        // Checks only the tooltip that explains the page, if it is open, because it covers all other texts.
        var front = root.GetAllBelow<FullScreenTooltip>(shouldIncludeInactive: false).FirstOrDefault()?.Node ?? root;
        var texts = front.GetAllBelow<Label>(shouldIncludeInactive: false)
            .Where(label => label.VisibleText.Length > 0 && ShouldBeReadable(label))
            .Select(label => (label, Place: GetLetterArea(label), Layer: label.Node.FindInSelfOrAncestors<Canvas>()))
            .Where(text => !text.Place.IsEmpty)
            .ToList();
        for (var i = 0; i < texts.Count; i++)
        for (var j = i + 1; j < texts.Count; j++)
            // Compares only texts in the same layer. What opens over a page is in another
            // layer and has its own background, so its texts may lie over those of the page.
            if (texts[i].Layer == texts[j].Layer
                && texts[i].label.Text != texts[j].label.Text
                && SKRectI.Intersect(texts[i].Place, texts[j].Place) is { Width: > 4, Height: > 4 })
                return
                    $"\"{texts[i].label.VisibleText}\" and \"{texts[j].label.VisibleText}\" lie over each other at {ScreenContentReader.GetPath(texts[i].label.Node)} and {ScreenContentReader.GetPath(texts[j].label.Node)}";
        return null;
    }

    /// <returns>The texts that reach beyond the edge of the panel they belong to.</returns>
    public static IEnumerable<string> FindTextsBeyondTheirPanel(Node root)
    {
        const int roundingMargin = 2;
        return root.GetAllBelow<Label>(shouldIncludeInactive: false).Where(ShouldBeReadable).Where(label =>
        {
            var letters = GetLetterArea(label);
            return !letters.IsEmpty
                && label.Node.FindInSelfOrAncestors<UIElementBackground>() is { } panel
                && !SKRectI.Inflate(GetBounds(panel.Node), roundingMargin, roundingMargin).Contains(letters);
        }).Select(label => label.VisibleText);
    }

    /// <returns>
    /// The texts of which a part is hidden behind something else. Draws all texts in two colours:
    /// where letters have the same colour in both pictures of the page, something covers them.
    /// </returns>
    public static IEnumerable<string> FindCoveredTexts(Node root)
    {
        const int minLetterPixelAlpha = 100, minCoveredPixelCount = 6;
        // Two equally bright colours, because Skia draws the edges
        // of dark letters differently from those of bright ones.
        SKColor red = new(255, 0, 0), green = new(0, 140, 0);
        var labels = root.GetAllBelow<Label>(shouldIncludeInactive: false).Where(ShouldBeReadable).ToList();
        var places = labels.ConvertAll(GetBounds);
        var colours = labels.ConvertAll(label => label.Color);
        var width = World.Current.Width;
        // Hides coins and other icons that fly past, because they only cover texts for a moment.
        var flyingIcons = ScreenContentReader.RootNodes
            .SelectMany(node => node.GetAllBelow<CanvasParticles>(shouldIncludeInactive: false))
            .Select(icons => (icons.Node.Rect, icons.Node.Rect.Opacity)).ToList();
        foreach (var (rect, _) in flyingIcons) rect.Opacity = 0;
        var (pageWithRedTexts, redTexts) = Draw(red);
        var (pageWithGreenTexts, greenTexts) = Draw(green);
        for (var i = 0; i < labels.Count; i++) labels[i].Color = colours[i];
        foreach (var (rect, opacity) in flyingIcons) rect.Opacity = opacity;
        return
        [
            .. labels.Where((_, i) => CountCoveredPixels(places[i]) >= minCoveredPixelCount)
                .Select(label => label.VisibleText)
        ];

        (SKColor[] Page, SKColor[] TextsAlone) Draw(SKColor colour)
        {
            using var page = DrawScreenAreas(places, labels, colour);
            using var texts = DrawTextsAlone(labels);
            return (page.Pixels, texts.Pixels);
        }

        int CountCoveredPixels(SKRectI place)
        {
            var count = 0;
            for (var y = place.Top; y < place.Bottom; y++)
            for (var i = y * width + place.Left; i < y * width + place.Right; i++)
                // Skips words that have a colour of their own, because they look the same in all pictures.
                if (redTexts[i].Alpha > minLetterPixelAlpha && redTexts[i] != greenTexts[i]
                    && pageWithRedTexts[i] == pageWithGreenTexts[i])
                    count++;
            return count;
        }
    }

    /// <summary>Returns the area that a text's letters cover, in pixels, without the free space around them.</summary>
    private static SKRectI GetLetterArea(Label label)
    {
        var rect = label.Node.Rect;
        var bounds = GetBounds(label.Node);
        var scale = bounds.Width / Math.Max(1, rect.Width);
        var width = (int)(scale * Math.Min(rect.Width, label.GetTextWidth(rect.Width)));
        var height =
            (int)(scale * (label.GetPreferredHeight(rect.Width) - label.Style.LineHeight + label.Style.Size * .6f));
        var x = label.Horizontal switch
        {
            Align.Centre => bounds.MidX - width / 2, Align.End => bounds.Right - width, _ => bounds.Left
        };
        var y = label.Vertical switch
        {
            Align.Centre => bounds.MidY - height / 2, Align.End => bounds.Bottom - height, _ => bounds.Top
        };
        return SKRectI.Intersect(new(x, y, x + width, y + height), GetBounds(label));
    }

    /// <summary>
    /// Whether a text has to be readable now. Texts of disabled controls may be faint. So
    /// may texts that are appearing or disappearing, and those that only separate words.
    /// </summary>
    private static bool ShouldBeReadable(Label label)
    {
        if (label.Text is "" or "·" || label.Color.Alpha < 255) return false;
        for (var node = label.Node; node != null; node = node.Parent)
            if (node.Rect.Opacity < 1 || node.Get<CanvasGroup>() is { Alpha: < 1 }
                || node.Get<Control>() is { AcceptsInput: false })
                return false;
        return true;
    }

    /// <summary>
    /// Whether most of a text is visible. If the edge of a list
    /// cuts off a text, perhaps only parts of its letters are left.
    /// </summary>
    private static bool IsMostlyVisible(Label label) => GetBounds(label).Height * 2 > GetBounds(label.Node).Height;

    /// <returns>
    /// The contrast of each text with its background, from 1 to 21; null if something covers the text.
    /// </returns>
    private static float?[] MeasureContrasts(List<Label> labels)
    {
        if (labels.Count == 0) return [];
        var background = UIManager.instance.background;
        var page = UIManager.instance.currentScreen;
        var sceneReplacementImage = ImageInsteadOf3DScene;
        var places = labels.ConvertAll(GetBounds);
        var sceneColours = sceneReplacementImage == null ? RaceBackgroundColourRange : TeamPageBackgroundColourRange;
        if (sceneReplacementImage != null) background.SetBackground(UIBackground.Type.Scene);
        // Hides pictures that no text overlaps, because painting them takes the most time.
        var hidden = ScreenContentReader.RootNodes
            .SelectMany(root => root.GetAllBelow<CachedGraphic>(shouldIncludeInactive: false))
            .Select(graphic => graphic.Node)
            .Where(picture => picture.Children.Count == 0 && GetBounds(picture) is var bounds
                && !places.Exists(place => place.IntersectsWith(bounds)))
            .Concat(sceneReplacementImage == null ? [] : [sceneReplacementImage]).Distinct()
            .Select(node => (node.Rect, node.Rect.Opacity)).ToList();
        foreach (var (rect, _) in hidden) rect.Opacity = 0;

        using var imageWithTexts = DrawScreenAreas(places);
        // Reads the texts' colours only after drawing, because controls set them while they are drawn.
        var colours = labels.ConvertAll(label => label.Color);
        using var imageWithoutTexts = DrawScreenAreas(places, labels, default);
        float?[] contrasts =
            [.. places.Select(place => ComputeContrast(imageWithTexts, imageWithoutTexts, place, sceneColours))];
        if (Array.Exists(contrasts, contrast => contrast < MinContrast))
        {
            using var imageWithWhiteTexts = DrawScreenAreas(places, labels, SKColors.White);
            for (var i = 0; i < contrasts.Length; i++)
                if (contrasts[i] < MinContrast && !IsTextInFront(imageWithWhiteTexts, imageWithoutTexts, places[i]))
                    contrasts[i] = null;
        }

        for (var i = 0; i < labels.Count; i++) labels[i].Color = colours[i];
        foreach (var (rect, fade) in hidden) rect.Opacity = fade;
        if (sceneReplacementImage != null) background.SetBackground(page!.backgroundType);
        return contrasts;
    }

    /// <summary>
    /// The picture that replaces the 3D view of the team's car or factory
    /// when there is no window; null on pages without such a view.
    /// </summary>
    private static Node? ImageInsteadOf3DScene => UIManager.instance.currentScreen switch
    {
        HomeScreen homeScreen => homeScreen.carImage.Node,
        HQScreen hqScreen => hqScreen.picture.Node,
        HQProjectsScreen => UIManager.instance.background.frontEnd,
        var page => page?.Node.GetFirstBelow<CarShowcase>()?.Node,
    };

    private static float? ComputeContrast(SKBitmap imageWithTexts, SKBitmap imageWithoutTexts, SKRectI place,
        SKColor[] sceneColours)
    {
        var contrasts = new List<float>();
        foreach (var (with, without) in FindLetterPixels(imageWithTexts, imageWithoutTexts, place))
            contrasts.Add(without.Alpha == 255
                ? Theme.GetContrast(with, without)
                : sceneColours.Min(background =>
                    Theme.GetContrast(Blend(background, with), Blend(background, without))));
        contrasts.Sort();
        // Returns a high value from the sorted list: only a tenth of the pixels have a higher contrast. Most pixels
        // of small letters are only partly covered by the letter, so their contrast is lower than that of the text.
        return contrasts.Count > 0 ? contrasts[contrasts.Count * 9 / 10] : null;
    }

    /// <summary>
    /// Whether a text is in front of everything else. The text was drawn in
    /// white, so if a tooltip or menu covers it, its area is much darker.
    /// </summary>
    private static bool IsTextInFront(SKBitmap imageWithWhiteTexts, SKBitmap imageWithoutTexts, SKRectI place)
    {
        const int minRed = 200;
        return FindLetterPixels(imageWithWhiteTexts, imageWithoutTexts, place)
            .Exists(pixelColours => pixelColours.With.Red > minRed);
    }

    private static List<(SKColor With, SKColor Without)> FindLetterPixels(SKBitmap imageWithTexts,
        SKBitmap imageWithoutTexts, SKRectI place)
    {
        var with = MemoryMarshal.Cast<byte, SKColor>(imageWithTexts.GetPixelSpan());
        var without = MemoryMarshal.Cast<byte, SKColor>(imageWithoutTexts.GetPixelSpan());
        var coloursWithAndWithoutText = new List<(SKColor, SKColor)>();
        for (var y = place.Top; y < place.Bottom; y++)
        for (var pixelIndex = y * imageWithTexts.Width + place.Left;
            pixelIndex < y * imageWithTexts.Width + place.Right;
            pixelIndex++)
            if (with[pixelIndex] != without[pixelIndex])
                coloursWithAndWithoutText.Add((with[pixelIndex], without[pixelIndex]));
        return coloursWithAndWithoutText;
    }

    private static SKColor Blend(SKColor background, SKColor foreground)
    {
        var transparency = 255 - foreground.Alpha;
        return new(Add(foreground.Red, background.Red), Add(foreground.Green, background.Green),
            Add(foreground.Blue, background.Blue));
        byte Add(byte part, byte behind) => (byte)Math.Min(255, part + behind * transparency / 255);
    }

    /// <summary>
    /// Returns the visible area of a text, in pixels. If a list contains the text,
    /// the area ends at the edge of the list, because another text may follow there.
    /// </summary>
    private static SKRectI GetBounds(Label label)
    {
        var place = SKRectI.Intersect(GetBounds(label.Node), new(0, 0, World.Current.Width, World.Current.Height));
        for (var node = label.Node.Parent; node != null; node = node.Parent)
            if (node.Get<ClippingArea>() != null)
                place = SKRectI.Intersect(place, GetBounds(node));
        return place;
    }

    private static SKRectI GetBounds(Node node)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        node.Rect.GetCorners(corners);
        var height = World.Current.Height;
        return new((int)corners[1].X, height - (int)corners[1].Y, (int)corners[3].X, height - (int)corners[3].Y);
    }

    /// <param name="labelsToRecolour">
    /// The texts to draw in <paramref name="colour"/>; the others keep their own colours.
    /// </param>
    private static SKBitmap DrawScreenAreas(List<SKRectI> places, List<Label>? labelsToRecolour = null,
        SKColor colour = default)
    {
        foreach (var label in labelsToRecolour ?? []) label.Color = colour;
        var bitmap = CreateScreenBitmap();
        using var canvas = new SKCanvas(bitmap);
        using var region = new SKRegion();
        foreach (var place in places) region.Op(place, SKRegionOperation.Union);
        canvas.ClipRegion(region);
        World.Current.Draw(canvas);
        return bitmap;
    }

    private static SKBitmap DrawTextsAlone(List<Label> labels)
    {
        var bitmap = CreateScreenBitmap();
        using var canvas = new SKCanvas(bitmap);
        foreach (var label in labels)
        {
            canvas.Save();
            canvas.ClipRect(GetBounds(label));
            label.DrawAlone(canvas);
            canvas.Restore();
        }
        return bitmap;
    }

    private static SKBitmap CreateScreenBitmap()
    {
        var bitmap = new SKBitmap(new SKImageInfo(World.Current.Width, World.Current.Height, SKColorType.Bgra8888,
            SKAlphaType.Premul));
        bitmap.Erase(SKColors.Transparent);
        return bitmap;
    }
}
