using Career;

/// <summary>Buttons for the team's own engine on any page: to name it, to paint it, and to start the engine of a new week.</summary>
public sealed class UICustomEngineTools : UIElement
{
    public const float Height = 44, Width = 140;
    private const float Button = 40;

    public Button editNameButton, editColourButton, newCycleButton;
    public UICustomEngineResearch research;
    public Label countdownText;
    private Node _buttons = null!, _week = null!;
    private bool _isSpread;
    private UITextCountdown _weekLeft = null!;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(Ui ui)
    {
        ui.Row(row =>
        {
            row.IconButton(out editNameButton, "edit", Button);
            row.IconButton(out editColourButton, "paint", Button);
        }, 6).At(0, 0, 2 * Button + 6, Button).As(out _buttons);
        ui.Add(out research).At(2 * Button + 18, 0, 120, 19);
        ui.Row(week =>
        {
            week.Icon("clock", 16, TextColour.Soft);
            week.Text(out countdownText, "", TextStyles.NameS).Grow().ShrinkToFit(11).With(out _weekLeft);
        }, 6).At(2 * Button + 18, 21, 120, 19).As(out _week);
        ui.Main(out newCycleButton, Texts.StartNewEngine, "").Fill(2 * Button + 14);
    }

    /// <summary>
    /// Lays out the widget over a whole engine card: the times are under the engine's name, and the buttons beside the button at
    /// the bottom.
    /// </summary>
    public void Spread()
    {
        _isSpread = true;
        new Placed(research.Node).At(18, 69, 76, 19);
        new Placed(_week).At(98, 69, 80, 19);
        new Placed(newCycleButton.Node).BottomRight(0, 6, Width, Height);
    }

    /// <summary>Whether a new week's engine can be started.</summary>
    public bool IsNew => Node.ActiveSelf && newCycleButton.Node.ActiveSelf;

    /// <summary>The width that the buttons take up at the bottom of the card.</summary>
    public float Taken => !Node.ActiveSelf ? 0 : IsNew ? Width + 8 : 2 * Button + 14;

    protected override void OnCreate()
    {
        editNameButton.Clicked.AddPermanent(EditName);
        editColourButton.Clicked.AddPermanent(EditColours);
        newCycleButton.Clicked.AddPermanent(() => Engines.MarkAsSeen());
    }

    public static void EditName() => UIManager.instance.dialogBoxManager.GetDialog<CustomEngineNameDialogBox>()?.Show();
    public static void EditColours() => UIManager.instance.dialogBoxManager.GetDialog<CustomEngineColourDialogBox>()?.Show();

    /// <param name="engine">Null for an engine that isn't the team's own.</param>
    public void Setup(CustomEngine? engine)
    {
        Node.SetActive(engine != null);
        if (engine == null) return;
        var isNew = CustomEngineRules.IsNewEngine(engine.Data);
        newCycleButton.SetActive(isNew);
        _week.SetActive(!isNew);
        research.SetActive(!isNew || _isSpread);
        research.Setup(engine);
        // Until the new engine is started, the card shows no drivers, so put the buttons at the top.
        if (_isSpread && isNew) new Placed(_buttons).Right(10, 10, 2 * Button + 6, Button);
        else if (_isSpread) new Placed(_buttons).BottomRight(0, 8, 2 * Button + 6, Button);
        _weekLeft.Set(CustomEngineManager.GetWeekEnd(), UITextCountdown.TextUpdateRate.Seconds);
    }
}

/// <summary>How long the research for the team's own engine still takes; if there is none, whether anything is left to research.</summary>
public sealed class UICustomEngineResearch : UIElement
{
    public Icon sign;
    public Label buildingTime;
    private UITextCountdown _left = null!;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Icon(out sign, "research", 16);
        row.Text(out buildingTime, "", TextStyles.NameS).Grow().ShrinkToFit(11).With(out _left);
    }, 6).Fill();

    public void Setup(CustomEngine engine)
    {
        var more = Game.instance.customEngineManager.HasAvailableUpgrades();
        (sign.Name, sign.Color) = engine.Data.Building != null ? ("research", Theme.Good) : more ? ("research", Theme.Amber) : ("check", Theme.Good);
        _left.Enabled = engine.Data.Building != null;
        if (engine.Data.Building is { } work) _left.Set(ServerTime.GetCorrectedLocalTimeOffset(work.EndTime), UITextCountdown.TextUpdateRate.Seconds);
        else buildingTime.SetLocalisedText(more ? Texts.ResearchPage : Texts.ProjectDone);
    }
}
