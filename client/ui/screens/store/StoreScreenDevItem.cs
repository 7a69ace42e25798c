/*
 * Builds an offer for each material in today's store, with the price, discount and purchase action
 * for a fixed amount. All reads the store's list and is the only way to create these offers,
 * because the constructor is private.
 */
using Career;

/// <summary>Today's offer of one material at a reduced price.</summary>
public sealed class StoreScreenDevItem : StoreOffer
{
    private StoreScreenDevItem(int kind, int amount)
    {
        var title = Game.instance.titleDataManager;
        var rewardLook = RewardLooks.GetUpgradeMaterialLook(kind, amount);
        // This is the share of the price that remains, not the share taken off: 0.75 means that
        // the player pays 75 % and the mark says 25.
        var priceFactor = title.balanceDataTable.materialPercentageDiscount;
        Title =
            $"{DevelopmentItem.DevIcon[kind]} {rewardLook.Value} {Localisation.Localise(title.GetDevelopmentItemName(kind))}";
        Text = Localisation.Localise(Texts.MaterialsOfTheDay);
        Icon = rewardLook.Sign;
        Colour = rewardLook.Colour;
        ShouldShowGoodsInCrate = true;
        Contents = [(rewardLook.Sign, rewardLook.Colour, rewardLook.Value)];
        Owned = Game.instance.userDataManager.HasPurchasedDevItem(kind);
        EndTime = TitleDataManager.GetNextDailyTickTime();
        Mark = Localisation.Format(Texts.PercentLess, (int)MathF.Round(100 - priceFactor * 100));
        // The single = is an assignment: it closes the offer while new materials are awaited and
        // replaces the text set above.
        if (Closed = Game.instance.storeManager.isAwaitingMaterialsForSale)
            Text = Localisation.Localise(Texts.ShelvesBeingFilled);
        // The price covers the whole amount. With a cost of 3, an amount of 10 and a factor of
        // 0.75 the result is 22.5, which MathF.Round turns into 22, since it rounds halves to the
        // even number.
        Price = new()
        {
            title = Texts.BuyMaterials, itemName = Title,
            tokens = (int)MathF.Round(title.GetDevelopmentItemTokenCost(kind) * amount * priceFactor)
        };
        OnPress = () => DevelopmentItems.PurchaseDevItem(kind, amount,
            payout => UIManager.instance.dialogBoxManager.GetDialog<PurchaseCompleteDialogBox>()?.Show(payout));
    }

    public static IEnumerable<StoreOffer> All()
    {
        var materialKindsAndAmounts = Game.instance.titleDataManager.GetDevItemStore() ?? [];
        // The array holds kind and amount in turn, so [3, 10, 5, 20] gives two offers. The
        // condition i + 1 skips a last kind without an amount, and a missing list gives no offers.
        for (var i = 0; i + 1 < materialKindsAndAmounts.Length; i += 2)
            yield return new StoreScreenDevItem(materialKindsAndAmounts[i], materialKindsAndAmounts[i + 1]);
    }
}
