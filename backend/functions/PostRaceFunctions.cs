using Career;
using VLTShared;

namespace Backend;

/// <summary>The server functions after a race: they take the result, settle it and report the rewards.</summary>
public sealed class PostRaceFunctions(ServerFunctionCall call) : IPostRaceFunctions
{
    /// <summary>
    /// Takes the result of a race that was simulated on the player's own
    /// device. It counts once for each paid race, and only if it is plausible.
    /// </summary>
    public void PostRace_LocalSimPlayerResult(RequestPostRaceResults request)
    {
        var ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
        // Ignore a result that was sent twice: the race has already been
        // counted, or the player has already paid for his next race.
        if (ticket.Seed == 0 || RaceEntries.IsCallFromEarlierRace(call)) return;
        if (ticket.Mode != GameModes.Championship || call.Content.Series(ticket.Series)!.OnlineEnabled)
            throw new RefusedException("The match server decides this race.");
        RaceEntries.CheckFeePaid(call, ticket.Mode);

        var results = RequestReader.Read<PlayfabPlayerResults>(request.message).Results;
        var places = results.SelectMany(team => new[] { team.D1Pos, team.D2Pos }).Order();
        var grid = results.SelectMany(team => new int[] { team.Q1, team.Q2 }).Order();
        var full = Enumerable.Range(1, 2 * results.Length);
        if (results.Length is < 2 or > 10 || !places.SequenceEqual(full) || !grid.SequenceEqual(full))
            throw new RefusedException("This isn't a valid race result.");

        var own = Array.Find(results, team => team.ID == call.Player.Id)
            ?? throw new RefusedException("Your team isn't in this race result.");
        RaceOutcomes.Store(call, ticket, RaceOutcomes.Create(own, results));
        RaceEntries.StoreEarliestPossibleRaceEnd(call, ticket);
        RaceEntries.DeleteRaceTicketAndFeeRecord(call);
    }

    public void PostRace_SinglePlayerResult(SinglePlayerResultRequest request)
    {
        if (call.CareerProgress.Championship != ChampionshipData.TutorialChampionshipID)
            throw new RefusedException("This result is only for trial races.");
        if (request.D1Pos is < 1 or > 20 || request.D2Pos is < 1 or > 20 || request.D1Pos == request.D2Pos)
            throw new RefusedException("This isn't a valid race result.");
        if (RaceOutcomes.FindUnsettled(call) != null) return;
        var ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
        // The player has no ticket for a race, so his game has probably sent this result
        // twice: the ticket is removed when the result is stored. Ignore the repetition.
        if (ticket.Seed == 0) return;
        ticket.Championship = call.CareerProgress.Championship;
        ticket.Mode = GameModes.Championship;
        RaceOutcomes.Store(call, ticket, new()
        {
            D1Pos = request.D1Pos, D2Pos = request.D2Pos, FastestLap = request.FL > 0, Pole = request.P > 0,
            Pits = Math.Clamp(request.Pits, 0, 40),
        });
        RaceEntries.StoreEarliestPossibleRaceEnd(call, ticket);
        RaceEntries.DeleteRaceTicketAndFeeRecord(call);
    }

    public PostRaceResultState PostRace_GetResultState() => new()
    {
        IsInMatch = !call.Server.Matches.RemoveFromStoppedMatch(call),
        State = (int)GetLatestRaceState(call.Player),
        HasImprovedParts = call.Player.Get(PrivateDataKeys.HasImprovedParts),
    };

    /// <summary>
    /// The state of the player's latest result. If he has already seen it and has entered another race, the state is
    /// <c>Waiting</c>: the next result will follow, or he will get his entry fee back because the race was cancelled.
    /// </summary>
    private static RaceResultState GetLatestRaceState(PlayerRecord player)
    {
        var state = RaceResultProcessor.GetResultProcessingState(player);
        var isRacing = RaceEntries.FindPaidFee(player) != null
            || player.Get(PrivateDataKeys.RaceTicket).Seed != 0;
        return isRacing && state == RaceResultState.ProcessedResult ? RaceResultState.Waiting : state;
    }

    public PostRaceProcessingResult PostRace_ProcessResults() => RaceResultProcessor.SettleLastRace(call);

    // These functions return single parts of the result, for games that ask for
    // them one by one. The first call settles the race, the others only read.

    public RewardsResult PostRace_DoPostRaceStatsAndRewards() => RaceResultProcessor.SettleLastRace(call).RewardsResult;

    public List<PostRaceDriverResult> PostRace_ProcessDrivers() =>
        RaceResultProcessor.SettleLastRace(call).DriverResults;

    public PostRaceCareerUpdateReply PostRace_DoPostRaceTicks()
    {
        var changedCareerData = RaceResultProcessor.SettleLastRace(call).TicksResult;
        return new()
        {
            driverContracts = changedCareerData.driverContracts,
            DriverContractCooldown = changedCareerData.DriverContractCooldown,
            DilemmaRaces = changedCareerData.DilemmaRaces,
            headquarters = changedCareerData.headquarters,
            carParts = changedCareerData.carParts,
            sponsor = changedCareerData.sponsor,
            seasonPass = changedCareerData.seasonPass,
            MN = call.Player.Money,
            PT = call.Player.Tokens,
        };
    }

    /// <summary>Call when the player has seen the result. Until then, each start of the game shows it.</summary>
    public void PostRace_SetResultStateToProcessed()
    {
        RaceResultProcessor.SettleLastRace(call);
        call.Player.Remove(PrivateDataKeys.HasUnreadRaceResult);
    }

    /// <summary>
    /// Gives up the player's race. The entry fee isn't refunded. If there was a fee, and the
    /// race has lasted long enough, it still counts as a race: his drivers' contracts get one
    /// race shorter, and so does the time for which offended drivers refuse to negotiate.
    /// </summary>
    public PostRaceTicksResult PostRace_ForfeitRace() =>
        (RaceEntries.IsCallFromEarlierRace(call) ? null : RaceEntries.ForfeitRace(call))
        ?? RaceResultProcessor.CreateResultForUncountedRace(call);
}
