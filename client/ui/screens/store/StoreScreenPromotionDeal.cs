/// <summary>Two days of a good price for whoever has just reached a series. The trophy of the one that he left stands on it.</summary>
public sealed class StoreScreenPromotionDeal : StoreScreenBundleItem
{
    public StoreScreenPromotionDeal(StoreItem item) : base(item)
    {
        Price!.what = Localisation.Pair(Title, Text);
        if (Game.instance.seriesManager.GetSeriesData(item.minRank - 1) is { } left) (Place, Icon, Colour) = (BundlePlace.Laurels, "trophy", Theme.Series[left.ID]);
    }
}
