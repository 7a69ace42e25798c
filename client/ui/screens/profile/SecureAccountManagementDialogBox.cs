/// <summary>
/// A row for one way to secure the career. Depending on the career's state,
/// it has the button to secure it, to change to this way, or to sign out.
/// </summary>
public class SecureAccountTypeWidget : UIElement
{
    public SecureAccountType type;
    public Label nameLabel;
    public Node typePanel, securePanel, swapPanel, logoutPanel;
    public Button secureButton, swapButton, logoutButton;

    protected override void Layout(UIBuilder ui)
    {
        // This is the widget's own node, so switching typePanel off hides the whole row.
        typePanel = ui.Node;
        ui.Row(row =>
        {
            row.Icon("lock", 24, TextColour.Soft);
            row.TextLine(out nameLabel, "", TextColour.Bone).Grow();
            row.Button(out secureButton, Texts.SecureAccount).GetNode(out securePanel);
            row.Button(out swapButton, Texts.SecureAccount).GetNode(out swapPanel);
            row.Row(signOutRow =>
            {
                signOutRow.Icon("check", 22, TextColour.Good);
                signOutRow.OutlinedButton(out logoutButton, Texts.SignOut);
            }, 8).GetNode(out logoutPanel);
        }, 12).Fill();
    }

    /// <summary>
    /// Must run before listeners are added again. Otherwise each Setup would add another set, and
    /// one click would send several requests.
    /// </summary>
    public void ClearListeners()
    {
        foreach (var button in new[] { secureButton, swapButton, logoutButton })
            button.Clicked.RemoveTemporaryListeners();
    }

    public void SetAsSelected() => Show(logoutPanel);
    public void SetAsSwappable() => Show(swapPanel);
    public void SetAsSecurable() => Show(securePanel);

    /// <summary>
    /// Shows one of the three panels and hides the other two, so a row never offers two actions at
    /// once.
    /// </summary>
    private void Show(Node panel)
    {
        foreach (var one in new[] { securePanel, swapPanel, logoutPanel }) one.SetActive(one == panel);
    }
}

/// <summary>Lets the player secure his career, so that he can still open it if he loses this machine.</summary>
public class SecureAccountManagementDialogBox : UIDialogBox
{
    public SecureAccountTypeWidget[] securePlatforms;
    public Label info;
    public Button newRecoveryKeyButton;

    private static PlayFabAccountManager AccountManager => App.instance.playfabAccountManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.SecureAccount);
        dialog.Body(out info);
        dialog.RowsWithoutGaps(rows =>
        {
            // The number of rows must match the types assigned below, since Setup decides by type
            // what each row shows and does.
            securePlatforms = rows.AddMany<SecureAccountTypeWidget>(2);
            foreach (var platform in securePlatforms) new PlacedElement(platform.Node).Height(56);
        });
        dialog.Buttons(buttons =>
        {
            newRecoveryKeyButton = buttons.Second(Texts.NewKey).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Done).GetFirstButton();
        });
        securePlatforms[0].type = SecureAccountType.FACEBOOK;
        securePlatforms[1].type = SecureAccountType.SIGNINWITHAPPLE;
        // A new key comes from the same link request that secures the career. The listener is
        // permanent because Layout adds it once, while Setup only shows or hides the button.
        newRecoveryKeyButton.Clicked.AddPermanent(LinkWithFacebook);
    });

    public void Show() => Show(AccountManager.GetSecureAccountType());

    /// <summary>
    /// Fills the rows from the given kind before opening. A later Refresh replaces this with the
    /// state that the account manager reports.
    /// </summary>
    public void Show(SecureAccountType kind)
    {
        Setup(kind);
        Open();
    }

    public void Refresh() => Setup(AccountManager.GetSecureAccountType());

    /// <param name="kind">How the career is secured now.</param>
    private void Setup(SecureAccountType kind)
    {
        info.SetLocalisedText(kind == SecureAccountType.NONE ? Texts.SecureKeyInfo : Texts.SecuredKeyInfo);
        // Offers a new key only for a career that is already secured, and only if the sign-in
        // method's token serves just for the first login.
        newRecoveryKeyButton.Node.SetActive(kind != SecureAccountType.NONE
            && SignInMethod.Current.IsTokenOnlyForFirstLogin);
        foreach (var platform in securePlatforms)
        {
            // The FACEBOOK row takes its label from the current sign-in method, so the text
            // needn't match the name of the type.
            platform.nameLabel.SetLocalisedText(platform.type == SecureAccountType.FACEBOOK
                ? SignInMethod.Current.Title
                : Texts.WithDeviceAccount);
            platform.typePanel.SetActive(platform.type == SecureAccountType.FACEBOOK
                || AppleSigninManager.IsPlatformSupported);
            platform.ClearListeners();
            // With FACEBOOK as the kind, the first row offers to sign out and the second to swap.
            // With NONE, both rows offer to secure the career.
            if (kind == platform.type)
                platform.SetAsSelected();
            else if (kind == SecureAccountType.NONE)
                platform.SetAsSecurable();
            else
                platform.SetAsSwappable();
            // Securing and swapping send the same link request. They differ only in which panel is
            // visible.
            Action onLink = platform.type == SecureAccountType.FACEBOOK ? LinkWithFacebook : LinkWithSignInWithApple;
            platform.secureButton.Clicked.Add(onLink);
            platform.swapButton.Clicked.Add(onLink);
            platform.logoutButton.Clicked.Add(platform.type == SecureAccountType.FACEBOOK
                ? OnLogoutFacebookButton
                : OnLogoutSignInWithAppleButton);
        }
    }

    /// <summary>
    /// A cancelled request needs no action, because the dialog is still open and its rows haven't
    /// changed.
    /// </summary>
    public void LinkWithFacebook() =>
        AccountManager.LinkAccountWithFacebook(OnAccountLinked, OnFacebookLinkFailed, static () => { });

    public void LinkWithSignInWithApple() =>
        AccountManager.LinkAccountWithSignInWithApple(OnAccountLinked, OnSignInWithAppleLinkFailed, static () => { });

    /// <summary>
    /// Ignores the flag and reads the state from the account manager again, so the rows are right
    /// whether or not the link was made.
    /// </summary>
    private void OnAccountLinked(bool isLinked) => Refresh();

    private void OnFacebookLinkFailed() => AskToRecover(() =>
        AccountManager.RecoverFacebookAccount(OnRecoverSuccess, OnRecoverError, static () => { }));

    private void OnSignInWithAppleLinkFailed() => AskToRecover(() =>
        AccountManager.RecoverSignInWithAppleAccount(OnRecoverSuccess, OnRecoverError, static () => { }));

    /// <summary>
    /// After a failed link, offers to load the other team instead. This dialog hides first, and the
    /// recovery request starts only if the player confirms.
    /// </summary>
    private void AskToRecover(Action onRecover)
    {
        Hide();
        GenericConfirmationDialogBox.Confirm(Texts.LinkFailedTitle, Texts.LinkFailedInfo, Texts.LoadOtherTeam,
            onRecover);
    }

    private void OnRecoverSuccess(PlayerLoginResponse response)
    {
        // A reply without a successful sign-in is treated like a failed request. On success the
        // game restarts with the other career.
        if (response.authSuccess)
            App.instance.Run(RecoverAccountDialogBox.DelayLoginState(this));
        else
            OnRecoverError();
    }

    /// <summary>
    /// Only shows a message. Unlike RecoverAccountDialogBox it doesn't offer to link, because a
    /// failed link is what led here.
    /// </summary>
    private static void OnRecoverError() =>
        GenericConfirmationDialogBox.ShowMessage(Texts.SignInFailedTitle, Texts.RecoverNothingFound, Texts.Continue);

    /// <summary>
    /// Asks the player to confirm that he wants to sign out, because this machine then forgets
    /// his career. Only the recovery key opens the career again, and he may have lost this key.
    /// </summary>
    private static void OnLogoutFacebookButton() =>
        GenericConfirmationDialogBox.Confirm(Texts.SignOut, Texts.SignOutInfo, Texts.SignOut,
            AccountManager.LogOutFacebookAccount);

    private static void OnLogoutSignInWithAppleButton() => AccountManager.LogOutSignInWithAppleAccount();

    public override void OnAndroidBackButton() => Hide();
}
