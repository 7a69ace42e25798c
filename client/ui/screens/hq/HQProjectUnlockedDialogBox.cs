/// <summary>Tells that a project of the factory is finished, and what the team has from it.</summary>
public class HQProjectUnlockedDialogBox : UIDialogBox
{
    public Label nameText, descriptionText;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Sign("building", Ink.Good);
        dialog.Title(out nameText);
        dialog.Body(out descriptionText);
        dialog.Content.Name(Texts.ProjectDone, Ink.Good);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).Button()];
            continueButton = buttons.Main(Texts.Factory).Button();
        });
    });

    /// <returns>Whether there is one.</returns>
    public bool Show()
    {
        if (Game.instance.headquarters.projects.lastProjectCompleted is not { } project) return false;
        Open();
        nameText.Say(project.name);
        descriptionText.Say(project.desc);
        return true;
    }

    public override void OnContinueButton()
    {
        UIManager.instance.ChangeScreen(UIScreenType.HQProjectsScreen, () => UIManager.instance.GetScreen<HQProjectsScreen>()?.SetTargetProjectId(Game.instance.headquarters.projects.lastProjectCompleted?.id ?? -1));
        Hide();
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
        Game.instance.popupNotificationQueue.ShowNextNotification();
    }
}
