using Career;
using SkiaSharp;

/// <summary>
/// Shows a car in front of the factory, in the livery that the player is looking
/// at, with its name. When the livery changes, a band of light runs over the car.
/// </summary>
public sealed class DressingRoom : UIElement
{
    public Label carName, liveryName;
    public CarStage stage;
    public LightBand band;

    protected override void Layout(Ui ui)
    {
        ui.Add(out stage).Fill();
        ui.Put("Band", out band).Fill();
        ui.Put<StageShade>("Shade", out var shade).Fill();
        shade.BehindTitle = true;
        ui.Column(head =>
        {
            head.Name(out carName, "", TextColour.Soft);
            head.Numeral(out liveryName).ShrinkToFit(48);
        }, 0).At(24, 92, 620, 110);
    }

    /// <summary>Call once, before the page is first shown.</summary>
    public void Prepare(UIScreen page)
    {
        stage.Prepare(page);
        band.Passes = () => stage.Show(band.Livery);
    }

    /// <summary>Whether the car's paint for a livery is ready, so that the game doesn't stop for a moment when it is shown.</summary>
    public static bool IsReady(LiveryPropertiesEntry livery) => !CarStage.IsLive || CarRenderManager.instance.carDisplay!.customizedCar.IsReady(livery);

    public void Open(LiveryPropertiesEntry livery)
    {
        stage.OpenAtFactory(livery);
        Name(livery);
    }

    public void TryOn(LiveryPropertiesEntry livery)
    {
        band.Run(livery);
        Name(livery);
    }

    private void Name(LiveryPropertiesEntry livery)
    {
        liveryName.SetLocalisedText(livery.NameCVNID);
        carName.SetLocalisedText(CarRenderManager.instance.GetVehicle(livery.VehicleID)?.nameCVNID ?? "");
    }

    public void Close() => stage.Close();

    public static bool IsWorn(LiveryPropertiesEntry livery) => CarRenderManager.instance.GetVehicle(livery.VehicleID) is { } car && WornBy(car)?.ID == livery.ID;

    /// <summary>
    /// The livery that a car has now: the one in which it races or, if the player races with another car, the one that he chose
    /// last for this one; otherwise its default livery.
    /// </summary>
    public static LiveryPropertiesEntry? WornBy(VehicleData car)
    {
        var cars = CarRenderManager.instance;
        return cars.GetLivery(GarageScreen.PlayerLivery) is { } raced && raced.VehicleID == car.id ? raced
            : cars.GetLivery(Game.instance.userDataManager.liverySelections.GetLiveryIDForVehicle(car.id)) ?? cars.GetLivery(car.defaultLiveryID);
    }

    /// <summary>
    /// Puts a livery on its car. If the player races with another car, the livery is stored until he chooses this one.
    /// </summary>
    public static void Wear(LiveryPropertiesEntry livery, Action onDone)
    {
        if (!InventoryManager.IsLiveryOwned(livery.ID)) return;
        var cars = CarRenderManager.instance;
        if (cars.GetLivery(GarageScreen.PlayerLivery)?.VehicleID == livery.VehicleID)
        {
            Game.instance.userDataManager.SetLiveryID(livery.ID);
            cars.EquipLivery(livery.ID, null);
        }
        cars.SetLiverySelection(livery.ID, _ => onDone());
    }
}

/// <summary>A slanted band of light that moves over the stage. While it covers the car, the car's livery changes.</summary>
public sealed class LightBand : Graphic
{
    private const float Width = 420, Seconds = .5f;
    private float _at = 1;

    public LightBand() => CatchesTouches = false;

    public LiveryPropertiesEntry? Livery { get; private set; }

    /// <summary>Called when the band is over the middle of the stage.</summary>
    public Action Passes { get; set; } = () => { };

    public void Run(LiveryPropertiesEntry livery)
    {
        (Livery, _at) = (livery, CarStage.IsLive ? 1 : 0);
        // Change a car in 3D at once, because the studio has a band of light of its own.
        if (CarStage.IsLive) Passes();
    }

    protected override void OnFrame()
    {
        if (_at >= 1) return;
        var before = _at;
        _at = Math.Min(1, _at + Clock.SmoothDelta / Seconds);
        if (before < .5f && _at >= .5f) Passes();
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (_at >= 1) return;
        var x = Ease.InOutQuad(_at) * (rect.Width + Width * 2) - Width;
        var lean = rect.Height * Theme.Lean / 2;
        using var band = Shapes.Polygon((x - Width / 2 + lean, 0, 0), (x + Width / 2 + lean, 0, 0), (x + Width / 2 - lean, rect.Height, 0), (x - Width / 2 - lean, rect.Height, 0));
        canvas.Fill(band, SKShader.CreateLinearGradient(new(x - Width / 2, rect.MidY), new(x + Width / 2, rect.MidY + Width * Theme.Lean),
            [Theme.SunCore.Alpha(0), Theme.SunCore.Alpha(.2f), Theme.Bone.Alpha(.85f), Theme.SunCore.Alpha(.2f), Theme.SunCore.Alpha(0)], [0, .3f, .5f, .7f, 1], SKShaderTileMode.Clamp));
    }
}

/// <summary>Darkens the bottom of the stage and the area behind a title, so that texts and cards are easy to see.</summary>
public sealed class StageShade : CachedGraphic
{
    public bool BehindTitle { get; set; }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (BehindTitle) canvas.Fill(box, SKShader.CreateRadialGradient(new(0, 150), 680, [Theme.Dark0.Alpha(.85f), Theme.Dark0.Alpha(.6f), Theme.Dark0.Alpha(0)], [0, .5f, 1], SKShaderTileMode.Clamp));
        var bottom = box with { Top = box.Bottom - 300 };
        canvas.Fill(bottom, Shapes.Down(bottom, Theme.Dark0.Alpha(0), Theme.Dark0.Alpha(.8f)));
    }
}
