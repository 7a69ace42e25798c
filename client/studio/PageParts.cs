/*
 * Builds a single page of widgets at fixed coordinates, filled from the state of the running game.
 * SampleGrid.Prepare runs before the game, the team and the qualifying result are read. The
 * player's team needs a first driver with a permanent trait, and there must be a qualifying result
 * for the lookup with 1, because the code takes these as present.
 */
using Engine;

/// <summary>Parts of the pages round a race that none of them holds at the moment. Shown by <c>--shot pageparts</c>.</summary>
public static class PageParts
{
    public static void Open()
    {
        SampleGrid.Prepare(World.Current, UIScreenType.GridScreen);
        var (game, page) = (Game.instance, new Node("PageParts"));
        var (team, driver) = (game.player.team, game.player.team.driver1!);
        page.Add<Canvas>().SortingOrder = 100;
        var ui = new Ui(page);
        ui.Put<Image>("Ground", out var ground).Fill();
        ground.Color = Theme.Ink1;

        ui.Add(out UIPreRaceDriverDetails details).At(24, 24, 600, 190);
        details.Setup(0);
        ui.Add(out UIFrontendDriverWidget person).At(648, 24, 300, 300);
        person.Setup(0);
        ui.Add(out UICircuitDetailsWidget demands).At(24, 238, 290, 300);
        ui.Add(out UITrackSummaryWidget place).At(334, 238, 290, 300);
        demands.SetupForCircuit(game.circuitManager.circuits[0], 4, 1);
        place.Setup();
        ui.Add(out RaceGridCarWidget car).At(964, 24, 292, 220);
        car.Setup(game.sessionManager.eventResultsManager.GetQualifyingResult(1)!, 1, 0);

        var trait = driver.GetPermanentTrait()!;
        // Shows the same trait twice, side by side at x = 648 and 704; only the second icon is set
        // up with true, so both states can be compared.
        for (var open = 0; open < 2; open++)
        {
            ui.Add(out UITraitIcon icon).At(648 + open * 56, 348, 44, 44);
            icon.Setup(trait, open > 0);
        }
        ui.Add(out UIEditDeckTraitInfo words).At(776, 348, 300, 44);
        words.Setup(trait);
        ui.Add(out UpgradePips pips).At(648, 412, 600, 16);
        pips.Setup(driver, Career.DriverBalanceData.DriverStats.Race);
        ui.Add(out UIGridScreenTeamEntry row).At(648, 444, 600, 48);
        row.Setup(new(team, driver, 0, team.driver2, 0, 1, 1, 2, true), 0);
        ui.Add<UIHomeScreenStrategies>().At(648, 508, 600, 180);
    }
}
