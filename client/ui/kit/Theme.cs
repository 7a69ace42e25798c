using SkiaSharp;

/// <summary>All colours, sizes and durations of the interface. Screens don't define their own.</summary>
public static class Theme
{
    // Dark surfaces, from the scrim under a dialog up to a hovered control.
    public static readonly SKColor DarkestNavy = FromHex("0A0B13"),
        DarkerNavy = FromHex("11131E"),
        DarkNavy = FromHex("181B29");
    public static readonly SKColor DarkControlTopColour = FromHex("2C3148"),
        DarkControlBottomColour = FromHex("242940"),
        NeutralBackgroundColour = FromHex("363C57");
    public static readonly SKColor DialogBackdropColour = DarkestNavy.WithAlpha(184),
        SunkenBackground = DarkestNavy.WithAlpha(153),
        BarGroove = DarkestNavy;
    public static readonly SKColor PanelTopTint = FromHex("202435");
    public static readonly SKColor Disabled = FromHex("262A3B");

    // Colours of texts, and the background of selected controls.
    public static readonly SKColor Bone = FromHex("F6EFE3"),
        SoftTextColour = FromHex("BFBAC6"),
        FaintTextColour = FromHex("9B97AC");
    public static readonly SKColor SelectedControlTopColour = FromHex("FFF9EE"),
        SelectedControlBottomColour = FromHex("EBE2D3");
    public static readonly SKColor TextOnLight = FromHex("1B1B1F"),
        SoftTextOnLight = FromHex("5B5760"),
        TextOnAmber = FromHex("1D1304");
    public static readonly SKColor LineColour = Bone.WithAlpha(26), CardOutline = Bone.WithAlpha(61);

    // Amber is for the main action, and marks what has just been gained.
    public static readonly SKColor AmberGradientTop = FromHex("FFC14D"),
        AmberGradientBottom = FromHex("FFA81F"),
        Amber = FromHex("FFB22E");
    public static readonly SKColor HoveredAmberGradientTop = FromHex("FFD47C"),
        HoveredAmberGradientBottom = FromHex("FFBC45");
    public static readonly SKColor PressedAmberGradientTop = FromHex("F0951A"),
        PressedAmberGradientBottom = FromHex("F6A32B");

    public static readonly SKColor Good = FromHex("83D457"), Bad = FromHex("F45353");

    /// <summary>
    /// A paler red, because the normal one is hard to see against a
    /// sky, on a button under the pointer, and in very small numbers.
    /// </summary>
    public static readonly SKColor PaleRed = Mix(Bad, Bone, .3f);
    public static readonly SKColor GreenTextOnLight = FromHex("2B7430"), RedTextOnLight = FromHex("BA1414");
    public static readonly SKColor Yellow = FromHex("FFDD2E"), TextOnYellow = TextOnLight;
    public static readonly SKColor DangerTopColour = FromHex("B8423F"), DangerBottomColour = FromHex("9C322F");

    // The evening light on the top edge of panels, and the colours of the sky behind the pages.
    public static readonly SKColor PanelEdgeHighlight = FromHex("FFC08F");
    public static readonly SKColor SunCore = FromHex("FFD08A"), SunRim = FromHex("FF9A52");
    public static readonly SKColor[] SkyColours =
        [FromHex("131733"), FromHex("2F2850"), FromHex("6B3F5C"), FromHex("B85F4E"), FromHex("E58A4E")];
    public static readonly float[] SkyColourPositions = [0, .42f, .72f, .9f, 1];

    // Distances between elements, and corner radii, in the units of the pages' layout. SlantPerHeight is how far
    // slanted shapes and letters lean to the side, as a share of their height.
    public const float Gap = 8,
        WideGap = 16,
        Margin = 24,
        CornerRadius = 4,
        PanelCornerRadius = 8,
        SlantedCornerRadius = 2,
        SlantPerHeight = .25f;

    /// <summary>The colours of the six steps of quality and rarity, from average to legendary.</summary>
    public static readonly RarityColours[] ColoursByRarity =
    [
        new(FromHex("99A0B4"), FromHex("59607A"), FromHex("2B3048"), FromHex("4A5068")),
        new(FromHex("4FC9B4"), FromHex("22736F"), FromHex("17333F"), FromHex("1D6A63")),
        new(FromHex("5B9FFF"), FromHex("2C56B4"), FromHex("1A2552"), FromHex("2350A8")),
        new(FromHex("A27BFF"), FromHex("5A39B8"), FromHex("2A1D5A"), FromHex("5A37B8")),
        new(FromHex("F0649F"), FromHex("9B2B69"), FromHex("431A47"), FromHex("A3265E")),
        new(FromHex("FFA24A"), FromHex("C2512B"), FromHex("4B1F33"), FromHex("B4441E")),
    ];

    public static readonly SKColor[] ChampionshipClassColours =
        ParseColours("F2C14E AEB6C8 C9853F 5FB7A6 5B8FD9 8A78D6 C06FA8 8E94A8 6B7188");
    public static readonly SKColor[] Series = ParseColours("7FB7A8 5FA8E8 8A8CF0 B57AE8 E56FA6 F08A5A F2C14E");
    public static readonly SKColor Bronze = FromHex("C9853F"),
        Silver = FromHex("AEB6C8"),
        Gold = FromHex("F2C14E"),
        Platinum = FromHex("BFE3EA");

    /// <summary>
    /// The colours of the tyre compounds: ultra soft, super soft, soft,
    /// medium, hard, intermediate, wet, hyper soft, super hard, all weather.
    /// </summary>
    public static readonly SKColor[] Tyres =
        ParseColours("B277FF FF4B4B FFC93C F6EFE3 FF9147 45CF7D 3E8DFF FF69B0 9AA3B8 38D0C6");
    public static readonly string[] TyreLetters = ["U", "SS", "S", "M", "H", "I", "W", "H+", "SH", "A"];

    public static RarityColours GetRarityColours(int step) =>
        ColoursByRarity[Math.Clamp(step, 0, ColoursByRarity.Length - 1)];

    public static SKColor FromHex(string hex) => SKColor.Parse(hex);

    public static SKColor Alpha(this SKColor colour, float alpha) =>
        colour.WithAlpha((byte)Math.Clamp(MathF.Round(alpha * 255), 0, 255));

    public static SKColor Mix(SKColor from, SKColor to, float share) => new(
        (byte)(from.Red + (to.Red - from.Red) * share), (byte)(from.Green + (to.Green - from.Green) * share),
        (byte)(from.Blue + (to.Blue - from.Blue) * share), (byte)(from.Alpha + (to.Alpha - from.Alpha) * share));

    /// <summary>Whether the colour is too light to be the background of light text.</summary>
    public static bool IsLight(this SKColor colour) => GetBrightness(colour) > .25f;

    /// <summary>
    /// Returns a background colour on which light text is readable:
    /// the same colour, or a darker one if it is too light.
    /// </summary>
    public static SKColor DarkenForLightText(this SKColor colour)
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
    private static float GetBrightness(SKColor colour) =>
        .2126f * Light[colour.Red] + .7152f * Light[colour.Green] + .0722f * Light[colour.Blue];

    private static readonly float[] Light =
        [.. Enumerable.Range(0, 256).Select(static part => MathF.Pow(part / 255f, 2.2f))];

    public static SKColor GetTextColourOn(SKColor colour) => colour.IsLight() ? TextOnLight : Bone;

    private static SKColor[] ParseColours(string colours) => [.. colours.Split(' ').Select(FromHex)];
}

/// <summary>
/// The colours for one level of quality, such as "legendary":
/// three shades, and a colour for text on a light background.
/// </summary>
public readonly record struct RarityColours(SKColor Light, SKColor Medium, SKColor Dark, SKColor TextOnLight);
