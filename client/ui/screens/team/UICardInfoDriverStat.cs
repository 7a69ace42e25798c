/*
 * Draws skills and engine levels as numbers and segmented bars. In a skill row, both Setup
 * overloads end in ShowSkill, which stores the base and current values and resets the row;
 * SetDelta then previews pending points on top of them. The plus button only reports the skill's
 * number to the level-up dialog and leaves the row's own values alone. UpgradeFill turns counts
 * into fractions that its painter reads at the next repaint, and its OnFrame moves the fill while
 * an engine animation runs.
 */
using Career;
using SkiaSharp;
using DriverStats = Career.DriverBalanceData.DriverStats;
using Mode = DriverLevelUpDialogBox.Mode;

/// <summary>One skill of a driver: its description, its value, and the points that are being added.</summary>
public class UICardInfoDriverStat : UIElement
{
    private const int MaxSkill = 100;

    public Label title, description, stat, deltaText, bonusText;
    public Icon icon;
    public UpgradeFill upgradeFill;
    public Node deltaObject;
    public Node[] canUpgradeObjects;
    public Button upgradeButton;

    /// <summary>
    /// mStatValue is the value before pending points and mOriginalValue the one at which the bar
    /// starts. mLastShownValue is the number last written to the label, pending points included.
    /// </summary>
    private int mStat, mStatValue, mOriginalValue, mLastShownValue;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 56;
        ui.Row(row =>
        {
            row.Icon(out icon, "overtake", 22, TextColour.Soft);
            row.Column(column =>
            {
                column.Row(textRow =>
                {
                    textRow.TextLine(out title, "", TextColour.Bone);
                    textRow.Small(out description, "", TextColour.Faint).Grow().ShrinkInNarrowRow();
                    textRow.Small(out bonusText);
                    textRow.Name(out deltaText, "", TextColour.Amber).GetNode(out deltaObject);
                    textRow.Value(out stat);
                }, 10).Height(26);
                column.Add(out upgradeFill);
            }, 4).Grow();
            row.IconButton(out upgradeButton, "plus", 40).GetNode(out var plusButton);
            canUpgradeObjects = [plusButton];
        }, 16).Fill();
        upgradeButton.Clicked.AddPermanent(OnUpgradeButton);
    }

    /// <summary>
    /// Shows one of the driver's skills. If the player is distributing all of the driver's skill points
    /// again, shows the original value, without the points that the driver has gained.
    /// </summary>
    public void Setup(DriverInventoryItem driver_card, int driver_stat, Mode mode)
    {
        var skill = (DriverStats)driver_stat;
        var originalValue = driver_card.GetBaseStat(skill);
        // The bonus is the part of the skill that doesn't come from the driver's own points: with
        // 64 in total and 60 unmodified, the row shows 60 and a separate bonus of 4.
        ShowBonus(driver_card.GetStat(skill) - driver_card.GetUnmodifiedStat(skill));
        ShowSkill(driver_stat, originalValue,
            mode == Mode.Respec ? originalValue : driver_card.GetUnmodifiedStat(skill));
    }

    public void Setup(DriverBalanceData driver_card, int driver_stat)
    {
        // Such a driver has gained no points, so both values are the same and no segment is
        // filled.
        var originalValue = driver_card.GetStat((DriverStats)driver_stat);
        ShowBonus(0);
        ShowSkill(driver_stat, originalValue, originalValue);
    }

    /// <summary>Shows by how much the driver's traits and other bonuses change the skill.</summary>
    private void ShowBonus(int bonus)
    {
        bonusText.SetActive(bonus != 0);
        bonusText.ShowGain(bonus);
        // Puts the text that ShowGain has just written into a longer phrase, so it has to run
        // after ShowGain.
        bonusText.Text = Localisation.Format(Texts.SkillBonus, bonusText.Text);
    }

    private void ShowSkill(int driver_stat, int originalValue, int value)
    {
        mStat = driver_stat;
        mOriginalValue = originalValue;
        mStatValue = value;
        // No skill has this value, so SetDelta below is sure to write the label and the colour,
        // even if the row showed the same number before. SetDelta reads all four fields and must
        // come after them.
        mLastShownValue = int.MinValue;
        SetDelta(0, true);
        SetUpgradeObjects(false);
        SetCommon(driver_stat);
    }

    private void SetCommon(int driver_stat)
    {
        // The skill's number is also the index into the icons and SkillPurposeTexts, so it has to
        // be from 0 to 5.
        icon.Name = UIEditDeckDriverStatBar.Icons[driver_stat];
        title.SetLocalisedText(DriverAndCarTexts.GetLocalisationString((DriverStats)driver_stat));
        description.SetLocalisedText(SkillPurposeTexts[driver_stat]);
    }

    /// <summary>
    /// Must stand in the order of the DriverStats numbers, because SetCommon picks the text by that
    /// number.
    /// </summary>
    private static readonly string[] SkillPurposeTexts =
    [
        Texts.UseOvertaking, Texts.UseDefending, Texts.UseSmoothness, Texts.UseRacePace, Texts.UseQualifying,
        Texts.UseStarts
    ];

    private void SetStatValue(int delta)
    {
        var newValue = mStatValue + delta;
        if (newValue == mLastShownValue) return;
        mLastShownValue = newValue;
        GameUtility.SetOptionalTextIntValue(stat, newValue);
        // The bar doesn't repaint when its colour changes; SetDelta calls upgradeFill.Setup
        // afterwards, which does.
        stat.Color = upgradeFill.Colour = RatingColours.GetSkillColour(newValue);
    }

    /// <summary>
    /// Here delta counts the points already pending. From 97, a third point is allowed (97 + 2 =
    /// 99), but a fourth isn't (97 + 3 = 100).
    /// </summary>
    public bool CanAddPoint(int delta) => mStatValue + delta < MaxSkill;

    public void SetDelta(int delta, bool update_stat_value)
    {
        deltaObject.SetActive(delta > 0);
        deltaText.Text = $"+{delta}";
        if (update_stat_value) SetStatValue(delta);
        // With an original value of 60, a current one of 70 and 5 pending points, the bar gets 40
        // segments, 15 of them filled and 5 of those amber. If the value isn't updated, the filled
        // count still follows the number last shown.
        upgradeFill.Setup(MaxSkill - mOriginalValue, mLastShownValue - mOriginalValue, delta);
    }

    public void SetUpgradeObjects(bool val) => GameUtility.SetActive(canUpgradeObjects, val);
    public void SetUpgradeButtonInteractable(bool interactable) => upgradeButton.Interactable = interactable;

    private void OnUpgradeButton()
    {
        UIManager.instance.dialogBoxManager.TryGetCachedDialog<DriverLevelUpDialogBox>()?.UpgradeStat(mStat);
        AudioManager.instance.AnimationSounds[(int)AudioManager.SoundQue.DriverStat_Upgrade].Play();
    }
}

/// <summary>
/// A bar with one segment for each point that a driver can gain. The segments of
/// gained points are filled; those of points that the player is adding now are amber.
/// </summary>
public class UpgradeFill : UIElement
{
    private const int MaxSegments = 60;

    public Graphic fill;
    private float mNewPointsFraction;
    private readonly AnimatedFloat mLerp = new();

    /// <summary>The number of segments into which the bar is divided.</summary>
    public int divides { get; private set; } = MaxSegments;
    public float FillAmount { get; private set; }
    public SKColor Colour { get; set; } = Theme.Bone;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 8;
        ui.Put("Fill", out fill).Fill();
        fill.CatchesTouches = false;
        // The painter reads the properties each time it draws, so whoever changes them has to call
        // Repaint to make the change visible.
        fill.Painter = (canvas, rect) =>
        {
            ValueBarArt.Paint(canvas, rect, FillAmount, Colour, mNewPointsFraction, Theme.Amber);
            if (divides < 2) return;
            using var gap = new SKPaint { Color = Theme.DarkNavy, StrokeWidth = 1.2f, IsAntialias = true };
            // Starts at 1 because only inner borders get a gap: 4 segments have gaps at a quarter,
            // a half and three quarters of the width.
            for (var i = 1; i < divides; i++)
            {
                var x = rect.Left + rect.Width * i / divides;
                canvas.DrawLine(x + 1, rect.Top, x - 1, rect.Bottom, gap);
            }
        };
    }

    /// <param name="newlyFilledCount">How many of the filled segments are new.</param>
    public void Setup(int segmentCount, int filledSegmentCount, int newlyFilledCount = 0)
    {
        divides = Math.Min(MaxSegments, Math.Max(segmentCount, 0));
        // Without segments there is nothing left to gain, so the bar is full; this also avoids a
        // division by zero. For 40 segments with 15 filled and 5 new, the fractions are 0.375 and
        // 0.125.
        FillAmount = divides == 0 ? 1 : Math.Clamp(filledSegmentCount / (float)divides, 0, 1);
        mNewPointsFraction = divides == 0 ? 0 : newlyFilledCount / (float)divides;
        fill.Repaint();
    }

    public void Setup(EngineInventoryItem engine, EngineBalanceData.EngineStats stat) =>
        Setup(GetMaxLevel(engine.data, stat), GetLevel(engine, stat));

    public void Setup(EngineBalanceData engine, EngineBalanceData.EngineStats stat) =>
        Setup(GetMaxLevel(engine, stat), 0);

    /// <summary>Animates the bar from the previous level of an engine's stat to the current one.</summary>
    public void Setup(EngineInventoryItem engine, EngineBalanceData.EngineStats stat, int previousLevel,
        float lerp_time)
    {
        // Has to run first, because it sets the segment count and the fill from which the
        // animation starts. With a maximum of 10, a previous level of 3 and a current one of 4,
        // the bar moves from 0.3 to 0.4.
        Setup(GetMaxLevel(engine.data, stat), previousLevel);
        mLerp.SetValue(FillAmount, GetLevel(engine, stat) / (float)Math.Max(1, divides),
            AnimatedFloat.Animation.Animate, 0, lerp_time, EasingUtility.Easing.Linear);
    }

    private static int GetMaxLevel(EngineBalanceData engine, EngineBalanceData.EngineStats stat) => stat switch
    {
        EngineBalanceData.EngineStats.TopSpeed => engine.MaxTSLevel,
        EngineBalanceData.EngineStats.Reliability => engine.MaxRelLevel,
        EngineBalanceData.EngineStats.FuelEfficiency => engine.MaxFuelEfficiencyLevel,
        _ => 0,
    };

    private static int GetLevel(EngineInventoryItem engine, EngineBalanceData.EngineStats stat) => stat switch
    {
        EngineBalanceData.EngineStats.TopSpeed => engine.perfLevel,
        EngineBalanceData.EngineStats.Reliability => engine.relLevel,
        EngineBalanceData.EngineStats.FuelEfficiency => engine.feLevel,
        _ => 0,
    };

    protected override void OnFrame()
    {
        // Without an animation, the fill that Setup has set stays untouched.
        if (mLerp.state == AnimatedFloat.State.Idle) return;
        mLerp.Update();
        FillAmount = mLerp.value;
        fill.Repaint();
    }
}

/// <summary>
/// Shows a dot for each point between a driver's original skill
/// and 100. The dots for points that he has gained are lit.
/// </summary>
public class UpgradePips : UIElement
{
    public SegmentedBar pips;

    protected override void Layout(UIBuilder ui) => ui.Segments(out pips, 1, true).Fill();

    /// <summary>
    /// A base of 60 and a skill of 72 give 40 dots, 12 of them lit.
    /// </summary>
    public void Setup(DriverInventoryItem card, DriverStats stat) => (pips.Count, pips.FilledCount) =
        (100 - card.GetBaseStat(stat), card.GetStat(stat) - card.GetBaseStat(stat));

    public void Setup(DriverBalanceData driver, DriverStats stat)
    {
        pips.Count = 100 - driver.GetStat(stat);
        pips.FilledCount = 0;
    }
}
