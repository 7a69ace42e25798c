/*
 * Shows one currency pack: Setup tells from the bundle whether it is a money or a token pack, and
 * fills the picture, amount, name and purchase button to match.
 */
using Career;

/// <summary>A pack of one currency for another.</summary>
public class StoreScreenCurrencyItem : UIElement
{
    public PrizePicture picture;
    public Label value, title;
    public UIPurchaseButton purchaseButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(160, 208);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Put("Picture", out picture).Along(96);
        ui.Text(out value, "", Cut.NameM, align: Align.Centre).Along(22, 104, 8, 8);
        ui.Text(out title, "", Cut.Small, Ink.Soft, Align.Centre).Along(18, 128, 8, 8);
        ui.Add(out purchaseButton).AlongFoot(44, 8, 8, 8);
        purchaseButton.showFinanceDialogBox = false;
    }

    public void Setup(StoreItem item, int size, Action buy)
    {
        // Only an MN above 0 makes this a money pack. A missing bundle, null or 0 makes it a token
        // pack.
        var money = item.bundle?.MN is > 0;
        (picture.Icon, picture.Colour, picture.Amount) = (money ? "cash" : "token", CurrencyColours.Of(money ? CurrencyType.Money : CurrencyType.Tokens), size + 1);
        // Multiplying by a long keeps big packs from overflowing an int. An MN of 5 shows as five
        // thousand.
        value.Text = money ? $"{UIConstants.CASH_ICON} {(item.bundle!.MN ?? 0) * 1000L:N0}" : $"{UIConstants.TOKEN_ICON} {item.bundle?.PT}";
        title.Say(item.CVN_ID);
        purchaseButton.Setup(item, buy);
        purchaseButton.title.SetActive(false);
    }
}
