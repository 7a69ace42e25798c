using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>The news tells what the calendar brings, and only that.</summary>
public class NewsTests
{
    [Fact]
    public void Four_weeks_of_news_follow_the_calendar_a_little_every_day()
    {
        using var career = new TestCareer();
        career.Arrange(call => (call.Place.Series, call.Place.HasJoinedSeries) = (5, true));
        var seen = new HashSet<string>();
        for (int first = Calendar.DayIndex(TestCareer.Start.UtcDateTime), day = first; day < first + TitleData.PassDays; day++)
        {
            career.Clock.Hold(Calendar.DayStart(day).AddHours(6));
            var news = career.Ask(new GetTitleNewsRequest()).News;
            Assert.Equal(news.OrderByDescending(item => item.Timestamp), news);
            Assert.All(news, item => Assert.True(item.Timestamp <= career.Clock.UtcNow && DateTime.Parse(Json.Read<TitleNewsBody>(item.Body).ExpiryTime).ToUniversalTime() > career.Clock.UtcNow));
            Assert.InRange(news.Count(item => seen.Add(item.NewsId)), 0, 4);
        }
        foreach (var topic in new[] { NewsTopic.Ban, NewsTopic.Vote, NewsTopic.WeeksWinner, NewsTopic.TournamentComes, NewsTopic.TournamentBegins, NewsTopic.TournamentEnds, NewsTopic.PassEnds })
            Assert.Contains(seen, id => id.StartsWith($"{topic}-"));
    }
}
