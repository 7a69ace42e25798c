using SkiaSharp;

/// <summary>
/// The text styles of the interface. Sentences are set in the normal typeface; names, numbers, titles and buttons
/// in the condensed one, which is larger so that both look the same size. All digits have the same width in both.
/// </summary>
public static class TextStyles
{
    public static readonly TextStyle Small = new(14, 18, 500), Text = new(17, 23), Large = new(20, 26);

    public static readonly TextStyle NameSmall = new(16, 18, 700, 75), NameMedium = new(20, 22, 700, 75);
    public static readonly TextStyle Button = new(20, 22, 800, 75), NameLarge = new(24, 26, 800, 75);

    /// <summary>
    /// For titles. The letters are moved up a little, because a "g" reaches
    /// far down at this size, and there is usually something close below.
    /// </summary>
    public static readonly TextStyle Title = new(40, 40, 800, 75, UpwardOffset: 2.5f, LineGap: 4);

    /// <summary>For large numbers and names, such as a rating or the next race. Use at most two on a screen.</summary>
    public static readonly TextStyle HugeName = new(88, 84, 900, 75);

    /// <summary>For the huge number on the pages that reveal a result.</summary>
    public static readonly TextStyle Result = AddSlant(new(248, 248, 900, 75));

    // Text that changes while the player watches is slanted: live race data and running clocks.
    public static readonly TextStyle SlantedNameSmall = AddSlant(NameSmall),
        SlantedNameMedium = AddSlant(NameMedium),
        SlantedNameLarge = AddSlant(NameLarge),
        Clock = AddSlant(Title) with { UpwardOffset = 0 },
        Banner = AddSlant(HugeName);

    private static TextStyle AddSlant(TextStyle style) => style with { Slant = Theme.SlantPerHeight };
}

/// <summary>The colours that texts can have. <see cref="Theme"/> defines them.</summary>
public enum TextColour { Bone, Soft, Faint, Good, Bad, Amber, OnLightBackground }

public static class TextColours
{
    private static readonly SKColor[] Colours =
    [
        Theme.Bone, Theme.SoftTextColour, Theme.FaintTextColour, Theme.Good, Theme.Bad, Theme.Amber, Theme.TextOnLight,
    ];

    public static SKColor Colour(this TextColour colour) => Colours[(int)colour];
}
