/// <summary>Shows one of the team's engines; two arrows lead to the others.</summary>
public sealed class UIEditDeckEngineSelectionWidget : UIElement
{
    public CarPartView picture;
    public Label fittedStateLabel, engineName, topSpeed, reliability, fuelEfficiency;
    public Button leftArrow, rightArrow;
    public SegmentedBar pips;
    public Node statsRow;
    /// <summary>
    /// The list comes from the inventory manager and is replaced in Setup. Stepping and drawing
    /// both index into it, so mSelectedIndex has to stay within its bounds.
    /// </summary>
    private List<EngineInventoryItem> mInventory = [];
    /// <summary>
    /// Both start at -1, which is neither a list position nor a car. They get real values only when
    /// Setup finds at least one engine.
    /// </summary>
    private int mSelectedIndex = -1, mCarIndex = -1;

    public EngineInventoryItem? engine { get; private set; }
    public Action<EngineInventoryItem>? OnEngineShown { get; set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out picture).Fill(8, 8, 8, 76);
        picture.ShouldDrawOnlyOnce = true;
        picture.Yaw = 38;
        ui.Small(out fittedStateLabel).At(20, 14, 200, 18);
        ui.IconButton(out leftArrow, "back", 40, ButtonKind.Borderless).At(8, 56, 40, 40);
        ui.IconButton(out rightArrow, "forward", 40, ButtonKind.Borderless).Right(8, 56, 40, 40);
        ui.Segments(out pips, 1, pips: true).Right(20, 14, 100, 12);
        ui.Heading(out engineName).BottomLeft(20, 38, 280, 26).ShrinkToFit(16);
        engineName.IsPlainText = true;
        ui.Row(row => row.EngineStats(out topSpeed, out reliability, out fuelEfficiency), 6).BottomLeft(20, 10, 372, 24)
            .GetNode(out statsRow);
    }

    protected override void OnCreate()
    {
        leftArrow.Clicked.AddPermanent(() => Step(-1));
        rightArrow.Clicked.AddPermanent(() => Step(1));
    }

    /// <summary>
    /// Picks the engine to open on, sizes the pips to the inventory and then draws through
    /// SetEngine. With an empty inventory it returns early, before the index or any node is
    /// touched.
    /// </summary>
    public void Setup(EngineInventoryItem inDefaultEngine, int inCarIndex)
    {
        mInventory = Game.instance.inventoryManager.Engines;
        if (mInventory.Count == 0) return;
        // Called again for the same car, this keeps the engine the player had stepped to, provided
        // it is still owned; for another car it starts from inDefaultEngine. IndexOf gives -1 for
        // an engine that isn't in the list, and Max turns that into 0, the first engine.
        mSelectedIndex = Math.Max(0, mInventory.IndexOf(
            inCarIndex == mCarIndex && engine is { } previousEngine && mInventory.Contains(previousEngine)
                ? previousEngine
                : inDefaultEngine));
        // Stored only after the comparison above, which needs the previous car, and before
        // SetEngine, which looks up the fitted engine by this index.
        mCarIndex = inCarIndex;
        foreach (var part in new[] { leftArrow.Node, rightArrow.Node, pips.Node }) part.SetActive(mInventory.Count > 1);
        pips.Count = mInventory.Count;
        // The strip grows by 13 for each engine, so 4 engines make it 52 wide.
        new PlacedElement(pips.Node).Right(20, 14, mInventory.Count * 13, 12);
        SetEngine();
    }

    /// <summary>Forgets the shown engine, so that the page shows the fitted one when it opens again.</summary>
    protected override void OnDeactivate() => engine = null;

    private void Step(int by)
    {
        // Going back from index 0 asks for -1, which is no valid list position, so the index is
        // wrapped into 0 to Count - 1 before SetEngine uses it.
        mSelectedIndex = MathsUtility.Wrap(mSelectedIndex + by, 0, mInventory.Count - 1);
        SetEngine();
    }

    /// <summary>
    /// Redraws everything from mSelectedIndex and mCarIndex. It needs a Setup that found an engine
    /// first, since an index of -1 would throw here.
    /// </summary>
    public void SetEngine()
    {
        var shownEngine = mInventory[mSelectedIndex];
        engine = shownEngine;
        var engineLook = EngineLooks.GetLook(shownEngine);
        picture.Show(PartOrTrophy.Engine, engineLook.First, engineLook.Second, engineLook.ShapeNumber);
        var isFitted = Game.instance.player.team.GetCar(mCarIndex).engine == shownEngine;
        fittedStateLabel.SetLocalisedText(isFitted ? Texts.EngineFitted : Texts.OrdersEngine);
        fittedStateLabel.Color = isFitted ? Theme.Good : Theme.SoftTextColour;
        engineName.Text = EngineLooks.GetName(shownEngine);
        topSpeed.Text = $"{shownEngine.performance}";
        reliability.Text = $"{shownEngine.reliability}%";
        fuelEfficiency.Text = $"{shownEngine.fuelEfficiency}%";
        // Index 2 gives First 2 and FilledCount 3: the count includes the selected engine, while
        // First is its zero-based position.
        pips.First = mSelectedIndex;
        pips.FilledCount = mSelectedIndex + 1;
        // Comes last, so that a listener already finds the engine property and the labels updated.
        OnEngineShown?.Invoke(shownEngine);
    }
}
