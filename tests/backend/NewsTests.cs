/*
 * Checks the title news that the backend sends against the calendar, a published list and the
 * player's own records. Three tests hold the clock of a TestCareer at chosen moments before they
 * ask for news; the one about published news runs its own EmbeddedBackend over a temporary folder.
 * An item's body is JSON inside the item, so numbers and words are read through TitleNewsBody,
 * while topics are recognised by title or by the start of the NewsId.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>The game's news about events, season passes and other dates must agree with the calendar.</summary>
public class NewsTests
{
    [Fact]
    public void Every_day_brings_a_few_news_items_that_agree_with_the_calendar()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
            (account.CareerProgress.Series, account.CareerProgress.HasJoinedSeries) = (5, true));
        var seenNewsIds = new HashSet<string>();
        // Walks through as many days as a season pass lasts, looking at each one six hours after
        // it begins.
        for (int first = DayAndWeekCalculator.DayIndex(TestCareer.Start.UtcDateTime), day = first;
            day < first + TitleData.SeasonPassDays;
            day++)
        {
            career.Clock.Hold(DayAndWeekCalculator.GetDayStart(day).AddHours(6));
            var news = career.SendRequest(new GetTitleNewsRequest()).News;
            Assert.Equal(news.OrderByDescending(item => item.Timestamp), news);
            // An item must have begun and not yet expired. DateTime.Parse gives local time for
            // text with a zone mark, hence ToUniversalTime before the comparison.
            Assert.All(news, item => Assert.True(item.Timestamp <= career.Clock.UtcNow
                && DateTime.Parse(Json.Read<TitleNewsBody>(item.Body).ExpiryTime).ToUniversalTime()
                > career.Clock.UtcNow));
            // Add returns true only for an id not seen before, so this counts the day's new items
            // and also fills the set that is checked after the loop.
            Assert.InRange(news.Count(item => seenNewsIds.Add(item.NewsId)), 0, 4);

            // The numbers in the news, and the days left that the game's pages show, are correct.
            var eventData = career.Server.TitleData.GetEvent(career.Clock.UtcNow);
            var seasonPass = career.Server.TitleData.GetSeasonPass(day);
            // Assert.All passes on an empty sequence, so days without this topic are fine.
            Assert.All(GetNumbersInNewsTexts(NewsTopic.EventBegins),
                days => Assert.Equal(eventData.daysUntilEnd, days));
            Assert.All(GetNumbersInNewsTexts(NewsTopic.StrategyBannedByVote), share => Assert.InRange(share, 50, 100));
            // Days left are counted to the start of the end day: on day 100 with 3 left, the pass
            // must end as day 103 begins.
            Assert.Equal(DayAndWeekCalculator.FromMilliseconds(seasonPass.data.endDateUTCMS),
                DayAndWeekCalculator.GetDayStart(day + seasonPass.daysUntilEnd));
            // A shop must stay the same through its last day and change on the next. With length 7
            // and day index 2, that means the same id 4 days later (7 - 2 - 1) and another one 5
            // days later. The long and the short shop are checked by their own lengths.
            var tournamentShops = GetTournamentShops(0);
            Assert.Equal((tournamentShops.longStoreID, tournamentShops.shortStoreID),
                (GetTournamentShops(tournamentShops.longStoreLength - tournamentShops.longStoreDayIndex - 1).longStoreID,
                    GetTournamentShops(tournamentShops.shortStoreLength - tournamentShops.shortStoreDayIndex - 1)
                        .shortStoreID));
            Assert.True(tournamentShops.longStoreID
                != GetTournamentShops(tournamentShops.longStoreLength - tournamentShops.longStoreDayIndex).longStoreID
                && tournamentShops.shortStoreID
                != GetTournamentShops(tournamentShops.shortStoreLength - tournamentShops.shortStoreDayIndex)
                    .shortStoreID);

            TournamentStoreData GetTournamentShops(int daysLater) =>
                TitleData.GetTournamentStores(career.Clock.UtcNow.AddDays(daysLater));

            IEnumerable<int> GetNumbersInNewsTexts(NewsTopic topic) =>
                news.Where(item => item.Title == NewsTexts.Title(topic))
                    .Select(item => Json.Read<TitleNewsBody>(item.Body).Number);
        }
        // The checks in the loop also pass when a topic never appears, so this proves that these
        // did come up.
        foreach (var topic in new[]
            {
                NewsTopic.StrategyBannedByVote, NewsTopic.StrategyBanVote, NewsTopic.WeeklyPrizeMoneyWinner,
                NewsTopic.TournamentAnnounced, NewsTopic.TournamentBegins, NewsTopic.TournamentEnds,
                NewsTopic.SeasonPassEnds
            })
            Assert.Contains(seenNewsIds, id => id.StartsWith($"{topic}-"));
    }

    /// <summary>A game gets only the newest ten items, and hides those that its player shouldn't see yet.</summary>
    [Fact]
    public void Published_news_that_players_do_not_see_does_not_displace_current_news()
    {
        var folder = Directory.CreateTempSubdirectory("news-").FullName;
        // The parent of this folder is handed over as ConfigOverridesFolder, so the name
        // "titledata" is part of the path that the backend reads.
        var titleDataFolder = Directory.CreateDirectory(Path.Combine(folder, "published", "titledata")).FullName;
        var clock = new GameClock();
        clock.Hold(TestCareer.Start);
        // The only item that the player should see is also the oldest. The 40 others are dated
        // later, so picking the newest ten before leaving out the hidden ones would lose it.
        List<TitleNewsItem> news = [CreateItem("current", daysFromNow: -2, TitleNewsBody.AllTiers)];
        for (var i = 0; i < 10; i++)
            news.AddRange([
                CreateItem($"later {i}", 1, TitleNewsBody.AllTiers), CreateItem($"tier {i}", -1, tier: 5),
                CreateItem($"over {i}", -1, TitleNewsBody.AllTiers, expiryTime: "2020-01-01"),
                CreateItem($"version {i}", -1, TitleNewsBody.AllTiers, version: "2020.1.0")
            ]);
        File.WriteAllText(Path.Combine(titleDataFolder, "TitleNews.json"), Json.Write(news));
        // The backend is disposed before the folder is deleted, so that it no longer uses files in
        // there.
        using (var backend = new EmbeddedBackend(new BackendOptions(folder)
            { Clock = clock, ConfigOverridesFolder = Path.GetDirectoryName(titleDataFolder) }))
        {
            TestCareer.SendRequest(backend, new LoginRequest("test-device"));
            Assert.Contains(TestCareer.SendRequest(backend, new GetTitleNewsRequest()).News,
                item => item.NewsId == "current");
        }
        Directory.Delete(folder, recursive: true);

        TitleNewsItem CreateItem(string id, int daysFromNow, int tier, string expiryTime = "",
            string version = "") => new()
        {
            NewsId = id, Title = "A pause", Timestamp = clock.UtcNow.AddDays(daysFromNow),
            Body = Json.Write(new TitleNewsBody { Tier = tier, ExpiryTime = expiryTime, Version = version }),
        };
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Players_who_have_voted_are_not_asked_to_vote(bool hasVoted)
    {
        using var career = new TestCareer();
        // Weeks begin on Monday, so this is the Friday of the week after the start, when the vote
        // is expected to be open. The clock is held before the vote is cast, so that the vote
        // belongs to that same week.
        career.Clock.Hold(DayAndWeekCalculator
            .GetWeekStart(DayAndWeekCalculator.WeekIndex(TestCareer.Start.UtcDateTime) + 1).AddDays(4));
        if (hasVoted) career.Call(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = 1 }));
        Assert.Equal(!hasVoted,
            career.SendRequest(new GetTitleNewsRequest()).News
                .Exists(item => item.Title == NewsTexts.Title(NewsTopic.StrategyBanVote)));
    }

    [Fact]
    public void A_players_event_result_is_in_the_news_only_on_the_day_after_the_event()
    {
        using var career = new TestCareer();
        // Day index of the Tuesday in the week after the start. It also serves as the leaderboard
        // version, which ties the event played, the score and the later query together.
        var tuesdayIndex =
            DayAndWeekCalculator.DayIndex(
                DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(TestCareer.Start.UtcDateTime) + 1))
            + 1;
        career.EditAccount(account =>
        {
            var eventData = account.Content.WeeklyEvents.EventsChampionshipData.First(eventData =>
                eventData.rewardStructure == EventRewardStructureType.Ladder);
            account.Player.Set(PlayerDataKeys.PLAYER_EVENT_DATA,
                new LastPlayedEvent { lastPlayedEventID = eventData.id, lastPlayedLeaderboardVersion = tuesdayIndex });
            account.Player.Statistics.Set(WeeklyEvents.LeaderboardName, 78, tuesdayIndex);
        });
        // Counted from Tuesday, these are Sunday, Monday and Tuesday; only Monday may carry the
        // result.
        foreach (var (day, isInNews) in new[] { (5, false), (6, true), (7, false) })
        {
            career.Clock.Hold(DayAndWeekCalculator.GetDayStart(tuesdayIndex + day).AddHours(6));
            var newsItem = career.SendRequest(new GetTitleNewsRequest()).News
                .Find(item => item.Title == NewsTexts.Title(NewsTopic.EventEnds));
            Assert.Equal(isInNews, newsItem != null);
            // Position counts from 0, and the news shows places from 1. The version is named so
            // that the board of that event is read on later days too.
            var place = career
                .SendRequest(new GetLeaderboardAroundPlayerRequest(WeeklyEvents.LeaderboardName,
                    Version: tuesdayIndex)).Leaderboard.Single().Position + 1;
            if (newsItem != null)
                Assert.Equal(("78", place),
                    (Json.Read<TitleNewsBody>(newsItem.Body).Words[1], Json.Read<TitleNewsBody>(newsItem.Body).Number));
        }
    }
}
