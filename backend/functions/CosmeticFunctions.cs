/*
 * Manages what a player owns and shows: logos, banners, mottos, cars and liveries. Each public
 * method answers the server function named in its attribute and keeps its state in the player data
 * of the call, while the class itself holds just the defaults. SetupDefaults lays the base,
 * purchases and achievements add to what is owned, and the selecting methods accept only owned
 * items. Purchases check for ownership first, so that a repeated request gets the normal reply
 * without a second charge.
 */
using Career;

namespace Backend;

/// <summary>Looks: liveries, cars, logos, banners, mottos.</summary>
public static class CosmeticFunctions
{
    /// <summary>
    /// The keys are those of the player data, and the values are the IDs that a player starts with.
    /// </summary>
    public static readonly Dictionary<string, string[]> Defaults = new()
    {
        ["CosmeticLogos"] = ["1", "2", "3"], ["CosmeticLogoBackgrounds"] = ["1", "2"], ["CosmeticBanners"] = ["60", "1"],
        ["CosmeticMottos"] = ["47", "1"],
    };

    /// <summary>
    /// Every ID here must also be in Defaults, or a new player would show something he doesn't own.
    /// The keys are the names of CosmeticType members, as Select writes them.
    /// </summary>
    public static readonly Dictionary<string, string> DefaultSelection = new() { ["banner"] = "60", ["motto"] = "47",
        ["logo"] = "1", ["logobackground"] = "1" };

    [ServerFunction("Cosmetics_SetupDefaultCosmetics")]
    public static Dictionary<string, List<string>> SetupDefaults(ServerCall call)
    {
        // Each key is checked separately, so a missing list is filled in while lists that have
        // grown since are kept.
        foreach (var (key, ids) in Defaults)
            if (!call.Player.Has(key)) call.Player.Set(key, ids);
        if (!call.Player.Has("CosmeticSelection")) call.Player.Set("CosmeticSelection", DefaultSelection);
        // The reply lists what the player owns now, not just the defaults.
        return Grants.CosmeticKeys.ToDictionary(entry => entry.Key, entry => call.Cosmetics(entry.Type));
    }

    [ServerFunction("Cosmetics_SelectMultipleCosmetic")]
    public static void Select(ServerCall call, RequestSelectMultipleCosmetic request)
    {
        // Zip stops at the end of the shorter array, so without this check surplus entries would
        // be dropped silently.
        if (request.cosmeticID.Length != request.cosmeticType.Length) throw new Refusal("That isn't a selection.");
        var selection = call.Player.Get<Dictionary<string, string>>("CosmeticSelection");
        foreach (var (type, id) in request.cosmeticType.Zip(request.cosmeticID))
        {
            // The editor sends all kinds, also those that aren't chosen in it.
            if ((CosmeticType)type is not (CosmeticType.logo or CosmeticType.logobackground or CosmeticType.banner or CosmeticType.motto)) continue;
            // Ownership is checked only for the four kinds above; entries of other kinds have
            // already been skipped.
            if (!call.Cosmetics((CosmeticType)type).Contains(id)) throw new Refusal("That isn't yours yet.");
            selection[((CosmeticType)type).ToString()] = id;
        }
    }

    [ServerFunction("Cosmetics_PurchaseCosmetic")]
    public static PlayfabPurchaseCosmeticResult Purchase(ServerCall call, RequestPurchaseCosmetic request)
    {
        var type = (CosmeticType)request.cosmeticType;
        // The offers use their own names for the types. Only logos and mottos have one here, so
        // other types are refused.
        var name = type switch { CosmeticType.logo => "PlayerLogo", CosmeticType.motto => "Motto",
            _ => throw new Refusal("That isn't for sale.") };
        // Type and ID must both match, since a logo and a motto can have the same number. The ID
        // is a number in the offer and text in the request, so it is compared as text.
        var offer = Tournament.Offer(call, entry => entry.type == name && $"{entry.cosmeticID}" == request.cosmeticID);
        if (!call.Cosmetics(type).Contains(request.cosmeticID))
        {
            call.Player.Pay(CurrencyType.TournamentTokens, offer.cosmeticCost);
            call.GiveCosmetic(type, request.cosmeticID);
        }
        // The type is returned as the number that was sent, together with the token balance after
        // any payment.
        return new() { TT = call.Player[CurrencyType.TournamentTokens], ID = request.cosmeticID, CT = request.cosmeticType };
    }

    [ServerFunction("CosmeticRewards_CollectAllAchievements")]
    public static AcheivementRewardResponse CollectAchievements(ServerCall call)
    {
        var levels = call.Player.Get<PlayerAchievementLevels>("PlayerAchievementLevels");
        var rewards = new List<StatReward>();
        foreach (var ladder in call.Content.Achievements.StatAchievementsRewards)
        {
            // The result is used without a null check, so the player's levels need an entry for
            // every stat that has a ladder.
            var reached = Array.Find(levels.achievements, entry => entry.stat == ladder.statType)!;
            // The level is the index of the next reward to collect. One call can collect several:
            // with thresholds 5, 10 and 20, level 0 and a value of 12, the first two are given and
            // the level ends at 2. The length is tested first, so a completed ladder isn't read
            // past its end.
            while (reached.level < ladder.levelRewards.Length
                && Value(call, ladder.statType) >= ladder.levelRewards[reached.level].amount)
            {
                // Raising the level in the same step keeps the reward from being given again by
                // the next call.
                var reward = ladder.levelRewards[reached.level++];
                rewards.Add(reward);
                call.GiveCosmetic((CosmeticType)reward.rewardType, $"{reward.cosmeticID}");
            }
        }
        return new() { levels = levels, rewards = [.. rewards] };
    }

    /// <summary>
    /// Two statistics are stored under names with a space, which an enum member can't have. The
    /// others go by their enum name.
    /// </summary>
    private static int Value(ServerCall call, CareerStat stat) => call.Player.Statistics[stat switch
    {
        CareerStat.PolePositions => "Pole Positions", CareerStat.MoneySpent => "Money Spent", _ => stat.ToString(),
    }];

    // ---- cars and liveries ----

    private static LiveryPropertiesEntry Livery(ServerCall call, int id) =>
        call.Content.Livery(id) ?? throw new Refusal("There is no such livery.");

    /// <summary>
    /// Called after the payment, so that the balances it reads are the new ones.
    /// </summary>
    private static PurchaseLiveryResult Bought(ServerCall call, int livery) => new()
    {
        LiveryId = livery, MN = call.Player.Money, PT = call.Player.Tokens, TT = call.Player[CurrencyType.TournamentTokens],
    };

    [ServerFunction("Liveries_PurchaseLivery")]
    public static PurchaseLiveryResult PurchaseLivery(ServerCall call, RequestPurchaseLivery request)
    {
        var livery = Livery(call, request.liveryID);
        if (call.Garage.IsLiveryOwned(livery.ID)) return Bought(call, livery.ID);
        if (!call.Garage.IsVehicleOwned(livery.VehicleID)) throw new Refusal("You need the car first.");
        if (!call.Server.TitleData.LiveriesOfDay(call.Day).Contains(livery.ID))
            throw new Refusal("That livery isn't on offer today.");
        // Money is charged if there is a money price of at least 1, otherwise tokens. A livery
        // with CostMoney 0 and PaddockTokens 30 costs 30 tokens.
        if (livery.CostMoney >= 1) call.Player.Pay(CurrencyType.Money, livery.CostMoney);
        else call.Player.Pay(CurrencyType.Tokens, livery.PaddockTokens);
        call.GiveLivery(livery.ID);
        return Bought(call, livery.ID);
    }

    [ServerFunction("Liveries_PurchaseTournamentLivery")]
    public static PurchaseLiveryResult PurchaseTournamentLivery(ServerCall call, RequestPurchaseLivery request)
    {
        var livery = Livery(call, request.liveryID);
        if (call.Garage.IsLiveryOwned(livery.ID)) return Bought(call, livery.ID);
        // Only the stock of the tournament shops decides here. Unlike in PurchaseLivery, the
        // player doesn't need to own the car.
        if (!Tournament.Stores(call).Any(store => store.liveryID == livery.ID))
            throw new Refusal("The tournament shop doesn't have that now.");
        call.Player.Pay(CurrencyType.TournamentTokens, livery.TournamentTokens);
        call.GiveLivery(livery.ID);
        return Bought(call, livery.ID);
    }

    /// <summary>Cars get cheaper with every point raced for, and are free in the end.</summary>
    [ServerFunction("Liveries_PurchaseVehicle")]
    public static PurchaseVehicleResult PurchaseVehicle(ServerCall call, RequestPurchaseVehicle request)
    {
        var vehicle = call.Content.Vehicle(request.vehicleID) ?? throw new Refusal("There is no such car.");
        if (!call.Garage.IsVehicleOwned(vehicle.id))
        {
            // These cars are refused only if the player doesn't have them yet; an owner gets the
            // normal reply.
            if (vehicle.inStore || vehicle.removed || vehicle.exclude) throw new Refusal("That car is sold in the shop.");
            call.Player.Pay(CurrencyType.Tokens, VehicleRules.Price(vehicle, call.Player.Statistics["Points"]));
            call.GiveVehicle(vehicle.id);
        }
        return new() { VehicleId = vehicle.id, PT = call.Player.Tokens };
    }

    [ServerFunction("Liveries_EquipLivery")]
    public static void Equip(ServerCall call, RequestEquipLivery request)
    {
        // This livery is stored apart from the choice per car that SelectLivery keeps, so
        // equipping one doesn't change the other.
        if (!call.Garage.IsLiveryOwned(request.liveryID)) throw new Refusal("That livery isn't yours yet.");
        call.Player.Set("LiveryID", request.liveryID);
    }

    [ServerFunction("Liveries_SetLiverySelection")]
    public static void SelectLivery(ServerCall call, RequestSetLiverySelection request)
    {
        if (!call.Garage.IsLiveryOwned(request.livID)) throw new Refusal("That livery isn't yours yet.");
        var vehicle = Livery(call, request.livID).VehicleID;
        var selections = call.Player.Get<LiverySelections>("LiveriesSelected").selections;
        // Removing the car's earlier choice first keeps the list at one entry per car.
        selections.RemoveAll(selection => selection.vehicleID == vehicle);
        selections.Add(new() { vehicleID = vehicle, liveryID = request.livID });
    }

    /// <summary>Both first cars stay in the garage; the choice says which one races.</summary>
    [ServerFunction("Liveries_TutorialLiveryPick")]
    public static void PickFirst(ServerCall call, RequestTutorialLiveryPick request)
    {
        // The gifts and the choice are for new players, so a recorded race blocks them just as an
        // earlier pick does.
        if (call.Player.GetFlag("$firstCarPicked") || call.Player.Statistics["Races"] > 0) return;
        call.GiveVehicle(0);
        call.GiveVehicle(5);
        // The list has to include 39 and 149, because one of them is equipped below without an
        // ownership check.
        foreach (var livery in new[] { 39, 149, 86, 14, 159, 167 }) call.GiveLivery(livery);
        // Any option other than 0 counts as the second car.
        call.Player.Set("LiveryID", request.optionIndex == 0 ? 39 : 149);
        call.Player.Set("$firstCarPicked", true);
    }
}
