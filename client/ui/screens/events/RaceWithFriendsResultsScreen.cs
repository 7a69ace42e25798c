/*
 * Works out the standings of a race among friends and shows them. On entering, the screen has
 * FriendsRaceResults add up the finishing places of the cars; this gives the teams in order of
 * rank and the cards of the player's own drivers. Show then passes them to rows and cards that
 * Layout has already created, so the same elements are refilled rather than rebuilt. The rows rely
 * on the order of the list: a team's index is its place, and the first team's points set the scale
 * for the coloured bands.
 */
using Career;
using SkiaSharp;

/// <summary>A team's standing after a race among friends.</summary>
public sealed record TeamResult(
    string Name,
    LogoLook Logo,
    int Points,
    bool IsPlayersTeam,
    bool IsComputerTeam,
    string Id = "")
{
    public string ProfilePictureUrl { get; init; } = "";
    public VIPStatus Membership { get; init; } = VIPStatus.NotVIP;

    /// <summary>The faces of a friend's drivers, the better placed one first.</summary>
    public IReadOnlyList<PortraitLook> Drivers { get; init; } = [];
}

/// <summary>A driver of the player's team, with his place and his points.</summary>
public sealed record FriendsRaceDriver(
    PortraitLook Portrait,
    string Country,
    string First,
    string Last,
    int Position,
    int Points);

/// <summary>Computes the result of a race among friends. A team gets the points of both its cars.</summary>
public static class FriendsRaceResults
{
    /// <summary>
    /// Goes through the teams by index, gathers each one's cars from the finishing order, and adds
    /// up the points for their places. A team whose cars came 3rd and 8th gets the points for 3rd
    /// plus those for 8th. A team without a car in the results is left out, so the list may be
    /// shorter than TEAM_COUNT, or empty.
    /// </summary>
    public static (IReadOnlyList<TeamResult> Teams, IReadOnlyList<FriendsRaceDriver> Drivers) Result()
    {
        var game = Game.instance;
        var points = game.titleDataManager.balanceDataTable;
        // The place is taken from the position in driverResults, counted from 1, so that list has
        // to be in finishing order.
        var places = game.sessionManager.eventResultsManager.driverResults
            .Select((result, place) => (result.teamFrontend, result.driverCard, Place: place + 1)).ToArray();
        // Best is the place of the team's better car. It only settles ties in points, so it is
        // kept beside the result and not in it.
        var teams = new List<(TeamResult Team, int Best)>();
        var drivers = new List<FriendsRaceDriver>();
        foreach (var team in Enumerable.Range(0, TeamManager.TEAM_COUNT).Select(game.teamManager.GetTeamByIndex)
            .OfType<Team>())
        {
            if (TeamBadgesAndColours.IsBotExcludedFromRace(team)) continue;
            // FindAll keeps the finishing order. The portraits and driver cards below are
            // therefore already sorted, with the better placed driver first.
            var carResults = Array.FindAll(places, car => car.teamFrontend == team);
            if (carResults.Length == 0) continue;
            var isBot = team is OpponentTeam { isBot: true };
            var teamResult = new TeamResult(team.teamName, TeamBadgesAndColours.LogoOf(team),
                carResults.Sum(car => points.GetPWFPointsForPosition(car.Place)), team.isPlayersTeam, isBot,
                team.GetPlayfabID())
            {
                // Only friends' teams get portraits. Computer teams go without, and the player's
                // drivers are returned separately with names and places. A car whose card isn't a
                // DriverInventoryItem adds no portrait, though its points still count.
                ProfilePictureUrl = team.avatarURL, Membership = team.vipStatus,
                Drivers = isBot || team.isPlayersTeam
                    ? []
                    :
                    [
                        .. carResults.Select(car => car.driverCard).OfType<DriverInventoryItem>()
                            .Select(driver => TeamDriverPortraits.GetPortrait(team, driver))
                    ],
            };
            teams.Add((teamResult, carResults.Min(car => car.Place)));
            if (!team.isPlayersTeam) continue;
            foreach (var car in carResults)
                if (car.driverCard is { } driver)
                {
                    var data = DriverCardFactory.CreateCardData(driver);
                    drivers.Add(new(data.Portrait, data.Country, data.First, data.Last, car.Place,
                        points.GetPWFPointsForPosition(car.Place)));
                }
        }
        // Ranks by points, then by the better car. Of two teams with 20 points whose best cars
        // came 2nd and 4th, the one with the 2nd place is ahead. A car belongs to one team, so two
        // teams can't share a best place.
        return (
        [
            .. teams.OrderByDescending(entry => entry.Team.Points).ThenBy(entry => entry.Best)
                .Select(entry => entry.Team)
        ], drivers);
    }
}

/// <summary>
/// The result of a race among friends: the player's place in large type, and every team with a bar for its points.
/// </summary>
public class RaceWithFriendsResultsScreen : UIScreen
{
    /// <summary>
    /// The number of rows that Layout creates. Show hides the rows it doesn't need and has none for
    /// teams beyond this number.
    /// </summary>
    public const int MaxTeams = 10;

    /// <summary>
    /// The rows share the height of the list. It is divided by
    /// at least eight, so that a few rows don't become too tall.
    /// </summary>
    private const int MaxRowsAtFullHeight = 8;

    public UIRaceWithFriendsResultsDriver[] drivers;
    public UIRaceWithFriendsResultsTeam[] teams;
    public Label playerPosition, playerPoints;
    private ResultBackground mBackground = null!;
    private LogoGraphic mLogo = null!;
    private Label mTeamName = null!;
    private LayoutElement mEmptySpace = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        screenName = Texts.RaceWithFriends;
        navBarSettings = PostRace.GetNavigationBarSettings();
        page.Ui.Put("Rays", out mBackground).Fill();
        page.Ui.Text(out playerPosition, "", TextStyles.Result).At(24, 56, 520, 248).With<ResultNumberFontScaler>();
        page.Ui.Row(row =>
        {
            row.Put("Logo", out mLogo).Size(52, 52);
            row.Column(texts =>
            {
                texts.Title(out mTeamName).ShrinkToFit(24);
                texts.TextLine(out playerPoints, "", TextColour.Bone);
            }, 0).Grow();
        }, 16).BottomLeft(36, 336, 484, 64);
        mTeamName.IsPlainText = true;
        page.LayoutDrivers(column => drivers = column.AddMany<UIRaceWithFriendsResultsDriver>(2));
        page.Ui.Column(rows =>
        {
            teams = rows.AddMany<UIRaceWithFriendsResultsTeam>(MaxTeams);
            foreach (var team in teams) new PlacedElement(team.Node).Grow();
            rows.Box(name: "Rest").GetNode(out var emptySpace);
            // Kept so that Show can change the share of the height that this box takes below the
            // rows.
            mEmptySpace = emptySpace.GetOrAdd<LayoutElement>();
        }, 4, name: "Teams").AlongRight(696, 24, 72, 96);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        Run();
    }

    /// <summary>
    /// The press counts as handled even while PostRace can't continue yet, so nothing else reacts
    /// to it.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (PostRace.CanContinue) PostRace.ChangeScreen(UIScreenType.PostRaceSessionScreen);
        return NavigationButtonEvent.HandledByScreen;
    }

    public void Run()
    {
        var (results, own) = FriendsRaceResults.Result();
        Show(results, own);
    }

    /// <summary>
    /// Expects the results from best to worst. The large place, the team's name, the logo and the
    /// background are set when the loop comes to the player's own team. With five teams, confetti
    /// appears for indices 0 to 2, as 2 * 2 is less than 5, so for the first three places; with two
    /// teams only the winner gets it.
    /// </summary>
    public void Show(IReadOnlyList<TeamResult> results, IReadOnlyList<FriendsRaceDriver> own)
    {
        // The leader's points are the full length of a band. The minimum of 1 prevents a division
        // of zero by zero when no team has scored.
        var max = results.Count == 0 ? 1 : Math.Max(1, results[0].Points);
        for (var i = 0; i < teams.Length; i++)
        {
            teams[i].SetActive(i < results.Count);
            if (i >= results.Count) continue;
            teams[i].Setup(results[i], i + 1, max);
            if (!results[i].IsPlayersTeam) continue;
            playerPosition.Text = GameUtility.OrdinalString(i + 1);
            playerPoints.SetLocalisedText(Texts.PointsTotal, results[i].Points);
            mTeamName.Text = results[i].Name;
            mLogo.Look = results[i].Logo;
            mBackground.Team = results[i].Logo;
            // Shows confetti for any place in the upper half. A fixed place wouldn't do, because the number of teams
            // varies from two to ten.
            mBackground.HasConfetti = 2 * i < results.Count;
        }
        // With three teams the box weighs 5, next to the three rows. From eight teams on, the
        // weight would be zero or negative, so the box is switched off and the rows have the list
        // to themselves.
        mEmptySpace.FlexibleHeight = MaxRowsAtFullHeight - results.Count;
        mEmptySpace.Node.SetActive(results.Count < MaxRowsAtFullHeight);
        // Has to come after the loop, because the cards take their colour from mLogo, which the
        // loop sets.
        UIBuilder.Fill(drivers, own, (row, driver) => row.Setup(driver, mLogo.Look.Primary));
    }
}

/// <summary>A team's row. The length of the band in the team's colour shows its points.</summary>
public class UIRaceWithFriendsResultsTeam : UIElement
{
    /// <summary>
    /// The width of the coloured band if the team has no points. It
    /// is still wide enough to be behind the team's place and badge.
    /// </summary>
    private const float MinColourBandWidth = 108;

    public Label position, points, teamName;
    public UITeamLogo logo;
    public HeadPortrait[] drivers;
    public Button openProfileButton;
    private string mPlayfabID = "", mProfilePictureUrl = "";
    private Graphic mBackground = null!;
    /// <summary>
    /// From 0 for no points to 1 for as many as the leader. PaintBackground turns it into the
    /// length of the band.
    /// </summary>
    private float mFractionOfLeaderPoints;
    private bool mIsOwnTeam, mIsComputerTeam;
    private SKColor mColour;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 52;
        ui.Put("Back", out mBackground).Fill();
        mBackground.Painter = PaintBackground;
        ui.Text(out position, "", TextStyles.SlantedNameLarge, alignment: Align.End).AlongLeft(34, 8);
        ui.Row(row => row.Add(out logo).Size(40, 42)).AlongLeft(40, 60);
        ui.Name(out teamName).Fill(116, 0, 190);
        teamName.IsPlainText = true;
        drivers = ui.AddMany<HeadPortrait>(Team.CAR_COUNT);
        // The first driver, who is the better placed, is put furthest from the right edge, at 136,
        // and the next one 46 closer to it, at 90.
        for (var i = 0; i < drivers.Length; i++) drivers[i].Node.Rect.PlaceAlongRight(42, 136 - i * 46, 5, 5);
        ui.Text(out points, "", TextStyles.NameLarge, alignment: Align.End).AlongRight(60, 20);
        ui.ClickableBox(out openProfileButton, _ => { }).Fill();
        // Added once, for the life of the row. The handler reads the fields when it is clicked, so
        // it opens the team that Setup stored last.
        openProfileButton.Clicked.AddPermanent(() =>
            LeaderboardPlayerDialogBox.Open(mPlayfabID, teamName.Text, false, mProfilePictureUrl));
    }

    /// <summary>
    /// Paints the row's base, then the band on top, both clipped to the rounded corners. In a row
    /// 628 wide, the band ends at 108 without points, at 308 with half the leader's points and at
    /// 508 for the leader, which leaves 120 free on the right for the points. It starts at -20, so
    /// that its left end is cut off by the clip.
    /// </summary>
    private void PaintBackground(SKCanvas canvas, SKRect rect)
    {
        canvas.Save();
        using (var corners = new SKRoundRect(rect, Theme.CornerRadius)) canvas.ClipRoundRect(corners, antialias: true);
        canvas.Fill(rect,
            mIsOwnTeam
                ? Theme.Mix(Theme.SelectedControlBottomColour, Theme.DarkNavy, .3f)
                : Theme.DarkNavy.Alpha(.94f));
        using var run = ShapeUtility.SlantedBox(
            new SKRect(-20, 0, MinColourBandWidth + (rect.Width - MinColourBandWidth - 120) * mFractionOfLeaderPoints,
                rect.Height), 0);
        // Computer teams have much more navy mixed into their colour, so that friends' teams stand
        // out. The gradient spans the whole row and not the band, so a short band shows only its
        // left part.
        var (leftDarkness, rightDarkness) = mIsComputerTeam ? (.74f, .84f) : (.2f, .42f);
        canvas.Fill(run, mIsOwnTeam
            ? ShapeUtility.Down(rect, Theme.SelectedControlTopColour, Theme.SelectedControlBottomColour)
            : ShapeUtility.HorizontalGradient(rect, [
                Theme.Mix(mColour, Theme.DarkNavy, leftDarkness).DarkenForLightText(),
                Theme.Mix(mColour, Theme.DarkNavy, rightDarkness).DarkenForLightText()
            ]));
        canvas.Restore();
    }

    public void Setup(TeamResult team, int place, int max)
    {
        mIsOwnTeam = team.IsPlayersTeam;
        mIsComputerTeam = team.IsComputerTeam;
        mColour = team.Logo.Primary;
        // Without the cast this would be an integer division, and every team behind the leader
        // would get 0. With it, 9 of 36 points give .25.
        mFractionOfLeaderPoints = team.Points / (float)max;
        position.Text = $"{place}";
        points.Text = $"{team.Points}";
        teamName.Text = team.Name;
        logo.badge.Look = team.Logo;
        logo.botImage.Color = team.Logo.Primary;
        logo.Setup(team.Id, team.ProfilePictureUrl, team.Membership);
        var textColour = team.IsPlayersTeam ? Theme.TextOnLight
            : team.IsComputerTeam ? Theme.SoftTextColour
            : Theme.Bone;
        position.Color = points.Color = teamName.Color = textColour;
        UIBuilder.Fill(drivers, team.Drivers, (head, driver) =>
        {
            head.Look = driver;
            head.Team = team.Logo.Primary;
        });
        mPlayfabID = team.Id;
        mProfilePictureUrl = team.ProfilePictureUrl;
        // A profile needs an ID to be looked up, and computer teams have none to show. The
        // player's own row can be opened too.
        openProfileButton.SetActive(team is { Id.Length: > 0, IsComputerTeam: false });
        // The painter reads plain fields, which don't cause a repaint when they change, so this
        // has to follow the assignments above.
        mBackground.Repaint();
    }
}

/// <summary>A card with the result of one of the player's two drivers.</summary>
public class UIRaceWithFriendsResultsDriver : UIElement
{
    public HeadPortrait portrait;
    public Label position, points, firstName, lastName;
    public Flag flag;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 92;
        ui.Node.Add<UIElementBackground>();
        ui.Put("Head", out portrait).AlongLeft(108);
        portrait.Corner = Theme.PanelCornerRadius;
        ui.Flag(out flag, 22).At(124, 18, 22, 15.4f);
        ui.Small(out firstName).At(154, 17, 180, 18);
        ui.Heading(out lastName).At(124, 42, 220, 26).ShrinkToFit(16);
        firstName.IsPlainText = lastName.IsPlainText = true;
        ui.Text(out position, "", TextStyles.Clock, alignment: Align.End).Right(18, 14, 110, 40);
        ui.Text(out points, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Right(20, 58, 120, 18);
    }

    /// <summary>
    /// The points are those of this car alone, while the screen's header shows the total of the
    /// team. The colour comes from the screen, as the driver's record doesn't contain it.
    /// </summary>
    public void Setup(FriendsRaceDriver driver, SKColor team)
    {
        portrait.Look = driver.Portrait;
        portrait.Team = team;
        firstName.Text = driver.First;
        lastName.Text = driver.Last;
        flag.SetNationality(driver.Country);
        position.Text = GameUtility.OrdinalString(driver.Position);
        points.SetLocalisedText(Texts.PointsTotal, driver.Points);
    }
}
