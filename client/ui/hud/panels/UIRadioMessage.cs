/// <summary>
/// A radio message from the pit wall about a car. At first, only the speaker's face and
/// the subject are shown; a press on them opens the text. Both disappear by themselves.
/// </summary>
public class UIRadioMessage : UIElement
{
    public enum MessageMode { IconVisible, Open, Hidden }

    private const float IconVisibleSeconds = 10, MessageVisibleSeconds = 15, Height = 62, IconWidth = 64;

    /// <summary>Whether the message disappears when the car has finished, because it is of no use any more.</summary>
    public bool hideWhenSeenChequeredFlag = true;

    /// <summary>The name of the icon beside the speaker's face. The icon shows what the message is about.</summary>
    public string iconName = "radio";
    public HeadPortrait head;
    public Label messageText, topicLabel;
    public Node messageContainer;
    public Button openButton, closeButton;
    public ValueBar[] closeDownFills = new ValueBar[1];
    private SlantedBackground mIconBackground = null!;
    private Icon mIcon = null!;
    private Graphic mHighlightFrame = null!;
    private Node mMessageTopicNode = null!;
    private Animator mAnimator = null!;
    private LayoutElement mWidth = null!;
    private UIDriverPanelManager mPanelManager = null!;
    private UIRadioMessage[] mOtherMessages = [];
    private MessageMode mMode = MessageMode.Hidden;
    private float mTimer, mTimerTotal = 1;
    private bool mIsCallToPits;

    /// <summary>
    /// Whether the message is a call to the pits that the car can still follow
    /// on this lap. It disappears when the car has passed the pit entry.
    /// </summary>
    private bool mExpiresAtPitEntry;

    /// <summary>
    /// Whether the car was already out of the race when this message came.
    /// If it wasn't, the message disappears as soon as the car drops out.
    /// </summary>
    private bool mIsAboutRetiredCar;
    private int carID;
    private ICarView? mRacingVehicle;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(IconWidth, Height);
        mWidth = ui.Node.GetOrAdd<LayoutElement>();
        ui.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        mAnimator = ui.Node.Add<Animator>();
        mAnimator.Add("Call", CommonNodeAnimations.Pop);
        ui.Put("Head", out head).AlongLeft(IconWidth);
        ui.Box(message =>
        {
            message.Body(out messageText, "", TextColour.Bone).Fill(IconWidth + 12, 3, 46, 5).ShrinkToFit(11);
            message.IconButton(out closeButton, "close", 32, ButtonKind.Borderless).Right(8, 15, 32, 32);
        }).Fill().GetNode(out messageContainer).Hidden();
        ui.Put<Graphic>("Subject", out var field).BottomLeft(0, 3, IconWidth, 17).GetNode(out mMessageTopicNode);
        field.CatchesTouches = false;
        field.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.DarkerNavy.Alpha(.85f));
        new UIBuilder(mMessageTopicNode).Text(out topicLabel, "", TextStyles.NameSmall, alignment: Align.Centre)
            .Fill(3, 0, 3).ShrinkToFit(10);
        ui.Put("Sign", out mIconBackground).At(5, 4, 24, 20);
        ui.Icon(out mIcon, "radio", 14).At(9, 7, 14, 14);
        ui.Bar(out closeDownFills[0], 3).AlongBottom(3);
        ui.Put("Frame", out mHighlightFrame).Fill();
        mHighlightFrame.CatchesTouches = false;
        mHighlightFrame.Painter =
            static (canvas, rect) => canvas.Outline(rect, Theme.Amber, 3, Theme.PanelCornerRadius);
        var pulseAnimator = mHighlightFrame.Node.Add<Animator>();
        pulseAnimator.Add("Pulse", CommonNodeAnimations.Pulse);
        pulseAnimator.DefaultState = "Pulse";
        ui.ClickableBox(out openButton, _ => { }, ButtonKind.Borderless).Fill();
        messageText.Wrap = true;
        messageText.Vertical = Align.Centre;
    }

    /// <param name="otherMessages">The other messages of the same car, of which only one is open at a time.</param>
    public void OnStart(UIDriverPanelManager panels, int car, UIRadioMessage[] otherMessages)
    {
        mPanelManager = panels;
        carID = car;
        mOtherMessages = otherMessages;
        openButton.Clicked.Add(OnOpenButton);
        closeButton.Clicked.Add(OnCloseButton);
        SetMode(MessageMode.Hidden);
    }

    private UIDriverPanel Panel => mPanelManager.radioMessagePanel[carID];

    /// <summary>
    /// Shows a message. If the previous one is still on screen, replaces its text, but doesn't extend its time,
    /// unless the new one has to open because it replies to an order.
    /// </summary>
    /// <param name="subject">The text key of the message's subject, such as "Fuel".</param>
    /// <param name="isCallToPits">
    /// Whether this is a call to the pits, which is highlighted, so that the player doesn't miss it among the other
    /// messages.
    /// </param>
    /// <param name="isReplyToOrder">
    /// Whether this is the pit wall's reply to an order that the player has just given. It opens at once.
    /// </param>
    public void SetupNewMessage(ICarView car, string text, string subject, bool isCallToPits = false,
        bool isReplyToOrder = false)
    {
        topicLabel.SetLocalisedText(subject);
        mRacingVehicle = car;
        head.Look = car.DriverOrderReceiver?.Engineer ?? car.Portrait;
        head.Team = car.TeamColour;
        messageText.Text = text;
        mHighlightFrame.SetActive(mIsCallToPits = isCallToPits);
        mExpiresAtPitEntry = isCallToPits && car.DriverOrderReceiver?.HasPassedPitEntry == false;
        mIsAboutRetiredCar = car.IsOutOfRace;
        mIcon.Name = isCallToPits ? "pit" : iconName;
        (mIconBackground.Color, mIcon.Color) =
            isCallToPits ? (Theme.Amber, Theme.TextOnAmber) : (Theme.DarkerNavy, Theme.Bone);
        if (mMode == MessageMode.Open || (mMode == MessageMode.IconVisible && !isReplyToOrder)) return;
        AudioManager.instance.radioMessage.Play();

        // A message mustn't close a panel in which the player is choosing
        // something, nor move the camera away from the car that he is watching.
        var shouldOpenAtOnce =
            (isReplyToOrder || PreferencesScreen.autoOpenRadioMessagesPreference.Value)
            && !(isCallToPits ? mPanelManager.isPlayerDeciding : mPanelManager.isAnyClosablePanelOpen);
        if (shouldOpenAtOnce) Panel.focusCamera = false;
        SetMode(shouldOpenAtOnce ? MessageMode.Open : MessageMode.IconVisible);
        mAnimator.Play("Call");
    }

    public void SetMode(MessageMode mode)
    {
        mMode = mode;
        SetActive(mode != MessageMode.Hidden);
        openButton.SetActive(mode != MessageMode.Open);
        messageContainer.SetActive(mode == MessageMode.Open);
        mMessageTopicNode.SetActive(mode != MessageMode.Open);
        mWidth.FlexibleWidth = mode == MessageMode.Open ? 1 : 0;
        mTimer = mTimerTotal = mode switch
        {
            MessageMode.Open => MessageVisibleSeconds, MessageMode.IconVisible => IconVisibleSeconds, _ => 1
        };
        if (mode != MessageMode.Open) return;
        foreach (var other in mOtherMessages)
            if (other != this && other.mMode == MessageMode.Open)
                other.SetMode(MessageMode.Hidden);
        mPanelManager.ShowPanel(UIDriverPanelManager.PanelType.RadioMessage, carID);
    }

    public bool isShown => mMode != MessageMode.Hidden;

    /// <summary>
    /// Whether to hide the message while the player plans a pit stop, and to show it
    /// again after that. Only true while the message is just an icon. A message that has
    /// been opened, or a call to the pits, closes for good when the planning begins.
    /// </summary>
    public bool canHideDuringPitPlanning => mMode == MessageMode.IconVisible && !mIsCallToPits;

    public void OnOpenButton()
    {
        Panel.focusCamera = true;
        SetMode(MessageMode.Open);
    }

    /// <summary>Hides the message. If another panel has replaced it in the meantime, that panel stays open.</summary>
    public void OnCloseButton()
    {
        var isOpen = mMode == MessageMode.Open && Panel.isOn;
        SetMode(MessageMode.Hidden);
        if (isOpen) mPanelManager.CloseAll();
    }

    protected override void OnFrame()
    {
        mTimer -= RaceHudUtility.UnpausedDeltaTime;
        foreach (var fill in closeDownFills) fill.Value = mTimer / mTimerTotal;
        var isObsolete = (hideWhenSeenChequeredFlag && mRacingVehicle is { HasFinished: true })
            || (!mIsAboutRetiredCar && mRacingVehicle is { IsOutOfRace: true })
            || (mIsCallToPits && (mRacingVehicle is { IsGoingToPit: true }
                || mPanelManager.pitSelectionPanel[carID].isOn
                || RaceHudUtility.Race is { Flag: RaceFlag.Chequered }))
            || (mExpiresAtPitEntry && mRacingVehicle is { } calledCar
                && (calledCar.DriverOrderReceiver!.HasPassedPitEntry || IsPitCallOutdated(calledCar)));
        var isReplacedByAnotherPanel = mMode == MessageMode.Open && !Panel.isOn;
        if (isReplacedByAnotherPanel && mIsCallToPits && !isObsolete)
            SetMode(MessageMode.IconVisible);
        else if (isObsolete || mTimer <= 0 || isReplacedByAnotherPanel) OnCloseButton();
    }

    /// <summary>
    /// Whether the call to the pits is out of date, because the other car
    /// was called in meanwhile and it isn't worth queueing behind it.
    /// </summary>
    private static bool IsPitCallOutdated(ICarView car) =>
        RaceHudUtility.Race is { } race && PitForecast.GetSecondsWaitingForCrew(race, car) > 0
        && race.PitAdvisor.GetAdvice(car).ShouldPostponeStop;
}
