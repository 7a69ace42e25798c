using Career;

/// <summary>One offer of the shop by itself, with its car, its contents and its price.</summary>
public abstract class OfferDialogBox : UIDialogBox
{
    public StoreScreenLead bundleItem;

    protected override void Layout(Ui ui) => ui.WideDialog(512, 556, dialog =>
    {
        showFinanceTopBar = true;
        dialog.Panel.Add(out bundleItem).Fill();
        dialog.Close(out var close);
        backButtons = [close];
    });

    /// <summary>What is bought or looked at here ends the offer.</summary>
    protected void Show(StoreOffer offer)
    {
        var press = offer.Press;
        (offer.Look, offer.Press) = (null, () =>
        {
            base.Hide();
            press();
        });
        bundleItem.Setup(offer);
        Open();
    }

    public override void OnBackButton() => Hide();
}

/// <summary>A thing from the shop wherever it is spoken of.</summary>
public class StoreDialogBox : OfferDialogBox
{
    public void Show(StoreItem item) => Show(StoreOffer.Of(item));
}

/// <summary>An offer that comes by itself. When it goes, the next news has its turn.</summary>
public class OpenAppBundleDialogBox : OfferDialogBox
{
    public void Show(StoreItem item) => Show(StoreOffer.Of(item));

    public void Show(LiveryPropertiesEntry livery) => Show(new StoreOffer
    {
        Title = Localisation.Localise(livery.NameCVNID), Text = Localisation.Localise(Texts.TodayInShop), Car = livery, Verb = Texts.HaveALook,
        Ends = TitleDataManager.GetNextDailyTickTime(), Press = () => UIManager.instance.ChangeScreenFull(UIScreenType.LiveryStoreScreen, UIManager.ScreenTransition.Fade, .5f),
    });

    public override void Hide()
    {
        base.Hide();
        if (UIManager.instance.currentScreen?.screenType == UIScreenType.HomeScreen) Game.instance.popupNotificationQueue.ShowNextNotification();
    }
}

/// <summary>The offer for a new series, once, when the player has reached it.</summary>
public class RankUpBundleDialogBox : OpenAppBundleDialogBox
{
    private static StoreItem? Bundle => StoreShelves.Available(GameEnums.StoreSections.PromotionDeals).FirstOrDefault();

    public static bool IsBundleAvailable() => Game.IsActive() && Bundle != null;

    public void Show()
    {
        if (Bundle is { } bundle) Show(bundle);
    }
}

/// <summary>A present of money from the makers of the game.</summary>
public class GlobalRefundDialogBox : UIDialogBox
{
    public const string DeveloperGift_Collect = "DeveloperGift_Collect_2024.1.0";

    public sealed class GiftResult : PlayerRewardResult { public List<string>? gifts; }

    public RewardCell gift;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Panel.Add(out gift).Along(220, 60, 48, 48).Loose();
        dialog.Content.Space(300);
        dialog.Title(Texts.GiftTitle, centred: true);
        dialog.Body(Texts.GiftText);
        dialog.Action(out continueButton, Texts.Collect);
    });

    public void Show()
    {
        gift.Setup(RewardFaces.Currency(CurrencyType.Money, Game.instance.titleDataManager.balanceDataTable.refundAmount), RewardLook.Ahead);
        continueButtonInteractable = true;
        Open();
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        BackendCalls.Send<GiftResult>(DeveloperGift_Collect, new RequestBase(), result =>
        {
            var money = Payout.Take(result);
            if (result.gifts != null) Game.instance.userDataManager.SetDevGifts(result.gifts);
            money.Fly(gift.Node, Close);
        }, Close, waits: true);
    }

    private void Close()
    {
        Hide();
        if (UIManager.instance.currentScreen?.screenType == UIScreenType.HomeScreen) Game.instance.popupNotificationQueue.ShowNextNotification();
    }
}
