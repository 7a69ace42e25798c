/// <summary>
/// Measures the time until the next daily reset, after which the player can collect a new daily reward.
/// </summary>
public sealed class DailyRewardManager
{
    private DateTime mLocalRefreshTime = DateTime.MaxValue;

    public void RestartTime() => mLocalRefreshTime = TitleDataManager.GetNextDailyTickTime();

    /// <summary>
    /// The time until the next daily reset. Negative after the reset, until <see cref="RestartTime"/> is called.
    /// </summary>
    public TimeSpan GetTimeLeft() => mLocalRefreshTime - Services.Current.Clock.UtcNow;
}
