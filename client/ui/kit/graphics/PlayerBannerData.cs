using SkiaSharp;

/// <summary>The colours and the pattern of a banner.</summary>
/// <param name="backgroundGradient">The colour at the right end of the background, which is dark at the left.</param>
/// <param name="SlideColourData">The colour of the narrow shapes on the background.</param>
/// <param name="GradientColourData">The colour of the broad shape.</param>
/// <param name="TiledTextureData">The number of the pattern that the shapes form.</param>
public readonly record struct PlayerBannerData(
    SKColor backgroundGradient,
    SKColor SlideColourData,
    SKColor GradientColourData,
    int TiledTextureData)
{
    /// <summary>A text colour that is readable on the banner.</summary>
    public SKColor mottoTextColor => Theme.GetTextColourOn(backgroundGradient);
}
