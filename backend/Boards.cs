using System.Collections.Concurrent;
using Career;

namespace Backend;

/// <summary>
/// Boards of players and computer teams. What a computer team has scored follows from its name and the date, so boards are
/// full from the first day and nothing of it is stored.
/// </summary>
public sealed class Boards(GameServer server)
{
    /// <summary>An event is numbered by its first day, or else by itself.</summary>
    private const int FirstDay = 1000;

    private const int LeagueTeams = 60, FamousTeams = 100, EventTeams = 80;

    /// <summary>What the best team of a league wins in a week.</summary>
    private static readonly Dictionary<LeaderboardTier, int> Purses = new()
    {
        [LeaderboardTier.Bronze] = 25000, [LeaderboardTier.Silver] = 90000, [LeaderboardTier.Gold] = 250000,
        [LeaderboardTier.Platinum] = 600000,
    };

    private readonly ConcurrentDictionary<(string, int, int), LeaderboardEntry[]> _computer = [];

    // ---- reading ----

    public LeaderboardReply Top(ISession session, GetLeaderboardRequest request, string player)
    {
        var version = Version(request.StatisticName, request.Version);
        var rows = Board(session, request.StatisticName, version, request.FriendsOnly, player);
        return Reply(request.StatisticName, version,
            rows.Skip(Math.Max(0, request.StartPosition)).Take(Math.Clamp(request.MaxResultsCount, 1, 100)));
    }

    public LeaderboardReply Around(ISession session, GetLeaderboardAroundPlayerRequest request, string player)
    {
        var version = Version(request.StatisticName, request.Version);
        var id = request.PlayerId ?? player;
        if (id == BoardConventions.CountId)
            return Reply(request.StatisticName, version,
                [new() { PlayerId = id, Position = Count(session, request.StatisticName, version) }]);

        var rows = Board(session, request.StatisticName, version, request.FriendsOnly, player);
        var at = Array.FindIndex(rows, row => row.PlayerId == id);
        if (at < 0)
        {
            // Who hasn't scored yet stands behind all who have.
            var own = PlayerRecord.Find(session, id, server.Clock.UtcNow);
            return Reply(request.StatisticName, version,
                [new() { PlayerId = id, DisplayName = own?.Name ?? "", Position = rows.Length }]);
        }
        var count = Math.Clamp(request.MaxResultsCount, 1, 100);
        return Reply(request.StatisticName, version,
            rows.Skip(Math.Clamp(at - count / 2, 0, Math.Max(0, rows.Length - count))).Take(count));
    }

    private int Version(string board, int? asked) => asked ?? (board == EventRaces.Board ? Math.Max(0, EventClock.NumberOf(server.TitleData.Event(server.Clock.UtcNow))) : PlayerStatistics.VersionOf(board, server.Clock.UtcNow));

    private LeaderboardReply Reply(string board, int version, IEnumerable<LeaderboardEntry> rows) => new()
    {
        Leaderboard = [.. rows.Select(row =>
        {
            if (IsComputer(row.PlayerId)) row.Cosmetics = Dress(row.PlayerId);
            return row;
        })], Version = version, NextReset = board.StartsWith("PrizeMoney")
            ? Calendar.BoardStart(version + 1) : null,
    };

    /// <summary>How many stand on a board; for the governing body's boards, how many votes were cast.</summary>
    private int Count(ISession session, string board, int version)
    {
        if (!board.StartsWith("GMAOption")) return Board(session, board, version, false, "").Length;
        var (a, b) = GoverningBody.Votes(version);
        // The computer teams' followers vote evenly through the week.
        var gone = Math.Clamp((server.Clock.UtcNow - Calendar.WeekStart(version).AddDays(1)) / TimeSpan.FromDays(6), 0, 1);
        return (int)((board == "GMAOptionA" ? a : b) * gone) + GoverningBody.Followers * CountVotes(session, board, version);
    }

    /// <summary>The votes are summed up as they are cast: there may be more of them than anybody wants to read.</summary>
    public static int CountVotes(ISession session, string option, int week) => session.Query(
        "SELECT value FROM tallies WHERE name = $1 AND version = $2", row => row.GetInt32(0), option, week).FirstOrDefault();

    public int Position(ISession session, string board, int version, string player, out int count)
    {
        var rows = Board(session, board, version, false, player);
        count = rows.Length;
        var at = Array.FindIndex(rows, row => row.PlayerId == player);
        return at < 0 ? count : at;
    }

    /// <returns>Counted from 0; -1 for who has no friends on the board.</returns>
    public int PlaceAmongFriends(ISession session, string board, int version, string player)
    {
        var rows = Board(session, board, version, friendsOnly: true, player);
        return rows.Length > 1 ? Array.FindIndex(rows, row => row.PlayerId == player) : -1;
    }

    private LeaderboardEntry[] Board(ISession session, string board, int version, bool friendsOnly, string player)
    {
        var players = Players(session, board, version);
        if (friendsOnly)
        {
            var friends = PlayerRecord.Find(session, player, server.Clock.UtcNow) is { } own ? MatchDesk.FriendsOf(own).ConvertAll(known => known.Id) : [];
            players.RemoveAll(row => row.PlayerId != player && !friends.Contains(row.PlayerId));
        }
        var rows = (friendsOnly ? players : players.Concat(board == Tournament.Board ? Masters(session, version, player) : Computer(board, version)))
            .OrderByDescending(row => row.StatValue).ToArray();
        for (var i = 0; i < rows.Length; i++) rows[i].Position = i;
        return rows;
    }

    private List<LeaderboardEntry> Players(ISession session, string board, int version) => session.Query(
        "SELECT s.player, p.name, p.avatar, s.value, p.tags, looks.value FROM statistics s JOIN players p ON p.id = s.player LEFT JOIN data looks ON looks.player = s.player AND looks.key = 'CosmeticSelection' WHERE s.name = $1 AND s.version = $2 AND s.value > 0 ORDER BY s.value DESC LIMIT 1000",
        row => new LeaderboardEntry { PlayerId = row.GetString(0), DisplayName = row.GetString(1),
            AvatarUrl = row.GetString(2), StatValue = row.GetInt32(3), SanitiseName = row.GetString(4).Contains("SANITISE_NAME"),
            Membership = MembershipTags.Read(VLTShared.Json.Read<List<string>>(row.GetString(4)), Calendar.Milliseconds(server.Clock.UtcNow)),
            Cosmetics = row.IsDBNull(5) ? [] : VLTShared.Json.Read<Dictionary<string, string>>(row.GetString(5)) },
        board, version);

    // ---- computer teams ----

    private LeaderboardEntry[] Computer(string board, int version)
    {
        var now = server.Clock.UtcNow;
        var moment = (int)((now - Calendar.DayStart(0)).TotalMinutes / 5);
        if (!_computer.TryGetValue((board, version, moment), out var rows))
        {
            if (_computer.Count > 20) _computer.Clear();
            _computer[(board, version, moment)] = rows = [.. Make(board, version, now, Calendar.DayIndex(now))];
        }
        return rows;
    }

    /// <summary>A player's own races decide what those have whom he met there.</summary>
    private IEnumerable<LeaderboardEntry> Masters(ISession session, int tournament, string player)
    {
        var now = server.Clock.UtcNow;
        var met = PlayerRecord.Find(session, player, now) is { } record ? Tournament.Met(record) : [];
        return Enumerable.Range(0, TournamentTeams.Count).Select(team =>
        {
            var entry = Entry(ComputerTeams.TournamentGroup, team, TournamentTeams.Points(team, tournament, now, met));
            entry.Tags = [Tournament.TagOf(now, TournamentTeams.RacedToday(team, tournament, now, met))];
            return entry;
        });
    }

    private IEnumerable<LeaderboardEntry> Make(string board, int version, DateTime now, int day) => board switch
    {
        EventRaces.Board => Event(version, now),
        "PrizeMoney" => Purses.Keys.SelectMany(league => League(league, version, now)),
        "HoFPoints" => Enumerable.Range(0, FamousTeams)
            .Select(i => Entry("famous", i, (int)(12000 * Math.Pow(1 - i / (double)FamousTeams, 2)) + day % 7 * (i % 5))),
        _ when board.StartsWith("PrizeMoney") && Enum.TryParse<LeaderboardTier>(board["PrizeMoney".Length..],
            out var tier) => League(tier, version, now),
        _ => [],
    };

    /// <summary>Who races in an event, up to a dozen races in all. One that was published without a first day has players only.</summary>
    private IEnumerable<LeaderboardEntry> Event(int number, DateTime now)
    {
        var held = server.TitleData.Event(now);
        if (number < FirstDay || number > Calendar.DayIndex(now)) yield break;
        var gone = EventClock.NumberOf(held) != number ? 1 : Math.Clamp((now - Calendar.DayStart(number)).TotalDays / held.data.durationDays, 0, 1);
        for (var i = 0; i < EventTeams; i++)
        {
            var luck = new Dice("event", number, i);
            var races = luck.Between(3, 12);
            var each = 44 - 34.0 * i / EventTeams;
            // Each has hours of its own.
            var raced = Math.Min(races, (int)(races * gone + luck.Next()));
            yield return Entry("event", i, (int)(each * raced));
        }
    }

    private static IEnumerable<LeaderboardEntry> League(LeaderboardTier league, int week, DateTime now)
    {
        var gone = Math.Clamp((now - Calendar.BoardStart(week)).TotalDays, 0, 7);
        var today = Math.Min((int)gone, 6);
        // Nobody is the best every week.
        var form = Enumerable.Range(0, LeagueTeams).ToArray();
        new Dice("form", league, week).Shuffle(form);
        for (var i = 0; i < LeagueTeams; i++)
        {
            // Each team has its own rhythm: some race on Mondays, some at the weekend.
            var rhythm = new Dice("rhythm", league, i, week);
            var days = Enumerable.Range(0, 7).Select(_ => 0.2 + rhythm.Next()).ToArray();
            var final = Purses[league] * Math.Pow(1 - form[i] / (double)LeagueTeams, 2);
            // A day's prize money comes race by race, at hours of its own.
            var races = rhythm.Between(3, 8);
            var raced = gone >= 7 ? 1 : Math.Min(1, Math.Floor((gone - today) * races + rhythm.Next()) / races);
            yield return Entry(league.ToString(), i, (int)(final * (days.Take(today).Sum() + days[today] * raced) / days.Sum()));
        }
    }

    private static LeaderboardEntry Entry(string group, int i, int value) =>
        new() { PlayerId = $"team-{group}-{i}", DisplayName = BoardTeams.Name(group, i), StatValue = value };

    // ---- other people ----

    private static bool IsComputer(string id) => id.StartsWith("team-") || id.StartsWith("rival-");

    private PlayerRecord Other(ISession session, string id) => server.Find(session, id);

    /// <summary>What anybody may see of another player: how he dresses his cars and his card.</summary>
    public Dictionary<string, string> PublicData(ISession session, string id)
    {
        if (IsComputer(id))
            return new() { ["LiveryID"] = $"{Paint(id)}",
                ["CosmeticSelection"] = VLTShared.Json.Write(Dress(id)) };
        return Other(session, id).PublicData().Where(entry => entry.Key is "LiveryID" or "EventLiveryID" or "CosmeticSelection")
            .ToDictionary();
    }

    /// <summary>Like players, computer teams buy their cars and liveries in the shop.</summary>
    private int Paint(string id) => new Dice("paint", id).Pick(server.Content.Vehicles.liveryData.FindAll(livery => livery.InStore)).ID;

    private static Dictionary<string, string> Dress(string id)
    {
        var taste = new Dice("dress", id);
        return new() { ["logo"] = $"{taste.Between(1, 48)}", ["logobackground"] = $"{taste.Between(0, 15)}",
            ["banner"] = $"{taste.Between(1, 60)}", ["motto"] = $"{taste.Between(1, 22)}" };
    }

    public PlayerProfile Profile(ISession session, string id)
    {
        if (!IsComputer(id)) return GameServer.Profile(Other(session, id), own: false);
        var name = ComputerTeams.NameOf(id) is { } known ? known
            : id.Split('-') is [_, var group, var number] && int.TryParse(number, out var i)
                ? Entry(group, i, 0).DisplayName : id;
        return new() { PlayerId = id, DisplayName = name };
    }

    public LeaderboardPlayerInfo Info(ServerCall call, string id)
    {
        if (IsComputer(id))
        {
            var life = new Dice("life", id);
            var group = $"team-{ComputerTeams.TournamentGroup}-";
            var tournament = id.StartsWith(group) && int.TryParse(id.AsSpan(group.Length), out var number) && number is >= 0 and < TournamentTeams.Count ? number : -1;
            var races = life.Between(80, 900);
            var drivers = call.Content.Cards.Drivers;
            return new()
            {
                PlayfabID = id, Races = races, Wins = races / life.Between(8, 20), Podiums = races / life.Between(3, 6),
                TotalPlacements = races * life.Between(4, 9),
                // The best of a tournament's field have been there before.
                TournamentsWon = tournament is >= 0 and < 10 ? life.Between(1, 5) : 0,
                TournamentPts = tournament < 0 ? [] : [.. Enumerable.Range(0, TournamentClock.RaceDays).Select(day => new LeaderboardPlayerInfo.TournamentDay
                {
                    Day = day, Val = TournamentTeams.PointsOfDay(tournament, TournamentClock.At(call.Now).ID, day, call.Now, Tournament.Met(call.Player)),
                })],
                Tier = life.Between(0, 6), LiveryID = Paint(id), Cosmetics = Dress(id),
                Driver1 = life.Pick(drivers).ID, Driver2 = life.Pick(drivers).ID,
            };
        }
        var player = id == call.Player.Id ? call.Player : call.Find(id);
        var deck = player.Get<TeamSerialized>("Team");
        return new()
        {
            PlayfabID = id, Wins = player.Statistics["Wins"], Races = player.Statistics["Races"],
            Podiums = player.Statistics["Podiums"],
            TotalPlacements = player.Statistics["TotalPlacements"], TournamentsWon = player.Statistics["TournamentsWon"],
            TournamentsBestPlacement = player.Statistics["TournamentsBestPlacement"],
            Tier = player.Get<PlayerChampionshipData>("ChampionshipData").Series,
            LiveryID = player.GetNumber("LiveryID", LiveryPropertiesEntry.DefaultLivery),
            Cosmetics = player.Get<Dictionary<string, string>>("CosmeticSelection"),
            Driver1 = deck.Drivers[0].ItemId, Driver2 = deck.Drivers[1].ItemId,
            TournamentPts = [.. player.Get<TournamentPlayerData>("TournamentData").RacesResults
                .Select(day => new LeaderboardPlayerInfo.TournamentDay
            {
                Day = int.Parse(day.Key), Val = day.Value.Sum(race => race.points ?? 0),
            })],
            VIPStatus = player.Membership,
        };
    }
}
