using Career;
using SkiaSharp;

/// <summary>A team's standing after a race among friends.</summary>
public sealed record TeamResult(string Name, LogoLook Logo, int Points, bool Mine, bool Computer, string Id = "")
{
    public string Picture { get; init; } = "";
    public VIPStatus Membership { get; init; } = VIPStatus.NotVIP;

    /// <summary>The faces of a friend's drivers, the better placed one first.</summary>
    public IReadOnlyList<PortraitLook> Drivers { get; init; } = [];
}

/// <summary>A driver of the player's team, with his place and his points.</summary>
public sealed record FriendsRaceDriver(PortraitLook Portrait, string Country, string First, string Last, int Position, int Points);

/// <summary>Computes the result of a race among friends. A team gets the points of both its cars.</summary>
public static class FriendsRace
{
    public static (IReadOnlyList<TeamResult> Teams, IReadOnlyList<FriendsRaceDriver> Drivers) Result()
    {
        var game = Game.instance;
        var points = game.titleDataManager.balanceDataTable;
        var places = game.sessionManager.eventResultsManager.driverResults.Select((result, place) => (result.teamFrontend, result.driverCard, Place: place + 1)).ToArray();
        var teams = new List<(TeamResult Team, int Best)>();
        var drivers = new List<FriendsRaceDriver>();
        foreach (var team in Enumerable.Range(0, TeamManager.TEAM_COUNT).Select(game.teamManager.GetTeamByIndex).OfType<Team>())
        {
            if (TeamAppearance.IsHidden(team)) continue;
            var cars = Array.FindAll(places, car => car.teamFrontend == team);
            if (cars.Length == 0) continue;
            var isBot = team is OpponentTeam { isBot: true };
            var standing = new TeamResult(team.teamName, TeamAppearance.LogoOf(team), cars.Sum(car => points.GetPWFPointsForPosition(car.Place)), team.isPlayersTeam, isBot, team.GetPlayfabID())
            {
                Picture = team.avatarURL, Membership = team.vipStatus,
                Drivers = isBot || team.isPlayersTeam ? [] : [.. cars.Select(car => car.driverCard).OfType<DriverInventoryItem>().Select(driver => RaceFaces.Of(team, driver))],
            };
            teams.Add((standing, cars.Min(car => car.Place)));
            if (!team.isPlayersTeam) continue;
            foreach (var car in cars)
                if (car.driverCard is { } driver)
                {
                    var data = DriverFaces.Of(driver);
                    drivers.Add(new(data.Portrait, data.Country, data.First, data.Last, car.Place, points.GetPWFPointsForPosition(car.Place)));
                }
        }
        return ([.. teams.OrderByDescending(entry => entry.Team.Points).ThenBy(entry => entry.Best).Select(entry => entry.Team)], drivers);
    }
}

/// <summary>The result of a race among friends: the player's place in large type, and every team with a bar for its points.</summary>
public class RaceWithFriendsResultsScreen : UIScreen
{
    public const int Teams = 10;

    /// <summary>The list always has room for at least eight rows, so that a few rows don't get too high.</summary>
    private const int TallestRow = 8;

    public UIRaceWithFriendsResultsDriver[] drivers;
    public UIRaceWithFriendsResultsTeam[] teams;
    public Label playerPosition, playerPoints;
    private ResultSky _sky = null!;
    private LogoSign _logo = null!;
    private Label _name = null!;
    private LayoutElement _rest = null!;

    public static Func<(IReadOnlyList<TeamResult> Teams, IReadOnlyList<FriendsRaceDriver> Drivers)> Result { get => Services.Source(field); set => Services.Replace(value); } = FriendsRace.Result;

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        screenName = Texts.RaceWithFriends;
        navBarSettings = PostRace.Bars();
        page.Ui.Put("Rays", out _sky).Fill();
        page.Ui.Text(out playerPosition, "", TextStyles.Result).At(24, 56, 520, 248).With<FittedNumeral>();
        page.Ui.Row(row =>
        {
            row.Put("Logo", out _logo).Size(52, 52);
            row.Column(words =>
            {
                words.Title(out _name).ShrinkToFit(24);
                words.TextLine(out playerPoints, "", TextColour.Bone);
            }, 0).Grow();
        }, 16).BottomLeft(36, 336, 484, 64);
        _name.Plain = true;
        page.Drivers(column => drivers = column.Many<UIRaceWithFriendsResultsDriver>(2));
        page.Ui.Column(rows =>
        {
            teams = rows.Many<UIRaceWithFriendsResultsTeam>(Teams);
            foreach (var team in teams) new Placed(team.Node).Grow();
            rows.Box(name: "Rest").As(out var rest);
            _rest = rest.GetOrAdd<LayoutElement>();
        }, 4, name: "Teams").AlongRight(696, 24, 72, 96);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        Run();
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (PostRace.CanGoOn) PostRace.ChangeScreen(UIScreenType.PostRaceSessionScreen);
        return NavigationButtonEvent.HandledByScreen;
    }

    public void Run()
    {
        var (results, own) = Result();
        var max = results.Count == 0 ? 1 : Math.Max(1, results[0].Points);
        for (var i = 0; i < teams.Length; i++)
        {
            teams[i].SetActive(i < results.Count);
            if (i >= results.Count) continue;
            teams[i].Setup(results[i], i + 1, max);
            if (!results[i].Mine) continue;
            playerPosition.Text = GameUtility.OrdinalString(i + 1);
            playerPoints.SetLocalisedText(Texts.PointsTotal, results[i].Points);
            (_name.Text, _logo.Look, _sky.Team) = (results[i].Name, results[i].Logo, results[i].Logo);
            // Celebrates any place in the upper half, because the number of teams varies from two to ten.
            _sky.Celebrates = 2 * i < results.Count;
        }
        _rest.FlexibleHeight = TallestRow - results.Count;
        _rest.Node.SetActive(results.Count < TallestRow);
        Ui.Fill(drivers, own, (row, driver) => row.Setup(driver, _logo.Look.Primary));
    }
}

/// <summary>A team's row. The length of the band in the team's colour shows its points.</summary>
public class UIRaceWithFriendsResultsTeam : UIElement
{
    /// <summary>The width of the team's colour if the team has no points. It is always behind the place and the badge.</summary>
    private const float Badge = 108;

    public Label position, points, teamName;
    public UITeamLogo logo;
    public HeadPicture[] drivers;
    public Button playerButton;
    private string mPlayfabID = "", mPicture = "";
    private Graphic mBack = null!;
    private float mShare;
    private bool mMine, mComputer;
    private SKColor mColour;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 52;
        ui.Put("Back", out mBack).Fill();
        mBack.Painter = Paint;
        ui.Text(out position, "", TextStyles.LiveL, align: Align.End).AlongLeft(34, 8);
        ui.Row(row => row.Add(out logo).Size(40, 42)).AlongLeft(40, 60);
        ui.Name(out teamName).Fill(116, 0, 190);
        teamName.Plain = true;
        drivers = ui.Many<HeadPicture>(Team.CAR_COUNT);
        for (var i = 0; i < drivers.Length; i++) drivers[i].Node.Rect.AlongRight(42, 136 - i * 46, 5, 5);
        ui.Text(out points, "", TextStyles.NameL, align: Align.End).AlongRight(60, 20);
        ui.ClickableBox(out playerButton, _ => { }).Fill();
        playerButton.Clicked.AddPermanent(() => LeaderboardPlayerDialogBox.Open(mPlayfabID, teamName.Text, false, mPicture));
    }

    private void Paint(SKCanvas canvas, SKRect rect)
    {
        canvas.Save();
        using (var shape = new SKRoundRect(rect, Theme.Corner)) canvas.ClipRoundRect(shape, antialias: true);
        canvas.Fill(rect, mMine ? Theme.Mix(Theme.ChosenFoot, Theme.Dark2, .3f) : Theme.Dark2.Alpha(.94f));
        using var run = Shapes.LeanBox(new SKRect(-20, 0, Badge + (rect.Width - Badge - 120) * mShare, rect.Height), 0);
        var (near, far) = mComputer ? (.74f, .84f) : (.2f, .42f);
        canvas.Fill(run, mMine ? Shapes.Down(rect, Theme.ChosenTop, Theme.ChosenFoot) : Shapes.Across(rect, [Theme.Mix(mColour, Theme.Dark2, near).UnderBone(), Theme.Mix(mColour, Theme.Dark2, far).UnderBone()]));
        canvas.Restore();
    }

    public void Setup(TeamResult team, int place, int max)
    {
        (mMine, mComputer, mColour, mShare) = (team.Mine, team.Computer, team.Logo.Primary, team.Points / (float)max);
        (position.Text, points.Text, teamName.Text, logo.badge.Look) = ($"{place}", $"{team.Points}", team.Name, team.Logo);
        logo.botImage.Color = team.Logo.Primary;
        logo.Setup(team.Id, team.Picture, team.Membership);
        position.Color = points.Color = teamName.Color = team.Mine ? Theme.OnBone : team.Computer ? Theme.Bone2 : Theme.Bone;
        Ui.Fill(drivers, team.Drivers, (head, driver) => (head.Look, head.Team) = (driver, team.Logo.Primary));
        (mPlayfabID, mPicture) = (team.Id, team.Picture);
        playerButton.SetActive(team is { Id.Length: > 0, Computer: false });
        mBack.Repaint();
    }
}

/// <summary>One of the two cars' drivers, the better placed one first.</summary>
public class UIRaceWithFriendsResultsDriver : UIElement
{
    public HeadPicture portrait;
    public Label position, points, firstName, lastName;
    public Flag flag;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 92;
        ui.Node.Add<SurfaceGraphic>();
        ui.Put("Head", out portrait).AlongLeft(108);
        portrait.Corner = Theme.PanelCorner;
        ui.Flag(out flag, 22).At(124, 18, 22, 15.4f);
        ui.Small(out firstName).At(154, 17, 180, 18);
        ui.Heading(out lastName).At(124, 42, 220, 26).ShrinkToFit(16);
        firstName.Plain = lastName.Plain = true;
        ui.Text(out position, "", TextStyles.Clock, align: Align.End).Right(18, 14, 110, 40);
        ui.Text(out points, "", TextStyles.NameS, TextColour.Soft, Align.End).Right(20, 58, 120, 18);
    }

    public void Setup(FriendsRaceDriver driver, SKColor team)
    {
        (portrait.Look, portrait.Team) = (driver.Portrait, team);
        (firstName.Text, lastName.Text) = (driver.First, driver.Last);
        flag.SetNationality(driver.Country);
        position.Text = GameUtility.OrdinalString(driver.Position);
        points.SetLocalisedText(Texts.PointsTotal, driver.Points);
    }
}
