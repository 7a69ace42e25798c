/*
 * Builds the data tables for recurring rewards from fixed arrays and the shared prize formulas,
 * and keeps no state between calls. Each public method returns freshly built objects for one
 * feature, with helpers that turn a type and an amount into a reward. Money mostly follows the
 * typical win prize of a series, while leagues and tournaments have their own fixed sums. Many
 * links between objects are positions: array indexes become IDs of passes, calendars, engine nodes
 * and shop offers, so inserting an element in the middle renumbers what follows. Tournament
 * calendars also refer to the engine trees by these numbers.
 */
using Career;
using static Career.GlobalPlayerReward;
using static CareerTool.PriceAndPrizeFormulas;
using static VLTShared.Circuit.ECircuit;
using Circuit = VLTShared.Circuit;

namespace CareerTool;

/// <summary>
/// Rewards that are given regularly: free rewards, daily calendars,
/// leaderboards, season passes, tournaments and memberships.
/// </summary>
public static class Rewards
{
    /// <summary>
    /// Keys the free rewards and their cooldowns by the series number as text, so both dictionaries
    /// need the same keys for each series from 0 to the end game.
    /// </summary>
    public static RetentionRewardData CreateFreeAndReferralRewards()
    {
        var data = new RetentionRewardData();
        data.facebookRewards.Add(new()
            { type = RetentionRewardType.FacebookAccountLink, rewards = [CreateReward(RewardType.PaddockTokens, 20)] });
        for (var series = 0; series <= EndGameSeriesId; series++)
        {
            // Half a typical win plus one token: series 0 gets 50 money, series 6 gets 1600. The
            // typical prizes are all even, so the integer division loses nothing.
            data.freeRewards[$"{series}"] = new()
            {
                type = RetentionRewardType.Free,
                series = series,
                rewards =
                [
                    CreateReward(RewardType.Money, GetTypicalWinPrize(series) / 2),
                    CreateReward(RewardType.PaddockTokens, 1)
                ],
            };
            // The duration is in milliseconds: 30 minutes are 1,800,000.
            data.freeCooldowns[$"{series}"] = new()
                { type = RetentionRewardType.FreeCooldown, series = series, durationMS = 30 * 60 * 1000 };
        }
        data.facebookRewards.Add(new()
        {
            type = RetentionRewardType.FacebookFriendReferral, rewards = [CreateReward(RewardType.PaddockTokens, 25)]
        });
        return data;
    }

    /// <summary>
    /// Builds one calendar of seven days per series. Money days scale with the series, but the
    /// token days are the same for all and add up to 22 tokens a week.
    /// </summary>
    public static DailyLoginRewardsData DailyLogin()
    {
        var data = new DailyLoginRewardsData();
        for (var series = 0; series <= EndGameSeriesId; series++)
        {
            var m = GetTypicalWinPrize(series);
            // The order of this array is the order of the days. In series 0, where m is 100, the
            // week gives 100 money, 3 tokens, 150 money, 4 tokens, 200 money, 5 tokens and 10
            // tokens. Multiplying by 3 before halving keeps the integer result exact.
            GlobalPlayerReward[] week =
            [
                CreateReward(RewardType.Money, m),
                CreateReward(RewardType.PaddockTokens, 3),
                CreateReward(RewardType.Money, 3 * m / 2),
                CreateReward(RewardType.PaddockTokens, 4),
                CreateReward(RewardType.Money, 2 * m),
                CreateReward(RewardType.PaddockTokens, 5),
                CreateReward(RewardType.PaddockTokens, 10),
            ];
            // Days count from 0, so the seventh day has index 6.
            data.data[$"{series}"] =
            [
                .. week.Select((reward, day) => new DailyLoginRewardsData.RewardEntry
                    { dayIndex = day, reward = reward })
            ];
        }
        return data;
    }

    /// <summary>
    /// The item IDs and durations of the 30-day and 7-day memberships also appear in
    /// ShopOffers.Default, which sells them, so a change here has to be repeated there.
    /// </summary>
    public static Dictionary<string, VIPData> CreateMemberships() => new()
    {
        ["Gold"] = CreateMembership("viptoken", VIPType.Gold, "GOLD", 500, 6, 30, 1.5f),
        ["Silver"] = CreateMembership("viptoken_silver", VIPType.Silver, "SILVER", 250, 4, 7, 1),
        ["Infinite"] = CreateMembership("viptoken_infinite", VIPType.Gold_Infinite, "GOLD", 500, 6, 0, 1.5f),
    };

    /// <summary>
    /// Derives the totals from the daily amounts: 500 money and 6 tokens over 30 days make 15,000
    /// and 180. The infinite membership passes 0 days, so its totals are 0 although its daily
    /// amounts are not. An experience factor of exactly 1 counts as no experience bonus.
    /// </summary>
    private static VIPData CreateMembership(string item, VIPType type, string tag, int money, int tokens, int days,
        float experienceFactor) => new()
    {
        ID = item, Type = type, PlayerTag = tag, HasDailyRewards = true, Money = money, Tokens = tokens,
        TotalMoney = money * days, TotalTokens = tokens * days, HasXP = experienceFactor > 1, XP = experienceFactor,
        Days = days,
    };

    /// <summary>
    /// League tables and the "Global" table reward ranges of percentages, while "GlobalPos" and
    /// "Friends" reward single places. The league keys are the names of the enum values, so
    /// renaming one of those changes the output.
    /// </summary>
    public static Dictionary<string, List<LeaderboardRewardEntry>> CreateLeaderboardRewards()
    {
        // One prize per league, lowest first. Each bracket pays a share of it: the top 5 percent
        // in Bronze get 0.12 * 25,000 = 3000. The last bracket pays nothing, but is still needed
        // because it carries the demotion and closes the range at 100.
        int[] leaguePrizes = [25000, 90000, 250000, 600000];
        (int To, double Share, int Tokens)[] brackets =
            [(5, 0.12, 25), (20, 0.06, 12), (50, 0.03, 6), (80, 0.012, 3), (100, 0, 0)];
        var rewardsByLeaderboard = new Dictionary<string, List<LeaderboardRewardEntry>>();
        for (var league = LeaderboardTier.Bronze; league <= LeaderboardTier.Platinum; league++)
        {
            var from = 0;
            rewardsByLeaderboard[league.ToString()] = [];
            foreach (var (to, share, tokens) in brackets)
            {
                // The first two brackets promote and the last one demotes, except that nobody
                // rises from Platinum or falls from Bronze. The prize index subtracts 1, so it
                // relies on Bronze having the enum value 1 and the other leagues following without
                // gaps.
                rewardsByLeaderboard[league.ToString()].Add(new()
                {
                    tier = league, positionPercStart = from, positionPercEnd = to,
                    action = to <= 20 && league != LeaderboardTier.Platinum ? LeaderboardRewardAction.Promote
                        : to == 100 && league != LeaderboardTier.Bronze ? LeaderboardRewardAction.Demote
                        : LeaderboardRewardAction.None,
                    localisation = to == 100 ? LeaderboardLocalisationType.Bottom : LeaderboardLocalisationType.Top,
                    money = RoundToTwoSignificantDigits(share * leaguePrizes[(int)league - 1]), paddockTokens = tokens,
                });
                // The next bracket starts where this one ends, which gives 0 to 5, 5 to 20, 20 to
                // 50 and so on without gaps. The brackets therefore have to be listed in ascending
                // order.
                from = to;
            }
        }
        // The leaderboard of all teams gives cosmetics: backgrounds and mottos that can't be earned elsewhere.
        rewardsByLeaderboard["Global"] =
        [
            new() { positionPercEnd = 5, logoBackgrounds = ["13"], mottos = ["19"] },
            new() { positionPercStart = 5, positionPercEnd = 20, logoBackgrounds = ["12"] },
            new() { positionPercStart = 20, positionPercEnd = 50, mottos = ["18"] },
        ];
        rewardsByLeaderboard["GlobalPos"] = GetRewardsForTopThree(60, 40, 30);
        rewardsByLeaderboard["Friends"] = GetRewardsForTopThree(10, 6, 3);
        return rewardsByLeaderboard;

        // The position in the argument list is the place, counted from 0: the winner has
        // positionAbs 0.
        static List<LeaderboardRewardEntry> GetRewardsForTopThree(params int[] tokensByPlace) =>
        [
            .. tokensByPlace.Select((tokens, place) => new LeaderboardRewardEntry
            {
                localisation = LeaderboardLocalisationType.Ordinal, positionAbs = place, paddockTokens = tokens,
            })
        ];
    }

    /// <summary>
    /// The text keys for the name and description of each pass. The index becomes the pass ID, and
    /// the length sets how many passes are created, so a further entry also needs three more season
    /// pass liveries and enough unused cosmetics.
    /// </summary>
    private static readonly (string Name, string Description)[] SeasonPassTexts =
    [
        ("HarbourNights", "HarbourNightsInfo"), ("HighSummer", "HighSummerInfo"), ("FirstLeaves", "FirstLeavesInfo"),
        ("ClearIce", "ClearIceInfo"),
    ];

    /// <summary>
    /// Four season passes of 30 levels that take turns, each with its own cosmetics. The server sets their dates.
    /// </summary>
    public static SeasonPassDataEntry[] CreateSeasonPasses(TranslationSheetBuilder texts)
    {
        // Counts how many cosmetics of each kind have been handed out. All passes share it, so a
        // later pass continues where the previous one stopped and repeats none of their list
        // positions.
        var next = new Dictionary<CosmeticType, int>();
        return [.. SeasonPassTexts.Select((_, number) => CreateSeasonPass(texts, number, next))];
    }

    private static SeasonPassDataEntry CreateSeasonPass(TranslationSheetBuilder texts, int number,
        Dictionary<CosmeticType, int> next)
    {
        const int levels = 30;
        // The cost of each level: 0 for the first, then 3, 3, 3, 4, 4, 4 and so on up to 12. The
        // leading 0 stands for one level, so only 29 more are generated and the array has exactly
        // 30 entries.
        int[] steps = [0, .. Enumerable.Range(0, levels - 1).Select(i => 3 + i / 3)];
        // The total for a level includes its own step, so the totals run 0, 3, 6, 9, 13 and end at
        // 213.
        var seasonPass = new SeasonPassDataEntry
        {
            id = number, name = $"Pass {number + 1}", levels = levels, levelupValues = steps,
            nameID = texts.Add(SeasonPassTexts[number].Name),
            descriptionID = texts.Add(SeasonPassTexts[number].Description),
            levelupTotalValues = [.. steps.Select((_, level) => steps.Take(level + 1).Sum())],
        };
        // Each pass takes its own three liveries: pass 2 skips six and gets the seventh to the
        // ninth. With fewer than three left, the premium rewards below would fail with an index
        // error.
        int[] liveries =
            [.. CarAndLiveryGenerator.SeasonPassLiveries.Skip(3 * number).Take(3).Select(livery => livery.Id)];
        for (var i = 0; i < levels; i++)
        {
            // A cycle of five levels. Materials change within it because the cycle of three in
            // GetMaterialType is not a divisor of five: levels 1, 6 and 11 give three different
            // ones. Tokens grow from 3 at index 2 to 7 at index 27. Over 30 levels, a pass uses
            // three logos and three mottos.
            seasonPass.freeRewards.Add((i % 5) switch
            {
                0 => Money(0.8),
                1 => [Reward(GetMaterialType(0, i), 15)],
                2 => [Reward(RewardType.PaddockTokens, 3 + i / 6)],
                3 => [RequireSeries(2, Reward(GetMaterialType(1, i), 6)), Reward(GetMaterialType(0, i), 12)],
                _ => [GetNextCosmetic(i % 10 == 4 ? CosmeticType.logo : CosmeticType.motto)],
            });
            // The first matching arm wins, so the three liveries have to stand before the general
            // arms, which would also match 10, 20 and 29. Likewise, research tokens at 15 and 25
            // come before money, which is left with 0 and 5. Index 29 gives a livery instead of a
            // banner, so a pass uses five banners.
            seasonPass.premiumRewards.Add((i, i % 5) switch
            {
                (10, _) => [Reward(RewardType.Livery, liveries[0])],
                (20, _) => [Reward(RewardType.Livery, liveries[1])],
                (29, _) => [Reward(RewardType.Livery, liveries[2])],
                (>= 15, 0) => [Reward(RewardType.InstantResearchTokens, 1)],
                (_, 0) => Money(1.5),
                (_, 1) => [Reward(GetMaterialType(0, i), 30)],
                (_, 2) => [Reward(RewardType.PaddockTokens, 6 + i / 5)],
                (_, 3) => [RequireSeries(2, Reward(GetMaterialType(1, i), 12)), Reward(GetMaterialType(0, i), 24)],
                _ => [GetNextCosmetic(CosmeticType.banner)],
            });
        }
        return seasonPass;

        // A player gets the first reward in the list for which his
        // series is high enough, so the highest series comes first.
        static SeasonPassReward[] Money(double share) =>
        [
            .. Enumerable.Range(0, 7).Reverse()
                .Select(series => RequireSeries(series,
                    Reward(RewardType.Money, RoundToTwoSignificantDigits(share * GetTypicalWinPrize(series)))))
        ];

        // Changes the given reward and returns the same object. Series 0 sets no requirement, so
        // such an entry serves as the fallback at the end of a list.
        static SeasonPassReward RequireSeries(int series, SeasonPassReward reward)
        {
            reward.hasRequirements = series > 0;
            reward.minSeries = series;
            return reward;
        }

        // Takes the next unused ID of this kind and advances the shared counter, so the order of
        // calls decides which level gets which cosmetic. The index fails if the list runs out:
        // four passes need 12 logos, 12 mottos and 20 banners.
        SeasonPassReward GetNextCosmetic(CosmeticType kind)
        {
            var ids = Cosmetics.GetSeasonPassRewards(kind);
            var type = kind switch
            {
                CosmeticType.logo => RewardType.Logo,
                CosmeticType.motto => RewardType.Motto,
                _ => RewardType.Banner,
            };
            var id = ids[next.GetValueOrDefault(kind)];
            next[kind] = next.GetValueOrDefault(kind) + 1;
            return new() { reward = new() { rewardType = type, rewardValue = 1, rewardItemID = $"{id}" } };
        }
    }

    /// <summary>
    /// Relies on the enum listing three materials per rarity in a row, starting with
    /// Material_Common1. Rarity 1 and index 8 give an offset of 3 + 2 = 5, the third material of
    /// the second rarity.
    /// </summary>
    private static RewardType GetMaterialType(int rarity, int index) =>
        RewardType.Material_Common1 + 3 * rarity + index % 3;

    private static SeasonPassReward Reward(RewardType type, int value) => new() { reward = CreateReward(type, value) };

    private static GlobalPlayerReward CreateReward(RewardType type, int value) =>
        new() { rewardType = type, rewardValue = value };

    /// <summary>
    /// Combines parallel arrays into one entry per bracket, best first.
    /// </summary>
    public static TournamentDataAsset Tournament()
    {
        // All six arrays need the same length, because one index reads them all. The first three
        // columns are single places, so their percentages stay 0. The fourth covers the top 5
        // percent, with 3500 money, 23 tokens, 70 tournament tokens and 1 research token.
        int[] money = [6000, 5000, 4200, 3500, 2800, 2200, 1800, 1400, 1000, 600, 300],
            tokens = [40, 34, 28, 23, 18, 14, 11, 9, 7, 4, 2],
            tournament = [120, 100, 85, 70, 58, 46, 38, 31, 25, 16, 10],
            research = [3, 2, 2, 1, 1, 1, 0, 0, 0, 0, 0],
            from = [0, 0, 0, 0, 5, 10, 20, 30, 40, 50, 75],
            to = [0, 0, 0, 5, 10, 20, 30, 40, 50, 75, 100];
        // The bracket is cast from the index, so the order of the columns has to match the enum.
        // Only the first three have an absolute position, counted from 0; the others get -1. Types
        // and values are matched by position, so research has to be added to both lists under the
        // same condition.
        return new()
        {
            LeaderboardRewards =
            [
                .. money.Select((amount, i) => new TournamentLeaderboardRewardData
                {
                    bracket = (TournamentBracketPercentage)i, positionPercStart = from[i], positionPercEnd = to[i],
                    positionAbs = i < 3 ? i : -1,
                    rewards = new()
                    {
                        types =
                        [
                            TournamentRewardType.Cash, TournamentRewardType.PaddockTokens,
                            TournamentRewardType.TournamentTokens,
                            .. research[i] > 0 ? new[] { TournamentRewardType.InstantResearchTokens } : []
                        ],
                        values = [amount, tokens[i], tournament[i], .. research[i] > 0 ? new[] { research[i] } : []],
                    },
                })
            ],
        };
    }

    /// <summary>
    /// Each calendar uses its index both as its ID and as the ID of its engine tree. Reordering the
    /// weeks therefore pairs their circuits with other trees from CustomEngine.
    /// </summary>
    public static TournamentRosterData[] CreateTournamentRaceCalendars()
    {
        Circuit.ECircuit[][] weeklyVenues =
        [
            [Tondela, Ardennes, CapeTown, Guildford, Sydney],
            [RioDeJaneiro, Bahrain, Singapore, Milan, Munich],
            [Yokohama, Phoenix, Vancouver, Noordwijk, Monaco],
            [Mexico, Doha, Beijing, Rome, Sochi],
        ];
        return
        [
            .. weeklyVenues.Select((venues, id) => new TournamentRosterData
            {
                id = id,
                customEngineID = id,
                races = [.. venues.Select(venue => new ChampionshipData.CircuitAndLayout { circuit = (int)venue })],
                ruleset = Ladder.TournamentRulesetId,
                pointsDistribution = (int)GameEnums.PointsDistribution.All,
            })
        ];
    }

    /// <summary>
    /// The upgrades of the engine that players develop themselves: nine columns of two upgrades, one
    /// for speed and one for something else. Each of four weeks has its own tree. All trees are worth
    /// the same in the end, but differ in modes, traits and the days on which the engine gains most.
    /// </summary>
    public static (CustomEngineTechTree[] Trees, CustomEngineBonus[] Nodes) CustomEngine()
    {
        // Markers for the second upgrade in a column. CreateTree translates them into effects;
        // they are not written to the output.
        const int Trait = -1, Mode = -2, Reliability = -3, Fuel = -4;
        // CreateTree appends to this list while the trees are built. The tuple below is evaluated
        // from left to right, so the list is only copied once all trees have added their nodes.
        var nodes = new List<CustomEngineBonus>();
        return (
        [
            // This engine improves evenly in all values.
            CreateTree(0, [3, 2, 5], [4, 4, 4, 4, 4, 4, 4, 4, 4],
                [Reliability, Fuel, Mode, Trait, Reliability, Fuel, Mode, Trait, Reliability], [1, 9],
                ["ER25", "ER21"]),
            // With these upgrades, the player's own engine gains most of its speed on
            // the first days of the week, and most of its reliability on the last ones.
            CreateTree(1, [4, 2, 5], [6, 6, 5, 5, 4, 3, 3, 2, 2],
                [Mode, Trait, Reliability, Mode, Fuel, Trait, Reliability, Fuel, Reliability], [1, 0],
                ["ER21", "ES21"]),
            // This engine first becomes reliable and economical. It is only fast in the last races of the week.
            CreateTree(2, [9, 2, 5], [2, 2, 3, 3, 4, 5, 5, 6, 6],
                [Fuel, Reliability, Mode, Reliability, Fuel, Trait, Reliability, Mode, Trait], [6, 12],
                ["ER22", "ES22"]),
            // This engine relies on stored energy.
            CreateTree(3, [3, 2, 5], [5, 3, 5, 3, 4, 5, 3, 5, 3],
                [Trait, Mode, Reliability, Fuel, Mode, Reliability, Trait, Fuel, Reliability], [10, 8],
                ["ER24", "ER23"]),
        ], [.. nodes]);

        // Adds two nodes per column to the shared list and returns a tree that refers to them by
        // ID. In each tree the speed values add up to 36, and the second upgrades are three for
        // reliability and two each for fuel, modes and traits. Keep these sums equal when changing
        // a tree.
        CustomEngineTechTree CreateTree(int treeId, int[] initialEngineModeIds, int[] speed, int[] other,
            int[] newEngineModeIds, string[] newTraits)
        {
            var mode = 0;
            var trait = 0;
            // Node IDs are positions in the shared list. The second tree starts at 18, so its
            // first column has nodes 18 and 19, and its second has 20 and 21.
            var first = nodes.Count;
            for (var k = 0; k < speed.Length; k++)
            {
                // The lambdas capture the loop variable itself, not its current value. This works
                // because CreateNode runs the effect at once; if it ran after the loop, k would be
                // past the end of the arrays.
                nodes.Add(CreateNode(first + 2 * k, k, node => node.Perf = speed[k]));
                nodes.Add(CreateNode(first + 2 * k + 1, k, node =>
                {
                    // Each mode or trait marker consumes the next entry of its array, so the
                    // arrays need at least as many entries as there are markers. Values other than
                    // the three named ones count as a trait.
                    switch (other[k])
                    {
                        case Reliability:
                            node.Rel = 3;
                            break;
                        case Fuel:
                            node.FE = 4;
                            break;
                        case Mode:
                            node.Mode = newEngineModeIds[mode++];
                            break;
                        default:
                            node.Trait = TraitIds.GetTraitIDFromDesignString(newTraits[trait++]);
                            break;
                    }
                }));
            }
            return new()
            {
                ID = treeId, Perf = 244, Rel = 72, FE = 60, MaxModes = initialEngineModeIds.Length,
                Modes = initialEngineModeIds,
                Cols =
                [
                    .. speed.Select((_, k) => new CustomEngineTechTree.UpgradeSlot[]
                    {
                        new() { ID = first + 2 * k, SlotId = 0 }, new() { ID = first + 2 * k + 1, SlotId = 1 }
                    })
                ],
            };
        }

        // Cost depends only on the column, so both upgrades in it cost the same whatever their
        // effect.
        static CustomEngineBonus CreateNode(int id, int k, Action<CustomEngineBonus> effect)
        {
            // All upgrades together cost more money than a player earns in a week, but no more materials than he gets.
            int commonMaterialAmount = 15 + 3 * k, rareMaterialAmount = 8 + 2 * k, legendaryMaterialAmount = 2 + k / 2;
            // From the first column to the ninth, the price rises from 3 to 9 wins at the end-game
            // prize, common materials from 15 to 39 of each kind, rare ones from 8 to 24 and
            // legendary ones from 2 to 6.
            var node = new CustomEngineBonus
            {
                ID = id,
                MN = RoundToTwoSignificantDigits((3 + 0.75 * k)
                    * GetRaceWinPrizeInChampionship(ChampionshipsBeforeEndGame)),
                Staff = 20 + 3 * k, Time = 20 + 10 * k,
                DevItems =
                [
                    commonMaterialAmount, commonMaterialAmount, commonMaterialAmount,
                    rareMaterialAmount, rareMaterialAmount, rareMaterialAmount,
                    legendaryMaterialAmount, legendaryMaterialAmount, legendaryMaterialAmount
                ],
            };
            effect(node);
            return node;
        }
    }

    /// <summary>
    /// The tournament shop: all its offers, and when they are sold. One half of
    /// the shop changes every week (<c>Short</c>), the other every two weeks
    /// (<c>Long</c>). Each half always sells three of the offers and a livery.
    /// </summary>
    public static (TournamentStoreEntryCosts[] Offers, TournamentStoreEntry[] Short, TournamentStoreEntry[] Long)
        CreateTournamentShop()
    {
        var offers = new List<TournamentStoreEntryCosts>();
        // Each round adds a logo, a colour and a motto in this order, so three consecutive offers
        // always form one such set. CreateShopEntries depends on this.
        for (var i = 0; i < 8; i++)
        {
            // Counts from the end of the list: the fifth to the twelfth logo from the back. The
            // fourth from the back is already sold in ShopOffers.DailyDeals.
            AddOffer("PlayerLogo", Cosmetics.GetEarnableIds(CosmeticType.logo)[^(5 + i)], 25);
            AddOffer("Colour", i + 4, 35);
            AddOffer("Motto", Cosmetics.GetEarnableIds(CosmeticType.motto)[^(6 + i)], 15);
        }
        int[] liveries = [.. CarAndLiveryGenerator.TournamentLiveries.Select(livery => livery.Id)];
        // The first four liveries go with offers 0 to 11, the rest with offers from 12 on. The 24
        // offers are enough for exactly eight liveries; more would refer to offers that don't
        // exist.
        return ([.. offers], CreateShopEntries(liveries[..4], 0), CreateShopEntries(liveries[4..], 12));

        // The ID is the count before adding, so it equals the offer's index in the list.
        void AddOffer(string type, int cosmetic, int cost) =>
            offers.Add(new() { type = type, cosmeticID = cosmetic, cosmeticCost = cost, id = offers.Count });

        // Creates one shop period per livery and gives it the next three offers: with first = 12,
        // store 0 sells offers 12 to 14 and store 3 sells 21 to 23.
        static TournamentStoreEntry[] CreateShopEntries(int[] liveries, int first) =>
        [
            .. liveries.Select((livery, store) => new TournamentStoreEntry
            {
                storeID = store, cosmeticIDs = [.. Enumerable.Range(first + 3 * store, 3)], liveryID = livery,
            })
        ];
    }
}
