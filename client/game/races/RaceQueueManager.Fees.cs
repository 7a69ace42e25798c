using Career;

// This file pays the entry fees of races, and refunds them if there is no race.
public sealed partial class RaceQueueManager : IGroupLeaveActionHandler
{
    private Action? mOnRaceFeePaidAction, mOnLobbyLeft;

    /// <summary>The reason that is shown to the player with his next refund.</summary>
    private string mRefundReason = Texts.RaceFeeReturned;

    /// <summary>The fee for the race that the team entered last; null once it was refunded.</summary>
    public PaidFee? paidFee { get; set; }

    // ---- Paying ----

    public void PayForRace(GameModes gameMode, Action? onPaid)
    {
        // Members of a lobby can only race against each other, so the player has to leave it first.
        if (PlayWithFriends.IsPlayerInLobby())
        {
            mOnLobbyLeft = () => PayForRace(gameMode, onPaid);
            PlayWithFriends.instance.lobbyManager.AskToConfirmLeaving(this);
            return;
        }
        // Check that the player's own drivers have contracts, even if the game enters
        // the race by itself. Events that lend a team don't need the player's drivers.
        var usesEventTeam = gameMode == GameModes.Event && Game.instance.eventManager.GetEventChampionshipData() is
            { hasTeamSelect: true };
        if (!usesEventTeam && !UIHomeScreenRaceButton.IsTeamReady()) return;
        PostRaceRewards.ShowPendingResult(() =>
        {
            mOnRaceFeePaidAction = onPaid;
            BackendClient.Send(server => server.Championship_PayForRace(new() { GameMode = (int)gameMode }),
                OnPayForRaceCallback, blocksInput: true, priority: PlayFabUtils.Priority.High);
            // Load the event schedule again, because another event may
            // have begun meanwhile. The pages then show the new event.
            if (gameMode == GameModes.Event) Game.instance.eventManager.TryUpdateData(true);
            if (gameMode == GameModes.Exhibition)
                Game.instance.userDataManager.exhibitionData.Index = Game.instance.titleDataManager.GetDailyIndex();
        });
    }

    public void OnGroupLeaveComplete() => mOnLobbyLeft?.Invoke();

    /// <summary>
    /// Offers to take the player back into a running match, in which the computer drives for him
    /// at the moment. If he accepts, the game restarts, finds the match at the login, and enters it.
    /// </summary>
    public static void OfferReturnToMatch() =>
        GenericConfirmationDialogBox.Confirm(Texts.RaceStillOnTitle, Texts.MatchStillOn, Texts.BackToRace,
            () => App.instance.RestartGame(false, true));

    /// <summary>
    /// Whether the player is in a room with friends, or on his way into one, so that he
    /// can't wait for the race for which he has just paid. This happens if he follows a
    /// link to the room while the game waits for the backend to confirm the payment.
    /// </summary>
    private static bool IsInOrEnteringLobby => Game.instance.stateManager is not
            { currentState: FrontendState, isChangingState: false }
        || PlayWithFriends.IsPlayerInLobby() || (PlayWithFriends.instance.loginManager is var loginManager
            && (loginManager.IsCreatingGroup() || loginManager.IsJoiningGroup()));

    private void OnPayForRaceCallback(PayForRaceResult result)
    {
        ApplyPayment(result);
        if (result.UsingBannedStrats)
        {
            // The strategy was banned after the game had loaded the bans, so load them again.
            Game.instance.gmaManager.FetchData(GmaManager.FetchType.TitleData);
            GmaManager.ShowBannedStratEquippedPopup();
            return;
        }
        if (result.IsInMatch)
        {
            OfferReturnToMatch();
            return;
        }
        if (result.RaceStillOn > 0)
        {
            GenericConfirmationDialogBox.ExplainUnavailableAction(Texts.RaceStillOnTitle,
                Localisation.Format(Texts.RaceStillOn, result.RaceStillOn), Texts.Ok);
            return;
        }
        var paid = mOnRaceFeePaidAction;
        mOnRaceFeePaidAction = null;
        if (IsInOrEnteringLobby)
        {
            QueueRefundNotification(Texts.RaceFeeReturned);
            return;
        }
        // If the reply arrives after the last race of a tournament's day or of an
        // event has begun, refund the fee. Otherwise, the player would wait in vain.
        if (result.Fee is { } fee && GetSecondsUntilEntryOpens(fee.Mode) == null)
        {
            GetRaceRefund();
            GenericConfirmationDialogBox.ShowMessage(Texts.NotPossibleNowTitle, Texts.NotPossibleNow, Texts.Ok,
                UIManager.instance.RefreshCurrentPage);
            return;
        }
        paid?.Invoke();
        if (result.HadRefund)
            GenericConfirmationDialogBox.ShowMessage(Texts.RaceCancelledTitle, Texts.EarlierFeeReturned, Texts.Ok,
                GetRaceRefund);
    }

    private static void ApplyPayment(PayForRaceResult result)
    {
        Game.instance.raceQueueManager.paidFee = result.Fee;
        Game.instance.financeManager.ParsePlayerRewardResult(result);
        if (result.ExhibitionIndex != null) Game.instance.userDataManager.exhibitionData = result.ExhibitionIndex;
    }

    // ---- Refunds ----

    /// <summary>Tells the player why there is no race, and refunds his fee as soon as he has read it.</summary>
    private void ExplainRefund()
    {
        // Don't mention a refund when a free race is cancelled, because the player has paid no fee.
        var wasFreeRace = paidFee?.IsFree() == true;
        if (wasFreeRace && mRefundReason is Texts.EarlierFeeReturned or Texts.RaceLost)
            mRefundReason = Texts.RaceBrokenOff;
        if ((wasFreeRace && mRefundReason == Texts.RaceFeeReturned)
            || UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>() is not { } dialog)
            GetRaceRefund();
        else
        {
            var reason = mRefundReason;
            dialog.Show(null, "", GetRaceRefund, Texts.Ok, reason, Texts.RaceCancelledTitle);
            dialog.OnDismissed = () =>
            {
                // If the player has entered another race, the backend has already refunded the
                // earlier fee, and this notification would take him out of the new race.
                if (!isInQueue) QueueRefundNotification(reason);
            };
        }
        mRefundReason = Texts.RaceFeeReturned;
    }

    public void GetRaceRefund()
    {
        if (isInQueue) return;
        mOnRaceFeePaidAction = null;
        BackendClient.Send(server => server.Championship_RefundRaceFees(), OnGetRaceRefundCallback, blocksInput: true);
    }

    private void OnGetRaceRefundCallback(PayForRaceResult result)
    {
        ApplyPayment(result);
        (var onPaid, mOnRaceFeePaidAction) = (mOnRaceFeePaidAction, null);
        onPaid?.Invoke();
    }

    /// <summary>
    /// Call when the player returns to the menus without having finished his race. On the home screen, he is then told
    /// what has happened to the race: it was cancelled, it has a result, or the computer is driving his cars.
    /// </summary>
    /// <param name="reason">What the player is told if the race was cancelled.</param>
    public void CheckForRaceRefund(string reason) => BackendClient.Send(
        server => server.Championship_HasRaceFeesToRefund(), hasFeeToRefund =>
        {
            if (hasFeeToRefund)
                QueueRefundNotification(reason);
            // A room with friends shows the result itself, and takes the player back into a running race.
            else if (!PlayWithFriends.IsPlayerInLobby())
                Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType
                    .UnfinishedRace);
        });

    /// <summary>
    /// Tells the player why there is no race, and refunds his fee, as soon as he is on the home screen.
    /// </summary>
    public void QueueRefundNotification(string reason)
    {
        mRefundReason = reason;
        Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.RaceRefund);
    }
}
