/*
 * Offers two reward managers whose methods are empty; hasRewards is always false, so a caller that
 * checks it finds no rewards.
 */
using Career;

/// <summary>Rewards for coming back.</summary>
[NotYet("Rewards between races")]
public sealed class RetentionRewardsManager
{
    public void OnTitleDataLoaded() { }
    public void OnUpdate() { }
}

[NotYet("The reward of the day")]
public sealed class DailyLoginManager
{
    public bool hasRewards => false;

    public void CheckStatus() { }
    public void ShowRewards() { }
    public void Update() { }
}
