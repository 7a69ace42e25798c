/*
 * Runs the dialog for buying one or more department levels in one go. Show stores the part type
 * and the callback, fills the dialog for one level and opens it. The arrows call Fill with one
 * level less or more; Fill refuses a number out of range and otherwise redraws the part, its stats
 * and the price. The purchase button closes the dialog and passes the number of levels to the
 * callback, which does the actual upgrade.
 */
using Career;

/// <summary>
/// Lets the player choose by how many levels to upgrade a part department at once, as far as they are unlocked.
/// </summary>
public class UpgradePartDepartmentDialogBox : UIDialogBox
{
    /// <summary>
    /// The tutorial step in which the player builds a part. In this step and in the one before, he
    /// doesn't have to confirm the price of an upgrade.
    /// </summary>
    private const int BuildPartTutorialStep = 53;

    public CarPartView part;
    public Label title, upgradeText, maxLevelReachedText, performance, performanceDelta, reliability, reliabilityDelta;
    public Button decreaseLevel, increaseLevel;
    public UIPrimaryPurchaseButton purchaseButton;
    private PartType mType;
    /// <summary>
    /// The last number that Fill accepted, so it doesn't drop below 1 and the arrows can count from
    /// it.
    /// </summary>
    private int mLevelIncrease = 1;
    private Action<int> mOnUpgrade = _ => { };

    private static PartsManager Parts => Game.instance.partsManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Title(out title);
        dialog.Content.Add(out part).Height(200);
        part.Yaw = 40;
        part.ModelSwingDegrees = 14;
        dialog.Content.Row(level =>
        {
            level.IconButton(out decreaseLevel, "back");
            level.Column(nameColumn =>
            {
                nameColumn.Text(out upgradeText, "", TextStyles.NameLarge, alignment: Align.Centre);
                nameColumn.Text(out maxLevelReachedText, "", TextStyles.Small, TextColour.Soft, Align.Centre)
                    .ShrinkToFit(11);
            }, 0, Align.Centre).Grow();
            level.IconButton(out increaseLevel, "forward");
        }).Height(48);
        dialog.Content.Row(statsRow =>
        {
            statsRow.Icon("speed", 22, TextColour.Soft);
            statsRow.Heading(out performance);
            statsRow.Heading(out performanceDelta);
            statsRow.Space(20);
            statsRow.Icon("spanner", 22, TextColour.Soft);
            statsRow.Heading(out reliability);
            statsRow.Heading(out reliabilityDelta);
        }, 8, Align.Centre).Height(34);
        dialog.Content.Add(out purchaseButton);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        performanceDelta.Color = reliabilityDelta.Color = Theme.Good;
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        decreaseLevel.Clicked.AddPermanent(() => Fill(mLevelIncrease - 1));
        increaseLevel.Clicked.AddPermanent(() => Fill(mLevelIncrease + 1));
    }

    /// <summary>
    /// Returns the level <paramref name="steps"/> above the
    /// department's current one; null if it is locked or doesn't exist.
    /// </summary>
    private static PartBalanceData? Step(PartType type, int steps) =>
        Parts.balanceData?.GetPartBalanceData(type, (Parts.GetBuilderData(type)?.Level ?? 0) + steps) is { } level
        && CarPartInfo.IsUnlocked(level)
            ? level
            : null;

    /// <summary>Whether the next level is unlocked and the player has the materials for it.</summary>
    public static bool CanAffordNextLevel(PartType type) => Step(type, 1) != null
        && Cost(type, 1).Index().All(item =>
            Game.instance.userDataManager.GetAmountOfDevelopmentItem(item.Index) >= item.Item);

    /// <summary>
    /// Adds up the materials of the next levels by kind: 5 of a kind for the first and 7 for the
    /// second give 12. A locked or missing level adds nothing, so callers check Step before they
    /// rely on the sum. DevItemCost may have at most nine entries, or the index runs past the
    /// array.
    /// </summary>
    private static int[] Cost(PartType type, int steps)
    {
        var sum = new int[9];
        for (var step = 1; step <= steps; step++)
            foreach (var (kind, amount) in (Step(type, step)?.DevItemCost ?? []).Index())
                sum[kind] += amount;
        return sum;
    }

    /// <param name="upgrade">Called with the number of levels that the player wants to add.</param>
    public void Show(PartType type, Action<int> upgrade)
    {
        // Fill reads the type and the purchase action reads the callback, so both are stored
        // first. The part's next level should be unlocked, because Fill(1) changes nothing
        // otherwise.
        mType = type;
        mOnUpgrade = upgrade;
        title.SetLocalisedText(CarPartInfo.NameOf(type));
        purchaseButton.showFinanceDialogBox =
            !Game.instance.tutorialManager.IsInTutorialQueue(BuildPartTutorialStep, 2);
        Fill(1);
        Open();
        Input.FocusedControl = purchaseButton.button;
    }

    private void Fill(int steps)
    {
        var level = Parts.GetBuilderData(mType)?.Level ?? 0;
        if (steps < 1 || Step(mType, steps) is not { } next
            || Parts.balanceData?.GetPartBalanceData(mType, level) is not { } now)
            return;
        // Stored only after the checks, so a refused number leaves the dialog as it was.
        mLevelIncrease = steps;
        part.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(mType), level + steps);
        // Levels count from 0 in the data but from 1 on screen: two steps from level 2 lead to
        // level 4, shown as 5.
        upgradeText.SetLocalisedText(Texts.PartToLevel,
            new StringVariableParser { partType = (int)mType, intValue1 = level + steps + 1 });
        // These values take the headquarters bonuses into account. The differences below come from
        // the balance data alone: 30 now and 42 next give "+12".
        var partAfterUpgrade = PartsRules.CreatePart(Game.instance.titleDataManager.careerBalancingTables, mType,
            level + steps, Game.instance.headquarters.bonuses);
        performance.Text = $"{partAfterUpgrade.performance}";
        reliability.Text = $"{partAfterUpgrade.reliability}%";
        performanceDelta.Text = $"+{next.Perf - now.Perf}";
        reliabilityDelta.Text = $"+{next.Rel - now.Rel}%";
        decreaseLevel.Interactable = steps > 1;
        // One more step is possible only while the level after the chosen one is unlocked.
        // Otherwise the text below the name gives the reason: that level is still locked, or there
        // is none.
        increaseLevel.Interactable = Step(mType, steps + 1) != null;
        maxLevelReachedText.SetActive(!increaseLevel.Interactable);
        // Here the sum is the data level after the chosen one, not the displayed number of the
        // chosen level as above.
        if (Parts.balanceData.GetPartBalanceData(mType, level + steps + 1) is { } locked)
            maxLevelReachedText.ShowUnlockRequirement(locked, level + steps + 1);
        else
            maxLevelReachedText.SetLocalisedText(Texts.HighestLevel);
        // The action keeps the steps of this call, so the price shown and the number handed to the
        // callback belong together.
        purchaseButton.Setup(new() { title = Texts.UpgradePart, developmentItems = Cost(mType, steps) }, () =>
        {
            Hide();
            mOnUpgrade(steps);
        }, true);
        // Set after Setup, which is given another title, so that the button names the level to be
        // reached.
        purchaseButton.title.SetLocalisedText(Texts.ToLevel, level + steps + 1);
    }
}
