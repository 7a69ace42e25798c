/*
 * Turns the game's rewards into RewardLook values that the interface can draw. The three GetLook
 * overloads take a single reward, a season pass reward or a whole payout, and pass each item by
 * its type to shared builders for currencies, upgrade materials and cosmetics. Nothing is stored
 * here, but names and pictures come from the Game and CarRenderManager instances, which must exist
 * first. The payout overload is a lazy iterator, so its lookups run only while the caller
 * enumerates it.
 */
using Career;
using Offer = Career.GlobalPlayerReward.RewardType;

/// <summary>The looks and names of all rewards.</summary>
public static class RewardLooks
{
    /// <summary>
    /// The numeric order of RewardType matters. Values below Material_Common1 are cast straight to
    /// CurrencyType, so both enums must agree there, and a material's kind is its distance from
    /// Material_Common1, which itself gives 0. A livery's id comes from rewardValue, the other
    /// cosmetics' from rewardItemID. Types not listed end up as logo backgrounds.
    /// </summary>
    public static RewardLook GetLook(GlobalPlayerReward reward) => reward.rewardType switch
    {
        Offer.Money => RewardLook.Money(reward.rewardValue, GetPileSize(reward.rewardValue, 300, 1_500)),
        < Offer.Material_Common1 => Currency((CurrencyType)reward.rewardType, reward.rewardValue),
        >= Offer.Material_Common1 and <= Offer.Material_Legendary3 => GetUpgradeMaterialLook(
            reward.rewardType - Offer.Material_Common1, reward.rewardValue),
        Offer.Livery => GetCosmeticItemLook(CosmeticType.livery, $"{reward.rewardValue}"),
        Offer.Banner => GetCosmeticItemLook(CosmeticType.banner, reward.rewardItemID),
        Offer.Motto => GetCosmeticItemLook(CosmeticType.motto, reward.rewardItemID) with
        {
            Value = Name(CosmeticType.motto, reward.rewardItemID)
        },
        Offer.Logo => GetCosmeticItemLook(CosmeticType.logo, reward.rewardItemID),
        _ => GetCosmeticItemLook(CosmeticType.logobackground, reward.rewardItemID),
    };

    /// <summary>The look of a reward in a season pass. The season pass can give the reward a different name.</summary>
    public static RewardLook GetLook(SeasonPassReward reward)
    {
        var rewardLook = GetLook(reward.reward);
        // Only Value changes; icon, colour and pictures stay. An override wins over everything
        // else and must not be null, as its length is read. Otherwise a material look with "+5"
        // becomes its icon, a space and "+5".
        return rewardLook with
        {
            Value = reward.overrideLocID.Length > 0
                ? reward.overrideLocID
                : reward.reward.rewardType switch
                {
                    Offer.Livery => rewardLook.Livery?.GroupCVNID ?? rewardLook.Value,
                    Offer.Logo => Texts.Logo,
                    Offer.LogoBackground => Texts.LogoBackground,
                    < Offer.Material_Common1 and var currency =>
                        $"{UIConstants.CURRENCY_ICON_ARRAY[(int)currency]} {rewardLook.Value}",
                    >= Offer.Material_Common1 and <= Offer.Material_Legendary3 and var material =>
                        $"{DevelopmentItem.DevIcon[material - Offer.Material_Common1]} {rewardLook.Value}",
                    _ => rewardLook.Value,
                },
        };
    }

    /// <summary>All rewards in a payout, the rarest first.</summary>
    public static IEnumerable<(RewardLook Face, string Name)> GetLook(Payout payout)
    {
        // A car is shown through its default livery; ids without a known vehicle are skipped.
        foreach (var vehicle in payout.GainedVehicleIDs)
            if (CarRenderManager.instance.GetVehicle(vehicle) is { } car)
                yield return (
                    GetCosmeticItemLook(CosmeticType.livery, $"{car.defaultLiveryID}") with { Value = Texts.Car },
                    Localisation.Localise(car.nameCVNID));
        // Leaves out a livery that is the default of a gained car, because the loop above has
        // already returned it as that car. The ids are compared as text.
        foreach (var (type, id) in payout.Cosmetics)
            if (!payout.GainedVehicleIDs.Exists(vehicle =>
                type == CosmeticType.livery
                && CarRenderManager.instance.GetVehicle(vehicle)?.defaultLiveryID.ToString() == id))
                yield return (GetCosmeticItemLook(type, id), Name(type, id));
        foreach (var card in payout.Cards)
            if (Card(card) is { } rewardLook)
                yield return (rewardLook, Localisation.Localise(rewardLook.Value));
        // False sorts before true, so tokens come first; the sort is stable, so the rest keep
        // their enum order.
        foreach (var type in Enumerable.Range(0, (int)CurrencyType.Count).Select(type => (CurrencyType)type)
            .OrderBy(type => type != CurrencyType.Tokens))
            if (payout.Currencies[(int)type] is > 0 and var amount)
                yield return (
                    type == CurrencyType.Money
                        ? RewardLook.Money(amount, GetPileSize(amount, 300, 1_500))
                        : Currency(type, amount), "");
        // The index in Materials is the material's kind, counted from 0.
        for (var kind = 0; kind < payout.Materials.Count; kind++)
            if (payout.Materials[kind] is > 0 and var amount)
                yield return (GetUpgradeMaterialLook(kind, amount),
                    Localisation.Localise(Game.instance.titleDataManager.GetDevelopmentItemName(kind)));
    }

    public static RewardLook Currency(CurrencyType type, int amount)
    {
        if (type == CurrencyType.Money) return RewardLook.Money(amount, GetPileSize(amount, 300, 1_500));
        var icon = InlineIcons.GetDrawingName(UIConstants.CURRENCY_ICON_ARRAY[(int)type]);
        // Only tokens pile up here: 4 give size 1, 5 give 2 and 10 give 3.
        var pileSize = type == CurrencyType.Tokens ? GetPileSize(amount, 5, 10) : 1;
        return new(icon, CurrencyColours.GetCurrencyColour(type), $"+{amount:N0}", pileSize);
    }

    public static RewardLook GetUpgradeMaterialLook(int kind, int amount) =>
        new(UIDevItem.IconNames[kind],
            Theme.Mix(DevelopmentItem.GetDevItemRarityColour(kind), SkiaSharp.SKColors.White, .25f), $"+{amount:N0}");

    /// <summary>
    /// Both limits are inclusive and the larger is tested first: with 300 and 1,500, 299 gives 1,
    /// 300 gives 2 and 1,500 gives 3.
    /// </summary>
    private static int GetPileSize(int amount, int mediumAmount, int largeAmount) =>
        amount >= largeAmount ? 3 : amount >= mediumAmount ? 2 : 1;

    /// <summary>
    /// A livery id that isn't a number leaves Livery null but keeps the colour and text.
    /// </summary>
    public static RewardLook GetCosmeticItemLook(CosmeticType type, string id) => type switch
    {
        CosmeticType.livery => new("", Theme.FromHex("FF8F6B"), Texts.Livery,
            Livery: int.TryParse(id, out var livery) ? CarRenderManager.instance.GetLivery(livery) : null),
        CosmeticType.logo or CosmeticType.logobackground => new("", Theme.FromHex("6CB6FF"), Texts.TeamBadge,
            Logo: CosmeticLooks.Logo(type, id)),
        CosmeticType.motto => new("chat", Theme.FromHex("B48CFF"), Texts.Motto),
        _ => new("", Theme.FromHex("FFC65E"), Texts.Banner,
            Banner: CosmeticLooks.Banner(id, UICharacterPortraitBody.GetPlayersLogo())),
    };

    /// <summary>
    /// A livery id must be a number here, since int.Parse throws otherwise. Logos and banners get a
    /// general name, whatever their id.
    /// </summary>
    public static string Name(CosmeticType type, string id) => type switch
    {
        CosmeticType.livery => CarRenderManager.instance.GetLivery(int.Parse(id)) is { } livery
            ? Localisation.Localise(livery.NameCVNID)
            : "",
        CosmeticType.motto =>
            Localisation.Localise(Game.instance.player.profileManager?.GetDataForItem(type, id) ?? ""),
        CosmeticType.logo or CosmeticType.logobackground => Localisation.Localise(Texts.TeamBadge),
        _ => Localisation.Localise(Texts.Banner),
    };

    /// <summary>
    /// Null makes the payout overload leave the card out.
    /// </summary>
    private static RewardLook? Card(ItemInstance card) => InventoryManager.GetInventoryItemType(card) switch
    {
        InventoryItemType.VIPTokenSilver => new("crown", Theme.FromHex("C7CEDD"), Texts.Membership),
        InventoryItemType.VIPToken or InventoryItemType.VIPTokenLifetime => new("crown", Theme.Gold, Texts.Membership),
        InventoryItemType.Driver => new("helmet", Theme.FromHex("6CB6FF"), Texts.NewDriver),
        InventoryItemType.Strategy => new("target", Theme.FromHex("B48CFF"), Texts.NewStrategy),
        InventoryItemType.Engine => new("engine", Theme.FromHex("FF8F6B"), Texts.NewEngine),
        _ => null,
    };
}
