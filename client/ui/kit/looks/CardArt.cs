/*
 * Paints prizes and racing cars from flat shapes. Each picture class keeps its inputs in
 * properties that report changes through Changed, and its Paint scales the canvas so that the
 * drawing code can use fixed coordinates. The prize helpers, apart from Ground, expect the origin
 * in the middle of the floor with negative y pointing up, so PrizePicture moves the canvas before
 * it calls them.
 */
using SkiaSharp;

/// <summary>The four colours of a car.</summary>
public readonly record struct LiveryLook(SKColor Primary, SKColor Secondary, SKColor Tertiary, SKColor Trim)
{
    public static readonly LiveryLook LowTide = new(Theme.Hex("138A84"), Theme.Hex("F2EDE2"), Theme.Hex("FF7A33"), Theme.Hex("16181F"));
}

/// <summary>A thing on a field of light: stacks of money, crates, tokens.</summary>
public sealed class PrizePicture : StillPicture
{
    public string Icon { get; set { if (field != value) { field = value; Changed(); } } } = "";
    public SKColor Colour { get; set { if (field != value) { field = value; Changed(); } } } = Theme.Good;

    /// <summary>How much of it lies there, 1 to 3.</summary>
    public int Amount { get; set { if (field != value) { field = value; Changed(); } } } = 1;
    /// <summary>
    /// Takes precedence over the icon's own picture and puts the icon on the crate's front. Amount
    /// then only affects the width of the floor shadow, and only for cash.
    /// </summary>
    public bool Crate { get; set { field = value; Changed(); } }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // The shape reaches 8 below the box, which moves its lower round corners down and away
        // from the picture's bottom edge.
        using (var head = new SKRoundRect(new SKRect(0, 0, box.Width, box.Height + 8), Theme.PanelCorner)) canvas.ClipRoundRect(head, antialias: true);
        // Has to come before the translation, because it fills the box in its own coordinates.
        PictureArt.Ground(canvas, box, Theme.Mix(Theme.Hex("20223E"), Colour, .08f), Theme.Mix(Theme.Hex("292D48"), Colour, .2f), Colour);
        canvas.Translate(box.MidX, box.Height * .66f);
        // The smaller ratio keeps a scene of 224 by 154 inside the box: at 448 by 154 the scale is
        // min(2, 1) = 1.
        canvas.Scale(Math.Min(box.Width / 224, box.Height / 154));
        // The shadow widens with the piles of cash: its half width is 60, 72 or 84 for amounts 1
        // to 3.
        PictureArt.Floor(canvas, Icon == "cash" ? 60 * (.8f + Amount * .2f) : 56);
        if (Crate) PictureArt.Crate(canvas, Icon, Colour);
        else if (Icon == "cash") PictureArt.Notes(canvas, Amount);
        else PictureArt.Token(canvas, Icon, Colour);
    }
}

/// <summary>Pictures from flat shapes with one lit edge and a soft shadow.</summary>
public static class PictureArt
{
    public static void Ground(SKCanvas canvas, SKRect box, SKColor top, SKColor foot, SKColor glow)
    {
        canvas.Fill(box, Shapes.Down(box, top, foot));
        canvas.Fill(box, SKShader.CreateRadialGradient(new(box.MidX, box.Top + box.Height * .7f), box.Width * .5f, [glow.Alpha(.45f), glow.Alpha(0)], null, SKShaderTileMode.Clamp));
    }

    public static void Floor(SKCanvas canvas, float half)
    {
        using var paint = new SKPaint { Color = Theme.Ink0.Alpha(.55f), IsAntialias = true };
        canvas.DrawOval(0, 4, half, 6, paint);
    }

    /// <summary>
    /// Each pile has a centre and a number of notes, 7, 15 or 20 in all. Amounts other than 1 and 2
    /// get the largest set.
    /// </summary>
    public static void Notes(SKCanvas canvas, int amount)
    {
        (float X, int High)[] piles = amount switch { 1 => [(-21, 3), (21, 4)], 2 => [(-38, 4), (0, 6), (38, 5)], _ => [(-38, 5), (0, 9), (38, 6)] };
        foreach (var (x, high) in piles)
            for (var i = 0; i < high; i++)
            {
                // Notes are 7 high but 8 apart, and are drawn from the bottom up, so each covers
                // part of the top face below it.
                var y = -i * 8f;
                var note = Shapes.At(x - 20, y - 8, 38, 7);
                using var top = Shapes.Polygon((note.Left + 4, note.Top - 3, 0), (note.Right + 4, note.Top - 3, 0), (note.Right, note.Top + 1, 0), (note.Left, note.Top + 1, 0));
                canvas.Fill(top, Theme.Hex("A5E07C"));
                canvas.Fill(note, Theme.Hex(i % 2 == 0 ? "5FA84A" : "6DB855"));
                canvas.Fill(Shapes.At(x - 5, y - 10, 9, 9), Theme.Bone);
            }
    }

    public static void Token(SKCanvas canvas, string icon, SKColor colour)
    {
        // The darker copy is 4 larger but has the same top, so it shows by 2 at the sides and 4
        // below, like a thick edge.
        IconArt.Draw(canvas, icon, Shapes.At(-34, -70, 68, 68), Theme.Mix(colour, Theme.Ink0, .25f));
        IconArt.Draw(canvas, icon, Shapes.At(-32, -70, 64, 64), colour);
    }

    public static void Crate(SKCanvas canvas, string icon, SKColor colour)
    {
        var front = Shapes.At(-46, -58, 80, 58);
        using var side = Shapes.Polygon((front.Right, front.Top, 0), (front.Right + 10, front.Top - 14, 0), (front.Right + 10, -12, 0), (front.Right, 0, 0));
        using var lid = Shapes.Polygon((front.Left, front.Top, 0), (front.Left + 10, front.Top - 14, 0), (front.Right + 10, front.Top - 14, 0), (front.Right, front.Top, 0));
        // The side is darkest and the lid lightest, as if lit from above.
        canvas.Fill(side, Theme.Mix(colour, Theme.Ink0, .5f));
        canvas.Fill(lid, Theme.Mix(colour, SKColors.White, .25f));
        canvas.Fill(front, Theme.Mix(colour, Theme.Ink0, .22f));
        canvas.Fill(new SKRect(front.Left, front.Top, front.Right, front.Top + 8), Theme.Mix(colour, Theme.Ink0, .05f));
        // The icon is centred on the front, whose middle is at x = -6, and not on the whole crate.
        IconArt.Draw(canvas, icon, Shapes.At(-23, -44, 34, 34), Theme.Bone);
    }
}

/// <summary>A racing car from the side, in its livery: for lists, cards and shops.</summary>
public sealed class CarPicture : StillPicture
{
    public LiveryLook Livery { get; set { if (field != value) { field = value; Changed(); } } } = LiveryLook.LowTide;

    /// <summary>Open-wheel, GT, endurance.</summary>
    public int Series { get; set { if (field != value) { field = value; Changed(); } } }
    public int Number { get; set { if (field != value) { field = value; Changed(); } } } = 27;
    public bool Sponsors { get; set { if (field != value) { field = value; Changed(); } } } = true;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        var scale = Math.Min(box.Width / 400, box.Height / 120);
        // Puts the middle of the 400 by 120 drawing, (200, 60), on the middle of the box. The
        // offset already includes the scale, so the translation has to come first.
        canvas.Translate(box.MidX - 200 * scale, box.MidY - 60 * scale);
        canvas.Scale(scale);
        // Without sponsors the car is drawn with number 0, whatever Number holds.
        CarArt.Draw(canvas, Livery, Series, Sponsors ? Number : 0);
    }
}
