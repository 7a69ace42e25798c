using Career;

/// <summary>
/// Compares the team's drivers, cars and headquarters with those of its
/// championship, or a driver who could be signed with the team's two drivers.
/// </summary>
public class ComparisonScreen : UIScreen
{
    public UIDriver[] playerDrivers;
    public UICarStatsWidget[] playerCars;
    public UIChampionshipStatComparision[] comparisons;
    public UIEngineer playerEngineer;
    public Label playerStaffCount;
    public Node lockedByTier;
    public Button ViewCarsButton;
    private Node _people = null!, _field = null!, _candidatePanel = null!;
    private Label _opens = null!;
    private readonly UIEditDeckDriverStatBar[][] _skills = new UIEditDeckDriverStatBar[3][];
    private HeadPicture _head = null!;
    private Label _firstName = null!, _lastName = null!, _overall = null!;
    private readonly Label[] _gains = new Label[2];
    private readonly Node[] _skillAreas = new Node[2];
    private DriverBalanceData? _candidate;

    /// <param name="candidate">The driver whom the player might sign; null to compare the team.</param>
    public static void Open(DriverBalanceData? candidate = null) => UIManager.instance.ChangeScreen(UIScreenType.ComparisonScreen, () =>
    {
        if (UIManager.instance.GetScreen<ComparisonScreen>() is { } screen) screen._candidate = candidate;
    });

    protected override void Layout(Ui ui) => ui.TwoCars(page =>
    {
        screenName = Texts.TeamCompared;
        navBarSettings = new() { showContinueButton = false };
        page.Foot = 256;
        (playerDrivers, playerCars) = (new UIDriver[2], new UICarStatsWidget[2]);
        page.First(half => Half(half, 0));
        page.Second(half => Half(half, 1));
        page.Ui.Row(row =>
        {
            row.Add(out UIChampionshipStatComparisonDriver drivers).Grow();
            row.Add(out UIChampionshipStatComparisonCar cars).Grow();
            row.Add(out UIChampionshipStatComparisonHeadquarters headquarters).Grow();
            comparisons = [drivers, cars, headquarters];
        }, 16, stretch: true).AlongBottom(144, 96, 24, 24).As(out _field);
        page.Ui.Box(Candidate).AlongBottom(216, 24, 24, 24).On(Surface.Panel).As(out _candidatePanel);
        page.Ui.Row(people =>
        {
            playerEngineer = people.Node.Add<UIEngineer>();
            people.Add(out playerEngineer.portrait).Size(60, 52);
            people.Column(names =>
            {
                names.Small(out playerEngineer.role);
                names.Name(out playerEngineer.lastName);
            }, -2).Fit(true, true);
            people.Heading(out playerEngineer.ovr);
            people.Space(24);
            people.TextLine(Texts.Staff);
            people.Heading(out playerStaffCount);
        }, 12).BottomLeft(24, 18, 800, 56).As(out _people);
        page.Ui.Row(locked =>
        {
            locked.Icon("lock", 18, TextColour.Faint);
            locked.TextLine(Texts.LeadEngineer, TextColour.Bone);
            locked.TextLine(out _opens);
        }).BottomLeft(24, 30, 800, 26).As(out lockedByTier);
        page.Second(out ViewCarsButton, Texts.ViewCars);
        playerEngineer.lastName.Plain = true;
    });

    private void Half(Ui half, int car)
    {
        var driver = playerDrivers[car] = half.Node.Add<UIDriver>();
        half.Put("Head", out driver.head).At(0, 0, 108, 84);
        driver.head.Corner = Theme.PanelCorner;
        half.Name(out driver.firstName, "", TextColour.Soft).At(128, 12, 260, 22);
        half.Title(out driver.lastName).At(128, 34, 320, 42).ShrinkToFit(24);
        half.Row(rating =>
        {
            rating.Heading(out _gains[car]);
            rating.Title(out driver.overall);
        }, 12, Align.End).Right(24, 34, 140, 42);
        driver.firstName.Plain = driver.lastName.Plain = true;
        half.Add(out playerCars[car]).Fill(24, 96, 24, 12);
        UIEditDeckDriverStatBar.LayAll(half, out _skills[car], 2).Fill(24, 92, 24, 8).As(out _skillAreas[car]);
    }

    private void Candidate(Ui panel)
    {
        panel.Put("Head", out _head).At(0, 0, 108, 84);
        _head.Corner = Theme.PanelCorner;
        panel.Name(out _firstName, "", TextColour.Soft).At(128, 12, 260, 22);
        panel.Title(out _lastName).At(128, 34, 320, 42).ShrinkToFit(24);
        panel.Text(out _overall, "", TextStyles.Title, align: Align.End).Right(24, 34, 100, 42);
        _firstName.Plain = _lastName.Plain = true;
        UIEditDeckDriverStatBar.LayAll(panel, out _skills[2], 3).AlongBottom(112, 8, 24, 24);
    }

    public override void OnStart()
    {
        base.OnStart();
        ViewCarsButton.Clicked.Add(MyTeamScreen.OpenAsCarScreen);
    }

    public override void OnEnter()
    {
        screenName = _candidate == null ? Texts.TeamCompared : Texts.Compare;
        base.OnEnter();
    }

    public override void Refresh()
    {
        base.Refresh();
        foreach (var comparison in comparisons) comparison.Refresh();
        for (var car = 0; car < 2; car++)
        {
            playerDrivers[car].Setup(Game.instance.player.team.GetCar(car).driver);
            playerCars[car].Setup(car);
        }
        var (factory, open) = (Game.instance.headquarters, Headquarters.IsOpen);
        lockedByTier.SetActive(!open);
        comparisons[^1].SetActive(open);
        _people.SetActive(open && factory.engineerManager.engineer != null);
        _opens.SetLocalisedText(Texts.HomeOpensInTier, Headquarters.UnlockTier + 1);
        playerEngineer.SetupLeadEngineer();
        GameUtility.SetOptionalTextIntValue(playerStaffCount, factory.GetCurrentStaff(), UIConstants.STAFF_ICON);
        ShowCandidate();
    }

    private void ShowCandidate()
    {
        var compares = _candidate != null;
        _candidatePanel.SetActive(compares);
        _field.SetActive(!compares);
        ViewCarsButton.SetActive(!compares);
        for (var car = 0; car < 2; car++)
        {
            playerCars[car].SetActive(!compares);
            _gains[car].SetActive(compares);
            _skillAreas[car].SetActive(compares);
        }
        if (_candidate == null) return;

        lockedByTier.SetActive(false);
        _people.SetActive(false);
        var card = Game.instance.inventoryManager.GetDriverCard(_candidate.ID);
        var data = card == null ? DriverCardData.Of(_candidate) : DriverFaces.Of(card);
        (_head.Quality, _head.Look) = (data.Quality, data.Portrait);
        (_firstName.Text, _lastName.Text) = (data.First, data.Last);
        GameUtility.SetOptionalTextIntValue(_overall, data.Rating);
        for (var car = 0; car < 2; car++)
        {
            if (Game.instance.player.team.GetCar(car).driver is not { } own) continue;
            GameUtility.SetOptionalTextIntValue(playerDrivers[car].overall, own.GetOwnOverall());
            _gains[car].ShowGain(own.GetOwnOverall() - data.Rating);
        }
        for (var i = 0; i < 6; i++)
        {
            var stat = (DriverBalanceData.DriverStats)i;
            var offered = card?.GetOwnStat(stat) ?? _candidate.GetStat(stat);
            _skills[2][i].SetupDriverStat(offered, stat);
            for (var car = 0; car < 2; car++)
            {
                if (Game.instance.player.team.GetCar(car).driver is not { } own) continue;
                _skills[car][i].SetupDriverStat(own.GetOwnStat(stat), stat);
                _skills[car][i].ShowChange(own.GetOwnStat(stat) - offered);
            }
        }
    }
}
