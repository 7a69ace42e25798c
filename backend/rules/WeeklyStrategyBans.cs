using Career;

namespace Backend;

/// <summary>
/// The governing body, which bans a strategy each week by public vote. The votes
/// and bans of the computer teams depend only on the week, so they aren't stored.
/// </summary>
public static class WeeklyStrategyBans
{
    private const int ComputerVoteCount = 200;

    /// <summary>The number of votes that one player's vote counts as.</summary>
    public const int VotesPerPlayer = 30;

    /// <summary>How many strategies all players of the top tier together can ban for a week.</summary>
    public const int MaxStrategiesBannedByPlayers = 8;

    /// <param name="player">
    /// The player who asks. The schedule tells his game whether he may still ban a strategy.
    /// </param>
    public static GMAData GetStrategyBanSchedule(GameServer server, IDatabaseSession session, DateTime now,
        string player)
    {
        var week = DayAndWeekCalculator.WeekIndex(now);
        return new()
        {
            // Send only this week's ban, because players are still voting on next week's. A game
            // that is still open next week finds no current ban, and asks for the schedule again.
            PublicBanEvents = [GetPublicBan(server, session, week)],
            // The last entry is next week's: players choose their bans for it now.
            T7BanEvents = [GetTopTierBans(server, session, week), GetTopTierBans(server, session, week + 1, player)],
        };
    }

    /// <summary>When the bans of a week end, in milliseconds since 1970.</summary>
    public static long GetBanEndTime(int week) =>
        DayAndWeekCalculator.ToMilliseconds(DayAndWeekCalculator.GetWeekStart(week + 1));

    /// <summary>When players can begin to vote on the next week's ban: a day after the week's start.</summary>
    private static DateTime GetVoteOpenTime(int week) => DayAndWeekCalculator.GetWeekStart(week).AddDays(1);

    private static PublicBanEvent GetPublicBan(GameServer server, IDatabaseSession session, int week)
    {
        var strategyBan = new PublicBanEvent
        {
            BanEndTime = GetBanEndTime(week),
            BanVoteOpenTime = DayAndWeekCalculator.ToMilliseconds(GetVoteOpenTime(week)),
            StatVersion = week, WeekIndex = week % GetVoteOptionSets(server, week).Length,
        };
        // This week's ban is the result of last week's vote.
        var now = server.Clock.UtcNow;
        var a = CountVotes(session, PlayerStatistics.StrategyBanVotesForOptionA, week - 1, now);
        var b = CountVotes(session, PlayerStatistics.StrategyBanVotesForOptionB, week - 1, now);
        var winner = a >= b ? 0 : 1;
        strategyBan.BannedPublicStratId = GetVoteOptions(server, week - 1).StratIds[winner];
        strategyBan.BannedPublicStratOptionIndex = winner;
        strategyBan.BannedPublicStratPerc = (int)Math.Round(100.0 * Math.Max(a, b) / (a + b));
        return strategyBan;
    }

    private static GMAVoteOptionData[] GetVoteOptionSets(GameServer server, int week) =>
        server.TitleData.GetConfigForPeriod<GMAVoteOptionData>(TitleData.StrategyBanVoteOptionsKey, week);

    /// <summary>The two strategies between which the players vote in a week.</summary>
    public static GMAVoteOptionData GetVoteOptions(GameServer server, int week)
    {
        var voteOptionSets = GetVoteOptionSets(server, week);
        return voteOptionSets[week % voteOptionSets.Length];
    }

    /// <summary>
    /// How many votes an option has got in a week until now. The votes
    /// of the computer teams' fans are spread evenly over the week.
    /// </summary>
    public static int CountVotes(IDatabaseSession session, string option, int week, DateTime now)
    {
        var (a, b) = GetComputerVotes(week);
        var elapsedShare = Math.Clamp((now - GetVoteOpenTime(week)) / TimeSpan.FromDays(6), 0, 1);
        // The players' votes are added up as they are cast, because there may be too many to count each time.
        var playerVoteCount = session.Query("SELECT value FROM tallies WHERE name = $1 AND version = $2",
            row => row.GetInt32(0), option, week).FirstOrDefault();
        return (int)((option == PlayerStatistics.StrategyBanVotesForOptionA ? a : b) * elapsedShare)
            + VotesPerPlayer * playerVoteCount;
    }

    /// <summary>How many fans of the computer teams vote for each of the two strategies in a week.</summary>
    public static (int A, int B) GetComputerVotes(int week)
    {
        var a = (int)Math.Round(ComputerVoteCount * (0.35 + 0.3 * new Dice("vote", week).Next()));
        return (a, ComputerVoteCount - a);
    }

    private static T7BanEvent GetTopTierBans(GameServer server, IDatabaseSession session, int week,
        string? player = null)
    {
        // Computer teams don't ban strategies that the public vote may ban anyway.
        var votableStrategyIds = GetVoteOptions(server, week - 1).StratIds;
        var strategies = server.Content.Cards.Strategies
            .Where(card => !card.Removed && !votableStrategyIds.Contains(card.ID)).ToList();
        new Dice("picks", week).Shuffle(strategies);
        var strategiesBannedByPlayers = GetStrategiesBannedByPlayers(session, week);
        // Players who build their own engine may ban a strategy, too. If this player hasn't
        // banned one yet, add an entry with his ID but without a strategy. His game then lets
        // him choose a strategy or, if LimitHit is set, tells him that no more can be banned.
        var canStillBan = player != null
            && !strategiesBannedByPlayers.Exists(bannedStrategy => bannedStrategy.PlayerId == player)
            && session.Query("SELECT 1 FROM data WHERE player = $1 AND key = 'CustomEngine'", _ => true, player).Count
            > 0;
        if (canStillBan) strategiesBannedByPlayers.Add(new() { PlayerId = player! });
        return new()
        {
            BanEndTime = GetBanEndTime(week),
            BanVoteOpenTime = DayAndWeekCalculator.ToMilliseconds(GetVoteOpenTime(week)),
            BannedT7Strats =
            [
                .. strategies.Take(2)
                    .Select((card, index) => new GmaBannedT7Strat
                        { BannedStratId = card.ID, PlayerId = ComputerTeams.Id(64, index + 1) }),
                .. strategiesBannedByPlayers
            ],
            LimitHit = canStillBan && strategiesBannedByPlayers.Count > MaxStrategiesBannedByPlayers,
        };
    }

    /// <summary>
    /// The strategies that players of the top tier have banned for a week. The computer teams' bans aren't included.
    /// </summary>
    public static List<GmaBannedT7Strat> GetStrategiesBannedByPlayers(IDatabaseSession session, int week) => session
        .Query("""
        SELECT made.player, picks.value FROM statistics made JOIN data picks ON picks.player = made.player AND picks.key = 'GMAData'
        WHERE made.name = $1 AND made.version = $2 ORDER BY made.player
        """, row => new GmaBannedT7Strat
        {
            PlayerId = row.GetString(0),
            BannedStratId = VLTShared.Json.Read<GMAPlayerData>(row.GetString(1))
                .FindBannedStrategyByEndTime(GetBanEndTime(week))
        }, PlayerStatistics.StrategiesBannedByPlayer, week)
        .FindAll(static bannedStrategy => bannedStrategy.BannedStratId != "");

    /// <summary>
    /// Records in the player's statistics whether he has banned a strategy for this week or the next.
    /// <see cref="GetStrategiesBannedByPlayers"/> needs these entries, which careers from older versions lack.
    /// </summary>
    public static void RecordStrategiesBannedByPlayer(ServerFunctionCall call)
    {
        foreach (var week in (int[])[call.Week, call.Week + 1])
            if (call.Player.Get(PlayerDataKeys.GMA_DATA).FindBannedStrategyByEndTime(GetBanEndTime(week)) != "")
                call.Player.Statistics.Set(PlayerStatistics.StrategiesBannedByPlayer, 1, week);
    }

    /// <summary>The strategies that teams in this series may not use this week.</summary>
    public static HashSet<string> GetBannedStrategies(ServerFunctionCall call, int series)
    {
        var bannedStrategies = new HashSet<string>();
        if (series >= 1) bannedStrategies.Add(GetPublicBan(call.Server, call.Session, call.Week).BannedPublicStratId);
        if (call.Content.Series(series) is { EndGame: true })
            bannedStrategies.UnionWith(GetTopTierBans(call.Server, call.Session, call.Week).BannedT7Strats
                .Select(bannedStrategy => bannedStrategy.BannedStratId));
        return bannedStrategies;
    }
}
