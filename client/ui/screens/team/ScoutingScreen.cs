using System.Numerics;
using Career;
using Sorts = ScoutingScreen.Sorts;

/// <summary>Lists the drivers that the player can sign: only those interested in the team, or all.</summary>
public class ScoutingScreen : UIScreen
{
    public enum Sorts { Name, Overall, Quality, Patience, UnlocksAt, XP, Count }
    public enum Filter { All, Interested }

    /// <summary>A column that drivers can be sorted by.</summary>
    /// <param name="Left">Where the column begins in each row.</param>
    /// <param name="Figure">The number by which drivers are sorted. The card is null if the team hasn't met the driver yet.</param>
    public sealed record Column(string Head, float Left, bool Ascending, Func<DriverBalanceData, DriverInventoryItem?, int> Figure);

    public static readonly Dictionary<Sorts, Column> Columns = new()
    {
        // All drivers get the same number, and are therefore sorted by name.
        [Sorts.Name] = new(Texts.Name, 106, true, (_, _) => 0),
        [Sorts.Overall] = new(Texts.Overall, 246, true, (driver, card) => card?.GetOverallStat() ?? driver.GetOverallStat()),
        [Sorts.Quality] = new(Texts.Rarity, 326, false, (driver, _) => driver.GetQuality()),
        [Sorts.Patience] = new(Texts.Patience, 456, true, (_, card) => card?.patience ?? -1),
        [Sorts.UnlocksAt] = new(Texts.Status, 624, true, (driver, _) => driver.UnlockSeries * 10 - driver.UnlockClass),
        // Drivers without a card have no experience.
        [Sorts.XP] = new(Texts.Experience, 538, false, (_, card) => card == null ? -1 : card.level * 1_000_000 + card.XP),
    };

    public static bool DefaultAscendingSortOrder(Sorts by) => Columns[by].Ascending;

    public ScoutingListAdapter osaList;
    public Toggle interestedToggle, allToggle;
    public UIScoutingScreenTableSort[] tableSortToggles;
    public Label interestedDriversCountLabel, allDriversCountLabel;
    public UIScoutingDetail detail;

    protected override void Layout(Ui ui) => ui.ListAndDetail(page =>
    {
        screenName = Texts.Scouting;
        navBarSettings = new() { showContinueButton = false };
        page.Tab(out interestedToggle, Texts.Interested, out interestedDriversCountLabel);
        page.Tab(out allToggle, Texts.AllDrivers, out allDriversCountLabel);
        page.Heads(heads =>
        {
            tableSortToggles = new UIScoutingScreenTableSort[(int)Sorts.Count];
            foreach (var (sort, column) in Columns)
            {
                heads.Add(out tableSortToggles[(int)sort]).At(column.Left, 0, 110, 32);
                tableSortToggles[(int)sort].label.SetLocalisedText(column.Head);
            }
            var group = heads.Node.Add<ToggleGroup>();
            foreach (var sort in tableSortToggles) sort.toggle.Group = group;
            tableSortToggles[(int)Sorts.Overall].toggle.SetQuietly(true);
        });
        page.List(out osaList);
        page.Detail(panel => panel.Add(out detail).Fill());
    });

    public override void OnStart()
    {
        base.OnStart();
        interestedToggle.Changed.Add(OnToggle);
        allToggle.Changed.Add(OnToggle);
        for (var i = 0; i < tableSortToggles.Length; i++) tableSortToggles[i].Setup((Sorts)i, this);
        osaList.Chosen = detail.Setup;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (UIManager.instance.previousScreenName == "DriverScreen") interestedToggle.On = true;
    }

    public override void Refresh()
    {
        base.Refresh();
        List<DriverInventoryItem> interested = [];
        Game.instance.inventoryManager.GetAllValidUnhiredDrivers(interested);
        List<DriverBalanceData> all = [.. Game.instance.balanceDataManager.GetAllDriversNotInTeam()];
        GameUtility.SetOptionalTextIntValue(interestedDriversCountLabel, interested.Count);
        GameUtility.SetOptionalTextIntValue(allDriversCountLabel, all.Count);
        osaList.SetItems(Sorted(interestedToggle.On ? interested.Select(card => card.data) : all));
    }

    /// <summary>Selects the first driver of the other list, even if the selected one is in both.</summary>
    private void OnToggle(bool on)
    {
        if (!on) return;
        osaList.Forget();
        Sort();
    }

    /// <summary>Sorts the list again, and scrolls to its top.</summary>
    public void Sort()
    {
        osaList.ScrollToTop();
        Refresh();
    }

    /// <summary>
    /// Sorts drivers by the selected column. Those with the same number are
    /// sorted by name, from Z to A only if the player has asked for that.
    /// </summary>
    private IEnumerable<DriverBalanceData> Sorted(IEnumerable<DriverBalanceData> drivers)
    {
        var order = Array.Find(tableSortToggles, head => head.toggle.On)!;
        int Figure(DriverBalanceData driver) => Columns[order.By].Figure(driver, Game.instance.inventoryManager.GetDriverCard(driver.ID));
        static string Name(DriverBalanceData driver) => driver.LastName;
        var sorted = order.Ascending ? drivers.OrderBy(Figure) : drivers.OrderByDescending(Figure);
        var names = StringComparer.CurrentCulture;
        return order is { By: Sorts.Name, Ascending: false } ? sorted.ThenByDescending(Name, names) : sorted.ThenBy(Name, names);
    }
}

/// <summary>A column's header. A click sorts the list by this column, another click reverses the order.</summary>
public class UIScoutingScreenTableSort : UIElement
{
    public Toggle toggle;
    public Label label;
    private Icon mArrow = null!;
    public Sorts By { get; private set; }
    public bool Ascending { get; private set; }
    private ScoutingScreen? mScoutingScreen;

    protected override void Layout(Ui ui)
    {
        toggle = ui.Node.Add<Toggle>();
        var face = ui.Node.Add<HeadFace>();
        ui.Row(row =>
        {
            row.Text(out label, "", TextStyles.NameS);
            row.Icon(out mArrow, "down", 12, TextColour.Bone);
        }, 6).Fill();
        face.AddTinted(label, Theme.Bone2, Theme.Bone);
        face.AddTinted(mArrow, Theme.Bone.WithAlpha(0), Theme.Bone);
        toggle.Changed.AddPermanent(OnToggle);
        toggle.PressedAgain.AddPermanent(() => OnToggle(true));
    }

    public void Setup(Sorts sort, ScoutingScreen screen)
    {
        (By, mScoutingScreen) = (sort, screen);
        Ascending = !ScoutingScreen.DefaultAscendingSortOrder(sort);
    }

    public void OnToggle(bool on)
    {
        Ascending = on ? !Ascending : !ScoutingScreen.DefaultAscendingSortOrder(By);
        if (!on) return;
        mArrow.Name = Ascending ? "up" : "down";
        mScoutingScreen?.Sort();
    }
}

/// <summary>The list of drivers. The one below the mouse is shown beside the list; a click opens his page.</summary>
public class ScoutingListAdapter : UIListView<DriverBalanceData, UIDriverSearchEntry>
{
    private DriverBalanceData? _selected;
    private Control? _focus;

    /// <summary>The position of the mouse when the keyboard last moved the focus. Until the mouse moves, the row below it isn't selected.</summary>
    private Vector2 _mouse;

    /// <summary>
    /// For how many seconds the list has to stand still before the mouse selects
    /// a row; otherwise, scrolling would select every row that passes below it.
    /// </summary>
    private const float Rest = .15f;
    private Vector2 _offset;
    private float _rested;

    public Action<DriverBalanceData> Chosen { get; set; } = _ => { };

    protected override void Show(UIDriverSearchEntry row, DriverBalanceData item, int index)
    {
        if (Game.instance.inventoryManager.GetDriverCard(item.ID) is { } card) row.Setup(card);
        else row.Setup(item);
        row.toggle.SetQuietly(item == _selected);
    }

    /// <summary>
    /// Doesn't select the row below the mouse until the mouse moves, because
    /// it may only be there since the click that has opened this page.
    /// </summary>
    public override void OnScreenEnter()
    {
        base.OnScreenEnter();
        _mouse = Input.Pointer;
    }

    protected override void OnLateFrame()
    {
        base.OnLateFrame();
        if (Input.Focus != _focus) (_focus, _mouse) = (Input.Focus, Input.Pointer);
        var isByMouse = Input.Pointer != _mouse;
        (_offset, _rested) = (scrollView.Offset, scrollView.Offset == _offset ? _rested + Clock.Delta : 0);
        if (isByMouse && _rested < Rest) return;
        foreach (var row in Rows.Values)
            if ((isByMouse ? row.toggle.VisualState.Hovered : row.toggle.VisualState.Focused) && row.Driver is { } driver && driver != _selected)
            {
                Select(driver);
                break;
            }
    }

    private void Select(DriverBalanceData driver)
    {
        _selected = driver;
        foreach (var other in Rows.Values) other.toggle.SetQuietly(other.Driver == driver);
        Chosen(driver);
    }

    public void Forget() => _selected = null;

    public new void SetItems(IEnumerable<DriverBalanceData> items)
    {
        DriverBalanceData[] drivers = [.. items];
        if (_selected == null || !drivers.Contains(_selected)) _selected = drivers.FirstOrDefault();
        base.SetItems(drivers);
        if (_selected != null) Chosen(_selected);
    }
}

/// <summary>One driver in the list, and whether the player can negotiate with him now.</summary>
public class UIDriverSearchEntry : UIElement
{
    public Toggle toggle;
    public HeadPicture head;
    public Label lastName, firstName, overall, quality, experience, cooldownTimeRemaining, unlocksAt;
    public Flag flag;
    public Node statusObject, unlocksAtObject, availableObject, inProgressObject, cooldownObject;
    public Segments patience;
    public UITraitIcon trait;
    public ClassBadge unlocksAtClassBackground;
    private StripLook mStrip = null!;
    private ChoiceFace mFace = null!;
    private DriverBalanceData? mBalanceData;
    private DriverInventoryItem? mInventoryItem;

    public DriverBalanceData? Driver => mInventoryItem?.data ?? mBalanceData;

    private static float LeftOf(Sorts column) => ScoutingScreen.Columns[column].Left;

    protected override void Layout(Ui ui)
    {
        ui.Choice(out toggle, ChoiceFace.Form.Row, row =>
        {
            row.Put("Strip", out mStrip).Fill();
            row.Put("Head", out head).AlongLeft(92);
            row.Name(out lastName).At(LeftOf(Sorts.Name), 13, 136, 22).ShrinkToFit(14);
            row.Flag(out flag, 20).At(LeftOf(Sorts.Name), 37, 20, 14);
            row.Small(out firstName).At(LeftOf(Sorts.Name) + 28, 35, 108, 18);
            row.Title(out overall).At(LeftOf(Sorts.Overall), 13, 70, 40);
            row.Text(out quality, "", TextStyles.NameS).At(LeftOf(Sorts.Quality), 24, 98, 18);
            row.Add(out trait).At(LeftOf(Sorts.Patience) - 44, 11, 44, 44);
            row.Segments(out patience, 4, true).At(LeftOf(Sorts.Patience), 25, 60, 16);
            row.Small(out experience, "", TextColour.Bone).At(LeftOf(Sorts.XP), 24, 68, 18);
            row.Box(status =>
            {
                status.Small(Texts.OpenToTalks, TextColour.Bone).Fill().As(out availableObject);
                status.Small(Texts.TermsOnTable, TextColour.Bone).Fill().As(out inProgressObject);
                status.Row(wait =>
                {
                    wait.Icon("clock", 14, TextColour.Faint);
                    wait.Small(out cooldownTimeRemaining, "", TextColour.Faint).Grow();
                }, 5).Fill().As(out cooldownObject);
            }).At(LeftOf(Sorts.UnlocksAt), 24, 140, 18).As(out statusObject);
            row.Row(locked =>
            {
                locked.Icon("lock", 14, TextColour.Faint);
                locked.Small(out unlocksAt, "", TextColour.Faint);
                locked.Put("Class", out unlocksAtClassBackground).Size(27, 18);
            }, 5).At(LeftOf(Sorts.UnlocksAt), 24, 140, 18).As(out unlocksAtObject);
        }).Fill().Part(out mFace);
        lastName.Plain = firstName.Plain = true;
        toggle.Changed.AddPermanent(_ =>
        {
            if (Driver is not { } driver) return;
            toggle.SetQuietly(true);
            Open(driver);
        });
    }

    public void Setup(DriverBalanceData driver)
    {
        (mBalanceData, mInventoryItem) = (driver, null);
        Show(DriverCardData.Of(driver), driver.GetPermanentTrait());
        patience.SetActive(false);
        experience.Text = "";
        ShowLock(driver, true);
    }

    public void Setup(DriverInventoryItem card)
    {
        (mBalanceData, mInventoryItem) = (null, card);
        Show(DriverFaces.Of(card), card.GetPermanentTrait());
        experience.SetLocalisedText(Texts.Level, card.level + 1);
        var isOpen = InventoryManager.IsUnlocked(card.data);
        ShowLock(card.data, !isOpen);
        var waits = Game.instance.userDataManager.IsDriverInCooldown(card, out var races);
        cooldownObject.SetActive(waits);
        inProgressObject.SetActive(!waits && card.dealPoint != 0);
        availableObject.SetActive(!waits && card.dealPoint == 0);
        if (waits) cooldownTimeRemaining.SetLocalisedText(races == 1 ? Texts.BackInOneRace : Texts.BackInRaces, races);
        ContractLooks.ShowPatience(patience, card);
        patience.SetActive(isOpen && inProgressObject.ActiveSelf);
    }

    private void Show(DriverCardData driver, BaseTrait? lasting)
    {
        var colours = Theme.Quality(driver.Quality);
        mStrip.Quality = head.Quality = driver.Quality;
        head.Look = driver.Portrait;
        (lastName.Text, firstName.Text) = (driver.Last, driver.First);
        flag.SetNationality(driver.Country);
        GameUtility.SetOptionalTextIntValue(overall, driver.Rating);
        quality.Text = QualityNames.Of(driver.Quality);
        mFace.AddTinted(quality, colours.Light, colours.OnBone);
        trait.SetActive(lasting != null);
        if (lasting == null) return;
        trait.Setup(lasting, true);
        mFace.AddTinted(trait.logo, trait.logo.Color, Ui.OnBone(trait.logo.Color));
    }

    private void ShowLock(DriverBalanceData driver, bool locked)
    {
        unlocksAtObject.SetActive(locked);
        statusObject.SetActive(!locked);
        if (locked) UIDriver.SetupAdjustedDriverUnlocksAt(driver, unlocksAt, unlocksAtClassBackground);
    }

    public static void Open(DriverBalanceData driver)
    {
        if (Game.instance.inventoryManager.GetDriverCard(driver.ID) is { } card) DriverDetailsScreen.OpenWithDriver(card);
        else DriverDetailsScreen.OpenWithDriver(driver);
    }
}

/// <summary>The selected driver: his face, his six skills, his permanent trait, and what matters to him in a contract.</summary>
public class UIScoutingDetail : UIElement
{
    public DriverHead head;
    public UIEditDeckDriverStatBar[] driverStats;
    public Label traitName, traitText, taste;
    public Icon traitIcon;
    public Button detailsButton;
    private DriverBalanceData? mDriver;

    protected override void Layout(Ui ui)
    {
        ui.Add(out head).AlongTop(224);
        driverStats = new UIEditDeckDriverStatBar[6];
        ui.Grid(grid => driverStats = grid.Many<UIEditDeckDriverStatBar>(6), 180, 36, 2, 24, true).AlongTop(140, 236, 24, 24).With<GridGroup>(grid => grid.RowSpacing = 12);
        ui.Row(trait =>
        {
            trait.Icon(out traitIcon, "rain", 26);
            trait.Column(words =>
            {
                words.Name(out traitName);
                words.Small(out traitText);
            }, 0).Grow();
        }, 18).Pad(14, 0, 14, 0).On(Surface.Well).AlongTop(56, 380, 24, 24).Drops();
        ui.Row(wish =>
        {
            wish.Icon("chat", 18, TextColour.Faint);
            wish.TextLine(out taste, "", TextColour.Bone).Grow();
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
        head.Setup(card == null ? DriverCardData.Of(driver) : DriverFaces.Of(card));
        for (var i = 0; i < 6; i++)
        {
            var stat = (DriverBalanceData.DriverStats)i;
            driverStats[i].SetupDriverStat(card?.GetStat(stat) ?? driver.GetStat(stat), stat);
        }
        if ((card?.GetPermanentTrait() ?? driver.GetPermanentTrait()) is { } trait)
        {
            traitName.SetLocalisedText(trait.name);
            traitText.Text = Localisation.Localise(trait.description, trait.SetupLocalisation());
            traitIcon.Name = trait.iconName;
            traitIcon.Color = traitName.Color = trait.isPositiveTrait ? Theme.Good : Theme.Bad;
        }
        taste.SetLocalisedText(ContractLooks.Taste(driver.ID));
    }
}
