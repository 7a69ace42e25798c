/// <summary>A thing from the shop wherever it is spoken of.</summary>
public class StoreDialogBox : OfferDialogBox
{
    public void Show(StoreItem item) => Show(() => new StoreScreenBundleItem(item) { Look = null });
}
