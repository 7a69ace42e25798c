using Career;
using Sections = Career.GameEnums.StoreSections;

/// <summary>One of today's offers; each time that home is entered another has its turn.</summary>
public class UIHomeScreenDynamicBanner : ShopDoorSign
{
    private StoreItem? mItem;
    private LiveryPropertiesEntry? mLivery;

    public void Setup()
    {
        // The packs for beginners have a button of their own.
        var section = Game.instance.upsellManager.GetUpsellSection(true, withStarterPacks: false);
        mLivery = section == Sections.Liveries ? UpsellManager.TryGetRandomLiveryToUpsell() : null;
        mItem = mLivery == null && section != Sections.Count ? UpsellManager.TryGetUpsellItem(section) : null;
        var look = mLivery ?? (mItem?.bundle?.Li is [var first, ..] ? CarRenderManager.instance.GetLivery(first) : null);
        car.SetActive(look != null);
        if (look != null) (car.Livery, car.Series) = (CarLooks.Of(look), CarLooks.Shape(look));
        if (mLivery != null) Say("paint", Theme.Bone, mLivery.NameCVNID, () => UIManager.instance.ChangeScreenFull(UIScreenType.LiveryStoreScreen, UIManager.ScreenTransition.Fade, .5f));
        else if (mItem is { } item) Say("tag", Theme.Bone, item.CVN_ID, () => StoreScreen.OpenWithSegment(StoreScreen.SegmentOf(item.section)));
    }

    /// <summary>What has been bought or has run out is offered no longer.</summary>
    public bool UpdateState() => mLivery != null ? StoreShelves.LiveriesOfDay().Contains(mLivery) && !InventoryManager.IsLiveryOwned(mLivery.ID) : mItem != null && StoreShelves.IsAvailable(mItem);
}
