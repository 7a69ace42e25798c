namespace Career;

/// <summary>The place that the sponsor asks for in a race: where the player's better car ends in three races of four.</summary>
public static class SponsorTarget
{
    private const int Field = 20;

    /// <param name="offset">Places behind the weaker car's rank in qualifying power.</param>
    /// <returns>0 when the player has no car in the field.</returns>
    public static int Of(IReadOnlyCollection<PrepareTeamData> teams, string player, int offset)
    {
        if (teams.FirstOrDefault(team => team.PlayFabId == player) is not { } own) return 0;
        var weaker = Math.Min(own.Car1QPower, own.Car2QPower);
        var ahead = teams.SelectMany(team => new[] { team.Car1QPower, team.Car2QPower }).Count(power => power > weaker);
        return Math.Clamp(offset + ahead + 1, 1, Field);
    }
}
