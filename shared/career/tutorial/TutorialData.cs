using VLTShared;

namespace Career;

/// <summary>
/// One step of the tutorial, from the remote configuration. The steps are played in the order of the list.
/// </summary>
public class TutorialData
{
    /// <summary>
    /// While the step with this ID is among the next <see cref="FreeLevelUpPeriodInSteps"/> steps, levelling up a
    /// driver costs nothing.
    /// </summary>
    public const int FreeLevelUpStepId = 320200485, FreeLevelUpPeriodInSteps = 10;

    public int Id;
    public bool isActive = true;

    /// <summary>Whether a player who has seen this step continues after it when the game is restarted.</summary>
    public bool isCheckpoint;

    public int championshipId;
    public bool isRankUp;
    public int? nextTutorialId;
    public List<TutorialOptionData> optionData = [];
    public List<string>? itemIds;

    /// <summary>The number of this tutorial step, from 1. Steps that are switched off aren't counted.</summary>
    public int stepID;

    /// <summary>
    /// Whether the game has reported to the backend that the player has
    /// seen this step. Already true while the report is being sent.
    /// </summary>
    public bool isSeen;

    public List<TutorialRewardData> rewardData = [];
    public List<TutorialStepToggle> stepToggles = [];
    public List<int>? sessionDrops;

    /// <summary>The recommended tyres for the first and second car during this step.</summary>
    public TyreSet.Compound[]? recommendedTyres;
}

public class TutorialOptionData
{
    public int optionId;
    public string nextHeaderId = "", nextBodyId = "";
    public List<string>? itemIds;
}

/// <summary>
/// A reward for a tutorial step. The ID says what the player gets: experience for his first or second driver
/// ("D1XP", "D2XP"), one of the nine materials ("DI0" to "DI8"), money ("MN") or paddock tokens ("PT").
/// </summary>
public class TutorialRewardData
{
    public string RewardID = "";
    public int Amount;
}

public class VersionedTutorialData
{
    public long Version;
    public List<TutorialData> Data = [];
}

public enum TutorialStepToggle
{
    ForceContractApproval, TemporaryTraitOnHiredDriver, EngineerTutorialApplicants, DisableEngineerTick,
    DisableWornPartsTick, EnabledSoloResults, FreeDriverUpgrade, Count,
}
