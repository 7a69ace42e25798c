/// <summary>Switches between following a car and the view from above.</summary>
public sealed class UINavBarCameraModeToggle : UIElement
{
    public const float TRANSIION_DURATION = 1;

    public Slider slider;
    public Button button;
    public Node topDownObject, carFollowObject;
    public bool carFollow;
    private float transitionTimer, previousSliderNormalizedPosition;

    /// <summary>The race's camera: whether it follows a car, how near it is (0 to 1), and how to switch.</summary>
    public static Func<(bool Follows, float Zoom)> Camera { get => Services.Source(field); set => Services.Replace(value); } = () => (true, 0);
    public static Action<bool, float> SwitchCamera { get => Services.Source(field); set => Services.Replace(value); } = (_, _) => { };

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(48, 48);
        ui.IconButton(out button, "camera").Fill();
        ui.Icon("pin", 12).Right(4, 4, 12, 12).As(out topDownObject);
        ui.Icon("helmet", 12).Right(4, 4, 12, 12).As(out carFollowObject);
        ui.Slider(out slider).AlongFoot(6).Hidden();
    }

    protected override void OnCreate() => button.Clicked.Wire(OnClick);

    protected override void OnActivate()
    {
        if (!UIGame.Current.IsActive) return;
        carFollow = Camera().Follows;
        button.Interactable = true;
        transitionTimer = 0;
        slider.Normalized = carFollow ? 0 : 1;
    }

    private float Place => carFollow ? Camera().Zoom : 1;

    public void OnClick()
    {
        button.Interactable = false;
        transitionTimer = TRANSIION_DURATION;
        carFollow = !Camera().Follows;
        previousSliderNormalizedPosition = slider.Normalized;
        SwitchCamera(carFollow, TRANSIION_DURATION * 2);
    }

    protected override void OnFrame()
    {
        if (transitionTimer > 0)
        {
            transitionTimer -= Clock.SmoothDelta;
            var way = Math.Clamp(1 - transitionTimer / TRANSIION_DURATION, 0, 1);
            slider.Normalized = previousSliderNormalizedPosition + (Place - previousSliderNormalizedPosition) * way;
            if (transitionTimer <= 0) button.Interactable = true;
        }
        else
        {
            carFollow = Camera().Follows;
            GameUtility.SetNormalizedSliderAmountIfDifferent(slider, Place);
        }
        topDownObject.SetActive(!carFollow);
        carFollowObject.SetActive(carFollow);
    }
}
