/// <summary>The dialog with the weather graph of the whole race, and the tyres that suit it.</summary>
public class WeatherForecastDialogBox : UIDialogBox
{
    public NewWeatherForecastWidget weatherForecast;
    public Button closeButton;

    /// <summary>The icon of the best tyres for the next laps.</summary>
    public UITyreIcon tyre;
    public Label tread, waterOnTrack;
    private Label _water = null!, _trend = null!;
    private Icon _change = null!;
    private float _nextLook;

    protected override void Layout(Ui ui) => ui.WideDialog(640, 0, dialog =>
    {
        (hideScreenCanvases, disableSessionCamera) = (false, false);
        dialog.Title(Texts.WaterOnTrack);
        dialog.Close(out closeButton);
        dialog.Content.Row(now =>
        {
            now.Add(out tyre).Size(48, 48);
            now.Column(words =>
            {
                words.Heading(out tread);
                words.Small(out waterOnTrack);
            }, -2).Pad(8, 0, 0, 0).Grow();
            now.Icon(out _change, "neutral", 16);
            now.TextLine(out _trend);
            now.Heading(out _water);
        }, 8).Pad(16, 0, 20, 0).Tall(76).On(Surface.Row);
        dialog.Content.Add(out weatherForecast);
        weatherForecast.AlwaysOpen = true;
        weatherForecast.needleOffset = 200;
        dialog.Content.Add<MiniWeatherForecastWidget>().Tall(92);
        backButtons = [closeButton];
    });

    public override void OnBackButton() => Hide();

    public void Show()
    {
        if (RaceDisplay.Race is not { } race) return;
        weatherForecast.Setup();
        Refresh(race);
        Open();
    }

    private void Refresh(IRaceView race)
    {
        _nextLook = 1;
        var change = WeatherLapData.ChangeNow(race);
        WeatherLapData.Show(_change, change);
        _trend.SetLocalisedText(WeatherLapData.NameOf(change));
        _water.Text = WeatherGraph.Say(race.TrackWater);
        var best = TreadCosts.BestFor(WeatherGraph.LapsAhead, race.Progress, race.LapCount, race.GetTrackWaterAt);
        var set = WeatherGraph.SetFor(best, WeatherGraph.OfferOf(race));
        tyre.SetTyre(set);
        tread.SetLocalisedText(TyreSet.GetTread(set) == Tread.Slick ? Texts.Dry : TyreSet.GetNameKey(set));
        waterOnTrack.SetLocalisedText(Texts.WaterOf, new StringVariableParser { stringValue1 = TyrePerformanceUtility.SayBestWater(TyreSet.GetTread(set)) });
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        weatherForecast.UpdateWeather();
        if ((_nextLook -= Clock.Delta) <= 0 && RaceDisplay.Race is { } race) Refresh(race);
    }
}
