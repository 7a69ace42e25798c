/// <summary>Lists the traits or modes that have been researched and fit into a slot of the team's own engine.</summary>
public class CustomEngineSwapDialogBox : UIDialogBox
{
    /// <summary>
    /// Modes_Low fills and saves its slot just as Modes does, and only adds the text in
    /// lowModeText.
    /// </summary>
    public enum Mode { Traits, Modes, Modes_Low }

    private const int Max = 6;

    public Label title, lowModeText, nothingToChooseText;
    public UIEngineTraitOrModeChoice[] choices;
    private Mode mMode;
    /// <summary>
    /// An mSelectedId of -1 means that nothing is chosen yet. Ids from 0 up count as a choice.
    /// </summary>
    private int mIndex, mCarIndex, mSelectedId = -1;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out lowModeText, Texts.FirstModeSaves);
        dialog.Body(out nothingToChooseText, Texts.NothingToSwap);
        dialog.Content.Column(rows => choices = rows.AddMany<UIEngineTraitOrModeChoice>(Max), 8).FitToContent();
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Choose).GetFirstButton();
        });
    });

    /// <param name="slot">The index of the slot to fill.</param>
    public void Show(int slot, int car, Mode mode)
    {
        mIndex = slot;
        mCarIndex = car;
        mMode = mode;
        // The dialog is reused, so a choice from the last visit must be dropped, or it could be
        // fitted into the new slot.
        mSelectedId = -1;
        // Traits and modes are both handled as plain numbers from here on, so that the same rows
        // and the same callback serve both. The car matters only for modes.
        int[] open =
            [.. mode == Mode.Traits ? Engines.GetTraitsToInstall() : Engines.GetSelectableEngineModes(car, slot)];
        title.SetLocalisedText(mode == Mode.Traits ? Texts.ChooseTraits : Texts.ChooseModes);
        lowModeText.SetActive(mode == Mode.Modes_Low);
        nothingToChooseText.SetActive(open.Length == 0);
        for (var i = 0; i < choices.Length; i++)
        {
            // With 2 open ids, rows 0 and 1 are shown and filled, and rows 2 to 5 are hidden.
            choices[i].SetActive(i < open.Length);
            if (i >= open.Length) continue;
            if (mode == Mode.Traits)
                choices[i].ShowTrait(open[i], SelectTraitOrMode);
            else
                choices[i].ShowMode((EngineMode)open[i], SelectTraitOrMode);
        }
        // Nothing is selected at first. SelectTraitOrMode enables the button.
        continueButtonInteractable = false;
        Open();
    }

    private void SelectTraitOrMode(int id)
    {
        mSelectedId = id;
        // The rows act as one group in which only the chosen id is on. Pressing the chosen row
        // again turns it back on here. Setting toggles without an event keeps this loop from
        // calling SelectTraitOrMode again.
        foreach (var choice in choices) choice.toggle.SetWithoutEvent(choice.Id == id);
        continueButtonInteractable = true;
    }

    public override void OnContinueButton()
    {
        // This guards against a continue without a choice, because -1 must not reach the manager
        // as an id.
        if (mSelectedId < 0) return;
        // A trait is stored by slot alone, a mode by car and slot. The dialog closes through the
        // Hide callback and not straight away.
        if (mMode == Mode.Traits)
            Engines.SetEngineTrait(mIndex, mSelectedId, Hide);
        else
            Engines.SetEngineMode(mCarIndex, mIndex, mSelectedId, Hide);
    }
}
