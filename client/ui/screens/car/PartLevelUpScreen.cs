/*
 * Presents the result of a department upgrade: the old and new level, the stats of a part built
 * now, and the gain in each stat. Open changes to the screen and hands over the part type and the
 * level from before the upgrade through SetPartType. Refresh reads the new level from PartsManager
 * and compares the two levels in the balance table. Continue asks PartDesignSelectionScreen to
 * open on the same department and then goes back.
 */
using Career;

/// <summary>Shown when a part department has been upgraded: the stats that its new parts will have.</summary>
public class PartLevelUpScreen : UIScreen
{
    public CarPartView newPart;
    public Label partName, performance, performanceBoost, reliability, reliabilityBoost;
    public UIPartLevelColour oldLevel, newLevel;
    public Button button;
    private DecorativeSun mDecorativeSun = null!;
    private PartType mPartType;
    /// <summary>
    /// Handed over by the caller, because the builder data already holds the new level by the time
    /// this page is drawn.
    /// </summary>
    private int mStartingLevel;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.DepartmentGrew;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Put("Light", out mDecorativeSun).Fill();
        mDecorativeSun.SunCentre = new(0, 290);
        mDecorativeSun.Radius = 170;
        page.Ui.Add(out newPart).AlongTop(380, 84, 320, 320);
        newPart.Yaw = 46;
        newPart.ModelSwingDegrees = 10;
        page.Ui.Text(out partName, "", TextStyles.Title with { Size = 56, LineHeight = 56 }, alignment: Align.Centre)
            .AlongBottom(56, 170);
        page.Ui.Row(levels =>
        {
            levels.PartLevel(out oldLevel);
            levels.Icon("forward", 18, TextColour.Soft);
            levels.PartLevel(out newLevel);
        }, 12, Align.Centre).AlongBottom(26, 132);
        page.Ui.Row(gainRow =>
        {
            gainRow.Icon("speed", 26, TextColour.Soft);
            gainRow.Title(out performance);
            gainRow.Heading(out performanceBoost);
            gainRow.Space(20);
            gainRow.Icon("spanner", 26, TextColour.Soft);
            gainRow.Title(out reliability);
            gainRow.Heading(out reliabilityBoost);
        }, 8, Align.Centre).AlongBottom(44, 80);
        page.MainButton(out button, Texts.Continue);
    });

    /// <summary>
    /// The values are set in the callback of the screen change, on the screen that UIManager
    /// returns. Refresh needs both of them.
    /// </summary>
    public static void Open(PartType type, int previousLevel) => UIManager.instance.ChangeScreen(
        UIScreenType.PartLevelUpScreen,
        () => UIManager.instance.GetScreen<PartLevelUpScreen>()?.SetPartType(type, previousLevel));

    /// <param name="startingLevel">The department's level before the upgrade.</param>
    public void SetPartType(PartType type, int startingLevel)
    {
        mPartType = type;
        mStartingLevel = startingLevel;
    }

    public override void OnStart()
    {
        base.OnStart();
        button.Clicked.Add(Continue);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Keeps this one-time page out of the back stack, so that going back later does not lead
        // to it.
        dontAddToBackStack = true;
        AudioManager.instance.rewardingJingle.Play();
    }

    public override void Refresh()
    {
        base.Refresh();
        var parts = Game.instance.partsManager;
        var level = parts.GetBuilderData(mPartType)?.Level ?? 0;
        // Both levels need a row in the table. If either is missing, the page is left as it is
        // instead of showing half a comparison.
        if (parts.balanceData?.GetPartBalanceData(mPartType, mStartingLevel) is not { } oldStats
            || parts.balanceData.GetPartBalanceData(mPartType, level) is not { } now)
            return;
        mDecorativeSun.Colours = Theme.GetRarityColours(UIPartLevelColour.GetRarityColourIndex(level));
        newPart.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(mPartType), level);
        partName.SetLocalisedText(CarPartInfo.NameOf(mPartType));
        oldLevel.Setup(mStartingLevel);
        newLevel.Setup(level);
        // The stats include the factory's bonuses, as on the department's own page.
        var builtPart = PartsRules.CreatePart(Game.instance.titleDataManager.careerBalancingTables, mPartType, level,
            Game.instance.headquarters.bonuses);
        performance.Text = $"{builtPart.performance}";
        reliability.Text = $"{builtPart.reliability}%";
        // The gain compares plain table rows, while the totals above contain the factory's
        // bonuses. Rows of 40 and 52 give +12 even if the total reads 57.
        ShowGain(performanceBoost, now.Perf - oldStats.Perf, "");
        ShowGain(reliabilityBoost, now.Rel - oldStats.Rel, "%");

        static void ShowGain(Label label, int gain, string unit)
        {
            // The three formats are for positive, negative and zero: 5 becomes +5, -3 stays -3,
            // and 0 becomes +0, so a sign is always shown.
            label.Text = $"{gain:+0;-0;+0}{unit}";
            label.Color = gain > 0 ? Theme.Good : gain < 0 ? Theme.Bad : Theme.SoftTextColour;
        }
    }

    /// <summary>Returns to the department's page, where the player can now build the new part.</summary>
    private void Continue()
    {
        // The request must be in place before going back, because the department page reads it in
        // OnEnter and then resets it.
        PartDesignSelectionScreen.PartToOpenOn = mPartType;
        UIManager.instance.OnBackButton();
    }
}
