/// <summary>
/// Sells memberships. A member collects his daily payment here instead. While a payment is ready, the countdown
/// shows when his membership ends; otherwise, when the next payment comes. A lifetime membership has no countdown.
/// </summary>
public sealed class StoreScreenVIP : StoreOffer
{
    private StoreScreenVIP()
    {
        var vip = Game.instance.vipManager;
        var nextPayoutTime = DateTime.MinValue;
        var isMember = vip.HasVIPToken();
        var canCollect = vip.HasVIPToCollect(ref nextPayoutTime);
        Title = Localisation.Localise(isMember ? Texts.Membership : Texts.Memberships);
        Icon = "crown";
        Colour = Theme.Gold;
        var pay = vip.TryGetCurrentVipData() ?? new();
        Text = canCollect
            ? $"{GameUtility.Cash(pay.Money, isGain: true)}  {UIConstants.TOKEN_ICON} +{pay.Tokens}"
            : Localisation.Localise(isMember ? Texts.NextPayTomorrow : Texts.DaysOfPay);
        ButtonText = canCollect ? Texts.Collect : Texts.HaveALook;
        if (isMember && vip.HasLifetimeVIP())
            Mark = Localisation.Localise(Texts.HaveOneForLife);
        else if (isMember) EndTime = canCollect ? vip.GetVIPExpirationTime() : nextPayoutTime;
        Closed = canCollect && Game.instance.raceQueueManager.isInQueue;
        CanBeCollected = canCollect && !Closed;
        OnPress = () =>
        {
            if (canCollect)
                vip.CollectVIP(Game.instance.storeManager.RefreshStoreScreen,
                    Game.instance.storeManager.RefreshStoreScreen);
            else
                VIPDialogBox.ShowOffers();
        };
    }

    public static IEnumerable<StoreOffer> All()
    {
        if (VIPDialogBox.HasOffers || Game.instance.vipManager.HasVIPToken()) yield return new StoreScreenVIP();
    }
}
