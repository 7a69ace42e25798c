/// <summary>Switches between following a car and the view from above.</summary>
public sealed class UINavBarCameraModeToggle : UIElement
{
    public const float TRANSIION_DURATION = 1;

    public Slider slider;
    public Button button;
    public Node topDownObject, carFollowObject;
    /// <summary>
    /// The mode that the icons show. A press sets it at once; outside a move it is read from the
    /// camera in each frame.
    /// </summary>
    public bool carFollow;
    /// <summary>
    /// The time left of the slider's move after a press, and the position from which that move
    /// began.
    /// </summary>
    private float transitionTimer, previousSliderNormalizedPosition;

    /// <summary>The race's camera: whether it follows a car, how near it is (0 to 1), and how to switch.</summary>
    public static Func<(bool Follows, float Zoom)> Camera { get; set; } = () => (true, 0);
    public static Action<bool, float> SwitchCamera { get; set; } = (_, _) => { };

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
        // Ends a move that was still under way when the node was hidden, so that the button can be
        // used at once.
        button.Interactable = true;
        transitionTimer = 0;
        // Only a start value: with the timer at 0, the next frame brings the slider to Place.
        slider.Normalized = carFollow ? 0 : 1;
    }

    /// <summary>
    /// Where the slider belongs: at the camera's zoom while a car is followed, and at 1 in the view
    /// from above.
    /// </summary>
    private float Place => carFollow ? Camera().Zoom : 1;

    public void OnClick()
    {
        // Blocks further presses until OnFrame has run the timer down, so that a move isn't
        // reversed halfway.
        button.Interactable = false;
        transitionTimer = TRANSIION_DURATION;
        carFollow = !Camera().Follows;
        previousSliderNormalizedPosition = slider.Normalized;
        // The camera is given 2, while the slider's move and the block on the button end after 1.
        SwitchCamera(carFollow, TRANSIION_DURATION * 2);
    }

    protected override void OnFrame()
    {
        // During a move the camera's mode isn't read, so the icons keep the mode that was pressed,
        // whatever the camera still reports.
        if (transitionTimer > 0)
        {
            transitionTimer -= Clock.SmoothDelta;
            // The share of the move that is done. With 0.25 left of 1 it is 0.75, so a slider on
            // its way from 0.2 to 1 stands at 0.2 + 0.8 * 0.75 = 0.8. The last frame usually takes
            // the timer below 0; the clamp then makes the slider end exactly at Place.
            var way = Math.Clamp(1 - transitionTimer / TRANSIION_DURATION, 0, 1);
            slider.Normalized = previousSliderNormalizedPosition + (Place - previousSliderNormalizedPosition) * way;
            if (transitionTimer <= 0) button.Interactable = true;
        }
        else
        {
            // Also picks up a change of mode that didn't come from this button.
            carFollow = Camera().Follows;
            GameUtility.SetNormalizedSliderAmountIfDifferent(slider, Place);
        }
        topDownObject.SetActive(!carFollow);
        carFollowObject.SetActive(carFollow);
    }
}

/// <summary>Follows the player's other car.</summary>
public sealed class UINavBarToggleDriverButton : UIElement
{
    public Button button;
    public Node[] activeDriverIcon;

    /// <summary>Which of the player's cars the camera looks at, and how to look at another.</summary>
    public static Func<int> Followed { get; set; } = () => 0;
    public static Action<int> Follow { get; set; } = _ => { };

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(48, 48);
        ui.IconButton(out button, "swap").Fill();
        activeDriverIcon = new Node[2];
        // Both numbers lie at the same place, so they would overlap if they were visible together.
        for (var i = 0; i < 2; i++) ui.Text(out _, $"{i + 1}", Cut.NameS, align: Align.End).Right(5, 3, 12, 14).As(out activeDriverIcon[i]);
    }

    protected override void OnCreate() => button.Clicked.Wire(OnButton);
    /// <summary>
    /// The number is refreshed here and after a press, not in each frame.
    /// </summary>
    protected override void OnActivate() => UpdateIcons();

    /// <summary>
    /// Any index but 0 counts as the second car.
    /// </summary>
    private void UpdateIcons() => GameUtility.SetActive(activeDriverIcon, true, Followed() == 0 ? 0 : 1);

    public void OnButton()
    {
        Follow(Followed() == 0 ? 1 : 0);
        // Asks Followed again instead of assuming success, so the number shows the car that Follow
        // really led to.
        UpdateIcons();
    }
}

/// <summary>How wet the track is, as a bar.</summary>
public sealed class UINavBarTrackWater : UIElement
{
    public Slider mWaterSlider;

    /// <summary>The race's weather: rain, cloud and water on the track, each 0 to 1; none without a race.</summary>
    public static Func<(float Rain, float Cloud, float Water, string CloudName)?> Weather { get; set; } = () => null;

    protected override void Layout(Ui ui) => ui.Slider(out mWaterSlider).Fill();

    protected override void OnFrame()
    {
        // Without a race the slider keeps its last value.
        if (Weather() is { } weather) GameUtility.SetSliderAmountIfDifferent(mWaterSlider, weather.Water);
    }
}

/// <summary>The sky over a race in a sign and a word.</summary>
public sealed class UINavBarSessionWeather : UIElement
{
    public Icon weatherIcon;
    public Label weatherTypeLabel;
    public Slider waterSlider;

    protected override void Layout(Ui ui)
    {
        ui.Row(row =>
        {
            row.Icon(out weatherIcon, "sun", 22);
            row.Name(out weatherTypeLabel).Grow();
        }).Fill(12, 0, 12);
        ui.Slider(out waterSlider).AlongFoot(4).Hidden();
    }

    protected override void OnFrame()
    {
        if (UINavBarTrackWater.Weather() is not { } weather) return;
        // The first test that holds wins, so the order matters: rain of 0.7 gives the storm, 0.3
        // the rain, and 0.02 with cloud of 0.5 the cloud.
        weatherIcon.Name = weather.Rain > .6f ? "storm" : weather.Rain > .05f ? "rain" : weather.Cloud > .35f ? "cloud" : "sun";
        // The word comes from the race and not from the limits above, so a change to them affects
        // only the sign.
        weatherTypeLabel.Text = weather.CloudName;
        GameUtility.SetSliderAmountIfDifferent(waterSlider, weather.Water);
    }
}

/// <summary>Opens the menu of the game.</summary>
public sealed class UINavBarMenuButton : Component
{
    public Button? button;
    public Node? target, replayKitActive;
    public bool disableTargetOnAwake;

    protected override void OnCreate()
    {
        // A button that was assigned beforehand is kept; otherwise the one on this node is used.
        button ??= Get<Button>();
        if (disableTargetOnAwake) GameUtility.SetActive(target, false);
        button?.Clicked.Wire(() => GameUtility.SetActive(target, true));
        GameUtility.SetActive(replayKitActive, false);
    }
}

/// <summary>Things that are not offered here: they hide themselves.</summary>
public class UINavBarReplayKitButton : Component
{
    /// <summary>
    /// Runs at each activation, so showing the node from elsewhere only makes it hide itself again.
    /// </summary>
    protected override void OnActivate() => Node.SetActive(false);
}

public sealed class UIReplayKit : UINavBarReplayKitButton;

// Places of the race bar that are only laid out.
public sealed class UINavBarRaceInfo : Component { public Label? lapsLabel; public Node? lapContainer, flagContainer; }
public sealed class UINavBarSessionType : Component { public FlagSession? circuitFlag; public Label? locationName, sessionTypeLabel; }
public sealed class UINavBarCalendarButton : Component { public Label? trackName, rainChance; public UITyreIcon? tyreIcon1, tyreIcon2, tyreIcon3; public Image? traitIcon; }
