/*
 * Compares what the widgets of the session screen show with the state of the race behind it. The
 * screen tests open the SessionHUD through Run, take a widget from the current screen, and then
 * operate it by buttons, state changes or frames run with Run.World. Where a widget takes up a
 * change only in a frame or in OnEnter, the test has to run that before it checks anything. The
 * last theory needs no screen and checks only how a signed number is written.
 */
using Tests.Interface;
using VLTShared;
using ECircuit = VLTShared.Circuit.ECircuit;
using EnergyMode = VLTShared.ERSController.Mode;

namespace Tests.Hud;

public sealed class RaceDisplayTests : InterfaceTest
{
    [Fact]
    public void The_standings_board_matches_the_race_at_any_moment()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var board = ((SessionHUD)UIManager.instance.currentScreen!).driverStandingsWidget;
        // Each pass runs 36 frames and then one more, so the board is compared at frames 37, 74
        // and so on up to 370.
        for (var checkIndex = 0; checkIndex < 10; checkIndex++)
        {
            Run.World.RunFrames(36);
            // Stores the standings before the next frame runs. That frame
            // first shows these standings, and only then changes them.
            var standings = RaceHudUtility.Race!.Standings
                .Select(car => (car.LastName, IsPlayers: car.IsPlayerCar, car.Position)).ToArray();
            Run.World.RunFrames(1);
            // Comparing the whole sequences of names checks the order of the rows and their number
            // at once.
            Assert.Equal(standings.Select(car => car.LastName),
                board.driverEntry.Select(row => row.driverNameLabel.Text));
            // A highlighted row gives its place counted from 1, any other row gives 0 and is
            // dropped. With the player's cars in places 4 and 9, both sides have to be [4, 9].
            Assert.Equal(standings.Where(car => car.IsPlayers).Select(car => car.Position),
                board.driverEntry.Select((row, i) => row.highlightedBacking.IsHighlighted ? i + 1 : 0)
                    .Where(place => place > 0));
        }
    }

    [Fact]
    public void An_open_pit_panel_stays_open_when_the_other_car_retires()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var driverWidgets = ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets;
        driverWidgets[1].driverActions.OnPitButton();
        driverWidgets[0].SetState(UISessionDriverWidget.State.Retired, false);
        Assert.True(driverWidgets[1].pitWidget.IsOpen);
        driverWidgets[1].SetState(UISessionDriverWidget.State.Retired, false);
        Assert.False(driverWidgets[1].pitWidget.IsOpen);
    }

    [Fact]
    public void An_open_pit_panel_does_not_move_after_the_driving_style_was_changed()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var driverWidget = ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets[0];
        driverWidget.styleButton.Click();
        driverWidget.strategyRollover.strategyButtons[(int)DrivingStyle.Attack].Click();
        driverWidget.driverActions.OnPitButton();
        // The position is read only after two frames, when the panel has been laid out. The 90
        // frames after that give a late movement time to show.
        Run.World.RunFrames(2);
        var bounds = driverWidget.pitWidget.Node.Rect.AreaInParent;
        Run.World.RunFrames(90);
        // IsOpen is compared too, because a closed panel could keep the same bounds and pass.
        Assert.Equal((bounds, true), (driverWidget.pitWidget.Node.Rect.AreaInParent, driverWidget.pitWidget.IsOpen));
    }

    [Fact]
    public void A_button_under_a_received_smiley_can_be_clicked()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var chat = ((SessionHUD)UIManager.instance.currentScreen!).chat;
        var smiley = chat.Node.GetFirstBelow<PlayerChatEntry>()!;
        smiley.SetEntry(1, Game.instance.player.team);
        Run.World.RunFrames(10);
        // Stretches the smiley so that it lies over the chat button. The click gets through only
        // if the smiley doesn't catch it.
        smiley.Node.Rect.Fill();
        Assert.True(Run.World.CanClick(chat.chatButton.Node));
    }

    [Fact]
    public void An_electric_race_has_its_own_standings_board_with_battery_charges()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var board = ((SessionHUD)UIManager.instance.currentScreen!).driverStandingsWidget;
        ((SimulatedRaceView)RaceHudUtility.Race!).HasElectricCars = true;
        // The race became electric after the screen was opened, so the board has to be entered
        // again to take that up.
        board.OnEnter();
        var leader = RaceHudUtility.Race!.Standings[0];
        // Adding .5 before the cast rounds to the nearest percent: a level of .876 gives 88.1 and
        // is shown as 88%.
        Assert.Equal((leader.ThreeLetterName, $"{(int)(leader.FuelLevel * 100 + .5f)}%"),
            (board.driverEntry[0].driverNameLabel.Text, board.driverEntry[0].batteryChargeLabel?.Text));
        Assert.Equal(20, board.driverEntry.Count(row => row.Node.Active));
    }

    /// <summary>
    /// The button for stored energy is disabled until the car's first lap
    /// is over, because the car wouldn't accept the order before that.
    /// </summary>
    [Fact]
    public void Stored_energy_can_be_used_as_soon_as_the_cars_own_first_lap_is_over()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var driverWidget = ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets[1];
        HeadlessRace race;
        var seed = 3;
        // Tries seeds from 3 upwards. Each pass runs a new race until its lap counter reaches 2
        // and stops at the first one in which the widget's car isn't in first place.
        do
        {
            race = new(new RaceDefinition(ECircuit.Tondela) { Laps = 4, WeatherCurve = -1 }, new TeamGeneratorOptions(),
                seed++);
            while (race.Session.lap < 2) race.RunFrame();
            // The override has to be set before OnEnter, which makes the widget take its vehicle
            // from the displayed race.
            RaceHudUtility.DisplayedRaceOverride = new SimulatedRaceView(race);
            driverWidget.OnEnter();
        }
        // The race counts its laps by the leader, so the test needs a race in which the player's car doesn't lead.
        while (driverWidget.vehicle!.Position == 1);
        Run.World.RunFrames(2);
        // The completed laps are checked as well, to prove that this car is still in its first lap
        // although the race counts lap 2.
        Assert.Equal((0, false),
            (driverWidget.vehicle!.CompletedLaps,
                driverWidget.ersWidget.modeToggles[(int)EnergyMode.Hybrid].Interactable));
        while (driverWidget.vehicle.CompletedLaps == 0) race.RunFrame();
        // The loop above advances the race directly, so the interface needs frames of its own to
        // update the toggle.
        Run.World.RunFrames(2);
        Assert.True(driverWidget.ersWidget.modeToggles[(int)EnergyMode.Hybrid].Interactable);
    }

    /// <summary>
    /// The plus sign belongs to zero and everything above it, so .004 keeps it although it is
    /// rounded to 0.00. A negative value that is rounded to zero loses its minus and gets no plus,
    /// while negative zero counts as zero.
    /// </summary>
    [Theory]
    [InlineData(.004f, "+0.00")]
    [InlineData(-.005f, "0.00")]
    [InlineData(-0f, "+0.00")]
    [InlineData(-.25f, "-0.25")]
    [InlineData(1.5f, "+1.50")]
    public void Fuel_differences_in_laps_are_shown_with_a_sign(float laps, string text) =>
        Assert.Equal(text, RaceHudUtility.Signed(laps));
}
