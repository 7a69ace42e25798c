using System.Collections.Concurrent;
using Career;

namespace Backend;

/// <summary>
/// The computer teams on the leaderboards. Their scores are calculated from their names and the date,
/// so leaderboards are full from the first day, and no computer team has to be stored.
/// </summary>
public sealed class LeaderboardComputerTeams(GameServer server)
{
    /// <summary>
    /// Event leaderboards from this number on belong to events with a date, and are numbered by the event's
    /// first day. The leaderboard of an event without a date has the event's ID, which is always lower.
    /// </summary>
    private const int MinScheduledEventLeaderboardId = 1000;

    private const string EventComputerTeamGroupId = "event", HallOfFameComputerTeamGroupId = "famous";
    private const int LeagueComputerTeamCount = 60, HallOfFameComputerTeamCount = 100, EventComputerTeamCount = 80;

    /// <summary>The most that the best computer team in each league wins in a week.</summary>
    private static readonly Dictionary<LeaderboardTier, int> BestComputerTeamWeeklyWinnings = new()
    {
        [LeaderboardTier.Bronze] = 25000, [LeaderboardTier.Silver] = 90000, [LeaderboardTier.Gold] = 250000,
        [LeaderboardTier.Platinum] = 600000,
    };

    private readonly ConcurrentDictionary<(string, int, int), LeaderboardEntry[]> _entryCache = [];

    public static bool IsComputerTeam(string id) => id.StartsWith("team-") || id.StartsWith("rival-");

    /// <summary>
    /// Reads from a computer team's ID to which group of teams it belongs,
    /// and its number in that group. Null if the ID has another form.
    /// </summary>
    public static (string Group, int Team)? ParseId(string id) =>
        id.Split('-') is [_, var group, var number] && int.TryParse(number, out var team) ? (group, team) : null;

    /// <summary>The computer teams on a leaderboard, the best first.</summary>
    public LeaderboardEntry[] GetEntries(IDatabaseSession session, string board, int version, string player) =>
        board == Tournaments.LeaderboardName
            ? [.. GetTournamentTeamEntries(session, version, player).OrderByDescending(team => team.StatValue)]
            : GetCachedEntries(board, version);

    private LeaderboardEntry[] GetCachedEntries(string board, int version)
    {
        var now = server.Clock.UtcNow;
        var fiveMinuteIndex = (int)((now - DayAndWeekCalculator.GetDayStart(0)).TotalMinutes / 5);
        if (!_entryCache.TryGetValue((board, version, fiveMinuteIndex), out var rows))
        {
            if (_entryCache.Count > 20) _entryCache.Clear();
            _entryCache[(board, version, fiveMinuteIndex)] = rows =
            [
                .. CreateEntries(board, version, now, DayAndWeekCalculator.DayIndex(now))
                    .OrderByDescending(team => team.StatValue)
            ];
        }
        return rows;
    }

    /// <summary>
    /// The computer teams on a tournament's leaderboard, as this player sees them. Races against him count
    /// with the points that the teams won there. For their other races, the teams get generated points.
    /// </summary>
    private IEnumerable<LeaderboardEntry> GetTournamentTeamEntries(IDatabaseSession session, int tournament,
        string player)
    {
        var now = server.Clock.UtcNow;
        var opponentResults = PlayerRecord.Find(session, player, now) is { } record
            ? Tournaments.GetOpponentResults(record)
            : [];
        return Enumerable.Range(0, TournamentTeams.Count).Select(team =>
        {
            var entry = CreateEntry(ComputerTeams.TournamentTeamGroupID, team,
                TournamentTeams.GetPoints(team, tournament, now, opponentResults));
            entry.Tags =
            [
                Tournaments.CreateRaceCountAccountTag(now,
                    TournamentTeams.CountRacesToday(team, tournament, now, opponentResults))
            ];
            return entry;
        });
    }

    private IEnumerable<LeaderboardEntry> CreateEntries(string board, int version, DateTime now, int day) =>
        board switch
        {
            WeeklyEvents.LeaderboardName => GetEventTeamEntries(version, now),
            "PrizeMoney" => BestComputerTeamWeeklyWinnings.Keys.SelectMany(league =>
                GetLeagueTeamEntries(league, version, now)),
            "HoFPoints" => Enumerable.Range(0, HallOfFameComputerTeamCount)
                .Select(i =>
                    CreateEntry(HallOfFameComputerTeamGroupId, i,
                        (int)(GetHallOfFameScore(i) * GetHallOfFameGrowth(day)))),
            _ when board.StartsWith("PrizeMoney") && Enum.TryParse<LeaderboardTier>(board["PrizeMoney".Length..],
                    out var tier)
                && BestComputerTeamWeeklyWinnings.ContainsKey(tier) => GetLeagueTeamEntries(tier, version, now),
            _ => [],
        };

    /// <summary>
    /// The computer teams on an event's leaderboard, with their points from up to
    /// 12 races each. Returns no teams if the event has no date, or hasn't begun.
    /// </summary>
    private IEnumerable<LeaderboardEntry> GetEventTeamEntries(int number, DateTime now)
    {
        var eventData = server.TitleData.GetEvent(now);
        var first = DayAndWeekCalculator.GetDayStart(EventSchedule.DecodeStartDayIndex(number));
        if (number < MinScheduledEventLeaderboardId || first > now) yield break;
        // If this isn't the leaderboard of the current event, look for its event among the
        // game's own events. The operator may have replaced that event early: its computer
        // teams still go on scoring until its planned end. All other events are over.
        if (EventSchedule.GetOccurrenceNumber(eventData) != number)
            eventData = EventSchedule.GetEventOfWeek(server.Content.WeeklyEvents.EventsData, first);
        var elapsedShare = EventSchedule.GetOccurrenceNumber(eventData) != number
            ? 1
            : Math.Clamp((now - first).TotalDays / eventData.data.durationDays, 0, 1);
        for (var i = 0; i < EventComputerTeamCount; i++)
        {
            var random = new Dice("event", number, i);
            var races = random.NextBetween(3, 12);
            var pointsPerRace = 44 - 34.0 * i / EventComputerTeamCount;
            // The random number lets each team finish its races at different
            // times, so that the teams' points don't all rise at once.
            var finishedRaceCount = Math.Min(races, (int)(races * elapsedShare + random.Next()));
            yield return CreateEntry(EventComputerTeamGroupId, i, (int)(pointsPerRace * finishedRaceCount));
        }
    }

    private static IEnumerable<LeaderboardEntry> GetLeagueTeamEntries(LeaderboardTier league, int week, DateTime now)
    {
        var elapsedDays = Math.Clamp((now - DayAndWeekCalculator.GetLeaderboardWeekStart(week)).TotalDays, 0, 7);
        var today = Math.Min((int)elapsedDays, 6);
        // The order of the teams changes every week.
        var weeklyTeamOrder = Enumerable.Range(0, LeagueComputerTeamCount).ToArray();
        new Dice("form", league, week).Shuffle(weeklyTeamOrder);
        // The teams win up to 10% less in some weeks, so that the best one doesn't always end with the same sum.
        var bestTeamPrizeMoney =
            BestComputerTeamWeeklyWinnings[league] * (1 - .1 * new Dice("luck", league, week).Next());
        for (var i = 0; i < LeagueComputerTeamCount; i++)
        {
            // Each team has its own rhythm: some race on Mondays, some at the weekend.
            var random = new Dice("rhythm", league, i, week);
            var days = Enumerable.Range(0, 7).Select(_ => 0.2 + random.Next()).ToArray();
            var weeklyTeamPrizeMoney =
                bestTeamPrizeMoney * Math.Pow(1 - weeklyTeamOrder[i] / (double)LeagueComputerTeamCount, 2);
            // Each computer team wins its daily prize money race by race, at different hours.
            var races = random.NextBetween(3, 8);
            var finishedRaceShare = elapsedDays >= 7
                ? 1
                : Math.Min(1, Math.Floor((elapsedDays - today) * races + random.Next()) / races);
            yield return CreateEntry(league.ToString(), i,
                (int)(weeklyTeamPrizeMoney * (days.Take(today).Sum() + days[today] * finishedRaceShare) / days.Sum()));
        }
    }

    public static IEnumerable<string> EventTeamNames => Enumerable.Range(0, EventComputerTeamCount)
        .Select(static team => TeamNameGenerator.Name(EventComputerTeamGroupId, team));

    private static LeaderboardEntry CreateEntry(string group, int i, int value) =>
        new() { PlayerId = $"team-{group}-{i}", DisplayName = TeamNameGenerator.Name(group, i), StatValue = value };

    private static int GetHallOfFameScore(int team) =>
        (int)(12000 * Math.Pow(1 - team / (double)HallOfFameComputerTeamCount, 2));

    /// <summary>
    /// The hall of fame counts all seasons, so its computer teams win more points every day. The best one
    /// wins six a day, fewer than a good player. The factor is 1 until the end of 2026.
    /// </summary>
    private static double GetHallOfFameGrowth(int day) =>
        1 + Math.Max(0, day - DayAndWeekCalculator.DayIndex(new(2027, 1, 1))) / 2000.0;

    /// <summary>
    /// The lowest tier, counted from 0, that a computer team's profile may show. It is higher for teams in better
    /// leagues and for those with more points in the hall of fame, because no player gets that far in the first tiers.
    /// </summary>
    public static int GetMinTier(string group, int team) => Math.Min(6,
        group == HallOfFameComputerTeamGroupId
            ? GetHallOfFameScore(team) / 600
            : 2 * (int)BestComputerTeamWeeklyWinnings.Keys.FirstOrDefault(league => $"{league}" == group));
}
