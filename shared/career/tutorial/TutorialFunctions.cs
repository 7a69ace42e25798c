namespace Career;

/// <summary>The first career's guided steps.</summary>
public interface ITutorialFunctions
{
    TutorialSeenResponse Tutorials_OnTutorialSeen(RequestOnTutorialSeen request);
    void Tutorials_OnTooltipSeen(RequestOnTooltipSeen request);
}

public class RequestOnTutorialSeen : RequestBase { public int tutorialID, itemChoiceId; }
public class RequestOnTooltipSeen : RequestBase { public List<int> tooltips = []; }
