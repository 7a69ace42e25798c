/*
 * Builds the widgets that show driver traits: a full row with level and upgrade chance, a row for
 * a temporary trait with a countdown, an icon with a lock, and a plain text version. Layout
 * creates the nodes and fills the fields, so it has to run before Setup, which copies one trait
 * into them. The temporary row reuses the full one: it extends LayoutLevel with a timer, and its
 * own Setup calls the inherited Setup and then hides the level. From then on OnFrame updates the
 * countdown until the trait ends.
 */
using Career;

/// <summary>A trait: its name, what it does, and how likely it is to improve with the driver's next level.</summary>
public class UITrait : UIElement
{
    public Icon traitIcon;
    public Label traitName, traitDescription, levelText, upgradeChance;
    public SegmentedBar levelSlider;
    public Node upgradeChanceObject;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 60;
        ui.Row(row =>
        {
            row.Icon(out traitIcon, "star", 26);
            row.Space(10);
            row.Column(texts =>
            {
                texts.Name(out traitName);
                texts.Small(out traitDescription).ShrinkToFit(11);
            }, -2).Grow();
            LayoutLevel(row);
        }, 6).Fill();
    }

    /// <summary>
    /// Layout calls this for the right end of the row, so a subclass can add to that part without
    /// repeating the icon and texts.
    /// </summary>
    protected virtual void LayoutLevel(UIBuilder row) => row.Column(column =>
    {
        column.Text(out levelText, "", TextStyles.NameSmall, TextColour.Soft, Align.End);
        column.Segments(out levelSlider, DriverBalanceData.TRAIT_LEVELS).Size(44, 5);
        column.Row(chanceRow =>
        {
            chanceRow.Icon("upgrade", 14, TextColour.Good);
            chanceRow.Text(out upgradeChance, "", TextStyles.NameSmall, TextColour.Good);
        }, 4, Align.End).GetNode(out upgradeChanceObject);
    }, 2);

    /// <param name="inLevel">The trait's level, counted from 1.</param>
    /// <param name="next_driver_level">The driver's next level; below 0 if the trait can't improve.</param>
    public virtual void Setup(BaseTrait inTrait, int inLevel, int next_driver_level)
    {
        traitName.SetLocalisedText(inTrait.name);
        traitDescription.Text = Localisation.Localise(inTrait.description, inTrait.SetupLocalisation());
        levelText.SetLocalisedText(Texts.Level, inLevel);
        levelSlider.FilledCount = inLevel;
        traitIcon.Name = inTrait.iconName;
        traitIcon.Color = traitName.Color = inTrait.isPositiveTrait ? Theme.Good : Theme.Bad;

        // Levels 1 and 2 can improve and level 3 can't. A next driver level of 0 still counts as
        // valid; only a negative one rules the upgrade out.
        var canImprove = inLevel <= 2 && next_driver_level >= 0;
        upgradeChanceObject.SetActive(canImprove);
        if (!canImprove) return;
        // The chance lookup counts trait levels from 0, so level 1 is passed as 0 and level 2 as
        // 1.
        upgradeChance.Text =
            $"{DriverCareerRules.GetTraitUpgradeChance(Game.instance.titleDataManager.careerBalancingTables, inLevel - 1, next_driver_level, Game.instance.headquarters.bonuses)}%";
    }
}

/// <summary>A temporary trait, with the time until it ends.</summary>
public class UITemporaryTrait : UITrait
{
    public Node timerObject, divider;
    public Label timeText;
    /// <summary>
    /// Null before Setup and again once the end of the trait has been handled, which keeps OnFrame
    /// idle.
    /// </summary>
    private TemporaryTrait? temporaryTrait;
    private Action? mOnTraitExpired;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        ui.Line().AlongTop(1).Hidden().GetNode(out divider);
    }

    protected override void LayoutLevel(UIBuilder row)
    {
        base.LayoutLevel(row);
        row.Row(time =>
        {
            time.Icon("clock", 14, TextColour.Soft);
            time.Text(out timeText, "", TextStyles.NameSmall, TextColour.Soft);
        }, 6).GetNode(out timerObject);
    }

    public void Setup(TemporaryTrait inTemporaryTrait, Action? inOnTraitExpired)
    {
        temporaryTrait = inTemporaryTrait;
        mOnTraitExpired = inOnTraitExpired;
        // The -1 makes the inherited Setup hide the upgrade chance. The level 1 is only a filler,
        // as the level nodes are hidden next. If the manager doesn't find the ID, the name,
        // description and icon stay as they were.
        if (Game.instance.traitManager.GetTrait(inTemporaryTrait.ID) is { } trait) Setup(trait, 1, -1);
        GameUtility.SetActive([levelText.Node, levelSlider.Node], false);
        // A trait whose ET is 0 or less gets no timer, and OnFrame skips it by the same test.
        timerObject.SetActive(inTemporaryTrait.ET > 0);
        // Fills in the time at once instead of a frame later. If the trait has already ended, the
        // callback runs from inside this call.
        OnFrame();
    }

    protected override void OnFrame()
    {
        if (temporaryTrait is not { ET: > 0 } trait) return;
        var now = ServerTime.GetCurrentServerTime();
        GameUtility.FormatTimeSpan(trait.GetTimeLeft(now), timeText);
        if (trait.IsActive(now)) return;

        // Cleared before the calls below, so that the end is reported once per Setup, and so that
        // a new trait set by the callback isn't wiped afterwards.
        temporaryTrait = null;
        Game.instance.player.team.RefreshTraits();
        mOnTraitExpired?.Invoke();
    }
}

/// <summary>The icon of a trait, or a lock if the trait isn't unlocked yet.</summary>
public class UITraitIcon : UIElement
{
    public Icon logo;
    public Node[] lockedObjects, unlockedObjets;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(44, 44);
        ui.Icon(out logo, "star", 26).Centre(26, 26).GetNode(out var open);
        ui.Icon("lock", 22, TextColour.Faint).Centre(22, 22).GetNode(out var locked);
        lockedObjects = [locked];
        unlockedObjets = [open];
    }

    public void Setup(BaseTrait inTrait, bool inIsUnlocked)
    {
        GameUtility.SetActive(unlockedObjets, inIsUnlocked);
        GameUtility.SetActive(lockedObjects, !inIsUnlocked);
        logo.Name = inTrait.iconName;
        logo.Color = inTrait.isPositiveTrait ? UIConstants.positiveColor : UIConstants.negativeColor;
    }
}

/// <summary>A trait as text: its name and, in green or red, what it does.</summary>
public class UIEditDeckTraitInfo : UIElement
{
    public Label traitName, traitDescription;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 44;
        ui.Name(out traitName).AlongTop(22);
        ui.Small(out traitDescription).AlongTop(18, 24);
    }

    public void Setup(BaseTrait inTrait)
    {
        traitName.SetLocalisedText(inTrait.name);
        traitDescription.Text = Localisation.Localise(inTrait.description, inTrait.SetupLocalisation());
        traitDescription.Color = inTrait.isPositiveTrait ? UIConstants.positiveColor : UIConstants.negativeColor;
    }
}
