/*
 * Drives tournament races through the server functions that a client calls, with a clock that the
 * tests set themselves. CreateTournamentCareer prepares an account that may enter. EnterRace pays
 * the fee, goes racing and opens a match; Race then moves the clock on, lets Store write a made-up
 * result and usually has the server process it. GetLeaderboardPoints reads the scores back for
 * comparison. The order matters: a result needs an open match, and the player's score and prizes
 * follow only after the result is processed. Each test creates its own career, so no state passes
 * between tests.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>The weekly tournament: who may race, what its leaderboard counts, and what it pays.</summary>
public class TournamentTests
{
    /// <summary>
    /// The time between entering a race and its result. One test enters half of it before a
    /// tournament ends, so that the result arrives three minutes after the end.
    /// </summary>
    private static readonly TimeSpan Pause = TimeSpan.FromMinutes(6);

    /// <summary>A career in the fifth series, on the first day of a tournament's races.</summary>
    private static TestCareer CreateTournamentCareer(out int tournament)
    {
        var career = new TestCareer();
        // Takes the tournament after the one at the career's start, so the clock only has to move
        // forward to reach its first race day.
        tournament = TournamentSchedule.At(TestCareer.Start.UtcDateTime).ID + 1;
        career.Clock.Hold(TournamentSchedule.GetRaceDayStart(tournament, 0).AddHours(3));
        career.EditAccount(account =>
        {
            // Series are counted from zero here, so index 4 is the fifth one. The progress below
            // must name the same series and one of its championships, because the opponents are
            // later chosen for that championship.
            var championship = account.Content.Series(4)!.Championships[0];
            account.CareerProgress.Series = 4;
            account.CareerProgress.Championship = championship;
            account.CareerProgress.HasJoinedSeries = true;
        });
        return career;
    }

    /// <summary>
    /// Enters a tournament race and stores a result for it, without running the race.
    /// The player's two cars finish in the places <c>first</c> and <c>second</c>.
    /// </summary>
    private static MatchSetup Race(TestCareer career, int first, int second, bool shouldCollectPrizes = true)
    {
        var match = EnterRace(career);
        // The time must pass before the result is stored, because the tests near the end of a day
        // or tournament depend on the entry and the result having different times.
        career.Clock.ShiftTime(Pause);
        Store(career, match, first, second);
        // Without this call the result stays stored but uncollected, and the player's leaderboard
        // score doesn't include it yet.
        if (shouldCollectPrizes) career.Call(server => server.PostRace_ProcessResults());
        return match;
    }

    /// <summary>
    /// Follows the order of a real entry: the fee first, then the wish to race, then the match. The
    /// criteria are looked up for this player after both calls and must not be null. A new GUID
    /// names each match, so several races in one career don't collide.
    /// </summary>
    private static MatchSetup EnterRace(TestCareer career)
    {
        var id = career.Login.PlayerId;
        var matchBackend = career.Server.Matches;
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Tournament }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Tournament }));
        return matchBackend.Open("server", $"{Guid.NewGuid():N}",
            matchBackend.GetMatchCriteria(id, GameModes.Tournament)!, [id]);
    }

    /// <summary>
    /// Gives the player's cars the requested places and deals the remaining ones to the computer
    /// teams in pairs, in the order of the teams. With 3 and 4 for the player, the first computer
    /// team gets 1 and 2, the next one 5 and 6.
    /// </summary>
    private static void Store(TestCareer career, MatchSetup match, int first, int second)
    {
        // Twenty places less the player's two leave 18, just enough for nine computer teams. With
        // more teams, Dequeue would throw.
        var places = new Queue<int>(Enumerable.Range(1, 20).Except([first, second]));
        career.Server.Matches.Store(match, new()
        {
            Results =
            [
                .. match.Teams.Select((team, i) => new PlayfabPlayerResults.TeamResults
                {
                    ID = team.playerPlayfabID,
                    D1Pos = team.isBot ? places.Dequeue() : first,
                    D2Pos = team.isBot ? places.Dequeue() : second,
                    Q1 = (short)(2 * i + 1),
                    Q2 = (short)(2 * i + 2),
                    R = match.Teams[0].playerPlayfabID,
                })
            ],
        });
    }

    /// <summary>
    /// Reads two pages of 100 rows, because the computer teams may push a team beyond the first
    /// page. A team that appeared on both pages would make ToDictionary throw. With a version, the
    /// scores of that tournament are read instead of the current ones.
    /// </summary>
    private static Dictionary<string, int> GetLeaderboardPoints(TestCareer career, int? version = null) =>
        career.SendRequest(new GetLeaderboardRequest("Masters", MaxResultsCount: 100, Version: version)).Leaderboard
            .Concat(career
                .SendRequest(new GetLeaderboardRequest("Masters", StartPosition: 100, MaxResultsCount: 100,
                    Version: version)).Leaderboard)
            .ToDictionary(row => row.PlayerId, row => row.StatValue);

    [Fact]
    public void A_tournament_has_five_days_of_races_and_pays_its_prizes_once()
    {
        using var career = CreateTournamentCareer(out var tournament);
        // One hour after the start the tournament exists, but its first race day hasn't come, so
        // the payment must be refused.
        career.Clock.Hold(TournamentSchedule.Start(tournament).AddHours(1));
        Assert.Contains("begun",
            career.CallAndGetRefusal(server => server.Championship_PayForRace(new() { GameMode = 6 })));

        for (var day = 0; day < TournamentSchedule.RaceDayCount; day++)
        {
            career.Clock.Hold(TournamentSchedule.GetRaceDayStart(tournament, day).AddHours(6));
            var match = Race(career, 1, 2);
            // The circuits come from a fixed set of tournaments used in turn: the remainder of the
            // tournament's number picks the roster, and the day picks the race in it.
            Assert.Equal(
                Tournaments.GetRoster(career.Server, tournament % TournamentSchedule.RotatingTournamentCount)
                    .races[day].circuit, match.Circuit);
        }
        Assert.Equal(5 * TestCareer.PointsForFirstAndSecond, GetLeaderboardPoints(career)[career.Login.PlayerId]);
        const int tokensPerRace = 9; // a fifth of its points
        // Compares the whole balance and not a difference, so the career must start without any of
        // these tokens: 5 races with 9 each make 45.
        Assert.Equal(5 * tokensPerRace, career.Balances["TT"]);

        // Right after the tournament, its last races are still being
        // counted. After that, the prize waits until the player comes back.
        career.Clock.Hold(TournamentSchedule.Start(tournament + 1).AddMinutes(2));
        Assert.Equal(EndSeasonRewardsStatus.Calculating, Results().RewardsToCollect);
        // Comes back two tournaments later and races there first. The new score must neither hide
        // the old prize nor change the old place.
        career.Clock.Hold(TournamentSchedule.GetRaceDayStart(tournament + 2, 1).AddHours(3));
        Race(career, 5, 6);
        var results = Results();
        Assert.Equal(EndSeasonRewardsStatus.Available, results.RewardsToCollect);
        // A place is the number of teams with strictly more points, so the winner has place 0. The
        // leaderboard lists the best teams first, so the rows read here are enough to count those
        // ahead.
        Assert.Equal(
            GetLeaderboardPoints(career, tournament).Values
                .Count(points => points > 5 * TestCareer.PointsForFirstAndSecond),
            results.PlayerTournamentPosition);

        var expectedRewards = LeaderboardPrizeBrackets.GetBracket(career.Server.Content.Tournament.LeaderboardRewards,
            results.PlayerTournamentPosition, results.TournamentPlayerCount).rewards;
        // Read after the race above, so that the tokens of that race don't count as part of the
        // prize.
        var previousBalances = career.Balances;
        career.Call(server => server.Tournament_CollectRewards(new()));
        var currentBalances = career.Balances;
        // The first three values of a bracket are compared in the order MN, PT, TT.
        Assert.Equal(expectedRewards.values.Take(3),
        [
            currentBalances["MN"] - previousBalances["MN"], currentBalances["PT"] - previousBalances["PT"],
            currentBalances["TT"] - previousBalances["TT"]
        ]);
        // A repeated request must be accepted but pay nothing, so the money stays as it was after
        // the first one.
        career.Call(server => server.Tournament_CollectRewards(new()));
        Assert.Equal(currentBalances["MN"], career.Money);

        // Asks the server anew at each call, because the status depends on the time at which it is
        // asked.
        EndTournamentResults Results() => career.Call(server => server.Tournament_GetResults());
    }

    [Fact]
    public void A_new_team_never_gets_the_name_of_a_computer_team()
    {
        using var career = CreateTournamentCareer(out _);
        // Both sources of computer team names count: the tournament teams and the teams of the
        // event leaderboards.
        string[] computerTeamNames =
        [
            .. Enumerable.Range(0, TournamentTeams.Count).Select(TournamentTeams.GetName),
            .. LeaderboardComputerTeams.EventTeamNames
        ];
        career.EditAccount(account => Assert.DoesNotContain(Enumerable.Range(0, 20)
                .Select(player => PlayerChosenNameRules.GenerateInitialTeamName(account.Player.Session, $"{player}")),
            computerTeamNames.Contains));
    }

    [Fact]
    public void No_opponent_has_the_name_of_the_players_team()
    {
        using var career = CreateTournamentCareer(out _);
        career.EditAccount(account =>
        {
            // The player takes a name that a computer team really has. Otherwise a clash would be
            // impossible and the test would prove nothing.
            account.Player.Rename(TournamentTeams.GetName(60));
            // The choice is random, so a single draw could miss team 60 by luck. Each of the 99
            // seeds draws nine opponents.
            for (ulong seed = 1; seed < 100; seed++)
                Assert.DoesNotContain(account.Player.Name,
                    Tournaments.ChooseComputerTeams([account],
                            account.Content.Championship(account.CareerProgress.Championship)!, 9, new Dice(seed))
                        .Select(ComputerTeams.GetTeamName));
        });
    }

    [Fact]
    public void A_third_tournament_race_on_the_same_day_is_refused()
    {
        using var career = CreateTournamentCareer(out _);
        // The first race is collected and the second isn't. Both use up the day's allowance, but
        // only the collected one counts in the score, hence the 1 at the end of the tag below.
        Race(career, 3, 4);
        Race(career, 3, 4, shouldCollectPrizes: false);
        Assert.Contains("both of today",
            career.CallAndGetRefusal(server => server.Championship_PayForRace(new() { GameMode = 6 })));
        // The leaderboard shows how many of today's races the player's score includes. He has
        // run two races, but hasn't collected the result of the second one yet.
        var today = TournamentSchedule.At(career.Clock.UtcNow);
        Assert.Equal([$"T_{today.ID}_{today.DayIndex}_1"],
            career.SendRequest(new GetLeaderboardAroundPlayerRequest("Masters")).Leaderboard.Single().Tags);

        // A race that the player leaves also counts as one of his two races of the day.
        career.Clock.ShiftTime(TimeSpan.FromDays(1));
        // The player leaves after the match was opened, so no result is stored. One more race then
        // fills the day.
        career.Server.Matches.RemovePlayer(EnterRace(career), career.Login.PlayerId);
        Race(career, 3, 4);
        Assert.Contains("both of today",
            career.CallAndGetRefusal(server => server.Championship_PayForRace(new() { GameMode = 6 })));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void After_a_server_crash_the_entry_fee_is_refunded_unless_the_player_hosted_the_server(
        bool isHostedByPlayer)
    {
        using var career = CreateTournamentCareer(out _);
        // The last argument names the player who hosts the match server; null means that no player
        // does. The match below is opened on this server, so it must be reported first.
        career.Server.Matches.Report(new("server", "127.0.0.1", "", 1, 10,
            isHostedByPlayer ? career.Login.PlayerId : null));
        EnterRace(career);
        career.Clock.ShiftTime(TimeSpan.FromMinutes(1));
        // The match server has crashed, and the next one starts at the same address.
        career.Server.Matches.Report(new("next", "127.0.0.1", "", 0, 10));
        career.RestartServer();
        // The pattern always matches and only gives the reply a name, so that both flags come from
        // a single login. Exactly one of them is set: fees are returned, or the race is lost.
        Assert.Equal((!isHostedByPlayer, isHostedByPlayer),
            career.Call(server => server.Player_LoggedIn(new())) is var loginReply
                ? (loginReply.HasRaceFees, loginReply.HasLostRace)
                : default);
        // A lost race used one of the day's two entries, so after this one the next is refused. A
        // refunded race used none, so a second one still fits.
        Race(career, 3, 4);
        if (isHostedByPlayer)
            Assert.Contains("both of today",
                career.CallAndGetRefusal(server => server.Championship_PayForRace(new() { GameMode = 6 })));
        else
            Race(career, 3, 4);
        // The loss is reported at one login only, so after another restart the flag must be gone.
        career.RestartServer();
        Assert.False(career.Call(server => server.Player_LoggedIn(new())).HasLostRace);
    }

    [Fact]
    public void The_result_of_the_previous_race_does_not_count_for_a_cancelled_one()
    {
        using var career = CreateTournamentCareer(out _);
        // Leaves a processed result behind. The cancelled race after it has none of its own, so
        // the state must be waiting and not that of the older result.
        Race(career, 1, 2);
        career.Server.Matches.Cancel(EnterRace(career));
        Assert.Equal((int)RaceResultState.Waiting, career.Call(server => server.PostRace_GetResultState()).State);
    }

    [Fact]
    public void Computer_teams_score_leaderboard_points_in_every_race()
    {
        using var career = CreateTournamentCareer(out _);
        // Two races, so that the second one starts from scores that already include a race.
        for (var race = 0; race < 2; race++)
        {
            var previousPoints = GetLeaderboardPoints(career);
            var match = Race(career, 1, 2);
            var currentPoints = GetLeaderboardPoints(career);
            var points = career.Server.Content.Points(Career.GameEnums.PointsDistribution.All)!;
            // The player's cars take places 1 and 2, so the first computer team has 3 and 4, and
            // the ninth 19 and 20. This relies on Store dealing out the places in the same team
            // order.
            var place = 3;
            Assert.Equal(10, match.Teams.Length);
            foreach (var team in match.Teams.Where(team => team.isBot))
            {
                var id = $"team-masters-{ComputerTeams.GetTournamentTeamNumber(team.playerPlayfabID)}";
                // An exact comparison: apart from the race, a computer team's score must not grow
                // during the minutes between the two readings.
                Assert.Equal(previousPoints[id] + points.GetPoints(place) + points.GetPoints(place + 1),
                    currentPoints[id]);
                place += 2;
            }
        }
    }

    [Fact]
    public void A_race_that_ends_after_the_tournament_still_counts_for_it()
    {
        using var career = CreateTournamentCareer(out var tournament);
        // The race is entered three minutes before the tournament ends, and its result is stored
        // three minutes after.
        career.Clock.Hold(TournamentSchedule.Start(tournament + 1) - Pause / 2);
        Race(career, 1, 2);
        // The points belong to the tournament in which the race was entered, so the player must
        // not appear in the new one at all.
        Assert.Equal(TestCareer.PointsForFirstAndSecond,
            GetLeaderboardPoints(career, tournament)[career.Login.PlayerId]);
        Assert.DoesNotContain(career.Login.PlayerId, GetLeaderboardPoints(career).Keys);
    }

    /// <summary>
    /// If the match server is full, a player has to wait for his race. If
    /// the day ends while he waits, this race can't start any more.
    /// </summary>
    [Fact]
    public void A_race_that_was_entered_the_day_before_cannot_start()
    {
        using var career = CreateTournamentCareer(out var tournament);
        var id = career.Login.PlayerId;
        var matchBackend = career.Server.Matches;
        career.Clock.Hold(TournamentSchedule.Start(tournament + 1).AddSeconds(-10));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Tournament }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Tournament }));
        // The criteria are fetched while the entry is still valid, ten seconds before the end.
        // Twenty seconds later the match is opened with them, so the refusal must come from Open
        // itself.
        var criteria = matchBackend.GetMatchCriteria(id, GameModes.Tournament)!;
        career.Clock.ShiftTime(TimeSpan.FromSeconds(20));
        Assert.Throws<NoEligiblePlayersException>(() => matchBackend.Open("server", "match", criteria, [id]));
    }

    [Fact]
    public void Players_who_share_the_first_place_both_win_its_prize()
    {
        using var career = CreateTournamentCareer(out var tournament);
        // The score is set directly for this tournament. It must beat all computer teams, which
        // the place 0 below confirms.
        career.EditAccount(account => account.Player.Statistics.Set("Masters", 900, tournament));
        career.Server.Storage.Transaction(session =>
        {
            // Adds another player with the same score. His ID comes before all others, so he would win if IDs decided.
            session.Execute("INSERT INTO statistics VALUES ('0', 'Masters', $1, 900)", tournament);
            return true;
        });
        career.Clock.Hold(TournamentSchedule.Start(tournament + 1).AddHours(1));
        Assert.Equal(0, career.Call(server => server.Tournament_GetResults()).PlayerTournamentPosition);
        career.Call(server => server.Tournament_CollectRewards(new()));
        // The shared first place must also count as a win in the player's statistics, not only in
        // the prize.
        Assert.Equal(1,
            career.Call(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = career.Login.PlayerId }))
                .TournamentsWon);
    }

    [Fact]
    public void A_winner_gets_tokens_for_the_instant_research_that_he_has_no_room_for()
    {
        using var career = CreateTournamentCareer(out var tournament);
        career.EditAccount(account =>
        {
            account.Player.Statistics.Set("Masters", 900, tournament);
            // Leaves room for exactly one more token below the account's limit.
            account.Player[CurrencyType.InstantResearchTokens] = account.Number("MaxInstantResearchTokens") - 1;
        });
        career.Clock.Hold(TournamentSchedule.Start(tournament + 1).AddHours(1));
        var before = career.Balances;
        career.Call(server => server.Tournament_CollectRewards(new()));
        // He has won three and has room for one.
        Assert.Equal((1, 40 + 2 * 5), (career.Balances["IR"] - before["IR"], career.Balances["PT"] - before["PT"]));
    }
}
