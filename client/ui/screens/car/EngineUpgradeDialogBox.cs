/*
 * Presents the result of one finished engine upgrade. Show does all the work: it turns the
 * upgrade's stored number into a kind, then shows the one section that fits that kind (stat, trait
 * or mode) and hides the others, fills in the message about overtaken teams, and opens the dialog.
 * The engine is kept in mEngine, so that the continue button can lead on to its page.
 */
using Career;
using EngineStats = Career.EngineBalanceData.EngineStats;

/// <summary>
/// Shows by how much an upgrade has improved an engine, its new
/// stats, and which teams the player has overtaken with it.
/// </summary>
public class EngineUpgradeDialogBox : UIDialogBox
{
    /// <summary>
    /// Shared by the engine card and the row that holds it. The dialog adds one margin above and
    /// one below, so it is 396 plus twice Theme.Margin high.
    /// </summary>
    private const float Height = 396;

    public UIEngineSelectionWidget upgradeEngineWidget;
    public Label engineUpgradedHeader, titleText, traitAction, engineModeText, overtakenTeamsText;
    public Icon engineModeIcon;
    /// <summary>
    /// Holds the mode's heading together with its icon and name, so that one SetActive call in Show
    /// hides them all.
    /// </summary>
    public Node engineModeObject;
    public UIEngineStatBar upgradedStat;
    public UIEngineTrait engineTrait;
    private EngineInventoryItem? mEngine;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(760, Height + 2 * Theme.Margin, dialog =>
    {
        dialog.Panel.Put<PanelGradientBackground>("Sky", out var sky).AlongTop(420).Node.MoveToBack();
        sky.Kind = PanelGradientKind.Reward;
        sky.Head = true;
        sky.FadeHeight = 190;
        dialog.Content.Row(row =>
        {
            row.Add(out upgradeEngineWidget).Size(UIEngineSelectionWidget.Width, Height);
            row.Column(result =>
            {
                result.TextLine(out engineUpgradedHeader);
                result.Title(out titleText).ShrinkToFit(20);
                result.Space(16);
                result.Add(out upgradedStat).Height(64);
                result.TextLine(out traitAction, Texts.EngineTraitChange);
                result.Add(out engineTrait);
                result.Column(mode =>
                {
                    mode.TextLine(Texts.EngineModeBonus);
                    mode.Row(name =>
                    {
                        name.Icon(out engineModeIcon, "engine", 32);
                        name.Title(out engineModeText).Grow().ShrinkToFit(18);
                    }, 12);
                }, 4).GetNode(out engineModeObject);
                result.Text(out overtakenTeamsText, "", TextStyles.NameMedium, TextColour.Good).ShrinkToFit(14);
                result.Space();
                result.MainButton(out continueButton, Texts.Continue, "").Height(56);
            }, 12).Grow();
        }, 24, hasFullHeightChildren: true).Height(Height);
    });

    public void Show(EngineInventoryItem engine, EngineUpgradeInProgress upgrade, string overtakenTeamsMessage)
    {
        // The upgrade stores its kind as a plain value. A value that none of the branches below
        // knows shows no stat, trait or mode, only the card and the texts.
        var kind = (UpgradeEngine.UpgradeType)upgrade.UpgradeType;
        mEngine = engine;
        upgradeEngineWidget.Setup(engine, "", true, () => { });
        upgradeEngineWidget.ShowCardWithoutButtons();
        engineUpgradedHeader.SetLocalisedText(kind == UpgradeEngine.UpgradeType.Trait
            ? Texts.EngineTraitUpgrade
            : Texts.EngineUpgrade);
        titleText.SetLocalisedText(Texts.UpgradeFinished);
        // Finds the improved stat and what one level adds to it. Traits and engine modes improve
        // no stat, so they fall to the last case, where EngineStats.Count stands for "none" and
        // hides the bar.
        var (stat, gain) = kind switch
        {
            UpgradeEngine.UpgradeType.Performance => (EngineStats.TopSpeed, engine.performancePerLevel),
            UpgradeEngine.UpgradeType.Reliability => (EngineStats.Reliability, engine.reliabilityPerLevel),
            UpgradeEngine.UpgradeType.FuelEfficiency => (EngineStats.FuelEfficiency, engine.fuelEfficiencyPerLevel),
            _ => (EngineStats.Count, 0),
        };
        upgradedStat.SetActive(stat != EngineStats.Count);
        if (stat != EngineStats.Count)
        {
            upgradedStat.Setup(engine.data, engine, stat);
            upgradedStat.ShowValueChange(gain, UIEngineStatBar.GetUnit(stat));
        }
        // ElementAtOrDefault doesn't throw if the slot index lies outside the list but looks up
        // the default ID instead. Whenever no trait results, the heading and the trait are hidden
        // together below.
        var trait = kind == UpgradeEngine.UpgradeType.Trait
            ? Game.instance.traitManager.GetTrait(engine.allTraitIds.ElementAtOrDefault(upgrade.TraitSlotIndex))
            : null;
        GameUtility.SetActive([traitAction, engineTrait], trait != null);
        if (trait != null) engineTrait.Setup(engine, trait, open: false);
        engineModeObject.SetActive(kind == UpgradeEngine.UpgradeType.EngineMode);
        if (kind == UpgradeEngine.UpgradeType.EngineMode)
        {
            // The mode is found in two steps, first the slot and then the place within it: slot 1
            // with index 0 is the first mode of the second slot. Both indexes must be in range,
            // because these lookups don't fall back to a default.
            var mode = (EngineMode)engine.allEngineModes[upgrade.EngineModeSlot].Ids[upgrade.EngineModeIndexInSlot];
            UIEngineModeIcon.SetupIconLarge(engineModeIcon, mode);
            engineModeText.SetLocalisedText(SimLocalisation.GetEningeModeID(mode));
            // Copies the colour that the icon has at this moment, so it must stay after the icon's
            // setup.
            engineModeText.Color = engineModeIcon.Color;
        }
        overtakenTeamsText.Text = overtakenTeamsMessage;
        AudioManager.instance.rewardingJingle.Play();
        Open();
    }

    /// <summary>
    /// Goes on to the engine's page. If that page is open already, it isn't
    /// opened again, because it would forget for which car it was opened.
    /// </summary>
    public override void OnContinueButton()
    {
        Hide();
        // mEngine is null only until the first Show; after that, it keeps the engine shown last,
        // even when the dialog is hidden.
        if (mEngine != null && UIManager.instance.currentScreen is not EngineUpgradeScreen)
            EngineUpgradeScreen.OpenWithEngine(mEngine);
    }
}
