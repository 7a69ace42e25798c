/// <summary>The teams of the current race, and its circuit, length and weather.</summary>
public sealed class Championship
{
    public enum Category { None, SingleMake, Open }

    public enum Tier { One, Two, Three }

    public readonly List<SimulationTeamData> teams = [];
    public RaceEventDetails eventDetails = new();
    public Category category = Category.Open;
    public Tier tier = Tier.Three;

    public RaceEventDetails GetCurrentEventDetails() => eventDetails;

    public void Start()
    {
        eventDetails = new RaceEventDetails();
        eventDetails.weather.Setup();
    }

    public void Destroy() => ClearTeams();

    /// <summary>
    /// Creates the race's ten teams, the player's first. Names and drivers come with the teams' own data.
    /// </summary>
    public void PrepareSimTeams()
    {
        ClearTeams();
        CreateTeam();
        CreateLocalSimTeams();
    }

    /// <summary>
    /// Gives the player's colour to the team with this index: in an online match, any of the teams can be his.
    /// </summary>
    public void GivePlayerColourToTeam(int inTeam)
    {
        var colours = TeamColours.instance;
        foreach (var team in teams)
        {
            var colourIndex = team.teamID == 0 ? inTeam : team.teamID;
            team.SetTeamColor(team.teamID == inTeam
                ? colours.playerColour
                : colours.teamColours[colourIndex % colours.teamColours.Count]);
        }
    }

    public void ClearTeams()
    {
        foreach (var team in teams) team.Destroy();
        Game.instance.teamManager.ClearTeams();
        teams.Clear();
    }

    public void CreateTeam()
    {
        var team = new SimulationTeamData();
        team.Start(0);
        teams.Add(team);
        Game.instance.player.team.AddSimulationData(team);
    }

    public void CreateLocalSimTeams()
    {
        for (var id = 1; id < TeamManager.GetTeamCount(); id++) AddTeam(id);
    }

    public SimulationTeamData AddOtherPlayersTeam() => AddTeam(teams.Count);
    public SimulationTeamData AddBotTeam() => AddTeam(teams.Count);

    private SimulationTeamData AddTeam(int id)
    {
        var team = new SimulationTeamData { name = $"Team {id}" };
        team.Start(id);
        teams.Add(team);
        return team;
    }
}
