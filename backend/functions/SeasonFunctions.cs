/*
 * Runs the weekly leagues and the governing body's votes. Ended picks the one week that can be
 * paid next, Results reports the player's places for it, and Collect pays it and moves the player
 * to another tier. These three share the league record and the number "$seasonCollected", so a
 * player who was away collects one week with each call. The governing body's functions store a
 * player's vote, strategy pick and seen notices, and add each vote to a total for the week.
 */
using Career;

namespace Backend;

/// <summary>Weekly leagues: prize money counts, the best move up.</summary>
public static class SeasonFunctions
{
    /// <summary>
    /// The index is the number of the League tier, so the order must match that enum. Index 0 has
    /// no board. The names are also the keys of the player's statistics.
    /// </summary>
    private static readonly string[] Boards = ["", "PrizeMoneyBronze", "PrizeMoneySilver", "PrizeMoneyGold",
        "PrizeMoneyPlatinum"];

    private static League League(ServerCall call) => call.Player.Get<League>("$league");

    /// <summary>The oldest week that has ended and not been paid: prizes wait for whoever is away. -1 when there is none.</summary>
    private static int Ended(ServerCall call)
    {
        // Only weeks after the last paid one and before the running one count. With week 4 paid
        // and week 7 running, entries for 3, 5, 6 and 7 leave 5 and 6, and 5 is returned. First
        // gives the oldest week only while Versions lists them in ascending order.
        var (collected, running) = (call.Player.GetNumber("$seasonCollected", -1), Calendar.BoardWeek(call.Now));
        return call.Player.Statistics.Versions(Boards[(int)League(call).Tier]).Where(week => week > collected && week < running).DefaultIfEmpty(-1).First();
    }

    [ServerFunction("Season_GetResults")]
    public static EndSeasonResults Results(ServerCall call, RequestCollectEndSeasonLeaderboardRewards request)
    {
        // Both values depend on the league's current tier, because Ended searches that tier's
        // board. Collect must therefore call this method before it changes the tier or stores the
        // week as paid.
        var (tier, week) = (League(call).Tier, Ended(call));
        var results = new EndSeasonResults { PlayerLeagueTier = tier.ToString(), PlayerFriendsPosition = -1 };
        if (week < 0) return results;
        // A week that has ended is not ranked at once. Until its count is complete, the reply says
        // so and leaves out the places.
        if (call.Now < Calendar.BoardCounted(week))
        {
            results.RewardsToCollect = EndSeasonRewardsStatus.Calculating;
            return results;
        }
        // On the wire the leader has position 1.
        results.PlayerLeaguePosition = 1 + call.Server.Boards.Position(call.Session, Boards[(int)tier], week, call.Player.Id,
            out results.LeaguePlayerCount);
        results.PlayerGlobalPosition = 1 + call.Server.Boards.Position(call.Session, "PrizeMoney", week, call.Player.Id,
            out results.GlobalPlayerCount);
        results.PlayerFriendsPosition = call.Server.Boards.PlaceAmongFriends(call.Session, "PrizeMoney", week, call.Player.Id);
        results.RewardsToCollect = EndSeasonRewardsStatus.Available;
        return results;
    }

    [ServerFunction("Season_CollectRewards")]
    public static EndSeasonCosmeticRewards Collect(ServerCall call, RequestCollectEndSeasonLeaderboardRewards request)
    {
        var (league, week) = (League(call), Ended(call));
        // The same two conditions as in Results, checked here because everything below pays out
        // and needs final places.
        if (week < 0 || call.Now < Calendar.BoardCounted(week)) return new() { PlayerLeagueTier = league.Tier.ToString() };

        var results = Results(call, request);
        var tables = call.Server.TitleData.Authored<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards");
        // The tables count places from zero, hence the subtraction of the 1 that Results added.
        var percentage = BoardPlaces.Percentage(results.PlayerLeaguePosition - 1, results.LeaguePlayerCount);
        // The table must have a bracket for every percentage. A gap would stop the call here,
        // before anything is paid.
        var bracket = tables[league.Tier.ToString()].Find(entry => entry.CheckPositionInRange(percentage))!;
        // This table is searched by the place itself, not by a percentage. Most places may have no
        // entry, which adds 0 tokens.
        var famous = tables["GlobalPos"].Find(entry => entry.CheckPositionInRange(results.PlayerGlobalPosition - 1));
        var tokens = bracket.paddockTokens + (famous?.paddockTokens ?? 0);
        call.Player.Earn(CurrencyType.Money, bracket.money);
        call.Player.Earn(CurrencyType.Tokens, tokens);
        // From now on Ended skips this week, so a repeated call can't pay it again.
        call.Player.Set("$seasonCollected", week);
        var placed = BoardPlaces.Percentage(results.PlayerGlobalPosition - 1, results.GlobalPlayerCount);
        // Looks add up: a player gets those of his own bracket and of each one that ends further
        // down. At 3 percent, brackets ending at 1, 5 and 10 give the looks of the last two.
        var looks = tables["Global"].FindAll(entry => placed <= entry.positionPercEnd);

        // The new tier must have an entry in Boards, so the reward table may promote or demote
        // only where there is such a league. The loop below needs the new tier: it copies later
        // weeks to that league's board, where Ended will look for them next time.
        league.Tier += bracket.action switch { LeaderboardRewardAction.Promote => 1, LeaderboardRewardAction.Demote => -1, _ => 0 };
        // What has been won since counts in the new league.
        foreach (var since in call.Player.Statistics.Versions("PrizeMoney").Where(version => version > week).ToArray())
            call.Player.Statistics.Set(Boards[(int)league.Tier], call.Player.Statistics.Get("PrizeMoney", since), since);
        // Building this reply also hands out the looks. The filters call GiveLivery and
        // GiveCosmetic, and only items for which these return true are listed. Currencies holds
        // the new balances, CurrenciesDelta what this week paid.
        return new()
        {
            PlayerLeagueTier = league.Tier.ToString(), Currencies = new() { MN = call.Player.Money, PT = call.Player.Tokens },
            CurrenciesDelta = new() { MN = bracket.money, PT = tokens },
            Mottos = Give(CosmeticType.motto, entry => entry.mottos), Logos = Give(CosmeticType.logo, entry => entry.logos),
            LogoBackgrounds = Give(CosmeticType.logobackground, entry => entry.logoBackgrounds),
            Banners = Give(CosmeticType.banner, entry => entry.banners),
            Liveries = [.. looks.SelectMany(entry => entry.liveries).Where(call.GiveLivery)],
        };

        // Whoever has one already gets no second one.
        string[] Give(CosmeticType type, Func<LeaderboardRewardEntry, List<string>> of) =>
            [.. looks.SelectMany(of).Where(id => call.GiveCosmetic(type, id))];
    }

    [ServerFunction("Leaderboards_GetPlayerInfo")]
    public static LeaderboardPlayerInfo PlayerInfo(ServerCall call, RequestPlayerLeaderboardInfo request) =>
        call.Server.Boards.Info(call, request.playfabID);
}

/// <summary>Votes and picks of the governing body.</summary>
public static class GoverningBodyFunctions
{
    /// <summary>
    /// Stores one vote per player, which opens a day after the week starts. A further vote is
    /// ignored without an error, so a repeated request doesn't count twice.
    /// </summary>
    [ServerFunction("GMA_CastPublicVote")]
    public static void Vote(ServerCall call, RequestCastPublicVote request)
    {
        if (request.ChoiceIndex is not (0 or 1)) throw new Refusal("There are two choices.");
        if (call.Now < Calendar.WeekStart(call.Week).AddDays(1)) throw new Refusal("Voting hasn't opened yet.");
        if (call.Player.Statistics["GMAOptionA"] + call.Player.Statistics["GMAOptionB"] > 0) return;
        var option = request.ChoiceIndex == 0 ? "GMAOptionA" : "GMAOptionB";
        call.Player.Statistics.Set(option, 1);
        // The week's first vote for an option inserts a row with 1, and later ones raise it. The
        // database does this in one statement, so votes cast at the same moment all count. It
        // needs a unique key on name and version.
        call.Session.Execute("INSERT INTO tallies VALUES ($1, $2, 1) ON CONFLICT (name, version) DO UPDATE SET value = tallies.value + 1", option, call.Week);
    }

    /// <summary>Without a strategy the player has only read that the limit is reached.</summary>
    [ServerFunction("GMA_SubmitStratBan")]
    public static void SubmitBan(ServerCall call, RequestSetBannedStrat request)
    {
        if (request.StratId is { } id && call.Content.Strategy(id) == null) throw new Refusal("There is no such strategy.");
        var record = call.Player.Get<GMAPlayerData>("GMAData");
        // The end is the start of the week after next: a pick in week 10 is stored with the start
        // of week 12. It is set even when no strategy was named.
        record.LastSubmittedT7BanEnd = Calendar.Milliseconds(Calendar.WeekStart(call.Week + 2));
        record.LastSubmittedT7Strat = request.StratId ?? "";
    }

    [ServerFunction("GMA_MarkBanTypeObserved")]
    public static void MarkObserved(ServerCall call, RequestSetBanTypeObserved request)
    {
        // The same record that SubmitBan writes. Public bans and players' picks have separate end
        // times, so seeing one leaves the other unseen.
        var record = call.Player.Get<GMAPlayerData>("GMAData");
        if (request.IsPublicBan) record.LastObservedPublicBanEnd = request.ObservedbanEndTime;
        else record.LastObservedT7BanEnd = request.ObservedbanEndTime;
    }

    /// <summary>The schedule follows the clock; to see another week, move that.</summary>
    [ServerFunction("Debug_GMAPublicTick"), ServerFunction("Debug_GMAValidateT7")]
    public static void Tick(ServerCall call)
    {
        if (!call.Server.Development) throw new Refusal("That is for testing only.");
    }
}
