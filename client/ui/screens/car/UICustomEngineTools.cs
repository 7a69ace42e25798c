using Career;

/// <summary>What its team can do with its own engine wherever that stands: name it, paint it, and begin the one of a new week.</summary>
public sealed class UICustomEngineTools : UIElement
{
    public const float Height = 44, Width = 140, StackedHeight = 96;
    private const float Button = 40;

    public Button editNameButton, editColourButton, newCycleButton;
    public Icon research;
    public Label buildingTime, countdownText;
    public Node idleObject;
    private Node _times = null!;
    private UITextCountdown _workLeft = null!, _weekLeft = null!;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(Ui ui)
    {
        ui.Box(idle =>
        {
            idle.Row(row =>
            {
                row.IconButton(out editNameButton, "edit", Button);
                row.IconButton(out editColourButton, "paint", Button);
            }, 6).At(0, 0, 2 * Button + 6, Button);
            idle.Column(times =>
            {
                Line(times, out research, "research", out buildingTime);
                Line(times, out _, "clock", out countdownText);
            }, 2).At(2 * Button + 18, 0, 120, Button).As(out _times);
        }).Fill().As(out idleObject);
        ui.Main(out newCycleButton, Texts.StartNewEngine, "").Fill();
        (_workLeft, _weekLeft) = (buildingTime.Node.Add<UITextCountdown>(), countdownText.Node.Add<UITextCountdown>());

        static void Line(Ui times, out Icon icon, string sign, out Label text)
        {
            var row = new Ui(times.Row(_ => { }, 6).Tall(19).Node);
            row.Icon(out icon, sign, 16, Ink.Soft);
            row.Text(out text, "", Cut.NameS).Grow().Shrinks(11);
        }
    }

    /// <summary>The times below the buttons, where there is more height than width.</summary>
    public void Stack() => new Placed(_times).At(4, Button + 8, 130, Button);

    protected override void OnCreate()
    {
        editNameButton.Clicked.Wire(EditName);
        editColourButton.Clicked.Wire(EditColours);
        newCycleButton.Clicked.Wire(() => Engines.MarkAsSeen());
    }

    public static void EditName() => UIManager.instance.dialogBoxManager.GetDialog<CustomEngineNameDialogBox>()?.Show();
    public static void EditColours() => UIManager.instance.dialogBoxManager.GetDialog<CustomEngineColourDialogBox>()?.Show();

    /// <param name="engine">None for an engine that isn't the team's own.</param>
    public void Setup(CustomEngine? engine)
    {
        Node.SetActive(engine != null);
        if (engine == null) return;
        var isNew = CustomEngineRules.IsNewEngine(engine.Data);
        newCycleButton.SetActive(isNew);
        idleObject.SetActive(!isNew);
        (research.Name, research.Color) = engine.Data.Building != null ? ("research", Theme.Good) : Engines.HasAvailableUpgrades() ? ("research", Theme.Amber) : ("check", Theme.Good);
        _weekLeft.Set(CustomEngineManager.GetWeekEnd(), UITextCountdown.TextUpdateRate.Seconds);
        _workLeft.Enabled = engine.Data.Building != null;
        if (engine.Data.Building is { } work) _workLeft.Set(ServerTime.GetCorrectedLocalTimeOffset(work.EndTime), UITextCountdown.TextUpdateRate.Seconds);
        else buildingTime.Say(Engines.HasAvailableUpgrades() ? Texts.ResearchPage : Texts.ProjectDone);
    }
}
