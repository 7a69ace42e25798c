using Career;
using SkiaSharp;

/// <summary>
/// The colours for levels such as a driver's skill. None of them is red,
/// because red is for things that do harm, and a low level does none.
/// </summary>
public static class LevelColours
{
    /// <param name="value">The level, from 0 (the worst) to 1 (the best).</param>
    public static SKColor Of(float value) => UIConstants.GetBarColor(float.IsNaN(value) ? 0 : value);

    /// <summary>The colour for a person's skill, on a scale from 40 to 100.</summary>
    public static SKColor OfSkill(int value) => Of((value - 40) / 60f);
}

/// <summary>A stat as a number and an animated bar. Arrows show whether traits raise or lower it.</summary>
public class UIFrontendStatBar : UIElement
{
    public const int Performance = 2;
    protected const float SmallestTitle = 12;

    public Node[] modifiedUpObjects, modifiedDownObjects;
    public Label tooltipDescription, statTitle, statValue, changeLabel;
    public Bar slider;
    public bool showModifiedStatValue, isDriverTooltip, isPercentage, showSign, instantSet;
    private readonly AnimatedFloat mStatBarLerp = new();
    private int mMax = 100, mMin, mLastValue = int.MinValue, mCarStat;
    private Button mAsk = null!;
    private TextHelpInfo mList = null!;

    protected virtual string Icon => "";

    /// <summary>How many seconds the bar takes to reach a new value.</summary>
    protected virtual float Seconds => .8f;

    /// <summary>Whether the number can be higher than the end of the bar.</summary>
    protected virtual bool ExceedsBar => mCarStat == Performance;

    protected float shownValue => mStatBarLerp.value;

    protected override void Layout(Ui ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        (column.Spacing, column.Along) = (5, Align.Centre);
        ui.Row(row =>
        {
            if (Icon.Length > 0) row.Icon(Icon, 18, TextColour.Faint);
            row.TextLine(out statTitle).Grow().ShrinkToFit(SmallestTitle);
            row.Icon("up", 12, TextColour.Good).Hidden().As(out var up);
            row.Icon("down", 12, TextColour.Bad).Hidden().As(out var down);
            (modifiedUpObjects, modifiedDownObjects) = ([up], [down]);
            row.Text(out changeLabel, "", TextStyles.NameS, TextColour.Good);
            row.Value(out statValue);
        }).Tall(24);
        ui.Bar(out slider);
        ui.ClickableBox(out mAsk, static _ => { }).IgnoreLayout().Fill(-6, 0, -6, 0);
        ui.Put<Graphic>("Changes", out var list).IgnoreLayout().With<Canvas>(static canvas => (canvas.OwnOrder, canvas.SortingOrder) = (true, 45)).With(out mList);
        list.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Dark4, Theme.Corner);
        new Ui(list.Node).Small(out tooltipDescription, "", TextColour.Bone).Fill(16, 10, 16, 10);
        tooltipDescription.Vertical = Align.Start;
        mList.openButton = mAsk;
        mList.Setup();
        Explain("");
    }

    /// <summary>
    /// Sets the list of traits and other effects that change the stat, one on each
    /// line. A press on the stat opens and closes the list, unless it is empty.
    /// </summary>
    protected void Explain(string changes)
    {
        tooltipDescription.Text = changes;
        mAsk.SetActive(changes.Length > 0);
        if (changes.Length == 0) mList.SetActive(false);
        var height = 18 * (changes.Count('\n') + 1) + 20;
        mList.Node.Rect.AlongBottom(height, -height);
    }

    public void Setup(float value, float min, float max, bool colourText, int carStat)
    {
        mCarStat = carStat;
        Setup(value, min, max, colourText);
    }

    public void Setup(float value, float min, float max, bool colourText = false)
    {
        (mMin, mMax) = ((int)min, (int)max);
        var target = value > max && !ExceedsBar ? max : value;
        if (!instantSet)
        {
            if (mCarStat == Performance && mStatBarLerp.value == 0 && min != 0) mStatBarLerp.SetValueNoAnimation(min);
            mStatBarLerp.SetValue(target, AnimatedFloat.Animation.Animate, 0, Seconds, EasingUtility.Easing.Linear);
        }
        else mStatBarLerp.SetValue(target, AnimatedFloat.Animation.DontAnimate);
        mLastValue = int.MinValue;
        // The number gets the room that its final value needs, so that nothing beside it moves while it grows.
        UpdateFill(target);
        new Placed(statValue.Node).AtLeast(statValue.PreferredWidth);
        UpdateFill(mStatBarLerp.value);
        slider.Color = LevelColours.Of((Math.Clamp(target, min, max) - min) / Math.Max(1, max - min));
        if (colourText) statValue.Color = slider.Color;
    }

    public void UpdateFill(float value)
    {
        slider.Value = mMax == mMin ? 1 : (value - mMin) / (mMax - mMin);
        var whole = (int)value;
        if (whole == mLastValue || mText.Length > 0) return;
        mLastValue = whole;
        statValue.Text = $"{(showSign && whole >= 0 ? "+" : "")}{whole}{(isPercentage ? "%" : "")}";
    }

    /// <summary>Gives the number and the bar the same colour.</summary>
    protected void Colour(SKColor colour) => (statValue.Color, slider.Color) = (colour, colour);

    /// <summary>Shows a change of the value, beside the number and on the bar.</summary>
    public void ShowChange(int change, string unit = "")
    {
        changeLabel.ShowGain(change, unit);
        slider.Change = mMax == mMin ? 0 : change / (float)(mMax - mMin);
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
    /// Returns how much the traits in one of the player's cars change a stat,
    /// and the text that explains it. Takes the index of the car and the stat.
    /// </summary>
    public static Func<int, int, (float Sum, string Text)> Modifiers { get => Services.Source(field); set => Services.Replace(value); } = (_, _) => (0, "");

    public void SetCarStatModifierActive(int car) => SetArrows(Modifiers(car, mCarStat).Sum);

    /// <summary>Shows how traits change the stat: by arrows, and in the list that a press opens.</summary>
    public void SetModifierActive(int car)
    {
        var (sum, text) = Modifiers(car, mCarStat);
        Explain(text);
        SetArrows(sum);
    }

    /// <param name="sum">The sum of all changes by traits. Its sign decides the direction of the arrows.</param>
    public void SetArrows(float sum)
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
    public static readonly string[] Names = [Texts.Overtaking, Texts.Defending, Texts.Smoothness, Texts.RacePace, Texts.Qualifying, Texts.Starts];
    public static readonly string[] Icons = ["overtake", "defend", "smooth", "chequered", "stopwatch", "starts"];
    private Icon _icon = null!;
    private string mName = "", mChanges = "";
    private int mSum;
    private bool mIsPointedAt;

    protected override string Icon => "overtake";

    /// <summary>Traits can raise a skill above 100, and races use the higher value.</summary>
    protected override bool ExceedsBar => true;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        _icon = ui.Node.FirstBelow<Icon>()!;
        showModifiedStatValue = true;
    }

    /// <summary>Lays out all six skills, in rows that share the available height.</summary>
    public static Placed LayAll(Ui ui, out UIEditDeckDriverStatBar[] skills, int columns)
    {
        var made = new List<UIEditDeckDriverStatBar>();
        var placed = ui.Column(rows =>
        {
            while (made.Count < Names.Length)
                rows.Row(row => made.AddRange(row.Many<UIEditDeckDriverStatBar>(columns)), 24, stretch: true).Grow();
        }, 0);
        foreach (var skill in made) new Placed(skill.Node).Shares();
        skills = [.. made];
        return placed;
    }

    public void SetupDriverStat(Career.DriverBalanceData driver, Career.DriverBalanceData.DriverStats stat) => SetupDriverStat(driver.GetStat(stat), stat);

    public void SetupDriverStat(int value, Career.DriverBalanceData.DriverStats stat)
    {
        _icon.Name = Icons[(int)stat];
        (mName, mChanges, mIsPointedAt) = (Names[(int)stat], "", false);
        statTitle.SetLocalisedText(mName);
        Setup(value, 0, 100);
        Colour(LevelColours.OfSkill(value));
    }

    /// <summary>
    /// Sets the text that explains what changes the skill. While the
    /// pointer is over the skill, this text is shown after its name.
    /// </summary>
    /// <param name="sum">The sum of all changes. Its sign decides the direction of the arrow.</param>
    public void ExplainName(string changes, int sum)
    {
        (mChanges, mSum) = (changes, sum);
        SetArrows(sum);
        ShowChanges();
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        ShowChanges();
    }

    private void ShowChanges()
    {
        var isPointedAt = mChanges.Length > 0 && Node.Rect.Contains(Input.Pointer);
        if (isPointedAt == mIsPointedAt) return;
        mIsPointedAt = isPointedAt;
        SetArrows(mSum);
        statTitle.SetLocalisedText(mName);
        if (!isPointedAt) return;
        // The arrow may have appeared just now, and takes up some of the room.
        statTitle.Node.Rect.Rebuild();
        statTitle.Text += $": {mChanges}";
        // If there is no room for both, the name is left out, because the icon shows which skill it is.
        if (IsTooLong()) statTitle.Text = mChanges;
        // If there still isn't enough room, the arrow is left out, because the changes have signs of their own.
        if (IsTooLong()) SetArrows(0);

        bool IsTooLong() => statTitle.PreferredWidth / statTitle.Style.Size * SmallestTitle > statTitle.Node.Rect.Width;
    }
}

public class UIEditDeckDriverOverallStatBar : UIFrontendStatBar
{
    protected override string Icon => "helmet";

    public void SetupDriverOverall(DriverInventoryItem driver, Car car)
    {
        statTitle.SetLocalisedText(Texts.Overall);
        Setup(driver.GetOverallStat(), 0, 100);
        Colour(LevelColours.OfSkill(driver.GetOverallStat()));
        showModifiedStatValue = true;
        SetArrows(driver.GetOverallStat() - driver.GetOverallStat(inShowTraitModification: false));
        Explain(DriverDetialsScreenModifiers.Of(car));
    }
}

/// <summary>The bar for one of an engineer's three skills.</summary>
public sealed class UIEngineerStatBar : UICarStatBar
{
    public static readonly (string Name, string Sign)[] Skills = [(Texts.Performance, "speed"), (Texts.Reliability, "spanner"), (Texts.PitStop, "pit")];
    public const int PitStop = (int)Career.Engineer.Stat.PitstopTime;

    public void Means(int skill) => Means(Skills[skill].Name, Skills[skill].Sign);

    private static EngineerManager Engineers => Game.instance.headquarters.engineerManager;

    /// <summary>The value of a skill as a text. For pit stops, that is the time in seconds.</summary>
    public static string WorthOf(Career.Engineer engineer, int skill) =>
        skill == PitStop ? GameUtility.SecondsText(Engineers.GetPitStopTime(engineer)) : $"{ValueOf(engineer, skill)}";

    public static SKColor ColourOf(Career.Engineer engineer, int skill) => LevelColours.Of(skill == PitStop
        ? Game.instance.titleDataManager.career.Engineers.GetPitStopLevel(Engineers.GetPitStopTime(engineer)) : ValueOf(engineer, skill) / Career.Engineer.MAX_STAT);

    /// <summary>Shows the difference between two engineers in a skill.</summary>
    public static void Compare(Label gain, Career.Engineer engineer, Career.Engineer other, int skill)
    {
        if (skill == PitStop) gain.ShowDelay(GameUtility.WrittenGain(Engineers.GetPitStopTime(engineer), Engineers.GetPitStopTime(other)));
        else gain.ShowGain(ValueOf(engineer, skill) - ValueOf(other, skill));
    }

    private static int ValueOf(Career.Engineer engineer, int skill) => skill switch { 0 => engineer.performance, 1 => engineer.reliability, _ => engineer.pitstop };

    /// <summary>Shows how long a tyre change of a car takes with the lead engineer, including the effect of its traits.</summary>
    public void SetupPitTime(int car)
    {
        bool helped = false, hurt = false;
        var seconds = Game.instance.player.team.GetPitTime(car, ref helped, ref hurt);
        var level = Game.instance.titleDataManager.career.Engineers.GetPitStopLevel(seconds);
        Text = GameUtility.SecondsText(seconds);
        Setup(100 * level, 0, 100);
        Colour(LevelColours.Of(level));
        SetArrows(helped ? 1 : hurt ? -1 : 0);
    }

    public void Setup(Career.Engineer engineer, int skill)
    {
        Text = skill == PitStop ? WorthOf(engineer, skill) : "";
        Setup(ValueOf(engineer, skill), 0, Career.Engineer.MAX_STAT);
        Colour(ColourOf(engineer, skill));
        SetArrows(0);
    }
}

/// <summary>A driver's overall rating, and his progress towards the next point.</summary>
public class UIDriverOverallStat : UIElement
{
    public Label statValue;
    public Node[] statLevel;

    protected override void Layout(Ui ui)
    {
        ui.Title(out statValue).At(0, 0, 90, 40);
        statLevel = new Node[6];
        ui.Row(row =>
        {
            for (var i = 0; i < 6; i++) row.Segments(out var pip, 1, true).As(out statLevel[i]).With<Segments>(s => s.Filled = 1);
        }, 2).At(0, 46, 90, 8);
    }

    public void Setup(Career.DriverBalanceData? driver)
    {
        if (driver != null) Setup(driver.GetOverallStat(), driver.GetOverallStatSubLevel());
    }

    public void Setup(int overall, int subLevel)
    {
        GameUtility.SetOptionalTextIntValue(statValue, overall);
        for (var i = 0; i < statLevel.Length; i++) statLevel[i].Get<Segments>()!.Filled = i < subLevel ? 1 : 0;
    }

    public void ShowNewPips(bool animate) { }
}

/// <summary>A place such as "3rd", and a bar that is fuller for better places.</summary>
public class UIStatBar : UIElement
{
    public Label sliderText;
    public Bar slider;
    private readonly AnimatedFloat mStatValue = new();

    protected override void Layout(Ui ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.Spacing = 5;
        ui.Value(out sliderText);
        ui.Bar(out slider);
    }

    protected virtual float Fill(float value, float max) => max <= 1 ? 1 : 1 - (value - 1) / (max - 1);

    public void Setup(float value, float max, bool equalPosition, bool animated, bool fromZero)
    {
        sliderText.SetActive(true);
        sliderText.Text = (equalPosition ? "=" : "") + GameUtility.OrdinalString((int)MathF.Round(value));
        var fill = Math.Clamp(Fill(value, max), 0, 1);
        if (fromZero) mStatValue.SetValueNoAnimation(0);
        mStatValue.SetValue(fill, animated ? AnimatedFloat.Animation.Animate : AnimatedFloat.Animation.DontAnimate, 0, .8f, EasingUtility.Easing.InOutCubic);
        (slider.Value, slider.Color) = (mStatValue.value, LevelColours.Of(fill));
        Enabled = animated;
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
