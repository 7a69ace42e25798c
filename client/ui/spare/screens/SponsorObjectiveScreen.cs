/// <summary>Shows the sponsor's target before the session begins.</summary>
public class SponsorObjectiveScreen : UIScreen
{
    public Button nextScreenButton, skipQualifying, doQualifying;
    public UISponsorObjectiveEntry raceSponsorEntry;
    public Label sessionType;
    public Node skipQualifyingOptions;

    /// <summary>
    /// The row with the two qualifying buttons is built visible, and OnEnter hides it on each
    /// visit, leaving nextScreenButton as the way on.
    /// </summary>
    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.SponsorsTarget;
        page.Ui.Text(out sessionType, Texts.Race, TextStyles.Title).At(24, 88, 600, 40);
        page.Ui.Add(out raceSponsorEntry).At(24, 144, 560, 160);
        page.Ui.Row(options =>
        {
            options.Button(out skipQualifying, Texts.Cancel);
            options.Button(out doQualifying, Texts.InQualifying);
        }).BottomLeft(24, 24, 500, 48).GetNode(out skipQualifyingOptions);
        page.Ui.Button(out nextScreenButton, Texts.Continue).At(24, 324, 240, 48);
    });

    public override void OnStart()
    {
        base.OnStart();
        nextScreenButton.Clicked.Add(OnNextScreenButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Keeps this page out of the back stack, so going back later doesn't return to a target
        // page whose session may already have begun.
        dontAddToBackStack = true;
        raceSponsorEntry.Setup();
        skipQualifyingOptions.SetActive(false);
    }

    /// <summary>
    /// Hands the step to the state manager, which decides what follows; this screen doesn't name a
    /// next page itself.
    /// </summary>
    private static void OnNextScreenButton() => Game.instance.stateManager.OnContinueButton();
}
