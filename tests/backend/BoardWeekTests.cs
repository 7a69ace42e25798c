/*
 * Runs a career on a clock that the tests move by hand, and checks how the scores of a week turn
 * into places and prizes. The usual path is that Win writes a score for the week the clock shows,
 * the clock moves past the end of that week, Results reads the status and Collect takes the prize.
 * The order matters, because a score written after the clock has moved belongs to the next week.
 * Other tests write rows straight into the statistics table or call the place arithmetic alone.
 * Places on the boards count from 0, so a place equals the number of better scores.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>The weekly leaderboards: scores change during the week, the places are final at its end, and the prizes wait to be collected.</summary>
public class BoardWeekTests
{
    private static EndSeasonResults Results(TestCareer career) => career.Call(server => server.Season_GetResults(new()));

    /// <summary>
    /// Follows one score across the turn of the week: it can't be collected a minute before Monday,
    /// is being counted a minute after, and is paid three hours later, once.
    /// </summary>
    [Fact]
    public void A_week_closes_with_sunday_is_counted_until_three_and_pays_once()
    {
        using var career = new TestCareer();
        var week = Calendar.BoardWeek(TestCareer.Start.UtcDateTime);
        var end = Calendar.BoardStart(week + 1);
        Assert.Equal((DayOfWeek.Monday, TimeSpan.Zero), (end.DayOfWeek, end.TimeOfDay));
        career.Clock.Hold(end.AddMinutes(-1));
        career.ChangeRecord(call => Win(call, 24000));
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);

        career.Clock.Hold(end.AddMinutes(1));
        Assert.Equal(EndSeasonRewardsStatus.Calculating, Results(career).RewardsToCollect);
        // This score already belongs to the new week. It must neither change the result of the
        // week being counted nor get lost when that week is paid.
        career.ChangeRecord(call => Win(call, 500));
        Assert.Null(Collect(career).CurrenciesDelta);

        career.Clock.Hold(end.AddHours(3));
        Assert.Equal((EndSeasonRewardsStatus.Available, 3), (Results(career).RewardsToCollect, Results(career).PlayerLeaguePosition));
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        Assert.Null(Collect(career).CurrenciesDelta);
        // The prize moved the team from Bronze to Silver, and the 500 of the running week moved
        // along. Without that, the team would start its new league with nothing and still stand on
        // the old board.
        career.ChangeRecord(call => Assert.Equal((500, 0), (call.Player.Statistics["PrizeMoneySilver"], call.Player.Statistics["PrizeMoneyBronze"])));
    }

    /// <summary>A team that changes its league moves to another leaderboard; otherwise it stays on the same one.</summary>
    [Fact]
    public void A_week_pays_once_in_every_league_whether_a_team_leaves_it_or_stays()
    {
        using var career = new TestCareer();
        // Collects the leagues in which a team won a prize and stayed. The loop can't tell
        // beforehand which scores lead to that.
        HashSet<LeaderboardTier> stayed = [];
        for (var league = LeaderboardTier.Bronze; league <= LeaderboardTier.Platinum; league++)
            foreach (var money in new[] { 500, 24_000, 900_000 })
            {
                career.ChangeRecord(call =>
                {
                    call.Player.Get<League>("$league").Tier = league;
                    Win(call, money);
                    // Win only fills the overall and the Bronze board, so the other leagues need
                    // their own score here. For Bronze this writes the same value again.
                    call.Player.Statistics.Set($"PrizeMoney{league}", money);
                });
                career.Clock.Move(TimeSpan.FromDays(7));
                var won = Collect(career);
                if (won.CurrenciesDelta != null && won.PlayerLeagueTier == $"{league}") stayed.Add(league);
                // A second collection must pay nothing and must not move the team again, so the
                // league has to be the one the first reported.
                var again = Collect(career);
                Assert.Equal((null, won.PlayerLeagueTier), (again.CurrenciesDelta, again.PlayerLeagueTier));
            }
        // Without this check the test would also pass if every paid team had changed its league,
        // and the case of staying would go untested.
        Assert.NotEmpty(stayed);
    }

    /// <summary>Careers of earlier versions only store the latest week whose prizes were paid.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_clock_that_once_ran_ahead_costs_no_prize(bool isOlder)
    {
        using var career = new TestCareer();
        var now = career.Clock.UtcNow;
        career.Clock.Move(TimeSpan.FromDays(14));
        career.ChangeRecord(call => Win(call, 24000));
        career.Clock.Move(TimeSpan.FromDays(8));
        // The older form stores just the highest week with a score as paid, in place of
        // collecting. Either way, a week in the future now counts as paid.
        if (isOlder) career.ChangeRecord(call => call.Player.Set("$seasonCollected", call.Player.Statistics.Versions("PrizeMoney").Max()));
        else Assert.NotNull(Collect(career).CurrenciesDelta);

        // The clock returns to a week before the paid one. That earlier week must still pay, so a
        // comparison with the latest paid week alone isn't enough to refuse a prize.
        career.Clock.Hold(now);
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);
        career.ChangeRecord(call =>
        {
            // The prize from the future week may have changed the league, but the expected 3000 is
            // for a place in Bronze.
            call.Player.Get<League>("$league").Tier = LeaderboardTier.Bronze;
            Win(call, 24000);
        });
        career.Clock.Move(TimeSpan.FromDays(8));
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        Assert.Null(Collect(career).CurrenciesDelta);
    }

    [Theory]
    [InlineData("PrizeMoneyBronze")]
    [InlineData(EventFunctions.Board)]
    public void Who_has_as_much_as_another_shares_his_place(string board)
    {
        using var career = new TestCareer();
        career.ChangeRecord(call =>
        {
            call.Player.Statistics.Set(board, 24000, 2500);
            var place = call.Server.Boards.Position(call.Session, board, 2500, call.Player.Id, out _);
            // This player has the same score, and an ID that comes before all others.
            call.Session.Execute("INSERT INTO statistics VALUES ('0', $1, 2500, 24000)", board);
            Assert.Equal(place, call.Server.Boards.Position(call.Session, board, 2500, call.Player.Id, out _));
            // The leaderboard lists both players at the same place, too.
            var rows = call.Server.Boards.Top(call.Session, new(board, Version: 2500), call.Player.Id).Leaderboard;
            Assert.Equal([place, place], rows.Where(row => row.StatValue == 24000).Select(row => row.Position));
            // Two players who share a place use up two places. If both are at 2, the next row is
            // at 4, not at 3.
            Assert.Equal(place + 2, rows[place + 2].Position);
        });
    }

    [Fact]
    public void Prizes_wait_for_a_player_who_is_away_for_weeks()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => Win(call, 24000));
        // After 24 days at least two further weeks have ended in which the player scored nothing.
        // They must not hide the week that has a prize.
        career.Clock.Move(TimeSpan.FromDays(24));
        Assert.Equal(EndSeasonRewardsStatus.Available, Results(career).RewardsToCollect);
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);
    }

    /// <summary>The prize for a place includes the same cosmetics every week.</summary>
    [Fact]
    public void Whoever_wins_his_looks_again_gets_tokens_in_their_place()
    {
        using var career = new TestCareer();
        var (looks, tokens) = (new int[2], new int[2]);
        for (var week = 0; week < 2; week++)
        {
            career.ChangeRecord(call =>
            {
                // The first prize may have moved the team up. Both weeks must be played in the
                // same league, or their prizes couldn't be compared.
                call.Player.Get<League>("$league").Tier = LeaderboardTier.Bronze;
                Win(call, 900000);
            });
            career.Clock.Move(TimeSpan.FromDays(7));
            var won = Collect(career);
            (looks[week], tokens[week]) = (won.Mottos.Length + won.LogoBackgrounds.Length, won.CurrenciesDelta!.PT!.Value);
            Assert.Equal(career.Tokens, won.Currencies!.PT);
        }
        // The first place belongs to every bracket, so it wins the cosmetics of all of them.
        Assert.Equal(career.Server.TitleData.Authored<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards")["Global"].Sum(share => share.mottos.Count + share.logoBackgrounds.Count), looks[0]);
        // In the second week each cosmetic is replaced by five tokens. Three cosmetics, for
        // example, would add 15 to the tokens of the first week.
        Assert.Equal((0, tokens[0] + 5 * looks[0]), (looks[1], tokens[1]));
    }

    [Theory]
    [InlineData("PrizeMoney")]
    [InlineData("Masters")]
    [InlineData("GMAOptionA")]
    public void No_week_is_too_far_away_to_be_asked_for(string board)
    {
        // Nothing is asserted, because a refused request throws. The two extremes are the weeks at
        // which arithmetic on the number would overflow first.
        using var career = new TestCareer();
        foreach (var week in new[] { int.MinValue, int.MaxValue })
            career.SendRequest(new GetLeaderboardAroundPlayerRequest(board, PlayerId: BoardConventions.CountId, Version: week));
    }

    [Fact]
    public void A_board_has_moved_when_it_is_looked_at_an_hour_later()
    {
        using var career = new TestCareer();
        career.Clock.Hold(Calendar.BoardStart(Calendar.BoardWeek(TestCareer.Start.UtcDateTime)).AddHours(60));
        var before = Board();
        career.Clock.Move(TimeSpan.FromHours(1));
        var after = Board();
        // The player does nothing in this hour, so the other teams' scores must rise with the
        // clock alone. The lookup also fails if a listed team has vanished from the later board.
        Assert.Contains(before, row => after[row.Key] > row.Value);
        Assert.All(before, row => Assert.True(after[row.Key] >= row.Value));

        Dictionary<string, int> Board() => career.SendRequest(new GetLeaderboardRequest("PrizeMoneyBronze")).Leaderboard.ToDictionary(row => row.PlayerId, row => row.StatValue);
    }

    /// <summary>
    /// The player has 650. Ahead of a friend with 600 he gets 10 tokens, behind one with 700 he
    /// gets 6. A friend with 0 doesn't make a contest, so nothing is paid.
    /// </summary>
    [Theory]
    [InlineData(0, 0)]
    [InlineData(600, 10)]
    [InlineData(700, 6)]
    public void A_place_among_friends_is_paid_where_there_are_any(int friendsMoney, int tokens)
    {
        using var career = new TestCareer();
        career.ChangeRecord(call =>
        {
            Win(call, 650);
            call.Player.Set(MatchBackend.FriendsKey, new List<KnownFriend> { new() { Id = "F" } });
        });
        career.Server.Storage.Transaction(session =>
        {
            session.Execute("INSERT INTO statistics VALUES ('F', 'PrizeMoney', $1, $2)", Calendar.BoardWeek(career.Clock.UtcNow), friendsMoney);
            return true;
        });
        career.Clock.Move(TimeSpan.FromDays(8));
        var tables = career.Server.TitleData.Authored<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards");
        var prizes = SeasonPrizes.Of(tables, Results(career));
        // Checks the prize itself and also its share of the total, which is the difference between
        // the tokens with and without it.
        Assert.Equal((tokens, tokens), (prizes.Friends?.paddockTokens ?? 0, prizes.Tokens - (prizes with { Friends = null }).Tokens));
    }

    [Fact]
    public void Behind_a_thousand_others_places_are_still_right()
    {
        using var career = new TestCareer();
        career.Server.Storage.Transaction(session =>
        {
            for (var i = 0; i < 1500; i++) session.Execute("INSERT INTO statistics VALUES ($1, 'Races', 0, $2)", $"P{i:0000}", 10_000 - 2 * i);
            return true;
        });
        career.ChangeRecord(call =>
        {
            // Scores of the others are even and fall by 2, so this odd one, 7201, fits between
            // P1399 with 7202 and P1400 with 7200. That leaves exactly 1400 players ahead.
            call.Player.Statistics.Set("Races", 10_001 - 2 * 1400);
            call.Player.Set(MatchBackend.FriendsKey, new List<KnownFriend> { new() { Id = "P0001" }, new() { Id = "P1450" } });
        });
        // Later requests reuse the places that were counted for earlier ones.
        foreach (var (who, place) in new[] { (career.Login.PlayerId, 1400), ("P1499", 1500), ("P1450", 1451), (career.Login.PlayerId, 1400), (BoardConventions.CountId, 1501) })
            Assert.Equal(place, career.SendRequest(new GetLeaderboardAroundPlayerRequest("Races", PlayerId: who)).Leaderboard.Single().Position);
        string[] neighbours = ["P1399", career.Login.PlayerId, "P1400"];
        Assert.Equal(neighbours, career.SendRequest(new GetLeaderboardRequest("Races", 1399, 3)).Leaderboard.Select(row => row.PlayerId));
        Assert.Equal(neighbours, career.SendRequest(new GetLeaderboardAroundPlayerRequest("Races", 3)).Leaderboard.Select(row => row.PlayerId));
        Assert.Equal(["P0001", career.Login.PlayerId, "P1450"], career.SendRequest(new GetLeaderboardRequest("Races", FriendsOnly: true)).Leaderboard.Select(row => row.PlayerId));
        Assert.Equal(career.Login.PlayerId, career.SendRequest(new GetLeaderboardAroundPlayerRequest("Races", FriendsOnly: true)).Leaderboard.Single().PlayerId);
    }

    /// <summary>
    /// A place is inside if the teams ahead make up no more than the percentage: 5 of 100 is still
    /// within 5 per cent, 6 is not. A board without teams has no bracket.
    /// </summary>
    [Theory]
    [InlineData(5, 100, 5, true)]
    [InlineData(6, 100, 5, false)]
    [InlineData(50, 100, 50, true)]
    [InlineData(75, 100, 75, true)]
    [InlineData(76, 100, 75, false)]
    [InlineData(3, 0, 75, false)]
    public void A_tournaments_bracket_holds_whoever_has_no_more_than_its_share_ahead(int place, int teams, int percent, bool inside) =>
        Assert.Equal(inside, BoardPlaces.IsInTournamentBracket(place, teams, -1, percent));

    /// <summary>
    /// Unlike in a tournament, the team itself counts here: place 9 of 100 is the tenth team and in
    /// the top 10 per cent, while place 10 is the eleventh and falls into the top 25.
    /// </summary>
    [Theory]
    [InlineData(0, 3, EventBracketPercentage.Top1)]    // the first place always counts as the top 1 per cent
    [InlineData(1, 3, EventBracketPercentage.Top75)]
    [InlineData(9, 100, EventBracketPercentage.Top10)]
    [InlineData(10, 100, EventBracketPercentage.Top25)]
    [InlineData(99, 100, EventBracketPercentage.Bottom25)]
    public void An_event_pays_for_the_best_share_of_its_board_that_holds_a_place(int place, int teams, EventBracketPercentage share) =>
        Assert.Equal(share, BoardPlaces.BracketOf([.. Enum.GetValues<EventBracketPercentage>().SkipLast(1).Select(type => new EventLeaderboardBracket { bracketType = type })], place, teams)!.bracketType);

    [Theory]
    [InlineData(LeaderboardTier.Platinum, LeaderboardRewardAction.Promote)]
    [InlineData(LeaderboardTier.Bronze, LeaderboardRewardAction.Demote)]
    public void Nobody_leaves_the_leagues_at_either_end(LeaderboardTier league, LeaderboardRewardAction way)
    {
        using var career = new TestCareer();
        var tables = career.Server.TitleData.Authored<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards");
        // Every bracket gets the same action, so the test doesn't depend on the place that the
        // score reaches.
        foreach (var bracket in tables[$"{league}"]) bracket.action = way;
        var published = Path.Combine(career.Folder, "published");
        Directory.CreateDirectory(Path.Combine(published, "titledata"));
        File.WriteAllText(Path.Combine(published, "titledata", "LeaderboardRewards_2024.1.0.json"), Json.Write(tables));
        career.Publish(published);
        career.ChangeRecord(call =>
        {
            call.Player.Get<League>("$league").Tier = league;
            Win(call, 500);
            call.Player.Statistics.Set($"PrizeMoney{league}", 500);
        });
        career.Clock.Move(TimeSpan.FromDays(8));
        Assert.Equal($"{league}", Collect(career).PlayerLeagueTier);
    }

    private static EndSeasonCosmeticRewards Collect(TestCareer career) =>
        career.Call(server => server.Season_CollectRewards(new()));

    /// <summary>
    /// Sets the totals of the current week rather than adding to them. Teams outside Bronze also
    /// need a score on the board of their own league.
    /// </summary>
    private static void Win(ServerCall call, int money)
    {
        call.Player.Statistics.Set("PrizeMoney", money);
        call.Player.Statistics.Set("PrizeMoneyBronze", money);
    }
}
