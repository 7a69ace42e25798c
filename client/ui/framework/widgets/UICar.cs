using SkiaSharp;

/// <summary>A flat picture of a car in a team's four colours.</summary>
public class UICar : UIWidget
{
    public enum Series { SingleSeaterSeries, GTSeries, EnduranceSeries }

    public CarPicture carImage;

    protected override void Layout(Ui ui) => ui.Put("Car", out carImage).Fill();

    public void SetCar(Series series) => carImage.Series = (int)series;
    public void SetupTeamColor(SKColor primary, SKColor secondary, SKColor tertiary, SKColor trim) => carImage.Livery = new(primary, secondary, tertiary, trim);
    public void SetupForDriver() { }
    public void TurnSponsorsObjectsOff() => carImage.Sponsors = false;
}

/// <summary>A part of a screen in which the front end's live car is drawn.</summary>
public class CarRenderWidget : UIElement
{
    public Node carRenderRect;

    /// <summary>The front end's car display: shows a livery before a background inside a rectangle of the screen, or stops.</summary>
    public static Action<int, int, SKRect>? ShowCar { get; set; }
    public static Action<SKRect>? MoveCar { get; set; }
    public static Action? StopCar { get; set; }
    private SKRect _at;

    protected override void Layout(Ui ui) => ui.Box().As(out carRenderRect);

    public void Setup(int livery, int background)
    {
        if (UIGame.Current.IsComplete) ShowCar?.Invoke(livery, background, _at = PixelRect());
    }

    private SKRect PixelRect()
    {
        Span<System.Numerics.Vector2> corners = stackalloc System.Numerics.Vector2[4];
        carRenderRect.Rect.GetCorners(corners);
        return new(corners[0].X, corners[0].Y, corners[2].X, corners[2].Y);
    }

    protected override void OnFrame()
    {
        if (MoveCar == null || PixelRect() is var now && now == _at) return;
        MoveCar(_at = PixelRect());
    }

    public void OnExit() => StopCar?.Invoke();
}
