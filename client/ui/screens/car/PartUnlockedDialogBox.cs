/*
 * Announces a newly opened part department in a reward dialog. Show works out which part type the
 * player's current series unlocks, fills in the name and the rotating model, then opens the
 * dialog. The type stays in a field, so that the department button can later send the player to
 * the design page for that same part.
 */
using Career;

/// <summary>Tells the player that a new series has unlocked a part department.</summary>
public class PartUnlockedDialogBox : UIDialogBox
{
    public CarPartView partSprite;
    public Label partName;
    public Button departmentButton;
    private PartType _type;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        dialog.Panel.Add(out partSprite).AlongTop(280, 24, 16, 16);
        partSprite.Yaw = 40;
        partSprite.IsRotating = true;
        dialog.Content.Space(290);
        dialog.Title(out partName, "", isCentred: true);
        dialog.Content.Text(out _, Texts.NewDepartment, TextStyles.Text, TextColour.Soft, Align.Centre);
        dialog.Buttons(buttons =>
        {
            departmentButton = buttons.Second(Texts.Department).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Continue).GetFirstButton();
        });
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        departmentButton.Clicked.AddPermanent(() =>
        {
            // The target page takes its starting part from this static property, so it is set
            // before the screen changes.
            PartDesignSelectionScreen.PartToOpenOn = _type;
            UIManager.instance.ChangeScreen(UIScreenType.PartDesignSelectionScreen);
            Hide();
        });
    }

    /// <returns>Always true, because this dialog always has a part to show.</returns>
    public bool Show()
    {
        var table = Game.instance.titleDataManager.balanceDataTable;
        var series = Game.instance.player.playerChampionshipData.currentSeriesID;
        // Only the gearbox is compared with the current series. Every other series ends up as
        // suspension, so call this only when one of these two departments has just opened.
        _type = table.GetTierForPartDev(PartType.Gearbox) == series ? PartType.Gearbox : PartType.Suspension;
        partName.SetLocalisedText(CarPartInfo.NameOf(_type));
        partSprite.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(_type));
        AudioManager.instance.rewardingJingle.Play();
        Open();
        return true;
    }
}
