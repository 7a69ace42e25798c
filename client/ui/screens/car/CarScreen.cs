using Career;
using SkiaSharp;

/// <summary>Both cars as they will race, one above the other: who drives, what is in them, and where the field has better.</summary>
public class CarScreen : UIScreen
{
    public UICarOverview[] cars;
    public Button garage, engineButton, compareButton, partsButton;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Cars;
        navBarSettings = new() { showContinueButton = false };
        cars = new UICarOverview[Team.CAR_COUNT];
        page.Ui.Column(rows =>
        {
            foreach (var car in (ReadOnlySpan<int>)[0, 1]) rows.Add(out cars[car]).Grow();
        }, 16, name: "Cars").Fill(24, 88, 24, 96);
        page.Second(out garage, Texts.Garage, "garage");
        page.Second(out engineButton, Texts.Engines, "engine");
        page.Second(out compareButton, Texts.Compare, "podium");
        page.Main(out partsButton, Texts.PartsOfCar);
    });

    public override void OnStart()
    {
        base.OnStart();
        garage.Clicked.Add(() => GarageScreen.OpenWithMode(GarageScreen.Mode.Frontend));
        engineButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen));
        compareButton.Clicked.Add(() => ComparisonScreen.Open());
        partsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.PartDesignSelectionScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        for (var car = 0; car < cars.Length; car++) cars[car].Setup(car);
    }
}

/// <summary>A car from the side over its whole width, its engine and its parts beside it.</summary>
public sealed class UICarOverview : UIElement
{
    public UICarBay bay;
    public Button editCar;
    public Label topSpeed;
    private int _car;
    public UICarComponent engine;
    public UICarComponent[] parts;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Press(out editCar, press => press.Add(out bay).Fill()).Fill(0, 0, 624);
        ui.Row(speed =>
        {
            speed.Title(out topSpeed);
            speed.Words(Texts.TopSpeed, Ink.Bone);
        }, 8, Align.End).Right(724, 12, 200, 40);
        ui.Row(row =>
        {
            row.Add(out engine).Grow(1.25f);
            parts = row.Many<UICarComponent>((int)PartType.Count);
            foreach (var part in parts) new Placed(part.Node).Grow();
        }, 0, stretch: true).AlongRight(612, 8, 8, 8);
    }

    protected override void OnCreate() => editCar.Clicked.Wire(() => CarDetailsScreen.OpenWithCarIndex(_car));

    public void Setup(int car)
    {
        _car = car;
        var (game, team) = (Game.instance, Game.instance.player.team);
        bay.Setup(car, SideCamera.Angles.RightSide);
        topSpeed.Text = $"{team.GetStat(CarStat.Performance, car)}";
        var colours = UICharacterPortraitBody.PlayersColours() ?? new(Theme.Amber, Theme.Bone, Theme.Bone);
        if (team.GetCar(car).engine is { } fitted) engine.Setup(Machine.Engine, EngineLooks.NameOf(fitted), $"{fitted.performance}", $"{fitted.reliability}%", 0, EngineLooks.Of(fitted).First, EngineLooks.Of(fitted).Second, EngineLooks.Of(fitted).Look);
        for (var i = 0; i < parts.Length; i++)
            if (game.partsManager.carParts.GetPart(car, i) is { } part)
                parts[i].Setup(Workshop.PictureOf(part.partType), Workshop.NameOf(part.partType), $"{part.performance}", $"{part.reliability}%", part.performance - Workshop.FieldPerformance(part.partType), colours.Primary, colours.Secondary, part.level / 5);
    }
}

/// <summary>One thing that is built into a car, and how it stands against the field's.</summary>
public sealed class UICarComponent : UIElement
{
    public MachineStage picture;
    public Label title, performance, reliability, field;

    protected override void Layout(Ui ui)
    {
        ui.Add(out picture).Fill(0, 0, 0, 92);
        (picture.Still, picture.Yaw) = (true, 34);
        ui.Text(out title, "", Cut.NameM, align: Align.Centre).AlongFoot(22, 70);
        ui.Row(figures =>
        {
            figures.Icon("speed", 16, Ink.Faint);
            figures.Name(out performance);
            figures.Space(6);
            figures.Icon("spanner", 16, Ink.Faint);
            figures.Name(out reliability);
        }, 5, Align.Centre).AlongFoot(24, 42);
        ui.Text(out field, "", Cut.NameS, Ink.Bad, Align.Centre).AlongFoot(18, 18);
    }

    public void Setup(Machine kind, string name, string speed, string sturdy, int ahead, SKColor first, SKColor second, int look)
    {
        picture.Show(kind, first, second, look);
        title.Say(name);
        (performance.Text, reliability.Text) = (speed, sturdy);
        field.SetActive(ahead < 0);
        field.Say(Texts.BelowField, -ahead);
    }
}
