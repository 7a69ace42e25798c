/// <summary>
/// The standings board: a page by driver, one by team, and one with the orders for the player's two cars.
/// </summary>
public class SessionHUDStandings : UIElement
{
    public enum Mode { Normal, FormulaE }

    /// <summary>The time between two updates of the board, in real seconds, however fast the race runs.</summary>
    private const float updateFrequency = .25f;
    /// <summary>
    /// The number of driver rows and the size of mOrder. Cars beyond the twentieth get no row and
    /// are left out of the comparison of places.
    /// </summary>
    private const int maxCars = 20;

    public Label teamNameLabel, teamPositionLabel, teamPointsLabel, teamPointsExhibitionLabel;
    public LogoGraphic teamLogo;
    public Graphic teamColour;
    public Toggle driversToggle, teamsToggle, strategyToggle;
    /// <summary>
    /// driversContainer is no node of its own: it points to standingsRoot or standingsRootFormulaE,
    /// as SetMode chooses.
    /// </summary>
    public Node toggleContainer, driversContainer, teamsContainer, strategyContainer, exhibitionObject;

    /// <summary>The standings by driver: the first node is for normal races, the second for electric races.</summary>
    public Node standingsRoot, standingsRootFormulaE;
    public SessionHUDStrategyEntry strategyEntry;
    /// <summary>
    /// Holds the rows of the current driversContainer. SetMode replaces the array, so don't keep a
    /// reference to it across races.
    /// </summary>
    public SessionHUDStandingsEntry[] driverEntry = [];
    public SessionHUDTeamEntry[] teamEntry = [];
    private float mTimer;

    protected override void Layout(UIBuilder ui)
    {
        ui.Row(team =>
        {
            team.Put("Logo", out teamLogo).Size(36, 36);
            team.Put("Colour", out teamColour).Size(4, 32);
            teamColour.CatchesTouches = false;
            // Reads the colour at each painting, so OnEnter can change the stripe by setting Color
            // alone.
            teamColour.Painter = (canvas, rect) => canvas.Fill(rect, teamColour.Color, 2);
            team.Column(nameColumn =>
            {
                nameColumn.Name(out teamNameLabel).ShrinkToFit(12);
                nameColumn.Small(out teamPointsLabel);
                nameColumn.Small(out teamPointsExhibitionLabel).GetNode(out exhibitionObject).Hidden();
            }, -2).Grow();
            team.Column(place =>
            {
                place.Small(Texts.Team);
                place.Text(out teamPositionLabel, "", TextStyles.SlantedNameLarge, alignment: Align.End);
            }, -4, Align.End);
        }, 10).AlongTop(60, 0, 12, 8);
        teamNameLabel.IsPlainText = teamNameLabel.ShouldAvoidAbbreviations = true;
        ui.Tabs(tabs =>
        {
            AddTab(tabs, out driversToggle, Texts.Drivers);
            AddTab(tabs, out teamsToggle, Texts.Teams);
            AddTab(tabs, out strategyToggle, Texts.OrdersNone);
        }, 0).AlongTop(32, tabsTop, 8, 8).GetNode(out toggleContainer);
        ui.Column(rows => driverEntry = AddRows<SessionHUDStandingsEntry>(rows, maxCars), 0)
            .Fill(0, rowsTop, 0, bottomMargin).GetNode(out standingsRoot);
        // Stays empty here; SetMode adds the rows when the first race with electric cars needs
        // them.
        ui.Column(_ => { }, 0).Fill(0, rowsTop, 0, bottomMargin).GetNode(out standingsRootFormulaE).Hidden();
        driversContainer = standingsRoot;
        // Ten rows are enough for maxCars, with two cars to a team.
        ui.Column(rows => teamEntry = AddRows<SessionHUDTeamEntry>(rows, 10), 4).Fill(0, rowsTop, 0, bottomMargin)
            .GetNode(out teamsContainer).Hidden();
        ui.Add(out strategyEntry).Fill(0, rowsTop, 0, bottomMargin).GetNode(out strategyContainer).Hidden();
    }

    private static void AddTab(UIBuilder tabs, out Toggle toggle, string text)
    {
        tabs.Tab(out toggle, text).Height(32).Pad(8, 0, 8, 0).Grow().GetLabel(out var label);
        label.Style = TextStyles.NameSmall;
    }

    /// <summary>
    /// Positions from the top of the board: the header takes 60, the tabs start at 64 and are 32
    /// high, so they end at 96, and the rows follow 8 below, at 104.
    /// </summary>
    private const float driverRowHeight = 44, teamRowHeight = 58, tabsTop = 64, rowsTop = 104, bottomMargin = 8;

    /// <summary>Adds rows that share the height of the board, so that all of them fit into a low window.</summary>
    private static T[] AddRows<T>(UIBuilder column, int count) where T : UIElement, new()
    {
        var rows = column.AddMany<T>(count);
        // Rows may shrink to 20 but no further, and they grow equally until ShowRowsAndCheckFit
        // decides otherwise.
        foreach (var row in rows)
            new PlacedElement(row.Node).Grow().With<LayoutElement>(element => element.MinHeight = 20);
        return rows;
    }

    /// <summary>
    /// Shows <paramref name="count"/> rows. If they are few, they
    /// keep the given height and leave the rest of the board free.
    /// </summary>
    /// <returns>Whether the rows leave part of the board free.</returns>
    private static bool ShowRowsAndCheckFit(UIElement[] rows, int count, float height)
    {
        // Compares with a fixed height, not with the real size of the board. At 44 per driver, 12
        // rows need 528 and fit, while 13 need 572 and don't. At 58 per team, 9 rows need 522 and
        // fit, while 10 need 580 and don't.
        const float boardHeight = 560;
        var hasFreeSpace = count * height <= boardHeight;
        for (var i = 0; i < rows.Length; i++)
        {
            rows[i].SetActive(i < count);
            // A growth of 0 keeps the rows at their given height; 1 makes them share what the
            // board has.
            new PlacedElement(rows[i].Node).Height(height).Grow(hasFreeSpace ? 0 : 1);
        }
        return hasFreeSpace;
    }

    private static bool IsRaceForMoney => RaceHudUtility.Mode == GameModes.Exhibition;

    /// <summary>
    /// Prepares the board for the current race; without a race it changes nothing. The order
    /// matters: SetMode picks the rows that the following steps size, and the names and sizes must
    /// be settled before UpdateStandings fills the rows.
    /// </summary>
    public void OnEnter()
    {
        if (RaceHudUtility.Race is not { } race) return;
        foreach (var toggle in new[] { driversToggle, teamsToggle, strategyToggle })
        {
            // The board can be entered for several races, so earlier handlers are removed before
            // new ones are added. Otherwise, one press would run the handler repeatedly.
            toggle.Changed.RemoveTemporaryListeners();
            toggle.Changed.Add(OnToggleValueChanged);
        }
        SetMode(race.HasElectricCars ? Mode.FormulaE : Mode.Normal);
        // Hidden cars are not counted, so that no room is kept for them.
        var carCount = race.Cars.Count(car => !car.IsHidden);
        var hasFreeSpace = ShowRowsAndCheckFit(driverEntry, carCount, driverRowHeight);
        var hasOnlyDriversPage = RaceHudUtility.IsTutorialRace
            || (Game.IsActive() && Game.instance.tutorialManager.isInFirstSandboxState);
        toggleContainer.SetActive(!hasOnlyDriversPage);
        // Without tabs, the rows move up from 104 to 64 into their place. A board that can also be
        // shortened gets 64 + 10 * 44 + 8 = 512 for ten cars.
        driversContainer.Rect.Fill(0, hasOnlyDriversPage ? tabsTop : rowsTop, 0, bottomMargin);
        // If only the drivers' page can be opened, make the board as
        // short as its rows. Other pages may need the full height.
        if (hasOnlyDriversPage && hasFreeSpace)
            Node.Rect.PlaceAlongTop(tabsTop + carCount * driverRowHeight + bottomMargin);
        else
            Node.Rect.Fill();
        // Has to come before the rows are filled: an entry writes the last name if the team name
        // is visible and NameInRace if not, and it chooses again only when its car or place
        // changes.
        foreach (var entry in driverEntry) entry.ShowTeamName(hasFreeSpace);
        ShowRowsAndCheckFit(teamEntry, carCount / 2, teamRowHeight);
        // The player may have no car in this race. Then the name stays empty, a default logo is
        // shown, and the stripe takes that logo's primary colour.
        var own = race.GetPlayersCars().FirstOrDefault();
        teamNameLabel.Text = own?.TeamName ?? "";
        teamLogo.Look = own == null ? TeamLogos.GetLogo("Corvane") : TeamBadgesAndColours.LogoOf(own);
        teamColour.Color = own?.TeamColour ?? teamLogo.Look.Primary;
        // The points line needs a race whose winner scores points. In a race for money, the
        // exhibition line takes its place.
        teamPointsLabel.SetActive(race.GetPoints(1) > 0 && !IsRaceForMoney);
        exhibitionObject.SetActive(IsRaceForMoney);
        strategyEntry.OnStart(race);
        (RaceHudUtility.Mode == GameModes.PlayWithFriends ? teamsToggle : driversToggle).On = true;
        UpdateStandings(initial: true);
        // Called directly so that the right page is shown even if no tab has changed. It also
        // fills that page, which the update above may have skipped as hidden.
        OnToggleValueChanged(true);
    }

    /// <summary>
    /// Chooses the set of driver rows and hides the other set. It does not show the chosen one;
    /// OnToggleValueChanged does that, depending on the tabs.
    /// </summary>
    public void SetMode(Mode mode)
    {
        driversContainer = mode == Mode.FormulaE ? standingsRootFormulaE : standingsRoot;
        (mode == Mode.FormulaE ? standingsRoot : standingsRootFormulaE).SetActive(false);
        // Electric rows are built once and kept for later races. The normal rows exist since
        // Layout, so this condition holds for the electric set alone.
        if (driversContainer.Children.Count == 0) AddRows<SessionHUDElectricCarEntry>(new(driversContainer), maxCars);
        driverEntry = [.. driversContainer.GetAllBelow<SessionHUDStandingsEntry>()];
    }

    /// <summary>
    /// Ignores its argument and reads the tabs, so it gives the same result whichever tab raised
    /// the event. One page is visible at a time: teams win over strategy, and drivers show if
    /// neither is on. The update follows because hidden pages are not kept current.
    /// </summary>
    private void OnToggleValueChanged(bool on)
    {
        driversContainer.SetActive(!teamsToggle.On && !strategyToggle.On);
        teamsContainer.SetActive(teamsToggle.On);
        strategyContainer.SetActive(!teamsToggle.On && strategyToggle.On);
        UpdateStandings(initial: false);
    }

    public void OnUpdate()
    {
        mTimer += Clock.RealDelta;
        // If the time is up, the order is not compared. A change of places in that frame is then
        // noticed in the next one and leads to one more update.
        if (mTimer > updateFrequency || HasStandingsOrderChanged()) UpdateStandings(initial: false);
    }

    /// <summary>
    /// The car numbers by place, as HasStandingsOrderChanged last saw them.
    /// </summary>
    private readonly int[] mOrder = new int[maxCars];

    /// <summary>
    /// Whether the order of the cars has changed since the last call. Then update the
    /// standings at once, because the new places are already shown elsewhere on the screen.
    /// </summary>
    private bool HasStandingsOrderChanged()
    {
        if (RaceHudUtility.Race is not { } race) return false;
        var (isNew, standings) = (false, race.Standings);
        for (var i = 0; i < Math.Min(standings.Count, maxCars); i++)
        {
            // Uses |= and no early return, because the loop must also record the places after the
            // first difference. Otherwise, the next call would report them as new again.
            isNew |= mOrder[i] != standings[i].Number;
            mOrder[i] = standings[i].Number;
        }
        return isNew;
    }

    public void UpdateStandings(bool initial)
    {
        // Reset before the test for a race, so calls from any source restart the interval of a
        // quarter of a second.
        mTimer = 0;
        if (RaceHudUtility.Race is not { } race) return;
        var (standings, lastPlaceWithPoints) = (race.Standings, 0);
        // Counts places from the first until one has no points. If ten places score, the result is
        // 10, but 8 with eight cars in the standings. It is 0 in a race without points, which the
        // rows take as a sign to draw no place as faint for lack of points.
        while (lastPlaceWithPoints < standings.Count && race.GetPoints(lastPlaceWithPoints + 1) > 0)
            lastPlaceWithPoints++;
        // Driver and strategy rows are filled only while their page is visible.
        if (driversContainer.IsSelfActive)
        {
            for (var i = 0; i < Math.Min(standings.Count, driverEntry.Length); i++)
                driverEntry[i].UpdateData(race, standings[i], i + 1, lastPlaceWithPoints,
                    RaceHudUtility.GapToLeader(race, standings[i]));
        }
        else if (strategyContainer.IsSelfActive) strategyEntry.UpdateData();
        // Runs for hidden pages too, because the header and the teams of the simulation need the
        // result.
        UpdateTeamPoints(race, standings, lastPlaceWithPoints, initial);
    }

    /// <summary>
    /// Kept between updates to reuse its memory; UpdateTeamPoints clears it before filling it.
    /// </summary>
    private readonly List<Team> mTeams = [];

    /// <summary>
    /// First is the better placed car, because cars are added in the order of the standings. Second
    /// is null while one car of the team has been found.
    /// </summary>
    private readonly record struct Team(ICarView First, ICarView? Second, int Points);

    /// <summary>
    /// Sorts the teams by the points or prize money that they would get if the race ended
    /// now. If two teams are equal, the team whose best car has the better place comes first.
    /// </summary>
    private void UpdateTeamPoints(IReadOnlyRace race, IReadOnlyList<ICarView> standings, int lastPlaceWithPoints,
        bool initial)
    {
        mTeams.Clear();
        foreach (var car in standings)
        {
            var teamIndex = mTeams.FindIndex(team => team.First.Team == car.Team);
            // Takes the value of the car's current place. If the places of two team mates are
            // worth 25 and 12, their team ends up with 37.
            var points = IsRaceForMoney ? race.GetPrizeMoney(car.Position) : race.GetPoints(car.Position);
            if (teamIndex < 0)
                mTeams.Add(new(car, null, points));
            else
                mTeams[teamIndex] = mTeams[teamIndex] with { Second = car, Points = mTeams[teamIndex].Points + points };
        }
        // List.Sort does not keep the order of equal elements, so the place of the best car has to
        // decide a tie. With 10 points each, the team whose best car is third comes before the one
        // whose best car is fifth.
        mTeams.Sort(static (a, b) =>
            a.Points != b.Points ? b.Points.CompareTo(a.Points) : a.First.Position.CompareTo(b.First.Position));

        for (var i = 0; i < mTeams.Count; i++)
        {
            var (team, position) = (mTeams[i], i + 1);
            // A sample race has no simulation to inform. Since position is i + 1, mTeams[position]
            // is the team directly behind; the last team gets an empty name.
            if (!RaceHudUtility.IsSampleRace)
                FindSimulationTeam(team.First)?.SetTeamStandingsPosition(position,
                    position < mTeams.Count ? mTeams[position].First.TeamName : "", initial);
            // Fills the header of the board, which is visible on every page.
            if (team.First.IsPlayerCar)
            {
                GameUtility.OrdinalStringSetRichText(position, teamPositionLabel);
                if (IsRaceForMoney)
                    teamPointsExhibitionLabel.Text = GameUtility.Cash(team.Points, true);
                else
                    teamPointsLabel.SetLocalisedText(Texts.PointsOfMaximum, team.Points,
                        (race.GetPoints(1) + race.GetPoints(2)).ToString(Localisation.numberFormatter));
            }
            if (teamsContainer.IsSelfActive && i < teamEntry.Length)
                teamEntry[i].UpdateData(team.First, team.Second, position, lastPlaceWithPoints, team.Points);
        }
    }

    /// <summary>
    /// Gives null if no vehicle has the car's number, and the caller then skips the team.
    /// </summary>
    private static SimulationTeamData? FindSimulationTeam(ICarView car) =>
        Game.instance.vehicleManager.GetVehicle(car.Number)?.car.mTeam;
}

/// <summary>The row of one team on the standings board.</summary>
public class SessionHUDTeamEntry : UIElement
{
    public StandingsRowBackground highlightedBacking;
    public UITeamLogo teamLogo;
    public Label positionLabel, teamNameLabel, driverPositionsLabel, pointsLabel;
    public Icon chequeredFlag;
    private Node mNameColumn = null!;
    /// <summary>
    /// Starts at -1 so that the first update sets up the logo. Later updates do so when the row
    /// passes to another team.
    /// </summary>
    private int mTeamIndex = -1;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Backing", out highlightedBacking).Fill();
        ui.Text(out positionLabel, "", TextStyles.SlantedNameMedium, alignment: Align.End).AlongLeft(24, 1);
        ui.Add(out teamLogo).Anchor(0, .5f, 0, .5f, 22, paddingLeft: 42, paddingRight: -64);
        ui.Column(nameColumn =>
        {
            nameColumn.Text(out teamNameLabel, "", TextStyles.NameSmall).ShrinkToFit(12);
            nameColumn.Row(places =>
            {
                places.Small(out driverPositionsLabel);
                places.Icon(out chequeredFlag, "chequered", 14).Hidden();
            }, 6);
        }, -1, Align.Centre).GetNode(out mNameColumn);
        teamNameLabel.IsPlainText = teamNameLabel.ShouldAvoidAbbreviations = true;
        ui.Text(out pointsLabel, "", TextStyles.SlantedNameMedium, alignment: Align.End).AlongRight(70, 8)
            .ShrinkToFit(13);
    }

    public void UpdateData(ICarView first, ICarView? second, int position, int lastPlaceWithPoints, int points)
    {
        // A team with one car needs just that car to finish: without a second car, the comparison
        // is null != false, which is true.
        chequeredFlag.SetActive(first.HasFinished && second?.HasFinished != false);
        highlightedBacking.Team = first.TeamColour;
        // Set before the colour of the place is chosen below, because FaintTextColour depends on
        // whether the row is highlighted.
        highlightedBacking.IsHighlighted = first.IsPlayerCar;
        highlightedBacking.Rival = first.Team == RaceHudUtility.Race?.RivalTeamIndex;
        positionLabel.Text = position.ToString(Localisation.numberFormatter);
        positionLabel.Color = lastPlaceWithPoints > 0 && position > lastPlaceWithPoints
            ? highlightedBacking.FaintTextColour
            : Theme.Bone;
        // Rows are updated several times a second, so the logo is set up again only for a
        // different team.
        if (mTeamIndex != first.Team) teamLogo.Setup(first);
        mTeamIndex = first.Team;
        teamNameLabel.Text = first.TeamName;
        driverPositionsLabel.Text = second == null
            ? GameUtility.OrdinalString(first.Position)
            : $"{GameUtility.OrdinalString(first.Position)} / {GameUtility.OrdinalString(second.Position)}";
        // In the row of the player's team, leave room for the points. The rows of other teams don't show any.
        mNameColumn.Rect.Fill(70, 0, first.IsPlayerCar ? 84 : 8);
        pointsLabel.Text = !first.IsPlayerCar ? ""
            : RaceHudUtility.Mode == GameModes.Exhibition ? RaceHudUtility.Prize(points)
            : RaceHudUtility.Points(points);
    }
}

/// <summary>
/// The team orders, which say whether one of the player's cars lets the other one pass, and the strategy of each car.
/// </summary>
public class SessionHUDStrategyEntry : UIElement
{
    public Toggle driver1PriorityButton, driver2PriorityButton, equalPriorityButton;
    /// <summary>
    /// Created here, unlike the two arrays below, which Layout fills with new ones. Layout writes
    /// its labels straight into the elements.
    /// </summary>
    public Label[] driverNameLabel = new Label[2];
    public SessionHUDOwnEntry[] driverEntry = [];
    public UIStrategy[] driverStrategy = [];
    private ICarView[] mCars = [];

    protected override void Layout(UIBuilder ui) => ui.Column(rows =>
    {
        rows.Name(Texts.OrdersTeam).Height(30);
        AddTeamOrderRow(rows, out equalPriorityButton, out var equalPriorityLabel, "neutral");
        equalPriorityLabel.SetLocalisedText(Texts.TeamOrderEqual);
        AddTeamOrderRow(rows, out driver1PriorityButton, out driverNameLabel[0], "up");
        AddTeamOrderRow(rows, out driver2PriorityButton, out driverNameLabel[1], "up");
        // Joins the three order buttons after all of them exist. UpdateTeamOrderButtons counts on
        // this, since it switches one on and leaves the others alone.
        UIBuilder.JoinGroup(rows.Node);
        rows.Space(8);
        rows.Name(Texts.Strategy).Height(30);
        driverEntry = new SessionHUDOwnEntry[2];
        driverStrategy = new UIStrategy[2];
        for (var i = 0; i < 2; i++)
        {
            rows.Add(out driverEntry[i]).Height(28);
            rows.Add(out driverStrategy[i]);

            // Make the strategy fit into the narrow board, because its widget is designed for a whole page.
            driverStrategy[i].MakePictureNarrower();
            driverStrategy[i].title.Style = TextStyles.NameSmall;
            driverStrategy[i].description.Wrap = true;
            driverStrategy[i].description.Node.Rect.Fill();
            driverStrategy[i].tip.SetActive(false);
        }
    }, 6).Fill(12, 0, 12);

    private static void AddTeamOrderRow(UIBuilder rows, out Toggle toggle, out Label label, string icon) => rows
        .SelectableItem(out toggle,
            SelectableItemGraphic.ControlKind.Row, row =>
            {
                row.Icon(icon, 18).At(12, 13, 18, 18);
                row.Text(out _, "", TextStyles.NameSmall).Fill(40, 0, 8).ShrinkToFit(12);
            }).Height(44).GetLabel(out label);

    /// <summary>
    /// Sets up the page for a new race. At the start, neither of the player's cars has to let the other one pass.
    /// </summary>
    public void OnStart(IReadOnlyRace race)
    {
        // The cars are stored for the whole race, and their index ties together the name, row and
        // strategy. Orders between team mates need two cars, so the setup stops with any other
        // number.
        mCars = [.. race.GetPlayersCars()];
        SetActive(mCars.Length == 2);
        if (mCars.Length != 2) return;
        for (var i = 0; i < 2; i++)
        {
            driverNameLabel[i].Text = Localisation.Format(Texts.TeamOrderPriority, mCars[i].LastName);
            // Gives null if the car takes no orders or has no trait from a strategy; its strategy
            // is then hidden.
            var strategy = mCars[i].DriverOrderReceiver?.Traits
                .FirstOrDefault(trait => trait.Source == TraitSource.Strategy)?.Trait;
            driverStrategy[i].SetActive(strategy != null);
            // GetCar(i) uses the same index as mCars, so both have to list the cars in the same
            // order. A sample race passes 0 without touching Game.instance, and missing strategy
            // data gives 0 as well.
            if (strategy != null)
                driverStrategy[i].Show(strategy,
                    RaceHudUtility.IsSampleRace
                        ? 0
                        : Game.instance.player.team.GetCar(i).strategy?.data?.UnlockSeries ?? 0);
        }
        // Old handlers go before the orders are reset, and new ones come after the buttons match,
        // so preparing a race sends no order through a button.
        foreach (var toggle in new[] { equalPriorityButton, driver1PriorityButton, driver2PriorityButton })
            toggle.Changed.RemoveTemporaryListeners();
        SetTeamOrders(false, false);
        UpdateTeamOrderButtons();
        // Changed also reports a button that goes off. Without the test for on, the button just
        // left would send its own order too.
        equalPriorityButton.Changed.Add(on =>
        {
            if (on) OnEqualPriority();
        });
        driver1PriorityButton.Changed.Add(on =>
        {
            if (on) OnDriver1Priority();
        });
        driver2PriorityButton.Changed.Add(on =>
        {
            if (on) OnDriver2Priority();
        });
    }

    public void UpdateData()
    {
        if (RaceHudUtility.Race is not { } race) return;
        // Passes 0 as the last place with points, so the row marks no place as the last one that
        // scores and dims none for scoring nothing.
        for (var i = 0; i < mCars.Length; i++)
            driverEntry[i].UpdateData(race, mCars[i], mCars[i].Position, 0, RaceHudUtility.GapToLeader(race, mCars[i]));
        // The buttons follow the state of the cars, so an order changed by other means shows here
        // as well.
        UpdateTeamOrderButtons();
    }

    private void OnEqualPriority() => SetTeamOrders(false, false);
    /// <summary>
    /// Priority for one driver means that the other gives way, so the arguments look crossed: for
    /// driver 1, the second car gets true.
    /// </summary>
    private void OnDriver1Priority() => SetTeamOrders(false, true);
    private void OnDriver2Priority() => SetTeamOrders(true, false);

    private void SetTeamOrders(bool firstGivesWay, bool secondGivesWay)
    {
        Order(mCars[0], firstGivesWay);
        Order(mCars[1], secondGivesWay);

        static void Order(ICarView car, bool givesWay)
        {
            // Sends an order only if it changes something. SetDrivingOrders takes all three
            // settings, so the current engine mode and driving style are passed along to keep
            // them. A car without a receiver is skipped.
            if (car.IsLettingTeamMateBy != givesWay)
                car.DriverOrderReceiver?.SetDrivingOrders(car.EngineMode, car.DrivingStyle, givesWay);
        }
    }

    public void UpdateTeamOrderButtons()
    {
        if (mCars.Length != 2) return;
        // If both cars were letting each other by, the first one would decide, and driver 2 would
        // show as having priority.
        var currentOrderButton = mCars[0].IsLettingTeamMateBy ? driver2PriorityButton
            : mCars[1].IsLettingTeamMateBy ? driver1PriorityButton
            : equalPriorityButton;
        // Set without an event, because this shows an existing order and must not send it again.
        currentOrderButton.SetWithoutEvent(true);
    }
}
