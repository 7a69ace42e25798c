/*
 * Tests what the backend recomputes as days and weeks pass. A test drives a TestCareer: it calls
 * server functions or sends requests, moves the career's clock and reads the state again. Nothing
 * here waits for real time, so the order of claim, clock move and second look is what a test
 * proves. The ban tests read the published schedule through Schedule, where entry 0 of a list is
 * the running week and entry 1 of the T7 list the week after.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>What changes every day or week: daily rewards, leagues, leaderboards and bans.</summary>
public class DailyAndWeeklyTests
{
    /// <summary>
    /// Eight days are one more than the calendar's seven, so day 7 must report index 0 again (7 %
    /// 7). The clock moves only after the second claim was refused and the status read, because a
    /// new day would allow a claim again.
    /// </summary>
    [Fact]
    public void Each_day_gives_its_reward_once_and_the_calendar_begins_again()
    {
        using var career = new TestCareer();
        var tokens = new List<int>();
        for (var day = 0; day < 8; day++)
        {
            var status = career.Call(server => server.DailyLogin_CheckStatus());
            Assert.Equal((true, day % 7), (status.readyToClaim, status.currentDailyIndex));
            var claim = new DailyLoginDataClaimRequest { dayIndex = status.currentDailyIndex };
            Assert.True(career.Call(server => server.DailyLogin_Claim(claim)).claimed);
            // Sends the very same request again on the same day, which must be refused.
            Assert.False(career.Call(server => server.DailyLogin_Claim(claim)).claimed);
            Assert.True(career.Call(server => server.DailyLogin_CheckStatus())
                is { readyToClaim: false, claimedDay: true });
            tokens.Add(career.Tokens);
            career.Clock.Move(TimeSpan.FromDays(1));
        }
        // These are balances after the claims, not the rewards: 25 to 28 means that the second day
        // paid 3, and 28 to 28 that the third paid no tokens. The last two are equal, so index 0
        // pays none in the second round.
        Assert.Equal([25, 28, 28, 32, 32, 37, 47, 47], tokens);
    }

    [Fact]
    public void A_day_without_a_present_is_passed_over()
    {
        using var career = new TestCareer();
        // The file has to lie in a folder "titledata" below the one that is published, so Publish
        // gets the parent of this path further down.
        var published = Directory.CreateDirectory(Path.Combine(career.Folder, "published", "titledata")).FullName;
        int[] given = [0, 2, 5];
        // Only the last of these three days also has a sponsor's reward.
        var presents = given.Select(static day => (Day: day, Path: 0)).Append((Day: 5, Path: 1))
            .Select(static present => $$"""{ "dayIndex": {{present.Day}}, "path": {{present.Path}}, "reward": { "rewardType": 1, "rewardValue": 2 } }""");
        File.WriteAllText(Path.Combine(published, "DailyLoginRewards_2024.1.0.json"), $$"""{ "data": { "0": [{{string.Join(", ", presents)}}] } }""");
        career.Publish(Path.GetDirectoryName(published)!);
        // Runs through 0, 2, 5, 0, 2, 5 on six consecutive days. A gap in the indexes costs no
        // waiting: the day after index 0 already offers index 2, and the day after 5 offers 0. The
        // sponsor's index stays 5 all the time, since no other day has a present on path 1.
        foreach (var day in given.Concat(given))
        {
            // Days without a sponsor's reward are skipped, too.
            var status = career.Call(server => server.DailyLogin_CheckStatus());
            Assert.Equal((day, 5), (status.currentDailyIndex, status.currentAdsDailyIndex));
            Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = day })).claimed);
            career.Clock.Move(TimeSpan.FromDays(1));
        }
    }

    [Fact]
    public void Nobody_shortens_the_wait_for_a_present_by_starting_anew()
    {
        using var career = new TestCareer();
        var presents = career.Server.TitleData.Authored<RetentionRewardData>("RetentionRewards");
        // Four hours in milliseconds, 14,400,000. The two clock moves below add up to exactly
        // that: 3.9 hours are too few, and another 0.1 is enough, so the limit itself already
        // allows a claim.
        presents.freeCooldowns["0"].durationMS = 4 * 3_600_000;
        career.Publish("RetentionRewards_2024.1.0", presents);
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        // Restarts between the claim and the wait, so the time of the claim has to survive it.
        career.Restart();
        career.Clock.Move(TimeSpan.FromHours(3.9));
        Assert.False(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        career.Clock.Move(TimeSpan.FromHours(.1));
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
    }

    [Fact]
    public void A_good_week_moves_a_team_up_a_league()
    {
        using var career = new TestCareer();
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results().RewardsToCollect);
        // Sets the total and the Bronze board's statistic alike, before the week ends, so that the
        // finished week has a result to rank.
        career.ChangeRecord(call =>
        {
            call.Player.Statistics.Set("PrizeMoney", 24000);
            call.Player.Statistics.Set("PrizeMoneyBronze", 24000);
        });
        career.Clock.Move(TimeSpan.FromDays(7));

        var results = Results();
        Assert.Equal((EndSeasonRewardsStatus.Available, "Bronze", 3, 61),
            (results.RewardsToCollect, results.PlayerLeagueTier, results.PlayerLeaguePosition, results.LeaguePlayerCount));
        var rewards = career.Call(server => server.Season_CollectRewards(new()));
        Assert.Equal(("Silver", 3000, 25), (rewards.PlayerLeagueTier, rewards.CurrenciesDelta!.MN, rewards.CurrenciesDelta.PT));
        // A second collection still answers, but without currencies, which shows that nothing was
        // paid again.
        Assert.Null(career.Call(server => server.Season_CollectRewards(new())).Currencies);

        // Asks the server at each call, so the second use sees the week that has ended since the
        // first.
        EndSeasonResults Results() => career.Call(server => server.Season_GetResults(new()));
    }

    [Fact]
    public void Boards_show_the_player_among_others_and_count_them()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => call.Player.Statistics.Set("PrizeMoneyBronze", 1));
        var top = career.SendRequest(new GetLeaderboardRequest("PrizeMoneyBronze", MaxResultsCount: 50)).Leaderboard;
        // Positions count from zero: 50 rows are 0 to 49, without gaps.
        Assert.Equal(Enumerable.Range(0, 50), top.Select(row => row.Position));
        Assert.All(top, row => Assert.NotEqual("", row.DisplayName));
        var ownEntry = career.SendRequest(new GetLeaderboardAroundPlayerRequest("PrizeMoneyBronze")).Leaderboard.Single();
        Assert.Equal((career.Login.PlayerId, 1), (ownEntry.PlayerId, ownEntry.StatValue));
        // Asking for CountId in place of a player returns one row whose Position is the number of
        // entries, here 61, and not a place.
        Assert.Equal(61, career.SendRequest(new GetLeaderboardAroundPlayerRequest("PrizeMoneyBronze",
            PlayerId: BoardConventions.CountId)).Leaderboard.Single().Position);
        Assert.Empty(career.SendRequest(new GetLeaderboardRequest("PrizeMoney9")).Leaderboard);
    }

    [Fact]
    public void The_governing_body_always_has_a_running_ban_of_both_kinds()
    {
        using var career = new TestCareer();
        // Nine days cross the change of week whatever weekday the career starts on. Ban ends are
        // Unix times in milliseconds, so the clock is converted before the comparison.
        for (var day = 0; day < 9; day++)
        {
            var schedule = Schedule(career);
            var now = career.Clock.GetUtcNow().ToUnixTimeMilliseconds();
            Assert.True(schedule.PublicBanEvents[0].BanEndTime > now && schedule.T7BanEvents[0].BanEndTime > now);
            Assert.NotEqual("", schedule.PublicBanEvents[0].BannedPublicStratId);
            career.Clock.Move(TimeSpan.FromDays(1));
        }
    }

    [Fact]
    public void A_vote_brings_followers_and_can_turn_the_ban()
    {
        // Finds a week in which the votes of the computer teams' followers are almost equal, so that one player's vote decides.
        var week = Enumerable.Range(Calendar.WeekIndex(TestCareer.Start.UtcDateTime), 50)
            .First(w => GoverningBody.Votes(w) is var (a, b) && Math.Abs(a - b) < GoverningBody.Followers);
        var (forA, forB) = GoverningBody.Votes(week);
        using var career = new TestCareer();
        career.Clock.Hold(Calendar.WeekStart(week).AddDays(3));
        // Picks the option that would lose without the player. A tie counts as a win for option 0,
        // so the loser is then 1. As the gap is smaller than the player's followers, the vote
        // lifts this option above the other.
        var loser = forA >= forB ? 1 : 0;
        career.Call(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = loser }));
        career.Clock.Move(TimeSpan.FromDays(7));

        Assert.Equal(loser, Schedule(career).PublicBanEvents[0].BannedPublicStratOptionIndex);
    }

    [Fact]
    public void A_team_of_the_top_series_picks_a_strategy_that_is_banned_the_week_after()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call =>
        {
            call.Player.Set("CustomEngine", new CustomEngine());
        });
        // The last entry is the week still open for picks. The player's row is there before any
        // pick, once CustomEngine is set.
        var own = Schedule(career).T7BanEvents[^1].BannedT7Strats.Single(pick => pick.PlayerId == career.Login.PlayerId);
        Assert.Equal("", own.BannedStratId);

        career.Call(server => server.GMA_SUBMIT_BANNED_STRAT(new() { StratId = "MC7" }));
        career.Clock.Move(TimeSpan.FromDays(7));

        Assert.Contains(Schedule(career).T7BanEvents[0].BannedT7Strats, pick => pick.BannedStratId == "MC7");

        // Choosing a ban for the next week doesn't lift this week's.
        career.Call(server => server.GMA_SUBMIT_BANNED_STRAT(new() { StratId = "MC8" }));
        var (now, next) = (Schedule(career).T7BanEvents[0], Schedule(career).T7BanEvents[1]);
        Assert.Equal(["MC7", "MC8"], new[] { now, next }.Select(week => week.BannedT7Strats.Single(pick => pick.PlayerId == career.Login.PlayerId).BannedStratId));
    }

    [Fact]
    public void What_was_voted_on_is_banned_though_other_ballots_are_published_meanwhile()
    {
        using var career = new TestCareer();
        var ballots = career.Server.TitleData.Authored<GMAVoteOptionData[]>(TitleData.Ballots);
        var (ban, ballot) = Now();
        // Dropping two ballots shifts the others by two places. The running week must still find
        // its own ballot under its WeekIndex, and next week's ban must come from the ballot seen
        // before the change.
        career.Publish(TitleData.Ballots, ballots[2..]);
        Assert.Equal((ban, ballot), Now());
        career.Clock.Move(TimeSpan.FromDays(7));
        Assert.Contains(Now().Ban, ballot);

        (string Ban, string Ballot) Now()
        {
            var data = career.SendRequest(new GetTitleDataRequest(["GMAData", TitleData.Ballots])).Data;
            var week = VLTShared.Json.Read<GMAData>(data["GMAData"]).PublicBanEvents[0];
            return (week.BannedPublicStratId, string.Join(' ', VLTShared.Json.Read<GMAVoteOptionData[]>(data[TitleData.Ballots])[week.WeekIndex].StratIds));
        }
    }

    [Fact]
    public void Every_team_of_the_top_series_may_pick_until_there_are_enough_and_each_pick_holds()
    {
        using var career = new TestCareer();
        // Two strategies more than the limit, so the last two teams meet a full list and must be
        // refused.
        string[] strategies = [.. career.Server.Content.Cards.Strategies.Take(GoverningBody.MaxPicks + 2).Select(card => card.ID)];
        for (var team = 0; team < strategies.Length; team++)
        {
            // Several teams share the career's server, so disposing of one team's backend must not
            // take the server with it.
            using var backend = new EmbeddedBackend(career.Server, ownsServer: false);
            var id = TestCareer.SendRequest(backend, new LoginRequest($"top-team-{team}")).PlayerId;
            career.Server.RunAs(id, call => call.Player.Set("CustomEngine", new CustomEngine()));
            var next = VLTShared.Json.Read<GMAData>(TestCareer.SendRequest(backend, new GetTitleDataRequest(["GMAData"])).Data["GMAData"]).T7BanEvents[1];
            Assert.Contains(next.BannedT7Strats, pick => pick.PlayerId == id && pick.BannedStratId == "");
            Assert.Equal(team >= GoverningBody.MaxPicks, next.LimitHit);

            var reply = TestCareer.SendRequest(backend, FunctionCall.Of(server => server.GMA_SUBMIT_BANNED_STRAT(new() { StratId = strategies[team] })).AsRequest());
            Assert.Equal(next.LimitHit, reply.GetRefusal() != null);
        }
        career.Clock.Move(TimeSpan.FromDays(7));

        // Skips the first two bans of the week, which are not the players' picks. Both sides are
        // sorted because the order of picks doesn't matter.
        Assert.Equal(strategies[..GoverningBody.MaxPicks].Order(), Schedule(career).T7BanEvents[0].BannedT7Strats.Skip(2).Select(pick => pick.BannedStratId).Order());
    }

    [Fact]
    public void No_strategy_is_banned_twice_in_a_week()
    {
        using var career = new TestCareer();
        for (var week = 0; week < 30; week++, career.Clock.Move(TimeSpan.FromDays(7)))
        {
            var now = Schedule(career);
            string[] banned = [now.PublicBanEvents[0].BannedPublicStratId, .. now.T7BanEvents[0].BannedT7Strats.Select(pick => pick.BannedStratId)];
            // Three different IDs are the public ban and the two T7 bans of a week without
            // players' picks. One repeat would leave two.
            Assert.Equal(3, banned.Distinct().Count());
        }
    }

    /// <summary>
    /// Reads the schedule as a game client gets it. The result is a snapshot, so call it again
    /// after the clock or a pick has changed.
    /// </summary>
    private static GMAData Schedule(TestCareer career) =>
        VLTShared.Json.Read<GMAData>(career.SendRequest(new GetTitleDataRequest(["GMAData"])).Data["GMAData"]);
}
