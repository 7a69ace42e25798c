using System.Numerics;
using Career;
using SkiaSharp;

/// <summary>
/// Shows a picture of the podium. While this element is on screen, it has a texture of its own for the picture.
/// </summary>
public class FrontendCarImage : UIElement
{
    public enum RenderMode { Player, Rival, Livery, Podium }

    public Image image;
    public RenderMode renderType;
    public bool useImageSize = true, useAntiAliasing = true;
    public int targetWidth = 1024, targetHeight = 512;
    private RenderTexture? mRenderTarget;

    private static FrontendCarDisplay? CarDisplay =>
        World.Current.HasWindow ? CarRenderManager.instance.carDisplay : null;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Picture", out image).Fill();
        image.KeepsProportions = true;
        image.CatchesTouches = false;
    }

    protected override void OnActivate()
    {
        image.SetActive(false);
        if (useImageSize && Node.Rect.Width >= 1)
        {
            targetWidth = (int)Node.Rect.Width;
            targetHeight = (int)Node.Rect.Height;
        }
        mRenderTarget = new(targetWidth, targetHeight, useAntiAliasing ? 2 : 1);
    }

    protected override void OnDeactivate()
    {
        image.Sprite = null;
        mRenderTarget?.Dispose();
        mRenderTarget = null;
    }

    public void RenderPodium(LiveryPropertiesEntry? first, LiveryPropertiesEntry? second, LiveryPropertiesEntry? third)
    {
        if (mRenderTarget is not { } target || CarDisplay is not { } carDisplay) return;
        carDisplay.RenderPodium(target, first, second, third);
        ApplyImage();
    }

    public void ApplyImage()
    {
        image.Sprite = mRenderTarget;
        image.SetActive(true);
    }
}

/// <summary>
/// The player's car during a race, seen from the right, with a node for other widgets at each visible wheel.
/// </summary>
public class PitCarImage : CarViewImage
{
    /// <summary>Nodes that are placed at the wheels in the picture: first front, then back.</summary>
    public Node[] wheels = [];

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        wheels = new Node[2];
        for (var i = 0; i < wheels.Length; i++) ui.Box().GetNode(out wheels[i]);
    }

    /// <param name="inNumber">The number of the player's car, 1 or 2.</param>
    public void Setup(int inNumber)
    {
        number = inNumber;
        ShowPrerenderedCarImage(SideCamera.Angles.RightSide);
        if (CarDisplay is not { } carDisplay) return;
        MoveToVisibleWheel(wheels[0], carDisplay.frontWheelPositionsInImage);
        MoveToVisibleWheel(wheels[1], carDisplay.backWheelPositionsInImage);
    }

    /// <summary>Moves a node to the nearer wheel of an axle, because the other wheel is hidden behind it.</summary>
    private static void MoveToVisibleWheel(Node place, Vector3[] wheelPositions)
    {
        const float size = 20;
        var wheelPosition = wheelPositions.MinBy(static wheelPosition => wheelPosition.Z);
        new PlacedElement(place).Anchor(wheelPosition.X, wheelPosition.Y, wheelPosition.X, wheelPosition.Y,
            paddingLeft: -size / 2, paddingRight: -size / 2, height: size);
    }
}

/// <summary>An image of the player's car from above, for the qualifying page.</summary>
public class QualifyingCarImage : CarViewImage
{
    public void Setup() => ShowPrerenderedCarImage(SideCamera.Angles.Topdown);
}

/// <summary>
/// Shows one of the player's cars on the grid, in a 3D picture that was drawn before the
/// race. If there is no such picture, a flat drawing in the team's colours is shown.
/// </summary>
public class StartingGridCarImage : CarViewImage
{
    public void Setup(Team team, int inNumber)
    {
        number = inNumber;
        ShowPrerenderedCarImage(SideCamera.Angles.RightSide);
        flatDrawing.SetActive(picture.Sprite == null);
        flatDrawing.Show(team, number);
    }
}

/// <summary>
/// The image of the player's car on loading screens. It stays empty
/// until the studio, the scene in which cars are drawn, has been loaded.
/// </summary>
public class LoadingScreenCarImage : UIElement
{
    public Image image;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Picture", out image).Fill();
        image.KeepsProportions = true;
        image.CatchesTouches = false;
    }

    protected override void OnActivate()
    {
        image.Sprite = CarRenderManager.instance is
            { isLoaded: true, carDisplay: { isLoadingScreenRendered: true } display }
            ? display.GetLoadingScreenTexture()
            : null;
        image.Color = image.Sprite == null ? SKColors.Transparent : SKColors.White;
    }
}

/// <summary>A pool of render textures, so that pictures share them instead of creating their own.</summary>
public sealed class RenderTexturePool(int capacity)
{
    private sealed class RenderTexturePoolEntry
    {
        public required RenderTexture renderTexture;
        public bool inUse;
        public double lastAccess;
    }

    private readonly int mCapacity = capacity;
    private readonly List<RenderTexturePoolEntry> mPooledTextures = [];

    /// <summary>Whether the pool has a free texture, or room for a new one.</summary>
    public bool HasFreeTexture => mPooledTextures.Count < mCapacity - 1
        || mPooledTextures.Exists(static pooledTexture => !pooledTexture.inUse);

    /// <exception cref="InvalidOperationException">All textures of the pool are in use.</exception>
    public RenderTexture BindTarget(int width, int height, int supersamplingPerAxis = 1)
    {
        var entry = mPooledTextures.Find(pooledTexture => !pooledTexture.inUse
            && pooledTexture.renderTexture.PixelWidth == width * supersamplingPerAxis
            && pooledTexture.renderTexture.PixelHeight == height * supersamplingPerAxis
            && pooledTexture.renderTexture.SupersamplingFactor == supersamplingPerAxis);
        if (entry == null)
        {
            if (mPooledTextures.Count >= mCapacity - 1) DestroyOldestTexture();
            mPooledTextures.Add(entry = new() { renderTexture = new(width, height, supersamplingPerAxis) });
        }
        entry.inUse = true;
        entry.lastAccess = Clock.RealTime;
        return entry.renderTexture;
    }

    private void DestroyOldestTexture()
    {
        var oldestEntry = mPooledTextures.Where(pooledTexture => !pooledTexture.inUse)
                .MinBy(pooledTexture => pooledTexture.lastAccess)
            ?? throw new InvalidOperationException("Trying to destroy a render target in use.");
        mPooledTextures.Remove(oldestEntry);
        oldestEntry.renderTexture.Dispose();
    }

    /// <returns>False if the texture doesn't belong to this pool. The caller then has to dispose of it.</returns>
    public bool ReleaseTarget(RenderTexture texture)
    {
        if (mPooledTextures.Find(pooledTexture => pooledTexture.renderTexture == texture) is not { } entry)
            return false;
        entry.inUse = false;
        entry.lastAccess = Clock.RealTime;
        return true;
    }

    public void DestroyAllRenderTextures()
    {
        foreach (var pooledTexture in mPooledTextures) pooledTexture.renderTexture.Dispose();
        mPooledTextures.Clear();
    }
}
