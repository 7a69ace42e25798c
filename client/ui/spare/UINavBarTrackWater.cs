/// <summary>How wet the track is, as a bar.</summary>
public sealed class UINavBarTrackWater : UIElement
{
    public Slider mWaterSlider;

    protected override void Layout(UIBuilder ui) => ui.Slider(out mWaterSlider).Fill();

    protected override void OnFrame()
    {
        if (RaceHudUtility.Race is { } race) GameUtility.SetSliderAmountIfDifferent(mWaterSlider, race.TrackWater);
    }
}
