/// <summary>A page that shows an error as long as a required text field is empty.</summary>
public class UIScreenGatedFlow : UIScreen
{
    public sealed class SpecificGameStateTogglesToGate
    {
        public int togglesToGate;
    }

    public List<SpecificGameStateTogglesToGate> togglesToGate = [];
    public TextInput[] blockingInputFields = [];
    private readonly List<Toggle> mGatedToggles = [];
    /// <summary>
    /// Runs parallel to mGatedToggles: entry i tells whether toggle i has been on at least once
    /// since the list was last cleared.
    /// </summary>
    private bool[] mGatedTogglesSeen = [];
    protected bool mCanContinue, mFinishedGatedToggles;

    public override void OnStart()
    {
        base.OnStart();
        // Added here and not in OnEnter, so that repeated visits don't add the same listeners
        // again.
        foreach (var input in blockingInputFields) input.Changed.Add(_ => OnInputFieldChanged());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mFinishedGatedToggles = false;
        // Clears the toggles of the last visit before the input fields are checked and the error
        // is shown or hidden to match.
        RemoveToggleListeners();
        CheckInputFields();
        SetupProgressErrorMessage();
    }

    public override void OnExit()
    {
        RemoveToggleListeners();
        base.OnExit();
    }

    private void OnInputFieldChanged()
    {
        CheckInputFields();
        SetupProgressErrorMessage();
    }

    /// <summary>
    /// One empty field is enough to block. A space counts as text, and with no fields at all the
    /// result is true.
    /// </summary>
    protected virtual void CheckInputFields() =>
        mCanContinue = Array.TrueForAll(blockingInputFields, input => input.Text.Length > 0);

    protected virtual void SetupProgressErrorMessage()
    {
        if (mCanContinue)
            CurrentNavigationBars?.HideProgressError();
        else
            CurrentNavigationBars?.ShowProgressErrorMessage(null);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        TryActivateNextGatedItem();
        return NavigationButtonEvent.LetGameStateHandle;
    }

    protected virtual void TryActivateNextGatedItem() => mFinishedGatedToggles = !ActivateNextGatedItem();

    /// <summary>
    /// Switches on the first toggle not yet seen: with true, false, false that is index 1. Returns
    /// false if none is left, also for an empty array, and TryActivateNextGatedItem then sets
    /// mFinishedGatedToggles.
    /// </summary>
    protected virtual bool ActivateNextGatedItem()
    {
        var next = Array.IndexOf(mGatedTogglesSeen, false);
        if (next < 0) return false;
        mGatedToggles[next].On = true;
        return true;
    }

    protected void AddGatedTogglesListeners() => mGatedToggles.ForEach(toggle => toggle.Changed.Add(OnToggle));
    public bool AboutToFinishGatedToggles() => Array.IndexOf(mGatedTogglesSeen, false) < 0;
    public void HideItems() => mGatedToggles.ForEach(toggle => toggle.On = false);

    private void OnToggle(bool inValue)
    {
        // Does nothing when a toggle goes off. The |= keeps an entry true after its toggle is
        // switched off again.
        for (var i = 0; inValue && i < mGatedToggles.Count; i++) mGatedTogglesSeen[i] |= mGatedToggles[i].On;
    }

    /// <summary>
    /// The listeners must go before the list is cleared, because the list is what leads to the
    /// toggles.
    /// </summary>
    private void RemoveToggleListeners()
    {
        mGatedToggles.ForEach(toggle => toggle.Changed.Remove(OnToggle));
        mGatedToggles.Clear();
        mGatedTogglesSeen = [];
    }
}
