/*
 * Checks what depends on the passing of days and weeks: the reward calendar, adverts, free
 * rewards, leagues, leaderboards and strategy bans. A typical test changes the account or
 * publishes its own data, moves the career's clock and then asks the server again. The tests of
 * adverts share PublishAdvertRewards and WatchAdvert, and those of bans mostly read the current
 * schedule through GetStrategyBanSchedule. In that schedule, event 0 is the week in force and, for
 * the bans by top series teams, event 1 is the week after it.
 */
using Backend;
using Career;

namespace Tests;

/// <summary>What changes every day or week: daily rewards, leagues, leaderboards and bans.</summary>
public class DailyAndWeeklyCareerChangeTests
{
    [Fact]
    public void Each_daily_reward_is_given_once_and_the_calendar_restarts_after_a_week()
    {
        using var career = new TestCareer();
        var tokens = new List<int>();
        // Eight days are one more than the calendar has, so the last round must show index 0 again
        // (7 % 7).
        for (var day = 0; day < 8; day++)
        {
            var status = career.Call(server => server.DailyLogin_CheckStatus());
            Assert.Equal((true, day % 7), (status.readyToClaim, status.currentDailyIndex));
            var claimRequest = new DailyLoginDataClaimRequest { dayIndex = status.currentDailyIndex };
            Assert.True(career.Call(server => server.DailyLogin_Claim(claimRequest)).claimed);
            Assert.False(career.Call(server => server.DailyLogin_Claim(claimRequest)).claimed);
            // Reuses the request for the following day's reward, which must not be given in
            // advance.
            claimRequest.dayIndex++;
            Assert.False(career.Call(server => server.DailyLogin_Claim(claimRequest)).claimed);
            Assert.True(career.Call(server => server.DailyLogin_CheckStatus())
                is { readyToClaim: false, claimedDay: true });
            tokens.Add(career.Tokens);
            career.Clock.ShiftTime(TimeSpan.FromDays(1));
        }
        // These are balances after each day's claim, not single rewards. From 25 to 28 the second
        // day paid 3 tokens, and a repeated number means that the day's reward added no tokens.
        Assert.Equal([25, 28, 28, 32, 32, 37, 47, 47], tokens);
    }

    [Fact]
    public void The_reward_calendar_skips_days_without_a_reward()
    {
        using var career = new TestCareer();
        // Publish gets the parent of the titledata folder, so the file has to be in a subfolder of
        // that name.
        var titleDataFolder = Directory.CreateDirectory(Path.Combine(career.CareerFolder, "published", "titledata"))
            .FullName;
        int[] rewardDays = [0, 2, 5];
        // Days 0, 2 and 5 have an ordinary reward (path 0). Day 5 also has a sponsor's reward (path 1).
        var dailyRewards = rewardDays.Select(static day => (Day: day, Path: 0)).Append((Day: 5, Path: 1))
            .Select(static dailyReward =>
                $$"""{ "dayIndex": {{dailyReward.Day}}, "path": {{dailyReward.Path}}, "reward": { "rewardType": 1, "rewardValue": 2 } }""");
        File.WriteAllText(Path.Combine(titleDataFolder, "DailyLoginRewards_2024.1.0.json"),
            $$"""{ "data": { "0": [{{string.Join(", ", dailyRewards)}}] } }""");
        career.Publish(Path.GetDirectoryName(titleDataFolder)!);
        // Each round is one real day, although the reward days have gaps. Going through the list
        // twice shows that the calendar starts again at day 0 after day 5.
        foreach (var day in rewardDays.Concat(rewardDays))
        {
            // The calendar of sponsors' rewards goes straight to day
            // 5, because the sponsor pays nothing on the other days.
            var status = career.Call(server => server.DailyLogin_CheckStatus());
            Assert.Equal((day, 5), (status.currentDailyIndex, status.currentAdsDailyIndex));
            Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = day })).claimed);
            career.Clock.ShiftTime(TimeSpan.FromDays(1));
        }
    }

    /// <summary>The player can watch two adverts an hour. The first one pays two tokens, the second one three.</summary>
    private static void PublishAdvertRewards(TestCareer career)
    {
        var rewards = career.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards");
        // Replaces the whole list, so only the indexes 0 and 1 exist and a request for a third
        // advert has nothing to pay.
        rewards.advertRewards["0"] =
        [
            .. Enumerable.Range(0, 2).Select(index => new RetentionRewardDataEntry
            {
                index = index,
                rewards = [new() { rewardType = GlobalPlayerReward.RewardType.PaddockTokens, rewardValue = 2 + index }]
            })
        ];
        rewards.advertCooldowns["0"] = new() { durationMS = 3_600_000 };
        career.Publish("RetentionRewards_2024.1.0", rewards);
    }

    /// <summary>
    /// Plays one advert as the game does: it requests the card, lets the given seconds pass and
    /// reports the advert as watched. The tests count 15 seconds as watched to the end and 10 as
    /// too short.
    /// </summary>
    private static RetentionAdvertWatchResponse WatchAdvert(TestCareer career, int index, int seconds = 15)
    {
        career.Call(server => server.Advert_NextCard());
        career.Clock.ShiftTime(TimeSpan.FromSeconds(seconds));
        return career.Call(server => server.Retention_OnRewardAdvertWatched(new() { adIndex = index }));
    }

    [Fact]
    public void Each_advert_pays_once_and_only_if_it_was_watched_to_its_end()
    {
        using var career = new TestCareer();
        PublishAdvertRewards(career);
        // Stopping too early pays nothing but doesn't use up the reward, so the same index can be
        // claimed in the next step.
        Assert.False(WatchAdvert(career, 0, seconds: 10).claimed);
        Assert.True(WatchAdvert(career, 0).claimed);
        // No new card was requested here, so the viewing that has already been paid for can't pay
        // for the second reward as well.
        Assert.False(career.Call(server => server.Retention_OnRewardAdvertWatched(new() { adIndex = 1 })).claimed);
        Assert.True(WatchAdvert(career, 1).claimed);
        Assert.False(WatchAdvert(career, 2).claimed);
        const int firstReward = 2, secondReward = 3;
        Assert.Equal(TestCareer.StartTokens + firstReward + secondReward, career.Tokens);
    }

    [Fact]
    public void Rewards_for_adverts_are_available_again_after_the_clock_was_set_back()
    {
        using var career = new TestCareer();
        PublishAdvertRewards(career);
        // The claim is recorded 20 days ahead of the time to which the clock then returns. Waiting
        // for a cooldown counted from that record would take 20 days, but one hour after the
        // restart must be enough.
        career.Clock.ShiftTime(TimeSpan.FromDays(20));
        Assert.True(WatchAdvert(career, 0).claimed);
        career.Clock.ShiftTime(TimeSpan.FromDays(-20));
        career.RestartServer();
        career.Clock.ShiftTime(TimeSpan.FromHours(1));
        Assert.True(WatchAdvert(career, 0).claimed);
    }

    [Fact]
    public void Restarting_the_game_does_not_shorten_the_wait_for_a_free_reward()
    {
        using var career = new TestCareer();
        var freeRewards = career.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards");
        // The wait is set to four hours in milliseconds. The claim is tried after 3.9 hours, when
        // it must fail, and again after another 0.1, when it must succeed.
        freeRewards.freeCooldowns["0"].durationMS = 4 * 3_600_000;
        career.Publish("RetentionRewards_2024.1.0", freeRewards);
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        career.RestartServer();
        career.Clock.ShiftTime(TimeSpan.FromHours(3.9));
        Assert.False(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        career.Clock.ShiftTime(TimeSpan.FromHours(.1));
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
    }

    [Fact]
    public void After_a_good_week_a_team_is_promoted_to_the_next_league()
    {
        using var career = new TestCareer();
        // There is nothing to collect before the first week has ended.
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results().RewardsToCollect);
        career.EditAccount(account =>
        {
            // Sets the prize money both in total and for the bronze league. The place in the
            // league, 3rd of 61, follows from this amount.
            account.Player.Statistics.Set("PrizeMoney", 24000);
            account.Player.Statistics.Set("PrizeMoneyBronze", 24000);
        });
        career.Clock.ShiftTime(TimeSpan.FromDays(7));

        var results = Results();
        Assert.Equal((EndSeasonRewardsStatus.Available, "Bronze", 3, 61),
            (results.RewardsToCollect, results.PlayerLeagueTier, results.PlayerLeaguePosition,
                results.LeaguePlayerCount));
        var rewards = career.Call(server => server.Season_CollectRewards(new()));
        Assert.Equal(("Silver", 3000, 25),
            (rewards.PlayerLeagueTier, rewards.CurrenciesDelta!.MN, rewards.CurrenciesDelta.PT));
        // Collecting again is not refused, but the reply has no currencies, so the reward is paid
        // once.
        Assert.Null(career.Call(server => server.Season_CollectRewards(new())).Currencies);

        // Sends a new request each time, because the results before and after the week's end
        // differ.
        EndSeasonResults Results() => career.Call(server => server.Season_GetResults(new()));
    }

    [Fact]
    public void A_leaderboard_includes_the_player_and_the_number_of_teams()
    {
        using var career = new TestCareer();
        career.EditAccount(account => account.Player.Statistics.Set("PrizeMoneyBronze", 1));
        // Positions count from zero, so 50 entries must have the positions 0 to 49 in order.
        var topEntries = career.SendRequest(new GetLeaderboardRequest("PrizeMoneyBronze", MaxResultsCount: 50))
            .Leaderboard;
        Assert.Equal(Enumerable.Range(0, 50), topEntries.Select(row => row.Position));
        Assert.All(topEntries, row => Assert.NotEqual("", row.DisplayName));
        var ownEntry = career.SendRequest(new GetLeaderboardAroundPlayerRequest("PrizeMoneyBronze")).Leaderboard
            .Single();
        Assert.Equal((career.Login.PlayerId, 1), (ownEntry.PlayerId, ownEntry.StatValue));
        // A reserved player ID asks for the size of the leaderboard, which comes back in the
        // Position field of a single entry. The 61 teams include the player.
        Assert.Equal(61, career.SendRequest(new GetLeaderboardAroundPlayerRequest("PrizeMoneyBronze",
            PlayerId: ReservedLeaderboardEntryIDs.TotalPlayersEntryID)).Leaderboard.Single().Position);
        // A statistic without a leaderboard gives an empty list rather than a refusal.
        Assert.Empty(career.SendRequest(new GetLeaderboardRequest("PrizeMoney9")).Leaderboard);
    }

    [Fact]
    public void On_any_day_some_race_strategies_are_banned_by_vote_and_some_by_top_series_teams()
    {
        using var career = new TestCareer();
        // Nine days in a row cross at least one change of week, so the schedule is also checked on
        // the day when the bans change.
        for (var day = 0; day < 9; day++)
        {
            var schedule = GetStrategyBanSchedule(career);
            var now = career.Clock.GetUtcNow().ToUnixTimeMilliseconds();
            Assert.True(schedule.PublicBanEvents[0].BanEndTime > now && schedule.T7BanEvents[0].BanEndTime > now);
            Assert.NotEqual("", schedule.PublicBanEvents[0].BannedPublicStratId);
            career.Clock.ShiftTime(TimeSpan.FromDays(1));
        }

        // No computer team races with a banned strategy.
        career.EditAccount(account => Assert.All(account.Content.Ladder.Series, series =>
        {
            // Builds the computer teams of every championship in the series, because bans are
            // looked up for each series separately.
            var strategies = series.Championships.SelectMany(ComputerTeams.Ids)
                .SelectMany(id => RaceTeamBuilder.BuildTeam(account, id).Cars.Select(car => car.StrategyCardID));
            Assert.Empty(strategies.Intersect(account.GetBannedStrategies(series.ID)));
        }));
    }

    [Fact]
    public void A_players_vote_can_change_which_strategy_is_banned()
    {
        // Finds a week in which the votes of the computer teams'
        // followers are almost equal, so that one player's vote decides.
        var week = Enumerable.Range(DayAndWeekCalculator.WeekIndex(TestCareer.Start.UtcDateTime), 50)
            .First(w => WeeklyStrategyBans.GetComputerVotes(w) is var (a, b)
                && Math.Abs(a - b) < WeeklyStrategyBans.VotesPerPlayer);
        // On a tie the second option counts as the losing one. The gap is smaller than
        // VotesPerPlayer, so the player's vote is enough to put the chosen option ahead: with a
        // weight of 5, 100 to 98 would become 100 to 103.
        var (votesForA, votesForB) = WeeklyStrategyBans.GetComputerVotes(week);
        using var career = new TestCareer();
        // The middle of the week leaves the vote open, and seven days later the clock is in the
        // following week, when its result is in force.
        career.Clock.Hold(DayAndWeekCalculator.GetWeekStart(week).AddDays(3));
        var losingOptionIndex = votesForA >= votesForB ? 1 : 0;
        career.Call(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = losingOptionIndex }));
        career.Clock.ShiftTime(TimeSpan.FromDays(7));

        Assert.Equal(losingOptionIndex, GetStrategyBanSchedule(career).PublicBanEvents[0].BannedPublicStratOptionIndex);
    }

    [Fact]
    public void If_a_team_in_the_top_series_bans_a_strategy_the_ban_begins_the_next_week()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // Having custom engine data is what makes the account count as a top series team here.
            // The series itself isn't changed.
            account.Player.Set(PlayerDataKeys.CUSTOM_ENGINE, new CustomEngine());
        });
        var own = GetStrategyBanSchedule(career).T7BanEvents[^1].BannedT7Strats
            .Single(chosenBan => chosenBan.PlayerId == career.Login.PlayerId);
        // A team that may choose but hasn't done so yet is listed with an empty strategy ID.
        Assert.Equal("", own.BannedStratId);

        career.Call(server => server.GMA_SUBMIT_BANNED_STRAT(new() { StratId = "MC7" }));
        career.Clock.ShiftTime(TimeSpan.FromDays(7));

        Assert.Contains(GetStrategyBanSchedule(career).T7BanEvents[0].BannedT7Strats,
            chosenBan => chosenBan.BannedStratId == "MC7");

        // Choosing a ban for the next week doesn't lift the ban of this week.
        career.Call(server => server.GMA_SUBMIT_BANNED_STRAT(new() { StratId = "MC8" }));
        // After the second choice, this week must still have MC7 and the next week MC8, so a
        // choice is stored for its own week and doesn't overwrite the last one.
        var now = GetStrategyBanSchedule(career).T7BanEvents[0];
        var next = GetStrategyBanSchedule(career).T7BanEvents[1];
        Assert.Equal(["MC7", "MC8"],
            new[] { now, next }.Select(week =>
                week.BannedT7Strats.Single(chosenBan => chosenBan.PlayerId == career.Login.PlayerId).BannedStratId));
    }

    [Fact]
    public void A_vote_counts_even_if_new_ballots_are_published_before_it_ends()
    {
        using var career = new TestCareer();
        var voteOptionsByWeek =
            career.Server.TitleData.GetData<GMAVoteOptionData[]>(TitleData.StrategyBanVoteOptionsKey);
        var (bannedStrategy, voteOptions) = GetBannedStrategyAndVoteOptions();
        // Leaving out the first two weeks' ballots moves the rest forward by two places. Neither
        // the strategy banned now nor the ballot being voted on may change because of it.
        career.Publish(TitleData.StrategyBanVoteOptionsKey, voteOptionsByWeek[2..]);
        Assert.Equal((bannedStrategy, voteOptions), GetBannedStrategyAndVoteOptions());
        career.Clock.ShiftTime(TimeSpan.FromDays(7));
        // Both values are strings, so this looks for the banned strategy within the joined ballot
        // that was remembered before the week passed.
        Assert.Contains(GetBannedStrategyAndVoteOptions().Ban, voteOptions);

        (string Ban, string Ballot) GetBannedStrategyAndVoteOptions()
        {
            var data = career.SendRequest(new GetTitleDataRequest(["GMAData", TitleData.StrategyBanVoteOptionsKey]))
                .Data;
            // WeekIndex points into the published list of ballots, so both are read from the same
            // reply. Joining the IDs into one string lets the tuples above be compared by content,
            // which arrays in a tuple would not be.
            var week = VLTShared.Json.Read<GMAData>(data["GMAData"]).PublicBanEvents[0];
            return (week.BannedPublicStratId,
                string.Join(' ',
                    VLTShared.Json.Read<GMAVoteOptionData[]>(data[TitleData.StrategyBanVoteOptionsKey])[week.WeekIndex]
                        .StratIds));
        }
    }

    [Fact]
    public void Teams_in_the_top_series_can_ban_strategies_until_the_weekly_limit_is_reached()
    {
        using var career = new TestCareer();
        // Two more than the limit, so both the first team over it and the one after are tested.
        // Each team bans a different strategy.
        string[] strategies =
        [
            .. career.Server.Content.Cards.Strategies.Take(WeeklyStrategyBans.MaxStrategiesBannedByPlayers + 2)
                .Select(card => card.ID)
        ];
        for (var team = 0; team < strategies.Length; team++)
        {
            // Every team gets its own connection to the same server. It doesn't own the server, so
            // disposing of it at the end of the round leaves the server running for the next team.
            using var backend = new EmbeddedBackend(career.Server, ownsServer: false);
            var id = TestCareer.SendRequest(backend, new LoginRequest($"top-team-{team}")).PlayerId;
            career.Server.RunAs(id, account => account.Player.Set(PlayerDataKeys.CUSTOM_ENGINE, new CustomEngine()));
            var next = VLTShared.Json
                .Read<GMAData>(TestCareer.SendRequest(backend, new GetTitleDataRequest(["GMAData"])).Data["GMAData"])
                .T7BanEvents[1];
            Assert.Contains(next.BannedT7Strats,
                chosenBan => chosenBan.PlayerId == id && chosenBan.BannedStratId == "");
            // The limit is reported before the team tries to choose. Teams numbered from 0 up to
            // one below the limit may choose, and the request must be refused exactly when the
            // limit was shown as reached.
            Assert.Equal(team >= WeeklyStrategyBans.MaxStrategiesBannedByPlayers, next.LimitHit);

            var reply = TestCareer.SendRequest(backend,
                ServerRequestBuilder
                    .FromCall(server => server.GMA_SUBMIT_BANNED_STRAT(new() { StratId = strategies[team] }))
                    .ToRequest());
            Assert.Equal(next.LimitHit, reply.GetRefusalReason() != null);
        }
        career.Clock.ShiftTime(TimeSpan.FromDays(7));

        // The first two entries are skipped because the list holds two bans even when no player
        // takes part. Both sides are sorted, so the order in which the teams are listed doesn't
        // matter.
        Assert.Equal(strategies[..WeeklyStrategyBans.MaxStrategiesBannedByPlayers].Order(),
            GetStrategyBanSchedule(career).T7BanEvents[0].BannedT7Strats.Skip(2)
                .Select(chosenBan => chosenBan.BannedStratId).Order());
    }

    [Fact]
    public void No_strategy_is_banned_twice_in_a_week()
    {
        using var career = new TestCareer();
        for (var week = 0; week < 30; week++, career.Clock.ShiftTime(TimeSpan.FromDays(7)))
        {
            var now = GetStrategyBanSchedule(career);
            string[] bannedStrategies =
            [
                now.PublicBanEvents[0].BannedPublicStratId,
                .. now.T7BanEvents[0].BannedT7Strats.Select(chosenBan => chosenBan.BannedStratId)
            ];
            // One ban by vote and two by top series teams make three, so a smaller number of
            // distinct IDs means that a strategy was banned twice.
            Assert.Equal(3, bannedStrategies.Distinct().Count());
        }
    }

    /// <summary>
    /// Requests the schedule anew on each call, so it reflects the current clock and the choices
    /// made so far. A result kept from before a clock change would be out of date.
    /// </summary>
    private static GMAData GetStrategyBanSchedule(TestCareer career) =>
        VLTShared.Json.Read<GMAData>(career.SendRequest(new GetTitleDataRequest(["GMAData"])).Data["GMAData"]);
}
