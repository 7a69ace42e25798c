/*
 * Starts the whole game in a temporary profile and checks that it reaches the home screen, keeps
 * the career and tells the player what is wrong when it can't go on. StartedGame wraps a running
 * game: a test constructs it, usually calls WaitForHomeScreen, then drives frames, clicks and the
 * clock, and disposes it before it opens the same profile again. The tests read the game's state
 * through static instances such as UIManager.instance, so they must do so while the game in
 * question is open. Faults come from FaultyBackend, from a backend wrapper that loses a reply, or
 * from services that are closed and reopened.
 */
using Career;
using Engine;

namespace Tests;

/// <summary>The whole game with its backend, started with a separate profile. A logged error fails the test.</summary>
public sealed class StartedGame : IDisposable
{
    /// <summary>
    /// Collects errors for the whole life of this object. They are checked in WaitForHomeScreen, so
    /// an error that is logged later fails the test only if that method is called again.
    /// </summary>
    private readonly List<string> _errors = [];
    public readonly RunningGame Run;

    /// <summary>
    /// Copies the given options before it sets the profile, seed and language, so a test can use
    /// one options object for several starts. The fixed seed and language make runs comparable and
    /// let tests compare texts.
    /// </summary>
    public StartedGame(string profile, RunOptions? options = null)
    {
        Run = new((options ?? new()) with { Profile = profile, RandomSeed = 3, Language = "English" });
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) _errors.Add(line.Text);
        };
    }

    /// <summary>Opens a server of the same version as the game, because games refuse any other.</summary>
    public static Backend.GameServer OpenServer(string careerFolder, string? assetBundleFolder = null) =>
        new(new(careerFolder)
            { RequiredClientVersion = VersionUtility.GetFullVersion(), AssetBundlesFolder = assetBundleFolder });

    public World World => Run.World;
    /// <summary>
    /// Reads the static instance and not this object's game, so it is meaningful only while a game
    /// is open.
    /// </summary>
    public static string ScreenName => UIManager.instance.currentScreenName;

    /// <summary>
    /// Can be called again after a restart, and returns at once if the home screen is already
    /// there. It fails if any error was logged since this object was created, so tests that log
    /// errors on purpose wait in another way.
    /// </summary>
    public StartedGame WaitForHomeScreen()
    {
        RealTime.WaitUntil(() => Run.RunUntil("HomeScreen", 1));
        Assert.Empty(_errors);
        return this;
    }

    /// <summary>
    /// The clock moves while the game is paused, so the game sees the whole absence when it is
    /// resumed. The 40 frames afterwards give a restart time to begin, and callers rely on this
    /// when they look at the screen.
    /// </summary>
    public void MinimiseForMinutes(double minutes)
    {
        World.Pause(true);
        World.RunFrames(3);
        Services.Current.Clock.ShiftTime(TimeSpan.FromMinutes(minutes));
        World.Pause(false);
        World.RunFrames(40);
    }

    /// <summary>Lets the machine sleep. The game only notices this when the machine wakes.</summary>
    public void LetMachineSleepForMinutes(double minutes)
    {
        // The game isn't paused first, unlike in MinimiseForMinutes. The clock has to be ahead
        // before the game is told that the machine has woken.
        Services.Current.Clock.ShiftTime(TimeSpan.FromMinutes(minutes));
        World.ResumeAfterSleep(TimeSpan.FromMinutes(minutes));
        World.RunFrames(40);
    }

    /// <summary>
    /// The player's ID, team name, money, drivers and engineer as text, which must be the same after a restart.
    /// </summary>
    public static string CareerSummary => string.Join('\n', MultiplayerClient.instance.data.mPlayfabPlayerID,
        Game.instance.player.teamName, Game.instance.financeManager.Get(Career.CurrencyType.Money),
        Game.instance.financeManager.Get(Career.CurrencyType.Tokens),
        string.Join(",", Game.instance.inventoryManager.Drivers.Select(driver => driver.itemInstanceId).Order()),
        Game.instance.headquarters.engineerManager.engineer!.profileData.Name);

    public void Dispose() => Run.Dispose();
}

/// <summary>
/// The test framework creates a new object for each test and each row of data, so every case begins
/// with an empty profile folder. Starting a second game in that folder is how a test closes and
/// reopens the game.
/// </summary>
public sealed class GameStartTests : IDisposable
{
    private readonly string _profileFolder = Directory.CreateTempSubdirectory("undercut-boot-").FullName;

    public void Dispose() => Directory.Delete(_profileFolder, recursive: true);

    [Fact]
    public void The_career_is_unchanged_after_the_game_was_closed_and_started_again()
    {
        string previousState;
        // The summary is read inside the using statement, because it comes from the game that is
        // still open.
        using (new StartedGame(_profileFolder).WaitForHomeScreen()) previousState = StartedGame.CareerSummary;
        using (new StartedGame(_profileFolder).WaitForHomeScreen())
            Assert.Equal(previousState, StartedGame.CareerSummary);
    }

    [Fact]
    public void The_graphics_quality_is_unchanged_if_the_game_is_closed_during_the_graphics_test()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        GraphicsQualitySettings.SetCurrentSetting(VLTShared.GameEnums.Level.Low);
        UIManager.instance.ChangeScreen(UIScreenType.BenchmarkScreen);
        // Waits until the graphics test has really replaced the player's choice. Quitting earlier
        // would find Low still set and prove nothing.
        Assert.True(game.World.RunUntil(() =>
            GraphicsQualitySettings.GetCurrentSetting() == VLTShared.GameEnums.Level.High));
        game.World.Quit();
        Assert.Equal(VLTShared.GameEnums.Level.Low, GraphicsQualitySettings.GetCurrentSetting());
    }

    [Fact]
    public void Scheduled_reminders_are_kept_when_the_game_starts_and_closes_again()
    {
        using (new StartedGame(_profileFolder).WaitForHomeScreen()) AppNotifications.SetNotificationsEnabled(true);
        var list = Path.Combine(Directory.CreateDirectory(Path.Combine(_profileFolder, "reminders")).FullName,
            "list.json");
        // Plants a list that the next start could delete. HasWindow isn't set in this test,
        // whereas the test of reminders during a restart sets it and expects the list to be gone
        // at the home screen.
        File.WriteAllText(list, "[]");
        using (new StartedGame(_profileFolder).WaitForHomeScreen()) Assert.True(File.Exists(list));
    }

    [Fact]
    public void The_career_is_kept_if_the_settings_file_is_damaged()
    {
        string previousState;
        using (new StartedGame(_profileFolder).WaitForHomeScreen()) previousState = StartedGame.CareerSummary;
        // Removes the second settings file too, so that the game can't take its settings from
        // there.
        File.Delete(Path.Combine(_profileFolder, "preferences.json.old"));
        File.WriteAllText(Path.Combine(_profileFolder, "preferences.json"), "{ broken");
        using (new StartedGame(_profileFolder).WaitForHomeScreen())
            Assert.Equal(previousState, StartedGame.CareerSummary);

        // The career can also be moved to another machine without the settings file.
        var other = Path.Combine(_profileFolder, "other");
        Directory.CreateDirectory(other);
        // Move creates the career folder itself but not the folder above it, which is why "other"
        // is created first.
        Directory.Move(RunOptions.GetCareerFolder(_profileFolder), RunOptions.GetCareerFolder(other));
        using (new StartedGame(other).WaitForHomeScreen()) Assert.Equal(previousState, StartedGame.CareerSummary);
    }

    [Fact]
    public void A_player_is_told_that_his_career_is_lost_before_the_introduction_begins()
    {
        var careerFolder = Directory.CreateDirectory(RunOptions.GetCareerFolder(_profileFolder)).FullName;
        // Puts 8192 question marks where the career's database belongs, so the file exists but
        // can't be read as one.
        File.WriteAllText(Path.Combine(careerFolder, "career.db"), new string('?', 8192));
        using var game = new StartedGame(_profileFolder, new() { StartsWithTutorial = true });
        GenericConfirmationDialogBox? message = null;
        // Waits for both at once: the introduction's first screen must be there with the message
        // already open on it. The condition also stores the dialog that is clicked below.
        Assert.True(game.World.RunUntil(() =>
            StartedGame.ScreenName == "TutorialChooseCarScreen"
            && (message = UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>())!.IsActive()));
        // The press on "OK" doesn't also confirm the engineer's first message, which was hidden by this one.
        game.World.RunFrames(90);
        Assert.True(game.World.Click(message!.continueButton!));
        game.World.RunFrames(30);
        Assert.False(Game.instance.tutorialManager.isPassedFirstTutorialStep);
    }

    [Fact]
    public void The_game_still_starts_with_the_same_career_after_earlier_starts_were_interrupted()
    {
        string? id = null;
        // Interrupts twelve starts, after 1, 14, 27 and so on up to 144 frames, so that they end
        // at different stages of the same start.
        for (var frameCount = 1; frameCount < 150; frameCount += 13)
        {
            using var interruptedGame = new StartedGame(_profileFolder);
            interruptedGame.World.RunFrames(frameCount);
            // After a single frame the game has not got far enough to have an ID. The first one is
            // therefore taken after 14 frames, and each later start must show the same.
            if (frameCount < 5) continue;
            id ??= MultiplayerClient.instance.data.mPlayfabPlayerID;
            Assert.Equal(id, MultiplayerClient.instance.data.mPlayfabPlayerID);
        }
        using var whole = new StartedGame(_profileFolder).WaitForHomeScreen();
        Assert.Equal(id, MultiplayerClient.instance.data.mPlayfabPlayerID);
    }

    /// <summary>
    /// The limit is five minutes and includes the exact value: 4.9 minutes leave the game as it is,
    /// 5.0 restart it, whether it was minimised or the machine slept.
    /// </summary>
    [Theory]
    [InlineData(4.9, false, false)]
    [InlineData(5.0, false, true)]
    [InlineData(5.0, true, true)]
    public void The_game_restarts_only_after_a_long_absence(double minutes, bool isMachineAsleep, bool isRestarting)
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        if (isMachineAsleep)
            game.LetMachineSleepForMinutes(minutes);
        else
            game.MinimiseForMinutes(minutes);
        // A restart has left the home screen by now, because both helpers run 40 frames after the
        // absence.
        Assert.Equal(isRestarting, StartedGame.ScreenName != "HomeScreen");
        game.WaitForHomeScreen();
    }

    /// <summary>
    /// If the game was minimised for a long time, it restarts when the player opens it again.
    /// Many players close it at that moment, and their reminders must still be scheduled.
    /// </summary>
    [Fact]
    public void Reminders_are_scheduled_even_if_the_game_is_closed_while_it_restarts()
    {
        using var game = new StartedGame(_profileFolder, new() { HasWindow = true }).WaitForHomeScreen();
        AppNotifications.SetNotificationsEnabled(true);
        App.instance.notifications.Initialize();
        game.World.Pause(true);
        var list = Path.Combine(Directory.CreateDirectory(Path.Combine(_profileFolder, "reminders")).FullName,
            "list.json");
        // Written after the pause, so the list exists for certain when the game comes back,
        // whatever pausing did.
        File.WriteAllText(list, "[]");
        // Six minutes are over the limit of five, so the game restarts when it is resumed.
        Services.Current.Clock.ShiftTime(TimeSpan.FromMinutes(6));
        game.World.Pause(false);
        game.World.RunFrames(40);
        // Asks for the reminders in the middle of the restart, as when the game is closed then.
        // The new game isn't loaded yet, and the list must not be lost because of that.
        App.instance.notifications.ScheduleNotifications();
        Assert.True(File.Exists(list));
        game.WaitForHomeScreen();
        // The player has arrived in the game, so the reminders are withdrawn.
        Assert.False(File.Exists(list));
    }

    [Fact]
    public void A_change_of_the_clock_does_not_count_as_an_absence()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        game.World.Pause(true);
        var clock = Services.Current.Clock;
        // Sets the clock to another time and lets it run on from there. In contrast to ShiftTime,
        // this must not count as time that has passed, or the six minutes would restart the game.
        clock.Hold(clock.GetUtcNow().AddMinutes(6));
        clock.Release();
        game.World.Pause(false);
        game.World.RunFrames(40);
        Assert.Equal("HomeScreen", StartedGame.ScreenName);
    }

    [Fact]
    public void The_game_starts_even_if_its_window_is_minimised_for_some_minutes()
    {
        using var game = new StartedGame(_profileFolder);
        // Minimises the game four times at different stages of its start. Each absence lasts one
        // minute, which is below the limit for a restart.
        for (var i = 0; i < 4; i++)
        {
            game.World.RunFrames(25);
            game.MinimiseForMinutes(1);
        }
        game.WaitForHomeScreen();
    }

    [Fact]
    public void A_game_that_fails_to_start_while_minimised_still_shows_an_error()
    {
        using var game = new StartedGame(_profileFolder);
        // Two frames are enough for the start to begin but not to finish, so the connection breaks
        // in the middle of it.
        game.World.RunFrames(2);
        FaultyBackend.Break();
        game.MinimiseForMinutes(10);
        // The dialog has to be the only one open, and its button must be within reach of a click,
        // not just exist. The manager may still be missing early in a start, hence the check for
        // null.
        Assert.True(game.World.RunUntil(() =>
            UIManager.instance.dialogBoxManager?.openDialogs is [PlayfabErrorDialogBox { continueButton: { } again }]
            && game.World.CanClick(again.Node), 3000), StartedGame.ScreenName);
    }

    [Fact]
    public void A_newcomer_is_told_when_too_many_others_have_come_from_his_network()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profileFolder, "shared"));
        // With a limit of zero, the very first newcomer is already one too many, and the test
        // needs no other players.
        using var service = new Backend.BackendService(server, new Backend.ServiceOptions { MaxNewAccountsPerDay = 0 });
        using var game = new StartedGame(_profileFolder, new() { BackendAddress = service.Address });
        Assert.True(game.World.RunUntil(() =>
            UIManager.instance.dialogBoxManager?.openDialogs is [PlayfabErrorDialogBox dialog]
            && dialog.playfabErrorText.Text == Localisation.Localise(Texts.TooManyNewPlayers), 3000));
    }

    [Fact]
    public void A_player_is_told_which_server_does_not_answer()
    {
        // Port 1 of this machine, where normally nothing listens, refuses the connection. The
        // message names the host without the port.
        using var game = new StartedGame(_profileFolder, new() { BackendAddress = "http://127.0.0.1:1/" });
        Assert.True(game.World.RunUntil(() =>
            UIManager.instance.dialogBoxManager?.openDialogs is [PlayfabErrorDialogBox dialog]
            && dialog.playfabErrorText.Text == Localisation.Format(Texts.ServerSilent, "127.0.0.1"), 3000));
    }

    [Fact]
    public void A_friends_link_opens_the_team_on_the_server_where_the_player_was_last()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profileFolder, "shared"));
        // Port 0 lets the system choose a free one. The address to give to the game must therefore
        // be read from the service.
        using var service = new Backend.BackendService(server, 0);
        var startWithLink = new RunOptions { StartsOnLastServer = true };
        // A new profile has no last server to return to, so the start is refused instead of
        // opening a career on this machine.
        Assert.Throws<InvalidDataException>(() => Play(Path.Combine(_profileFolder, "newcomer"), startWithLink));

        var player = Play(_profileFolder, new() { BackendAddress = service.Address });
        // Plays once without a server, which gives a different player. The link below must still
        // lead to the server, so this game in between may not make the profile forget it.
        Assert.NotEqual(player, Play(_profileFolder, new()));
        Assert.Equal(player, Play(_profileFolder, startWithLink));

        // The ID is read before the game is disposed, and the game is closed on return, so the
        // next call can open the same profile.
        static string Play(string profile, RunOptions options)
        {
            using var game = new StartedGame(profile, options).WaitForHomeScreen();
            return MultiplayerClient.instance.data.mPlayfabPlayerID;
        }
    }

    [Fact]
    public void The_game_starts_even_if_its_window_is_minimised_twice()
    {
        using var game = new StartedGame(_profileFolder);
        // Each round pauses the game for one frame very early in its start. The game must be in
        // its boot state within 30 frames, and the second round checks that this also works after
        // the first.
        for (var i = 0; i < 2; i++)
        {
            game.World.RunFrames(2);
            game.World.Pause(true);
            game.World.RunFrame();
            game.World.Pause(false);
            Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 30));
        }
        game.WaitForHomeScreen();
    }

    /// <summary>
    /// If the game and the service have different versions, nothing is
    /// stored in the career, so that the earlier version can still open it.
    /// </summary>
    [Theory]
    [InlineData("2020.1.0", Texts.ServiceIsOlder)]
    [InlineData(null, Texts.VersionsDiffer)]
    [InlineData("2099.1.0", Texts.UpdateReady)]
    public void If_game_and_service_have_different_versions_the_game_says_which_one_must_be_updated_and_stores_nothing(
        string? version, string expectedTitle)
    {
        // Without a given version, the test uses the number from the game's own version file with
        // ".0" added. Neither side is then clearly older, so the game can only say that the
        // versions differ.
        version ??= $"{File.ReadAllText(VLTShared.ContentFolder.Path("resources", "VLTVersion.txt")).Trim()}.0";
        Directory.CreateDirectory(Path.Combine(_profileFolder, "published", "titledata"));
        // Writes, for example, {"2020.1.0":{}}. The game starts with this folder as its
        // configuration overrides, which makes the service appear to have that version.
        File.WriteAllText(Path.Combine(_profileFolder, "published", "titledata", "VersionData.json"),
            $"{{\"{version}\":{{}}}}");
        using var game = new StartedGame(_profileFolder,
            new() { ConfigOverridesFolder = Path.Combine(_profileFolder, "published") });
        UpdateClientDialogBox? dialog = null;
        Assert.True(game.World.RunUntil(
            () => (dialog = UIManager.instance.dialogBoxManager?.openDialogs.OfType<UpdateClientDialogBox>()
                .FirstOrDefault()) != null, 3_000));
        Assert.Equal(Localisation.Localise(expectedTitle), dialog!.title.VisibleText);
        // Gives the game time to store something after the message has appeared, so that the check
        // below would notice it.
        game.World.RunFrames(30);
        // Asks the embedded server directly whether the player's data contains a version. The
        // game's own copy would not show what was stored.
        Assert.False(((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => account.Player.Has(PlayerDataKeys.USER_VERSION_DATA)));
    }

    /// <summary>
    /// Without a server, game and backend are updated together, so the player is simply told to
    /// update. On a server, either side may be the old one, so the message says that the versions
    /// differ.
    /// </summary>
    [Theory]
    [InlineData(false, Texts.UpdateReady)]
    [InlineData(true, Texts.VersionsDiffer)]
    public void If_a_career_is_newer_than_game_and_server_the_player_learns_that_both_may_need_an_update(
        bool playsOnServer, string expectedTitle)
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profileFolder, playsOnServer ? "shared" : "unused"));
        using var service = new Backend.BackendService(server, 0);
        var options = new RunOptions { BackendAddress = playsOnServer ? service.Address : null };
        // The first game creates the career, and the test then marks it as last played with
        // version 2099.1.0. This is written to the server that holds the career, either the shared
        // one or the one inside the game.
        using (new StartedGame(_profileFolder, options).WaitForHomeScreen())
            (playsOnServer ? server : ((Backend.EmbeddedBackend)Services.Current.Backend!).Server).RunAs(
                MultiplayerClient.instance.data.mPlayfabPlayerID, account => account.Player.Set(
                    PlayerDataKeys.USER_VERSION_DATA, new Career.UserVersionData { userClientVersion = "2099.1.0" }));

        using var game = new StartedGame(_profileFolder, options);
        UpdateClientDialogBox? dialog = null;
        Assert.True(game.World.RunUntil(
            () => (dialog = UIManager.instance.dialogBoxManager?.openDialogs.OfType<UpdateClientDialogBox>()
                .FirstOrDefault()) != null, 3_000));
        Assert.Equal(Localisation.Localise(expectedTitle), dialog!.title.VisibleText);
    }

    [Fact]
    public void The_player_chooses_how_to_log_in_only_once()
    {
        using (var first = new StartedGame(_profileFolder))
        {
            // Replaces the sign-in method after the game was created but before any frame has run,
            // so the login screen finds one that is available. It has no token, so signing in
            // fails.
            SignInMethod.Current = new TestSignInService();
            LoginScreen loginScreen = null!;
            // Waits until the login box is shown, not just the screen. The assignment in the
            // condition keeps the screen for the clicks below and doesn't restrict the match.
            Assert.True(first.World.RunUntil(() =>
                UIManager.instance.currentScreen is LoginScreen { loginAccountBox.Active: true } screen
                && (loginScreen = screen) != null));
            first.World.RunFrames(20);
            first.World.Click(loginScreen.newPlayerButton);
            first.World.RunFrames(5);
            Assert.True(loginScreen.loginTypeBox.Active);
            first.World.Click(loginScreen.signInWithFacebook);
            first.World.RunFrames(20);

            // The sign-in service didn't answer. The player is told so, and can choose another way to log in.
            var messageDialog = UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()!;
            Assert.True(messageDialog.IsActive());
            first.World.Click(messageDialog.continueButton!);
            first.World.RunFrames(20);
            first.World.Click(loginScreen.continueOnDeviceButton);
            first.WaitForHomeScreen();
        }
        using var second = new StartedGame(_profileFolder);
        SignInMethod.Current = new TestSignInService();
        // The service is available again, so the game could ask once more. Nobody clicks here, so
        // the home screen is reached only if the earlier choice was remembered.
        second.WaitForHomeScreen();
    }

    /// <summary>
    /// Answers at once and without a network. A token makes LogIn succeed, and no token makes it
    /// fail. Whether the player is logged in at the beginning is set separately, because on another
    /// machine he may already be.
    /// </summary>
    private sealed class TestSignInService(string? token = null, bool isLoggedIn = false) : SignInMethod
    {
        private bool _isLoggedIn = isLoggedIn;

        public override bool IsAvailable => true;
        public override bool IsLoggedInToExternalAccount => _isLoggedIn;
        public override void Refresh(Action<string?> onToken) => onToken(token);
        public override void LogOut() => _isLoggedIn = false;

        public override void LogIn(Action<string?> onToken, Action<string> onFail)
        {
            _isLoggedIn = token != null;
            if (_isLoggedIn)
                onToken(token);
            else
                onFail("nobody answers");
        }
    }

    [Fact]
    public void A_career_that_is_linked_to_an_account_opens_on_another_machine()
    {
        string player;
        using (var game = new StartedGame(_profileFolder).WaitForHomeScreen())
        {
            SignInMethod.Current = new TestSignInService("token-of-a-player");
            var isLinked = false;
            // The first callback reports whether the account was linked and the second one a
            // refusal, which fails the test at once instead of after a long wait.
            App.instance.playfabAccountManager.LinkAccountWithFacebook(done => isLinked = done,
                () => Assert.Fail("refused"));
            Assert.True(game.World.RunUntil(() => isLinked));
            player = MultiplayerClient.instance.data.mPlayfabPlayerID;
        }

        // Without these files, the game starts as if it were on another
        // machine, because it has lost the key to the player's account.
        File.Delete(Path.Combine(_profileFolder, "account.key"));
        File.Delete(Path.Combine(_profileFolder, "preferences.json"));
        // The career folder stays, so the backend still knows which player the token was linked
        // to.
        File.Delete(Path.Combine(_profileFolder, "preferences.json.old"));
        using var other = new StartedGame(_profileFolder);
        // The same token as before, from a player who is already logged in to the sign-in service.
        // It is now the way back to the account.
        SignInMethod.Current = new TestSignInService("token-of-a-player", isLoggedIn: true);
        Assert.True(other.World.RunUntil(() =>
            UIManager.instance.currentScreen is LoginScreen { loginAccountBox.Active: true }));
        // Continues from the login box by calling the boot state directly, without a click on a
        // button.
        App.instance.stateManager.GetState<BootAppState>()!.OnPlayerChoiceDevice();
        other.WaitForHomeScreen();
        Assert.Equal(player, MultiplayerClient.instance.data.mPlayfabPlayerID);
    }

    /// <summary>
    /// When the machine's clock is changed, the game adjusts its offset to the service's time.
    /// Otherwise work could be finished for the service, but not in the game, or the other way round.
    /// </summary>
    [Fact]
    public void The_game_follows_its_services_time_after_the_machines_clock_was_changed()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profileFolder, "shared"));
        using var service = new Backend.BackendService(server, 0);
        using var game = new StartedGame(_profileFolder, new() { BackendAddress = service.Address })
            .WaitForHomeScreen();
        // Game and service run on the same machine, so their times agree within two seconds at
        // first.
        Assert.InRange(ServerTime.GetServerTimeOffset().TotalSeconds, -2, 2);
        var previousCountdowns = GetCountdowns();
        var clock = Services.Current.Clock;
        // The game's clock goes back three hours, but the service's time doesn't. The offset must
        // therefore grow to about three hours, and the check below allows six minutes either way.
        clock.Hold(clock.GetUtcNow().AddHours(-3));
        clock.Release();
        Assert.True(game.World.RunUntil(() => Math.Abs(ServerTime.GetServerTimeOffset().TotalHours - 3) < .1, 300));
        // Compares each countdown with its earlier value. If the game still used its own clock,
        // they would be three hours longer, far more than the five minutes allowed for the time
        // that the test takes.
        Assert.True(game.World.RunUntil(() => GetCountdowns().Zip(previousCountdowns)
            .All(countdown => (countdown.First - countdown.Second).Duration().TotalMinutes < 5), 300));

        // The order must stay the same between calls, because the values are compared by position.
        static TimeSpan[] GetCountdowns() =>
        [
            Game.instance.seasonPassManager.GetSeasonPassEndTimeSpan(), Game.instance.eventManager.GetEventEndTimeSpan()
        ];
    }

    /// <summary>For example, a machine may start with a wrong date, and correct it over the network later.</summary>
    [Fact]
    public void A_player_without_a_server_can_carry_on_after_his_machines_date_has_jumped_ahead()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        Services.Current.Clock.ShiftTime(TimeSpan.FromDays(400));
        // The dialog can be fetched before it is open, so its IsActive method can serve as the
        // condition to wait for.
        var errorDialog = UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!;
        Assert.True(game.World.RunUntil(errorDialog.IsActive, 3000));
        Assert.Equal(Localisation.Localise(Texts.DateJumpedAhead), errorDialog.playfabErrorText.Text);
        // Lets the dialog finish opening, so that the click reaches the button.
        game.World.RunFrames(20);
        game.World.Click(errorDialog.continueButton!);
        Assert.True(game.World.RunUntil(() => App.instance.isBootingUp, 300));
        game.WaitForHomeScreen();
    }

    [Fact]
    public void An_open_game_asks_for_an_update_after_its_service_was_updated()
    {
        var careerFolder = Path.Combine(_profileFolder, "shared");
        // Not declared with "using", because server and service must be closed in the middle of
        // the test, before another server opens the same career folder.
        var oldServer = StartedGame.OpenServer(Path.Combine(_profileFolder, "shared"));
        var service = new Backend.BackendService(oldServer, 0);
        using var game = new StartedGame(_profileFolder, new() { BackendAddress = service.Address })
            .WaitForHomeScreen();
        service.Dispose();
        oldServer.Dispose();

        using var newServer = new Backend.GameServer(new(careerFolder) { RequiredClientVersion = "2099.1.0.1" });
        // Takes over the port of the old service, so the game, which keeps its address, reaches
        // the new one without noticing.
        using var newService = new Backend.BackendService(newServer, new Uri(service.Address).Port);
        // Any call will do. It makes the game find out that the new service doesn't know its
        // login.
        BackendClient.Send(server => server.Championship_HasRaceFeesToRefund(), _ => { });
        var sessionExpiredDialog = UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!;
        // The replies come over a real connection and need real time, so frames alone would not be
        // enough to wait for them.
        RealTime.RunFramesUntil(sessionExpiredDialog.IsActive);
        Assert.Equal(Localisation.Localise(Texts.LobbyErrorTitle), sessionExpiredDialog.title.VisibleText);
        Assert.Equal(Localisation.Localise(Texts.LoggedOut), sessionExpiredDialog.playfabErrorText.Text);
        game.World.RunFrames(20);
        game.World.Click(sessionExpiredDialog.continueButton!);
        RealTime.RunFramesUntil(() => FindUpdateDialog() != null);
        Assert.Equal(Localisation.Localise(Texts.UpdateReady), FindUpdateDialog()?.title.VisibleText);

        static UpdateClientDialogBox? FindUpdateDialog() => UIManager.instance.dialogBoxManager?.openDialogs
            .OfType<UpdateClientDialogBox>().FirstOrDefault();
    }

    [Fact]
    public void The_reward_for_an_update_is_in_the_players_balance_at_once()
    {
        // Turns the new career into one that was last played with an older version. The reward's
        // date lies a day ahead, so it can still be claimed when the next game starts.
        using (new StartedGame(_profileFolder).WaitForHomeScreen())
            ((Backend.EmbeddedBackend)Services.Current.Backend!)
                .Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, account =>
                {
                    account.Player.Set(PlayerDataKeys.USER_VERSION_DATA,
                        new Career.UserVersionData { userClientVersion = "2023.9.0" });
                    account.Player.Set(Backend.PrivateDataKeys.NewestPlayedGameVersion, "2023.9.0");
                    account.Player.Set(PlayerDataKeys.SOFT_UPDATE_REWARD_DATE, account.FromNow(TimeSpan.FromDays(1)));
                });

        using var game = new StartedGame(_profileFolder);
        UpdateClientDialogBox? updateDialog = null;
        Assert.True(game.World.RunUntil(
            () => (updateDialog = UIManager.instance.dialogBoxManager?.openDialogs.OfType<UpdateClientDialogBox>()
                .FirstOrDefault()) != null, 900));
        game.World.RunFrames(20);
        game.World.Click(updateDialog!.continueButton!);
        game.WaitForHomeScreen();
        var storedTokens = 0;
        ((Backend.EmbeddedBackend)Services.Current.Backend!).Server.RunAs(
            MultiplayerClient.instance.data.mPlayfabPlayerID, account => storedTokens = account.Player.Tokens);
        // Compares the game's balance with the stored one. If the reward were only stored, the
        // game would show too few tokens until its next login.
        Assert.Equal(storedTokens, Game.instance.financeManager.tokens);
    }

    [Fact]
    public void A_career_can_only_be_open_in_one_window()
    {
        using var server = StartedGame.OpenServer(Path.Combine(_profileFolder, "shared"));
        using var service = new Backend.BackendService(server, 0);
        using (Open())
        {
            // Open is run a second time while the first game still holds the career, so the start
            // itself must fail.
            Assert.Equal(BackendErrorCode.ServiceUnavailable, Assert.Throws<Backend.StorageException>(Open).Code);
            // A second window can't join this game, because it plays on a server.
            Assert.Throws<InvalidDataException>(() => new StartedGame(Path.Combine(_profileFolder, "second"),
                new() { FirstInstanceProfileFolder = _profileFolder }));
        }
        // Once the first game is closed, the career can be opened again, so closing must have
        // released it.
        using (Open()) { }

        StartedGame Open() => new(_profileFolder, new() { BackendAddress = service.Address });
    }

    [Fact]
    public void The_game_waits_if_the_backend_stops_during_a_call()
    {
        // Finds a free port by opening one and closing it again. The number must be known in
        // advance, because the service comes back on the same port later.
        var free = new System.Net.Sockets.TcpListener(System.Net.IPAddress.Loopback, 0);
        free.Start();
        var port = ((System.Net.IPEndPoint)free.LocalEndpoint).Port;
        free.Stop();
        using var server = StartedGame.OpenServer(Path.Combine(_profileFolder, "shared"));
        var service = new Backend.BackendService(server, port);
        using var game = new StartedGame(_profileFolder, new() { BackendAddress = $"http://127.0.0.1:{port}/" });
        // Also waits for the fade to end, so that the start is really over when the service is
        // stopped.
        RealTime.RunFramesUntil(() => StartedGame.ScreenName == "HomeScreen" && !UIManager.instance.isScreenFadeActive);

        service.Dispose();
        var hasReply = false;
        BackendClient.Send(server => server.Championship_HasRaceFeesToRefund(), _ => hasReply = true);
        var connectionDialog = UIManager.instance.dialogBoxManager.GetDialog<NoInternetConnectionDialogBox>()!;
        RealTime.RunFramesUntil(connectionDialog.IsActive);
        // The call is neither answered nor given up. It stays open while the dialog tells the
        // player about the connection.
        Assert.False(hasReply);

        using var back = new Backend.BackendService(server, port);
        // The waiting call is answered and the dialog closes by itself, without a click and
        // without a second call from the test.
        RealTime.RunFramesUntil(() => hasReply && !connectionDialog.IsActive());
    }

    [Fact]
    public void A_purchase_is_made_only_once_if_its_reply_is_lost()
    {
        using var game = new StartedGame(_profileFolder, new() { ShouldNewTeamSkipFirstSeries = true })
            .WaitForHomeScreen();
        StoreItem? moneyPack = null;
        // The offers may not be there yet in the first frame, so the test waits for one that costs
        // tokens and remembers it.
        Assert.True(game.World.RunUntil(() => (moneyPack = StoreItemAvailability
            .Available(GameEnums.StoreSections.Money)
            .FirstOrDefault(item => item.price.Currency == CurrencyType.Tokens)) != null));
        var finances = Game.instance.financeManager;
        var isBought = false;
        var tokens = finances.tokens;
        // Put in place after the start, so that the next purchase is the one whose reply is lost.
        Services.Current.Backend = new BackendWithLostReply(Services.Current.Backend!, typeof(PurchaseItemRequest));
        Game.instance.storeManager.PurchaseItem(moneyPack!, _ => isBought = true);
        Assert.True(game.World.RunUntil(() => isBought));
        // The price may be taken only once. With 100 tokens and a price of 30, 70 must be left; a
        // repeated request that counted as a second purchase would leave 40.
        Assert.Equal(tokens - moneyPack!.price.Amount, finances.tokens);
    }

    [Fact]
    public void The_game_starts_even_if_the_reply_with_the_server_time_is_lost()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        Services.Current.Backend = new BackendWithLostReply(Services.Current.Backend!, typeof(GetServerTimeRequest));
        App.instance.RestartGame(false, true);
        // Waits for the old game to go first. Otherwise the next condition would be met at once by
        // the home screen from before the restart.
        Assert.True(game.World.RunUntil(() => !Game.IsActiveAndComplete()));
        Assert.True(
            game.World.RunUntil(() => Game.IsActiveAndComplete() && StartedGame.ScreenName == "HomeScreen", 3000),
            StartedGame.ScreenName);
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
    public void Pages_and_replies_from_before_a_restart_do_not_affect_the_new_game(int framesUntilRestart,
        UIManager.ScreenTransition transition)
    {
        using var game = new StartedGame(_profileFolder, new() { ShouldNewTeamSkipFirstSeries = true })
            .WaitForHomeScreen();
        StoreItem? moneyPack = null;
        Assert.True(game.World.RunUntil(() => (moneyPack = StoreItemAvailability
            .Available(GameEnums.StoreSections.Money)
            .FirstOrDefault(item => item.price.Currency == CurrencyType.Tokens)) != null));
        var tokens = Game.instance.financeManager.tokens;
        // The purchase below is sent while the connection is slow, so its reply arrives after the
        // restart.
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 3);
        Game.instance.storeManager.PurchaseItem(moneyPack!, _ => Assert.Fail("The player has left."));
        // A negative number restarts the game first and opens the page that many frames later.
        // Otherwise the page opens first and the restart follows: with 5 after five frames, with 0
        // in the same frame.
        if (framesUntilRestart < 0) App.instance.RestartGame(false, true);
        // Math.Max turns the number that doesn't apply into zero, so at most one of the two calls
        // runs any frames.
        game.World.RunFrames(Math.Max(0, -framesUntilRestart));
        UIManager.instance.ChangeScreenFull(UIScreenType.StoreScreen, transition, 1);
        game.World.RunFrames(Math.Max(0, framesUntilRestart));
        if (framesUntilRestart >= 0) App.instance.RestartGame(false, true);
        // The connection works normally again. Only the calls that were
        // sent before, such as the purchase, still reach the backend late.
        FaultyBackend.Repair();
        Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState));
        // The loading screen must be visible, not the store, whose page was opened around the time
        // of the restart.
        Assert.Equal(nameof(TitleLoadingScreen), StartedGame.ScreenName);
        game.WaitForHomeScreen();
        // The old game never heard of its purchase, but the backend carried it out. The new game
        // must show the balance after it.
        Assert.Equal(tokens - moneyPack!.price.Amount, Game.instance.financeManager.tokens);
    }

    /// <summary>
    /// The game was logged out because the player opened his career on another machine while this machine was asleep.
    /// </summary>
    [Fact]
    public void A_logged_out_game_does_not_request_the_server_time_in_every_frame()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        Services.Current.Backend!.EndLoginSession();
        // Holds the clock one hour ahead, which makes the known server time look outdated although
        // the game can't ask for a new one.
        Services.Current.Clock.Hold(Services.Current.Clock.GetUtcNow() + TimeSpan.FromHours(1));
        game.World.RunFrames(5);
        // Looks after every single frame, because a request that is started again and again would
        // make the time not ready in between.
        for (var frame = 0; frame < 5; frame++)
        {
            game.World.RunFrame();
            Assert.True(ServerTime.isReady);
        }
    }

    [Theory]
    [InlineData(FaultyBackend.ConnectionFault.Silent)]
    [InlineData(FaultyBackend.ConnectionFault.Late)]
    public void The_last_choice_of_strategies_is_kept_even_if_an_earlier_one_arrives_later(
        FaultyBackend.ConnectionFault connectionFault)
    {
        using var game = new StartedGame(_profileFolder, new() { ShouldNewTeamSkipFirstSeries = true })
            .WaitForHomeScreen();
        var team = Game.instance.player.team;
        var one = team.GetCar(0).strategy!;
        var other = team.GetCar(1).strategy!;
        // With two equal strategies, the first and the second choice would be the same and the
        // test could not tell them apart.
        Assert.NotEqual(one.itemId, other.itemId);
        FaultyBackend.Break(connectionFault, 1);
        // Sends the same strategy for both cars over the faulty connection. The choice after the
        // repair may overtake this one, and must still win.
        ChooseStrategies(one, one);
        FaultyBackend.Repair();
        ChooseStrategies(other, one);
        game.World.RunFrames(90);
        Assert.False(team.isBeingSentToBackend);
        // Reads the team from the server, because the game would show the last choice even if the
        // server had stored the first one.
        FaultyBackend.Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, account =>
            Assert.Equal([other.itemId, one.itemId], account.CurrentTeam.Strategies.Select(card => card.ItemId)));

        void ChooseStrategies(StrategyInventoryItem first, StrategyInventoryItem second)
        {
            team.GetCar(0).SetStrategy(first);
            team.GetCar(1).SetStrategy(second);
            team.SubmitTeamToPlayfab(false);
        }
    }

    [Fact]
    public void A_new_recovery_key_is_shown_again_until_the_player_confirms_it()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        // Opens the dialog with a made-up key and an empty callback, as if the player had just
        // received it and not yet confirmed.
        UIManager.instance.dialogBoxManager.GetDialog<RecoveryKeyDialogBox>()!.Show("ABCD-EFGH", () => { });
        game.LetMachineSleepForMinutes(6);
        game.WaitForHomeScreen();
        // Looks the dialog up anew in each frame, because the restart has replaced the dialogs of
        // the old game.
        Assert.True(game.World.RunUntil(() => VisibleRecoveryKeyDialog?.key.Text == "ABCD-EFGH", 900));
        VisibleRecoveryKeyDialog!.OnContinueButton();
        game.World.RunFrames(60);
        Assert.Null(VisibleRecoveryKeyDialog);
    }

    /// <summary>
    /// Is null unless the dialog is open, and searches the current manager at each use, so it can
    /// be used across a restart.
    /// </summary>
    private static RecoveryKeyDialogBox? VisibleRecoveryKeyDialog => UIManager.instance.dialogBoxManager.openDialogs
        .OfType<RecoveryKeyDialogBox>().FirstOrDefault();

    [Fact]
    public void Group_invitations_are_still_requested_after_a_restart_interrupted_a_request()
    {
        using var game = new StartedGame(_profileFolder, new() { ShouldNewTeamSkipFirstSeries = true })
            .WaitForHomeScreen();
        var requestCount = 0;
        // Counts requests by the name of the called function and ignores all others. The count
        // continues over the restart.
        FaultyBackend.Current.RequestSent += request =>
            requestCount += request is ExecuteFunctionRequest { Function: var function }
                && function.Contains("GetGroupInvitations")
                    ? 1
                    : 0;
        Assert.True(game.World.RunUntil(() => requestCount > 0, 900));
        // The game asks for invitations again while it restarts, before the connection is back.
        game.World.RunFrames(149);
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 2);
        game.LetMachineSleepForMinutes(6);
        // One request came before the fault and one during it. This makes sure that the restart
        // really interrupted a request, which is what the test is about.
        Assert.Equal(2, requestCount);
        FaultyBackend.Repair();
        game.WaitForHomeScreen();
        requestCount = 0;
        // More than one request is needed, because a single one could come from the start alone
        // and would not show that the game keeps asking.
        Assert.True(game.World.RunUntil(() => requestCount > 1, 900));
    }

    /// <summary>
    /// Carries out the first request of a kind, but loses the reply, and reports that the service is unavailable.
    /// </summary>
    private sealed class BackendWithLostReply(IGameBackend backend, Type kind) : IGameBackend
    {
        private bool _hasLostReply;

        public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
            where TReply : class
        {
            // The first request of exactly this type finds the flag unset, so its reply is lost
            // and the flag is set. Later requests of that type, and those of other types, are
            // answered normally.
            var shouldDeliverReply = _hasLostReply || request.GetType() != kind;
            _hasLostReply |= !shouldDeliverReply;
            // The request is passed on in either case, so the backend carries it out even if the
            // game is told otherwise. Genuine errors reach the caller unchanged.
            backend.Send(request,
                shouldDeliverReply ? onReply : _ => onError(new() { Code = BackendErrorCode.ServiceUnavailable }),
                onError);
        }

        public void Update() => backend.Update();
        public void EndLoginSession() => backend.EndLoginSession();
        public void Dispose() => backend.Dispose();
    }

    [Fact]
    public void An_error_shows_a_single_dialog_which_closes_the_game()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        // The second error must not open a dialog of its own or replace the text of the first,
        // which is the more useful one.
        Log.Error("Something broke.");
        Log.Error("Something else broke because of it.");
        game.World.RunFrames(20);
        var dialog = UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!;
        Assert.True(dialog.IsActive());
        Assert.Equal(Localisation.Localise(Texts.ErrorTitle), dialog.title.VisibleText);
        // The text consists of the message and then the place where it was logged. The first entry
        // is this test method, because it calls Log.Error directly.
        Assert.StartsWith(
            $"Something broke.\nat Tests.GameStartTests.{nameof(An_error_shows_a_single_dialog_which_closes_the_game)}",
            dialog.playfabErrorText.Text);
        game.World.Click(dialog.continueButton!);
        game.World.RunFrames(3);
        Assert.True(game.World.Quitting);
    }

    /// <summary>
    /// After a long absence of the player, the game restarts. It must then report new errors as it did before.
    /// </summary>
    [Fact]
    public void A_restarted_game_still_reports_errors()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        Break();
        game.LetMachineSleepForMinutes(6);
        // Makes sure that the restart has begun, because the next wait would otherwise end at once
        // on the old home screen.
        Assert.True(game.World.RunUntil(() => StartedGame.ScreenName != "HomeScreen"));
        // WaitForHomeScreen can't be used here, because it would fail on the error that the test
        // itself has logged.
        Assert.True(game.World.RunUntil(() => StartedGame.ScreenName == "HomeScreen", 3000), StartedGame.ScreenName);
        Break();

        // Logs the same text before and after the restart, so a game that still remembered the
        // first error as already shown would fail the second time.
        void Break()
        {
            Log.Error("Something broke.");
            game.World.RunFrames(20);
            Assert.True(UIManager.instance.dialogBoxManager.GetDialog<PlayfabErrorDialogBox>()!.IsActive());
        }
    }
}
