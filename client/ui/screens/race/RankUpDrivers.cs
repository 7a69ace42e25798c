/*
 * Shows how the XP of the player's drivers grows after a race. UIRaceRewardsDrivers.OnEnter hides
 * the panel and passes each driver to his UIRankUpDriver, whose Setup stores the XP from before
 * the race. Run must come later, because DoXP animates from that stored value to the new total.
 * Each widget animates itself, while the parent only keeps a timer, which isRunning reports.
 */
using Career;

/// <summary>A driver after a race: his place, and his level as it fills up.</summary>
public class UIRankUpDriver : UIElement
{
    public UIDriver driverWidget;
    public Label driverPositionLabel, level, currentXP, targetXP, xpGainedLabel;
    public Bar xpSlider;
    public Node[] levelUpObjects = [];
    public Node traitsObject;
    /// <summary>
    /// mXP is the XP on show at the moment, and ShowXP moves it along during the animation.
    /// </summary>
    private int mXP, mTargetXP;
    private readonly AnimatedFloat mXPLerp = new();

    public void Setup(DriverInventoryItem driver, RewardsResult? inRewards, int inCarID)
    {
        driverWidget?.Setup(driver);
        inRewards ??= FromStandings();
        driverPositionLabel.Text = GameUtility.OrdinalString(inCarID == 0 ? inRewards.D1P : inRewards.D2P);
        if (driver.isAtMaxLevel) GameUtility.SetActive(levelUpObjects, false);
        else
        {
            (mXP, mTargetXP) = (driver.XP, driver.xpRequiredToLevelUp);
            level.Say("KRD_Frontend_10003880", driver.level + 1);
            GameUtility.SetOptionalTextIntValue(targetXP, mTargetXP);
            ShowXP(mXP);
        }
        traitsObject.SetActive(false);
        // The result holds the new total, not the gain: 1200 after the race and 950 before it give
        // 250. This must be worked out before DoXP changes mXP.
        if (PostRaceRewards.GetPostRaceDriverData().Find(result => result.ID == driver.itemId) is { } gained) xpGainedLabel.Say("KRD_Frontend_10009410", gained.XP - mXP);
    }

    /// <summary>Without a judgement the standings tell the places.</summary>
    private static RewardsResult FromStandings()
    {
        // Places count from 1 in the order of the standings; a car that is missing gets 0.
        var own = Game.instance.sessionManager.standings.Select((car, i) => (car, Place: i + 1)).Where(entry => entry.car.driver.IsPlayersDriver()).Select(entry => entry.Place).ToList();
        return new() { D2P = own.ElementAtOrDefault(0), D1P = own.ElementAtOrDefault(1) };
    }

    public void DoXP(int inXP, float inTime)
    {
        mXPLerp.SetValue(mXP, inXP, AnimatedFloat.Animation.Animate, 0, inTime, EasingUtility.Easing.Linear);
        Run(DoXPAnimations());
    }

    private IEnumerator<Wait> DoXPAnimations()
    {
        while (mXPLerp.state == AnimatedFloat.State.Animating)
        {
            ShowXP((int)MathF.Round(mXPLerp.value));
            mXPLerp.Update();
            yield return Wait.Frame;
        }
        // The loop shows a value before it updates it, so the final value still has to be shown
        // here.
        ShowXP((int)MathF.Round(mXPLerp.value));
    }

    private void ShowXP(int xp)
    {
        mXP = xp;
        GameUtility.SetOptionalTextIntValue(currentXP, xp);
        // Max avoids a division by zero while no target is set. 300 of 400 XP fills the bar to
        // 0.75.
        xpSlider.Value = xp / (float)Math.Max(1, mTargetXP);
        GameUtility.SetActive(levelUpObjects, xp >= mTargetXP);
    }
}

/// <summary>Both drivers and what they have learnt in the race.</summary>
public class UIRaceRewardsDrivers : UIElement
{
    public float duration = 2;
    public UIRankUpDriver[] driverWidgets = [];
    private float mTimer;

    public bool isRunning => mTimer >= 0;

    public void OnEnter()
    {
        this.SetActive(false);
        for (var i = 0; i < driverWidgets.Length; i++)
            if (Game.instance.player.team.GetCar(i).driver is { } driver) driverWidgets[i].Setup(driver, PostRaceRewards.GetPostRaceRewards(), i);
    }

    public void OnExit() => this.SetActive(false);

    public void Run()
    {
        this.SetActive(true);
        // The bars take nine tenths of the duration, 1.8 of 2 seconds, and so come to rest before
        // the timer runs out.
        for (var i = 0; i < driverWidgets.Length; i++)
            if (Game.instance.player.team.GetCar(i).driver is { } driver && PostRaceRewards.GetPostRaceDriverData().Find(result => result.ID == driver.itemId) is { } result)
                driverWidgets[i].DoXP(result.XP, .9f * duration);
        (mTimer, Enabled) = (duration, true);
    }

    /// <summary>
    /// From 0, the subtraction in OnFrame takes the timer below zero, which ends isRunning and
    /// disables the element.
    /// </summary>
    public void Skip()
    {
        mTimer = 0;
        OnFrame();
    }

    protected override void OnFrame()
    {
        mTimer -= Clock.Delta;
        if (mTimer < 0) Enabled = false;
    }
}
