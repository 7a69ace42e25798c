/// <summary>The places in the team's own engine: traits for both cars, and modes for each.</summary>
public sealed class UICustomEngineSlots : UIElement
{
    /// <summary>
    /// The length of the traits array, and so the number of passes in ShowTraits. The index of a
    /// slot is also the index into the engine's active traits.
    /// </summary>
    public const int Traits = 2;
    /// <summary>
    /// Slots for each car. The modes array is flat, so the slot of a car is at car * Modes + slot:
    /// slot 2 of the second car is at 1 * 3 + 2 = 5.
    /// </summary>
    private const int Modes = 3;

    public UICustomEngineSlot[] traits;
    public UICustomEngineMode[] modes;
    public Label[] carNames;
    private Node _traits = null!, _modes = null!, _noOthers = null!;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    /// <summary>
    /// Builds both panels over the same area. ShowTraits and ShowModes each turn one on and the
    /// other off, so a caller has to use one of them before only a single panel is visible.
    /// </summary>
    protected override void Layout(Ui ui)
    {
        ui.Column(list => traits = list.Many<UICustomEngineSlot>(Traits), 16).Fill().As(out _traits);
        foreach (var slot in traits) new Placed(slot.Node).Tall(140);
        (modes, carNames) = (new UICustomEngineMode[Team.CAR_COUNT * Modes], new Label[Team.CAR_COUNT]);
        ui.Column(panel =>
        {
            panel.Row(cars =>
            {
                for (var car = 0; car < Team.CAR_COUNT; car++)
                {
                    // The index of the car's first mode in the flat array. Dividing it by Modes
                    // gives the car again: for the second car, first is 3, its heading is
                    // carNames[3 / 3], and its modes are 3, 4 and 5.
                    var first = car * Modes;
                    cars.Column(list =>
                    {
                        list.Heading(out carNames[first / Modes]);
                        for (var slot = 0; slot < Modes; slot++) list.Add(out modes[first + slot]).Grow();
                    }, 12).Grow();
                }
            }, 16, stretch: true).Grow();
            panel.Words(Texts.ResearchFindsModes).As(out _noOthers);
        }, 12).Pad(20, 12, 20, 12).Fill().On(Surface.Panel).As(out _modes);
    }

    public void ShowTraits()
    {
        _traits.SetActive(true);
        _modes.SetActive(false);
        // Without an engine the panels have already been switched, but the slots keep what they
        // showed before.
        if (Engines.customEngine?.Data is not { } engine) return;
        var left = Engines.GetTraitsToInstall().Count();
        var more = left > 0;
        for (var i = 0; i < traits.Length; i++)
        {
            // The click handlers below run after the loop has ended, so they need their own copy
            // of the index; the shared i would then equal traits.Length. ElementAtOrDefault allows
            // for fewer active traits than slots.
            var (slot, id) = (i, engine.TraitsActive.ElementAtOrDefault(i));
            var trait = id is { } known ? Game.instance.traitManager.GetTrait(known) : null;
            // A filled slot can be swapped and emptied even if no other trait is left. An empty
            // slot with 2 traits left shows "(2)" after its name and offers only Choose. With none
            // left it says so, and the null action disables its button. The car is 0 because both
            // cars share the traits.
            traits[i].Setup(trait?.iconName ?? "star", trait?.name ?? (more ? $"{Localisation.Localise(Texts.FreeTraitSlot)} ({left})" : Texts.FreeTraitSlot), trait?.description ?? (more ? "" : Texts.NothingToSwap), trait == null ? Theme.Bone2 : Theme.Bone,
                trait == null ? Texts.Choose : Texts.Swap, more || trait != null ? () => Swap(slot, 0, CustomEngineSwapDialogBox.Mode.Traits) : null, trait == null ? null : () => Engines.RemoveEngineTrait(slot));
        }
    }

    public void ShowModes()
    {
        _traits.SetActive(false);
        _modes.SetActive(true);
        // The note appears only if no slot of either car has a mode to swap to. The flat index is
        // split again here: 4 is car 4 / 3 = 1 and slot 4 % 3 = 1.
        _noOthers.SetActive(!Enumerable.Range(0, modes.Length).Any(at => Engines.GetModesToSwap(at / Modes, at % Modes).Any()));
        for (var car = 0; car < Team.CAR_COUNT; car++)
        {
            carNames[car].Say(Texts.ModeOfCar, car + 1);
            // No list of modes counts as an empty one, so each slot then shows the default value
            // of EngineMode.
            var running = Engines.GetEngineModes(car) ?? [];
            for (var slot = 0; slot < Modes; slot++)
            {
                var (at, of) = (slot, car);
                // The first slot opens the dialog in its Modes_Low mode, the other two in Modes.
                // The handler uses the copies at and of, because the loop variables have moved on
                // by the time of a click.
                modes[car * Modes + slot].Setup((EngineMode)running.ElementAtOrDefault(slot), Engines.GetModesToSwap(car, slot).Any(),
                    () => Swap(at, of, at == 0 ? CustomEngineSwapDialogBox.Mode.Modes_Low : CustomEngineSwapDialogBox.Mode.Modes));
            }
        }
    }

    private static void Swap(int slot, int car, CustomEngineSwapDialogBox.Mode mode) => UIManager.instance.dialogBoxManager.GetDialog<CustomEngineSwapDialogBox>()?.Show(slot, car, mode);
}

/// <summary>One place for a trait, what is in it, and what can be done about it.</summary>
public sealed class UICustomEngineSlot : UIElement
{
    public Icon icon;
    public Label title, description;
    public Button swapButton, removeButton;
    /// <summary>
    /// Null means that the action isn't available at present. Setup replaces both each time.
    /// </summary>
    private Action? _swap, _remove;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Column(column =>
        {
            column.Row(row =>
            {
                row.Icon(out icon, "", 26);
                row.Column(words =>
                {
                    words.Name(out title).Shrinks(14);
                    words.Body(out description);
                    (description.Style, description.MaxLines) = (Cut.Small, 3);
                }, 0).Fit().Grow();
            }, 12).Tall(76);
            column.Row(buttons =>
            {
                buttons.Button(out swapButton, Texts.Swap).Grow().Tall(40);
                buttons.Button(out removeButton, Texts.TakeOutTrait).Grow().Tall(40);
            }, 8).Tall(40);
        }, 4, Align.Centre).Fill(16, 6, 12, 6);
    }

    /// <summary>
    /// The handlers are wired once and read the fields at the time of the click, so Setup can
    /// change the actions without adding more handlers.
    /// </summary>
    protected override void OnCreate()
    {
        swapButton.Clicked.Wire(() => _swap?.Invoke());
        removeButton.Clicked.Wire(() => _remove?.Invoke());
    }

    /// <summary>
    /// A null swap leaves its button visible but disabled, whereas a null remove hides its button.
    /// </summary>
    public void Setup(string sign, string name, string about, SkiaSharp.SKColor colour, string does, Action? swap, Action? remove)
    {
        (icon.Name, icon.Color, _swap, _remove) = (sign, colour, swap, remove);
        title.Say(name);
        // An empty text isn't looked up but set directly, which also clears the description of the
        // trait shown before.
        if (about.Length > 0) description.Say(about);
        else description.Text = "";
        swapButton.Interactable = swap != null;
        swapButton.Node.FirstBelow<Label>()!.Say(does);
        removeButton.SetActive(remove != null);
    }
}

/// <summary>A mode that one car has of the own engine: what it does to power, fuel and the car, and the way to another.</summary>
public sealed class UICustomEngineMode : UIElement
{
    public Icon icon;
    public Label title, description;
    public UIEngineModeFacts facts;
    public Button swapButton;
    /// <summary>
    /// Does nothing until Setup gives the real action, so the click handler needs no null check.
    /// </summary>
    private Action _swap = () => { };

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Icon(out icon, "", 28).At(12, 11, 28, 28);
        ui.Name(out title).Along(22, 14, 48, 62).Shrinks(14);
        ui.IconButton(out swapButton, "swap").Right(6, 5, 48, 40);
        ui.Small(out description).Along(36, 45, 12, 12).Shrinks(11);
        (description.Wrap, description.MaxLines, description.Vertical) = (true, 2, Align.Start);
        ui.Add(out facts).AlongFoot(42, 5, 12, 12);
    }

    protected override void OnCreate() => swapButton.Clicked.Wire(() => _swap());

    public void Setup(EngineMode mode, bool canSwap, Action swap)
    {
        _swap = swap;
        UIEngineModeIcon.SetupIconLarge(icon, mode);
        title.Say(SimLocalisation.GetEningeModeID(mode));
        // Has to come after the icon is set up, because the title copies the icon's colour.
        title.Color = icon.Color;
        description.Say(SimLocalisation.GetEningeModeDescriptionID(mode));
        facts.Setup(mode);
        swapButton.Interactable = canSwap;
    }
}
