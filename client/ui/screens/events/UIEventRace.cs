/*
 * Draws the card of the current event and keeps it up to date. Setup reads the event manager,
 * hides the card if there is no event, and otherwise chooses between the looks for a running or
 * finished event, one still to come and a disabled one. OnFrame refreshes the times and calls
 * Setup again when the manager returns other event data than Setup last drew. The feature lines
 * are made once in Layout and then refilled or hidden.
 */
using Career;

/// <summary>
/// The button that opens the page of the current event. Shows the time until the event's next race or its end.
/// </summary>
public class UIEventRace : RaceKindCard
{
    /// <summary>
    /// Layout makes this many lines, and Setup fills no more: of six features, the first four are
    /// shown.
    /// </summary>
    private const int MaxRuleAndPrizeTexts = 4;

    public Node runningEventNode, noEventNode, startTimeContainer, endTimeContainer;
    public Label endTime, startTime, description;
    public Icon logo;
    public UIEventFeatureEntry[] ruleAndPrizeTexts;
    /// <summary>
    /// What Setup last drew, kept so that OnFrame can notice a change.
    /// </summary>
    private EventData? _shownEvent;

    private static EventManager EventsManager => Game.instance.eventManager;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        ui.Row(running =>
        {
            running.Row(end =>
            {
                end.Small(Texts.EndsIn);
                end.Name(out endTime);
            }).GetNode(out endTimeContainer);
        }).AlongTop(40, 14, 24, 24).GetNode(out runningEventNode);
        ui.Row(countdown =>
        {
            countdown.Icon("clock", 16, TextColour.Soft);
            countdown.Small(Texts.StartsIn);
            countdown.Name(out startTime);
        }).AlongTop(40, 14, 24, 24).GetNode(out startTimeContainer);
        ui.TextLine(Texts.NoEvent).AlongTop(40, 14, 24, 24).GetNode(out noEventNode);
        ui.Icon(out logo, "", 32).BottomLeft(24, 108, 32, 32);
        // The name and the circuit are inherited, so base.Layout has to run before they are moved
        // here.
        name.Node.Rect.PlaceAlongBottom(44, 102, 64, 24);
        ui.Column(descriptionColumn =>
        {
            descriptionColumn.Body(out description, "", TextColour.Bone);
            description.Style = TextStyles.Small;
            ruleAndPrizeTexts = descriptionColumn.AddMany<UIEventFeatureEntry>(MaxRuleAndPrizeTexts);
        }, 0, Align.End).AlongBottom(160, 240, 24, 24);
        new PlacedElement(circuit.Node).Fill(72, 56, 72, 396);
    }

    protected override void OnCreate() =>
        button.Clicked.AddPermanent(static () => UIManager.instance.ChangeScreen(UIScreenType.EventsScreen));

    public void Setup()
    {
        var data = _shownEvent = EventsManager.GetEventData();
        // Null data fails this pattern too, so it hides the card just as the state None does.
        var hasEvent = data is { state: not EventData.State.None };
        SetActive(hasEvent);
        if (!hasEvent) return;
        // A finished event keeps the look of a running one, with its description and features.
        // Only the flag passed to the inherited Setup below tells the two apart.
        var running = data!.state is EventData.State.Running or EventData.State.Finished;
        var eventDetails = EventsManager.GetEventLocalData();
        logo.Name = eventDetails?.logo is { Length: > 0 } iconName ? iconName : "star";
        Setup(logo.Name, eventDetails?.eventName ?? Texts.Event, Texts.Event, EventsManager.GetCircuit(),
            data.state == EventData.State.Running, ChampionshipTexts.GetRaceWinnerPrize(GameModes.Event));
        description.SetLocalisedText(running ? eventDetails?.description_LocID ?? "" : "");
        runningEventNode.SetActive(running);
        noEventNode.SetActive(data.state == EventData.State.Disabled);
        // Reads back the node set just above, so this line must come after it. The countdown is
        // left out once no time remains.
        startTimeContainer.SetActive(!running && !noEventNode.IsSelfActive
            && EventsManager.GetEventStartTimeSpan() > TimeSpan.Zero);
        for (var i = 0; i < ruleAndPrizeTexts.Length; i++)
        {
            var feature = running ? eventDetails?.features_LocID.ElementAtOrDefault(i) : null;
            ruleAndPrizeTexts[i].SetActive(!string.IsNullOrEmpty(feature));
            ruleAndPrizeTexts[i].Setup(feature ?? "");
        }
    }

    /// <summary>
    /// Null means that there is no next race to wait for, so the card counts down to the end of the
    /// event instead.
    /// </summary>
    protected override (string For, TimeSpan Left) Countdown =>
        EventsManager.GetTimeToNextRace() is { } left
            ? (Texts.StartsIn, left)
            : (Texts.EndsIn, EventsManager.GetEventEndTimeSpan());

    protected override void OnFrame()
    {
        base.OnFrame();
        if (!Game.IsActive()) return;
        // Updates the button when a new day begins, because each day of the event has another circuit.
        if (EventsManager.GetEventData() != _shownEvent) Setup();
        // This container lies inside runningEventNode, so making it active doesn't show it while
        // that node is hidden.
        endTimeContainer.SetActive(EventsManager.GetEventEndTimeSpan() > TimeSpan.Zero);
        if (endTimeContainer.IsSelfActive) GameUtility.FormatTimeSpan(EventsManager.GetEventEndTimeSpan(), endTime);
        if (startTimeContainer.IsSelfActive)
            GameUtility.FormatTimeSpan(EventsManager.GetEventStartTimeSpan(), startTime);
    }
}

/// <summary>One special feature of an event.</summary>
public class UIEventFeatureEntry : UIElement
{
    public Label label;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 26;
        // Centres the icon in the row: 5 above, 16 for the icon and 5 below make the height of 26.
        ui.Icon("check", 16, TextColour.Good).At(0, 5, 16, 16);
        ui.Text(out label, "", TextStyles.NameSmall).Fill(26).ShrinkToFit(12);
    }

    public void Setup(string key) => label.SetLocalisedText(key);
}
