/// <summary>How long the applicants stay. When their time is over the factory is asked for others.</summary>
public sealed class UIEngineerRefreshTimer : Component
{
    public Label refreshCountdown;
    private int secondsLeft = -1;

    protected override void OnActivate()
    {
        if (Game.IsActiveAndComplete()) SetupTimer(true);
    }

    protected override void OnFrame()
    {
        if (Game.IsActiveAndComplete()) SetupTimer(false);
    }

    private void SetupTimer(bool force)
    {
        var left = Game.instance.headquarters.engineerManager.GetApplicantRefreshTimespan();
        if (left <= TimeSpan.Zero) HeadquartersUpgrade.OnTimerExpired();
        if (!left.IsNewSecond(ref secondsLeft) && !force) return;
        GameUtility.FormatTimeSpan(left, refreshCountdown);
    }
}
