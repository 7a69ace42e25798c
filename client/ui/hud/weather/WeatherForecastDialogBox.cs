/// <summary>The weather of the race at full width, and the tyres for it.</summary>
public class WeatherForecastDialogBox : UIDialogBox
{
    public NewWeatherForecastWidget weatherForecast;
    public MiniWeatherForecastWidget nextLaps;
    public Button closeButton;

    /// <summary>By tread.</summary>
    public Node[] tyres = new Node[3];
    public Label[] waterOnTrack = new Label[3];
    private Label _trend = null!;

    protected override void Layout(Ui ui) => ui.ListDialog(dialog =>
    {
        (hideScreenCanvases, disableSessionCamera) = (false, false);
        dialog.Panel.Node.Rect.Centre(640, 412);
        var panel = dialog.Panel;
        panel.Title(Texts.WaterOnTrack).At(24, 20, 440, 44);
        panel.IconButton(out closeButton, "close").Right(16, 16, 48, 48);
        panel.Words(out _trend).At(24, 66, 480, 24);
        panel.Add(out weatherForecast).Along(110, 104, 24, 24);
        weatherForecast.AlwaysOpen = true;
        weatherForecast.needleOffset = 200;
        panel.Add(out nextLaps).Along(92, 186, 24, 24);
        panel.Row(row =>
        {
            for (var i = 0; i < 3; i++) Tread(row, i);
        }, 12, stretch: true).AlongFoot(64, 24, 24, 24);
        backButtons = [closeButton];
    });

    private void Tread(Ui row, int tread)
    {
        var compound = tread switch { 0 => Compound.Medium, 1 => Compound.Intermediate, _ => Compound.Wet };
        row.Row(tyre =>
        {
            tyre.Add(out UITyreIcon icon).Size(36, 36);
            icon.SetTyre(compound);
            tyre.Column(words =>
            {
                words.Name(tread == 0 ? Texts.Dry : TyreSet.GetNameKey(compound));
                words.Small(out waterOnTrack[tread]);
            }, -2).Grow();
        }, 10).Pad(12, 0, 8, 0).Tall(64).Grow().As(out tyres[tread]);
    }

    public override void OnBackButton() => Hide();

    public void Show()
    {
        if (RaceDisplay.Race is not { } race) return;
        weatherForecast.Setup();
        var data = new WeatherLapData();
        data.Setup(race.Lap, race.TrackWater, race.GetTrackWaterAt(Math.Max(0, race.Progress - .05f)));
        _trend.Text = $"{(int)(race.TrackWater * 100)}%  {Localisation.Localise(WeatherLapData.NameOf(data.waterLevelChange))}";
        var best = (int)TreadCosts.BestFor(WeatherGraph.LapsAhead, race.Progress, race.LapCount, race.GetTrackWaterAt);
        for (var i = 0; i < 3; i++)
        {
            waterOnTrack[i].Text = TyrePerformanceUtility.SayBestWater((Tread)i);
            tyres[i].SetActive(i == best);
        }
        Open();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        weatherForecast.UpdateWeather();
    }
}
