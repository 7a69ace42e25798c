using Career;
using Source = Career.SourceEnum.Source;

/// <summary>What happened to the team, for those who write about it. Whoever tells it goes on when the player has read.</summary>
public static class TeamNews
{
    private static Game Live => Game.instance;

    public static void About(Source source, DriverInventoryItem? driver, Action? then = null, TweetAccesssoryData? extra = null)
    {
        StringVariableParser.subject = driver;
        Live.tweetManager.SendTweet(source, driver, then, false, extra);
        StringVariableParser.subject = null;
    }

    public static void AboutPart(Source source, PartType part, Action? then = null)
    {
        StringVariableParser.partType = (int)part;
        Live.tweetManager.SendTweet(source, Engineer, then);
        StringVariableParser.partType = (int)PartType.Count;
    }

    /// <summary>Something has begun that takes its time: once the player has read of it, he may want to be told of its end.</summary>
    public static void OfferReminder()
    {
        if (App.IsActive()) App.instance.notifications.AskForPermission();
    }

    private static IPerson? Engineer => Services.Current.Narrative.Engineer;
}
