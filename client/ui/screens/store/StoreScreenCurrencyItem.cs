using Career;

/// <summary>A pack of one currency for another.</summary>
public class StoreScreenCurrencyItem : UIElement
{
    public PrizePicture picture;
    public Label value, title, mark;
    public Node markObject;
    public UIPurchaseButton purchaseButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(160, 208);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Put("Picture", out picture).Along(96);
        ui.Plate(out mark).Fit(true, false).At(8, 8, 80, 24).As(out markObject);
        ui.Text(out value, "", Cut.NameM, align: Align.Centre).Along(22, 104, 8, 8);
        ui.Text(out title, "", Cut.Small, Ink.Soft, Align.Centre).Along(18, 128, 8, 8);
        ui.Add(out purchaseButton).AlongFoot(44, 8, 8, 8);
    }

    /// <param name="onBuy">Before the purchase begins.</param>
    public void Setup(StoreItem item, int size, Action onBuy)
    {
        var (sign, currency, amount) = item.bundle switch
        {
            { MN: > 0 and var money } => ("cash", CurrencyType.Money, GameUtility.Cash(money, won: true)),
            { IR: > 0 and var research } => ("instant", CurrencyType.InstantResearchTokens, $"{UIConstants.INSTANT_RESEARCH_TOKEN_ICON} +{research}"),
            var bundle => ("token", CurrencyType.Tokens, $"{UIConstants.TOKEN_ICON} +{bundle?.PT}"),
        };
        (picture.Icon, picture.Colour, picture.Amount) = (sign, CurrencyColours.Of(currency), size + 1);
        value.Text = amount;
        title.Say(item.CVN_ID);
        mark.Text = StoreScreenBundleItem.MarkOf(item) ?? "";
        markObject.SetActive(mark.Text.Length > 0);
        purchaseButton.Setup(item, () =>
        {
            onBuy();
            StoreScreenBundleItem.Buy(item);
        });
        purchaseButton.title.SetActive(false);
    }
}
