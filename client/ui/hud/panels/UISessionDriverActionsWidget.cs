/// <summary>Calls the car in, or lets it stay out after all.</summary>
public class UISessionDriverActionsWidget : UIElement
{
    /// <summary>From here on the stop is the thing to do, and its button amber.</summary>
    private const float wornTyres = .25f;

    public Button pitStrategyButton, cancelButton;
    public Label strategyButtonLabel;
    public UITyreIcon cancelButtonTyreIcon;
    public Icon cancelButtonRepairIcon;
    private ButtonFace _pitFace = null!;
    private Icon _pitSign = null!;
    private UISessionDriverWidget mDriverWidget = null!;
    private UIPitOptionsWidget mPitWidget = null!;
    private ICarView? mVehicle;
    private bool? _urgent;

    protected override void Layout(Ui ui)
    {
        ui.Order(out pitStrategyButton, Texts.Pit, "pit").Fill().Label(out strategyButtonLabel).Icon(out _pitSign).Part(out _pitFace);
        ui.Order(out cancelButton, Texts.CancelStop, "close").Fill().Hidden();
        var plan = new Ui(cancelButton.Node);
        plan.Add(out cancelButtonTyreIcon).At(8, 4, 18, 18);
        plan.Icon(out cancelButtonRepairIcon, "spanner", 14, Ink.Soft).Right(8, 6, 14, 14);
    }

    public void OnStart(UISessionDriverWidget owner, UIPitOptionsWidget pitWidget)
    {
        (mDriverWidget, mPitWidget) = (owner, pitWidget);
        pitStrategyButton.Clicked.Add(OnPitButton);
        cancelButton.Clicked.Add(OnCancelButton);
    }

    /// <summary>Races without stops have no button for them.</summary>
    public void SetVehicle(ICarView car)
    {
        mVehicle = car;
        SetActive(RaceDisplay.Race?.Rules.IsRuleActive(VLTShared.RaceRules.RuleType.Pitting) != false);
    }

    protected override void OnFrame()
    {
        if (mVehicle is not { } car || RaceDisplay.Race is not { } race) return;
        var running = race.Flag != VLTShared.SessionManager.Flag.None && !car.HasFinished && !car.IsOut;
        cancelButton.SetActive(running && car.IsGoingToPit);
        cancelButton.Interactable = car.Orders?.CanCancelPit == true;
        pitStrategyButton.SetActive(!cancelButton.Node.ActiveSelf);
        pitStrategyButton.Interactable = running && !mPitWidget.IsOpen && !car.IsInPitLane && !car.IsPenalised;
        if (cancelButton.Node.ActiveSelf)
        {
            cancelButtonTyreIcon.SetActive(car.Orders?.OrderedTyres != null);
            if (car.Orders?.OrderedTyres is { } compound) cancelButtonTyreIcon.SetTyre(compound);
            cancelButtonRepairIcon.SetActive(car.Orders?.OrderedRepair == true);
        }
        ShowUrgency(car.TyreCondition < wornTyres && race.LapCount - car.Lap > 1 && race.Flag != VLTShared.SessionManager.Flag.Chequered);
    }

    private void ShowUrgency(bool urgent)
    {
        if (urgent == _urgent) return;
        _urgent = urgent;
        _pitFace.Kind = urgent ? ButtonKind.Main : ButtonKind.Normal;
        var ink = urgent ? Theme.OnAmber : Theme.Bone;
        _pitFace.Writes(strategyButtonLabel, ink);
        _pitFace.Writes(_pitSign, ink);
    }

    public void OnPitButton()
    {
        if (mVehicle == null) return;
        mPitWidget.Show(mVehicle);
        pitStrategyButton.Interactable = false;
    }

    private void OnCancelButton()
    {
        if (mVehicle is { IsPenalised: false }) mVehicle.Orders?.CancelPit();
    }
}
