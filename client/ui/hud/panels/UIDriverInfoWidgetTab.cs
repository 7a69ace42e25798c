using System.Numerics;
using SkiaSharp;
using VLTShared;

/// <summary>Something that opens on a button and closes on a tap anywhere else.</summary>
public class UIDriverInfoWidgetTab : UIElement
{
    public Button openButton;
    public Node tabContent;
    public Button[] closeButtons = [];
    protected ICarView? mVehicle;
    private bool setCheckCloseInFrame, _checks;
    private readonly Vector2[] preAllocWorldSpaceCorners = new Vector2[4];
    private SKRect preAllocScreenRect;

    public bool isOpen => tabContent.ActiveSelf;

    protected override void OnCreate()
    {
        openButton.Clicked.Add(ShowTab);
        foreach (var button in closeButtons) button.Clicked.Add(Hide);
    }

    public virtual void Setup(ICarView vehicle, UISessionDriverWidget? owner)
    {
        mVehicle = vehicle;
        Hide();
    }

    protected override void OnActivate() => Hide();

    public virtual void ShowNotificationIcon() => openButton.SetActive(true);

    public virtual void Hide()
    {
        openButton.Interactable = true;
        tabContent.SetActive(false);
        setCheckCloseInFrame = _checks = false;
    }

    public virtual void ShowTab()
    {
        tabContent.SetActive(true);
        openButton.Interactable = false;
        setCheckCloseInFrame = true;
    }

    /// <summary>The tap that has opened it must not close it, so taps count from the next frame on.</summary>
    protected override void OnLateFrame()
    {
        if (_checks && Input.Tap is { } at) checkClose(at.X, at.Y);
        if (!setCheckCloseInFrame) return;
        (setCheckCloseInFrame, _checks) = (false, true);
    }

    protected virtual void checkClose(float x, float y)
    {
        if (!GameUtility.IsClickOnTapDetectOverlayObject(new(x, y), tabContent, ref preAllocScreenRect, preAllocWorldSpaceCorners)) Hide();
    }
}

/// <summary>What the stewards have decided about a car. It stays until it is closed.</summary>
public class UIPenaltyMessage : UIDriverInfoWidgetTab
{
    public Label messageText, headerText;
    public Button closeButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 60;
        ui.Press(out openButton, sign => sign.Icon("flag", 22, Ink.Bad).Middle(22, 22), ButtonKind.Icon).At(0, 12, 48, 48);
        ui.Box(message =>
        {
            message.Put<Graphic>("Colour", out var field).AlongLeft(52);
            field.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Bad, Theme.Corner);
            message.Icon("flag", 22, Ink.OnBone).At(15, 19, 22, 22);
            message.Name(out headerText, Texts.PenaltyDriveThrough).Along(22, 9, 64, 52);
            message.Small(out messageText, Texts.PenaltyDriveThroughInfo).Along(18, 32, 64, 52);
            message.IconButton(out closeButton, "close", 32, ButtonKind.Bare).Right(8, 14, 32, 32);
        }).On(Surface.Panel).As(out tabContent);
        openButton.SetActive(false);
    }

    protected override void OnCreate()
    {
        base.OnCreate();
        closeButton.Clicked.Add(Hide);
    }

    public override void Hide()
    {
        openButton.SetActive(false);
        base.Hide();
        Node.GetOrAdd<LayoutElement>().IgnoreLayout = true;
    }

    public override void ShowTab()
    {
        base.ShowTab();
        Node.GetOrAdd<LayoutElement>().IgnoreLayout = false;
        UIGame.Current.PlaySound("radioMessage");
    }

    protected override void checkClose(float x, float y) { }
}

/// <summary>Mirrors a car's driving style and engine mode behind a button; it gives no orders.</summary>
public class UIDriverInfoDrivingStyleEngineMode : UIDriverInfoWidgetTab
{
    private static readonly DrivingStyle[] Styles = [DrivingStyle.Conserve, DrivingStyle.Neutral, DrivingStyle.Attack];
    private static readonly EngineMode[] Modes = [EngineMode.Low, EngineMode.Medium, EngineMode.Overtake];

    public UIDrivingStyleIcon drivingStyeIcon;
    public UIEngineModeIcon engineModeIcon;
    public Toggle[] drivingStyleToggles = new Toggle[Styles.Length], engineModeToggles = new Toggle[Modes.Length];

    protected override void Layout(Ui ui)
    {
        ui.Press(out openButton, face =>
        {
            face.Add(out drivingStyeIcon).At(12, 12, 24, 24);
            face.Add(out engineModeIcon).At(44, 12, 24, 24);
        }, ButtonKind.Icon).At(0, 0, 80, 48);
        ui.Column(rows =>
        {
            rows.Row(row =>
            {
                for (var i = 0; i < Styles.Length; i++) Choice(row, out drivingStyleToggles[i], SimLocalisation.GetDrivingStyleID(Styles[i]));
                row.Node.Add<ToggleGroup>();
                Ui.JoinGroup(row.Node);
            }).Tall(40);
            rows.Row(row =>
            {
                for (var i = 0; i < Modes.Length; i++) Choice(row, out engineModeToggles[i], SimLocalisation.GetEningeModeID(Modes[i]));
                row.Node.Add<ToggleGroup>();
                Ui.JoinGroup(row.Node);
            }).Tall(40);
        }).Pad(8).On(Surface.Panel).At(0, 56, 300, 104).As(out tabContent);
    }

    private static void Choice(Ui row, out Toggle toggle, string name) =>
        row.Choice(out toggle, ChoiceFace.Form.Row, face => face.Text(out _, name, Cut.NameS, align: Align.Centre).Fill(4, 0, 4).Shrinks(10)).Tall(40).Grow();

    public override void Setup(ICarView vehicle, UISessionDriverWidget? owner)
    {
        base.Setup(vehicle, owner);
        for (var i = 0; i < Styles.Length; i++)
        {
            var style = Styles[i];
            drivingStyleToggles[i].Changed.RemoveAll();
            drivingStyleToggles[i].SetQuietly(vehicle.DrivingStyle == style);
            drivingStyleToggles[i].Changed.Add(on => { if (on) SetIcon(style); });
        }
        for (var i = 0; i < Modes.Length; i++)
        {
            var mode = Modes[i];
            engineModeToggles[i].Changed.RemoveAll();
            engineModeToggles[i].SetQuietly(vehicle.EngineMode == mode);
            engineModeToggles[i].Changed.Add(on => { if (on) SetIcon(mode); });
        }
        SetIcon(vehicle.DrivingStyle);
        SetIcon(vehicle.EngineMode);
    }

    public void SetIcon(DrivingStyle style) => drivingStyeIcon.SetupIcon(style);
    public void SetIcon(EngineMode mode) => engineModeIcon.SetupIconLarge(mode);
}
