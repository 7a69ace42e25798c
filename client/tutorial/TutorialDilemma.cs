/// <summary>
/// A driver's question in a guided race: he asks for fresh tyres, and everything
/// except the button for a pit stop is darkened. The button works as usual.
/// </summary>
public class TutorialDilemma : UIElement
{
    public enum SessionDilemma { Driver2TyresLow, Driver1TyresAt0, Driver2TyresAt0, Count }

    private const float Width = 492, Height = 120, Person = 116, Away = 26, Edge = 16;

    public SessionDilemma dilemmaType;
    public DilemmaButtonMask buttonMask;
    public DilemmaMask highlightMask;
    public UICharacterPortrait characterPortrait;
    public UISessionTyreInfoWidget tyreInfoWidget;
    private Label _name = null!, _words = null!;
    private Node _panel = null!;

    public int TimesShown { get; private set; }
    public bool IsEnabled() => Node.ActiveSelf;

    /// <summary>The index of the driver's car, 0 or 1.</summary>
    private int Car => dilemmaType == SessionDilemma.Driver1TyresAt0 ? 0 : 1;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Fill();
        ui.Put<Graphic>("Blocker", out var blocker).Fill();
        blocker.Painter = static (_, _) => { };
        ui.Add(out buttonMask).Hidden();
        ui.Add(out highlightMask).Hidden();
        ui.Box(panel =>
        {
            panel.Put<SurfaceGraphic>("Surface", out var surface).Fill();
            surface.Kind = Surface.Dialog;
            panel.Box(frame => frame.Add(out characterPortrait).BottomLeft(0, 0, Person, Person)).Clipped(Theme.PanelCorner).AlongLeft(Person);
            characterPortrait.body.picture.Crop = Crop.Bust;
            panel.Text(out _name, "", TextStyles.NameS).At(Person + 14, 16, 230, 18);
            panel.Text(out _words, "", TextStyles.Text).At(Person + 14, 40, 240, 72);
            panel.Add(out tyreInfoWidget).Right(16, 32, 95, 52);
        }, "Panel").As(out _panel);
        (_words.Wrap, _words.Vertical, _name.Plain) = (true, Align.Start, true);
        buttonMask.Pressed = OnTutorialDilemmaCompleted;
    }

    public void Show(ICarView inVehicle)
    {
        var console = $"{nameof(SessionHUD)}.sessionDriverWidgets[{Car}]";
        TutorialControls.Mark(dilemmaType, $"{console}.driverActions.pitStrategyButton", $"{console}.sessionTyreInfo");
        if (!buttonMask.TrySetupTarget((int)dilemmaType) || !buttonMask.IsTargetAvailable()) return;
        TimesShown++;
        SetActive(true);
        if (Game.instance.player.team.GetCar(Car).driver is { } driver)
        {
            characterPortrait.body.picture.Look = DriverFaces.Of(driver).Portrait;
            _name.Text = driver.name;
        }
        _words.SetLocalisedText(dilemmaType == SessionDilemma.Driver2TyresLow ? Texts.TutorialTyresLow : Texts.TutorialTyresGone);
        tyreInfoWidget.Setup(inVehicle);
        buttonMask.Show();
        if (highlightMask.TrySetupTarget((int)dilemmaType)) highlightMask.Show();
        else highlightMask.Hide();
        Place();
    }

    protected override void OnLateFrame() => Place();

    private void Place()
    {
        var bounds = buttonMask.highlightImage.Place();
        _panel.Rect.TopLeft(Math.Clamp(bounds.MidX - Width / 2, Edge, Node.Rect.Size.X - Width - Edge), bounds.Top - Away - Height, Width, Height);
    }

    public void OnTutorialDilemmaCompleted()
    {
        buttonMask.InvokeScreenButtons();
        SetActive(false);
    }
}

/// <summary>
/// Marks the control that a driver's question is about. It gets a frame, while
/// the button to press is marked by <see cref="DilemmaButtonMaskTarget"/>.
/// </summary>
public sealed class DilemmaMaskTarget : TutorialMaskTarget;

public sealed class DilemmaMask : TutorialMask
{
    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        (highlightImage.Darkens, highlightImage.CatchesTouches) = (false, false);
    }

    protected override bool Fits(TutorialMaskTarget marker) => marker is DilemmaMaskTarget;
}

/// <summary>Marks the button that the player should press after a driver's question.</summary>
public sealed class DilemmaButtonMaskTarget : TutorialButtonMaskTarget;

public sealed class DilemmaButtonMask : TutorialButtonMask
{
    protected override bool Fits(TutorialMaskTarget marker) => marker is DilemmaButtonMaskTarget;
}
