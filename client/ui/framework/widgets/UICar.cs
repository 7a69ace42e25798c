using SkiaSharp;

/// <summary>A flat picture of a car in a team's four colours.</summary>
public class UICar : UIWidget
{
    public enum Series { SingleSeaterSeries, GTSeries, EnduranceSeries }

    public CarPicture carImage;

    protected override void Layout(UIBuilder ui) => ui.Put("Car", out carImage).Fill();

    public void SetCar(Series series) => carImage.Livery = carImage.Livery with
    {
        Body = series switch { Series.GTSeries => "GT", Series.EnduranceSeries => "Endurance", _ => "GrandPrix" }
    };

    public void SetupTeamColor(SKColor primary, SKColor secondary, SKColor tertiary, SKColor trim) =>
        carImage.Livery = new(primary, secondary, tertiary, trim) { Body = carImage.Livery.Body };

    public void SetupForTeam(Team team)
    {
        carImage.Livery = TeamBadgesAndColours.LiveryOf(team);
        SetCar(Series.SingleSeaterSeries);
    }

    public void TurnSponsorsObjectsOff() => carImage.ShowsSponsors = false;
}

/// <summary>The area of a page in which a car is shown in 3D.</summary>
public class CarRenderWidget : UIElement
{
    public Node carRenderRect;
    private SKRect mCarRenderCorners;
    private Career.LiveryPropertiesEntry? mLivery;
    private int mBackground;

    private static CarRenderManager Cars => CarRenderManager.instance;

    protected override void Layout(UIBuilder ui) => ui.Box().Fill().GetNode(out carRenderRect);

    public void Setup(Career.LiveryPropertiesEntry? livery, int background)
    {
        if (!Game.IsLoaded) return;
        mLivery = livery;
        mBackground = background;
        mCarRenderCorners = MeasureCarBounds();
        Cars.Enable();
        Cars.carDisplay?.ShowRealtime((FrontendCarDisplay.BackgroundType)mBackground, true, mLivery, CarViewport,
            false);
    }

    public void SetupPlayerVehicle(int background) => Setup(Cars.GetPlayerLiveryWithTextures(), background);

    public void ApplyLiveryResponse(Career.LiveryPropertiesEntry livery)
    {
        Cars.LoadLiveryTextures(livery);
        Cars.carDisplay?.customizedCar.SetLivery(livery, true);
    }

    /// <summary>
    /// The part of the window in which the car is drawn. Null while
    /// this element is hidden; the car may then use the whole window.
    /// </summary>
    private System.Numerics.Vector4? CarViewport => Node.Active ? CarRectangle : null;

    /// <summary>
    /// The rectangle in which the car is drawn, measured from the
    /// lower left corner of the window, as the camera needs it.
    /// </summary>
    private System.Numerics.Vector4 CarRectangle => new(mCarRenderCorners.Left, mCarRenderCorners.Top,
        mCarRenderCorners.Width, mCarRenderCorners.Height);

    private SKRect MeasureCarBounds()
    {
        Span<System.Numerics.Vector2> corners = stackalloc System.Numerics.Vector2[4];
        carRenderRect.Rect.GetCorners(corners);
        return new(corners[0].X, corners[0].Y, corners[2].X, corners[2].Y);
    }

    protected override void OnFrame()
    {
        if (mLivery == null || (MeasureCarBounds() is var now && now == mCarRenderCorners)) return;
        mCarRenderCorners = now;
        Cars.carDisplay?.UpdateCameraRect(CarRectangle, false);
    }

    public void OnExit()
    {
        mLivery = null;
        Cars.Disable();
    }
}
