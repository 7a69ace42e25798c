namespace Career;

/// <summary>Which part of a board a place belongs to. What a page promises and what is paid follow from the same rule.</summary>
public static class BoardPlaces
{
    /// <summary>1 to 100 on a league's or the world's board. The leader's place is 0.</summary>
    public static int Percentage(int place, int count) =>
        count < 1 ? 1 : Math.Clamp((int)MathF.Floor((place + (count > 99 ? 1 : 0)) / (float)count * 100), 1, 100);

    /// <summary>The bracket that pays for a place in a tournament. The last one takes everybody else.</summary>
    public static TournamentLeaderboardRewardData BracketOf(TournamentLeaderboardRewardData[] brackets, int place, int count) =>
        Array.Find(brackets, entry => IsInTournamentBracket(place, count, entry.positionAbs, entry.positionPercEnd)) ?? brackets[^1];

    /// <summary>The best bracket of an event's board that holds a place. Whoever leads has won, however few there are.</summary>
    public static EventLeaderboardBracket? BracketOf(EventLeaderboardBracket[] brackets, int place, int count) =>
        brackets.Where(entry => place == 0 || 100.0 * (place + 1) / Math.Max(1, count) <= ShareOf(entry.bracketType)).MaxBy(entry => entry.bracketType);

    /// <summary>Up to which percentage of an event's board a bracket reaches.</summary>
    public static int ShareOf(EventBracketPercentage bracket) => bracket switch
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
    /// Whether a place belongs to a bracket. If it belongs to several, the first one counts.
    /// A player with exactly that share of the field ahead of him still belongs to it.
    /// </summary>
    /// <param name="exact">Below 0 where the bracket is a share of the field.</param>
    public static bool IsInTournamentBracket(int place, int count, int exact, int percentEnd) =>
        exact >= 0 ? exact == place : 100.0 * place <= (double)percentEnd * count;
}
