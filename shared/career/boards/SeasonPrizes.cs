namespace Career;

/// <summary>The prizes for a player's places on the weekly leaderboards. Both the displayed and the paid prizes are calculated here.</summary>
/// <param name="Looks">The brackets of the global leaderboard from which the player gets cosmetics, the rarest first.</param>
public sealed record SeasonPrizes(LeaderboardRewardEntry? League, LeaderboardRewardEntry? World, LeaderboardRewardEntry? Friends, List<LeaderboardRewardEntry> Looks)
{
    public int Money => Paying.Sum(static entry => entry.money);
    public int Tokens => Paying.Sum(static entry => entry.paddockTokens);
    public bool IsNothing => Money + Tokens == 0 && Looks.Count == 0;

    private IEnumerable<LeaderboardRewardEntry> Paying => new[] { League, World, Friends }.OfType<LeaderboardRewardEntry>();

    public static SeasonPrizes Of(IReadOnlyDictionary<string, List<LeaderboardRewardEntry>> tables, EndSeasonResults results)
    {
        // In the results, global positions start at 1, but positions among friends at 0.
        var (world, friends) = (results.PlayerGlobalPosition - 1, results.PlayerFriendsPosition);
        var share = BoardPlaces.Percentage(world, results.GlobalPlayerCount);
        var (famous, shares) = (Prize("GlobalPos", world), (tables.GetValueOrDefault("Global") ?? []).Where(entry => share <= entry.positionPercEnd));
        return new(Prize(results.PlayerLeagueTier, BoardPlaces.Percentage(results.PlayerLeaguePosition - 1, results.LeaguePlayerCount)), famous,
            friends < 0 ? null : Prize("Friends", friends), [.. famous == null ? shares : shares.Prepend(famous)]);

        LeaderboardRewardEntry? Prize(string table, int place) => tables.GetValueOrDefault(table)?.Find(entry => entry.CheckPositionInRange(place));
    }
}
