using SkiaSharp;

/// <summary>All colours, sizes and durations of the interface. Screens don't define their own.</summary>
public static class Theme
{
    // Dark surfaces, from the scrim under a dialog up to a hovered control.
    public static readonly SKColor Dark0 = Hex("0A0B13"), Dark1 = Hex("11131E"), Dark2 = Hex("181B29");
    public static readonly SKColor Dark3Top = Hex("2C3148"), Dark3Bottom = Hex("242940"), Dark4 = Hex("363C57");
    public static readonly SKColor Scrim = Dark0.WithAlpha(184), Well = Dark0.WithAlpha(153), Groove = Dark0;
    public static readonly SKColor PanelVeil = Hex("202435");
    public static readonly SKColor Disabled = Hex("262A3B");

    // Colours of texts, and the background of selected controls.
    public static readonly SKColor Bone = Hex("F6EFE3"), Bone2 = Hex("BFBAC6"), Bone3 = Hex("9B97AC");
    public static readonly SKColor SelectedControlTop = Hex("FFF9EE"), SelectedControlBottom = Hex("EBE2D3");
    public static readonly SKColor OnBone = Hex("1B1B1F"), OnBone2 = Hex("5B5760"), OnAmber = Hex("1D1304");
    public static readonly SKColor Line = Bone.WithAlpha(26), QuietLine = Bone.WithAlpha(61);

    // Amber is for the main action, and marks what has just been gained.
    public static readonly SKColor AmberTop = Hex("FFC14D"), AmberBottom = Hex("FFA81F"), Amber = Hex("FFB22E");
    public static readonly SKColor AmberHoverTop = Hex("FFD47C"), AmberHoverBottom = Hex("FFBC45");
    public static readonly SKColor AmberPressedTop = Hex("F0951A"), AmberPressedBottom = Hex("F6A32B");

    public static readonly SKColor Good = Hex("83D457"), Bad = Hex("F45353");

    /// <summary>
    /// A paler red, because the normal one is hard to see against a
    /// sky, on a button under the pointer, and in very small numbers.
    /// </summary>
    public static readonly SKColor PaleBad = Mix(Bad, Bone, .3f);
    public static readonly SKColor GoodOnBone = Hex("2B7430"), BadOnBone = Hex("BA1414");
    public static readonly SKColor Caution = Hex("FFDD2E"), OnCaution = OnBone;
    public static readonly SKColor DangerTop = Hex("B8423F"), DangerBottom = Hex("9C322F");

    // The evening light on the top edge of panels, and the colours of the sky behind the pages.
    public static readonly SKColor PanelEdgeLight = Hex("FFC08F");
    public static readonly SKColor SunCore = Hex("FFD08A"), SunRim = Hex("FF9A52");
    public static readonly SKColor[] SkyColours = [Hex("131733"), Hex("2F2850"), Hex("6B3F5C"), Hex("B85F4E"), Hex("E58A4E")];
    public static readonly float[] SkyColourPositions = [0, .42f, .72f, .9f, 1];

    // Distances between elements, corner radii, and the slant of shapes and text, as a share of their height.
    public const float Gap = 8, Space = 16, Margin = 24, Corner = 4, PanelCorner = 8, SlantedCorner = 2, Slant = .25f;

    /// <summary>The colours of the six steps of quality and rarity, from average to legendary.</summary>
    public static readonly QualityColours[] Qualities =
    [
        new(Hex("99A0B4"), Hex("59607A"), Hex("2B3048"), Hex("4A5068")),
        new(Hex("4FC9B4"), Hex("22736F"), Hex("17333F"), Hex("1D6A63")),
        new(Hex("5B9FFF"), Hex("2C56B4"), Hex("1A2552"), Hex("2350A8")),
        new(Hex("A27BFF"), Hex("5A39B8"), Hex("2A1D5A"), Hex("5A37B8")),
        new(Hex("F0649F"), Hex("9B2B69"), Hex("431A47"), Hex("A3265E")),
        new(Hex("FFA24A"), Hex("C2512B"), Hex("4B1F33"), Hex("B4441E")),
    ];

    public static readonly SKColor[] ClassColours = ParseColours("F2C14E AEB6C8 C9853F 5FB7A6 5B8FD9 8A78D6 C06FA8 8E94A8 6B7188");
    public static readonly SKColor[] Series = ParseColours("7FB7A8 5FA8E8 8A8CF0 B57AE8 E56FA6 F08A5A F2C14E");
    public static readonly SKColor Bronze = Hex("C9853F"), Silver = Hex("AEB6C8"), Gold = Hex("F2C14E"), Platinum = Hex("BFE3EA");

    /// <summary>
    /// The colours of the tyre compounds: ultra soft, super soft, soft,
    /// medium, hard, intermediate, wet, hyper soft, super hard, all weather.
    /// </summary>
    public static readonly SKColor[] Tyres =
        ParseColours("B277FF FF4B4B FFC93C F6EFE3 FF9147 45CF7D 3E8DFF FF69B0 9AA3B8 38D0C6");
    public static readonly string[] TyreLetters = ["U", "SS", "S", "M", "H", "I", "W", "H+", "SH", "A"];

    public static QualityColours Quality(int step) => Qualities[Math.Clamp(step, 0, Qualities.Length - 1)];

    public static SKColor Hex(string hex) => SKColor.Parse(hex);

    public static SKColor Alpha(this SKColor colour, float alpha) =>
        colour.WithAlpha((byte)Math.Clamp(MathF.Round(alpha * 255), 0, 255));

    public static SKColor Mix(SKColor from, SKColor to, float share) => new(
        (byte)(from.Red + (to.Red - from.Red) * share), (byte)(from.Green + (to.Green - from.Green) * share),
        (byte)(from.Blue + (to.Blue - from.Blue) * share), (byte)(from.Alpha + (to.Alpha - from.Alpha) * share));

    /// <summary>Whether the colour is too light to be the background of light text.</summary>
    public static bool IsLight(this SKColor colour) => GetBrightness(colour) > .25f;

    /// <summary>
    /// Returns a background colour on which light text is readable: the same colour, or a darker one if it is too light.
    /// </summary>
    public static SKColor DarkenForBoneText(this SKColor colour)
    {
        const float max = .21f;
        var share = MathF.Pow(max / Math.Max(max, GetBrightness(colour)), 1 / 2.2f);
        return new((byte)(colour.Red * share), (byte)(colour.Green * share), (byte)(colour.Blue * share), colour.Alpha);
    }

    /// <summary>The contrast ratio of two colours, from 1 for equal ones to 21 for black on white.</summary>
    public static float GetContrast(SKColor one, SKColor other)
    {
        var (a, b) = (GetBrightness(one), GetBrightness(other));
        return (Math.Max(a, b) + .05f) / (Math.Min(a, b) + .05f);
    }

    /// <summary>The brightness that the eye perceives, from 0 to 1. Green counts far more than red and blue.</summary>
    private static float GetBrightness(SKColor colour) => .2126f * Light[colour.Red] + .7152f * Light[colour.Green] + .0722f * Light[colour.Blue];

    private static readonly float[] Light = [.. Enumerable.Range(0, 256).Select(static part => MathF.Pow(part / 255f, 2.2f))];

    public static SKColor GetTextColourOn(SKColor colour) => colour.IsLight() ? OnBone : Bone;

    private static SKColor[] ParseColours(string colours) => [.. colours.Split(' ').Select(Hex)];
}

/// <summary>The colours of one step of quality: light, middle and deep, and the colour of its name on a light background.</summary>
public readonly record struct QualityColours(SKColor Light, SKColor Mid, SKColor Deep, SKColor OnBone);
