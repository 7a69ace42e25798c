using Career;

/// <summary>What its team can do with its own engine wherever that stands: name it, paint it, and begin the one of a new week.</summary>
public sealed class UICustomEngineTools : UIElement
{
    public const float Height = 44, Width = 140;
    private const float Button = 40;

    public Button editNameButton, editColourButton, newCycleButton;
    public Icon research;
    public Label buildingTime, countdownText;
    public Node idleObject;
    private Node _buttons = null!, _work = null!, _week = null!;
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
            }, 6).At(0, 0, 2 * Button + 6, Button).As(out _buttons);
            Line(idle, out research, "research", out buildingTime).At(2 * Button + 18, 0, 120, 19).As(out _work);
            Line(idle, out _, "clock", out countdownText).At(2 * Button + 18, 21, 120, 19).As(out _week);
        }).Fill().As(out idleObject);
        ui.Main(out newCycleButton, Texts.StartNewEngine, "").Fill();
        (_workLeft, _weekLeft) = (buildingTime.Node.Add<UITextCountdown>(), countdownText.Node.Add<UITextCountdown>());

        static Placed Line(Ui idle, out Icon icon, string sign, out Label text)
        {
            var line = idle.Row(_ => { }, 6);
            var row = new Ui(line.Node);
            row.Icon(out icon, sign, 16, Ink.Soft);
            row.Text(out text, "", Cut.NameS).Grow().Shrinks(11);
            return line;
        }
    }

    /// <summary>Over a whole card: the times under its name, the buttons beside the one at its foot.</summary>
    public void Spread()
    {
        new Placed(_buttons).FootRight(0, 8, 2 * Button + 6, Button);
        new Placed(_work).At(18, 69, 76, 19);
        new Placed(_week).At(98, 69, 80, 19);
        new Placed(newCycleButton.Node).FootRight(0, 6, Width, Height);
    }

    /// <summary>What its buttons take of the foot.</summary>
    public float Taken => !Node.ActiveSelf ? 0 : newCycleButton.Node.ActiveSelf ? Width + 8 : 2 * Button + 14;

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
