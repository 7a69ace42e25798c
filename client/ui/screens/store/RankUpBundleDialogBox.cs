/// <summary>An offer that the player gets once when he has reached a new series.</summary>
public class RankUpBundleDialogBox : OpenAppBundleDialogBox
{
    private static StoreItem? Bundle =>
        StoreItemAvailability.Available(GameEnums.StoreSections.PromotionDeals).FirstOrDefault();

    public static bool IsBundleAvailable() => Game.IsActive() && Bundle != null;

    public void Show()
    {
        if (Bundle is { } bundle) Show(() => new StoreScreenPromotionDeal(bundle));
    }
}
