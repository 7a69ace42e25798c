/// <summary>The rain that falls before the race camera. Cameras that show something else see none.</summary>
public sealed class WeatherEffectsBehaviour : Component
{
    private const float least = 0.05f, noticed = 0.1f, slowly = 0.04f;

    private float mPreviousWaterLevel;

    protected override void OnDeactivate() => mPreviousWaterLevel = 0;

    /// <summary>How dense it falls for the water that comes down. A shower that is there already starts dense, others grow.</summary>
    public float LerpSettings(float inWater)
    {
        if (mPreviousWaterLevel == 0 && inWater > noticed) mPreviousWaterLevel = inWater;
        mPreviousWaterLevel += (inWater - mPreviousWaterLevel) * slowly;
        return mPreviousWaterLevel > least ? mPreviousWaterLevel : 0;
    }
}
