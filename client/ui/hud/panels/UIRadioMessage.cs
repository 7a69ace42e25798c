/// <summary>A word from the pit wall to one car. A press turns the camera to it; unheard it goes after a while.</summary>
public class UIRadioMessage : UIElement
{
    public enum MessageMode { IconVisible, Open, Hidden }

    private const float IconSeconds = 10, OpenSeconds = 15;

    /// <summary>What has been said before the flag is of no use behind it.</summary>
    public bool hideWhenSeenChequeredFlag = true;
    public HeadPicture head;
    public Label messageText;
    public Button openButton, closeButton;
    public Bar[] closeDownFills = new Bar[1];
    private UIDriverPanelManager _panels = null!;
    private MessageMode mMode = MessageMode.Hidden;
    private float mTimer, mTimerTotal = 1;
    private int carID;
    private ICarView? mRacingVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 60;
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        ui.Press(out openButton, message =>
        {
            message.Put("Head", out head).AlongLeft(60);
            message.Body(out messageText, "", Ink.Bone).Fill(74, 7, 44, 6);
            messageText.Vertical = Align.Centre;
        }).Fill();
        ui.IconButton(out closeButton, "close", 32, ButtonKind.Bare).Right(6, 14, 32, 32);
        ui.Bar(out closeDownFills[0], 2).AlongFoot(2, 0, 60);
    }

    public void OnStart(UIDriverPanelManager panels, int car)
    {
        (_panels, carID) = (panels, car);
        openButton.Clicked.Add(OnOpenButton);
        closeButton.Clicked.Add(OnCloseButton);
        SetMode(MessageMode.Hidden);
    }

    /// <summary>A message during another replaces its words, not its time.</summary>
    public void SetupNewMessage(ICarView car, string text)
    {
        (mRacingVehicle, head.Look, head.Team) = (car, car.Portrait, car.TeamColour);
        messageText.Text = text;
        if (mMode != MessageMode.Hidden) return;
        UIGame.Current.PlaySound("radioMessage");
        SetMode(Preferences.GetInt(PreferencesScreen.autoOpenRadioMessagesPreference) == 1 ? MessageMode.Open : MessageMode.IconVisible);
    }

    public void SetMode(MessageMode mode)
    {
        mMode = mode;
        SetActive(mode != MessageMode.Hidden);
        mTimer = mTimerTotal = mode switch { MessageMode.Open => OpenSeconds, MessageMode.IconVisible => IconSeconds, _ => 1 };
        if (mode == MessageMode.Open) _panels.ShowPanel(UIDriverPanelManager.PanelType.RadioMessage, carID);
    }

    public void OnOpenButton() => SetMode(MessageMode.Open);

    public void OnCloseButton()
    {
        SetMode(MessageMode.Hidden);
        _panels.CloseAll();
    }

    protected override void OnFrame()
    {
        mTimer -= Clock.Delta;
        foreach (var fill in closeDownFills) fill.Value = mTimer / mTimerTotal;
        if (hideWhenSeenChequeredFlag && mRacingVehicle?.HasFinished == true || mTimer <= 0)
        {
            if (mMode == MessageMode.Open) OnCloseButton();
            else SetMode(MessageMode.Hidden);
        }
        else if (!RaceDisplay.IsTutorial && Input.UseBack()) OnCloseButton();
    }
}
