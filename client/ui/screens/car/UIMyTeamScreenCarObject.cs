/*
 * Lays out the player's cars one above the other, each with its stats, engine and parts, over a
 * row of buttons that open other screens. UIMyTeamScreenCarObject.Setup is the way in: it gives
 * each UICarOverview its car index, then refreshes the buttons, their locks and their counts from
 * the game state. UICarOverview gathers the figures for its car and hands them as finished text to
 * UIEngineOrPartSummary, which only displays them. Click handlers are added in OnCreate and not in
 * Setup, so Setup can run again whenever the state changes.
 */
using Career;
using SkiaSharp;

/// <summary>
/// Both cars, one above the other, with buttons to the garage,
/// the engines, the parts and the comparison with other teams.
/// </summary>
public sealed class UIMyTeamScreenCarObject : UIElement
{
    public UICarOverview[] carOverviews;
    public Button garage, engineButton, compareButton, partsButton, repairButton;
    public UIHomeScreenInventoryButton engines;
    public NotificationBadge upgradeAvailable;
    public Label carsUnlocked;
    public Node engineDevLocked;

    protected override void Layout(UIBuilder ui)
    {
        ui.Column(rows => carOverviews = rows.AddMany<UICarOverview>(Team.CAR_COUNT), 16, name: "Cars")
            .Fill(24, 88, 24, 96);
        // Lets the overviews share the height of the column between them.
        foreach (var car in carOverviews) new PlacedElement(car.Node).Grow();
        ui.Row(buttonRow =>
        {
            buttonRow.Button(out repairButton, Texts.Repair, "spanner").MinSize(112);
            buttonRow.ClickableBox(out garage, press =>
                    UIHomeScreenInventoryButton.LayoutIconAndName(press, "garage", Texts.Garage, out carsUnlocked),
                ButtonKind.Normal).Size(148, 48);
            buttonRow.Add(out engines).Size(172, 48);
            buttonRow.Button(out compareButton, Texts.Compare, "podium").MinSize(112);
            buttonRow.MainButton(out partsButton, Texts.PartsOfCar).MinSize(220);
        }, 16, Align.End, name: "Ways").BottomRight(24, 16, 1000, 56);
        // An alias for the button inside the engines widget, so it can only be taken once the row
        // above has created that widget. OnCreate and Setup work through the alias.
        engineButton = engines.button;
        new UIBuilder(engines.Node).Icon("lock", 16, TextColour.Soft).Right(10, 8, 16, 16).GetNode(out engineDevLocked);
        // Left out of the button's layout and moved 8 beyond its edges, so that the badge hangs
        // over the corner without shifting the label.
        new UIBuilder(partsButton.Node).Badge(out upgradeAvailable).IgnoreLayout().Right(-8, -8, 20, 20);
    }

    protected override void OnCreate()
    {
        repairButton.Clicked.AddPermanent(() => UIManager.instance.ChangeScreen(UIScreenType.FixPartsScreen));
        garage.Clicked.AddPermanent(() => GarageScreen.OpenWithMode(GarageScreen.Mode.Frontend));
        engineButton.Clicked.AddPermanent(() => UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen));
        compareButton.Clicked.AddPermanent(() => ComparisonScreen.Open());
        partsButton.Clicked.AddPermanent(() =>
        {
            // The target part is handed over through a static member, so it has to be set before
            // the screen changes.
            PartDesignSelectionScreen.PartToOpenOn = CarPartInfo.FirstFinishedPart;
            UIManager.instance.ChangeScreen(UIScreenType.PartDesignSelectionScreen);
        });
    }

    /// <summary>
    /// Reads everything afresh from the managers and keeps no copy, so it has to be called again
    /// after a repair, an upgrade or a change of engine for the numbers to follow.
    /// </summary>
    public void Setup()
    {
        for (var car = 0; car < carOverviews.Length; car++) carOverviews[car].Setup(car);
        repairButton.SetActive(FixPartsScreen.CanRepairAnyPart);
        upgradeAvailable.Waiting = Game.instance.partsManager.CanPlayerAffordAnyPartUpgrade();
        // PartType.Count is no real part; here it stands for no finished part, and the button
        // keeps its usual text. Any other value announces the new part.
        partsButton.Label.SetLocalisedText(CarPartInfo.FirstFinishedPart == PartType.Count
            ? Texts.PartsOfCar
            : Texts.NewPartTitle);
        // Comes before the locked case below, which then puts its own text into numberOfItems.
        engines.Refresh();
        engineButton.Interactable = CarPartInfo.AreEngineUpgradesUnlocked;
        engineDevLocked.SetActive(!engineButton.Interactable);
        // The tier counts from zero, so an unlock tier of 1 is shown as 2. The text takes the
        // place of the number of engines while the button is locked.
        if (!engineButton.Interactable)
            engines.numberOfItems.SetLocalisedText(Texts.HomeOpensInTier, CarPartInfo.EngineUpgradesUnlockTier + 1);
        // Missing vehicle data counts as an empty list, which gives 0 of 0. Both numbers come from
        // this filtered list, so a car that the garage doesn't show is left out of the owned count
        // as well.
        var shownVehicles = (CarRenderManager.instance.vehicleData ?? []).FindAll(GarageScreen.IsShownInGarage);
        carsUnlocked.SetLocalisedText(Texts.CarsOwned,
            shownVehicles.Count(vehicle => InventoryManager.IsVehicleOwned(vehicle.id)), shownVehicles.Count);
    }
}

/// <summary>A car from the side, with its stats, its engine and its parts.</summary>
public sealed class UICarOverview : UIElement
{
    public UICarAndDriver carAndDriver;
    public Button editCarButton, engineModes;
    public Label currentCar;
    public UICarStatsWidget carStats;
    public UIStatBar placeAmongTeams;
    /// <summary>
    /// Set by Setup and read by the click handlers only when they are pressed, so they open the car
    /// shown at that time.
    /// </summary>
    private int _carIndex;
    public UIEngineOrPartSummary engine;
    public UIEngineOrPartSummary[] parts;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.ClickableBox(out editCarButton, press => press.Add(out carAndDriver).Fill()).Fill(0, 0, 792);
        ui.TextLine(out currentCar).BottomLeft(20, 10, 200, 23);
        ui.Add(out placeAmongTeams).Right(880, 16, 84, 34);
        ui.Add(out carStats).AlongRight(240, 532, 8, 12);
        ui.Row(row =>
        {
            row.ClickableBox(out engineModes, press => press.Add(out engine).Fill()).Grow(1.1f);
            // PartType.Count serves as the number of part types, so there is one summary for each,
            // and Setup can use the array position as the part index.
            parts = row.AddMany<UIEngineOrPartSummary>((int)PartType.Count);
            foreach (var part in parts) new PlacedElement(part.Node).Grow();
        }, 0, hasFullHeightChildren: true).AlongRight(516, 4, 8, 8);
    }

    protected override void OnCreate()
    {
        editCarButton.Clicked.AddPermanent(() => CarDetailsScreen.OpenWithCarIndex(_carIndex));
        engineModes.Clicked.AddPermanent(() =>
            UIManager.instance.dialogBoxManager.GetDialog<EditEngineModesDialogBox>()?.Show(_carIndex));
    }

    /// <summary>
    /// Fills the whole overview for one car. The index is stored first, for the buttons, and then
    /// passed on to the widgets and lookups that need it.
    /// </summary>
    public void Setup(int car)
    {
        _carIndex = car;
        var game = Game.instance;
        var team = Game.instance.player.team;
        carAndDriver.Setup(car, SideCamera.Angles.RightSide);
        // Without livery data this falls back to vehicle 0, and without a matching vehicle to an
        // empty name.
        currentCar.SetLocalisedText(CarRenderManager.instance
            .GetVehicle(CarRenderManager.instance.GetPlayerLiveryData()?.VehicleID ?? 0)?.nameCVNID ?? "");
        var speed = team.GetStat(CarStat.Performance, car);
        carStats.Setup(car);
        // The player's own team is added to the computer teams, so 9 opponents make a field of 10.
        var teams = ComputerTeams.Count + 1;
        placeAmongTeams.Setup(CarPartInfo.GetTeamPlaceByCarSpeed(speed), teams, isPlaceShared: false, isAnimated: true,
            shouldAnimateFromZero: false);
        // Appended and not assigned, so it has to follow placeAmongTeams.Setup and keep the place
        // already in the text.
        placeAmongTeams.sliderText.Text += $" {Localisation.Format(Texts.OfMaximum, teams)}";
        var colours = UICharacterPortraitBody.PlayersStaffColours;
        engineModes.Interactable = CarPartInfo.AreEngineUpgradesUnlocked;
        // The 0 hides the comparison with other teams, which only parts have. If no engine is
        // fitted, the summary isn't touched.
        if (team.GetCar(car).engine is { } fittedEngine)
            engine.Setup(PartOrTrophy.Engine, EngineLooks.GetName(fittedEngine), $"{fittedEngine.performance}",
                $"{fittedEngine.reliability}%", 0, EngineLooks.GetLook(fittedEngine).First,
                EngineLooks.GetLook(fittedEngine).Second, EngineLooks.GetLook(fittedEngine).ShapeNumber);
        // Slots without a part are skipped. The difference is negative for a part below the
        // rivals' average: 48 against 50 gives -2. The picture's variant goes up once every five
        // levels, as the division drops the remainder: level 4 gives 0 and level 5 gives 1.
        for (var i = 0; i < parts.Length; i++)
            if (game.partsManager.carParts.GetPart(car, i) is { } part)
                parts[i].Setup(CarPartInfo.ToPartOrTrophy(part.partType), CarPartInfo.NameOf(part.partType),
                    $"{part.performance}", $"{part.reliability}%",
                    part.performance - CarPartInfo.GetAverageRivalPerformance(part.partType), colours.Primary,
                    colours.Secondary, part.level / 5);
    }
}

/// <summary>
/// The engine or a part of a car with its stats, and by how much the part is below the average of the other teams.
/// </summary>
public sealed class UIEngineOrPartSummary : UIElement
{
    public CarPartView picture;
    public Label title, performance, reliability, field;

    protected override void Layout(UIBuilder ui)
    {
        // Keeps the lowest 108 free for the title, the stats and the comparison, which are placed
        // upwards from the bottom edge.
        ui.Add(out picture).Fill(0, 0, 0, 108);
        picture.ShouldDrawOnlyOnce = true;
        picture.Yaw = 34;
        ui.Text(out title, "", TextStyles.NameMedium, alignment: Align.Centre).AlongBottom(22, 86);
        ui.Row(statsRow =>
        {
            statsRow.Icon("speed", 14, TextColour.Faint);
            statsRow.Name(out performance);
            statsRow.Space(2);
            statsRow.Icon("spanner", 14, TextColour.Faint);
            statsRow.Name(out reliability);
        }, 3, Align.Centre).AlongBottom(24, 58);
        ui.Text(out field, "", TextStyles.NameSmall, TextColour.Bad, Align.Centre).AlongBottom(18, 34, 5, 5)
            .ShrinkToFit(10);
    }

    /// <param name="ahead">
    /// By how much the part performs better than the other teams' average;
    /// negative if worse. 0 for engines, which aren't compared.
    /// </param>
    public void Setup(PartOrTrophy kind, string name, string speed, string reliabilityText, int ahead, SKColor first,
        SKColor second, int variant)
    {
        // The colours come from the caller, as an engine brings its own look while parts wear the
        // team's colours.
        picture.Show(kind, first, second, variant);
        title.SetLocalisedText(name);
        performance.Text = speed;
        reliability.Text = reliabilityText;
        // Only a part that is behind shows this line. The sign is turned round for the text, so -2
        // reads as 2; for zero or more the text is still set but stays hidden.
        field.SetActive(ahead < 0);
        field.SetLocalisedText(Texts.BelowField, -ahead);
    }
}
