/*
 * Sells cars and liveries for the player's currencies and records which livery he races with. The
 * purchases share one course: look up the item, skip the sale if it is already owned, refuse what
 * isn't on offer, then pay and only then give. Equipping or selecting a livery requires that it is
 * owned, so the tutorial pick gives the first cars before it selects one of their liveries. A
 * refusal is thrown as an exception, which ends the call at that point.
 */
using Career;

namespace Backend;

/// <summary>The server functions for cars and liveries.</summary>
public sealed class CarFunctions(ServerFunctionCall call) : ICarFunctions
{
    private LiveryPropertiesEntry GetLivery(int id) =>
        call.Content.Livery(id) ?? throw new RefusedException("There is no such livery.");

    /// <summary>
    /// The balances are read when this is called, so it must run after the payment. It returns all
    /// three, whichever currency was used.
    /// </summary>
    private PurchaseLiveryResult CreatePurchaseReply(int livery) => new()
    {
        LiveryId = livery, MN = call.Player.Money, PT = call.Player.Tokens,
        TT = call.Player[CurrencyType.TournamentTokens],
    };

    public PurchaseLiveryResult Liveries_PurchaseLivery(RequestPurchaseLivery request)
    {
        var livery = GetLivery(request.liveryID);
        // A repeated request gets a normal reply and isn't charged again, even if the livery has
        // gone off sale since.
        if (call.Garage.IsLiveryOwned(livery.ID)) return CreatePurchaseReply(livery.ID);
        if (!call.Garage.IsVehicleOwned(livery.VehicleID))
            throw new RefusedException("You need this livery's car first.");
        if (!call.Server.TitleData.GetLiveriesOfDay(call.Day).Contains(livery.ID))
            throw new RefusedException("This livery isn't on sale today.");
        // A money price of at least 1 takes precedence. With CostMoney 0 and PaddockTokens 50, the
        // player pays 50 tokens.
        if (livery.CostMoney >= 1)
            call.Player.Pay(CurrencyType.Money, livery.CostMoney);
        else
            call.Player.Pay(CurrencyType.Tokens, livery.PaddockTokens);
        call.GiveLivery(livery.ID);
        return CreatePurchaseReply(livery.ID);
    }

    public PurchaseLiveryResult Liveries_PurchaseTournamentLivery(RequestPurchaseLivery request)
    {
        var livery = GetLivery(request.liveryID);
        if (call.Garage.IsLiveryOwned(livery.ID)) return CreatePurchaseReply(livery.ID);
        if (!Tournaments.GetStockOfOpenShops(call).Any(store => store.liveryID == livery.ID))
            throw new RefusedException("This isn't in the tournament shop at the moment.");
        call.Player.Pay(CurrencyType.TournamentTokens, livery.TournamentTokens);
        call.GiveLivery(livery.ID);
        return CreatePurchaseReply(livery.ID);
    }

    /// <summary>
    /// Sells the player a car. The more points he has scored in
    /// races, the lower its price. In the end, it costs nothing.
    /// </summary>
    public PurchaseVehicleResult Liveries_PurchaseVehicle(RequestPurchaseVehicle request)
    {
        var vehicle = call.Content.Vehicle(request.vehicleID) ?? throw new RefusedException("There is no such car.");
        if (!call.Garage.IsVehicleOwned(vehicle.id))
        {
            if (vehicle.inStore || vehicle.removed || vehicle.exclude)
                throw new RefusedException("This car isn't a reward: buy it in the shop.");
            // The price is worked out here from the player's own points; the request only names
            // the car.
            call.Player.Pay(CurrencyType.Tokens, VehiclePricing.Price(vehicle, call.Player.Statistics["Points"]));
            call.GiveVehicle(vehicle.id);
        }
        return new() { VehicleId = vehicle.id, PT = call.Player.Tokens };
    }

    public void Liveries_EquipLivery(RequestEquipLivery request)
    {
        if (!call.Garage.IsLiveryOwned(request.liveryID)) throw new RefusedException("You don't own this livery yet.");
        call.Player.Set(PlayerDataKeys.PLAYER_LIVERY_ID, request.liveryID);
    }

    public void Liveries_SetLiverySelection(RequestSetLiverySelection request)
    {
        if (!call.Garage.IsLiveryOwned(request.livID)) throw new RefusedException("You don't own this livery yet.");
        var vehicle = GetLivery(request.livID).VehicleID;
        var selections = call.Player.Get(PlayerDataKeys.PLAYER_LIVERY_SELECTIONS).selections;
        // A car has at most one selection, so the old one is removed before the new one is added.
        selections.RemoveAll(selection => selection.vehicleID == vehicle);
        selections.Add(new() { vehicleID = vehicle, liveryID = request.livID });
    }

    /// <summary>Chooses which of the two first cars the player races with. He keeps both.</summary>
    public void Liveries_TutorialLiveryPick(RequestTutorialLiveryPick request)
    {
        // Once a choice has been made, or a race driven after the tutorial, the call does nothing.
        if (call.Player.Get(PrivateDataKeys.HasPickedFirstCar) || call.Player.Statistics.RacesAfterTutorial > 0) return;
        NewAccount.GiveFirstCars(call);
        // Option 0 means the first livery and any other number the second, so an unexpected value
        // can't run past the list.
        var chosenLivery = NewAccount.FirstVehicleLiveries[request.optionIndex == 0 ? 0 : 1];
        call.Player.Set(PlayerDataKeys.PLAYER_LIVERY_ID, chosenLivery);
        Liveries_SetLiverySelection(new() { livID = chosenLivery });
        call.Player.Set(PrivateDataKeys.HasPickedFirstCar, true);
    }
}
