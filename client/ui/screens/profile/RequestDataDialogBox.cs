using System.Net.Mail;

/// <summary>Asks for an e-mail address to which the answer is sent.</summary>
public class RequestDataDialogBox : UIDialogBox
{
    public Label title, text, cancelLabel, confirmlabel;
    public Node cancelButtonObject, continueButtonObject;
    public TextInput emailInputField;
    public Action? OnCancel, OnConfirm;
    private bool mCanCancel;
    private string mEmail = "";

    public string emailAddress => mEmail;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        dialog.Content.Input(out emailInputField, "name@example.com");
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second().As(out cancelButtonObject).Label(out cancelLabel).Button()];
            continueButton = buttons.Main().As(out continueButtonObject).Label(out confirmlabel).Button();
        });
        emailInputField.Changed.Wire(OnEmailChanged);
    });

    public void Show(Action? inCancelAction, string inCancelID, Action? inConfirmAction, string inConfirmID, string inTextID, string inTitleID)
    {
        emailInputField.Text = "";
        OnEmailChanged("");
        title.Say(inTitleID);
        text.Say(inTextID);
        cancelLabel.Say(inCancelID);
        confirmlabel.Say(inConfirmID);
        (OnCancel, OnConfirm) = (inCancelAction, inConfirmAction);
        mCanCancel = inCancelAction != null || inCancelID.Length > 0;
        cancelButtonObject.SetActive(mCanCancel);
        continueButtonObject.SetActive(inConfirmAction != null || !mCanCancel);
        Open();
        Input.Focus = emailInputField;
    }

    private void OnEmailChanged(string email)
    {
        mEmail = email;
        continueButtonInteractable = IsEmailValid(email);
    }

    public static bool IsEmailValid(string address) => MailAddress.TryCreate(address, out _);

    public override void OnContinueButton() => Answer(OnConfirm);

    public override void OnBackButton()
    {
        if (mCanCancel) Answer(OnCancel);
    }

    private void Answer(Action? answer)
    {
        OnCancel = OnConfirm = null;
        Hide();
        answer?.Invoke();
    }
}
