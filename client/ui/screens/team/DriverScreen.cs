/// <summary>The player's two drivers side by side, each with the strategy of his car.</summary>
public class DriverScreen : UIScreen
{
    private const float BottomMargin = 96;

    public UICarDriverPanel driver1, driver2;
    public Button teamButton, scoutingButton;
    public Label interestedDriversCountLabel;

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.Drivers;
        navBarSettings = new() { showContinueButton = false };
        page.FooterHeight = BottomMargin;
        page.LayoutFirstCar(carPanel => carPanel.Add(out driver1).Fill());
        page.LayoutSecondCar(carPanel => carPanel.Add(out driver2).Fill());
        page.Second(out teamButton, Texts.YourTeam, "staff");
        page.Second(out scoutingButton, Texts.Scouting, "search").GetLabel(out interestedDriversCountLabel);
    });

    public override void OnStart()
    {
        base.OnStart();
        teamButton.Clicked.Add(MyTeamScreen.OpenAsTeamScreen);
        scoutingButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.ScoutingScreen));
    }

    public override void Refresh()
    {
        base.Refresh();
        // The numbers are car indices. Each panel keeps its own for the screens it opens.
        driver1.Setup(0);
        driver2.Setup(1);
        // This is the scouting button's own label, so the button's name has to be written again
        // with the count, as in "Scouting  3".
        interestedDriversCountLabel.Text =
            $"{Localisation.Localise(Texts.Scouting)}  {Game.instance.inventoryManager.GetAllValidUnhiredDriversCount()}";
    }
}

/// <summary>One car's driver, with his skills, his contract and his strategy.</summary>
public class UICarDriverPanel : UIElement
{
    /// <summary>
    /// The layout methods create the widgets and store them in this component's fields. Setup then
    /// fills them through driver.Setup, so a widget left out here would be missing there.
    /// </summary>
    public UIDriver driver;
    public UIStrategy strategy;
    public Node strategyPanel, outOfContractNotice;
    public Button detailsButton, strategyButton, levelUpButton, renegotiateContractButton;
    /// <summary>
    /// Read at the moment of a click. The handlers are added once in OnCreate, yet open the car of
    /// the latest Setup.
    /// </summary>
    private int mCarIndex;
    private Animator mAnimator = null!;

    protected override void Layout(UIBuilder ui)
    {
        driver = ui.Node.Add<UIDriver>();
        mAnimator = ui.Node.Add<Animator>();
        // Fades the whole panel in by using the eased progress as its opacity.
        mAnimator.Add("SeriesItemReveal", Motion.FromFrames(12, Ease.OutCubic, (node, t) => node.Rect.Opacity = t));

        ui.Box(LayoutPortraitAndName).AlongTop(200);
        // Has to stay above the array assignments at the end of this method: LayoutLevel creates
        // levelUpText and LayoutContract creates outOfContractNotice, and both are read there.
        ui.Row(columns =>
        {
            columns.Column(LayoutLevel, 6).Grow();
            columns.Column(LayoutContract, 6).Grow();
        }, 24, hasFullHeightChildren: true).AlongTop(38, 212, 24, 24);
        // Six bars in three columns make two rows, so the height is 36 + 10 + 36 = 82. Changing
        // the row height, the spacing or the number of bars means changing the 82 too.
        ui.Grid(grid => driver.driverStats = grid.AddMany<UIEditDeckDriverStatBar>(6), 160, 36, 3, 24, true)
            .With<GridGroup>(grid => grid.RowSpacing = 10).AlongTop(82, 266, 24, 24);

        // The strategy and the permanent trait fill the same box, so Setup must never show both.
        ui.Box(footer =>
        {
            footer.Add(out strategy).Fill().GetNode(out strategyPanel);
            footer.Add(out driver.permanentTrait).Fill();
        }).AlongBottom(66, 80, 24, 24).HideIfWindowTooShort();
        // Lies over the strategy box, centred in its height: 80 + (66 - 48) / 2 = 89. This is why
        // Setup hides the strategy and the trait for a driver without a contract.
        ui.Row(renewalButtons =>
        {
            renewalButtons.Add(out driver.renewButton).Grow(2);
            renewalButtons.Button(out renegotiateContractButton, Texts.NewTerms).Grow();
        }, 16).AlongBottom(48, 89, 24, 24).GetNode(out var renewalRow);
        // Uses the same place as the renewal buttons, for a driver who won't sign.
        ui.Name(out driver.wontSignDetailsText, "", TextColour.Bad).AlongBottom(48, 89, 24, 24)
            .GetNode(out driver.wontSignObject);
        ui.Row(row =>
        {
            row.Button(out detailsButton, Texts.DriverDetails).Grow();
            row.Button(out strategyButton, Texts.Strategy).Grow();
            row.Button(out levelUpButton, Texts.LevelUp, "upgrade").Grow(1.3f);
        }, 16, hasFullHeightChildren: true).AlongBottom(48, 16, 24, 24);
        // This panel adds no click handler of its own to the level-up button. It hands the button
        // to the driver component, whose ConnectButtons is called in OnCreate.
        driver.levelUpButton = levelUpButton;
        driver.levelUpObjects = [driver.levelUpText.Node, levelUpButton.Node];
        driver.renegotiateButton = [renegotiateContractButton];
        driver.renewObjects = [driver.renewButton.Node];
        // The notice sits in the contract column and the buttons at the bottom, but they are
        // handed over as one group.
        driver.outOfContractObjects = [outOfContractNotice, renewalRow];
    }

    private void LayoutPortraitAndName(UIBuilder head)
    {
        head.Put("Sky", out driver.skyBehindPortrait).Fill();
        driver.skyBehindPortrait.Head = true;
        driver.skyBehindPortrait.FadeHeight = 0;
        driver.skyBehindPortrait.SunX = .76f;
        driver.skyBehindPortrait.SunY = .57f;
        // The portrait starts 2 from the top and is 210 high, so it reaches 212 in a head of 200.
        // Clipping keeps the rest off the level and contract columns.
        head.Box(frame => frame.Put("Portrait", out driver.portrait).Right(30, 2, 210, 210)).Clipped();
        driver.portrait.Crop = Crop.FullWidthBust;
        head.LargeText(out driver.overall).At(24, 10, 120, 84).ShrinkToFit(56);
        head.Tag(out driver.carNumber, "", Theme.NeutralBackgroundColour).FitToContent(true, false)
            .At(150, 24, 80, 26);
        head.Name(out driver.rarity).At(150, 56, 180, 22);
        head.Flag(out driver.flag, 26).At(24, 115, 26, 18.2f);
        head.TextLine(out driver.firstName, "", TextColour.Bone).At(58, 112, 280, 23);
        head.Title(out driver.lastName).At(24, 138, 350, 44).ShrinkToFit(24);
        driver.firstName.IsPlainText = driver.lastName.IsPlainText = true;
    }

    private void LayoutLevel(UIBuilder level)
    {
        level.Row(textRow =>
        {
            textRow.Name(out driver.level).Grow();
            textRow.Text(out driver.levelUpText, "", TextStyles.NameSmall, TextColour.Good);
            textRow.Text(out _, Texts.TopLevel, TextStyles.NameSmall, TextColour.Soft)
                .GetNode(out var maxLevelLabel);
            driver.maxLevelObjects = [maxLevelLabel];
        }).Height(22);
        level.Bar(out var xpBar, 10);
        xpBar.Color = Theme.Amber;
        driver.xpSlider = [xpBar];
    }

    private void LayoutContract(UIBuilder contract)
    {
        contract.Row(textRow =>
        {
            textRow.TextLine(out driver.contractRacesRemaining).Grow();
            textRow.Text(out _, Texts.OutOfContract, TextStyles.NameSmall, TextColour.Bad)
                .GetNode(out outOfContractNotice);
            // Has the same text as the notice above but is a separate node, because that one is
            // grouped with the renewal buttons, which make no sense for a driver who won't sign.
            textRow.Text(out _, Texts.OutOfContract, TextStyles.NameSmall, TextColour.Bad)
                .GetNode(out driver.wontSignExpiredObject);
        }).Height(22);
        contract.Segments(out driver.contractSlider, 8);
    }

    protected override void OnCreate()
    {
        driver.ConnectButtons();
        detailsButton.Clicked.AddPermanent(() => DriverDetailsScreen.OpenWithCarIndex(mCarIndex));
        strategyButton.Clicked.AddPermanent(() => DriverStrategyOptionsScreen.OpenWithCarIndex(mCarIndex));
    }

    /// <summary>
    /// Fills the panel for the car with this index. It can be called repeatedly, as DriverScreen
    /// does on every Refresh.
    /// </summary>
    public void Setup(int car)
    {
        mCarIndex = car;
        var teamCar = Game.instance.player.team.GetCar(car);
        // Without a driver in the car, the rest of the panel is not updated.
        if (teamCar.driver is not { } card) return;
        driver.Setup(card);

        // A driver who has just signed appears with an animation, once.
        if (card.isNewSigning) mAnimator.Play("SeriesItemReveal");
        // The flag belongs to the card, not to this panel, so a later Setup with the same card
        // doesn't play the animation again.
        card.isNewSigning = false;

        // If the driver has no contract, the buttons for a new one take the place of his strategy.
        var areStrategiesUnlocked = UIStrategy.AreStrategiesUnlocked;
        // Must follow driver.Setup, since this class never switches wontSignObject itself and only
        // reads its state. A driver who won't sign counts as out of contract here, even if
        // contractRunOut is false.
        var isOutOfContract = card.contractRunOut || driver.wontSignObject.IsSelfActive;
        strategyPanel.SetActive(areStrategiesUnlocked && !isOutOfContract);
        strategyButton.SetActive(areStrategiesUnlocked);
        // The trait fills the gap while strategies are still locked. With a contract, exactly one
        // of the two is shown; without one, neither is.
        driver.permanentTrait.SetActive(!areStrategiesUnlocked && !isOutOfContract);
        if (teamCar.strategy is { } currentStrategy) strategy.Setup(currentStrategy);
    }
}
