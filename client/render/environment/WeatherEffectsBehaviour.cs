/// <summary>The rain that falls in front of the race camera. Cameras that show something else see none.</summary>
public sealed class WeatherEffectsBehaviour : Component
{
    private const float min = 0.05f, minWaterAtStart = 0.1f, changePerFrame = 0.04f;

    private float mPreviousWaterLevel;

    protected override void OnDeactivate() => mPreviousWaterLevel = 0;

    /// <summary>
    /// How dense the rain looks, from 0 to 1, for the amount that falls now. Call it in each
    /// frame: rain that already falls at the first call is dense at once, later rain grows slowly.
    /// </summary>
    public float LerpSettings(float inWater)
    {
        if (mPreviousWaterLevel == 0 && inWater > minWaterAtStart) mPreviousWaterLevel = inWater;
        mPreviousWaterLevel += (inWater - mPreviousWaterLevel) * changePerFrame;
        return mPreviousWaterLevel > min ? mPreviousWaterLevel : 0;
    }
}
