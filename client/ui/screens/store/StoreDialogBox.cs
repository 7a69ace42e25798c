/// <summary>Sells an item of the shop on another page.</summary>
public class StoreDialogBox : OfferDialogBox
{
    public void Show(StoreItem item) => Show(() => new StoreScreenBundleItem(item) { OnPreview = null });
}
