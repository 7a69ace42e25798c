using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// The server functions that prepare a race: the teams, their qualifying powers and stats, and the grid.
/// </summary>
public sealed class RaceFunctions(ServerFunctionCall call) : IRaceFunctions
{
    private const int MaxTeamsPerRace = 10;

    private static void CheckTeamCount(int count)
    {
        if (count is < 1 or > MaxTeamsPerRace)
            throw new RefusedException($"A race needs between 1 and {MaxTeamsPerRace} teams.");
    }

    /// <summary>
    /// The qualifying powers of all cars. No two are equal, so that every game
    /// ranks the cars alike. The player's target for the race depends on them.
    /// </summary>
    public List<PrepareTeamData> Servers_GetAllMatchPlayerQualifyingStats(
        RequestGetAllMatchPlayerQualifyingStats request)
    {
        CheckTeamCount(request.players.Count);
        var teams = request.players.Distinct().Select(id =>
        {
            var team = RaceTeamBuilder.BuildTeam(call, id);
            return new PrepareTeamData
            {
                PlayFabId = id,
                SkillLevel = (short)RaceTeamBuilder.GetComputerTeamSkillLevel(id),
                Car1QPower = team.GetQualifyingPower(0, call.CareerProgress.Series),
                Car2QPower = team.GetQualifyingPower(1, call.CareerProgress.Series),
            };
        }).ToList();

        var takenQualifyingPowers = new HashSet<int>();
        foreach (var team in teams)
        {
            while (!takenQualifyingPowers.Add(team.Car1QPower)) team.Car1QPower++;
            while (!takenQualifyingPowers.Add(team.Car2QPower)) team.Car2QPower++;
        }
        if (call.Player.Has(PrivateDataKeys.RaceTicket))
            call.Player.Get(PrivateDataKeys.RaceTicket).Objective =
                SponsorTargetRules.GetTargetPlace(teams, call.Player.Id,
                    call.Content.Championship(call.CareerProgress.Championship)?.SponsorObjectiveOffset ?? 0);
        return teams;
    }

    /// <summary>The teams' stats in the form that the simulation reads.</summary>
    public List<PlayFabTeamStats.JsonEntry> Servers_GetAllMatchPlayersSimStats(
        RequestGetAllMatchPlayersSimStats request)
    {
        CheckTeamCount(request.players.Count);
        var race = call.Player.Get(PrivateDataKeys.RaceTicket).Seed;
        return
        [
            .. request.players.DistinctBy(entry => entry.id)
                .Select(entry => RaceTeamBuilder.CreateRaceDeck(entry.id, RaceTeamBuilder.BuildTeam(call, entry.id),
                    call.CareerProgress.Series, race))
        ];
    }

    /// <summary>
    /// The qualifying results. Their random numbers depend only on the race's ticket,
    /// so a player can't get a better grid position by asking again.
    /// </summary>
    public List<PlayfabQualifyingPlayerResult> Qualifying_GetQualifyingResults(PlayfabQualifyingRequest request)
    {
        CheckTeamCount(request.players.Length);
        var ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
        var rules = call.Content.Ruleset(call.Content.Championship(call.CareerProgress.Championship)?.Ruleset ?? 1);
        return Qualifying.Qualify(ticket.Seed, rules, request.tread, request.players
            .DistinctBy(player => player.playfabID)
            .Select(entry =>
            {
                var team = RaceTeamBuilder.BuildTeam(call, entry.playfabID);
                return (entry,
                    new[]
                    {
                        team.GetQualifyingPower(0, call.CareerProgress.Series),
                        team.GetQualifyingPower(1, call.CareerProgress.Series)
                    });
            }));
    }

    /// <summary>
    /// The teams of a race. In a match, all players get the same
    /// reply, even if a team has changed since the match was set up.
    /// </summary>
    public List<OpponentData> RaceSetup_FetchAllOpponentData(RequestFetchOpponentDecks request)
    {
        CheckTeamCount(request.PlayFabIds.Count);
        var matchTeams = call.Player.Get(PrivateDataKeys.OpponentTeams);
        return request.PlayFabIds.ConvertAll(id => matchTeams.Find(team => team.PlayFabId == id)
            ?? RaceTeamBuilder.CreateOpponentData(call.Content, id, RaceTeamBuilder.BuildTeam(call, id), call.Series,
                ComputerTeams.TryParseTeamID(id, out _, out _) ? null : call.FindPlayer(id)));
    }
}
