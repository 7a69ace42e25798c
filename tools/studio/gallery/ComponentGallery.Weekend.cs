/*
 * Lays out two pages, one for the time before a race and one for the time after it. Each first
 * prepares its own sample state in the shared game, and the widgets then read drivers, circuits
 * and results from there, so nothing may be built before that step. Some components normally get
 * their fields from a finished screen. Here the code creates their labels and nodes, assigns them,
 * and only then calls the setup method.
 */
using System.Text;

public static partial class ComponentGallery
{
    /// <summary>Shows the components of the pages before a race: drivers, cars and the circuit.</summary>
    private static void LayoutPreRaceSamples(UIBuilder ui)
    {
        // Must come first: the team, the driver and the qualifying result used below are taken
        // from the game it prepares.
        SampleStartingGrid.Prepare(World.Current, UIScreenType.GridScreen);
        var game = Game.instance;
        var team = game.player.team;
        var driver = game.player.team.driver1!;

        ui.Add(out UIPreRaceDriverDetails details).At(24, 24, 600, 190);
        details.Setup(0);
        ui.Add(out UIFrontendDriverWidget person).At(648, 24, 300, 300);
        person.Setup(0);
        ui.Add(out UICircuitDetailsWidget circuitDetails).At(24, 238, 290, 300);
        ui.Add(out UITrackSummaryWidget place).At(334, 238, 290, 300);
        circuitDetails.SetupForCircuit(game.circuitManager.circuits[0], 4, 1);
        place.Setup();
        ui.Add(out RaceGridCarWidget car).At(964, 24, 292, 220);
        car.Setup(game.sessionManager.eventResultsManager.GetQualifyingResult(1)!, 1, 0);

        var trait = driver.GetPermanentTrait()!;
        // Shows the same trait twice, at 648 and 704, first with false and then with true as the
        // second argument, to compare the two forms.
        for (var open = 0; open < 2; open++)
        {
            ui.Add(out UITraitIcon icon).At(648 + open * 56, 348, 44, 44);
            icon.Setup(trait, open > 0);
        }
        ui.Add(out UIEditDeckTraitInfo traitInfo).At(776, 348, 300, 44);
        traitInfo.Setup(trait);
        ui.Add(out UpgradePips pips).At(648, 412, 600, 16);
        pips.Setup(driver, Career.DriverBalanceData.DriverStats.Race);
        ui.Add(out UIGridScreenTeamEntry row).At(648, 444, 600, 48);
        row.Setup(new(team, driver, 0, team.driver2, 0, 1, 1, 2, true), 0);
        ui.Add<UIHomeScreenStrategies>().At(648, 508, 300, 24);
    }

    /// <summary>Shows the components of the pages after a race: its rewards and the next race.</summary>
    private static void LayoutPostRaceSamples(UIBuilder ui)
    {
        SampleRaceResults.Prepare(World.Current, UIScreenType.PostRaceRewardsScreen);
        ui.Name("The next race large, the others small").At(24, 16, 500, 24);
        // Needs at least three circuits. The rows start at 48, 132 and 216, and the index serves
        // as both the circuit and the number of the race, so the first row is the next race.
        for (var i = 0; i < 3; i++)
            Roster(ui.Box().At(24, 48 + i * 84, 500, 76).On(Surface.Row).Node, Game.instance.circuitManager.circuits[i],
                i);

        ui.Name("What drivers learnt in the race").At(564, 16, 500, 24);
        ui.Box(box => AddComponent<UIRaceRewardsDrivers>(box.Node, drivers =>
        {
            // The two driver rows are assigned before OnEnter and Run are called by hand, so the
            // component has them to work with.
            box.Column(column => drivers.driverWidgets = column.AddMany<UIRankUpDriver>(2)).Fill();
            drivers.OnEnter();
            drivers.Run();
        })).At(564, 48, 500, 268);
        ui.Add(out UISessionDriverPortrait portrait).At(1100, 48, 140, 140);
        // The portrait takes the encoded form, so the look is built from its parts and encoded
        // here, the reverse of the decoding on the pages of people.
        portrait.SetPortrait(PortraitLookCodec.Encode(new() { Head = 2, SkinTone = 2, Hair = 3, HairColour = 2 }));

        ui.Column(column =>
        {
            column.Name("A run on one set of tyres, lap after lap");
            var run = new SetupStintData();
            // The run is started from a simulated lap of 83.4 seconds. The two laps added below
            // are one faster and one slower, with the tyre condition falling from .9 to .82.
            run.SetupStintFromSimulation(TyreSet.Compound.Medium, 83.4f, SetupStintData.GearSettings.Neutral,
                SetupStintData.AeroSettings.Neutral);
            foreach (var (lap, tyreCondition) in new[] { (83.1f, .9f), (83.9f, .82f) })
                run.PostLapInfo(lap, tyreCondition);
            column.Add(out UIStintDataEntry stint).Height(32);
            // The entry is filled field by field from the run, so its lap count and average are
            // the ones the run worked out, not fixed texts.
            stint.tyreIcon.SetTyre(run.tyreCompound);
            stint.lapsLabel.Text = $"{run.lapCount} laps";
            stint.timeLabel.Text = GameUtility.GetLapTimeText(run.averageLapTime);

            var penalty = new PenaltyDriveThru();
            penalty.SetState(PenaltyDriveThru.PenaltyState.PenaltyGiven);
            column.Small(
                $"A drive through the pit lane: {penalty.state}, {SessionPenalty.State.UnderInvestigation} before it");
            // Reads the level from JSON instead of setting its fields, so the line below shows
            // what the reader made of the text.
            var level = Json.Read<LevelRewards>("""{ "TX": 1200, "R": { "MN": 50, "PT": 3 } }""");
            var reward = new StringBuilder();
            level.reward.AppendTo(reward);
            column.TextLine($"{level.totalXP} experience: {reward}");
        }).At(24, 340, 500, 200);
    }

    private static void Roster(Node place, Circuit circuit, int race)
    {
        var ui = new UIBuilder(place);
        var entry = place.Add<UIRaceScreenRosterEntry>();
        // The array has to exist before the next line, which writes the new label straight into
        // its first element.
        entry.rosterNumber = new Label[1];
        ui.Name(out entry.rosterNumber[0]).At(16, 4, 200, 20);
        ui.Heading(out var next).At(16, 26, 300, 44).GetNode(out entry.activeObject);
        // This name and the heading above cover the same area, one for the active and one for the
        // inactive state, so they are not meant to be seen together.
        ui.Name(out var other, colour: TextColour.Soft).At(16, 34, 300, 24).GetNode(out entry.inactiveObject);
        ui.Small(Texts.NoTimeYet, TextColour.Faint).Right(16, 28, 140, 20).GetNode(out entry.noResultObject);
        entry.activeCircuitDetails = AddCircuitDetails(next);
        entry.inactiveCircuitDetails = AddCircuitDetails(other);
        // Called after the labels, nodes and circuit details are assigned. Only race 0 is passed
        // as the active one.
        entry.Setup(circuit, race == 0, race);

        // Puts the details on the label's own node and points them back at that label as the place
        // for the track name.
        static UIHomeScreenCircuitDetails AddCircuitDetails(Label name)
        {
            var details = name.Node.Add<UIHomeScreenCircuitDetails>();
            details.trackName = name;
            return details;
        }
    }
}
