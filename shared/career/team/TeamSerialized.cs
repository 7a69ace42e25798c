using System.Text.Json.Serialization;

namespace Career;

public class ItemSerialized
{
    public string ItemId = "";
}

public class DriverSerialized : ItemSerialized
{
    public int Level;
    /// <summary>
    /// The points that upgrades have added to the driver's six stats,
    /// in the order of <see cref="DriverBalanceData.DriverStats"/>.
    /// </summary>
    public List<int> Upgrades = [];
}

public class EngineSerialized : ItemSerialized
{
    /// <summary>The upgrade levels of the engine's top speed, reliability and fuel efficiency.</summary>
    public List<int> Upgrades = [];
    public List<int>? EngineTraitSlots, EngineModeChoices;
}

/// <summary>
/// The cards with which a player races: a driver, a strategy and an engine for
/// each of his two cars. In each array, index 0 belongs to the first car.
/// </summary>
public class TeamSerialized
{
    public DriverSerialized[] Drivers = [new(), new()];
    public ItemSerialized[] Strategies = [new(), new()];
    public EngineSerialized[] Engines = [new(), new()];

    [JsonIgnore] public List<string> driverIdCache = [], strategyIdCache = [], engineIdCache = [];

    public void RefreshCachedIds()
    {
        Refresh(driverIdCache, Drivers);
        Refresh(strategyIdCache, Strategies);
        Refresh(engineIdCache, Engines);
    }

    public bool IsComplete()
    {
        RefreshCachedIds();
        return driverIdCache.Count == 2 && strategyIdCache.Count == 2 && engineIdCache.Count == 2;
    }

    public void GetAllItemIds(List<string> idList)
    {
        idList.Clear();
        idList.AddRange(driverIdCache);
        idList.AddRange(strategyIdCache);
        idList.AddRange(engineIdCache);
    }

    private static void Refresh(List<string> cache, ItemSerialized[] cards)
    {
        cache.Clear();
        foreach (var card in cards)
            if (!string.IsNullOrWhiteSpace(card.ItemId))
                cache.Add(card.ItemId);
    }
}
