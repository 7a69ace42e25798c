using Career;
using static CareerTool.PriceAndPrizeFormulas;

namespace CareerTool;

/// <summary>Generates the shop's offers. Each item has one price, and nothing costs real money.</summary>
public static class ShopOffers
{
    public static List<ShopItem> Default(TranslationSheetBuilder texts)
    {
        var items = new List<ShopItem>();
        // The packs that a player is offered depend on his series. Each entry has the first and the last series
        // of a range, and the prize for a win there. The packs contain multiples of this prize.
        (int From, int To, int Money)[] seriesRanges =
        [
            (0, 1, GetRaceWinPrizeInChampionship(2)), (2, 2, GetTypicalWinPrize(2)), (3, 3, GetTypicalWinPrize(3)),
            (4, 4, GetTypicalWinPrize(4)), (5, 5, GetTypicalWinPrize(5)), (6, 6, GetTypicalWinPrize(6))
        ];
        string[] sizeNames = ["small", "medium", "large"],
            moneyPacks = ["PettyCash", "RaceBudget", "SeasonBudget"],
            tokenPacks = ["HandfulOfTokens", "PouchOfTokens", "CaseOfTokens"],
            researchPacks = ["BrightIdea", "Breakthrough", "StrokeOfGenius"];
        foreach (var (from, to, moneyPerRaceWin) in seriesRanges)
            for (var size = 0; size < 3; size++)
            {
                Add($"money_{from}_{sizeNames[size]}", GameEnums.StoreSections.Money, "PT",
                    new[] { EntryFees.MoneyPackPriceInTokens, 25, 60 }[size],
                    new() { MN = RoundToTwoSignificantDigits(new[] { 2, 5.5, 15 }[size] * moneyPerRaceWin) },
                    moneyPacks[size], from, to);
                Add($"tokens_{from}_{sizeNames[size]}", GameEnums.StoreSections.Tokens, "MN",
                    new[] { 4, 11, 28 }[size] * moneyPerRaceWin, new() { PT = new[] { 5, 15, 40 }[size] },
                    tokenPacks[size], from, to);
            }
        for (var size = 0; size < 3; size++)
            Add($"research_{sizeNames[size]}", GameEnums.StoreSections.InstantResearch, "PT",
                new[] { 25, 65, 100 }[size], new() { IR = new[] { 1, 3, 5 }[size] }, researchPacks[size], 6);

        // A new team has tokens but lacks money, so this offer gives it nearly twice as much money for its tokens
        // as others do. Buying the tokens back costs even more, so nobody can make a profit.
        Add("starter1", GameEnums.StoreSections.Starter1, "PT", EntryFees.MoneyPackPriceInTokens,
            new() { MN = 5 * GetTypicalWinPrize(0) },
            "WelcomeCash", 0, 1, isSoldOnce: true);
        Add("starter2", GameEnums.StoreSections.Starter2, "PT", 60, new() { Ve = [1], Li = [17] },
            "NewShape", isSoldOnce: true);
        Add("classiccar", GameEnums.StoreSections.ClassicCar, "PT", 120, new() { Ve = [8], Li = [60] },
            "ClassicCar", isSoldOnce: true);
        Add("eightiescar", GameEnums.StoreSections.ClassicCar, "PT", 120, new() { Ve = [6], Li = [20] },
            "EightiesCar", isSoldOnce: true);
        Add("sixtiescar", GameEnums.StoreSections.SixtiesCar, "PT", 90, new() { Ve = [9], Li = [65] },
            "SixtiesCar", isSoldOnce: true);
        items.Add(Bundle(texts, BlackWingsBundleId, GameEnums.StoreSections.LiveryBundles, 40, Set(12),
            "BlackWingsBundle", isSoldOnce: true));

        for (var series = 1; series <= EndGameSeriesId; series++)
            Add($"promotion_{series}", GameEnums.StoreSections.PromotionDeals, "PT", 12,
                new() { MN = 5 * GetTypicalWinPrize(series) },
                "PromotionDeal", series, series, isSoldOnce: true);

        foreach (var (id, price, days, name) in new[]
            { ("viptoken_silver", 50, 7, "SilverMembership"), ("viptoken", 260, 30, "GoldMembership") })
            items.Add(new()
            {
                ItemId = id, ItemClass = id == "viptoken" ? "IC" : "SC", Days = days, Prices = new() { ["PT"] = price },
                Details = new()
                {
                    C = id == "viptoken" ? 'I' : 'S', L = LowestSeriesWithMembershipOffers,
                    SS = GameEnums.StoreSections.Subscrption, P = texts.Add(name)
                },
            });
        return items;

        void Add(string id, GameEnums.StoreSections section, string currency, int price, StoreBundle bundle,
            string name, int from = 0, int to = 0, bool isSoldOnce = false) => items.Add(Bundle(texts, id, section,
            price, bundle, name, from, to, isSoldOnce, currency));
    }

    /// <summary>What players can buy with the stars that they earn in events. Stars never expire.</summary>
    public static List<ShopItem> CreateEventShop(TranslationSheetBuilder texts)
    {
        var items = new List<ShopItem>();
        foreach (var livery in CarAndLiveryGenerator.EventLiveries.Where(livery => livery.Id is 231 or 233))
            Add($"event_livery_{livery.Id}", 160, new() { Li = [livery.Id] }, texts.Name(livery.Name),
                isSoldOnce: true);
        Add("event_tokens", 50, new() { PT = 5 }, texts.Add("HandfulOfTokens"));
        Add("event_parts", 40, Common(18), texts.Add("CrateOfSpares"));
        // In the first two series, nothing can be built with rare materials.
        Add("event_rare", 70, new() { R1 = 2, R2 = 2, R3 = 2 }, texts.Add("RareFinds"), from: 2);
        return items;

        void Add(string id, int price, StoreBundle contents, string name, bool isSoldOnce = false, int from = 0) =>
            items.Add(new()
            {
                ItemId = id, ItemClass = "BC", Prices = new() { ["EC"] = price },
                Details = new()
                {
                    C = 'B', B = contents, L = from, SS = GameEnums.StoreSections.Event, P = name, NC = isSoldOnce
                },
            });
    }

    private const string BlackWingsBundleId = "blackwingsbundle";

    /// <summary>
    /// The first series in which memberships are sold. Below it, they would pay out more than they cost.
    /// </summary>
    private const int LowestSeriesWithMembershipOffers = 2;

    private static ShopItem Bundle(TranslationSheetBuilder texts, string id, GameEnums.StoreSections section, int price,
        StoreBundle bundle, string name, int from = 0, int to = 0, bool isSoldOnce = false, string currency = "PT") =>
        new()
        {
            ItemId = id,
            ItemClass = "BC",
            Prices = new() { [currency] = price },
            Details = new()
                { C = 'B', B = bundle, SS = section, P = texts.Add(name), NC = isSoldOnce, L = from, LM = to },
        };

    /// <summary>A bundle of three liveries that are sold nowhere else.</summary>
    private static StoreBundle Set(int first) => new()
        { Li = [.. CarAndLiveryGenerator.BundleLiveries.Skip(first).Take(3).Select(livery => livery.Id)] };

    /// <summary>
    /// Free or cheap offers. The shop only sells a few of them at a time, and replaces them after a day or some days.
    /// </summary>
    public static List<ShopItem> DailyDeals(TranslationSheetBuilder texts)
    {
        var name = texts.Add("DealOfTheDay");
        var items = new List<ShopItem>();
        for (var series = 0; series <= EndGameSeriesId; series++)
        {
            // Sells money for half of its usual price.
            Add($"daily_0_{series}", 5, new() { MN = 2 * GetTypicalWinPrize(series) }, series, series);
            Add($"daily_6_{series}", 6, new() { MN = RoundToTwoSignificantDigits(2.4 * GetTypicalWinPrize(series)) },
                series, series);
        }
        Add("daily_1", 5, Common(20));
        // In the first two series, nothing can be built with rare materials.
        Add("daily_2", 8, new() { R1 = 3, R2 = 3, R3 = 2 }, 2);
        Add("daily_3", 0, new() { PT = 3 });
        Add("daily_4", 6, Common(30));
        Add("daily_5", 8, new() { Lo = [$"{Cosmetics.GetEarnableIds(CosmeticType.logo)[^4]}"] });

        AddBundle("pitstopbundle", GameEnums.StoreSections.DailyBundles, 3, Common(12), "PitStopBundle");
        AddBundle("polepositionbundle", GameEnums.StoreSections.DailyBundles, 8, Common(32), "PolePositionBundle");
        var (victoryBundle, turboBundle) = (Common(36), Common(10));
        victoryBundle.R1 = 3;
        victoryBundle.R2 = 3;
        victoryBundle.R3 = 2;
        turboBundle.IR = 1;
        AddBundle("victorybundle", GameEnums.StoreSections.DailyBundles, 14, victoryBundle, "VictoryBundle", 2);
        AddBundle("turbobundle", GameEnums.StoreSections.ConvertBundles, 20, turboBundle, "TurboBundle", 6);
        AddBundle("nitrobundle", GameEnums.StoreSections.ConvertBundles, 50, new() { R1 = 6, R2 = 6, R3 = 8, IR = 3 },
            "NitroBundle", 6);
        (string Id, string Name)[] liveryBundles =
        [
            ("pushtowinbundle", "PushToWinBundle"),
            ("elitechampionbundle", "EliteChampionBundle"),
            ("topspeedbundle", "TopSpeedBundle"),
            ("flyinglapbundle", "FlyingLapBundle"),
        ];
        for (var i = 0; i < liveryBundles.Length; i++)
            items.Add(Bundle(texts, liveryBundles[i].Id, GameEnums.StoreSections.LiveryBundles, 40, Set(3 * i),
                liveryBundles[i].Name, isSoldOnce: true));
        return items;

        void AddBundle(string id, GameEnums.StoreSections section, int price, StoreBundle contents, string title,
            int from = 0) =>
            items.Add(Bundle(texts, id, section, price, contents, title, from));

        void Add(string id, int price, StoreBundle contents, int from = 0, int to = 0) => items.Add(new()
        {
            ItemId = id,
            ItemClass = "BC",
            Prices = new() { ["PT"] = price },
            Details = new()
            {
                C = 'B', B = contents, L = from, LM = to, SS = GameEnums.StoreSections.HomeScreen, P = name,
                OS = price == 0, Per = price == 0 ? 100 : 0
            },
        });
    }

    private static StoreBundle Common(int amount) =>
        new() { C1 = amount / 3, C2 = amount / 3, C3 = amount - 2 * (amount / 3) };
}
