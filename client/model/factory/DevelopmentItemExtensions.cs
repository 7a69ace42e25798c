/*
 * Maps a material's number, 0 to 8, to its sprites, rarity colour and rarity text. The extension
 * block adds these as static members of DevelopmentItem, and they rely on the materials being
 * ordered by rarity, three to each.
 */
using Career;
using SkiaSharp;

/// <summary>The icons and names of the nine development materials.</summary>
public static class DevelopmentItemExtensions
{
    /// <summary>
    /// The position is the material's number, so the order must match ImageNames. The fourth entry,
    /// number 3, becomes &lt;sprite name="AluminumIcon"&gt;.
    /// </summary>
    private static readonly string[] Icons =
    [
        .. new[]
        {
            "Titanium", "SheetMetal", "Cog", "Aluminum", "Circuit", "CarbonFibre", "Silicone", "MicroChip", "GoldFoil"
        }.Select(name => $"<sprite name=\"{name}Icon\">")
    ];

    /// <summary>
    /// Some names are spelled differently from those in Icons, so neither list can be derived from
    /// the other.
    /// </summary>
    private static readonly string[] ImageNames =
    [
        .. new[]
        {
            "titanium", "SheetMetal", "Cot", "Aluminum", "CircuitBoard", "CarbonFibre", "Silicon", "MicroChip",
            "GoldFoil"
        }.Select(name => $"StoreIcons-Material_{name}")
    ];

    private static readonly string[] RarityIcons =
        [UIConstants.BRONZE_PACK_ICON, UIConstants.SILVER_PACK_ICON, UIConstants.GOLD_PACK_ICON];
    /// <summary>
    /// Indexed by rarity, from common at 0 to legendary at 2.
    /// </summary>
    private static readonly string[] RarityTextKeys =
        [Texts.MaterialCommon, Texts.MaterialRare, Texts.MaterialLegendary];

    extension(DevelopmentItem)
    {
        // Hands out the shared array itself, so callers must not change it.
        public static string[] DevIcon => Icons;

        /// <summary>The icons of the rarities. All three materials of a rarity share one.</summary>
        public static string[] AllRarityIcons => RarityIcons;

        public static string[] DevItemImage => ImageNames;
        public static SKColor CommonColour => new(123, 123, 123);
        public static SKColor RareColour => new(255, 172, 1);
        public static SKColor LegendaryColour => new(201, 107, 255);

        // Material 4 gets the rare colour; a number outside 0 to 8 gets a fully transparent one.
        public static SKColor GetDevItemRarityColour(int type) => type switch
        {
            >= 0 and <= 2 => DevelopmentItem.CommonColour,
            >= 3 and <= 5 => DevelopmentItem.RareColour,
            >= 6 and <= 8 => DevelopmentItem.LegendaryColour,
            _ => SKColors.Transparent.WithAlpha(0),
        };

        /// <summary>The text key for the rarity of a material; empty for an unknown one.</summary>
        public static string GetDevItemRarity(int type) =>
            type is >= 0 and <= 8 ? RarityTextKeys[DevelopmentItem.GetDevItemRarityValue(type)] : "";
    }
}
