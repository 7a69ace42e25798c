/*
 * Lays out sample pages of the gallery at fixed coordinates, with made-up values chosen to bring
 * out the different looks of each control. Three methods each fill one page through the UIBuilder
 * they are given: controls, cards and symbols. Small helpers build the samples that repeat, such
 * as a price button or a stat bar. Nothing here reflows, so a sample that grows or moves can cover
 * its neighbours. VisualStateForcer holds a control in its hovered or pressed look, since no
 * pointer is there to cause it.
 */
using SkiaSharp;

/// <summary>
/// This part of the gallery shows every control in each of its states, the
/// cards, and the symbols of teams, people, tyres and circuits.
/// </summary>
public static partial class ComponentGallery
{
    private static void LayoutControlSamples(UIBuilder page)
    {
        page.Heading("Buttons").At(24, 20, 200, 26);
        string[] states = ["Rest", "Hover", "Pressed", "Disabled"];
        string[] buttonKinds = ["Primary", "Secondary", "Danger", "Quiet", "Icon"];
        // Columns are states and rows are kinds of button. Column 3 starts at 120 + 3 * 129 = 507
        // and ends at 624, which leaves 40 units before the right half of the page at 664.
        for (var column = 0; column < 4; column++)
        {
            var x = 120 + column * 129;
            page.Small(states[column], TextColour.Faint).At(x, 60, 100, 18);
            for (var row = 0; row < 5; row++)
            {
                // The name of a row is written once, beside its first button. Its top is 15 below
                // the button's, so that both have the same middle: 106 + 9 = 91 + 24.
                if (column == 0) page.Small(buttonKinds[row], TextColour.Faint).At(24, 106 + row * 58, 90, 18);
                var y = 91 + row * 58;
                // The order of the cases must match buttonKinds, because only the row number ties
                // a button to its name. The last case takes row 4, the icon button, which is
                // square.
                var placedButton = row switch
                {
                    0 => page.MainButton(out _, "Race").At(x, y, 117, 48),
                    1 => page.Button(out _, "Compare").At(x, y, 117, 48),
                    2 => page.DangerButton(out _, "Retire").At(x, y, 117, 48),
                    3 => page.OutlinedButton(out _, "Skip").At(x, y, 117, 48),
                    _ => page.IconButton(out _, "camera").At(x, y, 48, 48),
                };
                var control = placedButton.Node.Get<Button>()!;
                // The column number doubles as the forced state: 1 is hover and 2 is pressed, so
                // changing the order of the states array also means changing this code. Column 0
                // stays as built, and column 3 is really disabled instead of only looking so.
                if (column == 3)
                    control.Interactable = false;
                else if (column > 0) control.Node.Add<VisualStateForcer>().State = column;
            }
        }

        page.Heading("Paying").At(24, 382, 200, 26);
        Price(page, 24, 236, "Enter race", UIConstants.CASH_ICON + " 45K", "Affordable, the one main action", true);
        Price(page, 276, 150, "", UIConstants.TOKEN_ICON + " 140", "Affordable");
        // The red comes from a colour tag in the price text itself. The button stays enabled,
        // because a price that is too high still leads somewhere.
        Price(page, 442, 150, "", UIConstants.TOKEN_ICON + " <color=#F45353>420</color>",
            "Too dear: still opens the shop");

        page.Heading("Tabs, toggles, steppers").At(24, 510, 400, 26);
        page.Tabs(tabs =>
        {
            tabs.Tab(out _, "Offers");
            tabs.Tab(out var hoveredTab, "Hovered");
            hoveredTab.Node.Add<VisualStateForcer>().State = 1;
            tabs.Tab(out var carsTab, "Cars").With(out HorizontalGroup _);
            // A second builder on the tab's own node makes the badge a child of the tab, so it is
            // placed within the tab and not on the page.
            new UIBuilder(carsTab.Node).Badge(out var badge).Size(20, 20);
            badge.Count = 2;
            badge.IsOnTab = true;
            tabs.Tab(out var locked, "Tier 4", "lock");
            locked.Interactable = false;
        }).At(32, 548, 560, 40);
        page.Switch(out var music).At(20, 610, 64, 40);
        music.SetWithoutEvent(true);
        page.TextLine("Music", TextColour.Bone).At(96, 618, 90, 23);
        page.Switch(out _).At(162, 610, 64, 40);
        page.TextLine("Vibration", TextColour.Bone).At(238, 618, 90, 23);
        page.Stepper(out var stepper).At(330, 606, 160, 48);
        stepper.Setup([4, 5, 6, 7], null, null, 2);
        page.Input(out var input).At(514, 606, 110, 48);
        input.Text = "Corvane";
        page.Slider(out var slider).At(24, 664, 600, 40);
        slider.NormalizedValue = .58f;

        page.Heading("Stat bars").At(664, 20, 200, 26);
        page.Column(column =>
        {
            // The three changes are a gain, a loss and none, so the bars show each case of
            // ShowValueChange.
            Stat(column, "Overtaking", 84, 3, "84");
            Stat(column, "Qualifying", 74, -2, "74");
            Stat(column, "Reliability", 62, 0, "62%");
            column.Segments(out var races, 8);
            races.FilledCount = 6;
            column.Small("Races left on a contract", TextColour.Faint);
        }, 9).At(664, 58, 280, 180);
        page.Segments(out var patience, 4, true).At(664, 243, 60, 16);
        patience.FilledCount = 3;
        page.Small("Patience", TextColour.Faint).At(728, 242, 100, 18);

        page.Heading("Amounts and time").At(984, 20, 260, 26);
        string[] resourceAmountTexts =
        [
            UIConstants.CASH_ICON + " 12.48M",
            UIConstants.TOKEN_ICON + " 340",
            UIConstants.CASH_ICON + " <color=#83D457>+458K</color>",
            UIConstants.CASH_ICON + " <color=#F45353>-45K</color>",
            UIConstants.STAFF_ICON + " 4",
            UIConstants.TOURNAMENT_TOKEN_ICON + " 1,250",
            UIConstants.INSTANT_RESEARCH_TOKEN_ICON + " 5",
            UIConstants.RESEARCH_POINTS_ICON + " 86",
        ];
        // Fills two columns row by row. Amount 5, for example, lands in the second column of the
        // third row, at x = 984 + 145 = 1129 and y = 58 + 2 * 35 = 128.
        for (var i = 0; i < resourceAmountTexts.Length; i++)
            page.Name(resourceAmountTexts[i]).At(984 + i % 2 * 145, 58 + i / 2 * 35, 150, 22);
        page.Countdown(out _, "04:12").At(984, 202, 120, 40);
        page.Small("Until a race", TextColour.Faint).At(984, 245, 110, 18);
        page.Icon("clock", 16).At(1101, 223, 16, 16);
        page.Name("3h 20m").At(1126, 220, 90, 22);
        page.Small("Everything else", TextColour.Faint).At(1101, 245, 130, 18);

        page.Heading("Plates and badges").At(664, 292, 260, 26);
        // Classes are numbered from 0, so 0 to 8 appear as A to I. The step equals the width of a
        // badge, which leaves no gap between them.
        for (var i = 0; i < 9; i++)
        {
            page.Put<ChampionshipClassBadge>("Class", out var badge).At(661 + i * 42, 330, 42, 30);
            badge.Class = i;
        }
        page.Small("Championship classes A to I", TextColour.Faint).At(664, 369, 300, 18);
        page.Row(row =>
        {
            row.Tag(out _, "4", Theme.Bone, true).Size(46, 36);
            row.Tag(out _, "7", Theme.FromHex("138A84"), true).Size(46, 36);
            row.Tag(out _, "+12");
            row.Tag(out _, "12% less");
            row.Tag(out _, "Car 01", Theme.NeutralBackgroundColour);
            row.Badge(out var count);
            count.Count = 2;
            // This badge gets no count, only the waiting mark, to show the look that differs from
            // the numbered badge before it.
            row.Badge(out var badgeForWaitingReward);
            badgeForWaitingReward.Waiting = true;
            row.Icon("check", 16, TextColour.Good);
            row.Name("Kept", TextColour.Good);
            row.Icon("lock", 16, TextColour.Soft);
            row.Name("Tier 4", TextColour.Soft);
        }, 14).At(668, 404, 600, 36);

        page.Heading("Race control").At(664, 466, 260, 26);
        // The messages are 50 apart and 42 high, which leaves a gap of 8 between them.
        LayoutRaceControlMessage(page, 504, Theme.Yellow, "flag", "Yellow flag", "Turn 7. No overtaking.");
        LayoutRaceControlMessage(page, 554, Theme.Yellow, "safetycar", "Safety car",
            "In this lap. Pit stops cost less time.", true);
        LayoutRaceControlMessage(page, 604, Theme.Good, "flag", "Green flag", "Racing again.");
        LayoutRaceControlMessage(page, 654, Theme.Bone, "chequered", "Finish", "Sabandi wins. 14 cars still racing.");
    }

    /// <summary>
    /// Places a pay button and its explanation at fixed heights, so all samples share one row. The
    /// width applies to the button only: the explanation is always 200 wide, so a long one under
    /// the button at 276 would run into the next sample at 442.
    /// </summary>
    private static void Price(UIBuilder page, float x, float width, string text, string price, string explanation,
        bool isMainButton = false)
    {
        // The price label is found by its name, "Price", among what Pay has built, so this depends
        // on that name staying the same.
        page.Pay(out _, text, isMainButton).At(x, 420, width, 48).GetComponent<Label>(out var label, "Price");
        label.Text = price;
        // Icons inside the price are sprites in its text. They are tinted only on the main button
        // and otherwise keep their own colours.
        label.ShouldTintSprites = isMainButton;
        page.Small(explanation, TextColour.Faint).At(x, 476, 200, 18);
    }

    /// <summary>
    /// The bar's length comes from the value on a scale of 0 to 100, while the text is passed
    /// separately. That lets reliability show "62%" and the others a bare number. instantSet is
    /// switched on before Setup, so it already holds when the value arrives.
    /// </summary>
    private static void Stat(UIBuilder column, string name, int value, int change, string text)
    {
        column.Add(out UIFrontendStatBar bar).Height(33);
        bar.instantSet = true;
        bar.statTitle.Text = name;
        bar.statTitle.Color = Theme.Bone;
        bar.Setup(value, 0, 100);
        bar.ShowValueChange(change);
        bar.Text = text;
    }

    private static void LayoutRaceControlMessage(UIBuilder page, float y, SKColor colour, string icon, string title,
        string text, bool isStriped = false)
    {
        page.Add(out RaceControlMessage box).At(664, y, 592, 42);
        box.Setup(colour, icon, title, text, isStriped);
    }

    private static void LayoutCardSamples(UIBuilder page)
    {
        // Each entry selects both the driver and the number passed with it, so a new order moves
        // whole cards without changing them. Six cards of 196 with five gaps of 11 take 1231 of
        // the row's 1240.
        int[] order = [0, 1, 2, 3, 4, 5];
        page.Row(row =>
        {
            foreach (var i in order)
            {
                row.Add(out DriverCard card).Size(196, 300);
                // The second argument runs 9, 7, 6, 5, 4, 3: every card after the first is lowered
                // by one more, which skips 8.
                card.Setup(DriverCardData.FromDriver(SampleGameData.Drivers[i], 9 - i - (i > 0 ? 1 : 0)));
            }
        }, 11).At(24, 24, 1240, 300);
        page.Small(
            "Driver card in six qualities. The sky behind the head climbs from night to sunset as quality rises.",
            TextColour.Faint).At(24, 334, 900, 18);
        page.Row(row =>
        {
            row.Add(out StrategyCard strategy);
            strategy.Setup(SampleGameData.Strategies[0]);
            row.Add(out UIEngineInfoWidget engine);
            engine.Setup("Brimway V6", "Italy", 338, 352, new(Theme.FromHex("FF7A45"), Theme.Bone, 0, 3),
                [new("spanner", "Reliability", "72%"), new("fuel", "Fuel efficiency", "59%")],
                [("wet", Theme.Bone, false), ("smooth", Theme.Bone, true)],
                [(EngineMode.Overtake, true), (EngineMode.Medium, true), (EngineMode.EcoMode, false)]);
            row.Add(out UIPart part);
            part.Setup(PartOrTrophy.Gearbox, "Gearbox", 12,
                [new("speed", "Performance", "+64"), new("spanner", "Reliability", "78%")]);
        }, 16).At(24, 372, 1240, 324);
    }

    private static void LayoutSymbolSamples(UIBuilder page)
    {
        page.Heading("Tyres").At(24, 20, 200, 26);
        // These ten numbers, the names and the amounts left are parallel lists, shown from left to
        // right. Compound numbers don't follow that order: the first tyre is compound 7, "Hyper
        // soft", and the seventh is compound 8, "Super hard". A new tyre needs an entry in all
        // three lists and a higher loop limit.
        int[] compounds = [7, 0, 1, 2, 3, 4, 8, 5, 6, 9];
        string[] compoundNames =
        [
            "Hyper soft", "Ultra soft", "Super soft", "Soft", "Medium", "Hard", "Super hard", "Intermediate", "Wet",
            "All weather"
        ];
        float[] left = [1, .9f, .75f, .62f, .8f, .45f, 1, .66f, .88f, .3f];
        for (var i = 0; i < 10; i++)
        {
            // Icon and name share a centre line: 48 + 31 and 20 + 59 are both 79 for the first
            // tyre.
            page.Put<TyreIcon>("Tyre", out var tyre).At(48 + i * 124.4f, 57, 62, 62);
            tyre.Compound = compounds[i];
            tyre.Left = left[i];
            page.Text(out _, compoundNames[i], TextStyles.Small, TextColour.Soft, Align.Centre)
                .At(20 + i * 124.4f, 125, 118, 18);
        }

        page.Heading("Portraits").At(24, 162, 200, 26);
        for (var i = 0; i < 12; i++)
        {
            page.Put<HeadPortrait>("Head", out var head).At(24 + i * 103.5f, 198, 94, 94);
            // There are twelve heads but only the first ten teams are used, so the last two heads
            // wear the colours of teams 0 and 1. ElementAt throws if there are fewer than ten
            // teams.
            var team = TeamLogos.GetLogo(TeamLogos.TeamNames.ElementAt(i % 10));
            var staff = i is 9 or 10;
            // The list holds each quality from 0 to 5 at least once.
            head.Quality = new[] { 3, 3, 5, 2, 4, 2, 1, 0, 1, 0, 0, 1 }[i];
            // The with expression makes a changed copy, so the shared sample portraits keep their
            // own clothes. Heads 9 and 10 are staff, and they also get the headset.
            head.Look = SampleGameData.SamplePortraits[i] with
            {
                PrimaryClothesColour = team.Primary,
                SecondaryClothesColour = team.Secondary,
                TertiaryClothesColour = team.Tertiary,
                Staff = staff,
                HasHeadset = staff,
            };
        }

        page.Heading("Teams").At(24, 312, 200, 26);
        // Counts the teams along a single row that never wraps. The logo must be placed before the
        // name, because placing the name moves the counter on. Ten teams end at 20 + 9 * 124.4 +
        // 118 = 1257.6.
        var column = 0;
        foreach (var name in TeamLogos.TeamNames)
        {
            page.Put<LogoGraphic>("Logo", out var logo).At(50 + column * 124.4f, 350, 60, 60);
            logo.Look = TeamLogos.GetLogo(name);
            page.Text(out _, name, TextStyles.Small, TextColour.Soft, Align.Centre)
                .At(20 + column++ * 124.4f, 417, 118, 18);
        }

        page.Heading("Circuits").At(24, 454, 200, 26);
        // The counter starts again for the circuits, which wrap after four. Two rows of four stay
        // clear of the flags that begin at 864.
        column = 0;
        foreach (var venue in Enum.GetValues<SimCircuit.ECircuit>().Take(8))
        {
            page.Put<CircuitOutlineGraphic>("Circuit", out var circuit)
                .At(24 + column % 4 * 207, 491 + column / 4 * 88, 100, 70);
            circuit.Outline = CircuitDetailsLookup.GetOutline(new() { CircuitEnum = (int)venue });
            // The counter goes up only after both coordinates have used it, since arguments are
            // evaluated from left to right. Circuit 5 has its name at x = 144 + 207 = 351 and y =
            // 517 + 88 = 605.
            page.Small($"{venue}").At(144 + column % 4 * 207, 517 + column++ / 4 * 88, 70, 18);
        }

        page.Heading("Flags").At(864, 454, 200, 26);
        string[] countries =
        [
            "Italy", "France", "Belgium", "Ireland", "Germany", "Netherlands", "Austria", "Spain", "Poland", "Japan",
            "Sweden", "Finland", "Denmark", "Norway", "Switzerland", "UK", "Brazil", "Portugal", "USA", "Canada",
            "SouthAfrica", "Australia", "China", "SouthKorea",
        ];
        // Eight flags fill a row, so the 24 countries take three. Flag 10 sits at x = 864 + 2 *
        // 50.7 = 965.4 and y = 492 + 35 = 527.
        for (var i = 0; i < countries.Length; i++)
        {
            page.Flag(out var flag, 36).At(864 + i % 8 * 50.7f, 492 + i / 8 * 35, 36, 25.2f);
            flag.SetNationality(countries[i]);
        }
        page.Heading("Quality").At(864, 605, 200, 26);
        for (var i = 0; i < 6; i++)
        {
            // Declared inside the loop so that each painter below captures the colours of its own
            // field, even if it paints after the loop has ended.
            var quality = Theme.GetRarityColours(i);
            page.Put<Graphic>("Quality", out var field).At(864 + i * 66.4f, 642, 58, 32);
            field.Painter = (canvas, rect) => canvas.Fill(rect,
                ShapeUtility.HorizontalGradient(rect, [quality.Dark, quality.Medium, quality.Light]), 4);
            // The name is looked up with the same index as the colours, so both must list the
            // qualities in the same order.
            page.Text(out _, RarityNames.Keys[i], TextStyles.NameSmall, TextColour.Soft)
                .At(864 + i * 66.4f, 681, 66, 18);
        }
    }

    /// <summary>Shows a control permanently as if the pointer were over it or pressed it.</summary>
    private sealed class VisualStateForcer : Component
    {
        /// <summary>
        /// 1 forces hover and 2 forces press; any other value, including the default 0, forces
        /// neither.
        /// </summary>
        public int State;

        /// <summary>
        /// Callers set State only after Add has returned, so it is read here and not while the
        /// component is being added. The node must also hold a Control, or this fails on null.
        /// </summary>
        protected override void OnBegin() =>
            Get<Control>()!.VisualState.ForceState(hover: State == 1, press: State == 2);
    }
}
