using Career;
using SkiaSharp;

/// <summary>The first thing that a new player sees: a car that could be his, and another one.</summary>
[NotYet("The tutorial")]
public class TutorialChooseCarScreen : UIScreen
{
    private static readonly int[] liverySelection = [39, 149], vehicleSelection = [0, 5];

    public TutorialCarChoice[] garageVehicleWidgets;
    public Label vehicleName;
    public CarStage stage;
    public Node finger;
    public Button continueButton;
    private int mCurrentOption;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<Graphic>("Shade", out var shade).Fill();
        shade.CatchesTouches = false;
        shade.Painter = static (canvas, rect) =>
        {
            var (head, foot) = (rect with { Bottom = 300 }, rect with { Top = rect.Bottom - 320 });
            canvas.Fill(head, Shapes.Down(head, Theme.Ink0.Alpha(.82f), Theme.Ink0.Alpha(0)));
            canvas.Fill(foot, Shapes.Down(foot, Theme.Ink0.Alpha(0), Theme.Ink0.Alpha(.85f)));
        };
        page.Ui.Column(head =>
        {
            head.Title("Which one is yours?");
            head.Numeral(out vehicleName).Shrinks(48);
        }, 0).At(48, 28, 760, 124);
        page.Ui.Row(row => garageVehicleWidgets = row.Many<TutorialCarChoice>(2), 16, name: "Cars").Foot(48, 32, 620, 164);
        garageVehicleWidgets[0].Node.Parent!.Add<ToggleGroup>();
        page.Ui.Main(out continueButton, "Take it to the grid").FootRight(48, 32, 300, 56);
        page.Ui.Put("Finger", out Graphic hint).FootRight(178, 96, 40, 34).As(out finger);
        hint.CatchesTouches = false;
        hint.Painter = static (canvas, rect) =>
        {
            using var arrow = Shapes.Polygon((0, 0, 2), (rect.Width, 0, 2), (rect.MidX, rect.Height, 2));
            canvas.Fill(arrow, Theme.Amber);
        };
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mCurrentOption = 0;
        for (var i = 0; i < garageVehicleWidgets.Length; i++)
            garageVehicleWidgets[i].Setup(i, CarRenderManager.instance.GetVehicle(vehicleSelection[i])!, CarRenderManager.instance.GetLivery(liverySelection[i])!, i == mCurrentOption, OnSelect);
        stage.Open(CarRenderManager.instance.GetLivery(liverySelection[mCurrentOption]));
        ShowCurrentLivery();
    }

    private void OnSelect(int choice)
    {
        mCurrentOption = choice;
        ShowCurrentLivery();
    }

    public void ShowCurrentLivery()
    {
        stage.Show(CarRenderManager.instance.GetLivery(liverySelection[mCurrentOption]));
        var vehicle = CarRenderManager.instance.GetVehicle(vehicleSelection[mCurrentOption])!;
        vehicleName.Say(vehicle.nameCVNID);
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
        foreach (var widget in garageVehicleWidgets) widget.carRender.Release();
    }
}

/// <summary>One of the first two cars.</summary>
public class TutorialCarChoice : UIElement
{
    public Toggle toggle;
    public CarViewImage carRender;
    public Label vehicleNameLbl, kind;
    private Action<int>? _onSelected;
    private int _index;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(300, 164);
        ui.Choice(out toggle, ChoiceFace.Form.Picture, card =>
        {
            card.Add(out carRender).Fill(12, 12, 12, 56);
            card.Name(out vehicleNameLbl).AlongFoot(22, 30, 16, 16);
            card.Small(out kind).AlongFoot(18, 12, 16, 16);
        }).Fill();
        toggle.Changed.Wire(on =>
        {
            if (on) _onSelected?.Invoke(_index);
        });
    }

    public void Setup(int index, VehicleData vehicle, LiveryPropertiesEntry livery, bool chosen, Action<int> onSelected)
    {
        (_index, _onSelected) = (index, onSelected);
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        vehicleNameLbl.Say(vehicle.nameCVNID);
        kind.Say(CarLooks.Kind(vehicle));
        carRender.Setup(livery);
        toggle.SetQuietly(chosen);
        toggle.Look.Finish();
    }
}
