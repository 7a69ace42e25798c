using Career;

/// <summary>Questions that come up between races. The backend raises none until they can be asked.</summary>
[NotYet("Dilemmas")]
public sealed class DilemmaManager
{
    public int racesUntilDilemma { get; private set; }

    public void OnTitleDataLoaded() { }
    public bool ShouldShowDilemma() => false;
    public void ShowDilemma(Action? onComplete = null) => onComplete?.Invoke();
    public bool ShowInterview(DilemmaToRun interview, Action onDone) => false;
    public void SetRacesUntilDilemma(int races) => racesUntilDilemma = races;
}

[NotYet("What people write about the team")]
public sealed class TweetManager
{
    /// <summary>Nobody writes yet, so whoever waits for the player to have read it goes on at once.</summary>
    public void SendTweet(SourceEnum.Source tweet_source, IPerson? sender = null, Action? on_close_action = null, bool best = false, TweetAccesssoryData? extraData = null) =>
        on_close_action?.Invoke();

    public void Destroy() { }
}

/// <summary>What a message is about.</summary>
public static class SourceEnum
{
    public enum Source
    {
        TraitHappy = 60, TraitWorseCar, TraitFocused, TraitIntensiveDevelopment, TraitMarketingTour, TraitEngineerFeedback, TraitMotivated, TraitInForm, TraitOpentoOffers,
        Count = 217,
    }
}

/// <summary>What is shown below a message.</summary>
public sealed class TweetAccesssoryData(TweetAccesssoryData.TweetDecoration decoration)
{
    public enum TweetDecoration
    {
        None, PersonalityTrait, LegendaryEngineer, LegendaryMechanic, ResearchUnlocked, HQUpgrade, SupplierNodeAcquired, SponsorEnded, PartBuildFinished, StaffContractEnded,
    }

    public TweetDecoration tweetDecoration = decoration;
    public List<TemporaryTrait> traits = [];
}
