/*
 * Builds a race's circuit, championship and teams from the host's configuration. LoadChampionship
 * creates the championship and lets CreateTeamsForChampionship fill the caller's team list, with
 * one CreateTeam call per configured player. The count of computer teams and their mistake levels
 * come last, because they depend on the complete list.
 */
namespace VLTShared;

/// <summary>
/// Creates the circuit and the teams of a race. The match server's subclass also connects each team to its player.
/// </summary>
public class GameDatabase
{
    public readonly DriversDatabase driversDatabase = new();

    public Circuit LoadCircuit(short inLocation, short inLayout)
    {
        var circuit = new Circuit();
        circuit.SetDesignData((Circuit.ECircuit)inLocation, (Circuit.TrackLayout)inLayout);
        return circuit;
    }

    public Championship LoadChampionship(
        MSG_Wrapper_SetupTeamsConfig inSetupTeamsConfig, PlayFabTeamStats.TeamsSetupConfig inTeamConfig,
        List<Team> inTeamList)
    {
        var championship = new Championship();
        CreateTeamsForChampionship(championship, inSetupTeamsConfig, inTeamConfig, inTeamList);
        return championship;
    }

    public void CreateTeamsForChampionship(
        Championship inChampionship, MSG_Wrapper_SetupTeamsConfig inSetupTeamsConfig,
        PlayFabTeamStats.TeamsSetupConfig inTeamConfig, List<Team> inTeamList)
    {
        inChampionship.SetupInitialTeamsFromConfig(inTeamConfig);
        // The list belongs to the caller and may still hold the teams of an earlier race.
        inTeamList.Clear();
        // Players and skill levels are matched by index, so playersSkillLevel needs at least as
        // many entries as there are players.
        for (var i = 0; i < inTeamConfig.players.Count; i++)
        {
            inTeamList.Add(CreateTeam(inTeamConfig.players[i], inSetupTeamsConfig.playersSkillLevel[i],
                inChampionship));
        }

        var botCount = inTeamList.Count(team => team.isBot);
        RaceManager.instance.AICount = botCount;
        AssignMistakeFrequencies(inTeamList, botCount, inSetupTeamsConfig.tier);
    }

    public virtual Team CreateTeam(
        PlayFabTeamStats.TeamSetupPlayer inTeamSetupEntry, short inTeamSkillLevel, Championship inChampionship)
    {
        var team = new Team
        {
            playfabID = inTeamSetupEntry.playFabID,
            teamID = inTeamSetupEntry.ID,
            teamSimData = inTeamSetupEntry,
            isBot = inTeamSetupEntry.isBot,
            skillLevel = inTeamSkillLevel,
        };
        var deck = inTeamSetupEntry.RaceDeck;
        // Throws if the deck lacks a driver, so no team is returned with fewer than two.
        driversDatabase.CreateDriversForTeam(team, deck.Driver1Stats, deck.Driver2Stats);

        var player = new Player(team.teamID);
        if (team.isBot)
            player.SetAsBot(team.playfabID, team.name);
        else
            player.SetAsPlayer(team.playfabID, team.name);
        team.SetPlayer(player);
        return team;
    }

    /// <summary>Decides which computer teams make mistakes: the higher the tier, the fewer.</summary>
    private static void AssignMistakeFrequencies(List<Team> teams, int botCount, int tier)
    {
        var (teamShareWithoutMistakes, teamShareWithSomeMistakes, _) = GameUtility.GetBotDestribution(tier);
        // Both counts are rounded up, at the cost of the last group: shares of 0.25 and 0.5 among
        // 5 computer teams give 2 without mistakes and 3 with some, which leaves none with lots.
        var teamCountWithoutMistakes = SimMathf.CeilToInt(teamShareWithoutMistakes * botCount);
        var teamCountWithSomeMistakes = SimMathf.CeilToInt(teamShareWithSomeMistakes * botCount);
        foreach (var team in teams)
        {
            // The order of this condition matters: for a player's team the right side isn't
            // evaluated, so it uses up none of the places meant for computer teams. Those are
            // handed out in list order: a count of 2 passes the test at 2 and 1 and fails at 0.
            if (!team.isBot || teamCountWithoutMistakes-- > 0)
                team.strategyType = Team.StrategyType.NoMistakes;
            else if (teamCountWithSomeMistakes-- > 0)
                team.strategyType = Team.StrategyType.SomeMistakes;
            else
                team.strategyType = Team.StrategyType.LotsOfMistakes;
        }
    }
}
