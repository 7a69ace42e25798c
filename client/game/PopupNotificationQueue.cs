using Career;

/// <summary>
/// What the player has to be told, one thing at a time and the weightiest first. Only how many of each kind wait is kept
/// here; whoever wants to tell something shows it when its turn comes.
/// <para>A return home, from a race or at the start, always brings what comes of the last race or matters for the next one.
/// Of what can wait it brings no more than a few things, none beside a lesson, and offers only when there is nothing else.
/// The rest follows on later returns.</para>
/// </summary>
public sealed class PopupNotificationQueue
{
    public enum NotificationType
    {
        InDriverHireState, DeveloperGift, FacebookReward, RaceRefund, EventReward, DriversRemoved, Dilemma, OfferNewHomeScreen, News,
        UpdateEngineReset, UpdateStrategyReset, UpdateEngineAndStrategyReset, PartsMigrated, SeasonRewards, RaceResults, ChampionshipPromotion,
        SeriesPromotion, WornParts, OnVehicleUnlocked, PartBuilt, TournamentReward, GMAPublicBan, GMAT7Ban, GMAT7BanLimit, ShowEningeUpgrade,
        RankUp, OnPartUnlocked, OnEngineUnlocked, OnSponsorsUnlocked, OnTier2NotificationPrompt, JoinChampionshipInterview, ProjectFinished,
        CustomEngineUpgradeFinished, OpenAppBundle, RankUpBundle, PostRaceBundle, RWFAvailable, DailyLogin, FriendBrought, Count,
    }

    private readonly int[] mNotificationQueue = new int[(int)NotificationType.Count];
    private readonly Dictionary<NotificationType, Func<bool>> mShown = [];
    private NotificationType mNextNotification = NotificationType.Count, mTold = NotificationType.Count;

    /// <summary>An answer that takes longer holds nobody up.</summary>
    private const double LongestWait = 5;
    private readonly List<object> mQuestions = [];
    private double mAskedAt;
    private bool mIsOwed;
    private Action? mWhenQuiet;

    /// <summary>After so many things whatever can wait is left for the next return.</summary>
    private const int MostOnReturn = 2;
    private int mReturns, mToldOnReturn;
    private bool mIsQuiet = true, mHadLesson;

    /// <summary>After a press nothing comes up for a moment: a second click on what has just gone would answer it.</summary>
    private const double Calm = .4;
    private double mCalmFrom;

    private static Game Run => Game.instance;
    private static UIManager? UI => UIManager.InstanceExists ? UIManager.instance : null;

    public PopupNotificationQueue()
    {
        mShown[NotificationType.InDriverHireState] = ResumeSigning;
        mShown[NotificationType.ProjectFinished] = () => UI?.dialogBoxManager.GetDialog<HQProjectUnlockedDialogBox>() is { } done && done.Show();
        mShown[NotificationType.CustomEngineUpgradeFinished] = () => UI?.dialogBoxManager.GetDialog<CustomEngineUpgradeFinishedDialogBox>() is { } built && built.Show();
        mShown[NotificationType.ShowEningeUpgrade] = UpgradeEngine.ShowUpgradeResultUI;
        mShown[NotificationType.OnEngineUnlocked] = () => UI?.dialogBoxManager.GetDialog<EngineUnlockedDialogBox>() is { } engines && engines.Show();
        mShown[NotificationType.OnPartUnlocked] = () => UI?.dialogBoxManager.GetDialog<PartUnlockedDialogBox>() is { } department && department.Show();
        mShown[NotificationType.PartBuilt] = () =>
        {
            var untold = Run.partsManager.untoldParts;
            untold.RemoveAll(part => !Workshop.IsFinished(part));
            if (untold is not [var type, ..]) return false;
            TeamNews.AboutPart(SourceEnum.Source.PartFinished, type, () =>
            {
                untold.Remove(type);
                PartRevealScreen.Open(type);
            });
            return true;
        };
        mShown[NotificationType.OnSponsorsUnlocked] = () =>
        {
            // Who found them by himself meanwhile has signed one already.
            if (Run.userDataManager.sponsorData is not { tier: 0, state: SponsorState.None or SponsorState.Choosing }) return false;
            UI?.dialogBoxManager.GetDialog<SponsorsUnlockedDialogBox>()?.Show();
            return true;
        };
        mShown[NotificationType.DriversRemoved] = () => RemovedDrivers.CompensationAmount > 0 && UI?.dialogBoxManager.GetDialog<DriverCompensationDialogBox>() is { } pay && pay.Show();
        OnShow(NotificationType.DeveloperGift, () => UI?.dialogBoxManager.GetDialog<GlobalRefundDialogBox>()?.Show());
        OnShow(NotificationType.OpenAppBundle, () => Run.upsellManager.TryShowPopup(true));
        OnShow(NotificationType.PostRaceBundle, () => Run.upsellManager.TryShowPopup(false));
        mShown[NotificationType.RankUpBundle] = () =>
        {
            if (!RankUpBundleDialogBox.IsBundleAvailable()) return false;
            UI?.dialogBoxManager.GetDialog<RankUpBundleDialogBox>()?.Show();
            return true;
        };
        OnShow(NotificationType.RaceRefund, () => Run.raceQueueManager.RemoveFromQueue(false));
        OnShow(NotificationType.Dilemma, () => Run.userDataManager.dilemmaManager.ShowDilemma());
        mShown[NotificationType.News] = () => UI?.dialogBoxManager.GetDialog<NewsDialogBox>() is { } news && news.Show(false);
        OnShow(NotificationType.UpdateEngineReset, () => Notice(Texts.EngineResetTitle, Texts.EngineResetInfo));
        OnShow(NotificationType.UpdateStrategyReset, () => Notice(Texts.StrategyResetTitle, Texts.StrategyResetInfo));
        OnShow(NotificationType.UpdateEngineAndStrategyReset, () => Notice(Texts.EngineAndStrategyResetTitle, Texts.EngineAndStrategyResetInfo));
        OnShow(NotificationType.PartsMigrated, () => Notice(Texts.PartsMovedTitle, Texts.PartsMovedInfo));
        mShown[NotificationType.GMAPublicBan] = () => GmaManager.ShowNewBanPopup(GmaManager.BanType.Public);
        mShown[NotificationType.GMAT7Ban] = () => GmaManager.ShowNewBanPopup(GmaManager.BanType.T7);
        OnShow(NotificationType.GMAT7BanLimit, () => Run.gmaManager.ShowT7BanLimitPopup());
        OnShow(NotificationType.JoinChampionshipInterview, () => Run.player.playerChampionshipData.ShowJoinChampionshipInterview());
        OnShow(NotificationType.OnVehicleUnlocked, UIScreenType.CarUnlockedScreen);
        OnShow(NotificationType.RankUp, UIScreenType.LeagueIntroScreen);
        foreach (var promotion in new[] { NotificationType.ChampionshipPromotion, NotificationType.SeriesPromotion })
            mShown[promotion] = () =>
            {
                if (Run.tutorialManager is { tutorialFirstCoreLoop: true, tutorialSandboxActive: false }) return false;
                Run.tweetManager.SendTweet(Run.player.playerChampionshipData.wasTierPromoted ? SourceEnum.Source.TierPromotion : SourceEnum.Source.ChampionshipPromotion, null,
                    () => Open(UIScreenType.ChampionshipPromotionScreen));
                return true;
            };
        mShown[NotificationType.SeasonRewards] = () => UI?.dialogBoxManager.GetDialog<SeasonRewardDialogBox>() is { } season && season.Show();
        OnShow(NotificationType.FacebookReward, () => UI?.dialogBoxManager.GetDialog<FacebookDialogBox>()?.Show(FacebookDialogBox.OpenMode.ClaimReward));
        OnShow(NotificationType.FriendBrought, FacebookFriendsManager.CollectPay);
        mShown[NotificationType.TournamentReward] = () => UI?.dialogBoxManager.GetDialog<EventEndedDialogBox>() is { } tournament && tournament.Show(GameModes.Tournament);
        mShown[NotificationType.EventReward] = () => ShowWonLooks() || UI?.dialogBoxManager.GetDialog<EventEndedDialogBox>() is { } ended && ended.Show(GameModes.Event);
        mShown[NotificationType.DailyLogin] = () => Run.dailyLoginManager.isReadyToClaim && DailyLoginManager.ShowRewards();
        mShown[NotificationType.RaceResults] = () =>
        {
            if (PostRaceRewards.GetPostRaceRewards() is not { } result || UI?.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>() is not { } notice) return false;
            var info = Localisation.Localise(Texts.RaceResultsInfo);
            // A race among friends has won nothing that a page could show.
            if (result.GM == (int)GameModes.PlayWithFriends) notice.Show(null, "", TakeFriendsResult, Texts.Ok, $"{info}\n{Say(0, result.D1P)}, {Say(1, result.D2P)}", Texts.RaceResultsTitle);
            else notice.Show(null, "", () => Open(UIScreenType.PostRaceRewardsScreen), Texts.SeeResults, info, Texts.RaceResultsTitle);
            return true;

            static string Say(int car, int place) => $"{Run.player.team.GetCar(car).driver?.name} {GameUtility.OrdinalString(place)}";

            void TakeFriendsResult()
            {
                PostRaceRewards.ProcessRewards();
                ShowNextNotification();
            }
        };
        OnShow(NotificationType.RWFAvailable, () => UI?.dialogBoxManager.GetDialog<FriendsUnlockedDialogBox>()?.Show());
        // Nobody repairs parts before he has heard of them.
        mShown[NotificationType.WornParts] = () => !Run.tutorialManager.isPartsLessonDue && Run.titleDataManager.IsFeatureActive(FeatureToggle.WornParts)
            && Run.partsManager.carParts.HasPartsToImpove() && Open(UIScreenType.PartsDecayScreen);
    }

    /// <summary>What an event's points have won comes before the event's own end.</summary>
    private static bool ShowWonLooks()
    {
        var won = Run.userDataManager.newCosmeticItems;
        var held = Localisation.Localise(Run.eventManager.GetEventLocalData(Run.userDataManager.GetLastPlayedEventID())?.eventName);
        CosmeticAward[] awards = [.. won.Select(item => CosmeticAward.Of(held, Enum.Parse<CosmeticType>(item.ItemType, true), item.ItemID))];
        won.Clear();
        if (awards.Length == 0 || UI?.dialogBoxManager.GetDialog<CosmeticAwardedDialogBox>() is not { } dialog) return false;
        dialog.Show(awards);
        return true;
    }

    /// <summary>Somebody had said yes when the game was closed: he still waits to hear whose car he gets.</summary>
    private static bool ResumeSigning()
    {
        if (Run.inventoryManager.Drivers.Find(card => card.inHiringState) is not { } driver) return false;
        if (driver.dealOffer.Count > 3)
            DriverContracts.SetContractOptions(driver.dealOfferCarQuality, driver.dealOfferContractCost, driver.dealOfferContractStaff, driver.dealOfferContractLength);
        ReplaceStaffScreen.OpenWithDriver(driver);
        return true;
    }

    /// <summary>Whoever has something to tell says how. What nobody shows is passed over.</summary>
    public void OnShow(NotificationType type, Action show) => mShown[type] = () =>
    {
        show();
        return true;
    };

    private void OnShow(NotificationType type, UIScreenType screen) => mShown[type] = () => Open(screen);

    private static bool Open(UIScreenType screen)
    {
        UI?.ChangeScreenFull(screen, UIManager.ScreenTransition.Fade, 0.5f);
        return true;
    }

    public bool HasUnshownNotifications => mNextNotification != NotificationType.Count;
    public bool IsNotificationInQueue(NotificationType type) => mNotificationQueue[(int)type] > 0;

    public static bool CanQueueNotification(NotificationType type) => !Run.tutorialManager.tutorialFirstCoreLoop
        || type is NotificationType.ChampionshipPromotion or NotificationType.JoinChampionshipInterview;

    public void AddNotificationToQueue(NotificationType type, bool showIfAble)
    {
        if (!CanQueueNotification(type)) return;
        mNotificationQueue[(int)type]++;
        KeepUntold(type);
        if (!showIfAble) return;
        if (type < mNextNotification) mNextNotification = type;
        if (NextNow != type) return;
        if (IsHomeIdle) ShowNextNotification();
        // What comes while something else is open at home follows when that is closed, not on the next way home.
        else mIsOwed |= IsHome;
    }

    private static bool IsHome => UI is { isReady: true } ui && ui.currentScreenName == nameof(UIScreenType.HomeScreen);
    private static bool IsHomeIdle => IsHome && !Run.stateManager.isChangingState && UI is { isChangingScreen: false } ui && !ui.dialogBoxManager.IsDialogOpen()
        && !Run.tutorialManager.IsAnyTutorialShowing;

    // ---- Not everything at once ----

    /// <summary>The player is back from a race, or the game has started.</summary>
    public void OnReturn()
    {
        if (mReturns++ == 0) RecallUntold();
        (mToldOnReturn, mIsQuiet, mHadLesson) = (0, true, false);
    }

    /// <summary>A lesson takes up a whole return, also once it is over.</summary>
    public void OnLesson() => mHadLesson = true;

    /// <summary>Something more comes up on this return; what waits for a later one keeps nobody waiting.</summary>
    public bool HasMoreToTell => NextNow != NotificationType.Count;

    private NotificationType NextNow
    {
        get
        {
            for (var type = mNextNotification; type < NotificationType.Count; type++)
                if (IsNotificationInQueue(type) && (!CanWait(type) || HasRoomFor(type))) return type;
            return NotificationType.Count;
        }
    }

    private static bool IsOffer(NotificationType type) => type is NotificationType.OpenAppBundle or NotificationType.RankUpBundle or NotificationType.PostRaceBundle;

    /// <summary>Presents, prizes and what has opened are there tomorrow, too. Newcomers are told things in the order of their lessons.</summary>
    private static bool CanWait(NotificationType type) => !Run.tutorialManager.tutorialFirstCoreLoop && (IsOffer(type) || IsUnlock(type)
        || type is NotificationType.SeasonRewards or NotificationType.TournamentReward or NotificationType.JoinChampionshipInterview
            or NotificationType.DailyLogin or NotificationType.FriendBrought);

    /// <summary>The day's present greets whoever has just started the game, whatever else there is.</summary>
    private bool HasRoomFor(NotificationType type)
    {
        if (mHadLesson || Run.tutorialManager.IsLessonDue) return false;
        if (IsOffer(type)) return mIsQuiet && !HasAnyBut(IsOffer);
        return mToldOnReturn < MostOnReturn || type == NotificationType.DailyLogin && mReturns == 1;
    }

    private bool HasAnyBut(Predicate<NotificationType> these)
    {
        for (var type = mNextNotification; type < NotificationType.Count; type++)
            if (IsNotificationInQueue(type) && !these(type)) return true;
        return false;
    }

    // Nobody asks again after a restart whether these have been told.

    private static bool IsUnlock(NotificationType type) =>
        type is NotificationType.OnPartUnlocked or NotificationType.OnEngineUnlocked or NotificationType.OnSponsorsUnlocked or NotificationType.RWFAvailable;

    private static string Owner => MultiplayerClient.instance.data.mPlayfabPlayerID;

    /// <summary>A start can lead to the result of a race first: what was kept then still has to be recalled.</summary>
    private void KeepUntold(NotificationType changed)
    {
        if (IsUnlock(changed) && mReturns > 0) KeepUntold();
    }

    private void KeepUntold()
    {
        var untold = Enum.GetValues<NotificationType>().Where(type => IsUnlock(type) && IsNotificationInQueue(type)).Select(type => $"{type}");
        Preferences.SetText(PreferenceKeys.UntoldUnlocks, string.Join(' ', untold.Prepend(Owner)));
        Preferences.Save();
    }

    private void RecallUntold()
    {
        if (Preferences.GetText(PreferenceKeys.UntoldUnlocks).Split(' ') is [var owner, .. var untold] && owner == Owner)
            foreach (var name in untold)
                if (Enum.TryParse<NotificationType>(name, out var type) && IsUnlock(type) && !IsNotificationInQueue(type)) AddNotificationToQueue(type, true);
        KeepUntold();
    }

    // ---- One order, whichever answer comes first ----

    /// <summary>Something is asked whose answer may have to be told. Until it is there nothing less weighty goes ahead.</summary>
    /// <returns>To be called with the answer, or when there will be none.</returns>
    public Action Expect()
    {
        var question = new object();
        mQuestions.Add(question);
        mAskedAt = Clock.RealTime;
        return () => mQuestions.Remove(question);
    }

    public void Update()
    {
        if (mQuestions.Count > 0 && Clock.RealTime - mAskedAt > LongestWait) mQuestions.Clear();
        // Asked in every frame, so that no press is missed.
        if (!HoldsBack && mIsOwed && IsHomeIdle) ShowNextNotification();
    }

    /// <summary>The player has come home. What can wait is asked only when there is nothing to tell.</summary>
    public void ComeHome(Action whenQuiet)
    {
        mWhenQuiet = whenQuiet;
        ShowNextNotification();
    }

    /// <summary>Nothing comes between a player and the race that he waits for, except that it is off.</summary>
    private bool HoldsBack => IsPressing || mQuestions.Count > 0 || Run.raceQueueManager.isInQueue && mNextNotification != NotificationType.RaceRefund;

    private bool IsPressing
    {
        get
        {
            if (Input.Down || Input.Released || Input.Back || Input.Held(Key.Enter) || Input.Held(Key.Space)) mCalmFrom = Clock.RealTime + Calm;
            return Clock.RealTime < mCalmFrom;
        }
    }

    public void RemoveNotification(NotificationType type)
    {
        mNotificationQueue[(int)type] = 0;
        KeepUntold(type);
        FindNext();
    }

    private void FindNext() => mNextNotification = Array.FindIndex(mNotificationQueue, count => count > 0) is >= 0 and var next
        ? (NotificationType)next : NotificationType.Count;

    public void ShowNextNotification()
    {
        if (DeletionRequest.hasRequestedDelete)
        {
            DeletionRequest.ShowDeletionBlocker();
            return;
        }
        if (EndGameDialogBox.IsDue && UI?.dialogBoxManager.GetDialog<EndGameDialogBox>() is { } top)
        {
            top.Show();
            return;
        }
        mTold = NotificationType.Count;
        // Whoever closes a card says so before it is gone, or on another page: the next one waits for a home that is free.
        mIsOwed = HoldsBack || !IsHomeIdle;
        if (mIsOwed) return;
        var whenQuiet = mWhenQuiet;
        mWhenQuiet = null;
        if (NextNow is not NotificationType.Count and var next)
        {
            mNextNotification = next;
            ShowNotification();
        }
        else if (!HasUnshownNotifications && !Run.tutorialManager.IsLessonDue) whenQuiet?.Invoke();
    }

    /// <summary>After a card that other pages open too: elsewhere the player goes on with what he was doing.</summary>
    public void ShowNextAtHome()
    {
        if (UI?.IsScreenOpen(UIScreenType.HomeScreen) == true) ShowNextNotification();
    }

    public void ShowSpecificNotification(NotificationType type)
    {
        if (!IsNotificationInQueue(type)) return;
        mNextNotification = type;
        ShowNotification();
    }

    private void ShowNotification()
    {
        var type = mNextNotification;
        mNotificationQueue[(int)type]--;
        KeepUntold(type);
        FindNext();
        mTold = type;
        if (CanQueueNotification(type)) DoNotification(type);
        else ShowNextNotification();
    }

    /// <summary>A race begins, and what was just being told is closed unread: it is told again afterwards.</summary>
    public void TakeBack()
    {
        if (mTold != NotificationType.Count && IsHome && UI!.dialogBoxManager.IsDialogOpen()) AddNotificationToQueue(mTold, true);
        mTold = NotificationType.Count;
    }

    public void DoNotification(NotificationType type)
    {
        if (type is NotificationType.OfferNewHomeScreen or NotificationType.OnTier2NotificationPrompt) return;
        if (mShown.GetValueOrDefault(type)?.Invoke() != true)
        {
            ShowNextNotification();
            return;
        }
        mToldOnReturn++;
        // What the race itself brings is part of it.
        mIsQuiet &= type is NotificationType.RaceResults or NotificationType.WornParts;
    }

    private void Notice(string title, string text) => UI?.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?.Show(null, "", ShowNextNotification,
        Texts.Confirm, text, title);
}
