/*
 * Indexes the cards of one balance asset by ID, answers lookups and filtered lists from it, and
 * turns stats, traits and cards into texts and icons. OnAssetBundlesLoaded has to run first: until
 * it finds the asset, lookups give null and lists are empty. ProcessAllCardsForSeriesUnlocks then
 * passes drivers and strategies to the series manager and sets the counts that GetNumberOf
 * returns. The static class keeps parallel arrays in one order of stats, and its extension members
 * ask the global trait and atlas managers on each access.
 */
using Career;
using DriverStats = Career.DriverBalanceData.DriverStats;

/// <summary>The data of all cards: names, stats, traits and costs. It is shared, and never changes.</summary>
public sealed class BalanceDataManager
{
    /// <summary>
    /// Null before loading and after a load that found no asset; the readers below turn that into
    /// null, an empty list or 0.
    /// </summary>
    private BalanceDataAsset? mBalanceData;
    /// <summary>
    /// Holds all three kinds of cards in one index. The ordinal comparer makes IDs that differ only
    /// in case separate cards.
    /// </summary>
    private readonly Dictionary<string, BalanceData> mBalanceDataByCardID = new(StringComparer.Ordinal);
    /// <summary>
    /// Set only by ProcessAllCardsForSeriesUnlocks, so they stay 0 until it has run with a loaded
    /// asset.
    /// </summary>
    private int mNumberOfValidDriverCards, mNumberOfValidStrategyCards, mNumberOfValidEngineCards;

    /// <summary>An asset from a bundle; null if the bundle doesn't have it.</summary>
    public static T? LoadBalanceData<T>(string filename, string asset_bundle_name, string editor_debug_key = "")
        where T : class =>
        AssetBundleManager.instance.GetAsset<T>(filename, asset_bundle_name);

    /// <summary>
    /// Parses nothing itself: the name is looked up as an asset of type T in the bundle with the
    /// card data.
    /// </summary>
    public static T? ReadAnyJSONFile<T>(string file_name) where T : class =>
        LoadBalanceData<T>(file_name, AssetBundleNames.CARD_BALANCE_DATA);

    public void OnAssetBundlesLoaded()
    {
        mBalanceData = LoadBalanceData<BalanceDataAsset>("BalanceData", AssetBundleNames.CARD_BALANCE_DATA);
        // Cleared before the null check, so that a reload without an asset can't leave cards of
        // the previous one in the index.
        mBalanceDataByCardID.Clear();
        if (mBalanceData == null) return;
        // TryAdd keeps the first card of an ID, where Add would throw. If a driver and an engine
        // share an ID, the driver is found, because drivers come first. Removed cards are indexed
        // too, so an ID that a player still owns can be resolved.
        foreach (var card in mBalanceData.Drivers.Concat<BalanceData>(mBalanceData.Strategies)
            .Concat(mBalanceData.Engines))
            mBalanceDataByCardID.TryAdd(card.ID, card);
    }

    /// <summary>
    /// The null check comes first because a dictionary throws on a null key. An unknown ID gives
    /// null.
    /// </summary>
    public BalanceData? GetBalanceData(string? item_id) =>
        item_id == null ? null : mBalanceDataByCardID.GetValueOrDefault(item_id);

    /// <summary>
    /// The cast yields null if the ID belongs to another kind of card, so a caller can't tell that
    /// case from an unknown ID.
    /// </summary>
    public DriverBalanceData? GetDriverBalanceData(string? item_id) => GetBalanceData(item_id) as DriverBalanceData;

    public StrategyBalanceData? GetStrategyBalanceData(string? item_id) =>
        GetBalanceData(item_id) as StrategyBalanceData;

    public EngineBalanceData? GetEngineBalanceData(string? item_id) => GetBalanceData(item_id) as EngineBalanceData;

    /// <summary>
    /// Not filtered: removed drivers are included, and callers such as GetAllDriversFromSeries
    /// leave them out themselves.
    /// </summary>
    public List<DriverBalanceData> drivers => mBalanceData?.Drivers ?? [];
    public List<EngineBalanceData> GetAllEngineBalanceData() => mBalanceData?.Engines ?? [];

    /// <summary>
    /// Builds a new list on each call, so a caller may sort or change it without affecting the
    /// asset's list.
    /// </summary>
    public List<StrategyBalanceData> GetAllValidStrategyCards() =>
        [.. (mBalanceData?.Strategies ?? []).Where(card => !card.Removed)];

    /// <summary>
    /// Matches one series exactly: for series 3, a driver of series 2 is left out.
    /// </summary>
    public List<DriverBalanceData> GetAllDriversFromSeries(int series) =>
        [.. drivers.Where(driver => !driver.Removed && driver.Series == series)];

    /// <summary>All drivers who can be signed and don't drive for the player already.</summary>
    public List<DriverBalanceData> GetAllDriversNotInTeam()
    {
        // Needs a running game with a player. An empty seat gives a null ID, which rules out no
        // driver who has one.
        var team = Game.instance.player.team;
        return
        [
            .. drivers.Where(driver => driver is { InventoryDriver: true, Removed: false }
                && driver.ID != team.driver1?.itemId && driver.ID != team.driver2?.itemId)
        ];
    }

    public int GetNumberOf(InventoryItemType filter_card_type) => filter_card_type switch
    {
        InventoryItemType.Driver => mNumberOfValidDriverCards,
        InventoryItemType.Strategy => mNumberOfValidStrategyCards,
        InventoryItemType.Engine => mNumberOfValidEngineCards,
        _ => 0,
    };

    /// <summary>Collects for each series the cards that it unlocks.</summary>
    public void ProcessAllCardsForSeriesUnlocks()
    {
        // Reset before the null check, so a repeated call doesn't add to old counts and a missing
        // asset leaves them at 0.
        mNumberOfValidDriverCards = mNumberOfValidStrategyCards = mNumberOfValidEngineCards = 0;
        if (mBalanceData == null) return;
        var series = Game.instance.seriesManager;
        foreach (var driver in mBalanceData.Drivers.Where(card => !card.Removed))
        {
            series.AddDriverUnlockedByClass(driver);
            mNumberOfValidDriverCards++;
        }
        foreach (var strategy in mBalanceData.Strategies.Where(card => !card.Removed))
        {
            series.AddStrategyUnlockedByClass(strategy);
            mNumberOfValidStrategyCards++;
        }
        // Engines are only counted; unlike the other two kinds, they aren't passed to the series
        // manager here.
        mNumberOfValidEngineCards = mBalanceData.Engines.Count(card => !card.Removed);
    }
}

/// <summary>
/// The texts and icons with which pages show the stats of drivers
/// and cars, and the cards for drivers, strategies and engines.
/// </summary>
public static class DriverAndCarTexts
{
    /// <summary>
    /// The numeric value of a DriverStats member is the position here, so a change of order in the
    /// enum needs the same change in this array.
    /// </summary>
    private static readonly string[] DriverStatTextKeys =
        [Texts.Overtaking, Texts.Defending, Texts.Smoothness, Texts.RacePace, Texts.Qualifying, Texts.Starts];

    /// <summary>
    /// Same order as DriverStatTextKeys, though the names differ: the "Speed" icon belongs to race
    /// pace and "Consistency" to qualifying.
    /// </summary>
    public static readonly string[] DriverStatsIcons =
    [
        "Icons-Card_StatIcons_Overtaking", "Icons-Card_StatIcons_Defending", "Icons-Card_StatIcons_Smoothness",
        "Icons-Card_StatIcons_Speed", "Icons-Card_StatIcons_Consistency", "Icons-Card_StatIcons_RaceStarts",
    ];

    public static readonly string[] DriverStatDescriptions =
    [
        Texts.Overtaking, Texts.Defending, Texts.Smoothness, Texts.RacePace, Texts.Qualifying, Texts.Starts,
    ];

    /// <summary>
    /// Plain names instead of text keys, so they don't vary with the player's language.
    /// </summary>
    public static readonly string[] DriverAnalyticsName =
        ["Overtaking", "Defending", "Smoothness", "Race", "Qualifying", "Starts"];

    /// <summary>
    /// A value outside the array, such as -1 or 6, gives an empty string instead of an exception.
    /// </summary>
    public static string GetLocalisationString(DriverStats stat) =>
        DriverStatTextKeys.ElementAtOrDefault((int)stat) ?? "";

    /// <summary>
    /// Overall is answered first because DriverStats has no counterpart for it; the conversion
    /// would turn it into Count.
    /// </summary>
    public static string GetLocalisationString(DriverStat stat) =>
        stat == DriverStat.Overall ? Texts.Overall : GetLocalisationString(stat.ToBalanceDataStat());

    public static string GetLocalisationString(CarStat stat) => stat switch
    {
        CarStat.Performance => Texts.Performance,
        CarStat.Reliability => Texts.Reliability,
        CarStat.FuelEfficiency => Texts.FuelEfficiency,
        _ => "",
    };

    /// <summary>
    /// Maps by name, so the two enums may number their members differently. ToSimStat reverses it
    /// for the six stats only: Overall becomes Count and comes back as DriverStat.Count.
    /// </summary>
    public static DriverStats ToBalanceDataStat(this DriverStat stat) => stat switch
    {
        DriverStat.Overtaking => DriverStats.Overtaking,
        DriverStat.Defending => DriverStats.Defending,
        DriverStat.Qualifying => DriverStats.Qualifying,
        DriverStat.Race => DriverStats.Race,
        DriverStat.Smoothness => DriverStats.Smoothness,
        DriverStat.Starts => DriverStats.Starts,
        _ => DriverStats.Count,
    };

    public static DriverStat ToSimStat(this DriverStats stat) => stat switch
    {
        DriverStats.Overtaking => DriverStat.Overtaking,
        DriverStats.Defending => DriverStat.Defending,
        DriverStats.Smoothness => DriverStat.Smoothness,
        DriverStats.Race => DriverStat.Race,
        DriverStats.Qualifying => DriverStat.Qualifying,
        DriverStats.Starts => DriverStat.Starts,
        _ => DriverStat.Count,
    };

    extension(DriverBalanceData driver)
    {
        // Only the first ID counts as permanent; a driver without trait IDs gives null.
        public BaseTrait? GetPermanentTrait() =>
            driver.TraitIds is [var first, ..] ? Game.instance.traitManager.GetTrait(first) : null;
    }

    extension(StrategyBalanceData strategy)
    {
        public BaseTrait? trait => Game.instance.traitManager.GetTrait(strategy.TraitID);
        /// <summary>The key of the translated text with the card's name, not the name itself.</summary>
        public string Name => strategy.trait?.name ?? "";
        public string Tip => strategy.trait?.tip ?? "";

        public void SetShortDescription(Label? inLabel)
        {
            // Without a label or a trait nothing is written, so the label keeps its previous text.
            if (inLabel != null && strategy.trait is { } trait)
                inLabel.Text = Localisation.Localise(trait.cardDescription, trait.SetupLocalisation());
        }
    }

    extension(EngineBalanceData engine)
    {
        public Sprite? GetIcon() =>
            App.instance.atlasManager.GetSprite(AtlasManager.Atlas.Frontend, $"Engine-Engine{engine.Logo}");

        // A Sprite of 3 gives "Engine3Small" for the small icon and "Engine3" otherwise. GetIcon
        // uses Logo and another atlas instead.
        public Sprite? GetEngineSprite(bool inSmallIcon) =>
            App.instance.atlasManager.GetSprite(AtlasManager.Atlas.Engines,
                $"Engine{engine.Sprite}{(inSmallIcon ? "Small" : "")}");
    }

    extension(BalanceData card)
    {
        /// <summary>The card's name in the shop: the full name of a driver, otherwise the key of a text.</summary>
        public string GetStoreLocString() => card switch
        {
            DriverBalanceData driver => driver.FullName,
            StrategyBalanceData strategy => strategy.Name,
            EngineBalanceData engine => engine.Name,
            _ => "",
        };
    }
}
