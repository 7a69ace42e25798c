using SkiaSharp;

/// <summary>The colours of a pack of cards, closed and open.</summary>
public sealed record UIPackColorDetails(
    SKColor baseColor,
    SKColor textColour,
    SKColor particleColour1,
    SKColor particleColour2)
{
    public ColourGradient gradient => new(Theme.Mix(baseColor, Theme.DarkestNavy, .5f), baseColor);
    public SKColor screenLockColour => Theme.Mix(baseColor, Theme.DarkestNavy, .75f);
    public SKColor screenUnlockColour => Theme.Mix(baseColor, SKColors.White, .25f);
}

/// <summary>The colours of all packs. Each pack is named after a metal and has its colour.</summary>
public sealed class UIPackColorsAsset
{
    public static readonly UIPackColorsAsset instance = new();

    public readonly UIPackColorDetails[] packColors =
    [
        .. new[] { ("B9743A", "F2D3B0"), ("9AA3B8", "FFFFFF"), ("E8B04C", "FFF1C9"), ("8FD6DE", "FFFFFF") }
            .Select(colourCodes => new UIPackColorDetails(Theme.FromHex(colourCodes.Item1), Theme.DarkestNavy,
                Theme.FromHex(colourCodes.Item2), Theme.FromHex(colourCodes.Item1)))
    ];

    /// <summary>The colours of a pack. A pack without colours of its own gets those of the first pack.</summary>
    public UIPackColorDetails GetColorsForPackID(int cardPackId) =>
        cardPackId < packColors.Length ? packColors[cardPackId] : packColors[0];
}
