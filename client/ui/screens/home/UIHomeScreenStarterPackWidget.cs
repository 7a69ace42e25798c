using Sections = Career.GameEnums.StoreSections;

/// <summary>The button to the starter packs. Each can be bought once, the second only after the first.</summary>
public class UIHomeScreenStarterPackWidget : HomeScreenShopButton
{
    public bool UpdateState()
    {
        if (StoreItemAvailability.Available(Sections.Starter1)
                .Concat(StoreItemAvailability.Available(Sections.Starter2)).FirstOrDefault() is not { } pack)
            return false;
        ShowOffer("pack", Theme.Amber, pack.CVN_ID,
            () => StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.StarterPacks));
        return true;
    }
}
