/*
 * Fills the widgets that a page has assigned with the data of one driver. For a card that the
 * player owns, Setup remembers the driver and then shows his common data, skills, experience,
 * contract and traits in turn. For any other driver, the overload with balance data forgets the
 * remembered one and hides or resets what only an owned card has. The button handlers act on the
 * remembered driver and pass RefreshDriver as a callback, which runs Setup again. Contract terms
 * and the promised car have elements of their own, which Setup fills; UIFrontendDriverWidget works
 * alone, from a car's index.
 */
using Career;
using DriverStats = Career.DriverBalanceData.DriverStats;

/// <summary>
/// Shows a driver's data in the labels, pictures and buttons of a page. The page sets only the fields that it
/// needs. Call <c>Setup</c> again when the driver has changed, except after a click on one of these buttons.
/// </summary>
public class UIDriver : Component
{
    public Label firstName,
        lastName,
        fullName,
        carNumber,
        level,
        currentXP,
        targetXP,
        levelUpText,
        rarity,
        overall,
        contractRacesRemaining,
        wontSignDetailsText;
    public Flag flag;

    /// <summary>
    /// The driver's largest picture. A page with less room uses <see cref="portrait"/> or <see cref="head"/> instead.
    /// </summary>
    public PersonInFrontOfSun person;
    public HeadPortrait head;
    public PanelGradientBackground skyBehindPortrait;
    public Portrait portrait;

    /// <summary>
    /// The bar at index i shows the skill with that number in DriverStats, so a page has to add the
    /// bars in this order. The arrays start empty so that loops over them need no null check,
    /// whereas single fields stay null until a page sets them.
    /// </summary>
    public UIEditDeckDriverStatBar[] driverStats = [];
    public ValueBar[] xpSlider = [];
    public SegmentedBar contractSlider;
    public Node contractObject,
        temporaryTraitContainer,
        respecContainer,
        freeRespecObject,
        wontSignObject,
        wontSignExpiredObject;
    public Node[] levelUpObjects =
            [],
        maxLevelObjects = [],
        xpProgressNodes = [],
        outOfContractObjects = [],
        renewObjects = [];
    public Button levelUpButton, respecButton;
    public Button[] renegotiateButton = [];
    public UIPurchaseButton renewButton;
    public UIDriverContractDetails driverContractDetails;
    public UIPromisedBestCar promisedBestCar;
    public UITrait permanentTrait;
    public UITemporaryTrait[] temporaryTraits = [];

    /// <summary>
    /// Null while the page shows a driver whose card the player doesn't own, and after
    /// deactivation. The button handlers then do nothing.
    /// </summary>
    private DriverInventoryItem? mDriver;
    /// <summary>
    /// Reused by each call of ShowTraits, which empties it first.
    /// </summary>
    private readonly List<TemporaryTrait> traitCache = [];

    private static TitleDataManager Title => Game.instance.titleDataManager;

    public string? driverID => mDriver?.itemId;

    /// <summary>Lays out the driver as the main subject of a page, with his portrait, rating and name.</summary>
    /// <param name="bottomSpace">The height that stays free at the bottom for what the page adds.</param>
    public void LayoutLargePortrait(UIBuilder subject, float bottomSpace = 0)
    {
        subject.Put("Person", out person).BottomLeft(-54, -8, 590, 590);
        subject.LargeText(out overall).At(0, -6, 96, 84).ShrinkToFit(56);
        subject.Name(out rarity).At(0, 80, 200, 22);
        // bottomSpace raises only the flag and the two names; the picture, the rating and the
        // rarity stay where they are. With 60, the last name stands 88 above the bottom instead of
        // 28.
        subject.Flag(out flag, 26).BottomLeft(0, bottomSpace + 116, 26, 18.2f);
        subject.TextLine(out firstName, "", TextColour.Bone).BottomLeft(34, bottomSpace + 113, 300, 23);
        subject.LargeText(out lastName).BottomLeft(0, bottomSpace + 28, 464, 84).ShrinkToFit(48);
        firstName.IsPlainText = lastName.IsPlainText = true;
    }

    /// <summary>Connects the buttons to their actions. Call once the page has assigned the buttons.</summary>
    public void ConnectButtons()
    {
        // Buttons that the page assigns later aren't connected. renewButton is missing here
        // because TryShowContract gives it its action together with the price.
        levelUpButton?.Clicked.AddPermanent(OnLevelUp);
        respecButton?.Clicked.AddPermanent(OnRespec);
        foreach (var button in renegotiateButton) button.Clicked.AddPermanent(OnRenegotiate);
    }

    /// <summary>
    /// After this, the page needs a new call of Setup before its buttons work again.
    /// </summary>
    protected override void OnDeactivate() => mDriver = null;

    // ---- Drivers whose card the player owns ----

    public void Setup(DriverInventoryItem? inDriver)
    {
        // Null leaves the page as it was, including the driver to whom the buttons refer.
        if (inDriver == null) return;
        mDriver = inDriver;
        var team = Game.instance.player.team;
        var car = team.GetCar(inDriver);
        // Comes before ShowTraits, because it hides the container of the temporary traits, which
        // ShowTraits may show again.
        SetupCommon(inDriver.data, DriverCardFactory.CreateCardData(inDriver));

        ShowCarNumber(car == null ? "" : car.carIndex == 0 ? "01" : "02");
        for (var i = 0; i < driverStats.Length; i++)
        {
            var stat = (DriverStats)i;
            driverStats[i].SetupDriverStat(inDriver.GetStat(stat), stat);
            driverStats[i].ShowValueChange(0);
            // Modifiers are described only for a driver who has a car. For the others, the empty
            // text and 0 clear what an earlier driver may have left in the bar.
            if (car == null)
                driverStats[i].SetSkillChanges("", 0);
            else
                driverStats[i]
                    .SetSkillChanges(DriverDetialsScreenModifiers.DescribeDriverSkillModifiers(car, stat.ToSimStat()),
                        inDriver.GetStat(stat) - inDriver.GetUnmodifiedStat(stat));
        }
        // Levels count from 0 in the data and from 1 on the page.
        level?.SetLocalisedText(Texts.Level, inDriver.level + 1);
        ShowExperience(inDriver, car != null);

        // Shows the contract and also tells whether it permits a level-up. ShowExperience decides
        // whether the button is visible; this result only decides whether it can be pressed.
        var isLevelUpAllowedByContract = TryShowContract(inDriver, team, car);
        ShowTraits(inDriver);
        // A driver at level 0 hasn't been levelled up yet, so he has no points to distribute
        // again.
        GameUtility.SetActive(respecContainer, inDriver.level > 0);
        GameUtility.SetActive(freeRespecObject, inDriver.IsFreeRespec());
        GameUtility.SetInteractable(levelUpButton, isLevelUpAllowedByContract);
        // Say why the button is disabled.
        levelUpButton?.Label.SetLocalisedText(isLevelUpAllowedByContract ? Texts.LevelUp : Texts.ContractsOver);
    }

    private void ShowCarNumber(string number)
    {
        if (carNumber == null) return;
        carNumber.Text = number;
        // Hides the shape behind the number as well, so that no empty one remains for a driver
        // without a car.
        if (carNumber.Node.Parent?.Get<SlantedBackground>() is { } numberBackground)
            numberBackground.Node.SetActive(number.Length > 0);
    }

    private void ShowExperience(DriverInventoryItem driver, bool isInTeam)
    {
        GameUtility.SetActive(maxLevelObjects, driver.isAtMaxLevel);
        GameUtility.SetActive(xpProgressNodes, !driver.isAtMaxLevel);
        // At the highest level there is no next target, so the bars are simply full, and the
        // method ends before it asks for the experience needed.
        if (driver.isAtMaxLevel)
        {
            GameUtility.SetActive(levelUpObjects, false);
            foreach (var bar in xpSlider) bar.Value = 1;
            return;
        }
        var neededXp = driver.xpRequiredToLevelUp;
        GameUtility.SetOptionalTextIntValue(currentXP, driver.XP);
        GameUtility.SetOptionalTextIntValue(targetXP, neededXp);
        // Experience can exceed the target, so the bar stops at 1: 150 of 100 counts as full. A
        // target of 0 or less counts as full too, which avoids a division by zero.
        foreach (var bar in xpSlider) bar.Value = neededXp <= 0 ? 1 : Math.Min(1, driver.XP / (float)neededXp);
        // The contract isn't checked here. If it has run out, the button stays visible, and Setup
        // disables it and changes its label to give the reason.
        var canLevelUp = driver.XP >= neededXp && isInTeam && !driver.data.Removed;
        GameUtility.SetActive(levelUpObjects, canLevelUp);
        if (!canLevelUp) return;
        // The next level is level + 1 in the data and level + 2 on the page. If the maximum is 9,
        // a driver at 7 is offered level 9 (8 < 9), and one at 8 the top level.
        if (driver.level + 1 < Title.GetMaxLevelForDriver(driver.data))
            levelUpText?.SetLocalisedText(Texts.ToLevel, driver.level + 2);
        else
            levelUpText?.SetLocalisedText(Texts.ToTopLevel);
    }

    /// <summary>Shows the driver's contract and, if it has run out, the buttons for a new one.</summary>
    /// <returns>False if the player has to give the driver a new contract before he can level him up.</returns>
    private bool TryShowContract(DriverInventoryItem driver, PlayerTeam team, Car? car)
    {
        var length = driver.contractLengthInRaces;
        // A driver without a car is shown with the full length of his contract. For one in a car,
        // a negative count becomes 0.
        var racesLeft = car == null ? length : Math.Max(0, driver.contractRaceCount);
        if (contractSlider != null)
        {
            contractSlider.Count = length;
            // The bar can't fill more segments than the contract has races, while the text below
            // shows the count without this limit.
            contractSlider.FilledCount = Math.Min(racesLeft, length);
        }
        contractRacesRemaining?.SetLocalisedText(Texts.ContractRacesLeft, racesLeft);
        GameUtility.SetActive(contractObject, racesLeft > 0);
        GameUtility.SetActive(promisedBestCar, car != null);
        driverContractDetails?.Setup(driver);
        // Has to follow the SetActive call above, because this Setup hides the row again if the
        // contract doesn't promise the best car.
        if (car != null) promisedBestCar?.Setup(driver, team, car.carIndex);

        var refusesToSign = car != null && driver.WillDriverNotSign();
        // A driver who refuses to sign doesn't count as out of contract, so the page shows his
        // refusal and none of the buttons for a new contract.
        var isOutOfContract = car != null && !refusesToSign && racesLeft < 1;
        GameUtility.SetActive(wontSignObject, refusesToSign);
        GameUtility.SetActive(wontSignExpiredObject, refusesToSign && racesLeft < 1);
        if (refusesToSign) GameUtility.SetOptionalText(wontSignDetailsText, ContractFormatter.GetRefusalText(driver));
        GameUtility.SetActive(outOfContractObjects, isOutOfContract);
        GameUtility.SetActive(renewObjects, isOutOfContract && driver.willRenewContract);
        // If the driver would simply renew, negotiating is offered only while he has patience
        // left. If he wouldn't, it is the only way to a new contract, so his patience isn't
        // considered.
        foreach (var button in renegotiateButton)
            GameUtility.SetActive(button, isOutOfContract && (!driver.willRenewContract || driver.patience > 0));
        // The price depends on the driver, so the button is set up again each time and not once in
        // ConnectButtons.
        if (isOutOfContract && driver.willRenewContract && renewButton != null)
            renewButton.Setup(driver.renewalPurchase, OnRenew, true);
        return !isOutOfContract;
    }

    private void ShowTraits(DriverInventoryItem driver)
    {
        // Passes the trait's level as counted from 1, and -1 in place of the driver's next level
        // if he can't rise any further.
        if (driver.GetPermanentTrait() is { } driversPermanentTrait)
            permanentTrait?.Setup(driversPermanentTrait, driver.TraitLevel + 1,
                driver.isAtMaxLevel ? -1 : driver.level + 1);
        traitCache.Clear();
        driver.GetTemporaryTraits(traitCache, include_real_world_traits: true);
        GameUtility.SetActive(temporaryTraitContainer, traitCache.Count > 0);
        // Each row receives RefreshDriver, so that it can have the whole page updated when its
        // trait changes.
        UIBuilder.Fill(temporaryTraits, traitCache, (row, trait) => row.Setup(trait, RefreshDriver));
        // Starts at 1 because the first row has nothing above it from which to be divided.
        for (var i = 1; i < temporaryTraits.Length; i++) temporaryTraits[i].divider.SetActive(true);
    }

    // ---- Drivers whose card the player doesn't own ----

    public void Setup(DriverBalanceData balance_data)
    {
        // Otherwise the buttons would still act on the owned driver who was shown before.
        mDriver = null;
        SetupCommon(balance_data, DriverCardData.FromDriver(balance_data));
        ShowCarNumber("");
        for (var i = 0; i < driverStats.Length; i++)
        {
            driverStats[i].SetupDriverStat(balance_data, (DriverStats)i);
            driverStats[i].ShowValueChange(0);
            driverStats[i].ShowStatChangeArrow(0);
        }
        level?.SetLocalisedText(Texts.Level, 1);
        GameUtility.SetActive(xpProgressNodes, true);
        GameUtility.SetOptionalTextIntValue(currentXP, 0);
        // Shows what a driver at level 0 needs for his first level-up, which depends on his
        // overall rating.
        GameUtility.SetOptionalTextIntValue(targetXP, Title.GetXPRequiredToLevelUp(0, balance_data.GetOverallStat()));
        foreach (var bar in xpSlider) bar.Value = 0;
        // The same page may have shown an owned driver before, so everything that only such a
        // driver can have is switched off explicitly.
        foreach (var objects in new[] { maxLevelObjects, levelUpObjects, renewObjects, outOfContractObjects })
            GameUtility.SetActive(objects, false);
        foreach (var one in new[] { wontSignObject, wontSignExpiredObject, respecContainer })
            GameUtility.SetActive(one, false);
        GameUtility.SetActive(promisedBestCar, false);
        if (balance_data.GetPermanentTrait() is { } trait) permanentTrait?.Setup(trait, 1, -1);
    }

    private void SetupCommon(DriverBalanceData driver, DriverCardData data)
    {
        GameUtility.SetOptionalText(firstName, data.First);
        GameUtility.SetOptionalText(lastName, data.Last);
        GameUtility.SetOptionalText(fullName, driver.FullName);
        GameUtility.SetOptionalTextIntValue(overall, data.Rating);
        flag?.SetNationality(data.Country);
        // Pages use different kinds of picture, so each one is filled only if the page has it.
        if (person != null)
        {
            person.Look = data.Portrait;
            person.Quality = data.Quality;
        }
        if (head != null)
        {
            head.Look = data.Portrait;
            head.Quality = data.Quality;
        }
        if (skyBehindPortrait != null) skyBehindPortrait.Quality = data.Quality;
        if (portrait != null) portrait.Look = data.Portrait;
        if (rarity != null)
        {
            rarity.Text = RarityNames.GetName(data.Quality);
            rarity.Color = Theme.Mix(Theme.GetRarityColours(data.Quality).Light, Theme.Bone, .35f);
        }
        // Hidden for everyone at first; only ShowTraits shows it again, for an owned driver who
        // has temporary traits.
        GameUtility.SetActive(temporaryTraitContainer, false);
    }

    /// <summary>
    /// Returns the first series and class in which a card is unlocked. The parameters are the
    /// last series and class in which it is still locked, because this is what the card's data contains.
    /// </summary>
    public static (int Series, int Class) GetNextCareerClass(int series, int championshipClass)
    {
        const int none = (int)ChampionshipData.ChampionshipClass.Count;
        if (championshipClass == none) return (series, none);
        // Class numbers fall as the player advances, so the next class is one lower: locked up to
        // series 2, class 3 means unlocked in series 2, class 2. After class 0 comes the lowest
        // class of the next series, or class 0 if that series isn't in the tables. The value Count
        // is returned unchanged.
        if (championshipClass > 0) return (series, championshipClass - 1);
        return (series + 1, (int)(Title.careerBalancingTables.Series(series + 1)?.LowestClass ?? 0));
    }

    public static void SetupAdjustedDriverUnlocksAt(DriverBalanceData driver, Label tier, ChampionshipClassBadge badge)
    {
        var (series, place) = GetNextCareerClass(driver.UnlockSeries, driver.UnlockClass);
        // Series count from 0 in the data, so series 0 is shown as tier 1.
        tier.SetLocalisedText(Texts.Tier, series + 1);
        badge.Show(place);
    }

    // ---- Clicks on the buttons ----

    public void OnLevelUp()
    {
        // RefreshDriver goes along as a callback, so that the page can show the new values without
        // the caller's help.
        if (mDriver != null)
            UIManager.instance.dialogBoxManager.GetDialog<DriverLevelUpDialogBox>()
                ?.Show(mDriver, RefreshDriver, DriverLevelUpDialogBox.Mode.Upgrade);
    }

    public void OnRespec()
    {
        if (mDriver != null)
            UIManager.instance.dialogBoxManager.GetDialog<DriverLevelUpDialogBox>()
                ?.Show(mDriver, RefreshDriver, DriverLevelUpDialogBox.Mode.Respec);
    }

    public void OnRenegotiate()
    {
        if (mDriver != null) ContractNegotiationScreen.OpenWithDriver(mDriver);
    }

    private void OnRenew()
    {
        if (mDriver != null) DriverContracts.RenewDriverContract(mDriver, RefreshDriver, blocksInput: true);
    }

    public void RefreshDriver()
    {
        // A callback may arrive after the page was deactivated and its driver forgotten; nothing
        // is updated then.
        if (mDriver != null) Setup(mDriver);
    }
}

/// <summary>The terms of a driver's contract: his pay, his staff, and which car he gets.</summary>
public class UIDriverContractDetails : UIElement
{
    public Label carQuality, renewalFee, staffSupport;

    protected override void Layout(UIBuilder ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.ShouldStretchChildren = true;
        ui.ValueRow(out renewalFee, Texts.SigningCost).Grow();
        ui.Line();
        ui.ValueRow(out staffSupport, Texts.StaffSupport).Grow();
        ui.Line();
        ui.ValueRow(out carQuality, Texts.Car).Grow();
    }

    /// <summary>
    /// Shows the terms of a driver's contract. Without a contract, the
    /// driver gets a car as good as his team-mate's, and costs nothing.
    /// </summary>
    public void Setup(DriverInventoryItem driver)
    {
        var details = driver.contractDetails ?? new() { CarQuality = GameEnums.CarQuality.Equal };
        carQuality.Text = ContractFormatter.FormatCarQuality(details.CarQuality);
        // The fee shown is the contract's cost after the driver's signing discount, not the cost
        // stored in the contract.
        renewalFee.Text = ContractFormatter.FormatMoney(ContractFormatter.ApplySigningDiscount(driver, details.Cost));
        GameUtility.SetOptionalTextIntValue(staffSupport, details.Staff, UIConstants.STAFF_ICON);
    }
}

/// <summary>The terms of a driver's contract, side by side.</summary>
public class UIDriverContractLine : UIDriverContractDetails
{
    /// <summary>
    /// Replaces only the layout. It has to assign the same three labels as the base class, because
    /// the inherited Setup writes to them without checking for null.
    /// </summary>
    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        AddContractTerm(row, Texts.SigningCost, out renewalFee);
        AddContractTerm(row, Texts.StaffSupport, out staffSupport);
        AddContractTerm(row, Texts.Car, out carQuality);
    }, 16).Fill();

    private static void AddContractTerm(UIBuilder row, string name, out Label value)
    {
        // A lambda can't assign an out parameter, so the label goes through a local variable. This
        // relies on Column running the lambda before it returns.
        Label label = null!;
        row.Column(termColumn =>
        {
            termColumn.Small(name);
            termColumn.Name(out label);
        }, 0).ShareRowWidthEqually();
        value = label;
    }
}

/// <summary>
/// Shows whether the team keeps its promise to give a driver the better car. Two equal cars are enough.
/// </summary>
public class UIPromisedBestCar : UIElement
{
    public Node hasBestCar, doesntHaveBestCar;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.TextLine(Texts.PromisedBestCar).Grow();
        // Writes whether the promise was kept or broken on a coloured background, and not in coloured letters.
        // Some pages show this row in front of a picture of the car, where red letters would be unreadable.
        row.Tag(out _, Texts.Kept, Theme.Good).FitToContent(true, false).GetNode(out hasBestCar);
        row.Tag(out _, Texts.Broken, Theme.DangerTopColour).FitToContent(true, false).GetNode(out doesntHaveBestCar);
    }).Fill();

    /// <summary>Shows whether the team keeps its promise to give this driver the better car.</summary>
    public void Setup(Team team, int car_index)
    {
        // A car without a driver has no promise to keep, so the whole row disappears.
        if (team.GetCar(car_index).driver is { } driver)
            Setup(driver, team, car_index);
        else
            Node.SetActive(false);
    }

    public void Setup(DriverInventoryItem driver, Team team, int car_index)
    {
        Node.SetActive(driver.contractCarQuality == GameEnums.CarQuality.Best);
        // 1 - car_index is the other car, which works only for the indices 0 and 1. Equal
        // performance, such as 80 and 80, keeps the promise.
        var isPromiseKept = team.GetStat(CarStat.Performance, car_index)
            >= team.GetStat(CarStat.Performance, 1 - car_index);
        hasBestCar.SetActive(isPromiseKept);
        doesntHaveBestCar.SetActive(!isPromiseKept);
    }
}

/// <summary>One of the player's drivers, with his car's engine.</summary>
public class UIFrontendDriverWidget : UIElement
{
    public Label fullName, lastName, overallRating, topSpeed;
    public Portrait portrait;
    public Image photo;
    public UICarStatBar reliability;
    public PartOrTrophyPicture engineSprite;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(300, 300);
        ui.Node.Add<UIElementBackground>();
        ui.Put("Portrait", out portrait).BottomLeft(70, 120, 160, 160);
        ui.Put("Photo", out photo).BottomLeft(70, 120, 160, 160).Hidden();
        ui.Heading(out lastName).AlongTop(26, 16, 16, 80).ShrinkToFit(16);
        ui.Title(out overallRating).Right(16, 12, 60, 40);
        ui.Small(out fullName).AlongBottom(18, 96, 16, 16);
        ui.Add(out reliability).AlongBottom(44, 48, 16, 16);
        ui.Put("Engine", out engineSprite).BottomRight(16, 8, 56, 36);
        ui.Name(out topSpeed).BottomLeft(16, 14, 120, 22);
        reliability.SetTitleAndIcon(Texts.Reliability, "spanner").isPercentage = true;
        fullName.IsPlainText = lastName.IsPlainText = true;
    }

    public void Setup(int car_index)
    {
        var team = Game.instance.player.team;
        // If the car has no driver, the widget keeps what it showed before.
        if (team.GetCar(car_index) is not { driver: { } driver } car) return;
        fullName.Text = driver.name;
        lastName.Text = driver.lastName;
        GameUtility.SetOptionalTextIntValue(overallRating, driver.GetOverallStat());
        // The photo is only for drivers without a drawn portrait. If its picture can't be loaded
        // and the sprite is null, the portrait is shown after all, so exactly one of the two is
        // visible.
        photo.Sprite = driver.hasPortrait ? null : Content.Asset<Sprite>($"{driver.imageName}.png", "cardimages");
        photo.SetActive(photo.Sprite != null);
        portrait.SetActive(photo.Sprite == null);
        portrait.Look = DriverCardFactory.CreateCardData(driver).Portrait;
        reliability.Setup(team.GetStat(CarStat.Reliability, car_index), 0, 100);
        engineSprite.SetActive(car.engine != null);
        engineSprite.Kind = PartOrTrophy.Engine;
        // A car without an engine hides the engine's picture and passes 0 as its top speed.
        GameUtility.SetOptionalTextIntValue(topSpeed, car.engine?.performance ?? 0);
    }
}
