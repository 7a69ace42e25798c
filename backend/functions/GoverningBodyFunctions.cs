using Career;

namespace Backend;

/// <summary>
/// The server functions for the governing body: public votes, and the strategies that players of the top tier ban.
/// </summary>
public sealed class GoverningBodyFunctions(ServerFunctionCall call) : IGoverningBodyFunctions
{
    public void GMA_CAST_PUBLIC_VOTE(RequestCastPublicVote request)
    {
        if (request.ChoiceIndex is not (0 or 1)) throw new RefusedException("Choose one of the two options.");
        if (call.Now < DayAndWeekCalculator.GetWeekStart(call.Week).AddDays(1))
            throw new RefusedException("Voting hasn't opened yet.");
        if (call.Player.Statistics[PlayerStatistics.StrategyBanVotesForOptionA]
            + call.Player.Statistics[PlayerStatistics.StrategyBanVotesForOptionB] > 0)
            return;
        var option = request.ChoiceIndex == 0
            ? PlayerStatistics.StrategyBanVotesForOptionA
            : PlayerStatistics.StrategyBanVotesForOptionB;
        call.Player.Statistics.Set(option, 1);
        call.Session.Execute(
            "INSERT INTO tallies VALUES ($1, $2, 1) ON CONFLICT (name, version) DO UPDATE SET value = tallies.value + 1",
            option, call.Week);
    }

    /// <summary>
    /// Bans a strategy for next week. If no more can be banned, the game tells the player so, and then
    /// makes this call without a strategy. This stores that he has read the message.
    /// </summary>
    public void GMA_SUBMIT_BANNED_STRAT(RequestSetBannedStrat request)
    {
        if (request.StratId is { } id)
        {
            if (call.Content.Strategy(id) == null) throw new RefusedException("There is no such strategy.");
            if (call.Player.OwnEngine == null) throw new RefusedException("Only the top tier bans strategies.");
            var strategiesBannedByPlayers =
                WeeklyStrategyBans.GetStrategiesBannedByPlayers(call.Session, call.Week + 1);
            if (strategiesBannedByPlayers.Count >= WeeklyStrategyBans.MaxStrategiesBannedByPlayers
                && !strategiesBannedByPlayers.Exists(bannedStrategy => bannedStrategy.PlayerId == call.Player.Id))
                throw new RefusedException("No more strategies can be banned for next week.");
            call.Player.Statistics.Set(PlayerStatistics.StrategiesBannedByPlayer, 1, call.Week + 1);
        }
        var record = call.Player.Get(PlayerDataKeys.GMA_DATA);
        var end = WeeklyStrategyBans.GetBanEndTime(call.Week + 1);
        if (end != record.LastSubmittedT7BanEnd)
        {
            record.EarlierT7BanEnd = record.LastSubmittedT7BanEnd;
            record.EarlierT7Strat = record.LastSubmittedT7Strat;
        }
        record.LastSubmittedT7BanEnd = end;
        record.LastSubmittedT7Strat = request.StratId ?? "";
    }

    public void GMA_MARK_BAN_TYPE_OBSERVED(RequestSetBanTypeObserved request)
    {
        var record = call.Player.Get(PlayerDataKeys.GMA_DATA);
        if (request.IsPublicBan)
            record.LastObservedPublicBanEnd = request.ObservedbanEndTime;
        else
            record.LastObservedT7BanEnd = request.ObservedbanEndTime;
    }

    /// <summary>
    /// Does nothing, because the schedule follows the server's clock. Tests that need another week change the clock.
    /// </summary>
    public void GMA_TICK()
    {
        if (!call.Server.Development) throw new RefusedException("This only works on a test server.");
    }

    public void GMA_VALIDATE_T7() => GMA_TICK();
}
