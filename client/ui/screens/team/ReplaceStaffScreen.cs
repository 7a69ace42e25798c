using Career;

/// <summary>
/// Lets the player choose which of his two drivers leaves for a new one. If the
/// player leaves the page without signing the new driver, that driver gets angry.
/// </summary>
public class ReplaceStaffScreen : UIScreen
{
    private const int TutorialStepsWithTweetByNewDriver = 5;

    public UIReplacementDriver newDriver, driverToReplace;
    public UIArrowSelection selection;
    public Button signButton;
    public Label contractCost, contractStaff, contractCarQuality, contractRacesRemaining;
    public SegmentedBar contractSlider;
    private DriverInventoryItem mDriverToHire = null!;
    private int mCarIndex, mStaffNeededByNewDriver, mSigningCost;

    private static PlayerTeam Team => Game.instance.player.team;

    public static void OpenWithDriver(DriverInventoryItem driver)
    {
        // Restores the terms to which this driver has agreed, because
        // later talks with another driver may have replaced them.
        if (driver.encodedContractOffer.Count > 3)
            DriverContracts.SetContractOptions(driver.dealOfferCarQuality, driver.dealOfferContractCost,
                driver.dealOfferContractStaff, driver.dealOfferContractLength);
        UIManager.instance.ChangeScreen(UIScreenType.ReplaceStaffScreen,
            () => UIManager.instance.GetScreen<ReplaceStaffScreen>()?.SetDriverToHire(driver));
    }

    public void SetDriverToHire(DriverInventoryItem driver) => mDriverToHire = driver;

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.WhoMakesRoom;
        navBarSettings = new() { showContinueButton = false, showHomeButton = false, showCalendarButton = false };
        page.FooterHeight = 196;
        page.LayoutFirstCar(driverPanel =>
        {
            driverPanel.Add(out newDriver).Fill();
            driverPanel.Add(out newDriver.driver.permanentTrait).AlongBottom(60, 20, 24, 24);
        });
        page.LayoutSecondCar(driverPanel =>
        {
            driverPanel.Add(out driverToReplace).Fill();
            driverPanel.Add(out selection).AlongBottom(52, 24, 24, 24);
            selection.isListCyclic = true;
        });
        page.Ui.Row(row =>
        {
            AddContractTerm(row, Texts.Contract, out contractRacesRemaining);
            var length = new UIBuilder(contractRacesRemaining.Node.Parent!);
            length.Space(4);
            length.Segments(out contractSlider, 8).Height(6);
            AddContractTerm(row, Texts.SigningCost, out contractCost);
            AddContractTerm(row, Texts.TermStaff, out contractStaff);
            AddContractTerm(row, Texts.Car, out contractCarQuality);
        }, 16, hasFullHeightChildren: true).Pad(24, 12, 24, 12).On(Surface.Panel).AlongBottom(84, 96, 24, 24);
        page.MainButton(out signButton, Texts.Sign, "contract");
    });

    private static void AddContractTerm(UIBuilder termsArea, string name, out Label value)
    {
        Label label = null!;
        termsArea.Column(column =>
        {
            column.Small(name);
            column.Heading(out label);
        }, 2).ShareRowWidthEqually();
        value = label;
    }

    /// <summary>
    /// Opens the page for a driver who has agreed to a contract. If the player lacks the
    /// money or the staff for it, says so instead, because he could only leave the page
    /// by rejecting the driver.
    /// </summary>
    public static void OpenIfPlayerCanSign(DriverInventoryItem driver)
    {
        if (CanSign(driver))
            OpenWithDriver(driver);
        else if (GetMissingMoney(driver) is > 0 and var missingMoney)
            ShowMissingMoney(missingMoney);
        else
            ShowMissingStaff();
    }

    /// <summary>Whether the player has the money and the staff for the terms to which the driver has agreed.</summary>
    public static bool CanSign(DriverInventoryItem driver)
    {
        if (driver.encodedContractOffer.Count < 4) return true;
        var requiredStaffCount = driver.career.ContractTerms.Staff[driver.dealOfferContractStaff];
        return GetMissingMoney(driver) <= 0
            && Enumerable.Range(0, PlayerTeam.CAR_COUNT).Any(car => CanDriverBeReplaced(car, requiredStaffCount));
    }

    /// <summary>How much more the driver's agreed terms cost than the player has; not above 0 if he can pay.</summary>
    private static int GetMissingMoney(DriverInventoryItem driver) => ContractFormatter.ApplySigningDiscount(driver,
            driver.career.ContractTerms.Costs[driver.dealOfferContractCost])
        - Game.instance.financeManager.money;

    private static void ShowMissingMoney(int amount) => UIManager.instance.dialogBoxManager.GetDialog<MoneyDialogBox>()
        ?.Show(MoneyDialogBox.Mode.InsufficientFunds, amount);

    private static void ShowMissingStaff() => UIManager.instance.dialogBoxManager.GetDialog<StaffDialogBox>()
        ?.Show(StaffDialogBox.State.InsufficientStaff);

    private static bool CanDriverBeReplaced(int car, int requiredStaffCount) =>
        Game.instance.headquarters.GetAvalibleStaff() + (Team.GetCar(car).driver?.contractDetails?.Staff ?? 0)
        >= requiredStaffCount;

    public override void OnStart()
    {
        base.OnStart();
        signButton.Clicked.Add(HireDriver);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mCarIndex = GetIndexOfShorterContract(Team.GetCar(0).driver, Team.GetCar(1).driver);
    }

    public override void Refresh()
    {
        base.Refresh();
        var row = mDriverToHire.career.ContractTerms;
        mStaffNeededByNewDriver = row.Staff[Math.Clamp(DriverContracts.GetStaffOption(), 0, row.Staff.Length - 1)];
        mSigningCost = ContractFormatter.ApplySigningDiscount(mDriverToHire,
            row.Costs[Math.Clamp(DriverContracts.GetContractOption(), 0, row.Costs.Length - 1)]);
        contractCarQuality.Text = ContractFormatter.FormatCarQuality(DriverContracts.GetCarQuality());
        contractStaff.Text = ContractFormatter.FormatStaffCount(mStaffNeededByNewDriver);
        contractCost.Text = ContractFormatter.FormatMoney(mSigningCost);
        contractRacesRemaining.SetLocalisedText(Texts.ContractRacesLeft, DriverContracts.GetContractLength());
        contractSlider.Count = contractSlider.FilledCount = DriverContracts.GetContractLength();

        // Lets the player choose which of his two drivers leaves. A driver who leaves frees the staff who work for him.
        // If only one of the two would free enough staff for the new driver, that one has to leave.
        var canChooseDriver = CanDriverBeReplaced(0, mStaffNeededByNewDriver)
            && CanDriverBeReplaced(1, mStaffNeededByNewDriver);
        if (!canChooseDriver) mCarIndex = CanDriverBeReplaced(0, mStaffNeededByNewDriver) ? 0 : 1;
        string[] places = canChooseDriver ? ["1/2", "2/2"] : ["1/1"];
        selection.Setup(places, OnDriverChange, inDefaultIndex: canChooseDriver ? mCarIndex : 0);
        selection.SetInteractable(canChooseDriver);
        newDriver.Setup(mDriverToHire, Texts.Joins);
        SetupDriverToReplace();
    }

    /// <summary>The index of the car whose driver's contract has run out or ends first.</summary>
    private static int GetIndexOfShorterContract(DriverInventoryItem? first, DriverInventoryItem? second)
    {
        if (first is not { contractRaceCount: >= 1 }) return 0;
        return second is not { contractRaceCount: >= 1 } || second.contractRaceCount < first.contractRaceCount ? 1 : 0;
    }

    private void SetupDriverToReplace()
    {
        driverToReplace.Setup(Team.GetCar(mCarIndex).driver, Texts.Leaves);
        newDriver.CompareWith(Team.GetCar(mCarIndex).driver);
    }

    private void OnDriverChange()
    {
        mCarIndex = selection.index;
        SetupDriverToReplace();
    }

    private void HireDriver()
    {
        // Checks the money and the staff again. Since the driver agreed, the
        // player may have spent the money or given the staff other work.
        if (mSigningCost - Game.instance.financeManager.money is > 0 and var missingMoney)
        {
            ShowMissingMoney(missingMoney);
            return;
        }
        if (!CanDriverBeReplaced(mCarIndex, mStaffNeededByNewDriver))
        {
            ShowMissingStaff();
            return;
        }
        signButton.Interactable = false;
        mDriverToHire.isNewSigning = true;
        DriverContracts.HireDriver(mDriverToHire, mCarIndex, OnDriverHired, () => signButton.Interactable = true);
    }

    private void OnDriverHired()
    {
        signButton.Interactable = true;
        // Clears the back button's history, so that it leads from the next
        // page to the home screen, not to the finished contract talks.
        UIManager.instance.ClearBackStack();
        if (UIManager.instance.GetScreen<HomeScreen>() is { } homeScreen) UIManager.instance.AddToBackStack(homeScreen);
        UIManager.instance.ChangeScreen(UIScreenType.DriverScreen);
        if (!Game.instance.tutorialManager.IsInTutorialQueue(DriverContracts.DriverSigningTutorialStepID,
            TutorialStepsWithTweetByNewDriver))
        {
            TweetsAboutPlayerTeam.ShowTweet(SourceEnum.Source.DriverHired, mDriverToHire);
            return;
        }
        // Near the end of the tutorial, shows a post by the new driver himself. Below the post
        // are the temporary traits of the driver in the team's first car.
        var postAttachment = new TweetAccesssoryData(TweetAccesssoryData.TweetDecoration.PersonalityTrait);
        Game.instance.player.team.driver1?.GetTemporaryTraits(postAttachment.traits, false);
        TweetsAboutPlayerTeam.ShowTweet(SourceEnum.Source.TraitNewTeamExcitement, mDriverToHire, null, postAttachment);
    }

    public override NavigationButtonEvent OnBackButton()
    {
        GenericConfirmationDialogBox.Confirm(Texts.WalkAwayTitle, Texts.WalkAwayInfo, Texts.Confirm, PissOffDriver);
        return NavigationButtonEvent.HandledByScreen;
    }

    private void PissOffDriver() => DriverContracts.PissOffDriver(mDriverToHire, OnDriverPissedOff);

    private void OnDriverPissedOff()
    {
        DriverDetailsScreen.OpenWithDriver(mDriverToHire);
        TweetsAboutPlayerTeam.ShowTweet(SourceEnum.Source.DriverNegotiationFailed, mDriverToHire);
    }
}

/// <summary>One of the two drivers on the page, the one who joins or the one who leaves, with his skills.</summary>
public class UIReplacementDriver : UIElement
{
    public UIDriver driver;
    public Label joinsOrLeavesLabel, ratingDifference;
    private DriverInventoryItem? mDriver;

    protected override void Layout(UIBuilder ui)
    {
        driver = ui.Node.Add<UIDriver>();
        ui.Box(head =>
        {
            head.Put("Sky", out driver.skyBehindPortrait).Fill();
            driver.skyBehindPortrait.Head = true;
            driver.skyBehindPortrait.FadeHeight = 0;
            driver.skyBehindPortrait.SunX = .76f;
            driver.skyBehindPortrait.SunY = .57f;
            head.Box(frame => frame.Put("Portrait", out driver.portrait).Right(30, 2, 190, 190)).Clipped();
            driver.portrait.Crop = Crop.FullWidthBust;
            head.Row(tags =>
            {
                tags.Tag(out joinsOrLeavesLabel, "", Theme.NeutralBackgroundColour).FitToContent(true, false);
                tags.Tag(out driver.carNumber, "", Theme.NeutralBackgroundColour).FitToContent(true, false);
            }).At(24, 20, 300, 26);
            head.LargeText(out driver.overall).At(24, 50, 96, 84).ShrinkToFit(56);
            head.Title(out ratingDifference).At(128, 62, 120, 40);
            head.Name(out driver.rarity).At(128, 102, 180, 22);
            head.Title(out driver.lastName).At(24, 134, 350, 44).ShrinkToFit(24);
            driver.lastName.IsPlainText = true;
        }).AlongTop(184);
        UIEditDeckDriverStatBar.LayoutAllSkills(ui, out driver.driverStats, 3).Fill(24, 196, 24, 92);
    }

    public void Setup(DriverInventoryItem? card, string joinsOrLeavesText)
    {
        mDriver = card;
        driver.Setup(card);
        joinsOrLeavesLabel.SetLocalisedText(joinsOrLeavesText);
        ratingDifference.Text = "";
        if (card == null) return;
        GameUtility.SetOptionalTextIntValue(driver.overall, card.GetOverallRatingWithoutTeamBonuses());
        ShowSkills(card, null);
    }

    /// <summary>Shows by how much the driver is better or worse than another one.</summary>
    public void CompareWith(DriverInventoryItem? otherDriver)
    {
        if (mDriver == null || otherDriver == null) return;
        ratingDifference.ShowGain(mDriver.GetOverallRatingWithoutTeamBonuses()
            - otherDriver.GetOverallRatingWithoutTeamBonuses());
        if (ratingDifference.Color == Theme.Bad) ratingDifference.Color = Theme.PaleRed;
        ShowSkills(mDriver, otherDriver);
    }

    /// <summary>
    /// Shows the driver's skills. With another driver, numbers show the differences
    /// between the two. Without one, arrows mark the skills that traits change.
    /// </summary>
    private void ShowSkills(DriverInventoryItem card, DriverInventoryItem? otherDriver)
    {
        for (var i = 0; i < driver.driverStats.Length; i++)
        {
            var stat = (DriverBalanceData.DriverStats)i;
            var own = card.GetStatWithoutTeamBonuses(stat);
            driver.driverStats[i].SetupDriverStat(own, stat);
            driver.driverStats[i].ShowStatChangeArrow(otherDriver == null ? own - card.GetUnmodifiedStat(stat) : 0);
            driver.driverStats[i]
                .ShowValueChange(otherDriver == null ? 0 : own - otherDriver.GetStatWithoutTeamBonuses(stat));
        }
    }
}
