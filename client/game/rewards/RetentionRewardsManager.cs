using Career;

/// <summary>What is given for coming back, as the remote tables have it.</summary>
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
