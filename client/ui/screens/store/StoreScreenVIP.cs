/// <summary>
/// Offers memberships to a player who has none. A member collects his daily payment here; the countdown shows when the
/// next one comes or, while one can be collected, when his membership ends. A lifetime membership has no countdown.
/// </summary>
public sealed class StoreScreenVIP : StoreOffer
{
    private StoreScreenVIP()
    {
        var vip = Game.instance.vipManager;
        var nextPay = DateTime.MinValue;
        var (member, waits) = (vip.HasVIPToken(), vip.HasVIPToCollect(ref nextPay));
        (Title, Icon, Colour) = (Localisation.Localise(member ? Texts.Membership : Texts.Memberships), "crown", Theme.Gold);
        var pay = vip.TryGetCurrentVipData() ?? new();
        Text = waits ? $"{GameUtility.Cash(pay.Money, won: true)}  {UIConstants.TOKEN_ICON} +{pay.Tokens}" : Localisation.Localise(member ? Texts.NextPayTomorrow : Texts.DaysOfPay);
        (Verb, Ends) = (waits ? Texts.Collect : Texts.HaveALook, !member ? null : waits ? vip.GetVIPExpirationTime() : nextPay);
        if (member && vip.HasLifetimeVIP()) (Ends, Mark) = (null, Localisation.Localise(Texts.HaveOneForLife));
        Closed = waits && Game.instance.raceQueueManager.isInQueue;
        Waits = waits && !Closed;
        Press = () =>
        {
            if (waits) vip.CollectVIP(Game.instance.storeManager.RefreshStoreScreen, Game.instance.storeManager.RefreshStoreScreen);
            else VIPDialogBox.ShowOffers();
        };
    }

    public static IEnumerable<StoreOffer> All()
    {
        if (VIPDialogBox.HasOffers || Game.instance.vipManager.HasVIPToken()) yield return new StoreScreenVIP();
    }
}
