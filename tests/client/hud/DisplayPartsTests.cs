/*
 * Checks parts of the race HUD and the forecast on the tyre selection screen. Some tests only feed
 * numbers into TyrePlan, RaceDisplay.LapRange or WeatherLapData and compare the result. The radial
 * test builds its own small panel. The tests of whole widgets open a screen with Run.Open, cast
 * Manager.currentScreen to its type and work the widgets by clicks, keys or direct calls. They
 * then advance the world with RunFrames or RunUntil where a result needs time to show, so the
 * frame counts are part of what is tested.
 */
using System.Numerics;
using Tests.Interface;
using Change = WeatherLapData.WaterLevelChange;
using Compound = VLTShared.TyreSet.Compound;
using Tread = VLTShared.TyreSet.Tread;
using TreadCosts = VLTShared.TreadCosts;

namespace Tests.Hud;

public sealed class DisplayPartsTests : InterfaceTest
{
    /// <summary>
    /// A minimal panel with two options in known places, so that the expected option can be worked
    /// out by hand: the centres lie 45 to the left and 45 to the right of the middle.
    /// </summary>
    private sealed class Ring : UIRadialPanel
    {
        /// <summary>
        /// Stays empty until Layout has run, so the test may index it only after the panel has been
        /// put in place.
        /// </summary>
        public UIRadialSubButton[] Options = [];

        protected override void Layout(Ui ui)
        {
            ui.Node.Rect.Size = new(160, 160);
            Options = ui.Many<UIRadialSubButton>(2);
            Options[0].Node.Rect.Centre(40, 40, -45);
            Options[1].Node.Rect.Centre(40, 40, 45);
        }
    }

    /// <summary>
    /// The points are measured from the middle of the ring, and -1 stands for no option. (40, -20)
    /// lies about 21 from the centre of the right option and still means it. (70, 0) is 25 away on
    /// the outer side and (10, 10) about 36 away on the inner side, and neither means an option.
    /// </summary>
    [Theory]
    [InlineData(-50, 5, 0)]
    [InlineData(40, -20, 1)]
    [InlineData(10, 10, -1)]
    [InlineData(70, 0, -1)]
    public void The_nearest_option_of_a_ring_is_meant(float x, float y, int option)
    {
        var ring = Put<Ring>();
        var button = Put<UIRadialButton>();
        button.targetPanel = ring;
        ring.SetActive(true);
        // The condition keeps -1 from being used as an index and turns it into the null that
        // Nearest must return.
        Assert.Equal(option < 0 ? null : ring.Options[option], button.Nearest(new Vector2(x, y)));
    }

    /// <summary>Soft tyres last two laps, medium ones three, hard ones four. A pit stop costs 25 seconds.</summary>
    [Theory]
    [InlineData("000", Compound.Medium)]
    [InlineData("00055", Compound.Medium)]     // Soft tyres would need a stop before the rain, and another one in it.
    [InlineData("000055", Compound.Hard)]
    [InlineData("0055", Compound.Soft)]
    [InlineData("5555", Compound.Intermediate)]
    [InlineData("0002", Compound.Hard)]        // A shower on the last lap is not worth a stop.
    public void The_recommended_tyres_last_until_the_next_stop_is_due_anyway(string water, Compound expected)
    {
        // A set's life is 2 laps plus its step from soft, capped at 2 steps, and a step costs .4
        // seconds a lap. A digit is the water on that lap in tenths, so 5 means .5. For "000",
        // medium costs 3 x .4 = 1.2 seconds and hard 2.4, while soft needs a stop for 25. For
        // "000055", hard lasts exactly the four dry laps. The lap is cut to a whole index, so it
        // must stay below water.Length.
        var plan = new TyrePlan([Compound.Soft, Compound.Medium, Compound.Hard, Compound.Intermediate, Compound.Wet], set => 2 + Math.Min(2, set - Compound.Soft),
            (set, _) => .4f * (set - Compound.Soft), water.Length, lap => (water[(int)lap] - '0') / 10f, new(25, Entry: 1, Exit: 0, UsualCost: 25, SlowFor: 0), work: 0);
        Assert.Equal(expected, plan.First);
    }

    /// <summary>
    /// Time that is lost on all tyres doesn't make a pit stop cheaper, because
    /// a stop's cost is measured against a car that loses this time, too.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(15)]
    public void What_all_tyres_cost_alike_makes_no_stop_cheaper(float all)
    {
        // Over four laps, hard tyres lose 4 x .8 = 3.2 seconds and two soft sets only the 3 of the
        // stop, a gain of .2 that is too small. From Entry .9 to Exit .1 is a fifth of a lap,
        // where 15 a lap makes 3 seconds. If the plan credited the stop with these, it would look
        // free and soft would win.
        var plan = new TyrePlan([Compound.Soft, Compound.Hard], set => set == Compound.Soft ? 2 : 4, (set, _) => all + (set == Compound.Soft ? 0 : .8f),
            laps: 4, _ => 0, new(3, Entry: .9f, Exit: .1f, UsualCost: 3, SlowFor: 0), work: 1);
        Assert.Equal(Compound.Hard, plan.First);
    }

    /// <summary>
    /// Soft tyres last one lap, hard ones the whole race. A pit stop costs 2 seconds and must gain one more, and
    /// three on top if it changes tyres that are only one lap old.
    /// </summary>
    [Theory]
    [InlineData(2.5f, Compound.Hard, 2)]
    [InlineData(4, Compound.Soft, 1)]
    public void A_set_is_fitted_for_one_lap_only_where_that_wins_a_lot(float hard, Compound expected, int laps)
    {
        // Two laps on hard tyres lose 5 seconds in the first case and 8 in the second. Changing
        // soft ones after a single lap must be worth 2 + 1 + 3 = 6, so 5 keeps the hard set for
        // both laps and 8 justifies the stop.
        var plan = new TyrePlan([Compound.Soft, Compound.Hard], set => set == Compound.Soft ? 1 : 9, (set, _) => set == Compound.Soft ? 0 : hard,
            laps: 2, _ => 0, new(2, Entry: 1, Exit: 0, UsualCost: 2, SlowFor: 0), work: 0);
        Assert.Equal((expected, laps), (plan.First, plan.FirstLaps));
    }

    /// <summary>The puddles have dried after a third of the lap, but a car that starts on the grid loses time for most of the lap.</summary>
    [Theory]
    [InlineData(true, Compound.Intermediate)]
    [InlineData(false, Compound.Soft)]
    public void Puddles_on_the_grid_count_for_who_starts_there(bool starts, Compound expected)
    {
        // Both compounds last 9 laps and lose nothing by themselves, so only the water can decide.
        // The last argument is a function for a car on the grid and null for any other car, and is
        // the only thing that differs between the cases.
        var plan = new TyrePlan([Compound.Soft, Compound.Intermediate], _ => 9, (_, _) => 0, laps: 1, lap => lap < .3f ? .4f : 0,
            new(3, Entry: 1, Exit: 0, UsualCost: 3, SlowFor: 0), work: 1, starts ? _ => 0 : null);
        Assert.Equal(expected, plan.First);
    }

    /// <summary>
    /// The upper end is the number of laps rounded down, with some tolerance: 4.7 gives 4 and 1.9
    /// gives 1, but 1.94 already counts as 2. With an upper end below 2, a single number is shown
    /// instead of a range.
    /// </summary>
    [Theory]
    [InlineData(.9f, "0")]
    [InlineData(1.9f, "1")]
    [InlineData(2, "1 - 2")]
    [InlineData(1.94f, "1 - 2")]
    [InlineData(4.7f, "2 - 4")]
    [InlineData(5, "3 - 5")]
    public void The_life_of_tyres_is_a_range(float laps, string range) => Assert.Equal(range, RaceDisplay.LapRange(laps));

    [Fact]
    public void The_pit_panel_changes_nothing_until_a_set_is_chosen()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var console = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[0];
        var panel = console.pitWidget;
        console.driverActions.pitStrategyButton.Click();
        Run.World.RunFrames(5);
        // The tyres on the car are marked as the current state, but that doesn't count as a
        // choice: chosen stays null, and so there is nothing to confirm.
        Assert.Equal((true, false, null), (panel.tyreWidget.currentTyre.toggle.On, panel.confirmPitButton.Interactable, panel.tyreWidget.chosen));
        // The current set is not among tyreWidgets and has to be appended, because the one
        // recommendation may be to keep it.
        Assert.Single(panel.tyreWidget.tyreWidgets.Append(panel.tyreWidget.currentTyre), tyre => tyre.isRecommendedObject.ActiveSelf);

        foreach (var tyre in panel.tyreWidget.tyreWidgets)
        {
            // The clicks follow each other without a reset, so every set must also replace the
            // choice made before it.
            tyre.toggle.Click();
            Run.World.RunFrames(2);
            Assert.Equal((tyre.compound, true), (panel.tyreWidget.chosen, panel.confirmPitButton.Interactable));
        }
    }

    [Fact]
    public void No_language_cuts_what_is_said_of_a_set_of_tyres()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var console = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[0];
        console.driverActions.pitStrategyButton.Click();
        Run.World.RunFrames(5);
        var card = console.pitWidget.tyreWidget.tyreWidgets[0];
        console.pitWidget.tyreWidget.Enabled = false;    // otherwise the panel would hide recommendations and warnings that don't apply in this race
        foreach (var language in Localisation.supportedLanguages)
            foreach (var verdict in new[] { card.isRecommendedObject, card.weatherWarning, card.notRecommendedObject })
            {
                // The language has to be loaded before the frames run, so that the label is laid
                // out with the translated text when it is measured.
                Localisation.SetCurrentLanguage(language, load: true);
                verdict.SetActive(true);
                Run.World.RunFrames(2);
                var label = verdict.Get<Engine.Label>()!;
                // The label's text is the failure message, because it shows which language and
                // which verdict didn't fit.
                Assert.False(label.Truncated || label.BreaksWords, label.Text);
            }
    }

    /// <summary>
    /// Lap 0 has no lap before it, so even .5 is no change. A rise of .11 is rapid and one of .05
    /// is not. A fall of .02 counts, while one of .005 is too small to be reported.
    /// </summary>
    [Theory]
    [InlineData(0, .5f, 0, Change.None)]
    [InlineData(3, .21f, .1f, Change.IncreasingRapidly)]
    [InlineData(3, .15f, .1f, Change.Increasing)]
    [InlineData(3, .1f, .12f, Change.Decreasing)]
    [InlineData(3, .1f, .105f, Change.None)]
    public void Water_rises_and_falls_in_steps(int lap, float water, float before, Change change)
    {
        var data = new WeatherLapData();
        data.Setup(lap, water, before);
        Assert.Equal(change, data.waterLevelChange);
    }

    [Fact]
    public void A_message_keeps_its_words_until_it_is_opened_unless_the_player_wants_them_at_once()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var console = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[1];
        var (first, second) = (console.radioMessages[0], console.radioMessages[1]);
        first.SetupNewMessage(console.vehicle!, "Box, box.", Texts.Tyres);
        second.SetupNewMessage(console.vehicle!, "Save fuel.", Texts.Tyres);
        Run.World.RunFrames(2);
        // Both messages have arrived, but neither may unfold without a click.
        Assert.False(first.messageContainer.Active || second.messageContainer.Active);
        Run.World.Click(first.openButton.Node);
        Run.World.RunFrames(5);
        Run.World.Click(second.openButton.Node);
        Run.World.RunFrames(5);
        // Opening the second message must take the first one away entirely, not just fold it up.
        Assert.Equal((false, true), (first.Node.ActiveSelf, second.messageContainer.Active));
        Assert.True(console.vehicle!.IsFollowed);

        second.OnCloseButton();
        // The camera has to go to the other car first. Otherwise the last check couldn't tell
        // whether the message had moved it.
        RaceDisplay.Race!.PlayersCars().First().Follow();
        Engine.Preferences.SetInt(PreferencesScreen.autoOpenRadioMessagesPreference, 1);
        first.SetupNewMessage(console.vehicle!, "Box, box.", Texts.Tyres);
        // No frames run in between, so SetupNewMessage itself has to open the message.
        Assert.True(first.messageContainer.Active);
        Assert.False(console.vehicle!.IsFollowed, "Nobody loses the car that he watches to a message.");
    }

    [Fact]
    public void A_call_that_gives_way_to_the_other_cars_can_still_be_opened()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        Engine.Preferences.SetInt(PreferencesScreen.autoOpenRadioMessagesPreference, 1);
        var consoles = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets;
        // Reads the widgets afresh at every call, as (shown, unfolded) for each car. A message
        // that isn't shown counts as folded, whatever its container says.
        var calls = consoles.Select(console => console.radioMessages[0]).ToArray();
        (bool, bool)[] States() => [.. calls.Select(call => (call.isShown, call.isShown && call.messageContainer.Active))];
        foreach (var console in consoles)
        {
            console.radioMessages[0].SetupNewMessage(console.vehicle!, "Box, box.", Texts.Tyres, true);
            Run.World.RunFrames(2);
        }
        // The second call folds up the first one but leaves it on the page, where it can be opened
        // again.
        Assert.Equal([(true, false), (true, true)], States());
        Run.World.TapKey(Engine.Key.Escape);
        Run.World.RunFrames(2);
        Assert.Equal([(false, false), (false, false)], States());
    }

    [Fact]
    public void A_message_goes_by_itself_and_takes_no_choice_with_it()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var console = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[0];
        var message = console.radioMessages[0];
        message.SetupNewMessage(console.vehicle!, "Box, box.", Texts.Tyres);
        // A message lasts between 270 and 330 frames: it is still there after these 270 and gone
        // after 60 more.
        Run.World.RunFrames(9 * 30);
        Assert.True(message.Node.ActiveSelf);
        // A second radio message replaces the text of the first one, but isn't shown for any longer.
        message.SetupNewMessage(console.vehicle!, "The tyres are gone.", Texts.Tyres, wantsAnswer: true);
        Assert.Equal("The tyres are gone.", message.messageText.Text);
        Run.World.RunFrames(2 * 30);
        Assert.False(message.Node.ActiveSelf);

        message.SetupNewMessage(console.vehicle!, "Box, box.", Texts.Tyres);
        Run.World.RunFrames(2);
        Run.World.Click(message.openButton.Node);
        // 360 frames are more than an unopened message gets, so this shows that opening it
        // prolongs its stay.
        Run.World.RunFrames(12 * 30);
        Assert.True(message.messageContainer.Active);
        // Opens the strategy menu while the message is still unfolded. The menu must outlast the
        // message.
        console.engineButton.Click();
        Run.World.RunFrames(5 * 30);
        Assert.False(message.Node.ActiveSelf);
        Assert.True(console.strategyRollover.IsOpen());
    }

    [Fact]
    public void A_dry_race_shows_no_forecast_until_a_car_is_on_the_wrong_tyres()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var display = (SessionHUD)Manager.currentScreen!;
        Run.World.RunFrames(40);
        Assert.False(display.newWeatherWidget.Node.ActiveSelf);

        RaceDisplay.Race!.PlayersCars().First().Orders!.Pit(VLTShared.TyreSet.Compound.Wet, false, null);
        // The order doesn't change the tyres at once, so the limit leaves the car time to reach
        // the pits.
        Assert.True(Run.World.RunUntil(() => display.newWeatherWidget.driverWarnings[0].Active, 2500));
    }

    [Fact]
    public void The_forecast_names_the_first_lap_of_other_weather()
    {
        Run.Open(nameof(UIScreenType.TyreSelectScreen));
        var (weather, laps, told) = (Game.instance.sessionManager.eventDetails.weather, Game.instance.sessionManager.lapCount, 0);
        for (var curve = 0; curve < VLTShared.SimContent.WeatherCurveNames.Count(); curve++)
        {
            weather.SelectWeatherCurve(curve);
            var row = new Engine.Node("Row");
            new ForecastPlate(new Ui(row)).Setup();
            // If no text names a lap, the weather changes later than the team can foresee.
            if (row.Below<Engine.Label>().Find(label => label.Text.Contains("from lap")) is not { } change) continue;
            // The lap number is the last word of the label. If it rained on all laps or on none,
            // First would throw, so a change that never comes fails the test, too.
            Assert.Equal(Enumerable.Range(1, laps).First(lap => Rains(lap) != Rains(1)), int.Parse(change.Text.Split(' ')[^1]));
            told++;
        }
        // Curves without a named lap are skipped, so without this check the test could pass
        // without having compared anything.
        Assert.True(told > 0);

        // Looks at the start of the lap as a share of the race: of 10 laps, lap 1 is at 0 and lap
        // 6 at .5. All kinds of rain count alike, so heavier rain is no change.
        bool Rains(int lap) => weather.GetRainAtNormalizedTime((lap - 1f) / laps) != VLTShared.SessionWeatherDetails.RainType.None;
    }

    [Fact]
    public void A_fourth_banner_waits_until_there_is_room()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var display = (SessionHUD)Manager.currentScreen!;
        var notices = display.eventWidgets.OfType<UISessionNoticeWidget>().ToArray();
        // Waits for the notice about the sponsor's target, which appears first, once the standings haven't changed for a while.
        Assert.True(Run.World.RunUntil(() => Find<UISessionTargetWidget>().Node.ActiveSelf, 900));
        // Works only after the wait above. Before the first notice has appeared, this condition
        // would be true at once.
        Assert.True(Run.World.RunUntil(() => !notices.Any(notice => notice.Node.ActiveSelf), 900));
        var laps = Find<UISessionRemainingLapsWidget>();
        Find<UISessionFastestLapWidget>().OnFastestLapChanged(RaceDisplay.Race!.Standings[0]);
        Find<UISessionDriverEliminatedWidget>().OnDriverEliminated(RaceDisplay.Race!.Standings[0]);
        display.sessionWinnerWidget.SetActive(true);
        // Comes last on purpose, as the three before it must already have taken the room.
        laps.Show();
        Run.World.RunFrames(30);
        Assert.Equal((2, false, true), (notices.Count(notice => notice.Node.ActiveSelf), laps.Node.ActiveSelf, laps.isWaiting));
        Run.World.RunFrames(2 * 30);
        Assert.True(laps.Node.ActiveSelf);

        T Find<T>() => notices.OfType<T>().Single();
    }

    [Fact]
    public void What_race_control_says_slides_up_when_the_line_above_it_goes()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var notices = ((SessionHUD)Manager.currentScreen!).eventWidgets.OfType<UISessionNoticeWidget>().ToArray();
        var (above, below) = (notices.OfType<UISessionFastestLapWidget>().Single(), notices.OfType<UISessionRemainingLapsWidget>().Single());
        // Waits for the notice about the sponsor's target, which appears once the
        // standings haven't changed for a while, because it would move the two others.
        Assert.True(Run.World.RunUntil(() => notices.OfType<UISessionTargetWidget>().Single().Node.ActiveSelf, 900));
        Assert.True(Run.World.RunUntil(() => !notices.Any(notice => notice.Node.ActiveSelf), 900));
        // The upper notice is started first so that it goes first, while the lower one is still
        // there to be watched.
        above.OnFastestLapChanged(RaceDisplay.Race!.Standings[0]);
        below.Show();
        Run.World.RunFrames(60);
        Assert.True(above.Node.ActiveSelf && below.Node.ActiveSelf);
        var places = new List<float>();
        while (below.Node.ActiveSelf)
        {
            places.Add(below.Node.Rect.ScreenPosition.Y);
            Run.World.RunFrames(1);
        }
        // The distance moved in each frame, without its direction, so that going back and forth
        // adds up as well.
        var steps = places.Zip(places.Skip(1), (from, to) => MathF.Abs(to - from)).ToArray();
        // The sum proves that the notice moves by about one line, and the maximum that it slides:
        // a single jump of 40 would pass the first check but not the second.
        Assert.True(steps.Sum() is > 30 and < 60 && steps.Max() < 15, $"It goes {steps.Sum()}, up to {steps.Max()} in a frame.");
    }
}
