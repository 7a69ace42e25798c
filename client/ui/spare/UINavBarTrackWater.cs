/// <summary>How wet the track is, as a bar.</summary>
public sealed class UINavBarTrackWater : UIElement
{
    public Slider mWaterSlider;

    /// <summary>The race's weather: rain, cloud and water on the track, each 0 to 1; null without a race.</summary>
    public static Func<(float Rain, float Cloud, float Water, string CloudName)?> Weather
    {
        get => Services.GetPropertyOverrideOrDefault(field);
        set => Services.SetPropertyOverride(value);
    } = () => null;

    protected override void Layout(UIBuilder ui) => ui.Slider(out mWaterSlider).Fill();

    protected override void OnFrame()
    {
        if (Weather() is { } weather) GameUtility.SetSliderAmountIfDifferent(mWaterSlider, weather.Water);
    }
}
