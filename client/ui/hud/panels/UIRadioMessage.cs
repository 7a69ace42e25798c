/// <summary>
/// A word from the pit wall to a car, with the face of who says it. It goes by itself; a press turns the camera to the car
/// and leaves it standing longer.
/// </summary>
public class UIRadioMessage : UIElement
{
    public enum MessageMode { IconVisible, Open, Hidden }

    private const float IconSeconds = 10, OpenSeconds = 15, Height = 62;

    /// <summary>What has been said before the flag is of no use behind it.</summary>
    public bool hideWhenSeenChequeredFlag = true;
    public HeadPicture head;
    public Label messageText;
    public Node messageContainer;
    public Button openButton, closeButton;
    public Bar[] closeDownFills = new Bar[1];
    private UIDriverPanelManager mPanels = null!;
    private MessageMode mMode = MessageMode.Hidden;
    private float mTimer, mTimerTotal = 1, mCondition;
    private int carID, mStops;
    private bool mAsksForStop;
    private ICarView? mRacingVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = Height;
        ui.Box(message =>
        {
            message.Put("Head", out head).AlongLeft(60);
            message.Body(out messageText, "", Ink.Bone).Fill(74, 3, 46, 5).Shrinks(11);
            message.Bar(out closeDownFills[0], 2).AlongFoot(2, 0, 60);
            message.Press(out openButton, _ => { }, ButtonKind.Bare).Fill();
            message.IconButton(out closeButton, "close", 32, ButtonKind.Bare).Right(8, 15, 32, 32);
        }).Fill().On(Surface.Panel).As(out messageContainer);
        (messageText.Wrap, messageText.Vertical) = (true, Align.Centre);
    }

    public void OnStart(UIDriverPanelManager panels, int car)
    {
        (mPanels, carID) = (panels, car);
        openButton.Clicked.Add(OnOpenButton);
        closeButton.Clicked.Add(OnCloseButton);
        SetMode(MessageMode.Hidden);
    }

    private UIDriverPanel Panel => mPanels.radioMessagePanel[carID];

    /// <summary>A message during another replaces its words, not its time.</summary>
    public void SetupNewMessage(ICarView car, string text, bool asksForStop = false)
    {
        mAsksForStop = asksForStop;
        (mRacingVehicle, head.Look, head.Team) = (car, car.Orders?.Engineer ?? car.Portrait, car.TeamColour);
        (messageText.Text, mStops, mCondition) = (text, car.Stops, car.TyreCondition);
        if (mMode != MessageMode.Hidden) return;
        UIGame.Current.PlaySound("radioMessage");

        // Whoever is choosing something must not lose it to a message.
        var opens = Preferences.GetInt(PreferencesScreen.autoOpenRadioMessagesPreference) == 1 && !mPanels.isChoosing;
        SetMode(opens ? MessageMode.Open : MessageMode.IconVisible);
    }

    public void SetMode(MessageMode mode)
    {
        mMode = mode;
        SetActive(mode != MessageMode.Hidden);
        openButton.SetActive(mode != MessageMode.Open);
        mTimer = mTimerTotal = mode switch { MessageMode.Open => OpenSeconds, MessageMode.IconVisible => IconSeconds, _ => 1 };
        if (mode == MessageMode.Open) mPanels.ShowPanel(UIDriverPanelManager.PanelType.RadioMessage, carID);
    }

    public bool isShown => mMode != MessageMode.Hidden;

    public void OnOpenButton() => SetMode(MessageMode.Open);

    /// <summary>Another choice may stand in the message's place by now; that one stays.</summary>
    public void OnCloseButton()
    {
        var isOpen = mMode == MessageMode.Open && Panel.isOn;
        SetMode(MessageMode.Hidden);
        if (isOpen) mPanels.CloseAll();
    }

    protected override void OnFrame()
    {
        mTimer -= Clock.Delta;
        foreach (var fill in closeDownFills) fill.Value = mTimer / mTimerTotal;
        if (IsOutdated() || mTimer <= 0 || mMode == MessageMode.Open && !Panel.isOn) OnCloseButton();
    }

    /// <summary>
    /// Most of what there is to ask for is done at the next stop: with the crew at work it is too late to ask. Where the stop is being chosen,
    /// the panel knows what it costs by now.
    /// </summary>
    private bool IsOutdated() => mRacingVehicle is { } car && (car.IsServed || mAsksForStop && (car.IsGoingToPit || mPanels.pitSelectionPanel[carID].isOn) || car.Stops != mStops || car.TyreCondition > mCondition + .1f || hideWhenSeenChequeredFlag && car.HasFinished);
}
