namespace Career;

/// <summary>The place that the sponsor asks for in a race: somewhat better than the player's weaker car should finish.</summary>
public static class SponsorTarget
{
    private const int Field = 20;

    /// <param name="offset">How much better; below 0.</param>
    /// <returns>0 when the player has no car in the field.</returns>
    public static int Of(IReadOnlyCollection<PrepareTeamData> teams, string player, int offset)
    {
        if (teams.FirstOrDefault(team => team.PlayFabId == player) is not { } own) return 0;
        var weaker = Math.Min(own.Car1QPower, own.Car2QPower);
        var ahead = teams.Sum(team => (team.Car1QPower > weaker ? 1 : 0) + (team.Car2QPower > weaker ? 1 : 0));
        return Math.Clamp(offset + ahead + 1, 1, Field);
    }
}
