/*
 * Shows one worn part and offers its performance and its reliability as two repair choices. Show
 * stores the part and a callback, fills the labels and both UIRepairChoice boxes, and then opens
 * the dialog. A press on a box goes through ChooseStat, which records the chosen stat for the
 * engineer, hides the dialog and runs the callback. The stored part and callback last only until
 * the dialog is deactivated, so Show must supply them for each opening.
 */
using Career;

/// <summary>One part in detail. The player chooses which of its two stats the engineer repairs.</summary>
public class PartDecayDialogBox : UIDialogBox
{
    public CarPartView wornPart;
    public Label partName, maxPerformance;
    public UIEngineer engineer;
    public UIRepairChoice performanceButton, reliabilityButton;
    private Part? mPart;
    private Action? mOnPartImproved;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Picture(stage => stage.Add(out wornPart).Fill(0, 8), 220);
        wornPart.Yaw = 40;
        wornPart.ModelSwingDegrees = 14;
        dialog.Content.Space(172);
        dialog.Title(out partName);
        dialog.Content.TextLine(out maxPerformance);
        engineer = dialog.Content.Node.Add<UIEngineer>();
        engineer.LayoutSummary(dialog.Content);
        dialog.Content.Row(choicesRow =>
        {
            choicesRow.Add(out performanceButton).Grow();
            choicesRow.Add(out reliabilityButton).Grow();
        }, 16, hasFullHeightChildren: true).Height(96);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        // The handlers are attached once, at creation, and read mPart when pressed, so Show need
        // not attach them again for another part.
        performanceButton.button.Clicked.AddPermanent(() => ChooseStat(CarStat.Performance));
        reliabilityButton.button.Clicked.AddPermanent(() => ChooseStat(CarStat.Reliability));
    }

    public void Show(Part part, int driver_index, Action on_part_improved)
    {
        mPart = part;
        mOnPartImproved = on_part_improved;
        wornPart.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(part.partType), part.level);
        // Driver index 0 gives the name of car 1; any other index gives that of car 2.
        partName.Text =
            $"{Localisation.Localise(CarPartInfo.NameOf(part.partType))} · {Localisation.Localise(driver_index == 0 ? Texts.Car1 : Texts.Car2)}";
        maxPerformance.SetLocalisedText(Texts.MaximumPerformance, part.maxPerformance);
        engineer.SetupLeadEngineer();
        // The value shown leaves out the engineer's contribution, while the gain beside it is what
        // his repair would add.
        performanceButton.Setup("speed", Texts.Performance, $"{part.GetValueWithoutEngineer(CarStat.Performance)}",
            UIRepairablePartStat.GetRepairGain(part, CarStat.Performance), part.performanceDamage, "");
        reliabilityButton.Setup("spanner", Texts.Reliability, $"{part.GetValueWithoutEngineer(CarStat.Reliability)}%",
            UIRepairablePartStat.GetRepairGain(part, CarStat.Reliability), part.reliabilityDamage, "%");
        Open();
    }

    private void ChooseStat(CarStat stat)
    {
        // Without a stored part, a press does nothing.
        if (mPart is not { } part) return;
        // The callback is copied first because hiding the dialog can lead to OnDeactivate, which
        // clears the field.
        var onPartImproved = mOnPartImproved;
        Game.instance.partsManager.carParts.SetEngineerImprovedPart(part, stat);
        Hide();
        onPartImproved?.Invoke();
    }

    protected override void OnDeactivate()
    {
        mPart = null;
        mOnPartImproved = null;
    }
}

/// <summary>
/// One stat of a part: its value, what it lost in the race, and what a repair would add. A press chooses it for repair.
/// </summary>
public sealed class UIRepairChoice : UIElement
{
    public Button button;
    public Icon statIcon;
    public Label statName, loss, value, repairGainLabel;

    protected override void Layout(UIBuilder ui) => ui.ClickableBox(out button, press => press.Column(column =>
    {
        column.Row(nameRow =>
        {
            nameRow.Icon(out statIcon, "speed", 18, TextColour.Soft);
            nameRow.TextLine(out statName).Grow().ShrinkToFit(14);
            nameRow.Name(out loss);
            loss.Color = Theme.PaleRed;
        }, 8).Height(24);
        column.Row(valueRow =>
        {
            valueRow.Title(out value).Grow();
            valueRow.Text(out repairGainLabel, "", TextStyles.Title, TextColour.Good, Align.End);
        }, 8).Height(44);
    }, 2, Align.Centre).Fill(18, 8, 18, 8), ButtonKind.Normal).Fill();

    /// <summary>
    /// The unit is appended to the gain and the loss only; the caller must already have put it into
    /// the text for the current value.
    /// </summary>
    public void Setup(string icon, string name, string now, int repairGain, int damage, string unit)
    {
        statIcon.Name = icon;
        statName.SetLocalisedText(name);
        value.Text = now;
        repairGainLabel.Text = repairGain > 0 ? $"+{repairGain}{unit}" : "";
        // Math.Abs gives one minus sign whichever sign the damage has: 7 and -7 both read -7. Zero
        // damage leaves the label empty.
        loss.Text = damage != 0 ? $"-{Math.Abs(damage)}{unit}" : "";
        // A stat that a repair would not raise cannot be chosen, so ChooseStat is not reached for
        // it by a press.
        button.Interactable = repairGain > 0;
    }
}
