/// <summary>Shows whether the team has reached the sponsor's target.</summary>
public class SponsorObjectiveResultScreen : UIScreen
{
    public UISponsorObjectiveEntry raceSponsorEntry;
    public Label playerPositionText, eventType;
    public Node succeededMarker, failedMarker;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.SponsorsTarget;
        page.Ui.Text(out eventType, Texts.Race, TextStyles.Title).At(24, 88, 600, 40);
        page.Ui.Add(out raceSponsorEntry).At(24, 144, 560, 160);
        page.Ui.LargeText(out playerPositionText).At(24, 324, 300, 84);
        // The two markers share one position, so OnEnter shows one and hides the other.
        page.Ui.Icon("check", 48, TextColour.Good).At(340, 342, 48, 48).GetNode(out succeededMarker);
        page.Ui.Icon("close", 48, TextColour.Bad).At(340, 342, 48, 48).GetNode(out failedMarker);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        // Called before raceSponsorEntry.target is read below, so that both the entry and the
        // markers follow the present race.
        raceSponsorEntry.Setup();
        var place = Game.instance.sessionManager.GetPositionOfHighestPlacedPlayerDriver();
        playerPositionText.Text = GameUtility.OrdinalString(place);
        // The better of the player's two places counts, and a lower number is better: 3rd meets a
        // target of 3, 4th doesn't.
        var isTargetMet = place <= raceSponsorEntry.target;
        succeededMarker.SetActive(isTargetMet);
        failedMarker.SetActive(!isTargetMet);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        // The page is changed here, so the event is returned as handled to keep the game state
        // from acting on the same press.
        UIManager.instance.ChangeScreen(UIScreenType.PostRaceSessionScreen);
        return NavigationButtonEvent.HandledByScreen;
    }
}
