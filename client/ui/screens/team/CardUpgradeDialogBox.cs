/*
 * Shows a driver's upgrade in two stages. Show stores the driver, the stat gains and the callback,
 * opens the dialog and puts up a waiting row with the continue button locked. OnFrame then polls
 * UpgradeCard.IsReady, after which ShowUpgradeResult compares the driver with the values noted at
 * the start, swaps the waiting row for the results and plays an animation that unlocks the button
 * when it ends. Continuing or a refused upgrade hides the dialog and runs the callback.
 */
using DriverStats = Career.DriverBalanceData.DriverStats;

/// <summary>Waits until the backend has upgraded a driver, and then shows what has improved.</summary>
public class CardUpgradeDialogBox : UIDialogBox
{
    public Node networkHoldStage, Stage2Object, cardObject, driverTraitObject, driverChange, driverNoChange;
    public UICardColor colourChanger;
    public UIDriver driverWidget;
    public Label cardLevelText, driverStatAfter, driverStatNoChange;
    public SlantedBackground driverStatAfterColourBackground, driverStatNoChangeColourBackground;
    public UIDriverOverallStat overallStat, overallStatNoChange;
    public UICardInfoDriverStat[] driverStats;

    private Animator mResult = null!;
    private DriverInventoryItem? mDriver;
    /// <summary>
    /// Holds the gain of each stat, indexed by DriverStats. It is a copy, so the caller may reuse
    /// its own array.
    /// </summary>
    private readonly int[] mUpgradeDeltas = new int[(int)DriverStats.Count];
    /// <summary>
    /// The rating and trait level before the upgrade. They have to be noted while the driver still
    /// has its old values.
    /// </summary>
    private int mOverallRatingStart, mStartingTraitLevel;
    /// <summary>
    /// True from Setup until the result is shown or the dialog is continued or closed by a refusal.
    /// </summary>
    private bool mWaiting;
    private Action? mUpgradeAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        driverWidget = dialog.Panel.Node.Add<UIDriver>();
        colourChanger = dialog.Panel.Node.Add<UICardColor>();
        dialog.Content.Box(head =>
        {
            head.Put("Sky", out driverWidget.skyBehindPortrait).Fill();
            driverWidget.skyBehindPortrait.Head = true;
            driverWidget.skyBehindPortrait.SunX = .76f;
            driverWidget.skyBehindPortrait.SunY = .57f;
            head.Box(frame => frame.Put("Portrait", out driverWidget.portrait).Right(15, 3, 190, 190)).Clipped();
            driverWidget.portrait.Crop = Crop.FullWidthBust;
            head.TextLine(out driverWidget.firstName, "", TextColour.Bone).At(24, 20, 260, 23);
            head.Title(out driverWidget.lastName).At(24, 42, 300, 44).ShrinkToFit(24);
            head.Name(out driverWidget.rarity).At(24, 90, 180, 22);
            head.Heading(out cardLevelText).At(24, 128, 180, 26);
            driverWidget.firstName.IsPlainText = driverWidget.lastName.IsPlainText = true;
            colourChanger.primaryColorText = [cardLevelText];
        }).Height(176).GetNode(out cardObject);
        dialog.Content.Row(row => row.TextLine(Texts.Waiting)).Height(26).GetNode(out networkHoldStage);
        dialog.Content.Column(result =>
        {
            result.Row(change =>
            {
                change.TextLine(Texts.Overall).Grow();
                change.Add(out overallStat).Size(90, 62);
                change.Icon("forward", 18, TextColour.Soft);
                LayoutNewRating(change, out driverStatAfter, out driverStatAfterColourBackground);
            }, 16).Pad(0, 0, 8, 0).Height(66).GetNode(out driverChange);
            result.Row(same =>
            {
                same.TextLine(Texts.Overall).Grow();
                same.Add(out overallStatNoChange).Size(90, 62);
                LayoutNewRating(same, out driverStatNoChange, out driverStatNoChangeColourBackground);
            }, 16).Pad(0, 0, 8, 0).Height(66).GetNode(out driverNoChange);
            driverStats = result.AddMany<UICardInfoDriverStat>((int)DriverStats.Count);
            result.Row(trait =>
            {
                trait.Icon("star", 20, TextColour.Good);
                trait.Name(Texts.TraitImproved, TextColour.Good).Grow();
            }).Height(30).GetNode(out driverTraitObject);
        }, 4).FitToContent().GetNode(out Stage2Object);
        mResult = Stage2Object.Add<Animator>();
        // Doubling t makes the result fully visible halfway: .25 gives an opacity of .5, and from
        // .5 on it stays 1.
        mResult.Add("Upgrade",
                Motion.FromFrames(30, Ease.OutCubic, static (node, t) => node.Rect.Opacity = Math.Min(1, t * 2)))
            .At("Upgrade", .5f, AnimationDoSecondaryVisualChange)
            .At("Upgrade", 1, AnimationFinished, isCalledWhenInterrupted: true);
        dialog.Buttons(buttons => continueButton = buttons.MainButton(Texts.Continue).GetFirstButton());
    });

    private static void LayoutNewRating(UIBuilder row, out Label value, out SlantedBackground ratingBackground)
    {
        row.Tag(out var label).Size(84, 48).GetComponent(out ratingBackground);
        label.Style = TextStyles.Title;
        value = label;
    }

    public void Show(DriverInventoryItem driver, int[] upgrade_deltas, Action? upgrade_action)
    {
        AudioManager.instance.AnimationSounds[(int)AudioManager.SoundQue.UpgradeCard_Animation].Play();
        AudioManager.instance.rewardingJingle.Play();
        mDriver = driver;
        mUpgradeAction = upgrade_action;
        // Missing entries become 0 and surplus ones are ignored, so a short array leaves the
        // remaining stats without a gain.
        for (var i = 0; i < mUpgradeDeltas.Length; i++) mUpgradeDeltas[i] = upgrade_deltas.ElementAtOrDefault(i);
        Open();
        Setup(driver);
    }

    private void Setup(DriverInventoryItem driver)
    {
        continueButtonInteractable = false;
        colourChanger.Setup(driver.quality);
        // Leaves out the trait's effect, as does the later reading, so that both ratings are
        // measured in the same way.
        mOverallRatingStart = driver.GetOverallStat(inShowTraitModification: false);
        mStartingTraitLevel = driver.TraitLevel;
        // Both widgets start with the old rating. This one keeps it as the "before" value, while
        // the other is refreshed during the animation.
        ShowOverallRating(overallStat, driver);
        ShowOverallRating(overallStatNoChange, driver);
        driverWidget.Setup(driver);
        cardLevelText.SetLocalisedText(Texts.Level, driver.level + 1);
        mWaiting = true;
        networkHoldStage.SetActive(true);
        Stage2Object.SetActive(false);
    }

    private static void ShowOverallRating(UIDriverOverallStat widget, DriverInventoryItem driver) =>
        widget.Setup(driver.GetOverallStat(inShowTraitModification: false), driver.GetOverallStatSubLevel());

    protected override void OnFrame()
    {
        base.OnFrame();
        // Asks on each frame until the result is in. ShowUpgradeResult clears mWaiting first, so
        // it runs once per upgrade.
        if (mWaiting && mDriver is { } driver && UpgradeCard.IsReady()) ShowUpgradeResult(driver);
    }

    private void ShowUpgradeResult(DriverInventoryItem driver)
    {
        mWaiting = false;
        // This is the same object that Show was given, so the upgrade must have been written into
        // it by the time IsReady is true.
        driverWidget.Setup(driver);
        cardLevelText.SetLocalisedText(Texts.Level, driver.level + 1);
        driverTraitObject.SetActive(driver.TraitLevel != mStartingTraitLevel);

        var overall = driver.GetOverallStat(inShowTraitModification: false);
        // Exactly one of the two rows is shown. Single stats can rise while the overall rating
        // stays the same, for instance at 71.
        driverChange.SetActive(overall != mOverallRatingStart);
        driverNoChange.SetActive(overall == mOverallRatingStart);
        foreach (var (label, ratingBackground) in new[]
            {
                (driverStatAfter, driverStatAfterColourBackground),
                (driverStatNoChange, driverStatNoChangeColourBackground)
            })
        {
            GameUtility.SetOptionalTextIntValue(label, overall);
            ratingBackground.Color = RatingColours.GetSkillColour(overall);
            // Depends on the background colour set just before, so these two lines can't be
            // swapped.
            label.Color = Theme.GetTextColourOn(ratingBackground.Color);
        }

        // Packs the improved stats into the first rows: gains of 0, 2, 0, 1 put stat 1 in row 0
        // and stat 3 in row 1. There are as many rows as stats, so row can't run past the end.
        var row = 0;
        for (var stat = 0; stat < mUpgradeDeltas.Length; stat++)
        {
            if (mUpgradeDeltas[stat] < 1) continue;
            driverStats[row].SetActive(true);
            driverStats[row].Setup(driver, stat, DriverLevelUpDialogBox.Mode.Upgrade);
            driverStats[row++].SetDelta(mUpgradeDeltas[stat], false);
        }
        // Hides the rows left over, which may still show stats from an earlier upgrade.
        for (; row < driverStats.Length; row++) driverStats[row].SetActive(false);
        networkHoldStage.SetActive(false);
        Stage2Object.SetActive(true);
        mResult.Play("Upgrade");
    }

    /// <summary>
    /// Closes the dialog if the backend has refused the upgrade. The player has already been told why.
    /// </summary>
    public void OnUpgradeFailed()
    {
        // Outside the waiting stage this does nothing, so a result that is already on screen stays
        // there.
        if (mWaiting) OnContinueButton();
    }

    public void AnimationDoSecondaryVisualChange()
    {
        // The animation's events can arrive after the dialog has closed, when OnDeactivate has
        // already cleared the driver.
        if (mDriver is not { } driver) return;
        ShowOverallRating(overallStatNoChange, driver);
        overallStat.ShowNewPips(true);
        overallStatNoChange.ShowNewPips(true);
    }

    public void AnimationFinished()
    {
        if (mDriver == null) return;
        continueButtonInteractable = true;
        AudioManager.instance.AnimationSounds[(int)AudioManager.SoundQue.UpgradeCard_Complete_Animation].Play();
    }

    public override void OnContinueButton()
    {
        // Taken before Hide, because deactivating the dialog clears mUpgradeAction and the
        // callback would be lost.
        var onUpgraded = mUpgradeAction;
        mWaiting = false;
        Hide();
        onUpgraded?.Invoke();
    }

    protected override void OnDeactivate()
    {
        // Without a driver, OnFrame and both animation events do nothing until the next Show.
        mDriver = null;
        mUpgradeAction = null;
    }
}
