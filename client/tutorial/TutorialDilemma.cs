/// <summary>
/// A driver's question in a tutorial race: he asks for fresh tyres, and everything
/// except the button for a pit stop is darkened. The button works as usual.
/// </summary>
public class TutorialDilemma : UIElement
{
    /// <summary>
    /// The number of each value doubles as the tutorialId of its mask targets, so Mark and
    /// TrySetupTarget must be given the same value.
    /// </summary>
    public enum SessionDilemma { Driver2TyresLow, Driver1TyresAt0, Driver2TyresAt0, Count }

    private const float Width = 492, Height = 120, Person = 116, GapToButton = 26, PageMargin = 16;

    /// <summary>
    /// Must be set before Show, which derives the car, the question and the target ID from it.
    /// </summary>
    public SessionDilemma dilemmaType;
    public DilemmaButtonMask buttonMask;
    public DilemmaMask highlightMask;
    public UICharacterPortrait characterPortrait;
    public UISessionTyreInfoWidget tyreInfoWidget;
    private Label _driverName = null!, _questionText = null!;
    private Node _panel = null!;

    /// <summary>
    /// Counts only the calls of Show that found an available button.
    /// </summary>
    public int TimesShown { get; private set; }
    public bool IsEnabled() => Node.IsSelfActive;

    /// <summary>The index of the driver's car, 0 or 1.</summary>
    private int Car => dilemmaType == SessionDilemma.Driver1TyresAt0 ? 0 : 1;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        // Fills the page but paints nothing, because its painter is empty.
        ui.Put<Graphic>("Blocker", out var blocker).Fill();
        blocker.Painter = static (_, _) => { };
        ui.Add(out buttonMask).Hidden();
        ui.Add(out highlightMask).Hidden();
        ui.Box(panel =>
        {
            panel.Put<UIElementBackground>("Surface", out var panelSurface).Fill();
            panelSurface.Kind = Surface.Dialog;
            panel.Box(frame => frame.Add(out characterPortrait).BottomLeft(0, 0, Person, Person))
                .Clipped(Theme.PanelCornerRadius).AlongLeft(Person);
            characterPortrait.body.picture.Crop = Crop.FullWidthBust;
            panel.Text(out _driverName, "", TextStyles.NameSmall).At(Person + 14, 16, 230, 18);
            panel.Text(out _questionText, "", TextStyles.Text).At(Person + 14, 40, 240, 72);
            panel.Add(out tyreInfoWidget).Right(16, 32, 95, 52);
        }, "Panel").GetNode(out _panel);
        _questionText.Wrap = true;
        _questionText.Vertical = Align.Start;
        _driverName.IsPlainText = true;
        buttonMask.OnPressed = OnTutorialDilemmaCompleted;
    }

    public void Show(ICarView inVehicle)
    {
        // Gives "SessionHUD.sessionDriverWidgets[0]" for Driver1TyresAt0 and index 1 for the other
        // two questions.
        var carPanelPath = $"{nameof(SessionHUD)}.sessionDriverWidgets[{Car}]";
        // Has to come before TrySetupTarget, since this is what puts the targets on the controls.
        TutorialControlFinder.Mark(dilemmaType, $"{carPanelPath}.driverActions.pitStrategyButton",
            $"{carPanelPath}.sessionTyreInfo");
        // Without a button to press, the player couldn't answer, so the question isn't opened or
        // counted, and a later call can try again.
        if (!buttonMask.TrySetupTarget((int)dilemmaType) || !buttonMask.IsTargetAvailable()) return;
        TimesShown++;
        SetActive(true);
        if (Game.instance.player.team.GetCar(Car).driver is { } driver)
        {
            characterPortrait.body.picture.Look = DriverCardFactory.CreateCardData(driver).Portrait;
            _driverName.Text = driver.name;
        }
        _questionText.SetLocalisedText(dilemmaType == SessionDilemma.Driver2TyresLow
            ? Texts.TutorialTyresLow
            : Texts.TutorialTyresGone);
        tyreInfoWidget.Setup(inVehicle);
        buttonMask.Show();
        // The frame around the tyre display is optional: if its target is missing, the mask is
        // hidden and the question still appears.
        if (highlightMask.TrySetupTarget((int)dilemmaType))
            highlightMask.Show();
        else
            highlightMask.Hide();
        LayoutPanel();
    }

    /// <summary>
    /// Follows the button in each frame, as its place on the page can change while the question is
    /// open.
    /// </summary>
    protected override void OnLateFrame() => LayoutPanel();

    private void LayoutPanel()
    {
        // Centres the panel above the button and keeps it inside the margins. On a page 1280 wide,
        // a button centred at 1200 asks for a left edge of 954, which is clamped to 772; a button
        // top of 600 puts the panel's top at 454. The page must be at least 524 wide, because
        // Math.Clamp throws when the upper limit is below the lower one.
        var bounds = buttonMask.highlightImage.GetTargetBounds();
        _panel.Rect.PlaceTopLeft(Math.Clamp(bounds.MidX - Width / 2, PageMargin, Node.Rect.Size.X - Width - PageMargin),
            bounds.Top - GapToButton - Height, Width, Height);
    }

    public void OnTutorialDilemmaCompleted()
    {
        // The mask received the press, so it is passed on here to the button or toggle that
        // SetButtonToPress stored in the target.
        buttonMask.InvokeScreenButtons();
        SetActive(false);
    }
}

/// <summary>
/// Marks the control that a driver's question is about, so that it gets a frame.
/// The button to press is marked by <see cref="DilemmaButtonMaskTarget"/>.
/// </summary>
public sealed class DilemmaMaskTarget : TutorialMaskTarget;

public sealed class DilemmaMask : TutorialMask
{
    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        // Both masks are up together. This one only adds a frame, so that darkening the page and
        // catching touches stay with the button mask.
        highlightImage.ShouldDarkenPage = false;
        highlightImage.CatchesTouches = false;
    }

    protected override bool CanHighlightTarget(TutorialMaskTarget target) => target is DilemmaMaskTarget;
}

/// <summary>Marks the button that the player should press after a driver's question.</summary>
public sealed class DilemmaButtonMaskTarget : TutorialButtonMaskTarget;

public sealed class DilemmaButtonMask : TutorialButtonMask
{
    /// <summary>
    /// Both targets of a question carry the same ID, for example 1 for Driver1TyresAt0, so only
    /// this type check stops the button mask from choosing the framed tyre display.
    /// </summary>
    protected override bool CanHighlightTarget(TutorialMaskTarget target) => target is DilemmaButtonMaskTarget;
}
