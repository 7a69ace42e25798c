/*
 * Runs the page on which the player puts together an offer for a driver and sends it.
 * OpenWithDriver must set the driver first; OnEnter then fills the selections, restores earlier
 * terms and, if needed, begins the talks. Terms are handled as indices into lists of values, from
 * the selections through OfferTerms to the backend, and become amounts only for display and for
 * the checks of money and staff. Pressing the offer button runs these checks in OnContinueButton,
 * and OfferContract passes the answer to ContractNegotiationDialogBox. The smaller classes below
 * are the page's controls: the selections, the staff rows and the gauge.
 */
using Career;

/// <summary>
/// Lets the player negotiate a driver's contract: the player offers terms, and the driver accepts or refuses.
/// The backend decides the answer; the page only shows how close the offer is to what the driver wants.
/// </summary>
public class ContractNegotiationScreen : UIScreen
{
    /// <summary>
    /// The middle of the three options 0 to 2. It's also the value sent when the player can't
    /// promise a car quality at all.
    /// </summary>
    private const int EqualCarQualityOptionIndex = 1;

    public UIDriver driver;
    public UIContractScreenSelection lengthSelection, costSelection, staffSelection;
    public UIContractScreenCarQuality carSelection;
    public Node carStatusObject, finalOffer;
    public SegmentedBar patience;
    public OfferGauge offer;
    public UIContractStaffWidget driver1StaffWidget, driver2StaffWidget;
    public Button myDriversButton, offerButton;
    public Label introAnimLine1,
        introAnimLine2,
        contractCostTitle,
        freeStaff,
        driverContractWishLabel,
        previousOfferTermsLabel;
    /// <summary>
    /// Takes the place of the one staff row that is hidden when the driver is already in the team.
    /// </summary>
    private Node mSpacerForHiddenRow = null!;
    private Label mOfferStatusLabel = null!;

    /// <summary>
    /// OpenWithDriver has to set this before the page is entered, because the methods below use it
    /// without a check.
    /// </summary>
    private DriverInventoryItem mDriver = null!;
    /// <summary>
    /// Holds the lists of costs and staff numbers to which the indices in an offer refer.
    /// SetupWidgets must load it before GetPlayersPreviousOffer searches these lists.
    /// </summary>
    private ContractBalanceData mContractBalanceData = new();
    /// <summary>
    /// 0 or 1 for a driver of the team, null for a new one. It decides which staff rows are visible
    /// and whose staff count in the check before an offer.
    /// </summary>
    private int? mCarIndex;
    /// <summary>
    /// The staff promised to the drivers of car 0 and car 1, or 0 for a car without a driver.
    /// Refresh sets them from the staff rows.
    /// </summary>
    private int mStaffDriver1, mStaffDriver2;
    /// <summary>
    /// The first moves the mark for the demanded value and the second the bar for the offer's
    /// value.
    /// </summary>
    private readonly AnimatedFloat mDealPointLerp = new(), mOfferLerp = new();
    /// <summary>
    /// While true, OnUpdate redraws the gauge from the two animated values, and ShowPreviousOffer
    /// uses them too.
    /// </summary>
    private bool mUpdating;

    private static PlayerTeam Team => Game.instance.player.team;

    public static void OpenWithDriver(DriverInventoryItem driver) => UIManager.instance.ChangeScreen(
        UIScreenType.ContractNegotiationScreen, () =>
        {
            if (UIManager.instance.GetScreen<ContractNegotiationScreen>() is { } screen) screen.mDriver = driver;
        });

    protected override void Layout(UIBuilder ui) => ui.LayoutSingleItemPage(page =>
    {
        screenName = Texts.ContractTalks;
        navBarSettings = new() { showContinueButton = false };
        driver = page.Ui.Node.Add<UIDriver>();
        page.LayoutLargeItem(subject => driver.LayoutLargePortrait(subject));
        page.LayoutStatsPanel(termsColumn =>
        {
            termsColumn.Small(out introAnimLine1);
            termsColumn.Heading(out introAnimLine2);
            termsColumn.Space(14);
            termsColumn.Line();
            AddContractTerm(termsColumn, out contractCostTitle, "", out costSelection);
            termsColumn.Line();
            AddContractTerm(termsColumn, out _, Texts.TermStaff, out staffSelection);
            termsColumn.Line();
            AddContractTerm(termsColumn, out _, Texts.TermLength, out lengthSelection);
            termsColumn.Column(car =>
            {
                car.Line();
                AddContractTerm(car, out _, Texts.TermCar, out carSelection);
            }, 0).Grow().GetNode(out carStatusObject);
        });
        page.LayoutUpperPanel(answerPanel =>
        {
            answerPanel.Heading(out mOfferStatusLabel);
            answerPanel.Add(out offer).Height(62);
            answerPanel.Space(8);
            answerPanel.Body(out previousOfferTermsLabel, "", TextColour.Bone).Grow();
            answerPanel.Row(row =>
            {
                row.Icon("chat", 18, TextColour.Faint);
                row.TextLine(out driverContractWishLabel, "", TextColour.Bone).Grow();
            }).Height(32);
            answerPanel.Row(row =>
            {
                row.TextLine(Texts.Patience).Grow();
                row.Text(out _, Texts.LastChance, TextStyles.NameSmall, TextColour.Bad).GetNode(out finalOffer);
                row.Segments(out patience, 4, true);
            }, 12).Height(26);
        });
        page.LayoutLowerPanel(staffPanel =>
        {
            staffPanel.Row(head =>
            {
                head.Heading(Texts.FreeStaff).Grow();
                head.Heading(out freeStaff);
            }).Height(30);
            staffPanel.Space(6);
            staffPanel.Add(out driver1StaffWidget).Grow();
            staffPanel.Add(out driver2StaffWidget).Grow();
            staffPanel.Space().GetNode(out mSpacerForHiddenRow);
        });
        page.Second(out myDriversButton, Texts.YourDrivers);
        page.MainButton(out offerButton, Texts.Continue);
    });

    /// <summary>
    /// Adds a title with a selection below it. A lambda can't assign out parameters, so the
    /// controls go through local variables, which works only because Column runs the lambda before
    /// it returns.
    /// </summary>
    private static PlacedElement AddContractTerm<T>(UIBuilder termsColumn, out Label title, string name,
        out T selection) where T : UIContractScreenSelection, new()
    {
        Label text = null!;
        T selectionControl = null!;
        var termElement = termsColumn.Column(column =>
        {
            column.TextLine(out text, name);
            column.Add(out selectionControl).Height(52);
        }, 8, Align.Centre).Grow();
        title = text;
        selection = selectionControl;
        return termElement;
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
        // Stays disabled until StopOfferAnimation enables it, which happens when the gauge comes
        // to rest or an offer is sent.
        myDriversButton.Interactable = false;
        // The car of a driver who is already in the team; null for a new driver, because he can get either car.
        mCarIndex = Team.GetCarIndex(mDriver);
        // Must come before SetTerms, because the selections need their lists before an index can
        // be set, and the terms of a current contract are looked up in those lists.
        SetupWidgets();
        SetTerms(GetPlayersPreviousOffer());
        AnimateOfferGauge();
        // Begins the contract talks if they haven't begun yet. The backend then says what the driver wants.
        if (mDriver.dealPoint == 0)
            DriverContracts.ResetDriverContract(mDriver, () =>
            {
                // The reply may arrive after the player has left the page; then there is nothing
                // to animate or to fill.
                if (!Node.Active) return;
                // Comes before Refresh, so that mUpdating is set and Refresh draws the start of
                // the animation instead of jumping to the final values.
                AnimateOfferGauge();
                Refresh();
            });
    }

    public override void Refresh()
    {
        base.Refresh();
        driver.Setup(mDriver);
        // For a driver in car 0 only the first row is shown, for one in car 1 only the second. For
        // a new driver both are shown, because he could replace either.
        driver1StaffWidget.SetActive(mCarIndex != 1);
        driver2StaffWidget.SetActive(mCarIndex != 0);
        mSpacerForHiddenRow.SetActive(mCarIndex != null);
        // Setup hides each row's warning, so SetTerms has to follow and calculate the warnings
        // again from these numbers.
        mStaffDriver1 = driver1StaffWidget.Setup(Team.GetCar(0).driver);
        mStaffDriver2 = driver2StaffWidget.Setup(Team.GetCar(1).driver);
        // Saved before SetupWidgets, which sets up the selections again. Without this, a refresh
        // could lose terms that the player has chosen but not yet offered.
        var selectedTerms = CurrentTerms;
        SetupWidgets();
        SetTerms(selectedTerms);
        ShowPreviousOffer();
    }

    /// <summary>
    /// Gives the selections their values and their handlers for changes. It doesn't restore the
    /// terms, so both callers call SetTerms afterwards.
    /// </summary>
    private void SetupWidgets()
    {
        mContractBalanceData = mDriver.career.ContractTerms;
        var table = Game.instance.titleDataManager.balanceDataTable;
        carSelection.Setup(EqualCarQualityOptionIndex, SetContinueButtonActiveOnValueChange);
        lengthSelection.Setup(table.driverContractRaces, ContractFormatter.FormatRaceCount, OnContractLengthChanged);
        // The discount changes the amounts but not their number or order, so an index means the
        // same entry here and in mContractBalanceData.Costs.
        costSelection.Setup(
            [.. mContractBalanceData.Costs.Select(cost => ContractFormatter.ApplySigningDiscount(mDriver, cost))],
            ContractFormatter.FormatMoney, SetContinueButtonActiveOnValueChange);
        staffSelection.Setup(mContractBalanceData.Staff, ContractFormatter.FormatStaffCount, OnStaffChanged);
    }

    /// <summary>
    /// Disables the button for terms that the driver has just refused, and when he has no patience left.
    /// </summary>
    private void SetContinueButtonActiveOnValueChange()
    {
        // If the last offer was worth 55 and he demands 70, the same terms can't be sent again,
        // but changing one of them enables the button. The patience must be above 0 in either
        // case.
        var refused = mDriver.encodedContractOffer.Count > 0 && mDriver.dealOfferValue < mDriver.requiredOfferValue
            && GetPlayersPreviousOffer() == CurrentTerms;
        offerButton.Interactable = mDriver.patience > 0 && !refused;
    }

    /// <summary>
    /// Holds positions in the lists, not amounts: a Cost of 2 is the third price.
    /// </summary>
    private OfferTerms CurrentTerms => new(carSelection.index, costSelection.index,
        staffSelection.index, lengthSelection.index);

    /// <summary>
    /// The title above the cost names the number of races, so it has to change along with the
    /// length.
    /// </summary>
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

    private void SetContractCostTitle() =>
        contractCostTitle.SetLocalisedText(Texts.CostForRaces, lengthSelection.currentValue);

    /// <summary>
    /// Runs after each change of the offered staff and marks those drivers whose departure wouldn't
    /// free enough staff for the offer.
    /// </summary>
    private void UpdateStaffWarnings()
    {
        var (first, second) = AreDriversShortOfStaff();
        driver1StaffWidget.ShowWarning(first);
        driver2StaffWidget.ShowWarning(second);
        GameUtility.SetOptionalTextIntValue(freeStaff, Game.instance.headquarters.GetAvalibleStaff(),
            UIConstants.STAFF_ICON);
    }

    /// <summary>
    /// For each of the team's two drivers: whether the team would have too few staff for this offer if the
    /// new driver replaced him. His own staff count as free, because they lose their work when he leaves.
    /// </summary>
    private (bool First, bool Second) AreDriversShortOfStaff()
    {
        var offered = staffSelection.currentValue;
        var free = Game.instance.headquarters.GetAvalibleStaff();
        // With 3 free, 4 and 2 working for the two drivers, and 6 offered, the first gives 7,
        // which is enough, and the second 5, which is too few. For a renewal the same sum holds,
        // because the driver's old staff are available for his new contract.
        return (free + mStaffDriver1 < offered, free + mStaffDriver2 < offered);
    }

    /// <summary>
    /// Shows how close the last offer was to what the driver wants,
    /// how patient he still is, and which term matters most to him.
    /// </summary>
    private void ShowPreviousOffer()
    {
        ContractFormatter.ShowPatience(patience, mDriver);
        finalOffer.SetActive(mDriver.patience == 1);
        // Keeps a running animation going, because drawing the final values here would make the
        // gauge jump for a moment.
        if (mUpdating)
            offer.Show(mOfferLerp.value, mDealPointLerp.value);
        else
            offer.Show(PreviousOfferAttractiveness, mDriver.requiredOfferValue);

        var hasDriverAnswered = mDriver.encodedContractOffer.Count > 0;
        var last = GetPlayersPreviousOffer();
        introAnimLine1.SetLocalisedText(hasDriverAnswered ? Texts.TalksNextOffer : Texts.TalksOpen);
        introAnimLine2.SetLocalisedText(hasDriverAnswered ? Texts.TalksNextOfferInfo : Texts.TalksOpenInfo);
        mOfferStatusLabel.SetLocalisedText(hasDriverAnswered ? Texts.YourLastOffer : Texts.NoOfferYet);
        // After an offer, the hint depends on its terms and names what he most wants improved.
        // Before the first one, it names what he values in general.
        driverContractWishLabel.SetLocalisedText(ContractFormatter.FormatPreference(hasDriverAnswered
            ? DriverCareerRules.GetMostWantedOfferImprovement(mDriver.itemId, last)
            : DriverCareerRules.GetMostValuedContractTerm(mDriver.itemId)));
        // The explanation of how talks work appears only before the first offer, and not while the
        // player signs his first driver; the label is then empty.
        if (hasDriverAnswered || DriverContracts.IsSigningFirstDriver)
            previousOfferTermsLabel.Text = hasDriverAnswered ? FormatTerms(last) : "";
        else
            previousOfferTermsLabel.SetLocalisedText(Texts.TalksHowTo);
    }

    /// <summary>
    /// Without an offer the gauge has to stand at 0, whatever dealOfferValue contains.
    /// </summary>
    private int PreviousOfferAttractiveness => mDriver.encodedContractOffer.Count > 0 ? mDriver.dealOfferValue : 0;

    private void AnimateOfferGauge()
    {
        // Lets the mark for the value that the driver demands start at 100 and move down to that value. When the
        // player signs his first driver, the mark starts and stays at 0, because this driver accepts any offer.
        mDealPointLerp.SetValueNoAnimation(DriverContracts.IsSigningFirstDriver ? 0 : 100);
        mOfferLerp.SetValueNoAnimation(0);
        mDealPointLerp.SetValue(mDriver.requiredOfferValue, AnimatedFloat.Animation.Animate, .5f, 2,
            EasingUtility.Easing.InOutSin);
        mOfferLerp.SetValue(PreviousOfferAttractiveness, AnimatedFloat.Animation.Animate, .5f, 2,
            EasingUtility.Easing.InOutSin);
        // Lets OnUpdate advance both values. It may be set again while an animation is running,
        // when the backend's reply to the start of the talks arrives.
        mUpdating = true;
        AudioManager.instance.screenTransition.Play();
    }

    /// <summary>
    /// Sets the four selections and then everything that depends on them: the title of the cost,
    /// the staff warnings and the offer button. SetupWidgets must have run before.
    /// </summary>
    private void SetTerms(OfferTerms terms)
    {
        lengthSelection.SetToIndex(terms.Length);
        costSelection.SetToIndex(terms.Cost);
        staffSelection.SetToIndex(terms.Staff);
        carStatusObject.SetActive(CanPromiseCarQuality);
        // If the player can't promise a car quality, the selection is hidden and set to equal,
        // even if the given terms contain another value.
        carSelection.SetToIndex(CanPromiseCarQuality ? terms.CarQuality : EqualCarQualityOptionIndex);
        SetContractCostTitle();
        UpdateStaffWarnings();
        SetContinueButtonActiveOnValueChange();
    }

    /// <summary>
    /// Returns the terms that the page shows first: those of the last offer or, without one, those of
    /// the driver's current contract. A new driver starts with the lowest pay and the fewest staff.
    /// </summary>
    private OfferTerms GetPlayersPreviousOffer()
    {
        // Four terms make up an offer, so it's used only if more than three entries exist. With
        // fewer, the current contract or the starting terms apply.
        if (mDriver.encodedContractOffer.Count > 3)
            return new(mDriver.dealOfferCarQuality, mDriver.dealOfferContractCost, mDriver.dealOfferContractStaff,
                mDriver.dealOfferContractLength);
        var table = Game.instance.titleDataManager.balanceDataTable;
        // A contract stores amounts, but the page needs indices, so each amount is looked up in
        // its list. The car quality is a number from the enum and serves as the index directly.
        return mCarIndex != null && mDriver.contractDetails is { } now
            ? new((int)now.CarQuality, FindNearestIndex(mContractBalanceData.Costs, now.Cost),
                FindNearestIndex(mContractBalanceData.Staff, now.Staff),
                FindNearestIndex(table.driverContractRaces, mDriver.contractLengthInRaces))
            : new(EqualCarQualityOptionIndex, 0, 0, table.defaultDriverContractLengthIndex);

        // The lists may not contain the exact amount. In a list of 100, 200 and 400, a target of
        // 250 gives index 1, because 200 is nearest. Of two equally near values the first wins,
        // and an empty list throws an exception.
        static int FindNearestIndex(IEnumerable<int> values, int target) =>
            values.Index().MinBy(value => Math.Abs(value.Item - target)).Index;
    }

    private static bool CanPromiseCarQuality =>
        Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Negotiate_Car_Quality) != 0;

    /// <summary>
    /// Looks the indices up in the selections, which must be set up already. The car quality is
    /// left out when the player can't promise one.
    /// </summary>
    private string FormatTerms(OfferTerms terms) => string.Join("   ", [
        ContractFormatter.FormatMoney(costSelection.GetValueAt(terms.Cost)),
        ContractFormatter.FormatStaffCount(staffSelection.GetValueAt(terms.Staff)),
        ContractFormatter.FormatRaceCount(lengthSelection.GetValueAt(terms.Length)),
        .. CanPromiseCarQuality
            ? [ContractFormatter.FormatCarQuality((GameEnums.CarQuality)terms.CarQuality)]
            : Array.Empty<string>()
    ]);

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!mUpdating) return;
        mDealPointLerp.Update();
        mOfferLerp.Update();
        offer.Show(mOfferLerp.value, mDealPointLerp.value);
        // Both values must have come to rest, because stopping at the first would leave the other
        // short of its goal.
        if (mDealPointLerp.state == AnimatedFloat.State.Idle && mOfferLerp.state == AnimatedFloat.State.Idle)
            StopOfferAnimation();
    }

    /// <summary>
    /// Only stops the updates and leaves the gauge as it was last drawn. It also enables the button
    /// for the player's drivers, which OnEnter has disabled.
    /// </summary>
    private void StopOfferAnimation()
    {
        mUpdating = false;
        myDriversButton.Interactable = true;
    }

    /// <summary>
    /// Checks the offer and sends it if nothing is in the way. Money comes first. Then, for a
    /// driver of the team, too few staff block the offer with a message. For a new driver, a
    /// shortage with either teammate opens a warning, which receives OfferContract as its callback.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        var dialogManager = UIManager.instance.dialogBoxManager;
        // The cost minus the player's money: 500 against 300 leaves 200 missing. Zero or less
        // means that he can pay, so having exactly enough is sufficient.
        var missingMoney = costSelection.currentValue - Game.instance.financeManager.money;
        var (isFirstDriverShortOfStaff, isSecondDriverShortOfStaff) = AreDriversShortOfStaff();
        if (missingMoney > 0)
            dialogManager.GetDialog<MoneyDialogBox>()?.Show(MoneyDialogBox.Mode.InsufficientFunds, missingMoney);
        else if (mCarIndex is { } car)
        {
            // Only the staff of the driver's own car become free in a renewal, so the result for
            // the other car is ignored.
            if (car == 0 ? isFirstDriverShortOfStaff : isSecondDriverShortOfStaff)
                GenericConfirmationDialogBox.ShowMessage(Texts.NotEnoughStaff, Texts.NotEnoughStaffInfo, Texts.Confirm);
            else
                OfferContract();
        }
        else if (isFirstDriverShortOfStaff || isSecondDriverShortOfStaff)
            dialogManager.GetDialog<StaffWarningDialogBox>()?.Show(mDriver, staffSelection.currentValue,
                Game.instance.headquarters.GetAvalibleStaff(), mStaffDriver1, mStaffDriver2, OfferContract);
        else
            OfferContract();
        return NavigationButtonEvent.HandledByScreen;
    }

    private void OfferContract()
    {
        if (UIManager.instance.dialogBoxManager.GetDialog<ContractNegotiationDialogBox>() is not { } dialog) return;
        // Stops the animation of the previous offer, which may still be running.
        StopOfferAnimation();
        // The dialog must know the driver before the offer is sent, because it ignores an answer
        // while it has none.
        dialog.Show(mDriver, FormatTerms(CurrentTerms));
        // Prevents the same offer from being sent twice. SetContinueButtonActiveOnValueChange
        // decides again when a term changes or the page is refreshed.
        offerButton.Interactable = false;
        // Sends the indices of the terms, not the amounts. The dialog's three methods receive the
        // outcome: accepted, refused or not sent.
        DriverContracts.OfferDriverContract(mDriver, carSelection.index, costSelection.index, staffSelection.index,
            lengthSelection.index, dialog.AcceptedOffer, dialog.RejectedOffer, dialog.OnSendingOfferFailed);
    }

    public override NavigationButtonEvent OnBackButton()
    {
        // Hands the driver over before leaving, so that the details page, if it exists, has the
        // driver of these talks.
        UIManager.instance.GetScreen<DriverDetailsScreen>()?.SetDriver(mDriver);
        return base.OnBackButton();
    }
}

/// <summary>One term of an offer, with arrows to change it.</summary>
public class UIContractScreenSelection : UIElement
{
    public UIArrowSelection selection;
    /// <summary>
    /// Empty only until Setup, which puts in at least one value. Reading currentValue or setting an
    /// index before that throws an exception.
    /// </summary>
    private IReadOnlyList<int> mValues = [];

    protected override void Layout(UIBuilder ui) => ui.Add(out selection).Fill();

    public int index => selection.index;
    public int currentValue => mValues[selection.index];

    /// <summary>
    /// Returns the value at an index. An index beyond the end returns the last value,
    /// because the index may come from an earlier offer, when the list was longer.
    /// </summary>
    public int GetValueAt(int index) => mValues[ClampIndex(index)];

    /// <summary>
    /// Shows the values as formatted texts, in the same order, so that one index fits both lists.
    /// </summary>
    public void Setup(IReadOnlyList<int> values, Func<int, string> format, Action onChange)
    {
        // An empty list becomes a single 0, because Math.Clamp throws an exception when the upper
        // limit, here -1, is below the lower one.
        mValues = values.Count > 0 ? values : [0];
        selection.Setup(mValues, onChange, [.. mValues.Select(format)]);
    }

    /// <summary>
    /// Accepts indices outside the list: with four values, 6 selects index 3 and -1 selects index
    /// 0.
    /// </summary>
    public void SetToIndex(int index) => selection.SetToIndex(ClampIndex(index), true);
    private int ClampIndex(int index) => Math.Clamp(index, 0, mValues.Count - 1);
}

/// <summary>Lets the player promise the driver a better, equal or worse car than the team's other driver.</summary>
public class UIContractScreenCarQuality : UIContractScreenSelection
{
    public void Setup(int initialQuality, Action onChange)
    {
        // Each value equals its own index, so the index can be cast to CarQuality and sent as a
        // term without a lookup.
        Setup([0, 1, 2], static quality => ContractFormatter.FormatCarQuality((GameEnums.CarQuality)quality), onChange);
        SetToIndex(initialQuality);
    }
}

/// <summary>One of the team's drivers, and how many staff work for him.</summary>
public class UIContractStaffWidget : UIElement
{
    public Label staffNameLabel, staffNumberLabel, overall;
    public HeadPortrait head;
    private Icon mWarningIcon = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Line().AlongTop(1);
        ui.Row(row =>
        {
            row.Put("Head", out head).Size(62, 56);
            row.Column(texts =>
            {
                texts.TextLine(out staffNameLabel, "", TextColour.Bone);
                texts.Small(out overall);
            }, 0).Grow();
            row.Icon(out mWarningIcon, "warning", 20, TextColour.Bad);
            row.Name(out staffNumberLabel);
        }, 12).Fill();
    }

    /// <returns>The number of staff that the driver's contract promises; 0 without a driver.</returns>
    public int Setup(DriverInventoryItem? driver)
    {
        // A missing driver or contract counts as 0 staff, so replacing nobody adds nothing to the
        // free staff in the page's check.
        var staff = driver?.contractDetails?.Staff ?? 0;
        staffNameLabel.Text = Localisation.Format(Texts.StaffOf, driver?.lastName ?? "");
        if (driver != null)
        {
            var data = DriverCardFactory.CreateCardData(driver);
            head.Quality = data.Quality;
            head.Look = data.Portrait;
            overall.Text = $"{Localisation.Localise(Texts.Overall)} {data.Rating}";
        }
        GameUtility.SetOptionalTextIntValue(staffNumberLabel, staff, UIConstants.STAFF_ICON);
        // Clears the warning of the previous offer. The page has to call ShowWarning again after
        // this if staff are still short.
        ShowWarning(false);
        return staff;
    }

    public void ShowWarning(bool hasTooFewStaff) => mWarningIcon.SetActive(hasTooFewStaff);
}

/// <summary>Shows how much a driver likes an offer, from 0 to 100, and marks the value from which he accepts.</summary>
public sealed class OfferGauge : UIElement
{
    private const float BarY = 16, BarHeight = 14, TextHeight = 18;

    public Graphic gauge;
    private Label mAcceptanceLabel = null!;
    private float mRequiredAttractiveness;

    public float OfferAttractiveness { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Gauge", out gauge).Fill();
        gauge.CatchesTouches = false;
        // Reads the current values each time it paints, so Show only has to store new ones and ask
        // for a repaint.
        gauge.Painter = (canvas, rect) =>
        {
            var bar = ShapeUtility.At(0, BarY, rect.Width, BarHeight);
            // The bar takes a share from 0 to 1, so an offer worth 65 fills 0.65 of it. It turns
            // green once the demand is met, but an offer of 0 stays pale even when the demand is
            // 0.
            ValueBarArt.Paint(canvas, bar, OfferAttractiveness / 100,
                OfferAttractiveness >= mRequiredAttractiveness && OfferAttractiveness > 0 ? Theme.Good : Theme.Bone);
            // Keeps the mark 4 units away from both ends. At a width of 308, a demand of 50 puts
            // its centre at 4 + 300 * 0.5 = 154, and demands of 0 and 100 put it at 4 and 304.
            var x = 4 + (rect.Width - 8) * mRequiredAttractiveness / 100;
            using var acceptanceMarkOutline =
                ShapeUtility.SlantedBox(ShapeUtility.At(x - 4, BarY - 8, 9, BarHeight + 16), 1);
            // The larger dark shape goes first, so that its edge remains visible as an outline
            // around the green one.
            canvas.Fill(acceptanceMarkOutline, Theme.DarkNavy);
            using var acceptanceMarkInterior =
                ShapeUtility.SlantedBox(ShapeUtility.At(x - 2.5f, BarY - 6, 5, BarHeight + 12), 1);
            canvas.Fill(acceptanceMarkInterior, Theme.Good);
        };
        ui.Text(out mAcceptanceLabel, Texts.SignsFromHere, TextStyles.Small, TextColour.Good);
    }

    /// <summary>
    /// Called for each step of an animation as well as for fixed values. A demand of 0 changes the
    /// text to say that he signs any offer.
    /// </summary>
    public void Show(float offer, float requiredAttractiveness)
    {
        OfferAttractiveness = offer;
        mRequiredAttractiveness = requiredAttractiveness;
        mAcceptanceLabel.SetLocalisedText(requiredAttractiveness > 0 ? Texts.SignsFromHere : Texts.SignsAnyOffer);

        // Puts the text to the left or to the right of the mark on the bar, wherever there is more room.
        var isTextRightOfMark = requiredAttractiveness < 50;
        // The share of the width at which the text meets the mark. A demand of 30 lets the text
        // run from 0.3 to the right edge, and one of 70 from the left edge to 0.7, aligned to its
        // end. Exactly 50 puts it on the left.
        var markPosition = requiredAttractiveness / 100;
        mAcceptanceLabel.Horizontal = isTextRightOfMark ? Align.Start : Align.End;
        new PlacedElement(mAcceptanceLabel.Node).Anchor(isTextRightOfMark ? markPosition : 0, 0,
            isTextRightOfMark ? 1 : markPosition, 0, TextHeight, TextHeight / 2);
        gauge.Repaint();
    }
}
