using Career;
using SkiaSharp;

/// <summary>
/// The colours for levels such as a driver's skill. None of them is red,
/// because red is for things that do harm, and a low level does none.
/// </summary>
public static class RatingColours
{
    /// <param name="value">The level, from 0 (the worst) to 1 (the best).</param>
    public static SKColor GetLevelColour(float value) => UIConstants.GetBarColor(float.IsNaN(value) ? 0 : value);

    /// <summary>The colour for a person's skill, on a scale from 40 to 100.</summary>
    public static SKColor GetSkillColour(int value) => GetLevelColour((value - 40) / 60f);
}

/// <summary>A stat as a number and an animated bar. Arrows show whether traits raise or lower it.</summary>
public class UIFrontendStatBar : UIElement
{
    public const int Performance = 2;
    protected const float MinTitleFontSize = 12;

    public Node[] modifiedUpObjects, modifiedDownObjects;
    public Label tooltipDescription, statTitle, statValue, changeLabel;
    public ValueBar slider;
    public bool showModifiedStatValue, isDriverTooltip, isPercentage, showSign, instantSet;
    private readonly AnimatedFloat mStatBarLerp = new();
    private int mMax = 100, mMinValue, mLastValue = int.MinValue, mCarStat;
    private Button mExplanationButton = null!;
    private TextHelpInfo mExplanation = null!;

    protected virtual string Icon => "";

    /// <summary>How many seconds the bar takes to reach a new value.</summary>
    protected virtual float Seconds => .8f;

    /// <summary>Whether the number can be higher than the end of the bar.</summary>
    protected virtual bool CanValueExceedBar => mCarStat == Performance;

    protected float shownValue => mStatBarLerp.value;

    protected override void Layout(UIBuilder ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.Spacing = 5;
        column.MainAxisAlignment = Align.Centre;
        ui.Row(row =>
        {
            if (Icon.Length > 0) row.Icon(Icon, 18, TextColour.Faint);
            row.TextLine(out statTitle).Grow().ShrinkToFit(MinTitleFontSize);
            row.Icon("up", 12, TextColour.Good).Hidden().GetNode(out var up);
            row.Icon("down", 12, TextColour.Bad).Hidden().GetNode(out var down);
            modifiedUpObjects = [up];
            modifiedDownObjects = [down];
            row.Text(out changeLabel, "", TextStyles.NameSmall, TextColour.Good);
            row.Value(out statValue);
        }).Height(24);
        ui.Bar(out slider);
        ui.ClickableBox(out mExplanationButton, static _ => { }).IgnoreLayout().Fill(-6, 0, -6, 0);
        ui.Put<Graphic>("Changes", out var list).IgnoreLayout().With<Canvas>(static canvas =>
        {
            canvas.HasOwnSortingOrder = true;
            canvas.SortingOrder = 45;
        }).With(out mExplanation);
        list.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.NeutralBackgroundColour, Theme.CornerRadius);
        new UIBuilder(list.Node).Small(out tooltipDescription, "", TextColour.Bone).Fill(16, 10, 16, 10);
        tooltipDescription.Vertical = Align.Start;
        mExplanation.openButton = mExplanationButton;
        mExplanation.Setup();
        SetExplanation("");
    }

    /// <summary>
    /// Sets the list of traits and other effects that change the stat, one on each
    /// line. A press on the stat opens and closes the list, unless it is empty.
    /// </summary>
    protected void SetExplanation(string statExplanation)
    {
        tooltipDescription.Text = statExplanation;
        mExplanationButton.SetActive(statExplanation.Length > 0);
        if (statExplanation.Length == 0) mExplanation.SetActive(false);
        var height = 18 * (statExplanation.Count('\n') + 1) + 20;
        mExplanation.Node.Rect.PlaceAlongBottom(height, -height);
    }

    public void Setup(float value, float min, float max, bool shouldColourNumber, int carStatId)
    {
        mCarStat = carStatId;
        Setup(value, min, max, shouldColourNumber);
    }

    public void Setup(float value, float min, float max, bool shouldColourNumber = false)
    {
        mMinValue = (int)min;
        mMax = (int)max;
        var target = value > max && !CanValueExceedBar ? max : value;
        if (!instantSet)
        {
            if (mCarStat == Performance && mStatBarLerp.value == 0 && min != 0) mStatBarLerp.SetValueNoAnimation(min);
            mStatBarLerp.SetValue(target, AnimatedFloat.Animation.Animate, 0, Seconds, EasingUtility.Easing.Linear);
        }
        else
            mStatBarLerp.SetValue(target, AnimatedFloat.Animation.DontAnimate);
        mLastValue = int.MinValue;
        // Makes the label wide enough for the final value, so that nothing beside the number moves while it counts up.
        UpdateFill(target);
        new PlacedElement(statValue.Node).MinSize(statValue.PreferredWidth);
        UpdateFill(mStatBarLerp.value);
        slider.Color = RatingColours.GetLevelColour((Math.Clamp(target, min, max) - min) / Math.Max(1, max - min));
        if (shouldColourNumber) statValue.Color = slider.Color;
    }

    public void UpdateFill(float value)
    {
        slider.Value = mMax == mMinValue ? 1 : (value - mMinValue) / (mMax - mMinValue);
        var whole = (int)value;
        if (whole == mLastValue || mText.Length > 0) return;
        mLastValue = whole;
        statValue.Text = $"{(showSign && whole >= 0 ? "+" : "")}{whole}{(isPercentage ? "%" : "")}";
    }

    /// <summary>Gives the number and the bar the same colour.</summary>
    protected void Colour(SKColor colour)
    {
        statValue.Color = colour;
        slider.Color = colour;
    }

    /// <summary>Shows by how much the value changes, beside the number and on the bar.</summary>
    public void ShowValueChange(int change, string unit = "")
    {
        changeLabel.ShowGain(change, unit);
        slider.RecentChange = mMax == mMinValue ? 0 : change / (float)(mMax - mMinValue);
    }

    /// <summary>A text that is shown instead of the number; empty for the number.</summary>
    public string Text
    {
        set
        {
            mText = value;
            if (value.Length > 0) statValue.Text = value;
        }
    }

    private string mText = "";

    public bool IsFinishedAnimating() => mStatBarLerp.state == AnimatedFloat.State.Idle;

    /// <summary>
    /// What traits add to this stat of one of the player's cars: the sum, and the list of these traits as text.
    /// </summary>
    private (float Sum, string Text) GetTraitEffect(int car)
    {
        var list = new List<TraitModifiers>();
        Game.instance.player.team.GetCar(car).traits.GetTraitsModifyingCarFrontend((CarStat)mCarStat, list);
        var unit = mCarStat == Performance ? " " + Localisation.Localise(Texts.PerformanceShort) : "%";
        return (list.Sum(entry => entry.modifier),
            string.Join('\n',
                list.Select(entry =>
                    Localisation.Pair(Localisation.Localise(entry.trait.name), $"{entry.modifier:+0;-0}{unit}"))));
    }

    public void SetCarStatModifierActive(int car) => ShowStatChangeArrow(GetTraitEffect(car).Sum);

    /// <summary>
    /// Shows by arrows whether traits raise or lower this stat of the car.
    /// The player can press the stat to see the list of these traits.
    /// </summary>
    public void SetModifierActive(int car)
    {
        var (sum, text) = GetTraitEffect(car);
        SetExplanation(text);
        ShowStatChangeArrow(sum);
    }

    /// <param name="sum">The sum of all changes by traits. Its sign decides the direction of the arrows.</param>
    public void ShowStatChangeArrow(float sum)
    {
        GameUtility.SetActive(modifiedUpObjects, showModifiedStatValue && sum > 0);
        GameUtility.SetActive(modifiedDownObjects, showModifiedStatValue && sum < 0);
    }

    protected override void OnFrame()
    {
        if (mStatBarLerp.state == AnimatedFloat.State.Idle) return;
        mStatBarLerp.Update();
        UpdateFill(mStatBarLerp.value);
    }
}

/// <summary>One of a driver's six skills with its name, on a bar from 0 to 100.</summary>
public class UIEditDeckDriverStatBar : UIFrontendStatBar
{
    public static readonly string[] SkillNames =
        [Texts.Overtaking, Texts.Defending, Texts.Smoothness, Texts.RacePace, Texts.Qualifying, Texts.Starts];
    public static readonly string[] Icons = ["overtake", "defend", "smooth", "chequered", "stopwatch", "starts"];
    private Icon mSkillIcon = null!;
    private string mName = "", mSkillChangesText = "";
    private int mTotalSkillChange;
    private bool mIsPointerOver;

    protected override string Icon => "overtake";

    /// <summary>True, because traits can raise a skill above 100, and races use the higher value.</summary>
    protected override bool CanValueExceedBar => true;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        mSkillIcon = ui.Node.GetFirstBelow<Icon>()!;
        showModifiedStatValue = true;
    }

    /// <summary>Lays out all six skills, in rows that share the available height.</summary>
    public static PlacedElement LayoutAllSkills(UIBuilder ui, out UIEditDeckDriverStatBar[] skillBars, int columnCount)
    {
        var createdBars = new List<UIEditDeckDriverStatBar>();
        var element = ui.Column(rows =>
        {
            while (createdBars.Count < SkillNames.Length)
                rows.Row(row => createdBars.AddRange(row.AddMany<UIEditDeckDriverStatBar>(columnCount)), 24,
                    hasFullHeightChildren: true).Grow();
        }, 0);
        foreach (var skill in createdBars) new PlacedElement(skill.Node).ShareRowWidthEqually();
        skillBars = [.. createdBars];
        return element;
    }

    public void SetupDriverStat(Career.DriverBalanceData driver, Career.DriverBalanceData.DriverStats stat) =>
        SetupDriverStat(driver.GetStat(stat), stat);

    public void SetupDriverStat(int value, Career.DriverBalanceData.DriverStats stat)
    {
        mSkillIcon.Name = Icons[(int)stat];
        mName = SkillNames[(int)stat];
        mSkillChangesText = "";
        mIsPointerOver = false;
        statTitle.SetLocalisedText(mName);
        Setup(value, 0, 100);
        Colour(RatingColours.GetSkillColour(value));
    }

    /// <summary>
    /// Sets the text that explains what changes the skill. While the
    /// pointer is over the skill, this text is shown after its name.
    /// </summary>
    /// <param name="sum">The sum of all changes. Its sign decides the direction of the arrow.</param>
    public void SetSkillChanges(string changesText, int sum)
    {
        mSkillChangesText = changesText;
        mTotalSkillChange = sum;
        ShowStatChangeArrow(sum);
        ShowSkillChangesOnHover();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        ShowSkillChangesOnHover();
    }

    private void ShowSkillChangesOnHover()
    {
        var isPointerOver = mSkillChangesText.Length > 0 && Node.Rect.Contains(Input.PointerPosition);
        if (isPointerOver == mIsPointerOver) return;
        mIsPointerOver = isPointerOver;
        ShowStatChangeArrow(mTotalSkillChange);
        statTitle.SetLocalisedText(mName);
        if (!isPointerOver) return;
        // Updates the title's width first, because an arrow may have just appeared beside it.
        statTitle.Node.Rect.UpdateLayout();
        statTitle.Text += $": {mSkillChangesText}";
        // If the title is too long, leave out the skill's name, because the icon shows which skill it is.
        if (IsTitleTooLong()) statTitle.Text = mSkillChangesText;
        // If the title is still too long, hide the arrow beside it to make room. The arrow shows whether the skill is
        // raised or lowered, but the plus and minus signs in the text show that, too.
        if (IsTitleTooLong()) ShowStatChangeArrow(0);

        bool IsTitleTooLong() => statTitle.PreferredWidth / statTitle.Style.Size * MinTitleFontSize
            > statTitle.Node.Rect.Width;
    }
}

public class UIEditDeckDriverOverallStatBar : UIFrontendStatBar
{
    protected override string Icon => "helmet";

    public void SetupDriverOverall(DriverInventoryItem driver, Car car)
    {
        statTitle.SetLocalisedText(Texts.Overall);
        Setup(driver.GetOverallStat(), 0, 100);
        Colour(RatingColours.GetSkillColour(driver.GetOverallStat()));
        showModifiedStatValue = true;
        ShowStatChangeArrow(driver.GetOverallStat() - driver.GetOverallStat(inShowTraitModification: false));
        SetExplanation(DriverDetialsScreenModifiers.DescribeDriverSkillModifiers(car));
    }
}

/// <summary>The bar for one of an engineer's three skills.</summary>
public sealed class UIEngineerStatBar : UICarStatBar
{
    public static readonly (string Name, string Sign)[] SkillNamesAndIcons =
        [(Texts.Performance, "speed"), (Texts.Reliability, "spanner"), (Texts.PitStop, "pit")];
    public const int PitStopSkill = (int)Career.Engineer.Stat.PitstopTime;

    public void ShowSkillNameAndIcon(int skill) =>
        SetTitleAndIcon(SkillNamesAndIcons[skill].Name, SkillNamesAndIcons[skill].Sign);

    private static EngineerManager CurrentEngineerManager => Game.instance.headquarters.engineerManager;

    /// <summary>The value of a skill as a text. For pit stops, that is the time in seconds.</summary>
    public static string FormatValue(Career.Engineer engineer, int skill) =>
        skill == PitStopSkill
            ? GameUtility.FormatSeconds(CurrentEngineerManager.GetPitStopTime(engineer))
            : $"{GetValue(engineer, skill)}";

    public static SKColor GetColour(Career.Engineer engineer, int skill) => RatingColours.GetLevelColour(
        skill == PitStopSkill
            ? Game.instance.titleDataManager.careerBalancingTables.Engineers.GetPitStopTimeRating(
                CurrentEngineerManager.GetPitStopTime(engineer))
            : GetValue(engineer, skill) / Career.Engineer.MAX_STAT);

    /// <summary>Shows the difference between two engineers in a skill.</summary>
    public static void Compare(Label gainLabel, Career.Engineer engineer, Career.Engineer other, int skill)
    {
        if (skill == PitStopSkill)
            gainLabel.ShowTimeDifference(GameUtility.GetDisplayedDifference(
                CurrentEngineerManager.GetPitStopTime(engineer), CurrentEngineerManager.GetPitStopTime(other)));
        else
            gainLabel.ShowGain(GetValue(engineer, skill) - GetValue(other, skill));
    }

    private static int GetValue(Career.Engineer engineer, int skill) => skill switch
    {
        0 => engineer.performance, 1 => engineer.reliability, _ => engineer.pitstop
    };

    /// <summary>
    /// Shows how long a tyre change takes with the lead engineer, including the effects of the car's traits.
    /// </summary>
    public void ShowPitStopTime(int car)
    {
        bool isImproved = false, isWorsened = false;
        var seconds = Game.instance.player.team.GetPitTime(car, ref isImproved, ref isWorsened);
        var level = Game.instance.titleDataManager.careerBalancingTables.Engineers.GetPitStopTimeRating(seconds);
        Text = GameUtility.FormatSeconds(seconds);
        Setup(100 * level, 0, 100);
        Colour(RatingColours.GetLevelColour(level));
        ShowStatChangeArrow(isImproved ? 1 : isWorsened ? -1 : 0);
    }

    public void Setup(Career.Engineer engineer, int skill)
    {
        Text = skill == PitStopSkill ? FormatValue(engineer, skill) : "";
        Setup(GetValue(engineer, skill), 0, Career.Engineer.MAX_STAT);
        Colour(GetColour(engineer, skill));
        ShowStatChangeArrow(0);
    }
}

/// <summary>A driver's overall rating, and his progress towards the next point.</summary>
public class UIDriverOverallStat : UIElement
{
    public Label statValue;
    public Node[] statLevel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Title(out statValue).At(0, 0, 90, 40);
        statLevel = new Node[6];
        ui.Row(row =>
        {
            for (var i = 0; i < 6; i++)
                row.Segments(out var pip, 1, true).GetNode(out statLevel[i]).With<SegmentedBar>(s => s.FilledCount = 1);
        }, 2).At(0, 46, 90, 8);
    }

    public void Setup(Career.DriverBalanceData? driver)
    {
        if (driver != null) Setup(driver.GetOverallStat(), driver.GetOverallStatSubLevel());
    }

    public void Setup(int overall, int filledSegmentCount)
    {
        GameUtility.SetOptionalTextIntValue(statValue, overall);
        for (var i = 0; i < statLevel.Length; i++)
            statLevel[i].Get<SegmentedBar>()!.FilledCount = i < filledSegmentCount ? 1 : 0;
    }

    public void ShowNewPips(bool animate) { }
}

/// <summary>A place such as "3rd", and a bar that is fuller for better places.</summary>
public class UIStatBar : UIElement
{
    public Label sliderText;
    public ValueBar slider;
    private readonly AnimatedFloat mStatValue = new();

    protected override void Layout(UIBuilder ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.Spacing = 5;
        ui.Value(out sliderText);
        ui.Bar(out slider);
    }

    protected virtual float Fill(float value, float max) => max <= 1 ? 1 : 1 - (value - 1) / (max - 1);

    public void Setup(float place, float lastPlace, bool isPlaceShared, bool isAnimated, bool shouldAnimateFromZero)
    {
        sliderText.SetActive(true);
        sliderText.Text = (isPlaceShared ? "=" : "") + GameUtility.OrdinalString((int)MathF.Round(place));
        var fill = Math.Clamp(Fill(place, lastPlace), 0, 1);
        if (shouldAnimateFromZero) mStatValue.SetValueNoAnimation(0);
        mStatValue.SetValue(fill, isAnimated ? AnimatedFloat.Animation.Animate : AnimatedFloat.Animation.DontAnimate, 0,
            .8f, EasingUtility.Easing.InOutCubic);
        slider.Value = mStatValue.value;
        slider.Color = RatingColours.GetLevelColour(fill);
        Enabled = isAnimated;
    }

    public void Hide()
    {
        slider.Value = 0;
        sliderText.SetActive(false);
    }

    public bool IsFinishedAnimating() => mStatValue.state == AnimatedFloat.State.Idle;

    /// <summary>Empties the bar, so that it rises again the next time it is shown.</summary>
    protected override void OnDeactivate() => mStatValue.SetValueNoAnimation(0);

    protected override void OnFrame()
    {
        mStatValue.Update();
        slider.Value = mStatValue.value;
        if (IsFinishedAnimating()) Enabled = false;
    }
}
