using System.Collections.Concurrent;
using Career;

namespace Backend;

/// <summary>
/// The leaderboards of players and computer teams. A computer team's score follows from its name
/// and the date, so leaderboards are full from the first day, and no computer team is stored.
/// </summary>
public sealed class Boards(GameServer server)
{
    /// <summary>
    /// Leaderboard numbers from this one on stand for the first day of an
    /// event. A lower number is the ID of an event without a first day.
    /// </summary>
    private const int FirstDay = 1000;

    private const string EventGroup = "event", FamousGroup = "famous";
    private const int LeagueTeams = 60, FamousTeams = 100, EventTeams = 80;

    /// <summary>The weekly prize money of the best computer team in each league.</summary>
    private static readonly Dictionary<LeaderboardTier, int> TopPrizes = new()
    {
        [LeaderboardTier.Bronze] = 25000, [LeaderboardTier.Silver] = 90000, [LeaderboardTier.Gold] = 250000,
        [LeaderboardTier.Platinum] = 600000,
    };

    private readonly ConcurrentDictionary<(string, int, int), LeaderboardEntry[]> _computer = [];

    // ---- reading ----

    /// <summary>The highest place and version that a request can ask for. The versions of event leaderboards have no limit.</summary>
    private const int LastPlace = 100_000_000, LastVersion = 100_000;

    private readonly RankCounter _ranks = new();

    /// <summary>
    /// Whether only the player himself can see his value on this leaderboard: his spending,
    /// his vote, and how often his name was reported. The total number of votes is public.
    /// </summary>
    private static bool IsSecret(string board) => board is PlayerStatistics.VoteForA or PlayerStatistics.VoteForB or PlayerStatistics.NameReports or PlayerStatistics.MoneySpent;

    public LeaderboardReply Top(ISession session, GetLeaderboardRequest request, string player)
    {
        var (board, version) = (request.StatisticName, Version(request.StatisticName, request.Version));
        if (IsSecret(board)) return Reply(board, version, []);
        var (start, count) = (Math.Clamp(request.StartPosition, 0, LastPlace), Math.Clamp(request.MaxResultsCount, 1, 100));
        return Reply(board, version, request.FriendsOnly
            ? Describe(session, [.. Friends(session, board, version, player).Skip(start).Take(count)]) : Rows(session, board, version, Teams(session, board, version, player), start, count));
    }

    public LeaderboardReply Around(ISession session, GetLeaderboardAroundPlayerRequest request, string player)
    {
        var (board, version) = (request.StatisticName, Version(request.StatisticName, request.Version));
        var id = request.PlayerId ?? player;
        if (id == BoardConventions.CountId)
            return Reply(board, version, [new() { PlayerId = id, Position = Count(session, board, version) }]);
        if (IsSecret(board)) return Reply(board, version, id == player ? [new() { PlayerId = id, StatValue = ValueOf(session, board, version, id) }] : []);

        var count = Math.Clamp(request.MaxResultsCount, 1, 100);
        if (request.FriendsOnly)
        {
            var friends = Friends(session, board, version, player);
            var at = friends.FindIndex(row => row.PlayerId == id);
            return Reply(board, version, Describe(session, at < 0 ? [Unplaced(friends.Count)] : friends.Slice(First(at, friends.Count), Math.Min(count, friends.Count))));
        }
        var teams = Teams(session, board, version, player);
        var ownEntry = Array.Find(teams, team => team.PlayerId == id) ?? new() { PlayerId = id, StatValue = ValueOf(session, board, version, id) };
        // A player who hasn't scored yet is placed behind all who have.
        if (ownEntry.StatValue <= 0 && !IsComputer(id)) return Reply(board, version, Describe(session, [Unplaced(teams.Length + _ranks.All(session, board, version))]));
        var place = PlaceOf(session, board, version, teams, ownEntry, isExact: count > 1);
        return Reply(board, version, count == 1 ? Describe(session, [Row(ownEntry, place)])
            : Rows(session, board, version, teams, First(place, teams.Length + _ranks.All(session, board, version)), count));

        int First(int place, int all) => Math.Clamp(place - count / 2, 0, Math.Max(0, all - count));
        LeaderboardEntry Unplaced(int last) => new() { PlayerId = id, Position = last };
    }

    private int Version(string board, int? asked) => board == EventFunctions.Board ? Math.Max(0, asked ?? EventFunctions.Held(server).Number)
        : Math.Clamp(asked ?? PlayerStatistics.VersionOf(board, server.Clock.UtcNow), 0, LastVersion);

    private static LeaderboardReply Reply(string board, int version, List<LeaderboardEntry> rows) =>
        new() { Leaderboard = rows, Version = version, NextReset = board.StartsWith("PrizeMoney") ? Calendar.BoardStart(version + 1) : null };

    /// <summary>
    /// Adds the names, profile pictures and cosmetics of the players in these rows.
    /// Call it only for rows that are shown, because it looks up each player.
    /// </summary>
    private List<LeaderboardEntry> Describe(ISession session, List<LeaderboardEntry> rows)
    {
        var people = rows.Where(row => !IsComputer(row.PlayerId)).Select(row => (Row: row, Person: session.QueryDeferred(
            "SELECT p.name, p.avatar, p.tags, looks.value FROM players p LEFT JOIN data looks ON looks.player = p.id AND looks.key = 'CosmeticSelection' WHERE p.id = $1",
            found => (Name: found.GetString(0), Avatar: found.GetString(1), Tags: found.GetString(2), Looks: found.IsDBNull(3) ? null : found.GetString(3)), row.PlayerId))).ToArray();
        foreach (var (row, person) in people)
            if (person() is [var known])
            {
                var tags = VLTShared.Json.Read<List<string>>(known.Tags);
                (row.DisplayName, row.AvatarUrl, row.SanitiseName) = (known.Name, known.Avatar, tags.Contains("SANITISE_NAME"));
                (row.Membership, row.Tags) = (MembershipTags.Read(tags, Calendar.Milliseconds(server.Clock.UtcNow)), tags.FindAll(TournamentFunctions.IsTag));
                if (known.Looks != null) row.Cosmetics = VLTShared.Json.Read<Dictionary<string, string>>(known.Looks);
            }
        return rows;
    }

    /// <summary>The number of players and computer teams on a leaderboard; for the governing body's vote, the number of votes cast.</summary>
    private int Count(ISession session, string board, int version)
    {
        if (board is not (PlayerStatistics.VoteForA or PlayerStatistics.VoteForB)) return Teams(session, board, version, "").Length + _ranks.All(session, board, version);
        var (a, b) = GoverningBody.Votes(version);
        // The votes of the computer teams' followers are spread evenly over the week.
        var gone = Math.Clamp((server.Clock.UtcNow - Calendar.WeekStart(version).AddDays(1)) / TimeSpan.FromDays(6), 0, 1);
        return (int)((board == PlayerStatistics.VoteForA ? a : b) * gone) + GoverningBody.Followers * CountVotes(session, board, version);
    }

    /// <summary>
    /// How many players have voted for an option. Votes are added up as
    /// they are cast, because there may be too many to count each time.
    /// </summary>
    public static int CountVotes(ISession session, string option, int week) => session.Query(
        "SELECT value FROM tallies WHERE name = $1 AND version = $2", row => row.GetInt32(0), option, week).FirstOrDefault();

    public int Position(ISession session, string board, int version, string player, out int count)
    {
        var teams = Teams(session, board, version, player);
        var ownEntry = new LeaderboardEntry { PlayerId = player, StatValue = ValueOf(session, board, version, player) };
        count = teams.Length + _ranks.All(session, board, version);
        return ownEntry.StatValue <= 0 ? count : PlaceOf(session, board, version, teams, ownEntry);
    }

    /// <returns>The player's place among his friends, counted from 0; -1 unless he and at least one friend are on the leaderboard.</returns>
    public int PlaceAmongFriends(ISession session, string board, int version, string player)
    {
        var rows = Friends(session, board, version, player);
        return rows.Count > 1 && rows.Find(row => row.PlayerId == player) is { } ownEntry ? ownEntry.Position : -1;
    }

    // ---- order: by score, players before computer teams; players with the same score share place and prize, and are listed by ID ----

    private static int ValueOf(ISession session, string board, int version, string player) => Value(session, board, version, player)().FirstOrDefault();

    private static Func<List<int>> Value(ISession session, string board, int version, string player) => session.QueryDeferred(
        "SELECT value FROM statistics WHERE player = $1 AND name = $2 AND version = $3", row => row.GetInt32(0), player, board, version);

    private List<LeaderboardEntry> Friends(ISession session, string board, int version, string player)
    {
        var friends = PlayerRecord.Find(session, player, server.Clock.UtcNow) is { } own ? MatchBackend.FriendsOf(own) : [];
        var scores = friends.Select(known => known.Id).Append(player).Distinct().Select(id => (Id: id, Score: Value(session, board, version, id))).ToArray();
        List<LeaderboardEntry> rows = [.. scores.Select(friend => new LeaderboardEntry { PlayerId = friend.Id, StatValue = friend.Score().FirstOrDefault() }).Where(row => row.StatValue > 0)
            .OrderByDescending(row => row.StatValue).ThenBy(row => row.PlayerId, StringComparer.Ordinal)];
        // Friends with the same score share the place, and its prize.
        return rows.ConvertAll(row => Row(row, rows.FindIndex(other => other.StatValue == row.StatValue)));
    }

    private int PlaceOf(ISession session, string board, int version, LeaderboardEntry[] teams, LeaderboardEntry ownEntry, bool isExact = false) => IsComputer(ownEntry.PlayerId)
        ? Array.IndexOf(teams, ownEntry) + _ranks.Ahead(session, board, version, Math.Max(0, ownEntry.StatValue - 1), isExact: isExact)
        : teams.Count(team => team.StatValue > ownEntry.StatValue) + _ranks.Ahead(session, board, version, ownEntry.StatValue, isExact ? ownEntry.PlayerId : null, isExact);

    private const int TopEntryCount = 100;
    private static readonly TimeSpan HeadHolds = TimeSpan.FromSeconds(5);
    private readonly ConcurrentDictionary<(string, int), (long Made, List<LeaderboardEntry> Players)> _topEntries = [];

    /// <summary>
    /// The players at these places. The top of a long leaderboard is cached
    /// for some seconds, because everybody looks at it and it hardly changes.
    /// </summary>
    private List<LeaderboardEntry> Players(ISession session, string board, int version, int first, int count)
    {
        if (first > 0 || count > TopEntryCount || _ranks.All(session, board, version) < RankCounter.AlwaysCounted) return Describe(session, Read(first, count));
        if (!_topEntries.TryGetValue((board, version), out var head) || Environment.TickCount64 - head.Made > HeadHolds.TotalMilliseconds)
        {
            if (_topEntries.Count > 20) _topEntries.Clear();
            _topEntries[(board, version)] = head = (Environment.TickCount64, Describe(session, Read(0, TopEntryCount)));
        }
        return head.Players[..Math.Min(count, head.Players.Count)];

        List<LeaderboardEntry> Read(int from, int length) => session.Query(
            "SELECT player, value FROM statistics WHERE name = $1 AND version = $2 AND value > 0 ORDER BY value DESC, player LIMIT $3 OFFSET $4",
            row => new LeaderboardEntry { PlayerId = row.GetString(0), StatValue = row.GetInt32(1) }, board, version, length, from);
    }

    private List<LeaderboardEntry> Rows(ISession session, string board, int version, LeaderboardEntry[] teams, int start, int count)
    {
        // Each computer team can push a player down by one place at most, so players further up than this can't be in the requested rows.
        var first = Math.Max(0, start - teams.Length);
        var players = Players(session, board, version, first, start + count - first);
        if (players.Count == 0 && first > 0) return [];

        var rows = new List<LeaderboardEntry>();
        var (player, team, shared) = (0, first == 0 ? 0 : teams.Count(other => other.StatValue > players[0].StatValue), 0);
        while (first + player + team < start + count && (player < players.Count || team < teams.Length))
        {
            var place = first + player + team;
            var isPlayer = team == teams.Length || player < players.Count && players[player].StatValue >= teams[team].StatValue;
            if (!isPlayer || player == 0 || players[player].StatValue < players[player - 1].StatValue) shared = place;
            var next = isPlayer ? players[player++] : teams[team++];
            if (place >= start) rows.Add(Row(next, shared));
        }
        return rows;
    }

    /// <summary>
    /// A copy of an entry, with its place. Requests share the entries, but not every player sees the same teams, so places can differ.
    /// </summary>
    private static LeaderboardEntry Row(LeaderboardEntry who, int place) => new()
    {
        PlayerId = who.PlayerId, DisplayName = who.DisplayName, AvatarUrl = who.AvatarUrl, StatValue = who.StatValue, Tags = who.Tags, Position = place,
        Membership = who.Membership, SanitiseName = who.SanitiseName, Cosmetics = IsComputer(who.PlayerId) ? CosmeticsOf(who.PlayerId) : who.Cosmetics,
    };

    // ---- computer teams ----

    /// <summary>The computer teams on a leaderboard, the best first.</summary>
    private LeaderboardEntry[] Teams(ISession session, string board, int version, string player) =>
        board == TournamentFunctions.Board ? [.. Masters(session, version, player).OrderByDescending(team => team.StatValue)] : Computer(board, version);

    private LeaderboardEntry[] Computer(string board, int version)
    {
        var now = server.Clock.UtcNow;
        var moment = (int)((now - Calendar.DayStart(0)).TotalMinutes / 5);
        if (!_computer.TryGetValue((board, version, moment), out var rows))
        {
            if (_computer.Count > 20) _computer.Clear();
            _computer[(board, version, moment)] = rows = [.. Make(board, version, now, Calendar.DayIndex(now)).OrderByDescending(team => team.StatValue)];
        }
        return rows;
    }

    /// <summary>
    /// The computer teams of a tournament as this player sees them: their points
    /// in races against him count, not what they would have scored by themselves.
    /// </summary>
    private IEnumerable<LeaderboardEntry> Masters(ISession session, int tournament, string player)
    {
        var now = server.Clock.UtcNow;
        var met = PlayerRecord.Find(session, player, now) is { } record ? TournamentFunctions.Met(record) : [];
        return Enumerable.Range(0, TournamentTeams.Count).Select(team =>
        {
            var entry = Entry(ComputerTeams.TournamentGroup, team, TournamentTeams.Points(team, tournament, now, met));
            entry.Tags = [TournamentFunctions.TagOf(now, TournamentTeams.RacedToday(team, tournament, now, met))];
            return entry;
        });
    }

    private IEnumerable<LeaderboardEntry> Make(string board, int version, DateTime now, int day) => board switch
    {
        EventFunctions.Board => Event(version, now),
        "PrizeMoney" => TopPrizes.Keys.SelectMany(league => League(league, version, now)),
        "HoFPoints" => Enumerable.Range(0, FamousTeams)
            .Select(i => Entry(FamousGroup, i, HallOfFameScore(i) + day % 7 * (i % 5))),
        _ when board.StartsWith("PrizeMoney") && Enum.TryParse<LeaderboardTier>(board["PrizeMoney".Length..],
            out var tier) && TopPrizes.ContainsKey(tier) => League(tier, version, now),
        _ => [],
    };

    /// <summary>The computer teams on an event's leaderboard, each with up to 12 races. For an event without a first day, there are none.</summary>
    private IEnumerable<LeaderboardEntry> Event(int number, DateTime now)
    {
        var (eventData, first) = (server.TitleData.Event(now), Calendar.DayStart(EventClock.FirstDayOf(number)));
        if (number < FirstDay || first > now) yield break;
        // The leaderboard may belong to another event than the current one. If an authored event was replaced by a published
        // one, its computer teams go on scoring as if it still ran. A published event that was withdrawn counts as over.
        if (EventClock.NumberOf(eventData) != number) eventData = EventClock.Turn(server.Content.Events.EventsData, first);
        var gone = EventClock.NumberOf(eventData) != number ? 1 : Math.Clamp((now - first).TotalDays / eventData.data.durationDays, 0, 1);
        for (var i = 0; i < EventTeams; i++)
        {
            var random = new Dice("event", number, i);
            var races = random.Between(3, 12);
            var each = 44 - 34.0 * i / EventTeams;
            // Each team races at different hours.
            var raced = Math.Min(races, (int)(races * gone + random.Next()));
            yield return Entry(EventGroup, i, (int)(each * raced));
        }
    }

    private static IEnumerable<LeaderboardEntry> League(LeaderboardTier league, int week, DateTime now)
    {
        var gone = Math.Clamp((now - Calendar.BoardStart(week)).TotalDays, 0, 7);
        var today = Math.Min((int)gone, 6);
        // The order of the teams changes every week.
        var form = Enumerable.Range(0, LeagueTeams).ToArray();
        new Dice("form", league, week).Shuffle(form);
        for (var i = 0; i < LeagueTeams; i++)
        {
            // Each team has its own rhythm: some race on Mondays, some at the weekend.
            var rhythm = new Dice("rhythm", league, i, week);
            var days = Enumerable.Range(0, 7).Select(_ => 0.2 + rhythm.Next()).ToArray();
            var final = TopPrizes[league] * Math.Pow(1 - form[i] / (double)LeagueTeams, 2);
            // Each computer team wins its daily prize money race by race, at different hours.
            var races = rhythm.Between(3, 8);
            var raced = gone >= 7 ? 1 : Math.Min(1, Math.Floor((gone - today) * races + rhythm.Next()) / races);
            yield return Entry(league.ToString(), i, (int)(final * (days.Take(today).Sum() + days[today] * raced) / days.Sum()));
        }
    }

    public static IEnumerable<string> EventNames => Enumerable.Range(0, EventTeams).Select(static team => BoardTeams.Name(EventGroup, team));

    private static LeaderboardEntry Entry(string group, int i, int value) =>
        new() { PlayerId = $"team-{group}-{i}", DisplayName = BoardTeams.Name(group, i), StatValue = value };

    // ---- other players ----

    private static bool IsComputer(string id) => id.StartsWith("team-") || id.StartsWith("rival-");

    /// <summary>The group of a computer team and its number there, read from its ID; null if the ID has another form.</summary>
    private static (string Group, int Team)? PlaceOf(string id) =>
        id.Split('-') is [_, var group, var number] && int.TryParse(number, out var team) ? (group, team) : null;

    private PlayerRecord Other(ISession session, string id) => server.Find(session, id);

    /// <summary>The data that every player may see of another one: the liveries of his cars and the logo, banner and motto of his team.</summary>
    public Dictionary<string, string> PublicData(ISession session, string id)
    {
        if (IsComputer(id))
            return new()
            {
                ["LiveryID"] = $"{Paint(id)}",
                ["CosmeticSelection"] = VLTShared.Json.Write(CosmeticsOf(id))
            };
        return Other(session, id).PublicData().Where(entry => entry.Key is "LiveryID" or "EventLiveryID" or "CosmeticSelection")
            .ToDictionary();
    }

    /// <summary>The livery of a computer team: one that players can buy in the shop, too.</summary>
    private int Paint(string id) => new Dice("paint", id).Pick(server.Content.Vehicles.liveryData.FindAll(livery => livery.InStore)).ID;

    private static Dictionary<string, string> CosmeticsOf(string id)
    {
        var taste = new Dice("dress", id);
        return new()
        {
            ["logo"] = $"{taste.Between(1, 48)}", ["logobackground"] = $"{taste.Between(0, 15)}",
            ["banner"] = $"{taste.Between(1, 60)}", ["motto"] = $"{taste.Between(1, 22)}"
        };
    }

    public PlayerProfile Profile(ISession session, string id)
    {
        if (!IsComputer(id)) return GameServer.Profile(Other(session, id), own: false);
        var name = ComputerTeams.NameOf(id) ?? (PlaceOf(id) is var (group, team) ? Entry(group, team, 0).DisplayName : id);
        return new() { PlayerId = id, DisplayName = name };
    }

    private static int HallOfFameScore(int team) => (int)(12000 * Math.Pow(1 - team / (double)FamousTeams, 2));

    /// <summary>
    /// The lowest tier that a computer team can be in, because nobody in the
    /// first tiers is in the hall of fame or in one of the better leagues.
    /// </summary>
    private static int LowestTier(string group, int team) => Math.Min(6, group == FamousGroup ? HallOfFameScore(team) / 600 : 2 * (int)TopPrizes.Keys.FirstOrDefault(league => $"{league}" == group));

    public LeaderboardPlayerInfo Info(ServerCall call, string id)
    {
        if (IsComputer(id))
        {
            var life = new Dice("life", id);
            var (group, team) = PlaceOf(id) ?? ("", 0);
            var tournament = group == ComputerTeams.TournamentGroup && team is >= 0 and < TournamentTeams.Count ? team : -1;
            var races = life.Between(80, 900);
            var drivers = call.Content.Cards.Drivers;
            return new()
            {
                PlayfabID = id, Races = races, Wins = races / life.Between(8, 20), Podiums = races / life.Between(3, 6),
                TotalPlacements = races * life.Between(4, 9),
                // The ten best computer teams of a tournament have won earlier tournaments.
                TournamentsWon = tournament is >= 0 and < 10 ? life.Between(1, 5) : 0,
                TournamentPts = tournament < 0 ? [] : [.. Enumerable.Range(0, TournamentClock.RaceDays).Select(day => new LeaderboardPlayerInfo.TournamentDay
                {
                    Day = day, Val = TournamentTeams.PointsOfDay(tournament, TournamentClock.At(call.Now).ID, day, call.Now, TournamentFunctions.Met(call.Player)),
                })],
                Tier = life.Between(tournament < 0 ? LowestTier(group, team) : call.Number("TournamentUnlockTier"), 6), LiveryID = Paint(id), Cosmetics = CosmeticsOf(id),
                Driver1 = life.Pick(drivers).ID, Driver2 = life.Pick(drivers).ID,
            };
        }
        var player = id == call.Player.Id ? call.Player : call.Find(id);
        var deck = player.Deck;
        return new()
        {
            PlayfabID = id, Wins = player.Statistics["Wins"], Races = player.Statistics["Races"],
            Podiums = player.Statistics["Podiums"],
            TotalPlacements = player.Statistics["TotalPlacements"], TournamentsWon = player.Statistics["TournamentsWon"],
            TournamentsBestPlacement = player.Statistics["TournamentsBestPlacement"],
            Tier = player.CareerProgress.Series,
            LiveryID = player.GetNumber("LiveryID", LiveryPropertiesEntry.DefaultLivery),
            Cosmetics = player.Looks,
            Driver1 = deck.Drivers[0].ItemId, Driver2 = deck.Drivers[1].ItemId,
            TournamentPts = [.. TournamentFunctions.ResultsIn(player, TournamentClock.At(call.Now).ID)
                .Select(day => new LeaderboardPlayerInfo.TournamentDay
            {
                Day = int.Parse(day.Key), Val = day.Value.Sum(race => race.points ?? 0),
            })],
            VIPStatus = player.Membership,
        };
    }
}
