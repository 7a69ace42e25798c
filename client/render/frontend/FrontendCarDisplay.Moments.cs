using System.Numerics;
using Career;

/// <summary>
/// This part of the class shows the car with effects: it comes out of the dark, turns round, or changes its livery
/// while a band of light runs over it. Several effects may run at the same time. All of them end when the page closes.
/// </summary>
public sealed partial class FrontendCarDisplay
{
    // A band of light runs over the car, from in front of its nose to behind its tail. Both
    // positions are in metres from the middle of the car; negative ones are behind it.
    private const float lightSweepStartPosition = 4.2f,
        lightSweepEndPosition = -4.6f,
        lightSweepSeconds = 0.95f,
        lightSweepBrightness = 0.85f;
    private const float minRoomBrightness = 0.035f, secondsInDarkBeforeReveal = 0.7f, revealBrightenSeconds = 0.9f;

    private float mCarLightSweepProgress = 1, mSecondsSinceReveal = float.MaxValue;
    private Texture? mPreviousLiveryTexture;
    private LiveryPropertiesEntry? mNextLivery;
    private float mFullTurnSeconds;
    private Action? mOnLiveryChange;
    private bool mIsRotatingForLiveryChange;

    // The reveal camera starts low at the front wheel, and ends where the scene's camera circles the car.
    private const float revealCameraMoveSeconds = 2.4f;
    private static readonly Vector3 RevealCameraStartPosition = new(-2.5f, .42f, 4.1f),
        RevealCameraStartRotation = new(2, 146, 0);
    private FrontendRailCamera mRevealRailCamera = null!;
    private float mSecondsSinceCameraMoveStart;

    /// <summary>The camera that is used when the player sees his car for the first time.</summary>
    public Camera revealCamera = null!;

    private void CreateRevealCamera()
    {
        var node = new Node("RevealCamera", Node, active: false);
        var normalCamera = sceneCamera.Get<Camera>()!;
        revealCamera = node.Add<Camera>();
        revealCamera.FieldOfView = normalCamera.FieldOfView;
        revealCamera.Atmosphere = normalCamera.Atmosphere;
        revealCamera.Order = normalCamera.Order;
        revealCamera.AntialiasedObjectBounds = normalCamera.AntialiasedObjectBounds;
        mRevealRailCamera = node.Add<FrontendRailCamera>();
    }

    private void StartRevealCameraMove()
    {
        mSecondsSinceCameraMoveStart = 0;
        mRevealRailCamera.start = RevealCameraStartPosition;
        mRevealRailCamera.startRotation = RevealCameraStartRotation;
        sceneCamera.Get<Camera>()!.Enabled = false;
        mRevealRailCamera.Node.SetActive(true);
        UpdateRevealCameraMove();
    }

    /// <summary>
    /// Moves the reveal camera along its path. The path ends at the position
    /// of the scene's normal camera, which then shows the car instead.
    /// </summary>
    private void UpdateRevealCameraMove()
    {
        var endTransform = sceneCamera.Node.Transform;
        mRevealRailCamera.end = endTransform.Position;
        mRevealRailCamera.endRotation = endTransform.LocalEulerAngles;
        var t = Math.Min(1, mSecondsSinceCameraMoveStart / revealCameraMoveSeconds);
        mRevealRailCamera.progress = t * t * (3 - 2 * t);
        revealCamera.FocusPoint = sceneCamera.targetOffset;
        if (t >= 1) EndRevealCameraMove();
    }

    private void EndRevealCameraMove()
    {
        mRevealRailCamera.Node.SetActive(false);
        sceneCamera.Get<Camera>()!.Enabled = true;
    }

    /// <summary>
    /// Reveals the car from the dark: a band of light runs over it,
    /// then all lamps come on while it turns towards the camera.
    /// </summary>
    public void RevealFromDark()
    {
        mSecondsSinceReveal = 0;
        SweepLightOverCar();
        (mSelectedScreenCamera ?? sceneCamera).TurnBy(-70, secondsInDarkBeforeReveal + revealBrightenSeconds + 0.5f);
    }

    /// <summary>Lets a band of light run over the car, from nose to tail.</summary>
    public void SweepLightOverCar()
    {
        mCarLightSweepProgress = 0;
        mPreviousLiveryTexture = null;
    }

    /// <summary>
    /// Changes the livery that is shown, as soon as it has been painted in the
    /// background. If the car body stays the same, a band of light runs over the car
    /// and reveals the new paint. Otherwise, the new car appears out of the dark.
    /// </summary>
    public void ChangeLivery(LiveryPropertiesEntry livery)
    {
        mNextLivery = livery == customizedCar.livery ? null : livery;
        ChangeLiveryWhenTextureReady();
    }

    /// <summary>
    /// Turns the car round once and changes its livery halfway. The turn is fastest then, which hides the change.
    /// </summary>
    public void RotateCarAndChangeLivery(LiveryPropertiesEntry livery, float seconds, Action onLiveryChange)
    {
        mNextLivery = livery;
        mFullTurnSeconds = seconds;
        mOnLiveryChange = onLiveryChange;
        ChangeLiveryWhenTextureReady();
    }

    private void ChangeLiveryWhenTextureReady()
    {
        if (mNextLivery is not { } livery || (mIsSceneShown && !customizedCar.IsReady(livery))) return;
        if (mOnLiveryChange is { } change)
        {
            var orbitCamera = mSelectedScreenCamera ?? sceneCamera;
            // If the car is still turning round for an earlier effect, wait until it has stopped.
            if (!mIsRotatingForLiveryChange && orbitCamera.turnProgress < 1) return;
            if (!mIsRotatingForLiveryChange) orbitCamera.TurnBy(360, mFullTurnSeconds);
            mIsRotatingForLiveryChange = orbitCamera.turnProgress < .5f;
            if (mIsRotatingForLiveryChange) return;
            mNextLivery = null;
            mOnLiveryChange = null;
            customizedCar.SetLivery(livery, true);
            change();
            return;
        }
        mNextLivery = null;
        var body = customizedCar.body;
        var picture = customizedCar.picture;
        customizedCar.SetLivery(livery, true);
        if (body == null || !mIsSceneShown) return;
        if (customizedCar.body != body)
            RevealFromDark();
        else
        {
            mCarLightSweepProgress = 0;
            mPreviousLiveryTexture = picture;
        }
    }

    private void EndVisualEffects()
    {
        mCarLightSweepProgress = 1;
        mSecondsSinceReveal = float.MaxValue;
        mPreviousLiveryTexture = null;
        mNextLivery = null;
        mOnLiveryChange = null;
        mIsRotatingForLiveryChange = false;
        EndRevealCameraMove();
        UpdateCarLightSweep();
    }

    private void UpdateVisualEffects()
    {
        ChangeLiveryWhenTextureReady();
        if (mSecondsSinceReveal < secondsInDarkBeforeReveal + revealBrightenSeconds)
            mSecondsSinceReveal += Clock.CappedDelta;
        if (mRevealRailCamera.Node.IsSelfActive)
        {
            mSecondsSinceCameraMoveStart += Clock.CappedDelta;
            UpdateRevealCameraMove();
        }
        if (mCarLightSweepProgress >= 1) return;
        mCarLightSweepProgress = Math.Min(1, mCarLightSweepProgress + Clock.CappedDelta / lightSweepSeconds);
        if (mCarLightSweepProgress >= 1) mPreviousLiveryTexture = null;
        UpdateCarLightSweep();
    }

    private void UpdateCarLightSweep() => customizedCar.ShowLightSweepTransition(mPreviousLiveryTexture,
        float.Lerp(lightSweepStartPosition, lightSweepEndPosition,
            mCarLightSweepProgress * mCarLightSweepProgress * (3 - 2 * mCarLightSweepProgress)),
        mCarLightSweepProgress < 1 ? lightSweepBrightness : 0);

    /// <summary>The brightness of the room, from almost 0 (dark) to 1 (fully lit).</summary>
    private float GetRoomBrightness()
    {
        var on = Math.Clamp((mSecondsSinceReveal - secondsInDarkBeforeReveal) / revealBrightenSeconds, 0, 1);
        return float.Lerp(minRoomBrightness, 1, on * on * (3 - 2 * on));
    }
}
