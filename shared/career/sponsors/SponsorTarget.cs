namespace Career;

/// <summary>The place that the sponsor asks for in a race: where the player's better car ends in three races of four.</summary>
public static class SponsorTarget
{
    private const int Podium = 3, Field = 20;

    /// <summary>A car that is ahead of all rivals by so much qualifying power wins that often; one just ahead comes second at least.</summary>
    private const int Superior = 4;

    /// <param name="offset">Places behind the weaker car's rank in qualifying power.</param>
    /// <returns>0 when the player has no car in the field.</returns>
    public static int Of(IReadOnlyCollection<PrepareTeamData> teams, string player, int offset)
    {
        if (teams.FirstOrDefault(team => team.PlayFabId == player) is not { } own) return 0;
        var (weaker, better) = (Math.Min(own.Car1QPower, own.Car2QPower), Math.Max(own.Car1QPower, own.Car2QPower));
        int[] rivals = [.. teams.Where(team => team != own).SelectMany(team => new[] { team.Car1QPower, team.Car2QPower })];
        var ahead = rivals.Count(power => power > weaker) + (better > weaker ? 1 : 0);
        var best = (better - rivals.DefaultIfEmpty().Max()) switch { >= Superior => 1, >= 0 => 2, _ => Podium };
        return Math.Clamp(offset + ahead + 1, best, Field);
    }
}
