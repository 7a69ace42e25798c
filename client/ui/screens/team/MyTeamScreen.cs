/// <summary>
/// An overview of the team. One tab shows the drivers, the lead engineer and their contracts, the other one the cars.
/// </summary>
public class MyTeamScreen : UIScreen, IScreenWithTabs
{
    /// <summary>
    /// The order matters, because TabIndex converts these values to and from numbers: Team is 0 and
    /// Car is 1.
    /// </summary>
    public enum Mode { Team, Car }

    public Toggle teamToggle, carToggle;
    public Node teamObject;
    public UIMyTeamScreenCarObject carObject;
    public UITeamDriverCard[] drivers;
    public UIEngineer engineer;
    public Button engineerButton, renewButton, compareTeamButton;
    public UIHomeScreenSponsors sponsors;
    public Tile staffTile, strategyTile;
    /// <summary>
    /// The whole clickable card around the engineer. ShowTeam hides it if there is no engineer to
    /// show.
    /// </summary>
    private Node mEngineerPanel = null!;
    private Mode mCurrentMode;

    public Mode currentMode => mCurrentMode;
    /// <summary>
    /// The setter only stores the tab, so the page changes at the next Refresh. It doesn't check
    /// the range, and Refresh treats any value other than 0 as the car tab.
    /// </summary>
    int IScreenWithTabs.TabIndex { get => (int)mCurrentMode; set => mCurrentMode = (Mode)value; }

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.YourTeam;
        navBarSettings = new() { showBackground = false, showContinueButton = false };
        page.Add(out carObject).Fill();
        page.Ui.Box(team =>
        {
            team.Row(peopleRow =>
            {
                // The position in this array is also the car's index, which ShowTeam passes to
                // each card.
                drivers = peopleRow.AddMany<UITeamDriverCard>(Team.CAR_COUNT);
                foreach (var driver in drivers) new PlacedElement(driver.Node).Grow();
                peopleRow.ClickableBox(out engineerButton, LayoutEngineer).Grow().GetNode(out mEngineerPanel);
            }, 16, hasFullHeightChildren: true).Fill(24, 88, 24, 160);
            team.Row(tiles =>
            {
                tiles.Add(out Tile sponsorsTile).Width(220);
                sponsors = sponsorsTile.Node.Add<UIHomeScreenSponsors>();
                sponsors.tile = sponsorsTile;
                tiles.Add(out staffTile).Width(220);
                tiles.Add(out strategyTile).Width(220);
            }, 16, hasFullHeightChildren: true).BottomLeft(24, 24, 720, 120);
            team.Row(buttonRow =>
            {
                buttonRow.Button(out compareTeamButton, Texts.Compare, "podium").MinSize(112);
                buttonRow.MainButton(out renewButton, Texts.RenewContract, "").MinSize(220);
            }, 16, Align.End).BottomRight(24, 16, 480, 56);
        }, "Team").GetNode(out teamObject);
        page.Ui.Tabs(tabs =>
        {
            tabs.Tab(out teamToggle, Texts.Staff);
            tabs.Tab(out carToggle, Texts.Cars);
        }).At(364, 20, 400, 40);
    });

    private void LayoutEngineer(UIBuilder card)
    {
        card.Node.Add<UIElementBackground>();
        engineer = card.Node.Add<UIEngineer>();
        // Uses the portrait height of the driver cards, so that the text below starts at the same
        // height on all the cards in the row.
        card.Box(head => engineer.LayoutPortrait(head, UITeamDriverCard.PortraitHeight))
            .AlongTop(UITeamDriverCard.PortraitHeight);
        card.Column(column =>
        {
            column.Row(skillsRow =>
            {
                engineer.stats = new Label[3];
                for (var i = 0; i < engineer.stats.Length; i++)
                {
                    // A callback that captured i itself would share one variable with all passes
                    // of the loop. The copy gives each column its own index.
                    var skill = i;
                    skillsRow.Column(skillColumn =>
                    {
                        skillColumn.Small(UIEngineerStatBar.SkillNamesAndIcons[skill].Name);
                        skillColumn.Heading(out engineer.stats[skill]);
                    }, 0).ShareRowWidthEqually();
                }
            }, 8).Height(44);
            engineer.LayoutContract(column);
            column.Segments(out engineer.racesRemaningSlider, 8);
            column.Name(Texts.OutOfContract, TextColour.Bad).GetNode(out engineer.contractExpired);
        }, 8).Fill(24, UITeamDriverCard.PortraitHeight + 12, 24, 12);
    }

    public static void OpenAsTeamScreen() => Open(Mode.Team);
    public static void OpenAsCarScreen() => Open(Mode.Car);

    /// <summary>
    /// Hands the choice of tab to ChangeScreen as a callback, which looks up the screen only when
    /// it runs and does nothing if GetScreen returns null.
    /// </summary>
    private static void Open(Mode mode) => UIManager.instance.ChangeScreen(UIScreenType.MyTeamScreen,
        () => UIManager.instance.GetScreen<MyTeamScreen>()?.SetMode(mode));

    /// <summary>
    /// Only stores the mode. Whoever calls this on a visible page also has to call Refresh, as
    /// OnTabChanged does.
    /// </summary>
    public void SetMode(Mode mode) => mCurrentMode = mode;

    public override void OnStart()
    {
        base.OnStart();
        teamToggle.Changed.Add(on => OnTabChanged(on, Mode.Team));
        carToggle.Changed.Add(on => OnTabChanged(on, Mode.Car));
        engineerButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.LeadEngineerDetailsScreen));
        compareTeamButton.Clicked.Add(() => ComparisonScreen.Open());
        // Show returns false without opening if no contract has run out. The result can be ignored
        // here, because ShowTeam hides this button in that case.
        renewButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<RenewContractDialogBox>()?.Show());
        sponsors.tile.button.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.SponsorsScreen));
        staffTile.button.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.HireStaffScreen));
        strategyTile.button.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.DriverStrategyScreen));
    }

    private void OnTabChanged(bool on, Mode mode)
    {
        // Ignores the toggle that goes off. In a change from Team to Car, the team toggle's event
        // would otherwise set the mode back to the tab that the player has just left.
        if (!on) return;
        SetMode(mode);
        Refresh();
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // The pattern also covers a missing tutorial manager. If the lesson about parts is due,
        // this replaces the tab that was stored before, and Refresh then sets the toggles to
        // match.
        if (Game.instance.tutorialManager is { tutorialsActive: true } tutorial && tutorial.isPartsLessonDue)
            SetMode(Mode.Car);
    }

    public override void Refresh()
    {
        base.Refresh();
        // The toggles are set without events, because their handlers call Refresh, which would
        // lead straight back here. Only the open tab gets its content updated, so the hidden one
        // may be out of date until the player switches to it.
        var isTeamTabOpen = mCurrentMode == Mode.Team;
        (isTeamTabOpen ? teamToggle : carToggle).SetWithoutEvent(true);
        (isTeamTabOpen ? carToggle : teamToggle).SetWithoutEvent(false);
        teamObject.SetActive(isTeamTabOpen);
        carObject.SetActive(!isTeamTabOpen);
        if (isTeamTabOpen)
            ShowTeam();
        else
            carObject.Setup();
    }

    private void ShowTeam()
    {
        var game = Game.instance;
        var isHeadquartersOpen = Headquarters.IsOpen;
        for (var car = 0; car < drivers.Length; car++) drivers[car].Setup(car);
        // The test for the headquarters comes first, so that the engineer manager isn't read while
        // they are closed.
        mEngineerPanel.SetActive(isHeadquartersOpen && game.headquarters.engineerManager.engineer != null);
        engineer.SetupLeadEngineer();
        sponsors.Refresh();
        // A negative number of free staff is shown as 0, so -2 becomes 0. While the headquarters
        // are closed, the tile names the tier that opens them instead, one higher than the
        // constant: a value of 1 appears as 2.
        staffTile.Setup("staff", Theme.FromHex("8A9CF0"), Texts.Staff, isHeadquartersOpen
            ? Localisation.Format(Texts.HomeStaffFree, Math.Max(0, game.headquarters.GetAvalibleStaff()))
            : Localisation.Format(Texts.HomeOpensInTier, Headquarters.StaffUnlockTier + 1));
        // While the headquarters are closed, this tile stays visible to announce the tier but
        // can't be clicked. The strategy tile, in contrast, disappears until strategies are
        // unlocked.
        staffTile.button.Interactable = isHeadquartersOpen;
        strategyTile.SetActive(UIStrategy.AreStrategiesUnlocked);
        // Lists the trait of each car's strategy. A car for which any link in the chain is null
        // yields null, which OfType drops. Distinct compares the names before they are translated,
        // so two cars with the same trait give one entry, and no strategies at all give an empty
        // text.
        strategyTile.Setup("flag", Theme.FromHex("D9B98A"), Texts.Strategy,
            string.Join(", ", Enumerable.Range(0, Team.CAR_COUNT)
                .Select(car => game.player.team.GetCar(car).strategy?.data?.trait?.name)
                .OfType<string>().Distinct().Select(name => Localisation.Localise(name))));
        // Shows the button to renew contracts only if a driver would
        // sign again. The card of a driver who refuses says so.
        var driversToRenew = new[] { game.player.team.driver1, game.player.team.driver2 }
            .Where(driver => driver is { contractRunOut: true } && !driver.WillDriverNotSign()).ToArray();
        // With one driver who refuses and another whose contract still runs, the list is empty and
        // the button is hidden.
        renewButton.SetActive(driversToRenew.Length > 0);
        // One driver who accepts a renewal is enough for the label to offer it. The label speaks
        // of talks only if every driver in the list demands new terms.
        renewButton.Label.SetLocalisedText(Array.Exists(driversToRenew, driver => driver!.willRenewContract)
            ? Texts.RenewContract
            : Texts.ContractTalks);
    }
}

/// <summary>One of the two drivers, with his rating and how long his contract lasts.</summary>
public sealed class UITeamDriverCard : UIElement
{
    /// <summary>
    /// The name is placed from the bottom of this height: the first name from 208 to 231, the last
    /// name from 232 to 276, which leaves 10 free below it. A change moves these and the engineer's
    /// card as well.
    /// </summary>
    public const float PortraitHeight = 286;

    public UIDriver driver;
    public UIEditDeckDriverOverallStatBar overallStat;
    public Button button;
    /// <summary>
    /// The click handler is added once, before Setup has supplied a car. It reads this field at the
    /// time of the click, so it opens the car that was set last.
    /// </summary>
    private int mCarIndex;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        driver = ui.Node.Add<UIDriver>();
        ui.ClickableBox(out button, card =>
        {
            card.Box(head =>
            {
                head.Put("Sky", out driver.skyBehindPortrait).Fill();
                driver.skyBehindPortrait.Head = true;
                driver.skyBehindPortrait.FadeHeight = 0;
                driver.skyBehindPortrait.SunX = .76f;
                driver.skyBehindPortrait.SunY = .57f;
                head.Box(frame =>
                        frame.Put("Portrait", out driver.portrait).Right(4, 2, PortraitHeight - 4, PortraitHeight - 4))
                    .Clipped();
                driver.portrait.Crop = Crop.FullWidthBust;
                head.DarkenPortraitBottom();
                head.LargeText(out driver.overall).At(24, 10, 140, 84);
                head.Tag(out driver.carNumber).FitToContent(true, false).At(24, 98, 80, 24);
                head.TextLine(out driver.firstName, "", TextColour.Bone).At(24, PortraitHeight - 78, 200, 23);
                head.Title(out driver.lastName).At(24, PortraitHeight - 54, 340, 44).ShrinkToFit(24);
                driver.firstName.IsPlainText = driver.lastName.IsPlainText = true;
            }).AlongTop(PortraitHeight);
            card.Column(column =>
            {
                column.Add(out overallStat).Height(36);
                // The trait and the reason for a refusal share this space and would overlap. Setup
                // makes sure that only one of them is visible.
                column.Box(trait =>
                {
                    trait.Add(out driver.permanentTrait).Fill();
                    trait.Body(out driver.wontSignDetailsText, "", TextColour.Bad).Fill(0, 8, 0, 0)
                        .GetNode(out driver.wontSignObject);
                }).Height(66);
                column.TextLine(out driver.contractRacesRemaining).GetNode(out driver.contractObject);
                column.Name(Texts.OutOfContract, TextColour.Bad).GetNode(out var outOfContractLabel);
                column.Name(Texts.OutOfContract, TextColour.Bad).GetNode(out driver.wontSignExpiredObject);
                column.Segments(out driver.contractSlider, 8);
                column.Space();
                // Unlike in the dialog with both contracts, there is no renewal row on this card,
                // so the label is the only entry.
                driver.outOfContractObjects = [outOfContractLabel];
            }, 8).Fill(24, PortraitHeight + 12, 24, 12);
        }).Fill();
    }

    protected override void OnCreate()
    {
        driver.ConnectButtons();
        button.Clicked.AddPermanent(() => DriverDetailsScreen.OpenWithCarIndex(mCarIndex));
    }

    public void Setup(int car)
    {
        mCarIndex = car;
        var teamCar = Game.instance.player.team.GetCar(car);
        driver.Setup(teamCar.driver);
        // Has to follow driver.Setup, which updates the state of wontSignObject that is read here.
        driver.permanentTrait.SetActive(!driver.wontSignObject.IsSelfActive);
        // A car may have no driver. The rating bar needs one, so it is set up only if there is
        // one.
        if (teamCar.driver is { } card) overallStat.SetupDriverOverall(card, teamCar);
    }
}
