using SkiaSharp;

/// <summary>One of the player's two cars with its driver, on a background in the colour of its livery.</summary>
public sealed class UICarAndDriver : UIElement
{
    public CarViewImage car;
    public HeadPortrait head;
    public Label carNumber, driverName;
    private CarAndDriverBackground _background = null!;
    private (float, float, int) _drawnSizeAndCar;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Light", out _background).Fill();
        ui.Box(frame => frame.Add(out car).Fill()).Clipped(Theme.PanelCornerRadius);
        ui.Box(who =>
        {
            who.Text(out carNumber, "", TextStyles.Title with { Size = 34, Slant = Theme.SlantPerHeight })
                .At(20, 10, 40, 40);
            who.Name(out driverName).At(50, 19, 220, 22);
        }).AlongTop(52);
        ui.Put("Head", out head).Right(0, 0, 76, 66);
        driverName.IsPlainText = true;
    }

    public void Setup(int inCar, SideCamera.Angles angle)
    {
        var team = Game.instance.player.team;
        car.presetAngle = angle;
        car.number = inCar + 1;

        // Enlarge a picture from the front, because it has empty space
        // round the car. From the side, the car fills the whole width.
        if (angle is SideCamera.Angles.RightSide or SideCamera.Angles.LeftSide)
            car.Node.Rect.Fill(16, 40, 16, 4);
        else
            car.Node.Rect.Fill(-18, 14, -18, -12);
        DrawCar();
        _background.Livery = CarAppearanceLookup.GetLiveryLook(CarRenderManager.instance.GetPlayerLiveryData());
        carNumber.Text = $"{inCar + 1}";
        if (team.GetCar(inCar).driver is not { } driver) return;
        var data = DriverCardFactory.CreateCardData(driver);
        driverName.Text = data.Last;
        head.Look = data.Portrait;
        head.Quality = data.Quality;
        head.Corner = Theme.PanelCornerRadius;
    }

    /// <summary>Draws the car again if its size has changed, or if the other car is shown.</summary>
    protected override void OnLateFrame() => DrawCar();

    private void DrawCar()
    {
        var state = (car.Node.Rect.Width, car.Node.Rect.Height, car.number);
        if (state == _drawnSizeAndCar || car.Node.Rect.Width < 32 || !Game.IsActive()) return;
        _drawnSizeAndCar = state;
        car.Release();
        if (CarRenderManager.instance.GetPlayerLiveryData() is { } livery) car.Setup(livery);
    }

    protected override void OnDeactivate() => _drawnSizeAndCar = default;
}

/// <summary>The background of a car: evening light behind the car, and the colour of its livery on the floor.</summary>
public sealed class CarAndDriverBackground : CachedGraphic
{
    public LiveryLook Livery { get; set => SetAndInvalidate(ref field, value); } = LiveryLook.Default;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // Darken the colour if necessary, because names and tabs on it have to be readable.
        var light = Livery.Primary.DarkenForLightText();
        using var roundedRect = new SKRoundRect(new SKRect(0, 0, box.Width, box.Height + 8), Theme.PanelCornerRadius);
        canvas.Save();
        canvas.ClipRoundRect(roundedRect, antialias: true);
        canvas.Fill(box,
            ShapeUtility.Down(box, Theme.Mix(light, Theme.FromHex("191B2E"), .8f),
                Theme.Mix(light, Theme.FromHex("3A2438"), .6f)));
        canvas.Fill(box,
            SKShader.CreateRadialGradient(new(box.MidX, box.Bottom * .82f), box.Width * .62f,
                [Theme.Mix(light, Theme.SunRim, .45f).Alpha(.75f), Theme.Mix(light, Theme.SunRim, .2f).Alpha(0)], null,
                SKShaderTileMode.Clamp));
        var floor = new SKRect(0, box.Height * .74f, box.Width, box.Height);
        canvas.Fill(floor, ShapeUtility.Down(floor, Theme.DarkNavy.Alpha(0), Theme.DarkNavy));
        canvas.Restore();
        UIElementBackground.DrawEdgeLight(canvas, box);
    }
}
