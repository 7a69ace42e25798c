/// <summary>What a set-up is worth on a lap. Cars come to their races set up, so it has nothing to show.</summary>
public class UISessionSetupImpactWidget : UISessionInfoWidget
{
    public Label setupTimeText;
    public bool isOn;

    protected override void Layout(Ui ui) => ui.Small(out setupTimeText, "-").Fill();

    public override void SetVisibility(bool show)
    {
        isOn = show;
        base.SetVisibility(show);
    }
}

/// <summary>How fresh a driver is. Drivers don't tire, so it stays hidden.</summary>
public class UISessionStaminaWidget : UISessionInfoWidget
{
    public UIDriverStaminaWidget staminaWidget;
    public bool isOn;

    protected override void Layout(Ui ui) => ui.Add(out staminaWidget).Fill();

    public override void SetVisibility(bool show)
    {
        isOn = false;
        base.SetVisibility(false);
    }
}

/// <summary>How far the crew is with a car that is about to go out. In a race they are all out already.</summary>
public class UISessionSendingOutInfoWidget : UISessionInfoWidget
{
    public Bar setupProgress;
    public Label timeRemaining;

    protected override void Layout(Ui ui)
    {
        ui.Small(out timeRemaining, "-").AlongTop(20);
        ui.Bar(out setupProgress).AlongBottom(4, 4);
    }
}
