/*
 * Shows the traits of one engine and lets the player develop them. Layout builds a fixed set of
 * rows, Show stores the engine and opens the dialog, and Refresh fills or hides the rows. While
 * the dialog is active it listens to UpgradeEngine.Upgraded, so a trait developed through a row's
 * button leads back to Refresh and the row changes in place.
 */
using Career;

/// <summary>What an engine could learn: some traits help all the time, others store energy for the race.</summary>
public class EngineTraitsDialogBox : UIDialogBox
{
    /// <summary>
    /// Refresh walks over the rows and not over the engine's trait IDs, so this is also the highest
    /// number of traits that can appear.
    /// </summary>
    private const int MostTraits = 4;

    public UIEngineTraitRow[] traits;
    public Label engineName, laboratory;
    private EngineInventoryItem? mEngine;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Title(Texts.Traits);
        dialog.Content.Words(out engineName, "", Ink.Bone);
        dialog.Rows(rows => traits = rows.Many<UIEngineTraitRow>(MostTraits));
        dialog.Body(out laboratory, Texts.EngineLabNeeded);
        dialog.Close(out var close);
        backButtons = [close];
    });

    public void Show(EngineInventoryItem engine)
    {
        mEngine = engine;
        Open();
        Refresh();
    }

    private void Refresh()
    {
        // An upgrade event can only redraw something once Show has stored an engine; before that,
        // there is nothing to fill in.
        if (mEngine is not { } engine) return;
        engineName.Say(engine.name);
        // If bonuses is null, the comparison of null with 0 gives false, so the traits count as
        // locked and the note about the laboratory appears.
        var open = Game.instance.headquarters.bonuses?.GetBonus(FrontendBonuses.Type.Engine_Traits) > 0;
        laboratory.SetActive(!open);
        for (var i = 0; i < traits.Length; i++)
        {
            // Rows past the end of the ID list get null and are hidden. With two IDs, rows 0 and 1
            // are filled and rows 2 and 3 disappear.
            var trait = i < engine.allTraitIds.Count ? Game.instance.traitManager.GetTrait(engine.allTraitIds[i]) : null;
            traits[i].SetActive(trait != null);
            if (trait != null) traits[i].Setup(engine, trait, open);
        }
    }

    /// <summary>
    /// The arguments are ignored: whichever engine was upgraded, the rows are read again from
    /// mEngine.
    /// </summary>
    private void OnUpgraded(EngineInventoryItem engine, UpgradeEngine.UpgradeType kind) => Refresh();

    protected override void OnActivate()
    {
        base.OnActivate();
        // The event is static, so this has to be paired with the removal in OnDeactivate.
        // Otherwise the closed dialog would stay referenced and go on refreshing, and a second
        // opening would refresh twice per upgrade.
        UpgradeEngine.Upgraded += OnUpgraded;
    }

    protected override void OnDeactivate()
    {
        base.OnDeactivate();
        UpgradeEngine.Upgraded -= OnUpgraded;
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }
}

/// <summary>One trait of an engine, developed or with its price.</summary>
public class UIEngineTraitRow : UIElement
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

    /// <summary>
    /// A row has three states: a developed trait shows the check and no button, an undeveloped one
    /// shows its price if open is true, and otherwise neither appears.
    /// </summary>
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
