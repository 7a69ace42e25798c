/*
 * Defines the IDs of the team cosmetics and shares them out among career, season passes, events
 * and achievements. Ids gives the full list of a kind, Common removes what is kept for season
 * passes or events, and GetEarnableIds also removes the cosmetics of starters and computer teams.
 * The reward methods choose from these lists by position, so the order of the IDs matters as much
 * as their values. BuildCatalogues works from the full lists instead and marks the computer teams'
 * items as not visible.
 */
using Career;

namespace CareerTool;

/// <summary>The logos, backgrounds, banners and mottos of teams, and which of them players can earn.</summary>
public static class Cosmetics
{
    /// <summary>
    /// The ranges are tied to the rules below: a logo added after 57 automatically belongs to the
    /// season passes, because its ID is above 48.
    /// </summary>
    private static readonly int[] Logos = [.. Enumerable.Range(1, 57)],
        LogoBackgrounds = [.. Enumerable.Range(0, 16)],
        Banners = [.. Enumerable.Range(1, 60), 195];

    /// <summary>
    /// Rewards are picked by position in this list, which isn't sorted by ID. Inserting or moving a
    /// motto therefore shifts the rewards of those after it, so new ones disturb least at the end.
    /// The names are passed to the translation sheet.
    /// </summary>
    private static readonly (int Id, string Name)[] Mottos =
    [
        (47, "FasterEveryLap"),
        (74, "BornOnTheGrid"),
        (1, "BrakeLater"),
        (2, "StopEarlyWinLate"),
        (3, "TwoCarsOneWill"),
        (4, "RainSuitsUs"),
        (5, "NoLift"),
        (6, "TheQuietOnesWin"),
        (7, "HandsSteady"),
        (8, "NumbersNeverBlink"),
        (9, "BuiltInAShed"),
        (10, "AskTheStopwatch"),
        (11, "WarmTyresCoolHeads"),
        (12, "LateLightLastLap"),
        (13, "PointsArePatience"),
        (14, "FollowOurRainLine"),
        (15, "OneMoreTenth"),
        (16, "SmallerTeamBiggerHeart"),
        (17, "FlatOutSinceDayOne"),
        (18, "WeReadTheClouds"),
        (19, "GripIsAPromise"),
        (20, "NobodyWavesUsBy"),
        (21, "MendItAndGo"),
        (22, "LeaveRoomForLuck"),
        (23, "SaltOnTheVisor"),
        (24, "ShadeIsForSpectators"),
        (25, "WeLikeItHot"),
        (26, "LastOutFirstHome"),
        (27, "WetLeavesDryWit"),
        (28, "FogIsJustACurtain"),
        (29, "ColdStartWarmFinish"),
        (30, "QuietAsSnow"),
        (31, "IceHasNoOpinion"),
        (32, "StillHere"),
        (33, "UmbrellasAreForOthers"),
        (34, "AnyCarWillDo"),
        (35, "MindTheWall"),
    ];

    /// <summary>
    /// BuildAchievementRewards picks from this array by index: 0 and 1 are the frequent kinds, 2
    /// and 3 the rare ones. Changing the order changes which kind each level gives.
    /// </summary>
    public static readonly CosmeticType[] RewardCosmeticTypes =
        [CosmeticType.logo, CosmeticType.banner, CosmeticType.logobackground, CosmeticType.motto];

    /// <summary>
    /// Cosmetics that only computer teams have. Players can't get
    /// them, so the game doesn't offer them for a team's look.
    /// </summary>
    private static readonly Dictionary<CosmeticType, int[]> ComputerTeamCosmetics = new()
    {
        [CosmeticType.logo] = [36],
        [CosmeticType.logobackground] = [0, 11, 14, 15],
        [CosmeticType.banner] = [34, 35, 36, 37, 38, 39, 195],
        [CosmeticType.motto] = [74],
    };

    public static int[] Ids(CosmeticType kind) => kind switch
    {
        CosmeticType.logo => Logos,
        CosmeticType.logobackground => LogoBackgrounds,
        CosmeticType.banner => Banners,
        CosmeticType.motto => [.. Mottos.Select(m => m.Id)],
        _ => [],
    };

    /// <summary>
    /// The cosmetics that a player can earn in addition to those that he has from the start.
    /// The first part of the list is won in his career, the rest in season passes and shops.
    /// </summary>
    public static int[] GetEarnableIds(CosmeticType kind) =>
    [
        .. Common(kind).Where(id =>
            !ComputerTeamCosmetics[kind].Contains(id) && !StarterCosmetics.All[kind].Contains($"{id}"))
    ];

    /// <summary>
    /// For logos this leaves 1 to 48. For mottos it leaves 47, 74 and 1 to 22, in that order.
    /// </summary>
    private static IEnumerable<int> Common(CosmeticType kind) =>
        Ids(kind).Where(id => !IsOnlyInSeasonPasses(kind, id) && !IsOnlyInEvents(kind, id));

    private static bool IsOnlyInEvents(CosmeticType kind, int id) =>
        kind == CosmeticType.motto && id is >= 32 and <= 35;

    /// <summary>
    /// This covers the nine logos 49 to 57 and the nine mottos 23 to 31. GetSeasonPassRewards puts
    /// the last three earnable ones in front of them, which makes twelve, or three for each of four
    /// passes.
    /// </summary>
    private static bool IsOnlyInSeasonPasses(CosmeticType kind, int id) => kind == CosmeticType.logo
        ? id > 48
        : kind == CosmeticType.motto && id is >= 23 and <= 31;

    /// <summary>
    /// The cosmetics in the four season passes, in the order of the passes. Each
    /// pass has three logos, three mottos and five banners.
    /// </summary>
    public static int[] GetSeasonPassRewards(CosmeticType kind) => kind switch
    {
        CosmeticType.banner => [.. GetEarnableIds(kind)[^20..].Reverse()],
        _ => [.. GetEarnableIds(kind)[^3..].Reverse(), .. Ids(kind).Where(id => IsOnlyInSeasonPasses(kind, id))],
    };

    /// <summary>
    /// Here i is the position in the list, not the ID. Series 2 gets positions 2, 7, 9, 12, 16, 17
    /// and so on, which for logos are the IDs 3, 8, 10, 13, 17 and 18. The two patterns overlap
    /// between series, so several series can offer the same cosmetic.
    /// </summary>
    public static string[] GetSeriesRewards(int series, CosmeticType kind) =>
        [.. Common(kind).Where((_, i) => i % 7 == series || i % 5 == series % 5).Select(id => $"{id}")];

    public static StatAchievementsRewardsAsset BuildAchievementRewards()
    {
        // Both arrays are indexed by the same level, so they must keep the same length.
        int[] races = [10, 25, 50, 100, 200, 350, 500, 750, 1000, 1500];
        int[] moneySpent = [1000, 3000, 10000, 30000, 100000, 300000, 1000000, 3000000, 10000000, 30000000];
        // Scales the race counts to the other statistics: level 1 stands for 25 races, so it asks
        // for 5 wins or 50 pit stops. A statistic in the loop below needs an entry here, unless it
        // is MoneySpent, or the lookup throws.
        var amountsPerRace = new Dictionary<CareerStat, double>
        {
            [CareerStat.Races] = 1, [CareerStat.Wins] = 0.2, [CareerStat.PolePositions] = 0.2,
            [CareerStat.Podiums] = 0.4, [CareerStat.PartsBuilt] = 0.4, [CareerStat.Pitstops] = 2,
            [CareerStat.Points] = 30,
        };
        // Counts how many rewards of each kind were given. It carries on from one statistic to the
        // next, so that IDs only repeat once the list of a kind is used up and starts again.
        var next = RewardCosmeticTypes.ToDictionary(kind => kind, _ => 0);
        var asset = new StatAchievementsRewardsAsset();
        for (var stat = CareerStat.Wins; stat < CareerStat.Count; stat++)
        {
            var rewards = new StatReward[races.Length];
            for (var level = 0; level < races.Length; level++)
            {
                // Gives logos and banners more often than backgrounds and mottos, because there are more of them.
                var kind = RewardCosmeticTypes[level % 5 == 4 ? (int)stat % 2 + 2 : level % 2];
                var ids = GetEarnableIds(kind);
                rewards[level] = new()
                {
                    rewardType = (int)kind,
                    cosmeticID = ids[next[kind]++ % ids.Length],
                    amount = stat == CareerStat.MoneySpent
                        ? moneySpent[level]
                        : (int)(races[level] * amountsPerRace[stat]),
                };
            }
            asset.StatAchievementsRewards.Add(new() { statType = stat, levelRewards = rewards });
        }
        // Lists the same rewards again, this time grouped by kind, so that the achievement for a
        // cosmetic can be looked up. It reads the finished achievements and therefore has to come
        // after the loop.
        asset.CosmeticUnlocks =
        [
            .. RewardCosmeticTypes.Select(kind => new CosmeticUnlocks
            {
                cosmeticType = kind,
                unlocks =
                [
                    .. from achievement in asset.StatAchievementsRewards
                    from reward in achievement.levelRewards
                    where reward.rewardType == (int)kind
                    select new CosmeticUnlocks.Unlocks
                        { cosmeticID = reward.cosmeticID, amount = reward.amount, statType = achievement.statType },
                ],
            }),
        ];
        return asset;
    }

    /// <summary>
    /// The lists of cosmetics, by asset name. They only contain
    /// the pictures' names, because the game draws the pictures.
    /// </summary>
    public static Dictionary<string, object>
        BuildCatalogues(TranslationSheetBuilder texts, IEnumerable<int> liveries) => new()
    {
        ["PlayerMottos"] = BuildCatalogue(Mottos.Select(m => (m.Id, texts.Add(m.Name))), CosmeticType.motto),
        ["PlayerLogos"] = BuildCatalogue(Logos.Select(id => (id, $"Logo_{id}")), CosmeticType.logo),
        ["PlayerLogoBackgrounds"] = BuildCatalogue(LogoBackgrounds.Select(id => (id, $"LogoBackground_{id}")),
            CosmeticType.logobackground),
        ["PlayerBanners"] = BuildCatalogue(Banners.Select(id => (id, $"Banner_{id}")), CosmeticType.banner),
        ["Liveries"] = BuildCatalogue(liveries.Select(id => (id, $"{id}"))),
        ["CardThemesImages"] = BuildCatalogue([(0, "CardTheme_0"), (1, "CardTheme_1"), (2, "CardTheme_2")]),
    };

    /// <summary>
    /// Liveries and card themes leave kind at Count, which has no entry in ComputerTeamCosmetics,
    /// so all their items are visible.
    /// </summary>
    private static object BuildCatalogue(IEnumerable<(int Id, string Data)> items,
        CosmeticType kind = CosmeticType.Count)
    {
        // The first matching divisor decides, so the order of the tests matters: 35 gets 4
        // although 5 divides it too, 15 gets 3, 9 gets 2, and 11 gets 1 as an odd rest. ID 0 is
        // divisible by 13 and gets 5. ToLookup runs through the items once, so each motto's text
        // is added once.
        var itemsByRarity = items.ToLookup(item =>
            item.Id % 13 == 0 ? 5
            : item.Id % 7 == 0 ? 4
            : item.Id % 5 == 0 ? 3
            : item.Id % 3 == 0 ? 2
            : item.Id % 2);

        // A rarity without items gives an empty array, because a lookup returns an empty sequence
        // for an unknown key.
        object[] SelectItemsOfRarity(int rarity) =>
        [
            .. itemsByRarity[rarity].Select(item => new
            {
                ID = $"{item.Id}", IntID = item.Id, rarity, data = item.Data,
                isVisible = ComputerTeamCosmetics.GetValueOrDefault(kind)?.Contains(item.Id) != true
            })
        ];

        return new
        {
            commonDataContainer = SelectItemsOfRarity(0), uncommonDataContainer = SelectItemsOfRarity(1),
            greatDataContainer = SelectItemsOfRarity(2), rareDataContainer = SelectItemsOfRarity(3),
            epicDataContainer = SelectItemsOfRarity(4), legendaryDataContainer = SelectItemsOfRarity(5),
        };
    }
}
