/// <summary>Greets the player once after an update that brought something new to race with.</summary>
public class UpdateDialogBox : UIDialogBox
{
    public static bool HasContentUpdateMessage() => false;

    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Title(Texts.UpdateThanks);
        dialog.Buttons(buttons => backButtons = [buttons.MainButton(Texts.Continue).GetFirstButton()]);
    });

    public void Show()
    {
        Preferences.SetText(PlayFabUtils.contentUpdateKey, "True");
        Open();
    }

    public override void OnBackButton()
    {
        Hide();
        UIManager.instance.ChangeScreen(UIScreenType.TutorialChooseCarScreen);
    }
}
