/// <summary>
/// A word from a driver to the pit wall. It arrives as one line that goes by itself; a press opens it, turns the camera to
/// the car and leaves it standing longer.
/// </summary>
public class UIRadioMessage : UIElement
{
    public enum MessageMode { IconVisible, Open, Hidden }

    private const float IconSeconds = 10, OpenSeconds = 15, IconHeight = 34, OpenHeight = 64;

    /// <summary>What has been said before the flag is of no use behind it.</summary>
    public bool hideWhenSeenChequeredFlag = true;
    public HeadPicture head;
    public Label messageText;
    public Node messageContainer;
    public Button openButton, closeButton;
    public Bar[] closeDownFills = new Bar[2];
    private Label _line = null!, _speaker = null!;
    private UIDriverPanelManager _panels = null!;
    private MessageMode mMode = MessageMode.Hidden;
    private float mTimer, mTimerTotal = 1;
    private int carID, _stops;
    private ICarView? mRacingVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = IconHeight;
        ui.Press(out openButton, line =>
        {
            line.Row(row =>
            {
                row.Icon("radio", 16, Ink.Soft);
                row.Small(out _line, "", Ink.Bone);
            }, 8).Fill(12, 0, 12, 2);
            line.Bar(out closeDownFills[0], 2).AlongFoot(2);
        }, ButtonKind.Icon).Fill();
        ui.Box(message =>
        {
            message.Put("Head", out head).AlongLeft(64);
            message.Small(out _speaker, "", Ink.Soft).Along(18, 7, 78, 48);
            message.Body(out messageText, "", Ink.Bone).Fill(78, 24, 48, 6).Shrinks(12);
            message.IconButton(out closeButton, "close", 32, ButtonKind.Bare).Right(8, 16, 32, 32);
            message.Bar(out closeDownFills[1], 2).AlongFoot(2, 0, 64);
        }).Fill().On(Surface.Panel).As(out messageContainer);
        _speaker.Plain = true;
    }

    public void OnStart(UIDriverPanelManager panels, int car)
    {
        (_panels, carID) = (panels, car);
        openButton.Clicked.Add(OnOpenButton);
        closeButton.Clicked.Add(OnCloseButton);
        SetMode(MessageMode.Hidden);
    }

    private UIDriverPanel Panel => _panels.radioMessagePanel[carID];

    /// <summary>A message during another replaces its words, not its time.</summary>
    public void SetupNewMessage(ICarView car, string text)
    {
        (mRacingVehicle, head.Look, head.Team) = (car, car.Portrait, car.TeamColour);
        (_speaker.Text, messageText.Text, _line.Text, _stops) = (car.LastName, text, text, car.Stops);
        if (mMode != MessageMode.Hidden) return;
        UIGame.Current.PlaySound("radioMessage");

        // Whoever is choosing something must not lose it to a message.
        var opens = Preferences.GetInt(PreferencesScreen.autoOpenRadioMessagesPreference) == 1 && !_panels.isChoosing;
        SetMode(opens ? MessageMode.Open : MessageMode.IconVisible);
    }

    public void SetMode(MessageMode mode)
    {
        mMode = mode;
        SetActive(mode != MessageMode.Hidden);
        openButton.SetActive(mode != MessageMode.Open);
        messageContainer.SetActive(mode == MessageMode.Open);
        Node.Rect.Height = mode == MessageMode.Open ? OpenHeight : IconHeight;
        mTimer = mTimerTotal = mode switch { MessageMode.Open => OpenSeconds, MessageMode.IconVisible => IconSeconds, _ => 1 };
        if (mode == MessageMode.Open) _panels.ShowPanel(UIDriverPanelManager.PanelType.RadioMessage, carID);
    }

    public void OnOpenButton() => SetMode(MessageMode.Open);

    /// <summary>Another choice may stand in the message's place by now; that one stays.</summary>
    public void OnCloseButton()
    {
        var isOpen = mMode == MessageMode.Open && Panel.isOn;
        SetMode(MessageMode.Hidden);
        if (isOpen) _panels.CloseAll();
    }

    protected override void OnFrame()
    {
        mTimer -= Clock.Delta;
        foreach (var fill in closeDownFills) fill.Value = mTimer / mTimerTotal;
        if (IsOutdated() || mTimer <= 0 || mMode == MessageMode.Open && !Panel.isOn || !RaceDisplay.IsTutorial && Input.UseBack()) OnCloseButton();
    }

    /// <summary>Most of what a driver asks for is done at the next stop.</summary>
    private bool IsOutdated() => mRacingVehicle is { } car && (car.Stops != _stops || hideWhenSeenChequeredFlag && car.HasFinished);
}
