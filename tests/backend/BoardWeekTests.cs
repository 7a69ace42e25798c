using Backend;
using Career;

namespace Tests;

/// <summary>The boards' week: it moves, it ends, it is counted, and its prizes wait.</summary>
public class BoardWeekTests
{
    private static EndSeasonResults Results(TestCareer career) => career.Call<EndSeasonResults>("Season_GetResults", new RequestCollectEndSeasonLeaderboardRewards());

    [Fact]
    public void A_week_closes_with_sunday_is_counted_until_three_and_pays_once()
    {
        using var career = new TestCareer();
        var week = Calendar.BoardWeek(TestCareer.Start.UtcDateTime);
        var end = Calendar.BoardStart(week + 1);
        Assert.Equal((DayOfWeek.Monday, TimeSpan.Zero), (end.DayOfWeek, end.TimeOfDay));
        career.Clock.Hold(end.AddMinutes(-1));
        career.Arrange(call => Win(call, 24000));
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);

        career.Clock.Hold(end.AddMinutes(1));
        Assert.Equal(EndSeasonRewardsStatus.Calculating, Results(career).RewardsToCollect);
        career.Arrange(call => Win(call, 500));
        Assert.Null(Collect(career).CurrenciesDelta);

        career.Clock.Hold(end.AddHours(3));
        Assert.Equal((EndSeasonRewardsStatus.Available, 3), (Results(career).RewardsToCollect, Results(career).PlayerLeaguePosition));
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        Assert.Null(Collect(career).CurrenciesDelta);
        career.Arrange(call => Assert.Equal(500, call.Player.Statistics["PrizeMoneySilver"]));
    }

    [Fact]
    public void Prizes_wait_for_a_player_who_is_away_for_weeks()
    {
        using var career = new TestCareer();
        career.Arrange(call => Win(call, 24000));
        career.Clock.Move(TimeSpan.FromDays(24));
        Assert.Equal(EndSeasonRewardsStatus.Available, Results(career).RewardsToCollect);
        Assert.Equal(3000, Collect(career).CurrenciesDelta!.MN);
        Assert.Equal(EndSeasonRewardsStatus.NotAvailable, Results(career).RewardsToCollect);
    }

    [Fact]
    public void A_board_has_moved_when_it_is_looked_at_an_hour_later()
    {
        using var career = new TestCareer();
        career.Clock.Hold(Calendar.BoardStart(Calendar.BoardWeek(TestCareer.Start.UtcDateTime)).AddHours(60));
        var before = Board();
        career.Clock.Move(TimeSpan.FromHours(1));
        var after = Board();
        Assert.Contains(before, row => after[row.Key] > row.Value);
        Assert.All(before, row => Assert.True(after[row.Key] >= row.Value));

        Dictionary<string, int> Board() => career.Ask(new GetLeaderboardRequest("PrizeMoneyBronze")).Leaderboard.ToDictionary(row => row.PlayerId, row => row.StatValue);
    }

    [Theory]
    [InlineData(6, 5, false)]
    [InlineData(5, 5, true)]
    [InlineData(12, 10, false)]
    [InlineData(90, 75, false)]
    [InlineData(89, 75, true)]
    public void A_tournaments_place_is_in_a_bracket_only_when_it_is_paid_there(int place, int percent, bool inside) =>
        Assert.Equal(inside, BoardPlaces.IsInBracket(place, 121, -1, percent));

    private static EndSeasonCosmeticRewards Collect(TestCareer career) =>
        career.Call<EndSeasonCosmeticRewards>("Season_CollectRewards", new RequestCollectEndSeasonLeaderboardRewards());

    private static void Win(ServerCall call, int money)
    {
        call.Player.Statistics.Set("PrizeMoney", money);
        call.Player.Statistics.Set("PrizeMoneyBronze", money);
    }
}
