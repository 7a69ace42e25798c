/*
 * Checks rules that show only as days pass or races add up: the weekly rotation of circuits,
 * promotion and relegation between two championships, and the growth of the hall of fame. Each
 * test opens its own TestCareer, prepares it by moving the held clock or editing the account, and
 * reads the outcome through requests to the server. Disposing the career closes the server, and
 * also fails the test if the server has logged anything.
 */
using Career;
using VLTShared;

namespace Tests;

public class TopSeriesTests
{
    [Fact]
    public void Every_circuit_layout_is_raced_within_a_week_in_the_top_series()
    {
        using var career = new TestCareer();
        // Starts exactly at a week's beginning, so that the seven readings below fall in one week
        // and not in parts of two.
        career.Clock.Hold(DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(career.Clock.UtcNow) + 1));
        var key = career.Server.TitleData.GetVersionedKey("ChampionshipsT7Races");
        var racedLayouts = new HashSet<(int, int)>();
        for (var day = 0; day < 7; day++, career.Clock.ShiftTime(TimeSpan.FromDays(1)))
        {
            var races = Json.Read<ChampionshipData.Tier7ChampionshipData[]>(career
                .SendRequest(new GetTitleDataRequest([key])).Data[key])[0].races;
            Assert.Distinct(races.Select(race => race.circuit));
            // A layout counts together with its circuit: (3, 0) and (3, 1) are two entries, while
            // a pair that returns on a later day adds nothing.
            racedLayouts.UnionWith(races.Select(race => (race.circuit, race.layout)));
        }
        Assert.Equal(career.Server.Matches.LobbyCircuits.Count, racedLayouts.Count);
    }

    [Fact]
    public void A_promotion_bonus_is_paid_only_once_even_after_a_relegation()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            var progress = account.CareerProgress;
            progress.Series = 6;
            progress.Championship = 64;
            progress.HasJoinedSeries = true;
            account.Player.Earn(CurrencyType.Money, 10_000);
            account.Dilemmas.Interviewed.Add(64);
        });

        Assert.Equal((65, career.Server.Content.Championship(64)!.PromotionBonus),
            RaceAndGetChampionshipAndBonus(590, 1, 2));
        // The rank points are set anew before each race, so the third race repeats the first one
        // exactly. What differs is that the team has been in championship 65 before, hence no
        // bonus.
        Assert.Equal((64, 0), RaceAndGetChampionshipAndBonus(600, 19, 20));
        Assert.Equal((65, 0), RaceAndGetChampionshipAndBonus(590, 1, 2));
        // The press interview about the championship is still due
        // at the next start, because nobody has answered it yet.
        Assert.Equal(64, career.Data(PlayerDataKeys.CHAMPIONSHIP_DATA).ChampInterview);

        // Returns the championship after the race, and how much
        // money the player has won in addition to the race's prizes.
        (int, int) RaceAndGetChampionshipAndBonus(int rankPoints, int firstCarPlace, int secondCarPlace)
        {
            career.EditAccount(account => account.Player.Set(PlayerDataKeys.RANK_POINTS, rankPoints));
            var previousMoney = career.Money;
            // Must be read before the race, which can move the team to a championship with another
            // fee.
            var entryFee =
                career.Server.Content.Championship(career.Data(PlayerDataKeys.CHAMPIONSHIP_DATA).Championship)
                    !.RaceEntryFee;
            var previousFamePoints = GetFamePoints();
            var result = career.Race(firstCarPlace, secondCarPlace).RewardsResult;
            // The points that the race's result shows are added to the player's rank points.
            Assert.Equal(rankPoints + result.Pts, result.RankPoints);
            // Lost rank points leave the fame points as they were: a result of -5 adds 0.
            Assert.Equal(previousFamePoints + Math.Max(0, result.Pts), GetFamePoints());
            // With 1000 before the race, a fee of 100, prizes of 300 and a bonus of 500, the team
            // ends with 1700, and 1700 - 1000 + 100 - 300 gives 500.
            return (career.Data(PlayerDataKeys.CHAMPIONSHIP_DATA).Championship,
                career.Money - previousMoney + entryFee - result.RewardsDelta.MN!.Value);
        }

        int GetFamePoints() => career.SendRequest(new GetLeaderboardAroundPlayerRequest("HoFPoints")).Leaderboard
            .Single().StatValue;
    }

    [Fact]
    public void The_hall_of_fame_grows_over_the_years_and_nobody_loses_points()
    {
        using var career = new TestCareer();
        career.Clock.Hold(new(2027, 6, 1, 12, 0, 0, TimeSpan.Zero));
        career.RestartServer();
        var previousPoints = GetPointsByTeam();
        // Eight daily steps cross the start of a week, whatever the weekday of the first one.
        for (var day = 0; day < 8; day++)
        {
            career.Clock.ShiftTime(TimeSpan.FromDays(1));
            var points = GetPointsByTeam();
            // The lookup throws if a team has left the leaderboard, so this also requires that
            // every earlier team stays listed.
            Assert.All(previousPoints, team => Assert.True(points[team.Key] >= team.Value));
            Assert.True(points.Values.Sum() > previousPoints.Values.Sum());
            previousPoints = points;
        }

        Dictionary<string, int> GetPointsByTeam() => career.SendRequest(new GetLeaderboardRequest("HoFPoints"))
            .Leaderboard.ToDictionary(team => team.PlayerId, team => team.StatValue);
    }
}
