/*
 * Runs the page for a qualifying session: discs and name plates over the cars, a progress bar, a
 * list of the other teams and, in local races, a button to continue. Layout creates a fixed set of
 * labels once, and each OnEnter hands the map's vehicles to them through Setup. From then on, a
 * label finds its own position by projecting its vehicle through the session camera. The page
 * repaints the disc layers on every update and checks about once a second which names fit. OnExit
 * ends the ambience and releases the car image that OnEnter set up.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// Shows the circuit while the cars set their qualifying times, with
/// a name above each car and a bar for the progress of the session.
/// </summary>
public class QualifyingScreen : UIScreen
{
    private const int OtherCarCount = 18, OtherTeamCount = 9;
    private const float SecondsBetweenNameOverlapChecks = 1, ButtonWidth = 240, CarWidth = 32, CarLength = 64;

    public UIQualifyingDriverTargetInfo[] driverTargetInfo, playerDriverInfo;

    /// <summary>
    /// Two layers with the coloured discs that mark the cars. The first layer has the discs of all other teams. The
    /// second one has those of the player's cars, and is in front.
    /// </summary>
    public Graphic[] opponentAndOwnCarMarkers = new Graphic[2];
    public ValueBar qualifyingSlider;

    /// <summary>The player's car from above, which moves along the bar as the session goes on.</summary>
    public QualifyingCarImage carImage;
    public UIQualifyingTeam[] qualifyingTeams;
    public Node qualifyingTeamsObject, qualifyingText, practiceBar;

    /// <summary>Goes on to the grid at once. Only shown in races without other players.</summary>
    public Button continueButton;
    private Label mQualifyingRuleLabel = null!, mGridRuleLabel = null!;
    private Node mProgressPanel = null!;
    private float mSecondsSinceNameOverlapCheck;

    protected override void Layout(UIBuilder ui)
    {
        backgroundType = UIBackground.Type.None;
        ui.LayoutRaceHudPage(page =>
        {
            screenName = Texts.Qualifying;
            navBarSettings = PreRace.GetNavigationBarSettings(timer: true);
            page.Ui.Box(map =>
            {
                // The discs go in before the labels of the same group, so that the plates lie
                // above them. The array isn't filled yet at this point, hence the function: the
                // painter looks up the field when it draws.
                LayoutCarMarkerLayer(map, 0, () => driverTargetInfo);
                driverTargetInfo = map.AddMany<UIQualifyingDriverTargetInfo>(OtherCarCount);
                LayoutCarMarkerLayer(map, 1, () => playerDriverInfo);
                playerDriverInfo = map.AddMany<UIQualifyingDriverTargetInfo>(2);
            }, "Cars").Fill();
            page.Ui.Column(teams =>
                {
                    teams.Small(Texts.CarsOut).Height(24);
                    qualifyingTeams = teams.AddMany<UIQualifyingTeam>(OtherTeamCount);
                }, 4).Pad(16, 12, 16, 14).FitToContent().Right(24, 96, 240, 400).On(Surface.Panel)
                .GetNode(out qualifyingTeamsObject);
            page.Ui.Box(footer =>
            {
                footer.Box(session =>
                {
                    session.TextLine(Texts.SettingTimes, TextColour.Bone).At(20, 14, 600, 23);
                    session.TextLine(out mQualifyingRuleLabel).Right(20, 14, 700, 23).GetNode(out qualifyingText);
                    mQualifyingRuleLabel.Horizontal = Align.End;
                    session.TextLine(out mGridRuleLabel).Right(20, 14, 500, 23).GetNode(out practiceBar);
                    mGridRuleLabel.Horizontal = Align.End;
                    session.Bar(out qualifyingSlider, 8).AlongBottom(8, 16, 20, 20);
                    qualifyingSlider.Color = Theme.Amber;
                    session.Add(out carImage).BottomLeft(0, 20, CarWidth, CarLength);
                    // The car is drawn with its nose up, so it is turned to drive along the bar.
                    (carImage.Node.Rect.Pivot, carImage.Node.Rect.Rotation) = (new(.5f), -90);
                }).GetNode(out mProgressPanel);
                footer.MainButton(out continueButton, Texts.ToTheGrid).Right(8, 8, ButtonWidth, 56);
            }, "Progress").AlongBottom(72, 24, 24, 24).On(Surface.Panel);
        });
    }

    private void LayoutCarMarkerLayer(UIBuilder map, int kind, Func<UIQualifyingDriverTargetInfo[]> getCarLabels)
    {
        map.Put("Discs", out opponentAndOwnCarMarkers[kind]).Fill();
        opponentAndOwnCarMarkers[kind].CatchesTouches = false;
        opponentAndOwnCarMarkers[kind].Painter =
            (canvas, _) => Array.ForEach(getCarLabels(), car => car.DrawCarMarker(canvas));
    }

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(() => Game.instance.stateManager.OnContinueButton());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        var isLocalRace = Game.instance.stateManager.currentState is LocalSimSetupState;
        continueButton.SetActive(isLocalRace);
        new PlacedElement(mProgressPanel).Fill(right: isLocalRace ? ButtonWidth + 8 : 0);
        UIBackground.ShowCircuit(SessionCameraController.Usage.Qualify);
        AudioManager.instance.PlayCarsAmbience();
        carImage.Setup();
        ShowTeams();
        if (TeamBadgesAndColours.CurrentRaceRules is { } rules)
        {
            // Both labels get the same text and differ in their width. Whether the rules use
            // qualifying power decides which one is visible. Without current rules, both stay as
            // they are.
            mQualifyingRuleLabel.SetLocalisedText(TeamBadgesAndColours.GridRuleText);
            mGridRuleLabel.SetLocalisedText(TeamBadgesAndColours.GridRuleText);
            qualifyingText.SetActive(rules.UsesQualifyingPower());
            practiceBar.SetActive(!rules.UsesQualifyingPower());
        }
        if (Game.instance.stateManager.currentState is IQualifyingGameState setup) ShowCars(setup.CarsOnMap);
    }

    private void ShowTeams()
    {
        var otherTeams = Game.instance.teamManager.teams.OfType<Team>().Where(team => !team.isPlayersTeam)
            .Take(OtherTeamCount).ToArray();
        UIBuilder.Fill(qualifyingTeams, otherTeams, (entry, team) => entry.Setup(team));
        // Hides the panel with its heading if there are no other teams or if the race excludes
        // them all. Single excluded rows hide themselves in Setup.
        qualifyingTeamsObject.SetActive(otherTeams.Any(team => !TeamBadgesAndColours.IsBotExcludedFromRace(team)));
    }

    private void ShowCars(QualifyingMapCars map)
    {
        map.ShowQualifyingCars();
        var free = 0;
        foreach (var (vehicle, car) in map.Vehicles.Zip(map.Data))
        {
            // The player's cars use their carID as the index, so it must be 0 or 1. Other cars
            // take the next free label in map order, and those after the eighteenth get none.
            if (car.team.isPlayersTeam)
                playerDriverInfo[car.carID].Setup(vehicle);
            else if (free < driverTargetInfo.Length) driverTargetInfo[free++].Setup(vehicle);
        }
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (Game.IsActive() && Game.instance.stateManager.currentState is IQualifyingGameState setup)
            qualifyingSlider.Value = 1 - setup.GetPercentTime();
        // The 20 matches the bar's left inset. The car's travel is the bar's width less one car
        // length, so that it doesn't run past the end: on a bar 664 wide, the shift goes from 52
        // at value 0 to 652 at value 1.
        carImage.Node.Rect.Shift =
            new(20 + CarLength / 2 + qualifyingSlider.Value * (qualifyingSlider.Node.Rect.Width - CarLength), 0);
        foreach (var kind in opponentAndOwnCarMarkers) kind.Repaint();
        if ((mSecondsSinceNameOverlapCheck += Clock.Delta) >= SecondsBetweenNameOverlapChecks)
            HideOverlappingDriverNames();
    }

    /// <summary>
    /// Hides the names of cars that drive close together, so that
    /// all visible names can be read. Their badges stay visible.
    /// </summary>
    private void HideOverlappingDriverNames()
    {
        mSecondsSinceNameOverlapCheck = 0;
        // The player's labels come first. Labels early in the list are given their names first,
        // and later ones have to fit around them.
        UIQualifyingDriverTargetInfo[] activeDriverInfos =
            [.. playerDriverInfo.Concat(driverTargetInfo).Where(info => info.IsUsed())];
        // Shrinks the plates of the other teams to their badges before the test. Otherwise, names
        // left from the last check would still take up room and block each other.
        foreach (var info in activeDriverInfos) info.ShowName(false);
        // Each test sees the widths granted before it. Take two cars of other teams at the same
        // height, 80 apart, with full plates 100 wide. The first needs 54 to its side and the
        // second's badge 19, together 73, so its name fits. The second then needs 54 and meets a
        // half width of 50, together 104, so it keeps only its badge.
        foreach (var info in activeDriverInfos) info.ShowName(!activeDriverInfos.Any(info.WouldNamePlateOverlap));
    }

    public override void OnExit()
    {
        base.OnExit();
        AudioManager.instance.StopCarsAmbience();
        carImage.Release();
    }
}

/// <summary>
/// A driver's name above his car, and the disc that marks the car. For the player's
/// own cars, the disc is larger, and an icon of the tyres is shown next to the name.
/// </summary>
public class UIQualifyingDriverTargetInfo : UIElement
{
    private const float Height = 28,
        BadgeWidth = 38,
        GapAboveCar = 4,
        PlayerCarMarkerSize = 35,
        OtherCarMarkerSize = 25;

    public UITeamLogo teamLogo;
    public Label driverNameLabel;
    public TyreIcon tyreIcon;
    private SlantedBackground mNamePlate;
    private QualifyingVehicle? mVehicle;
    /// <summary>
    /// The centre of the car in canvas units, with y pointing down. Both the plate and the disc are
    /// placed from it.
    /// </summary>
    private Vector2 mCar;
    /// <summary>
    /// mWidth is the plate's width at the moment. mWidthWithName is what it needs with the name,
    /// and is kept while the name is hidden so that the overlap check can test it.
    /// </summary>
    private float mWidth = BadgeWidth, mWidthWithName, mCarMarkerSize;

    public bool IsUsed() => mVehicle != null;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(BadgeWidth, Height);
        ui.Put("Back", out mNamePlate).Fill();
        ui.Add(out teamLogo).At(8, 3, 22, 22);
        ui.Text(out driverNameLabel, "", TextStyles.NameSmall).Fill(36, 0, 4);
        ui.Put("Tyre", out tyreIcon).Right(6, 4, 20, 20);
        tyreIcon.Small = true;
        driverNameLabel.IsPlainText = true;
        this.SetActive(false);
    }

    public void Setup(QualifyingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        var own = inVehicle.team.isPlayersTeam;
        mCarMarkerSize = own ? PlayerCarMarkerSize : OtherCarMarkerSize;
        var results = Game.instance.sessionManager.eventResultsManager;
        teamLogo.Setup(inVehicle.team);
        driverNameLabel.Text = inVehicle.driver?.lastName ?? "";
        mNamePlate.Color =
            own ? TeamBadgesAndColours.GetTeamColours(inVehicle.team).primaryColor : Theme.DarkNavy.Alpha(.85f);
        driverNameLabel.Color = own && mNamePlate.Color.IsLight() ? Theme.TextOnLight : Theme.Bone;
        tyreIcon.Compound = (int)TyreSet.GetTyreCompound((TyreOption)results.GetTyreOptionChoice(inVehicle.carID));
        tyreIcon.SetActive(own);
        // Measured only after the text is set. A name 60 wide gives 106, or 138 for a player's
        // car, whose extra 32 make room for the tyre icon.
        mWidthWithName = 46 + driverNameLabel.PreferredWidth + (own ? 32 : 0);
        this.SetActive(!TeamBadgesAndColours.IsBotExcludedFromRace(inVehicle.team));
        MoveNamePlateToCar();
    }

    /// <summary>Shows the driver's name if there is room. The player's own cars always show it.</summary>
    public void ShowName(bool hasSpaceForName)
    {
        var isNameShown = hasSpaceForName || mVehicle is { team.isPlayersTeam: true };
        driverNameLabel.SetActive(isNameShown);
        mWidth = isNameShown ? mWidthWithName : BadgeWidth;
    }

    public bool WouldNamePlateOverlap(UIQualifyingDriverTargetInfo other)
    {
        // Tests the width that this plate would have with its name, plus 4 on either side, against
        // the width that the other plate has now. The other car's disc counts as an obstacle too.
        var ownNameRect = GetNamePlateRect(mWidthWithName + 8);
        return other != this && (ownNameRect.IntersectsWith(other.GetNamePlateRect(other.mWidth))
            || ownNameRect.IntersectsWith(other.CarMarkerRect));
    }

    /// <summary>
    /// Centred above the disc. For another team's car at (400, 300) and a width of 38, the left
    /// edge is 381 and the top is 300 - 28 - 4 - 12.5 = 255.5.
    /// </summary>
    private SKRect GetNamePlateRect(float width) => ShapeUtility.At(mCar.X - width / 2,
        mCar.Y - Height - GapAboveCar - mCarMarkerSize / 2, width, Height);

    private SKRect CarMarkerRect => ShapeUtility.At(mCar.X - mCarMarkerSize / 2, mCar.Y - mCarMarkerSize / 2,
        mCarMarkerSize, mCarMarkerSize);

    public void DrawCarMarker(SKCanvas canvas)
    {
        // The layer's painter calls this for every label in its group, so unused and hidden ones
        // have to drop out here. The disc isn't part of the label's own node.
        if (mVehicle == null || !Node.IsSelfActive) return;
        canvas.DrawDisc(mCar.X, mCar.Y, mCarMarkerSize / 2, Theme.Bone);
        canvas.DrawDisc(mCar.X, mCar.Y, mCarMarkerSize / 2 - 2.5f,
            TeamBadgesAndColours.GetTeamColours(mVehicle.team).carColor);
    }

    protected override void OnLateFrame() => MoveNamePlateToCar();

    private void MoveNamePlateToCar()
    {
        // Without a living vehicle or a camera, the plate and the disc stay where they were.
        if (mVehicle == null || !mVehicle.IsAlive() || !App.IsActive()
            || App.instance.sessionCameraManager?.cameraController is not { } view)
            return;
        var viewportPosition = view.GetCamera().ToViewport(mVehicle.Node.Transform.Position);
        var canvas = Node.FindInSelfOrAncestors<Canvas>()?.Size ?? new(1280, 720);
        // Viewport coordinates run from 0 to 1 with y pointing up, while y on the canvas points
        // down, hence the flip: (.25, .75) on 1280 by 720 becomes (320, 180).
        mCar = new(viewportPosition.X * canvas.X, (1 - viewportPosition.Y) * canvas.Y);
        var namePlateRect = GetNamePlateRect(mWidth);
        Node.Rect.PlaceTopLeft(namePlateRect.Left, namePlateRect.Top, mWidth, Height);
    }
}

/// <summary>
/// A row with the colour, badge and name of another team. Setup hides the row if the race excludes
/// the team, but fills it in either way.
/// </summary>
public class UIQualifyingTeam : UIElement
{
    public Label teamName;
    public SlantedStripe teamColour;
    public UITeamLogo teamLogo;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 32;
        ui.Put("Colour", out teamColour).At(0, 6, 8, 20);
        ui.Add(out teamLogo).At(16, 2, 28, 28);
        ui.Name(out teamName).Fill(54).ShrinkToFit(14);
        teamName.IsPlainText = true;
    }

    public void Setup(Team team)
    {
        this.SetActive(!TeamBadgesAndColours.IsBotExcludedFromRace(team));
        teamName.Text = team.teamName;
        teamColour.Color = TeamBadgesAndColours.GetTeamColours(team).carColor;
        teamLogo.Setup(team);
    }
}
