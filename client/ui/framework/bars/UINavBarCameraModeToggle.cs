/*
 * Switches the session camera between locking on to a car and a static view, with a slider that is
 * 1 for the static view. A click redirects the camera and starts a timer, during which OnFrame
 * blends the slider towards its target. Once the timer has run out, OnFrame copies the state from
 * the camera instead, so changes made elsewhere show up too.
 */
using SkiaSharp;

/// <summary>
/// A toggle between the camera that follows a car and the one that shows the
/// whole track. The line at its bottom shows how far away the camera is.
/// </summary>
public sealed class UINavBarCameraModeToggle : UIElement
{
    public const float TRANSIION_DURATION = 1;

    public Slider slider;
    public Button button;
    public Node topDownObject, carFollowObject;
    public bool carFollow;
    /// <summary>
    /// Above 0, a transition is running and the button is locked.
    /// </summary>
    private float transitionTimer, previousSliderNormalizedPosition;

    private static SessionCameraController? cameraController => SessionHUD.Camera;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(48, 48);
        ui.IconButton(out button, "camera").Fill();
        ui.Icon("pin", 12).Right(4, 4, 12, 12).GetNode(out topDownObject);
        ui.Icon("helmet", 12).Right(4, 4, 12, 12).GetNode(out carFollowObject);
        ui.Put("Slider", out slider).AlongBottom(3, 5, 8, 8);
        slider.Node.Add<CameraDistanceBar>().CatchesTouches = false;
    }

    protected override void OnCreate() => button.Clicked.AddPermanent(OnClick);

    protected override void OnActivate()
    {
        // Also true when there is no camera.
        carFollow = cameraController is not { type: SessionCameraController.Behaviour.Static };
        button.Interactable = true;
        transitionTimer = 0;
        slider.NormalizedValue = carFollow ? 0 : 1;
    }

    /// <summary>
    /// Read anew in each frame, so the blend ends at the current follow distance without a jump.
    /// </summary>
    private float TargetSliderValue => carFollow ? SessionHUD.GetNormalizedSliderValue() : 1;

    public void OnClick()
    {
        if (cameraController is not { } camera) return;
        button.Interactable = false;
        transitionTimer = TRANSIION_DURATION;
        // Any behaviour other than CarLock switches to CarLock.
        carFollow = camera.type != SessionCameraController.Behaviour.CarLock;
        previousSliderNormalizedPosition = slider.NormalizedValue;
        camera.SetBehaviour(
            carFollow ? SessionCameraController.Behaviour.CarLock : SessionCameraController.Behaviour.Static, true,
            TRANSIION_DURATION * 2);
        AudioManager.instance.cameraTransition.Play();
    }

    protected override void OnFrame()
    {
        if (transitionTimer > 0)
        {
            transitionTimer -= Clock.CappedDelta;
            // With .25 left, progress is .75. The last step can take the timer below 0, hence the
            // clamp.
            var progress = Math.Clamp(1 - transitionTimer / TRANSIION_DURATION, 0, 1);
            slider.NormalizedValue = float.Lerp(previousSliderNormalizedPosition, TargetSliderValue, progress);
            if (transitionTimer <= 0) button.Interactable = true;
        }
        else if (cameraController is { } camera)
        {
            carFollow = camera.type == SessionCameraController.Behaviour.CarLock;
            GameUtility.SetNormalizedSliderAmountIfDifferent(slider, TargetSliderValue);
        }
        topDownObject.SetActive(!carFollow);
        carFollowObject.SetActive(carFollow);
    }

    private sealed class CameraDistanceBar : UIControlGraphic
    {
        /// <summary>
        /// Layout adds this graphic to the slider's own node, where Get finds the slider.
        /// </summary>
        protected override void Draw(SKCanvas canvas, SKRect rect) =>
            ValueBarArt.Paint(canvas, rect, Get<Slider>()!.NormalizedValue, Theme.Bone);
    }
}
