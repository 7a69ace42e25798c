using Career;
using Source = Career.SourceEnum.Source;

/// <summary>
/// Shows posts about what has happened to the team. The caller goes on in <c>then</c>, which runs when the player has closed the post.
/// </summary>
public static class TeamNews
{
    public static void About(Source source, DriverInventoryItem? driver, Action? then = null, TweetAccesssoryData? extra = null) =>
        Game.instance.tweetManager.SendTweet(source, driver, then, false, extra);

    public static void AboutPart(Source source, PartType part, Action? then = null) =>
        Game.instance.tweetManager.SendTweet(source, null, then, about: new() { partType = (int)part });

    /// <summary>
    /// Call when the player has read the post about something that takes
    /// time. Asks him whether he wants to be reminded when it is finished.
    /// </summary>
    public static void OfferReminder()
    {
        if (App.IsActive()) App.instance.notifications.AskForPermission();
    }

    /// <returns>What a driver's post is about when he has got this trait; <see cref="Source.Count"/> if he writes none.</returns>
    public static Source SourceOf(int trait) => TraitManager.GetDesignStringFromTraitID(trait) switch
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
