using SkiaSharp;

/// <summary>How a banner looks, layer over layer.</summary>
/// <param name="backgroundGradient">Dark at the left, this colour at the right.</param>
/// <param name="SlideColourData">The colour of the narrow shapes on it.</param>
/// <param name="GradientColourData">The colour of the broad shape.</param>
/// <param name="TiledTextureData">The number of the pattern that the shapes form.</param>
public readonly record struct PlayerBannerData(SKColor backgroundGradient, SKColor SlideColourData, SKColor GradientColourData, int TiledTextureData)
{
    /// <summary>A text colour that is readable on the banner.</summary>
    public SKColor mottoTextColor => Theme.TextOn(backgroundGradient);
}
