using Career;

/// <summary>An engine on the shelf: its card, whose cars it drives, and what can be done with it.</summary>
public sealed class UIEngineSelectionWidget : UIElement
{
    public const float Width = 320;
    private const float Least = 396, Most = 520;

    public UIEngineInfoWidget engineInfoWidget;
    public Button upgradeButton, infoButton;
    public Node lockedObjects;
    public Label lockedSeriesNumber;
    private readonly HeadPicture[] _drivers = new HeadPicture[Team.CAR_COUNT];
    private Action _press = () => { };
    private EngineInventoryItem? _engine;

    public EngineBalanceData? Data { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(Width, Least);
        ui.Add(out engineInfoWidget).Fill(0, 0, 0, 72);
        ui.Row(faces =>
        {
            for (var car = 0; car < _drivers.Length; car++) faces.Put("Driver", out _drivers[car]).Size(40, 40).Clipped(20);
        }, 6, Align.End).Right(10, 10, 96, 40);
        ui.IconButton(out infoButton, "info", 40, ButtonKind.Bare).FootRight(4, 258, 40, 40);
        ui.Button(out upgradeButton, " ").AlongFoot(56);
        ui.Row(locked =>
        {
            locked.Icon("lock", 18, Ink.Soft);
            locked.Words(out lockedSeriesNumber, "", Ink.Bone);
        }, 10, Align.Centre).AlongFoot(56).As(out lockedObjects);
    }

    /// <summary>As tall as its shelf, within reason.</summary>
    public void Fit(ScrollView shelf) => Node.Rect.Height = Math.Clamp(shelf.Node.Rect.Height, Least, Most);

    /// <summary>Only the card, over the whole place: nothing can be done with it here.</summary>
    public void ShowOnlyCard()
    {
        engineInfoWidget.Node.Rect.Fill();
        GameUtility.SetActive([upgradeButton, infoButton], false);
        lockedObjects.SetActive(false);
    }

    protected override void OnCreate()
    {
        upgradeButton.Clicked.Wire(() => _press());
        infoButton.Clicked.Wire(() =>
        {
            if (_engine is { } owned) UIManager.instance.dialogBoxManager.GetDialog<EngineInfoDialogBox>()?.Show(owned);
            else if (Data is { } other) EngineOverviewScreen.OpenAt(other);
        });
    }

    /// <param name="does">What a press does; the engine that is chosen already says so and can't be pressed.</param>
    public void Setup(EngineInventoryItem engine, string does, bool chosen, Action press)
    {
        (Data, _press, _engine) = (engine.data, press, engine);
        infoButton.SetActive(true);
        var custom = engine.isCustomEngine ? Game.instance.userDataManager.customEngine : null;
        Show(EngineLooks.Of(engine), EngineLooks.NameOf(engine), engine.data.NC, engine.performance, custom != null ? Game.instance.customEngineManager.GetMaxTopSpeed() : engine.maxPerformance,
            engine.reliability, engine.fuelEfficiency, engine.data.Traits.Count, engine.state.UpTraitIdxs.Count,
            custom?.Data.Modes ?? [.. engine.allEngineModes.SelectMany((slot, i) => slot.Ids.Where((_, choice) => engine.IsEngineModeSlotUnlocked(i, choice)))]);
        upgradeButton.SetActive(true);
        upgradeButton.Interactable = !chosen;
        upgradeButton.Node.FirstBelow<Label>()!.Say(does);
        lockedObjects.SetActive(false);
        var team = Game.instance.player.team;
        for (var car = 0; car < _drivers.Length; car++)
        {
            var runs = team.GetCar(car).engine?.itemId == engine.itemId && team.GetCar(car).driver != null;
            _drivers[car].SetActive(runs);
            if (!runs) continue;
            var face = DriverFaces.Of(team.GetCar(car).driver!);
            (_drivers[car].Look, _drivers[car].Quality) = (face.Portrait, face.Quality);
        }
    }

    /// <summary>One that the player doesn't have: it comes with its series.</summary>
    public void Setup(EngineBalanceData engine)
    {
        (Data, _engine) = (engine, null);
        infoButton.SetActive(true);
        Show(EngineLooks.Of(engine), Localisation.Localise(engine.Name), engine.NC, engine.TopSpeedBase, engine.TopSpeedMax, engine.ReliabilityBase, engine.FuelEfficiencyBase, engine.Traits.Count, 0,
            [.. engine.EngineModes.Select(slot => slot.Ids[0])]);
        upgradeButton.SetActive(false);
        lockedObjects.SetActive(true);
        lockedSeriesNumber.Say(Texts.HomeOpensInTier, engine.UnlockSeries + 1);
        foreach (var face in _drivers) face.SetActive(false);
    }

    private void Show(EngineLook look, string name, int country, int now, int most, int reliability, int fuel, int traits, int developed, IReadOnlyList<int> modes) =>
        engineInfoWidget.Setup(name, $"{(Nationality.Country)country}", now, Math.Max(now, most), look.First, look.Second, look.Look,
            [new("spanner", Texts.Reliability, $"{reliability}%"), new("fuel", Texts.FuelEfficiency, $"{fuel}%"), new("star", Texts.Traits, $"{developed}/{traits}")],
            [.. modes.Take(4).Select(mode => (SimLocalisation.GetEningeModeID((EngineMode)mode), UIColors.instance.GetEngineModeColor((EngineMode)mode)))]);
}
