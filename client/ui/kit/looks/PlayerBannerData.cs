using SkiaSharp;

/// <summary>How a banner looks, layer over layer.</summary>
/// <param name="backgroundGradient">Dark at the left, this colour at the right.</param>
/// <param name="SlideColourData">The narrow shapes on it.</param>
/// <param name="GradientColourData">The broad one.</param>
/// <param name="TiledTextureData">Which shapes they are.</param>
public readonly record struct PlayerBannerData(SKColor backgroundGradient, SKColor SlideColourData, SKColor GradientColourData, int TiledTextureData)
{
    /// <summary>Words on it stay readable, whatever its colour.</summary>
    public SKColor mottoTextColor => Theme.TextOn(backgroundGradient);
}
