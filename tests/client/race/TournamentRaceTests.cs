using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Races of the weekly tournament, through the real game.</summary>
public class TournamentRaceTests
{
    private static global::Game Game => RaceRun.Game;

    /// <summary>Moves the clock to the first day of the next tournament, while the game is open.</summary>
    private static void GoToFirstDay(RaceRun run)
    {
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call =>
        {
            call.CareerProgress.Series = Game.titleDataManager.balanceDataTable.tournamentUnlockTier;
            call.CareerProgress.Championship = call.Series.Championships[0];
            call.CareerProgress.HasJoinedSeries = true;
        });
        run.Restart();
        var clock = Services.Current.Clock;
        run.MoveClock(TournamentClock.RaceDay(TournamentClock.At(clock.UtcNow).ID + 1, 0).AddHours(5) - clock.UtcNow);
        run.RunUntil(() => Game.tournamentManager is { TournamentActive: true, DayIndex: 0 });
    }

    [Fact]
    public void Nobody_is_called_to_a_race_while_he_is_with_friends()
    {
        using var run = new RaceRun();
        GoToFirstDay(run);
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddMinutes(10));
        // Automatic entry stays on after a restart.
        run.Restart();
        var (queue, clock) = (Game.raceQueueManager, Services.Current.Clock);
        Assert.True(queue.isNotifySet);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        run.CurrentScreen<LobbyScreen>();
        clock.Move(queue.GetTournamentNotifyTime() - clock.UtcNow);
        run.RunUntil(() => queue.notifyState == RaceQueueManager.TournamentNotifyState.Notifying);
        for (var frame = 0; frame < 30; frame++) run.Frame();
        Assert.False(queue.isInQueue);

        // If the player enters the race himself, he has to leave his friends first.
        queue.PayForRace(GameModes.Tournament, () => queue.Enter(GameModes.Tournament));
        run.Notice().OnContinueButton();
        run.RunUntil(() => queue.isInQueue);
        Assert.False(PlayWithFriends.IsPlayerInLobby());
    }

    [Fact]
    public void Whoever_is_called_at_the_door_of_his_friends_is_led_home()
    {
        using var run = new RaceRun();
        GoToFirstDay(run);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>();
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddSeconds(1));
        Services.Current.Clock.Move(TimeSpan.FromSeconds(2));
        run.RunUntil(() => Game.raceQueueManager.queuedMode == GameModes.Tournament);
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void A_race_stands_on_the_tournaments_pages_and_the_day_turns_while_they_are_open()
    {
        using var run = new RaceRun();
        GoToFirstDay(run);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 2 };
        run.CareerRace(GameModes.Tournament);
        run.ToPodium();
        run.CurrentScreen<RacePodiumScreen>();
        run.RunUntil(() => PostRaceRewards.mState == PostRaceRewards.State.Finished);
        var scored = PostRaceRewards.GetPostRaceRewards()!.TournamentPts;
        // The leaderboard after the race includes its result, and highlights the prize for the player's place.
        run.ContinueUntil(() => UIManager.instance.currentScreen is MastersLeaderboardScreen);
        var board = run.CurrentScreen<MastersLeaderboardScreen>();
        run.RunUntil(() => board.leaderboards.player.races_completed[0].Active && board.brackets.entries.Count(entry => entry.achieved.On) == 1);
        run.ContinueUntil(() => UIManager.instance.currentScreen is HomeScreen);
        Assert.True(scored > 0);
        Assert.Equal((1, scored), (Game.tournamentManager.RacesCompletedToday, Game.tournamentManager.PlayerPoints));

        UIManager.instance.ChangeScreen(UIScreenType.MastersEventScreen);
        var hub = run.CurrentScreen<MastersEventScreen>();
        run.RunUntil(() => Game.tournamentLeaderboards.Current.Own?.StatValue == scored);
        Assert.Equal($"{scored}", hub.points.Text);
        Services.Current.Clock.Move(TimeSpan.FromDays(1));
        run.RunUntil(() => hub.dayText.Text == "Day 2 of 5");
        Assert.Equal(0, Game.tournamentManager.RacesCompletedToday);

        // When the tournament's last day is over, the game opens the tournament's
        // shop, even from the calendar page. The Back button leads home from there.
        UIManager.instance.ChangeScreen(UIScreenType.MastersCalendarScreen);
        var calendar = run.CurrentScreen<MastersCalendarScreen>();
        // The player can switch automatic entry off, except in the last seconds before a race starts, so the clock moves past that.
        Services.Current.Clock.Move(Game.raceQueueManager.GetTimeTo(GameModes.Tournament));
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddMinutes(10));
        var automatic = calendar.dayEntries[1].notifyToggle;
        run.RunUntil(() => automatic.On);
        automatic.Click();
        Assert.False(automatic.On);
        Services.Current.Clock.Move(TimeSpan.FromDays(4));
        var shop = run.CurrentScreen<MastersStoreScreen>();
        run.MoveClock(TimeSpan.FromSeconds(1));
        Assert.True(shop.longStore.Node.Active);
        UIManager.instance.OnBackButton();
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void Whoever_hears_of_a_match_that_he_left_is_entered_for_the_tournament_afterwards()
    {
        using var run = new RaceRun();
        GoToFirstDay(run);
        Services.Current.ConfigureMatchServer = options => options with { Laps = 2 };
        run.CareerRace(GameModes.Tournament);
        run.LeaveMatch();
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddSeconds(1));
        Services.Current.Clock.Move(TimeSpan.FromSeconds(2));
        run.Notice().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        Assert.False(Game.raceQueueManager.isInQueue);
        run.ContinueUntil(() => UIManager.instance.currentScreen is HomeScreen);
        run.RunUntil(() => Game.raceQueueManager.queuedMode == GameModes.Tournament);
    }

    /// <summary>The time for automatic entry into a tournament race comes while the notice about the last race is on screen.</summary>
    [Fact]
    public void Whoever_hears_of_his_last_race_at_the_start_is_entered_for_the_tournament_afterwards()
    {
        using var run = new RaceRun();
        GoToFirstDay(run);
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call =>
        {
            PostRaceFunctions.Accept(call, new() { Mode = GameModes.Championship, Championship = call.CareerProgress.Championship, Series = call.CareerProgress.Series }, new() { D1Pos = 3, D2Pos = 12 });
            RaceSettlement.Settle(call);
        });
        run.Restart();
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddSeconds(1));
        Services.Current.Clock.Move(TimeSpan.FromSeconds(2));
        run.RunUntil(() => Game.raceQueueManager.notifyState == RaceQueueManager.TournamentNotifyState.Notifying);
        Assert.False(Game.raceQueueManager.isInQueue);
        run.Notice().OnContinueButton();
        run.RunUntil(() => Game.raceQueueManager.queuedMode == GameModes.Tournament, 600);
    }
}
