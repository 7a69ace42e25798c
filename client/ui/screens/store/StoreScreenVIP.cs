/// <summary>Memberships for those who have none; for a member his pay of the day, and the time until the next one or, while it waits, until his membership ends.</summary>
public sealed class StoreScreenVIP : StoreOffer
{
    private StoreScreenVIP()
    {
        var vip = Game.instance.vipManager;
        var nextPay = DateTime.MinValue;
        var (member, waits) = (vip.HasVIPToken(), vip.HasVIPToCollect(ref nextPay));
        (Title, Icon, Colour) = (Localisation.Localise(member ? Texts.Membership : Texts.Memberships), "crown", Theme.Gold);
        var pay = vip.TryGetCurrentVipData() ?? new();
        Text = waits ? $"{GameUtility.Cash(pay.Money)}  {UIConstants.TOKEN_ICON} {pay.Tokens}" : Localisation.Localise(member ? Texts.NextPayTomorrow : Texts.DaysOfPay);
        (Verb, Ends) = (waits ? Texts.Collect : Texts.HaveALook, !member ? null : !waits ? nextPay : vip.HasLifetimeVIP() ? null : vip.GetVIPExpirationTime());
        Closed = waits && Game.instance.raceQueueManager.isInQueue;
        Press = () =>
        {
            if (waits) vip.CollectVIP(null, Game.instance.storeManager.RefreshStoreScreen);
            else VIPDialogBox.ShowOffers();
        };
    }

    public static IEnumerable<StoreOffer> All()
    {
        if (StoreShelves.Available(GameEnums.StoreSections.Subscrption).Any() || Game.instance.vipManager.HasVIPToken()) yield return new StoreScreenVIP();
    }
}
