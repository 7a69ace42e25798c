/*
 * Shows one answer as a toggle and hands its option data to a callback when the player selects it.
 * Setup must run before each use, because deactivation drops the callback.
 */
using Career;

/// <summary>One of the answers that a step of the tutorial offers.</summary>
public sealed class TutorialOptionButton : UIElement
{
    public Toggle toggle;
    private Label mText = null!;
    private Action<TutorialOptionData>? onChosenAction;
    private TutorialOptionData mOption = new();

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(100, 48);
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Option, optionContent =>
        {
            optionContent.Text(out mText, "", TextStyles.NameSmall, alignment: Align.Centre).Fill(6, 0, 6, 0)
                .ShrinkToFit(11);
            mText.Vertical = Align.Centre;
        }).Fill();
        toggle.Changed.AddPermanent(OnClick);
    }

    public void Setup(TutorialOptionData inOption, string text, Action<TutorialOptionData> inOnChosen)
    {
        // Looked up only while no group is set, so repeated setups keep the first one found.
        toggle.Group ??= Node.FindInSelfOrAncestors<ToggleGroup>();
        mOption = inOption;
        onChosenAction = inOnChosen;
        toggle.SetWithoutEvent(false);
        mText.SetLocalisedText(UITutorialStep.GetTextKeyByConstantName(text));
    }

    public void OnClick(bool isSelected)
    {
        // Being deselected also arrives here, with false, and must not count as an answer.
        if (isSelected) onChosenAction?.Invoke(mOption);
    }

    /// <summary>
    /// Until the next Setup, a selection finds null here and reports nothing.
    /// </summary>
    protected override void OnDeactivate() => onChosenAction = null;
}
