using Career;

/// <summary>The federation lets all teams vote on what is banned. Nothing is, until its pages are open.</summary>
[NotYet("The federation's votes")]
public sealed class GmaManager
{
    public enum BanType { Public, T7, None }

    public void OnTitleDataLoaded() { }
    public void Update() { }
    public void ProcessPlayerTitleData() { }

    public void ShowBannedStrategyEquipped() { }
    public BanType GetBannedStrategyType(string strategy) => BanType.None;
    public bool IsStrategyBanned(string strategy) => false;
}
