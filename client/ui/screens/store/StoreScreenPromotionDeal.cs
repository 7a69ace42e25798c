/// <summary>
/// A cheap offer that a player gets for two days after he has reached a new
/// series. Its picture shows the trophy of the series that he has left.
/// </summary>
public sealed class StoreScreenPromotionDeal : StoreScreenBundleItem
{
    public StoreScreenPromotionDeal(StoreItem item) : base(item)
    {
        Price!.itemName = Localisation.Pair(Title, Text);
        if (Game.instance.seriesManager.GetSeriesData(item.minRank - 1) is { } left)
        {
            Background = ShopBundleScenery.Laurels;
            Icon = "trophy";
            Colour = Theme.Series[left.ID];
        }
    }
}
