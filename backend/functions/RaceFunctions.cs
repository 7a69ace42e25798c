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
    /// How much a tyre adds to the qualifying power, as the tyre selection screen promises: in
    /// the dry, softer tyres add more; in the wet, only the tyre that suits the track does.
    /// </summary>
    private static int GetTyreQualifyingPowerBonus(int option, TyreSet.Tread tread, bool isTwoCompoundRace) =>
        (tread, option) switch
        {
            (TyreSet.Tread.LightTread, 10) or (TyreSet.Tread.HeavyTread, 11) or (TyreSet.Tread.Slick, 1) => 12,
            (TyreSet.Tread.Slick, 2) => 6,
            (TyreSet.Tread.Slick, 3) when isTwoCompoundRace => 6,
            _ => 0,
        };

    private const int MaxRandomQualifyingPowerChange = 6;

    /// <summary>
    /// The qualifying results. Their random numbers depend only on the race's ticket,
    /// so a player can't get a better grid position by asking again.
    /// </summary>
    public List<PlayfabQualifyingPlayerResult> Qualifying_GetQualifyingResults(PlayfabQualifyingRequest request)
    {
        CheckTeamCount(request.players.Length);
        var ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
        var rules = call.Content.Ruleset(call.Content.Championship(call.CareerProgress.Championship)?.Ruleset ?? 1);
        return Qualify(ticket.Seed, rules, request.tread, request.players.DistinctBy(player => player.playfabID)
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

    /// <param name="seed">The seed of the race. The same seed always gives the same results.</param>
    /// <param name="tread">The tyre tread that suits the first laps.</param>
    public static List<PlayfabQualifyingPlayerResult> Qualify(ulong seed, ChampionshipRulesetData? rules,
        TyreSet.Tread tread, IEnumerable<(PlayfabQualifyingPlayerData Entry, int[] Powers)> teams)
    {
        var carResults = new List<(PlayfabQualifyingPlayerResult Result, double Pace)>();
        foreach (var (entry, qualifyingPowerByCar) in teams)
        {
            var random = new Dice(seed, entry.playfabID);
            for (var car = 0; car < 2; car++)
            {
                var tyre = car == 0 ? entry.tyreA : entry.tyreB;
                // In races without pit stops, all cars have the same tyres.
                if (rules is { pitting: false }) tyre = 1;
                if (tyre == 0)
                    tyre = (short)(tread switch
                    {
                        TyreSet.Tread.HeavyTread => 11, TyreSet.Tread.LightTread => 10,
                        _ => random.Chance(60) ? 1 : random.Chance(50) ? 2 : 3
                    });
                var power = qualifyingPowerByCar[car]
                    + GetTyreQualifyingPowerBonus(tyre, tread, rules?.GetDryCompoundCount() == 2);
                carResults.Add((new() { playfabID = entry.playfabID, carID = (short)(car + 1), QPower = (short)power },
                    power + random.NextDeviation(MaxRandomQualifyingPowerChange)));
            }
        }

        var order = rules?.qualifying ?? 10;
        var grid = order switch
        {
            11 => ReverseGrid(carResults, seed),
            12 => carResults.ToList(),
            _ => [.. carResults.OrderByDescending(car => car.Pace)],
        };
        if (order == 12) new Dice(seed, "grid").Shuffle(grid);
        for (var place = 0; place < grid.Count; place++) grid[place].Result.gridPos = (short)(place + 1);
        return [.. carResults.Select(car => car.Result)];
    }

    /// <summary>
    /// A grid with the fastest computer teams at the back. Players always start in the middle, in random order.
    /// Otherwise, a team that improves its cars would start further back, and score less than before.
    /// </summary>
    private static List<(PlayfabQualifyingPlayerResult Result, double Pace)> ReverseGrid(
        List<(PlayfabQualifyingPlayerResult Result, double Pace)> carResults, ulong seed)
    {
        var grid = carResults.Where(car => IsComputerTeam(car.Result)).OrderBy(car => car.Pace).ToList();
        var playerCars = carResults.Where(car => !IsComputerTeam(car.Result)).ToList();
        new Dice(seed, "grid").Shuffle(playerCars);
        grid.InsertRange(grid.Count / 2, playerCars);
        return grid;

        static bool IsComputerTeam(PlayfabQualifyingPlayerResult car) =>
            ComputerTeams.TryParseTeamID(car.playfabID, out _, out _);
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
