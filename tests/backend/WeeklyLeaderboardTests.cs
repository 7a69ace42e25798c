/*
 * Puts scores into a career's statistics, moves the clock past the end of the week, and checks
 * which places and prizes the server then reports. AddPrizeMoney writes the scores, Results asks
 * for the state of the prizes, and Collect takes them; a prize becomes available only some time
 * after its week has ended, so the clock must move between writing and collecting. Other tests add
 * rows for rival players to the statistics table, to check ties, friends and long leaderboards.
 * The last ones test the limits of prize brackets and the borders of the leagues.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// The weekly leaderboards: scores change during the week, the
/// places are final at its end, and the prizes wait to be collected.
/// </summary>
public class WeeklyLeaderboardTests
{
    private static EndSeasonResults Results(TestCareer career) =>
        career.Call(server => server.Season_GetResults(new()));

    [Fact]
    public void A_week_ends_on_Sunday_and_its_prizes_can_be_collected_once_from_three_in_the_morning()
    {
        using var career = new TestCareer();
        var week = DayAndWeekCalculator.GetLeaderboardWeekIndex(TestCareer.Start.UtcDateTime);
        // The start of the following week is the end of this one. The tests below step around this
        // moment: a minute before, a minute after, and three hours after.
        var end = DayAndWeekCalculator.GetLeaderboardWeekStart(week + 1);
        Assert.Equal((DayOfWeek.Monday, TimeSpan.Zero), (end.DayOfWeek, end.TimeOfDay));
        career.Clock.Hold(end.AddMinutes(-1));
        career.EditAccount(account => AddPrizeMoney(account, 24000));
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);

        career.Clock.Hold(end.AddMinutes(1));
        Assert.Equal(EndSeasonRewardsStatus.Calculating, Results(career).RewardsToCollect);
        // This score already belongs to the new week. It must not change the prize of the old one,
        // which is still being calculated and so can't be collected yet.
        career.EditAccount(account => AddPrizeMoney(account, 500));
        Assert.Null(Collect(career).CurrenciesDelta);

        career.Clock.Hold(end.AddHours(3));
        Assert.Equal((EndSeasonRewardsStatus.Available, 3),
            (Results(career).RewardsToCollect, Results(career).PlayerLeaguePosition));
        var money = career.Money;
        // The first request pays and the second returns no currencies, so the money rises by 3000
        // just once.
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        Assert.Null(Collect(career).CurrenciesDelta);
        Assert.Equal(money + 3000, career.Money);
        // The prize moved the team from Bronze to Silver. Its score of the running week must move
        // along: 500 in the new league, nothing left in the old one.
        career.EditAccount(account => Assert.Equal((500, 0),
            (account.Player.Statistics["PrizeMoneySilver"], account.Player.Statistics["PrizeMoneyBronze"])));
    }

    /// <summary>
    /// A team that changes its league moves to another leaderboard; otherwise it stays on the same one.
    /// </summary>
    [Fact]
    public void Prizes_are_paid_once_a_week_whether_or_not_the_team_changes_its_league()
    {
        using var career = new TestCareer();
        HashSet<LeaderboardTier> leaguesWhereTeamStayed = [];
        // Tries each league with a low, a middle and a very high score, so that teams at different
        // places are covered.
        for (var league = LeaderboardTier.Bronze; league <= LeaderboardTier.Platinum; league++)
            foreach (var money in new[] { 500, 24_000, 900_000 })
            {
                career.EditAccount(account =>
                {
                    // The league is set in each round, because the prize of the round before may
                    // have changed it.
                    account.Player.Get(PrivateDataKeys.League).Tier = league;
                    AddPrizeMoney(account, money);
                    // AddPrizeMoney fills only the overall and the Bronze leaderboard, so the
                    // score in the tested league has to be added.
                    account.Player.Statistics.Set($"PrizeMoney{league}", money);
                });
                career.Clock.ShiftTime(TimeSpan.FromDays(7));
                var collectedPrizes = Collect(career);
                // Only rounds that paid a prize and kept the league count as a stay. A round
                // without a prize would prove nothing.
                if (collectedPrizes.CurrenciesDelta != null && collectedPrizes.PlayerLeagueTier == $"{league}")
                    leaguesWhereTeamStayed.Add(league);
                // The second request must neither pay again nor move the team again.
                var again = Collect(career);
                Assert.Equal((null, collectedPrizes.PlayerLeagueTier), (again.CurrenciesDelta, again.PlayerLeagueTier));
            }
        // Makes sure that the harder case occurred: a team that stays on its leaderboard could be
        // paid twice without a change of league to show it.
        Assert.NotEmpty(leaguesWhereTeamStayed);
    }

    /// <summary>
    /// Earlier versions of the game stored only the latest week whose prizes were paid, not every paid
    /// week. After the clock was set back, a career of such a version must still get prizes for earlier weeks.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void No_prizes_are_lost_after_the_clock_was_set_back(bool isCareerOfEarlierVersion)
    {
        using var career = new TestCareer();
        // Keeps the starting time, so that the clock can be set back to it later.
        var now = career.Clock.UtcNow;
        // Earns and settles a prize for a week that lies two weeks ahead, then lets that week end.
        career.Clock.ShiftTime(TimeSpan.FromDays(14));
        career.EditAccount(account => AddPrizeMoney(account, 24000));
        career.Clock.ShiftTime(TimeSpan.FromDays(8));
        // Imitates an old career by storing the latest week with a score as paid, without
        // collecting anything. In the other case the server records the payment itself.
        if (isCareerOfEarlierVersion)
            career.EditAccount(account =>
                account.Player.Set(PrivateDataKeys.LastWeekWithPaidPrize,
                    account.Player.Statistics.GetLeaderboardPeriodsWithScore("PrizeMoney").Max()));
        else
            Assert.NotNull(Collect(career).CurrenciesDelta);

        career.Clock.Hold(now);
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);
        career.EditAccount(account =>
        {
            // The prize collected before may have promoted the team, while the 3000 expected below
            // is the prize in Bronze.
            account.Player.Get(PrivateDataKeys.League).Tier = LeaderboardTier.Bronze;
            AddPrizeMoney(account, 24000);
        });
        career.Clock.ShiftTime(TimeSpan.FromDays(8));
        // The week being paid is earlier than the one already paid. A rule that pays only weeks
        // after the latest paid one would refuse it.
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        Assert.Null(Collect(career).CurrenciesDelta);
    }

    [Theory]
    [InlineData("PrizeMoneyBronze")]
    [InlineData(WeeklyEvents.LeaderboardName)]
    public void Players_with_equal_scores_share_a_place(string board)
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // Uses a fixed week number for the score and for the rival's row, so that both are on
            // the same leaderboard.
            account.Player.Statistics.Set(board, 24000, 2500);
            var place = account.OpenLeaderboard(board, 2500).GetPosition(out _);
            // Adds another player with the same score. His ID comes
            // before all others, so he would be ahead if IDs decided.
            account.Session.Execute("INSERT INTO statistics VALUES ('0', $1, 2500, 24000)", board);
            Assert.Equal(place, account.OpenLeaderboard(board, 2500).GetPosition(out _));
            // The leaderboard shows the same place for both players.
            var rows = account.OpenLeaderboard(board, 2500).GetRows(0, 100);
            // Places are counted from zero and equal scores share one. If the place is 3, the rows
            // at 3 and 4 both show 3, and the next row shows 5, because a shared place uses up
            // two.
            Assert.Equal([place, place], rows.Where(row => row.StatValue == 24000).Select(row => row.Position));
            Assert.Equal(place + 2, rows[place + 2].Position);
        });
    }

    [Fact]
    public void Prizes_can_still_be_collected_weeks_later()
    {
        using var career = new TestCareer();
        career.EditAccount(account => AddPrizeMoney(account, 24000));
        // More than three weeks pass, so weeks without a score lie between the prize and its
        // collection. They must not hide it.
        career.Clock.ShiftTime(TimeSpan.FromDays(24));
        Assert.Equal(EndSeasonRewardsStatus.Available, Results(career).RewardsToCollect);
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        // After the collection no older or empty week may be offered as another prize.
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);
    }

    /// <summary>The prize for a place includes the same cosmetics every week.</summary>
    [Fact]
    public void Cosmetics_that_are_won_again_are_replaced_by_tokens()
    {
        using var career = new TestCareer();
        var (cosmeticCountByWeek, tokens) = (new int[2], new int[2]);
        for (var week = 0; week < 2; week++)
        {
            career.EditAccount(account =>
            {
                // Winning can promote the team, so it is put back into Bronze to win the same
                // prize in the second week.
                account.Player.Get(PrivateDataKeys.League).Tier = LeaderboardTier.Bronze;
                AddPrizeMoney(account, 900000);
            });
            career.Clock.ShiftTime(TimeSpan.FromDays(7));
            var collectedPrizes = Collect(career);
            cosmeticCountByWeek[week] = collectedPrizes.Mottos.Length + collectedPrizes.LogoBackgrounds.Length;
            tokens[week] = collectedPrizes.CurrenciesDelta!.PT!.Value;
            // The balances in the reply must already include the prize, since they are compared
            // with the account after the payment.
            Assert.Equal(career.Tokens, collectedPrizes.Currencies!.PT);
        }
        // The winner gets the cosmetics of every bracket, because he is
        // also among the best 20 and the best 50 per cent, for example.
        Assert.Equal(
            career.Server.TitleData.GetData<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards")[
                    "Global"]
                .Sum(share => share.mottos.Count + share.logoBackgrounds.Count), cosmeticCountByWeek[0]);
        // In the second week there are no new cosmetics, and each one already owned adds 5 tokens.
        // With four cosmetics, for example, the second prize would hold 20 tokens more than the
        // first.
        Assert.Equal((0, tokens[0] + 5 * cosmeticCountByWeek[0]), (cosmeticCountByWeek[1], tokens[1]));
    }

    [Theory]
    [InlineData("PrizeMoney")]
    [InlineData("Masters")]
    [InlineData("GMAOptionA")]
    public void Leaderboards_can_be_requested_for_any_week_number(string board)
    {
        using var career = new TestCareer();
        // A date counted from such a week number is far outside the range of DateTime. The test
        // has no assertion: it passes if both requests are answered without an exception.
        foreach (var week in new[] { int.MinValue, int.MaxValue })
            career.SendRequest(new GetLeaderboardAroundPlayerRequest(board,
                PlayerId: ReservedLeaderboardEntryIDs.TotalPlayersEntryID, Version: week));
    }

    [Fact]
    public void Scores_of_computer_teams_rise_within_an_hour()
    {
        using var career = new TestCareer();
        // Sixty hours after the start on Monday is Wednesday noon, so the hour that follows lies
        // well inside the week.
        career.Clock.Hold(DayAndWeekCalculator
            .GetLeaderboardWeekStart(DayAndWeekCalculator.GetLeaderboardWeekIndex(TestCareer.Start.UtcDateTime))
            .AddHours(60));
        var previousScores = GetScores();
        career.Clock.ShiftTime(TimeSpan.FromHours(1));
        var currentScores = GetScores();
        // One rising score is enough, because a team needn't earn something in every hour. But no
        // score may fall, and a team that vanished from the page would make the lookup throw.
        Assert.Contains(previousScores, row => currentScores[row.Key] > row.Value);
        Assert.All(previousScores, row => Assert.True(currentScores[row.Key] >= row.Value));

        Dictionary<string, int> GetScores() =>
            career.SendRequest(new GetLeaderboardRequest("PrizeMoneyBronze")).Leaderboard
                .ToDictionary(row => row.PlayerId, row => row.StatValue);
    }

    /// <summary>
    /// The player has 650. A friend with 0 doesn't count as a rival, so there is no reward; a
    /// friend with 600 is beaten, which gives 10 tokens; one with 700 is ahead, which leaves 6.
    /// </summary>
    [Theory]
    [InlineData(0, 0)]
    [InlineData(600, 10)]
    [InlineData(700, 6)]
    public void A_place_among_friends_is_rewarded_only_if_a_friend_has_a_score(int friendsMoney, int tokens)
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            AddPrizeMoney(account, 650);
            account.Player.Set(PrivateDataKeys.Friends, new List<Friend> { new() { Id = "F" } });
        });
        career.Server.Storage.Transaction(session =>
        {
            // The friend exists only as a row in the statistics, written for the current week, so
            // this must happen before the clock moves.
            session.Execute("INSERT INTO statistics VALUES ('F', 'PrizeMoney', $1, $2)",
                DayAndWeekCalculator.GetLeaderboardWeekIndex(career.Clock.UtcNow), friendsMoney);
            return true;
        });
        career.Clock.ShiftTime(TimeSpan.FromDays(8));
        var tables =
            career.Server.TitleData.GetData<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards");
        var prizes = SeasonPrizes.FromResults(tables, Results(career));
        // Checks the reward twice: on its own, and as the part by which the total shrinks when the
        // friends' prize is taken out. So it must be in the total exactly once.
        Assert.Equal((tokens, tokens),
            (prizes.Friends?.paddockTokens ?? 0, prizes.Tokens - (prizes with { Friends = null }).Tokens));
    }

    [Fact]
    public void Places_are_correct_behind_more_than_a_thousand_players()
    {
        using var career = new TestCareer();
        career.Server.Storage.Transaction(session =>
        {
            // The scores are even and fall by 2 from 10,000 for P0000 to 7,002 for P1499, so no
            // two of these players share a place.
            for (var i = 0; i < 1500; i++)
                session.Execute("INSERT INTO statistics VALUES ($1, 'Races', 0, $2)", $"P{i:0000}", 10_000 - 2 * i);
            return true;
        });
        career.EditAccount(account =>
        {
            // This is 7,201, between P1399 with 7,202 and P1400 with 7,200. So 1,400 players are
            // ahead, the player has place 1400 counted from zero, and everyone from P1400 on moves
            // down by one.
            account.Player.Statistics.Set("Races", 10_001 - 2 * 1400);
            // One friend is far ahead and one is behind, so the player must appear between them.
            account.Player.Set(PrivateDataKeys.Friends,
                new List<Friend> { new() { Id = "P0001" }, new() { Id = "P1450" } });
        });
        // To answer later requests faster, the server reuses what it has
        // counted for earlier ones. The places must still be correct.
        foreach (var (who, place) in new[]
            {
                (career.Login.PlayerId, 1400), ("P1499", 1500), ("P1450", 1451),
                (career.Login.PlayerId, 1400), (ReservedLeaderboardEntryIDs.TotalPlayersEntryID, 1501)
            })
            Assert.Equal(place,
                career.SendRequest(new GetLeaderboardAroundPlayerRequest("Races", PlayerId: who)).Leaderboard.Single()
                    .Position);
        string[] neighbouringPlayerIds = ["P1399", career.Login.PlayerId, "P1400"];
        // The same three rows are requested in two ways: by starting at place 1399, and as the
        // surroundings of the player, who must be in the middle.
        Assert.Equal(neighbouringPlayerIds,
            career.SendRequest(new GetLeaderboardRequest("Races", 1399, 3)).Leaderboard.Select(row => row.PlayerId));
        Assert.Equal(neighbouringPlayerIds,
            career.SendRequest(new GetLeaderboardAroundPlayerRequest("Races", 3)).Leaderboard
                .Select(row => row.PlayerId));
        // A list of friends includes the player himself and is ordered by score, not by ID.
        Assert.Equal(["P0001", career.Login.PlayerId, "P1450"],
            career.SendRequest(new GetLeaderboardRequest("Races", FriendsOnly: true)).Leaderboard
                .Select(row => row.PlayerId));
        Assert.Equal(career.Login.PlayerId,
            career.SendRequest(new GetLeaderboardAroundPlayerRequest("Races", FriendsOnly: true)).Leaderboard.Single()
                .PlayerId);
    }

    /// <summary>
    /// The limit itself belongs to the bracket: place 5 of 100 is in the top 5 per cent, place 6
    /// isn't. Without any teams no place is in a bracket, where a plain division would have to
    /// divide by zero.
    /// </summary>
    [Theory]
    [InlineData(5, 100, 5, true)]
    [InlineData(6, 100, 5, false)]
    [InlineData(50, 100, 50, true)]
    [InlineData(75, 100, 75, true)]
    [InlineData(76, 100, 75, false)]
    [InlineData(3, 0, 75, false)]
    public void A_tournament_bracket_includes_the_given_percentage_of_teams(int place, int teams, int topPercentage,
        bool isInBracket) =>
        Assert.Equal(isInBracket, LeaderboardPrizeBrackets.IsInTournamentPrizeBracket(place, teams, -1, topPercentage));

    /// <summary>
    /// Places count from zero here, so place 9 of 100 is the tenth team and just inside the top 10
    /// per cent, while place 10 is outside. Place 1 of 3 is the second team, at 67 per cent, which
    /// fits into 75 but not into 50.
    /// </summary>
    [Theory]
    [InlineData(0, 3, EventBracketPercentage.Top1)] // the first place always counts as the top 1 per cent
    [InlineData(1, 3, EventBracketPercentage.Top75)]
    [InlineData(9, 100, EventBracketPercentage.Top10)]
    [InlineData(10, 100, EventBracketPercentage.Top25)]
    [InlineData(99, 100, EventBracketPercentage.Bottom25)]
    public void A_team_gets_the_event_reward_of_the_best_bracket_that_includes_its_place(int place, int teams,
        EventBracketPercentage share) =>
        Assert.Equal(share, LeaderboardPrizeBrackets.GetBracket([
            .. Enum.GetValues<EventBracketPercentage>().SkipLast(1)
                .Select(type => new EventLeaderboardBracket { bracketType = type })
        ], place, teams)!.bracketType);

    [Theory]
    [InlineData(LeaderboardTier.Platinum, LeaderboardRewardAction.Promote)]
    [InlineData(LeaderboardTier.Bronze, LeaderboardRewardAction.Demote)]
    public void No_team_is_promoted_from_the_top_league_or_relegated_from_the_bottom_league(LeaderboardTier league,
        LeaderboardRewardAction promotionOrRelegation)
    {
        using var career = new TestCareer();
        var tables =
            career.Server.TitleData.GetData<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards");
        // Every bracket of the league gets the forbidden move, so the test doesn't depend on the
        // place that the team reaches.
        foreach (var bracket in tables[$"{league}"]) bracket.action = promotionOrRelegation;
        // The changed table takes effect only after it is written as title data in this folder and
        // published, so this comes before the week is played.
        var configOverridesFolder = Path.Combine(career.CareerFolder, "published");
        Directory.CreateDirectory(Path.Combine(configOverridesFolder, "titledata"));
        File.WriteAllText(Path.Combine(configOverridesFolder, "titledata", "LeaderboardRewards_2024.1.0.json"),
            Json.Write(tables));
        career.Publish(configOverridesFolder);
        career.EditAccount(account =>
        {
            account.Player.Get(PrivateDataKeys.League).Tier = league;
            AddPrizeMoney(account, 500);
            // The team also needs a score on the leaderboard of its own league, because
            // AddPrizeMoney doesn't write to the Platinum one.
            account.Player.Statistics.Set($"PrizeMoney{league}", 500);
        });
        career.Clock.ShiftTime(TimeSpan.FromDays(8));
        Assert.Equal($"{league}", Collect(career).PlayerLeagueTier);
    }

    /// <summary>
    /// In the reply, a CurrenciesDelta of null means that no prize was paid, which is how the tests
    /// recognise a repeated or early request.
    /// </summary>
    private static EndSeasonCosmeticRewards Collect(TestCareer career) =>
        career.Call(server => server.Season_CollectRewards(new()));

    /// <summary>
    /// Sets the score and doesn't add to it, so a second call in the same week replaces the first.
    /// It writes the overall and the Bronze leaderboard; a test in another league has to set that
    /// league's score itself.
    /// </summary>
    private static void AddPrizeMoney(ServerFunctionCall account, int money)
    {
        account.Player.Statistics.Set("PrizeMoney", money);
        account.Player.Statistics.Set("PrizeMoneyBronze", money);
    }
}
