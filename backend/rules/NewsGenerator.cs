using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// Writes the news: items about votes, leaderboards, tournaments, events and season passes, and those that the operator
/// has published as "TitleNews". Items aren't stored, because every call creates them again with the same IDs.
/// </summary>
public sealed class NewsGenerator
{
    private const int TopSeriesIndex = 6;

    /// <summary>The prefix of the keys in "meta" that hold when each version first ran here.</summary>
    private const string VersionKeyPrefix = "version/";

    private readonly ServerFunctionCall _call;
    private readonly int _seriesIndex;
    private readonly List<TitleNewsItem> _items = [];

    private NewsGenerator(ServerFunctionCall call)
    {
        _call = call;
        _seriesIndex = call.CareerProgress.Series;
        AddGoverningBodyNews();
        AddLeaderboardNews();
        if (_seriesIndex >= call.Number("TournamentUnlockTier")) AddTournamentNews();
        AddWeeklyEventNews();
        AddWeeklyEventResultNews();
        AddSeasonPassNews();
        AddVersionNews();
        _items.AddRange((call.Server.TitleData.FindPublishedConfig<List<TitleNewsItem>>("TitleNews") ?? [])
            .Where(IsMeantForPlayerNow));
    }

    /// <summary>
    /// Whether a published item is current and meant for the player's tier and version. The
    /// game would hide any other item, which would have taken the place of one that he may see.
    /// </summary>
    private bool IsMeantForPlayerNow(TitleNewsItem item) => item.Timestamp <= _call.Now
        && Json.Read<TitleNewsBody>(item.Body).IsShown(_seriesIndex, _call.Now,
            TitleData.GetShortVersion(_call.Server.GameVersion), _call.Server.DisplayedGameVersion);

    /// <summary>
    /// A version that has run here before and whose careers are too new for this server; null if there is none.
    /// </summary>
    public static string? FindNewerVersion(IDatabaseSession session, GameServer server) => session
        .Query("SELECT key FROM meta WHERE key LIKE $1", row => row.GetString(0)[VersionKeyPrefix.Length..],
            $"{VersionKeyPrefix}%")
        .Find(version => CareerVersions.IsNewer(TitleData.GetShortVersion(version),
            TitleData.GetShortVersion(server.DisplayedGameVersion)));

    /// <summary>The news for a player, the newest first.</summary>
    public static List<TitleNewsItem> GetNews(ServerFunctionCall call, int count) =>
        [.. new NewsGenerator(call)._items.OrderByDescending(item => item.Timestamp).Take(Math.Clamp(count, 1, 50))];

    /// <summary>
    /// Adds a news item if the current time lies within its period. The item whose period began last is
    /// listed first. To put an item above others of the same day, let its period begin a minute or two later.
    /// Players in the first series only see the item if <paramref name="isForFirstSeries"/> is true.
    /// </summary>
    private void AddNews(NewsTopic topic, DateTime from, double days, string image, string[] placeholderValues,
        int number = 0, bool isAboutStrategyBan = false, bool isForFirstSeries = false)
    {
        var endTime = from.AddDays(days);
        if (_call.Now < from || _call.Now >= endTime) return;
        _items.Add(new()
        {
            NewsId = $"{topic}-{from:yyyyMMdd}", Title = NewsTexts.Title(topic), Timestamp = from,
            Body = Json.Write(new TitleNewsBody
            {
                Body = NewsTexts.Text(topic), Words = placeholderValues, Number = number, Image = image,
                GMA = isAboutStrategyBan, HomeScreen = !isForFirstSeries, ExpiryTime = $"{endTime:s}Z",
            }),
        });
    }

    private void AddGoverningBodyNews()
    {
        var week = DayAndWeekCalculator.GetWeekStart(_call.Week);
        var schedule =
            WeeklyStrategyBans.GetStrategyBanSchedule(_call.Server, _call.Session, _call.Now, _call.Player.Id);
        var ban = schedule.PublicBanEvents[0];
        AddNews(NewsTopic.StrategyBannedByVote, week, 7, "sign:contract", [$"strategy:{ban.BannedPublicStratId}"],
            ban.BannedPublicStratPerc, isAboutStrategyBan: true);
        var options = WeeklyStrategyBans.GetVoteOptions(_call.Server, _call.Week).StratIds;
        if (_call.Player.Statistics[PlayerStatistics.StrategyBanVotesForOptionA]
            + _call.Player.Statistics[PlayerStatistics.StrategyBanVotesForOptionB] == 0)
            AddNews(NewsTopic.StrategyBanVote, week.AddDays(3), 3, "sign:contract",
                [$"strategy:{options[0]}", $"strategy:{options[1]}"]);
        if (_seriesIndex < TopSeriesIndex) return;
        var bannedStrategies = schedule.T7BanEvents[0].BannedT7Strats
            .Select(bannedStrategy => $"strategy:{bannedStrategy.BannedStratId}").Distinct().ToArray();
        if (bannedStrategies.Length > 0)
            AddNews(NewsTopic.StrategiesBannedByTopTierPlayers, week.AddMinutes(1), 7, "sign:contract",
                [string.Join('|', bannedStrategies)], isAboutStrategyBan: true);
        AddNews(NewsTopic.NewTopTierCalendars, week.AddDays(1).AddMinutes(1), 2, "sign:flag", []);
    }

    private void AddLeaderboardNews()
    {
        var previousWeek = DayAndWeekCalculator.GetLeaderboardWeekIndex(_call.Now) - 1;
        var prizeTime = DayAndWeekCalculator.GetLeaderboardPrizeTime(previousWeek);
        var winner = _call.OpenLeaderboard("PrizeMoney", previousWeek).GetRows(0, 1).FirstOrDefault();
        if (winner is { SanitiseName: false })
            AddNews(NewsTopic.WeeklyPrizeMoneyWinner, prizeTime, 2, "sign:trophy", [winner.DisplayName]);
    }

    private void AddTournamentNews()
    {
        var now = TournamentSchedule.At(_call.Now);
        var today = DayAndWeekCalculator.DayIndex(_call.Now);
        var first = DayAndWeekCalculator.GetDayStart(today - now.GlobalIndex + TournamentSchedule.CountdownDays);
        var rosters = _call.Server.TitleData.GetData<TournamentRosterData[]>("TournamentRoster");
        var circuits = rosters.First(roster => roster.id == now.RosterID).races
            .ConvertAll(race => $"circuit:{race.circuit}:{race.layout}");
        AddNews(NewsTopic.TournamentAnnounced, first.AddDays(-1), 1, circuits[0], [string.Join('|', circuits)]);
        AddNews(NewsTopic.TournamentBegins, first, 1, circuits[0], [circuits[0]], TournamentSchedule.RaceDayCount);
        AddNews(NewsTopic.TournamentShopItems, first.AddDays(2), 1, "sign:tournament", []);
        AddNews(NewsTopic.TournamentEnds, first.AddDays(TournamentSchedule.RaceDayCount - 1), 1, circuits[^1],
            [circuits[^1]]);
    }

    private void AddWeeklyEventNews()
    {
        var eventData = _call.Server.TitleData.GetEvent(_call.Now);
        if (eventData is not { state: EventData.State.Running, data.startDateUTCMS: >= 0 }
            || Array.Find(_call.Content.WeeklyEvents.EventsLocalData,
                eventTexts => eventTexts.eventID == eventData.data.id) is not { } eventTexts)
            return;
        // The text of this news item says how many days of the event are left.
        var startTime = eventData.data.StartTime;
        AddNews(NewsTopic.EventBegins, startTime.AddMinutes(3), eventData.data.durationDays, $"sign:{eventTexts.logo}",
            [eventTexts.eventName, eventTexts.description_LocID],
            eventData.data.durationDays - (_call.Now - startTime).Days);
    }

    /// <summary>
    /// Adds how the player's last event ended. Events that pay prizes for places on
    /// their leaderboard are left out, because the game announces those prizes separately.
    /// </summary>
    private void AddWeeklyEventResultNews()
    {
        var lastPlayedEvent = _call.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA);
        if (WeeklyEvents.FindChampionship(_call.Content, lastPlayedEvent.lastPlayedEventID) is not
                { rewardStructure: not EventRewardStructureType.Leaderboard }
            || Array.Find(_call.Content.WeeklyEvents.EventsData,
                eventData => eventData.id == lastPlayedEvent.lastPlayedEventID) is not { } eventData
            || Array.Find(_call.Content.WeeklyEvents.EventsLocalData,
                eventTexts => eventTexts.eventID == eventData.id) is not { } eventTexts)
            return;
        // Show this item two hours after the event's end, at 4 a.m. On Mondays, the news about the
        // weekly leaderboards appears at 3 a.m. So this item is newer, and is listed above that news.
        var newsTime = DayAndWeekCalculator
            .GetDayStart(EventSchedule.DecodeStartDayIndex(lastPlayedEvent.lastPlayedLeaderboardVersion)
                + eventData.durationDays).AddHours(2);
        if (_call.Now < newsTime || _call.Now >= newsTime.AddDays(1)) return;
        var place = _call
            .OpenLeaderboard(WeeklyEvents.LeaderboardName, lastPlayedEvent.lastPlayedLeaderboardVersion)
            .GetPosition(out _);
        AddNews(NewsTopic.EventEnds, newsTime, 1, $"sign:{eventTexts.logo}",
        [
            eventTexts.eventName,
            $"{_call.Player.Statistics.Get(WeeklyEvents.LeaderboardName, lastPlayedEvent.lastPlayedLeaderboardVersion)}"
        ], place + 1);
    }

    /// <summary>
    /// Announces a new version for a month after this server first
    /// ran it, but only to players who have known an older one.
    /// </summary>
    private void AddVersionNews()
    {
        var session = _call.Session;
        var key = VersionKeyPrefix + _call.Server.DisplayedGameVersion;
        if (FindFirstRunOfVersion() is not { } versionFirstRunTime)
        {
            versionFirstRunTime = _call.NowMs;
            session.Execute("INSERT INTO meta VALUES ($1, $2) ON CONFLICT (key) DO NOTHING", key,
                $"{versionFirstRunTime}");
        }
        var from = DayAndWeekCalculator.FromMilliseconds(versionFirstRunTime);
        // Only tell players about this version if their account is older
        // than it. Newer players have never played another version.
        if (_call.Player.CreationTime.AddMinutes(5) < from)
            AddNews(NewsTopic.Version, from, 31, "sign:star", [_call.Server.DisplayedGameVersion]);

        long? FindFirstRunOfVersion() =>
            session.Query("SELECT value FROM meta WHERE key = $1", row => row.GetString(0), key) is
                [var storedFirstRunTime]
                ? long.Parse(storedFirstRunTime)
                : null;
    }

    private void AddSeasonPassNews()
    {
        var seasonPass = _call.Server.TitleData.GetSeasonPass(DayAndWeekCalculator.DayIndex(_call.Now)).data;
        var startTime = TitleData.GetSeasonPassStart(seasonPass.id);
        var endTime = TitleData.GetSeasonPassStart(seasonPass.id + 1);
        AddNews(NewsTopic.SeasonPassBegins, startTime.AddMinutes(2), 4, "sign:star", [seasonPass.nameID],
            seasonPass.levels);
        // While the tutorial guides the player over the home screen, it shows no news.
        if (_call.Player.Has(PrivateDataKeys.SeasonPassPayout) && !_call.Player.IsInTutorial)
        {
            var payout = _call.Player.Get(PrivateDataKeys.SeasonPassPayout);
            AddNews(NewsTopic.SeasonPassRewardsPaid, payout.Time, 7, "sign:gift",
                [_call.Server.TitleData.GetSeasonPassByNumber(payout.Pass).nameID], payout.Rewards,
                isForFirstSeries: true);
        }
        AddNews(NewsTopic.SeasonPassEnds, endTime.AddDays(-3), 1, "sign:star", [seasonPass.nameID]);
    }
}
