/// <summary>Lets the player name the team's own engine.</summary>
public class CustomEngineNameDialogBox : UIDialogBox
{
    private const int MaxLetters = 16;

    public MachineStage customEngine;
    public TextInput nameInputField;
    public Label invalidNameReason;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.Name);
        dialog.Content.Add(out customEngine).Tall(190);
        (customEngine.Yaw, customEngine.Swing) = (46, 10);
        dialog.Content.Input(out nameInputField, "", MaxLetters + 1);
        nameInputField.Label!.Plain = true;
        dialog.Content.TextLine(out invalidNameReason, "", TextColour.Bad).Tall(24);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).Button()];
            continueButton = buttons.Main(Texts.Okay).Button();
        });
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        nameInputField.Changed.AddPermanent(Check);
    }

    public void Show()
    {
        Open();
        if (Engines.customEngine is { } engine && EngineLooks.Of(engine) is var look) customEngine.Show(Machine.Engine, look.First, look.Second, look.Look);
        nameInputField.Text = Engines.customEngine?.Name ?? "";
        Check(nameInputField.Text);
    }

    private void Check(string name)
    {
        var same = string.Equals(name.Trim(), Engines.customEngine?.Name, StringComparison.OrdinalIgnoreCase);
        var result = ProfaneUtility.IsAllowableUserName(name);
        continueButtonInteractable = result == ProfaneUtility.Result.Okay && !same;
        invalidNameReason.Text = same || name.Length == 0 ? "" : ProfaneUtility.Refusal(result);
    }

    public override void OnContinueButton() => Engines.SetEngineName(nameInputField.Text, Hide, error =>
    {
        if (ProfaneUtility.Refusal(error) is { } reason) invalidNameReason.Text = reason;
        else PlayFabUtils.OnErrorCallback(error);
    });

    public override void OnBackButton() => Hide();
}
