/*
 * Starts whole games against a real profile folder and checks that a career survives closing,
 * broken starts, long absences, lost replies and version changes. StartedGame sets up a run,
 * drives it frame by frame and imitates an absence or a sleeping machine; BootTests builds its
 * scenarios on it. The tests look at the game through process-wide statics such as
 * UIManager.instance, App.instance and Services.Current, so a test closes one running game before
 * it relies on the next. What one run leaves in the profile folder is what the next run finds, and
 * several tests alter those files in between. Frames pass much faster than real time, so waits for
 * bundles or network replies are limited by a stopwatch instead of a frame count.
 */
using Career;
using Engine;

namespace Tests;

/// <summary>The whole game with its backend, started with a separate profile. A logged error fails the test.</summary>
public sealed class StartedGame : IDisposable
{
    /// <summary>
    /// Errors are only gathered here; WaitForHome is what fails the test because of them. A test
    /// that logs an error on purpose must therefore not call WaitForHome on the same game
    /// afterwards.
    /// </summary>
    private readonly List<string> _errors = [];
    public readonly GameRun Run;

    /// <summary>
    /// Profile, seed and language are set on top of the given options, so values that a caller puts
    /// there are replaced. The fixed language also lets tests compare texts through Localisation.
    /// </summary>
    public StartedGame(string profile, RunOptions? options = null)
    {
        Run = new((options ?? new()) with { Profile = profile, Seed = 3, Language = "English" });
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) _errors.Add(line.Text);
        };
    }

    /// <summary>Opens a server of the same version as the game, because games refuse any other.</summary>
    public static Backend.GameServer OpenServer(string folder, string? bundles = null) =>
        new(new(folder) { ClientVersion = VersionUtility.GetFullVersion(), BundlesFolder = bundles });

    public World World => Run.World;
    public static string Screen => UIManager.instance.currentScreenName;

    /// <summary>
    /// Runs the game in batches of 100 frames until the home screen shows, then requires that no
    /// error was logged since the game was created. It returns the game itself, so that a test can
    /// start it and wait for it in one using statement.
    /// </summary>
    public StartedGame WaitForHome()
    {
        // Frames pass fast, but bundles load in real time, so the limit is a minute and not a number of frames.
        var stopwatch = System.Diagnostics.Stopwatch.StartNew();
        // The clock is read only between batches, so a batch that has begun is finished before the
        // limit can fail the test.
        while (!Run.RunUntil("HomeScreen", 100))
            Assert.True(stopwatch.Elapsed.TotalSeconds < 60, $"The game stands at {Screen}, {App.instance.stateManager.currentState?.stateType}.");
        Assert.Empty(_errors);
        return this;
    }

    /// <summary>
    /// Imitates a minimised game. The clock moves between the pause and the return, so the game
    /// finds the whole absence when it comes back. The 40 frames afterwards are enough for a
    /// restart to have left the home screen, but the game need not be home again yet.
    /// </summary>
    public void LeaveFor(double minutes)
    {
        World.Pause(true);
        World.RunFrames(3);
        Services.Current.Clock.Move(TimeSpan.FromMinutes(minutes));
        World.Pause(false);
        World.RunFrames(40);
    }

    /// <summary>Lets the machine sleep. The game only notices this when the machine wakes.</summary>
    public void Sleep(double minutes)
    {
        // There is no pause here, unlike in LeaveFor: the game learns of the gap only through
        // Wake, which must be told the same span as the clock.
        Services.Current.Clock.Move(TimeSpan.FromMinutes(minutes));
        World.Wake(TimeSpan.FromMinutes(minutes));
        World.RunFrames(40);
    }

    /// <summary>The player's ID, team name, money, drivers and engineer as text, which must be the same after a restart.</summary>
    public static string SavedState => string.Join('\n', MultiplayerClient.instance.data.mPlayfabPlayerID, Game.instance.player.teamName,
        UIGame.Current.Balance(Career.CurrencyType.Money), UIGame.Current.Balance(Career.CurrencyType.Tokens),
        string.Join(",", Game.instance.inventoryManager.Drivers.Select(driver => driver.itemInstanceId).Order()),
        Game.instance.headquarters.engineerManager.engineer!.profileData.Name);

    public void Dispose() => Run.Dispose();
}

public sealed class BootTests : IDisposable
{
    /// <summary>
    /// xUnit creates a new instance of this class for each test case, so each case has its own
    /// empty folder. Dispose runs after the test method has returned, when the games and servers in
    /// its using declarations are already closed and no longer hold files in the folder.
    /// </summary>
    private readonly string _profile = Directory.CreateTempSubdirectory("undercut-boot-").FullName;

    public void Dispose() => Directory.Delete(_profile, recursive: true);

    [Fact]
    public void A_closed_game_starts_again_with_everything_it_had()
    {
        // The state is read inside the using block, because SavedState asks the running game and
        // must be read before that game is disposed.
        string before;
        using (new StartedGame(_profile).WaitForHome()) before = StartedGame.SavedState;
        using (new StartedGame(_profile).WaitForHome()) Assert.Equal(before, StartedGame.SavedState);
    }

    /// <summary>
    /// The benchmark changes the quality setting while it runs. The test waits until the chosen Low
    /// has become High, so that Quit comes in the middle of the measurement, and then expects Low
    /// again. Without that wait, the last check would also pass if the benchmark had never touched
    /// the setting.
    /// </summary>
    [Fact]
    public void A_game_that_is_closed_while_it_measures_the_machine_keeps_its_picture_quality()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        GraphicsQualitySettings.SetCurrentSetting(VLTShared.GameEnums.Level.Low);
        UIManager.instance.ChangeScreen(UIScreenType.BenchmarkScreen);
        Assert.True(game.World.RunUntil(() => GraphicsQualitySettings.GetCurrentSetting() == VLTShared.GameEnums.Level.High));
        game.World.Quit();
        Assert.Equal(VLTShared.GameEnums.Level.Low, GraphicsQualitySettings.GetCurrentSetting());
    }

    [Fact]
    public void Whoever_has_his_reminders_listed_still_hears_of_them()
    {
        using (new StartedGame(_profile).WaitForHome()) AppNotifications.SetNotificationsEnabled(true);
        // The list is laid down by hand between the two runs, so only the second start could
        // remove it. This game has no window; in the test with HasWindow below, reaching the home
        // screen does remove the list.
        var list = Path.Combine(Directory.CreateDirectory(Path.Combine(_profile, "reminders")).FullName, "list.json");
        File.WriteAllText(list, "[]");
        using (new StartedGame(_profile).WaitForHome()) Assert.True(File.Exists(list));
    }

    [Fact]
    public void Damaged_settings_cost_no_career()
    {
        string before;
        using (new StartedGame(_profile).WaitForHome()) before = StartedGame.SavedState;
        // The older copy is deleted first, so that the game can't fall back on it and has to cope
        // with the broken file alone.
        File.Delete(Path.Combine(_profile, "preferences.json.old"));
        File.WriteAllText(Path.Combine(_profile, "preferences.json"), "{ broken");
        using (new StartedGame(_profile).WaitForHome()) Assert.Equal(before, StartedGame.SavedState);

        // The career can also be moved to another machine without the settings file.
        var other = Path.Combine(_profile, "other");
        // Directory.Move needs an existing parent folder and a target that doesn't exist yet, so
        // only the new profile folder is created and not the career folder in it. Since it lies
        // inside the first profile, Dispose deletes it as well.
        Directory.CreateDirectory(other);
        Directory.Move(RunOptions.CareerIn(_profile), RunOptions.CareerIn(other));
        using (new StartedGame(other).WaitForHome()) Assert.Equal(before, StartedGame.SavedState);
    }

    /// <summary>
    /// The starts are broken off after 1, 14, 27 and so on up to 144 frames, twelve in all, each on
    /// the profile that the previous one left behind. If a broken start lost the career, a later
    /// one would create a new player and the ID would differ.
    /// </summary>
    [Fact]
    public void A_start_that_was_broken_off_anywhere_is_made_good_by_the_next()
    {
        string? id = null;
        for (var frames = 1; frames < 150; frames += 13)
        {
            using var broken = new StartedGame(_profile);
            broken.World.RunFrames(frames);
            // After a single frame, the player's ID isn't read yet. The first ID is therefore
            // taken after 14 frames, and the later starts and the whole one are compared with it.
            if (frames < 5) continue;
            id ??= MultiplayerClient.instance.data.mPlayfabPlayerID;
            Assert.Equal(id, MultiplayerClient.instance.data.mPlayfabPlayerID);
        }
        using var whole = new StartedGame(_profile).WaitForHome();
        Assert.Equal(id, MultiplayerClient.instance.data.mPlayfabPlayerID);
    }

    /// <summary>
    /// The limit is five minutes and belongs to the restart: 4.9 minutes keep the game on the home
    /// screen, 5.0 restart it. The last case shows that a sleeping machine is treated like a
    /// minimised window. In each case, the game must be home again in the end.
    /// </summary>
    [Theory]
    [InlineData(4.9, false, false)]
    [InlineData(5.0, false, true)]
    [InlineData(5.0, true, true)]
    public void Only_a_long_absence_starts_the_game_anew(double minutes, bool asleep, bool restarts)
    {
        using var game = new StartedGame(_profile).WaitForHome();
        if (asleep) game.Sleep(minutes);
        else game.LeaveFor(minutes);
        Assert.Equal(restarts, StartedGame.Screen != "HomeScreen");
        game.WaitForHome();
    }

    /// <summary>
    /// A game that was minimised for long restarts when the player opens it again. Many
    /// players close it at that moment, and their reminders must still be scheduled.
    /// </summary>
    [Fact]
    public void Who_closes_a_game_that_starts_anew_is_reminded_all_the_same()
    {
        using var game = new StartedGame(_profile, new() { HasWindow = true }).WaitForHome();
        AppNotifications.SetNotificationsEnabled(true);
        App.instance.notifications.Initialize();
        // The steps of LeaveFor are written out here, because the list has to be laid down between
        // the pause and the return. Six minutes are beyond the limit of five, so the return starts
        // the game anew.
        game.World.Pause(true);
        var list = Path.Combine(Directory.CreateDirectory(Path.Combine(_profile, "reminders")).FullName, "list.json");
        File.WriteAllText(list, "[]");
        Services.Current.Clock.Move(TimeSpan.FromMinutes(6));
        game.World.Pause(false);
        game.World.RunFrames(40);
        // At this point the game is still restarting. Scheduling must leave the list in place now,
        // while the finished start removes it, as the last check shows.
        App.instance.notifications.ScheduleNotifications();
        Assert.True(File.Exists(list));
        game.WaitForHome();
        Assert.False(File.Exists(list));
    }

    [Fact]
    public void A_clock_that_is_put_right_is_no_absence()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        game.World.Pause(true);
        var clock = Services.Current.Clock;
        // Hold and Release together set the clock six minutes ahead, and it runs on from there.
        // Clock.Move, in contrast, stands for time that has really passed. Six minutes would be
        // enough for a restart if the game took the change for an absence.
        clock.Hold(clock.GetUtcNow().AddMinutes(6));
        clock.Release();
        game.World.Pause(false);
        game.World.RunFrames(40);
        Assert.Equal("HomeScreen", StartedGame.Screen);
    }

    /// <summary>
    /// Each round takes 25 frames and the 43 of LeaveFor, so the pauses begin after 25, 93, 161 and
    /// 229 frames and hit different stages of the start. One minute is too short for a restart, so
    /// the start that is under way has to go on by itself.
    /// </summary>
    [Fact]
    public void An_absence_in_the_middle_of_the_start_does_no_harm()
    {
        using var game = new StartedGame(_profile);
        for (var i = 0; i < 4; i++)
        {
            game.World.RunFrames(25);
            game.LeaveFor(1);
        }
        game.WaitForHome();
    }

    [Fact]
    public void Whoever_was_away_since_before_the_first_page_sees_why_the_game_does_not_start()
    {
        using var game = new StartedGame(_profile);
        game.World.RunFrames(2);
        FaultyBackend.Break();
        game.LeaveFor(10);
        // The pattern demands that the error dialog is the only open one and that its button can
        // really be clicked, not merely that the dialog exists. The manager may still be null this
        // early, hence the question mark.
        Assert.True(game.World.RunUntil(() => UIManager.instance.dialogBoxManager?.openDialogs is [PlayfabErrorDialogBox { continueButton: { } again }] && game.World.CanClick(again.Node), 3000), StartedGame.Screen);
    }

    /// <summary>
    /// The second pause comes as soon as the game is back in its boot state, two frames later. Each
    /// return must lead to that state within 30 frames, and the start must still reach the home
    /// screen afterwards.
    /// </summary>
    [Fact]
    public void A_window_that_is_minimised_twice_at_once_does_not_hold_up_the_start()
    {
        using var game = new StartedGame(_profile);
        for (var i = 0; i < 2; i++)
        {
            game.World.RunFrames(2);
            game.World.Pause(true);
            game.World.Frame();
            game.World.Pause(false);
            Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 30));
        }
        game.WaitForHome();
    }

    /// <summary>
    /// If the game and the service have different versions, nothing is
    /// stored in the career, so that the earlier version can still open it.
    /// </summary>
    [Theory]
    [InlineData("2020.1.0", Texts.ServiceIsOlder)]
    [InlineData(null, Texts.VersionsDiffer)]
    [InlineData("2099.1.0", Texts.UpdateReady)]
    public void A_service_of_another_version_tells_who_has_to_update_and_notes_nothing(string? version, string says)
    {
        // An attribute takes only constants, so null stands for a version that is built from the
        // game's own version file. If the file held 2024.1, for example, the service would report
        // 2024.1.0.
        version ??= $"{File.ReadAllText(VLTShared.ContentFolder.Path("resources", "VLTVersion.txt")).Trim()}.0";
        Directory.CreateDirectory(Path.Combine(_profile, "published", "titledata"));
        File.WriteAllText(Path.Combine(_profile, "published", "titledata", "VersionData.json"), $"{{\"{version}\":{{}}}}");
        using var game = new StartedGame(_profile, new() { Published = Path.Combine(_profile, "published") });
        UpdateClientDialogBox? dialog = null;
        Assert.True(game.World.RunUntil(() => (dialog = UIManager.instance.dialogBoxManager?.openDialogs.OfType<UpdateClientDialogBox>().FirstOrDefault()) != null, 3_000));
        Assert.Equal(Localisation.Localise(says), dialog!.title.VisibleText);
        // The further frames give the game time to store its version in spite of the dialog. The
        // check then looks at the career on the server itself, because the game's own data
        // wouldn't show what was stored.
        game.World.RunFrames(30);
        Assert.False(((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call => call.Player.Has("UserVersionData")));
    }

    [Fact]
    public void Where_there_are_several_ways_to_log_in_the_player_chooses_once()
    {
        using (var first = new StartedGame(_profile))
        {
            SignInService.Current = new FriendsAccount();
            LoginScreen login = null!;
            // The assignment inside the condition keeps the screen that matched. It always yields
            // true here, so it doesn't change the outcome of the condition.
            Assert.True(first.World.RunUntil(() => UIManager.instance.currentScreen is LoginScreen { loginAccountBox.Active: true } screen && (login = screen) != null));
            first.World.RunFrames(20);
            first.World.Click(login.newPlayerButton);
            first.World.RunFrames(5);
            Assert.True(login.loginTypeBox.Active);
            first.World.Click(login.signInWithFacebook);
            first.World.RunFrames(20);

            // The sign-in service didn't answer. The player is told so, and can choose another way to log in.
            var notice = UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()!;
            Assert.True(notice.IsActive());
            first.World.Click(notice.continueButton!);
            first.World.RunFrames(20);
            first.World.Click(login.continueOnDeviceButton);
            first.WaitForHome();
        }
        // The second run offers the same ways to log in, but nothing is clicked. It can only get
        // home if the choice from the first run was stored in the profile.
        using var second = new StartedGame(_profile);
        SignInService.Current = new FriendsAccount();
        second.WaitForHome();
    }

    /// <summary>
    /// A sign-in service that answers at once. Without a token, LogIn fails, which plays the
    /// service that doesn't respond; with one, it succeeds and hands the token over. Refresh passes
    /// the token on whether or not the player is logged in.
    /// </summary>
    private sealed class FriendsAccount(string? token = null, bool loggedIn = false) : SignInService
    {
        private bool _loggedIn = loggedIn;

        public override bool IsAvailable => true;
        public override bool IsLoggedIn => _loggedIn;
        public override void Refresh(Action<string?> onToken) => onToken(token);
        public override void LogOut() => _loggedIn = false;

        public override void LogIn(Action<string?> onDone, Action<string> onFail)
        {
            _loggedIn = token != null;
            if (_loggedIn) onDone(token);
            else onFail("nobody answers");
        }
    }

    [Fact]
    public void A_career_that_hangs_on_another_account_opens_on_any_machine()
    {
        string player;
        using (var game = new StartedGame(_profile).WaitForHome())
        {
            // The account is linked to the career through its token. The second run uses the same
            // token and is logged in from the start, so the token is the only thing that leads it
            // back to this player.
            SignInService.Current = new FriendsAccount("token-of-a-player");
            var linked = false;
            App.instance.playfabAccountManager.LinkAccountWithFacebook(done => linked = done, () => Assert.Fail("refused"));
            Assert.True(game.World.RunUntil(() => linked));
            player = UIGame.Current.PlayerId;
        }

        // Without these files, the game starts as on another machine, which doesn't know the account's key.
        File.Delete(Path.Combine(_profile, "account.key"));
        File.Delete(Path.Combine(_profile, "preferences.json"));
        File.Delete(Path.Combine(_profile, "preferences.json.old"));
        using var other = new StartedGame(_profile);
        SignInService.Current = new FriendsAccount("token-of-a-player", loggedIn: true);
        Assert.True(other.World.RunUntil(() => UIManager.instance.currentScreen is LoginScreen { loginAccountBox.Active: true }));
        App.instance.stateManager.GetState<BootAppState>()!.OnPlayerChoiceDevice();
        other.WaitForHome();
        Assert.Equal(player, UIGame.Current.PlayerId);
    }

    /// <summary>
    /// When the machine's clock is changed, the game adjusts its offset to the service's time.
    /// Otherwise work could be finished for the service, but not in the game, or the other way round.
    /// </summary>
    [Fact]
    public void A_clock_that_is_set_during_play_takes_no_timer_from_its_service()
    {
        // The server keeps the careers and the service makes it reachable at an address. Port 0
        // lets the system choose a free port, which is why the game gets its address from the
        // service.
        using var server = StartedGame.OpenServer(Path.Combine(_profile, "shared"));
        using var service = new Backend.BackendService(server, 0);
        using var game = new StartedGame(_profile, new() { Backend = service.Address }).WaitForHome();
        // The offset is what has to be added to the machine's clock to get the service's time. It
        // starts near zero. Once the clock is set back three hours, it must become about +3 hours,
        // here with a tolerance of six minutes.
        Assert.InRange(ServerTime.GetServerTimeOffset().TotalSeconds, -2, 2);
        var clock = Services.Current.Clock;
        clock.Hold(clock.GetUtcNow().AddHours(-3));
        clock.Release();
        Assert.True(game.World.RunUntil(() => Math.Abs(ServerTime.GetServerTimeOffset().TotalHours - 3) < .1, 300));
    }

    [Fact]
    public void A_game_that_stays_open_while_its_service_is_updated_hears_that_it_has_to_be_updated_too()
    {
        var (careers, older) = (Path.Combine(_profile, "shared"), StartedGame.OpenServer(Path.Combine(_profile, "shared")));
        var service = new Backend.BackendService(older, 0);
        using var game = new StartedGame(_profile, new() { Backend = service.Address }).WaitForHome();
        // The old service and server are closed before the new ones open the same careers folder.
        // The new service also takes over the old port, because the running game knows only that
        // address.
        service.Dispose();
        older.Dispose();

        using var newer = new Backend.GameServer(new(careers) { ClientVersion = "2099.1.0.1" });
        using var updated = new Backend.BackendService(newer, new Uri(service.Address).Port);
        // The game finds out about the change through the reply to a call, so the test makes one.
        // The reply itself doesn't matter.
        BackendCalls.Send(server => server.Championship_HasRaceFeesToRefund(), _ => { });
        // Both waits below share this stopwatch, so the notice and the restart that follows it
        // have 60 seconds together.
        var stopwatch = System.Diagnostics.Stopwatch.StartNew();
        var expired = UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!;
        while (!expired.IsActive() && stopwatch.Elapsed.TotalSeconds < 60) game.World.Frame();
        Assert.Equal(Localisation.Localise(Texts.SessionExpired), expired.playfabErrorText.Text);
        game.World.RunFrames(20);
        game.World.Click(expired.continueButton!);
        while (Dialog() == null && stopwatch.Elapsed.TotalSeconds < 60) game.World.Frame();
        Assert.Equal(Localisation.Localise(Texts.UpdateReady), Dialog()?.title.VisibleText);

        static UpdateClientDialogBox? Dialog() => UIManager.instance.dialogBoxManager?.openDialogs.OfType<UpdateClientDialogBox>().FirstOrDefault();
    }

    [Fact]
    public void The_gift_for_an_update_lies_in_the_wallet_when_it_is_told()
    {
        // The career is changed directly on the server, so that it looks as if an earlier version
        // had played it last. The next start then finds a newer game and shows the dialog with the
        // gift.
        using (new StartedGame(_profile).WaitForHome()) ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call =>
        {
            call.Player.Set("UserVersionData", new Career.UserVersionData { userClientVersion = "2023.9.0" });
            call.Player.Set("$newestVersion", "2023.9.0");
            call.Player.Set("SoftUpdateRewardDate", call.In(TimeSpan.FromDays(1)));
        });

        using var game = new StartedGame(_profile);
        UpdateClientDialogBox? thanks = null;
        Assert.True(game.World.RunUntil(() => (thanks = UIManager.instance.dialogBoxManager?.openDialogs.OfType<UpdateClientDialogBox>().FirstOrDefault()) != null, 900));
        game.World.RunFrames(20);
        game.World.Click(thanks!.continueButton!);
        game.WaitForHome();
        // RunAs has to carry out its callback before it returns, because the value is compared
        // right afterwards. The service's balance is the measure, and the game's wallet must agree
        // with it.
        var kept = 0;
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call => kept = call.Player.Tokens);
        Assert.Equal(kept, Game.instance.financeManager.tokens);
    }

    [Fact]
    public void A_career_at_a_service_opens_in_one_window_at_a_time()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profile, "shared"));
        using var service = new Backend.BackendService(server, 0);
        // The refusal comes from the constructor of StartedGame, so the second game never exists
        // and needs no disposal. Closing the first game frees the career again, which the next
        // line checks.
        using (Open()) Assert.Equal(BackendErrorCode.ServiceUnavailable, Assert.Throws<Backend.StorageException>(Open).Code);
        using (Open()) { }

        StartedGame Open() => new(_profile, new() { Backend = service.Address });
    }

    [Fact]
    public void A_backend_that_stops_in_mid_call_is_waited_for()
    {
        // The service must later come back at the same address, so the port has to be known
        // beforehand. A listener on port 0 gets a free one from the system, and stopping it frees
        // that port for the service.
        var free = new System.Net.Sockets.TcpListener(System.Net.IPAddress.Loopback, 0);
        free.Start();
        var port = ((System.Net.IPEndPoint)free.LocalEndpoint).Port;
        free.Stop();
        using var server = StartedGame.OpenServer(Path.Combine(_profile, "shared"));
        var service = new Backend.BackendService(server, port);
        using var game = new StartedGame(_profile, new() { Backend = $"http://127.0.0.1:{port}/" });
        Pass(() => StartedGame.Screen == "HomeScreen" && !UIManager.instance.isScreenFadeActive);

        // Only the service is closed. The server with the careers stays open and is handed to the
        // next service, so the waiting call can be answered as if the connection had merely been
        // interrupted.
        service.Dispose();
        var answered = false;
        BackendCalls.Send(server => server.Championship_HasRaceFeesToRefund(), _ => answered = true);
        var notice = UIManager.instance.dialogBoxManager.GetDialog<NoInternetConnectionDialogBox>()!;
        Pass(notice.IsActive);
        Assert.False(answered);

        using var back = new Backend.BackendService(server, port);
        Pass(() => answered && !notice.IsActive());

        // Runs frames until the condition holds. Replies take real time, however fast the frames pass.
        void Pass(Func<bool> condition)
        {
            var stopwatch = System.Diagnostics.Stopwatch.StartNew();
            while (!condition() && stopwatch.Elapsed.TotalSeconds < 60) game.World.Frame();
            Assert.True(condition(), StartedGame.Screen);
        }
    }

    /// <summary>
    /// The server carries out the purchase, but the game is told that the service is unavailable
    /// and asks again. With 100 tokens and a price of 30, the wallet must then hold 70; 40 would
    /// mean that the repeated request was charged as well.
    /// </summary>
    [Fact]
    public void A_purchase_whose_answer_is_lost_is_made_once()
    {
        using var game = new StartedGame(_profile, new() { IsSeasoned = true }).WaitForHome();
        StoreItem? pack = null;
        Assert.True(game.World.RunUntil(() => (pack = StoreShelves.Available(GameEnums.StoreSections.Money).FirstOrDefault(item => item.price.Currency == CurrencyType.Tokens)) != null));
        var (wallet, isBought) = (Game.instance.financeManager, false);
        var tokens = wallet.tokens;
        // The wrapper is put in place only now, when the pack has been found, so the start of the
        // game isn't affected. isBought can become true only through a repeated request, because
        // the reply to the first one is replaced by an error.
        Services.Current.Backend = new LostAnswer(Services.Current.Backend!, typeof(PurchaseItemRequest));
        Game.instance.storeManager.PurchaseItem(pack!, _ => isBought = true);
        Assert.True(game.World.RunUntil(() => isBought));
        Assert.Equal(tokens - pack!.price.Amount, wallet.tokens);
    }

    [Fact]
    public void A_start_goes_on_though_the_answer_about_the_time_was_lost()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        Services.Current.Backend = new LostAnswer(Services.Current.Backend!, typeof(GetServerTimeRequest));
        App.instance.RestartGame(false, true);
        // The old game must be gone first. Otherwise the next condition would already hold for it,
        // and the test would pass before the restart had begun.
        Assert.True(game.World.RunUntil(() => !Game.IsActiveAndComplete()));
        Assert.True(game.World.RunUntil(() => Game.IsActiveAndComplete() && StartedGame.Screen == "HomeScreen", 3000), StartedGame.Screen);
    }

    /// <summary>
    /// A restart must stop pages that are opening, and ignore
    /// late replies. Otherwise they would affect the new game.
    /// </summary>
    [Theory]
    [InlineData(5, UIManager.ScreenTransition.Fade)]
    [InlineData(0, UIManager.ScreenTransition.None)]
    [InlineData(-5, UIManager.ScreenTransition.Fade)]
    [InlineData(-15, UIManager.ScreenTransition.None)]
    public void No_page_and_no_answer_of_the_old_game_comes_through_a_restart(int frames, UIManager.ScreenTransition transition)
    {
        using var game = new StartedGame(_profile, new() { IsSeasoned = true }).WaitForHome();
        StoreItem? pack = null;
        Assert.True(game.World.RunUntil(() => (pack = StoreShelves.Available(GameEnums.StoreSections.Money).FirstOrDefault(item => item.price.Currency == CurrencyType.Tokens)) != null));
        var tokens = Game.instance.financeManager.tokens;
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 3);
        // The callback belongs to the old game and must not run any more. The purchase itself
        // still counts, so the last line expects the new game to show the lower balance.
        Game.instance.storeManager.PurchaseItem(pack!, _ => Assert.Fail("The player has left."));
        if (frames < 0) App.instance.RestartGame(false, true);
        game.World.RunFrames(Math.Max(0, -frames));
        UIManager.instance.ChangeScreenFull(UIScreenType.StoreScreen, transition, 1);
        game.World.RunFrames(Math.Max(0, frames));
        if (frames >= 0) App.instance.RestartGame(false, true);
        // From here on, the backend's replies aren't delayed any
        // more, otherwise the next login would overtake the purchase.
        FaultyBackend.Repair();
        Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState));
        Assert.Equal(nameof(TitleLoadingScreen), StartedGame.Screen);
        game.WaitForHome();
        Assert.Equal(tokens - pack!.price.Amount, Game.instance.financeManager.tokens);
    }

    /// <summary>A game is logged out when its career is opened on another machine while this one sleeps.</summary>
    [Fact]
    public void Whoever_is_no_longer_logged_in_isnt_asked_for_the_time_in_every_frame()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        Services.Current.Backend!.ForgetSession();
        // The jump of an hour gives the game a reason to ask for the time, and without a session
        // it can't get an answer. The time must nevertheless count as ready in each of the checked
        // frames, not just in one of them.
        Services.Current.Clock.Hold(Services.Current.Clock.GetUtcNow() + TimeSpan.FromHours(1));
        game.World.RunFrames(5);
        for (var frame = 0; frame < 5; frame++)
        {
            game.World.Frame();
            Assert.True(ServerTime.isReady);
        }
    }

    [Theory]
    [InlineData(FaultyBackend.Trouble.Silent)]
    [InlineData(FaultyBackend.Trouble.Late)]
    public void Of_two_choices_the_later_one_holds_though_the_first_arrives_after_it(FaultyBackend.Trouble trouble)
    {
        using var game = new StartedGame(_profile, new() { IsSeasoned = true }).WaitForHome();
        var team = Game.instance.player.team;
        var (one, other) = (team.GetCar(0).strategy!, team.GetCar(1).strategy!);
        Assert.NotEqual(one.itemId, other.itemId);
        FaultyBackend.Break(trouble, 1);
        // The first choice puts the same card into both cars, so it differs from the second one in
        // the first car. If it took effect last, the server would hold the first card twice
        // instead of the other card followed by it.
        Choose(one, one);
        FaultyBackend.Repair();
        Choose(other, one);
        game.World.RunFrames(90);
        // The game must not be left waiting for the first submission, even in the case where its
        // reply never comes.
        Assert.False(team.isSubmitting);
        FaultyBackend.Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call =>
            Assert.Equal([other.itemId, one.itemId], call.Deck.Strategies.Select(card => card.ItemId)));

        void Choose(StrategyInventoryItem first, StrategyInventoryItem second)
        {
            team.GetCar(0).SetStrategy(first);
            team.GetCar(1).SetStrategy(second);
            team.SubmitTeamToPlayfab(false);
        }
    }

    [Fact]
    public void A_new_recovery_key_comes_again_until_the_player_has_taken_it()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        UIManager.instance.dialogBoxManager.GetDialog<RecoveryKeyDialogBox>()!.Show("ABCD-EFGH", () => { });
        // Six minutes are enough to restart the game, which closes the dialog before the player
        // has confirmed it. The key must then be shown again by the new start, and only the
        // continue button ends that.
        game.Sleep(6);
        game.WaitForHome();
        Assert.True(game.World.RunUntil(() => Shown?.key.Text == "ABCD-EFGH", 900));
        Shown!.OnContinueButton();
        game.World.RunFrames(60);
        Assert.Null(Shown);
    }

    /// <summary>
    /// Looks among the open dialogs each time and is null if the key isn't shown. GetDialog would
    /// also return a dialog that isn't open, as other tests do before they check IsActive.
    /// </summary>
    private static RecoveryKeyDialogBox? Shown => UIManager.instance.dialogBoxManager.openDialogs.OfType<RecoveryKeyDialogBox>().FirstOrDefault();

    [Fact]
    public void Invitations_come_also_after_a_restart_that_dropped_the_question_for_them()
    {
        using var game = new StartedGame(_profile, new() { IsSeasoned = true }).WaitForHome();
        var asked = 0;
        FaultyBackend.Current.Asked += request => asked += request is ExecuteFunctionRequest { Function: var function } && function.Contains("GetGroupInvitations") ? 1 : 0;
        Assert.True(game.World.RunUntil(() => asked > 0, 900));
        // The game asks for invitations again while it restarts, before the connection is back.
        game.World.RunFrames(149);
        FaultyBackend.Break(FaultyBackend.Trouble.Late, 2);
        game.Sleep(6);
        // Exactly one further question must have been asked during the restart. This checks that
        // the frames counted above still hit the right moment; otherwise the test could pass
        // without a dropped question.
        Assert.Equal(2, asked);
        FaultyBackend.Repair();
        game.WaitForHome();
        // Counting starts again, and two questions are required, so that it isn't enough if the
        // game asks once more and then stops.
        asked = 0;
        Assert.True(game.World.RunUntil(() => asked > 1, 900));
    }

    /// <summary>
    /// Carries out the first request of a kind, but loses the reply, and reports that the service is unavailable.
    /// </summary>
    private sealed class LostAnswer(IGameBackend backend, Type kind) : IGameBackend
    {
        private bool _isLost;

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError) where TReply : class
        {
            // The first request of exactly this type finds _isLost false, so isKept becomes false
            // and the flag is set. A repetition finds the flag set and gets its real reply. The
            // flag is set before the request is passed on, so this also holds if the game repeats
            // the request from within the error callback.
            var isKept = _isLost || request.GetType() != kind;
            _isLost |= !isKept;
            backend.Send(request, isKept ? onReply : _ => onError(new() { Code = BackendErrorCode.ServiceUnavailable }), onError);
        }

        public void Update() => backend.Update();
        public void ForgetSession() => backend.ForgetSession();
        public void Dispose() => backend.Dispose();
    }

    [Fact]
    public void An_error_shows_one_dialog_whose_only_way_on_is_out()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        Log.Error("Something broke.");
        Log.Error("Something else broke because of it.");
        game.World.RunFrames(20);
        var dialog = UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!;
        Assert.True(dialog.IsActive());
        // The text must begin with the first of the two errors, followed by the place where it was
        // logged. The second error is only a consequence and must not replace it.
        Assert.StartsWith($"Something broke.\nat Tests.BootTests.{nameof(An_error_shows_one_dialog_whose_only_way_on_is_out)}", dialog.playfabErrorText.Text);
        game.World.Click(dialog.continueButton!);
        game.World.RunFrames(3);
        Assert.True(game.World.Quitting);
    }

    /// <summary>A second error is reported, too, even if the game has restarted after a long absence since the first one.</summary>
    [Fact]
    public void An_error_is_told_also_after_a_long_absence_from_another_one()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        Break();
        game.Sleep(6);
        // WaitForHome can't be used here, because it would fail on the error that was logged on
        // purpose. Waiting first for the home screen to go and then for it to return ensures that
        // the second error falls into the restarted game.
        Assert.True(game.World.RunUntil(() => StartedGame.Screen != "HomeScreen"));
        Assert.True(game.World.RunUntil(() => StartedGame.Screen == "HomeScreen", 3000), StartedGame.Screen);
        Break();

        void Break()
        {
            Log.Error("Something broke.");
            game.World.RunFrames(20);
            Assert.True(UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!.IsActive());
        }
    }
}
