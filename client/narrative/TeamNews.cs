using Career;
using Source = Career.SourceEnum.Source;

/// <summary>What happened to the team, for those who write about it. Whoever tells it goes on when the player has read.</summary>
public static class TeamNews
{
    public static void About(Source source, DriverInventoryItem? driver, Action? then = null, TweetAccesssoryData? extra = null) =>
        Game.instance.tweetManager.SendTweet(source, driver, then, false, extra);

    public static void AboutPart(Source source, PartType part, Action? then = null) =>
        Game.instance.tweetManager.SendTweet(source, null, then, about: new() { partType = (int)part });

    /// <summary>Something has begun that takes its time: once the player has read of it, he may want to be told of its end.</summary>
    public static void OfferReminder()
    {
        if (App.IsActive()) App.instance.notifications.AskForPermission();
    }

    /// <returns>What a driver writes of this trait when he has got it; <see cref="Source.Count"/> for those that nobody speaks of.</returns>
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
