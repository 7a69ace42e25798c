namespace Career;

/// <summary>What a week on the boards has earned. What a page promises and what is paid follow from the same rule.</summary>
/// <param name="Looks">The brackets that give cosmetics for the player's place on the global board, the rarest first.</param>
public sealed record SeasonPrizes(LeaderboardRewardEntry? League, LeaderboardRewardEntry? World, LeaderboardRewardEntry? Friends, List<LeaderboardRewardEntry> Looks)
{
    public int Money => Paying.Sum(static entry => entry.money);
    public int Tokens => Paying.Sum(static entry => entry.paddockTokens);
    public bool IsNothing => Money + Tokens == 0 && Looks.Count == 0;

    private IEnumerable<LeaderboardRewardEntry> Paying => new[] { League, World, Friends }.OfType<LeaderboardRewardEntry>();

    public static SeasonPrizes Of(IReadOnlyDictionary<string, List<LeaderboardRewardEntry>> tables, EndSeasonResults results)
    {
        // On the wire the leader has position 1, but not among friends.
        var (world, friends) = (results.PlayerGlobalPosition - 1, results.PlayerFriendsPosition);
        var share = BoardPlaces.Percentage(world, results.GlobalPlayerCount);
        var (famous, shares) = (Prize("GlobalPos", world), (tables.GetValueOrDefault("Global") ?? []).Where(entry => share <= entry.positionPercEnd));
        return new(Prize(results.PlayerLeagueTier, BoardPlaces.Percentage(results.PlayerLeaguePosition - 1, results.LeaguePlayerCount)), famous,
            friends < 0 ? null : Prize("Friends", friends), [.. famous == null ? shares : shares.Prepend(famous)]);

        LeaderboardRewardEntry? Prize(string table, int place) => tables.GetValueOrDefault(table)?.Find(entry => entry.CheckPositionInRange(place));
    }
}
