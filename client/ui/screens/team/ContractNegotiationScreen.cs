using Career;

/// <summary>
/// Lets the player negotiate a driver's contract: he sets the terms and offers them, and the driver
/// accepts or refuses. The backend decides this; the page only shows how far apart the two are.
/// </summary>
public class ContractNegotiationScreen : UIScreen
{
    private const int EqualCars = 1;

    public UIDriver driver;
    public UIContractScreenSelection lengthSelection, costSelection, staffSelection;
    public UIContractScreenCarQuality carSelection;
    public Node carStatusObject, finalOffer;
    public Segments patience;
    public OfferGauge offer;
    public UIContractStaffWidget driver1StaffWidget, driver2StaffWidget;
    public Button myDriversButton, offerButton;
    public Label introAnimLine1, introAnimLine2, contractCostTitle, freeStaff, taste, lastTerms;
    private Node mRoomOfOther = null!;
    private Label mAboutOffer = null!;

    private DriverInventoryItem mDriver = null!;
    private ContractBalanceData mContractBalanceData = new();
    private int? mCarIndex;
    private int mStaffDriver1, mStaffDriver2;
    private readonly AnimatedFloat mDealPointLerp = new(), mOfferLerp = new();
    private bool mUpdating;

    private static PlayerTeam Team => Game.instance.player.team;

    public static void OpenWithDriver(DriverInventoryItem driver) => UIManager.instance.ChangeScreen(UIScreenType.ContractNegotiationScreen, () =>
    {
        if (UIManager.instance.GetScreen<ContractNegotiationScreen>() is { } screen) screen.mDriver = driver;
    });

    protected override void Layout(Ui ui) => ui.OneSubject(page =>
    {
        screenName = Texts.ContractTalks;
        navBarSettings = new() { showContinueButton = false };
        driver = page.Ui.Node.Add<UIDriver>();
        page.Subject(subject => driver.LayOutSubject(subject));
        page.Stats(terms =>
        {
            terms.Small(out introAnimLine1);
            terms.Heading(out introAnimLine2);
            terms.Space(14);
            terms.Line();
            AddTerm(terms, out contractCostTitle, "", out costSelection);
            terms.Line();
            AddTerm(terms, out _, Texts.TermStaff, out staffSelection);
            terms.Line();
            AddTerm(terms, out _, Texts.TermLength, out lengthSelection);
            terms.Column(car =>
            {
                car.Line();
                AddTerm(car, out _, Texts.TermCar, out carSelection);
            }, 0).Grow().As(out carStatusObject);
        });
        page.Upper(answer =>
        {
            answer.Heading(out mAboutOffer);
            answer.Add(out offer).Tall(62);
            answer.Space(8);
            answer.Body(out lastTerms, "", TextColour.Bone).Grow();
            answer.Row(row =>
            {
                row.Icon("chat", 18, TextColour.Faint);
                row.TextLine(out taste, "", TextColour.Bone).Grow();
            }).Tall(32);
            answer.Row(row =>
            {
                row.TextLine(Texts.Patience).Grow();
                row.Text(out _, Texts.LastChance, TextStyles.NameS, TextColour.Bad).As(out finalOffer);
                row.Segments(out patience, 4, true);
            }, 12).Tall(26);
        });
        page.Lower(people =>
        {
            people.Row(head =>
            {
                head.Heading(Texts.FreeStaff).Grow();
                head.Heading(out freeStaff);
            }).Tall(30);
            people.Space(6);
            people.Add(out driver1StaffWidget).Grow();
            people.Add(out driver2StaffWidget).Grow();
            people.Space().As(out mRoomOfOther);
        });
        page.Second(out myDriversButton, Texts.YourDrivers);
        page.Main(out offerButton, Texts.Continue);
    });

    private static Placed AddTerm<T>(Ui terms, out Label title, string name, out T selection) where T : UIContractScreenSelection, new()
    {
        Label text = null!;
        T made = null!;
        var term = terms.Column(column =>
        {
            column.TextLine(out text, name);
            column.Add(out made).Tall(52);
        }, 8, Align.Centre).Grow();
        (title, selection) = (text, made);
        return term;
    }

    public override void OnStart()
    {
        base.OnStart();
        myDriversButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<MyDriversDialogBox>()?.Show());
        offerButton.Clicked.Add(() => OnContinueButton());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        myDriversButton.Interactable = false;
        // A driver of the team keeps his car. For a new one this is null, because he can get either car.
        mCarIndex = Team.GetCarIndex(mDriver);
        SetupWidgets();
        SetTerms(LastOffer());
        MoveScale();
        // Talks with a driver of the team only begin now, so the backend has to say what he wants.
        if (mDriver.dealPoint == 0) DriverContracts.ResetDriverContract(mDriver, () =>
        {
            if (!Node.Active) return;
            MoveScale();
            Refresh();
        });
    }

    public override void Refresh()
    {
        base.Refresh();
        driver.Setup(mDriver);
        driver1StaffWidget.SetActive(mCarIndex != 1);
        driver2StaffWidget.SetActive(mCarIndex != 0);
        mRoomOfOther.SetActive(mCarIndex != null);
        mStaffDriver1 = driver1StaffWidget.Setup(Team.GetCar(0).driver);
        mStaffDriver2 = driver2StaffWidget.Setup(Team.GetCar(1).driver);
        var composed = CurrentTerms;
        SetupWidgets();
        SetTerms(composed);
        ShowLastOffer();
    }

    private void SetupWidgets()
    {
        mContractBalanceData = ContractLooks.Row(mDriver);
        var table = Game.instance.titleDataManager.balanceDataTable;
        carSelection.Setup(EqualCars, SetContinueButtonActiveOnValueChange);
        lengthSelection.Setup(table.driverContractRaces, ContractLooks.Races, OnContractLengthChanged);
        costSelection.Setup([.. mContractBalanceData.Costs.Select(cost => ContractLooks.Cost(mDriver, cost))], ContractLooks.Money, SetContinueButtonActiveOnValueChange);
        staffSelection.Setup(mContractBalanceData.Staff, ContractLooks.Staff, OnStaffChanged);
    }

    /// <summary>Disables the button for terms that the driver has just refused, and when he has no patience left.</summary>
    private void SetContinueButtonActiveOnValueChange()
    {
        var refused = mDriver.dealOffer.Count > 0 && mDriver.dealOfferValue < mDriver.signsFrom
            && LastOffer() == CurrentTerms;
        offerButton.Interactable = mDriver.patience > 0 && !refused;
    }

    private DriverContracts.Options CurrentTerms => new(carSelection.index, costSelection.index, staffSelection.index, lengthSelection.index);

    private void OnContractLengthChanged()
    {
        SetContinueButtonActiveOnValueChange();
        SetContractCostTitle();
    }

    private void OnStaffChanged()
    {
        SetContinueButtonActiveOnValueChange();
        UpdateStaffWarnings();
    }

    private void SetContractCostTitle() => contractCostTitle.SetLocalisedText(Texts.CostForRaces, lengthSelection.currentValue);

    private void UpdateStaffWarnings()
    {
        var (first, second) = ShortOfStaff();
        driver1StaffWidget.ShowWarning(first);
        driver2StaffWidget.ShowWarning(second);
        GameUtility.SetOptionalTextIntValue(freeStaff, Game.instance.headquarters.GetAvalibleStaff(), UIConstants.STAFF_ICON);
    }

    /// <summary>For each current driver: whether his staff and the free staff together are too few for this offer.</summary>
    private (bool First, bool Second) ShortOfStaff()
    {
        var (offered, free) = (staffSelection.currentValue, Game.instance.headquarters.GetAvalibleStaff());
        return (free + mStaffDriver1 < offered, free + mStaffDriver2 < offered);
    }

    /// <summary>Shows how far the last offer was from what the driver wants, how patient he still is, and what matters to him.</summary>
    private void ShowLastOffer()
    {
        ContractLooks.ShowPatience(patience, mDriver);
        finalOffer.SetActive(mDriver.patience == 1);
        if (mUpdating) offer.Show(mOfferLerp.value, mDealPointLerp.value);
        else offer.Show(Rating, mDriver.signsFrom);

        var (hasAnswered, last) = (mDriver.dealOffer.Count > 0, LastOffer());
        introAnimLine1.SetLocalisedText(hasAnswered ? Texts.TalksNextOffer : Texts.TalksOpen);
        introAnimLine2.SetLocalisedText(hasAnswered ? Texts.TalksNextOfferInfo : Texts.TalksOpenInfo);
        mAboutOffer.SetLocalisedText(hasAnswered ? Texts.YourLastOffer : Texts.NoOfferYet);
        taste.SetLocalisedText(ContractLooks.Wants(hasAnswered ? DriverRules.GetWish(mDriver.itemId, last.Cost, last.Staff, last.Length) : DriverRules.GetTaste(mDriver.itemId)));
        if (hasAnswered || DriverContracts.IsFirstSigning) lastTerms.Text = hasAnswered ? Write(last) : "";
        else lastTerms.SetLocalisedText(Texts.TalksHowTo);
    }

    private int Rating => mDriver.dealOffer.Count > 0 ? mDriver.dealOfferValue : 0;

    private void MoveScale()
    {
        // The player's first driver signs any offer, so there is no mark that would have to move down.
        mDealPointLerp.SetValueNoAnimation(DriverContracts.IsFirstSigning ? 0 : 100);
        mOfferLerp.SetValueNoAnimation(0);
        mDealPointLerp.SetValue(mDriver.signsFrom, AnimatedFloat.Animation.Animate, .5f, 2, EasingUtility.Easing.InOutSin);
        mOfferLerp.SetValue(Rating, AnimatedFloat.Animation.Animate, .5f, 2, EasingUtility.Easing.InOutSin);
        mUpdating = true;
        AudioManager.instance.screenTransition.Play();
    }

    private void SetTerms(DriverContracts.Options terms)
    {
        lengthSelection.SetToIndex(terms.Length);
        costSelection.SetToIndex(terms.Cost);
        staffSelection.SetToIndex(terms.Staff);
        carStatusObject.SetActive(PromisesCar);
        carSelection.SetToIndex(PromisesCar ? terms.CarQuality : EqualCars);
        SetContractCostTitle();
        UpdateStaffWarnings();
        SetContinueButtonActiveOnValueChange();
    }

    /// <summary>
    /// The terms with which the page begins: the last offer or, without one,
    /// the current contract. For a new driver, the lowest pay and staff.
    /// </summary>
    private DriverContracts.Options LastOffer()
    {
        if (mDriver.dealOffer.Count > 3) return new(mDriver.dealOfferCarQuality, mDriver.dealOfferContractCost, mDriver.dealOfferContractStaff, mDriver.dealOfferContractLength);
        var table = Game.instance.titleDataManager.balanceDataTable;
        return mCarIndex != null && mDriver.contractDetails is { } now
            ? new((int)now.CarQuality, Nearest(mContractBalanceData.Costs, now.Cost), Nearest(mContractBalanceData.Staff, now.Staff), Nearest(table.driverContractRaces, mDriver.contractLength))
            : new(EqualCars, 0, 0, table.defaultDriverContractLengthIndex);

        static int Nearest(IEnumerable<int> values, int wanted) => values.Index().MinBy(value => Math.Abs(value.Item - wanted)).Index;
    }

    private static bool PromisesCar => Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Negotiate_Car_Quality) != 0;

    private string Write(DriverContracts.Options terms) => string.Join("   ", [ContractLooks.Money(costSelection.ValueAt(terms.Cost)), ContractLooks.Staff(staffSelection.ValueAt(terms.Staff)),
        ContractLooks.Races(lengthSelection.ValueAt(terms.Length)), .. PromisesCar ? [ContractLooks.CarQuality((GameEnums.CarQuality)terms.CarQuality)] : Array.Empty<string>()]);

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!mUpdating) return;
        mDealPointLerp.Update();
        mOfferLerp.Update();
        offer.Show(mOfferLerp.value, mDealPointLerp.value);
        if (mDealPointLerp.state == AnimatedFloat.State.Idle && mOfferLerp.state == AnimatedFloat.State.Idle) StopScale();
    }

    private void StopScale() => (mUpdating, myDriversButton.Interactable) = (false, true);

    public override NavigationButtonEvent OnContinueButton()
    {
        var dialogs = UIManager.instance.dialogBoxManager;
        var missing = costSelection.currentValue - Game.instance.financeManager.money;
        var (first, second) = ShortOfStaff();
        if (missing > 0) dialogs.GetDialog<MoneyDialogBox>()?.Show(MoneyDialogBox.Mode.InsufficientFunds, missing);
        else if (mCarIndex is { } car)
        {
            if (car == 0 ? first : second) GenericConfirmationDialogBox.ShowMessage(Texts.NotEnoughStaff, Texts.NotEnoughStaffInfo, Texts.Confirm);
            else OfferContract();
        }
        else if (first || second)
            dialogs.GetDialog<StaffWarningDialogBox>()?.Show(mDriver, staffSelection.currentValue, Game.instance.headquarters.GetAvalibleStaff(), mStaffDriver1, mStaffDriver2, OfferContract);
        else OfferContract();
        return NavigationButtonEvent.HandledByScreen;
    }

    private void OfferContract()
    {
        if (UIManager.instance.dialogBoxManager.GetDialog<ContractNegotiationDialogBox>() is not { } dialog) return;
        // Stops the animation, which would otherwise still run to the previous offer.
        StopScale();
        dialog.Show(mDriver, Write(CurrentTerms));
        offerButton.Interactable = false;
        DriverContracts.OfferDriverContract(mDriver, carSelection.index, costSelection.index, staffSelection.index, lengthSelection.index, dialog.AcceptedOffer, dialog.RejectedOffer, dialog.FailedOffer);
    }

    public override NavigationButtonEvent OnBackButton()
    {
        UIManager.instance.GetScreen<DriverDetailsScreen>()?.SetDriver(mDriver);
        return base.OnBackButton();
    }
}

/// <summary>Calculates the terms of a contract, and writes them as text.</summary>
public static class ContractLooks
{
    private static TitleDataManager Title => Game.instance.titleDataManager;

    public static ContractBalanceData Row(DriverInventoryItem driver) => DriverRules.GetContractTerms(Title.career, driver.itemId, driver.state);

    /// <summary>The text for what matters most to the driver.</summary>
    public static string Taste(string driver) => Wants(DriverRules.GetTaste(driver));

    public static string Wants(DriverTaste taste) => taste switch
    {
        DriverTaste.Pay => Texts.DriverWantsPay,
        DriverTaste.Staff => Texts.DriverWantsStaff,
        _ => Texts.DriverWantsFreedom,
    };

    /// <summary>The text that says why a driver won't sign, or after how many races he will talk again.</summary>
    public static string Refusal(DriverInventoryItem driver)
    {
        if (driver.data.Removed) return Localisation.Localise(Texts.DriverRetiresAfterContract);
        if (!InventoryManager.IsUnlocked(driver.data)) return Localisation.Localise(Texts.DriverWantsHigherClass);
        Game.instance.userDataManager.IsDriverInCooldown(driver, out var races);
        return Localisation.Format(races == 1 ? Texts.TalksAgainInOneRace : Texts.TalksAgainInRaces, races);
    }

    /// <summary>What it costs to sign a driver. Some have traits that make this cheaper.</summary>
    public static int Cost(DriverInventoryItem driver, int cost) => DriverRules.GetSigningCost(Title.career, driver.itemId, driver.state, cost, ServerTime.GetCurrentServerTime());

    public static int TotalPatience(DriverInventoryItem driver) =>
        Row(driver).BasePatience + Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Extra_Patience);

    /// <summary>Shows a driver's patience. Each offer that he refuses fills a segment; the empty ones are what is left.</summary>
    public static void ShowPatience(Segments pips, DriverInventoryItem driver)
    {
        (pips.Count, pips.Filled, pips.Color) = (TotalPatience(driver), TotalPatience(driver) - driver.patience, Theme.Bad);
        pips.Node.Rect.Width = pips.Count * 13;
    }

    public static string CarQuality(GameEnums.CarQuality quality) => Localisation.Localise(quality switch { GameEnums.CarQuality.Worst => Texts.CarQualityWorse, GameEnums.CarQuality.Best => Texts.CarQualityBetter, _ => Texts.CarQualityEqual });

    public static string Races(int races) => Localisation.Format(races == 1 ? Texts.OneRace : Texts.Races, races);
    public static string Money(int money) => GameUtility.Cash(money);
    public static string Staff(int staff) => $"{UIConstants.STAFF_ICON} {staff}";
}

/// <summary>One term of an offer, with arrows to change it.</summary>
public class UIContractScreenSelection : UIElement
{
    public UIArrowSelection selection;
    private IReadOnlyList<int> mValues = [];

    protected override void Layout(Ui ui) => ui.Add(out selection).Fill();

    public int index => selection.index;
    public int currentValue => mValues[selection.index];

    /// <summary>The value at an index. One beyond the end gives the last value, because an earlier offer may come from a longer list.</summary>
    public int ValueAt(int index) => mValues[Within(index)];

    public void Setup(IReadOnlyList<int> values, Func<int, string> write, Action onChange)
    {
        mValues = values.Count > 0 ? values : [0];
        selection.Setup(mValues, onChange, [.. mValues.Select(write)]);
    }

    public void SetToIndex(int index) => selection.SetToIndex(Within(index), true);
    private int Within(int index) => Math.Clamp(index, 0, mValues.Count - 1);
}

/// <summary>The promised quality of the driver's car, compared with the team's other one.</summary>
public class UIContractScreenCarQuality : UIContractScreenSelection
{
    public void Setup(int startingIndex, Action onChange)
    {
        Setup([0, 1, 2], static quality => ContractLooks.CarQuality((GameEnums.CarQuality)quality), onChange);
        SetToIndex(startingIndex);
    }
}

/// <summary>One of the team's drivers, and how many staff work for him.</summary>
public class UIContractStaffWidget : UIElement
{
    public Label staffNameLabel, staffNumberLabel, overall;
    public HeadPicture head;
    private Icon _warning = null!;

    protected override void Layout(Ui ui)
    {
        ui.Line().AlongTop(1);
        ui.Row(row =>
        {
            row.Put("Head", out head).Size(62, 56);
            row.Column(words =>
            {
                words.TextLine(out staffNameLabel, "", TextColour.Bone);
                words.Small(out overall);
            }, 0).Grow();
            row.Icon(out _warning, "warning", 20, TextColour.Bad);
            row.Name(out staffNumberLabel);
        }, 12).Fill();
    }

    /// <returns>The number of staff in his contract; 0 without a driver.</returns>
    public int Setup(DriverInventoryItem? driver)
    {
        var staff = driver?.contractDetails?.Staff ?? 0;
        staffNameLabel.Text = Localisation.Format(Texts.StaffOf, driver?.lastName ?? "");
        if (driver != null)
        {
            var data = DriverFaces.Of(driver);
            (head.Quality, head.Look) = (data.Quality, data.Portrait);
            overall.Text = $"{Localisation.Localise(Texts.Overall)} {data.Rating}";
        }
        GameUtility.SetOptionalTextIntValue(staffNumberLabel, staff, UIConstants.STAFF_ICON);
        ShowWarning(false);
        return staff;
    }

    public void ShowWarning(bool tooFew) => _warning.SetActive(tooFew);
}

/// <summary>Shows how much a driver likes an offer, from 0 to 100, and the mark from which he signs.</summary>
public sealed class OfferGauge : UIElement
{
    private const float Low = 16, High = 14, Words = 18;

    public Graphic gauge;
    private Label _mark = null!;
    private float _deal;

    public float Offer { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Put("Gauge", out gauge).Fill();
        gauge.CatchesTouches = false;
        gauge.Painter = (canvas, rect) =>
        {
            var bar = Shapes.At(0, Low, rect.Width, High);
            BarArt.Paint(canvas, bar, Offer / 100, Offer >= _deal && Offer > 0 ? Theme.Good : Theme.Bone);
            var x = 4 + (rect.Width - 8) * _deal / 100;
            using var line = Shapes.LeanBox(Shapes.At(x - 4, Low - 8, 9, High + 16), 1);
            canvas.Fill(line, Theme.Dark2);
            using var core = Shapes.LeanBox(Shapes.At(x - 2.5f, Low - 6, 5, High + 12), 1);
            canvas.Fill(core, Theme.Good);
        };
        ui.Text(out _mark, Texts.SignsFromHere, TextStyles.Small, TextColour.Good);
    }

    public void Show(float offer, float deal)
    {
        (Offer, _deal) = (offer, deal);
        _mark.SetLocalisedText(deal > 0 ? Texts.SignsFromHere : Texts.SignsAnyOffer);

        // Puts the text on the side of the mark that has more room.
        var (after, at) = (deal < 50, deal / 100);
        _mark.Horizontal = after ? Align.Start : Align.End;
        new Placed(_mark.Node).Share(after ? at : 0, 0, after ? 1 : at, 0, Words, Words / 2);
        gauge.Repaint();
    }
}
