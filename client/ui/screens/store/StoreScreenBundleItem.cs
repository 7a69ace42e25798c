using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>The offer for an item in the shop's catalogue: a bundle, a car, or a deal for a limited time.</summary>
public class StoreScreenBundleItem : StoreOffer
{
    protected StoreItem Item { get; }

    public StoreScreenBundleItem(StoreItem item)
    {
        Item = item;
        var (bundle, (currency, price)) = (item.bundle ?? new(), item.price);
        Title = Localisation.Localise(item.CVN_ID);
        Owned = StoreItemAvailability.IsOwnedOrBought(item);
        OnPress = () => Buy(item);
        Background = GetBackground(item);
        Price = new()
        {
            title = item.CVN_ID,
            money = currency == CurrencyType.Money ? price : 0,
            tokens = currency == CurrencyType.Tokens ? price : 0,
            eventCurrency = currency == CurrencyType.EventCurrency ? price : 0,
        };
        Mark = GetDiscountText(item);
        if (item.section == Sections.PromotionDeals)
            EndTime = Owned ? null : Game.instance.userDataManager.localRankDealEndTime;
        // Shows no end time if the player already owns the item, because he can't buy it a second time anyway.
        else if (Game.instance.storeManager.dailyDeals.IsItemPartOfDealActive(item)
            && !Game.instance.inventoryManager.DoesPlayerOwnBundle(item))
            EndTime = Game.instance.storeManager.dailyDeals.GetDealEndTime(item);
        HasCountdown = item.section is Sections.PromotionDeals or Sections.Weekly or Sections.HomeScreen;
        SaleEndTime = item.isOnSale ? item.saleEndTime : null;
        List(bundle);
        Text = DescribeContents(bundle);
        if (item.section is Sections.LiveryBundles or Sections.ClassicCar or Sections.SixtiesCar or Sections.FormulaE)
            OnPreview = PreviewLiveries;
        if (Owned && Cosmetic is var (type, id) && Car == null)
            OpenPageToUseOwnedItem = () => EditProfileScreen.OpenAtTab(type, id);
    }

    /// <summary>
    /// Returns a text that advertises an item: its discount, and how many times the
    /// usual amount it contains, such as "x2". Null if the item offers neither.
    /// </summary>
    public static string? GetDiscountText(StoreItem item)
    {
        var discountTextKey =
            item.salePercentage switch { 0 => Texts.SpecialOffer, 100 => Texts.Free, _ => Texts.PercentLess };
        string?[] texts =
        [
            item.isOnSale ? Localisation.Format(discountTextKey, item.salePercentage) : null,
            item.XV > 0 ? $"x{item.XV:N0}" : null
        ];
        return texts.Any(text => text != null) ? string.Join("  ", texts.OfType<string>()) : null;
    }

    /// <summary>
    /// Creates the offer for a dialog that the game opens by itself. In such a dialog,
    /// packs for beginners and for promoted players show a garage as their background.
    /// </summary>
    public static StoreScreenBundleItem CreatePopupOffer(StoreItem item)
    {
        var offer = new StoreScreenBundleItem(item);
        if (item.section is Sections.Starter1 or Sections.PromotionDeals) offer.Background = ShopBundleScenery.Garage;
        return offer;
    }

    private void List(StoreBundle bundle)
    {
        var carRenderManager = CarRenderManager.instance;
        foreach (var vehicle in bundle.Ve ?? [])
            if (carRenderManager.GetVehicle(vehicle) is { } car)
                Contents.Add(("garage", Theme.FromHex("6CB6FF"), Localisation.Localise(car.nameCVNID)));
        foreach (var livery in bundle.Li ?? [])
        {
            if (carRenderManager.GetLivery(livery) is not { } liveryEntry) continue;
            Car ??= liveryEntry;
            Contents.Add(("paint", Theme.FromHex("7FE0D2"), Localisation.Localise(liveryEntry.NameCVNID)));
        }
        if (bundle.PT is > 0 and var tokens) AddReward(RewardLooks.Currency(CurrencyType.Tokens, tokens), tokens);
        if (bundle.MN is > 0 and var money) AddReward(RewardLooks.Currency(CurrencyType.Money, money), money);
        if (bundle.IR is > 0 and var research)
            AddReward(RewardLooks.Currency(CurrencyType.InstantResearchTokens, research));
        var materials = Materials(bundle);
        for (var kind = 0; kind < materials.Length; kind++)
            if (materials[kind] is > 0 and var count)
            {
                AddReward(RewardLooks.GetUpgradeMaterialLook(kind, count)
                    with
                    {
                        Value =
                        $"+{count:N0} {Localisation.Localise(Game.instance.titleDataManager.GetDevelopmentItemName(kind))}"
                    });
                ShouldShowGoodsInCrate = true;
            }
        foreach (var card in bundle.items ?? [])
            if (Game.instance.balanceDataManager.GetDriverBalanceData(card.I ?? "") is { } driver)
                Contents.Add(("helmet", Theme.FromHex("6CB6FF"), driver.FullName));
        AddCosmetics(CosmeticType.logo, bundle.Lo);
        AddCosmetics(CosmeticType.banner, bundle.Ba);
        AddCosmetics(CosmeticType.motto, bundle.Mo);
        AddCosmetics(CosmeticType.logobackground, bundle.Bg);
    }

    /// <summary>
    /// Adds cosmetic items to the contents. The first one is also the
    /// offer's picture, unless it is only the background of a badge.
    /// </summary>
    private void AddCosmetics(CosmeticType type, List<string>? cosmeticIds)
    {
        foreach (var cosmeticId in cosmeticIds ?? [])
        {
            Contents.Add((type == CosmeticType.motto ? "chat" : "star",
                RewardLooks.GetCosmeticItemLook(type, cosmeticId).Colour, RewardLooks.Name(type, cosmeticId)));
            if (Cosmetic == null && type != CosmeticType.logobackground)
            {
                Icon = "";
                Cosmetic = (type, cosmeticId);
            }
        }
    }

    private static int?[] Materials(StoreBundle bundle) =>
    [
        bundle.C1, bundle.C2, bundle.C3, bundle.R1, bundle.R2, bundle.R3, bundle.L1, bundle.L2, bundle.L3
    ];

    private string DescribeContents(StoreBundle bundle)
    {
        if (Car != null)
        {
            var liveryText = bundle.Ve?.Count > 0 ? Texts.CarWithLivery
                : bundle.Li?.Count > 1 ? Texts.LiveriesOnlyHere
                : Texts.Livery;
            return Localisation.Format(liveryText, bundle.Li?.Count ?? 0);
        }
        if (Materials(bundle).Sum() > 0)
            return string.Join("  ", [DescribeMaterials(Materials(bundle)), .. Currencies(bundle)]);
        if (bundle.Lo?.Count > 0) return Localisation.Localise(Texts.NewLogo);
        if (Currencies(bundle).Any()) return string.Join("  ", Currencies(bundle));
        if (Cosmetic is var (cosmeticType, _))
            return Localisation.Localise(cosmeticType == CosmeticType.banner ? Texts.NewBanner : Texts.NewMotto);
        return Contents.FirstOrDefault().Text ?? "";
    }

    /// <summary>Lists up to four materials with their icons; if there are more, the sum of each rarity.</summary>
    private static string DescribeMaterials(int?[] materials) => string.Join("  ",
        (materials.Count(amount => amount > 0) > 4
            ? materials.Chunk(3).Select((amounts, rarity) =>
                (Sign: DevelopmentItem.AllRarityIcons[rarity], Amount: amounts.Sum()))
            : materials.Select((amount, kind) => (Sign: DevelopmentItem.DevIcon[kind], Amount: amount)))
        .Where(one => one.Amount > 0).Select(one => $"{one.Sign} +{one.Amount}"));

    private static IEnumerable<string> Currencies(StoreBundle bundle)
    {
        if (bundle.PT is > 0 and var tokens) yield return $"{UIConstants.TOKEN_ICON} +{tokens:N0}";
        if (bundle.MN is > 0 and var money) yield return GameUtility.Cash(money, isGain: true);
        if (bundle.IR is > 0 and var research) yield return $"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} +{research:N0}";
    }

    private static ShopBundleScenery GetBackground(StoreItem item) => item.itemId switch
    {
        _ when item.bundle is { } bundle && Materials(bundle).Sum() > 0 => ShopBundleScenery.Storeroom,
        "pitstopbundle" => ShopBundleScenery.Garage,
        "polepositionbundle" => ShopBundleScenery.Grid,
        "victorybundle" => ShopBundleScenery.Podium,
        "pushtowinbundle" => ShopBundleScenery.Tunnel,
        "elitechampionbundle" => ShopBundleScenery.Laurels,
        "topspeedbundle" => ShopBundleScenery.Straight,
        "flyinglapbundle" => ShopBundleScenery.Corner,
        "blackwingsbundle" => ShopBundleScenery.Storm,
        _ => item.section switch
        {
            Sections.FormulaE => ShopBundleScenery.CityAtNight,
            Sections.Starter2 => ShopBundleScenery.NightStint,
            Sections.ClassicCar => ShopBundleScenery.Seaside,
            Sections.SixtiesCar => ShopBundleScenery.Meadow,
            // Packs of a currency have no picture as their background. They are shown side by side, and pictures
            // would distract the player from comparing the amounts.
            Sections.Money or Sections.Tokens or Sections.InstantResearch => ShopBundleScenery.None,
            _ => item.bundle switch
            {
                { PT: > 0, MN: > 0 } => ShopBundleScenery.Garage,
                { PT: > 0 } => ShopBundleScenery.Vault,
                { MN: > 0 } => ShopBundleScenery.Paddock,
                _ => ShopBundleScenery.None,
            },
        },
    };

    /// <summary>Opens a preview of the bundle's liveries, before the player buys it.</summary>
    private void PreviewLiveries()
    {
        if (Item.bundle?.Li is { Count: > 0 } liveries && CarRenderManager.instance.GetLivery(liveries[0]) is { } first
            && CarRenderManager.instance.GetVehicle(first.VehicleID) is { } vehicle)
            LiveryScreen.OpenWithVehicleDataAndPreviewLiveries(vehicle, liveries, LiveryScreen.Mode.Preview);
    }

    /// <summary>Buys an item. Once the backend has sold it, a dialog shows what the player has received.</summary>
    public static void Buy(StoreItem item) =>
        Game.instance.storeManager.PurchaseItem(item,
            payout => UIManager.instance.dialogBoxManager.GetDialog<PurchaseCompleteDialogBox>()
                ?.Show(payout, item.CVN_ID));
}
