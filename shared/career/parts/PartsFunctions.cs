/*
 * Declares the calls that change a player's car parts and the requests for them; whatever the
 * call, the answer has the one type PlayfabPartsResult.
 */
namespace Career;

/// <summary>Server functions for building, fitting and repairing car parts.</summary>
public interface ICarPartFunctions
{
    PlayfabPartsResult Parts_AddBasicParts();
    PlayfabPartsResult Parts_MigrateParts();
    PlayfabPartsResult Parts_BuildPart(RequestBuildPart request);
    PlayfabPartsResult Parts_RushPart(RequestRushPart request);
    PlayfabPartsResult Parts_LevelUpPart(RequestLevelUpPart request);
    PlayfabPartsResult Parts_FitPart(RequestFitPart request);
    PlayfabPartsResult Parts_RecycleNewPart(RequestFitPart request);
    PlayfabPartsResult Parts_SwapParts(RequestSwapParts request);
    PlayfabPartsResult Parts_EngineerImprovePart(RequestImprovePart request);
}

public class RequestBuildPart : RequestBase
{
    public int PartId;
}

public class RequestRushPart : RequestBase
{
    public int PartId;
    public bool WatchAd;
}

public class RequestLevelUpPart : RequestBase
{
    public int PartId, NumberOfLevels;
}

public class RequestFitPart : RequestBase
{
    /// <summary>
    /// JSON made from this part reads performance and reliability through their getters, so it
    /// would include the engineer's bonus while Part.StatBonusFromEngineer is set on that thread
    /// and the part has an improved stat.
    /// </summary>
    public Part Part = new();
    public int CarIndex;
    public bool SwapParts;
}

public class RequestSwapParts : RequestBase
{
    public int PartId;
}

public class RequestImprovePart : RequestBase
{
    /// <summary>
    /// CarPartsData.GetParts takes 0 as the first car and any other index as the second.
    /// </summary>
    public int PartId, CarIndex;
    public bool IsPerformance;
}

/// <summary>The reply to all parts functions.</summary>
public class PlayfabPartsResult
{
    public PartsData? carParts;
    /// <summary>The player's new balances of money and tokens.</summary>
    public int? MN, PT;
    /// <summary>The player's materials.</summary>
    public DevelopmentCurency? DC;
    /// <summary>
    /// Holds a single type of material with its amount, whereas DC holds the amounts of all nine
    /// types.
    /// </summary>
    public RecycledDevItem? recycled;
}
