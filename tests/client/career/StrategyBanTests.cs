/*
 * Checks that the client's ban manager follows the backend when a week changes or a ban is
 * submitted. The tests move or hold the clock, then alternate the manager's Update with
 * ProcessBackendCalls, since a request has to be answered before the manager can use the result.
 * Expected bans come from the backend's own calculation, and the bans of other teams are written
 * directly into its database.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>How a game that is left open learns which strategies the governing body bans.</summary>
public class StrategyBanTests : GameTestContext
{
    [Fact]
    public void The_game_treats_a_race_strategy_as_banned_from_the_moment_its_ban_begins()
    {
        using var sampleGame = new SampleGame(account => NewAccount.StartInSeries(account, 2));
        var banManager = Game.instance.gmaManager;
        for (var week = 0; week < 3; week++)
        {
            // The backend computes the bans for the current week of the shifted clock, and the
            // client must already agree without a new login.
            foreach (var bannedStrategy in sampleGame.Backend.Server.RunAs(sampleGame.Login.PlayerId,
                account => WeeklyStrategyBans.GetBannedStrategies(account, 2)))
                Assert.True(banManager.IsStratagyBanned(bannedStrategy));
            Clock.ShiftTime(TimeSpan.FromDays(7));
            // Several rounds are needed because Update can start a call whose answer arrives in
            // ProcessBackendCalls and is used in a later Update.
            for (var step = 0; step < 4; step++)
            {
                banManager.Update();
                sampleGame.ProcessBackendCalls();
            }
        }
    }

    [Fact]
    public void If_a_week_begins_during_the_login_its_strategy_ban_and_vote_are_loaded()
    {
        // The clock stands one second before week 3000. The manager is set up in the old week, and
        // the shift by two seconds puts OnTitleDataLoaded one second into the new one.
        Clock.Hold(DayAndWeekCalculator.GetWeekStart(3000).AddSeconds(-1));
        using var sampleGame = new SampleGame(account => NewAccount.StartInSeries(account, 2));
        // A manager of its own lets the test place the change of week between the two steps of
        // loading.
        var banManager = new GmaManager();
        banManager.SetupGmaData(Game.instance.titleDataManager.GetData<GMAData>("GMAData"));
        Clock.ShiftTime(TimeSpan.FromSeconds(2));
        banManager.OnTitleDataLoaded();
        for (var step = 0; step < 4; step++)
        {
            banManager.Update();
            sampleGame.ProcessBackendCalls();
        }
        Assert.True(banManager.IsCurrentBanValid(GmaManager.BanType.Public));
        Assert.Equal(GmaManager.VoteState.PreVoting, banManager.GetCurrentVoteState(GmaManager.BanType.Public));
    }

    [Fact]
    public void A_player_can_race_without_banning_a_strategy_if_other_teams_have_used_up_all_bans()
    {
        Clock.Hold(new(2026, 3, 4, 10, 0, 0, TimeSpan.Zero)); // a Wednesday
        using var sampleGame = new SampleGame(account =>
        {
            NewAccount.StartInSeries(account, 6);
            account.Player.Set(PlayerDataKeys.CUSTOM_ENGINE, new CustomEngine());
        });
        var banManager = Game.instance.gmaManager;
        Assert.True(banManager.PlayerHasUnassignedStrat);

        sampleGame.Backend.Server.RunAs(sampleGame.Login.PlayerId, account =>
        {
            // The ban is meant for next week: it ends when week + 2 begins, and the statistic
            // below is therefore filed under week + 1.
            var banJson = VLTShared.Json.Write(new GMAPlayerData
            {
                LastSubmittedT7BanEnd =
                    DayAndWeekCalculator.ToMilliseconds(DayAndWeekCalculator.GetWeekStart(account.Week + 2)),
                LastSubmittedT7Strat = "MC7"
            });
            // One entry for each permitted ban, each from a different team, uses up the limit
            // before the player submits his.
            for (var team = 0; team < WeeklyStrategyBans.MaxStrategiesBannedByPlayers; team++)
            {
                account.Session.Execute("INSERT INTO data VALUES ($1, 'GMAData', $2)", $"other-{team}", banJson);
                account.Session.Execute("INSERT INTO statistics VALUES ($1, $2, $3, 1)", $"other-{team}",
                    PlayerStatistics.StrategiesBannedByPlayer, account.Week + 1);
            }
        });
        banManager.SubmitStratToBan("MC7");
        for (var step = 0; step < 4; step++) sampleGame.ProcessBackendCalls();

        // The player counts as having nothing left to assign although his ban came too late, and
        // the notification tells him why.
        Assert.False(banManager.PlayerHasUnassignedStrat);
        Assert.True(
            Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType
                .GMAT7BanLimit));
    }
}
