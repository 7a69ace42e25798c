/// <summary>One of the team's engines in detail: which drivers have it, and what each of its modes does.</summary>
public class EngineInfoDialogBox : UIDialogBox
{
    private const int Modes = 6;
    /// <summary>
    /// The card and the row around it share this height, so change them together through this
    /// constant.
    /// </summary>
    private const float Height = 396;

    public UIEngineSelectionWidget engineCard;
    public UIEngineModeEntry[] engineModeSlots;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(800, 0, dialog =>
    {
        dialog.Title(Texts.EngineModes);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Row(row =>
        {
            row.Add(out engineCard).Size(UIEngineSelectionWidget.Width, Height);
            row.Column(list =>
            {
                list.Row(headerRow =>
                {
                    // The space pushes the headings to the right, over the figures. They line up
                    // because this row and UIEngineModeEntry use the same column width and the
                    // same gap of 8.
                    headerRow.Space();
                    // The order must match the labels in UIEngineModeEntry: power, fuel, wear.
                    foreach (var head in (string[])[Texts.ModePower, Texts.Fuel, Texts.ModeWear])
                        headerRow.Text(out _, head, TextStyles.Small, TextColour.Soft, Align.End)
                            .Width(UIEngineModeEntry.ColumnWidth).ShrinkToFit(11);
                }, 8).Height(20);
                // The rows are created once here, and Show fills them again for each engine.
                engineModeSlots = list.AddMany<UIEngineModeEntry>(Modes);
            }, 6).Grow();
        }, 24, Align.Start).Height(Height);
    });

    public void Show(EngineInventoryItem engine)
    {
        // The card is only for display here, so its callback does nothing and its buttons are
        // hidden after Setup.
        engineCard.Setup(engine, "", true, () => { });
        engineCard.ShowCardWithoutButtons();
        // Locked modes are passed on too. IsOpen tells the row whether to show the effects or only
        // the name.
        UIBuilder.Fill(engineModeSlots, EngineLooks.GetModesWithUnlockState(engine.data, engine),
            (slot, mode) => slot.Setup(mode.Mode, mode.IsOpen));
        Open();
    }
}

/// <summary>What a mode does to power, fuel and wear, in one line. A locked mode shows only its name.</summary>
public sealed class UIEngineModeEntry : UIElement
{
    /// <summary>
    /// This is public because the headings in EngineInfoDialogBox need the same width to stay above
    /// the figures.
    /// </summary>
    public const float ColumnWidth = 84;

    public Icon engineModeIcon;
    public Label modeNameText, powerText, fuelBurnRateText, carWearText;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 52;
        ui.Row(row =>
        {
            row.Icon(out engineModeIcon, "engine", 24);
            // The name takes the width that is left, which keeps the three figures at the right
            // edge whatever its length.
            row.Name(out modeNameText).Grow().ShrinkToFit(13);
            row.Text(out powerText, "", TextStyles.NameSmall, alignment: Align.End).Width(ColumnWidth).ShrinkToFit(11);
            row.Text(out fuelBurnRateText, "", TextStyles.NameSmall, alignment: Align.End).Width(ColumnWidth)
                .ShrinkToFit(11);
            row.Text(out carWearText, "", TextStyles.NameSmall, alignment: Align.End).Width(ColumnWidth)
                .ShrinkToFit(11);
        }, 8).Fill();
    }

    public void Setup(EngineMode mode, bool open)
    {
        if (open)
            UIEngineModeIcon.SetupIconLarge(engineModeIcon, mode);
        else
        {
            // The lock replaces the mode's own icon, so the colour must be set here too, or a
            // reused row could keep that of an earlier mode.
            engineModeIcon.Name = "lock";
            engineModeIcon.Color = Theme.SoftTextColour;
        }
        modeNameText.SetLocalisedText(SimLocalisation.GetEningeModeID(mode));
        // The effects are written for a locked mode as well, but the last line of this method
        // hides them.
        UIEngineModeEffects.ShowEffects(mode, powerText, fuelBurnRateText, carWearText);
        modeNameText.Color = UIColors.instance.GetEngineModeColor(mode);
        // This has to run for open modes too, because the row may have shown a locked mode before
        // and its figures would still be hidden.
        GameUtility.SetActive([powerText, fuelBurnRateText, carWearText], open);
    }
}
