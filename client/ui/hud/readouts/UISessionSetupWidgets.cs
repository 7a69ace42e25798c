/// <summary>
/// Meant for the lap time that a car gains from its set-up. Always
/// shows "-", because players can't change the set-up at the track.
/// </summary>
public class UISessionSetupImpactWidget : UISessionInfoWidget
{
    public Label setupTimeText;
    public bool isOn;

    protected override void Layout(UIBuilder ui) => ui.Small(out setupTimeText, "-").Fill();

    public override void SetVisibility(bool show)
    {
        isOn = show;
        base.SetVisibility(show);
    }
}

/// <summary>The stamina of a driver. Always hidden, because drivers don't tire.</summary>
public class UISessionStaminaWidget : UISessionInfoWidget
{
    public UIDriverStaminaWidget staminaWidget;
    public bool isOn;

    protected override void Layout(UIBuilder ui) => ui.Add(out staminaWidget).Fill();

    public override void SetVisibility(bool show)
    {
        isOn = false;
        base.SetVisibility(false);
    }
}

/// <summary>
/// The progress of the crew in sending a car out of its garage. Not used in races, because all cars are already out.
/// </summary>
public class UISessionSendingOutInfoWidget : UISessionInfoWidget
{
    public ValueBar setupProgress;
    public Label timeRemaining;

    protected override void Layout(UIBuilder ui)
    {
        ui.Small(out timeRemaining, "-").AlongTop(20);
        ui.Bar(out setupProgress).AlongBottom(4, 4);
    }
}
