using Career;

/// <summary>
/// Notifications that wait to be shown on the home screen. When nothing else is open
/// there, the most important one is shown, then the next, until none is left. This class
/// only counts the waiting notifications of each type; other classes know their contents.
/// </summary>
public sealed class PopupNotificationQueue
{
    /// <summary>The types of notification, most important first.</summary>
    public enum NotificationType
    {
        InDriverHireState, DeveloperGift, FacebookReward, RaceRefund, UnfinishedRace, EventReward, DriversRemoved,
        Dilemma, OfferNewHomeScreen, News, UpdateEngineReset, UpdateStrategyReset, UpdateEngineAndStrategyReset,
        PartsMigrated, SeasonRewards, RaceResults, ChampionshipPromotion, SeriesPromotion, WornParts, OnVehicleUnlocked,
        PartBuilt, TournamentReward, GMAPublicBan, GMAT7Ban, GMAT7BanLimit, ShowEningeUpgrade, RankUp, OnPartUnlocked,
        OnEngineUnlocked, OnSponsorsUnlocked, OnTier2NotificationPrompt, JoinChampionshipInterview, ProjectFinished,
        CustomEngineUpgradeFinished, OpenAppBundle, RankUpBundle, PostRaceBundle, RWFAvailable, DailyLogin,
        ReferralReward, Count,
    }

    /// <summary>
    /// Seconds to wait for a backend reply that may add a notification. After that, the queue is shown without it.
    /// </summary>
    private const double MaxReplyWaitSeconds = 5;

    /// <summary>
    /// Seconds after a press in which no notification opens. Otherwise, a second click
    /// on the page could press a button of a notification that has just opened.
    /// </summary>
    private const double PauseAfterPressSeconds = .4;

    /// <summary>
    /// Notifications about what a new series unlocks. These are added only once,
    /// when the player joins it, so they are stored until they have been shown.
    /// </summary>
    private static readonly NotificationType[] SeriesUnlockNotifications =
    [
        NotificationType.OnPartUnlocked, NotificationType.OnEngineUnlocked, NotificationType.OnSponsorsUnlocked,
        NotificationType.RWFAvailable
    ];

    private readonly int[] mNotificationQueue = new int[(int)NotificationType.Count];
    private readonly List<object> mPendingBackendRequests = [];
    private NotificationType mShownNotificationType = NotificationType.Count;
    private double mLastBackendRequestTime, mNotificationPauseEndTime;
    private Action? mOnAllNotificationsShown;

    private static UIManager UI => UIManager.instance;

    /// <summary>
    /// Identifies the player and his series in the settings, because several teams on this machine share the settings.
    /// </summary>
    private static string PlayerAndSeriesKey =>
        $"{MultiplayerClient.instance.data.mPlayfabPlayerID}:{Game.instance.player.playerChampionshipData.currentSeriesID}";

    // ---- Waiting notifications ----

    private NotificationType mNextNotification
    {
        get
        {
            for (var type = NotificationType.InDriverHireState; type < NotificationType.Count; type++)
                if (IsNotificationInQueue(type) && !IsPostponed(type))
                    return type;
            return NotificationType.Count;
        }
    }

    /// <summary>
    /// Whether a notification waits until the player has driven a race in his new championship. A player who
    /// has just reached the second series has enough to read, and doesn't need to know about rooms yet.
    /// </summary>
    private static bool IsPostponed(NotificationType type) => type == NotificationType.RWFAvailable
        && Game.instance.player.playerChampionshipData.isNewInChampionship;

    /// <summary>Whether a notification can be shown now.</summary>
    public bool HasUnshownNotifications => mNextNotification != NotificationType.Count;
    public bool IsNotificationInQueue(NotificationType type) => mNotificationQueue[(int)type] > 0;

    public static bool CanQueueNotification(NotificationType type) =>
        !Game.instance.tutorialManager.tutorialFirstCoreLoop
        || type is NotificationType.ChampionshipPromotion or NotificationType.JoinChampionshipInterview;

    public void AddNotificationToQueue(NotificationType type)
    {
        if (!CanQueueNotification(type)) return;
        mNotificationQueue[(int)type]++;
        SaveSeriesUnlockNotifications(type);
    }

    public void RemoveNotification(NotificationType type)
    {
        if (!IsNotificationInQueue(type)) return;
        mNotificationQueue[(int)type] = 0;
        SaveSeriesUnlockNotifications(type);
    }

    private void SaveSeriesUnlockNotifications(NotificationType type)
    {
        if (!SeriesUnlockNotifications.Contains(type)) return;
        Preferences.SetText(PreferenceKeys.UnseenSeriesNews,
            string.Join(' ',
            [
                PlayerAndSeriesKey,
                .. SeriesUnlockNotifications.Where(IsNotificationInQueue).Select(waitingType => $"{waitingType}")
            ]));
        Preferences.Save();
    }

    /// <summary>Adds the notifications about a new series that had not been shown when the game was closed.</summary>
    public void LoadSeriesUnlockNotifications()
    {
        if (Preferences.GetText(PreferenceKeys.UnseenSeriesNews).Split(' ') is not
                [var key, .. var unshownNotificationTypes] || key != PlayerAndSeriesKey)
            return;
        foreach (var type in SeriesUnlockNotifications.Where(type => unshownNotificationTypes.Contains($"{type}")))
            AddNotificationToQueue(type);
    }

    /// <summary>
    /// Call before a request whose reply may add a notification. No notification is
    /// shown until the reply arrives, so that a less important one doesn't come first.
    /// </summary>
    /// <returns>An action to call when the reply has arrived or the request has failed.</returns>
    public Action PauseAndGetResumeAction()
    {
        var request = new object();
        mPendingBackendRequests.Add(request);
        mLastBackendRequestTime = Clock.RealTime;
        return () => mPendingBackendRequests.Remove(request);
    }

    // ---- Showing one notification after the other ----

    private static bool IsHomeScreenOpen => UIManager.InstanceExists && UI.isReady
        && UI.currentScreenName == nameof(UIScreenType.HomeScreen);
    private static bool CanOpenNotification => IsHomeScreenOpen
        && UI is { isChangingScreen: false, isScreenFadeActive: false } && !Game.instance.stateManager.isChangingState
        && !UI.dialogBoxManager.IsDialogOpen() && !Game.instance.tutorialManager.IsAnyTutorialShowing;

    /// <summary>
    /// Call when the home screen opens. <paramref name="onAllNotificationsShown"/>
    /// runs when all notifications have been shown, but not before the first race in a new championship.
    /// </summary>
    public void OnHomeScreenOpened(Action onAllNotificationsShown)
    {
        mOnAllNotificationsShown =
            Game.instance.player.playerChampionshipData.isNewInChampionship ? null : onAllNotificationsShown;
        // If the player didn't finish signing a new driver, he is
        // asked again as soon as he has the money and staff for it.
        if (!IsNotificationInQueue(NotificationType.InDriverHireState) && DriverReadyToSign != null)
            AddNotificationToQueue(NotificationType.InDriverHireState);
    }

    /// <summary>Call in each frame on the home screen. Shows the next notification when nothing else is open.</summary>
    public void Update()
    {
        var now = Clock.RealTime;
        if (Input.Down || Input.WasPointerReleased || Input.Back || Input.IsHeld(Key.Enter) || Input.IsHeld(Key.Space))
            mNotificationPauseEndTime = now + PauseAfterPressSeconds;
        if (now - mLastBackendRequestTime > MaxReplyWaitSeconds) mPendingBackendRequests.Clear();
        if (!CanOpenNotification) return;
        mShownNotificationType = NotificationType.Count;
        if (now >= mNotificationPauseEndTime && mPendingBackendRequests.Count == 0) ShowNextNotification();
    }

    private void ShowNextNotification()
    {
        if (DeletionRequest.hasRequestedDelete)
            DeletionRequest.ShowDeletionBlocker();
        else if (EndGameDialogBox.ShouldOpenOnHomeScreen)
            Show<EndGameDialogBox>(dialog => dialog.Show());
        // While the player waits for a race, only show the notification that it was cancelled.
        else if (Game.instance.raceQueueManager.isInQueue)
            ShowSpecificNotification(NotificationType.RaceRefund);
        else
        {
            (var onAllNotificationsShown, mOnAllNotificationsShown) = (mOnAllNotificationsShown, null);
            if (HasUnshownNotifications)
                ShowSpecificNotification(mNextNotification);
            else
                onAllNotificationsShown?.Invoke();
        }
    }

    /// <summary>Shows a waiting notification of this type, even if more important ones wait.</summary>
    public void ShowSpecificNotification(NotificationType type)
    {
        if (!IsNotificationInQueue(type)) return;
        mNotificationQueue[(int)type]--;
        SaveSeriesUnlockNotifications(type);
        mShownNotificationType = type;
        if (CanQueueNotification(type)) DoNotification(type);
    }

    /// <summary>
    /// Call when a race begins. The race closes the open notification, so this adds it to the queue again.
    /// </summary>
    public void RequeueShownNotification()
    {
        if (mShownNotificationType is not (NotificationType.Count or NotificationType.RaceRefund) && IsHomeScreenOpen
            && UI.dialogBoxManager.IsDialogOpen())
            AddNotificationToQueue(mShownNotificationType);
        mShownNotificationType = NotificationType.Count;
    }

    // ---- Showing each type of notification ----

    /// <summary>
    /// Opens the page or dialog for a notification.
    /// If it is no longer relevant, nothing opens, and the next one is shown.
    /// </summary>
    private static void DoNotification(NotificationType type)
    {
        switch (type)
        {
            case NotificationType.InDriverHireState:
                ResumeDriverSigning();
                break;
            case NotificationType.DeveloperGift:
                Show<GlobalRefundDialogBox>(dialog => dialog.Show());
                break;
            case NotificationType.FacebookReward:
                Show<FacebookDialogBox>(reward => reward.Show(FacebookDialogBox.OpenMode.ClaimReward));
                break;
            case NotificationType.RaceRefund:
                Game.instance.raceQueueManager.RemoveFromQueue(false);
                break;
            // Shows the result of the race or, if it is still running, offers to take the player back into it.
            case NotificationType.UnfinishedRace:
                PostRaceRewards.ShowPendingResult(static () => { });
                break;
            case NotificationType.EventReward:
                ShowEventReward();
                break;
            case NotificationType.DriversRemoved when RemovedDrivers.CompensationAmount > 0:
                Show<DriverCompensationDialogBox>(pay => pay.Show());
                break;
            case NotificationType.Dilemma when Game.instance.userDataManager.dilemmaManager.HasUnansweredDilemma:
                Game.instance.userDataManager.dilemmaManager.ShowDilemma();
                break;
            case NotificationType.News:
                Show<NewsDialogBox>(dialog => dialog.Show(false));
                break;
            case NotificationType.UpdateEngineReset:
                ShowMessage(Texts.EngineResetTitle, Texts.EngineResetInfo);
                break;
            case NotificationType.UpdateStrategyReset:
                ShowMessage(Texts.StrategyResetTitle, Texts.StrategyResetInfo);
                break;
            case NotificationType.UpdateEngineAndStrategyReset:
                ShowMessage(Texts.EngineAndStrategyResetTitle, Texts.EngineAndStrategyResetInfo);
                break;
            case NotificationType.PartsMigrated:
                ShowMessage(Texts.PartsMovedTitle, Texts.PartsMovedInfo);
                break;
            case NotificationType.SeasonRewards:
                Show<SeasonRewardDialogBox>(dialog => dialog.Show());
                break;
            case NotificationType.RaceResults:
                ShowRaceResults();
                break;
            case NotificationType.ChampionshipPromotion or NotificationType.SeriesPromotion:
                ShowPlayerPromotion();
                break;
            case NotificationType.WornParts when FixPartsScreen.CanRepairAnyPart:
                Open(UIScreenType.PartsDecayScreen);
                break;
            case NotificationType.OnVehicleUnlocked when CarUnlockedScreen.Waiting != null:
                Open(UIScreenType.CarUnlockedScreen);
                break;
            case NotificationType.PartBuilt:
                ShowBuiltPart();
                break;
            case NotificationType.TournamentReward:
                Show<EventEndedDialogBox>(dialog => dialog.Show(GameModes.Tournament));
                break;
            case NotificationType.GMAPublicBan:
                GmaManager.ShowNewBanPopup(GmaManager.BanType.Public);
                break;
            case NotificationType.GMAT7Ban:
                GmaManager.ShowNewBanPopup(GmaManager.BanType.T7);
                break;
            case NotificationType.GMAT7BanLimit:
                Game.instance.gmaManager.ShowT7BanLimitPopup();
                break;
            case NotificationType.ShowEningeUpgrade:
                UpgradeEngine.ShowUpgradeResultUI();
                break;
            case NotificationType.RankUp:
                Open(UIScreenType.LeagueIntroScreen);
                break;
            case NotificationType.OnPartUnlocked:
                Show<PartUnlockedDialogBox>(dialog => dialog.Show());
                break;
            case NotificationType.OnEngineUnlocked:
                Show<EngineUnlockedDialogBox>(engines => engines.Show());
                break;
            case NotificationType.OnSponsorsUnlocked:
                Show<SponsorsUnlockedDialogBox>(sponsors => sponsors.Show());
                break;
            case NotificationType.JoinChampionshipInterview:
                Game.instance.player.playerChampionshipData.ShowJoinChampionshipInterview();
                break;
            case NotificationType.ProjectFinished:
                Show<HQProjectUnlockedDialogBox>(done => done.Show());
                Game.instance.headquarters.projects.MarkProjectAsAnnounced();
                break;
            case NotificationType.CustomEngineUpgradeFinished:
                Show<CustomEngineUpgradeFinishedDialogBox>(dialog => dialog.Show());
                break;
            case NotificationType.OpenAppBundle:
                Game.instance.upsellManager.TryShowPopup(true);
                break;
            // Like all offers, this one doesn't open while steps of the tutorial are left. The shop has it all the same.
            case NotificationType.RankUpBundle when !Game.instance.tutorialManager.tutorialsActive
                && RankUpBundleDialogBox.IsBundleAvailable():
                Show<RankUpBundleDialogBox>(bundle => bundle.Show());
                break;
            case NotificationType.PostRaceBundle:
                Game.instance.upsellManager.TryShowPopup(false);
                break;
            case NotificationType.RWFAvailable:
                Show<FriendsUnlockedDialogBox>(dialog => dialog.Show());
                break;
            case NotificationType.DailyLogin when Game.instance.dailyLoginManager.isReadyToClaim:
                DailyLoginManager.TryShowRewards();
                break;
            case NotificationType.ReferralReward:
                FacebookFriendsManager.CollectReferralRewards();
                break;
        }
    }

    private static void Show<T>(Action<T> show) where T : UIDialogBox
    {
        if (UI.dialogBoxManager.GetDialog<T>() is { } dialog) show(dialog);
    }

    private static void Open(UIScreenType screen) => UI.ChangeScreenFull(screen, UIManager.ScreenTransition.Fade, 0.5f);

    private static void ShowMessage(string title, string text) =>
        Show<GenericConfirmationDialogBox>(dialog => dialog.Show(null, "", null, Texts.Confirm, text, title));

    /// <summary>
    /// A driver who has accepted the player's offer, and for whom the player still has the
    /// money and staff. The page for signing him has no other way out than to reject him.
    /// </summary>
    private static DriverInventoryItem? DriverReadyToSign => Game.instance.inventoryManager.Drivers.Find(card =>
        card.isWaitingForCarAssignment && ReplaceStaffScreen.CanSign(card));

    private static void ResumeDriverSigning()
    {
        if (DriverReadyToSign is { } driver) ReplaceStaffScreen.OpenWithDriver(driver);
    }

    /// <summary>
    /// Shows the cosmetics that the player has won with an event's points.
    /// If there are none, shows the prizes of an event that has ended.
    /// </summary>
    private static void ShowEventReward()
    {
        var newCosmetics = Game.instance.userDataManager.newCosmeticItems;
        var eventName = Localisation.Localise(Game.instance.eventManager
            .GetEventLocalData(Game.instance.userDataManager.GetLastPlayedEventID())?.eventName);
        CosmeticAward[] awards =
        [
            .. newCosmetics.Select(item =>
                CosmeticAward.Create(eventName, Enum.Parse<CosmeticType>(item.ItemType, true), item.ItemID))
        ];
        newCosmetics.Clear();
        if (awards.Length > 0)
            Show<CosmeticAwardedDialogBox>(dialog => dialog.Show(awards));
        else if (Game.instance.eventManager.HasUnclaimedPrize)
            Show<EventEndedDialogBox>(eventDialog => eventDialog.Show(GameModes.Event));
    }

    private static void ShowRaceResults()
    {
        var info = Localisation.Localise(Texts.RaceResultsInfo);
        if (UI.currentScreen is not LobbyScreen && PostRaceRewards.GetPostRaceRewards() is
            { GM: not (int)GameModes.PlayWithFriends })
            ShowResultMessage(info, () => Open(UIScreenType.PostRaceRewardsScreen), Texts.SeeResults);
        // Show the result in this dialog if the rewards page would be empty: after a race with
        // friends, or if the rewards were already paid out before the game was started. A player
        // in a room also gets this dialog, because the rewards page leads out of the room.
        else if ((PostRaceRewards.GetPostRaceRewards() ?? PostRaceRewards.PendingResult?.RewardsResult) is { } result)
            ShowResultMessage(
                $"{info}\n{FormatDriverResult(result, 0, result.D1P)}\n{FormatDriverResult(result, 1, result.D2P)}{FormatPrizes(result.RewardsDelta)}{FormatFoundMaterials(result.DC)}",
                PostRaceRewards.ProcessRewards, Texts.Ok);

        static void ShowResultMessage(string text, Action onConfirmed, string buttonText) =>
            Show<GenericConfirmationDialogBox>(dialog =>
            {
                dialog.Show(null, "", onConfirmed, buttonText, text, Texts.RaceResultsTitle);
                // Show the result again later if another message replaces it, for example because the room is closed.
                dialog.OnDismissed = () =>
                    Game.instance.popupNotificationQueue.AddNotificationToQueue(NotificationType.RaceResults);
            });

        static string FormatDriverResult(RewardsResult race, int car, int place)
        {
            var driver = Game.instance.eventManager.FindRaceDriver(race, car, out _);
            var driverResults = PostRaceRewards.GetPostRaceRewards() != null
                ? PostRaceRewards.GetPostRaceDriverData()
                : PostRaceRewards.PendingResult?.DriverResults;
            var gainedXP = driverResults?.Find(result => result.ID == driver?.itemId)?.GainedXP ?? 0;
            return
                $"{driver?.name} {GameUtility.OrdinalString(place)}{(gainedXP > 0 ? $", {Localisation.Format(Texts.XpGained, gainedXP)}" : "")}";
        }

        static string FormatPrizes(RewardsDelta award)
        {
            string[] prizes =
            [
                award.MN is > 0 and var money ? GameUtility.Cash(money, true) : "",
                award.PT is > 0 and var tokens ? $"{UIConstants.TOKEN_ICON} +{tokens}" : "",
                award.TT is > 0 and var tournamentTokens
                    ? $"{UIConstants.TOURNAMENT_TOKEN_ICON} +{tournamentTokens}"
                    : "",
                award.EC is > 0 and var stars ? $"{UIConstants.EVENT_CURRENCY_ICON} +{stars}" : "",
            ];
            var text = string.Join("  ", prizes.Where(prize => prize.Length > 0));
            return text.Length > 0 ? $"\n{Localisation.Pair(Localisation.Localise(Texts.PrizeMoney), text)}" : "";
        }

        static string FormatFoundMaterials(AwardDevelopmentCurrencyData? award)
        {
            if (award == null) return "";
            var foundItems = award.TraitDeltas.SelectMany(trait => trait.Items)
                .Append(new() { DevItem = award.DevItem, Amount = award.Amount })
                .Concat(award.Delta.Select((amount, kind) => new ShortDevItem { DevItem = kind, Amount = amount }))
                .Where(item => item is { DevItem: >= 0, Amount: > 0 });
            return
                $"\n{string.Join("  ", foundItems.GroupBy(item => item.DevItem).OrderBy(kind => kind.Key).Select(kind => $"{DevelopmentItem.DevIcon[kind.Key]} +{kind.Sum(item => item.Amount)}"))}";
        }
    }

    private static void ShowPlayerPromotion()
    {
        if (Game.instance.tutorialManager is { tutorialFirstCoreLoop: true, tutorialSandboxActive: false }) return;
        Game.instance.tweetManager.SendTweet(Game.instance.player.playerChampionshipData.wasTierPromoted
                ? SourceEnum.Source.TierPromotion
                : SourceEnum.Source.ChampionshipPromotion, null,
            () => Open(UIScreenType.ChampionshipPromotionScreen));
    }

    private static void ShowBuiltPart()
    {
        var unshownParts = Game.instance.partsManager.unannouncedParts;
        unshownParts.RemoveAll(part => !CarPartInfo.IsFinished(part));
        if (unshownParts is not [var type, ..]) return;
        TweetsAboutPlayerTeam.ShowPartTweet(SourceEnum.Source.PartFinished, type, () =>
        {
            Game.instance.partsManager.MarkFinishedPartAsSeen(type);
            PartRevealScreen.Open(type);
        });
    }
}
