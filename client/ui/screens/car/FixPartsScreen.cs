/*
 * Shows a page with one worn-parts panel per car and sends the chosen repair to the parts manager.
 * The choice is kept in Parts.carParts, not here: the driver widgets call Refresh through
 * OnRepairChoiceChanged, and Refresh reads the choice back to set up both buttons. Confirming
 * subscribes GoToHomeScreen to OnPartDataUpdated, so the update of the part data leads away from
 * the page. OnExit drops that subscription and the choice.
 */
using Career;

/// <summary>
/// Lets the player choose the one stat of one part that the engineer repairs after each race. If he
/// doesn't choose right after the race, he can still open this page from his cars until the next race.
/// </summary>
public class FixPartsScreen : UIScreen
{
    public WornPartsDriverWidget[] drivers;
    public UICharacterPortrait engineerPortrait;
    public Label engineerName, performanceGainLabel, addsReliability, helpText;
    public Button continueButton, resetButton;

    protected static PartsManager Parts => Game.instance.partsManager;

    /// <summary>
    /// Whether parts have worn in the last race, nothing has been
    /// repaired since, and the lead engineer can improve a part.
    /// </summary>
    public static bool CanRepairAnyPart => Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.WornParts)
        && Parts.carParts.HasPartsToImpove()
        && Parts.partsData.CarParts.GetAllParts().Any(UIRepairablePartStat.CanRepair);

    protected override void Layout(UIBuilder ui) => ui.LayoutTwoCarsPage(page =>
    {
        screenName = Texts.WornParts;
        navBarSettings = new()
            { showContinueButton = false, showMoney = false, showTokens = false, showImprovedPartEffect = true };
        page.FooterHeight = 128;
        // OnStart and Refresh go through the whole array, so CAR_COUNT has to match the two panels
        // filled below.
        drivers = new WornPartsDriverWidget[Team.CAR_COUNT];
        page.LayoutFirstCar(carPanel => carPanel.Add(out drivers[0]).Fill());
        page.LayoutSecondCar(carPanel => carPanel.Add(out drivers[1]).Fill());
        page.Ui.Box(engineer =>
        {
            engineer.Box(frame => frame.Add(out engineerPortrait).Fill()).BottomLeft(8, 0, 112, 112).Clipped();
            engineer.Name(out engineerName).At(132, 16, 240, 22);
            engineer.TextLine(Texts.RepairsOnePart).At(132, 38, 240, 23);
            engineer.Small(out helpText, Texts.SpecPartsNotShown).At(132, 62, 540, 18);
            engineer.Row(statGainsRow =>
            {
                statGainsRow.Icon("speed", 24, TextColour.Soft);
                statGainsRow.Title(out performanceGainLabel);
                statGainsRow.Space(20);
                statGainsRow.Icon("spanner", 24, TextColour.Soft);
                statGainsRow.Title(out addsReliability);
            }, 10).At(400, 18, 280, 40);
        }, "Engineer").BottomLeft(24, 16, 692, 88).On(Surface.Panel);
        page.Second(out resetButton, Texts.ResetChoice, "refresh");
        page.MainButton(out continueButton, Texts.Repair, "");
    });

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(RepairChosenPart);
        resetButton.Clicked.Add(() =>
        {
            Parts.carParts.ClearEngineerImprovedPart();
            Refresh();
        });
        // Refresh sets up the widgets of both cars, so a choice made on one car also updates the
        // other panel.
        foreach (var driver in drivers) driver.OnRepairChoiceChanged = Refresh;
    }

    /// <summary>Cancels a repair that the player has chosen but not confirmed.</summary>
    public override void OnExit(UIScreen? inNextScreen)
    {
        // If the player leaves before the update arrives, a handler left behind would later pull
        // him to the home screen. Removing one that isn't subscribed does nothing.
        Parts.OnPartDataUpdated -= GoToHomeScreen;
        Parts.carParts.ClearEngineerImprovedPart();
    }

    public override void Refresh()
    {
        base.Refresh();
        // Without an engineer, the labels keep their previous content. A performance of 5 shows as
        // "+5", a reliability of 3 as "+3%".
        if (Game.instance.headquarters.engineerManager.engineer is { } engineer)
        {
            engineerPortrait.SetEngineerPortrait(engineer.profileData.PortraitData);
            engineerPortrait.body.picture.Crop = Crop.FullWidthBust;
            engineerName.Text = engineer.profileData.FullName();
            performanceGainLabel.Text = $"+{engineer.performance}";
            addsReliability.Text = $"+{engineer.reliability}%";
            performanceGainLabel.Color = addsReliability.Color = Theme.Good;
        }
        // Checks only the first car, for part types 0 to Count - 1. Slots without a part are
        // skipped, and one matching part is enough to show the hint.
        helpText.SetActive(Enumerable.Range(0, (int)PartType.Count)
            .Any(part => Parts.carParts.GetPart(0, part) is { } fittedPart
                && CarPartInfo.IsIdenticalForAllTeams(fittedPart)));
        for (var car = 0; car < drivers.Length; car++) drivers[car].Setup(car);
        var isPartChosenForRepair = Parts.carParts.HasPartChosenForRepair();
        GameUtility.SetInteractable(continueButton, isPartChosenForRepair);
        GameUtility.SetInteractable(resetButton, isPartChosenForRepair);
    }

    private void RepairChosenPart()
    {
        // Blocks a second click, which would subscribe the handler twice and request the repair
        // again. Refresh enables the buttons again if a part is still chosen.
        GameUtility.SetInteractable(continueButton, false);
        GameUtility.SetInteractable(resetButton, false);
        // Subscribes before the call, so that an update raised during it isn't missed.
        Parts.OnPartDataUpdated += GoToHomeScreen;
        Parts.EngineerImprovePart(() =>
        {
            Parts.OnPartDataUpdated -= GoToHomeScreen;
            // The player may have left the page before this callback runs.
            if (Node.Active) Refresh();
        });
    }

    /// <summary>
    /// A named method, so that -= removes the same handler that += added.
    /// </summary>
    private static void GoToHomeScreen() => UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
}
