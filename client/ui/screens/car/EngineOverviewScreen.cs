/*
 * Presents one engine at a time, whether or not the team owns it. OpenAt leaves the wanted engine
 * in _engine, OnEnter brings it into view in the strip along the foot, and Refresh refills that
 * strip and selects it there. The strip reports a choice through its Selected callback, which
 * OnStart ties to Show; Show writes _engine and fills the picture, bars, traits and modes from it.
 * UIEngineTraitInfo is one row of the trait list, and it can also carry a note about research.
 */
using Career;

/// <summary>Any engine of the field from close by, also one that the team doesn't have yet: what it can do, and what it brings along.</summary>
public class EngineOverviewScreen : UIScreen
{
    /// <summary>
    /// These set how many rows Layout builds, and so how much Show can display. A fourth trait or a
    /// seventh mode is left out.
    /// </summary>
    private const int MostTraits = 3, MostModes = 6;

    public UIAllEnginesWidget allEngines;
    public MachineStage stage;
    public Label engineName;
    public UIEngineStatBar topSpeed, reliability, fuelEfficiency;
    public UIEngineTraitInfo[] traits;
    public Label[] modes;
    public Button developButton;
    private SubjectSun _sun = null!;
    /// <summary>
    /// Null until OpenAt or Show sets it, so code that reads it has to allow for null.
    /// </summary>
    private EngineBalanceData? _engine;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Engines;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Put("Sun", out _sun).Fill();
        (_sun.FromLeft, _sun.Middle, _sun.Radius) = (true, new(324, 270), 160);
        page.Ui.Add(out stage).At(0, 78, 650, 384);
        (stage.Yaw, stage.Swing) = (46, 9);
        page.Ui.Text(out engineName, "", Cut.Title with { Size = 56, LineHeight = 56 }).Foot(24, 196, 600, 56);
        page.Ui.Column(facts =>
        {
            facts.Add(out topSpeed).Tall(42);
            facts.Add(out reliability).Tall(42);
            facts.Add(out fuelEfficiency).Tall(42);
            facts.Line();
            traits = facts.Many<UIEngineTraitInfo>(MostTraits);
            facts.Line();
            facts.Grid(grid =>
            {
                // The array has to exist before the loop, because grid.Name writes each label
                // straight into its element.
                modes = new Label[MostModes];
                for (var i = 0; i < MostModes; i++) grid.Name(out modes[i]).Shrinks(13);
            }, 260, 22, 2, 4, true);
            facts.Space();
            facts.Button(out developButton, Texts.LevelUp).Tall(48);
        }, 10).Pad(24, 18, 24, 18).AlongRight(592, 24, 88, 180).On(Surface.Panel);
        page.Ui.Add(out allEngines).AlongFoot(UIAllEnginesWidget.Height, 24, 24, 0);
    });

    /// <summary>
    /// If the screen isn't found, the assignment is skipped and no engine is handed over.
    /// </summary>
    public static void OpenAt(EngineBalanceData engine) => UIManager.instance.ChangeScreen(UIScreenType.EngineOverviewScreen, () =>
    {
        if (UIManager.instance.GetScreen<EngineOverviewScreen>() is { } screen) screen._engine = engine;
    });

    public override void OnStart()
    {
        base.OnStart();
        allEngines.Selected = Show;
        developButton.Clicked.Add(() =>
        {
            // _engine is read at the moment of the press, so this one handler serves whichever
            // engine is on show. Without an owned card for it, the press does nothing.
            if (_engine != null && Game.instance.inventoryManager.GetEngineCard(_engine.ID) is { } owned) EngineUpgradeScreen.OpenWithEngine(owned);
        });
    }

    public override void OnEnter()
    {
        base.OnEnter();
        allEngines.BringIntoView(_engine);
    }

    public override void Refresh()
    {
        base.Refresh();
        allEngines.SetupEntriesData(true);
        allEngines.SelectEngine(_engine);
    }

    private void Show(EngineBalanceData engine, EngineInventoryItem? owned)
    {
        // Kept so that the develop button and the next Refresh work with the engine now on show.
        _engine = engine;
        var look = EngineLooks.Of(engine);
        stage.Show(Machine.Engine, look.First, look.Second, look.Look);
        _sun.Colours = Theme.Quality(look.Quality);
        engineName.Text = owned == null ? Localisation.Localise(engine.Name) : EngineLooks.NameOf(owned);
        engineName.Plain = true;

        topSpeed.Setup(engine, owned, EngineBalanceData.EngineStats.TopSpeed);
        reliability.Setup(engine, owned, EngineBalanceData.EngineStats.Reliability);
        fuelEfficiency.Setup(engine, owned, EngineBalanceData.EngineStats.FuelEfficiency);
        var figures = EngineLooks.FiguresOf(engine);
        // Runs over the rows and not over the traits, so that leftover rows are hidden. With two
        // traits, rows 0 and 1 are filled, while row 2 gets null and is switched off.
        for (var i = 0; i < traits.Length; i++)
        {
            var trait = i < figures.Traits.Count ? Game.instance.traitManager.GetTrait(figures.Traits[i]) : null;
            traits[i].SetActive(trait != null);
            if (trait != null) traits[i].Setup(trait);
        }
        // Must follow the loop, which has just hidden each row for an empty trait list;
        // SetupResearch switches the first one on again.
        if (figures is { IsCustom: true, Traits: [] }) traits[0].SetupResearch();
        // Take keeps the list within the six labels. With four modes, labels 4 and 5 are hidden
        // and skipped before all[i] could run past the end.
        var all = EngineLooks.ModesOf(engine, owned).Take(MostModes).ToArray();
        for (var i = 0; i < modes.Length; i++)
        {
            modes[i].SetActive(i < all.Length);
            if (i >= all.Length) continue;
            modes[i].Say(SimLocalisation.GetEningeModeID(all[i].Mode));
            modes[i].Color = UIColors.instance.GetEngineModeColor(all[i].Mode);
        }
        developButton.SetActive(owned != null);
        if (owned != null) EngineLooks.ShowDevelopment(developButton, owned);
    }
}

/// <summary>A trait that comes with an engine.</summary>
public sealed class UIEngineTraitInfo : UIElement
{
    public Icon traitIcon;
    public Label traitName, traitDescription;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 42;
        ui.Row(row =>
        {
            row.Icon(out traitIcon, "star", 26);
            row.Column(words =>
            {
                words.Name(out traitName);
                words.Small(out traitDescription).Shrinks(12);
            }, -2).Grow();
        }, 12).Fill();
    }

    public void Setup(BaseTrait trait)
    {
        traitName.Say(trait.name);
        traitDescription.Text = Localisation.Localise(trait.description);
        (traitIcon.Name, traitIcon.Color) = (trait.iconName, trait.isPositiveTrait ? Theme.Bone : Theme.Bad);
    }

    /// <summary>An engine of one's own begins without traits, and finds them.</summary>
    public void SetupResearch()
    {
        // Show has hidden this row by now, because there was no trait for it.
        Node.SetActive(true);
        traitName.Say(Texts.OwnEngine);
        traitDescription.Say(Texts.OwnEngineDays);
        (traitIcon.Name, traitIcon.Color) = ("research", Theme.Bone);
    }
}
