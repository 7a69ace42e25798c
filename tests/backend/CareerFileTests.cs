using Backend;
using Career;
using ServiceTool;

namespace Tests;

/// <summary>The file with the careers: its copies and backups, and how damage is repaired.</summary>
public class CareerFileTests
{
    public CareerFileTests() => Assert.SkipWhen(TestCareer.IsOnPostgres, "The database looks after its files itself.");

    [Fact]
    public void A_second_game_on_the_same_profile_is_told_so()
    {
        using var career = new TestCareer();
        var refused = Assert.Throws<StorageException>(() => new GameServer(new(career.Folder)));
        Assert.Contains("already open", refused.Message);
        Assert.Equal(300, career.Money);
    }

    [Fact]
    public void Nobody_is_kept_out_because_the_career_cannot_be_copied()
    {
        using var career = new TestCareer();
        // A folder in place of the new copy can neither be written nor deleted, like a file on Windows while a virus scanner reads it.
        var held = Directory.CreateDirectory(Path.Combine(career.Folder, $"{CareerBackups.Name(0)}.new"));
        career.Restart();
        held.Delete();
        Assert.Contains(career.Log, line => line.Contains("couldn't be copied"));
        career.Log.Clear();
    }

    [Theory]
    [InlineData(8192)]
    [InlineData(0)]
    [InlineData(-1)]
    public void A_damaged_emptied_or_missing_file_gives_way_to_its_copy(int damage)
    {
        using var career = new TestCareer();
        career.Race(1, 2);
        career.Backend.Dispose();
        var file = Path.Combine(career.Folder, SqliteStorage.FileName);
        if (damage < 0) File.Delete(file);
        else
            using (var stream = File.OpenWrite(file))
            {
                stream.Write(new byte[damage]);
                if (damage == 0) stream.SetLength(0);
            }

        career.Restart();
        Assert.Contains("restored from a copy", career.Server.Notice!.Message);
        Assert.Equal(damage >= 0, File.Exists(career.Server.Notice.KeptCopy));
        Assert.False(career.Login.NewlyCreated);
        Assert.Equal(1, career.SendRequest(new GetStatisticsRequest(["Races"])).Statistics.Single().Value);
    }

    [Fact]
    public void Three_bad_pages_take_few_of_sixty_careers_back_to_the_copy_and_none_away()
    {
        using var career = new TestCareer();
        for (var i = 0; i < 60; i++) LogIn(i);
        career.Restart();
        var (copy, before) = (Path.Combine(career.Folder, CareerBackups.Name(0)), Path.Combine(career.Folder, "before.db"));
        File.Copy(copy, before);
        for (var i = 0; i < 60; i++) career.Server.RunAs(LogIn(i).PlayerId, call => call.Player.Earn(CurrencyType.Money, 500));
        career.Backend.Dispose();
        // A killed process makes no copy at its end, so the newest one is from before the payment.
        File.Move(before, copy, overwrite: true);
        using (var file = File.Open(Path.Combine(career.Folder, SqliteStorage.FileName), FileMode.Open))
            foreach (var part in new[] { 0.3, 0.5, 0.7 })
            {
                file.Position = (long)(file.Length / 4096 * part) * 4096;
                file.Write(new byte[4096]);
            }
        career.Restart();
        var logins = Enumerable.Range(0, 60).Select(LogIn).ToArray();
        Assert.DoesNotContain(logins, login => login.NewlyCreated);
        Assert.InRange(logins.Count(login => login.Payload.VirtualCurrency["MN"] == 800), 25, 60);
        Assert.All(logins, login => Assert.True(login.Payload.VirtualCurrency["MN"] == 800 || login.RestoredHours > 0));
        career.Log.Clear();

        LoginReply LogIn(int number)
        {
            string? ticket = null;
            return (LoginReply)career.Server.Handle(new LoginRequest($"device-{number:00000}"), ref ticket).Reply!;
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Damage_that_is_found_while_it_runs_is_repaired_at_once(bool bySomebodysCall)
    {
        var (folder, clock, log) = (Directory.CreateTempSubdirectory("career-").FullName, new ManualClock(), new List<string>());
        using (var server = new GameServer(new(folder) { Storage = () => new SqliteStorage(folder, clock, log.Add) }))
        {
            var ring = clock.Ring;
            var players = Enumerable.Range(0, 60).Select(LogIn).ToArray();
            ring();
            foreach (var player in players) server.RunAs(player.PlayerId, call => call.Player.Earn(CurrencyType.Money, 500));
            FileCorruption.Write(server, folder);
            clock.Now += TimeSpan.FromHours(1);
            if (!bySomebodysCall) ring();
            else Assert.True(SpinWait.SpinUntil(() => Enumerable.Range(0, 60).All(number => LogIn(number) != null), TimeSpan.FromMinutes(10)));

            Assert.Contains("60 careers are unchanged, none was lost", Assert.Single(log));
            Assert.All(Enumerable.Range(0, 60).Select(LogIn), login => Assert.Equal((false, 800), (login.NewlyCreated, login.Payload.VirtualCurrency["MN"])));

            LoginReply LogIn(int number)
            {
                string? ticket = null;
                return (LoginReply)server.Handle(new LoginRequest($"device-{number:00000}"), ref ticket).Reply!;
            }
        }
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void A_disk_that_fails_for_hours_is_not_filled_with_damaged_files()
    {
        var (folder, clock, log) = (Directory.CreateTempSubdirectory("career-").FullName, new ManualClock(), new List<string>());
        using (var server = new GameServer(new(folder) { Storage = () => new SqliteStorage(folder, clock, log.Add) }))
        {
            string? ticket = null;
            server.Handle(new LoginRequest("test-device"), ref ticket);
            for (var hour = 0; hour < 6; hour++, clock.Now += TimeSpan.FromHours(1))
            {
                FileCorruption.Write(server, folder);
                clock.Ring();
                // A folder in place of a damaged file can't be deleted, like a file on Windows while another program reads it.
                if (hour == 1) Directory.CreateDirectory(Path.Combine(folder, $"career.db.damaged-{clock.Now:yyyyMMdd-HHmmss}-wal", "held"));
            }
        }
        Assert.Equal(6, log.Count(line => line.Contains("none was lost") && line.Contains("make a backup")));
        Assert.Equal(["10", "14", "15"], Directory.GetFiles(folder, "career.db.damaged-*0000").Select(file => file[^6..^4]).Order());
        Assert.InRange(Directory.GetFiles(folder).Length, 1, 20);
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void A_game_that_dies_in_mid_call_finds_everything_as_it_was_before()
    {
        using var career = new TestCareer();
        career.Call(server => server.Championship_PayForRace(new() { GameMode = 1 }));
        var left = Directory.CreateTempSubdirectory("career-").FullName;
        career.ChangeRecord(call =>
        {
            call.Player.Earn(CurrencyType.Money, 5000);
            call.Player.Save();
            // Copies the database files during the transaction, as a killed process would leave them.
            foreach (var file in Directory.GetFiles(career.Folder, SqliteStorage.FileName + "*"))
                File.Copy(file, Path.Combine(left, Path.GetFileName(file)));
        });

        using (var backend = new EmbeddedBackend(new BackendOptions(left) { Clock = career.Clock }))
        {
            var login = TestCareer.SendRequest(backend, new LoginRequest("test-device"));
            Assert.Null(backend.Server.Notice);
            Assert.Equal((career.Login.PlayerId, 292), (login.PlayerId, login.Payload.VirtualCurrency["MN"]));
            // The entry fee for the race that never started is refunded.
            TestCareer.SendRequest(backend, FunctionCall.Of(server => server.Championship_RefundRaceFees()).AsRequest());
            Assert.Equal(300, TestCareer.SendRequest(backend, new GetInventoryRequest()).VirtualCurrency["MN"]);
        }
        Directory.Delete(left, recursive: true);
    }

    [Fact]
    public void A_full_disk_refuses_with_its_reason_and_loses_nothing()
    {
        using var career = new TestCareer();
        var pages = career.Query("PRAGMA page_count");
        career.Query($"PRAGMA max_page_count = {pages}");
        var full = Assert.Throws<RequestFailedException>(() =>
        {
            for (var i = 0; i < 200; i++)
                career.Call(server => server.Tutorials_OnTooltipSeen(new() { tooltips = [.. Enumerable.Range(1000 * i, 400)] }));
            for (var i = 0; i < 200; i++) career.Race(1, 2);
        });
        Assert.Equal(BackendErrorCode.StorageFull, full.Error.Code);
        Assert.Contains("disk is full", full.Error.Message);

        career.Query("PRAGMA max_page_count = 1000000");
        career.Log.Clear();
        career.Call(server => server.Championship_RefundRaceFees());
        career.Race(1, 2);
    }

    /// <summary>After each of these changes the database is still valid, but the game can't read the record.</summary>
    [Theory]
    [InlineData("UPDATE data SET value = substr(value, 1, 40) WHERE key = 'Headquarters' AND player = $1")]
    [InlineData("UPDATE data SET value = '{\"Series\":\"x\"}' WHERE key = 'ChampionshipData' AND player = $1")]
    [InlineData("UPDATE items SET custom = '{' WHERE item = 'DC18' AND player = $1")]
    [InlineData("UPDATE players SET tags = '' WHERE id = $1")]
    public void Records_that_do_not_read_come_back_from_the_newest_copy_and_other_players_keep_theirs(string damage)
    {
        using var career = new TestCareer();
        using (var friend = new EmbeddedBackend(career.Server)) TestCareer.SendRequest(friend, new LoginRequest("other-device"));
        career.Race(1, 2);
        career.Restart();
        var (money, data) = (career.Money, career.SendRequest(new GetReadOnlyDataRequest()).Data);
        using (var friend = new EmbeddedBackend(career.Server))
        {
            TestCareer.SendRequest(friend, new LoginRequest("other-device"));
            TestCareer.SendRequest(friend, new PurchaseItemRequest("money_0_small", "PT", 10));
        }
        career.Damage(damage);

        // Restarts more often than there are copies, because each restart may replace one.
        for (var i = 0; i < 4; i++)
        {
            career.Restart();
            Assert.Equal(i < 2 ? 1 : null, career.Login.RestoredHours);
            // After the first login, the game doesn't confirm that it has
            // received the reply, so the next login reports the repair again.
            if (i > 0) career.Call(server => server.Player_LoggedIn(new()));
            Assert.False(career.Login.NewlyCreated);
            Assert.Equal((money, 1), (career.Money, career.SendRequest(new GetStatisticsRequest(["Races"])).Statistics.Single().Value));
            Assert.Equal(data, career.Login.Payload.ReadOnlyData);
        }
        using var later = new EmbeddedBackend(career.Server);
        Assert.Equal(580, TestCareer.SendRequest(later, new LoginRequest("other-device")).Payload.VirtualCurrency["MN"]);
        Assert.Single(Directory.GetFiles(career.Folder, "career.backup*.db"));
        career.Log.Clear();
    }

    /// <summary>A clock that only moves when the test sets it. Its timer runs when <see cref="Ring"/> is called.</summary>
    private sealed class ManualClock : TimeProvider
    {
        public DateTimeOffset Now = TestCareer.Start;
        public Action Ring = () => { };

        public override DateTimeOffset GetUtcNow() => Now;

        public override ITimer CreateTimer(TimerCallback callback, object? state, TimeSpan dueTime, TimeSpan period)
        {
            Ring = () => callback(state);
            return new Silent();
        }

        private sealed class Silent : ITimer
        {
            public bool Change(TimeSpan dueTime, TimeSpan period) => true;
            public void Dispose() { }
            public ValueTask DisposeAsync() => default;
        }
    }

    [Fact]
    public void However_often_the_storage_is_closed_there_are_copies_of_this_hour_and_of_the_days_before()
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        var clock = new ManualClock();
        using (var storage = new SqliteStorage(folder, clock, Assert.Fail))
            for (var hour = 0; hour < 80; hour++)
            {
                storage.Transaction(session => PlayerRecord.Create(session, $"P{hour}", clock.Now.UtcDateTime));
                clock.Ring();
                if (hour is 0 or 5 or 79) Assert.Equal(hour + 1, Careers(0));
                clock.Now += TimeSpan.FromHours(1);
            }
        for (var time = 0; time < 2; time++, clock.Now += TimeSpan.FromHours(1))
            using (new SqliteStorage(folder, clock, Assert.Fail)) { }
        // The older copies were made in the last hours of the two days before.
        Assert.Equal([80, 62, 38], Enumerable.Range(0, 3).Select(Careers));
        Directory.Delete(folder, recursive: true);

        int Careers(int age)
        {
            using var copy = new Microsoft.Data.Sqlite.SqliteConnection($"Data Source={Path.Combine(folder, CareerBackups.Name(age))};Mode=ReadOnly;Pooling=False");
            copy.Open();
            using var command = copy.CreateCommand();
            command.CommandText = "SELECT count(*) FROM players";
            return Convert.ToInt32(command.ExecuteScalar());
        }
    }

    [Fact]
    public void A_backup_of_a_running_service_brings_back_its_careers_and_its_keys()
    {
        var profile = Directory.CreateTempSubdirectory("service-").FullName;
        var (backup, key) = (Path.Combine(profile, "backup.zip"), Path.Combine(profile, "matchserver.key"));
        File.WriteAllText(key, "secret");
        string? ticket = null;
        LoginReply login;
        using (var server = new GameServer(new(Path.Combine(profile, ServiceBackup.CareerFolder))))
        {
            login = (LoginReply)server.Handle(new LoginRequest("test-device"), ref ticket).Reply!;
            // This adds an internal table that only SQLite itself can create, so the backup has to leave it out.
            server.Storage.Transaction(session => { session.Execute("ANALYZE"); return true; });
            ServiceBackup.Write(profile, backup);
            Assert.Contains("still running", Assert.Throws<StorageException>(() => ServiceBackup.Restore(profile, backup, TestCareer.Start.UtcDateTime)).Message);
            server.RunAs(login.PlayerId, call => call.Player.Earn(CurrencyType.Money, 5000));
        }
        File.Delete(key);
        ServiceBackup.Restore(profile, backup, TestCareer.Start.UtcDateTime);
        Assert.Equal("secret", File.ReadAllText(key));
        Assert.Equal(2, Directory.GetFiles(profile).Length);
        using (var server = new GameServer(new(Path.Combine(profile, ServiceBackup.CareerFolder))))
        {
            // Restoring the backup has ended the session, because a game that is still open shows the state from before.
            Assert.Equal(BackendErrorCode.NotLoggedIn, server.Handle(new GetInventoryRequest(), ref ticket).Error?.Code);
            Assert.Equal(login.Payload.VirtualCurrency, ((LoginReply)server.Handle(new LoginRequest("test-device"), ref ticket).Reply!).Payload.VirtualCurrency);
        }
        Directory.Delete(profile, recursive: true);
    }

    [Fact]
    public void Without_a_copy_a_new_career_begins_and_the_old_records_are_kept()
    {
        const string SetAside = "SELECT (SELECT count(*) FROM data WHERE player LIKE 'damaged-%') + (SELECT count(*) FROM items WHERE player LIKE 'damaged-%')";
        using var career = new TestCareer();
        career.SendRequest(new UpdateDisplayNameRequest("Day Shift"));
        career.Damage("UPDATE data SET value = '' WHERE key = 'Team' AND player = $1");
        Assert.Equal(BackendErrorCode.StorageDamaged, Assert.Throws<RequestFailedException>(() => career.Call(server => server.Team_SetRaceTeam())).Error.Code);
        string? ticket = null;
        Assert.Equal(-1, ((LoginReply)career.Server.Handle(new LoginRequest("test-device", Newcomer: true), ref ticket).Reply!).RestoredHours);
        // The tutorial asks for a team name again.
        career.SendRequest(new UpdateDisplayNameRequest("Late Shift"));
        career.Restart();
        Assert.Equal("Late Shift", career.Login.Payload.Profile.DisplayName);
        career.Race(1, 2);
        Assert.InRange(career.Query(SetAside), 10, 300);
        career.Log.Clear();

        // The records that were set aside still belong to the player: he can export them, and they are deleted with his account.
        Assert.Contains("[\"Team\",\"\"]", career.CallUnchecked(server => server.GDPR_ExportAccount()).FunctionResult);
        career.Call(server => server.GDPR_DeleteAccount());
        career.Clock.Move(TimeSpan.FromDays(31));
        career.Restart();
        Assert.Equal(0, career.Query(SetAside));
    }

    /// <summary>In earlier versions, names could differ by their accents only.</summary>
    [Fact]
    public void A_career_of_an_earlier_version_opens_and_everybody_keeps_his_name()
    {
        using var career = new TestCareer();
        career.SendRequest(new UpdateDisplayNameRequest("Ana Racing"));
        career.Damage("""
            INSERT INTO players (id, created, name) VALUES ('AAAA', 1, 'ANÁ Racing');
            INSERT INTO statistics VALUES ('AAAA', 'GMAOptionA', 3000, 1), ($1, 'GMAOptionA', 3000, 1);
            DROP INDEX players_by_key; ALTER TABLE players DROP COLUMN name_key; ALTER TABLE players DROP COLUMN ir; DROP TABLE sessions; DROP TABLE tallies;
            PRAGMA user_version = 0;
            """);
        career.Restart();

        Assert.Equal("Ana Racing", career.Login.Payload.Profile.DisplayName);
        Assert.Equal("ANÁ Racing", career.SendRequest(new GetPlayerProfileRequest("AAAA")).DisplayName);
        Assert.Equal(2, career.Query("SELECT value FROM tallies WHERE version = 3000"));
        using var other = new EmbeddedBackend(career.Server);
        TestCareer.SendRequest(other, new LoginRequest("other-device"));
        Assert.Throws<RequestFailedException>(() => TestCareer.SendRequest(other, new UpdateDisplayNameRequest("ana racing")));
    }
}
