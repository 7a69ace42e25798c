using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>An item in the shop, with its price and its contents.</summary>
public sealed class StoreItem(Career.StoreItem item, string store)
{
    /// <summary>Seconds before the end of a sale in which its price isn't shown any more.</summary>
    private const double MinSecondsLeftToShowSale = 10;

    private readonly StoreItemDetails _details = JsonHelper.FromJson<StoreItemDetails>(item.CustomData);

    public string itemId => item.ItemId;
    public string storeID => store;
    public Sections section => _details.SS;
    public StoreBundle? bundle => _details.B;

    /// <summary>The text key of the item's name.</summary>
    public string CVN_ID => _details.P ?? "";
    public int minRank => _details.L;
    public int maxRank => _details.LM;

    public int moneyPrice => Price(CurrencyType.Money);
    public int tokensPrice => Price(CurrencyType.Tokens);
    public int eventCurrencyPrice => Price(CurrencyType.EventCurrency);

    /// <summary>
    /// How many times the usual amount the item contains, shown as "x3"; 0 if there is nothing to show.
    /// </summary>
    public int XV => _details.XV;

    /// <summary>The discount in per cent; with 100, the item is free.</summary>
    public int salePercentage => _details.Per;
    public DateTime? saleEndTime => _details.SaleEndTime;
    public bool isOnSale => _details.OS && (_details.SaleEndTime is not { } end
        || (end - Services.Current.Clock.UtcNow).TotalSeconds > MinSecondsLeftToShowSale);

    /// <summary>The price that is charged: only the first one, if the item has several.</summary>
    public (CurrencyType Currency, int Amount) price => moneyPrice > 0 ? (CurrencyType.Money, moneyPrice)
        : tokensPrice > 0 ? (CurrencyType.Tokens, tokensPrice)
        : eventCurrencyPrice > 0 ? (CurrencyType.EventCurrency, eventCurrencyPrice)
        : (CurrencyType.Money, 0);

    /// <summary>Whether the item is sold on desktops. Some are only sold on phones.</summary>
    public bool IsValidOnPlatform() => _details.Platform == GameEnums.StorePlatform.Universal;

    public bool IsAvailableForRank(int series) => _details.IsAvailableForRank(series);

    private int Price(CurrencyType currency) =>
        (int)item.VirtualCurrencyPrices.GetValueOrDefault(Currencies.CurrencyID[(int)currency]);
}
