/// <summary>
/// Tells the player that a research step for the team's own engine is finished.
/// The engine improves when he continues and the backend has replied.
/// </summary>
public class CustomEngineUpgradeFinishedDialogBox : UIDialogBox
{
    public Label engineName, engineMark, upgradeName;
    public CarPartView picture;
    public Icon icon;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        dialog.Panel.Add(out picture).AlongTop(236, 16, 16, 16);
        picture.Yaw = 46;
        picture.ModelSwingDegrees = 12;
        // The picture sits on the panel and takes no room in the content, so this space keeps the
        // texts below it.
        dialog.Content.Space(228);
        dialog.Content.Text(out engineName, "", TextStyles.NameLarge, TextColour.Soft, Align.Centre);
        dialog.Content.Text(out engineMark, "", TextStyles.Small, TextColour.Soft, Align.Centre);
        engineName.IsPlainText = true;
        dialog.Title(Texts.ResearchFinished, isCentred: true);
        dialog.Content.Row(upgradeRow =>
        {
            upgradeRow.Icon(out icon, "", 26, TextColour.Good);
            upgradeRow.Heading(out upgradeName);
            upgradeName.Color = Theme.Good;
        }, 10, Align.Centre).Height(36);
        dialog.Action(out continueButton, Texts.Continue);
    });

    /// <returns>False if there is no research step to report. The dialog then stays closed.</returns>
    public bool Show()
    {
        // All three must exist: an engine, a research step under way, and a bonus at that step's
        // column and index. The checks come before any change to the dialog, so a false result
        // leaves it untouched.
        if (Engines.customEngine is not { Data.Building: { } researchStep } engine
            || Engines.GetBonus(researchStep.Col, researchStep.Idx) is not { } bonus)
            return false;
        var engineLook = EngineLooks.GetLook(engine);
        picture.Show(PartOrTrophy.Engine, engineLook.First, engineLook.Second, engineLook.ShapeNumber);
        engineName.Text = engine.Name;
        // The step is completed only in OnContinueButton, so the name, look and mark here are
        // those of the engine before the improvement.
        engineMark.SetLocalisedText(Texts.EngineMark, engine.Mark);
        var bonusNameAndIcon = CustomEngineBonusTextsAndIcons.GetNameAndIcon(bonus);
        icon.Name = bonusNameAndIcon.Icon;
        upgradeName.Text = bonusNameAndIcon.Name;
        AudioManager.instance.rewardingJingle.Play();
        Open();
        return true;
    }

    public override void OnContinueButton()
    {
        // The dialog closes first and doesn't wait for the outcome of TryAndFinishBuild.
        Hide();
        Engines.TryAndFinishBuild();
    }

    protected override void OnDeactivate()
    {
        // This runs however the dialog is closed, not only through the continue button. The game
        // must be checked first, because Engines reads Game.instance.
        if (Game.IsActive()) Engines.AllowResearchFinishedMessage();
    }
}
