using Career;
using VLTShared;

namespace Backend;

/// <summary>A team's result in a race, stored until it is settled.</summary>
public sealed class RaceOutcome
{
    public GameModes Mode;
    public int Championship, Series, RaceIndex, D1Pos, D2Pos, Objective, Pits;
    public bool FastestLap, Pole;
    /// <summary>Whether the team's better car finished ahead of its rival's better car; null without a rival.</summary>
    public bool? RivalBeaten;
    public TournamentRaceScore? Tournament;

    /// <summary>
    /// The ID of the event to which the race belongs, and a number that is different each time the event
    /// is held. Both are stored, because another event may be running when the race is settled.
    /// </summary>
    public int Event, EventNumber;

    /// <summary>
    /// The points from this race that were already added to the event's leaderboard. Null
    /// in results from earlier versions, which added them only when the race was settled.
    /// </summary>
    public int? EventPoints;

    /// <summary>The team that an event lent for the race; null if the player raced with his own.</summary>
    public TeamSerialized? Lent;

    /// <summary>
    /// The IDs of the two drivers who raced, in the order of the player's cars. Null outside matches,
    /// if an event lent the player a team, and in results from earlier versions.
    /// </summary>
    public string[]? Drivers;

    /// <summary>The day on which the race started; null in results from earlier versions.</summary>
    public int? Day;

    /// <summary>
    /// Whether this is a trial race of the tutorial. Trial races pay prize money
    /// and count in the career, but their prize money counts on no leaderboard.
    /// </summary>
    public bool IsTrial => Mode == GameModes.Championship && Championship == ChampionshipData.TutorialChampionshipID;

    public int Better => Math.Min(D1Pos, D2Pos);
    public bool ReachedTarget => Objective > 0 && Better <= Objective;
}

/// <summary>The outcomes of races, which are stored until the player looks at them.</summary>
public static class RaceOutcomes
{
    /// <summary>The outcome of a race for one team.</summary>
    public static RaceOutcome Create(PlayfabPlayerResults.TeamResults own,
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

    /// <summary>Stores a race's outcome, to be settled when the player looks at it.</summary>
    public static void Store(ServerFunctionCall call, RaceEntryTicket ticket, RaceOutcome outcome)
    {
        // If the previous result hasn't been settled yet, it is settled first, because the new one takes its place.
        if (FindUnsettled(call) != null) RaceResultProcessor.SettleLastRace(call);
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
        if (ticket.Mode == GameModes.Event) WeeklyEvents.AddPoints(call, outcome);
        call.Player.Set(PrivateDataKeys.UnprocessedRaceResult, outcome);
    }

    /// <summary>The outcome that hasn't been settled yet; null if there is none.</summary>
    public static RaceOutcome? FindUnsettled(ServerFunctionCall call) =>
        call.Player.Has(PrivateDataKeys.UnprocessedRaceResult)
            ? call.Player.Get(PrivateDataKeys.UnprocessedRaceResult)
            : null;
}
