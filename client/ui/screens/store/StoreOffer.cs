using Career;
using SkiaSharp;

/// <summary>An offer in the shop: its title, its contents, and what its button does.</summary>
public class StoreOffer
{
    public string Title = "", Text = "";
    public string Icon = "cash", ButtonText = Texts.Buy;
    public SKColor Colour = Theme.Good;
    public int Amount = 1;
    public bool ShouldShowGoodsInCrate, Owned;

    /// <summary>Whether the offer is free and can be collected now.</summary>
    public bool CanBeCollected;

    /// <summary>
    /// For offers of experience: how much the driver would have after the purchase (<c>Total</c>), how much of it he
    /// would gain (<c>Gain</c>), and how much his next level requires (<c>Most</c>). Null for all other offers.
    /// </summary>
    public (int Total, int Gain, int Most)? DriverExperienceAfterPurchase;

    /// <summary>Whether the button is disabled for now, for example until the next free reward.</summary>
    public bool Closed;
    public LiveryPropertiesEntry? Car;
    public ShopBundleScenery Background;

    /// <summary>
    /// The cosmetic item that is shown as the offer's picture; null if the offer has another picture.
    /// </summary>
    public (CosmeticType Type, string Id)? Cosmetic;
    public List<(string Icon, SKColor Colour, string Text)> Contents = [];

    /// <summary>The driver who gains the experience that this offer sells; null for all other offers.</summary>
    public DriverCardData? Driver;

    /// <summary>The price; null if the button only opens another page.</summary>
    public Transaction? Price;
    public Action OnPress = () => { };

    /// <summary>
    /// When the offer ends; null if it has no end. <see cref="HasCountdown"/> says whether the remaining time is shown.
    /// </summary>
    public DateTime? EndTime;
    public bool HasCountdown = true;

    /// <summary>When the sale ends and the usual price is back; null without a sale.</summary>
    public DateTime? SaleEndTime;

    /// <summary>A short text on the picture that recommends the offer, such as its discount; otherwise null.</summary>
    public string? Mark;

    /// <summary>Shows the bundle's liveries before the purchase; null if there are none to look at.</summary>
    public Action? OnPreview;

    /// <summary>
    /// Opens the page where the player can use a cosmetic item that he already owns; null for all other offers.
    /// </summary>
    public Action? OpenPageToUseOwnedItem;

    public bool IsOver => !Owned && EndTime <= Services.Current.Clock.UtcNow;
    public bool IsSaleOver => SaleEndTime <= Services.Current.Clock.UtcNow;

    /// <summary>Adds a reward to the contents. The first one is also the offer's picture.</summary>
    /// <param name="amount">The amount, if the reward is a currency. From 100 on, the icon shows a pile of it.</param>
    protected void AddReward(RewardLook reward, int amount = 0)
    {
        if (Contents.TrueForAll(content => content.Icon == "paint"))
        {
            Icon = reward.Sign;
            Colour = reward.Colour;
            Amount = reward.Amount;
        }
        Contents.Add((
            amount < 100
                ? reward.Sign
                : reward.Sign switch { "cash" => "cashes", "token" => "tokens", var iconName => iconName },
            reward.Colour, reward.Value));
    }

    public void ShowCosmetic(CosmeticDetailsItem item)
    {
        item.SetActive(Cosmetic != null && Car == null);
        if (Cosmetic is var (type, id) && Car == null) item.Setup(id, type);
    }
}
