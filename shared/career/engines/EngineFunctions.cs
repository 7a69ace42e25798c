/*
 * Defines the calls with which a client upgrades engine cards and picks their modes, and the data
 * that travels each way. The stat upgrades, the trait upgrade and the mode unlock share one reply
 * type, whose nullable parts carry the details. Modes can be chosen at three scopes: one slot, all
 * slots of one car, or all slots of both cars, each with its own request and reply.
 */
namespace Career;

/// <summary>Server functions for upgrading engines and choosing their modes.</summary>
public interface IEngineUpgradeFunctions
{
    EngineUpgradeFinishedResponse Engines_UpgradeEngineTopSpeed(RequestStartEngineTopSpeedUpgrade request);
    EngineUpgradeFinishedResponse Engines_UpgradeEngineReliability(RequestStartEngineReliabilityUpgrade request);
    EngineUpgradeFinishedResponse Engines_UpgradeEngineFuelEfficiency(RequestStartEngineFuelEfficiencyUpgrade request);
    EngineUpgradeFinishedResponse Engines_UpgradeEngineTrait(RequestUpgradeEngineTrait request);
    EngineUpgradeFinishedResponse Engines_UnlockEngineMode(RequestUnlockEngineMode request);
    EngineModeUpgradeResponse Engines_ChooseEngineMode(RequestChooseEngineMode request);
    AllEngineModeSelectedResponse Engines_ChooseAllEngineModes(RequestChooseAllEngineModes request);
    AllEnginesModesSelectedResponse Engines_ChooseAllEnginesModes(RequestChooseAllEnginesModes request);
    List<ItemInstance> Engines_MergeDuplicates(RemoveDuplicatesRequest request);
}

public class RequestStartEngineTopSpeedUpgrade : RequestBase
{
    public string CardID = "";
}

public class RequestStartEngineReliabilityUpgrade : RequestBase
{
    public string CardID = "";
}

public class RequestStartEngineFuelEfficiencyUpgrade : RequestBase
{
    public string CardID = "";
}

public class RequestUpgradeEngineTrait : RequestBase
{
    public string CardID = "";
    public int TraitID;
}

public class RequestUnlockEngineMode : RequestBase
{
    public string ItemId = "";
    /// <summary>
    /// The second number is a position within the slot's own list of modes, not a mode's ID.
    /// Position 0 is the slot's default, which is always unlocked.
    /// </summary>
    public int EngineModeSlot, ModeIndexInSlot;
}

public class RequestChooseEngineMode : RequestBase
{
    public string ItemId = "";
    public int EngineModeSlot, ModeIndexInSlot, CarId;
}

public class RequestChooseAllEngineModes : RequestBase
{
    public string ItemId = "";
    /// <summary>
    /// Entries may be null here, whereas the reply's array holds a plain number in each place.
    /// </summary>
    public int?[] AllSelectedModes = [];
    public int CarId;
}

public class RequestChooseAllEnginesModes : RequestBase
{
    public string ItemId = "";
    /// <summary>
    /// One list per car, which is why this request needs no CarId.
    /// </summary>
    public int?[] Modes1 = [], Modes2 = [];
}

public class EngineUpgradeInProgress
{
    public string ItemInstanceId = "";
    /// <summary>
    /// The numbers default to 0, which is also a valid index, so an index alone doesn't show which
    /// kind of upgrade this is.
    /// </summary>
    public int UpgradeType, RacesLeft, TraitSlotIndex, EngineModeSlot, EngineModeIndexInSlot;
}

public class EngineUpgradeFinishedResponse
{
    public bool Success;
    /// <summary>The player's new balance of tokens.</summary>
    public int? PT;
    /// <summary>The player's materials.</summary>
    public DevelopmentCurency? DC;
    /// <summary>
    /// This and the parts below stay null unless they are set, so check each one before reading it.
    /// </summary>
    public EngineUpgradeInProgress? UpgradeInfo;
    public EngineModeUpgradeResponse? EngineModeUpgradeResponse;
    public TraitUpgradeResponse? TraitUpgradeResponse;
    public EngineLevelUpgradeResponse? LevelUpgradeResponse;
}

public class EngineLevelUpgradeResponse
{
    public string ItemId = "", InventoryItemID = "";
    public int NewLevel;
}

public class EngineModeUpgradeResponse
{
    public string ItemId = "";
    public int SlotIndex, ModeIndex, CarId;
}

public class AllEngineModeSelectedResponse
{
    public string ItemId = "";
    public int[] ModeArray = [];
    public int CarId;
}

public class AllEnginesModesSelectedResponse
{
    public string ItemId = "";
    public List<int> Modes1 = [], Modes2 = [];
}

public class TraitUpgradeResponse
{
    public string ItemId = "";
    public int TraitUpgraded;
}
