using Career;

/// <summary>Today's offer of one material at a reduced price.</summary>
public sealed class StoreScreenDevItem : StoreOffer
{
    private StoreScreenDevItem(int kind, int amount)
    {
        var (title, face) = (Game.instance.titleDataManager, RewardLooks.OfMaterial(kind, amount));
        var discount = title.balanceDataTable.materialPercentageDiscount;
        (Title, Text) = ($"{DevelopmentItem.DevIcon[kind]} {face.Value} {Localisation.Localise(title.GetDevelopmentItemName(kind))}", Localisation.Localise(Texts.MaterialsOfTheDay));
        (Icon, Colour, HasCrate, Contents) = (face.Sign, face.Colour, true, [(face.Sign, face.Colour, face.Value)]);
        (Owned, EndTime, Mark) = (Game.instance.userDataManager.HasPurchasedDevItem(kind), TitleDataManager.GetNextDailyTickTime(), Localisation.Format(Texts.PercentLess, (int)MathF.Round(100 - discount * 100)));
        if (Closed = Game.instance.storeManager.isAwaitingMaterials) Text = Localisation.Localise(Texts.ShelvesBeingFilled);
        Price = new() { title = Texts.BuyMaterials, itemName = Title, tokens = (int)MathF.Round(title.GetDevelopmentItemTokenCost(kind) * amount * discount) };
        OnPress = () => DevelopmentItems.PurchaseDevItem(kind, amount, payout => UIManager.instance.dialogBoxManager.GetDialog<PurchaseCompleteDialogBox>()?.Show(payout));
    }

    public static IEnumerable<StoreOffer> All()
    {
        var pairs = Game.instance.titleDataManager.GetDevItemStore() ?? [];
        for (var i = 0; i + 1 < pairs.Length; i += 2) yield return new StoreScreenDevItem(pairs[i], pairs[i + 1]);
    }
}
