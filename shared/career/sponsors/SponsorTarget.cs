namespace Career;

/// <summary>The place that the sponsor asks for in a race: where the player's better car ends in three races of four.</summary>
public static class SponsorTarget
{
    /// <summary>Even the strongest cars win only half of their races.</summary>
    private const int Podium = 3;
    private const int Field = 20;

    /// <param name="offset">Places behind the weaker car's rank in qualifying power.</param>
    /// <returns>0 when the player has no car in the field.</returns>
    public static int Of(IReadOnlyCollection<PrepareTeamData> teams, string player, int offset)
    {
        if (teams.FirstOrDefault(team => team.PlayFabId == player) is not { } own) return 0;
        var weaker = Math.Min(own.Car1QPower, own.Car2QPower);
        var ahead = teams.Sum(team => (team.Car1QPower > weaker ? 1 : 0) + (team.Car2QPower > weaker ? 1 : 0));
        return Math.Clamp(offset + ahead + 1, Podium, Field);
    }
}
