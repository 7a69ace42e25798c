/*
 * Drives the real client against an embedded backend and a movable clock to check how tournament
 * races are entered, scored and shown. Each test makes its own RaceTestFixture and first calls
 * MoveClockToFirstTournamentDay, which prepares the account, restarts the game and waits for an
 * active tournament. The tests then set a time for automatic entry or drive a race, shift the
 * clock, and run frames until the game has reacted. A clock shift alone changes nothing on screen,
 * so a wait follows before a result is read.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Races of the weekly tournament, through the real game.</summary>
public class TournamentRaceTests
{
    private static global::Game Game => RaceTestFixture.Game;

    /// <summary>Moves the clock to the first day of the next tournament, while the game is open.</summary>
    private static void MoveClockToFirstTournamentDay(RaceTestFixture run)
    {
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account =>
            {
                // The account is placed in the series that unlocks tournaments and in that series'
                // first championship, because a tournament can't become active for a player below
                // that tier.
                account.CareerProgress.Series = Game.titleDataManager.balanceDataTable.tournamentUnlockTier;
                account.CareerProgress.Championship = account.Series.Championships[0];
                account.CareerProgress.HasJoinedSeries = true;
            });
        // The account was changed on the server, behind the running client's back. The restart
        // makes the client load the new progress.
        run.RestartGame();
        var clock = Services.Current.Clock;
        // The target is five hours into day 0 of the tournament after the current one. Taking the
        // next ID gives a full tournament from its first day, whatever the clock showed before.
        // Subtracting the present time turns the target into a distance to advance.
        run.AdvanceClock(TournamentSchedule.GetRaceDayStart(TournamentSchedule.At(clock.UtcNow).ID + 1, 0).AddHours(5)
            - clock.UtcNow);
        run.RunUntil(() => Game.tournamentManager is { TournamentActive: true, DayIndex: 0 });
    }

    [Fact]
    public void Automatic_tournament_entry_does_not_take_a_player_out_of_a_lobby()
    {
        using var run = new RaceTestFixture();
        MoveClockToFirstTournamentDay(run);
        // Ten minutes leave room for the restart and for creating the lobby before automatic entry
        // comes due.
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddMinutes(10));
        // Automatic entry into tournament races stays on after a restart of the game.
        run.RestartGame();
        var queue = Game.raceQueueManager;
        var clock = Services.Current.Clock;
        Assert.True(queue.isNotifySet);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>().createLobbyButton.Click();
        run.CurrentScreen<LobbyScreen>();
        // The shift is the time that remains until automatic entry, so the clock lands on that
        // moment however long the steps above took.
        clock.ShiftTime(queue.GetTournamentNotifyTime() - clock.UtcNow);
        run.RunUntil(() => queue.notifyState == RaceQueueManager.TournamentNotifyState.Notifying);
        // Notifying only shows that the time has come. The extra 30 frames give a wrong entry the
        // chance to happen, which a check right after the state change could miss.
        for (var frame = 0; frame < 30; frame++) run.RunFrame();
        Assert.False(queue.isInQueue);

        // If the player enters the tournament race himself, he first has to leave his friends' lobby.
        queue.PayForRace(GameModes.Tournament, () => queue.EnterRaceQueue(GameModes.Tournament));
        // The message must be confirmed before the queue is entered. Waiting for isInQueue then
        // makes sure that the lobby is checked after the entry and not before it.
        run.WaitForMessage().OnContinueButton();
        run.RunUntil(() => queue.isInQueue);
        Assert.False(PlayWithFriends.IsPlayerInLobby());
    }

    [Fact]
    public void A_player_on_the_lobby_page_returns_to_the_home_screen_when_the_game_enters_him_for_a_tournament()
    {
        using var run = new RaceTestFixture();
        MoveClockToFirstTournamentDay(run);
        UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen);
        run.CurrentScreen<CreateLobbyScreen>();
        // Only the page for creating a lobby is open here and no lobby exists, so nothing holds
        // automatic entry back. The clock is moved two seconds, one past the time set.
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddSeconds(1));
        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(2));
        run.RunUntil(() => Game.raceQueueManager.queuedMode == GameModes.Tournament);
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void Tournament_pages_show_the_result_of_a_race_and_update_when_the_day_changes()
    {
        using var run = new RaceTestFixture();
        MoveClockToFirstTournamentDay(run);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 2 };
        run.StartCareerRace(GameModes.Tournament);
        run.RunToPodium();
        run.CurrentScreen<RacePodiumScreen>();
        run.RunUntil(() => PostRaceRewards.mState == PostRaceRewards.State.Finished);
        // The points are kept now, while the rewards of this race are finished, and are compared
        // below with the leaderboard, the manager and the event page.
        var scoredPoints = PostRaceRewards.GetPostRaceRewards()!.TournamentPts;
        // The leaderboard after the race includes its result, and highlights the prize for the player's place.
        run.PressContinueUntil(() => UIManager.instance.currentScreen is MastersLeaderboardScreen);
        var board = run.CurrentScreen<MastersLeaderboardScreen>();
        // The board fills in over several frames, so both conditions are polled together. Exactly
        // one prize bracket may be marked as achieved, so two highlighted brackets would never end
        // the wait.
        run.RunUntil(() =>
            board.leaderboards.player.races_completed[0].Active
            && board.brackets.entries.Count(entry => entry.achieved.On) == 1);
        run.PressContinueUntil(() => UIManager.instance.currentScreen is HomeScreen);
        Assert.True(scoredPoints > 0);
        // The tournament has just begun and this was its only race, so the day's count is 1 and
        // the total equals the points of that race.
        Assert.Equal((1, scoredPoints),
            (Game.tournamentManager.RacesCompletedToday, Game.tournamentManager.PlayerPoints));

        UIManager.instance.ChangeScreen(UIScreenType.MastersEventScreen);
        var eventScreen = run.CurrentScreen<MastersEventScreen>();
        // The text is compared only after the newest leaderboard holds the player's new score,
        // since the page could still show an older value until then.
        run.RunUntil(() => Game.tournamentLeaderboards.NewestLeaderboard.PlayerEntry?.StatValue == scoredPoints);
        Assert.Equal($"{scoredPoints}", eventScreen.points.Text);
        // One day later it is day 2. The count of races starts again at 0 for the new day.
        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(1));
        run.RunUntil(() => eventScreen.dayText.Text == "Day 2 of 5");
        Assert.Equal(0, Game.tournamentManager.RacesCompletedToday);

        // When the tournament's last day is over, the game opens the tournament's
        // shop, even from the calendar page. The Back button leads home from there.
        UIManager.instance.ChangeScreen(UIScreenType.MastersCalendarScreen);
        var calendarScreen = run.CurrentScreen<MastersCalendarScreen>();
        // Automatic entry can't be switched off in the last seconds before
        // a race starts, so the clock first moves past the next start.
        Services.Current.Clock.ShiftTime(Game.raceQueueManager.GetTimeToNextStart(GameModes.Tournament));
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddMinutes(10));
        // Index 1 is the second day, which is the current one after the shift above. Its toggle
        // turns on by itself once the page has noticed the time for automatic entry.
        var automaticEntryToggle = calendarScreen.dayEntries[1].automaticEntryToggle;
        run.RunUntil(() => automaticEntryToggle.On);
        automaticEntryToggle.Click();
        Assert.False(automaticEntryToggle.On);
        automaticEntryToggle.Click();
        // The first click switched automatic entry off without a question. The second opens this
        // dialog, which is kept so that it can be answered after the tournament has ended.
        var question = (MastersNotificationDialogBox)UIManager.instance.dialogBoxManager.openDialogs[^1];
        // Four days on from day 2 would be day 6 of a tournament of five days, so the last race is
        // over while the dialog is still open.
        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(4));
        var shopScreen = run.CurrentScreen<MastersStoreScreen>();
        // The tournament's last race has begun while the player was asked about automatic entry.
        question.OnContinueButton();
        // The late answer must not turn automatic entry on. The player gets a message instead,
        // which is closed next.
        Assert.False(Game.raceQueueManager.isNotifyActive);
        run.WaitForMessage().OnContinueButton();
        run.AdvanceClock(TimeSpan.FromSeconds(1));
        Assert.True(shopScreen.longStore.Node.Active);
        UIManager.instance.OnBackButton();
        run.CurrentScreen<HomeScreen>();
    }

    [Fact]
    public void Automatic_tournament_entry_waits_until_the_player_has_seen_the_result_of_the_match_that_he_left()
    {
        using var run = new RaceTestFixture();
        MoveClockToFirstTournamentDay(run);
        Services.Current.ConfigureMatchServer = options => options with { LapCount = 2 };
        run.StartCareerRace(GameModes.Tournament);
        run.LeaveMatch();
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddSeconds(1));
        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(2));
        run.WaitForMessage().OnContinueButton();
        run.CurrentScreen<PostRaceRewardsScreen>();
        // The time for automatic entry passed before the message was closed, yet the player isn't
        // queued while his rewards are on screen. Entry follows once he is back on the home
        // screen.
        Assert.False(Game.raceQueueManager.isInQueue);
        run.PressContinueUntil(() => UIManager.instance.currentScreen is HomeScreen);
        run.RunUntil(() => Game.raceQueueManager.queuedMode == GameModes.Tournament);
    }

    /// <summary>
    /// The time for automatic entry into a tournament race comes while the notice about the last race is on screen.
    /// </summary>
    [Fact]
    public void Automatic_tournament_entry_waits_until_the_player_has_closed_the_message_about_his_last_race()
    {
        using var run = new RaceTestFixture();
        MoveClockToFirstTournamentDay(run);
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account =>
            {
                // A championship race with places 3 and 12 is stored and then settled on the
                // server. The restart below lets the client find a finished race that it still has
                // to report to the player.
                RaceOutcomes.Store(account,
                    new()
                    {
                        Mode = GameModes.Championship, Championship = account.CareerProgress.Championship,
                        Series = account.CareerProgress.Series
                    }, new() { D1Pos = 3, D2Pos = 12 });
                RaceResultProcessor.SettleLastRace(account);
            });
        run.RestartGame();
        Game.raceQueueManager.SetTournamentNotifyTime(Services.Current.Clock.UtcNow.AddSeconds(1));
        Services.Current.Clock.ShiftTime(TimeSpan.FromSeconds(2));
        run.RunUntil(() => Game.raceQueueManager.notifyState == RaceQueueManager.TournamentNotifyState.Notifying);
        // The time for entry has been noticed, but the open message holds the entry back. Closing
        // it is what lets the wait below succeed.
        Assert.False(Game.raceQueueManager.isInQueue);
        run.WaitForMessage().OnContinueButton();
        run.RunUntil(() => Game.raceQueueManager.queuedMode == GameModes.Tournament, 600);
    }
}
