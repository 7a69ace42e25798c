/// <summary>
/// One trait of an engine. A good one works once it is developed; a defect
/// harms the car until it is repaired, and is struck out from then on.
/// </summary>
public class UIEngineTrait : UIElement
{
    /// <summary>
    /// Combines two facts, whether the trait is good and whether it has been upgraded. Locked and
    /// Fitted belong to good traits, ActiveDefect and Fixed to defects.
    /// </summary>
    public enum LockedState { Locked, ActiveDefect, Fitted, Fixed }

    private const float fixedIconAlpha = .4f;

    public Icon traitIcon, unlockStateIcon;
    public Label traitName, traitDescription;
    public UIPurchaseButton upgradeButton;
    private Graphic _strikeThrough = null!;

    protected override void Layout(UIBuilder ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        column.Spacing = 6;
        column.ShouldFitContentHeight = true;
        column.PaddingTop = 8;
        column.PaddingBottom = 8;
        ui.Row(row =>
        {
            row.Icon(out traitIcon, "star", 26);
            row.Column(texts =>
            {
                texts.Name(out traitName);
                texts.Small(out traitDescription);
            }, -2).Grow();
            row.Icon(out unlockStateIcon, "check", 24, TextColour.Good);
        }, 12).Height(48);
        new UIBuilder(traitDescription.Node).Put("Strike", out _strikeThrough).Fill();
        _strikeThrough.CatchesTouches = false;
        // The line ends with the text or at the edge of the label, whichever comes first: text 120
        // wide in a label of 300 gets a line of 120. The width is read while painting, so it
        // follows the description that Setup has put in.
        _strikeThrough.Painter = (canvas, rect) =>
            canvas.Fill(ShapeUtility.At(0, rect.MidY, Math.Min(rect.Width, traitDescription.PreferredWidth), 1.5f),
                Theme.FaintTextColour);
        ui.Add(out upgradeButton).Height(44);
        upgradeButton.showDevItemsOutOf = false;
    }

    /// <summary>
    /// The same flag means different things for the two kinds: an upgraded good trait is Fitted,
    /// while an upgraded defect is Fixed. Without the upgrade they are Locked and ActiveDefect.
    /// </summary>
    public static LockedState GetState(BaseTrait trait, bool isTraitUpgraded)
    {
        if (trait.isPositiveTrait) return isTraitUpgraded ? LockedState.Fitted : LockedState.Locked;
        return isTraitUpgraded ? LockedState.Fixed : LockedState.ActiveDefect;
    }

    /// <summary>A defect is red until it is repaired, and pale from then on.</summary>
    public static SkiaSharp.SKColor GetColour(LockedState state) =>
        state switch
        {
            LockedState.ActiveDefect => Theme.Bad, LockedState.Fixed => Theme.Bone.Alpha(fixedIconAlpha),
            _ => Theme.Bone
        };

    /// <param name="open">Whether the trait can be unlocked or repaired here.</param>
    public void Setup(EngineInventoryItem engine, BaseTrait trait, bool open)
    {
        // Every colour, icon and button below follows from this state, so one row can be set up
        // again for another trait.
        var state = GetState(trait, engine.IsTraitUpgraded(trait));
        var done = state is LockedState.Fitted or LockedState.Fixed;
        traitName.SetLocalisedText(trait.name);
        traitDescription.Text = Localisation.Localise(trait.description, trait.SetupLocalisation());
        traitDescription.Color = state == LockedState.ActiveDefect ? Theme.Bad : Theme.SoftTextColour;
        traitIcon.Name = trait.iconName;
        traitIcon.Color = GetColour(state);
        _strikeThrough.SetActive(state == LockedState.Fixed);
        // An active defect shows no icon here. The line below still gives it the lock, but that
        // stays hidden.
        unlockStateIcon.SetActive(state != LockedState.ActiveDefect);
        (unlockStateIcon.Name, unlockStateIcon.Color) = done ? ("check", Theme.Good) : ("lock", Theme.SoftTextColour);
        upgradeButton.SetActive(open && !done);
        // The button is already hidden at this point, so its price and action from an earlier
        // trait may stay as they are.
        if (!open || done) return;
        // The price is looked up by trait ID. The callback holds on to this engine and trait, and
        // upgrades before it changes to the engine screen, so that the screen opens on the new
        // state.
        upgradeButton.Setup(new Transaction
        {
            title = Texts.UnlockTrait, itemName = trait.name,
            developmentItems =
                Game.instance.titleDataManager.careerBalancingTables.GetTraitUpgradeMaterialAmounts(trait.traitID)
        }, () =>
        {
            UpgradeEngine.UpgradeEngineTrait(engine, trait.traitID);
            UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen);
        }, true);
        // Fitted and Fixed have returned above, so anything other than Locked is an active defect
        // here and is offered for repair.
        upgradeButton.title.SetLocalisedText(state == LockedState.Locked ? Texts.Unlock : Texts.Repair);
    }
}
