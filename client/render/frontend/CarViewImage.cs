using System.Numerics;
using Career;
using SkiaSharp;

/// <summary>
/// A picture of a car in its livery, for lists, cards and grids. It is drawn in 3D, in a scene called
/// the studio. Where that isn't possible, a flat drawing of the car from the side is shown.
/// </summary>
public class CarViewImage : UIElement
{
    private const int SmallTextureSize = 512;

    /// <summary>
    /// How many seconds to wait for the picture before the flat drawing is shown
    /// instead. Most pictures are ready sooner, and the drawing would only flicker.
    /// </summary>
    private const float Timeout = .5f;

    /// <summary>
    /// If a picture takes longer than <c>FadeInDelaySeconds</c> to be ready, it fades in instead of appearing
    /// at once. <c>FadeInOpacityPerSecond</c> is how much its opacity, from 0 to 1, then rises per second.
    /// </summary>
    internal const float FadeInDelaySeconds = .05f, FadeInOpacityPerSecond = 8;

    public Image picture;
    public CarPicture flatDrawing;
    public bool useAntiAliasing = true, setupWithPlayerData;
    public SideCamera.Angles presetAngle = SideCamera.Angles.RightSide;

    /// <summary>The number that is painted on the car: 1 for the team's first car, 2 for its second.</summary>
    public int number = 1;

    /// <summary>Images with the same cache share one picture for each livery.</summary>
    public CarViewTextureCache? cache;

    private RenderTexture? mRenderTarget;
    private LiveryPropertiesEntry? mLiveryData;
    private SideCamera.Angles mView;
    private bool mIsLoadedFromCache, mIsWaitingForPicture;
    private float mSecondsWaitedForPicture;

    private static CarRenderManager Cars => CarRenderManager.instance;
    private static RenderTexturePool TexturePool => Services.Current.CarTexturePool;
    protected static FrontendCarDisplay? CarDisplay => World.Current.HasWindow ? Cars.carDisplay : null;

    public bool isSetup => mLiveryData != null;
    public SKColor Color { set => picture.Color = flatDrawing.Color = value; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Picture", out picture).Fill().Hidden();
        ui.Put("Flat", out flatDrawing).Fill().Hidden();
        picture.KeepsProportions = true;
        picture.CatchesTouches = false;
    }

    /// <summary>Shows a car in this livery; null hides the image.</summary>
    public void Setup(LiveryPropertiesEntry? inLivery)
    {
        if (inLivery != null)
            Setup(inLivery, presetAngle);
        else
            Release();
    }

    public void Setup(LiveryPropertiesEntry inLivery, SideCamera.Angles inAngle)
    {
        var isUnchanged = isSetup && inLivery == mLiveryData && inAngle == mView;
        mLiveryData = inLivery;
        mView = inAngle;
        if (!isUnchanged) mSecondsWaitedForPicture = 0;
        var carDisplay = CarDisplay;
        ShowDrawingInsteadOf3D(carDisplay == null);
        if (carDisplay != null && !(isUnchanged && mRenderTarget is { HasContent: true })) Render();
    }

    /// <summary>
    /// Shows either the flat drawing of the car or its 3D picture. The drawing is used while there is no 3D picture.
    /// </summary>
    private void ShowDrawingInsteadOf3D(bool on)
    {
        picture.SetActive(!on);
        flatDrawing.SetActive(on);
        if (on && mLiveryData is { } livery)
        {
            flatDrawing.Livery = CarAppearanceLookup.GetLiveryLook(livery);
            flatDrawing.Sponsor = CarAppearanceLookup.Sponsor(livery);
            flatDrawing.Number = number;
        }
    }

    /// <summary>Shows the player's own car, if <see cref="setupWithPlayerData"/> is set.</summary>
    public void SetupPlayerCar()
    {
        if (setupWithPlayerData && Game.IsActive()) Setup(Game.instance.player.team.GetLiveryData());
    }

    public void ChangeLivery(LiveryPropertiesEntry inLivery)
    {
        if (isSetup) Setup(inLivery, mView);
    }

    public void Render()
    {
        mIsWaitingForPicture = false;
        if (mLiveryData is not { } livery || CarDisplay is not { } carDisplay) return;
        var isInOrNearWindow = IsInOrNearWindow;
        var shared = cache?.FetchRenderTextures(livery);
        if (shared is null or { MayHaveLostContent: true } && !(isInOrNearWindow
            && Cars.IsReady(livery, SmallTextureSize, number) && carDisplay.TryStartDrawingCarPicture()))
        {
            mIsWaitingForPicture = true;
            if (isInOrNearWindow) mSecondsWaitedForPicture += Clock.CappedDelta;
            if (mSecondsWaitedForPicture > Timeout)
                ShowDrawingInsteadOf3D(true);
            else
                picture.SetActive(false);
            return;
        }
        if (mIsLoadedFromCache)
        {
            mRenderTarget = null;
            mIsLoadedFromCache = false;
        }
        if (shared is { MayHaveLostContent: false })
        {
            mRenderTarget = shared;
            mIsLoadedFromCache = true;
        }
        else
        {
            var width = (int)Math.Max(64, Node.Rect.Width);
            var height = (int)Math.Max(32, Node.Rect.Height);
            var supersampling = useAntiAliasing ? 2 : 1;
            mRenderTarget ??= shared;
            mRenderTarget ??= cache == null && TexturePool.HasFreeTexture
                ? TexturePool.BindTarget(width, height, supersampling)
                : new RenderTexture(width, height, supersampling);
            carDisplay.RenderViewAngle(mView, livery, mRenderTarget, textureSize: SmallTextureSize, number: number);
            if (cache != null)
            {
                cache.Add(livery, mRenderTarget);
                mIsLoadedFromCache = true;
            }
        }
        picture.Sprite = mRenderTarget;
        picture.Node.Rect.Opacity = mSecondsWaitedForPicture is > FadeInDelaySeconds and <= Timeout ? 0 : 1;
        ShowDrawingInsteadOf3D(false);
    }

    /// <summary>
    /// Whether the image is in the window or not far outside. A row may hold dozens of cars, so
    /// images that are further away aren't drawn until the player scrolls towards them.
    /// </summary>
    private bool IsInOrNearWindow
    {
        get
        {
            const float ahead = 400;
            Span<Vector2> corners = stackalloc Vector2[4];
            Node.Rect.GetCorners(corners);
            var (low, high) = (corners[0], corners[2]);
            return high.X > -ahead && low.X < World.Current.Width + ahead && high.Y > -ahead
                && low.Y < World.Current.Height + ahead;
        }
    }

    /// <summary>
    /// Shows the picture of the car that was drawn before the race. During a race no picture can be
    /// drawn, because the circuit takes the place of the studio, the scene in which cars are drawn.
    /// </summary>
    protected void ShowPrerenderedCarImage(SideCamera.Angles angle)
    {
        flatDrawing.SetActive(false);
        picture.Sprite = CarDisplay?.GetPrerenderedCarImage(angle, number);
        picture.SetActive(picture.Sprite != null);
    }

    public void Release()
    {
        mLiveryData = null;
        picture.Sprite = null;
        picture.SetActive(false);
        flatDrawing.SetActive(false);
        ReleaseTarget();
    }

    private void ReleaseTarget()
    {
        if (!mIsLoadedFromCache && mRenderTarget is { } target && !TexturePool.ReleaseTarget(target)) target.Dispose();
        mRenderTarget = null;
        mIsLoadedFromCache = false;
    }

    protected override void OnActivate() => SetupPlayerCar();

    protected override void OnFrame()
    {
        if (mRenderTarget != null && !mIsLoadedFromCache && mRenderTarget.Width < (int)Node.Rect.Width)
        {
            // Draw the picture again if it is too small, because it was drawn before the page had its final size.
            ReleaseTarget();
            mIsWaitingForPicture = true;
        }
        mIsWaitingForPicture |= mRenderTarget is { MayHaveLostContent: true };
        if (picture.Node.Rect.Opacity < 1)
            picture.Node.Rect.Opacity =
                Math.Min(1, picture.Node.Rect.Opacity + Clock.CappedDelta * FadeInOpacityPerSecond);
        if (mIsWaitingForPicture) Render();
    }

    protected override void OnRemove() => ReleaseTarget();
}

public sealed partial class Services
{
    /// <summary>
    /// Textures to draw cars into. Pages share them, because they mostly show the same few cars in the same few sizes.
    /// </summary>
    internal RenderTexturePool CarTexturePool { get; } = new(24);
}

/// <summary>Keeps one picture for each livery until the cache is cleared.</summary>
public sealed class CarViewTextureCache
{
    private readonly Dictionary<int, RenderTexture> mTexturesByLivery = [];

    public RenderTexture? FetchRenderTextures(LiveryPropertiesEntry livery) =>
        mTexturesByLivery.GetValueOrDefault(livery.ID);

    public void Add(LiveryPropertiesEntry livery, RenderTexture diffuse) => mTexturesByLivery[livery.ID] = diffuse;

    public void Clear()
    {
        foreach (var picture in mTexturesByLivery.Values) picture.Dispose();
        mTexturesByLivery.Clear();
    }
}

/// <summary>Finds the colours, the sponsor and the body shape of a car, for flat drawings and colour samples.</summary>
public static class CarAppearanceLookup
{
    public static LiveryLook GetLiveryLook(LiveryPropertiesEntry? livery)
    {
        var liveryColours = CarRenderManager.instance.GetPaint(livery);
        return new(liveryColours.Primary, liveryColours.Secondary, liveryColours.Tertiary, Theme.DarkerNavy)
            { Body = CarRenderManager.instance.GetCarBodyType(livery) };
    }

    /// <summary>
    /// The sponsor's name on a car. The player's own car shows his
    /// sponsor, if he has one. All other cars show an invented name.
    /// </summary>
    public static string Sponsor(LiveryPropertiesEntry livery) =>
        (Game.IsActive() && (livery.ID == GarageScreen.PlayerLiveryId
            || livery.ID == Game.instance.player.team.GetLiveryData()?.ID)
            ? CarRenderManager.SignedSponsorName
            : null) ?? CircuitTexturePainter.Sponsor(livery.ID);

    public static string GetCarKindText(VehicleData vehicle) =>
        vehicle.simTemplate[(vehicle.simTemplate.IndexOf('_') + 1)..] switch
        {
            "GT" => Texts.CarKindGT,
            "Stock" => Texts.CarKindStock,
            "Endurance" => Texts.CarKindEndurance,
            "Electric1" or "Electric2" or "Electric3" or "Electric4" => Texts.CarKindElectric,
            "Sixties" or "Seventies" or "Eighties" => Texts.CarKindRetro,
            "Concept" => Texts.CarKindConcept,
            _ => Texts.CarKindGrandPrix,
        };
}
