/*
 * Shows an engine's mode slots and lets the player choose a mode per car and slot. Setup copies
 * the saved choices into a local table, and SetSelectedSlot draws the two entries of one slot from
 * that table. A press on a driver's face goes from the entry to ChooseMode, which changes the
 * table, draws the slot again and sends the cars whose modes differ from the saved ones. Locked
 * modes show either a purchase button or a hint in place of their effects. Setup must come first,
 * since without an engine nothing is drawn or sent.
 */
using Career;
using SkiaSharp;

/// <summary>
/// The slots of an engine, and all modes that fit into the chosen
/// slot. Each driver's face is on the mode that his car uses.
/// </summary>
public sealed class UIUpgradeEngineModesWidget : UIElement
{
    private const int SlotCount = 3, ModesPerSlot = 2;
    private const float SlotHeight = 108;

    public UIEngineModeSlotToggle[] engineModeSlots;
    public UIEngineModeSlotEntry[] entries;
    private EngineInventoryItem? mEngine;
    private int mSelectedSlot;
    /// <summary>
    /// The first index is the car and the second the slot; the value is the mode's position in the
    /// slot. The two rows are written out, so Team.CAR_COUNT must not exceed 2.
    /// </summary>
    private readonly int[][] mModeIndexByCarAndSlot = [new int[SlotCount], new int[SlotCount]];

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Row(slots => engineModeSlots = slots.AddMany<UIEngineModeSlotToggle>(SlotCount), 12,
            hasFullHeightChildren: true).AlongTop(SlotHeight, 16, 16, 16);
        var group = ui.Node.Add<ToggleGroup>();
        for (var i = 0; i < SlotCount; i++)
        {
            // The handler needs its own copy, because a for loop has one variable for all its
            // rounds. Without it, each toggle would select slot 3, which doesn't exist.
            var slot = i;
            new PlacedElement(engineModeSlots[i].Node).ShareRowWidthEqually();
            engineModeSlots[i].toggle.Group = group;
            engineModeSlots[i].toggle.Changed.Add(on =>
            {
                // Ignores the toggle that goes off, so that only the newly chosen slot is drawn.
                if (on) SetSelectedSlot(slot);
            });
        }
        // The slots end at 16 + 108 = 124, so a top of 108 + 28 = 136 leaves a gap of 12.
        ui.Column(column => entries = column.AddMany<UIEngineModeSlotEntry>(ModesPerSlot), 12)
            .Fill(16, SlotHeight + 28, 16, 16);
        foreach (var entry in entries) new PlacedElement(entry.Node).Grow();
    }

    /// <summary>Selects the first slot whenever the page opens.</summary>
    protected override void OnActivate() => SetSelectedSlot(0);

    public void Setup(EngineInventoryItem engine)
    {
        // For the same engine, the selected slot and the local choices stay, including those that
        // the saved data doesn't have yet. Only another engine, or a call after CleanUp, reads the
        // saved choices again.
        if (mEngine != engine)
        {
            mSelectedSlot = 0;
            for (var car = 0; car < Team.CAR_COUNT; car++)
            for (var slot = 0; slot < SlotCount; slot++)
                mModeIndexByCarAndSlot[car][slot] =
                    engine.GetEngineModeSelectionArray(car)?.ElementAtOrDefault(slot) ?? 0;
        }
        // Must be set before SetSelectedSlot, which returns at once without an engine.
        mEngine = engine;
        UIBuilder.Fill(engineModeSlots, [.. Enumerable.Range(0, engine.engineModeSlotCount)],
            (widget, slot) => widget.Setup(engine, slot));
        SetSelectedSlot(mSelectedSlot);
    }

    private void SetSelectedSlot(int slot)
    {
        if (mEngine is not { } engine) return;
        mSelectedSlot = slot;
        // Without the event, because Changed would call this method again.
        for (var i = 0; i < SlotCount; i++) engineModeSlots[i].toggle.SetWithoutEvent(i == slot);
        // An entry gets both the mode and its position in Ids, as choices are stored by position.
        // With Ids of 4 and 7, the second entry gets index 1 and mode 7.
        UIBuilder.Fill(entries, [.. engine.allEngineModes[slot].Ids.Index()], (entry, mode) =>
            entry.Setup(engine, slot, mode.Index, (EngineMode)mode.Item,
                [mModeIndexByCarAndSlot[0][slot] == mode.Index, mModeIndexByCarAndSlot[1][slot] == mode.Index],
                ChooseMode));
    }

    private void ChooseMode(int car, int slot, int modeIndex)
    {
        // Stored before the redraw and the save, because both read the table.
        mModeIndexByCarAndSlot[car][slot] = modeIndex;
        if (mEngine is not { } engine) return;
        SetSelectedSlot(slot);
        SaveModes(engine);
    }

    /// <summary>
    /// Compares slot by slot: saved 0, 1, 0 against local 0, 0, 0 differs in slot 1, so the car
    /// counts as changed. Without an engine or a saved array the result is false, and nothing is
    /// sent for the car.
    /// </summary>
    private bool HasChangedModes(int car) => mEngine?.GetEngineModeSelectionArray(car) is { } savedModes
        && savedModes.Take(SlotCount).Where((modeIndex, slot) => modeIndex != mModeIndexByCarAndSlot[car][slot]).Any();

    /// <summary>
    /// Sends the player's choice to the backend at once, because he may close the game on this
    /// page. If the backend doesn't reply, this choice is sent again together with the next one.
    /// </summary>
    private void SaveModes(EngineInventoryItem engine)
    {
        // The table has room for three slots, so the rows are cut to the number that this engine
        // has.
        int?[][] chosenModeIndexes =
        [
            .. mModeIndexByCarAndSlot.Select(modeIndexes =>
                modeIndexes.Take(engine.engineModeSlotCount).Select(modeIndex => (int?)modeIndex).ToArray())
        ];
        // Two changed cars go out in one call, a single one with its index as the last argument.
        // If neither differs from the saved modes, nothing is sent.
        switch (HasChangedModes(0), HasChangedModes(1))
        {
            case (true, true):
                UpgradeEngine.SetAllEnginesModes(engine, chosenModeIndexes[0], chosenModeIndexes[1]);
                break;
            case (true, false):
                UpgradeEngine.SetAllEngineModes(engine, chosenModeIndexes[0], 0);
                break;
            case (false, true):
                UpgradeEngine.SetAllEngineModes(engine, chosenModeIndexes[1], 1);
                break;
        }
    }

    /// <summary>
    /// Makes the next Setup read the saved choices even for the same engine, and start at the first
    /// slot.
    /// </summary>
    public void CleanUp() => mEngine = null;
}

/// <summary>One slot of an engine: what it is for, and which modes can be in it.</summary>
public sealed class UIEngineModeSlotToggle : UIElement
{
    /// <summary>
    /// The widget above has its own constant for its entries; both have to change together, or the
    /// card and the list show different numbers of modes.
    /// </summary>
    private const int ModesPerSlot = 2;

    public Toggle toggle;
    public Label use;
    public Label[] modeNames;
    public Icon[] icons;

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out toggle,
        SelectableItemGraphic.ControlKind.Option, card =>
        {
            card.Heading(out use).AlongTop(26, 10, 14, 10);
            modeNames = new Label[ModesPerSlot];
            icons = new Icon[ModesPerSlot];
            for (var i = 0; i < ModesPerSlot; i++)
            {
                // Rows are 26 apart. In the first, the icon (45 + 18 / 2) and the name (43 + 22 /
                // 2) are both centred at 54, in the second at 80.
                card.Icon(out icons[i], "engine", 18).At(14, 45 + i * 26, 18, 18);
                card.Name(out modeNames[i]).AlongTop(22, 43 + i * 26, 40, 8).ShrinkToFit(12);
            }
        }).Fill();

    public void Setup(EngineInventoryItem engine, int slot)
    {
        var modeIDs = engine.allEngineModes[slot].Ids;
        // The first mode alone decides the purpose, so a slot needs at least one mode.
        use.SetLocalisedText(GetModePurposeText((EngineMode)modeIDs[0]));
        for (var i = 0; i < ModesPerSlot; i++)
        {
            // Rows without a mode are hidden, and the next line keeps them from reading past the
            // end of modeIDs.
            GameUtility.SetActive([icons[i], modeNames[i]], i < modeIDs.Length);
            if (i >= modeIDs.Length) continue;
            modeNames[i].SetLocalisedText(SimLocalisation.GetEningeModeID((EngineMode)modeIDs[i]));
            toggle.Node.Get<SelectableItemGraphic>()!.AddTintedGraphic(modeNames[i],
                UIColors.instance.GetEngineModeColor((EngineMode)modeIDs[i]), Theme.TextOnLight);
            // The first mode counts as unlocked without asking the engine.
            // UIUpgradeEngineModesWidget's entries follow the same rule.
            icons[i].Name = i == 0 || engine.IsEngineModeSlotUnlocked(slot, i)
                ? UIEngineModeIcon.GetIconName((EngineMode)modeIDs[i])
                : "lock";
        }
    }

    /// <summary>
    /// Judges by the power text: a first mode with Texts.Low gives Texts.ModesForSaving, and
    /// anything but the four named levels counts as racing.
    /// </summary>
    private static string GetModePurposeText(EngineMode first) => SimLocalisation.GetEningeModePowerID(first) switch
    {
        Texts.VeryLow or Texts.Low => Texts.ModesForSaving,
        Texts.High or Texts.VeryHigh => Texts.ModesForAttack,
        _ => Texts.ModesForRacing,
    };
}

/// <summary>
/// One engine mode: how it changes the power, the fuel consumption and the wear, and which cars use it.
/// </summary>
public sealed class UIEngineModeSlotEntry : UIElement
{
    public Icon engineModeIcon;
    public Label modeNameText, modeDescriptionText;
    public Toggle[] toggleCars;
    public UIPurchaseButton upgradeButton;
    public Label hqLocked;
    public UIEngineModeEffects engineInfo;
    private readonly HeadPortrait[] mDriverPortraits = new HeadPortrait[Team.CAR_COUNT];
    /// <summary>
    /// Does nothing until Setup replaces it. The toggles' handlers read this field when pressed, so
    /// they are added only once.
    /// </summary>
    private Action<int> mOnChoose = _ => { };
    private ModeTile mTile = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Tile", out mTile).Fill();
        ui.Icon(out engineModeIcon, "engine", 32).At(16, 14, 32, 32);
        ui.Heading(out modeNameText).AlongTop(26, 17, 58, 152).ShrinkToFit(14);
        ui.Small(out modeDescriptionText).AlongTop(36, 52, 16, 152).ShrinkToFit(11);
        modeDescriptionText.Wrap = true;
        modeDescriptionText.MaxLines = 2;
        modeDescriptionText.Vertical = Align.Start;
        ui.Add(out engineInfo).AlongBottom(44, 14, 16, 16);
        ui.Row(row =>
        {
            toggleCars = new Toggle[Team.CAR_COUNT];
            for (var car = 0; car < toggleCars.Length; car++)
            {
                var carIndex = car;
                row.Put("Driver", out toggleCars[car]).Size(56, 56).Clipped(28);
                new UIBuilder(toggleCars[car].Node).Put("Head", out mDriverPortraits[car]).Fill();
                // If the player presses a chosen mode again, it stays chosen.
                toggleCars[car].Changed.Add(_ => mOnChoose(carIndex));
            }
        }, 8, Align.End).Right(16, 16, 120, 56);
        // The effects, this button and the hint share the bottom of the tile. Setup shows exactly
        // one of them, depending on whether the mode is open and, if not, on the headquarters
        // bonus.
        ui.Add(out upgradeButton).AlongBottom(48, 14, 16, 16);
        upgradeButton.showDevItemsOutOf = false;
        ui.Small(out hqLocked, Texts.ModesNeedProject).AlongBottom(36, 14, 16, 16);
        hqLocked.Wrap = true;
        hqLocked.MaxLines = 2;
    }

    /// <param name="isChosenForCar">Whether the mode is chosen for car 1 and for car 2.</param>
    public void Setup(EngineInventoryItem engine, int slot, int modeIndex, EngineMode mode, bool[] isChosenForCar,
        Action<int, int, int> onModeChosen)
    {
        mOnChoose = car => onModeChosen(car, slot, modeIndex);
        var open = modeIndex == 0 || engine.IsEngineModeSlotUnlocked(slot, modeIndex);
        UIEngineModeIcon.SetupIconLarge(engineModeIcon, mode);
        // Read after SetupIconLarge, so that the tile and the name take the colour which the icon
        // has for this mode.
        mTile.Colour = engineModeIcon.Color;
        // Highlight the mode only if it is chosen for a car that has this engine.
        var hasEngineByCar = Array.ConvertAll([0, 1],
            car => Game.instance.player.team.GetCar(car).engine?.itemId == engine.itemId);
        mTile.Used = (isChosenForCar[0] && hasEngineByCar[0]) || (isChosenForCar[1] && hasEngineByCar[1]);
        mTile.Open = open;
        // The tile's properties only store their values, so the new state has to be drawn by
        // request.
        mTile.Repaint();
        modeNameText.SetLocalisedText(SimLocalisation.GetEningeModeID(mode));
        modeNameText.Color = engineModeIcon.Color;
        modeDescriptionText.SetLocalisedText(SimLocalisation.GetEningeModeDescriptionID(mode));
        engineInfo.Setup(mode);
        engineInfo.SetActive(open);
        // Until all modes of the slot are unlocked, the player can't choose between them.
        var modeCount = engine.allEngineModes[slot].Ids.Length;
        // The count is checked first, because All is true for an empty range and would offer a
        // choice in a slot with one mode. With three modes, positions 1 and 2 must be unlocked.
        var canChooseMode = modeCount > 1 && Enumerable.Range(1, modeCount - 1)
            .All(other => engine.IsEngineModeSlotUnlocked(slot, other));
        for (var car = 0; car < toggleCars.Length; car++)
        {
            // Only a car that has this engine can use the engine's modes.
            toggleCars[car].SetActive(canChooseMode && hasEngineByCar[car]);
            // With the event, filling the entry would count as a choice: ChooseMode would fill the
            // entries again and could send modes.
            toggleCars[car].SetWithoutEvent(isChosenForCar[car]);
            if (Game.instance.player.team.GetCar(car).driver is not { } driver) continue;
            var data = DriverCardFactory.CreateCardData(driver);
            mDriverPortraits[car].Look = data.Portrait;
            mDriverPortraits[car].Team = Theme.GetRarityColours(data.Quality).Medium;
            mDriverPortraits[car].Color = SKColors.White.Alpha(isChosenForCar[car] ? 1 : .22f);
        }
        var mapping = Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Engine_Modes) > 0;
        hqLocked.SetActive(!open && !mapping);
        upgradeButton.SetActive(!open && mapping);
        // The cost depends on the slot, not on the position of the mode in it.
        if (!open && mapping && engine.GetEngineModeCost(slot) is { } cost)
            upgradeButton.Setup(new() { title = Texts.UnlockEngineMode, developmentItems = cost }, () =>
            {
                UpgradeEngine.UpgradeEngineMode(engine, slot, modeIndex);
                UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen);
            }, true);
    }
}

/// <summary>
/// Shows side by side how an engine mode changes the power, the fuel consumption and the wear of the car.
/// </summary>
public sealed class UIEngineModeEffects : UIElement
{
    public Label powerText, fuelBurnRateText, carWearText;

    protected override void Layout(UIBuilder ui) => ui.Row(factsRow =>
    {
        AddEffect(factsRow, Texts.ModePower, out powerText);
        AddEffect(factsRow, Texts.Fuel, out fuelBurnRateText);
        AddEffect(factsRow, Texts.ModeWear, out carWearText);
    }, 8, hasFullHeightChildren: true).Fill();

    private static void AddEffect(UIBuilder row, string name, out Label value)
    {
        // A lambda can't assign an out parameter, so the label gets a name inside the box and is
        // looked up by it afterwards.
        row.Box(factBox =>
        {
            factBox.Small(name).AlongTop(18).ShrinkToFit(11);
            factBox.Name(out _).AlongBottom(22).ShrinkToFit(11).Named("Value");
        }).ShareRowWidthEqually().GetComponent(out value, "Value");
    }

    public void Setup(EngineMode mode) => ShowEffects(mode, powerText, fuelBurnRateText, carWearText);

    public static void ShowEffects(EngineMode mode, Label powerLabel, Label fuelBurnRate, Label carWearLabel)
    {
        powerLabel.SetLocalisedText(SimLocalisation.GetEningeModePowerID(mode), Texts.ModePower);
        fuelBurnRate.SetLocalisedText(SimLocalisation.GetEningeModeFuelBurnID(mode), Texts.Fuel);
        carWearLabel.SetLocalisedText(SimLocalisation.GetEningeModeCarWearID(mode), Texts.ModeWear);
    }
}

/// <summary>A tile in the colour of an engine mode. The colour is stronger if one of the cars uses the mode.</summary>
internal sealed class ModeTile : Graphic
{
    public SKColor Colour { get; set; }
    public bool Used { get; set; }
    public bool Open { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        // Use counts before being open. The bottom of the tile gets 40% of the strength, so a used
        // mode runs from .2 to .08 and a locked one from .03 to .012.
        var colourStrength = Used ? .2f : Open ? .1f : .03f;
        canvas.Fill(rect, ShapeUtility.Down(rect,
            Theme.Mix(Theme.DarkControlTopColour, Colour, colourStrength),
            Theme.Mix(Theme.DarkControlBottomColour, Colour, colourStrength * .4f)), Theme.PanelCornerRadius);
        // The line starts 8 from the left, and 16 less width leaves 8 on the right too.
        if (Used) canvas.Fill(ShapeUtility.At(rect.Left + 8, rect.Top, rect.Width - 16, 2), Colour);
    }
}
