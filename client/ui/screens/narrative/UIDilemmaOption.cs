/*
 * Shows one answer with its effects and carries it out when chosen. Setup gives the outcome to
 * every row; each row shows or hides itself and reports whether it applies, and a line saying that
 * nothing changes appears if none does. Negative money or tokens also become the price of a hidden
 * purchase button. SelectOption presses that button, and once the purchase goes ahead, OnButton
 * sends the answer and reports back through the two callbacks from Setup. The rows share a base
 * class that draws icon, name and amount.
 */
using Career;

/// <summary>An answer to a dilemma, with a row below it for each of its effects.</summary>
public class UIDilemmaOption : UIElement
{
    public Toggle toggle;
    public Label optionText;
    public Node noOutcome;
    public UIPurchaseButton button;
    public UIDilemmaOptionCurrency money, tokens;
    public UIDilemmaOptionEngineerStat engineerPerf, engineerRel, engineerPit;
    public UIDilemmaOptionEngineerTrait engineerTrait;
    public UIDilemmaOptionMaterials materials;
    public UIDilemmaOutcomeTempTrait driverTempTrait;
    public UIDilemmaOptionXP driverXP;

    private int mIndex;
    private bool mIsInterview;
    private DilemmaOption? mOption;
    private DriverInventoryItem? mDriver;
    /// <summary>
    /// Both callbacks start as empty actions, so they can be called without a null check even
    /// before Setup.
    /// </summary>
    private Action<int> mOnAnswered = static _ => { };
    private Action<bool> mOnBusyChanged = static _ => { };

    protected override void Layout(UIBuilder ui)
    {
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Option, card => card.Column(column =>
        {
            column.Text(out optionText, "", TextStyles.NameLarge).Grow();
            optionText.Wrap = true;
            optionText.MaxLines = 2;
            optionText.Vertical = Align.Start;
            column.Add(out driverXP);
            column.Add(out driverTempTrait);
            column.Add(out engineerPerf);
            column.Add(out engineerRel);
            column.Add(out engineerPit);
            column.Add(out engineerTrait);
            column.Add(out materials);
            column.Add(out tokens);
            column.Add(out money);
            column.TextLine(Texts.NothingChanges).Height(40).GetNode(out noOutcome);
        }, 0).Pad(20, 16, 20, 8).Fill()).Fill();
        // Only the rows that differ from the default are set. The money row keeps Money, the first
        // value of its enum, and engineerPerf keeps the default skill. This has to happen before
        // the first Setup, which chooses the effect by these fields.
        tokens.currencyType = UIDilemmaOptionCurrency.CurrencyType.Tokens;
        engineerRel.engineerStat = Engineer.Stat.PartReliability;
        engineerPit.engineerStat = Engineer.Stat.PitstopTime;

        // This purchase button stays hidden. When the player presses the dialog's own button, the dialog presses
        // this one, because a purchase button also handles an answer that the player can't afford.
        ui.Add(out button).Hidden();
    }

    /// <param name="onWaitingForBackendChanged">
    /// Called with true when the answer is sent, and with false if it didn't reach the backend.
    /// </param>
    public void Setup(int index, DilemmaOption option, DriverInventoryItem? driver, bool is_interview,
        Action<int> onAnswered, Action<bool> onWaitingForBackendChanged)
    {
        mIndex = index;
        mOption = option;
        mDriver = driver;
        mIsInterview = is_interview;
        mOnAnswered = onAnswered;
        mOnBusyChanged = onWaitingForBackendChanged;
        optionText.SetLocalisedText(option.ID, driver);
        var outcome = option.outcome;
        // The row for the temporary trait is missing here because it needs the driver and is set
        // up through the other overload below. A new kind of row has to be added to this list, or
        // it is neither filled nor hidden.
        UIDilemmaOutcomeBase[] rows =
            [driverXP, engineerPerf, engineerRel, engineerPit, engineerTrait, materials, tokens, money];
        var hasEffect = driverTempTrait.Setup(outcome, driver);
        // The operator |= evaluates its right side every time, so each row is set up even after
        // one has reported an effect. With || the later rows would keep the content of the
        // previous dilemma.
        foreach (var row in rows) hasEffect |= row.Setup(outcome);
        noOutcome.SetActive(!hasEffect);

        // Only losses are a price. A change of -500 gives a cost of 500, while +300 gives max(0,
        // -300) = 0, and a missing amount also costs nothing.
        var cash = Math.Max(0, -(outcome.MN ?? 0));
        var tokenCost = Math.Max(0, -(outcome.PT ?? 0));
        button.showFinanceDialogBox = cash + tokenCost > 0;
        button.Setup(new() { title = Texts.Dilemma, money = cash, tokens = tokenCost }, OnButton, true);
    }

    /// <summary>
    /// Goes through the purchase button instead of calling OnButton directly, so that the price is
    /// dealt with first.
    /// </summary>
    public void SelectOption() => button.OnButton();

    private void OnButton()
    {
        // Reported before sending, so the dialog's button is already blocked while the request
        // runs and the answer can't be sent twice. Only a failure reports false, because success
        // closes the dialog.
        mOnBusyChanged(true);
        // The post's number is read when the answer has taken effect. It is -1 if there is no
        // option.
        Game.instance.userDataManager.dilemmaManager.SelectDilemmaOutcome(mIndex, mDriver,
            () => mOnAnswered(mOption?.tweet ?? -1), mIsInterview, () => mOnBusyChanged(false));
    }
}

/// <summary>
/// One effect of an answer: its icon, its name and its amount. Only shown if the answer has this effect.
/// </summary>
public abstract class UIDilemmaOutcomeBase : UIElement
{
    public Icon icon;
    public Label nameLabel, value;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 46;
        ui.Line().AlongTop(1);
        ui.Row(row =>
        {
            row.Icon(out icon, "", 26);
            row.TextLine(out nameLabel, "", TextColour.Soft).Grow();
            row.Text(out value, "", TextStyles.NameLarge, alignment: Align.End);
        }, 12).Fill(0, 1);
    }

    /// <returns>Whether the answer has this effect.</returns>
    public virtual bool Setup(DilemmaOutcome outcome) => false;

    /// <summary>
    /// For effects that depend on the driver. A row overrides one of the two overloads; the other
    /// keeps returning false and leaves the row as it is.
    /// </summary>
    public virtual bool Setup(DilemmaOutcome outcome, DriverInventoryItem? driver) => false;

    /// <summary>
    /// Fills and shows the row and returns true, so that Setup can return the result directly. Hide
    /// does the same with false.
    /// </summary>
    protected bool Show(string iconName, string name, string amount, bool isPositive)
    {
        Node.SetActive(true);
        icon.Name = iconName;
        nameLabel.SetLocalisedText(name);
        value.Text = amount;
        var colour = isPositive ? Theme.Good : Theme.Bad;
        // The row has to lie inside a selectable item. Its graphic receives two colours for icon
        // and amount, the normal one and one for a light background, so that both stay readable.
        var optionGraphic = Node.FindInSelfOrAncestors<SelectableItemGraphic>()!;
        optionGraphic.AddTintedGraphic(icon, colour, UIBuilder.GetColourOnLightBackground(colour));
        optionGraphic.AddTintedGraphic(value, colour, UIBuilder.GetColourOnLightBackground(colour));
        return true;
    }

    protected bool Hide()
    {
        Node.SetActive(false);
        return false;
    }
}

public sealed class UIDilemmaOptionCurrency : UIDilemmaOutcomeBase
{
    public enum CurrencyType { Money, Tokens }

    public CurrencyType currencyType;

    public override bool Setup(DilemmaOutcome outcome)
    {
        var change = currencyType == CurrencyType.Money ? outcome.MN : outcome.PT;
        // Null means that the answer doesn't touch this currency. An amount of 0 still counts as
        // an effect and is shown as a gain.
        if (change is not { } amount) return Hide();
        // The token format always has a sign: 3 becomes +3, -2 becomes -2 and 0 becomes +0.
        return currencyType == CurrencyType.Money
            ? Show("cash", Texts.Money, GameUtility.Money(amount, true), amount >= 0)
            : Show("token", Texts.Tokens, $"{amount:+0;-0;+0}", amount >= 0);
    }
}

/// <summary>A skill of the lead engineer after this answer, and by how much it changes.</summary>
public sealed class UIDilemmaOptionEngineerStat : UIDilemmaOutcomeBase
{
    public Engineer.Stat engineerStat;
    public Label statValue;
    public SlantedBackground background;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        // The base layout ends with the amount, so the badge lands behind it. Moving the amount
        // within the same row puts it last again, after the badge.
        var row = value.Node.Parent!;
        new UIBuilder(row).Tag(out statValue).FitToContent(true, false).GetComponent(out background);
        statValue.Style = TextStyles.NameMedium;
        value.Node.MoveTo(row);
    }

    public override bool Setup(DilemmaOutcome outcome)
    {
        // Picks the change, the current value, the icon and the name together. Without a lead
        // engineer the current value is null and counts as 0 below.
        var (change, now, iconName, name) = engineerStat switch
        {
            Engineer.Stat.PartPerformance => (outcome.EngineerPerf, LeadEngineer?.performance, "speed",
                Texts.EngineerPerformance),
            Engineer.Stat.PartReliability => (outcome.EngineerRel, LeadEngineer?.reliability, "spanner",
                Texts.EngineerReliability),
            _ => (outcome.EngineerPit, LeadEngineer?.pitstop, "pit", Texts.PitStop),
        };
        if (change is not { } by) return Hide();
        // The new value stops at the maximum: if that were 20, a skill of 18 with a change of +5
        // would show 20, not 23.
        var next = Math.Min((now ?? 0) + by, (int)Engineer.MAX_STAT);
        // The colour depends on the share of the maximum, so it stays that of the skill even when
        // the text below is replaced by a time.
        background.Color = RatingColours.GetLevelColour(next / Engineer.MAX_STAT);
        statValue.Color = Theme.GetTextColourOn(background.Color);
        statValue.Text = $"{next}";
        if (engineerStat != Engineer.Stat.PitstopTime) return Show(iconName, name, $"({by:+0;-0;0})", by >= 1);

        // For the engineer's pit stop skill, show how many seconds a pit stop takes, not the value of the skill.
        var engineerManager = Game.instance.headquarters.engineerManager;
        var pitStopTimeBefore = engineerManager.GetPitStopTime(LeadEngineer);
        // The time after the change comes from a temporary engineer who has only the new pit stop
        // skill, so the real engineer isn't altered by the preview.
        var pitStopTimeAfter = engineerManager.GetPitStopTime(new() { pitstop = next });
        statValue.Text = GameUtility.FormatSeconds(pitStopTimeAfter);
        // A shorter time is better, so the test is the reverse of the one for the other skills:
        // going from 3.0 to 2.8 seconds counts as good.
        return Show(iconName, name,
            $"({GameUtility.GetDisplayedDifference(pitStopTimeAfter, pitStopTimeBefore):+0.0;-0.0;0.0})",
            pitStopTimeAfter < pitStopTimeBefore);
    }

    private static Engineer? LeadEngineer => Game.instance.headquarters.engineerManager.engineer;
}

public sealed class UIDilemmaOptionEngineerTrait : UIDilemmaOutcomeBase
{
    /// <summary>
    /// Needs both an id in the outcome and a bonus with that id in the balancing tables. If either
    /// is missing, the row is hidden.
    /// </summary>
    public override bool Setup(DilemmaOutcome outcome) => outcome.EngineerTrait is { } id
        && Game.instance.titleDataManager.careerBalancingTables.Engineers.GetBonus(id) is { } bonus
            ? Show(ProjectIcons.Icon(bonus.icon),
                Localisation.Localise(Texts.LeadEngineer, TeamEngineer.CurrentLeadEngineer),
                Localisation.GetTextOrKey(bonus.nameID), !bonus.isNegTrait)
            : Hide();
}

public sealed class UIDilemmaOptionMaterials : UIDilemmaOutcomeBase
{
    /// <summary>
    /// The most kinds of material that fit into the row's text.
    /// </summary>
    private const int Max = 3;

    public override bool Setup(DilemmaOutcome outcome)
    {
        if (outcome.Materials is not { } materialAmounts) return Hide();
        // The position in the list is the kind of material, so it is paired with the amount before
        // zeros are removed. For 0, 5, 0, -2 this keeps 5 of kind 1 and -2 of kind 3, and the
        // icons still match.
        var shownMaterials = materialAmounts.Select((amount, kind) => (amount, kind)).Where(entry => entry.amount != 0)
            .Take(Max);
        return Show("gift", Texts.Materials,
            string.Join("  ",
                shownMaterials.Select(entry => $"{DevelopmentItem.DevIcon[entry.kind]} {entry.amount:+0;-0}")),
            materialAmounts.Sum() >= 0);
    }
}

/// <summary>The temporary trait that one driver or both get, and what it does.</summary>
public sealed class UIDilemmaOutcomeTempTrait : UIDilemmaOutcomeBase
{
    private const float DescriptionHeight = 20;

    public Label traitDescription;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        // The row grows from 46 to 66, and the line with icon, name and amount keeps clear of the
        // lowest 20, where the description goes.
        ui.Node.Rect.Height += DescriptionHeight;
        nameLabel.Node.Parent!.Rect.Fill(0, 1, 0, DescriptionHeight);
        ui.Text(out traitDescription, "", TextStyles.Small, TextColour.Soft, Align.End)
            .AlongBottom(DescriptionHeight, 2);
    }

    public override bool Setup(DilemmaOutcome outcome, DriverInventoryItem? driver)
    {
        // A trait for one driver takes precedence over one for both. The row is hidden if the
        // outcome has neither, or if the manager knows no trait for the id.
        if ((outcome.TempTrait ?? outcome.BothTempTrait) is not { } id
            || Game.instance.traitManager.GetTrait(TraitManager.GetTraitIDFromDesignString($"DS{id}")) is not { } trait)
            return Hide();
        traitDescription.Text = Localisation.Localise(trait.description, trait.SetupLocalisation());
        // The driver's name appears only for a trait meant for one driver.
        return Show(trait.iconName, outcome.TempTrait != null && driver != null ? driver.name : Texts.BothDrivers,
            Localisation.GetTextOrKey(trait.name), trait.isPositiveTrait);
    }
}

public sealed class UIDilemmaOptionXP : UIDilemmaOutcomeBase
{
    public override bool Setup(DilemmaOutcome outcome)
    {
        // This effect applies to both drivers, so no driver is needed. It is presented as a gain,
        // with a fixed plus sign and the good colour.
        return outcome.XPBoth is { } xp
            ? Show("upgrade", Texts.BothDrivers, $"+{Localisation.Format(Texts.XpAmount, xp)}", true)
            : Hide();
    }
}
