using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>The weekly tournament: who may race, what its leaderboard counts, and what it pays.</summary>
public class TournamentTests
{
    private static readonly TimeSpan Pause = TimeSpan.FromMinutes(6);

    /// <summary>A career in the fifth series, on the first day of a tournament's races.</summary>
    private static TestCareer Begin(out int tournament)
    {
        var career = new TestCareer();
        tournament = TournamentClock.At(TestCareer.Start.UtcDateTime).ID + 1;
        career.Clock.Hold(TournamentClock.RaceDay(tournament, 0).AddHours(3));
        career.ChangeRecord(call =>
        {
            var championship = call.Content.Series(4)!.Championships[0];
            (call.CareerProgress.Series, call.CareerProgress.Championship, call.CareerProgress.HasJoinedSeries) = (4, championship, true);
        });
        return career;
    }

    /// <summary>Pays for a tournament race and runs it on a match server, with both cars in the places given.</summary>
    private static MatchPlan Race(TestCareer career, int first, int second, bool settles = true)
    {
        var plan = Enter(career);
        career.Clock.Move(Pause);
        Store(career, plan, first, second);
        if (settles) career.Call(server => server.PostRace_ProcessResults());
        return plan;
    }

    private static MatchPlan Enter(TestCareer career)
    {
        var (id, matches) = (career.Login.PlayerId, career.Server.Matches);
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Tournament }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Tournament }));
        return matches.Open("server", $"{Guid.NewGuid():N}", matches.GetCriteria(id, GameModes.Tournament)!, [id]);
    }

    private static void Store(TestCareer career, MatchPlan plan, int first, int second)
    {
        var places = new Queue<int>(Enumerable.Range(1, 20).Except([first, second]));
        career.Server.Matches.Store(plan, new()
        {
            Results = [.. plan.Teams.Select((team, i) => new PlayfabPlayerResults.TeamResults
            {
                ID = team.playerPlayfabID, D1Pos = team.isBot ? places.Dequeue() : first, D2Pos = team.isBot ? places.Dequeue() : second,
                Q1 = (short)(2 * i + 1), Q2 = (short)(2 * i + 2), R = plan.Teams[0].playerPlayfabID,
            })],
        });
    }

    private static Dictionary<string, int> Board(TestCareer career, int? version = null) =>
        career.SendRequest(new GetLeaderboardRequest("Masters", MaxResultsCount: 100, Version: version)).Leaderboard
            .Concat(career.SendRequest(new GetLeaderboardRequest("Masters", StartPosition: 100, MaxResultsCount: 100, Version: version)).Leaderboard)
            .ToDictionary(row => row.PlayerId, row => row.StatValue);

    [Fact]
    public void A_tournament_runs_from_its_countdown_to_prizes_that_are_paid_once()
    {
        using var career = Begin(out var tournament);
        career.Clock.Hold(TournamentClock.Start(tournament).AddHours(1));
        Assert.Contains("begun", career.CallRefused(server => server.Championship_PayForRace(new() { GameMode = 6 })));

        for (var day = 0; day < TournamentClock.RaceDays; day++)
        {
            career.Clock.Hold(TournamentClock.RaceDay(tournament, day).AddHours(6));
            var plan = Race(career, 1, 2);
            Assert.Equal(TournamentFunctions.Roster(career.Server, tournament % TournamentClock.Rosters).races[day].circuit, plan.Circuit);
        }
        Assert.Equal(5 * 47, Board(career)[career.Login.PlayerId]);

        // Right after the tournament, its last races are still being counted. Then the prize waits until the player comes back.
        career.Clock.Hold(TournamentClock.Start(tournament + 1).AddMinutes(2));
        Assert.Equal(EndSeasonRewardsStatus.Calculating, Results().RewardsToCollect);
        career.Clock.Hold(TournamentClock.RaceDay(tournament + 2, 1).AddHours(3));
        Race(career, 5, 6);
        var results = Results();
        Assert.Equal(EndSeasonRewardsStatus.Available, results.RewardsToCollect);
        Assert.Equal(Board(career, tournament).Values.Count(points => points > 5 * 47), results.PlayerTournamentPosition);

        var promised = BoardPlaces.BracketOf(career.Server.Content.Tournament.LeaderboardRewards, results.PlayerTournamentPosition, results.TournamentPlayerCount).rewards;
        var before = career.Balances;
        career.Call(server => server.Tournament_CollectRewards(new()));
        var after = career.Balances;
        Assert.Equal(promised.values.Take(3), [after["MN"] - before["MN"], after["PT"] - before["PT"], after["TT"] - before["TT"]]);
        career.Call(server => server.Tournament_CollectRewards(new()));
        Assert.Equal(after["MN"], career.Money);

        EndTournamentResults Results() => career.Call(server => server.Tournament_GetResults());
    }

    [Fact]
    public void A_new_team_finds_its_name_on_no_board_of_tournament_or_event()
    {
        using var career = Begin(out _);
        string[] taken = [.. Enumerable.Range(0, TournamentTeams.Count).Select(TournamentTeams.Name), .. Boards.EventNames];
        career.ChangeRecord(call => Assert.DoesNotContain(Enumerable.Range(0, 20).Select(player => Names.ForTeam(call.Player.Session, $"{player}")), taken.Contains));
    }

    [Fact]
    public void Nobody_races_his_namesake()
    {
        using var career = Begin(out _);
        career.ChangeRecord(call =>
        {
            call.Player.Rename(TournamentTeams.Name(60));
            for (ulong seed = 1; seed < 100; seed++)
                Assert.DoesNotContain(call.Player.Name, TournamentFunctions.Field([call], call.Content.Championship(call.CareerProgress.Championship)!, 9, new Dice(seed)).Select(ComputerTeams.NameOf));
        });
    }

    [Fact]
    public void A_third_race_of_the_day_is_refused_even_before_the_second_is_settled()
    {
        using var career = Begin(out _);
        Race(career, 3, 4);
        Race(career, 3, 4, settles: false);
        Assert.Contains("both of today", career.CallRefused(server => server.Championship_PayForRace(new() { GameMode = 6 })));
        // The leaderboard tells other players how many of this player's races
        // today are settled. He has run two, but the second one isn't settled yet.
        var today = TournamentClock.At(career.Clock.UtcNow);
        Assert.Equal([$"T_{today.ID}_{today.DayIndex}_1"], career.SendRequest(new GetLeaderboardAroundPlayerRequest("Masters")).Leaderboard.Single().Tags);

        // A race that the player leaves counts as one of the day's two.
        career.Clock.Move(TimeSpan.FromDays(1));
        career.Server.Matches.Leave(Enter(career), career.Login.PlayerId);
        Race(career, 3, 4);
        Assert.Contains("both of today", career.CallRefused(server => server.Championship_PayForRace(new() { GameMode = 6 })));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_race_that_is_killed_counts_unless_the_server_stood_elsewhere(bool atHome)
    {
        using var career = Begin(out _);
        career.Server.Matches.Report(new("server", "127.0.0.1", "", 1, 10, atHome ? career.Login.PlayerId : null));
        Enter(career);
        career.Clock.Move(TimeSpan.FromMinutes(1));
        // The match server has crashed, and the next one starts at the same address.
        career.Server.Matches.Report(new("next", "127.0.0.1", "", 0, 10));
        career.Restart();
        Assert.Equal((!atHome, atHome), career.Call(server => server.Player_LoggedIn(new())) is var told ? (told.HasRaceFees, told.HasLostRace) : default);
        Race(career, 3, 4);
        if (atHome) Assert.Contains("both of today", career.CallRefused(server => server.Championship_PayForRace(new() { GameMode = 6 })));
        else Race(career, 3, 4);
        career.Restart();
        Assert.False(career.Call(server => server.Player_LoggedIn(new())).HasLostRace);
    }

    [Fact]
    public void What_the_nine_score_on_the_track_is_what_the_board_adds_for_them()
    {
        using var career = Begin(out _);
        for (var race = 0; race < 2; race++)
        {
            var before = Board(career);
            var plan = Race(career, 1, 2);
            var after = Board(career);
            var points = career.Server.Content.Points(Career.GameEnums.PointsDistribution.All)!;
            var place = 3;
            Assert.Equal(10, plan.Teams.Length);
            foreach (var team in plan.Teams.Where(team => team.isBot))
            {
                var id = $"team-masters-{ComputerTeams.TournamentTeamOf(team.playerPlayfabID)}";
                Assert.Equal(before[id] + points.PointsFor(place) + points.PointsFor(place + 1), after[id]);
                place += 2;
            }
        }
    }

    [Fact]
    public void A_race_that_ends_after_the_last_day_counts_for_its_tournament()
    {
        using var career = Begin(out var tournament);
        career.Clock.Hold(TournamentClock.Start(tournament + 1) - Pause / 2);
        Race(career, 1, 2);
        Assert.Equal(47, Board(career, tournament)[career.Login.PlayerId]);
        Assert.DoesNotContain(career.Login.PlayerId, Board(career).Keys);
    }

    /// <summary>
    /// On a full match server, players wait for a free place. The day may end
    /// meanwhile, and a race that was entered the day before can't begin any more.
    /// </summary>
    [Fact]
    public void Nobody_races_on_the_next_day_for_what_he_entered_the_day_before()
    {
        using var career = Begin(out var tournament);
        var (id, matches) = (career.Login.PlayerId, career.Server.Matches);
        career.Clock.Hold(TournamentClock.Start(tournament + 1).AddSeconds(-10));
        career.Call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Tournament }));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Tournament }));
        var criteria = matches.GetCriteria(id, GameModes.Tournament)!;
        career.Clock.Move(TimeSpan.FromSeconds(20));
        Assert.Throws<InvalidOperationException>(() => matches.Open("server", "match", criteria, [id]));
    }

    [Fact]
    public void Who_shares_the_first_place_wins_its_prize()
    {
        using var career = Begin(out var tournament);
        career.ChangeRecord(call => call.Player.Statistics.Set("Masters", 900, tournament));
        career.Server.Storage.Transaction(session =>
        {
            // This player has the same score, and an ID that comes before all others.
            session.Execute("INSERT INTO statistics VALUES ('0', 'Masters', $1, 900)", tournament);
            return true;
        });
        career.Clock.Hold(TournamentClock.Start(tournament + 1).AddHours(1));
        Assert.Equal(0, career.Call(server => server.Tournament_GetResults()).PlayerTournamentPosition);
        career.Call(server => server.Tournament_CollectRewards(new()));
        Assert.Equal(1, career.Call(server => server.Leaderboards_GetPlayerInfo(new() { playfabID = career.Login.PlayerId })).TournamentsWon);
    }
}
