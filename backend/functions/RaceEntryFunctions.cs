using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// The server functions for entering a race: paying and refunding the entry fee, and getting a ticket for the race.
/// </summary>
public sealed class RaceEntryFunctions(ServerFunctionCall call) : IRaceEntryFunctions
{
    public PayForRaceResult Championship_PayForRace(RequestPayForRace request)
    {
        var result = new PayForRaceResult { IsInMatch = !call.Server.Matches.RemoveFromStoppedMatch(call) };
        if (result.IsInMatch) return result;
        var mode = (GameModes)request.GameMode;
        if (!RaceEntries.HasContractedDrivers(call, mode))
            throw new RefusedException("One of your drivers has no contract.");
        result.UsingBannedStrats = !WeeklyEvents.IsRacingWithLentTeam(call, mode)
            && CarAssignments.IsUsingBannedStrategy(call);
        if (result.UsingBannedStrats) return result;

        if (RaceEntries.GetSecondsUntilNextRace(call) is > 0 and var left)
        {
            result.RaceStillOn = left;
            return result;
        }

        result.HadRefund = RefundFee();
        var fee = CalculateEntryFee(mode);
        fee.Number = (long)call.Random.NextUInt64();
        fee.Mode = mode;
        fee.Championship = call.CareerProgress.Championship;
        fee.Event = mode == GameModes.Event ? WeeklyEvents.GetCurrentEventOccurrence(call.Server).Number : null;
        if (mode == GameModes.Exhibition)
            (result.ExhibitionIndex = call.Player.Get(PlayerDataKeys.EXHIBITION_INDEX)).Index = call.Day;
        call.Player.Pay(CurrencyType.Money, fee.MN);
        call.Player.Pay(CurrencyType.Tokens, fee.PT);
        call.Player.Pay(CurrencyType.EventCurrency, fee.EC);
        call.Player.Set(PrivateDataKeys.EntryFee, result.Fee = fee);
        return AddBalances(result);
    }

    /// <exception cref="RefusedException">The player can't enter this kind of race now.</exception>
    private PaidFee CalculateEntryFee(GameModes mode)
    {
        switch (mode)
        {
            case GameModes.Championship:
                // A player who has been promoted into a new series has to join one of its
                // championships before he can race again. He can't race in his old championship,
                // because his cars are now calculated with the values of the new series.
                if (!call.CareerProgress.HasJoinedSeries
                    || call.Content.Championship(call.CareerProgress.Championship) is not { } championship)
                    throw new RefusedException("Join a championship first.");
                return new()
                {
                    MN = EntryFees.Money(championship, call.Player.Money, call.Player.Tokens),
                    PT = championship.RaceEntryFeeTokens
                };
            case GameModes.Exhibition when call.CareerProgress.Series < call.Number("ExhibitionUnlockTier"):
                throw new RefusedException("You haven't unlocked exhibition races yet.");
            case GameModes.Exhibition:
                return new() { MN = call.Series.ExCost, PT = call.Series.ExCostTokens };
            case GameModes.Tournament:
                return Tournaments.FindEntryObstacle(call) is { } obstacle
                    ? throw new RefusedException(obstacle)
                    : new();
            case GameModes.Event when call.CareerProgress.Series < EventSchedule.FirstSeriesWithEvents:
                throw new RefusedException("You haven't unlocked events yet.");
            case GameModes.Event:
                var eventData = WeeklyEvents.GetRunningEvent(call.Server)
                    ?? throw new RefusedException("There is no event at the moment.");
                if (!EventSchedule.HasRaceLeft(call.Server.TitleData.GetEvent(call.Now), eventData.waitTime,
                    call.Number("EnterRaceButtonDisableSeconds"), call.Number("TournamentCrossoverBeforeTime"),
                    call.Now))
                    throw new RefusedException("Today's last race of the event has already begun.");
                WeeklyEvents.PrepareTeamForEvent(call, eventData);
                return new()
                {
                    MN = eventData.feeMoney, PT = eventData.isEventCurrencyPayment ? 0 : eventData.feeTokens,
                    EC = eventData.GetEntryFeeInEventCurrency(WeeklyEvents.HasRacedToday(call))
                };
            default:
                throw new RefusedException("This kind of race has no entry fee.");
        }
    }

    public PayForRaceResult Championship_RefundRaceFees()
    {
        call.Server.Matches.RemoveFromStoppedMatch(call);
        if (!RaceEntries.IsCallFromEarlierRace(call))
        {
            RefundFee();
            call.Player.Remove(PrivateDataKeys.RaceTicket);
        }
        return AddBalances(new() { Fee = RaceEntries.FindPaidFee(call.Player) });
    }

    /// <summary>
    /// Whether there is an entry fee to refund. While the player is in a match, no fee
    /// is refunded, because his game would take that as a sign that the match is over.
    /// </summary>
    public bool Championship_HasRaceFeesToRefund() => call.Server.Matches.RemoveFromStoppedMatch(call)
        && call.Player.Has(PrivateDataKeys.EntryFee) && !RaceEntries.IsCallFromEarlierRace(call);

    private bool RefundFee()
    {
        if (!call.Player.Has(PrivateDataKeys.EntryFee)) return false;
        var fee = call.Player.Get(PrivateDataKeys.EntryFee);
        call.Player.Earn(CurrencyType.Money, fee.MN);
        call.Player.Earn(CurrencyType.Tokens, fee.PT);
        call.Player.Earn(CurrencyType.EventCurrency, fee.EC);
        call.Player.Statistics.Add(PlayerStatistics.MoneySpent, -fee.MN);
        call.Player.Remove(PrivateDataKeys.EntryFee);
        return !fee.IsFree();
    }

    private PayForRaceResult AddBalances(PayForRaceResult result)
    {
        result.MN = call.Player.Money;
        result.PT = call.Player.Tokens;
        result.EC = call.Player[CurrencyType.EventCurrency];
        return result;
    }

    /// <summary>
    /// Issues the ticket for a race. Games call this when the fee is paid, and
    /// again when a race on this device starts. Both calls get the same ticket.
    /// </summary>
    public void Championship_GoRacing(RequestGoRacing request)
    {
        if (RaceEntries.IsCallFromEarlierRace(call)) return;
        var progress = call.CareerProgress;
        var mode = (GameModes)request.GameMode;
        var isTutorialRace = progress.Championship == ChampionshipData.TutorialChampionshipID
            && mode == GameModes.Championship;
        if (!isTutorialRace && mode != GameModes.PlayWithFriends) RaceEntries.CheckFeePaid(call, mode);
        var races = call.Content.Championship(progress.Championship)?.Races.Count ?? 0;
        if (mode == GameModes.Championship && request.RaceIndex >= races)
            throw new RefusedException("That race isn't on the calendar.");
        var race = Math.Max(0, request.RaceIndex);
        if (mode == GameModes.Championship && !isTutorialRace
            && !progress.IsOpen(call.Content.Championship(progress.Championship)!, race))
            throw new RefusedException("You haven't reached this race yet.");

        call.Player.Set(PlayerDataKeys.ChampionshipRaceDataKey, new LastEnteredRace
        {
            Championship = (short)Math.Max(progress.Championship, short.MinValue), RaceIndex = (short)race,
            GameMode = (short)request.GameMode,
        });
        // Races of friends need no ticket: the match server lets players in by itself.
        if (mode == GameModes.PlayWithFriends) return;
        var ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
        if (ticket.Seed != 0 && ticket.Mode == mode && ticket.RaceIndex == race
            && ticket.Championship == progress.Championship)
            return;
        // The player may have been promoted since he paid, and races of the new championship cost more.
        if (!isTutorialRace && call.Player.Get(PrivateDataKeys.EntryFee).Championship is { } paidChampionship
            && paidChampionship != progress.Championship)
            throw new RefusedException("The entry fee was paid for another class.");
        call.Player.Set(PrivateDataKeys.RaceTicket, new RaceEntryTicket
        {
            Championship = progress.Championship, Series = progress.Series, RaceIndex = race, Mode = mode,
            Seed = call.Random.NextUInt64() | 1, Started = call.NowMs,
        });
    }

    public void RaceSetup_SetPlayersInRaceFlag(RequestSetPlayersInRaceFlag request)
    {
        // A game may only report that its own player isn't racing. The match server reports who is racing.
        if (!request.inRaceFlag && request.playfabIDs.Contains(call.Player.Id))
            call.Player.Remove(PlayerDataKeys.playerInRaceFlag);
    }

    public void Servers_ClearGroupDataSingle(RequestClearGroupDataSingle request)
    {
        if (request.id == call.Player.Id) call.Player.Remove(PlayerDataKeys.groupFlag);
    }
}
