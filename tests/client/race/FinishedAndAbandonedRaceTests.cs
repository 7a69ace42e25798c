namespace Tests;

public class FinishedAndAbandonedRaceTests
{
    [Fact]
    public void Five_races_in_a_row_are_counted_correctly_however_each_of_them_ends()
    {
        using var run = new RaceTestFixture();
        int Contract() => RaceTestFixture.Game.player.team.driver1!.contractRaceCount;
        long Money() => RaceTestFixture.Game.financeManager.Get(Career.CurrencyType.Money);
        var races = Contract();

        // The first race is driven to the end.
        run.StartCareerRace();
        run.RunToPodium();
        run.PressContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 1, Contract());

        // The second race is given up.
        run.AdvanceClock();
        run.StartCareerRace();
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == 1);
        var hud = run.CurrentScreen<SessionHUD>();
        foreach (var button in new[]
            { hud.MenuOptionsButton, hud.optionsMenu.forfeitRaceButton, hud.optionsMenu.confirmForfeitButton })
            run.Press(button);
        run.CurrentScreen<HomeScreen>();
        races = Contract();

        // The player closes the game during the third race. The game
        // simulates the rest of the race without him, and the result counts.
        run.AdvanceClock();
        run.StartCareerRace();
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == 1);
        run.CloseAndRestartGame();
        run.WaitForMessage().OnContinueButton();
        run.PressContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 1, Contract());

        // The game's process is killed during the fourth race. The entry fee is refunded, and nothing else changes.
        var money = Money();
        run.AdvanceClock();
        run.StartCareerRace();
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == 1);
        run.RestartGame();
        run.WaitForMessage().continueButton!.Click();
        run.RunUntil(() => Money() == money);
        Assert.Equal(races - 1, Contract());

        // The fifth race works as well as the first one.
        run.AdvanceClock();
        run.StartCareerRace();
        run.RunToPodium();
        run.PressContinueUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        Assert.Equal(races - 2, Contract());
    }
}
