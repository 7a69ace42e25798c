/*
 * Exercises the race HUD and the tyre selection screen from the player's side, along with the
 * calculations behind them. The tests of TyrePlan, RaceHudUtility.FormatTyreLifeRange and
 * WeatherLapData pass in plain numbers and need no screen. One test lays out a small radial panel
 * of its own. The remaining ones open a screen with Run.Open, take their widgets from
 * Manager.currentScreen and then click, press keys or call the widgets directly. Animations,
 * timers and layout advance only as RunFrames or RunUntil lets frames pass, so the order of
 * action, frames and assertion matters.
 */
using System.Numerics;
using Tests.Interface;
using Change = WeatherLapData.WaterLevelChange;
using Compound = VLTShared.TyreSet.Compound;
using Tread = VLTShared.TyreSet.Tread;
using TreadCosts = VLTShared.WrongTreadTimeLosses;

namespace Tests.Hud;

public sealed class HudPartTests : InterfaceTest
{
    /// <summary>
    /// Gives the button a target whose geometry is fixed here, so the expected results don't depend
    /// on the layout of a real menu.
    /// </summary>
    private sealed class TestRadialPanel : UIRadialPanel
    {
        public UIRadialSubButton[] Options = [];

        /// <summary>
        /// The order matters: the test data refers to the left option as 0 and to the right one as
        /// 1. Both are 40 wide and high, with centres 45 from the middle, which leaves a gap of 50
        /// between them.
        /// </summary>
        protected override void Layout(UIBuilder ui)
        {
            ui.Node.Rect.Size = new(160, 160);
            Options = ui.AddMany<UIRadialSubButton>(2);
            Options[0].Node.Rect.PlaceInCentre(40, 40, -45);
            Options[1].Node.Rect.PlaceInCentre(40, 40, 45);
        }
    }

    /// <summary>
    /// Points are relative to the centre of the panel. (-50, 5) is within the left option and (40,
    /// -20) on the edge of the right one. (10, 10) falls into the gap between them and (70, 0) lies
    /// 5 beyond the right option's edge, so both expect -1, which means none.
    /// </summary>
    [Theory]
    [InlineData(-50, 5, 0)]
    [InlineData(40, -20, 1)]
    [InlineData(10, 10, -1)]
    [InlineData(70, 0, -1)]
    public void The_nearest_option_of_a_radial_menu_is_selected(float x, float y, int option)
    {
        var radialPanel = AddToEmptyPage<TestRadialPanel>();
        var button = AddToEmptyPage<UIRadialButton>();
        button.targetPanel = radialPanel;
        radialPanel.SetActive(true);
        // FindNearestOption reports no option as null. The index is used only if it isn't
        // negative, so -1 never reaches the array.
        Assert.Equal(option < 0 ? null : radialPanel.Options[option], button.FindNearestOption(new Vector2(x, y)));
    }

    /// <summary>Soft tyres last two laps, medium ones three, hard ones four. A pit stop costs 25 seconds.</summary>
    [Theory]
    [InlineData("000", Compound.Medium)]
    [InlineData("00055", Compound.Medium)] // Soft tyres would need a stop before the rain, and another one in it.
    [InlineData("000055", Compound.Hard)]
    [InlineData("0055", Compound.Soft)]
    [InlineData("5555", Compound.Intermediate)]
    [InlineData("0002", Compound.Hard)] // A shower on the last lap is not worth a stop.
    public void The_recommended_tyres_last_until_the_next_necessary_pit_stop(string water, Compound expected)
    {
        // The lambdas give a set's life in laps, the seconds it loses per lap and the water on a
        // lap. Soft, medium and hard last 2, 3 and 4 laps and lose 0, .4 and .8 seconds. For
        // "00055", medium covers the three dry laps for 1.2 seconds, and the rain then calls for a
        // stop anyway. For "0002", hard runs through for 3.2 seconds, far less than a stop for 25.
        // Laps are cut to whole numbers to find their digit, so they must stay below water.Length.
        var tyrePlan = new TyrePlan(
            [Compound.Soft, Compound.Medium, Compound.Hard, Compound.Intermediate, Compound.Wet],
            set => 2 + Math.Min(2, set - Compound.Soft), (set, _) => .4f * (set - Compound.Soft), water.Length,
            lap => (water[(int)lap] - '0') / 10f,
            new(25, LapProgressAtEntry: 1, LapProgressAtExit: 0, UsualLossSeconds: 25, SafetyCarLapsLeft: 0),
            crewWorkSeconds: 0);
        Assert.Equal(expected, tyrePlan.First);
    }

    /// <summary>
    /// Time that a car loses on all tyres is lost with or without a
    /// pit stop, so it mustn't change which tyres are recommended.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(15)]
    public void The_tyre_advice_stays_the_same_if_all_kinds_of_tyres_are_equally_slower(
        float secondsLostOnEveryCompound)
    {
        // One hard set loses 4 x .8 = 3.2 seconds, and two soft ones lose the 3 of the stop
        // between them, so the stop gains a mere .2. The shared loss adds 0 or 60 seconds to both
        // sides. It would matter only if the plan wrongly left it out for the fifth of a lap
        // between .9 and .1, where 15 a lap comes to 3 seconds, the whole price of the stop.
        var tyrePlan = new TyrePlan([Compound.Soft, Compound.Hard], set => set == Compound.Soft ? 2 : 4,
            (set, _) => secondsLostOnEveryCompound + (set == Compound.Soft ? 0 : .8f), laps: 4, _ => 0,
            new(3, LapProgressAtEntry: .9f, LapProgressAtExit: .1f, UsualLossSeconds: 3, SafetyCarLapsLeft: 0),
            crewWorkSeconds: 1);
        Assert.Equal(Compound.Hard, tyrePlan.First);
    }

    /// <summary>
    /// Soft tyres last one lap, hard ones the whole race. A pit stop costs 2 seconds. To be recommended, it
    /// must gain at least 3 seconds, or 6 if it changes tyres that are only one lap old.
    /// </summary>
    [Theory]
    [InlineData(2.5f, Compound.Hard, 2)]
    [InlineData(4, Compound.Soft, 1)]
    public void Tyres_are_fitted_for_only_one_lap_if_that_gains_a_lot_of_time(float secondsLostPerLapOnHardTyres,
        Compound expected, int laps)
    {
        // Soft tyres can't last both laps, so beginning on them means a stop after one. Hard tyres
        // lose 2 x 2.5 = 5 seconds in the first case, less than the 6 required, and stay on for 2
        // laps. In the second case they lose 2 x 4 = 8, so the stop pays.
        var tyrePlan = new TyrePlan([Compound.Soft, Compound.Hard], set => set == Compound.Soft ? 1 : 9,
            (set, _) => set == Compound.Soft ? 0 : secondsLostPerLapOnHardTyres, laps: 2, _ => 0,
            new(2, LapProgressAtEntry: 1, LapProgressAtExit: 0, UsualLossSeconds: 2, SafetyCarLapsLeft: 0),
            crewWorkSeconds: 0);
        Assert.Equal((expected, laps), (tyrePlan.First, tyrePlan.FirstTyreSetLaps));
    }

    /// <summary>
    /// The puddles dry within a third of the first lap. Even so, a car on the grid should begin on intermediate tyres:
    /// on dry ones, it would start slowly and then be stuck behind other cars. Any other car can use dry tyres.
    /// </summary>
    [Theory]
    [InlineData(true, Compound.Intermediate)]
    [InlineData(false, Compound.Soft)]
    public void Puddles_at_the_start_affect_the_tyre_advice_only_for_cars_that_start_from_the_grid(bool starts,
        Compound expected)
    {
        // Wear and pace are the same for both compounds, which leaves the water, .4 until .3 of
        // the lap and then 0, to decide. Only a car on the grid gets a function as the last
        // argument. Null makes the plan treat the car as one that is already racing.
        var tyrePlan = new TyrePlan([Compound.Soft, Compound.Intermediate], _ => 9, (_, _) => 0, laps: 1,
            lap => lap < .3f ? .4f : 0,
            new(3, LapProgressAtEntry: 1, LapProgressAtExit: 0, UsualLossSeconds: 3, SafetyCarLapsLeft: 0),
            crewWorkSeconds: 1, starts ? _ => 0 : null);
        Assert.Equal(expected, tyrePlan.First);
    }

    /// <summary>
    /// Parts of a lap are dropped, except just below a whole one: 1.9 still gives 1, but 1.94 gives
    /// 2. The lower end falls further behind as the number grows, from 1 - 2 to 3 - 5, and below 2
    /// laps only one number is left.
    /// </summary>
    [Theory]
    [InlineData(.9f, "0")]
    [InlineData(1.9f, "1")]
    [InlineData(2, "1 - 2")]
    [InlineData(1.94f, "1 - 2")]
    [InlineData(4.7f, "2 - 4")]
    [InlineData(5, "3 - 5")]
    public void The_remaining_life_of_tyres_is_shown_as_a_range_of_laps(float laps, string range) =>
        Assert.Equal(range, RaceHudUtility.FormatTyreLifeRange(laps));

    [Fact]
    public void The_pit_panel_changes_nothing_until_tyres_are_chosen()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var driverWidget = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[0];
        var panel = driverWidget.pitWidget;
        driverWidget.driverActions.pitStrategyButton.Click();
        Run.World.RunFrames(5);
        // With the panel just opened, the toggle of the current tyres is on although no compound
        // is chosen. The confirm button must go by the choice, not by the toggle.
        Assert.Equal((true, false, null),
            (panel.tyreWidget.currentTyre.toggle.On, panel.confirmPitButton.Interactable,
                panel.tyreWidget.chosenCompound));
        // Exactly one set may be recommended. The current tyres have a widget of their own outside
        // the list and are added because the advice may be to stay on them.
        Assert.Single(panel.tyreWidget.tyreWidgets.Append(panel.tyreWidget.currentTyre),
            tyre => tyre.isRecommendedObject.IsSelfActive);

        foreach (var tyre in panel.tyreWidget.tyreWidgets)
        {
            tyre.toggle.Click();
            Run.World.RunFrames(2);
            // Compares the choice and the button together, since a choice that can't be confirmed
            // would be as wrong as a button without one.
            Assert.Equal((tyre.compound, true), (panel.tyreWidget.chosenCompound, panel.confirmPitButton.Interactable));
        }
    }

    [Fact]
    public void Comments_on_tyres_fit_on_their_labels_in_every_language()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var driverWidget = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[0];
        driverWidget.driverActions.pitStrategyButton.Click();
        Run.World.RunFrames(5);
        var card = driverWidget.pitWidget.tyreWidget.tyreWidgets[0];
        // Otherwise the panel would hide recommendations and warnings that don't apply in this race.
        driverWidget.pitWidget.tyreWidget.Enabled = false;
        foreach (var language in Localisation.supportedLanguages)
        foreach (var tyreComment in new[] { card.isRecommendedObject, card.weatherWarning, card.notRecommendedObject })
        {
            // Comes before the frames below, which lay out the label in the new language. Measured
            // earlier, it could still have the size of the previous text.
            Localisation.SetCurrentLanguage(language, load: true);
            tyreComment.SetActive(true);
            Run.World.RunFrames(2);
            var label = tyreComment.Get<Engine.Label>()!;
            // A text can fail in two ways, by being cut off or by having a word split between
            // lines. The message quotes the text, since the loops cover many.
            Assert.False(label.IsTruncated || label.HasSplitWord, label.Text);
        }
    }

    /// <summary>
    /// Only the difference from the previous lap counts: .21 - .1 = .11 is rapid, .05 is a normal
    /// rise, -.02 a fall, and -.005 too little to mention. Lap 0 reports None whatever its water,
    /// as nothing comes before it.
    /// </summary>
    [Theory]
    [InlineData(0, .5f, 0, Change.None)]
    [InlineData(3, .21f, .1f, Change.IncreasingRapidly)]
    [InlineData(3, .15f, .1f, Change.Increasing)]
    [InlineData(3, .1f, .12f, Change.Decreasing)]
    [InlineData(3, .1f, .105f, Change.None)]
    public void The_water_level_rises_and_falls_in_steps(int lap, float water, float previousWater, Change change)
    {
        var data = new WeatherLapData();
        data.Setup(lap, water, previousWater);
        Assert.Equal(change, data.waterLevelChange);
    }

    [Fact]
    public void Radio_messages_open_only_on_a_click_unless_the_player_wants_them_opened_automatically()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var driverWidget = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[1];
        var first = driverWidget.radioMessages[0];
        var second = driverWidget.radioMessages[1];
        first.SetupNewMessage(driverWidget.vehicle!, "Box, box.", Texts.Tyres);
        second.SetupNewMessage(driverWidget.vehicle!, "Save fuel.", Texts.Tyres);
        Run.World.RunFrames(2);
        Assert.False(first.messageContainer.Active || second.messageContainer.Active);
        Run.World.Click(first.openButton.Node);
        Run.World.RunFrames(5);
        Run.World.Click(second.openButton.Node);
        Run.World.RunFrames(5);
        // Only one message of a car stays: opening the second removes the first altogether.
        Assert.Equal((false, true), (first.Node.IsSelfActive, second.messageContainer.Active));
        // A click on a message also turns the camera to the car that sent it.
        Assert.True(driverWidget.vehicle!.IsFollowedByCamera);

        second.OnCloseButton();
        // Moves the camera to the first car, because the message below comes from the second one
        // and must be seen not to take it over.
        RaceHudUtility.Race!.GetPlayersCars().First().FollowWithCamera();
        PreferencesScreen.autoOpenRadioMessagesPreference.Value = true;
        first.SetupNewMessage(driverWidget.vehicle!, "Box, box.", Texts.Tyres);
        // Checked without running a frame, so opening must happen within SetupNewMessage and not
        // in a later update.
        Assert.True(first.messageContainer.Active);
        Assert.False(driverWidget.vehicle!.IsFollowedByCamera, "Nobody loses the car that he watches to a message.");
    }

    [Fact]
    public void A_new_radio_message_closes_that_of_the_other_car_and_Escape_removes_both()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        PreferencesScreen.autoOpenRadioMessagesPreference.Value = true;
        var driverWidgets = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets;
        var messages = driverWidgets.Select(driverWidget => driverWidget.radioMessages[0]).ToArray();

        (bool, bool)[] States() =>
        [
            .. messages.Select(radioMessage =>
                (radioMessage.isShown, radioMessage.isShown && radioMessage.messageContainer.Active))
        ];

        // The messages have to come one after the other, with frames in between, because it is the
        // arrival of the second that closes the first.
        foreach (var driverWidget in driverWidgets)
        {
            driverWidget.radioMessages[0].SetupNewMessage(driverWidget.vehicle!, "Box, box.", Texts.Tyres, true);
            Run.World.RunFrames(2);
        }
        // The first message is closed but still shown, the second is open. The expected list has
        // two entries, so it also relies on there being two driver widgets.
        Assert.Equal([(true, false), (true, true)], States());
        Run.World.TapKey(Engine.Key.Escape);
        Run.World.RunFrames(2);
        Assert.Equal([(false, false), (false, false)], States());
    }

    [Fact]
    public void A_radio_message_closes_by_itself_without_closing_an_open_menu()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var driverWidget = ((SessionHUD)Manager.currentScreen!).sessionDriverWidgets[0];
        var message = driverWidget.radioMessages[0];
        message.SetupNewMessage(driverWidget.vehicle!, "Box, box.", Texts.Tyres);
        // Just short of the message's time, which ends somewhere between 270 and 330 frames after
        // it arrives.
        Run.World.RunFrames(9 * 30);
        Assert.True(message.Node.IsSelfActive);
        // A second radio message replaces the text of the first one. Even
        // so, the panel closes when the first message's time is over.
        message.SetupNewMessage(driverWidget.vehicle!, "The tyres are gone.", Texts.Tyres, isCallToPits: true);
        Assert.Equal("The tyres are gone.", message.messageText.Text);
        Run.World.RunFrames(2 * 30);
        Assert.False(message.Node.IsSelfActive);

        message.SetupNewMessage(driverWidget.vehicle!, "Box, box.", Texts.Tyres);
        Run.World.RunFrames(2);
        Run.World.Click(message.openButton.Node);
        // Stays open for 360 frames, longer than a message that nobody opens, so the click must
        // have extended its time.
        Run.World.RunFrames(12 * 30);
        Assert.True(message.messageContainer.Active);
        // Opens a menu of the same driver widget. The 150 frames that follow are enough for the
        // message to go, and the menu has to survive that.
        driverWidget.engineButton.Click();
        Run.World.RunFrames(5 * 30);
        Assert.False(message.Node.IsSelfActive);
        Assert.True(driverWidget.strategyRollover.IsOpen());
    }

    [Fact]
    public void A_dry_race_shows_no_weather_forecast_until_a_car_is_on_the_wrong_tyres()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var hud = (SessionHUD)Manager.currentScreen!;
        Run.World.RunFrames(40);
        // The 40 frames give the HUD time to show a forecast if it were going to, so its absence
        // means something.
        Assert.False(hud.newWeatherWidget.Node.IsSelfActive);

        RaceHudUtility.Race!.GetPlayersCars().First().DriverOrderReceiver!.Pit(VLTShared.TyreSet.Compound.Wet, false,
            null);
        // The pit order is carried out only when the car gets to its stop, so the warning is
        // awaited for up to 2500 frames instead of being checked at once.
        Assert.True(Run.World.RunUntil(() => hud.newWeatherWidget.driverWarnings[0].Active, 2500));
    }

    [Fact]
    public void Tyres_promise_no_better_start_where_players_always_start_in_the_middle()
    {
        Run.Open(nameof(UIScreenType.TyreSelectScreen));
        var tyres = ((TyreSelectScreen)Manager.currentScreen!).driverTyreWidgets[0];
        // Must hold before the rules change. Otherwise the second check would pass even if the
        // display never appeared at all.
        Assert.True(IsPowerShown());
        // Switches the running game to a ruleset with reversed qualifying. If no ruleset had this
        // type, Find would return null and the test would end with an exception.
        MultiplayerGame.instance.circuitDetails!.rulesetID = (short)Game.instance.titleDataManager.rulesets!
            .Find(rules => rules.qualifying == (int)VLTShared.RaceRules.RuleType.Qualifying_Reverse)!.id;
        // Sets the same compound again, only to make the widget work out its display under the new
        // rules.
        tyres.SetTyre(tyres.tyreCompound);
        Assert.False(IsPowerShown());

        // The advantage can be shown in two places, and either one counts as a promise, so both
        // must be gone.
        bool IsPowerShown() => tyres.qualifyingWidget.IsSelfActive || tyres.tyre.qualifyingPower.Node.Active;
    }

    [Fact]
    public void The_forecast_names_the_first_lap_with_different_weather()
    {
        Run.Open(nameof(UIScreenType.TyreSelectScreen));
        var weather = Game.instance.sessionManager.eventDetails.weather;
        var laps = Game.instance.sessionManager.lapCount;
        var forecastCount = 0;
        for (var curve = 0; curve < VLTShared.RaceBalancingValues.WeatherCurveNames.Count(); curve++)
        {
            weather.SelectWeatherCurve(curve);
            // The row is built on a node of its own, apart from the open screen, so the curves
            // don't leave labels behind for each other.
            var row = new Engine.Node("Row");
            new WeatherForecastRow(new UIBuilder(row)).Setup();
            // If the row names no lap, the weather doesn't change within the range of the forecast,
            // so there is nothing to check for this weather curve.
            if (row.GetAllBelow<Engine.Label>().Find(label => label.Text.Contains("from lap")) is not { } change)
                continue;
            // Expects the first lap whose weather differs from that of lap 1. A label that ends in
            // "from lap 7" yields 7 as its last word. If the weather never changed, First would
            // throw and expose the false announcement.
            Assert.Equal(Enumerable.Range(1, laps).First(lap => IsRaining(lap) != IsRaining(1)),
                int.Parse(change.Text.Split(' ')[^1]));
            forecastCount++;
        }
        // Guards against a test that checks nothing because every curve was skipped.
        Assert.True(forecastCount > 0);

        // A lap is judged by the moment it starts: in a race of 20 laps, lap 11 is at 10 / 20 =
        // .5. Only dry against wet matters here, so a change from one kind of rain to another is
        // ignored.
        bool IsRaining(int lap) => weather.GetRainAtNormalizedTime((lap - 1f) / laps)
            != VLTShared.SessionWeatherDetails.RainType.None;
    }

    [Fact]
    public void During_a_race_a_further_notice_waits_until_there_is_room_on_the_page()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var hud = (SessionHUD)Manager.currentScreen!;
        var notices = hud.eventWidgets.OfType<UISessionNoticeWidget>().ToArray();
        // Waits until the notice about the sponsor's target has appeared and disappeared by itself. Otherwise it
        // would take up some of the room for the notices that this test shows.
        Assert.True(Run.World.RunUntil(() => FindNotice<UISessionTargetWidget>().Node.IsSelfActive, 900));
        // Has to follow the wait for the appearance, since it would otherwise be true before the
        // notice had even come.
        Assert.True(Run.World.RunUntil(() => !notices.Any(notice => notice.Node.IsSelfActive), 900));
        var laps = FindNotice<UISessionRemainingLapsWidget>();
        FindNotice<UISessionFastestLapWidget>().OnFastestLapChanged(RaceHudUtility.Race!.Standings[0]);
        FindNotice<UISessionDriverEliminatedWidget>().OnDriverEliminated(RaceHudUtility.Race!.Standings[0]);
        hud.sessionWinnerWidget.SetActive(true);
        // Asks for room only after the others have taken it, which is what makes this notice the
        // one that waits.
        laps.Show();
        Run.World.RunFrames(30);
        // After 30 frames, two notices are up and the one about the laps is queued, not dropped.
        // Within 60 more, room must become free and it must show up by itself.
        Assert.Equal((2, false, true),
            (notices.Count(notice => notice.Node.IsSelfActive), laps.Node.IsSelfActive, laps.isWaitingForScreenSpace));
        Run.World.RunFrames(2 * 30);
        Assert.True(laps.Node.IsSelfActive);

        T FindNotice<T>() => notices.OfType<T>().Single();
    }

    [Fact]
    public void A_race_notice_moves_up_smoothly_when_the_one_above_it_disappears()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var notices = ((SessionHUD)Manager.currentScreen!).eventWidgets.OfType<UISessionNoticeWidget>().ToArray();
        var upperNotice = notices.OfType<UISessionFastestLapWidget>().Single();
        var lowerNotice = notices.OfType<UISessionRemainingLapsWidget>().Single();
        // Waits until the notice about the sponsor's target has come and gone, because it would move the two
        // notices that this test compares. It appears once the standings haven't changed for a while.
        Assert.True(Run.World.RunUntil(() => notices.OfType<UISessionTargetWidget>().Single().Node.IsSelfActive, 900));
        Assert.True(Run.World.RunUntil(() => !notices.Any(notice => notice.Node.IsSelfActive), 900));
        // Shown before the lower notice, so that it also disappears before it and leaves a gap to
        // close.
        upperNotice.OnFastestLapChanged(RaceHudUtility.Race!.Standings[0]);
        lowerNotice.Show();
        Run.World.RunFrames(60);
        Assert.True(upperNotice.Node.IsSelfActive && lowerNotice.Node.IsSelfActive);
        var places = new List<float>();
        // Records the height once per frame until the lower notice is gone, which covers the
        // moment when the upper one disappears.
        while (lowerNotice.Node.IsSelfActive)
        {
            places.Add(lowerNotice.Node.Rect.ScreenPosition.Y);
            Run.World.RunFrames(1);
        }
        // Pairs each place with the next: 100, 100, 90 gives steps of 0 and 10. Signs are dropped,
        // so a detour would lengthen the sum instead of cancelling out.
        var steps = places.Zip(places.Skip(1), (from, to) => MathF.Abs(to - from)).ToArray();
        // A notice that stayed where it was would have a sum of 0 and fail the first condition.
        // One that jumped the whole way in one frame would exceed the 15 allowed by the second.
        Assert.True(steps.Sum() is > 30 and < 60 && steps.Max() < 15,
            $"It goes {steps.Sum()}, up to {steps.Max()} in a frame.");
    }
}
