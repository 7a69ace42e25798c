/// <summary>When everything that comes once a day comes next.</summary>
public sealed class DailyRewardManager
{
    private DateTime mLocalRefreshTime = DateTime.MaxValue;

    public void RestartTime() => mLocalRefreshTime = TitleDataManager.GetNextDailyTickTime();

    /// <summary>Below nought once the day has turned; it doesn't go on by itself.</summary>
    public TimeSpan GetTimeLeft() => mLocalRefreshTime - Services.Current.Clock.UtcNow;
}
