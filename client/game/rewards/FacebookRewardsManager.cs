using Career;

/// <summary>
/// Makes the player visible to the players he races with, or invisible again.
/// Collects the reward when he becomes visible for the first time.
/// </summary>
public sealed class FacebookRewardsManager
{
    private static UserDataManager UserData => Game.instance.userDataManager;
    private static FacebookDialogBox? Dialog => UIManager.InstanceExists
        ? UIManager.instance.dialogBoxManager.GetDialog<FacebookDialogBox>()
        : null;

    public bool canLink => !UserDataManager.UsesFacebookPicture();

    /// <summary>
    /// Call at the start of the game. If other players can already see the player's profile, but
    /// he hasn't collected the reward for this yet, the game offers him the reward.
    /// </summary>
    public void Start()
    {
        if (!canLink && !UserData.hasPreviouslyLinkedFacebook && GetReward() != null
            && !Queue.IsNotificationInQueue(PopupNotificationQueue.NotificationType.FacebookReward))
            Queue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.FacebookReward);
    }

    private static PopupNotificationQueue Queue => Game.instance.popupNotificationQueue;

    /// <summary>
    /// The reward for letting other players see the player's profile; null if the configuration contains none.
    /// </summary>
    public static GlobalPlayerReward? GetReward() => Game.instance.retentionRewards.rewardsData?.facebookRewards
        .Find(entry => entry.type == RetentionRewardType.FacebookAccountLink)?.rewards.FirstOrDefault();

    /// <summary>
    /// Opens the page with the player's friends. If the player isn't visible to others
    /// yet, he is first asked to become visible, because friends see each other.
    /// </summary>
    public void OpenFriendsPage(Action show, Action onCancelled)
    {
        if (!canLink)
            show();
        else
            Dialog?.Show(FacebookDialogBox.OpenMode.LinkAccount, () => (canLink ? onCancelled : show)());
    }

    public void ToggleFacebookLoginState()
    {
        PlayFabUtils.FlushQueuedRequests();
        Dialog?.Show(FacebookDialogBox.OpenMode.DisplayProgress);
        if (canLink)
            LoginToFacebook();
        else
            Send(false, Dialog is { } dialog ? dialog.HideAndRunCloseAction : null);
    }

    private void LoginToFacebook() => Send(true, () =>
    {
        if (UserData.hasPreviouslyLinkedFacebook || GetReward() == null)
            Dialog?.HideAndRunCloseAction();
        else
            Dialog?.Show(FacebookDialogBox.OpenMode.ClaimReward);
    });

    private void Send(bool isVisibleToOthers, Action? then) => PlayFabUtils.SendRequest(
        new LinkProfileRequest(isVisibleToOthers,
            isVisibleToOthers && UserData.displayFacebookProfilePicture ? OsUserPictureReader.Read() : null), _ =>
        {
            UserData.isProfileShownToOthers = isVisibleToOthers;
            if (isVisibleToOthers)
                Game.instance.player.FetchProfileImage();
            else
                Game.instance.player.OnFacebookDisconnected();
            then?.Invoke();
        }, error =>
        {
            PlayFabUtils.LogPlayFabError(error);
            Dialog?.Show(FacebookDialogBox.OpenMode.LinkAccount);
        });

    /// <param name="onDone">Gets the reward; null if it couldn't be collected.</param>
    public void ClaimRewardPlayFab(Action<Payout?> onDone) => BackendClient.Send(
        server => server.Retention_ClaimFacebookLinkReward(), reply =>
        {
            if (reply.claimed) UserData.hasPreviouslyLinkedFacebook = true;
            onDone(reply.claimed
                ? Payout.Apply(reply.rewards, TallyhornManager.VCEarningEvent.FacebookLinkRewards)
                : null);
        }, () => onDone(null), blocksInput: true);
}
