using SkiaSharp;

/// <summary>
/// The colours of a card of one grade: its background from the bottom to
/// the top, its main colour, and the glow of the sun in the background.
/// </summary>
public sealed record UICardColorDetails(ColourGradient gradient, SKColor primaryColour, ColourGradient glowGradient);

/// <summary>The colours of a card in a special design, such as light text on a dark card.</summary>
public sealed record CardVariantColours(
    string variantName,
    SKColor gradientColour,
    SKColor tabColour,
    SKColor textBackgroundColour,
    SKColor titleTextColour,
    SKColor textColour,
    SKColor tabTextColour);

/// <summary>The colours of cards by rarity and by quality, which have the same six steps.</summary>
public sealed class UICardColorsAsset
{
    public static readonly UICardColorsAsset instance = new();

    private readonly UICardColorDetails[] _coloursByRarity =
    [
        .. Theme.ColoursByRarity.Select(quality => new UICardColorDetails(
            new(quality.Dark, quality.Medium), quality.Light, new(quality.Light.Alpha(.53f), quality.Light.Alpha(0))))
    ];

    public UICardColorDetails commonColours => _coloursByRarity[0];
    public UICardColorDetails uncommonColours => _coloursByRarity[1];
    public UICardColorDetails greatColours => _coloursByRarity[2];
    public UICardColorDetails rareColours => _coloursByRarity[3];
    public UICardColorDetails epicColours => _coloursByRarity[4];
    public UICardColorDetails legendaryColours => _coloursByRarity[5];

    /// <returns>The colours; null for the rarity "any" and for invalid values.</returns>
    public UICardColorDetails? GetColoursForRarity(GameEnums.Rarity rarity) =>
        _coloursByRarity.ElementAtOrDefault((int)rarity);

    /// <param name="quality">The quality, from 0 for average up to legendary.</param>
    public UICardColorDetails? GetColoursForQuality(int quality) => _coloursByRarity.ElementAtOrDefault(quality);

    public readonly CardVariantColours[] cardVariants =
    [
        new("Night", Theme.DarkNavy, Theme.NeutralBackgroundColour, Theme.DarkerNavy, Theme.Bone, Theme.SoftTextColour,
            Theme.Bone),
        new("Paper", Theme.Bone, Theme.Amber, Theme.SoftTextColour, Theme.TextOnLight, Theme.NeutralBackgroundColour,
            Theme.DarkestNavy),
    ];

    public CardVariantColours? GetCardVariant(int index) => cardVariants.ElementAtOrDefault(index);

    public int GetCardVariantIndexByName(string name) =>
        Array.FindIndex(cardVariants, variant => variant.variantName == name);
}
