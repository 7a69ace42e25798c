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

        // The first race is driven to the end.
        run.CareerRace();
        run.ToPodium();
        run.ContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 1, Contract());

        // The second race is given up.
        run.MoveClock();
        run.CareerRace();
        run.RunUntil(() => RaceRun.View.Lap == 1);
        var display = run.CurrentScreen<SessionHUD>();
        foreach (var button in new[] { display.MenuOptionsButton, display.optionsMenu.forfeitRaceButton, display.optionsMenu.confirmForfeitButton }) run.Press(button);
        run.CurrentScreen<HomeScreen>();
        races = Contract();

        // The player closes the game during the third race. The computer finishes it, and the result counts.
        run.MoveClock();
        run.CareerRace();
        run.RunUntil(() => RaceRun.View.Lap == 1);
        run.Close();
        run.Notice().OnContinueButton();
        run.ContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 1, Contract());

        // The game's process is killed during the fourth race. The entry fee is refunded, and nothing else changes.
        var money = Money();
        run.MoveClock();
        run.CareerRace();
        run.RunUntil(() => RaceRun.View.Lap == 1);
        run.Restart();
        run.Notice().continueButton!.Click();
        run.RunUntil(() => Money() == money);
        Assert.Equal(races - 1, Contract());

        // The fifth race works as well as the first one.
        run.MoveClock();
        run.CareerRace();
        run.ToPodium();
        run.ContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 2, Contract());
    }
}
