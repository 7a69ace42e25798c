using Career;
using static Career.PlayerDataKeys;

// This file handles the cars and liveries that the player owns, and those that he has chosen for his races.
public sealed partial class UserDataManager
{
    private void ParseLiveries()
    {
        var renderer = CarRenderManager.instance;
        playerLiveryId = GetDataOrDefault(PLAYER_LIVERY_ID, -1);
        if (playerLiveryId != -1)
        {
            // Store the livery's ID as well, because the catalogue of liveries may not be loaded yet at
            // the first login. The car renderer reads the ID from the preferences when it is needed.
            Preferences.SetInt(CarRenderManager.PLAYER_LIVERY_PREF, playerLiveryId);
            renderer.SetPlayerLiveryLocal(renderer.GetLivery(playerLiveryId));
        }
        eventLiveryId = GetDataOrDefault(PLAYER_EVENT_LIVERY_ID, -1);
        vehicleOwnership = GetDataOrDefault(PLAYER_VEHICLE_OWNERSHIP, new VehicleOwnership());
        liverySelections = GetDataOrDefault(PLAYER_LIVERY_SELECTIONS, new LiverySelections());
    }

    public void SetLiveryID(int inLiveryID) => playerLiveryId = inLiveryID;
    public int GetPlayerVehicleID() => CarRenderManager.instance.GetLivery(playerLiveryId)?.VehicleID ?? 0;
    public bool IsUsingFormulaECar() => GetPlayerVehicleID() is SeriesData.FormulaE or SeriesData.FormulaE19;
    public static bool IsInFormulaEEvent() => false;
}
