using Career;
using SkiaSharp;

/// <summary>The team's own engine of this week, in its two colours, beside the tree from which it grows a column a day.</summary>
public class PowertrainDevelopmentScreen : UIScreen
{
    private const int FirstColumns = 3;

    public ResearchTree tree;
    public UICustomEngineStage customEngine;
    public UICustomEngineUpgrade upgradeDialog;
    private int mLastSecond = -1;

    /// <summary>The player's engine, its tree, and the day of the week from 0.</summary>
    public static Func<(CustomEngine Engine, CustomEngineTechTree Tree, Dictionary<int, CustomEngineBonus> Bonuses, int Day, DateTime NextDay)?> Current { get; set; } = () => null;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = "Own engine";
        navBarSettings = new() { showContinueButton = false, showStaff = true, showInstantResearchToken = true };
        page.Ui.Add(out customEngine).AlongLeft(440, 0, 76);
        page.Ui.Add(out tree).AlongRight(800, 24, 88, 302);
        (tree.NodeSize, tree.LeastPitch) = (66, 80);
        page.Ui.Add(out upgradeDialog).FootRight(24, 24, 800, 262);
    });

    public override void OnStart()
    {
        base.OnStart();
        tree.Selected = OnNodeSelected;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        Refresh();
    }

    private static int Id(int column, int index) => column * 10 + index;

    public void Refresh()
    {
        if (Current() is not { } now) return;
        var (engine, data, colours) = (now.Engine, now.Engine.Data, EngineLooks.Colours);
        customEngine.Setup(engine);
        tree.Colour = colours[engine.Colour1];
        var steps = new List<ResearchStep>();
        for (var column = 0; column < now.Tree.Cols.Length; column++)
            for (var index = 0; index < now.Tree.Cols[column].Length; index++)
            {
                var before = data.Completed.Find(done => done.Col == column - 1);
                var (name, icon, _) = CustomEngineBonuses.Of(now.Bonuses[now.Tree.Cols[column][index].ID]);
                steps.Add(new(Id(column, index), column, index, column == 0 ? -1 : Id(column - 1, before?.Idx ?? index), icon, name, StateOf(data, column, index, now.Day)));
            }
        tree.Setup(steps, [.. now.Tree.Cols.Select((_, column) => (column == 0 ? "Day 1" : column < FirstColumns ? "" : column - FirstColumns + 2 == now.Day + 1 ? "Today" : $"Day {column - FirstColumns + 2}", column < now.Day + FirstColumns))]);
        mLastSecond = -1;
        tree.Select(steps.Where(step => step.State is ResearchState.Running or ResearchState.Open).Select(step => step.Id).DefaultIfEmpty(0).Last());
    }

    private static ResearchState StateOf(CustomEngineData data, int column, int index, int day)
    {
        if (column >= day + FirstColumns) return ResearchState.Locked;
        if (data.Completed.Exists(done => done.Col == column && done.Idx == index)) return ResearchState.Done;
        if (data.Building is { } building) return building.Col == column && building.Idx == index ? ResearchState.Running : ResearchState.Waiting;
        return column == 0 || data.Completed.Exists(done => done.Col == column - 1) ? ResearchState.Open : ResearchState.Waiting;
    }

    private void OnNodeSelected(int id)
    {
        if (Current() is not { } now) return;
        var (column, index) = (id / 10, id % 10);
        upgradeDialog.Show(now.Bonuses[now.Tree.Cols[column][index].ID], StateOf(now.Engine.Data, column, index, now.Day), EngineLooks.Colours[now.Engine.Colour1]);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (Current() is not { } now) return;
        var left = now.NextDay - Services.Current.Clock.UtcNow;
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        tree.ShowNote(now.Day + FirstColumns, RaceClock.Text(left));
    }
}

/// <summary>What a step of the tree gives, in words.</summary>
public static class CustomEngineBonuses
{
    public static (string Name, string Icon, string Kind) Of(CustomEngineBonus bonus)
    {
        if (bonus.Perf is { } speed) return ($"+{speed} km/h", "speed", "Core");
        if (bonus.Rel is { } sturdy) return ($"+{sturdy}% reliable", "spanner", "Core");
        if (bonus.FE is { } fuel) return ($"−{fuel}% fuel", "fuel", "Core");
        if (bonus.Mode is { } mode) return (SimLocalisation.GetEningeModeID((VLTShared.EngineMode)mode), "engine", "Mode");
        return (Game.instance.traitManager.GetTrait(bonus.Trait ?? 0)?.name ?? "Trait", "star", "Trait");
    }
}

/// <summary>The engine of one's own: large, with its name and generation, and what it can do by now.</summary>
public sealed class UICustomEngineStage : UIElement
{
    public MachineStage stage;
    public Label engineName, engineMark, topSpeed, reliability, fuelEfficiency;
    public Button changeNameButton, changeColourButton;
    private SubjectSun _sun = null!;

    protected override void Layout(Ui ui)
    {
        ui.Put("Sun", out _sun).Fill(-200, -76, -200);
        (_sun.Middle, _sun.Radius) = (new(0, 320), 160);
        ui.Add(out stage).Along(400, 34, -36, -36);
        (stage.Yaw, stage.Swing) = (46, 9);
        ui.Words(out engineMark, "", Ink.Bone).Foot(24, 184, 300, 23);
        ui.Text(out engineName, "", Cut.Title with { Size = 60, LineHeight = 60 }).Foot(24, 124, 400, 60).Shrinks(36);
        engineName.Plain = true;
        ui.Row(figures =>
        {
            Figure("speed", out topSpeed);
            Figure("spanner", out reliability);
            Figure("fuel", out fuelEfficiency);

            void Figure(string sign, out Label value)
            {
                figures.Icon(sign, 22, Ink.Soft);
                figures.Heading(out value);
                figures.Space(14);
            }
        }, 8).Foot(24, 84, 400, 32);
        ui.Row(row =>
        {
            row.Button(out changeNameButton, "Name", "edit").Tall(44);
            row.Button(out changeColourButton, "Colours", "paint").Tall(44);
        }, 8).Foot(24, 24, 400, 44);
    }

    public void Setup(CustomEngine engine)
    {
        var (first, second) = (EngineLooks.Colours[engine.Colour1], EngineLooks.Colours[engine.Colour2]);
        stage.Show(Machine.Engine, first, second, 1);
        _sun.Colours = new(Theme.Mix(first, SKColors.White, .3f), Theme.Mix(first, Theme.Ink0, .25f), Theme.Mix(first, Theme.Ink0, .7f), first);
        (engineName.Text, engineMark.Text) = (engine.Name, $"Mark {engine.Mark}");
        (topSpeed.Text, reliability.Text, fuelEfficiency.Text) = ($"{engine.Data.Perf}", $"{engine.Data.Rel}%", $"{engine.Data.FE}%");
    }
}

/// <summary>The chosen step: what it grants, what it takes, and the way to have it.</summary>
public sealed class UICustomEngineUpgrade : UIElement
{
    private const int Materials = 9;

    public Label topTitle, type, description, buildTime, staff, lockedReason;
    public Icon icon;
    private Graphic _tile = null!;
    private SKColor _colour;
    public UIEngineMaterial[] materials;
    public UIMainPurchaseButton purchaseButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Put("Tile", out _tile).At(24, 24, 112, 112);
        _tile.Painter = (canvas, rect) => canvas.Fill(rect, Shapes.Down(rect, Theme.Mix(_colour, SKColors.White, .08f), Theme.Mix(_colour, Theme.Ink0, .22f)), Theme.PanelCorner);
        ui.Icon(out icon, "", 60).At(24, 24, 112, 112);
        ui.Column(what =>
        {
            what.Words(out type);
            what.Title(out topTitle).Shrinks(26);
            what.Body(out description);
        }, 2).Fill(160, 24, 352, 0);
        ui.Row(takes =>
        {
            takes.Fact(out buildTime, "Takes", "clock").Grow();
            takes.Fact(out staff, "People", "staff").Grow();
        }, 32).Foot(24, 30, 424, 34);
        ui.Grid(grid => materials = grid.Many<UIEngineMaterial>(Materials), 96, 42, 3, 8).Right(24, 20, 304, 142);
        ui.Words(out lockedReason, "", Ink.Bone).FootRight(24, 36, 304, 23);
        ui.Add(out purchaseButton).FootRight(24, 20, 304, 56);
    }

    public void Show(CustomEngineBonus bonus, ResearchState state, SKColor colour)
    {
        var (name, sign, kind) = CustomEngineBonuses.Of(bonus);
        (icon.Name, icon.Color, _colour) = (sign, Theme.TextOn(colour), colour);
        _tile.Repaint();
        topTitle.Say(name);
        type.Text = kind;
        description.Text = bonus.Mode is { } mode ? Localisation.Localise(SimLocalisation.GetEningeModeDescriptionID((VLTShared.EngineMode)mode))
            : bonus.Trait is { } trait ? Localisation.Localise(Game.instance.traitManager.GetTrait(trait)?.description ?? "") : "For both cars, until the week is over";
        buildTime.Text = GameUtility.FormatTimeSpan(TimeSpan.FromMinutes(bonus.Time));
        staff.Text = $"{Game.instance.headquarters.bonuses.GetCustomEngineStaffCost(bonus.Staff)}";
        for (var i = 0; i < materials.Length; i++) materials[i].Setup(i, bonus.DevItems[i]);
        var open = state == ResearchState.Open;
        purchaseButton.SetActive(open);
        lockedReason.SetActive(!open);
        lockedReason.Text = state switch
        {
            ResearchState.Done => "Done", ResearchState.Running => "In work", ResearchState.Locked => "Opens on a later day", _ => "Needs a step of the column before",
        };
        if (open) purchaseButton.Setup(new() { title = "Research", money = bonus.MN ?? 0, transactionType = Transaction.Type.Debit }, () => { }, true);
    }
}

/// <summary>A material: how much it takes, and whether there is enough.</summary>
public sealed class UIEngineMaterial : UIElement
{
    public Label amount;
    private Bar _have = null!;

    protected override void Layout(Ui ui)
    {
        ui.Name(out amount).Along(26, 2, 2, 0);
        ui.Bar(out _have, 4).AlongFoot(4, 6, 2, 10);
    }

    public void Setup(int material, int needed)
    {
        var have = Game.instance.userDataManager.GetAmountOfDevelopmentItem(material);
        amount.Text = $"{DevelopmentItem.DevIcon[material]} {needed}";
        amount.Color = have >= needed ? Theme.Bone : Theme.Bad;
        _have.Value = needed == 0 ? 1 : have / (float)needed;
        _have.Color = have >= needed ? Theme.Bone2 : Theme.Bad;
    }
}
