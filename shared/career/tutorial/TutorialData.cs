using VLTShared;

namespace Career;

/// <summary>One step of the way through the first races, as remote configuration tells it. The order of the list is the order of play.</summary>
public class TutorialData
{
    public int Id;
    public bool isActive = true;

    /// <summary>Whether a player who has seen this step starts after it the next time.</summary>
    public bool isCheckpoint;

    public int championshipId;
    public bool isRankUp;
    public int? nextTutorialId;
    public List<TutorialOptionData> optionData = [];
    public List<string>? itemIds;

    /// <summary>Counts the active steps from 1.</summary>
    public int stepID;

    /// <summary>Whether the game has told the backend that the player has seen this step, or is just telling it.</summary>
    public bool isSeen;

    public List<TutorialRewardData> rewardData = [];
    public List<TutorialStepToggle> stepToggles = [];
    public List<int>? sessionDrops;

    /// <summary>For the first and the second car, while this step is due.</summary>
    public TyreSet.Compound[]? recommendedTyres;
}

public class TutorialOptionData { public int optionId; public string nextHeaderId = "", nextBodyId = ""; public List<string>? itemIds; }

/// <summary>Experience for a driver ("D1XP", "D2XP") or development materials ("DI0" to "DI8").</summary>
public class TutorialRewardData { public string RewardID = ""; public int Amount; }

public class VersionedTutorialData { public long Version; public List<TutorialData> Data = []; }

public enum TutorialStepToggle
{
    ForceContractApproval, TemporaryTraitOnHiredDriver, EngineerTutorialApplicants, DisableEngineerTick, DisableWornPartsTick,
    EnabledSoloResults, FreeDriverUpgrade, Count,
}
