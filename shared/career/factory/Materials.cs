namespace Career;

/// <summary>
/// The player's materials by type, and the day on which each was
/// last bought, as <see cref="DayAndWeekCalculator.DayIndex"/>.
/// </summary>
public class DevelopmentCurency
{
    public int[] DevItems = new int[9];
    public int[] LastStorePruchase = new int[9];
}

public class RecycledDevItem
{
    public int DevItem, Amount;
}

/// <summary>One of the nine materials that parts and engines are made of.</summary>
public class DevelopmentItem
{
    public enum Type { Common1, Common2, Common3, Rare1, Rare2, Rare3, Legendary1, Legendary2, Legendary3, Count }

    public Type type;
    public string name = "";
    public float tokenCost;
    public int forcedWeight, unlocksAtSeries;
    public ChampionshipData.ChampionshipClass unlocksAtClass = ChampionshipData.ChampionshipClass.Count;

    public static int GetDevItemRarityValue(int type) => type switch
    {
        >= 3 and <= 5 => 1,
        >= 6 and <= 8 => 2,
        _ => 0,
    };
}

public class DevItemsStore
{
    public int RefreshID;
    public Dictionary<string, int[]> DevItems = [];
}
