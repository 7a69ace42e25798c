using Career;

/// <summary>An offer that comes by itself. When it goes, the next news has its turn.</summary>
public class OpenAppBundleDialogBox : OfferDialogBox
{
    public void Show(StoreItem item) => Show(new StoreScreenBundleItem(item));

    public void Show(LiveryPropertiesEntry livery) => Show(new StoreOffer
    {
        Title = Localisation.Localise(livery.NameCVNID), Text = Localisation.Localise(Texts.TodayInShop), Car = livery, Verb = Texts.HaveALook,
        Ends = TitleDataManager.GetNextDailyTickTime(), Press = () => UIManager.instance.ChangeScreenFull(UIScreenType.LiveryStoreScreen, UIManager.ScreenTransition.Fade, .5f),
    });

    public override void Hide()
    {
        base.Hide();
        Game.instance.popupNotificationQueue.ShowNextAtHome();
    }
}
