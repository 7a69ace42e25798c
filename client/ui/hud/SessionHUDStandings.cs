using SkiaSharp;
using VLTShared;

/// <summary>The order of the race: by driver, by team, and what the player's cars may do to each other.</summary>
public class SessionHUDStandings : UIElement
{
    /// <summary>In real seconds, however fast the race runs.</summary>
    private const float updateFrequency = .25f;

    public Label teamNameLabel, teamPositionLabel, teamPointsLabel;
    public LogoSign teamLogo;
    public Toggle driversToggle, teamsToggle, strategyToggle;
    public Node driversContainer, teamsContainer, strategyContainer;
    public SessionHUDStrategyEntry strategyEntry;
    public SessionHUDStandingsEntry[] driverEntry = [];
    public SessionHUDTeamEntry[] teamEntry = [];
    private float mTimer;
    private int mTeamPoints = -1, mTeamPosition = -1, mMaximum;

    protected override void Layout(Ui ui)
    {
        ui.Row(team =>
        {
            team.Put("Logo", out teamLogo).Size(36, 36);
            team.Column(names =>
            {
                names.Name(out teamNameLabel).Shrinks(14);
                names.Small(out teamPointsLabel);
            }, -2).Grow();
            team.Clock(out teamPositionLabel);
        }, 10).Along(60, 0, 12, 8);
        teamNameLabel.Plain = true;
        ui.Tabs(tabs =>
        {
            Tab(tabs, out driversToggle, Texts.Drivers);
            Tab(tabs, out teamsToggle, Texts.Teams);
            Tab(tabs, out strategyToggle, Texts.OrdersNone);
        }, 0).Along(32, 64, 8, 8);
        ui.Column(rows => driverEntry = Rows<SessionHUDStandingsEntry>(rows, 20), 0).Fill(0, 104, 0, 8).As(out driversContainer);
        ui.Column(rows => teamEntry = Rows<SessionHUDTeamEntry>(rows, 10), 4).Fill(0, 104, 0, 8).As(out teamsContainer).Hidden();
        ui.Add(out strategyEntry).Fill(0, 104, 0, 8).As(out strategyContainer).Hidden();
    }

    private static void Tab(Ui tabs, out Toggle toggle, string text)
    {
        tabs.Tab(out toggle, text).Tall(32).Pad(8, 0, 8, 0).Grow().Label(out var label);
        label.Style = Cut.NameS;
    }

    /// <summary>They share the height, so that a low window shows them all.</summary>
    private static T[] Rows<T>(Ui column, int count) where T : UIElement, new()
    {
        var rows = column.Many<T>(count);
        foreach (var row in rows) new Placed(row.Node).Grow().With<LayoutElement>(element => element.MinHeight = 20);
        return rows;
    }

    public void OnEnter()
    {
        if (RaceDisplay.Race is not { } race) return;
        driversToggle.Changed.RemoveAll();
        foreach (var toggle in new[] { driversToggle, teamsToggle, strategyToggle }) toggle.Changed.Add(_ => OnToggleValueChanged());
        for (var i = 0; i < driverEntry.Length; i++) driverEntry[i].SetActive(i < race.Cars.Count);
        for (var i = 0; i < teamEntry.Length; i++) teamEntry[i].SetActive(i < race.Cars.Count / 2);
        var own = race.PlayersCars().FirstOrDefault();
        teamNameLabel.Text = own?.TeamName is { Length: > 0 } name ? name : "Corvane";
        teamLogo.Look = TeamLooks.Of(TeamLooks.Names.Contains(teamNameLabel.Text) ? teamNameLabel.Text : "Corvane");
        mMaximum = race.GetPoints(1) + race.GetPoints(2);
        (mTeamPoints, mTeamPosition) = (-1, -1);
        strategyEntry.OnStart(race);
        (RaceDisplay.Mode == GameModes.PlayWithFriends ? teamsToggle : driversToggle).On = true;
        OnToggleValueChanged();
        UpdateStandings(race, initial: true);
    }

    private void OnToggleValueChanged()
    {
        driversContainer.SetActive(!teamsToggle.On && !strategyToggle.On);
        teamsContainer.SetActive(teamsToggle.On);
        strategyContainer.SetActive(!teamsToggle.On && strategyToggle.On);
        if (RaceDisplay.Race is { } race) UpdateStandings(race, initial: false);
    }

    public void OnUpdate()
    {
        mTimer += Clock.RealDelta;
        if (mTimer <= updateFrequency || RaceDisplay.Race is not { } race) return;
        UpdateStandings(race, initial: false);
        if (strategyContainer.ActiveSelf) strategyEntry.UpdateData();
    }

    public void UpdateStandings(IRaceView race, bool initial)
    {
        mTimer = 0;
        var standings = race.Standings;
        var lowest = 0;
        while (lowest < standings.Count && race.GetPoints(lowest + 1) > 0) lowest++;
        if (driversContainer.ActiveSelf)
            for (var i = 0; i < Math.Min(standings.Count, driverEntry.Length); i++) driverEntry[i].UpdateData(race, standings[i], i + 1, lowest);
        UpdateTeamPoints(race, standings, initial);
    }

    private readonly List<Team> _teams = [];
    private readonly record struct Team(ICarView First, ICarView? Second, int Points);

    /// <summary>Each team by the points it would take now; level teams by their better car.</summary>
    private void UpdateTeamPoints(IRaceView race, IReadOnlyList<ICarView> standings, bool initial)
    {
        _teams.Clear();
        foreach (var car in standings)
        {
            var known = _teams.FindIndex(team => team.First.Team == car.Team);
            var points = race.GetPoints(car.Position);
            if (known < 0) _teams.Add(new(car, null, points));
            else _teams[known] = _teams[known] with { Second = car, Points = _teams[known].Points + points };
        }
        _teams.Sort(static (a, b) => a.Points != b.Points ? b.Points.CompareTo(a.Points) : a.First.Position.CompareTo(b.First.Position));

        for (var i = 0; i < _teams.Count; i++)
        {
            var (team, position) = (_teams[i], i + 1);
            if (RaceDisplay.Shown == null && Game.IsActive())
                SimTeam(team.First)?.SetTeamStandingsPosition(position, position < _teams.Count ? _teams[position].First.TeamName : "", initial);
            if (team.First.IsPlayers && (team.Points != mTeamPoints || position != mTeamPosition))
            {
                (mTeamPoints, mTeamPosition) = (team.Points, position);
                GameUtility.OrdinalStringSetRichText(position, teamPositionLabel);
                teamPointsLabel.Say(Texts.PointsOfMaximum, team.Points, mMaximum.ToString(Localisation.numberFormatter));
            }
            if (teamsContainer.ActiveSelf && i < teamEntry.Length) teamEntry[i].UpdateData(team.First, team.Second, position, team.Points);
        }
    }

    private static SimulationTeamData? SimTeam(ICarView car) => Game.instance.vehicleManager.GetVehicle(car.Number)?.car.mTeam;
}

/// <summary>What a row of the board lies on: own cars wear their team's colour.</summary>
public sealed class BoardRowLook : Graphic
{
    public BoardRowLook() => CatchesTouches = true;

    public SKColor Team { get; set { if (field != value) { field = value; Repaint(); } } }
    public bool Own { get; set { if (field != value) { field = value; Repaint(); } } }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Own) canvas.Fill(rect, Shapes.Across(rect, [Theme.Mix(Theme.Ink0, Team, .74f), Theme.Mix(Theme.Ink0, Team, .46f)], [0, 1]));
        using var slash = Shapes.Polygon((rect.Left + 34.5f, rect.MidY - 8, 1), (rect.Left + 38.5f, rect.MidY - 8, 1), (rect.Left + 34.5f, rect.MidY + 8, 1), (rect.Left + 30.5f, rect.MidY + 8, 1));
        canvas.Fill(slash, Own ? Theme.Bone : Team);
        canvas.Fill(new SKRect(rect.Left, rect.Bottom - 1, rect.Right, rect.Bottom), Theme.Line.Alpha(.05f));
    }
}

/// <summary>One car on the board. A press looks at it.</summary>
public class SessionHUDStandingsEntry : UIElement
{
    public BoardRowLook backing;
    public Button followButton;
    public Label positionLabel, driverNameLabel, timerLabel, pointsLabel;
    public Icon cameraIcon, stateIcon;
    public Node pointsObject;
    public TyreSign tyreWearIcon;
    private ICarView? mLastVehicle;
    private int mPosition = -1, _points = -1;
    private bool _out;

    protected override void Layout(Ui ui)
    {
        ui.Put("Backing", out backing).Fill();
        followButton = ui.Node.Add<Button>();
        followButton.Clicked.Add(() =>
        {
            mLastVehicle?.Follow();
            UIGame.Current.PlaySound("cameraTransition");
        });
        ui.Text(out positionLabel, "", Cut.LiveS, align: Align.End).AlongLeft(24, 1);
        ui.Row(row =>
        {
            row.Text(out driverNameLabel, "", Cut.NameS);
            row.Icon(out cameraIcon, "camera", 14).Hidden();
            row.Icon(out stateIcon, "chequered", 14).Hidden();
            row.Plate(out pointsLabel, "", live: true).Tall(18).Pad(6, 0, 6, 0).As(out pointsObject).Hidden();
        }, 6).Fill(46, 0, 80);
        pointsLabel.Style = Cut.LiveS;
        driverNameLabel.Plain = true;
        ui.Text(out timerLabel, "", Cut.LiveS, Ink.Soft, Align.End).AlongRight(64, 26);
        ui.Put("Tyre", out tyreWearIcon).AlongRight(18, 4, 4, 4);
        tyreWearIcon.OnlyRing = true;
    }

    public void UpdateData(IRaceView race, ICarView vehicle, int position, int lowestPoints)
    {
        if (position != mPosition) positionLabel.Text = position.ToString(Localisation.numberFormatter);
        if (vehicle != mLastVehicle || position != mPosition)
        {
            (backing.Team, backing.Own) = (vehicle.TeamColour, vehicle.IsPlayers);
            driverNameLabel.Text = vehicle.LastName;
            var points = vehicle.IsPlayers && RaceDisplay.Mode != GameModes.Exhibition ? race.GetPoints(position) : -1;
            if (points != _points)
            {
                _points = points;
                pointsObject.SetActive(points >= 0);
                pointsLabel.Text = $"+{points}";
            }
            (mLastVehicle, mPosition) = (vehicle, position);
            _out = !vehicle.IsOut;
        }
        DataOnlyUpdate(vehicle, lowestPoints);
    }

    private void DataOnlyUpdate(ICarView vehicle, int lowestPoints)
    {
        cameraIcon.SetActive(vehicle.IsFollowed);
        stateIcon.SetActive(vehicle.HasFinished && !vehicle.IsOut);
        if (vehicle.IsOut != _out)
        {
            _out = vehicle.IsOut;
            driverNameLabel.Color = _out ? Theme.Bone3.Alpha(.6f) : Theme.Bone;
            tyreWearIcon.SetActive(!_out);
            timerLabel.Color = _out ? Theme.Bone3.Alpha(.6f) : vehicle.IsPlayers ? Theme.Bone : Theme.Bone2;
            positionLabel.Color = _out || mPosition > lowestPoints ? Theme.Bone3 : Theme.Bone;
        }
        if (_out)
        {
            timerLabel.Text = Localisation.Localise(vehicle.Behaviour == AIBehaviourStateManager.Behaviour.Eliminated ? Texts.Eliminated : Texts.Retired);
            return;
        }
        timerLabel.Text = vehicle.IsInPitLane && !vehicle.HasFinished ? Localisation.Localise(Texts.Pit) : RaceDisplay.Gap(vehicle);
        tyreWearIcon.Compound = (int)vehicle.Tyres;
        tyreWearIcon.Left = vehicle.TyreCondition;
    }
}

/// <summary>One team on the board.</summary>
public class SessionHUDTeamEntry : UIElement
{
    public BoardRowLook backing;
    public Label positionLabel, teamNameLabel, driverPositionsLabel, pointsLabel;
    private (int, int, int, int) _shown;

    protected override void Layout(Ui ui)
    {
        ui.Put("Backing", out backing).Fill();
        ui.Text(out positionLabel, "", Cut.LiveM, align: Align.End).AlongLeft(24, 1);
        ui.Column(names =>
        {
            names.Text(out teamNameLabel, "", Cut.NameS).Shrinks(12);
            names.Small(out driverPositionsLabel, "", Ink.Faint);
        }, -1, Align.Centre).Fill(46, 0, 50);
        teamNameLabel.Plain = true;
        ui.Text(out pointsLabel, "", Cut.LiveM, align: Align.End).AlongRight(44, 10);
    }

    public void UpdateData(ICarView first, ICarView? second, int position, int points)
    {
        if (_shown == (first.Number, first.Position, second?.Position ?? 0, points)) return;
        _shown = (first.Number, first.Position, second?.Position ?? 0, points);
        (backing.Team, backing.Own) = (first.TeamColour, first.IsPlayers);
        positionLabel.Text = position.ToString(Localisation.numberFormatter);
        teamNameLabel.Text = first.TeamName;
        driverPositionsLabel.Text = second == null ? GameUtility.OrdinalString(first.Position) : $"{GameUtility.OrdinalString(first.Position)} / {GameUtility.OrdinalString(second.Position)}";
        pointsLabel.Text = $"+{points}";
        pointsLabel.Color = points > 0 ? Theme.Bone : Theme.Bone3;
    }
}

/// <summary>Which of the player's cars goes first.</summary>
public class SessionHUDStrategyEntry : UIElement
{
    public Toggle driver1PriorityButton, driver2PriorityButton, equalPriorityButton;
    public Label driver1Label, driver2Label;
    private ICarView[] _cars = [];

    protected override void Layout(Ui ui) => ui.Column(rows =>
    {
        rows.Name(Texts.OrdersTeam).Tall(36);
        Row(rows, out equalPriorityButton, out var equal, "neutral");
        equal.Say(Texts.TeamOrderEqual);
        Row(rows, out driver1PriorityButton, out driver1Label, "up");
        Row(rows, out driver2PriorityButton, out driver2Label, "up");
        Ui.JoinGroup(rows.Node);
    }, 8).Fill(12, 0, 12);

    private static void Row(Ui rows, out Toggle toggle, out Label label, string icon)
    {
        Label made = null!;
        rows.Choice(out toggle, ChoiceFace.Form.Row, row =>
        {
            row.Icon(icon, 18).At(12, 15, 18, 18);
            row.Text(out made, "", Cut.NameS).Fill(40, 0, 8).Shrinks(12);
        }).Tall(48);
        label = made;
    }

    /// <summary>Every race begins with both cars racing for themselves.</summary>
    public void OnStart(IRaceView race)
    {
        _cars = [.. race.PlayersCars()];
        SetActive(_cars.Length == 2);
        if (_cars.Length != 2) return;
        driver1Label.Say(Texts.TeamOrderPriority, 0, _cars[0].LastName);
        driver2Label.Say(Texts.TeamOrderPriority, 0, _cars[1].LastName);
        foreach (var toggle in new[] { equalPriorityButton, driver1PriorityButton, driver2PriorityButton }) toggle.Changed.RemoveAll();
        UpdateTeamOrderButtons();
        equalPriorityButton.Changed.Add(on => { if (on) SetTeamOrders(false, false); });
        driver1PriorityButton.Changed.Add(on => { if (on) SetTeamOrders(false, true); });
        driver2PriorityButton.Changed.Add(on => { if (on) SetTeamOrders(true, false); });
    }

    public void UpdateData() => UpdateTeamOrderButtons();

    private void SetTeamOrders(bool firstGivesWay, bool secondGivesWay)
    {
        Order(_cars[0], firstGivesWay);
        Order(_cars[1], secondGivesWay);

        static void Order(ICarView car, bool givesWay)
        {
            if (car.LetsTeamMateBy != givesWay) car.Orders?.Drive(car.EngineMode, car.DrivingStyle, givesWay);
        }
    }

    private void UpdateTeamOrderButtons()
    {
        if (_cars.Length != 2) return;
        (_cars[0].LetsTeamMateBy ? driver2PriorityButton : _cars[1].LetsTeamMateBy ? driver1PriorityButton : equalPriorityButton).SetQuietly(true);
    }
}
