namespace Career;

/// <summary>
/// Finds the prize bracket for a place on a leaderboard. Both the displayed and the paid prizes follow from it.
/// </summary>
public static class LeaderboardPrizeBrackets
{
    /// <summary>
    /// How far down the league's or the global leaderboard a place is, from 1 to 100 per cent. Places count from 0.
    /// </summary>
    public static int Percentage(int place, int count)
    {
        if (count < 1) return 1;
        if (count > 99) place++;
        return Math.Clamp((int)MathF.Floor(place / (float)count * 100), 1, 100);
    }

    /// <summary>The prize bracket for a place in a tournament. Places outside all brackets get the last one.</summary>
    public static TournamentLeaderboardRewardData GetBracket(TournamentLeaderboardRewardData[] brackets, int place,
        int count) =>
        Array.Find(brackets,
            entry => IsInTournamentPrizeBracket(place, count, entry.positionAbs, entry.positionPercEnd))
        ?? brackets[^1];

    /// <summary>
    /// The best prize bracket for a place on an event's leaderboard. The
    /// leader always gets the highest one, however few players there are.
    /// </summary>
    public static EventLeaderboardBracket? GetBracket(EventLeaderboardBracket[] brackets, int place, int count) =>
        brackets.Where(entry =>
                place == 0 || 100.0 * (place + 1) / Math.Max(1, count) <= GetTopPercentageOfTeams(entry.bracketType))
            .MaxBy(entry => entry.bracketType);

    /// <summary>How far down an event's leaderboard a bracket reaches, in per cent of its teams.</summary>
    public static int GetTopPercentageOfTeams(EventBracketPercentage bracket) => bracket switch
    {
        EventBracketPercentage.Top1 => 1,
        EventBracketPercentage.Top5 => 5,
        EventBracketPercentage.Top10 => 10,
        EventBracketPercentage.Top25 => 25,
        EventBracketPercentage.Top50 => 50,
        EventBracketPercentage.Top75 => 75,
        _ => 100,
    };

    /// <summary>
    /// Whether a place belongs to a prize bracket of a tournament, which is either a
    /// single place or a percentage of the teams. A bracket for the best 10 per cent
    /// includes the place that has exactly 10 per cent of the teams ahead of it.
    /// </summary>
    /// <param name="place">The place, counted from 0.</param>
    /// <param name="onlyPlaceInBracket">
    /// The bracket's only place, counted from 0; negative if the bracket is a percentage.
    /// </param>
    public static bool IsInTournamentPrizeBracket(int place, int count, int onlyPlaceInBracket, int maxPercentage) =>
        onlyPlaceInBracket >= 0 ? onlyPlaceInBracket == place : 100.0 * place <= (double)maxPercentage * count;
}
