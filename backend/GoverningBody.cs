using Career;

namespace Backend;

/// <summary>
/// The body that bans a strategy each week by public vote. The computer teams' votes and picks follow from the week, so the
/// schedule can be told for any time without having been kept.
/// </summary>
public static class GoverningBody
{
    private const int ComputerVotes = 200;

    /// <summary>What one player's vote brings with it.</summary>
    public const int Followers = 30;

    public static GMAData Schedule(GameServer server, ISession session, DateTime now)
    {
        var week = Calendar.WeekIndex(now);
        return new()
        {
            // Next week's ban is still voted on: a game that runs over the turn finds no running one and asks again.
            PublicBanEvents = [Public(server, session, week)],
            // Next week's picks are made under next week's entry, in which games see the last one.
            T7BanEvents = [.. Enumerable.Range(week, 2).Select(w => EndGame(server, session, w, w == week))],
        };
    }

    private static PublicBanEvent Public(GameServer server, ISession session, int week)
    {
        var ban = new PublicBanEvent
        {
            BanEndTime = Calendar.Milliseconds(Calendar.WeekStart(week + 1)),
            BanVoteOpenTime = Calendar.Milliseconds(Calendar.WeekStart(week).AddDays(1)),
            StatVersion = week, WeekIndex = week % Ballots(server).Length,
        };
        // What holds this week was voted on last week.
        var votes = Votes(week - 1);
        votes.A += Followers * Boards.CountVotes(session, PlayerStatistics.VoteForA, week - 1);
        votes.B += Followers * Boards.CountVotes(session, PlayerStatistics.VoteForB, week - 1);
        var winner = votes.A >= votes.B ? 0 : 1;
        ban.BannedPublicStratId = Ballot(server, week - 1).StratIds[winner];
        ban.BannedPublicStratOptionIndex = winner;
        ban.BannedPublicStratPerc = (int)Math.Round(100.0 * Math.Max(votes.A, votes.B) / (votes.A + votes.B));
        return ban;
    }

    private static GMAVoteOptionData[] Ballots(GameServer server) => server.TitleData.Authored<GMAVoteOptionData[]>("GMAVotesList");

    /// <summary>What is voted on in a week.</summary>
    private static GMAVoteOptionData Ballot(GameServer server, int week)
    {
        var ballots = Ballots(server);
        return ballots[week % ballots.Length];
    }

    /// <summary>How the computer teams' followers vote in a week.</summary>
    public static (int A, int B) Votes(int week)
    {
        var a = (int)Math.Round(ComputerVotes * (0.35 + 0.3 * new Dice("vote", week).Next()));
        return (a, ComputerVotes - a);
    }

    private static T7BanEvent EndGame(GameServer server, ISession session, int week, bool decided)
    {
        // Nobody wastes a pick on what the public vote may ban anyhow.
        var voted = Ballot(server, week - 1).StratIds;
        var strategies = server.Content.Cards.Strategies.Where(card => !card.Removed && !voted.Contains(card.ID)).ToList();
        new Dice("picks", week).Shuffle(strategies);
        var end = Calendar.Milliseconds(Calendar.WeekStart(week + 1));
        var picks = strategies.Take(2).Select((card, pick) => new GmaBannedT7Strat
        {
            BannedStratId = card.ID,
            PlayerId = ComputerTeams.Id(64, pick + 1)
        }).Concat(PlayersPicks(session, end));
        return new()
        {
            BanEndTime = end, BanVoteOpenTime = Calendar.Milliseconds(Calendar.WeekStart(week).AddDays(1)),
            // An empty place is an invitation to pick, but bans nothing once the week has come.
            BannedT7Strats = [.. picks.Where(pick => !decided || pick.BannedStratId != "")],
        };
    }

    /// <summary>Whoever builds engines of his own has a say. His pick is empty until he makes it.</summary>
    private static List<GmaBannedT7Strat> PlayersPicks(ISession session, long end) => session.Query("""
        SELECT engine.player, picks.value FROM data engine JOIN players ON players.id = engine.player LEFT JOIN data picks ON picks.player = engine.player AND picks.key = 'GMAData'
        WHERE engine.key = 'CustomEngine' ORDER BY engine.player LIMIT 8
        """, row =>
        {
            var record = row.IsDBNull(1) ? new() : VLTShared.Json.Read<GMAPlayerData>(row.GetString(1));
            return new GmaBannedT7Strat
            {
                PlayerId = row.GetString(0),
                BannedStratId = record.PickFor(end)
            };
        });

    /// <summary>The strategies that a series may not use now.</summary>
    public static HashSet<string> Banned(ServerCall call, int series)
    {
        var banned = new HashSet<string>();
        if (series >= 1) banned.Add(Public(call.Server, call.Session, call.Week).BannedPublicStratId);
        if (series >= 6) banned.UnionWith(EndGame(call.Server, call.Session, call.Week, true).BannedT7Strats.Select(pick => pick.BannedStratId));
        return banned;
    }
}
