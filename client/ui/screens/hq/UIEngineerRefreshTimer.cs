/// <summary>How long the applicants stay. When their time is over the factory is asked for others.</summary>
public sealed class UIEngineerRefreshTimer : Component
{
    public Label refreshCountdown;

    protected override void OnActivate() => OnFrame();

    protected override void OnFrame()
    {
        if (!Game.IsActiveAndComplete()) return;
        var left = Game.instance.headquarters.engineerManager.GetApplicantRefreshTimespan();
        if (left <= TimeSpan.Zero) HeadquartersUpgrade.OnTimerExpired();
        GameUtility.FormatTimeSpan(left, refreshCountdown);
    }
}
