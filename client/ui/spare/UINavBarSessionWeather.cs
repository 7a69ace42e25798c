/// <summary>The weather of a race, as an icon and a word.</summary>
public sealed class UINavBarSessionWeather : UIElement
{
    public Icon weatherIcon;
    public Label weatherTypeLabel;
    public Slider waterSlider;

    protected override void Layout(UIBuilder ui)
    {
        ui.Row(row =>
        {
            row.Icon(out weatherIcon, "sun", 22);
            row.Name(out weatherTypeLabel).Grow();
        }).Fill(12, 0, 12);
        ui.Slider(out waterSlider).AlongBottom(4).Hidden();
    }

    protected override void OnFrame()
    {
        if (UINavBarTrackWater.Weather() is not { } weather) return;
        weatherIcon.Name = weather switch
        {
            { Rain: > .6f } => "storm", { Rain: > .05f } => "rain", { Cloud: > .35f } => "cloud", _ => "sun"
        };
        weatherTypeLabel.Text = weather.CloudName;
        GameUtility.SetSliderAmountIfDifferent(waterSlider, weather.Water);
    }
}
