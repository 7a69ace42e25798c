/// <summary>The slots of the team's own engine. Both cars share the traits, but each car has its own modes.</summary>
public sealed class UICustomEngineTraitAndModeSlots : UIElement
{
    /// <summary>
    /// The number of slots created in Layout. ShowTraits goes by the length of the array, and uses
    /// each slot's index to look up the active trait at that position.
    /// </summary>
    public const int Traits = 2;

    public UICustomEngineTraitSlot[] traits;
    public UICarEngineModes[] modesByCar;
    private Node _traitsNode = null!, _modesNode = null!, _noModesNote = null!;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Column(list => traits = list.AddMany<UICustomEngineTraitSlot>(Traits), 16).Fill().GetNode(out _traitsNode);
        // The builder has run the lambda above by now, so the array is filled. The same holds for
        // modesByCar below.
        foreach (var slot in traits) new PlacedElement(slot.Node).Height(140);
        ui.Column(panel =>
        {
            panel.Row(carsRow => modesByCar = carsRow.AddMany<UICarEngineModes>(Team.CAR_COUNT), 16,
                hasFullHeightChildren: true).Grow();
            foreach (var car in modesByCar) new PlacedElement(car.Node).Grow();
            panel.TextLine(Texts.ResearchFindsModes).GetNode(out _noModesNote);
        }, 12).Pad(20, 12, 20, 12).Fill().On(Surface.Panel).GetNode(out _modesNode);
    }

    /// <summary>
    /// Can be called again to refresh the slots, because each Setup call overwrites the texts, the
    /// colours and both actions of its slot.
    /// </summary>
    public void ShowTraits()
    {
        _traitsNode.SetActive(true);
        _modesNode.SetActive(false);
        // The panels are switched before this check, so without an engine the trait panel is shown
        // with its slots unchanged.
        if (Engines.customEngine?.Data is not { } engine) return;
        var left = Engines.GetTraitsToInstall().Count();
        var hasTraitsToInstall = left > 0;
        for (var i = 0; i < traits.Length; i++)
        {
            // A copy for the click handlers below. They run after the loop, when i has already
            // reached traits.Length.
            var slot = i;
            var id = engine.TraitsActive.ElementAtOrDefault(i);
            // A null id, as for a position past the end of the active traits, means an empty slot.
            // The null trait then selects the fallback texts below.
            var trait = id is { } traitId ? Game.instance.traitManager.GetTrait(traitId) : null;
            // Three cases: a filled slot can be swapped and removed, whatever is left to install.
            // An empty slot with, for example, 3 traits left shows "(3)" after its name and offers
            // only Choose. An empty slot with none left gets two null actions, so it has a
            // disabled button and the text that there is nothing to swap.
            traits[i].Setup(trait?.iconName ?? "star",
                trait?.name ?? (hasTraitsToInstall
                    ? $"{Localisation.Localise(Texts.FreeTraitSlot)} ({left})"
                    : Texts.FreeTraitSlot), trait?.description ?? (hasTraitsToInstall ? "" : Texts.NothingToSwap),
                trait == null ? Theme.SoftTextColour : Theme.Bone, trait == null ? Texts.Choose : Texts.Swap,
                hasTraitsToInstall || trait != null
                    ? () => OpenSwapDialog(slot, 0, CustomEngineSwapDialogBox.Mode.Traits)
                    : null, trait == null ? null : () => Engines.RemoveEngineTrait(slot));
        }
    }

    public void ShowModes()
    {
        _traitsNode.SetActive(false);
        _modesNode.SetActive(true);
        for (var car = 0; car < modesByCar.Length; car++) modesByCar[car].Setup(car);
        // Has to follow the loop, because CanSwapAnyMode asks about the car index that Setup
        // stores. Before the first Setup, that index is 0 in every column, so the second car's
        // modes would be missed.
        _noModesNote.SetActive(!Array.Exists(modesByCar, static car => car.CanSwapAnyMode));
    }

    /// <summary>
    /// Shared with UICarEngineModes. Nothing happens if the dialog box isn't available. For traits
    /// the car is passed as 0, because they belong to both cars.
    /// </summary>
    internal static void OpenSwapDialog(int slot, int car, CustomEngineSwapDialogBox.Mode mode) =>
        UIManager.instance.dialogBoxManager.GetDialog<CustomEngineSwapDialogBox>()?.Show(slot, car, mode);
}

/// <summary>One slot for a trait, with buttons to swap or remove it.</summary>
public sealed class UICustomEngineTraitSlot : UIElement
{
    public Icon icon;
    public Label title, description;
    public Button swapButton, removeButton;
    /// <summary>
    /// Null while the slot doesn't offer the action. Setup uses the same null to disable or hide
    /// the button.
    /// </summary>
    private Action? _onSwap, _onRemove;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Column(column =>
        {
            column.Row(row =>
            {
                row.Icon(out icon, "", 26);
                row.Column(texts =>
                {
                    texts.Name(out title).ShrinkToFit(14);
                    texts.Body(out description);
                    description.Style = TextStyles.Small;
                    description.MaxLines = 3;
                }, 0).FitToContent().Grow();
            }, 12).Height(76);
            column.Row(buttons =>
            {
                buttons.Button(out swapButton, Texts.Swap).Grow().Height(40);
                buttons.Button(out removeButton, Texts.TakeOutTrait).Grow().Height(40);
            }, 8).Height(40);
        }, 4, Align.Centre).Fill(16, 6, 12, 6);
    }

    /// <summary>
    /// Wired only once; each handler looks up the current action when clicked, so repeated calls of
    /// Setup don't pile up handlers.
    /// </summary>
    protected override void OnCreate()
    {
        swapButton.Clicked.AddPermanent(() => _onSwap?.Invoke());
        removeButton.Clicked.AddPermanent(() => _onRemove?.Invoke());
    }

    /// <summary>
    /// A null onSwap disables the swap button but leaves it in place; a null onRemove hides the
    /// remove button.
    /// </summary>
    public void Setup(string iconName, string name, string descriptionKey, SkiaSharp.SKColor colour, string buttonText,
        Action? onSwap, Action? onRemove)
    {
        icon.Name = iconName;
        icon.Color = colour;
        _onSwap = onSwap;
        _onRemove = onRemove;
        title.SetLocalisedText(name);
        // An empty key is not localised. The text is cleared instead, so that the previous trait's
        // description doesn't remain.
        if (descriptionKey.Length > 0)
            description.SetLocalisedText(descriptionKey);
        else
            description.Text = "";
        swapButton.Interactable = onSwap != null;
        swapButton.Label.SetLocalisedText(buttonText);
        removeButton.SetActive(onRemove != null);
    }
}

/// <summary>
/// The modes of the team's own engine that one car uses: a row for each slot, and details of the selected mode.
/// </summary>
public sealed class UICarEngineModes : UIElement
{
    private const int SlotCount = 3;

    public Label carName;
    public Toggle[] engineModeSlots;
    public UICustomEngineModeDetails selectedSlot;
    /// <summary>
    /// Filled by the lambdas in Layout and indexed by slot, as engineModeSlots is, so the three
    /// arrays have to keep the same length and order.
    /// </summary>
    private readonly Icon[] _engineModeIconsBySlot = new Icon[SlotCount];
    private readonly Label[] _engineModeNamesBySlot = new Label[SlotCount];
    /// <summary>
    /// The car index stays 0 until Setup. The selected slot is remembered so that Setup can redraw
    /// the same one.
    /// </summary>
    private int _carIndex, _selectedSlot;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    /// <summary>
    /// Asks the manager anew at each read, so the answer follows the current modes, but it is only
    /// right for this car once Setup has stored its index.
    /// </summary>
    public bool CanSwapAnyMode => Enumerable.Range(0, SlotCount)
        .Any(slot => Engines.GetSelectableEngineModes(_carIndex, slot).Any());

    protected override void Layout(UIBuilder ui) => ui.Column(list =>
    {
        list.Heading(out carName);
        engineModeSlots = new Toggle[SlotCount];
        // Each car's column has its own group, so selecting a slot for one car leaves the other
        // car's selection alone.
        var group = ui.Node.Add<ToggleGroup>();
        for (var i = 0; i < SlotCount; i++)
        {
            // Used by the handler below long after the loop, when i would be 3 for all the
            // toggles.
            var slot = i;
            list.SelectableItem(out engineModeSlots[i], SelectableItemGraphic.ControlKind.Option, content => content
                .Row(row =>
                {
                    row.Icon(out _engineModeIconsBySlot[slot], "engine", 22);
                    row.Name(out _engineModeNamesBySlot[slot]).Grow().ShrinkToFit(13);
                }, 10).Fill(14, 0, 10)).Height(44);
            engineModeSlots[i].Group = group;
            engineModeSlots[i].Changed.Add(on =>
            {
                // Only the toggle that goes on matters; the one that goes off in exchange needs no
                // redraw of its own, because SetSelectedSlot updates all the rows.
                if (on) SetSelectedSlot(slot);
            });
        }
        list.Add(out selectedSlot).Grow();
    }, 8).Fill();

    /// <summary>
    /// Goes back to the first slot whenever the column is activated. The check is needed because
    /// SetSelectedSlot reads the engine manager from the running game.
    /// </summary>
    protected override void OnActivate()
    {
        if (Game.IsActive()) SetSelectedSlot(0);
    }

    /// <summary>
    /// Stores the car before redrawing, because SetSelectedSlot reads the modes by that index. The
    /// selected slot is kept, so a refresh while the column is open doesn't jump to another row.
    /// </summary>
    public void Setup(int car)
    {
        _carIndex = car;
        carName.SetLocalisedText(Texts.ModeOfCar, car + 1);
        SetSelectedSlot(_selectedSlot);
    }

    /// <summary>
    /// Redraws all the rows and the details from the manager's current modes, so it serves both for
    /// a click on a row and for a refresh after the modes have changed.
    /// </summary>
    private void SetSelectedSlot(int selected)
    {
        _selectedSlot = selected;
        var running = Engines.GetEngineModes(_carIndex) ?? [];
        for (var slot = 0; slot < SlotCount; slot++)
        {
            // A list that is shorter than the slots yields the default value: with 2 modes, slot 2
            // shows the default EngineMode instead of causing an exception.
            var mode = (EngineMode)running.ElementAtOrDefault(slot);
            _engineModeIconsBySlot[slot].Name = UIEngineModeIcon.GetIconName(mode);
            _engineModeNamesBySlot[slot].Text = Localisation.Localise(SimLocalisation.GetEningeModeID(mode));
            // Done here and not in Layout, because the colour depends on the mode that is in the
            // slot now.
            engineModeSlots[slot].Node.Get<SelectableItemGraphic>()!.AddTintedGraphic(_engineModeNamesBySlot[slot],
                UIColors.instance.GetEngineModeColor(mode), Theme.TextOnLight);
            // Sets the toggle without its event, because Changed would call this method again
            // while it is still running.
            engineModeSlots[slot].SetWithoutEvent(slot == selected);
        }
        // The details always describe the selected row. Slot 0 opens the dialog in its Modes_Low
        // mode, slots 1 and 2 in Modes. The handler keeps the slot of this call, but reads the car
        // index when clicked.
        selectedSlot.Setup((EngineMode)running.ElementAtOrDefault(selected),
            Engines.GetSelectableEngineModes(_carIndex, selected).Any(),
            () => UICustomEngineTraitAndModeSlots.OpenSwapDialog(selected, _carIndex,
                selected == 0 ? CustomEngineSwapDialogBox.Mode.Modes_Low : CustomEngineSwapDialogBox.Mode.Modes));
    }
}

/// <summary>
/// Details of one engine mode: what it does to power, fuel and wear, and a button to swap it for another mode.
/// </summary>
public sealed class UICustomEngineModeDetails : UIElement
{
    public Icon icon;
    public Label title, description, powerText, fuelBurnRateText, carWearText;
    public Button swapButton;
    /// <summary>
    /// An empty action until Setup replaces it, so a click can call it without a null check.
    /// </summary>
    private Action _onSwap = () => { };

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Icon(out icon, "", 28).At(14, 14, 28, 28);
        ui.Heading(out title).AlongTop(26, 15, 50, 12).ShrinkToFit(14);
        ui.Small(out description).AlongTop(54, 50, 14, 14).ShrinkToFit(11);
        description.Wrap = true;
        description.MaxLines = 3;
        description.Vertical = Align.Start;
        ui.Column(effectsColumn =>
        {
            effectsColumn.ValueRow(out powerText, Texts.ModePower).Grow();
            effectsColumn.ValueRow(out fuelBurnRateText, Texts.Fuel).Grow();
            effectsColumn.ValueRow(out carWearText, Texts.ModeWear).Grow();
        }, 0).AlongBottom(96, 68, 14, 14);
        ui.Button(out swapButton, Texts.Swap, "swap").AlongBottom(44, 12, 12, 12);
    }

    protected override void OnCreate() => swapButton.Clicked.AddPermanent(() => _onSwap());

    public void Setup(EngineMode mode, bool canSwap, Action onSwap)
    {
        _onSwap = onSwap;
        UIEngineModeIcon.SetupIconLarge(icon, mode);
        title.SetLocalisedText(SimLocalisation.GetEningeModeID(mode));
        // Copies the colour from the icon, so the icon has to be set up first.
        title.Color = icon.Color;
        description.SetLocalisedText(SimLocalisation.GetEningeModeDescriptionID(mode));
        // Fills the three value rows from the mode alone; their captions were fixed in Layout.
        UIEngineModeEffects.ShowEffects(mode, powerText, fuelBurnRateText, carWearText);
        // The details stay visible if there is no other mode to choose; only the button is
        // disabled.
        swapButton.Interactable = canSwap;
    }
}
