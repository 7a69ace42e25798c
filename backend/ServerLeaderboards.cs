using System.Collections.Concurrent;
using Career;

namespace Backend;

/// <summary>
/// The leaderboards of players and computer teams. A computer team's score is calculated from its name
/// and the date, so leaderboards are full from the first day, and no computer team has to be stored.
/// </summary>
public sealed class ServerLeaderboards(GameServer server)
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

    private readonly ConcurrentDictionary<(string, int, int), LeaderboardEntry[]> _computerTeamEntryCache = [];

    // ---- reading ----

    /// <summary>
    /// <see cref="MaxPlace"/> is the highest place that a request can ask for. <see cref="MaxBoardVersion"/>
    /// is the highest number of a week or tournament; the numbers of events have no limit.
    /// </summary>
    private const int MaxPlace = 100_000_000, MaxBoardVersion = 100_000;

    private readonly LeaderboardPlayerCounter _playerCounter = new();

    /// <summary>
    /// Whether only the player himself can see his value on this leaderboard: his spending,
    /// his vote, and how often his name was reported. The total number of votes is public.
    /// </summary>
    private static bool IsPrivateToPlayer(string board) =>
        board is PlayerStatistics.StrategyBanVotesForOptionA or PlayerStatistics.StrategyBanVotesForOptionB
            or PlayerStatistics.ReportsAboutPlayerName or PlayerStatistics.MoneySpent;

    public LeaderboardReply GetTopRows(IDatabaseSession session, GetLeaderboardRequest request, string player)
    {
        var board = request.StatisticName;
        var version = GetVersion(request.StatisticName, request.Version);
        if (IsPrivateToPlayer(board)) return CreateReply(board, version, []);
        var start = Math.Clamp(request.StartPosition, 0, MaxPlace);
        var count = Math.Clamp(request.MaxResultsCount, 1, 100);
        return CreateReply(board, version, request.FriendsOnly
            ? AddPlayerDetails(session, [.. GetFriendEntries(session, board, version, player).Skip(start).Take(count)])
            : GetLeaderboardRows(session, board, version, GetComputerTeamEntries(session, board, version, player),
                start, count));
    }

    public LeaderboardReply GetRowsAroundPlayer(IDatabaseSession session, GetLeaderboardAroundPlayerRequest request,
        string player)
    {
        var board = request.StatisticName;
        var version = GetVersion(request.StatisticName, request.Version);
        var id = request.PlayerId ?? player;
        if (id == ReservedLeaderboardEntryIDs.TotalPlayersEntryID)
            return CreateReply(board, version, [new() { PlayerId = id, Position = Count(session, board, version) }]);
        if (IsPrivateToPlayer(board))
            return CreateReply(board, version,
                id == player ? [new() { PlayerId = id, StatValue = GetValue(session, board, version, id) }] : []);

        var count = Math.Clamp(request.MaxResultsCount, 1, 100);
        if (request.FriendsOnly)
        {
            var friendEntries = GetFriendEntries(session, board, version, player);
            var playerIndex = friendEntries.FindIndex(row => row.PlayerId == id);
            return CreateReply(board, version, AddPlayerDetails(session, playerIndex < 0
                ? [CreateUnrankedPlayerEntry(friendEntries.Count)]
                : friendEntries.Slice(First(playerIndex, friendEntries.Count), Math.Min(count, friendEntries.Count))));
        }
        var teams = GetComputerTeamEntries(session, board, version, player);
        var ownEntry = Array.Find(teams, team => team.PlayerId == id) ?? new()
            { PlayerId = id, StatValue = GetValue(session, board, version, id) };
        // A player who hasn't scored yet is placed behind all who have.
        if (ownEntry.StatValue <= 0 && !IsComputerTeam(id))
            return CreateReply(board, version, AddPlayerDetails(session,
                [CreateUnrankedPlayerEntry(teams.Length + _playerCounter.CountAll(session, board, version))]));
        var place = FindPlace(session, board, version, teams, ownEntry, shouldFindExactPlace: count > 1);
        return CreateReply(board, version, count == 1
            ? AddPlayerDetails(session, [CreateLeaderboardRow(ownEntry, place)])
            : GetLeaderboardRows(session, board, version, teams,
                First(place, teams.Length + _playerCounter.CountAll(session, board, version)), count));

        int First(int place, int rowCount) => Math.Clamp(place - count / 2, 0, Math.Max(0, rowCount - count));
        LeaderboardEntry CreateUnrankedPlayerEntry(int last) => new() { PlayerId = id, Position = last };
    }

    private int GetVersion(string board, int? requestedVersion) => board == WeeklyEventFunctions.LeaderboardName
        ? Math.Max(0, requestedVersion ?? WeeklyEventFunctions.GetCurrentEventOccurrence(server).Number)
        : Math.Clamp(requestedVersion ?? PlayerStatistics.GetVersion(board, server.Clock.UtcNow), 0, MaxBoardVersion);

    private static LeaderboardReply CreateReply(string board, int version, List<LeaderboardEntry> rows) =>
        new()
        {
            Leaderboard = rows, Version = version,
            NextReset = board.StartsWith("PrizeMoney")
                ? DayAndWeekCalculator.GetLeaderboardWeekStart(version + 1)
                : null
        };

    /// <summary>
    /// Adds the names, profile pictures and cosmetics of the players in these rows.
    /// Call it only for rows that are shown, because it looks up each player.
    /// </summary>
    private List<LeaderboardEntry> AddPlayerDetails(IDatabaseSession session, List<LeaderboardEntry> rows)
    {
        var playerQueries = rows.Where(row => !IsComputerTeam(row.PlayerId)).Select(row => (Row: row,
            Person: session.QueryDeferred(
                "SELECT p.name, p.avatar, p.tags, looks.value FROM players p LEFT JOIN data looks ON looks.player = p.id AND looks.key = 'CosmeticSelection' WHERE p.id = $1",
                dataRow => (Name: dataRow.GetString(0), Avatar: dataRow.GetString(1), Tags: dataRow.GetString(2),
                    Looks: dataRow.IsDBNull(3) ? null : dataRow.GetString(3)), row.PlayerId))).ToArray();
        foreach (var (row, person) in playerQueries)
            if (person() is [var details])
            {
                var tags = VLTShared.Json.Read<List<string>>(details.Tags);
                row.DisplayName = details.Name;
                row.AvatarUrl = details.Avatar;
                row.SanitiseName = tags.Contains("SANITISE_NAME");
                row.Membership = VipTagSerializer.Read(tags, DayAndWeekCalculator.ToMilliseconds(server.Clock.UtcNow));
                row.Tags = tags.FindAll(TournamentFunctions.IsRaceCountAccountTag);
                if (details.Looks != null)
                    row.Cosmetics = VLTShared.Json.Read<Dictionary<string, string>>(details.Looks);
            }
        return rows;
    }

    /// <summary>
    /// The number of players and computer teams on a leaderboard;
    /// for the governing body's vote, the number of votes cast.
    /// </summary>
    private int Count(IDatabaseSession session, string board, int version)
    {
        if (board is not (PlayerStatistics.StrategyBanVotesForOptionA or PlayerStatistics.StrategyBanVotesForOptionB))
            return GetComputerTeamEntries(session, board, version, "").Length
                + _playerCounter.CountAll(session, board, version);
        var (a, b) = WeeklyStrategyBans.GetComputerVotes(version);
        // The votes of the computer teams' fans are spread evenly over the week.
        var elapsedShare =
            Math.Clamp(
                (server.Clock.UtcNow - DayAndWeekCalculator.GetWeekStart(version).AddDays(1)) / TimeSpan.FromDays(6), 0,
                1);
        return (int)((board == PlayerStatistics.StrategyBanVotesForOptionA ? a : b) * elapsedShare)
            + WeeklyStrategyBans.VotesPerPlayer * CountVotes(session, board, version);
    }

    /// <summary>
    /// How many players have voted for an option. Votes are added up as
    /// they are cast, because there may be too many to count each time.
    /// </summary>
    public static int CountVotes(IDatabaseSession session, string option, int week) => session.Query(
            "SELECT value FROM tallies WHERE name = $1 AND version = $2", row => row.GetInt32(0), option, week)
        .FirstOrDefault();

    public int GetPosition(IDatabaseSession session, string board, int version, string player, out int count)
    {
        var teams = GetComputerTeamEntries(session, board, version, player);
        var ownEntry = new LeaderboardEntry
            { PlayerId = player, StatValue = GetValue(session, board, version, player) };
        count = teams.Length + _playerCounter.CountAll(session, board, version);
        return ownEntry.StatValue <= 0 ? count : FindPlace(session, board, version, teams, ownEntry);
    }

    /// <returns>
    /// The player's place among his friends, counted from 0; -1
    /// unless he and at least one friend are on the leaderboard.
    /// </returns>
    public int FindPlaceAmongFriends(IDatabaseSession session, string board, int version, string player)
    {
        var rows = GetFriendEntries(session, board, version, player);
        return rows.Count > 1 && rows.Find(row => row.PlayerId == player) is { } ownEntry ? ownEntry.Position : -1;
    }

    // ---- order ----

    // Entries are ordered by score. With the same score, players come before computer
    // teams, share place and prize, and are listed by ID.

    private static int GetValue(IDatabaseSession session, string board, int version, string player) =>
        PrepareValueQuery(session, board, version, player)().FirstOrDefault();

    private static Func<List<int>>
        PrepareValueQuery(IDatabaseSession session, string board, int version, string player) =>
        session.QueryDeferred(
            "SELECT value FROM statistics WHERE player = $1 AND name = $2 AND version = $3", row => row.GetInt32(0),
            player, board, version);

    private List<LeaderboardEntry> GetFriendEntries(IDatabaseSession session, string board, int version, string player)
    {
        var friends = PlayerRecord.Find(session, player, server.Clock.UtcNow) is { } own
            ? MatchBackend.GetFriends(own)
            : [];
        var scores = friends.Select(knownFriend => knownFriend.Id).Append(player).Distinct()
            .Select(id => (Id: id, Score: PrepareValueQuery(session, board, version, id))).ToArray();
        List<LeaderboardEntry> rows =
        [
            .. scores
                .Select(friend => new LeaderboardEntry
                    { PlayerId = friend.Id, StatValue = friend.Score().FirstOrDefault() })
                .Where(row => row.StatValue > 0)
                .OrderByDescending(row => row.StatValue).ThenBy(row => row.PlayerId, StringComparer.Ordinal)
        ];
        // Friends with the same score share the place, and its prize.
        return rows.ConvertAll(row =>
            CreateLeaderboardRow(row, rows.FindIndex(other => other.StatValue == row.StatValue)));
    }

    private int FindPlace(IDatabaseSession session, string board, int version, LeaderboardEntry[] teams,
        LeaderboardEntry ownEntry, bool shouldFindExactPlace = false)
    {
        if (IsComputerTeam(ownEntry.PlayerId))
            return Array.IndexOf(teams, ownEntry) + _playerCounter.CountAhead(session, board, version,
                Math.Max(0, ownEntry.StatValue - 1), shouldIgnoreCache: shouldFindExactPlace);
        return teams.Count(team => team.StatValue > ownEntry.StatValue)
            + _playerCounter.CountAhead(session, board, version, ownEntry.StatValue,
                shouldFindExactPlace ? ownEntry.PlayerId : null, shouldFindExactPlace);
    }

    private const int TopEntryCount = 100;
    private static readonly TimeSpan TopEntriesLifetime = TimeSpan.FromSeconds(5);
    private readonly ConcurrentDictionary<(string, int), (long Made, List<LeaderboardEntry> Players)> _topEntries = [];

    /// <summary>
    /// The players at these places. The top of a long leaderboard is cached
    /// for some seconds, because everybody looks at it and it hardly changes.
    /// </summary>
    private List<LeaderboardEntry> GetHumanPlayerEntries(IDatabaseSession session, string board, int version, int first,
        int count)
    {
        if (first > 0 || count > TopEntryCount || _playerCounter.CountAll(session, board, version)
            < LeaderboardPlayerCounter.SmallestCachedCount)
            return AddPlayerDetails(session, Read(first, count));
        if (!_topEntries.TryGetValue((board, version), out var head)
            || Environment.TickCount64 - head.Made > TopEntriesLifetime.TotalMilliseconds)
        {
            if (_topEntries.Count > 20) _topEntries.Clear();
            _topEntries[(board, version)] =
                head = (Environment.TickCount64, AddPlayerDetails(session, Read(0, TopEntryCount)));
        }
        return head.Players[..Math.Min(count, head.Players.Count)];

        List<LeaderboardEntry> Read(int from, int length) => session.Query(
            "SELECT player, value FROM statistics WHERE name = $1 AND version = $2 AND value > 0 ORDER BY value DESC, player LIMIT $3 OFFSET $4",
            row => new LeaderboardEntry { PlayerId = row.GetString(0), StatValue = row.GetInt32(1) }, board, version,
            length, from);
    }

    private List<LeaderboardEntry> GetLeaderboardRows(IDatabaseSession session, string board, int version,
        LeaderboardEntry[] teams, int start, int count)
    {
        // Skip the players who are above the requested rows even if all computer teams are ahead of them.
        var first = Math.Max(0, start - teams.Length);
        var players = GetHumanPlayerEntries(session, board, version, first, start + count - first);
        if (players.Count == 0 && first > 0) return [];

        var rows = new List<LeaderboardEntry>();
        var player = 0;
        var team = first == 0 ? 0 : teams.Count(other => other.StatValue > players[0].StatValue);
        var shared = 0;
        while (first + player + team < start + count && (player < players.Count || team < teams.Length))
        {
            var place = first + player + team;
            var isPlayer = team == teams.Length
                || (player < players.Count && players[player].StatValue >= teams[team].StatValue);
            if (!isPlayer || player == 0 || players[player].StatValue < players[player - 1].StatValue) shared = place;
            var next = isPlayer ? players[player++] : teams[team++];
            if (place >= start) rows.Add(CreateLeaderboardRow(next, shared));
        }
        return rows;
    }

    /// <summary>
    /// Copies an entry and adds its place on the leaderboard. Requests of different players share the
    /// entry, but its place can differ, because not all players see the same computer teams.
    /// </summary>
    private static LeaderboardEntry CreateLeaderboardRow(LeaderboardEntry who, int place) => new()
    {
        PlayerId = who.PlayerId,
        DisplayName = who.DisplayName,
        AvatarUrl = who.AvatarUrl,
        StatValue = who.StatValue,
        Tags = who.Tags,
        Position = place,
        Membership = who.Membership,
        SanitiseName = who.SanitiseName,
        Cosmetics = IsComputerTeam(who.PlayerId) ? ChooseComputerTeamCosmetics(who.PlayerId) : who.Cosmetics,
    };

    // ---- computer teams ----

    /// <summary>The computer teams on a leaderboard, the best first.</summary>
    private LeaderboardEntry[] GetComputerTeamEntries(IDatabaseSession session, string board, int version,
        string player) =>
        board == TournamentFunctions.LeaderboardName
            ? [.. GetTournamentTeamEntries(session, version, player).OrderByDescending(team => team.StatValue)]
            : GetCachedComputerTeamEntries(board, version);

    private LeaderboardEntry[] GetCachedComputerTeamEntries(string board, int version)
    {
        var now = server.Clock.UtcNow;
        var fiveMinuteIndex = (int)((now - DayAndWeekCalculator.GetDayStart(0)).TotalMinutes / 5);
        if (!_computerTeamEntryCache.TryGetValue((board, version, fiveMinuteIndex), out var rows))
        {
            if (_computerTeamEntryCache.Count > 20) _computerTeamEntryCache.Clear();
            _computerTeamEntryCache[(board, version, fiveMinuteIndex)] = rows =
            [
                .. CreateComputerTeamEntries(board, version, now, DayAndWeekCalculator.DayIndex(now))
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
            ? TournamentFunctions.GetOpponentResults(record)
            : [];
        return Enumerable.Range(0, TournamentTeams.Count).Select(team =>
        {
            var entry = CreateComputerTeamEntry(ComputerTeams.TournamentTeamGroupID, team,
                TournamentTeams.GetPoints(team, tournament, now, opponentResults));
            entry.Tags =
            [
                TournamentFunctions.CreateRaceCountAccountTag(now,
                    TournamentTeams.CountRacesToday(team, tournament, now, opponentResults))
            ];
            return entry;
        });
    }

    private IEnumerable<LeaderboardEntry> CreateComputerTeamEntries(string board, int version, DateTime now, int day) =>
        board switch
        {
            WeeklyEventFunctions.LeaderboardName => GetEventTeamEntries(version, now),
            "PrizeMoney" => BestComputerTeamWeeklyWinnings.Keys.SelectMany(league =>
                GetLeagueTeamEntries(league, version, now)),
            "HoFPoints" => Enumerable.Range(0, HallOfFameComputerTeamCount)
                .Select(i =>
                    CreateComputerTeamEntry(HallOfFameComputerTeamGroupId, i,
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
            yield return CreateComputerTeamEntry(EventComputerTeamGroupId, i, (int)(pointsPerRace * finishedRaceCount));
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
            yield return CreateComputerTeamEntry(league.ToString(), i,
                (int)(weeklyTeamPrizeMoney * (days.Take(today).Sum() + days[today] * finishedRaceShare) / days.Sum()));
        }
    }

    public static IEnumerable<string> EventTeamNames => Enumerable.Range(0, EventComputerTeamCount)
        .Select(static team => TeamNameGenerator.Name(EventComputerTeamGroupId, team));

    private static LeaderboardEntry CreateComputerTeamEntry(string group, int i, int value) =>
        new() { PlayerId = $"team-{group}-{i}", DisplayName = TeamNameGenerator.Name(group, i), StatValue = value };

    // ---- other players ----

    private static bool IsComputerTeam(string id) => id.StartsWith("team-") || id.StartsWith("rival-");

    /// <summary>
    /// Reads from a computer team's ID to which group of teams it belongs,
    /// and its number in that group. Null if the ID has another form.
    /// </summary>
    private static (string Group, int Team)? ParseComputerTeamId(string id) =>
        id.Split('-') is [_, var group, var number] && int.TryParse(number, out var team) ? (group, team) : null;

    /// <summary>
    /// The data that every player may see of another one: the liveries of his cars, the logo, banner
    /// and motto of his team, and the engine that it has built, unless the team hides its cards.
    /// </summary>
    public Dictionary<string, string> GetTeamAppearance(IDatabaseSession session, string id)
    {
        if (IsComputerTeam(id))
            return new()
            {
                ["LiveryID"] = $"{ChooseComputerTeamLivery(id)}",
                ["CosmeticSelection"] = VLTShared.Json.Write(ChooseComputerTeamCosmetics(id))
            };
        var player = server.FindPlayer(session, id);
        var data = player.GetPublicData()
            .Where(entry => entry.Key is "LiveryID" or "EventLiveryID" or "CosmeticSelection")
            .ToDictionary();
        if (player.OwnEngine is { } engine && !player.Get(PlayerDataKeys.HIDE_TEAM_INFO))
        {
            // If others have reported the player's own name, they don't see the name that he gave his engine either.
            if (player.Tags.Contains("SANITISE_NAME")) engine.Name = CustomBuiltEngineFunctions.DefaultName;
            data[PlayerDataKeys.CUSTOM_ENGINE.Name] = VLTShared.Json.Write(engine);
        }
        return data;
    }

    /// <summary>The livery of a computer team: one that players can buy in the shop, too.</summary>
    private int ChooseComputerTeamLivery(string id) => new Dice("paint", id)
        .Pick(server.Content.Vehicles.liveryData.FindAll(livery => livery.InStore)).ID;

    private static Dictionary<string, string> ChooseComputerTeamCosmetics(string id)
    {
        var random = new Dice("dress", id);
        return new()
        {
            ["logo"] = $"{random.NextBetween(1, 48)}", ["logobackground"] = $"{random.NextBetween(0, 15)}",
            ["banner"] = $"{random.NextBetween(1, 60)}", ["motto"] = $"{random.NextBetween(1, 22)}"
        };
    }

    public PlayerProfile GetProfile(IDatabaseSession session, string id)
    {
        if (!IsComputerTeam(id)) return GameServer.CreateProfile(server.FindPlayer(session, id), own: false);
        var name = ComputerTeams.GetTeamName(id) ?? (ParseComputerTeamId(id) is var (group, team)
            ? CreateComputerTeamEntry(group, team, 0).DisplayName
            : id);
        return new() { PlayerId = id, DisplayName = name };
    }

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
    private static int GetMinTierForComputerTeam(string group, int team) => Math.Min(6,
        group == HallOfFameComputerTeamGroupId
            ? GetHallOfFameScore(team) / 600
            : 2 * (int)BestComputerTeamWeeklyWinnings.Keys.FirstOrDefault(league => $"{league}" == group));

    public LeaderboardPlayerInfo GetPlayerInfo(ServerFunctionCall call, string id)
    {
        if (IsComputerTeam(id))
        {
            var random = new Dice("life", id);
            var (group, team) = ParseComputerTeamId(id) ?? ("", 0);
            var tournament = group == ComputerTeams.TournamentTeamGroupID && team is >= 0 and < TournamentTeams.Count
                ? team
                : -1;
            var races = random.NextBetween(80, 900);
            var drivers = call.Content.Cards.Drivers;
            return new()
            {
                PlayfabID = id, Races = races, Wins = races / random.NextBetween(8, 20),
                Podiums = races / random.NextBetween(3, 6),
                TotalPlacements = races * random.NextBetween(4, 9),
                // Only the ten best computer teams of a tournament show victories in earlier tournaments.
                TournamentsWon = tournament is >= 0 and < 10 ? random.NextBetween(1, 5) : 0,
                TournamentPts = tournament < 0
                    ? []
                    :
                    [
                        .. Enumerable.Range(0, TournamentSchedule.RaceDayCount).Select(day =>
                            new LeaderboardPlayerInfo.TournamentDay
                            {
                                Day = day,
                                Val = TournamentTeams.GetPointsOfDay(tournament, TournamentSchedule.At(call.Now).ID,
                                    day, call.Now, TournamentFunctions.GetOpponentResults(call.Player)),
                            })
                    ],
                Tier = random.NextBetween(
                    tournament < 0 ? GetMinTierForComputerTeam(group, team) : call.Number("TournamentUnlockTier"), 6),
                LiveryID = ChooseComputerTeamLivery(id), Cosmetics = ChooseComputerTeamCosmetics(id),
                Driver1 = random.Pick(drivers).ID, Driver2 = random.Pick(drivers).ID,
            };
        }
        var player = id == call.Player.Id ? call.Player : call.FindPlayer(id);
        var deck = player.CurrentTeam;
        return new()
        {
            PlayfabID = id, Wins = player.Statistics["Wins"], Races = player.Statistics["Races"],
            Podiums = player.Statistics["Podiums"],
            TotalPlacements = player.Statistics["TotalPlacements"],
            TournamentsWon = player.Statistics["TournamentsWon"],
            TournamentsBestPlacement = player.Statistics["TournamentsBestPlacement"],
            Tier = player.CareerProgress.Series,
            LiveryID = player.Get(PlayerDataKeys.PLAYER_LIVERY_ID, () => LiveryPropertiesEntry.DefaultLiveryID),
            Cosmetics = player.Cosmetics,
            Driver1 = deck.Drivers[0].ItemId, Driver2 = deck.Drivers[1].ItemId,
            TournamentPts =
            [
                .. TournamentFunctions.GetResults(player, TournamentSchedule.At(call.Now).ID)
                    .Select(day => new LeaderboardPlayerInfo.TournamentDay
                    {
                        Day = int.Parse(day.Key), Val = day.Value.Sum(race => race.points ?? 0),
                    })
            ],
            VIPStatus = player.Membership,
        };
    }
}
