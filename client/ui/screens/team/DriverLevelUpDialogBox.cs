/*
 * Collects skill points in mUpgradeDeltas and mSpentPoints while the dialog is open. Show comes
 * first: it stores the driver and callback, sets the budget and price for the mode, and starts
 * from zero through OnResetButton. UpgradeStat then adds one point at a time, and Refresh brings
 * the rows and buttons in line after every change. The purchase button hands a copy of the points
 * to UpgradeCard. A level-up continues in CardUpgradeDialogBox, while a respec keeps this dialog
 * open until OnRespecFinished.
 */
using Career;
using DriverStats = Career.DriverBalanceData.DriverStats;

/// <summary>
/// Lets the player distribute the skill points of a driver's new level or, after a
/// reset, all of the driver's points. Nothing changes until every point is used.
/// </summary>
public class DriverLevelUpDialogBox : UIDialogBox
{
    public enum Mode { Upgrade, Respec }

    /// <summary>
    /// Rows, deltas and skills share one index, from 0 to SkillCount - 1.
    /// </summary>
    private const int SkillCount = (int)DriverStats.Count;

    public Label title, pointsToSpend;
    public UIDriver driver;
    public UICardInfoDriverStat[] driverStats;
    public UIPurchaseButton upgradeButton;
    public Button resetButton;

    private DriverInventoryItem? mDriver;
    /// <summary>
    /// Points added per skill since the last reset. Their sum is always mSpentPoints, so the two
    /// must change together.
    /// </summary>
    private readonly int[] mUpgradeDeltas = new int[SkillCount];
    private int mPointsToSpend, mSpentPoints;
    private Action? mUpgradeAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Content.Row(head =>
        {
            driver = head.Node.Add<UIDriver>();
            head.Put("Head", out driver.head).Size(72, 72);
            head.Column(namesColumn =>
            {
                namesColumn.Title(out title).ShrinkToFit(24);
                namesColumn.Row(line =>
                {
                    line.TextLine(out driver.fullName, "", TextColour.Bone);
                    line.TextLine(out driver.level);
                }, 12).Height(24);
                driver.fullName.IsPlainText = true;
            }, 0).Grow();
            head.Title(out driver.overall);
            head.Space(40);
        }, 16).Height(72);
        dialog.RowsWithoutGaps(rows =>
        {
            driverStats = new UICardInfoDriverStat[SkillCount];
            for (var i = 0; i < SkillCount; i++)
            {
                if (i > 0) rows.Line();
                rows.Add(out driverStats[i]);
            }
        });
        dialog.Content.Row(footer =>
        {
            footer.Name(out pointsToSpend).Grow();
            footer.OutlinedButton(out resetButton, Texts.TakeBack).Height(40);
        }).Height(40);
        dialog.Content.Add(out UIPrimaryPurchaseButton level).Height(56);
        upgradeButton = level;
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        resetButton.Clicked.AddPermanent(OnResetButton);
    }

    public void Show(DriverInventoryItem inDriver, Action? upgrade_action, Mode mode)
    {
        mDriver = inDriver;
        mUpgradeAction = upgrade_action;
        title.SetLocalisedText(mode == Mode.Respec ? Texts.Retrain : Texts.DriverLevelUp);
        Open();
        // Only a level-up can be free, never a respec. The free one costs 0, and the back button
        // is hidden so that the player has to finish the tutorial step.
        var isLevelUpFree = mode == Mode.Upgrade
            && Game.instance.tutorialManager.IsInTutorialQueue(TutorialData.FreeLevelUpStepId,
                TutorialData.FreeLevelUpPeriodInSteps);
        backButtonInteractable = true;
        backButtonActive = !isLevelUpFree;
        upgradeButton.showFinanceDialogBox = !isLevelUpFree;
        // OnRespecButton hides this button and blocks the back button, so each opening has to
        // restore both.
        upgradeButton.SetActive(true);
        driver.Setup(inDriver);
        for (var i = 0; i < SkillCount; i++)
        {
            driverStats[i].Setup(inDriver, i, mode);
            driverStats[i].SetUpgradeObjects(true);
        }

        var points = Game.instance.titleDataManager.balanceDataTable.upgradePointsPerLevel;
        // With 3 points per level, a level 5 driver has 3 * 5 = 15 points to place in a respec,
        // but 3 in a level-up.
        mPointsToSpend = mode == Mode.Respec ? points * inDriver.level : points;
        if (mode == Mode.Respec)
        {
            var tokens = inDriver.IsFreeRespec() ? 0 : inDriver.RespecCost;
            upgradeButton.Setup(new Transaction { title = Texts.RetrainAction, tokens = tokens }, OnRespecButton, true);
        }
        else
        {
            var money = isLevelUpFree ? 0 : inDriver.LevelUpCost;
            upgradeButton.Setup(new Transaction { title = Texts.LevelUp, money = money }, OnUpgradeButton, true);
        }
        // Comes last because it ends in Refresh, which needs the new budget and the rows already
        // set up for this driver. It also drops points left over from an earlier opening.
        OnResetButton();
    }

    public void OnResetButton()
    {
        Array.Clear(mUpgradeDeltas);
        mSpentPoints = 0;
        Refresh();
    }

    public void UpgradeStat(int stat)
    {
        // These checks keep the spent points within the budget and each skill within what its row
        // accepts. A refused click changes nothing.
        if (mDriver == null || mSpentPoints >= mPointsToSpend || !driverStats[stat].CanAddPoint(mUpgradeDeltas[stat]))
            return;
        mSpentPoints++;
        mUpgradeDeltas[stat]++;
        Refresh();
    }

    private void Refresh()
    {
        // Exactly one point left takes the singular text; zero takes the plural.
        pointsToSpend.SetLocalisedText(
            mPointsToSpend - mSpentPoints == 1 ? Texts.SkillPointLeft : Texts.SkillPointsLeft,
            mPointsToSpend - mSpentPoints);
        // With a budget of 3 and 2 points spent, rows with room still accept a point and the
        // purchase is locked. The third point locks all rows and unlocks the purchase.
        var open = mSpentPoints < mPointsToSpend;
        for (var i = 0; i < SkillCount; i++)
        {
            driverStats[i].SetDelta(mUpgradeDeltas[i], true);
            driverStats[i].SetUpgradeButtonInteractable(open && driverStats[i].CanAddPoint(mUpgradeDeltas[i]));
        }
        resetButton.Interactable = mSpentPoints > 0;
        upgradeButton.SetInteractable(!open);
    }

    private void OnUpgradeButton()
    {
        if (mDriver is not { } card) return;
        // The array is reused and cleared by the next reset, so the receivers get their own copy.
        // The callback is also read before Hide, because OnDeactivate sets the field to null.
        var deltas = (int[])mUpgradeDeltas.Clone();
        var onUpgraded = mUpgradeAction;
        Hide();
        if (UIManager.instance.dialogBoxManager.GetDialog<CardUpgradeDialogBox>() is not { } result) return;
        // The result dialog is shown before the request starts, so it is already set up if
        // OnUpgradeFailed is called.
        result.Show(card, deltas, onUpgraded);
        UpgradeCard.Upgrade(card, deltas, result.OnUpgradeFailed);
    }

    private void OnRespecButton()
    {
        if (mDriver is not { } card) return;
        // Prevents a second request, or closing by the back button, while the dialog waits for
        // OnRespecFinished.
        backButtonInteractable = false;
        upgradeButton.SetActive(false);
        UpgradeCard.RespecDriver(card, (int[])mUpgradeDeltas.Clone(), OnRespecFinished);
    }

    /// <summary>
    /// Closes the dialog even if the backend has refused the change. In that case the
    /// player has seen an error message, and the driver's page still shows the old skills.
    /// </summary>
    private void OnRespecFinished()
    {
        var onUpgraded = mUpgradeAction;
        Hide();
        onUpgraded?.Invoke();
    }

    /// <summary>
    /// With mDriver null, UpgradeStat and both purchase handlers return without doing anything
    /// until the next Show.
    /// </summary>
    protected override void OnDeactivate()
    {
        mDriver = null;
        mUpgradeAction = null;
    }
}
