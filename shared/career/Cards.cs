using System.Text.Json.Serialization;

namespace Career;

/// <summary>What every card is: the asset "BalanceData".</summary>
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
    /// <summary>Withdrawn: found by id, but offered nowhere.</summary>
    public bool Removed;

    [JsonIgnore] public string Image => Img;
    [JsonIgnore] public int UnlocksAtSeries => UnlockSeries;
    [JsonIgnore] public int UnlocksAtClass => UnlockClass;
}

public class StrategyBalanceData : BalanceData { public int TraitID; }
