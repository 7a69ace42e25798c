/*
 * Lets the player browse drivers in two tabs, sort them by column and read about the selected one
 * beside the list. A click on a tab or a column header leads to Refresh, which collects the
 * drivers, sorts them by the header that is on, and hands them to the list adapter. The adapter
 * owns the selection: hovering or keyboard focus changes it, and OnSelected passes it to the
 * details panel. Rows and details look up the driver's inventory card by ID and prefer its values
 * to the basic ones. Layout has to build the controls before OnStart connects them.
 */
using System.Numerics;
using Career;
using Sorts = ScoutingScreen.Sorts;

/// <summary>Lists the drivers that the player can sign: only those interested in the team, or all.</summary>
public class ScoutingScreen : UIScreen
{
    /// <summary>
    /// These values are also indices into tableSortToggles: Layout fills the slots by them, and
    /// OnStart casts the index back. Count has to stay last, because it gives the array its length;
    /// it has no column, so looking it up in SortColumns throws. A new value needs an entry there,
    /// or its slot stays null and Layout fails when it groups the toggles.
    /// </summary>
    public enum Sorts { Name, Overall, Quality, Patience, UnlocksAt, XP, Count }

    public enum Filter { All, Interested }

    /// <summary>A column that drivers can be sorted by.</summary>
    /// <param name="LeftX">Where the column begins in each row.</param>
    /// <param name="GetSortValue">
    /// Returns the number by which a driver is sorted. The second argument is the
    /// driver's entry in the player's inventory; null if there is none yet.
    /// </param>
    public sealed record SortColumn(
        string Header,
        float LeftX,
        bool IsAscendingByDefault,
        Func<DriverBalanceData, DriverInventoryItem?, int> GetSortValue);

    /// <summary>
    /// Headers and rows both take their positions from here, so a changed LeftX moves the two
    /// together. UnlocksAt puts the series before the class: series 2 with class 3 gives 17, series
    /// 2 with class 1 gives 19, series 3 with class 3 gives 27. This holds while classes stay below
    /// 10. XP puts the level before the points: level 2 with 500 points gives 2,000,500, less than
    /// the 3,000,000 of level 3 with none. Points must stay below a million for this, and a level
    /// above 2147 wouldn't fit into an int.
    /// </summary>
    public static readonly Dictionary<Sorts, SortColumn> SortColumns = new()
    {
        // Returns the same number for all drivers, because drivers with equal numbers are sorted by name.
        [Sorts.Name] = new(Texts.Name, 106, true, (_, _) => 0),
        [Sorts.Overall] = new(Texts.Overall, 246, true,
            (driver, card) => card?.GetOverallStat() ?? driver.GetOverallStat()),
        [Sorts.Quality] = new(Texts.Rarity, 326, false, (driver, _) => driver.GetQuality()),
        [Sorts.Patience] = new(Texts.Patience, 456, true, (_, card) => card?.patience ?? -1),
        [Sorts.UnlocksAt] = new(Texts.Status, 624, true, (driver, _) => driver.UnlockSeries * 10 - driver.UnlockClass),
        // Puts drivers last who aren't in the player's inventory yet, because they have no experience.
        [Sorts.XP] = new(Texts.Experience, 538, false,
            (_, card) => card == null ? -1 : card.level * 1_000_000 + card.XP),
    };

    /// <summary>
    /// Gives the direction that a column's first click should produce. Headers store the opposite
    /// while they wait, because the click flips it.
    /// </summary>
    public static bool DefaultAscendingSortOrder(Sorts by) => SortColumns[by].IsAscendingByDefault;

    public ScoutingListAdapter osaList;
    public Toggle interestedToggle, allToggle;
    public UIScoutingScreenTableSort[] tableSortToggles;
    public Label interestedDriversCountLabel, allDriversCountLabel;
    public UIScoutingDetails driverDetails;

    protected override void Layout(UIBuilder ui) => ui.LayoutListPage(page =>
    {
        screenName = Texts.Scouting;
        navBarSettings = new() { showContinueButton = false };
        page.Tab(out interestedToggle, Texts.Interested, out interestedDriversCountLabel);
        page.Tab(out allToggle, Texts.AllDrivers, out allDriversCountLabel);
        page.LayoutColumnHeaders(headers =>
        {
            tableSortToggles = new UIScoutingScreenTableSort[(int)Sorts.Count];
            foreach (var (sort, column) in SortColumns)
            {
                // LeftX decides where a header goes, so the order of the entries in the dictionary
                // doesn't matter here.
                headers.Add(out tableSortToggles[(int)sort]).At(column.LeftX, 0, 110, 32);
                tableSortToggles[(int)sort].label.SetLocalisedText(column.Header);
            }
            var group = headers.Node.Add<ToggleGroup>();
            foreach (var sort in tableSortToggles) sort.toggle.Group = group;
            // SortDrivers needs a header that is on, so one is chosen before the first Refresh.
            // Without an event, OnToggle doesn't flip the direction: Overall starts with the one
            // that Setup stores, descending, which matches the arrow's first icon, "down".
            tableSortToggles[(int)Sorts.Overall].toggle.SetWithoutEvent(true);
        });
        page.List(out osaList);
        page.LayoutDetailPanel(panel => panel.Add(out driverDetails).Fill());
    });

    public override void OnStart()
    {
        base.OnStart();
        interestedToggle.Changed.Add(OnToggle);
        allToggle.Changed.Add(OnToggle);
        // Layout filled slot i for the sort with the same number, so the cast gives each header
        // its own column. Until this call, a header has no screen to sort.
        for (var i = 0; i < tableSortToggles.Length; i++) tableSortToggles[i].Setup((Sorts)i, this);
        osaList.OnSelected = driverDetails.Setup;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Coming from that screen opens the interested drivers. After any other screen, this
        // method leaves the tabs as they were.
        if (UIManager.instance.previousScreenName == "DriverScreen") interestedToggle.On = true;
    }

    public override void Refresh()
    {
        base.Refresh();
        // Both lists are built whichever tab is open, because both tabs show their count.
        List<DriverInventoryItem> interestedDrivers = [];
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(interestedDrivers);
        List<DriverBalanceData> driversOutsideTeam = [.. Game.instance.balanceDataManager.GetAllDriversNotInTeam()];
        GameUtility.SetOptionalTextIntValue(interestedDriversCountLabel, interestedDrivers.Count);
        GameUtility.SetOptionalTextIntValue(allDriversCountLabel, driversOutsideTeam.Count);
        // Interested drivers arrive as inventory cards, the others as basic data. Cards are
        // reduced to their data so that both tabs give the adapter one type; sorting and rows find
        // the card again by the driver's ID.
        osaList.SetItems(SortDrivers(interestedToggle.On
            ? interestedDrivers.Select(card => card.data)
            : driversOutsideTeam));
    }

    /// <summary>
    /// Selects the first driver of the newly opened list, instead of keeping the driver selected in the other list.
    /// </summary>
    private void OnToggle(bool on)
    {
        // Both toggles call this method. Ignoring the one that goes off leaves one reload, by the
        // one that goes on.
        if (!on) return;
        // SetItems would keep a selected driver who is in the new list too. Without a selection it
        // takes the first driver, so this has to come before Sort.
        osaList.ClearSelection();
        Sort();
    }

    /// <summary>Sorts the list again, and scrolls to its top.</summary>
    public void Sort()
    {
        osaList.ScrollToTop();
        Refresh();
    }

    /// <summary>
    /// Sorts drivers by the selected column. Drivers with the same number are sorted
    /// by name, from A to Z unless the player has reversed the column of names.
    /// </summary>
    private IEnumerable<DriverBalanceData> SortDrivers(IEnumerable<DriverBalanceData> drivers)
    {
        // Relies on one header being on, which Layout arranges at the start and the toggle group
        // keeps up. If none were on, sortHeader would be null and the sort would throw.
        var sortHeader = Array.Find(tableSortToggles, head => head.toggle.On)!;

        int GetSortValue(DriverBalanceData driver) => SortColumns[sortHeader.SortKey]
            .GetSortValue(driver, Game.instance.inventoryManager.GetDriverCard(driver.ID));

        static string Name(DriverBalanceData driver) => driver.LastName;
        // These queries are lazy: nothing is sorted until the adapter copies the result into an
        // array.
        var sortedDrivers = sortHeader.IsAscending
            ? drivers.OrderBy(GetSortValue)
            : drivers.OrderByDescending(GetSortValue);
        var nameComparer = StringComparer.CurrentCulture;
        // In the column of names every driver has the number 0, so the order comes from this
        // second step alone, and this step has to reverse it. In the other columns, Adams stays
        // before Brown when both have 80, whichever way the column is sorted.
        return sortHeader is { SortKey: Sorts.Name, IsAscending: false }
            ? sortedDrivers.ThenByDescending(Name, nameComparer)
            : sortedDrivers.ThenBy(Name, nameComparer);
    }
}

/// <summary>A column's header. A click sorts the list by this column, another click reverses the order.</summary>
public class UIScoutingScreenTableSort : UIElement
{
    public Toggle toggle;
    public Label label;
    private Icon mArrow = null!;
    public Sorts SortKey { get; private set; }
    /// <summary>
    /// While the column isn't selected, this holds the opposite of its default direction, so that
    /// the flip at the first click produces the default.
    /// </summary>
    public bool IsAscending { get; private set; }
    private ScoutingScreen? mScoutingScreen;

    protected override void Layout(UIBuilder ui)
    {
        toggle = ui.Node.Add<Toggle>();
        var headerGraphic = ui.Node.Add<ColumnHeaderGraphic>();
        ui.Row(row =>
        {
            row.Text(out label, "", TextStyles.NameSmall);
            row.Icon(out mArrow, "down", 12, TextColour.Bone);
        }, 6).Fill();
        headerGraphic.AddTintedGraphic(label, Theme.SoftTextColour, Theme.Bone);
        // The arrow's first tint is fully transparent, so it can only be seen in the second one.
        headerGraphic.AddTintedGraphic(mArrow, Theme.Bone.WithAlpha(0), Theme.Bone);
        toggle.Changed.AddPermanent(OnToggle);
        // A click on a header that is already on leaves its toggle unchanged, so Changed doesn't
        // report it. This event does, and passing true makes OnToggle reverse the order.
        toggle.PressedWhileOn.AddPermanent(() => OnToggle(true));
    }

    public void Setup(Sorts sort, ScoutingScreen screen)
    {
        SortKey = sort;
        mScoutingScreen = screen;
        IsAscending = !ScoutingScreen.DefaultAscendingSortOrder(sort);
    }

    public void OnToggle(bool on)
    {
        // Name is ascending by default, so it waits with false. The first click gives true, the
        // second false, and choosing another column stores false again, so that the next visit
        // starts from A. Quality is the mirror image: it waits with true, and its first click
        // gives false.
        IsAscending = on ? !IsAscending : !ScoutingScreen.DefaultAscendingSortOrder(SortKey);
        // A header that goes off has to be reset, but it mustn't sort: the header that goes on
        // does that with its own key.
        if (!on) return;
        mArrow.Name = IsAscending ? "up" : "down";
        mScoutingScreen?.Sort();
    }
}

/// <summary>
/// The list of drivers. Details of the driver under the mouse pointer appear next to the list; a click opens his page.
/// </summary>
public class ScoutingListAdapter : UIListView<DriverBalanceData, UIDriverSearchEntry>
{
    /// <summary>
    /// Null after ClearSelection and while the list is empty. Otherwise SetItems makes sure that
    /// this driver is in the list.
    /// </summary>
    private DriverBalanceData? mSelectedDriver;
    /// <summary>
    /// The focused control of the previous frame; a difference shows that the focus has moved.
    /// </summary>
    private Control? mPreviousFocus;

    /// <summary>
    /// The position of the mouse pointer when the keyboard last selected a row. This row
    /// stays selected until the mouse moves, even if the pointer is over another one.
    /// </summary>
    private Vector2 mMousePositionAtKeyboardSelection;

    /// <summary>
    /// For how many seconds the list has to stand still before the row under the mouse pointer is
    /// selected. Otherwise, scrolling would select every row that passes under the pointer.
    /// </summary>
    private const float MinSecondsFromScrollToSelection = .15f;
    private Vector2 mScrollOffset;
    private float mSecondsWithoutScrolling;

    public Action<DriverBalanceData> OnSelected { get; set; } = _ => { };

    protected override void Show(UIDriverSearchEntry row, DriverBalanceData item, int index)
    {
        if (Game.instance.inventoryManager.GetDriverCard(item.ID) is { } card)
            row.Setup(card);
        else
            row.Setup(item);
        // Raises no event, because the row's handler for Changed would open the driver's page.
        row.toggle.SetWithoutEvent(item == mSelectedDriver);
    }

    /// <summary>
    /// Doesn't select the row under the mouse pointer until the mouse moves, because
    /// the pointer is only there by chance after the click that opened this page.
    /// </summary>
    public override void OnScreenEnter()
    {
        base.OnScreenEnter();
        mMousePositionAtKeyboardSelection = Input.PointerPosition;
    }

    protected override void OnLateFrame()
    {
        base.OnLateFrame();
        // A moved focus makes the pointer's current position the reference. This happens before
        // hasMouseMoved is calculated, so the focused row already wins over the hovered one in
        // this frame.
        if (Input.FocusedControl != mPreviousFocus)
        {
            mPreviousFocus = Input.FocusedControl;
            mMousePositionAtKeyboardSelection = Input.PointerPosition;
        }
        // Compares with the reference, not with the previous frame. Once the mouse has left that
        // position it stays in charge even while it rests, until the focus moves or the page is
        // entered again.
        var hasMouseMoved = Input.PointerPosition != mMousePositionAtKeyboardSelection;
        // Has to come before mScrollOffset is overwritten, or the two would always be equal. With
        // frames of .02 seconds, the eighth frame without scrolling reaches .16 and passes the
        // limit of .15.
        mSecondsWithoutScrolling = scrollView.Offset == mScrollOffset ? mSecondsWithoutScrolling + Clock.Delta : 0;
        mScrollOffset = scrollView.Offset;
        // Holds back the mouse but not the keyboard, whose selection doesn't depend on what passes
        // under the pointer.
        if (hasMouseMoved && mSecondsWithoutScrolling < MinSecondsFromScrollToSelection) return;
        // Skips the driver who is selected already, so that resting on his row doesn't fill the
        // details again in every frame.
        foreach (var row in VisibleRows.Values)
            if ((hasMouseMoved ? row.toggle.VisualState.Hovered : row.toggle.VisualState.Focused)
                && row.Driver is { } driver && driver != mSelectedDriver)
            {
                SelectDriver(driver);
                break;
            }
    }

    private void SelectDriver(DriverBalanceData driver)
    {
        mSelectedDriver = driver;
        // Corrects the rows in view. A row that is filled later gets its state from Show.
        foreach (var other in VisibleRows.Values) other.toggle.SetWithoutEvent(other.Driver == driver);
        OnSelected(driver);
    }

    /// <summary>
    /// Changes neither rows nor details by itself. The next SetItems selects the first driver and
    /// reports him.
    /// </summary>
    public void ClearSelection() => mSelectedDriver = null;

    /// <summary>
    /// Hides the base method instead of overriding it, so a call through a variable of the base
    /// type would skip the handling of the selection.
    /// </summary>
    public new void SetItems(IEnumerable<DriverBalanceData> items)
    {
        // Copies the items once, because the sorted query would otherwise run again for each of
        // the uses below.
        DriverBalanceData[] drivers = [.. items];
        // Decided before the base method gets the drivers, because Show compares them with the
        // selection. An empty list leaves null, and nothing is reported.
        if (mSelectedDriver == null || !drivers.Contains(mSelectedDriver)) mSelectedDriver = drivers.FirstOrDefault();
        base.SetItems(drivers);
        // Reports the driver even if he was selected before, so that the details follow changes to
        // his card.
        if (mSelectedDriver != null) OnSelected(mSelectedDriver);
    }
}

/// <summary>One driver in the list, and whether the player can negotiate with him now.</summary>
public class UIDriverSearchEntry : UIElement
{
    public Toggle toggle;
    public HeadPortrait head;
    public Label lastName, firstName, overall, quality, experience, cooldownTimeRemaining, unlockTierLabel;
    public Flag flag;
    public Node statusObject, unlocksAtObject, availableObject, inProgressObject, cooldownObject;
    public SegmentedBar patience;
    public UITraitIcon trait;
    public ChampionshipClassBadge unlocksAtClassBackground;
    private DriverRarityStrip mRarityStrip = null!;
    private SelectableItemGraphic mRowBackground = null!;
    /// <summary>
    /// Each Setup method sets one of these two fields and clears the other, so a reused row can't
    /// return its previous driver.
    /// </summary>
    private DriverBalanceData? mBalanceData;
    private DriverInventoryItem? mInventoryItem;

    public DriverBalanceData? Driver => mInventoryItem?.data ?? mBalanceData;

    private static float GetColumnX(Sorts column) => ScoutingScreen.SortColumns[column].LeftX;

    protected override void Layout(UIBuilder ui)
    {
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Row, row =>
        {
            row.Put("Strip", out mRarityStrip).Fill();
            row.Put("Head", out head).AlongLeft(92);
            row.Name(out lastName).At(GetColumnX(Sorts.Name), 13, 136, 22).ShrinkToFit(14);
            row.Flag(out flag, 20).At(GetColumnX(Sorts.Name), 37, 20, 14);
            row.Small(out firstName).At(GetColumnX(Sorts.Name) + 28, 35, 108, 18);
            row.Title(out overall).At(GetColumnX(Sorts.Overall), 13, 70, 40);
            row.Text(out quality, "", TextStyles.NameSmall).At(GetColumnX(Sorts.Quality), 24, 98, 18);
            row.Add(out trait).At(GetColumnX(Sorts.Patience) - 44, 11, 44, 44);
            row.Segments(out patience, 4, true).At(GetColumnX(Sorts.Patience), 25, 60, 16);
            row.Small(out experience, "", TextColour.Bone).At(GetColumnX(Sorts.XP), 24, 68, 18);
            // This box and the row with the lock share one place, and ShowLock shows one of them.
            // The three texts inside the box also overlap, and Setup shows one of those.
            row.Box(status =>
            {
                status.Small(Texts.OpenToTalks, TextColour.Bone).Fill().GetNode(out availableObject);
                status.Small(Texts.TermsOnTable, TextColour.Bone).Fill().GetNode(out inProgressObject);
                status.Row(cooldownRow =>
                {
                    cooldownRow.Icon("clock", 14, TextColour.Faint);
                    cooldownRow.Small(out cooldownTimeRemaining, "", TextColour.Faint).Grow();
                }, 5).Fill().GetNode(out cooldownObject);
            }).At(GetColumnX(Sorts.UnlocksAt), 24, 140, 18).GetNode(out statusObject);
            row.Row(locked =>
            {
                locked.Icon("lock", 14, TextColour.Faint);
                locked.Small(out unlockTierLabel, "", TextColour.Faint);
                locked.Put("Class", out unlocksAtClassBackground).Size(27, 18);
            }, 5).At(GetColumnX(Sorts.UnlocksAt), 24, 140, 18).GetNode(out unlocksAtObject);
        }).Fill().GetComponent(out mRowBackground);
        lastName.IsPlainText = firstName.IsPlainText = true;
        // Uses the toggle as a button: whatever the click changed, the row is set to on again and
        // the driver's page opens. A row that hasn't been set up yet has no driver and does
        // nothing.
        toggle.Changed.AddPermanent(_ =>
        {
            if (Driver is not { } driver) return;
            toggle.SetWithoutEvent(true);
            Open(driver);
        });
    }

    public void Setup(DriverBalanceData driver)
    {
        mBalanceData = driver;
        mInventoryItem = null;
        Show(DriverCardData.FromDriver(driver), driver.GetPermanentTrait());
        // Without a card there is neither patience nor a level, and a reused row may still show
        // those of another driver. The status texts need no reset, because ShowLock hides the box
        // around them.
        patience.SetActive(false);
        experience.Text = "";
        ShowLock(driver, true);
    }

    public void Setup(DriverInventoryItem card)
    {
        mBalanceData = null;
        mInventoryItem = card;
        Show(DriverCardFactory.CreateCardData(card), card.GetPermanentTrait());
        // Levels are stored from 0 but shown from 1: a stored 4 reads as 5.
        experience.SetLocalisedText(Texts.Level, card.level + 1);
        var isOpen = InventoryManager.IsUnlocked(card.data);
        ShowLock(card.data, !isOpen);
        var isInCooldown = Game.instance.userDataManager.IsDriverInCooldown(card, out var races);
        // A cooldown takes precedence over talks that have begun: with a dealPoint of 3 and a
        // cooldown, the cooldown alone is shown. Exactly one of these three objects is active
        // afterwards.
        cooldownObject.SetActive(isInCooldown);
        inProgressObject.SetActive(!isInCooldown && card.dealPoint != 0);
        availableObject.SetActive(!isInCooldown && card.dealPoint == 0);
        if (isInCooldown)
            cooldownTimeRemaining.SetLocalisedText(races == 1 ? Texts.BackInOneRace : Texts.BackInRaces, races);
        ContractFormatter.ShowPatience(patience, card);
        // Reads the state set above, so it has to come after it. IsSelfActive ignores a hidden
        // parent, which is why a locked driver is ruled out separately.
        patience.SetActive(isOpen && inProgressObject.IsSelfActive);
    }

    private void Show(DriverCardData driver, BaseTrait? permanentTrait)
    {
        var colours = Theme.GetRarityColours(driver.Quality);
        mRarityStrip.Quality = head.Quality = driver.Quality;
        head.Look = driver.Portrait;
        lastName.Text = driver.Last;
        firstName.Text = driver.First;
        flag.SetNationality(driver.Country);
        GameUtility.SetOptionalTextIntValue(overall, driver.Rating);
        quality.Text = RarityNames.GetName(driver.Quality);
        mRowBackground.AddTintedGraphic(quality, colours.Light, colours.TextOnLight);
        trait.SetActive(permanentTrait != null);
        if (permanentTrait == null) return;
        trait.Setup(permanentTrait, true);
        mRowBackground.AddTintedGraphic(trait.logo, trait.logo.Color,
            UIBuilder.GetColourOnLightBackground(trait.logo.Color));
    }

    private void ShowLock(DriverBalanceData driver, bool isLocked)
    {
        unlocksAtObject.SetActive(isLocked);
        statusObject.SetActive(!isLocked);
        if (isLocked) UIDriver.SetupAdjustedDriverUnlocksAt(driver, unlockTierLabel, unlocksAtClassBackground);
    }

    /// <summary>
    /// Looks up the card at the moment of the click instead of using the one stored in a row. The
    /// details panel's button opens the page in the same way.
    /// </summary>
    public static void Open(DriverBalanceData driver)
    {
        if (Game.instance.inventoryManager.GetDriverCard(driver.ID) is { } card)
            DriverDetailsScreen.OpenWithDriver(card);
        else
            DriverDetailsScreen.OpenWithDriver(driver);
    }
}

/// <summary>
/// The selected driver: his face, his six skills, his permanent trait, and what matters to him in a contract.
/// </summary>
public class UIScoutingDetails : UIElement
{
    public DriverPanelHeader head;
    public UIEditDeckDriverStatBar[] driverStats;
    public Label traitName, traitDescription, driverContractWishLabel;
    public Icon traitIcon;
    public Button detailsButton;
    private DriverBalanceData? mDriver;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out head).AlongTop(224);
        driverStats = new UIEditDeckDriverStatBar[6];
        ui.Grid(grid => driverStats = grid.AddMany<UIEditDeckDriverStatBar>(6), 180, 36, 2, 24, true)
            .AlongTop(140, 236, 24, 24).With<GridGroup>(grid => grid.RowSpacing = 12);
        ui.Row(trait =>
        {
            trait.Icon(out traitIcon, "rain", 26);
            trait.Column(texts =>
            {
                texts.Name(out traitName);
                texts.Small(out traitDescription);
            }, 0).Grow();
        }, 18).Pad(14, 0, 14, 0).On(Surface.SunkenArea).AlongTop(56, 380, 24, 24).HideIfWindowTooShort();
        ui.Row(driverWishRow =>
        {
            driverWishRow.Icon("chat", 18, TextColour.Faint);
            driverWishRow.TextLine(out driverContractWishLabel, "", TextColour.Bone).Grow();
        }).AlongTop(26, 441, 24, 24);
        ui.Button(out detailsButton, Texts.DriverDetails).AlongBottom(48, 16, 24, 24);
        detailsButton.Clicked.AddPermanent(() =>
        {
            if (mDriver != null) UIDriverSearchEntry.Open(mDriver);
        });
    }

    public void Setup(DriverBalanceData driver)
    {
        mDriver = driver;
        var card = Game.instance.inventoryManager.GetDriverCard(driver.ID);
        head.Setup(card == null ? DriverCardData.FromDriver(driver) : DriverCardFactory.CreateCardData(card));
        // The six bars correspond to the values 0 to 5 of DriverStats, so this number has to match
        // the number of bars in Layout.
        for (var i = 0; i < 6; i++)
        {
            var stat = (DriverBalanceData.DriverStats)i;
            driverStats[i].SetupDriverStat(card?.GetStat(stat) ?? driver.GetStat(stat), stat);
        }
        // Falls back to the basic data if there is no card, and also if the card has no permanent
        // trait.
        if ((card?.GetPermanentTrait() ?? driver.GetPermanentTrait()) is { } trait)
        {
            traitName.SetLocalisedText(trait.name);
            traitDescription.Text = Localisation.Localise(trait.description, trait.SetupLocalisation());
            traitIcon.Name = trait.iconName;
            traitIcon.Color = traitName.Color = trait.isPositiveTrait ? Theme.Good : Theme.Bad;
        }
        driverContractWishLabel.SetLocalisedText(ContractFormatter.GetPreferenceText(driver.ID));
    }
}
