/// <summary>How long the applicants stay. When their time is over the factory is asked for others, and the page is told.</summary>
public sealed class UIEngineerRefreshTimer : Component
{
    public Label refreshCountdown;
    private int secondsLeft = -1;

    public Action Renewed { get; set; } = () => { };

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
        if (left <= TimeSpan.Zero) HeadquartersUpgrade.OnTimerExpired(Renewed);
        if (!force && (int)left.TotalSeconds == secondsLeft) return;
        secondsLeft = (int)left.TotalSeconds;
        refreshCountdown.Text = RaceClock.Text(left > TimeSpan.Zero ? left : TimeSpan.Zero);
    }
}
