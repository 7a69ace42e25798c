using System.Text.Json.Serialization;

namespace Career;

/// <summary>The base values of all cards: the asset "BalanceData".</summary>
public class BalanceDataAsset
{
    public List<DriverBalanceData> Drivers = [];
    public List<StrategyBalanceData> Strategies = [];
    public List<EngineBalanceData> Engines = [];
}

public abstract class BalanceData
{
    public string ID = "", Img = "";
    public int UnlockSeries;
    public int UnlockClass = (int)ChampionshipData.ChampionshipClass.Count;
    /// <summary>
    /// Whether the card has been withdrawn. It can still be found by its ID, but it is no longer offered.
    /// </summary>
    public bool Removed;

    [JsonIgnore] public string Image => Img;
    [JsonIgnore] public int UnlocksAtSeries => UnlockSeries;
    [JsonIgnore] public int UnlocksAtClass => UnlockClass;
}

public class StrategyBalanceData : BalanceData
{
    public int TraitID;
}
