/*
 * Tests how reminders are planned, stored and shown on the desktop. The planning tests put work
 * into the shared Game.instance, call ScheduleNotifications and compare PlannedReminders, with no
 * bus address given. The tests of the desktop side start a PrivateDBus, hand its address to the
 * code under test and check the lists that its handler fills as calls come in. The switch that
 * turns reminders on is static, so it outlives an AppNotifications object, and tests that depend
 * on it set it first.
 */
using System.Diagnostics;
using Career;
using Tests.Interface;
using Tmds.DBus.Protocol;
using VLTShared;

namespace Tests.Reminders;

/// <summary>
/// The reminders that the desktop shows while the game is closed, on a message bus that belongs to the test.
/// </summary>
public sealed class ReminderTests : InterfaceTest, IDisposable
{
    private readonly string _profileFolder = Directory.CreateTempSubdirectory("undercut-reminders").FullName;

    /// <summary>
    /// Deletes the profile folder with the list of reminders. Without
    /// the list, a notifier process that is still running ends.
    /// </summary>
    void IDisposable.Dispose()
    {
        // This calls the inherited Dispose, not this method again, because an explicit interface
        // implementation can't be reached by its simple name. The base class thus cleans up while
        // the folder still exists.
        Dispose();
        Directory.Delete(_profileFolder, recursive: true);
    }

    /// <summary>
    /// Puts a part into production that is finished after the given time, measured from the game's
    /// clock and stored as server time in milliseconds.
    /// </summary>
    private static void Build(PartType part, TimeSpan left)
    {
        // The list is indexed by part type and may be empty, as after ClearFactoryWorkInProgress.
        // Null entries fill it up to the index of Suspension, so a part with a higher value would
        // need a longer list.
        var parts = Game.instance.partsManager.partsData;
        while (parts.Building.Count <= (int)PartType.Suspension) parts.Building.Add(null!);
        parts.Building[(int)part] = new()
        {
            EndTime = DateTimeUtility.GetUTCMilliseconds(
                ServerTime.ConvertLocalTimeToServerTime(Services.Current.Clock.UtcNow + left))
        };
    }

    /// <summary>
    /// Ends all work in the team's factory, so that the test only gets reminders of work that it starts itself.
    /// </summary>
    private static void ClearFactoryWorkInProgress()
    {
        // Sponsor deals, the headquarters, parts and the custom engine are separate sources of
        // reminders, so all four are reset. A player may have no custom engine.
        var game = Game.instance;
        game.userDataManager.SetSponsorData(new());
        game.headquarters.Setup(new());
        game.partsManager.partsData.Building.Clear();
        if (game.userDataManager.customEngine is { } engine) engine.Data.Building = null;
    }

    /// <summary>
    /// Turns reminders on before the object is created and initialized. Tests that only read the
    /// planned reminders leave the address null, and those that watch the desktop pass the address
    /// of their private bus.
    /// </summary>
    private AppNotifications EnableReminders(string? dbusAddress = null)
    {
        AppNotifications.SetNotificationsEnabled(true);
        var notifications = new AppNotifications(_profileFolder, dbusAddress);
        notifications.Initialize();
        return notifications;
    }

    [Fact]
    public void A_friend_who_comes_online_is_announced_once()
    {
        // One object gets all five lists in turn, because the result depends on what it has seen
        // before.
        var pushNotifications = new AppPushNotifications();

        static FriendData Seen(string id, int minutesAgo) => new()
            { PlayfabID = id, LastLogin = ServerTime.GetCurrentServerTime().AddMinutes(-minutesAgo) };

        List<FriendData>[] friendLists =
        [
            [Seen("A", 1), Seen("B", 90)], [Seen("A", 2), Seen("B", 0)], [Seen("A", 3), Seen("B", 1)],
            [Seen("A", 50), Seen("B", 2)], [Seen("A", 0), Seen("B", 3)]
        ];
        // The first list announces nobody, though A was seen a minute ago. B goes from 90 minutes
        // to 0 in the second list and is announced, but not again at 1, 2 and 3 minutes. A is
        // announced in the fifth list, after 50 minutes away in the fourth.
        Assert.Equal(["", "B", "", "", "A"],
            friendLists.Select(friends =>
                string.Concat(pushNotifications.GetNewlyOnlineFriends(friends).Select(friend => friend.PlayfabID))));
    }

    [Fact]
    public void A_reminder_is_planned_only_for_the_part_and_the_factory_project_that_finish_first()
    {
        ClearFactoryWorkInProgress();
        var notifications = EnableReminders();
        Build(PartType.Gearbox, TimeSpan.FromHours(2));
        Build(PartType.Brakes, TimeSpan.FromHours(3));
        Game.instance.headquarters.Setup(new()
        {
            IsUpgrading = true,
            UpgradeTime = ServerTime.GetCurrentServerTimeUTCMS() + DateTimeUtility.HOUR_MS,
            ProjectInProgress = new()
                { ProjectID = 1, EndTime = ServerTime.GetCurrentServerTimeUTCMS() + 2 * DateTimeUtility.HOUR_MS },
        });
        notifications.ScheduleNotifications();
        // The upgrade ends after 1 hour and the project after 2, the gearbox after 2 hours and the
        // brakes after 3. Only the earlier of each pair is planned, and the order of the IDs
        // counts too.
        Assert.Equal([AppNotifications.HQ_UPGRADING, AppNotifications.GEARBOX_BUILT], Ids(notifications));

        // A null entry means that no such part is being built. Planning again replaces the earlier
        // plan, so the brakes move up and the gearbox reminder is gone.
        Game.instance.partsManager.partsData.Building[(int)PartType.Gearbox] = null!;
        notifications.ScheduleNotifications();
        Assert.Equal([AppNotifications.HQ_UPGRADING, AppNotifications.BRAKES_BUILT], Ids(notifications));

        AppNotifications.SetNotificationsEnabled(false);
        notifications.ScheduleNotifications();
        // Checked without Ids, because the reminder about the free reward must be gone as well.
        Assert.Empty(notifications.PlannedReminders);
    }

    [Fact]
    public void The_player_is_reminded_when_a_sponsors_deal_ends()
    {
        ClearFactoryWorkInProgress();
        Game.instance.userDataManager.SetSponsorData(new()
        {
            state = SponsorState.InProgress, sponsorID = 0,
            endTime = ServerTime.GetCurrentServerTimeUTCMS() + DateTimeUtility.HOUR_MS
        });
        var notifications = EnableReminders();
        notifications.ScheduleNotifications();
        Assert.Contains(AppNotifications.SPONSOR_OFFSET, Ids(notifications));
    }

    [Theory]
    [InlineData(12, AppNotifications.VIP_FINISHED)]
    [InlineData(36, AppNotifications.VIP_NEXT_DAY, AppNotifications.VIP_FINISHED)]
    [InlineData(84, AppNotifications.VIP_NEXT_DAY, AppNotifications.VIP_3_DAY, AppNotifications.VIP_FINISHED)]
    public void The_player_is_reminded_of_his_memberships_rewards_until_it_ends(int hoursLeft,
        params int[] expectedReminderIds)
    {
        // With 12 hours left, only the end is announced. 36 hours leave room for the next day's
        // reminder, and 84 hours, which is three and a half days, also for the one after three
        // days.
        ClearFactoryWorkInProgress();
        Game.instance.inventoryManager.AddInventoryItems([
            new()
            {
                ItemId = "viptoken_silver", ItemClass = "SC",
                Expiration = Services.Current.Clock.UtcNow.AddHours(hoursLeft)
            }
        ]);
        var notifications = EnableReminders();
        notifications.ScheduleNotifications();
        Assert.Equal(expectedReminderIds, Ids(notifications));
    }

    [Fact]
    public void Without_other_reminders_the_player_is_reminded_of_the_game_after_a_day()
    {
        ClearFactoryWorkInProgress();
        var notifications = EnableReminders();
        // A promotion is out of reach with this many points needed, whatever score the player has.
        Game.instance.player.playerChampionshipData.currentChampionship!.PointsForPromotion = int.MaxValue;
        notifications.ScheduleNotifications();
        // The first argument is the larger set: all five IDs must be planned, but others may be
        // too.
        Assert.Subset(Ids(notifications).ToHashSet(), new HashSet<int>
        {
            AppNotifications.TIME_OFFSET_24,
            AppNotifications.TIME_OFFSET_48,
            AppNotifications.TIME_OFFSET_72,
            AppNotifications.TIME_OFFSET_96,
            AppNotifications.SEASON_END_OFFSET,
        });
    }

    /// <summary>
    /// Initialize isn't called here, which stands for a game that is closed before it has loaded.
    /// Planning must then leave an existing list alone, unless reminders are turned off, in which
    /// case the list is deleted.
    /// </summary>
    [Fact]
    public void Reminders_are_kept_if_the_game_is_closed_while_it_loads()
    {
        var list = Path.Combine(Directory.CreateDirectory(Path.Combine(_profileFolder, "reminders")).FullName,
            "list.json");
        File.WriteAllText(list, "[]");
        AppNotifications.SetNotificationsEnabled(true);
        new AppNotifications(_profileFolder, null).ScheduleNotifications();
        Assert.True(File.Exists(list));
        AppNotifications.SetNotificationsEnabled(false);
        new AppNotifications(_profileFolder, null).ScheduleNotifications();
        Assert.False(File.Exists(list));
    }

    /// <summary>
    /// The IDs of the planned reminders except the one about the free reward, which is always planned.
    /// </summary>
    private static IEnumerable<int> Ids(AppNotifications notifications) =>
        notifications.PlannedReminders.Select(entry => entry.Id)
            .Where(id => id != AppNotifications.MONEY_TO_COLLET_3_HOURS);

    [Theory]
    [InlineData(1, 0, true, 1, 12)] // an hour after the daily reset, with a race left today
    [InlineData(1, 0, false, 1, 36)]
    [InlineData(1, 0, true, 13, 36)] // too late for today
    [InlineData(4, 0, true, 1, 84)] // the last day of racing
    [InlineData(0, 2, false, 1, 84)]
    public void A_tournament_reminder_appears_on_the_next_day_with_a_race(int day, int countdown, bool canRaceToday,
        int hour, int reminderHoursAfterDayStart)
    {
        // The start of the current game day is one day before the next daily reset, so the hours
        // in the test data count from the reset and not from midnight.
        var dayStart = TitleDataManager.GetNextDailyTickTime().AddDays(-1);
        // The expected times lie 12 hours after the start of a day: 12 is today, 36 = 24 + 12 is
        // tomorrow, and 84 = 3 * 24 + 12 is three days on.
        Assert.Equal(dayStart.AddHours(reminderHoursAfterDayStart),
            dayStart.AddHours(hour) + AppNotifications.GetSpanUntilNextTournamentTime(dayStart.AddHours(hour), day, 5,
                countdown, 2, 12, canRaceToday));
    }

    [Fact]
    public void A_reminder_appears_once_while_the_game_is_closed_and_disappears_when_the_player_returns()
    {
        if (!PrivateDBus.IsInstalled) Assert.Skip("dbus-daemon is not installed.");
        using var bus = new PrivateDBus();
        ClearFactoryWorkInProgress();
        var notifications = EnableReminders(bus.Address);
        RealTime.WaitUntil(() => notifications.isSupported);

        Build(PartType.Gearbox, TimeSpan.FromSeconds(2));
        notifications.ScheduleNotifications();
        RealTime.WaitUntil(() => bus.ShownNotifications.Count > 0);
        Assert.Equal(("Undercut", "The new gearbox is finished."), bus.ShownNotifications[0]);

        // The player has come back to the game: the old reminder is closed, and the next one isn't shown.
        ClearFactoryWorkInProgress();
        Build(PartType.Brakes, TimeSpan.FromSeconds(10));
        notifications.ScheduleNotifications();
        // Planning alone must close the old notification, so this wait comes before
        // ClearAllNotifications.
        RealTime.WaitUntil(() => bus.Closed.Count > 0);
        notifications.ClearAllNotifications();
        // The brakes would be finished after 10 seconds, so 12 seconds are enough to notice a
        // reminder that wasn't cancelled. The gearbox's notification stays in the list, hence the
        // comparison with 1.
        Assert.False(SpinWait.SpinUntil(() => bus.ShownNotifications.Count > 1, 12_000));
    }

    [Fact]
    public async Task The_game_stays_connected_to_the_desktop_after_showing_a_notification()
    {
        if (!PrivateDBus.IsInstalled) Assert.Skip("dbus-daemon is not installed.");
        using var bus = new PrivateDBus();
        Assert.NotNull(await new DesktopNotifications(bus.Address).Show("Undercut", "A friend is online."));
        // The handler records the sender before it replies, so the entry exists once Show has
        // returned. The sender must then stay on the bus for half a second.
        Assert.False(SpinWait.SpinUntil(() => !bus.IsConnected(bus.NotificationSenders[0]), 500));
    }

    [Fact]
    public void The_screen_is_kept_on_only_while_the_game_is_in_front()
    {
        if (!PrivateDBus.IsInstalled) Assert.Skip("dbus-daemon is not installed.");
        using var bus = new PrivateDBus();
        var inhibitor = new SleepInhibitor(bus.Address);
        inhibitor.KeepScreenOn(true);
        inhibitor.KeepScreenOn(true);
        RealTime.WaitUntil(() => bus.ProgramsKeepingScreenOn.Count > 0);
        Assert.True(bus.IsConnected(bus.ProgramsKeepingScreenOn[0]));
        inhibitor.KeepScreenOn(false);
        // The screen is released by leaving the bus, so the test watches the connection instead of
        // a further call.
        RealTime.WaitUntil(() => !bus.IsConnected(bus.ProgramsKeepingScreenOn[0]));
        // Two calls with true must lead to a single request. Checking at the end gives a second
        // one time to arrive.
        Assert.Single(bus.ProgramsKeepingScreenOn);
    }

    [Fact]
    public async Task The_reminder_process_ends_if_its_list_of_reminders_is_damaged()
    {
        var list = Path.Combine(_profileFolder, "list.json");
        // The JSON breaks off in the middle of an entry. The process must still end with exit code
        // 0 and remove the list.
        File.WriteAllText(list, "[{\"Due\":");
        Assert.Equal(0, await ReminderNotifier.Run(list, new GameClock(), new("unix:path=/nowhere")));
        Assert.False(File.Exists(list));
    }
}

/// <summary>
/// A private D-Bus that stands for the desktop session. It
/// records notifications, and which programs keep the screen on.
/// </summary>
public sealed class PrivateDBus : IPathMethodHandler, IDisposable
{
    private readonly Process _daemon;
    private readonly DBusConnection _connection;
    /// <summary>
    /// Raised before use, so the first ID is 1. In the notification protocol, 0 stands for no
    /// notification.
    /// </summary>
    private uint _lastNotificationId;

    public static bool IsInstalled => File.Exists("/usr/bin/dbus-daemon");

    public string Address { get; }
    public List<(string Title, string Text)> ShownNotifications { get; } = [];
    public List<string> NotificationSenders { get; } = [];
    public List<uint> Closed { get; } = [];
    public List<string> ProgramsKeepingScreenOn { get; } = [];

    /// <summary>
    /// Blocks until the bus can be used. The daemon prints its address as a line, which ReadLine
    /// waits for, and --nofork keeps it in the started process, so that Dispose can kill it. The
    /// handler is added before the names are requested, so no call to them can arrive without a
    /// handler.
    /// </summary>
    public PrivateDBus()
    {
        _daemon = Process.Start(
            new ProcessStartInfo("/usr/bin/dbus-daemon", ["--session", "--nofork", "--nopidfile", "--print-address"])
                { RedirectStandardOutput = true, RedirectStandardError = true })!;
        Address = _daemon.StandardOutput.ReadLine()!;
        _connection = new(Address);
        _connection.ConnectAsync().AsTask().GetAwaiter().GetResult();
        _connection.AddMethodHandler(this);
        foreach (var name in new[] { "org.freedesktop.Notifications", "org.freedesktop.ScreenSaver" })
            _connection.RequestNameAsync(name, RequestNameOptions.None).GetAwaiter().GetResult();
    }

    /// <summary>
    /// Together with HandlesChildPaths, this lets one handler serve objects below this path, such
    /// as /org/freedesktop/Notifications.
    /// </summary>
    public string Path => "/org/freedesktop";
    public bool HandlesChildPaths => true;

    /// <summary>
    /// Asks the bus whether the name has an owner. A sender's unique name is owned exactly as long
    /// as its connection lasts.
    /// </summary>
    public bool IsConnected(string who)
    {
        using var writer = _connection.GetMessageWriter();
        writer.WriteMethodCallHeader("org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
            "NameHasOwner", "s");
        writer.WriteString(who);
        return _connection
            .CallMethodAsync(writer.CreateMessage(), static (message, _) => message.GetBodyReader().ReadBool())
            .GetAwaiter().GetResult();
    }

    /// <summary>
    /// The member name alone selects the case, since the methods of the two services have different
    /// names. Calls are recorded before the reply, so a caller that has its answer finds the entry
    /// in the list.
    /// </summary>
    public ValueTask HandleMethodAsync(MethodContext context)
    {
        var reader = context.Request.GetBodyReader();
        switch (context.Request.MemberAsString)
        {
            case "GetCapabilities":
                using (var reply = context.CreateReplyWriter("as"))
                {
                    reply.WriteArray((string[])["body"]);
                    context.Reply(reply.CreateMessage());
                }
                break;
            case "Notify":
                NotificationSenders.Add(context.Request.SenderAsString!);
                // Arguments can only be read in order: the program's name, the ID to replace and
                // the icon come before the title and text.
                reader.ReadString();
                reader.ReadUInt32();
                reader.ReadString();
                ShownNotifications.Add((reader.ReadString(), reader.ReadString()));
                using (var reply = context.CreateReplyWriter("u"))
                {
                    reply.WriteUInt32(++_lastNotificationId);
                    context.Reply(reply.CreateMessage());
                }
                break;
            case "Inhibit":
                ProgramsKeepingScreenOn.Add(context.Request.SenderAsString!);
                using (var reply = context.CreateReplyWriter("u"))
                {
                    // The number identifies the request to its caller. A constant will do, because
                    // the tests tell programs apart by sender.
                    reply.WriteUInt32(1);
                    context.Reply(reply.CreateMessage());
                }
                break;
            case "CloseNotification":
                Closed.Add(reader.ReadUInt32());
                using (var reply = context.CreateReplyWriter(null)) context.Reply(reply.CreateMessage());
                break;
        }
        return default;
    }

    public void Dispose()
    {
        // Leaves the bus before the daemon is killed. Disposing a Process only frees its handle,
        // so Kill is needed to end the daemon.
        _connection.Dispose();
        _daemon.Kill();
        _daemon.Dispose();
    }
}
