/// <summary>Tells the player that a project of the factory is finished, and what it brings the team.</summary>
public class HQProjectUnlockedDialogBox : UIDialogBox
{
    public Icon icon;
    public Label nameText, descriptionText;
    public UIHQLevel hqLevel;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        dialog.Panel.Icon(out icon, "", 132).AlongTop(132, 66);
        dialog.Panel.Row(row => row.HQLevel(out hqLevel), 0).At(24, 20, 200, 26).IgnoreLayout();
        // The icon belongs to the panel, not to this column, so the column has to leave room for
        // it. The icon starts at 66 and is 132 high, so it ends at 198; moving or resizing it
        // means changing this space too.
        dialog.Content.Space(222);
        dialog.Content.Text(out nameText, "", TextStyles.NameLarge, TextColour.Soft, Align.Centre);
        dialog.Content.Text(out descriptionText, "", TextStyles.Title with { Size = 30, LineHeight = 34 },
            TextColour.Bone, Align.Centre).Height(102);
        descriptionText.Wrap = true;
        // Three lines of 34 units fill the height of 102 set above, so another line or a larger
        // line height needs a larger box.
        descriptionText.MaxLines = 3;
        dialog.Content.Row(done =>
        {
            done.Icon("check", 20, TextColour.Good);
            done.Name(Texts.ProjectDone, TextColour.Good);
        }, 10, Align.Centre).Height(28);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Projects).GetFirstButton();
        });
    });

    /// <returns>False if no project has been finished.</returns>
    public bool Show()
    {
        // Tested before Open, so that without a finished project no dialog appears and the caller
        // only gets false.
        if (Game.instance.headquarters.projects.lastProjectCompleted is not { } project) return false;
        Open();
        nameText.SetLocalisedText(project.name);
        descriptionText.SetLocalisedText(project.desc);
        hqLevel.Setup(project.hqLvl);
        icon.Name = ProjectIcons.Icon(project);
        icon.Color = Theme.Mix(UICharacterPortraitBody.PlayersStaffColours.Primary, Theme.Bone, .2f);
        AudioManager.instance.rewardingJingle.Play();
        return true;
    }

    public override void OnContinueButton()
    {
        // The projects page gets the id through SetTargetProjectId, and its Refresh selects that
        // project. An id of -1 selects none.
        UIManager.instance.ChangeScreen(UIScreenType.HQProjectsScreen, () => UIManager.instance
            .GetScreen<HQProjectsScreen>()
            ?.SetTargetProjectId(Game.instance.headquarters.projects.lastProjectCompleted?.id ?? -1));
        Hide();
    }
}
