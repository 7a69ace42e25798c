using Career;

/// <summary>
/// Keeps a link to a friend's room until the player can follow it. The game gets such a link when
/// it is started with one, even if it is already open, or when a friend sends an invitation.
/// </summary>
public sealed class DeeplinkListener : Component
{
    public const string LinkPrefix = "undercut://race?";
    private const string RoomCodeKey = "joinGroup", VersionKey = "gameVersion", SenderKey = "from";

    private string mSavedDeeplink = "";
    private bool mHasShownWaitMessage;

    public static DeeplinkListener? instance => Services.HasCurrent ? Services.Current.Deeplinks : null;

    protected override void OnCreate()
    {
        Services.Current.Deeplinks = this;
        UIManager.OnScreenChange += OnScreenChange;
        if (World.Current.Options.SaveDataFolder is { } profile) Run(FollowLinksFromOtherStarts(profile));
    }

    private IEnumerator<Wait> FollowLinksFromOtherStarts(string profile)
    {
        while (true)
        {
            yield return Wait.Seconds(.5f);
            if (!LinkHandover.IsLinkWaiting(profile)) continue;
            // If a game on a server is open, too, it takes the link, because the friend's room is there.
            if (Services.Current.Backend is Backend.EmbeddedBackend) yield return Wait.Seconds(1);
            // Don't take a link while the game is closing, because it can't be followed here any more.
            if (!World.Current.Quitting && LinkHandover.Take(profile) is { } link) OnDeeplink(link);
        }
    }

    protected override void OnRemove()
    {
        if (Services.Current.Deeplinks == this) Services.Current.Deeplinks = null;
    }

    public static bool IsLink(string text) => text.StartsWith(LinkPrefix, StringComparison.Ordinal);

    /// <summary>
    /// Finds the room's code in a text that contains a link. If there is no link, the text itself is the code.
    /// </summary>
    public static string ExtractRoomCode(string text) =>
        text.IndexOf(LinkPrefix, StringComparison.Ordinal) is >= 0 and var linkIndex
            ? Read(text[linkIndex..]).GetValueOrDefault(RoomCodeKey, "")
            : text.Trim();

    private static Dictionary<string, string> Read(string link)
    {
        var values = new Dictionary<string, string>();
        foreach (var part in link[LinkPrefix.Length..].Split('&'))
            if (part.Split('=') is [var key, var value])
                values[key] = Uri.UnescapeDataString(value);
        return values;
    }

    public void OnDeeplink(string deeplink)
    {
        if (!IsLink(deeplink)) return;
        mSavedDeeplink = deeplink;
        mHasShownWaitMessage = false;
        if (ValidState())
            ProcessDeeplink();
        else
            ShowWaitMessage();
    }

    public void SaveInvitationAsDeeplink(PWFInviteData invitation) =>
        OnDeeplink(ShareWrapper.CreateLobbyLink(LinkPrefix, invitation.GroupUniqueCode, invitation.GameVersion));

    private void OnScreenChange()
    {
        if (mSavedDeeplink.Length == 0) return;
        if (ValidState())
            Run(ProcessInNextFrame());
        else
            ShowWaitMessage();

        IEnumerator<Wait> ProcessInNextFrame()
        {
            yield return Wait.NextFrame;
            if (mSavedDeeplink.Length > 0 && ValidState()) ProcessDeeplink();
        }
    }

    private static bool IsInFrontend => Game.IsActive() && Game.instance.stateManager?.currentState is FrontendState;

    private static bool AreRacesWithFriendsUnlocked => Game.instance.tutorialManager is { tutorialFirstCoreLoop: false }
        && Game.instance.player?.playerChampionshipData?.currentSeriesID >= RaceAvailability.RacesWithFriendsUnlockTier;

    /// <summary>
    /// Whether the player can follow a link now. He can't while he is waiting for a race, because he drives that race
    /// first.
    /// </summary>
    public static bool ValidState() =>
        IsInFrontend && AreRacesWithFriendsUnlocked && !Game.instance.raceQueueManager.isInQueue;

    /// <summary>
    /// Tells the player that he can't follow the link yet: he is still in the first tier, or he waits for a
    /// race. If he is still in the first tier, also tells the backend which friend has sent him the link.
    /// </summary>
    private void ShowWaitMessage()
    {
        if (mHasShownWaitMessage || !IsInFrontend) return;
        mHasShownWaitMessage = true;
        if (!AreRacesWithFriendsUnlocked && Read(mSavedDeeplink).GetValueOrDefault(SenderKey) is { Length: > 0 } sender)
            FacebookFriendsManager.ReportReferrer(sender);
        Run(ShowMessage());

        // Waits until the home screen has shown the daily rewards and all other messages. A player who
        // waits for a race sees the message on any page, because he may not go home before the race.
        static IEnumerator<Wait> ShowMessage()
        {
            yield return Wait.Until(() => UIManager.InstanceExists
                && UIManager.instance is
                {
                    isChangingScreen: false, isScreenFadeActive: false, dialogBoxManager: { } dialogManager
                } ui
                && (ui.currentScreen is HomeScreen || (IsInFrontend && Game.instance.raceQueueManager.isInQueue))
                && !dialogManager.IsDialogOpen());
            if (!ValidState())
                GenericConfirmationDialogBox.ShowMessage(Texts.LinkWaitsTitle,
                    AreRacesWithFriendsUnlocked ? Texts.LinkWaitsForRace : Texts.LinkWaits, Texts.Continue);
        }
    }

    public void ProcessDeeplink()
    {
        var linkValues = Read(mSavedDeeplink);
        mSavedDeeplink = "";
        // Only the room's code is needed. If the player types a link into a terminal without quotes,
        // the terminal cuts off everything from the first "&" on. The code comes before that.
        if (linkValues.GetValueOrDefault(RoomCodeKey) is { Length: > 0 } code)
            JoinGroup(code, linkValues.GetValueOrDefault(VersionKey, PlayFabUtils.GetClientFullVersion()));
    }

    public static void JoinGroup(string roomCode, string gameVersion)
    {
        var own = PlayFabUtils.GetClientFullVersion();
        if (gameVersion != own)
        {
            Debug.Log(
                $"[DeepLinkListener] Join Group Failed - Game Version Not Valid - Game Version: {own} - Invitation Version: {gameVersion}");
            GenericConfirmationDialogBox.ShowMessage(Texts.JoinFailedTitle,
                Localisation.Format(Texts.LinkFromOtherVersion, gameVersion, own), Texts.Continue);
        }
        else if (!PlayWithFriends_CodeResolver.IsUniqueCodeValid(roomCode))
        {
            Debug.Log("[DeepLinkListener] Join Group Failed - Unique Code Valid - False - Game Version Valid - True");
            GenericConfirmationDialogBox.ShowMessage(Texts.JoinFailedTitle, Texts.JoinInvalidCode, Texts.Continue);
        }
        else
        {
            Debug.Log($"[DeepLinkListener] Joining Group - Game Version - {gameVersion}");
            // Closes any message that is open on the home screen, and puts it back into the queue, so that the player
            // sees it later.
            Game.instance.popupNotificationQueue.RequeueShownNotification();
            // First requests the result of the player's last race. He may not have seen it, because he lost
            // the connection, and the result of the race that he now drives with friends would replace it.
            PostRaceRewards.TryAndProcessRaceResults();
            var reconnect = MultiplayerClient.instance.reconnect;
            reconnect.SetupGroupReconnectData(roomCode, gameVersion);
            reconnect.TryTriggerGroupReconnect();
        }
    }
}

public sealed partial class Services
{
    public DeeplinkListener? Deeplinks { get; set; }
}
