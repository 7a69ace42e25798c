/// <summary>Sells a single item of the shop in a dialog, so that the player can stay on the current page.</summary>
public class StoreDialogBox : OfferDialogBox
{
    public void Show(StoreItem item) => Show(() => new StoreScreenBundleItem(item) { OnPreview = null });
}
