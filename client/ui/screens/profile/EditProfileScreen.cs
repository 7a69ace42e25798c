/*
 * Shows one tab with a scrollable grid for each kind in CosmeticTabs, and a last tab for the
 * team's name. OpenAtTab leaves the wanted tab and item in two fields, which OnEnter uses once and
 * then clears. A click on an entry leads to OnCosmeticSelected, which stores the choice and calls
 * Refresh, so that the card, the grids and the tab counters are all read again from the player's
 * data. The arrays for tabs, lists and grids share one index, and Layout has to create them before
 * the other methods run.
 */
using Career;

/// <summary>
/// Lets the player choose his team's badge, banner, motto and name.
/// Each choice is shown on the team's card and saved at once.
/// </summary>
public class EditProfileScreen : UIScreen
{
    /// <summary>
    /// The first four values are also indices into CosmeticTabs and the arrays built from it, so
    /// both must keep the same order. TeamName (4) has no row there, and Count (5) is the number of
    /// toggles.
    /// </summary>
    public enum Mode { Logo, LogoBackground, Banner, Motto, TeamName, Count }

    private static readonly (CosmeticType Type, string Name, float Width, float Height, int Columns)[] CosmeticTabs =
    [
        (CosmeticType.logo, Texts.Logo, 108, 108, 5), (CosmeticType.logobackground, Texts.LogoBackground, 108, 108, 5),
        (CosmeticType.banner, Texts.Banner, 180, 84, 3), (CosmeticType.motto, Texts.Motto, 560, 52, 1),
    ];

    public Toggle[] cosmeticToggle;
    public Label[] ownedItemCountLabel;
    public NotificationBadge[] newItems;
    public UIPlayerProfileCard playerProfile;
    public TeamNameDialogBox teamNameDialogBox;
    public ScrollView[] lists;
    public Node cosmeticItemsPanel;

    /// <summary>
    /// One list for each row of CosmeticTabs. A fifth kind of item would need a fifth list here, or
    /// Fill would fail with an index out of range.
    /// </summary>
    private readonly List<GenericCosmeticEntry>[] _cosmeticEntriesByTab = [[], [], [], []];
    private GridGroup[] _cosmeticGridsByTab = null!;
    private ComponentFactory<GenericCosmeticEntry> _entryTemplate = null!;
    /// <summary>
    /// Null means that no tab was asked for, and OnEnter then opens the banners.
    /// </summary>
    private Mode? _initialTab;
    private string? _initialCosmeticItemID;

    /// <summary>
    /// Only SetMode changes this, together with the visible panel.
    /// </summary>
    public Mode mode { get; private set; } = Mode.Banner;

    private static UserDataManager UserData => Game.instance.userDataManager;
    private static PlayerCosmetics News => Game.instance.player.cosmetics;

    /// <summary>Opens the page on the tab for this kind of item.</summary>
    /// <param name="id">The item that is selected at once; null for none.</param>
    public static void OpenAtTab(CosmeticType type, string? id = null) => UIManager.instance.ChangeScreen(
        UIScreenType.EditProfileScreen, () =>
        {
            // Both fields must be set before OnEnter reads them. If the screen isn't found, the
            // request is dropped.
            if (UIManager.instance.GetScreen<EditProfileScreen>() is { } screen)
            {
                // The position in CosmeticTabs is the mode: a banner is found at 2, which is
                // Mode.Banner. FindIndex gives -1 for a kind without a tab, such as a livery, and
                // Max turns that into 0, the badge tab.
                screen._initialTab = (Mode)Math.Max(0, Array.FindIndex(CosmeticTabs, kind => kind.Type == type));
                screen._initialCosmeticItemID = id;
            }
        });

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.EditCard;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        // Five toggles, because the name has a tab too. The label, badge and list arrays have only
        // four places.
        cosmeticToggle = new Toggle[(int)Mode.Count];
        ownedItemCountLabel = new Label[CosmeticTabs.Length];
        newItems = new NotificationBadge[CosmeticTabs.Length];
        page.Ui.Tabs(tabs =>
        {
            for (var i = 0; i < CosmeticTabs.Length; i++)
            {
                tabs.Tab(out cosmeticToggle[i], CosmeticTabs[i].Name, out ownedItemCountLabel[i]);
                new UIBuilder(cosmeticToggle[i].Node).Badge(out newItems[i]).IgnoreLayout().Right(-6, -8, 20, 20);
                newItems[i].IsOnTab = true;
            }
            tabs.Tab(out cosmeticToggle[(int)Mode.TeamName], Texts.Name);
        }).At(24, 84, 1000, 40);
        page.Ui.Add(out playerProfile).At(24, 144, 584, 236);
        page.Ui.Box(panel =>
        {
            lists = new ScrollView[CosmeticTabs.Length];
            _cosmeticGridsByTab = new GridGroup[CosmeticTabs.Length];
            for (var i = 0; i < CosmeticTabs.Length; i++)
            {
                // The callback below uses a copy of the index, because a for loop has a single i
                // that all its callbacks would share.
                var (kind, index) = (CosmeticTabs[i], i);
                panel.ScrollableColumn(out lists[i], column => column
                    .Grid(_ => { }, kind.Width, kind.Height, kind.Columns, 8, shouldStretchCells: true)
                    .GetComponent(out _cosmeticGridsByTab[index])).Fill(16, 16, 24, 16);
            }
        }, "Choices").AlongRight(624, 24, 144, 24).On(Surface.Panel).GetNode(out cosmeticItemsPanel);
        page.Ui.Add(out teamNameDialogBox).AlongRight(624, 24, 144, 24);
        _entryTemplate = ui.Template<GenericCosmeticEntry>();
    });

    public override void OnStart()
    {
        base.OnStart();
        for (var i = 0; i < cosmeticToggle.Length; i++)
        {
            // Each handler needs its own copy: by the time a toggle changes, the loop is over and
            // i is 5, which is no tab.
            var tab = (Mode)i;
            cosmeticToggle[i].Changed.Add(on =>
            {
                // A change of tab also switches another toggle off. That event is ignored, so that
                // SetMode runs only for the new tab.
                if (on) SetMode(tab);
            });
        }
        // A new name changes only the card, so the grids needn't be filled again.
        teamNameDialogBox.OnRenamed = UpdatePlayerData;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        foreach (var list in lists) list.NormalizedY = 1;
        var first = _initialTab ?? Mode.Banner;
        // Set without the event, because its handler would call SetMode as well, and the next line
        // already does so.
        cosmeticToggle[(int)first].SetWithoutEvent(true);
        SetMode(first);
        // This saves the item exactly as a click would. OpenAtTab sets the item only together with
        // a tab from CosmeticTabs, so the index is in range here.
        if (_initialCosmeticItemID is { } id) OnCosmeticSelected(id, CosmeticTabs[(int)first].Type);
        // Without this, the next ordinary visit would open the same tab and select the same item
        // again.
        _initialTab = null;
        _initialCosmeticItemID = null;
    }

    public override void Refresh()
    {
        base.Refresh();
        UpdatePlayerData();
        for (var i = 0; i < CosmeticTabs.Length; i++) Fill(i);
        SetupToggleLabels();
    }

    public void UpdatePlayerData() => playerProfile.Setup(CosmeticLooks.GetPlayersTeamProfileCard());

    private void SetMode(Mode to)
    {
        mode = to;
        cosmeticItemsPanel.SetActive(to != Mode.TeamName);
        // For the name tab, to is 4 and no index matches, so all lists are hidden along with their
        // scroll bars.
        for (var i = 0; i < lists.Length; i++) GameUtility.SetActive([lists[i].Node, lists[i].Bar!.Node], i == (int)to);
        teamNameDialogBox.SetActive(to == Mode.TeamName);
        // The name tab has no row in CosmeticTabs, so looking it up would fail. Count is passed
        // instead, as it isn't the kind of any tab.
        playerProfile.EnableHighlights(to == Mode.TeamName ? CosmeticType.Count : CosmeticTabs[(int)to].Type);
        if (to == Mode.TeamName) teamNameDialogBox.Show();
    }

    /// <summary>All items of a kind that the player has or can still get, his own first.</summary>
    private static List<CosmeticContainer> GetVisibleItems(CosmeticType type) =>
    [
        .. (Game.instance.player.profileManager?.GetAsset(type)?.GetAllItems() ?? [])
        .Where(item => item.isVisible || UserData.IsCosmeticOwned(type, item.ID))
        .OrderByDescending(item => UserData.IsCosmeticOwned(type, item.ID)),
    ];

    /// <summary>
    /// Entries are reused: new ones are created only when there are more items than entries, and
    /// spare ones are hidden. With 10 entries, 12 items create two more, and 9 items later hide the
    /// last three.
    /// </summary>
    private void Fill(int kind)
    {
        var type = CosmeticTabs[kind].Type;
        var entries = _cosmeticEntriesByTab[kind];
        var items = GetVisibleItems(type);
        while (entries.Count < items.Count) entries.Add(_entryTemplate.Create(_cosmeticGridsByTab[kind].Node));
        for (var i = 0; i < entries.Count; i++)
        {
            entries[i].SetActive(i < items.Count);
            if (i >= items.Count) continue;
            var item = items[i];
            entries[i].SetData(type, item, UserData.IsCosmeticOwned(type, item.ID), OnCosmeticSelected);
        }
        ShowSelectedItem(kind);
    }

    /// <summary>
    /// Compares each entry with the stored choice, so the ring follows the saved data and not the
    /// last click.
    /// </summary>
    private void ShowSelectedItem(int kind)
    {
        foreach (var entry in _cosmeticEntriesByTab[kind])
            entry.SetState(entry.Id == UserData.GetCosmeticDataID(CosmeticTabs[kind].Type),
                News.QueueHasItem(CosmeticTabs[kind].Type, entry.Id));
    }

    private void SetupToggleLabels()
    {
        for (var i = 0; i < CosmeticTabs.Length; i++)
        {
            var type = CosmeticTabs[i].Type;
            var items = GetVisibleItems(type);
            // Owned items out of those listed, such as 3/12. GetVisibleItems keeps every owned
            // item, even one that isn't visible otherwise, so the first number is complete.
            ownedItemCountLabel[i].Text =
                $"{items.Count(item => UserData.IsCosmeticOwned(type, item.ID))}/{items.Count}";
            newItems[i].Count = News.QueueCountForType(type);
        }
    }

    /// <summary>Saves the choice at once, because the player may close the game on this page.</summary>
    public void OnCosmeticSelected(string id, CosmeticType type)
    {
        // The stored choice and the news queue must change before Refresh, which reads the ring,
        // the new marks and the tab counters from them.
        UserData.SetCosmeticData(type, id);
        UserData.SetMultipleCosmeticData([(int)type], [id]);
        News.QueueRemoveItem(type, id);
        // Draws all items again. The backgrounds and a banner have the
        // colours of the badge, which the player may have just changed.
        Refresh();
    }
}
