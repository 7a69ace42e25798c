/*
 * Turns match criteria and the participating players into a complete match setup plus the team
 * data shown to players. Build settles the championship, race and ruleset first, then picks the
 * team IDs, builds each team, and finally assigns rivals and sponsor targets. One random generator
 * is passed through the choices of race, teams and weather, so their order determines what a given
 * seed produces. The array of team IDs fixes the index of each team, and the other per-team lists
 * follow that order.
 */
using Career;
using VLTShared;

namespace Backend;

/// <summary>Sets up a match: chooses its circuit, rules, opponents and weather, and builds the teams.</summary>
public sealed class MatchSetupBuilder(
    GameServer server,
    RaceCircuits circuits,
    MatchCriteria criteria,
    ServerFunctionCall[] players)
{
    private const int MaxTeamsPerRace = 10;

    private readonly GameContent _content = server.Content;
    private readonly SeriesData _series = server.Content.Series(criteria.Series)
        ?? throw new InvalidOperationException($"There is no series {criteria.Series}.");
    /// <summary>
    /// Null outside event mode, so the event lookups below fall through to the championship or
    /// series values.
    /// </summary>
    private readonly EventChampionshipData? _event =
        criteria.Mode == GameModes.Event ? WeeklyEvents.GetRunningEvent(server) : null;

    /// <returns>The match, and its teams as every player sees them.</returns>
    public (MatchSetup Match, List<OpponentData> Teams) Build(string id)
    {
        // Setting the lowest bit makes the seed odd and therefore never zero. The same seed drives
        // the choices here, is stored in the match and goes into each race deck.
        var seed = server.CreateRandom().NextUInt64() | 1;
        var random = new Dice(seed);
        var championship = FindChampionship();
        var tournament = criteria.Mode == GameModes.Tournament
            ? Tournaments.GetRoster(server, TournamentSchedule.At(server.Clock.UtcNow).RosterID)
            : null;

        // A tournament's races come before an event's, and the championship calendar is used only
        // when neither supplies a list. A room's own circuit still overrides the result inside
        // ChooseRace.
        var race = ChooseRace(tournament?.races ?? _event?.races ?? GetRaceCalendar(championship), random);
        // The ruleset follows the same precedence. Otherwise championship mode uses the
        // championship's ruleset, while other modes use the series' one unless it is 0, which
        // falls back to the championship's.
        var ruleset = _content.Ruleset(tournament?.ruleset ?? _event?.ruleset
            ?? (criteria.Mode == GameModes.Championship || _series.Ruleset == 0
                ? championship.Ruleset
                : _series.Ruleset));
        // Shuffled once here and not reordered afterwards: skill levels, qualifying powers, decks
        // and rival indices all refer to positions in this array.
        var teamIds = ChooseTeams(championship, random);
        var teams = BuildTeams(teamIds);

        var match = new MatchSetup
        {
            Id = id,
            Criteria = criteria,
            Seed = seed,
            Circuit = race.circuit,
            Layout = race.layout,
            Length = criteria.Lobby?.Details.raceLength ?? championship.RaceLength,
            LobbyOptions = criteria.Lobby == null ? [] : Serializer.Serialize(criteria.Lobby.Options),
            Ruleset = ruleset?.id ?? 1,
            Rules = [.. ruleset?.ParseRuleFlags() ?? []],
            SimulationBalancingFileName = ruleset?.designDataXML ?? "",
            WeatherCurve = circuits.ChooseWeather(race, random,
                _event is { isWet: true } ? 0 : criteria.Lobby?.Details.weatherSetup),
            ComputerTeamSkillLevels =
                Array.ConvertAll(teamIds, id => (short)RaceTeamBuilder.GetComputerTeamSkillLevel(id)),
            QualifyingPowerByTeamAndCar = Array.ConvertAll(teams,
                team => new[]
                {
                    team.Cars.GetQualifyingPower(0, criteria.Series), team.Cars.GetQualifyingPower(1, criteria.Series)
                }),
            TeamsJson = Json.Write(teamIds
                .Zip(teams, (id, team) => RaceTeamBuilder.CreateRaceDeck(id, team.Cars, criteria.Series, seed))
                .ToArray()),
        };
        // Has to come after the initializer, because it reads the qualifying powers already stored
        // in the match.
        match.Teams = AssignRivalsAndSponsorTargets(teamIds, match, championship.SponsorObjectiveOffset);
        return (match, [.. teams.Select(team => team.Visible)]);
    }

    private ChampionshipData FindChampionship()
    {
        // Only the first player's career counts, even with several players. A negative
        // championship ID means his current one if he has joined a series, or else the first of
        // the requested series.
        var progress = players[0].CareerProgress;
        var id = criteria.Championship;
        if (id < 0) id = progress.HasJoinedSeries ? progress.Championship : _series.Championships[0];
        return _content.Championship(id)!;
    }

    /// <summary>
    /// A championship without races of its own borrows the calendar of the first championship in
    /// the series.
    /// </summary>
    private List<ChampionshipData.CircuitAndLayout> GetRaceCalendar(ChampionshipData championship) =>
        championship.Races.Count > 0
            ? championship.Races
            : _content.Championship(_series.Championships[0])!.Races;

    /// <summary>
    /// The race that the room has chosen, or the given one from the calendar. Without either, a random one from there.
    /// </summary>
    private ChampionshipData.CircuitAndLayout ChooseRace(List<ChampionshipData.CircuitAndLayout> raceCalendar,
        Dice random)
    {
        if (criteria.Lobby is { Details: var roomDetails })
            return new() { circuit = roomDetails.circuitName, layout = roomDetails.circuitLayout };
        // With five races, indices 0 to 4 select one directly; -1 or 5 leads to a random pick.
        return criteria.Race >= 0 && criteria.Race < raceCalendar.Count
            ? raceCalendar[criteria.Race]
            : random.Pick(raceCalendar);
    }

    // ---- Teams ----

    /// <summary>The IDs of the players and of the computer teams that fill the other places, in random order.</summary>
    private string[] ChooseTeams(ChampionshipData championship, Dice random)
    {
        var computerTeamCount = MaxTeamsPerRace - players.Length;
        var computerTeamIds = criteria.Mode == GameModes.Tournament
            ? Tournaments.ChooseComputerTeams(players, championship, computerTeamCount, random)
            : [.. ComputerTeams.Ids(championship.ID)];
        // Shuffling before Take varies which computer teams get in: three players leave seven
        // places. The second shuffle then mixes players and computer teams, so that players don't
        // always hold the first indices.
        random.Shuffle(computerTeamIds);
        string[] ids = [.. players.Select(player => player.Player.Id), .. computerTeamIds.Take(computerTeamCount)];
        random.Shuffle(ids);
        return ids;
    }

    /// <summary>A team as it races, and as every player sees it.</summary>
    private sealed record Team(RaceTeam Cars, OpponentData Visible);

    private Team[] BuildTeams(string[] ids)
    {
        // Where an event lends teams, each computer team gets a different one that no player has chosen.
        var eventTeams = new Queue<EventSelectTeamData>(_event?.hasTeamSelect != true
            ? []
            : _content.WeeklyEvents.EventsTeamsData
                .Where(team => !Array.Exists(players,
                    player => player.Player.Get(PlayerDataKeys.PLAYER_EVENT_LIVERY_ID) == team.liveryID)));
        // Each computer team takes one lent team from the queue. Once the queue is empty, the
        // remaining ones get null and keep their own drivers and livery.
        return Array.ConvertAll(ids, id => Array.Find(players, player => player.Player.Id == id) is { } player
            ? BuildPlayerTeam(player)
            : BuildComputerTeam(id, eventTeams.TryDequeue(out var eventTeam) ? eventTeam : null));
    }

    private Team BuildPlayerTeam(ServerFunctionCall player)
    {
        var eventTeam = _event == null ? null : WeeklyEvents.FindLentTeam(player.Player);
        var team = RaceTeamBuilder.BuildPlayerTeam(player, player.Player, eventTeam);
        return new(team, RaceTeamBuilder.CreateOpponentData(_content, player.Player.Id, team, _series, player.Player,
            eventTeam, _event));
    }

    private Team BuildComputerTeam(string id, EventSelectTeamData? eventTeam)
    {
        // The driver IDs come from all players' current teams, although only the first player is
        // passed as the caller.
        var team = RaceTeamBuilder.BuildTeam(players[0], id,
            players.SelectMany(player => player.CurrentTeam.Drivers).Select(driver => driver.ItemId));
        // Changes the team in place, so it must happen before the visible data is created from it.
        // The first driver listed for each car is used.
        if (eventTeam != null)
            ComputerTeams.ReplaceDrivers(team, _content.Driver(eventTeam.driversCar1[0])!,
                _content.Driver(eventTeam.driversCar2[0])!);
        var visible = RaceTeamBuilder.CreateOpponentData(_content, id, team, _series, null, eventData: _event);
        if (eventTeam != null) visible.ProfileInfo.LiveryID = eventTeam.liveryID;
        return new(team, visible);
    }

    // ---- Rivals and sponsors ----

    /// <summary>The teams of the race, each with its rival and its sponsor's target.</summary>
    private RSPPlayerData[] AssignRivalsAndSponsorTargets(string[] ids, MatchSetup match, int offset)
    {
        var teams = ids.Select((id, i) => new PrepareTeamData
        {
            PlayFabId = id,
            Car1QPower = match.QualifyingPowerByTeamAndCar[i][0], Car2QPower = match.QualifyingPowerByTeamAndCar[i][1]
        }).ToList();
        // Computer teams are unwanted as rivals only in a room; elsewhere strength alone decides
        // the order.
        var rivalIndices = ChooseRivalForEachTeam(match.QualifyingPowerByTeamAndCar,
            team => criteria.Lobby != null && IsComputerTeam(ids[team]));
        // The sponsor target is 0 for computer teams, and for everybody in rooms and events. Other
        // players' targets are worked out from the qualifying powers of the whole field.
        return
        [
            .. ids.Select((id, i) => new RSPPlayerData
            {
                playerPlayfabID = id, isBot = IsComputerTeam(id), playerTeamIndex = (short)i,
                rivalTeamIndex = (short)rivalIndices[i],
                sponsorObjective = IsComputerTeam(id) || criteria.Lobby != null || criteria.Mode == GameModes.Event
                    ? (short)0
                    : (short)SponsorTargetRules.GetTargetPlace(teams, id, offset),
            })
        ];

        static bool IsComputerTeam(string id) => ComputerTeams.TryParseTeamID(id, out _, out _);
    }

    /// <summary>For each team the index of its rival: the team nearest to it in strength.</summary>
    /// <param name="isUnwantedRival">
    /// Whether a team becomes a rival only if no other is left, like the computer teams in races of friends.
    /// </param>
    private static int[] ChooseRivalForEachTeam(int[][] qualifyingPowerByTeamAndCar, Func<int, bool> isUnwantedRival)
    {
        // False sorts before true, so wanted teams come first, and each group then runs from
        // weakest to strongest by the summed power of its cars.
        int[] order =
        [
            .. Enumerable.Range(0, qualifyingPowerByTeamAndCar.Length).OrderBy(isUnwantedRival)
                .ThenBy(team => qualifyingPowerByTeamAndCar[team].Sum())
        ];
        var rivalIndices = new int[qualifyingPowerByTeamAndCar.Length];
        // Flipping the lowest bit pairs neighbours in the order, 0 with 1 and 2 with 3, so rivals
        // are mutual. With three players in a room of ten, the two weakest players are paired, and
        // the strongest meets the weakest computer team. The Min keeps the index in range for an
        // odd number of teams, where the last one is given itself.
        for (var i = 0; i < order.Length; i++) rivalIndices[order[i]] = order[Math.Min(i ^ 1, order.Length - 1)];
        return rivalIndices;
    }
}
