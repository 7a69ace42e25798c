/// <summary>A cheap offer for the two days after the player has reached a new series. Its picture shows the trophy of the previous one.</summary>
public sealed class StoreScreenPromotionDeal : StoreScreenBundleItem
{
    public StoreScreenPromotionDeal(StoreItem item) : base(item)
    {
        Price!.itemName = Localisation.Pair(Title, Text);
        if (Game.instance.seriesManager.GetSeriesData(item.minRank - 1) is { } left) (Background, Icon, Colour) = (BundleScenery.Laurels, "trophy", Theme.Series[left.ID]);
    }
}
