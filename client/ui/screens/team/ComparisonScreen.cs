using Career;

/// <summary>The whole team on one page: drivers, cars and headquarters against the field.</summary>
public class ComparisonScreen : UIScreen
{
    public UIDriver[] playerDrivers;
    public UICarStatsWidget[] playerCars;
    public UIChampionshipStatComparision[] comparisons;
    public UIEngineer playerEngineer;
    public Label playerStaffCount;
    public Node lockedByTier;
    public Button ViewCarsButton;
    private Node _people = null!;
    private Label _opens = null!;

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
        }, 16, stretch: true).AlongFoot(144, 96, 24, 24);
        page.Ui.Row(people =>
        {
            playerEngineer = people.Node.Add<UIEngineer>();
            people.Add(out playerEngineer.portrait).Size(60, 52);
            people.Column(names =>
            {
                names.Small(Texts.LeadEngineer);
                names.Name(out playerEngineer.lastName);
            }, -2).Fit(true, true);
            people.Heading(out playerEngineer.ovr);
            people.Space(24);
            people.Words(Texts.Staff);
            people.Heading(out playerStaffCount);
        }, 12).Foot(24, 18, 800, 56).As(out _people);
        page.Ui.Row(locked =>
        {
            locked.Icon("lock", 18, Ink.Faint);
            locked.Words(Texts.LeadEngineer, Ink.Bone);
            locked.Words(out _opens);
        }).Foot(24, 30, 800, 26).As(out lockedByTier);
        page.Second(out ViewCarsButton, Texts.ViewCars);
        playerEngineer.lastName.Plain = true;
    });

    private void Half(Ui half, int car)
    {
        var driver = playerDrivers[car] = half.Node.Add<UIDriver>();
        half.Put("Head", out driver.head).At(0, 0, 108, 84);
        driver.head.Corner = Theme.PanelCorner;
        half.Name(out driver.firstName, "", Ink.Soft).At(128, 12, 260, 22);
        half.Title(out driver.lastName).At(128, 34, 320, 42).Shrinks(24);
        half.Text(out driver.overall, "", Cut.Title, align: Align.End).Right(24, 34, 100, 42);
        driver.firstName.Plain = driver.lastName.Plain = true;
        half.Add(out playerCars[car]).Fill(24, 96, 24, 12);
    }

    public override void OnStart()
    {
        base.OnStart();
        ViewCarsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.GarageScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        for (var car = 0; car < 2; car++)
        {
            playerDrivers[car].Setup(Game.instance.player.team.GetCar(car).driver);
            playerCars[car].Setup(car);
        }
        var (factory, opens) = (Game.instance.headquarters, Game.instance.titleDataManager.balanceDataTable.staffUnlockTier);
        var open = Game.instance.player.playerChampionshipData.currentSeriesID >= opens;
        lockedByTier.SetActive(!open);
        _people.SetActive(open && factory.engineer != null);
        _opens.Say(Texts.HomeOpensInTier, opens + 1);
        playerEngineer.SetupLeadEngineer();
        GameUtility.SetOptionalTextIntValue(playerStaffCount, factory.GetCurrentStaff(), UIConstants.STAFF_ICON);
    }
}
