using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>The game's news about events, season passes and other dates must agree with the calendar.</summary>
public class NewsTests
{
    [Fact]
    public void Four_weeks_of_news_follow_the_calendar_a_little_every_day()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => (call.CareerProgress.Series, call.CareerProgress.HasJoinedSeries) = (5, true));
        var seen = new HashSet<string>();
        for (int first = Calendar.DayIndex(TestCareer.Start.UtcDateTime), day = first; day < first + TitleData.PassDays; day++)
        {
            career.Clock.Hold(Calendar.DayStart(day).AddHours(6));
            var news = career.SendRequest(new GetTitleNewsRequest()).News;
            Assert.Equal(news.OrderByDescending(item => item.Timestamp), news);
            Assert.All(news, item => Assert.True(item.Timestamp <= career.Clock.UtcNow && DateTime.Parse(Json.Read<TitleNewsBody>(item.Body).ExpiryTime).ToUniversalTime() > career.Clock.UtcNow));
            Assert.InRange(news.Count(item => seen.Add(item.NewsId)), 0, 4);

            // The numbers in the news, and the days left that the game's pages show, are correct.
            var (eventData, pass) = (career.Server.TitleData.Event(career.Clock.UtcNow), career.Server.TitleData.SeasonPass(day));
            Assert.All(Numbers(NewsTopic.EventBegins), days => Assert.Equal(eventData.daysUntilEnd, days));
            Assert.All(Numbers(NewsTopic.Ban), share => Assert.InRange(share, 50, 100));
            Assert.Equal(Calendar.FromMilliseconds(pass.data.endDateUTCMS), Calendar.DayStart(day + pass.daysUntilEnd));
            var shop = Shop(0);
            Assert.Equal((shop.longStoreID, shop.shortStoreID), (Shop(shop.longStoreLength - shop.longStoreDayIndex - 1).longStoreID, Shop(shop.shortStoreLength - shop.shortStoreDayIndex - 1).shortStoreID));
            Assert.True(shop.longStoreID != Shop(shop.longStoreLength - shop.longStoreDayIndex).longStoreID && shop.shortStoreID != Shop(shop.shortStoreLength - shop.shortStoreDayIndex).shortStoreID);

            TournamentStoreData Shop(int later) => TitleData.TournamentStores(career.Clock.UtcNow.AddDays(later));

            IEnumerable<int> Numbers(NewsTopic topic) => news.Where(item => item.Title == NewsTexts.Title(topic)).Select(item => Json.Read<TitleNewsBody>(item.Body).Number);
        }
        foreach (var topic in new[] { NewsTopic.Ban, NewsTopic.Vote, NewsTopic.WeeksWinner, NewsTopic.TournamentComes, NewsTopic.TournamentBegins, NewsTopic.TournamentEnds, NewsTopic.PassEnds })
            Assert.Contains(seen, id => id.StartsWith($"{topic}-"));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Nobody_is_asked_for_a_vote_that_he_has_cast(bool voted)
    {
        using var career = new TestCareer();
        career.Clock.Hold(Calendar.WeekStart(Calendar.WeekIndex(TestCareer.Start.UtcDateTime) + 1).AddDays(4));
        if (voted) career.Call(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = 1 }));
        Assert.Equal(!voted, career.SendRequest(new GetTitleNewsRequest()).News.Exists(item => item.Title == NewsTexts.Title(NewsTopic.Vote)));
    }

    [Fact]
    public void Whoever_raced_in_an_event_reads_the_morning_after_how_it_ended()
    {
        using var career = new TestCareer();
        var tuesday = Calendar.DayIndex(Calendar.WeekStart(Calendar.WeekIndex(TestCareer.Start.UtcDateTime) + 1)) + 1;
        career.ChangeRecord(call =>
        {
            var eventData = call.Content.Events.EventsChampionshipData.First(eventData => eventData.rewardStructure == EventRewardStructureType.Ladder);
            call.Player.Set(EventFunctions.PlayedKey, new PlayerEventData { lastPlayedEventID = eventData.id, lastPlayedLeaderboardVersion = tuesday });
            call.Player.Statistics.Set(EventFunctions.Board, 78, tuesday);
        });
        foreach (var (day, told) in new[] { (5, false), (6, true), (7, false) })
        {
            career.Clock.Hold(Calendar.DayStart(tuesday + day).AddHours(6));
            var news = career.SendRequest(new GetTitleNewsRequest()).News.Find(item => item.Title == NewsTexts.Title(NewsTopic.EventEnds));
            Assert.Equal(told, news != null);
            var place = career.SendRequest(new GetLeaderboardAroundPlayerRequest(EventFunctions.Board, Version: tuesday)).Leaderboard.Single().Position + 1;
            if (news != null) Assert.Equal(("78", place), (Json.Read<TitleNewsBody>(news.Body).Words[1], Json.Read<TitleNewsBody>(news.Body).Number));
        }
    }
}
