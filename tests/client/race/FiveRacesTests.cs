namespace Tests;

public class FiveRacesTests
{
    [Fact]
    public void Five_races_in_a_row_add_up_whichever_way_each_of_them_ends()
    {
        using var run = new RaceRun();
        int Contract() => RaceRun.Game.player.team.driver1!.contractRaceCount;
        long Money() => RaceRun.Game.financeManager.Get(Career.CurrencyType.Money);
        var races = Contract();

        // Driven to the flag.
        run.CareerRace();
        run.ToPodium();
        run.ContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 1, Contract());

        // Given up on the way.
        run.MoveClock();
        run.CareerRace();
        run.RunUntil(() => RaceRun.View.Lap == 1);
        var display = run.CurrentScreen<SessionHUD>();
        foreach (var button in new[] { display.MenuOptionsButton, display.optionsMenu.forfeitRaceButton, display.optionsMenu.confirmForfeitButton }) run.Press(button);
        run.CurrentScreen<HomeScreen>();
        races = Contract();

        // The window is closed: the computer drives on, and the result counts.
        run.MoveClock();
        run.CareerRace();
        run.RunUntil(() => RaceRun.View.Lap == 1);
        run.Close();
        run.Notice().OnContinueButton();
        run.ContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 1, Contract());

        // The process is killed: the fee comes back, and nothing else has happened.
        var money = Money();
        run.MoveClock();
        run.CareerRace();
        run.RunUntil(() => RaceRun.View.Lap == 1);
        run.Restart();
        run.Notice().continueButton!.Click();
        run.RunUntil(() => Money() == money);
        Assert.Equal(races - 1, Contract());

        // And the next one is as good as the first.
        run.MoveClock();
        run.CareerRace();
        run.ToPodium();
        run.ContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 2, Contract());
    }
}
