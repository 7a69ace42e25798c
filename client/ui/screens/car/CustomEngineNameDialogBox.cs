/// <summary>Lets the player name the team's own engine.</summary>
public class CustomEngineNameDialogBox : UIDialogBox
{
    private const int MaxLetters = 16;

    public CarPartView customEngine;
    public TextInput nameInputField;
    public Label invalidNameReason;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.Name);
        dialog.Content.Add(out customEngine).Height(190);
        customEngine.Yaw = 46;
        customEngine.ModelSwingDegrees = 10;
        // The field accepts 17 characters, one more than MaxLetters.
        dialog.Content.Input(out nameInputField, "", MaxLetters + 1);
        nameInputField.TypedTextLabel!.IsPlainText = true;
        dialog.Content.TextLine(out invalidNameReason, "", TextColour.Bad).Height(24);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Okay).GetFirstButton();
        });
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        nameInputField.Changed.AddPermanent(CheckName);
        // Enter goes through the same button as a click, so OnContinueButton is the one place that
        // sends the name.
        nameInputField.Submitted.AddPermanent(_ => continueButton?.Click());
    }

    public void Show()
    {
        Open();
        // Without an engine the picture is left as it was and the field starts empty.
        if (Engines.customEngine is { } engine && EngineLooks.GetLook(engine) is var engineLook)
            customEngine.Show(PartOrTrophy.Engine, engineLook.First, engineLook.Second, engineLook.ShapeNumber);
        nameInputField.Text = Engines.customEngine?.Name ?? "";
        // Checking here directly sets the button and the reason for the starting text, without
        // relying on Changed. As that text is the current name, Okay starts disabled when there is
        // an engine.
        CheckName(nameInputField.Text);
    }

    private void CheckName(string name)
    {
        // Spaces at the ends and case are ignored, so with the name "Falcon" the text "falcon "
        // counts as the same and can't be confirmed.
        var same = string.Equals(name.Trim(), Engines.customEngine?.Name, StringComparison.OrdinalIgnoreCase);
        var result = ProfaneUtility.IsAllowableUserName(name);
        continueButtonInteractable = result == ProfaneUtility.Result.Okay && !same;
        // An unchanged or empty name isn't reported as a mistake, even though the button may be
        // disabled.
        invalidNameReason.Text = same || name.Length == 0 ? "" : ProfaneUtility.GetRefusalText(result);
    }

    /// <summary>
    /// The dialog closes only through the Hide callback. After an error it stays open: a refusal of
    /// the name is shown under the field, and any other error goes to the general PlayFab handler.
    /// </summary>
    public override void OnContinueButton() => Engines.SetEngineName(nameInputField.Text, Hide, error =>
    {
        if (ProfaneUtility.GetRefusalText(error) is { } reason)
            invalidNameReason.Text = reason;
        else
            PlayFabUtils.OnErrorCallback(error);
    });
}
