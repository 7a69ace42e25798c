/*
 * Shows one driver, who is held either as a card (mDriverInventoryItem) or as plain balance data
 * (mDriverBalanceData), and works out from this which panel and buttons to show. The static
 * methods change the screen and hand the driver over in a callback, OnEnter falls back to the
 * first car if there is no driver and may begin contract talks, and Refresh fills the page. The
 * layout methods store many of their widgets in the fields of a shared UIDriver, whose Setup is
 * then called with the driver. The other two classes list what changes his skills, and also offer
 * that list as text.
 */
using Career;

/// <summary>
/// Shows the details of one driver. He may be in the team, ready to negotiate with it, or not unlocked yet.
/// </summary>
public class DriverDetailsScreen : UIScreen
{
    /// <summary>
    /// TeamDriver has a card and a car, OwnedDriver has a card but no car, and UnownedDriver has no
    /// card in this page, only balance data. The state isn't stored but worked out by mState.
    /// </summary>
    public enum State { TeamDriver, OwnedDriver, UnownedDriver }

    public UIDriver driver;
    public Node yourDriverPanel, approachDriverPanel, lockedDriverPanel;
    public Button changeStrategyButton,
        compareButton,
        hireButton,
        levelUpButton,
        renegotiateContractButton,
        respecButton;
    public UIPurchaseButton skipButton;
    public Node cooldownObjects;
    public Label cooldownTimeRemaining,
        patienceText,
        driverContractWishLabel,
        lockedUntilSeries,
        ratingDifference,
        comparedDriverLabel,
        promisedStaffLabel,
        promisedCarQualityLabel;
    public SegmentedBar patience;
    public ChampionshipClassBadge lockedUntilClassBackground;
    public UIDriverContractDetails contractDetails;
    public DriverDetialsScreenModifiers modifiers;
    public UIStrategy strategy;

    /// <summary>
    /// At most one of these two fields is set. Each setter clears the other field, and Refresh
    /// relies on this when it tests the balance data first and returns.
    /// </summary>
    private DriverBalanceData? mDriverBalanceData;
    private DriverInventoryItem? mDriverInventoryItem;

    private static UserDataManager UserData => Game.instance.userDataManager;
    /// <summary>
    /// Looked up again at each use, so the state changes as soon as the driver gets or loses a car,
    /// without a call to this page.
    /// </summary>
    private Car? CarOfDriver => Game.instance.player.team.GetCar(mDriverInventoryItem);
    /// <summary>
    /// The car is tested first, because a driver in the team has a card too and would otherwise
    /// count as OwnedDriver.
    /// </summary>
    private State mState => CarOfDriver != null ? State.TeamDriver
        : mDriverInventoryItem != null ? State.OwnedDriver
        : State.UnownedDriver;

    /// <summary>
    /// A card is itself the person. For balance data, a temporary Person is made in which only the
    /// gender is set, and without any driver the result is null.
    /// </summary>
    public override IPerson? personInScreenTitle =>
        mDriverInventoryItem ?? (mDriverBalanceData == null
            ? null
            : new Person { mGender = (Person.Gender)mDriverBalanceData.Gender } as IPerson);

    // ---- Opening the page ----

    public static void OpenWithDriver(DriverBalanceData inDriver) => Open(screen => screen.SetDriver(inDriver));
    public static void OpenWithDriver(DriverInventoryItem inDriver) => Open(screen => screen.SetDriver(inDriver));
    public static void OpenWithCarIndex(int inCarIndex) => Open(screen => screen.SetCarIndex(inCarIndex));

    /// <summary>
    /// The driver is set in the callback of ChangeScreen, and the screen is looked up only when
    /// that callback runs. If GetScreen returns null then, no driver is set.
    /// </summary>
    private static void Open(Action<DriverDetailsScreen> setDriver) => UIManager.instance.ChangeScreen(
        UIScreenType.DriverDetailsScreen, () =>
        {
            if (UIManager.instance.GetScreen<DriverDetailsScreen>() is { } screen) setDriver(screen);
        });

    public void SetCarIndex(int car_index)
    {
        mDriverInventoryItem = Game.instance.player.team.GetCar(car_index).driver;
        mDriverBalanceData = null;
    }

    public void SetDriver(DriverBalanceData inDriver)
    {
        mDriverInventoryItem = null;
        mDriverBalanceData = inDriver;
    }

    /// <summary>
    /// A card whose driver isn't unlocked is exchanged for its balance data, so that the page shows
    /// the unlock condition instead of contract talks. Drivers with a car are exempt. Both fields
    /// must be assigned before the test, because mState reads the card. The last call goes to the
    /// overload for balance data, so it doesn't recurse.
    /// </summary>
    public void SetDriver(DriverInventoryItem inDriver)
    {
        mDriverInventoryItem = inDriver;
        mDriverBalanceData = null;
        if (mState == State.OwnedDriver && !InventoryManager.IsUnlocked(inDriver.data)) SetDriver(inDriver.data);
    }

    /// <summary>
    /// Returns an action for the back button. It shows the same driver again,
    /// even if the player has opened this page for other drivers since.
    /// </summary>
    public override Action CreateRestoreStateAction()
    {
        // Copies both references now. If the lambda read the fields itself, it would see the
        // driver shown when the player goes back, not the one shown when the action was created.
        var subject = (mDriverInventoryItem, mDriverBalanceData);
        return () =>
        {
            // Changes nothing when the player comes back from contract talks,
            // because this page already has the driver with whom he negotiated.
            if (UIManager.instance.currentScreen is not ContractNegotiationScreen)
                (mDriverInventoryItem, mDriverBalanceData) = subject;
        };
    }

    // ---- Layout and content ----

    protected override void Layout(UIBuilder ui) => ui.LayoutSingleItemPage(page =>
    {
        screenName = Texts.Driver;
        navBarSettings = new() { showContinueButton = false };
        // Must come before the sections below, because their layout methods assign widgets to the
        // fields of this object.
        driver = page.Ui.Node.Add<UIDriver>();
        page.LayoutLargeItem(LayoutPortraitAndLevel);
        page.LayoutStatsPanel(LayoutSkills);
        page.LayoutUpperPanel(upperPanel =>
        {
            upperPanel.Column(LayoutContract, 0).Grow().GetNode(out yourDriverPanel);
            upperPanel.Column(LayoutContractTalks, 0).Grow().GetNode(out approachDriverPanel);
            upperPanel.Column(LayoutUnlockCondition, 14).Grow().GetNode(out lockedDriverPanel);
        });
        page.LayoutLowerPanel(LayoutTraitsAndStrategy);
        LayoutButtons(page);
    });

    private void LayoutPortraitAndLevel(UIBuilder subject)
    {
        driver.LayoutLargePortrait(subject, bottomSpace: 42);
        subject.Text(out ratingDifference, "", TextStyles.Title).At(104, 20, 100, 40);
        subject.Name(out driver.level).BottomLeft(0, 39, 200, 22);
        subject.Row(xpRow =>
        {
            xpRow.Name(out driver.currentXP);
            xpRow.Text(out _, "/", TextStyles.NameMedium, TextColour.Soft);
            xpRow.Name(out driver.targetXP, "", TextColour.Soft);
            xpRow.Name(Texts.XpUnit, TextColour.Soft);
        }, 5, Align.End).BottomLeft(180, 39, 260, 22).GetNode(out var progress);
        // Takes the same place as the row of XP numbers, 180, 39, 260, 22. The two are given to
        // the UIDriver as separate groups, since they would overlap if both were visible.
        subject.Text(out _, Texts.TopLevel, TextStyles.NameMedium, TextColour.Soft, Align.End)
            .BottomLeft(180, 39, 260, 22).GetNode(out var maxLevelLabel);
        driver.xpProgressNodes = [progress];
        driver.maxLevelObjects = [maxLevelLabel];
        subject.Bar(out var bar, 8).BottomLeft(0, 24, 440, 8);
        bar.Color = Theme.Amber;
        driver.xpSlider = [bar];
    }

    private void LayoutSkills(UIBuilder stats)
    {
        stats.Row(head =>
        {
            head.Heading(Texts.Skills).Grow();
            head.TextLine(out comparedDriverLabel);
            head.Tag(out driver.carNumber, "", Theme.NeutralBackgroundColour).FitToContent(true, false);
        }).Height(30);
        // The index of a bar is also the number of its skill: CompareWithOwnDriver casts it to
        // DriverStats. Keep the size and order in step with that enum.
        driver.driverStats = new UIEditDeckDriverStatBar[6];
        for (var i = 0; i < 6; i++)
        {
            // Draws lines only between the bars, so six bars get five lines.
            if (i > 0) stats.Line();
            stats.Add(out driver.driverStats[i]).Grow();
        }
    }

    private void LayoutContract(UIBuilder own)
    {
        own.Row(head =>
        {
            head.Heading(Texts.Contract).Grow();
            head.TextLine(out driver.contractRacesRemaining);
        }).Height(26);
        own.Space(12);
        own.Segments(out driver.contractSlider, 8);
        own.Space(4);
        own.Column(contractTermsColumn =>
        {
            contractTermsColumn.Add(out contractDetails).Grow(3);
            contractTermsColumn.Add(out driver.promisedBestCar).Height(34);
        }, 0).Grow(3).GetNode(out driver.contractObject);
        // When the contract has run out, shows its last terms and the
        // buttons for a new contract instead of the current terms.
        own.Column(newContractColumn =>
        {
            // These two labels have no source of their own. Refresh copies their texts from
            // contractDetails.
            newContractColumn.Column(last =>
            {
                last.ValueRow(out promisedStaffLabel, Texts.StaffSupport);
                last.ValueRow(out promisedCarQualityLabel, Texts.Car);
            }, 0);
            // The type of the out variable determines which kind of button is added. It is then
            // stored in driver.renewButton, and its node separately in renewObjects.
            newContractColumn.Add(out UIPrimaryPurchaseButton renew).Height(48)
                .GetNode(out var renewalButtonNode);
            newContractColumn.Button(out renegotiateContractButton, Texts.NewTerms).Height(44);
            driver.renewButton = renew;
            driver.renewObjects = [renewalButtonNode];
        }, 8).Pad(0, 10, 0, 0).FitToContent().GetNode(out var newContractPanel);
        driver.outOfContractObjects = [newContractPanel];
        own.Body(out driver.wontSignDetailsText, "", TextColour.Bad).GetNode(out driver.wontSignObject);
        own.TextLine(Texts.OutOfContract).GetNode(out driver.wontSignExpiredObject);
    }

    private void LayoutContractTalks(UIBuilder talksPanel)
    {
        talksPanel.Heading(Texts.ContractTalks).Height(30);
        talksPanel.Space(8);
        talksPanel.Row(driverWishRow =>
        {
            driverWishRow.Icon("chat", 18, TextColour.Faint);
            driverWishRow.TextLine(out driverContractWishLabel, "", TextColour.Bone).Grow();
        }).Height(32);
        talksPanel.Space();
        talksPanel.Column(patienceArea =>
        {
            patienceArea.Line();
            patienceArea.Row(left =>
            {
                left.TextLine(out patienceText).Grow();
                left.Segments(out patience, 4, true);
            }).Height(42);
        }, 0).FitToContent();
        talksPanel.Row(cooldownRow =>
        {
            cooldownRow.Icon("clock", 18, TextColour.Faint);
            cooldownRow.TextLine(out cooldownTimeRemaining, "", TextColour.Bone).Grow();
        }).Height(26).GetNode(out cooldownObjects);
    }

    private void LayoutUnlockCondition(UIBuilder locked)
    {
        locked.Row(head =>
        {
            head.Icon("lock", 22, TextColour.Soft);
            head.Heading(Texts.OpensAt).Grow();
        }).Height(26);
        locked.Row(place =>
        {
            place.Title(out lockedUntilSeries);
            place.Put("Class", out lockedUntilClassBackground).Size(42, 28);
        }, 16).Height(44);
    }

    private void LayoutTraitsAndStrategy(UIBuilder lowerPanel)
    {
        lowerPanel.Heading(Texts.Traits);
        lowerPanel.Space(4);
        lowerPanel.ScrollableColumn(out _, list =>
        {
            list.Add(out driver.permanentTrait);
            list.Column(traits => driver.temporaryTraits = traits.AddMany<UITemporaryTrait>(4), 0).FitToContent()
                .GetNode(out driver.temporaryTraitContainer);
            list.Add(out modifiers);
        }, 0).Grow();
        lowerPanel.Space(6);
        lowerPanel.Add(out strategy);
        strategy.MakePictureNarrower();
        new PlacedElement(strategy.description.Node).ShrinkToFit(10);
    }

    /// <summary>
    /// Must run after LayoutUpperPanel, because it passes on renegotiateContractButton and
    /// contractDetails, which LayoutContract creates. If it ran earlier, the UIDriver would receive
    /// null for both.
    /// </summary>
    private void LayoutButtons(SingleItemPage page)
    {
        page.Second(out changeStrategyButton, Texts.Strategy);
        page.Second(out compareButton, Texts.Compare);
        page.Second(out respecButton, Texts.Retrain).GetNode(out driver.respecContainer);
        // Attached to the button's own node, so it moves and disappears with the button. It
        // ignores the layout, and its negative offsets let it stick out over the button's corner.
        new UIBuilder(respecButton.Node).Tag(out var free, Texts.Free, Theme.Good)
            .FitToContent(true, false).IgnoreLayout().Right(-8, -14, 60, 24).GetNode(out driver.freeRespecObject);
        free.Color = Theme.DarkNavy;
        page.PriceButton(out skipButton);
        page.MainButton(out levelUpButton, Texts.LevelUp, "upgrade");
        page.MainButton(out hireButton, Texts.TalkTerms);
        driver.levelUpButton = levelUpButton;
        driver.respecButton = respecButton;
        driver.renegotiateButton = [renegotiateContractButton];
        driver.levelUpObjects = [levelUpButton.Node];
        driver.driverContractDetails = contractDetails;
    }

    public override void OnStart()
    {
        base.OnStart();
        driver.ConnectButtons();
        // The car can't be null in normal use, because Refresh shows this button only in the state
        // TeamDriver.
        changeStrategyButton.Clicked.Add(() => DriverStrategyOptionsScreen.OpenWithCarIndex(CarOfDriver!.carIndex));
        // Comparison needs balance data, which comes directly from the field for a locked driver
        // and from the card for the others.
        compareButton.Clicked.Add(() => ComparisonScreen.Open(mDriverBalanceData ?? mDriverInventoryItem?.data));
        hireButton.Clicked.Add(OnHireButton);
    }

    public override void OnEnter()
    {
        // Happens before the base call, so that the code there already finds a driver. This is the
        // case when the page is opened without one of the OpenWith methods.
        if (mDriverInventoryItem == null && mDriverBalanceData == null) SetCarIndex(0);
        base.OnEnter();
        BeginContractTalks();
    }

    public override void Refresh()
    {
        base.Refresh();
        // The three states exclude each other, so exactly one of these panels is active.
        yourDriverPanel.SetActive(mState == State.TeamDriver);
        approachDriverPanel.SetActive(mState == State.OwnedDriver);
        lockedDriverPanel.SetActive(mState == State.UnownedDriver);
        // Null both when strategies are still locked and when the driver has no car. Either case
        // hides the strategy widget and skips its Setup.
        var currentStrategy = UIStrategy.AreStrategiesUnlocked ? CarOfDriver?.strategy : null;
        strategy.SetActive(currentStrategy != null);
        if (currentStrategy != null) strategy.Setup(currentStrategy);
        GameUtility.SetActive(changeStrategyButton, mState == State.TeamDriver && UIStrategy.AreStrategiesUnlocked);
        GameUtility.SetActive(compareButton, mState != State.TeamDriver);
        // Can be true only for a driver with a card but no car. For him, either the hire button or
        // the skip button is visible, never both, and in the other two states neither is.
        var isInCooldown = mState == State.OwnedDriver && mDriverInventoryItem is { } candidate
            && UserData.IsDriverInCooldown(candidate, out _);
        GameUtility.SetActive(hireButton, mState == State.OwnedDriver && !isInCooldown);
        // The label follows the same flag as OnHireButton: a driver who is waiting for a car is
        // signed at once, while with others the player first talks terms.
        hireButton.Label.SetLocalisedText(mDriverInventoryItem is { isWaitingForCarAssignment: true }
            ? Texts.Sign
            : Texts.TalkTerms);
        GameUtility.SetActive(skipButton, isInCooldown);

        // A locked driver has no contract, patience or level of his own to show, so this branch
        // uses the balance data alone and returns before the code for cards.
        if (mDriverBalanceData != null)
        {
            driver.Setup(mDriverBalanceData);
            UIDriver.SetupAdjustedDriverUnlocksAt(mDriverBalanceData, lockedUntilSeries, lockedUntilClassBackground);
            modifiers.Setup(mDriverBalanceData);
            CompareWithOwnDriver(mDriverBalanceData.GetOverallStat(), mDriverBalanceData.GetStat);
            return;
        }
        if (mDriverInventoryItem is not { } card) return;
        driver.Setup(card);
        modifiers.Setup(card);
        // Copied only after driver.Setup(card), because the UIDriver holds contractDetails and
        // these labels could otherwise keep the terms of the driver shown before.
        promisedStaffLabel.Text = contractDetails.staffSupport.Text;
        promisedCarQualityLabel.Text = contractDetails.carQuality.Text;
        // Team bonuses are left out here and for the player's own driver, so that both sides of
        // the comparison are measured alike.
        CompareWithOwnDriver(card.GetOverallRatingWithoutTeamBonuses(), card.GetStatWithoutTeamBonuses);
        if (mState == State.OwnedDriver) ShowContractTalks(card);
    }

    /// <summary>Compares a driver from outside the team with the weaker of the player's two drivers.</summary>
    private void CompareWithOwnDriver(int overall, Func<DriverBalanceData.DriverStats, int> getSkill)
    {
        var team = Game.instance.player.team;
        // Null for a driver in the team, and also when the team has no drivers, since MinBy
        // returns null for an empty sequence of objects. With own drivers rated 70 and 75 and a
        // candidate rated 73, the driver with 70 is chosen and the gain shown is 3.
        var own = mState == State.TeamDriver
            ? null
            : new[] { team.driver1, team.driver2 }.OfType<DriverInventoryItem>()
                .MinBy(card => card.GetOverallRatingWithoutTeamBonuses());
        comparedDriverLabel.SetActive(own != null);
        ratingDifference.SetActive(own != null);
        if (own == null) return;
        comparedDriverLabel.Text = Localisation.Format(Texts.BesideDriver, own.lastName);
        ratingDifference.ShowGain(overall - own.GetOverallRatingWithoutTeamBonuses());
        // Positive values mean that the shown driver is better than the player's own driver in
        // that skill.
        for (var i = 0; i < driver.driverStats.Length; i++)
        {
            var stat = (DriverBalanceData.DriverStats)i;
            driver.driverStats[i].ShowValueChange(getSkill(stat) - own.GetStatWithoutTeamBonuses(stat));
        }
    }

    // ---- Drivers outside the team ----

    private void ShowContractTalks(DriverInventoryItem card)
    {
        var isInCooldown = UserData.IsDriverInCooldown(card, out var races);
        driverContractWishLabel.SetLocalisedText(ContractFormatter.GetPreferenceText(card.itemId));
        cooldownObjects.SetActive(isInCooldown);
        if (isInCooldown)
        {
            // One race has its own text, because the sentence for several races wouldn't fit the
            // number 1. The patience text below treats its last point in the same way.
            cooldownTimeRemaining.SetLocalisedText(races == 1 ? Texts.TalksAgainInOneRace : Texts.TalksAgainInRaces,
                races);
            SetupSkipButton(card);
        }
        ContractFormatter.ShowPatience(patience, card);
        patienceText.SetLocalisedText(card.patience == 1 ? Texts.LastChance : Texts.PatienceLeft, card.patience);
    }

    /// <summary>
    /// Begins contract talks with a driver from outside the team, and restores the driver's full patience.
    /// </summary>
    private void BeginContractTalks()
    {
        // Talks begin only while dealPoint is 0. A card with any other value is left alone, so
        // that coming back to this page doesn't reset talks that are under way. Drivers in
        // cooldown are skipped as well.
        if (mState != State.OwnedDriver || mDriverInventoryItem is not { dealPoint: 0 } card
            || UserData.IsDriverInCooldown(card, out _))
            return;
        DriverContracts.ResetDriverContract(card, null, blocksInput: true);
    }

    private void SetupSkipButton(DriverInventoryItem card) =>
        skipButton.Setup(new Transaction { title = Texts.TalkNow, tokens = card.SkipWontSignCost }, OnSkipButton, true);

    private void OnSkipButton()
    {
        // Checks the tokens again at the click, because the balance may have changed since the
        // button was set up. Having exactly the price is enough. With less, the click does
        // nothing.
        if (mDriverInventoryItem is not { } card || Game.instance.financeManager.tokens < card.SkipWontSignCost) return;
        // BeginContractTalks is passed as a callback and tests the state and the cooldown itself,
        // so it resets nothing if the driver is still in cooldown when it runs.
        DriverContracts.SkipCooldownPeriod(card, BeginContractTalks, card.SkipWontSignCost);
    }

    private void OnHireButton()
    {
        // The order of the tests matters. A driver waiting for a car goes straight to the choice
        // of whom he replaces. For others, RespecDriverIfRequired is asked first, and if it
        // returns true, negotiations don't open. The state is checked last, so that only a driver
        // without a car can be negotiated with.
        if (mDriverInventoryItem is not { } card) return;
        if (card.isWaitingForCarAssignment)
            ReplaceStaffScreen.OpenIfPlayerCanSign(card);
        else if (!UpgradeCard.RespecDriverIfRequired(card, true) && mState == State.OwnedDriver)
            ContractNegotiationScreen.OpenWithDriver(card);
    }
}

/// <summary>Lists the traits and engineer's bonuses that change a driver's skills.</summary>
public class DriverDetialsScreenModifiers : UIElement
{
    /// <summary>
    /// The rows are created once and reused for each driver. AddEntry drops changes beyond this
    /// number.
    /// </summary>
    private const int MaxSkillModifierEntries = 12;

    public DriverDetailsScreenModifierEntry[] entry;
    /// <summary>
    /// The index of the next free row, and after Setup also the number of rows in use.
    /// </summary>
    private int mEntryIndex;

    protected override void Layout(UIBuilder ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.Spacing = 2;
        column.ShouldFitContentHeight = true;
        column.PaddingTop = 4;
        ui.Text(out _, Texts.WhatChangesSkills, TextStyles.Small, TextColour.Faint);
        entry = ui.AddMany<DriverDetailsScreenModifierEntry>(MaxSkillModifierEntries);
    }

    /// <summary>
    /// Balance data has no list here, so the whole element is hidden. Rows left from an earlier
    /// driver don't matter, because the other Setup overwrites or hides them.
    /// </summary>
    public void Setup(DriverBalanceData driver) => Node.SetActive(false);

    /// <summary>
    /// Fills the rows from the top. For a driver with a car, the changes by traits come first, in
    /// the order of SkillsInDisplayOrder, and those by the engineer follow. The element hides
    /// itself if there are none.
    /// </summary>
    public void Setup(DriverInventoryItem driver)
    {
        mEntryIndex = 0;
        if (Game.instance.player.team.GetCar(driver) is { } car)
        {
            foreach (var (name, value, stat) in SkillsInDisplayOrder
                .SelectMany(stat => GetSkillChangesCausedByTraits(car, stat))
                .Concat(GetSkillChangesCausedByEngineer()))
                AddEntry(name, value, stat);
        }
        else
        {
            // For a driver outside the team, lists only the temporary traits that he has in every player's career.
            foreach (var temporaryTrait in Game.instance.titleDataManager.GetRealWorldTemporaryTraits(driver) ?? [])
                if (temporaryTrait.IsActive(ServerTime.GetCurrentServerTime())
                    && Game.instance.traitManager.GetTrait(temporaryTrait.ID) is StatsTrait trait)
                    GenerateEntriesFromTrait(trait);
        }
        Node.SetActive(mEntryIndex > 0);
        // Hides the rows that this driver doesn't need, because they may still show entries of the
        // driver before him.
        for (var i = mEntryIndex; i < entry.Length; i++) entry[i].SetActive(false);
    }

    private void GenerateEntriesFromTrait(StatsTrait trait)
    {
        // A trait that changes all skills gets a single row under Count. Without the return, it
        // could be listed again for single skills.
        if (trait.allDriverStatsBonusUI != 0)
        {
            AddEntry(trait.name, trait.allDriverStatsBonusUI, DriverStat.Count);
            return;
        }
        // Values are rounded to whole numbers, and those that become 0 get no row. MathF.Round
        // takes halves to the even neighbour, so 0.5 gives 0 and is left out, while 1.5 gives 2.
        foreach (var stat in new[]
            {
                DriverStat.Overtaking, DriverStat.Defending, DriverStat.Smoothness, DriverStat.Race,
                DriverStat.Qualifying, DriverStat.Starts
            })
            if ((int)MathF.Round(trait.GetBonusValue(StatsTraitBonus.GetBonusTypeForDriverStat(stat))) is var value
                and not 0)
                AddEntry(trait.name, value, stat);
    }

    /// <summary>
    /// The order in which changes of skills are listed. <c>Count</c>
    /// stands for changes of all skills, which come first.
    /// </summary>
    private static readonly DriverStat[] SkillsInDisplayOrder =
    [
        DriverStat.Count, DriverStat.Overtaking, DriverStat.Defending, DriverStat.Qualifying, DriverStat.Race,
        DriverStat.Smoothness, DriverStat.Starts
    ];

    /// <summary>
    /// Sign turns the amount of a bonus into a change of the skill. An amount of 3 for
    /// Driver_Overtaking_Negative is listed as −3, because amounts are read as positive numbers and
    /// others are ignored.
    /// </summary>
    private static readonly (FrontendBonuses.Type Bonus, DriverStat Stat, int Sign)[] EngineerBonuses =
    [
        (FrontendBonuses.Type.Driver_Qualifying_Positive, DriverStat.Qualifying, 1),
        (FrontendBonuses.Type.Driver_Smoothness_Positive, DriverStat.Smoothness, 1),
        (FrontendBonuses.Type.Driver_Overtaking_Negative, DriverStat.Overtaking, -1),
        (FrontendBonuses.Type.Driver_RaceStarts_Positive, DriverStat.Starts, 1),
        (FrontendBonuses.Type.Driver_Overtaking_Positive, DriverStat.Overtaking, 1),
        (FrontendBonuses.Type.Driver_Race_Positive, DriverStat.Race, 1),
    ];

    private static IEnumerable<(string Name, int Value, DriverStat Stat)> GetSkillChangesCausedByEngineer()
    {
        // Yields nothing without a headquarters, its bonuses or an engineer, so callers can append
        // the result without a check.
        if (Game.instance.headquarters is not { bonuses: { } bonuses, data.Engineer: { } engineer }) yield break;
        // This name is already localised text, while the names of traits are passed on as they are
        // and looked up only when shown.
        var engineerTitle = Localisation.Localise(Texts.LeadEngineer, new TeamEngineer(engineer));
        foreach (var (bonus, stat, sign) in EngineerBonuses)
            if (bonuses.GetBonus(bonus) is > 0 and var value)
                yield return (engineerTitle, sign * value, stat);
    }

    /// <summary>Lists all traits and bonuses that change one skill of the car's driver, as one line of text.</summary>
    public static string DescribeDriverSkillModifiers(Car car, DriverStat stat) =>
        string.Join(", ", GetSkillChanges(car, DriverStat.Count).Concat(GetSkillChanges(car, stat))
            .Select(change => $"{Localisation.GetTextOrKey(change.Name)} {change.Value:+0;-0}"));

    /// <summary>
    /// Lists all traits and bonuses that change the skills of the car's
    /// driver: first those for all skills, then those for each single skill.
    /// </summary>
    public static string DescribeDriverSkillModifiers(Car car) =>
        string.Join('\n', SkillsInDisplayOrder
            .Select(stat => (Stat: stat, Changes: GetSkillChanges(car, stat).ToArray()))
            .Where(block => block.Changes.Length > 0)
            .SelectMany(block => block.Changes
                .Select(change => Localisation.Pair(Localisation.GetTextOrKey(change.Name), $"{change.Value:+0;-0}"))
                .Prepend($"<b>{Localisation.Localise(GetSkillName(block.Stat))}</b>")));

    /// <summary>
    /// Asked for Count, this returns only traits, because no entry in EngineerBonuses has that
    /// skill. DescribeDriverSkillModifiers can therefore join the changes for Count and for one
    /// skill without listing the engineer twice.
    /// </summary>
    private static IEnumerable<(string Name, int Value, DriverStat Stat)> GetSkillChanges(Car car, DriverStat stat) =>
        GetSkillChangesCausedByTraits(car, stat)
            .Concat(GetSkillChangesCausedByEngineer().Where(change => change.Stat == stat));

    /// <summary>
    /// Count selects the traits that change all skills. For a single skill, the call asks to leave
    /// out such impacts, because callers list both groups and would otherwise show the same trait
    /// twice.
    /// </summary>
    private static IEnumerable<(string Name, int Value, DriverStat Stat)> GetSkillChangesCausedByTraits(Car car,
        DriverStat stat)
    {
        List<TraitModifiers> traits = [];
        if (stat == DriverStat.Count)
            car.traits.GetUIAllDriverStatModifier(traits);
        else
            car.traits.GetTraitsModifyingCarFrontend(stat, traits, inRemoveAllStatImpacts: true);
        return traits.Select(entry => (entry.trait.name, entry.modifier, stat));
    }

    /// <summary>
    /// Count must be handled here, because it stands for all skills and isn't a skill with a name
    /// of its own.
    /// </summary>
    public static string GetSkillName(DriverStat stat) =>
        stat == DriverStat.Count ? Texts.AllSkills : DriverAndCarTexts.GetLocalisationString(stat);

    /// <summary>
    /// Shows the row before filling it, since an earlier Setup may have hidden it. When all rows
    /// are taken, further changes are dropped without an error.
    /// </summary>
    private void AddEntry(string name, int value, DriverStat stat)
    {
        if (mEntryIndex >= entry.Length) return;
        entry[mEntryIndex].SetActive(true);
        entry[mEntryIndex++].Setup(name, value, stat);
    }
}

/// <summary>
/// One row of the list, with the name of the trait or bonus on the left, and the skill and its
/// change on the right. The rows are reused, so Setup has to set both texts and the colour each
/// time.
/// </summary>
public class DriverDetailsScreenModifierEntry : UIElement
{
    public Label modifier, stat;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 20;
        ui.Row(row =>
        {
            row.Small(out modifier, "", TextColour.Bone).Grow();
            row.Text(out stat, "", TextStyles.NameSmall);
        }).Fill();
    }

    /// <param name="driver_stat">
    /// The skill that the trait or bonus changes. <c>Count</c> means that it changes all skills.
    /// </param>
    public void Setup(string modifier_loc_id, int value, DriverStat driver_stat)
    {
        modifier.SetLocalisedText(modifier_loc_id);
        // The format has sections for positive, negative and zero values: 5 becomes +5, −3 stays
        // −3 and 0 becomes +0. The colour below agrees with this and treats 0 as good.
        stat.Text = Localisation.Pair(Localisation.Localise(DriverDetialsScreenModifiers.GetSkillName(driver_stat)),
            $"{value:+0;-0;+0}");
        stat.Color = value < 0 ? Theme.Bad : Theme.Good;
    }
}
