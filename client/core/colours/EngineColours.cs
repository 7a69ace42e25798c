using SkiaSharp;

/// <summary>
/// The colours of an engine and its card: the two colours of the engine itself, and the background of the card.
/// </summary>
public sealed record UIEngineColours(SKColor indicatorColour, SKColor trimColour)
{
    public ColourGradient gradient => new(Theme.Mix(indicatorColour, Theme.FromHex("1A1730"), .88f),
        Theme.Mix(indicatorColour, Theme.FromHex("2A1F38"), .7f));
}

/// <summary>The colours of the engines: two for each maker.</summary>
public sealed class UIEngineColoursAsset
{
    public static readonly UIEngineColoursAsset instance = new();

    private readonly UIEngineColours[] engines =
    [
        .. new[]
            {
                ("8C93A8", "E8B04C"), ("D0303A", "F4EFE6"), ("8E2C3C", "F2B32A"),
                ("2F62EA", "FFD33D"), ("2C8C9E", "F4EFE6"), ("2B2F3D", "FF7A33"), ("6A45B4", "38E0C8")
            }
            .Select(colourCodes =>
                new UIEngineColours(Theme.FromHex(colourCodes.Item1), Theme.FromHex(colourCodes.Item2)))
    ];

    /// <returns>Null for an engine without colours of its own.</returns>
    public UIEngineColours? GetColorsForEngine(int engine) => engines.ElementAtOrDefault(engine);
}

/// <summary>The colours from which the player can choose for his team's own engine.</summary>
public sealed class CustomEngineColoursAsset
{
    public static readonly CustomEngineColoursAsset instance = new();

    public readonly SKColor[] colours =
    [
        .. "138A84 F2EDE2 FF7A33 D0303A 2F62EA F2B32A 8A5AC4 8FC63F EF6FA6 4CC3E6 B9743A 2B2F3D".Split(' ')
            .Select(Theme.FromHex)
    ];

    public SKColor GetColour(int index) => index >= 0 && index < colours.Length ? colours[index] : SKColors.Black;
}
