using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// The player's right to drive one race. Its seed keeps the grid the same, however often the game asks for it.
/// </summary>
public sealed class RaceEntryTicket
{
    public int Championship, Series, RaceIndex, Objective, Event, EventNumber;
    public GameModes Mode;
    public ulong Seed;

    /// <summary>When the race started, in milliseconds since 1970.</summary>
    public long Started;

    [JsonIgnore]
    public DateTime StartTime
    {
        get => DayAndWeekCalculator.FromMilliseconds(Started);
        set => Started = DayAndWeekCalculator.ToMilliseconds(value);
    }

    /// <summary>The team that an event lent for this race; null when the player races with his own.</summary>
    public TeamSerialized? Lent;

    /// <summary>
    /// The IDs of the two drivers with whom the player entered a match, in the order of his
    /// cars. They are stored because he may sign another driver before the match ends. Null
    /// outside matches, if an event lends him a team, and in data from earlier versions.
    /// </summary>
    public string[]? Drivers;
}

/// <summary>
/// The rules for entering races and giving them up: which fee a player has paid, whether he
/// can race with it, and how soon after his last race he can have finished another one.
/// </summary>
public static class RaceEntries
{
    /// <summary>
    /// The shortest time that a race can take, in seconds, for short, medium and long races. It is the
    /// same for all circuits, because a race has as many laps as the best car can drive in that time.
    /// </summary>
    private static readonly int[] MinRaceSecondsByLength = [80, 104, 120];

    /// <summary>The fee for the race that the player waits for or is in; null if there is none.</summary>
    public static PaidFee? FindPaidFee(PlayerRecord player)
    {
        if (player.Has(PrivateDataKeys.EntryFee)) return player.Get(PrivateDataKeys.EntryFee);
        return player.Has(PrivateDataKeys.CurrentMatch)
            ? player.Get(PrivateDataKeys.CurrentMatch).Fee
            : null;
    }

    /// <summary>
    /// Whether the call belongs to an earlier race. On a bad connection,
    /// such a call may arrive after the player has paid for the next race.
    /// </summary>
    public static bool IsCallFromEarlierRace(ServerFunctionCall call) =>
        call.Race is { } race && FindPaidFee(call.Player)?.Number is { } paid && paid != race;

    /// <summary>
    /// Whether the player has paid for a race. Races of friends cost nothing, so their empty fee doesn't count.
    /// </summary>
    public static bool HasPaidFee(ServerFunctionCall call) => call.Player.Has(PrivateDataKeys.EntryFee)
        && call.Player.Get(PrivateDataKeys.EntryFee).Mode != GameModes.PlayWithFriends;

    /// <summary>
    /// Whether the player has paid for this kind of race. The fee for another kind doesn't
    /// count. Otherwise he could enter an expensive race after paying for a cheap one.
    /// </summary>
    public static bool HasPaidFee(ServerFunctionCall call, GameModes mode) => call.Player.Has(PrivateDataKeys.EntryFee)
        && call.Player.Get(PrivateDataKeys.EntryFee).Mode == mode;

    /// <summary>
    /// Whether the player has paid for this kind of race and has got his ticket for it. An event's fee no longer counts
    /// after another event has begun, because the new event may cost more, or may not lend the player the same team.
    /// </summary>
    public static bool CanRace(ServerFunctionCall call, GameModes mode) =>
        HasPaidFee(call, mode) && (call.Player.Get(PrivateDataKeys.EntryFee).Event is not { } paid
            || paid == WeeklyEvents.GetCurrentEventOccurrence(call.Server).Number)
        && call.Player.Get(PrivateDataKeys.RaceTicket) is { Seed: not 0 } ticket && ticket.Mode == mode;

    public static void CheckFeePaid(ServerFunctionCall call, GameModes mode)
    {
        if (!HasPaidFee(call, mode)) throw new RefusedException("The entry fee hasn't been paid.");
    }

    /// <summary>
    /// Whether both of the player's drivers have a contract. Always true
    /// if an event lends him a team, because its drivers need none.
    /// </summary>
    public static bool HasContractedDrivers(ServerFunctionCall call, GameModes mode) =>
        WeeklyEvents.IsRacingWithLentTeam(call, mode)
        || call.CurrentTeam.Drivers.All(driverInCar =>
            call.Player.Driver(driverInCar.ItemId) is { State.IsUnderContract: true });

    /// <summary>
    /// Stores the earliest time at which the player can have driven all his races. Each new race adds
    /// its shortest possible duration. A player can finish races faster than that if he closes the
    /// game, because the game then simulates the rest. He then has to wait before he can race again.
    /// </summary>
    public static void StoreEarliestPossibleRaceEnd(ServerFunctionCall call, RaceEntryTicket ticket) =>
        call.Player.Set(PrivateDataKeys.EarliestRaceEnd,
            Math.Max(GetEarliestPossibleRaceEnd(call), ticket.Started)
            + GetMinRaceMilliseconds(call, ticket.Championship));

    /// <summary>
    /// The earliest time at which the player's races can be over, in milliseconds.
    /// Returns 0 if the stored time is more than two races in the future. The clock
    /// must then have been set back, and the player would have to wait for too long.
    /// </summary>
    private static long GetEarliestPossibleRaceEnd(ServerFunctionCall call) =>
        call.Player.Get(PrivateDataKeys.EarliestRaceEnd) is var endTime
        && endTime <= call.NowMs + 2000L * MinRaceSecondsByLength[^1]
            ? endTime
            : 0;

    private static long GetMinRaceMilliseconds(ServerFunctionCall call, int championship) =>
        1000L * MinRaceSecondsByLength[
            Math.Clamp(call.Content.Championship(championship)?.RaceLength ?? 0, 0, MinRaceSecondsByLength.Length - 1)];

    /// <summary>How long the player has to wait until he can enter a race; 0 if he needn't wait.</summary>
    public static int GetSecondsUntilNextRace(ServerFunctionCall call) =>
        (int)Math.Max(0,
            (GetEarliestPossibleRaceEnd(call) - GetMinRaceMilliseconds(call, call.CareerProgress.Championship)
                - call.NowMs + 999) / 1000);

    public static void DeleteRaceTicketAndFeeRecord(ServerFunctionCall call)
    {
        call.Player.Remove(PrivateDataKeys.RaceTicket);
        call.Player.Remove(PrivateDataKeys.EntryFee);
    }

    /// <summary>Gives up the race that the player has entered, without a refund.</summary>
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
        return ShouldCountForfeitAsDrivenRace(call, fee, ticket)
            ? RaceResultProcessor.CountRaceForContracts(call, ticket.Lent != null, ticket.Drivers)
            : null;
    }

    /// <summary>
    /// Whether a race that was given up counts as driven: it must have been paid for and
    /// begun, and the shortest time for such a race must have passed. Otherwise players
    /// would start races and leave them at once, just to shorten their cool-downs.
    /// </summary>
    private static bool ShouldCountForfeitAsDrivenRace(ServerFunctionCall call, PaidFee fee, RaceEntryTicket ticket) =>
        !fee.IsFree() && ticket.Seed != 0
        && call.NowMs >= ticket.Started + GetMinRaceMilliseconds(call, ticket.Championship);
}
