using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// Ends a player's race: either with an outcome, which is stored until he looks at it, or because he gives up.
/// </summary>
public static class RaceEnding
{
    /// <summary>The outcome of a race for one team.</summary>
    public static RaceOutcome CreateOutcome(PlayfabPlayerResults.TeamResults own,
        PlayfabPlayerResults.TeamResults[] results)
    {
        var rival = Array.Find(results, team => team.ID == own.R && team != own);
        return new()
        {
            D1Pos = own.D1Pos, D2Pos = own.D2Pos, FastestLap = own.FL > 0, Pole = Math.Min(own.Q1, own.Q2) == 1,
            Pits = Math.Clamp((int)own.Pits, 0, 40),
            RivalBeaten = rival == null ? null : Math.Min(own.D1Pos, own.D2Pos) < Math.Min(rival.D1Pos, rival.D2Pos),
        };
    }

    public static void DeleteRaceTicketAndFeeRecord(ServerFunctionCall call)
    {
        call.Player.Remove(PrivateDataKeys.RaceTicket);
        call.Player.Remove(PrivateDataKeys.EntryFee);
    }

    /// <summary>Stores a race's outcome, to be settled when the player looks at it.</summary>
    public static void StoreOutcome(ServerFunctionCall call, RaceEntryTicket ticket, RaceOutcome outcome)
    {
        // If the previous result hasn't been settled yet, it is settled first, because the new one takes its place.
        if (RaceResultProcessor.FindUnsettledOutcome(call) != null) RaceResultProcessor.SettleLastRace(call);
        outcome.Event = ticket.Event;
        outcome.EventNumber = ticket.EventNumber;
        outcome.Day = DayAndWeekCalculator.DayIndex(ticket.StartTime);
        outcome.Lent = ticket.Lent;
        outcome.Drivers = ticket.Drivers;
        outcome.Mode = ticket.Mode;
        outcome.Championship = ticket.Championship;
        outcome.Series = ticket.Series;
        outcome.RaceIndex = ticket.RaceIndex;
        outcome.Objective = ticket.Objective;
        if (ticket.Mode == GameModes.Event) WeeklyEvents.Count(call, outcome);
        call.Player.Set(PrivateDataKeys.UnprocessedRaceResult, outcome);
    }

    /// <returns>The changes of contracts and cool-downs; null if the race didn't count.</returns>
    public static PostRaceTicksResult? ForfeitRace(ServerFunctionCall call)
    {
        PaidFee fee;
        RaceEntryTicket ticket;
        if (MatchBackend.LeaveMatch(call) is { } match)
        {
            fee = match.Fee;
            ticket = match.Ticket;
        }
        else
        {
            fee = call.Player.Get(PrivateDataKeys.EntryFee);
            ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
            if (ticket.Seed != 0) DeleteRaceTicketAndFeeRecord(call);
        }
        return RaceEntries.ShouldCountForfeitAsDrivenRace(call, fee, ticket)
            ? RaceResultProcessor.CountRaceForContracts(call, ticket.Lent != null, ticket.Drivers)
            : null;
    }
}
