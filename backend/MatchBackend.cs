using Career;
using VLTShared;

namespace Backend;

/// <summary>The match that a player is in, with the fee that he has paid for it.</summary>
public sealed class MatchParticipation
{
    public string Id = "", Server = "";
    public PaidFee Fee = new();
    public RaceEntryTicket Ticket = new();

    /// <summary>
    /// Whether the match server runs inside the player's own game, so that the match ends when he closes it.
    /// </summary>
    public bool IsAtHome;
}

/// <summary>
/// The backend's side of races between players: sets them up for
/// the match servers, keeps the entry fees and takes the results.
/// </summary>
public sealed partial class MatchBackend(GameServer server, string? contentFolder) : IMatchServerBackend
{
    /// <summary>
    /// How recently a player must have been active to count as online. His session
    /// stores its last use only every few minutes, so this period must be longer.
    /// </summary>
    private static readonly TimeSpan OnlinePlayerTimeout = TimeSpan.FromMinutes(8);

    private readonly RaceCircuits _circuits = new(contentFolder);

    public MatchServerRegistry MatchServers { get; } = new(server);

    public string Report(MatchServerReport report) => MatchServers.Report(report);
    public void Close(string instance) => MatchServers.Close(instance);

    // ---- Players ----

    public bool IsLoginTicketOfPlayer(string id, string ticket) => server.IsLoginTicketOfPlayer(id, ticket);

    public MatchCriteria? GetMatchCriteria(string player, GameModes mode) =>
        server.RunAs(player, call => FindMatchCriteria(call, mode));

    private MatchCriteria? FindMatchCriteria(ServerFunctionCall call, GameModes mode)
    {
        if (!RaceEntries.CanRace(call, mode) || !RaceEntries.HasContractedDrivers(call, mode)) return null;
        var ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
        return mode switch
        {
            GameModes.Championship => new MatchCriteria(mode, ticket.Series, ticket.Championship, ticket.RaceIndex),
            // Check again whether the player can enter the tournament,
            // because a new day may have begun since he paid the fee.
            GameModes.Tournament => Tournaments.FindEntryObstacle(call) == null
                ? new(mode, ticket.Series, -1, TournamentSchedule.At(call.Now).DayIndex)
                : null,
            GameModes.Event => WeeklyEvents.CanRaceBegin(call)
                ? new(mode, ticket.Series, -1, WeeklyEvents.GetTodaysRaceIndex(server))
                : null,
            _ => new(mode, ticket.Series, -1, -1),
        };
    }

    /// <remarks>
    /// Reads at most one online player more than the list contains. That
    /// is enough to find one who isn't in the list, if there is any. For the
    /// empty text in the query, see <see cref="GameServer.CountOnlinePlayers"/>.
    /// </remarks>
    public bool IsAnyPlayerOnlineExcept(IReadOnlyCollection<string> players) => server.Storage.Transaction(session =>
        session.Query(
                "SELECT DISTINCT player || '' FROM sessions WHERE used > $1 LIMIT $2", row => row.GetString(0),
                server.Clock.UtcNow - OnlinePlayerTimeout, players.Count + 1)
            .Exists(player => !players.Contains(player)));

    // ---- Matches ----

    public MatchSetup Open(string serverInstance, string id, MatchCriteria criteria, IReadOnlyList<string> players) =>
        server.Storage.Transaction(session =>
        {
            var now = server.Clock.UtcNow;
            // Players are always locked in the same order, so that two matches never wait for each other.
            foreach (var player in players.Order(StringComparer.Ordinal)) session.LockPlayerRecord(player);
            ServerFunctionCall[] participants =
            [
                .. players.Select(id =>
                    new ServerFunctionCall(server,
                        PlayerRecord.Find(session, id, now)
                        ?? throw new InvalidOperationException($"There is no player {id}.")))
            ];
            // Leave out players whose paid fee isn't for this race any more, for example because
            // it has just been refunded. The race of a tournament is different each day. If a new
            // day has just begun, all players are left out, and the match doesn't take place.
            if (criteria.Lobby == null)
                participants = Array.FindAll(participants,
                    participant => FindMatchCriteria(participant, criteria.Mode) == criteria);
            if (participants.Length == 0) throw new NoEligiblePlayersException();
            var (match, teams) = new MatchSetupBuilder(server, _circuits, criteria, participants).Build(id);
            var host = MatchServers.FindAlive(session).FirstOrDefault(host => host.Instance == serverInstance);
            foreach (var participant in participants)
            {
                var (fee, ticket) = criteria.Lobby != null
                    ? EnterFriendsRace(participant, match)
                    : (participant.Player.Get(PrivateDataKeys.EntryFee),
                        participant.Player.Get(PrivateDataKeys.RaceTicket));
                if (criteria.Mode is GameModes.Tournament or GameModes.Event) ticket.StartTime = now;
                if (criteria.Mode == GameModes.Event)
                {
                    (ticket.Event, ticket.EventNumber) = WeeklyEvents.GetCurrentEventOccurrence(server);
                    ticket.Lent = WeeklyEvents.FindLentTeam(participant.Player);
                }
                if (ticket.Lent == null)
                    ticket.Drivers = [.. participant.CurrentTeam.Drivers.Select(driverInCar => driverInCar.ItemId)];
                ticket.Objective = Array.Find(match.Teams, team => team.playerPlayfabID == participant.Player.Id)!
                    .sponsorObjective;
                participant.Player.Set(PrivateDataKeys.CurrentMatch,
                    new MatchParticipation
                    {
                        Id = match.Id, Server = serverInstance, Fee = fee, Ticket = ticket,
                        IsAtHome = host?.Host == participant.Player.Id
                    });
                participant.Player.Set(PrivateDataKeys.OpponentTeams, teams);
                StoreMatchToRejoin(participant, criteria.Mode, host?.Address);
                if (criteria.Lobby == null) participant.Player.Remove(PrivateDataKeys.EntryFee);
                participant.Player.Remove(PrivateDataKeys.RaceTicket);
                participant.Player.Save();
            }
            if (criteria.Lobby != null) RecordAsFriends(participants);
            return match;
        });

    public RSPPlayerQualifyingData[] Qualify(MatchSetup match, short[][] tyres, TyreSet.Tread tread)
    {
        var qualifyingResults = Qualifying.Qualify(match.Seed, server.Content.Ruleset(match.Ruleset), tread,
            match.Teams.Select((team, i) =>
                (new PlayfabQualifyingPlayerData
                        { playfabID = team.playerPlayfabID, tyreA = tyres[i][0], tyreB = tyres[i][1] },
                    match.QualifyingPowerByTeamAndCar[i])));
        if (match.Criteria.Lobby is { Options.friendsOnly: true }) PlaceComputerTeamsLast(qualifyingResults);
        return
        [
            .. match.Teams.Select((team, i) => new RSPPlayerQualifyingData
            {
                playerPlayfabID = team.playerPlayfabID,
                playerTeamIndex = (short)i,
                car1SelectionTyre = tyres[i][0],
                car2SelectionTyre = tyres[i][1],
                car1QualifyingPower = qualifyingResults[2 * i].QPower,
                car2QualifyingPower = qualifyingResults[2 * i + 1].QPower,
                car1QualifyingPosition = qualifyingResults[2 * i].gridPos,
                car2QualifyingPosition = qualifyingResults[2 * i + 1].gridPos,
            })
        ];
    }

    // ---- The end of a match ----

    /// <summary>
    /// Settles the match for each player who is still in it. A player whose record can't be read is skipped,
    /// so that the others don't have to wait. His turn comes when the match server tries again.
    /// </summary>
    private void EndMatchForEachPlayer(MatchSetup match, Action<ServerFunctionCall, MatchParticipation> settle)
    {
        UnreadableRecordException? unreadableRecord = null;
        foreach (var team in match.Teams.Where(team => !team.isBot))
            try
            {
                server.RunAs(team.playerPlayfabID, call =>
                {
                    if (!call.Player.Has(PrivateDataKeys.CurrentMatch)
                        || call.Player.Get(PrivateDataKeys.CurrentMatch) is not { } own
                        || own.Id != match.Id)
                        return;
                    settle(call, own);
                    End(call);
                });
            }
            catch (BackendException exception) when (exception.Code == BackendErrorCode.AccountNotFound)
            {
                // The player's account was deleted during the race, so there is nothing to settle for him.
            }
            catch (UnreadableRecordException record)
            {
                unreadableRecord = record;
            }
        // A player's record couldn't be read. If it has been repaired now, throw the exception,
        // so that the match server tries again and the match is settled for him, too. If it
        // can't be repaired, the match ends without him, and only the operator can help him.
        if (unreadableRecord != null && server.Repair(unreadableRecord) == null) throw unreadableRecord;
    }

    private static void End(ServerFunctionCall call)
    {
        call.Player.Remove(PrivateDataKeys.CurrentMatch);
        call.Player.Remove(PrivateDataKeys.OpponentTeams);
        call.Player.Remove(PlayerDataKeys.playerInRaceFlag);
    }

    public void Store(MatchSetup match, PlayfabPlayerResults results) => EndMatchForEachPlayer(match, (call, own) =>
    {
        if (Array.Find(results.Results, team => team.ID == call.Player.Id) is { } team)
        {
            var outcome = RaceOutcomes.Create(team, results.Results);
            if (own.Ticket.Mode == GameModes.Tournament)
                outcome.Tournament = Tournaments.ScoreRace(call, own.Ticket, outcome, results.Results);
            RaceOutcomes.Store(call, own.Ticket, outcome);
        }
    });

    public void Cancel(MatchSetup match) => EndMatchForEachPlayer(match, RefundFee);

    /// <summary>
    /// Lets the player get back his entry fee after his match was cancelled. Stores the fee as if
    /// he were still waiting for the race. His game then finds this fee, and requests the refund.
    /// </summary>
    private static void RefundFee(ServerFunctionCall call, MatchParticipation own)
    {
        if (!call.Player.Has(PrivateDataKeys.EntryFee)) call.Player.Set(PrivateDataKeys.EntryFee, own.Fee);
    }

    public bool IsPlayerInMatch(MatchSetup match, string player) =>
        server.RunAs(player, call => IsCallerInMatch(match, call));

    private static bool IsCallerInMatch(MatchSetup match, ServerFunctionCall call) =>
        call.Player.Has(PrivateDataKeys.CurrentMatch)
        && call.Player.Get(PrivateDataKeys.CurrentMatch).Id == match.Id;

    public void RemovePlayer(MatchSetup match, string player) => server.RunAs(player, call =>
    {
        // Record that the player has given up the race. His own game reports this, too, but its call may arrive later.
        if (IsCallerInMatch(match, call)) RaceEntries.ForfeitRace(call);
    });

    /// <returns>The match that the player has left; null if he was in none.</returns>
    public static MatchParticipation? LeaveMatch(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.CurrentMatch)) return null;
        var own = call.Player.Get(PrivateDataKeys.CurrentMatch);
        if (own.Ticket.Mode == GameModes.Tournament) Tournaments.RecordForfeitedRace(call, own.Ticket);
        if (own.Ticket.Mode == GameModes.Event) WeeklyEvents.RecordForfeitedRace(call, own.Ticket);
        End(call);
        return own;
    }

    /// <summary>Makes the player's game return to his match when it starts.</summary>
    private static void StoreMatchToRejoin(ServerFunctionCall call, GameModes mode, string? address) => call.Player.Set(
        PlayerDataKeys.playerInRaceFlag, new PlayerReconnectNormalData
        {
            // The game only returns to a race if this is a valid IP address. If the server's address is a name, store
            // 0.0.0.0, which stands for any server. The game finds the real address in the remote configuration.
            raceFlag = true, gameMode = (int)mode,
            clusterIPAddress = System.Net.IPAddress.TryParse(address, out _) ? address : "0.0.0.0",
        });

    /// <summary>Takes the player out of a match whose server has stopped, because that match will never end.</summary>
    /// <returns>Whether the player is in no match any more.</returns>
    public bool RemoveFromStoppedMatch(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.CurrentMatch))
        {
            call.Player.Remove(PlayerDataKeys.playerInRaceFlag);
            return true;
        }
        var own = call.Player.Get(PrivateDataKeys.CurrentMatch);
        if (MatchServers.FindAlive(call.Session).FirstOrDefault(host => host.Instance == own.Server) is { } host)
        {
            if (MatchServers.HasSameVersion(host))
                StoreMatchToRejoin(call, own.Ticket.Mode, host.Address);
            // The player's game was updated meanwhile and can't return
            // to that server: the computer drives on without him.
            else
                call.Player.Remove(PlayerDataKeys.playerInRaceFlag);
            return false;
        }
        // If the match server ran inside the player's own game, he may have closed the
        // game because he was losing. In a tournament, the race then counts as given up,
        // otherwise he could race again. In all other cases, his entry fee is refunded.
        if (own is { IsAtHome: true, Ticket.Mode: GameModes.Tournament })
        {
            Tournaments.RecordForfeitedRace(call, own.Ticket);
            call.Player.Set(PrivateDataKeys.InterruptedRace, 1);
        }
        else
            RefundFee(call, own);
        End(call);
        return true;
    }
}
