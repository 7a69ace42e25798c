/*
 * Shows one pack of money, research tokens or tokens as a small card with a picture, an amount, a
 * title, a discount badge and a purchase button. Layout creates the parts once, and Setup must
 * then fill them for a given item; it can be called again for another one. The purchase itself
 * goes through StoreScreenBundleItem.Buy.
 */
using Career;

/// <summary>A pack of one currency, which the player buys with another one.</summary>
public class StoreScreenCurrencyItem : UIElement
{
    public PrizePicture picture;
    public Label value, title, discountLabel;
    public Node discountBadge;
    public UIPurchaseButton purchaseButton;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(160, 208);
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Put("Picture", out picture).AlongTop(96);
        // Keeps the node of the tag as well as its label, so that Setup can hide the whole badge.
        ui.Tag(out discountLabel).FitToContent(true, false).At(8, 8, 80, 24).GetNode(out discountBadge);
        ui.Text(out value, "", TextStyles.NameMedium, alignment: Align.Centre).AlongTop(22, 104, 8, 8);
        ui.Text(out title, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongTop(18, 128, 8, 8);
        ui.Add(out purchaseButton).AlongBottom(44, 8, 8, 8);
    }

    /// <param name="onBuy">Called before the purchase begins.</param>
    public void Setup(StoreItem item, int size, Action onBuy)
    {
        // The order of the cases decides: money comes before research, and everything else,
        // including a missing bundle, is treated as tokens.
        var (iconName, currency, amount) = item.bundle switch
        {
            { MN: > 0 and var money } => ("cash", CurrencyType.Money, GameUtility.Cash(money, isGain: true)),
            { IR: > 0 and var research } => ("instant", CurrencyType.InstantResearchTokens,
                $"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} +{research}"),
            var bundle => ("token", CurrencyType.Tokens, $"{UIConstants.TOKEN_ICON} +{bundle?.PT}"),
        };
        picture.Icon = iconName;
        picture.Colour = CurrencyColours.GetCurrencyColour(currency);
        // size counts from 0, so the smallest value, 0, gives an amount of 1.
        picture.Amount = size + 1;
        value.Text = amount;
        title.SetLocalisedText(item.CVN_ID);
        // GetDiscountText returns null if there is nothing to advertise; the empty text then hides
        // the badge in the next step.
        discountLabel.Text = StoreScreenBundleItem.GetDiscountText(item) ?? "";
        discountBadge.SetActive(discountLabel.Text.Length > 0);
        purchaseButton.Setup(item, () =>
        {
            onBuy();
            StoreScreenBundleItem.Buy(item);
        });
        purchaseButton.title.SetActive(false);
    }
}
