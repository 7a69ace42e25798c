using Career;
using Source = Career.SourceEnum.Source;

/// <summary>
/// Shows posts about events in the team. The callback <c>then</c> is called when the player has closed the post.
/// </summary>
public static class TweetsAboutPlayerTeam
{
    public static void ShowTweet(Source source, DriverInventoryItem? driver, Action? then = null,
        TweetAccesssoryData? extra = null) =>
        Game.instance.tweetManager.SendTweet(source, driver, then, false, extra);

    public static void ShowPartTweet(Source source, PartType part, Action? then = null) =>
        Game.instance.tweetManager.SendTweet(source, null, then, values: new() { partType = (int)part });

    /// <summary>
    /// Asks the player whether he wants to be notified when building or other
    /// work is finished. Called after he has read the post about that work.
    /// </summary>
    public static void AskToAllowNotifications()
    {
        if (App.IsActive()) App.instance.notifications.AskForPermission();
    }

    /// <returns>
    /// The kind of post that a driver writes when he gets this trait; <see cref="Source.Count"/> if he writes none.
    /// </returns>
    public static Source GetTweetTopicForTrait(int trait) => TraitManager.GetDesignStringFromTraitID(trait) switch
    {
        "DS19" => Source.TraitHappy,
        "DS20" => Source.TraitWorseCar,
        "DS21" => Source.TraitFocused,
        "DS22" => Source.TraitIntensiveDevelopment,
        "DS23" => Source.TraitMarketingTour,
        "DS24" => Source.TraitEngineerFeedback,
        "DS25" => Source.TraitMotivated,
        "DS26" => Source.TraitInForm,
        "DS27" => Source.TraitOpentoOffers,
        _ => Source.Count,
    };
}
