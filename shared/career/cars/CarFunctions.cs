namespace Career;

/// <summary>Server functions for cars and liveries.</summary>
public interface ICarFunctions
{
    PurchaseLiveryResult Liveries_PurchaseLivery(RequestPurchaseLivery request);
    PurchaseLiveryResult Liveries_PurchaseTournamentLivery(RequestPurchaseLivery request);
    PurchaseVehicleResult Liveries_PurchaseVehicle(RequestPurchaseVehicle request);
    void Liveries_EquipLivery(RequestEquipLivery request);
    void Liveries_SetLiverySelection(RequestSetLiverySelection request);
    void Liveries_TutorialLiveryPick(RequestTutorialLiveryPick request);
}

public class RequestPurchaseLivery : RequestBase
{
    public int liveryID;
}

public class RequestPurchaseVehicle : RequestBase
{
    public int vehicleID;
}

public class RequestEquipLivery : RequestBase
{
    public int liveryID;
}

public class RequestSetLiverySelection : RequestBase
{
    public int livID;
}

public class RequestTutorialLiveryPick : RequestBase
{
    public int optionIndex;
}

public class PurchaseLiveryResult : PlayerRewardResult
{
    public int LiveryId;
}

public class PurchaseVehicleResult : PlayerRewardResult
{
    public int VehicleId;
}
