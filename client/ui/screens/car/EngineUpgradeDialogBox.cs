using Career;
using EngineStats = Career.EngineBalanceData.EngineStats;

/// <summary>An engine has got better: by how much, and whom the team has overtaken by it.</summary>
public class EngineUpgradeDialogBox : UIDialogBox
{
    public MachineStage picture;
    public Label titleText, engineUpgradingName, statName, upgradeAmount, passed;
    public UIEngineStatBar upgradedStat;
    public UIEngineTrait engineTrait;
    private EngineBalanceData? mLeadsTo;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        dialog.Panel.Add(out picture).Along(260, 16, 16, 16);
        (picture.Yaw, picture.Swing) = (46, 12);
        dialog.Content.Space(250);
        dialog.Content.Text(out engineUpgradingName, "", Cut.NameL, Ink.Soft, Align.Centre);
        dialog.Title(out titleText, Texts.UpgradeFinished, centred: true).Shrinks(20);
        titleText.Wrap = false;
        dialog.Content.Text(out statName, "", Cut.NameL, align: Align.Centre);
        dialog.Content.Text(out upgradeAmount, "", Cut.Title, Ink.Good, Align.Centre).Shrinks(18);
        dialog.Content.Add(out upgradedStat).Tall(76);
        dialog.Content.Add(out engineTrait);
        dialog.Content.Text(out passed, "", Cut.NameM, Ink.Good, Align.Centre).Shrinks(14);
        dialog.Action(out continueButton, Texts.Continue);
    });

    public void Show(EngineInventoryItem engine, EngineUpgradeInProgress upgrade, string overtaken)
    {
        var kind = (UpgradeEngine.UpgradeType)upgrade.UpgradeType;
        var look = EngineLooks.Of(engine);
        picture.Show(Machine.Engine, look.First, look.Second, look.Look);
        engineUpgradingName.Text = EngineLooks.NameOf(engine);
        titleText.Say(kind == UpgradeEngine.UpgradeType.Trait ? Texts.EngineTraitUpgrade : Texts.UpgradeFinished);
        var (stat, gain) = kind switch
        {
            UpgradeEngine.UpgradeType.Performance => (EngineStats.TopSpeed, engine.performancePerLevel),
            UpgradeEngine.UpgradeType.Reliability => (EngineStats.Reliability, engine.reliabilityPerLevel),
            UpgradeEngine.UpgradeType.FuelEfficiency => (EngineStats.FuelEfficiency, engine.fuelEfficiencyPerLevel),
            _ => (EngineStats.Count, 0),
        };
        upgradedStat.SetActive(stat != EngineStats.Count);
        var trait = kind == UpgradeEngine.UpgradeType.Trait ? TraitOf(engine, upgrade) : null;
        engineTrait.SetActive(trait != null);
        if (trait != null) engineTrait.Setup(engine, trait, open: false);
        GameUtility.SetActive([statName, upgradeAmount], kind == UpgradeEngine.UpgradeType.EngineMode);
        if (stat != EngineStats.Count)
        {
            upgradedStat.Setup(engine.data, engine, stat);
            upgradedStat.ShowChange(gain);
        }
        else if (kind == UpgradeEngine.UpgradeType.EngineMode)
        {
            statName.Say(Texts.EngineModeBonus);
            (upgradeAmount.Text, upgradeAmount.Color) = (Localisation.Localise(SimLocalisation.GetEningeModeID(ModeOf(engine, upgrade))), UIColors.instance.GetEngineModeColor(ModeOf(engine, upgrade)));
        }
        passed.Text = overtaken;
        mLeadsTo = kind is UpgradeEngine.UpgradeType.Trait or UpgradeEngine.UpgradeType.EngineMode && UIManager.instance.currentScreen is EngineUpgradeScreen ? engine.data : null;
        AudioManager.instance.rewardingJingle.Play();
        Open();
    }

    private static BaseTrait? TraitOf(EngineInventoryItem engine, EngineUpgradeInProgress upgrade) =>
        Game.instance.traitManager.GetTrait(engine.allTraitIds.ElementAtOrDefault(upgrade.TraitSlotIndex));

    private static EngineMode ModeOf(EngineInventoryItem engine, EngineUpgradeInProgress upgrade) =>
        (EngineMode)engine.allEngineModes[upgrade.EngineModeSlot].Ids[upgrade.EngineModeIndexInSlot];

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        Hide();
        // With a new trait or mode it compares anew with the others.
        if (mLeadsTo != null) EngineSelectionScreen.OpenAt(mLeadsTo);
    }
}
