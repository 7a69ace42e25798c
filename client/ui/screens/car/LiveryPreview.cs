using Career;
using SkiaSharp;

/// <summary>
/// Shows a car in front of the factory, in the livery that the player is looking
/// at, with its name. When the livery changes, a band of light runs over the car.
/// </summary>
public sealed class LiveryPreview : UIElement
{
    public Label carName, liveryName;
    public CarShowcase stage;
    public LightSweepTransition lightSweepTransition;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out stage).Fill();
        ui.Put("Band", out lightSweepTransition).Fill();
        ui.Put<CarImageDarkeningOverlay>("Shade", out var shade).Fill();
        shade.ShouldDarkenBehindTitle = true;
        ui.Column(head =>
        {
            head.Name(out carName, "", TextColour.Soft);
            head.LargeText(out liveryName).ShrinkToFit(48);
        }, 0).At(24, 92, 620, 110);
    }

    /// <summary>
    /// Prepares the page to show the car in 3D or, without 3D, as a drawing. Call once, before the page is first shown.
    /// </summary>
    public void Prepare(UIScreen page)
    {
        stage.Prepare(page);
        lightSweepTransition.OnCarCoveredByLight = () => stage.Show(lightSweepTransition.Livery);
    }

    /// <summary>
    /// Whether the images of a livery are ready. Otherwise, the
    /// game would freeze for a moment when the livery is shown.
    /// </summary>
    public static bool IsReady(LiveryPropertiesEntry livery) =>
        !CarShowcase.IsLive || CarRenderManager.instance.carDisplay!.customizedCar.IsReady(livery);

    public void Open(LiveryPropertiesEntry livery)
    {
        stage.ShowCarWithFactoryBackdrop(livery);
        ShowNames(livery);
    }

    public void PreviewLivery(LiveryPropertiesEntry livery)
    {
        lightSweepTransition.Run(livery);
        ShowNames(livery);
    }

    private void ShowNames(LiveryPropertiesEntry livery)
    {
        liveryName.SetLocalisedText(livery.NameCVNID);
        carName.SetLocalisedText(CarRenderManager.instance.GetVehicle(livery.VehicleID)?.nameCVNID ?? "");
    }

    public void Close() => stage.Close();

    public static bool IsInUse(LiveryPropertiesEntry livery) =>
        CarRenderManager.instance.GetVehicle(livery.VehicleID) is { } car && GetCurrentLivery(car)?.ID == livery.ID;

    /// <summary>
    /// The livery that a car has now. If the player races with another car, this is the livery
    /// that he last chose for this car, or the car's default livery if he never chose one.
    /// </summary>
    public static LiveryPropertiesEntry? GetCurrentLivery(VehicleData car)
    {
        var carRenderManager = CarRenderManager.instance;
        return carRenderManager.GetLivery(GarageScreen.PlayerLiveryId) is { } equippedLivery
            && equippedLivery.VehicleID == car.id
                ? equippedLivery
                : carRenderManager.GetLivery(
                    Game.instance.userDataManager.liverySelections.GetLiveryIDForVehicle(car.id))
                ?? carRenderManager.GetLivery(car.defaultLiveryID);
    }

    /// <summary>
    /// Puts a livery on its car. If the player races with another
    /// car, the livery is stored until he races with this car.
    /// </summary>
    public static void EquipLivery(LiveryPropertiesEntry livery, Action onLiverySelected)
    {
        if (!InventoryManager.IsLiveryOwned(livery.ID)) return;
        var carRenderManager = CarRenderManager.instance;
        if (carRenderManager.GetLivery(GarageScreen.PlayerLiveryId)?.VehicleID == livery.VehicleID)
        {
            Game.instance.userDataManager.SetLiveryID(livery.ID);
            carRenderManager.EquipLivery(livery.ID, null);
        }
        carRenderManager.SetLiverySelection(livery.ID, _ => onLiverySelected());
    }
}

/// <summary>
/// A slanted band of light that moves across the picture of a car. While it covers the car, the car's livery changes.
/// </summary>
public sealed class LightSweepTransition : Graphic
{
    private const float Width = 420, Seconds = .5f;
    private float _progress = 1;

    public LightSweepTransition() => CatchesTouches = false;

    public LiveryPropertiesEntry? Livery { get; private set; }

    /// <summary>
    /// Called when the band of light covers the middle of the picture. The car's livery has to change then.
    /// </summary>
    public Action OnCarCoveredByLight { get; set; } = () => { };

    public void Run(LiveryPropertiesEntry livery)
    {
        Livery = livery;
        _progress = CarShowcase.IsLive ? 1 : 0;
        // If the car is shown in 3D, change its livery at once, without this 2D band of light. The
        // 3D scene has a band of light of its own, which moves along the car and hides the change.
        if (CarShowcase.IsLive) OnCarCoveredByLight();
    }

    protected override void OnFrame()
    {
        if (_progress >= 1) return;
        var previousProgress = _progress;
        _progress = Math.Min(1, _progress + Clock.CappedDelta / Seconds);
        if (previousProgress < .5f && _progress >= .5f) OnCarCoveredByLight();
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (_progress >= 1) return;
        var x = Ease.InOutQuad(_progress) * (rect.Width + Width * 2) - Width;
        var slant = rect.Height * Theme.SlantPerHeight / 2;
        using var bandShape = ShapeUtility.Polygon((x - Width / 2 + slant, 0, 0), (x + Width / 2 + slant, 0, 0),
            (x + Width / 2 - slant, rect.Height, 0), (x - Width / 2 - slant, rect.Height, 0));
        canvas.Fill(bandShape,
            SKShader.CreateLinearGradient(new(x - Width / 2, rect.MidY),
                new(x + Width / 2, rect.MidY + Width * Theme.SlantPerHeight),
                [
                    Theme.SunCore.Alpha(0), Theme.SunCore.Alpha(.2f), Theme.Bone.Alpha(.85f), Theme.SunCore.Alpha(.2f),
                    Theme.SunCore.Alpha(0)
                ], [0, .3f, .5f, .7f, 1], SKShaderTileMode.Clamp));
    }
}

/// <summary>
/// Darkens the bottom of a car's picture, and optionally the area behind its title, so that the texts are easy to read.
/// </summary>
public sealed class CarImageDarkeningOverlay : CachedGraphic
{
    public bool ShouldDarkenBehindTitle { get; set; }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (ShouldDarkenBehindTitle)
            canvas.Fill(box,
                SKShader.CreateRadialGradient(new(0, 150), 680,
                    [Theme.DarkestNavy.Alpha(.85f), Theme.DarkestNavy.Alpha(.6f), Theme.DarkestNavy.Alpha(0)],
                    [0, .5f, 1], SKShaderTileMode.Clamp));
        var bottomArea = box with { Top = box.Bottom - 300 };
        canvas.Fill(bottomArea,
            ShapeUtility.Down(bottomArea, Theme.DarkestNavy.Alpha(0), Theme.DarkestNavy.Alpha(.8f)));
    }
}
