/// <summary>One trait of an engine, developed or with its price.</summary>
public class UIEngineTrait : UIElement
{
    public Icon traitIcon, developed;
    public Label traitName, traitDescription;
    public UIPurchaseButton upgradeButton;

    protected override void Layout(Ui ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        (column.Spacing, column.FitHeight, column.PaddingTop, column.PaddingBottom) = (6, true, 8, 8);
        ui.Row(row =>
        {
            row.Icon(out traitIcon, "star", 26);
            row.Column(words =>
            {
                words.Name(out traitName);
                words.Small(out traitDescription);
            }, -2).Grow();
            row.Icon(out developed, "check", 24, Ink.Good);
        }, 12).Tall(48);
        ui.Add(out upgradeButton).Tall(44);
        upgradeButton.showDevItemsOutOf = false;
    }

    public void Setup(EngineInventoryItem engine, BaseTrait trait, bool open)
    {
        var done = engine.IsTraitUpgraded(trait);
        traitName.Say(trait.name);
        traitDescription.Text = Localisation.Localise(trait.description);
        (traitIcon.Name, traitIcon.Color) = (trait.iconName, done ? Theme.Good : Theme.Bone2);
        developed.SetActive(done);
        upgradeButton.SetActive(open && !done);
        if (open && !done)
            upgradeButton.Setup(new Transaction { title = Texts.DevelopTrait, developmentItems = Game.instance.titleDataManager.career.TraitCost(trait.traitID), transactionType = Transaction.Type.Debit },
                () => UpgradeEngine.UpgradeEngineTrait(engine, trait.traitID), true);
    }
}
