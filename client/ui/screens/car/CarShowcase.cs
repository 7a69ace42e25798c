using Career;
using SkiaSharp;

/// <summary>
/// The player's car behind a page: in 3D in the studio, where the
/// player can turn it, or as a drawing if 3D isn't available.
/// </summary>
public class CarShowcase : CarRenderWidget
{
    public CarPicture car;
    private StudioBackground _studio = null!;
    private bool _isShownIn3D;
    private LogoLook? _garageSignLogo;
    private Texture? _garageSignTexture;

    private static CarRenderManager Cars => CarRenderManager.instance;

    /// <summary>Whether the car can be shown in 3D.</summary>
    public static bool IsLive => World.Current.HasWindow && Game.IsActive() && Cars.isLoaded;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        ui.Put("Studio", out _studio).Fill();
        ui.Put("Car", out car).Fill(100, 230, 470, 190);
        car.HasDriver = false;
    }

    /// <summary>Call once, before the page is first shown.</summary>
    public void Prepare(UIScreen page)
    {
        _isShownIn3D = IsLive;
        if (_isShownIn3D) page.backgroundType = UIBackground.Type.Scene;
        Node.SetActive(!_isShownIn3D);
    }

    /// <param name="isBesidePanels">
    /// Whether panels take up most of the page, so that the picture of the car has to be small and on the left.
    /// </param>
    public void Open(LiveryPropertiesEntry? livery, bool isBesidePanels = false)
    {
        if (_isShownIn3D)
        {
            Setup(livery, (int)FrontendCarDisplay.BackgroundType.Default);
            return;
        }
        Show(livery);
        if (isBesidePanels) car.Node.Rect.PlaceAlongLeft(470, 14, 190, 250);
    }

    /// <summary>
    /// Shows the car in front of the factory. On other pages, the scenery behind the car depends on the player's tier.
    /// </summary>
    public void ShowCarWithFactoryBackdrop(LiveryPropertiesEntry? livery)
    {
        Open(livery);
        Cars.carDisplay?.SetBackdrop((int)FrontendCarDisplay.BackdropType.HQ);
        Cars.carDisplay?.SetWeather(0);
    }

    public void Show(LiveryPropertiesEntry? livery)
    {
        if (livery == null) return;
        if (_isShownIn3D) Cars.carDisplay?.ChangeLivery(livery);
        car.Livery = CarAppearanceLookup.GetLiveryLook(livery);
        car.Sponsor = CarAppearanceLookup.Sponsor(livery);
        _studio.Livery = car.Livery;
    }

    /// <summary>In 3D, turns the car round once and exchanges it for another one halfway.</summary>
    /// <param name="onHalfway">
    /// Called when the cars are exchanged. Without 3D, it is called at once and has to show the other car itself.
    /// </param>
    public void TurnAndSwapCar(LiveryPropertiesEntry? livery, float seconds, Action onHalfway)
    {
        if (_isShownIn3D && livery != null)
            Cars.carDisplay?.RotateCarAndChangeLivery(livery, seconds, onHalfway);
        else
            onHalfway();
    }

    /// <summary>Shows a badge on the signs in the garage behind the car.</summary>
    public void ShowLogoOnGarageSigns(LogoLook badge)
    {
        const int size = 512;
        if (!_isShownIn3D || badge == _garageSignLogo) return;
        var previousTexture = _garageSignTexture;
        _garageSignLogo = badge;
        _garageSignTexture = Texture.CreateByDrawing(size, size,
            canvas => LogoArt.Draw(canvas, badge, ShapeUtility.At(24, 24, size - 48, size - 48)), isTransparent: true);
        Cars.carDisplay?.ApplySignTextures(_garageSignTexture);
        previousTexture?.Dispose();
    }

    public void ShowLogoOnGarageSigns(Sprite? badge)
    {
        if (_isShownIn3D) Cars.carDisplay?.ApplySignUITextures(badge);
    }

    public void Close()
    {
        if (!_isShownIn3D) return;
        Cars.carDisplay?.ApplySignTextures(null);
        _garageSignTexture?.Dispose();
        _garageSignLogo = null;
        _garageSignTexture = null;
        OnExit();
    }
}

/// <summary>
/// The background of a car's picture: a workshop with a shining floor, and a wall in the car's colours with a large 1.
/// </summary>
public sealed class StudioBackground : CachedGraphic
{
    public LiveryLook Livery { get; set => SetAndInvalidate(ref field, value); } = LiveryLook.Default;

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        var floor = box.Height * .556f;
        canvas.Fill(box, Theme.FromHex("0C0C14"));
        using (var wall = ShapeUtility.Polygon((190, 0, 0), (box.Width - 295, 0, 0), (box.Width - 380, floor, 0),
            (92, floor, 0)))
        {
            canvas.Fill(wall, Theme.Mix(Livery.Primary, Theme.DarkestNavy, .35f));
            canvas.Save();
            canvas.ClipPath(wall, antialias: true);
            Lettering.DrawCentred(canvas, "1", (92 + box.Width - 380) / 2 + 40, floor * .3f, 900, floor * 1.05f,
                Theme.Mix(Livery.Secondary, Theme.DarkestNavy, .28f), isSlanted: true);
            using var seamPaint = new SKPaint { Color = Theme.DarkestNavy.Alpha(.35f), StrokeWidth = 1.5f };
            for (var x = 158f; x < box.Width; x += 186) canvas.DrawLine(x, 0, x, floor, seamPaint);
            canvas.Fill(new SKRect(0, 0, box.Width, floor),
                ShapeUtility.Down(new SKRect(0, 0, 1, floor), Theme.DarkestNavy.Alpha(.55f),
                    Theme.DarkestNavy.Alpha(0)));
            canvas.Restore();
        }
        using (var stripe = ShapeUtility.Polygon((box.Width - 295, 0, 0), (box.Width - 235, 0, 0),
            (box.Width - 332, floor, 0), (box.Width - 380, floor, 0)))
            canvas.Fill(stripe, Theme.Mix(Livery.Tertiary, Theme.DarkestNavy, .55f));
        canvas.Fill(new SKRect(0, floor, box.Width, box.Height),
            ShapeUtility.Down(new SKRect(0, floor, 1, box.Height), Theme.FromHex("4A3F4E"), Theme.FromHex("0E0E17")));
        using var tile = new SKPaint { Color = Theme.DarkestNavy.Alpha(.25f), StrokeWidth = 1.2f, IsAntialias = true };
        for (var i = -8; i <= 8; i++)
            canvas.DrawLine(box.Width * .42f + i * 90, floor, box.Width * .42f + i * 330, box.Height, tile);
        foreach (var y in new[] { .12f, .3f, .56f })
            canvas.DrawLine(0, floor + (box.Height - floor) * y, box.Width, floor + (box.Height - floor) * y, tile);
    }
}
