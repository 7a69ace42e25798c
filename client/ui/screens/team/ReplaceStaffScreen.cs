using Career;
/// <summary>A new driver has said yes: whose car does he get? Who walks away here makes him angry.</summary>
public class ReplaceStaffScreen : UIScreen
{
    public UIReplaceDriver newDriver, driverToReplace;
    public Button leftButton, rightButton, signButton;
    public Label selectionText, contractCost, contractStaff, contractCarQuality, contractRacesRemaining;
    public Segments contractSlider;
    private DriverInventoryItem mDriverToHire = null!;
    private int mCarIndex;
    private bool mCanReplaceBothDrivers;

    private static PlayerTeam Team => Game.instance.player.team;

    public static void OpenWithDriver(DriverInventoryItem driver) => UIManager.instance.ChangeScreen(UIScreenType.ReplaceStaffScreen,
        () => UIManager.instance.GetScreen<ReplaceStaffScreen>()?.SetDriverToHire(driver));

    public void SetDriverToHire(DriverInventoryItem driver) => mDriverToHire = driver;

    protected override void Layout(Ui ui) => ui.TwoCars(page =>
    {
        screenName = Texts.WhoMakesRoom;
        navBarSettings = new() { showContinueButton = false };
        page.Foot = 248;
        page.First(half =>
        {
            half.Add(out newDriver).Fill();
            half.Add(out newDriver.driver.permanentTrait).AlongFoot(60, 20, 24, 24).Drops();
        });
        page.Second(half =>
        {
            half.Add(out driverToReplace).Fill();
            half.IconButton(out leftButton, "back").Foot(24, 24, 48, 48);
            half.IconButton(out rightButton, "forward").FootRight(24, 24, 48, 48);
            half.Text(out selectionText, "", Cut.NameM, Ink.Soft, Align.Centre).AlongFoot(22, 37, 80, 80);
        });
        page.Ui.Row(terms =>
        {
            Term(terms, Texts.Contract, out contractRacesRemaining);
            Term(terms, Texts.SigningCost, out contractCost);
            Term(terms, Texts.TermStaff, out contractStaff);
            Term(terms, Texts.Car, out contractCarQuality);
        }, 16, stretch: true).Pad(24, 16, 24, 16).On(Surface.Panel).AlongFoot(128, 96, 24, 24);
        page.Ui.Segments(out contractSlider, 8).AlongFoot(10, 112, 48, 48);
        page.Main(out signButton, Texts.Sign, "contract");
    });

    private static void Term(Ui terms, string name, out Label value)
    {
        Label made = null!;
        terms.Column(column =>
        {
            column.Small(name);
            column.Heading(out made);
        }, 2).Grow();
        value = made;
    }

    public override void OnStart()
    {
        base.OnStart();
        leftButton.Clicked.Add(OnDriverChange);
        rightButton.Clicked.Add(OnDriverChange);
        signButton.Clicked.Add(HireDriver);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        Setup();
    }

    private void Setup()
    {
        var row = ContractLooks.Row(mDriverToHire);
        var staff = row.Staff[Math.Clamp(DriverContracts.GetStaffOption(), 0, row.Staff.Length - 1)];
        var cost = row.Costs[Math.Clamp(DriverContracts.GetContractOption(), 0, row.Costs.Length - 1)];
        var length = DriverContracts.GetContractLength();
        contractCarQuality.Text = ContractLooks.CarQuality(DriverContracts.GetCarQuality());
        contractStaff.Text = ContractLooks.Staff(staff);
        contractCost.Text = ContractLooks.Money(ContractLooks.Cost(mDriverToHire, cost));
        contractRacesRemaining.Text = ContractLooks.Races(length);
        (contractSlider.Count, contractSlider.Filled) = (length, length);

        var free = Game.instance.headquarters.GetAvalibleStaff();
        var (first, second) = (Team.GetCar(0).driver, Team.GetCar(1).driver);
        var (firstCan, secondCan) = (free + (first?.contractDetails?.Staff ?? 0) >= staff, free + (second?.contractDetails?.Staff ?? 0) >= staff);
        mCanReplaceBothDrivers = firstCan && secondCan;
        mCarIndex = mCanReplaceBothDrivers ? LeavesFirst(first, second) : firstCan ? 0 : 1;
        leftButton.Interactable = rightButton.Interactable = mCanReplaceBothDrivers;
        newDriver.Setup(mDriverToHire, Texts.Joins);
        SetupDriverToReplace();
    }

    /// <summary>Whose contract is over, or sooner over.</summary>
    private static int LeavesFirst(DriverInventoryItem? first, DriverInventoryItem? second)
    {
        if (first is not { contractRaceCount: >= 1 }) return 0;
        return second is not { contractRaceCount: >= 1 } || second.contractRaceCount < first.contractRaceCount ? 1 : 0;
    }

    private void SetupDriverToReplace()
    {
        selectionText.Text = mCanReplaceBothDrivers ? $"{mCarIndex + 1}/2" : "1/1";
        driverToReplace.Setup(Team.GetCar(mCarIndex).driver, Texts.Leaves);
        newDriver.CompareWith(Team.GetCar(mCarIndex).driver);
    }

    private void OnDriverChange()
    {
        if (!mCanReplaceBothDrivers) return;
        mCarIndex = 1 - mCarIndex;
        SetupDriverToReplace();
    }

    private void HireDriver()
    {
        signButton.Interactable = false;
        TalkingToPlayfabDialogBox.ShowModal();
        mDriverToHire.isNewSigning = true;
        DriverContracts.HireDriver(mDriverToHire, mCarIndex, OnDriverHired, () => signButton.Interactable = true);
    }

    private void OnDriverHired()
    {
        TalkingToPlayfabDialogBox.HideModal();
        signButton.Interactable = true;
        UIManager.instance.ClearBackStack();
        UIManager.instance.ChangeScreen(UIScreenType.DriverScreen);
        TeamNews.About(SourceEnum.Source.DriverHired, mDriverToHire);
    }

    public override NavigationButtonEvent OnBackButton()
    {
        UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?.Show(null, Texts.Cancel, PissOffDriver, Texts.Confirm, Texts.WalkAwayInfo, Texts.WalkAwayTitle);
        return NavigationButtonEvent.HandledByScreen;
    }

    private void PissOffDriver()
    {
        TalkingToPlayfabDialogBox.ShowModal();
        DriverContracts.PissOffDriver(mDriverToHire, OnDriverPissedOff);
    }

    private void OnDriverPissedOff()
    {
        TalkingToPlayfabDialogBox.HideModal();
        DriverDetailsScreen.OpenWithDriver(mDriverToHire);
        TeamNews.About(SourceEnum.Source.DriverNegotiationFailed, mDriverToHire);
    }
}

/// <summary>Who comes or who goes, with his skills.</summary>
public class UIReplaceDriver : UIElement
{
    public UIDriver driver;
    public Label role, gain;
    private DriverInventoryItem? _card;

    protected override void Layout(Ui ui)
    {
        driver = ui.Node.Add<UIDriver>();
        ui.Box(head =>
        {
            head.Put("Sky", out driver.sky).Fill();
            (driver.sky.Head, driver.sky.Sinks, driver.sky.SunX, driver.sky.SunY) = (true, 0, .76f, .57f);
            head.Box(frame => frame.Put("Portrait", out driver.portrait).Right(30, 2, 190, 190)).Clipped();
            driver.portrait.Crop = Crop.Bust;
            head.Plate(out role, "", Theme.Ink4).Fit(true, false).At(24, 20, 120, 26);
            head.Numeral(out driver.overall).At(24, 50, 140, 84);
            head.Name(out driver.rarity).At(150, 84, 180, 22);
            head.Text(out gain, "", Cut.NameL).At(150, 58, 90, 26);
            head.Title(out driver.lastName).At(24, 134, 350, 44).Shrinks(24);
            driver.lastName.Plain = true;
        }).Along(184);
        ui.Grid(grid => driver.driverStats = grid.Many<UIEditDeckDriverStatBar>(6), 160, 36, 3, 24, true)
            .With<GridGroup>(grid => grid.RowSpacing = 10).Along(82, 204, 24, 24);
    }

    public void Setup(DriverInventoryItem? card, string what)
    {
        _card = card;
        driver.Setup(card);
        role.Say(what);
        gain.Text = "";
    }

    /// <summary>What he does better than another one, and what he doesn't.</summary>
    public void CompareWith(DriverInventoryItem? other)
    {
        if (_card == null || other == null) return;
        var more = _card.GetOverallStat() - other.GetOverallStat();
        gain.Text = more == 0 ? "" : $"{more:+0;−0}";
        gain.Color = more > 0 ? Theme.Good : Theme.Bad;
        for (var i = 0; i < driver.driverStats.Length; i++)
            driver.driverStats[i].ShowChange(_card.GetStat((DriverBalanceData.DriverStats)i) - other.GetStat((DriverBalanceData.DriverStats)i));
    }
}
