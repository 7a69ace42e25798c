using System.Text;
using VLTShared;

namespace SimTool;

/// <summary>
/// A kind of race in which a certain feature is sure to appear, such as rain. The option
/// <c>--mode</c> accepts the name of such a kind, or the name of a rule set.
/// </summary>
public sealed record RaceMode(
    string Text,
    string RuleSet,
    string? Weather = null,
    bool HasSafetyCar = false,
    bool HasEnergyStorage = false)
{
    /// <summary>The ID of the trait "Full recovery" in content/simulation/RaceTraits.json.</summary>
    private const int FullEnergyRecoveryTraitId = 210103;

    public static readonly IReadOnlyDictionary<string, RaceMode> All =
        new Dictionary<string, RaceMode>(StringComparer.OrdinalIgnoreCase)
        {
            ["AttackMode"] = new("Cars leave their line to fetch a boost (as Electric)", "Electric"),
            ["FanBoost"] = new("Every car has one boost from its fans (as Electric)", "Electric"),
            ["Energy"] = new("Every car stores energy and spends it", RaceBalancingValues.StandardRuleSetName,
                HasEnergyStorage: true),
            ["SafetyCar"] = new("Debris that is sure to bring out the virtual safety car",
                RaceBalancingValues.StandardRuleSetName, HasSafetyCar: true),
            ["Rain"] = new("A late shower", RaceBalancingValues.StandardRuleSetName, Weather: "Late shower"),
        };

    public static HeadlessRace Start(RaceDefinition setup, string mode, int seed)
    {
        var design = RaceBalancingValues.CreateSimulationConfig(setup);
        var teams = new TeamGenerator(seed).Create(new TeamGeneratorOptions());
        if (All.TryGetValue(mode, out var raceMode))
        {
            if (raceMode.HasSafetyCar)
                design.simulationDesignData.eventDesignData = Encoding.UTF8.GetBytes(
                    "<DesignData><VSC><OneVSCTriggerChance>1</OneVSCTriggerChance></VSC></DesignData>");
            if (raceMode.HasEnergyStorage) teams.playersJsonData = AddEnergyRecoveryToAllCars(teams.playersJsonData);
        }
        return new HeadlessRace(design, teams, seed);
    }

    private static string AddEnergyRecoveryToAllCars(string teams) => Json.Write(Array.ConvertAll(
        Json.Read<PlayFabTeamStats.JsonEntry[]>(teams), team =>
        {
            var deck = Json.Read<TeamRaceStats>(team.RaceDeck);
            deck.Car1Traits = deck.Car2Traits = [FullEnergyRecoveryTraitId];
            team.RaceDeck = Json.Write(deck);
            return team;
        }));

    /// <summary>
    /// Lets every team vote as soon as it can, for the first car on its list. Teams only vote in
    /// races between two groups of teams: they choose the car of their group that gets a boost.
    /// </summary>
    public static void LetTeamsVoteForBoostedCar(HeadlessRace race)
    {
        foreach (var vote in race.Session.raceDirector.teamModeDirector.votes)
        {
            if (vote.vote >= 0 || race.Session.lap < vote.triggerVoteLapStart) continue;
            using var _ = race.Context.Enter();
            race.Session.raceDirector.teamModeDirector.Vote(vote.voteID, vote.voter, vote.voteOptions[0]);
        }
    }
}
