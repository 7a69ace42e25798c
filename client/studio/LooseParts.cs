/*
 * Builds one page of widgets over a sample race that has ended, and fills them with fixed values
 * and with data of the prepared game. Open works from top to bottom: it prepares the world, adds a
 * page with its own canvas and places each group at fixed coordinates. Join, Roster and Choices
 * build the parts whose fields have to be filled in a certain order, before the widget becomes
 * active or its own setup method is called. The button's handler and the painter run later, on a
 * click and when the page is drawn.
 */
using System.Text;
using Engine;

/// <summary>
/// Parts round races, rewards and pictures that no page holds at the moment, after a race that has just ended. Shown by
/// <c>--shot looseparts</c>.
/// </summary>
public static class LooseParts
{
    public static void Open()
    {
        // Has to come before Game.instance is read, because the page takes its circuits from the
        // game that is prepared here.
        SampleFinish.Prepare(World.Current, UIScreenType.PostRaceRewardsScreen);
        var (game, page) = (Game.instance, new Node("LooseParts"));
        page.Add<Canvas>().SortingOrder = 100;
        var ui = new Ui(page);
        ui.Put<Image>("Ground", out var ground).Fill();
        ground.Color = Theme.Ink1;

        ui.Name("The next race large, the others small").At(24, 16, 500, 24);
        // Rows are 76 high and 84 apart, so they start at 48, 132 and 216 with gaps of 8. The game
        // needs at least three circuits, and index 0 is treated as the next race.
        for (var i = 0; i < 3; i++) Roster(ui.Box().At(24, 48 + i * 84, 500, 76).On(Surface.Row).Node, game.circuitManager.circuits[i], i);

        ui.Name("What drivers learnt in the race").At(564, 16, 500, 24);
        ui.Box(box => Join<UIRaceRewardsDrivers>(box.Node, drivers =>
        {
            // OnEnter and Run come after this, so that they find the two widgets. Join still holds
            // the node inactive during all three steps.
            box.Column(column => drivers.driverWidgets = column.Many<UIRankUpDriver>(2)).Fill();
            drivers.OnEnter();
            drivers.Run();
        })).At(564, 48, 500, 268);
        ui.Add(out UISessionDriverPortrait portrait).At(1100, 48, 140, 140);
        portrait.SetPortrait(PortraitCode.Write(new() { Head = 2, Tone = 2, Hair = 3, HairColour = 2 }));

        ui.Column(column =>
        {
            column.Name("A run on one set of tyres, lap after lap");
            var run = new SetupStintData();
            run.SetupStintFromSimulation(TyreSet.Compound.Medium, 83.4f, SetupStintData.GearSettings.Neutral, SetupStintData.AeroSettings.Neutral);
            // Both laps are posted before the lap count and the average are read for the labels
            // below.
            foreach (var (lap, worn) in new[] { (83.1f, .9f), (83.9f, .82f) }) run.PostLapInfo(lap, worn);
            column.Add(out UIStintDataEntry stint).Tall(32);
            stint.tyreIcon.SetTyre(run.tyreCompound);
            (stint.lapsLabel.Text, stint.timeLabel.Text) = ($"{run.lapCount} laps", GameUtility.GetLapTimeText(run.averageLapTime));

            var penalty = new PenaltyDriveThru();
            penalty.SetState(PenaltyDriveThru.PenaltyState.PenaltyGiven);
            column.Small($"A drive through the pit lane: {penalty.state}, {SessionPenalty.State.UnderInvestigation} before it");
            var scene = new CircuitSceneData { circuitName = game.circuitManager.circuits[0].Name, sceneName = "Circuit" };
            column.Small($"{Localisation.Localise(scene.circuitName)} is raced in the scene {scene.sceneName}");
            var level = Json.Read<LevelRewards>("""{ "TX": 1200, "R": { "MN": 50, "PT": 3 } }""");
            var reward = new StringBuilder();
            level.reward.Write(reward);
            column.Words($"{level.totalXP} experience: {reward}");
            var (width, height) = (700, 400);
            // Overwrites width and height with the texture's size, so the text below has to spell
            // out 700 and 400 itself.
            GraphicsUtility.CalculateSensibleTextureSize(ref width, ref height);
            column.Small($"A picture of 700 by 400 fits a texture of {width} by {height}");
        }).At(24, 340, 500, 300);

        ui.Put("Packs", out Graphic packs).At(24, 560, 500, 120);
        packs.Painter = static (canvas, rect) =>
        {
            // Six boxes, 74 wide and 84 apart, take 5 * 84 + 74 = 494 of the 500 pixels. Indices 0
            // to 3 show packs; 4 and 5 show card variants 0 and 1, and a variant that is null
            // leaves its place empty.
            for (var i = 0; i < 6; i++)
            {
                var box = Shapes.At(rect.Left + i * 84, rect.Top, 74, rect.Height);
                if (i < 4) canvas.Fill(box, Shapes.Down(box, UIPackColorsAsset.instance.GetColorsForPackID(i).screenUnlockColour, UIPackColorsAsset.instance.GetColorsForPackID(i).baseColor));
                else if (UICardColorsAsset.instance.GetCardVariant(i - 4) is { } face)
                {
                    canvas.Fill(box, face.gradientColour);
                    canvas.Fill(box with { Bottom = box.Top + 24 }, face.tabColour);
                }
            }
        };

        ui.Row(row =>
        {
            row.Box(box => box.Name("As wide as what it lies in").Fill(12)).On(Surface.Row).As(out var wide);
            Join<CVNLayoutElement>(wide, element => element.setMinWidthToParentSize = true);
        }, 0).At(564, 340, 500, 40);
        Choices<UIDriverStrategyRollover, UIDriverStrategyButton, DrivingStyle>(ui, 564, DrivingStyle.Attack, DrivingStyle.Neutral, DrivingStyle.Conserve);
        Choices<UIEngineModeRollover, UIEngineModeButton, EngineMode>(ui, 824, EngineMode.Overtake, EngineMode.Medium, EngineMode.Low);
        ui.Button(out var open, Texts.RemindersQuestion).At(564, 400, 500, 48);
        open.Clicked.Add(() =>
        {
            // As at the end of an animation that takes its dialog along.
            var dialog = UIManager.instance.dialogBoxManager.GetDialog<NotificationsDialogBox>()!;
            dialog.Show(false);
            // Reuses the catcher that an earlier click added, so the dialog doesn't collect
            // several. It is given its dialog before the wait starts that ends in CloseDialogBox.
            var ending = dialog.Node.GetOrAdd<CloseAnimEventCatcher>();
            ending.dialogBoxToClose = dialog;
            ending.Run(After(2, ending.CloseDialogBox));
        });
    }

    /// <summary>
    /// Calling this does nothing yet: the action runs only when whoever steps through the
    /// enumerator goes on after the wait.
    /// </summary>
    private static IEnumerator<Wait> After(float seconds, Action act)
    {
        yield return Wait.Seconds(seconds);
        act();
    }

    /// <summary>Held for a moment, the cog opens a ring; the words beside it say what the pointer is on.</summary>
    private static void Choices<TRollover, TButton, TMode>(Ui ui, float x, params TMode[] modes)
        where TRollover : UIModeRollover<TMode>, new() where TButton : UIModeButton<TMode>, new() where TMode : struct, Enum
    {
        // The cog's centre is at x + 90 + 20 = x + 110, the middle of the header, which is 220
        // wide.
        ui.Add(out UIRadialButton cog).At(x + 90, 560, 40, 40);
        ui.Small(out var header).At(x, 660, 220, 20);
        new Ui(cog.Node).Add(out TRollover ring).Loose().Middle(160, 160);
        ring.header = header;
        foreach (var (i, mode) in modes.Index())
        {
            // The order of the modes decides their places: offsets are -50, 0 and 50 across, and
            // the middle one is set apart by 50 instead of 20. A fourth would be at 100, outside
            // the ring, which reaches only 80 from its centre.
            new Ui(ring.Node).Add(out TButton choice).Middle(40, 40, (i - 1) * 50, i == 1 ? 50 : 20);
            choice.mode = mode;
            choice.OnAwake(ring);
        }
        cog.targetPanel = ring;
        // Comes last, when the ring has its header and each button has its mode and has been
        // woken.
        ring.SetNoModeSelected();
    }

    /// <summary>
    /// Fills all fields of the entry before Setup, which receives only the circuit, whether it is
    /// next, and its index.
    /// </summary>
    private static void Roster(Node place, Circuit circuit, int race)
    {
        var ui = new Ui(place);
        var entry = place.Add<UIRaceScreenRosterEntry>();
        entry.rosterNumber = new Label[1];
        ui.Name(out entry.rosterNumber[0]).At(16, 4, 200, 20);
        // This heading and the soft name below share the same space (26 to 70 and 34 to 58), so
        // only one of them can be shown at a time.
        ui.Heading(out var next).At(16, 26, 300, 44).As(out entry.activeObject);
        ui.Name(out var other, ink: Ink.Soft).At(16, 34, 300, 24).As(out entry.inactiveObject);
        ui.Small(Texts.NoTimeYet, Ink.Faint).Right(16, 28, 140, 20).As(out entry.noResultObject);
        (entry.activeCircuitDetails, entry.inactiveCircuitDetails) = (Details(next), Details(other));
        entry.Setup(circuit, race == 0, race);

        static UIHomeScreenCircuitDetails Details(Label name)
        {
            var details = name.Node.Add<UIHomeScreenCircuitDetails>();
            details.trackName = name;
            return details;
        }
    }

    /// <summary>
    /// Adds a component to an inactive node and activates the node only after the fields are set,
    /// so that whatever the component does on activation finds them filled.
    /// </summary>
    private static void Join<T>(Node to, Action<T> set) where T : Component, new()
    {
        to.SetActive(false);
        set(to.Add<T>());
        to.SetActive(true);
    }
}
