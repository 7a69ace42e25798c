namespace Career;

/// <summary>The first career's guided steps.</summary>
public interface ITutorialFunctions
{
    TutorialSeenResponse Tutorials_OnTutorialSeen(RequestOnTutorialSeen request);
    void Tutorials_OnTooltipSeen(RequestOnTooltipSeen request);
}

public class RequestOnTutorialSeen : RequestBase { public int tutorialID, itemChoiceId; }
public class RequestOnTooltipSeen : RequestBase { public List<int> tooltips = []; }

/// <summary>What a seen step brought: new balances, where 0 stands for "unchanged".</summary>
public class TutorialSeenResponse
{
    public bool Success;
    public List<ItemInstance> UserItemResponse = [];

    /// <summary>Each a kind and an id, with a colon between them.</summary>
    public List<string> CosmeticsGranted = [];

    public MoneyData MoneyData = new();
    public List<TutorialRewardData> Rewards = [];
}

public class MoneyData { public int PT, MN; }
