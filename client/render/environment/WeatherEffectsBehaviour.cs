/// <summary>The rain that falls in front of the race camera. Cameras that show something else see none.</summary>
public sealed class WeatherEffectsBehaviour : Component
{
    private const float minVisibleRain = 0.05f, minRainToSkipFadeIn = 0.1f, rainChangePerFrame = 0.04f;

    private float mPreviousWaterLevel;

    protected override void OnDeactivate() => mPreviousWaterLevel = 0;

    /// <summary>
    /// Returns how dense the rain looks, from 0 to 1. Call this in each frame with the amount of rain that falls now.
    /// The result follows that amount slowly. Only if it already rains at the first call is the rain dense at once.
    /// </summary>
    public float LerpSettings(float rainIntensity)
    {
        if (mPreviousWaterLevel == 0 && rainIntensity > minRainToSkipFadeIn) mPreviousWaterLevel = rainIntensity;
        mPreviousWaterLevel += (rainIntensity - mPreviousWaterLevel) * rainChangePerFrame;
        return mPreviousWaterLevel > minVisibleRain ? mPreviousWaterLevel : 0;
    }
}
