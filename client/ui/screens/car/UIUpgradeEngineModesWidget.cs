using Career;
using SkiaSharp;

/// <summary>All modes of an engine as tiles, one column per slot. Each driver's face is on the ones that his car runs.</summary>
public sealed class UIUpgradeEngineModesWidget : UIElement
{
    private const int Slots = 3, Choices = 2;

    public Label[] uses;
    public UIEngineModeSlotEntry[] entries;
    private EngineInventoryItem? mEngine;
    private readonly int[][] mPending = [new int[Slots], new int[Slots]];

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Row(heads =>
        {
            uses = new Label[Slots];
            for (var slot = 0; slot < Slots; slot++) heads.Text(out uses[slot], "", Cut.NameL, align: Align.Centre).Grow();
        }, 8, stretch: true).Along(26, 20, 16, 16);
        ui.Row(columns =>
        {
            entries = new UIEngineModeSlotEntry[Slots * Choices];
            for (var slot = 0; slot < Slots; slot++)
                columns.Column(column =>
                {
                    for (var choice = 0; choice < Choices; choice++) column.Add(out entries[slot * Choices + choice]).Grow();
                }, 16).Grow();
        }, 12, stretch: true).Fill(16, 72, 16, 16);
    }

    public void Setup(EngineInventoryItem engine)
    {
        if (mEngine != engine)
        {
            for (var car = 0; car < Team.CAR_COUNT; car++)
                for (var slot = 0; slot < Slots; slot++) mPending[car][slot] = engine.GetEngineModeSelectionArray(car)?.ElementAtOrDefault(slot) ?? 0;
        }
        mEngine = engine;
        for (var slot = 0; slot < Slots; slot++) uses[slot].Say(slot < engine.engineModeSlotCount ? UseOf(engine.allEngineModes[slot].Ids) : "");
        for (var i = 0; i < entries.Length; i++)
        {
            var (slot, choice) = (i / Choices, i % Choices);
            var modes = slot < engine.engineModeSlotCount ? engine.allEngineModes[slot].Ids : [];
            entries[i].SetActive(choice < modes.Length);
            if (choice < modes.Length) entries[i].Setup(engine, slot, choice, (EngineMode)modes[choice], [mPending[0][slot] == choice, mPending[1][slot] == choice], Choose);
        }
    }

    private static string UseOf(IEnumerable<int> modes)
    {
        var first = (EngineMode)modes.First();
        return first is EngineMode.Low or EngineMode.SuperLow or EngineMode.EcoMode or EngineMode.ERSDiverterLow ? Texts.ModesForSaving
            : first is EngineMode.High or EngineMode.Overtake or EngineMode.SuperOvertake or EngineMode.Overcharge ? Texts.ModesForAttack : Texts.ModesForRacing;
    }

    private void Choose(int car, int slot, int choice)
    {
        mPending[car][slot] = choice;
        if (mEngine is not { } engine) return;
        Setup(engine);
        Keep(engine);
    }

    private bool HasChangedModes(int car) => mEngine?.GetEngineModeSelectionArray(car) is { } chosen
        && chosen.Take(Slots).Where((choice, slot) => choice != mPending[car][slot]).Any();

    /// <summary>At once, for the game may be closed on this page. The card changes with the answer; what got none goes with the next choice.</summary>
    private void Keep(EngineInventoryItem engine)
    {
        int?[][] modes = [.. mPending.Select(choices => choices.Take(engine.engineModeSlotCount).Select(choice => (int?)choice).ToArray())];
        switch (HasChangedModes(0), HasChangedModes(1))
        {
            case (true, true): UpgradeEngine.SetAllEnginesModes(engine, modes[0], modes[1]); break;
            case (true, false): UpgradeEngine.SetAllEngineModes(engine, modes[0], 0); break;
            case (false, true): UpgradeEngine.SetAllEngineModes(engine, modes[1], 1); break;
        }
    }

    public void CleanUp() => mEngine = null;
}

/// <summary>One mode: what it does to power, fuel and the car, and who runs it.</summary>
public sealed class UIEngineModeSlotEntry : UIElement
{
    public Icon engineModeIcon;
    public Label modeNameText, modeDescriptionText, powerText, fuelBurnRateText, carWearText;
    public Toggle[] toggleCars;
    public UIPurchaseButton upgradeButton;
    public Label hqLocked;
    public Node engineInfoObject;
    private readonly HeadPicture[] _heads = new HeadPicture[Team.CAR_COUNT];
    private Action<int> _choose = _ => { };
    private ModeTile _tile = null!;

    protected override void Layout(Ui ui)
    {
        ui.Put("Tile", out _tile).Fill();
        ui.Icon(out engineModeIcon, "engine", 28).At(12, 10, 28, 28);
        ui.Name(out modeNameText).Along(22, 13, 46, 8).Shrinks(14);
        ui.Small(out modeDescriptionText).Along(36, 42, 14, 8).Shrinks(11);
        (modeDescriptionText.Wrap, modeDescriptionText.MaxLines, modeDescriptionText.Vertical) = (true, 2, Align.Start);
        ui.Column(info =>
        {
            info.Fact(out powerText, Texts.ModePower).Tall(22);
            info.Fact(out fuelBurnRateText, Texts.Fuel).Tall(22);
            info.Fact(out carWearText, Texts.ModeWear).Tall(22).Drops();
            foreach (var label in info.Node.Below<Label>()) label.Style = label.Style.Width == 75 ? Cut.NameS : Cut.Small;
        }, 1).Along(70, 88, 14, 14).As(out engineInfoObject);
        ui.Row(row =>
        {
            toggleCars = new Toggle[Team.CAR_COUNT];
            for (var car = 0; car < toggleCars.Length; car++)
            {
                var at = car;
                row.Put("Driver", out toggleCars[car]).Size(46, 46).Clipped(23);
                new Ui(toggleCars[car].Node).Put("Head", out _heads[car]).Fill();
                // Pressed again, it is still chosen.
                toggleCars[car].Changed.Add(_ => _choose(at));
            }
        }, 6).AlongFoot(46, 10, 14, 14);
        ui.Add(out upgradeButton).AlongFoot(44, 12, 10, 10);
        upgradeButton.showDevItemsOutOf = false;
        upgradeButton.title.SetActive(false);
        ui.Small(out hqLocked, Texts.ModesNeedProject).AlongFoot(52, 8, 14, 10);
        (hqLocked.Wrap, hqLocked.MaxLines) = (true, 3);
    }

    /// <param name="runs">Whether it is chosen for car 1 and car 2.</param>
    public void Setup(EngineInventoryItem engine, int slot, int choice, EngineMode mode, bool[] runs, Action<int, int, int> choose)
    {
        _choose = car => choose(car, slot, choice);
        var open = choice == 0 || engine.IsEngineModeSlotUnlocked(slot, choice);
        UIEngineModeIcon.SetupIconLarge(engineModeIcon, mode);
        _tile.Colour = engineModeIcon.Color;
        // In a car that has another engine nobody runs it yet.
        var fitted = Array.ConvertAll([0, 1], car => Game.instance.player.team.GetCar(car).engine?.itemId == engine.itemId);
        (_tile.Used, _tile.Open) = (runs[0] && fitted[0] || runs[1] && fitted[1], open);
        _tile.Repaint();
        modeNameText.Say(SimLocalisation.GetEningeModeID(mode));
        modeNameText.Color = engineModeIcon.Color;
        modeDescriptionText.Say(SimLocalisation.GetEningeModeDescriptionID(mode));
        powerText.Say(SimLocalisation.GetEningeModePowerID(mode), Texts.ModePower);
        fuelBurnRateText.Say(SimLocalisation.GetEningeModeFuelBurnID(mode), Texts.Fuel);
        carWearText.Say(SimLocalisation.GetEningeModeCarWearID(mode), Texts.ModeWear);
        engineInfoObject.SetActive(open);
        // There is something to choose once all modes of a slot are open.
        var modes = engine.allEngineModes[slot].Ids.Length;
        var switchable = modes > 1 && Enumerable.Range(1, modes - 1).All(other => engine.IsEngineModeSlotUnlocked(slot, other));
        for (var car = 0; car < toggleCars.Length; car++)
        {
            // Who has another engine can choose nothing of this one.
            toggleCars[car].SetActive(switchable && fitted[car]);
            toggleCars[car].SetQuietly(runs[car]);
            if (Game.instance.player.team.GetCar(car).driver is not { } driver) continue;
            var face = DriverFaces.Of(driver);
            (_heads[car].Look, _heads[car].Team, _heads[car].Color) = (face.Portrait, Theme.Quality(face.Quality).Mid, SKColors.White.Alpha(runs[car] ? 1 : .22f));
        }
        var mapping = Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Engine_Modes) > 0;
        hqLocked.SetActive(!open && !mapping);
        upgradeButton.SetActive(!open && mapping);
        if (!open && mapping && engine.GetEngineModeCost(slot) is { } cost)
            upgradeButton.Setup(new() { title = Texts.UnlockEngineMode, developmentItems = cost, transactionType = Transaction.Type.Debit }, () =>
            {
                UpgradeEngine.UpgradeEngineMode(engine, slot, choice);
                UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen);
            }, true);
    }
}

/// <summary>A tile in the colour of its mode; the ones that are raced stand in full light.</summary>
internal sealed class ModeTile : Graphic
{
    public SKColor Colour { get; set; }
    public bool Used { get; set; }
    public bool Open { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var strength = Used ? .2f : Open ? .1f : .03f;
        canvas.Fill(rect, Shapes.Down(rect, Theme.Mix(Theme.Ink3Top, Colour, strength), Theme.Mix(Theme.Ink3Foot, Colour, strength * .4f)), Theme.PanelCorner);
        if (Used) canvas.Fill(Shapes.At(rect.Left + 8, rect.Top, rect.Width - 16, 2), Colour);
    }
}
