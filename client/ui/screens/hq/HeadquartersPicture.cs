/*
 * Paints a simpler factory, a tower with a hall beside it, where Level sets the number of floors.
 * Setting a different Level calls Changed, while setting the same one does nothing. Paint puts the
 * origin on the ground line, so heights are negative y values, and draws the hall before the tower
 * that overlaps it.
 */
using SkiaSharp;

/// <summary>The factory in the evening: it grows with its level.</summary>
public sealed class HeadquartersPicture : StillPicture
{
    private static readonly SKColor Wall = Theme.Hex("3A3F5C"), Shade = Theme.Hex("272B42"), Lit = Theme.Hex("FFD08A"), Dark = Theme.Hex("1C2033");

    private const float Size = 1.5f;

    public int Level { get; set { if (field != value) { field = value; Changed(); } } } = 1;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        var colours = UICharacterPortraitBody.PlayersColours() ?? new(Theme.Amber, Theme.Bone, Theme.Bone);
        // The offsets apply before the scale, so they are in the box's units: the tower's left
        // edge, 40, lands at 40 * 1.5 - 20 = 40 from the left of the box.
        canvas.Translate(box.Left - 20, box.Bottom - 92);
        canvas.Scale(Size);
        const float ground = 0;
        canvas.Fill(new SKRect(0, ground, 340, ground + 2), Shade);

        Hall(canvas, 210, ground, colours.Primary);
        // Level 1 gives 3 floors, levels 2 and 3 give 4, and level 10 or more gives 8.
        var floors = Math.Clamp(Level, 1, 10) / 2 + 3;
        var (left, width, high) = (40f, 150f, 30f);
        var top = ground - floors * high;
        canvas.Fill(new SKRect(left, top - 12, left + width, ground), Shapes.Down(new SKRect(0, top, 1, ground), Wall, Shade));
        canvas.Fill(new SKRect(left + width, top - 12, left + width + 26, ground), Dark);
        // The remainders on a floor are 0 to 4 in some order, so exactly three of its five windows
        // are lit. Floor 0, at the top, gives 0, 3, 1, 4, 2.
        for (var floor = 0; floor < floors; floor++)
            for (var window = 0; window < 5; window++)
                canvas.Fill(Shapes.At(left + 12 + window * 26, top + 6 + floor * high, 20, 17), (floor * 7 + window * 3) % 5 < 3 ? Lit.Alpha(.92f) : Dark);
        canvas.Fill(new SKRect(left - 4, top - 20, left + width + 26, top - 8), colours.Primary);
        LogoArt.Draw(canvas, UICharacterPortraitBody.PlayersLogo(), Shapes.At(left + width / 2 - 30, top - 92, 60, 68));
    }

    private static void Hall(SKCanvas canvas, float x, float ground, SKColor gate)
    {
        using (var roof = Shapes.Polygon((x, ground - 96, 0), (x + 50, ground - 124, 0), (x + 50, ground - 96, 0), (x + 74, ground - 96, 0), (x + 74, ground, 0), (x, ground, 0)))
            canvas.Fill(roof, Shapes.Down(new SKRect(0, ground - 124, 1, ground), Wall, Shade));
        canvas.Fill(Shapes.At(x + 52, ground - 118, 3, 22), Lit.Alpha(.5f));
        canvas.Fill(Shapes.At(x + 14, ground - 54, 46, 54), Theme.Mix(gate, Dark, .35f));
        for (var i = 1; i < 5; i++) canvas.Fill(Shapes.At(x + 14, ground - 54 + i * 11, 46, 1.5f), Dark.Alpha(.6f));
        canvas.Fill(Shapes.At(x + 14, ground - 80, 46, 10), Lit.Alpha(.8f));
    }
}
