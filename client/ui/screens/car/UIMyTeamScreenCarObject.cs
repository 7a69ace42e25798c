using Career;
using SkiaSharp;

/// <summary>Both cars, one above the other, with buttons to the garage, the engines, the parts and the comparison with other teams.</summary>
public sealed class UIMyTeamScreenCarObject : UIElement
{
    public UICarOverview[] cars;
    public Button garage, engineButton, compareButton, partsButton, repairButton;
    public UIHomeScreenInventoryButton engines;
    public Badge upgradeAvailable;
    public Label carsUnlocked;
    public Node engineDevLocked;

    protected override void Layout(Ui ui)
    {
        ui.Column(rows => cars = rows.Many<UICarOverview>(Team.CAR_COUNT), 16, name: "Cars").Fill(24, 88, 24, 96);
        foreach (var car in cars) new Placed(car.Node).Grow();
        ui.Row(ways =>
        {
            ways.Button(out repairButton, Texts.Repair, "spanner").AtLeast(112);
            ways.ClickableBox(out garage, press => UIHomeScreenInventoryButton.Face(press, "garage", Texts.Garage, out carsUnlocked), ButtonKind.Normal).Size(148, 48);
            ways.Add(out engines).Size(172, 48);
            ways.Button(out compareButton, Texts.Compare, "podium").AtLeast(112);
            ways.Main(out partsButton, Texts.PartsOfCar).AtLeast(220);
        }, 16, Align.End, name: "Ways").BottomRight(24, 16, 1000, 56);
        engineButton = engines.button;
        new Ui(engines.Node).Icon("lock", 16, TextColour.Soft).Right(10, 8, 16, 16).As(out engineDevLocked);
        new Ui(partsButton.Node).Badge(out upgradeAvailable).IgnoreLayout().Right(-8, -8, 20, 20);
    }

    protected override void OnCreate()
    {
        repairButton.Clicked.AddPermanent(() => UIManager.instance.ChangeScreen(UIScreenType.FixPartsScreen));
        garage.Clicked.AddPermanent(() => GarageScreen.OpenWithMode(GarageScreen.Mode.Frontend));
        engineButton.Clicked.AddPermanent(() => UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen));
        compareButton.Clicked.AddPermanent(() => ComparisonScreen.Open());
        partsButton.Clicked.AddPermanent(() =>
        {
            PartDesignSelectionScreen.PartToOpenOn = Workshop.Finished;
            UIManager.instance.ChangeScreen(UIScreenType.PartDesignSelectionScreen);
        });
    }

    public void Setup()
    {
        for (var car = 0; car < cars.Length; car++) cars[car].Setup(car);
        repairButton.SetActive(FixPartsScreen.IsWorthIt);
        upgradeAvailable.Waiting = Game.instance.partsManager.CanPlayerAffordAnyPartUpgrade();
        partsButton.Label.SetLocalisedText(Workshop.Finished == PartType.Count ? Texts.PartsOfCar : Texts.NewPartTitle);
        engines.Refresh();
        engineButton.Interactable = Workshop.DevelopsEngines;
        engineDevLocked.SetActive(!engineButton.Interactable);
        if (!engineButton.Interactable) engines.numberOfItems.SetLocalisedText(Texts.HomeOpensInTier, Workshop.EnginesOpenAt + 1);
        var garage = (CarRenderManager.instance.vehicleData ?? []).FindAll(GarageScreen.Shows);
        carsUnlocked.SetLocalisedText(Texts.CarsOwned, garage.Count(vehicle => InventoryManager.IsVehicleOwned(vehicle.id)), garage.Count);
    }
}

/// <summary>A car from the side, with its stats, its engine and its parts.</summary>
public sealed class UICarOverview : UIElement
{
    public UICarBay bay;
    public Button editCar, engineModes;
    public Label currentCar;
    public UICarStatsWidget carStats;
    public UIStatBar placeInField;
    private int _car;
    public UICarComponent engine;
    public UICarComponent[] parts;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>();
        ui.ClickableBox(out editCar, press => press.Add(out bay).Fill()).Fill(0, 0, 792);
        ui.TextLine(out currentCar).BottomLeft(20, 10, 200, 23);
        ui.Add(out placeInField).Right(880, 16, 84, 34);
        ui.Add(out carStats).AlongRight(240, 532, 8, 12);
        ui.Row(row =>
        {
            row.ClickableBox(out engineModes, press => press.Add(out engine).Fill()).Grow(1.1f);
            parts = row.Many<UICarComponent>((int)PartType.Count);
            foreach (var part in parts) new Placed(part.Node).Grow();
        }, 0, stretch: true).AlongRight(516, 4, 8, 8);
    }

    protected override void OnCreate()
    {
        editCar.Clicked.AddPermanent(() => CarDetailsScreen.OpenWithCarIndex(_car));
        engineModes.Clicked.AddPermanent(() => UIManager.instance.dialogBoxManager.GetDialog<EditEngineModesDialogBox>()?.Show(_car));
    }

    public void Setup(int car)
    {
        _car = car;
        var (game, team) = (Game.instance, Game.instance.player.team);
        bay.Setup(car, SideCamera.Angles.RightSide);
        currentCar.SetLocalisedText(CarRenderManager.instance.GetVehicle(CarRenderManager.instance.GetPlayerLiveryData()?.VehicleID ?? 0)?.nameCVNID ?? "");
        var speed = team.GetStat(CarStat.Performance, car);
        carStats.Setup(car);
        var teams = ComputerTeams.Count + 1;
        placeInField.Setup(Workshop.PlaceInField(speed), teams, equalPosition: false, animated: true, fromZero: false);
        placeInField.sliderText.Text += $" {Localisation.Format(Texts.OfMaximum, teams)}";
        var colours = UICharacterPortraitBody.PlayersColours() ?? new(Theme.Amber, Theme.Bone, Theme.Bone);
        engineModes.Interactable = Workshop.DevelopsEngines;
        if (team.GetCar(car).engine is { } fitted) engine.Setup(Machine.Engine, EngineLooks.NameOf(fitted), $"{fitted.performance}", $"{fitted.reliability}%", 0, EngineLooks.Of(fitted).First, EngineLooks.Of(fitted).Second, EngineLooks.Of(fitted).Look);
        for (var i = 0; i < parts.Length; i++)
            if (game.partsManager.carParts.GetPart(car, i) is { } part)
                parts[i].Setup(Workshop.PictureOf(part.partType), Workshop.NameOf(part.partType), $"{part.performance}", $"{part.reliability}%", part.performance - Workshop.FieldPerformance(part.partType), colours.Primary, colours.Secondary, part.level / 5);
    }
}

/// <summary>The engine or a part of a car, and by how much it is worse than those of other teams.</summary>
public sealed class UICarComponent : UIElement
{
    public MachineStage picture;
    public Label title, performance, reliability, field;

    protected override void Layout(Ui ui)
    {
        ui.Add(out picture).Fill(0, 0, 0, 108);
        (picture.Still, picture.Yaw) = (true, 34);
        ui.Text(out title, "", TextStyles.NameM, align: Align.Centre).AlongBottom(22, 86);
        ui.Row(figures =>
        {
            figures.Icon("speed", 14, TextColour.Faint);
            figures.Name(out performance);
            figures.Space(2);
            figures.Icon("spanner", 14, TextColour.Faint);
            figures.Name(out reliability);
        }, 3, Align.Centre).AlongBottom(24, 58);
        ui.Text(out field, "", TextStyles.NameS, TextColour.Bad, Align.Centre).AlongBottom(18, 34, 5, 5).ShrinkToFit(10);
    }

    public void Setup(Machine kind, string name, string speed, string sturdy, int ahead, SKColor first, SKColor second, int variant)
    {
        picture.Show(kind, first, second, variant);
        title.SetLocalisedText(name);
        (performance.Text, reliability.Text) = (speed, sturdy);
        field.SetActive(ahead < 0);
        field.SetLocalisedText(Texts.BelowField, -ahead);
    }
}
