using SkiaSharp;

/// <summary>One of the interface's icons, in one colour.</summary>
public sealed class Icon : Graphic, IHasPreferredSize
{
    public Icon()
    {
        CatchesTouches = false;
        Color = Theme.Bone;
    }

    public string Name { get; set => SetAndRepaint(ref field, value); } = "";
    public float Size { get; set; } = 20;

    float IHasPreferredSize.PreferredWidth => Size;
    float IHasPreferredSize.GetPreferredHeight(float width) => Size;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Name.Length == 0) return;
        var size = Math.Min(Size, Math.Min(rect.Width, rect.Height));
        IconArt.Draw(canvas, Name, ShapeUtility.At(rect.MidX - size / 2, rect.MidY - size / 2, size, size), Color);
    }
}

/// <summary>A slanted plate behind a short text, such as a place, a car's number or a discount.</summary>
public sealed class SlantedBackground : Graphic
{
    public SlantedBackground()
    {
        CatchesTouches = false;
        Color = Theme.Bone;
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        using var slantedBox = ShapeUtility.SlantedBox(rect);
        canvas.Fill(slantedBox, Color);
    }
}

/// <summary>A championship's class, a letter from A to I, on a plate in the colour of the class.</summary>
public sealed class ChampionshipClassBadge : Graphic
{
    public ChampionshipClassBadge() => CatchesTouches = false;

    /// <summary>The championship's class, from 0 for A, the highest class, to 8 for I.</summary>
    public int Class { get; set => SetAndRepaint(ref field, value); }

    /// <summary>
    /// Shows the championship class in which something is unlocked. Hides the badge if no particular class is needed
    /// (<c>ChampionshipClass.Count</c>).
    /// </summary>
    public void Show(int place)
    {
        Node.SetActive(place < (int)Career.ChampionshipData.ChampionshipClass.Count);
        Class = place;
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var step = Math.Clamp(Class, 0, 8);
        var slantWidth = rect.Height * Theme.SlantPerHeight / 2;
        using var slantedBox = ShapeUtility.SlantedBox(rect.Inset(slantWidth, 0));
        canvas.Fill(slantedBox, Theme.ChampionshipClassColours[step]);
        Lettering.DrawCentred(canvas, ((char)('A' + step)).ToString(), rect.MidX, rect.MidY, 800,
            rect.Height * (rect.Height > 36 ? .86f : .74f), Theme.TextOnLight);
    }
}

/// <summary>A badge at the corner of a tile: a count, or an amber dot if there is something to collect.</summary>
public sealed class NotificationBadge : Graphic
{
    public NotificationBadge() => CatchesTouches = false;

    public int Count { get; set => SetAndRepaint(ref field, value); }
    public bool Waiting { get; set => SetAndRepaint(ref field, value); }

    /// <summary>Whether the badge is on a tab. It is then smaller, and amber instead of white.</summary>
    public bool IsOnTab { get; set; }

    /// <summary>Whether the badge is also shown if its count is 0.</summary>
    public bool ShowsZero { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Waiting && Count == 0)
        {
            canvas.DrawDisc(rect.MidX, rect.MidY, 8, Theme.DarkestNavy);
            canvas.DrawDisc(rect.MidX, rect.MidY, 6, Theme.Amber);
            return;
        }
        if (Count <= 0 && !ShowsZero) return;
        var radius = IsOnTab ? 10 : 12;
        canvas.DrawDisc(rect.MidX, rect.MidY, radius, IsOnTab ? Theme.Amber : Theme.Bone);
        Lettering.DrawCentred(canvas, Count > 99 ? "99" : Count.ToString(), rect.MidX, rect.MidY, 800,
            IsOnTab ? 14 : 16, IsOnTab ? Theme.TextOnAmber : Theme.TextOnLight);
    }
}

/// <summary>The icon of a tyre, with its compound and how much of the tread is left.</summary>
public sealed class TyreIcon : Graphic
{
    public TyreIcon() => CatchesTouches = false;

    public int Compound { get; set => SetAndRepaint(ref field, value); }
    public float Left
    {
        get;
        set
        {
            if (MathF.Abs(field - value) >= 1 / 360f || value is 0 or 1)
            {
                field = value;
                Repaint();
            }
        }
    } = 1;

    /// <summary>
    /// Whether the icon is in a narrow row. The letter of the tyre
    /// compound is then larger, so that it can still be read.
    /// </summary>
    public bool Small { get; set; }
    public bool ShowsWholeWheel { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Compound is < 0 or > 9) return;
        if (ShowsWholeWheel)
            TyreArt.DrawWheel(canvas, Compound, rect);
        else
            TyreArt.Draw(canvas, Compound, rect, Left, Small);
    }
}

/// <summary>A country's flag by the country's name.</summary>
public sealed class CountryFlagGraphic : CachedGraphic, IHasPreferredSize
{
    public string Country { get; set => SetAndInvalidate(ref field, value); } = "";

    float IHasPreferredSize.PreferredWidth => 30;
    float IHasPreferredSize.GetPreferredHeight(float width) => 21;

    protected override float OuterMargin => 1;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (Country.Length == 0) return;
        var width = Math.Min(box.Width, box.Height * 30 / 21);
        CountryFlagArt.Draw(canvas, Country,
            ShapeUtility.At(box.MidX - width / 2, box.MidY - width * .35f, width, width * .7f));
    }
}

public sealed class LogoGraphic : CachedGraphic
{
    public LogoLook Look { get; set => SetAndInvalidate(ref field, value); }

    protected override float OuterMargin => 2;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (!string.IsNullOrEmpty(Look.BackgroundShape)) LogoArt.Draw(canvas, Look, box);
    }
}

public enum Crop { Square, FullWidthBust, UncroppedBust }

/// <summary>
/// A drawn person: the head alone (<c>Square</c>), or head and shoulders at the bottom of the
/// box, either as wide as the box (<c>FullWidthBust</c>) or small enough to fit into it (<c>UncroppedBust</c>).
/// </summary>
public sealed class Portrait : CachedGraphic
{
    public PortraitLook Look { get; set => SetAndInvalidate(ref field, value); }
    public Crop Crop
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (Look.Head == 0) return;
        if (Crop == Crop.Square)
        {
            PortraitArt.DrawHead(canvas, Look, box);
            return;
        }
        var scale = (Crop == Crop.UncroppedBust ? Math.Min(box.Width, box.Height) : box.Width) / 200;
        canvas.Translate(box.MidX - 100 * scale, box.Height - 200 * scale);
        canvas.Scale(scale);
        PortraitArt.Draw(canvas, Look);
    }
}

/// <summary>The outline of a circuit.</summary>
public sealed class CircuitOutlineGraphic : CachedGraphic
{
    public CircuitOutlineArt.Outline? Outline { get; set => SetAndInvalidate(ref field, value); }
    public bool Next { get; set => SetAndInvalidate(ref field, value); }
    public bool Locked { get; set => SetAndInvalidate(ref field, value); }

    protected override float OuterMargin => 12;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (Outline != null) CircuitOutlineArt.Draw(canvas, Outline, box, Next, Locked);
    }
}
