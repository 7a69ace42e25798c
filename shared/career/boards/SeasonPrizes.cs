namespace Career;

/// <summary>
/// The prizes for a player's places on the weekly leaderboards.
/// Both the displayed and the paid prizes are calculated here.
/// </summary>
/// <param name="CosmeticRewardEntries">
/// The brackets of the global leaderboard from which the player gets cosmetics, the rarest first.
/// </param>
public sealed record SeasonPrizes(
    LeaderboardRewardEntry? League,
    LeaderboardRewardEntry? Global,
    LeaderboardRewardEntry? Friends,
    List<LeaderboardRewardEntry> CosmeticRewardEntries)
{
    public int Money => MoneyRewardEntries.Sum(static entry => entry.money);
    public int Tokens => MoneyRewardEntries.Sum(static entry => entry.paddockTokens);
    public bool IsEmpty => Money + Tokens == 0 && CosmeticRewardEntries.Count == 0;

    private IEnumerable<LeaderboardRewardEntry> MoneyRewardEntries =>
        new[] { League, Global, Friends }.OfType<LeaderboardRewardEntry>();

    /// <summary>All cosmetics for the player's places. He gets tokens instead of those that he already has.</summary>
    public IEnumerable<(CosmeticType Type, string Id)> Cosmetics =>
    [
        .. GetCosmetics(CosmeticType.motto, static entry => entry.mottos),
        .. GetCosmetics(CosmeticType.logo, static entry => entry.logos),
        .. GetCosmetics(CosmeticType.logobackground, static entry => entry.logoBackgrounds),
        .. GetCosmetics(CosmeticType.banner, static entry => entry.banners),
        .. GetCosmetics(CosmeticType.livery, static entry => entry.liveries.ConvertAll(static id => $"{id}")),
    ];

    private IEnumerable<(CosmeticType, string)> GetCosmetics(CosmeticType type,
        Func<LeaderboardRewardEntry, List<string>> ids) =>
        CosmeticRewardEntries.SelectMany(ids).Select(id => (type, id));

    public static SeasonPrizes FromResults(IReadOnlyDictionary<string, List<LeaderboardRewardEntry>> tables,
        EndSeasonResults results)
    {
        // Convert the global position to a place that starts at 0. The position among friends already starts at 0.
        var globalPlaceIndex = results.PlayerGlobalPosition - 1;
        var friendsPlaceIndex = results.PlayerFriendsPosition;
        var globalPercentage = LeaderboardPrizeBrackets.Percentage(globalPlaceIndex, results.GlobalPlayerCount);
        var globalPrize = Prize("GlobalPos", globalPlaceIndex);
        var prizesForGlobalPercentile =
            (tables.GetValueOrDefault("Global") ?? []).Where(entry => globalPercentage <= entry.positionPercEnd);
        return new(
            Prize(results.PlayerLeagueTier,
                LeaderboardPrizeBrackets.Percentage(results.PlayerLeaguePosition - 1, results.LeaguePlayerCount)),
            globalPrize, friendsPlaceIndex < 0 ? null : Prize("Friends", friendsPlaceIndex),
            [.. globalPrize == null ? prizesForGlobalPercentile : prizesForGlobalPercentile.Prepend(globalPrize)]);

        LeaderboardRewardEntry? Prize(string table, int place) =>
            tables.GetValueOrDefault(table)?.Find(entry => entry.CheckPositionInRange(place));
    }
}
