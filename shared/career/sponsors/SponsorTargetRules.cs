namespace Career;

/// <summary>
/// Calculates a sponsor's target for a race: the place that the player's better car reaches in three races out of four.
/// </summary>
public static class SponsorTargetRules
{
    private const int Field = 20;

    /// <param name="offset">This number is added to the rank of the player's weaker car by qualifying power. The
    /// result is the target, so a negative number demands a better place than that rank.</param>
    /// <returns>
    /// The place that the player's better car should reach, from 1; 0 if the player isn't in the race.
    /// </returns>
    public static int GetTargetPlace(IReadOnlyCollection<PrepareTeamData> teams, string player, int offset)
    {
        if (teams.FirstOrDefault(team => team.PlayFabId == player) is not { } ownTeam) return 0;
        var weakerCarPower = Math.Min(ownTeam.Car1QPower, ownTeam.Car2QPower);
        var strongerCarCount = teams.SelectMany(team => new[] { team.Car1QPower, team.Car2QPower })
            .Count(power => power > weakerCarPower);
        return Math.Clamp(offset + strongerCarCount + 1, 1, Field);
    }
}
