using Career;

namespace Backend;

/// <summary>
/// The body that bans a strategy each week by public vote. The computer teams' votes and picks follow from the week, so the
/// schedule can be told for any time without having been kept.
/// </summary>
public static class GoverningBody
{
    private const int ComputerVotes = 200, Followers = 30;

    public static GMAData Schedule(TitleData title, CareerContent content, DateTime now)
    {
        var week = Calendar.WeekIndex(now);
        var options = title.Authored<GMAVoteOptionData[]>("GMAVotesList");
        return new()
        {
            // The current and the next two weeks, so that a game that runs over the turn finds its way.
            PublicBanEvents = [.. Enumerable.Range(week, 3).Select(w => Public(w, w == week, options))],
            T7BanEvents = [.. Enumerable.Range(week, 3).Select(w => EndGame(w, w == week, content))],
        };
    }

    private static PublicBanEvent Public(int week, bool decided, GMAVoteOptionData[] options)
    {
        var ban = new PublicBanEvent
        {
            BanEndTime = Calendar.Milliseconds(Calendar.WeekStart(week + 1)),
            BanVoteOpenTime = Calendar.Milliseconds(Calendar.WeekStart(week).AddDays(1)),
            StatVersion = week, WeekIndex = week % options.Length,
        };
        if (!decided) return ban;

        // What holds this week was voted on last week.
        var votes = Votes(week - 1);
        var winner = votes.A >= votes.B ? 0 : 1;
        ban.BannedPublicStratId = options[(week - 1) % options.Length].StratIds[winner];
        ban.BannedPublicStratOptionIndex = winner;
        ban.BannedPublicStratPerc = (int)Math.Round(100.0 * Math.Max(votes.A, votes.B) / (votes.A + votes.B));
        return ban;
    }

    /// <summary>How the computer teams' followers vote in a week.</summary>
    public static (int A, int B) Votes(int week)
    {
        var a = (int)Math.Round(ComputerVotes * (0.35 + 0.3 * new Dice("vote", week).Next()));
        return (a, ComputerVotes - a);
    }

    /// <summary>What one player's vote brings with it.</summary>
    public static int VoteWeight => Followers;

    private static T7BanEvent EndGame(int week, bool decided, CareerContent content)
    {
        var luck = new Dice("picks", week);
        var strategies = content.Cards.Strategies.Where(card => !card.Removed).ToList();
        return new()
        {
            BanEndTime = Calendar.Milliseconds(Calendar.WeekStart(week + 1)),
            BanVoteOpenTime = Calendar.Milliseconds(Calendar.WeekStart(week).AddDays(1)),
            BannedT7Strats = decided
                ? [.. Enumerable.Range(1, 2).Select(pick => new GmaBannedT7Strat { BannedStratId = luck.Pick(strategies).ID,
                    PlayerId = ComputerTeams.Id(64, pick) })]
                : [],
        };
    }

    /// <summary>The strategies that a series may not use now.</summary>
    public static HashSet<string> Banned(ServerCall call, int series)
    {
        var schedule = Schedule(call.Server.TitleData, call.Content, call.Now);
        var banned = new HashSet<string>();
        if (series >= 1) banned.Add(schedule.PublicBanEvents[0].BannedPublicStratId);
        if (series >= 6) banned.UnionWith(schedule.T7BanEvents[0].BannedT7Strats.Select(pick => pick.BannedStratId));
        return banned;
    }
}
