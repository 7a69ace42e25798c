using Career;

/// <summary>
/// Buttons for the team's own engine on any page: to name it, to paint it, and to begin work on each week's new engine.
/// </summary>
public sealed class UICustomEngineButtons : UIElement
{
    public const float Height = 44, Width = 140;
    private const float Button = 40;

    public Button editNameButton, editColourButton, newCycleButton;
    public UICustomEngineResearchStatus research;
    public Label countdownText;
    private Node _editButtons = null!, _engineExpiryRow = null!;
    private bool _isOnEngineCard;
    private UITextCountdown _engineExpiryCountdown = null!;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Row(row =>
        {
            row.IconButton(out editNameButton, "edit", Button);
            row.IconButton(out editColourButton, "paint", Button);
        }, 6).At(0, 0, 2 * Button + 6, Button).GetNode(out _editButtons);
        ui.Add(out research).At(2 * Button + 18, 0, 120, 19);
        ui.Row(week =>
        {
            week.Icon("clock", 16, TextColour.Soft);
            week.Text(out countdownText, "", TextStyles.NameSmall).Grow().ShrinkToFit(11)
                .With(out _engineExpiryCountdown);
        }, 6).At(2 * Button + 18, 21, 120, 19).GetNode(out _engineExpiryRow);
        ui.MainButton(out newCycleButton, Texts.StartNewEngine, "").Fill(2 * Button + 14);
    }

    /// <summary>
    /// Spreads the widget over an engine's card: the remaining times are below the
    /// engine's name, and the buttons are at the bottom, beside the card's own button.
    /// </summary>
    public void LayoutOverEngineCard()
    {
        _isOnEngineCard = true;
        new PlacedElement(research.Node).At(18, 69, 76, 19);
        new PlacedElement(_engineExpiryRow).At(98, 69, 80, 19);
        new PlacedElement(newCycleButton.Node).BottomRight(0, 6, Width, Height);
    }

    /// <summary>Whether the player can begin work on a new week's engine.</summary>
    public bool CanDevelopNewEngine => Node.IsSelfActive && newCycleButton.Node.IsSelfActive;

    /// <summary>The width that the buttons take up at the bottom of the card.</summary>
    public float ButtonsWidth => !Node.IsSelfActive ? 0 : CanDevelopNewEngine ? Width + 8 : 2 * Button + 14;

    protected override void OnCreate()
    {
        editNameButton.Clicked.AddPermanent(OpenEngineNameDialog);
        editColourButton.Clicked.AddPermanent(OpenEngineColourDialog);
        newCycleButton.Clicked.AddPermanent(() => Engines.MarkEngineAsSeen());
    }

    public static void OpenEngineNameDialog() =>
        UIManager.instance.dialogBoxManager.GetDialog<CustomEngineNameDialogBox>()?.Show();

    public static void OpenEngineColourDialog() =>
        UIManager.instance.dialogBoxManager.GetDialog<CustomEngineColourDialogBox>()?.Show();

    /// <param name="engine">Null for an engine that isn't the team's own.</param>
    public void Setup(CustomEngine? engine)
    {
        Node.SetActive(engine != null);
        if (engine == null) return;
        var isNew = CustomEngineRules.IsNewEngine(engine.Data);
        newCycleButton.SetActive(isNew);
        _engineExpiryRow.SetActive(!isNew);
        research.SetActive(!isNew || _isOnEngineCard);
        research.Setup(engine);
        // Put the buttons at the top if the player hasn't begun work on the
        // new engine yet, because the card then shows no drivers there.
        if (_isOnEngineCard && isNew)
            new PlacedElement(_editButtons).Right(10, 10, 2 * Button + 6, Button);
        else if (_isOnEngineCard) new PlacedElement(_editButtons).BottomRight(0, 8, 2 * Button + 6, Button);
        _engineExpiryCountdown.Set(CustomEngineManager.GetEngineExpiryTime(), UITextCountdown.TextUpdateRate.Seconds);
    }
}

/// <summary>
/// Shows how long the research for the team's own engine still takes. If
/// no research is running, shows whether anything is left to research.
/// </summary>
public sealed class UICustomEngineResearchStatus : UIElement
{
    public Icon researchStateIcon;
    public Label buildingTime;
    private UITextCountdown _countdown = null!;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Icon(out researchStateIcon, "research", 16);
        row.Text(out buildingTime, "", TextStyles.NameSmall).Grow().ShrinkToFit(11).With(out _countdown);
    }, 6).Fill();

    public void Setup(CustomEngine engine)
    {
        var hasAvailableUpgrades = Game.instance.customEngineManager.HasAvailableUpgrades();
        var isResearching = engine.Data.Building != null;
        researchStateIcon.Name = isResearching || hasAvailableUpgrades ? "research" : "check";
        researchStateIcon.Color = hasAvailableUpgrades && !isResearching ? Theme.Amber : Theme.Good;
        _countdown.Enabled = isResearching;
        if (engine.Data.Building is { } research)
            _countdown.Set(ServerTime.GetCorrectedLocalTimeOffset(research.EndTime),
                UITextCountdown.TextUpdateRate.Seconds);
        else
            buildingTime.SetLocalisedText(hasAvailableUpgrades ? Texts.ResearchPage : Texts.ProjectDone);
    }
}
