/// <summary>Shows the lap, or the time left in sessions that end by time; how much of the session is over; and the weather.</summary>
public class UISessionHeaderWidget : UIElement
{
    public Label lapLabel;
    public Bar timeBar;
    public SmallWeatherForecastWidget weather;
    private int mLapNumber = -1, mTime = -1;
    private Label mUnit = null!;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Row(lap =>
        {
            lap.TextLine(out mUnit, Texts.Lap);
            lap.Clock(out lapLabel);
        }, 10).Pad(14, 0, 18, 0).Tall(48).On(Surface.Panel).As(out var panel);
        new Ui(panel).Bar(out timeBar, 3).IgnoreLayout().AlongBottom(3, 0, 8, 8);
        row.Add(out weather).Tall(48);
    }, 8).Fill();

    protected override void OnActivate()
    {
        mLapNumber = mTime = -1;
        mUnit.SetActive(RaceDisplay.Race?.Time == null);

        // Hide the forecast for electric cars, because they have only one kind of tyres. The weather graph still appears when the
        // track gets wet.
        weather.SetActive(RaceDisplay.Race is not { IsElectric: true });
    }

    protected override void OnFrame() => UpdateHeader();

    public void UpdateHeader()
    {
        if (RaceDisplay.Race is not { } race) return;
        timeBar.Value = race.Progress;
        if (race.Time is { } passed)
        {
            var seconds = (int)MathF.Round(passed);
            if (seconds != mTime) lapLabel.Text = GameUtility.GetSessionTimeText(mTime = seconds);
            return;
        }
        if (race.Lap == mLapNumber) return;
        mLapNumber = race.Lap;
        lapLabel.Text = $"{Math.Max(1, mLapNumber)} <size=60%>/ {race.LapCount}</size>";
    }
}

/// <summary>
/// The start lights: five lamps go on, then all go out. A player who joins late sees them at the same moment as all other
/// players.
/// </summary>
public class UISessionGridLights : UIElement
{
    private const float duration = 6;
    private const int lampCount = 5;

    public Graphic lamps;
    private float _passed;
    private int _lit = -1;

    protected override void Layout(Ui ui)
    {
        ui.Put("Lamps", out lamps).Fill();
        lamps.CatchesTouches = false;
        lamps.Painter = (canvas, rect) =>
        {
            SurfaceGraphic.Paint(canvas, rect, Surface.Panel);
            for (var i = 0; i < lampCount; i++)
            {
                var (x, on) = (rect.Left + rect.Width * (i + .5f) / lampCount, i < _lit);
                if (on) canvas.Disc(x, rect.MidY, 28, Theme.Bad.Alpha(.22f));
                canvas.Disc(x, rect.MidY, 22, on ? Theme.Bad : Theme.Dark0);
                if (on) canvas.Disc(x - 6, rect.MidY - 7, 6, Theme.Bone.Alpha(.5f));
            }
        };
    }

    public void OnStart() => SetActive(false);

    /// <param name="from">0 at the first lamp, 1 at the start.</param>
    public void PlayAnimation(float from = 0)
    {
        (_passed, _lit) = (from * duration, -1);
        SetActive(true);
    }

    protected override void OnFrame()
    {
        _passed += Clock.RealDelta;
        var lit = _passed >= duration - .5f ? 0 : Math.Min(lampCount, (int)(_passed + .5f));
        if (lit != _lit)
        {
            if (lit > 0) LightsOutEvents.Vibrate();
            else if (_lit > 0) LightsOutEvents.LightsOut();
            _lit = lit;
            lamps.Repaint();
        }
        if (_passed > duration + .6f) Close();
    }

    public void Close()
    {
        SetActive(false);
        SessionHUD.CarLock?.SetLookBias(CarLockCameraBehaviour.LookBias.None);
    }
}

/// <summary>Sounds and vibrations of the start lights.</summary>
public static class LightsOutEvents
{
    public static void Vibrate()
    {
        HapticManager.Vibrate(HapticManager.VibrationRequest.Low);
        UIGame.Current.PlaySound("light");
    }

    public static void LightsOut()
    {
        HapticManager.Vibrate(HapticManager.VibrationRequest.Medium);
        UIGame.Current.PlaySound("lightsOut");
    }
}
