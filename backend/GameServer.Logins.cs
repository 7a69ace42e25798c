using System.Collections.Concurrent;
using System.Security.Cryptography;
using System.Text;
using Career;

namespace Backend;

public sealed partial class GameServer
{
    // ---- login ----

    private static readonly TimeSpan DatabaseCleanupInterval = TimeSpan.FromHours(1);
    private const int MaxAccountsDeletedAtOnce = 10;
    private long _lastDatabaseCleanupTicks;

    /// <summary>
    /// Deletes old replies, and accounts that are due for deletion. Players of such accounts
    /// seldom log in again, so this runs at anybody's login or by the timer, at most once an hour.
    /// </summary>
    private void CleanUpDatabase()
    {
        var now = Clock.UtcNow;
        var previousCleanupTicks = Interlocked.Read(ref _lastDatabaseCleanupTicks);
        if (Math.Abs(now.Ticks - previousCleanupTicks) < DatabaseCleanupInterval.Ticks
            || Interlocked.CompareExchange(ref _lastDatabaseCleanupTicks, now.Ticks, previousCleanupTicks)
            != previousCleanupTicks)
            return;
        // Delete only a few accounts at a time. After a long standstill, hundreds
        // may be due, and with a career file all other players wait for a transaction.
        foreach (var players in Storage.Transaction(session => AccountDeletion.FindAccountsToDelete(session, now))
            .Chunk(MaxAccountsDeletedAtOnce))
            Storage.Transaction(session =>
            {
                foreach (var player in players) session.LockPlayerRecord(player);
                // Search again now that the accounts are locked, because a
                // player may meanwhile have decided to keep his account.
                foreach (var player in AccountDeletion.FindAccountsToDelete(session, now).Intersect(players))
                    PlayerRecord.Delete(session, player);
                return true;
            });
        Storage.Transaction(session =>
        {
            // Keep each player's last reply for as long as his session can last: a game whose machine fell
            // asleep before this reply arrived repeats the call when the machine wakes, maybe days later.
            // The old replies are found by an inner query, because only that reads no more than their index.
            session.Execute("""
                DELETE FROM replies WHERE (player, call) IN
                    (SELECT player, call FROM replies AS old WHERE at < $1 AND (at < $2 OR EXISTS
                        (SELECT 1 FROM replies AS newer WHERE newer.player = old.player AND newer.at > old.at)))
                """, now - StoredReplyLifetime, now - _options.SessionLifetime);
            return true;
        });
    }

    private void TryCleanUpDatabase()
    {
        try
        {
            CleanUpDatabase();
        }
        catch (Exception error) when (error is StorageException or ObjectDisposedException)
        {
            // The storage can't be used now. The next attempt follows in an hour.
        }
    }

    /// <summary>
    /// Creates the ID of a new player. If the options contain a seed, all runs on the same
    /// day create the same IDs, because random events in races depend on them. On another
    /// day, the IDs differ, otherwise a new player could get the ID of a deleted one.
    /// </summary>
    private string CreatePlayerId(IDatabaseSession session, DateTime now)
    {
        if (_options.Seed is not { } seed) return Convert.ToHexString(RandomNumberGenerator.GetBytes(8));
        for (var number = 1;; number++)
            if ($"{new Dice("player", seed, DayAndWeekCalculator.DayIndex(now), number).NextUInt64():X16}" is var id
                && PlayerRecord.Find(session, id, now) == null)
                return id;
    }

    private LoginReply Login(IDatabaseSession session, LoginRequest request, bool canOpenLastPlayedCareer)
    {
        var now = Clock.UtcNow;
        var deviceHash = HashIdentity(request.DeviceId);
        if (canOpenLastPlayedCareer && request.CreateAccount && FindPlayerByIdentity(session, deviceHash) == null)
            session.Execute(
                "INSERT INTO devices SELECT $1, id FROM players WHERE id = (SELECT value FROM meta WHERE key = 'owner')",
                deviceHash);
        var player = FindPlayerByIdentity(session, deviceHash) is { } owner
            ? LoadRecordForLogin(session, owner, now)
            : null;
        if (player != null && AccountDeletion.IsDueForDeletion(player, now))
        {
            player.Delete();
            player = null;
        }
        // The game that made this key may not have confirmed it, because it lost its connection.
        if (player != null && RecoveryKeys.IsRecoveryKeyIdentity(request.DeviceId))
            ConfirmRecoveryKey(player, deviceHash);
        var isNewAccount = player == null;
        if (player == null)
        {
            if (!request.CreateAccount)
                throw new BackendException(BackendErrorCode.AccountNotFound, "This device has no account yet.");
            player = PlayerRecord.Create(session, CreatePlayerId(session, now), now);
            // If two first logins of a device arrive at the same moment, this INSERT fails for one of
            // them. That login is run again and then finds the account that the other one has created.
            session.Execute("INSERT INTO devices VALUES ($1, $2)", deviceHash, player.Id);
        }

        var call = new ServerFunctionCall(this, player);
        if (isNewAccount || !player.Has(PlayerDataKeys.CHAMPIONSHIP_DATA))
        {
            NewAccount.Fill(call, request.Newcomer);
            if (request.IsSeasoned) NewAccount.StartInSeries(call);
        }
        // A career that a newer version has played is left alone: writing it here would lose
        // what only that version stores. The game tells the player that it can't go on with it.
        if (!CareerVersions.IsCareerFromNewerVersion(call)) CareerMaintenance.OnLogin(call);
        // A game that is still open on another machine knows nothing of the changes made
        // here. So all sessions end, and that game has to log in again, even to race.
        var run = Hash(request.Run ?? deviceHash);
        if (player.Get(PrivateDataKeys.LastClientId, () => run) != run)
            foreach (var (ticketHash, _) in FindSessions(session, player.Id))
                EndSession(session, ticketHash);
        player.Set(PrivateDataKeys.LastClientId, run);
        var lastLogin = player.LastLogin;
        player.SetLastLogin(now);
        int? backupAgeHours = player.Has(PrivateDataKeys.RestoredBackupAgeInHours)
            ? player.Get(PrivateDataKeys.RestoredBackupAgeInHours)
            : null;
        player.Save();
        // This player uses the game's first window, not an additional one for a friend. Store his ID: if
        // the game is installed again and finds this folder, it opens his career and not the friend's.
        if (canOpenLastPlayedCareer) session.SetDatabaseMetadata("owner", player.Id);

        return new LoginReply
        {
            PlayerId = player.Id, SessionTicket = Open(session, player.Id, now), EntityId = player.Id,
            NewlyCreated = isNewAccount,
            LastLoginTime = lastLogin, RestoredHours = backupAgeHours,
            Payload = new()
            {
                Profile = CreateProfile(player, own: true),
                TitleData = TitleData.GetAll(session, now, player.Id),
                ReadOnlyData = player.GetPublicData(),
                ReadOnlyDataVersion = player.DataVersion,
                Statistics = player.Statistics.GetCurrentPeriodStatistics(),
                Inventory = player.Valid(now),
                VirtualCurrency = player.GetBalances(),
            },
        };
    }

    /// <summary>
    /// The record of the player who logs in; null if there is none.
    /// If it can't be read, it is first restored from a backup.
    /// </summary>
    private PlayerRecord? LoadRecordForLogin(IDatabaseSession session, string id, DateTime now)
    {
        session.LockPlayerRecord(id);
        if (!PlayerRecordRepair.IsFullyReadable(session, id, _options.RequiredClientVersion))
            PlayerRecordRepair.Run(Storage, session, id, _options.Log);
        return PlayerRecord.Find(session, id, now);
    }

    /// <summary>
    /// The hash of a device's or account's identity. The identity
    /// itself isn't stored, because it works like a password.
    /// </summary>
    private static string HashIdentity(string? identity) => identity is { Length: >= 8 and <= 4000 }
        ? Hash(identity)
        : throw new BackendException(BackendErrorCode.InvalidRequest, "The login lacks the device's ID.");

    private static string Hash(string secret) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(secret)));

    private static string? FindPlayerByIdentity(IDatabaseSession session, string identityHash) =>
        session.Query("SELECT player FROM devices WHERE hash = $1", row => row.GetString(0), identityHash)
            .FirstOrDefault();

    /// <summary>
    /// The most devices, accounts and recovery keys that can open one career. They are never
    /// deleted, and a player whose computer is wiped every night collects hundreds of them in time.
    /// </summary>
    private const int MaxLoginIdentitiesPerPlayer = 1000;

    private static long CountLoginIdentities(IDatabaseSession session, string player) =>
        session.Query("SELECT count(*) FROM devices WHERE player = $1", row => row.GetInt64(0), player)[0];

    private EmptyReply LinkIdentity(PlayerRecord player, string identityHash, bool canTakeFromOtherPlayer)
    {
        var session = player.Session;
        var owner = FindPlayerByIdentity(player.Session, identityHash);
        if (owner == player.Id) return new();
        if (owner != null && !canTakeFromOtherPlayer)
            throw new BackendException(BackendErrorCode.IdentityLinkedElsewhere,
                "This account already belongs to another career.");
        if (CountLoginIdentities(session, player.Id) >= MaxLoginIdentitiesPerPlayer)
            throw new BackendException(BackendErrorCode.InvalidRequest, "This career is linked to too many devices.");
        session.Execute("DELETE FROM devices WHERE hash = $1", identityHash);
        session.Execute("INSERT INTO devices VALUES ($1, $2)", identityHash, player.Id);
        // The device or account may have been the only way to open its previous career. The player then can't delete
        // that career himself, so it is deleted after a year. Until then, the operator can give it back to him.
        if (owner != null && CountLoginIdentities(session, owner) == 0)
            RunOnPlayerRecord(session, owner, ownerContext =>
            {
                AccountDeletion.ScheduleDeletion(ownerContext, TimeSpan.FromDays(365));
                return true;
            });
        return new();
    }

    private static EmptyReply UnlinkIdentity(PlayerRecord player, string identityHash)
    {
        if (FindPlayerByIdentity(player.Session, identityHash) != player.Id) return new();
        if (CountLoginIdentities(player.Session, player.Id) < 2)
            throw new BackendException(BackendErrorCode.InvalidRequest,
                "This is the only login for this career, so it can't be removed.");
        player.Session.Execute("DELETE FROM devices WHERE hash = $1", identityHash);
        return new();
    }

    // ---- recovery keys ----

    /// <summary>The most recovery keys that can wait for their confirmation. Another one replaces the oldest.</summary>
    private const int MaxUnconfirmedRecoveryKeys = 10;

    private static RecoveryKeyReply CreateRecoveryKey(PlayerRecord player)
    {
        var key = RecoveryKeys.CreateKey();
        var identityHash = HashIdentity(RecoveryKeys.GetLoginIdentity(key));
        player.Session.Execute("INSERT INTO devices VALUES ($1, $2)", identityHash, player.Id);
        var unconfirmedHashes = player.Get(PrivateDataKeys.UnconfirmedRecoveryHashes);
        unconfirmedHashes.Add(identityHash);
        if (unconfirmedHashes.Count > MaxUnconfirmedRecoveryKeys) DeleteRecoveryKeys(player, unconfirmedHashes, 1);
        return new() { Key = key };
    }

    /// <summary>
    /// Call when the player is known to have his recovery key. From then on, the older ones don't work any more.
    /// </summary>
    private static EmptyReply ConfirmRecoveryKey(PlayerRecord player, string identityHash)
    {
        var unconfirmedHashes = player.Get(PrivateDataKeys.UnconfirmedRecoveryHashes);
        var olderKeyCount = unconfirmedHashes.IndexOf(identityHash);
        if (olderKeyCount < 0) return new();
        DeleteRecoveryKeys(player, unconfirmedHashes, olderKeyCount);
        DeleteRecoveryKeys(player, [player.Get(PrivateDataKeys.RecoveryHash, () => "")], 1);
        unconfirmedHashes.Remove(identityHash);
        player.Set(PrivateDataKeys.RecoveryHash, identityHash);
        return new();
    }

    /// <summary>Deletes the first keys of a list, so that they no longer open the career.</summary>
    private static void DeleteRecoveryKeys(PlayerRecord player, List<string> identityHashes, int count)
    {
        foreach (var identityHash in identityHashes.Take(count))
            player.Session.Execute("DELETE FROM devices WHERE hash = $1 AND player = $2", identityHash, player.Id);
        identityHashes.RemoveRange(0, count);
    }

    private FoundCareerReply FindCareer(IDatabaseSession session, string? typedRecoveryKey)
    {
        if (RecoveryKeys.Read(typedRecoveryKey) is not { } key
            || FindPlayerByIdentity(session, HashIdentity(RecoveryKeys.GetLoginIdentity(key))) is not { } owner)
            throw new BackendException(BackendErrorCode.AccountNotFound, "No career has this recovery key.");
        var foundPlayer = FindPlayer(session, owner);
        return new()
        {
            PlayerId = foundPlayer.Id, Team = foundPlayer.Name, Series = foundPlayer.CareerProgress.Series,
            LastPlayed = foundPlayer.LastLogin
        };
    }

    // ---- sessions ----

    /// <summary>
    /// The hash under which a session's ticket is stored. It includes the game's version,
    /// so that tickets become invalid when the service is updated. Games that are still
    /// open then have to log in again, and learn whether they must be updated, too.
    /// </summary>
    private string HashLoginTicket(string ticket) => Hash(ticket + _options.RequiredClientVersion);

    private const int TicketRandomBytes = 24;

    /// <summary>
    /// Opens a session and returns its ticket. The ticket lets its owner act as
    /// the player, even after a restart of the server, so only its hash is stored.
    /// The ticket ends with <see cref="TitleData.PublishedNumbersHash"/>.
    /// </summary>
    private string Open(IDatabaseSession session, string player, DateTime now)
    {
        var oldestValidTime = now - _options.SessionLifetime;
        foreach (var (ticketHash, _) in FindSessions(session, player).Where((entry, i) =>
            i >= MaxSessionsPerPlayer - 1 || entry.Used < oldestValidTime))
            EndSession(session, ticketHash);
        var ticket = Convert.ToHexString(RandomNumberGenerator.GetBytes(TicketRandomBytes))
            + TitleData.PublishedNumbersHash;
        session.Execute("INSERT INTO sessions VALUES ($1, $2, $3)", HashLoginTicket(ticket), player, now);
        CacheLoginTicketOwner(ticket, player);
        return ticket;
    }

    /// <summary>A player's sessions, the last used first.</summary>
    private static List<(string TicketHash, DateTime Used)> FindSessions(IDatabaseSession session, string player) =>
        session.Query("SELECT hash, used FROM sessions WHERE player = $1 ORDER BY used DESC",
            row => (row.GetString(0), row.GetTime(1)), player);

    private void EndSession(IDatabaseSession session, string ticketHash)
    {
        session.Execute("DELETE FROM sessions WHERE hash = $1", ticketHash);
        _loginTicketOwners.TryRemove(ticketHash, out _);
    }

    private const int MaxCachedLoginTickets = 100_000;

    /// <summary>
    /// The players whose tickets were used recently, by the tickets' hashes. The service recognises logged-in players
    /// by them without asking the storage, so that calls with made-up tickets can't keep the storage busy.
    /// </summary>
    private readonly ConcurrentDictionary<string, LoginTicketOwner> _loginTicketOwners = [];

    private readonly record struct LoginTicketOwner(string Player, DateTime Seen);

    private void CacheLoginTicketOwner(string ticket, string player)
    {
        if (_loginTicketOwners.Count >= MaxCachedLoginTickets) _loginTicketOwners.Clear();
        _loginTicketOwners[HashLoginTicket(ticket)] = new(player, Clock.UtcNow);
    }

    /// <returns>
    /// The player who has recently used this ticket; null if it
    /// is made up, or hasn't been used since the server started.
    /// </returns>
    public string? FindLoginTicketOwner(string? ticket) =>
        ticket == null ? null : _loginTicketOwners.GetValueOrDefault(HashLoginTicket(ticket)).Player;

    /// <summary>
    /// Whether this session ticket belongs to the player. A shared database is always asked, because another service
    /// may have ended the session. If the careers are in a file, only this process can end sessions. It then remembers
    /// tickets for five minutes after their last use, so that the player doesn't have to wait for the storage.
    /// </summary>
    public bool IsLoginTicketOfPlayer(string player, string ticket)
    {
        if (Storage is SqliteStorage && _loginTicketOwners.TryGetValue(HashLoginTicket(ticket), out var ticketHolder)
            && (Clock.UtcNow - ticketHolder.Seen).Duration() < LoginSessionUpdateInterval)
            return ticketHolder.Player == player;
        return Storage.Transaction(session =>
        {
            try
            {
                return ResumeSession(session, ticket) == player;
            }
            catch (BackendException)
            {
                return false;
            }
        });
    }

    /// <summary>
    /// Returns the player who sends a request. If other numbers have been published since his game logged
    /// in, it has to log in again: it would otherwise show old prices, and he would pay the new ones.
    /// </summary>
    private string AuthenticateRequest(IDatabaseSession session, string? ticket)
    {
        var player = ResumeSession(session, ticket);
        return ticket![(2 * TicketRandomBytes)..] == TitleData.PublishedNumbersHash
            ? player
            : throw new BackendException(BackendErrorCode.NotLoggedIn, "There are new prices. Log in again.");
    }

    private string ResumeSession(IDatabaseSession session, string? ticket)
    {
        if (ticket is not { Length: > 0 and <= 100 }
            || session.Query("SELECT player, used FROM sessions WHERE hash = $1",
                    row => (Player: row.GetString(0), Used: row.GetTime(1)), HashLoginTicket(ticket)) is not
                [var storedSession])
            throw new BackendException(BackendErrorCode.NotLoggedIn, "You aren't logged in.");
        var now = Clock.UtcNow;
        var idle = now - storedSession.Used;
        if (idle > _options.SessionLifetime)
            throw new BackendException(BackendErrorCode.SessionExpired, "The session has expired. Log in again.");
        if (idle.Duration() > LoginSessionUpdateInterval)
            session.Execute("UPDATE sessions SET used = $2 WHERE hash = $1", HashLoginTicket(ticket), now);
        CacheLoginTicketOwner(ticket, storedSession.Player);
        return storedSession.Player;
    }

    /// <summary>How many players have sent a request in the last few minutes.</summary>
    /// <remarks>
    /// The empty text in the query keeps SQLite from reading the sessions player by player. It would
    /// then read them all, and players who left long ago would slow down every login.
    /// </remarks>
    public static int CountOnlinePlayers(IDatabaseSession session, DateTime now) =>
        session.Query("SELECT count(DISTINCT player || '') FROM sessions WHERE used > $1", row => row.GetInt32(0),
            now - 2 * LoginSessionUpdateInterval)[0];
}
