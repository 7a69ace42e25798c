/*
 * Harms the files that hold the careers, or copies them at an awkward moment, then opens them
 * again and compares what the players see with what they had. Tests either use a TestCareer or
 * build a GameServer or SqliteStorage on a temporary folder. Where hourly work matters, a
 * ManualClock takes the place of the system clock and the test runs the timer callback by hand.
 * Several tests add money after a copy was made, so that the final amount shows whether a career
 * came from the live file or from the copy. The order of copying, paying, closing and damaging is
 * therefore part of what is tested.
 */
using System.Diagnostics;
using Backend;
using Career;
using ServiceTool;

namespace Tests;

/// <summary>The file with the careers: its copies and backups, and how damage is repaired.</summary>
public class CareerFileTests
{
    /// <summary>
    /// xUnit creates a new instance for each test case, so this check runs before every one of them
    /// and skips the whole class on Postgres.
    /// </summary>
    public CareerFileTests() => Assert.SkipWhen(TestCareer.IsOnPostgres, "The database looks after its files itself.");

    [Fact]
    public void A_second_game_with_the_same_profile_is_refused_with_the_reason()
    {
        // This server must stay open for the rest of the test, because it holds the folder that
        // the second one is refused. Reading the money at the end shows that the refused attempt
        // didn't disturb it.
        using var career = new TestCareer();
        var refused = Assert.Throws<StorageException>(() => new GameServer(new(career.CareerFolder)));
        Assert.Contains("already open", refused.Message);
        Assert.Equal(300, career.Money);
    }

    [Fact]
    public void A_career_whose_lock_file_cannot_be_created_is_not_reported_as_already_open()
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        // No file can be created in the innermost folder, as on a full disk, because its path would be too long.
        var innermostFolder = folder;
        // Each round adds a separator and up to 250 characters, which stays below the usual limit
        // of 255 for one name. From a length of 4000, 87 characters are added: 4000 + 1 + 87 =
        // 4088. On Linux, where a path can have 4095 bytes, that leaves 7 for a separator and a
        // file name. The minimum of 1 matters at 4087: an empty name would leave the path
        // unchanged and the loop would never end.
        while (innermostFolder.Length < 4088)
            innermostFolder = Path.Combine(innermostFolder,
                new string('x', Math.Clamp(4087 - innermostFolder.Length, 1, 250)));
        var refused = Assert.Throws<StorageException>(() => SqliteStorage.TakeLock(innermostFolder));
        Assert.Equal(BackendErrorCode.StorageFull, refused.Code);
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void The_game_starts_even_if_the_career_cannot_be_backed_up()
    {
        using var career = new TestCareer();
        // Simulates a copy that can't be written, as on Windows while a virus scanner reads the file:
        // creates a folder with the file's name, so that no file can be created there.
        var blockingFolder =
            Directory.CreateDirectory(Path.Combine(career.CareerFolder, $"{CareerBackups.Name(0)}.new"));
        career.RestartServer();
        // This overload only deletes an empty folder, so it would throw if the server had put
        // anything into it.
        blockingFolder.Delete();
        Assert.Contains(career.Log, line => line.Contains("couldn't be copied"));
        career.Log.Clear();
    }

    /// <summary>
    /// The number selects the damage: 8192 overwrites the beginning of the file with zeros, 0
    /// empties the file and -1 deletes it.
    /// </summary>
    [Theory]
    [InlineData(8192)]
    [InlineData(0)]
    [InlineData(-1)]
    public void A_damaged_empty_or_missing_career_file_is_restored_from_its_copy(int damagedByteCount)
    {
        using var career = new TestCareer();
        career.Race(1, 2);
        // Closing the storage makes a copy that already contains the race, and releases the file
        // so that it can be changed.
        career.Backend.Dispose();
        var file = Path.Combine(career.CareerFolder, SqliteStorage.FileName);
        if (damagedByteCount < 0)
            File.Delete(file);
        else
            using (var stream = File.OpenWrite(file))
            {
                // OpenWrite doesn't shorten an existing file, so the zeros replace only the first
                // 8192 bytes, including SQLite's header, and the rest stays as it was. That's why
                // the empty file needs SetLength as well.
                stream.Write(new byte[damagedByteCount]);
                if (damagedByteCount == 0) stream.SetLength(0);
            }

        career.RestartServer();
        Assert.Contains("restored from a copy", career.Server.StorageProblemNotice!.Message);
        // A deleted file leaves nothing to keep. File.Exists returns false for a null path too, so
        // the comparison also works if no path is given.
        Assert.Equal(damagedByteCount >= 0, File.Exists(career.Server.StorageProblemNotice.KeptDamagedFile));
        Assert.False(career.Login.NewlyCreated);
        // The single race was finished just before the server was closed, so this value shows that
        // the copy was up to date.
        Assert.Equal(1, career.SendRequest(new GetStatisticsRequest(["Races"])).Statistics.Single().Value);
    }

    [Fact]
    public void After_damage_to_parts_of_the_file_most_careers_are_unchanged_and_the_others_are_restored()
    {
        using var career = new TestCareer();
        for (var i = 0; i < 60; i++) LogIn(i);
        // The restart produces a copy with all 60 careers before they receive the 500. It is set
        // aside under another name, because closing the server later would replace it with a newer
        // one.
        career.RestartServer();
        var copy = Path.Combine(career.CareerFolder, CareerBackups.Name(0));
        var copyBeforePayment = Path.Combine(career.CareerFolder, "before.db");
        File.Copy(copy, copyBeforePayment);
        for (var i = 0; i < 60; i++)
            career.Server.RunAs(LogIn(i).PlayerId, account => account.Player.Earn(CurrencyType.Money, 500));
        // Must come before the old copy is moved back, otherwise closing would overwrite it with a
        // copy in which the players already have 800. A restored career could then not be told
        // from an unchanged one.
        career.Backend.Dispose();
        // A killed process makes no copy when it ends. So the newest copy was made before the players received money.
        File.Move(copyBeforePayment, copy, overwrite: true);
        using (var file = File.Open(Path.Combine(career.CareerFolder, SqliteStorage.FileName), FileMode.Open))
            foreach (var part in new[] { 0.3, 0.5, 0.7 })
            {
                // Rounds down to the start of a page of 4096 bytes, so that exactly one page is
                // wiped. In a file of 200 pages, 0.5 gives page 100 and position 409600.
                file.Position = (long)(file.Length / 4096 * part) * 4096;
                file.Write(new byte[4096]);
            }
        career.RestartServer();
        var logins = Enumerable.Range(0, 60).Select(LogIn).ToArray();
        Assert.DoesNotContain(logins, login => login.NewlyCreated);
        // New careers start with 300, so 800 means that the payment survived and the career was
        // read from the damaged file. At least 25 of the 60 have to survive this way.
        Assert.InRange(logins.Count(login => login.Payload.VirtualCurrency["MN"] == 800), 25, 60);
        // A career without the payment is accepted only if the login tells the player that it was
        // restored from an older state.
        Assert.All(logins, login => Assert.True(login.Payload.VirtualCurrency["MN"] == 800 || login.RestoredHours > 0));
        career.Log.Clear();

        // The same number always gives the same device, for example 7 gives device-00007, so a
        // repeated call returns to the existing career. Each call starts without a ticket and
        // discards the one it receives.
        LoginReply LogIn(int number)
        {
            string? ticket = null;
            return (LoginReply)career.Server.HandleRequest(new LoginRequest($"device-{number:00000}"), ref ticket)
                .Reply!;
        }
    }

    /// <summary>
    /// The damage is found either by the timer callback (false) or by players who log in (true).
    /// Both ways have to end in the same repair.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Damage_that_is_found_while_the_server_runs_is_repaired_at_once(bool isFoundByPlayer)
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        var clock = new ManualClock();
        var log = new List<string>();
        using (var server =
            new GameServer(new(folder) { OpenStorage = () => new SqliteStorage(folder, clock, log.Add) }))
        {
            // ManualClock replaces this callback whenever a timer is created, so the one from the
            // server's start is kept here for both later calls.
            var onTimerElapsed = clock.OnTimerElapsed;
            var players = Enumerable.Range(0, 60).Select(LogIn).ToArray();
            // Lets the storage make its hourly copy before the players earn money. Only the
            // damaged file then contains the 800, so the amounts checked at the end can't come
            // from the copy.
            onTimerElapsed();
            foreach (var player in players)
                server.RunAs(player.PlayerId, account => account.Player.Earn(CurrencyType.Money, 500));
            CareerFileCorruptor.DamageLoginSessionTable(server, folder);
            clock.Now += TimeSpan.FromHours(1);
            if (!isFoundByPlayer)
                onTimerElapsed();
            else
                Assert.True(SpinWait.SpinUntil(() => Enumerable.Range(0, 60).All(number => LogIn(number) != null),
                    TimeSpan.FromMinutes(10)));

            // Assert.Single also requires that the repair is logged only once, however many of the
            // logins ran into the damage.
            Assert.Contains("60 careers are unchanged, none was lost", Assert.Single(log));
            Assert.All(Enumerable.Range(0, 60).Select(LogIn),
                login => Assert.Equal((false, 800), (login.NewlyCreated, login.Payload.VirtualCurrency["MN"])));

            LoginReply LogIn(int number)
            {
                // A request that fails has no reply, and casting null gives null. The caller that
                // waits for the repair relies on this: All stops at the first null, and SpinUntil
                // tries the whole round again.
                string? ticket = null;
                return (LoginReply)server.HandleRequest(new LoginRequest($"device-{number:00000}"), ref ticket).Reply!;
            }
        }
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void Only_a_few_damaged_files_are_kept_if_a_disk_keeps_failing()
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        var clock = new ManualClock();
        var log = new List<string>();
        using (var server =
            new GameServer(new(folder) { OpenStorage = () => new SqliteStorage(folder, clock, log.Add) }))
        {
            string? ticket = null;
            server.HandleRequest(new LoginRequest("test-device"), ref ticket);
            // The clock moves on by an hour after each round, so that each damaged file gets a
            // different time in its name.
            for (var hour = 0; hour < 6; hour++, clock.Now += TimeSpan.FromHours(1))
            {
                CareerFileCorruptor.DamageLoginSessionTable(server, folder);
                // Reads the callback anew in each round, so that a timer created in the meantime
                // is the one that runs.
                clock.OnTimerElapsed();
                // Simulates a damaged file that can't be deleted, as on Windows while another program reads it: creates
                // a folder with the file's name, which can't be deleted like a file.
                if (hour == 1)
                    Directory.CreateDirectory(Path.Combine(folder, $"career.db.damaged-{clock.Now:yyyyMMdd-HHmmss}-wal",
                        "held"));
            }
        }
        // Each of the six repairs has to save all careers and advise the player to make a backup.
        Assert.Equal(6, log.Count(line => line.Contains("none was lost") && line.Contains("make a backup")));
        // The clock starts at 10 o'clock, so the rounds run from 10 to 15, and the first and the
        // two newest damaged files remain. The pattern only finds names that end with zero minutes
        // and seconds, which leaves out names ending in -wal. The range cuts out the hour: a name
        // ending in 140000 gives 14. The missing 11 shows that the file itself was deleted
        // although its neighbour couldn't be.
        Assert.Equal(["10", "14", "15"],
            Directory.GetFiles(folder, "career.db.damaged-*0000").Select(file => file[^6..^4]).Order());
        Assert.InRange(Directory.GetFiles(folder).Length, 1, 20);
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void A_change_that_was_interrupted_by_a_crash_is_undone()
    {
        using var career = new TestCareer();
        // Pays the entry fee of 8 in a completed transaction, so 292 is the last amount that must
        // survive the crash.
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        var left = Directory.CreateTempSubdirectory("career-").FullName;
        career.EditAccount(account =>
        {
            account.Player.Earn(CurrencyType.Money, 5000);
            // Writes the 5000 into the transaction, which is still open while this callback runs.
            // The files have to be copied in here, because after the callback the change would be
            // committed.
            account.Player.Save();
            // Copies the database files during the transaction, as a killed process would leave them.
            foreach (var file in Directory.GetFiles(career.CareerFolder, SqliteStorage.FileName + "*"))
                File.Copy(file, Path.Combine(left, Path.GetFileName(file)));
        });

        using (var backend = new EmbeddedBackend(new BackendOptions(left) { Clock = career.Clock }))
        {
            var login = TestCareer.SendRequest(backend, new LoginRequest("test-device"));
            // Undoing an unfinished transaction is ordinary recovery for SQLite, so the player
            // must not be told about a storage problem.
            Assert.Null(backend.Server.StorageProblemNotice);
            Assert.Equal((career.Login.PlayerId, 292), (login.PlayerId, login.Payload.VirtualCurrency["MN"]));
            // The entry fee for the race that never started is refunded.
            TestCareer.SendRequest(backend,
                ServerRequestBuilder.FromCall(server => server.Championship_RefundRaceFees()).ToRequest());
            Assert.Equal(300, TestCareer.SendRequest(backend, new GetInventoryRequest()).VirtualCurrency["MN"]);
        }
        Directory.Delete(left, recursive: true);
    }

    [Fact]
    public void A_full_disk_is_reported_and_the_career_can_continue_afterwards()
    {
        using var career = new TestCareer();
        var pageCount = career.QueryNumber("PRAGMA page_count");
        // Limits the database to its present size, so that SQLite reports a full disk as soon as
        // it needs another page. The limit belongs to the open connection and isn't stored in the
        // file.
        career.QueryNumber($"PRAGMA max_page_count = {pageCount}");
        var full = Assert.Throws<RequestFailedException>(() =>
        {
            // The numbers don't repeat between rounds (0 to 399, then 1000 to 1399), so the stored
            // data keeps growing until the free space inside the file is used up. The first
            // request that fails leaves both loops, and their fixed length ends the test if none
            // does.
            for (var i = 0; i < 200; i++)
                career.Call(server =>
                    server.Tutorials_OnTooltipSeen(new() { tooltips = [.. Enumerable.Range(1000 * i, 400)] }));
            for (var i = 0; i < 200; i++) career.Race(1, 2);
        });
        Assert.Equal(BackendErrorCode.StorageFull, full.Error.Code);
        Assert.Contains("disk is full", full.Error.Message);

        career.QueryNumber("PRAGMA max_page_count = 1000000");
        career.Log.Clear();
        // If the space ran out between paying for a race and finishing it, the fee is still
        // outstanding. It is returned before the next race.
        career.Call(server => server.Championship_RefundRaceFees());
        career.Race(1, 2);
    }

    /// <param name="damagingSql">
    /// Changes a record so that the game can't read it, although the database file itself is still valid.
    /// </param>
    [Theory]
    [InlineData("UPDATE data SET value = substr(value, 1, 40) WHERE key = 'Headquarters' AND player = $1")]
    [InlineData("UPDATE data SET value = '{\"Series\":\"x\"}' WHERE key = 'ChampionshipData' AND player = $1")]
    [InlineData("UPDATE items SET custom = '{' WHERE item = 'DC18' AND player = $1")]
    [InlineData("UPDATE players SET tags = '' WHERE id = $1")]
    public void Unreadable_records_are_restored_from_the_newest_copy_without_changing_other_players(string damagingSql)
    {
        using var career = new TestCareer();
        using (var friend = new EmbeddedBackend(career.Server))
            TestCareer.SendRequest(friend, new LoginRequest("other-device"));
        career.Race(1, 2);
        // Makes the copy from which the records are restored later. What is read next is the state
        // that the player has to get back.
        career.RestartServer();
        var money = career.Money;
        var data = career.SendRequest(new GetReadOnlyDataRequest()).Data;
        using (var friend = new EmbeddedBackend(career.Server))
        {
            TestCareer.SendRequest(friend, new LoginRequest("other-device"));
            // The friend buys something after the copy was made. If the repair replaced the whole
            // file instead of one player's records, this purchase would be lost.
            TestCareer.SendRequest(friend, new PurchaseItemRequest("money_0_small", "PT", 10));
        }
        career.ExecuteSql(damagingSql);

        // Restarts the server more often than there are copies of the file, because each restart may replace a copy.
        for (var i = 0; i < 4; i++)
        {
            career.RestartServer();
            // The first login reports the repair, the second repeats it because nothing was
            // confirmed, and the confirmation in round 1 ends it, so rounds 2 and 3 report null.
            Assert.Equal(i < 2 ? 1 : null, career.Login.RestoredHours);
            // After the first login, the game doesn't confirm that it has
            // received the reply, so the next login reports the repair again.
            if (i > 0) career.Call(server => server.Player_LoggedIn(new()));
            Assert.False(career.Login.NewlyCreated);
            Assert.Equal((money, 1),
                (career.Money, career.SendRequest(new GetStatisticsRequest(["Races"])).Statistics.Single().Value));
            Assert.Equal(data, career.Login.Payload.ReadOnlyData);
        }
        using var otherPlayersBackend = new EmbeddedBackend(career.Server);
        // This amount includes the purchase made after the copy, so the other player wasn't set
        // back.
        Assert.Equal(580,
            TestCareer.SendRequest(otherPlayersBackend, new LoginRequest("other-device")).Payload
                .VirtualCurrency["MN"]);
        Assert.Single(Directory.GetFiles(career.CareerFolder, "career.backup*.db"));
        career.Log.Clear();
    }

    /// <summary>
    /// A clock that only moves when the test sets it. Its timer runs when <see cref="OnTimerElapsed"/> is called.
    /// </summary>
    private sealed class ManualClock : TimeProvider
    {
        public DateTimeOffset Now = TestCareer.Start;
        /// <summary>
        /// Does nothing until a timer has been created, so it can be called at any time.
        /// </summary>
        public Action OnTimerElapsed = () => { };

        /// <summary>
        /// Only the time of day is controlled. GetTimestamp isn't overridden, so code that measures
        /// durations with it still uses real time.
        /// </summary>
        public override DateTimeOffset GetUtcNow() => Now;

        /// <summary>
        /// Ignores the due time and the period and only remembers the callback. A second timer
        /// replaces the first, so only the newest can be run through the field.
        /// </summary>
        public override ITimer CreateTimer(TimerCallback callback, object? state, TimeSpan dueTime, TimeSpan period)
        {
            OnTimerElapsed = () => callback(state);
            return new InactiveTimer();
        }

        /// <summary>
        /// Changing or disposing this timer has no effect on OnTimerElapsed, which keeps the
        /// callback and can still run it afterwards.
        /// </summary>
        private sealed class InactiveTimer : ITimer
        {
            public bool Change(TimeSpan dueTime, TimeSpan period) => true;
            public void Dispose() { }
            public ValueTask DisposeAsync() => default;
        }
    }

    [Fact]
    public void The_copies_of_earlier_days_are_kept_however_often_the_storage_is_closed()
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        var clock = new ManualClock();
        // Passing Assert.Fail as the log makes any logged message fail the test.
        using (var storage = new SqliteStorage(folder, clock, Assert.Fail))
            for (var hour = 0; hour < 80; hour++)
            {
                // Adds one career per hour, so the number of careers in a copy tells when it was
                // made: after hour 5 there are 6.
                storage.Transaction(session => PlayerRecord.Create(session, $"P{hour}", clock.Now.UtcDateTime));
                clock.OnTimerElapsed();
                if (hour is 0 or 5 or 79) Assert.Equal(hour + 1, CountCareers(0));
                clock.Now += TimeSpan.FromHours(1);
            }
        // Opens and closes the storage twice more on the same day, which must not push the older
        // copies out.
        for (var time = 0; time < 2; time++, clock.Now += TimeSpan.FromHours(1))
            using (new SqliteStorage(folder, clock, Assert.Fail)) { }
        // The older copies were made in the last hours of the two previous days.
        Assert.Equal([80, 62, 38], Enumerable.Range(0, 3).Select(CountCareers));
        Directory.Delete(folder, recursive: true);

        // ReadOnly makes a missing copy an error instead of creating an empty database. Without
        // pooling, the file is really closed on return, so that the storage can replace it and the
        // folder can be deleted.
        int CountCareers(int copyIndex)
        {
            using var copy = new Microsoft.Data.Sqlite.SqliteConnection(
                $"Data Source={Path.Combine(folder, CareerBackups.Name(copyIndex))};Mode=ReadOnly;Pooling=False");
            copy.Open();
            using var command = copy.CreateCommand();
            command.CommandText = "SELECT count(*) FROM players";
            return Convert.ToInt32(command.ExecuteScalar());
        }
    }

    [Fact]
    public void The_file_is_copied_every_hour_only_if_something_has_changed()
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        var clock = new ManualClock();
        var copiedHours = new List<int>();
        using (var storage = new SqliteStorage(folder, clock, Assert.Fail))
            for (var hour = 0; hour < 18; hour++, clock.Now += TimeSpan.FromHours(1))
            {
                if (hour is 0 or 5 or 6)
                    storage.Transaction(session => PlayerRecord.Create(session, $"P{hour}", clock.Now.UtcDateTime));
                var copy = Path.Combine(folder, CareerBackups.Name(0));
                // Removes the previous copy, so that a file found after the timer has run must
                // have been written in this hour. File.Delete accepts that there may be none.
                File.Delete(copy);
                clock.OnTimerElapsed();
                if (File.Exists(copy)) copiedHours.Add(hour);
            }
        // The first hour is 10 o'clock, so the next day begins after 14 hours.
        Assert.Equal([0, 5, 6, 14], copiedHours);
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void A_backup_restores_all_careers_and_the_match_servers_secret_key()
    {
        var profile = Directory.CreateTempSubdirectory("service-").FullName;
        var backupFile = Path.Combine(profile, "backup.zip");
        var key = Path.Combine(profile, "matchserver.key");
        // Any text will do as the key, because the test only compares it after the backup has been
        // restored.
        File.WriteAllText(key, "secret");
        string? ticket = null;
        LoginReply login;
        using (var server = new GameServer(new(Path.Combine(profile, ServiceDataBackup.CareerFolder))))
        {
            login = (LoginReply)server.HandleRequest(new LoginRequest("test-device"), ref ticket).Reply!;
            // This adds an internal table that only SQLite itself can create, so the backup has to leave it out.
            server.Storage.Transaction(session =>
            {
                session.Execute("ANALYZE");
                return true;
            });
            // The backup is written while the server is running, but restoring it is refused until
            // the server has been closed.
            ServiceDataBackup.Write(profile, backupFile);
            Assert.Contains("still running",
                Assert.Throws<StorageException>(() =>
                    ServiceDataBackup.Restore(profile, backupFile, TestCareer.Start.UtcDateTime)).Message);
            // Earned after the backup, so this money must be gone once the backup is restored.
            server.RunAs(login.PlayerId, account => account.Player.Earn(CurrencyType.Money, 5000));
        }
        File.Delete(key);
        Assert.True(ServiceDataBackup.Restore(profile, backupFile, TestCareer.Start.UtcDateTime));
        Assert.Equal("secret", File.ReadAllText(key));
        // Only the key and the backup itself may lie in the profile folder, so restoring leaves no
        // temporary files there.
        Assert.Equal(2, Directory.GetFiles(profile).Length);
        using (var server = new GameServer(new(Path.Combine(profile, ServiceDataBackup.CareerFolder))))
        {
            // Restoring a backup ends all sessions, because games that
            // are still open show the careers as they were before.
            Assert.Equal(BackendErrorCode.NotLoggedIn,
                server.HandleRequest(new GetInventoryRequest(), ref ticket).Error?.Code);
            Assert.Equal(login.Payload.VirtualCurrency,
                ((LoginReply)server.HandleRequest(new LoginRequest("test-device"), ref ticket).Reply!).Payload
                .VirtualCurrency);
        }
        Directory.Delete(profile, recursive: true);
    }

    [Fact]
    public void Players_recognise_a_service_that_was_restored_on_another_machine()
    {
        var profile = Directory.CreateTempSubdirectory("service-").FullName;
        var backupFile = Path.Combine(profile, "backup.zip");
        var newProfile = Path.Combine(profile, "new");
        // Opening and closing a server once creates the career file that the backup needs.
        new GameServer(new(Path.Combine(profile, ServiceDataBackup.CareerFolder))).Dispose();
        // Creates the certificate's key in the profile, so this has to happen before the backup is
        // written. Afterwards, the same fingerprint in the new folder can only come from the
        // restored key.
        var fingerprint = new ServiceCertificate(profile, "localhost", TestCareer.Start).KeyFingerprint;
        ServiceDataBackup.Write(profile, backupFile);
        ServiceDataBackup.Restore(newProfile, backupFile, TestCareer.Start.UtcDateTime);
        Assert.Equal(fingerprint, new ServiceCertificate(newProfile, "localhost", TestCareer.Start).KeyFingerprint);
        Directory.Delete(profile, recursive: true);
    }

    [Fact]
    public void A_backup_that_root_restores_belongs_to_the_user_who_runs_the_server()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux() && Environment.IsPrivilegedProcess, "Only root can do this.");
        var profile = Directory.CreateTempSubdirectory("service-").FullName;
        var backupFile = Path.Combine(profile, "backup.zip");
        // Neither of the two inner folders exists yet, so the check also covers folders that are
        // created while restoring.
        var newProfile = Path.Combine(profile, "new", "service");
        new GameServer(new(Path.Combine(profile, ServiceDataBackup.CareerFolder))).Dispose();
        ServiceDataBackup.Write(profile, backupFile);
        // Changes the owner of the outer folder only, and does so before restoring, because the
        // restored files have to take their owner from there.
        Process.Start("chown", ["nobody", profile]).WaitForExit();
        Assert.False(ServiceDataBackup.Restore(newProfile, backupFile, TestCareer.Start.UtcDateTime));
        // Lists everything below the new folder that still belongs to root, so empty output means
        // that the owner was changed everywhere.
        using var find = Process.Start(new ProcessStartInfo("find", [Path.Combine(profile, "new"), "-user", "root"])
            { RedirectStandardOutput = true })!;
        Assert.Equal("", find.StandardOutput.ReadToEnd());
        Directory.Delete(profile, recursive: true);
    }

    [Fact]
    public void A_damaged_career_without_a_backup_is_replaced_but_its_data_can_still_be_exported()
    {
        const string DamagedRecordCountSql =
            "SELECT (SELECT count(*) FROM data WHERE player LIKE 'damaged-%') + (SELECT count(*) FROM items WHERE player LIKE 'damaged-%')";
        // The server isn't restarted before the damage, so there is no copy from which the record
        // could be restored.
        using var career = new TestCareer();
        career.SendRequest(new UpdateDisplayNameRequest("Day Shift"));
        career.ExecuteSql("UPDATE data SET value = '' WHERE key = 'Team' AND player = $1");
        Assert.Equal(BackendErrorCode.StorageDamaged,
            Assert.Throws<RequestFailedException>(() => career.Call(server => server.Team_SetRaceTeam())).Error.Code);
        string? ticket = null;
        // Here -1 stands for a career that couldn't be restored and was replaced with a new one,
        // unlike the positive hours after a restored copy.
        Assert.Equal(-1,
            ((LoginReply)career.Server.HandleRequest(new LoginRequest("test-device", Newcomer: true), ref ticket)
                .Reply!).RestoredHours);
        // The tutorial asks for a team name again.
        career.SendRequest(new UpdateDisplayNameRequest("Late Shift"));
        career.RestartServer();
        Assert.Equal("Late Shift", career.Login.Payload.Profile.DisplayName);
        career.Race(1, 2);
        // The unreadable career's records are kept under a player ID that begins with damaged-,
        // apart from those of the new career.
        Assert.InRange(career.QueryNumber(DamagedRecordCountSql), 10, 300);
        career.Log.Clear();

        // The damaged records still belong to the player: he can export them, and they are deleted with his account.
        Assert.Contains("[\"Team\",\"\"]",
            career.CallAndGetReply(server => server.GDPR_ExportAccount()).FunctionResult);
        career.Call(server => server.GDPR_DeleteAccount());
        // The deletion is only checked after 31 days and a restart, when the kept records must be
        // gone together with the account.
        career.Clock.ShiftTime(TimeSpan.FromDays(31));
        career.RestartServer();
        Assert.Equal(0, career.QueryNumber(DamagedRecordCountSql));
    }

    /// <summary>In earlier versions, two teams could have names that differ only in their accents.</summary>
    [Fact]
    public void A_career_file_of_an_earlier_version_opens_and_all_players_keep_their_names()
    {
        using var career = new TestCareer();
        career.SendRequest(new UpdateDisplayNameRequest("Ana Racing"));
        // Turns the file back into the older layout. The index has to go first, because SQLite
        // refuses to drop a column that an index uses. Version 0 makes the next start upgrade the
        // file.
        career.ExecuteSql("""
            INSERT INTO players (id, created, name) VALUES ('AAAA', 1, 'ANÁ Racing');
            INSERT INTO statistics VALUES ('AAAA', 'GMAOptionA', 3000, 1), ($1, 'GMAOptionA', 3000, 1);
            DROP INDEX players_by_key; ALTER TABLE players DROP COLUMN name_key; ALTER TABLE players DROP COLUMN ir; DROP TABLE sessions; DROP TABLE tallies;
            PRAGMA user_version = 0;
            """);
        career.RestartServer();

        Assert.Equal("Ana Racing", career.Login.Payload.Profile.DisplayName);
        Assert.Equal("ANÁ Racing", career.SendRequest(new GetPlayerProfileRequest("AAAA")).DisplayName);
        // The table was dropped above, so the upgrade must have rebuilt it from the statistics:
        // one entry from each of the two players gives 2.
        Assert.Equal(2, career.QueryNumber("SELECT value FROM tallies WHERE version = 3000"));
        using var other = new EmbeddedBackend(career.Server);
        TestCareer.SendRequest(other, new LoginRequest("other-device"));
        // The existing similar names stay, but a new name that differs from them only in case or
        // accents is still refused.
        Assert.Throws<RequestFailedException>(() =>
            TestCareer.SendRequest(other, new UpdateDisplayNameRequest("ana racing")));
    }
}
