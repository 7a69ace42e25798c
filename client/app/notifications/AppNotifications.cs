using System.Globalization;
using System.Text.Json;
using Career;

/// <summary>
/// Plans reminders for the time when the game is closed, for example that a race starts or a part is
/// ready. They are planned anew each time the game is paused or closed, so that none is out of date.
/// </summary>
public sealed class AppNotifications
{
    public static readonly Preference<bool> HAS_ACCEPTED = new("Notifications_HasAccepted", false),
        TOURNAMENT_NOTIFICATIONS_ENABLED = new("TournamentNotificationsEnabled", true),
        HQ_NOTIFICATIONS_ENABLED = new("HQNotificationsEnabled", true),
        SPONSOR_NOTIFICATIONS_ENABLED = new("SponsorNotificationsEnabled", true);

    public const string PREF_NOTIFICATIONS_TIMELASTASKED = PreferenceKeys.LastTimeAskedToAllowNotifications,
        STORED_KEY = PreferenceKeys.StoredNotification,
        TITLE = "Undercut";

    public static string STORED_RACE_NOTIFY_TIME => PreferenceKeys.StoredRaceNotificationTime;

    public const int SECONDS_6_HOURS = 21600,
        SECONDS_24_HOURS = 86400,
        SECONDS_48_HOURS = 172800,
        SECONDS_72_HOURS = 259200,
        SECONDS_96_HOURS = 345600;

    public const int SPONSOR_OFFSET = 0,
        HQ_UPGRADING = 1,
        HQ_PROJECT = 2,
        TIME_OFFSET_24 = 3,
        TIME_OFFSET_48 = 4,
        TIME_OFFSET_72 = 5,
        TIME_OFFSET_96 = 6,
        SEASON_END_OFFSET = 7,
        VIP_NEXT_DAY = 8,
        VIP_3_DAY = 9,
        VIP_12_DAY = 10,
        VIP_FINISHED = 11,
        MONEY_TO_COLLET_3_HOURS = 12,
        BRAKES_BUILT = 15,
        GEARBOX_BUILT = 16,
        SUSPENSION_BUILT = 17,
        STORED_NOTIFICATION = 18,
        TOURNAMENT_STARTED = 19,
        RACE_START_SOON = 20,
        DONT_FORGET_RACE = 21,
        CUSTOM_ENGINE_UPGRADE_BUILT = 23,
        PODIUM_LAST_RACE = 24,
        WON_LAST_RACE = 25,
        CLOSE_PROMOTED = 26;

    private const int NoFinishingPlace = int.MaxValue, DaysBetweenPermissionRequests = 7;

    private static readonly string[] SponsorText = [Texts.NotifySponsor1, Texts.NotifySponsor2, Texts.NotifySponsor3],
        LeaderboardResetText = [Texts.NotifySeasonEnd1, Texts.NotifySeasonEnd2],
        TournamentRaceStartingText =
            [Texts.NotifyTournament1, Texts.NotifyTournament2, Texts.NotifyTournament3, Texts.NotifyTournament4],
        PodiumLastRaceText = [Texts.NotifyPodium1, Texts.NotifyPodium2],
        WonLastRaceText = [Texts.NotifyWon1, Texts.NotifyWon2],
        CanYouGetPromotedText =
            [Texts.NotifyPromotion1, Texts.NotifyPromotion2, Texts.NotifyPromotion3, Texts.NotifyPromotion4];

    private bool mInitialized,
        mTournamentNotificationsEnabled = true,
        mHQNotificationsEnabled = true,
        mSponsorNotificationsEnabled = true;
    private int mLastRacePlacement = NoFinishingPlace;
    private readonly AndroidNotificationManager mNotificationManager;
    private readonly DesktopNotifications mDesktopNotifications;
    private readonly Task<bool> mNotificationSupportCheck;

    /// <summary>
    /// Without a window, as in tests, plans no reminders. Otherwise this
    /// run would replace the reminders of the player's own game.
    /// </summary>
    public AppNotifications() : this(Services.Current.HasGameWindow ? World.Current.Options.SaveDataFolder : null,
        Services.Current.HasGameWindow ? DesktopNotifications.SessionBusAddress : null)
    {
    }

    /// <param name="profile">The player's folder.</param>
    /// <param name="messageBusAddress">Address of the desktop's message bus; null if there is none.</param>
    public AppNotifications(string? profile, string? messageBusAddress)
    {
        mDesktopNotifications = new DesktopNotifications(messageBusAddress);
        mNotificationManager = new(profile == null ? null : Path.Combine(profile, "reminders"), mDesktopNotifications);
        mNotificationSupportCheck = messageBusAddress == null
            ? Task.FromResult(false)
            : Task.Run(mDesktopNotifications.CheckAvailability);
    }

    private static DateTime Now => Services.Current.Clock.UtcNow;

    /// <summary>Whether this desktop shows notifications; false until it has answered.</summary>
    public bool isSupported => mNotificationSupportCheck is { IsCompletedSuccessfully: true }
        && mNotificationSupportCheck.GetAwaiter().GetResult();

    /// <summary>Shows a notification immediately, for example when a friend comes online.</summary>
    public void ShowNotificationNow(string text)
    {
        if (IsEnabled() && isSupported) _ = Task.Run(() => mDesktopNotifications.Show(TITLE, text));
    }

    // ---- Settings and permission ----

    public bool Initialize()
    {
        RefreshSettings();
        if (mInitialized || !IsEnabled() || World.Current.Quitting) return mInitialized;
        mNotificationManager.Initialize();
        mInitialized = true;
        ClearAllNotifications();
        return true;
    }

    public bool HasInitialized() => mInitialized;

    /// <summary>
    /// Call before the game restarts because the player has come back after a long time. If he
    /// closes the game before it has loaded again, the reminders that are already planned stay.
    /// </summary>
    public void PauseReminderPlanning() => mInitialized = false;

    public void RefreshSettings()
    {
        mTournamentNotificationsEnabled = TOURNAMENT_NOTIFICATIONS_ENABLED.Value;
        mHQNotificationsEnabled = HQ_NOTIFICATIONS_ENABLED.Value;
        mSponsorNotificationsEnabled = SPONSOR_NOTIFICATIONS_ENABLED.Value;
    }

    /// <summary>Whether the player has allowed notifications.</summary>
    public static bool IsEnabled() => HAS_ACCEPTED.Value;

    public static void SetNotificationsEnabled(bool on)
    {
        Preferences.SetInt(PreferenceKeys.NotificationsEnabled, on ? 1 : 0);
        SetNotificationEnabled(HAS_ACCEPTED, on);

        // Count switching notifications off as "Not now", so that the player isn't asked again for a week.
        if (!on) RemindMeLater();
    }

    public static void SetNotificationEnabled(Preference<bool> notification, bool on) => notification.Value = on;

    /// <param name="again">Whether to ask even within a week after "Not now".</param>
    public void AskForPermission(bool again = false)
    {
        if (mInitialized || !isSupported || !Game.IsActiveAndComplete() || Game.instance.tutorialManager is
            { tutorialsActive: true, tutorialSandboxActive: false })
            return;
        _ = long.TryParse(Preferences.GetText(PREF_NOTIFICATIONS_TIMELASTASKED, "0"), CultureInfo.InvariantCulture,
            out var lastAskedTicks);
        if (again || Now.Ticks - lastAskedTicks > TimeSpan.TicksPerDay * DaysBetweenPermissionRequests)
            UIManager.instance.dialogBoxManager.GetDialog<NotificationsDialogBox>()?.Show();
    }

    public static void RemindMeLater()
    {
        Preferences.SetText(PREF_NOTIFICATIONS_TIMELASTASKED, Now.Ticks.ToString(CultureInfo.InvariantCulture));
        Preferences.Save();
    }

    // ---- Stored between runs of the game ----

    private sealed record StoredNotification(long Time, string Text);

    private sealed record StoredRaceNotificationTime(long NotifyTime);

    /// <summary>
    /// Stores the time at which the game will automatically enter a tournament race for the
    /// player, so that it also does this after a restart. Null deletes the stored time.
    /// </summary>
    public static void StoreTournamentNotificationTime(DateTime? time)
    {
        if (time is { } set)
            Preferences.SetText(STORED_RACE_NOTIFY_TIME,
                JsonSerializer.Serialize(new StoredRaceNotificationTime(set.Ticks)));
        else
            Preferences.Delete(STORED_RACE_NOTIFY_TIME);
    }

    public static void RetrieveStoredRaceNotifyTime()
    {
        if (!Preferences.Has(STORED_RACE_NOTIFY_TIME)) return;
        if (ReadStoredObject<StoredRaceNotificationTime>(STORED_RACE_NOTIFY_TIME) is { NotifyTime: > 0 } storedTime
            && storedTime.NotifyTime < DateTime.MaxValue.Ticks)
            Game.instance.raceQueueManager?.SetTournamentNotifyTime(new(storedTime.NotifyTime, DateTimeKind.Utc));
        else
            StoreTournamentNotificationTime(null);
    }

    /// <summary>Stores the reminder that follows some minutes after the player has opened a link in the news.</summary>
    public static void StoreNewsNotification(Career.NewsQueueNotification news)
    {
        Preferences.SetText(STORED_KEY,
            JsonSerializer.Serialize(new StoredNotification(Now.AddMinutes(news.Mins).Ticks,
                Localisation.GetTextOrKey(news.Text))));
        Preferences.Save();
    }

    private static T? ReadStoredObject<T>(string key) where T : class
    {
        try
        {
            return Preferences.GetText(key) is { Length: > 0 } text ? JsonSerializer.Deserialize<T>(text) : null;
        }
        catch (JsonException)
        {
            return null;
        }
    }

    /// <param name="place">The team's best place, counted from 0; negative if neither car finished.</param>
    public void SetLastRacePlacement(int place) => mLastRacePlacement = place < 0 ? NoFinishingPlace : place;

    // ---- Planning reminders ----

    /// <summary>The planned reminders with their IDs, earliest first.</summary>
    public IEnumerable<(int Id, Reminder Reminder)> PlannedReminders => mNotificationManager.PlannedReminders;

    public void ClearAllNotifications() => mNotificationManager.ClearAllNotifications();

    /// <summary>
    /// Call when the game is paused or closed. Plans the reminders,
    /// and leaves them to a program that shows them when they are due.
    /// </summary>
    public void ScheduleNotifications()
    {
        // If the game is closed while it still loads, the reminders of the last run stay.
        if (!mInitialized && IsEnabled()) return;
        ClearAllNotifications();
        if (!mInitialized || !Game.IsActiveAndComplete() || !IsEnabled()) return;
        PlanReminders();
        mNotificationManager.HandOverRemindersToNotifier();
    }

    /// <summary>Plans the reminders for everything that will be ready or start while the game is closed.</summary>
    public void PlanReminders()
    {
        RefreshSettings();
        ScheduleNewsReminder();
        var pending = ScheduleSponsorReminder();
        pending |= ScheduleVIPReminders();
        pending |= ScheduleHeadquartersNotifications();
        pending |= SchedulePartsNotifications();
        ScheduleFreeRewardReminder();
        if (GetEngineBuildTimeLeft() is { } engine)
        {
            ScheduleNotification(Now + engine, Texts.NotifyEngineBuilt, CUSTOM_ENGINE_UPGRADE_BUILT);
            pending = true;
        }
        ScheduleTournamentNotifications();
        if (mLastRacePlacement == 0)
            ScheduleNotification(SECONDS_6_HOURS, ChooseRandomText(WonLastRaceText), WON_LAST_RACE);
        else if (mLastRacePlacement <= 2)
            ScheduleNotification(SECONDS_6_HOURS, ChooseRandomText(PodiumLastRaceText), PODIUM_LAST_RACE);
        if (!pending) ScheduleComebackReminders();
    }

    private void ScheduleNotification(DateTime date, string text, int id) =>
        ScheduleNotification((int)(date - Now).TotalSeconds, text, id);

    /// <param name="name">The name to insert into the text, if it needs one.</param>
    private void ScheduleNotification(int seconds, string text, int id, string name = "") =>
        mNotificationManager.ScheduleNotification(seconds, TITLE, Localisation.Format(text, name), id, 0);

    private static string ChooseRandomText(string[] texts) => texts[Services.Current.Random.Next(texts.Length)];

    private void ScheduleNewsReminder()
    {
        if (!Preferences.Has(STORED_KEY)) return;
        if (ReadStoredObject<StoredNotification>(STORED_KEY) is { } storedNotification
            && storedNotification.Time - Now.Ticks is > 30 * TimeSpan.TicksPerSecond and < 365 * TimeSpan.TicksPerDay
                and var left)
        {
            mNotificationManager.ScheduleNotification((int)(left / TimeSpan.TicksPerSecond), TITLE,
                storedNotification.Text, STORED_NOTIFICATION, 0);
            return;
        }
        Preferences.Delete(STORED_KEY);
        Preferences.Save();
    }

    private static TimeSpan? GetSponsorTimeLeft() => Game.instance.userDataManager.sponsorData is
        { sponsorID: >= 0, state: SponsorState.InProgress } sponsor
        ? ReturnNullIfTimeIsUp(ServerTime.GetCorrectedLocalTimeOffset(sponsor.endTime) - Now)
        : null;

    private static TimeSpan? ReturnNullIfTimeIsUp(TimeSpan left) => left >= TimeSpan.FromSeconds(1) ? left : null;

    private bool ScheduleSponsorReminder()
    {
        if (!mSponsorNotificationsEnabled || GetSponsorTimeLeft() is not { } left) return false;
        ScheduleNotification(Now + left, ChooseRandomText(SponsorText), SPONSOR_OFFSET);
        return true;
    }

    private bool ScheduleVIPReminders()
    {
        if (Game.instance.vipManager is not { } vip || !vip.HasVIPToken()) return false;
        var expirationTime = vip.GetVIPExpirationTime();
        var left = expirationTime - Now;
        var next = Now + left - TimeSpan.FromDays(left.Days);
        foreach (var (days, text, id) in new[]
            {
                (0, Texts.NotifyVip1, VIP_NEXT_DAY), (2, Texts.NotifyVip2, VIP_3_DAY),
                (11, Texts.NotifyVip3, VIP_12_DAY)
            })
            if (vip.HasLifetimeVIP() || next.AddDays(days) < expirationTime)
                ScheduleNotification(next.AddDays(days), text, id);
        if (!vip.HasLifetimeVIP()) ScheduleNotification(expirationTime.AddHours(1), Texts.NotifyVip4, VIP_FINISHED);
        return true;
    }

    private static (TimeSpan Left, Project? Project)? GetFactoryBuildTimeLeft()
    {
        if (Game.instance.headquarters is not { data: not null } factory) return null;
        var upgrade = factory.isUpgrading ? ReturnNullIfTimeIsUp(factory.GetUpgradeTimeLeft()) : null;
        var project = factory.projects.IsBuilding() ? ReturnNullIfTimeIsUp(factory.GetProjectTimeLeft()) : null;
        if (project is { } research && !(upgrade <= research))
            return (research, ProjectsManager.GetProject(factory.projects.GetProjectInProgress()!.ProjectID));
        return upgrade is { } left ? (left, null) : null;
    }

    /// <summary>
    /// Plans a reminder for the next extension or project in the
    /// factory to be finished. Returns false if there is none.
    /// </summary>
    private bool ScheduleHeadquartersNotifications()
    {
        if (!mHQNotificationsEnabled || GetFactoryBuildTimeLeft() is not var (left, project)) return false;
        var seconds = (int)left.TotalSeconds;
        if (project == null)
            ScheduleNotification(seconds, Texts.NotifyFactoryUpgraded, HQ_UPGRADING);
        else if (project.notification.Length > 0)
            ScheduleNotification(seconds, project.notification, HQ_PROJECT);
        else
            ScheduleNotification(seconds, Texts.NotifyProjectFinished, HQ_PROJECT, project.name);
        return true;
    }

    private static (TimeSpan Left, PartType Part)? GetPartBuildTimeLeft()
    {
        (TimeSpan Left, PartType Part)? next = null;
        foreach (var part in new[] { PartType.Brakes, PartType.Gearbox, PartType.Suspension })
            if (Game.instance.partsManager.GetBuildingPart(part) is { } partInProgress
                && ReturnNullIfTimeIsUp(PartsManager.GetBuildTimeRemaining(partInProgress)) is { } left
                && !(next?.Left <= left))
                next = (left, part);
        return next;
    }

    private bool SchedulePartsNotifications()
    {
        if (GetPartBuildTimeLeft() is not var (left, part)) return false;
        var (text, id) = part switch
        {
            PartType.Brakes => (Texts.NotifyBrakesBuilt, BRAKES_BUILT),
            PartType.Gearbox => (Texts.NotifyGearboxBuilt, GEARBOX_BUILT),
            _ => (Texts.NotifySuspensionBuilt, SUSPENSION_BUILT),
        };
        ScheduleNotification(Now + left, text, id);
        return true;
    }

    /// <summary>
    /// Plans the reminder to collect the free reward. If the reward can already be collected,
    /// the reminder comes in two to three hours, on the hour by the player's clock.
    /// </summary>
    private void ScheduleFreeRewardReminder()
    {
        if (FreeRewardsManager.GetRewards().Count == 0) return;
        var left = Game.instance.retentionRewards.freeRewards.GetNextCollectTime() - Now;
        var localTime = Now + TimeZoneInfo.Local.GetUtcOffset(Now);
        if (left <= TimeSpan.Zero)
            left = TimeSpan.FromHours(3) - TimeSpan.FromTicks(localTime.Ticks % TimeSpan.TicksPerHour);
        ScheduleNotification(Math.Max((int)left.TotalSeconds, 300), Texts.NotifyFreeReward, MONEY_TO_COLLET_3_HOURS);
    }

    private static TimeSpan? GetEngineBuildTimeLeft() =>
        Game.instance.customEngineManager.GetBuildingTimeLeft() is { } left ? ReturnNullIfTimeIsUp(left) : null;

    private void ScheduleTournamentNotifications()
    {
        if (!mTournamentNotificationsEnabled
            || Game.instance.player.playerChampionshipData.currentSeriesID
            < Game.instance.titleDataManager.balanceDataTable.tournamentUnlockTier)
            return;
        var today = TournamentSchedule.At(ServerTime.GetCurrentServerTime());
        var tick = TitleDataManager.GetNextDailyTickTime();
        var days = (today.CountdownDays < 1 ? today.TotalDays - today.DayIndex : today.CountdownDays) - 1;
        ScheduleNotification(tick.AddDays(days).AddHours(8), ChooseRandomText(TournamentRaceStartingText),
            TOURNAMENT_STARTED);
        var queue = Game.instance.raceQueueManager;
        if (queue.isNotifyTimeUpcoming || queue.isNotifyTimeOccuring)
        {
            if (queue.isNotifyTimeUpcoming)
                ScheduleNotification(queue.GetTournamentNotifyTime(), Texts.NotifyRaceSoon, RACE_START_SOON);
            return;
        }
        var left = GetSpanUntilNextTournamentTime(Now, today.DayIndex, today.TournamentDays, today.CountdownDays, days,
            12, Game.instance.tournamentManager is { TournamentActive: true, RaceAvailable: true });
        ScheduleNotification(Now + left, Texts.NotifyRaceReminder, DONT_FORGET_RACE);
    }

    /// <param name="totalDays">
    /// How many days of a tournament have races. After the last one, the next race is in a new tournament.
    /// </param>
    /// <param name="offsetHours">
    /// How many hours after the daily reset to show the reminder, so that it doesn't appear at night.
    /// </param>
    /// <param name="allowSameDay">Whether the player can still race today.</param>
    public static TimeSpan GetSpanUntilNextTournamentTime(DateTime now, int dayIndex, int totalDays, int countdownDays,
        int daysUntilNext, int offsetHours, bool allowSameDay)
    {
        var tick = TitleDataManager.GetNextDailyTickTime();
        var offset = TimeSpan.FromHours(offsetHours);
        if (countdownDays > 0 || dayIndex + 1 >= totalDays)
            tick = tick.AddDays(daysUntilNext);
        else if (allowSameDay && now < tick.AddDays(-1) + offset) tick = tick.AddDays(-1);
        return tick + offset - now;
    }

    /// <summary>
    /// Plans reminders to come back to the game, if there is nothing else of which to remind the player.
    /// They appear after one, two, three and four days, and when the next season has begun.
    /// </summary>
    private void ScheduleComebackReminders()
    {
        if (!CanScheduleSpecial24HourNotification())
            ScheduleNotification(SECONDS_24_HOURS, Texts.NotifyAway1, TIME_OFFSET_24);
        ScheduleNotification(SECONDS_48_HOURS, Texts.NotifyAway2, TIME_OFFSET_48);
        ScheduleNotification(SECONDS_72_HOURS, Texts.NotifyAway3, TIME_OFFSET_72);
        ScheduleNotification(SECONDS_96_HOURS, Texts.NotifyAway4, TIME_OFFSET_96);
        ScheduleNotification(GameUtility.GetNextSeasonTime().AddHours(12), ChooseRandomText(LeaderboardResetText),
            SEASON_END_OFFSET);
    }

    /// <summary>
    /// Plans a reminder for the next day if the player's next race could bring him a promotion.
    /// Returns whether it has planned one. Despite its name, this method isn't only a check.
    /// </summary>
    private bool CanScheduleSpecial24HourNotification()
    {
        var progress = Game.instance.player.playerChampionshipData;
        if (progress?.currentChampionship is not { } championship || Game.instance.playerRank.IsInEndGame()
            || progress.shouldShowSeriesSelect)
            return false;
        if (Game.instance.seriesManager.GetMaxAvailablePointsForChampionship(championship)
            + progress.GetTotalChampionshipPoints(championship)
            <= championship.PointsForPromotion)
            return false;
        ScheduleNotification(SECONDS_24_HOURS, ChooseRandomText(CanYouGetPromotedText), CLOSE_PROMOTED,
            championship.Name);
        return true;
    }
}
