using VLTShared;

namespace Tests;

/// <summary>What a race leaves behind when it ends before its flag, and what the next one makes of that.</summary>
public class NextRaceTests
{
    private static global::Game Game => RaceRun.Game;

    public enum Way { Menu, Restart }

    private static void Leave(RaceRun run, Way way)
    {
        run.Until(() => RaceRun.View.Lap >= 1);
        if (way == Way.Restart)
        {
            var left = Game;
            App.instance.RestartGame(false, true);
            run.Until(() => global::Game.IsActive() && Game != left);
        }
        else
        {
            var display = run.At<SessionHUD>();
            foreach (var button in new[] { display.MenuOptionsButton, display.optionsMenu.forfeitRaceButton, display.optionsMenu.confirmForfeitButton }) run.Press(button);
        }
        run.At<HomeScreen>();
    }

    [Theory]
    [InlineData(Way.Menu, GameModes.Championship)]
    [InlineData(Way.Restart, GameModes.Championship)]
    [InlineData(Way.Menu, GameModes.Exhibition)]
    [InlineData(Way.Menu, null)]
    [InlineData(Way.Restart, null)]
    public void At_home_nothing_is_left_of_a_race_that_was_not_driven_to_its_end(Way way, GameModes? kind)
    {
        using var run = new RaceRun();
        UsageConsent.Answer(true);
        Services.Current.ArrangeMatches = options => options with { Laps = 5 };
        if (kind is { } mode) run.CareerRace(mode);
        else run.Race(new(4, Laps: 5));
        Leave(run, way);

        var session = Game.sessionManager;
        Assert.Equal((null, SessionManager.Flag.None, 0, 0, null), (session.raceOrders, session.flag, session.standings.Count, Game.vehicleManager.vehicleCount, Game.localSimManager.quickRace));
        Assert.Null(Services.Current.RaceStep);
    }

    [Fact]
    public void Orders_and_points_are_those_of_the_race_in_hand()
    {
        using var run = new RaceRun();
        run.CareerRace();
        RaceRun.Session.GetPointsForPosition(1, GameModes.Championship, null);
        Leave(run, Way.Menu);

        run.Rest();
        Services.Current.ArrangeMatches = options => options with { Laps = 5 };
        run.CareerRace(GameModes.Exhibition);
        var car = RaceRun.View.Cars.First(car => car.IsPlayers);
        run.Until(() => car.Lap == 1);
        car.Orders!.Pit(VLTShared.TyreSet.Compound.Hard, false, null);
        run.Until(() => car.Stops == 1, 3000);
        Assert.Equal(VLTShared.TyreSet.Compound.Hard, car.Tyres);
        var shown = RaceRun.Session.GetPointsForPosition(1, GameModes.Exhibition, null);
        RaceRun.Session.CacheRacePoints(GameModes.Exhibition, null);
        Assert.Equal(RaceRun.Session.GetPointsForPosition(1, GameModes.Exhibition, null), shown);
    }
}
