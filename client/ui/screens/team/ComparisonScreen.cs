/*
 * Builds one page that serves two comparisons, chosen by _candidate: null compares the team with
 * its championship, and a driver sets his skills against those of the team's two drivers. Open
 * stores the choice in the callback that it hands to ChangeScreen, OnEnter picks the title by it,
 * and Refresh the content. Layout creates the controls for both comparisons in the same places, so
 * only one set may be visible. Refresh therefore fills the team's view first and calls
 * ShowCandidate last, which switches the overlapping parts and fills in the candidate.
 */
using Career;

/// <summary>
/// Compares the team's drivers, cars and headquarters with the usual ones in its
/// championship. Can also compare a driver whom the player might sign with his two drivers.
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
    private Node _staffRow = null!, _championshipPanel = null!, _candidatePanel = null!;
    private Label _unlockTierLabel = null!;
    /// <summary>
    /// Rows 0 and 1 belong to the team's two cars and row 2 to the candidate. Within a row, the
    /// index is the number of the skill.
    /// </summary>
    private readonly UIEditDeckDriverStatBar[][] _skillBars = new UIEditDeckDriverStatBar[3][];
    private HeadPortrait _candidateHead = null!;
    private Label _candidateFirstName = null!, _candidateLastName = null!, _candidateRating = null!;
    private readonly Label[] _ratingDifferences = new Label[2];
    private readonly Node[] _skillAreas = new Node[2];
    /// <summary>
    /// Stays set after the page closes. The next call of Open replaces it, with null unless a
    /// driver is given.
    /// </summary>
    private DriverBalanceData? _candidate;

    /// <param name="candidate">The driver whom the player might sign; null to compare the team.</param>
    public static void Open(DriverBalanceData? candidate = null) => UIManager.instance.ChangeScreen(
        UIScreenType.ComparisonScreen, () =>
        {
            // Assigns null as well, so that opening the page for the team ends an earlier
            // comparison with a candidate.
            if (UIManager.instance.GetScreen<ComparisonScreen>() is { } screen) screen._candidate = candidate;
        });

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.TeamCompared;
        navBarSettings = new() { showContinueButton = false };
        page.FooterHeight = 256;
        playerDrivers = new UIDriver[2];
        playerCars = new UICarStatsWidget[2];
        page.LayoutFirstCar(carPanel => LayoutPageHalf(carPanel, 0));
        page.LayoutSecondCar(carPanel => LayoutPageHalf(carPanel, 1));
        page.Ui.Row(row =>
        {
            row.Add(out UIChampionshipStatComparisonDriver drivers).Grow();
            row.Add(out UIChampionshipStatComparisonCar carComparison).Grow();
            row.Add(out UIChampionshipStatComparisonHeadquarters headquarters).Grow();
            // The headquarters must stay last, because Refresh hides comparisons[^1] while the
            // headquarters are locked.
            comparisons = [drivers, carComparison, headquarters];
        }, 16, hasFullHeightChildren: true).AlongBottom(144, 96, 24, 24).GetNode(out _championshipPanel);
        // Shares the bottom of the page with the championship row above, so ShowCandidate shows
        // just one of the two.
        page.Ui.Box(LayoutCandidate).AlongBottom(216, 24, 24, 24).On(Surface.Panel).GetNode(out _candidatePanel);
        page.Ui.Row(staffRow =>
        {
            playerEngineer = staffRow.Node.Add<UIEngineer>();
            staffRow.Add(out playerEngineer.portrait).Size(60, 52);
            staffRow.Column(namesColumn =>
            {
                namesColumn.Small(out playerEngineer.role);
                namesColumn.Name(out playerEngineer.lastName);
            }, -2).FitToContent(true, true);
            staffRow.Heading(out playerEngineer.ovr);
            staffRow.Space(24);
            staffRow.TextLine(Texts.Staff);
            staffRow.Heading(out playerStaffCount);
        }, 12).BottomLeft(24, 18, 800, 56).GetNode(out _staffRow);
        page.Ui.Row(locked =>
        {
            locked.Icon("lock", 18, TextColour.Faint);
            locked.TextLine(Texts.LeadEngineer, TextColour.Bone);
            locked.TextLine(out _unlockTierLabel);
        }).BottomLeft(24, 30, 800, 26).GetNode(out lockedByTier);
        page.Second(out ViewCarsButton, Texts.ViewCars);
        playerEngineer.lastName.IsPlainText = true;
    });

    /// <summary>
    /// Builds the half for car 0 or 1 and stores its controls under that index. The car's
    /// statistics and the driver's skills fill nearly the same area; ShowCandidate makes one of
    /// them visible.
    /// </summary>
    private void LayoutPageHalf(UIBuilder carPanel, int car)
    {
        var driver = playerDrivers[car] = carPanel.Node.Add<UIDriver>();
        carPanel.Put("Head", out driver.head).At(0, 0, 108, 84);
        driver.head.Corner = Theme.PanelCornerRadius;
        carPanel.Name(out driver.firstName, "", TextColour.Soft).At(128, 12, 260, 22);
        carPanel.Title(out driver.lastName).At(128, 34, 320, 42).ShrinkToFit(24);
        carPanel.Row(rating =>
        {
            rating.Heading(out _ratingDifferences[car]);
            rating.Title(out driver.overall);
        }, 12, Align.End).Right(24, 34, 140, 42);
        driver.firstName.IsPlainText = driver.lastName.IsPlainText = true;
        carPanel.Add(out playerCars[car]).Fill(24, 96, 24, 12);
        UIEditDeckDriverStatBar.LayoutAllSkills(carPanel, out _skillBars[car], 2).Fill(24, 92, 24, 8)
            .GetNode(out _skillAreas[car]);
    }

    private void LayoutCandidate(UIBuilder panel)
    {
        panel.Put("Head", out _candidateHead).At(0, 0, 108, 84);
        _candidateHead.Corner = Theme.PanelCornerRadius;
        panel.Name(out _candidateFirstName, "", TextColour.Soft).At(128, 12, 260, 22);
        panel.Title(out _candidateLastName).At(128, 34, 320, 42).ShrinkToFit(24);
        panel.Text(out _candidateRating, "", TextStyles.Title, alignment: Align.End).Right(24, 34, 100, 42);
        _candidateFirstName.IsPlainText = _candidateLastName.IsPlainText = true;
        UIEditDeckDriverStatBar.LayoutAllSkills(panel, out _skillBars[2], 3).AlongBottom(112, 8, 24, 24);
    }

    public override void OnStart()
    {
        base.OnStart();
        ViewCarsButton.Clicked.Add(MyTeamScreen.OpenAsCarScreen);
    }

    public override void OnEnter()
    {
        // Chosen on each entry, because the same screen object is used with and without a
        // candidate.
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
        var headquarters = Game.instance.headquarters;
        var isHeadquartersUnlocked = Headquarters.IsOpen;
        // Gives three cases: locked headquarters show the line with the lock, open ones with a
        // lead engineer show the staff row, and open ones without an engineer show neither.
        lockedByTier.SetActive(!isHeadquartersUnlocked);
        comparisons[^1].SetActive(isHeadquartersUnlocked);
        _staffRow.SetActive(isHeadquartersUnlocked && headquarters.engineerManager.engineer != null);
        // The text shows a number one higher than the constant, so a StaffUnlockTier of 2 would
        // read as 3.
        _unlockTierLabel.SetLocalisedText(Texts.HomeOpensInTier, Headquarters.StaffUnlockTier + 1);
        playerEngineer.SetupLeadEngineer();
        GameUtility.SetOptionalTextIntValue(playerStaffCount, headquarters.GetCurrentStaff(), UIConstants.STAFF_ICON);
        // Has to run last: it hides the lock line and the staff row, which the lines above may
        // have shown, and writes other overall ratings for the drivers.
        ShowCandidate();
    }

    /// <summary>
    /// Also runs without a candidate, because it must then bring back the parts that an earlier
    /// comparison has hidden. Only the part after the null check needs a driver.
    /// </summary>
    private void ShowCandidate()
    {
        var isComparingCandidate = _candidate != null;
        _candidatePanel.SetActive(isComparingCandidate);
        _championshipPanel.SetActive(!isComparingCandidate);
        ViewCarsButton.SetActive(!isComparingCandidate);
        for (var car = 0; car < 2; car++)
        {
            playerCars[car].SetActive(!isComparingCandidate);
            _ratingDifferences[car].SetActive(isComparingCandidate);
            _skillAreas[car].SetActive(isComparingCandidate);
        }
        if (_candidate == null) return;

        // Both rows lie at the bottom left, where the candidate's panel is now, and Refresh has
        // set them without regard to the candidate.
        lockedByTier.SetActive(false);
        _staffRow.SetActive(false);
        var card = Game.instance.inventoryManager.GetDriverCard(_candidate.ID);
        // Uses the player's own card for this driver if there is one, and otherwise the driver's
        // balance data. The skills below follow the same choice.
        var data = card == null ? DriverCardData.FromDriver(_candidate) : DriverCardFactory.CreateCardData(card);
        _candidateHead.Quality = data.Quality;
        _candidateHead.Look = data.Portrait;
        _candidateFirstName.Text = data.First;
        _candidateLastName.Text = data.Last;
        GameUtility.SetOptionalTextIntValue(_candidateRating, data.Rating);
        for (var car = 0; car < 2; car++)
        {
            if (Game.instance.player.team.GetCar(car).driver is not { } ownDriver) continue;
            // Replaces the rating from Setup with one without the team's bonuses, which the
            // candidate's skills leave out too.
            GameUtility.SetOptionalTextIntValue(playerDrivers[car].overall,
                ownDriver.GetOverallRatingWithoutTeamBonuses());
            // Own rating minus the candidate's: 80 against 75 gives 5, and 70 against 75 gives -5.
            // A positive number means that the player's present driver is better.
            _ratingDifferences[car].ShowGain(ownDriver.GetOverallRatingWithoutTeamBonuses() - data.Rating);
        }
        for (var i = 0; i < 6; i++)
        {
            // The number serves both as the skill and as the position of its bar, so the bars must
            // be in the order of the DriverStats values 0 to 5.
            var stat = (DriverBalanceData.DriverStats)i;
            var candidateSkill = card?.GetStatWithoutTeamBonuses(stat) ?? _candidate.GetStat(stat);
            _skillBars[2][i].SetupDriverStat(candidateSkill, stat);
            for (var car = 0; car < 2; car++)
            {
                if (Game.instance.player.team.GetCar(car).driver is not { } ownDriver) continue;
                _skillBars[car][i].SetupDriverStat(ownDriver.GetStatWithoutTeamBonuses(stat), stat);
                // Uses the same direction as the ratings, own value minus the candidate's, so that
                // the signs on the page agree.
                _skillBars[car][i].ShowValueChange(ownDriver.GetStatWithoutTeamBonuses(stat) - candidateSkill);
            }
        }
    }
}
