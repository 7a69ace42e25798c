/*
 * Keeps the reward configuration, which is null until ParseRewardTitleData is given one, and
 * passes loading events on: title data starts the Facebook rewards, while player data goes to the
 * free and the advert rewards.
 */
using Career;

/// <summary>The rewards for players who come back, from the remote configuration.</summary>
public sealed class RetentionRewardsManager
{
    public RetentionRewardData? rewardsData { get; private set; }
    public FreeRewardsManager freeRewards { get; } = new();
    public AdvertRewardsManager adRewards { get; } = new();
    public FacebookRewardsManager facebookRewards { get; } = new();

    public void ParseRewardTitleData(RetentionRewardData? data) => rewardsData = data;
    public void OnTitleDataLoaded() => facebookRewards.Start();

    public void ProcessPlayerTitleData()
    {
        freeRewards.ProcessPlayerTitleData();
        adRewards.ProcessPlayerTitleData();
    }
}
