using Tests.Interface;
using VLTShared;
using ECircuit = VLTShared.Circuit.ECircuit;
using EnergyMode = VLTShared.ERSController.Mode;

namespace Tests.Hud;

public sealed class RaceDisplayTests : InterfaceTest
{
    [Fact]
    public void The_board_agrees_with_the_race_at_any_moment()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var board = ((SessionHUD)UIManager.instance.currentScreen!).driverStandingsWidget;
        for (var moment = 0; moment < 10; moment++)
        {
            Run.World.RunFrames(36);
            // Stores the standings before the frame, because each frame draws them before the race moves on.
            var standings = RaceDisplay.Race!.Standings.Select(car => (car.LastName, IsPlayers: car.IsPlayers, car.Position)).ToArray();
            Run.World.RunFrames(1);
            Assert.Equal(standings.Select(car => car.LastName), board.driverEntry.Select(row => row.driverNameLabel.Text));
            Assert.Equal(standings.Where(car => car.IsPlayers).Select(car => car.Position),
                board.driverEntry.Select((row, i) => row.highlightedBacking.Highlighted ? i + 1 : 0).Where(place => place > 0));
        }
    }

    [Fact]
    public void A_choice_for_one_car_stays_open_when_the_other_one_is_out()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var consoles = ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets;
        consoles[1].driverActions.OnPitButton();
        consoles[0].SetState(UISessionDriverWidget.State.Retired, false);
        Assert.True(consoles[1].pitWidget.IsOpen);
        consoles[1].SetState(UISessionDriverWidget.State.Retired, false);
        Assert.False(consoles[1].pitWidget.IsOpen);
    }

    [Fact]
    public void A_panel_stays_where_it_opens_though_a_mode_has_just_been_named()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var console = ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets[0];
        console.styleButton.Click();
        console.strategyRollover.strategyButtons[(int)DrivingStyle.Attack].Click();
        console.driverActions.OnPitButton();
        Run.World.RunFrames(2);
        var bounds = console.pitWidget.Node.Rect.PlaceInParent;
        Run.World.RunFrames(90);
        Assert.Equal((bounds, true), (console.pitWidget.Node.Rect.PlaceInParent, console.pitWidget.IsOpen));
    }

    [Fact]
    public void An_electric_race_has_its_own_board()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var board = ((SessionHUD)UIManager.instance.currentScreen!).driverStandingsWidget;
        ((SimulatedRaceView)RaceDisplay.Race!).IsElectric = true;
        board.OnEnter();
        var leader = RaceDisplay.Race!.Standings[0];
        Assert.Equal((leader.ThreeLetters, $"{(int)(leader.FuelLevel * 100 + .5f)}%"), (board.driverEntry[0].driverNameLabel.Text, board.driverEntry[0].batteryChargeLabel?.Text));
        Assert.Equal(20, board.driverEntry.Count(row => row.Node.Active));
    }

    /// <summary>
    /// The button for stored energy is disabled until the car's first lap
    /// is over, because the car wouldn't accept the order before that.
    /// </summary>
    [Fact]
    public void Stored_energy_can_be_used_once_the_cars_own_first_lap_is_over()
    {
        Run.Open(nameof(UIScreenType.SessionHUD));
        var console = ((SessionHUD)UIManager.instance.currentScreen!).sessionDriverWidgets[1];
        HeadlessRace race;
        var seed = 3;
        do
        {
            race = new(new RaceSetup(ECircuit.Tondela) { Laps = 4, WeatherCurve = -1 }, new FieldOfTeams(), seed++);
            while (race.Session.lap < 2) race.RunFrame();
            RaceDisplay.StandaloneRace = new SimulatedRaceView(race);
            console.OnEnter();
        }
        // The leader finishes his first lap together with the race, so this needs a race in which the car doesn't lead.
        while (console.vehicle!.Position == 1);
        Run.World.RunFrames(2);
        Assert.Equal((0, false), (console.vehicle!.Lap, console.ersWidget.modeToggles[(int)EnergyMode.Hybrid].Interactable));
        while (console.vehicle.Lap == 0) race.RunFrame();
        Run.World.RunFrames(2);
        Assert.True(console.ersWidget.modeToggles[(int)EnergyMode.Hybrid].Interactable);
    }

    [Theory]
    [InlineData(.004f, "+0.00")]
    [InlineData(-.005f, "0.00")]
    [InlineData(-0f, "+0.00")]
    [InlineData(-.25f, "-0.25")]
    [InlineData(1.5f, "+1.50")]
    public void Laps_of_fuel_carry_their_sign(float laps, string text) => Assert.Equal(text, RaceDisplay.Signed(laps));
}
