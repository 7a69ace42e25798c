/*
 * Turns rewards from several sources into faces that the UI can show: single rewards, season pass
 * rewards and whole payouts. The overloads of Of sort out the kind of reward and hand over to
 * Currency, Material, Look or Card, which choose the sign, colour and text. Heap turns an amount
 * into a pile of one to three. Vehicles, liveries and some names are looked up through
 * CarRenderManager and Game, so their instances must exist before such rewards are converted.
 */
using Career;
using Offer = Career.GlobalPlayerReward.RewardType;

/// <summary>The looks and names of all rewards.</summary>
public static class RewardFaces
{
    /// <summary>
    /// The order of the arms matters, because Money has to be caught before the range of
    /// currencies. The cast in that range relies on RewardType and CurrencyType having the same
    /// numbers for currencies. Materials count from Material_Common1, which becomes kind 0.
    /// </summary>
    public static RewardFace Of(GlobalPlayerReward reward) => reward.rewardType switch
    {
        Offer.Money => RewardFace.Money(reward.rewardValue, Heap(reward.rewardValue, 300, 1_500)),
        <= Offer.InstantResearchTokens => Currency((CurrencyType)reward.rewardType, reward.rewardValue),
        >= Offer.Material_Common1 and <= Offer.Material_Legendary3 => Material(reward.rewardType - Offer.Material_Common1, reward.rewardValue),
        Offer.Livery => Look(CosmeticType.livery, $"{reward.rewardValue}"),
        Offer.Banner => Look(CosmeticType.banner, reward.rewardItemID),
        Offer.Motto => Look(CosmeticType.motto, reward.rewardItemID) with { Value = Name(CosmeticType.motto, reward.rewardItemID) },
        Offer.Logo => Look(CosmeticType.logo, reward.rewardItemID),
        _ => Look(CosmeticType.logobackground, reward.rewardItemID),
    };

    /// <summary>The look of a season pass's reward. The season pass can have a name of its own for the reward.</summary>
    public static RewardFace Of(SeasonPassReward reward)
    {
        // Only the text differs from the plain reward's face. An override wins; otherwise liveries
        // use their group's name if the livery was found, and currencies and materials get their
        // icon before the amount.
        var face = Of(reward.reward);
        return face with
        {
            Value = reward.overrideLocID.Length > 0 ? reward.overrideLocID : reward.reward.rewardType switch
            {
                Offer.Livery => face.Livery?.GroupCVNID ?? face.Value,
                Offer.Logo => Texts.Logo,
                Offer.LogoBackground => Texts.LogoBackground,
                <= Offer.InstantResearchTokens and var currency => $"{UIConstants.CURRENCY_ICON_ARRAY[(int)currency]} {face.Value}",
                >= Offer.Material_Common1 and <= Offer.Material_Legendary3 and var material => $"{DevelopmentItem.DevIcon[material - Offer.Material_Common1]} {face.Value}",
                _ => face.Value,
            },
        };
    }

    /// <summary>All rewards in a payout, the rarest first.</summary>
    public static IEnumerable<(RewardFace Face, string Name)> Of(Payout payout)
    {
        // The order comes from the sequence of these loops; no rarity is compared. Vehicles that
        // can't be found are left out.
        foreach (var vehicle in payout.Vehicles)
            if (CarRenderManager.instance.GetVehicle(vehicle) is { } car)
                yield return (Look(CosmeticType.livery, $"{car.defaultLiveryID}") with { Value = Texts.Car }, Localisation.Localise(car.nameCVNID));
        // A vehicle's default livery is skipped here, since the loop above has already shown it as
        // the car.
        foreach (var (type, id) in payout.Looks)
            if (!payout.Vehicles.Exists(vehicle => type == CosmeticType.livery && CarRenderManager.instance.GetVehicle(vehicle)?.defaultLiveryID.ToString() == id))
                yield return (Look(type, id), Name(type, id));
        foreach (var card in payout.Cards)
            if (Card(card) is { } face) yield return (face, Localisation.Localise(face.Value));
        // False sorts before true, so tokens come first. The sort is stable and leaves the other
        // currencies in the order of their enum values. Amounts of zero or less are skipped, and
        // the name stays empty because the face already shows the amount.
        foreach (var type in Enumerable.Range(0, (int)CurrencyType.Count).Select(type => (CurrencyType)type).OrderBy(type => type != CurrencyType.Tokens))
            if (payout.Currencies[(int)type] is > 0 and var amount)
                yield return (type == CurrencyType.Money ? RewardFace.Money(amount, Heap(amount, 300, 1_500)) : Currency(type, amount), "");
        for (var kind = 0; kind < payout.Materials.Count; kind++)
            if (payout.Materials[kind] is > 0 and var amount)
                yield return (Material(kind, amount), Localisation.Localise(Game.instance.titleDataManager.GetDevelopmentItemName(kind)));
    }

    /// <summary>
    /// Only money and tokens grow into a bigger pile. For tokens it grows at 5 and at 10, so 7
    /// tokens give a pile of 2.
    /// </summary>
    public static RewardFace Currency(CurrencyType type, int amount) => type == CurrencyType.Money ? RewardFace.Money(amount, Heap(amount, 300, 1_500))
        : new(type switch { CurrencyType.Tokens => "token", CurrencyType.InstantResearchTokens => "instant", _ => "tournament" },
            CurrencyColours.Of(type), $"+{amount:N0}", type == CurrencyType.Tokens ? Heap(amount, 5, 10) : 1);

    public static RewardFace Material(int kind, int amount) =>
        new(UIDevItem.Signs[kind], Theme.Mix(DevelopmentItem.GetDevItemRarityColour(kind), SkiaSharp.SKColors.White, .25f), $"+{amount:N0}");

    /// <summary>
    /// Both limits are inclusive. With 300 and 1,500, an amount of 299 gives 1, 300 gives 2 and
    /// 1,500 gives 3.
    /// </summary>
    private static int Heap(int amount, int some, int many) => amount >= many ? 3 : amount >= some ? 2 : 1;

    /// <summary>
    /// An empty sign means that the item itself is shown; a motto has nothing to draw, so it gets
    /// an icon. A livery ID that isn't a number gives a face without a livery.
    /// </summary>
    public static RewardFace Look(CosmeticType type, string id) => type switch
    {
        CosmeticType.livery => new("", Theme.Hex("FF8F6B"), Texts.Livery, Livery: int.TryParse(id, out var livery) ? CarRenderManager.instance.GetLivery(livery) : null),
        CosmeticType.logo or CosmeticType.logobackground => new("", Theme.Hex("6CB6FF"), Texts.TeamBadge, Logo: CosmeticLooks.Logo(type, id)),
        CosmeticType.motto => new("chat", Theme.Hex("B48CFF"), Texts.Motto),
        _ => new("", Theme.Hex("FFC65E"), Texts.Banner, Banner: CosmeticLooks.Banner(id, UICharacterPortraitBody.PlayersLogo())),
    };

    /// <summary>
    /// A livery's ID must be a number here, as int.Parse throws on other text. A livery or motto
    /// that isn't found gives an empty name.
    /// </summary>
    public static string Name(CosmeticType type, string id) => type switch
    {
        CosmeticType.livery => CarRenderManager.instance.GetLivery(int.Parse(id)) is { } livery ? Localisation.Localise(livery.NameCVNID) : "",
        CosmeticType.motto => Localisation.Localise(Game.instance.player.profileManager?.GetDataForItem(type, id) ?? ""),
        CosmeticType.logo or CosmeticType.logobackground => Localisation.Localise(Texts.TeamBadge),
        _ => Localisation.Localise(Texts.Banner),
    };

    /// <summary>
    /// Null means that the card has no face, and the payout then leaves it out.
    /// </summary>
    private static RewardFace? Card(ItemInstance card) => InventoryManager.GetInventoryItemType(card) switch
    {
        InventoryItemType.VIPTokenSilver => new("crown", Theme.Hex("C7CEDD"), Texts.Membership),
        InventoryItemType.VIPToken or InventoryItemType.VIPTokenLifetime => new("crown", Theme.Gold, Texts.Membership),
        InventoryItemType.Driver => new("helmet", Theme.Hex("6CB6FF"), Texts.NewDriver),
        InventoryItemType.Strategy => new("target", Theme.Hex("B48CFF"), Texts.NewStrategy),
        InventoryItemType.Engine => new("engine", Theme.Hex("FF8F6B"), Texts.NewEngine),
        _ => null,
    };
}
