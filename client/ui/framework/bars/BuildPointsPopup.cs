/// <summary>Explains research points and shows how many the player has, or tells him that he has too few.</summary>
public class BuildPointsPopup : UIDialogBox
{
    public enum Mode { Overview, InsufficientFunds }

    public Label RP, RPCap, RPDesciption, requiredRP;
    public Node[] overviewObjects, insufficientObjects;

    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("research");
        dialog.Title(Texts.ResearchPage);
        dialog.Body(out RPDesciption);
        dialog.Content.Row(amount =>
        {
            amount.Title(out RP);
            amount.TextLine("/");
            amount.Heading(out RPCap);
        }, 6).Height(44).GetNode(out var pointsOverviewRow);
        dialog.Content.Title(out requiredRP).GetNode(out var missingPointsText);
        overviewObjects = [pointsOverviewRow];
        insufficientObjects = [missingPointsText];
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Continue).GetFirstButton();
        });
    });

    public void Show(Mode mode, int required)
    {
        GameUtility.SetActive(overviewObjects, mode == Mode.Overview);
        GameUtility.SetActive(insufficientObjects, mode == Mode.InsufficientFunds);
        RPDesciption.SetLocalisedText(mode == Mode.Overview ? Texts.BuildOverviewInfo : Texts.NotEnoughResearch);
        RP.Text = RPCap.Text = "0";
        requiredRP.Text = $"{UIConstants.RESEARCH_POINTS_ICON} {required}";
        Open();
    }

    /// <summary>
    /// Opens the page with the races, where the player can earn research points. If one of his drivers has
    /// no contract, shows the list of these drivers instead, because the team can't race without them.
    /// </summary>
    public override void OnContinueButton()
    {
        Hide();
        if (UIHomeScreenRaceButton.HasExpiredContract())
            UIManager.instance.dialogBoxManager.GetDialog<MyDriversDialogBox>()?.ShowDriversOutOfContract();
        else
            UIManager.instance.ChangeScreen(UIScreenType.RaceEventsScreen);
    }
}
