/// <summary>Both drivers, with the experience that they have gained in the race.</summary>
public class UIRaceRewardsDrivers : UIElement
{
    public float duration = 2;
    public UIRankUpDriver[] driverWidgets = [];
    /// <summary>
    /// Seconds left. The run is over once this falls below zero.
    /// </summary>
    private float mTimer;

    public bool isRunning => mTimer >= 0;

    /// <summary>
    /// Fills the widgets while they are hidden, so that Run can start with the drivers already in
    /// place. A position without a driver is skipped.
    /// </summary>
    public void OnEnter()
    {
        this.SetActive(false);
        for (var i = 0; i < driverWidgets.Length; i++)
            if (PostRaceRewards.GetDriverInLastRace(i) is { } driver)
                driverWidgets[i].Setup(driver, PostRaceRewards.GetPostRaceRewards(), i);
    }

    public void OnExit() => this.SetActive(false);

    public void Run()
    {
        this.SetActive(true);
        for (var i = 0; i < driverWidgets.Length; i++)
            if (PostRaceRewards.GetDriverInLastRace(i) is { } driver
                && PostRaceRewards.GetPostRaceDriverData().Find(result => result.ID == driver.itemId) is { } result)
                driverWidgets[i].DoXP(result.XP, .9f * duration);
        mTimer = duration;
        // OnFrame switches the component off at the end of a run, so a new run must switch it on
        // again.
        Enabled = true;
    }

    public void Skip()
    {
        mTimer = 0;
        // Counts down at once instead of waiting for the next frame, which takes the timer from 0
        // to below zero and ends the run.
        OnFrame();
    }

    protected override void OnFrame()
    {
        mTimer -= Clock.Delta;
        if (mTimer < 0) Enabled = false;
    }
}
