using Career;

/// <summary>
/// Notifications that wait to be shown on the home screen. When nothing else is open there, the most important one is shown, then the
/// next, until none is left. This class only counts how many of each type wait; what they say is known to the classes that add them.
/// </summary>
public sealed class PopupNotificationQueue
{
    /// <summary>The types of notification, most important first.</summary>
    public enum NotificationType
    {
        InDriverHireState, DeveloperGift, FacebookReward, RaceRefund, EventReward, DriversRemoved, Dilemma, OfferNewHomeScreen, News,
        UpdateEngineReset, UpdateStrategyReset, UpdateEngineAndStrategyReset, PartsMigrated, SeasonRewards, RaceResults, ChampionshipPromotion,
        SeriesPromotion, WornParts, OnVehicleUnlocked, PartBuilt, TournamentReward, GMAPublicBan, GMAT7Ban, GMAT7BanLimit, ShowEningeUpgrade,
        RankUp, OnPartUnlocked, OnEngineUnlocked, OnSponsorsUnlocked, OnTier2NotificationPrompt, JoinChampionshipInterview, ProjectFinished,
        CustomEngineUpgradeFinished, OpenAppBundle, RankUpBundle, PostRaceBundle, RWFAvailable, DailyLogin, FriendBrought, Count,
    }

    /// <summary>Seconds to wait for a backend reply that may add a notification. After that, the others are shown.</summary>
    private const double LongestWait = 5;

    /// <summary>
    /// Seconds after a press in which no notification opens. Otherwise, a second click
    /// on the page could press a button of a notification that has just opened.
    /// </summary>
    private const double Calm = .4;

    /// <summary>
    /// Notifications about what a new series unlocks. These are added only once,
    /// when the player joins it, so they are stored until they have been shown.
    /// </summary>
    private static readonly NotificationType[] SeriesNews =
        [NotificationType.OnPartUnlocked, NotificationType.OnEngineUnlocked, NotificationType.OnSponsorsUnlocked, NotificationType.RWFAvailable];

    private readonly int[] mNotificationQueue = new int[(int)NotificationType.Count];
    private readonly List<object> mQuestions = [];
    private NotificationType mShownType = NotificationType.Count;
    private double mAskedAt, mCalmFrom;
    private Action? mWhenQuiet;

    private static UIManager UI => UIManager.instance;

    /// <summary>Identifies the player and his series: another team on this machine has notifications of its own.</summary>
    private static string SeriesKey => $"{MultiplayerClient.instance.data.mPlayfabPlayerID}:{Game.instance.player.playerChampionshipData.currentSeriesID}";

    // ---- Waiting notifications ----

    private NotificationType mNextNotification => Array.FindIndex(mNotificationQueue, static count => count > 0) is >= 0 and var next ? (NotificationType)next : NotificationType.Count;

    public bool HasUnshownNotifications => mNextNotification != NotificationType.Count;
    public bool IsNotificationInQueue(NotificationType type) => mNotificationQueue[(int)type] > 0;

    public static bool CanQueueNotification(NotificationType type) => !Game.instance.tutorialManager.tutorialFirstCoreLoop
        || type is NotificationType.ChampionshipPromotion or NotificationType.JoinChampionshipInterview;

    public void AddNotificationToQueue(NotificationType type)
    {
        if (!CanQueueNotification(type)) return;
        mNotificationQueue[(int)type]++;
        KeepSeriesNews(type);
    }

    public void RemoveNotification(NotificationType type) => mNotificationQueue[(int)type] = 0;

    private void KeepSeriesNews(NotificationType type)
    {
        if (!SeriesNews.Contains(type)) return;
        Preferences.SetText(PreferenceKeys.UntoldSeriesNews, string.Join(' ', [SeriesKey, .. SeriesNews.Where(IsNotificationInQueue).Select(news => $"{news}")]));
        Preferences.Save();
    }

    /// <summary>Adds the notifications about a new series that had not been shown when the game was closed.</summary>
    public void RecallSeriesNews()
    {
        if (Preferences.GetText(PreferenceKeys.UntoldSeriesNews).Split(' ') is not [var key, .. var untold] || key != SeriesKey) return;
        foreach (var type in SeriesNews.Where(type => untold.Contains($"{type}"))) AddNotificationToQueue(type);
    }

    /// <summary>
    /// Call before a request whose reply may add a notification. No notification is
    /// shown until the reply arrives, so that a less important one doesn't come first.
    /// </summary>
    /// <returns>An action to call when the reply has arrived or the request has failed.</returns>
    public Action Expect()
    {
        var question = new object();
        mQuestions.Add(question);
        mAskedAt = Clock.RealTime;
        return () => mQuestions.Remove(question);
    }

    // ---- Showing one notification after the other ----

    private static bool IsHome => UIManager.InstanceExists && UI.isReady && UI.currentScreenName == nameof(UIScreenType.HomeScreen);
    private static bool IsHomeFree => IsHome && UI is { isChangingScreen: false, isScreenFadeActive: false } && !Game.instance.stateManager.isChangingState
        && !UI.dialogBoxManager.IsDialogOpen() && !Game.instance.tutorialManager.IsAnyTutorialShowing;

    /// <summary>Call when the home screen opens. <paramref name="whenQuiet"/> runs when all notifications have been shown.</summary>
    public void ComeHome(Action whenQuiet)
    {
        mWhenQuiet = whenQuiet;
        // If the player didn't finish signing a new driver, he is asked again as soon as he has the money and staff for it.
        if (!IsNotificationInQueue(NotificationType.InDriverHireState) && WaitingDriver is { } driver && ReplaceStaffScreen.CanSign(driver)) AddNotificationToQueue(NotificationType.InDriverHireState);
    }

    /// <summary>Call in each frame on the home screen. Shows the next notification when nothing else is open.</summary>
    public void Update()
    {
        var now = Clock.RealTime;
        if (Input.Down || Input.Released || Input.Back || Input.Held(Key.Enter) || Input.Held(Key.Space)) mCalmFrom = now + Calm;
        if (now - mAskedAt > LongestWait) mQuestions.Clear();
        if (!IsHomeFree) return;
        mShownType = NotificationType.Count;
        if (now >= mCalmFrom && mQuestions.Count == 0) ShowNextNotification();
    }

    private void ShowNextNotification()
    {
        if (DeletionRequest.hasRequestedDelete) DeletionRequest.ShowDeletionBlocker();
        else if (EndGameDialogBox.IsDue) Show<EndGameDialogBox>(top => top.Show());
        // While the player waits for a race, only show the notification that it was cancelled.
        else if (Game.instance.raceQueueManager.isInQueue) ShowSpecificNotification(NotificationType.RaceRefund);
        else
        {
            (var whenQuiet, mWhenQuiet) = (mWhenQuiet, null);
            if (HasUnshownNotifications) ShowSpecificNotification(mNextNotification);
            else whenQuiet?.Invoke();
        }
    }

    /// <summary>Shows a waiting notification of this type, even if more important ones wait.</summary>
    public void ShowSpecificNotification(NotificationType type)
    {
        if (!IsNotificationInQueue(type)) return;
        mNotificationQueue[(int)type]--;
        KeepSeriesNews(type);
        mShownType = type;
        if (CanQueueNotification(type)) DoNotification(type);
    }

    /// <summary>Call when a race begins. The race closes the open notification, so this adds it to the queue again.</summary>
    public void TakeBack()
    {
        if (mShownType is not (NotificationType.Count or NotificationType.RaceRefund) && IsHome && UI.dialogBoxManager.IsDialogOpen()) AddNotificationToQueue(mShownType);
        mShownType = NotificationType.Count;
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
            case NotificationType.InDriverHireState: ResumeSigning(); break;
            case NotificationType.DeveloperGift: Show<GlobalRefundDialogBox>(gift => gift.Show()); break;
            case NotificationType.FacebookReward: Show<FacebookDialogBox>(reward => reward.Show(FacebookDialogBox.OpenMode.ClaimReward)); break;
            case NotificationType.RaceRefund: Game.instance.raceQueueManager.RemoveFromQueue(false); break;
            case NotificationType.EventReward: ShowEventReward(); break;
            case NotificationType.DriversRemoved when RemovedDrivers.CompensationAmount > 0: Show<DriverCompensationDialogBox>(pay => pay.Show()); break;
            case NotificationType.Dilemma: Game.instance.userDataManager.dilemmaManager.ShowDilemma(); break;
            case NotificationType.News: Show<NewsDialogBox>(news => news.Show(false)); break;
            case NotificationType.UpdateEngineReset: ShowNotice(Texts.EngineResetTitle, Texts.EngineResetInfo); break;
            case NotificationType.UpdateStrategyReset: ShowNotice(Texts.StrategyResetTitle, Texts.StrategyResetInfo); break;
            case NotificationType.UpdateEngineAndStrategyReset: ShowNotice(Texts.EngineAndStrategyResetTitle, Texts.EngineAndStrategyResetInfo); break;
            case NotificationType.PartsMigrated: ShowNotice(Texts.PartsMovedTitle, Texts.PartsMovedInfo); break;
            case NotificationType.SeasonRewards: Show<SeasonRewardDialogBox>(season => season.Show()); break;
            case NotificationType.RaceResults: ShowRaceResults(); break;
            case NotificationType.ChampionshipPromotion or NotificationType.SeriesPromotion: ShowPromotion(); break;
            case NotificationType.WornParts when FixPartsScreen.IsWorthIt: Open(UIScreenType.PartsDecayScreen); break;
            case NotificationType.OnVehicleUnlocked when CarUnlockedScreen.Waiting != null: Open(UIScreenType.CarUnlockedScreen); break;
            case NotificationType.PartBuilt: ShowBuiltPart(); break;
            case NotificationType.TournamentReward: Show<EventEndedDialogBox>(ended => ended.Show(GameModes.Tournament)); break;
            case NotificationType.GMAPublicBan: GmaManager.ShowNewBanPopup(GmaManager.BanType.Public); break;
            case NotificationType.GMAT7Ban: GmaManager.ShowNewBanPopup(GmaManager.BanType.T7); break;
            case NotificationType.GMAT7BanLimit: Game.instance.gmaManager.ShowT7BanLimitPopup(); break;
            case NotificationType.ShowEningeUpgrade: UpgradeEngine.ShowUpgradeResultUI(); break;
            case NotificationType.RankUp: Open(UIScreenType.LeagueIntroScreen); break;
            case NotificationType.OnPartUnlocked: Show<PartUnlockedDialogBox>(department => department.Show()); break;
            case NotificationType.OnEngineUnlocked: Show<EngineUnlockedDialogBox>(engines => engines.Show()); break;
            case NotificationType.OnSponsorsUnlocked: Show<SponsorsUnlockedDialogBox>(sponsors => sponsors.Show()); break;
            case NotificationType.JoinChampionshipInterview: Game.instance.player.playerChampionshipData.ShowJoinChampionshipInterview(); break;
            case NotificationType.ProjectFinished:
                Show<HQProjectUnlockedDialogBox>(done => done.Show());
                Game.instance.headquarters.projects.NoteTold();
                break;
            case NotificationType.CustomEngineUpgradeFinished: Show<CustomEngineUpgradeFinishedDialogBox>(built => built.Show()); break;
            case NotificationType.OpenAppBundle: Game.instance.upsellManager.TryShowPopup(true); break;
            case NotificationType.RankUpBundle when RankUpBundleDialogBox.IsBundleAvailable(): Show<RankUpBundleDialogBox>(bundle => bundle.Show()); break;
            case NotificationType.PostRaceBundle: Game.instance.upsellManager.TryShowPopup(false); break;
            case NotificationType.RWFAvailable: Show<FriendsUnlockedDialogBox>(friends => friends.Show()); break;
            case NotificationType.DailyLogin when Game.instance.dailyLoginManager.isReadyToClaim: DailyLoginManager.ShowRewards(); break;
            case NotificationType.FriendBrought: FacebookFriendsManager.CollectPay(); break;
        }
    }

    private static void Show<T>(Action<T> show) where T : UIDialogBox
    {
        if (UI.dialogBoxManager.GetDialog<T>() is { } dialog) show(dialog);
    }

    private static void Open(UIScreenType screen) => UI.ChangeScreenFull(screen, UIManager.ScreenTransition.Fade, 0.5f);

    private static void ShowNotice(string title, string text) => Show<GenericConfirmationDialogBox>(notice => notice.Show(null, "", null, Texts.Confirm, text, title));

    private static DriverInventoryItem? WaitingDriver => Game.instance.inventoryManager.Drivers.Find(card => card.waitsForCar);

    private static void ResumeSigning()
    {
        if (WaitingDriver is { } driver) ReplaceStaffScreen.OpenWithDriver(driver);
    }

    /// <summary>
    /// Shows the cosmetics that the player has won with an event's points.
    /// If there are none, shows the prizes of an event that has ended.
    /// </summary>
    private static void ShowEventReward()
    {
        var won = Game.instance.userDataManager.newCosmeticItems;
        var held = Localisation.Localise(Game.instance.eventManager.GetEventLocalData(Game.instance.userDataManager.GetLastPlayedEventID())?.eventName);
        CosmeticAward[] awards = [.. won.Select(item => CosmeticAward.Of(held, Enum.Parse<CosmeticType>(item.ItemType, true), item.ItemID))];
        won.Clear();
        if (awards.Length > 0) Show<CosmeticAwardedDialogBox>(dialog => dialog.Show(awards));
        else if (Game.instance.eventManager.HasPrize) Show<EventEndedDialogBox>(ended => ended.Show(GameModes.Event));
    }

    private static void ShowRaceResults()
    {
        var info = Localisation.Localise(Texts.RaceResultsInfo);
        if (PostRaceRewards.GetPostRaceRewards() is { GM: not (int)GameModes.PlayWithFriends })
            Show<GenericConfirmationDialogBox>(notice => notice.Show(null, "", () => Open(UIScreenType.PostRaceRewardsScreen), Texts.SeeResults, info, Texts.RaceResultsTitle));
        // The page with rewards has nothing to show after a race among friends, nor after one that was settled before this start of the game.
        else if ((PostRaceRewards.GetPostRaceRewards() ?? PostRaceRewards.PendingResult?.RewardsResult) is { } result)
            Show<GenericConfirmationDialogBox>(notice => notice.Show(null, "", PostRaceRewards.ProcessRewards, Texts.Ok,
                $"{info}\n{Say(result, 0, result.D1P)}\n{Say(result, 1, result.D2P)}{Won(result.RewardsDelta)}{Found(result.DC)}", Texts.RaceResultsTitle));

        static string Say(RewardsResult race, int car, int place)
        {
            var driver = Game.instance.eventManager.WhoRaced(race, car, out _);
            var learnt = PostRaceRewards.PendingResult?.DriverResults.Find(result => result.ID == driver?.itemId)?.GainedXP ?? 0;
            return $"{driver?.name} {GameUtility.OrdinalString(place)}{(learnt > 0 ? $", {Localisation.Format(Texts.XpGained, learnt)}" : "")}";
        }

        static string Won(RewardsDelta won) => won.MN is > 0 and var money ? $"\n{Localisation.Pair(Localisation.Localise(Texts.PrizeMoney), GameUtility.Cash(money, true))}" : "";

        static string Found(AwardDevelopmentCurrencyData? won)
        {
            if (won == null) return "";
            var found = won.TraitDeltas.SelectMany(trait => trait.Items).Append(new() { DevItem = won.DevItem, Amount = won.Amount })
                .Concat(won.Delta.Select((amount, kind) => new ShortDevItem { DevItem = kind, Amount = amount })).Where(item => item is { DevItem: >= 0, Amount: > 0 });
            return $"\n{string.Join("  ", found.GroupBy(item => item.DevItem).OrderBy(kind => kind.Key).Select(kind => $"{DevelopmentItem.DevIcon[kind.Key]} +{kind.Sum(item => item.Amount)}"))}";
        }
    }

    private static void ShowPromotion()
    {
        if (Game.instance.tutorialManager is { tutorialFirstCoreLoop: true, tutorialSandboxActive: false }) return;
        Game.instance.tweetManager.SendTweet(Game.instance.player.playerChampionshipData.wasTierPromoted ? SourceEnum.Source.TierPromotion : SourceEnum.Source.ChampionshipPromotion, null,
            () => Open(UIScreenType.ChampionshipPromotionScreen));
    }

    private static void ShowBuiltPart()
    {
        var untold = Game.instance.partsManager.untoldParts;
        untold.RemoveAll(part => !Workshop.IsFinished(part));
        if (untold is not [var type, ..]) return;
        TeamNews.AboutPart(SourceEnum.Source.PartFinished, type, () =>
        {
            Game.instance.partsManager.NoteTold(type);
            PartRevealScreen.Open(type);
        });
    }
}
