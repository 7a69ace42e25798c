using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>One of today's offers from the shop. Each visit to the home screen shows another one.</summary>
public class UIHomeScreenDynamicBanner : StoreScreenItem
{
    private StoreItem? mItem;
    private LiveryPropertiesEntry? mLivery;

    /// <summary>
    /// Moves the images up, because this card isn't as tall as the same card in the shop.
    /// Otherwise, the remaining time would cover a badge, and the preview button would cover a car.
    /// </summary>
    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        new PlacedElement(cosmetic.Node).Fill(0, 10, 84, 122);
        new PlacedElement(carRender.Node).BottomLeft(10, 92, 204, 116);
    }

    public void Setup()
    {
        var section = Game.instance.upsellManager.GetUpsellSection(true);
        mLivery = section == Sections.Liveries ? UpsellManager.TryGetRandomLiveryToUpsell() : null;
        mItem = mLivery == null && section != Sections.Count ? UpsellManager.TryGetUpsellItem(section) : null;
        Fill();
    }

    private void Fill()
    {
        if (mLivery != null)
            Setup(LiveryStoreWidget.CreateOffer(mLivery));
        else if (mItem != null)
            Setup(mItem.section == Sections.PromotionDeals
                ? new StoreScreenPromotionDeal(mItem)
                : StoreScreenBundleItem.CreatePopupOffer(mItem));
    }

    /// <summary>Updates the price and the button. Returns whether the offer is still available.</summary>
    public bool UpdateState()
    {
        if (offer.IsSaleOver) Fill();
        purchaseButton.SetInteractable(!Game.instance.raceQueueManager.isInQueue);
        return mLivery != null
            ? StoreItemAvailability.GetTodaysLiveries().Contains(mLivery) && !InventoryManager.IsLiveryOwned(mLivery.ID)
            : mItem != null && StoreItemAvailability.IsAvailable(mItem);
    }
}
