using Career;
using EngineStats = Career.EngineBalanceData.EngineStats;

/// <summary>One stat of an engine and, in a paler colour, the value that it can reach. The scale of the bar covers all engines.</summary>
public sealed class UIEngineStatBar : UICarStatBar
{
    private const int TopSpeedMin = 190, TopSpeedMax = 240, TopSpeedMaxOfTopTier = 280;

    public Bar maxValueSlider;
    private readonly AnimatedFloat mMaxStatLerp = new();
    private float mLowest, mHighest;
    private string mUnit = "";

    /// <summary>Whether the stat can't be improved any further.</summary>
    public bool IsAtMost { get; private set; }

    protected override float Seconds => .5f;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        maxValueSlider = slider;
        maxValueSlider.Color = Theme.Bone.Alpha(.3f);
        new Ui(maxValueSlider.Node).Bar(out slider).Fill();
        slider.Groove = SkiaSharp.SKColors.Transparent;
    }

    public static string UnitOf(EngineStats stat) => stat == EngineStats.TopSpeed ? "" : "%";

    /// <param name="owned">Null for an engine that the team doesn't have.</param>
    public void Setup(EngineBalanceData engine, EngineInventoryItem? owned, EngineStats stat)
    {
        var figures = EngineLooks.FiguresOf(engine);
        var (name, iconName, value, max) = stat switch
        {
            EngineStats.TopSpeed => (Texts.Performance, "speed", owned?.performance ?? figures.TopSpeedBase, figures.TopSpeedMax),
            EngineStats.Reliability => (Texts.Reliability, "spanner", owned?.reliability ?? figures.ReliabilityBase, figures.ReliabilityMax),
            _ => (Texts.FuelEfficiency, "fuel", owned?.fuelEfficiency ?? figures.FuelEfficiencyBase, figures.FuelEfficiencyMax),
        };
        Means(name, iconName);
        IsAtMost = value >= max;
        // An engine that a team builds itself is far better than the others, and few teams have one. So include it in the scale
        // only for its own bar and in the end game.
        var field = Game.instance.balanceDataManager.GetAllEngineBalanceData().Where(one => !one.Removed && (!one.IsCustom || engine.IsCustom || Game.instance.playerRank.IsInEndGame())).Select(EngineLooks.FiguresOf).ToArray();
        (mLowest, mHighest) = stat == EngineStats.TopSpeed ? (field.Min(one => one.TopSpeedBase) - 10, field.Max(one => one.TopSpeedMax)) : (0, 100);
        mUnit = UnitOf(stat);
        mMaxStatLerp.SetValue(max, instantSet ? AnimatedFloat.Animation.DontAnimate : AnimatedFloat.Animation.Animate, 0, Seconds, EasingUtility.Easing.Linear);
        Setup(value, mLowest, mHighest);
        var fastest = Game.instance.playerRank.IsInEndGame() ? TopSpeedMaxOfTopTier : TopSpeedMax;
        Colour(LevelColours.Of(stat == EngineStats.TopSpeed ? (value - TopSpeedMin) / (float)(fastest - TopSpeedMin) : value / 100f));
        // Make room for the final text, so that nothing beside it moves while the numbers grow.
        ShowValue(value, max);
        new Placed(statValue.Node).AtLeast(statValue.PreferredWidth);
        ShowFigures();
    }

    private void ShowFigures()
    {
        maxValueSlider.Value = (mMaxStatLerp.value - mLowest) / (mHighest - mLowest);
        ShowValue(shownValue, mMaxStatLerp.value);
    }

    private void ShowValue(float now, float max) => Text = $"{(int)now}{mUnit} {Localisation.Format(Texts.OfMaximum, (int)max)}{mUnit}";

    protected override void OnFrame()
    {
        if (IsFinishedAnimating() && mMaxStatLerp.state == AnimatedFloat.State.Idle) return;
        base.OnFrame();
        mMaxStatLerp.Update();
        ShowFigures();
    }
}
