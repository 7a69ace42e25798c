using Career;

/// <summary>One part in detail. The player chooses which of its two stats the engineer repairs.</summary>
public class PartDecayDialogBox : UIDialogBox
{
    public MachineStage wornPart;
    public Label partName, maxPerformance;
    public UIEngineer engineer;
    public UIRepairChoice performanceButton, reliabilityButton;
    private Part? mPart;
    private Action? mOnPartImproved;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Picture(stage => stage.Add(out wornPart).Fill(0, 8), 220);
        (wornPart.Yaw, wornPart.Swing) = (40, 14);
        dialog.Content.Space(172);
        dialog.Title(out partName);
        dialog.Content.TextLine(out maxPerformance);
        engineer = dialog.Content.Node.Add<UIEngineer>();
        engineer.Lay(dialog.Content);
        dialog.Content.Row(choices =>
        {
            choices.Add(out performanceButton).Grow();
            choices.Add(out reliabilityButton).Grow();
        }, 16, stretch: true).Tall(96);
        dialog.Close(out var close);
        backButtons = [close];
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        performanceButton.button.Clicked.AddPermanent(() => Choose(CarStat.Performance));
        reliabilityButton.button.Clicked.AddPermanent(() => Choose(CarStat.Reliability));
    }

    public void Show(Part part, int driver_index, Action on_part_improved)
    {
        (mPart, mOnPartImproved) = (part, on_part_improved);
        wornPart.ShowOwn(Workshop.PictureOf(part.partType), part.level);
        partName.Text = $"{Localisation.Localise(Workshop.NameOf(part.partType))} · {Localisation.Localise(driver_index == 0 ? Texts.Car1 : Texts.Car2)}";
        maxPerformance.SetLocalisedText(Texts.MaximumPerformance, part.maxPerformance);
        engineer.SetupLeadEngineer();
        performanceButton.Setup("speed", Texts.Performance, $"{part.Unimproved(CarStat.Performance)}", UIWornStat.GainOf(part, CarStat.Performance), part.performanceDamage, "");
        reliabilityButton.Setup("spanner", Texts.Reliability, $"{part.Unimproved(CarStat.Reliability)}%", UIWornStat.GainOf(part, CarStat.Reliability), part.reliabilityDamage, "%");
        Open();
    }

    private void Choose(CarStat stat)
    {
        if (mPart is not { } part) return;
        var changed = mOnPartImproved;
        Game.instance.partsManager.carParts.SetEngineerImprovedPart(part, stat);
        Hide();
        changed?.Invoke();
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }

    protected override void OnDeactivate() => (mPart, mOnPartImproved) = (null, null);
}

/// <summary>One stat of a part: its value, what it lost in the race, and what a repair would add. A press chooses it for repair.</summary>
public sealed class UIRepairChoice : UIElement
{
    public Button button;
    public Icon sign;
    public Label figure, loss, value, gain;

    protected override void Layout(Ui ui) => ui.ClickableBox(out button, press => press.Column(column =>
    {
        column.Row(what =>
        {
            what.Icon(out sign, "speed", 18, TextColour.Soft);
            what.TextLine(out figure).Grow().ShrinkToFit(14);
            what.Name(out loss);
            loss.Color = Theme.PaleBad;
        }, 8).Tall(24);
        column.Row(figures =>
        {
            figures.Title(out value).Grow();
            figures.Text(out gain, "", TextStyles.Title, TextColour.Good, Align.End);
        }, 8).Tall(44);
    }, 2, Align.Centre).Fill(18, 8, 18, 8), ButtonKind.Normal).Fill();

    public void Setup(string icon, string name, string now, int adds, int damage, string unit)
    {
        sign.Name = icon;
        figure.SetLocalisedText(name);
        (value.Text, gain.Text) = (now, adds > 0 ? $"+{adds}{unit}" : "");
        loss.Text = damage != 0 ? $"-{Math.Abs(damage)}{unit}" : "";
        button.Interactable = adds > 0;
    }
}
