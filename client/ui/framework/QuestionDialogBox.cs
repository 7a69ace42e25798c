/// <summary>A question with two answers, or a notice with one.</summary>
public abstract class QuestionDialogBox : UIDialogBox
{
    public Label title, text, cancelLabel, confirmlabel;
    public Node cancelButtonObject, continueButtonObject;
    public Action? OnCancel, OnConfirm;

    /// <summary>
    /// Called if the dialog closes, or another question replaces this one, before the player has answered.
    /// </summary>
    public Action? OnDismissed;
    private bool mCanCancel;

    protected void AddAnswerButtons(DialogFrame dialog) => dialog.Buttons(buttons =>
    {
        backButtons = [buttons.Second().GetNode(out cancelButtonObject).GetLabel(out cancelLabel).GetFirstButton()];
        continueButton = buttons.MainButton().GetNode(out continueButtonObject).GetLabel(out confirmlabel)
            .GetFirstButton();
    });

    /// <summary>
    /// Shows a question. If there is neither a text nor an action for cancelling, it is a notice with
    /// one button. The arguments are text keys; an argument that isn't a text key is shown as it is.
    /// </summary>
    public virtual void Show(Action? inCancelAction, string? inCancelID, Action? inConfirmAction, string? inConfirmID,
        string? inTextID, string? inTitleID)
    {
        OnDeactivate();
        title.SetLocalisedText(inTitleID ?? "");
        text.SetLocalisedText(inTextID ?? "");
        cancelLabel.SetLocalisedText(inCancelID ?? "");
        confirmlabel.SetLocalisedText(inConfirmID ?? "");
        OnCancel = inCancelAction;
        OnConfirm = inConfirmAction;
        closesWithPage = false;
        mCanCancel = inCancelAction != null || !string.IsNullOrEmpty(inCancelID);
        cancelButtonObject.SetActive(mCanCancel);
        continueButtonObject.SetActive(inConfirmAction != null || !mCanCancel);
        Open();
    }

    public override void OnContinueButton() => CloseAndRun(OnConfirm);

    public override void OnBackButton()
    {
        if (mCanCancel) CloseAndRun(OnCancel);
    }

    /// <summary>
    /// Closes the dialog and runs the action for the chosen answer. The dialog forgets its actions
    /// before that, because the chosen action may use the same dialog for another question.
    /// </summary>
    private void CloseAndRun(Action? chosenAction)
    {
        OnCancel = OnConfirm = OnDismissed = null;
        Hide();
        chosenAction?.Invoke();
    }

    protected override void OnDeactivate()
    {
        (var onDismissed, OnDismissed) = (OnDismissed, null);
        onDismissed?.Invoke();
    }

    public override void OnUnload() => OnCancel = OnConfirm = OnDismissed = null;
}
