/// <summary>A page with the tyre stints of all cars.</summary>
public class TyreHistoryScreen : UIScreen
{
    public UITyreHistoryWidget tyreHistoryWidget;
    public Node[] tyresAvailable = [];
    public Node toggles;

    protected override void Layout(UIBuilder ui) => ui.LayoutTablePage(page =>
    {
        screenName = Texts.TyresAndLaps;
        page.Ui.Add(out tyreHistoryWidget).Fill(24, 76, 24, 80);
        page.Ui.Row(row =>
        {
            row.TextLine(Texts.TyresOfTheDay);
            // Creates one hidden icon for each entry of Theme.Tyres, so the index of a node in
            // tyresAvailable is also its compound number. Keep this order, because the nodes are
            // later handed over without their compounds.
            tyresAvailable =
            [
                .. Enumerable.Range(0, Theme.Tyres.Length).Select(compound =>
                {
                    var tyre = row.Put("Tyre", out TyreIcon tyreIcon).Size(40, 40).Hidden();
                    tyreIcon.Compound = compound;
                    return tyre.Node;
                })
            ];
        }, 12).BottomLeft(24, 24, 600, 48);
        page.Ui.Box(name: "Toggles").Hidden().GetNode(out toggles);
    });

    /// <summary>
    /// Refreshes everything on each visit, because Layout only builds empty or hidden parts. The
    /// tyre icons stay hidden until ShowAvailableTyres has run.
    /// </summary>
    public override void OnEnter()
    {
        base.OnEnter();
        tyreHistoryWidget.SetupEntries();
        // There may be no navigation bars, in which case this step is skipped.
        CurrentNavigationBars?.postRaceTopBar.SetSessionDataObjectsActive(false);
        toggles.SetActive(false);
        ShowAvailableTyres();
    }

    public void ShowAvailableTyres() => PostRaceSessionScreen.ShowAvailableDryTyres(tyresAvailable);
}
