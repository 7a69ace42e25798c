namespace Career;

/// <summary>Server functions for the tutorial.</summary>
public interface ITutorialFunctions
{
    TutorialSeenResponse Tutorials_OnTutorialSeen(RequestOnTutorialSeen request);
    void Tutorials_OnTooltipSeen(RequestOnTooltipSeen request);
}

public class RequestOnTutorialSeen : RequestBase
{
    public int tutorialID, itemChoiceId;
}

public class RequestOnTooltipSeen : RequestBase
{
    public List<int> tooltips = [];
}

/// <summary>The rewards of a tutorial step. Currency values are the new balances; 0 means "unchanged".</summary>
public class TutorialSeenResponse
{
    public bool Success;
    public List<ItemInstance> UserItemResponse = [];

    /// <summary>The cosmetics that the player got, each as type and ID, separated by a colon.</summary>
    public List<string> CosmeticsGranted = [];

    public MoneyData MoneyData = new();
    public List<TutorialRewardData> Rewards = [];
}

/// <summary>The player's new balances of tokens and money.</summary>
public class MoneyData
{
    public int PT, MN;
}
