using Career;

/// <summary>All engines in a row to choose from, and which cars have the chosen one.</summary>
public sealed class UIAllEnginesWidget : UIElement
{
    public const float Height = 112;

    public ScrollView scrollRect;
    public List<UICarosselEngineEntry> engineEntries = [];
    public UIEngineMapIndicator selectedEngineInfo;
    private ComponentFactory<UICarosselEngineEntry> mTemplate = null!;
    private ToggleGroup mToggleGroup = null!;

    /// <summary>
    /// Called with the chosen engine and with the team's own copy
    /// of it. The copy is null if the team doesn't have the engine.
    /// </summary>
    public Action<EngineBalanceData, EngineInventoryItem?> OnSelected { get; set; } = (_, _) => { };

    protected override void Layout(UIBuilder ui)
    {
        ui.ScrollableRow(out scrollRect, _ => { }, 12).Fill(0, 12, 0, 0);
        ui.Add(out selectedEngineInfo).At(0, -22, 600, 26);
        mToggleGroup = ui.Node.Add<ToggleGroup>();
        mTemplate = ui.Template<UICarosselEngineEntry>();
    }

    /// <param name="inCanSelectUnowned">Whether the player can also select engines that the team doesn't have.</param>
    public void SetupEntriesData(bool inCanSelectUnowned)
    {
        var game = Game.instance;
        var allEngines = Game.instance.balanceDataManager.GetAllEngineBalanceData().Where(engine => !engine.Removed)
            .ToList();
        var engineBeingUpgraded = UpgradeEngine.GetEngineUpgradeInProgress()?.ItemInstanceId is { } id
            ? game.inventoryManager.GetEngineCardByInstanceId(id)
            : null;
        while (engineEntries.Count < allEngines.Count)
        {
            var entry = mTemplate.Create(scrollRect.Content);
            entry.toggle.Group = mToggleGroup;
            entry.toggle.Changed.Add(on =>
            {
                if (on) OnEngineSelected(entry);
            });
            engineEntries.Add(entry);
        }
        UIBuilder.Fill(engineEntries, allEngines, (entry, engine) =>
            entry.Setup(engine, game.inventoryManager.GetEngineCard(engine.ID),
                engineBeingUpgraded?.data.ID == engine.ID, inCanSelectUnowned));
    }

    /// <summary>The entry of an engine; the first one if the engine is null or isn't in the row.</summary>
    private UICarosselEngineEntry FindEngineEntry(EngineBalanceData? engine) =>
        engineEntries.Find(one => one.Data?.ID == engine?.ID) ?? engineEntries[0];

    public void SelectEngine(EngineBalanceData? engine)
    {
        var entry = FindEngineEntry(engine);
        entry.toggle.SetWithoutEvent(true);
        OnEngineSelected(entry);
    }

    public void BringIntoView(EngineBalanceData? engine) => Run(ScrollToEngine(engine));

    /// <summary>
    /// Scrolls to an engine at the end of the frame, because the row of engines isn't laid out before that.
    /// </summary>
    private IEnumerator<Wait> ScrollToEngine(EngineBalanceData? engine)
    {
        yield return Wait.EndOfFrame;
        scrollRect.Show(FindEngineEntry(engine).Node);
    }

    private void OnEngineSelected(UICarosselEngineEntry entry)
    {
        if (entry.Data is not { } engine) return;
        selectedEngineInfo.Setup(engine, entry.Owned);
        OnSelected(engine, entry.Owned);
    }
}

/// <summary>One engine in a row of engines to choose from: its shape, its name, and whether the team has it.</summary>
public sealed class UICarosselEngineEntry : UIElement
{
    public Toggle toggle;
    public CarPartView picture;
    public Label engineName;
    public Icon state;

    public EngineBalanceData? Data { get; private set; }
    public EngineInventoryItem? Owned { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(168, UIAllEnginesWidget.Height - 12);
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Card, card =>
        {
            card.Add(out picture).Fill(8, 4, 8, 28);
            picture.ShouldDrawOnlyOnce = true;
            picture.Yaw = 38;
            card.Name(out engineName).AlongBottom(22, 8, 14, 34).ShrinkToFit(13);
            card.Icon(out state, "lock", 16, TextColour.Soft).BottomRight(12, 11, 16, 16);
        }).Fill();
        engineName.IsPlainText = true;
    }

    public void Setup(EngineBalanceData data, EngineInventoryItem? owned, bool isBeingUpgraded, bool canSelectUnowned)
    {
        Data = data;
        Owned = owned;
        var engineLook = EngineLooks.GetLook(data);
        picture.Show(PartOrTrophy.Engine, engineLook.First, engineLook.Second, engineLook.ShapeNumber);
        engineName.Text = owned == null ? Localisation.Localise(data.Name) : EngineLooks.GetName(owned);
        state.Name = isBeingUpgraded ? "spanner"
            : owned != null ? "check"
            : InventoryManager.IsUnlocked(data) ? "gift"
            : "lock";
        toggle.Interactable = owned != null || canSelectUnowned;
    }
}

/// <summary>
/// The flag of an engine's country, and which cars have the
/// engine or, if the team doesn't own it, which tier unlocks it.
/// </summary>
public sealed class UIEngineMapIndicator : UIElement
{
    public Flag flag;
    public Label locationText;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Flag(out flag, 26);
        row.TextLine(out locationText, "", TextColour.Bone).Grow();
    }, 10).Fill();

    public void Setup(EngineBalanceData engine, EngineInventoryItem? owned)
    {
        flag.SetActive(!engine.IsCustom);
        flag.SetNationality((Nationality.Country)engine.NC);
        var carsWithEngine = owned == null
            ? []
            : Enumerable.Range(0, Team.CAR_COUNT)
                .Where(car => Game.instance.player.team.GetCar(car).engine?.itemId == owned.itemId).ToArray();
        if (owned == null)
            locationText.SetLocalisedText(Texts.HomeOpensInTier, engine.UnlockSeries + 1);
        else if (carsWithEngine.Length == 1)
            locationText.SetLocalisedText(Texts.EngineInCar, carsWithEngine[0] + 1);
        else
            locationText.Text = carsWithEngine.Length == 0 ? "" : Localisation.Localise(Texts.EngineInBothCars);
    }
}
