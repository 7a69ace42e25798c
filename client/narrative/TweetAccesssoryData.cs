using Career;

/// <summary>Something that is shown below a post, such as the traits that a driver has just got.</summary>
public sealed class TweetAccesssoryData(TweetAccesssoryData.TweetDecoration decoration)
{
    public enum TweetDecoration
    {
        None, PersonalityTrait, LegendaryEngineer, LegendaryMechanic, ResearchUnlocked, HQUpgrade, SupplierNodeAcquired,
        SponsorEnded, PartBuildFinished, StaffContractEnded,
    }

    public TweetDecoration tweetDecoration = decoration;
    public List<TemporaryTrait> traits = [];

    public void Reset()
    {
        tweetDecoration = TweetDecoration.None;
        traits.Clear();
    }
}
