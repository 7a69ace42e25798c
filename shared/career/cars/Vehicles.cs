namespace Career;

/// <summary>All cars and liveries: the asset "VehicleAndLiveryData".</summary>
public class VehicleAndLiveryDataAsset
{
    public List<LiveryPropertiesEntry> liveryData = [];
    public List<VehicleData> vehicleData = [];
    public List<VehicleFilter> championshipFilters = [];
}

/// <summary>A livery. The client's class of the same name adds the loaded textures.</summary>
public class LiveryPropertiesEntry
{
    public const int DefaultLiveryID = 41;

    public string Name = "";
    public int ID, PaddockTokens, CostMoney;
    public float CostRealMoney;
    public int TournamentTokens;
    public bool InStore, AlwaysShow, OnlyShowIfOwned;
    public int VehicleID;
    public string LiveryID = "", VariationID = "", GroupCVNID = "", NameCVNID = "";
}

public class VehicleData
{
    public int id;
    public string name = "", nameCVNID = "";
    public float realMoney;
    public int paddockTokens, money, racePoints;
    public string template = "";
    public int defaultLiveryID;
    public string simTemplate = "", assetBundle = "", thumbnail = "";
    public int order;
    public bool inStore, exclude, removed, hidden;
}

public class VehicleFilter
{
    public string name = "";
    public int[] vehiclesIDs = [];
    public string spriteName = "", cvnID = "";

    public bool HasVehicleID(int id) => vehiclesIDs.Contains(id);
}

public class VehicleOwnership
{
    public List<int> vehicles = [], liveries = [];

    public bool IsVehicleOwned(int id) => vehicles.Contains(id);
    public bool IsLiveryOwned(int id) => liveries.Contains(id);
}

public class LiverySelections
{
    public List<LiverySelectionProperty> selections = [];
}

public class LiverySelectionProperty
{
    public int vehicleID, liveryID;
}
