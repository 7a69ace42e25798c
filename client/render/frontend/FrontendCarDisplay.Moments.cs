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

    private float _carLightSweepProgress = 1, _secondsSinceReveal = float.MaxValue;
    private Texture? _previousLiveryTexture;
    private LiveryPropertiesEntry? _nextLivery;
    private float _fullTurnSeconds;
    private Action? _onLiveryChange;
    private bool _isRotatingForLiveryChange;

    // The reveal camera starts low at the front wheel, and ends where the scene's camera circles the car.
    private const float revealCameraMoveSeconds = 2.4f;
    private static readonly Vector3 RevealCameraStartPosition = new(-2.5f, .42f, 4.1f),
        RevealCameraStartRotation = new(2, 146, 0);
    private FrontendRailCamera _revealRailCamera = null!;
    private float _secondsSinceCameraMoveStart;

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
        _revealRailCamera = node.Add<FrontendRailCamera>();
    }

    private void StartRevealCameraMove()
    {
        _secondsSinceCameraMoveStart = 0;
        _revealRailCamera.start = RevealCameraStartPosition;
        _revealRailCamera.startRotation = RevealCameraStartRotation;
        sceneCamera.Get<Camera>()!.Enabled = false;
        _revealRailCamera.Node.SetActive(true);
        UpdateRevealCameraMove();
    }

    /// <summary>
    /// Moves the reveal camera along its path. The path ends at the position
    /// of the scene's normal camera, which then shows the car instead.
    /// </summary>
    private void UpdateRevealCameraMove()
    {
        var endTransform = sceneCamera.Node.Transform;
        _revealRailCamera.end = endTransform.Position;
        _revealRailCamera.endRotation = endTransform.LocalEulerAngles;
        var t = Math.Min(1, _secondsSinceCameraMoveStart / revealCameraMoveSeconds);
        _revealRailCamera.progress = t * t * (3 - 2 * t);
        revealCamera.FocusPoint = sceneCamera.targetOffset;
        if (t >= 1) EndRevealCameraMove();
    }

    private void EndRevealCameraMove()
    {
        _revealRailCamera.Node.SetActive(false);
        sceneCamera.Get<Camera>()!.Enabled = true;
    }

    /// <summary>
    /// Reveals the car from the dark: a band of light runs over it,
    /// then all lamps come on while it turns towards the camera.
    /// </summary>
    public void RevealFromDark()
    {
        _secondsSinceReveal = 0;
        SweepLightOverCar();
        (mSelectedScreenCamera ?? sceneCamera).TurnBy(-70, secondsInDarkBeforeReveal + revealBrightenSeconds + 0.5f);
    }

    /// <summary>Lets a band of light run over the car, from nose to tail.</summary>
    public void SweepLightOverCar()
    {
        _carLightSweepProgress = 0;
        _previousLiveryTexture = null;
    }

    /// <summary>
    /// Changes the livery that is shown, as soon as it has been painted in the
    /// background. If the car body stays the same, a band of light runs over the car
    /// and reveals the new paint. Otherwise, the new car appears out of the dark.
    /// </summary>
    public void ChangeLivery(LiveryPropertiesEntry livery)
    {
        _nextLivery = livery == customizedCar.livery ? null : livery;
        ChangeLiveryWhenTextureReady();
    }

    /// <summary>
    /// Turns the car round once and changes its livery halfway. The turn is fastest then, which hides the change.
    /// </summary>
    public void RotateCarAndChangeLivery(LiveryPropertiesEntry livery, float seconds, Action onLiveryChange)
    {
        _nextLivery = livery;
        _fullTurnSeconds = seconds;
        _onLiveryChange = onLiveryChange;
        ChangeLiveryWhenTextureReady();
    }

    private void ChangeLiveryWhenTextureReady()
    {
        if (_nextLivery is not { } livery || (mIsSceneShown && !customizedCar.IsReady(livery))) return;
        if (_onLiveryChange is { } change)
        {
            var orbitCamera = mSelectedScreenCamera ?? sceneCamera;
            // If the car is still turning round for an earlier effect, wait until it has stopped.
            if (!_isRotatingForLiveryChange && orbitCamera.turnProgress < 1) return;
            if (!_isRotatingForLiveryChange) orbitCamera.TurnBy(360, _fullTurnSeconds);
            _isRotatingForLiveryChange = orbitCamera.turnProgress < .5f;
            if (_isRotatingForLiveryChange) return;
            _nextLivery = null;
            _onLiveryChange = null;
            customizedCar.SetLivery(livery, true);
            change();
            return;
        }
        _nextLivery = null;
        var body = customizedCar.body;
        var picture = customizedCar.picture;
        customizedCar.SetLivery(livery, true);
        if (body == null || !mIsSceneShown) return;
        if (customizedCar.body != body)
            RevealFromDark();
        else
        {
            _carLightSweepProgress = 0;
            _previousLiveryTexture = picture;
        }
    }

    private void EndVisualEffects()
    {
        _carLightSweepProgress = 1;
        _secondsSinceReveal = float.MaxValue;
        _previousLiveryTexture = null;
        _nextLivery = null;
        _onLiveryChange = null;
        _isRotatingForLiveryChange = false;
        EndRevealCameraMove();
        UpdateCarLightSweep();
    }

    private void UpdateVisualEffects()
    {
        ChangeLiveryWhenTextureReady();
        if (_secondsSinceReveal < secondsInDarkBeforeReveal + revealBrightenSeconds)
            _secondsSinceReveal += Clock.CappedDelta;
        if (_revealRailCamera.Node.IsSelfActive)
        {
            _secondsSinceCameraMoveStart += Clock.CappedDelta;
            UpdateRevealCameraMove();
        }
        if (_carLightSweepProgress >= 1) return;
        _carLightSweepProgress = Math.Min(1, _carLightSweepProgress + Clock.CappedDelta / lightSweepSeconds);
        if (_carLightSweepProgress >= 1) _previousLiveryTexture = null;
        UpdateCarLightSweep();
    }

    private void UpdateCarLightSweep() => customizedCar.ShowLightSweepTransition(_previousLiveryTexture,
        float.Lerp(lightSweepStartPosition, lightSweepEndPosition,
            _carLightSweepProgress * _carLightSweepProgress * (3 - 2 * _carLightSweepProgress)),
        _carLightSweepProgress < 1 ? lightSweepBrightness : 0);

    /// <summary>The brightness of the room, from almost 0 (dark) to 1 (fully lit).</summary>
    private float GetRoomBrightness()
    {
        var on = Math.Clamp((_secondsSinceReveal - secondsInDarkBeforeReveal) / revealBrightenSeconds, 0, 1);
        return float.Lerp(minRoomBrightness, 1, on * on * (3 - 2 * on));
    }
}
