using Career;
using EngineStats = Career.EngineBalanceData.EngineStats;

/// <summary>
/// One stat of an engine and, in a paler colour, the value that it can reach. The scale of the bar covers all engines.
/// </summary>
public sealed class UIEngineStatBar : UICarStatBar
{
    private const int TopSpeedMin = 190, TopSpeedMax = 240, TopSpeedMaxOfTopTier = 280;

    public ValueBar maxValueSlider;
    private readonly AnimatedFloat mMaxStatLerp = new();
    private float mBarMinValue, mBarMaxValue;
    private string mUnit = "";

    /// <summary>Whether the stat can't be improved any further.</summary>
    public bool IsAtMaximum { get; private set; }

    protected override float Seconds => .5f;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        maxValueSlider = slider;
        maxValueSlider.Color = Theme.Bone.Alpha(.3f);
        new UIBuilder(maxValueSlider.Node).Bar(out slider).Fill();
        slider.GrooveColour = SkiaSharp.SKColors.Transparent;
    }

    public static string GetUnit(EngineStats stat) => stat == EngineStats.TopSpeed ? "" : "%";

    /// <param name="owned">Null for an engine that the team doesn't have.</param>
    public void Setup(EngineBalanceData engine, EngineInventoryItem? owned, EngineStats stat)
    {
        var engineStats = EngineLooks.GetEngineDataWithResearch(engine);
        var (name, iconName, value, max) = stat switch
        {
            EngineStats.TopSpeed => (Texts.Performance, "speed", owned?.performance ?? engineStats.TopSpeedBase,
                engineStats.TopSpeedMax),
            EngineStats.Reliability => (Texts.Reliability, "spanner", owned?.reliability ?? engineStats.ReliabilityBase,
                engineStats.ReliabilityMax),
            _ => (Texts.FuelEfficiency, "fuel", owned?.fuelEfficiency ?? engineStats.FuelEfficiencyBase,
                engineStats.FuelEfficiencyMax),
        };
        SetTitleAndIcon(name, iconName);
        IsAtMaximum = value >= max;
        // An engine that a team has built itself is far better than all others, and few teams have one. So
        // the bar's scale only includes it if the bar shows this engine, or if the player is in the top tier.
        var field = Game.instance.balanceDataManager.GetAllEngineBalanceData()
            .Where(one => !one.Removed && (!one.IsCustom || engine.IsCustom || Game.instance.playerRank.IsInEndGame()))
            .Select(EngineLooks.GetEngineDataWithResearch).ToArray();
        (mBarMinValue, mBarMaxValue) = stat == EngineStats.TopSpeed
            ? (field.Min(one => one.TopSpeedBase) - 10, field.Max(one => one.TopSpeedMax))
            : (0, 100);
        mUnit = GetUnit(stat);
        mMaxStatLerp.SetValue(max, instantSet ? AnimatedFloat.Animation.DontAnimate : AnimatedFloat.Animation.Animate,
            0, Seconds, EasingUtility.Easing.Linear);
        Setup(value, mBarMinValue, mBarMaxValue);
        var highestTopSpeedInTier = Game.instance.playerRank.IsInEndGame() ? TopSpeedMaxOfTopTier : TopSpeedMax;
        Colour(RatingColours.GetLevelColour(stat == EngineStats.TopSpeed
            ? (value - TopSpeedMin) / (float)(highestTopSpeedInTier - TopSpeedMin)
            : value / 100f));
        // Make room for the final text, so that nothing beside it moves while the numbers grow.
        ShowValue(value, max);
        new PlacedElement(statValue.Node).MinSize(statValue.PreferredWidth);
        ShowAnimatedValues();
    }

    private void ShowAnimatedValues()
    {
        maxValueSlider.Value = (mMaxStatLerp.value - mBarMinValue) / (mBarMaxValue - mBarMinValue);
        ShowValue(shownValue, mMaxStatLerp.value);
    }

    private void ShowValue(float now, float max) =>
        Text = $"{(int)now}{mUnit} {Localisation.Format(Texts.OfMaximum, (int)max)}{mUnit}";

    protected override void OnFrame()
    {
        if (IsFinishedAnimating() && mMaxStatLerp.state == AnimatedFloat.State.Idle) return;
        base.OnFrame();
        mMaxStatLerp.Update();
        ShowAnimatedValues();
    }
}
