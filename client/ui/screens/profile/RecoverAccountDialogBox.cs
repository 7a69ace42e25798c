/// <summary>Opens a career from another machine instead of the current one.</summary>
public class RecoverAccountDialogBox : UIDialogBox
{
    public Node recoverFacebookPanel, recoverSignInWithApplePanel;
    public Button recoverFacebookButton, recoverSignInWithAppleButton;

    /// <summary>
    /// BeginRecovery sets this before each request. It must keep its value after the dialog hides,
    /// because OnRecoverError compares it with the linked account type and TryToLink reads it once
    /// the player has confirmed.
    /// </summary>
    private SecureAccountType mTryRecoverAccountType;

    private static PlayFabAccountManager AccountManager => App.instance.playfabAccountManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.RecoverAccount);
        dialog.Body(Texts.RecoverInfo);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Action(out recoverFacebookButton, Texts.EnterKey).GetNode(out recoverFacebookPanel);
        dialog.Action(out recoverSignInWithAppleButton, Texts.WithDeviceAccount)
            .GetNode(out recoverSignInWithApplePanel);
        recoverFacebookButton.Clicked.AddPermanent(OnRecoverFacebook);
        recoverSignInWithAppleButton.Clicked.AddPermanent(OnRecoverSignInWithApple);
        // Switches off the panel's parent, so that everything else in that parent disappears with
        // the button.
        recoverSignInWithApplePanel.Parent!.SetActive(AppleSigninManager.IsPlatformSupported);
    });

    public void Show()
    {
        // The buttons can still be locked from an earlier attempt, because a failed request hides
        // the dialog without unlocking them.
        SetButtonsInteractable(true);
        Open();
    }

    private void SetButtonsInteractable(bool on) =>
        recoverFacebookButton.Interactable = recoverSignInWithAppleButton.Interactable = on;

    private void OnRecoverFacebook()
    {
        BeginRecovery(SecureAccountType.FACEBOOK);
        AccountManager.RecoverFacebookAccount(OnRecoverSuccess, OnRecoverError, OnRecoverCancel);
    }

    private void OnRecoverSignInWithApple()
    {
        BeginRecovery(SecureAccountType.SIGNINWITHAPPLE);
        AccountManager.RecoverSignInWithAppleAccount(OnRecoverSuccess, OnRecoverError, OnRecoverCancel);
    }

    /// <summary>
    /// Locks both buttons, so that a second click can't start another request and replace the
    /// remembered type while the first is pending.
    /// </summary>
    private void BeginRecovery(SecureAccountType kind)
    {
        mTryRecoverAccountType = kind;
        SetButtonsInteractable(false);
    }

    private void OnRecoverSuccess(PlayerLoginResponse response)
    {
        SetButtonsInteractable(true);
        // A reply can arrive without a successful sign-in, and then counts as a failure.
        if (response.authSuccess)
            App.instance.Run(DelayLoginState(this));
        else
            OnRecoverError();
    }

    private void OnRecoverError()
    {
        Hide();
        var linkedAccountType = AccountManager.GetSecureAccountType();
        var triedAccountType = mTryRecoverAccountType;
        // The order of the cases matters: the comparison must come before the FACEBOOK case. If
        // FACEBOOK is linked and was tried, the text says that nothing was found and offers no
        // link. If FACEBOOK is linked but SIGNINWITHAPPLE was tried, the text points to the linked
        // account and offers to link the other as well.
        var (text, confirm) = linkedAccountType switch
        {
            SecureAccountType.NONE => (Texts.RecoverNothingFound, Texts.LinkThisTeam),
            _ when linkedAccountType == triedAccountType => (Texts.RecoverNothingFound, ""),
            SecureAccountType.FACEBOOK => (Texts.RecoverFoundOnFriendsAccount, Texts.LinkAsWell),
            _ => (Texts.RecoverFoundOnDeviceAccount, Texts.LinkAsWell),
        };
        GenericConfirmationDialogBox.Confirm(Texts.SignInFailedTitle, text, confirm, confirm == "" ? null : TryToLink);
    }

    /// <summary>
    /// The dialog stays open after a cancel, so its buttons have to work again.
    /// </summary>
    private void OnRecoverCancel() => SetButtonsInteractable(true);

    /// <summary>
    /// Opens the account dialog before linking, because that dialog handles the reply and refreshes
    /// its own rows.
    /// </summary>
    private void TryToLink()
    {
        if (UIManager.instance.dialogBoxManager.GetDialog<SecureAccountManagementDialogBox>() is not
            { } accountSecurityDialog)
            return;
        accountSecurityDialog.Show();
        if (mTryRecoverAccountType == SecureAccountType.FACEBOOK)
            accountSecurityDialog.LinkWithFacebook();
        else
            accountSecurityDialog.LinkWithSignInWithApple();
    }

    /// <summary>
    /// Restarts the game with the career that was just opened. Waits for
    /// a frame, so that the backend's pending replies are handled first.
    /// </summary>
    internal static IEnumerator<Wait> DelayLoginState(UIDialogBox dialog)
    {
        yield return Wait.NextFrame;
        App.instance.stateManager.GetState<BootAppState>()?.SetIsReloggingIn(true);
        // This can be either dialog that starts a recovery, as SecureAccountManagementDialogBox
        // runs this routine too.
        dialog.Hide();
        App.instance.RestartGame(false, true);
    }
}
