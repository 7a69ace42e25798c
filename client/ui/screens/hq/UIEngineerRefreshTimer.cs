/// <summary>Shows how long the current applicants for lead engineer stay. After that, requests new ones.</summary>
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
