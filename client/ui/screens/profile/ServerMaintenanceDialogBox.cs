/// <summary>Says that the match server doesn't reply, or that the player can't join a race on it.</summary>
public class ServerMaintenanceDialogBox : UIDialogBox
{
    public enum ButtonMode { Quit, Reboot, OK, OK_TriggerAction }

    public enum DialogTextType { UnableToFindMatchText, UnableToLoginText, LoginQueueText }

    public Label titleLabel, descriptionLabel, secondaryDescriptionLabel, continueButtonText, errorCodeLabel;

    private ButtonMode mMode;
    private Action? mAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("warning", TextColour.Amber);
        dialog.Title(out titleLabel);
        dialog.Body(out descriptionLabel);
        dialog.Body(out secondaryDescriptionLabel);
        dialog.Content.Small(out errorCodeLabel);
        dialog.Buttons(buttons =>
            continueButton = buttons.MainButton().GetLabel(out continueButtonText).GetFirstButton());
    });

    public void SetAction(Action? inAction) => mAction = inAction;

    public void Show(ButtonMode inMode, DialogTextType inTextType)
    {
        mMode = inMode;
        var queue = inTextType == DialogTextType.LoginQueueText;
        continueButtonText.SetLocalisedText(queue
            ? Texts.LeaveQueue
            : inMode switch { ButtonMode.Quit => Texts.Quit, ButtonMode.Reboot => Texts.Restart, _ => Texts.Okay });
        secondaryDescriptionLabel.Node.SetActive(queue);
        errorCodeLabel.Node.SetActive(inTextType == DialogTextType.UnableToFindMatchText);
        titleLabel.SetLocalisedText(queue ? Texts.LoginQueueTitle : Texts.ServerUnavailableTitle);
        descriptionLabel.SetLocalisedText(queue ? Texts.LoginQueueInfo : Texts.ServerUnavailableInfo);
        Open();
    }

    public void Show(MatchMakingError inError, ButtonMode inMode)
    {
        Show(inMode, DialogTextType.UnableToFindMatchText);
        if (inError == MatchMakingError.ServerResolver_Timeout && IsOnlyMatchServerUnreachable)
            descriptionLabel.SetLocalisedText(Texts.RacePortSilent);
        else if (inError is MatchMakingError.AuthResponse_ServerMaintenanceMode
            or MatchMakingError.QueueResponse_ServerMaintenanceMode)
            descriptionLabel.SetLocalisedText(Texts.ServerIsStopping);
        else if (inError is MatchMakingError.CancelQueue_InQueueError
            or MatchMakingError.QueueResponse_InvalidGameModeSettings)
        {
            // The server has answered that the race can't take place, for example because its day is over.
            titleLabel.SetLocalisedText(Texts.RaceCancelledTitle);
            descriptionLabel.SetLocalisedText(Texts.RaceBrokenOff);
        }
        errorCodeLabel.Text = inError.ToString();
    }

    public void Show(PlayWithFriendsError inError, bool inIsJoining, ButtonMode inMode)
    {
        Show(inMode, DialogTextType.UnableToLoginText);
        titleLabel.SetLocalisedText(Texts.LobbyErrorTitle);
        descriptionLabel.SetLocalisedText(GetErrorText(inError, inIsJoining));
    }

    public static string GetErrorText(PlayWithFriendsError error, bool isJoining) => error switch
    {
        PlayWithFriendsError.Login_ServiceUnavailable => Texts.ServerIsStopping,
        <= PlayWithFriendsError.Login_LoginInProgress => isJoining ? Texts.JoinFailed : Texts.CreateFailed,
        PlayWithFriendsError.Create_Failed_ServiceFull or PlayWithFriendsError.Create_Failed_Playfab
            or PlayWithFriendsError.Create_Failed_ServerInternalError => Texts.CreateFailed,
        PlayWithFriendsError.Join_Failed_GroupNotFound => Texts.JoinNotFound,
        PlayWithFriendsError.Join_Failed_PlayfabError => Texts.JoinAccountError,
        PlayWithFriendsError.Join_Failed_GroupFull => Texts.JoinFull,
        PlayWithFriendsError.Join_Failed_GroupInRace => Texts.JoinInRace,
        PlayWithFriendsError.Join_Failed_Banned => Texts.JoinBanned,
        PlayWithFriendsError.Join_Failed_ServerInternalError => Texts.JoinServerError,
        PlayWithFriendsError.Join_Failed_Client_InvalidCode => Texts.JoinInvalidCode,
        _ => IsOnlyMatchServerUnreachable ? Texts.RacePortSilent : Texts.JoinTimedOut,
    };

    /// <summary>
    /// Whether the backend replies but the match server has never done so. In this case it doesn't help to try again.
    /// </summary>
    private static bool IsOnlyMatchServerUnreachable =>
        Services.Current.Backend is Backend.RemoteBackend { IsReachable: true }
        && MultiplayerClient.instance.managers.resolver.hasNoServerReplied;

    /// <summary>
    /// Says why the game couldn't bring the player back into his private room with friends.
    /// He hasn't entered a code this time, so the text doesn't mention a wrong code.
    /// </summary>
    public static string GetReconnectErrorText(PlayWithFriendsError error) => error switch
    {
        PlayWithFriendsError.Join_Failed_Client_InvalidCode or PlayWithFriendsError.Join_Failed_GroupNotFound =>
            Texts.RoomIsClosed,
        // The computer still drives the player's cars in another race, on the room's server or on another one.
        PlayWithFriendsError.Join_Failed_ServerInternalError when PlayWithFriends.instance.loginManager.isInMatch =>
            Texts.InRaceAlready,
        PlayWithFriendsError.Join_Failed_PlayfabError => Texts.InRaceAlready,
        _ => GetErrorText(error, true),
    };

    public void ShowQueue(int inPosition)
    {
        if (!IsActive()) Show(ButtonMode.OK, DialogTextType.LoginQueueText);
        secondaryDescriptionLabel.Text = Localisation.Format(Texts.LoginQueuePlace, inPosition);
    }

    public override void OnContinueButton()
    {
        switch (mMode)
        {
            case ButtonMode.Quit:
                App.QuitGame();
                return;
            case ButtonMode.Reboot:
                Hide();
                App.instance.RestartGame(false, false);
                return;
            case ButtonMode.OK:
                Hide();
                CancelRaceAndGoHome();
                return;
            default:
                var action = mAction;
                mAction = null;
                Hide();
                action?.Invoke();
                return;
        }
    }

    /// <summary>Cancels the race: the player gets his entry fee back, and returns to the home screen.</summary>
    public static void CancelRaceAndGoHome()
    {
        MultiplayerClient.instance.ResetData();
        Game.instance.raceQueueManager.QueueRefundNotification(Texts.RaceFeeReturned);
        Game.instance.stateManager.SetState(EGameState.Frontend);
    }
}
