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

    /// <summary>So many strategies players of the top tier may ban for a week.</summary>
    public const int MostPicks = 8;

    /// <param name="player">He is told whether he may still choose a ban.</param>
    public static GMAData Schedule(GameServer server, ISession session, DateTime now, string player)
    {
        var week = Calendar.WeekIndex(now);
        return new()
        {
            // Next week's ban is still voted on: a game that runs over the turn finds no running one and asks again.
            PublicBanEvents = [Public(server, session, week)],
            // Next week's picks are made under next week's entry, in which games see the last one.
            T7BanEvents = [EndGame(server, session, week), EndGame(server, session, week + 1, player)],
        };
    }

    private static PublicBanEvent Public(GameServer server, ISession session, int week)
    {
        var ban = new PublicBanEvent
        {
            BanEndTime = Calendar.Milliseconds(Calendar.WeekStart(week + 1)),
            BanVoteOpenTime = Calendar.Milliseconds(Calendar.WeekStart(week).AddDays(1)),
            StatVersion = week, WeekIndex = week % Ballots(server, week).Length,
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

    private static GMAVoteOptionData[] Ballots(GameServer server, int week) => server.TitleData.ListAt<GMAVoteOptionData>(TitleData.Ballots, week);

    /// <summary>What is voted on in a week.</summary>
    public static GMAVoteOptionData Ballot(GameServer server, int week)
    {
        var ballots = Ballots(server, week);
        return ballots[week % ballots.Length];
    }

    /// <summary>How the computer teams' followers vote in a week.</summary>
    public static (int A, int B) Votes(int week)
    {
        var a = (int)Math.Round(ComputerVotes * (0.35 + 0.3 * new Dice("vote", week).Next()));
        return (a, ComputerVotes - a);
    }

    private static T7BanEvent EndGame(GameServer server, ISession session, int week, string? player = null)
    {
        // Nobody wastes a pick on what the public vote may ban anyhow.
        var voted = Ballot(server, week - 1).StratIds;
        var strategies = server.Content.Cards.Strategies.Where(card => !card.Removed && !voted.Contains(card.ID)).ToList();
        new Dice("picks", week).Shuffle(strategies);
        var picks = Picks(session, week);
        // Whoever builds engines of his own has a say. An empty place invites him to it, or says that there are enough.
        var isAsked = player != null && !picks.Exists(pick => pick.PlayerId == player)
            && session.Query("SELECT 1 FROM data WHERE player = $1 AND key = 'CustomEngine'", _ => true, player).Count > 0;
        if (isAsked) picks.Add(new() { PlayerId = player! });
        return new()
        {
            BanEndTime = Calendar.Milliseconds(Calendar.WeekStart(week + 1)), BanVoteOpenTime = Calendar.Milliseconds(Calendar.WeekStart(week).AddDays(1)),
            BannedT7Strats = [.. strategies.Take(2).Select((card, pick) => new GmaBannedT7Strat { BannedStratId = card.ID, PlayerId = ComputerTeams.Id(64, pick + 1) }), .. picks],
            LimitHit = isAsked && picks.Count > MostPicks,
        };
    }

    /// <summary>What players have had banned for a week. It holds, whoever else comes into the top tier.</summary>
    public static List<GmaBannedT7Strat> Picks(ISession session, int week) => session.Query("""
        SELECT made.player, picks.value FROM statistics made JOIN data picks ON picks.player = made.player AND picks.key = 'GMAData'
        WHERE made.name = $1 AND made.version = $2 ORDER BY made.player
        """, row => new GmaBannedT7Strat
        {
            PlayerId = row.GetString(0),
            BannedStratId = VLTShared.Json.Read<GMAPlayerData>(row.GetString(1)).PickFor(Calendar.Milliseconds(Calendar.WeekStart(week + 1)))
        }, PlayerStatistics.Bans, week).FindAll(static pick => pick.BannedStratId != "");

    /// <summary>In older careers only the team's own record tells what it has had banned.</summary>
    public static void NotePicks(ServerCall call)
    {
        foreach (var week in (int[])[call.Week, call.Week + 1])
            if (call.Player.Get<GMAPlayerData>("GMAData").PickFor(Calendar.Milliseconds(Calendar.WeekStart(week + 1))) != "") call.Player.Statistics.Set(PlayerStatistics.Bans, 1, week);
    }

    /// <summary>The strategies that a series may not use now.</summary>
    public static HashSet<string> Banned(ServerCall call, int series)
    {
        var banned = new HashSet<string>();
        if (series >= 1) banned.Add(Public(call.Server, call.Session, call.Week).BannedPublicStratId);
        if (series >= 6) banned.UnionWith(EndGame(call.Server, call.Session, call.Week).BannedT7Strats.Select(pick => pick.BannedStratId));
        return banned;
    }
}
