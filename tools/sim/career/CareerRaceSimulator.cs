/*
 * Turns a career's race into the input of HeadlessRace, runs it to its end and returns the
 * results. One Run builds the input from a championship, its teams and a finished grid; the other
 * takes it from a MatchSetup and first has the backend hold qualifying. Both mark all teams as
 * computer teams, and neither stores the results: that is left to the caller.
 */
using Backend;
using Career;
using VLTShared;

namespace SimTool;

/// <summary>
/// Runs a race of a career in the real simulation, without a window. The computer decides for all teams.
/// </summary>
public static class CareerRaceSimulator
{
    /// <param name="teams">The IDs and statistics of all teams.</param>
    /// <param name="grid">The grid places of all cars, two for each team.</param>
    public static PlayfabPlayerResults Run(GameContent content, ChampionshipData championship, int race,
        List<PlayFabTeamStats.JsonEntry> teams, List<PlayfabQualifyingPlayerResult> grid, int seed)
    {
        var circuit = championship.Races[race].circuit;
        var layout = championship.Races[race].layout;
        var rules = content.Ruleset(championship.Ruleset);
        // The first pattern that fits decides: with compoundSet 0 the race gets TwoCompounds, even
        // if safetyCar is -1. Any other rules get the standard set.
        var design = RaceBalancingValues.CreateSimulationConfig(new((Circuit.ECircuit)circuit, layout,
            (RaceSessionLength)championship.RaceLength)
        {
            RuleSet = rules switch
            {
                { compoundSet: 0 } => "TwoCompounds", { safetyCar: -1 } => "Early",
                _ => RaceBalancingValues.StandardRuleSetName
            }
        });
        // A team has the same index in all these lists, so they must all be built from teams in
        // its order. The index with its lowest bit flipped is the rival's, which pairs 0 with 1
        // and 2 with 3 and so needs an even number of teams. Only the ID and the race deck are
        // taken over from a team's statistics.
        var config = new MSG_Wrapper_SetupTeamsConfig
        {
            playersJsonData = Json.Write(teams.Select(team =>
                new PlayFabTeamStats.JsonEntry { id = team.id, B = true, RaceDeck = team.RaceDeck })),
            playersSkillLevel = new short[teams.Count],
            playerData =
            [
                .. teams.Select((team, i) => new RSPPlayerData
                {
                    playerPlayfabID = team.id, isBot = true,
                    playerTeamIndex = (short)i, rivalTeamIndex = (short)(i ^ 1)
                })
            ],
            qualifyingResults =
            [
                .. teams.Select((team, i) => new RSPPlayerQualifyingData
                {
                    playerPlayfabID = team.id, playerTeamIndex = (short)i, car1SelectionTyre = 1, car2SelectionTyre = 1,
                    car1QualifyingPower = Car(team.id, 1).QPower, car2QualifyingPower = Car(team.id, 2).QPower,
                    car1QualifyingPosition = Car(team.id, 1).gridPos, car2QualifyingPosition = Car(team.id, 2).gridPos,
                })
            ],
            gameModeID = (short)GameModes.Championship, championshipID = (short)championship.ID,
        };
        var headlessRace = new HeadlessRace(design, config, seed);
        // The race must have run before BuildResults is called, as its results are those of the
        // finished race.
        headlessRace.RunToEnd();
        return headlessRace.BuildResults();

        // The grid needs an entry for car 1 and car 2 of every team. If one is missing, Find
        // returns null and reading its values throws.
        PlayfabQualifyingPlayerResult Car(string id, int car) =>
            grid.Find(entry => entry.playfabID == id && entry.carID == car)!;
    }

    /// <summary>Runs a match and its qualifying as a match server would, but without orders from players.</summary>
    public static PlayfabPlayerResults Run(MatchBackend backend, MatchSetup match)
    {
        // Which tread suits the first laps doesn't matter, because no team has chosen its tyres.
        var grid = backend.Qualify(match, Array.ConvertAll(match.Teams, _ => new short[2]), TyreSet.Tread.Slick);
        // The skill levels and the grid go in as the match and its qualifying give them. The mask
        // in the last argument keeps the lowest 31 bits of the match's seed, so that it fits an
        // int and isn't negative: 0x80000005 becomes 5. The same match therefore always passes the
        // same seed.
        var headlessRace = new HeadlessRace(match.CreateSimulationConfig(), new()
        {
            playersJsonData = match.TeamsJson,
            playersSkillLevel = match.ComputerTeamSkillLevels,
            playerData = Array.ConvertAll(match.Teams, AsComputerTeam),
            qualifyingResults = grid,
            gameModeID = (short)match.Criteria.Mode,
            tier = (short)match.Criteria.Series,
            championshipID = (short)match.Criteria.Championship,
            eventID = -1,
        }, (int)(match.Seed & int.MaxValue));
        headlessRace.RunToEnd();
        return headlessRace.BuildResults();

        // Makes a new entry instead of setting isBot in the given one, so the match still knows
        // which teams belong to players. Fields that aren't copied here keep their default values.
        static RSPPlayerData AsComputerTeam(RSPPlayerData team) => new()
        {
            playerPlayfabID = team.playerPlayfabID,
            isBot = true,
            playerTeamIndex = team.playerTeamIndex,
            rivalTeamIndex = team.rivalTeamIndex,
        };
    }
}
